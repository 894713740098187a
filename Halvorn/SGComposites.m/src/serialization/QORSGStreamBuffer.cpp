/*
 * Keeps a stream in a memory buffer, with one position for reading and writing. A write replaces
 * the bytes from the position on and appends what goes beyond the end; Take hands out a pointer
 * into the buffer and moves on. All of it relies on the position never passing the length, which
 * SetLength and SetCurrentPosition look after.
 */
#include "serialization/QORSGStreamBuffer.h"

#include <cstring>
#include <limits>

// A null buffer is replaced by a new one, so the other methods use _buffer without a test.
QORSGStreamBuffer::QORSGStreamBuffer(BufferPtr buffer)
    : _buffer(buffer ? std::move(buffer) : BufferPtr(new QORIOBufferDefaultImpl)) {}

HRESULT QORSGStreamBuffer::SetLength(uint32_t length) {
  const HRESULT result = _buffer->SetLength(length);
  // Measured against the length that the buffer really has now, so it holds even if the change
  // failed.
  _position = std::min(_position, _buffer->GetLength());
  return result;
}

HRESULT QORSGStreamBuffer::SetCurrentPosition(uint32_t position) {
  if (position > _buffer->GetLength()) return E_FAIL;
  _position = position;
  return S_OK;
}

HRESULT QORSGStreamBuffer::WriteData(const void* data, uint32_t count) {
  constexpr uint64_t MaxLength = std::numeric_limits<uint32_t>::max();
  if (count == 0) return S_OK;
  // In 64 bits, as the sum of two 32-bit numbers could wrap round and pass the test below.
  const uint64_t end = uint64_t{_position} + count;
  if (!data || end > MaxLength) return E_INVALIDARG;
  if (end > _capacity) {  // the buffer itself grows to what is asked for, no more
    // Doubling keeps many small writes from reserving each time: with 16 reserved, a write that
    // ends at 20 reserves 32.
    const uint64_t capacity = std::min(std::max<uint64_t>(end, uint64_t{_capacity} * 2), MaxLength);
    const HRESULT result = _buffer->Reserve(static_cast<uint32_t>(capacity));
    if (FAILED(result)) return result;
    _capacity = static_cast<uint32_t>(capacity);
  }
  // With 10 bytes, position 8 and a count of 5, two bytes are replaced, three appended, and the
  // position becomes 13.
  const uint32_t overwritten = std::min(count, _buffer->GetLength() - _position);
  if (overwritten) std::memcpy(_buffer->GetData() + _position, data, overwritten);
  if (overwritten < count) {
    const HRESULT result =
        _buffer->Append(static_cast<const uint8_t*>(data) + overwritten, count - overwritten);
    if (FAILED(result)) return result;
  }
  _position = static_cast<uint32_t>(end);
  return S_OK;
}

const uint8_t* QORSGStreamBuffer::Take(uint32_t count) {
  // A request beyond the end takes nothing and leaves the position where it was.
  if (count > _buffer->GetLength() - _position) return nullptr;
  const uint8_t* const bytes = _buffer->GetData() + _position;
  _position += count;
  return bytes;
}

HRESULT QORSGStreamBuffer::DumpAsBuffer(BufferPtr& buffer) {
  if (!buffer) buffer = new QORIOBufferDefaultImpl;
  buffer->Attach(nullptr, 0);
  const uint32_t length = _buffer->GetLength();
  return length ? buffer->Append(_buffer->GetData(), length) : S_OK;
}

HRESULT QORSGStreamBuffer::DumpIntoStream(const Ptr& target, uint32_t& count) {
  if (!target) return E_INVALIDARG;
  count = _buffer->GetLength();
  return target->WriteData(_buffer->GetData(), count);
}
