// Texts, arrows, plane symbols and pictures, which draw themselves for the view of the moment.
#include <cmath>
#include <cstdlib>
#include <gtest/gtest.h>
#include <utility>
#include <vector>

#include "Image/QORPixelImage.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "geometry/QORViewport.h"
#include "mesh/QORViz3DFixedPlan.h"
#include "primitives/PrimitiveSupport.h"
#include "primitives/QOR3DAnnotationTextGP.h"
#include "primitives/QOR3DArrowGP.h"
#include "primitives/QOR3DFixedArrowGP.h"
#include "primitives/QOR3DFixedPlanGP.h"
#include "primitives/QOR3DImagePixelGP.h"
#include "primitives/QORCharacterFont.h"
#include "render/QORRepRender.h"
#include "support/OwnProcess.h"
#include "support/QORFallbackSupport.h"
#include "support/Stage.h"
#include "twod/ConvertRTL.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

constexpr int Version = 210042210;

// Keeps what reaches it. The viewpoint looks down on the origin along -z.
class Probe : public QORRender {
 public:
  // The zoom multiplies the one that the viewpoint starts with, so 2 shows the model twice as
  // large as the default. Drawing begins here, and thus a probe is ready for primitives as soon as
  // it exists.
  explicit Probe(float zoom = 1)
      : QORRender(QORFallbackSupport::GetInstance()),
        _viewpoint(new QOR3DViewpoint(QORMathPointf(0, 0, 10), QORMathDirectionf(0, 0, -1),
                                      QORMathDirectionf(0, 1, 0), 0.1f, 100, QORProjectionParallel, 10)) {
    _viewpoint->SetZoom(_viewpoint->GetZoom() * zoom);
    BeginDraw(*_viewpoint);
  }
  // The drawing has to end before the viewpoint is released, because EndDraw still uses it.
  ~Probe() override {
    EndDraw(*_viewpoint);
    _viewpoint->Release();
  }

  // Returning the probe lets a test show a primitive and read the result in one expression, even
  // on a temporary. Results aren't cleared between calls.
  Probe& Show(QORDynamicGP& gp) {
    gp.ImmediateDraw(*this, GetViewpoint(), GetViewport());
    return *this;
  }
  // The points are packed as x, y, z, and count is the number of points, not of floats. Further
  // calls append to line, so a test that shows two primitives on one probe has to clear it in
  // between.
  void ImmediateDraw3DLine(const float* points, int count, int, TessFlag) override {
    for (int i = 0; i < count; ++i) line.emplace_back(points[3 * i], points[3 * i + 1], points[3 * i + 2]);
  }
  // A later text replaces an earlier one. The font is read from the static inside the call,
  // because an annotation sets it just for the time of its drawing.
  void ImmediateDraw3DAnnotationText(const float* position, const QORUnicodeString& shown,
                                     QORAnchorPoint shownAnchor, float, int) override {
    at = QORMathPointf(position[0], position[1], position[2]);
    text = shown;
    anchor = shownAnchor;
    font = QORCharacterFont::_currentFont;
  }

  std::vector<QORMathPointf> line;
  QORMathPointf at;
  QORUnicodeString text;
  QORAnchorPoint anchor = BOTTOMLEFT;
  unsigned font = 0;

 private:
  QOR3DViewpoint* const _viewpoint;
};

}  // namespace

