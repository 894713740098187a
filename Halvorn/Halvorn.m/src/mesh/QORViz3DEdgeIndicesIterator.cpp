/*
 * Caches the index pointer, count and width of an edge and translates between stored indices and
 * the numbers asked for, so a change made to the edge's list elsewhere leaves the iterator out of
 * date.
 */
#include "mesh/QORViz3DEdgeIndicesIterator.h"

#include "mesh/QORViz3DEdge.h"
#include "mesh/QORVizArrays.h"

QORViz3DEdgeIndicesIterator::QORViz3DEdgeIndicesIterator(QORViz3DEdge* edge) : _edge(edge) {
  InitDataFromEdge();
}
QORViz3DEdgeIndicesIterator::~QORViz3DEdgeIndicesIterator() = default;

void QORViz3DEdgeIndicesIterator::InitDataFromEdge() {
  if (!_edge) return;
  _edge->GetReadOnly(_indices, _count, _indexType, 0);
  _packed = _edge->IsPacked() != 0;
}

unsigned QORViz3DEdgeIndicesIterator::GetIndex(unsigned i) const {
  if (i >= _count) return 0;
  return QORVizIndices::FromStored(QORVizIndices::Get(_indices, _indexType, i), _packed, _asPositions);
}

void QORViz3DEdgeIndicesIterator::SetIndex(unsigned i, unsigned value) {
  if (i >= _count) return;
  const unsigned stored = QORVizIndices::ToStored(value, _packed, _asPositions);
  // Must come before the write, as widening replaces the array: 300 in an 8-bit edge first moves
  // the list to 16 bits and fetches the new pointer.
  CheckIndexType(stored);
  QORVizIndices::Set(const_cast<void*>(_indices), _indexType, i, stored);
}

void QORViz3DEdgeIndicesIterator::CheckIndexType(unsigned stored) {
  const unsigned type = QORVizIndices::NarrowestType(stored);
  if (type <= _indexType) return;
  _edge->ConvertIndicesTo(type, 1);
  InitDataFromEdge();
}
