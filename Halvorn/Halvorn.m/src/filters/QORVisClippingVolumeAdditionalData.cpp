/*
 * Turns a clipping volume into data for signed distance queries, and saves and loads that data.
 * The constructor scales the points to the unit box, then sums face normals at vertices and edges
 * and finally normalises the sums. A query finds the nearest face, edge or vertex and takes the
 * side from the normal stored for it. Loading fills a separate object and replaces this one only
 * after its checks have passed.
 */
#include "filters/QORVisClippingVolumeAdditionalData.h"

#include "filters/QORVisClippingVolume.h"
#include "filters/QORVisDataBlock.h"

namespace {

using Data = QORVisClippingVolumeAdditionalData;
using Exact = VKL::vTVec3<double>;

constexpr uint64_t BoxSize = 3 * sizeof(QORVisIntervalf);
constexpr uint64_t EdgeSize = sizeof(Data::Edge) + sizeof(Data::Vector);
static_assert(sizeof(Data::Vertex) == 24 && sizeof(Data::Triangle) == 28 && EdgeSize == 20);

// The counts are 64 bits wide here, so products of 32-bit counts from a buffer can't overflow. A
// cube with 8 vertices, 12 triangles and 18 edges takes 192 + 336 + 360 = 888 bytes besides the
// box.
uint64_t SizeBehindCounts(uint64_t vertices, uint64_t triangles, uint64_t edges) {
  return BoxSize + vertices * sizeof(Data::Vertex) + triangles * sizeof(Data::Triangle) + edges * EdgeSize;
}

Exact Between(const Data::Point& from, const Data::Point& to) {
  return Exact(to.AsVector()) - Exact(from.AsVector());
}

// In double, where the normals of tiny volumes and of sharp edges still count as directions.
Data::Vector Unit(const Data::Vector& vector) {
  return Data::Vector(Exact(vector).Normalize());
}

uint64_t HashWord(uint32_t word) {
  constexpr uint64_t Basis = 0xCBF29CE484222325, Prime = 0x100000001B3;  // FNV-1a
  uint64_t hash = Basis;
  // Bytes are taken from the value, lowest first, so the hash doesn't depend on the machine's byte
  // order.
  for (int shift = 0; shift < 32; shift += 8) hash = (hash ^ (word >> shift & 0xFF)) * Prime;
  return hash;
}

}  // namespace

uint64_t Data::Edge::Hash::operator()(const Edge& edge) const {
  // Edge sorts its ends, so {7, 3} and {3, 7} hash alike. The shift applies to the first end's
  // hash only, and the mask clears the top bit of the other, which keeps the result below 2^63.
  return (HashWord(edge.Second()) & INT64_MAX) ^ HashWord(edge.First()) >> 1;
}

Data::QORVisClippingVolumeAdditionalData(const QORVisClippingVolume& volume)
    : _vertices(volume.GetVerticesCount()) {
  for (size_t i = 0; i < _vertices.size(); ++i) {
    const QORMathPointf point(volume.GetVertices()[i]);
    _box.AddInside(_vertices[i].position = {point.x, point.y, point.z});
  }
  // Scaling needs the finished box, hence a second pass. It must also precede AddTriangle, which
  // measures angles and areas in the unit box.
  for (Vertex& vertex : _vertices) vertex.position = _box.ToUnitBox(vertex.position);

  // Points go to the unit box by the inverse transform, so normals need the transpose of the
  // forward one. In a box of size 2 x 1 x 1, a normal along (1, 1, 0) turns towards (2, 1, 0) and
  // stays perpendicular to its scaled face.
  const QORVisClippingVolumeBoundingBoxf::Matrix normalsToUnitBox = _box.GetTransposeTransform();
  _triangles.reserve(volume.GetTrianglesCount());
  // In a closed mesh two triangles share an edge, which makes 3/2 edges for each: 12 triangles
  // have 18. Widening first keeps the product from overflowing.
  _edges.reserve(size_t{volume.GetTrianglesCount()} * 3 / 2);
  for (unsigned i = 0; i < volume.GetTrianglesCount(); ++i) {
    const QORVisClippingVolume::Triangle& triangle = volume.GetTriangles()[i];
    const QORMathVectorf normal(triangle.normal);
    AddTriangle(Unit(Vector(normal.x, normal.y, normal.z) * normalsToUnitBox), triangle.indices);
  }
  // The sums can be normalised only when all triangles have been added, or later ones would get
  // too much weight.
  for (Vertex& vertex : _vertices) vertex.normal = Unit(vertex.normal);
  for (auto& [edge, normal] : _edges) normal = Unit(normal);
}