TEST(Symbols, ArrowsInTheModel) {
  const Held<QOR3DArrowGP> arrow(new QOR3DArrowGP(QORMathPointf(), QORMathDirectionf(1, 0, 0), 30, 10, 5));
  arrow->AssociateText("x");
  Probe probe;
  probe.Show(*arrow);
  // The offset 5 moves the whole arrow: the tail lies at 5 and the tip at 5 + 30 = 35. The head
  // begins 10 before the tip, at 25, and reaches 2 to either side. The line runs along the shaft,
  // then round the head and back to its base.
  EXPECT_EQ(probe.line, (std::vector<QORMathPointf>{
                            {5, 0, 0}, {25, 0, 0}, {25, 2, 0}, {35, 0, 0}, {25, -2, 0}, {25, 0, 0}}));
  EXPECT_EQ(probe.at, QORMathPointf(25, 6, 0));
  EXPECT_EQ(probe.text, "x");

  // This arrow runs along the line of sight, where its shaft would shrink to a point, so no line
  // may arrive.
  const Held<QOR3DArrowGP> seenFromTheTip(
      new QOR3DArrowGP(QORMathPointf(), QORMathDirectionf(0, 0, 1), 30, 10, 0));
  EXPECT_TRUE(Probe().Show(*seenFromTheTip).line.empty());

  QORMathPointf origin;
  QORMathDirectionf direction;
  QORMathVectorf side;
  int length, head, offset;
  char* label = nullptr;
  const Held<QOR3DArrowGP> read(new QOR3DArrowGP);
  EXPECT_TRUE(Restore(*arrow, *read, Version));
  read->Get(origin, direction, side, length, head, offset, label);
  EXPECT_EQ(length, 30);
  EXPECT_EQ(head, 10);
  EXPECT_STREQ(label, "x");
  // Get hands the label over to the caller, who frees it with free.
  std::free(label);
}

TEST(Symbols, LabelsBeginBesideTheHead) {
  for (const QORMathDirectionf direction : {QORMathDirectionf(1, 0, 0), {0, 1, 0}, {-1, 0, 0}, {0, -1, 0}}) {
    const Held<QOR3DFixedArrowGP> arrow(new QOR3DFixedArrowGP(QORMathPointf(), direction, 24, 5, 0));
    arrow->AssociateUCText("label");
    Probe probe;
    probe.Show(*arrow);
    const float mm = probe.GetMMFromModelRatio(QORMathPointf());
    // The direction turned a quarter to the left as the probe sees it: (1, 0, 0) gives (0, 1, 0).
    const QORMathVectorf left(-direction.y, direction.x, 0);
    EXPECT_EQ(probe.anchor, BASELEFT);
    // The head begins at 24 - 5 = 19 mm, and the label stands 3 mm to the left of that place. For
    // the direction (1, 0, 0) this is (19, 3) times mm. The tolerance is scaled too, so it stays a
    // thousandth of a millimetre.
    EXPECT_NEAR(probe.at.DistanceTo(QORMathPointf() + (direction * 19 + left * 3) * mm), 0, 1e-3 * mm);
  }
}

TEST(Symbols, KeepTheirSizeInMillimetres) {
  const Held<QOR3DFixedArrowGP> arrow(new QOR3DFixedArrowGP(
      QORMathPointf(1, 2, 0), QORMathDirectionf(1, 0, 0), QORMathDirectionf(0, 1, 0), 24));
  const Held<QOR3DFixedPlanGP> plan(new QOR3DFixedPlanGP(QORMathPointf(1, 2, 0), QORMathDirectionf(1, 0, 0),
                                                         QORMathDirectionf(0, 1, 0), 10));
  for (const float zoom : {1.f, 2.f}) {
    Probe probe(zoom);
    // Model units per millimetre, which change with the zoom. Taking them at the origin is enough
    // for symbols at (1, 2, 0), since a parallel projection has the same ratio everywhere.
    const float mm = probe.GetMMFromModelRatio(QORMathPointf());
    probe.Show(*arrow);
    // Point 0 is the tail, 1 the base of the head and 3 the tip, as for arrows in the model. No
    // head length was given: a fifth of 24 is 4.8, which is cut to 4.
    EXPECT_NEAR(probe.line[3].x - probe.line[0].x, 24 * mm, 1e-3 * mm);
    EXPECT_NEAR(probe.line[3].x - probe.line[1].x, 4 * mm, 1e-3 * mm)
        << "the head: a fifth, whole millimetres";

    // The probe still holds the points of the arrow, which would spoil both the count and the
    // indices below.
    probe.line.clear();
    probe.Show(*plan);
    ASSERT_EQ(probe.line.size(), 5u);
    // The size 10 is the distance between opposite corners, not the length of a side. Points 0 and
    // 1 share their x, so the first side runs along the second direction.
    EXPECT_NEAR(probe.line[0].DistanceTo(probe.line[2]), 10 * mm, 1e-3 * mm);
    EXPECT_NEAR(probe.line[0].x, probe.line[1].x, 1e-3 * mm) << "the sides lie along the directions";
  }
  plan->SetVisuMode(1);
  EXPECT_EQ(Probe().Show(*plan).line.size(), 3u);
  EXPECT_EQ(plan->DetailCulling(nullptr), 0);

  // The packed form draws the same.
  int owned = 0;
  QORViz3DFixedPlan* const packed = static_cast<QORViz3DFixedPlan*>(plan->GetVizPrimitive(owned));
  Probe probe;
  packed->ImmediateDraw(probe, probe.GetViewpoint(), probe.GetViewport());
  // The packed form was made while the mode was 1, so both sides give the three points of that
  // mode.
  EXPECT_EQ(probe.line, Probe().Show(*plan).line);
  // Back to 0 first, so that the 1 expected below can come from nowhere but the packed form.
  plan->SetVisuMode(0);
  plan->SetVizPrimitive(packed, 0);
  EXPECT_EQ(plan->GetVisuMode(), 1);
}

