// Selecting by window and lasso, against a projection of all vertices that GEOS compares with the window.

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <gtest/gtest.h>
#include <optional>
#include <random>
#include <set>
#include <span>
#include <sstream>

#include "Math/QORMathBox.h"
#include "clouds/QOR3DPointCloudRep.h"
#include "filters/QORVisClippingFilter.h"
#include "geometry/QOR2DBoundingBox.h"
#include "geometry/QOR3x3Matrix.h"
#include "graph/VisAttribute.h"
#include "picking/PickSupport.h"
#include "picking/PlaneFigures.h"
#include "picking/QORPickingInsidePolygonRender.h"
#include "picking/QORPickingNoInsideRender.h"
#include "picking/QORPickingNoOutsideRender.h"
#include "picking/QORPickingOutsideRender.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DIndexedLineGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/QOR3DLodRep.h"
#include "reps/VisPickingAlgorithm.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "shapes/QOR3DSimpleShapeReps.h"
#include "support/EnginePrimitives.h"
#include "support/Held.h"
#include "support/HelperReps.h"
#include "surfacic/QORGeomGPSet.h"
#include "surfacic/QORMonoWireRep.h"
#include "twod/QOR2DBagRep.h"
#include "twod/QOR2DLineGP.h"
#include "twod/QOR2DMarkerGP.h"
#include "twod/QOR2DPolygonGP.h"

namespace {

using Path = std::vector<const QORRep*>;
using Selection = std::multiset<Path>;
constexpr uint32_t Red = 0xFF0000FF;

// A rectangle in pixels, given by its centre and half its width and height: {100, 75, 20, 20}
// reaches from 80 to 120 across and from 55 to 95 down.
struct Window {
  float x, y, dx, dy;
};

// Draws once with the given render and turns its hits into paths of rep pointers. The result is a
// multiset, so a path that is hit twice counts twice and fails where exactly one is expected. A
// lasso and its count of points, if given, go between the window and the list of hits.
template <class Render, class... Polygon>
Selection Select(QORSupport& support, const Window& window, Polygon... polygon) {
  QORPickPathList hits;
  Render render(support, window.x, window.y, window.dx, window.dy, polygon..., hits);
  render.Draw(support.GetListOfViewpoint(), 0, 0);
  Selection selection;
  for (QORPickPath* const hit : hits.GetPickPathList()) {
    Path path;
    for (int i = 0; i < hit->Size(); ++i) path.push_back((*hit)[i]);
    selection.insert(path);
  }
  return selection;
}

// A leaf as points in its own frame, or as segments between every two of them.
struct Leaf {
  // Both vectors hold coordinates before the matrices of the bags are applied. For lines, the
  // points come in pairs, one pair for each segment, so inner points of a strip occur twice.
  QOR3DRep* rep;
  std::vector<QORMathPoint> points;
  bool isLine = false;
  std::vector<QORMathPoint> edges;  // of its triangles, likewise
};

// One way to a leaf.
struct Occurrence {
  // Must name the reps in the order of a hit, from the root down to the leaf, since paths are
  // compared element by element.
  Path path;
  PlaneFigure figure;
  // For faces these are the sides of the triangles as segments; for other leaves it equals the
  // figure. A lasso may have dents, so vertices inside it don't prove that the sides between them
  // are inside as well.
  PlaneFigure outline;  // with the edges
  bool isLine;
};

// Stands for a picture from which nothing is cut. CompareWindow recognizes it by its address, so a
// copy with the same extent would lose the additional check of the counts.
const PlaneFigure Everywhere = PlaneFigure::MakeRectangle(0, 0, 1e4, 1e4);

class Scene {
 public:
  // Builds four bags of four leaves. Since a bag hangs below the root and below the bag before it,
  // the last of n bags is reached in n ways: 1 + 2 + 3 + 4 ways with four leaves each make 40
  // occurrences. A filter at the root applies to all of them.
  Scene(unsigned seed, QORProjectionType projection, QORVisFilter* filter = nullptr)
      : stage(projection), _random(seed) {
    // Has to be set before the calls of Note below, because Project reads it.
    _isPerspective = projection == QORProjectionPerspective;
    QOR3DFilterBagRep* const root = QOR3DFilterBagRep::CreateRep();
    if (filter) root->AddFilter(filter);
    std::vector<Group> groups;
    for (int i = 0; i < 4; ++i) {
      Group group{QOR3DBagRep::CreateRep(), MakePlacement(), {}};
      for (int k = 0; k < 4; ++k) {
        group.leaves.push_back(MakeLeaf());
        group.bag->AddChild(*group.leaves.back().rep);
      }
      group.bag->SetMatrix(group.placement);
      groups.push_back(group);
    }
    // Each bag also stands below its elder brother.
    for (size_t last = 0; last < groups.size(); ++last) {
      root->AddChild(*groups[last].bag);
      if (last > 0) groups[last - 1].bag->AddChild(*groups[last].bag);
      // Notes the ways to the newest bag, one for each bag where the way can leave the root. For
      // last = 2 these are the bags 0-1-2, 1-2 and 2 alone.
      for (size_t first = 0; first <= last; ++first)
        Note(root, std::span(groups).subspan(first, last + 1 - first));
    }
    stage.Add(root);
  }

  // Tests draw their windows from the same generator after the scene is built, so the seed settles
  // both, and one more draw in the constructor changes each later number.
  float Number(float low, float high) { return std::uniform_real_distribution<float>(low, high)(_random); }
  // Gives 0 to end - 1; end must be positive.
  int Below(int end) { return static_cast<int>(_random() % static_cast<unsigned>(end)); }

  Stage stage;
  std::vector<Occurrence> occurrences;

 private:
  struct Group {
    QOR3DBagRep* bag;
    QOR4x4Matrix placement;
    std::vector<Leaf> leaves;
  };

