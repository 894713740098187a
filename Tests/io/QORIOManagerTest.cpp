/*
 * Runs the I/O manager against real files, custom protocol handlers and its own threads.
 * Synchronous calls show what Save, Append, Load and Open return, and the asynchronous ones go
 * through queued jobs whose futures become ready when the job ends or is dropped. Later tests
 * stop, shrink or destroy the manager while jobs are in flight, and count the threads that remain.
 * Jobs queued before LaunchAsyncProcessing just wait, which some tests use to fix the order of
 * events.
 */
#include <algorithm>
#include <csignal>
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <thread>

#include "System/QORILockBytes2.h"
#include "TestJob.h"
#include "composites/QORSGContext.h"
#include "composites/QORSGOptionManager.h"
#include "io/QORIOFile.h"
#include "io/QORIOJobQueue.h"
#include "io/QORIOManagerDefaultImpl.h"
#include "io/QORIOProtocolHandler.h"
#include "io/QORResourceUri.h"
#include "support/TemporaryDirectory.h"

using enum QOREIOJobState;
using BufferPtr = QORIOManager::BufferPtr;
using Category = EQORIOJobCategory;

namespace {

// Writing beyond this size fails, as on a full disk.
class FullDisk {
 public:
  // Exceeding RLIMIT_FSIZE raises SIGXFSZ, which by default kills the process. With the signal
  // ignored, the write fails with an error instead. Both settings hold for the whole process, so
  // they reach the I/O threads too.
  explicit FullDisk(rlim_t size) : _formerHandler(std::signal(SIGXFSZ, SIG_IGN)) {
    getrlimit(RLIMIT_FSIZE, &_former);
    // Only the soft limit drops. An unprivileged process couldn't raise a lowered hard limit
    // again.
    const rlimit limit{size, _former.rlim_max};
    setrlimit(RLIMIT_FSIZE, &limit);
  }
  ~FullDisk() {
    // The limit goes back first, so no write can meet the low limit with the default signal action
    // in place.
    setrlimit(RLIMIT_FSIZE, &_former);
    std::signal(SIGXFSZ, _formerHandler);
  }

 private:
  void (*_formerHandler)(int);
  rlimit _former;
};

// Linux lists each thread of the process under /proc/self/task, with its name in comm. A thread
// that ends between the listing and the read yields no text and isn't counted.
int CountIOThreads() {
  int count = 0;
  for (const auto& task : std::filesystem::directory_iterator("/proc/self/task")) {
    std::ifstream name(task.path() / "comm");
    std::string text;
    count += name >> text && text == "IOThread";
  }
  return count;
}

class QORIOManagerTest : public testing::Test {
 protected:
  // Open takes a plain path, so tests pass an empty protocol for it.
  QORUnicodeString Uri(const char* protocol, const std::string& file) const {
    return QORUnicodeString(protocol + directory.Path(file));
  }
  BufferPtr MakeBuffer(const std::string& content) {
    BufferPtr buffer = manager->GetIOBuffer();
    buffer->Append(content.data(), static_cast<unsigned>(content.size()));
    return buffer;
  }
  // Keeps a missing buffer apart from an empty one: the first gives "null", the second an empty
  // string.
  static std::string Text(const BufferPtr& buffer) {
    return buffer ? std::string(reinterpret_cast<char*>(buffer->GetData()), buffer->GetLength()) : "null";
  }
  // Polls until the future is ready. A dropped job also makes it ready, and the result may then be
  // a null buffer.
  template <class Result>
  static Result Wait(QORIOFuture<Result> future) {
    Result result;
    while (!future.TryGet(result)) std::this_thread::yield();
    return result;
  }

  // Members are destroyed in reverse order, so the fixture lets go of the manager before the
  // directory is removed.
  const TemporaryDirectory directory;
  const QORCompositeTPtr<QORIOManager> manager = new QORIOManagerDefaultImpl;
};

}  // namespace

