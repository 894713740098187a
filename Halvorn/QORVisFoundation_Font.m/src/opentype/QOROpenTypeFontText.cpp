// Lays texts out and puts their shapes together.
#include <algorithm>
#include <array>
#include <cmath>
#include <string>

#include "Math/QORMathPoint.h"
#include "System/QORLetterMarks.h"
#include "System/QORMutex.h"
#include "System/QORReportsAfterLock.h"
#include "base/QORVisBaseEnv.h"
#include "fonts/QORFontMapManager.h"
#include "opentype/QOROpenTypeFont.h"
#include "opentype/SfntPen.h"
#include "twod/QOR2DGeometricTextGP.h"

using Attributes = QOR2DGeomTextAttributeSet;

namespace {

// From this version on, characters of other fonts take the place of missing ones, in their own proportions;
// later also the user's own characters.
constexpr unsigned FirstVersionWithOtherFonts = 20000, FirstVersionWithUserFonts = 21000;

// The user's fonts lie in the registry behind the regular ones, so the index alone tells them
// apart.
bool IsUserFont(const QORFont& font) {
  return font._fontIndex >= QORFont::sEnvFontCount && font._fontIndex < QORFont::sEnvIncludingTTEFontCount;
}

// The Thai vowel "am" is written as two signs, of which the first stands below the tone mark.
std::u16string SplitThaiVowels(const std::u16string& text) {
  // After a tone mark the first sign is inserted before that mark: 0E19 0E49 0E33 becomes 0E19
  // 0E4D 0E49 0E32. The text grows by one unit for each vowel, so places in the result no longer
  // match those in the source.
  constexpr char16_t saraAm = 0x0E33, nikhahit = 0x0E4D, saraAa = 0x0E32;
  std::u16string result;
  for (const char16_t unit : text) {
    if (unit != saraAm) {
      result += unit;
      continue;
    }
    const bool hasTone = !result.empty() && result.back() >= 0x0E48 && result.back() <= 0x0E4B;
    result.insert(result.end() - (hasTone ? 1 : 0), nikhahit);
    result += saraAa;
  }
  return result;
}

// Texts may have no height.
float GetRatio(float scale, float other) {
  return other == 0 ? 1 : scale / other;
}

// In units of the font.
struct GlyphBox {
  explicit GlyphBox(QOROpenTypeGlyph& glyph) {
    const QOR2DGeomTextPolylineList& lines = glyph.GetGlyphPolylineList();
    // The points are stored as pairs of x and y, hence the step of two.
    for (const float* point = lines.points; point < lines.points + 2 * lines.pointCount; point += 2) {
      left = std::min(left, point[0]), right = std::max(right, point[0]);
      bottom = std::min(bottom, point[1]), top = std::max(top, point[1]);
    }
  }
  // A glyph without points keeps these infinite values. Center notices them by its test for finite
  // results.
  float left = INFINITY, bottom = INFINITY, right = -INFINITY, top = -INFINITY;
};

}  // namespace

// A character of a text. Distances are in units of the glyph's font.
struct QOROpenTypeFont::TextGlyph {
  QOROpenTypeFont& GetFont() const { return glyph->GetFont(); }
  void KernBehind(TextGlyph& before);

  QOROpenTypeGlyph* glyph;
  char16_t code;
  float scaleY;        // text units for a font unit
  int kerning = 0;     // moves what follows
  int rise = 0;        // moves this letter
  int letter = -1;     // of a mark: the place in the text of the letter that carries it
  int dx = 0, dy = 0;  // from the origin of that letter
};

// The last letter of a text so far, with its marks.
class QOROpenTypeFont::MarkedLetter {
 public:
  // Keeps a reference to the list and not to its elements, so letters and marks are remembered by
  // their places.
  MarkedLetter(std::vector<TextGlyph>& text) : _text(text) {}

  // Forgets the marks of the letter before. It must have been called once before GetPlace or Add,
  // which need a first place; GetTextGlyphs ensures this by starting a letter at index 0.
  void Start(size_t place) {
    _places.assign(1, place);
    _codes.assign(1, _text[place].code);
  }
  size_t GetPlace() const { return _places.front(); }
  // Puts a mark where it belongs.
  void Add(size_t place);

 private:
  bool Attach(TextGlyph& mark) const;
  bool Center(TextGlyph& mark) const;

  std::vector<TextGlyph>& _text;
  // Runs parallel to _codes, with the letter first and its marks behind it. The carrier that
  // AttachMark returns is an index into both.
  std::vector<size_t> _places;
  std::u16string _codes;
};

