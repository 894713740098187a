/*
 * Turns the vertex buffers that a mesh node's geometries name into arrays of floats, and runs of
 * corners into offsets into those arrays. The constructor finds where each attribute lies, gives
 * geometries with equal vertices one range, and decodes ranges with faces into one buffer and the
 * others into a list of line points. GetPositions and GetOffsets look up the range of a place and
 * belong together, as offsets count from the start of the array that GetPositions returns. The
 * budget is charged before the arrays of vertices and offsets are allocated.
 */
#include "exchange/StrovMesh.h"

#include <bit>
#include <climits>
#include <cstring>
#include <ranges>

#include "System/QORNewOrThrow.h"
#include "exchange/StrovVertexCodes.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORViz3DFaceVertexBuffer.h"
#include "mesh/QORVizVertexBufferEditHelper.h"
#include "primitives/QORGPTypes.h"

using namespace strov;

namespace {

constexpr int MaxDimension = 4;

// Where one attribute of a geometry lies.
struct Source {
  // Copies the bytes, as attributes are packed and a value may lie at an address that T can't be
  // read from directly. Nothing is checked here: the caller keeps the vertex below count.
  template <class T>
  T At(size_t vertex, size_t component = 0) const {
    T value;
    std::memcpy(&value, data + vertex * stride + component * sizeof value, sizeof value);
    return value;
  }

