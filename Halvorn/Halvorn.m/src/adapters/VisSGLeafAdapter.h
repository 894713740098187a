#pragma once

#include "adapters/VisSGIndexIteration.h"
#include "adapters/VisSGNodeAdapter.h"

// Makes the adapter of a 2D or 3D primitive iterator that of a rep with a few primitives of its own, which
// GetGeomElement gives, and whose attributes they share.
template <class NodeAdapter, int Count = 1>
class VisSGLeafAdapter : public NodeAdapter {
 public:
  HRESULT StartIteration(void*& state) override { return VisSGIndexIteration::Start(state, 0); }
  HRESULT GetNext(void*& state, void*& item) override {
    if (!IsItem(state)) return E_FAIL;
    item = state;
    state = VisSGIndexIteration::ToItem(VisSGIndexIteration::ToIndex(item) + 1);
    return S_OK;
  }
  HRESULT EndIteration(void*&) override { return S_OK; }
  HRESULT GetPrimitive(void* item, IVisSGPrimitive*& primitive) override {
    if (!IsItem(item)) return E_FAIL;
    return VisSGHandOut(this->Rep()->GetGeomElement(VisSGIndexIteration::ToIndex(item)), primitive);
  }
  HRESULT GetPrimitiveAttribute(void* item, _VisAttributeID id, _VisDataType type, void* value) override {
    return item ? E_FAIL : this->Rep()->GetRepGAS().GetAttribute(id, type, value);
  }

 private:
  static bool IsItem(const void* item) { return reinterpret_cast<uintptr_t>(item) < Count; }
};
