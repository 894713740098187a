// Faces in streams. Files are not trusted: a face that names vertices beyond its buffer is emptied.
#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

#include "System/QORNewOrThrow.h"
#include "mesh/QORViz3DFaceVertexBuffer.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QORPrimitiveStream.h"
#include "stream/QORStreamer.h"

namespace {

constexpr unsigned char FaceTag = 80;
constexpr unsigned char NoPrimitiveTag = 255;

// Vertex buffers take positions, normals and textures over.
constexpr char TakeOver = 0x2A;

// First versions with packed integers, vertex numbers in place of float offsets, normals of 16 bits, an
// orientation, a byte behind the textures, faces in their present form, and their orientation.
constexpr int PackedIntVersion = 1000501;
constexpr int VertexNumberVersion = 1100600;
constexpr int ShortNormalVersion = 1000801;
constexpr int OldOrientationVersion = 1100700;
constexpr int TextureByteVersion = 1100821;
constexpr int PartsVersion = 1101410;
constexpr int OrientationVersion = 1101430;

// Arrays that a vertex buffer takes over.
float* ReadFloats(QORStreamer& streamer, int count) {
  // The count comes from the stream, so it is checked before memory is asked for. Null stands for
  // an array that is absent or refused.
  if (count <= 0 || !streamer.CheckCount(count, sizeof(float))) return nullptr;
  // From malloc, to match the free in UnStreamArrays for arrays that no buffer took over.
  float* const values = static_cast<float*>(std::malloc(sizeof(float) * size_t(count)));
  if (!values) return streamer.SetCorrupted(), nullptr;
  streamer.ReadFloat(values, count);
  return values;
}

float* ReadNormals(QORStreamer& streamer, int count) {
  // Older streams hold the normals as plain floats.
  if (streamer.GetCurrentVersion() < ShortNormalVersion) return ReadFloats(streamer, count);
  if (count <= 0 || !streamer.CheckCount(count, sizeof(short))) return nullptr;
  float* const values = static_cast<float*>(std::malloc(sizeof(float) * size_t(count)));
  if (!values) return streamer.SetCorrupted(), nullptr;
  for (int i = 0; i < count; ++i) {
    short value;
    streamer.ReadShort(value);
    // Maps the range of a short to about -1 to 1: 32767 gives 1 and 16384 gives 0.5.
    values[i] = value * 3.051851e-05f;
  }
  return values;
}

std::vector<int> ReadInts(QORStreamer& streamer, int64_t count, int factor) {
  const bool packed = streamer.GetCurrentVersion() >= PackedIntVersion;
  // Packed integers have no fixed size, so they are checked with one byte each. The count has 64
  // bits and is narrowed only after this check.
  if (!streamer.CheckCount(count, packed ? 1 : sizeof(int))) return {};
  std::vector<int> values(count);
  if (packed) {
    streamer.unpackc(values.data(), static_cast<int>(count), factor);
  } else {
    streamer.ReadInt(values.data(), static_cast<int>(count));
  }
  return values;
}

std::vector<int> ReadIndices(QORStreamer& streamer, int64_t count) {
  // Indices are float offsets in memory. Vertex 5 is stored as 5 in newer streams and becomes 15
  // by the factor 3; older streams hold 15 already.
  return ReadInts(streamer, count, streamer.GetCurrentVersion() >= VertexNumberVersion ? 3 : 1);
}

// Strips or fans: their lengths, then the indices of all.
struct Chains {
  std::vector<int> lengths, indices;

  Chains(QORStreamer& streamer, int count) {
    if (count <= 0) return;
    lengths = ReadInts(streamer, count, 1);
    // The sum has 64 bits, as many valid lengths together may exceed an int. Lengths of 4 and 5
    // ask for 9 indices.
    int64_t total = 0;
    for (const int length : lengths) {
      if (!streamer.CheckCount(length, 1)) break;
      total += length;
    }
    indices = ReadIndices(streamer, total);
    // The lengths may have been read while their indices were not. Without lengths Count is 0, so
    // Build sees no chains that point at absent indices.
    if (streamer.IsCorrupted()) lengths.clear();
  }
  int Count() const { return static_cast<int>(lengths.size()); }
};

}  // namespace

void QOR3DFaceGP::Stream(QORStreamer& streamer, int writeTag) {
  // The tag tells a reader whether a body follows: without a primitive StreamBody writes nothing.
  if (writeTag) streamer.WriteUChar(_face ? FaceTag : NoPrimitiveTag);
  StreamBody(streamer);
}

void QOR3DFaceGP::StreamBody(QORStreamer& streamer) {
  const int version = streamer.GetCurrentVersion();
  if (!_face || version < PartsVersion) return;
  QOR3DBoundingGP::Stream(streamer, 0);
  if (streamer.LightDataStreaming()) {
    // Without a buffer there is nothing to disagree with, so fits is true and the buffer is only
    // dereferenced below when there is one.
    const bool fits = !_vertexBuffer || QORPrimitiveStream::Fits(*_face, _vertexBuffer);
    QORPrimitiveStream::WriteIndices(streamer, *_face,
                                     fits || QORPrimitiveStream::LiesIn(*_face, _vertexBuffer), IsA());
    const auto replaced =
        fits ? nullptr : QORPrimitiveStream::ReplaceNormals(streamer, *_face, *_vertexBuffer);
    // Also without the face, for its edges.
    QORPrimitiveStream::Write(streamer, replaced ? replaced.get() : _vertexBuffer, QORPrimitiveStream::Whole);
  }
  // Written with or without light data; UnStreamParts reads it under the same condition.
  if (version >= OrientationVersion) streamer.WriteChar(_orientation);
}

