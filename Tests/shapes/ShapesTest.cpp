/*
 * Checks shapes such as boxes, cones and pipes by their meshes, their pictures and what a pick
 * finds on them. Most tests run over the table Cases, whose entries build a shape in a given frame
 * and size. GetTriangles brings the different kinds of mesh into one form, which ExpectSolid
 * measures. Draw, DrawPath and Pick work on a Stage and compare covered pixels or hits. The later
 * tests turn to caches, records, levels of detail and conversions of single classes.
 */
#include <cstdlib>
#include <functional>
#include <gtest/gtest.h>
#include <iomanip>
#include <map>
#include <numbers>
#include <set>
#include <sstream>

#include "composites/QORCompMeshUtils.h"
#include "geometry/QOR4x4Matrix.h"
#include "iterators/QORVizCollectionIterator.h"
#include "iterators/QORVizSceneGraphIterator.h"
#include "materials/QORMappingOperator.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORViz3DFace.h"
#include "picking/QORPickPath.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "primitives/QOR3DLineGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QORVizBasePathElementRep.h"
#include "sections/QORVisMeasurableGP.h"
#include "shapes/QOR3DCanonicalMeshBuilders.h"
#include "shapes/QOR3DCanonicalRepConverter.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "shapes/QOR3DCanonicalTopologyIterator.h"
#include "shapes/QOR3DCuboidRep.h"
#include "shapes/QOR3DCurvedPipeGP.h"
#include "shapes/QOR3DCylinderGP.h"
#include "shapes/QOR3DCylinderRep.h"
#include "shapes/QOR3DSimpleShapeReps.h"
#include "shapes/QOR3DTorusRep.h"
#include "shapes/QORVizPrimitiveCacheRender.h"
#include "stream/QORStreamer.h"
#include "support/Held.h"
#include "support/Stage.h"
#include "support/TemporaryDirectory.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

using Point = QORMathPoint;
using Vector = QORMathVector;
using Unit = QORMathDirection;
using Converter = QOR3DCanonicalRepConverter;
using Picture = std::vector<uint32_t>;
constexpr double Pi = std::numbers::pi;
// Pixels hold red in the highest byte and opacity in the lowest, so black is opaque rather than
// zero.
constexpr uint32_t Black = 0xFF, Red = 0xFF0000FF;

// Points and normals run in parallel, and the corners of a triangle index both.
struct Triangles {
  std::vector<Point> points;
  std::vector<Vector> normals;
  std::vector<std::array<unsigned, 3>> corners;

  // Appends one face. The counts are in floats, three for each vertex.
  void Add(const float* vertices, int floats, const float* normal, int normalFloats,
           const QORViz3DFaceView& view) {
    // Taken before anything is appended, because the indexes of each face start at 0. After a face
    // of 4 vertices, corner 2 of the next one becomes 6.
    const auto first = static_cast<unsigned>(points.size());
    for (int i = 0; i < floats; i += 3)
      points.emplace_back(vertices + i), normals.emplace_back(normal + i % normalFloats);
    view.ForEachTriangle([&](unsigned a, unsigned b, unsigned c) {
      corners.push_back({first + a, first + b, first + c});
    });
  }
};

// Canonical shapes are read through their topology iterator, the others through their geometric
// elements. If a canonical shape yields no face or buffer, the result is empty, which ExpectSolid
// reports.
Triangles GetTriangles(QORRep& rep) {
  Triangles all;
  QORViz3DFaceView view;
  if (auto* const shape = QORSysDynamicCast<QOR3DCanonicalRep>(&rep)) {
    const QOR3DCanonicalTopologyIterator topology(*shape, VizPrimitiveCacheNone);
    const float *vertices, *normals;
    int floats, normalFloats;
    // GetCombinedFace hands over a reference, which Held releases on every way out.
    const Held<QORViz3DFace> face(topology.GetCombinedFace());
    if (face && face->GetView(view) &&
        SUCCEEDED(topology.GetVertexBuffer(vertices, floats, normals, normalFloats)))
      all.Add(vertices, floats, normals, normalFloats, view);
    return all;
  }
  // A cuboid rep has one element for each of its six sides; for the others element 0 holds the
  // whole mesh.
  for (int i = 0; i < (rep.IsAKindOf("QOR3DCuboidRep") ? 6 : 1); ++i) {
    const float *vertices, *normals;
    const int *triangles, *strips, *stripLengths, *fans, *fanLengths;
    int allocated = 0, floats, normalFloats, triangleCount, stripCount, fanCount;
    static_cast<QOR3DBoundingGP*>(rep.GetGeomElement(i))
        ->GetReadOnly(&allocated, &vertices, &floats, &normals, &normalFloats, &triangles, &triangleCount,
                      &strips, &stripCount, &stripLengths, &fans, &fanCount, &fanLengths, nullptr, nullptr,
                      nullptr);
    // Triangles need no lengths, since each has three indexes; strips and fans vary and bring
    // theirs along.
    view = {{triangles, strips, fans},
            {unsigned(triangleCount), unsigned(stripCount), unsigned(fanCount)},
            {nullptr, reinterpret_cast<const unsigned*>(stripLengths),
             reinterpret_cast<const unsigned*>(fanLengths)}};
    all.Add(vertices, floats, normals, normalFloats, view);
    // Gets the same pointers and the allocated mark that GetReadOnly filled in. It has to follow
    // Add, which copies what it needs, because the arrays may not outlast this call.
    QOR3DBoundingGP::Clear(&allocated, &vertices, &floats, &normals, &normalFloats, &triangles,
                           &triangleCount, &strips, &stripCount, &stripLengths, &fans, &fanCount,
                           &fanLengths);
  }
  return all;
}

