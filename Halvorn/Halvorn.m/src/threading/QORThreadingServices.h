#pragma once

#include <condition_variable>
#include <list>
#include <memory>
#include <mutex>
#include <set>
#include <vector>

#include "System/QORCommand.h"
#include "System/QORMainThreadMessageQueue.h"

class QORThreadingClient;
class QORThreadingRequest;
class QORThreads;
struct QORSysPool;

// The worker threads of the process, which run the requests of all QORThreadingClients. How a request ended
// is told on the main thread, when the services are pumped: a host does that by calling
// ZMOSysMainThreadMsgQ::DispatchPending whenever its wait descriptor is readable. Without workers each pump
// runs one request itself.
//
// All but the pool getters, DoPumpMessages and pausing belongs to the main thread. The workers end at exit.
class QOR_EXPORT QORThreadingServices : public QORCommand {
  QORDeclareClass;

  // With a reference for the caller.
  static QORThreadingServices* GetInstance();
  // At first "QORVisNbThreads", else one for each processor. Running requests end before it changes.
  static unsigned GetNbThreads();
  static void SetNbThreads(unsigned count);

  // Asks for a pump.
  static void DoPumpMessages();
  // For hosts without a main loop, which set "QORSmartLoadingTKZMode": pumps, then sleeps a little.
  static int TKZMode();
  static void TKZPumpMessages();

  // Handles only: all threads allocate alike. Each worker has its own two, other threads the allocator's.
  static QORSysPool* GetPermanentPool(uint32_t threadId);
  static QORSysPool* GetVolatilePool(uint32_t threadId);
  void RegisterExternalThread(QORThreads* thread);
  void UnregisterExternalThread(QORThreads* thread);

  // Clients call these. AddRequest only begins a request, and answers whether it is to be queued.
  void RegisterClient(QORThreadingClient* client);
  void UnregisterClient(QORThreadingClient* client);
  int AddRequest(QORThreadingClient* client, QORThreadingRequest* request);
  // Of one client, or with null of all. Waiting requests are cancelled at once. Running ones are waited for
  // and end as they would have; without `wait` they are told as cancelled once they have run.
  void CancelAllPendingJobs(int wait, QORThreadingClient* client = nullptr, void* unused = nullptr);

  // The first client starts the workers.
  void CreateThreads();
  void StartThreads();
  void StopThreads();
  int AreThreadsStarted() const;
  // Pauses nest; no request starts during one.
  void PauseThreads();
  void ResumeThreads();
  int AreThreadsPaused() const;
  // Until no request runs.
  void WaitForThreadsToFinish();

 private:
  friend class QORThreadingClient;
  class QORThreadingThread;
  // A request from its start until its end has been told.
  struct Job {
    QORThreadingClient* client;
    QORThreadingRequest* request;
    uint32_t thread;
    bool isCanceled = false;
  };
  struct Pools {
    QORSysPool* permanentPool;
    QORSysPool* volatilePool;
  };
  using Jobs = std::list<Job>;
  using Lock = std::unique_lock<std::mutex>;

  QORThreadingServices();
  ~QORThreadingServices() override;
  static Pools FindPools(uint32_t threadId);

  void WorkHasCome();
  void Work();
  // Runs the request that is next, without the lock meanwhile. False when none waits.
  bool RunNext(Lock& lock);
  bool HasStarted(const QORThreadingRequest* request) const;
  void WaitUntilStarted(QORThreadingClient& client);
  // Null for all clients.
  void WaitUntilRun(const QORThreadingClient* client);

  void InternalPump(const char*, void*, QORNotification*, void*, int);
  void PumpMessages();
  void TellEnds();
  static void CancelWaiting(QORThreadingClient& client, QORThreadingRequest* request);

  static std::atomic<QORThreadingServices*> _instance;

  QORMainThreadMessageQueue _queue;
  mutable std::mutex _mutex;  // of all below; a client's own comes after it
  std::condition_variable _workHasCome, _jobsChanged;
  std::vector<QORThreadingClient*> _clients;  // by falling priority
  Jobs _inFlight, _failed, _done;
  std::vector<std::unique_ptr<QORThreadingThread>> _workers;
  std::vector<Pools> _pools;  // by the place of a worker; pools never end
  std::vector<uint32_t> _externalThreads;
  int _pauses = 0;
  std::multiset<uint32_t> _cancellers;  // the threads of cancellations, each of which is one of the pauses
  bool _isStarted = false;
  bool _hasExited = false;
};
