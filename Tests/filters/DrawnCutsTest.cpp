// Picture, pick and box agree on what filters cut away.

#include <gtest/gtest.h>
#include <random>

#include "Engine/QORPathElement.h"
#include "Math/QORMathTransformation.h"
#include "base/QORVisualizationScheduler.h"
#include "bounds/QOR3DBoundingBoxRender.h"
#include "culling/QORCullingRender.h"
#include "drawing/QORDrawRender.h"
#include "filters/QORVisAnnotation.h"
#include "filters/QORVisCircularScissorFilter.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/QORVisClippingSectionsFilter.h"
#include "filters/QORVisClippingSphereFilter.h"
#include "filters/QORVisClippingVolume.h"
#include "filters/QORVisClippingVolumesFilter.h"
#include "filters/QORVisCurveClippingFilter.h"
#include "filters/QORVisPolygonalScissorFilter.h"
#include "filters/VisClipPlaneDesc.h"
#include "graph/QORRepPath.h"
#include "picking/PickSupport.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "primitives/QORFreeTypeTextGP.h"
#include "raster/SoftHeadlight.h"
#include "reps/QOR3DFilterBagRep.h"
#include "sections/QORVisClippingProfile.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "shapes/QOR3DCylinderRep.h"
#include "support/BoxBodies.h"
#include "support/Stage.h"
#include "support/TextFormat.h"
#include "support/l_QORSupport.h"

namespace {

using Point = QORMathPoint;
using Vector = QORMathVector;

// Colours are RGBA with alpha in the lowest byte, so the colour channels sit at shifts 24, 16 and
// 8.
constexpr uint32_t Black = 0x000000FF, Red = 0xFF0000FF, Green = 0x00FF00FF, Blue = 0x0000FFFF;
constexpr QORMathDirectionf X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);
// Flag bits for the filters' Create calls. CutsOverlays makes a cut apply to overlay lines and
// highlighted faces too; SparesUncut lets parts annotated as uncut through.
constexpr unsigned SparesUncut = 0x10, CutsOverlays = 4;

struct Box {
  // Strict on every side, so a point on a face is outside. Cast therefore never asks about a face
  // itself but about points a little before and behind it.
  bool Holds(const Point& p) const {
    return p.x > low.x && p.x < high.x && p.y > low.y && p.y < high.y && p.z > low.z && p.z < high.z;
  }
  // Counter-clockwise from outside; the upper sides are the odd ones.
  std::array<Point, 4> GetSide(int side) const {
    // The three axes add up to 3, which yields v from the other two. For side 0 (low x) u is z and
    // v is y, and z cross y points to -x; for side 1 u is y and v is z, which points to +x. So
    // both turn counter-clockwise seen from outside.
    const int axis = side / 2, u = (axis + 2 - side % 2) % 3, v = 3 - axis - u;
    std::array<Point, 4> corners;
    for (int i = 0; i < 4; ++i) {
      corners[i][axis] = (side % 2 ? high : low)[axis];
      corners[i][u] = (i == 1 || i == 2 ? high : low)[u];
      corners[i][v] = (i >= 2 ? high : low)[v];
    }
    return corners;
  }
  Point low, high;
};

// When a plane cuts, the side its normal points to is kept. The normal need not have unit length,
// as keeps and Cast use only signs and ratios of products with it.
struct Plane {
  Point point;
  Vector normal;
};

// Six planes that together keep the inside of the box. Side 1 of Core, for example, gives the
// point (0.6, 0.6, 0.2) and the normal (-1, 0, 0), which keeps x up to 0.6.
std::vector<Plane> Inwards(const Box& box) {
  std::vector<Plane> planes;
  for (int side = 0; side < 6; ++side) {
    planes.push_back({side % 2 ? box.high : box.low, {}});
    planes.back().normal[side / 2] = side % 2 ? -1 : 1;
  }
  return planes;
}

// A box, perhaps with a cavity.
struct Part {
  // Builds a new rep at each call, with one face of two triangles per side. The order of the
  // shells matters: the first is the outer skin, later ones are cavities inside it.
  QOR3DRep* Make() const {
    QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep();
    for (size_t shell = 0; shell < shells.size(); ++shell) {
      for (int side = 0; side < 6; ++side) {
        const auto exact = shells[shell].GetSide(side);
        std::vector<QORMathPointf> corners(exact.begin(), exact.end());
        // The walls of a cavity must face into the hollow, away from the material. Reversing the
        // corners turns both the triangles and the normal that is computed from them below.
        if (shell != 0) std::ranges::reverse(corners);
        const QORMathDirectionf normal((corners[1] - corners[0]) ^ (corners[2] - corners[0]));
        // Offsets into the twelve floats, not numbers of points: 3 is the x of corner 1. This and
        // the call below read the corners as tightly packed triples.
        const int triangles[] = {0, 3, 6, 0, 6, 9};
        auto look = QORGraphicAttributeSet::FromRGBA(color, type);
        look.SetTransparentMode((color & 255) != 255);
        rep->AddGP(new QOR3DFaceGP(&corners[0].x, 12, &normal.x, 3, triangles, 2, nullptr, 0, nullptr,
                                   nullptr, 0, nullptr, nullptr, 0, QORCopyArrays, nullptr, nullptr),
                   look);
      }
    }
    // Must enclose all shells, or the part could be dropped as out of sight. The farthest corner
    // used in this file, (1, 1, 1) or its mirror images, is 1.74 from the centre.
    rep->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 2, 0));
    return rep;
  }
  // Tells whether a point is in the material. Inside the cavity of the second part a point is in
  // two boxes, so the count is 2 and the answer no. A skin encloses no material and thus never
  // gets a cap.
  bool Holds(const Point& p) const {
    return type == QORTypeVolume &&
           std::ranges::count_if(shells, [&](const Box& box) { return box.Holds(p); }) == 1;
  }
  std::vector<Box> shells;
  uint32_t color;
  QORAttributeType type = QORTypeVolume;
};

// The first lies within the material of the second.
const Part Parts[] = {{{{{0.3, -0.3, -0.35}, {0.8, 0.3, 0.35}}}, Green},
                      {{{{-1, -0.8, -0.6}, {1, 0.8, 0.6}}, {{-0.7, -0.4, -0.3}, {0.1, 0.4, 0.3}}}, Red},
                      {{{{-1.5, -0.5, -0.4}, {-1.15, 0.5, 0.4}}}, Blue, QORTypeSkin}};

