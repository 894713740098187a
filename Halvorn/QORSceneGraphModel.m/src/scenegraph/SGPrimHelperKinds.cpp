// Where each kind of primitive keeps its geometry.
#include <algorithm>

#include "System/QORHolder.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "primitives/VisBufferRuns.h"
#include "primitives/VisPrimitive.h"
#include "scenegraph/SGPrimHelper.h"
#include "scenegraph/_SGLogger.h"

namespace {

// A negative count becomes 0; converted as it is, it would turn into a huge unsigned one.
unsigned Count(int number) {
  return static_cast<unsigned>(std::max(number, 0));
}

// Its points are vertices of a face.
class SGPrimHelperForQOR3DEdgeGP : public SGPrimHelper {
 public:
  // The positions hold the start of the face's vertices but the number of the edge's points, so
  // the override below has to read them through the offsets. It writes the points in edge order,
  // which is why the strip needs no indices.
  explicit SGPrimHelperForQOR3DEdgeGP(const QOR3DEdgeGP& gp) : _gp(gp) {
    const Points points = Read();
    _positions = {points.vertices, Count(points.count)};
    _runs = {{VisDrawType_LineStrip, _positions.count}};
  }

  HRESULT FillVertexBuffer(float* out) const override {
    if (!out) return E_INVALIDARG;
    const Points points = Read();
    // The caller sized its buffer by the count from construction. If the primitive gives other
    // points now, nothing is written.
    if (points.vertices != _positions.data || Count(points.count) != _positions.count) {
      g_Logger.Log(_SGLogger::Error, "QOR3DEdgeGPHelper::FillVertexBuffer: buffer allocation mismatch");
      return E_FAIL;
    }
    if (!points.vertices || !points.offsets || points.count <= 0) return E_FAIL;
    // Offsets count floats, not vertices: an offset of 6 copies floats 6 to 8, the third vertex.
    for (int i = 0; i < points.count; ++i) out = std::copy_n(points.vertices + points.offsets[i], 3, out);
    return S_OK;
  }

 private:
  struct Points {
    const float* vertices;
    const int* offsets;
    int count;
  };

  Points Read() const {
    QOR3DBoundingGP* faces[2];
    Points points;
    _gp.GetReadOnly(&faces[0], &faces[1], &points.vertices, &points.offsets, &points.count);
    return points;
  }

  const QOR3DEdgeGP& _gp;
};

struct SGPrimHelperForQOR3DLineGP : SGPrimHelper {
  explicit SGPrimHelperForQOR3DLineGP(const QOR3DLineGP& gp) {
    const float* points;
    int count, kind;
    gp.GetReadOnly(&points, &count, &kind);
    _positions = {points, Count(count)};
    // A kind other than the two named here is drawn as a closed loop.
    const unsigned drawType = kind == QORLineSegments ? VisDrawType_Lines
                              : kind == QORLineOpen   ? VisDrawType_LineStrip
                                                      : VisDrawType_LineLoop;
    _runs = {{drawType, _positions.count}};
  }
};

struct SGPrimHelperForQOR3DMarkerGP : SGPrimHelper {
  explicit SGPrimHelperForQOR3DMarkerGP(const QOR3DMarkerGP& gp) {
    const float* points;
    int count;
    QORSymbolType symbol;
    gp.GetReadOnly(&points, &count, &symbol);
    _positions = {points, Count(count)};
    _runs = {{VisDrawType_Points, _positions.count}};
  }
};

class SGPrimHelperForQOR3DFaceGP : public SGPrimHelper {
 public:
  explicit SGPrimHelperForQOR3DFaceGP(const QOR3DFaceGP& gp) {
    const float *vertices, *normals, *textures, *uv;
    const int *triangles, *strips, *stripLengths, *fans, *fanLengths;
    int allocated, vertexFloats, normalFloats, triangleCount, stripCount, fanCount, textureFloats, dimension;
    gp.GetReadOnly(&allocated, &vertices, &vertexFloats, &normals, &normalFloats, &triangles, &triangleCount,
                   &strips, &stripCount, &stripLengths, &fans, &fanCount, &fanLengths, &textures,
                   &textureFloats, &dimension);
    _positions = MakeComponent(vertices, vertexFloats, 3);
    // Needs the positions first. A single normal gets their count and a stride of 0, so that Fill
    // copies the same three floats for each vertex instead of refusing a component that is too
    // short.
    _normals = MakeComponent(normals, normalFloats, 3);
    // A plane has one normal for all.
    if (_normals.count == 1) _normals = {normals, _positions.count, 3, 0};
    _texCoords = MakeComponent(textures, textureFloats, dimension);
    int uvFloats;
    gp.GetUVReadOnly(&allocated, &uv, &uvFloats);
    _uvCoords = MakeComponent(uv, uvFloats, 2);

    // All separate triangles make one run. AddRuns reads its lengths from an array, so this one is
    // passed by its address.
    const int corners = 3 * triangleCount;
    AddRuns(VisDrawType_Triangles, triangles, &corners, 1);
    AddRuns(VisDrawType_TriangleStrip, strips, stripLengths, stripCount);
    AddRuns(VisDrawType_TriangleFan, fans, fanLengths, fanCount);
  }

 private:
  static Component MakeComponent(const float* values, int floats, int dimension) {
    // The sizes come in floats: 12 floats of dimension 3 are 4 entries. Without values or a
    // positive dimension the component stays empty, which also avoids a division by zero.
    return values && dimension > 0 ? Component{values, Count(floats / dimension), Count(dimension)}
                                   : Component();
  }

