#include "occurrence/VisSGLayerPriorityFeature.h"

#include "drawinfo/vDrawableData.h"
#include "graph/QORRepDrawInfoServices.h"
#include "occurrence/VisSGOccurrenceObserver.h"
#include "occurrence/VisSGRepClass.h"

using Own = VisSGLayerPriorityFeature;

auto VisSGLayerPriorityHandler::_CreateFeature(QORRep& rep, Node*, bool, bool) -> Feature* {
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
