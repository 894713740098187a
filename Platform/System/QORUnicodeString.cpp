/*
 * Keeps text as shared blocks that hold UTF-16 units and the matching 8-bit bytes side by side.
 * Bytes enter through FromBytes and units through FromUnits; both measure in a first pass,
 * allocate with MakeBlock and fill in a second. Editing methods collect new units and hand them to
 * Assign, which swaps in a new block, so other strings that share the old one don't change. Number
 * conversions work on the 8-bit form, after NumberFormat has taken the caller's printf-style
 * format apart. Empty text is the null block throughout, so methods must work without one.
 */
#include "System/QORUnicodeString.h"

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <climits>
#include <clocale>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <new>
#include <stdexcept>
#include <string>

#include "System/QORString.h"

namespace {

// Written to the 8-bit form for a lone surrogate that isn't a raw byte, since UTF-8 has no
// encoding for surrogates.
constexpr char32_t kReplacement = 0xFFFD;

bool IsHighSurrogate(char32_t unit) {
  return unit >= 0xD800 && unit < 0xDC00;
}
bool IsLowSurrogate(char32_t unit) {
  return unit >= 0xDC00 && unit < 0xE000;
}
// Stands for a byte that is not UTF-8.
bool IsRawByte(char32_t unit) {
  // Byte 0x80 maps to U+DC80 and 0xFF to U+DCFF. The range lies within the low surrogates, so a
  // unit in it may also be the second half of a pair; Encode has to test for pairs first.
  return unit >= 0xDC80 && unit < 0xDD00;
}

// The next character; a byte that doesn't begin a well-formed sequence becomes a unit of its own.
char32_t DecodeNext(const unsigned char*& at, const unsigned char* end) {
  const unsigned char lead = *at++;
  if (lead < 0x80) return lead;
  // 0xC0 and 0xC1 could only begin overlong forms and 0xF5 upwards lies beyond U+10FFFF, so these
  // count as raw bytes, as does a continuation byte without a lead.
  const int more = lead >= 0xC2 && lead < 0xE0   ? 1
                   : lead >= 0xE0 && lead < 0xF0 ? 2
                   : lead >= 0xF0 && lead < 0xF5 ? 3
                                                 : 0;
  // On failure `at` has passed the lead alone, so the bytes behind it are decoded afresh. The lead
  // is at least 0x80 here, which puts the result in the raw byte range.
  if (more == 0 || end - at < more) return 0xDC00 + lead;
  // The mask keeps the lead's payload: 0x1F, 0x0F or 0x07 for one, two or three more bytes. C3 A9
  // gives 3, then 3 << 6 | 0x29 = 0xE9.
  char32_t code = lead & (0x3F >> more);
  for (int i = 0; i < more; ++i) {
    if ((at[i] & 0xC0) != 0x80) return 0xDC00 + lead;
    code = code << 6 | (at[i] & 0x3F);
  }
  constexpr char32_t kSmallest[] = {0, 0x80, 0x800, 0x10000};
  // Overlong forms and encoded surrogates are refused, or different bytes would decode to the same
  // units. ED A0 80 would be U+D800 and becomes three raw units instead.
  if (code < kSmallest[more] || code > 0x10FFFF || (code >= 0xD800 && code < 0xE000)) return 0xDC00 + lead;
  at += more;
  return code;
}

// Calls `put` for each byte of the 8-bit form. Returns whether there was a raw byte.
template <class Put>
bool Encode(std::u16string_view units, Put put) {
  bool hasRawByte = false;
  for (size_t i = 0; i < units.size(); ++i) {
    char32_t code = units[i];
    // The pair D83D DE00 gives 0x10000 + (0x3D << 10) + 0x200 = 0x1F600. A high surrogate at the
    // very end has no partner and falls through to the replacement.
    if (IsHighSurrogate(code) && i + 1 < units.size() && IsLowSurrogate(units[i + 1])) {
      code = 0x10000 + ((code - 0xD800) << 10) + (units[++i] - 0xDC00);
    } else if (IsRawByte(code)) {
      hasRawByte = true;
      put(code - 0xDC00);
      continue;
    } else if (IsHighSurrogate(code) || IsLowSurrogate(code)) {
      code = kReplacement;
    }
    if (code < 0x80) {
      put(code);
    } else if (code < 0x800) {
      put(0xC0 | code >> 6), put(0x80 | (code & 0x3F));
    } else if (code < 0x10000) {
      put(0xE0 | code >> 12), put(0x80 | (code >> 6 & 0x3F)), put(0x80 | (code & 0x3F));
    } else {
      put(0xF0 | code >> 18), put(0x80 | (code >> 12 & 0x3F)), put(0x80 | (code >> 6 & 0x3F)),
          put(0x80 | (code & 0x3F));
    }
  }
  return hasRawByte;
}

// Maps one unit to one unit, so a text keeps its number of units. 0xD7 is the multiplication sign,
// in the middle of the capital letters.
char16_t Lower(char16_t unit) {
  const bool isUpper = (unit >= u'A' && unit <= u'Z') || (unit >= 0xC0 && unit <= 0xDE && unit != 0xD7);
  return isUpper ? unit + 0x20 : unit;
}

// 0xF7 is the division sign. U+00DF and U+00FF stay as they are: neither has a single capital
// within Latin-1.
char16_t Upper(char16_t unit) {
  const bool isLower = (unit >= u'a' && unit <= u'z') || (unit >= 0xE0 && unit <= 0xFE && unit != 0xF7);
  return isLower ? unit - 0x20 : unit;
}

// A number format that holds exactly one conversion, taken apart: text, "%", flags with width and precision,
// length (dropped: the number's type is known), kind, text.
struct NumberFormat {
  // "%08.3lf mm" becomes head "%08.3", kind 'f' and tail " mm", with hasOptions set. An early
  // return leaves kind 0, which both IsInteger and IsFloating refuse.
  explicit NumberFormat(const char* format) {
    const char* percent = std::strchr(format, '%');
    if (!percent) return;
    // '*' is not in the set, so a width or precision taken from an argument ends as an unknown
    // kind and makes the format malformed.
    const char* at = percent + 1 + std::strspn(percent + 1, "-+ #0123456789.");
    head.assign(format, at);
    hasOptions = at != percent + 1;
    if (std::strncmp(at, "I64", 3) == 0 || std::strncmp(at, "I32", 3) == 0) at += 3;
    at += std::strspn(at, "hljztL");
    // The test for the end comes first because strchr also finds the terminator. A second '%' is
    // refused, even as "%%", so that snprintf later consumes just the one argument it gets.
    if (!*at || !std::strchr("diuxXofFeEgG", *at) || std::strchr(at, '%')) return;
    kind = *at;
    tail = at + 1;
  }