  // Points at this attribute in the first vertex, not at the start of the buffer. Null when the
  // geometry has no such attribute.
  const char* data = nullptr;
  size_t stride = 0, count = 0;
  int format = Float, dimension = 0;
};
using Sources = std::array<Source, AttributeCount>;

// The attributes of a buffer are interleaved in the order of their records. With component sizes
// of 4 and 1, three floats and three bytes make a stride of 15 and offsets of 0 and 12, and 100
// bytes then hold 6 vertices.
void AddSources(QORStrovTemplate::Bytes bytes, std::span<const QORStrovVertexAttributeRecord> attributes,
                Sources& sources) {
  size_t stride = 0, offset = 0;
  for (const auto& attribute : attributes) {
    // One bad dimension drops the whole buffer, since the stride and all later offsets would be
    // wrong.
    if (attribute.m_Dimension < 1 || attribute.m_Dimension > MaxDimension) return;
    stride += componentSizes[attribute.m_Format] * attribute.m_Dimension;
  }
  if (bytes.size() < stride) return;
  for (const auto& [attribute, format, dimension] : attributes) {
    sources[attribute] = {bytes.data() + offset, stride, bytes.size() / stride, format, dimension};
    offset += componentSizes[format] * dimension;
  }
}

// Without layouts, a buffer holds three floats of one attribute.
Sources FindSources(const QORStrovTemplate& document, const QORStrovGeometryRecord* geometry,
                    StrovBudget& budget) {
  Sources sources;
  if (!geometry) return sources;
  const std::vector<int32_t>& buffers = geometry->m_VertexBuffers;
  const QORStrovVertexLayout* layout = document.VertexLayoutAt(geometry->m_VertexLayout);
  // Where the version has layouts, there must be one entry for each buffer, or the geometry gets
  // no attributes at all.
  if (HasVertexLayouts(document.m_Header.m_Version) && (!layout || layout->size() != buffers.size()))
    return sources;
  for (size_t i = 0;
       i < buffers.size() && budget.Take(sizeof(Source) * (layout ? 1 + (*layout)[i].size() : 1)); ++i) {
    const QORStrovTemplate::Bytes bytes = document.GetBufferBytes(buffers[i]);
    if (layout) {
      AddSources(bytes, (*layout)[i], sources);
    } else if (const QORStrovBufferRecord* buffer = document.BufferAt(buffers[i]);
               buffer && buffer->m_Kind == VertexData) {
      // The format is a flag, and the number of its lowest bit is the attribute: 4 gives 2. A
      // format of 0 gives 32, so the number is checked before it serves as an index.
      const QORStrovVertexAttributeRecord attribute{std::countr_zero<uint32_t>(buffer->m_Format)};
      if (attribute.m_Attribute < AttributeCount) AddSources(bytes, {&attribute, 1}, sources);
    }
  }
  return sources;
}

// What the source lacks stays as it is.
void Decode(const Source& source, int attribute, const QORStrovBounds& box, size_t vertices, int width,
            float* out) {
  // An attribute may have fewer vertices than the positions, which set the size of the output.
  const size_t count = std::min(vertices, source.count);
  const auto each = [&](auto value) {
    for (size_t v = 0; v < count; ++v)
      for (int c = 0; c < std::min(width, source.dimension); ++c) out[v * width + c] = value(v, c);
  };
  // Packed floats of the right width are copied in one go. Everything else goes value by value,
  // where surplus components are dropped and lacking ones keep what the output held.
  if (source.format == Float && source.dimension == width && source.stride == width * sizeof(float)) {
    std::memcpy(out, source.data, count * source.stride);
  } else if (source.format == Float) {
    each([&](size_t v, int c) { return source.At<float>(v, c); });
  } else if (source.format == Double) {
    each([&](size_t v, int c) { return static_cast<float>(source.At<double>(v, c)); });
  } else if (source.format == UnsignedShort && attribute == ePosition) {
    // Three axes are enough, as positions are decoded with a width of 3.
    const Float3 &min = box.m_BoxMin, &max = box.m_BoxMax;
    const Quantizer axes[] = {{min[0], max[0]}, {min[1], max[1]}, {min[2], max[2]}};
    each([&](size_t v, int c) { return axes[c].Decode(source.At<uint16_t>(v, c)); });
  } else if (source.format == UnsignedShort && attribute == eUV0) {
    each([&](size_t v, int c) { return source.At<uint16_t>(v, c) / 65535.f; });
  } else if (source.format == UnsignedByte && attribute == eNormal && source.dimension >= 3) {
    // The three bytes of a normal are decoded together into three floats, so this counts on a
    // width of 3. Formats that no branch takes write nothing.
    for (size_t v = 0; v < count; ++v) std::ranges::copy(DecodeOct24Normal(source.At<Oct24>(v)), out + 3 * v);
  }
}

// The arrays come from calloc, so delete would be wrong for them.
struct Free {
  void operator()(float* array) const { std::free(array); }
};
using Floats = std::unique_ptr<float, Free>;

// Keeps those of which every corner is a vertex.
template <size_t Corners>
void Gather(auto indexAt, size_t count, size_t vertices, size_t first, std::vector<int>& offsets) {
  // Each group is written at next, which moves on only if the group is whole, so the following one
  // overwrites a bad one. With 4 vertices and first 0, the triangles 0 1 2, 2 9 3 and 0 2 3 leave
  // 0 3 6 0 6 9. The count must be a multiple of Corners.
  offsets.resize(count);
  int* next = offsets.data();
  for (size_t i = 0; i < count; i += Corners) {
    bool isWhole = true;
    for (size_t k = 0; k < Corners; ++k) {
      const size_t index = indexAt(i + k);
      isWhole &= index < vertices;
      next[k] = static_cast<int>(3 * (first + index));
    }
    next += isWhole ? Corners : 0;
  }
  offsets.resize(next - offsets.data());
}

// Equal for geometries that have the same vertices.
std::string KeyOfVertices(const QORStrovTemplate& document, int index) {
  std::string key;
  const auto add = [&](const auto& value) {
    key.append(reinterpret_cast<const char*>(&value), sizeof value);
  };
  const QORStrovGeometryRecord* geometry = document.GeometryAt(index);
  // One with more buffers than attributes goes by its index.
  const bool isUsual = geometry && geometry->m_VertexBuffers.size() <= AttributeCount;
  // No usual geometry has a count of -1, so the two kinds of key can't be confused.
  add(isUsual ? static_cast<int>(geometry->m_VertexBuffers.size()) : -1);
  add(isUsual ? geometry->m_VertexLayout : index);
  if (!isUsual) return key;
  for (const int buffer : geometry->m_VertexBuffers) add(buffer);
  // Only quantized positions depend on the box, which many faces have for themselves.
  const QORStrovVertexLayout* const layout = document.VertexLayoutAt(geometry->m_VertexLayout);
  const auto isQuantized = [](const QORStrovVertexAttributeRecord& attribute) {
    return attribute.m_Attribute == ePosition && attribute.m_Format == UnsignedShort;
  };
  if (layout && std::ranges::any_of(std::views::join(*layout), isQuantized))
    add(geometry->m_BoxMin), add(geometry->m_BoxMax);
  return key;
}

bool HasFaces(const QORStrovTemplate& document, const QORStrovGeometryRecord* geometry) {
  return geometry && std::ranges::any_of(geometry->m_DrawingGroups, [&](const auto& group) {
           return StrovMesh::GetType(document, group) == Face;
         });
}

}  // namespace

int StrovMesh::GetType(const QORStrovTemplate& document, const QORStrovDrawingGroupRecord& group) {
  if (HasVertexLayouts(document.m_Header.m_Version)) return group.m_GeometricType;
  const QORStrovBufferRecord* buffer = document.BufferAt(group.m_Primitives);
  if (!buffer) return -1;
  // Without layouts, a group that draws the edges of faces names a buffer of faces too, and only
  // its mode tells them apart.
  return buffer->m_Format == Face && group.m_Mode == Lines ? WireEdge : buffer->m_Format;
}

