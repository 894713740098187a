#pragma once

#include "format/QORProtocolDmuStream.h"

class VisAttribute;

// The record of a group of the render engine's primitives: their number, and each with its attributes, both
// as shared objects. A primitive that files can't hold is reported, and an empty one keeps its place.
class PrimitiveGroupForm : public QORProtocolDmuStream {
 public:
  const char* GetExtendedClass() const override;
  void Stream(QORStreamer& streamer) override;
  void UnStream(QORStreamer& streamer, void** object) const override;

 private:
  static void Write(QORStreamer& streamer, const VisAttribute& attribute);
  static VisAttribute* ReadAttribute(QORStreamer& streamer);
};
