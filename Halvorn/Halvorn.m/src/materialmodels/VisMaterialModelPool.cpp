/*
 * Makes material models on demand and shares them. GetModel keeps one for each supported
 * description, which NewModel builds by looking up the kind in Makers. GetShaderModel keeps models
 * of effects in a map, by path and, where a document's own description is needed, by path and
 * description. The two stores have separate mutexes. Models that have been handed out aren't
 * deleted here, so callers may hold on to the pointers.
 */
#include "materialmodels/VisMaterialModelPool.h"

#include <algorithm>
#include <atomic>
#include <map>
#include <mutex>

#include "System/QORMutex.h"
#include "drawing/QORGraphicsDriver.h"
#include "materialmodels/VisKeptEffect.h"
#include "materialmodels/VisMIAModels.h"
#include "materialmodels/VisPaintModels.h"
#include "materialmodels/VisQBKModels.h"
#include "materialmodels/l_VisBasicMaterialModel.h"
#include "materialmodels/l_VisKVPBRModel.h"
#include "materialmodels/l_VisMDLModel.h"
#include "materialmodels/l_VisShaderMaterialModel.h"
#include "materialmodels/l_VisSpecularGlossinessModel.h"
#include "materials/VisMaterialModel.h"

using namespace VisMaterialModelVersion;

namespace {

using Letter = std::unique_ptr<l_VisMaterialModel>;

// Gives every kind the same signature, so that its address fits into Makers. A kind that can't be
// built from a Release ignores the argument.
template <class Kind>
Letter New(Release release) {
  // The branch not taken isn't instantiated, so a kind needs just one of the two constructors. A
  // constructor whose parameter a Release converts to counts as well.
  if constexpr (std::is_constructible_v<Kind, Release>)
    return std::make_unique<Kind>(release);
  else
    return std::make_unique<Kind>();
}

// Any release other than e19x and e21x gets the e22x model, so a new release needs its own case
// here.
Letter NewKVPBR(Release release) {
  if (release == e19x) return New<l_EVisuPBRModel>(release);
  return release == e21x ? New<l_VisKVPBR21Model>(release) : New<l_VisKVPBR22Model>(release);
}

struct Maker {
  Type type;
  Letter (*make)(Release);
};
// Searched by type from the top. A supported description whose type has no row makes GetModel
// return null.
constexpr Maker Makers[] = {
    {eBasic, New<l_VisBasicMaterialModel>},
    {eSpecularGlossiness, New<l_VisSpecularGlossinessModel>},
    {eKVPBR, NewKVPBR},
    {eQBKComplex, New<l_VisQBKComplexModel>},
    {eQBKAnisotropicMetal, New<l_VisQBKAnisotropicMetalModel>},
    {eQBKBasic, New<l_VisQBKBasicModel>},
    {eQBKCarPaint, New<l_VisQBKCarPaintModel>},
    {eQBKClearGlass, New<l_VisQBKClearGlassModel>},
    {eQBKColoredGlass, New<l_VisQBKColoredGlassModel>},
    {eQBKDiamond, New<l_VisQBKDiamondModel>},
    {eQBKDiffuse, New<l_VisQBKDiffuseModel>},
    {eQBKEmissive, New<l_VisQBKEmissiveModel>},
    {eQBKFrostedGlass, New<l_VisQBKFrostedGlassModel>},
    {eQBKPolishedMetal, New<l_VisQBKPolishedMetalModel>},
    {eQBKPolishedPlastic, New<l_VisQBKPolishedPlasticModel>},
    {eQBKSatinatedMetal, New<l_VisQBKSatinatedMetalModel>},
    {eQBKSoftPlastic, New<l_VisQBKSoftPlasticModel>},
    {eQBKTranslucent, New<l_VisQBKTranslucentModel>},
    {eMIAComplex, New<l_VisMIAComplexModel>},
    {eMIADiffuse, New<l_VisMIADiffuseModel>},
    {eMIAAnisotropicMetal, New<l_VisMIAAnisotropicMetalModel>},
    {eMIAClearGlass, New<l_VisMIAClearGlassModel>},
    {eMIAColoredGlass, New<l_VisMIAColoredGlassModel>},
    {eMIAFrostedGlass, New<l_VisMIAFrostedGlassModel>},
    {eMIADiamond, New<l_VisMIADiamondModel>},
    {eMIAReflectiveTranslucent, New<l_VisMIAReflectiveTranslucentModel>},
    {eMIAPolishedMetal, New<l_VisMIAPolishedMetalModel>},
    {eMIASatinatedMetal, New<l_VisMIASatinatedMetalModel>},
    {eMIAPolishedPlastic, New<l_VisMIAPolishedPlasticModel>},
    {eMIASoftPlastic, New<l_VisMIASoftPlasticModel>},
    {eMIPCarPaint, New<l_VisMIPCarPaintModel>},
    {eMIPMetallicPaint, New<l_VisMIPMetallicPaintModel>},
    {eXRiteCarPaint2, New<l_VisAxfModel>},
    {eMDLGeneric, New<l_VisMDLModel>},
};

const VisMaterialModel* NewModel(const TypeDesc& desc) {
  const auto maker = std::ranges::find(Makers, desc.GetType(), &Maker::type);
  if (maker == std::end(Makers)) return nullptr;
  // The gamma settings are changed while the letter is still owned here, before the model takes it
  // over. The release is tested in the loop's condition, so for later releases the loop doesn't
  // run at all.
  Letter letter = maker->make(desc.GetRelease());
  // The first release knew no gamma correction.
  for (int i = 0; desc.GetRelease() <= e17x && i < letter->GetNbParams(); ++i)
    letter->SetParamGammaCorrection(i, false);
  return new VisMaterialModel(std::move(letter));
}

}  // namespace

