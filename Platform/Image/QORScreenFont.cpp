/*
 * Finds installed fonts through fontconfig, opens their files with FreeType and hands out glyph
 * pictures, widths and outlines. A QORScreenFont is a small value pointing to a shared Face;
 * faces, glyph caches, matches and substitute lists live in function statics behind one mutex. The
 * constructor resolves a description to a Face and computes the metrics; glyphs are drawn on first
 * use, from a substitute font when the face lacks the character. The mutex is not recursive, so
 * public methods take it while the Face methods and helpers expect it to be held.
 */
#include "Image/QORScreenFont.h"

#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H
#include FT_TRUETYPE_TABLES_H

#include <algorithm>
#include <cmath>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <tuple>
#include <unordered_map>

#include "Image/QORFreeTypeFile.h"
#include "System/QORCheck.h"
#include "System/QORLetterMarks.h"
#include "System/QORReportsAfterLock.h"

namespace {

// Guards fontconfig, the font files and their glyphs. These, like the library of the files, are never
// destroyed: fonts may be used while the process ends.
std::mutex& Mutex() {
  static std::mutex& mutex = *new std::mutex;
  return mutex;
}

// Null when FreeType cannot start; Face::Find then opens nothing and every font stays invalid.
FT_Library Library() {
  static const FT_Library library = [] {
    FT_Library made = nullptr;
    return FT_Init_FreeType(&made) == 0 ? made : nullptr;
  }();
  return library;
}

// Lets Pattern own a fontconfig pattern, so that early returns release it too.
struct DestroyPattern {
  void operator()(FcPattern* pattern) const { FcPatternDestroy(pattern); }
};
using Pattern = std::unique_ptr<FcPattern, DestroyPattern>;

// Copies the text, because fontconfig keeps ownership of the string inside the pattern. A missing
// property or a number past the last value gives an empty text, which FindInstalledFont uses to
// end its loop.
std::string GetText(FcPattern* pattern, const char* object, int number = 0) {
  FcChar8* text = nullptr;
  return FcPatternGetString(pattern, object, number, &text) == FcResultMatch ? reinterpret_cast<char*>(text)
                                                                             : "";
}

int GetNumber(FcPattern* pattern, const char* object, int missing) {
  int value = missing;
  return FcPatternGetInteger(pattern, object, 0, &value) == FcResultMatch ? value : missing;
}

// What is looked for, completed by the configuration.
Pattern MakePattern(const char* family, int weight, bool italic) {
  Pattern wanted(FcPatternCreate());
  // Without memory for the pattern there is nothing to look for; both Match and GetAllScripts test
  // for null.
  if (!wanted) return nullptr;
  FcPatternAddString(wanted.get(), FC_FAMILY, reinterpret_cast<const FcChar8*>(family));
  // Fontconfig has a weight scale of its own: 400 becomes 80 and 700 becomes 200. The clamp keeps
  // odd descriptions inside the range that the conversion knows.
  FcPatternAddInteger(wanted.get(), FC_WEIGHT, FcWeightFromOpenType(std::clamp(weight, 1, 1000)));
  FcPatternAddInteger(wanted.get(), FC_SLANT, italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
  FcPatternAddBool(wanted.get(), FC_OUTLINE, FcTrue);
  // Both substitutions have to run before matching or sorting: the first applies the rules of the
  // configuration, such as aliases of families, the second fills in what is still unset.
  FcConfigSubstitute(nullptr, wanted.get(), FcMatchPattern);
  FcDefaultSubstitute(wanted.get());
  return wanted;
}

// The best installed outline font, null when there is none.
Pattern Match(const char* family, int weight, bool italic) {
  const Pattern wanted = MakePattern(family, weight, italic);
  if (!wanted) return nullptr;
  FcResult result;
  Pattern found(FcFontMatch(nullptr, wanted.get(), &result));
  // The outline flag in the wanted pattern is a preference, and fontconfig returns the nearest
  // font even when it does not fit. The result is therefore checked again, so that a bitmap font
  // is not taken.
  FcBool isOutline = FcFalse;
  if (found && FcPatternGetBool(found.get(), FC_OUTLINE, 0, &isOutline) == FcResultMatch && isOutline)
    return found;
  // Told once per process, however many fonts are asked for. The constructor and GetSystemFont,
  // which can get here, hold the mutex through QORReportingLock instead of a plain lock_guard.
  static std::once_flag isTold;
  std::call_once(isTold,
                 [] { CheckFailure__("No font is installed: texts are missing", __FILE__, __LINE__); });
  return nullptr;
}

// FreeType counts in 1/64 pixel. Adding 32 before the shift rounds to the nearest pixel, halves
// upwards: 95 gives 1, 96 gives 2 and -77 gives -1.
constexpr int RoundToPixels(FT_Pos units26_6) {
  return static_cast<int>((units26_6 + 32) >> 6);
}

// The characters of a UTF-16 text.
template <class Call>
void ForEachCharacter(const QORUnicodeString& given, Call call) {
  // The composed copy has to stay alive during the loop, as the pointer leads into it.
  const QORUnicodeString text = QORComposeLetters(given);
  const char16_t* units = text.ConvertToUCChar();
  for (const char16_t* const end = units + text.GetLengthInChar(); units < end; ++units) {
    char32_t code = *units;
    // Joins a surrogate pair and steps over its second half: D83D DE00 gives 0x10000 + 0xF400 +
    // 0x200 = 0x1F600. A half without its partner is passed on as it is.
    if (code >= 0xD800 && code < 0xDC00 && units + 1 < end && units[1] >= 0xDC00 && units[1] < 0xE000)
      code = 0x10000 + ((code - 0xD800) << 10) + (*++units - 0xDC00);
    call(code);
  }
}

}  // namespace

// An open face of a font file with the glyphs drawn so far.
struct QORScreenFont::Face {
  // File and index are set once in Find, before the face is handed out, so GetFile and
  // GetFaceIndex read them without the lock.
  std::string file;
  int index;
  // Stays null when the file could not be opened; Find does not return such a face.
  FT_Face face = nullptr;
  int pixelSize = 0;  // the face is set to
  bool isSymbolFont = false;