// A shape in a frame and of a size; the volume is that of size 1, and 0 for a skin.
struct Case {
  // More than a label: several tests pick shapes or exact formulas by this name, so renaming one
  // can drop it from them unnoticed.
  const char* name;
  // Tests multiply it by the cube of the size, so every length in make has to grow with the size.
  double volume;
  std::function<QOR3DRep*(const QORMathAxis& frame, double size)> make;
};

// Turns coordinates along the axes of the frame into a point in space, so that the shapes below
// can be described upright at the origin.
Point At(const QORMathAxis& frame, double x, double y, double z) {
  return frame.GetOrigin() + frame.GetFirstDirection() * x + frame.GetSecondDirection() * y +
         frame.GetThirdDirection() * z;
}
QORMathPointf Atf(const QORMathAxis& frame, double x, double y, double z) {
  return QORMathPointf(At(frame, x, y, z));
}

// The volumes follow from the sizes used in make. The frustum has radii 2 and 1 and height 1, thus
// Pi / 3 * (4 + 2 + 1); the bend has a tube of radius 1 on a ring of radius 3 through an angle of
// 4, thus Pi * 3 * 4.
const Case Cases[] = {
    {"box", 6,
     [](auto& f, double s) {
       // The third edge points backwards, which makes the three edges left-handed. The faces must
       // look outwards all the same.
       return QOR3DCanonicalCuboidRep::CreateRep(f.GetOrigin(), f.GetFirstDirection() * s,
                                                 f.GetSecondDirection() * 2 * s,
                                                 f.GetThirdDirection() * -3 * s);
     }},
    {"sphere", 4 * Pi / 3,
     [](auto& f, double s) { return QOR3DCanonicalSphereRep::CreateRep(f.GetOrigin(), s); }},
    {"patch", 0,
     [](auto& f, double s) { return QOR3DCanonicalPartialSphereRep::CreateRep(f, s, 0.5, 2, -0.2, 0.9); }},
    {"polar band", 0,
     [](auto& f, double s) { return QOR3DCanonicalPartialSphereRep::CreateRep(f, s, 0, 2 * Pi, 0.6, 1.5); }},
    {"cylinder", 2 * Pi,
     [](auto& f, double s) {
       return QOR3DCanonicalCylinderRep::CreateRep(f.GetOrigin(), At(f, 0, 0, 2 * s), s);
     }},
    {"cone", Pi / 3,
     [](auto& f, double s) { return QOR3DCanonicalConeRep::CreateRep(At(f, 0, 0, s), f.GetOrigin(), 0, s); }},
    {"frustum", 7 * Pi / 3,
     [](auto& f, double s) {
       return QOR3DCanonicalConeRep::CreateRep(f.GetOrigin(), At(f, 0, 0, s), 2 * s, s);
     }},
    {"torus", 6 * Pi* Pi,
     [](auto& f, double s) {
       return QOR3DCanonicalTorusRep::CreateRep(f.GetOrigin(), f.GetThirdDirection(), s, 3 * s);
     }},
    {"bend", 12 * Pi,
     [](auto& f, double s) { return QOR3DCanonicalPartialTorusRep::CreateRep(f, s, 3 * s, 4); }},
    {"pipe", 20 * Pi,
     [](auto& f, double s) {
       // Nearly straight: over a length of 20 the last point is only 0.1 off the line, so 20 * Pi
       // remains a good measure of the volume.
       return QOR3DCanonicalCurvedPipeRep::CreateRep(
           {At(f, 0, 0, 0), At(f, 5 * s, 0, 0), At(f, 10 * s, 0, 0), At(f, 20 * s, s / 10, 0)}, s,
           -f.GetFirstDirection(), f.GetFirstDirection());
     }},
    {"cylinder rep", 2 * Pi,
     [](auto& f, double s) {
       const float sag = s / 50;
       // The sag is passed by address because it may be absent; another test passes null.
       return QOR3DCylinderRep::CreateRep(Atf(f, 0, 0, 0), Atf(f, 0, 0, 2 * s), s, &sag);
     }},
    {"torus rep", 12 * Pi,
     [](auto& f, double s) { return QOR3DTorusRep::CreateRep(f, 3 * s, s, 1, 5, s / 50); }},
    {"skew cuboid rep", 1,
     [](auto& f, double s) {
       // The edges are taken as differences of points, and their determinant is 1, so the skewed
       // body has the volume of a unit cube.
       const auto o = Atf(f, 0, 0, 0);
       return QOR3DCuboidRep::CreateRep(o, Atf(f, s, 0, 0) - o, Atf(f, -s, s, 0) - o, Atf(f, 0, -s, s) - o,
                                        1);
     }},
    {"simple cone", Pi / 3,
     [](auto& f, double s) {
       return QOR3DSimpleConeRep::CreateRep(Atf(f, 0, 0, 0), Atf(f, 0, 0, s), s, 24);
     }},
    {"simple sphere", 4 * Pi / 3,
     [](auto& f, double s) { return QOR3DSimpleSphereRep::CreateRep(Atf(f, 0, 0, 0), s, 24); }}};

// Any direction across z will do for x; y is then the cross product of z and x, which makes the
// frame right-handed.
QORMathAxis MakeFrame(const Unit& z, const Point& origin = {}) {
  const Unit x(QOR3DCanonical::ComputePerpendicularDirection(z));
  return {origin, x, Unit(z ^ x), z};
}

