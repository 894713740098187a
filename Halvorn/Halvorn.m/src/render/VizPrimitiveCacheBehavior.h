#pragma once

#include <cstdint>

// What becomes of the faces and edges that are made of a canonical shape, as bits.
using VizPrimitiveCacheBehavior = uint32_t;
enum VizPrimitiveCacheBit : uint32_t {
  VizPrimitiveCacheNone = 0,
  VizPrimitiveCacheFill = 1,   // the rep keeps them
  VizPrimitiveCacheRemove = 2  // and lets go of them afterwards
};
