// Texts whose characters come from several fonts.
#include <cmath>

#include "fonts/QORFontFunctions.h"
#include "opentype/QOROpenTypeFont.h"
#include "twod/QOR2DGeometricTextGP.h"

namespace {

struct TextPart {
  QORUnicodeString text;
  QOROpenTypeFont* font;
};

QOROpenTypeFont* FindFontFor(char16_t code, QOROpenTypeFont& base) {
  if (base.GetSfnt().GetGlyphIndexFromCmapCache(code) > 0) return &base;
  int glyph;
  QOROpenTypeFont* const other = base.GetAssociatedFontForCodeChar(code, glyph);
  return other ? other : &base;
}

// No part when the font shows the whole text.
std::vector<TextPart> Split(const QORUnicodeString& text, QOROpenTypeFont& base) {
  std::vector<TextPart> parts;
  const char16_t* const codes = text.ConvertToUCChar();
  const int length = text.GetLengthInChar();
  for (int begin = 0, end = 0; begin < length; begin = end) {
    QOROpenTypeFont* const font = FindFontFor(codes[begin], base);
    while (end < length && FindFontFor(codes[end], base) == font) ++end;
    parts.push_back({text.GetSubString(begin, end - begin), font});
  }
  if (parts.size() == 1 && parts.front().font == &base) parts.clear();
  return parts;
}

}  // namespace

HRESULT QORGetTextPartsAndFontByFont(const QORUnicodeString& text, QORFont* font,
                                     QORListValQORUnicodeString& parts, QORRawCollPV& fonts) {
  parts.RemoveAll();
  fonts.RemoveAll();
  QOROpenTypeFont* const base = QOROpenTypeFont::sGetOpenTypeFont(font);
  if (!base) return E_FAIL;
  for (const TextPart& part : Split(text, *base)) {
    parts.Append(part.text);
    fonts.Append(part.font);
  }
  return parts.Size() > 0 ? S_OK : E_FAIL;
}

HRESULT QORGetTextPartsByFont(QOR2DGeometricTextGP* text, QORRawCollPV& primitives) {
  constexpr unsigned firstVersion = 20000;  // older texts are shown as they were then
  primitives.RemoveAll();
  if (!text) return E_FAIL;
  int length;
  const char16_t* codes;
  QORFont* font;
  QOR2DGeomTextAttributeSet* attributes;
  QOR2DGeomTextBoundingBox* box;
  text->Get(length, codes, font, attributes, box);
  auto* const base = dynamic_cast<QOROpenTypeFont*>(font);
  if (!base || attributes->fontVersion < firstVersion) return E_FAIL;
  QORUnicodeString string;
  string.BuildFromUCChar(codes, length);
  const std::vector<TextPart> parts = Split(string, *base);

  // All parts lie on the text's base line, however high they are.
  using Attributes = QOR2DGeomTextAttributeSet;
  const int path = attributes->textPath;
  const float back = path == Attributes::Right ? 0 : path == Attributes::Left ? box->length : box->length / 2;
  Attributes placed = *attributes;
  placed.horizontalAnchor = Attributes::Start;
  placed.verticalAnchor = Attributes::Baseline;
  placed.textPath = Attributes::Right;
  placed.x = box->boxOrigin.x - back * std::cos(box->baselineAngle);
  placed.y = box->boxOrigin.y - back * std::sin(box->baselineAngle);
  for (size_t i = 0; i < parts.size(); ++i) {
    const TextPart& part = parts[i];
    primitives.Append(new QOR2DGeometricTextGP(part.text, placed, part.font));
    const QOROpenTypeFont* const next = i + 1 < parts.size() ? parts[i + 1].font : nullptr;
    const QORMathPoint2D end = part.font->GetDistanceForGlyph(part.text, next, *attributes);
    placed.x = static_cast<float>(placed.x + end.x);
    placed.y = static_cast<float>(placed.y + end.y);
  }
  return parts.empty() ? E_FAIL : S_OK;
}