TEST(QORResourceUri, IsTakenApartWhereItWasPutTogether) {
  // A last part counts as a range only if it parses as a whole: "1:x" and a number beyond 64 bits
  // stay in the path. 8589934592 is 2 to the 33rd and shows that offsets aren't cut to 32 bits.
  const struct {
    const char *text, *path;
    uint64_t offset, size;
  } cases[] = {{"file://C:\\d\\f.bin/10:5", "C:\\d\\f.bin", 10, 5},
               {"file:///a/b.c/8589934592:1", "/a/b.c", 8589934592, 1},
               {"file:///a/b.c/", "/a/b.c", 0, 0},
               {"file:///a/b.c", "/a/b.c", 0, 0},
               {"file:///a/1:x", "/a/1:x", 0, 0},
               {"file:///a/1:99999999999999999999", "/a/1:99999999999999999999", 0, 0},
               {"file://", "", 0, 0},
               {"fi", "", 0, 0}};
  for (const auto& c : cases) {
    const QORResourceUri uri(c.text, "file://");
    EXPECT_EQ(uri.path, c.path) << c.text;
    EXPECT_EQ(uri.offset, c.offset) << c.text;
    EXPECT_EQ(uri.size, c.size) << c.text;
  }
  EXPECT_EQ(CreateUri("file://", "C:\\d", "f.bin", 4096, 2048), "file://C:\\d\\f.bin/4096:2048");
  // Without a size the range is left out, but the closing slash stays, so a path that ends like a
  // range can't be mistaken for one.
  EXPECT_EQ(CreateUri("file://", "", "f.bin", 4096, 0), "file://f.bin/");
}

TEST_F(QORIOManagerTest, LoadsWhatItSavedByItsUri) {
  const QORUnicodeString uri = Uri("file://", "sub/f.bin");
  const BufferPtr first = MakeBuffer("0123456789"), second = MakeBuffer("abcde");
  const QORUnicodeString saved = manager->Save(first, uri);
  EXPECT_EQ(saved, uri + "/0:10");
  // A successful Save to a file empties the buffer, while Append leaves it as it was.
  EXPECT_EQ(first->GetLength(), 0u);
  const QORUnicodeString appended = manager->Append(second, uri);
  EXPECT_EQ(appended, uri + "/10:5");
  EXPECT_EQ(second->GetLength(), 5u);
  EXPECT_EQ(Text(manager->Load(appended)), "abcde");
  EXPECT_EQ(Text(manager->Load(uri + "/")), "0123456789abcde");
  // A size beyond the end is cut to what is there: 15 bytes from offset 12 leave 3.
  EXPECT_EQ(Text(manager->Load(uri + "/12:4000000000")), "cde");
  // The offset is 2 to the 32nd plus 2. Cut to 32 bits it would become 2 and read "23".
  EXPECT_EQ(Text(manager->Load(uri + "/4294967298:2")), "");
  EXPECT_EQ(manager->Save(manager->GetIOBuffer(), Uri("file://", "empty")), Uri("file://", "empty/"));
}

TEST_F(QORIOManagerTest, PutsDataAsideForItsOwnProcess) {
  // Without a path the manager picks the file itself and puts later saves behind earlier ones, so
  // b starts at 100.
  const QORUnicodeString a = manager->Save(MakeBuffer(std::string(100, 'a')), "mappedFile://");
  const QORUnicodeString b = manager->Save(MakeBuffer(std::string(50, 'b')), "mappedFile://");
  const QORResourceUri uri(b, "mappedFile://");
  EXPECT_EQ(uri.offset, 100u);
  EXPECT_EQ(uri.size, 50u);
  EXPECT_EQ(Text(manager->Load(a)), std::string(100, 'a'));
  EXPECT_EQ(Text(manager->Load(b)), std::string(50, 'b'));
  // The file holds 150 bytes, so from 140 only 10 are left, and from 150 none.
  EXPECT_EQ(Text(manager->Load("mappedFile://" + uri.path + "/140:2048")), std::string(10, 'b'));
  EXPECT_EQ(Text(manager->Load("mappedFile://" + uri.path + "/150:1")), "");

  // Another manager has a cache of its own, and doesn't read or spoil files it hasn't made.
  const QORCompositeTPtr<QORIOManager> other = new QORIOManagerDefaultImpl;
  const QORUnicodeString c = other->Save(MakeBuffer("c"), "mappedFile://");
  EXPECT_EQ(Text(other->Load(c)), "c");
  EXPECT_EQ(Text(other->Load(a)), "");
  EXPECT_EQ(Text(manager->Load(a)), std::string(100, 'a'));
  directory.Write("foreign", "foreign");
  EXPECT_EQ(Text(manager->Load(Uri("mappedFile://", "foreign/0:3"))), "");
  EXPECT_EQ(directory.Read("foreign"), "foreign");
}

