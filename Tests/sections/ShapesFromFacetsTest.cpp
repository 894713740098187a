// Exact shapes through a file, and from the facets where the decoration doesn't hold them.

#include <gtest/gtest.h>
#include <random>

#include "Math/QORMathPlane.h"
#include "Math/QORMathTransformation.h"
#include "format/QORReadWriteQmv.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "sections/QORSGDecorationOptions.h"
#include "sections/QORVisMeasurableGP.h"
#include "shapes/QOR3DCanonicalRepConverter.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "shapes/QOR3DCurvedPipeGP.h"
#include "shapes/QOR3DCylinderGP.h"
#include "shapes/QOR3DTorusRep.h"
#include "support/Held.h"
#include "support/Stage.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

using Point = QORMathPoint;
using Vector = QORMathVector;
using Unit = QORMathDirection;
using Primitive = Held<QORGraphicPrimitive>;
constexpr double Turn = 2 * std::numbers::pi;

// Plain values of one measurable shape, so that what was written can be compared with what is
// read. point is a centre, a line's first point or a cone's tip. axis is a unit vector for planes,
// circles and tori but runs the full height of cylinders and cones. Fields that a kind doesn't use
// stay zero, which operator== relies on.
struct Shape {
  QORVisMeasurableType type{};
  Point point{};
  Vector axis{};  // of a line: its second point
  // size is a radius, but for a cone the angle in degrees between axis and side: radius 2 over
  // height 2 gives 45.
  double size = 0, minor = 0;

  friend bool operator==(const Shape&, const Shape&) = default;

  void Write(QORGraphicPrimitive* gp, int version) const {
    // The version is a static setting that outlives this call, so it is set before the setters run
    // and put back after them; otherwise the next write would inherit it.
    QORSGDecorationOptions::SetDecorationVersion(version);
    QORVisMeasurableGP to(gp);
    if (type == QORVisMeasurableLine) to.SetLine(point, Point(axis));
    if (type == QORVisMeasurablePlane) to.SetPlane({point, axis});
    if (type == QORVisMeasurableCircle) to.SetCircle(point, axis, size);
    if (type == QORVisMeasurableSphere) to.SetSphere(point, size);
    if (type == QORVisMeasurableCylinder) to.SetCylinder(point, axis, size);
    if (type == QORVisMeasurableCone) to.SetCone(point, axis, size);
    if (type == QORVisMeasurableTorus) to.SetTorus(point, axis, size, minor);
    QORSGDecorationOptions::SetDecorationVersion(QORSGDecorationOptions::Doubles);
  }

  // The getters of the other kinds must leave everything alone.
  bool Read(QORGraphicPrimitive* gp) {
    const QORVisMeasurableGP from(gp);
    Point second;
    QORMathPlane plane;
    // Joined by | and not ||, so that all getters run even when one fails. A single nonzero result
    // fails the read, so getters of other kinds must return zero too.
    const bool isRead = !(from.GetType(type) | from.GetLine(point, second) | from.GetPlane(plane) |
                          from.GetCircle(point, axis, size) | from.GetSphere(point, size) |
                          from.GetCylinder(point, axis, size) | from.GetCone(point, axis, size) |
                          from.GetTorus(point, axis, size, minor));
    if (type == QORVisMeasurableLine) axis = Vector(second);
    if (type == QORVisMeasurablePlane) point = plane.GetOrigin(), axis = plane.GetNormal();
    return isRead;
  }

  // Lengths count by the scale. Facets don't tell which way the axis of a circle or a torus points.
  double DistanceTo(const Shape& other, double scale) const {
    // These two have an axis of length 1 whose sign is open: (0, 0, 1) and (0, 0, -1) differ by 2
    // when subtracted but by 0 when added, and the smaller counts.
    const bool isUnit = type == QORVisMeasurableCircle || type == QORVisMeasurableTorus;
    return std::max({point.DistanceTo(other.point) / scale,
                     isUnit ? std::min((axis - other.axis).Norm(), (axis + other.axis).Norm())
                            : (axis - other.axis).Norm() / (type == QORVisMeasurablePlane ? 1 : scale),
                     std::abs(size - other.size) / (type == QORVisMeasurableCone ? 57 : scale),
                     std::abs(minor - other.minor) / scale});
  }
};

