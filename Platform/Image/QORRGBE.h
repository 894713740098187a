#pragma once

#include <cstddef>
#include <string>

#include "System/QORExport.h"

// The pixels of Radiance pictures: three mantissas and a common exponent, a byte each.
namespace QORRGBE {

inline constexpr char FormatLine[] = "FORMAT=32-bit_rle_rgbe";

// Of a picture whose top row comes first.
QOR_EXPORT std::string MakeHeader(int width, int height);
// From pixels of 1, 3 or 4 floats, bottom row first, to rows without runs. What is negative or NaN becomes 0,
// what is too large the largest value.
QOR_EXPORT void EncodePicture(const float* pixels, int width, int height, int channels, unsigned char* out);
// To three floats each.
QOR_EXPORT void Decode(const unsigned char* pixels, size_t count, float* out);

}  // namespace QORRGBE