// Only normals that are summed in the space of the distances, and at vertices weighted by angle, tell the
// right side near sharp corners.
void Data::AddTriangle(const Vector& normal, const unsigned (&indices)[3]) {
  const auto side = [&](int from, int step) {
    return Between(_vertices[indices[from]].position, _vertices[indices[(from + step) % 3]].position);
  };
  for (int i = 0; i < 3; ++i) {
    const Exact a = side(i, 1), b = side(i, 2);
    // The weight is the angle between the two sides at this corner, such as pi/2 at a right angle.
    // Unlike acos, atan2 stays accurate for very small angles and needs no clamping.
    _vertices[indices[i]].normal += normal * static_cast<float>(std::atan2(a.Cross(b).Length(), a.Dot(b)));
    _edges[{indices[i], indices[(i + 1) % 3]}] += normal;
  }
  // The squared length of the cross product equals a * c - b * b in the distance query. It is
  // stored as a negative reciprocal to match the signs of the numerators there.
  const double gram = side(0, 1).Cross(side(0, 2)).SquareLength();
  _triangles.push_back({normal, {indices[0], indices[1], indices[2]}, static_cast<float>(-1 / gram)});
}

void Data::ComputeSignedDistanceToTriangle(const Point& point, uint32_t index, float tolerance,
                                           Nearest& nearest) const {
  const Triangle& triangle = _triangles[index];
  const auto corner = [&](int i) -> const Vertex& { return _vertices[triangle.indices[i]]; };
  const Exact w = Between(corner(0).position, point);
  const double height = Exact(triangle.normal).Dot(w);
  // The distance to the plane is never more than that to the triangle, so this one can't be
  // nearer. On a tie the earlier triangle stays.
  if (std::abs(height) >= nearest.distance) return;

  const Exact e1 = Between(corner(0).position, corner(1).position);
  const Exact e2 = Between(corner(0).position, corner(2).position);
  const double a = e1.Dot(e1), b = e1.Dot(e2), c = e2.Dot(e2), we1 = w.Dot(e1), we2 = w.Dot(e2);
  // These are the weights of corners 1 and 2. With corners (0, 0), (1, 0) and (0, 1), a = c = 1, b
  // = 0 and inverseGram = -1, so the point (0.25, 0.5) gives s = 0.25 and r = 0.5. Their sum is
  // 0.75, which is within the face.
  const double s = (we2 * b - c * we1) * triangle.inverseGram, r = (we1 * b - a * we2) * triangle.inverseGram;
  if (s >= -tolerance && r >= -tolerance && s + r <= 1.0 + tolerance) {
    // Normals point inwards, so a positive height means inside.
    nearest = {static_cast<float>(std::abs(height)), height > 0};
    return;
  }

  // The nearest point lies between two corners, or is one of them.
  const auto offer = [&](int from, int to, double fraction) {
    const Point& start = corner(from).position;
    const Exact away = Between(start, point) - Between(start, corner(to).position) * fraction;
    const auto distance = static_cast<float>(away.Length());
    // Written as a negation so that a distance that is NaN is turned away too.
    if (!(distance < nearest.distance)) return;
    const Vector& normal = from == to ? corner(from).normal : GetEdgeNormal(triangle, from, to);
    nearest = {distance, Exact(normal).Dot(away) > 0};
  };
  // Both projections are negative, so corner 0 is nearest. Equal ends and a zero fraction make
  // offer measure to the corner and use its vertex normal.
  if (we1 < 0 && we2 < 0) return offer(0, 0, 0);
  if (we2 >= 0 && c >= we2 && s <= 0) return offer(0, 2, we2 / c);
  if (we1 >= 0 && a >= we1 && r <= 0) return offer(0, 1, we1 / a);
  // k is the projection on the side from corner 1 to corner 2, and m is that side's squared
  // length. In the triangle above, the point (1, 1) gives k = 1 and m = 2, so the nearest point is
  // halfway, at (0.5, 0.5).
  const double k = we2 - we1 + a - b, m = c - 2 * b + a;
  if (k >= 0 && m >= k && s + r >= 1) return offer(1, 2, k / m);
  const int end = we1 > a && k < 0 ? 1 : 2;
  offer(end, end, 0);
}

