/*
 * Ties packed, view-dependent primitives to the VisSG interfaces: memory comes from the allocator
 * for their adapter, QueryInterface answers for IVisSGPrimitive, and Draw hands the object to the
 * render.
 */
#include "mesh/QORVizDynamicPrimitive.h"

#include "adapters/VisSGAdapter.h"
#include "render/QORRender.h"

QORVizDynamicPrimitive::~QORVizDynamicPrimitive() = default;

void* QORVizDynamicPrimitive::operator new(size_t size) noexcept {
  return VisSGAllocate<VisSGPrimitiveAdapter<IVisSGPrimitive, QORVizPrimitive>>(size);
}
void QORVizDynamicPrimitive::operator delete(void* primitive) {
  VisSGFree(primitive);
}

void QORVizDynamicPrimitive::Draw(QORRender& render) {
  render.DrawQORVizDynamicPrimitive(*this);
}

HRESULT QORVizDynamicPrimitive::QueryInterface(const GUID& iid, void** out) {
  return iid == IID_IVisSGPrimitive ? AnswerInterface(out) : QORVizPrimitive::QueryInterface(iid, out);
}
IVisSGObject* QORVizDynamicPrimitive::GetInterface() const {
  return VisSGInterfaceOf(this);
}
IVisSGPrimitive* QORVizDynamicPrimitive::GetIVisSGPrimitive() const {
  // The downcast relies on operator new, which names IVisSGPrimitive as the adapter's interface.
  return static_cast<IVisSGPrimitive*>(GetInterface());
}
