/*
 * Checks that 3000 parts, 60 of them in sight at a time, can be streamed from mapped files with at
 * most 150 in memory. Each part is a composite in the ring of a rep, and a culling service with
 * scores set by the test tells which reps are seen. Frame by frame a part gets one job at a time:
 * to fetch its data, then to show it, and to unload it once it is out of sight. Fetching runs
 * beside the main thread, so the counters are atomic.
 */
#include <gtest/gtest.h>
#include <thread>

#include "TestJob.h"
#include "composites/QORSGCompositeRingDefaultImpl.h"
#include "composites/QORSGContext.h"
#include "composites/QORSGOptionManager.h"
#include "culling/VisSGCullingResultsService.h"
#include "graph/QORRep.h"
#include "io/QORCompOutOfCore.h"
#include "io/QORIOManagerDefaultImpl.h"
#include "io/QORSGMsgLoopJobs.h"
#include "io/QORSGResourcesManager.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"

namespace {

constexpr int PartCount = 3000, SeenCount = 60, MaxLoaded = 150;

std::atomic<int> loadedCount, mostLoaded, frame;

// A thread fetches its number from a file, the main thread shows it. It leaves when it hasn't been seen
// lately.
class Part : public QORSGCompositeHost1<QORCompOutOfCore, QORSGComposite> {
 public:
  Part(QORIOManager& storage, int number) : _storage(storage), _number(number) {
    const QORIOManager::BufferPtr buffer = storage.GetIOBuffer();
    buffer->Append(&number, sizeof(number));
    _uri = storage.Save(buffer, "mappedFile://");
  }

  HRESULT ScheduleJobs(unsigned char load, float score, QORSGMsgLoopJobs& jobs) override {
    using Category = EQORIOMsgLoopJobCategory;
    if (load) _seenAt = frame.load();
    // A part last seen in frame 10 is kept through frame 14 and can be unloaded from 15 on.
    if (load ? isShown : frame - _seenAt < 5) return S_OK;
    _job->TrySetPriority(score);
    // The priority is renewed even for a waiting job, but _step must not change while one is under
    // way.
    if (_job->GetState() != QOREIOJobState::Idle) return S_OK;
    jobs.SetIsWorkingUnload();
    if (!load) return Schedule(jobs, Category::UnloadRep, &Part::Unload);
    return _data ? Schedule(jobs, Category::LoadRep, &Part::Show)
                 : Schedule(jobs, Category::IO, &Part::Fetch);
  }
  unsigned char GetLoadState() override { return isShown ? InCore : OutOfCore; }
  void SetVisibleAtFrame(unsigned char) override {}

  bool isShown = false;

 private:
  HRESULT Schedule(QORSGMsgLoopJobs& jobs, EQORIOMsgLoopJobCategory category, void (Part::*step)()) {
    _step = step;
    return jobs.AddMsgLoopJob(*_job, category);
  }
  void Fetch() {
    // The place is claimed before the check, so threads that come together cannot overrun the
    // limit. The one that gets 151 gives it back and leaves _data null, so the part can try again
    // later.
    const int count = ++loadedCount;
    if (count > MaxLoaded) {
      --loadedCount;
      return;
    }
    // Raises the maximum without losing a higher one: if 38 is stored, 40 is to be stored and
    // another thread puts 41 there, the exchange fails, most becomes 41 and the loop ends.
    for (int most = mostLoaded; count > most && !mostLoaded.compare_exchange_weak(most, count);) {
    }
    _data = _storage.Load(_uri);
    QORSGContext::Get(QORSGContext::Default).GetSGResourcesManager()->RegisterForGarbageCollect(*this);
  }
  void Show() {
    ASSERT_EQ(_data->GetLength(), sizeof(_number));
    // Wrong bytes leave the part unshown, and the wait for it runs out.
    isShown = *reinterpret_cast<const int*>(_data->GetData()) == _number;
  }
  void Unload() {
    isShown = false;
    _data = nullptr;
    // Only after the data is dropped, so that the count is never less than what is held.
    --loadedCount;
    QORSGContext::Get(QORSGContext::Default).GetSGResourcesManager()->Forget(*this);
  }

