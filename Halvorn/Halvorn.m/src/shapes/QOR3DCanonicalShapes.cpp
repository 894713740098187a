/*
 * Keeps canonical shapes as small blocks of floats and works out boxes, bounding spheres and mesh
 * descriptions from them in doubles. CreateRep hands its parameters to Finish, and Modify is where
 * they are checked, written to _shape and enclosed in a bounding sphere. Cylinders, cones, tori
 * and pipes answer Describe with a line of points and a radius for each, from which the shared
 * base builds the mesh; cuboids and spheres go to builders of their own. A rep made without
 * parameters holds null vectors until a stream fills it, so the getters that need a direction
 * check for them and fail.
 */
#include "shapes/QOR3DCanonicalShapes.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "shapes/QOR3DCanonicalMeshBuilders.h"
#include "shapes/QORShapeDrawing.h"
#include "stream/QORStreamer.h"

using namespace QOR3DCanonical;
using Point = QORMathPoint;
using Vector = QORMathVector;
using Unit = QORMathDirection;

namespace {

constexpr double Pi = std::numbers::pi;
// As floats, because they limit angles that are stored as floats. Both round up a little: Turn is
// about 6.2831855, where 2 * Pi is about 6.2831853.
constexpr auto Turn = static_cast<float>(2 * Pi), QuarterTurn = static_cast<float>(Pi / 2);

// The comparison turns away zero, negative numbers and NaN before the second check runs.
bool IsLength(double value) {
  return value > 0 && IsValidFloatParameter(value, false, true);
}

Point GetMiddle(const Point& a, const Point& b) {
  return a + (b - a) / 2;
}

// The box starts inside out, so that the first point added sets both corners. Methods that fail
// after this call leave it that way, with min above max.
void EmptyBox(Point& min, Point& max) {
  min = {DBL_MAX, DBL_MAX, DBL_MAX};
  max = {-DBL_MAX, -DBL_MAX, -DBL_MAX};
}

// Expects a box that already holds something. One from (0, 0, 0) to (2, 2, 2), grown by 1, then
// runs from (-1, -1, -1) to (3, 3, 3).
void GrowBox(Point& min, Point& max, double distance) {
  const Vector diagonal(distance, distance, distance);
  const Point low = min - diagonal, high = max + diagonal;
  ExtendBoxByPoint(min, max, low);
  ExtendBoxByPoint(min, max, high);
}

// The third direction comes from the other two, so the system is right-handed whatever the
// caller's axis was. Null vectors have no direction to normalise, hence the check ahead of
// everything else. On failure the axis is left as it was.
HRESULT MakeAxis(const Point& origin, const Vector& x, const Vector& y, QORMathAxis& axis) {
  if (x == Vector() || y == Vector()) return E_FAIL;
  axis = {origin, Unit(x), Unit(y), Unit(Unit(x) ^ Unit(y))};
  return S_OK;
}

// Both directions point out of the body, from the far end towards the near one, as the caps need.
// No sag is set here, so BuildMesh puts in that of the rep.
SweepDescription DescribeStraight(const Point& first, const Point& second, double firstRadius,
                                  double secondRadius) {
  return {.caps = true,
          .points = {first, second},
          .radii = {firstRadius, secondRadius},
          .startDirection = Unit(second, first),
          .endDirection = Unit(first, second)};
}

// Out of the end of an arc, along its tangent.
Unit GetOutward(const Point& center, const Point& end, const Point& neighbor) {
  // The double cross product removes from the chord its part along the radius, which leaves the
  // tangent. With the centre at 0, the end at (1, 0, 0) and the neighbour at (0, 1, 0), the result
  // is (0, -1, 0): away from the arc. The neighbour must not lie on the line through the centre
  // and the end, or the inner product is null.
  const Unit radial(end, center);
  return Unit(radial ^ Unit(Unit(neighbor, end) ^ radial));
}

// Of the points of a patch from one that lies in the plane of its middle meridian.
double GetLargestDistance(const SphereDescription& patch, const Point& from) {
  // On one latitude the distance rises or falls steadily from the middle meridian to the borders,
  // so the largest is found at the middle or at a border. Both borders are equally far from a
  // point in the middle plane, so the start stands for the end too.
  const Vector offset = from - patch.axis.GetOrigin();
  double largest = 0;
  for (const double longitude : {patch.longitudeStart, (patch.longitudeStart + patch.longitudeEnd) / 2}) {
    // The latitude on this meridian that faces away from the point, where the distance would peak
    // if the meridian were a full circle. It may lie outside the patch, so it is clamped below and
    // both ends are tried as well.
    const double opposite =
        std::atan2(-offset * patch.axis.GetThirdDirection(), -offset * patch.GetNormal(longitude, 0));
    for (const double latitude : {patch.latitudeStart, patch.latitudeEnd,
                                  std::clamp(opposite, patch.latitudeStart, patch.latitudeEnd)})
      largest = std::max(largest, (patch.GetNormal(longitude, latitude) * patch.radius - offset).Norm());
  }
  return largest;
}

}  // namespace

