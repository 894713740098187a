#pragma once

#include "shapes/QOR3DCurvedPipeRep.h"

class QORMathAxis;

// A pipe along an arc, which lies in the plane of the first two directions of an axis system.
class QOR_EXPORT QOR3DTorusRep : public QOR3DCurvedPipeRep {
  QORDeclareClass;

  // Angles in radians, from the first direction towards the second. A sag of 0 is that of the settings. Null
  // for radii that aren't positive, a negative sag, an end before the start and numbers that aren't finite.
  static QOR3DTorusRep* CreateRep(const QORMathAxis& axis, double circleRadius, double pipeRadius,
                                  double startAngle, double endAngle, double sag);

  void ComputeBoundingElement(int show) override;

 protected:
  QOR3DTorusRep(const QORMathAxis& axis, double circleRadius, double pipeRadius, double startAngle,
                double endAngle, double sag);
  ~QOR3DTorusRep() override;

  // The arc alone when the sag reaches the radius of the pipe.
  static QORGraphicPrimitive* BuildGP(const QORMathAxis& axis, double circleRadius, double pipeRadius,
                                      double startAngle, double endAngle, double sag);
  void TakeBoundsOfFinestLevel() override;

 private:
  QOR3DBoundingSphere _ring;  // of the whole one, until somebody replaces the finest level
};
