/*
 * Reads a text of pen moves into glyphs made of polylines, and lays out texts with them.
 * ReadFontFile drives a StrokeFontReader: the header comes first, since its cell decides where the
 * pen starts and how large an empty glyph is, then glyph after glyph goes into the table and
 * widens the extents. SetReplacement then picks the glyph for missing characters, without which
 * GetTextPolyLine refuses to work. A text first borrows the glyphs that the table lacks and then
 * places them one by one with a GlyphPen.
 */
#include "outlines/QORStrokeFont.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <memory>

#include "System/QORFiles.h"
#include "System/QORLetterMarks.h"
#include "System/QORSysStrtok.h"
#include "fonts/FontUtilities.h"
#include "fonts/QORFontResourceError.h"
#include "outlines/BorrowedGlyph.h"

QORImplementClass(QORStrokeFont, QORFont);

namespace {

// Lies outside the range of a step, -64 to 63, so it can't be mistaken for a move.
constexpr int PenLift = 128;
constexpr size_t MaxPoints = 2048;

// Reads a font file line by line; longer lines come in pieces.
class StrokeFontReader {
 public:
  StrokeFontReader(QORStrokeFont& font, FILE* file) : _font(font), _file(file) {}

  void ReadHeader();
  // Null at the end of the file.
  std::unique_ptr<QORStrokeGlyph> ReadGlyph();

 private:
  bool ReadLine();
  // Hands over the text once per line; after that the null pointer makes the tokenizer go on from
  // _rest. Tokens point into _text, so they are gone after the next ReadLine. Spaces alone
  // separate them, so a line break stays on the last token or forms one of its own.
  const char* NextToken() { return QORSysStrtok(std::exchange(_cut, nullptr), " ", &_rest); }
  int ReadNumber(const char* token, const std::string& name) const;
  bool IsBlankLine() const;
  bool ReadGlyphHeader(QORStrokeGlyph& glyph);
  bool ReadSteps(QORStrokeGlyph& glyph);
  void Step(QORStrokeGlyph& glyph, int dx, int dy);
  void SetBounds(QORStrokeGlyph& glyph) const;

  // The font and the file are borrowed; ReadFontFile keeps the file open longer than the reader
  // lives.
  QORStrokeFont& _font;
  FILE* const _file;
  int _line = 0;
  char _text[161];
  char* _cut = nullptr;   // the text, until its first token is taken
  char* _rest = nullptr;  // behind the last token