// Describes the shape anew at each call, so the mesh follows the current _shape.
HRESULT QOR3DCanonicalSweptRep::BuildMesh(Mesh::Arrays& arrays) {
  SweepDescription sweep;
  if (FAILED(Describe(sweep))) return E_FAIL;
  // A sag chosen by Describe is kept: the two torus shapes put in half of the rep's, while
  // straight shapes and pipes leave the choice to this line.
  if (sweep.sag == 0) sweep.sag = GeomSag();
  return BuildSweptMesh(sweep, arrays);
}

// Encloses the circle round each point of the line, square to the tangent there. For straight
// shapes the two end circles settle the whole box. The torus shapes override this, since circles
// at sampled points would miss what bulges out between them.
HRESULT QOR3DCanonicalSweptRep::GetBoundingBox(Point& min, Point& max) const {
  EmptyBox(min, max);
  SweepDescription sweep;
  if (FAILED(Describe(sweep))) return E_FAIL;
  for (int i = 0; i < std::ssize(sweep.points); ++i) {
    Vector tangent;
    if (FAILED(ComputePolylineTangent(sweep.points, i, sweep.startDirection, sweep.endDirection, tangent,
                                      sweep.closed)))
      return E_FAIL;
    // A radius below 0 counts as 0, so the point itself still enters the box.
    ExtendBoxByCircle(sweep.points[i], tangent, std::max(sweep.radii[i], 0.), min, max);
  }
  return S_OK;
}

// Cuboid.

QORImplementClass(QOR3DCanonicalCuboidRep, QOR3DCanonicalRep);

QOR3DCanonicalCuboidRep* QOR3DCanonicalCuboidRep::CreateRep() {
  return Finish(new QOR3DCanonicalCuboidRep);
}

QOR3DCanonicalCuboidRep* QOR3DCanonicalCuboidRep::CreateRep(const Point& corner, const Vector& u,
                                                            const Vector& v, const Vector& w) {
  return Finish(new QOR3DCanonicalCuboidRep, corner, u, v, w);
}

void QOR3DCanonicalCuboidRep::DrawShading(QORRender& render, int inside) {
  if (IsShown(render, inside)) render.Draw3DCanonicalCuboid(*this);
}

// Refuses edges that aren't orthogonal before _shape is touched, so a failed call leaves the old
// box in place.
HRESULT QOR3DCanonicalCuboidRep::Modify(const Point& corner, const Vector& u, const Vector& v,
                                        const Vector& w) {
  if (!(IsFinite(corner) && IsFinite(u) && IsFinite(v) && IsFinite(w) && u.IsOrthogonal(v) &&
        v.IsOrthogonal(w) && w.IsOrthogonal(u)))
    return E_FAIL;
  // Of w only the length is kept; GetAxisSystem takes its direction from u ^ v. With u = (2, 0,
  // 0), v = (0, 3, 0) and w = (0, 0, -4) the height is 4 and the third edge comes back as (0, 0,
  // 4).
  _shape = {QORMathPointf(corner), QORMathVectorf(u), QORMathVectorf(v), static_cast<float>(w.Norm())};
  // Uses the rebuilt third edge and not w, so that the sphere surrounds the box that will be
  // drawn. In the example above half is (1, 1.5, 2) and the radius about 2.69.
  const Vector half = (u + v + Unit(u ^ v) * w.Norm()) / 2;
  SetSphere(corner + half, half.Norm());
  return S_OK;
}

HRESULT QOR3DCanonicalCuboidRep::GetCornerPoint(Point& corner) const {
  corner = _shape.corner;
  return S_OK;
}

// The outputs stay untouched on failure.
HRESULT QOR3DCanonicalCuboidRep::GetAxisSystem(Vector& u, Vector& v, Vector& w) const {
  if (_shape.u == QORMathVectorf() || _shape.v == QORMathVectorf() || _shape.height == 0) return E_FAIL;
  u = _shape.u, v = _shape.v, w = u ^ v;
  // Parallel edges give a null product, which can't be normalised; w is then returned as null with
  // success.
  if (w != Vector()) w = Unit(w) * _shape.height;
  return S_OK;
}

