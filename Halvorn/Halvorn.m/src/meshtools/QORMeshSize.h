#pragma once

#include <cstdint>
#include <vector>

#include "System/QORSysTypes.h"

class QOR3DBoundingGP;
class QORViz3DFace;
class QORVizVertexBuffer;
class VisPrimitive;

// What the triangles of a primitive come to, whichever way it holds them. Faces are read in place. Strips and
// fans without a triangle don't count.
struct QORMeshSize {
  // Either may be null. Indices count as 32 bits each, which applications get.
  static QORMeshSize Of(const QORViz3DFace* face, const QORVizVertexBuffer* buffer);
  // Faces, cylinders and pipes; others are empty.
  static QORMeshSize Of(const QOR3DBoundingGP& gp);
  // E_FAIL when it can't be read. Runs between restarts are one strip or fan.
  static HRESULT Of(const VisPrimitive& primitive, QORMeshSize& size);

  uint32_t triangles = 0;              // single ones
  std::vector<uint32_t> strips, fans;  // the triangles of each
  uint64_t vertexBytes = 0, normalBytes = 0, indexBytes = 0;

 private:
  void AddRuns(std::vector<uint32_t>& runs, const auto* lengths, uint32_t count);
  HRESULT AddIndexSet(const VisPrimitive& primitive, unsigned index);
};
