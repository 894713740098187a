/*
 * Compares the images that VisTextServices makes from texts with the pixels of a frame that draws
 * the same text. Both are reduced to their marks relative to the first one, so margins and
 * position don't matter. The images belong to the caller, and failing calls must leave an empty
 * list or a null image behind.
 */
#include <gtest/gtest.h>

#include "Image/QORPixelImage.h"
#include "System/QORHolder.h"
#include "geometry/QOR4x4Matrix.h"
#include "primitives/QOR3DAnnotationTextGP.h"
#include "primitives/QORCharacterFont.h"
#include "primitives/QORFreeTypeTextGP.h"
#include "primitives/VisTextServices.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"
#include "support/FontEnvironment.h"
#include "support/ReportCapture.h"
#include "support/Stage.h"
#include "support/TextFormat.h"
#include "twod/QOR2DAnnotationTextGP.h"

namespace {

// The pixels that aren't black, from the top down, counted from the first of them.
struct Marks {
  // The first mark sets the origin for the rest, so pixels have to be added row by row from the
  // top on both sides of a comparison.
  void Add(int x, int y, int value) {
    if (value == 0) return;
    if (values.empty()) first = {x, y};
    values[{x - first.first, y - first.second}] = value;
  }

  std::pair<int, int> first;
  std::map<std::pair<int, int>, int> values;
};

void ExpectAsDrawn(const QORPixelImage& image, QOR3DRep* rep) {
  Stage stage;
  stage.Add(rep);
  stage.Draw();
  Marks drawn, made;
  for (int y = 0; y < Stage::Height; ++y)
    for (int x = 0; x < Stage::Width; ++x) drawn.Add(x, y, stage.At(x, y) >> 24);
  int width, height;
  image.GetSize(width, height);
  // Rows of the image are stored from the bottom up, hence height - 1 - y.
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) made.Add(x, y, image.GetPixelsToRead()[(height - 1 - y) * width + x]);
  // Two blank pictures would agree, so a fair number of marks is required first.
  ASSERT_GT(drawn.values.size(), 50u);
  // A place missing on the other side reads as 0, like black. Comparing both ways finds marks that
  // just one side has.
  for (const auto& [place, value] : drawn.values) ASSERT_NEAR(made.values[place], value, 2);
  for (const auto& [place, value] : made.values) ASSERT_NEAR(drawn.values[place], value, 2);
}

TEST(VisTextServices, AnAnnotationComesInEveryFontAsAFrameDrawsIt) {
  const QORHolder<QOR3DAnnotationTextGP> text(
      new QOR3DAnnotationTextGP({}, "Hffjg To.", BOTTOMLEFT, 0, 0, 0));
  list<QORPixelImage> images;
  ASSERT_EQ(VisTextServices::Get3DAnnotationImages(text.get(), images), S_OK);
  ASSERT_EQ(images.Size(), QORCharacterFont::Styles * QORCharacterFont::Sizes - 1);
  for (const auto& [style, size] : {std::pair(0, 5), {3, 7}}) {
    text->SetAnnotationTextFont(style, size);
    // Sizes count from 1 and the list leaves out the very first font, hence - 2. Style 0 with size
    // 5 is image 3.
    ExpectAsDrawn(*images[style * QORCharacterFont::Sizes + size - 2],
                  MakeRep(new QOR3DAnnotationTextGP(*text), LineLook(0xFFFFFFFF)));
  }
  for (int i = 0; i < images.Size(); ++i) images[i]->Release();

  const QORHolder<QOR2DAnnotationTextGP> empty(new QOR2DAnnotationTextGP({}, "", BOTTOMLEFT, 0, 0));
  // The list still holds the released pointers, which a failing call has to clear.
  EXPECT_EQ(VisTextServices::Get2DAnnotationImages(empty.get(), images), E_FAIL);
  EXPECT_EQ(images.Size(), 0);
  EXPECT_EQ(VisTextServices::Get3DAnnotationImages(nullptr, images), E_FAIL);
}

TEST(VisTextServices, ATextureTextComesAsAFrameDrawsIt) {
  const FontEnvironment fonts(true);
  const auto format =
      GetTextFormat("DejaVu Sans", 20, QORFreeType::FontWeightNormal, QORFreeType::FormatHint2D);
  auto* const text = new QORFreeTypeTextGP({}, "Tfjg AV", format.get());
  QORPixelImage* image;
  int width = 0, height = 0;
  ASSERT_EQ(VisTextServices::GetFreeTypeTextGPImages(text, image, width, height), S_OK);
  EXPECT_GT(width, 2 * height);
  EXPECT_GE(height, 20);
  // Shrinks the text so that one of its units covers one pixel of the stage, the scale at which
  // the image is made.
  constexpr double Scale = 1. / Stage::PixelsPerUnit;
  const double values[] = {Scale, 0, 0, 0, 0, Scale, 0, 0, 0, 0, Scale, 0, 0, 0, 0, 1};
  // The holder releases the image once the comparison is over, so image points to nothing usable
  // until the next call sets it to null.
  ExpectAsDrawn(*QORHolder<QORPixelImage>(image),
                MakeBag(QOR4x4Matrix(values), MakeRep(text, LineLook(0xFFFFFFFF))));

  const QORHolder<QORFreeTypeTextGP> empty(new QORFreeTypeTextGP({}, "", format.get()));
  EXPECT_EQ(VisTextServices::GetFreeTypeTextGPImages(empty.get(), image, width, height), E_FAIL);
  EXPECT_FALSE(image);
  ReportCapture reports;
  EXPECT_EQ(VisTextServices::GetFreeTypeTextGPImages(nullptr, image, width, height), E_FAIL);
  EXPECT_EQ(reports.Texts(), std::vector<std::string>{"iGP"});
}

}  // namespace
