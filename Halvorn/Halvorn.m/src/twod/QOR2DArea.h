#pragma once

#include <atomic>

#include "twod/QOR2DArray.h"

// The area within the closed contours of a primitive as triangles, strips and fans. They are made when
// somebody first asks, on any thread; whoever changes the contours resets them.
class QOR2DArea {
 public:
  struct Triangles {
    QOR2DPoints points;  // where contours cross there are more than they have
    QOR2DArray<int> kinds, lengths, indices;
  };

  QOR2DArea() = default;
  // A copy makes its own.
  QOR2DArea(const QOR2DArea&) {}
  QOR2DArea& operator=(const QOR2DArea&) = delete;
  ~QOR2DArea() { Reset(); }

  // Empty without a graphics driver.
  const Triangles& Get(const QOR2DPoints& points, int contourCount, const int* counts) const;
  void Reset() { delete _triangles.exchange(nullptr); }

 private:
  mutable std::atomic<const Triangles*> _triangles = nullptr;
};
