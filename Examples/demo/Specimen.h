#pragma once

#include <string>

// Texts of all kinds, in many fonts and scripts. Writes two PNG files into the folder; false when that fails.
bool DrawSpecimen(const std::string& folder);
