#pragma once

#include <atomic>
#include <compare>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <string_view>
#include <type_traits>
#include <utility>

#include "System/QORExport.h"

class QORString;

// One UTF-16 unit.
class QORUnicodeChar {
 public:
  constexpr QORUnicodeChar(char16_t unit = 0) : _unit(unit) {}
  constexpr char16_t ConvertToUC2Bytes() const { return _unit; }
  friend constexpr bool operator==(QORUnicodeChar, QORUnicodeChar) = default;

 private:
  char16_t _unit;
};

// UTF-16 text with a UTF-8 form. One pointer wide: copies share an immutable counted block, so that copying
// costs one atomic increment and constant texts may be read from any thread. Bytes that are not UTF-8 survive
// as the lone units U+DC80 to U+DCFF. Positions are 0-based and count UTF-16 units.
class QOR_EXPORT QORUnicodeString {
 public:
  enum SearchMode { SearchForward, SearchBackward };
  enum StripMode { StripLeading = 1, StripTrailing = 2, StripBoth = 3 };

  constexpr QORUnicodeString() noexcept = default;
  QORUnicodeString(const char* text);
  explicit QORUnicodeString(std::string_view text);
  explicit QORUnicodeString(const QORString& text);
  QORUnicodeString(const QORUnicodeString& other) noexcept : _block(other._block) { Retain(_block); }
  QORUnicodeString(QORUnicodeString&& other) noexcept : _block(std::exchange(other._block, nullptr)) {}
  ~QORUnicodeString() {
    if (_block) Drop(_block);
  }
  QORUnicodeString& operator=(const QORUnicodeString& other) noexcept {
    QORUnicodeString(other).swap(*this);
    return *this;
  }
  QORUnicodeString& operator=(QORUnicodeString&& other) noexcept {
    QORUnicodeString(std::move(other)).swap(*this);
    return *this;
  }
  void swap(QORUnicodeString& other) noexcept { std::swap(_block, other._block); }

  bool IsEmpty() const { return !_block; }
  bool IsNull() const { return !_block; }
  int GetLengthInChar() const { return _block ? static_cast<int>(_block->unitCount) : 0; }
  int GetLengthInByte() const { return _block ? static_cast<int>(_block->byteCount) : 0; }
  // Character outside the text: 0.
  QORUnicodeChar operator[](int index) const;

  // Terminated forms, valid while the string is unchanged.
  const char* ConvertToChar() const { return _block ? _block->Bytes() : ""; }
  const char* CastToCharPtr() const { return ConvertToChar(); }
  const char16_t* ConvertToUCChar() const { return _block ? _block->Units() : u""; }
  void BuildFromUCChar(const char16_t* units, int count);

  // Hash of the 8-bit form, for tables in memory: never store it.
  uint32_t ComputeHashKey() const;
  // Non-zero when both are equal apart from letter case; operator== tells case apart.
  int Compare(const QORUnicodeString& other) const;

  // First position of `text`, or -1. An empty text is never found.
  int FindPosition(const QORUnicodeString& text) const { return SearchSubString(text); }
  // First position at or behind `from`; backwards, the last one at or before `from` (-1: from the end).
  int SearchSubString(const QORUnicodeString& text, int from = 0, SearchMode mode = SearchForward) const;
  // The part that lies inside the text; a negative count reaches to the end.
  QORUnicodeString GetSubString(int from, int count = -1) const;

  QORUnicodeString& operator+=(const QORUnicodeString& other);
  // Replaces every occurrence and returns how many there were.
  int ReplaceSubString(const QORUnicodeString& oldText, const QORUnicodeString& newText);
  // ASCII and Latin-1 letters, whatever the locale.
  void ToLower();
  void ToUpper();
  void Strip(StripMode ends = StripBoth, char16_t character = u' ');

  // Reads the leading number, with "." in every locale: non-zero on success, else `out` is untouched. The
  // format is one conversion of the kind of number that `out` takes ("%d", "%x", "%le", "%I64u"), and may be
  // left out.
  template <class T>
  int ConvertToNum(T* out, const char* format = nullptr) const;
  // Becomes the number's text and returns its length; 0 and no change when the format doesn't hold exactly
  // one conversion, of the kind of the number. Other text may stand around it.
  template <class T>
  int BuildFromNum(T value, const char* format = nullptr);

  QOR_EXPORT friend bool operator==(const QORUnicodeString& a, const QORUnicodeString& b);
  QOR_EXPORT friend bool operator==(const QORUnicodeString& a, const char* b);
  // By UTF-16 units.
  QOR_EXPORT friend std::strong_ordering operator<=>(const QORUnicodeString& a, const QORUnicodeString& b);
  friend QORUnicodeString operator+(QORUnicodeString a, const QORUnicodeString& b) {
    return std::move(a += b);
  }

 private:
  // Followed by the terminated units and the terminated bytes. Never empty: that is the null pointer.
  struct Block {
    std::atomic<uint32_t> references;
    uint32_t unitCount;
    uint32_t byteCount;
    std::atomic<uint32_t> hash;  // 0 until asked for

    char16_t* Units() { return reinterpret_cast<char16_t*>(this + 1); }
    char* Bytes() { return reinterpret_cast<char*>(Units() + unitCount + 1); }
  };

  static void Retain(Block* block) {
    if (block) block->references.fetch_add(1, std::memory_order_relaxed);
  }
  static void Drop(Block* block);
  static Block* MakeBlock(size_t unitCount, size_t byteCount);
  static Block* FromBytes(std::string_view text);
  static Block* FromUnits(std::u16string_view units);
  std::u16string_view View() const {
    return _block ? std::u16string_view(_block->Units(), _block->unitCount) : std::u16string_view();
  }
  void Assign(std::u16string_view units);

  // `size` is the number's width in bytes.
  bool Read(int64_t& value, const char* format, bool isSigned, int size) const;
  bool Read(float& value, const char* format) const;
  bool Read(double& value, const char* format) const;
  int Write(int64_t value, const char* format, bool isSigned, int size);
  int Write(double value, const char* format);

  Block* _block = nullptr;
};
static_assert(sizeof(QORUnicodeString) == sizeof(void*));

template <class T>
int QORUnicodeString::ConvertToNum(T* out, const char* format) const {
  static_assert(std::is_arithmetic_v<T>);
  if constexpr (std::is_floating_point_v<T>) {
    return Read(*out, format);
  } else {
    int64_t value;
    if (!Read(value, format, std::is_signed_v<T>, sizeof(T))) return 0;
    *out = static_cast<T>(value);
    return 1;
  }
}

template <class T>
int QORUnicodeString::BuildFromNum(T value, const char* format) {
  static_assert(std::is_arithmetic_v<T>);
  if constexpr (std::is_floating_point_v<T>) {
    return Write(static_cast<double>(value), format);
  } else {
    return Write(static_cast<int64_t>(value), format, std::is_signed_v<T>, sizeof(T));
  }
}

template <>
struct std::hash<QORUnicodeString> {
  size_t operator()(const QORUnicodeString& text) const noexcept { return text.ComputeHashKey(); }
};