HRESULT QOR3DCanonicalCuboidRep::GetBoundingBox(Point& min, Point& max) const {
  EmptyBox(min, max);
  Vector u, v, w;
  if (FAILED(GetAxisSystem(u, v, w))) return E_FAIL;
  // The three bits of i choose the edges to add: 5 is 101 in binary, which gives corner + u + w.
  for (int i = 0; i < 8; ++i)
    ExtendBoxByPoint(min, max, Point(_shape.corner) + u * (i % 2) + v * (i / 2 % 2) + w * (i / 4));
  return S_OK;
}

HRESULT QOR3DCanonicalCuboidRep::BuildMesh(Mesh::Arrays& arrays) {
  Vector u, v, w;
  return FAILED(GetAxisSystem(u, v, w)) ? E_FAIL : BuildCuboidMesh(_shape.corner, u, v, w, arrays);
}

// Sphere.

QORImplementClass(QOR3DCanonicalSphereRep, QOR3DCanonicalRep);

QOR3DCanonicalSphereRep* QOR3DCanonicalSphereRep::CreateRep() {
  return Finish(new QOR3DCanonicalSphereRep);
}

QOR3DCanonicalSphereRep* QOR3DCanonicalSphereRep::CreateRep(const Point& center, double radius) {
  return Finish(new QOR3DCanonicalSphereRep, center, radius);
}

void QOR3DCanonicalSphereRep::DrawShading(QORRender& render, int inside) {
  if (IsShown(render, inside)) render.Draw3DCanonicalSphere(*this);
}

// The shape is stored in floats, but the bounding sphere is set from the doubles that were passed.
HRESULT QOR3DCanonicalSphereRep::Modify(const Point& center, double radius) {
  if (!IsFinite(center) || !IsLength(radius)) return E_FAIL;
  _shape = {QORMathPointf(center), static_cast<float>(radius)};
  SetSphere(center, radius);
  return S_OK;
}

HRESULT QOR3DCanonicalSphereRep::GetCenter(Point& center) const {
  center = _shape.center;
  return S_OK;
}

HRESULT QOR3DCanonicalSphereRep::GetRadius(double& radius) const {
  radius = _shape.radius;
  return S_OK;
}

// Starts from a box that is just the centre, so unlike the boxes of the other shapes this one has
// no failing path.
HRESULT QOR3DCanonicalSphereRep::GetBoundingBox(Point& min, Point& max) const {
  min = max = _shape.center;
  GrowBox(min, max, _shape.radius);
  return S_OK;
}

// Sets just the origin of the axis. Its directions and the ranges of the angles stay as
// SphereDescription makes them.
HRESULT QOR3DCanonicalSphereRep::BuildMesh(Mesh::Arrays& arrays) {
  SphereDescription sphere;
  sphere.sag = GeomSag();
  sphere.axis.SetOrigin(_shape.center);
  sphere.radius = _shape.radius;
  return BuildSphereMesh(sphere, arrays);
}

// Partial sphere.

QORImplementClass(QOR3DCanonicalPartialSphereRep, QOR3DCanonicalRep);

QOR3DCanonicalPartialSphereRep* QOR3DCanonicalPartialSphereRep::CreateRep() {
  return Finish(new QOR3DCanonicalPartialSphereRep);
}

QOR3DCanonicalPartialSphereRep* QOR3DCanonicalPartialSphereRep::CreateRep(
    const QORMathAxis& axis, double radius, double longitudeStart, double longitudeEnd, double latitudeStart,
    double latitudeEnd) {
  return Finish(new QOR3DCanonicalPartialSphereRep, axis, radius, longitudeStart, longitudeEnd, latitudeStart,
                latitudeEnd);
}

void QOR3DCanonicalPartialSphereRep::DrawShading(QORRender& render, int inside) {
  if (IsShown(render, inside)) render.Draw3DCanonicalPartialSphere(*this);
}

