/*
 * Routes storage requests to the handler whose protocol begins the URI, and offers the same
 * requests in the background. An asynchronous call packs its arguments into a job, AddJob puts
 * that into the queue for reading or writing, and a worker of that pool executes it by calling the
 * synchronous method. Calls that go through a handler take a turn from _turns first and lock the
 * list of handlers inside it. Workers exist between LaunchAsyncProcessing and StopAsyncProcessing;
 * the destructor stops them, too.
 */
#include "io/QORIOManagerDefaultImpl.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "System/QORILockBytes2.h"
#include "composites/QORSGOptionManager.h"
#include "io/QORIOAtomicLocks.h"
#include "io/QORIOFile.h"
#include "io/QORIOFileHandler.h"
#include "io/QORIOMemoryMappedFileHandler.h"
#include "io/QORIOThread.h"
#include "io/QORSGToInt.h"

namespace {

constexpr char kError[] = "error://";

float GetOption(QORSGStaticOptionEnum option) {
  float value = 0;
  GetSGOptionValueFromDefaultContext(option, value);
  return value;
}

// Also of an option that is no number.
size_t GetMaxThreadCount() {
  const float count = std::ceil(GetOption(LDH_NB_IOTHREADS));
  // NaN fails the comparison and gives 0, as negative values do. The bound keeps the cast defined
  // for huge values; 2.3 was rounded up and gives 3.
  return count > 0 ? static_cast<size_t>(std::min(count, 256.0f)) : 0;
}

// Up to "://", or all when there is none.
QORUnicodeString GetProtocol(const QORUnicodeString& uri) {
  const int end = uri.FindPosition("://");
  return end > 0 ? uri.GetSubString(0, end + 3) : uri;
}

// Of threads that run the jobs of a manager.
constinit thread_local bool isWorker = false, hasGivenUp = false;

// Keeps the result of an operation of the manager for the future that holds the job; until it ran, that of a
// failure.
template <class Result>
class ResultJob : public QORIOJob {
 public:
  void* GetResult(int& size) override {
    size = sizeof(_result);
    return &_result;
  }

  // Takes over the creator's reference. A job that is refused is idle, and so its future is ready.
  QORIOFuture<Result> Submit(EQORIOJobCategory category) {
    // The future comes first: it must hold the job before Release drops the creator's reference,
    // or a refused job could end here.
    const QORIOFuture<Result> future(*this);
    _manager.AddJob(this, category);
    Release();
    return future;
  }

 protected:
  ResultJob(QORIOManager& manager, Result failure, float priority)
      : QORIOJob(priority), _manager(manager), _result(std::move(failure)) {}

  QORIOManager& _manager;  // waits for its jobs before it ends
  Result _result;
};

class QORIOLoadJob final : public ResultJob<QORIOManager::BufferPtr> {
 public:
  using Operation = QORIOManager::BufferPtr (QORIOManager::*)(const QORUnicodeString&);

  QORIOLoadJob(QORIOManager& manager, Operation load, const QORUnicodeString& name, float priority)
      : ResultJob(manager, nullptr, priority), _load(load), _name(name) {}

 private:
  void _Execute(QORIOJob*) override {
    // Open doesn't touch the flag, so one left by an earlier load on this thread would otherwise
    // count for it.
    hasGivenUp = false;
    _result = (_manager.*_load)(_name);
    // A null result alone doesn't tell a missing turn from a failed load, so the state does. It
    // changes only from Running, which leaves a cancellation that came meanwhile in place.
    if (hasGivenUp) TrySetState(QOREIOJobState::ResetRequested, QOREIOJobState::Running);
  }

  const Operation _load;
  const QORUnicodeString _name;
};

class QORIOOpenLockBytesJob final : public ResultJob<QORIOManager::BufferPtr> {
 public:
  QORIOOpenLockBytesJob(QORIOManager& manager, QORILockBytes2* store, float priority)
      : ResultJob(manager, nullptr, priority), _store(store) {}

 private:
  void _Execute(QORIOJob*) override { _result = _manager.Open(_store.Get()); }

