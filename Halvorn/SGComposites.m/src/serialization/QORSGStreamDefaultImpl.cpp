/*
 * Lets composites read and write through a streamer that is owned elsewhere, using its position
 * and its corrupted state in place of own ones. Without a streamer the length and position are
 * zero, and the other calls here fail.
 */
#include "serialization/QORSGStreamDefaultImpl.h"

#include "io/QORIOBuffer.h"
#include "stream/QORStreamer.h"

uint32_t QORSGStreamDefaultImpl::GetLength() {
  return _streamer ? _streamer->GetLength() : 0;
}

uint32_t QORSGStreamDefaultImpl::GetCurrentPosition() {
  return _streamer ? static_cast<uint32_t>(_streamer->GetCurrentPosition()) : 0;
}

HRESULT QORSGStreamDefaultImpl::SetCurrentPosition(uint32_t position) {
  return _streamer && position <= _streamer->GetLength() ? _streamer->SetCurrentPosition(position) : E_FAIL;
}

HRESULT QORSGStreamDefaultImpl::WriteData(const void* data, uint32_t count) {
  if (!_streamer) return E_FAIL;
  if (count) _streamer->WriteData(data, count);
  // The streamer's state is the only sign of a failed write, so it is asked even when nothing was
  // written.
  return _streamer->IsCorrupted() ? E_FAIL : S_OK;
}

const uint8_t* QORSGStreamDefaultImpl::Take(uint32_t count) {
  if (!_streamer) return nullptr;
  // Marks the streamer itself, so that whoever else works with it learns that the data ended too
  // early.
  if (count > _streamer->GetRemaining()) _streamer->SetCorrupted();
  if (_streamer->IsCorrupted()) return nullptr;
  // Kept from before the move, because the bytes handed out start at the old position.
  const auto position = static_cast<uint32_t>(_streamer->GetCurrentPosition());
  _streamer->SetCurrentPosition(position + count);
  return reinterpret_cast<const uint8_t*>(_streamer->GetBuffer()) + position;
}

HRESULT QORSGStreamDefaultImpl::DumpAsBuffer(BufferPtr& buffer) {
  if (!_streamer) return E_FAIL;
  buffer = new QORIOBufferDefaultImpl;
  return buffer->Append(_streamer->GetBuffer(), _streamer->GetLength());
}
