#pragma once

#include "adapters/VisSGNodeAdapter.h"

// Where parent links hold no references, a group that is filled through its interface and each of its
// children hold one on each other; the last release from outside undoes that.
namespace VisSGNodeGroup {
QOR_EXPORT HRESULT AddChild(QORRep& group, IVisSGNode* child);
QOR_EXPORT HRESULT RemoveChild(QORRep& group, IVisSGNode* child);
QOR_EXPORT uint32_t Release(QORRep& group);
}  // namespace VisSGNodeGroup

// Makes the adapter of a 2D or a 3D node that of a bag.
template <class NodeAdapter>
class VisSGNodeGroupAdapter : public NodeAdapter {
 public:
  uint32_t Release() override { return VisSGNodeGroup::Release(*this->Rep()); }
  HRESULT AddChild(IVisSGNode* child) override { return VisSGNodeGroup::AddChild(*this->Rep(), child); }
  HRESULT RemoveChild(IVisSGNode* child) override { return VisSGNodeGroup::RemoveChild(*this->Rep(), child); }
};
