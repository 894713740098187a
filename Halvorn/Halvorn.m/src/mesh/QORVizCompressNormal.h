#pragma once

#include <cstdint>

#include "System/QORExport.h"

// Directions as short codes, from the coarsest to the finest: 16 bits, octahedral ones of 2 and 3 bytes,
// polar ones of 32 and 35 bits, and 36 bits. None reports a failure; a direction without length stays as it
// is.

// 36 bits: the two smaller components, and which one is left out; for the axes the case says all. A case
// above 11 leaves the outputs alone.
QOR_EXPORT void QORVizCompressNormal36(float x, float y, float z, short& a, short& b, unsigned char& c);
QOR_EXPORT void QORVizUnCompressNormal36(short a, short b, unsigned char c, short& x, short& y, short& z);
QOR_EXPORT void QORVizUnCompressNormal36(short a, short b, unsigned char c, float& x, float& y, float& z);
QOR_EXPORT void QORVizUnCompressNormal36(short a, short b, unsigned char c, double& x, double& y, double& z);
// What the direction becomes on the way there and back.
QOR_EXPORT void QORVizSimulateNormalCompression36(float x, float y, float z, short& outX, short& outY,
                                                  short& outZ);
QOR_EXPORT void QORVizSimulateNormalCompression36(float x, float y, float z, float& outX, float& outY,
                                                  float& outZ);

// 16 bits, of a direction of length 1.
QOR_EXPORT unsigned short QORVizCompressNormal(float x, float y, float z);
QOR_EXPORT void QORVizUnCompressNormal(unsigned short code, float& x, float& y, float& z);

// Polar codes: two words each, and in the longer one a byte of flags. Decoding takes the angles from tables.
QOR_EXPORT void EncodePolarVector32(const double* direction, unsigned short* words);
QOR_EXPORT void DecodePolarVectors32(unsigned count, const unsigned short* words, float* directions);
QOR_EXPORT void DecodePolarVectors32(unsigned count, const unsigned short* words, double* directions);
QOR_EXPORT void EncodePolarVector35(const float* direction, unsigned char* flags, unsigned short* words);
QOR_EXPORT void EncodePolarVector35(unsigned count, const float* directions, unsigned char* flags,
                                    unsigned short* words);
QOR_EXPORT void DecodePolarVectors35(unsigned char flags, unsigned short t, unsigned short p,
                                     float* direction, int normalize);
QOR_EXPORT void DecodePolarVectors35(unsigned char flags, unsigned short t, unsigned short p,
                                     double* direction);
QOR_EXPORT void DecodePolarVectors35(unsigned count, const unsigned char* flags, const unsigned short* words,
                                     float* directions, int normalize);
QOR_EXPORT void DecodePolarVectors35(unsigned count, const unsigned char* flags, const unsigned short* words,
                                     double* directions);
// The first decoding does it otherwise.
QOR_EXPORT void InitPolarDecodeTables();

// Octahedral codes. The encoders answer a new array, to be freed, or null for no directions.
QOR_EXPORT unsigned char* EncodeOctahedralNormals16(const float* directions, int count);
QOR_EXPORT unsigned char* EncodeOctahedralNormals24(const float* directions, int count);
QOR_EXPORT void DecodeOctahedralNormals16(const unsigned char* codes, int count, float* directions);
QOR_EXPORT void DecodeOctahedralNormals24(const unsigned char* codes, int count, float* directions);
