#pragma once

#include <mutex>
#include <vector>

#include "System/QORHandler.h"
#include "System/QORSysTypes.h"
#include "materials/QORIShaderDesc.h"

class QORGraphicMaterial;
class QORPhysicalMaterialHolder;

// Gathers the materials of a stream that came with the description of an effect, and completes them when all
// of the stream is read.
class QOR_EXPORT QORCgfxKvfxConverter {
 public:
  QORCgfxKvfxConverter();
  ~QORCgfxKvfxConverter();

  // On any thread. Answers what stands for the material from now on: itself, or a physical material where the
  // description names a template of those.
  QORHandler<QORGraphicMaterial> Add(QORIShaderDesc description, QORGraphicMaterial& material);
  // E_FAIL when any material could not be completed; the others are.
  HRESULT Flush();

 private:
  template <class Material>
  using Entry = std::pair<QORIShaderDesc, QORHandler<Material>>;

  static HRESULT ApplyShaderDesc(const Entry<QORGraphicMaterial>& entry);

  std::mutex _mutex;
  std::vector<Entry<QORGraphicMaterial>> _legacyMaterials;
  std::vector<Entry<QORPhysicalMaterialHolder>> _holders;
};
using QORPhysicalMaterialUnstreamCache = QORCgfxKvfxConverter;
