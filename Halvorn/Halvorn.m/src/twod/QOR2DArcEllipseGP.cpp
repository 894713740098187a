/*
 * Turns an arc of an ellipse into points and draws them as a line or a filled polygon. The public
 * Tessellate takes its accuracy from the settings, ImmediateDraw from the size of a pixel; both
 * then use the private Tessellate, which steps along a unit circle, stretches it to the semi-axes,
 * turns it and moves it to the center. A circle is an ellipse with equal semi-axes and no
 * rotation, and differs only in how it is drawn, visited and tagged.
 */
#include "twod/QOR2DArcEllipseGP.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "geometry/QORAngles.h"
#include "primitives/QORIGPVisitor.h"
#include "settings/QORGeomVisuTessParamHelper.h"
#include "stream/QORStreamer.h"
#include "twod/QOR2DGPTags.h"
#include "twod/QOR2DPixelSize.h"

QORImplementClass(QOR2DArcEllipseGP, QORDynamicGP);
QORImplementClass(QOR2DArcCircleGP, QOR2DArcEllipseGP);

QOR2DArcEllipseGP::QOR2DArcEllipseGP(double centerX, double centerY, double a, double b, double startAngle,
                                     double endAngle, double rotation, int fill)
    : _centerX(centerX),
      _centerY(centerY),
      _a(a),
      _b(b),
      _startAngle(startAngle),
      _endAngle(endAngle),
      _rotation(rotation),
      _fill(fill) {}
QOR2DArcEllipseGP::~QOR2DArcEllipseGP() = default;

void QOR2DArcEllipseGP::Get(double* centerX, double* centerY, double* a, double* b, double* startAngle,
                            double* endAngle, double* rotation, int* fill) const {
  *centerX = _centerX;
  *centerY = _centerY;
  *a = _a;
  *b = _b;
  *startAngle = _startAngle;
  *endAngle = _endAngle;
  *rotation = _rotation;
  *fill = _fill;
}

HRESULT QOR2DArcEllipseGP::Tessellate(double toleranceScale, std::vector<QORMathPoint2Df>& points,
                                      QORMathVector2Df tangents[2]) const {
  constexpr double Smallest = 0.001;
  const double accuracy =
      QORGeomVisuTessParamHelper::GetComputed2DGeomAccuracy(std::max(_a, _b), toleranceScale);
  // The smallest semi-axis accepted grows with the scale: with a scale of 10 it is 0.01. On
  // failure the tangents stay untouched.
  const HRESULT result = Tessellate(accuracy, Smallest * toleranceScale, points);
  if (FAILED(result)) return result;
  for (const double end : {_startAngle, _endAngle})
    *tangents++ = QORMathVector2Df(static_cast<float>(-std::sin(end + _rotation)),
                                   static_cast<float>(std::cos(end + _rotation)));
  return S_OK;
}

HRESULT QOR2DArcEllipseGP::Tessellate(double accuracy, double smallest,
                                      std::vector<QORMathPoint2Df>& points) const {
  constexpr double turn = 2 * std::numbers::pi;
  const double radius = std::max(std::abs(_a), std::abs(_b));
  // The comparisons are negated so that NaN fails as well. An accuracy coarser than the whole
  // circumference leaves nothing to show.
  if (!(std::abs(_a) >= smallest) || !(std::abs(_b) >= smallest) || !(accuracy <= turn * radius))
    return E_FAIL;

  // As many chords as keep to the accuracy on a circle around the ellipse.
  constexpr int MostChords = 400, MostPoints = 1 << 20;
  const double angle = QORGetChordAngle(std::min(accuracy, radius), radius) / 2;
  // Half the chord angle goes into half a turn as often as the whole one into a full turn: for a
  // chord angle of 0.1 that is 62.8, rounded to 63. The fixed number avoids dividing by an angle
  // close to 0.
  const double chords = angle < smallest ? MostChords : std::floor(std::numbers::pi / angle + 0.5);
  // Further turns show nothing new, and filling their overlaps could take hours.
  double sweep = std::min(_endAngle - _startAngle, turn);
  // fmod keeps the sign, so the result lies above 0 and at most at one turn. From 3 to 1 the sweep
  // is -2, which becomes about 4.28.
  if (sweep < 0) sweep = turn + std::fmod(sweep, turn);  // on through angle 0
  // The arc gets its share of the chords, rounded, plus two points. A quarter turn of 63 chords
  // gives 15.75 + 2.5, so 18 points. Even a sweep of 0 gives two, which keeps the division for the
  // step valid.
  const double count = chords * sweep / turn + 2.5;
  // The difference itself is tested because an infinite one has already been cut to a full turn
  // above. The limit also keeps the conversion to an integer in range.
  if (!std::isfinite(_endAngle - _startAngle) || !(count < MostPoints)) return E_FAIL;

  points.resize(static_cast<size_t>(count));
  const double step = sweep / static_cast<double>(points.size() - 1);
  // Sine and cosine are computed once; each further point comes from turning the last one by the
  // same step.
  const double cosine = std::cos(step), sine = std::sin(step);
  const double across = std::cos(_rotation), up = std::sin(_rotation);
  double unitX = std::cos(_startAngle), unitY = std::sin(_startAngle);  // on a circle
  for (QORMathPoint2Df& point : points) {
    // Stretch first, then turn: with a = 2 and a rotation of a quarter turn, angle 0 lands 2 above
    // the center.
    const double x = _a * unitX, y = _b * unitY;
    point.x = static_cast<float>(_centerX + x * across - y * up);
    point.y = static_cast<float>(_centerY + x * up + y * across);
    // unitY still needs the old unitX, hence the extra variable.
    const double nextX = unitX * cosine - unitY * sine;
    unitY = unitX * sine + unitY * cosine;
    unitX = nextX;
  }
  return S_OK;
}

