/*
 * Runs the clients' requests on worker threads and tells how they ended on the thread that pumps
 * the messages. A worker takes the first waiting request of the first client that has one, and its
 * job moves from _inFlight to _done or _failed. A message posted to _queue then leads to
 * PumpMessages, where TellEnds calls the request and its client. _mutex guards the lists and is
 * given up while requests and handlers run. Where there are no workers, the pumping or waiting
 * thread runs the requests itself.
 */
#include "threading/QORThreadingServices.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "System/QORGetEnv.h"
#include "System/QORSysPool.h"
#include "System/QORThreads.h"
#include "base/QORVizAllocator.h"
#include "base/QORVizBaseCodeExtension.h"
#include "threading/QORThreadingClient.h"

QORImplementClass(QORThreadingServices, QORCommand);

constinit std::atomic<QORThreadingServices*> QORThreadingServices::_instance{nullptr};

namespace {

using Request = QORThreadingRequest;

std::atomic<unsigned>& GetWantedThreads() {
  // Read once, at first use: a value of 3 gives three workers, 0 or a text that is no number gives
  // none, and a negative or missing value one for each processor.
  static std::atomic<unsigned> count = [] {
    const char* const text = QORGetEnv("QORVisNbThreads");
    const int asked = text ? std::atoi(text) : -1;
    return static_cast<unsigned>(asked >= 0 ? asked : QORThreads::GetProcessorsNumber());
  }();
  return count;
}

HRESULT RunSafely(Request& request) {
  try {
    return request.Run();
  } catch (...) {
    // An exception must not pass RunNext, which still has to take the job out of _inFlight for
    // those who wait.
    return E_FAIL;
  }
}

void TellFailure(QORThreadingClient& client, Request& request, Request::Stage stage) {
  request.Failed(stage);
  client.FailRequest(&request, stage);
}

void TellCancellation(QORThreadingClient& client, Request& request, Request::Stage stage) {
  if (FAILED(request.Cancel(stage))) return TellFailure(client, request, Request::AtCancel);
  client.CancelRequest(&request);
}

void TellCompletion(QORThreadingClient& client, Request& request) {
  if (FAILED(request.End())) return TellFailure(client, request, Request::AtEnd);
  client.EndRequest(&request);
}

}  // namespace

class QORThreadingServices::QORThreadingThread final : public QORThreads {
 public:
  explicit QORThreadingThread(QORThreadingServices& services)
      : QORThreads("QORThreadingThread"), _services(services) {}

  int Begin(void*) override {
    _services.Work();
    return 0;
  }

 private:
  QORThreadingServices& _services;
};

QORThreadingServices::QORThreadingServices()
    : QORCommand(nullptr, "QORThreadingServices"), _queue(nullptr, this) {
  AddAnalyseNotificationCB(nullptr, QORMsgQMultipleMsgsNotif::ClassName(),
                           &QORThreadingServices::InternalPump);
}

QORThreadingServices::~QORThreadingServices() = default;

// The process keeps its reference: destructors of globals may have clients. Those work without threads.
QORThreadingServices* QORThreadingServices::GetInstance() {
  static QORThreadingServices* const services = [] {
    _instance = new QORThreadingServices;
    std::atexit([] {
      _instance.load()->StopThreads();
      // StartThreads does nothing from now on, and requests of late clients run only inside
      // WaitForCompletion.
      _instance.load()->_hasExited = true;
    });
    return _instance.load();
  }();
  services->AddRef();
  return services;
}

unsigned QORThreadingServices::GetNbThreads() {
  return GetWantedThreads();
}

void QORThreadingServices::SetNbThreads(unsigned count) {
  if (count == GetNbThreads()) return;
  const QORHolder<QORThreadingServices> services(GetInstance());
  services->StopThreads();
  GetWantedThreads() = count;
  services->StartThreads();
}

// Workers.

