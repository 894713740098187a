/*
 * Runs many kinds of helper reps through the same checks of drawing, picking, bounds and paths,
 * then tests what is special to some of them. A Kind has a name, a maker and traits, and the
 * traits decide which checks apply. DrawLit lists the pixels that a picture lights, and Pick asks
 * at one of them whether the rep is found there. Results are thus compared in pixels, with
 * GetMargin allowing for symbols and letters that stick out.
 */
#include <gtest/gtest.h>
#include <ranges>

#include "Math/QORMathTransformation.h"
#include "bounds/QOR3DBoundingBoxRender.h"
#include "clouds/QOR3DBlockCloudRep.h"
#include "geometry/QORAABox.h"
#include "graph/QORRepPath.h"
#include "iterators/QORVizCollectionIterator.h"
#include "iterators/QORVizSceneGraphIterator.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "primitives/QOR3DArrowGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "primitives/QOR3DVolumeGP.h"
#include "reps/QOR3DFinalReps.h"
#include "reps/QOR3DLDHReps.h"
#include "reps/QOR3DLodBagRep.h"
#include "reps/QOR3DLodRep.h"
#include "reps/QOR3DMirrorRep.h"
#include "reps/QOR3DSemanticBagRep.h"
#include "reps/QOR3DVoxelVolumeRep.h"
#include "reps/QORISO3DBagRep.h"
#include "reps/QORVizBasePathElementRep.h"
#include "settings/QORVisualizationSettings.h"
#include "support/BlocksEngine.h"
#include "support/Held.h"
#include "support/HelperReps.h"
#include "surfacic/QORGeomGPSet.h"
#include "surfacic/QORMonoWireRep.h"