  bool IsInteger() const { return kind && std::strchr("diuxXo", kind); }
  bool IsFloating() const { return kind && !IsInteger(); }
  // 'i' means decimal here; a leading 0 or 0x doesn't choose the base as it would in scanf.
  int Base() const { return kind == 'x' || kind == 'X' ? 16 : kind == 'o' ? 8 : 10; }

  std::string head;
  std::string tail;
  bool hasOptions = false;
  char kind = '\0';  // 0 when malformed
};

// Skips what from_chars doesn't accept: white space and a plus sign. In "+-5" the plus stays, so
// that the number is refused. The view points into the text's own block and runs to its
// terminator, which ReadPlainly depends on.
std::string_view NumberText(const QORUnicodeString& text) {
  std::string_view view(text.CastToCharPtr(), text.GetLengthInByte());
  view.remove_prefix(std::min(view.find_first_not_of(" \t\n\v\f\r"), view.size()));
  if (view.size() > 1 && view[0] == '+' && view[1] != '-') view.remove_prefix(1);
  return view;
}

// Made once and kept for the life of the process, so numbers use "." whatever locale the program
// has set.
locale_t PlainLocale() {
  static const locale_t locale = newlocale(LC_ALL_MASK, "C", nullptr);
  return locale;
}

// The unused second parameter selects the overload for the caller's type; a float is thus rounded
// once, not by way of double.
float ReadPlainly(const char* text, float) {
  return strtof_l(text, nullptr, PlainLocale());
}
double ReadPlainly(const char* text, double) {
  return strtod_l(text, nullptr, PlainLocale());
}

// Text behind the number is ignored: "12 mm" reads as 12. `out` is written only on success.
template <class T>
bool ReadFloating(const QORUnicodeString& text, const char* format, T& out) {
  if (format) {
    const NumberFormat parts(format);
    if (!parts.IsFloating() || parts.hasOptions) return false;
  }
  const std::string_view view = NumberText(text);
  T value{};
  const auto result = std::from_chars(view.data(), view.data() + view.size(), value);
  if (result.ec == std::errc::invalid_argument) return false;
  // from_chars reports overflow and underflow alike and gives no value, so the C function reads
  // the text again to tell them apart: for a double, "1e-400" becomes 0 and "1e400" infinity.
  if (result.ec == std::errc::result_out_of_range) {
    // Too small a number is zero or nearly so, and welcome; too big a one is not.
    value = ReadPlainly(view.data(), value);
    if (std::isinf(value)) return false;
  }
  out = value;
  return true;
}

}  // namespace

