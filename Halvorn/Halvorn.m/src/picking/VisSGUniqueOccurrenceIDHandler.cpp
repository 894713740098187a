/*
 * Gives occurrence nodes identifiers for drawing and turns identifiers that were read back into
 * pick paths. An identifier joins the node's own number with the place of its observer, so one
 * node has a different identifier for each observer. Push enters nodes in _nodes, and ForEachPath,
 * shared by both path getters, looks them up, climbs to the root and hands each path to the
 * getter's action. _observers and _places run in parallel and must change together.
 */
#include "picking/VisSGUniqueOccurrenceIDHandler.h"

#include <ranges>

#include "System/QORCheck.h"
#include "System/QORHolder.h"
#include "occurrence/VisSGOccurrenceNode.h"
#include "picking/QORGPUPickingRender.h"
#include "picking/QORPickPath.h"
#include "picking/QORPickPathList.h"
#include "reps/QOR3DBagRep.h"
#include "viewpoint/QOR3DViewpoint.h"

using Handler = VisSGUniqueOccurrenceIDHandler;

// Three bits hold the places 0 to 7, which leaves 29 bits for the node's number.
static constexpr uint32_t MaxObservers = 8, ObserverShift = 29;

void Handler::RegisterObserverForCompiledRep(const Observer* observer) {
  const bool alreadyPresent = std::ranges::count(_observers, observer);
  if (!QORCheckTrue(!alreadyPresent)) return;
  // Takes the lowest free place, so the others keep theirs and their identifiers stay valid. If 0,
  // 1 and 2 are taken and 1 is given back, the next observer gets 1, though it stands last in the
  // vector. A ninth observer gets 8, for which GetNodeId returns 0.
  uint32_t place = 0;
  while (std::ranges::count(_places, place)) ++place;
  _observers.push_back(observer);
  _places.push_back(place);
}

void Handler::UnregisterObserverForCompiledRep(const Observer* observer) {
  const auto found = std::ranges::find(_observers, observer);
  if (found == _observers.end()) return;
  // The position is worked out from found, so this has to happen before the observer itself is
  // erased. Nodes pushed for it stay until Remove or Reset.
  _places.erase(_places.begin() + (found - _observers.begin()));
  _observers.erase(found);
}

uint32_t Handler::GetNodeId(const Observer* obs, const VisSGOccurrenceNode* node) const {
  if (!QORCheckPointer(obs) || !QORCheckPointer(node)) return 0;
  const auto found = std::ranges::find(_observers, obs);
  const int obsIndex = found == _observers.end() ? -1 : static_cast<int>(found - _observers.begin());
  if (!QORCheckTrue(obsIndex != -1)) return 0;
  const uint32_t place = _places[static_cast<size_t>(obsIndex)];
  // A node numbered 0 is refused, since at place 0 its identifier would be the 0 that means none.
  if (place >= MaxObservers || node->GetNodeId() == 0) return 0;
  // The number must leave the three highest bits free. Node 5 at place 2 becomes 0x40000005.
  return QORCheckTrue((node->GetNodeId() & 0xE0000000) == 0) ? node->GetNodeId() | place << ObserverShift : 0;
}

uint32_t Handler::Push(const Observer* obs, const VisSGOccurrenceNode* node) {
  if (!QORCheckPointer(obs) || !QORCheckPointer(node) || !QORCheckTrue(node->IsCullable())) return 0;
  const uint32_t id = GetNodeId(obs, node);
  // Pushing the same identifier again replaces the node that was kept for it.
  if (id != 0) _nodes[id] = node;
  return id;
}

void Handler::Remove(uint32_t id) {
  const bool ret = _nodes.erase(id);
  QORCheckTrue(ret);
}

void Handler::Reset() {
  _nodes.clear();
  _observers.clear();
  _places.clear();
}

bool Handler::_GenerateRepList(uint32_t id, std::vector<QORRep*>& reps) const {
  const auto found = _nodes.find(id);
  // Identifiers that have no node, for instance because it was removed after the drawing, end
  // here, and ForEachPath skips them.
  if (found == _nodes.end() || found->second->IsRootNode() || !found->second->GetSGNode()) return false;
  for (const VisSGOccurrenceNode* node = found->second; !node->IsRootNode(); node = node->GetFather())
    reps.push_back(node->GetSGNode());
  return true;
}

// False when it gave up.
bool Handler::ForEachPath(QOR3DViewpoint& viewpoint, const Identifiers& ids, QORPickPathList& paths,
                          Result& result, auto&& action) const {
  const auto fail = [&] { return result = VisGPUIDManager::eFailure, false; };
  // An empty set leaves the result as it came; the other ways of giving up set eFailure.
  if (!QORCheckTrue(ids.size() > 0)) return false;
  // Occurrences of an observer beyond the eighth have no identifier, so the picture can't tell
  // them apart and the whole pick is given up.
  if (std::ranges::any_of(_places, [](uint32_t place) { return place >= MaxObservers; })) return fail();
  // A failure further down can leave the paths of earlier identifiers in the list.
  paths.Reset();
  for (const uint32_t id : ids) {
    std::vector<QORRep*> reps;
    if (!_GenerateRepList(id, reps)) continue;
    if (std::ranges::none_of(reps, &QORRep::GetManipulator)) return fail();
    const QORHolder<QORPickPath> path(new QORPickPath);
    // The reps come from the occurrence upwards, but a path is built from the top: leaf, group,
    // top is pushed as top, group, leaf.
    for (const QORRep* const rep : reps | std::views::reverse) {
      path->Load(rep);
      path->Push();
    }
    path->SetViewpoint(&viewpoint);
    if (!action(*path)) return fail();
  }
  return true;
}

void Handler::GetRepPathFromID(QOR3DViewpoint& viewpoint, const Identifiers& ids, int, int, int, int,
                               bool withBackground, QORPickPathList& paths, Result& result) const {
  const auto add = [&](QORPickPath& path) {
    const int before = paths.GetPathCount();
    // A path that was taken needs a reference of its own, because the holder in ForEachPath gives
    // up its one after the action. The count shows whether it was taken.
    if ((paths += path).GetPathCount() > before) path.AddRef();  // a full list takes none
    return true;
  };
  if (!ForEachPath(viewpoint, ids, paths, result, add)) return;
  // With neither a path nor background the result stays as the caller set it.
  if (paths.GetPathCount() != 0) {
    result = withBackground ? VisGPUIDManager::eHitAndBackground : VisGPUIDManager::eHit;
  } else if (withBackground) {
    result = VisGPUIDManager::eBackground;
  }
}

void Handler::GetGPPickPathFromID(QOR3DViewpoint& viewpoint, const Identifiers& ids, int x, int y,
                                  int halfWidth, int halfHeight, bool withBackground, QORPickPathList& paths,
                                  Result& result) const {
  const auto pick = [&](QORPickPath& path) {
    const QOR3DBagRep* const bag = viewpoint.GetBag();
    if (!QORCheckPointer(bag)) return false;
    // The render gets the list and adds to it what it finds in the window while it draws this one
    // path.
    QORGPUPickingRender render(_support, float(x), float(y), float(halfWidth), float(halfHeight), paths);
    render.DrawPath(path, viewpoint, 0);
    return true;
  };
  if (ForEachPath(viewpoint, ids, paths, result, pick) && withBackground)
    result = VisGPUIDManager::eBackground;
}
