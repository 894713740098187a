/*
 * Draws two pages of sample texts and saves them as PNG files. One shows letters made of lines and
 * triangles, drawn at four times the resolution; the other shows annotations and letters from
 * textures, drawn pixel for pixel. The Add functions place their texts on a Page, from a top left
 * corner downwards, as y grows upwards. The page's rep then goes into a viewpoint, which Save
 * frames on the page and draws on a Canvas.
 */
#include "Specimen.h"

#include <cmath>

#include "Canvas.h"
#include "fonts/QOR2DGeomText.h"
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

// In page units, whatever the fineness. The right half of the page begins at Column.
constexpr int Width = 1400, Height = 900;
constexpr uint32_t Ink = 0x203050FF, Red = 0xC03030FF, Blue = 0x3060C0FF, Grey = 0x708090FF;
constexpr float Column = 700;

QORGraphicAttributeSet Look(uint32_t color, int thickness) {
  auto look = QORGraphicAttributeSet::FromRGBA(color, QORTypeOverlay);
  look.SetThickness(thickness);
  return look;
}

// How a text of lines and triangles is set.
struct Style {
  // Callers fill the fields by position, as in {font, 22}, or by name, which C++ accepts in the
  // order of declaration alone. Moving a field changes or breaks them.
  const char* font = "Liberation Sans";  // the name of a family or of a file
  float height = 17;
  QORFontStyle face = QORFontStyleRegular;
  uint32_t color = Ink;
  bool kerning = true;
  int path = QOR2DGeomTextAttributeSet::Right;
  float angle = 0, spacing = -10000, ratio = 1, slant = 0;  // the spacing is left to the font
  bool showsBox = false;
};

// A page whose units are pixels of the saved picture. It may be drawn with more of them.
class Page {
 public:
  // The page does not free its rep. Whoever calls GetRep hands it on to a viewpoint or a bag,
  // which outlives the page.
  explicit Page(int fineness = 1) : _rep(QOR2DCustomRep::CreateRep()), _fineness(fineness) {
    _rep->SetBoundingElement(QOR2DBoundingBox(0, Width, 0, Height));
  }
  QOR2DCustomRep* GetRep() const { return _rep; }

  // The thickness grows with the fineness: at 4 a page unit spans four drawn pixels, so a line
  // four thick still looks one unit wide.
  void Add(QORGraphicPrimitive* gp, uint32_t color) { _rep->AddGP(gp, Look(color, _fineness)); }

  // On a finer page the title is an outline, as a texture is made for a number of pixels and would
  // not grow with the page. The rule below is Column - 60 = 640 long, so from x = 30 it ends at
  // 670, short of the right half.
  void Title(float x, float y, const char* text) {
    if (_fineness == 1)
      Texture(x, y, text, "DejaVu Sans", 14, FontWeightBold, FontStyleUpright, FormatHint2D, Grey);
    else
      Outline(x, y, text, {"DejaVu Sans", 10.2f, QORFontStyleBold, Grey});
    const float line[] = {x, y - 8, x + Column - 60, y - 8};
    Add(new QOR2DLineGP(line, 2, QORCopyPoints, QORLineOpen), Grey);
  }
  void Label(float x, float y, const char* text) {
    Outline(x, y, text, {.font = "DejaVu Sans", .height = 9, .color = Grey});
  }

  // Pictures of letters in a few sizes.
  void Annotate(float x, float y, const char* text, int style, int size) {
    QOR2DAnnotationTextGP* const gp =
        new QOR2DAnnotationTextGP(QORMathPoint2Df(x, y), QORUnicodeString(text), BASELEFT, 0, 0);
    gp->SetAnnotationTextFont(style, size);
    Add(gp, Ink);
  }

