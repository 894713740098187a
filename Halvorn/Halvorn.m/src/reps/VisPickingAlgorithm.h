#pragma once

#include "Math/QORMathPoint.h"
#include "System/QORBaseUnknown.h"

class QOR3DViewpoint;
class QORRep;

// The host's own way to pick a primitive group, in place of a test of its triangles. This base finds nothing;
// a strategy overrides the Pick in single precision, which the other one calls.
class QOR_EXPORT VisPickingAlgorithm : public QORBaseUnknown {
  QORDeclareClass;

  // Where a rep lies in the window. With any other value it lies on the border.
  enum ViewpointRelativePosition : int { OutsideWindow = 0, InsideWindow = 2 };

  // The six numbers are those that QOR3DViewpoint::ComputeModelFromPixel takes. Non-zero for a hit.
  virtual unsigned char Pick(QORRep* rep, QOR3DViewpoint* viewpoint, float x, float y, float width,
                             float height, float pixelsPerMM, float ratio, QORMathPoint& point,
                             QORMathVectorf& normal, float& depth, int& first, int& second);
  virtual unsigned char Pick(QORRep* rep, QOR3DViewpoint* viewpoint, float x, float y, float width,
                             float height, float pixelsPerMM, float ratio, QORMathPointf& point,
                             QORMathVectorf& normal, float& depth, int& first, int& second);
  virtual ViewpointRelativePosition GetViewpointRelativePosition(QORRep* rep, QOR3DViewpoint* viewpoint);
  virtual unsigned char IsInsidePolygon(QORRep* rep, QOR3DViewpoint* viewpoint, int count,
                                        const float* polygon);
};