// A filter, and what it should do to a point that is seen along a direction.
struct Cut {
  std::function<QORVisFilter*()> make;
  std::function<bool(const Point&, const Vector&)> keeps;
  std::vector<Plane> caps = {};
  bool areCapsPicked = false;
};

// Takes at least one plane, since the address of the first point is passed on. What lies exactly
// in a plane is kept. With Slant the origin gives (0, 0, -0.1) * (0.1, -0.2, -1) = 0.1 and stays.
Cut Planes(const std::vector<Plane>& planes, bool isCapped = true) {
  const auto make = [=] {
    std::vector<QORMathPointf> points, normals;
    for (const Plane& plane : planes)
      points.emplace_back(plane.point), normals.emplace_back(Point() + plane.normal);
    auto* const filter = QORVisClippingFilter::Create(planes.size(), &points[0].x, &normals[0].x, nullptr,
                                                      nullptr, isCapped ? VisClipPlaneDesc::Capped : 0);
    filter->ActivateCappingPicking();
    return filter;
  };
  const auto keeps = [=](const Point& p, const Vector&) {
    return std::ranges::all_of(planes,
                               [&](const Plane& plane) { return (p - plane.point) * plane.normal >= 0; });
  };
  return {make, keeps, isCapped ? planes : std::vector<Plane>(), true};
}

// Each plane in a set of its own.
std::vector<Cut> Nest(const Plane& bare, const Plane& capped, const std::vector<Plane>& others) {
  // The bare plane comes first and so ends up innermost. With the six sides of a box as others,
  // this makes eight filters in eight nested bags.
  std::vector<Cut> cuts{Planes({bare}, false), Planes({capped})};
  for (const Plane& plane : others) cuts.push_back(Planes({plane}));
  return cuts;
}

// Keeps what lies below one height to the left of x, and below another to the right.
Cut Step(float x, float left, float right) {
  const auto make = [=] {
    const float points[] = {-2, 0, left, x, 0, left, x, 0, right, 2, 0, right};
    const Held<QORVisClippingProfile> profile(QORVisClippingProfile::Create({}, Y, -1));
    profile->SetPolygon(4, points);
    auto* const filter = QORVisClippingSectionsFilter::Create();
    filter->AddClippingGeom(profile.get());
    return filter;
  };
  return {make,
          [=](const Point& p, const Vector&) { return p.z < (p.x < x ? left : right); },
          {{{0, 0, left}, {0, 0, 1}}, {{0, 0, right}, {0, 0, 1}}, {{x, 0, 0}, {1, 0, 0}}}};
}

// No caps are expected, so the hollow inside of a cut part is in view.
Cut Volume(const Box& box, bool keepsInside, unsigned method = 0, unsigned flags = 0) {
  using Filter = QORVisClippingVolumesFilter;
  const auto make = [=] {
    std::vector<Point> points;
    std::vector<QORVisClippingVolume::TriangleIndices> triangles;
    // Each side brings four corners of its own, 24 in all, and splits into two triangles along the
    // diagonal from its first corner. Side 1 uses points 4 to 7 and the triangles 4 5 6 and 4 6 7.
    for (unsigned first = 0; first < 24; first += 4) {
      std::ranges::copy(box.GetSide(first / 4), std::back_inserter(points));
      triangles.insert(triangles.end(), {{first, first + 1, first + 2}, {first, first + 2, first + 3}});
    }
    auto* const filter = Filter::Create(static_cast<Filter::EClippingMethod>(method), flags);
    filter->AddVolume(
        Held<QORVisClippingVolume>(QORVisClippingVolume::Create(points.data(), 24, triangles.data(), 12))
            .get());
    filter->SetClippingDirectionMode(keepsInside ? Filter::KeepsInside : Filter::KeepsOutside);
    return filter;
  };
  return {make, [=](const Point& p, const Vector&) { return box.Holds(p) == keepsInside; }};
}

// Keeps the union of both balls: being near enough to one centre is sufficient.
Cut Spheres(const Point& a, const Point& b, float radius, unsigned flags = 0) {
  const auto make = [=] {
    auto* const filter = QORVisClippingSphereFilter::Create(flags);
    filter->AddClippingSphere(a, radius);
    filter->AddClippingSphere(b, radius);
    return filter;
  };
  return {make,
          [=](const Point& p, const Vector&) { return std::min(p.DistanceTo(a), p.DistanceTo(b)) < radius; }};
}

// An L, swept at a slant.
Cut Curve(bool followsBag = true, unsigned flags = 0) {
  const auto make = [=] {
    const float points[] = {-1.3f, -0.6f, 0, 0.7f, -0.6f, 0, 0.7f, 0, 0, 0, 0, 0, 0, 1, 0, -1.3f, 1, 0},
                vector[] = {0.5f, 0, 1};
    const unsigned count = 6;
    return QORVisCurveClippingFilter::Create(1, &count, points, vector, followsBag, flags);
  };
  const auto keeps = [](const Point& p, const Vector&) {
    // Slides the point back along the sweep to z = 0, where the L is drawn. The point (0.8, -0.3,
    // 0.4) comes to x = 0.6 and is kept, although 0.8 itself is beyond the 0.7 of the outline.
    const double x = p.x - p.z / 2;
    return x > -1.3 && p.y > -0.6 && ((x < 0.7 && p.y < 0) || (x < 0 && p.y < 1));
  };
  return {make, keeps};
}

Cut RoundScissor() {
  // Static, so that both lambdas can use them without a capture and the pointer to the centre
  // outlives this call.
  static constexpr float Center[] = {0.2f, 0}, Radius = 0.7f;
  return {[] { return QORVisCircularScissorFilter::Create(Center, Radius, {}, X, Y, {}); },
          [](const Point& p, const Vector& sight) {
            // Follows the line of sight to the plane z = 0 and measures there. With the sight (1,
            // 0, -10) the point (0.5, 0, 1) is seen at (0.6, 0, 0), which is 0.4 from the centre
            // and kept. The sight must not run parallel to that plane, as its z divides.
            return (p - sight * (p.z / sight.z)).DistanceTo({Center[0], 0, 0}) < Radius;
          }};
}