  struct Sizes {
    QORScreenGlyph ascii[128];
    std::unordered_map<char32_t, QORScreenGlyph> others;  // references to its elements stay valid
  };
  // Callers keep glyph addresses after the lock is gone, so entries are not removed. The pointer
  // also keeps the large ASCII table in place on the heap.
  std::map<int, std::unique_ptr<Sizes>> sizes;
  std::map<std::pair<const QORScreenGlyph*, int>, QORScreenGlyph> kerned;  // by the pixels that they move

  // Faces by family, weight and slant: matching takes long, and the same few are asked for in many sizes.
  static auto& Matches() {
    // May hold null for a request that found nothing; the constructor looks such an entry up
    // again. Rescan empties the table, but the faces it points to belong to Find and live on.
    static auto& matches = *new std::map<std::tuple<std::string, int, bool>, Face*>;
    return matches;
  }

  // Opens a face of a file once and returns the same pointer from then on. That identity is what
  // lets fonts of different sizes share glyphs, and what keeps existing fonts usable after Rescan.
  static Face* Find(const std::string& file, int index) {
    static auto& faces = *new std::map<std::pair<std::string, int>, std::unique_ptr<Face>>;
    // A failed opening leaves an entry without a face, so the file is not tried again with every
    // request.
    std::unique_ptr<Face>& face = faces[{file, index}];
    if (!face) {
      face = std::make_unique<Face>();
      face->file = file, face->index = index;
      if (Library() && QOROpenFreeTypeFace(Library(), file.c_str(), index, &face->face) == 0)
        face->SelectCharacters();
    }
    // Fonts of fixed bitmap sizes are refused, since the metrics and glyphs here rely on free
    // scaling.
    return face->face && FT_IS_SCALABLE(face->face) ? face.get() : nullptr;
  }

  void SelectCharacters() {
    // Platform 3 with encoding 0 marks a Microsoft symbol table. One such table is enough, even if
    // the font also has a Unicode one.
    for (int i = 0; i < face->num_charmaps; ++i)
      isSymbolFont |= face->charmaps[i]->platform_id == 3 && face->charmaps[i]->encoding_id == 0;
    // Unicode is preferred; the symbol table serves when the font has no Unicode table. GetIndex
    // searches whichever was selected.
    if (FT_Select_Charmap(face, FT_ENCODING_UNICODE) != 0) FT_Select_Charmap(face, FT_ENCODING_MS_SYMBOL);
  }

