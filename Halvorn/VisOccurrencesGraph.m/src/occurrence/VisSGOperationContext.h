/*
 * Scopes that bracket work on an observer, so that its deferred tasks run at the end and not in
 * the middle. A graph operation also raises the observer's depth while it lives: with one nested
 * in another the depth goes 1, 2, 1, 0, and tasks wait for the 0. The structs at the end only
 * supply the words and reps for the dump label.
 */
#pragma once

#include "System/QORExport.h"

class QORRep;
class VisSGOccurrenceObserver;

// Works for an observer, whose deferred tasks run when it ends, unless another operation is still under way.
class QOR_EXPORT VisSGOperationContext {
 public:
  explicit VisSGOperationContext(VisSGOccurrenceObserver& observer) : _observer(observer) {}
  // A copy would lower the depth a second time when it ends.
  VisSGOperationContext(const VisSGOperationContext&) = delete;
  VisSGOperationContext& operator=(const VisSGOperationContext&) = delete;
  virtual ~VisSGOperationContext();

  VisSGOccurrenceObserver& GetObserver() const { return _observer; }

 private:
  // Not owned; the observer must outlive the scope, whose destructor still uses it.
  VisSGOccurrenceObserver& _observer;
};

// One change to the tree, which is dumped afterwards when that is switched on.
class QOR_EXPORT VisSGGraphOperation : public VisSGOperationContext {
 public:
  ~VisSGGraphOperation() override;

 protected:
  VisSGGraphOperation(VisSGOccurrenceObserver& observer, const char* verb, const QORRep* rep,
                      const char* preposition = nullptr, const QORRep* parent = nullptr);

 private:
  // Kept as bare pointers, so the texts must outlive the operation, as string literals do.
  const char *_verb, *_preposition;
  const QORRep *_rep, *_parent;
};

struct VisSGParentingOperation : VisSGGraphOperation {
  // Not explicit, so that the observer can return the operation from a braced list, built in place
  // without a copy.
  VisSGParentingOperation(VisSGOccurrenceObserver& observer, QORRep* parent, QORRep* child)
      : VisSGGraphOperation(observer, "Add", child, "to", parent) {}
};

struct VisSGUnparentingOperation : VisSGGraphOperation {
  VisSGUnparentingOperation(VisSGOccurrenceObserver& observer, QORRep* parent, QORRep* child)
      : VisSGGraphOperation(observer, "Remove", child, "from", parent) {}
};

struct VisSGRegistrationContext : VisSGGraphOperation {
  VisSGRegistrationContext(VisSGOccurrenceObserver& observer, QORRep* rep)
      : VisSGGraphOperation(observer, "Register", rep) {}
};

struct VisSGUnregistrationContext : VisSGGraphOperation {
  VisSGUnregistrationContext(VisSGOccurrenceObserver& observer, QORRep* rep)
      : VisSGGraphOperation(observer, "Unregister", rep) {}
};
