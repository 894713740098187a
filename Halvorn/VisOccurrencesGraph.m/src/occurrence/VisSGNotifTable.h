#pragma once

#include <set>

#include "System/QORLargePages.h"
#include "occurrence/IVisSGOccurrenceNotifier.h"
#include "occurrence/vCoalescentAllocator.h"

struct VisSGNotificationCounters;

// The ids of an observer's occurrences, and what its one notifier knows or has yet to hear of each.
class VisSGNotifTable {
 public:
  using Node = VisSGOccurrenceNode;
  using Flags = VisSGOccurrenceModifiedFlags;

  VisSGNotifTable(VisSGOccurrenceObserver& observer, VisSGNotificationCounters& counters)
      : _observer(observer), _counters(counters) {}

  IVisSGOccurrenceNotifier* GetNotifier() const { return _notifier; }
  bool IsAsynchronous() const { return _isAsynchronous; }
  // What the former one has not heard is dropped.
  void SetNotifier(IVisSGOccurrenceNotifier* notifier, bool asynchronous);
  void* GetUserData(const Node& node) const;

  void Announce(Node& node, Flags flags);
  void Withdraw(Node& node);
  void Report(Node& node, Flags flags);
  void ReportResources(VisSGFeatureType kind, unsigned iBegin, unsigned iEnd);
  // Deletions first, then the rest, each by rising id.
  void Dispatch();
  uint64_t GetSizeInBytes() const;

 private:
  struct Entry {
    Node* node = nullptr;
    void* userData = nullptr;
    Flags pending;
    bool isKnown = false;  // to the notifier, or soon
  };

  void Postpone(uint32_t id, Flags flags);
  void Deliver(uint32_t id, Flags flags);
  void FreeID(uint32_t id);

  VisSGOccurrenceObserver& _observer;
  VisSGNotificationCounters& _counters;
  IVisSGOccurrenceNotifier* _notifier = nullptr;
  bool _isAsynchronous = false;
  AllocInjection::vCoalescentAllocator _ids;
  QORLargeVector<Entry> _entries;  // by id
  QORLargeVector<uint32_t> _pendingIds;
  std::set<uint32_t> _pendingMaterials;
};
