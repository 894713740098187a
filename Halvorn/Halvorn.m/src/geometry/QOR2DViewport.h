#pragma once

#include "Math/QORMathPoint.h"
#include "geometry/QORViewport.h"

class QOR2DBoundingBox;
class QOR3x3Matrix;

// The rectangle of the sheet that a 2D view shows, in model coordinates.
class QOR_EXPORT QOR2DViewport : public QORViewport {
  QORDeclareClass;

  QOR2DViewport() = default;
  // Opposite corners in any order.
  QOR2DViewport(float x1, float x2, float y1, float y2);
  QOR2DViewport(const QOR2DViewport&) = default;
  QOR2DViewport& operator=(const QOR2DViewport& other);
  // Becomes the box around the moved corners.
  QOR2DViewport& operator*=(const QOR3x3Matrix& matrix);

  void SetParameter(float xmin, float xmax, float ymin, float ymax);
  void GetParameter(float* xmin, float* xmax, float* ymin, float* ymax) const;

  // Model units for a millimetre turn the part of the box that keeps its size on screen.
  int IsInside(const QOR2DBoundingBox& box, float mmScale) const;
  int IsOutside(const QOR2DBoundingBox& box, float mmScale) const;
  // Sides that the point lies beyond: 1 top, 2 bottom, 4 right, 8 left, together.
  int CSoutcode(float x, float y) const;
  int CSoutcode(const QORMathPoint2Df& point) const { return CSoutcode(point.x, point.y); }

  QORViewport* Clone(QORViewport** block) override;
  QORViewport* Clone() override;
  int SizeOf() override;

 private:
  float _xmin = 0;
  float _xmax = 0;
  float _ymin = 0;
  float _ymax = 0;
};