  // With _penDown false the next step moves without drawing. _strokeOpen tells whether the current
  // stroke already has its entry in StrokePointCounts.
  bool _penDown = false, _strokeOpen = false;
  int _x = 0, _y = 0;
  int _reachedRight = 0, _reachedLeft = 0;  // moves included
};

bool StrokeFontReader::ReadLine() {
  if (!fgets(_text, sizeof(_text), _file)) return false;
  // Counts pieces, so a line of more than 160 characters raises the number in error messages by
  // more than one.
  ++_line;
  _cut = _text;
  return true;
}

// A line break may hang on the last number of a line.
int StrokeFontReader::ReadNumber(const char* token, const std::string& name) const {
  int value = 0;
  const char* const end = token + strcspn(token, "\r\n");
  // from_chars doesn't accept a plus sign, so it is skipped. The whole token must be a number:
  // "+12" gives 12, while "12a" is an error.
  const auto [rest, error] = std::from_chars(token + (*token == '+'), end, value);
  if (error != std::errc() || rest != end) {
    QORThrowFontError(FoSxInteger, name.c_str(), std::string(token, end).c_str(), _line);
  }
  return value;
}

void StrokeFontReader::ReadHeader() {
  const std::string& path = _font._fontFilePath;
  // Skips comments but not blank lines: an empty line before the cell size is an error.
  do {
    if (!ReadLine()) QORThrowFontError(FoSxIncompFont, path.c_str(), _line);
  } while (_text[0] == '/');

  char third[sizeof(_text)] = "";
  const char* const widthToken = NextToken();
  const char* const heightToken = NextToken();
  if (!widthToken || !heightToken || strchr("\r\n", *heightToken)) {
    QORThrowFontError(FoSxIncompGrid, path.c_str(), _line);
  }
  const int width = ReadNumber(widthToken, path), height = ReadNumber(heightToken, path);
  for (int place = 3; const char* const token = NextToken(); ++place) {
    _font.IsVariable |= strcmp(token, "VARIABLE") == 0;
    if (place == 3) memcpy(third, token, strcspn(token, "\r\n"));
  }
  // Decided by the third word without its line break: "50 60" and "50 60 VARIABLE" give false,
  // another third word gives true.
  _font.IsFixedWidth = *third && strcmp(third, "VARIABLE") != 0;

  if (height < -128 || height > INT16_MAX || width > 127) {
    QORThrowFontError(FoSxTopLarge, path.c_str(), _line, height);
  }
  if (width < (_font.IsFixedWidth ? -127 : 0)) {
    QORThrowFontError(FoSxWidthLarge, path.c_str(), _line, height);
  }
  const auto top = static_cast<int16_t>(height), half = static_cast<int16_t>(width / 2);
  // Centres the cell on x = 0 and stands it on the base line: "50 60" gives 60, 60, 0, 25, -25.
  const int16_t cell[] = {top, top, 0, half, static_cast<int16_t>(-half)};
  std::copy(std::begin(cell), std::end(cell), _font._fontMetrics);
}

bool StrokeFontReader::IsBlankLine() const {
  // Comments count as blank too, if the slash is the first character. strchr also finds the
  // closing null, so an empty text passes as blank.
  return strchr("/\r\n", _text[0]) || _text[strspn(_text, " ")] == '\0' ||
         strchr("\r\n", _text[strspn(_text, " ")]);
}

bool StrokeFontReader::ReadGlyphHeader(QORStrokeGlyph& glyph) {
  do {
    // The end of the file is the regular end of the glyphs here; a malformed header throws
    // instead.
    if (!ReadLine()) return false;
  } while (IsBlankLine());

  const char* const name = _font._fontName.c_str();
  const char* const mark = NextToken();
  if (!mark || (strcmp(mark, "$") != 0 && strcmp(mark, "%") != 0)) QORThrowFontError(FoSxDollar, name, _line);
  const char* const codeToken = NextToken();
  if (!codeToken || strlen(codeToken) != 4) QORThrowFontError(FoSxCodeLength, name, _line);
  int code;
  if (HexaStringToInt(codeToken, code) != 0) QORThrowFontError(FoSxHexaCode, name, _line);
  // Four hexadecimal digits can't exceed FFFF, so the cast loses nothing.
  glyph.code = static_cast<char16_t>(code);
  // In a variable font four more words must follow the code; they are checked for presence and not
  // used.
  for (int i = 0; _font.IsVariable && i < 4; ++i) {
    if (!NextToken()) QORThrowFontError(FoSxVarDescr, name, _line);
  }
  return true;
}

// Makes one step. In the cell 50 60 the pen starts at (-25, 0): "5 60" moves it to (-20, 60), "40
// 0" opens a stroke with that point and adds (20, 60), and "128 0" ends the stroke. "-20 0" then
// moves to (0, 60), and "0 -60" draws a second stroke down to (0, 0).
void StrokeFontReader::Step(QORStrokeGlyph& glyph, int dx, int dy) {
  const char* const name = _font._fontName.c_str();
  if (dx == PenLift) {
    if (dy != 0) QORThrowFontError(FoSx128000, name, _line);
    // The pen must be down to be lifted, so a glyph can't begin with a lift and two lifts can't
    // follow one another.
    if (!_penDown) QORThrowFontError(FoSxWrong128, name, _line);
    _penDown = _strokeOpen = false;
    return;
  }
  const auto isInRange = [](int from, int step) {
    // Points are stored in 16 bits, so the position is limited as well as the step.
    return step >= -64 && step <= 63 && std::abs(from + step) <= INT16_MAX;
  };
  if (!isInRange(_x, dx) || !isInRange(_y, dy)) QORThrowFontError(FoSxOutOfRange, name, _line, dy);
  const int x = _x + dx, y = _y + dy;
  const auto addPoint = [&] {
    glyph.points.push_back({static_cast<int16_t>(_x), static_cast<int16_t>(_y)});
    ++glyph.StrokePointCounts.back();
  };
  // A stroke is opened by its first drawn step, not by the move before it, so moves leave no empty
  // strokes. Its starting point is added before _x and _y change.
  if (_penDown && !_strokeOpen) {
    glyph.StrokePointCounts.push_back(0);
    addPoint();
    _strokeOpen = true;
  }
  _x = x, _y = y;
  _reachedRight = std::max(_reachedRight, x);
  _reachedLeft = std::min(_reachedLeft, x);
  if (_penDown) addPoint();
  // Also after a move: one step without drawing follows a start or a lift, and the steps after it
  // draw.
  _penDown = true;
}

// False once the glyph has ended.
bool StrokeFontReader::ReadSteps(QORStrokeGlyph& glyph) {
  const std::string& name = _font._fontName;
  while (const char* const token = NextToken()) {
    // What follows the semicolon on its line is ignored, because the next glyph begins by reading
    // a new line.
    if (*token == ';') return false;
    if (strchr("\r\n", *token)) return true;
    const char* const second = NextToken();
    // Both numbers of a pair must stand on the same line.
    if (!second || strchr("\r\n", *second)) QORThrowFontError(FoSxPartialPair, name.c_str(), _line);
    if (glyph.points.size() >= MaxPoints) QORThrowFontError(FoSxTooMany, name.c_str(), _line);
    const int dx = ReadNumber(token, name), dy = ReadNumber(second, name);
    Step(glyph, dx, dy);
  }
  return true;
}

void StrokeFontReader::SetBounds(QORStrokeGlyph& glyph) const {
  const int16_t* const cell = _font._fontMetrics;
  // A glyph without strokes, such as a space, gets a box from the cell. The cell 60, 60, 0, 25,
  // -25 gives top 60, bottom -1, right 16 and left -16; the limits of 1 and -1 keep the box from
  // being empty.
  if (glyph.points.empty()) {
    const auto part = [](int value) { return static_cast<int>(value * 0.6666); };
    glyph.top = std::max<int>(cell[1], std::max(part(cell[1]), 1));
    glyph.bottom = std::min(part(cell[2]), -1);
    glyph.right = std::max(part(cell[3]), 1);
    glyph.left = std::min(part(cell[4]), -1);
    return;
  }
  for (const GlyphPoint& point : glyph.points) {
    glyph.top = std::max<int>(glyph.top, point.y);
    glyph.bottom = std::min<int>(glyph.bottom, point.y);
    glyph.right = std::max<int>(glyph.right, point.x);
    glyph.left = std::min<int>(glyph.left, point.x);
  }
  // Patterns of line types follow one another as their pens moved.
  if (_font._isLineFontLibrary) glyph.right = _reachedRight, glyph.left = _reachedLeft;
}

std::unique_ptr<QORStrokeGlyph> StrokeFontReader::ReadGlyph() {
  auto glyph = std::make_unique<QORStrokeGlyph>();
  if (!ReadGlyphHeader(*glyph)) return nullptr;
  _penDown = _strokeOpen = false;
  // The cell 50 60 starts the pen at -25; with a fixed width it starts at 0.
  _x = _font.IsFixedWidth ? 0 : -((_font._fontMetrics[3] - _font._fontMetrics[4]) / 2);
  _y = 0;
  _reachedLeft = _x, _reachedRight = 0;
  while (ReadSteps(*glyph)) {
    do {
      // A last glyph without its semicolon is still accepted.
      if (!ReadLine()) {
        SetBounds(*glyph);
        return glyph;
      }
    } while (IsBlankLine());
  }
  SetBounds(*glyph);
  return glyph;
}

}  // namespace