  const QORCompositeTPtr<QORILockBytes2> _store;
};

class QORIOSaveJob final : public ResultJob<QORUnicodeString> {
 public:
  QORIOSaveJob(QORIOManager& manager, QORIOManager::BufferPtr buffer, const QORUnicodeString& uri,
               float priority)
      : ResultJob(manager, kError, priority), _buffer(std::move(buffer)), _uri(uri) {}

 private:
  void _Execute(QORIOJob*) override { _result = _manager.Save(_buffer, _uri); }

  const QORIOManager::BufferPtr _buffer;
  const QORUnicodeString _uri;
};

// The life of a thread: it runs the jobs of a queue until it is dismissed.
class QORIOWorkerJob final : public QORIOJob {
 public:
  explicit QORIOWorkerJob(std::shared_ptr<QORIOSharedJobQueue> queue) : _queue(std::move(queue)) {}

  // It ends after its current job.
  void Dismiss() {
    // The state must change before the wake-up, or a roused worker could still find the old one
    // and wait again.
    ForceState(QOREIOJobState::Cancelled);
    _queue->Wake();
  }

 private:
  void _Execute(QORIOJob*) override {
    isWorker = true;
    _queue->Serve(*this);
  }

  const std::shared_ptr<QORIOSharedJobQueue> _queue;
};

}  // namespace

// Serves a queue on a thread of its own.
class QORIOManagerDefaultImpl::Worker {
 public:
  explicit Worker(std::shared_ptr<QORIOSharedJobQueue> queue)
      : _job(new QORIOWorkerJob(std::move(queue))), _thread(_job) {}
  Worker(const Worker&) = delete;
  Worker& operator=(const Worker&) = delete;
  // Dismissing comes before joining, which would otherwise wait for a thread that goes on serving.
  // Release gives back the reference from new; _thread holds its own until it is destroyed.
  ~Worker() {
    Dismiss();
    _thread.Join();
    _job->Release();
  }

  bool Run() { return _thread.Run(0) == 0; }
  void Dismiss() { _job->Dismiss(); }
  bool HasEnded() const { return _thread.HasEnded(); }
  // Waits for their last jobs. The one whose job this is can't wait for itself: another thread does.
  static void End(std::vector<std::unique_ptr<Worker>>& workers) {
    for (std::unique_ptr<Worker>& worker : workers) {
      if (QORThreads::GetCurrentThread() != &worker->_thread) continue;
      worker->Dismiss();
      // The entry left behind is null, so clearing the list passes over it. The new thread
      // destroys the worker and does the waiting.
      std::thread([own = std::move(worker)]() mutable { own.reset(); }).detach();
    }
    // Destroys the others one after the other, each of which is dismissed and joined by its
    // destructor.
    workers.clear();
  }

 private:
  // Must stay before _thread, which is constructed from it: members are initialized in the order
  // of declaration.
  QORIOWorkerJob* const _job;
  QORIOThread _thread;
};

// Only reading takes its thread count from the options here; writing begins with the one thread of
// a new Pool.
QORIOManagerDefaultImpl::QORIOManagerDefaultImpl() {
  _read.queue->SetSizeLimit(QORSGToInt(GetOption(LDH_IOJOB_MAXSIZE)));
  _read.threadCount = GetMaxThreadCount();
}

QORIOManagerDefaultImpl::~QORIOManagerDefaultImpl() {
  StopAsyncProcessing();
}

HRESULT QORIOManagerDefaultImpl::RegisterHandler(HandlerPtr handler) {
  if (!handler) return E_INVALIDARG;
  const QORIOHandlerTurns::Turn turn(_turns, false);
  AddHandler(std::move(handler));
  return S_OK;
}

void QORIOManagerDefaultImpl::AddHandler(HandlerPtr handler) {
  // The mutex has to admit its owner again: GetHandler holds it while it calls
  // InitDefaultHandlers, which locks it and then calls this.
  const QORIOAtomicStackLock lock(_mutex);
  _handlers.emplace_back(handler->ProtocolPrefix(), handler);
}

