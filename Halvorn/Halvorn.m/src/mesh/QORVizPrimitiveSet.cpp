/*
 * Keeps an array of primitives with the type they share, and writes and reads it as a type, a
 * count and one record for each place. One malloc block holds the ordinary primitives first and
 * the merged ones from _count on, so whatever changes the block or _count must keep both parts in
 * step. References on ordinary primitives belong to the set only while _allocMode is 1; those on
 * merged ones always do. Before primitives are replaced, read anew or destroyed, QORNearElements
 * is told to forget the set.
 */
#include "mesh/QORVizPrimitiveSet.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "base/QORVisualizationScheduler.h"
#include "base/QORVizMetaClass.h"
#include "mesh/QORViz3DEdge.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORViz3DFixedPlan.h"
#include "mesh/QORViz3DLine.h"
#include "mesh/QORViz3DMarker.h"
#include "mesh/QORVizIndexed3DMarker.h"
#include "picking/QORNearElements.h"
#include "stream/QORStreamer.h"
#include "stream/QmvCharges.h"

namespace {

void ReleaseAll(QORVizPrimitive** primitives, unsigned count) {
  for (unsigned i = 0; i < count; ++i) {
    if (primitives[i]) primitives[i]->Release();
  }
}

// A kind without a case gives null, which UnStream treats as a damaged stream.
QORVizPrimitive* NewPrimitive(unsigned char streamId) {
  switch (streamId) {
    case 1:
      return new QORViz3DFace;
    case 2:
      return new QORViz3DEdge;
    case 3:
      return new QORViz3DLine;
    case 5:
      return new QORViz3DMarker;
    case 6:
      return new QORViz3DFixedPlan;
    case QORVizIndexed3DMarker::StreamId:
      return new QORVizIndexed3DMarker;
    default:
      return nullptr;
  }
}

// For a gap in a set that is written, or a primitive without a record: every record says what it is.
QORVizPrimitive* NewEmptyPrimitive(QORVizGeomType type) {
  switch (type) {
    case QORVizFace:
      return new QORViz3DFace;
    case QORVizBoundaryEdge:
    case QORVizInternalSharpEdge:
    case QORVizInternalSmoothEdge:
    case QORVizEdge:
      return new QORViz3DEdge;
    case QORVizBoundaryPoint:
    case QORVizInternalSharpPoint:
    case QORVizInternalSmoothPoint:
    case QORVizSurfacicPoint:
    case QORVizFreePoint:
      return new QORViz3DMarker(nullptr, 0, CROSS, 0);
    default:
      // Wire edges, isoparametric and other geometry come here, and so does 13, the type of a set
      // that was given none.
      return new QORViz3DLine;
  }
}

}  // namespace

QORVizPrimitiveSet::QORVizPrimitiveSet(unsigned count, QORVizPrimitive** primitives, QORVizGeomType type,
                                       unsigned char)
    : _type(static_cast<uint32_t>(type)), _count(primitives ? count : 0), _primitives(primitives) {
  // Places may be null. With a null array _count is 0, whatever count was passed, so nothing is
  // touched.
  for (unsigned i = 0; i < _count; ++i) {
    if (_primitives[i]) _primitives[i]->AddRef();
  }
}

QORVizPrimitiveSet::~QORVizPrimitiveSet() {
  QORNearElements::Forget(this);
  if (_allocMode) ReleaseAll(_primitives, _count);
  // Merged primitives are released whatever the mode, since SetVBOPrimitive takes a reference on
  // each.
  ReleaseAll(_primitives + _count, _vboCount);
  std::free(_primitives);
}

void QORVizPrimitiveSet::Destroy() {
  if (!QORVisualizationScheduler::DestroyPrimitiveSet(this)) delete this;
}

void QORVizPrimitiveSet::SetPrimitive(unsigned index, QORVizPrimitive* primitive) {
  QORNearElements::Forget(this);
  // A set with references refuses null, and the old primitive stays. Without references null is
  // accepted and empties the place.
  if (index >= _count || (_allocMode && !primitive)) return;
  // There is no AddRef, as the caller's reference passes to the set. The place has its new value
  // before the old primitive is released and perhaps destroyed.
  QORVizPrimitive* const old = std::exchange(_primitives[index], primitive);
  if (_allocMode && old) old->Release();
  if (_vboCount != 0) AllocateVBOPrimitives(0);  // they are made of the old one
}

void QORVizPrimitiveSet::AllocateVBOPrimitives(unsigned count) {
  ReleaseAll(_primitives + _count, _vboCount);
  // Set to 0 before the early returns, so that no released primitive is still counted if the array
  // can't be resized.
  _vboCount = 0;
  const size_t total = size_t{_count} + count;
  // realloc to size 0 may free the block and answer null, which would leave _primitives pointing
  // at freed memory.
  if (total == 0) return;
  void* const grown = std::realloc(_primitives, total * sizeof(QORVizPrimitive*));
  // On failure the old block is still valid and holds the ordinary primitives; the set just has no
  // merged ones.
  if (!grown) return;
  _primitives = static_cast<QORVizPrimitive**>(grown);
  _vboCount = count;
  // With 10 ordinary primitives and a count of 2, places 10 and 11 are cleared. realloc leaves
  // them undefined, and ReleaseAll relies on null for an empty place.
  std::fill_n(_primitives + _count, count, nullptr);
}

void QORVizPrimitiveSet::SetVBOPrimitive(unsigned index, QORVizPrimitive* primitive,
                                         const QORGraphicAttributeSet*, QORGraphicMaterial*) {
  if (!primitive || index >= _vboCount) return;
  // Comes before the old one's Release, so that setting the same primitive again can't end it.
  primitive->AddRef();
  QORVizPrimitive* const old = std::exchange(_primitives[_count + index], primitive);
  if (old) old->Release();
}

