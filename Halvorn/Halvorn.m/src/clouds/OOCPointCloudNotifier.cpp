/*
 * Posts messages from a thread of its own, so that callers only set bits. These gather under the
 * mutex until Run takes them together, posts one message for each kind and rests.
 */
#include "clouds/OOCPointCloudNotifier.h"

#include <utility>

#include "System/QORHolder.h"
#include "System/QORMainThreadMessageQueue.h"

namespace {

constexpr std::chrono::milliseconds Pause(100);

void Post(const char* name) {
  if (ZMOSysMainThreadMsgQ* const queue = ZMOSysMainThreadMsgQ::Instance())
    queue->Post(QORHolder<QORThrMessage>(new QORThrMessage(name)).get());
}

}  // namespace

OOCPointCloudNotifier::~OOCPointCloudNotifier() {
  {
    const std::lock_guard lock(_mutex);
    _isStopped = true;
  }
  _changed.notify_all();
  _thread.join();
}

void OOCPointCloudNotifier::Raise(unsigned requests) {
  {
    const std::lock_guard lock(_mutex);
    _requests |= requests;
  }
  _changed.notify_one();
}

void OOCPointCloudNotifier::HasTraversed() {
  {
    const std::lock_guard lock(_mutex);
    // Replaces the pending bits, so a Traverse not yet taken by Run is dropped.
    _requests = Visit;
  }
  _changed.notify_one();
}

void OOCPointCloudNotifier::Run() {
  std::unique_lock lock(_mutex);
  for (;;) {
    _changed.wait(lock, [this] { return _isStopped || _requests != 0; });
    if (_isStopped) return;
    const unsigned requests = std::exchange(_requests, 0);
    // Posting without the lock keeps Raise from waiting for it.
    lock.unlock();
    if (requests & Visit) Post("OOCPointCloudVisitMsg");
    if (requests & Traverse) Post("OOCPointCloudTraverseMsg");
    lock.lock();
    // Only a stop ends the pause early; requests raised meanwhile merge and wait.
    if (_changed.wait_for(lock, Pause, [this] { return _isStopped; })) return;
  }
}
