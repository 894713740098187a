/*
 * Subscribes listeners to a publisher's events, dispatches, and reads from a shared log who was
 * called and in what order. Listener::On appends its name and data to the log and then runs a
 * reaction, through which a test can change the subscriptions or the publisher in the middle of a
 * dispatch. Events are matched by name or, without a name, by the class of the notification. The
 * publisher is counted by reference, and the fixture doesn't release it, so each test has to.
 */
#include <atomic>
#include <chrono>
#include <functional>
#include <gtest/gtest.h>
#include <string>
#include <thread>

#include "System/QORCallbackManager.h"
#include "System/QOREventSubscriber.h"

namespace {

class Changed : public QORNotification {
  QORDeclareClass;
};
QORImplementClass(Changed, QORNotification);

// Derived from Changed, so that one notification can match listeners of two classes.
class ChangedALot : public Changed {
  QORDeclareClass;
};
QORImplementClass(ChangedALot, Changed);

// No event subscriber itself, and the second base moves its address.
struct Padding {
  virtual ~Padding() = default;
  int padding = 0;
};
struct Listener {
  std::string* log;
  char name;
  // Does nothing by default; calling an empty std::function would throw.
  std::function<void(int id)> reaction = [](int) {};

  void On(const char* event, void*, QORNotification*, void* data, int id) {
    *log += name;
    if (data) *log += static_cast<const char*>(data);
    // Stored before the reaction runs, like the log, so both are complete whatever the reaction
    // does.
    lastEvent = event;
    reaction(id);
  }
  std::string lastEvent = {};
};
// Listener::On is registered with a pointer to this class, which differs from the address of its
// Listener part. Without the conversion On would work on the wrong memory.
struct DerivedListener : Padding, Listener {
  explicit DerivedListener(std::string* log) : Listener{log, 'd'} {}
};

struct QOREventSubscriberTest : testing::Test {
  std::string log;
  QOREventSubscriber* const publisher = new QOREventSubscriber;
  Listener a{&log, 'a'}, b{&log, 'b'}, c{&log, 'c'};