void QORStrokeGlyph::AddPolylines(const float* offset, const float* matrix,
                                  QOR2DGeomTextPolylineList& out) const {
  if (!out.ReserveMore(static_cast<int>(StrokePointCounts.size()), static_cast<int>(points.size()))) return;
  // Taken after ReserveMore, which may have replaced the buffer. A point takes two floats.
  float* to = out.points + 2 * out.pointCount;
  for (const GlyphPoint point : points) {
    TransformGlyphPointShort(offset, matrix, point, to);
    to += 2;
  }
  std::copy(StrokePointCounts.begin(), StrokePointCounts.end(), out.polylinePointCounts + out.polylineCount);
  out.pointCount += static_cast<int>(points.size());
  out.polylineCount += static_cast<int>(StrokePointCounts.size());
}

QORStrokeFont::QORStrokeFont(int fontIndex) : QORFont(fontIndex) {
  SetFontType(QORFontTypeStroke);
}

void QORStrokeFont::AddGlyph(QORStrokeGlyph* glyph) {
  // The table takes over the glyph. The slot must be empty, or the old glyph would be lost;
  // ReadFontFile checks that.
  _glyphs[glyph->code] = glyph;
  int16_t* const all = _glyphExtents;
  const auto widen = [&](int word, int high, int low) {
    all[word] = static_cast<int16_t>(std::max<int>(all[word], high));
    all[word + 1] = static_cast<int16_t>(std::min<int>(all[word + 1], low));
  };
  widen(0, glyph->top, glyph->bottom);
  widen(2, glyph->right, glyph->left);
  // Arrows, technical signs and private characters don't tell how high texts are.
  const int page = glyph->code >> 8;
  const bool isSign = (page >= 0x21 && page <= 0x27) || (page >= 0xF0 && page <= 0xF7);
  if (!isSign) widen(4, glyph->top, glyph->bottom);
}

