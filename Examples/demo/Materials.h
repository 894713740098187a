#pragma once

#include <string>

class QOR3DBagRep;
class QOR3DViewpoint;

constexpr int MaterialsWidth = 1540, MaterialsHeight = 1080;

// The balls, one of them with this effect.
QOR3DBagRep* MakeMaterials(const std::string& effect);
// Sees them all, and takes over the scene.
QOR3DViewpoint* LookAtMaterials(QOR3DBagRep& scene);

// A labelled ball of each type of material, and some with textures. Writes a PNG file and the
// scene into the folder; false when that fails.
bool DrawMaterials(const std::string& folder);
// The same picture from that scene.
bool DrawMaterialsFile(const std::string& file, const std::string& picture);
