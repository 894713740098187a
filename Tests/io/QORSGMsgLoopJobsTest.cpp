/*
 * Drives QORSGMsgLoopJobs through single frames and checks how it limits, runs, refuses, merges
 * and passes on jobs. A frame starts with UpdateTimeStamp(), takes jobs by category, runs them
 * with RunJobs() and is closed by ResetIsWorking(); the next timestamp then tells how long it took
 * and adapts the limits. Each test has a context with options of its own, but the IO manager sits
 * in the default context and is replaced for each test. The jobs belong to the fixture, which
 * checks at the end that none is left.
 */
#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <limits>
#include <thread>

#include "System/QORGetEnv.h"
#include "TestJob.h"
#include "composites/QORCompModelIdentification.h"
#include "composites/QORSGContext.h"
#include "composites/QORSGOptionManager.h"
#include "format/QORReadQmvFileMTJob.h"
#include "io/QORIOManagerDefaultImpl.h"
#include "io/QORSGMsgLoopJobs.h"
#include "reps/QOR3DBagRep.h"

using enum QOREIOJobState;
using Category = EQORIOMsgLoopJobCategory;

namespace {

// With options of its own.
class QORSGMsgLoopJobsTest : public testing::Test {
 protected:
  QORSGMsgLoopJobsTest() {
    // A new manager has no jobs waiting from an earlier test and no threads started yet.
    QORSGContext::Get(QORSGContext::Default).SetIOManager(new QORIOManagerDefaultImpl);
  }
  ~QORSGMsgLoopJobsTest() override {
    context->Release();
    kept.clear();
    EXPECT_EQ(TestJob::living, 0);
  }

  void SetOption(QORSGStaticOptionEnum option, float value) {
    context->GetSGOptionManager()->SetOptionValue(option, value);
  }
  float GetOption(QORSGStaticOptionEnum option) {
    float value = 0;
    context->GetSGOptionManager()->GetOptionValue(option, value);
    return value;
  }
  // The fixture keeps the job, so the returned pointer stays valid after the job list is gone and
  // its state can still be checked.
  TestJob* Add(QORSGMsgLoopJobs& jobs, Category category, TestJob::Work work = {}) {
    kept.push_back(MakeJob(1, std::move(work)));
    EXPECT_EQ(jobs.AddMsgLoopJob(*kept.back(), category), S_OK);
    return kept.back().get();
  }
  int64_t Now() const { return context->GetTimeStamp(); }
  // The limit for rep loads after a frame that had so many of them and took so long.
  int FitLimit(int limit, int jobCount, int64_t frameTime) {
    QORSGMsgLoopJobs jobs(context);
    jobs.SetMaxNbJobs(Category::LoadRep, limit);
    // A real timestamp, because RunJobs() stops early in a frame that began too long ago. The end
    // of the frame is then simply claimed, without waiting for it.
    const int64_t begin = Now();
    jobs.UpdateTimeStamp(begin);
    // Marks the frame as one with work; the limits are not adapted after idle frames.
    jobs.SetIsWorkingLoad();
    for (int i = 0; i < jobCount; ++i) Add(jobs, Category::LoadRep);
    jobs.RunJobs();
    // Has to come before the next timestamp, so that the finished frame counts as the previous one
    // when the limits are adapted.
    jobs.ResetIsWorking();
    jobs.UpdateTimeStamp(begin + frameTime);
    return jobs.GetMaxNbJobs(Category::LoadRep);
  }

  QORSGContext* const context = QORSGContext::Create();
  std::vector<TestJobPtr> kept;
};

}  // namespace