  // Braces evaluate their elements from left to right, so x, y and z take their random numbers in
  // a fixed order.
  QORMathPoint MakePoint() { return {Number(-1, 1), Number(-1, 1), Number(-1, 1)}; }

  // Turned, maybe mirrored, scaled and moved.
  QOR4x4Matrix MakePlacement() {
    // A negative side flips one axis and mirrors the frame, on average in every other placement.
    // The size stays between 0.5 and 1.2, so the matrix can't collapse to a plane.
    const double angle = Number(0, 6), size = Number(0.5f, 1.2f), side = Below(2) ? size : -size;
    return {{std::cos(angle) * size, std::sin(angle) * size, 0},
            {-std::sin(angle) * side, std::cos(angle) * side, 0},
            {0, 0.1 * size, size},
            QORMathVector(Number(-1, 1), Number(-1, 1), Number(-0.3f, 0.3f))};
  }

  // Makes a leaf of 3 to 6 vertices near a random middle, and records beside the rep what Note
  // needs to project it. The recorded points must describe the same geometry as the primitive, or
  // the comparison fails for no reason in the selection.
  Leaf MakeLeaf() {
    const QORMathPoint middle = MakePoint();
    const int count = 3 + Below(4);
    std::vector<float> floats;
    Leaf leaf;
    for (int i = 0; i < count; ++i) {
      const QORMathPoint point = middle + (MakePoint() - QORMathPoint()) * 0.3;
      for (int axis = 0; axis < 3; ++axis) floats.push_back(static_cast<float>(point[axis]));
      // Taken from the floats and not from the point in double precision, so that the expected
      // pixels start from the same rounded coordinates that the primitive gets.
      leaf.points.emplace_back(&floats[3 * size_t(i)]);
    }
    // Replaces the vertices by pairs of segment ends. With 5 vertices, step 2 gives 0-1 and 2-3
    // and drops the last vertex, step 1 gives four segments, and a closed line adds 4-0 by the
    // remainder.
    const auto join = [&](bool isClosed, int step) {
      const std::vector<QORMathPoint> points = std::exchange(leaf.points, {});
      for (int i = 0; i + (isClosed ? 0 : 1) < count; i += step) {
        leaf.points.push_back(points[i]);
        leaf.points.push_back(points[(i + 1) % count]);
      }
      leaf.isLine = true;
    };
    // The values 4 and 5 both lead to faces, so about a third of the leaves are fans or strips.
    const int kind = Below(6);
    switch (kind) {
      case 0:
        leaf.rep = MakeRep(new QOR3DMarkerGP(floats.data(), count, STAR, 1), LineLook(Red));
        break;
      case 1: {
        const int mode = Below(3);
        leaf.rep = MakeRep(new QOR3DLineGP(floats.data(), count, QORCopyPoints, mode), LineLook(Red));
        join(mode == 2, mode == 0 ? 2 : 1);
        break;
      }
      case 2: {
        std::vector<unsigned> indices(count);
        for (int i = 0; i < count; ++i) indices[i] = static_cast<unsigned>(i);
        leaf.rep = MakeRep(new QOR3DIndexedLineGP(floats.data(), static_cast<unsigned>(count),
                                                  static_cast<unsigned>(count), indices.data(), true, 1, 1),
                           LineLook(Red));
        join(false, 1);
        break;
      }
      case 3: {
        const Held<VisAttribute> attribute(new VisAttribute);
        attribute->SetGAS(LineLook(Red));
        leaf.rep = VisPrimitiveGroupRep::CreateRep(MakeVisPrimitive(floats, VisDrawType_LineStrip).release(),
                                                   *attribute);
        join(false, 1);
        break;
      }
      default: {
        // A fan, or a strip.
        std::vector<int> indices(count);
        // The indices of a face count floats, not vertices: vertex 2 starts at 6. The indexed line
        // above counts vertices instead.
        for (int i = 0; i < count; ++i) indices[i] = 3 * i;
        const int isFan = kind == 4;
        const float normal[] = {0, 0, 1};
        // Strips and fans get the same indices and the same length; the numbers !isFan and isFan
        // make one of them a single run and the other empty.
        leaf.rep = MakeRep(
            new QOR3DFaceGP(floats.data(), 3 * count, normal, 3, nullptr, 0, indices.data(), !isFan, &count,
                            indices.data(), isFan, &count, nullptr, 0, QORCopyArrays, nullptr, nullptr),
            FaceLook(Red));
        // Triangle i joins vertex i with the one before it and with the first vertex in a fan, or
        // the one two before in a strip. For i = 3, a fan has the corners 0, 2, 3 and a strip 1,
        // 2, 3. A count of 5 gives three triangles.
        for (int i = 2; i < count; ++i) {
          const QORMathPoint &a = leaf.points[isFan ? 0 : i - 2], &b = leaf.points[i - 1],
                             &c = leaf.points[i];
          // Three sides as three pairs, in the form MakeSegments takes. A side shared by two
          // triangles is entered twice, which changes nothing in what the figure covers.
          leaf.edges.insert(leaf.edges.end(), {a, b, b, c, c, a});
        }
      }
    }
    double radius = 0;
    for (const QORMathPoint& point : leaf.points) radius = std::max(radius, middle.DistanceTo(point));
    // The centre and the radius are rounded to float, which could leave the farthest vertex just
    // outside. The factor and the small addend make up for this; a sphere that is too small could
    // let a render decide by the bounds against the vertices.
    leaf.rep->SetBoundingElement(
        QOR3DBoundingSphere(QORMathPointf(middle), static_cast<float>(radius) * 1.001f + 1e-5f));
    return leaf;
  }

