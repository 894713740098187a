/*
 * Checks filters that address single occurrences by a path, in a graph whose reps are shared so
 * that one square shows up six times. The fixture gives each rep an Object, Path strings such
 * objects together, and a Strategy turns them back into reps when a filter asks. Tests put filters
 * on the bag with Annotate or AddContext, add paths, and compare the six cells as a short string
 * from See, which draws first, or Pick, which doesn't. Others measure boxes, run two threads, or
 * change the graph behind the filter and expect its paths to follow.
 */
#include <atomic>
#include <gtest/gtest.h>
#include <map>
#include <random>
#include <thread>

#include "Engine/VisSGFilterVisitor.h"
#include "base/QORVisualizationScheduler.h"
#include "filters/QORVisAnnotation.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/QORVisContextFilter.h"
#include "filters/QORVisPublisher.h"
#include "filters/VisClipPlaneDesc.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORRepPath.h"
#include "graph/QORRepWeakRef.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplication.h"
#include "meshtools/OptimizeSceneGraph.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/QOR3DLodBagRep.h"
#include "reps/QOR3DLodRep.h"
#include "reps/QORVizBasePathElementRep.h"
#include "support/Held.h"
#include "support/Stage.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

using Value = QORVisAnnotationValue;
using Reps = std::vector<QORRep*>;

constexpr uint32_t Black = 0x000000FF, Red = 0xFF0000FF, Green = 0x00FF00FF, Blue = 0x0000FFFF;

// The application's object: it stands for some reps, one below the other.
struct Object : QORBaseUnknown {
  // Weak references, so the death of a rep leaves an empty entry here that the strategy can notice
  // instead of a dangling pointer.
  std::vector<QORRep_WR> reps;
};

// These stand outside the template, so both kinds of strategy count together: asked grows with
// each request for a path, strategies is the number alive. They are atomic because filters are
// also used from two threads.
std::atomic<int> asked = 0, strategies = 0;

template <class Base>
struct Strategy : Base {
  Strategy() { ++strategies; }
  ~Strategy() override { --strategies; }
  HRESULT BuildRepPath(QORRepPath& reps, const QORPathElement& path) override {
    ++asked;
    // Rewinds the path's own cursor. Without this a second request would begin where the former
    // one stopped and find nothing.
    path.InitToTopElement();
    while (const auto* const object = static_cast<Object*>(path.NextChildElement())) {
      for (const QORRep_WR& rep : object->reps) {
        // One missing rep fails the whole path, even if reps above it were already added; the
        // filter must then treat the path as having no occurrence for now.
        if (!rep) return E_FAIL;
        reps.AddRep(*rep.GiveRep(), 1);
      }
    }
    return S_OK;
  }
};

// With the default mode a colour gives way to one set higher on the same path; other modes let the
// lower one take over or cancel.
Value Colored(uint32_t color, Value::fAnnInheritanceMode mode = Value::Yields) {
  Value value;
  value.OverloadProperty(Value::PropRGB);
  value.SetPropertyValue(Value::ValueRGB, color);
  value.SetInheritance(Value::InheritRGB, mode);
  return value;
}

// For invisibility and picking the mark alone is enough; for view modes, materials and cuts the
// caller fills in a value afterwards.
Value With(Value::fAnnProp property) {
  Value value;
  value.OverloadProperty(property);
  return value;
}

// One red square, shared by two rows (upper, lower) that share their three places (left to right).
class Paths : public testing::Test {
 protected:
  Paths() {
    for (int i = 0; i < 3; ++i) {
      // The places hold the very same square, so a path that ends at the square needs the reps
      // above it to tell one occurrence from another.
      places.push_back(MakeBag(QOR4x4Matrix(QORMathVectorf(i - 1.f, 0, 0)), square));
    }
    for (const float y : {0.5f, -0.5f}) {
      // MakeBag already takes the first place, hence the loop from 1. Both rows hold the same
      // three bags: hiding places[2] empties cells 2 and 5 at once.
      rows.push_back(MakeBag(QOR4x4Matrix(QORMathVectorf(0, y, 0)), places[0]));
      for (int i = 1; i < 3; ++i) rows.back()->AddChild(*places[i]);
      bag->AddChild(*rows.back());
    }
    stage.Add(bag);
  }

  Object& ObjectOf(QORRep* rep) {
    // One object per rep, made on first request. Two paths through the same rep thus share the
    // object, which is how a filter can recognize a path it was given before.
    Held<Object>& object = objects[rep];
    if (!object) (object = Held<Object>(new Object))->reps = {rep};
    return *object;
  }
  QORPathElement* Path(const Reps& reps) {
    // The member is refilled on each call, so the returned pointer is good just until the next
    // one.
    path = QORPathElement();
    for (QORRep* const rep : reps) path.AddChildElement(&ObjectOf(rep));
    return &path;
  }
  QORVisAnnotation& Annotate(QORVisAnnotation::fAnnotationMode mode = QORVisAnnotation::Plain) {
    QORVisAnnotation* annotation = nullptr;
    QORVisAnnotation::Create(
        annotation, Held<QORVisAnnotationStrategy>(new Strategy<QORVisAnnotationStrategy>).get(), mode);
    // The bag ends up as the owner of the annotation, and the annotation as that of its strategy.
    // The returned reference is valid while the filter stays on the bag.
    bag->AddFilter(Held<QORVisAnnotation>(annotation).get());
    return *annotation;
  }
  // With negative set to 1 the filter shows just what lies on its paths; with 0 the rest stays
  // visible.
  QORVisContextFilter& AddContext(unsigned negative) {
    const Held<QORVisContextFilter> filter(QORVisContextFilter::Create(
        Held<QORVisContextFilterStrategy>(new Strategy<QORVisContextFilterStrategy>).get(), negative));
    bag->AddFilter(filter.get());
    return *filter;
  }

