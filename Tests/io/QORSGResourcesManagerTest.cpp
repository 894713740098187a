/*
 * Shows reps to the resources manager through a support with made-up culling results and checks
 * which composites it asks to load or unload. Load() goes by the scores of what is visible,
 * Collect() by what was registered and Force() by what must be in memory, and all three put the
 * jobs of the composites they ask into one job list. The composites count how often they are asked
 * and can call back into the manager at that moment. Options, helper and profiler belong to the
 * default context, so whatever a test changes there has to be reset.
 */
#include <functional>
#include <gtest/gtest.h>
#include <mutex>
#include <thread>

#include "TestJob.h"
#include "composites/QORSGCompositeRingDefaultImpl.h"
#include "composites/QORSGCompositesFactory.h"
#include "composites/QORSGContext.h"
#include "composites/QORSGOptionManager.h"
#include "composites/QORSGPLMHelper.h"
#include "composites/QORSGProfiler.h"
#include "culling/VisSGCullingResultsService.h"
#include "graph/QORRep.h"
#include "io/QORSGMsgLoopJobs.h"
#include "io/QORSGResourcesManagerDefaultImpl.h"
#include "serialization/QORCompSerializationContext.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"

using Category = EQORIOMsgLoopJobCategory;

namespace {

// Wants to load or unload whenever it is asked.
class OutOfCore : public QORSGCompositeHost1<QORCompOutOfCore, QORSGComposite> {
 public:
  OutOfCore() : QORSGCompositeHost(&QORSGContext::Get(QORSGContext::Default)) { ++living; }

  HRESULT ScheduleJobs(unsigned char load, float score, QORSGMsgLoopJobs& jobs) override {
    // Counted even if the list then turns the job down, so loads tells who was asked, not whose
    // job ran.
    ++(load ? loads : unloads);
    // Called in the middle of the manager's pass, which lets a test change the registrations at
    // that very moment.
    if (onAsked) onAsked();
    job->TrySetPriority(score);
    if (load) jobs.IncrementRepCount(QORSGRepCountType::VisibleQMV);
    return jobs.AddMsgLoopJob(*job, load ? Category::LoadRep : Category::UnloadRep);
  }
  // The enumerator has to be qualified because this class hides it with its own name.
  unsigned char GetLoadState() override { return isLoaded ? InCore : QORCompOutOfCore::OutOfCore; }
  void SetVisibleAtFrame(unsigned char frame) override { visibleAt = frame; }

  static inline int living = 0;
  // The reset request lets the same job be scheduled again in a later frame.
  const TestJobPtr job =
      MakeJob(0, [](QORIOJob* self, QORIOJob*) { self->ForceState(QOREIOJobState::ResetRequested); });
  // A visibleAt of -1 means that no frame was ever reported.
  int loads = 0, unloads = 0, visibleAt = -1;
  bool isLoaded = false;
  std::function<void()> onAsked;

 protected:
  ~OutOfCore() override { --living; }
};
using OutOfCorePtr = QORCompositeTPtr<OutOfCore>;

struct Results : VisSGCullingResultsService {
  HRESULT GetCullingResults(const std::vector<CullingResult>*& out) override {
    out = &results;
    return S_OK;
  }
  bool IsModified() override { return isModified; }
  void SetModified(bool modified) override { isModified = modified; }

  std::vector<CullingResult> results;
  bool isModified = true;
};

// A support that shows reps with the scores 0, 1, 2 …
class QORSGResourcesManagerTest : public testing::Test {
 protected:
  ~QORSGResourcesManagerTest() override {
    support->Release();
    for (QORRep* const rep : reps) rep->Destroy();
    composites.clear();
    // The manager is still alive here, so what it remembers is cleared before the living
    // composites are counted.
    manager->ClearForContext(nullptr);
    EXPECT_EQ(OutOfCore::living, 0);
    // These options are shared with the tests that follow.
    for (const auto option : {LDH_ALL_VISIBLE, LDH_TBB_ParallelLoad, LDHBlueBoxOpacity}) SetOption(option, 0);
  }

