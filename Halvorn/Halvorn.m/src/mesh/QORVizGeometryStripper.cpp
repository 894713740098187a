/*
 * Merges the vertex buffers of the queued groups into one and renumbers faces and edges to match.
 * Queue checks a group and notes its index objects in a set. Process checks again, hands the
 * vertices to a welder, welds, and only then rewrites the indices, taking each object out of the
 * set as it goes. The result is kept, so a later Process gives the same buffer and Queue takes
 * nothing more.
 */
#include "mesh/QORVizGeometryStripper.h"

#include <algorithm>
#include <tuple>

#include "System/QORHolder.h"
#include "mesh/QORVizRenumbering.h"
#include "mesh/QORVizVertexBuffer.h"
#include "mesh/QORVizVertexWelder.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"

namespace {

using Group = QORVizGeometryStripperPrimitiveGroup;
using Primitive = QORVizGeometryStripperPrimitive;

// Null for what is neither a face nor an edge with indices.
const void* GetIndices(const Primitive& primitive) {
  if (const auto* const face = QORSysDynamicCast<QOR3DFaceGP>(primitive.gp))
    return QORVizRenumbering::GetIndices(*face);
  const auto* const edge = QORSysDynamicCast<QOR3DEdgeGP>(primitive.gp);
  return edge ? QORVizRenumbering::GetIndices(*edge) : nullptr;
}

// An attribute must cover every vertex or be absent: 8 vertices with 4 UV are refused. Normals are
// not compared, as a buffer may have them for its first vertices only.
bool IsComplete(const QORVizVertexBuffer& buffer) {
  const unsigned count = buffer.GetNumberOfVertices();
  return count != 0 && buffer.GetVerticesReadOnly() &&
         (!buffer.HasTextures() || buffer.GetNumberOfTextures() == count) &&
         (!buffer.HasTangents() || buffer.GetNumberOfTangents() == count) &&
         (!buffer.HasBinormals() || buffer.GetNumberOfBinormals() == count) &&
         (!buffer.HasUV() || buffer.GetNumberOfUV() == count);
}

auto GetFormat(const QORVizVertexBuffer& buffer) {
  return std::tuple(buffer.HasTextures() != 0, buffer.HasTangents() && buffer.HasBinormals(),
                    buffer.HasUV() != 0, buffer.GetNumberOfExtraTextureCoordinateSets());
}

bool CanChange(const Group& group) {
  return std::ranges::all_of(group.primitives, [&](const Primitive& primitive) {
    // A primitive without indices has nothing to renumber, so it does not keep its group out. Past
    // this line, what is not a face must be an edge, which the cast below relies on.
    if (!GetIndices(primitive)) return true;
    const auto* const face = QORSysDynamicCast<QOR3DFaceGP>(primitive.gp);
    return face ? QORVizRenumbering::CanChange(face, *QORVizRenumbering::GetIndices(*face),
                                               *group.vertexBuffer)
                : QORVizRenumbering::CanChange(static_cast<QOR3DEdgeGP&>(*primitive.gp), *group.vertexBuffer);
  });
}

// Answers the number of the group's first vertex.
unsigned AddVertices(const Group& group, QORVizVertexWelder& welder) {
  const unsigned first = welder.AddSource(*group.vertexBuffer);
  std::vector<unsigned> vertices;
  for (const Primitive& primitive : group.primitives) {
    const auto* const face = QORSysDynamicCast<QOR3DFaceGP>(primitive.gp);
    const QORViz3DFace* const indices = face ? QORVizRenumbering::GetIndices(*face) : nullptr;
    if (!indices) continue;
    vertices.clear();
    QORVizRenumbering::CollectVertices(*indices, vertices);
    // A face with a normal of its own does not need those at its vertices.
    const bool needsNormals = !indices->GetNormalReadOnly();
    for (const unsigned vertex : vertices) welder.Use(first + vertex, needsNormals, primitive.priority);
  }
  return first;
}

// A primitive may be listed twice, but its indices are rewritten once.
void RemapPrimitives(const Group& group, const unsigned* numbers, QORVizVertexBuffer& merged,
                     std::unordered_set<const void*>& pending) {
  for (const Primitive& primitive : group.primitives) {
    // Queue never notes null, so a primitive without indices is not pending.
    const bool isPending = pending.erase(GetIndices(primitive)) != 0;
    if (auto* const face = QORSysDynamicCast<QOR3DFaceGP>(primitive.gp)) {
      if (isPending) QORVizRenumbering::Renumber(*QORVizRenumbering::GetIndices(*face), numbers);
      // Done even when the indices were rewritten through an earlier entry, or when the face has
      // none.
      QORVizRenumbering::SetVertexBuffer(*face, merged, false);
    } else if (isPending) {
      QORVizRenumbering::Renumber(static_cast<QOR3DEdgeGP&>(*primitive.gp), numbers);
    }
  }
}

}  // namespace

QORVizGeometryStripper::~QORVizGeometryStripper() {
  if (_merged) _merged->Release();
}

void QORVizGeometryStripper::Queue(Group& group) {
  const QORVizVertexBuffer* const buffer = group.vertexBuffer;
  if (_merged || group.primitives.Size() == 0 || !buffer || !IsComplete(*buffer) || !CanChange(group)) return;
  // The list counts from 1, so this is the first group, which sets the format for all later ones.
  if (Size() != 0 && GetFormat(*buffer) != GetFormat(*(*this)[1].vertexBuffer)) return;
  const auto isQueued = [this](const Primitive& primitive) {
    return _queuedIndices.contains(GetIndices(primitive));
  };
  // Asked before any indices of this group are noted; otherwise a primitive listed twice in it
  // would shut out its own group.
  if (std::ranges::any_of(group.primitives, isQueued)) return;
  for (const Primitive& primitive : group.primitives) {
    if (const void* const indices = GetIndices(primitive)) _queuedIndices.insert(indices);
  }
  // Also written to the caller's group. After groups of 10 and 4 vertices, the third starts at 14.
  group.firstVertex = _vertexTotal;
  _vertexTotal += buffer->GetNumberOfVertices();
  Append(group);
}

QORVizVertexBuffer* QORVizGeometryStripper::Process() {
  if (_merged) return QORHold(_merged).release();
  QORVizVertexWelder welder({.comparesTangents = true, .matchesSetsByPlace = true});
  std::vector<std::pair<const Group*, unsigned>> accepted;
  // Somebody may have begun to edit a primitive since it was queued.
  for (const Group& group : *this) {
    if (CanChange(group)) accepted.emplace_back(&group, AddVertices(group, welder));
  }
  // No primitive has been touched up to here, so a failed weld leaves them all on their old
  // buffers.
  if (accepted.empty() || !(_merged = welder.Weld())) return nullptr;
  for (const auto& [group, first] : accepted)
    RemapPrimitives(*group, welder.GetNumbers(first), *_merged, _queuedIndices);
  return QORHold(_merged).release();
}