// By the rules of the font.
bool QOROpenTypeFont::MarkedLetter::Attach(TextGlyph& mark) const {
  const TextGlyph& letter = _text[GetPlace()];
  // The rules hold for glyphs of one font, so a mark from another font is left to Center.
  if (&letter.GetFont() != &mark.GetFont()) return false;
  GPOSInfo onCarrier, onMark;
  const SfntTables tables = mark.GetFont().GetTables(SfntTables::WithPairs);
  // The carrier may be the letter or one of the marks already there. A negative result means that
  // the font has no rule for this mark.
  const int carrier = tables->AttachMark(_codes, mark.code, GetCharScript(letter.code), onCarrier, onMark);
  if (carrier < 0) return false;
  const TextGlyph& below = _text[_places[static_cast<size_t>(carrier)]];
  // The two anchor points are brought together. With the carrier's at (300, 700) and the mark's at
  // (100, 500) the mark moves by (200, 200), plus whatever the carrier itself was moved, so
  // stacked marks add up.
  mark.dx = below.dx + onCarrier.dx - onMark.dx;
  mark.dy = below.dy + onCarrier.dy - onMark.dy;
  return true;
}

// Where the font has no rule for the pair: over the middle of the letter, beyond all that is there already.
bool QOROpenTypeFont::MarkedLetter::Center(TextGlyph& mark) const {
  // Classes of marks. The signs of Thai and its neighbours lie between points and accents: fonts draw them in
  // place.
  enum Side {
    ShinDot = 24,
    SinDot = 25,
    LastPoint = 35,
    FirstAccent = 200,
    Touching = 202,
    Below = 220,
    Above = 230
  };
  const int side = QORGetMarkClass(mark.code);
  // Class 0 is no mark, and classes 36 to 199 stay as the font draws them. A missing glyph is not
  // centred either, since its shape says nothing about the mark.
  if (side == 0 || (side > LastPoint && side < FirstAccent) || mark.glyph->GetGlyphIndex() == 0) return false;
  const GlyphBox own(*mark.glyph);
  float left = 0, right = 0, bottom = 0, top = 0;
  for (size_t i = 0; i < _places.size(); ++i) {
    const TextGlyph& part = _text[_places[i]];
    // Brings the part into the mark's units, as the two may come from different fonts. At 0.02 and
    // 0.01 text units for a font unit the factor is 2.
    const float unit = GetRatio(part.scaleY, mark.scaleY);
    const GlyphBox box(*part.glyph);
    // The width comes from the letter alone, but the height below takes in the marks as well. A
    // second accent therefore lands above the first and still over the middle of the letter.
    if (i == 0) left = box.left * unit, right = box.right * unit;
    bottom = std::min(bottom, (box.bottom + static_cast<float>(part.dy)) * unit);
    top = std::max(top, (box.top + static_cast<float>(part.dy)) * unit);
  }
  const float dx = side == ShinDot  ? right - own.right
                   : side == SinDot ? left - own.left
                                    : (left + right - own.left - own.right) / 2;
  const float gap = side == Touching ? 0 : static_cast<float>(mark.GetFont().GetUnitHeight()) / 16;
  // The limits at 0 let an upper mark move up but not down, and a lower one down but not up. With
  // a top of 700, a gap of 100 and the mark's lower edge at 500 it rises by 300; a mark drawn high
  // enough already stays.
  const float dy = side == Above                       ? std::max(top + gap - own.bottom, 0.f)
                   : side == Below || side == Touching ? std::min(bottom - gap - own.top, 0.f)
                                                       : 0;
  if (!std::isfinite(dx + dy)) return false;  // a space has no middle
  mark.dx = static_cast<int>(dx), mark.dy = static_cast<int>(dy);
  return true;
}

void QOROpenTypeFont::MarkedLetter::Add(size_t place) {
  constexpr size_t mostMarks = 30;
  TextGlyph& mark = _text[place];
  // The codes include the letter, so 30 marks are taken. Later ones are not tied to the letter and
  // are placed like characters of their own.
  if (_codes.size() > mostMarks) return;
  // One that is drawn like a letter lies over it; others keep their place behind it.
  if (Attach(mark) || Center(mark) || mark.glyph->GetOpenTypeGlyphMetrics().advance > 0) {
    mark.letter = static_cast<int>(GetPlace());
  }
  // Recorded even if the mark was not placed, so that later marks can see it as a carrier and keep
  // clear of it.
  _places.push_back(place);
  _codes += mark.code;
}