// Two squares that overlap, and a hole that turns the other way.
Cut WoundScissor() {
  const auto make = [] {
    // Between x = 0 and 0.4 the squares wind twice around a point, in the hole 1 - 1 = 0 times.
    // The overlap must stay and only the hole be cut, so counting crossings as odd or even would
    // give a wrong picture.
    const float points[] = {-1, -0.5f, 0.4f, -0.5f, 0.4f,  0.5f,  -1,    0.5f, 0,     -0.5f, 1,     -0.5f,
                            1,  0.5f,  0,    0.5f,  -0.8f, -0.3f, -0.8f, 0.3f, -0.3f, 0.3f,  -0.3f, -0.3f};
    const int counts[] = {4, 4, 4};
    return QORVisPolygonalScissorFilter::Create(3, counts, points, {}, X, Y, {});
  };
  return {make, [](const Point& p, const Vector& sight) {
            const Point seen = p - sight * (p.z / sight.z);
            // The two squares together fill one box, and z is 0 after the projection, well within
            // -1 and 1.
            return Box{{-1, -0.5, -1}, {1, 0.5, 1}}.Holds(seen) &&
                   !Box{{-0.8, -0.3, -1}, {-0.3, 0.3, 1}}.Holds(seen);
          }};
}

// Puts a child under a new bag with this filter. It gives up one reference to the filter when it
// returns, so a fresh result of make can be passed directly, but a filter that is used again needs
// an AddRef first.
QOR3DFilterBagRep* Below(QORVisFilter* filter, QOR3DRep* child) {
  QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
  bag->AddFilter(Held<QORVisFilter>(filter).get());
  bag->AddChild(*child);
  return bag;
}

// What one ray meets first. Surfaces of parts are numbered from 1 throughout all parts, caps from
// -1 downwards anew for each part; part -1 stands for the background. Equality leaves out the
// normal and isPicked.
struct Seen {
  bool operator==(const Seen& other) const { return part == other.part && surface == other.surface; }
  int part = -1;
  int surface = 0;  // negative for caps
  Vector normal;
  bool isPicked = true;
};

// The ray starts at the near plane.
Seen Cast(const std::vector<Cut>& cuts, const Point& origin, const Vector& ray) {
  Seen seen;
  double nearest = INFINITY;
  const auto keeps = [&](double t) {
    return std::ranges::all_of(cuts, [&](const Cut& cut) { return cut.keeps(origin + ray * t, ray); });
  };
  const auto meet = [&](const Plane& plane, const Seen& candidate, auto&& shows) {
    // A ray parallel to the plane divides by zero. The result is infinite or not a number, and the
    // comparisons below reject both without a special case.
    const double t = (plane.point - origin) * plane.normal / (ray * plane.normal);
    // A hit must be strictly nearer to replace an earlier one. Where the first two parts are
    // capped by the same plane, both give the same t, and the first part wins because it is tried
    // first.
    if (t > 0 && t < nearest && shows(t - 1e-7, t + 1e-7)) nearest = t, seen = candidate;
  };
  // The surface counter belongs to the loop over the parts and is not reset, so neighbouring
  // pixels on different parts never compare equal.
  for (int index = 0, surface = 0; const Part& part : Parts) {
    for (const Box& shell : part.shells) {
      for (int side = 0; side < 6; ++side) {
        Plane plane{side % 2 ? shell.high : shell.low, {}};
        // Positive for the low side as well as the high one, so whatever uses this normal must not
        // depend on its sign.
        plane.normal[side / 2] = 1;
        meet(plane, {index, ++surface, plane.normal}, [&](double a, double b) {
          // The ray has to pass in or out of the shell here, which limits the endless plane to the
          // real side. The point just before the surface must survive every cut.
          return shell.Holds(origin + ray * a) != shell.Holds(origin + ray * b) && keeps(a);
        });
      }
    }
    for (int wall = 0; const Cut& cut : cuts) {
      // A cap needs material just before the plane and a change in what all cuts together keep. If
      // another cut removes the place, neither sample is kept, there is no change, and the cap is
      // itself cut.
      for (const Plane& plane : cut.caps)
        meet(plane, {index, --wall, plane.normal, cut.areCapsPicked},
             [&](double a, double b) { return part.Holds(origin + ray * a) && keeps(a) != keeps(b); });
    }
    ++index;
  }
  return seen;
}

const QOR4x4Matrix Turned(QORMathVectorf(-0.5f, 0.4f, 0.3f), QORMathPointf());
// Keeps roughly what lies below z = 0.1. Its tilt keeps it from being parallel to the sides of the
// parts.
const Plane Slant{{0, 0, 0.1}, {0.1, -0.2, -1}};
// Corner reaches past the parts on its upper sides, so it takes away or leaves a whole corner.
// Core cuts the parts on several sides and also runs through the skin.
const Box Corner{{-0.3, -0.2, -0.15}, {2, 2, 2}}, Core{{-1.3, -0.55, -0.45}, {0.6, 0.6, 0.2}};