  void Dispatch(const char* event, QORNotification* notification = nullptr) {
    GetDefaultCallbackManager(publisher)->DispatchCallbacks(event, notification, publisher);
  }
};

TEST_F(QOREventSubscriberTest, CallsListenersOfTheEventInOrder) {
  // The manager doesn't exist until somebody subscribes; asking for the existing one must not
  // create it.
  EXPECT_EQ(publisher->GetExistingCallbackManager(), nullptr);
  char data[] = "!";
  DerivedListener derived(&log);
  EXPECT_NE(AddCallback(&b, publisher, "Moved", &Listener::On, data), 0);
  // The string is gone after this statement, so the event name has to be copied or looked up by
  // its text.
  const int id = AddCallback(&a, publisher, std::string("Moved").c_str(), &Listener::On);
  AddCallback(&c, publisher, "Turned", &Listener::On);
  AddCallback(&derived, publisher, "Moved", &Listener::On);
  Dispatch("Moved");
  // In order of subscription: b with its data "!", then a, then the derived listener. c waits for
  // another event.
  EXPECT_EQ(log, "b!ad");
  RemoveCallback(publisher, id);
  Dispatch("Moved");
  EXPECT_EQ(log, "b!adb!d");
  // 0 stands for no subscription, which is why the first id above must differ from it.
  EXPECT_EQ(AddCallback(&a, static_cast<QOREventSubscriber*>(nullptr), "Moved", &Listener::On), 0);
  publisher->Release();
}

TEST_F(QOREventSubscriberTest, NotificationWithoutANameReachesListenersOfItsClass) {
  AddCallback(&a, publisher, Changed::ClassName(), &Listener::On);
  AddCallback(&b, publisher, ChangedALot::ClassName(), &Listener::On);
  AddCallback(&c, publisher, Changed::ClassName(), &Listener::On);
  ChangedALot onStack;
  Dispatch(nullptr, &onStack);
  EXPECT_EQ(log, "abc");
  // The listener is told the class of the notification, not the class it subscribed to.
  EXPECT_EQ(a.lastEvent, "ChangedALot");
  Changed plain;
  Dispatch(nullptr, &plain);
  EXPECT_EQ(log, "abcac");
  // The count is still 1 before this call. A dispatch that gave a reference away would have tried
  // to delete an object on the stack.
  EXPECT_EQ(plain.AddRef(), 2u);
  publisher->Release();
}

TEST_F(QOREventSubscriberTest, RemovesBySubscriberEventAndData) {
  char first[] = "1", second[] = "2";
  AddCallback(&a, publisher, "Moved", &Listener::On, first);
  AddCallback(&a, publisher, "Moved", &Listener::On, second);
  AddCallback(&a, publisher, "Turned", &Listener::On);
  AddCallback(&b, publisher, "Turned", &Listener::On);
  // Event and data must both match, so the callback with the second data stays.
  RemoveCallbacksOn(&a, publisher, "Moved", first);
  Dispatch("Moved");
  EXPECT_EQ(log, "a2");
  RemoveSubscriberCallbacks(&a, publisher);
  EXPECT_FALSE(publisher->GetCallbackManager()->HasClients("Moved"));
  EXPECT_TRUE(publisher->GetCallbackManager()->HasClients("Turned"));
  Dispatch("Turned");
  EXPECT_EQ(log, "a2b");
  publisher->Release();
}

// During the first dispatch a removes itself and b and adds c. b is no longer called although its
// turn was still to come, and c has to wait for the next dispatch.
TEST_F(QOREventSubscriberTest, HandlersMayChangeTheListeners) {
  int idOfB = 0;
  a.reaction = [&](int id) {
    RemoveCallback(publisher, id);
    RemoveCallback(publisher, idOfB);
    AddCallback(&c, publisher, "Moved", &Listener::On);
  };
  AddCallback(&a, publisher, "Moved", &Listener::On);
  idOfB = AddCallback(&b, publisher, "Moved", &Listener::On);
  Dispatch("Moved");
  EXPECT_EQ(log, "a");
  Dispatch("Moved");
  EXPECT_EQ(log, "ac");
  publisher->Release();
}

// The reaction gives up the publisher's reference, so there is no Release at the end, and b must
// not be called any more.
TEST_F(QOREventSubscriberTest, PublisherMayDieDuringTheDispatch) {
  a.reaction = [&](int) { publisher->Release(); };
  AddCallback(&a, publisher, "Moved", &Listener::On);
  AddCallback(&b, publisher, "Moved", &Listener::On);
  Dispatch("Moved");
  EXPECT_EQ(log, "a");
}

TEST_F(QOREventSubscriberTest, WhoLeavesWaitsForItsCallsOnOtherThreads) {
  std::atomic<bool> isCalled, mayLeave, hasLeft;
  // Reports that the call is running, waits for permission and lingers before it sets hasLeft. A
  // removal that didn't wait would return during the pause and find hasLeft false.
  a.reaction = [&](int) {
    isCalled = true;
    isCalled.notify_all();
    mayLeave.wait(false);
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    hasLeft = true;
  };
  for (const bool byId : {true, false}) {
    isCalled = mayLeave = hasLeft = false;
    const int id = AddCallback(&a, publisher, "Moved", &Listener::On);
    const int other = AddCallback(&a, publisher, "Turned", &Listener::On);
    // Joined at the end of each round, before the flags are reset and the publisher is released.
    const std::jthread thread([&] { Dispatch("Moved"); });
    isCalled.wait(false);
    // No call of this callback is running. If removing it waited for the other one, the test would
    // hang, as mayLeave is not set yet.
    RemoveCallback(publisher, other);  // doesn't wait
    mayLeave = true;
    mayLeave.notify_all();
    byId ? RemoveCallback(publisher, id) : RemoveSubscriberCallbacks(&a, publisher);
    EXPECT_TRUE(hasLeft);
  }
  publisher->Release();
}

TEST(QORCallbackManager, StandsInForAPublisher) {
  std::string log;
  Listener listener{&log, 'x'};
  QORCallbackManager manager;
  EXPECT_EQ(manager.GetCallbackManager(), &manager);
  const int id = AddCallback(&listener, &manager, "Moved", &Listener::On);
  GetDefaultCallbackManager(&manager)->DispatchCallbacks("Moved", nullptr, nullptr);
  EXPECT_EQ(log, "x");
  QORCallbackManager other;
  AddCallback(&listener, &other, "Moved", &Listener::On);
  // Each callback is the first of its manager, so ids counted per manager would coincide and
  // remove the wrong one.
  RemoveCallback(&other, id);  // not its callback
  EXPECT_TRUE(other.HasClients("Moved"));
}

}  // namespace
