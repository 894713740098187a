// How the picking render tests cylinders, pipes and clouds of points.

#include <algorithm>
#include <limits>

#include "clouds/QOR3DBlockCloudRep.h"
#include "picking/QORNearElements.h"
#include "picking/QORPickingRender.h"
#include "shapes/QOR3DCanonicalRep.h"
#include "shapes/QOR3DCurvedPipeGP.h"
#include "shapes/QOR3DCylinderGP.h"

namespace {

// Where the line from `from` along `ray` leaves the box, and through which side; false when it misses.
bool QORPickingSegmentBoxExit(const QORMathPoint& lowest, const QORMathPoint& highest,
                              const QORMathPoint& from, const QORMathVector& ray, QORMathPoint& point,
                              QORMathDirectionf& normal, float& depth) {
  // Each axis gives the positions where the line enters and leaves its pair of sides; the largest
  // entry and the smallest exit bound what lies in the box. Along one axis, a box from 2 to 5,
  // seen from 0 along a ray of 1, gives 2 and 5.
  double enter = -std::numeric_limits<double>::infinity(), leave = -enter;
  for (int axis = 0; axis < 3; ++axis) {
    const double low = lowest[axis] - from[axis], high = highest[axis] - from[axis];
    if (ray[axis] == 0) {
      if (!(low <= 0 && high >= 0)) return false;
      continue;
    }
    const bool rises = ray[axis] > 0;
    enter = std::max(enter, (rises ? low : high) / ray[axis]);
    const double end = (rises ? high : low) / ray[axis];
    // The side with the smallest exit so far gives the normal, which points out of the box.
    if (!(end < leave)) continue;
    leave = end;
    normal = QORMathDirectionf(0, 0, 0);
    normal[axis] = rises ? 1 : -1;
  }
  // The exit is still infinite when the ray is zero on each axis, so that no side was crossed.
  if (!(enter <= leave) || std::isinf(leave)) return false;
  point = from + ray * leave;
  depth = static_cast<float>(leave);
  return true;
}

}  // namespace

bool QORPickingRender::PickOfTube(const float* a, const float* b, const float* c, const float* normal) {
  CutTriangle(a, b, c);
  return PickTriangle3D(a, b, c, normal, 0) != 0;
}

bool QORPickingRender::PickEnd(const float* ring, int count, const float* normal) {
  bool hit = false;
  // A fan from the first point: 6 points give 4 triangles, fewer than 3 give none. The |= goes on
  // after a hit, because a later triangle may be nearer and CutTriangle has to see each of them.
  for (size_t i = 2; i < size_t(count); ++i)
    hit |= PickOfTube(ring, ring + 3 * (i - 1), ring + 3 * i, normal);
  return hit;
}

// The triangles face outwards when the first ring turns counter-clockwise, seen from the second one.
bool QORPickingRender::PickBand(const float* first, const float* second, int count) {
  const auto getTurn = [count](const float* ring) {
    const QORMathPoint start(ring);
    return (QORMathPoint(ring + count / 3 * 3) - start) ^ (QORMathPoint(ring + 2 * count / 3 * 3) - start);
  };
  // Three points of a ring, with 12 points those numbered 0, 4 and 8, tell which way it turns. If
  // the sum for both rings points against the way from first to second, swapping them turns the
  // triangles over.
  if ((getTurn(first) + getTurn(second)) * (QORMathPoint(second) - QORMathPoint(first)) < 0)
    std::swap(first, second);
  bool hit = false;
  for (size_t i = 0; i < size_t(count); ++i) {
    const size_t here = 3 * i, next = 3 * ((i + 1) % count);
    hit |= PickOfTube(first + here, first + next, second + here, nullptr);
    hit |= PickOfTube(second + here, first + next, second + next, nullptr);
  }
  return hit;
}

void QORPickingRender::Draw3DCylinder(QOR3DCylinderGP& gp, int) {
  if (_skipDepth) return;
  float *base, *normals;
  int count;
  QORMathVectorf axis, up;
  gp.Get(&base, &count, &normals, &axis.x, &up.x);
  if (!base || count <= 0) return;
  std::vector<float> top(base, base + 3 * size_t(count));
  // The gp has one ring; the other is that ring moved by the axis, where i % 3 picks x, y or z.
  for (size_t i = 0; i < top.size(); ++i) top[i] += axis[i % 3];
  const QORMathVectorf down = -up;
  bool hit = PickEnd(base, count, &down.x);
  hit |= PickBand(base, top.data(), count);
  hit |= PickEnd(top.data(), count, &up.x);
  if (hit) AddPickPath();
}

