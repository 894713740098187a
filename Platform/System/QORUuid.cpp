/*
 * Makes identifiers from system randomness, text or raw bytes, and turns them back into text or a
 * hash; 16 zero bytes serve as the null identifier.
 */
#include "System/QORUuid.h"

#include <cerrno>
#include <cstring>
#include <string_view>
#include <sys/random.h>

#include "System/QORFatalError.h"

QORUuid::QORUuid() {
  ssize_t count;
  // A signal may interrupt the call before it delivers; any other failure is fatal.
  do {
    count = getrandom(_bytes, sizeof _bytes, 0);
  } while (count < 0 && errno == EINTR);
  QORAssertFatal(count == sizeof _bytes);
  _bytes[6] = (_bytes[6] & 0x0F) | 0x40;  // version 4: random
  // The top two bits become 10, the standard variant, so this byte lies between 0x80 and 0xBF.
  _bytes[8] = (_bytes[8] & 0x3F) | 0x80;
}

QORUuid::QORUuid(const char* text) : _bytes{} {
  std::string_view form = text ? text : "";
  if (form.size() == 38 && form.front() == '{' && form.back() == '}') form = form.substr(1, 36);
  if (form.size() != 36) return;
  // Parsed aside, so that a bad character late in the text still leaves the null identifier.
  uint8_t bytes[16] = {};
  int digits = 0;
  for (size_t i = 0; i < form.size(); ++i) {
    const char c = form[i];
    if (i == 8 || i == 13 || i == 18 || i == 23) {
      if (c != '-') return;
      continue;
    }
    const int value = c >= '0' && c <= '9'   ? c - '0'
                      : c >= 'a' && c <= 'f' ? c - 'a' + 10
                      : c >= 'A' && c <= 'F' ? c - 'A' + 10
                                             : -1;
    if (value < 0) return;
    // The high digit comes first: "4f" gives 0x04, then 0x4F.
    bytes[digits / 2] = static_cast<uint8_t>(bytes[digits / 2] << 4 | value);
    ++digits;
  }
  std::memcpy(_bytes, bytes, sizeof _bytes);
}

QORUuid QORUuid::FromBytes(const uint8_t (&bytes)[16]) {
  // Starts from null because the default constructor would draw random bytes.
  QORUuid uuid(nullptr);
  std::memcpy(uuid._bytes, bytes, sizeof bytes);
  return uuid;
}

bool QORUuid::IsNull() const {
  return *this == QORUuid(nullptr);
}

void QORUuid::get(uint8_t (&bytes)[16]) const {
  std::memcpy(bytes, _bytes, sizeof bytes);
}

QORUnicodeString QORUuid::ToString() const {
  constexpr char kDigits[] = "0123456789abcdef";
  char text[37];
  char* at = text;
  for (int i = 0; i < 16; ++i) {
    // Puts the dashes at 8, 13, 18 and 23, where the parser expects them.
    if (i == 4 || i == 6 || i == 8 || i == 10) *at++ = '-';
    *at++ = kDigits[_bytes[i] >> 4];
    *at++ = kDigits[_bytes[i] & 15];
  }
  *at = '\0';
  return text;
}

size_t std::hash<QORUuid>::operator()(const QORUuid& uuid) const noexcept {
  uint8_t bytes[16];
  uuid.get(bytes);
  uint64_t halves[2];
  std::memcpy(halves, bytes, sizeof halves);
  return halves[0] ^ halves[1];
}
