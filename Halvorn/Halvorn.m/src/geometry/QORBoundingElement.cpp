#include "geometry/QORBoundingElement.h"

#include <exception>

#include "stream/QORStreamer.h"

QORImplementClass(QORBoundingElement, QORVizBaseIUnknown);

// Both have a sign in files.
static int ExtendSign(int value, int sign) {
  return (value ^ sign) - sign;
}

void QORBoundingElement::Stream(QORStreamer& streamer, int) {
  streamer.WriteInt(_kind);
  streamer.WriteInt(ExtendSign(GetValidity(), 2));
}

void QORBoundingElement::UnStream(QORStreamer& streamer) {
  int kind, validity;
  streamer.ReadInt(kind);
  streamer.ReadInt(validity);
  _kind = ExtendSign(kind & 7, 4);
  SetValidity(validity & Validity);
}

namespace {

constinit thread_local const QORBoundsUpdate* innermostOfThread = nullptr;

}  // namespace

QORBoundsUpdate::QORBoundsUpdate(QORBoundingElement& bounds)
    : _bounds(bounds), _innermost(innermostOfThread), _outer(_innermost), _isOurs(Start()) {
  if (_isOurs) _innermost = this;
}

QORBoundsUpdate::~QORBoundsUpdate() {
  if (!_isOurs) return;
  _innermost = _outer;
  const bool isInvalid = std::uncaught_exceptions() > 0;  // no memory, say
  _bounds._validity.store(isInvalid, std::memory_order_release);
  _bounds._validity.notify_all();
}

// Children are computed within their parents, so threads never wait for one another in a circle.
bool QORBoundsUpdate::Start() {
  for (uint8_t validity = _bounds._validity.load(std::memory_order_acquire); validity != 0;) {
    if (!(validity & QORBoundingElement::BeingComputed)) {
      const uint8_t computed = validity | QORBoundingElement::BeingComputed;
      if (_bounds._validity.compare_exchange_weak(validity, computed, std::memory_order_acquire)) return true;
      continue;
    }
    for (const QORBoundsUpdate* update = _outer; update; update = update->_outer) {
      if (&update->_bounds == &_bounds) return false;
    }
    _bounds._validity.wait(validity, std::memory_order_acquire);
    validity = _bounds._validity.load(std::memory_order_acquire);
  }
  return false;
}
