/*
 * Builds the render properties of an occurrence from its rep and from the features above.
 * _CreateFeature first lets Extract read the rep, gives up a feature that holds nothing of its
 * own, and only then lets Inherit fill the gaps. Count adds each finished feature to the handler's
 * totals and takes it off again in DestroyFeature.
 */
#include "occurrence/VisSGRenderPropFeature.h"

#include "materials/QORMaterialIBLParameters.h"
#include "materials/VisMaterialApplication.h"
#include "occurrence/VisRaytraceabilityStatusHandler.h"
#include "occurrence/VisSGCutCounter.h"
#include "occurrence/VisSGDecals.h"
#include "occurrence/VisSGOccurrenceObserver.h"
#include "occurrence/VisSGRepClass.h"
#include "passes/CustomPassManager.h"
#include "primitives/QOR3DAnnotationTextGP.h"
#include "reps/QOR3DCustomRep.h"
#include "reps/QOR3DFilterBagRep.h"
#include "scenegraph/QORVisActor.h"

namespace {

using Own = VisSGRenderPropFeature;

// Texts that faces hide are tested against the depths of the picture.
bool NeedsZMap(const QOR3DCustomRep& rep) {
  for (int i = 0; i < rep.GetGPSize(); ++i) {
    const auto* const text = QORSysDynamicCast<QOR3DAnnotationTextGP>(rep.GetGP(i));
    if (text && text->IsDepthTestEnabled() == 1) return true;
  }
  return false;
}

}  // namespace

Own::VisSGRenderPropFeature() {
  Set(DefaultFlags, true);
}

Own::~VisSGRenderPropFeature() = default;

bool Own::IsEmpty() const {
  // A single departure from the defaults is enough to keep a feature: an actor that merely casts
  // no shadows has one, though its counts are 0.
  return _filterCounts == std::array<uint32_t, 3>{} && _decalCount == 0 &&
         _lightChannels == kAllLightChannels && IsDefaultRenderFlags() && !_ibl && _textures.empty();
}

void Own::Extract(QORRep& rep) {
  const VisSGRepClass repClass = VisSGRepClass::Of(rep);
  if (repClass.isFilterBag) {
    const auto& bag = static_cast<QOR3DFilterBagRep&>(rep);
    VisSGCutCounter cuts;
    bag.Visit(cuts);
    _filterCounts = cuts.counts;
    Set(NotRaytraceable, !VisRaytraceabilityStatusHandler::IsFilterRaytraceable(bag));
  }
  _decalCount = VisSGDecalHelpers::GetDecalCount(rep);
  // Looked up for actors too, since the mode of their light map is read from it further down.
  const VisMaterialApplication* application = VisSGMaterialHandler::FindApplication(rep);
  IVisTexturePtr lightMap;
  if (repClass.registeredType == VisSGOccurrenceNode::RegisteredTypes::Actor) {
    const auto& actor = static_cast<QORVisActor&>(rep);
    const QORVisActorProperties& properties = actor.GetProperties();
    Set(CastsShadows, properties.IsShadowCaster());
    Set(ReceivesShadows, properties.IsShadowReceiver());
    Set(CastsReflections, properties.IsReflectionCaster());
    Set(ReceivesReflections, properties.IsReflectionReceiver());
    _lightChannels = properties.GetLightChannels();
    _ibl = properties.GetIBLParameters();
    lightMap = actor.GetMap(QORVisActor::eLightMap);
  } else if (application) {
    _ibl = application->GetIBLParameters();
    // The application that carries the light map may be another than the one found first, which
    // still supplies the IBL parameters.
    if (const auto* const lit = VisMaterialApplication::FindLightMap(rep.GetListOfMaterialApplication())) {
      application = lit;  // which also says how its map is shown
      lightMap = lit->GetLightMapTexture();
    }
  }
  // GetIBLRevision answers the number as it was at this moment, even if the parameters change
  // later.
  if (_ibl) _iblRevision = _ibl->GetRevision();
  if (lightMap != nullptr) {
    _textures.emplace_back(VisMaterialEnum::eUVSlot_Lightmap, lightMap);
    Set(Illuminance, application && application->GetLightMapMode() == VisMaterialEnum::eLightMapModeOn);
  }
  // Both bits start alike, but Inherit may change ZMap alone; OwnZMap goes on saying what this rep
  // needs.
  Set(ZMap | OwnZMap, repClass.isCustomRep && NeedsZMap(static_cast<QOR3DCustomRep&>(rep)));
  _customFilters = CustomPassManager::GetRepCustomFilters(&rep);
}

void Own::Inherit(const Own& above) {
  constexpr uint64_t Look = DefaultFlags | Illuminance | ZMap;
  // These flags are inherited as one group, and only if the rep left all of them at their
  // defaults, which make 480. A rep that needs a depth map has 480 + 1024 = 1504, so it keeps its
  // own shadow and reflection flags as well.
  if ((_bits & Look) == DefaultFlags) Put(Look, above._bits);
  // The feature above went through Inherit when it was made, so asking the nearest one is enough.
  Set(BelowNotRaytraceable, !above.IsRaytracable());
  if (_lightChannels == kAllLightChannels) _lightChannels = above._lightChannels;
  if (_textures.empty()) _textures = above._textures;
  if (_customFilters.empty()) _customFilters = above._customFilters;
  // The revision belongs to the parameters and has to come from the same feature as they do.
  if (!_ibl) _ibl = above._ibl, _iblRevision = above._iblRevision;
}

auto VisSGRenderPropHandler::_CreateFeature(QORRep& rep, Node* father, bool, bool) -> Feature* {
  Own* const feature = Own::Create(GetObserver());
  feature->Extract(rep);
  // Must precede Inherit, after which values from above would make a feature look filled. IsEmpty
  // leaves out the custom filters, so they are asked for separately.
  if (feature->IsEmpty() && feature->_customFilters.empty()) {
    feature->Destroy(GetObserver());
    return nullptr;
  }
  if (const Own* const above = Node::Nearest<Own>(father)) feature->Inherit(*above);
  Count(*feature, 1);
  return feature;
}

void VisSGRenderPropHandler::DestroyFeature(Feature& feature) {
  // Has to come first, as the counts are read from the feature that the next call gives up.
  Count(static_cast<Own&>(feature), -1);
  VisSGHandlerOf::DestroyFeature(feature);
}

void VisSGRenderPropHandler::Count(const Own& feature, int64_t sign) {
  // The signed 64-bit sign makes the product signed too, so a count of 3 is taken off as -3.
  for (int kind = 0; kind < 3; ++kind) _filters[kind] += sign * feature._filterCounts[kind];
  _decals += sign * feature._decalCount;
  _zMaps += sign * feature.Has(Own::OwnZMap);
}
