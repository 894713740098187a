#pragma once

#include "Math/QORMathPoint.h"
#include "System/QORSysTypes.h"

class QOR3DPointCloudRep;

// The host's way to tell which point of a cloud a pick means.
class OOCPCPickingHelper {
 public:
  virtual ~OOCPCPickingHelper() = default;
  // E_ABORT: the place where the ray leaves the box of the cloud will do. Other failures: none.
  virtual HRESULT GetPickedPoint(QOR3DPointCloudRep& cloud, QORMathPoint& point) = 0;
};