TEST(Symbols, StreamsOfAllVersionsKeepTheLabel) {
  for (const int version : {Version, Version - 1}) {
    // The offset 7 differs from the default on purpose: reading 0 afterwards shows that the stream
    // leaves it out.
    const Held<QOR3DFixedArrowGP> arrow(
        new QOR3DFixedArrowGP(QORMathPointf(1, 2, 3), QORMathDirectionf(1, 0, 0), 24, 4, 7));
    // Two letters lie outside ASCII, so a label that went through a narrower set of characters
    // would come back changed.
    arrow->AssociateUCText("Größe");
    const Held<QOR3DFixedArrowGP> read(new QOR3DFixedArrowGP);
    EXPECT_TRUE(Restore(*arrow, *read, version));
    QORMathPointf anchor;
    QORMathDirectionf direction;
    QORMathVectorf perpendicular;
    int length, head, offset;
    QORUnicodeString text;
    read->Get(anchor, direction, perpendicular, length, head, offset, text);
    EXPECT_EQ(text, "Größe") << version;
    EXPECT_EQ(offset, 0) << "not written";
  }
}

TEST(Symbols, AnnotationsBringTheirFont) {
  const Held<QOR3DAnnotationTextGP> text(
      new QOR3DAnnotationTextGP(QORMathPointf(1, 2, 3), "日本", TOPRIGHT, 5, 6, 1));
  text->SetAnnotationTextFont(2, 3);
  Probe probe;
  probe.Show(*text);
  EXPECT_EQ(probe.text, "日本");
  EXPECT_EQ(probe.anchor, TOPRIGHT);
  EXPECT_EQ(probe.font, 2u);
  EXPECT_EQ(QORCharacterFont::_currentFont, 0u) << "only while it is drawn";
  EXPECT_EQ(QORCharacterFont::_currentHeight, 0u);

  const Held<QOR3DAnnotationTextGP> read(new QOR3DAnnotationTextGP), empty(new QOR3DAnnotationTextGP);
  EXPECT_TRUE(Restore(*text, *read, Version));
  EXPECT_EQ(read->GetText(), "日本");
  // The target still holds the text of the previous read, so an empty text in the stream has to
  // replace it and not just be skipped.
  EXPECT_TRUE(Restore(*empty, *read, Version));
  EXPECT_TRUE(read->GetText().IsEmpty());
  EXPECT_TRUE(Probe().Show(*read).text.IsEmpty());
}

