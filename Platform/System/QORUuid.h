#pragma once

#include <compare>
#include <cstdint>
#include <functional>

#include "System/QORUnicodeString.h"

// Universally unique identifier.
class QOR_EXPORT QORUuid {
 public:
  // A fresh one.
  QORUuid();
  // From the 36-character form, with or without braces; null, an empty or a malformed text give the null
  // identifier.
  explicit QORUuid(const char* text);
  explicit QORUuid(const QORUnicodeString& text) : QORUuid(text.CastToCharPtr()) {}
  static QORUuid FromBytes(const uint8_t (&bytes)[16]);

  bool IsNull() const;
  void get(uint8_t (&bytes)[16]) const;
  // 36 characters, lower case.
  QORUnicodeString ToString() const;

  friend bool operator==(const QORUuid&, const QORUuid&) = default;
  friend auto operator<=>(const QORUuid&, const QORUuid&) = default;

 private:
  uint8_t _bytes[16];
};

template <>
struct std::hash<QORUuid> {
  size_t operator()(const QORUuid& uuid) const noexcept;
};
