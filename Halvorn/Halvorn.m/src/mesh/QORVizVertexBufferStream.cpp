/*
 * Writes the vertex data of a mesh buffer to a stream and reads it back, either whole through
 * Stream and UnStream or in ranges of vertices. For ranges, PartStreamHeader first announces the
 * totals, the attributes present and the further texture sets; PartUnStreamHeader notes them in
 * the buffer and adds the sets, which PartUnStream then fills part by part. Each reader must take
 * the fields in exactly the order of its writer, since nothing in the stream marks them. Only
 * parts may hold quantised positions and encoded normals. Counts are checked before memory is
 * taken for them, and damage is marked on the streamer.
 */
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <memory>
#include <vector>

#include "System/QORError.h"
#include "mesh/QORLastingTextures.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORVizCompressNormal.h"
#include "mesh/QORVizFaceTree.h"
#include "mesh/QORVizVertexBuffer.h"
#include "picking/QORNearElements.h"
#include "stream/QORSGPlayRepData.h"
#include "stream/QORStreamer.h"
#include "stream/QmvCharges.h"

using Set = QORVisTextureCoordinateSet;

namespace {

// In streams of a lower version the further texture sets are left out, so writers and readers both
// compare with it.
constexpr int ExtraSetVersion = 210041920;
constexpr int PackedPartsVersion = 210042415;
// Each is compared with all others when it is read.
constexpr unsigned MaxExtraSets = 254;
// The highest unsigned short: a side of the box is divided into 65535 steps, numbered from 0.
constexpr float LastStep = 65535;
// Bits of the single byte in the part header: textures with UV but no tangents give 3. Whole
// buffers use separate chars instead.
enum HeaderFlags : unsigned char { Textures = 1, UV = 2, Tangents = 4, ExtraSets = 16 };

// How many components say something, the buffer having three.
unsigned char CountUsedComponents(const QORLastingTextures& textures) {
  if (!textures.values) return 0;
  // Once there are values at least one component is reported, even if all are zero. If the second
  // component is used somewhere and the third is zero throughout, the result is 2.
  unsigned char used = 1;
  for (size_t i = 0; i < textures.count && used < textures.dimension; ++i) {
    for (unsigned component = used; component < textures.dimension; ++component) {
      // Not those of vertices that lie nowhere.
      if (std::abs(textures.values[textures.dimension * i + component]) > 0)
        used = static_cast<unsigned char>(component + 1);
    }
  }
  return used;
}

// The components are counted over the whole buffer and not from `first` on, so that each part has
// the number that the header gave. PartUnStream knows no other number.
void WriteTextures(QORStreamer& streamer, const QORLastingTextures& textures, unsigned first,
                   int vertexCount) {
  textures.ReportOthers(streamer);
  streamer.WriteTexturesArray(textures.values + size_t{first} * textures.dimension, vertexCount,
                              static_cast<int>(textures.dimension), CountUsedComponents(textures));
}

// The one place that decides which sets are streamed and in what order. The count, the headers and
// the coordinates all come from this walk, so a condition added elsewhere would make them
// disagree.
template <class F>
void ForEachStreamedSet(QORStreamer& streamer, const QORVizVertexBuffer& buffer, F f) {
  unsigned count = 0;
  for (unsigned i = 0; i < buffer.GetNumberOfExtraTextureCoordinateSets(); ++i) {
    const Set* const set = &buffer.GetHostSet(*buffer.GetExtraTextureCoordinateSetConst(i));
    if (!set->HasCoordinates() || !set->GetStreamable() || set->GetIdentifier().IsEmpty()) continue;
    // Only sets that pass the conditions above are counted, so the 255th of those ends the walk
    // after 254 calls of `f`.
    if (count++ == MaxExtraSets) {
      streamer.ReportLoss("Files hold 254 further sets of texture coordinates: others are left out");
      return;
    }
    f(*set);
  }
}

// The limit is already applied here, so the result can be written as it is and the reader will
// accept it.
unsigned CountStreamedSets(QORStreamer& streamer, const QORVizVertexBuffer& buffer) {
  unsigned count = 0;
  ForEachStreamedSet(streamer, buffer, [&](const Set&) { ++count; });
  return count;
}

void WriteSetHeader(QORStreamer& streamer, const Set& set) {
  streamer.Charge(QmvCharges::TextureCoordinateSet);
  streamer.WriteUChar(static_cast<unsigned char>(set.GetDimension()));
  streamer.WriteString(set.GetIdentifier().CastToCharPtr());
}

// A new set for as many vertices, null when the stream is damaged. `setCount` sets need their coordinates in
// what follows.
std::unique_ptr<Set> ReadSetHeader(QORStreamer& streamer, unsigned vertexCount, unsigned setCount) {
  // The order mirrors WriteSetHeader: dimension as one byte, then the name.
  streamer.Charge(QmvCharges::TextureCoordinateSet);
  unsigned char dimension;
  streamer.ReadUChar(dimension);
  const QORUnicodeString identifier = streamer.ReadString();
  if (dimension < 1 || dimension > 3) streamer.SetCorrupted();
  std::unique_ptr<Set> set;
  // In 64 bits, because the product of a damaged vertex count would overflow 32.
  const int64_t floats = int64_t{vertexCount} * dimension;
  // Both checks come before Build takes memory. The second assumes that all `setCount` sets are as
  // wide as this one: 1000 vertices, dimension 2 and a third set in a part header ask for 6000
  // floats.
  if (streamer.CheckCount(floats, 4) && streamer.CheckCount(floats * setCount, 4) && !streamer.IsCorrupted())
    set.reset(Set::Build(vertexCount, dimension, nullptr));
  if (set) {
    set->SetIdentifier(identifier);
  } else {
    streamer.SetCorrupted();
  }
  return set;
}

// How the parts of this rep's buffer are packed.
struct Packing {
  using Data = QORSGPlayRepData;