  // Letters that are lines and triangles.
  void Outline(float x, float y, const char* text, const Style& style) {
    // The same version finds the font and lays out the text, so that both go by the same rules.
    const unsigned version = QORFont::sGetVisuFontCurrentVersion();
    // Substitutes are allowed: a name that is not installed still gives a text, which AddFormats
    // shows with arial.ttf.
    const QORFont* const font = VisFontServices::GetVisFontServices()->GetFont(
        style.font, style.face, QORFontMappingSubstitutes, version);
    const float at[] = {x, y};
    using Layout = QOR2DGeomTextAttributeSet;
    auto* const gp = new QOR2DGeometricTextGP(
        at, ConvertRTL(text), style.height, Layout::Start, Layout::Baseline, Layout::Proportional, font,
        style.path, style.angle, style.spacing, style.ratio, style.slant, style.kerning, version);
    if (style.showsBox) {
      float corners[10];
      gp->GetBoundingBox(corners);
      // The box comes as four corners in eight floats. The first is repeated as a fifth point,
      // since the line is an open one and would lack its last side.
      corners[8] = corners[0], corners[9] = corners[1];
      Add(new QOR2DLineGP(corners, 5, QORCopyPoints, QORLineOpen), Red);
    }
    Add(gp, style.color);
  }

  // Letters from a texture.
  QORFreeTypeTextGP* Texture(float x, float y, const char* text, const char* family, int size,
                             FontWeight weight = FontWeightNormal, FontStyle style = FontStyleUpright,
                             FormatHint hint = FormatHint2D, uint32_t color = Ink) {
    QORFreeTypeTextFormat* format = nullptr;
    // Without a format there is no text and the result is null, so callers that go on to change
    // the text check it first.
    if (FAILED(QORFreeTypeFontManager::Get().GetTextFormat(family, size, weight, style, hint, &format)))
      return nullptr;
    QORFreeTypeTextGP* const gp = new QORFreeTypeTextGP(QORMathPointf(x, y, 0), text, format);
    // Gives back the reference from GetTextFormat, after the text has been built with the format.
    format->Release();
    Add(gp, color);
    return gp;
  }

 private:
  QOR2DCustomRep* _rep;
  int _fineness;
};

// Takes over the viewpoint, which has the page's reps.
bool Save(QOR2DViewpoint* viewpoint, const std::string& path, int fineness = 1) {
  // The picture has the proportions of the page, so framing the viewpoint on the page makes one
  // unit exactly `fineness` pixels: 1400 by 900 units become 5600 by 3600 pixels at 4.
  const int width = Width * fineness, height = Height * fineness;
  Canvas canvas(width, height);
  // The size of a pixel comes from the support, so without one the viewpoint stays as it is.
  if (const QORSupport* const support = canvas.GetSupport())
    viewpoint->ReframeOn(QOR2DBoundingBox(0, Width, 0, Height), width, height, support->GetMMInSupportUnit(),
                         support->GetRatioWH());
  canvas.Add(viewpoint, 0, 0, width, height);
  // Canvas gets the fineness along with the path, since the picture in the file is counted in page
  // units and not in drawn pixels.
  return canvas.Save(path, fineness);
}

// AddTextures counts on eight entries when it goes back up to the first line.
constexpr const char* Scripts[] = {"Größe, façade, Łódź",  "Ελληνικά",   "Русский",
                                   "日本語、中文。한국어", "שלום, עולם", "مرحبا بالعالم",
                                   "Հայերեն ქართული",      "∑ √ ≤ ∞ ⌀ ±"};

void AddFormats(Page& page, float x, float y) {
  constexpr std::pair<const char*, const char*> fonts[] = {
      {"DejaVu Serif", "TrueType"},
      {"DejaVu Sans Mono", "TrueType, of one width"},
      {"arial.ttf", "the substitute of a missing font"},
      {"LM Roman 10", "OpenType"},
      {"Noto Serif CJK JP", "CID-keyed OpenType, collection"},
      {"P052-Italic.pfb", "Type 1"},
      {"Z003-MediumItalic.pfb", "Type 1"},
      {"SSS2.font", "strokes"}};
  page.Title(x, y, "Kinds of font files");
  y -= 8;
  for (const auto& [font, kind] : fonts) {
    // Moves down before drawing, and the label after it uses the new y. From 860 the rows run from
    // 810 down to 516, which leaves room for the title of the pairs at 455.
    page.Outline(x, y -= 42, "Hamburgefonstiv 0123", {font, 22});
    page.Label(x + 430, y, kind);
  }
}

