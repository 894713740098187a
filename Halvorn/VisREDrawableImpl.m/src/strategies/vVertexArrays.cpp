/*
 * Gives vertices and indices one shape, whichever kind of source they come from. Columns point
 * into the arrays of the source without copying them, so that source has to outlive them. vGPMesh
 * prefers a face with a vertex buffer and otherwise borrows the arrays of the primitive, giving
 * back in its destructor what was allocated for that. Line indices and bounds are gathered
 * separately, from edges, positions or the boxes of primitives.
 */
#include "strategies/vVertexArrays.h"

#include <algorithm>

#include "Engine/VKLMath.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORViz3DEdge.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QOR3DFaceGP.h"

using Set = QORVisTextureCoordinateSet;
using enum vIDrawInfoStream::AttributeRole;

vVertexArrays::vVertexArrays(const float* positions, size_t size) {
  columns[ePosition] = {positions, size};
  count = columns[ePosition].count;
}

vVertexArrays::vVertexArrays(const QORVizVertexBuffer& source)
    : vVertexArrays(source.GetVerticesReadOnly(), source.GetNumberOfVertices()) {
  buffer = &source;
  columns[eNormal] = {source.GetNormalsReadOnly(), source.GetNumberOfNormals()};
  columns[eUV] = {source.GetTexturesReadOnly(), source.GetNumberOfTextures(),
                  source.GetNumberOfTextureCoordinates()};
  columns[eTangent] = {source.GetTangentsReadOnly(), source.GetNumberOfTangents()};
  columns[eBiNormal] = {source.GetBinormalsReadOnly(), source.GetNumberOfBinormals()};
}

std::vector<vTextureSet> vVertexArrays::GetFurtherTextureSets() const {
  std::vector<vTextureSet> sets;
  if (!buffer) return sets;
  if (buffer->HasUV() && buffer->GetNumberOfUV() != 0) sets.push_back({2, Set::s_LegacyUVSet});
  for (unsigned i = 0; i < buffer->GetNumberOfExtraTextureCoordinateSets(); ++i) {
    const Set* const set = buffer->GetExtraTextureCoordinateSetConst(i);
    if (!set || set->GetDimension() == 0 || set->GetNumberOfVertices() == 0) continue;
    const QORUnicodeString& name = set->GetIdentifier();
    // The legacy set is entered above, where it has coordinates, and would appear twice if its
    // name passed here.
    if (name != Set::s_DefaultTCSet && name != Set::s_LegacyUVSet)
      sets.push_back({static_cast<uint8_t>(set->GetDimension()), name});
  }
  return sets;
}

vVertexColumn vVertexArrays::FindTextureSet(uint32_t key) const {
  const Set* const set = buffer ? Set::FindShown(*buffer, key) : nullptr;
  // Without a buffer or a shown set for the key, the ordinary coordinates serve.
  if (!set) return columns[eUV];
  return {set->GetCoordinates(), set->GetNumberOfVertices(), set->GetDimension()};
}

