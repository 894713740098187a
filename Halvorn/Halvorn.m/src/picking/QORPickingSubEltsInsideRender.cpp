/*
 * Marks the paths from first on as hidden or shown; isSeen counts from first, so path first + 2
 * reads isSeen[2].
 */
#include "picking/QORPickingSubEltsInsideRender.h"

#include "picking/QORPickPathList.h"
#include "viewpoint/QORViewpoint.h"

QORImplementClass(QORPickingSubEltsInsideRender, QORPickingInsideRender);

void QORPickingSubEltsInsideRender::KeepVisible(int first, const std::vector<bool>& isSeen) {
  const list<QORPickPath>& hits = _pickPathList.GetPickPathList();
  for (int i = first; i < hits.Size(); ++i) {
    // Without depth, or in a flat viewpoint, a path counts as shown.
    const bool mayBeHidden = hits[i]->GetZBuffer() && hits[i]->GetViewpoint()->Is3D();
    hits[i]->SetAsHidden(mayBeHidden && !isSeen[size_t(i - first)], {});
  }
}