  // Cells count from left to right, the upper row first: cell 4 is column 1 of the lower row, at
  // pixel (100, 100).
  static int X(int cell) { return 50 + 50 * (cell % 3); }
  static int Y(int cell) { return 50 + 50 * (cell / 3); }
  // A letter for the strongest colour of each of the six, small where it is faint; "." for none.
  std::string See() {
    stage.Draw();
    std::string seen;
    for (int cell = 0; cell < 6; ++cell) {
      const uint32_t pixel = stage.At(X(cell), Y(cell));
      // Red, green and blue in this order, so the distance of the largest from the start picks the
      // letter: 0x00FF00FF gives index 1 and "G", while a green of 100 would give "g".
      const uint32_t parts[] = {pixel >> 24, pixel >> 16 & 255, pixel >> 8 & 255};
      const uint32_t* const strongest = std::ranges::max_element(parts);
      seen += pixel == Black ? '.' : (*strongest > 170 ? "RGB" : "rgb")[strongest - parts];
    }
    return seen;
  }
  // Doesn't draw first, so a pick right after a change shows whether the filters are up to date
  // without a new picture.
  std::string Pick() {
    std::string picked;
    for (int cell = 0; cell < 6; ++cell) {
      QORPickPathList hits;
      QORPickingRender render(stage.GetSupport(), X(cell), Y(cell), 2, 2, hits);
      render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
      picked += hits.GetPathCount() ? 'x' : '.';
    }
    return picked;
  }

  Stage stage;
  QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
  QOR3DRep* const square = MakeSquare(0, 0, 0, 0.2f, Red);
  std::vector<QOR3DBagRep*> places, rows;
  std::map<QORRep*, Held<Object>> objects;
  QORPathElement path;
};

TEST_F(Paths, EachModeShowsAndPicksItsOwnOccurrences) {
  const struct {
    QORVisAnnotation::fAnnotationMode mode;
    const char *seen, *picked;
  } cases[] = {{QORVisAnnotation::Plain, "G.RRRR", "x.xxx."},
               {QORVisAnnotation::InvertInvisibilityNoPick, "G....R", "x....."},
               {QORVisAnnotation::InvertNoPick, "G.RRRR", "x....."},
               {QORVisAnnotation::ForceShow, "G.RRRR", "x.xxx."}};
  for (const auto& [mode, seen, picked] : cases) {
    // Each mode starts without the filter of the former one, whose effects would otherwise add up.
    bag->EmptyFilters();
    QORVisAnnotation& annotation = Annotate(mode);
    // Cell 0 is coloured, cell 1 hidden and cell 5 kept from picks. InvertInvisibilityNoPick drops
    // the cells without a path, InvertNoPick draws them but doesn't pick them, and ForceShow looks
    // like Plain because no rep is hidden here.
    annotation.AddPath(Path({rows[0], places[0]}), Colored(Green));
    annotation.AddPath(Path({rows[0], places[1], square}), With(Value::PropInvisibility));
    annotation.AddPath(Path({rows[1], places[2]}), With(Value::PropNoPick));
    EXPECT_EQ(seen, See()) << mode;
    EXPECT_EQ(picked, Pick()) << mode;
  }
}

TEST_F(Paths, ForceShowBringsOneHiddenOccurrenceBack) {
  places[2]->SetShowMode(1, 0);
  EXPECT_EQ("RR.RR.", See());
  QORVisAnnotation& annotation = Annotate(QORVisAnnotation::ForceShow);
  // The value is empty: being named is enough to bring the occurrence back. The hidden place
  // belongs to both rows, yet just cell 5 returns.
  annotation.AddPath(Path({rows[1], places[2]}), Value());
  annotation.Initialize();
  EXPECT_TRUE(bag->HasAFForceShowMode());
  EXPECT_EQ("xx.xxx", Pick());
  EXPECT_EQ("RR.RRR", See());
  // Annotate left the bag as the owner, so the reference must not be used after this line.
  bag->RemoveFilter(&annotation);
  EXPECT_EQ("xx.xx.", Pick());
}

TEST_F(Paths, ForceShowBringsAPartOfAHiddenGroupBackWhateverElseIsAnnotated) {
  places[2]->SetShowMode(1, 0);
  Annotate(QORVisAnnotation::ForceShow).AddPath(Path({rows[0], places[0]}), Value());
  QORVisAnnotation& annotation = Annotate(QORVisAnnotation::ForceShow);
  // The path goes on below the hidden place, to the square, and the place must still let it
  // through. The first annotation knows nothing of this path and must not prevent that.
  annotation.AddPath(Path({rows[1], places[2], square}), Value());
  EXPECT_EQ("RR.RRR", See());
  // Gives the row above a colour of its own. It reaches cell 5 too, which has to stay visible
  // while it turns green.
  annotation.AddPath(Path({rows[1]}), Colored(Green));
  EXPECT_EQ("RR.GGG", See());
  EXPECT_EQ("xx.xxx", Pick());
}

TEST_F(Paths, ForceShowBringsNothingBackThatIsHiddenAboveItsBag) {
  QOR3DFilterBagRep* const inner = QOR3DFilterBagRep::CreateRep();
  inner->SetShowMode(1, 0);
  rows[1]->SetShowMode(1, 0);
  bag->RemoveChild(*rows[1]);
  inner->AddChild(*rows[1]);
  bag->AddChild(*inner);
  QORVisAnnotation& ofInner = Annotate(QORVisAnnotation::ForceShow);
  // Added to the new bag before it leaves the old one, since at no time may it be without an
  // owner.
  inner->AddFilter(&ofInner);
  bag->RemoveFilter(&ofInner);
  // Counts from the inner bag, so it can overcome the hidden row but not the hidden bag above, and
  // cell 5 stays away.
  ofInner.AddPath(Path({rows[1], places[2]}), Value());
  QORVisAnnotation& annotation = Annotate(QORVisAnnotation::ForceShow);
  // Names the inner bag as part of its path and so gets through both hidden levels, but for cell 3
  // alone.
  annotation.AddPath(Path({inner, rows[1], places[0]}), Value());
  EXPECT_EQ("RRRR..", See());
  EXPECT_EQ("xxxx..", Pick());
  // Now the inner bag itself is shown, and the annotation inside it can bring cell 5 back. Cell 4
  // is on no path and remains hidden with its row.
  annotation.AddPath(Path({inner}), Value());
  EXPECT_EQ("RRRR.R", See());
}

