/*
 * Declares a byte stream in memory that grows as it is written and can wrap a buffer given by the
 * caller.
 */
#pragma once

#include "io/QORIOBuffer.h"
#include "serialization/QORCompStream.h"

// In memory, over a buffer that others may see, too.
class QOR_EXPORT QORSGStreamBuffer : public QORSGStreamHost {
 public:
  explicit QORSGStreamBuffer(BufferPtr buffer = nullptr);

  const BufferPtr& GetBuffer() const { return _buffer; }

  uint32_t GetLength() override { return _buffer->GetLength(); }
  // The position stays inside the content.
  HRESULT SetLength(uint32_t length) override;
  uint32_t GetCurrentPosition() override { return _position; }
  HRESULT SetCurrentPosition(uint32_t position) override;
  HRESULT DumpAsBuffer(BufferPtr& buffer) override;
  HRESULT DumpIntoStream(const Ptr& target, uint32_t& count) override;
  HRESULT WriteData(const void* data, uint32_t count) override;

 protected:
  const uint8_t* Take(uint32_t count) override;
  HRESULT GetErrorAtEnd() const override { return E_INVALIDARG; }

 private:
  BufferPtr _buffer;
  // What this stream has reserved itself, not what the buffer can hold: it starts at zero even
  // over a buffer with content, so the first write always reserves.
  uint32_t _capacity = 0;
  uint32_t _position = 0;
};
