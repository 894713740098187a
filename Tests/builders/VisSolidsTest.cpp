/*
 * Compares solids built from points, radii and angles with values from closed formulas. The first
 * test takes every solid in its table, with canonical creation off and on, through Measure, which
 * sums area, volume and centroid over the triangles relative to P. The tests of exact geometry,
 * edges and sags look inside the mesh itself, so they hold a Meshes object while they build and
 * reach the body through BodyOf. The last test expects null for input that bounds no solid.
 */
#include <cmath>
#include <functional>
#include <gtest/gtest.h>
#include <set>

#include "Math/QORMathConstant.h"
#include "builders/VisSolids.h"
#include "builders/VisStreamlineHelper.h"
#include "exchange/RoundTrip.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "sections/QORVisMeasurableGP.h"
#include "settings/SGUseCanonicalReps.h"
#include "shapes/QOR3DCanonicalRep.h"
#include "shapes/QOR3DCanonicalRepConverter.h"
#include "shapes/QOR3DCurvedPipeRep.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

using Point = QORMathPoint;
using Vector = QORMathVector;
using Unit = QORMathDirection;

constexpr double Sag = 0.02, Pi = QORPI;
constexpr Point P(10, -20, 30);
// Each triple has length 3 before it is made a unit vector, and X ^ Y = Z, so the frame is
// right-handed. It is parallel to no coordinate axis, so swapped or ignored axes change the
// results.
const Unit X(2, -2, 1), Y(2, 1, -2), Z(1, 2, 2);
// With Z = (1, 2, 2) / 3 this is (20, 0, 50).
const Point Q = P + Z * 30;
const QORMathAxis Axis(P, X, Y, Z), LeftHanded(P, X, Y, -Z);

struct Measures {
  double area = 0, volume = 0;  // the volume as seen from P
  // opening sums the area vectors, which cancel out on a closed surface. moment sums centroids
  // weighted by volume, so moment / volume is the centroid relative to P.
  Vector opening, moment;
};

// Adds one body to sum, taking each triangle as the base of a tetrahedron with its apex at P.
void Measure(QORSurfacicRep& body, const QOR3DBoundingSphere& sphere, Measures& sum) {
  for (int f = 0; f < body.GeomNumberOfFaces(); ++f) {
    int allocated, floats, normalFloats, count, stripCount, fanCount;
    const float *points, *normals;
    const int *triangles, *strips, *lengths, *unused;
    body.GeomFace(f)->GetReadOnly(&allocated, &points, &floats, &normals, &normalFloats, &triangles, &count,
                                  &strips, &stripCount, &lengths, &unused, &fanCount, &unused);
    const auto add = [&](int i, int j, int k) {
      // Indices count floats, not points: index 6 is the third point.
      const Vector a = Point(points + i) - P, b = Point(points + j) - P, c = Point(points + k) - P;
      const Vector area = ((b - a) ^ (c - a)) / 2;
      sum.area += area.Norm(), sum.opening += area;
      // The volume is signed, negative where a triangle faces P, so the far and near sides of a
      // solid subtract correctly. The divisor is 4 because P, the fourth corner, is the origin.
      sum.volume += a * area / 3, sum.moment += (a + b + c) / 4 * (a * area / 3);
      // Three normal floats mean one normal for the whole face. The bound lies just below zero so
      // that slivers with almost no area pass.
      EXPECT_GT(area * Vector(normals + (normalFloats == 3 ? 0 : i)), -1e-3);
      EXPECT_LE((P + a).DistanceTo(sphere.GetCenter()), 1.001 * sphere.GetRadius());
    };
    for (const int* t = triangles; t < triangles + 3 * count; t += 3) add(t[0], t[1], t[2]);
    // Every second triangle of a strip is wound the other way, so its first two corners are
    // swapped: i = 1 gives strips[2], strips[1], strips[3].
    for (int s = 0; s < stripCount; strips += lengths[s++])
      for (int i = 0; i + 2 < lengths[s]; ++i) add(strips[i + i % 2], strips[i + 1 - i % 2], strips[i + 2]);
  }
}

