#pragma once

#include <concepts>
#include <new>

#include "Engine/IVisSG.h"
#include "adapters/VisSGItems.h"
#include "adapters/VisSGVisit.h"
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

// The interface of a graphic or a packed primitive, with a reference for the caller; E_FAIL for null.
inline HRESULT VisSGHandOut(const void* primitive, IVisSGPrimitive*& out) {
  if (!primitive) return E_FAIL;
  (out = static_cast<IVisSGPrimitive*>(VisSGInterfaceOf(primitive)))->AddRef();
  return S_OK;
}

// Without a reference; null for other primitives. All graphic primitives, and only they, pass as 2D ones.
inline QORGraphicPrimitive* VisSGGraphicPrimitiveOf(IVisSGPrimitive& primitive) {
  void* found = nullptr;
  if (FAILED(primitive.QueryInterface(IID_IVisSG2DPrimitive, &found))) return nullptr;
  primitive.Release();
  return static_cast<QORGraphicPrimitive*>(primitive.GetObject());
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

// Of a primitive. Meshes, curves and 3D points have items, and so have others in space that show as such.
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
  HRESULT StartIteration([[maybe_unused]] void*& state, [[maybe_unused]] unsigned mask) override {
    if constexpr (HasItems) return VisSGItems::StartIteration(*this->Adapted(), state, mask);
    return E_NOTIMPL;
  }
  HRESULT GetNext(void*& state, VisSGPrimitiveItem*& item) override {
    return HasItems ? VisSGItems::GetNext(state, item) : E_NOTIMPL;
  }
  HRESULT EndIteration(void*& state) override {
    return HasItems ? VisSGItems::EndIteration(state) : E_NOTIMPL;
  }

  HRESULT Accept(VisSGVisitor& visitor) override { return VisSGVisit::Accept(*this, visitor); }
  HRESULT BeginVisit(VisSGVisitor& visitor, bool& goOn) override {
    return VisSGVisit::Begin(*this, visitor, goOn);
  }
  HRESULT PrepareVisit(VisSGVisitor& visitor) override { return VisSGVisit::Prepare(*this, visitor); }
  HRESULT Visit(VisSGVisitor& visitor, bool& goOn) override {
    return IVisSGPrimitiveVisit(*this, visitor, goOn);
  }
  HRESULT EndVisit(VisSGVisitor& visitor) override { return VisSGVisit::End(*this, visitor); }

 private:
  static constexpr bool HasItems =
      std::derived_from<Interface, IVisSG3DMesh> || std::derived_from<Interface, IVisSG3DCurve> ||
      std::derived_from<Interface, IVisSG3DPoint> || std::same_as<Interface, IVisSG3DPrimitive> ||
      std::same_as<Interface, IVisSGPrimitive>;
};
