#pragma once

#include <functional>
#include <new>
#include <utility>

#include "occurrence/VisSGFlags.h"
#include "occurrence/VisSGObserverAllocationTable.h"

class VisSGOccurrenceNode;
class VisSGOccurrenceObserver;

// Something that applies to an occurrence: its matrix, its material. A node has a feature only where it
// differs from what applies above, so readers ask for the nearest one. Handlers make and end features; a
// client keeps no pointer to one beyond the next edit or update.
class VisSGOccurrenceFeature {
 public:
  VisSGOccurrenceFeature(const VisSGOccurrenceFeature&) = delete;
  VisSGOccurrenceFeature& operator=(const VisSGOccurrenceFeature&) = delete;

  VisSGFeatureType GetFeatureId() const { return static_cast<VisSGFeatureType>(_bits & KindMask); }
  bool IsFeature(VisSGFeatureType kind) const { return GetFeatureId() == kind; }
  VisSGOccurrenceNode* GetHost() const { return _host; }
  void AttachTo(VisSGOccurrenceNode* host) { _host = host; }
  VisSGOccurrenceFeature* GetNextFeature() const { return _next; }
  void SetNextFeature(VisSGOccurrenceFeature* next) { _next = next; }
  // Its rep changed, and the post-process has not run since.
  bool IsDirty() const { return Has(Dirty); }
  void SetDirty() { Set(Dirty, true); }
  void ClearDirty() { Set(Dirty, false); }

 protected:
  // The bits between these belong to the derived class.
  static constexpr uint64_t KindMask = 31, Dirty = uint64_t{1} << 52;

  explicit VisSGOccurrenceFeature(VisSGFeatureType kind) : _bits(kind) {}
  ~VisSGOccurrenceFeature() = default;
  bool Has(uint64_t mask) const { return _bits & mask; }
  void Set(uint64_t mask, bool on) { Put(mask, on ? mask : 0); }
  void Put(uint64_t mask, uint64_t bits) { _bits = (_bits & ~mask) | (bits & mask); }

  uint64_t _bits;

 private:
  VisSGOccurrenceNode* _host = nullptr;
  VisSGOccurrenceFeature* _next = nullptr;
};

QOR_EXPORT VisSGObserverAllocationTable& VisSGAllocationTableOf(VisSGOccurrenceObserver& observer);

// Lets a class live in a pool of its observer.
template <class Self, VisSGObserverAllocationTable::PoolId Pool>
class VisSGPooled {
 public:
  static Self* Create(VisSGOccurrenceObserver& observer, auto&&... arguments) {
    static_assert(alignof(Self) <= alignof(void*));
    return ::new (VisSGAllocationTableOf(observer).Allocate(Pool, sizeof(Self)))
        Self(std::forward<decltype(arguments)>(arguments)...);
  }
  void Destroy(VisSGOccurrenceObserver& observer) {
    Self* const self = static_cast<Self*>(this);
    self->~Self();
    VisSGAllocationTableOf(observer).Free(Pool, self);
  }
};

template <class Self, VisSGFeatureType Kind, VisSGObserverAllocationTable::PoolId Pool>
class VisSGFeatureOf : public VisSGOccurrenceFeature, public VisSGPooled<Self, Pool> {
 public:
  static constexpr VisSGFeatureType FeatureId = Kind;

 protected:
  VisSGFeatureOf() : VisSGOccurrenceFeature(Kind) {}
};

// The features that apply to one occurrence, by kind.
class VisSGLeafFeatures {
 public:
  VisSGOccurrenceFeature* Feature(VisSGFeatureType kind) const { return _features[kind]; }
  void SetFeature(VisSGFeatureType kind, VisSGOccurrenceFeature* feature) {
    _features[kind] = feature;
    _kinds.SetFeatureId(kind, feature);
  }
  void ClearFeature(VisSGFeatureType kind) { SetFeature(kind, nullptr); }
  bool HasFeatures(VisSGFeatureFlags kinds) const { return _kinds.HasAnyFlagsOf(kinds); }

 private:
  VisSGOccurrenceFeature* _features[VisSGFeature_None] = {};
  VisSGFeatureFlags _kinds;
};

// The features of one node, as a chain.
class QOR_EXPORT VisSGFeaturesContainer {
 public:
  void AddFeature(VisSGOccurrenceFeature* feature) {
    if (feature) feature->SetNextFeature(std::exchange(_head, feature));
  }
  VisSGOccurrenceFeature* GetFeature(VisSGFeatureType kind) const {
    VisSGOccurrenceFeature* feature = _head;
    while (feature && !feature->IsFeature(kind)) feature = feature->GetNextFeature();
    return feature;
  }
  VisSGOccurrenceFeature* RemoveFeature(VisSGFeatureType kind);
  void ForEachFeature(auto&& action) const {
    for (VisSGOccurrenceFeature* feature = _head; feature; feature = feature->GetNextFeature())
      action(*feature);
  }
  void MoveDataFrom(VisSGFeaturesContainer& source, VisSGOccurrenceNode* newHost);

 private:
  VisSGOccurrenceFeature* _head = nullptr;
};

// What a post-process keeps on a node.
class QOR_EXPORT VisSGPostProcess {
 public:
  explicit VisSGPostProcess(VisSGPostProcessType type) : _type(type) {}

  bool IsPostProc(VisSGPostProcessType type) const { return _type == type; }
  VisSGPostProcessType GetPostProcShift() const { return _type; }
  VisSGOccurrenceNode* GetHost() const { return _host; }
  VisSGPostProcess* GetNextPostProc() const { return _next; }

 private:
  friend class VisSGOccurrenceNode;
  VisSGOccurrenceNode* _host = nullptr;
  VisSGPostProcess* _next = nullptr;
  VisSGPostProcessType _type;
};