// Finds triangles for any kind of rep: a canonical shape is converted, a surfacic rep is read as
// it is, and the rest go through a stream and back. The bounding sphere is still that of the rep
// passed in.
Measures Measure(QOR3DRep& rep) {
  QORStrovExportSettings exact;
  // Rounded positions or packed normals would add an error of their own to the sums.
  exact.positionQuantization = exact.normalCompression = false;
  Scene mesh;
  if (auto* shape = dynamic_cast<QOR3DCanonicalRep*>(&rep)) {
    QORSurfacicRep* body;
    QOR3DCanonicalRepConverter::ConvertToSurfacicRep(*shape, body, false);
    mesh.reset(body);
  } else if (!dynamic_cast<QORSurfacicRep*>(&rep)) {
    mesh = FromStream(ToStream(&rep, exact));
  }
  Measures sum;
  for (QORSurfacicRep* body : Leaves<QORSurfacicRep>(mesh ? *mesh : rep))
    Measure(*body, rep.GetBoundingElement(), sum);
  return sum;
}

// Must be alive when a solid is built for BodyOf, whose reference cast throws on a canonical rep.
struct Meshes : QOR3DCanonicalRepSettings {
  Meshes() { switches.Set_VisBasicCreation(false); }
};

QORSurfacicRep& BodyOf(const Scene& rep) {
  return dynamic_cast<QORSurfacicRep&>(*rep);
}

// The cast is unchecked, so edge has to be a QOR3DEdgeGP. Its indices are float offsets, as in
// Measure.
std::vector<Point> PointsOf(QORGraphicPrimitive* edge) {
  QOR3DBoundingGP *first, *second;
  const float* positions;
  const int* indices;
  int count;
  static_cast<QOR3DEdgeGP*>(edge)->GetReadOnly(&first, &second, &positions, &indices, &count);
  std::vector<Point> points;
  for (int i = 0; i < count; ++i) points.emplace_back(positions + indices[i]);
  return points;
}

