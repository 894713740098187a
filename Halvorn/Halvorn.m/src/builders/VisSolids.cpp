/*
 * Builds cones, cylinders, cuboids, parts of spheres, tori and tubes as displayable reps. Apart
 * from the hollow tube, which is a mesh in any case, the entry points at the end ask for a
 * canonical rep while the setting allows it, and fall back on a mesh if they get none. Cylinder
 * and torus meshes come from rep classes of their own; the others are put together in a Body. That
 * one needs its calls in order: vertices, faces, edges, then Finish, because the first face that
 * needs the shared vertex buffer fixes its contents.
 */
#include "builders/VisSolids.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <vector>

#include "Math/QORMathConstant.h"
#include "Math/QORTolerance.h"
#include "bounds/QORExtent.h"
#include "geometry/QORAngles.h"
#include "mesh/QORVizOptimizedVertexBuffer.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DPlanarFaceGP.h"
#include "sections/QORVisMeasurableGP.h"
#include "settings/SGUseCanonicalReps.h"
#include "shapes/QOR3DCanonicalMeshBuilders.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "shapes/QOR3DCylinderRep.h"
#include "shapes/QOR3DTorusRep.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

using Point = QORMathPoint;
using Vector = QORMathVector;
using Unit = QORMathDirection;
using QOR3DCanonical::FloatGreaterOrEqual;

constexpr QORGraphicAttributeSet LookOf(QORAttributeType type) {
  QORGraphicAttributeSet look;
  look.SetType(type);
  if (type == QORTypeEdge) {
    constexpr unsigned EdgeColor = 247;
    look.SetColor(EdgeColor);
    look.SetThickness(2);
  }
  return look;
}

// Steps in a turn, however small the sag. The vertices of a sphere grow with their square.
constexpr int MostRingSteps = 1 << 16, MostSphereSteps = 1 << 11;

// In single precision, which is what primitives store.
bool IsFinite(double value) {
  // A double can be finite and still too large: 1e39 becomes infinity as a float, and so is
  // refused.
  return std::isfinite(static_cast<float>(value));
}
using QOR3DCanonical::IsFinite;
// The using-declaration above puts the overloads for points, vectors and directions beside the one
// for numbers, so that one call can check a mixed list.
bool AreFinite(const auto&... values) {
  return (IsFinite(values) && ...);
}

// The test comes after the conversion to float, so a positive sag too small for one, such as
// 1e-50, counts as not given, like zero and negative ones.
float ChooseSag(double given, double size, double radius) {
  const auto sag = static_cast<float>(given);
  return sag > 0 ? sag : static_cast<float>(QOR3DCanonical::ComputeUsualSag(size, radius));
}

// Radius 5 with sag 7 gives 0.5, while a sag of 4.9 stays as it is.
float KeepBelowRadius(float sag, double radius) {
  return sag >= radius ? static_cast<float>(radius / 10) : sag;
}

QOR3DRep* WithSag(QOR3DCanonicalRep* shape, double sag) {
  if (shape) shape->SetGeomSag(static_cast<float>(sag));
  return shape;
}

// Rounds up, so that steps don't exceed the one asked for. Dividing in single precision swallows
// the rounding errors of doubles: a quotient of 4.0000000001 gives 4 steps and not 5. An empty
// angle gives 0.
int CountSteps(double angle, double step) {
  return static_cast<int>(std::ceil(static_cast<float>(angle) / static_cast<float>(step)));
}

int CountRingSteps(float sag, double radius) {
  return CountSteps(QOR2PI, std::clamp(QORGetChordAngle(sag, radius), QOR2PI / MostRingSteps, QORPIBY2));
}

Unit GetPerpendicular(const Unit& z) {
  const double least = std::sqrt(2 * QORGetDefaultTolerance().GetSquareEpsilon());
  return Unit(z ^ (std::abs(z.x) >= least ? QORMathJ : std::abs(z.y) >= least ? QORMathK : QORMathI));
}

Vector GetRadial(const Vector& x, const Vector& y, double angle) {
  return x * std::cos(angle) + y * std::sin(angle);
}

// x must be perpendicular to z; angles then count from x and turn counterclockwise about z. A
// radius of 0 stands for the tip of a cone.
struct Disc {
  Vector GetRadial(double angle) const { return ::GetRadial(x, Unit(z ^ x), angle); }

