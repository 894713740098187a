#pragma once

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
  // 0 for a valid element.
  int IsInvalid() const { return _validity; }

  // Empty, infinite: and valid.
  void SetEmpty() { _kind = Empty, _validity = 0; }
  void SetInfinite() { _kind = Infinite, _validity = 0; }
  void SetInvalid() { _validity = 1; }
  void SetValid() { _validity = 0; }

  virtual void Stream(QORStreamer& streamer, int unused);
  virtual void UnStream(QORStreamer& streamer);

 protected:
  enum Kind { Empty = 0, Finite = 1, Infinite = 2, Both = 3 };

  explicit QORBoundingElement(Kind kind = Empty) : _kind(kind), _validity(0), _free(0) {}
  QORBoundingElement(const QORBoundingElement& other)
      : QORVizBaseIUnknown(other), _kind(other._kind), _validity(other._validity), _free(0) {}
  QORBoundingElement& operator=(const QORBoundingElement& other) {
    _kind = other._kind, _validity = other._validity;
    return *this;
  }
  QORBoundingElement& operator+=(const QORBoundingElement& other) {
    _kind |= other._kind, _validity |= other._validity;
    return *this;
  }

  // Both are signed: streams keep the sign.
  int32_t _kind : 3;
  int32_t _validity : 2;
  uint32_t _free : 27;  // for the classes below
};
