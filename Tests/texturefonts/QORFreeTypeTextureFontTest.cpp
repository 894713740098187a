/*
 * Checks the way from a text to textured quads: packing rectangles, filling an atlas, turning
 * coverage into distances, tesselating strings and sharing fonts among formats. The first tests
 * use the parts alone. Those on TextureFont tesselate letters of a generated font and compare
 * corners and texels with known numbers, while those on FontManager ask the common manager for
 * installed fonts. Texture fonts can share an atlas, so filling it for one can throw out the
 * glyphs of another, which the atlas token reveals.
 */
#include <cmath>
#include <cstdlib>
#include <gmock/gmock.h>
#include <random>

#include "FreeTypeSupport.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/VisMaterialNotifDispatcher.h"
#include "support/FontEnvironment.h"
#include "texturefonts/QORFreeTypeDistanceTransform.h"
#include "texturefonts/QORFreeTypeFontManager.h"
#include "texturefonts/QORFreeTypeTextFormat.h"
#include "texturefonts/QORFreeTypeTextureFont.h"
#include "texturefonts/QORFreeTypeTextureFontManager.h"
#include "textures/QORTexturePixelImage.h"

using namespace QORFreeType;
using testing::Each;
using testing::ElementsAre;

namespace {

// Keeps its own map of taken pixels and marks each rectangle that the packer accepts, so an
// overlap shows at once. 3000 rectangles of about 110 pixels on average are far more than 256 *
// 256 can hold, so some must be refused, and by then over nine tenths should be used.
TEST(QORVisRectPacker, PlacesNeverOverlap) {
  constexpr int size = 256;
  QORVisRectPacker packer;
  packer.Reset(size, size);
  std::vector<bool> isTaken(size * size);
  std::mt19937 random(3);
  int area = 0;
  for (int i = 0; i < 3000; ++i) {
    const int width = 1 + static_cast<int>(random() % 20), height = 1 + static_cast<int>(random() % 20);
    int place[4];
    if (!packer.Pack(width, height, place)) continue;
    // The place holds x, y, width and height. The rectangle must come back unturned, with the size
    // asked for.
    ASSERT_THAT(place, ElementsAre(testing::Ge(0), testing::Ge(0), width, height));
    ASSERT_LE(place[0] + width, size);
    ASSERT_LE(place[1] + height, size);
    for (int y = place[1]; y < place[1] + height; ++y)
      for (int x = place[0]; x < place[0] + width; ++x) {
        ASSERT_FALSE(isTaken[y * size + x]);
        isTaken[y * size + x] = true;
      }
    area += width * height;
  }
  EXPECT_GT(area, size * size * 9 / 10);
}

TEST(QORFreeTypeTextureAtlas, TellsGenerationsApart) {
  const Held<QORFreeTypeTextureAtlas> atlas(new QORFreeTypeTextureAtlas);
  atlas->SetPaddingX(1);
  atlas->SetPaddingY(1);
  // With one pixel of padding on each side, 254 fills the 256 of the atlas exactly. Not even a
  // single pixel fits after it.
  const std::vector<unsigned char> image(254 * 254, 9);
  float uv[4];
  EXPECT_EQ(atlas->GetGeneration(), 0u);
  EXPECT_EQ(atlas->Pack(image.data(), 254, 254, 0, 0, uv), FontStatusOk);
  EXPECT_THAT(uv, ElementsAre(1 / 256.f, 1 / 256.f, 255 / 256.f, 255 / 256.f));
  EXPECT_EQ(atlas->Pack(image.data(), 1, 1, 0, 0, uv), FontStatusAtlasFull);
  const auto at = [&](int place) { return atlas->GetTexturePixelImage()->GetPixelsToRead()[place]; };
  // Place 256 starts the second row and is padding; 257 is the first pixel of the image.
  EXPECT_EQ(at(256), 0);
  EXPECT_EQ(at(257), 9);
  atlas->SetDimensions(256, 256);
  EXPECT_EQ(atlas->Pack(image.data(), 2, 1, 0, 0, uv), FontStatusOk);
  EXPECT_EQ(atlas->GetGeneration(), 2u);
  // The image of 2 by 1 covers places 257 and 258. Place 259 held a 9 from the large image before,
  // so a 0 proves that the old content is gone.
  EXPECT_EQ(at(259), 0) << "cleared";
  // With the pixels held here, the atlas has to go on with another image instead of writing into
  // this one.
  const auto held = QORHold(atlas->GetTexturePixelImage());
  atlas->SetDimensions(256, 256);
  EXPECT_EQ(atlas->Pack(image.data(), 254, 254, 0, 0, uv), FontStatusOk);
  EXPECT_EQ(at(259), 9);
  EXPECT_EQ(held->GetPixelsToRead()[259], 0) << "who draws from it keeps it";
}

// A disc, as a rasteriser covers its edge.
TEST(QORFreeTypeDistanceTransform, MeasuresFromTheEdge) {
  // Each pixel is tested at 8 by 8 points, and each point within the disc adds 4. A full pixel
  // would reach 256, hence the limit of 255.
  constexpr int size = 40, levels = 16, samples = 8;
  constexpr double middle = size / 2.0, radius = 9.3;
  std::vector<unsigned char> image(size * size);
  for (int i = 0; i < size * size * samples * samples; ++i) {
    const int pixel = i / (samples * samples), sample = i % (samples * samples);
    const double x = pixel % size + (sample % samples + 0.5) / samples - middle;
    const double y = pixel / size + (sample / samples + 0.5) / samples - middle;
    if (std::hypot(x, y) < radius) image[pixel] = static_cast<unsigned char>(std::min(255, image[pixel] + 4));
  }
  QORFreeTypeDistanceTransform transform;
  transform.SetScale(levels);
  // Source and target are the same buffer, so the transform must also work in place.
  transform.Apply(image.data(), size, size, image.data());
  for (int y = 1; y < size - 1; ++y)
    for (int x = 1; x < size - 1; ++x) {
      const double distance = radius - std::hypot(x + 0.5 - middle, y + 0.5 - middle);
      // At 16 levels a pixel, 7 pixels are 112 levels around the edge value of 127. Values from 15
      // to 239 stay clear of the ends of a byte, where distances would be cut off.
      if (std::abs(distance) > 7) continue;
      ASSERT_NEAR((image[y * size + x] - 127.0) / levels, distance, 0.4) << x << " " << y;
    }

  std::vector<unsigned char> empty(size * size);
  // Without an edge there is nothing to measure from, and the whole picture counts as outside.
  transform.Apply(empty.data(), size, size, empty.data());
  EXPECT_THAT(empty, Each(0));
}

// Owns the arrays of the latest tesselation. They are released before the next call and at the end
// of the test, so results that must outlast another Tesselate have to be copied, as GetQuad and
// GetTexels do.
class TextureFont : public testing::Test {
 protected:
  ~TextureFont() override { Free(); }

