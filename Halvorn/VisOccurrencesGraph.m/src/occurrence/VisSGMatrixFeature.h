#pragma once

#include <memory>

#include "System/QORHolder.h"
#include "occurrence/VisMatrixPool.h"
#include "occurrence/VisSGOccurrenceFeatureGenericHandler.h"

// Names the global matrix of an occurrence in the pool. Below a rep that isn't world-scalable, matrices are
// relative to an anchor, which the reader places itself.
class VisSGMatrixFeature : public VisSGOccurrenceFeature {
 public:
  static constexpr VisSGFeatureType FeatureId = VisSGFeature_Matrix;

  // The rep's own; null without one.
  const QOR4x4Matrix* LocalMat() const { return _local; }
  void SetLocalMat(const QOR4x4Matrix* matrix) { _local = matrix; }
  // It stays the same while the occurrence moves. 0 is the identity.
  uint32_t GetPoolId() const { return _poolId; }
  bool IsScalable() const { return !Has(Unscalable); }
  bool IsRepWorldScalable() const { return Has(RepWorldScalable); }
  void SetRepWorldScalable(bool on) { Set(RepWorldScalable, on); }
  bool IsMatrixDirty() const { return IsDirty(); }

 protected:
  explicit VisSGMatrixFeature(bool scalable) : VisSGOccurrenceFeature(FeatureId) {
    Set(Unscalable, !scalable);
  }

 private:
  friend class VisSGMatrixHandler;
  static constexpr uint64_t Unscalable = 1 << 5, RepWorldScalable = 1 << 6;

  const QOR4x4Matrix* _local = nullptr;
  uint32_t _poolId = 0;
};

struct VisSGDefaultMatrixFeature
    : VisSGMatrixFeature,
      VisSGPooled<VisSGDefaultMatrixFeature, VisSGObserverAllocationTable::Matrices> {
  VisSGDefaultMatrixFeature() : VisSGMatrixFeature(true) {}
};

struct VisSGUnscalableMatrixFeature
    : VisSGMatrixFeature,
      VisSGPooled<VisSGUnscalableMatrixFeature, VisSGObserverAllocationTable::UnscalableMatrices> {
  VisSGUnscalableMatrixFeature() : VisSGMatrixFeature(false) {}

  const VisSGMatrixFeature* anchor = nullptr;  // null for the origin of the world
};

// Keeps data in the frame of the world, and is led through each branch that moved: to the nodes that have a
// feature of its kind. What Initialize answers comes back with the other calls.
class QOR_EXPORT VisSGMatrixFeatureObserver {
 public:
  static constexpr size_t MatrixFeatureObserversCount = 5;

  virtual ~VisSGMatrixFeatureObserver() = default;
  virtual VisSGMatrixFeatureObserver* Duplicate() const = 0;
  virtual void* Initialize(VisSGOccurrenceNode* /*father*/, const QOR4x4Matrix& /*fatherMatrix*/) {
    return nullptr;
  }
  virtual void Terminate(void* /*context*/) {}
  virtual void DescendBranch(void* context, VisSGOccurrenceNode& node, const QOR4x4Matrix& matrix, bool) = 0;
  virtual void EndBranch(void* /*context*/, VisSGOccurrenceNode&) {}
  virtual VisSGFeatureType ApplicableFeature() const = 0;
};

class QOR_EXPORT VisSGMatrixHandler : public VisSGOccurrenceFeatureGenericHandler {
 public:
  using MatrixObserversTable = std::vector<std::unique_ptr<VisSGMatrixFeatureObserver>>;

  // Null for a rep that doesn't move its children.
  static const QOR4x4Matrix* GetLocalMatrix(const QORRep& rep);
  // Of a rep below a node, by the reps' own matrices: also without a handler, and before its post-process.
  static QOR4x4Matrix ComputeWorldMatrix(const QORRep& rep, const Node* father);
  static VisSGUnscalableMatrixFeature* ToUns(VisSGMatrixFeature* iFeat);

  // Null leaves the matrix as it is.
  void GetMatrix(const VisSGMatrixFeature* feature, QOR4x4Matrix& matrix) const;
  VisMatrixPool* GetPool() const { return _pool.get(); }
  // Keeps a copy.
  void AddFeatureObserver(const VisSGMatrixFeatureObserver* observer);
  const MatrixObserversTable& GetObserversTable() const { return _followers; }

  void UpdateFeature(const VisSGOccurrenceUpdateData& change, QORRep& rep) override;
  uint64_t GetFeatureSize(const Feature&) const override { return sizeof(VisSGUnscalableMatrixFeature); }
  uint64_t GetHandlerSize() const override { return sizeof *this + _pool->GetSize(); }

 protected:
  VisSGMatrixHandler(VisSGOccurrenceObserver& observer, Timing timing)
      : VisSGOccurrenceFeatureGenericHandler(observer, VisSGFeature_Matrix, OnlyObserved, timing) {}

 private:
  Feature* _CreateFeature(QORRep& rep, Node* father, bool, bool) override { return Make(rep, father, 0); }
  // Uses or frees the entry of the pool, if there is one.
  VisSGMatrixFeature* Make(QORRep& rep, Node* father, uint32_t poolId);
  void DestroyFeature(Feature& feature) override;
  bool Refresh(Node& node) override;
  void Settled(Node& node) override;
  void Notify(Node& top) override;
  QOR4x4Matrix GetWorldMatrix(const Node* node) const;
  void Lead(std::span<void*> contexts, Node& node);

  QORHolder<VisMatrixPool> _pool{new VisMatrixPool};
  MatrixObserversTable _followers;
};

using VisSGMatrixHandlerWithPool = VisSGMatrixHandler;

// Follows each move at once.
struct QOR_EXPORT VisSGDefaultMatrixHandler : VisSGMatrixHandler {
  explicit VisSGDefaultMatrixHandler(VisSGOccurrenceObserver& observer)
      : VisSGMatrixHandler(observer, Immediate) {}
};

// Follows all moves at the next update.
struct QOR_EXPORT VisSGAsyncMatrixHandler : VisSGMatrixHandler {
  explicit VisSGAsyncMatrixHandler(VisSGOccurrenceObserver& observer)
      : VisSGMatrixHandler(observer, Deferred) {}
};

inline VisSGAsyncMatrixHandler* CreateAsyncMatrixHandler(VisSGOccurrenceObserver& observer) {
  return new VisSGAsyncMatrixHandler(observer);
}
