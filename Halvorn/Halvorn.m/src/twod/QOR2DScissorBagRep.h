#pragma once

#include <vector>

#include "twod/QOR2DBagRep.h"

// A bag whose children show only within polygons.
class QOR_EXPORT QOR2DScissorBagRep : public QOR2DBagRep {
  QORDeclareClass;

  static QOR2DScissorBagRep* CreateRep();

  int IsAScissorRep() const override;
  // The number of polygons, negative when their outlines are not drawn; the number of points of each; all
  // points, x and y. They lie where the bag does, not under its matrix. A hole is a polygon that runs the
  // other way round than the one around it.
  float* GetScissorPolygon() const override;
  // Copies the array; null shows the children whole.
  void SetScissorPolygon(const float* polygon);

  void DrawPath(QORRender& render, int inside, QORRepPath& path) override;

  void Stream(QORStreamer& streamer, int unused) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  QOR2DScissorBagRep() = default;
  ~QOR2DScissorBagRep() override;

  bool MeasureContent(QORContent content) override;

 private:
  std::vector<float> _polygon;
};
