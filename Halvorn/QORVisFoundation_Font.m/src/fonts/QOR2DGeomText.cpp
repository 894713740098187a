#include "fonts/QOR2DGeomText.h"

#include <algorithm>
#include <cstdlib>

#include "Image/QORPixelImage.h"

namespace {

// Grows an array of the C heap; the old one stays when there is no memory.
template <class T>
bool Grow(T*& array, int count, int width = 1) {
  void* const block = std::realloc(array, sizeof(T) * width * static_cast<size_t>(count));
  if (!block) return false;
  array = static_cast<T*>(block);
  return true;
}

template <class T>
bool Reserve(T*& array, int32_t& capacity, int count, int width = 1) {
  if (count <= capacity) return true;
  if (!Grow(array, count, width)) return false;
  capacity = count;
  return true;
}

// The capacity that room for more items takes.
int GetCapacity(int capacity, int count, int more, int step) {
  return count + more <= capacity ? capacity : count + std::max({more, step, count});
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

void QOR2DGeomTextPolylineList::Free() {
  std::free(polylinePointCounts);
  std::free(points);
  *this = {};
}

bool QOR2DGeomTextTriPrimitiveList::ReservePrimitives(int count) {
  if (count <= allocatedPrimitiveCount) return true;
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
  Clear();
  std::free(entries);
  *this = {};
}

void QOR2DGeomTextPixmap::Clear() {
  Release(image);
}
