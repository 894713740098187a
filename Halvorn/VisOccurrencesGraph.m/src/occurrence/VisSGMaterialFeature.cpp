/*
 * Decides which material, mapping keys, rendering style and decals an occurrence shows, from its
 * rep and the nearest material feature above. That feature is read during creation, so fathers
 * have to be done before their sons. Materials are held as uses in the observer's pool; decals are
 * stacked along the path from the root and looked up in the observer's tree, while subscriptions
 * follow their projectors. DestroyFeature gives all three back.
 */
#include "occurrence/VisSGMaterialFeature.h"

#include <ranges>
#include <string_view>

#include "System/QORGetEnv.h"
#include "materials/QORMaterialApplication.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialMapping.h"
#include "occurrence/VisRaytraceabilityStatusHandler.h"
#include "occurrence/VisSGDecals.h"
#include "occurrence/VisSGMaterialUpdateSubscriber.h"
#include "occurrence/VisSGMatrixFeature.h"
#include "occurrence/VisSGOccurrenceObserver.h"
#include "occurrence/VisSGRepClass.h"

// The tree holds no references, and the rep may drop its applications before the feature follows.
struct VisSGMaterialFeature::Decals {
  std::vector<QORHandler<VisMaterialApplication>> applications;
  // What was subscribed, for DestroyFeature to undo exactly, whatever the rep lists by then.
  std::vector<const QORDecalProjector*> watched;
  const QORRep* rep;
};

namespace {

using Own = VisSGMaterialFeature;

// An empty map stands for the defaults: no application, default mapping info, or the same explicit
// mappings as a newly made application.
std::vector<UVKeyPair> MakeKeyMap(const VisMaterialApplication* application) {
  if (!application || application->_IsDefaultMappingInfo()) return {};
  static const QORMaterialApplication& standard = *new QORMaterialApplication;
  const auto own = application->_GetMapping().GetExplicitMappings();
  if (std::ranges::equal(own, standard.GetVisuImpl()->_GetMapping().GetExplicitMappings())) return {};
  return {own.begin(), own.end()};
}

bool HasRenderingStyle(const QORRep& rep) {
  // Read once: unset or "0" observes styles, "1" turns it off, and later changes have no effect.
  static const bool observed = [] {
    const char* const value = QORGetEnv("VisDeactivateCustomRenderingStyleObservation");
    return !value || std::string_view(value) == "0";
  }();
  return observed && VisSGRepClass::Of(rep).isPLMBag;
}

}  // namespace

// Defaulted here because Decals is complete only in this file, and deleting it needs the complete
// type.
Own::VisSGMaterialFeature() = default;
Own::~VisSGMaterialFeature() = default;

bool VisSGMaterialHandler::ApplySonMaterial(uint32_t sonLayer, uint32_t fatherLayer, unsigned sonInheritance,
                                            unsigned fatherMode) {
  // The father's values go first and the mode before the layer, unlike in the signature above. All
  // are unsigned, so a mix-up would compile.
  return VisMaterialApplication::DoesNewMaterialWin(fatherMode, fatherLayer, sonInheritance, sonLayer);
}

VisMaterialApplication* VisSGMaterialHandler::FindApplication(const QORRep& rep) {
  return VisMaterialApplication::ChooseForRep(rep.GetListOfMaterialApplication());
}

VisSGMaterialUpdateSubscriber* VisSGMaterialHandler::GetMaterialPool() const {
  return GetObserver().GetMaterialUpdateSubscriber();
}

uint64_t VisSGMaterialHandler::GetHandlerSize() const {
  return sizeof *this + GetMaterialPool()->GetSize();
}