QORUnicodeString::QORUnicodeString(const char* text) : _block(text ? FromBytes(text) : nullptr) {}

QORUnicodeString::QORUnicodeString(std::string_view text) : _block(FromBytes(text)) {}

QORUnicodeString::QORUnicodeString(const QORString& text)
    : QORUnicodeString(std::string_view(text.CastToCharPtr(), text.GetLength())) {}

// Release makes this thread's use of the block happen before the free, and acquire lets the last
// holder see that of the others. The block came from malloc and its members need no destructor.
void QORUnicodeString::Drop(Block* block) {
  if (block->references.fetch_sub(1, std::memory_order_acq_rel) == 1) std::free(block);
}

QORUnicodeString::Block* QORUnicodeString::MakeBlock(size_t unitCount, size_t byteCount) {
  // Lengths are handed out as int. A unit takes at least one byte in the 8-bit form, so this limit
  // covers unitCount too.
  if (byteCount > INT_MAX) throw std::length_error("QORUnicodeString");
  // Header, units with terminator, bytes with terminator. The units come first because they need
  // the stricter alignment. "é" takes the header plus 2 * 2 plus 3 bytes.
  const size_t size = sizeof(Block) + (unitCount + 1) * sizeof(char16_t) + byteCount + 1;
  void* memory = std::malloc(size);
  if (!memory) throw std::bad_alloc();
  // The count starts at 1, for the caller. Only the terminators are written here; the caller fills
  // in both texts.
  Block* block =
      new (memory) Block{{1}, static_cast<uint32_t>(unitCount), static_cast<uint32_t>(byteCount), {0}};
  block->Units()[unitCount] = u'\0';
  block->Bytes()[byteCount] = '\0';
  return block;
}

QORUnicodeString::Block* QORUnicodeString::FromBytes(std::string_view text) {
  if (text.empty()) return nullptr;
  const auto* const begin = reinterpret_cast<const unsigned char*>(text.data());
  const auto* const end = begin + text.size();
  size_t unitCount = 0;
  // Must decode just as the filling loop below does, or that loop would write past the units.
  for (const auto* at = begin; at != end;) unitCount += DecodeNext(at, end) < 0x10000 ? 1 : 2;

  Block* block = MakeBlock(unitCount, text.size());
  std::memcpy(block->Bytes(), text.data(), text.size());
  char16_t* unit = block->Units();
  for (const auto* at = begin; at != end;) {
    const char32_t code = DecodeNext(at, end);
    // Beyond U+FFFF a character takes two units: 0x1F600 gives 0xD800 + 0x3D and 0xDC00 + 0x200.
    // The low half needs no subtraction, since 0x10000 has no bits among the lowest ten.
    if (code < 0x10000) {
      *unit++ = static_cast<char16_t>(code);
    } else {
      *unit++ = static_cast<char16_t>(0xD800 + ((code - 0x10000) >> 10));
      *unit++ = static_cast<char16_t>(0xDC00 + (code & 0x3FF));
    }
  }
  return block;
}

QORUnicodeString::Block* QORUnicodeString::FromUnits(std::u16string_view units) {
  if (units.empty()) return nullptr;
  size_t byteCount = 0;
  // The first run only counts; the second, with the same units, writes exactly that many bytes.
  const bool hasRawByte = Encode(units, [&](char32_t) { ++byteCount; });
  Block* block = MakeBlock(units.size(), byteCount);
  char* byte = block->Bytes();
  Encode(units, [&](char32_t value) { *byte++ = static_cast<char>(value); });
  // The units DCC3 DCA9 give the bytes C3 A9, which read again are the single unit 00E9.
  if (hasRawByte) {
    // Raw bytes that came together may now be a character: read them again, so that equal bytes are equal
    // text.
    Block* const again = FromBytes({block->Bytes(), byteCount});
    std::free(block);
    return again;
  }
  std::memcpy(block->Units(), units.data(), units.size() * sizeof(char16_t));
  return block;
}

