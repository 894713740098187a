/*
 * Cuts the hits from first on down to those seen in space and leaves earlier ones alone.
 */
#include "picking/QORPickingSubEltsNoOutsideRender.h"

#include "picking/QORPickPathList.h"
#include "viewpoint/QORViewpoint.h"

QORImplementClass(QORPickingSubEltsNoOutsideRender, QORPickingNoOutsideRender);

void QORPickingSubEltsNoOutsideRender::KeepVisible(int first, const std::vector<bool>& isSeen) {
  list<QORPickPath>& hits = _pickPathList.GetPickPathList();
  // Copied before the list is shortened, as the loop below appends or releases these same paths.
  const std::vector<QORPickPath*> found(hits.begin() + first, hits.end());
  while (hits.Size() > first) hits.RemoveAt(hits.Size() - 1);
  for (size_t i = 0; i < found.size(); ++i) {
    if (isSeen[i] && found[i]->GetZBuffer() && found[i]->GetViewpoint()->Is3D()) {
      found[i]->SetAsHidden(0, {});
      hits.AppendItem(found[i]);
    } else {
      found[i]->Release();
    }
  }
}
