/*
 * Keeps a boundary of polygons in a plane, streams it and puts it in force during traversals.
 * Counts and points share one float array, led by the number of polygons, whose sign says whether
 * the outline shows; bounds and column matrix are computed again when a new array is taken over.
 * On a push, a render gets the array to clip with, but only measuring renders and visitors also
 * get a copy of the letter on their stack, which knows the way from global coordinates to the
 * plane. Each pop undoes what its push did, so the boundary must not come or go between the two.
 */
#include "filters/l_QORVisScissorFilter.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <numeric>

#include "bounds/QOR3DBoundingBoxRender.h"
#include "filters/QORVisFiltersStack.h"
#include "filters/QORVisPolygonalScissorFilter.h"
#include "filters/QORVisPublisher.h"
#include "filters/QORVisVisitorQueries.h"
#include "stream/QORStreamer.h"

namespace {

// First versions with a record, and with all polygons in it.
constexpr int RecordVersion = 1101820;
constexpr int AllPolygonsVersion = 210021600;

// Floats count exactly up to here.
constexpr int64_t MostWords = 1 << 24;

// Whether the counts are whole, and add up to the size of the array.
bool IsBoundary(const std::vector<float>& words) {
  // A count has to be below the size of the array, which also keeps the subspan within it; NaN
  // fails the comparisons. Two triangles pass with {-2, 3, 3} and 12 coordinates: 1 + 2 + 2 * 6 =
  // 15.
  const auto isCount = [&](float count) {
    return count >= 0 && count < words.size() && count == std::floor(count);
  };
  const float polygons = std::fabs(words[0]);
  if (!isCount(polygons)) return false;
  const auto counts = std::span(words).subspan(1, static_cast<size_t>(polygons));
  const double points = std::accumulate(counts.begin(), counts.end(), 0.0);
  return std::ranges::all_of(counts, isCount) && points >= 1 && 1 + polygons + 2 * points == words.size();
}

}  // namespace

l_QORVisScissorFilter::~l_QORVisScissorFilter() = default;

l_QORVisScissorFilter* l_QORVisScissorFilter::Create(int polygonCount, const int* counts, const float* points,
                                                     const QORMathPointf& origin, const QORMathDirectionf& u,
                                                     const QORMathDirectionf& v,
                                                     const Attributes& attributes) {
  // Build refuses bad input silently; the letter returned then has no boundary.
  auto* const letter = new l_QORVisScissorFilter;
  letter->Build(polygonCount, counts, points, origin, u, v, attributes);
  return letter;
}

l_QORVisScissorFilter* l_QORVisScissorFilter::Create(int pointCount, const float* points,
                                                     const QORMathPointf& origin, const QORMathDirectionf& u,
                                                     const QORMathDirectionf& v,
                                                     const Attributes& attributes) {
  return Create(1, &pointCount, points, origin, u, v, attributes);
}

l_QORVisScissorFilter* l_QORVisScissorFilter::Create_MT(int polygonCount, const int* counts,
                                                        const float* points, const QORMathPointf& origin,
                                                        const QORMathDirectionf& u,
                                                        const QORMathDirectionf& v,
                                                        const Attributes& attributes,
                                                        const Matrix& toGlobal) {
  l_QORVisScissorFilter* const letter = Create(polygonCount, counts, points, origin, u, v, attributes);
  Matrix planeToGlobal;
  // The product has its axes and origin in columns, while the tests multiply points as rows. So it
  // is transposed before it is inverted.
  Matrix::MultiplyAB(letter->_positionInColumns, toGlobal).ComputeTranspose(planeToGlobal);
  planeToGlobal.ComputeInverse(letter->_globalToPlane);
  return letter;
}

// The points may be the letter's own.
void l_QORVisScissorFilter::Build(int polygonCount, const int* counts, const float* points,
                                  const QORMathPointf& origin, const QORMathDirectionf& u,
                                  const QORMathDirectionf& v, const Attributes& attributes) {
  if (polygonCount < 1 || !counts || !points || *std::min_element(counts, counts + polygonCount) < 0) return;
  // Summed in 64 bits, since the counts may add up to more than an int holds. The limit also keeps
  // each count exact as a float.
  const int64_t total = std::accumulate(counts, counts + polygonCount, int64_t{0});
  if (total < 1 || 1 + polygonCount + 2 * total > MostWords) return;
  // The new array is complete before it replaces the old one, which the points may still be read
  // from. One triangle gives {-1, 3} and six coordinates, with the minus sign hiding the outline.
  std::vector<float> boundary{static_cast<float>(-polygonCount)};
  boundary.insert(boundary.end(), counts, counts + polygonCount);
  boundary.insert(boundary.end(), points, points + 2 * total);
  _boundary = std::move(boundary);
  _position = QOR4x4Matrix(u, v, u ^ v, QORMathVectorf(origin));
  _attributes = attributes;
  CalculateScissorBoundaries();
}

