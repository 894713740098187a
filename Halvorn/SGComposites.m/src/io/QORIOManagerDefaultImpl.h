#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "io/QORIOHandlerTurns.h"
#include "io/QORIOJobQueue.h"
#include "io/QORIOManager.h"

class QOR_EXPORT QORIOManagerDefaultImpl : public QORSGCompositeHost1<QORIOManager, QORSGComposite> {
 public:
  // The options LDH_IOJOB_MAXSIZE and LDH_NB_IOTHREADS tell how many jobs may wait and how many threads read.
  QORIOManagerDefaultImpl();

  uint32_t GetSizeInBytes(int withObject) override { return withObject ? sizeof(*this) : 0; }

  HRESULT RegisterHandler(HandlerPtr handler) override;
  HRESULT UnregisterHandler(HandlerPtr handler) override;
  HandlerPtr GetHandler(const QORUnicodeString& uri) override;

  QORUnicodeString Save(BufferPtr buffer, const QORUnicodeString& uri) override;
  QORUnicodeString Append(BufferPtr buffer, const QORUnicodeString& uri) override;
  BufferPtr Load(const QORUnicodeString& uri) override;
  BufferPtr Open(const QORUnicodeString& path) override;
  BufferPtr Open(QORILockBytes2* store) override;

  UriFuture AsyncSave(BufferPtr buffer, const QORUnicodeString& uri, float priority) override;
  BufferFuture AsyncLoad(const QORUnicodeString& uri, float priority) override;
  BufferFuture AsyncOpen(const QORUnicodeString& path, float priority) override;
  BufferFuture AsyncOpen(QORILockBytes2* store, float priority) override;

  HRESULT TrySchedule(QORIOJob* job, EQORIOJobCategory category) override;
  HRESULT LaunchAsyncProcessing() override;
  HRESULT StopAsyncProcessing() override;
  HRESULT ManageThreadCount() override;
  BufferPtr GetIOBuffer() override;
  HRESULT AddJob(QORIOJob* job, EQORIOJobCategory category) override;
  HRESULT AddJobs(QORIOJobQueue& jobs, EQORIOJobCategory category, int* taken, int* dropped) override;
  HRESULT SetMaxNbJobs(EQORIOJobCategory category, int count) override;
  HRESULT GetMaxNbJobs(EQORIOJobCategory category, int& max, int& waiting) override;
  HRESULT PriorityUpdate() override;
  HRESULT InitDefaultHandlers() override;

 protected:
  ~QORIOManagerDefaultImpl() override;

 private:
  class Worker;
  // A queue and the threads that serve it.
  struct Pool {
    // The workers share it: the manager may end within a job of one of them.
    const std::shared_ptr<QORIOSharedJobQueue> queue = std::make_shared<QORIOSharedJobQueue>();
    size_t threadCount = 1;
    std::vector<std::unique_ptr<Worker>> workers;  // none while the manager is stopped
  };

  Pool* GetPool(EQORIOJobCategory category);
  HRESULT StartWorkers(Pool& pool);
  void AddHandler(HandlerPtr handler);

  Pool _write;
  Pool _read;
  std::vector<std::unique_ptr<Worker>> _retired;  // those that still run their last job
  bool _isLaunched = false;
  QORIOHandlerTurns _turns;
  QORMutex _mutex;  // of the list of handlers; locked within a turn, never around one
  std::vector<std::pair<QORUnicodeString, HandlerPtr>> _handlers;  // by protocol
  bool _hasDefaultHandlers = false;
};
