// Lays texts out and puts their shapes together.
#include <array>
#include <string>
#include <utility>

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

// Moves along the path of a text, in units of the text's font. Glyphs of a column are centred on it.
class Pen {
 public:
  explicit Pen(int path) : _path(path) {}

  const QORMathPoint2Df& GetPosition() const { return _at; }
  // Answers the origin of the next glyph, and moves behind that. Metrics, gap and answer are in units of the
  // glyph's font, of which one counts `unit` here.
  QORMathPoint2Df Place(const QOROpenTypeGlyph::Metrics& metrics, float gap, float unit);
  void Kern(int step) { _at.x += static_cast<float>(_path == Attributes::Left ? -step : step); }

 private:
  int _path;
  bool _isAtStart = true;
  QORMathPoint2Df _at;
};

QORMathPoint2Df Pen::Place(const QOROpenTypeGlyph::Metrics& metrics, float gap, float unit) {
  const auto advance = static_cast<float>(metrics.advance), top = static_cast<float>(metrics.top);
  const auto bottom = static_cast<float>(metrics.bottom);
  const bool isFirst = std::exchange(_isAtStart, false);
  QORMathPoint2Df origin;
  switch (_path) {
    case Attributes::Down:
      origin = QORMathPoint2Df(-advance / 2, isFirst ? 0 : _at.y / unit - top);
      _at.y = (origin.y + bottom - gap) * unit;
      break;
    case Attributes::Left:
      origin.x = isFirst ? advance : _at.x / unit - advance;
      _at.x = (origin.x - gap) * unit;
      break;
    case Attributes::Up:
      origin = QORMathPoint2Df(-advance / 2, isFirst ? 0 : _at.y / unit - bottom);
      _at.y = (origin.y + top + gap) * unit;
      break;
    default:
      origin.x = _at.x / unit;
      _at.x += (advance + gap) * unit;
  }
  return origin;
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
  // In text units.
  std::array<float, 2> GetOffset() const {
    return {x * matrix[0] + y * matrix[1], x * matrix[2] + y * matrix[3]};
  }

  QOROpenTypeGlyph* glyph;
  float x, y;       // in units of the glyph's font
  float matrix[4];  // turns these into text units
};

QOROpenTypeGlyph& QOROpenTypeFont::GetTextGlyph(char16_t code, unsigned version) {
  QOROpenTypeGlyph& glyph = *GetGlyph(code);
  if (!glyph.IsFromAssociatedFont() || version >= FirstVersionWithUserFonts) return glyph;
  return version < FirstVersionWithOtherFonts || IsUserFont(glyph.GetFont()) ? *GetGlyph(0) : glyph;
}

QOROpenTypeFont::PairAdjustment QOROpenTypeFont::GetPairAdjustment(QOROpenTypeGlyph& glyph, char16_t next,
                                                                   const Attributes& attributes) const {
  PairAdjustment result;
  if (next == 0 || (!attributes.kerning && !QORVisBaseEnv::IsKerningEnabled())) return result;
  if (glyph.GetContourCount() == 0) return result;  // a space keeps its width
  const char16_t code = glyph.GetGlyphCodeChar();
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
  const QOROpenTypeGlyph::Metrics metrics = glyph.GetOpenTypeGlyphMetrics();
  measure.kerning = GetPairAdjustment(glyph, next, attributes).step;
  measure.cell = {metrics.top, metrics.bottom, metrics.advance + measure.kerning, 0};
  measure.stretchesGap = true;
  if (!glyph.IsFromAssociatedFont()) return;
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
  Pen pen(attributes.textPath);
  PairAdjustment pair;  // with the character before
  for (size_t i = 0; i < codes.size(); ++i) {
    PlacedGlyph placed{&GetTextGlyph(codes[i], version), 0, 0, {}};
    const QOROpenTypeGlyph::Metrics metrics = placed.glyph->GetOpenTypeGlyphMetrics();
    const auto unitHeight = static_cast<float>(GetUnitHeight(placed.glyph->GetFont()));
    // Capitals of all fonts have the height of the text.
    const float unit = static_cast<float>(GetUnitHeight(*this)) / unitHeight;
    for (int k = 0; k < 4; ++k) placed.matrix[k] = attributes.matrix[k] * unit;

    const QORMathPoint2Df place = pen.Place(metrics, unitHeight * attributes.spacing, unit);
    placed.x = place.x, placed.y = place.y;
    // A mark lies where the character before it says; what follows keeps its place.
    if (pair.isAttachment) {
      placed.x = result.back().x + static_cast<float>(pair.dx);
      placed.y = result.back().y;
    }
    placed.y += static_cast<float>(pair.dy);
    result.push_back(placed);

    pair = GetPairAdjustment(*placed.glyph, i + 1 < codes.size() ? codes[i + 1] : u'\0', attributes);
    pen.Kern(pair.step);
  }
  end = pen.GetPosition();
  return result;
}

HRESULT QOROpenTypeFont::GetTextPolyLine(QORUnicodeString text, Attributes& attributes,
                                         QOR2DGeomTextPolylineList& out) {
  out.Clear();
  if (text.IsEmpty()) return E_FAIL;
  QORMathPoint2Df end;
  for (const PlacedGlyph& placed : PlaceGlyphs(text, attributes, end)) {
    if (!out.Append(placed.glyph->GetGlyphPolylineList(), placed.GetOffset().data(), placed.matrix))
      return E_FAIL;
  }
  return S_OK;
}

HRESULT QOROpenTypeFont::GetTextPolygon(QORUnicodeString text, Attributes& attributes,
                                        QOR2DGeomTextTriPrimitiveList& out) {
  StartPolygon(out);
  QORMathPoint2Df end;
  const std::vector<PlacedGlyph> glyphs = PlaceGlyphs(text, attributes, end);
  TessellationLevel = 100;
  for (const PlacedGlyph& placed : glyphs) {
    if (!AppendToPolygon(*placed.glyph, placed.GetOffset().data(), placed.matrix, out)) return E_FAIL;
  }
  return S_OK;
}

QORMathPoint2D QOROpenTypeFont::GetDistanceForGlyph(const QORUnicodeString& text,
                                                    const QOROpenTypeFont* nextFont,
                                                    const Attributes& attributes) {
  if (!nextFont || attributes.scaleY == 0) return QORMathPoint2D(0, 0);
  Attributes line = attributes;
  line.textPath = Attributes::Right;
  QORMathPoint2Df end;
  PlaceGlyphs(text, line, end);
  // In units of the font that the matrix was made for.
  const double width = double{end.x} * attributes.height / GetUnitHeight(*this) / attributes.scaleY;
  return QORMathPoint2D(attributes.matrix[0] * width, attributes.matrix[2] * width);
}
