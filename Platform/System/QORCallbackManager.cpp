/*
 * Stores the callbacks of one publisher by event name and calls them when an event is dispatched.
 * AddCallback hands out an id, which is the key for removal and gives the order of calls.
 * DispatchCallbacks works on a copy of the listeners and looks each one up again right before its
 * call, so handlers may change the registrations meanwhile. One mutex guards the events, and the
 * running calls are recorded so that the removing methods, apart from RemoveAllCallbacks, can wait
 * for them.
 */
#include "System/QORCallbackManager.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "System/QORRunningCalls.h"
#include "System/QORSysWeakRef.h"

QORImplementClass(QORCallbackManager, QOREventSubscriber);

namespace {

struct Callback {
  void* subscriber;
  QORCallbackMethod method;
  void* data;
};

// Unique in the process, so that an id given to the wrong publisher removes nobody else's callback.
// Never 0 (failure) nor -1 (unset).
int NextId() {
  static constinit std::atomic<uint32_t> last{0};
  int id;
  do {
    // The mask keeps ids from becoming negative. The very first value is 0 and is skipped, so ids
    // start at 1; after 0x7FFFFFFF they start over at 1.
    id = static_cast<int>(last.fetch_add(1, std::memory_order_relaxed) & 0x7FFFFFFF);
  } while (id == 0);
  return id;
}

}  // namespace

struct QORCallbackManager::Callbacks {
  struct Event {
    std::string name;
    std::map<int, Callback> callbacks;            // ids grow: this is the order of registration
    // Sorted by subscriber first, so the callbacks of one subscriber lie side by side and are
    // found without a search through all of them.
    std::set<std::pair<void*, int>> subscribers;  // with the ids of their callbacks

    bool Remove(int id) {
      const auto found = callbacks.find(id);
      if (found == callbacks.end()) return false;
      // Goes first, because it reads the subscriber from the entry that is erased next.
      subscribers.erase({found->second.subscriber, id});
      callbacks.erase(found);
      return true;
    }
  };
  struct Call {
    void* subscriber;
    int id;
    bool operator==(const Call&) const = default;
  };

  std::mutex mutex;
  std::vector<Event> events;  // few a publisher
  // The callbacks of all events together. It changes under the mutex but is read without it, so
  // that publishers without listeners get by without locking.
  std::atomic<size_t> count{0};
  QORRunningCalls<Call> calls;

  // To be called with the mutex held; the pointer holds only until an event is added.
  const Event* Find(const char* name) const {
    const auto it =
        std::find_if(events.begin(), events.end(), [&](const Event& e) { return e.name == name; });
    return it == events.end() ? nullptr : &*it;
  }

  bool Has(int id) const {
    return std::any_of(events.begin(), events.end(),
                       [&](const Event& e) { return e.callbacks.contains(id); });
  }

  // Removes those callbacks of the subscriber for which `unwanted(event name, callback)` holds. Thousands may
  // listen to one publisher, and leave one by one.
  template <class F>
  void RemoveOf(void* subscriber, F&& unwanted) {
    std::unique_lock lock(mutex);
    for (Event& event : events) {
      // Ids are at least 1, so this finds the subscriber's first entry. With (A,3), (A,7) and
      // (B,5), a search for A starts at (A,3) and stops at (B,5).
      auto next = event.subscribers.lower_bound({subscriber, 0});
      while (next != event.subscribers.end() && next->first == subscriber) {
        // Steps on before the removal, which would invalidate an iterator to the erased entry.
        const int id = (next++)->second;
        // Remove yields true or false, which lowers the count by 1 or 0.
        if (unwanted(event.name, event.callbacks.at(id))) count -= event.Remove(id);
      }
    }
    // Also for those that were removed before, but not for those that stay.
    calls.WaitFor(lock, [&](const Call& call) { return call.subscriber == subscriber && !Has(call.id); });
  }

