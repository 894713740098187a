// Space as profiles divide it: the mesh, its zones, their surfaces, and these on the screen.

#include <gtest/gtest.h>
#include <map>
#include <random>
#include <set>
#include <thread>

#include "Math/QORMathPlane.h"
#include "bounds/QORExtent.h"
#include "filters/QORVisClippingSectionsFilter.h"
#include "filters/l_QORVisClippingSectionsFilter.h"
#include "geometry/QOR3DViewport.h"
#include "reps/QOR3DFilterBagRep.h"
#include "sections/QORVisClippingProfile.h"
#include "sections/QORVisPentahedron.h"
#include "sections/QORVisSectionPolygon.h"
#include "support/Held.h"
#include "support/Stage.h"

namespace {

using Manager = QORVisProfileSectionManager;
using Cell = QORVisTetrahedron;
using Vertex = QORVisPolyhedronVertex;
constexpr double Turn = 2 * std::numbers::pi;

// A profile, and what it should do. It does not cross itself.
struct Profile {
  std::vector<QORMathPointf> points;
  QORMathDirectionf direction{0, 0, 1};
  int orientation = 1;

  // The points go over as packed floats, so the count is of points, not of coordinates, and the
  // list must hold at least one point, since its first is dereferenced.
  Held<QORVisClippingProfile> Make() const {
    Held<QORVisClippingProfile> profile(QORVisClippingProfile::Create({}, direction, orientation));
    profile->SetPolygon(points.size(), &points[0].x);
    return profile;
  }

  // A strip of the plane that runs without end along the profile's direction and reaches between
  // the two bounds along the plane's second direction, both measured from the plane's origin.
  struct Wall {
    QORMathPlane plane;
    double from, to;
  };
  // Each bound is the segment's projection on the second direction rather than its length, because
  // a segment may slant towards the direction, as in the zigzag case, whose points climb while its
  // direction leans.
  std::vector<Wall> GetWalls() const {
    std::vector<Wall> walls;
    for (size_t i = 1; i < points.size(); ++i) {
      const QORMathVector segment = QORMathPoint(points[i]) - QORMathPoint(points[i - 1]);
      const QORMathPlane plane(points[i - 1], direction, segment);
      // A repeated point gives a segment of no length and hence no wall, so the joint is then
      // shared by the walls before and after it.
      if (segment.Norm() > 0) walls.push_back({plane, 0, segment * plane.GetSecondDirection()});
    }
    // Closed means that the ends are exactly equal, without tolerance. An open profile has its
    // first and last walls run on for ever. A profile that is one point repeated has no walls, but
    // it returns here before the first is touched.
    if (points.front() == points.back()) return walls;
    walls.front().from = -INFINITY;
    walls.back().to = INFINITY;
    return walls;
  }

  // To the nearest wall, positive on the side that is cut away. At a joint both walls have a say.
  double GetSignedDistance(const QORMathPoint& point) const {
    // For each wall the distance joins the height over its plane with the overshoot past its
    // bounds; the position along the direction does not count. Infinite bounds work in the clamp
    // and leave no overshoot.
    double nearest = INFINITY, side = 0;
    for (const auto& [plane, from, to] : GetWalls()) {
      double u, v;
      plane.Project(point, u, v);
      const double height = plane.GetNormal() * (point - plane.GetOrigin());
      const double distance = std::hypot(height, v - std::clamp(v, from, to));
      if (distance < nearest * (1 - 1e-9)) nearest = distance, side = 0;
      // For walls that rise from (-1, -2) to (0, 0) and fall to (1, -2), the point (1, 1) is
      // nearest to the joint on both. Its heights are 0.45 and 1.34 with opposite signs, so the
      // sum takes the side of the larger, where either wall alone could give the wrong one.
      if (distance <= nearest * (1 + 1e-9)) side += height;
    }
    return std::copysign(nearest, side * orientation);
  }
};

// Size and place tell the tests where and how widely to sample; they do not change the geometry,
// so whoever changes the points has to keep them in step.
struct Case {
  std::string name;
  std::vector<Profile> profiles;
  double size = 1;
  QORMathVector place = {};

  // Each Held is a temporary that ends with its statement, so this counts on Append to take a hold
  // of its own. Success is expected even of profiles that cut nothing. The check is an EXPECT
  // because an ASSERT cannot stand in a function that returns a value.
  Manager Make() const {
    QORVisHeldList<QORVisClippingGeom> geoms;
    for (const Profile& profile : profiles) geoms.Append(profile.Make().get());
    Manager manager;
    manager.SetClippingGeomList(geoms.ToList());
    EXPECT_EQ(manager.ComputeFullZones(), S_OK);
    return manager;
  }

  // A point is cut if at least one profile cuts it, so the greatest distance decides: -3 and 2
  // make 2, which is cut, while -3 and -1 make -1, the way to the nearer wall.
  double GetSignedDistance(const QORMathPoint& point) const {
    double farthest = -INFINITY;
    for (const Profile& profile : profiles) farthest = std::max(farthest, profile.GetSignedDistance(point));
    return farthest;
  }

  // The place is left at the origin, so this suits cases that have not been moved.
  Case Scaled(float factor) const {
    Case scaled = {name + " times " + std::to_string(factor), profiles, size * factor};
    for (Profile& profile : scaled.profiles)
      for (QORMathPointf& point : profile.points) point = point * factor;
    return scaled;
  }