  // The leaves of the last group, through all of these.
  void Note(const QORRep* root, std::span<const Group> groups) {
    for (const Leaf& leaf : groups.back().leaves) {
      Path path{root};
      for (const Group& group : groups) path.push_back(group.bag);
      path.push_back(leaf.rep);
      const auto project = [&](const std::vector<QORMathPoint>& points) {
        PlaneFigure::Points pixels;
        for (QORMathPoint point : points) {
          // From the innermost bag to the outermost, as the matrices nest. The index is unsigned,
          // so it is tested before it is lowered and the loop ends after 0. The point is a copy,
          // and the leaf keeps its own coordinates for the next way.
          for (size_t i = groups.size(); i-- > 0;) point = groups[i].placement * point;
          pixels.push_back(Project(point));
        }
        return pixels;
      };
      const PlaneFigure::Points points = project(leaf.points), edges = project(leaf.edges);
      // Faces are represented by their vertices alone. A window amid a large triangle that holds
      // none of its vertices is thus expected to lie outside it.
      const auto make = leaf.isLine ? PlaneFigure::MakeSegments : PlaneFigure::MakePoints;
      occurrences.push_back(
          {path, make(points), edges.empty() ? make(points) : PlaneFigure::MakeSegments(edges), leaf.isLine});
    }
  }

  // Maps the middle of the picture to the origin and turns y around, since pixels count downwards.
  // At 50 pixels for a unit, (0.4, 0, 0) comes to (120, 75); in perspective, a point at z = 2 is
  // enlarged by 10 / 8.
  PlaneFigure::Point Project(const QORMathPoint& point) const {
    // The eye's height above z = 0. Points start at z of at most 1.3, and each of up to four
    // placements scales by at most 1.2 and adds at most 0.3, which ends near 4.3. The divisor in
    // the next line therefore stays well above zero.
    constexpr double Distance = 10;
    const double scale = Stage::PixelsPerUnit * (_isPerspective ? Distance / (Distance - point.z) : 1);
    return {Stage::Width / 2.0 + scale * point.x, Stage::Height / 2.0 - scale * point.y};
  }

  std::mt19937 _random;
  bool _isPerspective;
};

constexpr double Doubt = 1e-3;  // of a pixel, beside the border

// `isSelected` gets the area, what is shown at all, and an occurrence; it may know no answer. What a hair's
// breadth decides is left out.
void Expect(const std::vector<Occurrence>& occurrences, const PlaneFigure& area, const PlaneFigure& shown,
            const Selection& found, auto isSelected) {
  // The area and the visible part, each a little larger and a little smaller. If one of these four
  // changes turns the answer, the leaf is too close to a border for rounding to be ruled out.
  const PlaneFigure areas[] = {area.Grow(Doubt), area.Grow(-Doubt)},
                    cuts[] = {shown.Grow(Doubt), shown.Grow(-Doubt)};
  for (const Occurrence& leaf : occurrences) {
    const std::optional<bool> expected = isSelected(area, shown, leaf);
    // Compares optionals, so an answer that vanishes for the changed figures also counts as a
    // difference.
    const auto differs = [&](const PlaneFigure& a, const PlaneFigure& b) {
      return isSelected(a, b, leaf) != expected;
    };
    if (!expected || differs(areas[0], shown) || differs(areas[1], shown) || differs(area, cuts[0]) ||
        differs(area, cuts[1]))
      continue;
    // A leaf that is selected must be found exactly once by this path; other paths to the same rep
    // are separate occurrences. The index in the message relies on the loop running over
    // references into the vector.
    EXPECT_EQ(found.count(leaf.path), *expected ? 1u : 0u) << "leaf " << &leaf - &occurrences[0];
  }
}

// Of lines, what remains of them may lie inside; that is left open.
std::optional<bool> IsInside(const PlaneFigure& area, const PlaneFigure& shown, const Occurrence& leaf) {
  // Points and faces with a vertex cut away are expected not to be inside, even if the remaining
  // vertices are in the window. For lines in the same state there is no answer, and Expect passes
  // over them.
  const bool isWhole = shown.Covers(leaf.figure);
  if (leaf.isLine && !isWhole) return {};
  return isWhole && area.Covers(leaf.figure);
}
std::optional<bool> IsNotInside(const PlaneFigure& area, const PlaneFigure& shown, const Occurrence& leaf) {
  // Something visible must remain once the window is taken away. A leaf that is cut away entirely
  // is therefore neither inside nor not inside; without a cut, the two are exact opposites.
  return !((leaf.figure & shown) - area).IsEmpty();
}
std::optional<bool> IsNotOutside(const PlaneFigure& area, const PlaneFigure& shown, const Occurrence& leaf) {
  return (leaf.figure & shown).Meets(area);
}
std::optional<bool> IsOutside(const PlaneFigure& area, const PlaneFigure& shown, const Occurrence& leaf) {
  const PlaneFigure seen = leaf.figure & shown;
  // The first condition keeps out leaves with nothing visible, which meet no window but must not
  // be reported as lying beside it.
  return !seen.IsEmpty() && !seen.Meets(area);
}

// By all renders; a rectangular lasso is no other than the rectangle. Answers how many each selects.
std::array<size_t, 4> CompareWindow(QORSupport& support, const std::vector<Occurrence>& occurrences,
                                    const Window& window, const PlaneFigure& shown = Everywhere) {
  const PlaneFigure area = PlaneFigure::MakeRectangle(window.x, window.y, window.dx, window.dy);
  const Selection inside = Select<QORPickingInsideRender>(support, window),
                  notInside = Select<QORPickingNoInsideRender>(support, window),
                  notOutside = Select<QORPickingNoOutsideRender>(support, window),
                  outside = Select<QORPickingOutsideRender>(support, window);
  Expect(occurrences, area, shown, inside, IsInside);
  Expect(occurrences, area, shown, notInside, IsNotInside);
  Expect(occurrences, area, shown, notOutside, IsNotOutside);
  Expect(occurrences, area, shown, outside, IsOutside);
  // Without a cut, the two renders of a pair must share out the occurrences without rest. This
  // also covers the leaves that Expect leaves out near a border, though only by their number.
  if (&shown == &Everywhere) {
    EXPECT_EQ(inside.size() + notInside.size(), occurrences.size());
    EXPECT_EQ(outside.size() + notOutside.size(), occurrences.size());
  }
  const auto [x, y, dx, dy] = window;
  // The same corners as the rectangle, so IsInside can judge this too. A rectangle has no dents:
  // if it holds the vertices of a face, it holds the sides between them.
  float lasso[] = {x - dx, y - dy, x - dx, y + dy, x + dx, y + dy, x + dx, y - dy};
  Expect(occurrences, area, shown, Select<QORPickingInsidePolygonRender>(support, window, lasso, 4),
         IsInside);
  return {inside.size(), notInside.size(), notOutside.size(), outside.size()};
}

// Guards against comparisons that agree because next to nothing was selected. The count must
// exceed the least, not just reach it.
void ExpectEachSelects(size_t least, const std::array<size_t, 4>& selected) {
  for (const size_t count : selected) EXPECT_GT(count, least);
}

// Renders of other classes don't take the short way past plain reps.
template <class Render>
struct OnTheLongWay : Render {
  using Render::Render;
};

// In words, to compare all that a hit tells.
template <class Render>
std::vector<std::string> Describe(QORSupport& support, const Window& window) {
  // Keeps the hits in their order, so a different order counts as a difference too. The texts
  // contain addresses of reps and viewpoints and can be compared only within one scene. Numbers
  // are written with the stream's usual six significant digits.
  QORPickPathList hits;
  Render(support, window.x, window.y, window.dx, window.dy, hits).Draw(support.GetListOfViewpoint(), 0, 0);
  std::vector<std::string> words;
  for (QORPickPath* const hit : hits.GetPickPathList()) {
    std::ostringstream text;
    for (int i = 0; i < hit->Size(); ++i) text << (*hit)[i] << ' ';
    for (int i = 0; i < 16; ++i) text << hit->GetMatrix().GetElements()[i] << ' ';
    const QORMathPoint& point = hit->GetIntersectionPoint();
    for (int i = 0; i < 3; ++i)
      text << point[i] << ' ' << hit->GetNormalVector()[i] << ' ' << hit->GetTangentVector()[i] << ' ';
    text << hit->GetDeep() << ' ' << hit->GetDimension() << ' ' << hit->GetId() << ' ' << hit->GetPriority()
         << ' ' << hit->GetZBuffer() << ' ' << hit->IsOnSkin() << ' ' << hit->GetViewpoint();
    words.push_back(text.str());
  }
  return words;
}

template <class Render>
void ExpectTheSameHits(QORSupport& support, const Window& window) {
  // Both draw the same scene with the same window; only the class of the render differs.
  EXPECT_EQ(Describe<Render>(support, window), Describe<OnTheLongWay<Render>>(support, window));
}

}  // namespace

