#pragma once

#include <map>
#include <string>

#include "Engine/VKLCounters.h"
#include "System/QORHolder.h"
#include "occurrence/IVisSGOccurrenceNotifier.h"
#include "occurrence/VisSGObserverRepStatusHandler.h"
#include "occurrence/VisSGOccurrenceGraphBuilder.h"

class QORDecalTree;
class VisMatrixPool;
class VisSGClippingCurves;
class VisSGClippingPlanes;
class VisSGClippingSpheres;
class VisSGClippingVolumes;
class VisSGDecalUpdateSubscriber;
class VisSGMaterialUpdateSubscriber;
class VisSGNotifTable;
class VisSGOccurrenceFeatureGenericHandler;
class VisSGPostProcessHandler;
class VisSGReferencePlanes;
struct VisSGDrawOrderTable;

// Runs when the observer's current operation, or its next dispatch, has ended. It may edit the scene, but
// must not wait for a thread that works with scenes: frames wait for it where parts of linked files arrive.
class QOR_EXPORT VisSGObserverDeferedTask {
 public:
  virtual ~VisSGObserverDeferedTask() = default;
  virtual void Execute() = 0;
};

// Keeps a node for each occurrence of a rep, with the features that its client listens to, and tells the
// client what an edit changed. A render that knows it leaves to it what it represents. For the thread that
// edits:
//   auto* const observer = VisSGOccurrenceObserver::CreateObserver(nullptr, false);
//   observer->ListenToAllFeatures();
//   observer->AddOccurrencesObserver(&client, true);
//   observer->RegisterRootRep(root);
// and before each frame
//   observer->UpdatePostProcess();
//   observer->DispatchNotification(&client);
class QOR_EXPORT VisSGOccurrenceObserver : public VisSGOccurrenceGraphBuilder {
 public:
  using Flags = VisSGOccurrenceModifiedFlags;

  // The status handler is copied; null stands for the default one, which follows bodies, tubes, canonical
  // shapes, primitive groups and reference planes, and custom reps only with the environment variable
  // VisSGObserver_3DCustomRep=1. The caller has the one reference.
  static VisSGOccurrenceObserver* CreateObserver(const VisSGObserverRepStatusHandler* statusHandler,
                                                 bool drawOrder);
  virtual uint32_t AddRef() { return ++m_cRef; }
  // At its end it leaves the scene, without telling the notifier.
  virtual uint32_t Release();
  ObserverType GetObserverType() const override { return ObserverType::OccurrenceGraphObserver; }
  // Null for the view of another kind of observer.
  static VisSGOccurrenceObserver* GetFromView(const VisSGOccurrenceHook::ObserverView& view);

  // What to keep; before the root is registered. Asynchronous features follow at the next UpdatePostProcess,
  // as annotations do. Matrices then bring the bounding boxes with them, and attributes tell where reps are
  // that the observer leaves to the renders.
  void ListenToAllFeatures();
  void ListenToMatrixFeature(bool asynchronous);
  void ListenToMaterialFeature(bool asynchronous = true);
  void ListenToAttributesFeature(bool asynchronous = true);
  void ListenToAnnotationFilterFeature();
  void ListenToAnnotationValueFeature();
  void ListenToGeometryFeature();
  void ListenToRenderPropFeature();
  void ListenToTextureMatrixFeature();
  void ListenToFilterFeature();
  void ListenToLayerPriorityFeature();
  // Reps that aren't observed are looked into, or else announced, while nothing is told of edits of what they
  // hold; each option ends the other.
  void AcceptUnobservableAssembly(bool on);
  bool AcceptUnobservableAssembly() const { return _acceptsUnobservable; }
  void NotifyUnobservable(bool on);
  bool IsRaytracing() const { return m_StatusHandler->IsRaytracing(); }

