/*
 * Keeps one malloc block with the content in front and zeroed free space behind it. Growth goes
 * through Reserve; SetLength clears whatever lies past the new length, so bytes cut off don't come
 * back when the length grows again. Bytes written through GetData into reserved space become
 * content with SetLength.
 */
#include "io/QORIOBuffer.h"

#include <cstdlib>
#include <cstring>
#include <limits>

QORIOBufferDefaultImpl::~QORIOBufferDefaultImpl() {
  std::free(_data);
}

uint32_t QORIOBufferDefaultImpl::GetSizeInBytes(int withObject) {
  return (withObject ? sizeof(*this) : 0) + _length;
}

HRESULT QORIOBufferDefaultImpl::Reserve(unsigned size) {
  if (size <= _capacity) return S_OK;
  // A failed realloc leaves the old block valid, so _data changes only after the check.
  auto* const block = static_cast<unsigned char*>(std::realloc(_data, size));
  if (!block) return E_OUTOFMEMORY;
  std::memset(block + _length, 0, size - _length);
  _data = block;
  _capacity = size;
  return S_OK;
}

HRESULT QORIOBufferDefaultImpl::SetLength(unsigned length) {
  const HRESULT result = Reserve(length);
  if (SUCCEEDED(result)) _length = length;
  if (_data) std::memset(_data + _length, 0, _capacity - _length);
  return result;
}

HRESULT QORIOBufferDefaultImpl::Attach(void* block, unsigned length) {
  if (block != _data) std::free(_data);
  _data = static_cast<unsigned char*>(block);
  _length = _capacity = block ? length : 0;
  return S_OK;
}

HRESULT QORIOBufferDefaultImpl::Append(const void* data, unsigned length) {
  // Compares with the room left below the maximum, since the sum itself could wrap.
  if (!data || length == 0 || length > std::numeric_limits<unsigned>::max() - _length) return E_INVALIDARG;
  const HRESULT result = Reserve(_length + length);
  if (FAILED(result)) return result;
  std::memcpy(_data + _length, data, length);
  _length += length;
  return S_OK;
}

HRESULT QORIOBufferDefaultImpl::Remove(unsigned offset, unsigned length) {
  if (length == 0) return S_OK;
  // The subtraction can't wrap after the first test. Of 10 bytes, offset 8 and length 3 fail, as
  // only 2 are left.
  if (offset > _length || length > _length - offset) return E_INVALIDARG;
  std::memmove(_data + offset, _data + offset + length, _length - offset - length);
  return SetLength(_length - length);
}

HRESULT QORIOBufferDefaultImpl::CopyTo(void* out, unsigned size, unsigned& copied) {
  if (!out || size == 0 || size < _length) return E_INVALIDARG;
  if (_length) std::memcpy(out, _data, _length);
  copied = _length;
  return S_OK;
}