// Besides checking and storing the patch, looks for a bounding sphere smaller than the full one.
HRESULT QOR3DCanonicalPartialSphereRep::Modify(const QORMathAxis& axis, double radius, double longitudeStart,
                                               double longitudeEnd, double latitudeStart,
                                               double latitudeEnd) {
  const auto isRange = [](double start, double end, double low, double high) {
    return FloatGreaterOrEqual(start, low) && FloatGreater(end, start) && FloatGreaterOrEqual(high, end);
  };
  // Both ranges must be full for the patch to count as a whole sphere. Longitudes from 0 to 2 * Pi
  // with latitudes from 0 to Pi / 2, a hemisphere, are accepted.
  const bool isWhole = FloatGreaterOrEqual(longitudeEnd - longitudeStart, 2 * Pi) &&
                       FloatGreaterOrEqual(latitudeEnd - latitudeStart, Pi);
  if (!IsFinite(axis) || !IsValidFloatParameter(radius, false, false) || isWhole ||
      !isRange(longitudeStart, longitudeEnd, 0, 2 * Pi) ||
      !isRange(latitudeStart, latitudeEnd, -Pi / 2, Pi / 2))
    return E_FAIL;
  // The radius has no field of its own: it is the length of x and y, and GetRadius measures it
  // there. The third direction isn't stored either, as MakeAxis rebuilds it.
  _shape = {QORMathPointf(axis.GetOrigin()),
            QORMathVectorf(axis.GetFirstDirection() * radius),
            QORMathVectorf(axis.GetSecondDirection() * radius),
            {static_cast<float>(longitudeStart), static_cast<float>(longitudeEnd)},
            {static_cast<float>(latitudeStart), static_cast<float>(latitudeEnd)}};

  // Describe reads _shape, so this has to come after the assignment. The patch measured is then
  // the stored one, with its right-handed axes.
  SphereDescription patch;
  if (FAILED(Describe(patch))) return E_FAIL;
  // A weighted mean of five normals: a half for the middle and an eighth for each corner, which
  // add up to 1. The corners mirror each other across the middle meridian, so the mean lies in its
  // plane, as GetLargestDistance requires.
  Vector mean = patch.GetNormal((longitudeStart + longitudeEnd) / 2, (latitudeStart + latitudeEnd) / 2) / 2;
  for (const double longitude : {longitudeStart, longitudeEnd})
    mean += (patch.GetNormal(longitude, latitudeStart) + patch.GetNormal(longitude, latitudeEnd)) / 8;
  const Point center = axis.GetOrigin() + mean * radius;
  const double reach = GetLargestDistance(patch, center);
  // The smaller sphere wins. For a patch of a few degrees that is the one round the patch; for a
  // hemisphere with full longitudes the trial centre is at least 1.25 radii from the rim, so the
  // full sphere is taken.
  reach < radius ? SetSphere(center, reach) : SetSphere(axis.GetOrigin(), radius);
  return S_OK;
}

// Of the shapes here this is the one that sets its drawing type, as it is a skin and not a closed
// body.
QOR3DCanonicalPartialSphereRep::QOR3DCanonicalPartialSphereRep() {
  QORShapeDrawing::SetType(*this, QORTypeSkin);
}

HRESULT QOR3DCanonicalPartialSphereRep::GetCenter(Point& center) const {
  center = _shape.center;
  return S_OK;
}

// Writes 0 to the output even when it fails.
HRESULT QOR3DCanonicalPartialSphereRep::GetRadius(double& radius) const {
  radius = Vector(_shape.x).Norm();
  return radius == 0 ? E_FAIL : S_OK;
}

HRESULT QOR3DCanonicalPartialSphereRep::GetAxisSystem(Unit& x, Unit& y, Unit& z) const {
  QORMathAxis axis;
  if (FAILED(MakeAxis(_shape.center, _shape.x, _shape.y, axis))) return E_FAIL;
  axis.GetDirections(x, y, z);
  return S_OK;
}

HRESULT QOR3DCanonicalPartialSphereRep::GetAngles(double& longitudeStart, double& longitudeEnd,
                                                  double& latitudeStart, double& latitudeEnd) const {
  longitudeStart = _shape.longitudes[0], longitudeEnd = _shape.longitudes[1];
  latitudeStart = _shape.latitudes[0], latitudeEnd = _shape.latitudes[1];
  return S_OK;
}

// The result of GetRadius can be ignored: it fails for a null x, and MakeAxis fails for the same x
// at the end.
HRESULT QOR3DCanonicalPartialSphereRep::Describe(SphereDescription& sphere) const {
  GetRadius(sphere.radius);
  GetAngles(sphere.longitudeStart, sphere.longitudeEnd, sphere.latitudeStart, sphere.latitudeEnd);
  return MakeAxis(_shape.center, _shape.x, _shape.y, sphere.axis);
}

HRESULT QOR3DCanonicalPartialSphereRep::BuildMesh(Mesh::Arrays& arrays) {
  SphereDescription sphere;
  sphere.sag = GeomSag();
  return FAILED(Describe(sphere)) ? E_FAIL : BuildSphereMesh(sphere, arrays);
}

// The base call comes first because it reads the values that are corrected here. Each range is put
// in order and then clamped to the limits that Modify uses: longitudes of 7 and 1 become 1 and 7,
// then 1 and Turn.
void QOR3DCanonicalPartialSphereRep::UnStreamShape(QORStreamer& streamer) {
  QOR3DCanonicalRep::UnStreamShape(streamer);
  const auto order = [](float* range, float low, float high) {
    if (range[0] > range[1]) std::swap(range[0], range[1]);
    for (int i = 0; i < 2; ++i) range[i] = std::clamp(range[i], low, high);
  };
  order(_shape.longitudes, 0, Turn);
  order(_shape.latitudes, -QuarterTurn, QuarterTurn);
}

