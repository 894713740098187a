#pragma once

#include "System/QORExport.h"
#include "System/QORSysTypes.h"

class QOR3DFaceGP;

class QOR_EXPORT QORVisMeshServices {
 public:
  // The triangles of a face, then those of its fans and strips, all turning the same way: three offsets into
  // the floats of its vertices each. The list must be null at the call; it comes from malloc and is the
  // caller's to free. E_FAIL for a face without triangles.
  static HRESULT TransformFaceIntoSimpleTriangles(const QOR3DFaceGP* face, unsigned& triangleCount,
                                                  unsigned*& triangles);
};