TEST_F(QORIOManagerTest, FailuresReachWhoeverAsked) {
  manager->LaunchAsyncProcessing();
  // A file that can't be loaded gives an empty buffer, whereas Open and an unknown protocol give
  // null. Loading mustn't create the directory either.
  EXPECT_EQ(Text(manager->Load(Uri("file://", "none/f"))), "");
  EXPECT_FALSE(std::filesystem::exists(directory.Path("none")));
  EXPECT_EQ(Text(manager->Open(Uri("", "none"))), "null");
  EXPECT_EQ(Text(manager->Load("http://host/f")), "null");
  EXPECT_EQ(manager->Save(MakeBuffer("x"), "http://host/f"), "error://");
  EXPECT_EQ(Text(Wait(manager->AsyncLoad(Uri("file://", "none"), 0))), "");
  EXPECT_EQ(Text(Wait(manager->AsyncLoad("", 0))), "null");

  directory.Write("old", "old");
  const QORUnicodeString cached = manager->Save(MakeBuffer("cached"), Uri("mappedFile://", "cache"));
  {
    const FullDisk full(1000);
    const BufferPtr large = MakeBuffer(std::string(5000, 'x'));
    for (const char* const protocol : {"file://", "mappedFile://"}) {
      EXPECT_EQ(Wait(manager->AsyncSave(large, Uri(protocol, "large"), 0)), "error://");
    }
    // A failed Save must leave the former content in place, and a failed Append must take back the
    // part that still fitted below the limit. The buffer keeps its 5000 bytes, so the caller can
    // try again.
    EXPECT_EQ(manager->Save(large, Uri("file://", "old")), "error://");
    EXPECT_EQ(manager->Append(large, Uri("file://", "old")), "error://");
    EXPECT_EQ(manager->Append(large, Uri("mappedFile://", "cache")), "error://");
    EXPECT_EQ(large->GetLength(), 5000u);
  }
  EXPECT_EQ(directory.Read("old"), "old");
  EXPECT_EQ(Text(manager->Load(cached)), "cached");

  // The URI still asks for 6 bytes where 3 are left. Touching mapped pages past the end of a file
  // can raise SIGBUS, so this has to come back as an ordinary failure.
  std::filesystem::resize_file(directory.Path("cache"), 3);
  EXPECT_EQ(Text(Wait(manager->AsyncLoad(cached, 0))), "");
}

TEST_F(QORIOManagerTest, OpensWholeFilesAndStores) {
  directory.Write("f", "content");
  directory.Write("empty", "");
  manager->LaunchAsyncProcessing();
  EXPECT_EQ(Text(Wait(manager->AsyncOpen(Uri("", "f"), 0))), "content");
  EXPECT_EQ(Text(manager->Open(Uri("", "empty"))), "null");
  for (const std::string content : {"bytes", ""}) {
    QORILockBytes2* const store = QORCreateMemoryLockBytes({content.begin(), content.end()});
    auto future = manager->AsyncOpen(store, 0);
    // The test gives up its reference while the job may still be waiting, so the job needs one of
    // its own.
    store->Release();
    EXPECT_EQ(Text(Wait(future)), content.empty() ? "null" : content);
  }
}