// Cylinder.

QORImplementClass(QOR3DCanonicalCylinderRep, QOR3DCanonicalRep);

QOR3DCanonicalCylinderRep* QOR3DCanonicalCylinderRep::CreateRep() {
  return Finish(new QOR3DCanonicalCylinderRep);
}

QOR3DCanonicalCylinderRep* QOR3DCanonicalCylinderRep::CreateRep(const Point& first, const Point& second,
                                                                double radius) {
  return Finish(new QOR3DCanonicalCylinderRep, first, second, radius);
}

void QOR3DCanonicalCylinderRep::DrawShading(QORRender& render, int inside) {
  if (IsShown(render, inside)) render.Draw3DCanonicalCylinder(*this);
}

// Equal end points are refused because they give the axis no direction.
HRESULT QOR3DCanonicalCylinderRep::Modify(const Point& first, const Point& second, double radius) {
  if (!IsFinite(first) || !IsFinite(second) || first == second || !IsLength(radius)) return E_FAIL;
  _shape = {QORMathPointf(first), QORMathPointf(second), static_cast<float>(radius)};
  // The rims of the caps are farthest from the middle. With a radius of 3 and a length of 8 the
  // sphere has radius 5.
  SetSphere(GetMiddle(first, second), std::hypot(radius, first.DistanceTo(second) / 2));
  return S_OK;
}

HRESULT QOR3DCanonicalCylinderRep::GetPoints(Point& first, Point& second) const {
  first = _shape.first, second = _shape.second;
  return S_OK;
}

HRESULT QOR3DCanonicalCylinderRep::GetRadius(double& radius) const {
  radius = _shape.radius;
  return S_OK;
}

HRESULT QOR3DCanonicalCylinderRep::Describe(SweepDescription& sweep) const {
  sweep = DescribeStraight(_shape.first, _shape.second, _shape.radius, _shape.radius);
  return S_OK;
}

// Cone.

QORImplementClass(QOR3DCanonicalConeRep, QOR3DCanonicalRep);

QOR3DCanonicalConeRep* QOR3DCanonicalConeRep::CreateRep() {
  return Finish(new QOR3DCanonicalConeRep);
}

QOR3DCanonicalConeRep* QOR3DCanonicalConeRep::CreateRep(const Point& first, const Point& second,
                                                        double firstRadius, double secondRadius) {
  return Finish(new QOR3DCanonicalConeRep, first, second, firstRadius, secondRadius);
}

void QOR3DCanonicalConeRep::DrawShading(QORRender& render, int inside) {
  if (IsShown(render, inside)) render.Draw3DCanonicalCone(*this);
}

HRESULT QOR3DCanonicalConeRep::Modify(const Point& first, const Point& second, double firstRadius,
                                      double secondRadius) {
  // Swaps the ends along with their radii, so the stored first radius is the larger one. The inner
  // call finds them in order and doesn't swap again. NaN compares false and goes on to the checks
  // below.
  if (firstRadius < secondRadius) return Modify(second, first, secondRadius, firstRadius);
  // The first radius must be above 0, while the second may be 0 for a pointed cone. Equal radii
  // would make a cylinder and are refused.
  if (!IsFinite(first) || !IsFinite(second) || first == second || !IsLength(firstRadius) ||
      !IsValidFloatParameter(secondRadius, true, true) || firstRadius == secondRadius)
    return E_FAIL;
  _shape = {QORMathPointf(first), QORMathPointf(second), static_cast<float>(firstRadius),
            static_cast<float>(secondRadius)};
  // Takes the wider rim, which is enough for the narrower one at the same distance from the
  // middle.
  SetSphere(GetMiddle(first, second), std::hypot(firstRadius, first.DistanceTo(second) / 2));
  return S_OK;
}

HRESULT QOR3DCanonicalConeRep::GetPoints(Point& first, Point& second) const {
  first = _shape.first, second = _shape.second;
  return S_OK;
}

HRESULT QOR3DCanonicalConeRep::GetRadii(double& first, double& second) const {
  first = _shape.firstRadius, second = _shape.secondRadius;
  return S_OK;
}

HRESULT QOR3DCanonicalConeRep::Describe(SweepDescription& sweep) const {
  sweep = DescribeStraight(_shape.first, _shape.second, _shape.firstRadius, _shape.secondRadius);
  return S_OK;
}

// Torus.

QORImplementClass(QOR3DCanonicalTorusRep, QOR3DCanonicalRep);

QOR3DCanonicalTorusRep* QOR3DCanonicalTorusRep::CreateRep() {
  return Finish(new QOR3DCanonicalTorusRep);
}

