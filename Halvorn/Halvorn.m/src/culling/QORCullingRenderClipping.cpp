// Clipping planes become records around the primitives that they cut; the driver does the cutting.

#include <algorithm>

#include "culling/QORCullingRender.h"
#include "culling/QORDisplayList.h"
#include "filters/QORVisFilter.h"

namespace {

constexpr size_t MaxPlaneSets = 6;
constexpr uint32_t CutsSurfacicReps = 1;  // in the flags of a plane

}  // namespace

// Those of the support.
void QORCullingRender::AddOwnClippingPlanes() {
  if (!_displayList || !_clippingPoints || !_clippingNormals) return;
  VisClipPlaneDesc planes{};
  planes.count = _clippingPlaneCount;
  for (int i = 0; i < planes.count; ++i) {
    std::copy_n(_clippingPoints + 3 * i, 3, planes.points[i]);
    std::copy_n(_clippingNormals + 3 * i, 3, planes.normals[i]);
    planes.flags[i] = _clippingFlag;
  }
  AddClippingPlanes(reinterpret_cast<float*>(&planes));
  _addedOwnPlanes = true;
}

void QORCullingRender::AddClippingPlanes(float* planes) {
  if (!_displayList || !planes) return;
  if (_planeStack.size() == MaxPlaneSets) {
    ++_ignoredPlaneSets;
    return;
  }
  VisClipPlaneDesc merged{};
  std::ranges::fill(merged.runIds, -1);
  if (!_planeStack.empty()) {
    merged = _planeStack.back();
    RecordPlanes(merged, QORDLOpcode::EndClippingPlanes);
  }
  const int outerCount = merged.count;
  QORVisFilter::MergeClippingPlanes(&merged, reinterpret_cast<VisClipPlaneDesc*>(planes));
  _planesCutSurfacicReps = false;
  for (int i = outerCount; i < merged.count; ++i) {
    merged.runIds[i] = _nextPlaneId++;
    _planesCutSurfacicReps |= merged.flags[i] & CutsSurfacicReps;
  }
  _planeStack.push_back(merged);
  RecordPlanes(merged, QORDLOpcode::ClippingPlanes);
}

// Always the set that came last.
void QORCullingRender::RemoveClippingPlanes(float*) {
  if (!_displayList || _planeStack.empty()) return;
  if (_ignoredPlaneSets > 0) {
    --_ignoredPlaneSets;
    return;
  }
  RecordPlanes(_planeStack.back(), QORDLOpcode::EndClippingPlanes);
  _planeStack.pop_back();
  if (_planeStack.empty())
    _planesCutSurfacicReps = false;
  else
    RecordPlanes(_planeStack.back(), QORDLOpcode::ClippingPlanes);
}

void QORCullingRender::RecordPlanes(const VisClipPlaneDesc& planes, int opcode) {
  void* const copy = _displayList->Duplicate(planes);
  if (!_furtive) return _displayList->AddSpecialGeometry(copy, opcode);
  for (const int type : {QORVizFurtiveEdges, QORVizFurtiveElements})
    _displayList->AddSpecialGeometry(type, copy, opcode);
}
