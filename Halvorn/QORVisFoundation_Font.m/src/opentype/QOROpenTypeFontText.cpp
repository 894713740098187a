// Lays texts out and puts their shapes together.
#include <string>

#include "Math/QORMathPoint.h"
#include "base/QORVisBaseEnv.h"
#include "opentype/QOROpenTypeFont.h"
#include "twod/QOR2DGeometricTextGP.h"

using Attributes = QOR2DGeomTextAttributeSet;

namespace {

// From this version on, characters of other fonts take the place of missing ones, in their own proportions;
// later also the user's own characters.
constexpr unsigned FirstVersionWithOtherFonts = 20000, FirstVersionWithUserFonts = 21000;

int GetUnitHeight(const QORFont& font) {
  return font._fontMetrics[1] ? font._fontMetrics[1] : 100;
}

bool IsUserFont(const QORFont& font) {
  return font._fontIndex >= QORFont::sEnvFontCount && font._fontIndex < QORFont::sEnvIncludingTTEFontCount;
}

// The Thai vowel "am" is written as two signs, of which the first stands below the tone mark.
std::u16string SplitThaiVowels(const QORUnicodeString& text) {
  constexpr char16_t saraAm = 0x0E33, nikhahit = 0x0E4D, saraAa = 0x0E32;
  std::u16string result;
  const char16_t* const units = text.ConvertToUCChar();
  for (int i = 0; i < text.GetLengthInChar(); ++i) {
    if (units[i] != saraAm) {
      result += units[i];
      continue;
    }
    const bool hasTone = !result.empty() && result.back() >= 0x0E48 && result.back() <= 0x0E4B;
    result.insert(result.end() - (hasTone ? 1 : 0), nikhahit);
    result += saraAa;
  }
  return result;
}

}  // namespace

// What the next character does to the pen.
struct QOROpenTypeFont::PairAdjustment {
  int step = 0;  // kerning
  // Of the next glyph, from its place or, for a mark, from the origin of this glyph.
  bool isAttachment = false;
  int dx = 0, dy = 0;
};

struct QOROpenTypeFont::PlacedGlyph {
  // Adds the glyph's lines or triangles to those of the text.
  template <class List>
  bool AppendTo(List& out, const List& shapes) const {
    const float offset[] = {x * matrix[0] + y * matrix[1], x * matrix[2] + y * matrix[3]};
    return out.Append(shapes, offset, matrix);
  }

  QOROpenTypeGlyph* glyph;
  float x, y;       // in units of the glyph's font
  float matrix[4];  // turns these into text units
};

QOROpenTypeGlyph& QOROpenTypeFont::GetTextGlyph(char16_t code, unsigned version) {
  QOROpenTypeGlyph& glyph = GetGlyph(code);
  const QOROpenTypeFont& font = glyph.GetFont();
  if (&font == this || version >= FirstVersionWithUserFonts) return glyph;
  return version < FirstVersionWithOtherFonts || IsUserFont(font) ? GetGlyph(0) : glyph;
}

QOROpenTypeFont::PairAdjustment QOROpenTypeFont::GetPairAdjustment(char16_t code, char16_t next,
                                                                   const Attributes& attributes) {
  PairAdjustment result;
  if (next == 0 || (!attributes.kerning && !QORVisBaseEnv::IsKerningEnabled())) return result;
  GPOSInfo first, second;
  if (FAILED(GetGPOSInfo(code, next, first, second, result.isAttachment))) {
    result.step = GetKerningValue(code, next);
  } else if (result.isAttachment) {
    result.dx = first.dx - second.dx;
    result.dy = first.dy - second.dy;
  } else {
    result.step = first.dx;
    result.dy = first.dy;
  }
  return result;
}

void QOROpenTypeFont::MeasureCharacter(char16_t code, char16_t next, const Attributes& attributes,
                                       GlyphMeasure& measure) {
  QOROpenTypeGlyph& glyph = GetTextGlyph(code, attributes.fontVersion);
  const QOROpenTypeGlyph::Metrics& metrics = glyph.GetOpenTypeGlyphMetrics();
  measure.cell = {metrics.top, metrics.bottom, metrics.advance, 0};
  measure.cell.right += GetPairAdjustment(code, next, attributes).step;
  measure.stretchesGap = true;
  if (&glyph.GetFont() == this) return;
  measure.unitHeight = GetUnitHeight(glyph.GetFont());
  measure.scale = measure.scaleY = attributes.height / static_cast<float>(measure.unitHeight);
  measure.scaleX = measure.scaleY * attributes.ratio;
}

