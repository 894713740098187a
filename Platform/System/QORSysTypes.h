#pragma once

#include <array>
#include <compare>
#include <cstdint>

#include "System/QORExport.h"

// Result codes: negative is a failure. 32 bits, as stored and exchanged values expect.
using HRESULT = int32_t;

inline constexpr HRESULT S_OK = 0;
inline constexpr HRESULT S_FALSE = 1;
inline constexpr HRESULT E_NOTIMPL = static_cast<HRESULT>(0x80004001u);
inline constexpr HRESULT E_NOINTERFACE = static_cast<HRESULT>(0x80004002u);
inline constexpr HRESULT E_ABORT = static_cast<HRESULT>(0x80004004u);
inline constexpr HRESULT E_FAIL = static_cast<HRESULT>(0x80004005u);
inline constexpr HRESULT E_PENDING = static_cast<HRESULT>(0x8000000Au);
inline constexpr HRESULT E_UNEXPECTED = static_cast<HRESULT>(0x8000FFFFu);
inline constexpr HRESULT E_OUTOFMEMORY = static_cast<HRESULT>(0x8007000Eu);
inline constexpr HRESULT E_INVALIDARG = static_cast<HRESULT>(0x80070057u);

// Macros, because failed checks report the source text of their condition.
#define SUCCEEDED(result) ((result) >= 0)
#define FAILED(result) ((result) < 0)
#define TRUE 1
#define FALSE 0

// Identifier of a class or an interface; streams hold the same 16 bytes, little-endian.
struct _GUID {
  uint32_t Data1;
  uint16_t Data2;
  uint16_t Data3;
  uint8_t Data4[8];

  friend constexpr bool operator==(const _GUID&, const _GUID&) = default;
  friend constexpr auto operator<=>(const _GUID&, const _GUID&) = default;
};
using GUID = _GUID;
using IID = _GUID;
static_assert(sizeof(_GUID) == 16);

// Reads the registry form, with or without braces: "{00000000-0000-0000-C000-000000000046}".
// A malformed text gives the null identifier.
constexpr GUID QORMakeGuid(const char* text) {
  if (*text == '{') ++text;
  std::array<uint8_t, 16> bytes{};
  int digits = 0;
  for (; *text && *text != '}'; ++text) {
    const char c = *text;
    if (c == '-') continue;
    int value = -1;
    if (c >= '0' && c <= '9') value = c - '0';
    if (c >= 'a' && c <= 'f') value = c - 'a' + 10;
    if (c >= 'A' && c <= 'F') value = c - 'A' + 10;
    if (value < 0 || digits == 32) return {};
    bytes[digits / 2] = static_cast<uint8_t>(bytes[digits / 2] * 16 + value);
    ++digits;
  }
  if (digits != 32) return {};
  GUID guid{};
  guid.Data1 = uint32_t{bytes[0]} << 24 | uint32_t{bytes[1]} << 16 | uint32_t{bytes[2]} << 8 | bytes[3];
  guid.Data2 = static_cast<uint16_t>(bytes[4] << 8 | bytes[5]);
  guid.Data3 = static_cast<uint16_t>(bytes[6] << 8 | bytes[7]);
  for (int i = 0; i < 8; ++i) guid.Data4[i] = bytes[8 + i];
  return guid;
}