  QORIOManager& _storage;
  const int _number;
  QORUnicodeString _uri;
  QORIOManager::BufferPtr _data;
  std::atomic<int> _seenAt{0};
  void (Part::*_step)() = nullptr;
  const TestJobPtr _job = MakeJob(0, [this](QORIOJob* self, QORIOJob*) {
    (this->*_step)();
    // Without this the job would not become idle again, and the part could not go on from fetching
    // to showing.
    self->ForceState(QOREIOJobState::ResetRequested);
  });
};

struct View : VisSGCullingResultsService {
  HRESULT GetCullingResults(const std::vector<CullingResult>*& out) override {
    out = &results;
    return S_OK;
  }
  bool IsModified() override { return false; }
  void SetModified(bool) override {}

  std::vector<CullingResult> results;
};

}  // namespace

TEST(LargeData, WhatIsSeenIsLoadedWithinTheMemory) {
  loadedCount = 0;
  QORSGContext& context = QORSGContext::Get(QORSGContext::Default);
  context.SetIOManager(new QORIOManagerDefaultImpl);
  QORIOManager& storage = *context.GetIOManager();
  auto* const view = new View;
  QORSupport* const support = new QORSupport(10, 10, nullptr);
  support->GetLetter().GetCullingServicesHandler().SetCullingResultsService(std::unique_ptr<View>(view));
  std::vector<QORCompositeTPtr<Part>> parts;
  std::vector<QORRep*> reps;
  for (int i = 0; i < PartCount; ++i) {
    reps.push_back(QORRep::CreateRep());
    parts.emplace_back(new Part(storage, i));
    const QORSGCompositeRing::Ptr ring = new QORSGCompositeRingDefaultImpl(context);
    ring->AddComposite(parts.back(), QORRingAnnounce);
    ring->SetAssociation(reps.back(), QORAssociateRing);
    QORRepWeakRef* const weakRef = reps.back()->GetRepWeakRef();
    view->results.emplace_back(weakRef, 0.0f);
    weakRef->Release();
  }

  context.GetSGOptionManager()->SetOptionValue(LDH_TBB_ParallelLoad, 1);
  storage.LaunchAsyncProcessing();
  QORSGContext* const own = QORSGContext::Create();  // for the options that the jobs change
  QORSGMsgLoopJobs jobs(own);
  // The starts are 0, 490 and so on up to 2940, whose last part is 2999. These seven windows don't
  // overlap and need 420 parts, far more than 150, so others have to be unloaded on the way.
  for (int first = 0; first + SeenCount <= PartCount; first += 490) {
    const auto isSeen = [&](int i) { return i >= first && i < first + SeenCount; };
    for (int i = 0; i < PartCount; ++i)
      view->results[i].SetScore(isSeen(i) ? 1.0f + static_cast<float>(i) : 0);
    const auto isReady = [&] {
      return std::all_of(parts.begin() + first, parts.begin() + first + SeenCount,
                         [](const auto& part) { return part->isShown; });
    };
    for (int left = 20000; left > 0 && !isReady(); --left) {
      ++frame;
      bool isModified = false;
      jobs.UpdateTimeStamp(context.GetTimeStamp());
      context.GetSGResourcesManager()->Load(support, jobs, 1, isModified);
      context.GetSGResourcesManager()->Collect(jobs);
      storage.PriorityUpdate();
      jobs.RunJobs();
      jobs.ResetIsWorking();
      std::this_thread::yield();
    }
    ASSERT_TRUE(isReady()) << first;
  }
  storage.StopAsyncProcessing();
  context.GetSGOptionManager()->SetOptionValue(LDH_TBB_ParallelLoad, 0);
  EXPECT_LE(mostLoaded, MaxLoaded);
  // It was in sight in the first window only, so it must have been unloaded since.
  EXPECT_FALSE(parts[0]->isShown);

  context.GetSGResourcesManager()->ClearForContext(nullptr);
  support->Release();
  own->Release();
  for (QORRep* const rep : reps) rep->Destroy();
  parts.clear();
  // Each part holds its job, so none may be left once the parts are cleared.
  EXPECT_EQ(TestJob::living, 0);
}