// Adds up the signed angles under which the point sees the sides of the ring. From the middle of a
// square each side takes a quarter turn, so the sum is 2 pi and the answer 1, or -1 for the
// opposite direction; from outside the angles cancel to 0. An empty ring gives 0.
int PlaneFigure::CountTurns(const Points& ring, const Point& point) {
  double sum = 0;
  for (size_t i = 0; i < ring.size(); ++i) {
    const Point &from = ring[i], &to = ring[(i + 1) % ring.size()];
    const double ax = from.x - point.x, ay = from.y - point.y, bx = to.x - point.x, by = to.y - point.y;
    // The cross and dot product give the angle between -pi and pi with its sign, without dividing
    // by lengths that may be zero.
    sum += std::atan2(ax * by - ay * bx, ax * bx + ay * by);
  }
  // A closed ring adds up to whole turns but for rounding errors. Cutting off the fraction instead
  // would make 0 of 0.9999999.
  return static_cast<int>(std::lround(sum / (2 * M_PI)));
}

TEST(Selection, ByRandomWindowsIsWhatGEOSFinds) {
  std::array<size_t, 4> selected{};
  for (unsigned seed = 0; seed < 20; ++seed) {
    SCOPED_TRACE(seed);
    // Even seeds look in parallel, odd ones in perspective.
    Scene scene(seed, seed % 2 ? QORProjectionPerspective : QORProjectionParallel);
    for (int i = 0; i < 10; ++i) {
      const Window window{scene.Number(0, 200), scene.Number(0, 150), scene.Number(0, 100),
                          scene.Number(0, 80)};
      const auto counts = CompareWindow(scene.stage.GetSupport(), scene.occurrences, window);
      for (int k = 0; k < 4; ++k) selected[k] += counts[k];
      // Ends at the first window that fails, so the trace names a single seed.
      if (HasFailure()) return;
    }
  }
  // Out of 200 windows with 40 occurrences each, 8000 answers for each render.
  ExpectEachSelects(300, selected);
}

TEST(Selection, PlainRepsAreHitAsOnTheLongWay) {
  for (unsigned seed = 0; seed < 10; ++seed) {
    SCOPED_TRACE(seed);
    Scene scene(seed, seed % 2 ? QORProjectionPerspective : QORProjectionParallel);
    // The last size reaches far beyond the picture, the first covers a small part of it, so that
    // leaves are met whole, in part and not at all.
    for (const float size : {10.f, 40.f, 90.f, 1000.f}) {
      const Window window{scene.Number(70, 130), scene.Number(50, 100), size, size};
      ExpectTheSameHits<QORPickingInsideRender>(scene.stage.GetSupport(), window);
      ExpectTheSameHits<QORPickingNoInsideRender>(scene.stage.GetSupport(), window);
      ExpectTheSameHits<QORPickingNoOutsideRender>(scene.stage.GetSupport(), window);
      ExpectTheSameHits<QORPickingOutsideRender>(scene.stage.GetSupport(), window);
      if (HasFailure()) return;
    }
  }
}

