/*
 * Draws a small outline around a point and scales it anew at each draw, so that it keeps its size
 * on the screen. ImmediateDraw turns the length in millimetres into model units at the origin,
 * GetOutline makes the points from the scaled directions, and the render draws them as a polyline.
 * Stream and UnStream carry the same ten floats and one mode byte and must agree on their order.
 */
#include "mesh/QORViz3DFixedPlan.h"

#include "adapters/VisSGAdapter.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"

namespace {

constexpr char StreamId = 6;

}  // namespace

// Only the lowest bit of the mode counts, so 2 gives a diamond and 3 an arrowhead.
QORViz3DFixedPlan::QORViz3DFixedPlan(const QORMathPointf& origin, const QORMathDirectionf& first,
                                     const QORMathDirectionf& second, float lengthInMM, int visuMode)
    : _visuMode(visuMode & 1), _origin(origin), _first(first), _second(second), _length(lengthInMM) {}
// Goes through the constructor above, so the copy starts with a reference count of 1 instead of
// the source's count.
QORViz3DFixedPlan::QORViz3DFixedPlan(const QORViz3DFixedPlan& source)
    : QORViz3DFixedPlan(source._origin, source._first, source._second, source._length, source._visuMode) {}
QORViz3DFixedPlan::~QORViz3DFixedPlan() = default;

// Memory comes from VisSGAllocate, with the adapter type as its argument, and must go back through
// VisSGFree. As this is noexcept, a null result makes the new expression null instead of running
// the constructor.
void* QORViz3DFixedPlan::operator new(size_t size) noexcept {
  return VisSGAllocate<VisSGPrimitiveAdapter<IVisSG3DPrimitive, QORVizPrimitive>>(size);
}
void QORViz3DFixedPlan::operator delete(void* plan) {
  VisSGFree(plan);
}
QORVizPrimitive* QORViz3DFixedPlan::Duplicate() {
  return new QORViz3DFixedPlan(*this);
}
unsigned char QORViz3DFixedPlan::GetStreamId() const {
  return StreamId;
}
HRESULT QORViz3DFixedPlan::QueryInterface(const GUID& iid, void** out) {
  return iid == IID_IVisSG3DPrimitive ? AnswerInterface(out)
                                      : QORVizDynamicPrimitive::QueryInterface(iid, out);
}
IVisSG3DPrimitive* QORViz3DFixedPlan::GetIVisSG3DPrimitive() const {
  return static_cast<IVisSG3DPrimitive*>(GetInterface());
}

unsigned QORViz3DFixedPlan::AddRef() {
  return Count(_refCount);
}
unsigned QORViz3DFixedPlan::Release() {
  // The count is kept in a local, because the object may be gone after Destroy.
  const unsigned count = Uncount(_refCount);
  if (count == 0) Destroy();
  return count;
}
unsigned QORViz3DFixedPlan::GetRefCount() {
  return GetCount(_refCount);
}

void QORViz3DFixedPlan::Get(QORMathPointf& origin, QORMathDirectionf& first, QORMathDirectionf& second,
                            int& visuMode, float& lengthInMM) const {
  origin = _origin;
  first = _first;
  second = _second;
  visuMode = _visuMode;
  lengthInMM = _length;
}

// Takes half diagonals. With origin (0,0), first (2,0) and second (0,1), the diamond runs (2,0),
// (0,1), (-2,0), (0,-1) and back to (2,0), five points to close it. The corner is open: (3,0.5),
// (2,0), (3,-0.5), and the last two entries of the array stay untouched.
int QORViz3DFixedPlan::GetOutline(const QORMathPointf& origin, const QORMathVectorf& first,
                                  const QORMathVectorf& second, bool isCorner, QORMathPointf points[5]) {
  const QORMathPointf tip = origin + first;
  if (isCorner) {
    points[0] = tip + 0.5f * (first + second);
    points[1] = tip;
    points[2] = tip + 0.5f * (first - second);
    return 3;
  }
  points[0] = points[4] = tip;
  points[1] = origin + second;
  points[2] = origin - first;
  points[3] = origin - second;
  return 5;
}

void QORViz3DFixedPlan::ImmediateDraw(QORRender& render, const QORViewpoint*, const QORViewport*) {
  // Half the length, since GetOutline measures from the centre. A ratio of 0.2 and a length of 10
  // give 1.
  const float half = render.GetMMFromModelRatio(_origin) * _length * 0.5f;
  QORMathPointf points[5];
  const int count = GetOutline(_origin, half * _first, half * _second, _visuMode, points);
  // Passes the points as a plain float array, so QORMathPointf must hold nothing but its three
  // coordinates.
  render.ImmediateDraw3DPolyline(&points[0].x, count, TessNone);
}

void QORViz3DFixedPlan::Stream(QORStreamer& streamer, int withId) {
  // UnStream does not read this byte; its caller must have consumed it.
  if (withId) streamer.WriteChar(StreamId);
  const float values[] = {_origin.x, _origin.y, _origin.z, _first.x,  _first.y,
                          _first.z,  _second.x, _second.y, _second.z, _length};
  streamer.WriteFloat(values, 10);
  streamer.WriteUChar(_visuMode);
}

void QORViz3DFixedPlan::UnStream(QORStreamer& streamer) {
  float values[10];
  unsigned char visuMode;
  streamer.ReadFloat(values, 10);
  streamer.ReadUChar(visuMode);
  _origin = QORMathPointf(values[0], values[1], values[2]);
  _first = QORMathDirectionf(values + 3);
  _second = QORMathDirectionf(values + 6);
  _length = values[9];
  // Masked as in the constructor, whatever the stream holds.
  _visuMode = visuMode & 1;
}