void AddPairs(Page& page, float x, float y) {
  page.Title(x, y, "Pairs of letters and accents: as they come, and placed by the font");
  y -= 10;
  for (const bool kerning : {false, true}) {
    // Takes y by reference, so the three texts of a row follow the step down that comes before
    // them. The red row is without kerning, the dark one below it with.
    const auto set = [&](float at, const char* text, const char* font) {
      page.Outline(x + at, y, text,
                   {.font = font, .height = 20, .color = kerning ? Ink : Red, .kerning = kerning});
    };
    y -= 42;
    set(0, "AVATAR To. Yo", "DejaVu Sans");
    set(240, "AVATAR To. Yo", "Liberation Serif");
    set(480, "W\u0301 Q\u0308 m\u0303 q\u0323", "DejaVu Sans");
  }
}

void AddScripts(Page& page, float x, float y) {
  page.Title(x, y, "Scripts: other fonts help out");
  y -= 8;
  // Even entries start a row and lower y by 48; the odd entry after it stands at the right on the
  // same y. Eight entries from 290 fill four rows, at 234, 186, 138 and 90.
  for (size_t i = 0; i < std::size(Scripts); ++i)
    page.Outline(i % 2 ? x + 330 : x, i % 2 ? y : y -= 48, Scripts[i], {.height = 22});
}

void AddSizes(Page& page, float x, float y) {
  page.Title(x, y, "Any size");
  // The letters share a baseline, and the step to the right grows with them: 22 for height 6, 210
  // for height 100. The last begins at 1084 when x starts at 730.
  for (const float height : {6.f, 9.f, 14.f, 22.f, 36.f, 60.f, 100.f}) {
    page.Outline(x, y - 130, "Rg", {"DejaVu Serif", height, QORFontStyleBold});
    x += 2 * height + 10;
  }
}

// A row for each of three ways that fonts lay texts out.
void AddDirections(Page& page, float x, float y) {
  using Path = QOR2DGeomTextAttributeSet;
  page.Title(x, y, "Directions, angles and proportions, each text in its box");
  y -= 105;
  for (const char* const font : {"Liberation Sans", "NimbusRoman-Regular.pfb", "SSS2.font"}) {
    // The style is passed by value: a call names what it shows, and font, height and box are
    // filled in here, over anything the caller set for them.
    const auto set = [&](float dx, float dy, Style style) {
      style.font = font, style.height = 22, style.showsBox = true;
      page.Outline(x + dx, y + dy, "Type", style);
    };
    set(0, 30, {});
    set(0, -30, {.path = Path::Left});
    set(130, -50, {.path = Path::Down, .spacing = 0.2f});
    set(190, -50, {.path = Path::Up, .spacing = 0.2f});
    set(270, -30, {.angle = 40});
    set(380, 30, {.slant = 20});
    set(380, -30, {.ratio = 0.6f});
    set(490, 30, {.ratio = 1.6f});
    set(490, -30, {.spacing = 0.8f});
    // The three rows lie at 545, 365 and 185 when y is given as 650. The upright texts and the
    // turned one need this much room.
    y -= 180;
  }
}

bool DrawOutlines(const std::string& path) {
  // Outlines can be drawn at any resolution, so this page is drawn finer than it is saved.
  constexpr int fineness = 4;
  Page page(fineness);
  AddFormats(page, 30, Height - 40);
  AddPairs(page, 30, 455);
  AddScripts(page, 30, 290);
  AddSizes(page, Column + 30, Height - 40);
  AddDirections(page, Column + 30, 650);
  QOR2DViewpoint* const viewpoint = new QOR2DViewpoint;
  viewpoint->AddRep(page.GetRep());
  return Save(viewpoint, path, fineness);
}

