#pragma once

#include "graph/QORRep.h"
#include "occurrence/VisSGOccurrenceHook.h"

// Base of everything that mirrors a scene graph. From RegisterRootRep on, every rep below the root carries a
// hook with a view of this observer, and reports its changes, new and removed edges and its end.
class QOR_EXPORT VisSGObserver {
 public:
  enum class ObserverType { OccurrenceGraphObserver = 0, Other = 3 };

  VisSGObserver() = default;
  VisSGObserver(const VisSGObserver&) = delete;
  VisSGObserver& operator=(const VisSGObserver&) = delete;
  virtual ~VisSGObserver() = default;

  virtual void RegisterSceneGraphEdge(QORRep& parent, QORRep& child) = 0;
  virtual void UnregisterSceneGraphEdge(QORRep& parent, QORRep& child) = 0;
  // The children may stand in another order than that in which their edges were registered.
  virtual void ChildrenReordered(QORRep&) {}
  virtual void FeatureModified(QORRep& rep, const VisSGOccurrenceUpdateData& change) = 0;
  virtual void RegisterRootRep(QORRep& rep);
  virtual void UnregisterRep(QORRep& rep);
  virtual void DetachFromSceneGraph();
  virtual ObserverType GetObserverType() const { return ObserverType::Other; }
  virtual bool SanityCheck() const { return true; }

  void RegisterRep(QORRep& rep) { RegisterRootRep(rep); }
  QORRep* GetRootRep() const { return rootRep_; }
  bool HasRootRep() const { return rootRep_; }
  QORRep& GetRootRepRef() const;
  bool IsRootRepObservable() const { return GetRootRepRef().IsObservable(); }
  void SetRootRep(QORRep* rep) { rootRep_ = rep; }

  // How new views start.
  bool IsObservableByDefault() const { return _observableByDefault; }
  void SetIsObservableByDefault(bool observable) { _observableByDefault = observable; }

  // Hooks of single reps and of whole trees.
  VisSGOccurrenceHook* CreateHookAndAttach(QORRep& rep);
  void DetachAndDeleteHook(QORRep& rep);
  void DetachHook(QORRep& rep);
  void AddObserverToRepRecursively(QORRep& rep);
  void RemoveObserverFromRepRecursively(QORRep& rep);
  static void DeleteRepHook(QORRep& rep);
  VisSGOccurrenceHook::ObserverView* GetObserverView(QORRep& rep) const;
  // All children, also those that a lower semantic level would leave out.
  static list<QORRep>* GetChildren(QORRep& rep);
  static void ForEachChild(QORRep& rep, auto&& action) {
    const list<QORRep>* const children = GetChildren(rep);
    for (int i = 0; QORRep* const child = children ? (*children)[i] : nullptr; ++i) action(*child);
  }
  // Null when the view's observer is of another type.
  static VisSGObserver* GetObserverOfTypeImpl(const VisSGOccurrenceHook::ObserverView& view,
                                              ObserverType type) {
    return view.GetObserver() && view.GetObserver()->GetObserverType() == type ? view.GetObserver() : nullptr;
  }

 private:
  QORRep* rootRep_ = nullptr;
  bool _observableByDefault = true;
};
