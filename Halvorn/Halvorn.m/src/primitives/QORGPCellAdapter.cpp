/*
 * Wraps a primitive in a counted cell that tells its dimension, its id and, for an edge, its
 * faces, and passes requests for other interfaces on to the primitive. A walk over the faces goes
 * from StartIteration through GetNext until that fails; its position lies in the caller's state,
 * so several walks can run side by side.
 */
#include "primitives/QORGPCellAdapter.h"

#include "primitives/QOR3DBoundingGP.h"
#include "primitives/QOR3DEdgeGP.h"

QORGPCellAdapter::QORGPCellAdapter(QORGraphicPrimitive& gp, Kind kind) : _gp(&gp), _kind(kind) {}

QORGPCellAdapter::~QORGPCellAdapter() = default;

HRESULT QORGPCellAdapter::Create(QORGraphicPrimitive& gp, Kind kind, void** out) {
  if (!out) return E_INVALIDARG;
  *out = static_cast<IVisSGCell*>(new QORGPCellAdapter(gp, kind));
  return S_OK;
}

HRESULT QORGPCellAdapter::QueryInterface(const GUID& iid, void** out) {
  if (iid != IID_IVisSGCell || !out) return _gp->QueryInterface(iid, out);
  AddRef();
  *out = static_cast<IVisSGCell*>(this);
  return S_OK;
}

uint32_t QORGPCellAdapter::Release() {
  const uint32_t left = --_references;
  if (left == 0) delete this;
  return left;
}

HRESULT QORGPCellAdapter::GetDimension(unsigned& dimension) {
  dimension = _kind == Face ? 2 : 1;
  return S_OK;
}

HRESULT QORGPCellAdapter::GetId(_VisDataType type, void* value) {
  if (type != VisDataType_UInt32 || !value) return E_INVALIDARG;
  *static_cast<uint32_t*>(value) = _gp->GetZRWId();
  return S_OK;
}

// The state is the number of the next side.
HRESULT QORGPCellAdapter::StartIteration(void*& state) {
  state = nullptr;
  return _kind == Edge ? S_OK : E_NOTIMPL;
}

HRESULT QORGPCellAdapter::GetNext(void*& state, IVisSGCell*& neighbour) {
  if (_kind != Edge) return E_NOTIMPL;
  QOR3DBoundingGP* faces[2];
  // The cast relies on Create having been given Edge only for a QOR3DEdgeGP.
  static_cast<QOR3DEdgeGP&>(*_gp).GetBoundingGPs(&faces[0], &faces[1]);
  for (auto side = reinterpret_cast<uintptr_t>(state); side < 2; ++side) {
    void* cell;
    // A missing face or one without a cell is passed over: with only the second present, the state
    // goes from 0 to 2 and the next call fails. The neighbour carries a reference that the caller
    // must release.
    if (!faces[side] || FAILED(faces[side]->QueryInterface(IID_IVisSGCell, &cell))) continue;
    neighbour = static_cast<IVisSGCell*>(cell);
    state = reinterpret_cast<void*>(side + 1);
    return S_OK;
  }
  return E_FAIL;
}

HRESULT QORGPCellAdapter::EndIteration(void*&) {
  return _kind == Edge ? S_OK : E_NOTIMPL;
}
