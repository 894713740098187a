/*
 * Holds the link of a counted object, whose weak count keeps the link and whose strong count keeps
 * the object. Pointers to the shared null link skip the counting, and Lock gains a strong
 * reference if one still exists.
 */
#pragma once

#include <utility>

#include "Engine/VKLSmartPtr.h"

namespace VKL {

// Remembers a counted object without keeping it.
template <class T>
class vWeakPtr {
 public:
  vWeakPtr() = default;
  vWeakPtr(const vSmartPtr<T>& object) : m_link(vSmartPtrManager::GetLink(object.Get())) { Add(); }
  vWeakPtr(const vWeakPtr& other) : m_link(other.m_link) { Add(); }
  vWeakPtr& operator=(const vWeakPtr& other) {
    vWeakPtr copy(other);
    std::swap(m_link, copy.m_link);
    return *this;
  }
  ~vWeakPtr() {
    if (!IsNull() && m_link->weak.fetch_sub(1) == 1) vSmartPtrManager::ReleaseLink(m_link);
  }

  // Null once the last reference has gone.
  vSmartPtr<T> Lock() const {
    uint32_t strong = IsNull() ? 0 : m_link->strong.load();
    // Raises the count only from above zero, since an object whose last reference has gone must
    // not be revived.
    while (strong > 0 && !m_link->strong.compare_exchange_weak(strong, strong + 1)) {
    }
    if (strong == 0) return {};
    const vSmartPtr<T> object(static_cast<const T*>(m_link->object));
    vSmartPtrManager::DropReference(m_link);
    return object;
  }

 private:
  bool IsNull() const { return m_link == &vSmartPtrObject::s_NullLink; }
  void Add() {
    if (!IsNull()) m_link->weak.fetch_add(1);
  }

  vSmartPtrLink* m_link = &vSmartPtrObject::s_NullLink;
};

}  // namespace VKL
