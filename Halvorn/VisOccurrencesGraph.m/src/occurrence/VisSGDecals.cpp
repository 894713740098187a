/*
 * Finds the decals among a rep's material applications, feeds them to a decal stack and keeps the
 * decal tree in step with later changes. PushDecals hands the stack a material feature as user
 * data, the resolver stores it in the items of the tree position, and the matrix observer reads it
 * back to find the occurrence that a decal is attached to. The subscriber listens to the
 * projectors and marks the tree dirty; a change of material is also sent on to the observers that
 * use this tree.
 */
#include "occurrence/VisSGDecals.h"

#include "System/QORCallbackManager.h"
#include "System/QORCheck.h"
#include "materials/QORDecalProjector.h"
#include "materials/QORMaterialApplication.h"
#include "materials/VisMaterialApplication.h"
#include "occurrence/VisSGOccurrenceObserver.h"

namespace {

void ForEachDecal(const QORRep& rep, auto&& action) {
  const list<QORMaterialApplication>& all = rep.GetListOfMaterialApplication();
  // The list is read up to its first null entry.
  for (int i = 0; const QORMaterialApplication* const held = all[i]; ++i) {
    if (held->GetVisuImpl()->GetDecalProjector()) action(*held->GetVisuImpl());
  }
}

// Both are needed: an attached decal without a material is neither counted nor instantiated.
bool IsPlaced(const VisMaterialApplication& decal) {
  return decal.IsDecalAttached() && decal.GetGraphicMaterial();
}

}  // namespace

unsigned VisSGDecalHelpers::GetDecalCount(const QORRep& rep) {
  unsigned count = 0;
  ForEachDecal(rep, [&](const VisMaterialApplication& decal) { count += IsPlaced(decal); });
  return count;
}

bool VisSGDecalHelpers::HasDecal(const QORRep& rep) {
  bool found = false;
  ForEachDecal(
      rep, [&](const VisMaterialApplication& decal) { found |= IsPlaced(decal) || decal.IsDecalApplied(); });
  return found;
}

// The order is u, v, rotation, scale, and PushDecals unpacks it by position.
VisSGMaterialFeature::UVTransform VisSGDecalHelpers::GetPlacement(const VisMaterialApplication& application) {
  VisSGMaterialFeature::UVTransform placement;
  application.GetUVTranslation(placement[0], placement[1]);
  application.GetUVRotation(placement[2]);
  application.GetUVScale(placement[3]);
  return placement;
}

void VisSGDecalHelpers::PushDecals(QORDecalStack& stack, const QORRep& rep, const QOR4x4Matrix& matrix,
                                   VisSGMaterialFeature* feature) {
  // Two passes, so that all decals attached to this rep are on the stack before the first one is
  // applied.
  ForEachDecal(rep, [&](VisMaterialApplication& decal) {
    if (IsPlaced(decal))
      stack.InstantiateDecal(decal.GetDecalProjector(), &decal, matrix, {0, 0, 0, 1}, feature);
  });
  ForEachDecal(rep, [&](const VisMaterialApplication& decal) {
    const auto [u, v, rotation, scale] = GetPlacement(decal);
    if (decal.IsDecalApplied())
      stack.ApplyDecal(decal.GetDecalProjector(), decal.GetLayer(), {u, v, rotation, scale});
  });
}

void VisSGDecalTreeResolver::PushDecal(const QORDecalProjector* projector,
                                       VisMaterialApplication* application, const QOR4x4Matrix& matrix,
                                       const float* placement, void* userData) {
  // The application may be null, and the material is then null too. The four placement values are
  // copied, so the caller's array need not outlive the call.
  m_CurPos.items.push_back({projector,
                            application,
                            application ? application->GetGraphicMaterial() : nullptr,
                            matrix,
                            {placement[0], placement[1], placement[2], placement[3]},
                            userData});
}

void VisSGDecalTreeResolver::PopDecal(const QORDecalProjector* iProj) {
  // The position moves up only when the current node belongs to this projector; on a mismatch it
  // stays where it is.
  if (QORCheckTrue(m_CurPos.curNode && m_CurPos.curNode->item.decalProj == iProj))
    m_CurPos.curNode = m_CurPos.curNode->parent;
}

