#pragma once

#include "System/QORExport.h"
#include "occurrence/VisSGFlags.h"

class VisSGOccurrenceNode;
class VisSGOccurrenceObserver;

// The client of an observer, which tells it of the occurrences that are drawn as a unit: at once, or gathered
// until DispatchNotification. What OnOccurrenceCreated answers comes back with all that follows. Callbacks
// don't edit the scene; they push a deferred task that does. They must not wait for a thread that works
// with scenes: content of linked files arrives while others wait.
class QOR_EXPORT IVisSGOccurrenceNotifier {
 public:
  IVisSGOccurrenceNotifier() = default;
  // A copy knows the observer, but hears nothing from it.
  IVisSGOccurrenceNotifier(const IVisSGOccurrenceNotifier& other) : _observer(other._observer) {}
  IVisSGOccurrenceNotifier& operator=(const IVisSGOccurrenceNotifier& other);
  virtual ~IVisSGOccurrenceNotifier();

  virtual void* OnOccurrenceCreated(VisSGOccurrenceObserver* observer, VisSGOccurrenceNode* node,
                                    const VisSGOccurrenceModifiedFlags& flags) = 0;
  virtual void OnOccurrenceDeleted(VisSGOccurrenceObserver* observer, void* userData) = 0;
  virtual void OnOccurrenceModified(VisSGOccurrenceObserver* observer, VisSGOccurrenceNode* node,
                                    const VisSGOccurrenceModifiedFlags& flags, void* userData) = 0;
  // The materials with ids from `begin` up to, but without, `end`. Id 0 stands for the decals.
  virtual void OnResourcesModified(VisSGOccurrenceObserver* observer, VisSGFeatureType kind, unsigned begin,
                                   unsigned end) = 0;
  virtual void OnOccurrencesDrawOrderModified(VisSGOccurrenceNode*, void*) {}
  // The observer met a rep of a class that never has occurrences. Always told at once.
  virtual void OnRepLeftOut(VisSGOccurrenceObserver*) {}
  virtual void StartTransaction() {}
  virtual void EndTransaction() {}

  // Leaves the former one. Null once the observer has ended.
  void SetObserver(VisSGOccurrenceObserver* observer, bool asynchronous);
  VisSGOccurrenceObserver* GetObserver() const { return _observer; }

 private:
  friend class VisSGNotifTable;
  VisSGOccurrenceObserver* _observer = nullptr;
  bool _isRegistered = false;
};