TEST_F(QORSGMsgLoopJobsTest, LimitsFollowTheFrameTime) {
  // From a limit of 20, fifteen jobs in 80 ms lower it to 15, in 50 ms raise it to 24, and in 68
  // ms leave it alone. A quick frame with just five jobs still lowers it to 15, a frame without
  // jobs changes nothing, and a limit of 1 does not fall to 0.
  const struct {
    int limit, jobs;
    int64_t frameTime;
    int after;
  } cases[] = {{20, 15, 80, 15}, {20, 15, 50, 24}, {20, 15, 68, 20}, {20, 5, 50, 15},
               {20, 0, 500, 20}, {1, 1, 500, 1},   {2, 2, 10, 3}};
  for (const auto& c : cases) EXPECT_EQ(FitLimit(c.limit, c.jobs, c.frameTime), c.after) << c.frameTime;
  // The option keeps the highest limit reached, from the second case, although the last case ended
  // at 3.
  EXPECT_EQ(GetOption(LDH_LOADJOB_MAXSIZE), 24);

  SetOption(LDH_MAXFRAMETIMEDEVIATION_NEGATIVE, 2);
  SetOption(LDH_MAXFRAMETIMEDEVIATION_POSITIVE, 2);
  EXPECT_EQ(FitLimit(20, 15, 99), 2);
  EXPECT_EQ(FitLimit(20, 15, 33), 37);
  // An infinite framerate leaves no time for a frame, and the limit must still come out as a
  // usable number.
  SetOption(LDH_TARGET_FPS, std::numeric_limits<float>::infinity());
  EXPECT_EQ(FitLimit(20, 15, 99), 2);
}

TEST_F(QORSGMsgLoopJobsTest, IdleFramesChangeNothing) {
  QORSGMsgLoopJobs jobs(context);
  jobs.UpdateTimeStamp(100);
  jobs.UpdateTimeStamp(900);
  EXPECT_EQ(jobs.GetMaxNbJobs(Category::LoadRep), 20);
  EXPECT_FALSE(context->GetSGOptionManager()->DoesOptionExist(LDH_LOADJOB_MAXSIZE));
  // The frame took 800 ms, and 1000 / 800 is 1.25 frames a second. The average below stays 0
  // because it takes in working frames only.
  EXPECT_EQ(QORSGMsgLoopJobs::GetCurrentFramerate(jobs.GetTimeStruct()), 1.25);
  EXPECT_EQ(QORSGMsgLoopJobs::GetAverageWorkingFramerate(jobs.GetTimeStruct()), 0);

  jobs.SetIsWorkingLoad();
  jobs.ResetIsWorking();
  // Loading is remembered for ten resets: the one above and the first nine of this loop. The tenth
  // reset of the loop is the eleventh in all and ends it.
  for (int frame = 0; frame < 10; ++frame, jobs.ResetIsWorking()) EXPECT_TRUE(jobs.GetWasWorkingLoad());
  EXPECT_FALSE(jobs.GetWasWorkingLoad());
  EXPECT_TRUE(jobs.GetWasWorking());
}

TEST_F(QORSGMsgLoopJobsTest, StopsWhenTheTimeOfTheFrameIsOver) {
  // Gives each frame 1000 / 62.5 = 16 ms.
  SetOption(LDH_TARGET_FPS, 62.5f);
  QORSGMsgLoopJobs jobs(context);
  const auto work = [](QORIOJob*, QORIOJob*) { std::this_thread::sleep_for(std::chrono::milliseconds(3)); };
  for (int i = 0; i < 20; ++i) Add(jobs, i % 2 ? Category::LoadRep : Category::UnloadRep, work);
  jobs.UpdateTimeStamp(Now());
  jobs.RunJobs();
  int runs = 0;
  for (const TestJobPtr& job : kept) {
    runs += job->runs;
    // Jobs that found no time go back to Idle and are dropped from the list instead of waiting for
    // the next frame.
    EXPECT_EQ(job->GetState(), job->runs ? Done : Idle);
  }
  EXPECT_GE(runs, 2);
  // Five jobs take at least 15 ms, so a sixth may still start within the 16 ms, but no seventh.
  EXPECT_LE(runs, 6);
  EXPECT_EQ(jobs.GetNbJobs(Category::LoadRep), 0);

  // A late frame still gets something done.
  TestJob* const load = Add(jobs, Category::LoadRep, work);
  TestJob* const unload = Add(jobs, Category::UnloadQMV, work);
  TestJob* const another = Add(jobs, Category::UnloadQMV, work);
  jobs.UpdateTimeStamp(Now() - 1000);
  jobs.RunJobs();
  // One job of each kind runs even though the frame began a second ago; the second unload gets no
  // turn.
  EXPECT_EQ(load->runs + unload->runs, 2);
  EXPECT_EQ(another->GetState(), Idle);
}

