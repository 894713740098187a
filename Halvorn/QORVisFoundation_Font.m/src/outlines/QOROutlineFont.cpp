/*
 * Brings the characters of a text from bare codes to outlines with triangles, and keeps a table of
 * the names of installed outline fonts. A glyph table slot moves from no entry to an entry, then
 * to one with a description, then to one with triangles; PrepareGlyphs drives these steps and
 * finally borrows what the font lacks. The static part is separate: the table is set up from the
 * font registry, and its headers are read at the first request for names. Resetting it makes the
 * next request, after a new setup, read them again.
 */
#include "outlines/QOROutlineFont.h"

#include <algorithm>

#include "System/QORString.h"
#include "fonts/FontFormats.h"
#include "fonts/QORFontReport.h"
#include "fonts/QORVizFontCriticalSection.h"
#include "outlines/BorrowedGlyph.h"
#include "outlines/OutlineGlyph.h"

QORImplementClass(QOROutlineFont, QORFont);

// An array owned by this class, with sEnvOutlineFontCount elements. The flag below concerns their
// headers, not the array.
constinit EnvOutlineFontGeneralInformationType* QOROutlineFont::sEnvOutlineFontGenInfo = nullptr;
constinit int QOROutlineFont::sEnvOutlineFontCount = 0;
constinit bool QOROutlineFont::sEnvOutlineFontGenInfoFilled = false;

namespace {

// The pass that Tessellate is to do; DefaultQuality is also the index of its result in the glyph's
// triangles.
enum Pass { DefaultQuality, FontQuality };

GlyphTableEntry* GetEntry(const QOROutlineFont& font, int code) {
  return static_cast<GlyphTableEntry*>(font._glyphs[static_cast<char16_t>(code)]);
}

// Null both for a character without an entry and for an entry whose outline isn't loaded.
OutlineGlyph* GetDescription(const QOROutlineFont& font, int code) {
  const GlyphTableEntry* const entry = GetEntry(font, code);
  return entry ? entry->description : nullptr;
}

void Add(std::unique_ptr<GlyphContourSink>& set, char16_t code) {
  // The set is made with its first code, so a null pointer means that nothing waits.
  if (!set) set = std::make_unique<GlyphContourSink>();
  BuildGlyphCodeList(*set, 1, &code);
}

// A template because the two public functions differ only in their string class. Without a header
// the caller's variables keep their values.
template <class String>
void CopyInformation(const EnvOutlineFontHeaderType* header, String& longTabName, String& shortTabName,
                     int& isBold, int& isItalic, String& familyName, int& isVariablePitch, float& italicAngle,
                     String& weight, String& fullName, String& fontName) {
  if (!header) return;
  longTabName = header->LongTabName.c_str();
  shortTabName = header->ShortTabName.c_str();
  isBold = header->IsBold;
  isItalic = header->IsItalic;
  familyName = header->FamilyName.c_str();
  isVariablePitch = header->IsVariablePitch;
  italicAngle = header->ItalicAngle;
  weight = header->Weight.c_str();
  fullName = header->FullName.c_str();
  fontName = header->FontName.c_str();
}

}  // namespace

QOROutlineFont::QOROutlineFont(int fontIndex) : QORFont(fontIndex) {}
QOROutlineFont::QOROutlineFont() = default;
QOROutlineFont::~QOROutlineFont() = default;

void QOROutlineFont::SetFontTesselationLevel(int level) {
  if (level >= 10 && level <= 90) TessellationLevel = level;
}

void QOROutlineFont::SetQuality(double quality) {
  // Until the font has a quality of its own, the general one is the measure. A new value must be
  // more than 2 percent finer: with 0.01 present, 0.0099 is ignored and 0.009 is taken.
  const double present = Quality < 0 ? sTextQual : Quality;
  if (quality < 0 || quality >= 0.98 * present) return;
  Quality = quality;
  for (int code = 0; code < QORGlyphTable::Count; ++code) {
    OutlineGlyph* const glyph = GetDescription(*this, code);
    // Glyphs without default triangles are left out here; TessGlyphList does both passes for them
    // later, since Quality is now set.
    if (!glyph || !glyph->triangles[DefaultQuality]) continue;
    glyph->ReleaseFontQualityShapes();
    glyph->Tessellate(*this, FontQuality, 0);
  }
  IsQualitySet = true;
}

void QOROutlineFont::ResetQuality() {
  // With Quality below 0 the loop ends at once, as no shapes of a special quality have to go. The
  // default triangles stay in either case.
  for (int code = 0; Quality >= 0 && code < QORGlyphTable::Count; ++code) {
    if (OutlineGlyph* const glyph = GetDescription(*this, code)) glyph->ReleaseFontQualityShapes();
  }
  IsQualitySet = false;
  Quality = -1;
}

// Does nothing here; a derived class makes the descriptions. TessGlyphList skips codes that still
// have none.
void QOROutlineFont::LoadDescriptionList(int, char16_t*) {}

