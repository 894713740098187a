/*
 * Defaults for a host's picking strategy, under which a group is neither hit by a point nor found
 * in a window or polygon. The two forms of Pick differ in the type of the point: one converts, the
 * other is where a strategy does its work.
 */
#include "reps/VisPickingAlgorithm.h"

QORImplementClass(VisPickingAlgorithm, QORBaseUnknown);

unsigned char VisPickingAlgorithm::Pick(QORRep* rep, QOR3DViewpoint* viewpoint, float x, float y, float width,
                                        float height, float pixelsPerMM, float ratio, QORMathPoint& point,
                                        QORMathVectorf& normal, float& depth, int& first, int& second) {
  QORMathPointf found;
  const unsigned char isHit =
      Pick(rep, viewpoint, x, y, width, height, pixelsPerMM, ratio, found, normal, depth, first, second);
  // Written after a miss too, so the return value tells whether the point means anything.
  point = found;
  return isHit;
}

unsigned char VisPickingAlgorithm::Pick(QORRep*, QOR3DViewpoint*, float, float, float, float, float, float,
                                        QORMathPointf&, QORMathVectorf&, float&, int&, int&) {
  return 0;
}

VisPickingAlgorithm::ViewpointRelativePosition VisPickingAlgorithm::GetViewpointRelativePosition(
    QORRep*, QOR3DViewpoint*) {
  // PlaceByAlgorithm turns this into Outside, which keeps the group out of a window selection.
  return OutsideWindow;
}

unsigned char VisPickingAlgorithm::IsInsidePolygon(QORRep*, QOR3DViewpoint*, int, const float*) {
  return 0;
}
