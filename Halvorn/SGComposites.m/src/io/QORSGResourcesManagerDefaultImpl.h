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
  // Composites in no order, each once. Other threads wait for the end of a pass that asks them. Those that it
  // asks may change the list, too: that follows at its end.
  class Registry {
   public:
    using Ptr = QORCompositeTPtr<QORCompOutOfCore>;

    void Set(Ptr composite, bool isMember);
    void RemoveOf(const QORSGContext* context);
    size_t Count() const;
    // Calls the function with the members; not from within another pass over them.
    template <class Function>
    void Pass(const Function& function);
    // Lives on each thread of a pass while that asks.
    class Asking;

   private:
    struct Change {
      Ptr composite;
      bool isMember;
    };

    // Not for the threads of a pass, during which nothing changes.
    std::unique_lock<std::mutex> Lock() const;
    bool IsAskingHere() const;
    void Apply(const Change& change);

    mutable std::mutex _mutex;
    std::vector<Ptr> _members;
    std::unordered_map<const QORCompOutOfCore*, size_t> _indices;
    std::mutex _changesMutex;
    std::vector<Change> _changes;
  };

  using Results = std::span<const VisSGCullingResultsService::CullingResult>;
  // What the threads of a pass share, to read only.
  struct Pass {
    QORSGContext& context;
    const QORSGMsgLoopJobs& model;
    unsigned char frame = 0;
    bool isAllVisible = false;
    bool recordsFrame = false;
    const Registry* asked = nullptr;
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