TEST(VisSolids, EachIsClosedWoundOutwardsAndHasItsVolumeAndCentroid) {
  const Unit slanted(Z + X * 0.5);
  // The tip is 30 * slant away from the plane of the tilted base, so the volume shrinks by slant,
  // while the centroid stays a quarter of the way from P to the tip.
  const double slant = slanted * Z;
  // Volumes and centroids are those of the ideal solid, the centroid relative to P. For the
  // frustum, Pi * 30 / 3 * (100 + 200 + 400) = 7000 Pi.
  const struct {
    const char* name;
    std::function<QOR3DRep*()> make;
    bool hasCanonicalForm;
    double volume;
    Vector centroid;
    // Set for the octant, whose flat sides are absent. Its volume still comes out right, because
    // those sides lie in planes through P and would add tetrahedra of no height.
    bool isOpen = false;
  } solids[] = {
      {"cone", [] { return CreateVis3DCone(P, Q, 10, 0, Sag); }, true, 1000 * Pi, Z * 7.5},
      {"cone on its tip", [] { return CreateVis3DCone(P, Q, 0, 10, Sag); }, true, 1000 * Pi, Z * 22.5},
      {"frustum", [] { return CreateVis3DCone(P, Q, 10, 20, Sag); }, true, 7000 * Pi, Z * (30 * 17 / 28.)},
      {"even cone", [] { return CreateVis3DCone(P, Q, 10, 10, Sag); }, true, 3000 * Pi, Z * 15},
      {"slanted discs", [&] { return CreateVis3DCone(P, -slanted, P + Z * 30, slanted, 10, 0, Sag); }, false,
       1000 * Pi * slant, Z * 7.5},
      {"cylinder", [] { return CreateVis3DCylinder(P, Q, 10, Sag); }, true, 3000 * Pi, Z * 15},
      {"cuboid", [] { return CreateVis3DCuboid(P, X * 2, Y * 4, Z * 6); }, true, 48, X + Y * 2 + Z * 3},
      {"left-handed cuboid", [] { return CreateVis3DCuboid(P, X * 2, Y * 4, Z * -6); }, true, 48,
       X + Y * 2 - Z * 3},
      {"skew cuboid", [] { return CreateVis3DCuboid(P, X * 8, Y * 4 - X * 8, Z * 6); }, false, 192,
       Y * 2 + Z * 3},
      {"sphere",
       [] { return CreateVis3DSphere(Axis, 10, 0, 2 * Pi, -Pi / 2, Pi / 2, Sag); },
       true,
       4000 * Pi / 3,
       {}},
      {"left-handed sphere",
       [] { return CreateVis3DSphere(LeftHanded, 10, 0, 2 * Pi, -Pi / 2, Pi / 2, Sag); },
       true,
       4000 * Pi / 3,
       {}},
      {"octant", [] { return CreateVis3DSphere(Axis, 10, Pi / 2, Pi, 0, Pi / 2, Sag); }, true, 500 * Pi / 3,
       (Y - X + Z) * 3.75, true},
      {"torus", [] { return CreateVis3DTorus(Axis, 30, 10, 0, 2 * Pi, Sag); }, true, 6000 * Pi * Pi, {}},
      {"half torus", [] { return CreateVis3DTorus(Axis, 30, 10, Pi / 2, 1.5 * Pi, Sag); }, true,
       3000 * Pi * Pi, X * (-2 / Pi * (30 + 100. / 120))},
      {"pipe with sharp bends",
       [] {
         VisStreamlineHelper::LineStrip line;
         // The runs are 80, 60 and 60 long, and 200 * Pi * 10 * 10 = 20000 Pi.
         line.vertices = {10, -20, 30, 90, -20, 30, 90, 40, 30, 90, 40, 90};
         return VisStreamlineHelper::CreatePipe(line, 10, Sag);
       },
       false,
       20000 * Pi,
       {64.2, 27, 8.8}},
      {"tube", [] { return CreateVis3DTube(P, Z * 30, 20, 10, Sag); }, false, 9000 * Pi, Z * 15},
      {"full tube", [] { return CreateVis3DTube(P, Z * 30, 0, 10, Sag); }, true, 3000 * Pi, Z * 15}};
  for (const bool canonical : {false, true}) {
    QOR3DCanonicalRepSettings settings;
    settings.switches.Set_VisBasicCreation(canonical);
    for (const auto& solid : solids) {
      SCOPED_TRACE(testing::Message() << solid.name << ' ' << canonical);
      QOR3DRep* const rep = solid.make();
      const Scene owner(rep);
      ASSERT_TRUE(rep);
      const bool isCanonical = dynamic_cast<QOR3DCanonicalRep*>(rep);
      EXPECT_EQ(isCanonical, canonical && solid.hasCanonicalForm);
      const Measures found = Measure(*rep);
      // Flat facets stray from the true surface by about Sag at most, so the volume may be off by
      // Sag times the area, but never by more than 5%.
      EXPECT_NEAR(found.volume, solid.volume, std::min(Sag * found.area, 0.05 * solid.volume));
      EXPECT_LT((found.moment / found.volume - solid.centroid).Norm(), 0.2);
      EXPECT_EQ(found.opening.Norm() > 1e-4 * found.area, solid.isOpen);
    }
  }
}