QOR3DCanonicalTorusRep* QOR3DCanonicalTorusRep::CreateRep(const Point& center, const Unit& normal,
                                                          double minorRadius, double majorRadius) {
  return Finish(new QOR3DCanonicalTorusRep, center, normal, minorRadius, majorRadius);
}

void QOR3DCanonicalTorusRep::DrawShading(QORRender& render, int inside) {
  if (IsShown(render, inside)) render.Draw3DCanonicalTorus(*this);
}

// The length of the stored normal carries the major radius. Radii of 2 and 5 give a normal of
// length 5 and a bounding sphere of radius 7.
HRESULT QOR3DCanonicalTorusRep::Modify(const Point& center, const Unit& normal, double minorRadius,
                                       double majorRadius) {
  if (!IsFinite(center) || !IsFinite(normal) || !IsLength(minorRadius) || !IsLength(majorRadius) ||
      minorRadius > majorRadius)
    return E_FAIL;
  _shape = {QORMathPointf(center), QORMathVectorf(normal * majorRadius), static_cast<float>(minorRadius)};
  SetSphere(center, minorRadius + majorRadius);
  return S_OK;
}

HRESULT QOR3DCanonicalTorusRep::GetTorusPlane(Point& center, Unit& normal) const {
  if (_shape.normal == QORMathVectorf()) return E_FAIL;
  center = _shape.center, normal = Unit(Vector(_shape.normal));
  return S_OK;
}

HRESULT QOR3DCanonicalTorusRep::GetRadii(double& minor, double& major) const {
  minor = _shape.minorRadius, major = Vector(_shape.normal).Norm();
  return S_OK;
}

// A torus is bounded by balls of the minor radius set along its centre circle, so growing the box
// of that circle is enough. With radii of 2 and 5 and the normal along z, it reaches 7 in x and y
// and 2 in z.
HRESULT QOR3DCanonicalTorusRep::GetBoundingBox(Point& min, Point& max) const {
  EmptyBox(min, max);
  const Vector normal = _shape.normal;
  if (normal == Vector()) return E_FAIL;
  ExtendBoxByCircle(_shape.center, normal, normal.Norm(), min, max);
  GrowBox(min, max, _shape.minorRadius);
  return S_OK;
}

HRESULT QOR3DCanonicalTorusRep::Describe(SweepDescription& sweep) const {
  Point center;
  Unit z;
  if (FAILED(GetTorusPlane(center, z))) return E_FAIL;
  // In this order x ^ y gives z, so the arc turns from x towards y about the normal.
  const Unit x(ComputePerpendicularDirection(z)), y(z ^ x);
  sweep.sag = GeomSag() / 2;  // those of both circles add up
  SampleArc({center, x, y, z}, _shape.minorRadius, Vector(_shape.normal).Norm(), 0, 2 * Pi, sweep.points,
            sweep.sag);
  // After a whole turn the last sample falls on the first. It is dropped because a closed sweep
  // joins its ends itself, and a repeated point would have no direction to the next.
  sweep.points.pop_back();
  sweep.radii.assign(sweep.points.size(), _shape.minorRadius);
  // At the first point, on x, the circle runs along y; the start looks back and the end looks on,
  // so the two agree where they meet.
  sweep.startDirection = -y, sweep.endDirection = y;
  sweep.closed = true;
  return S_OK;
}

// Partial torus.

QORImplementClass(QOR3DCanonicalPartialTorusRep, QOR3DCanonicalRep);

QOR3DCanonicalPartialTorusRep* QOR3DCanonicalPartialTorusRep::CreateRep() {
  return Finish(new QOR3DCanonicalPartialTorusRep);
}

QOR3DCanonicalPartialTorusRep* QOR3DCanonicalPartialTorusRep::CreateRep(const QORMathAxis& axis,
                                                                        double minorRadius,
                                                                        double majorRadius,
                                                                        double majorAngle) {
  return Finish(new QOR3DCanonicalPartialTorusRep, axis, minorRadius, majorRadius, majorAngle);
}

void QOR3DCanonicalPartialTorusRep::DrawShading(QORRender& render, int inside) {
  if (IsShown(render, inside)) render.Draw3DCanonicalPartialTorus(*this);
}

