#include "fonts/VisFontServices.h"

#include "fonts/QORVizFontCriticalSection.h"
#include "twod/QOR2DGeometricTextGP.h"

namespace {
constinit VisFontServices* Services = nullptr;
}

VisFontServices* VisFontServices::GetVisFontServices() {
  const QORVizFontCriticalSection lock;
  if (!Services) {
    Services = new VisFontServices;
    Services->InitFontInfoCache();
  }
  return Services;
}

void VisFontServices::sCleanup() {
  const QORVizFontCriticalSection lock;
  delete std::exchange(Services, nullptr);
}

void VisFontServices::InitFontInfoCache() {
  const int count = QORFont::sGetFontCount();
  for (int i = 0; i < count; ++i) {
    FontInfo info;
    QORUnicodeString unused;
    int bold = 0, italic = 0, variablePitch = 0;
    float angle = 0;
    QORFont::sGetFontOtherGeneralInformation(i, unused, unused, bold, italic, info.family, variablePitch,
                                             angle, unused, unused, info.alias);
    QORFont::sGetFontStyle(i, bold, italic);
    info.name = QORFont::sGetFontName(i + 1);
    info.style = static_cast<QORFontStyle>((bold ? QORFontStyleBold : 0) | (italic ? QORFontStyleItalic : 0));
    _fonts.push_back(std::move(info));
  }
}

QORFont* VisFontServices::GetFont(const QORUnicodeString& name, QORFontStyle style, QORFontMapping mapping,
                                  unsigned version) {
  const bool withSubstitutes = mapping >= QORFontMappingSubstitutes && mapping <= QORFontMappingAlways;
  QORFont* font = nullptr;
  for (const FontInfo& info : _fonts) {
    if (!name.Compare(info.name) && !name.Compare(info.alias) &&
        !(name.Compare(info.family) && info.style == style)) {
      continue;
    }
    font = QORFont::sGetFont(info.name.ConvertToChar(), version, withSubstitutes);
    break;
  }
  if (font || mapping != QORFontMappingAlways) return font;
  return QORFont::sGetFont("swiss.ttf", 0xFFFFFFFF, false);
}

HRESULT VisFontServices::GetStrokedText(const QORUnicodeString& text, const QORFont* font,
                                        QOR2DGeomTextAttributeSet attributes,
                                        QOR2DGeomTextPolylineList*& lines,
                                        QOR2DGeomTextTriPrimitiveList*& triangles) {
  lines = nullptr;
  triangles = nullptr;
  auto* const gp = new QOR2DGeometricTextGP(text, attributes, font);
  if (!gp) return E_FAIL;
  const HRESULT result = gp->Show(lines, triangles);
  gp->Release();
  return result;
}