  // The face is shared by fonts of many sizes, so whoever loads a glyph or asks for kerning has to
  // call this first. After a failure the size is noted as 0, which makes the next call try again
  // instead of trusting a stale size.
  bool SetPixelSize(int size) {
    if (size == pixelSize) return true;
    pixelSize = FT_Set_Pixel_Sizes(face, 0, size) == 0 ? size : 0;
    return pixelSize != 0;
  }

  // Symbol fonts have their characters 0 to 255 from U+F000 on.
  FT_UInt GetIndex(char32_t character) const {
    // Index 0 means that the font lacks the character. In a symbol font "A", 0x41, is then looked
    // for at 0xF041.
    const FT_UInt found = FT_Get_Char_Index(face, character);
    return found == 0 && isSymbolFont && character < 256 ? FT_Get_Char_Index(face, 0xF000 + character)
                                                         : found;
  }

  // In units of the font: ascent and descent of a line, both positive.
  std::pair<int, int> GetLine() const {
    const auto* const os2 = static_cast<TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2));
    // FreeType sets version 0xFFFF when the font has no OS/2 table. The sum is checked because the
    // constructor divides by it.
    if (os2 && os2->version != 0xFFFF && os2->usWinAscent + os2->usWinDescent > 0)
      return {os2->usWinAscent, os2->usWinDescent};
    // FreeType gives the descender as a negative number for what lies below the base line.
    return {face->ascender, std::abs(face->descender)};
  }

  // In units of the font, like GetLine. Without a usable value in the OS/2 table, half of the
  // widest advance serves as an estimate.
  int GetAverageWidth() const {
    const auto* const os2 = static_cast<TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2));
    return os2 && os2->version != 0xFFFF && os2->xAvgCharWidth > 0 ? os2->xAvgCharWidth
                                                                   : face->max_advance_width / 2;
  }

  // Returns the glyph from the cache of this size and draws it on first use. Null coverage is the
  // sign that it was not drawn yet, so Draw has to set the pointer whatever happens.
  const QORScreenGlyph& GetGlyph(int size, char32_t character) {
    std::unique_ptr<Sizes>& glyphs = sizes[size];
    if (!glyphs) glyphs = std::make_unique<Sizes>();
    QORScreenGlyph& glyph = character < 128 ? glyphs->ascii[character] : glyphs->others[character];
    if (!glyph.coverage) Draw(size, character, glyph);
    return glyph;
  }

  // As far from the next character as the font wants the two.
  const QORScreenGlyph& Kern(const QORScreenGlyph& glyph, int size, char32_t character, char32_t next) {
    // Kerning is a matter of pairs, so the cached glyph must not be changed: it serves the same
    // character in other texts. The result is a copy with another advance that shares the
    // coverage.
    FT_Vector distance{};
    if (!SetPixelSize(size) ||
        FT_Get_Kerning(face, GetIndex(character), GetIndex(next), FT_KERNING_UNFITTED, &distance) != 0)
      return glyph;
    const int pixels = RoundToPixels(distance.x);
    if (pixels == 0) return glyph;
    // The address of the glyph already stands for its size and character, so the key needs no more
    // than the pixels. With a distance of -77/64 pixel an advance of 12 becomes 11, and other
    // pairs that move the same glyph by -1 share this copy.
    const auto [place, isNew] = kerned.try_emplace({&glyph, pixels}, glyph);
    if (isNew) place->second.advance += pixels;
    return place->second;
  }

  // Fonts that together have the characters of all installed ones, those of this weight and slant first.
  FcFontSet* GetAllScripts() const {
    // Bold and italic give four combinations, so at most four sorted lists are made. They are kept
    // until Rescan, as sorting the installed fonts takes long.
    FcFontSet*& fonts = AllScripts()[face->style_flags & (FT_STYLE_FLAG_BOLD | FT_STYLE_FLAG_ITALIC)];
    if (!fonts) {
      const Pattern wanted = MakePattern("sans-serif", face->style_flags & FT_STYLE_FLAG_BOLD ? 700 : 400,
                                         face->style_flags & FT_STYLE_FLAG_ITALIC);
      FcResult result;
      // The third argument makes fontconfig leave out fonts that add no characters to those before
      // them, which shortens the search in FindSubstitute.
      if (wanted) fonts = FcFontSort(nullptr, wanted.get(), FcTrue, nullptr, &result);
    }
    return fonts;
  }
  static std::map<FT_Long, FcFontSet*>& AllScripts() {
    static auto& fonts = *new std::map<FT_Long, FcFontSet*>;
    return fonts;
  }

  // Another font that has the character, or null.
  Face* FindSubstitute(char32_t character) const {
    // The character sets known to fontconfig are asked first, so that files are opened just for
    // likely fonts. The opened face is then asked itself, since a font without a glyph for the
    // character would not help.
    const FcFontSet* const fonts = GetAllScripts();
    for (int i = 0; fonts && i < fonts->nfont; ++i) {
      FcCharSet* characters = nullptr;
      if (FcPatternGetCharSet(fonts->fonts[i], FC_CHARSET, 0, &characters) != FcResultMatch ||
          !FcCharSetHasChar(characters, character))
        continue;
      Face* const found = Find(GetText(fonts->fonts[i], FC_FILE), GetNumber(fonts->fonts[i], FC_INDEX, 0));
      if (found && found->GetIndex(character) != 0) return found;
    }
    return nullptr;
  }

  // Fills a new cache entry. With no glyph in this face it copies the one of a substitute; if
  // there is none either, index 0 stays and the font's sign for missing characters is drawn.
  void Draw(int size, char32_t character, QORScreenGlyph& glyph) {
    static const unsigned char nothing = 0;
    // Set before anything can fail: an entry that could not be drawn, or a space without pixels,
    // then counts as done and is not tried again. Its width and height stay 0, so there is nothing
    // to read behind the pointer.
    glyph.coverage = &nothing;
    const FT_UInt index = GetIndex(character);
    if (Face* const substitute = index == 0 ? FindSubstitute(character) : nullptr) {
      // This goes one step deep: FindSubstitute returned a face that has the character, so the
      // inner call does not search again. The copy shares the coverage of the substitute.
      glyph = substitute->GetGlyph(size, character);
      return;
    }
    // Without hinting the shapes and advances do not depend on the hinter, and embedded bitmaps
    // are passed over in favour of the outline.
    if (!SetPixelSize(size) || FT_Load_Glyph(face, index, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP) != 0)
      return;
    // Taken before rendering, so that a space or a glyph that fails to render still moves the pen.
    glyph.advance = RoundToPixels(face->glyph->advance.x);
    if (FT_Render_Glyph(face->glyph, FT_RENDER_MODE_NORMAL) != 0) return;
    const FT_Bitmap& bitmap = face->glyph->bitmap;
    if (bitmap.width == 0 || bitmap.rows == 0) return;
    glyph.width = static_cast<int>(bitmap.width), glyph.height = static_cast<int>(bitmap.rows);
    // FreeType tells the distance from the base line up to the top row. With a top of 9 and 12
    // rows the picture begins at -3, below the line.
    glyph.left = face->glyph->bitmap_left, glyph.bottom = face->glyph->bitmap_top - glyph.height;
    auto* const coverage =
        new unsigned char[size_t(glyph.width) * glyph.height];  // kept as long as the process
    // Turns the picture over: FreeType stores the top row first, a QORScreenGlyph the bottom row.
    // The pitch may be larger than the width, so rows are copied one by one.
    for (int y = 0; y < glyph.height; ++y)
      std::copy_n(bitmap.buffer + ptrdiff_t(glyph.height - 1 - y) * bitmap.pitch, glyph.width,
                  coverage + size_t(y) * glyph.width);
    glyph.coverage = coverage;
  }
};

