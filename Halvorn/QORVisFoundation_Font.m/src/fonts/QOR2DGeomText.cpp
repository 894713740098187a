/*
 * Collects the lines, triangles and pictures of texts in plain growing arrays. Line and triangle
 * lists share one path: ReserveMore makes room, and Append copies another list behind what is
 * there, moved and optionally turned, raising the counts last so that a failed reservation leaves
 * the contents as they were. Fill is the other way to get triangles: it drops the old ones, turns
 * away contours that would take too long, and takes over the arrays of the tessellator. Free
 * leaves an empty list that can be used again.
 */
#include "fonts/QOR2DGeomText.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>
#include <vector>

#include "Image/QORPixelImage.h"
#include "drawing/QORGraphicsDriver.h"

namespace {

// Grows an array of the C heap; the old one stays when there is no memory.
template <class T>
bool Grow(T*& array, int count, int width = 1) {
  // A null array makes realloc allocate afresh, so the first growth needs no case of its own.
  void* const block = std::realloc(array, sizeof(T) * width * static_cast<size_t>(count));
  if (!block) return false;
  array = static_cast<T*>(block);
  return true;
}

template <class T>
bool Reserve(T*& array, int32_t& capacity, int count, int width = 1) {
  // The capacity counts items, not values: 50 points with width 2 are 100 floats. It is raised
  // only after the block has grown, and a smaller request never shrinks anything.
  if (count <= capacity) return true;
  if (!Grow(array, count, width)) return false;
  capacity = count;
  return true;
}

// The capacity that room for more items takes.
int GetCapacity(int capacity, int count, int more, int step) {
  // At least doubling keeps many small appends cheap. With capacity 1000, 990 points and 20 more,
  // a step of 1000 gives 990 + 1000 = 1990; with 5000 points in a full array the same request
  // gives 10000.
  return count + more <= capacity ? capacity : count + std::max({more, step, count});
}

void Transform(const float* points, int count, const float* offset, const float* matrix, float* to) {
  for (const float* const end = points + 2 * count; points != end; points += 2, to += 2) {
    const float x = points[0], y = points[1];
    to[0] = (matrix ? x * matrix[0] + y * matrix[1] : x) + offset[0];
    to[1] = (matrix ? x * matrix[2] + y * matrix[3] : y) + offset[1];
  }
}

// Whether filling would take minutes, because of many points or because most lines cross or cover others.
// Only damaged fonts have such glyphs.
bool IsTangled(const float* points, int contourCount, const int32_t* pointCounts) {
  constexpr int maxPoints = 32767, harmless = 100;
  const int count = std::accumulate(pointCounts, pointCounts + contourCount, 0);
  if (count <= harmless || count > maxPoints) return count > maxPoints;
  struct Edge {
    float left, right, bottom, top;
    const float *a, *b;
  };
  std::vector<Edge> edges;
  edges.reserve(static_cast<size_t>(count));
  for (const float* first = points; contourCount-- > 0; first += 2 * *pointCounts++) {
    for (int i = 0; i < *pointCounts; ++i) {
      const float *const a = first + 2 * i, *const b = i + 1 == *pointCounts ? first : a + 2;
      edges.push_back(
          {std::min(a[0], b[0]), std::max(a[0], b[0]), std::min(a[1], b[1]), std::max(a[1], b[1]), a, b});
    }
  }
  // With the left ends in order, the inner loop below can stop at the first edge that begins
  // beyond the right end of the current one.
  std::sort(edges.begin(), edges.end(), [](const Edge& a, const Edge& b) { return a.left < b.left; });
  // Tells whether the ends of other lie on different sides of the endless line through edge, or on
  // it. For (0,0)-(2,0) and (1,-1)-(1,1) the sides are -2 and 2, the product -4. Two edges meet
  // only if this holds both ways.
  const auto reaches = [](const Edge& edge, const Edge& other) {
    const auto side = [&](const float* p) {
      return (edge.b[0] - edge.a[0]) * (p[1] - edge.a[1]) - (edge.b[1] - edge.a[1]) * (p[0] - edge.a[0]);
    };
    return side(other.a) * side(other.b) <= 0;
  };
  constexpr int maxTests = 100'000'000;
  // Each line meets the next one, and a few more where strokes overlap.
  const int maxMeetings = 3 * count;
  int meetings = 0, tests = 0;
  for (auto edge = edges.begin(); edge != edges.end(); ++edge) {
    for (auto other = edge + 1; other != edges.end() && other->left <= edge->right; ++other) {
      // Counted before the vertical check, since rejected pairs cost time too: 32767 points can
      // form over 500 million pairs.
      if (++tests > maxTests) return true;
      if (other->bottom > edge->top || other->top < edge->bottom) continue;
      if (reaches(*edge, *other) && reaches(*other, *edge) && ++meetings > maxMeetings) return true;
    }
  }
  return false;
}

void Release(QORPixelImage*& image) {
  if (image) image->Release();
  image = nullptr;
}

}  // namespace

bool QOR2DGeomTextPolylineList::ReservePolylines(int count) {
  return Reserve(polylinePointCounts, allocatedPolylineCount, count);
}

