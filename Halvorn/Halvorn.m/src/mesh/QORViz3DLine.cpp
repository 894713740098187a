/*
 * Holds a polyline as three floats a point, either in an array of its own or in one borrowed from
 * the caller. The owned flag decides whether FreePoints gives the array back, so it has to change
 * together with the pointer. Drawing and culling hand the points to the render, and streaming
 * writes count, type and points in the order in which UnStream reads them.
 */
#include "mesh/QORViz3DLine.h"

#include <utility>

#include "adapters/VisSGAdapter.h"
#include "base/QORVizMetaClass.h"
#include "mesh/QORViz3DEdge.h"
#include "mesh/QORViz3DMarker.h"
#include "mesh/QORVizArrays.h"
#include "primitives/QOR3DLineGP.h"
#include "render/QORRepRender.h"
#include "stream/QORStreamer.h"

namespace {

constexpr char StreamId = 3;

// The cast to int holds because callers keep count within MaxPoints: 3 * 715827882 is 2147483646,
// just under the limit of int.
void WriteLine(QORStreamer& streamer, const float* points, unsigned count, unsigned lineType) {
  streamer.WriteUInt(count);
  streamer.WriteUInt(lineType);
  streamer.WriteFloat(points, static_cast<int>(3 * count));
}

}  // namespace

QORViz3DLine::QORViz3DLine() = default;

// Copies the points even if the source only borrows them, so the new line does not depend on the
// caller's array. Its reference count starts at 1.
QORViz3DLine::QORViz3DLine(const QORViz3DLine& source)
    : QORViz3DLine(source._points, source._state.count, source._state.lineType, 1, 0) {}

QORViz3DLine::QORViz3DLine(const float* points, unsigned count, unsigned lineType, unsigned allocMode,
                           unsigned char) {
  // Null points give an empty line, whatever the count says.
  _state.count = points ? std::min(count, MaxPoints) : 0;
  // The field has two bits, so only types 0 to 3 survive.
  _state.lineType = lineType;
  _state.owned = allocMode != 0;
  _points = allocMode ? QORVizCopyFloats(points, size_t{3} * _state.count) : points;
}

QORViz3DLine::~QORViz3DLine() {
  FreePoints();
}

void* QORViz3DLine::operator new(size_t size) noexcept {
  return VisSGAllocate<VisSGPrimitiveAdapter<IVisSG3DPolyline, QORVizPrimitive>>(size);
}
void QORViz3DLine::operator delete(void* line) {
  VisSGFree(line);
}

const QORVizMetaClass& QORViz3DLine::MetaClass() const {
  return QORVizMetaCurve;
}
const char* QORViz3DLine::VizIsA() const {
  return "QORViz3DLine";
}
QORVizPrimitive* QORViz3DLine::Duplicate() {
  return new QORViz3DLine(*this);
}
unsigned char QORViz3DLine::GetStreamId() const {
  return StreamId;
}
IVisSGObject* QORViz3DLine::GetInterface() const {
  return VisSGInterfaceOf(this);
}
IVisSG3DPolyline* QORViz3DLine::GetIVisSG3DPolyline() const {
  return static_cast<IVisSG3DPolyline*>(GetInterface());
}
// The four known ids get the same adapter; others go to the base class.
HRESULT QORViz3DLine::QueryInterface(const GUID& iid, void** out) {
  const bool known = iid == IID_IVisSG3DPolyline || iid == IID_IVisSG3DCurve ||
                     iid == IID_IVisSG3DPrimitive || iid == IID_IVisSGPrimitive;
  return known ? AnswerInterface(out) : QORVizPrimitive::QueryInterface(iid, out);
}

unsigned QORViz3DLine::AddRef() {
  return Count(_state.references);
}
unsigned QORViz3DLine::Release() {
  const unsigned count = Uncount(_state.references);
  if (count == 0) Destroy();
  return count;
}
unsigned QORViz3DLine::GetRefCount() {
  return GetCount(_state.references);
}

void QORViz3DLine::Draw(QORRender& render) {
  render.DrawQORViz3DLine(this);
}

int QORViz3DLine::DetailCulling(QORRender* render) {
  return IsInReach(render, _points, _state.count, _state.lineType);
}

