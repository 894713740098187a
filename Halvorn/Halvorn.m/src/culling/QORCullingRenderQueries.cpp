// What the culling render answers to reps that ask whether they are seen.

#include <algorithm>

#include "base/HalvornToVisuFConnectTool.h"
#include "culling/QORCullingRender.h"
#include "geometry/QOR2DBoundingBox.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR3DViewport.h"
#include "graph/QORRep.h"
#include "graph/QORVizElementType.h"
#include "primitives/QOR3DLineGP.h"
#include "reps/QOR3DLeafRep.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// What lies beyond the near plane is drawn as a frame around it, and nothing else is.
constexpr int OutlineOcclusion = 2;

}  // namespace

bool QORCullingRender::IsCaptured() const {
  QORSupport* support = _support;
  unsigned captured = 0;
  // Both must hold: the call has to succeed and the number it fills in must not be 0.
  return HalvornToVisuFConnectTool::IsTechVizCapturedSupport(support, captured) && captured;
}

int QORCullingRender::IsDrawable(const QORGraphicAttributeSet& attributes, const QOR3DBoundingSphere& sphere,
                                 const QORRep& rep, QORGraphicMaterial* material) {
  // For a captured support the sphere is left out of the question, so a rep isn't refused for
  // where it lies in the view.
  if (IsCaptured()) return IsDrawable(attributes, rep, material);
  return QORRepRender::IsDrawable(attributes, sphere, rep, material);
}

// Boxes on sheets know nothing of the width of lines. A clipping box asks where parts lie, not what they
// cover.
int QORCullingRender::IsDrawable(const QORGraphicAttributeSet& attributes, const QOR2DBoundingBox& box,
                                 const QORRep& rep) {
  // A copy is widened, so the caller's box stays as it is. Only sizeMM grows; the corners don't
  // move.
  QOR2DBoundingBox withLines = box;
  if (!QORHasClippingBox(*this)) withLines.sizeMM += _reachOfLines;
  return QORRepRender::IsDrawable(attributes, withLines, rep);
}

int QORCullingRender::IsInside(const QOR3DBoundingSphere& sphere) {
  // Captured supports take each sphere as inside.
  return IsCaptured() || QORRepRender::IsInside(sphere);
}

int QORCullingRender::IsOutside(const QOR3DBoundingSphere& sphere) {
  // Without a viewport, or with a 2D one, nothing counts as outside.
  const QORViewport* const viewport = GetUnmovedViewport();
  return viewport && viewport->Is3D() && IsSphereOutside(sphere);
}

int QORCullingRender::Get3DLODNumber(const QOR3DBoundingSphere& sphere, int count, const float* sags) const {
  const QOR3DViewpoint* const viewpoint = _isSlaveWindow ? Get3DViewpoint() : nullptr;
  if (!viewpoint) return QORRepRender::Get3DLODNumber(sphere, count, sags);
  // Distance plus radius reaches the far side of the sphere, and the allowed sag grows with it.
  const float sag =
      ((sphere.GetCenter() - viewpoint->GetOrigin()).Norm() + sphere.GetRadius()) * _slaveLODScale;
  // Expects sags that grow with the level. With sags 0.1, 0.2, 0.5, 1 and an allowed 0.3, the loop
  // passes 0.2 and stops at 0.5, so level is 2 and the answer 1. The first level is taken even if
  // its sag is too large, and a count of 0 gives -1.
  int level = 1;
  while (level < count && !(sags[level] > sag)) ++level;
  return std::min(level, count) - 1;
}

bool QORCullingRender::IsTooSmallForSlave(const QOR3DBoundingSphere& sphere) const {
  // Spheres without a usable size are kept, since the comparison below would say nothing about
  // them.
  if (sphere.IsEmpty() || sphere.IsInfinite() || sphere.IsContain() || sphere.GetRadius() == 0) return false;
  const QOR3DViewpoint* const viewpoint = Get3DViewpoint();
  if (!viewpoint) return false;
  const QORMathPointf& center = sphere.GetCenter();
  const float radius = GetSphereSize(sphere);
  // With a factor of 0.01 and a depth of 400 the left side is 4: a radius of 1 is too small, a
  // radius of 3 stays. A centre behind the eye gives a negative left side and is never too small.
  return (center - viewpoint->GetOrigin()) * viewpoint->GetSightDirection() * _slaveSizeFactor >
         radius * radius;
}

