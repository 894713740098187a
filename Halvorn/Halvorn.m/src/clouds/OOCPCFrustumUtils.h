#pragma once

#include "Math/QORMathPoint.h"
#include "System/QORSysTypes.h"

class QOR3DPointCloudRep;
class QORViewpoint;

// Volumes that select parts of a point cloud. A frustum is six planes (a, b, c, d) whose normals point
// inwards; that of a box has them in the order low x, high x, low y, high y, low z, high z. Corner k lies on
// plane 1, 4 and 2 where its bits 0, 1 and 2 are set, and on the opposite plane where they are not.
class QOR_EXPORT OOCPCFrustumUtils {
 public:
  enum Position : int { Outside = -1, Crossing = 0, Inside = 1 };

  // A Position. A box beside a corner of the frustum may count as crossing.
  static int BboxFrustumIntersect(const float planes[6][4], const double min[3], const double max[3]);
  static int BboxFrustumIntersect(const double planes[6][4], const double min[3], const double max[3]);
  // E_FAIL when three planes don't meet in a point.
  static HRESULT ComputeFrustumCorners(const double planes[6][4], QORMathPoint corners[8]);

  // E_FAIL, and no output, when corners coincide so that a side has no normal.
  static HRESULT SetFrustumFromCorners(const QORMathPoint corners[8], float planes[6][4]);
  static HRESULT SetFrustumFromCorners(const QORMathPoint corners[8], double planes[6][4]);
  static HRESULT SetFrustumFromBox(const float min[3], const float max[3], float planes[6][4]);
  // Near, far, left, right, bottom, top. Without a viewport it is twice as wide as high. E_FAIL for a
  // viewport that hasn't six planes.
  static HRESULT SetFrustumFromViewpoint(const QORViewpoint* viewpoint, float planes[6][4]);
  // The box around a segment, larger by halfSize on all sides.
  static HRESULT SetFrustumFromRay(const float start[3], const float end[3], float halfSize,
                                   float planes[6][4]);
  static HRESULT GetBoundingBoxAroundPoint(const float point[3], const float halfSize[3], float min[3],
                                           float max[3]);
  // The point at that distance along the axis that the planes 2 to 5 enclose.
  static HRESULT ComputeTargetFromFrustum(const float planes[6][4], const float point[3], float distance,
                                          float target[3]);

  // These answer E_FAIL for a cloud without points.
  static HRESULT SetFrustumFromPointCloud(const QOR3DPointCloudRep* cloud, float margin, float planes[6][4]);
  static HRESULT GetBoundingBoxFullPointCloud(const QOR3DPointCloudRep* cloud, float min[3], float max[3]);
  // To the centre of the cloud, and half of its longest side more.
  static HRESULT ComputeTargetDistance(const QOR3DPointCloudRep* cloud, const float eye[3], float& distance);
};