  // A copy, since the handlers may change the callbacks.
  std::vector<std::pair<int, Callback>> Listeners(const char* event, const QORNotification* notification) {
    std::vector<std::pair<int, Callback>> listeners;
    const std::lock_guard lock(mutex);
    for (const Event& each : events) {
      if (event ? each.name == event : notification->IsAKindOf(each.name.c_str())) {
        listeners.insert(listeners.end(), each.callbacks.begin(), each.callbacks.end());
      }
    }
    // Without an event name several classes may match, each sorted only in itself. Ids 2 and 9 of
    // a base class and 5 of the derived one become 2, 5, 9.
    if (!event) std::ranges::sort(listeners, {}, &std::pair<int, Callback>::first);
    return listeners;
  }
};

QORCallbackManager::QORCallbackManager() : m_callbacks(std::make_unique<Callbacks>()) {
  m_manager = this;
}
QORCallbackManager::~QORCallbackManager() = default;

int QORCallbackManager::HasClients(const char* event) const {
  if (!event || m_callbacks->count.load(std::memory_order_relaxed) == 0) return 0;
  const std::lock_guard lock(m_callbacks->mutex);
  const Callbacks::Event* const found = m_callbacks->Find(event);
  // An event stays in the list after its last callback has left, so finding it isn't enough.
  return found && !found->callbacks.empty();
}

void QORCallbackManager::DispatchCallbacks(const char* event, QORNotification* notification, void* sender) {
  if ((!event && !notification) || m_callbacks->count.load(std::memory_order_relaxed) == 0) return;
  // Holds on to the manager until the loop is done, since a handler may destroy the publisher.
  const QORHandler<QORCallbackManager> keep(this);
  // Handlers that listen to a base class get the notification's own class name, not the one they
  // subscribed to.
  const char* const name = event ? event : notification->IsA();
  for (const auto& [id, callback] : m_callbacks->Listeners(event, notification)) {
    // The check and the start of the call share one lock, so a removal on another thread either
    // comes before the check or finds the call recorded.
    std::unique_lock lock(m_callbacks->mutex);
    if (!m_callbacks->Has(id)) continue;  // a handler before it removed it
    m_callbacks->calls.Run(lock, {callback.subscriber, id}, [&] {
      callback.method.call(callback.method, callback.subscriber, name, sender, notification, callback.data,
                           id);
    });
  }
}

int QORCallbackManager::AddCallback(void* subscriber, const char* event, const QORCallbackMethod& method,
                                    void* data) {
  if (!subscriber || !event) return 0;
  const std::lock_guard lock(m_callbacks->mutex);
  auto* found = const_cast<Callbacks::Event*>(m_callbacks->Find(event));
  if (!found) found = &m_callbacks->events.emplace_back(event);
  int id;
  do {
    id = NextId();
  } while (!found->callbacks.try_emplace(id, subscriber, method, data).second);
  found->subscribers.emplace(subscriber, id);
  ++m_callbacks->count;
  return id;
}

void QORCallbackManager::RemoveCallback(int id) {
  std::unique_lock lock(m_callbacks->mutex);
  // The caller doesn't name the event, so each one is tried; an unknown id removes nothing.
  for (Callbacks::Event& event : m_callbacks->events) m_callbacks->count -= event.Remove(id);
  // Waits only after the removal, when no new call of this callback can start.
  m_callbacks->calls.WaitFor(lock, [&](const Callbacks::Call& call) { return call.id == id; });
}

void QORCallbackManager::RemoveCallbacksOn(void* subscriber, const char* event, void* data) {
  if (!event) return;
  m_callbacks->RemoveOf(subscriber, [&](const std::string& name, const Callback& callback) {
    return name == event && callback.data == data;
  });
}

void QORCallbackManager::RemoveSubscriberCallbacks(void* subscriber) {
  m_callbacks->RemoveOf(subscriber, [](const std::string&, const Callback&) { return true; });
}

// Doesn't wait for running calls. A dispatch under way no longer finds the ids it copied and skips
// them.
void QORCallbackManager::RemoveAllCallbacks() {
  const std::lock_guard lock(m_callbacks->mutex);
  m_callbacks->events.clear();
  m_callbacks->count = 0;
}
