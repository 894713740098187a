/*
 * Presents the primitives of a custom rep as an iteration whose items are indices carried in
 * pointers, so an item owns nothing and needs no release. The size is asked of the rep again at
 * each step. Attributes are read and written through a copy of the primitive's attribute set.
 */
#include "adapters/VisSG3DPrimitiveGroupAdapter.h"

#include "adapters/VisSGIndexIteration.h"
#include "primitives/QORGraphicPrimitive.h"
#include "reps/QOR3DCustomRep.h"

using Adapter = VisSG3DPrimitiveGroupAdapter;
using VisSGIndexIteration::ToIndex;

QOR3DCustomRep& Adapter::Own() {
  return *static_cast<QOR3DCustomRep*>(Rep());
}

HRESULT Adapter::StartIteration(void*& state) {
  return VisSGIndexIteration::Start(state, Own().GetGPSize());
}

HRESULT Adapter::GetNext(void*& state, void*& item) {
  return VisSGIndexIteration::GetNext(state, Own().GetGPSize(), item);
}

HRESULT Adapter::EndIteration(void*& state) {
  return VisSGIndexIteration::End(state);
}

HRESULT Adapter::GetPrimitive(void* item, IVisSGPrimitive*& primitive) {
  return VisSGHandOut(Own().GetGP(ToIndex(item)), primitive);
}

// A negative index is refused before the rep is asked.
HRESULT Adapter::GetPrimitiveAttribute(void* item, _VisAttributeID id, _VisDataType type, void* value) {
  if (ToIndex(item) < 0) return E_FAIL;
  QORGraphicAttributeSet attributes;
  Own().GetAttribut(ToIndex(item), attributes);
  return attributes.GetAttribute(id, type, value);
}

HRESULT Adapter::SetPrimitiveAttribute(void* item, _VisAttributeID id, _VisDataType type, void* value) {
  QORGraphicAttributeSet attributes;
  if (!Own().GetGP(ToIndex(item))) return E_FAIL;
  // The present attributes are fetched first so that changing one keeps the others. If the set
  // refuses the value, nothing is written back.
  Own().GetAttribut(ToIndex(item), attributes);
  const HRESULT result = attributes.SetAttribute(id, type, value);
  return FAILED(result) ? result : Own().SetAttribut(ToIndex(item), attributes);
}

HRESULT Adapter::AddPrimitive(IVisSGPrimitive* primitive, void*& item) {
  if (!primitive) return E_INVALIDARG;
  QORGraphicPrimitive* const gp = VisSGGraphicPrimitiveOf(*primitive);
  // The count before the addition becomes the new item: with three primitives present, the added
  // one has index 3.
  const int count = Own().GetGPSize();
  if (!gp || FAILED(Own().AddGP(gp, {}))) return E_FAIL;
  gp->AddRef();
  item = VisSGIndexIteration::ToItem(count);
  return S_OK;
}

HRESULT Adapter::RemovePrimitive(IVisSGPrimitive* primitive) {
  if (!primitive) return E_INVALIDARG;
  const int count = Own().GetGPSize();
  Own().RemoveGP(VisSGGraphicPrimitiveOf(*primitive));
  // Success is told by the size, and the reference taken in AddPrimitive is given back only if
  // something was removed.
  if (Own().GetGPSize() == count) return E_FAIL;
  primitive->Release();
  return S_OK;
}

HRESULT Adapter::SetBoundingElement(const QOR3DBoundingSphere& sphere) {
  Own().SetBoundingElement(sphere);
  return S_OK;
}
