/*
 * Drives a render through small scenes of scripted reps and compares what it reports, counts or
 * answers with written-out expectations. A test builds reps whose content is a lambda, draws the
 * outermost one, and the lambda draws the reps below, so nesting in the lambdas is nesting in the
 * scene. Hooks that the render calls on the way are overridden to write to a log, which makes the
 * order of pushes and pops visible as a list of words. The later tests push matrices instead of
 * reps and check culling and size answers, the viewpoint and the viewport against the same
 * questions asked without matrices.
 */
#include <cmath>
#include <functional>
#include <map>
#include <memory>

#include "RenderFixture.h"
#include "environment/QORVisPLMRenderingStyleManager.h"
#include "filters/QORVisAnnotation.h"
#include "filters/QORVisFilter.h"
#include "filters/l_QORVisFilter.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR3DViewport.h"
#include "graph/QORRepPath.h"
#include "materials/QORDecalProjector.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplicationOperations.h"
#include "materials/QORMaterialIBLParameters.h"
#include "materials/VisMaterialApplication.h"
#include "occurrence/VisSGObservableStatus.h"
#include "render/QORRepRender.h"
#include "reps/QOR3DRep.h"
#include "support/Held.h"
#include "support/l_QORSupport.h"
#include "textures/IVisTexturePtr.h"
#include "textures/QORTexturePixelImage.h"

namespace {

using Words = std::vector<std::string>;

// A rep that answers what it is told to and runs `content` when it is drawn.
class TestRep : public QOR3DRep {
 public:
  // The return value decides whether the rep is visited at all, so a test can hide a rep and show
  // it again between two draws by changing `drawn`.
  int IsOkToDraw(QORRender&, int) override { return drawn; }
  int GetLayerNumber() override { return layer; }
  void DrawShading(QORRender& render, int) override {
    // Counted before the content runs, so a rep that draws itself again from its content counts
    // each level.
    ++visits;
    if (content) content(render);
  }
  // Only counts: the path is not handed on to the next element, which lets a test see who was
  // asked first.
  void DrawPath(QORRender&, int, QORRepPath&) override { ++paths; }
  const list<QORMaterialApplication>& GetListOfMaterialApplication() const override { return applications; }
  unsigned GetPLMRenderingStyle(unsigned) override { return style; }
  list<QORRep>* GetChildren() override { return &children; }
  // Keeps each pointer in the order of arrival, so that a repeated update shows up as a second
  // entry even when the operator is the same.
  void UpdateTextureCoordinates(QORMappingOperator* mapping) override { mappings.push_back(mapping); }

  unsigned style = 0;
  list<QORRep> children;
  std::vector<QORMappingOperator*> mappings;
  int drawn = 1;
  // -1 lies outside any layer mask, so a rep is not left out by its layer unless a test sets one.
  int layer = -1;
  int visits = 0;
  int paths = 0;
  list<QORMaterialApplication> applications;
  std::function<void(QORRender&)> content;
};

// Logs attribute, UV and lighting hooks in `inherited`, apart from the `log` of the recorder, so
// that colour and line entries do not mix with the pushes and pops that the tests compare.
class TestRender : public Recorder<QORRepRender> {
 public:
  using QORRepRender::GetTopMatrix;
  using Recorder::Recorder;

  void InheritAttributes(const QORGraphicAttributeSet* attributes, int flags) override {
    // Only the flags are logged. The base is still called, because the inheritance state it keeps
    // is what later reps and the final checks depend on.
    inherited.Add("inherit", flags);
    QORRepRender::InheritAttributes(attributes, flags);
  }
  // Elements 0 and 3 are enough to tell transforms apart here: {7, 0, 0, 2} becomes "uv 7 2" and
  // the neutral transform "uv 0 1".
  void SetUVTransform(const float* t) override { inherited.Add("uv", int(t[0]), int(t[3])); }
  void SetLightingProperties(const LightingProperties& p) override {
    inherited.Add("light", p.value, p.flags);
  }
  int GetImposedThickness() const { return GetImposedLook().attributes.GetThickness(); }

  Log inherited;
};

// Owns the reps that NewRep hands out and the render that most tests draw with. Some tests declare
// a local `render` of another class, which hides this one; Visit still uses the member, so those
// tests call Draw themselves.
class RepRenderTest : public RenderTest {
 protected:
  // Runs before the members and the base are torn down, so the reps go first, then the render, and
  // only then does the base release the viewpoint and the support that the render was built on.
  ~RepRenderTest() override {
    for (QORRep* rep : reps) rep->Destroy();
  }
  // The reference stays valid until the end of the test, as the vector holds pointers and growing
  // it does not move the reps. Callers must not destroy the rep themselves.
  TestRep& NewRep() {
    TestRep* const rep = new TestRep;
    reps.push_back(rep);
    return *rep;
  }
  void Visit(QORRep& rep) { rep.Draw(render, 0); }