TEST(Selection, OnlyTouchingWindowsMayIgnoreTheFlagOfWhatIsNotPickable) {
  for (const bool onBag : {true, false}) {
    Stage stage;
    QOR3DRep* const part = MakeSquare(0, 0, 0, 0.5f, Red);
    QOR3DBagRep* const bag = MakeBag(QOR4x4Matrix(), part);
    stage.Add(bag);
    // The flag is set once on the bag, where it must also hold for the square below, and once on
    // the square itself.
    QOR3DRep& flagged = onBag ? *bag : *part;
    QORGraphicAttributeSet look = flagged.GetRepGAS();
    look.SetPickMode(1);
    flagged.SetGraphicAttributeSet(look);
    // The list must be the one the render was built with, as it is filled during Draw and counted
    // afterwards.
    const auto count = [&](auto&& render, const QORPickPathList& hits, int ignores) {
      render.SetIgnoreNoPickFlag(ignores);
      render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
      return hits.GetPathCount();
    };
    for (const int ignores : {0, 1}) {
      QORPickPathList touched, inside;
      // The square reaches 25 pixels from the middle and lies well within the window, so the flag
      // alone decides. The touching render finds one path if it ignores the flag and none
      // otherwise; the inside render finds none in both cases.
      EXPECT_EQ(
          count(QORPickingNoOutsideRender(stage.GetSupport(), 100, 75, 60, 60, touched), touched, ignores),
          ignores);
      EXPECT_EQ(count(QORPickingInsideRender(stage.GetSupport(), 100, 75, 60, 60, inside), inside, ignores),
                0);
    }
  }
}

TEST(Selection, LeavesOutWhatAPlaneCutsAway) {
  std::array<size_t, 4> selected{};
  const float point[] = {0.4f, 0, 0}, normal[] = {-1, 0.5f, 0};
  for (unsigned seed = 0; seed < 12; ++seed) {
    SCOPED_TRACE(seed);
    const Held<QORVisFilter> filter(QORVisClippingFilter::Create(1, point, normal, nullptr, nullptr, 0));
    // Parallel for every seed: the plane runs along the line of sight and shows as a straight
    // line, which a perspective view would not give.
    Scene scene(seed, QORProjectionParallel, filter.get());
    // The line through the point, upwards to the right.
    const PlaneFigure shown = PlaneFigure::MakeArea(
        {{120 - 500, 75 + 1000}, {120 + 500, 75 - 1000}, {-2000, -1000}, {-2000, 1000}});
    for (int i = 0; i < 10; ++i) {
      const Window window{scene.Number(0, 200), scene.Number(0, 150), scene.Number(0, 100),
                          scene.Number(0, 80)};
      const auto counts = CompareWindow(scene.stage.GetSupport(), scene.occurrences, window, shown);
      for (int k = 0; k < 4; ++k) selected[k] += counts[k];
      if (HasFailure()) return;
    }
  }
  ExpectEachSelects(100, selected);
}

// Lines, markers and areas, below a matrix; every other sheet shows only a part of itself.
// By their bounds they lie in the window.
TEST(Selection, LeavesOutWhatHasNothingToShowThere) {
  const float line[] = {-1, 0, 0, 1, 0, 0};
  // Six planes with their outward normals. The first one ends the box at x = 0.4, while the square
  // reaches from 0.5 to 1.5 and so lies beyond it; the other five are 9 units away and cut nothing
  // here.
  const float points[] = {0.4f, 0, 0, -9, 0, 0, 0, 9, 0, 0, -9, 0, 0, 0, 9, 0, 0, -9},
              outwards[] = {1, 0, 0, -1, 0, 0, 0, 1, 0, 0, -1, 0, 0, 0, 1, 0, 0, -1};
  QORMonoWireRep* const wire = QORMonoWireRep::CreateRep();
  wire->AddGeomElt(QORWireEdge, new QOR3DLineGP(line, 2, QORLineOpen, QORCopyPoints),
                   QORAllocateAttributes(LineLook(Red)));
  QOR3DRep* const cone = QOR3DSimpleConeRep::CreateRep({}, {0, 0, 1}, 0.5f, 12);
  const std::pair<QOR3DRep*, std::function<void(QORSupport&)>> cases[] = {
      {wire, [](QORSupport& support) { support.SetViewMode(QORViewWithoutWires, 1); }},
      {cone, [=](QORSupport&) { cone->SetRepPickMode(QORViewEdges, 1); }},
      {MakeSquare(1, 0, 0, 0.5f, Red),
       [&](QORSupport& support) { support.SetBoxPointAndNormal(6, points, outwards); }}};
  for (const auto& [rep, hide] : cases) {
    SCOPED_TRACE(rep->IsA());
    Stage stage;
    stage.GetViewpoint().SetMain3DViewpoint(1);
    stage.Add(rep);
    const Window window{Stage::Width / 2, Stage::Height / 2, Stage::Width / 2, Stage::Height / 2};
    // Found before and not after hiding, in the same stage and window, so the second result can
    // only come from what was switched off.
    EXPECT_EQ(Select<QORPickingInsideRender>(stage.GetSupport(), window).size(), 1u);
    hide(stage.GetSupport());
    EXPECT_EQ(Select<QORPickingInsideRender>(stage.GetSupport(), window).size(), 0u);
  }
}

