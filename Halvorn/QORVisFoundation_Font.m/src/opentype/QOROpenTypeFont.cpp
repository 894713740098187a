/*
 * Implements a font that reads its tables straight from the file. The constructor loads the
 * tables, then the names, and last the measures that depend on them. Questions about a character
 * go through GetGlyph, whose cached record knows both the glyph index and the font that it came
 * from, which may be another one. LoadOutline works on glyph indices of this font and picks CFF or
 * "glyf" data. The static functions share one list of installed fonts, which is filled, completed
 * once and reset as a whole.
 */
#include "opentype/QOROpenTypeFont.h"

#include <cstdlib>
#include <cstring>

#include "fonts/QORVizFontCriticalSection.h"
#include "outlines/QORTrueTypeFont.h"

QORImplementClass(QOROpenTypeFont, QORFont);

namespace {

struct InstalledFonts {
  std::vector<EnvSfntFontGeneralInformationType> table;
  bool isComputed = false;
  // One for each style. They have no characters, so that others help out.
  std::unique_ptr<QOROpenTypeFont> empty[4] = {};
};
InstalledFonts& TheInstalledFonts() {
  // Allocated once and never freed, so no destructor closes these fonts while the program's other
  // statics are going away.
  static auto& fonts = *new InstalledFonts;
  return fonts;
}

}  // namespace

QOROpenTypeFont::QOROpenTypeFont(int fontIndex)
    : SfntFont(fontIndex), faceOffset(sEnvFontGenInfo[fontIndex].faceOffset) {
  GlyphsFromMetrics = true;
  // After a failure the object stays usable, but has no tables, names or cell.
  if (FAILED(sfnt.LoadSfntFontFile(_fontFilePath.c_str(), faceOffset))) return;
  isCFF = sfnt.HasSfntTable(SfntCFF);
  if (isCFF) cff.InitOpenTypeCFFFonts(sfnt.GetTable(SfntCFF));
  QORFontNames names;
  sfnt.ReadNameTableStrings(names);
  familyName = names.familyName;
  QORFontPostScriptInfo info;
  if (SUCCEEDED(sfnt.ReadPostScriptInfo(info))) _fontTextOverride = info.isFixedPitch == 0;
  OTFMetricsStruct metrics;
  sfnt.ReadFontMetricsFields(metrics, false);
  // This has to come last: ComputeCapHeight builds a glyph of this font, which needs the tables,
  // isCFF and cff to be ready.
  SetCell(metrics, ComputeCapHeight(metrics));
}

QOROpenTypeFont::QOROpenTypeFont() {
  GlyphsFromMetrics = true;
  SetFontType(QORFontTypeOpenType);
}

QOROpenTypeFont::~QOROpenTypeFont() = default;

// Texts are as high as their capitals. Another font's "A" would tell that in other units.
int QOROpenTypeFont::ComputeCapHeight(const OTFMetricsStruct& metrics) {
  const bool hasUserCharacters = strcasestr(_fontName.c_str(), ".tte") != nullptr;
  // Glyph 0 stands for a missing character, so it can't be measured. The glyph below is a
  // temporary and doesn't enter glyphCache.
  if (const int glyph = sfnt.GetGlyphIndexFromCmapCache(u'A'); glyph > 0 && !hasUserCharacters) {
    const QOROpenTypeGlyph::Metrics a = QOROpenTypeGlyph(*this, u'A', glyph).GetOpenTypeGlyphMetrics();
    if (a.top != a.bottom) return a.top - a.bottom;
  }
  // Also reached when the "A" is blank. The descent may have either sign: height 2300, descent
  // -450 and internal leading 250 give 1600.
  return metrics.height - std::abs(metrics.descent) - metrics.internalLeading;
}

QOROpenTypeGlyph* QOROpenTypeFont::GetGlyph(char16_t code) {
  // The lambda sets the detail before it hands the glyph over, and the cache owns it from then on.
  return glyphCache.Get(code, TessellationLevel, [&](float factor) {
    auto glyph = std::make_unique<QOROpenTypeGlyph>(*this, code);
    glyph->SetGlyphTessellationFactor(factor);
    return glyph;
  });
}

