#include "occurrence/VisSGLayerPriorityFeature.h"

#include <optional>

#include "drawinfo/vDrawableData.h"
#include "graph/QORRepDrawInfoServices.h"
#include "occurrence/VisSGOccurrenceObserver.h"
#include "occurrence/VisSGRepClass.h"
#include "reps/QORISO3DBagRep.h"

using Own = VisSGLayerPriorityFeature;

// The layer of an ISO bag, or the one after that of the last such sibling before the rep.
static std::optional<unsigned> FindLayer(QORRep& rep, VisSGOccurrenceNode* father) {
  if (const auto* const bag = dynamic_cast<QORISO3DBagRep*>(&rep)) return bag->GetDrawLayer();
  const Own* const above = father ? father->Own<Own>() : nullptr;
  const list<QORRep>* const siblings =
      above && above->IsIsoPriority() && father->GetSGNode() ? father->GetSGNode()->GetChildren() : nullptr;
  std::optional<unsigned> layer;
  for (int i = 0; siblings && i < siblings->Size() && (*siblings)[i] != &rep; ++i) {
    if (const auto* const bag = dynamic_cast<QORISO3DBagRep*>((*siblings)[i]))
      layer = bag->GetDrawLayer() + 1;
  }
  return layer;
}

auto VisSGLayerPriorityHandler::_CreateFeature(QORRep& rep, Node* father, bool, bool) -> Feature* {
  const auto isLayered = [](QORRep* bag) { return dynamic_cast<QORISO3DBagRep*>(bag) != nullptr; };
  if (father && isLayered(&rep) && !isLayered(father->GetSGNode())) _SetIsoPriority(*father, 1);
  Own* feature = CreateDrawPriority(rep);
  if (const std::optional<unsigned> layer = FindLayer(rep, father)) {
    if (!feature) feature = Own::Create(GetObserver());
    feature->SetIsoPriority(true, *layer & 3);
  }
  return feature;
}

Own* VisSGLayerPriorityHandler::CreateDrawPriority(QORRep& rep) {
  QOROnStackBorrowPtr<QORCompDrawInformations> informations;
  if (!VisSGRepClass::Of(rep).isCustomRep ||
      !QORRepDrawInfoServices::GetCompDrawInformationsBorrow(rep, informations))
    return nullptr;
  const auto* const data = dynamic_cast<const vPriorityDrawableData*>(informations->GetIDrawableData());
  // Data with the defaults comes into being unannounced, so it counts as none.
  if (!data || (data->GetRepPriority() == 0 && !data->GetGASPrioUsageForNoneType())) return nullptr;
  Own* const feature = Own::Create(GetObserver());
  feature->SetDrawPriority(data->GetGASPrioUsageForNoneType(), data->GetRepPriority());
  return feature;
}

Own& VisSGLayerPriorityHandler::MakeFeature(Node& node) {
  if (!node.HasFeatureId(GetFeatureId())) node.AddFeature(Own::Create(GetObserver()));
  return *node.Own<VisSGLayerPriorityFeature>();
}

bool VisSGLayerPriorityHandler::Refresh(Node& node) {
  const Own* const former = node.Own<VisSGLayerPriorityFeature>();
  const bool hasIso = former && former->IsIsoPriority();
  const unsigned iso = hasIso ? former->GetIsoPriority() : 0;
  const bool differs = VisSGHandlerOf::Refresh(node);
  if (hasIso) MakeFeature(node).SetIsoPriority(true, iso);
  return differs;
}

void VisSGLayerPriorityHandler::_SetIsoPriority(Node& node, unsigned priority) {
  if (node.IsMarkedForDeletion() || !Serves(node)) return;
  MakeFeature(node).SetIsoPriority(true, priority);
  Notify(node);
}

void VisSGLayerPriorityHandler::UpdateFeature(const VisSGOccurrenceUpdateData& change, QORRep& rep) {
  if (change.selector == VisSGPriority_Draw) VisSGHandlerOf::UpdateFeature(change, rep);
  if (change.selector != VisSGPriority_Iso) return;
  ForEachOccurrence(rep, [&](Node& node) {
    _SetIsoPriority(node, change.parameter);
    if (node.IsRootNode()) return;
    const Node::Sons siblings = node.GetFather()->GetSons();
    for (Node* const later : Node::Sons(std::ranges::find(siblings, &node) + 1, siblings.end())) {
      if (later->GetSGNode() && later->GetSGNode()->IsAKindOf("QORISO3DBagRep")) break;
      _SetIsoPriority(*later, change.parameter + 1);
    }
  });
}
