/*
 * Checks how a viewpoint announces changes and its end, names its algorithms and recycles display
 * lists. The fixture owns one viewpoint and notes the name of each event it hears, so number and
 * order can be compared. Tests subscribe before they make the change they want to hear.
 */
#include <gtest/gtest.h>
#include <string>
#include <utility>
#include <vector>

#include "culling/QORPooledDisplayList.h"
#include "viewpoint/QOR3DViewpoint.h"
#include "viewpoint/QORViewpoint.h"

namespace {

class ViewpointEventsTest : public testing::Test {
 protected:
  ~ViewpointEventsTest() override {
    if (viewpoint) viewpoint->Release();
  }
  void Listen(const char* event) { AddCallback(this, viewpoint, event, &ViewpointEventsTest::OnEvent); }
  void OnEvent(const char* event, void*, QORNotification*, void*, int) { events.push_back(event); }

  QORViewpoint* viewpoint = new QOR3DViewpoint;
  std::vector<std::string> events;
};

TEST_F(ViewpointEventsTest, ChangesAreGatheredBetweenBrackets) {
  viewpoint->BeginModification();
  viewpoint->Modify();
  viewpoint->EndModification(0);
  EXPECT_FALSE(viewpoint->IsInitDone());

  Listen(QORViewpoint::VIEWPOINT_MODIFIED());
  viewpoint->BeginModification();
  viewpoint->BeginModification();
  viewpoint->Modify();
  viewpoint->EndModification(1);
  // The outer bracket is still open, so this change is held back too, and both changes give a
  // single event.
  viewpoint->Modify();
  EXPECT_TRUE(events.empty());
  viewpoint->EndModification(1);
  EXPECT_EQ(events, std::vector<std::string>{"QORViewpointVIEWPOINT_MODIFIEDEvt"});
  EXPECT_TRUE(viewpoint->IsInitDone());
}

TEST_F(ViewpointEventsTest, SubscribersHearOfTheEnd) {
  Listen(QORViewpoint::VIEWPOINT_DESTROYED());
  Listen(QOR3DViewpoint::VIEWPOINT3D_DESTROYED());
  // Emptying the member first keeps the fixture's destructor from releasing the viewpoint twice.
  std::exchange(viewpoint, nullptr)->Release();
  EXPECT_EQ(events, (std::vector<std::string>{"QOR3DViewpointVIEWPOINT3D_DESTROYEDEvt",
                                              "QORViewpointVIEWPOINT_DESTROYEDEvt"}));
}

TEST_F(ViewpointEventsTest, AlgorithmsAreNamedTogether) {
  viewpoint->SetAlgo("first", nullptr, "third");
  EXPECT_STREQ(viewpoint->GetAlgo(0), "first");
  EXPECT_STREQ(viewpoint->GetAlgo(1), "");
  // Without a first name the second one is not taken, so index 1 still reads as empty.
  viewpoint->SetAlgo(nullptr, "second", nullptr);
  EXPECT_STREQ(viewpoint->GetAlgo(1), "");
  EXPECT_EQ(viewpoint->GetAlgo(3), nullptr);
}

TEST_F(ViewpointEventsTest, FilledDisplayListsGoBackToThePool) {
  QORPooledDisplayList* const first = viewpoint->GetPooledDisplayList();
  viewpoint->AddFilledDisplayList(first);
  viewpoint->AddFilledDisplayList(first);
  viewpoint->AddFilledDisplayList(nullptr);
  EXPECT_EQ(viewpoint->GetFilledDisplayList().Size(), 1);
  viewpoint->ResetFilledDisplayList();
  ASSERT_EQ(viewpoint->GetPooledDisplayList(), first);

  viewpoint->AddFilledDisplayList(first);
  // The next reset now empties the list without returning its entries to the pool, so the pool
  // hands out another one and the test must release both.
  viewpoint->DoNotResetFilledDisplayList();
  viewpoint->ResetFilledDisplayList();
  EXPECT_EQ(viewpoint->GetFilledDisplayList().Size(), 0);
  QORPooledDisplayList* const second = viewpoint->GetPooledDisplayList();
  EXPECT_NE(second, first);
  first->ReleaseDL();
  second->ReleaseDL();
}

}  // namespace
