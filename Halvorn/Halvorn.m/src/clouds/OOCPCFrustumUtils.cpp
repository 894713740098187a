/*
 * Makes six-plane volumes from corners, boxes, viewpoints, rays and clouds, and tests boxes
 * against them. Producers and tests share one rule: a point p is inside a plane where normal * p +
 * d >= 0. There is no state; results go into the caller's arrays, and a frustum setter that fails
 * leaves the planes as they were. The float and double overloads share the templates below, and
 * the cloud's frustum is its box, widened and passed to SetFrustumFromBox.
 */
#include "clouds/OOCPCFrustumUtils.h"

#include <algorithm>

#include "Math/QORMath3x3Matrix.h"
#include "System/QORHolder.h"
#include "clouds/QOR3DPointCloudRep.h"
#include "geometry/QOR3DViewport.h"
#include "viewpoint/QORViewpoint.h"

namespace {

constexpr int PlaneCount = 6;

// The plane through a point, moved outwards by the margin.
template <class T>
void SetPlane(T plane[4], const QORMathVector& normal, const QORMathPoint& point, double margin = 0) {
  for (int c = 0; c < 3; ++c) plane[c] = static_cast<T>(normal[c]);
  // With normal (1, 0, 0), a point at x = 2 and margin 0.5 this is -1.5, so the plane lies at x =
  // 1.5.
  plane[3] = static_cast<T>(margin - normal * QORMathVector(point));
}

template <class T>
int Intersect(const T planes[6][4], const double min[3], const double max[3]) {
  int position = OOCPCFrustumUtils::Inside;
  for (int k = 0; k < PlaneCount; ++k) {
    // The box corners farthest along the normal and farthest against it. For plane (1, 0, 0, -2),
    // a box with x from 1 to 5 gives 5 - 2 = 3 and 1 - 2 = -1, so it crosses.
    double deepest = 0, shallowest = 0;
    for (int c = 0; c < 3; ++c) {
      deepest += planes[k][c] * (planes[k][c] >= 0 ? max[c] : min[c]);
      shallowest += planes[k][c] * (planes[k][c] >= 0 ? min[c] : max[c]);
    }
    if (deepest + planes[k][3] < 0) return OOCPCFrustumUtils::Outside;
    // Only noted, since a later plane may still put the whole box outside.
    if (shallowest + planes[k][3] < 0) position = OOCPCFrustumUtils::Crossing;
  }
  return position;
}

template <class T>
HRESULT FromCorners(const QORMathPoint corners[8], T planes[6][4]) {
  // Three corners of each side, which turn left about its normal.
  constexpr int Sides[PlaneCount][3] = {{0, 4, 2}, {3, 7, 1}, {4, 5, 6}, {2, 3, 0}, {3, 2, 7}, {1, 5, 0}};
  QORMathVector normals[PlaneCount];
  for (int k = 0; k < PlaneCount; ++k) {
    const auto& [a, b, c] = Sides[k];
    normals[k] = (corners[b] - corners[a]) ^ (corners[c] - corners[a]);
    // All normals are checked before a plane is written, so that a failure leaves the output
    // alone. The negated test also catches NaN.
    if (!(normals[k].SquareNorm() > 0)) return E_FAIL;
  }
  for (int k = 0; k < PlaneCount; ++k)
    SetPlane(planes[k], QORMathDirection(normals[k]), corners[Sides[k][0]]);
  return S_OK;
}

}  // namespace

int OOCPCFrustumUtils::BboxFrustumIntersect(const float planes[6][4], const double min[3],
                                            const double max[3]) {
  return Intersect(planes, min, max);
}

int OOCPCFrustumUtils::BboxFrustumIntersect(const double planes[6][4], const double min[3],
                                            const double max[3]) {
  return Intersect(planes, min, max);
}

HRESULT OOCPCFrustumUtils::ComputeFrustumCorners(const double planes[6][4], QORMathPoint corners[8]) {
  for (int k = 0; k < 8; ++k) {
    // Corner 5 has bits 0 and 2 set, so it takes planes 1, 5 and 2; for a unit box from the origin
    // that is (1, 0, 1). Planes without a common point have normals that can't be inverted.
    const double *a = planes[k & 1 ? 1 : 0], *b = planes[k & 2 ? 4 : 5], *c = planes[k & 4 ? 2 : 3];
    const QORMath3x3Matrix normals{QORMathVector(a), QORMathVector(b), QORMathVector(c)};
    QORMath3x3Matrix inverse;
    if (FAILED(normals.Inverse(inverse))) return E_FAIL;
    corners[k] = QORMathPoint(inverse * QORMathVector(-a[3], -b[3], -c[3]));
  }
  return S_OK;
}

HRESULT OOCPCFrustumUtils::SetFrustumFromCorners(const QORMathPoint corners[8], float planes[6][4]) {
  return FromCorners(corners, planes);
}

HRESULT OOCPCFrustumUtils::SetFrustumFromCorners(const QORMathPoint corners[8], double planes[6][4]) {
  return FromCorners(corners, planes);
}

HRESULT OOCPCFrustumUtils::SetFrustumFromBox(const float min[3], const float max[3], float planes[6][4]) {
  for (int axis = 0; axis < 3; ++axis) {
    float *const low = planes[2 * axis], *const high = planes[2 * axis + 1];
    for (int c = 0; c < 3; ++c) low[c] = high[c] = 0;
    // For x from 2 to 5 the planes are x - 2 >= 0 and 5 - x >= 0.
    low[axis] = 1, low[3] = -min[axis];
    high[axis] = -1, high[3] = max[axis];
  }
  return S_OK;
}

