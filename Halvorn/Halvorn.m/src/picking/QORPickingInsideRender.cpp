/*
 * Turns the pick window into six planes and hands them to a point cloud whose box they may meet.
 * The points themselves aren't tested here: the cloud and its pick path each receive the frustum,
 * and the path is added for the cloud as a whole.
 */
#include "picking/QORPickingInsideRender.h"

#include <algorithm>

#include "Math/QORMathBox.h"
#include "clouds/OOCPCFrustumUtils.h"
#include "clouds/QOR3DPointCloudRep.h"
#include "graph/QORSGHelper.h"
#include "picking/QORPickPath.h"
#include "viewpoint/QOR3DViewpoint.h"

QORImplementClass(QORPickingInsideRender, QORPickingRender);

// Of the window, in the frame of the element.
bool QORPickingInsideRender::ComputeFrustum(double (&planes)[6][4]) const {
  QOR3DViewpoint* const viewpoint = Get3DViewpoint();
  if (!viewpoint || IsFlattened()) return false;
  const auto [x, dx, y, dy] = GetWindowWithBorder();
  const QORMathVector2Df size = GetPictureSize();
  QORMathPoint corners[8];
  // Each corner of the window gives two points along its line of sight, four places apart in the
  // array: i = 2 is x + dx, y - dy and fills 2 and 6.
  for (int i = 0; i < 4; ++i)
    viewpoint->ComputeModelFromPixel(i & 2 ? x + dx : x - dx, i & 1 ? y + dy : y - dy, corners[i],
                                     corners[i + 4], size.x, size.y, _mmInSupportUnit, _pixelRatioWH);
  // In a mirrored view the normals would point outwards.
  if (viewpoint->GetMatrix().GetDeterminant() < 0) std::swap_ranges(corners, corners + 4, corners + 4);
  return SUCCEEDED(OOCPCFrustumUtils::SetFrustumFromCorners(corners, planes));
}

void QORPickingInsideRender::DrawPointCloud(QOR3DPointCloudRep& cloud, const QORMathBox& box) {
  constexpr float HalfClick = 4;  // the window of a click, which selects no points
  if (_pickWindow.dx == HalfClick && _pickWindow.dy == HalfClick) return;
  if (IsRefused(cloud.GetRepGAS())) return;
  double planes[6][4];
  QORMathPoint low, high;
  if (FAILED(box.GetLimits(low, high)) || !ComputeFrustum(planes)) return;
  const double from[] = {low.x, low.y, low.z}, to[] = {high.x, high.y, high.z};
  // Clouds wholly beside the window are dropped before their selection state is touched.
  if (QORSGHelper::FastBoxOutsideFrustum(planes, from, to)) return;
  cloud.SetSelectionFrustum(planes);
  cloud.SetFrustumType(QOR3DPointCloudRep::SelectionFrustum);
  // The path takes the planes in single precision, the cloud in double.
  float rounded[6][4];
  std::copy_n(&planes[0][0], 24, &rounded[0][0]);
  // The cloud's path must be current before the frustum is stored in it and it is added.
  SetCurrentPath(&cloud);
  GetCurrentPath().SetOOCPCTransientData(1);
  GetCurrentPath().SetOOCPCHLfrustum(rounded);
  AddPickPath();
}
