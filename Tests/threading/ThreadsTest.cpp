/*
 * Runs the threading services, the thread pool and the parallel helpers against requests that
 * fail, get cancelled, or outlive what they were started for. A Listener makes clients whose
 * notifications raise its counters on the main thread, while worker threads run the requests.
 * RunToEnd pumps the main thread's message queue until ends match starts, then checks that no
 * Request is left. Tests of process limits, process exit and fork run in processes of their own,
 * because they change or end the process. Several tests pause the threads, queue work and resume
 * them, an order that makes the outcome predictable.
 */
#include <algorithm>
#include <cxxabi.h>
#include <functional>
#include <gtest/gtest.h>
#include <latch>
#include <poll.h>
#include <stdexcept>
#include <sys/resource.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

#include "System/QORFiles.h"
#include "System/QORSysZipFile.h"
#include "base/QORVizAllocator.h"
#include "support/OwnProcess.h"
#include "threading/QORParallelFor.h"
#include "threading/QORThreadPool.h"
#include "threading/QORThreadingClient.h"
#include "threading/QORThreadingServices.h"
#include "twod/QOR2DGeometricTextGP.h"

namespace {

bool IsMainThread() {
  return QORThreads::GetCurrentThread() == QORThreads::GetMainThread();
}

// Each hook fails on demand through failsAt, while Run gives whatever the stored function returns.
// The count of live objects lets RunToEnd notice a reference that was never given back.
struct Request : QORThreadingRequest {
  static inline int alive = 0;

  explicit Request(std::function<HRESULT()> run = [] { return S_OK; }) : run(std::move(run)) { ++alive; }
  ~Request() override { --alive; }
  HRESULT Begin() override { return failsAt == AtBegin ? E_FAIL : S_OK; }
  HRESULT Run() override { return run(); }
  HRESULT End() override { return failsAt == AtEnd ? E_FAIL : S_OK; }
  HRESULT Cancel(Stage) override { return failsAt == AtCancel ? E_FAIL : S_OK; }
  // A request whose function returns E_FAIL or throws needs no setup, since failsAt starts as
  // AtRun and that is the stage expected here.
  void Failed(Stage stage) override { EXPECT_EQ(stage, failsAt); }

  std::function<HRESULT()> run;
  Stage failsAt = AtRun;
};

// Hears how the requests of its clients end.
struct Listener {
  // Each callback carries the address of one counter, so a single Count serves four notifications.
  // These are raw pointers into this object, which therefore must stay in place for as long as its
  // clients can notify.
  QORThreadingClient* NewClient(QORThreadingClient::Priority priority = QORThreadingClient::Normal) {
    using Client = QORThreadingClient;
    auto* const client = new Client(priority);
    AddCallback(this, client, Client::ON_REQUEST_STARTED(), &Listener::Count, &started);
    AddCallback(this, client, Client::ON_REQUEST_COMPLETED(), &Listener::Count, &completed);
    AddCallback(this, client, Client::ON_REQUEST_FAILED(), &Listener::Count, &failed);
    AddCallback(this, client, Client::ON_REQUEST_CANCELED(), &Listener::Count, &canceled);
    AddCallback(this, client, Client::ON_REQUEST_LIST_COMPLETED(), &Listener::OnList);
    return client;
  }
  void Count(const char*, void*, QORNotification*, void* counter, int) {
    EXPECT_TRUE(IsMainThread());
    ++*static_cast<int*>(counter);
  }
  void OnList(const char*, void*, QORNotification* notification, void*, int) {
    const auto& counts = *static_cast<QORListCompletedNotification*>(notification);
    // The totals are added before onList runs, because that function may add requests, wait, or
    // release the client.
    listed += counts.GetNbCompleted() + counts.GetNbFailed() + counts.GetNbCanceled();
    if (onList) onList();
  }
  // As a host's main loop does.
  void RunToEnd() {
    pollfd wait{ZMOSysMainThreadMsgQ::GetWaitDescriptor(), POLLIN, 0};
    // Both sides are read anew after each dispatch, so requests that a handler adds meanwhile
    // prolong the loop.
    while (completed + failed + canceled < started) {
      // One minute without any message fails the test instead of hanging it.
      ASSERT_EQ(poll(&wait, 1, 60000), 1);
      ZMOSysMainThreadMsgQ::DispatchPending();
    }
    EXPECT_EQ(listed, started);
    // The count spans all listeners, so callers must have given up their own references to
    // requests, and no other listener may have work left.
    EXPECT_EQ(Request::alive, 0);
  }