namespace {

using namespace HelperReps;
using Pixels = std::vector<std::pair<int, int>>;
using System = QOR3DAxisSystemRep;

// Kinds of bags, around a line.
template <class Bag>
QOR3DRep* Around() {
  Bag* const bag = Bag::CreateRep();
  bag->AddChild(MakeLine());
  return bag;
}

QOR3DRep* MakeWire() {
  const float points[] = {-0.5f, 0, 0, 0.5f, 0.5f, 0, 0.5f, 0, 0};
  QORMonoWireRep* const wire = QORMonoWireRep::CreateRep();
  wire->AddGeomElt(QORWireEdge, new QOR3DLineGP(points, 3, QORCopyPoints, QORLineOpen),
                   QORAllocateAttributes({}));
  wire->AddGeomElt(QORBoundaryPoint, new QOR3DMarkerGP(points, 1, CROSS, QORCopyPoints),
                   QORAllocateAttributes({}));
  return wire;
}

// The host's, which finds a point wherever it is asked for one.
struct AnyPoint : OOCPCPickingHelper {
  HRESULT GetPickedPoint(QOR3DPointCloudRep&, QORMathPoint& point) override {
    point = {};
    return S_OK;
  }
};

// A grid of points. The host lets a new cloud traverse its engine before the first frame.
template <class Cloud>
QOR3DRep* MakeCloud(auto... isMovable) {
  constexpr int Side = 9;
  // Made on first use and not deleted, so clouds can refer to it until the process ends. There is
  // one for each instantiation of the template.
  static BlocksEngine& engine = *[] {
    std::vector<BlocksEngine::Point> points;
    for (int i = 0; i < Side * Side; ++i) {
      // Centres the grid on the origin: cells 0 to 8 become -0.4 to 0.4.
      const auto place = [](int cell) { return 0.1f * static_cast<float>(cell - Side / 2); };
      points.push_back({{place(i % Side), place(i / Side), 0}, {255, 255, 255, 255}, 0});
    }
    auto* const made = new BlocksEngine;
    made->blocks = {BlocksEngine::MakeBlock(points)};
    return made;
  }();
  Cloud* const cloud = Cloud::CreateRep(engine, isMovable...);
  if constexpr (sizeof...(isMovable) == 0) cloud->SetBlockDimension(0.1f, 0.1f, 0.1f);
  cloud->SetRenderingEffect(Cloud::ColorRendering, nullptr, oocpc::visu::TypeNative);
  cloud->SetOOCPCPickingHelper(new AnyPoint);
  Stage stage;
  stage.GetViewpoint().SetMain3DViewpoint(1);
  cloud->Traverse(stage.GetViewpoint(), &stage.GetSupport());
  return cloud;
}

const float Corners[] = {-1, -1, 0, 1, -1, 0, 0, 1, 0}, Normal[] = {0, 0, 1};
// These count floats, not corners: the three corners start at Corners[0], [3] and [6].
const int Triangle[] = {0, 3, 6};

QOR3DMirrorRep* MakeMirror() {
  return QOR3DMirrorRep::CreateRep(Corners, 9, Normal, Triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr);
}

// All that a scene holds beside its bodies.
const std::vector<Kind> allKinds = [] {
  std::vector<Kind> all = kinds;
  const Kind others[] = {
      {"wire", MakeWire, HasElements},
      {"levels",
       []() -> QOR3DRep* {
         QOR3DLodRep* const levels = QOR3DLodRep::CreateRep();
         for (const float sag : {0.f, 1e-9f}) levels->AddLod(MakeLine(), sag);
         return levels;
       }},
      {"bag with a level",
       []() -> QOR3DRep* {
         auto* const bag = static_cast<QOR3DLodBagRep*>(Around<QOR3DLodBagRep>());
         bag->AddLodRep(MakeLine(), 1e-9f);
         return bag;
       }},
      {"filter bag", Around<QOR3DFilterBagRep>},
      {"final filter bag", Around<QOR3DFinalFilterBagRep>},
      {"product", Around<QOR3DPLMBagRep>},
      {"final product", Around<QOR3DFinalPLMBagRep>},
      {"product without observers", Around<QOR3DNoOccObsPLMBagRep>},
      {"product with a tolerance", Around<QOR3DFilterBagRepWithToleranceScale>},
      {"loaded bag", Around<QOR3DLDHBagRep>},
      {"layered bag", Around<QORISO3DBagRep>},
      {"semantic bag", Around<QOR3DSemanticBagRep>},
      {"point cloud", [] { return MakeCloud<QOR3DPointCloudRep>(true); }},
      {"block cloud", [] { return MakeCloud<QOR3DBlockCloudRep>(); }},
      {"volume", []() -> QOR3DRep* { return MakeRep(new QOR3DVolumeGP, {}); }, IsInvisible},
      {"voxels",
       []() -> QOR3DRep* {
         return QOR3DVoxelVolumeRep::CreateRep(2, 2, 2, IVisTextureFormat::eL8, "a..b...c", ".");
       },
       IsInvisible},
      {"geometry to be loaded",
       []() -> QOR3DRep* {
         QOR3DLDHGeomRep* const rep = QOR3DLDHGeomRep::CreateRep();
         rep->SetBoundingBox(QORAABox({0, 0, 0}, QORMathVectorf(1, 1, 1)));
         return rep;
       },
       IsInvisible},
      {"mirror", []() -> QOR3DRep* { return MakeMirror(); }, IsInvisible},
      {"light", []() -> QOR3DRep* { return QOR3DLightSourceRep::CreateRep(); }, IsInvisible},
  };
  all.insert(all.end(), std::begin(others), std::end(others));
  return all;
}();

// Goes row by row from the top, so front() is in the topmost lit row, and two lists are equal when
// the same pixels are lit, whatever their colours. The last byte, alpha, is dropped because black
// has it set too.
Pixels DrawLit(Stage& stage) {
  stage.Draw();
  Pixels lit;
  for (int y = 0; y < Stage::Height; ++y) {
    for (int x = 0; x < Stage::Width; ++x) {
      if (stage.At(x, y) >> 8) lit.emplace_back(x, y);
    }
  }
  return lit;
}

struct Hit {
  bool isRep = false, isElement = false;
};
// Aims at the middle of the pixel and draws the scene into a picking render. The rep counts as hit
// when it is anywhere on one of the paths found, not just at the end, and isElement stays set once
// one such path has a sub-element.
Hit Pick(Stage& stage, std::pair<int, int> pixel, const QORRep* rep, float reach = 5) {
  QORPickPathList hits;
  QORPickingRender render(stage.GetSupport(), pixel.first + 0.5f, pixel.second + 0.5f, reach, reach, hits);
  render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
  Hit hit;
  for (const QORPickPath* const path : hits.GetPickPathList()) {
    for (int i = 0; i < path->Size(); ++i) {
      if ((*path)[i] == rep) hit = {true, hit.isElement || path->HasSubElement()};
    }
  }
  return hit;
}

// What is drawn of the rep fills its box. Symbols and labels stick out.
void ExpectBoxAround(const Pixels& lit, Stage& stage, QORRep& rep, float margin) {
  QOR3DBoundingBoxRender render(stage.GetSupport(), QORMathTransformation(), QOR3DBoundingBoxRender::BoxOnly,
                                false);
  rep.Draw(render, 0);
  QORMathPointf low, high;
  ASSERT_EQ(render.GetBoundingBox(low, high), S_OK);
  const auto [left, right] = std::ranges::minmax(lit | std::views::keys);
  const auto [top, bottom] = std::ranges::minmax(lit | std::views::values);
  const auto toPixel = [](float place, int size) { return place * Stage::PixelsPerUnit + size / 2.f; };
  EXPECT_NEAR(left, toPixel(low.x, Stage::Width), margin);
  EXPECT_NEAR(right, toPixel(high.x, Stage::Width), margin);
  EXPECT_NEAR(top, toPixel(-high.y, Stage::Height), margin);
  EXPECT_NEAR(bottom, toPixel(-low.y, Stage::Height), margin);
}

// The name picks the margin, in pixels, and the first match wins. A kind with "ax" in its name
// gets 16, and if it is in kinds it also joins the test of axes below.
float GetMargin(const Kind& kind) {
  const std::string_view name = kind.name;
  return name.find("ax") != name.npos                                           ? 16
         : name.starts_with("point") || name == "wire" || name == "block cloud" ? 6
                                                                                : 1.5f;
}

// The first two columns of the matrix are at right angles, each 0.9 long, with a determinant of
// -0.81. Lengths therefore shrink to 0.9 and the orientation is reversed.
TEST(HelperReps, AreDrawnPickedMeasuredAndShownOnPaths) {
  // Turned, mirrored and scaled.
  const QOR4x4Matrix placement(QORMathVectorf(0.72f, 0.54f, 0), QORMathVectorf(0.54f, -0.72f, 0),
                               QORMathVectorf(0, 0, 0.9f), QORMathVectorf(0.2f, 0, 0));
  for (const QORProjectionType projection : {QORProjectionParallel, QORProjectionPerspective}) {
    for (const Kind& kind : allKinds) {
      SCOPED_TRACE(std::string(kind.name) + " " + std::to_string(projection));
      Stage stage(projection), other(projection);
      QOR3DRep* const rep = kind.make();
      QOR3DBagRep* const bag = MakeBag(placement, rep);
      stage.Add(bag);
      const Pixels lit = DrawLit(stage);
      if (kind.traits & IsInvisible) {
        EXPECT_TRUE(lit.empty());
        continue;
      }
      EXPECT_GT(lit.size(), 8u);
      size_t hits = 0, elements = 0, tries = 0;
      // Samples the list evenly instead of picking at each pixel: 100 lit pixels give steps of 6
      // and 17 tries.
      for (size_t i = 0; i < lit.size(); i += 1 + lit.size() / 20, ++tries) {
        const Hit hit = Pick(stage, lit[i], rep);
        hits += hit.isRep, elements += hit.isElement;
      }
      if (kind.traits & NotPickable)
        EXPECT_EQ(hits, 0u);
      else
        EXPECT_GT(hits, tries / 2);
      EXPECT_EQ(elements, kind.traits & HasElements ? hits : 0);
      if (projection == QORProjectionParallel && !(kind.traits & (KeepsItsPixels | PlacesItself)))
        ExpectBoxAround(lit, stage, *bag, GetMargin(kind));

      // The same bag and rep are shown once more on a second stage, through a path from one to the
      // other. A highlight may light fewer pixels than the rep, so more than a fiftieth of them is
      // enough.
      const Held<QORRepPath> path(new QORRepPath);
      path->AddRep(*bag, 0), path->AddRep(*rep, 0);
      other.Add(new QORVizBasePathElementRep(path.get(), 0));
      EXPECT_GT(DrawLit(other).size(), lit.size() / 50);
    }
  }
}

TEST(HelperReps, StayInTheirSpheresAndFixedOnesKeepTheirPixels) {
  for (const Kind& kind : allKinds) {
    if (kind.traits & (PlacesItself | IsInvisible)) continue;
    SCOPED_TRACE(kind.name);
    Stage stage;
    QOR3DRep* const rep = kind.make();
    stage.Add(rep);
    const Pixels lit = DrawLit(stage);
    const QOR3DBoundingSphere& sphere = rep->GetBoundingElement();
    const float perMM = QORRender(stage.GetSupport()).GetMMInSupportUnit();
    float farthest = 0;
    for (const auto& [x, y] : lit) {
      // The centre is added to the row, not subtracted, since rows grow as y falls: for a centre
      // at y = 1, row 25 gives 25.5 - 75 + 50 = 0.5.
      farthest = std::max(
          farthest, std::hypot(x + 0.5f - Stage::Width / 2 - sphere.GetCenter().x * Stage::PixelsPerUnit,
                               y + 0.5f - Stage::Height / 2 + sphere.GetCenter().y * Stage::PixelsPerUnit));
    }
    // The sphere has a radius in units, which zooms, and one in millimetres, which does not; both
    // together must bound the pixels.
    EXPECT_LE(farthest,
              sphere.GetRadius() * Stage::PixelsPerUnit + sphere.GetRadiusMM() * perMM + GetMargin(kind));
    stage.GetViewpoint().SetZoom(stage.GetViewpoint().GetZoom() / 2);
    EXPECT_EQ(DrawLit(stage) == lit, (kind.traits & KeepsItsPixels) != 0);
  }
}

// Labels keep their size while the arrows zoom. The marker at the origin is picked by its centre.
TEST(HelperReps, AxesArePickedWhereverTheyAreDrawn) {
  constexpr double MarkerRadius = 6;
  for (const Kind& kind : kinds) {
    if (std::string_view(kind.name).find("ax") == std::string_view::npos) continue;
    for (const float zoom : {0.2f, 1.f, 3.f}) {
      Stage stage;
      QOR3DRep* const rep = kind.make();
      stage.Add(rep);
      stage.GetViewpoint().SetZoom(stage.GetViewpoint().GetZoom() * zoom);
      for (const auto& pixel : DrawLit(stage)) {
        if (std::hypot(pixel.first - Stage::Width / 2, pixel.second - Stage::Height / 2) < MarkerRadius)
          continue;
        // A reach of 1 instead of the usual 5 asks for a hit on the drawn pixel itself, not merely
        // somewhere near it.
        ASSERT_TRUE(Pick(stage, pixel, rep, 1).isRep)
            << kind.name << " " << zoom << ": " << pixel.first << ", " << pixel.second;
      }
    }
  }
}

// Where it is longest, a symbol has its size; where it is drawn, it is picked.
TEST(HelperReps, FixedOnesAreNeitherEnlargedNorLostBelowMatricesThatStretch) {
  using Axis = QORMathVector;
  // The first stretches x sixfold, the second shrinks y to a fifth and triples z, and the third is
  // also skewed, as its columns are not at right angles.
  const QOR4x4Matrix placements[] = {
      {Axis(6, 0, 0), Axis(0, 1, 0), Axis(0, 0, 1), Axis(0.2, 0, 0)},
      {Axis(1, 0, 0), Axis(0, 0.2, 0), Axis(0, 0, 3), Axis(-0.4, 0.3, 0)},
      {Axis(0.8, 2.4, 0), Axis(-0.6, 0.6, 1), Axis(0, -0.3, 0.5), Axis(0, 0.2, 0.1)},
  };
  for (const QORProjectionType projection : {QORProjectionParallel, QORProjectionPerspective}) {
    for (const Kind& kind : kinds) {
      if (!(kind.traits & KeepsItsPixels)) continue;
      for (const QOR4x4Matrix& placement : placements) {
        SCOPED_TRACE(std::string(kind.name) + " " + std::to_string(projection) + " " +
                     std::to_string(&placement - placements));
        Stage stage(projection);
        QOR3DRep* const rep = kind.make();
        // The radius in millimetres is turned into pixels without regard to the matrix, whereas
        // the centre goes through it. A symbol that grew sixfold with the first matrix would reach
        // beyond this size.
        const float size =
            rep->GetBoundingElement().GetRadiusMM() * QORRender(stage.GetSupport()).GetMMInSupportUnit();
        const QORMathPointf center = placement * rep->GetBoundingElement().GetCenter();
        stage.Add(MakeBag(placement, rep));
        const Pixels lit = DrawLit(stage);
        float farthest = 0;
        size_t missed = 0;
        for (const auto& [x, y] : lit) {
          farthest =
              std::max(farthest, std::hypot(x + 0.5f - Stage::Width / 2 - center.x * Stage::PixelsPerUnit,
                                            y + 0.5f - Stage::Height / 2 + center.y * Stage::PixelsPerUnit));
        }
        EXPECT_LE(farthest, size + GetMargin(kind) + 2);
        for (size_t i = 0; i < lit.size(); i += 1 + lit.size() / 40)
          missed += !Pick(stage, lit[i], rep).isRep;
        EXPECT_LE(missed, 2u) << "letters may stick out of their boxes";
      }
    }
  }
}

TEST(HelperReps, ArcsLieOnTheirEllipseForOneTurnAtMost) {
  Stage stage;
  // Takes the points from the arc instead of drawing them. With half axes 4 and 2, the pair x / 4
  // and y / 2 must lie on the unit circle.
  struct Probe : QORRender {
    using QORRender::QORRender;
    void ImmediateDraw3DPolyline(const float* points, int n, TessFlag) override {
      count = n;
      for (int i = 0; i < n; ++i) EXPECT_NEAR(std::hypot(points[3 * i] / 4, points[3 * i + 1] / 2), 1, 1e-5);
    }
    int count = 0;
  } probe(stage.GetSupport());
  // A quarter turn gives 102 points and an end of 1e30 gives 402, which fits 100 steps a quarter
  // and two points more, so the angle is cut to one full turn. An end that is not a number draws
  // nothing.
  for (const auto& [end, count] : {std::pair(1.5707964f, 102), {1e30f, 402}, {NAN, 0}}) {
    // Without this the 402 would still stand after an arc that makes no call.
    probe.count = 0;
    Held<QOR3DArcEllipseGP>(new QOR3DArcEllipseGP({}, Z, 4, 2, X, 0, end, 1))
        ->ImmediateDraw(probe, nullptr, nullptr);
    EXPECT_EQ(probe.count, count);
  }
}

TEST(HelperReps, ACopiedArcChangesAlone) {
  const Held<QOR3DArcEllipseRep> arc(QOR3DArcEllipseRep::CreateRep({}, Z, 4, 2, X, 0, 1, 1));
  const Held<QOR3DArcEllipseRep> copy(new QOR3DArcEllipseRep(*arc));
  copy->Modify({}, 8, 8, 0, 1);
  EXPECT_EQ(static_cast<QOR3DArcEllipseGP*>(arc->GetGeomElement(0))->GetBoundingSphere().GetRadius(), 4);
  EXPECT_EQ(static_cast<QOR3DArcEllipseGP*>(copy->GetGeomElement(0))->GetBoundingSphere().GetRadius(), 8);
}

TEST(HelperReps, ACurveIsDrawnAtTheLevelOfItsSagAndPickedAtTheFinest) {
  for (const bool isCoarse : {false, true}) {
    Stage stage;
    QOR3DRep* const curve = MakeCurve(isCoarse ? 1e-9f : 100);
    stage.Add(curve);
    // The topmost lit row tells the levels apart: the coarse one stays below row 70, while the
    // fine one reaches it or goes higher. The pick at (100, 50), which is y = 0.5, must succeed
    // even when the coarse one is drawn.
    EXPECT_EQ(DrawLit(stage).front().second > 70, isCoarse);
    EXPECT_TRUE(Pick(stage, {100, 50}, curve).isRep);
    const Held<QORVizSceneGraphIterator> node(CreateSceneGraphIterator(*curve));
    EXPECT_TRUE(Held<QORVizCollectionIterator>(node->GetCollectionIterator()));
  }
}

TEST(HelperReps, AnAxisSystemComesBackThroughAllSizeModes) {
  for (System* const system : {System::CreateRep({}, X, Y, Z), System::CreateRep({}, X, Y)}) {
    Stage stage;
    stage.Add(system);
    const Pixels first = DrawLit(stage);
    const int last = system->GetGPSize() - 1;
    // A mark on the last primitive, read again further down to see that it outlasts the changes of
    // size.
    system->GetGP(last)->SetZRWId(7);
    EXPECT_EQ(system->SetSizeModeAndLength(System::Zoomable, 0), E_FAIL);
    EXPECT_EQ(system->SetSizeModeAndLength(System::FixedSize, NAN), E_FAIL);
    Pixels before = first;
    // Neighbours in this list differ in mode or length, so two equal pictures in a row would mean
    // that a change was lost. The exchange below keeps the new picture for the next turn.
    for (const auto& [mode, length] : {std::pair(System::FixedSize, 5.f),
                                       {System::Zoomable, 1},
                                       {System::Zoomable, 2},
                                       {System::FixedSize, 15}}) {
      EXPECT_EQ(system->SetSizeModeAndLength(mode, length), S_OK);
      EXPECT_EQ(system->GetZoomableXAxis() || system->GetZoomablePlane(), mode == System::Zoomable);
      const Pixels now = DrawLit(stage);
      EXPECT_NE(std::exchange(before, now), now);

      Stage other;
      unsigned char isNew;
      // The fallback looks as the system did at first, whatever the mode is now, and asking for it
      // must leave the system itself unchanged.
      other.Add(system->GetFallbackRep(isNew));
      EXPECT_EQ(DrawLit(other), first);
      EXPECT_EQ(DrawLit(stage), now);
    }
    // The length of 0 that was refused for a zoomable system is accepted here, since the setting
    // supplies the size.
    EXPECT_EQ(system->SetSizeModeAndLength(System::SizeOfSetting, 0), S_OK);
    EXPECT_EQ(DrawLit(stage), first);
    EXPECT_EQ(system->GetGP(last)->GetZRWId(), 7u);

    const int setting = QORGetAxisSystemLength();
    // The setting is global, so it is put back below. The system must follow it without a call of
    // its own.
    QORSetAxisSystemLength(setting + 4);
    EXPECT_NE(DrawLit(stage), first);
    system->SetBoundingElement(QOR3DBoundingSphere({}, 3));  // a host has added something
    // A sphere set from outside must survive a change of the setting, even though such a change
    // alters what is drawn.
    QORSetAxisSystemLength(setting);
    EXPECT_EQ(system->GetBoundingElement().GetRadius(), 3);
    stage.GetSupport().SetViewMode(QORViewWithoutAxes, 1);
    EXPECT_TRUE(DrawLit(stage).empty());
  }
}

TEST(HelperReps, AProjectionBagKeepsItsPixelsWhileTheCameraMoves) {
  Stage stage;
  // Relies on the projection bag being last in kinds; another kind put behind it would be tested
  // in its place.
  stage.Add(kinds.back().make());
  for (int step = 0; step < 3; ++step) {
    const Pixels lit = DrawLit(stage);
    ASSERT_FALSE(lit.empty());
    // Pairs compare by x first, so min and max give the leftmost and rightmost pixels, while
    // lit[0] is in the top row.
    EXPECT_NEAR(std::ranges::min(lit).first, 130, 1);
    EXPECT_NEAR(std::ranges::max(lit).first, 170, 1);
    EXPECT_NEAR(lit[0].second, 37, 1);
    stage.GetViewpoint().Rotate(QORMathVectorf(0.4f, 0, 0), {0, 1, 0});
    stage.GetViewpoint().SetZoom(stage.GetViewpoint().GetZoom() * 2);
  }
}

// However little of the picture the scene beside it fills.
TEST(HelperReps, AProjectionBagIsShownWhole) {
  for (const auto projection : {QORProjectionParallel, QORProjectionPerspective}) {
    std::set<size_t> sizes;
    // The line in the bag runs to z = 4, far deeper than a scene 0.01 long. Were the depth range
    // taken from the scene alone, that line could be cut and the two counts would differ. The
    // scene's own line is in row 75 and is not counted.
    for (const float length : {2.f, 0.01f}) {
      Stage stage(projection);
      stage.Add(QOR3DLineRep::CreateRep({0, 0, 0}, {length, 0, 0}));
      QOR3DProjectionBagRep* const bag = QOR3DProjectionBagRep::CreateRep();
      bag->SetRelativePosition(0.75f, 0.75f), bag->SetRelativeScale(0.4f);
      bag->AddChild(QOR3DLineRep::CreateRep({0, 0, 0}, {1, 0, 4}));
      stage.Add(bag);
      const Pixels lit = DrawLit(stage);
      sizes.insert(std::ranges::count_if(lit, [](const auto& pixel) { return pixel.second > 100; }));
    }
    EXPECT_EQ(sizes.size(), 1u);
  }
}

TEST(HelperReps, AScalePlaneHasABoundedNumberOfLines) {
  // A space of 0 or NaN gives the same 34 primitives, a wide one of 150 gives 3, and a tiny one
  // stops at 4 + 2 * 9999 = 20002 instead of growing as the space shrinks.
  for (const auto& [space, primitives] :
       {std::pair(0.f, 4 + 30), {NAN, 4 + 30}, {150, 2 + 1}, {1e-30f, 4 + 2 * 9999}}) {
    QOR3DScalePlaneRep* const plane = QOR3DScalePlaneRep::CreateRep(0, 0, 0, space, space);
    EXPECT_EQ(static_cast<QOR3DCustomRep*>((*plane->GetChildren())[1])->GetGPSize(), primitives);
    plane->Destroy();
  }
}

TEST(HelperReps, AScalePlaneIsSeenAtAnyScale) {
  for (const auto projection : {QORProjectionParallel, QORProjectionPerspective}) {
    // One entry is left if every scale lights the same number of pixels. The lower bound at the
    // end rules out pictures that agree by being blank.
    std::set<size_t> sizes;
    for (const double scale : {1.0, 0.01, 100.0}) {
      Stage stage(projection);
      stage.Add(MakeBag(QOR4x4Matrix(QORMathVector(scale, 0, 0), QORMathVector(0, scale, 0),
                                     QORMathVector(0, 0, scale), QORMathVector(0, 0, -20)),
                        QOR3DScalePlaneRep::CreateRep(20, 30, 20, 5, 5)));
      sizes.insert(DrawLit(stage).size());
    }
    EXPECT_EQ(sizes.size(), 1u);
    EXPECT_GT(*sizes.begin(), 500u);
  }
}

TEST(HelperReps, TheGroundIsLeftOutFromBelowUnlessItIsAskedFor) {
  for (const auto projection : {QORProjectionParallel, QORProjectionPerspective})
    for (const int vertical : {1, -1})
      for (const int drawsFromBelow : {0, 1}) {
        Stage stage(projection);
        stage.Add(QORGroundRep::CreateRep({}, QORMathDirectionf(0, 0, static_cast<float>(vertical)), 1, 1, 1,
                                          4, 0, drawsFromBelow));
        stage.Draw();
        // 0xFF is black with full alpha, the bare background. In each projection the ground is
        // absent in one of four cases: when it faces away and is not asked for.
        EXPECT_EQ(stage.At(105, 80) != 0xFF, vertical == 1 || drawsFromBelow);
      }
}

TEST(HelperReps, AMirrorIsPickedButNotDrawn) {
  QOR3DMirrorRep* const mirror = MakeMirror();
  Stage stage;
  stage.Add(mirror);
  QORRepPath path;
  path.AddRep(*mirror, 0);
  // Both calls get the same path, and the rep must still be listed just once.
  mirror->AddMirroredRep(path), mirror->DefineMirroredRep(path);
  EXPECT_EQ(mirror->GetMirroredReps()->GetChildren()->Size(), 1);
  EXPECT_TRUE(DrawLit(stage).empty());
  EXPECT_TRUE(Pick(stage, {100, 75}, mirror).isRep);
}

TEST(HelperReps, EditsMoveTheBoundsOfParents) {
  QOR3DLineRep* const line = QOR3DLineRep::CreateRep();
  QOR3DBagRep* const bag = MakeBag({}, line);
  // The bag has to take new bounds from a child that is edited after it was added: a line from 0
  // to 2 gives centre 1 and radius 1. One that is 2e6 long counts as infinite.
  line->Modify({}, {2, 0, 0});
  EXPECT_EQ(bag->GetBoundingElement(), QOR3DBoundingSphere({1, 0, 0}, 1));
  line->Modify({}, {2e6f, 0, 0});
  EXPECT_TRUE(bag->GetBoundingElement().IsInfinite());
  bag->Destroy();
}

TEST(HelperReps, ACurveHasTheBoundsOfItsFirstPolylineUntilOthersAreSet) {
  // A line from x - 1 to x + 1 has its centre at x, which tells by the bounds which level they
  // came from.
  const auto makeLine = [](float x) {
    const float points[] = {x - 1, 0, 0, x + 1, 0, 0};
    return new QOR3DPolylineGP(points, 2, QORCopyPoints);
  };
  QOR3DCurveRep* const curve = QOR3DCurveRep::CreateRep();
  QOR3DBagRep* const bag = MakeBag({}, curve);
  for (const float x : {0.f, 50.f}) {
    curve->AddWireframeLOD(0, makeLine(x), 0);
    // Level 1 sits at 7 and must not move the bounds, whereas in the second turn a new level 0 at
    // 50 does.
    curve->AddWireframeLOD(1, makeLine(7), 1);
    EXPECT_FLOAT_EQ(bag->GetBoundingElement().GetCenter().x, x);
  }
  const QOR3DBoundingSphere own({1, 2, 3}, 4);
  curve->SetBoundingElement(own);
  curve->AddWireframeLOD(0, makeLine(0), 0);
  EXPECT_EQ(bag->GetBoundingElement(), own);
  bag->Destroy();
}

}  // namespace
