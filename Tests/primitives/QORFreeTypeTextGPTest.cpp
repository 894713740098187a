/*
 * Makes texts from a system font and checks their quads, boxes and drawn pixels. Make builds a
 * text at (3, 4, 5), Get copies its corners and texture coordinates in a chosen layout, and
 * DrawText renders it on a stage and sums the covered pixels. All texts share the font manager
 * with its atlas and options, so one text can change the texture coordinates of another, and a
 * test that changes the options has to put them back.
 */
#include <gmock/gmock.h>
#include <numeric>
#include <thread>

#include "PrimitiveSupport.h"
#include "geometry/QOR4x4Matrix.h"
#include "materials/VisMaterialNotifDispatcher.h"
#include "primitives/QORFreeTypeTextGP.h"
#include "reps/QOR3DBagRep.h"
#include "support/FontEnvironment.h"
#include "support/Stage.h"
#include "support/TextFormat.h"
#include "texturefonts/QORFreeTypeFace.h"
#include "texturefonts/QORFreeTypeFontManager.h"
#include "texturefonts/QORFreeTypeTextFormat.h"
#include "texturefonts/QORFreeTypeTextureFont.h"

using namespace QORFreeType;
using Layout = QORFreeTypeTextGP::TessellationFormat;

namespace {

// Red is the top byte and is full here, which lets GetInk read coverage from red alone.
constexpr uint32_t Yellow = 0xFFFF00FF;

class FreeTypeText : public testing::Test {
 protected:
  // The caller owns the returned reference. The format's local reference ends with the call, so
  // the text keeps its own.
  static QORFreeTypeTextGP* Make(const char* text, int size = 20, FormatHint hint = FormatHint2D) {
    const auto format = GetTextFormat("DejaVu Sans", size, FontWeightNormal, hint);
    return new QORFreeTypeTextGP(QORMathPointf(3, 4, 5), text, format.get());
  }

  struct Geometry {
    HRESULT result;
    unsigned vertexCount = 0;
    std::vector<float> positions, uvs;
    Layout layout;
  };
  // Copies the arrays, so that a later change to the text or the atlas leaves an earlier result to
  // compare with. The layout goes in as a wish and comes back as the one used: Any turns into
  // Quads2D.
  static Geometry Get(const QORFreeTypeTextGP& gp, Layout layout) {
    int first;
    unsigned vertexCount, positionSize, uvSize;
    const float *positions, *uvs;
    const HRESULT result = gp.Get(first, positions, vertexCount, positionSize, uvs, uvSize, layout, 0);
    // On failure the pointers may not be set, so nothing is read through them.
    if (FAILED(result)) return {result, 0, {}, {}, layout};
    return {result, vertexCount, {positions, positions + positionSize}, {uvs, uvs + uvSize}, layout};
  }

