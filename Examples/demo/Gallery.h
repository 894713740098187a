#pragma once

#include <string>

// All that a view can show beside solids, labelled: in 3D and on a sheet. Writes PNG files into the folder;
// false when that fails.
bool DrawGallery(const std::string& folder);
