/*
 * Decides which slices a volume takes and how many levels each must have. Every slice has the full
 * size of the volume, and the kind with levels also insists on slices that can hold them. While a
 * record is read, CreateImage supplies the slices and HasInnerCount checks them before Add.
 */
#include "textures/QORVizVolumeTexture.h"

#include <algorithm>

QORImplementClass(QORVizVolumeTexture, QORTexturePixelImage);
QORImplementClass(QORVizVolumeTextureWithMipMap, QORVizVolumeTexture);

void QORVizVolumeTexture::Add(QORVizSlicePixelImage* slice) {
  if (Fits(slice)) Append(slice);
}

QORVizVolumeTexture* QORVizVolumeTexture::CreateEmpty(QORPixelImageFormat format) const {
  return CreateLike<QORVizVolumeTexture>(format);
}

QORVizSlicePixelImage* QORVizVolumeTexture::CreateImage() const {
  return new QORVizSlicePixelImage(0, 0, GetFormat());
}

void QORVizVolumeTextureWithMipMap::Add(QORVizSlicePixelImage* slice) {
  // GetSlice casts without a check and relies on this test.
  if (QORSysDynamicCast<QORVizSliceWithMipMap>(slice)) QORVizVolumeTexture::Add(slice);
}

QORVizSliceWithMipMap* QORVizVolumeTextureWithMipMap::GetSlice(unsigned position) const {
  return static_cast<QORVizSliceWithMipMap*>(Find(position));
}

unsigned QORVizVolumeTextureWithMipMap::GetMipMapCount() const {
  return GetCount() > 0 ? GetSlice(1)->GetMipMapCount() : 0;
}

// For depth 4 and 3 levels, slices 1 to 4 have 3, 2, 1 and 1 levels. The depth never falls below
// 1, so the first slice has all levels; the shift stops at 31 because a shift by 32 is undefined.
unsigned QORVizVolumeTextureWithMipMap::GetMipMapCount(unsigned slice, unsigned depth, unsigned levelCount) {
  unsigned level = 1;
  while (level < levelCount && slice <= std::max(depth >> std::min(level, 31u), 1u)) ++level;
  return level;
}

QORVizVolumeTextureWithMipMap* QORVizVolumeTextureWithMipMap::CreateEmpty(QORPixelImageFormat format) const {
  return CreateLike<QORVizVolumeTextureWithMipMap>(format);
}

QORVizSlicePixelImage* QORVizVolumeTextureWithMipMap::CreateImage() const {
  return new QORVizSliceWithMipMap(0, 0, GetFormat());
}

bool QORVizVolumeTextureWithMipMap::HasInnerCount(const QORVizSlicePixelImage* slice, unsigned position,
                                                  unsigned depth, unsigned count) const {
  const unsigned expected = GetMipMapCount(position, depth, count);
  return static_cast<const QORVizSliceWithMipMap*>(slice)->GetMipMapCount() == expected;
}
