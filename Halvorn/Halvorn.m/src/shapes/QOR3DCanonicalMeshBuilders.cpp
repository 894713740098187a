/*
 * Turns descriptions of sweeps, spheres and cuboids into arrays of vertices, normals, triangle
 * strips and edge lines, and computes sags, arcs and bounding boxes for them. A builder checks its
 * input, settles the sag, derives an angular step from it, sizes the arrays and then fills them
 * row by row. Strips and edges refer to vertices by index, so the layout of the rows must agree
 * between the code that puts vertices and the code that joins them. Sags and snapped angles are
 * written back into the description that the caller passed.
 */
#include "shapes/QOR3DCanonicalMeshBuilders.h"

#include <algorithm>
#include <cfloat>
#include <climits>
#include <cmath>

#include "geometry/QORAngles.h"
#include "settings/QORGeomVisuTessParamHelper.h"
#include "shapes/QOR3DCanonicalShapes.h"

namespace QOR3DCanonical {

namespace {

using Point = QORMathPoint;
using Vector = QORMathVector;
using Unit = QORMathDirection;

constexpr double Pi = std::numbers::pi;
constexpr size_t LeastRingSize = 8;

// A sag that isn't positive, NaN included, is replaced by the usual one. A given sag is held to a
// tenth of the size: 0.5 for size 2 becomes 0.2.
double GetSag(double sag, double size) {
  if (!(sag > 0)) return ComputeUsualSag(size, size);
  return size > 0 ? std::min(sag, size / 10) : sag;
}

// The lower bound keeps a tiny sag from asking for endless steps. Without a size the step is half
// a turn, which ComputeAngularSteps cuts down.
double GetStep(double sag, double size) {
  return size > 0 ? std::max(0.001, QORGetChordAngle(sag, size)) : Pi;
}

void Put(std::vector<float>& floats, size_t vertex, const auto& value) {
  for (int k = 0; k < 3; ++k) floats[3 * vertex + k] = static_cast<float>(value[k]);
}

Point GetVertex(const Mesh::Arrays& mesh, size_t vertex) {
  return Point(&mesh.vertices[3 * vertex]);
}

// Also empties strips and edges, so it has to come before anything is added to the mesh.
void SetVertexCount(Mesh::Arrays& mesh, size_t count) {
  mesh = {};
  mesh.vertices.resize(3 * count);
  mesh.normals.resize(3 * count);
}

// Between two rows of vertices; one pair more than they have columns closes it.
void AddBand(Mesh::Arrays& mesh, int first, int second, int columns, int pairs) {
  // With rows at 0 and 4, four columns and five pairs, the strip is 0 4 1 5 2 6 3 7 0 4; the
  // remainder leads the last pair back to the start.
  for (int j = 0; j < pairs; ++j)
    mesh.strips.insert(mesh.strips.end(), {first + j % columns, second + j % columns});
  mesh.stripLengths.push_back(2 * pairs);
}

void AddCircleEdge(Mesh::Arrays& mesh, int first, int count) {
  for (int j = 0; j <= count; ++j) mesh.edges.push_back(first + j % count);
  mesh.edgeLengths.push_back(count + 1);
}

// Sweeps.

bool IsFinite(const SweepDescription& sweep) {
  return std::isfinite(sweep.sag) && QOR3DCanonical::IsFinite(sweep.startDirection) &&
         QOR3DCanonical::IsFinite(sweep.endDirection) &&
         std::ranges::all_of(sweep.points, [](const Point& p) { return QOR3DCanonical::IsFinite(p); }) &&
         std::ranges::all_of(sweep.radii, [](double r) { return IsValidFloatParameter(r, true, true); });
}

// In the plane of the first bend, where there is one.
Vector GetFirstReference(const std::vector<Point>& points, const Vector& tangent) {
  // The normal of the plane of the first bend. It stays zero without a third point or with three
  // in a line.
  const Vector bend = points.size() < 3 ? Vector() : (points[0] - points[1]) ^ (points[2] - points[1]);
  return tangent.IsParallel(bend) ? ComputePerpendicularDirection(tangent) : Unit(tangent ^ Unit(bend));
}

void PutRings(const SweepDescription& sweep, int n, Mesh::Arrays& mesh) {
  Vector u, tangent;
  for (size_t i = 0; i < sweep.points.size(); ++i) {
    ComputePolylineTangent(sweep.points, static_cast<int>(i), sweep.startDirection, sweep.endDirection,
                           tangent, sweep.closed);
    if (i == 0) u = GetFirstReference(sweep.points, tangent);
    const Unit b(u ^ tangent);
    // Carries the direction of the ring before over to this one by removing its part along the new
    // tangent. Choosing it afresh for each ring could twist the bands, which join equal column
    // numbers.
    if (i > 0) u = Unit(tangent ^ b);
    for (int j = 0; j < n; ++j) {
      const double angle = 2 * Pi * j / n;
      const Vector outward = (u * std::cos(angle) + b * std::sin(angle)) * std::max(sweep.radii[i], 0.);
      Put(mesh.vertices, i * n + j, sweep.points[i] + outward);
      Put(mesh.normals, i * n + j, Unit(outward));
    }
  }
}

// At the ends they stand upright on the lines to the next ring: that is what a cone needs.
void PutEndNormals(const SweepDescription& sweep, size_t end, size_t inner, int n, Mesh::Arrays& mesh) {
  for (int j = 0; j < n; ++j) {
    const Point vertex = GetVertex(mesh, end * n + j);
    const Unit along(GetVertex(mesh, inner * n + j), vertex);
    const Vector outward =
        sweep.radii[end] > 0 ? vertex - sweep.points[end] : sweep.points[end] - sweep.points[inner];
    Put(mesh.normals, end * n + j, Unit(along ^ Unit(outward ^ along)));
  }
}

// One strip that goes to and fro across a copy of the ring.
void AddCap(Mesh::Arrays& mesh, int ring, int first, int n, const Vector& normal, bool isReversed) {
  for (int j = 0; j < n; ++j) {
    // The ring is copied because a vertex has one normal, and the cap needs another than the side.
    Put(mesh.vertices, first + j, GetVertex(mesh, ring + j));
    Put(mesh.normals, first + j, normal);
    // For n = 8 the order is 0 1 7 2 6 3 5 4, and reversed 0 7 1 6 2 5 3 4, which turns the
    // triangles round so that the cap faces the other way.
    const int distance = (j + 1) / 2;
    mesh.strips.push_back(first + ((j % 2 == 1) != isReversed ? distance : n - distance) % n);
  }
  mesh.stripLengths.push_back(n);
}

// Spheres.

void Snap(double& angle, double to) {
  if (std::abs(angle - to) <= 1e-6) angle = to;
}

// One closed line around the patch: three rows of four columns give 0 1 2 3 7 11 10 9 8 4 0. Its
// length is the size of the whole array, so no edge may have been added before.
void AddPatchEdge(Mesh::Arrays& mesh, int rows, int columns) {
  for (int j = 0; j < columns - 1; ++j) mesh.edges.push_back(j);
  for (int i = 0; i < rows - 1; ++i) mesh.edges.push_back(i * columns + columns - 1);
  for (int j = columns - 1; j > 0; --j) mesh.edges.push_back((rows - 1) * columns + j);
  for (int i = rows - 1; i >= 0; --i) mesh.edges.push_back(i * columns);
  mesh.edgeLengths.push_back(static_cast<int>(mesh.edges.size()));
}

// Measuring.

double MeasureSphere(const Mesh::Arrays& mesh, double radius) {
  const auto corner = [&](int i) { return GetVertex(mesh, mesh.strips.size() < 3 ? i : mesh.strips[i]); };
  double sides[3];
  for (int i = 0; i < 3; ++i) sides[i] = corner(i).DistanceTo(corner((i + 1) % 3));
  std::ranges::sort(sides);
  return radius - std::sqrt(radius * radius - sides[1] * sides[1] / 2);
}

}  // namespace

double ComputeUsualSag(double size, double radius) {
  constexpr double Least = 0.01;
  using Settings = QORGeomVisuTessParamHelper;
  const double accuracy =
      size > 0 ? Settings::GetComputed3DGeomAccuracy(size, 1) : Settings::Get3DFixedAccuracy();
  const double sag = std::max(Least, accuracy);
  // Comes after the lower bound and may go below it: radius 0.05 gives 0.005.
  return radius > 0 ? std::min(sag, radius / 10) : sag;
}

void ComputeSweepSag(SweepDescription& sweep, double size) {
  sweep.sag = GetSag(sweep.sag, size);
}

void ComputeSweepSag(SphereDescription& sphere, double size) {
  sphere.sag = GetSag(sphere.sag, size);
}

// Rounds the step down in place so that a whole number of steps fills the angle. A step is at most
// an eighth of a turn and there are at least three: a quarter turn with step Pi gives 3 steps of
// Pi / 6, a full turn at least 8.
unsigned ComputeAngularSteps(double angle, double& step) {
  const double count = std::min<double>(std::max(3., std::ceil(angle / std::min(step, Pi / 4))), MaxVertices);
  step = angle / count;
  return static_cast<unsigned>(count);
}

void SampleArc(const QORMathAxis& axis, double minor, double major, double start, double end,
               std::vector<Point>& points, double sag) {
  // The step is reckoned for the radius minor + major, though the points lie at major.
  double step = GetStep(GetSag(sag, minor + major), minor + major);
  points.resize(ComputeAngularSteps(end - start, step));
  for (size_t k = 0; k < points.size(); ++k) {
    // There are at least three points, so the divisor isn't zero, and the first and last fall on
    // start and end.
    const double angle = start + k * (end - start) / (points.size() - 1);
    points[k] =
        axis.GetOrigin() +
        (axis.GetFirstDirection() * std::cos(angle) + axis.GetSecondDirection() * std::sin(angle)) * major;
  }
}

HRESULT ComputePolylineTangent(const std::vector<Point>& points, int i, const Vector& startDirection,
                               const Vector& endDirection, Vector& tangent, bool closed) {
  // A negative i becomes a huge number here and fails the same test as one past the end.
  const size_t count = points.size(), here = i;
  if (count < 2 || here >= count) return E_INVALIDARG;
  // The start direction points out of the line, hence the sign. It is used for closed lines too,
  // so they must supply it. Between two segments the unit directions are added, which halves the
  // bend whatever their lengths.
  if (here == 0)
    tangent = Unit(-startDirection);
  else if (here < count - 1 || closed)
    tangent = Unit(Unit(points[here - 1], points[here]) + Unit(points[here], points[(here + 1) % count]));
  else
    tangent = endDirection;
  return S_OK;
}

Vector ComputePerpendicularDirection(const Vector& direction) {
  constexpr double Offset = 0.001;
  const double a = std::abs(direction.x), b = std::abs(direction.y), c = std::abs(direction.z);
  // The offset keeps this from being zero for a direction along an axis: (0,0,1) gives
  // (0.001,0.001,0), and the cross product is usable. Only a zero direction reaches the fallback
  // below.
  Vector other(a + Offset, b + Offset, c + Offset);
  other[c >= a && c >= b ? 2 : b >= a ? 1 : 0] = 0;
  const Vector across = direction ^ other;
  return across == Vector() ? Unit(0, 0, 1) : Unit(across);
}

HRESULT BuildSweptMesh(SweepDescription& sweep, Mesh::Arrays& mesh) {
  const size_t count = sweep.points.size();
  if (count < 2 || sweep.radii.size() != count || !IsFinite(sweep)) return E_FAIL;
  const double largest = std::ranges::max(sweep.radii);
  ComputeSweepSag(sweep, largest);
  double step = GetStep(sweep.sag, largest);
  const bool hasCaps = sweep.caps && !sweep.closed;
  const size_t rings = count + (hasCaps ? 2 : 0);
  // Shares the vertices that are allowed among the rings, caps included, but never goes below
  // eight per ring, even if the total then exceeds the limit.
  const size_t ringSize =
      std::min<size_t>(ComputeAngularSteps(2 * Pi, step), std::max(LeastRingSize, MaxVertices / rings));
  // Indices and counts are ints, three floats to a vertex.
  if (3 * rings * ringSize > INT_MAX) return E_FAIL;

  const int n = static_cast<int>(ringSize), k = static_cast<int>(count), last = (k - 1) * n;
  SetVertexCount(mesh, rings * n);
  mesh.strips.reserve((count - !sweep.closed) * (2 * n + 2) + (hasCaps ? 2 * n : 0));
  PutRings(sweep, n, mesh);
  // Three points give two bands when open and three when closed, the last one leading back to ring
  // 0.
  for (int i = 0; i < k - !sweep.closed; ++i) AddBand(mesh, i * n, (i + 1) % k * n, n, n + 1);
  if (sweep.closed) return S_OK;
  PutEndNormals(sweep, 0, 1, n, mesh);
  PutEndNormals(sweep, k - 1, k - 2, n, mesh);
  if (hasCaps) {
    // The copied rings lie behind those of the sweep, at k * n and (k + 1) * n. The second is
    // reversed because the two caps face opposite ways.
    AddCap(mesh, 0, k * n, n, sweep.startDirection, false);
    AddCap(mesh, last, (k + 1) * n, n, sweep.endDirection, true);
  }
  mesh.edges.reserve(2 * n + 2);
  for (const int ring : {0, last}) AddCircleEdge(mesh, ring, n);
  return S_OK;
}

// Longitude turns from the first direction to the second; latitude Pi / 2 gives the third
// direction.
Vector SphereDescription::GetNormal(double longitude, double latitude) const {
  return (axis.GetFirstDirection() * std::cos(longitude) + axis.GetSecondDirection() * std::sin(longitude)) *
             std::cos(latitude) +
         axis.GetThirdDirection() * std::sin(latitude);
}

HRESULT BuildSphereMesh(SphereDescription& sphere, Mesh::Arrays& mesh) {
  Snap(sphere.longitudeStart, 0), Snap(sphere.longitudeEnd, 2 * Pi);
  Snap(sphere.latitudeStart, -Pi / 2), Snap(sphere.latitudeEnd, Pi / 2);
  const double width = sphere.longitudeEnd - sphere.longitudeStart,
               height = sphere.latitudeEnd - sphere.latitudeStart;
  // Put as a negated condition so that NaN fails as well. The sum tests all four numbers for being
  // finite at once.
  if (!(sphere.radius > 0 && width > 0 && height > 0 && QOR3DCanonical::IsFinite(sphere.axis) &&
        IsValidFloatParameter(sphere.radius + width + height + sphere.sag, true, true)))
    return E_FAIL;
  ComputeSweepSag(sphere, sphere.radius);
  // It is the diagonal of a cell that keeps the sag.
  double step = std::asin(std::min(GetStep(sphere.sag, sphere.radius) / std::numbers::sqrt2, 1.));
  while ((std::ceil(width / step) + 1) * (std::ceil(height / step) + 1) > MaxVertices) step *= 1.05;
  const int across = static_cast<int>(std::ceil(width / step)),
            down = static_cast<int>(std::ceil(height / step));
  // A full turn needs no repeated column, because AddBand wraps round. With step 0.5 a full turn
  // has 13 cells and 13 columns, a quarter turn 4 cells and 5 columns.
  const bool goesAround = width >= 2 * Pi;
  const int columns = goesAround ? across : across + 1, rows = down + 1;

  SetVertexCount(mesh, size_t(rows) * columns);
  for (int i = 0; i < rows; ++i) {
    // Rows run from the top latitude down. At a pole all columns use the same longitude, so their
    // vertices coincide exactly in spite of rounding.
    const bool isPole =
        (i == 0 && sphere.latitudeEnd == Pi / 2) || (i == down && sphere.latitudeStart == -Pi / 2);
    for (int j = 0; j < columns; ++j) {
      const Vector normal = sphere.GetNormal(sphere.longitudeStart + (isPole ? 0 : j) * width / across,
                                             sphere.latitudeEnd - i * height / down);
      Put(mesh.normals, i * columns + j, normal);
      Put(mesh.vertices, i * columns + j, sphere.axis.GetOrigin() + normal * sphere.radius);
    }
  }
  mesh.strips.reserve(size_t(down) * (2 * across + 2));
  for (int i = 0; i < down; ++i) AddBand(mesh, i * columns, (i + 1) * columns, columns, across + 1);
  if (!goesAround) {
    AddPatchEdge(mesh, rows, columns);
  } else if (height >= Pi) {
    // Joins the bands into one strip. Each ends on the vertex where the next begins and has an
    // even number of indices, so the seams add only triangles without area and the winding is
    // kept.
    mesh.stripLengths = std::vector{static_cast<int>(mesh.strips.size())};
  } else {
    for (const int row : {0, down}) AddCircleEdge(mesh, row * columns, columns);
  }
  return S_OK;
}

HRESULT BuildCuboidMesh(const Point& corner, const Vector& u, const Vector& v, const Vector& w,
                        Mesh::Arrays& mesh) {
  const Point opposite = corner + u + v + w;
  if (!QOR3DCanonical::IsFinite(opposite)) return E_FAIL;
  // Every side has its own four vertices, as its normal differs from that of its neighbours. The
  // last three start from the opposite corner with reversed vectors.
  const struct {
    Point origin;
    Vector a, b, outward;
  } sides[] = {{corner, u, v, -w},    {corner, u, w, -v},    {corner, v, w, -u},
               {opposite, -u, -v, w}, {opposite, -u, -w, v}, {opposite, -v, -w, u}};
  SetVertexCount(mesh, 4 * std::size(sides));
  for (int first = 0; const auto& [origin, a, b, outward] : sides) {
    for (int i = 0; i < 4; ++i) {
      Put(mesh.vertices, first + i, origin + a * (i % 2) + b * (i / 2));
      Put(mesh.normals, first + i, Unit(outward));
    }
    // The sides alternate in whether a ^ b points outward or inward. Swapping the middle two
    // indices on even sides makes all of them wind alike.
    const int odd = first / 4 % 2;
    mesh.strips.insert(mesh.strips.end(), {first, first + 2 - odd, first + 1 + odd, first + 3});
    first += 4;
  }
  mesh.stripLengths.assign(std::size(sides), 4);
  // Around both ends, and the four edges along w.
  mesh.edges = {0, 1, 3, 2, 0, 12, 13, 15, 14, 12, 4, 6, 5, 7, 18, 16, 9, 11};
  // Two loops of four corners plus the closing one, then four pairs: 18 indices, as many as above.
  mesh.edgeLengths = {5, 5, 2, 2, 2, 2};
  return S_OK;
}

double ComputeMeshSAG(QOR3DCanonicalRep& rep) {
  if (rep.GetCanonicalType() == QOR3DCanonicalCuboid) return 0;
  Mesh* found;
  rep.GetMesh(found);
  const QORHolder<Mesh> mesh(found);
  // Nine floats are the three vertices that a measurement needs.
  if (mesh && mesh->GetArrays().vertices.size() >= 9) {
    const Mesh::Arrays& arrays = mesh->GetArrays();
    double radius;
    if (const auto* const sphere = QORSysDynamicCast<QOR3DCanonicalSphereRep>(&rep))
      return sphere->GetRadius(radius), MeasureSphere(arrays, radius);
    if (const auto* const patch = QORSysDynamicCast<QOR3DCanonicalPartialSphereRep>(&rep))
      return patch->GetRadius(radius), MeasureSphere(arrays, radius);
    SweepDescription sweep;
    if (const auto* const swept = dynamic_cast<QOR3DCanonicalSweptRep*>(&rep);
        swept && SUCCEEDED(swept->Describe(sweep))) {
      // The middle of the first chord of the first ring; how far it falls short of the radius is
      // the sag. Radius 10 with 8 sides gives about 0.76.
      const Point middle = GetVertex(arrays, 0) + (GetVertex(arrays, 1) - GetVertex(arrays, 0)) / 2;
      return std::abs(sweep.radii[0] - middle.DistanceTo(sweep.points[0]));
    }
  }
  return ComputeUsualSag();
}

HRESULT ComputeCircleThroughThreePoints(const Point& p0, const Point& p1, const Point& p2, Point& center,
                                        double& radius) {
  const Vector a = p1 - p0, b = p2 - p0;
  const double aa = a * a, bb = b * b, ab = a * b;
  // The divisor is the square of the length of a ^ b, so the points must not lie in a line. For
  // (0,0,0), (2,0,0) and (0,2,0), k is 1/32, both factors are 0.5 and the center is (1,1,0).
  const auto k = static_cast<float>(0.5 / (aa * bb - ab * ab));
  center = p0 + a * static_cast<float>(k * bb * (aa - ab)) + b * static_cast<float>(k * aa * (bb - ab));
  radius = p0.DistanceTo(center);
  return S_OK;
}

void ExtendBoxByPoint(Point& min, Point& max, const Point& point) {
  for (int k = 0; k < 3; ++k) {
    // Moves one float further out, so that rounding to float can't leave the point outside the
    // box.
    min[k] = std::min<double>(min[k], std::nextafter(static_cast<float>(point[k]), -FLT_MAX));
    max[k] = std::max<double>(max[k], std::nextafter(static_cast<float>(point[k]), FLT_MAX));
  }
}

void ExtendBoxByCircle(const Point& center, const Vector& normal, double radius, Point& min, Point& max) {
  // A circle reaches furthest along axes in its plane: with normal z and radius 2 the extent is
  // (2,2,0).
  const auto reach = [&](const Vector& axis) { return radius * std::sin(normal.GetAngleTo(axis)); };
  const Vector extent(reach({1, 0, 0}), reach({0, 1, 0}), reach({0, 0, 1}));
  ExtendBoxByPoint(min, max, center - extent);
  ExtendBoxByPoint(min, max, center + extent);
}

void ExtendBoxByArc(const Point& center, const Vector& u, const Vector& v, double radius, double start,
                    double end, Point& min, Point& max) {
  const auto add = [&](double angle) {
    if (angle >= start && angle <= end)
      ExtendBoxByPoint(min, max, center + (u * std::cos(angle) + v * std::sin(angle)) * radius);
  };
  add(start), add(end);
  for (int axis = 0; axis < 3; ++axis) {
    // This coordinate doesn't change along the arc, so the ends are enough.
    if (u[axis] == 0 && v[axis] == 0) continue;
    // Where the coordinate turns back, the tangent of the angle is v / u. Such angles recur every
    // half turn, and the five tried here cover arcs that lie between -2.5 Pi and 2.5 Pi.
    const double extreme = u[axis] == 0 ? -Pi / 2 : std::atan(v[axis] / u[axis]);
    for (int k = -2; k <= 2; ++k) add(extreme + k * Pi);
  }
}

bool IsValidFloatParameter(double value, bool allowNegative, bool allowZero) {
  // Tested as a float, since the mesh stores floats: 1e39 is finite as a double but fails. If
  // negative values are allowed, zero passes whatever allowZero says.
  const auto rounded = static_cast<float>(value);
  return std::isfinite(rounded) && (allowNegative || (allowZero ? rounded >= 0 : rounded > FLT_EPSILON));
}

bool IsFinite(const Point& point) {
  return IsFinite(Vector(point));
}

bool IsFinite(const Vector& vector) {
  // One test serves all three components, as an infinite or NaN component makes the norm so too.
  return IsValidFloatParameter(vector.Norm(), true, true);
}

bool IsFinite(const QORMathAxis& axis) {
  return IsFinite(axis.GetOrigin()) && IsFinite(axis.GetFirstDirection()) &&
         IsFinite(axis.GetSecondDirection()) && IsFinite(axis.GetThirdDirection());
}

}  // namespace QOR3DCanonical
