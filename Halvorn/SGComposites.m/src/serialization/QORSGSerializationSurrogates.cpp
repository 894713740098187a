/*
 * Carries composites of a scene graph to a stream and back, with a Write and a Read for each kind.
 * Write asks the composite for its values and puts them out in a fixed order; Read takes them into
 * locals in the same order and hands them over only once all have arrived. WriteAll and ReadAll
 * pick the coding of a value by its C++ type, so the types and their order in such a pair are the
 * format and must change together. Options and statistics take a text form instead. A failure
 * stops the work and comes back as an HRESULT.
 */
#include "serialization/QORSGSerializationSurrogates.h"

#include <algorithm>
#include <charconv>
#include <string>
#include <string_view>

#include "serialization/QORSGSerializationSurrogateTemplate.h"

namespace {

using ContextPtr = QORCompSerializationContext::Ptr;
using StreamPtr = QORCompStream::Ptr;

// The fold over the comma runs from left to right, so the values reach the stream in the order of
// the arguments. T is deduced from each argument: passing a double where a float was passed picks
// another template and with it another format.
template <class... T>
HRESULT WriteAll(const ContextPtr& context, const StreamPtr& stream, const T&... values) {
  HRESULT result = S_OK;
  ((result =
        FAILED(result) ? result : QORSGSerializationSurrogateTemplate<T>::Stream(context, stream, values)),
   ...);
  // With three values of which the second fails, the third is never streamed and the second's
  // error is the answer; without values it is S_OK.
  return result;
}

// The counterpart of WriteAll, with the same order and the same stop at the first failure. Values
// after the failing one are not touched, so callers that pass uninitialised locals must not look
// at them unless the result is a success.
template <class... T>
HRESULT ReadAll(const ContextPtr& context, const StreamPtr& stream, T&... values) {
  HRESULT result = S_OK;
  ((result =
        FAILED(result) ? result : QORSGSerializationSurrogateTemplate<T>::UnStream(context, stream, values)),
   ...);
  return result;
}

}  // namespace

// Transform: the matrix in single precision.

HRESULT QORSGSerializationSurrogateTransform::Write(const ContextPtr&, const StreamPtr& stream,
                                                    QORCompTransform& transform) {
  QORSG::QORSGTransformMatrix44 matrix;
  float elements[16];
  const HRESULT result = transform.GetAsMatrix44(matrix);
  if (FAILED(result)) return result;
  matrix.GetMatrixInFloat(elements);
  // The floats go out as they lie in memory, not through the templates, so nothing here writes a
  // count or turns the byte order.
  return stream->WriteData(elements, sizeof(elements));
}

HRESULT QORSGSerializationSurrogateTransform::Read(const ContextPtr&, const StreamPtr& stream,
                                                   QORCompTransform& transform) {
  float elements[16];
  const HRESULT result = stream->ReadData(elements, sizeof(elements));
  if (FAILED(result)) return result;
  // Reached only with all sixteen elements read, so a stream that ends too early leaves the
  // transform as it was.
  return transform.SetFromMatrix44(QORSG::QORSGTransformMatrix44().SetElements(elements));
}

// Mesh: its type and four arrays.

namespace {

// `get` takes the pointer by reference, but it is `values` that is written. The getter therefore
// has to fill the memory it is given; another pointer put into `data` would leave zeros in the
// stream.
template <class T>
HRESULT WriteArray(const StreamPtr& stream, const QORCompMesh& mesh, int count,
                   HRESULT (QORCompMesh::*get)(T*&, int) const) {
  std::vector<T> values(static_cast<size_t>(count));
  T* data = values.data();
  const HRESULT result = (mesh.*get)(data, count);
  return FAILED(result) ? result : WriteAll(nullptr, stream, values);
}

// Nothing in the stream leaves the mesh's array alone.
template <class T>
HRESULT SetArray(QORCompMesh& mesh, const std::vector<T>& values,
                 HRESULT (QORCompMesh::*set)(const T*, int)) {
  return values.empty() ? S_OK : (mesh.*set)(values.data(), static_cast<int>(values.size()));
}

}  // namespace

