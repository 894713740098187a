#pragma once

#include <span>

#include "format/QORProtocolDmuStream.h"

class QORViz3DFace;
class QORVizVertexBufferRep;

// The record of a vertex-buffer rep: the pieces that it can be written in, all at once, and then what no
// piece holds: its other geometry, and the buffers that single faces have for themselves.
class VertexBufferRepForm : public QORProtocolDmuStream {
 public:
  const char* GetExtendedClass() const override;
  void Stream(QORStreamer& streamer) override;
  void UnStream(QORStreamer& streamer, void** object) const override;

 private:
  static void WritePieces(QORStreamer& streamer, QORVizVertexBufferRep& rep, unsigned levelCount,
                          bool withVertices);
  static void ReadPieces(QORStreamer& streamer, QORVizVertexBufferRep& rep, bool withVertices);
  static void ReadOwnBuffers(QORStreamer& streamer, std::span<QORViz3DFace* const> faces);
};
