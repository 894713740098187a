/*
 * Turns the graphic primitives of reps into meshes. ImportRep picks an importer by the kind of
 * rep. Most faces go through WeldedMesh, which breaks strips and fans into triangles, gives equal
 * positions and equal normals one number each, and writes the arrays to the mesh only at the end.
 * Cuboids are put together side by side without welding, and lines become numbered points without
 * normals.
 */
#include "composites/QORCompMeshUtils.h"

#include <array>
#include <bit>
#include <cstdlib>
#include <numeric>
#include <tsl/robin_map.h>

#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QORMeshArrays.h"
#include "reps/QOR3DCustomRep.h"
#include "shapes/QOR3DCanonicalRep.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

using MeshPtr = QORCompMeshUtils::MeshPtr;

// Three offsets a triangle, all turning the same way.
std::vector<int> CollectTriangleCorners(const QORMeshArrays& faces) {
  // These are offsets into the float array, not vertex numbers: the third vertex has offset 6.
  std::vector<int> corners(faces.triangles, faces.triangles + 3 * faces.triangleCount);
  const int* strip = faces.strips;
  // The step adds the length of the strip just read and only then moves i on.
  for (int i = 0; i < faces.stripCount; strip += faces.stripLengths[i++]) {
    // Every second triangle of a strip turns the other way, so its first two corners are swapped:
    // a b c d gives a b c and c b d. Strips of fewer than three corners give nothing.
    for (int k = 0; k + 2 < faces.stripLengths[i]; ++k)
      corners.insert(corners.end(), {strip[k + k % 2], strip[k + 1 - k % 2], strip[k + 2]});
  }
  const int* fan = faces.fans;
  for (int i = 0; i < faces.fanCount; fan += faces.fanLengths[i++]) {
    // All triangles share the first corner: a b c d gives a b c and a c d.
    for (int k = 1; k + 1 < faces.fanLengths[i]; ++k)
      corners.insert(corners.end(), {fan[0], fan[k], fan[k + 1]});
  }
  return corners;
}

// Numbers triples of floats in the order they come; equal ones get one number.
class Welder {
 public:
  unsigned Add(const float* triple) {
    Key key;
    // Bits are compared, without a tolerance, so positions that differ in the last bit stay apart.
    for (int i = 0; i < 3; ++i) key[i] = std::bit_cast<uint32_t>(triple[i] + 0.0f);  // -0 becomes 0
    // The size is read before the insertion, so numbers count up from 0 and the floats of number n
    // start at 3 * n.
    const auto [entry, isNew] = _numbers.try_emplace(key, static_cast<unsigned>(_numbers.size()));
    if (isNew) floats.insert(floats.end(), triple, triple + 3);
    return entry->second;
  }

  std::vector<float> floats;

 private:
  using Key = std::array<uint32_t, 3>;
  struct Hash {
    size_t operator()(const Key& key) const {
      // Hashes the 12 bytes of the key as a string. That works because three uint32_t have no
      // padding between them, so equal keys have equal bytes.
      return std::hash<std::string_view>()({reinterpret_cast<const char*>(key.data()), sizeof(key)});
    }
  };

  tsl::robin_map<Key, unsigned, Hash> _numbers;
};

// Fails without triangles.
HRESULT SetArrays(QORCompMesh& mesh, const std::vector<float>& vertices, const std::vector<float>& normals,
                  const std::vector<unsigned>& indices, const std::vector<unsigned>& normalIndices) {
  const auto size = [](const auto& array) { return static_cast<int>(array.size()); };
  // Stops at the first array that is refused; those set before it stay in the mesh.
  const bool isSet = !indices.empty() &&
                     SUCCEEDED(mesh.SetVerticesFromFloats(vertices.data(), size(vertices))) &&
                     SUCCEEDED(mesh.SetNormalsFromFloats(normals.data(), size(normals))) &&
                     SUCCEEDED(mesh.SetIndicesFromUInt32(indices.data(), size(indices))) &&
                     SUCCEEDED(mesh.SetNormalsIndicesFromUInt32(normalIndices.data(), size(normalIndices)));
  return isSet ? S_OK : E_FAIL;
}

// Gathers any number of faces.
class WeldedMesh {
 public:
  HRESULT Add(const QORMeshArrays& faces) {
    const std::vector<int> corners = CollectTriangleCorners(faces);
    // More than three floats mean a normal for each vertex, at the same offsets. Exactly three are
    // one normal for the whole face, and with fewer the normals are computed.
    const bool hasOwnNormals = faces.normalFloats > 3;
    // An offset must fit both arrays: with 12 vertex floats and 9 normal floats, the last one
    // allowed is 6.
    const int floatCount =
        hasOwnNormals ? std::min(faces.vertexFloats, faces.normalFloats) : faces.vertexFloats;
    // Checked before anything is added, so a face that fails leaves the gathered mesh unchanged.
    if (std::ranges::any_of(corners, [=](int offset) { return offset < 0 || offset > floatCount - 3; }))
      return E_FAIL;
    for (size_t i = 0; i < corners.size(); ++i) {
      _indices.push_back(_positions.Add(faces.vertices + corners[i]));
      // i - i % 3 is the first corner of the triangle: 3 for corner 5. All three corners compute
      // the same normal, which the welder stores once.
      _normalIndices.push_back(faces.normalFloats < 3
                                   ? AddNormalOf(faces.vertices, &corners[i - i % 3])
                                   : _normals.Add(faces.normals + (hasOwnNormals ? corners[i] : 0)));
    }
    return S_OK;
  }