QORScreenFont::QORScreenFont(const QORScreenFontDescription& description) {
  const QORReportingLock lock(Mutex());
  const auto [match, isNew] = Face::Matches().try_emplace(
      {description.family.ConvertToChar(), description.weight, description.italic});
  // A request that found nothing is repeated here, so a failure is not remembered for good.
  if (isNew || !match->second) {
    const Pattern found = Match(description.family.ConvertToChar(), description.weight, description.italic);
    if (found) match->second = Face::Find(GetText(found.get(), FC_FILE), GetNumber(found.get(), FC_INDEX, 0));
  }
  m_Face = match->second;
  // The font stays invalid, with size and metrics 0.
  if (!m_Face) return;
  m_HasKerning = description.kerning && FT_HAS_KERNING(m_Face->face);

  const int unitsPerEm = m_Face->face->units_per_EM;
  const auto [ascent, descent] = m_Face->GetLine();
  constexpr int defaultSize = 12, largest = 10000;
  // Keeps the size in a range that can be computed with; the negation below could otherwise
  // overflow for the smallest int.
  const int height = std::clamp(description.height, -largest, largest);
  m_PixelSize = height < 0 ? -height : defaultSize;
  // A positive height covers ascent and descent together, so the em size is derived from it. With
  // 2048 units per em, ascent 1854 and descent 434, a height of 20 gives 20 * 2048 / 2288, rounded
  // to 18.
  if (height > 0)
    m_PixelSize =
        std::max(1, static_cast<int>(std::lround(double(height) * unitsPerEm / (ascent + descent))));
  const auto toPixels = [&](int units) {
    return static_cast<int>(std::lround(double(units) * m_PixelSize / unitsPerEm));
  };
  m_Metrics.ascent = toPixels(ascent);
  m_Metrics.descent = toPixels(descent);
  // Added from the rounded parts so that they fit together exactly. In the example above 16 + 4
  // gives 20, and the internal leading is 2. Rounding may make the height differ a little from the
  // one asked for.
  m_Metrics.height = m_Metrics.ascent + m_Metrics.descent;
  m_Metrics.internalLeading = m_Metrics.height - m_PixelSize;
  m_Metrics.averageWidth = toPixels(m_Face->GetAverageWidth());
}