  // Writer and reader each derive the packing from their streamer and nothing of it is stored with
  // the part, so both must see the same version, box and activated data.
  explicit Packing(const QORStreamer& streamer) {
    const Data* const data =
        streamer.GetCurrentVersion() >= PackedPartsVersion ? streamer.GetPlayRepData() : nullptr;
    // Without a box neither positions nor normals are packed. `min` and `max` are then not to be
    // read, which `hasSteps` being false ensures.
    if (!streamer.GetCurrentRepBoundingBox(min, max) || !data) return;
    hasSteps = data->IsActivated(Data::QuantisedPositions);
    // If both kinds of normals are activated, the short ones win.
    bytesPerNormal = data->IsActivated(Data::ShortNormals) ? 2 : data->IsActivated(Data::Normals) ? 3 : 0;
  }

  float min[3], max[3];
  bool hasSteps = false;
  int bytesPerNormal = 0;  // 0: as floats
};

// The array of steps belongs to this function and comes from calloc, hence the free.
void WritePositions(QORStreamer& streamer, const Packing& packing, const float* positions, int count) {
  if (!packing.hasSteps) return streamer.WriteVerticesArray(positions, 3 * count);
  unsigned short* const steps =
      QORVizVertexBuffer::QuantizeVertices16(positions, count, packing.min, packing.max);
  streamer.WriteVerticesQuantArray(steps, 3 * count);
  std::free(steps);
}

// Must choose the same form as WritePositions. The steps need an array of their own, as they are
// half the size of the floats they become.
void ReadPositions(QORStreamer& streamer, const Packing& packing, float* positions, int count) {
  if (!packing.hasSteps) return streamer.ReadVerticesArray(positions, 3 * count);
  std::vector<unsigned short> steps(size_t{3} * count);
  streamer.ReadVerticesQuantArray(steps.data(), 3 * count);
  QORVizVertexBuffer::DequantizeVertices16(steps.data(), count, packing.min, packing.max, positions);
}

void WriteNormals(QORStreamer& streamer, const Packing& packing, const float* normals, int count) {
  if (packing.bytesPerNormal == 0) return streamer.WriteNormalsArray(normals, 3 * count);
  unsigned char* const codes = packing.bytesPerNormal == 2 ? EncodeOctahedralNormals16(normals, count)
                                                           : EncodeOctahedralNormals24(normals, count);
  const int size = packing.bytesPerNormal * count;
  // Encoded normals are preceded by their size in bytes, for example 300 for 100 normals of 3
  // bytes. ReadNormals compares it with what it expects.
  streamer.WriteLong(size);
  streamer.WriteUChar(codes, size);
  std::free(codes);
}

void ReadNormals(QORStreamer& streamer, const Packing& packing, float* normals, int count) {
  if (packing.bytesPerNormal == 0) return streamer.ReadNormalsArray(normals, 3 * count);
  int size;
  streamer.ReadLong(size);
  // The size must match the count exactly, and is compared in 64 bits so that the product cannot
  // overflow. This has to precede the allocation, which relies on the size not being negative.
  if (size != int64_t{packing.bytesPerNormal} * count || !streamer.CheckCount(size, 1))
    return streamer.SetCorrupted();
  std::vector<unsigned char> codes(static_cast<size_t>(size));
  streamer.ReadUChar(codes.data(), size);
  (packing.bytesPerNormal == 2 ? DecodeOctahedralNormals16 : DecodeOctahedralNormals24)(codes.data(), count,
                                                                                        normals);
}

// Takes the line of the caller, so that the error names the allocation that failed and not this
// helper.
[[noreturn]] void ThrowOutOfMemory(int line) {
  (new QORResourceError(0x20001))->Throw(__FILE__, line);
}

}  // namespace