  HRESULT SetOn(QORCompMesh& mesh) const {
    return SetArrays(mesh, _positions.floats, _normals.floats, _indices, _normalIndices);
  }

 private:
  // For faces without normals.
  unsigned AddNormalOf(const float* vertices, const int triangle[3]) {
    const auto corner = [&](int i) { return QORMathPointf(vertices + triangle[i]); };
    // The order of the corners decides the side the normal points to, so it relies on triangles
    // that all turn the same way.
    const QORMathDirectionf normal((corner(1) - corner(0)) ^ (corner(2) - corner(0)));
    // The temporary array lasts until the end of the statement, and Add copies from it before
    // that.
    return _normals.Add(std::array{normal.x, normal.y, normal.z}.data());
  }

  Welder _positions, _normals;
  std::vector<unsigned> _indices, _normalIndices;
};

HRESULT BuildWeldedMesh(const QORMeshArrays& faces, QORCompMesh& mesh) {
  WeldedMesh welded;
  return FAILED(welded.Add(faces)) ? E_FAIL : welded.SetOn(mesh);
}

HRESULT ImportFacePrimitive(QORGraphicPrimitive* gp, QORCompMesh& mesh) {
  const QOR3DBoundingGP* const face = QORSysDynamicCast<QOR3DBoundingGP>(gp);
  return face ? BuildWeldedMesh(QORMeshOfPrimitive(*face), mesh) : E_FAIL;
}

HRESULT ImportLinePrimitive(const QOR3DLineGP& line, QORCompMesh& mesh) {
  // Indexed by `kind`: 0 for segments, 1 for an open line, 2 for a closed one.
  constexpr QORSGMeshPrimitiveType Types[] = {QORSGMeshSegments, QORSGMeshOpenLine, QORSGMeshClosedLine};
  const float* points = nullptr;
  int count = 0, kind = 0;
  line.GetReadOnly(&points, &count, &kind);
  // `count` is in points, so two points are six floats.
  if (kind >= std::ssize(Types) || FAILED(mesh.SetVerticesFromFloats(points, 3 * count))) return E_FAIL;
  std::vector<unsigned> indices(count);
  // The points are used in their own order, so index i is simply i.
  std::iota(indices.begin(), indices.end(), 0u);
  mesh.SetPrimitiveType(Types[kind]);
  return mesh.SetIndicesFromUInt32(indices.data(), count);
}

}  // namespace

HRESULT QORCompMeshUtils::ImportRep(QORRep* rep, const MeshPtr& mesh) {
  if (!rep || !mesh) return E_INVALIDARG;
  mesh->SetPrimitiveType(QORSGMeshTriangles);
  // The first test that fits decides; if that importer fails, the later ones aren't tried.
  if (auto* const surfacic = QORSysDynamicCast<QORSurfacicRep>(rep)) return ImportSurfacicRep(surfacic, mesh);
  if (rep->IsAKindOf("QOR3DCuboidRep")) return ImportCuboidRep(QORSysDynamicCast<QOR3DRep>(rep), mesh);
  if (rep->IsAKindOf("QOR3DCurvedPipeRep"))
    return ImportCurvedPipeRep(QORSysDynamicCast<QOR3DRep>(rep), mesh);
  if (rep->IsAKindOf("QOR3DCylinderRep")) return ImportCylinderRep(QORSysDynamicCast<QOR3DRep>(rep), mesh);
  if (auto* const canonical = QORSysDynamicCast<QOR3DCanonicalRep>(rep))
    return ImportCanonicalRep(canonical, mesh);
  return E_FAIL;
}

HRESULT QORCompMeshUtils::ImportRep(QORRep* rep, std::vector<MeshPtr>& meshes) {
  if (!rep) return E_INVALIDARG;
  // Handled first, as a custom rep can give several meshes, where the others give one.
  if (auto* const custom = QORSysDynamicCast<QOR3DCustomRep>(rep)) return ImportCustomRep(custom, meshes);
  const MeshPtr mesh = new QORCompMeshDefaultImpl;
  if (FAILED(ImportRep(rep, mesh))) return E_FAIL;
  meshes.push_back(mesh);
  return S_OK;
}