QORUnicodeString QORScreenFont::GetFile() const {
  return m_Face ? m_Face->file.c_str() : "";
}
int QORScreenFont::GetFaceIndex() const {
  return m_Face ? m_Face->index : 0;
}
// Needs no lock: the mark is set while the face is opened and not changed afterwards.
bool QORScreenFont::IsSymbolFont() const {
  return m_Face && m_Face->isSymbolFont;
}

QORScreenFont QORScreenFont::GetFontOf(char32_t character) const {
  const std::lock_guard lock(Mutex());
  // Size, metrics and the kerning mark are carried over; just the face is exchanged. The font
  // comes back unchanged when no substitute has the character.
  QORScreenFont font = *this;
  if (m_Face && m_Face->GetIndex(character) == 0) {
    if (Face* const other = m_Face->FindSubstitute(character)) font.m_Face = other;
  }
  return font;
}

const QORScreenGlyph& QORScreenFont::GetGlyph(char32_t character) const {
  // Callers get a reference even from an invalid font; this empty glyph has no size, no advance
  // and null coverage.
  static const QORScreenGlyph none;
  if (!m_Face) return none;
  const std::lock_guard lock(Mutex());
  return m_Face->GetGlyph(m_PixelSize, character);
}

std::vector<const QORScreenGlyph*> QORScreenFont::GetGlyphs(const QORUnicodeString& text) const {
  std::vector<const QORScreenGlyph*> glyphs;
  if (!m_Face) return glyphs;
  glyphs.reserve(text.GetLengthInChar());
  const std::lock_guard lock(Mutex());
  char32_t previous = 0;
  ForEachCharacter(text, [&](char32_t character) {
    // The advance of a glyph depends on its successor, so the previous entry is replaced once the
    // next character is known. It still points to the plain glyph then, and the last one of the
    // text keeps its own advance.
    if (m_HasKerning && !glyphs.empty())
      glyphs.back() = &m_Face->Kern(*glyphs.back(), m_PixelSize, previous, character);
    glyphs.push_back(&m_Face->GetGlyph(m_PixelSize, character));
    previous = character;
  });
  return glyphs;
}

int QORScreenFont::GetTextWidth(const QORUnicodeString& text) const {
  int width = 0;
  // GetGlyphs takes the lock itself, so it must not be held here. An invalid font gives no glyphs
  // and width 0.
  for (const QORScreenGlyph* const glyph : GetGlyphs(text)) width += glyph->advance;
  return width;
}