VisSGDecalUpdateSubscriber::~VisSGDecalUpdateSubscriber() {
  Clear();
}

void VisSGDecalUpdateSubscriber::AddDecalOnRep(const QORDecalProjector* iDecal, QORRep* iRep) {
  if (!QORCheckPointer(iDecal) || !QORCheckPointer(iRep)) return;
  // A new pair starts with zero uses. The callback below gets the address of this entry, which
  // holds because a std::map does not move its entries when others come and go.
  Subscription& subscription = _subscriptions[{iDecal, iRep}];
  // Only the first use registers callbacks. After two additions of a pair, one removal leaves uses
  // at 1 and the callbacks in place; the second one cancels them.
  if (subscription.uses++ != 0) return;
  subscription.projector = iDecal;
  subscription.rep = iRep;
  QORCallbackManager* const events = iDecal->GetCallbackManager();
  subscription.callbacks[0] = AddCallback(this, events, iDecal->DecalMaterialChanged(),
                                          &VisSGDecalUpdateSubscriber::OnDecalMaterialChange, &subscription);
  subscription.callbacks[1] = AddCallback(this, events, iDecal->DecalMatrixChanged(),
                                          &VisSGDecalUpdateSubscriber::OnDecalMatrixChange);
}

void VisSGDecalUpdateSubscriber::RemoveDecalOnRep(const QORDecalProjector* projector, const QORRep* rep) {
  const auto found = _subscriptions.find({projector, rep});
  if (found == _subscriptions.end() || --found->second.uses != 0) return;
  // Cancelled before the erasure, since the material callback points into the entry.
  Cancel(found->second);
  _subscriptions.erase(found);
}

void VisSGDecalUpdateSubscriber::Cancel(const Subscription& subscription) {
  for (const int id : subscription.callbacks)
    RemoveCallback(subscription.projector->GetCallbackManager(), id);
}

void VisSGDecalUpdateSubscriber::Clear() {
  // Drops each pair whatever its count of uses; a later RemoveDecalOnRep for it finds nothing and
  // returns.
  for (const auto& [key, subscription] : _subscriptions) Cancel(subscription);
  _subscriptions.clear();
}

void VisSGDecalUpdateSubscriber::OnDecalMaterialChange(const char*, void*, QORNotification*,
                                                       void* subscription, int) {
  _tree->SetDirtyMaterials();
  // The rep is held weakly. If it is gone, the tree is still marked but no observer is notified.
  QORRep* const rep = static_cast<Subscription*>(subscription)->rep.GiveRep();
  const VisSGOccurrenceHook* const hook = rep ? rep->GetObserverHook() : nullptr;
  for (const auto* view = hook ? hook->GetObservers() : nullptr; view; view = view->GetNext()) {
    VisSGOccurrenceObserver* const observer = VisSGOccurrenceObserver::GetFromView(*view);
    // A rep can have observers with other decal trees, and those are left alone.
    if (observer && observer->GetDecalTree() == _tree)
      observer->SendResourceUpdateNotification(VisSGFeature_Material, 0, 0);
  }
}

void VisSGDecalMatrixObserver::DescendBranch(void*, VisSGOccurrenceNode& node, const QOR4x4Matrix& matrix,
                                             bool) {
  const auto* const feature = node.Own<VisSGMaterialFeature>();
  // The walk goes up through the parents, because decals attached higher in the graph also reach
  // this node.
  for (const QORDecalTree::Node* decal = feature ? feature->GetDecalNode() : nullptr; decal;
       decal = decal->parent) {
    // The cast relies on PushDecals having given a VisSGMaterialFeature as user data.
    const VisSGOccurrenceNode& host =
        *static_cast<const VisSGMaterialFeature*>(decal->item.userData)->GetHost();
    // The given matrix is that of this node, so a decal attached to another node needs the matrix
    // of its own host.
    const QOR4x4Matrix world =
        &host == &node ? matrix : VisSGMatrixHandler::ComputeWorldMatrix(*host.GetSGNode(), host.GetFather());
    // Several nodes can lead to the same decal, and the test spares an update when the tree
    // already has this matrix.
    if (!world.IsEqualTo(decal->item.matrix)) _tree.UpdateTransform(decal, world);
  }
}
