#pragma once

#include <atomic>
#include <cstdint>

#include "base/QORVizAllocator.h"
#include "graph/QORGraphicAttributeSet.h"
#include "occurrence/NodesSet.h"

class QORRep;
class QORVisFilter;
class VisSGObserver;

// The parameter of a change of geometry; any other value says only that it changed.
enum VisSGGeometryUpdate : uint32_t {
  VisSGGeometry_Changed = 1,
  VisSGGeometry_TCInvalid = 2,
  VisSGGeometry_TCValid = 3,
  VisSGGeometry_Materials = 4,
  VisSGGeometry_Shape = 5  // the materials of the primitives are as before
};
// The value beside the filter of a change of filters.
enum VisSGFilterOperation : uint32_t {
  VisSGFilter_Edited = 1,
  VisSGFilter_Added = 2,
  VisSGFilter_Removed = 4
};
// The selector of a change of priority.
enum VisSGPriorityKind : uint32_t { VisSGPriority_Iso = 0, VisSGPriority_Draw = 1 };

// Report of a change. What the fields mean depends on the kind; they are zero when the kind has no use for
// them.
struct QOR_EXPORT VisSGOccurrenceUpdateData {
  // Notes which cuts the filter makes, if there is one.
  static VisSGOccurrenceUpdateData MakeRenderPropUpdate(uint32_t propertyId, const QORVisFilter* filter);
  static VisSGOccurrenceUpdateData MakeFilterUpdate();

  VisSGFeatureType kind = VisSGFeature_Matrix;
  uint8_t dropDrawInformation : 1 = 0;
  uint8_t flag1 : 1 = 0;
  uint8_t flag2 : 1 = 0;
  uint32_t parameter = 0;
  uint32_t selector = 0;
  bool filterSeen[3] = {};
  const void* object = nullptr;
  uint32_t objectValue = 0;
  const void* object2 = nullptr;
  uint32_t objectValue2 = 0;
  VisSGOccurrenceNode* targetNode = nullptr;
  QORGraphicAttributeSet filterSet = {};
  uint64_t filterFlags = 0;
};

// Attached to a rep as long as somebody observes it: one view for each observer, the newest first.
class QOR_EXPORT VisSGOccurrenceHook {
 public:
  class ObserverView {
   public:
    // Each answer about the nodes is kept until whoever changes them marks it stale.
    enum FlagShift : uint32_t {
      Observable = 1,
      UnobservedShow = 4,
      UnobservedNoShow = 8,
      UnobservedShowStale = 16,
      UnobservedNoShowStale = 32,
      AFForceShow = 64,
      AFForceShowStale = 128,
      MissingChild = 256,
      MissingChildStale = 512,
      AllStale = UnobservedShowStale | UnobservedNoShowStale | AFForceShowStale | MissingChildStale
    };

    VisSGObserver* GetObserver() const { return _observer; }
    ObserverView* GetNext() const { return _next; }
    bool IsObservable() const { return GetFlag(Observable); }
    bool GetFlag(uint32_t mask) const { return _flags & mask; }
    void SetFlag(uint32_t mask, bool on) {
      if ((_flags & mask) != (on ? mask : 0)) on ? _flags |= mask : _flags &= ~mask;
    }
    const NodesSet& GetNodes() const { return _nodes; }

   private:
    friend class VisSGOccurrenceHook;
    VisSGObserver* _observer = nullptr;
    ObserverView* _next = nullptr;
    NodesSet _nodes;
    std::atomic<uint32_t> _flags{AllStale};  // renders of several threads keep their answers here
  };

  VisSGOccurrenceHook() = default;
  VisSGOccurrenceHook(const VisSGOccurrenceHook&) = delete;
  VisSGOccurrenceHook& operator=(const VisSGOccurrenceHook&) = delete;
  ~VisSGOccurrenceHook();
  static void* operator new(size_t size) { return QORVizAllocator::PermanentNew(size); }
  static void operator delete(void* hook) { QORVizAllocator::PermanentDeallocate(hook); }

  // Tells every observer of the rep. Costs a test when there is none. An observer may remove its own view
  // meanwhile.
  static void FeatureModified(QORRep& rep, const VisSGOccurrenceUpdateData& change);

  ObserverView* AddObserver(VisSGObserver* observer, bool observable);
  void RemoveObserver(const VisSGObserver* observer);
  // Null without a view.
  ObserverView* GetObserverView(const VisSGObserver* observer) const;
  // The first view; the others follow by GetNext.
  ObserverView* GetObservers() const { return _views; }
  bool IsObservable(const VisSGObserver* observer) const;

  // The occurrences of the rep that the observer made, which it owns; null without a view. Both changes
  // answer how many there are afterwards.
  const NodesSet* GetOccurrencesNodesForObserver(const VisSGObserver* observer) const;
  const NodesSet* GetPayloads(const VisSGObserver* observer) const {
    return GetOccurrencesNodesForObserver(observer);
  }
  size_t InsertNode(const VisSGObserver* observer, VisSGOccurrenceNode* father, VisSGOccurrenceNode* node);
  size_t EraseNode(const VisSGObserver* observer, VisSGOccurrenceNode* father, VisSGOccurrenceNode* node);
  void EraseAllNodes(const VisSGObserver* observer, bool removeObserver);

  // Whether it holds for any of the occurrences; true without a view. Mode 1 asks for shown reps, others for
  // hidden ones.
  bool HasUnobservedNodeInHierarchy(const VisSGObserver* observer, int mode);
  bool HasAFForceShowNodeInHierarchy(const VisSGObserver* observer);
  bool HasMissingChildInOccurrenceGraph(const VisSGObserver* observer);
  // The first place in the draw order, from this one on, at which an occurrence of the rep ends; -1 for none.
  int GetNextDrawOrder(const VisSGObserver* iObs, int drawOrder) const;

 private:
  bool AnyNodeHas(const VisSGObserver* observer, uint64_t nodeFlags, uint32_t answer, uint32_t stale);

  ObserverView* _views = nullptr;
  ObserverView _ownView;  // most reps have one observer; free while it names none
};