bool QOR2DGeomTextPolylineList::ReservePoints(int count) {
  return Reserve(points, allocatedPointCount, count, 2);
}

bool QOR2DGeomTextPolylineList::ReserveMore(int polylines, int morePoints) {
  return ReservePolylines(GetCapacity(allocatedPolylineCount, polylineCount, polylines, 50)) &&
         ReservePoints(GetCapacity(allocatedPointCount, pointCount, morePoints, 1000));
}

bool QOR2DGeomTextPolylineList::Append(const QOR2DGeomTextPolylineList& other, const float* offset,
                                       const float* matrix) {
  if (!ReserveMore(other.polylineCount, other.pointCount)) return false;
  std::copy_n(other.polylinePointCounts, other.polylineCount, polylinePointCounts + polylineCount);
  Transform(other.points, other.pointCount, offset, matrix, points + 2 * pointCount);
  polylineCount += other.polylineCount;
  pointCount += other.pointCount;
  return true;
}

void QOR2DGeomTextPolylineList::Free() {
  std::free(polylinePointCounts);
  std::free(points);
  *this = {};
}

bool QOR2DGeomTextTriPrimitiveList::ReservePrimitives(int count) {
  if (count <= allocatedPrimitiveCount) return true;
  // Both arrays share one capacity, which only the second growth records. If that one fails, the
  // first is merely larger than recorded.
  return Grow(primitiveKinds, count) && Reserve(primitiveIndexCounts, allocatedPrimitiveCount, count);
}

bool QOR2DGeomTextTriPrimitiveList::ReserveIndices(int count) {
  return Reserve(indices, allocatedIndexCount, count);
}

bool QOR2DGeomTextTriPrimitiveList::ReserveVertices(int count) {
  return Reserve(vertices, allocatedVertexCount, count, 2);
}

bool QOR2DGeomTextTriPrimitiveList::ReserveMore(int primitives, int moreIndices, int moreVertices) {
  return ReservePrimitives(GetCapacity(allocatedPrimitiveCount, primitiveCount, primitives, 50)) &&
         ReserveIndices(GetCapacity(allocatedIndexCount, indexCount, moreIndices, 200)) &&
         ReserveVertices(GetCapacity(allocatedVertexCount, vertexCount, moreVertices, 1000));
}

bool QOR2DGeomTextTriPrimitiveList::Append(const QOR2DGeomTextTriPrimitiveList& other, const float* offset,
                                           const float* matrix) {
  if (!ReserveMore(other.primitiveCount, other.indexCount, other.vertexCount)) return false;
  std::copy_n(other.primitiveKinds, other.primitiveCount, primitiveKinds + primitiveCount);
  std::copy_n(other.primitiveIndexCounts, other.primitiveCount, primitiveIndexCounts + primitiveCount);
  // Indices count from 1 within their own list, so they move up by the vertices already here:
  // behind 8 vertices, index 1 becomes 9.
  std::transform(other.indices, other.indices + other.indexCount, indices + indexCount,
                 [base = vertexCount](int index) { return index + base; });
  Transform(other.vertices, other.vertexCount, offset, matrix, vertices + 2 * vertexCount);
  primitiveCount += other.primitiveCount;
  indexCount += other.indexCount;
  vertexCount += other.vertexCount;
  return true;
}

bool QOR2DGeomTextTriPrimitiveList::Fill(const float* points, int contourCount, const int32_t* pointCounts) {
  constexpr int byWindingNumber = 2;
  // The old contents go first, so points must not lie in this list's own vertices.
  Free();
  // Contours that would take too long give an empty list but still true, since false means that
  // nothing could tessellate.
  if (IsTangled(points, contourCount, pointCounts)) return true;
  auto* present = const_cast<float*>(points);
  long long total = 0;
  TesselationOpt(&present, contourCount, pointCounts, &primitiveCount, &primitiveIndexCounts, &primitiveKinds,
                 &indices, byWindingNumber, &total);
  // The tessellator's arrays become this list's own and are taken as exactly full, so the
  // capacities equal the counts.
  allocatedPrimitiveCount = primitiveCount;
  indexCount = std::accumulate(primitiveIndexCounts, primitiveIndexCounts + primitiveCount, 0);
  allocatedIndexCount = indexCount;
  const int count = static_cast<int>(total) - 1;
  if (primitiveCount > 0 && ReserveVertices(count)) {
    std::copy_n(present, 2 * count, vertices);
    vertexCount = count;
  }
  // Where contours cross there are more points than before, in an array of their own.
  if (present != points) std::free(present);
  return total > 0;
}

void QOR2DGeomTextTriPrimitiveList::Free() {
  std::free(primitiveKinds);
  std::free(primitiveIndexCounts);
  std::free(indices);
  std::free(vertices);
  *this = {};
}

void QOR2DGeomTextPixmapList::Clear() {
  for (int i = 0; i < count; ++i) Release(entries[i].image);
  count = 0;
}

void QOR2DGeomTextPixmapList::Free() {
  // The images must be released before the array that holds the pointers to them.
  Clear();
  std::free(entries);
  *this = {};
}

void QOR2DGeomTextPixmap::Clear() {
  Release(image);
}