  const FontEnvironment environment{true};
};

// For the data-race checks: there are more sizes than faces are kept open.
TEST_F(FreeTypeText, ManyThreadsMakeAndMeasureThem) {
  const auto work = [](int smallest) {
    for (int size = smallest; size < 120; ++size) {
      const Held<QORFreeTypeTextGP> gp(Make("Größe", size));
      QORMathPointf low, high;
      gp->GetBoundingBox(low, high);
      EXPECT_GT(high.x, low.x + static_cast<float>(size));
      if (size < 20) {
        // Five letters with four corners each; the text has seven bytes in UTF-8, so this also
        // shows that letters are counted, not bytes.
        EXPECT_EQ(Get(*gp, Layout::Any).vertexCount, 20u);
      }
    }
  };
  // Both threads are joined as they go out of scope, before the fixture is torn down. Their sizes
  // overlap from 12 on, so they ask for the same fonts.
  const std::jthread one(work, 10), other(work, 12);
}

// Hosts are told of new ones, and texts hold a lock.
TEST_F(FreeTypeText, NeedNoMaterials) {
  struct Host : VisMaterialNotifDispatcher::Subscriber {
    void OnMaterialCreated(QORGraphicMaterial*) override { ++count; }
    int count = 0;
  } host;
  host.SubscribeForAllMaterialUpdates();
  // Drops what earlier texts left behind, so that the new one has to build its resources while the
  // host listens.
  QORFreeTypeFontManager::Get().ReleaseRenderingResources();
  const Held<QORFreeTypeTextGP> gp(Make("Note"));
  EXPECT_TRUE(gp->GetTextureFont());
  EXPECT_EQ(host.count, 0);
}

TEST_F(FreeTypeText, LayoutsShowTheSameQuads) {
  const Held<QORFreeTypeTextGP> gp(Make("Two"));
  const Geometry quads = Get(*gp, Layout::Any);
  EXPECT_EQ(quads.layout, Layout::Quads2D);
  const struct {
    Layout layout;
    unsigned dimension;
    // Corners run around each quad. Triangles split it along 1 and 3; a strip goes 0 1 3 2 and
    // repeats 2 and 4, which makes triangles without area between the letters.
    std::vector<unsigned> corners;  // of the first two quads
  } cases[] = {{Layout::Quads2D, 2, {0, 1, 2, 3, 4, 5, 6, 7}},
               {Layout::Triangles2D, 2, {0, 1, 3, 3, 1, 2, 4, 5, 7, 7, 5, 6}},
               {Layout::Strip2D, 2, {0, 1, 3, 2, 2, 4, 4, 5, 7, 6}},
               {Layout::Quads3D, 3, {0, 1, 2, 3, 4, 5, 6, 7}},
               {Layout::Triangles3D, 3, {0, 1, 3, 3, 1, 2, 4, 5, 7, 7, 5, 6}},
               {Layout::Strip3D, 3, {0, 1, 3, 2, 2, 4, 4, 5, 7, 6}}};
  for (const auto& sample : cases) {
    SCOPED_TRACE(sample.layout);
    const Geometry geometry = Get(*gp, sample.layout);
    ASSERT_EQ(geometry.result, S_OK);
    const bool isStrip = sample.corners.size() == 10;
    // The table covers two of the three letters. Quads need 8 * 3 / 2 = 12 vertices and triangles
    // 12 * 3 / 2 = 18; a strip needs 3 * 4 corners and 2 * 2 repeats, 16.
    const unsigned count = isStrip ? 16 : static_cast<unsigned>(sample.corners.size()) * 3 / 2;
    ASSERT_EQ(geometry.vertexCount, count);
    ASSERT_EQ(geometry.positions.size(), count * sample.dimension);
    ASSERT_EQ(geometry.uvs.size(), count * 2);
    for (size_t i = 0; i < sample.corners.size(); ++i)
      for (size_t axis = 0; axis < 2; ++axis) {
        const size_t corner = 2 * sample.corners[i] + axis;
        EXPECT_EQ(geometry.positions[i * sample.dimension + axis], quads.positions[corner]);
        EXPECT_EQ(geometry.uvs[2 * i + axis], quads.uvs[corner]);
      }
    // In 3D the third float is the z of the text's position.
    EXPECT_TRUE(sample.dimension == 2 || geometry.positions[2] == 5);
  }
  // 7 is none of the layouts and must be refused.
  EXPECT_TRUE(FAILED(Get(*gp, static_cast<Layout>(7)).result));
  const Held<QORFreeTypeTextGP> empty(Make(""));
  // A strip of n letters has 6n - 2 vertices, which would fall below zero for an empty text.
  EXPECT_EQ(Get(*empty, Layout::Strip3D).vertexCount, 0u);
}

TEST_F(FreeTypeText, FollowsItsAtlas) {
  const Held<QORFreeTypeTextGP> gp(Make("Atlas", 30));
  const Geometry before = Get(*gp, Layout::Quads2D);
  // Larger letters need the room.
  const Held<QORFreeTypeTextGP> other(Make("ABCDEFGHIJKLMNOPQRSTUVWXYZ", 200));
  ASSERT_EQ(Get(*other, Layout::Quads2D).result, S_OK);
  // Texture coordinates depend on the atlas, so they must be fetched again after other texts were
  // added. Positions don't depend on it.
  EXPECT_NE(Get(*gp, Layout::Quads2D).uvs, before.uvs);
  EXPECT_EQ(Get(*gp, Layout::Quads2D).positions, before.positions);
}

TEST_F(FreeTypeText, FollowsTheLookOfAllTexts) {
  const Held<QORFreeTypeTextGP> gp(Make("Two", 23));
  const Geometry before = Get(*gp, Layout::Quads2D);
  QORFreeTypeFontManager& manager = QORFreeTypeFontManager::Get();
  FaceOptions options;
  RenderMode mode;
  manager.GetGlobalFontOptions(FormatHint2D, options, mode);
  manager.SetGlobalFontOptions(FormatHint2D, options, RenderSubpixelLight);
  // The text has to move to a texture font that fits the new options without being told.
  EXPECT_TRUE(gp->GetTextureFont()->IsFormatCompatible(gp->GetTextFormat()));
  EXPECT_THAT(Get(*gp, Layout::Quads2D).positions,
              testing::Pointwise(testing::FloatNear(3), before.positions));
  // The manager outlives this test, so the former mode has to return; the positions then match
  // exactly.
  manager.SetGlobalFontOptions(FormatHint2D, options, mode);
  EXPECT_EQ(Get(*gp, Layout::Quads2D).positions, before.positions);
}

TEST_F(FreeTypeText, BoxHoldsTheText) {
  for (int orientation = 0; orientation < 4; ++orientation) {
    SCOPED_TRACE(orientation);
    const Held<QORFreeTypeTextGP> gp(Make("Ag|"));
    gp->SetOrientation(orientation);
    QORMathPointf low, high;
    gp->GetBoundingBox(low, high);
    // Drawing fixes the places of the letters.
    Stage stage;
    // The rep takes over one reference, and gp gives up another at the end.
    gp->AddRef();
    stage.Add(MakeRep(gp.get(), LineLook(Yellow)));
    stage.Draw();
    QORMathPointf drawnLow, drawnHigh;
    gp->GetBoundingBox(drawnLow, drawnHigh);
    // The box must be right before the first drawing, when the letters aren't placed yet, and not
    // move afterwards.
    EXPECT_EQ(low, drawnLow);
    EXPECT_EQ(high, drawnHigh);
    const std::vector<float> positions = Get(*gp, Layout::Quads2D).positions;
    for (size_t i = 0; i < positions.size(); i += 2) {
      // One unit of slack on each side; positions come in pairs of x and y.
      EXPECT_GE(positions[i], low.x - 1);
      EXPECT_LE(positions[i], high.x + 1);
      EXPECT_GE(positions[i + 1], low.y - 1);
      EXPECT_LE(positions[i + 1], high.y + 1);
    }
  }
  const Held<QORFreeTypeTextGP> gp(Make("Ag|"));
  gp->SetInvertFlag(1);
  gp->SetUseInvertFlag(1);
  QORMathPointf low, high;
  gp->GetBoundingBox(low, high);
  // With y inverted the corners swap in height, so low is above high.
  EXPECT_LT(high.y, low.y);
  gp->SetOrientation(5);
  // Orientations run from 0 to 3; others fall back to 0.
  EXPECT_EQ(gp->GetOrientation(), 0);
}

struct Ink {
  double total = 0;  // pixels
  int partial = 0;   // how many are covered in part
};

Ink GetInk(const Stage& stage) {
  Ink ink;
  for (const uint32_t pixel : stage.GetPixels()) {
    const uint32_t red = pixel >> 24;
    // A pixel counts by its share: red 51 adds 0.2. The background must have no red, or it would
    // count too.
    ink.total += red / 255.0;
    ink.partial += red != 0 && red != 255;
  }
  return ink;
}

// Takes over the reference to the text. The scale says how large one unit of the text is on the
// stage, and the shift moves it left and down from the centre.
Ink DrawText(QORFreeTypeTextGP* gp, QORProjectionType projection, float scale) {
  Stage stage(projection);
  const QOR4x4Matrix matrix(QORMathVectorf(scale, 0, 0), QORMathVectorf(0, scale, 0),
                            QORMathVectorf(0, 0, scale), QORMathVectorf(-1.5f, -1.4f, 0));
  stage.Add(MakeBag(matrix, MakeRep(gp, LineLook(Yellow))));
  stage.Draw();
  return GetInk(stage);
}

TEST_F(FreeTypeText, LettersLieOnThePixels) {
  // At this scale one unit of the text covers one pixel.
  constexpr float pixel = 1.0f / Stage::PixelsPerUnit;
  QORFreeTypeTextGP* const gp = Make("g", 24);
  const QORFreeTypeFace& face = *gp->GetTextFormat()->GetFace();
  ImageMetrics metrics;
  face.GetGlyphMetrics(u'g', &metrics);
  std::vector<unsigned char> picture(static_cast<size_t>(metrics.width * metrics.height));
  face.GetBitmap(u'g', picture.data(), picture.size());
  // The glyph's own bitmap has a byte per pixel, so the sum over 255 is the ink expected on the
  // stage.
  const double expected = std::accumulate(picture.begin(), picture.end(), 0) / 255.0;
  EXPECT_NEAR(DrawText(gp, QORProjectionParallel, pixel).total, expected, 0.5);
  // Nearly as large, it is drawn otherwise.
  EXPECT_NEAR(DrawText(Make("g", 24), QORProjectionParallel, 1.001f * pixel).total, expected,
              0.02 * expected);

  QORFreeTypeTextGP* const outlined = Make("g", 24);
  constexpr float red[] = {1, 0, 0, 1};
  outlined->SetOutline(1);
  outlined->SetOutlineRadius(16);
  outlined->SetOutlineColor(red);
  // The outline is red, so it adds to the ink that GetInk sees.
  EXPECT_GT(DrawText(outlined, QORProjectionParallel, pixel).total, 1.5 * expected);
}

TEST_F(FreeTypeText, DistancesStaySharp) {
  const auto draw = [](FormatHint hint, float scale) {
    return DrawText(Make("H", 24, hint), QORProjectionPerspective, scale);
  };
  // Seven times as large as the texture.
  const Ink sharp = draw(FormatHint3DAlphaTested, 0.14f), soft = draw(FormatHint3D, 0.14f);
  // Both ways cover the same area, but the alpha-tested one has less than a quarter of the
  // half-covered pixels.
  EXPECT_NEAR(sharp.total, soft.total, 0.01 * soft.total);
  EXPECT_LT(4 * sharp.partial, soft.partial);
  EXPECT_LT(sharp.partial, 800) << "one pixel at the edge";
  // In its own size, and smaller.
  for (const float scale : {0.02f, 0.013f, 0.007f}) {
    const double plain = draw(FormatHint3D, scale).total;
    // Ink grows with the square of the scale: at 0.02, a seventh of 0.14, a 49th of it is
    // expected.
    EXPECT_NEAR(plain, soft.total * (scale * scale) / (0.14 * 0.14), 0.15 * plain);
    EXPECT_NEAR(draw(FormatHint3DAlphaTested, scale).total, plain, 0.15 * plain);
  }
}

}  // namespace
