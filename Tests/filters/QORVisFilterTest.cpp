/*
 * Checks how a filter shares its letter and its life among copies, interfaces, weak references and
 * the queue of work due before a draw, and how annotation values pack, compare and copy. The
 * letters append to a string owned by the test, so the order of the characters shows when updates
 * and destruction took place. The queue belongs to a manager that several tests use, so what a
 * test adds must be run or dropped before its log goes away.
 */
#include <gtest/gtest.h>
#include <string>

#include "Engine/IVisSG.h"
#include "System/QORHolder.h"
#include "filters/QORFilterNotification.h"
#include "filters/QORVisAnnotationValue.h"
#include "filters/QORVisBeforeDrawData.h"
#include "filters/QORVisFilter.h"
#include "filters/l_QORVisFilter.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplication.h"

namespace {

// Writes "u" for an update and "~" for its end.
struct Letter : l_QORVisFilter {
  explicit Letter(std::string& log) : log(log) {}
  ~Letter() override { log += '~'; }
  void Update() override { log += 'u'; }
  std::string& log;
};

struct Filter : QORVisFilter {
  explicit Filter(std::string& log) : QORVisFilter(new Letter(log)) { ActivateAutomaticUpdate(); }
};

struct Bag {
  void Hear(const char*, void* sender, QORNotification* notification, void*, int) {
    filter = static_cast<QORFilterEventSender*>(sender)->GetFilter();
    heard = static_cast<QORFilterNotification*>(notification)->GetFilterNotificationType();
  }
  QORVisFilter* filter = nullptr;
  int heard = -1;
};

TEST(QORVisFilter, ACopySharesTheLetterAndTellsItsOwnSubscribers) {
  std::string log;
  QORHolder<Filter> original(new Filter(log)), copy(new Filter(*original));
  Bag bag;
  AddCallback(&bag, copy->GetSender(), QORFilterNotification::ClassName(), &Bag::Hear);
  original->SendFilterNotification(QORFilterCleared);
  EXPECT_EQ(-1, bag.heard);
  // The letter has to outlive the first of its two owners: were it destroyed here, the "~" would
  // come before the "u".
  original.reset();
  copy->SendFilterNotification(QORFilterPathAdded);
  EXPECT_EQ(QORFilterPathAdded, bag.heard);
  EXPECT_EQ(copy.get(), bag.filter);
  copy->Update();
  copy.reset();
  EXPECT_EQ("u~", log);
}

TEST(QORVisFilter, ItsInterfaceKeepsItAliveAndAWeakReferenceDoesNot) {
  std::string log;
  Filter* const filter = new Filter(log);
  const QORHolder<QORVisFilterWeakRef> weak(filter->GetWeakRef());
  void* found = nullptr;
  EXPECT_EQ(E_FAIL, filter->QueryInterface(IID_IVisSGLayerFilter, &found));
  ASSERT_EQ(S_OK, filter->GetIVisSGFilter()->QueryInterface(IID_IVisSGFilter, &found));
  // Gives up the test's own reference; from here the one taken by QueryInterface keeps the filter
  // alive, until the Release below.
  filter->Release();
  EXPECT_EQ(weak->GiveFilter(), static_cast<IVisSGFilter*>(found)->GetObject());
  static_cast<IVisSGFilter*>(found)->Release();
  EXPECT_EQ(nullptr, weak->GiveFilter());
}

TEST(QORVisBeforeDrawDataManager, UpdatesEachLivingFilterOnce) {
  QORVisBeforeDrawDataManager& manager = *QORVisBeforeDrawDataManager::GetManager();
  std::string living, dead;
  QORHolder<Filter> first(new Filter(living)), second(new Filter(dead));
  // The first filter is queued twice but must be updated once. The second is gone before the run,
  // so its log may hold no "u".
  for (Filter* const filter : {first.get(), second.get(), first.get()})
    manager.AddData(QORHolder<QORVisBeforeDrawData>(filter->GiveUpdateData()).get());
  second.reset();
  manager.Run();
  manager.Run();
  EXPECT_EQ("u", living);
  EXPECT_EQ("~", dead);
}

TEST(QORVisBeforeDrawDataManager, WhatIsAddedDuringARunWaitsAndGoesWithTheLastUser) {
  struct Again : QORVisBeforeDrawData {
    explicit Again(std::string& log) : log(log) {}
    ~Again() override { log += '~'; }
    void Run() override {
      log += 'r';
      // Queues itself again from inside a run. If the manager handled additions in the same run,
      // this would never end.
      QORVisBeforeDrawDataManager::GetManager()->AddData(this);
    }
    std::string& log;
  };
  std::string log;
  QORVisBeforeDrawDataManager::AddRef();
  QORVisBeforeDrawDataManager::GetManager()->AddData(QORHolder<Again>(new Again(log)).get());
  QORVisBeforeDrawDataManager::GetManager()->Run();
  QORVisBeforeDrawDataManager::GetManager()->Run();
  // Ends the use begun by AddRef. The object still waits in the queue, so it is destroyed here
  // without a third "r", while log still exists.
  QORVisBeforeDrawDataManager::Release();
  EXPECT_EQ("rr~", log);
}

TEST(QORVisAnnotationValue, ComparesItsWordsAndHoldsAMaterialOrAnApplication) {
  using Value = QORVisAnnotationValue;
  Value value;
  EXPECT_EQ(Value(), value);
  value.SetPropertyValue(Value::ValueAlpha, 0x12345678);
  // Alpha is the low byte of the RGBA word: 0x12345678 is cut to 0x78, and the other three bytes
  // stay 0.
  EXPECT_EQ(0x78u, value.GetPropertyValue(Value::ValueRGBA));
  EXPECT_NE(Value(), value);
  // Each mode must replace the one before it and leave the setting for RGB alone.
  for (const auto mode : {Value::Overrules, Value::Cancels, Value::Yields}) {
    value.SetInheritance(Value::InheritAlpha, mode);
    EXPECT_EQ(mode, value.GetInheritance(Value::InheritAlpha));
    EXPECT_EQ(Value::Yields, value.GetInheritance(Value::InheritRGB));
  }

  const QORHolder<QORGraphicMaterial> material(new QORGraphicMaterial);
  const QORMaterialApplication application(material.get(), 1, 2);
  value.SetMaterial(material.get());
  EXPECT_EQ(Value(value), value);
  // A value holds one or the other: the material has to be cleared with null before an application
  // is accepted.
  EXPECT_EQ(E_FAIL, value.SetMaterialApplication(application));
  value.SetMaterial(nullptr);
  EXPECT_EQ(S_FALSE, value.SetMaterialApplication(QORMaterialApplication()));
  EXPECT_EQ(S_OK, value.SetMaterialApplication(application));
  const Value copy = value;
  // An application makes a value differ even from its own copy, unlike the material above.
  EXPECT_NE(copy, value);
  value = Value();
  QORMaterialApplication found;
  EXPECT_EQ(E_FAIL, value.GetMaterialApplication(found));
  EXPECT_EQ(S_OK, copy.GetMaterialApplication(found));
  EXPECT_EQ(material.get(), found.GetGraphicMaterial());
}

}  // namespace