  TestRender render{support};
  std::vector<QORRep*> reps;
};

// Each push of flags must be answered by one pop, whose flags are those of the push shifted left
// by one: 1 is undone by 2, 20 by 40 and 262144 by 524288. Cases that push nothing must not pop
// anything either.
TEST_F(RepRenderTest, PopsExactlyWhatARepPushed) {
  using Set = QORGraphicAttributeSet;
  render.SetViewMode(8, 1);
  const struct {
    const char* what;
    unsigned bits, inheritance;
    int drawn;
    Words expected;
  } cases[] = {
      {"nothing", 0, 0, 1, {}},
      {"a highlight", Set::Highlighted, 0, 1, {"inherit 1", "inherit 2"}},
      {"lowlight as a colour", Set::Lowlighted, 0x10, 1, {"inherit 20", "inherit 40"}},
      {"both cancel out", Set::Highlighted | Set::Lowlighted, 0, 1, {}},
      {"not drawn", Set::Highlighted, 0x04, 0, {}},
      {"a 2D mode, beyond the low 16 bits", 0, 0x40000, 1, {"inherit 262144", "inherit 524288"}},
  };
  for (const auto& test : cases) {
    TestRep& rep = NewRep();
    rep.SetGraphicAttributeSet(Set(0xFD040400 | test.bits, 255));
    // Walks the even bits only, since the odd ones are the matching pops. For 0x10 it tries 1, 4
    // and 16 and sets the last; for 0 the loop does not run.
    for (unsigned flag = 1; flag <= test.inheritance; flag <<= 2) {
      if (test.inheritance & flag) rep.SetInheritanceMode(flag);
    }
    rep.drawn = test.drawn;
    Visit(rep);
    // `drawn` is 0 or 1 and each case has a fresh rep, so it doubles as the expected number of
    // visits.
    EXPECT_EQ(test.drawn, rep.visits) << test.what;
    // Take empties the log, so each case is compared with its own calls alone.
    EXPECT_EQ(test.expected, render.inherited.Take()) << test.what;
  }
}

// One rep draws itself 3000 levels deep. Whatever the render stores per level has to survive while
// the storage grows, or the pops on the way out would not match.
TEST_F(RepRenderTest, DeepScenesKeepTheDataOfOuterReps) {
  constexpr int Depth = 3000;
  TestRep& rep = NewRep();
  rep.SetHighlightMode(1, 0);
  int depth = 0;
  rep.content = [&](QORRender& inner) {
    // The increment comes first, so the content runs 3000 times and draws again 2999 times, which
    // together with the first visit gives 3000 visits.
    if (++depth < Depth) rep.Draw(inner, 0);
  };
  render.SetViewMode(8, 1);
  Visit(rep);
  const Words calls = render.inherited.Take();
  ASSERT_EQ(2u * Depth, calls.size());
  // With 3000 pushes followed by 3000 pops, index 2999 is the last push and index 3000 the first
  // pop.
  EXPECT_EQ("inherit 1", calls[Depth - 1]);
  EXPECT_EQ("inherit 2", calls[Depth]);
  EXPECT_EQ(0, render.HighlightInheritance());
}

// A mask entry of 2 leaves a layer out, while 0 and 1 let it through. Layers outside the mask,
// such as -1 and 1500 for 1024 entries, are drawn and must not be looked up in it.
TEST_F(RepRenderTest, LeavesOutFilteredLayers) {
  unsigned char mask[1024] = {};
  mask[3] = 2;
  mask[1001] = 1;
  render.SetLayersFilter(mask);
  // What is left out must not count as a compiled rep under visit.
  render.SetIgnoreCompiledRep(1);
  // Layer 3 comes twice, so that a rep left out first cannot change how the following ones are
  // treated.
  const std::pair<int, int> cases[] = {{3, 0}, {2, 1}, {3, 0}, {-1, 1}, {1001, 1}, {1500, 1}};
  for (const auto& [layer, visits] : cases) {
    TestRep& rep = NewRep();
    rep.layer = layer;
    Visit(rep);
    EXPECT_EQ(visits, rep.visits) << layer;
  }
  // With compiled reps ignored, this one is skipped although its layer of -1 passes the mask.
  TestRep& compiled = NewRep();
  compiled.SetCompiledHierarchy(1);
  VisSGObservableStatus::SetObservable(compiled, 1);
  Visit(compiled);
  EXPECT_EQ(0, compiled.visits);
}

// Sets a ratio for as long as it is pushed.
class RatioFilter : public QORVisFilter {
 public:
  explicit RatioFilter(float ratio) {
    // The letter starts with the reference of its creator. SetLetter comes before Release, so that
    // the filter holds the letter by the time this reference is dropped.
    l_QORVisFilter* const letter = new Letter(ratio);
    SetLetter(letter);
    letter->Release();
  }

 private:
  class Letter : public l_QORVisFilter {
   public:
    explicit Letter(float ratio) : _ratio(ratio) {}
    using l_QORVisFilter::Pop;
    using l_QORVisFilter::Push;
    // Saves the ratio it finds and sets its own. There is one `_before` per letter, so a second
    // push of the same filter before its pop would overwrite the saved ratio with the filter's
    // own.
    void Push(QORRepRender& render, QORVisFiltersStack& stack) override {
      _before = render.GetAlphaFilterRatio();
      render.SetAlphaFilterRatio(_ratio);
      l_QORVisFilter::Push(render, stack);
    }
    // Undoes Push in reverse order: the base first, then the ratio. Nested filters therefore have
    // to be popped last in, first out.
    void Pop(QORRepRender& render, QORVisFiltersStack& stack) override {
      l_QORVisFilter::Pop(render, stack);
      render.SetAlphaFilterRatio(_before);
    }
    int IsFiltered(QORRep& rep, QORRender&) override { return rep.GetLayerNumber() == 7; }
    using l_QORVisFilter::IsFiltered;

