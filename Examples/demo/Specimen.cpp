#include "Specimen.h"

#include <cmath>

#include "Canvas.h"
#include "fonts/VisFontServices.h"
#include "primitives/QORFreeTypeTextGP.h"
#include "support/QORSupport.h"
#include "texturefonts/QORFreeTypeFontManager.h"
#include "texturefonts/QORFreeTypeTextFormat.h"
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

  // Outlines, in any size.
  void Outline(float x, float y, const char* text, const char* family, float height, bool kerning = true,
               QORFontStyle style = QORFontStyleRegular, uint32_t color = Ink) {
    const QORFont* const font = VisFontServices::GetVisFontServices()->GetFont(
        family, style, QORFontMappingSubstitutes, QORFont::sGetVisuFontCurrentVersion());
    const float at[] = {x, y};
    Add(new QOR2DGeometricTextGP(at, text, height, 0, 3, 1, font, 0, 0, 0, 1, 0, kerning,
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

struct Sample {
  const char* text;
  const char* family;
};
constexpr Sample Families[] = {
    {"Hamburgefonstiv 0123", "DejaVu Sans"},     {"Hamburgefonstiv 0123", "DejaVu Serif"},
    {"Hamburgefonstiv 0123", "Liberation Sans"}, {"Hamburgefonstiv 0123", "Liberation Serif"},
    {"Hamburgefonstiv 0123", "Nimbus Sans"},     {"Hamburgefonstiv 0123", "Latin Modern Roman"},
    {"Hamburgefonstiv 0123", "DejaVu Sans Mono"}};
constexpr const char* Scripts[] = {
    "Größe, façade, Łódź", "Ελληνικά", "Русский", "日本語、中文。한국어", "עברית", "العربية", "∑ √ ≤ ∞ ⌀ ±"};
constexpr char Pairs[] = "AVATAR To. WAVE Ty, LT Yo.";

void AddOutlines(Page& page) {
  float y = Height - 40;
  page.Title(30, y, "Outlines");
  for (const auto& [text, family] : Families) page.Outline(30, y -= 38, text, family, 20);
  for (const bool kerning : {false, true}) {
    page.Outline(30, y -= 34, Pairs, "DejaVu Sans", 16, kerning, QORFontStyleRegular, kerning ? Ink : Red);
    page.Outline(360, y, Pairs, "Liberation Serif", 16, kerning, QORFontStyleRegular, kerning ? Ink : Red);
  }
  float x = 30;
  y -= 40;
  for (const char* const text : Scripts) {
    page.Outline(x, y, text, "DejaVu Sans", 16);
    x += 220;
    if (x > Column - 200) x = 30, y -= 32;
  }
}

void AddPictures(Page& page) {
  float y = 420;
  page.Title(30, y, "Pictures");
  y -= 10;
  for (int size = 2; size <= 7; ++size) page.Annotate(30, y -= 28, "Hamburgefonstiv 0123 AVATAR", 0, size);
  y = 410;
  for (int style = 0; style < 5; ++style)
    page.Annotate(360, y -= 28, "Größe: 日本語、한국어 עברית", style, 5);
}

void AddTextures(Page& page) {
  float y = Height - 40;
  page.Title(Column + 30, y, "Textures");
  for (const int size : {10, 12, 14, 18, 24, 36}) {
    y -= static_cast<float>(size) * 1.3f + 6;
    page.Texture(Column + 30, y, "Hamburgefonstiv AVATAR", "DejaVu Sans", size);
    if (size < 20) page.Texture(Column + 360, y, "Hamburgefonstiv AVATAR", "Liberation Serif", size);
  }
  y -= 40;
  for (const char* const text : Scripts) page.Texture(Column + 30, y -= 26, text, "DejaVu Sans", 18);
  y += 26 * 7;
  page.Texture(Column + 360, y -= 26, "Bold", "Liberation Sans", 18, FontWeightBold);
  page.Texture(Column + 360, y -= 26, "Italic", "Liberation Sans", 18, FontWeightNormal, FontStyleItalic);
  QORFreeTypeTextGP* const text =
      page.Texture(Column + 360, y -= 56, "Outline", "Liberation Sans", 48, FontWeightBold);
  const float white[] = {1, 1, 1, 1}, shade[] = {0, 0, 0, 0.3f}, offset[] = {4, -4, 0};
  text->SetOutline(1);
  text->SetOutlineRadius(32);
  text->SetOutlineColor(white);
  text->SetShadow(1);
  text->SetShadowColor(shade);
  text->SetShadowOffset(offset);
}

// The same letters of 32 pixels, enlarged and turned.
QOR2DBagRep* MakeEnlarged(float x, float y, float scale, float angle, FormatHint hint) {
  Page page;
  page.Texture(0, 0, "Sharp", "DejaVu Serif", 32, FontWeightNormal, FontStyleUpright, hint, Blue);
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
  viewpoint->AddRep(MakeEnlarged(Column + 30, 250, 4, 0, FormatHint3DAlphaTested));
  viewpoint->AddRep(MakeEnlarged(Column + 370, 250, 4, 0, FormatHint3D));
  viewpoint->AddRep(MakeEnlarged(Column + 60, 60, 1.5f, 0.5f, FormatHint3DAlphaTested));
  viewpoint->AddRep(MakeEnlarged(Column + 300, 60, 0.4f, 0, FormatHint3DAlphaTested));
  if (const QORSupport* const support = canvas.GetSupport())
    viewpoint->ReframeOn(QOR2DBoundingBox(0, Width, 0, Height), Width, Height, support->GetMMInSupportUnit(),
                         support->GetRatioWH());
  canvas.Add(viewpoint, 0, 0, Width, Height);
  return canvas.Save(folder + "/texts.png");
}
