/*
 * Keeps an arc as centre, directions, radii and angles, and makes its polyline anew for each
 * drawing or pick. The constructors, UnStream and each Modify that takes angles end in
 * BuildArcEllipse, which puts the angles in order. ImmediateDraw first drops arcs beside the view,
 * then draws the points from Tessellate; DetailCulling tests points from the same function. The
 * circle is an ellipse with equal radii and differs in its tag and the oldest version that can
 * hold it.
 */
#include "primitives/QOR3DArcEllipseGP.h"

#include <algorithm>

#include "Math/QORMathConstant.h"
#include "geometry/QOR3DViewport.h"
#include "mesh/QORViz3DLine.h"
#include "render/QOREllipsePolyline.h"
#include "render/QORRepRender.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR3DArcEllipseGP, QORDynamicGP);
QORImplementClass(QOR3DArcCircleGP, QOR3DArcEllipseGP);

namespace {

constexpr int EllipseVersion = 1101700, CircleVersion = 2100040;
// Stands where the tag would be when the stream's version is too old for the arc; no data follows
// it.
constexpr unsigned char NoRecord = 255;

// Frees the points when its thread ends, so they must come from new[].
struct PointBuffer {
  ~PointBuffer() { delete[] points; }
  float* points = nullptr;
  int capacity = 0;
};

}  // namespace

QOR3DArcEllipseGP::QOR3DArcEllipseGP()
    : QOR3DArcEllipseGP({}, {1, 0, 0}, 0, 0, {1, 0, 0}, 0, static_cast<float>(QOR2PI), 0) {}

QOR3DArcEllipseGP::QOR3DArcEllipseGP(const QORMathPointf& center, const QORMathVectorf& normal, float radius1,
                                     float radius2, const QORMathVectorf& axis, float start, float end,
                                     int dense) {
  Modify(center, normal, radius1, radius2, axis, start, end, dense);
}

QOR3DArcEllipseGP::~QOR3DArcEllipseGP() = default;
QOR3DArcCircleGP::~QOR3DArcCircleGP() = default;

void QOR3DArcEllipseGP::Modify(const QORMathPointf& center, const QORMathVectorf& normal,
                               const QORMathVectorf& axis) {
  // The angles stay as they are and need no new ordering.
  _center = center, _normal = normal, _axis = axis;
}

void QOR3DArcEllipseGP::Modify(const QORMathPointf& center, const QORMathVectorf& normal, float radius1,
                               float radius2, const QORMathVectorf& axis, float start, float end, int dense) {
  // These go first because the shorter overload sets only the rest.
  _normal = normal, _axis = axis, _dense = dense;
  Modify(center, radius1, radius2, start, end);
}

void QOR3DArcEllipseGP::Modify(const QORMathPointf& center, float radius1, float radius2, float start,
                               float end) {
  _center = center, _radius1 = radius1, _radius2 = radius2, _start = start, _end = end;
  BuildArcEllipse();
}

void QOR3DArcEllipseGP::BuildArcEllipse() {
  // Start 3 and end 1 become 3 and about 7.28, so the arc runs forward through angle 0. Each step
  // adds one turn at most.
  if (_start > _end) _end += QOR2PI;
  // Both move together, which keeps the arc's length: -1 and 1 become about 5.28 and 7.28.
  if (_start < 0) _start += QOR2PI, _end += QOR2PI;
}

void QOR3DArcEllipseGP::Get(QORMathPointf& center, QORMathVectorf& normal, double& radius1, double& radius2,
                            QORMathVectorf& axis, double& start, double& end, int& dense) const {
  center = _center, normal = _normal, axis = _axis;
  radius1 = _radius1, radius2 = _radius2, start = _start, end = _end, dense = _dense;
}

QOR3DBoundingSphere QOR3DArcEllipseGP::GetBoundingSphere() const {
  // Covers the full ellipse, not only the arc, and takes radii of either sign.
  const auto radius = static_cast<float>(std::max(std::abs(_radius1), std::abs(_radius2)));
  // For a fixed arc the model radius is 0 and the millimetres go in separately, as their size in
  // the model depends on the view.
  return _isFixed ? QOR3DBoundingSphere(_center, 0, radius) : QOR3DBoundingSphere(_center, radius);
}

// Those beside the view cost the more, the nearer it comes.
bool QOR3DArcEllipseGP::LiesBeside(const QOR3DViewport& viewport, const QORRender& render) const {
  constexpr float ThickestLineInMM = 5;
  // The line's thickness is added so that an arc just outside still shows its thick line at the
  // edge: a fixed arc of radius 20 is tested with 25 millimetres.
  const QOR3DBoundingSphere arc = GetBoundingSphere();
  return viewport.IsOutside({_center, arc.GetRadius(), arc.GetRadiusMM() + ThickestLineInMM},
                            render.GetMMFromModelRatio(_center));
}