TEST(VisSolids, MeshesKnowTheirExactGeometry) {
  const Meshes meshes;
  const Scene cone(CreateVis3DCone(P, Q, 10, 20, Sag)), tube(CreateVis3DTube(P, Z * 30, 10, 20, Sag)),
      cylinder(CreateVis3DCylinder(P, Q, 7, Sag)), torus(CreateVis3DTorus(Axis, 30, 10, 0, 1, Sag)),
      sphere(CreateVis3DSphere(Axis, 9, 0, 1, 0, 1, Sag));
  const QOR3DBoundingSphere& around = BodyOf(tube).GetBoundingElement();
  // The sphere around a tube of radius 20 and height 30 has radius sqrt(15 * 15 + 20 * 20) = 25.
  // Adding the offset of the centre tests both with one number.
  EXPECT_NEAR(Point(around.GetCenter()).DistanceTo(P + Z * 15) + around.GetRadius(), 25, Sag);
  const auto of = [](const Scene& rep, int index) {
    return QORVisMeasurableGP(static_cast<QOR3DRep&>(*rep).GetGeomElement(index));
  };
  Point point;
  Vector axis;
  double size = 0, minor = 0;
  of(cone, 0).GetCone(point, axis, size);
  // The radius grows by 10 over a height of 30, so it reaches zero 30 before P, and the half angle
  // is atan(1 / 3), about 18.4 degrees.
  EXPECT_LT(point.DistanceTo(P - Z * 30), 1e-2);
  EXPECT_NEAR(size, std::atan(1 / 3.) * QORRadianToDegree, 1e-2);
  for (const auto& [rep, index, radius] : {std::tuple(&tube, 0, 10), {&tube, 1, 20}, {&cylinder, 0, 7}}) {
    of(*rep, index).GetCylinder(point, axis, size);
    EXPECT_NEAR(size, radius, 1e-3);
    // The product is near zero for an angle near 0 or Pi, so the axis may point either way.
    EXPECT_LT(axis.AngleTo(Z) * (Pi - axis.AngleTo(Z)), 1e-3);
  }
  of(sphere, 0).GetSphere(point, size);
  EXPECT_NEAR(point.DistanceTo(P) + size, 9, 1e-3);
  of(torus, 0).GetTorus(point, axis, size, minor);
  EXPECT_NEAR(point.DistanceTo(P) + size, 30, 1e-3);
  EXPECT_NEAR(minor, 10, 1e-3);

  for (const auto& [rep, count] : {std::pair(&cone, 2), {&tube, 4}}) {
    ASSERT_EQ(BodyOf(*rep).GeomNumberOfElt(QORInternalSharpeEdge), count);
    for (int i = 0; i < count; ++i) {
      QORGraphicPrimitive* const edge = BodyOf(*rep).GeomElt(QORInternalSharpeEdge, i);
      ASSERT_EQ(QORVisMeasurableGP(edge).GetCircle(point, axis, size), S_OK);
      // A full circle repeats its first point at the end.
      EXPECT_EQ(PointsOf(edge).front(), PointsOf(edge).back());
      for (const Point& vertex : PointsOf(edge)) EXPECT_NEAR(vertex.DistanceTo(point), size, 1e-3);
    }
  }
  QORVisMeasurableType type;
  // With one end tilted the side is no true cylinder or cone, so no type is reported. The
  // temporary Scene lives until the whole expression is done.
  EXPECT_EQ(of(Scene(CreateVis3DCone(P, -Z, Q, Unit(Z + X), 5, 5, Sag)), 0).GetType(type), E_FAIL);
}

