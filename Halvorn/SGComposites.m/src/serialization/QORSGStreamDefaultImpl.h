#pragma once

#include "serialization/QORCompStream.h"

class QORStreamer;

// Over a coder of the tessellated-geometry format, which must outlive it. So the composites of a scene lie in
// the file of its reps.
class QOR_EXPORT QORSGStreamDefaultImpl : public QORSGStreamHost {
 public:
  explicit QORSGStreamDefaultImpl(QORStreamer* streamer) : _streamer(streamer) {}

  QORStreamer* ViewAsQORStreamer() const { return _streamer; }
  // Null for a stream of another kind.
  static QORStreamer* FindStreamer(const QORCompStream* stream) {
    const auto* const inFile = dynamic_cast<const QORSGStreamDefaultImpl*>(stream);
    return inFile ? inFile->_streamer : nullptr;
  }

  uint32_t GetLength() override;
  HRESULT SetLength(uint32_t) override { return E_NOTIMPL; }
  uint32_t GetCurrentPosition() override;
  HRESULT SetCurrentPosition(uint32_t position) override;
  HRESULT DumpAsBuffer(BufferPtr& buffer) override;
  HRESULT WriteData(const void* data, uint32_t count) override;

 protected:
  const uint8_t* Take(uint32_t count) override;

 private:
  QORStreamer* _streamer;
};
