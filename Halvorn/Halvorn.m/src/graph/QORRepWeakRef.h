#pragma once

#include <atomic>
#include <cstdint>

#include "System/QORExport.h"

class QORMutex;
class QORRep;

// Points to a rep while it lives. A rep has at most one, made when somebody first asks for it and shared by
// all who remember the rep; it outlives the rep and then answers null.
class QOR_EXPORT QORRepWeakRef {
 public:
  QORRepWeakRef(const QORRepWeakRef&) = delete;
  QORRepWeakRef& operator=(const QORRepWeakRef&) = delete;

  void AddRef() { _count.fetch_add(1, std::memory_order_relaxed); }
  void Release();
  void SetRep(QORRep* rep);
  // Null for a rep that nobody remembers. What takes the place of a rep has the same one.
  static QORRepWeakRef* Find(const QORRep& rep);
  // For the thread that edits the scene: nobody else may destroy the rep meanwhile.
  QORRep* GiveRep() const { return _rep.load(std::memory_order_acquire); }
  // For other threads: the rep with one reference for the caller, or null once it is dying.
  QORRep* LockRep() const;

 protected:
  friend class QORRep;
  explicit QORRepWeakRef(QORRep* rep) : _rep(rep) {}
  ~QORRepWeakRef() = default;
  void KillRef() { _rep = nullptr; }

 private:
  // Held while a rep is looked up, and while a rep or its last weak reference goes.
  static QORMutex& Mutex();

  std::atomic<QORRep*> _rep;
  std::atomic<uint32_t> _count{1};
};

// Weak reference as a member.
class QOR_EXPORT QORRep_WR {
 public:
  QORRep_WR() = default;
  QORRep_WR(QORRep* rep);
  QORRep_WR(const QORRep_WR& other) : _ref(other._ref) {
    if (_ref) _ref->AddRef();
  }
  ~QORRep_WR() {
    if (_ref) _ref->Release();
  }
  QORRep_WR& operator=(const QORRep_WR& other);
  QORRep_WR& operator=(QORRep* rep);

  // Whether there is no living rep.
  bool operator!() const;
  // A handle whose rep died differs from null as well as from every rep; a handle that never had one is null.
  bool operator==(QORRep* rep) const;

  QORRep* GiveRep() const { return _ref ? _ref->GiveRep() : nullptr; }
  QORRep* LockRep() const { return _ref ? _ref->LockRep() : nullptr; }
  QORRepWeakRef* GetRef() const { return _ref; }

 private:
  QORRepWeakRef* _ref = nullptr;
};