  int started = 0, completed = 0, failed = 0, canceled = 0, listed = 0;
  std::function<void()> onList;
};

class Workers : public testing::TestWithParam<unsigned>, protected Listener {
 protected:
  Workers() { QORThreadingServices::SetNbThreads(GetParam()); }

  // Held for the whole test. As a member it is initialised before the constructor's body sets the
  // number of threads.
  const QORHolder<QORThreadingServices> services{QORThreadingServices::GetInstance()};
};
INSTANTIATE_TEST_SUITE_P(Counts, Workers, testing::Values(0, 1, 8));

TEST_P(Workers, EveryRequestEndsOnceWhereverItFails) {
  const QORHolder<QORThreadingClient> client(NewClient());
  Request* const refused = new Request;
  refused->failsAt = Request::AtBegin;
  EXPECT_EQ(client->AddRequest(refused), 0);
  // A result of 0 means the client didn't take the request, so the creator's reference is still
  // ours to release. Requests that were accepted aren't released here.
  refused->Release();
  for (int i = 0; i < 50; ++i) {
    Request* const failsLate = new Request;
    failsLate->failsAt = Request::AtEnd;
    // Of these four, one completes and three fail: in End, by the result of Run, and by an
    // exception. Fifty rounds give 50 completed and 150 failed, and the refused request makes it
    // 151.
    for (Request* const request : {new Request, failsLate, new Request([] { return E_FAIL; }),
                                   new Request([]() -> HRESULT { throw std::runtime_error(""); })})
      client->AddRequest(request);
  }
  RunToEnd();
  EXPECT_EQ(completed, 50);
  EXPECT_EQ(failed, 151);
}

TEST_P(Workers, ClientsAreCancelledAndDestroyedAndThreadsChangedInMidWork) {
  for (unsigned round = 0; round < 20; ++round) {
    QORHolder<QORThreadingClient> clients[3];
    // Atomic because requests run on worker threads. They hold a reference to it, so RunToEnd has
    // to finish before the round does.
    std::atomic<int> untouched = 0;
    for (auto& client : clients) client.reset(NewClient());
    for (int i = 0; i < 30; ++i) {
      clients[0]->AddRequest(new Request);
      clients[1]->AddRequest(new Request);
      clients[2]->AddRequest(new Request([&] { return ++untouched, S_OK; }));
    }
    ZMOSysMainThreadMsgQ::DispatchPending();
    // By now some requests may be waiting, running or done. The first client is cancelled, with
    // the flag alternating by round, and the second is destroyed; neither may disturb the 30
    // requests of the third.
    clients[0]->CancelAllPendingJobs(round % 2);
    clients[1].reset();
    // Every third round takes another number of threads: rounds 0, 3, 6 and 9 give 0, 3, 2 and 1.
    // The others return to the test's parameter.
    QORThreadingServices::SetNbThreads(round % 3 ? GetParam() : round % 4);
    RunToEnd();
    EXPECT_EQ(untouched, 30);
  }
}

TEST_P(Workers, WaitingReturnsAndAHandlerMayEndItsClient) {
  QORThreadingClient* const client = NewClient();
  // This gives up the only reference the test has, while WaitForCompletion may still be executing
  // on the same client. The pointer must not be used after that wait.
  onList = [&] { client->Release(); };
  for (int i = 0; i < 20; ++i) client->AddRequest(new Request);
  client->WaitForCompletion();
  RunToEnd();
  EXPECT_EQ(completed, 20);
}

TEST_P(Workers, AHandlerOfACancellationMayWaitForWhatItAdds) {
  const QORHolder<QORThreadingClient> client(NewClient());
  onList = [&] {
    onList = nullptr;
    client->AddRequest(new Request);
    client->WaitForCompletion();
  };
  // While the threads are paused the request can't run ahead of the cancellation, so it surely
  // counts as cancelled. The one added by the handler then completes.
  services->PauseThreads();
  client->AddRequest(new Request);
  client->CancelAllPendingJobs(1);
  services->ResumeThreads();
  RunToEnd();
  EXPECT_TRUE(canceled == 1 && completed == 1);
}

TEST_P(Workers, RequestsStartByPriorityThenInTheOrderOfTheirList) {
  // With several threads the requests would overlap, and their order, noted in an unguarded
  // string, would mean nothing.
  if (GetParam() > 1) return;
  const QORHolder<QORThreadingClient> low(NewClient()), high(NewClient(QORThreadingClient::High));
  std::string order;
  const auto note = [&](char name) { return new Request([&order, name] { return order += name, S_OK; }); };
  services->PauseThreads();
  Request *const a = note('a'), *const b = note('b'), *const dropped = note('x');
  // It is missing from the new list below and so gets cancelled. As its Cancel fails, it counts as
  // failed and not as cancelled.
  dropped->failsAt = Request::AtCancel;
  for (Request* const request : {a, b, dropped}) low->AddRequest(request);
  for (const char name : {'A', 'B'}) high->AddRequest(note(name));
  list<QORThreadingRequest> changed;
  for (Request* const request : {b, note('c'), a, b}) changed.AppendItem(request);
  low->SetRequestList(changed);
  services->ResumeThreads();
  RunToEnd();
  // The high client's A and B come first although they were added last. The low list was a, b, x
  // and becomes b, c, a, b, where the second b adds no second run.
  EXPECT_EQ(order, "ABbca");
  EXPECT_EQ(failed, 1);
}

TEST(ThreadingServices, CancellingOneClientLeavesTheRunningRequestsOfOthers) {
  QORThreadingServices::SetNbThreads(2);
  Listener first, second;
  QORHolder<QORThreadingClient> cancelled(first.NewClient()), other(second.NewClient());
  std::latch running(2), goOn(1);
  // Keeps a worker busy until goOn opens, and checks that workers have a memory pool other than
  // the global one.
  const auto block = [&] {
    EXPECT_NE(QORThreadingServices::GetPermanentPool(QORThreads::GetCurrentThreadId()),
              QORVizAllocator::GetPermanentPool());
    running.count_down();
    goOn.wait();
    return S_OK;
  };
  cancelled->AddRequest(new Request(block));
  other->AddRequest(new Request(block));
  // From here both threads are known to be occupied, so the next request can only wait in the
  // queue.
  running.wait();
  cancelled->AddRequest(new Request);
  cancelled->CancelAllPendingJobs(0);
  // Only the queued request has been cancelled so far; the running one still stands at the latch.
  EXPECT_EQ(first.canceled, 1);
  // Must open before the client goes away, since its running request can't end while blocked. That
  // request then counts as the second cancelled one.
  goOn.count_down();
  cancelled.reset();
  EXPECT_EQ(first.canceled, 2);
  second.RunToEnd();
  EXPECT_EQ(second.completed, 1);
}

TEST(ThreadingServices, OtherThreadsThatWaitDuringACancellationStartNothing) {
  QORThreadingServices::SetNbThreads(2);
  const QORHolder<QORThreadingServices> services(QORThreadingServices::GetInstance());
  Listener listener;
  const QORHolder<QORThreadingClient> client(listener.NewClient());
  std::atomic<int> runs = 0;
  std::thread waiting;
  listener.onList = [&] {
    // Taking the function out keeps a later list from running it again, while self holds its
    // captures until this call is over.
    const auto self = std::exchange(listener.onList, nullptr);
    client->AddRequest(new Request([&] { return ++runs, S_OK; }));
    waiting = std::thread([&] { client->WaitForCompletion(); });
    // Gives the new thread time to reach its wait. With the pool paused, only that waiting thread
    // could start the request, and it must not.
    QORSleep(50);
    EXPECT_EQ(runs, 0);
  };
  services->PauseThreads();
  client->AddRequest(new Request);
  client->CancelAllPendingJobs(0);
  services->ResumeThreads();
  waiting.join();
  listener.RunToEnd();
  EXPECT_EQ(runs, 1);

  // Nor do they wait for what is gone.
  services->PauseThreads();
  client->AddRequest(new Request);
  waiting = std::thread([&] { client->WaitForCompletion(); });
  QORSleep(10);
  client->CancelAllPendingJobs(0);
  // The threads are still paused, so nothing but the cancellation can end this wait.
  waiting.join();
  services->ResumeThreads();
}

struct Counting : QORThreadBehaviour {
  void Execute() override { ++runs; }
  std::atomic<int> runs = 0;
};

TEST(ThreadPool, HandsOutThreadsUpToItsMaximumAndWaitsOnlyThen) {
  const QORHolder<Counting> task(new Counting);
  QORThreadPool pool(2);
  QORPooledThread* const first = pool.GetThread(task.get());
  // Returns at once, as one of the two threads is still to be had.
  pool.WaitForAThread();
  QORPooledThread* const second = pool.GetThread(task.get());
  EXPECT_EQ(pool.GetThread(task.get()), nullptr);
  for (int i = 0; i < 3; ++i) {
    first->Start();
    first->WaitForEndOfTask();
  }
  EXPECT_EQ(task->runs, 3);
  // The first thread is released twice on purpose. The repeat must not count, or three threads
  // would seem to remain.
  for (QORPooledThread* const thread : {first, first, second}) pool.ReleaseThread(thread);
  pool.RemoveThreads(1);
  pool.WaitForAThread();
  // Removing an idle thread doesn't lower the maximum: two can still be handed out, and the one
  // kept is handed out next.
  EXPECT_EQ(pool.GetNbRemainingThreads(), 2);
  EXPECT_EQ(pool.GetThread(nullptr), first);
  EXPECT_EQ(QORThreadPool().GetThread(task.get()), nullptr);
}

TEST(ThreadPool, ThreadsGoBackByThemselves) {
  const QORHolder<Counting> task(new Counting);
  QORThreadPool pool(3);
  for (int i = 0; i < 300; ++i) {
    pool.WaitForAThread();
    QORPooledThread* const thread = pool.GetThread(task.get());
    ASSERT_NE(thread, nullptr);
    // Has to be set before Start, because a short task may be over before the next statement.
    // Nothing here calls ReleaseThread, so 300 tasks get by with three threads only if each
    // returns by itself.
    thread->SetAutoReleaseMode(1);
    thread->Start();
  }
  while (pool.GetNbRemainingThreads() < 3) QORSleep(1);
  EXPECT_EQ(task->runs, 300);
}

TEST(ParallelFor, WorksOnTheThreadsThatTheSystemAllows) {
  ExpectInOwnProcess([] {
    constexpr uid_t Nobody = 65534;  // the superuser knows no limits
    constexpr rlimit Few{1, 1};
    // Neither change can be taken back, hence the separate process. With a limit of one, new
    // threads can't be had, yet all 10000 steps must be done.
    if ((geteuid() == 0 && setuid(Nobody) != 0) || setrlimit(RLIMIT_NPROC, &Few) != 0) return false;
    std::atomic<int> done{0};
    QORParallelFor(10000, [&](size_t) { ++done; });
    return done == 10000;
  });
}

// Registered before any library starts, so that it is called when all have ended.
using Handler = void (*)();
// Constant initialisation means that no start-up code can overwrite it later. While it is null the
// exit handler does nothing, as in ordinary tests.
constinit Handler veryLast = nullptr;
// Start-up code calls the entries of this section before the constructors of libraries, and exit
// handlers run in reverse order of registration, so the first one registered is called last. The
// used attribute keeps a variable that nothing refers to.
[[gnu::section(".preinit_array"), gnu::used]] Handler registerVeryLast = [] {
  abi::__cxa_atexit(
      [](void*) {
        if (veryLast) veryLast();
      },
      nullptr, nullptr);
};

// An export that nobody waits for, say, or a window with a drawing.
TEST(ParallelFor, WorksOnWhileTheProcessEnds) {
  static const auto works = [] {
    constexpr float Origin[2] = {};
    // Never destroyed, so it can still be shown when static objects are already gone.
    static auto& text = *new QOR2DGeometricTextGP(Origin, "H", 1, 0, 0, 0, nullptr, 0, 0, 0, 1, 0, 0,
                                                  QOR2DGeometricTextGP::GetTextVersion());
    QOR2DGeomTextPolylineList* lines;
    QOR2DGeomTextTriPrimitiveList* triangles;
    if (FAILED(text.Show(lines, triangles))) return false;
    std::atomic<int> done{0};
    QORParallelFor(100, [&](size_t) { ++done; });
    uint64_t numbers[] = {3, 1, 2};
    QORParallelSort(numbers);
    const QORUnicodeString path(testing::TempDir() + "last.zip");
    QORSysZipFile zip;
    return done == 100 && std::ranges::is_sorted(numbers) &&
           zip.OpenZip(path, QORSysZipFile::Write) == S_OK && zip.AddBuffer("a", "a", 1) == S_OK &&
           zip.Close() == S_OK && QORDeleteFile(path) == 0;
  };
  // Once the helpers were already in use before the exit, and once they are used for the first
  // time during it.
  for (const bool hasWorkedBefore : {true, false}) {
    SCOPED_TRACE(hasWorkedBefore);
    ExpectInOwnProcess([=] {
#ifdef __SANITIZE_ADDRESS__
      const QORSysZipFile loaded;  // libraries can't come after the end of these checks
#endif
      // The work runs on a new thread, which sets the exit status itself. Since exit is called
      // with failure below, the process can succeed only if this handler is reached and the work
      // goes well.
      veryLast = [] { std::thread([] { std::_Exit(works() ? EXIT_SUCCESS : EXIT_FAILURE); }).join(); };
      if (!hasWorkedBefore || works()) std::exit(EXIT_FAILURE);
      return false;
    });
  }
}

// The checks of memory and of data races don't survive such forks themselves.
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)

