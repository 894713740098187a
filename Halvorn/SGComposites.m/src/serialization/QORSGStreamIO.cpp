/*
 * Streams a resource of an IO manager, keeping reads and writes apart. Take serves reads from a
 * window of bytes loaded by range, while writes gather in _written until FlushBuffer saves them as
 * a whole. What is written can't be read back before that, as Take looks only at the window.
 */
#include "serialization/QORSGStreamIO.h"

#include <string>
#include <string_view>

QORSGStreamIO::QORSGStreamIO(QORCompositeTPtr<QORIOManager> manager, const QORUnicodeString& uri)
    : _manager(std::move(manager)), _uri(uri), _written(new QORSGStreamBuffer) {
  if (uri.IsEmpty()) _uri = "error://";
  if (!std::string_view(_uri.ConvertToChar()).ends_with('/')) _uri += "/";
}

uint32_t QORSGStreamIO::GetLength() {
  return std::max(_window ? _windowStart + _window->GetLength() : 0, _written->GetLength());
}

void QORSGStreamIO::DropWindow() {
  _window = nullptr;
  _windowStart = 0;
}

HRESULT QORSGStreamIO::SetCurrentPosition(uint32_t position) {
  _position = position;
  // While nothing is written any position is accepted, since the length of the resource isn't
  // known; a later Take finds out whether there are bytes.
  return _written->GetLength() == 0 ? S_OK : _written->SetCurrentPosition(position);
}

HRESULT QORSGStreamIO::WriteData(const void* data, uint32_t count) {
  _position += count;
  return _written->WriteData(data, count);
}

const uint8_t* QORSGStreamIO::Take(uint32_t count) {
  const auto isInWindow = [&] {
    return _window && _position >= _windowStart &&
           uint64_t{_position} - _windowStart + count <= _window->GetLength();
  };
  if (!isInWindow()) {
    // The window grows to the largest request so far and keeps that size. With 2048, a read of 16
    // bytes at 2040 doesn't fit a window from 0, so the range "2040:2048" is loaded.
    _windowSize = std::max(_windowSize, count);
    const std::string range = std::to_string(_position) + ":" + std::to_string(_windowSize);
    _window = _manager ? _manager->Load(_uri + QORUnicodeString(range)) : nullptr;
    _windowStart = _position;
    // Near its end the resource may give less than the range asked for. That is enough as long as
    // `count` bytes came.
    if (!isInWindow()) {
      DropWindow();
      return nullptr;
    }
  }
  const uint8_t* const bytes = _window->GetData() + (_position - _windowStart);
  _position += count;
  return bytes;
}

HRESULT QORSGStreamIO::DumpAsBuffer(BufferPtr& buffer) {
  buffer = _manager ? _manager->Load(_uri) : nullptr;
  return buffer ? S_OK : E_FAIL;
}

HRESULT QORSGStreamIO::FlushBuffer() {
  const QORCompositeTPtr<QORSGStreamBuffer> written = std::exchange(_written, new QORSGStreamBuffer);
  // The window shows the resource as it was before saving, so the next read has to load anew.
  DropWindow();
  if (!_manager) return E_FAIL;
  return _manager->Save(written->GetBuffer(), _uri).FindPosition(_uri) == 0 ? S_OK : E_FAIL;
}
