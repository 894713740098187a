#pragma once

#include <functional>
#include <span>

#include "format/QORProtocolDmuStream.h"

class QORViz3DFace;
class QORVizVertexBufferRep;

// The record of a vertex-buffer rep: the pieces that it can be written in, all at once, and then what no
// piece holds: its other geometry, and the buffers that single faces have for themselves.
class QOR_EXPORT VertexBufferRepForm : public QORProtocolDmuStream {
 public:
  const char* GetExtendedClass() const override;
  void Stream(QORStreamer& streamer) override;
  void UnStream(QORStreamer& streamer, void** object) const override;

  // For the records of derived classes. `complete` reads what follows and may replace primitives, before
  // their indices are checked.
  static void Write(QORStreamer& streamer, QORVizVertexBufferRep& rep);
  static void Read(QORStreamer& streamer, QORVizVertexBufferRep& rep,
                   const std::function<void()>& complete = {});

 private:
  static void WritePieces(QORStreamer& streamer, QORVizVertexBufferRep& rep, unsigned levelCount,
                          bool withVertices);
  static void ReadPieces(QORStreamer& streamer, QORVizVertexBufferRep& rep, bool withVertices);
  static void ReadOwnBuffers(QORStreamer& streamer, std::span<QORViz3DFace* const> faces);
};

// The same. A proxy that is read stands in for nothing.
class ProxyForm : public VertexBufferRepForm {
 public:
  const char* GetExtendedClass() const override;
  void UnStream(QORStreamer& streamer, void** object) const override;
};
