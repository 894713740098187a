#pragma once

#include <atomic>
#include <cstdint>

#include "graph/QORGraphicAttributeSet.h"
#include "occurrence/NodesSet.h"

class QORRep;
class VisSGObserver;

// What changed on a rep; also the index of the observer's handler.
enum VisSGFeatureType : uint32_t {
  VisSGFeature_Matrix = 0,
  VisSGFeature_Material = 1,
  VisSGFeature_Attributes = 2,
  VisSGFeature_AnnotationFilter = 3,
  VisSGFeature_Geometry = 4,
  VisSGFeature_AnnotationValue = 5,
  VisSGFeature_RenderProperties = 6,
  VisSGFeature_TextureMatrix = 7,
  VisSGFeature_Filter = 8,
  VisSGFeature_LayerPriority = 9,
};

// Report of a change. What the fields mean depends on the kind; they are zero when the kind has no use for
// them.
struct VisSGOccurrenceUpdateData {
  VisSGFeatureType kind = VisSGFeature_Matrix;
  uint8_t dropDrawInformation : 1 = 0;
  uint8_t flag1 : 1 = 0;
  uint8_t flag2 : 1 = 0;
  uint32_t parameter = 0;
  uint32_t selector = 0;  // of the layer priority: 0 iso, 1 draw priority
  bool filterSeen[3] = {};
  const void* object = nullptr;
  uint32_t objectValue = 0;
  const void* object2 = nullptr;
  uint32_t objectValue2 = 0;
  VisSGOccurrenceNode* targetNode = nullptr;
  QORGraphicAttributeSet filterSet;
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
    void SetFlag(uint32_t mask, bool on) { on ? _flags |= mask : _flags &= ~mask; }
    const NodesSet& GetNodes() const { return _nodes; }

   private:
    friend class VisSGOccurrenceHook;
    VisSGObserver* _observer;
    ObserverView* _next;
    NodesSet _nodes;
    std::atomic<uint32_t> _flags{AllStale};  // renders of several threads keep their answers here
  };

  VisSGOccurrenceHook() = default;
  VisSGOccurrenceHook(const VisSGOccurrenceHook&) = delete;
  VisSGOccurrenceHook& operator=(const VisSGOccurrenceHook&) = delete;
  ~VisSGOccurrenceHook();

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
  size_t InsertNode(const VisSGObserver* observer, VisSGOccurrenceNode* father, VisSGOccurrenceNode* node);
  size_t EraseNode(const VisSGObserver* observer, VisSGOccurrenceNode* father, VisSGOccurrenceNode* node);
  void EraseAllNodes(const VisSGObserver* observer, bool removeObserver);

  // Whether it holds for any of the occurrences; true without a view. Mode 1 asks for shown reps, others for
  // hidden ones.
  bool HasUnobservedNodeInHierarchy(const VisSGObserver* observer, int mode);
  bool HasAFForceShowNodeInHierarchy(const VisSGObserver* observer);
  bool HasMissingChildInOccurrenceGraph(const VisSGObserver* observer);

 private:
  bool AnyNodeHas(const VisSGObserver* observer, uint64_t nodeFlags, uint32_t answer, uint32_t stale);

  ObserverView* _views = nullptr;
};