TEST_F(QORSGMsgLoopJobsTest, RefusesWhatItCantTake) {
  QORSGMsgLoopJobs jobs(context);
  const TestJobPtr job = MakeJob();
  job->ForceState(Running);
  EXPECT_EQ(jobs.AddMsgLoopJob(*job, Category::LoadRep), E_INVALIDARG);
  job->ForceState(Deferred);
  // Deferred is a state that can be added, so here it is the unknown category that fails, and the
  // job is set back to Idle.
  EXPECT_EQ(jobs.AddMsgLoopJob(*job, static_cast<Category>(7)), E_FAIL);
  EXPECT_EQ(job->GetState(), Idle);
  EXPECT_EQ(jobs.SetMaxNbJobs(Category::LoadRep, -1), E_INVALIDARG);
  EXPECT_EQ(jobs.SetMaxNbJobs(static_cast<Category>(0), 1), E_INVALIDARG);
  EXPECT_EQ(jobs.GetMaxNbJobs(static_cast<Category>(0)), -1);
  jobs.SetMaxNbJobs(Category::LoadRep, 0);
  // A limit of 0 closes the category altogether.
  EXPECT_EQ(jobs.AddMsgLoopJob(*job, Category::LoadRep), E_FAIL);
  EXPECT_EQ(job->GetState(), Idle);
}

TEST_F(QORSGMsgLoopJobsTest, MergingKeepsTheBestWithinTheLimits) {
  QORSGMsgLoopJobs jobs(context);
  jobs.SetMaxNbJobs(Category::LoadRep, 2);
  QORSGMsgLoopJobs part(*context, jobs);
  TestJob* const low = Add(jobs, Category::LoadRep);
  TestJob* const first = Add(part, Category::LoadRep);
  TestJob* const second = Add(part, Category::LoadRep);
  // Lowered only after the job was added. With room for two of the three jobs, this is the one
  // that has to give way.
  low->TrySetPriority(0);
  part.SetIsWorkingUnload();
  part.IncrementRepCount(QORSGRepCountType::MissingDetails);
  jobs.Merge(std::move(part));
  EXPECT_EQ(jobs.GetNbJobs(Category::LoadRep), 2);
  EXPECT_TRUE(first->GetState() == Scheduled && second->GetState() == Scheduled && low->GetState() == Idle);
  // Flags and counts are taken over along with the jobs.
  EXPECT_TRUE(jobs.GetIsWorkingUnload());
  EXPECT_EQ(jobs.GetRepCount(QORSGRepCountType::MissingDetails), 1u);
}

TEST_F(QORSGMsgLoopJobsTest, IOJobsGoToTheThreadsOfTheManager) {
  const auto& manager = QORSGContext::Get(QORSGContext::Default).GetIOManager();
  const auto countWaiting = [&](int& limit) {
    int waiting = 0;
    manager->GetMaxNbJobs(EQORIOJobCategory::Read, limit, waiting);
    return waiting;
  };
  int limit = 0;
  QORSGMsgLoopJobs jobs(context);
  std::atomic<int> elsewhere{0};
  // The thread id is taken here, on the test's thread, and compared with that of the thread which
  // runs the job. The counter is atomic because several threads may add to it.
  const auto work = [&, here = std::this_thread::get_id()](QORIOJob*, QORIOJob*) {
    elsewhere += std::this_thread::get_id() != here;
  };
  for (int i = 0; i < 56; ++i) Add(jobs, Category::IO, work);
  jobs.RunJobs();
  // No thread is running yet, so the jobs handed over stay countable.
  EXPECT_EQ(countWaiting(limit), 56);
  EXPECT_EQ(limit, 1200);
  jobs.SetMaxNbJobs(Category::IO, 1000);
  manager->SetMaxNbJobs(EQORIOJobCategory::Read, 1000);
  // There is nothing new to hand over, so the waiting jobs must not be counted or passed on twice.
  jobs.RunJobs();
  EXPECT_EQ(countWaiting(limit), 56);
  EXPECT_EQ(limit, 799);

  manager->LaunchAsyncProcessing();
  // The threads may be stopped only after each job is done, or the count below could fall short.
  for (const TestJobPtr& job : kept) job->WaitForState(Done, 0);
  manager->StopAsyncProcessing();
  EXPECT_EQ(elsewhere, 56);
}

