#include "serialization/QORCompStream.h"

#include <cstring>
#include <limits>

#include "System/QORSysCRC32.h"
#include "io/QORIOBuffer.h"

HRESULT QORCompStream::ReadData(void* data, uint32_t count) {
  if (count == 0) return S_OK;
  const uint8_t* const bytes = Take(count);
  if (!bytes) return GetErrorAtEnd();
  std::memcpy(data, bytes, count);
  return S_OK;
}

bool QORCompStream::CanRead(uint64_t count) {
  if (count == 0) return true;
  if (count > std::numeric_limits<uint32_t>::max()) return false;
  const uint32_t position = GetCurrentPosition();
  return Take(static_cast<uint32_t>(count)) && SUCCEEDED(SetCurrentPosition(position));
}

uint32_t QORCompStream::TakeChecksum(uint32_t count) {
  const uint8_t* const bytes = count ? Take(count) : nullptr;
  return bytes ? QORSysCRC32(bytes, count) : 0;
}

uint32_t QORCompStream::ComputeChecksum(uint32_t count) {
  const uint32_t left = GetLength() - GetCurrentPosition();
  return TakeChecksum(count == 0 || count > left ? left : count);
}

bool QORCompStream::PassCheckedBytes(uint32_t count) {
  uint32_t expected = 0;
  if (count <= sizeof(expected) || !CanRead(count)) return false;
  const uint32_t checksum = TakeChecksum(count - sizeof(expected));
  return SUCCEEDED(ReadUInt32(expected)) && checksum == expected;
}

HRESULT QORCompStream::WriteRef(const QORSGRef& value) {
  const HRESULT result = WriteUInt16(value.channel);
  return FAILED(result) ? result : WriteUInt32(value.index);
}

HRESULT QORCompStream::ReadRef(QORSGRef& value) {
  if (!CanRead(sizeof(value.channel) + sizeof(value.index))) return E_FAIL;
  ReadUInt16(value.channel);
  return ReadUInt32(value.index);
}

HRESULT QORCompStream::DumpIntoStream(const Ptr& target, uint32_t& count) {
  if (!target) return E_INVALIDARG;
  BufferPtr buffer;
  const HRESULT result = DumpAsBuffer(buffer);
  if (FAILED(result)) return result;
  count = buffer->GetLength();
  return target->WriteData(buffer->GetData(), count);
}
