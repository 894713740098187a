#pragma once

#include <set>

#include "System/QORResourceLock.h"
#include "composites/QORSGComposite.h"

class QORCompOutOfCore;
class QORCompSerializationContext;
class QORSGMsgLoopJobs;
class QORSupport;

// Steers what a context has in memory. In each frame the host lets it look at what its supports show, see
// VisSGCullingResultsService. It asks the composites of the reps that are seen (QORCompOutOfCore) what to
// load, and those that are registered for it what to unload, on several threads; what they want goes into the
// jobs of the frame.
//
// It looks for the composites in the context that has the number of the calling thread
// (QORThreads::GetCurrentThreadId): one of the host's own needs QORSGContext::SetAssociation with that
// number.
class QOR_EXPORT QORSGResourcesManager : public QORSGComposite {
 public:
  static constexpr QORTraitRawInfo Trait() {
    return {"4F0A1E94-A897-4C7E-81F7-363BDA5F1B5F", QORTraitRawInfo::Manager};
  }

  // Drops what belongs to a context that ends; null for everything.
  virtual HRESULT ClearForContext(QORSGContext* context) = 0;

  // Those that Collect asks. Like the ones of ForceInCore they are kept alive until they are forgotten. One
  // that is being asked may call all this for itself and others: it takes effect when all have been asked.
  // Other threads wait for that.
  virtual HRESULT RegisterForGarbageCollect(QORCompOutOfCore& composite) = 0;
  virtual HRESULT Forget(QORCompOutOfCore& composite) = 0;

  // `modified` becomes true when a support shows something else than before, and stays as it is otherwise.
  virtual HRESULT Load(const std::set<QORSupport*>& supports, QORSGMsgLoopJobs& jobs, unsigned char frame,
                       bool& modified) = 0;
  virtual HRESULT Load(QORSupport* support, QORSGMsgLoopJobs& jobs, unsigned char frame, bool& modified) = 0;
  // Tells all that are seen so, before it collects. S_FALSE, and nothing is collected, while there was
  // something to load lately.
  virtual HRESULT Collect(const std::set<QORSupport*>& supports, QORSGMsgLoopJobs& jobs, unsigned char frame,
                          bool& modified) = 0;
  virtual HRESULT Collect(QORSGMsgLoopJobs& jobs) = 0;

  // Loads a composite's data whether it is seen or not: Force asks it until it is there.
  virtual HRESULT ForceInCore(QORCompOutOfCore& composite) = 0;
  virtual HRESULT ForgetForceInCore(QORCompOutOfCore& composite) = 0;
  virtual uint64_t GetNbForceInCore() = 0;
  virtual HRESULT Force(QORSGMsgLoopJobs& jobs) = 0;

  // Hand a serialization context on to code that runs later under the same key, mostly the number of a
  // thread; see QORSGSerializationScope. A key that is taken must be given back before it can be set.
  virtual HRESULT SetSerializationContextAssociation(
      int key, const QORCompositeTPtr<QORCompSerializationContext>& context) = 0;
  virtual HRESULT GetSerializationContextAssociation(
      int key, QORCompositeTPtr<QORCompSerializationContext>& context) = 0;
  virtual HRESULT UnSetSerializationContextAssociation(int key) = 0;

  // Lookups in the rings of reps read under the lock of context 0; who changes such rings on another thread
  // takes it for writing.
  virtual QORResourceLock& SGLock() = 0;
};
