#pragma once

#include <vector>

#include "Math/QORMathPoint.h"
#include "primitives/QORGPTypes.h"
#include "primitives/QORPlainGP.h"

// An arc of an ellipse, or the area that it bounds: semi-axes a along the turned x axis and b across it.
// Angles are in radians and those of the ends are measured in the frame of the ellipse.
class QOR_EXPORT QOR2DArcEllipseGP : public QOR2DDynamicGP {
  QORDeclareClass;

  QOR2DArcEllipseGP() = default;
  QOR2DArcEllipseGP(double centerX, double centerY, double a, double b, double startAngle, double endAngle,
                    double rotation, int fill);
  QOR2DArcEllipseGP(const QOR2DArcEllipseGP&) = default;

  void Get(double* centerX, double* centerY, double* a, double* b, double* startAngle, double* endAngle,
           double* rotation, int* fill) const;
  int IsFilled() const { return _fill; }

  // Points along the arc, as close as the tessellation settings ask for, and the directions at its ends.
  // E_FAIL for an arc without extent.
  HRESULT Tessellate(double toleranceScale, std::vector<QORMathPoint2Df>& points,
                     QORMathVector2Df tangents[2]) const;

  void Draw(QORRender& render) override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;
  void ImmediateDraw(QORRender& render, const QORViewpoint* viewpoint, const QORViewport* viewport) override;

 protected:
  ~QOR2DArcEllipseGP() override;

 private:
  HRESULT Tessellate(double accuracy, double smallest, std::vector<QORMathPoint2Df>& points) const;

  double _centerX = 0, _centerY = 0;
  double _a = 0, _b = 0;
  double _startAngle = 0, _endAngle = 0;
  double _rotation = 0;
  int _fill = 0;
};

class QOR_EXPORT QOR2DArcCircleGP : public QOR2DArcEllipseGP {
  QORDeclareClass;

  QOR2DArcCircleGP() = default;
  QOR2DArcCircleGP(double centerX, double centerY, double radius, double startAngle, double endAngle,
                   int fill);
  QOR2DArcCircleGP(const QOR2DArcCircleGP&) = default;

  void Draw(QORRender& render) override;
  void Visit(QORIGPVisitor& visitor) const override;
  void Stream(QORStreamer& streamer, int writeTag) override;

 protected:
  ~QOR2DArcCircleGP() override;
};
