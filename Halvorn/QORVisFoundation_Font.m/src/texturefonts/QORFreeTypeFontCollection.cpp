/*
 * Answers requests for a font by family, weight and style from one sorted vector of records.
 * InsertFont fills it, FindRec searches it with fallbacks, and GetFace has the factory open a face
 * from the record found. GetPpemFromHeight takes the same path to turn the height of a line into a
 * pixel size. Inserting may move the records, so a pointer from FindRec lasts only until the next
 * InsertFont.
 */
#include "texturefonts/QORFreeTypeFontCollection.h"

#include <algorithm>
#include <tuple>

#include "texturefonts/QORFreeTypeFace.h"
#include "texturefonts/QORFreeTypeFactory.h"
#include "texturefonts/QORFreeTypeFontFile.h"

using namespace QORFreeType;

QORFreeTypeFontCollection::QORFreeTypeFontCollection(QORFreeTypeFactory* factory) : _factory(factory) {
  if (_factory) _factory->AddRef();
}

QORFreeTypeFontCollection::~QORFreeTypeFontCollection() {
  for (const FontRec& font : _fonts)
    if (font.file) font.file->Release();
  if (_factory) _factory->Release();
}

namespace {

// Documents and the tables of fonts write one family in several ways.
QORUnicodeString GetKey(QORUnicodeString family) {
  family.ToLower();
  return family;
}

}  // namespace

// Binary search for the first record that is not less than the wanted one. It may be the end or a
// different font, so callers compare before they use it. It works only while _fonts stays sorted
// in this same order.
size_t QORFreeTypeFontCollection::FindPlace(const QORUnicodeString& key, int weight, int style) const {
  const auto place = std::partition_point(_fonts.begin(), _fonts.end(), [&](const FontRec& font) {
    return std::tuple<const QORUnicodeString&, int, int>(font.key, font.weight, font.style) <
           std::tuple<const QORUnicodeString&, int, int>(key, weight, style);
  });
  return static_cast<size_t>(place - _fonts.begin());
}

const QORFreeTypeFontCollection::FontRec* QORFreeTypeFontCollection::FindRec(const QORUnicodeString& family,
                                                                             int weight, int style) const {
  const QORUnicodeString key = GetKey(family);
  const auto find = [&](int w, int s) -> const FontRec* {
    const size_t place = FindPlace(key, w, s);
    if (place == _fonts.size()) return nullptr;
    const FontRec& font = _fonts[place];
    return font.key == key && font.weight == w && font.style == s ? &font : nullptr;
  };
  // Bold italic falls back to bold upright, then to normal upright; a normal italic is not tried.
  const FontRec* font = find(weight, style);
  if (!font) font = find(weight, FontStyleUpright);
  if (!font) font = find(FontWeightNormal, FontStyleUpright);
  return font;
}

HRESULT QORFreeTypeFontCollection::InsertFont(QORFreeTypeFontFile* file, const QORUnicodeString& family,
                                              FontWeight weight, FontStyle style,
                                              const QORUnicodeString& path, int faceIndex) {
  const QORUnicodeString key = GetKey(family);
  const size_t place = FindPlace(key, weight, style);
  if (place < _fonts.size()) {
    const FontRec& font = _fonts[place];
    if (font.key == key && font.weight == weight && font.style == style) return S_OK;
  }
  // The record holds its own reference, which the destructor gives back. A null file is made later
  // by OpenFace from the path.
  if (file) file->AddRef();
  _fonts.insert(_fonts.begin() + static_cast<ptrdiff_t>(place),
                FontRec{key, family, weight, style, QORString(path), faceIndex, file});
  return S_OK;
}

HRESULT QORFreeTypeFontCollection::Contains(const QORUnicodeString& family, FontWeight weight,
                                            FontStyle style) const {
  return FindRec(family, weight, style) ? S_OK : E_FAIL;
}

void QORFreeTypeFontCollection::GetFontList(QORListValQORUnicodeString& families) const {
  // Equal keys lie side by side, so comparing with the one before is enough. The spelling added is
  // that of the family's first record in sort order.
  const QORUnicodeString* last = nullptr;
  for (const FontRec& font : _fonts) {
    if (!last || *last != font.key) families.Append(font.family);
    last = &font.key;
  }
}

HRESULT QORFreeTypeFontCollection::OpenFace(FontRec& font, QORFreeTypeFace** face) {
  if (!_factory) return E_FAIL;
  // The new file stays with the record, so that later faces use the same one and ComputePixelSize
  // can read its heights after this call.
  if (!font.file) {
    _factory->CreateFontFile({}, &font.file);
    font.file->SetFontData(font.path);
  }
  return _factory->CreateFace(font.file, font.faceIndex, face);
}

HRESULT QORFreeTypeFontCollection::GetFace(const QORUnicodeString& family, FontWeight weight, FontStyle style,
                                           QORFreeTypeFace** face) {
  FontRec* const font = FindRec(family, weight, style);
  if (!font || FAILED(OpenFace(*font, face))) return E_FAIL;
  (*face)->SetFontFamily(family);
  return S_OK;
}

int QORFreeTypeFontCollection::GetPpemFromHeight(const QORUnicodeString& family, FontWeight weight,
                                                 FontStyle style, int height) {
  FontRec* const font = FindRec(family, weight, style);
  if (!font || height <= 0) return -1;
  const bool isRemembered = height >= FirstHeight && height < FirstHeight + HeightCount;
  // 0 marks a height without a stored size, so failures are tried again each time. Heights 8 to 39
  // have a slot; sizes from 128 up are returned but not kept.
  uint8_t* const remembered =
      isRemembered ? &font->pixelSizes[static_cast<size_t>(height - FirstHeight)] : nullptr;
  if (remembered && *remembered) return *remembered;
  const int pixelSize = ComputePixelSize(*font, height);
  if (remembered && pixelSize > 0 && pixelSize < 128) *remembered = static_cast<uint8_t>(pixelSize);
  return pixelSize;
}

int QORFreeTypeFontCollection::ComputePixelSize(FontRec& font, int height) {
  constexpr int sampleSize = 256;
  QORFreeTypeFace* face = nullptr;
  if (FAILED(OpenFace(font, &face))) return -1;  // also reads the table of heights

  int exact = 0, below = 0, above = 0xFFFF;
  for (const QORFreeTypeFontFile::VdmxRecord& record : font.file->GetVdmxRecords()) {
    const int recordHeight = record.yMax - record.yMin;
    if (recordHeight == height) exact = record.yPelHeight;
    if (recordHeight < height) below = record.yPelHeight;
    if (recordHeight > height) {
      above = record.yPelHeight;
      break;
    }
  }
  GlobalMetrics metrics;
  face->SetPixelSize(sampleSize);
  face->GetGlobalMetrics(&metrics);
  face->Release();
  if (exact) return exact;
  // No size lies between the two: if 16 gives 19 pixels and 17 gives 21, a height of 20 gets 16,
  // which still fits.
  if (below && above == below + 1) return below;
  // Scales from a large sample and rounds down: if size 256 has a height of 300, a line of 30
  // pixels gets 25.6, thus 25.
  return metrics.height > 0 ? static_cast<int>(double{sampleSize} / metrics.height * height) : -1;
}
