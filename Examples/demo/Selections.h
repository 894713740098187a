#pragma once

#include <string>

// One assembly with a rectangle or a lasso over it, and what each render selects by that. Writes a PNG file
// into the folder; false when that fails.
bool DrawSelections(const std::string& folder);
