#pragma once

#include "textures/QORVizElementImages.h"

// A stack of slices, numbered from 1.
class QOR_EXPORT QORVizVolumeTexture : public QORVizImageGroup<QORTexturePixelImage, QORVizSlicePixelImage> {
  QORDeclareClass;

  QORVizVolumeTexture(int width, int height, QORPixelImageFormat format)
      : QORVizImageGroup(width, height, format) {}

  void AddSlice(QORVizSlicePixelImage* slice) { Add(slice); }
  QORVizSlicePixelImage* GetSlice(unsigned position) const { return Find(position); }
  unsigned GetSliceCount() const { return GetCount(); }
  QORListPtrQORVizSlicePixelImage* GetSliceList() const { return GetList(); }

  QORTexturePixelImageType GetTextureType() const override { return QORVolumeTexture; }

 protected:
  ~QORVizVolumeTexture() override = default;
  void Add(QORVizSlicePixelImage* slice) override;
  QORVizVolumeTexture* CreateEmpty(QORPixelImageFormat format) const override;
  QORVizSlicePixelImage* CreateImage() const override;
};

// Its slices are QORVizSliceWithMipMap; others are left out. The depth halves from level to level as width
// and height do: a slice has the levels at which the volume still reaches it.
class QOR_EXPORT QORVizVolumeTextureWithMipMap : public QORVizVolumeTexture {
  QORDeclareClass;

  using QORVizVolumeTexture::QORVizVolumeTexture;

  QORVizSliceWithMipMap* GetSlice(unsigned position) const;
  // Levels of the first slice.
  unsigned GetMipMapCount() const;
  // Levels that a slice of a volume of this depth has.
  static unsigned GetMipMapCount(unsigned slice, unsigned depth, unsigned levelCount);

  QORTexturePixelImageType GetTextureType() const override { return QORVolumeTextureWithMipMap; }

 protected:
  ~QORVizVolumeTextureWithMipMap() override = default;
  void Add(QORVizSlicePixelImage* slice) override;
  QORVizVolumeTextureWithMipMap* CreateEmpty(QORPixelImageFormat format) const override;
  QORVizSlicePixelImage* CreateImage() const override;
  int GetInnerCount() const override { return static_cast<int>(GetMipMapCount()); }
  bool HasInnerCount(const QORVizSlicePixelImage* slice, unsigned position, unsigned depth,
                     unsigned count) const override;
};
