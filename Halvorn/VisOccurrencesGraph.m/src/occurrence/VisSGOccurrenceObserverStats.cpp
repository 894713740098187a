// What an observer tells about itself.
#include "System/QORFatalError.h"
#include "occurrence/VisSGNotifTable.h"
#include "occurrence/VisSGOccurrenceFeatureGenericHandler.h"
#include "occurrence/VisSGOccurrenceObserver.h"
#include "occurrence/VisSGPostProcessHandler.h"

using Observer = VisSGOccurrenceObserver;

// Visits a node before its sons, so the recursion goes as deep as the tree. A null root ends it at
// once, which leaves the figures of an observer without a tree at their start values. The action
// must not change the sons being walked.
static void ForEachNode(const Observer::Node* node, auto&& action) {
  if (!node) return;
  action(*node);
  for (const Observer::Node* const son : node->GetSons()) ForEachNode(son, action);
}

void Observer::ActivatePPCounters(bool on) {
  for (const auto& handler : _postProcesses) {
    if (handler) handler->ActivateCounters(on);
  }
}

void Observer::ResetPPCounters() {
  for (const auto& handler : _postProcesses) {
    if (handler) handler->ResetCounters();
  }
}

void Observer::GetPPCounters(std::map<uint32_t, VKL::vPostProcessCounter>& counters) const {
  counters.clear();
  for (const auto& handler : _postProcesses) {
    // A handler without a counter gets no entry, so a missing key is not a count of zero.
    if (handler && handler->GetCounter()) counters[handler->GetPPShift()] = *handler->GetCounter();
  }
}

VKL::vObserverStats Observer::GetObserverStats(VKL::vObserverDebugStatsMode mode) const {
  VKL::vObserverStats stats;
  // Only this mode measures hooks and pools. GetObserverSize and GetUnobservedRepClassNames ask
  // for the graph alone, which spares them the further walk in GetHookSize.
  if (mode == VKL::vObserverDebugStats_All) {
    stats.hookSize = GetHookSize();
    stats.poolsSize = GetPoolsSize();
  }
  const auto add = [](VKL::vObserverStats::Usage& usage, uint64_t bytes) {
    ++usage.count, usage.memory += bytes;
  };
  ForEachNode(GetRootNode(), [&](const Node& node) {
    ++stats.nodeCount;
    stats.nodeMemory += node.GetNodeSize();
    node.ForEachFeature([&](const VisSGOccurrenceFeature& feature) {
      // The size comes from the handler of the feature's kind, which must therefore exist as long
      // as a node holds such a feature.
      add(stats.features[feature.GetFeatureId()], _handlers[feature.GetFeatureId()]->GetFeatureSize(feature));
    });
    for (const VisSGPostProcess* record = node.GetFirstPostProc(); record;
         record = record->GetNextPostProc()) {
      add(stats.postProcesses[record->GetPostProcShift()],
          _postProcesses[record->GetPostProcShift()]->GetPostProcessSize());
    }
    QORRep* const rep = node.GetSGNode();
    // A node that isn't observable, but whose rep is observed, stays in the node count and memory
    // and enters neither class table.
    if (!rep || (!node.IsObservable() && rep->IsObserved())) return;
    stats.unobservedCount += !node.IsObservable();
    ++(node.IsObservable() ? stats.observedClasses
                           : stats.unobservedClasses)[rep->GetMetaObject()->GetMetaName()];
  });
  return stats;
}

uint64_t Observer::GetNbNodes() const {
  uint64_t count = 0;
  ForEachNode(GetRootNode(), [&](const Node&) { ++count; });
  return count;
}

uint64_t Observer::GetObserverSize() const {
  const VKL::vObserverStats stats = GetObserverStats(VKL::vObserverDebugStats_Graph);
  uint64_t size = stats.nodeMemory;
  for (const auto& [kind, usage] : stats.features) size += usage.memory;
  for (const auto& [type, usage] : stats.postProcesses) size += usage.memory;
  return size;
}

uint64_t Observer::GetHookSize() const {
  uint64_t size = 0;
  ForEachNode(GetRootNode(), [&](const Node& node) {
    const NodesSet& nodes = *GetOccurrencesNodes(*node.GetLastKnownSGNode());
    // The nodes of a rep share one set, so only the first adds its size: a rep with three nodes
    // counts once, not three times.
    if (nodes.FirstOccurrence() == &node)
      size += sizeof(VisSGOccurrenceHook) + nodes.getSizeInBytes() - sizeof nodes;
  });
  return size;
}

uint64_t Observer::GetPoolsSize() const {
  // Starts with the observer object itself, so the result isn't zero even without handlers.
  uint64_t size = sizeof *this + m_NotifTable->GetSizeInBytes();
  for (const auto& handler : _handlers) size += handler ? handler->GetHandlerSize() : 0;
  return size;
}

std::map<std::string, uint64_t> Observer::GetUnobservedRepClassNames() const {
  return GetObserverStats(VKL::vObserverDebugStats_Graph).unobservedClasses;
}

void Observer::SanityCheck_Parents() {
  ForEachNode(GetRoot(), [&](const Node& node) {
    QORRep& iRep = *node.GetSGNode();
    QORAssertFatal(IsRepRegistered(iRep));
    const NodesSet& nodes = *GetOccurrencesNodes(iRep);
    // One check per rep is enough, made at its first node. The root has no father to compare with.
    if (node.IsRootNode() || nodes.FirstOccurrence() != &node) return;
    Nodes fatherList;
    RetrieveParentsOccurrencesNodes(*this, iRep, fatherList, true, false);
    std::erase_if(fatherList, [](const Node* father) { return father->IsCullable(); });
    const size_t aliveOccurrencesCount = nodes.AliveInstancesCount();
    // With one parent that occurs twice and another that occurs once, the rep must have 2 + 1 = 3
    // living nodes; cullable fathers are left out beforehand.
    QORAssertFatal(fatherList.size() == aliveOccurrencesCount);
  });
}