// Draws each case in up to seven views and compares every pixel that is not near an edge with the
// ray that Cast follows, then every fifth one in both directions with a pick.
TEST(DrawnCuts, ShowAndPickWhatRaysFind) {
  const struct {
    const char* name;
    std::vector<Cut> cuts;  // the innermost first
  } cases[] = {
      {"a plane", {Planes({Slant})}},
      {"a plane without caps", {Planes({Slant}, false)}},
      {"a bare plane in a capped one", {Planes({{{0.5, 0, 0}, {-1, 0, -0.6}}}, false), Planes({Slant})}},
      {"a capped plane in a bare one", {Planes({Slant}), Planes({{{0.5, 0, 0}, {-1, 0, -0.6}}}, false)}},
      {"six planes", {Planes(Inwards(Core))}},
      {"a plane in six", {Planes({Slant}), Planes(Inwards(Core))}},
      {"eight sets of planes", Nest({{0.5, 0, 0}, {-1, 0, -0.6}}, Slant, Inwards(Core))},
      {"a step", {Step(-0.25f, 0.2f, -0.1f)}},
      {"a step in a step", {Step(-0.25f, 0.2f, -0.1f), Step(0.5f, 0.1f, -0.2f)}},
      {"outside a volume", {Volume(Corner, false, 1)}},
      {"inside a volume", {Volume(Core, true, 3)}},
      {"spheres", {Spheres({-0.8, 0, 0}, {0.5, 0.3, 0}, 0.75f)}},
      {"a curve", {Curve()}},
      {"a round scissor in a plane", {RoundScissor(), Planes({Slant})}},
      {"a plane in a wound scissor", {Planes({Slant}), WoundScissor()}},
      {"a plane in a volume", {Planes({Slant}), Volume(Corner, false, 2)}},
      {"a volume in a plane", {Volume(Corner, false, 2), Planes({Slant})}},
      {"all in one",
       {Spheres({-0.8, 0, 0}, {0.5, 0, 0}, 0.9f), Step(-0.25f, 0.2f, -0.1f), Curve(), Volume(Corner, false),
        Planes({{{0, -0.35, 0}, {0, 1, 0.1}}})}}};
  // Turned, mirrored, stretched unevenly, and moved to about the eye at (0, 0, 10). A mirror
  // reverses the sense in which faces turn, and uneven stretching changes angles, so normals
  // cannot be carried like points.
  const QOR4x4Matrix placements[] = {
      Turned, QOR4x4Matrix(Vector(-1, 0, 0), {0, 1, 0}, {0, 0, 1}, {0.1, 0, 0}) * Turned,
      Turned * QOR4x4Matrix(Vector(1.2, 0, 0), {0, 0.7, 0}, {0, 0, 2}, {}),
      Turned * QOR4x4Matrix(QORMathVectorf(0.5f, 0.1f, 9.6f))};
  constexpr int AroundTheEye = 3, Width = Stage::Width, Height = Stage::Height;
  for (const auto& [name, cuts] : cases) {
    for (int view = 0; view < 7; ++view) {
      // Views 0 to 5 take the first three placements, each in parallel and then in perspective;
      // view 6 is the last placement, in perspective only.
      const bool isAtEye = view / 2 == AroundTheEye, isPerspective = view % 2 || isAtEye;
      // Goes by the name of the case, so a new case with a scissor needs that word in its name.
      if (isAtEye && std::strstr(name, "scissor")) continue;  // its plane must be in view
      SCOPED_TRACE(testing::Message() << name << ", view " << view);
      Stage stage(isPerspective ? QORProjectionPerspective : QORProjectionParallel);
      QOR3DBagRep* scene = QOR3DBagRep::CreateRep();
      // Keeps the pointers in the order of Parts, so that a pick can be compared with the part by
      // index.
      std::vector<QORRep*> reps;
      for (const Part& part : Parts) scene->AddChild(*reps.emplace_back(part.Make()));
      for (const Cut& cut : cuts) scene = Below(cut.make(), scene);
      const QOR4x4Matrix& placement = placements[view / 2];
      stage.Add(MakeBag(placement, scene));
      stage.Draw();

      QOR4x4Matrix toBag;
      placement.GetInvertedMatrix(toBag);
      Vector u, v, w;
      Point unused;
      // These are the images of the world's axes in the bag. Products of a normal with them apply
      // the transposed inverse of the placement, which keeps the normal at right angles to its
      // surface even when stretched.
      toBag.GetComponents(u, v, w, unused);
      std::vector<Seen> expected;
      for (int i = 0; i < Width * Height; ++i) {
        // Row 0 is the top, so y falls from row to row, and the half leads to the centre of a
        // pixel. The pixels named in the tests below go with 50 to the unit around (100, 75):
        // column 125 is about x = 0.5 and row 50 about y = 0.5.
        const Point through((i % Width + 0.5 - Width / 2) / Stage::PixelsPerUnit,
                            (Height / 2 - i / Width - 0.5) / Stage::PixelsPerUnit, 0);
        const Point eye = isPerspective ? Point(0, 0, 10) : through + Vector(0, 0, 10);
        // The ray starts a hundredth of the way from the eye to the plane z = 0, which is 0.1
        // along the axis. Its length is that of the whole way, so t is not a distance.
        expected.push_back(Cast(cuts, toBag * (eye + (through - eye) / 100), toBag * through - toBag * eye));
      }
      // True if all pixels within the margin see the same surface. Near an edge, rounding decides
      // which side a pixel shows, so such pixels prove nothing.
      const auto isClear = [&](int x, int y, int margin) {
        for (int i = -margin; i <= margin; ++i)
          for (int j = -margin; j <= margin; ++j)
            if (expected[(y + j) * Width + x + i] != expected[y * Width + x]) return false;
        return true;
      };
      int wrongPixels = 0, wrongPicks = 0, shown = 0;
      // The frame of two pixels keeps the largest margin of isClear within the picture.
      for (int y = 2; y < Height - 2; ++y) {
        for (int x = 2; x < Width - 2; ++x) {
          const Seen& seen = expected[y * Width + x];
          // The border of a cap also covers the pixel in which a sharp corner ends.
          if (!isClear(x, y, stage.At(x, y) == 0xFFFFFFFF ? 2 : 1)) continue;
          shown += seen.part >= 0;
          const SoftLanes::Floats normal{static_cast<float>(u * seen.normal),
                                         static_cast<float>(v * seen.normal),
                                         static_cast<float>(w * seen.normal), 0};
          const uint32_t color = seen.part < 0 ? Black : Parts[seen.part].color;
          // Half of the colour is always there, the other half depends on the light. The
          // background has a zero normal, which is not normalized.
          const double light =
              seen.part < 0 ? 0 : 0.5 + 0.5 * SoftHeadlight::GetBrightness(SoftLanes::Normalize(normal));
          const bool isWrong = std::ranges::any_of(std::array{8, 16, 24}, [&](int shift) {
            // Compares blue, green and red and leaves out alpha. The light makes the product a
            // double, so the difference may be negative although the pixels are unsigned.
            return std::abs((stage.At(x, y) >> shift & 255) - (color >> shift & 255) * light) > 2;
          });
          if (isWrong && wrongPixels++ == 0)
            ADD_FAILURE() << x << " " << y << " is " << std::hex << stage.At(x, y) << std::dec
                          << ", not part " << seen.part << ", surface " << seen.surface;
          // Where the caps of a filter cannot be picked, a pick would find something else than the
          // picture shows, so those pixels are left out.
          if (isAtEye || !seen.isPicked || x % 5 || y % 5 || !isClear(x, y, 2)) continue;
          QORPickPathList hits;
          QORPickingRender render(stage.GetSupport(), x, y, 1, 1, hits);
          render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
          const QORPickPath* nearest = nullptr;
          for (const QORPickPath* const hit : hits.GetPickPathList()) {
            // The order of the hits is not relied on; the smallest depth is the nearest.
            if (!nearest || hit->GetDeep() < nearest->GetDeep()) nearest = hit;
          }
          // If either side is empty, both have to be. A hit on a cap is known by its filter, but
          // its part is not compared; a hit on a surface has no filter and must end in the
          // expected rep.
          if (!nearest || seen.part < 0)
            wrongPicks += nearest || seen.part >= 0;
          else if (seen.surface < 0)
            wrongPicks += !nearest->HasFilter();
          else
            wrongPicks += nearest->HasFilter() || (*nearest)[nearest->Size() - 1] != reps[seen.part];
        }
      }
      EXPECT_EQ(0, wrongPixels);
      EXPECT_EQ(0, wrongPicks);
      // Guards against a case that passes because everything was cut away. Around the eye hardly
      // anything may be clear, so that view is exempt.
      EXPECT_TRUE(isAtEye || shown > 500) << shown;
    }
  }
}

