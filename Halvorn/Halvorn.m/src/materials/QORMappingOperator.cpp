/*
 * Provides the default projection and the chain that lets a derived class override just one form.
 * Both longer forms call the shortest one, which is virtual, so an override of that one is reached
 * from all three. Each operator also carries a number that changes with its notifications, by
 * which users can tell that coordinates they computed are out of date.
 */
#include "materials/QORMappingOperator.h"

#include <algorithm>

#include "System/QORCallbackManager.h"

QORImplementClass(QORMappingOperator, QOREventSubscriber);

// Set before any constructor runs, so operators that are static objects can count on it too.
constinit std::atomic<uint32_t> QORMappingOperator::_latestState{0};

QORMappingOperator::State::State() : number(++_latestState) {}

void QORMappingOperator::ComputeTextureCoordinates(const float* vertices, int vertexCount,
                                                   const float* normals, int normalCount, const int*, int,
                                                   const int*, int, const int*, const int*, int, const int*,
                                                   const float* uv, int uvCount, float* textures,
                                                   const QORBaseUnknown*) const {
  ComputeTextureCoordinates(vertices, vertexCount, normals, normalCount, uv, uvCount, textures);
}

void QORMappingOperator::ComputeTextureCoordinates(const float* vertices, int vertexCount,
                                                   const float* normals, int normalCount, const float* uv,
                                                   int uvCount, float* textures,
                                                   const QORBaseUnknown*) const {
  ComputeTextureCoordinates(vertices, vertexCount, normals, normalCount, uv, uvCount, textures);
}

void QORMappingOperator::ComputeTextureCoordinates(const float* vertices, int vertexCount, const float*, int,
                                                   const float*, int, float* textures) const {
  // Without this, the search for the extent would read a first vertex that isn't there.
  if (vertexCount <= 0) return;
  double min[3], extent[3];
  for (int axis = 0; axis < 3; ++axis) {
    float low = vertices[axis], high = low;
    for (int i = 1; i < vertexCount; ++i) {
      low = std::min(low, vertices[3 * i + axis]);
      high = std::max(high, vertices[3 * i + axis]);
    }
    min[axis] = low;
    extent[axis] = double{high} - low;
  }

  // On a tie x goes before y, and both before z. With extents 4, 1 and 2, y is flat: u comes from
  // x and v from z, and a vertex 1 above the lowest x gets u = 0.25.
  int flat = extent[0] <= extent[1] ? 0 : 1;
  if (extent[flat] > extent[2]) flat = 2;
  const int axes[] = {flat == 0 ? 1 : 0, flat == 2 ? 1 : 2};
  for (int i = 0; i < vertexCount; ++i, vertices += 3) {
    for (const int axis : axes) {
      // An axis without extent gives 0 rather than a division by zero; this happens when all
      // vertices lie on a line or in one point.
      const double length = extent[axis];
      *textures++ = length == 0 ? 0 : static_cast<float>((double{vertices[axis]} - min[axis]) / length);
    }
    *textures++ = 0;
  }
}

int QORMappingOperator::NeedUVMesh() const {
  return 0;
}

void QORMappingOperator::SendMaterialNotification(QORMaterialNotificationType type) {
  // Assigning a State takes a new number instead of copying one. It comes before the dispatch, so
  // that subscribers who ask for GetState already see the new one.
  _state = {};
  QORMaterialNotification notification(type);
  if (QORCallbackManager* const manager = GetExistingCallbackManager())
    manager->DispatchCallbacks(nullptr, &notification, this);
}
