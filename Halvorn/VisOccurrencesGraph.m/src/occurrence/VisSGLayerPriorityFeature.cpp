/*
 * Works out when an occurrence is painted, from the priority in a custom rep's drawable data and
 * from the layers of ISO bags. A new feature knows its own rep only; UpdateIsoPriorities then
 * passes layers on among siblings. Later edits go through Change, which compares bits, so that
 * nothing is touched or announced without a difference.
 */
#include "occurrence/VisSGLayerPriorityFeature.h"

#include "drawinfo/vDrawableData.h"
#include "graph/QORRepDrawInfoServices.h"
#include "occurrence/VisSGOccurrenceObserver.h"
#include "occurrence/VisSGRepClass.h"
#include "reps/QORISO3DBagRep.h"

namespace {

using Own = VisSGLayerPriorityFeature;

// Data with the defaults comes into being unannounced, so it counts as none.
const vPriorityDrawableData* FindPriority(QORRep& rep) {
  QOROnStackBorrowPtr<QORCompDrawInformations> informations;
  if (!VisSGRepClass::Of(rep).isCustomRep ||
      !QORRepDrawInfoServices::GetCompDrawInformationsBorrow(rep, informations))
    return nullptr;
  const auto* const data = dynamic_cast<const vPriorityDrawableData*>(informations->GetIDrawableData());
  return data && (data->GetRepPriority() != 0 || data->GetGASPrioUsageForNoneType()) ? data : nullptr;
}

// The rep class is checked first, as the static_cast relies on it.
std::optional<unsigned> FindLayer(const QORRep& rep) {
  if (!VisSGRepClass::Of(rep).isIsoBag) return {};
  return static_cast<const QORISO3DBagRep&>(rep).GetDrawLayer();
}

}  // namespace

auto VisSGLayerPriorityHandler::_CreateFeature(QORRep& rep, Node*, bool, bool) -> Feature* {
  const vPriorityDrawableData* const data = FindPriority(rep);
  const std::optional<unsigned> layer = FindLayer(rep);
  if (!data && !layer) return nullptr;
  Own* const feature = Own::Create(GetObserver());
  if (data) feature->SetDrawPriority(data->GetGASPrioUsageForNoneType(), data->GetRepPriority());
  if (layer) feature->SetIsoPriority(true, *layer);
  return feature;
}

bool VisSGLayerPriorityHandler::Change(Node& node, auto&& change) {
  if (!Serves(node)) return false;
  // A scratch feature takes the edit, so a node gets a feature of its own only when there is
  // something to keep.
  Own wanted;
  Own* feature = node.Own<VisSGLayerPriorityFeature>();
  if (feature) wanted.Put(Own::AllBits, feature->_bits);
  const uint64_t before = wanted._bits;
  change(wanted);
  if (wanted._bits == before) return false;
  if (!feature) node.AddFeature(feature = Own::Create(GetObserver()));
  feature->Put(Own::AllBits, wanted._bits);
  if (!feature->Has(Own::AllBits)) EraseFeature(node);
  return true;
}

bool VisSGLayerPriorityHandler::Refresh(Node& node) {
  const vPriorityDrawableData* const data = FindPriority(*node.GetSGNode());
  return Change(node, [&](Own& feature) {
    // Without data the draw part is wiped; the ISO part stays as it is.
    feature.SetDrawPriority(data && data->GetGASPrioUsageForNoneType(), data ? data->GetRepPriority() : 0);
  });
}

void VisSGLayerPriorityHandler::_SetIsoPriority(Node& node, std::optional<unsigned> priority) {
  if (Change(node, [&](Own& feature) { feature.SetIsoPriority(priority.has_value(), priority.value_or(0)); }))
    Notify(node);
}

// Sons in the order plain, bag of layer 0, plain, bag of layer 2, plain get none, 0, 1, 2, 3. A
// plain son that has ISO bags among its own sons gets 1 instead of the running value.
void VisSGLayerPriorityHandler::UpdateIsoPriorities(Node& bag) {
  std::optional<unsigned> next;
  const auto settle = [&](Node& node, std::optional<unsigned> otherwise) {
    const Own* const own = node.Own<VisSGLayerPriorityFeature>();
    if (!own && !otherwise) return std::optional<unsigned>();
    const std::optional<unsigned> layer = own ? FindLayer(*node.GetSGNode()) : std::nullopt;
    _SetIsoPriority(node, layer ? layer : own && own->Has(Own::HasIsoSons) ? Own::DefaultIso : otherwise);
    return layer;
  };
  bag.ForEachAliveSon([&](Node& son) {
    if (const std::optional<unsigned> layer = settle(son, next)) next = *layer + 1;
  });
  // Read when the bag's father settles its sons, hence the order from the leaves up. It isn't
  // announced, as it doesn't change the bag's priority by itself.
  Change(bag, [&](Own& feature) { feature.Set(Own::HasIsoSons, next.has_value()); });
  // The root has no father that would settle it.
  if (bag.IsRootNode()) settle(bag, {});
}

void VisSGLayerPriorityHandler::UpdateFeature(const VisSGOccurrenceUpdateData& change, QORRep& rep) {
  if (change.selector == VisSGPriority_Draw) VisSGHandlerOf::UpdateFeature(change, rep);
  if (change.selector != VisSGPriority_Iso) return;
  ForEachOccurrence(rep, [&](Node& node) {
    // A bag's layer also decides that of later siblings, so the whole row is redone.
    node.IsRootNode() ? _SetIsoPriority(node, FindLayer(rep)) : UpdateIsoPriorities(*node.GetFather());
  });
}
