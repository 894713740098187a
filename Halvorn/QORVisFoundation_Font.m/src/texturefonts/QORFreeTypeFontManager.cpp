/*
 * Turns a family, a size and a kind of text into a format with a shared face. The constructor
 * fills the collection from the registry, sets the default looks and picks a default family. After
 * that, GetTextFormat and GetLinkedFace build a FaceKey and take the face from the sorted table
 * _faces, or open it through the collection. The table owns one reference to each of its faces,
 * and GC closes those that nobody else holds. The font lock has to nest, since the constructor
 * runs under it and takes it again.
 */
#include "texturefonts/QORFreeTypeFontManager.h"

#include <algorithm>

#include "Image/QORScreenFont.h"
#include "System/QORGetEnv.h"
#include "System/QORReferenceCount.h"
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
    // No entry has that name, so it may be a family, for which weight and style have to match as
    // well.
    index = find([&](int i) {
      const RegistryFont font = GetRegistryFont(i);
      return font.family == name && font.weight == face.GetFontWeight() && font.style == face.GetFontStyle();
    });
  }
  if (name.IsEmpty() || index == count) return nullptr;
  return QOROpenTypeFont::sGetOpenTypeFont(
      QORFont::sGetFont(QORFont::sEnvFontGenInfo[index].fontName.c_str(), 0xFFFFFFFF, true));
}

// Of a font that shows a character which a face lacks, or -1.
int FindRegistryFontFor(char32_t code, const QORFreeTypeFace& face) {
  // One UTF-16 unit is enough for characters up to 0xFFFF, so the cast below loses nothing.
  if (code <= 0xFFFF) {
    QOROpenTypeFont* const font = FindOpenTypeFont(face);
    int glyph;
    const QOROpenTypeFont* const other =
        font ? font->GetAssociatedFontForCodeChar(static_cast<char16_t>(code), glyph) : nullptr;
    return other ? other->_fontIndex : -1;
  }
  // The fonts that help out in the registry are found by characters of one unit.
  QORScreenFontDescription look;
  look.weight = face.GetFontWeight();
  look.italic = face.GetFontStyle() == FontStyleItalic;
  const QORScreenFont screenFont = QORScreenFont(look).GetFontOf(code);
  const QORUnicodeString file = screenFont.GetFile();
  int index = QORFont::sGetFontCount() - 1;
  while (index >= 0 && file != QORFont::sEnvFontGenInfo[index].fontPath.c_str()) --index;
  return index;
}

// Whether texts of the screen are smoothed for each colour of a pixel.
bool UsesSubpixels() {
  // Read once, and the variable counts as soon as it is set, whatever its value. The smoothing of
  // the screen is asked anew each time.
  static const bool isDisabled = QORGetEnv("VisDisableClearType");
  return !isDisabled && QORScreenFont::IsSubpixelSmoothing();
}

}  // namespace

QORFreeTypeFontManager& QORFreeTypeFontManager::Get() {
  // Who draws a text asks under the lock, which the first one to ask needs, too.
  const QORVizFontCriticalSection lock;
  static QORFreeTypeFontManager& manager = *new QORFreeTypeFontManager;
  return manager;
}

QORFreeTypeFontManager::QORFreeTypeFontManager() {
  SetDefaultLCDFilter();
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
    if (font.family.IsEmpty()) continue;  // its file is damaged
    const int faceIndex = GetTTCFaceIndexFromName(entry);
    // One reference is for this loop. InsertFont adds the collection's own, so the release below
    // frees a file that was not taken, as with a second entry for the same family, weight and
    // style.
    QORFreeTypeFontFile* file = nullptr;
    _factory->CreateFontFile(entry.fontName.c_str(), &file);
    if (SUCCEEDED(file->SetFontData(QORString(entry.fontPath))))
      _collection->InsertFont(file, font.family, font.weight, font.style, entry.fontPath.c_str(), faceIndex);
    file->Release();
  }
}

// The number in the name is not enough: a file's own name may end in one, too.
int QORFreeTypeFontManager::GetTTCFaceIndexFromName(const EnvFontGeneralInformationType& font) {
  return font.faceOffset ? GetEmbeddedFontNumber(font.fontPath, font.faceOffset) : 0;
}

void QORFreeTypeFontManager::SetDefaultOptions(FormatHint hint) {
  FaceOptions options;
  RenderMode mode = RenderUnhinted;
  options.SetLinking(true);
  // Texts in 3D get linking and unhinted glyphs only. In 2D the smoothing of the screen decides:
  // per colour gives subpixel positions, plain gives auto-hinting with its kerning, none gives the
  // gasp option and the default mode.
  if (hint == FormatHint2D) {
    options.SetKerning(true);
    if (UsesSubpixels()) {
      options.SetSubpixelPositioning(true);
      mode = RenderSubpixelLight;
    } else if (QORScreenFont::IsSmoothing()) {
      options.SetAutoKerning(true);
      mode = RenderAutoHinted;
    } else {
      options.SetGasp(true);
      mode = RenderDefault;
    }
  }
  SetGlobalFontOptions(hint, options, mode);
}