// Checks that the mesh lies within its bounds, is closed, faces outwards and has the right volume.
// An exactVolume of 0 stands for an open skin, for which the last part is left out.
void ExpectSolid(QOR3DRep& rep, double exactVolume, double sag) {
  const auto [points, normals, corners] = GetTriangles(rep);
  ASSERT_FALSE(corners.empty());
  const QOR3DBoundingSphere sphere = rep.GetBoundingElement();
  // Relative to the size, since the coordinates are floats and their rounding grows with them.
  const double slack = 1e-5 * sphere.GetRadius();
  // Only canonical shapes give a box; for the others these limits are so wide that the comparison
  // always holds.
  Point min(-1e9, -1e9, -1e9), max(1e9, 1e9, 1e9);
  if (auto* const shape = QORSysDynamicCast<QOR3DCanonicalRep>(&rep)) shape->GetBoundingBox(min, max);
  for (const Point& p : points) {
    ASSERT_LE(p.DistanceTo(sphere.GetCenter()), sphere.GetRadius() + slack);
    for (int k = 0; k < 3; ++k) ASSERT_TRUE(p[k] >= min[k] - slack && p[k] <= max[k] + slack);
  }
  for (const Vector& normal : normals) ASSERT_NEAR(normal.Norm(), 1, 1e-4);
  double volume = 0, area = 0;
  Vector openings;
  for (const auto& [a, b, c] : corners) {
    // The cross product has twice the area of the triangle as its length and points outwards if
    // the corners are in the right order.
    const Vector across = (points[b] - points[a]) ^ (points[c] - points[a]);
    // Sums the tetrahedra between each triangle and the centre of the sphere; those facing
    // outwards count positive. A triangle of area 0.5 at distance 1 adds 1 / 6. The vectors in
    // openings cancel out on a closed surface, whereas a missing 1 by 1 side would leave a length
    // of 2.
    volume += (points[a] - Point(sphere.GetCenter())) * across / 6, area += across.Norm() / 2,
        openings += across;
    // Each vertex normal must lie on the outer side of its triangle. Slivers are exempt, because
    // rounding decides their direction; at radius 1 that means a cross product shorter than 1e-6.
    for (const unsigned corner : {a, b, c})
      ASSERT_TRUE(across.Norm() < slack * slack * 1e4 || normals[corner] * across > 0);
  }
  if (exactVolume == 0) return;
  EXPECT_LT(openings.Norm(), 1e-4 * area);
  // The corners lie on the exact surface, so a convex mesh falls short of the volume. The
  // shortfall may be as much as a layer of thickness sag over the whole area.
  EXPECT_LE(volume, exactVolume * 1.001);
  EXPECT_GE(volume, exactVolume * 0.999 - area * sag);
}

TEST(Shapes, AreClosedFaceOutwardsAndHaveTheirVolume) {
  for (const Case& shape : Cases) {
    // The last two axes are almost upright, where code that treats the vertical specially would
    // switch over.
    for (const Unit& axis :
         {Unit(0, 0, 1), Unit(0, -1, 0), Unit(-1, 2, 3), Unit(0, 0.002, 1), Unit(0, 0.001, 1)}) {
      for (const double size : {0.5, 40.}) {
        // The y component is enough to tell the five axes apart.
        SCOPED_TRACE(testing::Message() << shape.name << ' ' << size << ' ' << axis.y);
        const Held<QOR3DRep> rep(shape.make(MakeFrame(axis, {1, -2, 3}), size));
        ASSERT_TRUE(rep);
        const bool isCanonical = rep->IsAKindOf("QOR3DCanonicalRep");
        // The sag allowed for canonical shapes is limited by the size: 0.15 at size 0.5, and 0.3
        // at size 40, where the cap of 0.2 takes hold.
        ExpectSolid(*rep, shape.volume * size * size * size,
                    isCanonical ? std::min(0.2, size / 5) * 1.5 : size / 40);
      }
    }
  }
}

// The program closes no gap and turns no face unless it must, and then says so.
TEST(Shapes, AreSolidsToAnotherProgram) {
  const TemporaryDirectory directory;
  for (const Case& shape : Cases) {
    // Three closed shapes are enough here, as each of them costs the start of another program.
    if (!std::set<std::string_view>{"cylinder", "torus", "sphere"}.contains(shape.name)) continue;
    SCOPED_TRACE(shape.name);
    constexpr double Size = 10;
    const Held<QOR3DRep> rep(shape.make(MakeFrame({1, -2, 3}), Size));
    const auto [points, normals, corners] = GetTriangles(*rep);
    std::ostringstream file;
    // Nine digits identify a float exactly, so corners that coincide are printed alike. With
    // fewer, different points could fall together.
    file << "solid " << shape.name << '\n' << std::setprecision(9);
    for (const auto& triangle : corners) {
      const Unit normal((points[triangle[1]] - points[triangle[0]]) ^
                        (points[triangle[2]] - points[triangle[0]]));
      file << "facet normal " << normal.x << ' ' << normal.y << ' ' << normal.z << "\nouter loop\n";
      for (const unsigned corner : triangle)
        file << "vertex " << points[corner].x << ' ' << points[corner].y << ' ' << points[corner].z << '\n';
      file << "endloop\nendfacet\n";
    }
    directory.Write("shape.stl", file.str() + "endsolid\n");
    // Needs admesh on the search path; without it the shell returns something other than 0. The
    // quotes keep paths with spaces in one piece.
    ASSERT_EQ(
        std::system(
            ("admesh '" + directory.Path("shape.stl") + "' >'" + directory.Path("report") + "'").c_str()),
        0);
    const std::string report = directory.Read("report");
    const auto read = [&](const std::string& name) {
      // Finds the label and reads the number behind the next colon. A missing label gives NAN,
      // which equals nothing, so every check that uses it fails.
      const size_t place = report.find(name), colon = report.find(':', place);
      return place == std::string::npos ? NAN : std::strtod(report.c_str() + colon + 1, nullptr);
    };
    for (const char* const repair :
         {"Total disconnected facets", "Edges fixed", "Facets added", "Facets reversed", "Backwards edges"})
      EXPECT_EQ(read(repair), 0) << repair << '\n' << report;
    EXPECT_EQ(read("Number of parts"), 1);
    // Accepts 94 to 100 percent of the exact volume, as the flat facets lie inside the round
    // surface.
    EXPECT_NEAR(read("Volume") / (shape.volume * Size * Size * Size), 0.97, 0.03);
  }
}

