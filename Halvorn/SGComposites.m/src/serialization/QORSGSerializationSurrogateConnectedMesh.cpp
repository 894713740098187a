/*
 * Compresses a mesh into fans of triangles and writes these as counts, bytes and differences;
 * reading rebuilds the mesh from the same sequence. The stream holds the vertices, the normals,
 * then for each vertex its number of fans and the fans, and last the indices of the normals.
 * Neither the width of the numbers nor the lengths within a fan are stored: the reader derives
 * them from what came before, so both directions must keep the same order. The mesh is changed
 * only after everything has been read.
 */
#include "serialization/QORSGSerializationSurrogateConnectedMesh.h"

#include <numeric>

#include "serialization/QORSGSerializationSurrogateTemplate.h"
#include "surfacic/QORTFANMeshCompressor.h"

namespace {

using Indices = QORSGSerializationSurrogateTemplate<std::vector<unsigned>>;

// The numbers of connectivity, which are 8, 16 or 32 bits wide.
class Fields {
 public:
  Fields(QORCompStream& stream, int width) : _stream(stream), _byteCount(static_cast<uint32_t>(width / 8)) {}

  uint32_t GetByteCount() const { return _byteCount; }

  // Counts must fit.
  HRESULT Write(uint32_t count) {
    // The shift is done in 64 bits because one by 32 is undefined for a 32 bit number. With one
    // byte, 255 >> 8 is 0 and is written, while 256 >> 8 is 1 and fails.
    return uint64_t{count} >> 8 * _byteCount ? E_FAIL : _stream.WriteData(&count, _byteCount);
  }
  HRESULT Read(uint32_t& count) {
    // Reading fills only the low bytes, so the others must be zero beforehand.
    count = 0;
    return _stream.ReadData(&count, _byteCount);
  }
  // Of differences only the low bits matter.
  HRESULT Write(int32_t value) { return _stream.WriteData(&value, _byteCount); }
  HRESULT Read(int32_t& value) {
    // Moves the sign bit of the narrow number to the top and back, which fills the upper bits with
    // it. With one byte, unused is 24: 0xFE becomes 0xFE000000 and then -2.
    const uint32_t unused = 32 - 8 * _byteCount;
    uint32_t bits = 0;
    const HRESULT result = _stream.ReadData(&bits, _byteCount);
    value = static_cast<int32_t>(bits << unused) >> unused;
    return result;
  }

 private:
  QORCompStream& _stream;
  const uint32_t _byteCount;
};

// Ids from others' streams: 2 and 9 know the first vertex of the border, 10 names all, the rest none.
uint64_t GetByteCount(int id, uint32_t degree) {
  // In 64 bits, so that the largest degree doesn't wrap to 0.
  if (id == QORTFANExplicitConfig) return uint64_t{degree} + 1;
  // Degree 5 gives 4 bytes. Degree 0 is kept apart because 0 - 1 would wrap to a huge number.
  return (id == 2 || id == 9) && degree ? degree - 1 : 0;
}

// Writes no lengths for the bytes and values. The fan must therefore have as many bytes as
// GetByteCount tells for its id and degree, and as many values as the bytes add up to, or the
// reader loses its place.
HRESULT WriteFan(QORCompStream& stream, Fields& fields, const QORTFANConfiguration& fan) {
  HRESULT result = stream.WriteUInt8(fan.GetId());
  if (SUCCEEDED(result)) result = fields.Write(fan.GetDegree());
  if (SUCCEEDED(result))
    result = stream.WriteData(fan.GetBytes().data(), static_cast<uint32_t>(fan.GetBytes().size()));
  for (const int32_t value : fan.GetValues()) {
    if (SUCCEEDED(result)) result = fields.Write(value);
  }
  return result;
}

// Finds the lengths that WriteFan leaves out. For id 9 and degree 4 it reads 3 bytes; if they are
// 1, 0 and 1, two values follow, each as wide as the fields.
HRESULT ReadFan(QORCompStream& stream, Fields& fields, QORTFANConnectivityElement& element) {
  uint8_t id;
  uint32_t degree;
  if (FAILED(stream.ReadUInt8(id)) || FAILED(fields.Read(degree))) return E_FAIL;
  const uint64_t byteCount = GetByteCount(id, degree);
  // Asked before the vector is made, so that a damaged degree can't demand memory for data that
  // isn't there. It also stands in for checking the result of the read below.
  if (!stream.CanRead(byteCount)) return E_FAIL;
  QORTFANConfiguration::Bytes bytes(byteCount);
  stream.ReadData(bytes.data(), static_cast<uint32_t>(byteCount));
  const uint64_t valueCount = std::accumulate(bytes.begin(), bytes.end(), uint64_t{0});
  if (!stream.CanRead(valueCount * fields.GetByteCount())) return E_FAIL;
  QORTFANConfiguration::Values values(valueCount);
  for (int32_t& value : values) fields.Read(value);
  element.AddTFANConfiguration(
      {static_cast<QORTFANConfigId>(id), degree, std::move(bytes), std::move(values)});
  return S_OK;
}

// Behind their number.
HRESULT WritePoints(QORCompStream& stream, const std::vector<float>& points) {
  // The number counts points, not floats: 24 floats are written as 8 and then 96 bytes.
  const HRESULT result = stream.WriteUInt32(static_cast<uint32_t>(points.size() / 3));
  return FAILED(result)
             ? result
             : stream.WriteData(points.data(), static_cast<uint32_t>(points.size() * sizeof(float)));
}

HRESULT ReadPoints(QORCompStream& stream, std::vector<float>& points) {
  constexpr uint64_t PointSize = 3 * sizeof(float);
  uint32_t count;
  // PointSize has 64 bits, and so has the product: a large count can't wrap and pass as a small
  // one.
  if (FAILED(stream.ReadUInt32(count)) || !stream.CanRead(count * PointSize)) return E_FAIL;
  points.resize(size_t{count} * 3);
  return stream.ReadData(points.data(), static_cast<uint32_t>(count * PointSize));
}

}  // namespace

