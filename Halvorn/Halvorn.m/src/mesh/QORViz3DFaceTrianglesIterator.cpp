/*
 * Gives flat access to the indices of a face through a snapshot of its view: section pointers,
 * counts and index type are copied once, and reads go straight to them. Reads and writes are
 * checked against the counts, then pass through Read or Write, which convert between the stored
 * form and the number callers see. A write may make the face convert its indices, after which the
 * snapshot is taken again.
 */
#include "mesh/QORViz3DFaceTrianglesIterator.h"

#include "mesh/QORViz3DFace.h"
#include "mesh/QORVizArrays.h"

QORViz3DFaceTrianglesIterator::QORViz3DFaceTrianglesIterator(QORViz3DFace* face) : _face(face) {
  InitDataFromFace();
}
QORViz3DFaceTrianglesIterator::~QORViz3DFaceTrianglesIterator() = default;

void QORViz3DFaceTrianglesIterator::InitDataFromFace() {
  using View = QORViz3DFaceView;
  View view;
  if (_face) _face->GetView(view);
  _triangles = view.indices[View::Triangles];
  _strips = view.indices[View::Strips];
  _fans = view.indices[View::Fans];
  _triangleCount = view.count[View::Triangles];
  _stripCount = view.count[View::Strips];
  _fanCount = view.count[View::Fans];
  _indexType = view.indexType;
  _stripLengths = view.lengths[View::Strips];
  _fanLengths = view.lengths[View::Fans];
  _stripIndexCount = view.GetIndexCount(View::Strips);
  _fanIndexCount = view.GetIndexCount(View::Fans);
  _packed = view.packed;
}

unsigned QORViz3DFaceTrianglesIterator::GetNbVerticesPerStrip(unsigned strip) const {
  return strip < _stripCount ? _stripLengths[strip] : 0;
}
unsigned QORViz3DFaceTrianglesIterator::GetNbVerticesPerFan(unsigned fan) const {
  return fan < _fanCount ? _fanLengths[fan] : 0;
}

unsigned QORViz3DFaceTrianglesIterator::GetIndex(unsigned i) const {
  if (i < 3 * _triangleCount) return GetTriangleIndex(i);
  // With 2 triangles and 5 strip indices, i = 8 becomes 2 here and reads the strips; i = 12
  // becomes 6 and reads fan index 1.
  i -= 3 * _triangleCount;
  // Too large an i ends up in the fans, whose own check answers 0.
  return i < _stripIndexCount ? GetStripIndex(i) : GetFanIndex(i - _stripIndexCount);
}
unsigned QORViz3DFaceTrianglesIterator::GetTriangleIndex(unsigned i) const {
  return i < 3 * _triangleCount ? Read(_triangles, i) : 0;
}
unsigned QORViz3DFaceTrianglesIterator::GetStripIndex(unsigned i) const {
  return i < _stripIndexCount ? Read(_strips, i) : 0;
}
unsigned QORViz3DFaceTrianglesIterator::GetFanIndex(unsigned i) const {
  return i < _fanIndexCount ? Read(_fans, i) : 0;
}

void QORViz3DFaceTrianglesIterator::SetIndex(unsigned i, unsigned value) {
  if (i < 3 * _triangleCount) return SetTriangleIndex(i, value);
  i -= 3 * _triangleCount;
  i < _stripIndexCount ? SetStripIndex(i, value) : SetFanIndex(i - _stripIndexCount, value);
}
void QORViz3DFaceTrianglesIterator::SetTriangleIndex(unsigned i, unsigned value) {
  if (i < 3 * _triangleCount) Write(&QORViz3DFaceTrianglesIterator::_triangles, i, value);
}
void QORViz3DFaceTrianglesIterator::SetStripIndex(unsigned i, unsigned value) {
  if (i < _stripIndexCount) Write(&QORViz3DFaceTrianglesIterator::_strips, i, value);
}
void QORViz3DFaceTrianglesIterator::SetFanIndex(unsigned i, unsigned value) {
  if (i < _fanIndexCount) Write(&QORViz3DFaceTrianglesIterator::_fans, i, value);
}

unsigned QORViz3DFaceTrianglesIterator::Read(const void* indices, unsigned i) const {
  return QORVizIndices::FromStored(QORVizIndices::Get(indices, _indexType, i), _packed, _asPositions);
}

void QORViz3DFaceTrianglesIterator::Write(const void* QORViz3DFaceTrianglesIterator::*section, unsigned i,
                                          unsigned value) {
  const unsigned stored = QORVizIndices::ToStored(value, _packed, _asPositions);
  // Goes before Set: it may convert the face and reload the section pointers and _indexType, which
  // the next line then reads afresh.
  CheckIndexType(stored);
  QORVizIndices::Set(const_cast<void*>(this->*section), _indexType, i, stored);
}

void QORViz3DFaceTrianglesIterator::CheckIndexType(unsigned stored) {
  const unsigned type = QORVizIndices::NarrowestType(stored);
  // A greater type number means a wider index. Indices are converted only upwards, so a small
  // value leaves a wide array as it is.
  if (type <= _indexType) return;
  _face->ConvertIndicesTo(type, 1);
  InitDataFromFace();
}
