#pragma once

#include <algorithm>
#include <vector>

#include "geometry/QOR3DViewport.h"

// What all clipping planes around an element leave. A viewport has room for those of a few sets; this one
// takes any number.
class QORPickClipping {
 public:
  QORPickClipping() = default;
  QORPickClipping(const QOR3DViewport& planes) { Add(planes); }

  void Clear() { _sets.clear(); }
  void Add(const QOR3DViewport& planes) {
    if (planes.GetNbPlanes() != 0) _sets.push_back(planes);
  }
  void Add(const QORPickClipping& other) {
    _sets.insert(_sets.end(), other._sets.begin(), other._sets.end());
  }
  void MoveInto(const QOR4x4Matrix& frame) {
    for (QOR3DViewport& set : _sets) set.MoveInto(frame);
  }

  bool IsEmpty() const { return _sets.empty(); }
  const std::vector<QOR3DViewport>& GetSets() const { return _sets; }
  bool IsInside(const QORMathPoint& point) const {
    return std::ranges::all_of(_sets, [&](const QOR3DViewport& set) { return set.IsInside(point, 0); });
  }
  // Shortens the segment to what is left of it; false when that is nothing.
  bool ClipSegment(QORMathPoint& a, QORMathPoint& b) const {
    return std::ranges::all_of(_sets, [&](const QOR3DViewport& set) { return set.ClipSegment(a, b); });
  }

 private:
  std::vector<QOR3DViewport> _sets;
};
