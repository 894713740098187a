/*
 * Builds a texture image of each class in AllTextureTypes and reads such images back into plain
 * vectors. NewTexture fills the parts from one running count that carries on from image to image,
 * so that a mixed-up order can show. ContentsOf walks the same structures and returns their pixels
 * image by image, so two textures can be compared with ==.
 */
#pragma once

#include <algorithm>
#include <vector>

#include "System/QORHolder.h"
#include "textures/QORVizCubicEnvMap.h"
#include "textures/QORVizTextureWithMipMap.h"
#include "textures/QORVizVolumeTexture.h"

// Textures of all classes, every image with other pixels, and what they hold.

inline std::vector<int> PixelsOf(const QORPixelImage& image) {
  const QORMMPIBuffer* const buffer = image.GetPixelsBufferToRead();
  if (!buffer) return {};
  // Raw bytes, whatever the format: compressed blocks and floats are copied as they lie in the
  // buffer.
  return std::vector<int>(buffer->GetBufferForRead(), buffer->GetBufferForRead() + buffer->GetSize());
}

template <class T, class... Arguments>
QORHolder<T> New(Arguments... arguments) {
  return QORHolder<T>(new T(arguments...));
}

// Counts on from image to image; every float is a number.
template <class T, class... Arguments>
QORHolder<T> NewFilled(int& count, Arguments... arguments) {
  auto image = New<T>(arguments...);
  const size_t size = PixelsOf(*image).size();
  // A null pointer here means that the pixels aren't floats. Quarters such as 0.25 and 0.5 are
  // exact as floats.
  if (float* const floats = image->GetFloatingPixelsToModify()) {
    for (size_t i = 0; i < size / 4; ++i) floats[i] = static_cast<float>(++count) / 4;
  } else {
    // 7 has no factor in common with 256, so the byte values repeat only after 256 steps; the 37th
    // is 259, stored as 3.
    for (size_t i = 0; i < size; ++i) image->GetPixelsToModify()[i] = static_cast<unsigned char>(++count * 7);
  }
  if (image->GetFormat() >= RGB_S3TC_DXT1 && image->GetFormat() <= RGBA_S3TC_DXT5)
    image->SetDXTnLineProgression(1);
  return image;
}

template <class Group>
void AddLevels(Group& group, int width, int height, unsigned levels, int& count) {
  for (unsigned level = 0; level < levels; ++level) {
    // Sides stop at 1: 4x1 goes on to 2x1 and 1x1. The holder lets go at the end of each pass, so
    // the group needs its own reference.
    const auto image = NewFilled<QORVizMipMapPixelImage>(count, std::max(width >> level, 1),
                                                         std::max(height >> level, 1), group.GetFormat());
    group.AddMipMap(image.get());
  }
}

constexpr unsigned TestLevels = 3, TestDepth = 4;

inline QORHolder<QORTexturePixelImage> NewTexture(QORTexturePixelImageType type, int width, int height,
                                                  QORPixelImageFormat format) {
  int count = 0;
  if (type == QORPlainTexture) return NewFilled<QORTexturePixelImage>(count, width, height, format);
  if (type == QORTextureWithMipMap) {
    auto texture = New<QORVizTextureWithMipMap>(width, height, format);
    AddLevels(*texture, width, height, TestLevels, count);
    return texture;
  }
  if (type == QORVolumeTexture) {
    auto volume = New<QORVizVolumeTexture>(width, height, format);
    for (unsigned i = 0; i < TestDepth; ++i)
      volume->AddSlice(NewFilled<QORVizSlicePixelImage>(count, width, height, format).get());
    return volume;
  }
  if (type == QORVolumeTextureWithMipMap) {
    auto volume = New<QORVizVolumeTextureWithMipMap>(width, height, format);
    // Level counts per slice that match a depth of 4: level 0 has four slices, level 1 two and
    // level 2 one. Changing TestLevels or TestDepth means changing this list too.
    for (const unsigned levels : {3, 2, 1, 1}) {
      const auto slice = New<QORVizSliceWithMipMap>(width, height, format);
      AddLevels(*slice, width, height, levels, count);
      volume->AddSlice(slice.get());
    }
    return volume;
  }
  auto cube = type == QORCubicEnvMap ? New<QORVizCubicEnvMap>(width, height, format)
                                     : New<QORVizCubicEnvMapWithMipMap>(width, height, format);
  // Faces are added in reverse while ContentsOf reads them from 0 to 5, so face 5 holds the first
  // numbers and the order of adding must not matter.
  for (int i = 5; i >= 0; --i) {
    const auto orientation = static_cast<QORViz_CubeMap>(i);
    if (type == QORCubicEnvMap) {
      cube->AddFace(NewFilled<QORVizFacePixelImage>(count, width, height, orientation, format).get());
      continue;
    }
    const auto face = New<QORVizFaceWithMipMap>(width, height, orientation, format);
    AddLevels(*face, width, height, TestLevels, count);
    cube->AddFace(face.get());
  }
  return cube;
}

// The pixels of all images, faces in their order; empty ones for those that are missing.
using Contents = std::vector<std::vector<int>>;

template <class Group>
void AppendLevels(const Group* group, Contents& contents) {
  // A missing group leaves a single empty entry, not one for each level.
  if (!group) return contents.push_back({});
  // Levels count from 1, and for groups filled by AddLevels the first is the full-size image.
  for (unsigned i = 1; i <= group->GetMipMapCount(); ++i) contents.push_back(PixelsOf(*group->GetMipMap(i)));
}

inline Contents ContentsOf(const QORTexturePixelImage& texture) {
  Contents contents;
  const QORTexturePixelImageType type = texture.GetTextureType();
  if (type == QORPlainTexture) return {PixelsOf(texture)};
  if (type == QORTextureWithMipMap) {
    AppendLevels(static_cast<const QORVizTextureWithMipMap*>(&texture), contents);
  } else if (type == QORVolumeTexture || type == QORVolumeTextureWithMipMap) {
    // The static casts rest on type alone, so they hold only while GetTextureType matches the
    // class. A volume with levels from NewTexture gives seven entries, 3 + 2 + 1 + 1, slice by
    // slice.
    const auto& volume = static_cast<const QORVizVolumeTexture&>(texture);
    for (unsigned i = 1; i <= volume.GetSliceCount(); ++i) {
      if (type == QORVolumeTexture) {
        contents.push_back(PixelsOf(*volume.GetSlice(i)));
      } else {
        AppendLevels(static_cast<const QORVizSliceWithMipMap*>(volume.GetSlice(i)), contents);
      }
    }
  } else {
    const auto& cube = static_cast<const QORVizCubicEnvMap&>(texture);
    for (int i = 0; i < 6; ++i) {
      const QORVizFacePixelImage* const face = cube.GetFace(static_cast<QORViz_CubeMap>(i));
      if (type == QORCubicEnvMap) {
        contents.push_back(face ? PixelsOf(*face) : std::vector<int>());
      } else {
        AppendLevels(static_cast<const QORVizFaceWithMipMap*>(face), contents);
      }
    }
  }
  return contents;
}

constexpr QORTexturePixelImageType AllTextureTypes[] = {QORPlainTexture,  QORTextureWithMipMap,
                                                        QORVolumeTexture, QORVolumeTextureWithMipMap,
                                                        QORCubicEnvMap,   QORCubicEnvMapWithMipMap};
