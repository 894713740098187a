/*
 * Holds a spline curve and draws it as one polyline. ImmediateDraw first offers the curve itself
 * to the render, then checks the data with IsSound, leaves out curves beside the view, and has
 * Evaluate compute points span by span. The arrays may come from a caller or a stream, so their
 * sizes are checked at drawing time and not on arrival.
 */
#include "twod/QOR2DNurbsGP.h"

#include <algorithm>

#include "render/QORRender.h"
#include "stream/QORStreamer.h"
#include "twod/QOR2DGPTags.h"
#include "twod/QOR2DPixelSize.h"

QORImplementClass(QOR2DNurbsGP, QORDynamicGP);

namespace {

// Bounds the work of Evaluate, whose steps grow with the square of the degree.
constexpr int HighestDegree = 64;

}  // namespace

QOR2DNurbsGP::QOR2DNurbsGP(int degree, const float* knots, int knotCount, const float* points, int pointCount,
                           float start, float end, const float* weights, int copy)
    : _degree(degree),
      _knots(knots, knotCount, copy != 0),
      _points(points, pointCount, copy != 0),
      _start(start),
      _end(end),
      _weights(weights, pointCount, copy != 0) {}
QOR2DNurbsGP::~QOR2DNurbsGP() = default;

// The marks are streamed and handed out by GetBezierKnots; the polyline of ImmediateDraw does not
// depend on them.
void QOR2DNurbsGP::SetBezierKnots(const unsigned char* marks, int count) {
  _bezierKnots = QOR2DArray<unsigned char>(marks, count);
}

void QOR2DNurbsGP::Get(int* degree, const float** knots, int* knotCount, const float** points,
                       int* pointCount, float* start, float* end, const float** weights) const {
  *degree = _degree;
  *knots = _knots.Get();
  *knotCount = _knots.Size();
  *points = _points.GetFloats();
  *pointCount = _points.Size();
  *start = _start;
  *end = _end;
  *weights = _weights.Get();
}

// Evaluate relies on this for its indices, since it reads knots up to span + degree and one weight
// per control point. A cubic with 4 points needs at least 8 knots. Having no weights is fine,
// having too few is not. The degree is tested first, which keeps the subtraction after it within
// range.
bool QOR2DNurbsGP::IsSound() const {
  return _degree >= 1 && _degree <= HighestDegree && _points.Size() > _degree &&
         _knots.Size() - _degree - 1 >= _points.Size() &&
         (_weights.Size() == 0 || _weights.Size() >= _points.Size()) &&
         std::is_sorted(_knots.begin(), _knots.end());
}

// By repeated interpolation between the control points of the span.
QORMathPoint2Df QOR2DNurbsGP::Evaluate(double parameter, int span, std::vector<double>& scratch) const {
  constexpr int Components = 3;  // x and y times the weight, and the weight
  scratch.resize(static_cast<size_t>(Components * (_degree + 1)));
  double* const d = scratch.data();
  const float* const knots = _knots.Get();
  for (int i = 0; i <= _degree; ++i) {
    const int index = span - _degree + i;
    const double weight = _weights.Size() != 0 ? _weights.Get()[index] : 1;
    const QORMathPoint2Df& point = _points.Get()[index];
    d[Components * i] = point.x * weight;
    d[Components * i + 1] = point.y * weight;
    d[Components * i + 2] = weight;
  }
  for (int level = 1; level <= _degree; ++level) {
    // Runs downwards, so that entry i - 1 still holds its value from the level before when it is
    // blended into entry i.
    for (int i = _degree; i >= level; --i) {
      const double low = knots[span - _degree + i], high = knots[span + 1 + i - level];
      // Knots that coincide leave no interval to divide by; a share of 0 then takes entry i - 1
      // whole.
      const double share = high > low ? (parameter - low) / (high - low) : 0;
      for (int k = 0; k < Components; ++k)
        d[Components * i + k] = (1 - share) * d[Components * (i - 1) + k] + share * d[Components * i + k];
    }
  }
  const double* const result = d + Components * _degree;
  // Weights of mixed sign can add up to 0; dividing by 1 instead avoids a division by zero.
  const double weight = result[2] != 0 ? result[2] : 1;
  return QORMathPoint2Df(static_cast<float>(result[0] / weight), static_cast<float>(result[1] / weight));
}

void QOR2DNurbsGP::ImmediateDraw(QORRender& render, const QORViewpoint*, const QORViewport* viewport) {
  render.ImmediateDraw2DNurbsOrPolyBezier(*this);
  if (!IsSound()) return;
  const std::span points(_points.Get(), static_cast<size_t>(_points.Size()));
  // Positive weights keep the curve within the hull of its control points, which the view test
  // needs. Without weights this is true as well.
  const bool isWithinPoints = std::all_of(_weights.begin(), _weights.end(), [](float w) { return w > 0; });
  if (viewport && isWithinPoints && QORLiesBesideView(points, render, *viewport)) return;
  const float pixelSize = QORGet2DPixelSize(render, points[0]);
  const float* const knots = _knots.Get();
  std::vector<QORMathPoint2Df> line;
  std::vector<double> scratch;
  for (int span = _degree; span < _points.Size(); ++span) {
    const double from = std::max(knots[span], _start), to = std::min(knots[span + 1], _end);
    // Skips spans between repeated knots and those outside start and end.
    if (!(from < to)) continue;
    const auto degree = static_cast<size_t>(_degree), first = static_cast<size_t>(span) - degree;
    const int count = QORCountLinesOfArc(points.subspan(first, degree + 1), pixelSize);
    // Later spans leave out their first point, because the span before ended there: two spans of 2
    // lines give 3 + 2 = 5 points.
    for (int i = line.empty() ? 0 : 1; i <= count; ++i)
      line.push_back(Evaluate(from + (to - from) * i / count, span, scratch));
  }
  if (!line.empty()) render.ImmediateDraw2DPolyline(&line[0].x, static_cast<int>(line.size()), TessDone);
}

void QOR2DNurbsGP::Stream(QORStreamer& streamer, int writeTag) {
  if (writeTag) streamer.WriteUChar(QOR2DNurbsTag);
  QORDynamicGP::Stream(streamer, 0);
  streamer.WriteInt(_degree);
  _knots.Stream(streamer);
  _points.Stream(streamer);
  streamer.WriteFloat(_start);
  streamer.WriteFloat(_end);
  _weights.Stream(streamer);
  _bezierKnots.Stream(streamer);
}

void QOR2DNurbsGP::UnStream(QORStreamer& streamer) {
  QORDynamicGP::UnStream(streamer);
  streamer.ReadInt(_degree);
  _knots.UnStream(streamer);
  _points.UnStream(streamer);
  streamer.ReadFloat(_start);
  streamer.ReadFloat(_end);
  _weights.UnStream(streamer);
  _bezierKnots.UnStream(streamer);
}