  // The one notifier; it hears nothing of the occurrences that exist already.
  virtual void AddOccurrencesObserver(IVisSGOccurrenceNotifier* iObs, bool asynchronous);
  virtual void RemoveOccurrencesObserver(IVisSGOccurrenceNotifier* notifier);
  virtual bool NotificationsAreAsynchronous() const;
  void DispatchNotification(IVisSGOccurrenceNotifier* notifier);
  void* GetUserData(IVisSGOccurrenceNotifier* notifier, const Node& node) const;

  // Reading. The root is that of the tree with all pending edges.
  Node* GetRoot();
  // Finds what applies to the node of these kinds, and answers which were found.
  VisSGFeatureFlags GetOccurrenceFeatures(const Node* node, const Flags& modified,
                                          VisSGLeafFeatures& features) const;
  bool IsEdgeRegistered(const Node* father, QORRep& rep) const {
    return RetrieveMatchingOccurrenceNode(*this, rep, father);
  }
  VisSGOccurrenceFeatureGenericHandler* GetFeatureHandler(VisSGFeatureType kind) const;
  VisSGPostProcessHandler* GetPostProcessHandler(unsigned type) const;
  VisMatrixPool* GetMatrixPool() const;
  VisSGMaterialUpdateSubscriber* GetMaterialUpdateSubscriber() const { return _materials.get(); }
  VisSGDecalUpdateSubscriber* GetDecalUpdateSubscriber() const { return _decals.get(); }
  QORDecalTree* GetDecalTree() const { return _decalTree.get(); }
  VisSGClippingPlanes* GetClippingPlanes() const { return _planes.get(); }
  VisSGClippingSpheres* GetClippingSpheres() const { return _spheres.get(); }
  VisSGClippingVolumes* GetClippingVolumes() const { return _volumes.get(); }
  VisSGClippingCurves* GetClippingCurves() const { return _curves.get(); }

  // 0 while it is off; else 2 + 2 × the node's position as of the last update, and 1 more for a second pass.
  void ActivateDrawOrder(bool on);
  bool IsDrawOrderActivated() const { return _drawOrder != nullptr; }
  uint32_t getDrawOrder(const Node* node, bool secondPass) const;

  // Catching up with the edits.
  void UpdatePostProcess(const VisSGPostProcessFlags& types);
  void UpdatePostProcess() { UpdatePostProcess(AllPostProcessesFlags()); }
  // Has the next update visit all nodes.
  void ForcePPUpdate(VisSGPostProcessType type);
  VisSGPostProcessFlags AllPostProcessesFlags() const override { return ~VisSGPostProcessFlags(); }
  static VisSGFeatureFlags AllFeaturesFlags() { return ~VisSGFeatureFlags(); }
  // Takes it over.
  void PushDeferedTask(VisSGObserverDeferedTask* task);
  void FlushDeferredTasks() override;
  // For a caller that holds frames up, and ends the rep once they go on: its observers let go of it now.
  // Only one that would tell its notifier at once that its root ends waits for the end.
  static void LeaveRep(QORRep& rep);

  // For reps and handlers.
  void FeatureModified(QORRep& rep, const VisSGOccurrenceUpdateData& change) override;
  // Of all announced occurrences at or below the node.
  void SendUpdateNotification(Node& node, const Flags& flags);
  void SendUpdateNotificationOnTerminalNode(Node& node, const Flags& flags);
  void SendUpdateNotificationOnLeaf(VisSGOccurrenceLeaf& leaf, const Flags& flags) {
    SendUpdateNotificationOnTerminalNode(leaf, flags);
  }
  void SendResourceUpdateNotification(VisSGFeatureType kind, unsigned begin, unsigned end);
  void DrawOrderOccurrenceNotification(Node& node);

