#pragma once

#include "mesh/QORViz3DFace.h"

// A coarse level of detail. It uses the first few vertices of its buffer, so that streams need fewer bytes
// for its indices.
class QOR_EXPORT QORViz3DLODFace : public QORViz3DFace {
 public:
  static constexpr unsigned char StreamTag = 4;

  QORViz3DLODFace() = default;
  QORViz3DLODFace(const QORViz3DLODFace& source) = default;
  // Indices as float offsets.
  QORViz3DLODFace(const unsigned* triangles, unsigned triangleCount, const unsigned* strips,
                  unsigned stripCount, const unsigned* stripLengths, const unsigned* fans, unsigned fanCount,
                  const unsigned* fanLengths, const float* normal);

  QORVizPrimitive* Duplicate() override;
  void Stream(QORStreamer& streamer, int withId) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  ~QORViz3DLODFace() override = default;
};
