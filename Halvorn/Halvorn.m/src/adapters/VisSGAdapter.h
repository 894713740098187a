#pragma once

#include <new>

#include "Engine/IVisSG.h"
#include "base/QORVizAllocator.h"

// The scene-graph interface of a rep or a primitive is an adapter of one pointer that lies right before the
// object in the same block. A class with an interface of its own therefore has its own operator new:
//   void* QORThing::operator new(size_t size) noexcept { return VisSGAllocate<ThingAdapter>(size); }
// operator delete is inherited, and GetInterface finds the adapter by VisSGInterfaceOf.

template <class Adapter>
void* VisSGAllocate(size_t size) noexcept {
  static_assert(sizeof(Adapter) == sizeof(void*));
  void* const block = QORVizAllocator::PermanentAllocate(sizeof(Adapter) + size);
  return block ? new (block) Adapter + 1 : nullptr;
}

inline void VisSGFree(void* object) noexcept {
  if (object) QORVizAllocator::PermanentDeallocate(static_cast<void**>(object) - 1);
}

inline IVisSGObject* VisSGInterfaceOf(const void* object) {
  return reinterpret_cast<IVisSGObject*>(static_cast<void**>(const_cast<void*>(object)) - 1);
}

// What every adapter does: counting and questions go to the object.
template <class Interface, class Object>
class VisSGAdapter : public Interface {
 public:
  HRESULT QueryInterface(const GUID& iid, void** out) override { return Adapted()->QueryInterface(iid, out); }
  uint32_t AddRef() override { return Adapted()->AddRef(); }
  uint32_t Release() override { return Adapted()->Release(); }
  void* GetObject() override { return Adapted(); }

 protected:
  Object* Adapted() { return reinterpret_cast<Object*>(reinterpret_cast<void**>(this) + 1); }
};

// Of a primitive without items.
template <class Interface, class Primitive>
class VisSGPrimitiveAdapter : public VisSGAdapter<Interface, Primitive> {
 public:
  HRESULT GetId(unsigned& id) override {
    if constexpr (requires(Primitive & primitive) { primitive.GetZRWId(); }) {
      id = this->Adapted()->GetZRWId();
    } else {
      id = this->Adapted()->GetId();
    }
    return S_OK;
  }
  HRESULT StartIteration(void*&, unsigned) override { return E_NOTIMPL; }
  HRESULT GetNext(void*&, VisSGPrimitiveItem*&) override { return E_NOTIMPL; }
  HRESULT EndIteration(void*&) override { return E_NOTIMPL; }
  HRESULT Accept(VisSGVisitor&) override { return E_NOTIMPL; }
  HRESULT BeginVisit(VisSGVisitor&, bool&) override { return E_NOTIMPL; }
  HRESULT PrepareVisit(VisSGVisitor&) override { return E_NOTIMPL; }
  HRESULT Visit(VisSGVisitor&, bool&) override { return E_NOTIMPL; }
  HRESULT EndVisit(VisSGVisitor&) override { return E_NOTIMPL; }
};
