#include "opentype/QOROpenTypeFont.h"

#include <cstdlib>
#include <cstring>

#include "System/QORGetEnv.h"
#include "fonts/QORFontMetrics.h"

QORImplementClass(QOROpenTypeFont, QORFont);

// The glyphs of all characters, in pages that are made when a character of theirs is used.
class QOROpenTypeFont::GlyphCache {
 public:
  std::unique_ptr<QOROpenTypeGlyph>& operator[](char16_t code) {
    std::unique_ptr<Page>& page = _pages[code / PageSize];
    if (!page) page = std::make_unique<Page>();
    return (*page)[code % PageSize];
  }

 private:
  static constexpr size_t PageSize = 256;
  using Page = std::array<std::unique_ptr<QOROpenTypeGlyph>, PageSize>;
  std::array<std::unique_ptr<Page>, 65536 / PageSize> _pages;
};

QOROpenTypeFont::QOROpenTypeFont(int fontIndex) : QOROutlineFont(fontIndex) {
  GlyphsFromMetrics = true;
  if (FAILED(_sfnt.LoadSfntFontFile(_fontFilePath.c_str(), sEnvFontGenInfo[fontIndex].faceOffset))) return;
  if (isCFFTablePresent()) _cff.InitOpenTypeCFFFonts(_sfnt.GetTable(SfntCFF));
  if (_sfnt.HasSfntTable(SfntGPOS)) _gpos = std::make_unique<GposRecord>(_sfnt.GetTable(SfntGPOS));
  QORFontNames names;
  _sfnt.ReadNameTableStrings(names);
  _familyName = names.familyName;
  QORFontPostScriptInfo info;
  if (SUCCEEDED(_sfnt.ReadPostScriptInfo(info))) _fontTextOverride = info.isFixedPitch == 0;
  SetMetrics();
}

QOROpenTypeFont::~QOROpenTypeFont() = default;

void QOROpenTypeFont::SetMetrics() {
  constexpr float widthFactor = 1.15f;
  OTFMetricsStruct metrics;
  _sfnt.ReadFontMetricsFields(metrics, false);
  const int depth = std::abs(metrics.descent), ascent = metrics.height - depth;
  // Texts are as high as their capitals.
  int capHeight = 0;
  if (const int glyph = _sfnt.GetGlyphIndex(u'A')) {
    const QOROpenTypeGlyph::Metrics a = QOROpenTypeGlyph(*this, glyph, 1).GetOpenTypeGlyphMetrics();
    capHeight = a.top - a.bottom;
  }
  const bool hasUserCharacters = strcasestr(_fontName.c_str(), ".tte") != nullptr;
  if (capHeight == 0 || hasUserCharacters) capHeight = ascent - metrics.internalLeading;
  const int width = static_cast<int>(static_cast<float>(metrics.avgCharWidth) * widthFactor);
  const int cell[] = {ascent, capHeight, -depth, width, 0};
  const int extents[] = {ascent, -depth, width, 0, ascent, -depth};
  std::copy(std::begin(cell), std::end(cell), _fontMetrics);
  std::copy(std::begin(extents), std::end(extents), _glyphExtents);
}

QOROpenTypeGlyph& QOROpenTypeFont::GetGlyph(char16_t code) {
  const bool isReduced = TessellationLevel >= 10 && TessellationLevel <= 90;
  const int detail = isReduced ? (TessellationLevel + 9) / 10 : MaxOutlineDetail;
  std::unique_ptr<GlyphCache>& cache = _glyphCaches[static_cast<size_t>(detail)];
  if (!cache) cache = std::make_unique<GlyphCache>();
  std::unique_ptr<QOROpenTypeGlyph>& glyph = (*cache)[code];
  if (glyph) return *glyph;

  static const bool usesOtherFonts = !QORGetEnv("AlternateFontMode");
  QOROpenTypeFont* font = this;
  int index = _sfnt.GetGlyphIndex(code);
  if (index == 0 && code != 0 && usesOtherFonts) {
    font = GetAssociatedFontForCodeChar(code, index);
    if (!font) font = this;
  }
  glyph = std::make_unique<QOROpenTypeGlyph>(*font, index, detail);
  return *glyph;
}

SfntFontData* QOROpenTypeFont::FindSfntGlyph(char16_t code, int& glyph) {
  QOROpenTypeGlyph& record = GetGlyph(code);
  glyph = record.GetGlyphIndex();
  return &record.GetFont()._sfnt;
}

bool QOROpenTypeFont::CheckIfAllCharactersPresent(int count, const char16_t* codes) {
  constexpr char16_t firstToCheck = 256;
  for (int i = 0; codes && i < count; ++i) {
    if (codes[i] < firstToCheck) continue;
    QOROpenTypeGlyph& glyph = GetGlyph(codes[i]);
    if (&glyph.GetFont() != this || glyph.GetGlyphPolylineList().polylineCount == 0) return false;
  }
  return true;
}

bool QOROpenTypeFont::LoadOutline(int glyph, GlyphOutline& outline) const {
  return isCFFTablePresent() ? InterpretType2CharString(_cff, glyph, outline)
                             : LoadGlyfOutline(_sfnt, glyph, outline);
}

std::vector<GlyphOutlinePoint> QOROpenTypeFont::GetGlyphOutlineW(char16_t code) {
  const QOROpenTypeGlyph& glyph = GetGlyph(code);
  GlyphOutline outline;
  glyph.GetFont().LoadOutline(glyph.GetGlyphIndex(), outline);
  return GetOutlinePoints(outline);
}

void QOROpenTypeFont::GetGlyphCompositeInfo(char16_t code, bool& isComposite,
                                            std::vector<int>& contourCounts) {
  const QOROpenTypeGlyph& glyph = GetGlyph(code);
  GlyphOutline outline;
  glyph.GetFont().LoadOutline(glyph.GetGlyphIndex(), outline);
  isComposite = !outline.componentContourCounts.empty();
  contourCounts = isComposite ? outline.componentContourCounts : std::vector{outline.GetContourCount()};
}

HRESULT QOROpenTypeFont::GetGPOSInfo(char16_t first, char16_t second, GPOSInfo& firstAdjust,
                                     GPOSInfo& secondAdjust, bool& isAttachment) {
  if (!_gpos) return E_FAIL;
  const int glyph = _sfnt.GetGlyphIndex(first);
  return _gpos->GetLoadedGPOSInfo({glyph, _sfnt.GetGlyphIndex(second), _sfnt.GetGdefGlyphClass(glyph)},
                                  GetCharScript(first), firstAdjust, secondAdjust, isAttachment);
}

int QOROpenTypeFont::GetKerningValue(char16_t left, char16_t right) const {
  return _sfnt.GetKernPairValue(_sfnt.GetGlyphIndex(left), _sfnt.GetGlyphIndex(right));
}
