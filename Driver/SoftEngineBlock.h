#pragma once

#include <atomic>
#include <map>
#include <memory>
#include <vector>

#include "SoftBlockParts.h"
#include "culling/QORPooledDisplayList.h"
#include "geometry/QOR3DBoundingSphere.h"

// Some hundred occurrences of a SoftEngineView, recorded as they are drawn. They stay so until one of them
// changes, or the view comes so near or so far that one shows another level of detail.
struct SoftEngineBlock {
  static constexpr size_t Capacity = 1000;
  static constexpr uint32_t NoRow = 0xFFFFFFFF;

  // What is recorded of a row.
  struct Unit {
    static constexpr uint64_t Nothing = 1, Fixed = 0;

    QOR3DBoundingSphere sphere;  // in the frame of the world
    // Names the matrices above it, which the records refer to: while they are the same ones it may move.
    uint64_t frame = Nothing;
    bool hasMoved = false;
  };
  // An occurrence with levels of detail: those shown are good for sags in a range.
  struct Levels {
    uint32_t unit;
    float scale;
    std::pair<float, float> range;
  };

  void MarkStale() { *isStale = true; }

  std::vector<uint32_t> rows;  // of the view's table; NoRow where one has gone
  bool isSeen = false;         // in this frame
  QORPooledDisplayList displayList{DisplayList3D, nullptr, 0};
  std::map<QORVizElementType, SoftBlockParts> parts;
  // The assemblies that are in the display list know it, and set it when they end.
  std::shared_ptr<std::atomic<bool>> isStale = std::make_shared<std::atomic<bool>>(true);
  std::vector<Unit> units;     // beside the rows
  bool hasMoved = false;       // some of them
  QOR3DBoundingSphere sphere;  // around all of them
  std::vector<Levels> levels;
};
