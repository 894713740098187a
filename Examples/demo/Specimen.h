#pragma once

#include <string>

// Texts of all kinds, in many fonts and scripts. Writes a PNG file into the folder; false when that fails.
bool DrawSpecimen(const std::string& folder);