  void Show(int count) {
    auto service = std::make_unique<Results>();
    for (int i = 0; i < count; ++i) {
      QORRep* const rep = QORRep::CreateRep();
      const QORSGCompositeRing::Ptr ring =
          new QORSGCompositeRingDefaultImpl(QORSGContext::Get(QORSGContext::Default));
      composites.emplace_back(new OutOfCore);
      ring->AddComposite(composites.back(), QORRingAnnounce);
      ring->SetAssociation(rep, QORAssociateRing);
      reps.push_back(rep);
      QORRepWeakRef* const weakRef = rep->GetRepWeakRef();
      service->results.emplace_back(weakRef, static_cast<float>(i));
      // Gives back the reference from GetRepWeakRef(); from here on the culling result alone has
      // to do.
      weakRef->Release();
    }
    // A plain pointer for looking into the service, which the handler owns from the next line on.
    // It is valid until another service is set.
    results = service.get();
    support->GetLetter().GetCullingServicesHandler().SetCullingResultsService(std::move(service));
  }
  static void SetOption(QORSGStaticOptionEnum option, float value) {
    QORSGContext::Get(QORSGContext::Default).GetSGOptionManager()->SetOptionValue(option, value);
  }
  int CountLoads() const {
    int count = 0;
    for (const OutOfCorePtr& composite : composites) count += composite->loads;
    return count;
  }

  const QORCompositeTPtr<QORSGResourcesManager> manager = new QORSGResourcesManagerDefaultImpl;
  QORSupport* const support = new QORSupport(10, 10, nullptr);
  std::vector<QORRep*> reps;
  std::vector<OutOfCorePtr> composites;
  Results* results = nullptr;
  QORSGMsgLoopJobs jobs;
  bool modified = false;
};

}  // namespace

TEST_F(QORSGResourcesManagerTest, LoadsTheMostImportantOfWhatIsSeen) {
  constexpr int Count = 5000;
  Show(Count);
  // The list and the scores stay the same, so both ways of splitting the work must choose the same
  // jobs.
  for (const float smallRanges : {0, 1}) {
    SetOption(LDH_TBB_ParallelLoad, smallRanges);
    jobs.SetMaxNbJobs(Category::LoadRep, 10);
    EXPECT_EQ(manager->Load(support, jobs, 1, modified), S_OK);
    // The score 0 is left out. The count starts anew with each Load(), or the second round would
    // give twice as many.
    EXPECT_EQ(jobs.GetRepCount(QORSGRepCountType::VisibleQMV), Count - 1u);
    EXPECT_EQ(jobs.GetNbJobs(Category::LoadRep), 10);
    // The ten best of the scores 0 to 4999 are 4990 to 4999, so the lowest score still taken is
    // 4990.
    EXPECT_EQ(jobs.GetThreshold(Category::LoadRep), Count - 10);
    EXPECT_EQ(composites[0]->loads, 0);
    // Frames are not reported to the composites unless LDH_ALL_VISIBLE is set, as the next test
    // does.
    EXPECT_EQ(composites[1]->visibleAt, -1);
    jobs.RunJobs();
    // Score 4989 just misses the limit in both rounds, while 4999 runs in each.
    EXPECT_EQ(composites[Count - 11]->job->runs, 0);
  }
  EXPECT_EQ(composites[Count - 1]->job->runs, 2);
  EXPECT_TRUE(modified);
  EXPECT_FALSE(results->isModified);

  float count = 0;
  QORSGContext::Get(QORSGContext::Default)
      .GetSGProfiler()
      ->GetStatValue("LDH_LOADINDICATOR_VISIBLE_QMV", count);
  EXPECT_EQ(count, Count - 1);
}

