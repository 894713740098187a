#include <gtest/gtest.h>

#include "filters/QORFilterNotification.h"
#include "filters/QORVisFilter.h"

namespace {

struct Filter : QORVisFilter {};

struct Bag {
  void Hear(const char*, void* sender, QORNotification* notification, void*, int) {
    filter = static_cast<QORFilterEventSender*>(sender)->GetFilter();
    heard = static_cast<QORFilterNotification*>(notification)->GetFilterNotificationType();
  }
  QORVisFilter* filter = nullptr;
  int heard = -1;
};

TEST(QORVisFilter, TellsSubscribersWhatChanged) {
  Filter* const filter = new Filter;
  filter->SendFilterNotification(QORFilterNotificationType(1));
  Bag bag;
  AddCallback(&bag, filter->GetSender(), QORFilterNotification::ClassName(), &Bag::Hear);
  filter->SendFilterNotification(QORFilterNotificationType(3));
  EXPECT_EQ(3, bag.heard);
  EXPECT_EQ(filter, bag.filter);
  filter->Release();
}

}  // namespace