// The order is type, vertices, indices, normals and, from version 2 on, the indices of the
// normals. Read relies on it, as nothing written here names the arrays.
HRESULT QORSGSerializationSurrogateMesh::Write(const ContextPtr&, const StreamPtr& stream,
                                               QORCompMesh& mesh) {
  HRESULT result = stream->WriteUInt8(static_cast<uint8_t>(mesh.GetPrimitiveType()));
  if (SUCCEEDED(result))
    result = WriteArray(stream, mesh, mesh.GetVerticesSize(), &QORCompMesh::GetVerticesAsFloats);
  if (SUCCEEDED(result))
    result = WriteArray(stream, mesh, mesh.GetIndexCount(), &QORCompMesh::GetIndicesAsUInt32);
  if (SUCCEEDED(result))
    result = WriteArray(stream, mesh, mesh.GetNormalCount(), &QORCompMesh::GetNormalsAsFloats);
  // The same test stands in Read. If only one of them changed, one side would stream an array that
  // the other doesn't expect, and what follows in the stream would be misread.
  if (SUCCEEDED(result) && GetVersion() >= 2)
    result = WriteArray(stream, mesh, mesh.GetNormalsIndicesCount(), &QORCompMesh::GetNormalsIndicesAsUInt32);
  return result;
}

// Everything is read before the mesh is touched, so a failing read changes nothing in it. A
// failing setter is different: the arrays set before it stay, and those after it are not tried.
HRESULT QORSGSerializationSurrogateMesh::Read(const ContextPtr& context, const StreamPtr& stream,
                                              QORCompMesh& mesh) {
  int8_t type;
  std::vector<float> vertices, normals;
  std::vector<unsigned> indices, normalIndices;
  HRESULT result = ReadAll(context, stream, type, vertices, indices, normals);
  // Below version 2 normalIndices stays empty, and SetArray then passes over it with S_OK.
  if (SUCCEEDED(result) && GetVersion() >= 2) result = ReadAll(context, stream, normalIndices);
  if (FAILED(result)) return result;
  mesh.SetPrimitiveType(static_cast<QORSGMeshPrimitiveType>(type));  // refused by a mesh that has one
  result = SetArray(mesh, vertices, &QORCompMesh::SetVerticesFromFloats);
  if (SUCCEEDED(result)) result = SetArray(mesh, indices, &QORCompMesh::SetIndicesFromUInt32);
  if (SUCCEEDED(result)) result = SetArray(mesh, normals, &QORCompMesh::SetNormalsFromFloats);
  if (SUCCEEDED(result)) result = SetArray(mesh, normalIndices, &QORCompMesh::SetNormalsIndicesFromUInt32);
  return result;
}

// Shading and bounding element.

HRESULT QORSGSerializationSurrogateShading::Write(const ContextPtr& context, const StreamPtr& stream,
                                                  QORCompShading& shading) {
  QORMathVectorf color(1, 0, 0);
  const HRESULT result = shading.GetDiffuseColor(color);
  return FAILED(result) ? result : WriteAll(context, stream, color);
}

HRESULT QORSGSerializationSurrogateShading::Read(const ContextPtr& context, const StreamPtr& stream,
                                                 QORCompShading& shading) {
  QORMathVectorf color;
  const HRESULT result = ReadAll(context, stream, color);
  return FAILED(result) ? result : shading.SetDiffuseColor(color);
}

HRESULT QORSGSerializationSurrogateBoundingElement::Write(const ContextPtr& context, const StreamPtr& stream,
                                                          QORCompBoundingElement& element) {
  // The element that reads it is a cube of this half size, which must not grow with every save.
  const QORMathVectorf size = element.GetBoundingBox().GetHalfSize();
  // The types matter as much as the values: Read declares a vector of floats and a float, so the
  // centre and the largest half size have to be streamed as just these.
  return WriteAll(context, stream, element.GetCenter(), std::max({size.x, size.y, size.z}));
}

HRESULT QORSGSerializationSurrogateBoundingElement::Read(const ContextPtr& context, const StreamPtr& stream,
                                                         QORCompBoundingElement& element) {
  QORSG::QORSGGenVec3<float> centre;
  float radius;
  const HRESULT result = ReadAll(context, stream, centre, radius);
  return FAILED(result) ? result : element.SetBoundingElement(centre, radius);
}

// Polyhedral flags.

HRESULT QORSGSerializationSurrogatePolyhedralFlags::Write(const ContextPtr& context, const StreamPtr& stream,
                                                          QORCompPolyhedralFlags& flags) {
  // Both start without a value. They are written only when both getters have succeeded, so no
  // undefined byte gets into the stream.
  uint8_t repOrigin, topology;
  HRESULT result = flags.GetRepOriginFlag(repOrigin);
  if (SUCCEEDED(result)) result = flags.GetTopologyFlag(topology);
  return FAILED(result) ? result : WriteAll(context, stream, repOrigin, topology);
}