// Whole buffers, part headers and parts all begin with these two counts, vertices first.
void QORVizVertexBuffer::ReadNumberOfVerticesToUnstream(QORStreamer& streamer, unsigned& vertexCount,
                                                        unsigned& normalCount) {
  streamer.ReadUInt(vertexCount);
  streamer.ReadUInt(normalCount);
}
void QORVizVertexBuffer::WriteNumberOfVerticesToUnstream(QORStreamer& streamer, unsigned vertexCount,
                                                         unsigned normalCount) {
  streamer.WriteUInt(vertexCount);
  streamer.WriteUInt(normalCount);
}

// The steps are counted from the origin and not from the box, so that equal positions of neighbours stay
// equal.
unsigned short* QORVizVertexBuffer::QuantizeVertices16(const float* positions, int count, const float min[3],
                                                       const float max[3]) {
  // Zeroed, because axes on which the box is flat are skipped below. At least three values are
  // asked for, so null can only mean a lack of memory. The caller releases the array with
  // std::free.
  auto* const steps =
      static_cast<unsigned short*>(std::calloc(3 * size_t(std::max(count, 1)), sizeof(short)));
  if (!steps) throw std::bad_alloc();
  for (int axis = 0; axis < 3; ++axis) {
    // With min 3 and max 131073 the step is 2 and the base floor(1.5) = 1. Position 8 becomes
    // round(4) - 1 = 3, and is read back as (3 + 1) * 2 = 8. Position 131073 would become 65536,
    // so the clamp takes it to 65535, which is read back as 131072.
    const float step = (max[axis] - min[axis]) / LastStep, base = std::floor(min[axis] / step);
    // Written as a negation so that NaN is skipped too. The base is meaningless for a step of zero
    // and is not used then.
    if (!(step > 0)) continue;
    for (size_t i = axis; i < 3 * size_t(count); i += 3)
      steps[i] =
          static_cast<unsigned short>(std::clamp(std::round(positions[i] / step) - base, 0.f, LastStep));
  }
  return steps;
}

void QORVizVertexBuffer::DequantizeVertices16(const unsigned short* steps, int count, const float min[3],
                                              const float max[3], float* positions) {
  for (int axis = 0; axis < 3; ++axis) {
    // Step and base must be computed exactly as in QuantizeVertices16, or all positions shift.
    const float step = (max[axis] - min[axis]) / LastStep, base = std::floor(min[axis] / step);
    for (size_t i = axis; i < 3 * size_t(count); i += 3)
      positions[i] = step > 0 ? (steps[i] + base) * step : min[axis];
  }
}