   private:
    float _ratio, _before = 0;
  };
};

// Filters for main viewpoints are pushed by BeginDraw and popped by EndDraw. Both the ratio and
// the filtering of layer 7 must be gone afterwards.
TEST_F(RepRenderTest, FiltersOfMainViewpointsLastForTheDraw) {
  for (const float ratio : {0.5f, 0.25f}) {
    RatioFilter* const filter = new RatioFilter(ratio);
    render.AddFilterForMainViewpoints(filter);
    // Adding a filter again must not push it twice. If it did, 0.5 would find 0.5 already set,
    // save that, and leave it behind after EndDraw instead of 1.
    render.AddFilterForMainViewpoints(filter);
    // The test gives up its reference before the draw, so from here on the filter lives by what
    // the render keeps.
    filter->Release();
  }
  TestRep &shown = NewRep(), &filtered = NewRep();
  filtered.layer = 7;
  render.BeginDraw(viewpoint);
  // The filters are pushed in the order they were added, so the last one, 0.25, is in force.
  EXPECT_EQ(0.25f, render.GetAlphaFilterRatio());
  Visit(shown);
  Visit(filtered);
  render.EndDraw(viewpoint);
  EXPECT_EQ(1, render.GetAlphaFilterRatio());
  EXPECT_EQ(1, shown.visits);
  EXPECT_EQ(0, filtered.visits);
  // The same rep is drawn once the filters are popped, which shows that it was the filter and not
  // the rep that kept it out.
  Visit(filtered);
  EXPECT_EQ(1, filtered.visits);
}

TEST_F(RepRenderTest, RepsInColoursOfTheirOwnAreDrawnWhenTheSupportHasAPalette) {
  class Leaf : public QOR3DRep {
   public:
    void Draw(QORRender&, int) override { ++visits; }
    int visits = 0;
  };
  Leaf* const leaf = new Leaf;
  // A sphere of radius 10 around the origin fills the middle of the fixture's view, so culling
  // cannot be the reason when the leaf is not drawn.
  leaf->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 10));
  viewpoint.AddRepForMultiColorHighlight(leaf);
  list<QORViewpoint> viewpoints;
  viewpoints.AppendItem(&viewpoint);
  QORVisHighlightRenderingData data;
  // The leaf is never added to the viewpoint in another way, so its count stays 0 with the palette
  // off and goes to 1 with it on.
  for (const int on : {0, 1}) {
    data.multiColor = on;
    support.GetLetter().SetHighlightRendering(0, data);
    render.Draw(viewpoints, 0, 0);
    EXPECT_EQ(on, leaf->visits);
  }
  // The viewpoint outlives this test body, so it has to forget the leaf before the leaf is
  // destroyed.
  viewpoint.RemoveRepFromMultiColorHighlight(leaf);
  leaf->Destroy();
}

// Disabling counts: two calls need two to undo them, and meanwhile the getter answers 0 while the
// value 5 is kept. One call too many must not take the count below zero, or the next disabling
// would have no effect.
TEST_F(RepRenderTest, DisablesInNestedCalls) {
  render.SetBackground3DViewMode(5);
  render.Disable(QORRepRender::Background3DViewMode, true);
  render.Disable(QORRepRender::Background3DViewMode, true);
  EXPECT_EQ(0, render.GetBackground3DViewMode());
  render.Disable(QORRepRender::Background3DViewMode, false);
  EXPECT_EQ(0, render.GetBackground3DViewMode());
  render.Disable(QORRepRender::Background3DViewMode, false);
  EXPECT_EQ(5, render.GetBackground3DViewMode());
  render.Disable(QORRepRender::Background3DViewMode, false);
  EXPECT_FALSE(render.IsDisabled(QORRepRender::Background3DViewMode));
}

// Popping the last transform reports the neutral one, and the second push reports 8 and 3 as
// given, not combined with the 7 and 2 that came before.
TEST_F(RepRenderTest, TransformsOfOneRepDoNotReachTheNext) {
  const float first[] = {7, 0, 0, 2}, second[] = {8, 0, 0, 3};
  render.PushUVTransform(first);
  render.PopUVTransform();
  render.PushUVTransform(second);
  render.PopUVTransform();
  EXPECT_EQ((Words{"uv 7 2", "uv 0 1", "uv 8 3", "uv 0 1"}), render.inherited.Take());
}