// The index is valid only together with the returned font, which need not be this one.
QORFont& QOROpenTypeFont::FindSfntGlyph(char16_t code, int& glyph) {
  const QOROpenTypeGlyph* const record = GetGlyph(code);
  glyph = record->GetGlyphIndex();
  return record->GetFont();
}

HRESULT QOROpenTypeFont::GetAllGlyphIndices(int* indices, char16_t first, char16_t last) const {
  return sfnt.GetGlyphIndicesForRange(indices, first, last);
}

// Null or empty input counts as present.
bool QOROpenTypeFont::CheckIfAllCharactersPresent(int count, const char16_t* codes) {
  constexpr char16_t firstToCheck = 256;
  for (int i = 0; codes && i < count; ++i) {
    if (codes[i] < firstToCheck) continue;
    // Codes below 256 pass unseen, so 233 can't fail here, while 256 needs a glyph index other
    // than 0 and at least one contour. The cheap look into the cmap comes first and spares
    // building a glyph.
    if (GetTables()->GetGlyphIndexFromCmapCache(codes[i]) == 0 || GetGlyph(codes[i])->GetContourCount() == 0)
      return false;
  }
  return true;
}

HRESULT QOROpenTypeFont::LoadOutline(int glyph, GlyphOutline& outline) const {
  if (!isCFF) return LoadGlyfOutlineFromFontData(*GetTables(), glyph, outline);
  const HRESULT result = InterpretType2CharString(cff, glyph, outline);
  // Programs may tell fractions, which the font's maker has rounded here.
  if (sfnt.GetNumberOfHMetrics() > 0) outline.advanceWidth = sfnt.GetAdvanceWidth(glyph);
  return result;
}

QORRawCollPV QOROpenTypeFont::GetGlyphOutlineW(char16_t code) {
  return GetGlyph(code)->GetGlyphOutlinePoints();
}

// GetGlyph never gives null, so there is no failure to report; a character that no font has yields
// the data of its replacement.
HRESULT QOROpenTypeFont::GetGlyphCompositeInfo(char16_t code, int& isComposite, int& componentCount,
                                               QORRawCollint& contourCounts) {
  GetGlyph(code)->GetGlyphCompositeData(isComposite, componentCount, contourCounts);
  return S_OK;
}

HRESULT QOROpenTypeFont::GetGlyphMetrics(char16_t code, int* vertical, int* horizontal) {
  GetGlyph(code)->GetGlyphFontMetrics(vertical, horizontal);
  return S_OK;
}

HRESULT QOROpenTypeFont::GetGPOSInfo(char16_t first, char16_t second, GPOSInfo& firstAdjust,
                                     GPOSInfo& secondAdjust, bool& markAttachment) const {
  // The script is taken from the first character alone, even when the second belongs to another
  // one.
  return GetTables(SfntTables::WithPairs)
      ->GetLoadedGPOSInfo(first, second, firstAdjust, secondAdjust, GetCharScript(first), markAttachment);
}

int QOROpenTypeFont::GetKerningValue(char16_t left, char16_t right) const {
  return GetTables(SfntTables::WithPairs)->GetKernPairValue(left, right);
}

HRESULT QOROpenTypeFont::GetGDEFInfo(char16_t code, char& glyphClass) const {
  const SfntTables tables = GetTables(SfntTables::WithPairs);
  tables->GetGdefGlyphClass(code, glyphClass);
  // The result tells whether the font has the table, not whether this character has a class.
  // Callers should set glyphClass to a default first.
  return tables->HasSfntTable(SfntGDEF) ? S_OK : E_FAIL;
}

HRESULT QOROpenTypeFont::GetFontMetrics(FILE* file, OTFMetricsStruct& metrics) const {
  SfntFontData data;
  data.LoadSfntHeaders(file, faceOffset);
  return data.ReadFontMetricsFields(metrics, false);
}

int QOROpenTypeFont::isTablePresent(FILE* file, const char* tag, unsigned faceOffset) {
  unsigned offset, length;
  return SUCCEEDED(GetTableEntry(file, tag, offset, length, faceOffset));
}

