// Meshes as text, for looking at them in other programs.
#include <charconv>
#include <limits>
#include <string>

#include "composites/QORCompMeshUtils.h"
#include "io/QORIOBuffer.h"

namespace {

// The array gets its full size before the call, because the getter is handed only a pointer to its
// storage and a count. T is deduced from the getter and from the array alike, so a getter of
// floats can't be paired with an array of unsigned numbers.
template <class T>
bool Copy(const QORCompMesh& mesh, HRESULT (QORCompMesh::*get)(T*&, int) const, int count,
          std::vector<T>& array) {
  array.resize(count);
  T* data = array.data();
  return SUCCEEDED((mesh.*get)(data, count));
}

// A copy of one mesh's arrays, on which both dumps work.
struct Arrays {
  bool Read(const QORCompMesh& mesh) {
    // Types from QORSGMeshSegments upwards count as lines. Their indices stay unread and empty, so
    // the face loops of both dumps don't run.
    const bool isLine = mesh.GetPrimitiveType() >= QORSGMeshSegments;
    return Copy(mesh, &QORCompMesh::GetVerticesAsFloats, mesh.GetVerticesSize(), vertices) &&
           Copy(mesh, &QORCompMesh::GetNormalsAsFloats, mesh.GetNormalCount(), normals) &&
           Copy(mesh, &QORCompMesh::GetNormalsIndicesAsUInt32, mesh.GetNormalsIndicesCount(),
                normalIndices) &&
           (isLine || Copy(mesh, &QORCompMesh::GetIndicesAsUInt32, mesh.GetIndexCount(), indices));
  }
  // Comparing sizes makes every position in the indices valid in the normal indices too, so the
  // dumps can use one counter for both.
  bool HasNormalIndices() const { return normalIndices.size() >= indices.size(); }

  std::vector<float> vertices, normals;
  std::vector<unsigned> indices, normalIndices;
};

// Numbers have six digits and a "." in every locale.
class Text {
 public:
  Text& operator<<(const char* text) { return _text += text, *this; }
  // Takes size_t as well as unsigned. A signed int would go to the float overload instead: 1234567
  // would come out as 1.23457e+06.
  Text& operator<<(std::unsigned_integral auto number) { return _text += std::to_string(number), *this; }
  Text& operator<<(float number) {
    // Six digits with sign, point and exponent need far fewer than 32 characters, so to_chars has
    // room for any float.
    char digits[32];
    _text.append(digits,
                 std::to_chars(digits, std::end(digits), double{number}, std::chars_format::general, 6).ptr);
    return *this;
  }

  // A line for each three floats.
  void AddTriples(const char* prefix, const std::vector<float>& floats) {
    // The bound is written as a sum because size() - 2 would wrap round for an empty array. Seven
    // floats give two lines, which agrees with the 7 / 3 = 2 in the headers.
    for (size_t i = 0; i + 2 < floats.size(); i += 3)
      *this << prefix << floats[i] << " " << floats[i + 1] << " " << floats[i + 2] << "\r\n";
  }

  HRESULT AppendTo(QORIOBuffer& buffer) const {
    // Append takes an unsigned length, so a longer text is refused before the cast could cut its
    // size.
    const bool fits = _text.size() <= std::numeric_limits<unsigned>::max();
    return fits && SUCCEEDED(buffer.Append(_text.data(), static_cast<unsigned>(_text.size()))) ? S_OK
                                                                                               : E_FAIL;
  }

 private:
  std::string _text;
};

}  // namespace

// The text is built in full before the buffer is touched, so a mesh that can't be read adds
// nothing to it.
HRESULT QORCompMeshUtils::DumpAsObjFile(const MeshPtr& mesh, const QORCompositeTPtr<QORIOBuffer>& buffer) {
  if (!mesh || !buffer) return E_INVALIDARG;
  Arrays arrays;
  if (!arrays.Read(*mesh)) return E_FAIL;
  Text text;
  text << "g Object\r\n\r\n# Number of vertices : " << arrays.vertices.size() / 3 << "\r\n";
  text.AddTriples("v ", arrays.vertices);
  text << "\r\n# Number of normals : " << arrays.normals.size() / 3 << "\r\n";
  text.AddTriples("vn ", arrays.normals);
  text << "\r\n# Number of triangles : " << arrays.indices.size() / 3 << "\r\n";
  for (size_t first = 0; first + 2 < arrays.indices.size(); first += 3) {
    text << "f";
    for (size_t i = first; i < first + 3; ++i) {
      // OBJ counts from 1 and the mesh from 0: indices 0 1 2 with normal indices 0 0 0 become "f
      // 1//1 2//1 3//1", or "f 1 2 3" without normal indices.
      text << " " << arrays.indices[i] + 1;
      if (arrays.HasNormalIndices()) text << "//" << arrays.normalIndices[i] + 1;
    }
    text << "\r\n";
  }
  return text.AppendTo(*buffer);
}

HRESULT QORCompMeshUtils::DumpAsPLYFile(const MeshPtr& mesh, const QORCompositeTPtr<QORIOBuffer>& buffer) {
  if (!mesh || !buffer) return E_INVALIDARG;
  Arrays arrays;
  if (!arrays.Read(*mesh)) return E_FAIL;
  Text text;
  text << "ply\r\nformat ascii 1.0\r\n";
  text << "element vertex " << arrays.vertices.size() / 3 << "\r\n";
  text << "property float x\r\nproperty float y\r\nproperty float z\r\n";
  // Normals are an element of their own, since their number may differ from that of the vertices.
  // The data below must keep the header's order: vertices, normals, faces.
  text << "element normal " << arrays.normals.size() / 3 << "\r\n";
  text << "property float nx\r\nproperty float ny\r\nproperty float nz\r\n";
  text << "element face " << arrays.indices.size() / 3 << "\r\n";
  text
      << "property list uchar int vertex_indices\r\nproperty list uchar int normal_indices\r\nend_header\r\n";
  text.AddTriples("", arrays.vertices);
  text.AddTriples("", arrays.normals);
  const auto addList = [&](const unsigned* list) {
    text << "3 " << list[0] << " " << list[1] << " " << list[2];
  };
  for (size_t i = 0; i + 2 < arrays.indices.size(); i += 3) {
    addList(&arrays.indices[i]);
    // Each face line must hold both lists that the header declares, so missing normal indices are
    // written as a list of length 0: "3 0 1 2 0" instead of "3 0 1 2 3 0 0 0".
    text << (arrays.HasNormalIndices() ? " " : " 0");
    if (arrays.HasNormalIndices()) addList(&arrays.normalIndices[i]);
    text << "\r\n";
  }
  return text.AppendTo(*buffer);
}
