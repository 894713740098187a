#pragma once

#include <vector>

#include "primitives/QORPlainGP.h"
#include "twod/QOR2DArray.h"

// A spline curve on the sheet, between two parameters. It is rational when there are weights.
class QOR_EXPORT QOR2DNurbsGP : public QOR2DDynamicGP {
  QORDeclareClass;

  QOR2DNurbsGP() = default;
  // Knots as a rule are one more than control points and degree together. Without a copy the arrays must
  // outlive the curve.
  QOR2DNurbsGP(int degree, const float* knots, int knotCount, const float* points, int pointCount,
               float start, float end, const float* weights, int copy);
  QOR2DNurbsGP(const QOR2DNurbsGP&) = default;

  // Marks of the knots at which the curve is cut into Bezier arcs, for renders that draw these.
  void SetBezierKnots(const unsigned char* marks, int count);
  void Get(int* degree, const float** knots, int* knotCount, const float** points, int* pointCount,
           float* start, float* end, const float** weights) const;
  const QOR2DArray<unsigned char>& GetBezierKnots() const { return _bezierKnots; }

  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;
  void ImmediateDraw(QORRender& render, const QORViewpoint* viewpoint, const QORViewport* viewport) override;

 protected:
  ~QOR2DNurbsGP() override;

 private:
  bool IsSound() const;
  // The point of the curve at a parameter between two knots; the last argument is scratch.
  QORMathPoint2Df Evaluate(double parameter, int span, std::vector<double>& scratch) const;

  int _degree = 0;
  QOR2DArray<float> _knots;
  QOR2DPoints _points;
  float _start = 0, _end = 0;
  QOR2DArray<float> _weights;
  QOR2DArray<unsigned char> _bezierKnots;
};
