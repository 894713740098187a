/*
 * Checks QOROutlineBuilder by comparing its segments with those of an exhaustive search, with
 * those of a fresh builder, or with counts worked out by hand. A pass sets the view, adds faces,
 * computes and then reads the segments; Look, Feed and GetSegments wrap these steps, and Compute
 * chains them for a mesh given as loose triangles. Segments are turned into ordered pairs of
 * coordinates, so that results compare equal whatever order or direction they come in. Several
 * tests keep one builder over many passes, so that what it carries over from earlier ones is
 * tested too.
 */
#include <gtest/gtest.h>
#include <map>
#include <random>
#include <set>

#include "Meshes.h"
#include "mesh/QORViz3DFace.h"
#include "silhouettes/QOROutlineBuilder.h"

namespace {

using Triangle = Mesh::Triangle;
using Point = std::array<float, 3>;
using Segment = std::pair<Point, Point>;

Point ToPoint(const QORMathPointf& point) {
  return {point.x, point.y, point.z};
}

// Puts the lesser end first, by x, then y, then z, so that the two triangles at an edge, which run
// along it in opposite directions, arrive at the same key.
Segment MakeSegment(Point a, Point b) {
  return a < b ? Segment(a, b) : Segment(b, a);
}

struct View {
  QORMathPointf eye;
  QORMathVectorf sight;
  bool isPerspective;
};

View MakeView(std::mt19937& random, bool isPerspective) {
  std::normal_distribution<float> normal;
  const QORMathDirectionf away(normal(random), normal(random), normal(random));
  // Sight runs back along the line on which the eye was moved out, so both kinds of view look at
  // the origin, around which the computed meshes lie.
  return {QORMathPointf() + away * 5.f, away * -2.f, isPerspective};
}

// What a search through all pairs of triangles would find: edges of which one triangle is seen from its front
// and the other isn't, or that have one only. Edges where rounding may decide go into `doubtful`.
std::set<Segment> FindOutline(const Mesh& mesh, const View& view, std::set<Segment>& doubtful) {
  struct Sides {
    int fronts = 0, backs = 0;
  };
  std::map<Segment, Sides> edges;
  for (const auto& [a, b, c] : mesh.triangles) {
    const QORMathPoint p(mesh.points[a]), q(mesh.points[b]), r(mesh.points[c]);
    const QORMathVector normal = (q - p) ^ (r - p);
    // In perspective the line of sight differs from triangle to triangle. Any corner will do, as
    // the sign of its product with the normal is the same for all points of the triangle's plane.
    const QORMathVector sight = view.isPerspective ? p - QORMathPoint(view.eye) : QORMathVector(view.sight);
    const double facing = sight * normal / (sight.Norm() * normal.Norm());
    for (const auto& [from, to] : {std::pair(a, b), std::pair(b, c), std::pair(c, a)}) {
      // Keyed by coordinates rather than indices, so triangles that use separate copies of a point
      // still share their edge.
      const Segment edge = MakeSegment(ToPoint(mesh.points[from]), ToPoint(mesh.points[to]));
      // A normal that points against the line of sight means a front. A triangle without area
      // gives 0 / 0, which isn't below 0, and so counts as a back.
      ++(facing < 0 ? edges[edge].fronts : edges[edge].backs);
      // Negated so that NaN, which fails the comparison, makes the edge doubtful as well.
      if (!(std::abs(facing) > 1e-4)) doubtful.insert(edge);
    }
  }
  std::set<Segment> outline;
  for (const auto& [edge, sides] : edges) {
    const int count = sides.fronts + sides.backs;
    // With three or more triangles at an edge, the test accepts either answer.
    if (count > 2) doubtful.insert(edge);
    if (count == 1 || (sides.fronts != 0 && sides.backs != 0)) outline.insert(edge);
  }
  return outline;
}

enum Form { Triangles, Strips, Fans };

// Float offsets in runs of four where two triangles share a side.
struct Tessellation {
  // Joins each triangle with a free neighbour into a run of four corners and leaves the rest as
  // loose triangles. This needs a mesh wound alike throughout, where the neighbour across side a,
  // b has it as b, a. With Fans, {0, 1, 2} and {0, 2, 3} share side 0, 2 and become the run 0, 1,
  // 2, 3, stored as offsets 0, 3, 6, 9.
  Tessellation(const Mesh& mesh, Form form) {
    std::map<std::pair<int, int>, size_t> sides;
    for (size_t i = 0; i < mesh.triangles.size(); ++i) {
      const auto [a, b, c] = mesh.triangles[i];
      sides[{a, b}] = sides[{b, c}] = sides[{c, a}] = i;
    }
    std::vector<bool> isTaken(mesh.triangles.size());
    const auto put = [](std::vector<int>& list, std::initializer_list<int> points) {
      for (const int point : points) list.push_back(3 * point);
    };
    for (size_t i = 0; i < mesh.triangles.size(); ++i) {
      if (isTaken[i]) continue;
      // Marked before the search, so that a triangle with a repeated corner can't be paired with
      // itself.
      isTaken[i] = true;
      const auto [a, b, c] = mesh.triangles[i];
      // The side as the second triangle of the run has it: a strip a, b, c, d goes on with c, b,
      // d, a fan with a, c, d.
      const auto [from, to] = form == Strips ? std::pair(c, b) : std::pair(a, c);
      const auto other = form == Triangles ? sides.end() : sides.find({from, to});
      if (other == sides.end() || isTaken[other->second]) {
        put(triangles, {a, b, c});
        continue;
      }
      isTaken[other->second] = true;
      int last = 0;
      // The neighbour's corner that isn't on the shared side ends the run.
      for (const int corner : mesh.triangles[other->second]) {
        if (corner != from && corner != to) last = corner;
      }
      put(runs, {a, b, c, last});
      lengths.push_back(4);
    }
  }