// Afterwards nobody works with it any more.
HRESULT QORIOManagerDefaultImpl::UnregisterHandler(HandlerPtr handler) {
  // The turn is awaited before the mutex is locked. Whoever has the turn may need the mutex in
  // GetHandler, and in the other order both would wait forever.
  const QORIOHandlerTurns::Turn turn(_turns, false);
  const QORIOAtomicStackLock lock(_mutex);
  // Looks for the object, not its protocol, so another handler with the same prefix stays.
  const auto entry = std::ranges::find(_handlers, handler, &std::pair<QORUnicodeString, HandlerPtr>::second);
  if (!handler || entry == _handlers.end()) return E_INVALIDARG;
  _handlers.erase(entry);
  return S_OK;
}

HRESULT QORIOManagerDefaultImpl::InitDefaultHandlers() {
  const QORIOAtomicStackLock lock(_mutex);
  _hasDefaultHandlers = true;
  AddHandler(new QORIOMemoryMappedFileHandler(this));
  AddHandler(new QORIOFileHandler(this));
  return S_OK;
}

QORIOManager::HandlerPtr QORIOManagerDefaultImpl::GetHandler(const QORUnicodeString& uri) {
  const QORIOAtomicStackLock lock(_mutex);
  const QORUnicodeString protocol = GetProtocol(uri);
  const auto find = [&] {
    return std::ranges::find(_handlers, protocol, &std::pair<QORUnicodeString, HandlerPtr>::first);
  };
  auto entry = find();
  // The defaults join when nothing matches and they were never added, or when the list is empty. A
  // handler that was registered earlier for one of their protocols stands before them and is found
  // first.
  if (entry == _handlers.end() && (!_hasDefaultHandlers || _handlers.empty())) {
    InitDefaultHandlers();
    // Adding may have moved the entries, which makes the old iterator invalid.
    entry = find();
  }
  return entry != _handlers.end() ? entry->second : nullptr;
}

QORUnicodeString QORIOManagerDefaultImpl::Save(BufferPtr buffer, const QORUnicodeString& uri) {
  const QORIOHandlerTurns::Turn turn(_turns, false);
  const HandlerPtr handler = GetHandler(uri);
  const QORUnicodeString saved = handler && buffer ? handler->Save(buffer, uri) : kError;
  if (saved.FindPosition("://") >= 0 && saved.FindPosition(kError) != 0) buffer->Attach(nullptr, 0);
  return saved;
}

QORUnicodeString QORIOManagerDefaultImpl::Append(BufferPtr buffer, const QORUnicodeString& uri) {
  const QORIOHandlerTurns::Turn turn(_turns, false);
  const HandlerPtr handler = GetHandler(uri);
  return handler && buffer ? handler->Append(buffer, uri) : kError;
}

// Null means an empty URI, no handler or no turn, while a handler reports its own failure with an
// empty buffer. Callers have to expect both.
QORIOManager::BufferPtr QORIOManagerDefaultImpl::Load(const QORUnicodeString& uri) {
  if (uri.IsEmpty()) return nullptr;
  // Only on a worker may the turn come back empty; then no handler is asked.
  const QORIOHandlerTurns::Turn turn(_turns, isWorker);
  hasGivenUp = !turn;
  const HandlerPtr handler = turn ? GetHandler(uri) : nullptr;
  return handler ? handler->Load(uri) : nullptr;
}

QORIOManager::BufferPtr QORIOManagerDefaultImpl::GetIOBuffer() {
  return new QORIOBufferDefaultImpl;
}

// Reads a plain path without a handler or a turn, so it can run beside them. An empty file gives
// null like one that can't be read.
QORIOManager::BufferPtr QORIOManagerDefaultImpl::Open(const QORUnicodeString& path) {
  const BufferPtr buffer = GetIOBuffer();
  QORIOFile file;
  const bool isRead = SUCCEEDED(file.Open(path, "rb")) && SUCCEEDED(file.ReadAll(*buffer));
  return isRead && buffer->GetLength() > 0 ? buffer : nullptr;
}