bool QOROutlineFont::FindGlyphIndex(char16_t, uint16_t&) const {
  return false;
}

void QOROutlineFont::InitTextShow(const QORUnicodeString& text) {
  InitTextShow(text.ConvertToUCChar(), text.GetLengthInChar());
}

void QOROutlineFont::InitTextShow(const char16_t* text, int length) {
  if (!CodesToTessellate) CodesToTessellate = std::make_unique<GlyphContourSink>();
  for (int i = 0; i < length; ++i) {
    // A copy, because the calls below take a pointer to codes that they may change.
    char16_t code = text[i];
    if (const GlyphTableEntry* const entry = GetEntry(*this, code)) {
      if (!entry->description) {
        // An entry without metrics and description belongs to a character that was tried before
        // without success, so it isn't queued again.
        if (entry->top != GlyphTableEntry::NoMetrics) Add(CodesToLoad, code);
      } else if (!entry->description->triangles[DefaultQuality]) {
        Add(CodesToTessellate, code);
      }
      continue;
    }
    // The table was filled beforehand or isn't needed, so a missing entry is no reason to search
    // the font.
    if (GlyphsFromMetrics) continue;
    auto* const entry = new GlyphTableEntry;
    // Stored before the search, so that a character the font lacks leaves an empty entry and isn't
    // looked up again by the next text.
    _glyphs[code] = entry;
    if (!FindGlyphIndex(code, entry->glyphIndex)) continue;
    // A new character is loaded and tessellated at once and doesn't pass through the two sets.
    LoadDescriptionList(1, &code);
    TessGlyphList(1, &code, 0);
  }
}

void QOROutlineFont::LoadAndPrepareToTessGlyphList(int count, char16_t* codes) {
  if (!CodesToTessellate) CodesToTessellate = std::make_unique<GlyphContourSink>();
  LoadDescriptionList(count, codes);
  for (int i = 0; i < count; ++i) {
    // Codes whose loading gave no description are dropped here.
    if (GetDescription(*this, codes[i])) Add(CodesToTessellate, codes[i]);
  }
}

void QOROutlineFont::TessGlyphList(int count, char16_t* codes, int updateFontExtents) {
  for (int i = 0; i < count; ++i) {
    OutlineGlyph* const glyph = GetDescription(*this, codes[i]);
    if (!glyph) continue;
    // Only the default pass may change the font extents; the finer pass for the same outline gets
    // 0.
    glyph->Tessellate(*this, DefaultQuality, updateFontExtents);
    if (Quality >= 0) glyph->Tessellate(*this, FontQuality, 0);
  }
}

// The glyph index is not used, only whether there is one. The last step can change the glyph
// table, since FindOrBorrow stores the outline it borrows.
bool QOROutlineFont::HasBeside(char16_t letter, char16_t other) {
  uint16_t glyph;
  if (GlyphsFromMetrics ? QORFont::HasBeside(letter, other) : FindGlyphIndex(other, glyph)) return true;
  return GetTextLayout() == GlyphByGlyph && FindOrBorrow(other);
}

bool QOROutlineFont::FindOrBorrow(char16_t code) {
  GlyphTableEntry* entry = GetEntry(*this, code);
  // Metrics alone are enough: the font has the character, even if its outline isn't loaded yet.
  if (entry && (entry->top != GlyphTableEntry::NoMetrics || entry->description)) return true;
  std::unique_ptr<OutlineGlyph> glyph = BorrowOutline(*this, code);
  if (!glyph) return false;
  // InitTextShow may have left an empty entry for this character; it is filled instead of being
  // replaced, which would leak it.
  if (!entry) _glyphs[code] = entry = new GlyphTableEntry;
  entry->top = static_cast<int16_t>(glyph->top), entry->bottom = static_cast<int16_t>(glyph->bottom);
  entry->right = static_cast<int16_t>(glyph->right), entry->left = static_cast<int16_t>(glyph->left);
  // The entry now holds the outline, which the font deletes later. With it set, the next call
  // returns true at the start.
  entry->description = glyph.release();
  return true;
}

void QOROutlineFont::PrepareGlyphs(const char16_t* text, int length) {
  if (GetTextLayout() != GlyphByGlyph) return;
  InitTextShow(text, length);
  // Loading comes before tessellation because it adds the loaded codes to CodesToTessellate. Each
  // set is dropped once worked off, or the next text would do its codes again.
  if (CodesToLoad) {
    std::vector<char16_t>& codes = GrowTextCodeBuffer(*CodesToLoad);
    LoadAndPrepareToTessGlyphList(static_cast<int>(codes.size()), codes.data());
    CodesToLoad.reset();
  }
  if (CodesToTessellate) {
    std::vector<char16_t>& codes = GrowTextCodeBuffer(*CodesToTessellate);
    TessGlyphList(static_cast<int>(codes.size()), codes.data(), 0);
    CodesToTessellate.reset();
  }
  // Last, so that another font is asked only for characters that this one couldn't supply.
  for (int i = 0; i < length; ++i) FindOrBorrow(text[i]);
}