// With inheritance 1 a material gives way to one from above, with 2 it replaces it. So `weak`
// below `outer` changes nothing, `strong` switches to 3 and back to 1, and `plain` keeps what it
// finds.
TEST_F(RepRenderTest, MaterialsHoldForWhatIsBelow) {
  class Materials : public QORRepRender {
   public:
    using QORRepRender::QORRepRender;
    void SetCurrentMaterial(QORGraphicMaterial* material) override { log.Add("material", names[material]); }
    void SetUVTransform(const float* t) override { log.Add("scale", int(t[3])); }
    std::map<QORGraphicMaterial*, int> names{{nullptr, 0}};
    Log log;
  };
  Materials render(support);
  render.SetViewMode(8, 1);
  std::vector<std::unique_ptr<QORMaterialApplication>> owned;
  // Makes a material known to the log by `name` and applies it to the rep. The rep's list takes a
  // plain pointer, so `owned` has to keep the application for as long as anything is drawn.
  const auto give = [&](TestRep& rep, int name, unsigned inheritance, float scale) {
    QORGraphicMaterial* const material = new QORGraphicMaterial;
    render.names[material] = name;
    owned.emplace_back(new QORMaterialApplication(material, inheritance, VisMaterialApplication::NoLayer));
    owned.back()->SetUVScale(scale);
    rep.applications.AppendItem(owned.back().get());
    material->Release();
  };

  TestRep &outer = NewRep(), &weak = NewRep(), &strong = NewRep(), &plain = NewRep();
  give(outer, 1, 1, 3);
  give(weak, 2, 1, 5);
  give(strong, 3, 2, 1);
  outer.content = [&](QORRender& inner) {
    for (TestRep* rep : {&weak, &strong, &plain}) rep->Draw(inner, 0);
  };
  outer.Draw(render, 0);
  // Drawn outside `outer`, the same rep must add nothing to the log, as the material of `outer`
  // ended with it.
  plain.Draw(render, 0);
  // The strong one also ends the transform above it.
  EXPECT_EQ((Words{"material 1", "scale 3", "material 3", "scale 1", "material 1", "scale 3", "material 0",
                   "scale 1"}),
            render.log.Take());
}

// A texture is bound when the image changes, and the old one is released before the new one is
// bound. Two materials with the same image only cost an update of the parameters.
TEST_F(RepRenderTest, TexturesAreBoundAndReleasedAsMaterialsChange) {
  class Textures : public QORRender {
   public:
    using QORRender::QORRender;
    void SetTexture(int on, QORGraphicMaterial&) override { log.Add("texture", on); }
    void UpdateTextureParameters(QORGraphicMaterial&) override { log.Add("parameters"); }
    // Answers that parameters always differ, so that moving between two materials with the same
    // image has to show up as "parameters".
    int DoMaterialTextureParametersEqual(QORGraphicMaterial&, QORGraphicMaterial&) override { return 0; }
    Log log;
  } render(support);
  const Held<QORTexturePixelImage> wood(new QORTexturePixelImage(2, 2, RGB)),
      steel(new QORTexturePixelImage(2, 2, RGB));
  const std::pair<QORTexturePixelImage*, Words> steps[] = {{nullptr, {}},
                                                           {wood.get(), {"texture 1"}},
                                                           {wood.get(), {"parameters"}},
                                                           {steel.get(), {"texture 0", "texture 1"}},
                                                           {nullptr, {"texture 0"}}};
  std::vector<Held<QORGraphicMaterial>> materials;
  for (const auto& [image, expected] : steps) {
    // Each step uses a material of its own, even when the image repeats. The vector keeps the
    // earlier ones alive, since the render may still compare with the material it had before.
    materials.emplace_back(new QORGraphicMaterial)->SetTextureImage(image);
    render.SetCurrentMaterial(materials.back().get());
    EXPECT_EQ(expected, render.log.Take());
  }
}

// A mapping operator is handed to the reps below once, not at each draw. `seen` and `unseen` take
// the operator of the material on `bag`, while `own` takes the one set on its own application.
TEST_F(RepRenderTest, NewTextureCoordinatesReachAllThatIsBelowOnce) {
  const Held<QORMappingOperator> ofMaterial(new QORMappingOperator), ofApplication(new QORMappingOperator);
  const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
  material->SetMappingOperator(ofMaterial.get());
  QORMaterialApplication outer(material.get(), 1, 5), inner(material.get(), 1, 4);
  inner.SetMappingOperator(ofApplication.get());
  TestRep &bag = NewRep(), &seen = NewRep(), &own = NewRep(), &unseen = NewRep();
  bag.applications.AppendItem(&outer);
  own.applications.AppendItem(&inner);
  for (TestRep* rep : {&seen, &own, &unseen}) {
    rep->SetIsValidTC(1);
    bag.children.AppendItem(rep);
  }
  bag.content = [&](QORRender& r) {
    for (QORRep* const rep : bag.children) rep->Draw(r, 0);
  };
  render.SetViewMode(8, 1);
  // A rep that is not drawn during the first pass misses the update. The pass must not mark it as
  // done, so that it gets its operator as soon as it is drawn.
  unseen.drawn = 0;
  Visit(bag);
  EXPECT_TRUE(unseen.mappings.empty());
  unseen.drawn = 1;
  Visit(bag);
  Visit(bag);
  EXPECT_EQ(std::vector{ofMaterial.get()}, seen.mappings);
  EXPECT_EQ(std::vector{ofApplication.get()}, own.mappings);
  EXPECT_EQ(std::vector{ofMaterial.get()}, unseen.mappings);

  // Another window's root brings no other operators, so what threads may be drawing stays as it is.
  TestRep& root = NewRep();
  root.children.AppendItem(&bag);
  root.content = [&](QORRender& r) { bag.Draw(r, 0); };
  Visit(root);
  EXPECT_EQ(1u, seen.mappings.size());
  EXPECT_EQ(1u, own.mappings.size());
  // Marking the root invalid makes everything below update again, with the operators it already
  // had, so `seen` gets a second entry and `own` too.
  root.SetIsValidTC(0);
  Visit(root);
  EXPECT_EQ((std::vector{ofMaterial.get(), ofMaterial.get()}), seen.mappings);
  const Held<QORMappingOperator> other(new QORMappingOperator);
  material->SetMappingOperator(other.get());
  bag.ForgetTextureCoordinates();  // as it does when its own materials change
  Visit(root);
  EXPECT_EQ(other.get(), seen.mappings.back());
  // Still 2: one from the first visit and one from the invalid root. The new operator of the
  // material does not concern `own`, whose application has its own.
  EXPECT_EQ(2u, own.mappings.size());
}