void QORThreadingServices::CreateThreads() {
  const Lock lock(_mutex);
  while (!_isStarted && _workers.size() < GetNbThreads())
    _workers.push_back(std::make_unique<QORThreadingThread>(*this));
  // One pair for each place in _workers, kept when threads stop: going from 4 threads to 2 and
  // back makes no new pools.
  while (_pools.size() < _workers.size()) {
    _pools.push_back({QORSysCreatePool(0, 0, "QORThreadingThreadPermanentPool"),
                      QORSysCreatePool(0, 0, "QORThreadingThreadVolatilePool")});
  }
}

void QORThreadingServices::StartThreads() {
  if (_hasExited) return;
  CreateThreads();
  {
    const Lock lock(_mutex);
    if (std::exchange(_isStarted, true)) return;
    QORVizBaseCodeExtension::IncrementUseMultiPro(1);
    // The new threads block on _mutex until the list is final, as FindPools goes by their place in
    // it. Those that fail to start are dropped; if none is left, requests run on the thread that
    // pumps or waits.
    std::erase_if(_workers, [](const auto& worker) { return worker->Run(0) != 0; });
  }
  WorkHasCome();
}

void QORThreadingServices::StopThreads() {
  Lock lock(_mutex);
  if (!std::exchange(_isStarted, false)) return;
  // Taken out and joined without the lock, which workers need to finish their request and see that
  // _isStarted is false.
  auto workers = std::exchange(_workers, {});
  lock.unlock();
  _workHasCome.notify_all();
  for (auto& worker : workers) {
    // A request may end the process.
    if (worker->GetThreadId() == QORThreads::GetCurrentThreadId()) {
      static_cast<void>(worker.release());
    } else {
      worker->Join();
    }
  }
  QORVizBaseCodeExtension::IncrementUseMultiPro(-1);
}

int QORThreadingServices::AreThreadsStarted() const {
  const Lock lock(_mutex);
  return _isStarted;
}

void QORThreadingServices::PauseThreads() {
  const Lock lock(_mutex);
  ++_pauses;
}

void QORThreadingServices::ResumeThreads() {
  {
    const Lock lock(_mutex);
    // Pauses nest: after two of them the first resume changes nothing. A resume without a pause is
    // ignored.
    if (_pauses == 0 || --_pauses > 0) return;
  }
  _workHasCome.notify_all();
  WorkHasCome();
}

int QORThreadingServices::AreThreadsPaused() const {
  const Lock lock(_mutex);
  return _pauses;
}

void QORThreadingServices::WorkHasCome() {
  const Lock lock(_mutex);
  if (!_workers.empty()) {
    _workHasCome.notify_one();
  } else if (_pauses == 0 && std::ranges::any_of(_clients, &QORThreadingClient::GetNbRequests)) {
    _queue.Post(nullptr);
  }
}

void QORThreadingServices::Work() {
  Lock lock(_mutex);
  while (_isStarted) {
    if (_pauses == 0 && RunNext(lock)) {
      _queue.Post(nullptr);
    } else {
      // No wake-up is lost: WorkHasCome takes the lock before it notifies, so a request queued
      // after RunNext found nothing finds this thread waiting.
      _workHasCome.wait(lock);
    }
  }
}

bool QORThreadingServices::RunNext(Lock& lock) {
  // By falling priority. The loop ends with the first job, as _clients may have changed while
  // unlocked.
  for (QORThreadingClient* const client : _clients) {
    Request* const request = client->GetNextRequest();
    if (!request) continue;
    const auto job = _inFlight.insert(_inFlight.end(), {client, request, QORThreads::GetCurrentThreadId()});
    _jobsChanged.notify_all();
    lock.unlock();
    const HRESULT result = RunSafely(*request);
    lock.lock();
    Jobs& ended = FAILED(result) ? _failed : _done;
    // The splice keeps the job itself, with a mark that CancelAllPendingJobs may have set
    // meanwhile, and puts the latest at the back.
    ended.splice(ended.end(), _inFlight, job);
    _jobsChanged.notify_all();
    return true;
  }
  return false;
}