// The minor radius may equal the major one, but a whole turn is refused, as that is what the torus
// rep is for.
HRESULT QOR3DCanonicalPartialTorusRep::Modify(const QORMathAxis& axis, double minorRadius, double majorRadius,
                                              double majorAngle) {
  for (const double value : {minorRadius, majorRadius, majorAngle}) {
    if (!IsValidFloatParameter(value, false, false)) return E_FAIL;
  }
  if (!IsFinite(axis) || FloatGreater(minorRadius, majorRadius) || FloatGreaterOrEqual(majorAngle, 2 * Pi))
    return E_FAIL;
  const auto at = [&](double angle, double radius) {
    return axis.GetOrigin() +
           (axis.GetFirstDirection() * std::cos(angle) + axis.GetSecondDirection() * std::sin(angle)) *
               radius;
  };
  // As in the partial sphere, the length of x and y stands for a radius, here the major one.
  _shape = {QORMathPointf(axis.GetOrigin()), QORMathVectorf(axis.GetFirstDirection() * majorRadius),
            QORMathVectorf(axis.GetSecondDirection() * majorRadius), static_cast<float>(minorRadius),
            static_cast<float>(majorAngle)};

  const double outer = minorRadius + majorRadius;
  // Halfway between the middle of the chord and the middle of the arc. The start is enough for the
  // reach below, since the end mirrors it.
  const Point center =
      GetMiddle(GetMiddle(at(0, majorRadius), at(majorAngle, majorRadius)), at(majorAngle / 2, majorRadius));
  const double reach =
      std::max(center.DistanceTo(at(majorAngle / 2, outer)), center.DistanceTo(at(0, outer)));
  // With radii of 1 and 4 a quarter bend has a reach of about 3.54, less than the outer radius of
  // 5, and gets the smaller sphere. A half bend has about 5.39 and gets the sphere of the whole
  // torus.
  reach < outer ? SetSphere(center, reach) : SetSphere(axis.GetOrigin(), outer);
  return S_OK;
}

HRESULT QOR3DCanonicalPartialTorusRep::GetAxisSystem(QORMathAxis& axis) const {
  return MakeAxis(_shape.center, _shape.x, _shape.y, axis);
}

HRESULT QOR3DCanonicalPartialTorusRep::GetRadii(double& minor, double& major) const {
  minor = _shape.minorRadius, major = Vector(_shape.x).Norm();
  return S_OK;
}

HRESULT QOR3DCanonicalPartialTorusRep::GetMajorAngle(double& angle) const {
  angle = _shape.angle;
  return S_OK;
}

// Grows the box of the centre arc by the minor radius on all sides. It can stand out beyond the
// flat caps: a quarter bend that starts on x reaches below 0 in y by the minor radius.
HRESULT QOR3DCanonicalPartialTorusRep::GetBoundingBox(Point& min, Point& max) const {
  EmptyBox(min, max);
  QORMathAxis axis;
  if (FAILED(GetAxisSystem(axis))) return E_FAIL;
  ExtendBoxByArc(_shape.center, axis.GetFirstDirection(), axis.GetSecondDirection(), Vector(_shape.x).Norm(),
                 0, _shape.angle, min, max);
  GrowBox(min, max, _shape.minorRadius);
  return S_OK;
}

HRESULT QOR3DCanonicalPartialTorusRep::Describe(SweepDescription& sweep) const {
  QORMathAxis axis;
  if (FAILED(GetAxisSystem(axis))) return E_FAIL;
  std::vector<Point>& points = sweep.points;
  sweep.sag = GeomSag() / 2;  // those of both circles add up
  SampleArc(axis, _shape.minorRadius, Vector(_shape.x).Norm(), 0, _shape.angle, points, sweep.sag);
  sweep.radii.assign(points.size(), _shape.minorRadius);
  // The samples next to the ends give the side to turn away from, so the arc must have at least
  // two points.
  sweep.startDirection = GetOutward(_shape.center, points[0], points[1]);
  sweep.endDirection = GetOutward(_shape.center, points.back(), points[points.size() - 2]);
  sweep.caps = true;
  return S_OK;
}

// The angle can be clamped once the base has read it. Up to a whole turn is let through here.
void QOR3DCanonicalPartialTorusRep::UnStreamShape(QORStreamer& streamer) {
  QOR3DCanonicalRep::UnStreamShape(streamer);
  _shape.angle = std::clamp(_shape.angle, 0.f, Turn);
}

// Curved pipe.

QORImplementClass(QOR3DCanonicalCurvedPipeRep, QOR3DCanonicalRep);

QOR3DCanonicalCurvedPipeRep* QOR3DCanonicalCurvedPipeRep::CreateRep() {
  return Finish(new QOR3DCanonicalCurvedPipeRep);
}

QOR3DCanonicalCurvedPipeRep* QOR3DCanonicalCurvedPipeRep::CreateRep(const std::vector<Point>& curve,
                                                                    double radius, const Unit& startNormal,
                                                                    const Unit& endNormal) {
  return Finish(new QOR3DCanonicalCurvedPipeRep, curve, radius, startNormal, endNormal);
}

void QOR3DCanonicalCurvedPipeRep::DrawShading(QORRender& render, int inside) {
  if (IsShown(render, inside)) render.Draw3DCanonicalCurvedPipe(*this);
}