QORIOManager::BufferPtr QORIOManagerDefaultImpl::Open(QORILockBytes2* store) {
  if (!store || FAILED(store->OpenAccess())) return nullptr;
  const BufferPtr buffer = GetIOBuffer();
  QORILockBytes2::Statistics statistics;
  size_t read = 0;
  // Each step needs the one before: the size is valid only after Stat, and it must fit the 32 bits
  // of a buffer's length before the cast.
  const bool isRead = SUCCEEDED(store->Stat(&statistics)) && statistics.size > 0 &&
                      statistics.size <= std::numeric_limits<uint32_t>::max() &&
                      SUCCEEDED(buffer->SetLength(static_cast<uint32_t>(statistics.size))) &&
                      SUCCEEDED(store->ReadAt(0, buffer->GetData(), statistics.size, &read));
  store->CloseAccess();
  // A short read counts as a failure: 6 of 10 bytes give null, not a partial buffer.
  return isRead && read == statistics.size ? buffer : nullptr;
}

QORIOManager::UriFuture QORIOManagerDefaultImpl::AsyncSave(BufferPtr buffer, const QORUnicodeString& uri,
                                                           float priority) {
  return (new QORIOSaveJob(*this, std::move(buffer), uri, priority))->Submit(EQORIOJobCategory::Write);
}

QORIOManager::BufferFuture QORIOManagerDefaultImpl::AsyncLoad(const QORUnicodeString& uri, float priority) {
  if (uri.IsEmpty()) return BufferFuture(BufferPtr());
  return (new QORIOLoadJob(*this, &QORIOManager::Load, uri, priority))->Submit(EQORIOJobCategory::Read);
}

QORIOManager::BufferFuture QORIOManagerDefaultImpl::AsyncOpen(const QORUnicodeString& path, float priority) {
  if (path.IsEmpty()) return BufferFuture(BufferPtr());
  // The parameter type Operation picks the overload of Open that takes a string.
  return (new QORIOLoadJob(*this, &QORIOManager::Open, path, priority))->Submit(EQORIOJobCategory::Read);
}

QORIOManager::BufferFuture QORIOManagerDefaultImpl::AsyncOpen(QORILockBytes2* store, float priority) {
  if (!store) return BufferFuture(BufferPtr());
  return (new QORIOOpenLockBytesJob(*this, store, priority))->Submit(EQORIOJobCategory::Read);
}

QORIOManagerDefaultImpl::Pool* QORIOManagerDefaultImpl::GetPool(EQORIOJobCategory category) {
  switch (category) {
    case EQORIOJobCategory::Read:
      return &_read;
    case EQORIOJobCategory::Write:
      return &_write;
  }
  return nullptr;
}

HRESULT QORIOManagerDefaultImpl::TrySchedule(QORIOJob* job, EQORIOJobCategory category) {
  // Only an idle job gets through, so one that already waits isn't queued again. AddJob then
  // accepts the state Scheduled that was set here.
  if (!job || !job->TrySetState(QOREIOJobState::Scheduled, QOREIOJobState::Idle)) return E_INVALIDARG;
  return AddJob(job, category);
}

HRESULT QORIOManagerDefaultImpl::AddJob(QORIOJob* job, EQORIOJobCategory category) {
  using enum QOREIOJobState;
  if (!job || (!job->TrySetState(Scheduled, Idle) && job->GetState() != Scheduled)) return E_INVALIDARG;
  Pool* const pool = GetPool(category);
  QORIOJob* evicted = nullptr;
  const HRESULT result = pool ? pool->queue->PushBack(job, evicted) : E_FAIL;
  // A full queue may refuse the new job or put out another one for it. Whichever lost goes back to
  // Idle, so that nobody waits for it and it can be scheduled again.
  QORIOJob* const refused = FAILED(result) ? job : evicted;
  if (refused) refused->ForceState(Idle);
  // The reference that the queue had is given back here, after the last use of the job.
  if (evicted) evicted->Release();
  return result;
}

