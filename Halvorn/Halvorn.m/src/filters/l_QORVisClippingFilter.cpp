#include "filters/l_QORVisClippingFilter.h"

#include <algorithm>

#include "picking/QORPickingRender.h"

namespace {

QORPickingRender* AsPickingRender(QORRepRender& render) {
  return render.GetMetaObject()->IsAKindOf(QORPickingRender::MetaObject())
             ? static_cast<QORPickingRender*>(&render)
             : nullptr;
}

}  // namespace

l_QORVisClippingFilter::~l_QORVisClippingFilter() = default;

void l_QORVisClippingFilter::SetClippingPlane(int count, const float* points, const float* normals,
                                              const int* flags, const int* options, unsigned commonFlags) {
  _planes.count = points && normals ? std::clamp(count, 0, VisClipPlaneDesc::MaxPlanes) : 0;
  for (int i = 0; i < _planes.count; ++i) {
    std::copy_n(points + 3 * i, 3, _planes.points[i]);
    std::copy_n(normals + 3 * i, 3, _planes.normals[i]);
    _planes.flags[i] = commonFlags | (flags ? flags[i] : 0);
    _planes.flags[0] |= _planes.flags[i];  // it stands for the whole set
    _planes.options[i] = options ? options[i] : 0;
    _planes.runIds[i] = -1;
  }
}

void l_QORVisClippingFilter::Push(QORRepRender& render, QORVisFiltersStack&) {
  if (_planes.count == 0) return;
  if (QORPickingRender* const picking = AsPickingRender(render))
    picking->AddClippingPlanes(&_planes, &_envelope);
  else
    render.AddClippingPlanes(reinterpret_cast<float*>(&_planes));
}

void l_QORVisClippingFilter::Pop(QORRepRender& render, QORVisFiltersStack&) {
  if (_planes.count == 0) return;
  if (QORPickingRender* const picking = AsPickingRender(render))
    picking->RemoveClippingPlanes(&_planes, &_envelope);
  else
    render.RemoveClippingPlanes(reinterpret_cast<float*>(&_planes));
}
