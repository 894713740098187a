#pragma once

#include <memory>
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

// The tree of their reps, which a traversal follows.
struct QORVisPathDataNode : QORVisPathNode<QORVisPathDataNode> {
  enum Validity { Valid = 0, RepIsGone = 1, RepHasMoved = 2 };
  Validity GetValidity() const;

  QORRep_WR rep;
  QORVisPathEntry* entry = nullptr;
};

// Base of the letters that act on single occurrences: annotations and context filters. It keeps their paths,
// has a strategy resolve them before the next draw, and follows a traversal through their reps. One traversal
// uses it at a time; paths change between traversals.
class l_QORVisPathFilter : public l_QORVisFilter {
 public:
  // With a reference for the caller.
  QORVisPathStrategy* GetStrategy() const { return QORHold(_strategy.get()).release(); }
  // E_FAIL for a path that no added one begins with.
  HRESULT RemovePath(const QORPathElement& path);
  void Clear();
  // Resolves the paths that were added since the last time.
  void Initialize();
  // Resolves those again whose reps died or moved.
  void Update() override;

  // Whether a path may end below the bag that the traversal comes to next.
  bool ReachesInto(const QORRep& bag) const;

  void Push(QORRepRender& render, QORVisFiltersStack& stack) override;
  void Pop(QORRepRender& render, QORVisFiltersStack& stack) override;
  HRESULT Push(VisSGVisitor& visitor, QORVisFiltersStack& stack) override;
  HRESULT Pop(VisSGVisitor& visitor, QORVisFiltersStack& stack) override;

  void FilterRepresentation(QORRep& rep, QORRender& render) override;
  void EndFilterRepresentation(QORRep& rep, QORRender& render) override;
  HRESULT FilterSGNode(IVisSGNode& node, VisSGVisitor& visitor) override;
  HRESULT EndFilterSGNode(IVisSGNode& node, VisSGVisitor& visitor) override;

 protected:
  // Which of two paths with the same reps has them.
  enum Rivals { FirstWins, LastWins };
  // What the paths say of the rep that a traversal comes to.
  enum Place { BelowPaths, Root, BesidePaths, OnPath, Chosen, Invisible, NotPickable };
  enum Search { Found, LeftTree, EndedInTree };

  l_QORVisPathFilter(QORVisPathStrategy& strategy, Rivals rivals);
  ~l_QORVisPathFilter() override;

  // Where the entry of a path is or belongs; null for a path without elements. Fill it with Adopt.
  QORVisPathModelNode* MakeModelNode(const QORPathElement& path);
  void Adopt(QORVisPathModelNode& node, std::unique_ptr<QORVisPathEntry> entry);
  const QORVisPathList& GetPaths() const { return _all; }
  const QORVisPathList& GetPendingPaths() const { return _pending; }
  HRESULT Resolve(const QORPathElement& path, QORRepPath& repPath) const {
    return _strategy->BuildRepPath(repPath, path);
  }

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

  // For the tests of derived letters; the traversal enters this rep next, unless a filter leaves it out.
  Place Meet(QORRep& rep, bool picks);
  // Whether the traversal is below the end of a path.
  bool IsBelowChosen() const { return _steps.back().isBelowChosen; }
  // The node test. With `onlyChosen`, what lies beside the paths is filtered as well.
  HRESULT TestNode(IVisSGNode& node, VisSGVisitor& visitor, bool onlyChosen, int& filtered);
  // Around each rep of the paths that a render enters; the entry is null above their ends.
  virtual void Enter(QORRep& rep, const QORVisPathEntry* entry, QORRender& render) = 0;
  virtual void Leave(const QORVisPathEntry* entry, QORRender& render) = 0;

  void PublishTrees(QORVisPublisher& publisher, const char* dataSection, const char* modelSection) const;

 private:
  class Hook;
  // One for the start of the traversal, and one for each rep that it is in.
  struct Step {
    const QORRep* rep;
    const QORVisPathDataNode* node;  // whose children are looked for; null where no path goes on
    QORRep* detour;                  // the first rep since that node that is on no path
    const QORVisPathDataNode* entered;
    bool isBelowChosen;
  };

  void Link(QORVisPathEntry& entry);
  static void CollectInvalid(QORVisPathDataNode& node, std::vector<QORVisPathDataNode*>& invalid);
  static void Detach(QORVisPathDataNode& node, std::vector<QORVisPathEntry*>& entries);
  void BeginTraversal(QORVisFiltersStack& stack);
  void EndTraversal(QORVisFiltersStack& stack);
  // Both answer the rep's node, if it has one.
  const QORVisPathDataNode* Descend(QORRep& rep);
  const QORVisPathDataNode* Ascend(const QORRep& rep);

  const QORHolder<QORVisPathStrategy> _strategy;
  const Rivals _rivals;
  const QORHolder<Hook> _hook;
  QORVisPathModelNode _model;
  QORVisPathDataNode _data;
  QORVisPathList _all{QORVisPathEntry::All};
  QORVisPathList _pending{QORVisPathEntry::Pending};

  QORMutex _mutex;  // held from Push to Pop
  int _pushCount = 0;
  std::vector<Step> _steps;
  const QORVisPathDataNode* _candidate = nullptr;  // of the rep that was met last
};
