// Reps of all kinds: what a click finds is also found along its path, in a neighbourhood and by a window.

#include <gtest/gtest.h>
#include <tuple>

#include "Image/QORPixelImage.h"
#include "geometry/QOR3x3Matrix.h"
#include "picking/PickSupport.h"
#include "picking/QORGPUPickingRender.h"
#include "picking/QORPickingNeighbourhoodRender.h"
#include "picking/QORPickingSubEltsInsideRender.h"
#include "primitives/QOR3DImagePixelGP.h"
#include "reps/QOR3DLodRep.h"
#include "reps/QORVid3DBagRep.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "shapes/QOR3DCuboidRep.h"
#include "shapes/QOR3DCylinderRep.h"
#include "shapes/QOR3DTorusRep.h"
#include "support/BoxBodies.h"
#include "support/EnginePrimitives.h"
#include "support/HelperReps.h"
#include "support/UVCylinder.h"
#include "surfacic/QORMonoWireRep.h"
#include "surfacic/QORVizMonoWireRep.h"
#include "twod/QOR2DBagRep.h"
#include "twod/QOR2DQuadStripGP.h"
#include "twod/QOR2DRectangleGP.h"
#include "twod/QOR2DTo3DRep.h"

namespace {

// Half the side of the click window in the first test. The click, the render along the path and
// the render of the whole scene have to share it, or their lists of hits could not be equal.
constexpr float HalfSize = 3;
// Two points of three coordinates each. The engine lines take it as a range, so Segment + 6 is the
// end behind the last number; the wires pass it with a count of 2 points.
constexpr float Segment[] = {-0.8f, 0, 0, 0.8f, 0.3f, 0};

// Gives a rep a sphere of radius 4 around the origin as its bounds, which encloses Segment with
// room to spare. The result is a plain QOR3DRep*, so a lambda that returns it needs no return type
// of its own.
template <class Rep>
QOR3DRep* Bound(Rep* rep) {
  rep->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 4));
  return rep;
}

QOR3DRep* MakeCylinder() {
  const float sag = 0.01f;
  return QOR3DCylinderRep::CreateRep({-0.5f, 0, 0}, {0.5f, 0.2f, 0}, 0.3f, &sag);
}

// Lays a 2D primitive into space, on the plane that HelperReps::X and Y span. The bag shrinks it
// by 0.02, so the box of 60 either way becomes 1.2 in space, and a rectangle from -30 to 40 runs
// from -0.6 to 0.8. A primitive that goes beyond 60 would leave its bounds.
QOR3DRep* MakeSheet(QORGraphicPrimitive* gp) {
  QOR2DCustomRep* const area = QOR2DCustomRep::CreateRep(gp, QORGraphicAttributeSet(0xFF040410, 0xFF8040FF));
  area->SetBoundingElement(QOR2DBoundingBox(-60, 60, -60, 60));
  QOR2DBagRep* const sheet = QOR2DBagRep::CreateRep();
  sheet->AddChild(*area);
  sheet->SetMatrix(QOR3x3Matrix(QORMathVector2Df(0.02f, 0), QORMathVector2Df(0, 0.02f), {}));
  return QOR2DTo3DRep::CreateRep(sheet, {}, HelperReps::X, HelperReps::Y, 0);
}