TEST_F(Paths, ForceShowMeasuresTheBagWhileOthersUseItsParts) {
  Annotate(QORVisAnnotation::ForceShow);
  // Many children make a measurement take longer, which gives the two threads more chance to meet
  // in the shared row.
  for (int i = 0; i < 200; ++i) rows[0]->AddChild(*MakeBag(QOR4x4Matrix(), square));
  QOR3DBagRep* const part = MakeBag(QOR4x4Matrix(), rows[0]);
  bag->AddChild(*part);
  std::atomic<int> seen = 0, missed = 0;
  std::jthread other([&](const std::stop_token& stop) {
    // Reads the box of a part that the other thread measures as well; an empty one would mean that
    // it saw a half-finished state.
    for (; !stop.stop_requested(); ++seen) missed += part->GetBoundingElement().IsEmpty();
  });
  while (seen < 10000) {
    // Makes the next call measure again instead of returning the box it has kept.
    bag->SetInvalid();
    bag->GetBoundingElement();
  }
  other.request_stop();
  // The thread has to end before missed is compared; on its own it would be joined only at the end
  // of the scope.
  other.join();
  EXPECT_EQ(missed, 0);
}

// Or near and far planes would cut what it shows.
TEST_F(Paths, ForceShowMeasuresHiddenPartsInAScaledWorldToo) {
  QOR3DBagRep* const far = MakeBag(QOR4x4Matrix(QORMathVectorf(100, 0, 0)), square);
  far->SetShowMode(1, 0);
  rows[0]->AddChild(*far);
  rows[1]->SetWorldScalable(0);
  stage.GetViewpoint().SetMain3DViewpoint(1);
  stage.GetViewpoint().SetWorldScale({2, 2, 2});
  EXPECT_LT(stage.GetViewpoint().GetBoundingSphere().GetRadius(), 20);
  Annotate(QORVisAnnotation::ForceShow);
  // The hidden square stretches the scene to about 101 units, a radius near 50, and the world
  // scale of 2 makes that about 101. A bound of 90 would thus catch a measurement that finds the
  // hidden part but forgets the scale.
  EXPECT_GT(stage.GetViewpoint().GetBoundingSphere().GetRadius(), 90);
}

// Two bags hold what is below on each of many levels: nobody could follow all paths.
TEST_F(Paths, ForceShowMeasuresSharedPartsOnce) {
  QOR3DBagRep* const far = MakeBag(QOR4x4Matrix(QORMathVectorf(100, 0, 0)), square);
  far->SetShowMode(1, 0);
  rows[0]->AddChild(*far);
  QOR3DBagRep* top = rows[0];
  for (int level = 0; level < 60; ++level) {
    // Both bags lead to the same one below, so each level doubles the number of paths: after 60
    // levels there are 2 to the power of 60. The boxes can be computed only if a shared part is
    // measured once.
    QOR3DBagRep* const next = MakeBag(QOR4x4Matrix(), MakeBag(QOR4x4Matrix(), top));
    next->AddChild(*MakeBag(QOR4x4Matrix(), top));
    top = next;
  }
  bag->AddChild(*top);
  EXPECT_LT(bag->GetBoundingElement().GetRadius(), 10);
  // No path is needed: an annotation of this mode alone makes the bag include hidden parts, and
  // the radius grows to about 50.
  Annotate(QORVisAnnotation::ForceShow);
  EXPECT_GT(bag->GetBoundingElement().GetRadius(), 40);
  bag->EmptyFilters();
  EXPECT_LT(bag->GetBoundingElement().GetRadius(), 10);
  // Hiding and showing the top again forces new boxes, which must not take in the far square any
  // more.
  for (const int hidden : {1, 0}) top->SetShowMode(hidden, 0);
  EXPECT_LT(bag->GetBoundingElement().GetRadius(), 10);
}

TEST_F(Paths, ABoxKnowsThemWithoutADraw) {
  Annotate().AddPath(Path({rows[0]}), With(Value::PropInvisibility));
  AddContext(1).AddPath(Path({rows[1], places[2]}), {});
  QORMathPoint low, high;
  ASSERT_EQ(S_OK, stage.MeasureBox(*bag, low, high));
  // The annotation hides the upper row and the negative filter leaves just cell 5 of the lower
  // one: its middle is (1, -0.5) and half its edge 0.2, which gives these corners.
  EXPECT_NEAR(0, low.DistanceTo({0.8, -0.7, 0}) + high.DistanceTo({1.2, -0.3, 0}), 1e-5);
}

