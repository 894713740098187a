/*
 * Answers the enumeration of a body's primitives and elements with E_NOTIMPL and leaves the output
 * arguments untouched. An adapter with something to enumerate has to override these methods;
 * bounds and visits come from the node adapter.
 */
#pragma once

#include "adapters/VisSG3DNodeAdapter.h"

// Adapter of a rep that shows a modelled body or wire.
class VisSG3DBodyAdapter : public VisSG3DNodeAdapter<IVisSG3DBody> {
 public:
  HRESULT StartIteration(void*&) override { return E_NOTIMPL; }
  HRESULT GetNext(void*&, void*&) override { return E_NOTIMPL; }
  HRESULT EndIteration(void*&) override { return E_NOTIMPL; }
  HRESULT GetPrimitive(void*, IVisSGPrimitive*&) override { return E_NOTIMPL; }
  HRESULT GetPrimitiveAttribute(void*, _VisAttributeID, _VisDataType, void*) override { return E_NOTIMPL; }
  HRESULT GetNumberOfElements(int, unsigned&) override { return E_NOTIMPL; }
  HRESULT GetElement(int, unsigned, IVisSGPrimitive*&) override { return E_NOTIMPL; }
};