bool QORThreadingServices::HasStarted(const Request* request) const {
  const Lock lock(_mutex);
  const auto isIn = [&](const Jobs& jobs) { return std::ranges::count(jobs, request, &Job::request) != 0; };
  return isIn(_inFlight) || isIn(_failed) || isIn(_done);
}

void QORThreadingServices::WaitUntilStarted(QORThreadingClient& client) {
  Lock lock(_mutex);
  while (client.GetNbRequests() > 0) {
    // A handler of a cancellation may wait: the workers pause until that is over.
    if (_isStarted && !_workers.empty() && !_cancellers.contains(QORThreads::GetCurrentThreadId())) {
      _jobsChanged.wait(lock);
      continue;
    }
    // Takes the first by priority, which may be another client's, so the loop goes on. It stops
    // when nothing is found, as for a client no longer registered.
    if (!RunNext(lock)) return;
    lock.unlock();
    TellEnds();
    lock.lock();
  }
}

void QORThreadingServices::WaitUntilRun(const QORThreadingClient* client) {
  // Without workers the caller may be inside a request.
  const auto isAwaited = [&](const Job& job) {
    return (!client || job.client == client) && job.thread != QORThreads::GetCurrentThreadId();
  };
  Lock lock(_mutex);
  _jobsChanged.wait(lock, [&] { return std::ranges::none_of(_inFlight, isAwaited); });
}

void QORThreadingServices::WaitForThreadsToFinish() {
  // Without the pause, workers would go on to new requests, and the wait might never end.
  PauseThreads();
  WaitUntilRun(nullptr);
  ResumeThreads();
}

// Clients.

void QORThreadingServices::RegisterClient(QORThreadingClient* client) {
  if (!client) return;
  {
    const Lock lock(_mutex);
    // Goes behind clients of equal priority: a new 1 among 2, 1, 1, 0 lands before the 0.
    const auto place = std::ranges::upper_bound(_clients, client->GetPriority(), std::greater(),
                                                &QORThreadingClient::GetPriority);
    if (!std::ranges::count(_clients, client)) _clients.insert(place, client);
  }
  StartThreads();
}

void QORThreadingServices::UnregisterClient(QORThreadingClient* client) {
  const Lock lock(_mutex);
  std::erase(_clients, client);
  // A request that the main thread runs may destroy its own client: nobody is left to be told.
  for (Job& job : _inFlight) {
    // A client that is unregistered but not dying stays in its jobs and still hears of their ends.
    if (job.client == client && client->_isDying) job.client = nullptr;
  }
}

int QORThreadingServices::AddRequest(QORThreadingClient* client, Request* request) {
  if (!client || !request) return 0;
  const HRESULT result = request->Begin();
  // Also after a failed Begin, as FailRequest takes off the running count that BeginRequest adds.
  client->BeginRequest(request);
  if (FAILED(result)) TellFailure(*client, *request, Request::AtBegin);
  return SUCCEEDED(result);
}

void QORThreadingServices::CancelWaiting(QORThreadingClient& client, Request* request) {
  TellCancellation(client, *request, Request::AtBegin);
  request->Release();
}

// With `wait`, running requests are finished and then told as they ended. Without it they are only
// marked, and TellEnds later cancels them AtRun unless they failed. What still waits is cancelled
// AtBegin either way.
void QORThreadingServices::CancelAllPendingJobs(int wait, QORThreadingClient* only, void*) {
  struct Taken {
    QORThreadingClient* client;
    QORHolder<QORThreadingClient> alive;
    QORThreadingClient::Requests requests;
  };
  std::vector<Taken> taken;
  std::multiset<uint32_t>::iterator canceller;
  {
    const Lock lock(_mutex);
    for (QORThreadingClient* const client : only ? std::vector{only} : _clients) {
      taken.push_back({client, client->KeepAlive(), client->TakeRequests()});
    }
    for (Job& job : _inFlight) job.isCanceled |= !wait && (!only || job.client == only);
    // What handlers add meanwhile must not start before this is over.
    ++_pauses;
    // Lets WaitUntilStarted run requests on this thread instead of waiting for paused workers. A
    // handler may cancel again, so the thread can be in the set more than once, and each call
    // erases its own entry.
    canceller = _cancellers.insert(QORThreads::GetCurrentThreadId());
  }
  // Others may wait for what was taken.
  _jobsChanged.notify_all();
  if (wait) WaitUntilRun(only);
  for (const Taken& entry : taken) {
    for (Request* const request : entry.requests) CancelWaiting(*entry.client, request);
  }
  if (wait) TellEnds();
  {
    const Lock lock(_mutex);
    _cancellers.erase(canceller);
  }
  ResumeThreads();
}

