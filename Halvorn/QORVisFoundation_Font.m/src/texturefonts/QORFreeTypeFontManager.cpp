#include "texturefonts/QORFreeTypeFontManager.h"

#include <algorithm>

#include "Image/QORScreenFont.h"
#include "System/QORGetEnv.h"
#include "fonts/FontFormats.h"
#include "fonts/QORVizFontCriticalSection.h"
#include "opentype/QOROpenTypeFont.h"
#include "texturefonts/QORFreeTypeFace.h"
#include "texturefonts/QORFreeTypeFactory.h"
#include "texturefonts/QORFreeTypeFontCollection.h"
#include "texturefonts/QORFreeTypeFontFile.h"
#include "texturefonts/QORFreeTypeTextFormat.h"
#include "texturefonts/QORFreeTypeTextureFontManager.h"

using namespace QORFreeType;

namespace {

struct RegistryFont {
  QORUnicodeString family;
  FontWeight weight;
  FontStyle style;
};

RegistryFont GetRegistryFont(int index) {
  QORUnicodeString family, unused;
  int isBold = 0, isItalic = 0, isVariablePitch;
  float angle;
  QORFont::sGetFontOtherGeneralInformation(index, unused, unused, isBold, isItalic, family, isVariablePitch,
                                           angle, unused, unused, unused);
  return {family, isBold ? FontWeightBold : FontWeightNormal, isItalic ? FontStyleItalic : FontStyleUpright};
}

// The font of the registry that a face was opened from, ready to look for other fonts.
QOROpenTypeFont* FindOpenTypeFont(const QORFreeTypeFace& face) {
  const QORUnicodeString& name = face.GetFontName();
  const int count = QORFont::sGetFontCount();
  const auto find = [&](const auto& isWanted) {
    int i = 0;
    while (i < count && (QORFont::sEnvFontGenInfo[i].fontType == QORFontTypeStroke || !isWanted(i))) ++i;
    return i;
  };
  int index = find([&](int i) { return name == QORFont::sEnvFontGenInfo[i].fontName.c_str(); });
  if (index == count) {
    index = find([&](int i) {
      const RegistryFont font = GetRegistryFont(i);
      return font.family == name && font.weight == face.GetFontWeight() && font.style == face.GetFontStyle();
    });
  }
  if (name.IsEmpty() || index == count) return nullptr;
  QORFont::sGetFont(QORFont::sEnvFontGenInfo[index].fontName.c_str(), 0xFFFFFFFF, true);
  return QOROpenTypeFont::sGetOTFForTTF(index);
}

}  // namespace

QORFreeTypeFontManager& QORFreeTypeFontManager::Get() {
  static QORFreeTypeFontManager& manager = *new QORFreeTypeFontManager;
  return manager;
}

QORFreeTypeFontManager::QORFreeTypeFontManager() {
  for (int i = 0; i < LCDFilterSize; ++i) _lcdFilter[i] = static_cast<float>(3 - i % 3) / 9;
  if (FAILED(CreateFreeTypeFactory(&_factory)) || FAILED(_factory->CreateFontCollection(&_collection)))
    return;
  GetSystemFonts();
  for (const FormatHint hint : {FormatHint2D, FormatHint3D, FormatHint3DAlphaTested}) SetDefaultOptions(hint);
  SetDefaultFont();
}

void QORFreeTypeFontManager::GetSystemFonts() {
  const QORVizFontCriticalSection lock;
  const int count = QORFont::sGetFontCount();
  for (int i = 0; i < count; ++i) {
    const EnvFontGeneralInformationType& entry = QORFont::sEnvFontGenInfo[i];
    if (entry.fontType == QORFontTypeStroke) continue;
    const RegistryFont font = GetRegistryFont(i);
    const int faceIndex = entry.faceOffset ? GetEmbeddedFontNumber(entry.fontPath, entry.faceOffset) : 0;
    QORFreeTypeFontFile* file = nullptr;
    _factory->CreateFontFile(entry.fontName.c_str(), &file);
    if (SUCCEEDED(file->SetFontData(QORString(entry.fontPath))))
      _collection->InsertFont(file, font.family, font.weight, font.style, entry.fontPath.c_str(), faceIndex);
    file->Release();
  }
}

void QORFreeTypeFontManager::SetDefaultOptions(FormatHint hint) {
  FaceOptions options;
  RenderMode mode = RenderUnhinted;
  options.SetLinking(true);
  if (hint == FormatHint2D) {
    options.SetKerning(true);
    options.SetAutoKerning(true);
    mode = RenderAutoHinted;
  }
  SetGlobalFontOptions(hint, options, mode);
}

void QORFreeTypeFontManager::SetDefaultFont() {
  QORScreenFontDescription system;
  QORScreenFont::GetSystemFont(system);
  const char* const wanted = QORGetEnv("SET_DEFAULT_FONT");
  for (const QORUnicodeString& family :
       {QORUnicodeString(wanted ? wanted : ""), system.family, QORUnicodeString("Segoe UI"),
        QORUnicodeString("Tahoma"), QORUnicodeString("Arial"), QORUnicodeString("Glyphor")}) {
    QORFreeTypeFace* face = nullptr;
    if (FAILED(_collection->GetFace(family, FontWeightNormal, FontStyleUpright, &face))) continue;
    face->Release();
    _defaultFamily = family;
    return;
  }
}

// Faces.

std::vector<QORFreeTypeFontManager::FaceRec>::iterator QORFreeTypeFontManager::FindPlace(const FaceKey& key) {
  return std::partition_point(_faces.begin(), _faces.end(),
                              [&](const FaceRec& record) { return record.key < key; });
}

QORFreeTypeFace* QORFreeTypeFontManager::FindFace(const FaceKey& key) {
  const auto place = FindPlace(key);
  return place != _faces.end() && place->key == key ? place->face : nullptr;
}

