#include "twod/QOR2DPixelSize.h"

#include "geometry/QOR2DViewport.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR3DViewport.h"

bool QORLiesBesideView(QOR2DBoundingBox box, const QORRender& render, const QORViewport& viewport,
                       float pixelSize) {
  constexpr float thickestLineInMM = 5;
  const float unitsPerMM = pixelSize * render.GetMMInSupportUnit();
  box.sizeMM = thickestLineInMM;
  return viewport.Is3D()
             ? static_cast<const QOR3DViewport&>(viewport).IsOutside(QOR3DBoundingSphere(box), unitsPerMM)
             : static_cast<const QOR2DViewport&>(viewport).IsOutside(box, unitsPerMM);
}
