#pragma once

#include "Math/QORMathPoint.h"
#include "System/QORSysTypes.h"

class QORGraphicPrimitive;
class QORMathPlane;
struct QORVisDecoration;

enum QORVisMeasurableType : int {
  QORVisMeasurableUnknown = 0,
  QORVisMeasurablePlane = 1,
  QORVisMeasurableCylinder = 2,
  QORVisMeasurableCone = 3,
  QORVisMeasurableSphere = 4,
  QORVisMeasurableLine = 5,
  QORVisMeasurableCircle = 6,
  QORVisMeasurableTorus = 7
};

// The exact curve or surface that a primitive was tessellated from, for tools that measure. It lies in the
// primitive's decoration, which is copied and saved with it; this object only holds a reference on the
// primitive. Without a primitive everything answers E_FAIL.
class QOR_EXPORT QORVisMeasurableGP {
 public:
  explicit QORVisMeasurableGP(QORGraphicPrimitive* primitive);
  QORVisMeasurableGP(const QORVisMeasurableGP& other) : QORVisMeasurableGP(other._primitive) {}
  QORVisMeasurableGP& operator=(const QORVisMeasurableGP& other);
  virtual ~QORVisMeasurableGP();

  // They write the version of QORSGDecorationOptions; a failure leaves the decoration as it was.
  HRESULT SetLine(const QORMathPoint& first, const QORMathPoint& second);
  // The normal is turned to the side that the facets face.
  HRESULT SetPlane(const QORMathPlane& plane);
  HRESULT SetCircle(const QORMathPoint& centre, const QORMathVector& normal, double radius);
  HRESULT SetSphere(const QORMathPoint& centre, double radius);
  HRESULT SetCylinder(const QORMathPoint& point, const QORMathVector& axis, double radius);
  // The axis leads from the apex to the base; the angle lies between it and the surface, in degrees.
  HRESULT SetCone(const QORMathPoint& apex, const QORMathVector& axis, double angle);
  HRESULT SetTorus(const QORMathPoint& centre, const QORMathVector& axis, double majorRadius,
                   double minorRadius);
  HRESULT SetUnknown();

  // E_FAIL without a decoration, or with one that can't be read.
  HRESULT GetType(QORVisMeasurableType& type) const;
  // Ask for the type first: on a shape of another kind these answer S_OK and leave their outputs alone.
  // What versions 3 and 5 don't store comes from the facets, or the answer is E_FAIL. There the axis of a
  // cylinder spans it from its base, and that of a cone leads from the apex to one of its rims.
  HRESULT GetLine(QORMathPoint& first, QORMathPoint& second) const;
  HRESULT GetPlane(QORMathPlane& plane) const;
  HRESULT GetCircle(QORMathPoint& centre, QORMathVector& normal, double& radius) const;
  HRESULT GetSphere(QORMathPoint& centre, double& radius) const;
  HRESULT GetCylinder(QORMathPoint& point, QORMathVector& axis, double& radius) const;
  HRESULT GetCone(QORMathPoint& apex, QORMathVector& axis, double& angle) const;
  HRESULT GetTorus(QORMathPoint& centre, QORMathVector& axis, double& majorRadius, double& minorRadius) const;

 private:
  HRESULT Set(const QORVisDecoration& shape);
  // Changes only the values that the kind has, and that were read or found.
  HRESULT Get(QORVisMeasurableType type, QORMathPoint& point, QORMathVector& axis, double& size,
              double& minorRadius) const;

  QORGraphicPrimitive* _primitive;
};