// What each occurrence should look like is worked out along its path, and set by hand in a second scene.
TEST_F(Paths, RandomNestedValuesLookLikeAttributesSetByHand) {
  // A fixed seed makes a failing round come up again under the same number.
  std::mt19937 random(5);
  for (int round = 0; round < 150; ++round) {
    bag->EmptyFilters();
    QORVisAnnotation& annotation = Annotate();
    // The mask keeps red, green and blue at 64 or more and sets alpha to 255, which the callers
    // then replace by their own.
    const auto randomColor = [&] { return uint32_t(random()) | 0x404040FF; };
    for (QORRep* const rep : Reps{bag, rows[0], rows[1], places[0], places[1], places[2]}) {
      QORGraphicAttributeSet attributes = FaceLook((randomColor() & ~0xFF) | (random() % 2 ? 255 : 100));
      // Transparency is a flag of its own and has to agree with the alpha, here and in the scene
      // set by hand.
      attributes.SetTransparentMode(attributes.GetAlpha() < 255);
      rep->SetGraphicAttributeSet(attributes);
      for (const int flag : {QORInheritColor, QORInheritAlpha})
        rep->SetInheritanceMode(random() % 4 ? QOREndInheritance(flag) : flag);
    }
    // Remembers the decision for each path. The cells of a row share its path, so they must all
    // meet the same value, and the filter gets it once.
    std::map<Reps, Value> values;
    const auto valueOf = [&](const Reps& reps) -> const Value& {
      const auto [place, isNew] = values.try_emplace(reps);
      // A third of the paths stay without an annotation. Their empty value remains in the map and
      // has no property overloaded, so it can't win below.
      if (!isNew || random() % 3 == 0) return place->second;
      Value& value = place->second;
      value.SetPropertyValue(Value::ValueRGBA, (randomColor() & ~0xFF) | (random() % 2 ? 255 : 180));
      for (const auto property : {Value::InheritRGB, Value::InheritAlpha}) {
        if (random() % 3) value.OverloadProperty(Value::fAnnProp(property));
        value.SetInheritance(property, Value::fAnnInheritanceMode(random() % 3));
      }
      annotation.AddPath(Path(reps), value);
      return value;
    };

    Stage byHand;
    for (int cell = 0; cell < 6; ++cell) {
      const Reps reps{rows[cell / 3], places[cell % 3], square};
      // Walks down from the row to the square. The first value with the property wins until a
      // lower one that doesn't yield replaces it: green on a row and blue on a place give green if
      // the place yields and blue if it overrules.
      const auto find = [&](Value::fAnnInheritanceProp property, unsigned flag, Value::fAnnValueRGBA mask) {
        const Value* winner = nullptr;
        for (size_t depth = 1; depth <= reps.size(); ++depth) {
          const Value& value = valueOf(Reps(reps.begin(), reps.begin() + depth));
          if (value.IsPropertyOverloaded(Value::fAnnProp(property)) &&
              (!winner || value.GetInheritance(property) != Value::Yields))
            winner = &value;
        }
        // A winner that cancels leaves the decision to the reps, of which the highest that imposes
        // the attribute counts, and last to the square's own opaque red.
        if (winner && winner->GetInheritance(property) != Value::Cancels)
          return winner->GetPropertyValue(mask);
        for (const QORRep* const rep : Reps{bag, reps[0], reps[1]}) {
          if (rep->GetInheritanceMode() & flag) return rep->GetRepGAS().GetSecondWord() & mask;
        }
        return Red & mask;
      };
      // Both searches ask for the same three paths in the same order, so it doesn't matter which
      // runs first. They also add the paths to the annotation, so the whole loop has to end before
      // the scene is drawn.
      QORGraphicAttributeSet look = FaceLook(find(Value::InheritRGB, QORInheritColor, Value::ValueRGB) |
                                             find(Value::InheritAlpha, QORInheritAlpha, Value::ValueAlpha));
      look.SetTransparentMode(look.GetAlpha() < 255);
      // Integer division gives y = 0.5 for cells 0 to 2 and -0.5 for the rest, the places of the
      // fixture's rows.
      QOR3DRep* const copy = MakeSquare(cell % 3 - 1.f, 0.5f - cell / 3, 0, 0.2f, Red);
      copy->SetGraphicAttributeSet(look);
      copy->SetInheritanceMode(QORInheritColor | QORInheritAlpha);
      byHand.Add(copy);
    }
    stage.Draw();
    byHand.Draw();
    for (int cell = 0; cell < 6; ++cell)
      ASSERT_EQ(byHand.At(X(cell), Y(cell)), stage.At(X(cell), Y(cell)))
          << "round " << round << " cell " << cell;
  }
}

// The four modes of annotations, then a plain and a negative context filter.
TEST_F(Paths, RandomNestedValuesHideAndColorTheOccurrencesBelowThem) {
  struct Entry {
    bool isThere, hides, isNotPicked, isGreen, isBlue;
  };
  std::mt19937 random(6);
  for (int round = 0; round < 360; ++round) {
    // 0 to 3 are the annotation modes by number, 4 is the plain context filter and 5 the negative
    // one, so 360 rounds give each kind 60.
    const int kind = round % 6;
    const bool isNegative = kind == 5,
               showsOnlyPaths = isNegative || kind == QORVisAnnotation::InvertInvisibilityNoPick;
    bag->EmptyFilters();
    QORVisAnnotation* const annotation =
        kind < 4 ? &Annotate(QORVisAnnotation::fAnnotationMode(kind)) : nullptr;
    QORVisContextFilter* const context = annotation ? nullptr : &AddContext(isNegative);
    std::map<Reps, Entry> entries;
    const auto entryOf = [&](const Reps& reps) {
      // Drawn before the lookup, so a known path uses up random numbers too. The entry that counts
      // is the one stored first.
      const Entry entry{random() % 3 == 0, random() % 5 == 0, random() % 4 == 0, random() % 3 == 0,
                        random() % 3 == 0};
      const auto [place, isNew] = entries.try_emplace(reps, entry);
      if (!isNew || !entry.isThere) return place->second;
      QORVisContextFilterValue inContext(entry.hides, entry.isNotPicked, 0);
      Value value = entry.isGreen ? Colored(Green) : entry.isBlue ? Colored(Blue) : Value();
      // Green comes before blue if both are set, as in the annotation's value, so the two kinds of
      // filter can share one expectation.
      if (entry.isGreen || entry.isBlue)
        inContext.OverloadColorRGB(0, 255 * entry.isGreen, 255 * !entry.isGreen);
      if (entry.hides) value.OverloadProperty(Value::PropInvisibility);
      if (entry.isNotPicked) value.OverloadProperty(Value::PropNoPick);
      EXPECT_EQ(S_OK, annotation ? annotation->AddPath(Path(reps), value)
                                 : context->AddPath(Path(reps), inContext));
      return entry;
    };
    std::string seen, picked;
    for (int cell = 0; cell < 6; ++cell) {
      Reps reps;
      bool isOnPath = false, isShown = true, isPicked = true;
      char color = 'R';
      for (QORRep* const rep : Reps{rows[cell / 3], places[cell % 3], square}) {
        reps.push_back(rep);
        const Entry entry = entryOf(reps);
        if (!entry.isThere) continue;
        // A negative context filter shows its paths even if their values say hidden. Refusal of
        // picks adds up along the path in each kind.
        isOnPath = true, isShown &= !entry.hides || isNegative, isPicked &= !entry.isNotPicked;
        // The highest colour on the path stays, because these colours yield to those above them.
        if (color == 'R') color = entry.isGreen ? 'G' : entry.isBlue ? 'B' : 'R';
      }
      // Without any entry on its path a cell vanishes in the kinds that show only paths.
      // InvertNoPick still shows it, and the line after the next keeps it from picks.
      isShown &= isOnPath || !showsOnlyPaths;
      seen += isShown ? color : '.';
      picked += isShown && isPicked && (isOnPath || kind != QORVisAnnotation::InvertNoPick) ? 'x' : '.';
    }
    ASSERT_EQ(seen, See()) << "round " << round << ", kind " << kind;
    ASSERT_EQ(picked, Pick()) << "round " << round << ", kind " << kind;
  }
}

