#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

#include "base/QORVizBaseIUnknown.h"

// The components of a driver's texture. Numbers without a name have one.
enum QORTextureFormat : int32_t {
  QORTextureFormatRGB = 4,
  QORTextureFormatRGBA = 5,
  QORTextureFormatLA = 8,
  QORTextureFormatFloat = 9  // to draw into
};

// The pixels of a driver's texture in memory. A cube map has its six faces one after the other.
class QOR_EXPORT QORVisuTextureData : public QORVizBaseIUnknown {
 public:
  // Of a component.
  enum QORTextureType : int32_t {
    UnsignedByte = 0,
    Byte = 1,
    UnsignedShort = 2,
    Short = 3,
    UnsignedInt = 4,
    Int = 5,
    Float = 6
  };

  // Zeroed pixels, with one reference for the caller. Without memory there is no buffer, and a report.
  static QORVisuTextureData* Create(int width, int height, QORTextureFormat format, QORTextureType type,
                                    int cubeMap);

  int GetWidth() const { return m_width; }
  int GetHeight() const { return m_height; }
  QORTextureFormat GetFormat() const { return m_format; }
  QORTextureType GetType() const { return m_type; }
  int IsCubeMapMode() const { return m_isCubeMap; }

  // Bytes of a component, components of a pixel, bytes of a face and of all.
  uint32_t GetTypeSize() const;
  uint32_t GetFormatSize() const;
  uint32_t GetPicSize() const { return m_pictureSize; }
  uint32_t GetSize() const { return m_pictureSize * (m_isCubeMap ? 6 : 1); }
  // Null for faces that there are not.
  uint8_t* GetBuffer(unsigned face) const;

 private:
  QORVisuTextureData(int width, int height, QORTextureFormat format, QORTextureType type, bool isCubeMap);

  int32_t m_width, m_height;
  QORTextureFormat m_format;
  QORTextureType m_type;
  bool m_isCubeMap;
  uint32_t m_pictureSize = 0;
  std::unique_ptr<uint8_t[]> m_buffer;
};