TEST(Shapes, RefuseWhatIsNoShape) {
  for (const Case& shape : Cases) {
    // Neither a size that is no number nor an infinite origin may yield a shape; make must return
    // null.
    EXPECT_FALSE(shape.make({}, NAN)) << shape.name;
    EXPECT_FALSE(shape.make(MakeFrame({0, 0, 1}, {INFINITY, 0, 0}), 1)) << shape.name;
  }
  const float negative = -1;
  EXPECT_FALSE(QOR3DCylinderRep::CreateRep({}, {0, 0, 1}, 1, &negative));
  // Equal radii would make it a cylinder. The following lines have edges that aren't
  // perpendicular, a tube thicker than its ring, and partial shapes that are in fact whole.
  EXPECT_FALSE(QOR3DCanonicalConeRep::CreateRep({}, {0, 0, 1}, 1, 1));
  EXPECT_FALSE(QOR3DCanonicalCuboidRep::CreateRep({}, {1, 0, 0}, {1, 1, 0}, {0, 0, 1}));
  EXPECT_FALSE(QOR3DCanonicalTorusRep::CreateRep({}, {0, 0, 1}, 2, 1));
  EXPECT_FALSE(QOR3DCanonicalPartialTorusRep::CreateRep({}, 1, 2, 2 * Pi));
  EXPECT_FALSE(QOR3DCanonicalPartialSphereRep::CreateRep({}, 1, 0, 2 * Pi, -Pi / 2, Pi / 2));
  EXPECT_FALSE(
      QOR3DCanonicalCurvedPipeRep::CreateRep({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}, 1, {1, 0, 0}, {0, 1, 0}));
}

// Draws the shape alone on a new stage and returns the pixels. The view mode names what is to be
// seen, faces by default.
Picture Draw(QOR3DRep& rep, int viewMode = QORViewFaces) {
  Stage stage;
  stage.GetSupport().SetViewMode(viewMode, 1);
  // Switches off whichever of faces and edges wasn't asked for; with edges alone, that is the
  // faces.
  stage.GetSupport().SetViewMode((QORViewFaces | QORViewEdges) & ~viewMode, 0);
  stage.Add(&rep);
  stage.Draw();
  const Picture first = stage.GetPixels();
  stage.Draw();
  // The second drawing may use what the first one prepared and must look the same.
  EXPECT_TRUE(first == stage.GetPixels());
  // The caller keeps the shape and may draw it again, so it is taken off before the stage goes
  // away.
  stage.GetViewpoint().RemoveRep(&rep);
  return first;
}

long Covered(const Picture& picture) {
  return std::ssize(picture) - std::ranges::count(picture, Black);
}

// Compares only what is covered, not the shades. Both pictures need the same size, as the index
// runs over the first.
long CountDifferences(const Picture& a, const Picture& b) {
  long count = 0;
  for (size_t i = 0; i < a.size(); ++i) count += (a[i] == Black) != (b[i] == Black);
  return count;
}

// Draws a path to the shape instead of the shape itself; a number from 0 up limits it to that
// sub-element, and -1 leaves the list empty for the whole.
Picture DrawPath(QOR3DRep& rep, int number = -1) {
  const Held<QORRepPath> path(new QORRepPath);
  path->AddRep(rep, 0);
  list<int> numbers;
  if (number >= 0) numbers.AppendItem(&number);
  path->SetSubElementList(numbers);
  // The temporary holder lives until Draw has returned.
  return Draw(*Held<QOR3DRep>(new QORVizBasePathElementRep(path.get(), 0)));
}

// Returns the hit with the smallest depth, or nothing.
std::optional<QORPickPath> Pick(Stage& stage, float x, float y) {
  QORPickPathList hits;
  QORPickingRender render(stage.GetSupport(), x, y, 0.5f, 0.5f, hits);
  render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
  if (hits.GetPathCount() == 0) return {};
  // Returned as a copy, since the list and what it refers to end with this function.
  return **std::ranges::min_element(hits.GetPickPathList(), {}, &QORPickPath::GetDeep);
}

