#pragma once

// The count of references of the small objects of sections, which one thread at a time makes and drops. A new
// one has one reference.
template <class Derived>
class QORVisCounted {
 public:
  QORVisCounted(const QORVisCounted&) = delete;
  QORVisCounted& operator=(const QORVisCounted&) = delete;

  void AddRef() const { ++_references; }
  void Release() const {
    if (--_references == 0) Destroy();
  }

 protected:
  QORVisCounted() = default;
  ~QORVisCounted() = default;

 private:
  [[gnu::noinline]] void Destroy() const { delete static_cast<const Derived*>(this); }

  mutable int _references = 1;
};