void QOROutlineFont::sConvertnBytesFromBigEndianToSystem(void* to, const void* from, int count) {
  if (!to || !from || count <= 0) return;
  const auto* const bytes = static_cast<const unsigned char*>(from);
  // The bytes 01 02, big-endian for 258, become 02 01. The order is reversed on every platform,
  // and the two areas must not overlap.
  std::reverse_copy(bytes, bytes + count, static_cast<unsigned char*>(to));
}

void QOROutlineFont::sInitializeOutlineStaticData() {
  sResetOutlineEnvironment();
  const auto isOutline = [](const EnvFontGeneralInformationType& font) {
    return font.fontType != QORFontTypeStroke;
  };
  const auto* const first = sEnvFontGenInfo;
  // Counts first, since the array can't grow. The registry has to be filled before this runs.
  const auto count = std::count_if(first, first + sEnvIncludingTTEFontCount, isOutline);
  sEnvOutlineFontGenInfo = new EnvOutlineFontGeneralInformationType[static_cast<size_t>(count)];
  for (int i = 0; i < sEnvIncludingTTEFontCount; ++i) {
    // The reset above set the count to 0, so it serves as the next free place. If only the second
    // of three fonts is no stroke font, the table gets one entry with fontIndex 1.
    if (isOutline(first[i])) sEnvOutlineFontGenInfo[sEnvOutlineFontCount++].fontIndex = i;
  }
}

void QOROutlineFont::sInitializeOutlineStaticFontInformation(int entry) {
  auto& header = sEnvOutlineFontGenInfo[entry].header;
  // An existing header is kept with what was read into it.
  if (!header) header = std::make_unique<EnvOutlineFontHeaderType>();
}

void QOROutlineFont::sResetOutlineEnvironment() {
  // The headers go with the array, so pointers from sFindHeader end here. The exchange leaves
  // null, which makes a second reset harmless.
  delete[] std::exchange(sEnvOutlineFontGenInfo, nullptr);
  sEnvOutlineFontCount = 0;
  sEnvOutlineFontGenInfoFilled = false;
}

void QOROutlineFont::sRenameOutlineFontGeneralInformationUniqueNUple() {
  for (int i = 0; i < sEnvOutlineFontCount; ++i) {
    const EnvOutlineFontGeneralInformationType& info = sEnvOutlineFontGenInfo[i];
    const int type = sEnvFontGenInfo[info.fontIndex].fontType;
    // Appends at each call, so it must run once for each reading of the headers; the flag in
    // sFindHeader sees to that.
    if (info.header && type == QORFontTypeTrueType) info.header->ShortTabName += " (TrueType)";
    if (info.header && type == QORFontTypeOpenType) info.header->ShortTabName += " (OpenType)";
  }
}

const EnvOutlineFontHeaderType* QOROutlineFont::sFindHeader(int fontIndex) {
  if (!sEnvOutlineFontGenInfoFilled) {
    // First, so that one font that can't be read doesn't make every request start over.
    sEnvOutlineFontGenInfoFilled = true;
    ReadOutlineFontHeaders();
    sRenameOutlineFontGeneralInformationUniqueNUple();
  }
  // A search is needed because the table leaves out stroke fonts, so its positions differ from the
  // font indices.
  for (int i = 0; i < sEnvOutlineFontCount; ++i) {
    if (sEnvOutlineFontGenInfo[i].fontIndex == fontIndex) return sEnvOutlineFontGenInfo[i].header.get();
  }
  ReportFontError(FoInUnknown, fontIndex);
  return nullptr;
}

void QOROutlineFont::sGetFontOtherGeneralInformation(int fontIndex, QORUnicodeString& longTabName,
                                                     QORUnicodeString& shortTabName, int& isBold,
                                                     int& isItalic, QORUnicodeString& familyName,
                                                     int& isVariablePitch, float& italicAngle,
                                                     QORUnicodeString& weight, QORUnicodeString& fullName,
                                                     QORUnicodeString& fontName) {
  // Held until the copy is done, because the first request fills the shared table and the header
  // is read in place.
  const QORVizFontCriticalSection lock;
  CopyInformation(sFindHeader(fontIndex), longTabName, shortTabName, isBold, isItalic, familyName,
                  isVariablePitch, italicAngle, weight, fullName, fontName);
}

void QOROutlineFont::sGetFontOtherGeneralInformation(int fontIndex, QORString& longTabName,
                                                     QORString& shortTabName, int& isBold, int& isItalic,
                                                     QORString& familyName, int& isVariablePitch,
                                                     float& italicAngle, QORString& weight,
                                                     QORString& fullName, QORString& fontName) {
  const QORVizFontCriticalSection lock;
  CopyInformation(sFindHeader(fontIndex), longTabName, shortTabName, isBold, isItalic, familyName,
                  isVariablePitch, italicAngle, weight, fullName, fontName);
}