int QORSGSerializationSurrogateConnectedMesh::GetWidth(const QORTFANCompressedMesh& mesh) const {
  // Depends on the number of vertices, so the reader must have these before it can read any field.
  return GetVersion() == 1 ? 32 : mesh.GetFieldWidth(mesh.GetNbVertices());
}

HRESULT QORSGSerializationSurrogateConnectedMesh::Write(const ContextPtr& context, const StreamPtr& stream,
                                                        QORCompMesh& mesh) {
  QORTFANMeshCompressor compressor;
  QORTFANCompressedMesh compressed;
  HRESULT result = compressor.Compress(&mesh, compressed);
  if (SUCCEEDED(result)) result = WritePoints(*stream, compressed.GetVertices());
  if (SUCCEEDED(result)) result = WritePoints(*stream, compressed.GetNormals());
  Fields fields(*stream, GetWidth(compressed));
  for (const QORTFANConnectivityElement& element : compressed.GetConnectivityElements()) {
    if (SUCCEEDED(result)) result = fields.Write(static_cast<uint32_t>(element.GetConfigurations().size()));
    for (const QORTFANConfiguration& fan : element.GetConfigurations()) {
      if (SUCCEEDED(result)) result = WriteFan(*stream, fields, fan);
    }
  }
  // Catches any failure since Compress; the loops above write nothing more after the first one.
  if (FAILED(result)) return result;

  // The normals go where their corners went.
  std::vector<unsigned> normals(static_cast<size_t>(mesh.GetNormalsIndicesCount()));
  unsigned* data = normals.data();
  if (FAILED(mesh.GetNormalsIndicesAsUInt32(data, static_cast<int>(normals.size())))) return E_FAIL;
  const std::vector<uint32_t>& order = compressor.GetCornerOrder();
  // The order names, for each new corner, the old one: if it starts with 3, 4, 5, the first new
  // triangle takes the normals of the second old one. Where the counts differ, the indices are
  // written as they are.
  if (normals.size() == order.size()) {
    std::vector<unsigned> moved;
    for (const uint32_t corner : order) moved.push_back(normals[corner]);
    normals = std::move(moved);
  }
  return Indices::Stream(context, stream, normals);
}

HRESULT QORSGSerializationSurrogateConnectedMesh::Read(const ContextPtr& context, const StreamPtr& stream,
                                                       QORCompMesh& mesh) {
  std::vector<float> vertices, normals;
  if (FAILED(ReadPoints(*stream, vertices)) || FAILED(ReadPoints(*stream, normals))) return E_FAIL;
  QORTFANCompressedMesh compressed;
  compressed.SetVertices(std::move(vertices));
  compressed.SetNormals(std::move(normals));
  // Must come after SetVertices, since GetWidth asks for their number.
  Fields fields(*stream, GetWidth(compressed));
  // The number of elements isn't in the stream: there is one for each vertex, even if it has no
  // fans and just a 0.
  for (uint32_t i = 0; i < compressed.GetNbVertices(); ++i) {
    QORTFANConnectivityElement element;
    uint32_t fanCount;
    if (FAILED(fields.Read(fanCount))) return E_FAIL;
    for (; fanCount > 0; --fanCount) {
      if (FAILED(ReadFan(*stream, fields, element))) return E_FAIL;
    }
    compressed.AddConnectivityElement(std::move(element));
  }
  std::vector<unsigned> normalIndices;
  HRESULT result = Indices::UnStream(context, stream, normalIndices);
  QORCompositeTPtr<QORCompMesh> target(&mesh);
  if (SUCCEEDED(result)) result = QORTFANMeshUncompressor::Uncompress(compressed, target);
  // Without indices the mesh stays as Uncompress left it; otherwise they go in last, in the order
  // of the rebuilt triangles.
  if (FAILED(result) || normalIndices.empty()) return result;
  return mesh.SetNormalsIndicesFromUInt32(normalIndices.data(), static_cast<int>(normalIndices.size()));
}
