#pragma once

#include <atomic>

#include "base/QORVizBaseIUnknown.h"

class QORStreamer;

// Base of the bounding volumes that reps keep: what the volume holds, and whether it is up to date.
class QOR_EXPORT QORBoundingElement : public QORVizBaseIUnknown {
  QORDeclareClass;

  int IsEmpty() const { return _kind == Empty; }
  int IsInfinite() const { return _kind == Infinite; }
  // Finite and infinite content together.
  int IsContain() const { return _kind == Both; }
  // Holds something with an extent; infinite content may come on top.
  bool HasVolume() const { return _kind & Finite; }
  // 0 for a valid element, which may be read. It is invalid as long as a QORBoundsUpdate computes it.
  int IsInvalid() const { return _validity.load(std::memory_order_acquire); }

  // Empty, infinite: and valid.
  void SetEmpty() { _kind = Empty, SetValidity(0); }
  void SetInfinite() { _kind = Infinite, SetValidity(0); }
  void SetInvalid() { SetValidity(1); }
  // Invalid because points were moved out of it: whoever computes it begins with these.
  void SetOutgrown() { SetValidity(Outgrown); }
  bool IsOutgrown() const { return GetValidity() == Outgrown; }
  void SetValid() { SetValidity(0); }

  virtual void Stream(QORStreamer& streamer, int unused);
  virtual void UnStream(QORStreamer& streamer);

 protected:
  enum Kind { Empty = 0, Finite = 1, Infinite = 2, Both = 3 };

  explicit QORBoundingElement(Kind kind = Empty) : _kind(kind) {}
  QORBoundingElement(const QORBoundingElement& other)
      : QORVizBaseIUnknown(other), _kind(other._kind), _validity(other.GetValidity()) {}
  QORBoundingElement& operator=(const QORBoundingElement& other) {
    _kind = other._kind, SetValidity(other.GetValidity());
    return *this;
  }
  QORBoundingElement& operator+=(const QORBoundingElement& other) {
    const uint8_t own = _validity.load(std::memory_order_relaxed);
    _kind |= other._kind, _validity.store(own | other.GetValidity(), std::memory_order_release);
    return *this;
  }

 private:
  friend class QORBoundsUpdate;
  static constexpr uint8_t Outgrown = 2, Validity = 3, BeingComputed = 4;

  uint8_t GetValidity() const { return _validity.load(std::memory_order_relaxed) & Validity; }
  // Only whoever may change the element writes it.
  void SetValidity(uint8_t validity) {
    const uint8_t old = _validity.load(std::memory_order_relaxed);
    _validity.store((old & BeingComputed) | validity, std::memory_order_release);
  }

  int8_t _kind;  // three bits with a sign, which streams keep
  std::atomic<uint8_t> _validity = 0;
};

// Bounds are computed when somebody needs them: by one thread, while the others that need them wait.
//   if (const QORBoundsUpdate update{bounds}) ... compute them ...
// They are valid afterwards.
class QOR_EXPORT QORBoundsUpdate {
 public:
  explicit QORBoundsUpdate(QORBoundingElement& bounds);
  ~QORBoundsUpdate();
  QORBoundsUpdate(const QORBoundsUpdate&) = delete;
  QORBoundsUpdate& operator=(const QORBoundsUpdate&) = delete;

  // Whether it is up to this thread to compute them. Not while it does so already.
  explicit operator bool() const { return _isOurs; }

 private:
  bool Start();

  QORBoundingElement& _bounds;
  const QORBoundsUpdate*& _innermost;  // of this thread
  const QORBoundsUpdate* const _outer;
  const bool _isOurs;
};
