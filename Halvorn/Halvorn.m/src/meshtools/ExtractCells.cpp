/*
 * Builds a new body from copies of chosen faces and of the edges that touch them. The faces go
 * first: CopyFaces notes each original with its copy in a map, and CopyEdge looks up both
 * neighbours there to join the copied edges to the copied faces. ExtractCells puts the sets into a
 * new rep over the source's vertex buffer, calls Explode, and then brings over sag, look, bounding
 * element and materials. The source's faces and edges are only duplicated, not changed.
 */
#include "meshtools/ExtractCells.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "System/QORHolder.h"
#include "base/QORVizAllocator.h"
#include "graph/QORImposedLook.h"
#include "materials/QORAddApplications.h"
#include "materials/QORMaterialApplication.h"
#include "materials/QORVisAppliedMaterial.h"
#include "mesh/QORVizExtendedPrimitiveSetWithMaterial.h"
#include "mesh/QORVizRenumbering.h"
#include "mesh/QORVizSimplePrimitiveSet.h"
#include "mesh/QORVizUV3DPrimitives.h"
#include "mesh/QORVizVertexBuffer.h"
#include "surfacic/QORVizUV3DRep.h"

namespace {

using Face = QORVizUV3DFace;
using Edge = QORVizUV3DEdge;
using Copies = std::unordered_map<const Face*, Face*>;

// The array is raw memory of the pool, so the values are constructed in place; plain assignment
// would work on objects that don't exist yet.
template <class T>
T* CopyToArray(const std::vector<T>& values) {
  auto* const array = static_cast<T*>(QORVizArrayPool::AllocateArray(values.size() * sizeof(T)));
  std::ranges::uninitialized_copy(values, std::span(array, values.size()));
  return array;
}

// The set gets references of its own.
QORVizPrimitive** MakeArray(const std::vector<QORHolder<QORVizPrimitive>>& primitives) {
  std::vector<QORVizPrimitive*> pointers;
  // The holders in the caller keep their own references until it returns, which is after the set
  // has been made.
  for (const auto& primitive : primitives) pointers.push_back(primitive.get());
  return CopyToArray(pointers);
}

// Faces of a body that was taken apart have a buffer each.
void CopyOwnVertices(Face& face) {
  const QORVizVertexBuffer* const buffer = face.GetVertexBuffer();
  if (!buffer) return;
  // All vertices are taken in their old order, 0, 1, 2 and so on, so the indices of the face stay
  // valid in the copy.
  std::vector<unsigned> vertices(buffer->GetNumberOfVertices());
  std::iota(vertices.begin(), vertices.end(), 0);
  const QORHolder<QORVizVertexBuffer> copy(
      QORVizRenumbering::CopyVertices(*buffer, vertices, buffer->GetNumberOfNormals()));
  if (copy) face.SetVertexBuffer(copy.get());
}

// Null when the set has none of the cells.
QORVizPrimitiveSet* CopyFaces(QORVizPrimitiveSet& set, const std::unordered_set<QORVizPrimitive*>& cells,
                              const QORVizVertexBuffer* shared, Copies& copies) {
  // The three lists run in parallel, with one entry for each copied face; a face that is skipped
  // must enter none of them.
  std::vector<QORHolder<QORVizPrimitive>> faces;
  std::vector<QORGraphicAttributeSet> looks;
  std::vector<const QORVisAppliedMaterial*> materials;
  for (unsigned i = 0; i < set.GetNumberOfPrimitives(); ++i) {
    auto* const face = dynamic_cast<Face*>(set.GetPrimitive(i));
    // Cells that aren't faces of this set are passed over, and so are faces that have no vertices,
    // neither shared nor their own.
    if (!face || !cells.contains(face) || !(shared || face->GetVertexBuffer())) continue;
    faces.emplace_back(face->Duplicate());
    copies[face] = static_cast<Face*>(faces.back().get());
    // A face on the shared buffer keeps it for now, as the new rep starts with the same one.
    if (face->GetVertexBuffer() != shared) CopyOwnVertices(*copies[face]);
    const QORGraphicAttributeSet* const look = set.GetGraphicAttributeSet(i);
    // A face without attributes gets default ones, which keeps the list in step with the faces.
    looks.push_back(look ? *look : QORGraphicAttributeSet());
    materials.push_back(set.GetVisAppliedMaterial(i));
  }
  if (faces.empty()) return nullptr;
  const auto count = static_cast<unsigned>(faces.size());
  const bool hasMaterials = std::ranges::any_of(
      materials, [](auto* applied) { return applied && applied->GetNumberOfMaterialApplication() != 0; });
  if (!hasMaterials)
    return new QORVizExtendedPrimitiveSet(count, MakeArray(faces), CopyToArray(looks), QORVizFace, 1);
  // One list for each face; it stays empty where the face has no material.
  auto* const applications = new list<QORMaterialApplication>[count];
  for (unsigned i = 0; i < count; ++i) {
    if (materials[i]) applications[i] = materials[i]->GetListOfMaterialApplication();
  }
  return new QORVizExtendedPrimitiveSetWithMaterial(count, MakeArray(faces), CopyToArray(looks), applications,
                                                    0, nullptr, QORVizFace);
}

// Between the copies of its faces; null when there are none.
QORHolder<QORVizPrimitive> CopyEdge(Edge& edge, const Copies& copies) {
  // A null neighbour is never in the map, so it answers null just like one that isn't copied.
  const auto find = [&](const Face* face) {
    const auto copy = copies.find(face);
    return copy != copies.end() ? copy->second : nullptr;
  };
  Face *first = find(edge.GetFace1()), *second = find(edge.GetFace2());
  if (!first && !second) return nullptr;
  // Taken from the original, before the faces and indices of the copy change. It is needed when
  // only the second face is copied.
  const std::vector<unsigned> seenFromSecond = edge.GetVerticesInFace(edge.GetFace2());

  QORHolder<QORVizPrimitive> primitive(edge.Duplicate());
  Edge& copy = static_cast<Edge&>(*primitive);
  // It has entered the lists of the faces that it was copied with.
  for (unsigned i = 0; i < 2 || copy.GetFace(i); ++i) {
    // The first two places are both looked at, since the second may be taken while the first is
    // empty. Further places are followed up to the first gap.
    if (copy.GetFace(i)) copy.GetFace(i)->RemoveEdge(&copy);
  }
  while (Face* const further = copy.GetFace(2)) copy.RemoveFace(further);
  // The edge stands without faces while its indices change; the copied neighbours are set at the
  // end.
  copy.SetAdjacentFaces(nullptr, nullptr);
  if (!first) {
    // Only the second face is here and it moves to the first place, so the indices as seen from it
    // must become the main ones. An edge that isn't packed holds float offsets: vertex 5 becomes
    // 15.
    std::vector<unsigned> indices = seenFromSecond;
    for (unsigned& index : indices) index *= copy.IsPacked() ? 1 : 3;
    copy.ChangeIndices(indices.data(), static_cast<unsigned>(indices.size()), 2);
    std::swap(first, second);
  }
  // This also runs after the swap above. The indices for the missing second face become 0, one for
  // each vertex of the edge.
  if (!second) {
    const std::vector<unsigned> none(copy.GetSize());
    copy.ChangeIndicesInFace2(none.data(), 2);
  }
  copy.SetAdjacentFaces(first, second);
  first->AddEdge(&copy);
  if (second) second->AddEdge(&copy);
  // Where a neighbour was left behind, the surface ends.
  copy.SetSeam(edge.IsSeam() && copy.GetNumberOfFaces() == edge.GetNumberOfFaces());
  return primitive;
}

QORVizPrimitiveSet* CopyEdges(QORVizPrimitiveSet& set, const Copies& copies) {
  std::vector<QORHolder<QORVizPrimitive>> edges;
  for (unsigned i = 0; i < set.GetNumberOfPrimitives(); ++i) {
    auto* const edge = dynamic_cast<Edge*>(set.GetPrimitive(i));
    if (!edge) continue;
    // Edges that touch none of the copied faces come back null and are left out.
    if (QORHolder<QORVizPrimitive> copy = CopyEdge(*edge, copies)) edges.push_back(std::move(copy));
  }
  if (edges.empty()) return nullptr;
  // Edges share the look of their set, while each face brought its own.
  return new QORVizSimplePrimitiveSet(static_cast<unsigned>(edges.size()), MakeArray(edges),
                                      set.GetGraphicAttributeSet(), set.GetGeomType(), 1);
}

}  // namespace

