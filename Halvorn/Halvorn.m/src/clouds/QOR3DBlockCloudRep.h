#pragma once

#include "clouds/QOR3DPointCloudRep.h"

class QOR3DBlockCloudRender;

// A cloud whose points are shown as boxes of one size, such as the cells of a grid. One clipping plane goes
// to the engine. It has the effects of colours, palettes and scalar fields, without hillshade.
class QOR_EXPORT QOR3DBlockCloudRep : public QOR3DPointCloudRep {
  QORDeclareClass;

  // The engine outlives the rep.
  static QOR3DBlockCloudRep* CreateRep(OOCPointCloudVisuProxy& proxy);

  void SetBlockDimension(float x, float y, float z);
  void GetBlockDimension(float& x, float& y, float& z) const;
  void ToggleBlockOcclusion(bool on);

  // Three floats a plane; normals point to the kept side. The engine hears of a single plane, and of none.
  void SetClippingPlanes(const float* points, const float* normals, int count);
  void GetClippingPlanes(int& count) const { count = _clippingPlaneCount; }
  void GetClippingPoints(std::vector<float>& points) const { points = _clippingPoints; }
  void GetClippingNormals(std::vector<float>& normals) const { normals = _clippingNormals; }

  HRESULT SetEffect(QORPointCloudEffect* effect) override;
  QORPointCloudEffect* BuildEffect(const ColorEffect& description) override;
  QORPointCloudEffect* BuildEffect(const ScalarFieldEffect& description) override;
  QORPointCloudEffect* BuildEffect(const PaletteEffect& description) override;
  QORPointCloudEffect* BuildEffect(const CollisionEffect&) override { return nullptr; }
  QORPointCloudEffect* BuildEffect(const HillshadeEffect&) override { return nullptr; }
  QORPointCloudEffect* BuildEffect(const DynamicHillshadeEffect&) override { return nullptr; }
  QORPointCloudEffect* BuildEffect(const ClassificationEffect&) override { return nullptr; }
  QORPointCloudEffect* BuildEffect(const HideAndColorEffect&) override { return nullptr; }

  void StartLoadingAnimation(QORViewer* viewer) override;
  // With the blocks at its sides.
  QORMathBox GetBoundingBox() const override;

 protected:
  QOR3DBlockCloudRep() = default;
  explicit QOR3DBlockCloudRep(OOCPointCloudVisuProxy& proxy);
  ~QOR3DBlockCloudRep() override;

  bool IsDrawnBy(const QORCullingRender&) const override { return true; }
  void DrawInFrame(QORCullingRender& render) override;
  void SetBlockSize(QORPointCloudEffect& effect) const;

 private:
  QORPointCloudEffect* WithBlockSize(QORPointCloudEffect* effect) const;
  QOR3DBlockCloudRender* GetRender() const;

  float _dimension[3] = {10, 10, 10};
  std::vector<float> _clippingPoints, _clippingNormals;
  int _clippingPlaneCount = 0;
};
