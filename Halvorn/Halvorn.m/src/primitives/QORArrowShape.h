#pragma once

#include <atomic>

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

  // Arrows remember the side that their last view gave them, and others may be drawn on other threads.
  static QORMathVectorf Remember(const QORMathVectorf& side, QORMathVectorf& last) {
    std::atomic_ref(last.x).store(side.x, std::memory_order_relaxed);
    std::atomic_ref(last.y).store(side.y, std::memory_order_relaxed);
    std::atomic_ref(last.z).store(side.z, std::memory_order_relaxed);
    return side;
  }
  static QORMathVectorf GetLast(const QORMathVectorf& last) {
    auto& shared = const_cast<QORMathVectorf&>(last);  // atomic_ref takes nothing constant
    return {std::atomic_ref(shared.x).load(std::memory_order_relaxed),
            std::atomic_ref(shared.y).load(std::memory_order_relaxed),
            std::atomic_ref(shared.z).load(std::memory_order_relaxed)};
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
