#include "opentype/CffFont.h"

namespace {

// Operators of the dictionaries; those of two bytes start with 12.
enum DictOperator : int {
  CharStrings = 17,
  Private = 18,
  Subrs = 19,
  StdVW = 11,
  ROS = 1230,
  FDArray = 1236,
  FDSelect = 1237
};

// Walks through the operators of a dictionary and their operands.
class DictReader {
 public:
  explicit DictReader(const SfntBytes& bytes) : _bytes(bytes) {}

  bool Next();
  int GetOperator() const { return _operator; }
  int32_t GetOperand(size_t number) const { return number < _count ? _operands[number] : 0; }
  size_t GetOffset(size_t number) const { return static_cast<size_t>(std::max(0, GetOperand(number))); }

 private:
  int32_t ReadReal();

  static constexpr size_t MaxOperands = 48;
  SfntBytes _bytes;
  size_t _at = 0, _count = 0;
  int32_t _operands[MaxOperands];
  int _operator = 0;
};

// The whole part: nothing that matters here has more.
int32_t DictReader::ReadReal() {
  constexpr int point = 10, minus = 14;
  int64_t value = 0;
  bool isNegative = false, isWhole = true;
  for (bool isEnd = false; !isEnd && _at < _bytes.GetSize(); ++_at) {
    for (const int nibble : {_bytes.U8(_at) >> 4, _bytes.U8(_at) & 15}) {
      if (nibble < point && isWhole && value < 100000000) value = value * 10 + nibble;
      if (nibble == minus) isNegative = true;
      if (nibble >= point && nibble != minus) isWhole = false;
      if (nibble == 15) isEnd = true;
    }
  }
  return static_cast<int32_t>(isNegative ? -value : value);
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
  size_t offset = 0;
  for (size_t i = 0; i < _offsetSize; ++i) offset = offset << 8 | _offsets.U8(number * _offsetSize + i);
  return offset > 0 ? offset - 1 : 0;  // they count from the byte before the data
}

SfntBytes CffIndex::operator[](size_t number) const {
  if (number >= _count) return {};
  const size_t begin = GetOffset(number), end = GetOffset(number + 1);
  return begin < end ? _data.From(begin, end - begin) : SfntBytes();
}

bool CffFont::InitOpenTypeCFFFonts(const SfntBytes& table) {
  const CffIndex names(table, table.U8(2)), dicts(table, names.GetEnd()), strings(table, dicts.GetEnd());
  _globalSubrs = CffIndex(table, strings.GetEnd());
  size_t charStrings = 0, privateSize = 0, privateOffset = 0, groups = 0, groupNumbers = 0;
  for (DictReader dict(dicts[0]); dict.Next();) {
    switch (dict.GetOperator()) {
      case CharStrings:
        charStrings = dict.GetOffset(0);
        break;
      case Private:
        privateSize = dict.GetOffset(0), privateOffset = dict.GetOffset(1);
        break;
      case ROS:
        _isCIDKeyed = true;
        break;
      case FDArray:
        groups = dict.GetOffset(0);
        break;
      case FDSelect:
        groupNumbers = dict.GetOffset(0);
        break;
    }
  }
  if (charStrings == 0) return false;
  _charStrings = CffIndex(table, charStrings);
  if (!_isCIDKeyed) {
    _groups.push_back(ReadPrivateDictData(table, privateOffset, privateSize));
    return true;
  }
  _groupNumbers = groupNumbers ? table.From(groupNumbers) : SfntBytes();
  const CffIndex groupDicts(table, groups);
  constexpr size_t maxGroups = 256;
  for (size_t i = 0; i < std::min(groupDicts.GetCount(), maxGroups); ++i) {
    size_t size = 0, offset = 0;
    for (DictReader dict(groupDicts[i]); dict.Next();) {
      if (dict.GetOperator() == Private) size = dict.GetOffset(0), offset = dict.GetOffset(1);
    }
    _groups.push_back(ReadPrivateDictData(table, offset, size));
  }
  return true;
}

CffFont::Group CffFont::ReadPrivateDictData(const SfntBytes& table, size_t offset, size_t size) {
  Group group;
  if (offset == 0) return group;
  for (DictReader dict(table.From(offset, size)); dict.Next();) {
    if (dict.GetOperator() == StdVW) group.stdVW = dict.GetOperand(0);
    if (dict.GetOperator() == Subrs && dict.GetOffset(0) > 0) {
      group.localSubrs = CffIndex(table, offset + dict.GetOffset(0));
    }
  }
  return group;
}

size_t CffFont::GetGroupNumber(int glyph) const {
  const auto number = static_cast<size_t>(glyph);
  switch (_groupNumbers.U8(0)) {
    case 0:
      return _groupNumbers.U8(1 + number);
    case 3: {
      // Ranges: the first glyph and the number; the next range's first glyph ends one.
      size_t low = 0, high = _groupNumbers.U16(1);
      while (low + 1 < high) {
        const size_t middle = (low + high) / 2;
        (_groupNumbers.U16(3 + 3 * middle) <= number ? low : high) = middle;
      }
      return _groupNumbers.U8(3 + 3 * low + 2);
    }
    default:
      return 0;
  }
}

const CffIndex& CffFont::GetLocalSubrs(int glyph) const {
  static constexpr CffIndex none;
  if (_groups.empty()) return none;
  const size_t group = GetGroupNumber(glyph);
  return _groups[group < _groups.size() ? group : 0].localSubrs;
}
