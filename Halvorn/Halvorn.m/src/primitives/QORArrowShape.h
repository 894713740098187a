#pragma once

#include "Math/QORMathPoint.h"
#include "stream/QORStreamer.h"

// The lines of an arrow: a shaft, and a triangle of the given length in the plane that the side vector opens.
struct QORArrowShape {
  QORArrowShape(const QORMathPointf& start, const QORMathVectorf& direction, const QORMathVectorf& side,
                float shaft, float head) {
    const QORMathPointf base = start + direction * shaft;
    const QORMathVectorf half = side * (head / 5);
    points[0] = start;
    points[1] = points[5] = base;
    points[2] = base + half;
    points[3] = base + direction * head;
    points[4] = base - half;
    label = base + half * 3;
  }

  // How far arrows stand off, in streams.
  static void WriteOffset(QORStreamer& streamer, int offset) {
    if (streamer.GetCurrentVersion() >= OffsetVersion)
      streamer.WriteInt(offset);
    else if (offset != 0)
      streamer.ReportLoss("Only files of newer versions hold the offsets of arrows");
  }
  static int ReadOffset(QORStreamer& streamer) {
    int offset = 0;
    if (streamer.GetCurrentVersion() >= OffsetVersion) streamer.ReadInt(offset);
    return offset;
  }

  static constexpr int OffsetVersion = 210042540;
  static constexpr int Count = 6;
  QORMathPointf points[Count];
  QORMathPointf label;  // beside the head: where its base line begins
};
