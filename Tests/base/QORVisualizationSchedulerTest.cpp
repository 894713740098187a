/*
 * Checks when QORVisualizationScheduler destroys what is handed to it. Between
 * LockCachedDestructions and UnlockCachedDestructions a frame may still use an object, so the
 * scheduler keeps it and answers 1; otherwise it answers 0 and the object stays with the caller.
 * The tests cover nested and overlapping frames, the order of destruction, caches held by a host,
 * and several threads at once. The last one checks that draw requests reach a connected host.
 */
#include <atomic>
#include <cstdlib>
#include <gtest/gtest.h>
#include <string>
#include <thread>
#include <vector>

#include "base/HalvornToVisuFConnectTool.h"
#include "base/QORVisualizationScheduler.h"
#include "drawinfo/vDrawInformation.h"
#include "drawing/QORCacheOfDestroyedElements.h"
#include "linetypes/QORACADdata.h"
#include "materials/VisMaterial.h"
#include "primitives/QOR3DLineGP.h"

namespace {

using Scheduler = QORVisualizationScheduler;

class SchedulerTest : public testing::Test {
 protected:
  SchedulerTest() { Scheduler::CreateInstance()->AddRef(); }
  // The fixture holds the last reference, so a test that leaves one behind fails here instead of
  // disturbing the next.
  ~SchedulerTest() override {
    Scheduler::GetInstance()->Release();
    EXPECT_EQ(Scheduler::GetInstance(), nullptr);
  }

  // A malloc'ed array that somebody must free.
  static float* Array() { return static_cast<float*>(std::malloc(40)); }
  // 1 when the function was kept.
  int NoteWhenDestroyed(bool& destroyed) {
    // The flag is captured by reference, so it must outlive the frame that keeps the function. It
    // is cleared first so that a test can use it again.
    destroyed = false;
    return Scheduler::RegisterGenericDelayedDestructor([&destroyed] { destroyed = true; });
  }
};

// Notes its end.
template <class Base>
struct Mortal : Base {
  // The log is held by reference and written by the destructor, so it must outlive the object,
  // which may end as late as the last unlock.
  Mortal(std::string& log, char name) : log(log), name(name) {}
  ~Mortal() override { log += name; }
  std::string& log;
  char name;
};

}  // namespace

TEST(QORVisualizationScheduler, WithoutInstanceTheCallerDestroys) {
  float* const array = static_cast<float*>(std::malloc(40));
  // Without an instance this lock has no effect, so the array is refused and has to be freed
  // below.
  Scheduler::LockCachedDestructions();
  EXPECT_EQ(Scheduler::DestroyMallocedFloat(array), 0);
  EXPECT_EQ(Scheduler::RenewCacheOfDestroyedElements(), nullptr);
  std::free(array);
}

TEST_F(SchedulerTest, LocksNest) {
  float* const array = Array();
  bool destroyed;
  EXPECT_EQ(Scheduler::DestroyMallocedFloat(array), 0);
  Scheduler::LockCachedDestructions();
  Scheduler::LockCachedDestructions();
  // Null is not kept, even under a lock.
  EXPECT_EQ(Scheduler::DestroyMallocedFloat(nullptr), 0);
  // From here the array belongs to the scheduler, and the test must not free it.
  EXPECT_EQ(Scheduler::DestroyMallocedFloat(array), 1);
  EXPECT_TRUE(Scheduler::IsStoredMallocedFloat(array));
  EXPECT_FALSE(Scheduler::IsStoredNewedFloat(array));
  EXPECT_EQ(NoteWhenDestroyed(destroyed), 1);
  // One of two locks is still held, so nothing may go yet.
  Scheduler::UnlockCachedDestructions();
  EXPECT_FALSE(destroyed);
  Scheduler::UnlockCachedDestructions();
  EXPECT_TRUE(destroyed);
  EXPECT_FALSE(Scheduler::IsStoredMallocedFloat(array));
  EXPECT_EQ(NoteWhenDestroyed(destroyed), 0);
}

