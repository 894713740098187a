/*
 * Cuts the area within contours into triangles, strips and fans by means of the GLU tessellator.
 * The constructor copies the points, cuts an even-odd area into pieces and estimates from a sample
 * of line pairs what the crossings would cost; only if that is little enough does Add run the
 * library on each piece. The callbacks append to the lists of one result, and new points go behind
 * the given ones, so indices handed out earlier stay valid.
 */
#include "SoftTessellation.h"

#include <GL/glu.h>
#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <memory>
#include <mutex>
#include <new>
#include <random>

#include "SoftContours.h"
#include "System/QORCheck.h"

namespace {

constexpr char TooManyCrossings[] =
    "An area whose outlines cross too often is not filled; neither are further ones.";

using Edge = std::pair<uint32_t, uint32_t>;

// Lines that are crossed by one across the area, on average: the tessellator looks through these whenever it
// comes to a crossing.
double CountNeighbours(const std::vector<float>& points, const std::vector<Edge>& edges) {
  double length = 0, left = INFINITY, right = -INFINITY;
  for (const auto& [from, to] : edges) {
    const double x = points[2 * size_t{from}];
    length += std::abs(points[2 * size_t{to}] - x);
    left = std::min(left, x), right = std::max(right, x);
  }
  // Each line covers a share of the width, and the shares add up to the average. A square has two
  // lines across its full width and two of no width, which makes 2. An area without width counts
  // as 1.
  return right > left ? std::max(length / (right - left), 1.0) : 1;
}

// What the tessellator does because lines cross, about, unless it is less than matters. A sample of the pairs
// tells; which ones depends on the points, so that nobody can spare them.
double CountCrossingSteps(const std::vector<float>& points, const SoftContours& area, double least) {
  constexpr double Expected = 50;
  std::vector<Edge> edges;
  area.ForEachEdge([&](uint32_t from, uint32_t to) { edges.emplace_back(from, to); });
  const auto count = static_cast<double>(edges.size()), pairs = 0.5 * count * count;
  // No line is wider than the area, so neighbours can't exceed count, and this bound spares small
  // areas the rest. With one piece and 16e6 steps allowed, up to 317 lines end here.
  if (pairs * count <= least) return 0;
  const double neighbours = CountNeighbours(points, edges), steps = pairs * neighbours;
  if (steps <= least) return 0;
  uint32_t hash = 0;
  for (const auto& [from, to] : edges)
    for (const size_t place : {2 * size_t{from}, 2 * size_t{from} + 1})
      hash = 31 * hash + std::bit_cast<uint32_t>(points[place]);

  const auto side = [&](const Edge& line, uint32_t point) {
    const float *const a = &points[2 * size_t{line.first}], *const b = &points[2 * size_t{line.second}],
                       *const p = &points[2 * size_t{point}];
    return (double{b[0]} - a[0]) * (double{p[1]} - a[1]) - (double{b[1]} - a[1]) * (double{p[0]} - a[0]);
  };
  // Strictly opposite sides only: lines that merely share an end, as neighbours in a contour do,
  // give 0 and don't count.
  const auto parts = [&](const Edge& line, const Edge& other) {
    return side(line, other.first) * side(line, other.second) < 0;
  };
  std::minstd_rand random(hash);
  // No more than the tessellator itself does to find its lines.
  const double samples = std::min(Expected * steps / least, neighbours * count);
  double crossings = 0;
  for (double left = samples; left > 0; --left) {
    const Edge &line = edges[random() % edges.size()], &other = edges[random() % edges.size()];
    crossings += parts(line, other) && parts(other, line);
  }
  // The share of pairs that cross, times the cost if all did. For 40e6 steps against 16e6 allowed
  // there are 125 samples; 25 hits among them make 8e6, and 50 would just reach the limit.
  return crossings * steps / samples;
}

// Whether the tessellator would need more than about a second for its crossings.
bool AreTangled(const std::vector<float>& points, const std::vector<SoftContours>& pieces) {
  constexpr double MostSteps = 16e6;
  double steps = 0;
  for (const SoftContours& piece : pieces)
    steps += CountCrossingSteps(points, piece, MostSteps / static_cast<double>(pieces.size()));
  return steps > MostSteps;
}

}  // namespace

// No exception may cross the library. What finds no memory is told at the end.
struct SoftTessellation::Callbacks {
  // The library hands these back unread as vertex data. Numbers start at 1, so none is null, which
  // Combine takes for the end of the meeting points.
  static void* FromNumber(size_t number) { return reinterpret_cast<void*>(number); }