TEST(Shapes, ArePickedWhereTheyAreSeen) {
  // Halves all lengths and also mirrors, its determinant being -0.125. That reverses the order of
  // corners, so picking must not rely on it.
  const QOR4x4Matrix mirrored(QORMathVectorf(0, 0.5f, 0), QORMathVectorf(0.4f, 0, 0.3f),
                              QORMathVectorf(-0.3f, 0, 0.4f), QORMathVectorf());
  for (const Case& shape : Cases) {
    SCOPED_TRACE(shape.name);
    Stage stage;
    stage.GetSupport().SetViewMode(QORViewEdges, 0);
    QOR3DRep* const rep = shape.make(MakeFrame({1, -2, 3}), 0.8);
    rep->SetColorRGBA(255, 0, 0, 255);
    stage.Add(MakeBag(mirrored, rep));
    stage.Draw();
    int seen = 0, wrong = 0;
    for (int x = 2; x < Stage::Width - 2; x += 3) {
      for (int y = 2; y < Stage::Height - 2; y += 3) {
        int covered = 0;
        // Looks at the four pixels two steps away diagonally: i = 0 is (-2, -2) and i = 3 is (2,
        // 2). The loops keep a margin of 2 for this.
        for (int i = 0; i < 4; ++i) covered += stage.At(x + i % 2 * 4 - 2, y + i / 2 * 4 - 2) != Black;
        seen += covered == 4;
        // True for 4 and for 0, thus well inside or well outside. At the rim drawing and picking
        // may round differently, so it is left out.
        if (covered % 4 == 0) wrong += Pick(stage, x + 0.5f, y + 0.5f).has_value() != (covered == 4);
      }
    }
    EXPECT_GT(seen, 3);
    EXPECT_LE(wrong, 2);
  }
}

TEST(Shapes, RaysHitThemWithinTheirSagOfTheExactSurface) {
  constexpr double Size = 10, Sag = 0.2;
  constexpr float Scale = 0.05f;
  // From a point in the frame of the shape, for size 1. The axis is the third coordinate.
  const std::map<std::string, std::function<double(double, double)>> distances = {
      {"sphere", [](double r, double z) { return std::hypot(r, z) - 1; }},
      {"torus", [](double r, double z) { return std::hypot(r - 3, z) - 1; }},
      {"cylinder", [](double r, double z) { return std::max(r - 1, std::abs(z - 1) - 1); }},
      {"frustum",
       [](double r, double z) { return std::max((r + z - 2) / std::sqrt(2), std::abs(z - 0.5) - 0.5); }}};
  // Its origin is zero, so a point can be split into height and radius below without subtracting
  // anything.
  const QORMathAxis frame = MakeFrame({1, -2, 3});
  int count = 0;
  for (const Case& shape : Cases) {
    const auto distance = distances.find(shape.name);
    // Shapes without a formula for their exact surface are passed over.
    if (distance == distances.end()) continue;
    Stage stage;
    auto* const rep = static_cast<QOR3DCanonicalRep*>(shape.make(frame, Size));
    rep->SetGeomSag(Sag);
    stage.Add(MakeBag(QOR4x4Matrix(QORMathVectorf(Scale, 0, 0), QORMathVectorf(0, Scale, 0),
                                   QORMathVectorf(0, 0, Scale), QORMathVectorf()),
                      rep));
    for (int x = 5; x < Stage::Width; x += 10) {
      for (int y = 5; y < Stage::Height; y += 10) {
        const auto hit = Pick(stage, x, y);
        if (!hit) continue;
        // The bag shrinks the shape by Scale; dividing brings the hit back to the coordinates in
        // which it was built.
        const Vector point = Vector(hit->GetGlobalIntersection()) / Scale;
        const double z = point * frame.GetThirdDirection();
        const double r = (point - frame.GetThirdDirection() * z).Norm();
        // The formulas are for size 1, hence the division before and the multiplication after. A
        // hit may be 0.21 off the surface, the sag and 5 percent for rounding.
        EXPECT_LE(std::abs(distance->second(r / Size, z / Size)) * Size, 1.05 * Sag) << shape.name;
        ++count;
      }
    }
  }
  // Makes sure that the comparison didn't pass merely because hardly any ray hit.
  EXPECT_GT(count, 100);
}

TEST(Shapes, ACylinderLooksTheSameOnEveryRoad) {
  const float sag = 0.01f;
  const Held<QOR3DCylinderRep> cylinder(
      QOR3DCylinderRep::CreateRep({-1, 0, -0.5f}, {1, 0.3f, 0.5f}, 0.8f, &sag));
  cylinder->SetColorRGBA(255, 0, 0, 255);
  const Picture shaded = Draw(*cylinder), wires = Draw(*cylinder, QORViewEdges);
  EXPECT_GT(Covered(wires), 200);
  // Edges alone must be a thin drawing, not a filled one.
  EXPECT_LT(Covered(wires), Covered(shaded) / 8);
  EXPECT_GT(Covered(DrawPath(*cylinder)), 200);
  QOR3DCanonicalRep* made;
  ASSERT_EQ(Converter::ConvertToCanonicalRep(*cylinder, made), S_OK);
  const Held<QOR3DCanonicalRep> shape(made);
  const Picture canonical = Draw(*shape);
  // The two kinds divide the circle differently, so their outlines may differ a little. The
  // surfacic bodies below are made from the canonical shape and must cover exactly the same
  // pixels.
  EXPECT_LT(CountDifferences(canonical, shaded), Covered(shaded) / 10);
  EXPECT_NEAR(Covered(Draw(*shape, QORViewEdges)), Covered(wires), Covered(wires) / 5);
  for (const int setting : {Converter::FacesAndEdges, Converter::Faces, Converter::OneFace}) {
    QORSurfacicRep* converted;
    ASSERT_EQ(Converter::ConvertToSurfacicRepAccordingToSettings(setting, *shape, converted), S_OK);
    const Held<QORSurfacicRep> body(converted);
    EXPECT_EQ(CountDifferences(Draw(*body), canonical), 0);
    // The two edges are the circles at the ends; they are made only when edges are asked for.
    EXPECT_EQ(body->GeomNumberOfEdges(), setting == Converter::FacesAndEdges ? 2 : 0);
    Point point;
    Vector axis;
    double radius = 0;
    // The converted face must still know that it is a cylinder, not just a set of triangles.
    QORVisMeasurableGP(body->GeomFace(0)).GetCylinder(point, axis, radius);
    EXPECT_NEAR(radius, 0.8, 1e-5);
    EXPECT_EQ(body->SetEditMode(1), S_OK);
    EXPECT_EQ(CountDifferences(Draw(*body), canonical), 0);
  }
  QORSurfacicRep* none;
  EXPECT_EQ(Converter::ConvertToSurfacicRepAccordingToSettings(Converter::NoConversion, *shape, none),
            E_FAIL);
}

