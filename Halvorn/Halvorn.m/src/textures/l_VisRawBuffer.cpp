#include "textures/l_VisRawBuffer.h"

#include <cstring>
#include <mutex>
#include <new>

#include "System/QORCheck.h"
#include "base/QORVisualizationScheduler.h"

uint32_t l_VisRawBuffer::Release() {
  const uint32_t left = --_ulRefCounter;
  if (left == 0 && !QORVisualizationScheduler::DestroyVisRawBuffer(this)) delete this;
  return left;
}

HRESULT l_VisRawBuffer::Fill(std::unique_ptr<l_VisRawBuffer> buffer, const void* data, VisRawBuffer** out) {
  if (buffer->_size == 0 || !out) return E_INVALIDARG;
  buffer->_blob.reset(new (std::nothrow) uint8_t[buffer->_size]());
  if (!buffer->_blob) return E_OUTOFMEMORY;
  if (data) std::memcpy(buffer->_blob.get(), data, buffer->_size);
  *out = buffer.release();
  return S_OK;
}

HRESULT l_VisRawBuffer::GetContentHint(_VisRawBufferContentHint& hint) const {
  hint = _hint;
  return S_OK;
}

HRESULT l_VisRawBuffer::TransferData(std::shared_ptr<uint8_t[]>&& block) {
  _blob = std::move(block);
  return S_OK;
}

HRESULT l_VisRawBuffer::GetData(void* destination, unsigned size, unsigned offset) {
  if (!destination || !_blob || !Contains(offset, size)) return E_FAIL;
  std::memcpy(destination, _blob.get() + offset, size);
  return S_OK;
}

HRESULT l_VisRawBuffer::Unmap(void*& pointer) {
  if (!pointer) return E_INVALIDARG;
  if (pointer != _mapped) return E_FAIL;
  if (_status == Updating) EndUpdate();
  pointer = _mapped = nullptr;
  return S_OK;
}

HRESULT l_VisRawBuffer::StartUpdate() {
  _status = Updating;
  return S_OK;
}

HRESULT l_VisRawBuffer::GetUpdateStatus(UpdateStatus& status) {
  status = _status;
  return S_OK;
}

HRESULT l_VisRawBuffer::DataUploaded() {
  _status = UpToDate;
  return S_OK;
}

HRESULT l_VisCPUGPURawBuffer::AllocateCPUGPURawBuffer(unsigned size, _VisRawBufferAllocationMode mode,
                                                      _VisRawBufferContentHint hint, const void* data,
                                                      VisRawBuffer** out) {
  return Fill(std::unique_ptr<l_VisRawBuffer>(new l_VisCPUGPURawBuffer(size, mode, hint)), data, out);
}

HRESULT l_VisCPUGPURawBuffer::SetData(const void* data, unsigned size, unsigned offset) {
  if (!data || size == 0 || !_blob || !Contains(offset, size)) return E_INVALIDARG;
  if (!QORCheckTrue(size % 4 == 0)) return BadAlignment;
  const std::lock_guard lock(_mutex);
  std::memcpy(_blob.get() + offset, data, size);
  return S_OK;
}

uint8_t* l_VisCPUGPURawBuffer::Map(unsigned mode, unsigned offset, unsigned length) {
  if (_mapped || !_blob || !Contains(offset, length ? length : GetSizeInBytes())) return nullptr;
  if (mode != MapRead) {
    if (IsDynamicBuffer()) {
      std::shared_ptr<uint8_t[]> block(new uint8_t[GetSizeInBytes()]());
      if (mode == MapReadWrite) std::memcpy(block.get(), _blob.get(), GetSizeInBytes());
      _blob = std::move(block);
    }
    StartUpdate();
  }
  return _mapped = _blob.get() + offset;
}

HRESULT l_VisCPUGPURawBuffer::GetDataPointer(unsigned offset, void*& pointer) {
  if (!_blob || !Contains(offset, 0)) return E_FAIL;
  pointer = _blob.get() + offset;
  return S_OK;
}

HRESULT l_VisGPUOnlyRawBuffer::AllocateGPUOnlyRawBuffer(unsigned size, _VisRawBufferAllocationMode mode,
                                                        _VisRawBufferContentHint hint, VisRawBuffer** out) {
  if (size == 0 || !out) return E_INVALIDARG;
  *out = new l_VisGPUOnlyRawBuffer(size, mode, hint);
  return S_OK;
}

HRESULT l_VisGPUOnlyRawBuffer::AllocateGPUOnlyRawBuffer(unsigned size, _VisRawBufferAllocationMode mode,
                                                        _VisRawBufferContentHint hint, const void* data,
                                                        VisRawBuffer** out) {
  return Fill(std::unique_ptr<l_VisRawBuffer>(new l_VisGPUOnlyRawBuffer(size, mode, hint)), data, out);
}

HRESULT l_VisGPUOnlyRawBuffer::GetDataPointer(unsigned offset, void*& pointer) {
  pointer = _blob && Contains(offset, 0) ? _blob.get() + offset : nullptr;
  return S_OK;
}

HRESULT l_VisGPUOnlyRawBuffer::ResetUpdateStatus() {
  _blob = nullptr;
  return DataUploaded();
}