TEST(Symbols, PicturesAreCopies) {
  QORPixelImage* const bits = new QORPixelImage(8, 4, BILEVEL);
  const Held<QOR3DImagePixelGP> picture(new QOR3DImagePixelGP(QORMathPointf(1, 2, 3), bits, 4, 5));
  // The test gives up its reference before the copy is made, so from here on the image lives by
  // what the primitives hold.
  bits->Release();
  const Held<QOR3DImagePixelGP> copy(new QOR3DImagePixelGP(*picture));
  const float* anchor;
  QORPixelImage* image;
  int offsetX, offsetY, width, height;
  // The image is lent: the caller doesn't release it.
  copy->Get(&anchor, &image, &offsetX, &offsetY);
  ASSERT_TRUE(image);
  image->GetSize(width, height);
  EXPECT_EQ(width, 8);
  EXPECT_EQ(image->GetFormat(), RGBA) << "renders show no bits";
  EXPECT_EQ(offsetY, 5);
}

TEST(Symbols, PicturesOnPaperKeepTheSizeThatTheyHaveOnTheScreen) {
  struct Printer : QORRepRender {
    using QORRepRender::QORRepRender;
    // Answering to this one name is what makes the picture treat the render as paper. Other names
    // get 0, even those of the base classes.
    int IsAKindOf(const char* name) const override { return std::string_view(name) == "QORPrintRender"; }
    // Keeps the pixel sizes alone, as the image needn't outlive the call.
    void ImmediateDraw3DImagePixel(const float*, const QORPixelImage* image, int, int, int) override {
      pixelSize = {image->GetXPixelSize(), image->GetYPixelSize()};
    }
    QORMathVector2Df pixelSize;
  };
  const Held<QORPixelImage> image(new QORPixelImage(8, 4, RGB));
  // Half-way to the eye.
  const Held<QOR3DImagePixelGP> picture(
      new QOR3DImagePixelGP(QORMathPointf(0.3f, 0.2f, 5), image.get(), 0, 0));
  // The expected sizes are in screen pixels at the origin. In a parallel view the depth doesn't
  // matter, which gives 1. In perspective a picture half-way to the eye looks twice as large, so
  // its pixels must be 0.5 in the model to cover the same screen.
  for (const auto& [projection, size] :
       {std::pair(QORProjectionParallel, 1.f), {QORProjectionPerspective, 0.5f}}) {
    Stage stage(projection);
    stage.Add(MakeSquare(0, 0, 0, 1, 0));
    stage.GetViewpoint().CreateViewport(Stage::Width, Stage::Height, 1, 1);
    Printer printer(stage.GetSupport());
    printer.BeginDraw(stage.GetViewpoint());
    picture->ImmediateDraw(printer, printer.GetViewpoint(), printer.GetViewport());
    printer.EndDraw(stage.GetViewpoint());
    EXPECT_NEAR(printer.pixelSize.x * Stage::PixelsPerUnit, size, 1e-3);
    EXPECT_NEAR(printer.pixelSize.y * Stage::PixelsPerUnit, size, 1e-3);
  }
}

TEST(SymbolsDeathTest, ScriptsFromRightToLeftAreTurnedOnDemand) {
  // The Hebrew letters are stored in the order of reading. Drawn from left to right, the two
  // change places while "ab " stays where it is.
  const QORUnicodeString written("ab \u05D0\u05D1"), shown("ab \u05D1\u05D0");
  ExpectWith("RTL_TEXT_SUPPORT", "Visu", [&] { return ConvertRTL(written) == shown; });
  ExpectWith("RTL_TEXT_SUPPORT", "other", [&] { return ConvertRTL(written) == written; });
}