void QORVizPrimitiveSet::Stream(QORStreamer& streamer, int) {
  constexpr unsigned signBit = 16;  // the type counts as a signed number of 5 bits
  // Types up to 15 are written unchanged: 10 becomes 26, then 10 again. 31 becomes 15, then -1
  // with all 32 bits set, from which UnStream gets 31 back by masking.
  streamer.WriteUInt((_type ^ signBit) - signBit);
  streamer.WriteUInt(_count);
  streamer.Charge(QmvCharges::PrimitiveOfSet * _count);
  for (unsigned i = 0; i < _count; ++i) {
    QORVizPrimitive* const primitive = _primitives[i];
    const bool isUnreadable = streamer.IsUnreadable(primitive);
    // The count is already written, so a place can't be skipped: the reader expects a record for
    // each.
    if (!primitive || primitive->GetStreamId() == 0 || isUnreadable) {
      if (primitive && !isUnreadable)
        streamer.ReportLoss("Files can't hold this primitive: an empty one takes its place",
                            primitive->VizIsA());
      QORVizPrimitive* const empty = NewEmptyPrimitive(GetGeomType());
      empty->Stream(streamer, 1);
      // Drops the reference the new primitive was created with, which ends it.
      empty->Release();
    } else if (primitive->IsAKindOf(QORVizMetaFace)) {
      // Sets don't know the record of a level of detail.
      static_cast<QORViz3DFace*>(primitive)->QORViz3DFace::Stream(streamer, 1);
    } else {
      primitive->Stream(streamer, 1);
    }
  }
}

void QORVizPrimitiveSet::UnStream(QORStreamer& streamer) {
  QORNearElements::Forget(this);
  unsigned type, count;
  streamer.ReadUInt(type);
  streamer.ReadUInt(count);
  // Only the array is freed and no primitive is released, which is why the set has to be new.
  std::free(_primitives);
  _primitives = nullptr;
  _type = type & 31;
  // Cleared before the checks, so that a damaged stream or a failed allocation leaves an empty set
  // that can be destroyed.
  _count = _vboCount = 0;
  // _count has 25 bits: 33554432 would be stored as 0.
  if (count >= 1u << 25) streamer.SetCorrupted();
  if (streamer.CheckCount(count, 1)) streamer.Charge(QmvCharges::PrimitiveOfSet * count);
  if (count == 0 || streamer.IsCorrupted()) return;
  _primitives = static_cast<QORVizPrimitive**>(std::calloc(count, sizeof(QORVizPrimitive*)));
  if (!_primitives) throw std::bad_alloc();
  // Set before the loop over zeroed places, so that if reading throws, the destructor releases
  // what was made and skips the rest.
  _count = count;
  for (unsigned i = 0; i < count; ++i) {
    unsigned char streamId;
    // The kind is read here, so a primitive's own UnStream starts just after it.
    streamer.ReadUChar(streamId);
    _primitives[i] = NewPrimitive(streamId);
    if (_primitives[i]) {
      _primitives[i]->UnStream(streamer);
    } else {
      streamer.SetCorrupted();
    }
  }
}

unsigned QORVizPrimitiveSet::GetSizeInBytes(int mode) {
  if (mode == 3) return sizeof(QORVizPrimitiveSet);
  // Merged primitives are left out, both their places and their contents. Mode 2 stops at this
  // sum; modes 0 and 1 add each ordinary primitive in full.
  unsigned size = _count * sizeof(QORVizPrimitive*) + (mode ? sizeof(QORVizPrimitiveSet) : 0);
  for (unsigned i = 0; mode != 2 && i < _count; ++i) {
    if (_primitives[i]) size += _primitives[i]->GetSizeInBytes(1);
  }
  return size;
}

bool QORVizPrimitiveSet::WithGAS() {
  switch (GetGeomType()) {
    case QORVizFreePoint:
    case QORVizWireEdge:
    case QORVizOtherGeom:
    case QORVizIsopar:
      return true;
    default:
      return false;
  }
}

const QORGraphicAttributeSet* QORVizPrimitiveSet::GetVBOGraphicAttributeSet(unsigned) {
  return nullptr;
}
QORGraphicMaterial* QORVizPrimitiveSet::GetVBOGraphicMaterial(unsigned) {
  return nullptr;
}
const QORGraphicAttributeSet* QORVizPrimitiveSet::GetGraphicAttributeSet() {
  return nullptr;
}
const QORGraphicAttributeSet* QORVizPrimitiveSet::GetGraphicAttributeSet(unsigned) {
  return nullptr;
}
bool QORVizPrimitiveSet::WithVertexBuffer() {
  return false;
}
QORVizVertexBuffer* QORVizPrimitiveSet::GetVertexBuffer(unsigned) {
  return nullptr;
}
bool QORVizPrimitiveSet::WithGraphicMaterial() {
  return false;
}
QORGraphicMaterial* QORVizPrimitiveSet::GetGraphicMaterial(unsigned) {
  return nullptr;
}
QORMappingOperator* QORVizPrimitiveSet::GetMappingOperator(unsigned) {
  return nullptr;
}
bool QORVizPrimitiveSet::WithGroupsOfFacesWithMaterials() const {
  return false;
}
QORVisAppliedMaterial* QORVizPrimitiveSet::GetVisAppliedMaterial(unsigned) const {
  return nullptr;
}
QORGroupOfFacesWithMaterials* QORVizPrimitiveSet::GetGroupOfFacesWithMaterials(unsigned) const {
  return nullptr;
}
unsigned QORVizPrimitiveSet::GetNumberOfGroups() const {
  return 0;
}
