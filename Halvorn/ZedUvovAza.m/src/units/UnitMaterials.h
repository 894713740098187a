#pragma once

#include <map>
#include <memory>

#include "geometry/QOR3x3Matrix.h"
#include "units/UnitExportContext.h"

class QORDecalProjector;
class VisMaterial;
class VisMaterialApplication;
struct VisMappingOperatorInfo;

// Material applications to their records, and back. UnitMaterialKeys.h has the parameters.
namespace vis::unit {

// The index of a parameter. -1, with a message, when the material has none of this name with this number of
// elements.
int32_t FindMaterialParameter(int32_t expectedCount, const char* name, const VisMaterial& material);

// Gives the application the model that stands for its plain or physical material, and leaves other materials.
void ConvertToModel(VisMaterialApplication& application);
// What a mapping does to texture coordinates, and after it the application's own translation, rotation and
// scale, as in a frame.
QOR3x3Matrix PlaceMapping(const VisMaterialApplication& application, const VisMappingOperatorInfo& mapping);
// The same with the sampler of a texture.
QOR3x3Matrix ComputeUVTransform(const VisMaterialApplication& application,
                                const VisMappingOperatorInfo& mapping, const QOR3x3Matrix& sampler);

// Without what it refers to.
MaterialApplication StreamMaterialApplication(const QORMaterialApplication& application);
// The uid tells projectors apart while they live.
DecalProjector ConvertDecalProjector(const QORDecalProjector& projector);
// Adds the textures to the context, and what the application says of their coordinates to the mappings.
// Nothing, with a message, for a material that documents don't have.
std::optional<Material> StreamApplicationMaterial(const QORMaterialApplication& application,
                                                  std::vector<TextureMapping>& mappings,
                                                  ExportContext& context);

// What the materials of a document refer to.
struct MaterialDeserializationContext {
  const std::vector<Texture>& textures;
  const std::vector<IVisTexturePtr>& images;
  const std::vector<MappingDescription>& mappingDescriptions;
  std::map<std::string, Index, std::less<>> textureMappings = {};  // of the application
};

// Null for a shader material.
std::unique_ptr<QORMaterialApplication> DeserializeMaterial(Material material,
                                                            const MaterialDeserializationContext& context);
// Gives it layer, inheritance and decal. The projector may be null.
void DeserializeMaterialApplication(const MaterialApplication& record, const DecalProjector* projector,
                                    const QORMaterialApplication& application);

}  // namespace vis::unit
