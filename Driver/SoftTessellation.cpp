#include "SoftTessellation.h"

#include <GL/glu.h>
#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <memory>
#include <mutex>
#include <random>

#include "System/QORCheck.h"

namespace {

constexpr char TooManyCrossings[] =
    "An area whose outlines cross too often is not filled; neither are further ones.";

bool IsFinite(const float* point) {
  return std::isfinite(point[0]) && std::isfinite(point[1]);
}

// Lines that are crossed by one across the area, on average: the tessellator looks through these whenever it
// comes to a crossing.
double CountNeighbours(const std::vector<float>& points, const std::vector<uint32_t>& next) {
  double length = 0, left = INFINITY, right = -INFINITY;
  for (size_t i = 0; i < next.size(); ++i) {
    const double x = points[2 * i], step = std::abs(points[2 * size_t{next[i]}] - x);
    if (!std::isfinite(step)) continue;
    length += step;
    left = std::min(left, x), right = std::max(right, x);
  }
  return right > left ? std::max(length / (right - left), 1.0) : 1;
}

// Whether so many lines cross that the tessellator would need more than about a second. A sample of the pairs
// tells; which ones depends on the points, so that nobody can spare them.
bool IsTangled(const std::vector<float>& points, int contourCount, const int* counts) {
  constexpr double MostSteps = 16e6, Expected = 50;
  const size_t count = points.size() / 2;
  const double pairs = 0.5 * static_cast<double>(count) * static_cast<double>(count);
  if (pairs * static_cast<double>(count) <= MostSteps) return false;
  std::vector<uint32_t> next(count);  // the other end of the line that begins at a point
  uint32_t first = 0, hash = 0;
  for (int i = 0; i < contourCount; first += counts[i++])
    for (int k = 0; k < counts[i]; ++k) next[first + k] = first + (k + 1 == counts[i] ? 0 : k + 1);
  const double neighbours = CountNeighbours(points, next), most = MostSteps / neighbours;
  if (pairs <= most) return false;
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
  // No more than the tessellator itself does to find its lines.
  const double samples = std::min(Expected * pairs / most, neighbours * static_cast<double>(count));
  double crossings = 0;
  for (double left = samples; left > 0; --left) {
    const auto line = static_cast<uint32_t>(random() % count),
               other = static_cast<uint32_t>(random() % count);
    crossings += parts(line, other) && parts(other, line);
  }
  return crossings * pairs > most * samples;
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
  // A new point, unless one of those that meet here, which are null where fewer than four do, lies there.
  static void Combine(GLdouble location[3], void* meeting[4], GLfloat[4], void** number, void* data) {
    SoftTessellation& result = *static_cast<SoftTessellation*>(data);
    const float x = static_cast<float>(location[0]), y = static_cast<float>(location[1]);
    for (int i = 0; i < 4 && meeting[i]; ++i) {
      const float* const point = &result._points[2 * (reinterpret_cast<uintptr_t>(meeting[i]) - 1)];
      if (point[0] == x && point[1] == y) {
        *number = meeting[i];
        return;
      }
    }
    result._points.push_back(x);
    result._points.push_back(y);
    *number = FromNumber(result._points.size() / 2);
  }
};

SoftTessellation::SoftTessellation(const float* points, int contourCount, const int* counts, Rule rule) {
  size_t total = 0;
  for (int i = 0; i < contourCount; ++i) total += counts[i];
  _points.assign(points, points + 2 * total);
  if (IsTangled(_points, contourCount, counts)) {
    static std::once_flag isReported;
    std::call_once(isReported, [] { CheckFailure__(TooManyCrossings, __FILE__, __LINE__); });
    return;
  }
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
      if (!IsFinite(points + 2 * number)) continue;  // the tessellator wouldn't survive it
      GLdouble location[3] = {points[2 * number], points[2 * number + 1], 0};
      gluTessVertex(tess, location, Callbacks::FromNumber(number + 1));
    }
    gluTessEndContour(tess);
  }
  gluTessEndPolygon(tess);
}