auto VisSGMaterialHandler::_CreateFeature(QORRep& rep, Node* father, bool, bool) -> Feature* {
  const QORMaterialApplication* const last = rep.GetMaterialApplication();
  const bool hasStyle = HasRenderingStyle(rep);
  if (!last && !hasStyle) return nullptr;
  const Own* const above = Node::Nearest<Own>(father);
  const bool inherits = above && above->_materialId;
  VisMaterialApplication* const application = FindApplication(rep);
  // Inheritance 0 rules the rep's own material out. Otherwise it applies if nothing comes from
  // above, or if ApplySonMaterial prefers it to the one above.
  const bool applies =
      application && application->GetGraphicMaterial() && application->GetInheritance() != 0 &&
      (!inherits || ApplySonMaterial(application->GetLayer(), above->_layer, application->GetInheritance(),
                                     above->GetInheritMode()));
  std::vector<UVKeyPair> keyMap = MakeKeyMap(application ? application
                                             : last      ? last->GetVisuImpl()
                                                         : nullptr);
  const bool hasDecal = VisSGDecalHelpers::HasDecal(rep);
  if (!applies && keyMap.empty() && !hasDecal && !hasStyle) return nullptr;

  Own& feature = *Own::Create(GetObserver());
  feature._parent = above;
  feature._keyMap = std::move(keyMap);
  feature.Set(Own::OwnMaterial, applies);
  feature.SetRaytraceability(true);
  // An inherited material is entered here as well, with a use of its own, since sons look no
  // further than the nearest feature.
  if (applies || inherits)
    SetMaterial(feature,
                applies ? *application : *GetMaterialPool()->GetMaterialApplication(above->_materialId));
  constexpr unsigned CustomStyle = 4;
  // A style from above wins over the rep's own: 2 above and 3 here give 2, 0 above and 3 here give
  // 3.
  feature._renderingStyle = above && above->_renderingStyle ? above->_renderingStyle
                            : hasStyle                      ? rep.GetPLMRenderingStyle(CustomStyle)
                                                            : 0;
  if (hasDecal) WatchDecals(feature, rep);
  // Comes last, because ResolveDecals reads _decals, _layer and OwnMaterial. A feature without
  // decals needs it too if there are some above, as its own material joins the stack.
  if (hasDecal || (above && above->_decalNode)) feature._decalNode = ResolveDecals(feature, rep, father);
  return &feature;
}

void VisSGMaterialHandler::SetMaterial(Own& feature, VisMaterialApplication& application) {
  // For a new feature only: an earlier id would be overwritten without its release.
  feature._materialId = GetMaterialPool()->AddRefMat(GetObserver(), &application);
  feature._layer = application.GetLayer();
  feature.SetInheritMode(application.GetInheritance());
  feature.SetRaytraceability(
      VisRaytraceabilityStatusHandler::CheckMaterialRaytraceability(application.GetGraphicMaterial()));
  feature._uvTransform = VisSGDecalHelpers::GetPlacement(application);
}

void VisSGMaterialHandler::WatchDecals(Own& feature, QORRep& rep) {
  feature._decals.reset(new Own::Decals{{}, {}, &rep});
  for (const QORMaterialApplication* const held : rep.GetListOfMaterialApplication()) {
    const QORDecalProjector* const projector = held ? held->GetVisuImpl()->GetDecalProjector() : nullptr;
    if (!projector) continue;
    feature._decals->applications.emplace_back(held->GetVisuImpl());
    feature._decals->watched.push_back(projector);
    GetObserver().GetDecalUpdateSubscriber()->AddDecalOnRep(projector, &rep);
  }
}

// Stacks the whole path: a decal further down may come to lie between those above.
const QORDecalTree::Node* VisSGMaterialHandler::ResolveDecals(Own& feature, QORRep& rep, Node* father) {
  QORDecalStack stack;
  const auto push = [&](Own& own, QORRep& ownRep, const Node* ownFather) {
    if (own._decals)
      VisSGDecalHelpers::PushDecals(stack, ownRep, VisSGMatrixHandler::ComputeWorldMatrix(ownRep, ownFather),
                                    &own);
    // An inherited material has been applied already at the ancestor that owns it.
    if (own.IsMaterialOwn()) stack.ApplyMaterial(own._layer);
  };
  std::vector<Own*> path;
  for (const Node* node = father; node; node = node->GetFather()) {
    if (Own* const own = node->Own<VisSGMaterialFeature>()) path.push_back(own);
  }
  for (Own* const own : path | std::views::reverse)
    push(*own, *own->GetHost()->GetSGNode(), own->GetHost()->GetFather());
  // The new feature has no host yet, so its rep and father are passed in.
  push(feature, rep, father);
  DecalTreePosition position;
  VisSGDecalTreeResolver resolver(position);
  // Fills position through the resolver, so GetNode has to follow.
  stack.CommitOperation(resolver);
  return GetObserver().GetDecalTree()->GetNode(nullptr, position.items);
}

void VisSGMaterialHandler::DestroyFeature(Feature& feature) {
  Own& own = static_cast<Own&>(feature);
  GetMaterialPool()->ReleaseMat(GetObserver(), own._materialId);
  GetObserver().GetDecalTree()->ReleaseNode(own._decalNode);
  if (own._decals) {
    for (const QORDecalProjector* const projector : own._decals->watched)
      GetObserver().GetDecalUpdateSubscriber()->RemoveDecalOnRep(projector, own._decals->rep);
  }
  // Last, since _decals is read until here.
  own.Destroy(GetObserver());
}
