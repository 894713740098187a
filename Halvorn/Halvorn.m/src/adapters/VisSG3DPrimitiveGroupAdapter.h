#pragma once

#include "adapters/VisSG3DNodeAdapter.h"

class QOR3DCustomRep;

// Adapter of a custom rep. An item is the index of a primitive; they come from the last to the first. The rep
// has a reference of its own on what is added here.
class QOR_EXPORT VisSG3DPrimitiveGroupAdapter : public VisSG3DNodeAdapter<IVisSG3DPrimitiveGroup> {
 public:
  HRESULT StartIteration(void*& state) override;
  HRESULT GetNext(void*& state, void*& item) override;
  HRESULT EndIteration(void*& state) override;
  HRESULT GetPrimitive(void* item, IVisSGPrimitive*& primitive) override;
  HRESULT GetPrimitiveAttribute(void* item, _VisAttributeID id, _VisDataType type, void* value) override;
  HRESULT SetPrimitiveAttribute(void* item, _VisAttributeID id, _VisDataType type, void* value) override;
  HRESULT AddPrimitive(IVisSGPrimitive* primitive, void*& item) override;
  HRESULT RemovePrimitive(IVisSGPrimitive* primitive) override;
  HRESULT SetBoundingElement(const QOR3DBoundingSphere& sphere) override;

 private:
  QOR3DCustomRep& Own();
};
