/*
 * Keeps a polyline as one float array with x, y and z for each point, and draws, culls, measures
 * and streams it. The array changes only in SetPoints, which copies or borrows the points, frees
 * an owned old array, lets a subclass drop its values for each point and checks for a very long
 * segment. UnStream and the edit helper, which hand over an array, set the owned flag after that
 * call. The subclasses add a stream tag, parameters and tangents, or a condition for drawing, and
 * leave the rest to the line.
 */
#include "primitives/QOR3DLineGP.h"

#include <cstdlib>
#include <utility>

#include "Math/QORMathPolyBuffers.h"
#include "adapters/VisSGAdapter.h"
#include "base/QORSizeInBytes.h"
#include "base/QORVizMetaClass.h"
#include "mesh/QORViz3DLine.h"
#include "mesh/QORVizArrays.h"
#include "primitives/QORGPCellAdapter.h"
#include "primitives/QORIGPVisitor.h"
#include "render/QORRepRender.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR3DLineGP, QORGraphicPrimitive);
QORImplementClass(QOR3DPolylineGP, QOR3DLineGP);
QORImplementClass(QOR3DLineGPWithCrvParams, QOR3DLineGP);
QORImplementClass(QOR3DInternalSmoothEdgeGP, QOR3DLineGP);

namespace {

// The largest number that the 26 bits of _count hold, 67108863.
constexpr uint32_t MaxCount = (1u << 26) - 1;
// A length of 1000000 squares to 999999995904 in floats, which is less than 1e12 as a double, so
// only the float constant lets that length count as far.
constexpr double FarSquared = 1e12f;  // lengths are measured in floats

constexpr unsigned char LineTag = 82;
constexpr unsigned char PolylineTag = 83;
constexpr unsigned char SmoothEdgeTag = 134;
constexpr int PolylineTagVersion = 210042430;
// From here on the geometry is written only in streams with light data.
constexpr int LightDataVersion = 1101410;
constexpr int MarkVersion = 210042540;

double SquaredLength(const float* segment) {
  const float x = segment[3] - segment[0], y = segment[4] - segment[1], z = segment[5] - segment[2];
  return x * x + y * y + z * z;
}

}  // namespace

QOR3DLineGP::QOR3DLineGP(const QOR3DLineGP& source)
    : QORGraphicPrimitive(source),
      _marked(source._marked),
      _kind(source._kind),
      _tessStatus(source._tessStatus) {
  SetPoints(source._points, source._count, true);
}

// The kind is split by its bits: 5 gives a mark of 1 and a kind of 1. Only the lowest bit of the
// mode asks for a copy; a borrowed array must stay valid while the line points at it.
QOR3DLineGP::QOR3DLineGP(const float* points, int count, int allocMode, int kind)
    : _marked(kind >> 2), _kind(kind) {
  SetPoints(points, count > 0 ? count : 0, allocMode & 1);
}

// Fewer than two points leave the line empty. The points are copied, so the buffers may go
// afterwards.
QOR3DLineGP::QOR3DLineGP(const QORMathPolyBuffers* buffers, int kind) : _marked(kind >> 2), _kind(kind) {
  if (buffers && buffers->pointCount >= 2) SetPoints(buffers->points, buffers->pointCount, true);
}

QOR3DLineGP::~QOR3DLineGP() {
  if (_owned) std::free(const_cast<float*>(_points));
}

// As this is noexcept, a new expression gives null, without running a constructor, when no memory
// is returned.
void* QOR3DLineGP::operator new(size_t size) noexcept {
  return VisSGAllocate<VisSGPrimitiveAdapter<IVisSG3DPolyline, QORGraphicPrimitive>>(size);
}
void QOR3DLineGP::operator delete(void* gp) {
  VisSGFree(gp);
}

HRESULT QOR3DLineGP::QueryInterface(const IID& iid, void** out) {
  if (iid == IID_IVisSGCell) return QORGPCellAdapter::Create(*this, QORGPCellAdapter::Line, out);
  return iid == IID_IVisSG3DPolyline || iid == IID_IVisSG3DCurve
             ? AnswerInterface(out)
             : QORGraphicPrimitive::QueryInterface(iid, out);
}

const QORVizMetaClass& QOR3DLineGP::MetaClass() const {
  return QORVizMetaCurve;
}
const char* QOR3DLineGP::VizIsA() const {
  return "QOR3DLineGP";
}
IVisSG3DPolyline* QOR3DLineGP::GetIVisSG3DPolyline() const {
  return static_cast<IVisSG3DPolyline*>(GetInterface());
}

void QOR3DLineGP::SetPoints(const float* points, uint32_t count, bool copy) {
  if (!points || count > MaxCount) count = 0;
  // The copy is made before the old array is freed, so the points passed in may lie in that array.
  const float* const taken = copy ? QORVizCopyFloats(points, 3 * size_t{count}) : points;
  if (!taken) count = 0;
  if (_owned) std::free(const_cast<float*>(_points));
  // During construction this reaches the line's own empty version, since the subclass part does
  // not exist yet.
  if (count != _count) DropValuesOfPoints();
  _points = taken;
  _count = count;
  // The flag tells the destructor and the next call whether to free the array, so a borrowed one
  // is left alone.
  _owned = copy && taken;
  CheckLongSegment();
}