void QORFreeTypeFontManager::SetDefaultLCDFilter() {
  constexpr float weights[] = {1 / 3.f, 2 / 9.f, 1 / 9.f};
  // Each colour gets the same three weights. With the neighbours counted on both sides they add up
  // to 3/9 + 2 * 2/9 + 2 * 1/9 = 1, so an even area keeps its brightness.
  for (int i = 0; i < LCDFilterSize; ++i) _lcdFilter[i] = weights[i % 3];
}

void QORFreeTypeFontManager::SetDefaultFont() {
  QORScreenFontDescription system;
  QORScreenFont::GetSystemFont(system);
  const char* const wanted = QORGetEnv("SET_DEFAULT_FONT");
  for (const QORUnicodeString& family :
       {QORUnicodeString(wanted ? wanted : ""), system.family, QORUnicodeString("Segoe UI"),
        QORUnicodeString("Tahoma"), QORUnicodeString("Arial"), QORUnicodeString("Glyphor")}) {
    QORFreeTypeFace* face = nullptr;
    // Opens a face rather than asking Contains, since a family may be listed while its file cannot
    // be opened. The face itself is not kept.
    if (FAILED(_collection->GetFace(family, FontWeightNormal, FontStyleUpright, &face))) continue;
    face->Release();
    _defaultFamily = family;
    return;
  }
}

std::vector<QORFreeTypeFontManager::FaceRec>::iterator QORFreeTypeFontManager::FindPlace(const FaceKey& key) {
  // Ordered by the members of FaceKey in turn: family, weight, style, hint, pixel size. The family
  // counts as it is written here, without the collection's change to small letters.
  return std::partition_point(_faces.begin(), _faces.end(),
                              [&](const FaceRec& record) { return record.key < key; });
}

QORFreeTypeFace* QORFreeTypeFontManager::FindFace(const FaceKey& key) {
  const auto place = FindPlace(key);
  return place != _faces.end() && place->key == key ? place->face : nullptr;
}

void QORFreeTypeFontManager::InsertFace(const FaceKey& key, QORFreeTypeFace* face) {
  // Has to run before the insertion: the new face has only the manager's reference, so GC would
  // close it while FindOrOpenFace still returns it. With a limit of 100, it runs when a 102nd face
  // is to be added.
  if (_faces.size() > _maxOpenFaces) GC();
  _faces.insert(FindPlace(key), {key, face});
}

void QORFreeTypeFontManager::GC() {
  // This and the clearing of links come before the counting, so that references given up here no
  // longer keep a face open. All links go first, because one face of the table may be linked to
  // another.
  if (_textureFontManager) _textureFontManager->GC();
  for (const FaceRec& record : _faces) record.face->ClearLinkedFaces();
  std::erase_if(_faces, [](const FaceRec& record) {
    if (!QORIsHeldOnce(record.face)) return false;
    record.face->Release();
    return true;
  });
}

QORFreeTypeFace* QORFreeTypeFontManager::OpenFace(const FaceKey& key, const Look& look) {
  QORFreeTypeFace* face = nullptr;
  if (FAILED(_collection->GetFace(key.family, key.weight, key.style, &face))) return nullptr;
  face->SetFaceOptions(look.options);
  face->SetRenderMode(look.mode);
  face->SetPixelSize(key.pixelSize);
  return face;
}

QORFreeTypeFace* QORFreeTypeFontManager::FindOrOpenFace(const FaceKey& key) {
  if (QORFreeTypeFace* const known = FindFace(key)) return known;
  QORFreeTypeFace* const face = OpenFace(key, _looks[key.hint]);
  // The table takes over the reference, and the caller only borrows the face. A failure is not
  // stored, so the next request tries again.
  if (face) InsertFace(key, face);
  return face;
}

HRESULT QORFreeTypeFontManager::GetTextFormat(const QORUnicodeString& family, int size, FontWeight weight,
                                              FontStyle style, FormatHint hint,
                                              QORFreeTypeTextFormat** format) {
  *format = nullptr;
  const QORVizFontCriticalSection lock;
  if (!_collection || hint < 0 || hint >= FormatHintCount) return E_FAIL;
  constexpr int largest = 0xFFFF;  // that FreeType knows
  // Both signs get the same limit, so -size below cannot overflow: the smallest int becomes
  // -65535.
  size = std::clamp(size, -largest, largest);
  const bool isKnown = SUCCEEDED(_collection->Contains(family, weight, style));
  // The key keeps the weight and style asked for, even where the collection answers with a
  // fallback. A size of 0 becomes 14 unless the default was changed, and -20 is replaced below by
  // the size whose line is 20 pixels high.
  FaceKey key{isKnown ? family : _defaultFamily, weight, style, hint, size ? size : _defaultPixelSize};
  if (size < 0) key.pixelSize = _collection->GetPpemFromHeight(key.family, weight, style, -size);
  if (key.pixelSize < 0) return E_FAIL;

  QORFreeTypeFace* face = FindOrOpenFace(key);
  // Contains only knows that the family is listed. If its file does not open, the default family
  // is tried in the same pixel size.
  if (!face) {
    key.family = _defaultFamily;
    face = FindOrOpenFace(key);
  }
  if (FAILED(_factory->CreateTextFormat(face, format))) return E_FAIL;
  (*format)->SetFormatHint(hint);
  return S_OK;
}

