/*
 * Holds either one point, inside the object, or a list of points in a separate array, and _several
 * tells which of the two counts. GetReadOnly hides the difference, so culling and streaming treat
 * a single point as a list of one. Code that switches between the forms must release an owned list
 * before it changes _several.
 */
#include "mesh/QORViz3DMarker.h"

#include <algorithm>

#include "base/QORVizMetaClass.h"
#include "mesh/QORVizArrays.h"
#include "mesh/VizMarkerAdapter.h"
#include "primitives/QOR3DMarkerGP.h"
#include "render/QORRepRender.h"
#include "stream/QORStreamer.h"

namespace {

constexpr char StreamId = 5;

// Works for both marker classes, as it needs only their GetReadOnly. UnStream relies on this
// order: symbol, count, points.
template <class Marker>
void WriteMarker(QORStreamer& streamer, const Marker& marker) {
  const float* points;
  int count;
  QORSymbolType symbol;
  marker.GetReadOnly(&points, &count, &symbol);
  streamer.WriteInt(symbol);
  streamer.WriteInt(count);
  streamer.WriteFloat(points, 3 * count);
}

}  // namespace

QORViz3DMarker::QORViz3DMarker() = default;

// A borrowed list stays borrowed, so the copy points to the same array, which must outlive it as
// well. An owned list is copied.
QORViz3DMarker::QORViz3DMarker(const QORViz3DMarker& source)
    : QORViz3DMarker(source._several ? source._list.points : source._point,
                     source._several ? source._list.count : 1, source._symbol,
                     source._several && source._list.owned) {}

// A single point is stored in the object even when copy is 0. One point with a null pointer counts
// as a list and ends up empty.
QORViz3DMarker::QORViz3DMarker(const float* points, int count, QORSymbolType symbol, unsigned copy)
    : _several(count != 1 || !points), _symbol(symbol) {
  if (!_several) {
    std::copy_n(points, 3, _point);
    return;
  }
  // Null points or a negative count become an empty list; otherwise the cast to unsigned below
  // would turn -1 into a huge size.
  count = points ? std::max(count, 0) : 0;
  _list = {copy ? QORVizCopyFloats(points, size_t{3} * static_cast<unsigned>(count)) : points, count,
           copy != 0};
}

QORViz3DMarker::~QORViz3DMarker() {
  QORViz3DMarker::Empty();
}

// Pairs with VisSGFree below, as the memory is not from the global heap operators.
void* QORViz3DMarker::operator new(size_t size) noexcept {
  return VisSGAllocate<VizMarkerAdapter<QORViz3DMarker>>(size);
}
void QORViz3DMarker::operator delete(void* marker) {
  VisSGFree(marker);
}

const QORVizMetaClass& QORViz3DMarker::MetaClass() const {
  return QORVizMetaPoint;
}
const char* QORViz3DMarker::VizIsA() const {
  return "QORViz3DMarker";
}
QORVizPrimitive* QORViz3DMarker::Duplicate() {
  return new QORViz3DMarker(*this);
}
unsigned char QORViz3DMarker::GetStreamId() const {
  return StreamId;
}
IVisSGObject* QORViz3DMarker::GetInterface() const {
  return VisSGInterfaceOf(this);
}
IVisSG3DPoint* QORViz3DMarker::GetIVisSG3DPoint() const {
  return static_cast<IVisSG3DPoint*>(GetInterface());
}
HRESULT QORViz3DMarker::QueryInterface(const GUID& iid, void** out) {
  const bool known = iid == IID_IVisSG3DPoint || iid == IID_IVisSG3DPrimitive || iid == IID_IVisSGPrimitive;
  return known ? AnswerInterface(out) : QORVizPrimitive::QueryInterface(iid, out);
}

unsigned QORViz3DMarker::AddRef() {
  return Count(_refCount);
}
unsigned QORViz3DMarker::Release() {
  // Destroy may end the object, so the result is taken before it.
  const unsigned count = Uncount(_refCount);
  if (count == 0) Destroy();
  return count;
}
unsigned QORViz3DMarker::GetRefCount() {
  return GetCount(_refCount);
}

void QORViz3DMarker::Draw(QORRender& render) {
  render.DrawQORViz3DMarker(this);
}

int QORViz3DMarker::DetailCulling(QORRender* render) {
  const float* points;
  int count;
  QORSymbolType symbol;
  GetReadOnly(&points, &count, &symbol);
  return IsInReach(render, points, static_cast<unsigned>(std::max(count, 0)));
}

// One drawable point is enough. Other kinds of render get 1 without a look at the points, a null
// render gets 0, and so does an empty list with a QORRepRender.
int QORViz3DMarker::IsInReach(QORRender* render, const float* points, unsigned count) {
  // Only these look at single points.
  if (!render || !render->GetMetaObject()->IsAKindOf(QORRepRender::MetaObject())) return render != nullptr;
  for (const float* p = points; p < points + size_t{3} * count; p += 3) {
    if (static_cast<QORRepRender*>(render)->IsDrawable(p[0], p[1], p[2])) return 1;
  }
  return 0;
}

// Does nothing to a single point, which has no array and stays in place. A list becomes empty but
// remains a list.
void QORViz3DMarker::Empty() {
  if (!_several) return;
  if (_list.owned) std::free(const_cast<float*>(_list.points));
  _list = {nullptr, 0, 0};
}

void QORViz3DMarker::SetPoint(float x, float y, float z) {
  // Frees the list while _several is still true; after the next line Empty would skip it and the
  // array would leak.
  QORViz3DMarker::Empty();
  _several = false;
  _point[0] = x, _point[1] = y, _point[2] = z;
}

void QORViz3DMarker::GetReadOnly(const float** points, int* count, QORSymbolType* symbol) const {
  *points = _several ? _list.points : _point;
  *count = _several ? _list.count : 1;
  *symbol = _symbol;
}

void QORViz3DMarker::Stream(QORStreamer& streamer, int withId) {
  if (withId) streamer.WriteChar(StreamId);
  WriteMarker(streamer, *this);
}

// Writes no id, unlike the method above when withId is set.
void QORViz3DMarker::Stream(QORStreamer& streamer, QOR3DMarkerGP* gp) {
  WriteMarker(streamer, *gp);
}

void QORViz3DMarker::UnStream(QORStreamer& streamer) {
  // Has to look at the old form, so it comes before _several changes.
  Empty();
  int symbol, count;
  streamer.ReadInt(symbol);
  streamer.ReadInt(count);
  _symbol = static_cast<QORSymbolType>(symbol);
  _several = count != 1;
  // Gives the list a defined empty state before the return below. Otherwise a marker that held a
  // single point could later free a pointer that was never set.
  if (_several) _list = {nullptr, 0, 0};
  // Twelve bytes a point must be there before memory is taken for them. A count of 0 or less
  // leaves an empty list.
  if (count <= 0 || !streamer.CheckCount(count, 12)) return;
  float* points = _point;
  if (_several) {
    points = QORVizNewFloats(size_t{3} * static_cast<unsigned>(count));
    // The list owns the new array from here on, so Empty will free it.
    _list = {points, count, 1};
  }
  streamer.ReadFloat(points, 3 * count);
}
