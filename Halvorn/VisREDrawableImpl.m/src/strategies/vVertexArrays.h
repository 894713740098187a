#pragma once

#include <array>
#include <span>
#include <vector>

#include "System/QORUnicodeString.h"
#include "drawinfo/vIDrawInfoStream.h"
#include "mesh/QORViz3DFace.h"

class QOR3DBoundingGP;
namespace VKL {
class vBoxVolume;
}

// The values of one attribute for a run of vertices, wherever they lie.
struct vVertexColumn {
  vVertexColumn() = default;
  vVertexColumn(const float* values, size_t count, unsigned dimension = 3)
      : values(values),
        count(values && dimension ? static_cast<uint32_t>(count) : 0),
        dimension(static_cast<uint16_t>(dimension)),
        step(static_cast<uint16_t>(dimension)) {}
  // The same value for all vertices.
  static vVertexColumn Repeat(const float* value, unsigned dimension = 3) {
    vVertexColumn column(value, UINT32_MAX, dimension);
    column.step = 0;
    return column;
  }
  const float* operator[](size_t vertex) const { return values + vertex * step; }

  const float* values = nullptr;
  uint32_t count = 0;
  uint16_t dimension = 0;
  uint16_t step = 0;
};

struct vTextureSet {
  friend auto operator<=>(const vTextureSet&, const vTextureSet&) = default;

  uint8_t dimension = 0;
  QORUnicodeString name;
};

// The attributes of some vertices, by role; all borrowed. A column may be shorter than the others.
struct QOR_EXPORT vVertexArrays {
  using Role = vIDrawInfoStream::AttributeRole;
  static constexpr unsigned RoleCount = vIDrawInfoStream::eCurveParameter + 1;

  vVertexArrays() = default;
  vVertexArrays(const float* positions, size_t count);
  explicit vVertexArrays(const QORVizVertexBuffer& buffer);

  vVertexColumn& operator[](Role role) { return columns[role]; }
  const vVertexColumn& operator[](Role role) const { return columns[role]; }
  bool Has(Role role) const { return columns[role].count != 0; }
  // The sets of texture coordinates beside the default one, which has the role eUV.
  std::vector<vTextureSet> GetFurtherTextureSets() const;
  // Of any set, by the hash key of its name. The default one stands in for one that the buffer lacks.
  vVertexColumn FindTextureSet(uint32_t key) const;

  std::array<vVertexColumn, RoleCount> columns;
  uint32_t count = 0;
  const QORVizVertexBuffer* buffer = nullptr;
};

// The triangles and vertices of a primitive, for as long as this lives. Faces are read in place and stay as
// they are, so that several threads may read one.
class QOR_EXPORT vGPMesh {
 public:
  explicit vGPMesh(const QOR3DBoundingGP& gp);
  vGPMesh(const vGPMesh&) = delete;
  vGPMesh& operator=(const vGPMesh&) = delete;
  ~vGPMesh();

  QORViz3DFaceView indices;
  vVertexArrays vertices;

 private:
  struct Lent {
    int allocated;
    const float *vertices, *normals, *textures;
    const int *triangles, *strips, *stripLengths, *fans, *fanLengths;
    int vertexFloats, normalFloats, textureFloats, textureDimension, triangleCount, stripCount, fanCount;
  } _lent{};
};

// The indices of an edge or a line, read in place.
struct QOR_EXPORT vLineIndices {
  vLineIndices() = default;
  vLineIndices(const void* indices, unsigned count, unsigned indexType, bool packed);
  // None for null and for a seam.
  explicit vLineIndices(const QORViz3DEdge* edge);

  uint32_t operator[](uint32_t i) const {
    const uint32_t stored = indexType == 0   ? static_cast<const uint8_t*>(indices)[i]
                            : indexType == 1 ? static_cast<const uint16_t*>(indices)[i]
                                             : static_cast<const uint32_t*>(indices)[i];
    return packed ? stored : stored / 3;
  }

  const void* indices = nullptr;
  uint32_t count = 0;
  uint8_t indexType = 2;
  bool packed = false;
};

// The box around points. Coordinates that are no numbers are left out.
class QOR_EXPORT vPointBounds {
 public:
  void Add(const float* point) {
    for (int k = 0; k < 3; ++k) {
      _low[k] = point[k] < _low[k] ? point[k] : _low[k];
      _high[k] = point[k] > _high[k] ? point[k] : _high[k];
    }
  }
  void Add(const vVertexColumn& positions, uint32_t vertex) {
    if (vertex < positions.count) Add(positions[vertex]);
  }
  void Add(const vVertexColumn& positions);
  // The box that it keeps; false when that is only a point.
  bool Add(const QOR3DBoundingGP& gp);
  VKL::vBoxVolume GetBox(float margin = 0) const;

 private:
  static constexpr float Far = 3e38f;
  float _low[3] = {Far, Far, Far}, _high[3] = {-Far, -Far, -Far};
};
