#pragma once

#include <algorithm>

#include "Image/QORPixelImage.h"

// Readers and writers of single formats. Readers answer a new image, or null for files that are damaged, too
// large or of another format. Writers answer 0 and a block that the caller frees with `::operator delete`, or
// another number, no block and size 0.

// The most pixels that files of this size together are good for: blank areas take next to no bytes, and small
// files must not fill the memory.
constexpr uint64_t QORMaxPixels(uint64_t fileSize) {
  return std::max(uint64_t{1} << 28, 1024 * fileSize);
}

QOR_EXPORT QORPixelImage* ReadPNGPixelImage(const QORUnicodeString& path);
QOR_EXPORT QORPixelImage* ReadJPEGPixelImage(const QORUnicodeString& path);
QOR_EXPORT QORPixelImage* ReadBMPPixelImage(const QORUnicodeString& path);
QOR_EXPORT QORPixelImage* ReadTIFFPixelImage(const QORUnicodeString& path);

// One with more pixels than the caller expects is not decoded.
QOR_EXPORT QORPixelImage* ReadMemoryPNGPixelImage(const void* bytes, size_t count,
                                                  uint64_t maxPixels = UINT64_MAX);
QOR_EXPORT QORPixelImage* ReadMemoryJPEGPixelImage(const void* bytes, size_t count,
                                                   uint64_t maxPixels = UINT64_MAX);
// Any format that is told by its first bytes.
QOR_EXPORT QORPixelImage* ReadMemGenericPixelImage(const void* bytes, size_t count,
                                                   int readOnlyState = QORReadWrite, int = 0);

// Formats L to RGBA, B8G8R8 and B8G8R8A8 as they are, bilevel images as L. Others fail: callers then have a
// way of their own.
QOR_EXPORT int WriteToMemoryPNGPixelImage(const QORPixelImage& image, unsigned char*& bytes, int& size,
                                          int = 0);
// Without alpha. Quality from 1 to 100.
QOR_EXPORT int WriteToMemoryJPEGPixelImage(const QORPixelImage& image, unsigned char*& bytes, int& size,
                                           int quality, int = 0);