  HRESULT Tesselate(QORFreeTypeTextureFont& font, const char* text, float x = 0, float y = 0,
                    unsigned char flipY = 0) {
    Free();
    return font.TesselateString2D(text, x, y, nullptr, flipY, nullptr, vertexCount, &positions, &uvs);
  }
  std::vector<float> GetQuad(int number) const {
    // A quad is four corners of x and y, so quad 2 starts at float 16. The number must be below
    // vertexCount / 4.
    return {positions + 8 * number, positions + 8 * number + 8};
  }
  // The texels that a quad shows.
  std::vector<int> GetTexels(const QORFreeTypeTextureFont& font, int number) const {
    int width, height;
    const QORTexturePixelImage& image = *font.GetTexturePixelImage();
    image.GetSize(width, height);
    // Floats 0 and 1 are the first corner, 4 and 5 the one opposite. Rounding undoes the small
    // error of dividing by the atlas size, and a quad without area gives no texels.
    const float* const uv = uvs + 8 * number;
    const auto toTexel = [](float part, int size) {
      return static_cast<int>(std::lround(part * static_cast<float>(size)));
    };
    std::vector<int> texels;
    for (int y = toTexel(uv[1], height); y < toTexel(uv[5], height); ++y)
      for (int x = toTexel(uv[0], width); x < toTexel(uv[4], width); ++x)
        texels.push_back(image.GetPixelsToRead()[y * width + x]);
    return texels;
  }

  unsigned vertexCount = 0;
  float *positions = nullptr, *uvs = nullptr;

