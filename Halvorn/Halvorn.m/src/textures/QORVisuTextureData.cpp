/*
 * Allocates one zeroed block for the pixels of a texture and finds the faces of a cube map in it.
 * The constructor works out the size from dimensions, type and format, and GetBuffer steps through
 * the block by the size of one face. When there is no block, the face size stays 0 and GetBuffer
 * answers null.
 */
#include "textures/QORVisuTextureData.h"

#include <limits>
#include <new>

#include "System/QORCheck.h"

QORVisuTextureData* QORVisuTextureData::Create(int width, int height, QORTextureFormat format,
                                               QORTextureType type, int cubeMap) {
  return new QORVisuTextureData(width, height, format, type, cubeMap != 0);
}

QORVisuTextureData::QORVisuTextureData(int width, int height, QORTextureFormat format, QORTextureType type,
                                       bool isCubeMap)
    : m_width(width), m_height(height), m_format(format), m_type(type), m_isCubeMap(isCubeMap) {
  uint32_t size = 0;
  const uint32_t pixelSize = GetTypeSize() * GetFormatSize() * (isCubeMap ? 6 : 1);
  // Dimensions that are not positive, or an unknown type with its size of 0, leave the object
  // without a buffer and without a report.
  if (width <= 0 || height <= 0 || pixelSize == 0) return;
  // Both products must fit into 32 bits: 65536 by 65536 pixels already fail and are reported like
  // a lack of memory.
  if (!__builtin_mul_overflow(width, height, &size) && !__builtin_mul_overflow(size, pixelSize, &size))
    m_buffer.reset(new (std::nothrow) uint8_t[size]());
  if (m_buffer) {
    m_pictureSize = isCubeMap ? size / 6 : size;
  } else {
    CheckFailure__("Cannot allocate the texture data !", __FILE__, __LINE__);
  }
}

uint32_t QORVisuTextureData::GetTypeSize() const {
  constexpr uint32_t sizes[] = {1, 1, 2, 2, 4, 4, 4};
  return m_type >= 0 && m_type <= Float ? sizes[m_type] : 0;
}

uint32_t QORVisuTextureData::GetFormatSize() const {
  switch (m_format) {
    case QORTextureFormatRGB:
      return 3;
    case QORTextureFormatRGBA:
      return 4;
    case QORTextureFormatLA:
      return 2;
    default:
      return 1;
  }
}

uint8_t* QORVisuTextureData::GetBuffer(unsigned face) const {
  if (!m_buffer || face >= (m_isCubeMap ? 6u : 1u)) return nullptr;
  // With 64 by 64 RGBA pixels of one byte per component a face has 16384 bytes, so face 2 starts
  // at 32768.
  return m_buffer.get() + size_t{face} * m_pictureSize;
}