// The letter is needed because equal vertices are stored in another place when they have faces.
std::string StrovMesh::KeyOf(const QORStrovTemplate& document, const QORStrovNodeRecord& node) {
  std::string key;
  for (const int index : node.m_Entries)
    key += KeyOfVertices(document, index) + (HasFaces(document, document.GeometryAt(index)) ? 'F' : 'L');
  return key;
}

StrovMesh::StrovMesh(const QORStrovTemplate& document, const QORStrovNodeRecord& node, StrovBudget& budget)
    : _document(document), _budget(budget) {
  if (!budget.Take(node.m_Entries.size() * sizeof(Sources))) return;
  std::unordered_map<std::string, size_t> known;
  std::vector<int> geometries;  // one for each range
  for (const int index : node.m_Entries) {
    // The size is the index that a new range is about to get. Entries with the keys A, B, A give
    // the places 0, 1, 0.
    const auto [place, isNew] = known.try_emplace(KeyOfVertices(document, index), _ranges.size());
    if (isNew) _ranges.emplace_back(), geometries.push_back(index);
    // One geometry with faces moves all that share the range into the buffer, so this must be
    // settled for all entries before the ranges are laid out below.
    _ranges[place->second].hasFaces |= HasFaces(document, document.GeometryAt(index));
    _rangeOfPlace.push_back(place->second);
  }
  std::vector<Sources> sources;
  int dimensions[AttributeCount] = {};
  size_t counts[2] = {};  // of vertices, by `hasFaces`
  for (size_t i = 0; i < _ranges.size(); ++i) {
    const Sources& all =
        sources.emplace_back(FindSources(document, document.GeometryAt(geometries[i]), budget));
    Range& range = _ranges[i];
    // Each store counts for itself: ranges of 100 vertices with faces, 8 without and 50 with faces
    // start at 0, 0 and 100.
    range.first = counts[range.hasFaces];
    counts[range.hasFaces] += range.count = all[ePosition].count;
    // Keeps the largest dimension among ranges with faces, but at most 3.
    for (int a = 0; range.hasFaces && a < AttributeCount; ++a)
      dimensions[a] = std::clamp(all[a].dimension, dimensions[a], 3);
  }
  const size_t count = counts[true];
  // Offsets are ints and count three floats for each vertex, so this keeps them from overflowing.
  if (count > INT_MAX / 6 || counts[false] > INT_MAX / 6) return;

  const auto decodeInto = [&](float* out, bool hasFaces, int attribute, int width) {
    for (size_t i = 0; i < sources.size(); ++i) {
      const auto& [isOfFaces, first, vertices] = _ranges[i];
      if (isOfFaces != hasFaces) continue;
      // Only a geometry that exists can have given data, so the pointer to it isn't null here.
      if (sources[i][attribute].data)
        Decode(sources[i][attribute], attribute, *document.GeometryAt(geometries[i]), vertices, width,
               out + first * width);
      else if (attribute == eUV0 || attribute == eUV1)
        std::fill_n(out + first * width, vertices * width, *QORVisTextureCoordinateSet::Nowhere);
    }
  };
  // The binormals lie behind the tangents.
  const auto decode = [&](std::initializer_list<int> attributes, int width) {
    // The first attribute decides for all: without tangents, binormals are dropped as well. For
    // 100 vertices both take 600 floats, and the binormals start at 300.
    const size_t floats = count * width;
    if (!dimensions[*attributes.begin()] || !budget.Take(attributes.size() * floats * sizeof(float)))
      return Floats();
    // Zeroed, because Decode leaves gaps untouched.
    Floats array(static_cast<float*>(QOROrThrow(std::calloc(attributes.size() * floats, sizeof(float)))));
    for (size_t a = 0; a < attributes.size(); ++a)
      decodeInto(array.get() + a * floats, true, attributes.begin()[a], width);
    return array;
  };
  const auto include = [&](std::span<const float> points) {
    for (size_t i = 0; i < points.size(); i += 3)
      for (int axis = 0; axis < 3; ++axis)
        _min[axis] = std::min<double>(_min[axis], points[i + axis]),
        _max[axis] = std::max<double>(_max[axis], points[i + axis]);
  };
  if (!budget.Take(3 * counts[false] * sizeof(float))) return;
  _linePoints.resize(3 * counts[false]);
  decodeInto(_linePoints.data(), false, ePosition, 3);
  include(_linePoints);
  Floats positions = count > 0 ? decode({ePosition}, 3) : nullptr;
  // Line points stay usable without a buffer.
  if (!positions) return;
  include({positions.get(), 3 * count});
  Floats normals = decode({eNormal}, 3), tangents = decode({eTangent, eBinormal}, 3);
  Floats textures = decode({eUV0}, 3), lightMap = decode({eUV1}, dimensions[eUV1]);
  // Settled before the arrays are released below, as a released pointer tests as null.
  const auto vertexCount = static_cast<unsigned>(count), normalCount = normals ? vertexCount : 0;
  const int textureDimension = textures ? 3 : 0;  // a buffer takes over no other
  _buffer.reset(QOROrThrow(new QORViz3DFaceMutableVertexBuffer(
      vertexCount, normalCount, positions.release(), normals.release(), textures.release(), textureDimension,
      nullptr, tangents.release(), QORAdoptArrays)));
  QORVizVertexBufferEditHelper edit;
  if (!lightMap || FAILED(edit.Reset(_buffer.get(), nullptr))) return;
  if (auto* set = QORVisTextureCoordinateSet::Build(vertexCount, dimensions[eUV1], lightMap.get())) {
    set->SetIdentifier(QORVisTextureCoordinateSet::s_ExternalTCSet0);
    edit.AddTextureCoordinateSet(set);
  }
}