// The main thread.

void QORThreadingServices::DoPumpMessages() {
  if (QORThreadingServices* const services = _instance) services->_queue.Post(nullptr);
}

int QORThreadingServices::TKZMode() {
  static const int on = QORGetEnv("QORSmartLoadingTKZMode") != nullptr;
  return on;
}

void QORThreadingServices::TKZPumpMessages() {
  constexpr uint32_t Milliseconds = 50;
  if (!_instance) return;
  _instance.load()->PumpMessages();
  QORSleep(Milliseconds);
}

void QORThreadingServices::InternalPump(const char*, void*, QORNotification*, void*, int) {
  PumpMessages();
}

void QORThreadingServices::PumpMessages() {
  Lock lock(_mutex);
  const bool hasRun = _isStarted && _workers.empty() && _pauses == 0 && RunNext(lock);
  lock.unlock();
  TellEnds();
  // Without workers each message runs one request and posts the next, so other messages can come
  // in between.
  if (hasRun) WorkHasCome();
}

// One by one, as handlers may pump, cancel and destroy: failures first, and the latest first.
void QORThreadingServices::TellEnds() {
  for (;;) {
    Lock lock(_mutex);
    const bool hasFailed = !_failed.empty();
    Jobs& ended = hasFailed ? _failed : _done;
    if (ended.empty()) return;
    const Job job = ended.back();
    // Out of the list before handlers run, so a nested call doesn't tell the same end again.
    ended.pop_back();
    lock.unlock();

    // Takes over the reference that came with the request and gives it back after the last call on
    // it.
    const QORHolder<Request> request(job.request);
    if (!job.client) {
      request->Cancel(Request::AtRun);
      continue;
    }
    const auto alive = job.client->KeepAlive();
    if (hasFailed) {
      TellFailure(*job.client, *request, Request::AtRun);
    } else if (job.isCanceled) {
      TellCancellation(*job.client, *request, Request::AtRun);
    } else {
      TellCompletion(*job.client, *request);
    }
  }
}

// Pools.

QORThreadingServices::Pools QORThreadingServices::FindPools(uint32_t threadId) {
  if (const QORThreadingServices* const services = _instance) {
    const Lock lock(services->_mutex);
    const auto worker = std::ranges::find(services->_workers, threadId, &QORThreads::GetThreadId);
    // A worker has the pools of its own place in the list; any other thread, and a worker
    // registered as external, gets the common ones.
    if (worker != services->_workers.end() && !std::ranges::count(services->_externalThreads, threadId))
      return services->_pools[worker - services->_workers.begin()];
  }
  return {QORVizAllocator::GetPermanentPool(), QORVizAllocator::GetVolatilePool()};
}

QORSysPool* QORThreadingServices::GetPermanentPool(uint32_t threadId) {
  return FindPools(threadId).permanentPool;
}

QORSysPool* QORThreadingServices::GetVolatilePool(uint32_t threadId) {
  return FindPools(threadId).volatilePool;
}

void QORThreadingServices::RegisterExternalThread(QORThreads* thread) {
  const Lock lock(_mutex);
  if (thread && !std::ranges::count(_externalThreads, thread->GetThreadId()))
    _externalThreads.push_back(thread->GetThreadId());
}

void QORThreadingServices::UnregisterExternalThread(QORThreads* thread) {
  const Lock lock(_mutex);
  if (thread) std::erase(_externalThreads, thread->GetThreadId());
}