  std::vector<int> triangles, runs, lengths;
};

void Feed(QOROutlineBuilder& builder, const Mesh& mesh, const Tessellation& tessellation, Form form,
          const void* tag = nullptr) {
  const int runCount = static_cast<int>(tessellation.lengths.size());
  // Strips and fans are given the same arrays; a count of 0 turns off the form that isn't meant.
  builder.AddTesselation(&mesh.points[0].x, tessellation.triangles.data(),
                         static_cast<int>(tessellation.triangles.size() / 3), tessellation.runs.data(),
                         tessellation.lengths.data(), form == Strips ? runCount : 0, tessellation.runs.data(),
                         tessellation.lengths.data(), form == Fans ? runCount : 0, tag);
}

void Look(QOROutlineBuilder& builder, const View& view) {
  builder.SetViewingParameters(&view.eye.x, &view.sight.x, view.isPerspective);
}

std::vector<Segment> GetSegments(const QOROutlineBuilder& builder) {
  const float* points;
  const void* const* tags;
  int count;
  builder.GetOutlines(points, count, tags);
  std::vector<Segment> segments;
  // Each segment takes six floats, three for either end.
  for (const float* p = points; p < points + 6 * count; p += 6)
    segments.push_back(MakeSegment({p[0], p[1], p[2]}, {p[3], p[4], p[5]}));
  return segments;
}

std::vector<Segment> Compute(QOROutlineBuilder& builder, const Mesh& mesh, const View& view) {
  Look(builder, view);
  // The Tessellation is a temporary that is gone before ComputeOutlines runs, so the builder must
  // be done with the index arrays when AddTesselation returns.
  Feed(builder, mesh, {mesh, Triangles}, Triangles);
  builder.ComputeOutlines();
  return GetSegments(builder);
}

TEST(OutlineBuilder, FindsWhatASearchThroughAllTrianglesFindsWhileTheViewTurns) {
  const Mesh wuson = ReadWuson();
  ASSERT_GT(wuson.triangles.size(), 3000u) << "assimp-testmodels is not installed";
  std::mt19937 random(1);
  for (const Mesh& mesh : {MakeRound(24, 12, false), MakeRound(24, 16, true), wuson}) {
    for (const Form form : {Triangles, Strips, Fans}) {
      const Tessellation tessellation(mesh, form);
      // Makes sure that the strip and fan rounds really contain runs and don't just repeat the one
      // with loose triangles.
      ASSERT_EQ(form != Triangles, !tessellation.runs.empty());
      // One builder serves all twelve views, so later passes meet the same face under a new view,
      // with parallel and perspective views taking turns.
      QOROutlineBuilder builder;
      for (int i = 0; i < 12; ++i) {
        const View view = MakeView(random, i % 2);
        std::set<Segment> doubtful;
        const std::set<Segment> expected = FindOutline(mesh, view, doubtful);
        Look(builder, view);
        Feed(builder, mesh, tessellation, form);
        builder.ComputeOutlines();
        const std::vector<Segment> found = GetSegments(builder);
        std::set<Segment> differences;
        // Both inputs have to be sorted, which the sets provide. The result holds segments that
        // are missing as well as those that are too many.
        std::ranges::set_symmetric_difference(std::set(found.begin(), found.end()), expected,
                                              std::inserter(differences, differences.end()));
        std::erase_if(differences, [&](const Segment& edge) { return doubtful.contains(edge); });
        EXPECT_EQ(differences.size(), 0u) << mesh.triangles.size() << " triangles, form " << form << ", view "
                                          << i << ", of " << expected.size();
      }
    }
  }
}

TEST(OutlineBuilder, ClosesTheOutlineOfABallOnItsCircle) {
  // In millimetres and in microns: only angles count.
  for (const float scale : {1.f, 1e-6f, 1e6f}) {
    Mesh ball = MakeRound(48, 24, false);
    for (QORMathPointf& point : ball.points) point = QORMathPointf() + (point - QORMathPointf()) * scale;
    View view{{0, 3 * scale, 4 * scale}, {}, true};
    QOROutlineBuilder builder;
    std::map<Point, int> ends;
    for (const auto& [a, b] : Compute(builder, ball, view)) ++ends[a], ++ends[b];
    // Without this an empty outline would pass, as the loop below would have nothing to check.
    ASSERT_GT(ends.size(), 20u) << scale;
    // Seen from 5 radii, the circle lies 1/5 of the way to the eye; a facet spans 7.5 degrees.
    for (const auto& [point, count] : ends) {
      // A closed line leaves each point as often as it enters it, so an odd count would be a loose
      // end.
      EXPECT_EQ(count % 2, 0);
      // (0, 0.6, 0.8) is the unit vector towards the eye, (0, 3, 4) / 5, so the sum is the height
      // of the point in that direction. Dividing by scale brings it back to a ball of radius 1;
      // the slack is about 0.13.
      EXPECT_NEAR((point[1] * 0.6 + point[2] * 0.8) / scale, 0.2, std::sin(7.5 * std::numbers::pi / 180));
    }
  }
}

// Imported meshes often have their corners in either order, or each triangle once for either side.
TEST(OutlineBuilder, FindsTheSameInMeshesWhoseTrianglesRunEitherWay) {
  std::mt19937 random(2);
  for (const bool isTorus : {false, true}) {
    const Mesh mesh = MakeRound(24, 12, isTorus);
    Mesh mixed = mesh, doubled = mesh;
    doubled.triangles.clear();
    for (auto& [a, b, c] : mixed.triangles) {
      doubled.triangles.insert(doubled.triangles.end(), {{a, b, c}, {a, c, b}});
      if (random() % 2) std::swap(b, c);
    }
    // One builder for each variant, so that each sees the same mesh again with every new view.
    QOROutlineBuilder builders[3];
    for (int i = 0; i < 12; ++i) {
      const View view = MakeView(random, i % 2);
      const auto look = [&](int builder, const Mesh& mesh) {
        const std::vector<Segment> segments = Compute(builders[builder], mesh, view);
        // A multiset keeps repeats, so an edge reported twice for the doubled mesh would fail the
        // comparison.
        return std::multiset(segments.begin(), segments.end());
      };
      const std::multiset<Segment> expected = look(0, mesh);
      EXPECT_TRUE(look(1, mixed) == expected) << i;
      EXPECT_TRUE(look(2, doubled) == expected) << i;
    }
  }
}

// As where a host adds a face that is already there.
TEST(OutlineBuilder, ASheetThatLiesOnItselfKeepsItsBorder) {
  // The two triangles share the diagonal 0, 2, which must never show up; the four border edges
  // must each come once, even when four copies lie on each other.
  const std::vector<Triangle> once = {{0, 1, 2}, {0, 2, 3}};
  Mesh sheet{{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, {}};
  std::mt19937 random(3);
  for (int times = 1; times <= 4; ++times) {
    sheet.triangles.insert(sheet.triangles.end(), once.begin(), once.end());
    QOROutlineBuilder builder;
    for (int i = 0; i < 4; ++i)
      EXPECT_EQ(Compute(builder, sheet, MakeView(random, i % 2)).size(), 4u) << times << " times";
  }
}

TEST(OutlineBuilder, FollowsFacesThatComeGoAndChange) {
  const Mesh ball = MakeRound(12, 8, false), torus = MakeRound(16, 8, true);
  Mesh moved = ball;
  for (QORMathPointf& point : moved.points) point.x += 3;
  Mesh dented = moved;
  // The last point is the pole at z = 1. Pushing it in changes a coordinate but no index and no
  // count, so the shape of the arrays doesn't give the change away.
  dented.points.back().z = 0.5f;
  const View view{{}, {0.1f, 0.2f, -1}, false};
  // Each row is one pass. Faces stay, leave, return, change places and swap moved for dented; the
  // meshes have no edges in common, so the outline of a pass is the sum of the outlines of its
  // faces.
  const std::vector<std::vector<const Mesh*>> visits = {{&ball, &moved},
                                                        {&ball, &moved},
                                                        {&ball},
                                                        {&ball, &torus, &moved},
                                                        {&ball, &torus, &dented},
                                                        {&moved},
                                                        {&dented},
                                                        {&dented, &torus},
                                                        {&ball},
                                                        {&dented},
                                                        {&ball, &moved},
                                                        {&torus},
                                                        {&ball}};
  for (const bool isToldOfEdits : {false, true}) {
    QOROutlineBuilder builder;
    for (const auto& faces : visits) {
      std::multiset<Segment> expected;
      // The results must be the same with and without this call before each pass.
      if (isToldOfEdits) builder.DropFaces();
      Look(builder, view);
      for (const Mesh* const mesh : faces) {
        Feed(builder, *mesh, {*mesh, Triangles}, Triangles);
        QOROutlineBuilder fresh;
        // A builder that has seen nothing else gives the reference, so whatever the long-lived one
        // keeps wrongly from earlier rows shows up as a difference.
        for (const Segment& segment : Compute(fresh, *mesh, view)) expected.insert(segment);
      }
      builder.ComputeOutlines();
      const std::vector<Segment> found = GetSegments(builder);
      EXPECT_TRUE(std::multiset(found.begin(), found.end()) == expected) << &faces - &visits[0];
    }
  }
}

TEST(OutlineBuilder, JoinsFacesThatMeetAndTellsThemByTheirTags) {
  // A roof of two faces, whose ridge differs by the rounding of its coordinates.
  const float ridge = std::nextafter(0.1f, 1.f);
  const Mesh left{{{-1, 0, 0}, {0.1f, 0, 1}, {0.1f, 1, 1}}, {{0, 1, 2}}},
      right{{{ridge, 0, 1}, {1, 0, 0}, {ridge, 1, 1}}, {{0, 1, 2}}};
  // Only the addresses matter, as they tell the two faces apart.
  const int tags[2] = {};
  QOROutlineBuilder builder;
  const auto look = [&](float x, bool withBoundary) {
    Look(builder, {{}, {x, 0, -0.1f}, false});
    builder.SetBoundaryBarMode(withBoundary);
    Feed(builder, left, {left, Triangles}, Triangles, &tags[0]);
    Feed(builder, right, {right, Triangles}, Triangles, &tags[1]);
    builder.ComputeOutlines();
    return GetSegments(builder).size();
  };
  // The normals are about (-1, 0, 1.1) and (1, 0, 0.9). Looking along (0, 0, -0.1), both faces are
  // seen from the front, so the ridge is no outline and just the two free edges of each face
  // remain: 4, or 0 without boundaries.
  EXPECT_EQ(look(0, true), 4u);
  EXPECT_EQ(look(0, false), 0u);
  // Along (1, 0, -0.1) the products with the normals are -1.11 and 0.91, so the ridge parts front
  // from back and adds one segment to the four free edges.
  EXPECT_EQ(look(1, true), 5u);
  ASSERT_EQ(look(1, false), 1u);
  const float* points;
  const void* const* found;
  int count;
  builder.GetOutlines(points, count, found);
  // A segment has two tags, one for the face on either side. The set leaves open which comes
  // first.
  EXPECT_EQ((std::set{found[0], found[1]}), (std::set<const void*>{&tags[0], &tags[1]}));
  builder.ClearOutlines();
  EXPECT_EQ(GetSegments(builder).size(), 0u);
}

TEST(OutlineBuilder, LeavesOutWhatIsNoTriangle) {
  Mesh ball = MakeRound(12, 8, false);
  const View view{{}, {0.1f, 0.2f, -1}, false};
  QOROutlineBuilder clean;
  const std::vector<Segment> expected = Compute(clean, ball, view);
  const int count = static_cast<int>(ball.points.size());
  ball.points.emplace_back(std::nanf(""), 0, 0);
  ball.points.emplace_back(HUGE_VALF, 0, 0);
  // In turn: a NaN corner, an infinite one, two equal corners, three equal corners, an index just
  // past the last point, and -1, which becomes the largest unsigned value. Several use edges of
  // the ball, so counting them in would change its outline.
  ball.triangles.insert(
      ball.triangles.end(),
      {{0, 1, count}, {count + 1, 1, 2}, {3, 3, 4}, {5, 5, 5}, {0, 1, count + 2}, {0, -1, 1}});
  std::vector<unsigned> indices;
  for (const Triangle& triangle : ball.triangles)
    indices.insert(indices.end(), triangle.begin(), triangle.end());
  QORViz3DFaceView face;
  face.indices[face.Triangles] = indices.data();
  face.count[face.Triangles] = static_cast<unsigned>(ball.triangles.size());
  face.packed = true;
  QOROutlineBuilder builder;
  // The second pass gives the builder the same face again, and the bad triangles must stay out
  // then too.
  for (int pass = 0; pass < 2; ++pass) {
    Look(builder, view);
    builder.AddTesselation(&ball.points[0].x, static_cast<unsigned>(ball.points.size()), face, nullptr);
    builder.ComputeOutlines();
    const std::vector<Segment> found = GetSegments(builder);
    EXPECT_EQ(std::set(found.begin(), found.end()), std::set(expected.begin(), expected.end()));
  }
}

// Its triangles are as wide as the wire, however long it is.
TEST(OutlineBuilder, FindsThatOfALongWire) {
  const auto countSegments = [](float length) {
    Mesh wire;
    for (const float x : {-length, length})
      wire.points.insert(wire.points.end(), {{x, -1, -1}, {x, 1, -1}, {x, 1, 1}, {x, -1, 1}});
    // Points 0 to 3 are one end and 4 to 7 the other, so each side joins corner i with i + 4; for
    // i = 3 the next corner wraps to 0, giving the quad 3, 0, 4, 7.
    for (int i = 0; i < 4; ++i) wire.AddQuad(i, (i + 1) % 4, (i + 1) % 4 + 4, i + 4);
    wire.AddQuad(3, 2, 1, 0);
    wire.AddQuad(4, 5, 6, 7);
    QOROutlineBuilder builder;
    // Sight has no x part, so the two ends of the wire are seen exactly edge-on at either length.
    return Compute(builder, wire, {{}, {0, 0.3f, -1}, false}).size();
  };
  EXPECT_EQ(countSegments(1e7f), countSegments(1));
}

TEST(OutlineBuilder, GivesFiniteSegmentsWhateverTheNumbers) {
  std::mt19937 random(7);
  const auto number = [&] {
    constexpr float odd[] = {0, 1e-38f, 1e-20f, 1e20f, 3e38f, HUGE_VALF, -HUGE_VALF};
    // Small whole numbers come 7 times in 8, which makes equal points and flat triangles frequent;
    // the remainder is mostly extreme values, with NaN about once in 64.
    return random() % 8   ? static_cast<float>(random() % 9) - 4
           : random() % 8 ? odd[random() % 7]
                          : std::nanf("");
  };
  QOROutlineBuilder builder;
  for (int round = 0; round < 2000; ++round) {
    float points[60], eye[] = {number(), number(), number()}, sight[] = {number(), number(), number()};
    if (round % 3 == 0) std::ranges::generate(points, number);
    std::array<uint16_t, 90> indices;
    // Mostly indices of the 20 points; about one in 16 is any 16-bit value and so is usually out
    // of range.
    std::ranges::generate(indices, [&] { return random() % 16 ? random() % 20 : random(); });
    // The three lengths add up to 10 whatever some is, and runs of 0, 1 or 2 corners, too short
    // for a triangle, come up as well.
    const unsigned some = random() % 5, lengths[] = {some, 4 - some, 6};
    QORViz3DFaceView face;
    face.indexType = 1;
    face.packed = random() % 2;
    for (const auto section : {face.Triangles, face.Strips, face.Fans}) {
      // A block of 30 indices holds the 10 loose triangles of 3 corners; the three runs need just
      // 10 of theirs.
      face.indices[section] = indices.data() + 30 * section;
      face.count[section] = section == face.Triangles ? 10 : 3;
      face.lengths[section] = lengths;
    }
    builder.SetToleranceScale(std::abs(number()));
    builder.SetViewingParameters(eye, sight, round % 2);
    // Adds the face twice, once or not at all, so an empty pass is covered too.
    for (unsigned i = random() % 3; i != 0; --i) builder.AddTesselation(points, 20, face, nullptr);
    builder.ComputeOutlines();
    // There is no expected outline for such input; what counts is that each pass ends and that no
    // NaN or infinity gets into the result.
    for (const auto& [a, b] : GetSegments(builder)) {
      for (const float coordinate : {a[0], a[1], a[2], b[0], b[1], b[2]})
        ASSERT_TRUE(std::isfinite(coordinate));
    }
  }
}

}  // namespace
