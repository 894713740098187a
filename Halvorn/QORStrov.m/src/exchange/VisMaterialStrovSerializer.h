#pragma once

#include <string_view>

#include "Engine/VisJSON.h"

class QORStrovTemplate;
class SerializerCtx;
class VisMaterialApplication;
struct QORStrovMappingRecord;

// Without folders and extension.
QOR_EXPORT std::string GetFileNameFromPath(std::string_view path);

// Between the materials of the models Basic, SpecularGlossiness and KVPBR and the "materials" entries of a
// document. Other models are written in the form in which they are drawn. StrovMaterialKeys.h has the keys.
class QOR_EXPORT VisMaterialStrovSerializer {
 public:
  // Writes the textures and images too. Null for a material that has no entry.
  static VisJSONValue Write(const VisMaterialApplication& application, SerializerCtx& context);

  // Gives the application its material, and the mapping of the first texture. The type is a
  // strov::MaterialType from Phong to KVPBR2022.
  static void UnStreamApplication(const VisJSONValue& entry, int type, QORStrovTemplate& document,
                                  VisMaterialApplication& application);
  // For the texture of a key of the entry.
  static void ApplyMapping(VisMaterialApplication& application, std::string_view key,
                           const QORStrovMappingRecord& mapping);
};