std::span<const float> QOR3DArcEllipseGP::Tessellate(QORRender& render, bool followsView) const {
  // Kept between calls so that its memory is used again, and one for each thread so that threads
  // don't overwrite each other's points.
  thread_local PointBuffer buffer;
  // The end is cut to one turn after the start: start 1 and end 10 stop at about 7.28. A dense
  // arc, or a call that doesn't follow the view, asks for the dense division.
  const int count = GetPolylinesFormEllipse(
      render, _center, static_cast<float>(_radius1), static_cast<float>(_radius2), _normal, _axis,
      static_cast<float>(_start), static_cast<float>(std::min(_end, _start + QOR2PI)), _dense || !followsView,
      buffer.points, buffer.capacity, _isFixed);
  // The count is in points, the span in floats, hence the factor 3.
  return {buffer.points, 3 * static_cast<size_t>(count)};
}

void QOR3DArcEllipseGP::ImmediateDraw(QORRender& render, const QORViewpoint* viewpoint,
                                      const QORViewport* viewport) {
  // Only drawing renders skip arcs this way. Is3D must be checked before the cast to the 3D
  // viewport.
  if (render.IsADrawingRender() && viewport && viewport->Is3D() &&
      LiesBeside(static_cast<const QOR3DViewport&>(*viewport), render))
    return;
  // Without a viewpoint there is no zoom to follow, so the arc is divided densely.
  const std::span<const float> points = Tessellate(render, viewpoint != nullptr);
  if (!points.empty())
    render.ImmediateDraw3DPolyline(points.data(), static_cast<int>(points.size() / 3), TessDone);
}

// Returns 0 without a render and 1 for a render that is no QORRepRender; for the rest the test of
// the open line through the points decides.
int QOR3DArcEllipseGP::DetailCulling(QORRender* render) {
  // Only these look at single points.
  if (!render || !render->GetMetaObject()->IsAKindOf(QORRepRender::MetaObject())) return render != nullptr;
  const std::span<const float> points = Tessellate(*render, true);
  return QORViz3DLine::IsInReach(render, points.data(), static_cast<unsigned>(points.size() / 3),
                                 QORLineOpen);
}

void QOR3DArcEllipseGP::Stream(QORStreamer& streamer, int writeTag) {
  if (streamer.GetCurrentVersion() < EllipseVersion) return streamer.WriteUChar(NoRecord);
  if (writeTag) streamer.WriteUChar(Tag);
  QORDynamicGP::Stream(streamer, 0);
  // Written as floats, though kept as doubles, in the order in which UnStream reads them.
  for (const double value : {_radius1, _radius2, _start, _end})
    streamer.WriteFloat(static_cast<float>(value));
  streamer.WriteInt(_dense);
  for (const float* const vector : {&_center.x, &_axis.x, &_normal.x}) streamer.WriteFloat(vector, 3);
  // Comes last and only from this version on; UnStream must use the same limit, or it would read
  // into the next record.
  if (streamer.GetCurrentVersion() >= FixedVersion) streamer.WriteBoolean(_isFixed);
}

void QOR3DArcEllipseGP::UnStream(QORStreamer& streamer) {
  QORDynamicGP::UnStream(streamer);
  float values[4];
  streamer.ReadFloat(values, 4);
  streamer.ReadInt(_dense);
  for (float* const vector : {&_center.x, &_axis.x, &_normal.x}) streamer.ReadFloat(vector, 3);
  // Goes through Modify so that angles from a stream are put in order too.
  Modify(_center, values[0], values[1], values[2], values[3]);
  // The boolean is read only if the version has one; arcs from older streams are not fixed.
  _isFixed = streamer.GetCurrentVersion() >= FixedVersion && streamer.ReadBoolean();
}

void QOR3DArcCircleGP::Stream(QORStreamer& streamer, int writeTag) {
  // Circles need a later version than ellipses, so between the two limits an ellipse is written
  // but a circle is not.
  if (streamer.GetCurrentVersion() < CircleVersion) return streamer.WriteUChar(NoRecord);
  if (writeTag) streamer.WriteUChar(Tag);
  // The 0 leaves out the ellipse's tag. The data is the same, so the inherited UnStream reads it.
  QOR3DArcEllipseGP::Stream(streamer, 0);
}
