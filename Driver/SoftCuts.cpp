#include "SoftCuts.h"

#include <algorithm>
#include <cmath>

#include "SoftAreas.h"
#include "SoftTessellation.h"
#include "filters/VisClipPlaneDesc.h"

namespace {

SoftGeometry::Plane Place(const float* point, const float* normal, const SoftMatrix& model) {
  double normals[3][3];
  model.GetCofactors(normals);
  const double determinant =
      model.m[0][0] * normals[0][0] + model.m[0][1] * normals[0][1] + model.m[0][2] * normals[0][2];
  SoftGeometry::Plane plane{};
  for (int i = 0; i < 3; ++i) {
    const double component =
        normal[0] * normals[0][i] + normal[1] * normals[1][i] + normal[2] * normals[2][i];
    plane.equation[i] = determinant < 0 ? -component : component;
    plane.equation[3] -= plane.equation[i] * model.Get(point, i);
  }
  return plane;
}

}  // namespace

void SoftCuts::BeginView(const SoftRaster::Rectangle& shown) {
  _shown = shown;
  _knownPlanes.clear();
  RemovePlanes();
  RemoveScissor();
}

void SoftCuts::PushPolygons(const float* polygons) {
  const int count = static_cast<int>(std::abs(polygons[0]));
  const std::vector<int> lengths(polygons + 1, polygons + 1 + count);
  _raster.BeginMask();
  SoftAreas(_raster, _geometry)
      .Draw(SoftTessellation(polygons + 1 + count, count, lengths.data(), SoftTessellation::EvenOdd));
  _raster.EndMask();
}

// A set of planes below repeats those from above.
void SoftCuts::SetPlanes(const VisClipPlaneDesc& set, const SoftMatrix& model) {
  SoftGeometry::Plane planes[SoftGeometry::MaxPlanes];
  const int count = std::clamp(set.count, 0, SoftGeometry::MaxPlanes);
  for (int i = 0; i < count; ++i) {
    const int id = set.runIds[i];
    const auto known = id < 0 ? _knownPlanes.end() : std::ranges::find(_knownPlanes, id, &KnownPlane::id);
    if (known != _knownPlanes.end()) {
      planes[i] = known->plane;
    } else {
      planes[i] = Place(set.points[i], set.normals[i], model);
      _knownPlanes.push_back({id, planes[i]});
    }
  }
  _geometry.SetPlanes(planes, count);
}