// An entry builds its rep anew when it is called, so the tests can give each kind a stage of its
// own. A kind added here goes through the three tests that loop over the list.
std::vector<HelperReps::Kind> GetKinds() {
  using Rep = QOR3DRep*;
  std::vector<HelperReps::Kind> kinds = {
      {"body", []() -> Rep { return BoxBodies::MakeSurfacicBody(); }},
      {"packed body", [] { return Bound(BoxBodies::MakePackedBody()); }},
      {"cuboid",
       []() -> Rep {
         return QOR3DCuboidRep::CreateRep({-0.5f, -0.5f, -0.5f}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, 7);
       }},
      {"cylinder", MakeCylinder},
      {"torus", []() -> Rep { return QOR3DTorusRep::CreateRep(QORMathAxis(), 0.6, 0.2, 0, 6.28318, 0.01); }},
      {"canonical cuboid",
       []() -> Rep {
         return QOR3DCanonicalCuboidRep::CreateRep({-0.5, -0.5, -0.5}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
       }},
      {"refined cylinder", []() -> Rep { return UVCylinder::MakeCylinder(); }},
      {"engine lines",
       [] {
         // release() gives the primitive out of its smart pointer, so nothing in this lambda
         // deletes it afterwards.
         return Bound(VisPrimitiveGroupRep::CreateRep(
             MakeVisPrimitive({Segment, Segment + 6}, VisDrawType_Lines).release(),
             *MakeAttribute(LineLook(0xFF))));
       }},
      {"packed wire",
       [] {
         QORVizMonoWireRep* const wire = QORVizMonoWireRep::CreateRep();
         wire->SetWireEdge(new QORViz3DLine(Segment, 2, 1, 1, 0), LineLook(0xFF8040FF));
         return Bound(wire);
       }},
      {"wire",
       []() -> Rep {
         QORMonoWireRep* const wire = QORMonoWireRep::CreateRep();
         wire->AddGeomElt(QORWireEdge, new QOR3DLineGP(Segment, 2, 1, 1),
                          QORAllocateAttributes(LineLook(0xFF8040FF)));
         return wire;
       }},
      {"levels of detail",
       []() -> Rep {
         QOR3DLodRep* const rep = QOR3DLodRep::CreateRep();
         // The levels are separate leaves. If the path led into another level than the click,
         // Describe would get no hits of the expected leaf and the comparison would fail.
         rep->AddLod(MakeCylinder(), 0.01f);
         rep->AddLod(MakeSquare(0, 0, 0, 0.5f, 0xFF0000FF), 1);
         return rep;
       }},
      {"dialog group",
       []() -> Rep {
         QORVid3DBagRep* const group = QORVid3DBagRep::CreateRep();
         group->SetMatrix(QOR4x4Matrix(QORMathVectorf(0.1f, 0.2f, 0)));
         for (const float x : {-0.4f, 0.3f}) group->AddChild(MakeSquare(x, 0, 0, 0.3f, 0xFF0000FF));
         return group;
       }},
      {"sheet in space", [] { return MakeSheet(new QOR2DRectangleGP(0, -30, -20, 40, 25)); }},
      {"coloured strip in space",
       [] {
         // Four points, the left pair before the right pair, with three colour parts for each
         // point.
         const float points[] = {-40, -20, -40, 20, 30, -10, 30, 10},
                     colors[] = {1, 1, 0, 1, 0, 1, 1, 1, 1, 0, 1, 1};
         return MakeSheet(new QOR2DQuadStripGP(points, 4, colors, 0));
       }},
      {"picture",
       []() -> Rep {
         // Three bytes for each of 30 by 20 pixels make 1800 bytes, which are set to white before
         // the primitive gets the image.
         const QORHolder<QORPixelImage> image(new QORPixelImage(30, 20, RGB));
         std::fill_n(image->GetPixelsToModify(), 3 * 30 * 20, 255);
         return MakeRep(new QOR3DImagePixelGP({}, image.get(), 0, 0), LineLook(0xFFFFFFFF));
       }},
  };
  kinds.insert(kinds.end(), HelperReps::kinds.begin(), HelperReps::kinds.end());
  return kinds;
}

// Whatever a render tells of a hit.
auto Describe(const QORPickPathList& hits, const QORRep* leaf) {
  // Keeps the hits of one leaf in the order of the list, so comparing two results compares their
  // order as well. The floats are compared without a tolerance: both renders have to arrive at the
  // very same depth and dimension.
  std::vector<std::tuple<float, float, int, int, int, QORMathPoint>> all;
  for (QORPickPath* const hit : hits.GetPickPathList())
    if (GetLeaf(*hit) == leaf)
      all.emplace_back(hit->GetDeep(), hit->GetDimension(), hit->GetCurrentSubElement(), hit->GetId(),
                       hit->GetPriority(), hit->GetGlobalIntersectionPoint());
  return all;
}

}  // namespace