// Small faces are dropped as a whole, by a quicker look than their pixels get.
TEST(DrawnCuts, ManySmallFacesAreCutAsOneLargeOne) {
  for (const Cut& cut : {Volume(Core, true), Volume(Corner, false), Step(-0.25f, 0.2f, -0.1f),
                         Spheres({-0.8, 0, 0}, {0.5, 0.3, 0}, 0.75f), Curve()}) {
    for (const QOR4x4Matrix& placement : {QOR4x4Matrix(), Turned}) {
      Stage small(placement.IsIdentity() ? QORProjectionParallel : QORProjectionPerspective),
          large(small.GetViewpoint().GetProjectionType());
      // Where a cut runs between tiles, it has a border only in the large face.
      for (Stage* stage : {&small, &large}) stage->GetSupport().SetViewMode(QORViewEdges, 0);
      QOR3DBagRep* const tiles = QOR3DBagRep::CreateRep();
      // The tiles are 0.25 wide and fill the same square from -2 to 2 as the large face. Tile 17
      // has its centre at -1.875 + 0.25 = -1.625 in x and y.
      for (int i = 0; i < 256; ++i)
        tiles->AddChild(*MakeSquare(i % 16 / 4.f - 1.875f, i / 16 / 4.f - 1.875f, 0, 0.125f, Red));
      small.Add(MakeBag(placement, Below(cut.make(), tiles)));
      large.Add(MakeBag(placement, Below(cut.make(), MakeSquare(0, 0, 0, 2, Red))));
      small.Draw(), large.Draw();
      int differing = 0;
      for (size_t i = 0; i < small.GetPixels().size(); ++i)
        differing += small.GetPixels()[i] != large.GetPixels()[i];
      // A few pixels may fall to either side where edges of tiles and the cut round differently.
      EXPECT_LE(differing, 4);
    }
  }
}

// A near plane right before the eye leaves little between depths far away.
TEST(DrawnCuts, StayAsTheyAreHoweverNearTheNearPlaneIs) {
  Stage stage(QORProjectionPerspective);
  stage.GetViewpoint().SetClippingMode(3);
  // Seen from a distance of 10, the plates at 9.95 and 10.05 differ by 1e-4 * (1 / 9.95 - 1 /
  // 10.05), about 1e-7 of the depth range. The cut at z = 0 must still tell them apart.
  stage.GetViewpoint().SetClippingValue(1e-4f, 100);
  QOR3DBagRep* const plates = QOR3DBagRep::CreateRep();
  plates->AddChild(*MakeSquare(0, 0, 0.05f, 1, Red));
  plates->AddChild(*MakeSquare(0, 0, -0.05f, 1, Green));
  stage.Add(Below(Volume({{-2, -2, -2}, {2, 2, 0}}, true).make(), plates));
  stage.Draw();
  EXPECT_EQ(Green, stage.At(100, 75));
}

// Near and far planes stand close around the parts, and the plane of the scissor beyond one of them.
TEST(DrawnCuts, AScissorShowsWhatLiesFarFromItsPlane) {
  for (const float z : {-3.f, 3.f}) {
    Stage stage;
    stage.Add(Below(RoundScissor().make(), MakeSquare(0, 0, z, 1, Red)));
    stage.Draw();
    EXPECT_EQ(Red, stage.At(Stage::Width / 2, Stage::Height / 2)) << z;
    // Forty pixels to the left is x = -0.8, which the square covers, but it is 1.0 from the centre
    // of the scissor and beyond its radius of 0.7.
    EXPECT_EQ(Black, stage.At(Stage::Width / 2 - 40, Stage::Height / 2)) << z;
  }
}

TEST(DrawnCuts, CapsMayBeLowlightedOrTransparent) {
  Stage stage;
  stage.Add(Below(Planes({{{}, {0, 0, -1}}}).make(), Parts[0].Make()));
  Part glass{{{{-1, -1, -1}, {0, 1, 1}}}, 0xFF000080};
  QOR3DRep* const rep = glass.Make();
  // Twice below the same plane, it has one cap all the same.
  const Held<QORVisFilter> plane(Planes({{{}, {0, 0, -1}}}).make());
  // Below gives up a reference each time, and Held needs its own until the end.
  for (int i = 0; i < 2; ++i) plane->AddRef();
  stage.Add(Below(plane.get(), Below(plane.get(), rep)));
  stage.Draw();
  EXPECT_EQ(Green, stage.At(125, 75));
  // Each layer has alpha 128. The bottom gives 128 on black, the cap over it 128 + 128 * 127 /
  // 255, about 192. A second cap in the same plane would lead to about 224.
  EXPECT_NEAR(192, stage.At(75, 75) >> 24, 2) << "the cap over the bottom";
  l_QORSupport& letter = stage.GetSupport().GetLetter();
  VisQualityData quality = letter.GetCurrentQuality(true);
  quality.ForceCompiledPath = true;
  letter.ModifyQuality(VisQuality::Static, quality);
  // A copy, because the next Draw replaces the pixels.
  const std::vector<uint32_t> listed = stage.GetPixels();
  stage.Draw();
  EXPECT_TRUE(listed == stage.GetPixels()) << "from draw information";
  letter.SetMultiColorCapping(false);
  stage.Draw();
  // With one colour for all caps, the cap no longer takes that of its part, but it must still be
  // there.
  EXPECT_NE(Green, stage.At(125, 75));
  EXPECT_NE(Black, stage.At(125, 75));
}