// Three nested reps carry the factors 2, 2 and 3 from the outside in. The middle one pushes
// nothing, although its light is another object, so lights are compared by their values.
TEST_F(RepRenderTest, LocalLightIsPushedOnlyWhereItDiffers) {
  class Lights : public QORRepRender {
   public:
    using QORRepRender::QORRepRender;
    void SetIBLParameters(QORMaterialIBLParameters* light) override {
      log.Add("light", light ? int(light->GetLocalDiffuseFactor()) : 0);
    }
    Log log;
  } render(support);
  render.SetViewMode(8, 1);
  const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
  std::vector<QORMaterialApplication> applications(3, {material.get(), 2, VisMaterialApplication::NoLayer});
  TestRep* below = nullptr;
  for (int i = 0; const float factor : {3, 2, 2}) {
    const Held<QORMaterialIBLParameters> light(new QORMaterialIBLParameters);
    light->SetLocalDiffuseFactor(factor);
    QORMaterialApplicationOperations::AddIBLParameters(&applications[i], light.get(), nullptr);
    TestRep& rep = NewRep();
    rep.applications.AppendItem(&applications[i++]);
    // `below` is captured by value because it changes right after this. By reference, each rep
    // would draw the outermost one and the draw would never end.
    if (below) rep.content = [below](QORRender& r) { below->Draw(r, 0); };
    below = &rep;
  }
  below->Draw(render, 0);
  EXPECT_EQ((Words{"light 2", "light 3", "light 2", "light 0"}), render.log.Take());
}

// Below a styled rep, the style's material, view mode and thickness win over a part's own material
// and over what `top` imposes. The same part drawn next to the styled rep gets its own material
// and the thickness 5 again.
TEST_F(RepRenderTest, AStyleOutweighsMaterialsAndImpositionsUntilItsRepEnds) {
  const Held<QORGraphicMaterial> ghost(new QORGraphicMaterial), own(new QORGraphicMaterial);
  QORGraphicAttributeSet edges;
  edges.SetThickness(2);
  // Style 1 of a rep picks the middle entry, the only one that is filled, so that a style off by
  // one would show.
  QORVisPLMRenderingStyleManager::GetManager()->SetRenderingStyles(
      1, new QORVisPLMRenderingStyleData[3]{{}, {ghost.get(), edges, 1, 0}, {}}, 3);
  viewpoint.SetPLMViewMode(1);

  QORMaterialApplication application(own.get(), 2, VisMaterialApplication::NoLayer);
  TestRep &top = NewRep(), &styled = NewRep(), &part = NewRep();
  top.SetThickness(5);
  top.SetInheritanceMode(0x10);
  styled.style = 1;
  part.applications.AppendItem(&application);
  using Look = std::tuple<QORGraphicMaterial*, bool, int>;
  std::vector<Look> looks;
  part.content = [&](QORRender& r) {
    looks.emplace_back(r.GetCurrentMaterial(), r.ViewMode(2), render.GetImposedThickness());
  };
  styled.content = [&](QORRender& r) { part.Draw(r, 0); };
  top.content = [&](QORRender& r) {
    styled.Draw(r, 0);
    part.Draw(r, 0);
  };
  // Asks with all bits set, so that the comparison after the draw notices any mode that a style
  // left switched on or off.
  const int viewMode = render.ViewMode(~0);
  render.BeginDraw(viewpoint);
  Visit(top);
  render.EndDraw(viewpoint);
  EXPECT_EQ((std::vector<Look>{{ghost.get(), true, 2}, {own.get(), false, 5}}), looks);
  EXPECT_EQ(viewMode, render.ViewMode(~0));
  EXPECT_EQ(nullptr, render.GetCurrentMaterial());
  // The manager is shared by the whole program, so the styles would otherwise reach the tests that
  // follow.
  QORVisPLMRenderingStyleManager::Destroy();
}