void AddAnnotations(Page& page, float x, float y) {
  page.Title(x, y, "Annotations: sizes and styles of the screen's font");
  // On the left the size goes from 3 to 7 in style 0; on the right the style goes from 0 to 4 in
  // size 6.
  for (int row = 1; row <= 5; ++row) {
    const float line = y - 8 - 34 * static_cast<float>(row);
    page.Annotate(x, line, "Hamburgefonstiv 0123", 0, row + 2);
    page.Annotate(x + 330, line, "Größe: 日本語、한국어 שלום", row - 1, 6);
  }
}

void AddTextures(Page& page, float left, float y) {
  const float middle = left + 330;
  page.Title(left, y, "Textures: fitted to the pixels");
  y -= 8;
  for (const int size : {10, 12, 14, 18, 24, 36}) {
    // The step fits the line about to be drawn: 20 for size 10, 51.2 for size 36.
    y -= static_cast<float>(size) * 1.2f + 8;
    page.Texture(left, y, "Hamburgefonstiv AVATAR", "DejaVu Sans", size);
    // Size 36 has the row to itself.
    if (size <= 24) page.Texture(middle, y, "Hamburgefonstiv AVATAR", "Liberation Serif", size);
  }
  y -= 12;
  for (size_t i = 0; i < std::size(Scripts); ++i) page.Texture(left, y -= 28, Scripts[i], "DejaVu Sans", 18);
  // Back up over seven steps, from the eighth script to the first, to set the styles beside them.
  // Must change with the number of Scripts.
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
  // Stays out of the picture if no format is found, as does the outlined text above.
  QORFreeTypeTextGP* const column = page.Texture(middle + 260, y - 170, "縦書き", "DejaVu Sans", 24);
  if (column) column->SetOrientation(QORFreeTypePen::Upwards);
}

// The text is made at 32 pixels on a page of its own, and the matrix of the bag then scales and
// turns it. So the texture is seen at a size it was not made for: 3.6 shows it at about 115
// pixels, 0.5 at 16.
QOR2DBagRep* MakeEnlarged(float x, float y, float scale, float angle, FormatHint hint) {
  Page page;
  page.Texture(0, 0, "Sharp 漢字", "DejaVu Serif", 32, FontWeightNormal, FontStyleUpright, hint, Blue);
  QOR2DBagRep* const bag = QOR2DBagRep::CreateRep();
  const float c = scale * std::cos(angle), s = scale * std::sin(angle);
  // The images of the x and y axes and of the origin. The angle is in radians, counter-clockwise:
  // a scale of 1.8 at 0.35 gives c = 1.69 and s = 0.62.
  bag->SetMatrix(QOR3x3Matrix(QORMathVector2Df(c, s), QORMathVector2Df(-s, c), QORMathPoint2Df(x, y)));
  bag->AddChild(*page.GetRep());
  return bag;
}

bool DrawPictures(const std::string& path) {
  constexpr float right = Column + 30;
  Page page;
  AddTextures(page, 30, Height - 40);
  AddAnnotations(page, 30, 290);
  QOR2DViewpoint* const viewpoint = new QOR2DViewpoint;
  for (const FormatHint hint : {FormatHint3D, FormatHint3DAlphaTested}) {
    // The first hint fills the upper half, from 860 down, the other the lower, from 430.
    const float y = hint == FormatHint3D ? Height - 40 : Height / 2 - 20;
    page.Title(right, y,
               hint == FormatHint3D ? "A texture made for 32 pixels, seen otherwise"
                                    : "The same with distances in the texture");
    viewpoint->AddRep(MakeEnlarged(right, y - 130, 3.6f, 0, hint));
    viewpoint->AddRep(MakeEnlarged(right, y - 340, 1.8f, 0.35f, hint));
    viewpoint->AddRep(MakeEnlarged(right + 350, y - 270, 1, 0, hint));
    viewpoint->AddRep(MakeEnlarged(right + 350, y - 320, 0.5f, 0, hint));
  }
  // Goes in once, after the loop, as the loop still writes titles on it.
  viewpoint->AddRep(page.GetRep());
  return Save(viewpoint, path);
}

}  // namespace

bool DrawSpecimen(const std::string& folder) {
  // The second page is not drawn if the first could not be saved.
  return DrawOutlines(folder + "/outlines.png") && DrawPictures(folder + "/texts.png");
}
