#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>

#include "System/QORExport.h"

namespace VKL {

class vSmartPtrObject;

// What the references to one object share. It outlives the object while anybody refers to it.
struct vSmartPtrLink {
  vSmartPtrObject* object;
  std::atomic<uint32_t> strong;
  std::atomic<uint32_t> weak;  // one for the object itself, one for all strong references together
};

// Base of objects held by vSmartPtr: the last strong reference destroys the object. A new object has none.
class QOR_EXPORT vSmartPtrObject {
 public:
  // The link of empty references. Constant initialised: empty pointers are built while libraries load.
  static vSmartPtrLink s_NullLink;

  virtual ~vSmartPtrObject();
  virtual unsigned GetReferenceCount() const;
  virtual unsigned GetWeakReferenceCount() const;
  // Destroys the object now, whoever refers to it; its references then are empty.
  virtual void Destroy();
  // How the object goes; called once.
  virtual void _Destroy();

 protected:
  vSmartPtrObject();
  // References belong to each object: a copy starts with none, an assignment leaves them.
  vSmartPtrObject(const vSmartPtrObject&) : vSmartPtrObject() {}
  vSmartPtrObject& operator=(const vSmartPtrObject&) { return *this; }

  vSmartPtrLink* _link;
  std::atomic<uint32_t> _destroyed{0};

 private:
  friend struct vSmartPtrManager;
};

// The counting behind every smart pointer; safe from several threads.
struct QOR_EXPORT vSmartPtrManager {
  // The object's link, the null link for null.
  static vSmartPtrLink* GetLink(const vSmartPtrObject* object) {
    return object ? object->_link : &vSmartPtrObject::s_NullLink;
  }
  static void AddReference(vSmartPtrLink* link) {
    if (link == &vSmartPtrObject::s_NullLink) return;
    if (link->strong.fetch_add(1) == 0) link->weak.fetch_add(1);
  }
  static void DropReference(vSmartPtrLink* link) {
    if (link == &vSmartPtrObject::s_NullLink || link->strong.fetch_sub(1) != 1) return;
    DropLastReference(link);
  }
  // Frees a link whose weak count dropped to 0.
  static void ReleaseLink(vSmartPtrLink* link);

 private:
  static void DropLastReference(vSmartPtrLink* link);
};

// Counted reference to a T, which derives from vSmartPtrObject. T may be incomplete until it is reached.
template <class T>
class vSmartPtr {
 public:
  constexpr vSmartPtr() : m_link(&vSmartPtrObject::s_NullLink) {}
  constexpr vSmartPtr(std::nullptr_t) : vSmartPtr() {}
  vSmartPtr(const T* object) : m_link(vSmartPtrManager::GetLink(object)) {
    vSmartPtrManager::AddReference(m_link);
  }
  vSmartPtr(const vSmartPtr& other) : m_link(other.m_link) { vSmartPtrManager::AddReference(m_link); }
  vSmartPtr(vSmartPtr&& other) noexcept : m_link(other.m_link) {
    other.m_link = &vSmartPtrObject::s_NullLink;
  }
  ~vSmartPtr() { vSmartPtrManager::DropReference(m_link); }

  vSmartPtr& operator=(const vSmartPtr& other) {
    if (m_link == other.m_link) return *this;
    vSmartPtrLink* const old = m_link;
    m_link = other.m_link;
    vSmartPtrManager::AddReference(m_link);
    vSmartPtrManager::DropReference(old);
    return *this;
  }
  // Between references to one object nothing moves: the source keeps its own.
  vSmartPtr& operator=(vSmartPtr&& other) noexcept {
    if (m_link == other.m_link) return *this;
    vSmartPtrLink* const old = m_link;
    m_link = other.m_link;
    other.m_link = &vSmartPtrObject::s_NullLink;
    vSmartPtrManager::DropReference(old);
    return *this;
  }
  vSmartPtr& operator=(const T* object) { return *this = vSmartPtr(object); }
  vSmartPtr& operator=(std::nullptr_t) { return *this = vSmartPtr(); }

  T* Get() const { return static_cast<T*>(m_link->object); }
  T* operator->() const { return Get(); }
  T& operator*() const { return *Get(); }
  operator T*() const { return Get(); }
  explicit operator bool() const { return m_link->object != nullptr; }

  friend bool operator==(const vSmartPtr& a, const vSmartPtr& b) {
    return a.m_link->object == b.m_link->object;
  }
  friend bool operator==(const vSmartPtr& a, const T* b) { return a.Get() == b; }
  friend bool operator==(const vSmartPtr& a, std::nullptr_t) { return !a.m_link->object; }

 protected:
  vSmartPtrLink* m_link;
};

}  // namespace VKL
