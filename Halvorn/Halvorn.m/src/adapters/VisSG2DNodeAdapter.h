#pragma once

#include "adapters/VisSGNodeAdapter.h"
#include "twod/QOR2DRep.h"

// Adapter of a 2D rep, for IVisSG2DNode and the interfaces below it.
template <class Interface>
class VisSG2DNodeAdapter : public VisSGNodeAdapter<Interface> {
 public:
  HRESULT GetBoundingElement(QOR2DBoundingBox& box) override {
    box = static_cast<QOR2DRep*>(this->Rep())->GetBoundingElement();
    return S_OK;
  }
};
