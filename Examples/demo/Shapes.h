#pragma once

#include <string>

// Ready-made solids, tubes, groups and voxels, and the line types that are symbols, labelled. Writes a PNG
// file into the folder; false when that fails.
bool DrawShapes(const std::string& folder);
