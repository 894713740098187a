#pragma once

#include "textures/QORVizImageGroup.h"

// The images that cube maps, volumes and mip-mapped textures consist of.

// Faces of a cube map. Values are stored in files.
enum QORViz_CubeMap : int32_t {
  QORVizPositiveX = 0,
  QORVizNegativeX = 1,
  QORVizPositiveY = 2,
  QORVizNegativeY = 3,
  QORVizPositiveZ = 4,
  QORVizNegativeZ = 5
};

class QOR_EXPORT QORVizFacePixelImage : public QORPixelImage {
  QORDeclareClass;

  QORVizFacePixelImage(int width, int height, QORViz_CubeMap orientation, QORPixelImageFormat format);
  QORVizFacePixelImage(int width, int height, QORViz_CubeMap orientation, QORPixelImageFormat format,
                       unsigned char* pixels, QORDeallocatePixels mode);
  explicit QORVizFacePixelImage(const QORPixelImage& image);
  QORVizFacePixelImage(const QORVizFacePixelImage& other) = default;

  const QORViz_CubeMap& GetOrientation() const { return m_orientation; }
  void SetOrientation(QORViz_CubeMap orientation) { m_orientation = orientation; }

  QORPixelImage* Duplicate() const override;
  // In the old format when the pixels cannot be converted.
  QORPixelImage* Duplicate(QORPixelImageFormat format) const override;

  HRESULT Stream(QORStreamer& streamer, int option, QORStreamFormat format) override;
  HRESULT Stream(QORStreamer& streamer, int option) override;
  HRESULT UnStream(QORStreamer& streamer) override;
  // Reads the start of a record; leaves the output alone when the record is of a later version.
  static void GetStreamFormat(QORStreamer& streamer, QORStreamFormat& format);

 protected:
  ~QORVizFacePixelImage() override = default;

 private:
  QORViz_CubeMap m_orientation = QORVizPositiveX;
};

class QOR_EXPORT QORVizMipMapPixelImage : public QORPixelImage {
  QORDeclareClass;

  using QORPixelImage::QORPixelImage;
  explicit QORVizMipMapPixelImage(const QORPixelImage& image) : QORPixelImage(image) {}
  QORVizMipMapPixelImage(const QORVizMipMapPixelImage& other) = default;

  QORPixelImage* Duplicate() const override;
  QORPixelImage* Duplicate(QORPixelImageFormat format) const override;
  // A level keeps its size: always 1.
  int Modify(int, int, QORPixelImageFormat, unsigned char*, QORDeallocatePixels) override { return 1; }

 protected:
  ~QORVizMipMapPixelImage() override = default;
};

class QOR_EXPORT QORVizSlicePixelImage : public QORPixelImage {
  QORDeclareClass;

  using QORPixelImage::QORPixelImage;
  explicit QORVizSlicePixelImage(const QORPixelImage& image) : QORPixelImage(image) {}
  QORVizSlicePixelImage(const QORVizSlicePixelImage& other) = default;

  QORPixelImage* Duplicate() const override;
  // In the old format when the pixels cannot be converted.
  QORPixelImage* Duplicate(QORPixelImageFormat format) const override;

 protected:
  ~QORVizSlicePixelImage() override = default;
};

// They count no references: those belong to the texture that has the list.
using QORListPtrQORVizFacePixelImage = QORListPtr<QORVizFacePixelImage>;
using QORListPtrQORVizMipMapPixelImage = QORListPtr<QORVizMipMapPixelImage>;
using QORListPtrQORVizSlicePixelImage = QORListPtr<QORVizSlicePixelImage>;

// Levels of detail, from 1: the first has the size of the group, each further one half of it, rounded down.
template <class Base>
class QOR_EXPORT QORVizMipMapGroup : public QORVizImageGroup<Base, QORVizMipMapPixelImage> {
  using Group = QORVizImageGroup<Base, QORVizMipMapPixelImage>;

 public:
  void AddMipMap(QORVizMipMapPixelImage* level) { Add(level); }
  QORVizMipMapPixelImage* GetMipMap(unsigned position) const { return Group::Find(position); }
  unsigned GetMipMapCount() const { return Group::GetCount(); }
  QORListPtrQORVizMipMapPixelImage* GetMipMapList() const { return Group::GetList(); }

 protected:
  using Group::Group;

  void Add(QORVizMipMapPixelImage* level) override {
    if (Group::Fits(level, Group::GetCount())) Group::Append(level);
  }
  QORVizMipMapPixelImage* CreateImage() const override {
    return new QORVizMipMapPixelImage(0, 0, Group::GetFormat());
  }
};

class QOR_EXPORT QORVizFaceWithMipMap : public QORVizMipMapGroup<QORVizFacePixelImage> {
  QORDeclareClass;

  QORVizFaceWithMipMap(int width, int height, QORViz_CubeMap orientation, QORPixelImageFormat format)
      : QORVizMipMapGroup(width, height, orientation, format) {}

 protected:
  ~QORVizFaceWithMipMap() override = default;
  QORVizFaceWithMipMap* CreateEmpty(QORPixelImageFormat format) const override;
  void WritePlace(QORStreamer& streamer) const override;
  void ReadPlace(QORStreamer& streamer) override;
};

class QOR_EXPORT QORVizSliceWithMipMap : public QORVizMipMapGroup<QORVizSlicePixelImage> {
  QORDeclareClass;

  QORVizSliceWithMipMap(int width, int height, QORPixelImageFormat format)
      : QORVizMipMapGroup(width, height, format) {}

 protected:
  ~QORVizSliceWithMipMap() override = default;
  QORVizSliceWithMipMap* CreateEmpty(QORPixelImageFormat format) const override;
};
