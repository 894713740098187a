#include "picking/QORPickPathAdjacency.h"

#include <algorithm>
#include <span>

#include "graph/QORRep.h"
#include "mesh/QORViz3DEdge.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORVizVertexBufferRep.h"
#include "picking/QORPickPathList.h"
#include "primitives/QOR3DEdgeGP.h"

namespace {

bool Bounds(const QORGraphicPrimitive& edge, const QORGraphicPrimitive* face) {
  if (!edge.GetMetaObject()->IsAKindOf(QOR3DEdgeGP::MetaObject())) return false;
  QOR3DBoundingGP *first, *second;
  static_cast<const QOR3DEdgeGP&>(edge).GetBoundingGPs(&first, &second);
  return face == first || face == second;
}

bool Bounds(const QORVizPrimitive* edge, QORVizPrimitive* primitive) {
  auto* const face = dynamic_cast<QORViz3DFace*>(primitive);
  unsigned count = 0;
  QORViz3DEdge** edges = nullptr;
  if (!face || FAILED(face->GetBorderEdges(count, edges)) || !edges) return false;
  return std::ranges::any_of(std::span(edges, count),
                             [edge](const QORViz3DEdge* own) { return own == edge; });
}

}  // namespace

bool CheckForContiguity(QORPickPath* a, QORPickPath* b) {
  if (!a || !b || a->Size() != b->Size()) return false;
  for (int i = 0; i < a->Size(); ++i) {
    if ((*a)[i] != (*b)[i]) return false;
  }
  QORRep* const leaf = (*a)[a->Size() - 1];
  if (!leaf) return false;
  const int i = a->GetCurrentSubElement(), j = b->GetCurrentSubElement();
  if (const auto* const body = QORSysDynamicCast<QORVizVertexBufferRep>(leaf)) {
    QORVizPrimitive* const first = i < 0 ? nullptr : body->RetrievePrimitiveFromDrawingIndex(i);
    QORVizPrimitive* const second = j < 0 ? nullptr : body->RetrievePrimitiveFromDrawingIndex(j);
    return first && second && (Bounds(first, second) || Bounds(second, first));
  }
  const QORGraphicPrimitive* const first = leaf->GetGeomElement(i);
  const QORGraphicPrimitive* const second = leaf->GetGeomElement(j);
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
