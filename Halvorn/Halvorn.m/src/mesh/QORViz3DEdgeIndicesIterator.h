#pragma once

#include "System/QORExport.h"

class QORViz3DEdge;

// Reads and writes the indices of an edge as vertex numbers or, when asked, as positions in the coordinate
// array. The edge widens its indices for a value that needs it.
class QOR_EXPORT QORViz3DEdgeIndicesIterator {
 public:
  explicit QORViz3DEdgeIndicesIterator(QORViz3DEdge* edge);
  virtual ~QORViz3DEdgeIndicesIterator();

  unsigned GetNbIndices() const { return _count; }
  // 0 out of range, where writing does nothing.
  unsigned GetIndex(unsigned i) const;
  void SetIndex(unsigned i, unsigned value);

  void SetVerticesIndicesAsPosInArray(int on) { _asPositions = on != 0; }
  int AreVerticesIndicesAsPosInArray() const { return _asPositions; }

 protected:
  void InitDataFromEdge();
  void CheckIndexType(unsigned stored);

 private:
  const void* _indices = nullptr;
  unsigned _count = 0;
  unsigned _indexType = 2;
  QORViz3DEdge* _edge;
  bool _packed = false;
  bool _asPositions = false;
};
