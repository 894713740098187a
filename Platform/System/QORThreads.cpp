/*
 * Starts and joins named threads, gives other threads an object on demand, and offers a gate and
 * per-thread value slots. Run starts Work on the new thread, which publishes itself in current and
 * its identifier in _id before it calls Begin. GetCurrentThread reads the same current, so code
 * inside Begin finds its own QORThreads object.
 */
#include "System/QORThreads.h"

#include <cerrno>
#include <chrono>
#include <cstring>
#include <pthread.h>
#include <system_error>
#include <unistd.h>
#include <vector>

namespace {

// Shifts kernel thread numbers past the special keys: 1 becomes 17.
constexpr uint32_t kReservedIds = 16;

constinit thread_local QORThreads* current = nullptr;
constinit thread_local uint32_t currentId = 0;

}  // namespace

// A thread that was not started by a QORThreads object.
class QORThreads::Foreign : public QORThreads {
 public:
  Foreign(const char* name, uint32_t id) : QORThreads(name) { _id = id; }
  int Begin(void*) override { return 0; }
};

QORThreads::QORThreads(const char* name, void*, int, int, int) {
  std::strncpy(_name, name ? name : "", sizeof(_name) - 1);
  _name[sizeof(_name) - 1] = '\0';
}

QORThreads::~QORThreads() {
  Join();
}

int QORThreads::Run(uint64_t arg) {
  // A thread that ended but was not joined is still joinable, so a second Run needs a Join first.
  if (_thread.joinable()) return EBUSY;
  // A second run still holds the old identifier; without the 0 the wait below would return at
  // once.
  _id = 0;
  try {
    _thread = std::thread(&QORThreads::Work, this, arg);
  } catch (const std::system_error& error) {
    return error.code().value();
  }
  _id.wait(0);  // callers ask for the identifier next
  return 0;
}

void QORThreads::Work(uint64_t arg) {
  current = this;
  if (*_name) pthread_setname_np(pthread_self(), _name);
  _id = GetCurrentThreadId();
  _id.notify_all();
  Begin(reinterpret_cast<void*>(arg));
}

int QORThreads::Join() {
  if (this == current) return EDEADLK;
  if (_thread.joinable()) _thread.join();
  return 0;
}

// The kernel gives the main thread the identifier of the process, whichever thread loaded this library.
QORThreads* QORThreads::GetMainThread() {
  // Never deleted, so the pointer stays valid during the exit of the process.
  static Foreign& main = *new Foreign("main", static_cast<uint32_t>(getpid()) + kReservedIds);
  return &main;
}

QORThreads* QORThreads::GetCurrentThread() {
  if (current) return current;
  if (GetCurrentThreadId() == GetMainThread()->GetThreadId()) {
    current = GetMainThread();
  } else {
    // Lives until this thread ends, so its pointer must not be kept longer.
    static thread_local Foreign self("", GetCurrentThreadId());
    current = &self;
  }
  return current;
}

uint32_t QORThreads::GetCurrentThreadId() {
  if (currentId == 0) currentId = static_cast<uint32_t>(gettid()) + kReservedIds;
  return currentId;
}

int QORThreads::GetProcessorsNumber() {
  const unsigned count = std::thread::hardware_concurrency();
  return count > 0 ? static_cast<int>(count) : 1;
}

void QORWaitingPoint::Broadcast() {
  const std::lock_guard lock(_mutex);
  _open = true;
  _changed.notify_all();  // inside the lock: a thread that wakes up may destroy this object
}

void QORWaitingPoint::Wait() {
  std::unique_lock lock(_mutex);
  // The condition covers spurious wake-ups and a Broadcast that came before the Wait.
  _changed.wait(lock, [this] { return _open; });
}

void QORWaitingPoint::Reset() {
  const std::lock_guard lock(_mutex);
  _open = false;
}

namespace {

constinit std::atomic<int> lastKey{0};
constinit thread_local std::vector<void*>* values = nullptr;

// Frees the thread's values at its end; whoever asks later finds none.
struct ValuesOwner {
  ~ValuesOwner() {
    delete values;
    values = nullptr;
  }
};

}  // namespace

int QORSysTSThreadLocalStorage::CreateNewKey() {
  // The first key is 1, so SetValue refuses 0.
  return ++lastKey;
}

HRESULT QORSysTSThreadLocalStorage::SetValue(int key, void* value) {
  if (key < 1 || key > lastKey) return E_INVALIDARG;
  if (!values) {
    // Built when a thread first stores a value, which registers the clean-up for its end.
    static thread_local ValuesOwner owner;
    values = new std::vector<void*>;
  }
  const size_t index = static_cast<size_t>(key);
  if (index >= values->size()) values->resize(index + 1);
  (*values)[index] = value;
  return S_OK;
}

void* QORSysTSThreadLocalStorage::GetValue(int key) {
  // A negative key turns into a huge index and fails the bounds check.
  const size_t index = static_cast<size_t>(key);
  return values && index < values->size() ? (*values)[index] : nullptr;
}

void QORSleep(uint32_t milliseconds) {
  if (milliseconds == 0) {
    std::this_thread::yield();
  } else {
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
  }
}