HRESULT QORIOManagerDefaultImpl::AddJobs(QORIOJobQueue& jobs, EQORIOJobCategory category, int* taken,
                                         int* dropped) {
  Pool* const pool = GetPool(category);
  return pool ? pool->queue->Merge(jobs, taken, dropped) : E_FAIL;
}

HRESULT QORIOManagerDefaultImpl::SetMaxNbJobs(EQORIOJobCategory category, int count) {
  Pool* const pool = GetPool(category);
  return pool ? pool->queue->SetSizeLimit(count) : E_FAIL;
}

HRESULT QORIOManagerDefaultImpl::GetMaxNbJobs(EQORIOJobCategory category, int& max, int& waiting) {
  Pool* const pool = GetPool(category);
  if (!pool) return E_FAIL;
  max = pool->queue->GetSizeLimit();
  waiting = pool->queue->Size();
  return S_OK;
}

HRESULT QORIOManagerDefaultImpl::PriorityUpdate() {
  const HRESULT written = _write.queue->Sort();
  const HRESULT read = _read.queue->Sort();
  // Both queues were sorted before this judges them; joining the calls themselves with && would
  // skip reading after a failure in writing.
  return SUCCEEDED(written) && SUCCEEDED(read) ? S_OK : E_FAIL;
}

// Adds only what is missing, so it can be called again. A worker joins the list once its thread
// runs; after a failure the earlier ones stay.
HRESULT QORIOManagerDefaultImpl::StartWorkers(Pool& pool) {
  while (pool.workers.size() < pool.threadCount) {
    auto worker = std::make_unique<Worker>(pool.queue);
    if (!worker->Run()) return E_FAIL;
    pool.workers.push_back(std::move(worker));
  }
  return S_OK;
}

HRESULT QORIOManagerDefaultImpl::LaunchAsyncProcessing() {
  _isLaunched = true;
  HRESULT result = S_OK;
  for (Pool* const pool : {&_write, &_read}) {
    // The stop is lifted before the threads start, so that they find an open queue.
    pool->queue->SetStopped(false);
    if (FAILED(StartWorkers(*pool))) result = E_FAIL;
  }
  return result;
}

HRESULT QORIOManagerDefaultImpl::StopAsyncProcessing() {
  _isLaunched = false;
  // Both queues stop before any worker is awaited, or those still running could go on taking jobs.
  for (Pool* const pool : {&_write, &_read}) pool->queue->SetStopped(true);
  // From here loads on workers can give up their turn instead of holding up the wait below.
  _turns.SetStopping(true);
  Worker::End(_retired);
  for (Pool* const pool : {&_write, &_read}) Worker::End(pool->workers);
  _turns.SetStopping(false);
  for (Pool* const pool : {&_write, &_read}) pool->queue->Clear();
  return S_OK;
}

// Changes each pool by at most one thread per call, so it has to be called repeatedly. With 5 jobs
// waiting, 2 workers and a limit of 4 there are 3 afterwards; with none waiting, 3 workers become
// 2. A single waiting job changes nothing.
HRESULT QORIOManagerDefaultImpl::ManageThreadCount() {
  if (!_isLaunched) return S_OK;
  const size_t maxCount = GetMaxThreadCount();
  for (Pool* const pool : {&_write, &_read}) {
    const int waiting = pool->queue->Size();
    if (waiting == 0 && pool->workers.size() > 1) {
      pool->workers.back()->Dismiss();
      // Its last job may take long, so it is set aside here rather than joined.
      _retired.push_back(std::move(pool->workers.back()));
      pool->workers.pop_back();
      // Otherwise the next StartWorkers would replace the thread that just left.
      --pool->threadCount;
    } else if (waiting > 1 && pool->workers.size() < maxCount) {
      // Counts from the workers that exist, as an earlier start may have failed and left fewer
      // than planned.
      pool->threadCount = pool->workers.size() + 1;
      StartWorkers(*pool);
    }
  }
  std::erase_if(_retired, [](const std::unique_ptr<Worker>& worker) { return worker->HasEnded(); });
  return S_OK;
}