// A place, a size, and how finely and how far rings go round.
struct Frame {
  Point origin;
  Vector u, v, w;
  double scale;
  int count;
  double angle;

  Point At(double x, double y, double z) const { return origin + (u * x + v * y + w * z) * scale; }
  void AddRing(std::vector<float>& floats, auto at) const {
    // Stops one step short of angle, so a full turn doesn't repeat its first point: 12 points lie
    // at 0, 30 and so on to 330 degrees. The caller's function places them, so rings can lie flat
    // or stand up as sections of a torus.
    for (int i = 0; i < count; ++i) {
      const Point point = at(std::cos(i * angle / count), std::sin(i * angle / count));
      floats.insert(floats.end(), {float(point.x), float(point.y), float(point.z)});
    }
  }
  // Each by its radius and height.
  std::vector<float> Rings(std::initializer_list<std::pair<double, double>> rings) const {
    std::vector<float> floats;
    for (const auto& [r, z] : rings) AddRing(floats, [&](double c, double s) { return At(r * c, r * s, z); });
    return floats;
  }
  // Its array holds the vertices of another face too.
  Primitive Face(std::vector<float> floats) const {
    // Sized before the extra vertices go in. The entries are offsets into the floats, not vertex
    // numbers, and skip the extra first vertex: 3, 6, 9 and so on. A reader that took the whole
    // array instead would get a wrong shape.
    std::vector<int> strip(floats.size() / 3);
    for (int offset = 0; int& index : strip) index = offset += 3;
    floats.insert(floats.begin(), {9, 9, 9});
    floats.insert(floats.end(), {-9, 9, 9});
    std::vector<float> normals;
    while (normals.size() < floats.size())
      normals.insert(normals.end(), {float(w.x), float(w.y), float(w.z)});
    const int length = strip.size();
    return Primitive(new QOR3DFaceGP(floats.data(), floats.size(), normals.data(), normals.size(), nullptr, 0,
                                     strip.data(), 1, &length, nullptr, 0, nullptr, nullptr, 0, QORCopyArrays,
                                     nullptr, nullptr));
  }
};

Primitive Line(const std::vector<float>& floats) {
  return Primitive(new QOR3DLineGP(floats.data(), floats.size() / 3, QORCopyPoints, QORLineOpen));
}

std::vector<Frame> Frames() {
  std::vector<Frame> frames;
  std::mt19937 random(1);
  std::uniform_real_distribution<double> any(-1, 1);
  for (int i = 0; i < 36; ++i) {
    const Unit w(any(random), any(random), i % 4 ? any(random) : 0), u(w ^ Vector(1, 2, 3));
    // Scale changes with each frame, count with every third and the angle halfway, so all 18
    // combinations occur twice. Frame 4, for example, has scale 30, 25 points a ring and a full
    // turn.
    const double scale = std::array{2, 30, 5000}[i % 3];
    frames.push_back({Point{any(random), any(random), any(random)} * (5 * scale), u, w ^ u, w, scale,
                      std::array{8, 25, 360}[i / 3 % 3], i < 18 ? Turn : Turn / 3});
  }
  return frames;
}

const Frame Plain{{}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, 1, 12, Turn};