  // After the first failure nothing more is added, so Vertex never reaches for a length that a
  // failed Begin didn't push.
  static void Try(SoftTessellation& result, auto&& add) {
    try {
      if (!result._lacksMemory) add();
    } catch (const std::bad_alloc&) {
      result._lacksMemory = true;
    }
  }
  static void Fail(GLenum error, void* data) {
    if (error == GLU_OUT_OF_MEMORY) static_cast<SoftTessellation*>(data)->_lacksMemory = true;
  }

  static void Begin(GLenum kind, void* data) {
    SoftTessellation& result = *static_cast<SoftTessellation*>(data);
    Try(result, [&] {
      result._kinds.push_back(static_cast<int>(kind));
      result._lengths.push_back(0);
    });
  }
  static void Vertex(void* number, void* data) {
    SoftTessellation& result = *static_cast<SoftTessellation*>(data);
    Try(result, [&] {
      result._indices.push_back(static_cast<int>(reinterpret_cast<uintptr_t>(number)));
      ++result._lengths.back();
    });
  }
  // A new point, unless one of those that meet here, which are null where fewer than four do, lies there.
  static void Combine(GLdouble location[3], void* meeting[4], GLfloat[4], void** number, void* data) {
    SoftTessellation& result = *static_cast<SoftTessellation*>(data);
    // Rounded before the comparison, as the points are floats: a crossing that differs from a
    // point only as a double becomes that point.
    const float x = static_cast<float>(location[0]), y = static_cast<float>(location[1]);
    for (int i = 0; i < 4 && meeting[i]; ++i) {
      const float* const point = &result._points[2 * (reinterpret_cast<uintptr_t>(meeting[i]) - 1)];
      if (point[0] == x && point[1] == y) {
        *number = meeting[i];
        return;
      }
    }
    // If memory fails here, the number is that of the last point so far, which exists, so the
    // library can go on until Add throws.
    Try(result, [&] { result._points.insert(result._points.end(), {x, y}); });
    *number = FromNumber(result._points.size() / 2);
  }
};

SoftTessellation::SoftTessellation(const float* points, int contourCount, const int* counts, Rule rule) {
  size_t total = 0;
  for (int i = 0; i < contourCount; ++i) total += counts[i];
  if (total == 0) return;
  _points.assign(points, points + 2 * total);
  std::vector<SoftContours> pieces;
  pieces.emplace_back(_points, contourCount, counts);
  if (rule == EvenOdd) pieces = pieces[0].CutToPieces(_points);
  if (AreTangled(_points, pieces)) {
    static std::once_flag isReported;
    std::call_once(isReported, [] { CheckFailure__(TooManyCrossings, __FILE__, __LINE__); });
    // Takes away what the cutting added, so that just the given points remain, without any
    // triangles.
    _points.resize(2 * total);
    return;
  }
  for (const SoftContours& piece : pieces) Add(piece, rule);
}

void SoftTessellation::Add(const SoftContours& area, Rule rule) {
  const std::unique_ptr<GLUtesselator, void (*)(GLUtesselator*)> tessellator(gluNewTess(), gluDeleteTess);
  if (!tessellator) throw std::bad_alloc();
  GLUtesselator* const tess = tessellator.get();
  using Function = void (*)();
  // The _DATA kinds get what gluTessBeginPolygon was given, here this, as their last argument.
  // With a callback for edge flags the library would give separate triangles only, no strips or
  // fans.
  gluTessCallback(tess, GLU_TESS_BEGIN_DATA, reinterpret_cast<Function>(Callbacks::Begin));
  gluTessCallback(tess, GLU_TESS_VERTEX_DATA, reinterpret_cast<Function>(Callbacks::Vertex));
  gluTessCallback(tess, GLU_TESS_COMBINE_DATA, reinterpret_cast<Function>(Callbacks::Combine));
  gluTessCallback(tess, GLU_TESS_ERROR_DATA, reinterpret_cast<Function>(Callbacks::Fail));
  gluTessProperty(tess, GLU_TESS_WINDING_RULE,
                  rule == NonZero ? GLU_TESS_WINDING_NONZERO : GLU_TESS_WINDING_ODD);
  gluTessNormal(tess, 0, 0, 1);
  gluTessBeginPolygon(tess, this);
  for (const SoftContours::Contour& contour : area.contours) {
    gluTessBeginContour(tess);
    for (const size_t point : contour) {
      GLdouble location[3] = {_points[2 * point], _points[2 * point + 1], 0};
      gluTessVertex(tess, location, Callbacks::FromNumber(point + 1));
    }
    gluTessEndContour(tess);
  }
  gluTessEndPolygon(tess);
  // Thrown after the last callback, when no frame of the library lies in between; the tessellator
  // is deleted on the way out.
  if (_lacksMemory) throw std::bad_alloc();
}
