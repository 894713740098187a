#pragma once

#include <string>

// A labelled ball of each type of material, and some with textures. Writes a PNG file and the
// scene into the folder; false when that fails.
bool DrawMaterials(const std::string& folder);
// The same picture from that scene.
bool DrawMaterialsFile(const std::string& file, const std::string& picture);