void QOR3DLineGP::CheckLongSegment() {
  if (_count == 2 && SquaredLength(_points) >= FarSquared) _tessStatus = TessInfinite;
}

// A scale of 2 makes a segment far from a length of 2000000 on, as the squared limit grows
// fourfold. The stored status is returned unscaled for a scale of 1, for other than two points, or
// when its low bit is set.
TessFlag QOR3DLineGP::GetTessStatus(float scale) const {
  if (scale == 1 || (_tessStatus & 1) || _count != 2) return GetTessStatus();
  return SquaredLength(_points) >= FarSquared * scale * scale ? TessInfinite : TessNone;
}

void QOR3DLineGP::GetReadOnly(const float** points, int* count, int* kind) const {
  *points = _points;
  *count = static_cast<int>(_count);
  *kind = static_cast<int>(_kind);
}

void QOR3DLineGP::Draw(QORRender& render) {
  if (_marked) {
    const QORGraphicAttributeSet& current = render.GetCurrentAttribute();
    // The render hands out its attributes as const, so a changed copy is set in their place.
    QORGraphicAttributeSet attributes = current;
    attributes.SetLineType(3);
    attributes.SetHighlightMode(1);
    render.SetCurrentAttribute(attributes);
  }
  if (_count != 0) render.Draw3DLine(*this);
}

int QOR3DLineGP::DetailCulling(QORRender* render) {
  return QORViz3DLine::IsInReach(render, _points, _count, _kind);
}

void QOR3DLineGP::Visit(QORIGPVisitor& visitor) const {
  visitor.Visit3DLineGP(*this);
}

unsigned QOR3DLineGP::GetSizeInBytes(int mode) const {
  return QORSizeInBytes(mode, sizeof(QOR3DLineGP), 3 * sizeof(float) * size_t{_count}, 0,
                        [this](int m) { return QORGraphicPrimitive::GetSizeInBytes(m); });
}

QORVizPrimitive* QOR3DLineGP::GetVizPrimitive(int& owned) const {
  owned = 1;
  return new QORViz3DLine(_points, _count, _kind, 1, 0);
}

// The points are copied before the release, because they belong to the primitive. The mark of the
// line stays as it was.
void QOR3DLineGP::SetVizPrimitive(QORVizPrimitive* primitive, int keep) {
  if (!primitive) return;
  const float* points;
  unsigned count, kind;
  static_cast<QORViz3DLine*>(primitive)->GetReadOnly(&points, &count, &kind);
  SetPoints(points, count, true);
  _kind = kind;
  if (!keep) primitive->Release();
}

// A subclass that has written its own tag passes 0, so that a second one does not follow. The
// order is the base data, the count, the kind and the floats, and UnStream and Skip depend on it.
void QOR3DLineGP::Stream(QORStreamer& streamer, int writeTag) {
  if (writeTag) streamer.WriteUChar(LineTag);
  QORGraphicPrimitive::Stream(streamer, 0);
  if (streamer.GetCurrentVersion() >= LightDataVersion && !streamer.LightDataStreaming()) return;
  const bool keepsMark = streamer.GetCurrentVersion() >= MarkVersion;
  if (_marked && !keepsMark) streamer.ReportLoss("Only files of newer versions hold the marks of lines");
  streamer.WriteInt(static_cast<int>(_count));
  // The mark goes into the third bit: a marked line of kind 1 is written as 5, or as 1 in a
  // version that has no marks.
  streamer.WriteInt(static_cast<int>(_kind | (keepsMark ? _marked << 2 : 0)));
  streamer.WriteFloat(_points, 3 * static_cast<int>(_count));
}

void QOR3DLineGP::UnStream(QORStreamer& streamer) {
  QORGraphicPrimitive::UnStream(streamer);
  if (!streamer.LightDataStreaming()) return;
  int count, kind;
  streamer.ReadInt(count);
  streamer.ReadInt(kind);
  _kind = kind;
  _marked = streamer.GetCurrentVersion() >= MarkVersion ? kind >> 2 : 0;
  // The count is checked against the stream before it sizes an allocation; a count that fails, or
  // is not positive, leaves the line empty.
  if (count <= 0 || !streamer.CheckCount(count, 3 * sizeof(float))) return SetPoints(nullptr, 0, false);
  // This must come before SetPoints, which would take a larger count for 0. It also keeps 3 *
  // count within an int, at most 201326589.
  if (static_cast<uint32_t>(count) > MaxCount) return streamer.SetCorrupted();
  float* const points = static_cast<float*>(std::malloc(3 * sizeof(float) * size_t(count)));
  if (!points) return streamer.SetCorrupted();
  streamer.ReadFloat(points, 3 * count);
  // SetPoints takes the array as borrowed, so the flag is set afterwards. The array comes from
  // malloc because it is later freed with free.
  SetPoints(points, count, false);
  _owned = 1;
}