HRESULT QOROpenTypeFont::ReadKernTable(FILE* file, QORRawCollPV& pairs, unsigned faceOffset) {
  SfntFontData data;
  if (FAILED(data.LoadSfntTableDirectory(file, faceOffset)) || !data.HasSfntTable(SfntKern)) return E_FAIL;
  for (size_t i = 0; i < data.GetKernPairs().GetCount(); ++i) {
    const SfntKernPair pair = data.GetKernPairs()[i];
    auto* const block = static_cast<int*>(std::malloc(3 * sizeof(int)));
    // Blocks that were appended before stay in the list, and the caller must free them in this
    // case too.
    if (!block) return E_FAIL;
    block[0] = pair.left, block[1] = pair.right, block[2] = pair.value;
    pairs.Append(block);
  }
  return S_OK;
}

void QOROpenTypeFont::sInitializeOpenTypeStaticData() {
  // Replaces the whole state, so the empty fonts are destroyed as well, and with them the glyphs
  // that sFindGlyph has handed out.
  TheInstalledFonts() = {sListFonts(QORFontTypeOpenType), false};
}

HRESULT QOROpenTypeFont::ReadTableData(int entry) {
  FontTable& table = TheInstalledFonts().table;
  // The entry counts within this list of OpenType fonts, not within sEnvFontGenInfo, and its
  // record is passed on in place.
  return entry >= 0 && entry < std::ssize(table) ? sReadHeader(table[static_cast<size_t>(entry)]) : E_FAIL;
}

void QOROpenTypeFont::sComputeOpenTypeFontGeneralInformation() {
  InstalledFonts& fonts = TheInstalledFonts();
  // The flag is set before the work starts, so further calls do nothing until the list is
  // initialized or reset.
  if (!std::exchange(fonts.isComputed, true)) sCompleteHeaders(fonts.table);
}

// The font for a style is made on first need and kept, so the answer lives until the list is
// replaced. The lock covers both the creation and the search.
QOROpenTypeGlyph* QOROpenTypeFont::sFindGlyph(char16_t code, QORFontStyle style) {
  const QORVizFontCriticalSection lock;
  std::unique_ptr<QOROpenTypeFont>& font = TheInstalledFonts().empty[style];
  if (!font) {
    font = std::make_unique<QOROpenTypeFont>();
    font->SetFontStyle(style);
  }
  QOROpenTypeGlyph* const glyph = code < u' ' ? nullptr : font->GetGlyph(code);
  // The empty font has no characters of its own; a glyph that isn't from an associated font is
  // therefore only a replacement, and counts as not found.
  return glyph && glyph->IsFromAssociatedFont() ? glyph : nullptr;
}

void QOROpenTypeFont::sResetOpenTypeEnvironment() {
  TheInstalledFonts() = {};
}

// The font of the entry owns the answer, so that both are unloaded together.
QOROpenTypeFont* QOROpenTypeFont::sGetOTFForTTF(int fontIndex) {
  const QORVizFontCriticalSection lock;
  if (sTTFR17 || fontIndex < 0 || fontIndex >= sEnvIncludingTTEFontCount) return nullptr;
  const EnvFontGeneralInformationType& entry = sEnvFontGenInfo[fontIndex];
  if (entry.fontType != QORFontTypeTrueType) return nullptr;
  // A font that isn't loaded yet is loaded here by its name, so this call may open a file.
  QORFont* const font = entry.font ? entry.font : sGetFont(entry.fontName.c_str(), 0, true);
  auto* const trueType = dynamic_cast<QORTrueTypeFont*>(font);
  // The registry may hold either class for a TrueType entry. The casts turn a null font into a
  // null answer.
  return trueType ? &trueType->GetOpenTypeFont() : dynamic_cast<QOROpenTypeFont*>(font);
}

QOROpenTypeFont* QOROpenTypeFont::sGetOpenTypeFont(QORFont* font) {
  auto* const openType = dynamic_cast<QOROpenTypeFont*>(font);
  // A null font returns here as null before its index would be read.
  return openType || !font ? openType : sGetOTFForTTF(font->_fontIndex);
}