TEST_F(QORIOManagerTest, TheFirstHandlerOfAProtocolServes) {
  struct Handler : QORSGCompositeHost1<QORIOProtocolHandler, QORSGComposite> {
    explicit Handler(const char* answer) : answer(answer) {}
    QORUnicodeString Save(BufferPtr, const QORUnicodeString&) override { return answer; }
    QORUnicodeString Append(BufferPtr, const QORUnicodeString&) override { return answer; }
    BufferPtr Load(const QORUnicodeString&) override { return nullptr; }
    QORUnicodeString ProtocolPrefix() override { return "test://"; }
    const char* answer;
  };
  const QORIOManager::HandlerPtr first = new Handler("first"), second = new Handler("second");
  manager->RegisterHandler(first);
  manager->RegisterHandler(second);
  EXPECT_EQ(manager->Append(MakeBuffer("x"), "test://x"), "first");
  EXPECT_EQ(manager->UnregisterHandler(first), S_OK);
  EXPECT_EQ(manager->UnregisterHandler(first), E_INVALIDARG);
  const BufferPtr buffer = MakeBuffer("x");
  EXPECT_EQ(manager->Save(buffer, "test://x"), "second");
  // The manager itself doesn't empty the buffer on Save; this handler left it alone.
  EXPECT_EQ(buffer->GetLength(), 1u);
  directory.Write("f", "content");
  EXPECT_EQ(Text(manager->Load(Uri("file://", "f"))), "content") << "the library's own are missing";
}

TEST_F(QORIOManagerTest, RefusedJobsAreIdleAndTheirFuturesReady) {
  const TestJobPtr job = MakeJob();
  // No queue belongs to category 3, so the job is refused and set back to Idle. A running job is
  // refused as well, but its state must not be touched.
  EXPECT_EQ(manager->AddJob(job.get(), static_cast<Category>(3)), E_FAIL);
  EXPECT_EQ(job->GetState(), Idle);
  job->ForceState(Running);
  EXPECT_EQ(manager->AddJob(job.get(), Category::Read), E_INVALIDARG);
  EXPECT_EQ(job->GetState(), Running);

  // With room for one job and no threads started, the second open (2) evicts the first (1), and
  // the third (2) is refused because it isn't more urgent than the one waiting.
  manager->SetMaxNbJobs(Category::Read, 1);
  auto evicted = manager->AsyncOpen("some", 1);
  auto waiting = manager->AsyncOpen("file", 2);
  auto refused = manager->AsyncOpen("here", 2);
  BufferPtr buffer;
  EXPECT_TRUE(evicted.TryGet(buffer));
  EXPECT_TRUE(refused.TryGet(buffer));
  EXPECT_TRUE(evicted.WasDropped() && refused.WasDropped());
  EXPECT_FALSE(waiting.TryGet(buffer));
  // Stopping drops the waiting job, so nobody is left polling a future that can't become ready.
  manager->StopAsyncProcessing();
  EXPECT_TRUE(waiting.TryGet(buffer));
}

TEST(QORSGContext, ItsIOManagerEndsWhileAJobAsksItForServices) {
  QORSGContext* const context = QORSGContext::Create();
  std::atomic<bool> runs{false};
  const TestJobPtr job = MakeJob(0, [&](QORIOJob*, QORIOJob*) {
    runs = true;
    runs.notify_all();
    // Gives the main thread time to enter SetIOManager, which waits for this job. The calls below
    // would then deadlock if the context held a lock they need during that wait.
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    QOROnStackBorrowPtr<QORSGOptionManager> options;
    EXPECT_EQ(context->GetExtraManager(QORSGOptionManager::Trait(), options), E_FAIL);
    context->GetSGOptionManager();
  });
  context->GetIOManager()->LaunchAsyncProcessing();
  context->GetIOManager()->AddJob(job.get(), Category::Read);
  runs.wait(false);
  EXPECT_EQ(context->SetIOManager(nullptr), S_OK);
  EXPECT_EQ(job->GetState(), Done);
  context->Release();
}

TEST(QORSGContext, EndsWithinAJobOfItsOwn) {
  QORSGContext* const context = QORSGContext::Create();
  // This is the last reference, so the context and its manager end on one of the manager's own
  // threads, which can't join itself. The main thread therefore waits below until the job is done
  // and the threads are gone, as the job refers to its locals.
  const TestJobPtr job = MakeJob(0, [&](QORIOJob*, QORIOJob*) { EXPECT_EQ(context->Release(), 0u); });
  context->GetIOManager()->LaunchAsyncProcessing();
  context->GetIOManager()->AddJob(job.get(), Category::Read);
  while (job->GetState() != Done || CountIOThreads() > 0) std::this_thread::yield();
}

