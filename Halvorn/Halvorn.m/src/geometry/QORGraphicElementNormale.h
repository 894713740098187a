#pragma once

#include "Math/QORMathPoint.h"
#include "System/QORBaseUnknown.h"

// The normal of a graphic element, as an object that hosts pass among themselves.
class QOR_EXPORT QORGraphicElementNormale : public QORBaseUnknown {
  QORDeclareClass;

  explicit QORGraphicElementNormale(QORMathDirection normal) : _normal(normal) {}

  const QORMathDirection& GetNormal() const { return _normal; }

 protected:
  QORMathDirection _normal;
};

// The same with a second normal in the frame of the whole scene. Both start out equal.
class QOR_EXPORT QORGraphicElementGlobalNormale : public QORGraphicElementNormale {
  QORDeclareClass;

  explicit QORGraphicElementGlobalNormale(QORMathDirection normal)
      : QORGraphicElementNormale(normal), _globalNormal(normal) {}

  const QORMathDirection& GetGlobalNormal() const { return _globalNormal; }

 protected:
  QORMathDirection _globalNormal;
};
