#pragma once

#include "format/QORProtocolDmuStream.h"

class QORVizVertexBufferRep;

// The record of a vertex-buffer rep: the pieces that it can be written in, all at once.
class VertexBufferRepForm : public QORProtocolDmuStream {
 public:
  const char* GetExtendedClass() const override;
  void Stream(QORStreamer& streamer) override;
  void UnStream(QORStreamer& streamer, void** object) const override;

 private:
  static void ReadPieces(QORStreamer& streamer, QORVizVertexBufferRep& rep, unsigned vertexOffset);
};