TEST_F(Paths, AColorReplacesThatOfAnAssemblyAndGivesItBack) {
  rows[0]->SetGraphicAttributeSet(FaceLook(Blue));
  rows[0]->SetInheritanceMode(QORInheritASMColor);
  EXPECT_EQ("BBBRRR", See());
  Annotate().AddPath(Path({rows[0], places[1]}), Colored(Green));
  // Cell 2 comes after the green one in the same row and has to be blue again, so the colour of
  // the path must not outlast its occurrence.
  EXPECT_EQ("BGBRRR", See());
}

TEST_F(Paths, OfTwoApplicationsTheLowerLayerWinsAndThenTheHigherInheritance) {
  stage.GetSupport().SetViewMode(QORViewMaterials, 1);
  QORVisAnnotation& annotation = Annotate();
  const auto paint = [&](const Reps& reps, bool isGreen, unsigned inheritance, unsigned layer) {
    const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
    material->SetMaterialPropertiesActivation(1);
    for (const auto kind : {QORAmbientColor, QORDiffuseColor}) material->SetColor(kind, 0, isGreen, !isGreen);
    Value value = With(Value::PropMaterial);
    value.SetMaterialApplication({material.get(), inheritance, layer});
    annotation.AddPath(Path(reps), value);
  };
  // Both rows are blue with inheritance 1 on layer 5. Below them, layer 4 wins in spite of
  // inheritance 0, layer 6 loses in spite of 2, the same layer with 2 wins, and a complete tie
  // leaves the upper one in place.
  for (QORRep* const row : rows) paint({row}, false, 1, 5);
  paint({rows[0], places[0]}, true, 0, 4);
  paint({rows[0], places[1]}, true, 2, 6);
  paint({rows[0], places[2]}, true, 2, 5);
  paint({rows[1], places[0]}, true, 1, 5);
  std::string seen = See();
  // Lighting may darken a material, so the size of the letters is no concern here.
  std::ranges::transform(seen, seen.begin(), toupper);
  EXPECT_EQ("GBGBBB", seen);
}

TEST_F(Paths, ViewModesMaterialsAndCutsEndWithTheirRep) {
  const float point[] = {0, 0, 1}, normal[] = {0, 0, 1};
  QORVisAnnotation& annotation = Annotate();
  // The copy is taken before edgesOnly gets its value, so the second differs in both value and
  // inheritance.
  Value edgesOnly = With(Value::PropViewMode), cancelled = edgesOnly;
  edgesOnly.SetPropertyValue(Value::ViewMesh, 0);
  cancelled.SetInheritance(Value::InheritViewMode, Value::Cancels);
  annotation.AddPath(Path({rows[0]}), edgesOnly);
  annotation.AddPath(Path({rows[0], places[1]}), cancelled);
  EXPECT_EQ(".R.RRR", See());

  annotation.Clear();
  stage.GetSupport().SetViewMode(QORViewMaterials, 1);
  const Held<QORGraphicMaterial> blue(new QORGraphicMaterial);
  blue->SetMaterialPropertiesActivation(1);
  blue->SetColor(QORAmbientColor, 0, 0, 1);
  blue->SetColor(QORDiffuseColor, 0, 0, 1);
  Value painted = With(Value::PropMaterial);
  painted.SetMaterial(blue.get());
  annotation.AddPath(Path({rows[0]}), painted);
  // A path without properties must neither stop nor end the material of the row, so cell 0 stays
  // blue.
  annotation.AddPath(Path({rows[0], places[0]}), Value());
  painted.SetInheritance(Value::InheritMaterial, Value::Cancels);
  // Cancels the material at the square itself; cell 2 behind it has to be blue again.
  annotation.AddPath(Path({rows[0], places[1], square}), painted);
  std::string seen = See();
  std::ranges::transform(seen, seen.begin(), toupper);
  EXPECT_EQ("BRBRRR", seen);

  annotation.Clear();
  // The plane lies at z = 1 and removes the squares at z = 0. The flag exempts occurrences marked
  // as uncut, which is why the lower row vanishes here.
  bag->AddFilter(Held<QORVisFilter>(QORVisClippingFilter::Create(1, point, normal, nullptr, nullptr,
                                                                 VisClipPlaneDesc::SparesUncut))
                     .get());
  Value uncut = With(Value::PropUncut), cut = uncut;
  uncut.SetPropertyValue(Value::ValueUncut, 1);
  cut.SetInheritance(Value::InheritUncut, Value::Overrules);
  annotation.AddPath(Path({rows[0]}), uncut);
  // Overrules the mark of the row with the value left at its default, so cell 1 is cut although
  // the row is spared.
  annotation.AddPath(Path({rows[0], places[1]}), cut);
  EXPECT_EQ("R.R...", See());
}

TEST_F(Paths, APathMayLeaveRepsOutButNeverMeansAnotherOccurrence) {
  // Leads to the same place through one more bag, shifted by 1 and raised by 0.5, so this
  // occurrence covers cell 1. It must stay red: the path from row to place means the direct one.
  // The blue path does skip the places and means all three squares of its row.
  rows[0]->AddChild(*MakeBag(QOR4x4Matrix(QORMathVectorf(1, 0, 0.5f)), places[0]));
  QORVisAnnotation& annotation = Annotate();
  annotation.AddPath(Path({rows[0], places[0]}), Colored(Green));
  annotation.AddPath(Path({rows[1], square}), Colored(Blue));
  EXPECT_EQ("GRRBBB", See());
}

TEST_F(Paths, ReachIntoALevelOfDetail) {
  QOR3DLodRep* const lod = QOR3DLodRep::CreateRep();
  QOR3DRep* const part = MakeSquare(0, 0, 0.5f, 0.2f, Red);
  QOR3DBagRep* const level = MakeBag(QOR4x4Matrix(), part);
  lod->AddLod(level, 0);
  rows[0]->AddChild(*lod);
  // The part may be named through all its levels, by the level that holds it, or directly below
  // the row; the result is the same.
  for (const Reps& reps : {Reps{rows[0], lod, level, part}, Reps{rows[0], lod, level}, Reps{rows[0], part}}) {
    bag->EmptyFilters();
    Annotate().AddPath(Path(reps), Colored(Green));
    EXPECT_EQ("RGRRRR", See()) << reps.size();
  }

  // Its mark shows wherever it does.
  bag->EmptyFilters();
  AddContext(1).AddPath(Path({rows[0], lod}), {});
  EXPECT_EQ(".R....", See());
  // Compares whole pictures, since it only matters that the mark changes something while the
  // filter hides the rest.
  const std::vector<uint32_t> plain = stage.GetPixels();
  QORRepPath selected;
  for (QORRep* const rep : Reps{bag, rows[0], lod}) selected.AddRep(*rep, 1);
  auto* const mark = new QORVizBasePathElementRep(&selected, 1);
  mark->SetHighlightMode(1, 0);
  stage.GetViewpoint().AddRepForHighlight(mark);
  stage.Draw();
  EXPECT_NE(stage.GetPixels(), plain);
  mark->Destroy();
}