float Data::ComputeSignedDistance(const Point& point, float tolerance) const {
  // Without triangles the result stays at the largest float, which counts as outside.
  Nearest nearest;
  for (uint32_t i = 0; i < _triangles.size(); ++i)
    ComputeSignedDistanceToTriangle(point, i, tolerance, nearest);
  return nearest.GetSignedDistance();
}

void Data::GenerateTriangleListBuffers(std::vector<QORVisVertexData>& vertices,
                                       std::vector<QORVisTriangleData>& triangles) const {
  // Indices move up by the number of vertices already there: behind 8 earlier ones, corner 0
  // becomes 8.
  const auto base = static_cast<uint32_t>(vertices.size());
  vertices.reserve(vertices.size() + _vertices.size());
  for (const Vertex& vertex : _vertices) vertices.emplace_back(vertex.position, vertex.normal);
  triangles.reserve(triangles.size() + _triangles.size());
  for (const Triangle& triangle : _triangles) {
    const auto [i0, i1, i2] = triangle.indices;
    triangles.emplace_back(triangle.normal, GetEdgeNormal(triangle, 0, 1), GetEdgeNormal(triangle, 1, 2),
                           GetEdgeNormal(triangle, 0, 2), i0 + base, i1 + base, i2 + base,
                           triangle.inverseGram);
  }
}

uint64_t Data::GetRequiredBufferSizeForSave() const {
  return QORVisSealSize + 3 * sizeof(uint32_t) +
         SizeBehindCounts(_vertices.size(), _triangles.size(), _edges.size());
}

bool Data::SaveToBuffer(unsigned char* out) const {
  if (!out) return false;
  QORVisBlockWriter writer(out);
  // Room for the seal is left in front and filled last, once the content is in place. The caller
  // must provide GetRequiredBufferSizeForSave() bytes.
  writer.Skip(QORVisSealSize);
  writer.WriteWords(_vertices.size(), _triangles.size(), _edges.size());
  writer.Write(_box.GetInterval(0), _box.GetInterval(1), _box.GetInterval(2));
  writer.WriteArray(_vertices);
  writer.WriteArray(_triangles);
  for (const auto& [edge, normal] : _edges) writer.Write(edge, normal);
  writer.Seal();
  return true;
}

bool Data::InitFromBuffer(const unsigned char* data, uint64_t size) {
  QORVisBlockReader reader(data, size);
  uint32_t vertexCount, triangleCount, edgeCount;
  QORVisIntervalf x, y, z;
  Data loaded;
  // The counts come first, because they give the size that the seal is checked against before the
  // arrays are read.
  if (!reader.Take(QORVisSealSize) || !reader.Read(vertexCount, triangleCount, edgeCount) ||
      !reader.IsSealed(SizeBehindCounts(vertexCount, triangleCount, edgeCount)) || !reader.Read(x, y, z) ||
      !reader.ReadArray(loaded._vertices, vertexCount) || !reader.ReadArray(loaded._triangles, triangleCount))
    return false;
  loaded._box = {x, y, z};
  for (uint32_t i = 0; i < edgeCount; ++i) {
    uint32_t first, second;
    Vector normal;
    if (!reader.Read(first, second, normal) || std::max(first, second) >= vertexCount) return false;
    // If an edge occurs twice, the first normal stays.
    loaded._edges.try_emplace({first, second}, normal);
  }
  // GetEdgeNormal uses at(), which throws for an unknown edge, so triangles with a missing edge
  // are refused here.
  if (!loaded.IsConsistent()) return false;
  *this = std::move(loaded);
  return true;
}

// Edges have sound ends, so this checks the corners too.
bool Data::IsConsistent() const {
  return std::ranges::all_of(_triangles, [&](const Triangle& triangle) {
    const auto [a, b, c] = triangle.indices;
    return _edges.contains({a, b}) && _edges.contains({b, c}) && _edges.contains({a, c});
  });
}
