/*
 * Turns a triangle mesh into triangle fans around its vertices, and back. Compress renumbers the
 * vertices in the order in which the fans reach them and, for each number in turn, chains the
 * triangles not yet written into fans. A fan vertex is stored as new, or as the distance of its
 * number from the centre's. Uncompress counts the new vertices in the same order, so the two walks
 * must stay in step. The members of the compressor belong to one mesh and are set anew before the
 * first fan.
 */
#include "surfacic/QORTFANMeshCompressor.h"

#include <limits>

namespace {

constexpr uint8_t NewVertex = 0, KnownVertex = 1;

// The order lists old vertices by new number: {2, 0} takes the floats 6 to 8 first and then 0 to
// 2.
std::vector<float> PickPoints(const std::vector<float>& points, const std::vector<uint32_t>& order) {
  std::vector<float> picked;
  picked.reserve(points.size());
  for (const uint32_t i : order)
    picked.insert(picked.end(), &points[size_t{i} * 3], &points[size_t{i} * 3] + 3);
  return picked;
}

}  // namespace

// Gives the vertex the next number unless it has one.
uint32_t QORTFANMeshCompressor::Number(uint32_t vertex) {
  // The two arrays are each other's inverse: _numbers leads from old to new, _vertices from new to
  // old.
  if (_numbers[vertex] == None) {
    _numbers[vertex] = static_cast<uint32_t>(_vertices.size());
    _vertices.push_back(vertex);
  }
  return _numbers[vertex];
}

// Those that are not written yet, by the vertex that follows.
void QORTFANMeshCompressor::CollectTriangles(uint32_t vertex) {
  std::vector<unsigned> triangles;
  _connectivity->GetTrianglesOfVertex(vertex, triangles);
  _triangles.clear();
  for (const unsigned triangle : triangles) {
    if (_isWritten[triangle]) continue;
    // Set on collecting, before any fan exists, so MakeFans has to place every triangle collected
    // here.
    _isWritten[triangle] = true;
    unsigned v[3];
    _connectivity->GetVerticesOfTriangle(triangle, v);
    // Turns the triangle so that the centre comes first and its orientation stays. For centre 7 in
    // (4, 7, 9), first is 1, next is 9 and last is 4.
    const unsigned first = v[0] == vertex ? 0 : v[1] == vertex ? 1 : 2;
    _triangles.push_back({v[(first + 1) % 3], v[(first + 2) % 3], 3 * triangle + first});
  }
  // MakeFan searches by the following vertex and needs this order. The corner settles ties, so the
  // result does not depend on the order of the connectivity.
  std::ranges::sort(_triangles, {}, [](const Triangle& t) { return std::pair(t.next, t.corner); });
}

QORTFANConfiguration QORTFANMeshCompressor::MakeFan(uint32_t vertex, size_t first) {
  QORTFANTriangleFan fan(vertex);
  fan.PushVertexBack(_triangles[first].next);
  const auto end = _triangles.end();
  // Each step looks for a triangle that begins where the last one ended. Only the first match is
  // tried; if it is already written the fan ends, and what remains starts another.
  for (auto triangle = _triangles.begin() + static_cast<ptrdiff_t>(first);
       triangle != end && triangle->next == fan[fan.GetNbVertices() - 1] && !triangle->isWritten;
       triangle = std::ranges::lower_bound(_triangles, triangle->last, {}, &Triangle::next)) {
    triangle->isWritten = true;
    fan.PushVertexBack(triangle->last);
    const uint32_t begin = triangle->corner / 3 * 3;
    // The centre's corner first, in the order in which the reader emits them: corner 7 gives 7, 8,
    // 6.
    for (uint32_t i = 0; i < 3; ++i) _cornerOrder.push_back(begin + (triangle->corner + i) % 3);
  }

  QORTFANConfiguration::Bytes bytes;
  QORTFANConfiguration::Values values;
  for (uint32_t i = 1; i < fan.GetNbVertices(); ++i) {
    // Has to be read before Number, after which every vertex has a number. In a closed fan the
    // first neighbour returns at the end and is then known.
    const bool isKnown = _numbers[fan[i]] != None;
    const uint32_t number = Number(fan[i]);
    bytes.push_back(isKnown ? KnownVertex : NewVertex);
    // The unsigned difference wraps and the cast restores its sign: number 3 around centre 5 gives
    // -2.
    if (isKnown) values.push_back(static_cast<int32_t>(number - _numbers[vertex]));
  }
  return {QORTFANExplicitConfig, fan.GetDegree(), std::move(bytes), std::move(values)};
}

