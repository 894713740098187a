#pragma once

#include "textures/QORVizElementImages.h"

// The surroundings on the six faces of a cube. Faces may be missing.
class QOR_EXPORT QORVizCubicEnvMap : public QORVizImageGroup<QORTexturePixelImage, QORVizFacePixelImage> {
  QORDeclareClass;

  QORVizCubicEnvMap(int width, int height, QORPixelImageFormat format)
      : QORVizImageGroup(width, height, format) {}

  // Takes the place of the former face of this orientation.
  void AddFace(QORVizFacePixelImage* face) { Add(face); }
  QORVizFacePixelImage* GetFace(QORViz_CubeMap orientation) const;
  unsigned GetFaceCount() const { return GetCount(); }
  QORListPtrQORVizFacePixelImage* GetFaceList() const { return GetList(); }

  QORTexturePixelImageType GetTextureType() const override { return QORCubicEnvMap; }

 protected:
  ~QORVizCubicEnvMap() override = default;
  void Add(QORVizFacePixelImage* face) override;
  QORVizCubicEnvMap* CreateEmpty(QORPixelImageFormat format) const override;
  QORVizFacePixelImage* CreateImage() const override;
};

// Its faces are QORVizFaceWithMipMap; others are left out.
class QOR_EXPORT QORVizCubicEnvMapWithMipMap : public QORVizCubicEnvMap {
  QORDeclareClass;

  using QORVizCubicEnvMap::QORVizCubicEnvMap;

  QORVizFaceWithMipMap* GetFace(QORViz_CubeMap orientation) const;
  // Levels of the first face in the list.
  unsigned GetMipMapCount() const;

  QORTexturePixelImageType GetTextureType() const override { return QORCubicEnvMapWithMipMap; }

 protected:
  ~QORVizCubicEnvMapWithMipMap() override = default;
  void Add(QORVizFacePixelImage* face) override;
  QORVizCubicEnvMapWithMipMap* CreateEmpty(QORPixelImageFormat format) const override;
  QORVizFacePixelImage* CreateImage() const override;
  int GetInnerCount() const override { return static_cast<int>(GetMipMapCount()); }
  bool HasInnerCount(const QORVizFacePixelImage* face, unsigned position, unsigned depth,
                     unsigned count) const override;
};
