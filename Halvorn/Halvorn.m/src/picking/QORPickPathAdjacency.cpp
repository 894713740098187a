#include "picking/QORPickPathAdjacency.h"

#include "graph/QORRep.h"
#include "picking/QORPickPathList.h"
#include "primitives/QOR3DEdgeGP.h"

namespace {

bool Bounds(const QORGraphicPrimitive& edge, const QORGraphicPrimitive* face) {
  if (!edge.GetMetaObject()->IsAKindOf(QOR3DEdgeGP::MetaObject())) return false;
  QOR3DBoundingGP *first, *second;
  static_cast<const QOR3DEdgeGP&>(edge).GetBoundingGPs(&first, &second);
  return face == first || face == second;
}

}  // namespace

bool CheckForContiguity(QORPickPath* a, QORPickPath* b) {
  if (!a || !b || a->Size() != b->Size()) return false;
  for (int i = 0; i < a->Size(); ++i) {
    if ((*a)[i] != (*b)[i]) return false;
  }
  QORRep* const leaf = (*a)[a->Size() - 1];
  if (!leaf) return false;
  const QORGraphicPrimitive* const first = leaf->GetGeomElement(a->GetCurrentSubElement());
  const QORGraphicPrimitive* const second = leaf->GetGeomElement(b->GetCurrentSubElement());
  return first && second && (Bounds(*first, second) || Bounds(*second, first));
}

HRESULT ComputeRepPathesAdjacency(QORPickPathList& paths, const QORRawColl<int>& seeds,
                                  const QORRawColl<int>& candidates, QORRawColl<int>& result) {
  if (candidates.Size() == 0) return S_OK;
  QORRawColl<int> waiting = candidates;
  result = seeds;
  if (paths.GetPathCount() < seeds.Size() + candidates.Size()) return E_FAIL;
  const list<QORPickPath>& hits = paths.GetPickPathList();
  for (int i = 1; i <= result.Size(); ++i) {
    for (int j = 1; j <= waiting.Size();) {
      if (CheckForContiguity(hits[result[i]], hits[waiting[j]])) {
        result.Append(waiting[j]);
        waiting.RemovePosition(j);
      } else {
        ++j;
      }
    }
  }
  return S_OK;
}