TEST(DrawnCuts, WhereAllIsFlattenedNothingIsCut) {
  // The third axis becomes zero, so the matrix has no inverse that could lead back to the space of
  // the cut. The square lands between x = -0.6 and 1.4, columns 70 to 170, and all columns tested
  // below lie within.
  const QOR4x4Matrix flattening(QORMathVector(-1, 0, 0), QORMathVector(0, 0.5, 0), QORMathVector(),
                                QORMathVector(0.4, 0, 0));
  for (const Cut& cut : {Planes({Slant}), Step(0, 0.2f, -0.1f), Volume({{-1, -1, -1}, {0, 1, 1}}, true),
                         Spheres({0, 0, 0}, {1, 0, 0}, 0.5f), Curve(true)}) {
    SCOPED_TRACE(typeid(*Held<QORVisFilter>(cut.make())).name());
    Stage stage;
    stage.Add(MakeBag(flattening, Below(cut.make(), MakeSquare(0, 0, 0.2f, 1, Red))));
    stage.Draw();
    for (const int x : {75, 110, 115, 165}) {
      EXPECT_EQ(Red, stage.At(x, 70)) << x;
      EXPECT_EQ(1, Pick(stage.GetSupport(), static_cast<float>(x), 70, 0).Count()) << x;
    }
  }
}

TEST(DrawnCuts, ReadyMadeSolidsHaveCapsThatArePicked) {
  const float sag = 0.01f;
  for (QOR3DRep* const rep :
       std::initializer_list<QOR3DRep*>{QOR3DCylinderRep::CreateRep({-1, 0, 0}, {1, 0, 0}, 0.8f, &sag),
                                        QOR3DCanonicalSphereRep::CreateRep({}, 0.8)}) {
    rep->SetColorRGBA(0, 255, 0, 255);
    Stage stage;
    stage.Add(Below(Planes({{{}, {0, 0, -1}}}).make(), rep));
    stage.Draw();
    // Row 45 is about y = 0.6. The curved wall leans there and would be darker, so pure green can
    // only be the flat cap.
    EXPECT_EQ(Green, stage.At(103, 45)) << rep->IsA();
    QORPickPathList hits;
    QORPickingRender(stage.GetSupport(), 103, 45, 1, 1, hits)
        .Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
    EXPECT_TRUE(std::ranges::any_of(hits.GetPickPathList(), &QORPickPath::HasFilter)) << rep->IsA();
  }
}

TEST(DrawnCuts, ARenderMayDoWithoutCaps) {
  for (const bool hasCaps : {true, false}) {
    Stage stage;
    stage.Draw();
    stage.Add(Below(Planes({{{}, {0, 0, -1}}}).make(), Part{{{{-1, -1, -1}, {1, 1, 1}}}, Red}.Make()));
    // Lies inside the box, below the cut. The cap at z = 0 hides it; without caps one looks into
    // the open box and sees it.
    stage.Add(MakeSquare(0, 0, -0.5f, 0.5f, Green));
    list<QORViewpoint> viewpoints;
    viewpoints.AppendItem(&stage.GetViewpoint());
    QORVisualizationScheduler::LockCachedDestructions();
    // Culling has to come before the drawing, which shows what it collected in the viewpoint. The
    // lists are reset before destructions are unlocked again.
    QORCullingRender(stage.GetSupport()).Draw(viewpoints, 0, 0);
    const std::unique_ptr<QORDrawRender> render(stage.GetSupport().CreateDrawingRender());
    if (!hasCaps) render->DisableCappingPloygon();
    render->SetWidthAndHeight(Stage::Width, Stage::Height);
    render->Draw(viewpoints, 0, 0);
    stage.GetViewpoint().ResetFilledDisplayList();
    QORVisualizationScheduler::UnlockCachedDestructions();
    stage.Grab();
    EXPECT_EQ(hasCaps ? Red : Green, stage.At(100, 75));
  }
}

TEST(DrawnCuts, HighlightedFacesAreCutToo) {
  for (const Cut& cut : {Volume({{-1.3, -1, -1}, {0, 1, 1}}, true, 0, CutsOverlays),
                         Spheres({-0.6, 0, 0}, {-0.7, 0, 0}, 0.7f, CutsOverlays)}) {
    QOR3DRep* const rep = MakeSquare(0, 0, 0, 1, Red);
    rep->SetHighlightMode(1, 0);
    Stage stage;
    stage.Add(Below(cut.make(), rep));
    stage.Draw();
    // The highlight has a colour of its own, so the kept half is neither background nor red.
    // Column 125 is x = 0.5, outside the box and 1.1 from the nearer centre of the balls.
    EXPECT_TRUE(stage.At(75, 70) != Black && stage.At(75, 70) != Red);
    EXPECT_EQ(Black, stage.At(125, 70));
  }
}