// Passes over a line without building one, at 12 bytes for each point: 5 points advance the stream
// by 60. The product is taken in 64 bits since a large count would overflow an int.
void QOR3DLineGP::Skip(QORStreamer& streamer) {
  QORGraphicPrimitive::Skip(streamer);
  int count, kind;
  streamer.ReadInt(count);
  streamer.ReadInt(kind);
  streamer.Advance(int64_t{count} * int64_t{3 * sizeof(float)});
}

QOR3DPolylineGP::QOR3DPolylineGP(const float* points, int count, int allocMode)
    : QOR3DLineGP(points, count, allocMode, 1) {}
QOR3DPolylineGP::~QOR3DPolylineGP() = default;

// One tag is written at most: 83 from PolylineTagVersion on, and before that the 82 of a plain
// line, which the base class writes.
void QOR3DPolylineGP::Stream(QORStreamer& streamer, int writeTag) {
  const bool ownTag = writeTag && streamer.GetCurrentVersion() >= PolylineTagVersion;
  if (ownTag) streamer.WriteUChar(PolylineTag);
  QOR3DLineGP::Stream(streamer, writeTag && !ownTag);
}

QOR3DLineGPWithCrvParams::QOR3DLineGPWithCrvParams(const QOR3DLineGPWithCrvParams& source)
    : QOR3DLineGP(source) {
  const float* points;
  int count, kind;
  // The count is read from this copy, not from the source, so the arrays match the points even if
  // copying those found no memory.
  GetReadOnly(&points, &count, &kind);
  _parameters = QORVizCopyFloats(source._parameters, count);
  _tangents = QORVizCopyFloats(source._tangents, 3 * size_t(count));
}

// The parameters are copied whatever the mode says, because the mode applies to the points alone.
QOR3DLineGPWithCrvParams::QOR3DLineGPWithCrvParams(const float* points, int count, int allocMode, int kind,
                                                   const float* parameters)
    : QOR3DLineGP(points, count, allocMode, kind),
      _parameters(QORVizCopyFloats(parameters, count > 0 ? count : 0)) {}

QOR3DLineGPWithCrvParams::~QOR3DLineGPWithCrvParams() {
  std::free(_parameters);
  std::free(_tangents);
}

// SetPoints calls this when the count changes. The pointers become null, so the destructor does
// not free the arrays again.
void QOR3DLineGPWithCrvParams::DropValuesOfPoints() {
  std::free(std::exchange(_parameters, nullptr));
  std::free(std::exchange(_tangents, nullptr));
}

const char* QOR3DLineGPWithCrvParams::VizIsA() const {
  return "QOR3DLineGPWithCrvParams";
}

void QOR3DLineGPWithCrvParams::GetReadOnly(const float** points, int* count, int* kind,
                                           const float** parameters) const {
  QOR3DLineGP::GetReadOnly(points, count, kind);
  *parameters = _parameters;
}
// S_OK comes back even when there are no parameters, so callers must test the pointer. The same
// holds for the tangents.
HRESULT QOR3DLineGPWithCrvParams::GetCrvParamsReadOnly(const float** parameters) const {
  *parameters = _parameters;
  return S_OK;
}
HRESULT QOR3DLineGPWithCrvParams::GetTangentsReadOnly(const float** tangents) const {
  *tangents = _tangents;
  return S_OK;
}

HRESULT QOR3DLineGPWithCrvParams::SetTangents(float* tangents, int copy) {
  const float* points;
  int count, kind;
  QOR3DLineGP::GetReadOnly(&points, &count, &kind);
  float* const taken = copy ? QORVizCopyFloats(tangents, 3 * size_t(count)) : tangents;
  // Setting the array that is already held must not free it. Null drops the tangents.
  if (taken != _tangents) std::free(std::exchange(_tangents, taken));
  return S_OK;
}

QOR3DInternalSmoothEdgeGP::QOR3DInternalSmoothEdgeGP(const float* points, int count, int allocMode, int kind)
    : QOR3DLineGP(points, count, allocMode, kind) {}
QOR3DInternalSmoothEdgeGP::~QOR3DInternalSmoothEdgeGP() = default;

bool QOR3DInternalSmoothEdgeGP::InternalIsDrawable(const QORRender& render) {
  return render.HighlightInheritance() || render.GetFurtive() || render.IsAKindOf("QORHardHLRCullingRender");
}

// When the edge is not drawable, the attributes for a mark are not touched either.
void QOR3DInternalSmoothEdgeGP::Draw(QORRender& render) {
  if (InternalIsDrawable(render)) QOR3DLineGP::Draw(render);
}

// Unlike the polyline, the edge writes its own tag in every version.
void QOR3DInternalSmoothEdgeGP::Stream(QORStreamer& streamer, int writeTag) {
  if (writeTag) streamer.WriteUChar(SmoothEdgeTag);
  QOR3DLineGP::Stream(streamer, 0);
}