TEST(CanonicalRep, HighlightsTheFaceThatWasPicked) {
  Stage stage;
  QOR3DRep* const cone = QOR3DCanonicalConeRep::CreateRep({0, 0, -1}, {0, 0, 0}, 1, 0.5);
  cone->SetColorRGBA(255, 0, 0, 255);
  stage.Add(cone);
  stage.Draw();
  const auto cap = Pick(stage, 100, 75), side = Pick(stage, 137, 75);
  ASSERT_TRUE(cap && side);
  EXPECT_EQ(cap->GetCurrentSubElement(), 4);
  EXPECT_EQ(side->GetCurrentSubElement(), 2);
  // Draws only the sub-element that was picked: the pixel on the cap is covered, the one on the
  // side stays black.
  const Picture picture = DrawPath(*cone, cap->GetCurrentSubElement());
  EXPECT_TRUE(picture[75 * Stage::Width + 100] != Black && picture[75 * Stage::Width + 137] == Black);
}

TEST(CanonicalRep, KeepsItsPrimitivesOnRequest) {
  Stage stage;
  QOR3DCanonicalRep* const box =
      QOR3DCanonicalCuboidRep::CreateRep({100, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
  stage.Add(box);
  list<QORViewpoint> viewpoints;
  viewpoints.AppendItem(&stage.GetViewpoint());
  for (const VizPrimitiveCacheBehavior behavior : {VizPrimitiveCacheFill, VizPrimitiveCacheRemove}) {
    QORVizPrimitiveCacheRender(stage.GetSupport(), behavior).Draw(viewpoints, 0, 0);
    QORCompositeTPtr<QORCompVizPrimitiveCache> cache;
    GetVizPrimitiveCacheFromRep(box, cache, false);
    // Filling gives 18 entries, which matches the six faces and twelve edges of a box; after
    // removal none are left.
    EXPECT_EQ(cache ? cache->Size() : 0, behavior == VizPrimitiveCacheFill ? 18u : 0u);
  }
  const QOR3DCanonicalTopologyIterator first(*box, VizPrimitiveCacheFill),
      second(*box, VizPrimitiveCacheFill);
  // With the cache in use, two iterators must return the very same face object instead of building
  // it twice.
  EXPECT_EQ(Held<QORViz3DFace>(first.GetFace(5, nullptr)), Held<QORViz3DFace>(second.GetFace(5, nullptr)));
  // Indexes just beyond either end give null.
  EXPECT_FALSE(first.GetFace(6, nullptr) || first.GetEdge(-1));
}

TEST(CanonicalRep, ComesBackFromItsRecord) {
  for (const Case& shape : Cases) {
    const Held<QOR3DRep> rep(shape.make(MakeFrame({1, 2, 3}), 2)), other(shape.make({}, 1));
    if (!rep->IsAKindOf("QOR3DCanonicalRep")) continue;
    // Lets the other shape build its own mesh first, so that one kept by mistake after UnStream
    // would show in the comparison.
    GetTriangles(*other);
    QORStreamer out;
    rep->Stream(out, 0);
    QORStreamer in(out.GetBuffer(), out.GetLength(), out.GetCurrentVersion());
    other->UnStream(in);
    // Nothing may remain unread, otherwise whatever follows in a stream would be read from the
    // wrong place.
    EXPECT_TRUE(in.GetRemaining() == 0 && GetTriangles(*other).points == GetTriangles(*rep).points)
        << shape.name;
    EXPECT_LT(QOR3DCanonical::ComputeMeshSAG(static_cast<QOR3DCanonicalRep&>(*rep)), 0.4) << shape.name;
  }
}

TEST(CanonicalRep, IsRecognisedInPipes) {
  // A full turn is recognised as a torus, and angles of 1 and Pi as a part of one; 1.5 * Pi
  // becomes a general curved pipe.
  for (const auto& [angle, type] : {std::pair(2 * Pi, QOR3DCanonicalTorus),
                                    {1, QOR3DCanonicalPartialTorus},
                                    {Pi, QOR3DCanonicalPartialTorus},
                                    {1.5 * Pi, QOR3DCanonicalCurvedPipe}}) {
    const Held<QOR3DRep> torus(QOR3DTorusRep::CreateRep(MakeFrame({1, 1, 1}), 30, 10, 0, angle, 0.2));
    QOR3DCanonicalRep* made;
    ASSERT_TRUE(Converter::ConvertToCanonicalRep(*torus, made) == S_OK && made);
    const Held<QOR3DCanonicalRep> shape(made);
    EXPECT_EQ(shape->GetCanonicalType(), type);
    // Ring radius 30 and tube radius 10 give Pi * 100 * 30 for each unit of angle.
    ExpectSolid(*shape, 3000 * Pi * angle, 0.5);
  }
}

TEST(CylinderRep, HalvesItsSidesFromLevelToLevelDownToItsAxis) {
  // Halving the sides turns a sag s at radius 1 into 2 * s * (2 - s): 0.01 gives 0.0398, then
  // 0.15603 and 0.57544. The next would be 1.64, more than the radius, so the ladder ends at 1,
  // the distance to the axis. A sag of 2 is no use at this radius, and the ladder starts from 0.1
  // instead.
  const std::map<float, std::vector<float>> ladders = {
      {0.01f, {0.01f, 0.0398f, 0.15603f, 0.57544f, 1}}, {0.3f, {0.3f, 1}}, {2, {0.1f, 0.38f, 1}}};
  for (const auto& [sag, sags] : ladders) {
    const Held<QOR3DCylinderRep> rep(QOR3DCylinderRep::CreateRep({}, {0, 0, 1}, 1, &sag));
    ASSERT_EQ(rep->GetNumLod(), std::ssize(sags));
    for (int i = 0; i < rep->GetNumLod(); ++i) EXPECT_NEAR(rep->GetGeomSag(i), sags[i], 1e-4);
    // The last level is drawn but isn't a curved element: only the axis is left of the cylinder.
    EXPECT_TRUE(rep->GetLastLod() && !rep->GetCurvedGeomElement(rep->GetNumLod() - 1));
  }
  const Held<QOR3DCylinderRep> hair(QOR3DCylinderRep::CreateRep({-1, 0, 0}, {1, 0, 0}, 1e-5f, nullptr));
  hair->SetColorRGBA(255, 0, 0, 255);
  // Far thinner than a pixel, the cylinder must still show as a line.
  EXPECT_GE(std::ranges::count(Draw(*hair), Red), 99);
  hair->Modify({}, {0, 0, 1e-4f}, 1, nullptr);
  EXPECT_GT(Covered(Draw(*hair)), 7000) << "a thin disc";
  hair->Modify({}, {0, 0, 1e-7f}, 1, nullptr);
  EXPECT_EQ(Covered(Draw(*hair)), 0) << "it has no length";
}

TEST(CylinderGP, SharesOnlyNormalsThatFitAndKeepsItsCoordinates) {
  // Axes very close to upright, on both sides of where normals made for the exact vertical would
  // still do.
  const float base[3] = {}, axes[][3] = {{0, 0.002f, 1}, {0, 0.001f, 1}, {0, -0.002f, -1}};
  for (const float* const axis : axes) {
    const Held<QOR3DCylinderGP> written(new QOR3DCylinderGP(base, axis, 2, 0.1f)), gp(new QOR3DCylinderGP);
    written->ComputeTextureCoordinates(*Held<QORMappingOperator>(new QORMappingOperator));
    const unsigned size = written->GetSizeInBytes(2);
    // Comes after the size was taken and before writing, so the comparison below shows that the
    // coordinates still reach the record.
    written->HandleHostTextures(QORHostTextures::SetAside);  // as frames with a mapping operator do
    QORStreamer out;
    written->Stream(out, 0);
    QORStreamer in(out.GetBuffer(), out.GetLength(), out.GetCurrentVersion());
    gp->UnStream(in);
    EXPECT_EQ(gp->GetSizeInBytes(2), size);
    float *points, *normals, unused[3];
    int count;
    gp->Get(&points, &count, &normals, unused, unused);
    // On a circle of radius 2 around the origin, half the point is its normal.
    for (int i = 0; i < 3 * count; ++i) ASSERT_NEAR(normals[i], points[i] / 2, 0.01);

    QOR3DCylinderGPEditHelper helper, second;
    ASSERT_EQ(helper.Reset(gp.get(), nullptr), S_OK);
    // The first helper still holds the cylinder, so a second one can't edit it.
    EXPECT_EQ(second.Reset(gp.get(), nullptr), E_FAIL);
    helper.SetTextureCoordinates(std::vector<float>(8 * count, 7).data(), 2);
    const float* textures;
    gp->GetTextureCoordinatesReadOnly(&textures);
    // Two coordinates were given for each of 4 * count vertices, but three are stored, 12 * count
    // in all. The last vertex thus reads 7, 7, 0, with the third one filled in.
    EXPECT_TRUE(textures[12 * count - 2] == 7 && textures[12 * count - 1] == 0);
  }
}

TEST(CurvedPipeRep, DrawsOnlyTheLevelsThatItHas) {
  const Held<QOR3DCurvedPipeRep> pipe(QOR3DCurvedPipeRep::CreateRep(1, 0.05f));
  pipe->SetBoundingElement({{}, 1});
  const float ends[] = {0, 0, 0, 1, 0, 0};
  const Held<QOR3DLineGP> line(new QOR3DLineGP(ends, 2, QORCopyPoints, QORLineOpen)),
      other(new QOR3DLineGP(*line));
  // Levels 0 to 3 stay empty. Drawing has to cope with that in every view mode, and shows nothing.
  pipe->AddLOD(4, line.get());
  EXPECT_EQ(Covered(Draw(*pipe, QORViewFaces | QORViewEdges | QORViewOutlines)), 0);
  // Each call gets a reference of its own to hand over, since the test keeps using its holder.
  for (const int level : {2, 3}) pipe->AddLOD(level, QORHold(line.get()).release());
  pipe->Modify(line.get(), QORHold(other.get()).release());
  // The former line is left with one reference, so the pipe has let go of it on all its levels.
  EXPECT_TRUE(line->GetRefCount() == 1 && other->GetRefCount() == 3 && pipe->GetLastLod() == other.get());
}

TEST(CurvedPipeRep, GrowsWithItsFinestLevel) {
  const Held<QOR3DCurvedPipeRep> pipe(QOR3DCurvedPipeRep::CreateRep(0.1f, 0.01f));
  const float base[] = {0, 0, 0}, former[] = {0.1f, 0, 0}, longer[] = {5, 0, 0};
  auto* const level = new QOR3DCylinderGP(base, former, 0.1f, 0.01f);
  pipe->AddLOD(0, level);
  pipe->Modify(level, new QOR3DCylinderGP(base, longer, 0.1f, 0.01f));
  // The new cylinder is 5 long, so a sphere around it can't be smaller than 2.5; the former one
  // was only 0.1 long.
  EXPECT_GE(pipe->GetBoundingElement().GetRadius(), 2.5f);
}

TEST(CurvedPipeRep, IsIteratedAsOneMesh) {
  const Held<QOR3DRep> torus(QOR3DTorusRep::CreateRep({}, 3, 1, 0, 1, 0.1));
  const Held<QORVizSceneGraphIterator> node(CreateSceneGraphIterator(*torus));
  ASSERT_TRUE(node);
  const Held<QORVizCollectionIterator> items(node->GetCollectionIterator());
  void* state;
  QORVizCollectionIterator::QORVizCollectionItem item;
  items->StartIteration(state, 0);
  EXPECT_EQ(items->GetNext(state, item), S_OK);
  // The end of the collection is reported as a failure. EndIteration still has to follow, as it
  // closes what StartIteration opened.
  EXPECT_EQ(items->GetNext(state, item), E_FAIL);
  items->EndIteration(state);
}

TEST(Shapes, AreImportedAsMeshes) {
  for (const Case& shape : Cases) {
    const Held<QOR3DRep> rep(shape.make({}, 1));
    if (std::string_view(shape.name).starts_with("simple")) continue;
    const QORCompMeshUtils::MeshPtr mesh = new QORCompMeshDefaultImpl;
    EXPECT_EQ(QORCompMeshUtils::ImportRep(rep.get(), mesh), S_OK) << shape.name;
    // Twelve indexes are four triangles, the fewest that can close a solid.
    EXPECT_GE(mesh->GetIndexCount(), 12) << shape.name;
  }
}

// Small ones around a point that was picked, and before it.
TEST(Shapes, ShowInABoxThatTouchesThem) {
  // Outward normals of the six planes of a box, in the order in which cover lists their points.
  const float normals[] = {-1, 0, 0, 1, 0, 0, 0, -1, 0, 0, 1, 0, 0, 0, -1, 0, 0, 1};
  for (const Case& shape : Cases) {
    SCOPED_TRACE(shape.name);
    Stage stage;
    stage.GetViewpoint().SetMain3DViewpoint(1);
    QOR3DRep* const rep = shape.make(MakeFrame({1, -2, 3}), 0.5);
    rep->SetColorRGBA(255, 0, 0, 255);
    // A quarter turn around z and a shift: a box taken in the wrong coordinates would miss the
    // shape.
    stage.Add(MakeBag(QOR4x4Matrix(QORMathVectorf(0, 1, 0), QORMathVectorf(-1, 0, 0), QORMathVectorf(0, 0, 1),
                                   QORMathVectorf(0.2f, -0.1f, 0)),
                      rep));
    stage.Draw();
    const long covered = Covered(stage.GetPixels());
    int count = 0, vanished = 0;
    for (int x = 7; x < Stage::Width; x += 13) {
      for (int y = 7; y < Stage::Height; y += 13) {
        // Removes the box that cover left behind in the round before, since picking is meant to
        // find the whole shape.
        stage.GetSupport().SetBoxPointAndNormal(0, nullptr, nullptr);
        const auto hit = Pick(stage, x, y);
        if (!hit) continue;
        // Draws with a small box around the point and counts the covered pixels. The box stays set
        // afterwards.
        const auto cover = [&](const QORMathPointf& p) {
          constexpr float Half = 0.01f;
          // One point for each plane. As the normals lie along the axes, only one coordinate
          // matters and the others can be 0: the first plane is x = p.x - 0.01.
          const float points[] = {p.x - Half, 0, 0, p.x + Half, 0,          0, 0, p.y - Half, 0, 0,
                                  p.y + Half, 0, 0, 0,          p.z - Half, 0, 0, p.z + Half};
          stage.GetSupport().SetBoxPointAndNormal(6, points, normals);
          stage.Draw();
          return Covered(stage.GetPixels());
        };
        const QORMathPointf point = hit->GetGlobalIntersection();
        // A box that touches the surface must show the shape, not just the part inside the box.
        EXPECT_GE(cover(point), covered / 2) << x << ", " << y;
        // A shift of 0.05 is more than the half width of 0.01, so in front of a flat part the box
        // touches nothing and the shape disappears.
        vanished += cover(point + QORMathVectorf(0, 0, 0.05f)) == 0;
        ++count;
      }
    }
    EXPECT_GT(count, 0);
    EXPECT_GT(vanished, count / 2);  // not where the surface is steep
  }
}

}  // namespace
