/*
 * Checks the run-time class descriptions that the QORDeclareClass and QORImplementClass macros
 * give to a small family of classes. The classes here are the data: a chain from Vehicle over Car
 * to Van, a data extension, and a root that stands outside QORBaseUnknown. The tests query them
 * through MetaObject and through objects. The last two go below the macros and ask zmo::internal
 * directly, to see that one name leads to one meta class.
 */
#include <gtest/gtest.h>
#include <set>
#include <thread>
#include <vector>

#include "System/QORMetaClass.h"
#include "System/QORNotification.h"

namespace {

class Vehicle : public QORBaseUnknown {
  QORDeclareClass;
  static const char* STARTED();
};
QORImplementClass(Vehicle, QORBaseUnknown);
QORImplementEvent(Vehicle, STARTED);

class Car : public Vehicle {
  QORDeclareClass;
  using Vehicle::IsAKindOf;
  // Shares its name with the inherited queries but asks something else. The using-declaration
  // above keeps those of Vehicle visible, which a member of the same name would otherwise hide.
  int IsAKindOf(int wheels) const { return wheels == 4; }
};
QORImplementClass(Car, Vehicle);

class Van : public Car {
  QORDeclareClass;
};
QORImplementClass(Van, Car);

class VehicleExt : public QORBaseUnknown {
  QORDeclareClass;
};
// The extension names Vehicle only as text and derives from QORBaseUnknown, so Vehicle and its
// descendants are no kind of VehicleExt.
QORImplementClass(VehicleExt, QORBaseUnknown, QORMetaClass::DataExtension, "Vehicle");

class Rootless {
  QORDeclareRootClass;
  virtual ~Rootless() = default;
};
QORImplementRootClass(Rootless);

class RootlessChild : public Rootless {
  QORDeclareClass;
};
QORImplementClass(RootlessChild, Rootless);

TEST(QORMetaClass, KnowsItsAncestorsByPointerAndByName) {
  struct {
    QORMetaClass* meta;
    QORMetaClass* other;
    int isAKindOf;
  } const cases[] = {
      {Van::MetaObject(), Van::MetaObject(), 1},
      {Van::MetaObject(), Vehicle::MetaObject(), 1},
      {Van::MetaObject(), QORBaseUnknown::MetaObject(), 1},
      {Vehicle::MetaObject(), Van::MetaObject(), 0},
      {Van::MetaObject(), VehicleExt::MetaObject(), 0},
      {RootlessChild::MetaObject(), Rootless::MetaObject(), 1},
      {RootlessChild::MetaObject(), QORBaseUnknown::MetaObject(), 0},
  };
  for (const auto& [meta, other, expected] : cases) {
    EXPECT_EQ(meta->IsAKindOf(other), expected) << meta->GetMetaName() << ' ' << other->GetMetaName();
    EXPECT_EQ(meta->IsAKindOf(other->GetMetaName()), expected) << meta->GetMetaName();
  }
  // The casts pick the overload, since a bare nullptr would fit both pointer types.
  EXPECT_EQ(Van::MetaObject()->IsAKindOf(static_cast<const char*>(nullptr)), 0);
  EXPECT_EQ(Van::MetaObject()->IsAKindOf(static_cast<const QORMetaClass*>(nullptr)), 0);
}

TEST(QORMetaClass, MacrosWriteTheIdentity) {
  const Van van;
  EXPECT_STREQ(van.IsA(), "Van");
  EXPECT_TRUE(van.IsAKindOf("Car"));
  EXPECT_TRUE(van.IsAKindOf(4));
  // Asked through a base reference, so the answer has to come from the object's dynamic type.
  EXPECT_EQ(static_cast<const QORBaseUnknown&>(van).GetMetaObject(), Van::MetaObject());
  EXPECT_NE(Van::ClassId(), Car::ClassId());
  EXPECT_STREQ(VehicleExt::MetaObject()->GetExtendedType(), "Vehicle");
  EXPECT_EQ(VehicleExt().GetMetaObject()->GetKind(), 2);
  const RootlessChild child;
  EXPECT_STREQ(static_cast<const Rootless&>(child).IsA(), "RootlessChild");
}

TEST(QORMetaClass, EventsExistOnlyAsMetaClasses) {
  EXPECT_STREQ(Vehicle::STARTED(), "VehicleSTARTEDEvt");
  EXPECT_EQ(Vehicle::STARTED(), Vehicle::STARTED());
  // Asking again under the event's name must find the meta class that exists already; the check
  // below compares pointers, not text.
  const QORMetaClass* const meta =
      zmo::internal::MakeMetaObject("VehicleSTARTEDEvt", 0, QORNotification::MetaObject());
  EXPECT_EQ(meta->GetMetaName(), Vehicle::STARTED());
}

TEST(QORMetaClass, ThreadsThatAskFirstGetOneMetaClass) {
  std::vector<QORMetaClass*> found(8);
  std::vector<std::thread> threads;
  // The vector has its full size beforehand and each thread writes its own element, so the results
  // need no lock.
  for (QORMetaClass*& meta : found) {
    threads.emplace_back([&meta] {
      meta = zmo::internal::fct_RetrieveMetaObject("AskedByManyThreads", 1, QORBaseUnknown::MetaObject(),
                                                   "QORNull", "Halvorn", 16);
    });
  }
  for (std::thread& thread : threads) thread.join();
  // Equal pointers collapse in the set, so a size of 1 means one object for all eight threads.
  // Eight nulls would give 1 too, hence the next check.
  EXPECT_EQ(std::set(found.begin(), found.end()).size(), 1u);
  EXPECT_NE(found[0], nullptr);
}

}  // namespace
