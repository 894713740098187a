/*
 * Keeps a ring's links to parents and children, passes rep events down to the children, and takes
 * the links apart when the ring is destroyed. AddParent and AddChild each record one end. Of the
 * removals, only RemoveAllChildren also reaches the other end, through the RemoveParent of each
 * child.
 */
#include "composites/QORCompHierarchy.h"

QORCompHierarchyDefaultImpl::~QORCompHierarchyDefaultImpl() {
  RemoveAllChildren();
}

HRESULT QORCompHierarchyDefaultImpl::OnRingEvt(const QORRingEvt& event) {
  if (event.GetOperation() != QORRingDestroyed) return S_OK;
  const HRESULT result = RemoveAllParents();
  return FAILED(result) ? result : RemoveAllChildren();
}

HRESULT QORCompHierarchyDefaultImpl::OnRepEvt(const QORRepEvt& event) {
  HRESULT result = S_OK;
  // Loops over a copy, since a child may change _children while it handles the event. One failure
  // doesn't keep the event from the others.
  for (const Child& child : std::vector(_children)) {
    if (child && FAILED(child->OnRepEvt(event))) result = E_FAIL;
  }
  return result;
}

HRESULT QORCompHierarchyDefaultImpl::SetParent(const Parent& ring) {
  _parent = ring;
  return S_OK;
}

HRESULT QORCompHierarchyDefaultImpl::AddParent(const Parent& ring) {
  if (!_parent) _parent = ring;
  _parents.push_back(ring);
  return S_OK;
}

HRESULT QORCompHierarchyDefaultImpl::RemoveParent(const Parent& ring) {
  const Parent removed = ring;  // may be the field that changes
  const auto found = std::ranges::find(_parents, removed);
  // Removes one entry only, and a ring that isn't listed is no error.
  if (found != _parents.end()) _parents.erase(found);
  // The oldest remaining parent takes over.
  if (removed == _parent) _parent = _parents.empty() ? nullptr : _parents.front();
  return S_OK;
}

HRESULT QORCompHierarchyDefaultImpl::RemoveAllParents() {
  _parent = nullptr;
  _parents.clear();
  return S_OK;
}

HRESULT QORCompHierarchyDefaultImpl::AddChild(const Child& ring) {
  _children.push_back(ring);
  return S_OK;
}

HRESULT QORCompHierarchyDefaultImpl::RemoveChild(const Child& ring) {
  const auto found = std::ranges::find(_children, ring);
  if (found == _children.end()) return E_FAIL;
  _children.erase(found);
  return S_OK;
}

HRESULT QORCompHierarchyDefaultImpl::RemoveAllChildren() {
  auto* const ring = static_cast<QORSGCompositeRing*>(GetOwner());
  HRESULT result = S_OK;
  // The list is emptied first, so calls that come back here find no children, while the moved-out
  // list still holds them until the loop ends.
  for (const Child& child : std::exchange(_children, {})) {
    if (!child) continue;
    QOROnStackBorrowPtr<QORCompHierarchy> hierarchy;
    child->BorrowViewFromTag(QORCompHierarchy::Trait().GetTraitTag(), hierarchy);
    if (hierarchy && FAILED(hierarchy->RemoveParent(ring))) result = E_FAIL;
  }
  return result;
}
