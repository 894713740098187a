#pragma once

#include "primitives/QORDynamicGP.h"
#include "primitives/QORGPTypes.h"
#include "twod/QOR2DArea.h"

// Closed contours: their lines, or the area between them, where a contour within another one is a hole.
class QOR_EXPORT QOR2DPolyPolygonGP : public QORDynamicGP {
  QORDeclareClass;

  QOR2DPolyPolygonGP();
  // The points lie contour after contour. Copies all.
  QOR2DPolyPolygonGP(const float* points, const int* counts, int contourCount, int fill);
  QOR2DPolyPolygonGP(const QOR2DPolyPolygonGP& source);

  void Get(const float** points, const int** counts, int* contourCount, int* fill) const;

  const QORVizMetaClass& MetaClass() const override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;
  void ImmediateDraw(QORRender& render, const QORViewpoint* viewpoint, const QORViewport* viewport) override;

 protected:
  ~QOR2DPolyPolygonGP() override;

 private:
  QOR2DPoints _points;
  QOR2DArray<int> _counts;
  int _fill = 0;
  QOR2DArea _area;
};