TEST(VisSolids, ACuboidOfEitherHandHasTwelveDifferentEdges) {
  const Meshes meshes;
  for (const double height : {6, -6}) {
    const Scene cuboid(CreateVis3DCuboid({}, {2, 0, 0}, {0, 4, 0}, {0, 0, height}));
    std::set<std::tuple<double, double, double>> middles;
    double length = 0;
    for (int i = 0; i < BodyOf(cuboid).GeomNumberOfElt(QORInternalSharpeEdge); ++i) {
      const std::vector<Point> ends = PointsOf(BodyOf(cuboid).GeomElt(QORInternalSharpeEdge, i));
      // Sums of both ends, twice the middle, tell edges apart whichever way they run. Small whole
      // coordinates are exact, so the set needs no tolerance.
      middles.emplace(ends[0].x + ends[1].x, ends[0].y + ends[1].y, ends[0].z + ends[1].z);
      length += ends[0].DistanceTo(ends[1]);
    }
    EXPECT_EQ(middles.size(), 12u);
    // Four edges each of 2, 4 and 6.
    EXPECT_EQ(length, 48);
    QORGraphicAttributeSet look;
    BodyOf(cuboid).GetGeomEltAttribut(QORInternalSharpeEdge, 11, look);
    EXPECT_EQ(look, QORGraphicAttributeSet(0xF7042410, 255));
    EXPECT_FALSE(BodyOf(cuboid).EditMode());
  }
}

TEST(VisSolids, SagsAndAnglesAreBroughtIntoRange) {
  const Meshes meshes;
  // A step spans 2 * acos(1 - sag / 10): for 0.1 that is 0.283, and 2 Pi / 0.283 = 22.2 rounds up
  // to 23. A sag of 10, the radius itself, gives the 7 steps that a sag of 1 would, and a tiny one
  // stops at 65536.
  for (const auto& [sag, steps] : {std::pair(0.1, 23), {9., 4}, {10., 7}, {1e-30, 65536}}) {
    const Scene cone(CreateVis3DCone(P, Q, 10, 0, sag));
    EXPECT_EQ(BodyOf(cone).GetNumberOfVertices(), 6 * steps) << sag;
  }
  const Scene thin(CreateVis3DTube(P, Z * 30, 0.05, 20, 0));
  // A tenth of the smaller radius stands in for a sag of zero.
  EXPECT_FLOAT_EQ(BodyOf(thin).GeomSag(), 0.005f);
  const Scene half(CreateVis3DSphere(Axis, 10, Pi, -Pi, -2, 2, Sag));
  // Half of the 400 Pi of a whole sphere; latitudes of -2 and 2 lie beyond the poles.
  EXPECT_NEAR(Measure(BodyOf(half)).area, 200 * Pi, 3);
  EXPECT_EQ(half->GetRepGAS().GetType(), QORTypeSkin);
}

TEST(VisSolids, WhatIsNoSolidIsRefused) {
  for (const bool canonical : {false, true}) {
    QOR3DCanonicalRepSettings settings;
    settings.switches.Set_VisBasicCreation(canonical);
    int index = 0;
    // The whole list is built before the loop starts. The cone with Unit(Z + X) at P is refused
    // although its radii are good: that normal points towards Q, into the solid, where the
    // accepted cones have it point away.
    for (QOR3DRep* rep :
         {CreateVis3DCone(P, Q, 0, 0, Sag), CreateVis3DCone(P, Q, -1, 2, Sag),
          CreateVis3DCone(P, P, 1, 2, Sag), CreateVis3DCone(P, Q, NAN, 2, Sag),
          CreateVis3DCone(P, Unit(Z + X), Q, Z, 1, 2, Sag), CreateVis3DCylinder(P, Q, 0, Sag),
          CreateVis3DCuboid(P, X, Y, Z * NAN), CreateVis3DSphere(Axis, 0, 0, 1, 0, 1, Sag),
          CreateVis3DSphere(Axis, 1, 1, 1, 0, 1, Sag), CreateVis3DSphere(Axis, 1, -2, -1, 0, 1, Sag),
          CreateVis3DTorus(Axis, 3, 0, 0, 1, Sag), CreateVis3DTube(P, Z, 2, 2, Sag),
          CreateVis3DTube(P, Z, -1, 2, Sag), CreateVis3DTube(P, {}, 1, 2, Sag)}) {
      ++index;
      // Scene takes the rep, so one that is wrongly built is still released.
      EXPECT_FALSE(Scene(rep)) << index << " " << canonical;
    }
  }
}

}  // namespace
