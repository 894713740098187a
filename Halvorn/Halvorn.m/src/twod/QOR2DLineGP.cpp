/*
 * Holds a 2D polyline with its line type and a status that tells whether it counts as infinite,
 * and passes it to the render, a visitor or a stream. LineAdapter shows the same points through
 * IVisSG2DPolyline and asks the primitive for them at each call. The status is set from the points
 * at construction and can be judged anew for another scale. The subclass adds two tangents,
 * streamed after its parent's data.
 */
#include "twod/QOR2DLineGP.h"

#include "adapters/VisSGAdapter.h"
#include "base/QORVizMetaClass.h"
#include "primitives/QORIGPVisitor.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"
#include "twod/QOR2DGPTags.h"

QORImplementClass(QOR2DLineGP, QORGraphicPrimitive);
QORImplementClass(QOR2DLineGeometryGP, QOR2DLineGP);

namespace {

constexpr float FarSquared = 1e12f;

class LineAdapter : public VisSGPrimitiveAdapter<IVisSG2DPolyline, QOR2DLineGP> {
 public:
  // For an empty line count is set to 0, and the answer is still E_FAIL.
  HRESULT GetNumberOfPoints(unsigned& count) override {
    count = static_cast<unsigned>(GetPoints().count);
    return count != 0 ? S_OK : E_FAIL;
  }
  HRESULT GetPoint(unsigned index, float* xy) override {
    const Points points = GetPoints();
    if (!xy || index >= static_cast<unsigned>(points.count)) return E_FAIL;
    // Index 2 reads floats 4 and 5. The doubling is done in size_t, so that it doesn't wrap at 32
    // bits where size_t is wider.
    xy[0] = points.points[2 * size_t{index}];
    xy[1] = points.points[2 * size_t{index} + 1];
    return S_OK;
  }

 private:
  struct Points {
    const float* points;
    int count, lineType;
  };
  Points GetPoints() {
    Points points;
    Adapted()->Get(&points.points, &points.count, &points.lineType);
    return points;
  }
};

// Only a line of exactly two points can be far. Squares are compared, which saves the root: the
// limit is a length of 1e6 at scale 1 and of 2e6 at scale 2.
bool IsFar(const QOR2DPoints& points, float scale) {
  if (points.Size() != 2) return false;
  const QORMathVector2Df length = points.Get()[1] - points.Get()[0];
  return length * length >= FarSquared * scale * scale;
}

}  // namespace

// _points must be declared before _tessStatus: members are initialised in the order of
// declaration, and IsFar reads the points.
QOR2DLineGP::QOR2DLineGP(const float* points, int count, int copy, int lineType)
    : _points(points, count, copy != 0),
      _lineType(lineType),
      _tessStatus(IsFar(_points, 1) ? TessInfinite : TessNone) {}

QOR2DLineGP::~QOR2DLineGP() = default;

void* QOR2DLineGP::operator new(size_t size) noexcept {
  return VisSGAllocate<LineAdapter>(size);
}
void QOR2DLineGP::operator delete(void* gp) {
  VisSGFree(gp);
}

HRESULT QOR2DLineGP::QueryInterface(const IID& iid, void** out) {
  return iid == IID_IVisSG2DPolyline ? AnswerInterface(out) : QORGraphicPrimitive::QueryInterface(iid, out);
}
IVisSG2DPolyline* QOR2DLineGP::GetIVisSG2DPolyline() const {
  return static_cast<IVisSG2DPolyline*>(GetInterface());
}
const QORVizMetaClass& QOR2DLineGP::MetaClass() const {
  return QORVizMeta2DCurve;
}

void QOR2DLineGP::Get(const float** points, int* count, int* lineType) const {
  *points = _points.GetFloats();
  *count = _points.Size();
  *lineType = _lineType;
}

TessFlag QOR2DLineGP::GetTessStatus(float scale) const {
  // The stored status is the answer for scale 1, and at every scale if its lowest bit is set or
  // the line hasn't exactly two points.
  if (scale == 1 || (_tessStatus & 1) || _points.Size() != 2) return _tessStatus;
  return IsFar(_points, scale) ? TessInfinite : TessNone;
}

void QOR2DLineGP::Draw(QORRender& render) {
  if (_points.Size() != 0) render.Draw2DLine(*this);
}

void QOR2DLineGP::Visit(QORIGPVisitor& visitor) const {
  visitor.Visit2DLineGP(*this);
}

void QOR2DLineGP::Stream(QORStreamer& streamer, int writeTag) {
  if (writeTag) streamer.WriteUChar(QOR2DLineTag);
  QORGraphicPrimitive::Stream(streamer, 0);
  _points.Stream(streamer);
  streamer.WriteInt(_lineType);
  streamer.WriteInt(_tessStatus);
}

void QOR2DLineGP::UnStream(QORStreamer& streamer) {
  QORGraphicPrimitive::UnStream(streamer);
  _points.UnStream(streamer);
  int status;
  streamer.ReadInt(_lineType);
  streamer.ReadInt(status);
  // Only the bits in TessKept are taken over from the stream; the status is not computed from the
  // points again.
  _tessStatus = static_cast<TessFlag>(status & TessKept);
}

// tangents holds x and y for the start, then x and y for the end. All four are read, so it must
// not be null.
QOR2DLineGeometryGP::QOR2DLineGeometryGP(const float* points, int count, const float tangents[4], int copy,
                                         int lineType)
    : QOR2DLineGP(points, count, copy, lineType),
      _start(tangents[0], tangents[1]),
      _end(tangents[2], tangents[3]) {}
QOR2DLineGeometryGP::~QOR2DLineGeometryGP() = default;

void QOR2DLineGeometryGP::Stream(QORStreamer& streamer, int writeTag) {
  if (writeTag) streamer.WriteUChar(QOR2DLineGeometryTag);
  // The 0 keeps the parent from writing its own tag after this one.
  QOR2DLineGP::Stream(streamer, 0);
  for (const float value : {_start.x, _start.y, _end.x, _end.y}) streamer.WriteFloat(value);
}

void QOR2DLineGeometryGP::UnStream(QORStreamer& streamer) {
  QOR2DLineGP::UnStream(streamer);
  for (float* const value : {&_start.x, &_start.y, &_end.x, &_end.y}) streamer.ReadFloat(*value);
}