// Writes everything as plain floats, whatever the rep's data say about packing. An empty buffer
// without vertices is still written, with zero counts.
void QORVizVertexBuffer::Stream(QORStreamer& streamer) {
  // Only the graphics card knows what it held.
  if (GetIsEmpty() && GetNumberOfVertices() != 0) return streamer.SetCorrupted();
  const int vertexCount = static_cast<int>(GetNumberOfVertices());
  const int normalCount = static_cast<int>(GetNumberOfNormals());
  // One flag stands for tangents and binormals together, so a buffer with just one of them is
  // written as having neither.
  const bool hasTextures = HasTextures(), hasUV = HasUV(), hasTangents = HasTangents() && HasBinormals();
  WriteNumberOfVerticesToUnstream(streamer, GetNumberOfVertices(), GetNumberOfNormals());
  streamer.WriteChar(hasTextures);
  streamer.WriteChar(hasUV);
  streamer.WriteChar(hasTangents);
  if (hasTextures) {
    const QORLastingTextures textures(*this);
    streamer.WriteUChar(CountUsedComponents(textures));
    WriteTextures(streamer, textures, 0, vertexCount);
  }
  streamer.WriteVerticesArray(GetVerticesReadOnly(), 3 * vertexCount);
  streamer.WriteNormalsArray(GetNormalsReadOnly(), 3 * normalCount);
  if (hasUV) streamer.WriteFloat(GetUVReadOnly(), 2 * vertexCount);
  if (hasTangents) {
    streamer.WriteFloat(GetTangentsReadOnly(), 3 * vertexCount);
    streamer.WriteFloat(GetBinormalsReadOnly(), 3 * vertexCount);
  }
  if (streamer.GetCurrentVersion() < ExtraSetVersion) return;
  const unsigned setCount = CountStreamedSets(streamer, *this);
  streamer.WriteChar(setCount != 0);
  // Without sets the char alone is written, and UnStream then reads no count.
  if (setCount == 0) return;
  streamer.WriteUInt(setCount);
  // Here the coordinates follow each header directly, unlike in parts, where all headers come
  // first.
  ForEachStreamedSet(streamer, *this, [&](const Set& set) {
    const int dimension = static_cast<int>(set.GetDimension());
    WriteSetHeader(streamer, set);
    streamer.WriteTexturesArray(set.GetCoordinates(), vertexCount, dimension, dimension);
  });
}

void QORVizVertexBuffer::UnStream(QORStreamer& streamer) {
  // Done before anything is read, so that these are forgotten even if a damaged stream ends the
  // method early.
  QORVizFaceTree::Forget(*this);
  QORNearElements::Forget(*this);
  unsigned vertexCount, normalCount;
  ReadNumberOfVerticesToUnstream(streamer, vertexCount, normalCount);
  char hasTextures, hasUV, hasTangents;
  streamer.ReadChar(hasTextures);
  streamer.ReadChar(hasUV);
  streamer.ReadChar(hasTangents);
  unsigned char components = 0;
  if (hasTextures) streamer.ReadUChar(components);
  // The buffer has room for three components per vertex.
  if (components > 3) streamer.SetCorrupted();
  // 12 bytes are three floats, the least that a vertex or a normal takes here. The sum is in 64
  // bits so that two large counts cannot wrap to a small one before Allocate.
  if (!streamer.CheckCount(int64_t{vertexCount} + normalCount, 12) || streamer.IsCorrupted()) return;
  if (FAILED(Allocate(vertexCount, normalCount, hasTextures, components, hasUV, hasTangents, 0))) {
    ThrowOutOfMemory(__LINE__);
  }

  const int vertices = static_cast<int>(vertexCount);
  if (float* const textures = GetTextures(); textures && hasTextures) {
    // Three is the width in memory and `components` the width in the stream, which may be smaller.
    streamer.ReadTexturesArray(textures, vertices, 3, components);
  }
  streamer.ReadVerticesArray(GetVertices(), 3 * vertices);
  streamer.ReadNormalsArray(GetNormals(), 3 * static_cast<int>(normalCount));
  if (hasUV) streamer.ReadFloat(GetUV(), 2 * vertices);
  if (hasTangents) {
    streamer.ReadFloat(GetTangents(), 3 * vertices);
    streamer.ReadFloat(GetBinormals(), 3 * vertices);
  }
  if (streamer.GetCurrentVersion() < ExtraSetVersion) return;
  char hasSets;
  streamer.ReadChar(hasSets);
  unsigned setCount = 0;
  if (hasSets) streamer.ReadUInt(setCount);
  if (setCount > MaxExtraSets) return streamer.SetCorrupted();
  for (unsigned i = 0; i < setCount; ++i) {
    // Only one set is announced at a time, since its coordinates come right after its header.
    std::unique_ptr<Set> set = ReadSetHeader(streamer, vertexCount, 1);
    if (!set) return;
    const int dimension = static_cast<int>(set->GetDimension());
    streamer.ReadTexturesArray(set->GetCoordinates(), vertices, dimension, dimension);
    // The buffer owns the set only if it accepted it; otherwise the unique_ptr deletes it. The
    // coordinates have been read by then, so the next header is found either way.
    if (SUCCEEDED(AddTextureCoordinateSet(set.get()))) set.release();
  }
}

