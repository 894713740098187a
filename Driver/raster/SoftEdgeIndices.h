/*
 * Holds a pointer to the index array of a mesh edge or an indexed line, so it is of use only while
 * that array stays.
 */
#pragma once

#include <cstddef>
#include <cstdint>

#include "mesh/QORViz3DEdge.h"
#include "mesh/QORViz3DFace.h"
#include "primitives/QOR3DIndexedLineGP.h"

// The vertex numbers of an edge or an indexed line, as they are stored.
struct SoftEdgeIndices {
  explicit SoftEdgeIndices(const QORViz3DEdge& edge) : isPacked(edge.IsPacked()) {
    unsigned number;
    edge.GetReadOnly(indices, number, type, 0);
    // Without an array the count is 0, whatever number was reported, so a loop up to count never
    // reaches operator(), which checks nothing itself.
    count = indices ? static_cast<int>(number) : 0;
  }
  explicit SoftEdgeIndices(const QOR3DIndexedLineGP& line) {
    void* stored;
    unsigned number;
    unsigned char packed;
    line.GetIndices(stored, number, packed, type);
    indices = stored;
    isPacked = packed;
    count = indices ? static_cast<int>(number) : 0;
  }

  size_t operator()(int i) const {
    return QORViz3DFaceView::At(indices, type, isPacked, static_cast<unsigned>(i));
  }

  const void* indices = nullptr;
  int count = 0;
  unsigned type = 0;
  bool isPacked = false;
};
