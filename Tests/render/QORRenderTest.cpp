/*
 * Drives a QORRender without a real picture and checks what it passes on. Attribute tests set a
 * rep's imposed attributes with Impose, then an element's own with Current, and compare the words
 * the recorder logged; an empty list means the state was already right. The words depend on
 * everything told before, so the steps of a test cannot be reordered. View tests follow the
 * viewpoint and viewport through BeginDraw and EndDraw, and the last ones cover levels of detail,
 * the 2D mode and primitive sets.
 */
#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "RenderFixture.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR3DViewport.h"
#include "geometry/QOR4x4Matrix.h"
#include "materials/QORGraphicMaterial.h"
#include "mesh/QORViz3DFaceVertexBuffer.h"
#include "mesh/QORViz3DLine.h"
#include "mesh/QORVizPrimitiveSet.h"
#include "render/QORDelegateRender.h"
#include "render/QORRender.h"

namespace {

using Words = std::vector<std::string>;

class RenderAttributes : public RenderTest {
 protected:
  using Set = QORGraphicAttributeSet;

  // The color index occupies the top eight bits, as << binds tighter than |: index 4 gives
  // 0x04040400.
  static Set Make(unsigned color, unsigned bits = 0) { return Set(0x00040400 | bits | color << 24, 255); }
  // Sets an element's attributes and takes the words logged since the last call, so the result
  // holds only what this element changed.
  Words Current(const Set& attributes) {
    render.SetCurrentAttribute(attributes);
    return render.log.Take();
  }
  void Impose(const Set& attributes, int flags) { render.InheritAttributes(&attributes, flags); }