// Must be written once before the parts, which do not repeat what is announced here.
void QORVizVertexBuffer::PartStreamHeader(QORStreamer& streamer) {
  const unsigned setCount = CountStreamedSets(streamer, *this);
  unsigned char flags = setCount ? ExtraSets : 0;
  if (HasTextures()) flags |= Textures;
  if (HasUV()) flags |= UV;
  if (HasTangents() && HasBinormals()) flags |= Tangents;
  WriteNumberOfVerticesToUnstream(streamer, GetNumberOfVertices(), GetNumberOfNormals());
  streamer.WriteUChar(flags);
  if (flags & Textures) streamer.WriteUChar(CountUsedComponents(QORLastingTextures(*this)));
  // For lower versions the ExtraSets bit may be set although no count follows, which is why the
  // reader tests the version as well.
  if (setCount == 0 || streamer.GetCurrentVersion() < ExtraSetVersion) return;
  streamer.WriteUInt(setCount);
  ForEachStreamedSet(streamer, *this, [&](const Set& set) { WriteSetHeader(streamer, set); });
}

void QORVizVertexBuffer::PartUnStreamHeader(QORStreamer& streamer) {
  unsigned vertexCount, normalCount;
  ReadNumberOfVerticesToUnstream(streamer, vertexCount, normalCount);
  unsigned char flags, components = 0;
  streamer.ReadUChar(flags);
  if (flags & Textures) streamer.ReadUChar(components);
  // Parts may be quantised: 6 bytes a vertex, 2 a normal.
  if (components > 3) streamer.SetCorrupted();
  // The least size of a vertex, with 4 bytes for each float outside the position. Two components
  // and UV without tangents give 6 + 8 + 8 = 22.
  const int vertexSize = 6 + 4 * components + (flags & UV ? 8 : 0) + (flags & Tangents ? 24 : 0);
  if (!streamer.CheckCount(int64_t{vertexSize} * vertexCount + int64_t{2} * normalCount, 1) ||
      streamer.IsCorrupted())
    return;
  // PartUnStream takes the presence of each attribute and the number of components from here.
  SetComponentsInFile(vertexCount, normalCount, flags & Textures, components, flags & UV, flags & Tangents);
  unsigned setCount = 0;
  if (flags & ExtraSets && streamer.GetCurrentVersion() >= ExtraSetVersion) streamer.ReadUInt(setCount);
  if (setCount > MaxExtraSets) return streamer.SetCorrupted();
  for (unsigned i = 0; i < setCount; ++i) {
    // No coordinates have been read yet, so the stream must still hold those of this set and of
    // the `i` sets before it.
    std::unique_ptr<Set> set = ReadSetHeader(streamer, vertexCount, i + 1);
    if (!set) return;
    if (SUCCEEDED(AddTextureCoordinateSet(set.get()))) set.release();
  }
}

// `last` is included: 0 and 49 stand for 50 vertices.
void QORVizVertexBuffer::PartStream(QORStreamer& streamer, unsigned first, unsigned last) {
  if (GetIsEmpty()) return streamer.SetCorrupted();
  const unsigned normalTotal = GetNumberOfNormals();
  const unsigned vertexCount = last - first + 1;
  // Normals belong to the first vertices of the buffer. With 60 normals, vertices 0 to 49 bring 50
  // of them, 50 to 99 bring 10 and 70 to 99 none.
  const unsigned normalCount = last < normalTotal    ? vertexCount
                               : first < normalTotal ? normalTotal - first
                                                     : 0;
  WriteNumberOfVerticesToUnstream(streamer, vertexCount, normalCount);
  const int vertices = static_cast<int>(vertexCount);
  // Positions, normals, tangents and binormals all have three floats per vertex and share this
  // offset.
  const size_t start = size_t{3} * first;
  const Packing packing(streamer);
  WritePositions(streamer, packing, GetVerticesReadOnly() + start, vertices);
  if (normalCount)
    WriteNormals(streamer, packing, GetNormalsReadOnly() + start, static_cast<int>(normalCount));
  if (HasTextures()) WriteTextures(streamer, QORLastingTextures(*this), first, vertices);
  if (HasUV()) streamer.WriteFloat(GetUVReadOnly() + size_t{2} * first, 2 * vertices);
  if (HasTangents() && HasBinormals()) {
    streamer.WriteFloat(GetTangentsReadOnly() + start, 3 * vertices);
    streamer.WriteFloat(GetBinormalsReadOnly() + start, 3 * vertices);
  }
  if (streamer.GetCurrentVersion() < ExtraSetVersion) return;
  ForEachStreamedSet(streamer, *this, [&](const Set& set) {
    const int dimension = static_cast<int>(set.GetDimension());
    streamer.WriteTexturesArray(set.GetCoordinates() + size_t{first} * set.GetDimension(), vertices,
                                dimension, dimension);
  });
}