// Fans begin where no triangle comes before, and then wherever a closed one can.
QORTFANConnectivityElement QORTFANMeshCompressor::MakeFans(uint32_t vertex) {
  CollectTriangles(vertex);
  std::vector<uint32_t> lasts;
  for (const Triangle& triangle : _triangles) lasts.push_back(triangle.last);
  std::ranges::sort(lasts);
  QORTFANConnectivityElement element;
  for (const bool isClosed : {false, true}) {
    for (size_t i = 0; i < _triangles.size(); ++i) {
      // In the second pass only rings and leftovers remain, so any unwritten triangle may start a
      // fan.
      if (!_triangles[i].isWritten && (isClosed || !std::ranges::binary_search(lasts, _triangles[i].next)))
        element.AddTFANConfiguration(MakeFan(vertex, i));
    }
  }
  return element;
}

HRESULT QORTFANMeshCompressor::Compress(const MeshPtr& mesh, QORTFANCompressedMesh& compressed) {
  if (!mesh || mesh->GetPrimitiveType() > QORSGMeshTriangles || mesh->GetVerticesSize() % 3 ||
      mesh->GetNormalCount() % 3 || mesh->GetIndexCount() % 3)
    return E_INVALIDARG;
  std::vector<float> vertices(static_cast<size_t>(mesh->GetVerticesSize()));
  std::vector<float> normals(static_cast<size_t>(mesh->GetNormalCount()));
  std::vector<unsigned> indices(static_cast<size_t>(mesh->GetIndexCount()));
  float *vertexData = vertices.data(), *normalData = normals.data();
  unsigned* indexData = indices.data();
  if (FAILED(mesh->GetVerticesAsFloats(vertexData, mesh->GetVerticesSize())) ||
      FAILED(mesh->GetNormalsAsFloats(normalData, mesh->GetNormalCount())) ||
      FAILED(mesh->GetIndicesAsUInt32(indexData, mesh->GetIndexCount())))
    return E_FAIL;
  const auto vertexCount = static_cast<uint32_t>(vertices.size() / 3);
  // Checked before the indices are used, since vertices serve as positions in _numbers without
  // further tests.
  if (std::ranges::any_of(indices, [&](unsigned index) { return index >= vertexCount; })) return E_INVALIDARG;

  _connectivity = new QORCompConnectivityDefaultImpl(vertexCount, mesh);
  _vertices.clear();
  _numbers.assign(vertexCount, None);
  _isWritten.assign(indices.size() / 3, false);
  _cornerOrder.clear();
  QORTFANCompressedMesh result;
  uint32_t lowest = 0;
  for (uint32_t i = 0; i < vertexCount; ++i) {
    // All numbered vertices are done, so a separate part or a lone vertex starts here. Fewer than
    // vertexCount have numbers at this point, so the search ends. Lone vertices get an empty
    // element, as the way back expects one for each vertex.
    if (i == _vertices.size()) {
      while (_numbers[lowest] != None) ++lowest;
      Number(lowest);
    }
    result.AddConnectivityElement(MakeFans(_vertices[i]));
  }
  // Normals without indices belong to the vertices.
  const bool isNormalOfVertex = mesh->GetNormalsIndicesCount() == 0 && normals.size() == vertices.size();
  result.SetNormals(isNormalOfVertex ? PickPoints(normals, _vertices) : std::move(normals));
  result.SetVertices(PickPoints(vertices, _vertices));
  // Assigned last, so a failure leaves the caller's object as it was.
  compressed = std::move(result);
  return S_OK;
}

// The way back.