void QOROpenTypeFont::TextGlyph::KernBehind(TextGlyph& before) {
  QOROpenTypeFont& font = GetFont();
  if (&before.GetFont() != &font || before.glyph->GetContourCount() == 0) return;  // a space keeps its width
  // Both codes fit into one key: 0x0041 before 0x0056 gives 0x00410056. The order matters, as the
  // reverse pair has its own kerning.
  const uint32_t pair = uint32_t{before.code} << 16 | code;
  auto known = font.kernedPairs.find(pair);
  if (known == font.kernedPairs.end()) {
    GPOSInfo first, second;
    bool isAttached = false;
    // The older kerning value serves when the font yields no positioning for the pair. It moves
    // sideways only, so the rise is 0.
    if (FAILED(font.GetGPOSInfo(before.code, code, first, second, isAttached))) {
      first = {font.GetKerningValue(before.code, code), 0};
    } else if (isAttached) {
      // For an attached pair the values are not used as kerning, so neither glyph moves.
      first = {};
    }
    constexpr size_t mostPairs = 100'000;  // some megabytes
    // The whole cache is emptied when it is full. This must come before emplace, because it would
    // invalidate the iterator that is read below.
    if (font.kernedPairs.size() >= mostPairs) font.kernedPairs.clear();
    known = font.kernedPairs.emplace(pair, first).first;
  }
  before.kerning = known->second.dx;
  rise = known->second.dy;
}

struct QOROpenTypeFont::PlacedGlyph {
  // In text units.
  std::array<float, 2> GetOffset(const QORMathPoint2Df& origin = {}) const {
    // The matrix is stored by rows: x uses elements 0 and 1, y uses 2 and 3. The origin is added
    // afterwards and is therefore in text units already.
    return {origin.x + x * matrix[0] + y * matrix[1], origin.y + x * matrix[2] + y * matrix[3]};
  }

  QOROpenTypeGlyph* glyph;  // null for a mark that its letter has
  float x, y;               // in units of the glyph's font
  float matrix[4];          // turns these into text units
};

// Decides by the text's version whether a glyph borrowed from another font may appear. Below 20000
// it becomes the missing glyph, from 20000 that holds just for the user's fonts, and from 21000
// every borrowed glyph is shown. Glyphs of this font are not affected.
QOROpenTypeGlyph& QOROpenTypeFont::GetTextGlyph(char16_t code, unsigned version) {
  QOROpenTypeGlyph& glyph = *GetGlyph(code);
  if (!glyph.IsFromAssociatedFont() || version >= FirstVersionWithUserFonts) return glyph;
  return version < FirstVersionWithOtherFonts || IsUserFont(glyph.GetFont()) ? *GetGlyph(0) : glyph;
}

// Looks in the font that really shows the letter, which may be a linked one, and not simply in
// this font.
bool QOROpenTypeFont::HasBeside(char16_t letter, char16_t other) {
  return GetGlyph(letter)->GetFont().GetTables()->GetGlyphIndexFromCmapCache(other) > 0;
}

// Gives exactly one glyph for each unit of the text, so places in the result are places in the
// text. MarkedLetter and MeasureCharacters both rely on that.
std::vector<QOROpenTypeFont::TextGlyph> QOROpenTypeFont::GetTextGlyphs(std::u16string_view text,
                                                                       const Attributes& attributes) {
  // The value 0xFFFFFFFF stands for no version of its own; the current text version is used then.
  const unsigned version =
      attributes.fontVersion == 0xFFFFFFFF ? QOR2DGeometricTextGP::GetTextVersion() : attributes.fontVersion;
  const bool isKerned = attributes.kerning || QORVisBaseEnv::IsKerningEnabled();
  std::vector<TextGlyph> result;
  // Besides saving time, this keeps the references to elements valid while others are added, as
  // the result does not grow beyond the text.
  result.reserve(text.size());
  MarkedLetter letter(result);
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == QORJoinedMark && i > 0) {
      // A joined mark is already part of the letter's glyph. It gets an entry to keep the places
      // in step and is tied to the letter, so that it takes no room of its own.
      const TextGlyph& whole = result[letter.GetPlace()];
      result.push_back({whole.glyph, text[i], whole.scaleY});
      result.back().letter = static_cast<int>(letter.GetPlace());
      continue;
    }
    TextGlyph& next =
        result.emplace_back(TextGlyph{&GetTextGlyph(text[i], version), text[i], attributes.scaleY});
    // Capitals of all fonts have the height of the text.
    if (next.glyph->IsFromAssociatedFont()) {
      next.scaleY = attributes.height / static_cast<float>(next.GetFont().GetUnitHeight());
    }
    // A mark at the very start has no letter to sit on and is treated as a letter itself.
    if (i > 0 && QORIsLetterMark(next.code)) {
      letter.Add(i);
      continue;
    }
    // Kerning looks at the last letter and not at the unit before, so marks in between do not
    // break a pair. It must run before Start, which replaces that letter.
    if (i > 0 && isKerned) next.KernBehind(result[letter.GetPlace()]);
    letter.Start(i);
  }
  return result;
}

