#pragma once

#include <atomic>
#include <memory>
#include <utility>
#include <vector>

#include "System/QORHolder.h"
#include "System/QORMutex.h"
#include "filters/QORVisPathEntry.h"
#include "filters/QORVisPathNode.h"
#include "filters/QORVisPathStrategy.h"
#include "filters/l_QORVisFilter.h"
#include "graph/QORRepWeakRef.h"

// The tree of the paths as the application gave them: the keys are its objects.
struct QORVisPathModelNode : QORVisPathNode<QORVisPathModelNode> {
  std::unique_ptr<QORVisPathEntry> entry;
};

// The tree of their reps, which a traversal follows. The keys are the weak references: what takes the place
// of a rep has them.
struct QORVisPathDataNode : QORVisPathNode<QORVisPathDataNode> {
  enum Validity { Valid = 0, RepIsGone = 1, RepHasMoved = 2 };
  Validity GetValidity() const;
  QORVisPathDataNode* FindNext(const QORRep& next) const {
    QORRepWeakRef* const key = QORRepWeakRef::Find(next);
    return key ? FindChild(key) : nullptr;
  }

  QORRep_WR rep;
  QORVisPathEntry* entry = nullptr;
};

// Base of the letters that act on single occurrences: annotations and context filters. It keeps their paths,
// and has a strategy resolve them when a traversal comes to it. A path whose reps aren't there waits for
// them. On the stack of a traversal, a walk of its own stands for the letter and follows the reps. Paths
// change between traversals.
class l_QORVisPathFilter : public l_QORVisFilter {
 public:
  class Walk;

  // With a reference for the caller.
  QORVisPathStrategy* GetStrategy() const { return QORHold(_strategy.get()).release(); }
  // E_FAIL for a path that no added one begins with.
  HRESULT RemovePath(const QORPathElement& path);
  void Clear();
  // Resolves the paths that wait.
  void Initialize();
  // The next traversal resolves those again whose reps died or moved.
  void Update() override;

  // Whether a path may end below the bag that the traversal with this stack comes to next.
  bool ReachesInto(const QORRep& bag, const QORVisFiltersStack& stack) const;

  void Push(QORRepRender& render, QORVisFiltersStack& stack) override;
  void Pop(QORRepRender& render, QORVisFiltersStack& stack) override;
  HRESULT Push(VisSGVisitor& visitor, QORVisFiltersStack& stack) override;
  HRESULT Pop(VisSGVisitor& visitor, QORVisFiltersStack& stack) override;

 protected:
  // Which of two paths with the same reps has them.
  enum Rivals { FirstWins, LastWins };
  // What the paths say of the rep that a traversal comes to.
  enum Place { BelowPaths, Root, BesidePaths, OnPath, Chosen, Invisible, NotPickable };
  enum Search { Found, LeftTree, EndedInTree };

  l_QORVisPathFilter(QORVisPathStrategy& strategy, Rivals rivals);
  ~l_QORVisPathFilter() override;
  // Walks hold the letter. So the host's strategy and objects go at once, on a thread that knew them.
  void Destroy() override { delete this; }

  // Where the entry of a path is or belongs; null for a path without elements. Fill it with Adopt.
  QORVisPathModelNode* MakeModelNode(const QORPathElement& path);
  void Adopt(QORVisPathModelNode& node, std::unique_ptr<QORVisPathEntry> entry);
  // Has the paths that wait resolved by the next traversal.
  void ResolveSoon();
  const QORVisPathList& GetPaths() const { return _all; }
  // Of the paths that wait.
  size_t GetPendingCount() const;
  QORVisPathEntry* GetPending(size_t index) const;
  HRESULT Resolve(const QORPathElement& path, QORRepPath& repPath) const {
    return _strategy->BuildRepPath(repPath, path);
  }
  // Where traversals meet the entry, though the strategy may answer otherwise by now.
  HRESULT GetReps(const QORVisPathEntry& entry, QORRepPath& repPath) const;

  // Looks for an entry that passes the test, along the path from its top.
  Search SearchAlong(const QORPathElement& path, auto&& test) const {
    const QORVisPathModelNode* node = &_model;
    path.InitToTopElement();
    while (QORBaseUnknown* const element = path.NextChildElement()) {
      if (!(node = node->FindChild(element))) return LeftTree;
      if (node->entry && test(*node->entry)) return Found;
    }
    return EndedInTree;
  }

  // The tests of a rep that a traversal comes to, from its place. `isBelowChosen`: below the end of a path.
  virtual int LeavesOut(Place place, bool isBelowChosen, bool picks, VisFilteringEnums& reason) const = 0;
  // Whether visitors pass over what lies beside the paths.
  virtual bool HidesOthersFromVisitors() const { return false; }
  // Around each rep of the paths that a render enters; the entry is null above their ends. What is saved is
  // the walk's.
  virtual void Enter(QORRep& rep, const QORVisPathEntry* entry, QORRender& render,
                     std::vector<int>& saved) const = 0;
  virtual void Leave(const QORVisPathEntry* entry, QORRender& render, std::vector<int>& saved) const = 0;

  void PublishTrees(QORVisPublisher& publisher, const char* dataSection, const char* modelSection) const;

 private:
  // False while reps are missing.
  bool Link(QORVisPathEntry& entry);
  static void CollectInvalid(QORVisPathDataNode& node, std::vector<QORVisPathDataNode*>& invalid);
  static void Detach(QORVisPathDataNode& node, std::vector<QORVisPathEntry*>& entries);
  Walk* FindWalk(const QORVisFiltersStack& stack) const;
  void BeginTraversal(QORVisFiltersStack& stack);
  void EndTraversal(QORVisFiltersStack& stack);

  const QORHolder<QORVisPathStrategy> _strategy;
  const Rivals _rivals;
  QORVisPathModelNode _model;
  QORVisPathDataNode _data;
  QORVisPathList _all{QORVisPathEntry::All};
  QORVisPathList _pending{QORVisPathEntry::Pending};
  // Of several traversals that come at once, the first one resolves the paths, and the others wait.
  mutable QORMutex _mutex;
  std::atomic<bool> _isToResolve = false;
  bool _isResolving = false;
  std::pair<uint64_t, uint64_t> _checkedRevisions;  // of the structure, and of weak references
};