  Point center;
  Unit x, z;
  double radius;
};

// Vertex numbers from the first at equal steps, and the first again.
std::vector<int> MakeLoop(int first, int step, int count) {
  // From 1 in steps of 2 with count 3: 1, 3, 5, 1.
  std::vector<int> loop;
  for (int i = 0; i <= count; ++i) loop.push_back(first + i % count * step);
  return loop;
}

// The strip between two lines of equal length.
std::vector<int> MakeBand(const std::vector<int>& first, const std::vector<int>& second) {
  std::vector<int> strip;
  for (size_t i = 0; i < first.size(); ++i) strip.insert(strip.end(), {first[i], second[i]});
  return strip;
}

// The strip across a ring of consecutive vertices: from both ends in turn, starting with the last or the
// first.
std::vector<int> MakeCap(int first, int count, bool startsWithLast) {
  // Six vertices from 0 give 5, 0, 4, 1, 3, 2 when starting with the last, and 0, 5, 1, 4, 2, 3
  // otherwise. The two wind in opposite ways, for caps that face opposite ways.
  std::vector<int> strip;
  for (int i = 0; i < count; ++i)
    strip.push_back(first + ((i % 2 == 0) == startsWithLast ? count - 1 - i / 2 : i / 2));
  return strip;
}

// A surfacic rep in the making: first all vertices, then faces, then edges.
class Body {
 public:
  explicit Body(QORAttributeType type = QORTypeVolume) : _look(LookOf(type)) {}

  // Has to come before the first AddFace or AddPlanarFace: NeedBuffer counts the vertices at that
  // moment, and the buffer would lack later ones.
  void AddVertex(const Point& position, const Vector& normal) {
    for (int k = 0; k < 3; ++k) {
      _positions.push_back(static_cast<float>(position[k]));
      _normals.push_back(static_cast<float>(normal[k]));
    }
  }

  // Of strips of one length.
  QOR3DFaceGP* AddFace(std::vector<int> strips, int stripCount = 1) {
    const std::vector<int> lengths(stripCount, static_cast<int>(strips.size()) / stripCount);
    return Add(new QOR3DFaceGP(NeedBuffer(), nullptr, 0, AsOffsets(strips), stripCount, lengths.data(),
                               nullptr, 0, nullptr, nullptr));
  }

  QOR3DFaceGP* AddPlanarFace(std::vector<int> strip, const Vector& normal) {
    const int length = static_cast<int>(strip.size());
    const QORMathVectorf single(normal);
    return Add(new QOR3DPlanarFaceGP(NeedBuffer(), &single.x, nullptr, 0, AsOffsets(strip), 1, &length,
                                     nullptr, 0, nullptr));
  }

  QOR3DFaceGP* Add(QOR3DFaceGP* face) {
    // One failure, or a rep that couldn't be created, clears _isWhole for good. AddEdge and Finish
    // look at that flag, so a solid that lacks a face isn't handed out.
    if (!_rep || FAILED(_rep->AddGeomFace(face, QORAllocateAttributes(_look)))) {
      _isWhole = false;
      return nullptr;
    }
    return face;
  }

  // Through vertices of the first face.
  QOR3DEdgeGP* AddEdge(QOR3DFaceGP* first, QOR3DFaceGP* second, std::vector<int> line) {
    // After a failure the faces, or _rep itself, may be null. An edge that can't be added is
    // different: it yields null, but the solid is still finished without it.
    if (!_isWhole) return nullptr;
    auto* const edge = new QOR3DEdgeGP(first, second, AsOffsets(line), static_cast<int>(line.size()));
    return SUCCEEDED(_rep->AddGeomElt(QORInternalSharpeEdge, edge, nullptr)) ? edge : nullptr;
  }

  // Takes effect in a body without a shared buffer, such as that of a cuboid; otherwise Finish
  // works the sphere out from the vertices.
  void SetSphere(const QOR3DBoundingSphere& sphere) { _sphere = sphere; }

  // Null when a face is missing.
  QOR3DRep* Finish(float sag) {
    if (!_isWhole) return nullptr;
    if (_rep->GeomNumberOfElt(QORInternalSharpeEdge) > 0)
      _rep->SetGeomEltAttribut(QORInternalSharpeEdge, 0, LookOf(QORTypeEdge));
    _rep->SetGraphicAttributeSet(_look);
    if (_buffer) _rep->SetVertexBuffer(_buffer.get());
    _rep->SetEditMode(0);
    _rep->SetGeomSag(sag);
    _rep->SetBoundingElement(_buffer ? GetSphere() : _sphere);
    return _rep.release();
  }

