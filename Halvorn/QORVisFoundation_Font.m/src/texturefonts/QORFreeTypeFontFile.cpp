/*
 * Holds a font's path or a shared copy of its bytes, and unpacks one group of its table of
 * heights, for square pixels if there is one, into the records that GetVdmxMetrics searches.
 */
#include "texturefonts/QORFreeTypeFontFile.h"

#include <algorithm>

#include "opentype/SfntBytes.h"

QORFreeTypeFontFile::~QORFreeTypeFontFile() = default;

HRESULT QORFreeTypeFontFile::SetFontData(const QORString& path) {
  if (GotData()) return E_FAIL;
  _path = path;
  return S_OK;
}

HRESULT QORFreeTypeFontFile::SetFontData(const unsigned char* bytes, unsigned size) {
  // Bytes may replace a path, but not other bytes until ReleaseCachedData has dropped them.
  if (!bytes || size == 0 || InMemory()) return E_FAIL;
  _bytes = std::make_shared<const std::vector<unsigned char>>(bytes, bytes + size);
  _path = {};
  return S_OK;
}

// The table holds groups of records, one for each shape of pixels, and says which group serves which shape.
void QORFreeTypeFontFile::SetVdmxTable(const unsigned char* data, size_t size) {
  constexpr size_t headSize = 6, ratioSize = 4, groupHeadSize = 4, recordSize = 6;
  const SfntBytes table(data, size);
  const size_t numRecs = table.U16(2), numRatios = table.U16(4);
  size_t ratio = 0;
  if (numRecs > 1) {
    // Square pixels, or all.
    const auto xRatio = [&] { return table.U8(headSize + ratioSize * ratio + 1); };
    while (ratio < numRatios && xRatio() > 1) ++ratio;
    if (ratio == numRatios) ratio = 0;
  }
  // The offsets of the groups follow the ratios, two bytes each: with 2 ratios, that of the second
  // lies at 6 + 4 * 2 + 2 = 16.
  const size_t offset = numRatios ? table.U16(headSize + ratioSize * numRatios + 2 * ratio) : 0;
  const SfntBytes group = table.From(offset);
  const size_t count = group.U16(0);
  _vdmxRecords.clear();
  // The whole group has to fit before a record is read; otherwise the list stays empty and GetVdmx
  // turns false.
  _hasVdmx = table.U16(0) <= 1 && offset != 0 && count != 0 && group.Has(groupHeadSize, recordSize * count);
  for (size_t i = 0; _hasVdmx && i < count; ++i) {
    const size_t record = groupHeadSize + recordSize * i;
    _vdmxRecords.push_back({group.U16(record), group.I16(record + 2), group.I16(record + 4)});
  }
}

HRESULT QORFreeTypeFontFile::GetVdmxMetrics(int pixelSize, int* yMax, int* yMin) const {
  // Stops at the first size that is large enough, which relies on sorted records. A size that is
  // missing fails rather than taking its neighbour.
  const auto record = std::find_if(_vdmxRecords.begin(), _vdmxRecords.end(),
                                   [&](const VdmxRecord& r) { return r.yPelHeight >= pixelSize; });
  if (record == _vdmxRecords.end() || record->yPelHeight != pixelSize) return E_FAIL;
  *yMax = record->yMax;
  *yMin = record->yMin;
  return S_OK;
}
