/*
 * Ranks the 3D views among the hits by which covers which.
 */
#include "picking/QORViewOrder.h"

#include <algorithm>

#include "picking/QORPickPath.h"
#include "viewpoint/QORViewpoint.h"

QORViewOrder::QORViewOrder(const list<QORPickPath>& picked) {
  // Backwards, as views drawn later cover earlier ones: hits in A, A, B give B rank 0 and A rank
  // 1. The rank test keeps out duplicates.
  for (int i = picked.Size(); i-- > 0;) {
    const QORViewpoint* const viewpoint = picked[i]->GetViewpoint();
    if (viewpoint && viewpoint->Is3D() && !viewpoint->IsMainDialogViewpoint() &&
        !viewpoint->IsV3DViewpoint() && GetRank(viewpoint) < 0)
      _views.push_back(viewpoint);
  }
}

int QORViewOrder::GetRank(const QORViewpoint* viewpoint) const {
  const auto found = std::ranges::find(_views, viewpoint);
  return found == _views.end() ? -1 : static_cast<int>(found - _views.begin());
}