 private:
  // Primitives count in floats, not vertices: vertex 5 starts at 15. The vector is changed in
  // place, and a second pass would multiply again, which is why the callers take theirs by value.
  static const int* AsOffsets(std::vector<int>& vertices) {
    for (int& vertex : vertices) vertex *= 3;
    return vertices.data();
  }

  // In the middle of the box, where that of a round solid is.
  QOR3DBoundingSphere GetSphere() const {
    QORExtent box;
    for (size_t i = 0; i < _positions.size(); i += 3) box.Add(Point(&_positions[i]));
    // Narrowed to float before distances are taken, as this is the centre that the sphere will
    // have. Measured from the unrounded middle, the radius could miss a vertex.
    const QORMathPointf middle(box.min + (box.max - box.min) / 2);
    double radius = 0;
    for (size_t i = 0; i < _positions.size(); i += 3)
      radius = std::max(radius, Point(middle).DistanceTo(Point(&_positions[i])));
    // Conversion to float may round the radius down; the next larger float makes up for that.
    QOR3DBoundingSphere sphere(middle,
                               std::nextafter(static_cast<float>(radius), std::numeric_limits<float>::max()));
    sphere.SetBox(box.min, box.max);
    return sphere;
  }

  QORVizVertexBuffer* NeedBuffer() {
    const auto count = static_cast<unsigned>(_positions.size() / 3);
    if (!_buffer)
      _buffer.reset(new QORVizOptimizedMutableVertexBuffer(count, count, _positions.data(), _normals.data(),
                                                           nullptr, 0, nullptr, nullptr));
    return _buffer.get();
  }

  const QORGraphicAttributeSet _look;
  std::vector<float> _positions, _normals;
  QORHolder<QORVizVertexBuffer> _buffer;
  QORHolder<QORSurfacicRep> _rep{QORSurfacicRep::CreateRep()};
  QOR3DBoundingSphere _sphere;
  bool _isWhole = true;
};

void AttachConeSideGeometry(QOR3DFaceGP* side, const Disc& a, const Disc& b) {
  // With equal radii the apex would be infinitely far away, and the division below one by zero.
  if (a.radius == b.radius) {
    QORVisMeasurableGP(side).SetCylinder(a.center, b.center - a.center, a.radius);
    return;
  }
  const Disc &wide = a.radius > b.radius ? a : b, &narrow = a.radius > b.radius ? b : a;
  // Leads from the apex to the wide end, by similar triangles. Radii 3 and 1 at a distance of 4
  // give 4 / (1 - 1/3) = 6, so the narrow end is 2 from the apex. The half-angle is then atan(3 /
  // 6), about 26.6 degrees.
  const Vector fromApex = (wide.center - narrow.center) / (1 - narrow.radius / wide.radius);
  QORVisMeasurableGP(side).SetCone(wide.center - fromApex, fromApex,
                                   std::atan(wide.radius / fromApex.Norm()) * QORRadianToDegree);
}

// The z of both discs leads from the first to the second.
QOR3DRep* BuildConeBetweenAxes(const Disc& a, const Disc& b, double givenSag) {
  const Vector axis = b.center - a.center;
  const double radius = std::max(a.radius, b.radius);
  // Refuses discs that face against the axis, and a cone with two tips.
  if (a.z * axis < 0 || b.z * axis < 0 || radius == 0) return nullptr;
  const float sag = KeepBelowRadius(ChooseSag(givenSag, std::hypot(axis.Norm() / 2, radius), radius), radius);
  // Both rings get the same count, taken from the wider one, since MakeBand pairs their vertices.
  const int n = CountRingSteps(sag, radius);

  Body body;
  for (const Disc& disc : {a, b}) {
    for (int i = 0; i < n; ++i) {
      // The rings turn backwards about z, so that the band from the first to the second disc faces
      // outwards. The first disc has vertices 0 to n - 1, the second n to 2n - 1; a tip has n as
      // well, at one point but with different normals.
      const Vector radial = disc.GetRadial(-i * QOR2PI / n);
      body.AddVertex(disc.center + radial * disc.radius, radial);
    }
  }
  QOR3DFaceGP* const side = body.AddFace(MakeBand(MakeLoop(0, 1, n), MakeLoop(n, 1, n)));
  // Slanted ends cut no circular cone or cylinder, so such a side stays without exact geometry.
  if (a.z.IsParallel(b.z) && axis.IsParallel(a.z)) AttachConeSideGeometry(side, a, b);
  const auto close = [&](const Disc& disc, int first, const Unit& normal) {
    // A tip has neither cap nor edge. For the others, the first disc faces against its z and the
    // second along it, hence the different starts of MakeCap and the signs in the calls below.
    if (disc.radius == 0) return;
    QOR3DFaceGP* const cap = body.AddPlanarFace(MakeCap(first, n, first == 0), normal);
    QORVisMeasurableGP(body.AddEdge(side, cap, MakeLoop(first, 1, n)))
        .SetCircle(disc.center, normal, disc.radius);
  };
  close(a, 0, -a.z);
  close(b, n, b.z);
  return body.Finish(sag);
}