TEST_F(SchedulerTest, WaitsForNoFrameThatBeganLater) {
  bool destroyed;
  Scheduler::LockCachedDestructions();
  NoteWhenDestroyed(destroyed);
  // The lock outlives the thread that took it. It counts as a second, newer frame, which the last
  // unlock of this test ends.
  std::thread(Scheduler::LockCachedDestructions).join();
  EXPECT_FALSE(destroyed);
  Scheduler::UnlockCachedDestructions();
  EXPECT_TRUE(destroyed);
  // This one is handed over while the newer frame runs, so it has to wait for that frame.
  NoteWhenDestroyed(destroyed);
  EXPECT_FALSE(destroyed);
  Scheduler::UnlockCachedDestructions();
  EXPECT_TRUE(destroyed);
}

TEST_F(SchedulerTest, DestructorsMayWaitForOthersWhoLetGo) {
  Scheduler::LockCachedDestructions();
  int keptMeanwhile = -1;
  Scheduler::RegisterGenericDelayedDestructor([&] {
    // The function runs inside the unlock below and waits for a thread that calls the scheduler
    // itself. If the unlock held a mutex that this call needs, the join would not return. The
    // start value of -1 shows whether the thread ran at all.
    std::thread([&] { keptMeanwhile = Scheduler::RegisterGenericDelayedDestructor([] {}); }).join();
  });
  Scheduler::UnlockCachedDestructions();
  EXPECT_EQ(keptMeanwhile, 0);
}

// A newer frame may draw the living object whose lists change.
TEST_F(SchedulerTest, ChangesWaitForAllFrames) {
  bool isChanged = false;
  Scheduler::LockCachedDestructions();
  Scheduler::DestroyDrawDescDeferredDestroyer(new vDrawDescDeferredDestroyer([&] { isChanged = true; }));
  std::thread(Scheduler::LockCachedDestructions).join();
  // The older frame ends here. A destruction could now take place, but the change has to wait for
  // the newer frame too.
  Scheduler::UnlockCachedDestructions();
  EXPECT_FALSE(isChanged);
  Scheduler::UnlockCachedDestructions();
  EXPECT_TRUE(isChanged);
}

TEST_F(SchedulerTest, UsersGoBeforeWhatTheyUse) {
  std::string log;
  Scheduler::LockCachedDestructions();
  // The objects are handed over from 'f' to 'a' and must end from 'a' to 'f', so the kind of an
  // object decides its turn, not the time of its arrival.
  QORCacheOfDestroyedElements* const cache = Scheduler::GetCacheOfDestroyedElements();
  EXPECT_TRUE(cache->IsEmpty());
  Scheduler::RegisterGenericDelayedDestructor([&log] { log += 'f'; });
  (new Mortal<QORACADdata>(log, 'e'))->Release();
  (new Mortal<vDrawInformation>(log, 'd'))->Destroy();
  Scheduler::DestroyDrawDescDeferredDestroyer(new vDrawDescDeferredDestroyer([&log] { log += 'c'; }));
  auto* const material = new Mortal<VisMaterial>(log, 'b');
  // A material enters the cache when its last reference goes, not when it is made.
  EXPECT_FALSE(cache->IsStored(material));
  material->Release();
  EXPECT_TRUE(cache->IsStored(material));
  EXPECT_TRUE(Scheduler::IsStoredMaterial(material));
  (new Mortal<QOR3DLineGP>(log, 'a'))->Release();
  EXPECT_EQ(log, "");
  Scheduler::UnlockCachedDestructions();
  EXPECT_EQ(log, "abcdef");
}