// The old block lives until the swap is done, so `units` may point into this very string, and an
// exception leaves the text as it was.
void QORUnicodeString::Assign(std::u16string_view units) {
  QORUnicodeString text;
  text._block = FromUnits(units);
  swap(text);
}

QORUnicodeChar QORUnicodeString::operator[](int index) const {
  return index >= 0 && index < GetLengthInChar() ? _block->Units()[index] : u'\0';
}

// A null pointer or a count of zero or less empties the string.
void QORUnicodeString::BuildFromUCChar(const char16_t* units, int count) {
  Assign(units && count > 0 ? std::u16string_view(units, count) : std::u16string_view());
}

// 32-bit FNV-1a over the bytes, kept in the block so that copies share it. Relaxed order is enough
// because threads that race compute the same value. A hash that comes out as 0 is simply computed
// anew each time.
uint32_t QORUnicodeString::ComputeHashKey() const {
  constexpr uint32_t kStart = 0x811C9DC5;
  if (!_block) return kStart;
  uint32_t hash = _block->hash.load(std::memory_order_relaxed);
  if (hash) return hash;
  hash = kStart;
  const char* const bytes = _block->Bytes();
  for (uint32_t i = 0; i < _block->byteCount; ++i)
    hash = (hash ^ static_cast<unsigned char>(bytes[i])) * 0x01000193;
  _block->hash.store(hash, std::memory_order_relaxed);
  return hash;
}

int QORUnicodeString::Compare(const QORUnicodeString& other) const {
  const auto a = View(), b = other.View();
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](char16_t x, char16_t y) { return Lower(x) == Lower(y); });
}

// In "abab", "ab" is found at 2 going forward from 1, and at 0 going backward from 1. A negative
// start means the beginning forward and the end backward.
int QORUnicodeString::SearchSubString(const QORUnicodeString& text, int from, SearchMode mode) const {
  // ReplaceSubString relies on this: an empty match would never move it forward.
  if (text.IsEmpty()) return -1;
  const size_t start = mode == SearchForward ? std::max(from, 0)
                       : from < 0            ? std::u16string_view::npos
                                             : from;
  const size_t found =
      mode == SearchForward ? View().find(text.View(), start) : View().rfind(text.View(), start);
  return found == std::u16string_view::npos ? -1 : static_cast<int>(found);
}

QORUnicodeString QORUnicodeString::GetSubString(int from, int count) const {
  const int length = GetLengthInChar();
  const int begin = std::clamp(from, 0, length);
  // Comparing with length - from keeps a huge count from overflowing from + count. Positions
  // before the text use up the count: from -2, count 5 gives the units 0 to 2.
  const int end = count < 0 || count > length - from ? length : std::max(from + count, begin);
  // The whole text shares the block instead of copying it.
  if (begin == 0 && end == length) return *this;
  QORUnicodeString part;
  part.Assign(View().substr(begin, end - begin));
  return part;
}

QORUnicodeString& QORUnicodeString::operator+=(const QORUnicodeString& other) {
  if (other.IsEmpty()) return *this;
  if (IsEmpty()) return *this = other;
  // Copied before anything changes, so a string may be appended to itself. The result can be
  // shorter than the sum: raw bytes that meet at the seam may form one character.
  std::u16string units(View());
  units += other.View();
  Assign(units);
  return *this;
}

int QORUnicodeString::ReplaceSubString(const QORUnicodeString& oldText, const QORUnicodeString& newText) {
  int position = FindPosition(oldText);
  if (position < 0) return 0;
  std::u16string units;
  int count = 0, begin = 0;
  // Goes on behind each match in the old text, so matches don't overlap and inserted text isn't
  // searched: "aa" to "b" turns "aaa" into "ba" and returns 1. Nothing is assigned until the end,
  // so both arguments may be this string.
  for (; position >= 0; position = SearchSubString(oldText, begin)) {
    units += View().substr(begin, position - begin);
    units += newText.View();
    begin = position + oldText.GetLengthInChar();
    ++count;
  }
  units += View().substr(begin);
  Assign(units);
  return count;
}

void QORUnicodeString::ToLower() {
  std::u16string units(View());
  std::transform(units.begin(), units.end(), units.begin(), Lower);
  Assign(units);
}

void QORUnicodeString::ToUpper() {
  std::u16string units(View());
  std::transform(units.begin(), units.end(), units.begin(), Upper);
  Assign(units);
}