  // The way replaces the place instead of adding to it, so this too expects a case that still lies
  // at the origin. Near 3000 neighbouring floats are about 0.00024 apart, so the move also
  // roughens the shape.
  Case Moved(const QORMathVectorf& way) const {
    Case moved = {name + ", far away", profiles, size, QORMathVector(way)};
    for (Profile& profile : moved.profiles)
      for (QORMathPointf& point : profile.points) point = point + way;
    return moved;
  }
};

// Order and names matter to other tests: the one on letters takes the second case, and the one on
// surfaces looks for the name "plane".
std::vector<Case> PlainCases() {
  const Profile step{{{-1, -0.4f, 0}, {0.1f, -0.4f, 0}, {0.1f, 0.3f, 0}, {1, 0.3f, 0}}};
  Profile zigzag{{}, {0.2f, 0.1f, 1}, -1}, arc;
  // Seven points go from x = -1 to 1 with y in turn at -0.4 and 0.5, and z rises to 0.6, so the
  // points do not lie in a plane across the direction.
  for (int i = 0; i < 7; ++i) zigzag.points.emplace_back(i / 3.f - 1, i % 2 ? 0.5f : -0.4f, i / 10.f);
  for (int i = 0; i <= 20; ++i)
    arc.points.emplace_back(std::cos(i * Turn / 50), std::sin(i * Turn / 50) - 0.5, 0);
  // The first point comes again at the end, which is what makes the profile closed. One more case
  // below uses the same points with the orientation turned round, so that what was cut is kept.
  const Profile closed{{{0, 0, 0},
                        {0, 0.6f, 0},
                        {-0.7f, 0.6f, 0},
                        {-0.7f, -0.6f, 0},
                        {0.7f, -0.6f, 0},
                        {0.7f, 0, 0},
                        {0, 0, 0}}};
  // In "straight on" the first three segments all have the slope 0.3 and differ by rounding alone.
  // The two cases with 2e-6 put a corner that far from the wall of another profile.
  return {{"plane", {{{{-1, 0.2f, 0}, {1, 0.1f, 0}}}}},
          {"step", {step}},
          {"zigzag", {zigzag}},
          {"arc", {arc}},
          {"crossing", {step, {{{0.5f, 0, -1}, {-0.3f, 0, 0}, {0.6f, 0, 1}}, {0, 1, 0}}}},
          {"box edges", {{{{-1, -1, 0}, {0, 0, 0}, {1, -1, 0}}}}},
          {"box corners", {{{{1, 0, 0}, {0, 0, 0}, {0, 1, 0}}, {1, 1, 1}}}},
          {"straight on",
           {{{{-1, -0.3f, 0}, {-0.3f, -0.09f, 0}, {0.2f, 0.06f, 0}, {0.7f, 0.21f, 0}, {0.7f, 1, 0}}}}},
          {"repeated points", {{{{-1, 0, 0}, {-1, 0, 0}, {0, 0, 0}, {0, 0, 0}, {0, 1, 0}}}}},
          {"the same wall twice", {step, step}},
          {"a corner just beside a wall",
           {{{{-1, 0, 0}, {1, 0, 0}}}, {{{-0.5f, -1, 0}, {-0.3f, 2e-6f, 0}, {0, 0.6f, 0}, {0.5f, -1, 0}}}}},
          {"a corner beside a wall that runs across",
           {{{{-1, 0, 0}, {1, 0, 0}}},
            {{{0, -1, 0.5f}, {0, 2e-6f, 0.3f}, {0, 0.6f, 0}, {0, -1, -0.5f}}, {1, 0, 0}}}},
          {"hole", {closed}},
          {"only inside", {{closed.points, {0, 0, 1}, -1}}},
          {"crossing holes",
           {closed, {{{0.5f, 0, 0.5f}, {-0.5f, 0, 0}, {0.6f, 0, -0.4f}, {0.5f, 0, 0.5f}}, {0, 1, 0}}}}};
}

// Among the random ones, those whose flat joints and narrow walls are hardest on the mesh.
constexpr int HardRounds[] = {343, 439, 833, 893, 1033, 1273, 1583, 2083, 2373, 2643};

// With these and ten more, or as many as the environment asks for.
std::vector<Case> AllCases() {
  std::vector<Case> cases = PlainCases();
  // The seed is fixed, so a round's number stands for the same shape in each run. That holds as
  // long as no draw is added, dropped or moved in the loop below.
  std::mt19937 random(3);
  std::uniform_real_distribution<float> any(-1, 1);
  const char* const rounds = std::getenv("HALVORN_TEST_ROUNDS");
  const int count = rounds ? std::atoi(rounds) : 10;
  // With the default count this makes 2644 rounds, although twenty of them are kept: those in
  // between have to draw their numbers, or the hard rounds would come out as other shapes. A count
  // of 0, which text without a number also gives, leaves the hard ones.
  for (int i = 0; i < std::max(count, std::ranges::max(HardRounds) + 1); ++i) {
    Case& added = cases.emplace_back("random " + std::to_string(i));
    // Even rounds get one profile, odd rounds a second, which cuts on the other side.
    for (int k = 0; k <= i % 2; ++k) {
      // Braces have the three draws made from left to right, which parentheses would not promise.
      // The draws are made even where the factor is 0, as for the first profile of each third
      // round.
      const QOR4x4Matrix turn(QORMathVectorf{any(random), any(random), any(random)} * (k ? 1 : i % 3),
                              QORMathPointf());
      Profile& profile =
          added.profiles.emplace_back(Profile{{}, turn * QORMathDirectionf(0, 0, 1), k ? -1 : 1});
      // Some go almost straight on, some keep to a grid.
      const float swing = i % 5 == 3 ? std::pow(10.f, 3 * any(random) - 4) : 1;
      // The points advance by 0.4 in x from -1 to 1 before they are turned, so the line cannot
      // cross itself whatever y is drawn, as Profile demands.
      for (int j = 0; j < 6; ++j) {
        // One draw is made in either branch. On the grid y is one of -0.8, -0.4, 0, 0.4 and 0.8,
        // so points often line up; a small swing lies between 1e-7 and 0.1.
        const float y = i % 5 == 4 ? std::round(2 * any(random)) * 0.4f : swing * any(random);
        profile.points.push_back(turn * QORMathPointf(j * 0.4f - 1, y, 0));
      }
    }
    // The round is dropped only after it has drawn all its numbers.
    if (i >= count && !std::ranges::count(HardRounds, i)) cases.pop_back();
  }
  // The size is taken once before the loop, as the list grows while it runs and the end would
  // otherwise keep moving away.
  for (size_t i = 0, plain = cases.size(); i < plain; ++i) cases.push_back(cases[i].Scaled(100000));
  return cases;
}

// With these at another place, and an arc of many walls.
std::vector<Case> AllCasesAndPlaces() {
  std::vector<Case> cases = AllCases();
  // Its 150 walls span about 154 degrees on a radius of 20, each about 0.36 long. At 60000 floats
  // are about 0.004 apart, so there each joint is off by up to a hundredth of a wall.
  Profile fine;
  for (int i = 0; i <= 150; ++i)
    fine.points.emplace_back(20 * std::cos(i * Turn / 350), 20 * std::sin(i * Turn / 350), 0);
  for (const Case& test : PlainCases()) cases.push_back(test.Moved({3000, -2000, 700}));
  for (const float distance : {0.f, 1000.f, 60000.f})
    cases.push_back(Case{"fine", {fine}, 20}.Moved({distance, distance, distance}));
  // It lies on the other wall but for rounding.
  cases.push_back(
      {"a joint on a wall, in metres",
       {{{{-0.002f, 0, -0.011f}, {0.004f, 0, -0.003f}}, {0, 1, 0}},
        {{{0.003f, -0.01f, 0.004f}, {0, 0, 0}, {-0.003f, 0.01f, -0.004f}, {-0.003f, 0.02f, -0.004f}},
         {-0.8f, 0, 0.6f},
         -1}},
       0.01});
  return cases;
}

list<Cell> CellsOf(Manager& manager) {
  list<Cell> cells;
  EXPECT_EQ(manager.GetTetrahedronList(cells), S_OK);
  return cells;
}

// The volume alone could hide a gap behind an overlap of the same size, so each face is looked at
// as well: it is shared by two cells that name each other, or it has one cell, no neighbour and a
// place on the box.
void ExpectSoundMesh(Manager& manager) {
  const list<Cell> cells = CellsOf(manager);
  const QORVisSectionBox& box = manager.GetBox();
  double volume = 0;
  // The key is a set because two cells may list the corners of their common face in different
  // orders. It compares addresses, so cells have to share the vertices themselves; equal
  // coordinates are not enough.
  std::map<std::set<const Vertex*>, std::vector<std::pair<const Cell*, const Cell*>>> sidesOfFaces;
  for (const Cell* const cell : cells) {
    volume += cell->GetVolume();
    for (int face = 0; face < 4; ++face) {
      const auto [a, b, c] = cell->GetFace(face);
      sidesOfFaces[{a, b, c}].emplace_back(cell, cell->GetAdjacentTetrahedronFromFace(face));
    }
  }
  EXPECT_NEAR(volume / (8 * box.half * box.half * box.half), 1, 1e-7);
  for (const auto& [face, sides] : sidesOfFaces) {
    // The mean of the three corners reaches a side only if all three lie on it, given that none
    // lies outside the box. The initialiser is there because C++17 does not let a lambda capture a
    // structured binding by default.
    const auto liesOnBox = [&, &face = face](int axis) {
      double sum = 0;
      for (const Vertex* const vertex : face) sum += (vertex->GetVertex() - box.middle) * box.axes[axis];
      return std::abs(sum) / 3 > box.half - 1e-3;
    };
    if (sides.size() == 1)
      ASSERT_TRUE(!sides[0].second && (liesOnBox(0) || liesOnBox(1) || liesOnBox(2)));
    else
      ASSERT_TRUE(sides.size() == 2 && sides[0].first == sides[1].second &&
                  sides[1].first == sides[0].second);
  }
}

TEST(Sections, CellsFillTheBoxAndShareTheirFaces) {
  for (const Case& test : AllCasesAndPlaces()) {
    // The checks in the helper do not name the case, so the trace does.
    SCOPED_TRACE(test.name);
    Manager manager = test.Make();
    ExpectSoundMesh(manager);
    EXPECT_LT(CellsOf(manager).Size(), 5000);
  }
}

TEST(Sections, PointsAreJudgedByTheirSideOfTheProfiles) {
  std::mt19937 random(4);
  std::uniform_real_distribution<double> any(-1, 1);
  for (const Case& test : AllCasesAndPlaces()) {
    const Manager manager = test.Make();
    int wrong = 0;
    // Mistakes are counted, so that a broken case gives one message instead of thousands. Inside
    // the box no allowance is added; outside, a point 100 from the place is judged if it is at
    // least 2 from the walls.
    const auto judge = [&](const QORMathPoint& point) {
      // Beyond the mesh a narrow wall may take others along, which leave it at a flat angle.
      const double distance = test.GetSignedDistance(point),
                   doubt =
                       manager.GetBox().Holds(point) ? 0 : point.DistanceTo(QORMathPoint(test.place)) / 50;
      // The limit is a little under 0.05 because the points near the walls are put at just that
      // height, and rounding must not excuse them.
      wrong += std::abs(distance) >= std::max(0.0499, doubt) && manager.IsCut(point) != (distance > 0);
    };
    // The points take turns, 250 for each reach, and the reach grows with the case's size.
    constexpr double distances[] = {2, 30, 1000, 100000};
    for (int i = 0; i < 1000; ++i)
      judge(QORMathPoint(test.place) +
            QORMathVector(any(random), any(random), any(random)) * (test.size * distances[i % 4]));
    // Close to the walls, and on the faces that cells have there.
    for (const Profile& profile : test.profiles) {
      // The points spread over the wall's whole plane, also past its bounds, where the mesh may go
      // on with the plane though there is no wall.
      for (const auto& [plane, from, to] : profile.GetWalls()) {
        for (int i = 0; i < 100; ++i)
          judge(plane.EvalPoint(any(random) * test.size, any(random) * test.size) +
                plane.GetNormal() * (i % 2 ? 0.05 : -0.05));
      }
    }
    // A grid of five by five by five from -2 to 2: 67, for instance, gives (0, 1, 0). Such points
    // lie on the straight lines and planes that the plain cases favour, which random ones miss.
    for (int i = 0; i < 125; ++i)
      judge(QORMathPoint(test.place) + QORMathVector(i % 5 - 2, i / 5 % 5 - 2, i / 25 - 2) * test.size);
    EXPECT_EQ(wrong, 0) << test.name;
  }
}

// The mesh is a million times as large, and rounding folds its narrow cells.
TEST(Sections, FineHolesAcrossOneAnotherLeaveASoundMesh) {
  Case holes;
  // The two directions are at right angles, and both holes run through the origin.
  for (const QORMathDirectionf& direction : {QORMathDirectionf(1, 2, -1), QORMathDirectionf(1, 0, 1)}) {
    const QORMathPlane across{QORMathPoint(), QORMathVector(direction)};
    Profile& hole = holes.profiles.emplace_back(Profile{{}, direction});
    for (int i = 0; i < 12; ++i) {
      const QORMathPoint point =
          across.EvalPoint(0.001 * std::cos(i * Turn / 12), 0.001 * std::sin(i * Turn / 12));
      hole.points.emplace_back(point.x, point.y, point.z);
    }
    // The first point is copied, because a full turn put through cosine and sine need not give the
    // same floats, and the profile would count as open.
    hole.points.push_back(hole.points[0]);
  }
  Manager manager = holes.Make();
  ExpectSoundMesh(manager);
  EXPECT_TRUE(manager.IsCut({}));
  // This point is about 0.002 from the axis of one hole and 0.0058 from the other's, and both have
  // a radius of 0.001.
  EXPECT_FALSE(manager.IsCut({0.003, 0.0033, -0.0037}));
}

// Of a pocket, far from the origin: the points lie closer together than is good for their floats.
TEST(Sections, FineFilletsAreCutAllTheSame) {
  // A fillet is about 6.5 long, so its points are 0.013 apart, while floats near 909 have a
  // spacing of 0.00006. Rounding thus turns single walls by a noticeable angle.
  constexpr int Steps = 500;
  constexpr double Quarter = 1.5708, Radius = 4.1109667262779475, Width = 255.01320852794669,
                   Height = 91.602553444820899, Tilt = 0.043371717620305769;
  Profile contour;
  const auto add = [&](double x, double y) {
    contour.points.emplace_back(909.35629985882736 + x * std::cos(Tilt) - y * std::sin(Tilt),
                                -289.64443550261893 + x * std::sin(Tilt) + y * std::cos(Tilt), 1369.5121f);
  };
  add(-Width, 0);
  for (const double x : {0.0, Width}) {
    for (int corner = 0; corner < 2; ++corner) {
      for (int i = 0; i <= Steps; ++i) {
        const double across = Radius * std::sin(Quarter * i / Steps),
                     along = Radius * std::cos(Quarter * i / Steps);
        // The contour goes from (-Radius, 0) round to (0, Radius), up and round to (Radius,
        // Height), across, and down the same way at Width to end at (Width + Radius, 0). The order
        // has to be kept, as neighbouring points become walls.
        if (x == 0)
          corner == 0 ? add(across - Radius, Radius - along) : add(Radius - along, Height - Radius + across);
        else
          corner == 0 ? add(x - Radius + across, Height - Radius + along)
                      : add(x + Radius - along, Radius - across);
      }
    }
  }
  add(2 * Width, 0);
  const Case test{
      "pocket", {contour}, Width, QORMathVector(contour.points[100].x, contour.points[100].y, 1369)};
  const Manager manager = test.Make();
  std::mt19937 random(5);
  std::uniform_real_distribution<double> any(-1, 1);
  for (int i = 0; i < 300; ++i) {
    const double reach = i % 2 ? 10 : 400;
    // All but two of the points belong to fillets, so nearly all samples gather there, in turn
    // within 400 and within 10 along each axis.
    const QORMathPoint point = QORMathPoint(contour.points[random() % contour.points.size()]) +
                               QORMathVector(any(random), any(random), any(random)) * reach;
    const double distance = test.GetSignedDistance(point);
    // Points closer than 0.01 to a wall are left out, as rounding may move the wall past them.
    EXPECT_TRUE(std::abs(distance) < 0.01 || manager.IsCut(point) == (distance > 0)) << i;
  }
}

TEST(Sections, SurfacesEncloseTheirZones) {
  for (const Case& test : AllCases()) {
    Manager manager = test.Make();
    // The map goes through the zones by ascending number, and the loop below reads the triangle
    // counts in step with it, so the surfaces have to come in that order.
    std::map<int, double> volumes;
    for (int full = 0; const Cell* const cell : CellsOf(manager))
      if (SUCCEEDED(manager.IsFullTetrahedron(cell, full)) && full)
        volumes[cell->GetZoneNum()] += cell->GetVolume();
    float *vertices, *normals;
    int floatCount, *indices, *counts, zoneCount;
    const HRESULT result =
        manager.ComputeFullZoneSurfaces(vertices, normals, floatCount, indices, counts, zoneCount);
    ASSERT_EQ(result, volumes.empty() ? E_FAIL : S_OK) << test.name;
    // Without a full zone the call fails, and the arrays must be neither read nor deleted.
    if (volumes.empty()) continue;
    ASSERT_EQ(zoneCount, std::ssize(volumes)) << test.name;
    const double half = manager.GetBox().half;
    const int *index = indices, *count = counts;
    for (const auto& [zone, volume] : volumes) {
      double enclosed = 0;
      for (int i = *count++; i > 0; --i, index += 3) {
        // An index counts floats, not vertices, so it is added to the pointer as it is. The shift
        // does not alter the sum for a closed surface, but it makes a missing face show, even one
        // whose plane goes through the origin.
        const auto corner = [&](int k) {
          return QORMathVector(vertices + index[k]) + QORMathVector(1, 2, 3) * half;
        };
        // Each triangle adds the signed volume of its pyramid to the shifted origin. The minus
        // fits corners that run clockwise when seen from outside.
        enclosed -= corner(0) * (corner(1) ^ corner(2)) / 6;
      }
      // Far from the model, floats and the tolerance of walls leave so much.
      EXPECT_NEAR(enclosed, volume, (0.03 + 1e-6 * half) * half * half) << test.name << ", zone " << zone;
    }
    if (test.name == "plane") {
      EXPECT_EQ(counts[0], 12) << "each side is merged into two triangles";
    }
    // The arrays belong to the caller.
    delete[] vertices, delete[] normals, delete[] indices, delete[] counts;
  }
}

TEST(Sections, AFaceWithAHoleIsMergedAroundIt) {
  QORVisHeldList<Vertex> grid;
  QORVisHeldList<QORVisTriangle3D> faces;
  // A sheet of six by six vertices on the plane z = x, so that merging has to work on a tilted
  // face.
  for (int i = 0; i < 36; ++i) grid.Adopt(new Vertex(QORMathPoint(i % 6, i / 6, i % 6)));
  for (int i = 0; i < 30; ++i) {
    // The last column has no neighbour to its right, and 14 is the middle square of the five by
    // five, which leaves 24 squares, or 48 triangles.
    if (i % 6 == 5 || i == 14) continue;
    faces.Adopt(new QORVisTriangle3D(grid[i], grid[i + 1], grid[i + 7]));
    faces.Adopt(new QORVisTriangle3D(grid[i], grid[i + 7], grid[i + 6]));
  }
  const auto merged = QORVisSectionPolygon3D::MergeGroups(faces);
  double area = 0;
  // The normal is as long as twice the triangle's area, so half its z is the area seen from above,
  // where each square counts 1 in spite of the tilt. Triangles that overlap or are turned over
  // would spoil the 24.
  for (const QORVisTriangle3D* const triangle : merged) area += triangle->ComputeNormal().z / 2;
  EXPECT_DOUBLE_EQ(area, 24);
  EXPECT_LT(merged.Size(), 20);
}

TEST(Sections, APrismTakesAnyDiagonals) {
  QORVisHeldList<Vertex> v;
  for (int i = 0; i < 6; ++i) v.Adopt(new Vertex(QORMathPoint(i % 3 == 1, i % 3 == 2, i / 3)));
  // The upper corners are shifted by one, which twists the prism, and it still has to count as
  // valid.
  EXPECT_TRUE(QORVisPentahedron::ComputeValidity({v[0], v[1], v[2]}, {v[4], v[5], v[3]}));
  const Held<QORVisPentahedron> prism(QORVisPentahedron::Create({v[0], v[1], v[2]}, {v[3], v[4], v[5]}));
  // Bit k picks the diagonal of side k, so the eight numbers are all the combinations.
  for (int falling = 0; falling < 8; ++falling) {
    const auto diagonal = [&](int k) {
      return falling >> k & 1 ? QORVisPentahedron::Falling : QORVisPentahedron::Rising;
    };
    prism->DivideInTetrahedronWithNeighboursInfo({diagonal(0), diagonal(1), diagonal(2)});
    double volume = 0;
    for (const Cell* const piece : prism->GetNewSubdivision()) volume += piece->GetVolume();
    EXPECT_NEAR(volume, prism->GetVolume(), 1e-12);
    // When all three diagonals go round the same way, as for 0 and 7, no three tetrahedra fit the
    // prism. A point inside is then joined to its two ends and to two triangles on each side: 2 +
    // 3 * 2 = 8.
    EXPECT_EQ(prism->GetNewSubdivision().Size(), falling % 7 ? 3 : 8);
    for (int k = 0; k < 3; ++k) {
      const int next = (k + 1) % 3;
      // The sides are faces 1 to 3. For k = 2 the next corner is 0, so a falling diagonal joins 5
      // and 0 and a rising one 2 and 3.
      const auto pieces = prism->GetSubdivisionTetrahedraFromFace(k + 1);
      ASSERT_EQ(pieces.size(), 2u);
      EXPECT_TRUE(falling >> k & 1 ? pieces[0]->IsAdjacentToEdge(v[3 + k], v[next])
                                   : pieces[0]->IsAdjacentToEdge(v[k], v[3 + next]));
    }
  }
}

TEST(Sections, ManyClosedProfilesCutAHoleEach) {
  Case grid;
  for (int i = 0; i < 144; ++i) {
    const float x = i % 12 * 10, y = i / 12 * 10;
    grid.profiles.push_back({{{x, y, 0}, {x + 4, y, 0}, {x + 4, y + 4, 0}, {x, y + 4, 0}, {x, y, 0}}});
  }
  Manager manager = grid.Make();
  QORRawCollint zones;
  manager.GetFullZones(zones);
  // One zone for each of the 144 squares and one for all that lies around them.
  EXPECT_EQ(zones.Size(), 145);
  const list<Cell> cells = CellsOf(manager);
  EXPECT_TRUE(std::ranges::all_of(cells, [](const Cell* cell) { return cell->GetZoneNum() >= 1; }));
  ExpectSoundMesh(manager);
  // The middles of the first and last squares are cut; the gap between the first two and a place
  // outside the grid are not.
  EXPECT_TRUE(manager.IsCut({2, 2, 0}) && manager.IsCut({112, 112, 0}));
  EXPECT_FALSE(manager.IsCut({7, 2, 0}) || manager.IsCut({-50, -50, 0}));
}

// But for a rounding, which makes a line of a tip, leaves a sliver there that is tilted, or puts a corner
// near to several others.
TEST(Sections, ProfilesWhoseCornersMeetCutAHoleEachAndNothingAroundThem) {
  const std::vector<std::vector<QORMathPointf>> scenes[] = {
      {{{-518.660095f, 446.525482f, 0}, {66.5121994f, 81.3031464f, 0}, {-332.179565f, 813.001404f, 0}},
       {{-332.179596f, 813.001404f, 0}, {-71.4575043f, -1.50549328f, 0}, {221.46579f, 291.407104f, 0}},
       {{-586.793091f, -768.73584f, 0}, {589.495178f, 104.8405f, 0}, {-332.179565f, 813.001343f, 0}}},
      {{{-857.483032f, -490.831909f, 0}, {199.648499f, -633.895508f, 0}, {-40.4171829f, -221.819977f, 0}},
       {{-857.482971f, -490.831879f, 0}, {-553.358704f, -968.953979f, 0}, {-517.898499f, -326.185974f, 0}},
       {{-857.483032f, -490.831879f, 0}, {-1590.12378f, -671.75f, 0}, {-925.861694f, -1000.9978f, 0}}},
      {{{87.6188049f, 1099.84766f, 0},
        {-499.302551f, 302.318451f, 0},
        {447.323486f, -156.179443f, 0},
        {453.853302f, 532.394104f, 0}},
       {{-499.302612f, 302.318451f, 0}, {-984.058105f, 474.307434f, 0}, {-1005.4848f, -296.369263f, 0}},
       {{-499.302582f, 302.318451f, 0}, {-1063.24292f, -825.777588f, 0}, {251.367157f, -658.451172f, 0}}}};
  for (const auto& scene : scenes) {
    Case profiles;
    std::vector<QORMathPoint> middles;
    // The corners are a copy, since the closing point is added to them. That happens after the
    // mean is taken, or the first corner would weigh double.
    for (std::vector<QORMathPointf> corners : scene) {
      QORMathPoint& middle = middles.emplace_back(0, 0, 0);
      for (const QORMathPointf& corner : corners)
        middle.x += corner.x / corners.size(), middle.y += corner.y / corners.size();
      corners.push_back(corners[0]);
      profiles.profiles.push_back({corners});
    }
    const Manager manager = profiles.Make();
    for (const QORMathPoint& middle : middles) EXPECT_TRUE(manager.IsCut(middle)) << &scene - scenes;
    EXPECT_FALSE(manager.IsCut({900, -900, 0})) << &scene - scenes;
  }
}

// Their planes differ by a rounding there, which tells nothing of where these meet.
TEST(Sections, HolesThatShareAWallGoStraightOn) {
  const QORMathDirectionf way(-0.827247517f, -0.486622195f, -0.280820912f);
  const Manager manager = Case{
      "",
      {{{{1.26756191f, -2.15482879f, 0},
         {2.53512383f, -4.30965757f, 0},
         {1.62744248f, -4.84359407f, 3.59910059f},
         {0.359880507f, -2.68876553f, 3.59910059f},
         {1.26756191f, -2.15482879f, 0}},
        way},
       {{{0.633780956f, -1.07741439f, 0},
         {1.26756191f, -2.15482879f, 0},
         {0.965001464f, -2.33280754f, 1.19970024f},
         {0.331220478f, -1.25539327f, 1.19970024f},
         {0.633780956f, -1.07741439f, 0}},
        way}}}.Make();
  const QORMathPoint inCorner(0.9, -2.15, 1);
  // A hole has no end along its direction, so a point moved 1000 that way must give the same
  // answer.
  for (const double distance : {0, 1000})
    EXPECT_TRUE(manager.IsCut(inCorner + QORMathVector(way) * distance));
}

// Its start runs on through all its turns, and makes zones that are thin in metres.
TEST(Sections, ASpiralIsCutInMetresAsInMillimetres) {
  // The first wall runs on through the later turns, so the profile crosses itself and the distance
  // of Case cannot tell what is right. Instead the same spiral is made at two sizes, a
  // thousandfold apart, and the answers are compared at matching places.
  const auto make = [](float size) {
    Profile spiral;
    for (int i = 0; i <= 300; ++i) {
      const double angle = 3 * Turn * i / 300, radius = size * (0.1 + i / 333.);
      spiral.points.emplace_back(radius * std::cos(angle), radius * std::sin(angle), 0);
    }
    return Case{"", {spiral}}.Make();
  };
  const Manager metres = make(0.05f), millimetres = make(50);
  int different = 0;
  for (int i = 0; i < 900; ++i) {
    const QORMathVector place(i % 30 / 15. - 0.97, i / 30 / 15. - 0.97, 0);
    different +=
        metres.IsCut(QORMathPoint() + place * 0.05) != millimetres.IsCut(QORMathPoint() + place * 50);
  }
  EXPECT_EQ(different, 0);
}

TEST(Sections, SenselessProfilesCutNothing) {
  const std::vector<QORMathPointf> line{{0, 0, 0}, {1, 0, 0}};
  for (const Profile& profile :
       {Profile{{{0, 0, 0}, {NAN, 1, 0}, {INFINITY, 0, 0}}}, Profile{line, {0, 0, 0}},
        Profile{line, {NAN, 0, 0}}, Profile{line, {1, 0, 0}}, Profile{line, {0, 0, 1}, 0},
        Profile{{{1, 1, 1}, {1, 1, 1}}}}) {
    const Manager manager = Case{"", {profile}}.Make();
    // The two points mirror each other at the origin. A wall through the line of these profiles
    // would have them on opposite sides, so one would be cut if the profile had any effect.
    EXPECT_FALSE(manager.IsCut({3, 4, 5}) || manager.IsCut({-3, -4, -5}));
  }
  const Manager huge = Case{"", {{{{-3e38f, 0, 0}, {1, 1, 0}, {3e38f, 3e38f, 0}}}}}.Make();
  EXPECT_FALSE(huge.IsCut({NAN, 0, 0}));
  EXPECT_EQ(Manager().ComputeFullZones(), E_FAIL);
}

// Owns the arrays that the manager hands out, and reads the cells as triangles on the screen.
struct Partition {
  float *positions = nullptr, *planes = nullptr;
  int count = 0, total = 0, *planeCounts = nullptr, *attributes = nullptr;

