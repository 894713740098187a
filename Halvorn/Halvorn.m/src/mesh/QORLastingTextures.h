#pragma once

class QORStreamer;
class QORVizVertexBuffer;

// The texture coordinates that a buffer has once no mapping operator shows: those of the host, even while a
// frame has set them aside. What outlasts the operator takes these.
struct QORLastingTextures {
  explicit QORLastingTextures(const QORVizVertexBuffer& buffer);
  // Tells whoever saves when others are left out.
  void ReportOthers(QORStreamer& streamer) const {
    if (areAside) ReportMapped(streamer);
  }
  static void ReportMapped(QORStreamer& streamer);

  const float* values = nullptr;
  unsigned dimension = 0, count = 0;
  bool areAside = false;
};
