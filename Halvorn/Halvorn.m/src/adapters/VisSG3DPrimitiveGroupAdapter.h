#pragma once

#include "adapters/VisSG3DNodeAdapter.h"

// Adapter of a rep that holds primitives.
class VisSG3DPrimitiveGroupAdapter : public VisSG3DNodeAdapter<IVisSG3DPrimitiveGroup> {
 public:
  HRESULT StartIteration(void*&) override { return E_NOTIMPL; }
  HRESULT GetNext(void*&, void*&) override { return E_NOTIMPL; }
  HRESULT EndIteration(void*&) override { return E_NOTIMPL; }
  HRESULT GetPrimitive(void*, IVisSGPrimitive*&) override { return E_NOTIMPL; }
  HRESULT GetPrimitiveAttribute(void*, _VisAttributeID, _VisDataType, void*) override { return E_NOTIMPL; }
  HRESULT AddPrimitive(IVisSGPrimitive*, void*&) override { return E_NOTIMPL; }
  HRESULT SetPrimitiveAttribute(void*, _VisAttributeID, _VisDataType, void*) override { return E_NOTIMPL; }
  HRESULT RemovePrimitive(IVisSGPrimitive*) override { return E_NOTIMPL; }
  HRESULT SetBoundingElement(const QOR3DBoundingSphere& sphere) override {
    static_cast<QOR3DRep*>(Rep())->SetBoundingElement(sphere);
    return S_OK;
  }
};