 private:
  void Free() {
    std::free(positions);
    std::free(uvs);
  }
};

TEST_F(TextureFont, OneQuadACharacter) {
  const Held<QORFreeTypeFace> face = OpenFace(MakeLetters(), 10);
  const Held<QORFreeTypeTextureFont> font(new QORFreeTypeTextureFont(nullptr, face.get()));
  // The start at 100.5 is put on pixel 100. "g" comes 12 pixels later, at 112, and hangs 2 pixels
  // below 20. The space has a quad too, which makes 3 * 4 vertices.
  ASSERT_EQ(Tesselate(*font, "o g", 100.5f, 20), S_OK);
  ASSERT_EQ(vertexCount, 12u);
  EXPECT_THAT(GetQuad(0), ElementsAre(100, 20, 105, 20, 105, 25, 100, 25));
  EXPECT_THAT(GetQuad(2), ElementsAre(112, 18, 117, 18, 117, 23, 112, 23));
  EXPECT_THAT(GetTexels(*font, 0), Each(255));
  EXPECT_EQ(GetTexels(*font, 0).size(), 25u);
  EXPECT_EQ(GetTexels(*font, 1).size(), 0u);
  // Flipping mirrors the heights at the base line: -2 to 3 becomes 2 to -3.
  ASSERT_EQ(Tesselate(*font, "g", 0, 0, 1), S_OK);
  EXPECT_THAT(GetQuad(0), ElementsAre(0, 2, 5, 2, 5, -3, 0, -3));
  EXPECT_EQ(Tesselate(*font, ""), S_OK);
  EXPECT_EQ(vertexCount, 0u);
}

TEST_F(TextureFont, SubpixelsFillWholePixels) {
  const Held<QORFreeTypeFace> face = OpenFace(MakeLetters(), 10, RenderSubpixelUnhinted);
  const Held<QORFreeTypeTextureFont> font(new QORFreeTypeTextureFont(nullptr, face.get()));
  ASSERT_EQ(Tesselate(*font, "io"), S_OK);
  // The upright covers samples 6 to 8; two more are to spare on each side.
  EXPECT_THAT(GetQuad(0), ElementsAre(1, 0, 4, 0, 4, 7, 1, 7));
  const float texels = (uvs[4] - uvs[0]) * 256;
  EXPECT_FLOAT_EQ(texels, 9);
}

TEST_F(TextureFont, DistancesHaveAMargin) {
  const Held<QORFreeTypeFace> face = OpenFace(MakeLetters(), 20);
  const Held<QORFreeTypeTextFormat> format(new QORFreeTypeTextFormat(face.get()));
  format->SetFormatHint(FormatHint3DAlphaTested);
  const Held<QORFreeTypeTextureFont> font(new QORFreeTypeTextureFont(nullptr, format.get()));
  ASSERT_EQ(Tesselate(*font, "o"), S_OK);
  // The letter is 10 pixels wide, with a margin of 6 on each side for the distances outside it.
  // That makes 22 texels a row.
  EXPECT_THAT(GetQuad(0), ElementsAre(-6, -6, 16, -6, 16, 16, -6, 16));
  const std::vector<int> texels = GetTexels(*font, 0);
  // Counts from the corner of the letter, so negative places lie in the margin.
  const auto at = [&](int x, int y) { return texels[(y + 6) * 22 + x + 6]; };
  EXPECT_GT(at(0, 5), 127);
  EXPECT_LT(at(-1, 5), 128);
  // Two pixels further in are two steps of 16 levels.
  EXPECT_NEAR(at(3, 5) - at(1, 5), 32, 1);

  EXPECT_TRUE(font->IsFormatCompatible(format.get()));
  // The format follows its face to the new size, while the texture font stays with the one it was
  // made for.
  face->SetPixelSize(21);
  EXPECT_FALSE(font->IsFormatCompatible(format.get()));
}

// "o" takes 20 by 20 pixels in the small face and 30 by 30 in the large one. An atlas of 32 holds
// either but not both, so the second text empties it. Two squares of 20 don't fit side by side or
// one above the other, so "oig" can't be helped by emptying and the atlas must grow.
TEST_F(TextureFont, FullAtlasIsEmptiedOrGrows) {
  const Held<QORFreeTypeTextureAtlas> atlas(new QORFreeTypeTextureAtlas(32, 32));
  const Held<QORFreeTypeFace> small = OpenFace(MakeLetters(), 40), large = OpenFace(MakeLetters(), 60);
  const Held<QORFreeTypeTextureFont> first(new QORFreeTypeTextureFont(atlas.get(), small.get()));
  const Held<QORFreeTypeTextureFont> second(new QORFreeTypeTextureFont(atlas.get(), large.get()));
  ASSERT_EQ(Tesselate(*first, "o"), S_OK);
  const unsigned token = first->GetAtlasTextureToken();
  ASSERT_EQ(Tesselate(*second, "o"), S_OK) << "needs the whole atlas";
  // A changed token tells the holder of earlier quads that their texture places are no longer
  // valid.
  EXPECT_NE(first->GetAtlasTextureToken(), token);
  EXPECT_EQ(GetTexels(*second, 0), std::vector<int>(900, 255));
  ASSERT_EQ(Tesselate(*first, "oig"), S_OK) << "needs more than there is";
  EXPECT_GT(atlas->Width(), 32);
  EXPECT_EQ(GetTexels(*first, 0), std::vector<int>(400, 255));
  EXPECT_EQ(GetTexels(*first, 2), std::vector<int>(400, 255));
  // The letter would be 2500 pixels wide. The attempt has to fail before the atlas is emptied for
  // it.
  large->SetPixelSize(5000);
  const Held<QORFreeTypeTextureFont> huge(new QORFreeTypeTextureFont(atlas.get(), large.get()));
  const unsigned kept = first->GetAtlasTextureToken();
  EXPECT_TRUE(FAILED(Tesselate(*huge, "o")));
  EXPECT_EQ(first->GetAtlasTextureToken(), kept) << "what never fits throws nothing out";
}

class FontManager : public testing::Test {
 protected:
  Held<QORFreeTypeTextFormat> Get(const char* family, int size, FormatHint hint = FormatHint2D,
                                  FontWeight weight = FontWeightNormal) {
    // The status isn't looked at. The pointer starts as null, so a failed request shows as an
    // empty handle.
    QORFreeTypeTextFormat* format = nullptr;
    manager.GetTextFormat(family, size, weight, FontStyleUpright, hint, &format);
    return Held<QORFreeTypeTextFormat>(format);
  }