// The caller must provide at least as many measures as the text has units.
void QOROpenTypeFont::MeasureCharacters(std::u16string_view text, const Attributes& attributes,
                                        std::span<GlyphMeasure> measures) {
  const std::vector<TextGlyph> glyphs = GetTextGlyphs(text, attributes);
  for (size_t i = 0; i < glyphs.size(); ++i) {
    const TextGlyph& glyph = glyphs[i];
    const QOROpenTypeGlyph::Metrics metrics = glyph.glyph->GetOpenTypeGlyphMetrics();
    GlyphMeasure& measure = measures[i];
    // The shift of a mark raises or lowers its cell, and the kerning towards the next letter goes
    // into the width.
    measure.cell = {metrics.top + glyph.dy, metrics.bottom + glyph.dy, metrics.advance + glyph.kerning, 0};
    measure.kerning = glyph.kerning;
    measure.isCarried = glyph.letter >= 0;
    measure.stretchesGap = true;
    // Units and scales are written for glyphs of other fonts alone; for this font's own glyphs
    // those fields stay as the caller set them.
    if (&glyph.GetFont() == this) continue;
    measure.unitHeight = glyph.GetFont().GetUnitHeight();
    measure.scale = measure.scaleY = glyph.scaleY;
    measure.scaleX = glyph.scaleY * attributes.ratio;
  }
}

// Joins marks, splits the Thai vowels and then walks the glyphs with a pen. Letters move the pen,
// marks take their place from their letter. The number of results can differ from the length of
// the text, and end receives the pen's last position.
std::vector<QOROpenTypeFont::PlacedGlyph> QOROpenTypeFont::PlaceGlyphs(const QORUnicodeString& text,
                                                                       const Attributes& attributes,
                                                                       QORMathPoint2Df& end) {
  const std::u16string joined =
      JoinMarks({text.ConvertToUCChar(), static_cast<size_t>(text.GetLengthInChar())});
  const std::vector<TextGlyph> glyphs = GetTextGlyphs(SplitThaiVowels(joined), attributes);
  std::vector<PlacedGlyph> result;
  result.reserve(glyphs.size());
  SfntPen pen(attributes.textPath);
  for (const TextGlyph& glyph : glyphs) {
    // Relates the glyph's units to those the matrix was made for. At 0.02 for the glyph and 0.01
    // for the text it is 2, so the matrix is doubled for this glyph.
    const float unit = GetRatio(glyph.scaleY, attributes.scaleY);
    PlacedGlyph& placed = result.emplace_back(PlacedGlyph{glyph.glyph, 0, 0, {}});
    for (int k = 0; k < 4; ++k) placed.matrix[k] = attributes.matrix[k] * unit;
    if (glyph.code == QORJoinedMark) placed.glyph = nullptr;
    if (glyph.letter >= 0) {
      // The letter stands earlier in the text, so it has been placed by now.
      const PlacedGlyph& letter = result[static_cast<size_t>(glyph.letter)];
      // The letter's position is in the units of its own font and is converted before the mark's
      // shift is added: 500 at a scale of 0.02 becomes 1000 at 0.01. The pen is not touched, so
      // marks add no width.
      const float letterUnit = GetRatio(glyphs[static_cast<size_t>(glyph.letter)].scaleY, glyph.scaleY);
      placed.x = letter.x * letterUnit + static_cast<float>(glyph.dx);
      placed.y = letter.y * letterUnit + static_cast<float>(glyph.dy);
      continue;
    }
    const float gap = static_cast<float>(glyph.GetFont().GetUnitHeight()) * attributes.spacing;
    const QORMathPoint2Df place = pen.Place(glyph.glyph->GetOpenTypeGlyphMetrics(), gap, unit);
    placed.x = place.x;
    placed.y = place.y + static_cast<float>(glyph.rise);
    // Comes after the glyph has its place, because the kerning is meant for the letters that
    // follow.
    pen.Kern(static_cast<float>(glyph.kerning) * unit);
  }
  end = pen.GetPosition();
  return result;
}

