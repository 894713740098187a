#pragma once

#include <mutex>
#include <span>
#include <unordered_map>
#include <vector>

#include "composites/QORSGCompositeHost.h"
#include "culling/VisSGCullingResultsService.h"
#include "io/QORCompOutOfCore.h"
#include "io/QORSGParallelJobs.h"
#include "io/QORSGResourcesManager.h"
#include "serialization/QORCompSerializationContext.h"

class QOR_EXPORT QORSGResourcesManagerDefaultImpl
    : public QORSGCompositeHost1<QORSGResourcesManager, QORSGComposite> {
 public:
  uint32_t GetSizeInBytes(int withObject) override { return withObject ? sizeof(*this) : 0; }

  HRESULT ClearForContext(QORSGContext* context) override;
  HRESULT RegisterForGarbageCollect(QORCompOutOfCore& composite) override;
  HRESULT Forget(QORCompOutOfCore& composite) override;
  HRESULT Load(const std::set<QORSupport*>& supports, QORSGMsgLoopJobs& jobs, unsigned char frame,
               bool& modified) override;
  HRESULT Load(QORSupport* support, QORSGMsgLoopJobs& jobs, unsigned char frame, bool& modified) override;
  HRESULT Collect(const std::set<QORSupport*>& supports, QORSGMsgLoopJobs& jobs, unsigned char frame,
                  bool& modified) override;
  HRESULT Collect(QORSGMsgLoopJobs& jobs) override;
  HRESULT ForceInCore(QORCompOutOfCore& composite) override;
  HRESULT ForgetForceInCore(QORCompOutOfCore& composite) override;
  uint64_t GetNbForceInCore() override;
  HRESULT Force(QORSGMsgLoopJobs& jobs) override;
  HRESULT SetSerializationContextAssociation(
      int key, const QORCompositeTPtr<QORCompSerializationContext>& context) override;
  HRESULT GetSerializationContextAssociation(int key,
                                             QORCompositeTPtr<QORCompSerializationContext>& context) override;
  HRESULT UnSetSerializationContextAssociation(int key) override;
  QORResourceLock& SGLock() override { return _sgLock; }

 protected:
  ~QORSGResourcesManagerDefaultImpl() override;

 private:
  // Composites in no order, each once. What leaves is released outside of the lock: it may end, and come back
  // here.
  class Registry {
   public:
    using Ptr = QORCompositeTPtr<QORCompOutOfCore>;

    void Add(QORCompOutOfCore& composite);
    void Remove(QORCompOutOfCore& composite);
    void RemoveOf(const QORSGContext* context);

    std::mutex mutex;
    // To be read under the lock.
    std::vector<Ptr> members;
    Ptr Take(size_t index);

   private:
    std::unordered_map<const QORCompOutOfCore*, size_t> _indices;
  };

  using Results = std::span<const VisSGCullingResultsService::CullingResult>;
  // What the threads of a pass share, to read only.
  struct Pass {
    QORSGContext& context;
    const QORSGMsgLoopJobs& model;
    unsigned char frame = 0;
    bool isAllVisible = false;
    bool recordsFrame = false;
  };

  // Each answers the jobs that a range of items wants.
  static QORSGMsgLoopJobs ParallelLoad(const Pass& pass, Results results);
  static QORSGMsgLoopJobs ParallelSetVisible(const Pass& pass, Results results);
  static QORSGMsgLoopJobs ParallelCollect(const Pass& pass, std::span<const Registry::Ptr> members);
  // The same over all items in a parallel loop, for the option LDH_TBB_ParallelLoad.
  void ParallelLoad_TBB(const Pass& pass, Results results, QORSGMsgLoopJobs& jobs);
  void ParallelCollect_TBB(const Pass& pass, std::span<const Registry::Ptr> members, QORSGMsgLoopJobs& jobs);

  QORResourceLock _sgLock;
  QORSGParallelJobs _parallel;
  Registry _collected;
  Registry _forced;
  QORResourceLock _associationLock;
  std::unordered_map<int, QORCompositeTPtr<QORCompSerializationContext>> _associations;
};
