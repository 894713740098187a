#pragma once

#include <map>

#include "System/QORSysTypes.h"
#include "materialmodels/KLT.h"
#include "materials/VisMaterialEnum.h"
#include "materials/VisMaterialTextureSampler.h"

class QORIPhysicalMaterial;
class VisMaterial;
struct VisMappingOperatorInfo;

// Reads a physical material into a VisMaterial, by the names of the parameters: what its model lacks is
// passed over. Meant for the specular-glossiness model.
class QOR_EXPORT VisPhysicalMaterialReader {
 public:
  // By the index of a parameter: whether it is to show a texture.
  using TextureFlags = std::map<int, bool>;

  // From a configuration document, without its textures. Reading goes on after a fault, which gives E_FAIL.
  static HRESULT ReadBuffer(const char* text, float& version, VisMaterial& material,
                            VisMappingOperatorInfo& mapping, TextureFlags& textured);
  // From the material itself, with its textures and without its mapping.
  static void ReadMaterial(const QORIPhysicalMaterial& source, VisMaterial& material);

  static VisMaterialEnum::MappingOperator Convert(KLT::MappingOperator::Type type);
  static VisMaterialTextureSampler Convert(const KLT::TextureSampler& sampler);
};