// The caller must already have read the two counts with which PartStream begins. The offsets say
// where the part goes and are moved past it only at the end, so they stay as they were if the part
// is refused.
void QORVizVertexBuffer::PartUnStream(QORStreamer& streamer, unsigned& vertexOffset, unsigned& normalOffset,
                                      unsigned vertexCount, unsigned normalCount) {
  QORVizFaceTree::Forget(*this);
  QORNearElements::Forget(*this);
  // In 64 bits, so that a damaged count cannot wrap round and pass the comparison with the total.
  const uint64_t vertexEnd = uint64_t{vertexOffset} + vertexCount;
  const uint64_t normalEnd = uint64_t{normalOffset} + normalCount;
  if (vertexEnd > GetTotalNumberOfVertices()) streamer.SetCorrupted();
  if (!streamer.CheckCount(int64_t{vertexCount} + normalCount, 2) || streamer.IsCorrupted()) return;
  // Asked before EnsureCapacity and set again after it, so that the mark outlives the growth.
  const bool keepsTextures = TCsHaveBeenUpdated();
  // Some buffers have all their room since the header.
  const HRESULT grown = EnsureCapacity(
      std::max(static_cast<unsigned>(vertexEnd), GetNumberOfVertices()),
      std::max(static_cast<unsigned>(normalEnd), GetNumberOfNormals()), HasTexturesInFile(),
      static_cast<int>(GetNumberOfTextureCoordinatesInFile()), HasUVInFile(), HasTangentBinormalsInFile());
  if (FAILED(grown) && grown != E_NOTIMPL) ThrowOutOfMemory(__LINE__);
  if (keepsTextures) SetTCsHaveBeenUpdated(1);

  const int vertices = static_cast<int>(vertexCount);
  const size_t start = size_t{3} * vertexOffset;
  const Packing packing(streamer);
  ReadPositions(streamer, packing, GetVertices() + start, vertices);
  if (normalCount)
    ReadNormals(streamer, packing, GetNormals() + size_t{3} * normalOffset, static_cast<int>(normalCount));
  if (HasTexturesInFile()) {
    const int components = static_cast<int>(GetNumberOfTextureCoordinatesInFile());
    if (keepsTextures) {
      // The coordinates in the buffer are kept, but those in the stream must still be passed over,
      // or the UV and all that follows would be read from the wrong place.
      streamer.SkipTexturesArray(vertices, components);
    } else {
      streamer.ReadTexturesArray(GetTextures() + start, vertices, 3, components);
    }
  }
  if (HasUVInFile()) streamer.ReadFloat(GetUV() + size_t{2} * vertexOffset, 2 * vertices);
  if (HasTangentBinormalsInFile()) {
    streamer.ReadFloat(GetTangents() + start, 3 * vertices);
    streamer.ReadFloat(GetBinormals() + start, 3 * vertices);
  }
  // The sets were added in the order of their headers, which is also the order in which PartStream
  // writes their coordinates.
  for (unsigned i = 0; i < GetNumberOfExtraTextureCoordinateSets(); ++i) {
    const Set& set = *GetExtraTextureCoordinateSetConst(i);
    const int dimension = static_cast<int>(set.GetDimension());
    float* const coordinates = const_cast<Set&>(set).GetCoordinates();
    if (!coordinates) continue;
    streamer.ReadTexturesArray(coordinates + size_t{vertexOffset} * set.GetDimension(), vertices, dimension,
                               dimension);
  }
  vertexOffset = static_cast<unsigned>(vertexEnd);
  normalOffset = static_cast<unsigned>(normalEnd);
}
