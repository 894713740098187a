#pragma once

#include <optional>

#include "Engine/VKLCounters.h"
#include "occurrence/VisSGCounted.h"
#include "occurrence/VisSGOccurrenceGraphBuilder.h"

struct VisSGDrawOrderTable;

struct VisSGPostProcessUpdateContext {
  VisSGPostProcessType type;
  VisSGDrawOrderTable* drawOrder;  // null while it is off
  VisSGNotificationCounters counters;
  bool buildsDrawOrder;
};

// Derives data for occurrences when the client asks. Edits mark its type dirty from their node up to the
// root; _UpdatePostProcess goes down the dirty branches and clears the marks.
class QOR_EXPORT VisSGPostProcessHandler : public VisSGOperationContext, public VisSGCounted {
 public:
  using Node = VisSGOccurrenceNode;
  using Context = VisSGPostProcessUpdateContext;
  enum Applicability : unsigned { AllNodes = 0, OnlyObservable = 1, OnlyCullable = 2, OnlyInner = 4 };

  VisSGPostProcessType GetPPShift() const { return _type; }
  bool Applicable(const Node& node) const;
  virtual void StartUpdate(const Context&) {}
  // Answers whether the node's data may have changed.
  bool UpdatePostProcess(const Context& context, Node& node);
  virtual void EndUpdate(const Context&) {}
  virtual void ErasePostProcess(Node&) {}
  virtual uint64_t GetPostProcessSize() const { return 0; }

  void ActivateCounters(bool on);
  void ResetCounters();
  // Null while they are off.
  const VKL::vPostProcessCounter* GetCounter() const { return _counter ? &*_counter : nullptr; }

 protected:
  VisSGPostProcessHandler(VisSGOccurrenceObserver& observer, VisSGPostProcessType type,
                          unsigned applicability)
      : VisSGOperationContext(observer), _type(type), _applicability(applicability) {}

  virtual bool _UpdatePostProcess(const Context& context, Node& node) = 0;
  void UpdateDirtySons(const Context& context, Node& node);
  void IncrementCounters(bool withWork, bool second = false);

 private:
  std::optional<VKL::vPostProcessCounter> _counter;
  const VisSGPostProcessType _type;
  const unsigned _applicability;
};

// Does what the deferred handler of a kind has put off.
class QOR_EXPORT VisSGDeferredPostProcess : public VisSGPostProcessHandler {
 public:
  VisSGDeferredPostProcess(VisSGOccurrenceObserver& observer, VisSGPostProcessType type,
                           VisSGFeatureType kind)
      : VisSGPostProcessHandler(observer, type, AllNodes), _kind(kind) {}

 protected:
  bool _UpdatePostProcess(const Context& context, Node& node) override;

 private:
  const VisSGFeatureType _kind;
};