// And all else that follows from the boundary and the position.
void l_QORVisScissorFilter::CalculateScissorBoundaries() {
  _xmin = _ymin = FLT_MAX;
  _xmax = _ymax = -FLT_MAX;
  // The starts are enough: every point starts exactly one edge of its polygon.
  ForEachEdge([this](const QORMathPoint2D& start, const QORMathPoint2D&) {
    const QORMathPoint2Df point(start);
    _xmin = std::min(_xmin, point.x), _xmax = std::max(_xmax, point.x);
    _ymin = std::min(_ymin, point.y), _ymax = std::max(_ymax, point.y);
  });
  Matrix(_position->GetElements()).ComputeTranspose(_positionInColumns);
}

int l_QORVisScissorFilter::GetPolygonCount() const {
  return _boundary.empty() ? 0 : static_cast<int>(std::fabs(_boundary[0]));
}

void l_QORVisScissorFilter::SetData(int polygonCount, const int* counts, const float* points,
                                    const QORMathPointf& origin, const QORMathDirectionf& u,
                                    const QORMathDirectionf& v, const Attributes& attributes) {
  // Stricter than Create, which goes straight to Build: there an empty first polygon passes if
  // another one has points.
  if (polygonCount > 0 && counts && counts[0] > 0)
    Build(polygonCount, counts, points, origin, u, v, attributes);
}

void l_QORVisScissorFilter::SetData(int pointCount, const float* points, const QORMathPointf& origin,
                                    const QORMathDirectionf& u, const QORMathDirectionf& v,
                                    const Attributes& attributes) {
  SetData(1, &pointCount, points, origin, u, v, attributes);
}

void l_QORVisScissorFilter::GetData(int& polygonCount, float** counts, float** points, QORMathPointf& origin,
                                    QORMathDirectionf& u, QORMathDirectionf& v, Attributes* attributes) {
  // The pointers lead into `_boundary` and hold until Build or InternalUnStream replaces it.
  // Without a position or attributes, those outputs stay as the caller had them.
  polygonCount = GetPolygonCount();
  if (counts) *counts = polygonCount ? _boundary.data() + 1 : nullptr;
  if (points) *points = polygonCount ? _boundary.data() + 1 + polygonCount : nullptr;
  QORMathDirectionf w;
  if (_position) _position->GetComponents(u, v, w, origin);
  if (attributes && _attributes) *attributes = *_attributes;
}

void l_QORVisScissorFilter::GetData(int* pointCount, float** points, QORMathPointf& origin,
                                    QORMathDirectionf& u, QORMathDirectionf& v, Attributes* attributes) {
  int polygonCount;
  GetData(polygonCount, nullptr, points, origin, u, v, attributes);
  // Polygons are stored in order, so the first count belongs to the first points: {-2, 3, 4, ...}
  // gives 3, and points from index 3 on.
  if (pointCount) *pointCount = polygonCount ? static_cast<int>(_boundary[1]) : 0;
}

void l_QORVisScissorFilter::SetBoundariesVisible(unsigned visible) {
  // Only the sign changes, never the number. Without a boundary there is nothing to carry the
  // sign, and the call has no effect.
  if (!_boundary.empty()) _boundary[0] = std::copysign(_boundary[0], visible ? 1.f : -1.f);
}

unsigned l_QORVisScissorFilter::GetBoundariesVisible() const {
  return !_boundary.empty() && _boundary[0] > 0;
}

void l_QORVisScissorFilter::SetCircularBoundary(float radius, float centerA, float centerB, float step) {
  // Leaves the polygon and its bounds alone. Push and the cuts look for a polygon first, so a
  // circle without one does nothing there.
  _circle = {radius, centerA, centerB, step};
}

void l_QORVisScissorFilter::GetCircularBoundary(float& radius, float& centerA, float& centerB, float& step) {
  radius = _circle.radius, centerA = _circle.a, centerB = _circle.b, step = _circle.step;
}

void l_QORVisScissorFilter::GetScissorBoundaries(float& xmin, float& ymin, float& xmax, float& ymax) const {
  if (!_boundary.empty()) xmin = _xmin, ymin = _ymin, xmax = _xmax, ymax = _ymax;
}

l_QORVisScissorFilter* l_QORVisScissorFilter::Place(const QOR4x4Matrix& toGlobal,
                                                    QORVisFiltersStack& stack) const {
  // A copy, because the matrix belongs to one occurrence in one traversal. Products apply their
  // left factor first: from the plane to the letter's coordinates, then to global ones; the
  // inverse leads back. The position is there whenever a boundary is.
  auto* const placed = new l_QORVisScissorFilter(*this);
  placed->_worldToPlane = Inverse(*_position * toGlobal);
  return PushPlaced(placed, *this, stack);
}