void QOR3DFaceGP::UnStreamBuffer(QORStreamer& streamer) {
  QORVizVertexBuffer* buffer;
  QORPrimitiveStream::Read(streamer, buffer, QORPrimitiveStream::Whole);
  if (!buffer) return;
  SetVertexBuffer(buffer);
  // SetVertexBuffer gave the face its own share, so the one from reading is dropped.
  buffer->Release();
  // Depends on the primitive, which therefore has to be read before the buffer.
  _allocMode = _face->GetNormalReadOnly() ? 1 : 5;
}

void QOR3DFaceGP::UnStream(QORStreamer& streamer) {
  QOR3DBoundingGP::UnStream(streamer);
  if (streamer.GetCurrentVersion() < PartsVersion) {
    UnStreamArrays(streamer);
  } else {
    UnStreamParts(streamer);
  }
  // Runs after either form has been read. Without a primitive or a buffer there are no indices to
  // compare with vertices.
  if (!_face || !_vertexBuffer || QORPrimitiveStream::Fits(*_face, _vertexBuffer)) return;
  streamer.SetCorrupted();
  Empty();
}

void QOR3DFaceGP::UnStreamParts(QORStreamer& streamer) {
  if (streamer.LightDataStreaming()) {
    SetVizPrimitive(QORNewOrThrow<QORViz3DFace>(), 0);
    _face->UnStream(streamer);
    UnStreamBuffer(streamer);
  }
  // Streams from version 1101410 up to 1101429 have this form but no orientation, and get 0.
  _orientation = 0;
  if (streamer.GetCurrentVersion() >= OrientationVersion) streamer.ReadChar(_orientation);
}

void QOR3DFaceGP::UnStreamArrays(QORStreamer& streamer) {
  const int version = streamer.GetCurrentVersion();
  int vertexFloats, normalFloats, triangleCount, stripCount, fanCount;
  // The five counts stand together at the head of the stream, in this order, before any array.
  for (int* const count : {&vertexFloats, &normalFloats, &triangleCount, &stripCount, &fanCount}) {
    streamer.ReadInt(*count);
  }
  if (version >= OldOrientationVersion) streamer.ReadChar(_orientation);
  streamer.ReadChar(_allocMode);

  Arrays arrays{};
  if (HasVertices()) {
    arrays.vertices = ReadFloats(streamer, vertexFloats);
    char hasTextures;
    streamer.ReadChar(hasTextures);
    if (hasTextures) arrays.textures = ReadFloats(streamer, vertexFloats);
    // Sets 0x10 and, without textures, flips 0x20: 0x21 becomes 0x11 without textures and 0x31
    // with them.
    _allocMode = static_cast<char>((_allocMode | 0x10) ^ (hasTextures ? 0 : 0x20));
    if (version >= TextureByteVersion) streamer.Advance(1);
  }
  if (HasNormals()) arrays.normals = ReadNormals(streamer, normalFloats);
  // A negative count reads as none, and the product is formed in 64 bits: 1,000,000,000 triangles
  // need 3,000,000,000 indices, too many for an int.
  const std::vector<int> triangles = ReadIndices(streamer, 3 * int64_t{std::max(triangleCount, 0)});
  const Chains strips(streamer, stripCount);
  const Chains fans(streamer, fanCount);
  char hasUV;
  streamer.ReadChar(hasUV);
  // Two floats for each vertex: 12 vertex floats are 4 vertices and give 8.
  if (hasUV) arrays.uv = ReadFloats(streamer, 2 * (vertexFloats / 3));

  // An array that was refused must not keep its count from the stream, or Build would read from
  // null.
  arrays.vertexFloats = arrays.vertices ? vertexFloats : 0;
  arrays.normalFloats = arrays.normals ? normalFloats : 0;
  arrays.textureDimension = 3;
  // Build runs under the mode that hands the arrays over; the mode from the stream is put back
  // afterwards.
  const char allocMode = std::exchange(_allocMode, TakeOver);
  // The counts are those of the lists actually read, so a refused list counts as 0 whatever the
  // stream announced.
  Build(arrays, triangles.data(), static_cast<int>(triangles.size() / 3), strips.indices.data(),
        strips.Count(), strips.lengths.data(), fans.indices.data(), fans.Count(), fans.lengths.data());
  _allocMode = allocMode;
  // A single normal was copied, and without vertices there is nobody to take anything over.
  if (!_vertexBuffer || normalFloats == 3) std::free(const_cast<float*>(arrays.normals));
  if (_vertexBuffer) return;
  std::free(const_cast<float*>(arrays.textures));
  std::free(const_cast<float*>(arrays.uv));
}