  // Has to stand before the manager: members are set up in the order of their declaration, and the
  // manager is asked for only once the environment is there.
  FontEnvironment environment{true};
  QORFreeTypeFontManager& manager = QORFreeTypeFontManager::Get();
};

TEST_F(FontManager, GivesFormats) {
  const auto serif = Get("DejaVu Serif", 20);
  ASSERT_TRUE(serif);
  EXPECT_EQ(serif->GetFontFamily(), "DejaVu Serif");
  // Equal requests share one face, and the case of the family name makes no difference.
  EXPECT_EQ(Get("DejaVu Serif", 20)->GetFace(), serif->GetFace());
  EXPECT_EQ(Get("dejavu SERIF", 20)->GetFontName(), serif->GetFontName());
  const auto space = Get("DejaVu Serif", 20, FormatHint3D);
  EXPECT_NE(space->GetFace(), serif->GetFace()) << "looks different";
  EXPECT_EQ(Get("DejaVu Serif", 20, FormatHint3D)->GetFace(), space->GetFace());
  EXPECT_EQ(Get("DejaVu Serif", 20, FormatHint2D, FontWeightBold)->GetFontWeight(), FontWeightBold);

  GlobalMetrics metrics;
  // A negative size asks for the height of a line instead of the size of the em.
  Get("DejaVu Serif", -30)->GetGlobalMetrics(&metrics);
  EXPECT_NEAR(metrics.height, 30, 1);
  // An unknown family still gets a font, and size 0 becomes 14 pixels.
  const auto other = Get("No such font", 0);
  ASSERT_TRUE(other);
  other->GetGlobalMetrics(&metrics);
  EXPECT_EQ(metrics.pixelSize, 14);
  EXPECT_FALSE(Get("DejaVu Serif", 20, static_cast<FormatHint>(3)));
}

TEST_F(FontManager, OtherFontsHelpOut) {
  const auto format = Get("DejaVu Serif", 20);
  const QORFreeTypeFace& face = *format->GetFace();
  // Makes sure that the answers below can only come from another font.
  ASSERT_FALSE(face.HasCharCode(u'漢'));
  GlyphAdvance advance;
  EXPECT_EQ(face.GetGlyphAdvance(u'漢', &advance), S_OK);
  // The character is as wide as the em, so 20 pixels in 64ths.
  EXPECT_EQ(advance.x, 20 * 64);
  ImageMetrics metrics;
  EXPECT_EQ(face.GetGlyphMetrics(u'漢', &metrics), S_OK);
  EXPECT_NEAR(metrics.width, 19, 2);
  // The sign for missing characters has its own width.
  GlyphAdvance sign;
  // U+FFFE is no character, so no font can help out. The call fails but still fills in the advance
  // of the sign.
  EXPECT_TRUE(FAILED(face.GetGlyphAdvance(u'\uFFFE', &sign)));
  EXPECT_GT(sign.x, 0);
}

TEST_F(FontManager, CharactersOfTwoUnits) {
  for (const char* const family : {"DejaVu Sans", "Liberation Serif"}) {  // one has it, one doesn't
    const auto format = Get(family, 20);
    GlyphAdvance advance;
    EXPECT_EQ(format->GetFace()->GetGlyphAdvance(U'\U0001F600', &advance), S_OK) << family;
    float wide, narrow, height;
    format->GetStringSize("a\U0001F600b", &wide, &height, 0);
    format->GetStringSize("ab", &narrow, &height, 0);
    // Both units together may add only one advance. Counting each of them would double the
    // difference.
    EXPECT_NEAR(wide - narrow, static_cast<float>(advance.x) / 64, 1);
    unsigned vertexCount;
    float *positions, *uvs;
    QORFreeTypeTextureFont& font = *manager.GetTextureFontManager()->GetRenderingResource(format.get()).font;
    ASSERT_EQ(font.TesselateString2D("\U0001F600", 0, 0, nullptr, 0, nullptr, vertexCount, &positions, &uvs),
              S_OK);
    // There is a quad for each UTF-16 unit, so that vertices can still be counted by unit.
    ASSERT_EQ(vertexCount, 8u);
    EXPECT_GT(positions[2] - positions[0], 10);
    EXPECT_EQ(positions[10], positions[8]) << "the second unit is empty";
    std::free(positions);
    std::free(uvs);
  }
}

TEST_F(FontManager, HelpersLookLikeTheFaceTheyHelp) {
  const auto format = Get("DejaVu Serif", 27);
  // The character isn't in the face itself, so this measures the picture that a helper draws.
  const auto getWidth = [](const QORFreeTypeFace& face) {
    ImageMetrics metrics;
    face.GetGlyphMetrics(u'漢', &metrics);
    return metrics.width;
  };
  QORFreeTypeFace* clone = nullptr;
  format->GetFace()->Clone(&clone);
  const Held<QORFreeTypeFace> stroked(clone);
  stroked->SetStrokeRadius(4 * 16);
  // 4 * 16 is a radius of 4 pixels, which adds 8 to the width. The plain face is measured after
  // the clone was changed, so it also shows that the clone left it alone.
  const int wide = getWidth(*stroked), plain = getWidth(*format->GetFace());
  EXPECT_NEAR(wide, plain + 8, 1);
  stroked->SetStrokeRadius(0);
  // The helper has to follow a later change of size as well: 54 is twice 27.
  stroked->SetPixelSize(54);
  EXPECT_NEAR(getWidth(*stroked), 2 * plain, 2);
}

TEST_F(TextureFont, DamagedGlyphsLookLikeMissingOnes) {
  TestFont letters = MakeLetters();
  // A glyph has a header of ten bytes, and the other two hold the end of its contour. The points
  // themselves are cut off.
  letters.Add(u'x', TestFont::Draw({{{0, 0}, {0, 500}, {500, 500}}}).substr(0, 12));
  const Held<QORFreeTypeFace> face = OpenFace(letters, 10);
  face->SetLinking(true);
  GlyphAdvance advance;
  EXPECT_TRUE(FAILED(face->GetGlyphAdvance(u'x', &advance)));
  const Held<QORFreeTypeTextureFont> font(new QORFreeTypeTextureFont(nullptr, face.get()));
  ASSERT_EQ(Tesselate(*font, "xo"), S_OK);
  // A letter that fails must not end the text: the "o" behind it still gets its quad and its full
  // picture.
  EXPECT_EQ(GetTexels(*font, 1), std::vector<int>(25, 255));
}

TEST_F(FontManager, ClosesFacesThatNobodyUses) {
  const auto kept = Get("DejaVu Sans", 33);
  GlyphAdvance advance;
  // Brings in a helper, which must stay usable as long as the face it helps.
  kept->GetFace()->GetGlyphAdvance(u'漢', &advance);
  const QORFreeTypeTextureFontManager::Resource resource =
      manager.GetTextureFontManager()->GetRenderingResource(kept.get());
  manager.SetMaxOpenFaces(3);
  // Each of the 20 formats is dropped at once, so their faces may be closed when the limit of 3 is
  // passed. The face of "kept" is in use and has to stay.
  for (int size = 40; size < 60; ++size) EXPECT_TRUE(Get("DejaVu Sans", size));
  // The manager is shared through Get, so the small limit shouldn't remain for others.
  manager.SetMaxOpenFaces(100);
  EXPECT_EQ(Get("DejaVu Sans", 33)->GetFace(), kept->GetFace());
  EXPECT_EQ(kept->GetFace()->GetGlyphAdvance(u'字', &advance), S_OK);
  EXPECT_TRUE(resource.font);
}

TEST_F(FontManager, TextsGetTheShaderOfTheApplicationOrElseThatOfTheLibrary) {
  // Only the 3D shader exists below the path of the application. The 2D one has to come from
  // elsewhere.
  environment.Write("cg/TextureFontText3D.fx", "{}");
  environment.Set("QORGraphicPath", environment.Path().c_str());
  // A manager of its own, made after the path is set, can't hand out shaders that were found
  // before.
  const Held<QORFreeTypeTextureFontManager> fonts(new QORFreeTypeTextureFontManager);
  for (const FormatHint hint : {FormatHint2D, FormatHint3D}) {
    const auto resource = fonts->GetRenderingResource(Get("DejaVu Sans", 17, hint).get());
    ASSERT_TRUE(resource.shader && resource.shader->IsShader());
    const std::string file = resource.shader->GetFileName().CastToCharPtr();
    EXPECT_EQ(file.starts_with(environment.Path()), hint == FormatHint3D) << file;
    EXPECT_TRUE(resource.font);
  }
}

TEST_F(FontManager, AHostThatIsToldOfAShaderMayMakeTexts) {
  // Asks for 13 fonts from within the notification, while the manager is still busy with the first
  // resource. Whatever the manager looked up before the notification may have moved when it
  // returns, so the result must still belong to the first format.
  struct Host : VisMaterialNotifDispatcher::Subscriber {
    void OnMaterialCreated(QORGraphicMaterial*) override {
      for (const auto& format : formats) fonts->GetFont(format.get());
    }
    const Held<QORFreeTypeTextureFontManager> fonts{new QORFreeTypeTextureFontManager};
    std::vector<Held<QORFreeTypeTextFormat>> formats;
  } host;
  for (int size = 17; size < 30; ++size) host.formats.push_back(Get("DejaVu Sans", size));
  host.SubscribeForAllMaterialUpdates();
  const auto resource = host.fonts->GetRenderingResource(host.formats[0].get());
  EXPECT_TRUE(resource.shader);
  EXPECT_EQ(resource.font, host.fonts->GetFont(host.formats[0].get()));
}

TEST_F(FontManager, TextsOfOneFormatShareATextureFont) {
  QORFreeTypeTextureFontManager& fonts = *manager.GetTextureFontManager();
  const auto plain = Get("DejaVu Sans", 17);
  const auto resource = fonts.GetRenderingResource(plain.get());
  ASSERT_TRUE(resource.font);
  EXPECT_EQ(fonts.GetRenderingResource(Get("DejaVu Sans", 17).get()).font, resource.font);
  // Another size needs its own texture font but can share the atlas. The 3D format below has an
  // atlas apart.
  const auto larger = fonts.GetRenderingResource(Get("DejaVu Sans", 18).get());
  EXPECT_NE(larger.font, resource.font);
  EXPECT_EQ(larger.atlas, resource.atlas);
  EXPECT_NE(fonts.GetRenderingResource(Get("DejaVu Sans", 17, FormatHint3D).get()).atlas, resource.atlas);
  EXPECT_FALSE(fonts.GetRenderingResource(nullptr).font);

  FaceOptions options;
  RenderMode mode;
  // Keeps the options so that the last line can restore them for others who use the manager. Only
  // EXPECT stands in between, which goes on after a failure, so the restoring is reached.
  manager.GetGlobalFontOptions(FormatHint2D, options, mode);
  manager.SetGlobalFontOptions(FormatHint2D, options, RenderSubpixelLight);
  // A format made earlier follows the new mode too, and its next resource comes from an atlas 1024
  // wide.
  EXPECT_EQ(plain->GetRenderMode(), RenderSubpixelLight);
  EXPECT_EQ(fonts.GetRenderingResource(plain.get()).atlas->Width(), 1024);
  manager.SetGlobalFontOptions(FormatHint2D, options, mode);
}

}  // namespace