TEST_F(QORSGMsgLoopJobsTest, FilesAreReadOneByOneOrAtOnce) {
  QORRep* const saved = QOR3DBagRep::CreateRep();
  char* file = nullptr;
  int size = 0;
  ASSERT_EQ(QORWriteQmv(saved, file, size, 7, nullptr, 0), 0);
  saved->Destroy();
  const auto makeBuffer = [&](int length) {
    QORCompositeTPtr<QORIOBuffer> buffer = new QORIOBufferDefaultImpl;
    buffer->Append(file, static_cast<unsigned>(length));
    return buffer;
  };
  // Both ways of reading have to give the same results.
  for (const float atOnce : {0, 2}) {
    SetOption(LDH_QMVMT, atOnce);
    QORSGMsgLoopJobs jobs(context);
    const QORCompositeTPtr<QORCompModelIdentification> whole = new QORCompModelIdentificationDefaultImpl,
                                                       damaged = new QORCompModelIdentificationDefaultImpl;
    // Asks for a reset after each run, so that several readers can share this one callback.
    const TestJobPtr callback =
        MakeJob(0, [](QORIOJob* self, QORIOJob*) { self->ForceState(ResetRequested); });
    const auto makeReader = [&](int length, const QORCompositeTPtr<QORCompModelIdentification>& model) {
      return std::unique_ptr<QORIOJob, ReleaseJob>(
          new QORReadQmvFileMTJob(makeBuffer(length).Get(), model.Get(), callback.get()));
    };
    // One whole file, one cut off after 100 bytes and one whole file whose reader is cancelled
    // below. The last two share a model, which must stay empty for either reason.
    const auto readers = {makeReader(size, whole), makeReader(100, damaged), makeReader(size, damaged)};
    for (const auto& reader : readers) EXPECT_EQ(jobs.AddMsgLoopJob(*reader, Category::LoadQMV), S_OK);
    readers.begin()[2]->ForceState(CancelRequested);
    TestJob* const another = Add(jobs, Category::LoadQMV);
    jobs.RunJobs();
    // The cut-off file is reported as well; only the cancelled reader stays silent.
    EXPECT_EQ(callback->runs, 2);
    EXPECT_EQ(another->runs, 1);
    EXPECT_EQ(readers.begin()[1]->GetState(), Done);
    EXPECT_EQ(readers.begin()[2]->GetState(), Cancelled);
    EXPECT_EQ(damaged->GetUserData(), nullptr);
    auto* const read = static_cast<QORRep*>(whole->GetUserData());
    ASSERT_NE(read, nullptr);
    // The rep that was read belongs to the test and is not destroyed with the model.
    read->Destroy();
  }
  std::free(file);
}

TEST_F(QORSGMsgLoopJobsTest, DumpsTheSizesOfEachFrame) {
  SetOption(LDH_DUMP_JOB_SIZES, 1);
  FitLimit(20, 15, 80);
  const char* const folder = QORGetEnv("QORTemp");
  std::ifstream dump(std::filesystem::path(folder ? folder : "/tmp") / "LDH_DUMP_JOB_SIZES.csv");
  std::string header, line;
  std::getline(dump, header);
  std::getline(dump, line);
  EXPECT_EQ(std::ranges::count(line, ','), std::ranges::count(header, ','));
  // The row starts with the framerate, 1000 / 80.
  EXPECT_EQ(line.substr(0, 5), "12.5,");
  // The last empty column separates the limits from what goes before. The 15 is the rep limit just
  // lowered from 20 by the slow frame.
  EXPECT_EQ(line.substr(line.rfind(",,")), ",,20,20,15,1000,1000,1200");
}
