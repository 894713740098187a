#pragma once

#include <mutex>
#include <utility>
#include <vector>

// Lends the storage of large arrays from frame to frame: fresh pages cost more than what is written into
// them. One array of each type waits for its next user.
template <class T>
class QORSpareStorage {
 public:
  static std::vector<T> Take() {
    const std::scoped_lock lock(mutex);
    return std::exchange(Get(), {});
  }
  // Storage that was far too large is freed.
  static void Empty(std::vector<T>& array) {
    if (array.size() < array.capacity() / 8)
      array = {};
    else
      array.clear();
  }
  static void Give(std::vector<T>&& array) {
    if (!array.empty()) Empty(array);
    const std::scoped_lock lock(mutex);
    if (array.capacity() > Get().capacity()) Get().swap(array);
  }

 private:
  // It never ends.
  static std::vector<T>& Get() {
    static std::vector<T>& array = *new std::vector<T>;
    return array;
  }
  static constinit inline std::mutex mutex;
};
