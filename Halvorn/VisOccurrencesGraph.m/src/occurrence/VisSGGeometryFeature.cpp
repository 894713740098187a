/*
 * Collects the materials that a drawable's primitives use and holds a use of each in the
 * observer's pool while the feature lives. A new place of a part copies the list from the first
 * place if that is current; otherwise the drawable is enumerated. When materials may have changed,
 * the feature is replaced at once or, with asynchronous notifications, queued in _late until
 * CatchUp. A queued feature knows its position, so that DestroyFeature can blank the entry.
 */
#include "occurrence/VisSGGeometryFeature.h"

#include "base/QORVizStaticCodeExtension.h"
#include "drawinfo/vIDrawable.h"
#include "occurrence/VisSGMaterialUpdateSubscriber.h"
#include "occurrence/VisSGOccurrenceObserver.h"

namespace {

// Takes a use of each material.
struct VisSGGeomMaterialEnumerator final : vIDrawable::MaterialEnumerator {
  VisSGGeomMaterialEnumerator(VisSGOccurrenceObserver& observer, std::vector<uint32_t>& ids)
      : observer(observer), ids(ids) {}
  // Stores an id at each call, even for a repeated material, since DestroyFeature releases one use
  // for each id.
  void EnumerateMaterialsCallback(VisMaterialApplication* application) override {
    ids.push_back(observer.GetMaterialUpdateSubscriber()->AddRefMat(observer, application));
  }

  VisSGOccurrenceObserver& observer;
  std::vector<uint32_t>& ids;
};

}  // namespace

auto VisSGGeometryHandler::_CreateFeature(QORRep& rep, Node* father, bool, bool) -> Feature* {
  if (!father) return nullptr;
  // The faces of a part are read once, however often it is placed.
  const NodesSet* const nodes = GetObserver().GetOccurrencesNodes(rep);
  const Node* const first = nodes ? nodes->FirstOccurrence() : nullptr;
  // A feature waiting in _late has an outdated list, and one whose host is marked for deletion is
  // about to go: neither is copied.
  const auto* const known =
      first && !first->IsMarkedForDeletion() ? first->Own<VisSGGeometryFeature>() : nullptr;
  return known && known->_late == 0 ? Copy(*known) : Enumerate(rep);
}

VisSGGeometryFeature* VisSGGeometryHandler::Copy(const VisSGGeometryFeature& known) {
  VisSGGeometryFeature* const feature = VisSGGeometryFeature::Create(GetObserver());
  VisSGGeomMaterialEnumerator enumerator(GetObserver(), feature->_materials);
  for (const uint32_t id : known._materials)
    enumerator.EnumerateMaterialsCallback(
        GetObserver().GetMaterialUpdateSubscriber()->GetMaterialApplication(id));
  return feature;
}

bool VisSGGeometryHandler::Refresh(Node& node) {
  if (!node.HasFeatureId(GetFeatureId())) return false;
  // The new one first: what both use keeps its id.
  Feature* const fresh = Enumerate(*node.GetSGNode());
  EraseFeature(node);
  return node.AddFeature(fresh);
}

// Needs a node that has the feature. Ids and texture state are copied first, because EraseFeature
// ends the former feature. Having none afterwards counts as a change, and so does another order:
// {3, 5} differs from {5, 3}.
bool VisSGGeometryHandler::Replace(Node& node, Feature* fresh) {
  const auto& former = *node.Own<VisSGGeometryFeature>();
  const std::vector<uint32_t> ids = former._materials;
  const bool upToDate = former.AreTCUpToDate();
  EraseFeature(node);
  if (!node.AddFeature(fresh)) return true;
  auto& feature = *node.Own<VisSGGeometryFeature>();
  feature.SetTCUpToDate(upToDate);
  return feature.NeedRebuild(ids);
}