QOR3DRep* BuildCuboid(const Point& corner, const Vector& u, const Vector& v, const Vector& w,
                      bool isLeftHanded) {
  const Point opposite = corner + u + v + w;
  const struct {
    Point corner;
    Vector a, b;
  } sides[] = {{corner, w, v},     {corner, u, w},     {corner, v, u},
               {opposite, -v, -w}, {opposite, -w, -u}, {opposite, -u, -v}};
  Body body;
  std::vector<QOR3DFaceGP*> faces;
  // The sides are listed for a right-handed system, in which a ^ b points outwards. In a
  // left-handed one it would point inwards, and swapping a and b turns it round.
  for (auto [c, a, b] : sides) {
    if (isLeftHanded) std::swap(a, b);
    const QORMathPointf points[] = {QORMathPointf(c), QORMathPointf(c + a), QORMathPointf(c + b),
                                    QORMathPointf(c + a + b)};
    const QORMathVectorf normal(Unit(a ^ b));
    constexpr int Strip[] = {0, 3, 6, 9}, Length = std::size(Strip);
    // The points live for one turn of the loop, so the face is told to copy them. Having its own
    // four, it needs no shared buffer.
    faces.push_back(
        body.Add(new QOR3DPlanarFaceGP(&points[0].x, 3 * Length, &normal.x, nullptr, 0, Strip, 1, &Length,
                                       nullptr, 0, nullptr, nullptr, 3, QORCopyArrays, nullptr, nullptr)));
  }
  // Two faces, and two vertices of the first: its corner, the ends of its sides, or the one across.
  const int a = isLeftHanded ? 2 : 1, b = 3 - a;
  // The first row is the edge from the corner along w, shared by the first two sides. A swap in
  // the loop above exchanges vertices 1 and 2 of a side, and a and b follow it, so the table holds
  // for both hands.
  const int edges[][4] = {{0, 1, 0, a}, {0, 2, 0, b}, {0, 4, b, 3}, {0, 5, a, 3}, {3, 1, a, 3}, {3, 2, b, 3},
                          {3, 4, 0, b}, {3, 5, 0, a}, {2, 1, 0, b}, {2, 4, a, 3}, {5, 1, 3, b}, {5, 4, 0, a}};
  for (const auto& [first, second, from, to] : edges) body.AddEdge(faces[first], faces[second], {from, to});
  // Those of a skew cuboid differ.
  const double diagonal =
      std::max({(u + v + w).Norm(), (u + v - w).Norm(), (u - v + w).Norm(), (u - v - w).Norm()});
  // The four diagonals cross in the middle, so half of the longest reaches the farthest corner.
  body.SetSphere({QORMathPointf(corner + (opposite - corner) / 2), static_cast<float>(diagonal / 2)});
  return body.Finish(0);
}