TEST_F(QORIOManagerTest, RunsTheMostUrgentFirstAndCancelsWhatWaits) {
  // The manager reads the option when it is built, so only this one gets a single thread. That
  // makes the order certain and lets the jobs write to it without a lock.
  QORSGContext::Get(QORSGContext::Default).GetSGOptionManager()->SetOptionValue(LDH_NB_IOTHREADS, 1);
  const QORCompositeTPtr<QORIOManager> single = new QORIOManagerDefaultImpl;
  QORSGContext::Get(QORSGContext::Default).GetSGOptionManager()->SetOptionValue(LDH_NB_IOTHREADS, 8);

  std::vector<float> order;
  const auto note = [&](QORIOJob* self, QORIOJob*) { order.push_back(self->GetPriority()); };
  const TestJobPtr low = MakeJob(1, note), high = MakeJob(2, note), unwanted = MakeJob(3, note);
  const TestJobPtr next = MakeJob(9, note), late = MakeJob(0, note);
  high->continuation = next.get();
  next->ForceState(Scheduled);
  for (TestJob* const job : {low.get(), high.get(), unwanted.get(), late.get()})
    EXPECT_EQ(single->TrySchedule(job, Category::Read), S_OK);
  unwanted->ForceState(CancelRequested);
  late->TrySetPriority(4);
  single->PriorityUpdate();
  single->LaunchAsyncProcessing();
  low->WaitForState(Done, 0);
  // Late runs first at its raised 4, and the cancelled 3 is passed over. Next follows high
  // directly as its continuation, so its 9 neither brings it forward nor sends it through the
  // queue. Low comes last, so waiting for it is enough.
  EXPECT_THAT(order, testing::ElementsAre(4, 2, 9, 1));
  EXPECT_EQ(unwanted->GetState(), Cancelled);
}

TEST_F(QORIOManagerTest, StopsWithJobsInFlight) {
  std::vector<TestJobPtr> jobs;
  for (int round = 0; round < 3; ++round) {
    manager->LaunchAsyncProcessing();
    EXPECT_GT(CountIOThreads(), 0);
    std::atomic<int> running{0};
    jobs.clear();
    for (int i = 0; i < 300; ++i) {
      jobs.push_back(MakeJob(0, [&](QORIOJob*, QORIOJob*) {
        ++running;
        std::this_thread::sleep_for(std::chrono::microseconds(200));
        --running;
      }));
      manager->AddJob(jobs.back().get(), i % 2 ? Category::Read : Category::Write);
      if (i % 50 == 0) manager->ManageThreadCount();
    }
    // One finished job makes sure that the stop meets work under way and not just a full queue.
    jobs[1]->WaitForState(Done, 0);
    manager->StopAsyncProcessing();
    EXPECT_EQ(running, 0);
    EXPECT_EQ(CountIOThreads(), 0);
    // A stop waits for jobs that have begun and hands back the others as Idle. Nothing may run
    // later, since the jobs refer to a counter that ends with this round.
    for (const TestJobPtr& job : jobs) EXPECT_TRUE(job->GetState() == (job->runs ? Done : Idle));
  }
  jobs.clear();
  EXPECT_EQ(TestJob::living, 0);
}