std::vector<std::pair<Shape, Primitive>> MakeAllKinds(const Frame& f) {
  const double s = f.scale;
  std::vector<float> circle = f.Rings({{1, 0}}), torus;
  // The first two ring points. They also supply the point that closes the circle below, as a
  // vector must not insert a range of its own elements.
  const std::vector<float> chord(circle.begin(), circle.begin() + 6);
  if (f.angle == Turn) circle.insert(circle.end(), chord.begin(), chord.begin() + 3);
  // Twenty sections of a tube of radius 1, centred 3 units from the axis. In frames of a third of
  // a turn both the tube and the bend are partial.
  for (int i = 0; i < 20; ++i) {
    const double x = std::cos(i * f.angle / 20), y = std::sin(i * f.angle / 20);
    f.AddRing(torus, [&](double c, double z) { return f.At((3 + c) * x, (3 + c) * y, z); });
  }
  std::vector<std::pair<Shape, Primitive>> all;
  const auto add = [&](const Shape& shape, Primitive gp) { all.emplace_back(shape, std::move(gp)); };
  add({QORVisMeasurableLine, f.At(1, 0, 0), Vector(&chord[3])}, Line(chord));
  add({QORVisMeasurablePlane, f.At(1, 0, 0), f.w}, f.Face(f.Rings({{1, 0}})));
  add({QORVisMeasurableCircle, f.origin, f.w, s}, Line(circle));
  add({QORVisMeasurableSphere, f.origin, {}, s}, f.Face(f.Rings({{0.6, 0.8}, {0.8, 0.6}, {1, 0}})));
  add({QORVisMeasurableCylinder, f.origin, f.w * (3 * s), s}, f.Face(f.Rings({{1, 0}, {1, 1}, {1, 3}})));
  const Shape cone{QORVisMeasurableCone, f.At(0, 0, 2), f.w * (-2 * s), 45};
  add(cone, f.Face(f.Rings({{2, 0}, {0, 2}})));
  // Cut off at height 1, so the tip isn't among the points. The two rings of radius 0 are the
  // centres of the ends and lie inside the cone, not on it. The same shape has to come out.
  add(cone, f.Face(f.Rings({{2, 0}, {1, 1}, {0, 1}, {0, 0}})));
  add({QORVisMeasurableTorus, f.origin, f.w, 3 * s, s}, f.Face(torus));
  return all;
}

Held<QOR3DCustomRep> ThroughFile(QOR3DCustomRep& rep) {
  QORQMVSetting settings(QORQMVSetting::Usual);
  char* bytes = nullptr;
  unsigned size = 0;
  EXPECT_EQ(QmvWriteMain(&rep, QORQMVCompoundStorage, 0, bytes, size, settings, nullptr, nullptr, nullptr),
            0);
  QORRep* const root =
      QmvReadMain(QORQMVCompoundStorage, 6, nullptr, bytes, size, nullptr, nullptr, 1, nullptr).root;
  // The buffer comes from the writer and is freed here, once the reader is done with it.
  std::free(bytes);
  return Held<QOR3DCustomRep>(dynamic_cast<QOR3DCustomRep*>(root));
}

TEST(ShapesFromFacets, AllKindsComeBackFromAFileInAllVersions) {
  for (int place = 0; const Frame& frame : Frames()) {
    for (int version = 1; version <= 5; ++version) {
      const auto all = MakeAllKinds(frame);
      const Held<QOR3DCustomRep> rep(QOR3DCustomRep::CreateRep());
      for (const auto& [shape, gp] : all) {
        shape.Write(gp.get(), version);
        gp->AddRef();
        rep->AddGP(gp.get(), FaceLook(0xFF));
      }
      const Held<QOR3DCustomRep> copy = ThroughFile(*rep);
      ASSERT_TRUE(copy && copy->GetGPSize() == std::ssize(all));
      for (int i = 0; const auto& [shape, gp] : all) {
        SCOPED_TRACE(testing::Message() << "place " << place << ", version " << version << ", shape " << i);
        Shape read;
        EXPECT_TRUE(read.Read(copy->GetGP(i++)));
        // In versions 3 and 5 the values are fitted to float facets and may be off by 1e-4 of the
        // scale; in the others they come back exactly.
        const bool isFitted = version == 3 || version == 5, isPlane = shape.type == QORVisMeasurablePlane;
        EXPECT_LE(read.DistanceTo(shape, frame.scale), isFitted ? 1e-4 : 1e-15);
        EXPECT_TRUE(isFitted || isPlane || read == shape);  // a plane normalises what it is given
      }
    }
    ++place;
  }
}