QOR3DRep* BuildSphere(const QORMathAxis& axis, double radius, double west, double east, double south,
                      double north, double givenSag) {
  // The exact comparisons work because the caller clamps the angles: a range that covers the
  // limits ends precisely on them. Longitudes from 1 to 1 + 2π become 1 to 2π, which isn't closed.
  const bool isClosed = east - west == QOR2PI, isWhole = isClosed && north - south == QORPI;
  const float sag = KeepBelowRadius(ChooseSag(givenSag, radius, radius), radius);
  // The sag is that of the diagonal of a cell.
  const double sine = static_cast<float>(QORGetChordAngle(sag, radius)) / std::numbers::sqrt2;
  // A chord angle of 0.2 for the diagonal gives a sine of 0.141 and a step of 0.142, hence 45
  // steps and 23 bands for a whole sphere. Capping the sine at 1 keeps asin defined for a coarse
  // sag; the step is then a quarter turn.
  const double step = std::max(std::asin(std::min(sine, 1.)), QOR2PI / MostSphereSteps);
  const int steps = CountSteps(east - west, step), bands = CountSteps(north - south, step);
  // Happens for an empty range, such as longitudes 7 to 8, which are both clamped to 2π.
  if (steps <= 0 || bands <= 0) return nullptr;

  const Vector x = axis.GetFirstDirection(), y = axis.GetSecondDirection(), z = axis.GetThirdDirection();
  // A closed ring uses its first column again as its last; an open one needs an extra column for
  // its east end.
  const int columns = isClosed ? steps : steps + 1;
  Body body(isWhole ? QORTypeVolume : QORTypeSkin);
  for (int j = 0; j <= bands; ++j) {
    for (int i = 0; i < columns; ++i) {
      // The inner call finds the direction on the equator, the outer one tilts it towards z. Rows
      // lead from north to south, and row j starts at vertex j * columns.
      const Vector normal = GetRadial(GetRadial(x, y, west + i * (east - west) / steps), z,
                                      north - j * (north - south) / bands);
      body.AddVertex(axis.GetOrigin() + normal * radius, normal);
    }
  }
  // A left-handed system would turn the sphere inside out.
  const bool isLeftHanded = (x ^ y) * z < 0;
  std::vector<int> strips;
  for (int j = 0; j < bands; ++j) {
    for (int i = 0; i <= steps; ++i) {
      // The remainder leads a closed ring back to column 0; in an open one it changes nothing.
      const int column = (isLeftHanded ? steps - i : i) % columns;
      strips.insert(strips.end(), {j * columns + column, (j + 1) * columns + column});
    }
  }
  // Bands of a whole sphere can be joined into one strip: each ends in column 0, where the next
  // begins, so the joints are triangles without area. An open band ends in another column, and
  // joining would draw triangles across the sphere.
  QORVisMeasurableGP(body.AddFace(std::move(strips), isWhole ? 1 : bands))
      .SetSphere(axis.GetOrigin(), radius);
  return body.Finish(sag);
}

}  // namespace

QOR3DRep* CreateVis3DCone(const Point& first, const Point& second, double firstRadius, double secondRadius,
                          double sag) {
  // Points from the second centre to the first, and so out of the solid at the first disc; its
  // opposite does so at the second.
  const Unit outwards(second, first);
  return CreateVis3DCone(first, outwards, second, -outwards, firstRadius, secondRadius, sag);
}

QOR3DRep* CreateVis3DCone(const Point& first, const Unit& firstNormal, const Point& second,
                          const Unit& secondNormal, double firstRadius, double secondRadius, double sag) {
  if (!AreFinite(first, firstNormal, second, secondNormal, firstRadius, secondRadius, sag)) return nullptr;
  if (firstRadius < 0 || secondRadius < 0) return nullptr;
  const Vector axis = second - first;
  // Both z lead from first to second, so the first normal is reversed. The normal of a tip has no
  // meaning, and the axis replaces it.
  const Unit firstZ = firstRadius > 0 ? -firstNormal : Unit(axis);
  const Unit secondZ = secondRadius > 0 ? secondNormal : Unit(axis);
  // Canonical shapes have no slanted ends.
  if (SGUseCanonicalReps::VisBasicCreation() && axis.IsParallel(firstZ) && axis.IsParallel(secondZ)) {
    QOR3DCanonicalRep* rep;
    // Compared as floats: radii of 1 and 1.00000000001 make a cylinder.
    if (static_cast<float>(firstRadius) == static_cast<float>(secondRadius))
      rep = QOR3DCanonicalCylinderRep::CreateRep(first, second, firstRadius);
    else
      rep = QOR3DCanonicalConeRep::CreateRep(first, second, firstRadius, secondRadius);
    if (rep) return WithSag(rep, sag);
  }
  // Both rings start in one plane with the axis, and on the same side of it.
  const Unit firstX = GetPerpendicular(firstZ);
  // Perpendicular to the plane of the axis and firstX. Its product with secondZ lies in that plane
  // and in the second disc, so the band isn't twisted. That product would vanish if the two were
  // parallel, hence the test.
  const Vector across = axis ^ firstX;
  if (across.IsParallel(secondZ)) return nullptr;
  return BuildConeBetweenAxes({first, firstX, firstZ, firstRadius},
                              {second, Unit(across ^ secondZ), secondZ, secondRadius}, sag);
}