TEST_F(QORSGResourcesManagerTest, TakesWhatItsOptionsAndSupportsGive) {
  Show(3);
  // The culling results still name this rep, so its weak reference now leads nowhere and has to be
  // skipped. It also leaves reps, or the destructor would destroy it again.
  reps[2]->Destroy();
  reps.pop_back();
  SetOption(LDH_ALL_VISIBLE, 1);
  SetOption(LDHBlueBoxOpacity, 0.5f);
  EXPECT_EQ(manager->Load({nullptr, support}, jobs, 7, modified), S_OK);
  // With these options the score 0 is asked as well, which together with the score 1 makes two.
  // The null support in the list is passed over.
  EXPECT_EQ(CountLoads(), 2);
  EXPECT_EQ(composites[0]->visibleAt, 7);
  EXPECT_EQ(manager->Load({}, jobs, 7, modified), E_INVALIDARG);
  EXPECT_EQ(manager->Load(nullptr, jobs, 7, modified), E_INVALIDARG);
  support->GetLetter().GetCullingServicesHandler().SetCullingResultsService(nullptr);
  EXPECT_EQ(manager->Load(support, jobs, 7, modified), S_OK);
  // A support without culling results is no error, but it adds nothing.
  EXPECT_EQ(CountLoads(), 2);
}

TEST_F(QORSGResourcesManagerTest, CollectsWhenThereIsNothingToLoad) {
  Show(3);
  for (const OutOfCorePtr& composite : composites) {
    manager->RegisterForGarbageCollect(*composite);
    // Registering twice must count as once: a single Forget() is enough below, and a single unload
    // follows.
    manager->RegisterForGarbageCollect(*composite);
  }
  manager->Forget(*composites[1]);
  // Forgetting what is no longer registered does no harm.
  manager->Forget(*composites[1]);
  jobs.SetIsWorkingLoad();
  // While loading goes on nothing is collected, but visible composites still learn the frame. The
  // first has the score 0 and does not count as visible.
  EXPECT_EQ(manager->Collect({support}, jobs, 5, modified), S_FALSE);
  EXPECT_EQ(composites[0]->visibleAt, -1);
  EXPECT_EQ(composites[2]->visibleAt, 5);
  EXPECT_EQ(composites[0]->unloads, 0);

  // Loading is remembered for ten resets, so the eleventh makes the list count as idle and lets
  // Collect() begin.
  for (int frame = 0; frame < 11; ++frame) jobs.ResetIsWorking();
  EXPECT_EQ(manager->Collect(jobs), S_OK);
  EXPECT_EQ(composites[0]->unloads, 1);
  EXPECT_EQ(composites[1]->unloads, 0);
  EXPECT_EQ(jobs.GetNbJobs(Category::UnloadRep), 2);
}

TEST_F(QORSGResourcesManagerTest, ForcesUntilTheDataIsThere) {
  for (int i = 0; i < 3; ++i) composites.emplace_back(new OutOfCore);
  for (const OutOfCorePtr& composite : composites) manager->ForceInCore(*composite);
  composites[1]->isLoaded = true;
  manager->Force(jobs);
  EXPECT_TRUE(jobs.GetIsWorkingLoad());
  // The composite that is already loaded is dropped from the forced ones without being asked; the
  // other two stay until their data is there.
  EXPECT_EQ(manager->GetNbForceInCore(), 2u);
  EXPECT_EQ(CountLoads(), 2);
  // With no room for QMV loads Force() asks nobody, so the count of loads stays at 2.
  jobs.SetMaxNbJobs(Category::LoadQMV, 0);
  manager->Force(jobs);
  EXPECT_EQ(CountLoads(), 2);
  manager->ForgetForceInCore(*composites[0]);
  // The composites belong to the default context, so clearing another one must leave the remaining
  // entry alone.
  manager->ClearForContext(&QORSGContext::Get(QORSGContext::Other));
  EXPECT_EQ(manager->GetNbForceInCore(), 1u);
  manager->ClearForContext(&QORSGContext::Get(QORSGContext::Default));
  EXPECT_EQ(manager->GetNbForceInCore(), 0u);
}

