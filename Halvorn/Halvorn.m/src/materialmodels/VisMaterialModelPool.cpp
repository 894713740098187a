#include "materialmodels/VisMaterialModelPool.h"

#include <algorithm>
#include <atomic>
#include <map>
#include <mutex>

#include "System/QORMutex.h"
#include "drawing/QORGraphicsDriver.h"
#include "materialmodels/VisMIAModels.h"
#include "materialmodels/l_VisBasicMaterialModel.h"
#include "materialmodels/l_VisKVPBRModel.h"
#include "materialmodels/l_VisMDLModel.h"
#include "materialmodels/l_VisShaderMaterialModel.h"
#include "materialmodels/l_VisSpecularGlossinessModel.h"
#include "materials/VisMaterialModel.h"

using namespace VisMaterialModelVersion;

namespace {

using Letter = std::unique_ptr<l_VisMaterialModel>;

template <class Kind>
Letter New(Release release) {
  if constexpr (std::is_constructible_v<Kind, Release>)
    return std::make_unique<Kind>(release);
  else
    return std::make_unique<Kind>();
}

Letter NewKVPBR(Release release) {
  if (release == e19x) return New<l_EVisuPBRModel>(release);
  return release == e21x ? New<l_VisKVPBR21Model>(release) : New<l_VisKVPBR22Model>(release);
}

struct Maker {
  Type type;
  Letter (*make)(Release);
};
constexpr Maker Makers[] = {
    {eBasic, New<l_VisBasicMaterialModel>},
    {eSpecularGlossiness, New<l_VisSpecularGlossinessModel>},
    {eKVPBR, NewKVPBR},
    {eMIAComplex, New<l_VisMIAComplexModel>},
    {eMIADiffuse, New<l_VisMIADiffuseModel>},
    {eMIAAnisotropicMetal, New<l_VisMIAAnisotropicMetalModel>},
    {eMDLGeneric, New<l_VisMDLModel>},
};

const VisMaterialModel* NewModel(const TypeDesc& desc) {
  const auto maker = std::ranges::find(Makers, desc.GetType(), &Maker::type);
  if (maker == std::end(Makers)) return nullptr;
  Letter letter = maker->make(desc.GetRelease());
  // The first release knew no gamma correction.
  for (int i = 0; desc.GetRelease() <= e17x && i < letter->GetNbParams(); ++i)
    letter->SetParamGammaCorrection(i, false);
  return new VisMaterialModel(std::move(letter));
}

}  // namespace

const VisMaterialModel* VisMaterialModelPool::GetModel(const TypeDesc& desc) {
  constexpr auto& supported = TypeDesc::supportedMaterialModelVersions;
  static constinit std::atomic<const VisMaterialModel*> models[supported.size()];
  static constinit std::mutex mutex;

  const auto found = std::ranges::find(supported, desc);
  if (found == supported.end()) return nullptr;
  std::atomic<const VisMaterialModel*>& model = models[found - supported.begin()];
  if (!model) {
    const std::lock_guard lock(mutex);
    if (!model) model = NewModel(desc);
  }
  return model;
}

const VisMaterialModel* VisMaterialModelPool::GetShaderModel(const QORUnicodeString& effect) {
  static auto& models = *new std::map<QORUnicodeString, const VisMaterialModel*>;
  // Not the pool's lock, since a letter asks for its base model; and no new one, since readers of files come
  // here with this one held.
  const std::lock_guard lock(s_MutexForCreateKVFX0Effect);
  const VisMaterialModel*& model = models[effect];
  if (!model) model = new VisMaterialModel(std::make_unique<l_VisShaderMaterialModel>(effect));
  return model;
}
