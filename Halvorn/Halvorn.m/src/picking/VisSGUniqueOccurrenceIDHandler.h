#pragma once

#include <cstddef>
#include <unordered_map>
#include <vector>

#include "picking/VisGPUIDManager.h"

class QORPickPath;
class QORPickPathList;
class QORRep;
class VisSGOccurrenceNode;
class VisSGOccurrenceObserver;

// The identifiers under which an engine draws the occurrences of a support's observers, and the way back from
// those to paths. An identifier has the observer's place in its three highest bits; 0 is none.
class QOR_EXPORT VisSGUniqueOccurrenceIDHandler {
 public:
  using Observer = VisSGOccurrenceObserver;
  using Identifiers = VisGPUIDManager::Identifiers;
  using Result = VisGPUIDManager::Result;

  explicit VisSGUniqueOccurrenceIDHandler(const QORSupport& support) : _support(support) {}

  // With more than eight, picks are left to geometry.
  void RegisterObserverForCompiledRep(const Observer* observer);
  void UnregisterObserverForCompiledRep(const Observer* observer);
  const std::vector<const Observer*>& GetObserverForCompiledRep() const { return _observers; }

  uint32_t GetNodeId(const Observer* obs, const VisSGOccurrenceNode* node) const;
  // Remembers the node, until the engine removes it: before it ends.
  uint32_t Push(const Observer* obs, const VisSGOccurrenceNode* node);
  void Remove(uint32_t id);
  void Reset();
  size_t Count() const { return _nodes.size(); }

  // Paths down to the reps, or to what an ordinary pick in the window finds of them. Each needs a rep with a
  // manipulator.
  void GetRepPathFromID(QOR3DViewpoint& viewpoint, const Identifiers& ids, int x, int y, int halfWidth,
                        int halfHeight, bool withBackground, QORPickPathList& paths, Result& result) const;
  void GetGPPickPathFromID(QOR3DViewpoint& viewpoint, const Identifiers& ids, int x, int y, int halfWidth,
                           int halfHeight, bool withBackground, QORPickPathList& paths, Result& result) const;
  // Appends the reps from the occurrence's up to the child of the root.
  bool _GenerateRepList(uint32_t id, std::vector<QORRep*>& reps) const;

 private:
  bool ForEachPath(QOR3DViewpoint& viewpoint, const Identifiers& ids, QORPickPathList& paths, Result& result,
                   auto&& action) const;

  const QORSupport& _support;
  std::unordered_map<uint32_t, const VisSGOccurrenceNode*> _nodes;
  std::vector<const Observer*> _observers;
  std::vector<uint32_t> _places;  // of each observer in its identifiers, while it is registered
};