void QOR2DArcEllipseGP::Draw(QORRender& render) {
  render.Draw2DArcEllipse(*this);
}

// Here the view tells how fine the arc must be: it is round at every zoom, and small ones cost little.
void QOR2DArcEllipseGP::ImmediateDraw(QORRender& render, const QORViewpoint* viewpoint,
                                      const QORViewport* viewport) {
  constexpr double Sag = 0.25;  // pixels
  const QORMathPoint2Df center(static_cast<float>(_centerX), static_cast<float>(_centerY));
  const float pixelSize = QORGet2DPixelSize(render, center);
  const auto radius = static_cast<float>(std::max(std::abs(_a), std::abs(_b)));
  // The larger semi-axis on all sides encloses the arc at any rotation, so the box needs no
  // angles. It may be too big, but never hides a visible arc.
  const QOR2DBoundingBox extent(center.x - radius, center.x + radius, center.y - radius, center.y + radius);
  if (viewpoint && viewport && QORLiesBesideView(extent, render, *viewport, pixelSize)) return;
  // Floats can't hold anything finer.
  const double finest = double{radius} * std::numeric_limits<float>::epsilon();
  const double accuracy = std::max(Sag * pixelSize, finest);
  std::vector<QORMathPoint2Df> points;
  // With 0 as the smallest, a flat ellipse is still drawn. Success means at least two points, so
  // points[0] below exists.
  if (FAILED(Tessellate(accuracy, 0, points))) return;
  const int count = static_cast<int>(points.size());
  if (_fill)
    render.ImmediateDraw2DPolygon(&points[0].x, count, 1, 0, nullptr, nullptr, nullptr, TessDone);
  else
    render.ImmediateDraw2DPolyline(&points[0].x, count, TessDone);
}

void QOR2DArcEllipseGP::Stream(QORStreamer& streamer, int writeTag) {
  if (writeTag) streamer.WriteUChar(QOR2DArcEllipseTag);
  QORDynamicGP::Stream(streamer, 0);
  for (const double value : {_centerX, _centerY, _a, _b, _startAngle, _endAngle, _rotation})
    streamer.WriteDouble(value);
  streamer.WriteInt(_fill);
}

void QOR2DArcEllipseGP::UnStream(QORStreamer& streamer) {
  QORDynamicGP::UnStream(streamer);
  for (double* const value : {&_centerX, &_centerY, &_a, &_b, &_startAngle, &_endAngle, &_rotation})
    streamer.ReadDouble(*value);
  streamer.ReadInt(_fill);
}

QOR2DArcCircleGP::QOR2DArcCircleGP(double centerX, double centerY, double radius, double startAngle,
                                   double endAngle, int fill)
    : QOR2DArcEllipseGP(centerX, centerY, radius, radius, startAngle, endAngle, 0, fill) {}
QOR2DArcCircleGP::~QOR2DArcCircleGP() = default;

void QOR2DArcCircleGP::Draw(QORRender& render) {
  render.Draw2DArcCircle(*this);
}
void QOR2DArcCircleGP::Visit(QORIGPVisitor& visitor) const {
  visitor.Visit2DArcCircleGP(*this);
}
// The base writes the data without its own tag, so the circle's tag stands alone. The fields are
// the same, so the inherited UnStream reads them.
void QOR2DArcCircleGP::Stream(QORStreamer& streamer, int writeTag) {
  if (writeTag) streamer.WriteUChar(QOR2DArcCircleTag);
  QOR2DArcEllipseGP::Stream(streamer, 0);
}
