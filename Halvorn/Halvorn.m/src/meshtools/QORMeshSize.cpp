/*
 * Brings three ways to hold a mesh down to the same figures: faces with their vertex buffer,
 * primitives read through QORMeshOfPrimitive, and VisPrimitives with their index sets. The first
 * two pass their arrays of lengths to AddRuns; the third adds up its index sets through
 * AddIndexSet. Single triangles are only counted, but each strip or fan keeps an entry of its own,
 * from which a caller can work out least, most and average.
 */
#include "meshtools/QORMeshSize.h"

#include <algorithm>

#include "Engine/VisCore.h"
#include "System/QORHolder.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QORMeshArrays.h"
#include "primitives/VisPrimitive.h"
#include "primitives/VisPrimitiveItem.h"

namespace {

constexpr uint64_t IndexBytes = sizeof(uint32_t), PointBytes = 3 * sizeof(float);

// A component that can't be looked up comes to 0 bytes and is no failure, so AddIndexSet goes on
// without it.
uint64_t GetComponentBytes(VisVerticesDescription& vertices, _VisVertexComponent component) {
  VisRawBuffer* buffer = nullptr;
  unsigned count, multiplicity, offset;
  _VisDataType type;
  _VisVerticesDescriptionCardinality cardinality;
  if (FAILED(vertices.GetComponentByName(component, buffer, count, multiplicity, type, offset, cardinality)))
    return 0;
  const QORHolder<VisRawBuffer> hold(buffer);
  // The first factor is widened, so the whole product is worked out in 64 bits. Three floats for
  // each of 1000 vertices give 3 * 4 * 1000 = 12000.
  return uint64_t{multiplicity} * static_cast<unsigned>(VisDataTypeSizeInBytes(type)) * count;
}

}  // namespace

void QORMeshSize::AddRuns(std::vector<uint32_t>& runs, const auto* lengths, uint32_t count) {
  for (uint32_t i = 0; lengths && i < count; ++i) {
    // A run of n indices makes n - 2 triangles: 5 indices give 3 triangles and 20 bytes. Shorter
    // runs add neither an entry nor bytes.
    if (lengths[i] <= 2) continue;
    runs.push_back(lengths[i] - 2);
    indexBytes += IndexBytes * lengths[i];
  }
}

QORMeshSize QORMeshSize::Of(const QORViz3DFace* face, const QORVizVertexBuffer* buffer) {
  QORMeshSize size;
  if (buffer) {
    size.vertexBytes = PointBytes * buffer->GetNumberOfVertices();
    size.normalBytes = PointBytes * buffer->GetNumberOfNormals();
  }
  QORViz3DFaceView view;
  if (!face || !face->GetView(view)) return size;
  // A single normal for the whole face replaces the figure taken from the buffer above.
  if (view.normal) size.normalBytes = PointBytes;
  size.triangles = view.count[view.Triangles];
  size.indexBytes = 3 * IndexBytes * size.triangles;
  size.AddRuns(size.strips, view.lengths[view.Strips], view.count[view.Strips]);
  size.AddRuns(size.fans, view.lengths[view.Fans], view.count[view.Fans]);
  return size;
}

QORMeshSize QORMeshSize::Of(const QOR3DBoundingGP& gp) {
  if (const auto* const face = QORSysDynamicCast<QOR3DFaceGP>(&gp)) {
    int isOwned;
    return Of(face->GetVizPrimitive(isOwned), face->GetVertexBuffer());
  }
  const QORMeshOfPrimitive mesh(gp);
  QORMeshSize size;
  // The mesh counts floats here, not points, so PointBytes would make this three times too large.
  size.vertexBytes = sizeof(float) * mesh.vertexFloats;
  size.normalBytes = sizeof(float) * mesh.normalFloats;
  size.triangles = mesh.triangleCount;
  size.indexBytes = 3 * IndexBytes * size.triangles;
  size.AddRuns(size.strips, mesh.stripLengths, mesh.stripCount);
  size.AddRuns(size.fans, mesh.fanLengths, mesh.fanCount);
  return size;
}

HRESULT QORMeshSize::AddIndexSet(const VisPrimitive& primitive, unsigned index) {
  VisIndicesDescription* indices = nullptr;
  unsigned drawType = 0;
  if (FAILED(primitive.RetrieveIndicesDescription(index, indices, drawType))) return E_FAIL;
  const QORHolder<VisIndicesDescription> heldIndices(indices);
  VisVerticesDescription* vertices = nullptr;
  if (FAILED(primitive.GetVerticesDescription(vertices)) || !vertices) return E_FAIL;
  const QORHolder<VisVerticesDescription> heldVertices(vertices);
  // The vertices belong to the primitive and not to one index set. Measuring them with the first
  // set alone keeps them from being counted again for each further set.
  if (index == 0) {
    vertexBytes = GetComponentBytes(*vertices, VisVertexComponent_Position);
    normalBytes = GetComponentBytes(*vertices, VisVertexComponent_Normal);
  }
  VisPrimitiveItem item(indices, vertices, drawType);
  if (indices) {
    VisRawBuffer* buffer = nullptr;
    unsigned count, offset;
    _VisDataType type;
    if (FAILED(indices->GetIndices(buffer, count, type, offset))) return E_FAIL;
    const QORHolder<VisRawBuffer> hold(buffer);
    indexBytes += uint64_t{count} * static_cast<unsigned>(VisDataTypeSizeInBytes(type));
  }

  const unsigned count = item.GetNumberOfVertices();
  if (drawType == VisDrawType_Triangles) triangles += count / 3;
  constexpr unsigned Strips = VisDrawType_TriangleStrip | VisDrawType_TriangleStripRestart,
                     Fans = VisDrawType_TriangleFan | VisDrawType_TriangleFanRestart;
  if (!(drawType & (Strips | Fans))) return S_OK;
  std::vector<unsigned> ends = item.GetRestarts();
  // The last run has no restart after it, so its end is added by hand, less one index for each
  // restart. With a count of 10 and a restart at 5 the ends are 5 and 9: runs of 5 and 4 indices,
  // 3 + 2 = 5 triangles.
  ends.push_back(count - static_cast<unsigned>(ends.size()));
  uint32_t inRuns = 0;
  for (unsigned first = 0; const unsigned end : ends) {
    // Raising the length to 2 first keeps the unsigned subtraction from wrapping round when a run
    // has fewer than two indices, as between neighbouring restarts.
    inRuns += std::max(end - first, 2u) - 2;
    first = end;
  }
  if (inRuns != 0) (drawType & Strips ? strips : fans).push_back(inRuns);
  return S_OK;
}

HRESULT QORMeshSize::Of(const VisPrimitive& primitive, QORMeshSize& size) {
  // Cleared before anything is read. After a failure it may hold the figures of the index sets
  // that came before.
  size = {};
  unsigned count = 0;
  if (FAILED(primitive.GetNumberOfIndicesDescription(count))) return E_FAIL;
  for (unsigned i = 0; i < count; ++i) {
    if (FAILED(size.AddIndexSet(primitive, i))) return E_FAIL;
  }
  return S_OK;
}