  void AddRuns(unsigned drawType, const int* offsets, const int* lengths, int count) {
    // The offsets of all runs lie one behind the other. With lengths 4 and 5 the second run starts
    // at offset 4 and the third at 9. They point to floats, hence the 3 units per vertex that Walk
    // divides by.
    for (int i = 0; offsets && i < count; offsets += lengths[i++])
      _runs.push_back({drawType, Count(lengths[i]), offsets, sizeof(int), 3});
  }
};

// Points straight into the raw buffers of the primitive, so it keeps a reference to each of them
// for as long as it lives.
class SGPrimHelperForVisPrimitive : public SGPrimHelper {
 public:
  explicit SGPrimHelperForVisPrimitive(const VisPrimitive& primitive) {
    VisVerticesDescription* vertices = nullptr;
    primitive.GetVerticesDescription(vertices);
    if (const QORHolder<VisVerticesDescription> held{vertices}) {
      _positions = FindComponent(*vertices, VisVertexComponent_Position);
      _normals = FindComponent(*vertices, VisVertexComponent_Normal);
      _texCoords = FindComponent(*vertices, VisVertexComponent_TexCoord0);
    }
    // Runs after the positions are known, because a set without indices connects all vertices in
    // their stored order and takes its count from there.
    VisForEachIndexSet(primitive, [this](unsigned, VisIndicesDescription* indices, unsigned drawType) {
      if (indices) {
        AddRun(drawType, *indices);
      } else {
        _runs.push_back({drawType, _positions.count});
      }
      return true;
    });
  }

 private:
  // Takes over the reference. Null unless all these bytes lie in memory.
  const void* Keep(VisRawBuffer* buffer, unsigned offset, uint64_t size) {
    void* bytes = nullptr;
    // The reference is held before any check, so it is given back even when the range turns out to
    // be unreadable.
    if (buffer) _buffers.emplace_back(buffer);
    const bool isThere = buffer && offset + size <= buffer->GetSizeInBytes();
    return isThere && SUCCEEDED(buffer->GetDataPointer(offset, bytes)) ? bytes : nullptr;
  }

  Component FindComponent(VisVerticesDescription& vertices, _VisVertexComponent name) {
    VisRawBuffer* buffer = nullptr;
    unsigned count, multiplicity, offset, stride;
    _VisDataType type;
    _VisVerticesDescriptionCardinality cardinality;
    if (FAILED(vertices.GetComponentByName(name, buffer, count, multiplicity, type, offset, cardinality,
                                           stride)))
      return {};
    Component component{nullptr, count, multiplicity * VisDataTypeComponentCount(type)};
    // The bytes of one vertex's own values, taken before an interleaved buffer replaces the
    // stride. A stride of 0 means that the values are packed.
    const uint64_t size = component.stride;
    if (stride) component.stride = stride;
    // The last vertex needs its own values but not a whole stride: 10 vertices with stride 32 and
    // 12 bytes each take 9 * 32 + 12 = 300 bytes. The test for 0 keeps count - 1 from wrapping.
    const void* const data = Keep(buffer, offset, count ? (count - 1) * component.stride + size : 0);
    // Values of another kind keep their count but get no data, so the component is reported as
    // present and filling it fails.
    if (VisDataTypeScalarKind(type) == VisDataType_Float) component.data = data;
    return component;
  }

  void AddRun(unsigned drawType, VisIndicesDescription& indices) {
    VisRawBuffer* buffer = nullptr;
    unsigned count = 0, offset = 0;
    _VisDataType type = VisDataType_UInt32;
    indices.GetIndices(buffer, count, type, offset);
    const unsigned size = VisDataTypeSizeInBytes(type);
    const void* const data = Keep(buffer, offset, uint64_t{count} * size);
    // Walk can read just these three types. Any other set marks the whole helper, and the index
    // fills then fail instead of leaving out a part of the geometry; the counts cover the readable
    // runs.
    if (data && (type == VisDataType_UInt8 || type == VisDataType_UInt16 || type == VisDataType_UInt32)) {
      _runs.push_back({drawType, count, data, size});
    } else {
      _hasUnreadableRun = true;
    }
  }

  std::vector<QORHolder<VisRawBuffer>> _buffers;
};

template <class Helper, class GP>
std::unique_ptr<SGPrimHelper> CreateFor(const QORGraphicPrimitive& gp) {
  // The cast below is valid only after this test, which also admits classes derived from GP.
  if (!gp.GetMetaObject()->IsAKindOf(GP::MetaObject())) return nullptr;
  return std::make_unique<Helper>(static_cast<const GP&>(gp));
}

}  // namespace

std::unique_ptr<SGPrimHelper> SGPrimHelper::Create(const QORGraphicPrimitive& gp) {
  // The first class that matches makes the helper.
  for (const auto create : {CreateFor<SGPrimHelperForQOR3DEdgeGP, QOR3DEdgeGP>,
                            CreateFor<SGPrimHelperForQOR3DLineGP, QOR3DLineGP>,
                            CreateFor<SGPrimHelperForQOR3DFaceGP, QOR3DFaceGP>,
                            CreateFor<SGPrimHelperForQOR3DMarkerGP, QOR3DMarkerGP>}) {
    if (auto helper = create(gp)) return helper;
  }
  return nullptr;
}

std::unique_ptr<SGPrimHelper> SGPrimHelper::Create(const VisPrimitive& primitive) {
  return std::make_unique<SGPrimHelperForVisPrimitive>(primitive);
}