void VisSGGeometryHandler::CatchUp() {
  const QORRep* rep = nullptr;
  const VisSGGeometryFeature* known = nullptr;
  for (size_t i = 0; i < _late.size(); ++i) {
    if (!_late[i]) continue;
    Node& node = *_late[i]->GetHost();
    if (node.IsMarkedForDeletion()) {
      // The list is cleared below; a position left behind would make DestroyFeature write to an
      // entry that is gone.
      _late[i]->_late = 0;
      continue;
    }
    // The places of a part follow one another.
    const bool isSame = known && rep == node.GetSGNode();
    rep = node.GetSGNode();
    // Three places in a row cost one enumeration and two copies.
    VisSGGeometryFeature* const fresh = isSame ? Copy(*known) : Enumerate(*node.GetSGNode());
    Flags flags = VisSGFeature_Geometry;
    flags.SetGeomMaterialUpdate();
    // Replace comes first in the condition, so nodes that aren't observable are brought up to
    // date, too.
    if (Replace(node, fresh) && node.IsObservable()) GetObserver().SendUpdateNotification(node, flags);
    known = fresh;
  }
  _late.clear();
}

VisSGGeometryFeature* VisSGGeometryHandler::Enumerate(QORRep& rep) {
  std::shared_ptr<vIDrawable> drawable;
  RetrievevIDrawable(drawable, &rep);
  if (!drawable) return nullptr;
  VisSGGeometryFeature* const feature = VisSGGeometryFeature::Create(GetObserver());
  VisSGGeomMaterialEnumerator enumerator(GetObserver(), feature->_materials);
  if (SUCCEEDED(drawable->EnumerateMaterials(rep, enumerator))) return feature;
  // Gives back the uses taken before the failure; the occurrence then has a feature without
  // materials.
  DestroyFeature(*feature);
  return VisSGGeometryFeature::Create(GetObserver());
}

void VisSGGeometryHandler::DestroyFeature(Feature& feature) {
  auto& geometry = static_cast<VisSGGeometryFeature&>(feature);
  // Positions count from 1, with 0 for not queued. The entry is blanked, not removed, so the other
  // positions hold.
  if (geometry._late != 0) _late[geometry._late - 1] = nullptr;
  for (const uint32_t id : geometry._materials)
    GetObserver().GetMaterialUpdateSubscriber()->ReleaseMat(GetObserver(), id);
  VisSGHandlerOf::DestroyFeature(feature);
}

uint64_t VisSGGeometryHandler::GetFeatureSize(const Feature& feature) const {
  return sizeof(VisSGGeometryFeature) +
         static_cast<const VisSGGeometryFeature&>(feature).NumMaterials() * sizeof(uint32_t);
}

void VisSGGeometryHandler::UpdateFeature(const VisSGOccurrenceUpdateData& change, QORRep& rep) {
  ForEachOccurrence(rep, [&](Node& node) { UpdateFeature_Recurse(change.parameter, node); });
}

void VisSGGeometryHandler::UpdateFeature_Recurse(uint32_t update, Node& node) {
  if (!node.IsCullable()) return node.ForEachAliveSon([&](Node& son) { UpdateFeature_Recurse(update, son); });
  Flags flags = VisSGFeature_Geometry;
  // VisSGGeometry_Materials, for instance, sets the material and texture coordinate details, and
  // VisSGGeometry_TCValid none of the three.
  flags.SetGeomUpdate(update == VisSGGeometry_Changed || update == VisSGGeometry_Shape);
  flags.SetGeomMaterialUpdate(update == VisSGGeometry_Materials);
  flags.SetGeomTCUpdate(update == VisSGGeometry_TCInvalid || update == VisSGGeometry_Materials);
  if (auto* const former = node.Own<VisSGGeometryFeature>()) {
    const bool upToDate =
        update == VisSGGeometry_TCValid || (former->AreTCUpToDate() && !flags.HasGeomTCUpdate());
    // Primitives come and go with their materials.
    if (update != VisSGGeometry_TCValid && update != VisSGGeometry_TCInvalid &&
        update != VisSGGeometry_Shape) {
      if (!GetObserver().NotificationsAreAsynchronous()) {
        if (Replace(node, Enumerate(*node.GetSGNode()))) flags.SetGeomMaterialUpdate();
      } else if (former->_late == 0) {
        // Queued once at most: the first gets position 1 for index 0. The notification below goes
        // out now, and CatchUp sends another if the materials differ.
        _late.push_back(former);
        former->_late = _late.size();
      }
    }
    // Looked up again, since Replace may have ended former and left no feature.
    if (auto* const current = node.Own<VisSGGeometryFeature>()) current->SetTCUpToDate(upToDate);
  }
  if (node.IsObservable()) GetObserver().SendUpdateNotification(node, flags);
}
