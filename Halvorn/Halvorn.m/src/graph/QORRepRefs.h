#pragma once

#include <cstdint>

class QORRepWeakRef;

// The reps of a path, from the root down, with one weak reference on each. A selection may make a million
// paths: they take the room that they need, in the pool of the scene.
class QORRepRefs {
 public:
  QORRepRefs() = default;
  QORRepRefs(const QORRepRefs& other);
  QORRepRefs& operator=(QORRepRefs other) noexcept;
  ~QORRepRefs() { Empty(); }

  int Size() const { return _count; }
  // Null outside.
  QORRepWeakRef* operator[](int index) const {
    return static_cast<uint32_t>(index) < static_cast<uint32_t>(_count) ? _refs[index] : nullptr;
  }
  QORRepWeakRef* const* begin() const { return _refs; }
  QORRepWeakRef* const* end() const { return _refs + _count; }
  // Index of the last occurrence, or -1.
  int Find(const QORRepWeakRef* ref) const;

  // Takes over the caller's reference.
  void Append(QORRepWeakRef* ref);
  void RemoveAt(int index);
  void Empty();

 private:
  QORRepWeakRef** _refs = nullptr;
  int32_t _count = 0;
  int32_t _room = 0;
};
