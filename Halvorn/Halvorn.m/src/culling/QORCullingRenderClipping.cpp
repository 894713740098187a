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
  if (_planeHistory.size() == MaxPlaneSets) {
    ++_ignoredPlaneSets;
    return;
  }
  VisClipPlaneDesc& added = _planeHistory.emplace_back(*reinterpret_cast<VisClipPlaneDesc*>(planes));
  std::ranges::fill(added.runIds, -1);
  if (Cuts(added)) ApplyPlanes(added);
}

bool QORCullingRender::Cuts(const VisClipPlaneDesc& planes) const {
  return !_isUncut || !(planes.flags[0] & VisClipPlaneDesc::SparesUncut);
}

// A plane keeps the number that it gets the first time.
void QORCullingRender::ApplyPlanes(VisClipPlaneDesc& planes) {
  VisClipPlaneDesc merged{};
  std::ranges::fill(merged.runIds, -1);
  if (!_planeStack.empty()) {
    merged = _planeStack.back();
    RecordPlanes(merged, QORDLOpcode::EndClippingPlanes);
  }
  const int outerCount = merged.count;
  QORVisFilter::MergeClippingPlanes(&merged, &planes);
  _planesCutSurfacicReps = false;
  for (int i = outerCount; i < merged.count; ++i) {
    int32_t& id = planes.runIds[i - outerCount];
    if (id < 0) id = _nextPlaneId++;
    merged.runIds[i] = id;
    _planesCutSurfacicReps |= merged.flags[i] & CutsSurfacicReps;
  }
  _planeStack.push_back(merged);
  RecordPlanes(merged, QORDLOpcode::ClippingPlanes);
}

// Always the set that came last.
void QORCullingRender::RemoveClippingPlanes(float*) {
  if (!_displayList || _planeHistory.empty()) return;
  if (_ignoredPlaneSets > 0) {
    --_ignoredPlaneSets;
    return;
  }
  if (Cuts(_planeHistory.back())) EndTopPlanes();
  _planeHistory.pop_back();
}

void QORCullingRender::SetUncutMode(int on) {
  const bool changesPlanes = _displayList && _isUncut != (on != 0) &&
                             std::ranges::any_of(_planeHistory, [](const VisClipPlaneDesc& planes) {
                               return planes.flags[0] & VisClipPlaneDesc::SparesUncut;
                             });
  _isUncut = on != 0;
  if (!changesPlanes) return;
  while (!_planeStack.empty()) EndTopPlanes();
  for (VisClipPlaneDesc& planes : _planeHistory) {
    if (Cuts(planes)) ApplyPlanes(planes);
  }
}

void QORCullingRender::EndTopPlanes() {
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