// If the text consists of `character` alone, the two ends meet and the result is empty.
void QORUnicodeString::Strip(StripMode ends, char16_t character) {
  const auto units = View();
  size_t begin = 0, end = units.size();
  if (ends & StripLeading) {
    while (begin < end && units[begin] == character) ++begin;
  }
  if (ends & StripTrailing) {
    while (end > begin && units[end - 1] == character) --end;
  }
  *this = GetSubString(static_cast<int>(begin), static_cast<int>(end - begin));
}

bool QORUnicodeString::Read(int64_t& value, const char* format, bool isSigned, int size) const {
  int base = 10;
  if (format) {
    const NumberFormat parts(format);
    if (!parts.IsInteger() || parts.hasOptions) return false;
    base = parts.Base();
  }
  std::string_view text = NumberText(*this);
  // from_chars doesn't know the prefix and would stop behind the 0.
  if (base == 16 && (text.starts_with("0x") || text.starts_with("0X"))) text.remove_prefix(2);
  const char* const end = text.data() + text.size();
  const int unusedBits = 64 - 8 * size;
  if (isSigned) {
    int64_t read = 0;
    if (std::from_chars(text.data(), end, read, base).ec != std::errc()) return false;
    // Shifting up and back keeps the low bits and extends their sign, which changes a number that
    // doesn't fit: 40000 read for two bytes comes back as -25536 and is refused.
    if (static_cast<int64_t>(static_cast<uint64_t>(read) << unusedBits) >> unusedBits != read) return false;
    value = read;
  } else {
    uint64_t read = 0;
    // from_chars takes no minus sign for an unsigned type, so "-1" fails instead of wrapping
    // round.
    if (std::from_chars(text.data(), end, read, base).ec != std::errc()) return false;
    if (read << unusedBits >> unusedBits != read) return false;
    value = static_cast<int64_t>(read);
  }
  return true;
}

bool QORUnicodeString::Read(float& value, const char* format) const {
  return ReadFloating(*this, format, value);
}

bool QORUnicodeString::Read(double& value, const char* format) const {
  return ReadFloating(*this, format, value);
}

int QORUnicodeString::Write(int64_t value, const char* format, bool isSigned, int size) {
  NumberFormat parts(format ? format : isSigned ? "%d" : "%u");
  if (!parts.IsInteger()) return 0;
  const bool asSigned = parts.kind == 'd' || parts.kind == 'i';
  // Otherwise a large unsigned 64-bit number would be printed as negative.
  if (asSigned && !isSigned) parts.kind = 'u';
  // A negative number of a short type has no more digits than its type when it is written as unsigned.
  if (!asSigned && size < 8) value &= (int64_t{1} << 8 * size) - 1;
  char text[512];
  // "ll" takes the place of the caller's length, since the argument is 64 bits wide whatever the
  // number's own type.
  const int length =
      std::snprintf(text, sizeof text, (parts.head + "ll" + parts.kind + parts.tail).c_str(), value);
  // An error, an empty result or one too long for the buffer leaves the string alone. The length
  // returned otherwise counts bytes.
  if (length <= 0 || length >= static_cast<int>(sizeof text)) return 0;
  *this = QORUnicodeString(text);
  return length;
}

int QORUnicodeString::Write(double value, const char* format) {
  const NumberFormat parts(format ? format : "%g");
  if (!parts.IsFloating()) return 0;
  char text[512];
  // Changes the locale of this thread only, and must be undone before any return.
  const locale_t previous = uselocale(PlainLocale());
  const int length = std::snprintf(text, sizeof text, (parts.head + parts.kind + parts.tail).c_str(), value);
  uselocale(previous);
  if (length <= 0 || length >= static_cast<int>(sizeof text)) return 0;
  *this = QORUnicodeString(text);
  return length;
}

bool operator==(const QORUnicodeString& a, const QORUnicodeString& b) {
  return a._block == b._block || a.View() == b.View();
}

// Compares the 8-bit forms, so no block is built for `b`; null equals the empty text.
bool operator==(const QORUnicodeString& a, const char* b) {
  return std::string_view(a.CastToCharPtr(), a.GetLengthInByte()) == (b ? b : "");
}

// Characters beyond U+FFFF begin with a surrogate and so sort before U+E000 to U+FFFF, unlike in
// byte order.
std::strong_ordering operator<=>(const QORUnicodeString& a, const QORUnicodeString& b) {
  return a.View() <=> b.View();
}
