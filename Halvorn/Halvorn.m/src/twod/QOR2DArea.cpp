#include "twod/QOR2DArea.h"

#include <cstdlib>

#include "drawing/QORGraphicsDriver.h"

const QOR2DArea::Triangles& QOR2DArea::Get(const QOR2DPoints& points, int contourCount,
                                           const int* counts) const {
  if (const Triangles* const known = _triangles.load()) return *known;
  constexpr int EvenOdd = 0;
  float* const own = const_cast<float*>(points.GetFloats());
  float* all = own;
  int count = 0;
  int *lengths = nullptr, *kinds = nullptr, *indices = nullptr;
  long long total = 1;
  TesselationOpt(&all, contourCount, counts, &count, &lengths, &kinds, &indices, EvenOdd, &total);
  const bool isEnlarged = all != own;
  auto* const made = new Triangles{QOR2DPoints(all, static_cast<int>(total - 1), isEnlarged),
                                   {kinds, count},
                                   {lengths, count},
                                   {indices, QOR2DSumUp(lengths, count)}};
  for (int* const array : {lengths, kinds, indices}) std::free(array);
  if (isEnlarged) std::free(all);
  const Triangles* known = nullptr;
  if (_triangles.compare_exchange_strong(known, made)) return *made;
  delete made;  // another thread was faster
  return *known;
}
