/*
 * Walks a scene and sums the bytes that each rep reports, while packed faces and primitives add
 * their triangles through Add.
 */
#include "meshtools/QORVizComputeSceneGraphSizeRender.h"

#include <numeric>

#include "meshtools/QORMeshSize.h"
#include "reps/QOR3DRep.h"

QORImplementClass(QORVizComputeSceneGraphSizeRender, QORRender);

QORVizComputeSceneGraphSizeRender::QORVizComputeSceneGraphSizeRender(const QORSupport& support)
    : QORCountingRender(support) {
  constexpr int AllLevels = -1;
  SetSemanticLevel(AllLevels);
}

QORVizComputeSceneGraphSizeRender::~QORVizComputeSceneGraphSizeRender() = default;

int QORVizComputeSceneGraphSizeRender::DrawRepresentation(QORRep& rep, int mode, void*& data) {
  // Only reps with several parents need remembering. Meeting one again returns before the base
  // class call, so whatever that call would visit is not counted twice either.
  if (rep.GetNbParents() >= 2 && !_shared.insert(&rep).second) return 0;
  constexpr int Everything = 1;
  _bytes += rep.GetSizeInBytes(Everything);
  QORCountingRender::DrawRepresentation(rep, mode, data);
  return 1;
}

void QORVizComputeSceneGraphSizeRender::DrawQORViz3DFace(QORViz3DFace* face) {
  Add(QORMeshSize::Of(face, nullptr));
}

void QORVizComputeSceneGraphSizeRender::DrawVisPrimitive(VisPrimitive& primitive) {
  QORMeshSize size;
  QORMeshSize::Of(primitive, size);
  Add(size);
}

void QORVizComputeSceneGraphSizeRender::Add(const QORMeshSize& size) {
  // The running total is the start value, so strips of 4 and 6 with 5 single triangles raise it by
  // 15.
  _triangles = std::reduce(size.strips.begin(), size.strips.end(), _triangles + size.triangles);
  _triangles = std::reduce(size.fans.begin(), size.fans.end(), _triangles);
}
