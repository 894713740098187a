#include "graph/VisAttribute.h"

namespace {

bool IsInSet(_VisAttributeID id) {
  return id >= VisAttributeID_ColorIndex && id <= VisAttributeID_Transparent;
}

}  // namespace

uint32_t VisAttribute::Release() const {
  const uint32_t left = --_uiRefCounter;
  if (left == 0) delete this;
  return left;
}

HRESULT VisAttribute::GetValue(_VisAttributeID id, _VisDataType type, void* value) const {
  if (!value) return E_FAIL;
  if (IsInSet(id)) return _set ? _set->GetAttribute(id, type, value) : E_FAIL;
  if (id == VisAttributeID_InstanceCount && type == VisDataType_UInt32) {
    if (_instanceCount) *static_cast<uint32_t*>(value) = *_instanceCount;
    return _instanceCount ? S_OK : E_FAIL;
  }
  if (id == VisAttributeID_InstanceBuffer && type == VisDataType_Pointer) {
    if (_instanceBuffer) *static_cast<VisRawBuffer**>(value) = QORHold(_instanceBuffer->get()).release();
    return _instanceBuffer ? S_OK : E_FAIL;
  }
  return E_INVALIDARG;
}

HRESULT VisAttribute::SetValue(_VisAttributeID id, _VisDataType type, void* value) {
  if (!value) return E_FAIL;
  if (IsInSet(id)) return GetGAS()->SetAttribute(id, type, value);
  if (id == VisAttributeID_InstanceCount && type == VisDataType_UInt32) {
    _instanceCount = *static_cast<const uint32_t*>(value);
  } else if (id == VisAttributeID_InstanceBuffer && type == VisDataType_Pointer) {
    _instanceBuffer = QORHold(*static_cast<VisRawBuffer**>(value));
  } else {
    return E_INVALIDARG;
  }
  return S_OK;
}
