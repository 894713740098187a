#pragma once

#include "System/QORUnicodeString.h"
#include "io/QORIOBuffer.h"
#include "io/QORIOFuture.h"

class QORILockBytes2;
class QORIOJobQueue;
class QORIOProtocolHandler;

enum class EQORIOJobCategory : int32_t { Read = 1, Write = 2 };

// The door of a context to storage. A URI names its protocol, "file://" or "mappedFile://", and the handler
// of that does the work; other protocols may be registered. Everything can be done at once, or later by
// threads of the manager, which run between LaunchAsyncProcessing and StopAsyncProcessing.
//
// What can't be loaded gives a null or an empty buffer, what can't be saved the URI "error://".
class QOR_EXPORT QORIOManager : public QORSGComposite {
 public:
  using BufferPtr = QORCompositeTPtr<QORIOBuffer>;
  using HandlerPtr = QORCompositeTPtr<QORIOProtocolHandler>;
  using BufferFuture = QORIOFuture<BufferPtr>;
  using UriFuture = QORIOFuture<QORUnicodeString>;

  static constexpr QORTraitRawInfo Trait() {
    return {"CD36F8CA-15C0-4E97-9793-34920B694613", QORTraitRawInfo::Manager};
  }

  // Of several handlers for one protocol the first serves. The library's own come last, when one is missing.
  virtual HRESULT RegisterHandler(HandlerPtr handler) = 0;
  virtual HRESULT UnregisterHandler(HandlerPtr handler) = 0;
  virtual HandlerPtr GetHandler(const QORUnicodeString& uri) = 0;

  // Both answer the URI by which exactly these bytes are loaded again. Saving empties the buffer when it
  // succeeds.
  virtual QORUnicodeString Save(BufferPtr buffer, const QORUnicodeString& uri) = 0;
  virtual QORUnicodeString Append(BufferPtr buffer, const QORUnicodeString& uri) = 0;
  virtual BufferPtr Load(const QORUnicodeString& uri) = 0;
  // A whole file by its path, or a whole byte store.
  virtual BufferPtr Open(const QORUnicodeString& path) = 0;
  virtual BufferPtr Open(QORILockBytes2* store) = 0;

  // A full queue drops the least urgent job, and its future tells so (WasDropped): ask again once others have
  // ended, or raise the limit with SetMaxNbJobs. On context 0 a QORSGMsgLoopJobs sets that limit anew in each
  // frame, and may let a single read wait: beside one, ask again.
  virtual UriFuture AsyncSave(BufferPtr buffer, const QORUnicodeString& uri, float priority) = 0;
  virtual BufferFuture AsyncLoad(const QORUnicodeString& uri, float priority) = 0;
  virtual BufferFuture AsyncOpen(const QORUnicodeString& path, float priority) = 0;
  virtual BufferFuture AsyncOpen(QORILockBytes2* store, float priority) = 0;

  // Takes only an idle job.
  virtual HRESULT TrySchedule(QORIOJob* job, EQORIOJobCategory category) = 0;

  // These three belong to one thread. Stopping waits for the jobs that run; those that still wait become
  // idle. What a job loads while it waits for a busy handler is given up, as if it couldn't be loaded.
  virtual HRESULT LaunchAsyncProcessing() = 0;
  virtual HRESULT StopAsyncProcessing() = 0;
  // Fits the number of threads to the work that waits; to be called now and then.
  virtual HRESULT ManageThreadCount() = 0;

  virtual BufferPtr GetIOBuffer() = 0;

  // Jobs of others. What a queue refuses is idle again.
  virtual HRESULT AddJob(QORIOJob* job, EQORIOJobCategory category) = 0;
  virtual HRESULT AddJobs(QORIOJobQueue& jobs, EQORIOJobCategory category, int* taken, int* dropped) = 0;
  virtual HRESULT SetMaxNbJobs(EQORIOJobCategory category, int count) = 0;
  virtual HRESULT GetMaxNbJobs(EQORIOJobCategory category, int& max, int& waiting) = 0;
  // For after the priorities of waiting jobs changed.
  virtual HRESULT PriorityUpdate() = 0;

  virtual HRESULT InitDefaultHandlers() = 0;
};