TEST_F(QORIOManagerTest, NobodyWaitsForAllReadsOfASlowHandler) {
  struct Slow : QORSGCompositeHost1<QORIOProtocolHandler, QORSGComposite> {
    QORUnicodeString Save(BufferPtr, const QORUnicodeString& uri) override { return uri; }
    QORUnicodeString Append(BufferPtr, const QORUnicodeString& uri) override { return uri; }
    BufferPtr Load(const QORUnicodeString&) override {
      // The manager must not let two threads into the same handler at once, so the flag has to be
      // clear on entry.
      EXPECT_FALSE(isBusy.exchange(true));
      ++served;
      served.notify_all();
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
      isBusy = false;
      return nullptr;
    }
    QORUnicodeString ProtocolPrefix() override { return "slow://"; }
    std::atomic<bool> isBusy = false;
    std::atomic<int> served = 0;
  };
  const QORCompositeTPtr<Slow> slow = new Slow;
  manager->RegisterHandler(slow.Get());
  manager->LaunchAsyncProcessing();
  std::vector<QORIOManager::BufferFuture> futures;
  for (int i = 0; i < 40; ++i) futures.push_back(manager->AsyncLoad("slow://x", 0));
  slow->served.wait(0);
  const int before = slow->served;
  manager->Append(MakeBuffer("x"), "slow://x");
  // The 40 loads take 2 seconds in all. Append has to get its turn between them, after 3 more at
  // most, instead of waiting for the whole queue.
  EXPECT_LE(slow->served - before, 3);
  manager->StopAsyncProcessing();
  EXPECT_LE(slow->served - before, 6);
  BufferPtr buffer;
  const auto wasServed = [&](QORIOManager::BufferFuture& future) {
    EXPECT_TRUE(future.TryGet(buffer));
    return !future.WasDropped();
  };
  // Each future is ready after the stop, and those not dropped must match the loads that really
  // took place.
  EXPECT_EQ(std::ranges::count_if(futures, wasServed), slow->served);
}

TEST_F(QORIOManagerTest, JobsInFlightEndBeforeTheContextsTheyUse) {
  // This reference outlives TerminateAllContexts, so the threads have to be ended by that call and
  // not by the manager's destruction.
  const QORCompositeTPtr<QORIOManager> io = QORSGContext::Get(QORSGContext::Default).GetIOManager();
  QORSGContext::Get(QORSGContext::Default).GetSGOptionManager()->SetOptionValue("mark", 1);
  io->LaunchAsyncProcessing();
  std::vector<TestJobPtr> jobs;
  for (int i = 0; i < 100; ++i) {
    jobs.push_back(MakeJob(0, [](QORIOJob*, QORIOJob*) {
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
      // The option set above is missing if the context was torn down, or made anew, while a job
      // was still using it.
      EXPECT_TRUE(QORSGContext::Get(QORSGContext::Default).GetSGOptionManager()->DoesOptionExist("mark"));
    }));
    io->AddJob(jobs.back().get(), Category::Read);
  }
  jobs[0]->WaitForState(Done, 0);
  QORSGContext::TerminateAllContexts();
  EXPECT_EQ(CountIOThreads(), 0);
}

TEST_F(QORIOManagerTest, ThreadsFollowTheWork) {
  manager->LaunchAsyncProcessing();
  const int all = CountIOThreads();
  std::atomic<bool> goOn{false};
  const TestJobPtr job = MakeJob(0, [&](QORIOJob*, QORIOJob*) { goOn.wait(false); });
  manager->AddJob(job.get(), Category::Read);
  job->WaitForState(Running, 0);
  // One thread is held inside the job. Shrinking must neither wait for it nor count on it to
  // leave.
  for (int i = 0; i < 20; ++i) manager->ManageThreadCount();
  while (CountIOThreads() > 3) {
    std::this_thread::yield();
    manager->ManageThreadCount();
  }
  goOn = true;
  goOn.notify_all();
  job->WaitForState(Done, 0);

  // Those that are left serve on.
  std::vector<TestJobPtr> jobs;
  for (int i = 0; i < 200; ++i) {
    jobs.push_back(MakeJob());
    manager->AddJob(jobs.back().get(), Category::Read);
    manager->ManageThreadCount();
  }
  for (const TestJobPtr& one : jobs) EXPECT_TRUE(one->WaitForState(Done, 0));
  EXPECT_LE(CountIOThreads(), all + 8);
}

TEST(QORIOFile, EndsWhatIsShorterThanAskedFor) {
  const TemporaryDirectory directory;
  directory.Write("five", "12345");
  QORIOFile file;
  ASSERT_EQ(file.Open(directory.Path("five").c_str(), "rb"), S_OK);
  char text[] = "--------";
  uint32_t read = 0;
  EXPECT_EQ(file.Retrieve(text, 8, read), S_OK);
  EXPECT_EQ(read, 5u);
  // The byte after the data is set to zero and the rest is untouched. The explicit length keeps
  // the comparison from stopping at that zero.
  EXPECT_EQ(std::string(text, 8), std::string("12345\0--", 8));
}