QOR3DRep* CreateVis3DCylinder(const Point& first, const Point& second, double radius, double sag) {
  if (!AreFinite(first, second, radius, sag)) return nullptr;
  if (SGUseCanonicalReps::VisBasicCreation())
    if (auto* rep = QOR3DCanonicalCylinderRep::CreateRep(first, second, radius)) return WithSag(rep, sag);
  if (radius <= 0) return nullptr;
  const float chosen = ChooseSag(sag, std::hypot(first.DistanceTo(second) / 2, radius), radius);
  QOR3DCylinderRep* const rep = QOR3DCylinderRep::CreateRep(QORMathPointf(first), QORMathPointf(second),
                                                            static_cast<float>(radius), &chosen);
  if (rep) QORVisMeasurableGP(rep->GetGeomElement(0)).SetCylinder(first, second - first, radius);
  return rep;
}

QOR3DRep* CreateVis3DCuboid(const Point& corner, const Vector& u, const Vector& v, const Vector& w) {
  if (!AreFinite(corner, u, v, w)) return nullptr;
  // For I, J and -K the product is -1. Exchanging u and v changes its sign but keeps the same
  // eight corners. A flat cuboid gives 0 and passes as right-handed.
  const bool isLeftHanded = (u ^ v) * w < 0;
  // A canonical cuboid is right-handed, wherever its third edge points.
  if (SGUseCanonicalReps::VisBasicCreation())
    if (QOR3DRep* rep =
            QOR3DCanonicalCuboidRep::CreateRep(corner, isLeftHanded ? v : u, isLeftHanded ? u : v, w))
      return rep;
  return BuildCuboid(corner, u, v, w, isLeftHanded);
}

QOR3DRep* CreateVis3DSphere(const QORMathAxis& axis, double radius, double longitudeStart,
                            double longitudeEnd, double latitudeStart, double latitudeEnd, double sag) {
  if (!AreFinite(axis.GetOrigin(), axis.GetFirstDirection(), axis.GetSecondDirection(),
                 axis.GetThirdDirection(), radius, longitudeStart, longitudeEnd, latitudeStart, latitudeEnd,
                 sag))
    return nullptr;
  if (SGUseCanonicalReps::VisBasicCreation()) {
    QOR3DCanonicalRep* rep;
    if (FloatGreaterOrEqual(longitudeEnd - longitudeStart, QOR2PI) &&
        FloatGreaterOrEqual(latitudeEnd - latitudeStart, QORPI))
      rep = QOR3DCanonicalSphereRep::CreateRep(axis.GetOrigin(), radius);
    else
      rep = QOR3DCanonicalPartialSphereRep::CreateRep(axis, radius, longitudeStart, longitudeEnd,
                                                      latitudeStart, latitudeEnd);
    if (rep) return WithSag(rep, sag);
  }
  if (radius <= 0) return nullptr;
  // The names refer to the parameters themselves, as std::minmax returns references. Angles may
  // come in either order here.
  const auto [west, east] = std::minmax(longitudeStart, longitudeEnd);
  const auto [south, north] = std::minmax(latitudeStart, latitudeEnd);
  return BuildSphere(axis, radius, std::clamp(west, 0., QOR2PI), std::clamp(east, 0., QOR2PI),
                     std::clamp(south, -QORPIBY2, QORPIBY2), std::clamp(north, -QORPIBY2, QORPIBY2), sag);
}