// Clicks on a grid of 26 rows and 36 columns. Where a click finds something, one render follows
// the path of its best hit and another goes through the whole scene with the same window. Both
// have to tell the same of the leaf that was hit.
TEST(PickedReps, AlongTheirPathAsByAClick) {
  // Turns the rep, shrinks it to about 0.7 and shifts it. Under an identity matrix, a render that
  // skipped the bag on its way down the path would go unnoticed.
  const QOR4x4Matrix placement(QORMathVector(0.7, 0.1, 0), QORMathVector(-0.1, 0.7, 0.1),
                               QORMathVector(0, -0.1, 0.7), QORMathVector(-0.1, -0.2, 0));
  for (const HelperReps::Kind& kind : GetKinds()) {
    Stage stage;
    stage.Add(MakeBag(placement, kind.make()));
    int found = 0;
    for (float y = 10; y < 140; y += 5) {
      for (float x = 10; x < 190; x += 5) {
        const Pick pick(stage.GetSupport(), x, y, HalfSize);
        if (!pick.Count()) continue;
        QORRep* const leaf = GetLeaf(*pick.Best());
        QORPickPath path(*pick.Best());
        path.Load(-1);
        QORPickPathList hits, all;
        QORGPUPickingRender(stage.GetSupport(), x, y, HalfSize, HalfSize, hits)
            .DrawPath(path, stage.GetViewpoint(), 0);
        QORPickingRender(stage.GetSupport(), x, y, HalfSize, HalfSize, all)
            .Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
        // The whole scene may yield leaves that the path does not lead to, so both lists are cut
        // down to the one leaf first.
        EXPECT_EQ(Describe(hits, leaf), Describe(all, leaf)) << kind.name << " at " << x << ' ' << y;
        ++found;
      }
    }
    // This works both ways: a pickable kind has to be found at least once, or the comparison above
    // would never have run, and a kind that is NotPickable must not be found anywhere on the grid.
    EXPECT_EQ(found > 0, !(kind.traits & HelperReps::NotPickable)) << kind.name;
  }
}

// Where a view fades or hides the background, or all others, paths lead to what clicks find.
TEST(PickedReps, AlongTheirPathsBeforeABackground) {
  // These are bits to be combined: Faint | Others gives 0x30, Hidden | Others gives 0x26.
  constexpr int Faint = 0x10, Hidden = 0x6, Others = 0x20;
  constexpr float X = Stage::Width / 2, Y = Stage::Height / 2;
  constexpr uint32_t Red = 0xFF0000FF;
  const auto makeWire = [] {
    const float points[] = {-1, 0, 0, 1, 0, 0};
    QORMonoWireRep* const wire = QORMonoWireRep::CreateRep();
    wire->AddGeomElt(QORWireEdge, new QOR3DLineGP(points, 2, 1, 1), QORAllocateAttributes(LineLook(Red)));
    return wire;
  };
  for (const bool isWire : {false, true})
    for (const bool hasLevels : {false, true}) {
      QOR3DRep* const part = isWire ? static_cast<QOR3DRep*>(makeWire()) : MakeSquare(0, 0, 0, 1, Red);
      QOR3DLodRep* const levels = hasLevels ? QOR3DLodRep::CreateRep() : nullptr;
      if (levels) levels->AddLod(part, 0);
      // The background flag is set on the topmost rep, which is either the rep with levels or a
      // plain bag, so the path is followed through both kinds of parent.
      QOR3DRep* const top = levels ? static_cast<QOR3DRep*>(levels) : MakeBag(QOR4x4Matrix(), part);
      Stage stage;
      stage.GetViewpoint().SetMain3DViewpoint(1);
      stage.Add(top);
      const Pick pick(stage.GetSupport(), X, Y, 2);
      ASSERT_EQ(pick.Count(), 1);
      // The path is taken before a background mode is set and then serves all eight rounds. It
      // could not be taken anew in each, since a click may find nothing there.
      QORPickPath path(*pick.Best());
      path.Load(-1);
      int found = 0;
      for (const int mode : {Faint, Hidden, Faint | Others, Hidden | Others})
        for (const bool isInBackground : {false, true}) {
          stage.GetSupport().SetBackground3DViewMode(mode);
          top->SetIn3DBackground(isInBackground);
          QORPickPathList hits;
          QORGPUPickingRender(stage.GetSupport(), X, Y, 2, 2, hits).DrawPath(path, stage.GetViewpoint(), 0);
          EXPECT_EQ(hits.GetPathCount(), Pick(stage.GetSupport(), X, Y, 2).Count())
              << "mode " << mode << (isWire ? ", wire" : "") << (hasLevels ? ", levels" : "")
              << (isInBackground ? ", in the background" : "");
          found += hits.GetPathCount();
        }
      // Two flags for each of four modes make eight rounds, which have to yield six hits in total
      // with the square and four with the wire. Without this sum, the comparison above would also
      // hold if both sides found nothing in all rounds.
      EXPECT_EQ(found, isWire ? 4 : 6);
    }
}