TEST(ShapesFromFacets, ReadyMadeShapesGiveTheirTrueValuesOrFail) {
  // Counts reads at scales above 1, where none may fail. Smaller ones may fail, but what they do
  // give has to be right.
  int found = 0, tried = 0;
  for (int place = 0; Frame f : Frames()) {
    // Every third frame has scale 5000. Its origin, up to 25000 on each axis, becomes at most
    // 0.25, which is again five scales of 0.05.
    if (++place % 3 == 0) f.origin = f.origin * 1e-5, f.scale = 0.05;
    const double s = f.scale;
    const auto check = [&](const Shape& shape, QORGraphicPrimitive* gp, const char* what) {
      for (const int version : {3, 5}) {
        shape.Write(gp, version);
        Shape read;
        const bool isRead = read.Read(gp);
        tried += s > 1, found += s > 1 && isRead;
        // A failed read passes here as distance 0; the counters deal with it.
        EXPECT_LE(isRead ? read.DistanceTo(shape, 3 * s) : 0, 1e-4)
            << what << " " << place << ", version " << version;
      }
    };
    const auto checkBodies = [&](const Shape& shape, QOR3DCanonicalRep* made, const char* what) {
      const Held<QOR3DCanonicalRep> canonical(made);
      for (const int setting : {QOR3DCanonicalRepConverter::OneFace, QOR3DCanonicalRepConverter::Faces}) {
        QORSurfacicRep* body;
        ASSERT_EQ(QOR3DCanonicalRepConverter::ConvertToSurfacicRepAccordingToSettings(setting, *made, body),
                  S_OK);
        // The temporary Held lives until check returns, which keeps the body of the face alive.
        check(shape, Held<QORSurfacicRep>(body)->GeomFace(0), what);
      }
    };
    const QORMathAxis axis(f.origin, Unit(f.u), Unit(f.v), Unit(f.w));
    const Shape sphere{QORVisMeasurableSphere, f.origin, {}, s},
        cylinder{QORVisMeasurableCylinder, f.origin, f.w * (2 * s), s},
        cone{QORVisMeasurableCone, f.At(0, 0, 2), f.w * (-2 * s), 45},
        torus{QORVisMeasurableTorus, f.origin, f.w, 3 * s, s};
    checkBodies(sphere, QOR3DCanonicalSphereRep::CreateRep(f.origin, s), "sphere");
    checkBodies(sphere, QOR3DCanonicalPartialSphereRep::CreateRep(axis, s, 1, 3, -0.2, 0.9), "patch");
    checkBodies(cylinder, QOR3DCanonicalCylinderRep::CreateRep(f.origin, f.At(0, 0, 2), s), "cylinder");
    checkBodies(cone, QOR3DCanonicalConeRep::CreateRep(f.origin, f.At(0, 0, 2), 2 * s, 0), "cone");
    // The radius falls from 2 * s to s over one unit of height, so the sides meet at height 2 and
    // the same cone is expected as for the full one.
    checkBodies(cone, QOR3DCanonicalConeRep::CreateRep(f.origin, f.At(0, 0, 1), 2 * s, s), "frustum");
    checkBodies(torus, QOR3DCanonicalTorusRep::CreateRep(f.origin, Unit(f.w), s, 3 * s), "torus");
    checkBodies(torus, QOR3DCanonicalPartialTorusRep::CreateRep(axis, s, 3 * s, 2), "bend");
    const QORMathPointf base(f.origin);
    const QORMathVectorf height(cylinder.axis);
    check(cylinder, Primitive(new QOR3DCylinderGP(&base.x, &height.x, s, s / 100)).get(), "tube");
    check(torus,
          Held<QOR3DTorusRep>(QOR3DTorusRep::CreateRep(axis, 3 * s, s, 0.3, 4, s / 100))->GeomCurvedPipe(),
          "pipe");
  }
  EXPECT_EQ(found, tried) << "only tiny ones may fail";
}

