/*
 * Draws texts of a Type 1 font into pictures, either as a list with an entry for each glyph or as
 * one picture of the whole text. Show computes attributes and box, then calls Show2DText with the
 * mode and the rendering information that the test filled in. The box stays in the fixture, where
 * the size of the picture can be compared with it.
 */
#include <gmock/gmock.h>

#include "Image/QORPixelImage.h"
#include "fonts/QOR2DGeomText.h"
#include "support/FontEnvironment.h"
#include "support/Stage.h"

namespace {

// A text of a Type 1 font, whose characters are drawn into pictures.
class TextPixmap : public testing::Test {
 protected:
  TextPixmap() : environment(true), font(QORFont::sGetFont("NimbusSans-Regular.pfb", 0xFFFFFFFF, false)) {}

  // Replaces attributes and box at each call, so a test has to look at box before it shows another
  // text.
  void* Show(int mode, const QORUnicodeString& text, PixmapRenderingInformationType info) {
    const float position[] = {0, 0};
    QORFont::sComputeGeomAttributeSet(attributes, position, text, 1, 0, 3, 1, font, 0, 0, 0, 1, 0, 0,
                                      0xFFFFFFFF);
    font->Compute2DGeomTextBoundingBox(text, attributes, box);
    return font->Show2DText(mode, &info, text.GetLengthInChar(), text.ConvertToUCChar(), attributes, box);
  }

  FontEnvironment environment;
  QORFont* const font;
  QOR2DGeomTextAttributeSet attributes;
  QOR2DGeomTextBoundingBox box;
};

TEST_F(TextPixmap, ListLeadsFromGlyphToGlyph) {
  ASSERT_TRUE(font);
  PixmapRenderingInformationType info;
  info.pixelFactor = 20;
  const auto* const list = static_cast<QOR2DGeomTextPixmapList*>(Show(1, "HIH", info));
  ASSERT_TRUE(list);
  ASSERT_EQ(list->count, 3);
  EXPECT_GT(list->entries[0].offsetX, 0);
  EXPECT_GT(list->entries[0].offsetX, list->entries[1].offsetX) << "H is wider than I";
  // An offset is the step to the following glyph, and the last one has none.
  EXPECT_EQ(list->entries[2].offsetX, 0);
}

TEST_F(TextPixmap, OnePictureOfAWholeText) {
  ASSERT_TRUE(font);
  Stage stage;
  PixmapRenderingInformationType info;
  info.viewpoint = &stage.GetViewpoint();
  info.width = Stage::Width, info.height = Stage::Height;
  info.pixelFactor = Stage::PixelsPerUnit;
  info.colour[0] = 200;
  const auto* const pixmap = static_cast<QOR2DGeomTextPixmap*>(Show(3, "HI", info));
  ASSERT_TRUE(pixmap);
  int width, height;
  pixmap->image->GetSize(width, height);
  EXPECT_NEAR(width, box.length * Stage::PixelsPerUnit, 2);
  EXPECT_NEAR(height, box.thickness * Stage::PixelsPerUnit, 2);
  const unsigned char* const pixels = pixmap->image->GetPixelsToRead();
  int covered = 0;
  // A pixel counts if its fourth byte, the coverage, is above half and its first has the 200 set
  // in info.colour. Letters should cover between an eighth and a half of the picture.
  for (int i = 0; i < width * height; ++i) covered += pixels[4 * i + 3] > 128 && pixels[4 * i] == 200;
  EXPECT_GT(covered, width * height / 8);
  EXPECT_LT(covered, width * height / 2);

  const auto* const empty = static_cast<QOR2DGeomTextPixmap*>(Show(3, "", info));
  EXPECT_EQ(empty->anchorX, 0.5f);
}

}  // namespace