// Goes past the glyph cache, as the turned shape depends on the angle. It draws from this face
// without looking for a substitute; GetFontOf gives the font to use for a character that is
// missing here.
void QORScreenFont::DrawCharacter(char32_t character, float angle, int x, int y, unsigned char* pixels,
                                  int width, int height) const {
  if (!m_Face || !pixels) return;
  const std::lock_guard lock(Mutex());
  if (!m_Face->SetPixelSize(m_PixelSize)) return;
  const double radians = angle * 3.14159265358979323846 / 180;
  // FreeType wants matrix entries in 1/65536. At 90 degrees cosine is 0 and sine 65536, which
  // turns a step to the right into a step upwards.
  const auto cosine = static_cast<FT_Fixed>(std::lround(std::cos(radians) * 65536));
  const auto sine = static_cast<FT_Fixed>(std::lround(std::sin(radians) * 65536));
  FT_Matrix turn{cosine, -sine, sine, cosine};
  const FT_Face face = m_Face->face;
  FT_Set_Transform(face, &turn, nullptr);
  const FT_Error error = FT_Load_Glyph(face, m_Face->GetIndex(character),
                                       FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP | FT_LOAD_RENDER);
  // The transform stays with the shared face, so it is removed before the error is looked at;
  // otherwise later glyphs of other fonts would come out turned.
  FT_Set_Transform(face, nullptr, nullptr);
  if (error != 0) return;

  const FT_Bitmap& bitmap = face->glyph->bitmap;
  for (int row = 0; row < static_cast<int>(bitmap.rows); ++row) {
    // Rows run downwards in the bitmap and upwards in the target: with y = 3 and a top of 9, row 0
    // lands on row 11.
    const int toY = y + face->glyph->bitmap_top - 1 - row;
    if (toY < 0 || toY >= height) continue;
    for (int column = 0; column < static_cast<int>(bitmap.width); ++column) {
      const int toX = x + face->glyph->bitmap_left + column;
      if (toX < 0 || toX >= width) continue;
      unsigned char& pixel = pixels[size_t(toY) * width + toX];
      // Added up to full coverage, so that overlapping characters do not wrap around: 200 and 100
      // give 255.
      pixel = static_cast<unsigned char>(
          std::min(255, pixel + bitmap.buffer[ptrdiff_t(row) * bitmap.pitch + column]));
    }
  }
}

void QORScreenFont::GetCharacterWidths(char32_t character, int& before, int& width, int& behind) const {
  before = width = behind = 0;
  if (!m_Face) return;
  const std::lock_guard lock(Mutex());
  const QORScreenGlyph& glyph = m_Face->GetGlyph(m_PixelSize, character);
  // The space behind is what remains of the advance: 10 with 1 before and a width of 8 leaves 1.
  // It is negative when the character reaches over the next one.
  before = glyph.left, width = glyph.width, behind = glyph.advance - before - width;
}

QORScreenOutline QORScreenFont::GetOutline(char32_t character) const {
  QORScreenOutline outline;
  if (!m_Face) return outline;
  const std::lock_guard lock(Mutex());
  const FT_Face face = m_Face->face;
  if (!m_Face->SetPixelSize(m_PixelSize) ||
      FT_Load_Glyph(face, m_Face->GetIndex(character), FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP) != 0 ||
      face->glyph->format != FT_GLYPH_FORMAT_OUTLINE)
    return outline;

  const FT_Outline& points = face->glyph->outline;
  // Cubic curves cannot be recorded as quadratic runs, so such a character gives an empty outline.
  for (int i = 0; i < points.n_points; ++i)
    if (FT_CURVE_TAG(points.tags[i]) == FT_CURVE_TAG_CUBIC) return outline;
  const auto at = [&](int i) {
    return QORScreenOutline::Point{int(points.points[i].x), int(points.points[i].y)};
  };
  // FreeType stores the index of the last point of each contour, so the next one begins right
  // behind it.
  for (int number = 0, first = 0; number < points.n_contours; first = points.contours[number++] + 1) {
    const int count = points.contours[number] - first + 1;
    // A single point encloses nothing.
    if (count < 2) continue;
    // Indices may run past the end of the contour and wrap around, which lets the walk begin at
    // any point.
    const auto isOn = [&](int i) { return FT_CURVE_TAG(points.tags[first + i % count]) == FT_CURVE_TAG_ON; };
    // Begin on the outline; when no point lies there, halfway between two control points.
    int start = 0;
    while (start < count && !isOn(start)) ++start;
    const bool hasStart = start < count;
    if (!hasStart) start = 0;
    QORScreenOutline::Contour contour{at(first + start), {}};
    if (!hasStart) {
      const QORScreenOutline::Point last = at(first + count - 1);
      contour.start = {(contour.start.x + last.x) / 2, (contour.start.y + last.y) / 2};
    }
    // Visits each remaining point once. For A on, B off, C on and D on, the contour starts at A,
    // then come a quadratic run of B and C and a straight run of D.
    for (int i = hasStart ? start + 1 : start; i < start + count;) {
      QORScreenOutline::Run run{!isOn(i), {}};
      for (; i < start + count && isOn(i) != run.quadratic; ++i) run.points.push_back(at(first + i % count));
      if (run.quadratic) {
        // The run ends on the outline: at the next point, or where the contour began.
        run.points.push_back(i < start + count ? at(first + i % count) : contour.start);
        // The end point was taken into this run, so the next one must not begin with it again.
        ++i;
      }
      contour.runs.push_back(std::move(run));
    }
    outline.contours.push_back(std::move(contour));
  }
  return outline;
}

