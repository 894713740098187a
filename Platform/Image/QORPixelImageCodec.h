#pragma once

#include <cstddef>
#include <cstring>
#include <vector>

#include "Image/QORPixelImage.h"
#include "System/QORMemoryGuard.h"

// One file format. For use inside this folder.
struct QORPixelImageCodec {
  const char* name;
  // Told by the first bytes.
  bool (*matches)(const unsigned char* bytes, size_t count);
  // A new image, or null.
  QORPixelImage* (*read)(const unsigned char* bytes, size_t count);
  // Null when the format is only read. Takes formats L to RGBA, HDR the floating ones instead.
  bool (*write)(const QORPixelImage& image, std::vector<unsigned char>& bytes);

  static const QORPixelImageCodec PNG, JPEG, TIFF, BMP, HDR, TGA, SGI;
};

// As the header says; 0 for a damaged one.
uint64_t QORCountPNGPixels(const unsigned char* bytes, size_t count);
uint64_t QORCountJPEGPixels(const unsigned char* bytes, size_t count);
bool QORWriteJPEG(const QORPixelImage& image, int quality, std::vector<unsigned char>& bytes);

inline bool QORStartsWith(const unsigned char* bytes, size_t count, const char* start, size_t length) {
  return count >= length && std::memcmp(bytes, start, length) == 0;
}

// Drops a reference at the end of the scope unless the image was handed on.
class QORPixelImageHolder {
 public:
  explicit QORPixelImageHolder(QORPixelImage* image = nullptr) : m_Image(image) {}
  ~QORPixelImageHolder() { Reset(nullptr); }
  QORPixelImageHolder(const QORPixelImageHolder&) = delete;
  QORPixelImageHolder& operator=(const QORPixelImageHolder&) = delete;

  // A new image of this size; false when there is no memory for it.
  bool Create(int width, int height, QORPixelImageFormat format) {
    Reset(new QORPixelImage(width, height, format));
    if (!m_Image) QORMemoryGuard::NoMemory();
    return m_Image && m_Image->GetPixelsBufferToRead();
  }
  void Reset(QORPixelImage* image) {
    if (m_Image) m_Image->Release();
    m_Image = image;
  }
  QORPixelImage* HandOn() {
    QORPixelImage* const image = m_Image;
    m_Image = nullptr;
    return image;
  }
  QORPixelImage* operator->() const { return m_Image; }
  QORPixelImage* Get() const { return m_Image; }
  explicit operator bool() const { return m_Image; }

 private:
  QORPixelImage* m_Image;
};
