#include "SoftTessellation.h"

#include <GL/glu.h>
#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <memory>
#include <random>

namespace {

// Whether so many lines cross that the tessellator would take minutes and gigabytes: it makes a point of each
// crossing. A sample of the pairs tells; which ones depends on the points, so that nobody can spare them.
bool IsTangled(const std::vector<float>& points, int contourCount, const int* counts) {
  constexpr uint64_t Harmless = 10000, HarmlessPerPoint = 8, Expected = 50;
  const uint64_t count = points.size() / 2, most = Harmless + HarmlessPerPoint * count;
  if (count * count / 2 <= most) return false;
  std::vector<uint32_t> next(count);  // the other end of the line that begins at a point
  uint32_t first = 0, hash = 0;
  for (int i = 0; i < contourCount; first += counts[i++])
    for (int k = 0; k < counts[i]; ++k) next[first + k] = first + (k + 1 == counts[i] ? 0 : k + 1);
  for (const float value : points) hash = 31 * hash + std::bit_cast<uint32_t>(value);

  const auto side = [&](uint32_t line, uint32_t point) {
    const float *const a = &points[2 * line], *const b = &points[2 * next[line]],
                       *const p = &points[2 * point];
    return (double{b[0]} - a[0]) * (double{p[1]} - a[1]) - (double{b[1]} - a[1]) * (double{p[0]} - a[0]);
  };
  const auto parts = [&](uint32_t line, uint32_t other) {
    return side(line, other) * side(line, next[other]) < 0;
  };
  std::minstd_rand random(hash);
  uint64_t crossings = 0;
  for (uint64_t left = Expected * (count * count / 2) / most; left > 0; --left) {
    const auto line = static_cast<uint32_t>(random() % count),
               other = static_cast<uint32_t>(random() % count);
    crossings += parts(line, other) && parts(other, line);
  }
  return crossings > Expected;
}

}  // namespace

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
  if (IsTangled(_points, contourCount, counts)) return;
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
