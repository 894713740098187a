#pragma once

#include "primitives/QOR3DFaceGP.h"
#include "stream/QORStreamer.h"
#include "support/Held.h"

// The unit square in the plane z = 0, as two triangles.
inline constexpr float squarePoints[] = {0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0};
inline constexpr int squareTriangles[] = {0, 3, 6, 0, 6, 9};
inline constexpr float up[] = {0, 0, 1};

inline QOR3DFaceGP* MakeSquare(const float* points = squarePoints) {
  return new QOR3DFaceGP(points, 12, up, 3, squareTriangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr,
                         nullptr, 0, 0x15, nullptr, nullptr);
}

// What `gp` writes in this version, read back by `copy`; the tag, if any, is dropped.
template <class Written, class Read>
bool Restore(Written& gp, Read& copy, int version, bool lightData = true) {
  QORStreamer writer;
  writer.SetCurrentVersion(version);
  writer.SetLightDataStreaming(lightData);
  gp.Stream(writer, 0);
  QORStreamer reader(writer.GetBuffer(), writer.GetLength(), version);
  reader.SetLightDataStreaming(lightData);
  copy.UnStream(reader);
  return !reader.IsCorrupted() && reader.GetRemaining() == 0;
}