const VisMaterialModel* VisMaterialModelPool::GetModel(const TypeDesc& desc) {
  constexpr auto& supported = TypeDesc::supportedMaterialModelVersions;
  // One slot for each supported description, at the same position as in that list. Being
  // constinit, slots and mutex are ready before any dynamic initialisation, so other static
  // objects may call this.
  static constinit std::atomic<const VisMaterialModel*> models[supported.size()];
  static constinit std::mutex mutex;

  const auto found = std::ranges::find(supported, desc);
  if (found == supported.end()) return nullptr;
  std::atomic<const VisMaterialModel*>& model = models[found - supported.begin()];
  // The first test spares the lock once the model exists; the second is needed because another
  // thread may have made it during the wait. A slot for which NewModel returned null stays empty
  // and is tried again next time.
  if (!model) {
    // This mutex can't be locked twice by one thread, so a letter built here must not ask GetModel
    // for a model that hasn't been made yet.
    const std::lock_guard lock(mutex);
    if (!model) model = NewModel(desc);
  }
  return model;
}

using EffectModels = std::map<std::string, const VisMaterialModel*>;

// Whoever asks for them holds the mutex of effects. That isn't the pool's, since a letter asks for its base
// model; and no new one, since readers of files come here with this one held.
static EffectModels& GetEffectModels() {
  // Allocated and never freed, so the map outlives the destructors of static objects that may
  // still use its models at exit.
  static auto& models = *new EffectModels;
  return models;
}

const VisMaterialModel* VisMaterialModelPool::GetShaderModel(const QORUnicodeString& effect) {
  const std::lock_guard lock(s_MutexForCreateKVFX0Effect);
  // The lookup inserts a null entry for a new path, and the reference lets the next line fill it
  // in place.
  const VisMaterialModel*& model = GetEffectModels()[effect.ConvertToChar()];
  if (!model) model = new VisMaterialModel(std::make_unique<l_VisShaderMaterialModel>(effect));
  return model;
}

// Chooses between the effect that CreateKVFX0Effect supplies and the one described in the
// document.
const VisMaterialModel* VisMaterialModelPool::GetShaderModel(const QORUnicodeString& effect,
                                                             const VisJSONValue& document) {
  const std::lock_guard lock(s_MutexForCreateKVFX0Effect);
  const std::string path = effect.ConvertToChar();
  const auto make = [&](QORIShader* shader) {
    return new VisMaterialModel(std::make_unique<l_VisShaderMaterialModel>(effect, shader));
  };
  const VisMaterialModel*& model = GetEffectModels()[path];
  // Also replaces a model made without a custom shader by the other overload. The old one isn't
  // deleted, so pointers to it stay valid. If no effect can be created, the entry stays as it was.
  if (!model || !model->GetCustomShader()) {
    if (QORIShader* const own = CreateKVFX0Effect()) model = make(own);
  }
  // Built on every call, since its number of techniques decides. With 3 techniques of its own
  // against 2 in the document the effect is used; with 0 against 2 the document's description is.
  auto kept = std::make_unique<VisKeptEffect>(document);
  // An effect without techniques couldn't be read.
  if (model && model->GetCustomShader() && model->GetNumberOfTechniques() >= kept->GetNbTechniques())
    return model;
  // The description is part of the key, so documents that describe one path differently get
  // different models, and equal ones share. Inserting into a std::map leaves the reference above
  // valid.
  const VisMaterialModel*& described = GetEffectModels()[path + '\n' + kept->GetDescription()];
  // The kept effect is handed over only if a new model is made; otherwise the unique_ptr deletes
  // it on return.
  if (!described) described = make(kept.release());
  return described;
}
