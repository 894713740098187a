/*
 * Free functions that turn a font name or a QORFont pointer into an HRESULT and filled references,
 * so that callers need none of the class's methods. Lookups and name lists go to the static
 * functions of QORFont; questions about a given font test the pointer first, then read its fields
 * or pass its _fontIndex on. A null font handed in gives E_FAIL.
 */
#include "fonts/QORFontFunctions.h"

#include "fonts/FontFormats.h"

HRESULT QORFontGetFont(const QORUnicodeString& name, QORFont*& font) {
  // An empty name is not looked up at all. The reference is overwritten either way, so after a
  // failure the caller holds null and not an earlier font.
  font = name.IsEmpty() ? nullptr : QORFont::sGetFont(name.ConvertToChar(), 0xFFFFFFFF, false);
  return font ? S_OK : E_FAIL;
}

HRESULT QORFontCheckFontForVersion(QORFont*& font, int version) {
  if (!font) return E_FAIL;
  // Versions of 0 or less keep the font as it is, which also keeps a negative number from turning
  // into a huge unsigned one.
  if (version > 0) font = GetFontForVersion(font, static_cast<unsigned>(version));
  return S_OK;
}

HRESULT QORFontGetFontForVersion(const char* name, QORFont*& font, int version) {
  const HRESULT result = QORFontGetFont(name, font);
  return SUCCEEDED(result) ? QORFontCheckFontForVersion(font, version) : result;
}

HRESULT QORFontGetFontList(QORListValQORUnicodeString& names) {
  const int count = QORFont::sGetFontCount();
  // Names are numbered from 1 up to and including the count, not from 0.
  for (int i = 1; i <= count; ++i) names.Append(QORFont::sGetFontName(i));
  return count > 0 ? S_OK : E_FAIL;
}

HRESULT QORFontGetFontNames(const QORFont* font, QORUnicodeString& name, QORUnicodeString& path) {
  if (!font) return E_FAIL;
  name = font->_fontName.c_str();
  path = font->_fontFilePath.c_str();
  return S_OK;
}

HRESULT QORFontGetFontMetrics(QORFont* font, QORFontMetrics& metrics) {
  return font ? font->GetFontMetrics(metrics) : E_FAIL;
}

HRESULT QORFontGetFontGeneralInformation(const QORFont* font, QORString& name, int& fontType,
                                         QORString& characterSet) {
  if (!font) return E_FAIL;
  // Defaults are set before the index is tested: a font with a negative index fails with defined
  // values, a null font leaves the references untouched.
  name = "";
  fontType = 0;
  characterSet = "Undef";
  if (font->_fontIndex < 0) return E_FAIL;
  QORFont::sGetFontGeneralInformation(font->_fontIndex, name, fontType, characterSet);
  return S_OK;
}

HRESULT QORFontGetFontOtherGeneralInformation(const QORFont* font, QORString& longTabName,
                                              QORString& shortTabName, int& isBold, int& isItalic,
                                              QORString& familyName, int& isVariablePitch, float& italicAngle,
                                              QORString& weight, QORString& fullName, QORString& fontName) {
  if (!font) return E_FAIL;
  longTabName = shortTabName = familyName = "";
  weight = fullName = fontName = "Undef";
  isBold = isItalic = isVariablePitch = 0;
  italicAngle = 0;
  if (font->_fontIndex < 0) return E_FAIL;
  // Must come before the style query below, which for fonts that can't be filled has the last word
  // on isBold and isItalic.
  QORFont::sGetFontOtherGeneralInformation(font->_fontIndex, longTabName, shortTabName, isBold, isItalic,
                                           familyName, isVariablePitch, italicAngle, weight, fullName,
                                           fontName);
  // Stroke fonts have no names but the file's; their style is in it.
  if (!font->CanBeFilled()) QORFont::sGetFontStyle(font->_fontIndex, isBold, isItalic);
  return S_OK;
}
