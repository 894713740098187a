#pragma once

#include "iterators/QORVizIterator.h"

class QORGraphicPrimitive;
class QORMathPlane;
class QORMathPoint;
class QORMathVector;
class QORVizPrimitive;
class QORVizVertexBuffer;

enum QORVizMeasurableType : int {
  QORVizMeasurableUnknown = 0,
  QORVizMeasurablePlane = 1,
  QORVizMeasurableCylinder = 2,
  QORVizMeasurableCone = 3,
  QORVizMeasurableSphere = 4,
  QORVizMeasurableLine = 5,
  QORVizMeasurableCircle = 6,
  QORVizMeasurableTorus = 7
};

// The exact shape that a primitive was tessellated from. Ask for the type, then call the getter of that type:
// the others leave their outputs alone.
class QOR_EXPORT QORVizMeasurableIterator : public QORVizIterator {
  QORVizDeclareIterator(QORVizMeasurableIterator, "{277C78DA-C48E-47CE-BB01-C5721D8F509B}");

  virtual HRESULT GetType(QORVizMeasurableType& type) = 0;
  virtual HRESULT GetPlane(QORMathPlane& plane) = 0;
  virtual HRESULT GetCylinder(QORMathPoint& point, QORMathVector& axis, double& radius) = 0;
  virtual HRESULT GetCone(QORMathPoint& apex, QORMathVector& axis, double& angle) = 0;
  virtual HRESULT GetSphere(QORMathPoint& center, double& radius) = 0;
  virtual HRESULT GetLine(QORMathPoint& first, QORMathPoint& second) = 0;
  virtual HRESULT GetCircle(QORMathPoint& center, QORMathVector& normal, double& radius) = 0;
  virtual HRESULT GetTore(QORMathPoint& center, QORMathVector& axis, double& majorRadius,
                          double& minorRadius) = 0;
};

// All answer null for null, and for a primitive that doesn't know its shape.
QOR_EXPORT QORVizMeasurableIterator* QORVizCreateGPMeasurableIterator(QORGraphicPrimitive* gp);
QOR_EXPORT QORVizMeasurableIterator* QORVizCreateMeasurableIterator(QORVizPrimitive* primitive);
// The same. An edge that only knows that it is straight takes its two points from the buffer, if there is
// one.
QOR_EXPORT QORVizMeasurableIterator* QORVizCreateEdgeIterator(QORVizPrimitive* primitive,
                                                              QORVizVertexBuffer* buffer);
