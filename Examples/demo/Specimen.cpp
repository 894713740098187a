#include "Specimen.h"

#include <cmath>

#include "Canvas.h"
#include "fonts/VisFontServices.h"
#include "primitives/QORFreeTypeTextGP.h"
#include "support/QORSupport.h"
#include "texturefonts/QORFreeTypeFontManager.h"
#include "texturefonts/QORFreeTypePen.h"
#include "texturefonts/QORFreeTypeTextFormat.h"
#include "twod/ConvertRTL.h"
#include "twod/QOR2DAnnotationTextGP.h"
#include "twod/QOR2DBagRep.h"
#include "twod/QOR2DCustomRep.h"
#include "twod/QOR2DGeometricTextGP.h"
#include "twod/QOR2DLineGP.h"
#include "viewpoint/QOR2DViewpoint.h"

namespace {

using namespace QORFreeType;

constexpr int Width = 1400, Height = 1050;
constexpr uint32_t Ink = 0x203050FF, Red = 0xC03030FF, Blue = 0x3060C0FF, Grey = 0x708090FF;
constexpr float Column = 700;

QORGraphicAttributeSet Look(uint32_t color) {
  QORGraphicAttributeSet look;
  look.SetColorRGBA(color >> 24, color >> 16 & 0xFF, color >> 8 & 0xFF, color & 0xFF);
  look.SetType(0);
  look.SetThickness(1);
  look.SetLineType(1);
  return look;
}

// A page whose units are pixels.
class Page {
 public:
  Page() : _rep(QOR2DCustomRep::CreateRep()) {
    _rep->SetBoundingElement(QOR2DBoundingBox(0, Width, 0, Height));
  }
  QOR2DCustomRep* GetRep() const { return _rep; }

  void Add(QORGraphicPrimitive* gp, uint32_t color) { _rep->AddGP(gp, Look(color)); }

  void Title(float x, float y, const char* text) {
    QOR2DAnnotationTextGP* const gp =
        new QOR2DAnnotationTextGP(QORMathPoint2Df(x, y), QORUnicodeString(text), BASELEFT, 0, 0);
    gp->SetAnnotationTextFont(2, 0);
    Add(gp, Grey);
    const float line[] = {x, y - 8, x + Column - 60, y - 8};
    Add(new QOR2DLineGP(line, 2, 1, 1), Grey);
  }

  // Pictures of letters in a few sizes.
  void Annotate(float x, float y, const char* text, int style, int size) {
    QOR2DAnnotationTextGP* const gp =
        new QOR2DAnnotationTextGP(QORMathPoint2Df(x, y), QORUnicodeString(text), BASELEFT, 0, 0);
    gp->SetAnnotationTextFont(style, size);
    Add(gp, Ink);
  }

  // Letters that are lines and triangles.
  void Outline(float x, float y, const char* text, const char* family, float height, bool kerning = true,
               QORFontStyle style = QORFontStyleRegular, uint32_t color = Ink) {
    const QORFont* const font = VisFontServices::GetVisFontServices()->GetFont(
        family, style, QORFontMappingSubstitutes, QORFont::sGetVisuFontCurrentVersion());
    const float at[] = {x, y};
    Add(new QOR2DGeometricTextGP(at, ConvertRTL(text), height, 0, 3, 1, font, 0, 0, 0, 1, 0, kerning,
                                 QORFont::sGetVisuFontCurrentVersion()),
        color);
  }

  // Letters from a texture.
  QORFreeTypeTextGP* Texture(float x, float y, const char* text, const char* family, int size,
                             FontWeight weight = FontWeightNormal, FontStyle style = FontStyleUpright,
                             FormatHint hint = FormatHint2D, uint32_t color = Ink) {
    QORFreeTypeTextFormat* format = nullptr;
    if (FAILED(QORFreeTypeFontManager::Get().GetTextFormat(family, size, weight, style, hint, &format)))
      return nullptr;
    QORFreeTypeTextGP* const gp = new QORFreeTypeTextGP(QORMathPointf(x, y, 0), text, format);
    format->Release();
    Add(gp, color);
    return gp;
  }

