/*
 * Keeps polylines and triangles as flat arrays, three floats to a vertex, and sets, compares,
 * hashes and streams them. Setters and readers build and check new arrays before they touch the
 * members, so a refused call leaves the shape as it was. Reading goes through ReadCounted, which
 * holds each array against its written count. Polylines then compare their counts with the
 * vertices, while triangles leave the index check to their setter.
 */
#include "linetypes/QORLineShape.h"

#include <algorithm>
#include <numeric>

#include "json/QORJSONObject.h"
#include "json/QORJSONParser.h"
#include "linetypes/QORHashNumbers.h"

namespace {

// Three times this count is 2147483646, so the length of a flat array still fits in an int32_t,
// and 3 * count cannot wrap in 32 bits.
constexpr uint64_t MaxCount = INT32_MAX / 3;

uint32_t CountTriples(const auto& values) {
  return static_cast<uint32_t>(values.size() / 3);
}

// An array with `width` numbers for each that its count says; empty when the two disagree.
template <class T>
std::vector<T> ReadCounted(const QORJSONParser& parser, uint32_t token, const char* countName,
                           const char* name, size_t width) {
  uint32_t count = 0;
  parser.GetInt(token, countName, count);
  // The test comes before the allocation, so a huge count in a document reserves no memory unless
  // as many numbers are really there. A count of 2 with the width 3 needs six.
  if (parser.GetChildren(parser.FindMember(token, name)).size() != count * width) return {};
  std::vector<T> values(count * width);
  HRESULT result;
  if constexpr (std::is_same_v<T, float>)
    result = parser.GetFloatArray(token, name, values.data(), values.size());
  else
    result = parser.GetIntArray(token, name, values.data(), values.size());
  if (FAILED(result)) values.clear();
  return values;
}

std::vector<float> ReadVertices(const QORJSONParser& parser, uint32_t token) {
  return ReadCounted<float>(parser, token, "NbVertices", "Vertices", 3);
}

void WriteVertices(QORJSONObject& object, const std::vector<float>& vertices) {
  object.AddInt("NbVertices", CountTriples(vertices)).AddFloats("Vertices", vertices);
}

size_t HashAll(const auto& numbers, size_t hash = 0) {
  for (const auto number : numbers) hash = QORHashNumbers(hash, number);
  return hash;
}

// Added up in 64 bits, because 32 would wrap: 4294967295 and 2 would give 1 and pass for a small
// total.
uint64_t Sum(const uint32_t* values, size_t count) {
  return std::accumulate(values, values + count, uint64_t{0});
}

}  // namespace

HRESULT QORLineShapePolylines::SetPolylinesAndVertices(uint32_t count, const uint32_t* vertexCounts,
                                                       const float* vertices) {
  // With the count 0 neither array is read below, so a missing one ends in an empty shape and
  // S_OK.
  if (!vertexCounts || !vertices) count = 0;
  // A count beyond the limit stands in for the total, which fails the next test without reading
  // vertexCounts.
  const uint64_t total = count <= MaxCount ? Sum(vertexCounts, count) : count;
  if (total > MaxCount) return E_FAIL;
  // The arrays may be our own.
  _vertices = std::vector(vertices, vertices + 3 * total);
  _vertexCounts = std::vector(vertexCounts, vertexCounts + count);
  return S_OK;
}

// The pointers lead into the members, so they hold only until the shape changes or goes. The count
// is that of the polylines; the number of vertices is the sum of vertexCounts.
void QORLineShapePolylines::GetReadOnly(uint32_t& count, const uint32_t*& vertexCounts,
                                        const float*& vertices) const {
  count = static_cast<uint32_t>(_vertexCounts.size());
  vertexCounts = _vertexCounts.data();
  vertices = _vertices.data();
}

bool QORLineShapePolylines::IsEqual(const QORLineShapePolylines& other) const {
  return !_vertexCounts.empty() && _vertexCounts == other._vertexCounts && _vertices == other._vertices;
}

