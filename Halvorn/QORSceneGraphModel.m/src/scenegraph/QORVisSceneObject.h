#pragma once

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdint>
#include <vector>

#include "Engine/VKLMath.h"
#include "System/QORExport.h"

// What the cameras, lights and probes of a scene have in common.

// The creator holds the first reference. The count is all that threads may share.
class QOR_EXPORT QORVisSceneObject {
 public:
  QORVisSceneObject(const QORVisSceneObject&) = delete;
  QORVisSceneObject& operator=(const QORVisSceneObject&) = delete;

  void AddRef() const { _count.fetch_add(1, std::memory_order_relaxed); }
  void Release() const {
    if (_count.fetch_sub(1, std::memory_order_acq_rel) == 1) delete this;
  }

 protected:
  QORVisSceneObject() = default;
  virtual ~QORVisSceneObject() = default;

  static constexpr float Epsilon = VKL::vTConstants<float>::kEpsilon;
  // False for NaN too.
  static bool IsPositive(float value) { return value >= Epsilon; }
  static bool HasNaN(const auto& v) { return std::isnan(v.x) || std::isnan(v.y) || std::isnan(v.z); }

 private:
  mutable std::atomic<uint32_t> _count{1};
};

// Observers in the order of their coming. They are not owned, and may come and go while they are called.
template <class Callback>
class QORVisCallbacks {
 public:
  bool Add(Callback* callback) {
    if (!callback || Has(callback)) return false;
    _callbacks.push_back(callback);
    return true;
  }
  bool Remove(Callback* callback) { return std::erase(_callbacks, callback) > 0; }
  void Sort() { std::ranges::sort(_callbacks); }

  template <class... Parameters>
  void Send(void (Callback::*event)(Parameters...), const auto&... arguments) const {
    ForEach([&](Callback& callback) { (callback.*event)(arguments...); });
  }
  void ForEach(auto&& call) const {
    for (Callback* const callback : std::vector(_callbacks)) {
      if (Has(callback)) call(*callback);
    }
  }
  bool Has(const Callback* callback) const {
    return std::ranges::find(_callbacks, callback) != _callbacks.end();
  }

 private:
  std::vector<Callback*> _callbacks;
};