TEST(Selection, OnSheets) {
  std::array<size_t, 4> selected{};
  // The clipped viewport below in pixels: from -10 to 70 and from -50 to 50 around (100, 75) is 90
  // to 170 across and 25 to 125 down, with the centre (130, 75).
  const PlaneFigure part = PlaneFigure::MakeRectangle(130, 75, 40, 50);
  for (unsigned seed = 0; seed < 12; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    const auto number = [&](float low, float high) {
      return std::uniform_real_distribution<float>(low, high)(random);
    };
    const bool isClipped = seed % 2;
    // The axes are neither at right angles nor of one length, and may also mirror the sheet, when
    // the product of the outer components exceeds that of the others.
    const QORMathVector2Df u(number(0.5f, 1.5f), number(-1, 1)), v(number(-1, 1), number(0.5f, 1.5f));
    const QORMathPoint2Df origin(number(-20, 20), number(-20, 20));
    QOR2DBagRep* const bag = QOR2DBagRep::CreateRep();
    bag->SetMatrix(QOR3x3Matrix(u, v, origin));
    std::vector<Occurrence> occurrences;
    for (int i = 0; i < 30; ++i) {
      constexpr int Count = 3;
      const float x = number(-80, 80), y = number(-60, 60);
      float points[2 * Count];
      PlaneFigure::Points pixels;
      for (int k = 0; k < Count; ++k) {
        points[2 * k] = x + number(-20, 20), points[2 * k + 1] = y + number(-20, 20);
        // Repeats what the matrix of the bag does. A unit of the sheet is one pixel here, and y
        // points upwards on it.
        const QORMathPoint2Df placed = origin + u * points[2 * k] + v * points[2 * k + 1];
        pixels.push_back({100 + placed.x, 75 - placed.y});
      }
      // Polygons take part only on sheets that aren't clipped; clipped ones alternate between
      // markers and lines.
      const int kind = i % (isClipped ? 2 : 3);
      QORGraphicPrimitive* const gp =
          kind == 0   ? static_cast<QORGraphicPrimitive*>(new QOR2DMarkerGP(points, Count, STAR, 1))
          : kind == 1 ? static_cast<QORGraphicPrimitive*>(new QOR2DLineGP(points, Count, 1, 1))
                      : new QOR2DPolygonGP(points, Count, 1, 0, nullptr, nullptr, nullptr);
      QOR2DCustomRep* const rep = QOR2DCustomRep::CreateRep(gp, {0xFF041400, Red});
      // Before the matrix of the bag, like the points. No point is farther than 20 from x or y, so
      // the box holds them whatever the random numbers are.
      rep->SetBoundingElement(QOR2DBoundingBox(x - 20, x + 20, y - 20, y + 20));
      bag->AddChild(rep);
      const auto make = [&] {
        return kind == 0   ? PlaneFigure::MakePoints(pixels)
               : kind == 1 ? PlaneFigure::MakeSegments({pixels[0], pixels[1], pixels[1], pixels[2]})
                           : PlaneFigure::MakeArea(pixels);
      };
      occurrences.push_back({{bag, rep}, make(), make(), kind == 1});
    }
    Stage stage;
    QOR2DViewpoint& sheet = AddSheet(stage, bag);
    if (isClipped) sheet.CreateClippedViewport({-10, -50}, {70, 50}, 1);
    for (int i = 0; i < 10; ++i) {
      const Window window{number(0, 200), number(0, 150), number(0, 90), number(0, 70)};
      // Both figures are constant objects of one type, so the choice yields a reference and no
      // copy. CompareWindow still sees the address of Everywhere and checks the counts.
      const auto counts =
          CompareWindow(stage.GetSupport(), occurrences, window, isClipped ? part : Everywhere);
      for (int k = 0; k < 4; ++k) selected[k] += counts[k];
      if (HasFailure()) return;
    }
  }
  ExpectEachSelects(100, selected);
}

TEST(Selection, ByRandomLassosIsWhatTheyWindAround) {
  size_t count = 0;
  for (unsigned seed = 0; seed < 20; ++seed) {
    SCOPED_TRACE(seed);
    Scene scene(seed, seed % 2 ? QORProjectionPerspective : QORProjectionParallel);
    for (int i = 0; i < 10; ++i) {
      // Around a point in one direction or the other, or criss-cross; some points come twice.
      const int kind = i % 3, corners = kind == 2 ? 5 : 3 + scene.Below(12);
      const float x = scene.Number(50, 150), y = scene.Number(40, 110);
      std::vector<float> polygon;
      PlaneFigure::Points ring;
      for (int k = 0; k < corners; ++k) {
        const double angle = (kind == 1 ? -2 : 2) * M_PI * k / corners, radius = scene.Number(20, 150);
        const float px = kind == 2 ? scene.Number(0, 200) : x + static_cast<float>(radius * std::cos(angle)),
                    py = kind == 2 ? scene.Number(0, 150) : y + static_cast<float>(radius * std::sin(angle));
        ring.push_back({px, py});
        // Runs once, or twice for about one corner in four. The ring gets the corner a single
        // time, because a side without length adds no angle and the expected area stays the same.
        for (int twice = scene.Below(4) == 0; twice >= 0; --twice) polygon.insert(polygon.end(), {px, py});
      }
      const Window window{scene.Number(50, 150), scene.Number(40, 110), scene.Number(50, 200),
                          scene.Number(50, 200)};
      // The render also gets a window, and what the lasso holds beyond it doesn't count.
      const PlaneFigure area =
          PlaneFigure::MakeWound(ring) & PlaneFigure::MakeRectangle(window.x, window.y, window.dx, window.dy);
      const Selection found = Select<QORPickingInsidePolygonRender>(
          scene.stage.GetSupport(), window, polygon.data(), static_cast<int>(polygon.size() / 2));
      Expect(scene.occurrences, area, Everywhere, found,
             [](const PlaneFigure& lasso, const PlaneFigure&, const Occurrence& leaf) {
               // Judges by the outline: with a dent in the lasso, a triangle can have its corners
               // inside and a side that leaves it.
               return std::optional(lasso.Covers(leaf.outline));
             });
      count += found.size();
      if (HasFailure()) return;
    }
  }
  EXPECT_GT(count, 300u);
}

