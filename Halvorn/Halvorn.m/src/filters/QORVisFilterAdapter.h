#pragma once

#include "adapters/VisSGAdapter.h"
#include "filters/QORVisFilter.h"

// The scene-graph interface of a filter. A class with one of its own makes it in its operator new:
//   return VisSGAllocate<QORVisFilterAdapter<IVisSGLayerFilter>>(size);
template <class Interface>
class QORVisFilterAdapter final : public Interface {
 public:
  HRESULT QueryInterface(const GUID& iid, void** out) override { return Filter()->QueryInterface(iid, out); }
  uint32_t AddRef() override {
    Filter()->AddRef();
    return 1;
  }
  uint32_t Release() override {
    Filter()->Release();
    return 1;
  }
  void* GetObject() override { return Filter(); }

 private:
  QORVisFilter* Filter() { return reinterpret_cast<QORVisFilter*>(this + 1); }
};
