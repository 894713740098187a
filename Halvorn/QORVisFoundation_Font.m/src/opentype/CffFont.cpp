#include "opentype/CffFont.h"

#include <charconv>
#include <string>

namespace {

// Operators of the dictionaries; those of two bytes start with 12.
enum DictOperator : int {
  StdVW = 11,
  CharStrings = 17,
  Private = 18,
  Subrs = 19,
  DefaultWidthX = 20,
  NominalWidthX = 21,
  ROS = 1230,
  FDArray = 1236,
  FDSelect = 1237
};

// Walks through the operators of a dictionary and their operands.
class DictReader {
 public:
  explicit DictReader(const SfntBytes& bytes) : _bytes(bytes.From(0, MaxSize)) {}

  bool Next();
  int GetOperator() const { return _operator; }
  int32_t GetOperand(size_t number) const { return number < _count ? _operands[number] : 0; }
  size_t GetOffset(size_t number) const { return static_cast<size_t>(std::max(0, GetOperand(number))); }

 private:
  int32_t ReadReal();

  static constexpr size_t MaxOperands = 48, MaxSize = 65535;
  SfntBytes _bytes;
  size_t _at = 0, _count = 0;
  int32_t _operands[MaxOperands];
  int _operator = 0;
};

// Real numbers are texts with half a byte for each sign.
const char* readNibble(int nibble) {
  constexpr const char* signs[] = {"0", "1", "2", "3", "4",  "5", "6", "7",
                                   "8", "9", ".", "E", "E-", " ", "-", " "};
  return signs[nibble];
}

// Its whole part: nothing that matters here has more.
int32_t DictReader::ReadReal() {
  constexpr int end = 15;
  std::string text;
  for (bool isEnd = false; !isEnd && _at < _bytes.GetSize(); ++_at) {
    for (const int nibble : {_bytes.U8(_at) >> 4, _bytes.U8(_at) & 15}) {
      text += readNibble(nibble);
      isEnd |= nibble == end;
    }
  }
  double value = 0;
  std::from_chars(text.data(), text.data() + text.size(), value);
  return static_cast<int32_t>(std::clamp<double>(value, INT32_MIN, INT32_MAX));
}

bool DictReader::Next() {
  _count = 0;
  while (_at < _bytes.GetSize()) {
    const int byte = _bytes.U8(_at++);
    int32_t value;
    if (byte == 12) {
      _operator = 1200 + _bytes.U8(_at++);
      return true;
    } else if (byte < 28) {
      _operator = byte;
      return true;
    } else if (byte == 28) {
      value = _bytes.I16(_at);
      _at += 2;
    } else if (byte == 29) {
      value = static_cast<int32_t>(_bytes.U32(_at));
      _at += 4;
    } else if (byte == 30) {
      value = ReadReal();
    } else if (byte < 247) {
      value = byte - 139;
    } else {
      const int low = _bytes.U8(_at++) + 108;
      value = byte < 251 ? (byte - 247) * 256 + low : -(byte - 251) * 256 - low;
    }
    if (_count < MaxOperands) _operands[_count++] = value;
  }
  return false;
}

}  // namespace

CffIndex::CffIndex(const SfntBytes& table, size_t offset)
    : _count(table.U16(offset)), _offsetSize(table.U8(offset + 2)), _end(offset + 2) {
  const size_t size = (_count + 1) * _offsetSize;
  if (_count == 0 || _offsetSize < 1 || _offsetSize > 4 || !table.Has(offset + 3, size)) {
    _count = 0;
    return;
  }
  _offsets = table.From(offset + 3, size);
  _data = table.From(offset + 3 + size);
  _end = offset + 3 + size + GetOffset(_count);
}

size_t CffIndex::GetOffset(size_t number) const {
  const unsigned char* const offsets = _offsets.GetData();
  const size_t offset = _offsetSize == 1   ? offsets[number]
                        : _offsetSize == 2 ? readShort(offsets, number)
                        : _offsetSize == 3 ? readThreeBytes(offsets, number)
                                           : readLong(offsets, number);
  return offset > 0 ? offset - 1 : 0;  // they count from the byte before the data
}

SfntBytes CffIndex::operator[](size_t number) const {
  if (number >= _count) return {};
  const size_t begin = GetOffset(number), end = GetOffset(number + 1);
  return begin < end ? _data.From(begin, end - begin) : SfntBytes();
}

// Where the parts of a font or of one of its groups lie in the table; 0 for what it lacks.
struct CffFont::FontDict {
  explicit FontDict(const SfntBytes& bytes);