std::vector<QOROpenTypeFont::PlacedGlyph> QOROpenTypeFont::PlaceGlyphs(const QORUnicodeString& text,
                                                                       const Attributes& attributes,
                                                                       QORMathPoint2Df& end) {
  const unsigned version =
      attributes.fontVersion == 0xFFFFFFFF ? QOR2DGeometricTextGP::GetTextVersion() : attributes.fontVersion;
  const std::u16string codes = SplitThaiVowels(text);
  std::vector<PlacedGlyph> result;
  result.reserve(codes.size());
  QORMathPoint2Df pen;  // in units of this font
  PairAdjustment pair;  // with the character before
  for (size_t i = 0; i < codes.size(); ++i) {
    PlacedGlyph placed{&GetTextGlyph(codes[i], version), 0, 0, {}};
    const QOROpenTypeGlyph::Metrics& metrics = placed.glyph->GetOpenTypeGlyphMetrics();
    const auto unitHeight = static_cast<float>(GetUnitHeight(placed.glyph->GetFont()));
    // Capitals of all fonts have the height of the text.
    const float unit = static_cast<float>(GetUnitHeight(*this)) / unitHeight;
    for (int k = 0; k < 4; ++k) placed.matrix[k] = attributes.matrix[k] * unit;

    const auto advance = static_cast<float>(metrics.advance), top = static_cast<float>(metrics.top);
    const auto bottom = static_cast<float>(metrics.bottom);
    const float gap = unitHeight * attributes.spacing;
    const bool isFirst = i == 0;
    switch (attributes.textPath) {
      case Attributes::Down:
        placed.x = -advance / 2;
        placed.y = isFirst ? 0 : pen.y / unit - top;
        pen.y = (placed.y + bottom - gap) * unit;
        break;
      case Attributes::Left:
        placed.x = isFirst ? advance : pen.x / unit - advance;
        pen.x = (placed.x - gap) * unit;
        break;
      case Attributes::Up:
        placed.x = -advance / 2;
        placed.y = isFirst ? 0 : pen.y / unit - bottom;
        pen.y = (placed.y + top + gap) * unit;
        break;
      default:
        placed.x = pen.x / unit;
        pen.x += (advance + gap) * unit;
    }
    // A mark lies where the character before it says; what follows keeps its place.
    if (pair.isAttachment) {
      placed.x = result.back().x + static_cast<float>(pair.dx);
      placed.y = result.back().y;
    }
    placed.y += static_cast<float>(pair.dy);
    result.push_back(placed);

    pair = GetPairAdjustment(codes[i], i + 1 < codes.size() ? codes[i + 1] : u'\0', attributes);
    const auto step = static_cast<float>(pair.step);
    pen.x += attributes.textPath == Attributes::Left ? -step : step;
  }
  end = pen;
  return result;
}

HRESULT QOROpenTypeFont::GetTextPolyLine(QORUnicodeString text, Attributes& attributes,
                                         QOR2DGeomTextPolylineList& out) {
  out.Clear();
  if (text.IsEmpty()) return E_FAIL;
  QORMathPoint2Df end;
  for (const PlacedGlyph& placed : PlaceGlyphs(text, attributes, end)) {
    if (!placed.AppendTo(out, placed.glyph->GetGlyphPolylineList())) return E_FAIL;
  }
  return S_OK;
}

HRESULT QOROpenTypeFont::GetTextPolygon(QORUnicodeString text, Attributes& attributes,
                                        QOR2DGeomTextTriPrimitiveList& out) {
  out.Clear();
  QORMathPoint2Df end;
  const std::vector<PlacedGlyph> glyphs = PlaceGlyphs(text, attributes, end);
  TessellationLevel = 100;
  for (const PlacedGlyph& placed : glyphs) {
    if (!placed.AppendTo(out, placed.glyph->GetGlyphTriPrimitiveList())) return E_FAIL;
  }
  return S_OK;
}

QORMathPoint2D QOROpenTypeFont::GetDistanceForGlyph(const QORUnicodeString& text,
                                                    const Attributes& attributes) {
  QORMathPoint2Df end;
  PlaceGlyphs(text, attributes, end);
  const float* const matrix = attributes.matrix;
  return QORMathPoint2D(end.x * matrix[0] + end.y * matrix[1], end.x * matrix[2] + end.y * matrix[3]);
}
