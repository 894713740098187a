/*
 * Builds small scenes in which reps hang below bags that carry filters, then compares single
 * pixels, pick results, return codes or observer messages with what those filters should allow.
 * The rendering cases wrap squares with Filtered, add the bags to the fixture's Stage and call
 * Draw before they read pixels. Squares outside the bag serve as controls, since a filter must not
 * reach beyond its own children. The later cases work on bags and filters directly and depend on
 * who holds the last reference to a filter and on the order of adding, changing and removing.
 */
#include <array>
#include <gtest/gtest.h>

#include "Engine/QORPathElement.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "culling/QORCullingRender.h"
#include "filters/QORVisAlphaFilter.h"
#include "filters/QORVisAnnotation.h"
#include "filters/QORVisClippingSphereFilter.h"
#include "filters/QORVisCurveClippingFilter.h"
#include "filters/QORVisDynamicModeFilter.h"
#include "filters/QORVisFurtiveFilter.h"
#include "filters/QORVisGASInheritFilter.h"
#include "filters/QORVisLayerFilter.h"
#include "filters/QORVisPolygonOffsetFilter.h"
#include "filters/QORVisRepTypeFilter.h"
#include "filters/QORVisRepViewModeFilter.h"
#include "filters/QORVisViewportFilter.h"
#include "filters/QORVisZModeFilter.h"
#include "geometry/QOR4x4Matrix.h"
#include "occurrence/VisSGObserver.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingNoOutsideRender.h"
#include "picking/QORPickingRender.h"
#include "primitives/QOR3DLineGP.h"
#include "reps/QOR3DFilterBagRep.h"
#include "support/Held.h"
#include "support/Stage.h"

namespace {

// Packed with red in the highest byte and alpha in the lowest, so At(x) >> 24 is the red part.
// Black is what a pixel reads where nothing was drawn.
constexpr uint32_t Black = 0x000000FF, Red = 0xFF0000FF, Green = 0x00FF00FF;

// Takes over the references.
QOR3DFilterBagRep* Filtered(QORVisFilter* filter, std::initializer_list<QOR3DRep*> children) {
  QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
  // The temporary Held drops the caller's reference at the end of this statement, so from then on
  // the bag keeps the filter alive. To pass one filter to two bags, a caller must add a reference
  // first.
  bag->AddFilter(Held<QORVisFilter>(filter).get());
  for (QOR3DRep* const child : children) bag->AddChild(*child);
  return bag;
}

// Indexed by layer number, 1 for shown and 0 for hidden; layer must lie in 0 to 1023. Callers pass
// data() of the returned temporary, which ends with the full expression.
std::array<unsigned char, 1024> AllBut(int layer) {
  std::array<unsigned char, 1024> shown;
  shown.fill(1);
  shown[layer] = 0;
  return shown;
}

// Things stand at x = -1, 0 and 1.
class FilterBag : public testing::Test {
 protected:
  // The fourth number is half an edge, so a square covers x - 0.3 to x + 0.3 and leaves a gap to
  // neighbours one unit away.
  static QOR3DRep* Square(int x, uint32_t color = Red, float z = 0) {
    return MakeSquare(x, 0, z, 0.3f, color);
  }
  // One unit is 50 pixels and the origin lies at (100, 75), so x = -1, 0 and 1 read columns 50,
  // 100 and 150. Pixel rows grow downwards.
  uint32_t At(int x) const { return stage.At(100 + 50 * x, 75); }
  // Takes pixels, not scene units as At does. The list and the render are made anew for each call,
  // so hits of an earlier pick can't count.
  bool Picks(int x, int y) {
    QORPickPathList hits;
    QORPickingRender render(stage.GetSupport(), x, y, 1, 1, hits);
    render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
    return hits.GetPathCount() != 0;
  }