namespace {

class FanReader {
 public:
  explicit FanReader(const QORTFANCompressedMesh& mesh)
      : _vertexCount(mesh.GetNbVertices()), _width(mesh.GetFieldWidth(_vertexCount)) {}

  // Appends the corners of the fan's triangles; false when it is damaged.
  bool Read(const QORTFANConfiguration& fan, uint32_t vertex, std::vector<unsigned>& corners) {
    // A fan of two triangles names three vertices besides its centre, hence one byte more than its
    // degree.
    if (fan.GetId() != QORTFANExplicitConfig || fan.GetBytes().size() != size_t{fan.GetDegree()} + 1)
      return false;
    auto value = fan.GetValues().begin();
    uint32_t last = 0;
    for (size_t i = 0; i < fan.GetBytes().size(); ++i) {
      uint32_t next = _numberedCount;
      if (fan.GetBytes()[i] == NewVertex) {
        ++_numberedCount;
      } else {
        if (fan.GetBytes()[i] != KnownVertex || value == fan.GetValues().end()) return false;
        next = Resolve(vertex, *value++);
        // A known vertex must have been counted already, which also rejects whatever a damaged
        // difference resolves to.
        if (next >= _numberedCount) return false;
      }
      if (_numberedCount > _vertexCount) return false;
      // The first vertex only opens the fan. Around v, the vertices a, b, c give (v, a, b) and (v,
      // b, c).
      if (i) corners.insert(corners.end(), {vertex, last, next});
      last = next;
    }
    return value == fan.GetValues().end();
  }

  // Counts a centre that no fan has reached, just as Compress numbers one when it runs out. It
  // must come before the centre's fans are read.
  void Number(uint32_t vertex) { _numberedCount = std::max(_numberedCount, vertex + 1); }

 private:
  uint32_t Resolve(uint32_t vertex, int32_t difference) const {
    // Differences may have wrapped at the field width. With 10 vertices and 4 bits, centre 9 and
    // difference 8 give 17, which becomes 1; centre 2 and -9 give -7, which becomes 9.
    const int64_t number = int64_t{vertex} + difference, range = int64_t{1} << _width;
    return static_cast<uint32_t>(number < 0               ? number + range
                                 : number >= _vertexCount ? number - range
                                                          : number);
  }

  const uint32_t _vertexCount;
  const int _width;
  uint32_t _numberedCount = 0;
};

}  // namespace

HRESULT QORTFANMeshUncompressor::Uncompress(const QORTFANCompressedMesh& compressed,
                                            QORCompositeTPtr<QORCompMesh>& mesh) {
  // Keeps three corners per triangle within int, to which the sizes are cast below.
  constexpr uint64_t MaxTriangles = std::numeric_limits<int>::max() / 3;
  const auto& elements = compressed.GetConnectivityElements();
  if (elements.size() != compressed.GetNbVertices() || compressed.GetNbTriangles() > MaxTriangles)
    return E_FAIL;
  FanReader reader(compressed);
  std::vector<unsigned> corners;
  for (uint32_t vertex = 0; vertex < elements.size(); ++vertex) {
    reader.Number(vertex);
    for (const QORTFANConfiguration& fan : elements[vertex].GetConfigurations()) {
      if (!reader.Read(fan, vertex, corners)) return E_FAIL;
    }
  }

  // Reached only when every fan has been read, so damaged data leaves the caller's mesh untouched.
  if (!mesh) mesh = new QORCompMeshDefaultImpl;
  mesh->SetPrimitiveType(QORSGMeshTriangles);  // refused by a mesh that has one
  const std::vector<float>&vertices = compressed.GetVertices(), &normals = compressed.GetNormals();
  if (!vertices.empty()) mesh->SetVerticesFromFloats(vertices.data(), static_cast<int>(vertices.size()));
  if (!normals.empty()) mesh->SetNormalsFromFloats(normals.data(), static_cast<int>(normals.size()));
  if (!corners.empty()) mesh->SetIndicesFromUInt32(corners.data(), static_cast<int>(corners.size()));
  return S_OK;
}