// `hidden` is walked, but only what lies below `shown` counts. `other` is not hidden itself, yet
// it is left out as long as it is below `hidden`, and drawn once it is visited on its own.
TEST_F(RepRenderTest, OfAHiddenRepOnlyWhatAnAnnotationShowsIsMeasured) {
  // The layer of a rep stands for the reason that the annotation gives.
  struct Letter : l_QORVisFilter {
    using l_QORVisFilter::IsFiltered;
    // Filters nothing, as it returns 0, and only passes the reason on. The using declaration keeps
    // the other overloads visible, which this one would hide.
    int IsFiltered(QORRep& rep, QORRender&, VisFilteringEnums& reason) override {
      reason = static_cast<VisFilteringEnums>(rep.GetLayerNumber());
      return 0;
    }
  };
  struct Reasons : QORVisFilter {
    Reasons() : QORVisFilter(new Letter) {}
  };
  struct Strategy : QORVisAnnotationStrategy {
    HRESULT BuildRepPath(QORRepPath&, const QORPathElement&) override { return E_FAIL; }
  };
  class Measure : public QORRepRender {
   public:
    using QORRepRender::QORRepRender;
    bool IsA3DBoundingBoxRender() const override { return true; }
  } render(support);
  TestRep &hidden = NewRep(), &alsoHidden = NewRep(), &other = NewRep(), &shown = NewRep(),
          &content = NewRep();
  for (TestRep* rep : {&hidden, &alsoHidden, &shown}) rep->SetShowMode(1, 0);
  hidden.layer = 25;
  shown.layer = 26;
  shown.content = [&](QORRender& r) { content.Draw(r, 0); };
  hidden.content = [&](QORRender& r) {
    // `other` comes before and after `shown`, so that showing content does not stay switched on
    // for the next sibling.
    for (TestRep* rep : {&alsoHidden, &other, &shown, &other}) rep->Draw(r, 0);
  };
  QORVisAnnotation* made = nullptr;
  QORVisAnnotation::Create(made, Held<Strategy>(new Strategy).get(), QORVisAnnotation::ForceShow);
  const Held<QORVisAnnotation> annotation(made);
  // Pushed ahead of the annotation, so that the reasons are there when the annotation is asked.
  render.PushFilter(Held<Reasons>(new Reasons).get());
  render.PushFilter(annotation.get());
  hidden.Draw(render, 0);
  EXPECT_EQ((std::vector{0, 0, 1}), (std::vector{alsoHidden.visits, other.visits, content.visits}));
  other.Draw(render, 0);
  EXPECT_EQ(1, other.visits);
  render.PopFilter(annotation.get());
  EXPECT_EQ(0, render.GetNumAF());
}

// A decal is attached at one rep and applied at another below it. It is pushed for `covered`
// alone, and not for `bare`, nor for `covered` when it is drawn outside `outer`.
TEST_F(RepRenderTest, DecalsLieInTheFrameWhereTheyAreAttached) {
  class Decals : public QORRepRender {
   public:
    using QORRepRender::QORRepRender;
    void PushDecal(const QORDecalProjector*, QORGraphicMaterial*, const QOR4x4Matrix& matrix,
                   const float*) override {
      // Logs the shift along x, which tells the frames apart: 7 where the decal is attached, 57
      // where the covered rep is drawn. The test expects 7.
      log.Add("decal", int(matrix.GetElement(3, 0)));
    }
    void PopDecal(const QORDecalProjector*) override { log.Add("end"); }
    Log log;
  };
  Decals render(support);
  render.SetViewMode(8, 1);
  QORGraphicMaterial* const material = new QORGraphicMaterial;
  const QORDecalProjector* const projector = new QORDecalProjector;
  QORMaterialApplication attached(material, 1, 3), applied(nullptr, 1, 3);
  QORMaterialApplicationOperations::AddDecalProjector(&attached, projector, false, true, nullptr);
  QORMaterialApplicationOperations::AddDecalProjector(&applied, projector, true, false, nullptr);

  TestRep &outer = NewRep(), &covered = NewRep(), &bare = NewRep();
  outer.applications.AppendItem(&attached);
  covered.applications.AppendItem(&applied);
  outer.content = [&](QORRender& inner) {
    QOR4x4Matrix matrix(QORMathVectorf(50, 0, 0));
    inner.PushMatrix(matrix);
    covered.Draw(inner, 0);
    bare.Draw(inner, 0);
    inner.PopMatrix(&inner);
  };
  QOR4x4Matrix matrix(QORMathVectorf(7, 0, 0));
  render.PushMatrix(matrix);
  outer.Draw(render, 0);
  covered.Draw(render, 0);
  EXPECT_EQ((Words{"decal 7", "end"}), render.log.Take());
  projector->Release();
  material->Release();
}

// Flags add up on the way down: 60 and 0x01 give 61, and 61 with 0x40 gives 125. The value is
// taken over only with the flag 0x01, so 9 is dropped and 5 stays. The last pop leads back to the
// initial -1 and 60.
TEST_F(RepRenderTest, LightingKeepsWhatIsLeftOpen) {
  render.PushLightingProperties({-1, 60});
  render.PushLightingProperties({5, 0x01});
  render.PushLightingProperties({9, 0x40});
  render.PopLightingProperties();
  render.PopLightingProperties();
  render.PopLightingProperties();
  EXPECT_EQ((Words{"light -1 60", "light 5 61", "light 5 125", "light 5 61", "light -1 60", "light -1 60"}),
            render.inherited.Take());
}

