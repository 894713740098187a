#pragma once

#include "raster/SoftGeometry.h"
#include "raster/SoftRaster.h"
#include "render/QORRepRender.h"

// Draws the faces that a traversal meets at once, without display lists: where a frame shows another picture,
// the lists are at fault. It needs no matrices of its own, as the viewpoint always lies in the frame of what
// is drawn.
class SoftProbeRender : public QORRepRender {
 public:
  explicit SoftProbeRender(const QORSupport& support);

  void DrawScene(QOR3DViewpoint& viewpoint);
  const SoftRaster& GetRaster() const { return _raster; }

  void SetForeground(const int& index) override;
  void SetForegroundRGBA(int rgba) override;
  void Draw3DFace(QOR3DFaceGP& gp) override;

 private:
  SoftRaster _raster;
  SoftGeometry _geometry;
  float _color[3] = {};
};