// Faces answer the vertices of the rep, or their own while it is edited.
HRESULT QORCompMeshUtils::ImportSurfacicRep(QORSurfacicRep* rep, const MeshPtr& mesh) {
  if (!rep || !mesh) return E_INVALIDARG;
  // One welder for all faces, so that a vertex on the border of two faces gets the same number in
  // both.
  WeldedMesh welded;
  for (int i = 0; i < rep->GeomNumberOfFaces(); ++i) {
    const QOR3DFaceGP* const face = rep->GeomFace(i);
    // A missing face is skipped, but one that fails ends the import before the mesh is touched.
    if (face && FAILED(welded.Add(QORMeshOfPrimitive(*face)))) return E_FAIL;
  }
  return welded.SetOn(*mesh);
}

HRESULT QORCompMeshUtils::ImportCanonicalRep(QOR3DCanonicalRep* rep, const MeshPtr& mesh) {
  if (!rep || !mesh) return E_INVALIDARG;
  QOR3DCanonical::Mesh* found = nullptr;
  if (FAILED(rep->GetMesh(found)) || !found) return E_FAIL;
  const QORHolder<QOR3DCanonical::Mesh> shape(found);
  QORMeshArrays faces;
  // Kept apart from faces.strips, which needs offsets: the conversion below writes them there.
  const int* strips = nullptr;
  shape->GetVertices(faces.vertices, faces.vertexFloats);
  shape->GetNormals(faces.normals, faces.normalFloats);
  shape->GetTriangles(faces.triangles, faces.triangleCount, strips, faces.stripCount, faces.stripLengths,
                      faces.fans, faces.fanCount, faces.fanLengths);
  HRESULT result =
      QOR3DCanonical::ConvertToCoordIndices(faces.stripCount, faces.stripLengths, strips, faces.strips);
  if (SUCCEEDED(result)) result = BuildWeldedMesh(faces, *mesh);
  // Reached after a failure, too, which is why the steps above keep their result instead of
  // returning.
  std::free(const_cast<int*>(faces.strips));
  return result;
}

HRESULT QORCompMeshUtils::ImportCuboidRep(QOR3DRep* rep, const MeshPtr& mesh) {
  if (!rep || !mesh) return E_INVALIDARG;
  // Twelve floats are the four corners of a side.
  constexpr int SideCount = 6, SideFloats = 12;
  std::vector<float> vertices, normals;
  std::vector<unsigned> indices, normalIndices;
  for (int i = 0; i < SideCount; ++i) {
    const QOR3DFaceGP* const gp = QORSysDynamicCast<QOR3DFaceGP>(rep->GetGeomElement(i));
    // Sides left out here are noticed by the count at the end.
    if (!gp) continue;
    const QORMeshOfPrimitive side(*gp);
    if (side.vertexFloats != SideFloats || side.normalFloats < 3) continue;
    // The number of sides gathered so far, read before this one's normal is added. Side 2 has
    // vertices 8 to 11.
    const auto number = static_cast<unsigned>(normals.size() / 3);
    vertices.insert(vertices.end(), side.vertices, side.vertices + SideFloats);
    normals.insert(normals.end(), side.normals, side.normals + 3);
    // Splits the four corners into two triangles that turn the same way: for side 1, 4 5 6 and 6 5
    // 7.
    for (const unsigned corner : {0, 1, 2, 2, 1, 3}) indices.push_back(4 * number + corner);
    // Adds six entries with this side's number and leaves the earlier ones alone.
    normalIndices.resize(indices.size(), number);
  }
  const HRESULT result = SetArrays(*mesh, vertices, normals, indices, normalIndices);
  // Success takes all six sides, or 72 floats.
  return vertices.size() == SideCount * SideFloats ? result : E_FAIL;
}

HRESULT QORCompMeshUtils::ImportCylinderRep(QOR3DRep* rep, const MeshPtr& mesh) {
  // Only the first element of the rep is read.
  return rep && mesh ? ImportFacePrimitive(rep->GetGeomElement(0), *mesh) : E_INVALIDARG;
}

HRESULT QORCompMeshUtils::ImportCustomRep(QOR3DCustomRep* rep, std::vector<MeshPtr>& meshes) {
  if (!rep) return E_INVALIDARG;
  HRESULT result = S_OK;
  for (int i = 0; i < rep->GetGPSize(); ++i) {
    QORGraphicPrimitive* const gp = rep->GetGP(i);
    if (!gp) continue;
    const MeshPtr mesh = new QORCompMeshDefaultImpl;
    const QOR3DLineGP* const line = QORSysDynamicCast<QOR3DLineGP>(gp);
    // Anything that isn't a line is tried as a face.
    if (SUCCEEDED(line ? ImportLinePrimitive(*line, *mesh) : ImportFacePrimitive(gp, *mesh))) {
      meshes.push_back(mesh);
    } else {
      // The loop goes on, so E_FAIL can come with the meshes of the other primitives.
      result = E_FAIL;
    }
  }
  return result;
}
