/*
 * Uses the viewpoint's own target, or follows the projection direction from the origin until the
 * depth along the sight equals the focus distance.
 */
#include "viewpoint/QORVizAssymTarget.h"

#include "viewpoint/QOR3DViewpoint.h"

void GetVizAssymTarget(const QOR3DViewpoint& viewpoint, QORMathPointf& target) {
  if (!viewpoint.IsProjectionDirection()) {
    target = const_cast<QOR3DViewpoint&>(viewpoint).GetTarget();
    return;
  }
  const QORMathVectorf& projection = viewpoint.GetProjectionDirection();
  const float depth = viewpoint.GetSightDirection() * projection;
  // A depth of 0.5 takes twice the focus distance along the projection.
  if (depth != 0) target = viewpoint.GetOrigin() + projection * (viewpoint.GetFocusDistance() / depth);
}
