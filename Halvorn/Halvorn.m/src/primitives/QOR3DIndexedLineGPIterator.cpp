/*
 * Copies a line's index pointer, count and width once, at construction, so it must not be read
 * after the line frees its indices.
 */
#include "primitives/QOR3DIndexedLineGPIterator.h"

#include "mesh/QORVizArrays.h"
#include "primitives/QOR3DIndexedLineGP.h"

QOR3DIndexedLineGPIterator::QOR3DIndexedLineGPIterator(const QOR3DIndexedLineGP* line) : _line(line) {
  InitDataFromLine();
}
QOR3DIndexedLineGPIterator::~QOR3DIndexedLineGPIterator() = default;

void QOR3DIndexedLineGPIterator::InitDataFromLine() {
  if (_line) _line->GetIndices(_indices, _count, _packed, _width);
}

unsigned QOR3DIndexedLineGPIterator::GetIndex(unsigned i) const {
  // A line that dropped its indices still reports their count.
  if (!_indices || i >= _count) return 0;
  return QORVizIndices::FromStored(QORVizIndices::Get(_indices, _width, i), _packed, _asPositions);
}