  Partition(Manager& manager, QOR3DViewpoint& viewpoint, const QOR4x4Matrix& matrix) {
    // The viewport has to be created first, as the next statement asks the viewpoint for it.
    viewpoint.CreateViewport(Stage::Width, Stage::Height, 4, 1);
    manager.ComputeScreenBasedPartitioning(&viewpoint, static_cast<QOR3DViewport*>(viewpoint.GetViewport()),
                                           matrix, Stage::Width, Stage::Height, 4, 1, positions, count,
                                           planeCounts, total, attributes, planes);
  }
  // A copy would delete the same arrays again.
  Partition(const Partition&) = delete;
  ~Partition() { delete[] positions, delete[] planes, delete[] planeCounts, delete[] attributes; }

  // A cell has six floats, x and y for each corner. The corner number wraps, so k + 1 after the
  // last is the first: corner 3 of cell 2 is at 12 and 13.
  QORMathPoint2D GetCorner(int cell, int k) const {
    return {positions[6 * cell + k % 3 * 2], positions[6 * cell + k % 3 * 2 + 1]};
  }
  double GetArea() const {
    // Cells may run either way round, hence the absolute value.
    double area = 0;
    for (int i = 0; i < count; ++i)
      area += std::abs((GetCorner(i, 1) - GetCorner(i, 0)) ^ (GetCorner(i, 2) - GetCorner(i, 0))) / 2;
    return area;
  }
  // Whether one cell has the pixel, with this attribute and with planes that a ray in the eye's frame meets
  // there.
  bool Shows(const QORMathPoint2D& pixel, bool isFrontCut, const QORMathPoint& from, const QORMathPoint& to,
             const std::vector<double>& depths) const {
    int found = 0;
    const float* plane = planes;
    // The planes of all cells stand in one array. The pointer moves on in the loop's own step, so
    // that cells skipped by continue are passed over as well.
    for (int i = 0; i < count; plane += 4 * planeCounts[i++]) {
      const auto isLeft = [&](int k) {
        return ((GetCorner(i, k + 1) - GetCorner(i, k)) ^ (pixel - GetCorner(i, k))) > 0;
      };
      // Inside means the same side of all three edges, whichever way the cell runs.
      if (isLeft(0) != isLeft(1) || isLeft(1) != isLeft(2)) continue;
      if (attributes[i] != isFrontCut || planeCounts[i] != std::ssize(depths)) return false;
      for (int k = 0; k < planeCounts[i]; ++k) {
        // A plane is four floats, the normal and then the offset. Heights of 2 at the start and -6
        // at the end put the crossing at 2 / 8 = 0.25 of the ray. Planes are compared one by one,
        // so they must be listed in the order in which the ray meets them.
        const auto height = [&](const QORMathPoint& point) {
          return QORMathVector(plane + 4 * k) * QORMathVector(point) + plane[4 * k + 3];
        };
        // Along a ray that grazes a wall, the least shift of it is a long way.
        if (std::abs(height(from) / (height(from) - height(to)) - depths[k]) > 1e-3 &&
            std::abs(height(from + (to - from) * depths[k])) > 1e-4)
          return false;
      }
      ++found;
    }
    // No cell would be a gap, two an overlap.
    return found == 1;
  }
};

// Where the ray enters or leaves what is kept.
std::vector<double> CastRay(const Case& test, const QORMathPoint& from, const QORMathPoint& to) {
  std::vector<double> depths;
  for (const Profile& profile : test.profiles) {
    for (const Profile::Wall& wall : profile.GetWalls()) {
      const double depth =
          wall.plane.GetNormal() * (wall.plane.GetOrigin() - from) / (wall.plane.GetNormal() * (to - from));
      const auto isCut = [&](double at) { return test.GetSignedDistance(from + (to - from) * at) > 0; };
      // The ray meets the wall's whole plane, which may be past its bounds or inside what another
      // profile cuts, so a crossing counts if the cut changes there. A ray parallel to the plane
      // divides by zero and fails the first comparisons.
      if (depth > 0 && depth < 1 && isCut(depth - 1e-6) != isCut(depth + 1e-6)) depths.push_back(depth);
    }
  }
  std::ranges::sort(depths);
  // Walls met at one place, as when two profiles share them, count once. The list has to be sorted
  // first, since only neighbours are compared.
  depths.erase(std::unique(depths.begin(), depths.end(), [](double a, double b) { return b - a < 2e-6; }),
               depths.end());
  return depths;
}

TEST(Sections, TheScreenListsTheWallsThatARayMeets) {
  const QOR4x4Matrix turned(QORMathVectorf(0.1f, 0, 0), QORMathVectorf(1.1f, 0.4f, 0.2f), QORMathPointf());
  // It mirrors x and stretches the axes unequally, so cells turn over and normals cannot be
  // carried along like plain directions.
  const QOR4x4Matrix squeezed(QORMathVector(-1, 0, 0), QORMathVector(0, 0.6, 0), QORMathVector(0, 0, 1.3),
                              QORMathVector());
  for (const Case& test : AllCases()) {
    Manager manager = test.Make();
    // Brings each case back to unit size, so that one stage suits them all.
    const QOR4x4Matrix shrink(QORMathVector(1 / test.size, 0, 0), QORMathVector(0, 1 / test.size, 0),
                              QORMathVector(0, 0, 1 / test.size), QORMathVector());
    for (const QORProjectionType projection : {QORProjectionParallel, QORProjectionPerspective}) {
      Stage stage(projection);
      QOR3DViewpoint& viewpoint = stage.GetViewpoint();
      for (int place = 0;
           const QOR4x4Matrix& matrix : {shrink, shrink * turned, shrink * squeezed * turned}) {
        SCOPED_TRACE(testing::Message()
                     << test.name << ", projection " << projection << ", place " << place++);
        const Partition partition(manager, viewpoint, matrix);
        if (QORRawCollint zones; SUCCEEDED(manager.GetFullZones(zones)) && !zones.Locate(1)) continue;
        EXPECT_NEAR(partition.GetArea(), Stage::Width * Stage::Height, 0.3);  // an edge is sure to 0.001
        QOR4x4Matrix back;
        matrix.GetInvertedMatrix(back);
        int wrong = 0;
        for (int i = 0; i < 300; ++i) {
          // The odd fractions keep the pixels off edges that fall on round numbers.
          const QORMathPoint2D pixel(i % 20 * 10 + 4.37, i / 20 * 10 + 3.71);
          QORMathPoint from, to;
          viewpoint.ComputeModelFromPixel(pixel.x, pixel.y, from, to, Stage::Width, Stage::Height, 4, 1);
          // The planes are in the eye's frame and the profiles in their own, so the ray is taken
          // into each. Depths are fractions of the ray, which such matrices leave alone, and can
          // be compared.
          wrong += !partition.Shows(pixel, test.GetSignedDistance(back * from) > 0,
                                    viewpoint.GetInverseMatrix() * from, viewpoint.GetInverseMatrix() * to,
                                    CastRay(test, back * from, back * to));
        }
        EXPECT_LE(wrong, 3);
      }
    }
  }
}

TEST(Sections, AFilterFollowsItsProfilesWithoutAFrame) {
  const Held<QORVisClippingProfile> profile = Profile{{{0, 0, 0}, {1, 0, 0}}}.Make();
  const Held<QORVisClippingSectionsFilter> filter(QORVisClippingSectionsFilter::Create());
  QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
  // The squares end up around 20 and 40, and the profile's wall at 30. Were it taken outside the
  // bag's frame, it would lie at 0, below both.
  bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(0, 30, 0)));
  for (const float y : {-10.f, 10.f}) bag->AddChild(*MakeSquare(0, y, 0, 1, 0xFF0000FF));
  bag->AddFilter(filter.get());
  Stage stage;
  stage.Add(bag);
  const auto extent = [&] {
    QORMathPoint low, high;
    stage.MeasureBox(*bag, low, high);
    return std::pair<int, int>(std::lround(low.y), std::lround(high.y));
  };
  EXPECT_EQ(extent(), std::pair(19, 41));
  EXPECT_EQ(filter->AddClippingGeom(profile.get()), S_OK);
  EXPECT_EQ(filter->AddClippingGeom(profile.get()), E_FAIL);
  EXPECT_EQ(extent(), std::pair(19, 21));
  // The profile is changed behind the filter's back, and the next measurement has to show it.
  profile->SetClippingOrientation(-1);
  EXPECT_EQ(extent(), std::pair(39, 41));
  EXPECT_EQ(filter->RemoveClippingGeom(profile.get()), S_OK);
  EXPECT_EQ(extent(), std::pair(19, 41));
}

TEST(Sections, ThreadsMayAskAFreshLetterAndACopyGoesItsOwnWay) {
  using Letter = l_QORVisClippingSectionsFilter;
  const Held<Letter> letter(Letter::Create());
  letter->AddClippingGeom(PlainCases()[1].profiles[0].Make().get());
  const auto cutsAbove = [](const Letter& asked) {
    return asked.GetSectionManager().IsCut({0, 1, 0}) && !asked.GetSectionManager().IsCut({0, -1, 0});
  };
  {
    // Nothing has asked the letter before, so the four threads may all find its sections still to
    // be computed. They are joined at the end of the block, before the letter is copied and
    // changed.
    std::jthread askers[4];
    for (std::jthread& asker : askers) asker = std::jthread([&] { EXPECT_TRUE(cutsAbove(*letter)); });
  }
  const Held<Letter> copy(new Letter(*letter));
  // The original loses its profiles after the copy is made, so a copy that shared them or their
  // sections would stop cutting too.
  letter->RemoveAllClippingGeom();
  EXPECT_TRUE(cutsAbove(*copy) && !cutsAbove(*letter));
}

}  // namespace