// Looks for a point in reach first, then for a segment that crosses the box although both its ends
// lie outside.
int QORViz3DLine::IsInReach(QORRender* render, const float* points, unsigned count, unsigned lineType) {
  if (QORViz3DMarker::IsInReach(render, points, count)) return 1;
  const int openEnds = lineType == QORLineClosed ? 0 : 1;
  // The cast is valid because the marker test has already answered 1 for a render that is not a
  // QORRepRender. Only null or a QORRepRender gets here, and null is caught first.
  return render && static_cast<QORRepRender*>(render)->CheckPolylineVersusBox(
                       points, static_cast<int>(count), openEnds, nullptr, 0, 1, nullptr,
                       QORViz3DEdge::BoxTolerance) != 0;
}

void QORViz3DLine::Empty() {
  FreePoints();
}

// Keeps the type and the owned flag. The destructor calls this rather than the virtual Empty.
void QORViz3DLine::FreePoints() {
  if (_state.owned) std::free(const_cast<float*>(_points));
  _points = nullptr;
  _state.count = 0;
}

// Changes only who frees the array. After mode 1 the line passes it to std::free, so it must come
// from malloc or its kin.
void QORViz3DLine::SetAllocMode(unsigned mode) {
  _state.owned = mode & 1;
}
unsigned QORViz3DLine::GetAllocMode() {
  return _state.owned;
}

// Twelve bytes a point: 10 points make 120 in mode 0, other modes add the object, and mode 3 is
// the object alone.
unsigned QORViz3DLine::GetSizeInBytes(int mode) {
  if (mode == 3) return sizeof(QORViz3DLine);
  return 12 * _state.count + (mode ? sizeof(QORViz3DLine) : 0);
}

// Not supported here; the outputs are cleared so that a caller who ignores the result finds no
// tangents.
HRESULT QORViz3DLine::ComputeTangents(float*& tangents, unsigned& count, unsigned& dimension, int) {
  tangents = nullptr;
  count = dimension = 0;
  return E_NOTIMPL;
}

void QORViz3DLine::GetReadOnly(const float** points, unsigned* count, unsigned* lineType) const {
  *points = _points;
  *count = _state.count;
  *lineType = _state.lineType;
}

void QORViz3DLine::Allocate(float** points, unsigned count, unsigned char, unsigned lineType) {
  count = std::min(count, MaxPoints);
  *points = QORVizNewFloats(size_t{3} * count);
  // Must run before owned is set to 1, or a borrowed array would be freed here. It also clears the
  // count, which is why that is set afterwards.
  FreePoints();
  _points = *points;
  _state.count = count;
  _state.lineType = lineType;
  _state.owned = 1;
}

void QORViz3DLine::Swap(QORViz3DLine* other) {
  if (!other) return;
  // References belong to the object and not to its contents, as holders still point to the same
  // object after the swap. The owned flag does travel with the points.
  const unsigned references = _state.references, otherReferences = other->_state.references;
  std::swap(_state, other->_state);
  std::swap(_points, other->_points);
  _state.references = references;
  other->_state.references = otherReferences;
}

void QORViz3DLine::Stream(QORStreamer& streamer, int withId) {
  if (withId) streamer.WriteChar(StreamId);
  WriteLine(streamer, _points, _state.count, _state.lineType);
}

// Writes the same layout from a QOR3DLineGP, without an id, so that UnStream can read it as a
// packed line.
void QORViz3DLine::Stream(QORStreamer& streamer, QOR3DLineGP* gp) {
  const float* points;
  int count, kind;
  gp->GetReadOnly(&points, &count, &kind);
  WriteLine(streamer, points, std::min(static_cast<unsigned>(count), MaxPoints), static_cast<unsigned>(kind));
}

void QORViz3DLine::UnStream(QORStreamer& streamer) {
  // An early return below thus leaves an empty line, not the old points.
  Empty();
  unsigned count, lineType;
  streamer.ReadUInt(count);
  streamer.ReadUInt(lineType);
  // The count is checked before anything is allocated: against MaxPoints, then against the stream
  // at 12 bytes a point.
  if (count > MaxPoints) streamer.SetCorrupted();
  if (streamer.IsCorrupted() || !streamer.CheckCount(count, 12)) return;
  float* points;
  Allocate(&points, count, 0, lineType);
  streamer.ReadFloat(points, static_cast<int>(3 * count));
}
