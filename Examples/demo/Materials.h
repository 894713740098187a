#pragma once

#include <string>

// A labelled ball of each type of material, and some with textures. Writes a PNG file into the folder; false
// when that fails.
bool DrawMaterials(const std::string& folder);