// The render calls DrawPath on the first rep alone. Going on to the next element is up to that
// rep, and since TestRep does not, the leaf sees nothing.
TEST_F(RepRenderTest, FollowsPathsElementByElementOnlyForPathElements) {
  TestRep &root = NewRep(), &leaf = NewRep();
  QORRepPath path(&viewpoint);
  path.AddRep(root, 0);
  path.AddRep(leaf, 0);
  render.DrawPath(path, viewpoint, 0);
  EXPECT_EQ(1, root.paths);
  EXPECT_EQ(0, leaf.paths);
}

// Answers below matrices, whether the viewpoint has moved there or not.
class RepRenderMatrices : public RepRenderTest {
 protected:
  struct Answers {
    int drawable, inside, small;
    float pixel, culling, sag;
  };

  // Puts all questions about one sphere to the render in the frame that is current, so the sphere
  // must be given in that frame as well.
  Answers Ask(const QOR3DBoundingSphere& sphere) {
    return {render.IsDrawable(QORGraphicAttributeSet(), sphere, 0),
            render.IsInside(sphere),
            render.IsToSmall(sphere),
            render.GetPixelFromModelRatio(sphere.GetCenter()),
            render.Get3DModelCulling(sphere),
            render.Get3DModelSag(sphere)};
  }

  // Spheres of all sizes in and around the view, given in the frame of the
  // model.
  template <class Check>
  static void ForEachSphere(const Check& check) {
    // Covers 153 spheres: 3 radii, 17 positions along x and 3 depths. With perspective one sees 50
    // to each side at z = 0, 20 at z = 60 and 200 at z = -300, so some lie inside, some outside
    // and some near the border.
    for (const float radius : {0.01f, 0.5f, 5.f}) {
      for (float x = -60; x <= 60; x += 7.3f) {
        for (const float z : {-300.f, 0.f, 60.f})
          check(QOR3DBoundingSphere(QORMathPointf(x, x / 3, z), radius));
      }
    }
  }

  static void ExpectSame(const Answers& a, const Answers& b) {
    EXPECT_EQ(a.drawable, b.drawable);
    EXPECT_EQ(a.inside, b.inside);
    EXPECT_EQ(a.small, b.small);
    // The tolerance grows with the expected value, and 1e-6 keeps it above zero when that value is
    // 0.
    const auto close = [](float x, float y) { EXPECT_NEAR(x, y, 1e-4 * std::abs(x) + 1e-6); };
    close(a.pixel, b.pixel);
    close(a.culling, b.culling);
    close(a.sag, b.sag);
  }
};

// Asks about a sphere without matrices, then about the same sphere in the local frame below them.
// Looking at the viewport or viewpoint in between makes the render move them there, which must not
// change any answer.
TEST_F(RepRenderMatrices, AnswerAsIfTheContentHadMoved) {
  // Turned, three times as large, and moved; split over two levels.
  QOR4x4Matrix turn(QORMathVectorf(0.2f, 0.4f, 0.8f), QORMathPointf(1, 2, 3));
  QOR4x4Matrix grow(QORMathVector(3, 0, 0), QORMathVector(0, 3, 0), QORMathVector(0, 0, 3),
                    QORMathVector(5, -4, 2));
  const QOR4x4Matrix total = turn * grow;
  QOR4x4Matrix back;
  total.GetInvertedMatrix(back);

  for (const QORProjectionType projection : {QORProjectionPerspective, QORProjectionParallel}) {
    SetProjection(projection);
    render.BeginDraw(viewpoint);
    ForEachSphere([&](const QOR3DBoundingSphere& sphere) {
      const Answers expected = Ask(sphere);
      // The same sphere as seen from below both matrices: the centre goes through the inverse, and
      // the radius is divided by the scale of 3.
      QOR3DBoundingSphere local(back * sphere.GetCenter(), sphere.GetRadius() / 3);
      // Nobody looks, somebody looks in between, somebody looks at the end.
      for (const int looks : {0, 1, 2}) {
        // `grow` is the outer level and `turn` the inner one, which matches `turn * grow` above.
        // Swapped, the local spheres would no longer fit.
        render.PushMatrix(grow);
        if (looks == 1) render.GetViewport();
        render.PushMatrix(turn);
        if (looks == 2) render.GetViewpoint();
        Answers answers = Ask(local);
        // Lengths come back in local units, three times as large as those outside, so the numbers
        // are a third and have to be scaled before comparing.
        answers.pixel *= 3;
        answers.culling *= 3;
        answers.sag *= 3;
        ExpectSame(expected, answers);
        render.PopMatrix(&render);
        render.PopMatrix(&render);
      }
    });
    render.EndDraw(viewpoint);
  }
}

// Along y the frame shrinks by 100. The first sphere lies at 25.3 and reaches down to 24.8, just
// into the view that ends at 25; the second at 25.7 reaches only 25.2. Taking the largest scale
// for the radius would let both in.
TEST_F(RepRenderMatrices, CullExactlyUnderUnevenScales) {
  QOR4x4Matrix flat(QORMathVector(1, 0, 0), QORMathVector(0, 0.01, 0), QORMathVector(0, 0, 1),
                    QORMathVector());
  SetProjection(QORProjectionParallel);
  render.BeginDraw(viewpoint);
  constexpr float height = 25;  // what one sees
  render.PushMatrix(flat);
  // Radius 50 in the flat frame is half a unit for the viewer.
  EXPECT_TRUE(render.IsDrawable(QORGraphicAttributeSet(),
                                QOR3DBoundingSphere(QORMathPointf(0, (height + 0.3f) * 100, 0), 50), 0));
  EXPECT_FALSE(render.IsDrawable(QORGraphicAttributeSet(),
                                 QOR3DBoundingSphere(QORMathPointf(0, (height + 0.7f) * 100, 0), 50), 0));
  render.PopMatrix(&render);
  render.EndDraw(viewpoint);
}

