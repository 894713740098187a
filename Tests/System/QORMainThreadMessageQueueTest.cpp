/*
 * Posts messages from several threads and checks that they are delivered on the main thread when
 * it calls DispatchPending. Pump is a command that owns a queue, subscribes to its own
 * notification and counts the deliveries. Its switches make it post again or join a thread while
 * it is being called. The last test installs a host function, which receives the messages instead.
 */
#include <gtest/gtest.h>
#include <memory>
#include <poll.h>
#include <string>
#include <thread>
#include <vector>

#include "System/QORMainThreadMessageQueue.h"

namespace {

class Pump : public QORCommand {
 public:
  Pump() : QORCommand(nullptr, "Pump"), queue(nullptr, this) {
    AddAnalyseNotificationCB(nullptr, QORMsgQMultipleMsgsNotif::ClassName(), &Pump::OnMessages);
  }
  // Removed here, while the members that OnMessages uses still exist.
  ~Pump() override { RemoveSubscriberCallbacks(this, this); }
  void OnMessages(const char*, void*, QORNotification*, void*, int) {
    // Counted before the join, because the thread to be joined may be waiting for this number to
    // change.
    ++pumped;
    if (postAgain) Post();
    if (thread.joinable()) thread.join();
  }
  void Post() {
    auto* const message = new QORThrMessage;
    queue.Post(message);
    // Gives up the reference from creation; what the queue keeps has to be held by the queue.
    message->Release();
  }

  QORMainThreadMessageQueue queue;
  std::atomic<int> pumped = 0;
  bool postAgain = false;
  std::thread thread;
};

bool IsWaiting() {
  pollfd descriptor{ZMOSysMainThreadMsgQ::GetWaitDescriptor(), POLLIN, 0};
  // With a timeout of 0, poll just tells whether something is pending and doesn't wait.
  return poll(&descriptor, 1, 0) == 1;
}

}  // namespace

TEST(QORMainThreadMessageQueue, ManyPostsReachTheCommandOnceOnTheMainThread) {
  Pump pump;
  std::thread([&] {
    for (int i = 0; i < 5; ++i) pump.Post();
    // Called on another thread, this delivers nothing.
    EXPECT_EQ(ZMOSysMainThreadMsgQ::DispatchPending(), 0);
  }).join();
  EXPECT_EQ(pump.pumped, 0);
  EXPECT_TRUE(IsWaiting());
  pump.postAgain = true;
  // The five posts make one delivery. The message posted during it waits for the next call, or
  // this one would not end.
  EXPECT_EQ(ZMOSysMainThreadMsgQ::DispatchPending(), 1);
  EXPECT_EQ(pump.pumped, 1);
  EXPECT_TRUE(IsWaiting());
  pump.postAgain = false;
  EXPECT_EQ(ZMOSysMainThreadMsgQ::DispatchPending(), 1);
  EXPECT_FALSE(IsWaiting());
}

TEST(QORMainThreadMessageQueue, DeadQueueIsNotDelivered) {
  auto pump = std::make_unique<Pump>();
  pump->Post();
  pump.reset();
  // The dead queue must also take back its signal, or the main thread would wake for nothing.
  EXPECT_FALSE(IsWaiting());
  EXPECT_EQ(ZMOSysMainThreadMsgQ::DispatchPending(), 0);
}

// For the data-race checks.
TEST(QORMainThreadMessageQueue, EndsOnAnotherThreadWhileItIsDelivered) {
  std::atomic<bool> isOver = false;
  // Pumps come and go here while the main thread delivers, so destruction and delivery can meet at
  // any point.
  const std::jthread other([&] {
    for (int i = 0; i < 100; ++i) {
      Pump pump;
      pump.Post();
      std::this_thread::yield();
    }
    isOver = true;
  });
  while (!isOver) ZMOSysMainThreadMsgQ::DispatchPending();
  EXPECT_EQ(ZMOSysMainThreadMsgQ::DispatchPending(), 0);
}

TEST(QORMainThreadMessageQueue, ACommandMayWaitForTheThreadWhoseQueueItAnswers) {
  Pump pump;
  pump.thread = std::thread([&] {
    // This queue is destroyed as soon as pumped changes, while OnMessages is still joining this
    // thread. A destructor that waited for the delivery to end would block both threads.
    QORMainThreadMessageQueue own(nullptr, &pump);
    own.Post(nullptr);
    while (pump.pumped == 0) std::this_thread::yield();
  });
  while (pump.pumped == 0) ZMOSysMainThreadMsgQ::DispatchPending();
  EXPECT_FALSE(pump.thread.joinable());
}

TEST(ZMOSysMainThreadMsgQ, HostReceivesWhatItInstalledItselfFor) {
  EXPECT_EQ(ZMOSysMainThreadMsgQ::Instance(), nullptr);
  std::vector<std::string> names;
  ZMOSysMainThreadMsgQ::Install(
      [](const QORThrMessage& message, void* data) {
        // The name is passed as a copy with an address of its own, so it can only be found by its
        // text.
        EXPECT_EQ(message.GetName(), AddStringInDico(std::string(message.GetName()).c_str(), 1));
        static_cast<std::vector<std::string>*>(data)->push_back(message.GetName());
      },
      &names);
  for (const char* name : {"VisitMsg", "TraverseMsg"}) {
    auto* const message = new QORThrMessage(name);
    ZMOSysMainThreadMsgQ::Instance()->Post(message);
    message->Release();
  }
  EXPECT_EQ(ZMOSysMainThreadMsgQ::DispatchPending(), 2);
  EXPECT_EQ(names, (std::vector<std::string>{"VisitMsg", "TraverseMsg"}));
  // The function writes to a local vector, so it has to be taken out before the test ends.
  ZMOSysMainThreadMsgQ::Install(nullptr);
  EXPECT_EQ(ZMOSysMainThreadMsgQ::Instance(), nullptr);
}
