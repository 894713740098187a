#include "SoftTessellation.h"

#include <GL/glu.h>
#include <algorithm>
#include <cmath>
#include <cstdint>
#include <memory>

struct SoftTessellation::Callbacks {
  static void* FromNumber(size_t number) { return reinterpret_cast<void*>(number); }

  static void Begin(GLenum kind, void* data) {
    SoftTessellation& result = *static_cast<SoftTessellation*>(data);
    result._kinds.push_back(static_cast<int>(kind));
    result._lengths.push_back(0);
  }
  static void Vertex(void* number, void* data) {
    SoftTessellation& result = *static_cast<SoftTessellation*>(data);
    result._indices.push_back(static_cast<int>(reinterpret_cast<uintptr_t>(number)));
    ++result._lengths.back();
  }
  static void Combine(GLdouble location[3], void* [4], GLfloat[4], void** number, void* data) {
    SoftTessellation& result = *static_cast<SoftTessellation*>(data);
    result._points.push_back(static_cast<float>(location[0]));
    result._points.push_back(static_cast<float>(location[1]));
    *number = FromNumber(result._points.size() / 2);
  }
};

SoftTessellation::SoftTessellation(const float* points, int contourCount, const int* counts, Rule rule) {
  size_t total = 0;
  for (int i = 0; i < contourCount; ++i) total += counts[i];
  _points.assign(points, points + 2 * total);
  // The tessellator doesn't survive anything else.
  if (!std::all_of(_points.begin(), _points.end(), [](float value) { return std::isfinite(value); })) return;
  const std::unique_ptr<GLUtesselator, void (*)(GLUtesselator*)> tessellator(gluNewTess(), gluDeleteTess);
  if (!tessellator || total == 0) return;

  GLUtesselator* const tess = tessellator.get();
  using Function = void (*)();
  gluTessCallback(tess, GLU_TESS_BEGIN_DATA, reinterpret_cast<Function>(Callbacks::Begin));
  gluTessCallback(tess, GLU_TESS_VERTEX_DATA, reinterpret_cast<Function>(Callbacks::Vertex));
  gluTessCallback(tess, GLU_TESS_COMBINE_DATA, reinterpret_cast<Function>(Callbacks::Combine));
  gluTessProperty(tess, GLU_TESS_WINDING_RULE,
                  rule == NonZero ? GLU_TESS_WINDING_NONZERO : GLU_TESS_WINDING_ODD);
  gluTessNormal(tess, 0, 0, 1);
  gluTessBeginPolygon(tess, this);
  size_t number = 0;
  for (int i = 0; i < contourCount; ++i) {
    gluTessBeginContour(tess);
    for (int j = 0; j < counts[i]; ++j, ++number) {
      GLdouble location[3] = {points[2 * number], points[2 * number + 1], 0};
      gluTessVertex(tess, location, Callbacks::FromNumber(number + 1));
    }
    gluTessEndContour(tess);
  }
  gluTessEndPolygon(tess);
}