// Each pop must bring back the very viewpoint object and the planes that the push hid: 6 outside,
// 7 below the first matrix once a plane is added, and 6 again.
TEST_F(RepRenderMatrices, RestoreWhatTheyHid) {
  QOR4x4Matrix first(QORMathVectorf(10, 0, 0)), second(QORMathVectorf(0.5f, 0, 0), QORMathPointf(0, 0, 0));
  // Popping with nothing pushed has to leave the render usable for the draw that follows.
  render.PopMatrix(&render);
  render.BeginDraw(viewpoint);
  QORViewpoint* const outer = render.GetViewpoint();
  ASSERT_EQ(&render, render.PushMatrix(first));
  QORViewpoint* const moved = render.GetViewpoint();
  // Moving the content by 10 along x is the same as moving the eye by -10 in the frame of the
  // content.
  EXPECT_EQ(QORMathPoint(-10, 0, 100), render.Get3DViewpoint()->GetEyePosition());
  // Planes that a filter adds here hold below as well.
  const float point[3] = {0, 0, 0}, normal[3] = {0, 0, 1};
  const QOR3DViewport plane(1, reinterpret_cast<const QORMathPointf*>(point),
                            reinterpret_cast<const QORMathDirectionf*>(normal));
  *render.Get3DViewport() += plane;
  render.PushMatrix(second);
  EXPECT_TRUE(render.GetTopMatrix()->IsEqualTo(second * first));
  EXPECT_EQ(7, render.Get3DViewport()->GetNbPlanes());
  render.PopMatrix(&render);
  EXPECT_EQ(moved, render.GetViewpoint());
  render.PopMatrix(&render);
  EXPECT_EQ(outer, render.GetViewpoint());
  EXPECT_EQ(6, render.Get3DViewport()->GetNbPlanes());
  EXPECT_EQ(nullptr, render.GetTopMatrix());
  render.EndDraw(viewpoint);
}

// EndDraw drops matrices that were never popped. The second round would otherwise start from the
// first one's matrix and find the eye at -20.
TEST_F(RepRenderMatrices, AreLeftWhenATraversalIsGivenUp) {
  QOR4x4Matrix matrix(QORMathVectorf(10, 0, 0));
  for (int i = 0; i < 2; ++i) {
    render.BeginDraw(viewpoint);
    render.PushMatrix(matrix);
    EXPECT_EQ(QORMathPoint(-10, 0, 100), render.Get3DViewpoint()->GetEyePosition());
    render.EndDraw(viewpoint);
    EXPECT_EQ(nullptr, render.GetTopMatrix());
  }
  // Ends on purpose without PopMatrix and EndDraw, so the render is destroyed with a matrix and a
  // moved viewpoint still in place.
  render.BeginDraw(viewpoint);
  render.PushMatrix(matrix);
  render.GetViewpoint();
}

// With a world scale of 2, a normal rep sees a scaling of 2 and one that is not world scalable
// sees 1, both at the top and below another matrix.
TEST_F(RepRenderMatrices, RepsThatKeepTheirSizeCancelTheWorldScale) {
  viewpoint.SetWorldScale(QORMathVector(2, 2, 2));
  render.SetApplyWorldScale(true);
  TestRep &scaled = NewRep(), &fixed = NewRep(), &bag = NewRep();
  fixed.SetWorldScalable(0);
  const auto measure = [&](double& scale) {
    return [&](QORRender&) { scale = render.GetTopMatrix() ? render.GetTopMatrix()->GetScaling() : 1; };
  };
  double scaledBy = 0, fixedBy = 0;
  scaled.content = measure(scaledBy);
  fixed.content = measure(fixedBy);
  bag.content = [&](QORRender& inner) {
    QOR4x4Matrix matrix(QORMathVectorf(1, 0, 0));
    inner.PushMatrix(matrix);
    scaled.Draw(inner, 0);
    fixed.Draw(inner, 0);
    // The cancelled scale must be back once `fixed` is done, or its later siblings would be drawn
    // unscaled.
    EXPECT_TRUE(inner.IsCurrentWorldScaled());
    inner.PopMatrix(&inner);
  };
  render.BeginDraw(viewpoint);
  for (QORRep* rep : {&fixed, &bag}) {
    // Preset because the first round draws `fixed` alone, so nothing measures `scaled` and the
    // check below would fail on the 0 it starts with.
    scaledBy = 2;
    Visit(*rep);
    EXPECT_DOUBLE_EQ(2, scaledBy);
    EXPECT_DOUBLE_EQ(1, fixedBy);
  }
  render.EndDraw(viewpoint);
  EXPECT_EQ(nullptr, render.GetTopMatrix());
}

}  // namespace