TEST(ShapesFromFacets, FacetsThatDoNotBearTheShapeOutAreRefused) {
  // Writes a fixed shape at height 7 with size 5, whatever the facets are, and expects the read to
  // fail. Returns what that read left in an empty shape.
  const auto read = [](QORVisMeasurableType type, const Primitive& gp, int version = 5) {
    Shape shape{type, {0, 0, 7}, {0, 0, -2}, 5};
    shape.Write(gp.get(), version);
    EXPECT_FALSE((shape = {}).Read(gp.get())) << type << " in version " << version;
    return shape;
  };
  const std::vector<float> tube = Plain.Rings({{1, 0}, {1, 1}}), straight{0, 0, 0, 1, 1, 1, 2, 2, 2, 3, 3, 3};
  std::vector<float> inPairs;
  // Goes up and down between the rings: i % 2 picks the ring, the second starting at float 36, and
  // i / 2 the point, so i = 3 takes floats 39 to 41.
  for (int i = 0; i < 24; ++i)
    inPairs.insert(inPairs.end(), &tube[i % 2 * 36 + i / 2 * 3], &tube[i % 2 * 36 + i / 2 * 3] + 3);
  for (const auto type :
       {QORVisMeasurableSphere, QORVisMeasurableCylinder, QORVisMeasurableCone, QORVisMeasurableTorus}) {
    EXPECT_EQ(read(type, Plain.Face(straight)), Shape{type});
    read(type, Plain.Face(std::vector<float>(90, NAN)));
    read(type, Plain.Face(Plain.Rings({{1, 0}})));
    read(type, Line(tube));
    // Two equal rings do lie on a sphere, here around height 0.5 with a squared radius of 1 +
    // 0.25, so this kind is left out.
    if (type != QORVisMeasurableSphere) read(type, Plain.Face(inPairs));
  }
  read(QORVisMeasurableLine, Line({1, 2, 3}));
  read(QORVisMeasurablePlane, Line(tube));
  read(QORVisMeasurableCircle, Line(straight));
  read(QORVisMeasurableCircle, Line(Plain.Rings({{0.2, 0}})));
  // Both points lie on the written circle, 5 away from (0, 0, 7), but two points don't fix a
  // plane.
  read(QORVisMeasurableCircle, Line({-5, 0, 7, 5, 0, 7}), 3);
  read(QORVisMeasurableCone, Plain.Face(tube));
  read(QORVisMeasurableCone, Plain.Face(tube), 3);
  read(QORVisMeasurableCylinder, Plain.Face(Plain.Rings({{2, 0}, {1, 1}})));
  // Version 3 leaves the stored values behind even when it refuses: point and radius as written,
  // and the axis (0, 0, -2) shortened to length 1.
  EXPECT_EQ(read(QORVisMeasurableCylinder, Plain.Face(tube), 3),
            (Shape{QORVisMeasurableCylinder, {0, 0, 7}, {0, 0, -1}, 5}));
}

TEST(ShapesFromFacets, StoredAxesAreMovedToTheEndsAndEdgesAreRead) {
  const auto expect = [](const Shape& written, const Primitive& gp, int version, const Shape& expected) {
    written.Write(gp.get(), version);
    Shape read;
    EXPECT_TRUE(read.Read(gp.get()));
    EXPECT_LT(read.DistanceTo(expected, 1) + (read.axis - expected.axis).Norm(), 1e-5) << written.type;
  };
  const Primitive frustum = Plain.Face(Plain.Rings({{1, 1}, {2, 2}}));
  // The stored point and length give way to the facets: the rings of radius 1 reach from -1 to 3,
  // hence a length of 4. The ring of radius 0.5 isn't on the cylinder and doesn't count.
  expect({QORVisMeasurableCylinder, {0, 0, 1}, {0, 0, 9}, 1},
         Plain.Face(Plain.Rings({{1, -1}, {1, 3}, {0.5, 4}})), 3,
         {QORVisMeasurableCylinder, {0, 0, -1}, {0, 0, 4}, 1});
  // Radius 1 at height 1 and 2 at height 2 put the tip at 0, so the stored tip and direction are
  // replaced and the axis ends at the wide ring.
  expect({QORVisMeasurableCone, {0, 0, 5}, {0, 0, -1}, 45}, frustum, 3,
         {QORVisMeasurableCone, {}, {0, 0, 2}, 45});
  expect({QORVisMeasurableCone}, frustum, 5, {QORVisMeasurableCone, {}, {0, 0, 1}, 45});
  // Offsets of the first ring's points at 0, 30, 60 and 90 degrees, past the face's extra first
  // vertex. This quarter has to give the whole circle.
  const int quarter[] = {3, 6, 9, 12};
  const Primitive edge(new QOR3DEdgeGP(static_cast<QOR3DFaceGP*>(frustum.get()), nullptr, quarter, 4));
  const Shape circle{QORVisMeasurableCircle, {0, 0, 1}, {0, 0, 1}, 1};
  for (const int version : {3, 5}) expect(circle, edge, version, circle);
}

}  // namespace