void QORStrokeFont::SetReplacement() {
  // The underscore is preferred, then the space, then the first character found up to the tilde.
  // With none of them loading fails, so a loaded font has a replacement.
  for (char16_t code : {u'_', u' '}) {
    if (!_replacementGlyph) _replacementCode = code, _replacementGlyph = _glyphs[code];
  }
  for (char16_t code = u' '; code <= u'~' && !_replacementGlyph; ++code) {
    _replacementCode = code, _replacementGlyph = _glyphs[code];
  }
  if (!_replacementGlyph) QORThrowFontError(FoInNoDefaultChar, _fontFilePath.c_str());
}

char16_t QORStrokeFont::FindWidest(char16_t first, char16_t last) const {
  char16_t widest = 0;
  int width = -1;
  // last must be below 0xFFFF, or code would wrap to 0 and the loop would not end. Of equally wide
  // glyphs the first wins, and 0 means that none was found.
  for (char16_t code = first; code <= last; ++code) {
    const QORStrokeGlyph* const glyph = GetGlyph(code);
    if (glyph && glyph->right - glyph->left > width) widest = code, width = glyph->right - glyph->left;
  }
  return widest;
}

void QORStrokeFont::ReadFontFile() {
  _replacementCode = 0, _replacementGlyph = nullptr;
  const QORFileHolder file(QOROpenFile(_fontFilePath.c_str(), "rb"));
  if (!file) QORThrowFontError(FoInNotReadable, _fontFilePath.c_str());
  StrokeFontReader reader(*this, file.get());
  reader.ReadHeader();
  // Maxima start far too low and minima far too high, so the first glyph sets both.
  for (int i = 0; i < 6; ++i) _glyphExtents[i] = i % 2 ? 30000 : -30000;
  while (std::unique_ptr<QORStrokeGlyph> glyph = reader.ReadGlyph()) {
    // Of two glyphs with the same code the first stays; the later one is freed with its
    // unique_ptr.
    if (!_glyphs[glyph->code]) AddGlyph(glyph.release());
  }
  SetReplacement();

  const bool japanese = GetGlyph(0x672D), korean = GetGlyph(0xAC1D);
  HasCJKGlyphs = japanese || korean || GetGlyph(0x5F1B) || GetGlyph(0x96F9);
  HasJapaneseAndKorean = japanese && korean;
  // Measured before texts borrow glyphs into the table, so that the widths come from the file's
  // own characters.
  WidestHalfWidthKatakana = FindWidest(0xFF61, 0xFF9F);
  WidestHalfWidthHangul = FindWidest(0xFFA0, 0xFFDC);
}

