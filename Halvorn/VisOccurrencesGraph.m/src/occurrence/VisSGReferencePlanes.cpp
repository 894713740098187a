/*
 * Keeps count of the listed plane occurrences and forces their planes to wireframe while there are
 * more than the limit. AddRefPlaneToList and RemoveRefPlaneFromList change _planes and call
 * Reconsider, which queues planes in _waiting and pushes one task. The task runs
 * SetRefPlaneForceWireframeMode, which goes by the state at that moment, not by the one at
 * queuing.
 */
#include "occurrence/VisSGReferencePlanes.h"

#include <cstdlib>

#include "System/QORGetEnv.h"
#include "occurrence/VisSGOccurrenceObserver.h"
#include "reps/QOR3DReferencePlaneRep.h"

namespace {

size_t GetLimit() {
  constexpr size_t Default = 100;
  static const char* const value = QORGetEnv("VisuNbMaxRefPlane");
  // Read once per process. A text that isn't a number gives 0, and then a single plane is already
  // too many.
  static const size_t limit = value ? std::atoi(value) : Default;
  return limit;
}

struct Task : VisSGObserverDeferedTask {
  explicit Task(VisSGReferencePlanes& planes) : planes(planes) {}
  void Execute() override { planes.SetRefPlaneForceWireframeMode(); }

  VisSGReferencePlanes& planes;
};

}  // namespace

void VisSGReferencePlanes::AddRefPlaneToList(const VisSGOccurrenceNode& node) {
  QOR3DReferencePlaneProperties properties;
  static_cast<QOR3DReferencePlaneRep*>(node.GetSGNode())->GetReferencePlaneProperties(properties);
  if (!properties.GetRenderingProperties().GetWireframeMode()) Reconsider(_planes[&node] = node.GetSGNode());
}

void VisSGReferencePlanes::RemoveRefPlaneFromList(const VisSGOccurrenceNode& node) {
  // A node that isn't listed gives an empty handle, so nothing is reconsidered.
  if (const auto gone = _planes.extract(&node)) Reconsider(gone.mapped());
}

// The plane came or went.
void VisSGReferencePlanes::Reconsider(const QORRep_WR& plane) {
  const bool wereTooMany = std::exchange(_areTooMany, _planes.size() > GetLimit());
  if (!wereTooMany && !_areTooMany) return;
  // A queue that isn't empty has its task pending already, so this test must come before the
  // push_back.
  if (_waiting.empty()) _observer.PushDeferedTask(new Task(*this));
  _waiting.push_back(plane);
  // Crossing the limit concerns all listed planes: with 100 allowed, the 101st queues the whole
  // list, the 102nd only itself.
  if (wereTooMany == _areTooMany) return;
  for (const auto& [node, other] : _planes) _waiting.push_back(other);
}

bool VisSGReferencePlanes::IsListed(QORRep& plane) const {
  const NodesSet* const nodes = _observer.GetOccurrencesNodes(plane);
  return nodes && nodes->Any([&](const VisSGOccurrenceNode& node) { return _planes.contains(&node); });
}

void VisSGReferencePlanes::SetRefPlaneForceWireframeMode() {
  // The queue is emptied first, so that a plane queued during these edits gets a new task.
  for (const QORRep_WR& waiting : std::exchange(_waiting, {})) {
    auto* const plane = static_cast<QOR3DReferencePlaneRep*>(waiting.GiveRep());
    if (!plane) continue;
    QOR3DReferencePlaneProperties properties;
    plane->GetReferencePlaneProperties(properties);
    QOR3DReferencePlaneRenderingProperties rendering = properties.GetRenderingProperties();
    // A plane that lost one occurrence stays forced while another of its occurrences is listed.
    const bool isForced = _areTooMany && IsListed(*plane);
    if (rendering.GetForceWireframeMode() == isForced) continue;
    rendering.SetForceWireframeMode(isForced);
    properties.SetRenderingProperties(rendering);
    plane->SetReferencePlaneProperties(properties);
  }
}