TEST(DrawnCuts, LinesAndMarkersAreCutAndOverlaysAsTheFlagsSay) {
  for (const unsigned flags : {0u, CutsOverlays}) {
    for (const Cut& cut : {Volume({{-1.3, -1, -1}, {0, 1, 1}}, true, 0, flags),
                           Spheres({-0.6, 0, 0}, {-0.7, 0, 0}, 0.7f, flags), Curve(true, flags)}) {
      // The heights put each line through the middle of a row: 0.21 * 50 = 10.5, which is row 64
      // from the centre at 75, and 0.31 leads to row 59 in the same way.
      const float edge[] = {-2, 0.21f, 0, 2, 0.21f, 0}, overlay[] = {-2, 0.31f, 0, 2, 0.31f, 0},
                  dots[] = {-0.5f, 0.5f, 0, 0.5f, 0.5f, 0};
      QOR3DCustomRep* const rep =
          MakeRep(new QOR3DLineGP(edge, 2, QORCopyPoints, QORLineOpen), LineLook(Red));
      rep->AddGP(new QOR3DLineGP(overlay, 2, QORCopyPoints, QORLineOpen),
                 QORGraphicAttributeSet::FromRGBA(Green, QORTypeOverlay));
      rep->AddGP(new QOR3DMarkerGP(dots, 2, FULLSQUARE, QORCopyPoints), LineLook(Blue));
      Stage stage;
      stage.Add(Below(cut.make(), rep));
      stage.Draw();
      // The right half loses line and marker in any case, the overlay only with the flag.
      EXPECT_EQ((std::array{Red, Black, Blue, Black, Green, flags ? Black : Green}),
                (std::array{stage.At(75, 64), stage.At(125, 64), stage.At(75, 50), stage.At(125, 50),
                            stage.At(75, 59), stage.At(125, 59)}));
    }
  }
}

// Sections lead through the very edges of turned parts, which cos and sin put on either side.
TEST(DrawnCuts, RoundingCutsNoLineInThePlane) {
  constexpr float Height = 0.21f;
  // The first line is one float step below the plane and must survive. The second is 0.005 below,
  // a quarter of a pixel, so it would still fall into row 64 and only the cut can remove it.
  for (const auto& [y, isSeen] : {std::pair(std::nextafter(Height, 0.f), true), std::pair(0.205f, false)}) {
    const float edge[] = {-1, y, 0, 1, y, 0};
    Stage stage;
    stage.Add(Below(Planes({{{0, Height, 0}, {0, 1, 0}}}).make(),
                    MakeRep(new QOR3DLineGP(edge, 2, QORCopyPoints, QORLineOpen), LineLook(Red))));
    stage.Draw();
    EXPECT_EQ(isSeen ? Red : Black, stage.At(75, 64));
    EXPECT_EQ(isSeen, Pick(stage.GetSupport(), 75, 64.5f, 1).Count());
  }
}

// The centres of bolts around an axis, by their points or by the places of one point.
TEST(DrawnCuts, RoundingCutsNoMarkerInThePlane) {
  // The errors are of the size that rounding leaves next to 1: -8e-8 in floats for the point, and
  // -1e-16 in doubles for the matrix below. Both put the marker under the plane y = 0.
  const float turned[] = {-1, -8e-8f, 0}, origin[] = {0, 0, 0};
  for (const bool isPlaced : {false, true}) {
    QOR4x4Matrix placement;
    if (isPlaced) placement.SetTranslation(QORMathPoint(-1, -1e-16, 0));
    Stage stage;
    stage.Add(Below(Planes({{{0, 0, 0}, {0, 1, 0}}}).make(),
                    MakeBag(placement, MakeRep(new QOR3DMarkerGP(isPlaced ? origin : turned, 1, FULLSQUARE,
                                                                 QORCopyPoints),
                                               LineLook(Red)))));
    stage.Draw();
    EXPECT_EQ(Red, stage.At(50, 75));
    EXPECT_EQ(1, Pick(stage.GetSupport(), 50, 75, 1).Count());
  }
}

// Where the matrix puts some of its corners beyond.
TEST(DrawnCuts, FacesAndTextsInWhichThePlaneStandsStayWhole) {
  const auto format =
      GetTextFormat("DejaVu Sans", 20, QORFreeType::FontWeightNormal, QORFreeType::FormatHint3D);
  // Moves the text to z = 1, into the plane of the cut, where the top of the box lies too.
  const QOR4x4Matrix shrink({0.05, 0, 0}, {0, 0.05, 0}, {0, 0, 0.05}, QORMathVector(-1, 0, 1));
  for (const bool isText : {false, true})
    for (const float angle : {0.1f, 0.3f, 0.5f, 0.7f}) {
      std::vector<uint32_t> pictures[2];
      for (const bool isCut : {false, true}) {
        QOR3DRep* part;
        if (isText)
          part = MakeBag(shrink, MakeRep(new QORFreeTypeTextGP({}, "Hand", format.get()), FaceLook(Red)));
        else
          part = Part{{{{-1, -1, -1}, {1, 1, 1}}}, Red}.Make();
        if (isCut) part = Below(Planes({{{0, 0, 1}, {0, 0, -1}}}).make(), part);
        Stage stage;
        stage.Add(MakeBag(QOR4x4Matrix(QORMathVectorf(angle, 0.2f, 0.4f), QORMathPointf()), part));
        stage.Draw();
        pictures[isCut] = stage.GetPixels();
        // More than 200 pixels must be drawn, or two empty pictures would count as equal.
        EXPECT_LT(std::ranges::count(pictures[isCut], Black), Stage::Width * Stage::Height - 200);
      }
      EXPECT_EQ(pictures[0], pictures[1]) << isText << ", " << angle;
    }
}

TEST(DrawnCuts, OnlyWithItsOptionACurveFollowsItsBag) {
  for (const bool follows : {false, true}) {
    Stage stage;
    stage.Add(MakeBag(QOR4x4Matrix(QORMathVectorf(1, 0, 0)),
                      Below(Curve(follows).make(), MakeSquare(0, 0, 0, 3, Red))));
    stage.Draw();
    // The pixel is x = 0.5, y = 0.5 in the world, outside the L. In the bag, which is moved by 1,
    // it is x = -0.5, where the L reaches up to y = 1.
    EXPECT_EQ(follows ? Red : Black, stage.At(125, 50));
  }
}