HRESULT QORFreeTypeFontManager::GetLinkedFace(const QORFreeTypeFace* face, char32_t code,
                                              QORFreeTypeFace** linked) {
  *linked = nullptr;
  if (!face || !_collection) return E_FAIL;
  const QORVizFontCriticalSection lock;
  GlobalMetrics metrics;
  face->GetGlobalMetrics(&metrics);
  // The hint is inferred from the render mode, from the highest down. If none fits, hint 0 remains
  // and isUsual below becomes false, as the modes differ.
  int hint = FormatHintCount - 1;
  while (hint > 0 && face->GetRenderMode() != _looks[hint].mode) --hint;

  const int other = FindRegistryFontFor(code, *face);
  if (other < 0) return E_FAIL;
  const FaceKey key{GetRegistryFont(other).family, face->GetFontWeight(), face->GetFontStyle(),
                    static_cast<FormatHint>(hint), metrics.pixelSize};
  // Texts of that family share the face, unless this one has a look of its own, such as strokes.
  const Look look{face->GetFaceOptions(), face->GetRenderMode()};
  const bool isUsual =
      look.mode == _looks[hint].mode && face->GetStrokeRadius() == _looks[hint].options.GetStrokeRadius();
  // A shared face comes with the table's reference, so one for the caller is added. A face with a
  // look of its own is opened with the caller's reference and stays out of the table, where
  // SetGlobalFontOptions does not reach it.
  QORFreeTypeFace* const found = isUsual ? FindOrOpenFace(key) : OpenFace(key, look);
  if (!found) return E_FAIL;
  if (isUsual) found->AddRef();
  // The family was found through the registry, but the face has the weight and style of the first
  // one, so it may still lack the character.
  if (found->HasCharCode(code)) {
    *linked = found;
    return S_OK;
  }
  found->Release();
  return E_FAIL;
}

HRESULT QORFreeTypeFontManager::Contains(const QORUnicodeString& family, FontWeight weight,
                                         FontStyle style) const {
  const QORVizFontCriticalSection lock;
  return _collection ? _collection->Contains(family, weight, style) : E_FAIL;
}

void QORFreeTypeFontManager::GetFontList(QORListValQORUnicodeString& families) const {
  const QORVizFontCriticalSection lock;
  if (_collection) _collection->GetFontList(families);
}

HRESULT QORFreeTypeFontManager::GetGlobalFontOptions(FormatHint hint, FaceOptions& options,
                                                     RenderMode& mode) const {
  if (hint < 0 || hint >= FormatHintCount) return E_FAIL;
  const QORVizFontCriticalSection lock;
  options = _looks[hint].options;
  mode = _looks[hint].mode;
  return S_OK;
}

HRESULT QORFreeTypeFontManager::SetGlobalFontOptions(FormatHint hint, FaceOptions options, RenderMode mode) {
  if (hint < 0 || hint >= FormatHintCount) return E_FAIL;
  const QORVizFontCriticalSection lock;
  _looks[hint] = {options, mode};
  ApplyGlobalOptions(hint);
  return S_OK;
}

void QORFreeTypeFontManager::ApplyGlobalOptions(FormatHint hint) {
  // Changes the shared faces in place. The hint is part of their key, so texts of other kinds keep
  // their look.
  for (const FaceRec& record : _faces) {
    if (record.key.hint != hint) continue;
    record.face->SetFaceOptions(_looks[hint].options);
    record.face->SetRenderMode(_looks[hint].mode);
  }
}

void QORFreeTypeFontManager::GetLCDFilter(float* filter) const {
  std::copy_n(_lcdFilter, LCDFilterSize, filter);
}

void QORFreeTypeFontManager::SetLCDFilter(const float* filter) {
  std::copy_n(filter, LCDFilterSize, _lcdFilter);
}

QORFreeTypeTextureFontManager* QORFreeTypeFontManager::GetTextureFontManager() {
  const QORVizFontCriticalSection lock;
  if (!_textureFontManager) _textureFontManager = new QORFreeTypeTextureFontManager;
  return _textureFontManager;
}

void QORFreeTypeFontManager::ReleaseRenderingResources() {
  const QORVizFontCriticalSection lock;
  if (_textureFontManager) _textureFontManager->Release();
  // Null again, so that GC passes over it and GetTextureFontManager can make a new one.
  _textureFontManager = nullptr;
}