vGPMesh::vGPMesh(const QOR3DBoundingGP& gp) {
  if (const auto* const faceGP = dynamic_cast<const QOR3DFaceGP*>(&gp)) {
    int owned = 0;
    const QORViz3DFace* const face = faceGP->GetVizPrimitive(owned);
    const QORVizVertexBuffer* const own = face ? face->GetVertexBuffer() : nullptr;
    // The face's own buffer comes first, then that of the primitive. With neither, the arrays
    // below are borrowed.
    if (const QORVizVertexBuffer* const buffer = own ? own : gp.GetVertexBuffer()) {
      vertices = vVertexArrays(*buffer);
      // A face that yields no view keeps its vertices but has no indices.
      if (face && !face->GetView(indices)) indices = {};
      // One normal for the whole face replaces those of the buffer.
      if (indices.normal) vertices[eNormal] = vVertexColumn::Repeat(indices.normal);
      return;
    }
  }
  Lent& l = _lent;
  gp.GetReadOnly(&l.allocated, &l.vertices, &l.vertexFloats, &l.normals, &l.normalFloats, &l.triangles,
                 &l.triangleCount, &l.strips, &l.stripCount, &l.stripLengths, &l.fans, &l.fanCount,
                 &l.fanLengths, &l.textures, &l.textureFloats, &l.textureDimension);
  // A missing array or a negative count becomes 0, before the value is made unsigned.
  const auto count = [](bool isThere, int value) { return isThere && value > 0 ? unsigned(value) : 0u; };
  vertices = vVertexArrays(l.vertices, count(true, l.vertexFloats) / 3);
  // Exactly three floats are one normal for the whole primitive, while six are the normals of two
  // vertices.
  vertices[eNormal] = l.normalFloats == 3 ? vVertexColumn::Repeat(l.normals)
                                          : vVertexColumn(l.normals, count(true, l.normalFloats) / 3);
  if (l.textureDimension > 0)
    vertices[eUV] = {l.textures, count(true, l.textureFloats / l.textureDimension),
                     static_cast<unsigned>(l.textureDimension)};
  // Strips and fans without their lengths can't be told apart, so they count as none.
  indices = {{l.triangles, l.strips, l.fans},
             {count(l.triangles, l.triangleCount), count(l.strips && l.stripLengths, l.stripCount),
              count(l.fans && l.fanLengths, l.fanCount)},
             {nullptr, reinterpret_cast<const unsigned*>(l.stripLengths),
              reinterpret_cast<const unsigned*>(l.fanLengths)}};
}

vGPMesh::~vGPMesh() {
  Lent& l = _lent;
  if (!l.allocated) return;
  // ClearUV gets a copy of the flag, so that Clear below still finds the value that came with the
  // arrays.
  int allocated = l.allocated;
  QOR3DBoundingGP::ClearUV(&allocated, &l.textures, &l.textureFloats);
  QOR3DBoundingGP::Clear(&l.allocated, &l.vertices, &l.vertexFloats, &l.normals, &l.normalFloats,
                         &l.triangles, &l.triangleCount, &l.strips, &l.stripCount, &l.stripLengths, &l.fans,
                         &l.fanCount, &l.fanLengths);
}

vLineIndices::vLineIndices(const void* indices, unsigned count, unsigned indexType, bool packed)
    : indices(indices),
      count(indices && indexType <= 2 ? count : 0),
      indexType(static_cast<uint8_t>(indexType)),
      packed(packed) {}

vLineIndices::vLineIndices(const QORViz3DEdge* edge) {
  if (!edge || edge->IsSeam()) return;
  const void* stored = nullptr;
  unsigned size = 0, type = 0;
  edge->GetReadOnly(stored, size, type, 0);
  *this = {stored, size, type, edge->IsPacked() != 0};
}

void vPointBounds::Add(const vVertexColumn& positions) {
  vPointBounds own = *this;  // which the positions can't alias
  for (uint32_t i = 0; i < positions.count; ++i) own.Add(positions[i]);
  *this = own;
}

bool vPointBounds::Add(const QOR3DBoundingGP& gp) {
  const float *const c = gp.GetBoxCenter(), *const h = gp.GetBoxDimensions();
  // Asks for one extent above 0, so a flat box passes, while zeros or NaN in all three don't.
  if (!(h[0] > 0 || h[1] > 0 || h[2] > 0)) return false;
  // The dimensions count from the centre: 5 with 2 spans 3 to 7.
  const float corners[] = {c[0] - h[0], c[1] - h[1], c[2] - h[2], c[0] + h[0], c[1] + h[1], c[2] + h[2]};
  Add(vVertexColumn(corners, 2));
  return true;
}

VKL::vBoxVolume vPointBounds::GetBox(float margin) const {
  // Crossed bounds enclose nothing and give a default box, to which no margin is added.
  if (_low[0] > _high[0] || _low[1] > _high[1] || _low[2] > _high[2]) return {};
  // Halved before adding, as the sum of two large floats could overflow. From 2 to 6 with a margin
  // of 1, the centre is 4 and the half size 3.
  const auto center = [&](int k) { return _low[k] / 2 + _high[k] / 2; };
  const auto half = [&](int k) { return _high[k] / 2 - _low[k] / 2 + margin; };
  return {{center(0), center(1), center(2)}, {half(0), half(1), half(2)}};
}