  Stage stage;
};

TEST_F(FilterBag, OneAlphaFilterInNestedBagsFadesTwiceAndNotBesideThem) {
  // A veil has an alpha of its own, 0xF0, and takes part in the inheritance of alpha, which gives
  // the filters something to scale.
  const auto veil = [](int x) {
    QOR3DRep* const rep = Square(x);
    rep->SetGraphicAttributeSet(
        {FaceLook(0).GetFirstWord() | QORGraphicAttributeSet::Transparent, 0xFF0000F0});
    rep->SetInheritanceMode(QORInheritAlpha);
    return rep;
  };
  QORVisFilter* const half = QORVisAlphaFilter::Create(0.5f);
  // The same filter goes through Filtered twice, and each call uses up one reference. Without this
  // extra one the second call would release a reference nobody holds.
  half->AddRef();
  stage.Add(Filtered(half, {Filtered(half, {veil(-1)}), veil(0)}));
  stage.Add(veil(1));
  stage.Draw();
  EXPECT_GT(At(1) >> 24, 150u);
  // Over black the red part is proportional to alpha: were the free veil at 240, one pass through
  // the filter would give 120 and two would give 60. The tolerance of 2 is for rounding.
  EXPECT_NEAR(At(0) >> 24, (At(1) >> 24) / 2, 2);
  EXPECT_NEAR(At(-1) >> 24, (At(1) >> 24) / 4, 2);
}

TEST_F(FilterBag, AGASFilterFreesItsRepsFromAnImposedColor) {
  for (const int imposed : {QORInheritColor, QORInheritASMColor}) {
    // The two kinds of imposed colour are ended through different setters, so each round needs a
    // fresh filter with just one of them set.
    QORVisGASInheritFilter* const filter = QORVisGASInheritFilter::Create();
    if (imposed == QORInheritColor)
      filter->SetColoInheritance({}, QOREndInheritance(imposed));
    else
      filter->SetASMInheritance({}, QOREndInheritance(imposed));
    // The outer squares are plain children of the green bag and turn green, while the middle one
    // has the filter between itself and the bag and keeps its red.
    QOR3DBagRep* const bag = MakeBag(QOR4x4Matrix(), Square(-1));
    bag->AddChild(*Filtered(filter, {Square(0)}));
    bag->AddChild(*Square(1));
    bag->SetColorRGBA(0, 255, 0, 255);
    bag->SetInheritanceMode(imposed);
    stage.Add(bag);
    stage.Draw();
    EXPECT_EQ((std::array{Green, Red, Green}), (std::array{At(-1), At(0), At(1)})) << imposed;
    // Otherwise the next round would draw a second bag at the same three places, and its pixels
    // could come from the former one.
    bag->Destroy();
  }
}

TEST_F(FilterBag, ARepTypeFilterLeavesOutAClassAndItsHeirsInsideItsBag) {
  // The filter names QOR3DBagRep, but this rep is a QOR3DFilterBagRep, so its disappearance shows
  // that heirs count too. The bag that carries the filter is of the same class and still shows
  // Square(0): the filter judges what is inside, not its carrier.
  QOR3DFilterBagRep* const heir = QOR3DFilterBagRep::CreateRep();
  heir->AddChild(*Square(-1));
  stage.Add(Filtered(QORVisRepTypeFilter::Create("QOR3DBagRep"), {heir, Square(0)}));
  stage.Add(MakeBag(QOR4x4Matrix(), Square(1)));
  stage.Draw();
  EXPECT_EQ((std::array{Black, Red, Red}), (std::array{At(-1), At(0), At(1)}));
  EXPECT_EQ((std::array{false, true, true}), (std::array{Picks(50, 75), Picks(100, 75), Picks(150, 75)}));
}

TEST_F(FilterBag, AViewModeFilterActsInsideItsBagWhereTheViewerAllowsForIt) {
  stage.Add(Square(-1));
  stage.Add(Filtered(QORVisRepViewModeFilter::Create(QORViewEdges), {Square(0)}));
  stage.Add(Square(1));
  // Without QORViewRepModes the viewer ignores the filter and the middle square stays filled. With
  // it, just the edges are drawn and the pixel at its centre reads black.
  for (const int isAllowed : {0, 1}) {
    stage.GetSupport().SetViewMode(QORViewRepModes, isAllowed);
    stage.Draw();
    EXPECT_EQ((std::array{Red, isAllowed ? Black : Red, Red}), (std::array{At(-1), At(0), At(1)}));
  }
}

TEST_F(FilterBag, ADynamicModeFilterKeepsItsRepsFromPicksWhileTheViewMoves) {
  struct Host : HalvornToVisuFConnectTool {
    // The comma stores the number of moves as the dynamic mode and then returns true. The loop
    // below thus runs once at rest with 0 and once in motion with 1.
    bool IsDynamicModeImpl(const l_QORSupport*, int& dynamic) override { return dynamic = moves, true; }
    int moves = 0;
  } host;
  stage.Add(Filtered(QORVisDynamicModeFilter::Create(), {Square(0)}));
  stage.Add(Square(1));
  for (; host.moves < 2; ++host.moves) {
    stage.Draw();
    // The filtered square is drawn in both rounds; what changes is the pick, which finds it at 0
    // moves and misses it at 1.
    EXPECT_EQ(std::tuple(Red, !host.moves, true), std::tuple(At(0), Picks(100, 75), Picks(150, 75)));
  }
}

TEST_F(FilterBag, AZModeFilterPutsFreeLinesBehindFaces) {
  const auto line = [](int x) {
    // The line lies one unit behind the squares and within their outline, from x - 0.2 to x + 0.2.
    // A red pixel therefore means that the square covers it.
    const float points[] = {x - 0.2f, 0, -1, x + 0.2f, 0, -1};
    return MakeRep(new QOR3DLineGP(points, 2, 1, 1), {});  // the look of the bag
  };
  stage.Add(line(-1));
  stage.Add(Filtered(QORVisZModeFilter::Create(1), {line(0)}));
  stage.Add(line(1));
  for (const int x : {-1, 0, 1}) stage.Add(Square(x));
  stage.Draw();
  // Unfiltered lines show through although they are farther away; the filter makes depth count for
  // the middle one. Comparing with Red avoids depending on the colour of the line itself.
  EXPECT_EQ((std::array{false, true, false}), (std::array{At(-1) == Red, At(0) == Red, At(1) == Red}));
}

TEST_F(FilterBag, APolygonOffsetFilterDecidesBetweenFacesInOnePlane) {
  // Red meets a green square of one step in the same plane. With no offset red wins, with two
  // steps green does, so the larger offset lies farther back. Green comes second both times, so
  // the order of drawing can't explain the two results.
  for (const int x : {-1, 1}) {
    stage.Add(Filtered(QORVisPolygonOffsetFilter::Create(x < 0 ? PolyOffsetNone : PolyOffsetTwoSteps),
                       {Square(x, Red)}));
    stage.Add(Filtered(QORVisPolygonOffsetFilter::Create(PolyOffsetOneStep), {Square(x, Green)}));
  }
  stage.Draw();
  EXPECT_EQ((std::array{Red, Green}), (std::array{At(-1), At(1)}));
}

TEST_F(FilterBag, ViewportFiltersNarrowPictureAndPicksToTheirCommonRectangle) {
  // The numbers are left, top, width and height in pixels: the outer filter spans 20 to 120 by 10
  // to 70, the inner one 60 to 160 by 30 to 130. What both allow is 60 to 120 by 30 to 70, and the
  // probes below stand two pixels to either side of these borders.
  stage.Add(Filtered(QORVisViewportFilter::Create(20, 10, 100, 60),
                     {Filtered(QORVisViewportFilter::Create(60, 30, 100, 100),
                               {MakeSquare(0, 0, 0, 3, Red), MakeSquare(-0.2f, 0.5f, 0, 0.1f, Red),
                                MakeSquare(1, 0.5f, 0, 0.1f, Red)})}));
  // Stands outside both bags at pixel (175, 125), beyond the common rectangle, and must still be
  // there at the end.
  stage.Add(MakeSquare(1.5f, -1, 1, 0.1f, Green));
  stage.Draw();
  for (const auto& [x, y, inside] : {std::tuple(62, 32, true),
                                     {118, 68, true},
                                     {58, 50, false},
                                     {122, 50, false},
                                     {90, 28, false},
                                     {90, 72, false}}) {
    EXPECT_EQ(inside ? Red : Black, stage.At(x, y)) << x << " " << y;
    EXPECT_EQ(inside, Picks(x, y)) << x << " " << y;
  }
  // Windows touch what is seen, wherever their middles lie.
  for (const auto& [left, right, touches] :
       {std::tuple(0.f, 200.f, true), {0, 110, true}, {0, 65, false}, {125, 170, false}}) {
    QORPickPathList hits;
    // The window is given by its middle and half its size. Only the small square around pixel (90,
    // 50) can count: the large one reaches beyond each window, and the one around (150, 50) is cut
    // off by the filters. So 0 to 110 hits although its middle, 55, lies left of the rectangle,
    // and 125 to 170 misses.
    QORPickingNoOutsideRender(stage.GetSupport(), (left + right) / 2, 50, (right - left) / 2, 49, hits)
        .Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
    EXPECT_EQ(touches, hits.GetPathCount() == 1) << left;
  }
  EXPECT_EQ(Green, stage.At(175, 125));
}

TEST_F(FilterBag, AViewportFilterAlsoNarrowsWhatIsFurtive) {
  // The line runs along pixel row 50 in front of the square, so row 40 probes a face and row 50 a
  // line. Both must end at columns 60 and 120.
  const float points[] = {-3, 0.5f, 1, 3, 0.5f, 1};
  stage.GetViewpoint().AddRep(
      *Filtered(QORVisViewportFilter::Create(60, 30, 60, 40),
                {MakeSquare(0, 0, 0, 3, Red), MakeRep(new QOR3DLineGP(points, 2, 1, 1), LineLook(Green))}),
      QORVisRoleFurtive);
  stage.Draw();
  EXPECT_EQ((std::array{Black, Red, Black}),
            (std::array{stage.At(58, 40), stage.At(62, 40), stage.At(122, 40)}));
  EXPECT_EQ((std::array{Black, Green, Black}),
            (std::array{stage.At(58, 50), stage.At(62, 50), stage.At(122, 50)}));
}

TEST_F(FilterBag, AFurtiveFilterActsOnlyInThatPass) {
  // Held here because the filter is pushed onto a render directly and no bag takes over the
  // reference.
  const Held<QORVisFurtiveFilter> filter(QORVisFurtiveFilter::Create(true));
  QOR3DRep* const rep = Square(0);
  stage.Add(rep);
  QORCullingRender render(stage.GetSupport());
  render.PushFilter(filter.get());
  render.SetFurtive(1);
  EXPECT_EQ(1, render.FilterRepresentation(*rep));
  render.SetFurtive(0);
  EXPECT_EQ(0, render.FilterRepresentation(*rep));
  // With the filter gone the furtive pass answers 0, which proves that the earlier 1 came from the
  // filter and not from the pass.
  render.PopFilter(filter.get());
  render.SetFurtive(1);
  EXPECT_EQ(0, render.FilterRepresentation(*rep));
}

TEST_F(FilterBag, LayerFiltersMergeAndFollowUpdatesByTheirMode) {
  const auto ofLayer = [](int x) {
    QOR3DRep* const rep = Square(x);
    // Maps x = -1, 0 and 1 to layers 1, 2 and 3, the three that the outer table, the inner table
    // and the update hide in turn.
    rep->SetLayerNumber(x + 2);
    return rep;
  };
  QORVisLayerFilter* const filter = QORVisLayerFilter::Create(nullptr, QORVisFilterReplace);
  QOR3DFilterBagRep* const inner = Filtered(filter, {ofLayer(-1), ofLayer(0), ofLayer(1)});
  stage.Add(Filtered(QORVisLayerFilter::Create(AllBut(1).data(), QORVisFilterReplace), {inner}));
  // Has the layer that the inner filter hides but stands outside its bag, at pixel (100, 25), so
  // it must stay green in each mode.
  QOR3DRep* const beside = MakeSquare(0, 1, 0, 0.3f, Green);
  beside->SetLayerNumber(2);
  stage.Add(beside);
  // The outer filter hides the left one, the inner one the middle, the update the right one.
  for (const auto& [mode, shown] : {std::pair(QORVisFilterReplace, "x.x"),
                                    {QORVisFilterCombine, "..x"},
                                    {QORVisFilterCombineAndFollow, ".x."},
                                    {QORVisFilterReference, "x.."}}) {
    // Sets table and mode anew in each round before the update arrives, so a round starts from the
    // inner filter's own table. In QORVisFilterCombineAndFollow the update takes the place of that
    // table and the middle square returns; in QORVisFilterReference both apply and the outer
    // filter doesn't.
    filter->Modify(AllBut(2).data(), mode);
    inner->UpdateLayerFilter(AllBut(3).data());
    stage.Draw();
    EXPECT_EQ(Green, stage.At(100, 25));
    for (int x = -1; x <= 1; ++x) {
      EXPECT_EQ(shown[x + 1] == 'x' ? Red : Black, At(x)) << mode << " " << x;
      EXPECT_EQ(shown[x + 1] == 'x', Picks(100 + 50 * x, 75)) << mode << " " << x;
    }
  }
}

TEST_F(FilterBag, AnswersByKindAndIsObservableOnlyWithFiltersThatAnEngineKnows) {
  QOR3DFilterBagRep* const bag = Filtered(QORVisZModeFilter::Create(1), {});
  stage.Add(bag);
  // Two z filters, made with 1 and then with 0, share the bag, and it has to answer with one value
  // for both.
  bag->AddFilter(Held<QORVisFilter>(QORVisZModeFilter::Create(0)).get());
  bag->AddFilter(Held<QORVisFilter>(QORVisClippingSphereFilter::Create(0)).get());
  EXPECT_EQ(QOR3DFilterBagRep::ZModeOff, bag->GetZModeFilterValue());
  EXPECT_TRUE(bag->IsObservable());
  // Held by the test because the filter is used again after both bags have lost it.
  const Held<QORVisLayerFilter> layers(QORVisLayerFilter::Create(AllBut(7).data(), QORVisFilterReplace));
  bag->AddFilter(layers.get());
  EXPECT_FALSE(bag->IsObservable());

  // The copy has a list of filters of its own: the removal below changes what the original answers
  // but not what the copy does.
  auto* const copy = new QOR3DFilterBagRep(*bag);
  EXPECT_EQ(S_OK, bag->RemoveFilter(layers.get()));
  EXPECT_TRUE(bag->IsObservable());
  unsigned char hidden[1024];
  EXPECT_EQ(E_FAIL, bag->GetLayerFilter(hidden));
  EXPECT_EQ(S_OK, copy->GetLayerFilter(hidden));
  // The answer marks hidden layers with 1, the reverse of the table from AllBut, where 1 means
  // shown.
  EXPECT_EQ(1, hidden[7]);
  // The copy dies while it still carries the layer filter, so the Modify below comes after the
  // death of a carrier.
  copy->Destroy();
  layers->Modify(nullptr, QORVisFilterCombine);  // nobody listens any more
}

TEST_F(FilterBag, TellsObserversOfItsFiltersAndOfTheirChanges) {
  // Writes the kind of each change, then its parameter and its action.
  struct Observer : VisSGObserver {
    void RegisterSceneGraphEdge(QORRep&, QORRep&) override {}
    void UnregisterSceneGraphEdge(QORRep&, QORRep&) override {}
    void FeatureModified(QORRep&, const VisSGOccurrenceUpdateData& change) override {
      // Parameter and action are summed into one number that follows the kind without a gap: "82 "
      // is kind 8 with the sum 2. A "c" tells that filterSeen[2] is set.
      heard += std::to_string(change.kind) + std::to_string(change.parameter + change.objectValue) +
               (change.filterSeen[2] ? "c " : " ");
    }
    std::string heard;
  } observer;
  struct Strategy : QORVisAnnotationStrategy {
    HRESULT BuildRepPath(QORRepPath&, const QORPathElement&) override { return E_FAIL; }
  };
  // Returns what was heard and empties it, so each expectation covers just the messages since the
  // one before.
  const auto hear = [&] { return std::exchange(observer.heard, {}); };
  QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
  stage.Add(bag);
  observer.RegisterRootRep(*bag);

  const Held<QORVisZModeFilter> zMode(QORVisZModeFilter::Create(0));
  bag->AddFilter(zMode.get());
  zMode->SetZMode(1);
  EXPECT_EQ("20 82 20 81 ", hear());
  const float values[6] = {};
  const unsigned count = 2;
  const Held<QORVisFilter> curves(QORVisCurveClippingFilter::Create(1, &count, values, values, false, 0));
  bag->AddFilter(curves.get());
  bag->RemoveFilter(curves.get());
  EXPECT_EQ("60c 82 61c 84 ", hear());

  QORVisAnnotation* annotation = nullptr;
  QORVisAnnotation::Create(annotation, Held<Strategy>(new Strategy).get(), QORVisAnnotation::Plain);
  QORPathElement path;
  // The path goes in before the bag takes the annotation and again afterwards, so one case has a
  // path already present and the other meets it a second time.
  path.AddChildElement(Held<QORBaseUnknown>(new QORPathElement).get());
  annotation->AddPath(&path, {});
  bag->AddFilter(annotation);
  annotation->AddPath(&path, {});
  annotation->RemovePath(&path);
  annotation->Clear();
  // The test has kept the reference from Create until now; this Held gives it up once the bag has
  // let go.
  bag->RemoveFilter(Held<QORVisFilter>(annotation).get());
  EXPECT_EQ("31 34 37 35 36 32 ", hear());

  bag->EmptyFilters();
  // The bag no longer has this filter. Its change would be heard as "20 81 ", as above, and must
  // be missing here.
  zMode->SetZMode(0);
  EXPECT_EQ("20 84 62 84 ", hear());
  // The observer is a local object while the bag stays in the fixture's stage, so it has to let go
  // before it is destroyed.
  observer.DetachFromSceneGraph();
}

TEST(ClippingCarriers, RefuseWhatTheyCannotHoldAndKeepWhatTheyHave) {
  const Held<QORVisClippingSphereFilter> spheres(QORVisClippingSphereFilter::Create(0));
  EXPECT_EQ(E_FAIL, spheres->SetClippingSphere(0, {}, 1));
  // Six spheres fit and the seventh is refused.
  for (int i = 0; i < 7; ++i) EXPECT_EQ(i < 6 ? S_OK : E_FAIL, spheres->AddClippingSphere({}, 1));
  // The sphere has radius 1, and a difference of about a millionth counts as no change and is
  // refused, whereas a ten-thousandth is accepted.
  EXPECT_EQ(E_FAIL, spheres->SetClippingSphere(5, {}, 1.000001f));
  EXPECT_EQ(S_OK, spheres->SetClippingSphere(5, {}, 1.0001f));

  const float values[30] = {};
  // The good counts add up to 10 points of three numbers each, which is the size of values. The
  // bad ones end with a curve of a single point.
  const unsigned good[] = {2, 5, 3}, bad[] = {4, 1};
  // Create hands out a filter even for bad counts, but one that holds no curves and so refuses
  // flags.
  EXPECT_EQ(E_FAIL, Held<QORVisCurveClippingFilter>(
                        QORVisCurveClippingFilter::Create(2, bad, values, values, false, 0))
                        ->SetClippingDescFlags(1));
  const Held<QORVisCurveClippingFilter> curves(
      QORVisCurveClippingFilter::Create(3, good, values, values, true, 31));
  EXPECT_EQ(E_FAIL, curves->SetClippingCurves(2, bad, values, values, false, 0));
  // 31 sets the five lowest bits and was accepted above; 32 is the first value beyond them.
  EXPECT_EQ(E_FAIL, curves->SetClippingDescFlags(32));
  unsigned count;
  const unsigned* counts;
  const float *points, *vectors;
  bool option;
  // Stops here on failure, since counts would otherwise be read through an unset pointer. The data
  // must be that of Create, untouched by the two refused calls.
  ASSERT_EQ(S_OK, curves->GetData(count, counts, points, vectors, option));
  EXPECT_EQ(std::tuple(3u, 2u, true, 31u),
            std::tuple(count, counts[0], option, curves->GetClippingDescFlags()));
}

}  // namespace
