#pragma once

#include "reps/QOR3DBagRep.h"

class QORVizViewer;

// A measuring grid that faces the viewer, with numbers along two edges. In a parallel view it lies at the
// target; in perspective it lies where it has its scale on the screen, and is filled. Its first child is the
// filling, the second holds lines and numbers.
class QOR_EXPORT QOR3DScalePlaneRep : public QOR3DBagRep {
  QORDeclareClass;

  // What is not positive gets its default. The lines move apart where there would be more than 10,000.
  static QOR3DScalePlaneRep* CreateRep(float scale, float width, float height, float spaceX, float spaceY);
  // Without children: those are in the stream.
  static QOR3DScalePlaneRep* CreateRep(const QORStreamer&) { return new QOR3DScalePlaneRep; }

  void GetScaleFactor(float& scale) const { scale = _inverseScale == 0 ? 0 : 1 / _inverseScale; }
  void GetPlaneSize(float& width, float& height) const { width = _size[0], height = _size[1]; }
  void GetLinesSpace(float& x, float& y) const { x = _space[0], y = _space[1]; }
  // Left to the host.
  void ComputeScaleInCylindric(QORVizViewer* viewer);

  void DrawShading(QORRender& render, int inside) override;
  void DrawPath(QORRender& render, int inside, QORRepPath& path) override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  QOR3DScalePlaneRep(float scale, float width, float height, float spaceX, float spaceY);
  ~QOR3DScalePlaneRep() override;

 private:
  QOR3DScalePlaneRep() = default;

  void InitializeReps();
  void DrawFacingViewer(QORRender& render, auto draw) const;

  float _inverseScale = 1;
  float _size[2] = {200, 100};
  float _space[2] = {10, 10};
};