void QORStrokeFont::SetFixedWidth(char16_t code, const QORStrokeGlyph* glyph, GlyphCell& cell) const {
  cell.right = _fontMetrics[3], cell.left = _fontMetrics[4];
  if (glyph && glyph->isBorrowed) {
    // A borrowed glyph may be wider than the cell, which then grows to hold it.
    cell.right = std::max(cell.right, glyph->right), cell.left = std::min(cell.left, glyph->left);
    return;
  }
  if (!HasCJKGlyphs) return;
  const bool katakana = code >= 0xFF61 && code <= 0xFF9F, hangul = code >= 0xFFA0 && code <= 0xFFDC;
  const char16_t widest = katakana ? WidestHalfWidthKatakana : hangul ? WidestHalfWidthHangul : u'\0';
  if (widest) {
    const QORStrokeGlyph& reference = *GetGlyph(widest);
    // Centres the widest glyph's width in the cell: a cell from -25 to 25 and a reference from -12
    // to 12 give -12 to 12.
    const int middle = (cell.right + cell.left) / 2, half = (reference.right - reference.left) / 2;
    cell.right = middle + half, cell.left = middle - half;
  } else if (!HasJapaneseAndKorean && code < 0x80 && glyph) {
    // Beside CJK characters, codes below 0x80 keep their own width, unless the font has both
    // Japanese and Korean.
    cell.right = glyph->right, cell.left = glyph->left;
  }
}

void QORStrokeFont::PrepareGlyphs(const char16_t* text, int length) {
  // If BorrowStrokes gives null, the slot stays empty: the replacement is shown and the next text
  // tries again.
  for (const char16_t code : std::u16string_view(text, static_cast<size_t>(length)))
    if (!_glyphs[code]) _glyphs[code] = BorrowStrokes(*this, code).release();
}

bool QORStrokeFont::HasBeside(char16_t, char16_t other) {
  // Borrows first, so a character from another font counts as present.
  PrepareGlyphs(&other, 1);
  return GetGlyph(other);
}

void QORStrokeFont::MeasureCharacter(char16_t code, const QOR2DGeomTextAttributeSet& attributes,
                                     GlyphMeasure& measure) {
  constexpr unsigned stretchingVersion = 1000;
  if (const QORStrokeGlyph* const glyph = GetGlyphOrReplacement(code)) measure.cell = glyph->GetCell();
  measure.stretchesGap =
      attributes.fontVersion == stretchingVersion && attributes.textPath == QOR2DGeomTextAttributeSet::Right;
}

HRESULT QORStrokeFont::GetTextPolyLine(QORUnicodeString text, QOR2DGeomTextAttributeSet& attributes,
                                       QOR2DGeomTextPolylineList& out) {
  out.Clear();
  if (!_replacementGlyph) return E_FAIL;
  // 0xFFFF means that the font doesn't override the pitch of the text.
  const int pitch = _fontTextOverride == 0xFFFF ? attributes.pitchMode : _fontTextOverride;
  GlyphPen pen(attributes, QORMathPoint2Df(), _fontMetrics[1] * attributes.spacing);
  std::u16string codes = JoinMarks({text.ConvertToUCChar(), static_cast<size_t>(text.GetLengthInChar())});
  // Joined marks would otherwise take a glyph and a place of their own.
  std::erase(codes, QORJoinedMark);
  PrepareGlyphs(codes.data(), static_cast<int>(codes.size()));
  for (size_t i = 0; i < codes.size(); ++i) {
    const QORStrokeGlyph* const glyph = GetGlyphOrReplacement(codes[i]);
    GlyphCell cell = glyph->GetCell();
    // Pitch 1 keeps the glyph's own width; other values use the common cell.
    if (pitch != 1) SetFixedWidth(codes[i], glyph, cell);
    const QORMathPoint2Df place = pen.Place(cell, (cell.left + cell.right) * 0.5f);
    glyph->AddPolylines(&place.x, attributes.matrix, out);
  }
  return S_OK;
}