HRESULT OOCPCFrustumUtils::SetFrustumFromViewpoint(const QORViewpoint* viewpoint, float planes[6][4]) {
  if (!viewpoint || !viewpoint->Is3D()) return E_FAIL;
  const auto getViewport = [](const QORViewpoint& of) {
    return static_cast<const QOR3DViewport*>(of.GetViewport());
  };
  // Frames give viewports only to their copies of viewpoints.
  QORHolder<QORViewpoint> copy;
  // The viewport is made on a clone, so the caller's viewpoint stays unchanged. One that has
  // planes, but not six, is refused below instead.
  if (const QOR3DViewport* const own = getViewport(*viewpoint); !own || own->GetNbPlanes() == 0) {
    constexpr float Width = 2000, Height = 1000, PixelsPerMM = 4;
    copy.reset(const_cast<QORViewpoint*>(viewpoint)->Clone());
    copy->CreateViewport(Width, Height, PixelsPerMM, 1);
  }
  const QOR3DViewport* const found = getViewport(copy ? *copy : *viewpoint);
  if (!found) return E_FAIL;
  const QOR3DViewport& viewport = *found;
  int count = viewport.GetNbPlanes();
  // The arrays below hold six planes, so the count must be settled before they are filled.
  if (count != PlaneCount) return E_FAIL;
  double outward[4][PlaneCount];
  viewport.GetPlanesEquation(outward[0], outward[1], outward[2], outward[3], count);
  for (int k = 0; k < PlaneCount; ++k) {
    // The viewport lists its planes by component and facing outwards. Negating all four terms
    // turns the side without moving the plane: (1, 0, 0, -5) becomes (-1, 0, 0, 5).
    for (int c = 0; c < 4; ++c) planes[k][c] = static_cast<float>(-outward[c][k]);
  }
  return S_OK;
}

HRESULT OOCPCFrustumUtils::SetFrustumFromRay(const float start[3], const float end[3], float halfSize,
                                             float planes[6][4]) {
  const QORMathPoint from(start), to(end);
  const QORMathDirection along(from, to);
  // An axis that is far from parallel to the ray.
  constexpr double Rising = 0.25, Falling = -0.99;
  // A parallel axis would leave right without a direction. A ray along (0, 0, 1) takes the y axis,
  // which gives right (-1, 0, 0) and up (0, 1, 0).
  const QORMathVector reference = along.z > Rising && along.y > Rising    ? QORMathVector(1, 0, 0)
                                  : along.z > Rising || along.z < Falling ? QORMathVector(0, 1, 0)
                                                                          : QORMathVector(0, 0, 1);
  const QORMathDirection right(along ^ reference), up(right ^ along);
  const QORMathVector normals[PlaneCount] = {along, -along, right, -right, -up, up};
  // Only the far plane goes through the end. From the origin to z = 10 with halfSize 1, planes 0
  // and 1 bound z at -1 and 11.
  for (int k = 0; k < PlaneCount; ++k) SetPlane(planes[k], normals[k], k == 1 ? to : from, halfSize);
  return S_OK;
}

HRESULT OOCPCFrustumUtils::GetBoundingBoxAroundPoint(const float point[3], const float halfSize[3],
                                                     float min[3], float max[3]) {
  for (int c = 0; c < 3; ++c) min[c] = point[c] - halfSize[c], max[c] = point[c] + halfSize[c];
  return S_OK;
}

HRESULT OOCPCFrustumUtils::ComputeTargetFromFrustum(const float planes[6][4], const float point[3],
                                                    float distance, float target[3]) {
  const auto across = [planes](int k) {
    // Half the difference of two opposite normals cancels what they share: (0.8, 0, 0.6) and
    // (-0.8, 0, 0.6) give (-0.8, 0, 0). The product of both pairs then runs along the axis.
    return (QORMathVectorf(planes[k + 1]) - QORMathVectorf(planes[k])) / 2;
  };
  const QORMathVectorf direction = across(4) ^ across(2);
  for (int c = 0; c < 3; ++c) target[c] = point[c] + distance * direction[c];
  return S_OK;
}

HRESULT OOCPCFrustumUtils::SetFrustumFromPointCloud(const QOR3DPointCloudRep* cloud, float margin,
                                                    float planes[6][4]) {
  float min[3], max[3];
  if (FAILED(GetBoundingBoxFullPointCloud(cloud, min, max))) return E_FAIL;
  for (int c = 0; c < 3; ++c) min[c] -= margin, max[c] += margin;
  return SetFrustumFromBox(min, max, planes);
}

HRESULT OOCPCFrustumUtils::GetBoundingBoxFullPointCloud(const QOR3DPointCloudRep* cloud, float min[3],
                                                        float max[3]) {
  QORMathPoint low, high;
  if (!cloud || FAILED(cloud->GetBoundingBox().GetLimits(low, high))) return E_FAIL;
  for (int c = 0; c < 3; ++c) min[c] = static_cast<float>(low[c]), max[c] = static_cast<float>(high[c]);
  return S_OK;
}

HRESULT OOCPCFrustumUtils::ComputeTargetDistance(const QOR3DPointCloudRep* cloud, const float eye[3],
                                                 float& distance) {
  distance = 0;
  float min[3], max[3];
  if (FAILED(GetBoundingBoxFullPointCloud(cloud, min, max))) return E_FAIL;
  const QORMathVectorf half = (QORMathPointf(max) - QORMathPointf(min)) / 2;
  // A 4 by 2 by 2 box seen from 10 away from its centre gives 10 + 2 = 12.
  distance = QORMathPointf(eye).DistanceTo(QORMathPointf(min) + half) + std::max({half.x, half.y, half.z});
  return S_OK;
}
