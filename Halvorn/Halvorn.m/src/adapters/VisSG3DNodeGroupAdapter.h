#pragma once

#include "adapters/VisSG3DNodeAdapter.h"

// Adapter of a bag.
class VisSG3DNodeGroupAdapter : public VisSG3DNodeAdapter<IVisSG3DNodeGroup> {
 public:
  HRESULT AddChild(IVisSGNode*) override { return E_NOTIMPL; }
  HRESULT RemoveChild(IVisSGNode*) override { return E_NOTIMPL; }
};