QORVizUV3DRep* ExtractCells(QORVizUV3DRep* rep, QORVizPtrList<QORVizPrimitive>* cells) {
  // A missing rep, list or face set ends here with null.
  QORVizPrimitiveSet* const faces = rep && cells ? rep->GetSet(QORVizFace) : nullptr;
  if (!faces) return nullptr;
  Copies copies;
  std::vector<QORVizPrimitiveSet*> sets{
      CopyFaces(*faces, {cells->begin(), cells->end()}, rep->GetVertexBuffer(), copies)};
  if (!sets[0]) return nullptr;
  for (const QORVizGeomType type : {QORVizBoundaryEdge, QORVizInternalSharpEdge, QORVizInternalSmoothEdge}) {
    QORVizPrimitiveSet* const edges = rep->GetSet(type);
    if (QORVizPrimitiveSet* const copied = edges ? CopyEdges(*edges, copies) : nullptr)
      sets.push_back(copied);
  }

  QORHolder<QORVizUV3DRep> extract(QORVizUV3DRep::CreateRep());
  // The copied faces and edges still number the vertices of the source's buffer, so the extract
  // must have it before Explode.
  extract->SetVertexBuffer(rep->GetVertexBuffer());
  extract->SetSets(static_cast<unsigned>(sets.size()), sets.data());
  if (FAILED(extract->Explode())) return nullptr;
  extract->SetSag(rep->GetSag());
  extract->SetMesh0Quality(rep->GetMesh0Quality());
  // Cells of a hidden body are shown.
  QORImposedLook imposed;
  imposed.Add(rep->GetRepGAS(), static_cast<int>(rep->GetInheritanceMode()));
  QORGraphicAttributeSet look = imposed.Apply(extract->GetRepGAS());
  look.SetType(QORTypeVolume);
  extract->SetGraphicAttributeSet(look);
  extract->SetInheritanceMode(rep->GetInheritanceMode());
  // This is the bounding element of the whole body, so it can be wider than the extracted part
  // needs.
  extract->SetBoundingElement(std::as_const(*rep).GetBoundingElement());
  QORAddApplications(rep->GetListOfMaterialApplication(), *extract);
  // The reference of the holder passes to the caller.
  return extract.release();
}