QOR3DRep* CreateVis3DTorus(const QORMathAxis& axis, double majorRadius, double minorRadius, double startAngle,
                           double endAngle, double sag) {
  const Point center = axis.GetOrigin();
  const Unit x = axis.GetFirstDirection(), y = axis.GetSecondDirection(), z = axis.GetThirdDirection();
  if (SGUseCanonicalReps::VisBasicCreation()) {
    QOR3DCanonicalRep* rep;
    // A partial canonical torus starts at its first direction, so the system is turned about z by
    // startAngle: from π/2 to π, the directions become y and -x and the sweep π/2. Mind the radii:
    // canonical reps take the minor one first, the mesh below the major one.
    if (FloatGreaterOrEqual(endAngle - startAngle, QOR2PI))
      rep = QOR3DCanonicalTorusRep::CreateRep(center, z, minorRadius, majorRadius);
    else
      rep = QOR3DCanonicalPartialTorusRep::CreateRep(
          {center, Unit(GetRadial(x, y, startAngle)), Unit(GetRadial(y, -x, startAngle)), z}, minorRadius,
          majorRadius, static_cast<float>(endAngle - startAngle));
    if (rep) return WithSag(rep, sag);
  }
  QOR3DTorusRep* const rep =
      QOR3DTorusRep::CreateRep(axis, majorRadius, minorRadius, startAngle, endAngle, sag);
  if (!rep) return nullptr;
  QORVisMeasurableGP(rep->GetGeomElement(0)).SetTorus(center, z, majorRadius, minorRadius);
  rep->SetGraphicAttributeSet(LookOf(QORTypeVolume));
  return rep;
}

QOR3DRep* CreateVis3DTube(const Point& base, const Vector& axis, double radius1, double radius2,
                          double givenSag) {
  const auto [inner, outer] = std::minmax(radius1, radius2);
  // Equal radii leave no wall, and an axis of length 0 has no direction.
  if (!AreFinite(base, axis, radius1, radius2, givenSag) || inner < 0 || inner == outer || axis.Norm() == 0)
    return nullptr;
  const Point top = base + axis;
  if (inner == 0) return CreateVis3DCylinder(base, top, outer, givenSag);
  const float sag = KeepBelowRadius(ChooseSag(givenSag, std::hypot(axis.Norm() / 2, outer), inner), outer);
  const int n = CountRingSteps(sag, outer);

  const Unit z(axis);
  // Serves both ends, as its radials don't depend on the centre.
  const Disc disc{base, GetPerpendicular(z), z, outer};
  Body body;
  // Base vertices come as outer, inner and top ones as inner, outer. With n = 4, the base has the
  // outer 0, 2, 4, 6 and the inner 1, 3, 5, 7; the top has the inner 8 to 14 and the outer 9 to
  // 15. The loops below rely on that. Inner normals point into the hole.
  for (const bool isTop : {false, true}) {
    for (int i = 0; i < n; ++i) {
      const Vector radial = disc.GetRadial(i * QOR2PI / n);
      for (const bool isInner : {isTop, !isTop})
        body.AddVertex((isTop ? top : base) + radial * (isInner ? inner : outer), isInner ? -radial : radial);
    }
  }
  const std::vector<int> baseOuter = MakeLoop(0, 2, n), baseInner = MakeLoop(1, 2, n),
                         topInner = MakeLoop(2 * n, 2, n), topOuter = MakeLoop(2 * n + 1, 2, n);
  // These rings turn forwards about z, unlike those of a cone, so the outside band has to start at
  // the top and the inside one at the base for their fronts to face away from the wall.
  QOR3DFaceGP* const inside = body.AddFace(MakeBand(baseInner, topInner));
  QOR3DFaceGP* const outside = body.AddFace(MakeBand(topOuter, baseOuter));
  QOR3DFaceGP* const baseFace = body.AddPlanarFace(MakeBand(baseOuter, baseInner), -z);
  QOR3DFaceGP* const topFace = body.AddPlanarFace(MakeBand(topInner, topOuter), z);
  QORVisMeasurableGP(inside).SetCylinder(base, axis, inner);
  QORVisMeasurableGP(outside).SetCylinder(base, axis, outer);
  // The flat faces come first, as an edge takes its vertices from its first face.
  QORVisMeasurableGP(body.AddEdge(topFace, inside, topInner)).SetCircle(top, axis, inner);
  QORVisMeasurableGP(body.AddEdge(topFace, outside, topOuter)).SetCircle(top, axis, outer);
  QORVisMeasurableGP(body.AddEdge(baseFace, outside, baseOuter)).SetCircle(base, axis, outer);
  QORVisMeasurableGP(body.AddEdge(baseFace, inside, baseInner)).SetCircle(base, axis, inner);
  return body.Finish(sag);
}
