#pragma once

#include "drawinfo/vIndexBufferRange.h"
#include "strategies/VisTootleContext.h"

class vDrawInfoAdapter;

// A list of triangles, which is reordered in place.
struct QORTootleMeshInfo {
  static constexpr uint32_t RemapWanted = 0xFFFFFFFF;

  uint32_t vertexCount = 0;
  uint32_t vertexStride = 0;  // in bytes; a vertex begins with its position
  uint32_t indexCount = 0;
  uint32_t* indices = nullptr;
  float* vertices = nullptr;
  // The new number of each vertex. When it begins with RemapWanted it is computed, and the vertices move.
  uint32_t* vertexRemap = nullptr;
};

// Reorders triangles for the vertex cache and for less overdraw, as VisTootleContext is set.
class QOR_EXPORT QORTootleOptimizer {
 public:
  enum Result : int { Done = 0, NotDone = 1 };

  static int TootleOptimizeGP(QORTootleMeshInfo& mesh);
  // Each range by itself. Result and mesh are those of the last.
  static int TootleOptimizeRanges(QORTootleMeshInfo& mesh, std::span<const vIndexBufferRange> ranges);
  // As a whole, or the faces of each level of detail; only with the granularity ByRep.
  static int TootleOptimizeRep(QORTootleMeshInfo& mesh, const vDrawInfoAdapter& ranges, bool byLOD);
  static int TootleRemapIndexBuffer(QORTootleMeshInfo& mesh);
};