void QORPickingRender::Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) {
  if (_skipDepth) return;
  float *centerLine, *rings, *startNormal, *endNormal, inverseRadius;
  int ringCount, count;
  gp.Get(&centerLine, &ringCount, &rings, &count, &startNormal, &endNormal, &inverseRadius);
  if (!rings || ringCount < 2 || count <= 0) return;
  const auto ring = [&](int i) { return rings + 3 * size_t(count) * size_t(i); };
  // Most of a long pipe lies beside the window.
  const int bands = ringCount - 1;
  const auto getBand = [&](int i) { return QORNearElements::Element(ring(i), 2 * size_t(count)); };
  constexpr int ManyBands = 4;
  const QORNearElements near(*this, &gp, bands, getBand, ManyBands);
  bool hit = false;
  // From gives the next band to test, so bands may be passed over. The ends go with their bands:
  // 10 rings make bands 0 to 8, and the last end is tested with band 8.
  for (int i = near.From(0); i < bands; i = near.From(i + 1)) {
    if (i == 0) hit |= PickEnd(rings, count, startNormal);
    hit |= PickBand(ring(i), ring(i + 1), count);
    if (i == bands - 1) hit |= PickEnd(ring(bands), count, endNormal);
  }
  if (hit) AddPickPath();
}

void QORPickingRender::Draw3DCanonicalRep(QOR3DCanonicalRep& rep) {
  if (IsPickable(rep.GetRepGAS())) QORRepRender::Draw3DCanonicalRep(rep);
}

void QORPickingRender::DrawBlockCloud(QOR3DBlockCloudRep& cloud, const QORMathBox& box) {
  QORPickingRender::DrawPointCloud(cloud, box);
}

// The hit lies as deep as the far side of the box, so that whatever stands in the cloud comes first.
void QORPickingRender::DrawPointCloud(QOR3DPointCloudRep& cloud, const QORMathBox& box) {
  if (_skipDepth) return;
  // Reset before the other tests, so that a cloud missed this time does not keep the mark of an
  // earlier pick.
  cloud.SetFrustumType(QOR3DPointCloudRep::NoFrustum);
  OOCPCPickingHelper* const helper = cloud.GetOOCPCPickingHelper();
  if (!_pickOOCPointCloud || !helper) return;
  const float radius = static_cast<float>(box.GetLowLimit().DistanceTo(box.GetHighLimit()) / 2);
  if (IsOutside3DViewport(QOR3DBoundingSphere(QORMathPointf(box.GetBoxCenter()), radius))) return;
  QORMathPoint exit, point;
  QORMathDirectionf normal;
  float depth;
  const Trap& trap = GetTrap();
  QORMathPoint low = trap.Place(box.GetLowLimit()), high = low;
  // The bits of i choose the limits: 5 is 101 in binary, so x and z are high and y is low. Placing
  // may turn the box, so the bounds have to cover its eight placed corners.
  for (int i = 1; i < 8; ++i) {
    QORMathPoint corner;
    for (int axis = 0; axis < 3; ++axis)
      corner[axis] = (i >> axis & 1 ? box.GetHighLimit() : box.GetLowLimit())[axis];
    corner = trap.Place(corner);
    for (int axis = 0; axis < 3; ++axis) {
      low[axis] = std::min(low[axis], corner[axis]);
      high[axis] = std::max(high[axis], corner[axis]);
    }
  }
  if (!QORPickingSegmentBoxExit(low, high, trap._pickOrigin, trap._pickRay, exit, normal, depth)) return;
  // An aborted search still counts as a hit, at the exit from the box, while other failures end
  // without one. The depth is that of the exit even when a point was found.
  const HRESULT result = helper->GetPickedPoint(cloud, point);
  if (SUCCEEDED(result))
    cloud.SetFrustumType(QOR3DPointCloudRep::PickedFrustum);
  else if (result != E_ABORT)
    return;
  const QORMathPoint hit = SUCCEEDED(result) ? trap.Place(point) : exit;
  if (!trap.clipping.IsInRegions(hit)) return;
  // The far side may lie behind the far plane, where no hit would be taken.
  SetPickPath(hit, normal, std::min(depth, 1.f), 0, 0);
  AddPickPath();
}
