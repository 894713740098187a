#pragma once

#include "System/QORBaseUnknown.h"
#include "System/QORHandler.h"

class QORMathPlane;

// Interfaces of a host's views with hidden lines removed.

// Marks one that is computed from exact geometry.
class QOR_EXPORT QORIHLRExact : public QORBaseUnknown {
  QORDeclareClass;

  using QORBaseUnknown::QORBaseUnknown;
};
using QORIHLRExact_var = QORHandler<QORIHLRExact>;

// One that lies in a plane.
class QOR_EXPORT QORIHLRPlaneView : public QORBaseUnknown {
  QORDeclareClass;

  using QORBaseUnknown::QORBaseUnknown;
  virtual HRESULT GetPlane(QORMathPlane& plane) = 0;
};
using QORIHLRPlaneView_var = QORHandler<QORIHLRPlaneView>;