void l_QORVisScissorFilter::Push(QORRepRender& render, QORVisFiltersStack& stack) {
  if (_boundary.empty()) return;
  // The position is in force only while the boundary is handed over. It has to be off again before
  // Place reads the current matrix, since Place multiplies by the position itself and would count
  // it twice.
  QORRender* const inPlane = render.PushMatrix(*_position);
  if (inPlane) inPlane->DrawScissor(_boundary.data(), _attributes.value_or(Attributes()));
  render.PopMatrix(inPlane);
  if (QOR3DBoundingBoxRender* const measuring = AsMeasuring(render))
    measuring->AddScissor(Place(GetCurrentMatrix(render), stack));
}

void l_QORVisScissorFilter::Pop(QORRepRender& render, QORVisFiltersStack& stack) {
  if (_boundary.empty()) return;
  render.EndDrawScissor();
  if (QOR3DBoundingBoxRender* const measuring = AsMeasuring(render)) {
    // The copy that Push placed is looked up while it is still on the stack.
    measuring->RemoveScissor(stack.FindFilter(*this));
    stack.PopFilter();
  }
}

HRESULT l_QORVisScissorFilter::Push(VisSGVisitor& visitor, QORVisFiltersStack& stack) {
  // The failure says that nothing was pushed. Pop fails on the same condition, and so doesn't take
  // the entry of another filter.
  if (_boundary.empty()) return E_FAIL;
  Place(QORVisLocalToGlobal(visitor), stack);
  return S_OK;
}

HRESULT l_QORVisScissorFilter::Pop(VisSGVisitor& visitor, QORVisFiltersStack& stack) {
  if (_boundary.empty()) return E_FAIL;
  return l_QORVisFilter::Pop(visitor, stack);
}

HRESULT l_QORVisScissorFilter::Publish(QORVisPublisher& publisher) {
  return publisher.PublishSection("QORVisScissorFilter");
}

HRESULT l_QORVisScissorFilter::InternalStream(QORStreamer& streamer, int withKind) {
  if (streamer.GetCurrentVersion() < RecordVersion) return E_FAIL;
  if (withKind) streamer.WriteUChar(QORVisPolygonalScissorFilter::Kind);
  // InternalUnStream reads in this order, but doesn't read the kind.
  streamer.WriteBoolean(_attributes.has_value());
  if (_attributes) streamer.WriteAttribute(*_attributes);
  streamer.WriteBoolean(_position.has_value());
  if (_position) _position->Stream(streamer, 0);
  if (streamer.GetCurrentVersion() >= AllPolygonsVersion) {
    streamer.WriteInt(static_cast<int>(_boundary.size()));
    streamer.WriteFloat(_boundary.data(), static_cast<int>(_boundary.size()));
    return S_OK;
  }
  // Older versions have room for the first polygon only. Its count goes out twice, as an int and
  // as a float that carries the sign of the visibility: a hidden triangle gives 3, -3 and six
  // coordinates. If the first polygon is empty, the record ends with the 0.
  const int count = _boundary.empty() ? 0 : static_cast<int>(_boundary[1]);
  streamer.WriteInt(count);
  if (count == 0) return S_OK;
  streamer.WriteFloat(std::copysign(_boundary[1], _boundary[0]));
  streamer.WriteFloat(GetPoints(), 2 * count);
  return S_OK;
}

void l_QORVisScissorFilter::InternalUnStream(QORStreamer& streamer) {
  if (streamer.ReadBoolean()) streamer.ReadAttribute(_attributes.emplace());
  if (streamer.ReadBoolean()) _position.emplace().UnStream(streamer);
  const bool hasAllPolygons = streamer.GetCurrentVersion() >= AllPolygonsVersion;
  int count;
  streamer.ReadInt(count);
  // The count is of floats when the record has all polygons, and otherwise of points with two
  // floats each.
  if (!streamer.CheckCount(count, (hasAllPolygons ? 1 : 2) * sizeof(float)) || count == 0) return;
  // From here on, a corrupt record leaves the letter without a boundary. The circle isn't part of
  // the record; an earlier one would decide in Holds in place of the polygons read.
  _boundary.clear();
  _circle = {};
  const int64_t size = hasAllPolygons ? count : 2 + int64_t{2} * count;
  if (size > MostWords) return streamer.SetCorrupted();
  std::vector<float> boundary(size);
  if (hasAllPolygons) {
    streamer.ReadFloat(boundary.data(), count);
  } else {
    // The signed count and the points land where the present layout has them, and the sign then
    // moves to the front. After an int 3, the floats 3 and six coordinates become {1, 3} and the
    // same six.
    streamer.ReadFloat(&boundary[1], 1 + 2 * count);
    boundary[0] = boundary[1] < 0 ? -1 : 1;
    boundary[1] = static_cast<float>(count);
  }
  if (!IsBoundary(boundary)) return streamer.SetCorrupted();
  _boundary = std::move(boundary);
  // A record may have a boundary but no position, which CalculateScissorBoundaries and Place
  // dereference.
  if (!_position) _position.emplace();
  CalculateScissorBoundaries();
}