  // Figures and checks.
  void ActivatePPCounters(bool on);
  void ResetPPCounters();
  void GetPPCounters(std::map<uint32_t, VKL::vPostProcessCounter>& counters) const;
  VKL::vObserverStats GetObserverStats(VKL::vObserverDebugStatsMode mode) const;
  uint64_t GetNbNodes() const;
  uint64_t GetObserverSize() const;
  uint64_t GetHookSize() const;
  uint64_t GetPoolsSize() const;
  std::map<std::string, uint64_t> GetUnobservedRepClassNames() const;
  // Ends the process unless each rep occurs once below each occurrence of its parents.
  void SanityCheck_Parents();

 private:
  friend class VisSGGraphOperation;
  class Busy;

  VisSGOccurrenceObserver(const VisSGObserverRepStatusHandler* statusHandler, bool drawOrder);
  ~VisSGOccurrenceObserver() override;
  // Both take over the reference.
  void _AddHandler(VisSGOccurrenceFeatureGenericHandler* handler);
  void _AddPostProcess(VisSGPostProcessHandler* handler, VisSGFeatureFlags triggers);

  void UpdateFeatures(QORRep& rep, const VisSGOccurrenceUpdateData& change, const NodesSet& nodes);
  VisSGOccurrenceBag* RegisterRep_Internal(QORRep& rep, Node* father, Flags inherited) override;
  void CreateBranch(QORRep& rep, VisSGOccurrenceBag* father, Flags inherited);
  void CreateSons(VisSGOccurrenceBag& bag, Flags inherited);
  Node& CreateOccurrenceNode(QORRep& rep, VisSGOccurrenceBag* father, Node::NodeType type, bool observable);
  Flags CreateFeatures(Node& node);
  VisSGOccurrenceBag& ClearOccurrencesNotificationsAndConvertToBag(Node& node, Flags inherited);
  void BranchResurrected(Node& top) override;
  void ChildRemoved(QORRep& parent, QORRep& child) override;
  void DeleteOccurrenceNotification(Node& node) override;
  void CleanupOccurrenceNode(Node& node) override;
  void DestroyNode(Node* ioNode) override { ioNode->Destroy(AllocationTable()); }
  VisSGParentingOperation CreateParentingOperation(QORRep* parent, QORRep* child) override {
    return {*this, parent, child};
  }
  VisSGUnparentingOperation CreateUnparentingOperation(QORRep* parent, QORRep* child) override {
    return {*this, parent, child};
  }
  VisSGRegistrationContext CreateRegistrationContext(QORRep* rep) override { return {*this, rep}; }
  VisSGUnregistrationContext CreateUnregistrationContext(QORRep* rep) override { return {*this, rep}; }

  uint32_t m_cRef = 1;
  int _operationDepth = 0;  // tasks wait while it isn't 0
  bool _acceptsUnobservable = false;
  bool _notifiesUnobservable = false;
  const bool _hasDefaultStatus;
  std::vector<std::unique_ptr<VisSGObserverDeferedTask>> _tasks;
  std::unique_ptr<VisSGObserverRepStatusHandler> m_StatusHandler;
  std::unique_ptr<VisSGNotifTable> m_NotifTable;
  std::unique_ptr<VisSGReferencePlanes> _referencePlanes;
  std::unique_ptr<VisSGDrawOrderTable> _drawOrder;
  QORHolder<QORDecalTree> _decalTree;
  QORHolder<VisSGMaterialUpdateSubscriber> _materials;
  QORHolder<VisSGDecalUpdateSubscriber> _decals;
  QORHolder<VisSGClippingPlanes> _planes;
  QORHolder<VisSGClippingSpheres> _spheres;
  QORHolder<VisSGClippingVolumes> _volumes;
  QORHolder<VisSGClippingCurves> _curves;
  QORHolder<VisSGOccurrenceFeatureGenericHandler> _handlers[VisSGFeature_None];
  QORHolder<VisSGPostProcessHandler> _postProcesses[VisSGPostProcess_Count];
  VisSGFeatureFlags _triggers[VisSGPostProcess_Count];  // the kinds whose change gives it work
};
