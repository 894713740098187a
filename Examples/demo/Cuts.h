#pragma once

#include <string>

// One assembly under each kind of cut, labelled. Writes a PNG file into the folder; false when that fails.
bool DrawCuts(const std::string& folder);