void QORFreeTypeFontManager::InsertFace(const FaceKey& key, QORFreeTypeFace* face) {
  if (_faces.size() > _maxOpenFaces) GC();
  _faces.insert(FindPlace(key), {key, face});
}

void QORFreeTypeFontManager::GC() {
  if (_textureFontManager) _textureFontManager->GC();
  for (const FaceRec& record : _faces) record.face->ClearLinkedFaces();
  std::erase_if(_faces, [](const FaceRec& record) {
    if (record.face->Release() == 0) return true;
    record.face->AddRef();
    return false;
  });
}

QORFreeTypeFace* QORFreeTypeFontManager::FindOrOpenFace(const FaceKey& key) {
  QORFreeTypeFace* face = FindFace(key);
  if (face || FAILED(_collection->GetFace(key.family, key.weight, key.style, &face))) return face;
  face->SetFaceOptions(_looks[key.hint].options);
  face->SetRenderMode(_looks[key.hint].mode);
  face->SetPixelSize(key.pixelSize);
  InsertFace(key, face);
  return face;
}

HRESULT QORFreeTypeFontManager::GetTextFormat(const QORUnicodeString& family, int size, FontWeight weight,
                                              FontStyle style, FormatHint hint,
                                              QORFreeTypeTextFormat** format) {
  *format = nullptr;
  if (!_collection || hint < 0 || hint >= FormatHintCount) return E_FAIL;
  const bool isKnown = SUCCEEDED(_collection->Contains(family, weight, style));
  FaceKey key{isKnown ? family : _defaultFamily, weight, style, hint, size ? size : _defaultPixelSize};
  if (size < 0) key.pixelSize = _collection->GetPpemFromHeight(key.family, weight, style, -size);
  if (key.pixelSize < 0) return E_FAIL;

  QORFreeTypeFace* face = FindOrOpenFace(key);
  if (!face) {
    key.family = _defaultFamily;
    face = FindOrOpenFace(key);
  }
  if (FAILED(_factory->CreateTextFormat(face, format))) return E_FAIL;
  (*format)->SetFormatHint(hint);
  return S_OK;
}

HRESULT QORFreeTypeFontManager::GetLinkedFace(const QORFreeTypeFace* face, char16_t code,
                                              QORFreeTypeFace** linked) {
  *linked = nullptr;
  if (!face || !_collection) return E_FAIL;
  GlobalMetrics metrics;
  face->GetGlobalMetrics(&metrics);
  int hint = FormatHintCount - 1;
  while (hint > 0 && face->GetRenderMode() != _looks[hint].mode) --hint;

  const QORVizFontCriticalSection lock;
  QOROpenTypeFont* const font = FindOpenTypeFont(*face);
  int glyph;
  const QOROpenTypeFont* const other = font ? font->GetAssociatedFontForCodeChar(code, glyph) : nullptr;
  if (!other) return E_FAIL;
  const FaceKey key{GetRegistryFont(other->_fontIndex).family, face->GetFontWeight(), face->GetFontStyle(),
                    static_cast<FormatHint>(hint), metrics.pixelSize};
  QORFreeTypeFace* found = FindFace(key);
  if (found && found->GetRenderMode() == face->GetRenderMode()) {
    found->AddRef();
  } else {
    const bool isFirst = !found;
    if (FAILED(_collection->GetFace(key.family, key.weight, key.style, &found))) return E_FAIL;
    found->SetFaceOptions(face->GetFaceOptions());
    found->SetRenderMode(face->GetRenderMode());
    found->SetPixelSize(metrics.pixelSize);
    if (isFirst) {
      found->AddRef();
      InsertFace(key, found);
    }
  }
  if (found->HasCharCode(code)) {
    *linked = found;
    return S_OK;
  }
  found->Release();
  return E_FAIL;
}

HRESULT QORFreeTypeFontManager::Contains(const QORUnicodeString& family, FontWeight weight,
                                         FontStyle style) const {
  return _collection ? _collection->Contains(family, weight, style) : E_FAIL;
}

void QORFreeTypeFontManager::GetFontList(QORListValQORUnicodeString& families) const {
  if (_collection) _collection->GetFontList(families);
}

// Options.

HRESULT QORFreeTypeFontManager::GetGlobalFontOptions(FormatHint hint, FaceOptions& options,
                                                     RenderMode& mode) const {
  if (hint < 0 || hint >= FormatHintCount) return E_FAIL;
  options = _looks[hint].options;
  mode = _looks[hint].mode;
  return S_OK;
}

HRESULT QORFreeTypeFontManager::SetGlobalFontOptions(FormatHint hint, FaceOptions options, RenderMode mode) {
  if (hint < 0 || hint >= FormatHintCount) return E_FAIL;
  _looks[hint] = {options, mode};
  for (const FaceRec& record : _faces) {
    if (record.key.hint != hint) continue;
    record.face->SetFaceOptions(options);
    record.face->SetRenderMode(mode);
  }
  return S_OK;
}

void QORFreeTypeFontManager::GetLCDFilter(float* filter) const {
  std::copy_n(_lcdFilter, LCDFilterSize, filter);
}

void QORFreeTypeFontManager::SetLCDFilter(const float* filter) {
  std::copy_n(filter, LCDFilterSize, _lcdFilter);
}

QORFreeTypeTextureFontManager* QORFreeTypeFontManager::GetTextureFontManager() {
  if (!_textureFontManager) _textureFontManager = new QORFreeTypeTextureFontManager;
  return _textureFontManager;
}

void QORFreeTypeFontManager::ReleaseRenderingResources() {
  if (_textureFontManager) _textureFontManager->Release();
  _textureFontManager = nullptr;
}