// Checks everything before _points is cleared, so a refused curve leaves the old pipe as it was.
HRESULT QOR3DCanonicalCurvedPipeRep::Modify(const std::vector<Point>& curve, double radius,
                                            const Unit& startNormal, const Unit& endNormal) {
  // For an empty curve this wraps round to a huge number, but the size is tested first in the
  // condition, so it isn't used as an index then.
  const size_t last = curve.size() - 1;
  if (curve.size() < 3 || !IsLength(radius) ||
      !std::ranges::all_of(curve, [](const Point& p) { return IsFinite(p); }) ||
      !(startNormal * Unit(curve[1], curve[0]) >= 0 && endNormal * Unit(curve[last - 1], curve[last]) >= 0))
    return E_FAIL;
  _points.clear();
  Point min = curve[0], max = min, kept = min;
  for (size_t i = 0; i <= last; ++i) {
    for (int k = 0; k < 3; ++k)
      min[k] = std::min(min[k], curve[i][k]), max[k] = std::max(max[k], curve[i][k]);
    // Drops a point when the line from the last kept one runs on in the same direction. Measuring
    // from the kept point lets a slow drift add up until it shows. Of (0, 0, 0), (1, 0, 0), (2, 0,
    // 0) and (2, 1, 0) the second goes. Both ends stay, so a straight curve comes down to two
    // points.
    if (i != 0 && i != last && (curve[i] - kept).IsParallel(curve[i + 1] - curve[i])) continue;
    _points.emplace_back(kept = curve[i]);
  }
  _shape = {QORMathVectorf(startNormal), QORMathVectorf(endNormal), static_cast<float>(radius)};
  // Half the diagonal of the box of the given points, plus the radius. The four points above with
  // a radius of 0.5 give about 1.62 round (1, 0.5, 0).
  SetSphere(GetMiddle(min, max), min.DistanceTo(max) / 2 + radius);
  return S_OK;
}

HRESULT QOR3DCanonicalCurvedPipeRep::GetPipeCurve(std::vector<Point>& points) const {
  points.assign(_points.begin(), _points.end());
  return S_OK;
}

HRESULT QOR3DCanonicalCurvedPipeRep::GetRadius(double& radius) const {
  radius = _shape.radius;
  return S_OK;
}

HRESULT QOR3DCanonicalCurvedPipeRep::GetNormals(Unit& start, Unit& end) const {
  if (_shape.startNormal == QORMathVectorf() || _shape.endNormal == QORMathVectorf()) return E_FAIL;
  start = Unit(Vector(_shape.startNormal)), end = Unit(Vector(_shape.endNormal));
  return S_OK;
}

// Repeats the one radius for each point, since a sweep takes radii by the index of the point.
HRESULT QOR3DCanonicalCurvedPipeRep::Describe(SweepDescription& sweep) const {
  Unit start, end;
  if (FAILED(GetNormals(start, end))) return E_FAIL;
  GetPipeCurve(sweep.points);
  sweep.radii.assign(_points.size(), _shape.radius);
  sweep.startDirection = start, sweep.endDirection = end;
  sweep.caps = true;
  return S_OK;
}

// The points lie outside the object, in the vector's own memory, so they are added to what the
// base counts. Modes other than 0 to 2 get the base's answer alone.
unsigned QOR3DCanonicalCurvedPipeRep::GetSizeInBytes(int mode) {
  const size_t points = mode >= 0 && mode <= 2 ? _points.size() * sizeof(QORMathPointf) : 0;
  return QOR3DCanonicalRep::GetSizeInBytes(mode) + static_cast<unsigned>(points);
}

// The count and the points go before the base part, and UnStreamShape must read them in the same
// order. The coordinates are written in one run, which relies on a point being three floats
// without gaps.
void QOR3DCanonicalCurvedPipeRep::StreamShape(QORStreamer& streamer) {
  streamer.WriteUInt(static_cast<unsigned>(_points.size()));
  if (!_points.empty()) streamer.WriteFloat(&_points[0].x, static_cast<int>(3 * _points.size()));
  QOR3DCanonicalRep::StreamShape(streamer);
}

void QOR3DCanonicalCurvedPipeRep::UnStreamShape(QORStreamer& streamer) {
  unsigned count;
  streamer.ReadUInt(count);
  // The count is checked before memory is taken for it. If it is refused the curve is empty, no
  // coordinates are read, and the base part follows at once.
  _points.assign(streamer.CheckCount(count, sizeof(QORMathPointf)) ? count : 0, {});
  if (!_points.empty()) streamer.ReadFloat(&_points[0].x, static_cast<int>(3 * _points.size()));
  QOR3DCanonicalRep::UnStreamShape(streamer);
}