// The origin flag is set first. If it is refused, the topology flag isn't tried; if the topology
// flag is refused, the origin flag is already set.
HRESULT QORSGSerializationSurrogatePolyhedralFlags::Read(const ContextPtr& context, const StreamPtr& stream,
                                                         QORCompPolyhedralFlags& flags) {
  uint8_t repOrigin, topology;
  HRESULT result = ReadAll(context, stream, repOrigin, topology);
  if (SUCCEEDED(result)) result = flags.SetRepOriginFlag(repOrigin);
  return FAILED(result) ? result : flags.SetTopologyFlag(topology);
}

// Options and statistics: a text "name value\n" for each.

namespace {

using Values = std::vector<std::pair<QORUnicodeString, float>>;

// An option "a b" with the value 0.5 becomes the line "a b 0.5\n". The lines are gathered first
// and streamed as one vector.
HRESULT WriteValues(const ContextPtr& context, const StreamPtr& stream, const Values& values) {
  std::vector<QORUnicodeString> lines;
  for (const auto& [name, value] : values) {
    char number[32];
    // Without a precision, to_chars gives the shortest text that reads back as the same float,
    // whatever the locale. Such a text, with sign and exponent, is well below 32 characters, so
    // the error code needs no look.
    const auto end = std::to_chars(number, std::end(number), value, std::chars_format::general).ptr;
    lines.emplace_back(std::string(name.ConvertToChar()).append(" ").append(number, end).append("\n"));
  }
  return WriteAll(context, stream, lines);
}

// Undoes WriteValues. A line that can't be parsed gives E_FAIL, with the lines before it already
// in `values`; callers must check the result before they use them.
HRESULT ReadValues(const ContextPtr& context, const StreamPtr& stream, Values& values) {
  std::vector<QORUnicodeString> lines;
  const HRESULT result = ReadAll(context, stream, lines);
  for (const QORUnicodeString& text : lines) {
    std::string_view line = text.ConvertToChar();
    // The bool counts as 1 or 0, so a line without the final line break is accepted as well.
    line.remove_suffix(line.ends_with('\n'));
    // The last blank is the one that parts name and value, since a name may hold blanks itself: "a
    // b 0.5" gives "a b" and 0.5.
    const size_t blank = line.rfind(' ');
    float value;
    // A line without a blank fails, and so does one that ends with the blank, since from_chars
    // finds no number in an empty range.
    if (blank == line.npos ||
        std::from_chars(line.data() + blank + 1, line.data() + line.size(), value).ec != std::errc())
      return E_FAIL;
    values.emplace_back(line.substr(0, blank), value);
  }
  return result;
}

}  // namespace

HRESULT QORSGSerializationSurrogateOption::Write(const ContextPtr& context, const StreamPtr& stream,
                                                 QORSGOptionManager& manager) {
  Values options;
  const HRESULT result = manager.GetAllOptions(options);
  return FAILED(result) ? result : WriteValues(context, stream, options);
}

HRESULT QORSGSerializationSurrogateOption::Read(const ContextPtr& context, const StreamPtr& stream,
                                                QORSGOptionManager& manager) {
  Values options;
  HRESULT result = ReadValues(context, stream, options);
  // After a failure the loop runs on but sets nothing more. Options set before a refused one keep
  // their new values, and when ReadValues fails none is set.
  for (const auto& [name, value] : options) {
    if (SUCCEEDED(result)) result = manager.SetOptionValue(name, value);
  }
  return result;
}

HRESULT QORSGSerializationSurrogateProfiler::Write(const ContextPtr& context, const StreamPtr& stream,
                                                   QORSGProfiler& profiler) {
  Values stats;
  const HRESULT result = profiler.GetAllStats(stats);
  return FAILED(result) ? result : WriteValues(context, stream, stats);
}

// Works as for the options: the statistics of the stream are set one by one until one is refused,
// and that result is returned.
HRESULT QORSGSerializationSurrogateProfiler::Read(const ContextPtr& context, const StreamPtr& stream,
                                                  QORSGProfiler& profiler) {
  Values stats;
  HRESULT result = ReadValues(context, stream, stats);
  for (const auto& [name, value] : stats) {
    if (SUCCEEDED(result)) result = profiler.SetStatValue(name, value);
  }
  return result;
}