int QORCullingRender::IsToSmall(const QOR3DBoundingSphere& sphere) {
  if (_isSlaveWindow) return IsTooSmallForSlave(sphere);
  return _testsOcclusion ? IsTooSmallOrOccluded(sphere) : QORRepRender::IsToSmall(sphere);
}

int QORCullingRender::IsTooSmallOrOccluded(const QOR3DBoundingSphere& sphere) {
  if (QORRepRender::IsToSmall(sphere)) return 1;
  if (IsBehindSeeThruPlane(sphere)) return 1;
  // In the other mode, a driver that knows what is hidden may draw less.
  if (_support->GetOcclusionMode() != OutlineOcclusion) return 0;
  // In this mode transparent elements are reported as too small, which leaves them out.
  if (_currentElementType == QORVizTransparentElements) return 1;
  if (sphere.IsInfinite()) return 0;
  switch (_currentElementType) {
    case QORVizVolumes:
    case QORVizSkins:
    case QORVizAlphaTestedElements:
    case QORVizSparseElements:
      // More than a test: for a leaf beyond the near plane DrawsInOutlines also records the
      // square, so asking twice would record it twice.
      return !DrawsInOutlines(sphere, ComputeOcclusion(sphere));
    default:
      return 0;
  }
}

// A leaf beyond the near plane is drawn with a square around it, and no other leaf is.
bool QORCullingRender::DrawsInOutlines(const QOR3DBoundingSphere& sphere, bool isBeyond) {
  // A rep with children must pass, or its leaves would never be asked.
  if (_currentRep && _currentRep->GetChildren()) return true;
  // The viewpoint is fetched only for what lies beyond the plane. A null pointer therefore returns
  // false for the rest, and true without a square when there is no 3D viewpoint.
  const QOR3DViewpoint* const viewpoint = isBeyond ? Get3DViewpoint() : nullptr;
  if (!viewpoint) return isBeyond;
  const QORMathVectorf up = viewpoint->GetUpDirection() * sphere.GetRadius();
  const QORMathVectorf right = viewpoint->GetRightDirection() * sphere.GetRadius();
  const QORMathPointf& center = sphere.GetCenter();
  // The corners go round the square, so that each is joined to its neighbour and no diagonal is
  // drawn.
  const QORMathPointf corners[] = {center + up + right, center + up - right, center - up - right,
                                   center - up + right};
  QOR3DLineGP* const square = new QOR3DLineGP(&corners[0].x, 4, 1, 2);
  Draw3DLine(*square);
  QORGraphicPrimitive::Destroy(square);  // it lives on until the frame ends
  return true;
}

int QORCullingRender::ComputeOcclusion(const QOR3DBoundingSphere& sphere) {
  const QORViewpoint* const outer = GetOuterViewpoint();
  if (_support->GetOcclusionMode() == 0 || !outer || !outer->Is3D()) return 0;
  const QOR3DViewpoint& viewpoint = static_cast<const QOR3DViewpoint&>(*outer);
  double radius;
  const QORMathPoint center = MapToOuterFrame(sphere, radius);
  const QORMathVector sight(viewpoint.GetSightDirection());
  // For a sight direction of length 1 this is the depth of the centre less the radius, that is, of
  // the point nearest to the eye.
  const double depth = (center - QORMathPoint(viewpoint.GetOrigin())) * sight - radius * (sight * sight);
  // The sphere reaches behind the eye, so it isn't wholly beyond the near plane.
  if (depth < 0) return 0;
  const double n = _near, f = _far;
  // Projects the depth to a range that starts with 0 at the near plane. With near 1 and far 3,
  // depth 1 gives 0 and counts as beyond, depth 2 gives 0.75, and depth 0.5 gives -1.5 and doesn't
  // count. What lies past the far plane still counts.
  return ((f + n - 2 * n * f / depth) / (f - n) + 1) * 0.5 >= 0;
}
