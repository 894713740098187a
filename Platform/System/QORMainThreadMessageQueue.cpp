/*
 * Carries work from other threads to the main thread through one process-wide list of deliveries.
 * A delivery is either a queue, whose command gets a notification, or a counted message for the
 * installed handler. Posting appends under the mutex and signals an eventfd once the host has
 * asked for one. DispatchPending takes entries off on the main thread and calls out with the mutex
 * released.
 */
#include "System/QORMainThreadMessageQueue.h"

#include <algorithm>
#include <deque>
#include <mutex>
#include <string>
#include <sys/eventfd.h>
#include <unordered_set>

#include "System/QORCallbackManager.h"
#include "System/QORHandler.h"
#include "System/QORThreads.h"

QORImplementClass(QORThrMessage, QORBaseUnknown);
QORImplementClass(QORMsgQMultipleMsgsNotif, QORNotification);

const char* AddStringInDico(const char* text, int) {
  if (!text) return nullptr;
  static constinit std::mutex mutex;
  static auto& texts = *new std::unordered_set<std::string>;
  const std::lock_guard lock(mutex);
  // Strings in the set don't move when it grows and none is erased, so the pointer stays valid.
  return texts.emplace(text).first->c_str();
}

QORThrMessage::QORThrMessage(const char* name) : _name(AddStringInDico(name ? name : "")) {}

namespace {

// One of the two: a queue whose command is to be told, or a message for the host.
struct Delivery {
  QORMainThreadMessageQueue* queue;
  QORThrMessage* message;
};

struct Pending {
  std::mutex mutex;
  std::deque<Delivery> deliveries;
  int descriptor = -1;
  ZMOSysMainThreadMsgQ::Handler handler = nullptr;
  void* handlerData = nullptr;

  // The caller holds the mutex, here and in SilenceWhenEmpty.
  void Add(Delivery delivery) {
    deliveries.push_back(delivery);
    if (descriptor >= 0) eventfd_write(descriptor, 1);
  }

  void SilenceWhenEmpty() {
    eventfd_t count;
    // One read sets the counter back to zero, however many posts it has summed up. The descriptor
    // doesn't block, so a read with nothing to fetch returns at once.
    if (deliveries.empty() && descriptor >= 0) eventfd_read(descriptor, &count);
  }
};

Pending& GetPending() {
  static Pending& pending = *new Pending;
  return pending;
}

}  // namespace

QORMainThreadMessageQueue::QORMainThreadMessageQueue(const char*, QORCommand* destination)
    : _destination(destination) {}

QORMainThreadMessageQueue::~QORMainThreadMessageQueue() {
  Pending& pending = GetPending();
  const std::lock_guard lock(pending.mutex);
  // DispatchPending reads _destination through this pointer, so no entry may outlast the queue.
  std::erase_if(pending.deliveries, [this](const Delivery& delivery) { return delivery.queue == this; });
  pending.SilenceWhenEmpty();
}

void QORMainThreadMessageQueue::Post(QORThrMessage*) {
  Pending& pending = GetPending();
  const std::lock_guard lock(pending.mutex);
  // An entry is taken off before its command is told, so a post during the notification gets a new
  // entry.
  if (std::ranges::find(pending.deliveries, this, &Delivery::queue) == pending.deliveries.end()) {
    pending.Add({this, nullptr});
  }
}

ZMOSysMainThreadMsgQ* ZMOSysMainThreadMsgQ::Instance() {
  static ZMOSysMainThreadMsgQ instance;
  Pending& pending = GetPending();
  const std::lock_guard lock(pending.mutex);
  return pending.handler ? &instance : nullptr;
}

void ZMOSysMainThreadMsgQ::Install(Handler handler, void* data) {
  Pending& pending = GetPending();
  const std::lock_guard lock(pending.mutex);
  pending.handler = handler;
  pending.handlerData = data;
}

void ZMOSysMainThreadMsgQ::Post(QORThrMessage* message) {
  if (!message) return;
  // DispatchPending releases this reference after the delivery, also when no handler is installed.
  message->AddRef();
  Pending& pending = GetPending();
  const std::lock_guard lock(pending.mutex);
  pending.Add({nullptr, message});
}

int ZMOSysMainThreadMsgQ::DispatchPending() {
  if (QORThreads::GetCurrentThread() != QORThreads::GetMainThread()) return 0;
  Pending& pending = GetPending();
  std::unique_lock lock(pending.mutex);
  int delivered = 0;
  // What handlers post meanwhile waits for the next call.
  for (size_t left = pending.deliveries.size(); left > 0 && !pending.deliveries.empty(); --left) {
    const Delivery delivery = pending.deliveries.front();
    pending.deliveries.pop_front();
    pending.SilenceWhenEmpty();
    // Copied under the mutex, since Install may change both while the handler runs.
    const Handler handler = pending.handler;
    void* const data = pending.handlerData;
    // The queue may end on another thread meanwhile, and a handler may wait for that thread.
    QORCommand* const destination = delivery.queue ? delivery.queue->_destination : nullptr;
    const QORHandler<QORCallbackManager> manager(destination ? destination->GetExistingCallbackManager()
                                                             : nullptr);
    // Handlers may post, and Post takes this same mutex: to hold it here would be a deadlock.
    lock.unlock();
    if (manager) {
      QORMsgQMultipleMsgsNotif notification;
      manager->DispatchCallbacks(nullptr, &notification, destination);
    }
    if (delivery.message) {
      if (handler) handler(*delivery.message, data);
      delivery.message->Release();
    }
    ++delivered;
    lock.lock();
  }
  return delivered;
}

int ZMOSysMainThreadMsgQ::GetWaitDescriptor() {
  Pending& pending = GetPending();
  const std::lock_guard lock(pending.mutex);
  if (pending.descriptor < 0) {
    // Starts at 1 when deliveries came before the descriptor existed, as Add couldn't signal
    // those.
    pending.descriptor = eventfd(pending.deliveries.empty() ? 0 : 1, EFD_CLOEXEC | EFD_NONBLOCK);
  }
  return pending.descriptor;
}