// As picks meet the finest level, whichever is drawn.
TEST_F(Paths, HoldForTheLevelThatStandsInForTheirs) {
  QOR3DLodRep* const lod = QOR3DLodRep::CreateRep();
  QOR3DLodBagRep* const lodBag = QOR3DLodBagRep::CreateRep();
  // Both stand at z = 0.5, in front of cells 1 and 2, so those letters come from the levels of
  // detail and not from the fixture's squares.
  QOR3DRep* const parts[] = {MakeSquare(0, 0, 0.5f, 0.2f, Red), MakeSquare(1, 0, 0.5f, 0.2f, Red)};
  QOR3DBagRep* const finest = MakeBag(QOR4x4Matrix(), parts[0]);
  lod->AddLod(finest, 0);
  lod->AddLod(MakeSquare(0, 0, 0.5f, 0.2f, Red), 1);
  lodBag->AddChild(*parts[1]);
  lodBag->AddLodRep(MakeSquare(1, 0, 0.5f, 0.2f, Red), 1);
  rows[0]->AddChild(*lod);
  rows[0]->AddChild(*lodBag);
  const std::pair<Reps, Reps> ways[] = {{{rows[0], parts[0]}, {rows[0], parts[1]}},
                                        {{rows[0], lod, finest, parts[0]}, {rows[0], lodBag, parts[1]}}};
  for (const auto& [first, second] : ways) {
    bag->EmptyFilters();
    Annotate().AddPath(Path(first), Colored(Green));
    Annotate().AddPath(Path(second), Colored(Blue));
    for (const int level : {0, 1}) {
      // The level goes in from bit 12 upwards. At 1 a coarser square is drawn that no path names,
      // and it has to take the colour of the finest part it replaces.
      stage.GetSupport().SetOGLRenderDrawMode(1 | level << 12);
      EXPECT_EQ("RGBRRR", See()) << level;
    }
  }
  // One of several parts isn't the whole.
  lodBag->AddChild(*MakeSquare(1, 0, 0.4f, 0.1f, Red));
  // Level 1 is still set from the last round. Its square now stands for two parts of which just
  // one is annotated, so cell 2 turns red.
  EXPECT_EQ("RGRRRR", See());
}

TEST_F(Paths, FollowTheDeathAndTheMoveOfTheirReps) {
  QORVisAnnotation& annotation = Annotate();
  annotation.AddPath(Path({rows[0], places[0]}), Colored(Green));
  annotation.AddPath(Path({rows[0], places[1]}), Colored(Blue));
  EXPECT_EQ("GBRRRR", See());

  QOR3DRep* const successor = MakeSquare(-1, 0, 0, 0.2f, Red);
  rows[0]->AddChild(*successor);
  // The object changes while the former place still lives; the path then has to lead to the new
  // square. Cell 3 goes empty because the lower row shared the destroyed place.
  ObjectOf(places[0]).reps = {successor};
  places[0]->Destroy();
  QOR3DBagRep* const between = MakeBag(QOR4x4Matrix(), places[1]);
  rows[0]->RemoveChild(*places[1]);
  rows[0]->AddChild(*between);
  // One object may stand for several reps in a row, so the annotation isn't touched though its
  // path is now one bag longer.
  ObjectOf(places[1]).reps = {between, places[1]};
  EXPECT_EQ("GBR.RR", See());
  rows[0]->Destroy();
  EXPECT_EQ("....RR", See());
  // The occurrences are gone, but the paths belong to the annotation until someone removes them.
  EXPECT_EQ(2u, annotation.GetNumPaths());
}

TEST_F(Paths, WaitForTheirPartAndComeBackWithIt) {
  QORVisAnnotation& annotation = Annotate();
  Object& part = ObjectOf(bag);  // any key
  // An empty reference makes the strategy fail, so the path can be added but has no occurrence
  // yet.
  part.reps = {nullptr};
  path = QORPathElement();
  path.AddChildElement(&ObjectOf(rows[0]));
  path.AddChildElement(&part);
  annotation.AddPath(&path, Colored(Green));
  EXPECT_EQ("RRRRRR", See());
  // Runs twice, because a path that was lost once must still catch the next part.
  for (int load = 0; load < 2; ++load) {
    QOR3DRep* const loaded = MakeSquare(1, 0, 0.1f, 0.2f, Red);
    rows[0]->AddChild(*loaded);
    part.reps = {loaded};
    EXPECT_EQ("RRGRRR", See());
    // Empties the object's weak reference, which brings back the state before loading without a
    // word to the annotation.
    loaded->Destroy();
    EXPECT_EQ("RRRRRR", See());
  }
}

TEST_F(Paths, HoldForRepsThatTakeThePlacesOfTheirs) {
  constexpr float up[] = {0, 0, 1};
  for (int cell = 0; cell < 6; ++cell) {
    const float x = cell % 3 - 1.2f, y = -0.2f - cell / 3, z = 0.1f;
    // The corners are chosen so that each triangle covers the middle of its cell at z = 0.1. The
    // bodies hang below the upper row, so those of cells 3 to 5 lie one unit lower to reach the
    // other.
    const float corners[] = {x, y, z, x + 0.6f, y, z, x, y + 0.6f, z};
    QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
    body->AddGeomFace(MakeFlatFace(corners, up), QORAllocateAttributes(FaceLook(Red)));
    rows[0]->AddChild(body);
  }
  QORVisAnnotation& annotation = Annotate();
  std::string seen = "RRRRRR";
  for (int cell = 0; cell < 6; ++cell) {
    objects.clear();  // a new body may have the address of a former one
    // The first three children are the places and the bodies follow. They are fetched in each
    // round because the call below has replaced them, and earlier letters must stay green through
    // each replacement.
    annotation.AddPath(Path({rows[0], (*rows[0]->GetChildren())[3 + cell]}), Colored(Green));
    seen[cell] = 'G';
    EXPECT_EQ(seen, See());
    OptimizeSceneGraph(bag);  // makes each body anew
    EXPECT_EQ(seen, See());
  }
}