bool ChildEndsWell(const std::function<void()>& work) {
  const pid_t child = fork();
  if (child == 0) {
    // Kills a child that hangs, which makes its state non-zero. A pending alarm isn't inherited
    // through fork, so each nested child sets its own.
    alarm(20);
    work();
    // Unlike _exit, this runs the exit handlers, which is where a lock left behind by a lost
    // thread would block.
    std::exit(EXIT_SUCCESS);
  }
  int state = 0;
  return waitpid(child, &state, 0) == child && state == 0;
}

// Threads that only the parent has may hold any lock.
TEST(ParallelFor, LetsForkedChildrenLeave) {
  ExpectInOwnProcess([] {
    // Runs in a child that forks again while a detached thread keeps starting parallel loops, so
    // each fork may fall into any moment of them. The child then leaves with that thread still
    // busy.
    const auto forks = [] {
      std::thread([] {
        for (;;) std::thread([] { QORParallelFor(8, [](size_t) {}); }).join();
      }).detach();
      for (int i = 0; i < 5; ++i)
        if (!ChildEndsWell([] {})) _exit(EXIT_FAILURE);
    };
    // Up to 20 children with five of their own make 100 inner forks, and the first failure ends
    // the loop.
    int good = 0;
    while (good < 20 && ChildEndsWell(forks)) ++good;
    return good == 20;
  });
}

#endif

}  // namespace