// Neighbourhoods look at their hits again, along their paths, when there is more than one.
TEST(PickedReps, InANeighbourhoodBeforeAWall) {
  for (const HelperReps::Kind& kind : GetKinds()) {
    Stage stage;
    QOR3DRep* const rep = kind.make();
    // Stands back at z = -2.5, so that a neighbourhood can hold the wall besides the rep and thus
    // has more than one hit to look at again.
    QORRep* const wall = MakeSquare(0, 0, -2.5f, 3, 0x404040FF);
    stage.Add(static_cast<QOR3DRep*>(wall));
    stage.Add(rep);
    bool isFound = false;
    for (float y = 15; y < 140; y += 3) {
      for (float x = 15; x < 190; x += 3) {
        // The click reaches 1 around the cursor and the neighbourhood 2, so what the click finds
        // is within reach of the neighbourhood too. Places where the wall comes first, or nothing
        // at all, are passed over.
        const Pick pick(stage.GetSupport(), x, y, 1);
        if (!pick.Count() || GetLeaf(*pick.Best()) == wall) continue;
        QORPickPathList near;
        QORPickingNeighbourhoodRender(stage.GetSupport(), x, y, 2, near)
            .Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
        // The topmost rep is compared, not the leaf, because a kind may be a group with several
        // leaves below it.
        EXPECT_TRUE(std::ranges::any_of(near.GetPickPathList(),
                                        [&](QORPickPath* hit) { return hit->GetTopRep() == rep; }))
            << kind.name << " at " << x << ' ' << y;
        isFound = true;
      }
    }
    // A kind that is pickable and does not place itself must come before the wall at least once,
    // or the check above was never made for it.
    EXPECT_TRUE(isFound || kind.traits & (HelperReps::NotPickable | HelperReps::PlacesItself)) << kind.name;
  }
}

// Nothing hides them but they themselves.
TEST(PickedReps, EachElementOnceAndVisibleWhenAlone) {
  for (const HelperReps::Kind& kind : GetKinds()) {
    if (kind.traits & (HelperReps::NotPickable | HelperReps::PlacesItself)) continue;
    Stage stage;
    stage.Add(kind.make());
    QORPickPathList hits;
    // The window lies around (100, 75) and takes in the area from 0 to 200 by 0 to 150. Hidden
    // elements are to be marked, so that IsHidden can tell them from visible ones below.
    QORPickingSubEltsInsideRender(stage.GetSupport(), 100, 75, 200, 150, hits, QORSubEltsInsideMarkHidden)
        .Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
    // Counts hits by leaf and sub-element together, as one leaf can have several elements, such as
    // the faces of a body.
    std::map<std::pair<const QORRep*, int>, int> counts;
    int visible = 0;
    for (QORPickPath* const hit : hits.GetPickPathList()) {
      QORVizPickPathHiddenMode mode;
      visible += !hit->IsHidden(mode);
      ++counts[{GetLeaf(*hit), hit->GetCurrentSubElement()}];
    }
    EXPECT_GT(visible, 0) << kind.name;
    // A single element has no other that could cover it, so its hits must all be visible. With
    // several, one may hide another, and only the check for at least one visible hit applies.
    if (counts.size() == 1) {
      EXPECT_EQ(visible, hits.GetPathCount()) << kind.name;
    }
    // The string_view makes this a comparison of characters, even where the name is a bare
    // pointer. Elements of the lattice are expected five times each, those of other kinds once.
    const bool isRepeated = kind.name == std::string_view("lattice");
    for (const auto& [element, count] : counts) EXPECT_EQ(count, isRepeated ? 5 : 1) << kind.name;
  }
}
