/*
 * Makes the triangles of an area on the first request and keeps them for later ones. No lock is
 * held: threads that ask together may each make them, but only one result is published.
 */
#include "twod/QOR2DArea.h"

#include <cstdlib>

#include "drawing/QORGraphicsDriver.h"

const QOR2DArea::Triangles& QOR2DArea::Get(const QOR2DPoints& points, int contourCount,
                                           const int* counts) const {
  if (const Triangles* const known = _triangles.load()) return *known;
  constexpr int EvenOdd = 0;
  struct Given {
    // Frees the arrays of the tesselation on every way out. The points are freed only if it
    // replaced them, as the original ones belong to the caller.
    ~Given() {
      for (int* const array : {lengths, kinds, indices}) std::free(array);
      if (points != own) std::free(points);
    }
    float *own, *points = own;
    int *lengths = nullptr, *kinds = nullptr, *indices = nullptr;
  } given{const_cast<float*>(points.GetFloats())};
  int count = 0;
  // Points are counted as total - 1, so an untouched total means none.
  long long total = 1;
  const QORMemoryGuard guard;  // what is kept is whole
  TesselationOpt(&given.points, contourCount, counts, &count, &given.lengths, &given.kinds, &given.indices,
                 EvenOdd, &total);
  auto* const made =
      new Triangles{QOR2DPoints(given.points, static_cast<int>(total - 1), given.points != given.own),
                    {given.kinds, count},
                    {given.lengths, count},
                    {given.indices, QOR2DSumUp(given.lengths, count)}};
  const Triangles* known = nullptr;
  // On failure the exchange puts the winner's pointer into known.
  if (_triangles.compare_exchange_strong(known, made)) return *made;
  delete made;  // another thread was faster
  return *known;
}
