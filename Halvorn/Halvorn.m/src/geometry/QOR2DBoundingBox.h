/*
 * Holds an axis-aligned rectangle, whose kind comes from the base class, with a margin in
 * millimetres and the operators that join and transform it.
 */
#pragma once

#include "Math/QORMathPoint.h"
#include "geometry/QORBoundingElement.h"

class QOR3x3Matrix;

// Rectangle around 2D content. Content of a constant size on screen has its size in millimetres.
class QOR_EXPORT QOR2DBoundingBox : public QORBoundingElement {
  QORDeclareClass;

  QOR2DBoundingBox() = default;
  QOR2DBoundingBox(float x1, float x2, float y1, float y2);
  QOR2DBoundingBox(const QORMathPoint2Df& centre, float sizeMM);

  QOR2DBoundingBox& operator+=(const QOR2DBoundingBox& other);
  QOR2DBoundingBox& operator*=(const QOR3x3Matrix& matrix);

  QORMathPoint2Df GetCenter() const { return QORMathPoint2Df((xmin + xmax) / 2, (ymin + ymax) / 2); }
  float GetSizeMM() const { return sizeMM; }

  void Stream(QORStreamer& streamer, int unused) override;
  void UnStream(QORStreamer& streamer) override;

  // Open to direct writing, which skips the check of the constructors; operator+= therefore checks
  // the box that it takes in.
  float xmin = -0.5f, xmax = 0.5f, ymin = -0.5f, ymax = 0.5f;
  float sizeMM = 0;
};