bool QORScreenFont::GetSystemFont(QORScreenFontDescription& description) {
  const QORReportingLock lock(Mutex());
  const Pattern found = Match("sans-serif", 400, false);
  if (!found) return false;
  // Replaces the whole description: height, weight and the marks go back to their defaults.
  description = {GetText(found.get(), FC_FAMILY).c_str()};
  return true;
}

bool QORScreenFont::FindInstalledFont(const QORUnicodeString& fullName, QORInstalledFont& font) {
  const std::lock_guard lock(Mutex());
  // Names the properties that the listed patterns carry; what is read below has to stand here. The
  // null ends the argument list.
  FcObjectSet* const wanted =
      FcObjectSetBuild(FC_FULLNAME, FC_FAMILY, FC_WEIGHT, FC_SLANT, FC_SPACING, FC_SYMBOL, nullptr);
  // An empty pattern fits every installed font.
  const Pattern any(FcPatternCreate());
  FcFontSet* const fonts = wanted && any ? FcFontList(nullptr, any.get(), wanted) : nullptr;
  bool isFound = false;
  for (int i = 0; fonts && i < fonts->nfont; ++i) {
    FcPattern* const pattern = fonts->fonts[i];
    // One name a language.
    bool hasName = false;
    // Ends at the first name that matches or at the first empty one, which GetText gives past the
    // last name.
    for (int n = 0; !hasName; ++n) {
      const std::string name = GetText(pattern, FC_FULLNAME, n);
      if (name.empty()) break;
      hasName = fullName == name.c_str();
    }
    if (!hasName) continue;
    isFound = true;
    FcBool isSymbol = FcFalse;
    FcPatternGetBool(pattern, FC_SYMBOL, 0, &isSymbol);
    font.family = GetText(pattern, FC_FAMILY).c_str();
    // Back from the scale of fontconfig: 80 becomes 400 and 200 becomes 700. Properties that a
    // font does not state count as regular, upright and proportional.
    font.weight = FcWeightToOpenType(GetNumber(pattern, FC_WEIGHT, FC_WEIGHT_REGULAR));
    font.italic = GetNumber(pattern, FC_SLANT, FC_SLANT_ROMAN) != FC_SLANT_ROMAN;
    font.characterSet = isSymbol ? 2 : 0;
    font.pitchAndFamily = GetNumber(pattern, FC_SPACING, FC_PROPORTIONAL) == FC_PROPORTIONAL ? 2 : 1;
  }
  if (fonts) FcFontSetDestroy(fonts);
  if (wanted) FcObjectSetDestroy(wanted);
  return isFound;
}

std::vector<QORUnicodeString> QORScreenFont::GetInstalledFiles() {
  const std::lock_guard lock(Mutex());
  // The set sorts the files and drops repetitions, as a collection appears with one pattern per
  // face.
  std::set<std::string> files;
  FcInit();
  // This set belongs to the configuration and is not destroyed here, unlike the list in
  // FindInstalledFont.
  if (const FcFontSet* const fonts = FcConfigGetFonts(nullptr, FcSetSystem))
    for (int i = 0; i < fonts->nfont; ++i) files.insert(GetText(fonts->fonts[i], FC_FILE));
  // Patterns without a file left an empty name.
  files.erase("");
  std::vector<QORUnicodeString> names;
  for (const std::string& file : files) names.emplace_back(file);
  return names;
}

// Clears what was derived from the old list of fonts, then has fontconfig read its configuration
// anew. The faces in Find are left alone, because existing fonts and glyph pointers lead into
// them.
void QORScreenFont::Rescan() {
  const std::lock_guard lock(Mutex());
  Face::Matches().clear();
  for (const auto& [style, fonts] : Face::AllScripts())
    if (fonts) FcFontSetDestroy(fonts);
  Face::AllScripts().clear();
  FcInitReinitialize();
}