// A tenth of a unit has 5 pixels, but for rounding.
TEST(Selection, TheBorderBelongsToRectanglesAndLassos) {
  for (int i = 0; i < 5; ++i) {
    Stage stage;
    stage.Add(MakeSquare(0.1f * i, 0, 0, 0.2f, Red));
    // Moves with the square and has its size: for i = 3 both reach from 105 to 125 across and from
    // 65 to 85 down. Each side of the square lies on the border, where rounding may fall either
    // way.
    const Window window{100 + 5.0f * i, 75, 10, 10};
    const float left = window.x - 10, right = window.x + 10;
    float lasso[] = {left, 65, right, 65, right, 85, left, 85};
    EXPECT_EQ(Select<QORPickingInsideRender>(stage.GetSupport(), window).size(), 1u) << i;
    EXPECT_EQ(Select<QORPickingInsidePolygonRender>(stage.GetSupport(), window, lasso, 4).size(), 1u) << i;
  }
}

// From one arm of a U to the other, at their ends, where rounding may put it beyond them.
TEST(Selection, ALineThatLeavesALassoAlongItsBorderIsOutside) {
  // The arms reach from 60 to 80 and from 120 to 140 across, and both end at 45 at the top; the
  // gap between them goes down to 75.
  float lasso[] = {60, 45, 60, 95, 140, 95, 140, 45, 120, 45, 120, 75, 80, 75, 80, 45};
  // At 50 pixels for a unit the line runs at 45.00025, 45 and 44.99975, just within the ends of
  // the arms, on them and just beyond.
  for (const float height : {0.599995f, 0.6f, 0.600005f}) {
    // The line starts at pixel 65 in the left arm. It ends at 75 in the same arm and is inside, or
    // at 125 in the other one, having crossed the gap, and is not.
    for (const float end : {-0.5f, 0.5f}) {
      Stage stage;
      const float points[] = {-0.7f, height, 0, end, height, 0};
      stage.Add(MakeRep(new QOR3DLineGP(points, 2, QORCopyArrays, QORLineOpen), LineLook(Red)));
      const Window window{100, 75, 100, 75};
      EXPECT_EQ(Select<QORPickingInsidePolygonRender>(stage.GetSupport(), window, lasso, 8).size(), end < 0)
          << height;
    }
  }
}

// Also those that draw themselves by other reps, and those that keep their size on the screen. One rep stands
// below four bags, and the view may fill a part of the picture.
TEST(Selection, EachKindOfRepIsInsideOrNotAndOutsideOrNot) {
  std::vector<HelperReps::Kind> kinds = HelperReps::kinds;
  // Works on a copy of the table, so other users of the kinds still see the ones removed here.
  std::erase_if(kinds, [](const HelperReps::Kind& kind) {
    return kind.traits & (HelperReps::NotPickable | HelperReps::PlacesItself);
  });
  // Two squares below one level of detail. The counts at the end demand a single hit for each of
  // the four bags, so the rep must answer for both squares together.
  kinds.push_back({"levels", []() -> QOR3DRep* {
                     QOR3DBagRep* const level = MakeBag({}, MakeSquare(-0.5f, 0, 0, 0.3f, Red));
                     level->AddChild(*MakeSquare(0.5f, 0, 0, 0.3f, Red));
                     QOR3DLodRep* const rep = QOR3DLodRep::CreateRep();
                     rep->AddLod(level, 0);
                     return rep;
                   }});
  for (const HelperReps::Kind& kind : kinds) {
    SCOPED_TRACE(kind.name);
    std::mt19937 random(1);
    const auto number = [&](float low, float high) {
      return std::uniform_real_distribution<float>(low, high)(random);
    };
    Stage stage(QORProjectionPerspective);
    stage.GetViewpoint().SetGLViewport(50, 10, 140, 110);
    QOR3DRep* const rep = kind.make();
    constexpr size_t Count = 4;
    for (size_t i = 0; i < Count; ++i) {
      // Both signs turn the rep by a quarter and halve it; the positive one also mirrors it.
      const double size = i % 2 ? 0.5 : -0.5;
      stage.Add(MakeBag({{0, size, 0},
                         {0.5, 0, 0},
                         {0, 0, 0.5},
                         QORMathVector(number(-1.5f, 1.5f), number(-1, 1), number(-0.3f, 0.3f))},
                        rep));
    }
    for (int i = 0; i < 30; ++i) {
      const Window window{number(0, 200), number(0, 150), number(0, 100), number(0, 80)};
      QORSupport& support = stage.GetSupport();
      Selection all = Select<QORPickingInsideRender>(support, window),
                others = Select<QORPickingOutsideRender>(support, window);
      // Merging keeps duplicates, so a path that is both inside and not inside appears twice and
      // shows up in the counts.
      all.merge(Select<QORPickingNoInsideRender>(support, window));
      others.merge(Select<QORPickingNoOutsideRender>(support, window));
      EXPECT_EQ(all.size(), Count);
      EXPECT_EQ(all, others);
      // Four hits could also be one path twice and another missing; as a set, these would be only
      // three.
      EXPECT_EQ(std::set(all.begin(), all.end()).size(), Count);
    }
  }
}