// The uncut part stands in a bag of its own, so its filters begin again under another matrix.
TEST(DrawnCuts, AnUncutPartStaysWholeAndItsSiblingsCut) {
  struct Strategy : QORVisAnnotationStrategy {
    // Leads to the same rep whatever path is asked for, so the path with a single plain object
    // below is enough.
    HRESULT BuildRepPath(QORRepPath& reps, const QORPathElement&) override {
      return reps.AddRep(*rep, 1), S_OK;
    }
    QORRep* rep;
  };
  const Box left{{-3, -3, -3}, {0, 3, 3}};
  for (const Cut& cut : {Volume(left, true, 0, SparesUncut), Spheres({-9, 0, 0}, {-20, 0, 0}, 9, SparesUncut),
                         Step(0, 1, -1)}) {
    const Held<Strategy> strategy(new Strategy);
    QOR3DRep* const spared = MakeSquare(-1, 0.7f, 0, 0.6f, Green);
    // The pointer has no value before this, so it must be set before the annotation can ask for
    // the path.
    strategy->rep = spared;
    QOR3DBagRep* const moved =
        MakeBag(QOR4x4Matrix(QORMathVectorf(1, 0, 0)), MakeSquare(-1, 0, -0.5f, 1.4f, Blue));
    moved->AddChild(*spared);
    moved->AddChild(*MakeSquare(-1, -0.7f, 0, 0.6f, Red));
    QORVisAnnotation* annotation = nullptr;
    QORVisAnnotation::Create(annotation, strategy.get(), QORVisAnnotation::Plain);
    QORVisAnnotationValue uncut;
    uncut.OverloadProperty(uncut.PropUncut);
    uncut.SetPropertyValue(uncut.ValueUncut, 1);
    const Held<QORBaseUnknown> object(new QORBaseUnknown);
    QORPathElement path;
    path.AddChildElement(object.get());
    annotation->AddPath(&path, uncut);
    // More than six, of which the inner ones spare nothing.
    QOR3DRep* scene = Below(annotation, moved);
    for (int i = 0; i < 7; ++i) scene = Below(Volume({{-3, 1.1, -3}, {3, 3, 3}}, false).make(), scene);
    Stage stage;
    stage.Add(Below(cut.make(), scene));
    stage.Draw();
    // In the world the green square spans x from -0.6 to 0.6. At column 115 it is beyond the cut
    // at x = 0 but spared; at row 15, y = 1.2, the inner volumes take it, as they cut from 1.1
    // upwards. Red and blue are gone to the right of the middle.
    EXPECT_EQ((std::array{Green, Green, Black, Red, Black, Blue, Black}),
              (std::array{stage.At(85, 40), stage.At(115, 40), stage.At(115, 15), stage.At(85, 110),
                          stage.At(115, 110), stage.At(50, 75), stage.At(150, 75)}));
    const auto getPicked = [&stage](float x, float y) {
      const Pick pick(stage.GetSupport(), x, y, 0);
      return pick.Best() ? GetColor(*pick.Best()) : Black;
    };
    EXPECT_EQ((std::array{Green, Green, Black, Red, Black, Blue, Black}),
              (std::array{getPicked(85, 40), getPicked(115, 40), getPicked(115, 15), getPicked(85, 110),
                          getPicked(115, 110), getPicked(50, 75), getPicked(150, 75)}));
  }
}

TEST(DrawnCuts, WorkersFindTheBoxThatOneThreadDoes) {
  using Render = QOR3DBoundingBoxRender;
  // The fixed seed gives the same scenes at each run.
  std::mt19937 random(1);
  const auto any = [&] { return std::uniform_real_distribution<float>(-1, 1)(random); };
  const std::vector<Cut> cases[] = {{},
                                    {Planes({Slant})},
                                    {Planes(Inwards(Core))},
                                    {WoundScissor()},
                                    {RoundScissor(), Planes({Slant})},
                                    {Planes({Slant}), WoundScissor()},
                                    {Step(0, 0.2f, -0.1f)}};
  Stage stage;
  for (const std::vector<Cut>& cuts : cases) {
    QOR3DBagRep* scene = QOR3DBagRep::CreateRep();
    std::vector<float> dots(3 * 2000);
    std::ranges::generate(dots, any);
    scene->AddChild(*MakeRep(new QOR3DMarkerGP(dots.data(), 2000, DOT, QORCopyPoints), LineLook(Red)));
    std::vector<uint8_t> indices(3 * 50);
    std::ranges::generate(indices, [&] { return random() % 8; });
    QORVizPrimitiveSet* const packed =
        BoxBodies::MakeSet(new QORViz3DFace(indices.data(), 50, nullptr, 0, nullptr, nullptr, 0, nullptr, 0,
                                            nullptr, true, 0, nullptr),
                           QORVizFace);
    QORVizVertexBufferRep* const body = QORVizVertexBufferRep::CreateRep();
    body->SetVertexBuffer(BoxBodies::MakeBuffer().get());
    body->SetSets(1, &packed);
    body->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 4, 0));
    scene->AddChild(*body);
    for (int i = 0; i < 30; ++i) {
      const QOR4x4Matrix turn(QORMathVectorf(any(), any(), any()), QORMathPointf());
      scene->AddChild(*MakeBag(turn, MakeBall(any(), any(), any(), 0.5f, Red)));
    }
    // Each filter gets a turned bag around it, so with two cuts the inner one is turned twice and
    // the matrices of the filters differ.
    for (const Cut& cut : cuts) scene = MakeBag(Turned, Below(cut.make(), scene));
    // Scenes of earlier cases stay in the stage but do not count, since measure draws only this
    // one.
    stage.Add(scene);
    const auto measure = [&](int mode) {
      Render render(stage.GetSupport(), QORMathTransformation(), Render::BoxAndBox3D, false);
      render.SetOptimizationMode(mode);
      render.SetFiltersApply(1);
      scene->Draw(render, 0);
      std::array<QORMathPointf, 4> corners;
      EXPECT_EQ(S_OK, render.GetBoundingBox(corners[0], corners[1]));
      EXPECT_EQ(S_OK, render.GetBoundingBox3D(corners[2], corners[3]));
      // The corners are already read here, so the second round does not affect the result. It lets
      // the render be destroyed while work may still be waiting.
      render.Reset();
      scene->Draw(render, 0);  // and ends with commands under way
      return corners;
    };
    // The box found in one pass without threads is the measure for the modes with workers.
    const auto alone = measure(Render::OnePass);
    for (const int mode : {Render::OnePassWithThreads, Render::TwoPassesWithThreads}) {
      const auto found = measure(mode);
      for (int i = 0; i < 4; ++i)
        EXPECT_LT((found[i] - alone[i]).Norm(), 1e-4) << "case " << &cuts - cases << ", corner " << i;
    }
  }
}

}  // namespace