TEST_F(SchedulerTest, AHostsCacheIsLetGoByTheHost) {
  bool destroyed;
  QORCacheOfDestroyedElements* const cache = Scheduler::RenewCacheOfDestroyedElements();
  NoteWhenDestroyed(destroyed);
  Scheduler::LockCachedDestructions();
  // The end of a frame does not empty a cache that the host has asked for.
  Scheduler::UnlockCachedDestructions();
  EXPECT_EQ(Scheduler::GetCacheOfDestroyedElements(), cache);
  // This takes the cache out of use without destroying its content, which waits for the release
  // below.
  Scheduler::SetCacheOfDestroyedElements(nullptr);
  EXPECT_FALSE(destroyed);

  // While it destroys, nothing is kept.
  bool keptMeanwhile = true;
  // The lock is held on purpose: without it a refusal to keep the function would prove nothing
  // about the running release.
  Scheduler::LockCachedDestructions();
  cache->AddDelayedDestructor([&] {
    keptMeanwhile = Scheduler::RegisterGenericDelayedDestructor([] {});
    EXPECT_EQ(Scheduler::GetReleasingCacheOfDestroyedElements(), cache);
  });
  EXPECT_EQ(Scheduler::ReleaseSafelyCacheOfDestroyedElements(cache), 0u);
  EXPECT_TRUE(destroyed);
  EXPECT_FALSE(keptMeanwhile);
  EXPECT_NE(Scheduler::GetCacheOfDestroyedElements(), nullptr);

  // Under the lock the renewed cache is also the current one. The host gives its reference back
  // before the frame ends.
  QORCacheOfDestroyedElements* const locked = Scheduler::RenewCacheOfDestroyedElements();
  EXPECT_EQ(locked, Scheduler::GetCacheOfDestroyedElements());
  locked->Release();
  Scheduler::UnlockCachedDestructions();
  EXPECT_DEATH(Scheduler::ReleaseSafelyCacheOfDestroyedElements(nullptr), "AssertionFailed:i_pCache");
}

TEST_F(SchedulerTest, ThreadsHandOverWhileFramesCome) {
  Scheduler* const scheduler = Scheduler::GetInstance();
  const int16_t flag = scheduler->GetMultithreadFlag();
  // Brings the flag to 1 whatever it was: a flag of 0 is raised by 1, and a flag of 1 by 0.
  scheduler->IncrementMultithreadFlag(static_cast<int16_t>(1 - flag));
  std::vector<std::thread> owners;
  for (int i = 0; i < 4; ++i) {
    owners.emplace_back([] {
      for (int n = 0; n < 2000; ++n) {
        float* const array = Array();
        // The answer decides who frees the array, so each is freed exactly once whether or not a
        // frame is running at that moment.
        if (!Scheduler::DestroyMallocedFloat(array)) std::free(array);
      }
    });
  }
  std::atomic<int> unprotected = 0;
  for (int i = 0; i < 4; ++i) {
    owners.emplace_back([&] {
      for (int frame = 0; frame < 100000; ++frame) {
        Scheduler::LockCachedDestructions();
        // While this thread holds its lock the cache must exist, even if the other threads unlock
        // at the same time.
        unprotected += !Scheduler::GetCacheOfDestroyedElements();
        Scheduler::UnlockCachedDestructions();
      }
    });
  }
  for (std::thread& owner : owners) owner.join();
  EXPECT_EQ(unprotected, 0);
  // All locks are given back, so the cache of the last frame must be gone.
  EXPECT_EQ(Scheduler::GetCacheOfDestroyedElements(), nullptr);
}

TEST(QORVisualizationScheduler, PassesDrawRequestsToTheHost) {
  struct Host : HalvornToVisuFConnectTool {
    bool CreateQORFrameManagerImpl(QORFrameManager*& manager) override {
      // Any non-null address will do, as the manager is just passed on and not used here.
      manager = reinterpret_cast<QORFrameManager*>(this);
      return true;
    }
    using HalvornToVisuFConnectTool::DrawRequestImpl;
    // Gives true as well as counting, since the raised count is not zero.
    bool DrawRequestImpl(QORFrameManager*, QORGraphicWindow*) override { return ++requests; }
    int requests = 0;
  } host;
  HalvornToVisuFConnectTool::SetNonVisuMode(false);
  Scheduler::CreateInstance()->AddRef();
  Scheduler::DrawRequest(nullptr);
  // The request after this lock must not reach the host, so the count stays at 1.
  Scheduler::LockDrawRequest(1);
  Scheduler::DrawRequest(nullptr);
  EXPECT_EQ(host.requests, 1);
  Scheduler::GetInstance()->Release();
}
