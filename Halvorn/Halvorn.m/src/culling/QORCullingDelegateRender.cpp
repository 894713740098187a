/*
 * Draws primitives as ranges of buffers shared by a whole rep. SetDrawInformation comes first,
 * then PrepareGPMaps selects the ranges for one kind of primitive, and the draw methods take the
 * range at the current primitive index, from the LOD map while the LOD flag is set. If the index
 * lies beyond the map, Begin answers null and the primitive takes the ordinary way.
 */
#include "culling/QORCullingDelegateRender.h"

#include "base/QORVizMetaClass.h"
#include "drawinfo/vDrawInformation.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "primitives/QOR3DPlanarFaceGP.h"
#include "shapes/QOR3DCurvedPipeGP.h"
#include "shapes/QOR3DCylinderGP.h"

QORCullingDelegateRender::QORCullingDelegateRender(QORRender& owner) : QORDelegateRender(owner) {}

void QORCullingDelegateRender::Clean(const QORSupport&) {
  SetDrawInformation(nullptr);
}

void QORCullingDelegateRender::SetDrawInformation(const vDrawInformation* information) {
  _drawInformation = information;
  // The maps point into the former draw information, so they must not outlive it here.
  _map = _lodMap = {};
}

int QORCullingDelegateRender::PrepareGPMaps(unsigned kind, unsigned count, unsigned lodCount) {
  _map = _lodMap = {};
  const vIndexBufferRange* ranges = nullptr;
  // A map with fewer ranges than primitives is refused, since the index of a primitive is also
  // that of its range.
  if (count == 0 || !_drawInformation || _drawInformation->GetGPMap(kind, ranges, _map.second) < count)
    return 0;
  _map.ranges = {ranges, count};
  if (_drawInformation->GetLODGPMap(kind, ranges, _lodMap.second) < lodCount) return 0;
  _lodMap.ranges = {ranges, lodCount};
  return 1;
}

const vIndexBufferRange* QORCullingDelegateRender::Begin() {
  const auto ranges = (_lodFlag ? _lodMap : _map).ranges;
  // This also covers missing draw information: the maps are empty then, so the pointer below is
  // never used while null.
  if (_gpIndex >= ranges.size()) return nullptr;
  _owner.SetVertexAssembly(_drawInformation->GetVertexAssembly(ranges[_gpIndex].assembly));
  return &ranges[_gpIndex];
}

bool QORCullingDelegateRender::Push(QORGraphicPrimitive& gp, const QORVizMetaClass& kind) {
  const vIndexBufferRange* const range = Begin();
  if (range) _owner.PushDrawWithGP(*range, gp, kind);
  return range;
}

bool QORCullingDelegateRender::PushFace(QORGraphicPrimitive& gp) {
  // The second ranges run parallel to the first ones, under the same index, and may be missing
  // altogether.
  const vIndexBufferRange *const first = Begin(), *const seconds = (_lodFlag ? _lodMap : _map).second;
  if (!first) return false;
  for (const vIndexBufferRange* const range : {first, seconds ? seconds + _gpIndex : nullptr}) {
    // An empty range is passed over but still counts as found, so a face with nothing to draw
    // doesn't fall back to the ordinary way.
    if (range && range->count != 0) _owner.PushDrawWithGP(*range, gp, QORVizMetaFace);
  }
  return true;
}

void QORCullingDelegateRender::Draw3DMarker(QOR3DMarkerGP& gp) {
  const vIndexBufferRange* const range = Begin();
  if (!range) return QORDelegateRender::Draw3DMarker(gp);
  // The symbol type has to reach the owner before the draw is pushed.
  _owner.SetPointTypeAttribute(gp.GetSymbolType());
  _owner.PushDrawWithGP(*range, gp, QORVizMetaPoint);
}

void QORCullingDelegateRender::Draw3DLine(QOR3DLineGP& gp) {
  SetCurrentAttribute(_owner.GetCurrentAttribute());
  if (!Push(gp, QORVizMetaCurve)) _owner.Draw3DLine(gp);
}

void QORCullingDelegateRender::Draw3DEdge(QOR3DEdgeGP& gp) {
  if (!Push(gp, QORVizMetaEdge)) QORDelegateRender::Draw3DEdge(gp);
}

void QORCullingDelegateRender::Draw3DFace(QOR3DFaceGP& gp) {
  if (!PushFace(gp)) QORDelegateRender::Draw3DFace(gp);
}

void QORCullingDelegateRender::Draw3DPlanarFace(QOR3DPlanarFaceGP& gp) {
  if (!PushFace(gp)) QORDelegateRender::Draw3DPlanarFace(gp);
}

void QORCullingDelegateRender::Draw3DCylinder(QOR3DCylinderGP& gp, int facing) {
  // The facing matters just for the ordinary way; a range is pushed without it.
  if (!PushFace(gp)) QORDelegateRender::Draw3DCylinder(gp, facing);
}

void QORCullingDelegateRender::Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) {
  if (!PushFace(gp)) QORDelegateRender::Draw3DCurvedPipe(gp);
}