TEST_F(QORSGResourcesManagerTest, WhoIsAskedMayLeaveAndOthersWaitForThePass) {
  for (int i = 0; i < 20; ++i) composites.emplace_back(new OutOfCore);
  for (const OutOfCorePtr& composite : composites) {
    OutOfCore& asked = *composite;
    // The composite calls back into the manager on the thread of the running pass. This must
    // neither block nor upset the pass, even though the composite asked removes itself from both
    // registers.
    asked.onAsked = [&] {
      manager->Forget(asked);
      manager->ForgetForceInCore(asked);
      manager->GetNbForceInCore();
    };
    manager->RegisterForGarbageCollect(asked);
    manager->ForceInCore(asked);
  }
  std::atomic<bool> isLeaving{false};
  // Declared out here because a jthread joins when it is destroyed. Inside the callback it would
  // wait for Forget(), which in turn waits for the pass to end.
  std::jthread other;
  // Replaces the callback set above for the first composite, which therefore stays among the
  // forced ones.
  composites[0]->onAsked = [&] {
    other = std::jthread([&] {
      isLeaving = true;
      manager->Forget(*composites[0]);
      isLeaving = false;
    });
    while (!isLeaving) std::this_thread::yield();
    // Gives Forget() time to return too early. The flag is still set afterwards only if the other
    // thread is held up until the pass is over.
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
    EXPECT_TRUE(isLeaving);
  };
  for (int frame = 0; frame < 11; ++frame) jobs.ResetIsWorking();
  EXPECT_EQ(manager->Collect(jobs), S_OK);
  other.join();
  // Force() will ask this composite again, and that must not start another thread.
  composites[0]->onAsked = nullptr;
  EXPECT_EQ(manager->Collect(jobs), S_OK);
  manager->Force(jobs);
  // The other nineteen left the forced ones when Collect() asked them; only the first is still
  // there.
  EXPECT_EQ(manager->GetNbForceInCore(), 1u);
  // All had left by the second Collect(), so none was asked to unload twice.
  for (const OutOfCorePtr& composite : composites) EXPECT_EQ(composite->unloads, 1);
}

TEST_F(QORSGResourcesManagerTest, TheHostMayForbidDownloads) {
  struct Helper : QORSGCompositeHost1<QORSGPLMHelper, QORSGComposite> {
    void ForgetContext(QORSGContext*) override {}
    void NotifyForcedLoad(QORCompositeTPtr<QORCompModelIdentification>&) override {}
    bool IsDownloadAllowed() override { return false; }
    void EndForcedLoad(bool) override {}
  };
  // No reps are needed, since Load() sets the download limit even when nothing is visible.
  Show(0);
  QORSGContext& context = QORSGContext::Get(QORSGContext::Default);
  context.SetSGPLMHelper(new Helper);
  manager->Load(support, jobs, 1, modified);
  EXPECT_EQ(jobs.GetMaxNbJobs(Category::Download), 0);
  context.SetSGPLMHelper(nullptr);
  manager->Load(support, jobs, 1, modified);
  // The limit of 0 lasts only as long as the helper forbids downloads; the next Load() raises it
  // again.
  EXPECT_GT(jobs.GetMaxNbJobs(Category::Download), 0);
}

TEST_F(QORSGResourcesManagerTest, AKeyKeepsItsFirstSerializationContext) {
  QORCompositeTPtr<QORCompSerializationContext> first, found;
  QORSGContext::Get(QORSGContext::Default)
      .GetSGCompositesFactory()
      ->GetSerializationContextForQMV(nullptr, first);
  // Both calls fail for a key that was never set, but with different codes.
  EXPECT_EQ(manager->GetSerializationContextAssociation(7, found), E_FAIL);
  EXPECT_EQ(manager->UnSetSerializationContextAssociation(7), E_INVALIDARG);
  EXPECT_EQ(manager->SetSerializationContextAssociation(7, first), S_OK);
  // A key in use is not overwritten, not even with null; it has to be unset first.
  EXPECT_EQ(manager->SetSerializationContextAssociation(7, nullptr), E_FAIL);
  EXPECT_EQ(manager->GetSerializationContextAssociation(7, found), S_OK);
  EXPECT_EQ(found, first);
  EXPECT_EQ(manager->UnSetSerializationContextAssociation(7), S_OK);
}
