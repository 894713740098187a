/*
 * Owns pixel images by scope and converts them from and to plain vectors of numbers, so that a
 * test can write its pixels down and compare them. Make builds an image from such numbers, and
 * Pixels reads the bytes back.
 */
#pragma once

#include <algorithm>
#include <cstdlib>
#include <string>
#include <utility>
#include <vector>

#include "Image/QORPixelImage.h"

// A reference to an image that is given back at the end of the scope.
class Image {
 public:
  // Takes over the caller's reference without adding one; the destructor gives it back.
  explicit Image(QORPixelImage* image) : _image(image) {}
  Image(Image&& other) noexcept : _image(other._image) { other._image = nullptr; }
  ~Image() {
    if (_image) _image->Release();
  }
  // Swaps, so the former image is released when the other object ends; for a temporary that is at
  // the end of the statement.
  Image& operator=(Image&& other) noexcept {
    std::swap(_image, other._image);
    return *this;
  }
  Image(const Image&) = delete;
  Image& operator=(const Image&) = delete;

  QORPixelImage* Get() const { return _image; }
  QORPixelImage* operator->() const { return _image; }
  const QORPixelImage& operator*() const { return *_image; }
  explicit operator bool() const { return _image; }

 private:
  QORPixelImage* _image;
};

inline Image Make(int width, int height, QORPixelImageFormat format, const std::vector<int>& pixels) {
  // Each number becomes one byte, so 256 would turn into 0. The image isn't told how many bytes
  // there are: pixels must suffice for the size and format.
  std::vector<unsigned char> bytes(pixels.begin(), pixels.end());
  return Image(new QORPixelImage(width, height, format, bytes.data(), QORPixelsKeep));
}

// The bytes of all pixels, none for a missing image.
inline std::vector<int> Pixels(const Image& image) {
  // A null image and an image without a buffer both end as an empty vector.
  const QORMMPIBuffer* const buffer = image ? image->GetPixelsBufferToRead() : nullptr;
  if (!buffer) return {};
  return std::vector<int>(buffer->GetBufferForRead(), buffer->GetBufferForRead() + buffer->GetSize());
}