TEST(QORCharacterFont, TellsTheSizeOfAnAnnotationInTheViewerOfItsHost) {
  // Plays the application that owns the viewer. Both overrides answer from the stage and never
  // look into the viewer, so any pointer that isn't null will do for one.
  struct Host : HalvornToVisuFConnectTool {
    Host() { SetNonVisuMode(false); }
    bool GetSupportImpl(QORVizViewer*&, QORSupport*& support) override {
      support = &stage.GetSupport();
      return true;
    }
    bool GetGraphicSizeImpl(QORVizViewer*&, float& width, float& height) override {
      width = Stage::Width, height = Stage::Height;
      return true;
    }
    Stage stage;
  } host;
  const float pixelsPerMM = host.stage.GetSupport().GetMMInSupportUnit();
  const Held<QOR2DViewpoint> sheet(new QOR2DViewpoint(QORMathPoint2Df(), 2));
  const QORUnicodeString text("Hugh");
  // No size is negative, so -1 afterwards shows that the call left the results alone.
  float width = -1, height = -1;
  GetModelSizeOfAnnotation(&text, sheet.get(), width, height);
  EXPECT_EQ(width, -1) << "no viewer";

  sheet->SetViewer(reinterpret_cast<QORVizViewer*>(&host));
  GetModelSizeOfAnnotation(&text, sheet.get(), width, height);
  // The pointer leads to no real viewer, so the sheet carries it just for the measurement.
  sheet->SetViewer(nullptr);
  const QORCharacterFont& font = *host.stage.GetSupport().GetCharacterFont();
  int columns, rows, descent;
  // With no height chosen, the font is the one that fits 5 mm, converted to pixels.
  font.GetStringSize(text, &columns, &rows, &descent, font.GetFontIndex(5 * pixelsPerMM));
  // The results are in model units: times 2, the scale of the sheet, they are millimetres, and
  // times pixelsPerMM pixels. The span is one less than the number of columns or rows.
  EXPECT_NEAR(width * 2 * pixelsPerMM, columns - 1, 1e-2);
  EXPECT_NEAR(height * 2 * pixelsPerMM, rows - 1, 1e-2);
}

TEST(QORCharacterFont, ChoosesTheLargestFontThatFits) {
  const QORCharacterFont& fonts = *QORFallbackSupport::GetInstance().GetCharacterFont();
  // The height of font 3 is an exact fit. Half a pixel less must fall back to 2, as a font may not
  // exceed the height asked for. Beyond the ends the index stays in range: 1000 gives the largest,
  // 6, and 1 the smallest, 0.
  const float pixels = static_cast<float>(fonts.GetFontHeight(3));
  EXPECT_EQ(fonts.GetFontIndex(0), 0);
  EXPECT_EQ(fonts.GetFontIndex(pixels), 3);
  EXPECT_EQ(fonts.GetFontIndex(pixels - 0.5f), 2);
  EXPECT_EQ(fonts.GetFontIndex(1000), 6);
  EXPECT_EQ(fonts.GetFontIndex(1), 0);
  EXPECT_EQ(fonts.GetFontHeight(35), 0);

  EXPECT_EQ(fonts.GetAnnotationFontIndex(0, 1), 0);
  // The second argument divides the height: 2 * pixels / 2 is an exact fit for font 3 again.
  EXPECT_EQ(fonts.GetAnnotationFontIndex(2 * pixels, 2), 3);
  // Where GetFontIndex settles for the smallest font, an annotation is given up as too small. NaN
  // must end here too, although it compares false with every height. A height of 0 isn't too small
  // but gives font 0.
  EXPECT_EQ(fonts.GetAnnotationFontIndex(1, 1), QORCharacterFont::TooSmall);
  EXPECT_EQ(fonts.GetAnnotationFontIndex(NAN, 1), QORCharacterFont::TooSmall);

  QORCharacterFont::_currentFont = 2;
  // Fonts are numbered style by style, so style 2 begins at 2 * Sizes and the size within it is
  // added.
  EXPECT_EQ(fonts.GetFontIndex(pixels), 2 * QORCharacterFont::Sizes + 3);
  EXPECT_EQ(fonts.GetAnnotationFontIndex(1, 1), QORCharacterFont::TooSmall) << "in every style";
  QORCharacterFont::_currentHeight = 10;
  // A chosen height takes the place of the fitted one, so even 1 pixel is no longer too small. The
  // 10 is beyond the largest size and ends at 6.
  EXPECT_EQ(fonts.GetAnnotationFontIndex(1, 1), 2 * QORCharacterFont::Sizes + 6);
  QORCharacterFont::_currentFont = 7;
  EXPECT_EQ(fonts.GetFontIndex(pixels), 6) << "no such style: the first one";
  // The statics outlive the test, and others in the same process count on finding 0.
  QORCharacterFont::_currentFont = QORCharacterFont::_currentHeight = 0;
}