  Recorder<QORRender> render{support};
  const Set red = Make(4), blue = Make(6);
};

TEST_F(RenderAttributes, TellOnlyWhatChanged) {
  EXPECT_EQ(Words(), Current(Set()));
  EXPECT_EQ(Words{"index 4"}, Current(red));
  Set thick = red;
  thick.SetThickness(3);
  EXPECT_EQ(Words{"line 3 1"}, Current(thick));
  Set colored = thick;
  colored.SetColorRGBA(1, 2, 3, 4);
  // The number is the four components packed as 0x01020304, which is 16909060 in decimal.
  EXPECT_EQ(Words{"rgba 16909060"}, Current(colored));
  // One highlight colour for all.
  EXPECT_EQ((Words{"line 0 1", "index 251"}), Current(Make(4, Set::Highlighted)));
  Set both = Make(6, Set::Highlighted);
  both.SetLowlightMode(1);
  // Highlight wins over lowlight, and index 251 is already in force, so nothing is told, whatever
  // the element's own color.
  EXPECT_EQ(Words(), Current(both));
  EXPECT_EQ(Words{"index 252"}, Current(Make(6, Set::Lowlighted)));
  EXPECT_EQ(Words{"index 6"}, Current(blue));
}

// What is imposed shows in place of an element's own, and is told with its attributes.
TEST_F(RenderAttributes, OfRepsTheOutermostOneImposesItsOwn) {
  const Set clear = Set::FromRGBA(0x01020380, QORTypeOverlay);
  Impose(red, QORInheritColor);
  EXPECT_EQ(Words{"index 4"}, Current(blue));
  // An inner rep imposes blue under red. The outer red stays in force, and the inner end further
  // down closes only the inner level.
  Impose(blue, QORInheritColor);
  EXPECT_EQ(Words{"index 4"}, Current(clear)) << "it keeps its own alpha";
  Impose(blue, QOREndInheritance(QORInheritColor));
  EXPECT_EQ(Words{"index 4"}, Current(blue));
  Impose(red, QOREndInheritance(QORInheritColor));
  EXPECT_EQ(Words{"index 6"}, Current(blue));
  // If this end were counted, the imposition on the next line would only make up for it. Blue must
  // take effect, and as index 6 was told last, nothing is logged.
  Impose(red, QOREndInheritance(QORInheritColor));  // one end too many
  Impose(blue, QORInheritColor);
  EXPECT_EQ(Words(), Current(red));
}

TEST_F(RenderAttributes, HighlightsAndLowlightsShowOverColors) {
  Impose(red, QORInheritColor);
  // Imposes the highlight but not the color, and it covers the red already imposed. Ending red
  // first must not end the highlight: each is counted by itself.
  Impose(blue, QORInheritHighlight);
  EXPECT_EQ(Words{"index 251"}, Current(blue));
  Impose(red, QOREndInheritance(QORInheritColor));  // in any order
  EXPECT_EQ(Words(), Current(blue));
  Impose(blue, QOREndInheritance(QORInheritHighlight));
  EXPECT_EQ(Words{"index 6"}, Current(blue));
  Impose(red, QORInheritColor);
  EXPECT_EQ(Words{"index 252"}, Current(Make(6, Set::Lowlighted)));
  EXPECT_EQ(Words{"index 4"}, Current(blue));
  // The inner rep's color gives way to red, but its lowlight shows all the same.
  Impose(Make(6, Set::Lowlighted), QORInheritColor);
  EXPECT_EQ(Words{"index 252"}, Current(blue));
}

TEST_F(RenderAttributes, ImposedLinesEndWithTheirRep) {
  Set thick = red;
  thick.SetFixedThickness(2);
  Impose(thick, QORInheritThickness);
  EXPECT_EQ((Words{"line 57 1", "index 6"}), Current(blue));
  Impose(thick, QOREndInheritance(QORInheritThickness));
  // Only the line returns to its default. Index 6 was never replaced, so it is not told again.
  EXPECT_EQ(Words{"line 0 1"}, Current(blue));
}

TEST_F(RenderAttributes, TheMode2DSuspendsWhatIsImposed) {
  Impose(red, QORInheritColor);
  // The 2D mode sets aside the red imposed before it and the highlight imposed during it: red
  // shows its own 4, told as 6 here because the 2D rep imposes blue. Both return when the mode
  // ends, and the highlight then covers red.
  Impose(blue, QORInherit2DMode);
  Impose(red, QORInheritHighlight);
  EXPECT_EQ(Words{"index 6"}, Current(red));
  Impose(blue, QOREndInheritance(QORInherit2DMode));
  EXPECT_EQ(Words{"index 251"}, Current(red));
  Impose(Make(4, Set::Lowlighted), QORInherit2DMode);
  EXPECT_EQ(Words(), Current(red)) << "what is selected shows that";
  Impose(red, QOREndInheritance(QORInheritHighlight));
  EXPECT_EQ(Words{"index 252"}, Current(red));
}

// Also where reps begin and end something meanwhile.
TEST_F(RenderAttributes, WhoOverrulesRepsDecidesForAllBelow) {
  // Only the addresses of these two count; they are the keys under which the overruling begins and
  // ends.
  const int owner = 0, other = 0;
  QORImposedLook look;
  look.Add(blue, QORInheritColor);
  look.held = QORImposedLook::Colors;
  Impose(red, QORInheritColor);
  render.OverruleAttributes(&owner, look.held, look, true);
  EXPECT_EQ(Words{"index 6"}, Current(red));
  Impose(red, QORInheritASMColor);
  // The later overruling takes over from the first and, with the natural look, lets the element's
  // own index 4 through. Ending the first one must therefore change nothing.
  render.OverruleAttributes(&other, look.held, render.GetImpositions().GetNaturalLook());
  EXPECT_EQ(Words{"index 4"}, Current(red));
  render.EndOverruling(&owner);
  EXPECT_EQ(Words(), Current(red));
  render.EndOverruling(&other);
  // Both have ended, so the red imposed at the start shows again in place of blue. That is index
  // 4, the last one told. The ASM color imposed meanwhile is also still in force.
  EXPECT_EQ(Words(), Current(blue)) << "as without both";
  EXPECT_TRUE(render.ASMColorInheritance());
}

class RenderViews : public RenderTest {
 protected:
  Recorder<QORRender> render{support};
};

TEST_F(RenderViews, AreHandedBackAfterADraw) {
  for (const bool clone : {true, false}) {
    render.SetCloneViewpointAtBeginDraw(clone);
    // AddRef returns the raised count, so one less is the number of references before this
    // question was asked.
    const auto references = [&] {
      const unsigned count = viewpoint.AddRef() - 1;
      viewpoint.Release();
      return count;
    };
    const unsigned before = references();
    QORViewport* const viewport = viewpoint.GetViewport();
    render.BeginDraw(viewpoint);
    // With cloning the render works on a copy, without it on the caller's viewpoint itself. In
    // both cases the references and the viewport must be as before once the draw ends, and the
    // render must hold neither.
    EXPECT_EQ(clone, render.GetViewpoint() != &viewpoint);
    EXPECT_NE(nullptr, render.Get3DViewport());
    EXPECT_EQ(nullptr, render.Get2DViewpoint());
    render.EndDraw(viewpoint);
    EXPECT_EQ(before, references());
    EXPECT_EQ(viewport, viewpoint.GetViewport());
    EXPECT_EQ(nullptr, render.GetViewpoint());
    EXPECT_EQ(nullptr, render.GetViewport());
  }
}

TEST_F(RenderViews, ClippingPlanesDoNotPileUpInTheCallersViewport) {
  float point[] = {0, 0, 0}, normal[] = {1, 0, 0};
  render.SetClippingPlanes(1, point, normal, 0);
  for (const bool clone : {true, false}) {
    render.SetCloneViewpointAtBeginDraw(clone);
    render.BeginDraw(viewpoint);
    const QOR3DViewport& viewport = *render.Get3DViewport();
    // The viewport has 6 planes of its own and 1 clipping plane. In the second round the count
    // would be 8 if the first draw had left its plane behind. The normal points along x, so the
    // point at x = 1 is kept and the one at -1 is cut.
    EXPECT_EQ(7, viewport.GetNbPlanes());
    const float kept[] = {1, 0, 0}, cut[] = {-1, 0, 0};
    EXPECT_TRUE(viewport.IsInside(kept));
    EXPECT_FALSE(viewport.IsInside(cut));
    render.EndDraw(viewpoint);
  }
  EXPECT_EQ(6, static_cast<QOR3DViewport*>(viewpoint.GetViewport())->GetNbPlanes());
}

TEST_F(RenderViews, MoveIntoTheFrameOfAMatrix) {
  render.BeginDraw(viewpoint);
  QOR4x4Matrix matrix(QORMathVectorf(10, 0, 0));
  QORRender* const child = render.PushMatrix(matrix);
  // The frame is moved by 10 along x, so seen from inside it the eye at (0, 0, 100) lies at -10.
  // The parent's viewpoint must not move with it.
  EXPECT_EQ(QORMathPoint(-10, 0, 100), child->Get3DViewpoint()->GetEyePosition());
  EXPECT_EQ(QORMathPoint(0, 0, 100), render.Get3DViewpoint()->GetEyePosition());
  render.PopMatrix(child);
  render.EndDraw(viewpoint);
}

TEST_F(RenderViews, AnswerWithoutAViewpoint) {
  // Outside a draw there is no viewpoint to measure with, so the sizes fall back to fixed values,
  // and the tests for visibility answer 0.
  const QOR3DBoundingSphere sphere(QORMathPointf(0, 0, 0), 1);
  EXPECT_FLOAT_EQ(0.1f, render.Get2DModelCulling());
  EXPECT_FLOAT_EQ(0.1f, render.Get3DModelSag(sphere));
  EXPECT_FLOAT_EQ(2, render.Get3DModelCulling(sphere));
  EXPECT_FLOAT_EQ(1, render.GetPixelFromModelRatio(sphere.GetCenter()));
  EXPECT_EQ(0, render.IsInside(sphere));
  EXPECT_EQ(0, render.IsDrawable(QORGraphicAttributeSet(), sphere, 0));
}

TEST_F(RenderViews, LevelsOfDetailFollowTheSag) {
  class FixedSag : public QORRender {
   public:
    using QORRender::QORRender;
    float Get3DModelSag(const QOR3DBoundingSphere&) const override { return sag; }
    float sag = 0;
  };
  FixedSag fixed(support);
  // Thresholds in rising order. The level is the last one whose threshold does not exceed the sag:
  // 2 lies between 1 and 4, giving level 1, and 9 reaches level 3. A sag below the first threshold
  // still gives level 0.
  const float sags[] = {0, 1, 4, 9};
  const struct {
    float sag;
    int level;
  } cases[] = {{-1, 0}, {0, 0}, {0.5f, 0}, {2, 1}, {5, 2}, {9, 3}};
  for (const auto& [sag, level] : cases) {
    fixed.sag = sag;
    EXPECT_EQ(level, fixed.Get3DLODNumber(QOR3DBoundingSphere(), 4, sags)) << sag;
  }
  support.SetOGLRenderDrawMode(1 | 7 << 12);
  EXPECT_EQ(3, fixed.Get3DLODNumber(QOR3DBoundingSphere(), 4, sags));
}

TEST(QORRender, A2DModeLastsUntilTheLastUnlock) {
  QORRender render(*new QORSupport(10, 10, nullptr));
  render.Set2DModeState(-1);
  // The first state stays while it is locked: the 5 is not taken over, but this call still counts,
  // so two unlocks are needed before the state is 0.
  render.Set2DModeState(5);
  EXPECT_EQ(-1, render.Get2DModeState());
  render.Unlock2DMode();
  EXPECT_EQ(-1, render.Get2DModeState());
  render.Unlock2DMode();
  EXPECT_EQ(0, render.Get2DModeState());
  render.GetSupport()->Release();
}

TEST(QORRender, APrimitiveOfASetIsDrawnWithItsBufferAndMaterial) {
  class LineRender : public QORRender {
   public:
    using QORRender::QORRender;
    // Records the buffer and material in force at the moment a line is drawn, which is the only
    // time the set's choice can be seen.
    void DrawQORViz3DLine(QORViz3DLine*) override {
      buffers.push_back(GetCurrentVertexBuffer());
      materials.push_back(GetCurrentMaterial());
    }
    std::vector<QORVizVertexBuffer*> buffers;
    std::vector<QORGraphicMaterial*> materials;
  };
  class Lines : public QORVizPrimitiveSet {
   public:
    Lines(QORVizPrimitive** lines, QORVizVertexBuffer* buffer, QORGraphicMaterial* material)
        : QORVizPrimitiveSet(3, lines, QORVizWireEdge, 0), _buffer(buffer), _material(material) {}
    QORVizVertexBuffer* GetVertexBuffer(unsigned index) override { return index == 1 ? _buffer : nullptr; }
    QORGraphicMaterial* GetGraphicMaterial(unsigned index) override {
      return index == 2 ? _material : nullptr;
    }

   private:
    QORVizVertexBuffer* const _buffer;
    QORGraphicMaterial* const _material;
  };
  class Buffer : public QORViz3DFaceVertexBuffer {};
  auto* const support = new QORSupport(10, 10, nullptr);
  QORVizVertexBuffer* const buffer = new Buffer;
  QORGraphicMaterial* const material = new QORGraphicMaterial;
  auto* const line = new QORViz3DLine;
  auto** const array = static_cast<QORVizPrimitive**>(std::malloc(3 * sizeof(QORVizPrimitive*)));
  // The same line stands in all three places, so differences between the records come from the
  // set's index alone.
  std::fill_n(array, 3, line);
  Lines lines(array, buffer, material);
  LineRender render(*support);
  // A null set must be accepted and draw nothing; the records below have just the three entries of
  // the real set.
  render.DrawPrimitiveSet(nullptr);
  render.DrawPrimitiveSet(&lines);
  // The set gives a buffer only for index 1. The null returned for index 2 does not clear it, so
  // the third line is drawn with the buffer of the second.
  EXPECT_EQ((std::vector<QORVizVertexBuffer*>{nullptr, buffer, buffer}), render.buffers);
  EXPECT_EQ((std::vector<QORGraphicMaterial*>{nullptr, nullptr, material}), render.materials);
  line->Release();
  material->Release();
  buffer->Release();
  support->Release();
}

}  // namespace