 private:
  QOR2DCustomRep* _rep;
};

constexpr const char* Families[] = {"DejaVu Sans", "DejaVu Serif", "Liberation Sans", "Liberation Serif",
                                    "Nimbus Sans", "LM Roman 10",  "DejaVu Sans Mono"};
constexpr const char* Scripts[] = {"Größe, façade, Łódź",  "Ελληνικά",   "Русский",
                                   "日本語、中文。한국어", "שלום, עולם", "مرحبا بالعالم",
                                   "Հայերեն ქართული",      "∑ √ ≤ ∞ ⌀ ±"};
constexpr char Pairs[] = "AVATAR To. WAVE Ty, LT Yo.";

void AddOutlines(Page& page) {
  float y = Height - 40;
  page.Title(30, y, "Outlines: any size");
  for (const char* const family : Families) page.Outline(30, y -= 42, "Hamburgefonstiv 0123", family, 22);
  y = Height - 40;
  for (const float height : {8.f, 11.f, 15.f, 20.f, 28.f, 40.f})
    page.Outline(410, y -= 16 + 1.3f * height, "Size", "DejaVu Serif", height, true, QORFontStyleBold);

  page.Title(30, y = 650, "Pairs of letters: as they come, and kerned");
  for (const bool isKerned : {false, true}) {
    y -= 34;
    page.Outline(30, y, Pairs, "DejaVu Sans", 14, isKerned, QORFontStyleRegular, isKerned ? Ink : Red);
    page.Outline(360, y, Pairs, "Liberation Serif", 14, isKerned, QORFontStyleRegular, isKerned ? Ink : Red);
  }
  page.Title(30, y = 520, "Scripts; other fonts help out");
  for (size_t i = 0; i < std::size(Scripts); ++i)
    page.Outline(i % 2 ? 360 : 30, i % 2 ? y : y -= 34, Scripts[i], "Liberation Sans", 17);
}

void AddPictures(Page& page) {
  float y = 310;
  page.Title(30, y, "Annotations: some sizes and styles");
  for (int size = 2; size <= 7; ++size) page.Annotate(30, y -= 34, "Hamburgefonstiv 0123 AVATAR", 0, size);
  y = 310;
  for (int style = 0; style < 5; ++style) page.Annotate(360, y -= 34, "Größe: 日本語、한국어 שלום", style, 6);
}

void AddTextures(Page& page) {
  constexpr float left = Column + 30, middle = Column + 360;
  float y = Height - 40;
  page.Title(left, y, "Textures: fitted to the pixels");
  y -= 8;
  for (const int size : {10, 12, 14, 18, 24, 36}) {
    y -= static_cast<float>(size) * 1.2f + 8;
    page.Texture(left, y, "Hamburgefonstiv AVATAR", "DejaVu Sans", size);
    if (size <= 24) page.Texture(middle, y, "Hamburgefonstiv AVATAR", "Liberation Serif", size);
  }
  y -= 12;
  for (size_t i = 0; i < std::size(Scripts); ++i) page.Texture(left, y -= 28, Scripts[i], "DejaVu Sans", 18);
  y += 28 * 7;
  page.Texture(middle, y, "Bold", "Liberation Sans", 18, FontWeightBold);
  page.Texture(middle + 80, y, "Italic", "Liberation Sans", 18, FontWeightNormal, FontStyleItalic);
  if (QORFreeTypeTextGP* const text =
          page.Texture(middle, y - 80, "Outlined", "Liberation Sans", 60, FontWeightBold)) {
    constexpr float white[] = {1, 1, 1, 1}, shade[] = {0, 0, 0, 0.3f}, offset[] = {5, -5, 0};
    text->SetOutline(1);
    text->SetOutlineRadius(48);
    text->SetOutlineColor(white);
    text->SetShadow(1);
    text->SetShadowColor(shade);
    text->SetShadowOffset(offset);
  }
  QORFreeTypeTextGP* const column = page.Texture(middle + 260, y - 170, "縦書き", "DejaVu Sans", 24);
  if (column) column->SetOrientation(QORFreeTypePen::Upwards);
  page.Title(left, 470, "Textures made for 32 pixels, seen otherwise: coverage above, distances below");
}

QOR2DBagRep* MakeEnlarged(float x, float y, float scale, float angle, FormatHint hint) {
  Page page;
  page.Texture(0, 0, "Sharp 漢字", "DejaVu Serif", 32, FontWeightNormal, FontStyleUpright, hint, Blue);
  QOR2DBagRep* const bag = QOR2DBagRep::CreateRep();
  const float c = scale * std::cos(angle), s = scale * std::sin(angle);
  bag->SetMatrix(QOR3x3Matrix(QORMathVector2Df(c, s), QORMathVector2Df(-s, c), QORMathPoint2Df(x, y)));
  bag->AddChild(*page.GetRep());
  return bag;
}

}  // namespace

bool DrawSpecimen(const std::string& folder) {
  Page page;
  AddOutlines(page);
  AddPictures(page);
  AddTextures(page);

  Canvas canvas(Width, Height);
  QOR2DViewpoint* const viewpoint = new QOR2DViewpoint;
  viewpoint->AddRep(page.GetRep());
  for (const FormatHint hint : {FormatHint3D, FormatHint3DAlphaTested}) {
    const float y = hint == FormatHint3D ? 320 : 130;
    viewpoint->AddRep(MakeEnlarged(Column + 30, y, 2.8f, 0, hint));
    viewpoint->AddRep(MakeEnlarged(Column + 530, y - 10, 0.8f, 0.5f, hint));
    viewpoint->AddRep(MakeEnlarged(Column + 530, y - 50, 0.4f, 0, hint));
  }
  if (const QORSupport* const support = canvas.GetSupport())
    viewpoint->ReframeOn(QOR2DBoundingBox(0, Width, 0, Height), Width, Height, support->GetMMInSupportUnit(),
                         support->GetRatioWH());
  canvas.Add(viewpoint, 0, 0, Width, Height);
  return canvas.Save(folder + "/texts.png");
}