// What the host says then still holds when the first part has come back to its place.
TEST_F(Paths, FollowTheirRepsAlsoOutOfSight) {
  Annotate().AddPath(Path({rows[0], places[0]}), Colored(Green));
  EXPECT_EQ("GRRRRR", See());
  // Moves the cells out of the picture, so the changes below happen while nothing of the bag is
  // drawn.
  bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(100, 0, 0)));
  rows[0]->RemoveChild(*places[0]);
  // The object now stands for another place. If the filter missed this, it would colour cell 0
  // again as soon as the old place is back.
  ObjectOf(places[0]).reps = {places[2]};
  EXPECT_EQ("......", See());
  rows[0]->AddChild(*places[0]);
  bag->ResetMatrix();
  EXPECT_EQ("RRGRRR", See());
}

TEST_F(Paths, ConcernNobodyWhoDrawsAnotherScene) {
  Annotate().AddPath(Path({rows[0], places[0]}), Colored(Green));
  AddContext(0).AddPath(Path({rows[0], places[1]}), QORVisContextFilterValue());
  // Reset after the paths are in, so requests made while adding them don't count.
  asked = 0;
  Stage other;
  // The other scene has a filter bag too, just an empty one, and drawing it must not lead to the
  // filters of this bag.
  other.Add(QOR3DFilterBagRep::CreateRep());
  other.Draw();
  EXPECT_EQ(0, asked);
  EXPECT_EQ("GRRRRR", See());
}

// They are the host's, and may know a model that is closed next.
TEST_F(Paths, LetGoOfTheirStrategyAtOnce) {
  // Stays open to the end of the test. The strategies must be released all the same and may not
  // wait until the frame is over.
  const QORFrameScope frameOfAnotherWindow;
  Annotate().AddPath(Path({rows[0]}), Colored(Green));
  AddContext(0).AddPath(Path({rows[1]}), QORVisContextFilterValue());
  EXPECT_EQ("GGGRRR", See());
  EXPECT_EQ(2, strategies);
  bag->EmptyFilters();
  EXPECT_EQ(0, strategies);
}

TEST_F(Paths, CountForPicksAtOnce) {
  // Draws once without filters, so the picks below would fail if they relied on what that picture
  // left behind.
  EXPECT_EQ("RRRRRR", See());
  QORVisAnnotation& annotation = Annotate();
  annotation.AddPath(Path({rows[0], places[0]}), With(Value::PropInvisibility));
  EXPECT_EQ(".xxxxx", Pick());
  annotation.AddPath(Path({rows[1], places[1]}), With(Value::PropNoPick));
  EXPECT_EQ(".xxx.x", Pick());
}

TEST_F(Paths, MayStandBeforeOrBehindACutForTwoThreads) {
  const float point[] = {0, 0, 0}, normal[] = {1, 0, 0};
  QORVisAnnotation& annotation = Annotate();
  annotation.AddPath(Path({rows[0], places[2]}), With(Value::PropInvisibility));
  const Held<QORVisFilter> cut(QORVisClippingFilter::Create(1, point, normal, nullptr, nullptr, 0));
  bag->AddFilter(cut.get());
  QOR3DFilterBagRep* const other = QOR3DFilterBagRep::CreateRep();
  other->AddFilter(cut.get());
  other->AddFilter(&annotation);
  // The second bag shares rows, annotation and cut with the first but holds the filters in the
  // opposite order, so two threads use the same filters at once.
  for (QOR3DBagRep* const row : rows) other->AddChild(*row);
  std::atomic<int> wrong = 0;
  std::vector<std::jthread> threads;
  for (QOR3DFilterBagRep* const each : {bag, other})
    threads.emplace_back([&, each] {
      for (int i = 0; i < 500; ++i) {
        QORMathPoint low, high;
        stage.MeasureBox(*each, low, high);
        // The cut leaves x > 0 and the annotation hides cell 2. What remains reaches from the
        // halved middle squares at x = 0 to cell 5 at 1.2. The negated comparison also counts a
        // distance that isn't a number as wrong.
        wrong += !(low.DistanceTo({0, -0.7, 0}) + high.DistanceTo({1.2, 0.7, 0}) < 1e-5);
      }
    });
  // Destroying the threads joins them, so wrong is final when it is compared.
  threads.clear();
  EXPECT_EQ(wrong, 0);
  stage.Add(other);
}

TEST_F(Paths, AnAnnotationKeepsTheirOrderAndTellsItsLastChanges) {
  struct Visitor : VisSGFilterVisitor {
    int GetVisitType() override { return type; }
    void VisitPath(const QORRepPath& path, const Value& value) override {
      seen.emplace_back(path[path.Size() - 1], value.GetPropertyValue(Value::ValueRGBA));
    }
    int type;
    std::vector<std::pair<QORRep*, uint32_t>> seen;
  };
  const auto visit = [&](int type) {
    Visitor visitor;
    visitor.type = type;
    bag->Visit(visitor);
    return visitor.seen;
  };
  using Seen = decltype(Visitor::seen);
  QORVisAnnotation& annotation = Annotate();
  for (QORRep* const place : places) annotation.AddPath(Path({rows[0], place}), Colored(Green));
  // The path is known already, so its value is replaced and its place in the order kept; it is
  // then the one path reported as modified.
  annotation.AddPath(Path({rows[0], places[2]}), Colored(Blue));
  EXPECT_EQ((Seen{{places[2], Blue}}), visit(Visitor::VisitModifiedPath));
  EXPECT_EQ(E_FAIL, annotation.RemovePath(Path({rows[1]})));
  // Accepted because paths run through this row, yet it removes none of them, as the list of all
  // paths below shows.
  EXPECT_EQ(S_OK, annotation.RemovePath(Path({rows[0]})));
  EXPECT_EQ(S_OK, annotation.RemovePath(Path({rows[0], places[0]})));
  EXPECT_EQ((Seen{{places[0], Black}}), visit(Visitor::VisitRemovedPath));
  EXPECT_EQ((Seen{{places[1], Green}, {places[2], Blue}}), visit(Visitor::VisitAllPaths));
  EXPECT_EQ("RGBRRR", See());

  QORPathElement* copy = nullptr;
  std::shared_ptr<Value> value;
  ASSERT_EQ(S_OK, annotation.GetPath(0, copy, value));
  // The value is shared with the annotation, so this change hides cell 1 without a further call.
  // The path, in contrast, is a copy that the Held below releases.
  value->OverloadProperty(Value::PropInvisibility);
  EXPECT_EQ(E_FAIL, annotation.IsPathVisible(Path({rows[0], places[1], square})));
  EXPECT_EQ("R.BRRR", See());
  EXPECT_EQ(S_OK, annotation.RemovePath(Held<QORPathElement>(copy).get()));
  EXPECT_EQ("RRBRRR", See());
}