// An empty text counts as a failure. If a glyph cannot be appended, the work stops and out keeps
// what was added before.
HRESULT QOROpenTypeFont::GetTextPolyLine(QORUnicodeString text, Attributes& attributes,
                                         QOR2DGeomTextPolylineList& out) {
  out.Clear();
  if (text.IsEmpty()) return E_FAIL;
  QORMathPoint2Df end;
  for (const PlacedGlyph& placed : PlaceGlyphs(text, attributes, end)) {
    // Joined marks have no glyph here, as their shape comes with the letter.
    if (placed.glyph &&
        !out.Append(placed.glyph->GetGlyphPolylineList(), placed.GetOffset().data(), placed.matrix))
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
    if (placed.glyph && !AppendToPolygon(*placed.glyph, placed.GetOffset().data(), placed.matrix, out))
      return E_FAIL;
  }
  return S_OK;
}

// Tries plain strokes for each character first and falls back to the filled outline when there are
// none. Strokes and polygons go to static lists that are emptied at the start, so a further call
// replaces the result.
bool QOROpenTypeFont::ShowSmallText(const QORUnicodeString& text, const Attributes& attributes,
                                    const QOR2DGeomTextBoundingBox& box, float pixels) {
  constexpr int roughly = 30;  // percent of the detail
  s2DTextPolylines.Clear();
  StartPolygon(s2DTextTriPrimitives);
  SetFontTesselationLevel(roughly);
  QORMathPoint2Df end;
  const std::vector<PlacedGlyph> glyphs = PlaceGlyphs(text, attributes, end);
  TessellationLevel = 100;
  for (const PlacedGlyph& placed : glyphs) {
    if (!placed.glyph) continue;
    const QOROpenTypeFont& font = placed.glyph->GetFont();
    const int advance = placed.glyph->GetOpenTypeGlyphMetrics().advance;
    const auto show = [&](char16_t code) {
      return font.ShowStrokes(code, {placed.x, placed.y}, advance, box.textOrigin, placed.matrix, pixels);
    };
    constexpr char16_t square = u'\u25a1';  // that of a missing character would vanish; some fonts have none
    // Glyph 0 stands for a missing character. It gets the square only if the font draws something
    // there; an empty one stays invisible.
    const bool isMissing = placed.glyph->GetGlyphIndex() == 0 && placed.glyph->GetContourCount() > 0;
    // In a symbol font the code does not tell what the glyph looks like, so strokes chosen by the
    // code would show the wrong sign.
    if (!font.IsForSymbols() && show(placed.glyph->GetGlyphCodeChar())) continue;
    if (isMissing && show(square)) continue;
    AppendToPolygon(*placed.glyph, placed.GetOffset(box.textOrigin).data(), placed.matrix,
                    s2DTextTriPrimitives);
  }
  return true;
}

QORMathPoint2D QOROpenTypeFont::GetDistanceForGlyph(const QORUnicodeString& text,
                                                    const QOROpenTypeFont* nextFont,
                                                    const Attributes& attributes) {
  // A zero scale must be caught here because the width is divided by it below.
  if (!nextFont || attributes.scaleY == 0) return QORMathPoint2D(0, 0);
  // Laying out the text can change the kerning cache, so the lock is held until the end.
  const QORReportingLock lock(s_MutexForQORFont);
  Attributes line = attributes;
  // Set on the copy, so that the whole length of the text lies in end.x whatever the direction of
  // the original.
  line.textPath = Attributes::Right;
  line.scaleY = attributes.height / static_cast<float>(GetUnitHeight()) *
                QORFontMapManager::sGetFontMapManager().GetTextScale(this);
  QORMathPoint2Df end;
  PlaceGlyphs(text, line, end);
  // In units of the font that the matrix was made for.
  const double width = double{end.x} * line.scaleY / attributes.scaleY;
  // Sends the vector (width, 0) through the matrix, which needs its first column alone. For a
  // quarter turn with the matrix 0, -1, 1, 0 a width of 50 becomes (0, 50).
  return QORMathPoint2D(attributes.matrix[0] * width, attributes.matrix[2] * width);
}
