/*
 * Checks timers, durations, the flags for buffered drawing, and the identifiers of draws. Times
 * are compared with lower bounds, because a sleep may last longer than asked.
 */
#include "System/QORRecord.h"
#include "System/QORThreads.h"
#include "base/QORBufferedDrawFlags.h"
#include "base/QORVizDuration.h"
#include "base/QORVizTimer.h"
#include "base/QORVizTimerInteraction.h"
#include "render/QORRepRenderDrawMgt.h"
#include "support/OwnProcess.h"

namespace {

TEST(Timers, AddUpWhileTheyRun) {
  QORVizTimer timer;
  QORVizPerfoInteraction probe;
  int32_t elapsed, processor;
  probe.StartInteraction(nullptr);
  // An interaction without a name is not started, so there is nothing to stop.
  EXPECT_EQ(probe.StopInteraction(elapsed, processor), E_FAIL);
  probe.StartInteraction("turn");
  timer.Start();
  QORSleep(12);
  // A second start must not begin anew: the 12 ms slept so far still count.
  timer.Start();
  timer.Stop();
  const uint64_t ticks = timer.GetTicks();
  QORSleep(3);
  // The timer is already at rest, so the 3 ms since then are not added.
  timer.Stop();
  EXPECT_TRUE(ticks >= 11 && timer.GetTicks() == ticks);
  ASSERT_EQ(probe.StopInteraction(elapsed, processor), S_OK);
  // The probe ran through both sleeps, 12 + 3 ms, but sleeping takes hardly any processor time.
  EXPECT_TRUE(elapsed >= 15 && processor >= 1 && processor < elapsed);
}

TEST(Durations, OwnEachChildOnceAndCopyNone) {
  QORVizDuration whole(std::string(200, 'x').c_str());
  auto* const part = new QORVizDuration("part");
  part->SetTimes(1, 2);
  whole.AddChild(part);
  // The same child is added twice, yet it must be listed once and deleted once.
  whole.AddChild(part);
  // The sum gives back the whole itself, so the copy is taken from a duration that has a child.
  const QORVizDuration copy(whole += *part);
  EXPECT_EQ(whole.GetChildList().Size(), 1);
  EXPECT_EQ(copy.GetChildList().Size(), 0);
  EXPECT_EQ(copy.GetElapsedTime(), 2u);
  // Of the 200 characters the first 127 are kept.
  EXPECT_EQ(copy.GetName(), std::string(127, 'x'));
}

TEST(BufferedDrawFlags, FollowTheEnvironmentOnlyInOldRecordings) {
  ExpectWith("VIDBufferedDraw_OFF", "", [] {
    QORRecord::StartCapture();
    return GetFullBufferedDrawFlag() == 1 && QORRecord::Stop().at("V3DBufferedDrawActivation") == 2;
  });
  ExpectWith("VIDBufferedDraw_OFF", "", [] {
    QORRecord::StartReplay({});
    const int undecided = GetVIDBufferedDrawFlag();
    // A recorded 0 is an answer of its own and differs from the -1 of a recording without entries.
    QORRecord::StartReplay({{"VidBufferedDrawActivation", 0}, {"V3DBufferedDrawActivation", 0}});
    return undecided == -1 && GetVIDBufferedDrawFlag() == 0 && GetV3DBufferedDrawFlag() == 0;
  });
}

TEST(DrawIdentifiers, AreTheSmallestFreeOnes) {
  using Draws = QORRepRenderDrawMgt;
  for (unsigned id = 1; id <= Draws::MaxDraws; ++id) EXPECT_EQ(Draws::PushDraw(), id);
  // Neither number is in use as an identifier, so nothing becomes free and the next push gives 0.
  for (const unsigned id : {0, 51}) Draws::PopDraw(id);
  EXPECT_EQ(Draws::PushDraw(), 0u);
  // Giving 17 back twice frees it once: the three pushes below get 17, 30 and then 0.
  for (const unsigned id : {30, 17, 17}) Draws::PopDraw(id);
  for (const unsigned id : {17, 30, 0}) EXPECT_EQ(Draws::PushDraw(), id);
  // By now 17 has been handed out twice, an even number of times.
  EXPECT_EQ(Draws::IsUsedOddTimes(17), 2);
  // The identifiers are shared by the whole process, so all are given back for later tests.
  for (unsigned id = 1; id <= Draws::MaxDraws; ++id) Draws::PopDraw(id);
}

}  // namespace