TEST_F(Paths, ManyChildrenAreFoundByTheirKeys) {
  QORVisAnnotation& annotation = Annotate();
  Reps extras;
  for (int i = 0; i < 40; ++i) {
    rows[0]->AddChild(*extras.emplace_back(QOR3DBagRep::CreateRep()));
    annotation.AddPath(Path({rows[0], extras.back()}), Value());
    // Happens at i = 0, 15 and 30, which scatters the three visible places among 40 empty bags
    // under the same row.
    if (i % 15 == 0) annotation.AddPath(Path({rows[0], places[i / 15]}), Colored(i ? Green : Blue));
  }
  EXPECT_EQ("BGGRRR", See());
  for (QORRep* const extra : extras) EXPECT_EQ(S_OK, annotation.RemovePath(Path({rows[0], extra})));
  annotation.RemovePath(Path({rows[0], places[1]}));
  EXPECT_EQ("BRGRRR", See());
  // Of 43 paths, 40 extras and one place were removed.
  EXPECT_EQ(2u, annotation.GetNumPaths());
}

TEST_F(Paths, AContextFilterShowsItsPathsOrNothingElse) {
  QORVisContextFilterValue green, faint, noFaces, lowGreen(0, 1, 1);
  // 300 lies beyond the range of a colour. Wrapped around it would be 44 and read as "g", but the
  // cells have to show a full "G".
  green.OverloadColorRGB(0, 300, 0);
  faint.OverloadTransparency(100);
  noFaces.OverloadViewMesh(0);
  lowGreen.OverloadColorRGB(0, 0, 255);
  for (const unsigned negative : {0, 1}) {
    bag->EmptyFilters();
    QORVisContextFilter& filter = AddContext(negative);
    // Although its colour is set to pure blue, this value shows as a dim green, and its cell can't
    // be picked.
    filter.AddPath(Path({rows[0], places[0]}), lowGreen);
    filter.AddPath(Path({rows[0], places[1]}), green);
    // Hides its path in the plain filter; in the negative one being on a path is enough to be
    // shown and picked.
    filter.AddPath(Path({rows[0], places[2]}), {1, 0, 0});
    filter.AddPath(Path({rows[1], places[0]}), faint);
    // Without faces the cell looks empty, but picks still find it in both kinds.
    filter.AddPath(Path({rows[1], places[1]}), noFaces);
    EXPECT_EQ(5u, filter.GetNumPaths());
    EXPECT_EQ(negative ? "gGRr.." : "gG.r.R", See());
    EXPECT_EQ(negative ? ".xxxx." : ".x.xxx", Pick());
    // Five paths were counted before the first picture and none after it, while the two questions
    // below are still answered from what the filter has taken over.
    EXPECT_EQ(0u, filter.GetNumPaths());
    EXPECT_EQ(negative ? E_FAIL : S_OK, filter.IsPathVisible(Path({rows[1], places[2]})));
    EXPECT_EQ(negative ? S_OK : E_FAIL, filter.IsPathVisible(Path({rows[0], places[2], square})));
  }
}

TEST_F(Paths, ColorsOfPathsOutweighThoseOfRepsAndReachNoOthers) {
  bag->SetColorRGBA(0, 0, 255, 255);
  bag->SetInheritanceMode(QORInheritColor);
  QORVisContextFilterValue green;
  green.OverloadColorRGB(0, 255, 0);
  AddContext(0).AddPath(Path({rows[0], places[0]}), green);
  Annotate().AddPath(Path({rows[0], places[1]}), Colored(Green));
  EXPECT_EQ("GGBBBB", See());
  // Highlight outweighs the colours of the paths, but just for this row; the lower one keeps the
  // blue of the bag.
  rows[0]->SetHighlightMode(1, 0);
  EXPECT_EQ("RRRBBB", See());
}

TEST_F(Paths, TheLaterOfTwoContextPathsHasTheirRepAndKeepsIt) {
  struct Dump : QORVisPublisher {
    HRESULT StartPublication(const char*) override { return Add("("); }
    HRESULT EndPublication(const char*) override { return Add(")"); }
    HRESULT PublishByteArray(const char*, const unsigned char*, int) override { return S_OK; }
    HRESULT PublishIntArray(const char*, const int*, int) override { return S_OK; }
    HRESULT PublishInt(const char*, int value) override { return Add(std::to_string(value)); }
    // Writes whether there is a pointer and not its address, which would differ from run to run.
    HRESULT PublishPointer(const char*, const void* pointer) override { return Add(pointer ? "p" : "-"); }
    HRESULT Add(const std::string& more) { return text += more, S_OK; }
    std::string text;
  } dump;
  QORVisContextFilter& filter = AddContext(0);
  filter.AddPath(Path({rows[1]}), {0, 1, 0});
  // Two different objects now lead to the same row, so the filter can notice the clash only after
  // it has turned them into reps.
  ObjectOf(square).reps = {rows[1]};
  filter.AddPath(Path({square}), {1, 0, 0});
  // Resolves both paths before the first is removed. The row must then stay with the later path,
  // whose value hides it.
  filter.Initialize();
  filter.RemovePath(Path({rows[1]}));
  EXPECT_EQ("RRR...", See());
  filter.Publish(dump);
  EXPECT_EQ("(0(-0(p0(001)))(-(p)))", dump.text);
}

}  // namespace