StrovMesh::~StrovMesh() = default;

const float* StrovMesh::GetPositions(size_t place) const {
  if (!_ranges[_rangeOfPlace[place]].hasFaces) return _linePoints.data();
  return _buffer ? _buffer->GetVerticesReadOnly() : nullptr;
}

QOR3DBoundingSphere StrovMesh::GetSphere(const QORStrovBounds& bounds) const {
  QOR3DBoundingSphere sphere(QORMathPointf(bounds.m_Center.data()), bounds.m_Radius);
  if (!HasVertices() || !bounds.m_HasBoundingBox) return sphere;
  const double rounding = 1e-5 * bounds.m_Radius;  // would make the box larger each time that it is written
  QORMathPoint min = _min, max = _max;
  for (int axis = 0; axis < 3; ++axis) {
    // Takes the wider of both boxes, then draws it in. A radius of 100 moves each side by 0.001.
    min[axis] = std::min<double>(min[axis], bounds.m_BoxMin[axis]) + rounding;
    max[axis] = std::max<double>(max[axis], bounds.m_BoxMax[axis]) - rounding;
  }
  sphere.SetBox(min, max);
  return sphere;
}

// The geometry must be the one at this place, whose range limits its indices.
bool StrovMesh::GetOffsets(size_t place, const QORStrovGeometryRecord& geometry, int64_t start, int64_t count,
                           int corners, std::vector<int>& offsets) const {
  offsets.clear();
  // Also catches a negative count before it becomes unsigned.
  if (count < corners) return true;
  if (!GetPositions(place)) return false;
  const auto [hasFaces, first, vertices] = _ranges[_rangeOfPlace[place]];
  // An incomplete last group is ignored and doesn't count as left out: 8 corners of triangles give
  // 6.
  const size_t wanted = count - count % corners;
  const auto gather = [&](size_t available, size_t limit, auto indexAt) {
    // The order matters: only once start is known to lie within what is available can the
    // subtraction not wrap around.
    if (start < 0 || static_cast<size_t>(start) > available || wanted > available - start ||
        !_budget.Take(wanted * sizeof(int)))
      return false;
    const auto from = [&](size_t i) -> size_t { return indexAt(start + i); };
    corners == 3 ? Gather<3>(from, wanted, limit, first, offsets)
                 : Gather<2>(from, wanted, limit, first, offsets);
    // On false, the whole groups are still in offsets.
    return offsets.size() == wanted;
  };
  // Without an index buffer, the corners are the vertices in their order.
  if (geometry.m_IndexBuffer < 0) return gather(vertices, vertices, [](size_t i) { return i; });

  const QORStrovBufferRecord* buffer = _document.BufferAt(geometry.m_IndexBuffer);
  if (!buffer || buffer->m_Kind != IndexData) return false;
  const QORStrovTemplate::Bytes bytes = _document.GetBufferBytes(geometry.m_IndexBuffer);
  // The largest value of a format stands for no vertex.
  const auto indexed = [&]<class Index>(Index none) {
    const Source indices{bytes.data(), sizeof none};
    // With 300 vertices, 8-bit indices reach up to 254, and 255 drops its triangle or segment.
    return gather(bytes.size() / sizeof none, std::min<size_t>(vertices, none),
                  [&](size_t i) { return indices.At<Index>(i); });
  };
  return buffer->m_Format == Index8    ? indexed(uint8_t{UINT8_MAX})
         : buffer->m_Format == Index16 ? indexed(uint16_t{UINT16_MAX})
                                       : indexed(uint32_t{UINT32_MAX});
}