size_t QORLineShapePolylines::GetHash() const {
  return HashAll(_vertexCounts, HashAll(_vertices));
}

HRESULT QORLineShapePolylines::Stream(QORJSONObject& parent, float) const {
  QORJSONObject& object = parent.AddNewChild(MemberName);
  object.AddInt("NbPolylines", static_cast<int32_t>(_vertexCounts.size()))
      .AddInts("NbVerticesPerPolyline", _vertexCounts);
  WriteVertices(object, _vertices);
  return S_OK;
}

// The counts must use up the vertices exactly: 2 and 3 need five vertices, which are 15 numbers.
HRESULT QORLineShapePolylines::UnStream(const QORJSONParser& parser, uint32_t token, float) {
  std::vector counts = ReadCounted<uint32_t>(parser, token, "NbPolylines", "NbVerticesPerPolyline", 1);
  std::vector vertices = ReadVertices(parser, token);
  if (vertices.empty() || Sum(counts.data(), counts.size()) != CountTriples(vertices)) return E_FAIL;
  _vertexCounts = std::move(counts);
  _vertices = std::move(vertices);
  return S_OK;
}

// Both counts are of triples: 2 triangles are six indices. Arrays can come in separate calls, but
// the pair that results must fit together.
HRESULT QORLineShapeTriangles::SetTrianglesAndVertices(const uint32_t* indices, uint32_t count,
                                                       const float* vertices, uint32_t vertexCount) {
  if ((count && !indices) || (vertexCount && !vertices) || std::max(count, vertexCount) > MaxCount)
    return E_FAIL;
  // With the count 0 this is a copy of the present indices, so new vertices alone are checked
  // against them too: an old index 5 refuses a new set of 4 vertices.
  std::vector<uint32_t> newIndices = count ? std::vector(indices, indices + 3 * count) : _indices;
  // Indices may come ahead of their vertices.
  const uint32_t limit = vertexCount ? vertexCount : CountTriples(_vertices);
  // A limit of 0 means that there are no vertices yet. The check is then put off until the call
  // that brings them.
  if (limit && std::ranges::any_of(newIndices, [limit](uint32_t index) { return index >= limit; }))
    return E_FAIL;
  _indices = std::move(newIndices);
  if (vertexCount) _vertices = std::vector(vertices, vertices + 3 * vertexCount);
  return S_OK;
}

void QORLineShapeTriangles::GetReadOnly(const uint32_t*& indices, uint32_t& count, const float*& vertices,
                                        uint32_t& vertexCount) const {
  indices = _indices.data();
  count = CountTriples(_indices);
  vertices = _vertices.data();
  vertexCount = CountTriples(_vertices);
}

// A shape with only one of its arrays counts as empty here, as it does in IsEmpty.
bool QORLineShapeTriangles::IsEqual(const QORLineShapeTriangles& other) const {
  return !_indices.empty() && !_vertices.empty() && _indices == other._indices &&
         _vertices == other._vertices;
}

size_t QORLineShapeTriangles::GetHash() const {
  return HashAll(_indices, HashAll(_vertices));
}

HRESULT QORLineShapeTriangles::Stream(QORJSONObject& parent, float) const {
  QORJSONObject& object = parent.AddNewChild(MemberName);
  object.AddInt("NbTriangles", CountTriples(_indices)).AddInts("Triangles", _indices);
  WriteVertices(object, _vertices);
  return S_OK;
}

HRESULT QORLineShapeTriangles::UnStream(const QORJSONParser& parser, uint32_t token, float) {
  const std::vector indices = ReadCounted<uint32_t>(parser, token, "NbTriangles", "Triangles", 3);
  const std::vector vertices = ReadVertices(parser, token);
  // An empty array must stop here: the setter takes the count 0 as "keep", and would mix old data
  // with what was read.
  if (indices.empty() || vertices.empty()) return E_FAIL;
  return SetTrianglesAndVertices(indices.data(), CountTriples(indices), vertices.data(),
                                 CountTriples(vertices));
}
