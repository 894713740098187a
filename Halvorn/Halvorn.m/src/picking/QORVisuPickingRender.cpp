/*
 * Asks VisGPUIDManager for hits in each viewpoint before the usual walk through the reps begins.
 * BeginDraw turns its answer into two settings: whether reps are visited at all, and whether the
 * walk ignores compiled reps. Hits from the manager go through a local list into the shared one,
 * under the same limit as those of a walk.
 */
#include "picking/QORVisuPickingRender.h"

#include <algorithm>
#include <cmath>

#include "System/QORCheck.h"
#include "System/QORThreads.h"
#include "picking/QORPickPathList.h"
#include "picking/VisSGUniqueOccurrenceIDHandler.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

QORImplementClass(QORVisuPickingRender, QORPickingRender);

QORVisuPickingRender::QORVisuPickingRender(const QORSupport& support, float x, float y, float dx, float dy,
                                           QORPickPathList& hits)
    : QORPickingRender(support, x, y, dx, dy, hits) {
  const VisSGUniqueOccurrenceIDHandler* const handler = support.GetLetter().GetUniqueOccurrenceIDManager();
  if (!handler) return;
  for (const VisSGOccurrenceObserver* const observer : handler->GetObserverForCompiledRep())
    RegisterObserverForCompiledRep(observer);
}

auto QORVisuPickingRender::PickByIdentifiers(QORViewpoint& viewpoint) -> VisGPUIDManager::Result {
  using Manager = VisGPUIDManager;
  // The manager has no locks.
  if (QORThreads::GetCurrentThread() != QORThreads::GetMainThread()) return Manager::eFailure;
  // Without the handler of occurrence identifiers, or outside a main 3D view, the walk has to do
  // the work.
  if (!QOR3DViewpoint::AsMain(&viewpoint) || !GetSupport()->GetLetter().GetUniqueOccurrenceIDManager())
    return Manager::eFailure;
  constexpr float Far = 1e9f;
  const float window[] = {_pickWindow.x, _pickWindow.y, _pickWindow.dx, _pickWindow.dy};
  Manager* const manager = Manager::GetInstance();
  // Keeps the casts to int below in range; infinite values and NaN fail the comparison, too.
  if (!manager || !std::ranges::all_of(window, [](float value) { return std::abs(value) < Far; }))
    return Manager::eFailure;

  QORPickPathList hits;  // the manager empties its list
  // Only what is left of the limit: with 10 allowed and 4 in the list, 6.
  hits.SetMaxPickLimit(_pickPathList.GetMaxPickLimit() - _pickPathList.GetPathCount());
  Manager::Result result = Manager::eUndefined;
  manager->GPUPick(*GetSupport(), static_cast<QOR3DViewpoint&>(viewpoint), static_cast<int>(window[0]),
                   static_cast<int>(window[1]), static_cast<int>(window[2]), static_cast<int>(window[3]),
                   hits, result);
  // A result still at its initial value means that the manager gave no answer, which counts as a
  // failure.
  if (!QORCheckTrue(result != Manager::eUndefined) || result == Manager::eFailure) return Manager::eFailure;
  for (QORPickPath* const hit : hits.GetPickPathList()) {
    // As in a walk, a full list only takes what is always in front.
    const int count = _pickPathList.GetPathCount();
    // The limit grows by one for each such hit, so that the list can take it.
    if (count >= _pickPathList.GetMaxPickLimit()) {
      if (hit->GetZBuffer()) continue;
      _pickPathList.SetMaxPickLimit(count + 1);
    }
    // The local list goes at the end of this method, so the shared one needs a reference of its
    // own.
    hit->AddRef();
    _pickPathList += hit;
  }
  return result;
}

void QORVisuPickingRender::BeginDraw(QORViewpoint& viewpoint) {
  // Before the base does so: the manager picks in the same viewpoint.
  if (!_dialogMode && !_current_path->GetFurtive() && !_current_path->IsOnTop()) {
    const VisGPUIDManager::Result result = PickByIdentifiers(viewpoint);
    // Set anew for each viewpoint, so a hit in one doesn't stop the walk in the next.
    _visitsReps = result != VisGPUIDManager::eSuccess && result != VisGPUIDManager::eHit;
    // Any answer but a failure covers the compiled reps, so the walk needn't meet them again.
    SetIgnoreCompiledRep(result != VisGPUIDManager::eFailure);
  } else {  // the picture doesn't show these
    _visitsReps = true;
    SetIgnoreCompiledRep(false);
  }
  QORPickingRender::BeginDraw(viewpoint);
}

int QORVisuPickingRender::DrawRepresentation(QORRep& rep, int mode, void*& data) {
  return _visitsReps ? QORPickingRender::DrawRepresentation(rep, mode, data) : 0;
}

int QORVisuPickingRender::EndDrawRepresentation(QORRep& rep, void*& data) {
  // Has to follow the same flag as DrawRepresentation, so that the base doesn't end a rep it
  // hasn't begun.
  return _visitsReps ? QORPickingRender::EndDrawRepresentation(rep, data) : 0;
}