  bool isCIDKeyed = false;
  size_t charStringsOffset = 0;
  size_t privateSize = 0, privateOffset = 0;
  size_t fdArrayOffset = 0, fdSelectOffset = 0;
};

CffFont::FontDict::FontDict(const SfntBytes& bytes) {
  for (DictReader dict(bytes); dict.Next();) {
    switch (dict.GetOperator()) {
      case CharStrings:
        charStringsOffset = dict.GetOffset(0);
        break;
      case Private:
        privateSize = dict.GetOffset(0), privateOffset = dict.GetOffset(1);
        break;
      case ROS:
        isCIDKeyed = true;
        break;
      case FDArray:
        fdArrayOffset = dict.GetOffset(0);
        break;
      case FDSelect:
        fdSelectOffset = dict.GetOffset(0);
        break;
    }
  }
}

HRESULT CffFont::InitOpenTypeCFFFonts(const SfntBytes& table) {
  const size_t headerSize = table.U8(2);
  const CffIndex cffFontNames(table, headerSize);
  const CffIndex cffFonts(table, cffFontNames.GetEnd());
  const CffIndex cffStrings(table, cffFonts.GetEnd());
  globalSubrs = CffIndex(table, cffStrings.GetEnd());
  if (cffFontNames[0].IsEmpty()) return E_FAIL;
  const FontDict font(cffFonts[0]);
  isCIDKeyed = font.isCIDKeyed;
  if (isCIDKeyed) return CreateCIDKeyedCharStrings(table, font);
  fdRecords = {ReadPrivateDictData(table, font)};
  return CreateCFFCharStrings(table, font);
}

HRESULT CffFont::CreateCFFCharStrings(const SfntBytes& table, const FontDict& font) {
  if (font.charStringsOffset) charStrings = CffIndex(table, font.charStringsOffset);
  return charStrings.GetCount() > 0 ? S_OK : E_FAIL;
}

HRESULT CffFont::CreateCIDKeyedCharStrings(const SfntBytes& table, const FontDict& font) {
  if (font.fdArrayOffset == 0) return E_FAIL;
  ReadPrivateDictDataForCIDFonts(table, CffIndex(table, font.fdArrayOffset));
  fdSelect = table.Subtable(font.fdSelectOffset);
  return CreateCFFCharStrings(table, font);
}

CffPrivateDict CffFont::ReadPrivateDictData(const SfntBytes& table, const FontDict& font) {
  constexpr int32_t maxWidth = 65535;
  CffPrivateDict result;
  if (font.privateOffset == 0) return result;
  for (DictReader dict(table.From(font.privateOffset, font.privateSize)); dict.Next();) {
    const int width = std::clamp(dict.GetOperand(0), -maxWidth, maxWidth);
    if (dict.GetOperator() == StdVW) result.stdVW = width;
    if (dict.GetOperator() == DefaultWidthX) result.defaultWidthX = width;
    if (dict.GetOperator() == NominalWidthX) result.nominalWidthX = width;
    if (const size_t subrsOffset = dict.GetOffset(0); dict.GetOperator() == Subrs && subrsOffset > 0) {
      result.localSubrs = CffIndex(table, font.privateOffset + subrsOffset);
    }
  }
  return result;
}

void CffFont::ReadPrivateDictDataForCIDFonts(const SfntBytes& table, const CffIndex& fdArray) {
  const size_t fdCount = std::clamp<size_t>(fdArray.GetCount(), 1, 256);  // a byte tells a glyph's group
  fdRecords.resize(fdCount);
  for (size_t i = 0; i < fdCount; ++i) fdRecords[i] = ReadPrivateDictData(table, FontDict(fdArray[i]));
}

size_t CffFont::GetFdIndex(int glyph) const {
  const auto number = static_cast<size_t>(glyph);
  switch (fdSelect.U8(0)) {
    case 0:
      return fdSelect.U8(1 + number);
    case 3: {
      // Ranges: the first glyph and the group; the next range's first glyph ends one.
      size_t low = 0, high = fdSelect.U16(1);
      while (low + 1 < high) {
        const size_t middle = (low + high) / 2;
        (fdSelect.U16(3 + 3 * middle) <= number ? low : high) = middle;
      }
      return fdSelect.U8(3 + 3 * low + 2);
    }
    default:
      return 0;
  }
}

const CffPrivateDict& CffFont::GetPrivateDict(int glyph) const {
  const size_t fdIndex = GetFdIndex(glyph);
  return fdRecords[fdIndex < fdRecords.size() ? fdIndex : 0];
}
