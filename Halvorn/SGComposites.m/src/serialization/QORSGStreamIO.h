#pragma once

#include "System/QORUnicodeString.h"
#include "io/QORIOManager.h"
#include "serialization/QORSGStreamBuffer.h"

// Over a resource of an IO manager. What is written reaches it with FlushBuffer, as a whole; reading fetches
// the ranges that are asked for, with something more for what follows.
class QOR_EXPORT QORSGStreamIO : public QORSGStreamHost {
 public:
  QORSGStreamIO(QORCompositeTPtr<QORIOManager> manager, const QORUnicodeString& uri);

  // The resource itself doesn't tell its length: this is what is known of it.
  uint32_t GetLength() override;
  HRESULT SetLength(uint32_t length) override { return _written->SetLength(length); }
  uint32_t GetCurrentPosition() override { return _position; }
  HRESULT SetCurrentPosition(uint32_t position) override;
  HRESULT DumpAsBuffer(BufferPtr& buffer) override;
  // What was written is gone afterwards, saved or not.
  HRESULT FlushBuffer() override;
  HRESULT WriteData(const void* data, uint32_t count) override;
  uint32_t ComputeChecksum(uint32_t count) override { return TakeChecksum(count); }

 protected:
  const uint8_t* Take(uint32_t count) override;

 private:
  void DropWindow();

  QORCompositeTPtr<QORIOManager> _manager;
  QORUnicodeString _uri;  // ends with "/"
  QORCompositeTPtr<QORSGStreamBuffer> _written;
  BufferPtr _window;  // what was read last, and where it starts
  uint32_t _windowStart = 0;
  uint32_t _windowSize = 2048;
  uint32_t _position = 0;
};
