#pragma once

#include "occurrence/VisSGCounted.h"
#include "occurrence/VisSGOccurrenceHook.h"
#include "occurrence/VisSGOperationContext.h"

// Keeps one kind of feature for an observer. A derived class says in _CreateFeature what a rep makes of what
// applies to its father. Edits go through the same rule, from the edited node down, so an occurrence is
// always what a new observer would make it. A deferred handler only marks the node, for its post-process.
class QOR_EXPORT VisSGOccurrenceFeatureGenericHandler : public VisSGOperationContext, public VisSGCounted {
 public:
  using Node = VisSGOccurrenceNode;
  using Feature = VisSGOccurrenceFeature;
  using Flags = VisSGOccurrenceModifiedFlags;
  enum CreationCondition : unsigned { Always = 0, OnlyObserved = 1, OnlyTerminal = 2 };
  enum Timing { Immediate, Deferred };

  VisSGFeatureType GetFeatureId() const { return _kind; }
  // Null where the node needs none.
  Feature* CreateFeature(QORRep& rep, Node* father, bool observed, bool terminal);
  virtual void UpdateFeature(const VisSGOccurrenceUpdateData& change, QORRep& rep);
  virtual void EraseFeature(Node& node);
  // Does what it has put off until the client asks.
  virtual void CatchUp() {}
  virtual uint64_t GetFeatureSize(const Feature& feature) const = 0;
  virtual uint64_t GetHandlerSize() const { return sizeof *this; }

  // Gives a new node its feature.
  void Equip(Node& node);
  // Works out anew the node and, if that changed anything, all below it, and tells the notifier. Answers
  // whether the nodes below were visited.
  bool Update(Node& node);
  // All of them, silently.
  void RefreshBranch(Node& node);

 protected:
  VisSGOccurrenceFeatureGenericHandler(VisSGOccurrenceObserver& observer, VisSGFeatureType kind,
                                       unsigned conditions, Timing timing = Immediate)
      : VisSGOperationContext(observer), _kind(kind), _conditions(conditions), _timing(timing) {}

  virtual Feature* _CreateFeature(QORRep& rep, Node* father, bool observed, bool terminal) = 0;
  virtual void DestroyFeature(Feature& feature) = 0;
  // Replaces the node's feature. False promises that what applies to it is the same.
  virtual bool Refresh(Node& node);
  // The node has, or has not, got its feature.
  virtual void Settled(Node&) {}
  // Tells of a branch that is up to date.
  virtual void Notify(Node& top);
  // The alive ones.
  void ForEachOccurrence(QORRep& rep, auto&& action) {
    for (Node* const node : GetOccurrences(rep)) {
      if (!node->IsMarkedForDeletion()) action(*node);
    }
  }
  bool Serves(const Node& node) const;

 private:
  const NodesSet& GetOccurrences(QORRep& rep) const;
  Feature* CreateFor(Node& node);

  const VisSGFeatureType _kind;
  const unsigned _conditions;
  const Timing _timing;
};

// The handler of a kind that has one class of features.
template <class Own>
class VisSGHandlerOf : public VisSGOccurrenceFeatureGenericHandler {
 public:
  uint64_t GetFeatureSize(const Feature&) const override { return sizeof(Own); }

 protected:
  VisSGHandlerOf(VisSGOccurrenceObserver& observer, unsigned conditions, Timing timing = Immediate)
      : VisSGOccurrenceFeatureGenericHandler(observer, Own::FeatureId, conditions, timing) {}
  void DestroyFeature(Feature& feature) override { static_cast<Own&>(feature).Destroy(GetObserver()); }
};
