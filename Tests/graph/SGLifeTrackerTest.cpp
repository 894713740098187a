/*
 * Checks that a life tracker, found through a registered entry point, hears of the steps in the
 * life of reps and primitives in their exact order. The diary files each event under the object's
 * address, which still works as a key after the object is gone. The entry point must be registered
 * before the objects to be followed are created.
 */
#include <gtest/gtest.h>
#include <map>
#include <vector>

#include "System/QORGetEntryPoint.h"
#include "base/SGLifeTracker.h"
#include "graph/QORRep.h"
#include "graph/QORRepWeakRef.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QORGPShareCountHandler.h"
#include "support/OwnProcess.h"

namespace {

using Tracker = SGLifeTracker;

struct Diary : Tracker {
  void Follow(const QORRep* rep, Event event) override { lives[rep].push_back(event); }
  void Follow(const QORGraphicPrimitive* primitive, Event event) override {
    lives[primitive].push_back(event);
  }
  std::map<const void*, std::vector<Event>> lives;
};

// A static object, because the entry point is a captureless lambda and has no other way to reach
// the diary.
Diary& GetDiary() {
  static Diary diary;
  return diary;
}

TEST(SGLifeTracker, HearsOfEachStep) {
  ExpectNoFailureWith("SGLifeTracker", "", [] {
    QORRep::CreateRep()->Destroy();  // the library comes later
    QORRegisterEntryPoint("SGLifeTrackerTool", "GetSGLifeTracker",
                          reinterpret_cast<void*>(+[]() -> Tracker* { return &GetDiary(); }));
    QORRep* const rep = QORRep::CreateRep();
    rep->AddRef(), rep->Release();
    QORRepWeakRef* const weakRef = rep->GetRepWeakRef();
    // Locking is recorded like AddRef, so this repeats the three events of the line before the
    // weak reference.
    weakRef->LockRep()->Release();
    weakRef->Release();
    rep->Destroy();
    EXPECT_EQ(
        GetDiary().lives[rep],
        (std::vector{Tracker::Created, Tracker::Referenced, Tracker::TraceReferenced, Tracker::Released,
                     Tracker::Referenced, Tracker::TraceReferenced, Tracker::Released, Tracker::Destroyed}));

    auto* const line = new QOR3DLineGP;
    line->AddRef(), line->Release();
    QORGPShareCountHandler::IncreaseShareCount(*line);
    QORGPShareCountHandler::DecreaseShareCount(*line);
    // The last release appears as Destroyed alone, without a Released before it.
    line->Release();
    EXPECT_EQ(GetDiary().lives[line], (std::vector{Tracker::Created, Tracker::Referenced, Tracker::Released,
                                                   Tracker::Shared, Tracker::Unshared, Tracker::Destroyed}));
    // The rep created before the registration has left no entry of its own.
    EXPECT_EQ(GetDiary().lives.size(), 2u);
  });
}

}  // namespace