TEST(Selection, PrimitiveGroupsAnswerByTheirOwnAlgorithm) {
  // Gives the answers that the test prescribes, without looking at the rep, to show that the
  // renders pass them on.
  struct Algorithm : VisPickingAlgorithm {
    ViewpointRelativePosition GetViewpointRelativePosition(QORRep*, QOR3DViewpoint*) override {
      return position;
    }
    unsigned char IsInsidePolygon(QORRep*, QOR3DViewpoint*, int count, const float* polygon) override {
      // Says yes only if the count and the coordinates arrive as given: element 5 is the y of the
      // third corner, 200 in the lasso below.
      return count == 3 && polygon[5] == 200;
    }
    ViewpointRelativePosition position;
  };
  Stage stage;
  QOR3DRep* const rep =
      VisPrimitiveGroupRep::CreateRep(MakeVisPrimitive({0, 0, 0, 9, 9, 9}, VisDrawType_Lines).release(),
                                      *Held<VisAttribute>(new VisAttribute));
  // The sphere holds the whole line, whose far end is about 15.6 units away, and reaches far
  // beyond the window. The bounds therefore can't settle the answer before the algorithm is asked.
  rep->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 20));
  const Held<Algorithm> algorithm(new Algorithm);
  static_cast<VisPrimitiveGroupRep*>(rep)->SetPickingAlgorithm(algorithm.get());
  stage.Add(rep);
  constexpr Window window{100, 75, 20, 20};
  for (int position = 0; position < 3; ++position) {
    algorithm->position = static_cast<VisPickingAlgorithm::ViewpointRelativePosition>(position);
    // A position that is neither of these must be reported as not inside and as not outside.
    const bool isInside = position == VisPickingAlgorithm::InsideWindow,
               isOutside = position == VisPickingAlgorithm::OutsideWindow;
    QORSupport& support = stage.GetSupport();
    EXPECT_EQ(Select<QORPickingInsideRender>(support, window).size(), isInside);
    EXPECT_EQ(Select<QORPickingNoInsideRender>(support, window).size(), !isInside);
    EXPECT_EQ(Select<QORPickingOutsideRender>(support, window).size(), isOutside);
    EXPECT_EQ(Select<QORPickingNoOutsideRender>(support, window).size(), !isOutside);
  }
  float lasso[] = {0, 0, 200, 0, 200, 200, 0, 200};
  // The same array with two counts: the algorithm accepts three corners and refuses four.
  EXPECT_EQ(Select<QORPickingInsidePolygonRender>(stage.GetSupport(), window, lasso, 3).size(), 1u);
  EXPECT_EQ(Select<QORPickingInsidePolygonRender>(stage.GetSupport(), window, lasso, 4).size(), 0u);
}

// Has bounds but is given no points, which is enough for the selections below.
struct Cloud : QOR3DPointCloudRep {
  QORMathBox GetBoundingBox() const override { return QORMathBox({-1, -1, -1}, {1, 1, 1}); }
};

// Of those beside the window, a plane leaves one.
TEST(Selection, PointCloudsThatAreCutAwayLieNowhere) {
  Stage stage;
  const float point[] = {0, 0, 0}, normal[] = {1, 0, 0};
  QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
  bag->AddFilter(
      Held<QORVisFilter>(QORVisClippingFilter::Create(1, point, normal, nullptr, nullptr, 0)).get());
  // At a fifth of their size the clouds cover the pixels 40 to 60 and 140 to 160, both beside the
  // window from 95 to 105. The plane through the middle keeps the side of its normal, so only the
  // right one may be reported.
  for (const double x : {-1, 1})
    bag->AddChild(
        *MakeBag(QOR4x4Matrix({0.2, 0, 0}, {0, 0.2, 0}, {0, 0, 0.2}, QORMathVector(x, 0, 0)), new Cloud));
  stage.Add(bag);
  constexpr Window middle{Stage::Width / 2, Stage::Height / 2, 5, 5};
  EXPECT_EQ(Select<QORPickingOutsideRender>(stage.GetSupport(), middle).size(), 1u);
  EXPECT_EQ(Select<QORPickingNoInsideRender>(stage.GetSupport(), middle).size(), 1u);
}

// The cloud gets the frustum of the window, in a mirrored frame too. A click selects no points.
TEST(Selection, PointCloudsAreSelectedAsFarAsTheWindowReaches) {
  for (const double side : {0.5, -0.5}) {
    Stage stage(QORProjectionPerspective);
    Cloud* const cloud = new Cloud;
    // In the plane z = 0 the cloud covers the pixels 100 to 150 across and 50 to 100 down,
    // mirrored or not.
    stage.Add(MakeBag(QOR4x4Matrix({side, 0, 0}, {0, 0.5, 0}, {0, 0, 0.5}, QORMathVector(0.5, 0, 0)), cloud));
    QORSupport& support = stage.GetSupport();
    // In order: a window as small as a click amid the cloud, a larger one beside it, one around
    // it, and one that reaches only a part of it.
    EXPECT_EQ(Select<QORPickingInsideRender>(support, {125, 75, 4, 4}).size(), 0u);
    EXPECT_EQ(Select<QORPickingInsideRender>(support, {40, 75, 20, 20}).size(), 0u);
    EXPECT_EQ(Select<QORPickingInsideRender>(support, {125, 75, 100, 70}).size(), 1u);
    EXPECT_EQ(Select<QORPickingInsideRender>(support, {125, 75, 10, 5}).size(), 1u);
    EXPECT_EQ(cloud->GetFrustumType(), QOR3DPointCloudRep::SelectionFrustum);
    double planes[6][4];
    // Belongs to the last selection above, so the window of 10 by 5 must stay the last one drawn
    // before this call.
    cloud->GetSelectionFrustum(planes);
    const auto isInside = [&](double x, double y, double z) {
      return std::ranges::all_of(planes, [&](const double(&plane)[4]) {
        // The planes must face inwards in the mirrored frame as well, where a plain transformation
        // could turn them around.
        return plane[0] * x + plane[1] * y + plane[2] * z + plane[3] >= 0;
      });
    };
    // Ten pixels are 0.2 units and, at half size, 0.4 in the frame of the cloud; five pixels are
    // 0.2. So 0.3 and 0.15 lie within, while 0.5 across and 0.3 upwards don't. A z of 30 becomes
    // 15, behind the eye at 10.
    EXPECT_TRUE(isInside(0, 0, 0) && isInside(0.3, 0.15, 0) && isInside(-0.3, -0.15, 0));
    EXPECT_FALSE(isInside(0.5, 0, 0) || isInside(-0.5, 0, 0) || isInside(0, 0.3, 0) || isInside(0, 0, 30));
  }
}
