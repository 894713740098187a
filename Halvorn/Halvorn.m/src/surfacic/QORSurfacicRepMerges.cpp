// The few primitives that a surfacic rep may have for drawing, in place of its many.
#include "graph/QORSupportTypes.h"
#include "primitives/QOR3DIndexedLineGP.h"
#include "render/QORRender.h"
#include "silhouettes/QOROutlineBuilder.h"
#include "surfacic/QORSurfacicRepExtras.h"
#include "surfacic/QORVizMergedEdges.h"
#include "surfacic/QORVizMergedFaces.h"

HRESULT QORSurfacicRep::RenderVBO_UpdateFaces(QORRender& render) {
  // Earlier merged faces go before the first check, so each E_FAIL below leaves none behind.
  if (_extras) _extras->mergedFaces.clear();
  if (HasGeomFaceMaterials()) return E_FAIL;
  // Collected here and moved in only when every group has its face. One group that cannot be
  // filled gives up all of them, so the body is never drawn with part of its faces merged.
  std::vector<Extras::MergedFace> merged;
  for (const QORVizFaceGroup& group : QORVizBuildFaceVBO(*_faces, render.ViewMode(QORViewMaterials) != 0)) {
    merged.push_back({QORHolder<QOR3DFaceGP>(QORVizFillFaceVBO(group)), group.attributes});
    if (!merged.back().face) return E_FAIL;
  }
  if (merged.empty()) return E_FAIL;
  NeedExtras().mergedFaces = std::move(merged);
  return S_OK;
}

HRESULT QORSurfacicRep::MergeLines(const QORGeomGPSet* set, bool sameAttribute) {
  if (_extras) _extras->mergedLines.erase(set);
  // A check that yields 0 leaves the holder null, and the set then has no entry in the map, as the
  // old one was erased above.
  QORHolder<QORGraphicPrimitive> merged(
      QORVizCheckEdgeGPSetForVBO(set, sameAttribute) != 0 ? QORVizCollectGPSetItems(*set) : nullptr);
  if (!merged) return E_FAIL;
  NeedExtras().mergedLines[set] = std::move(merged);
  return S_OK;
}

HRESULT QORSurfacicRep::RenderVBO_UpdateEdgeOneGAForAll(QORGeomType type) {
  QORGeomGPSet* const set = FindSet(type);
  return set && !Place{set}.HasOwnAttributes() ? MergeLines(set, false) : E_FAIL;
}

HRESULT QORSurfacicRep::RenderVBO_UpdateEdgeOneGAPreEdge(QORGeomType type) {
  return MergeLines(FindSet(type), true);
}

HRESULT QORSurfacicRep::RenderVBO_UpdateDMUEdge() {
  return MergeLines(_edges.get(), true);
}

void QORSurfacicRep::DropDerived(bool isOtherShape) {
  QOR3DGeomRep::DropDerived(isOtherShape);
  _dominantFace = NotComputed;
  if (!_extras) return;
  // For the same shape the outline builder keeps its faces. The merged primitives are dropped in
  // either case.
  if (isOtherShape && _extras->outlineBuilder) _extras->outlineBuilder->DropFaces();
  _extras->mergedFaces.clear();
  _extras->mergedLines.clear();
}
