/*
 * Adds and removes children through interfaces and keeps mutual references in step: outside the
 * AddRef and Release mode, a successful AddChild takes one on the group and one on the child, and
 * RemoveChild gives both back. Release uses RemoveChild to break that circle.
 */
#include "adapters/VisSGNodeGroupAdapter.h"

#include "base/QORVisBaseEnv.h"
#include "base/QORVisSceneGraphCompatibility.h"

HRESULT VisSGNodeGroup::AddChild(QORRep& group, IVisSGNode* child) {
  if (!child) return E_INVALIDARG;
  auto* const rep = static_cast<QORRep*>(child->GetObject());
  const HRESULT result = rep ? group.AddChild(rep) : E_FAIL;
  if (SUCCEEDED(result) && !QORVisBaseEnv::IsQORRepAddRefReleaseMode()) {
    group.AddRef();
    rep->AddRef();
  }
  return result;
}

HRESULT VisSGNodeGroup::RemoveChild(QORRep& group, IVisSGNode* child) {
  if (!child) return E_INVALIDARG;
  auto* const rep = static_cast<QORRep*>(child->GetObject());
  const HRESULT result = rep ? group.RemoveChild(rep) : E_FAIL;
  if (SUCCEEDED(result) && !QORVisBaseEnv::IsQORRepAddRefReleaseMode()) {
    child->Release();
    group.Release();
  }
  return result;
}

uint32_t VisSGNodeGroup::Release(QORRep& group) {
  const uint32_t left = group.Release();
  if (left == 0 || QORVisBaseEnv::IsQORRepAddRefReleaseMode() || group.GetNbParents() != 0) return left;
  const list<QORRep>& children = *group.GetChildren();
  // With three children, a count of three is taken to be their references alone.
  if (left != static_cast<uint32_t>(children.Size())) return left;
  const QORVisSceneGraphCompatibilitySection section(1);
  // Keeps the group alive while RemoveChild releases it once for each child.
  group.AddRef();
  while (children.Size() > 0 && SUCCEEDED(RemoveChild(group, children[0]->GetIVisSGNode()))) {
  }
  return group.Release();
}
