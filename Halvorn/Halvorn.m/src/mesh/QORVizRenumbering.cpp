/*
 * Moves faces and edges to other vertex numbers and copies the chosen vertices into a new buffer.
 * CanChange tells whether a primitive may be rewritten where it lies, CollectVertices lists the
 * vertices it uses, CopyVertices builds a buffer in the order of such a list, and Renumber puts
 * the new numbers into the indices. SetVertexBuffer then ties a face to its buffer. IndexList lets
 * all of them treat packed indices, which are vertex numbers, and unpacked ones, which are float
 * offsets, alike.
 */
#include "mesh/QORVizRenumbering.h"

#include <memory>

#include "System/QORHolder.h"
#include "System/QORMemoryGuard.h"
#include "mesh/QORLastingTextures.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORViz3DFaceVertexBuffer.h"
#include "mesh/QORVizArrays.h"
#include "mesh/QORVizVertexBufferEditHelper.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DEdgeGPEditHelper.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DFaceGPEditHelper.h"

namespace {

// All indices of a face or an edge, where they lie.
struct IndexList {
  explicit IndexList(const QORViz3DFace& face) {
    QORViz3DFaceView view;
    face.GetView(view);
    // The sections follow each other.
    for (int section = QORViz3DFaceView::Fans; section >= 0; --section) {
      // Going down from the last section leaves the first one that exists, which is where the
      // whole run of count indices begins.
      if (view.indices[section]) stored = view.indices[section];
    }
    count = view.GetIndexCount();
    type = view.indexType;
    // Vertex 7 is stored as 7 when packed and as 21 otherwise.
    step = view.packed ? 1 : 3;
  }
  explicit IndexList(const QORViz3DEdge& edge) : step(edge.IsPacked() ? 1 : 3) {
    edge.GetReadOnly(stored, count, type, 0);
  }

  void ForEachVertex(auto&& action) const {
    QORVizIndices::Visit(stored, type, [&](auto* indices) {
      for (unsigned i = 0; i < count; ++i) action(step == 1 ? indices[i] : indices[i] / 3);
    });
  }
  // The largest index decides. With 10 vertices an offset of 27 gives vertex 9 and fits, while 30
  // gives 10 and doesn't. An empty list fits even a buffer without vertices.
  bool LiesIn(const QORVizVertexBuffer& buffer) const {
    return count == 0 || (buffer.GetVerticesReadOnly() &&
                          QORVizIndices::Max(stored, type, count) / step < buffer.GetNumberOfVertices());
  }

  const void* stored = nullptr;
  unsigned count = 0, type = 0, step = 1;
};

// A primitive that is being edited or has a second user must keep its indices, since they are
// rewritten in place.
bool IsFree(const QORGraphicPrimitive& gp) {
  return !gp.IsInEdition() && gp.GetShareCount() <= 1;
}

// Appends in index order and keeps duplicates: a vertex used by several triangles comes several
// times.
void Collect(const IndexList& list, std::vector<unsigned>& vertices) {
  list.ForEachVertex([&](unsigned vertex) { vertices.push_back(vertex); });
}

// numbers is looked up by old vertex number and must have an entry for every vertex the primitive
// uses; nothing here checks that.
void Rewrite(auto& primitive, const unsigned* numbers) {
  IndexList list(primitive);
  unsigned largest = 0;
  list.ForEachVertex([&](unsigned vertex) { largest = std::max(largest, numbers[vertex]); });
  // The new numbers may need wider indices than the old: vertex 100 as an offset is 300, too much
  // for 8 bits. Widening comes before any index is written, and indices are never narrowed.
  if (const unsigned type = QORVizIndices::NarrowestType(largest * list.step); type > list.type) {
    primitive.ConvertIndicesTo(type, 0);
    // The conversion changes the width and may move the indices, so they are looked up again.
    list = IndexList(primitive);
  }
  QORVizIndices::Visit(const_cast<void*>(list.stored), list.type, [&](auto* indices) {
    for (unsigned i = 0; i < list.count; ++i)
      indices[i] = list.step == 1 ? numbers[indices[i]] : 3 * numbers[indices[i] / 3];
  });
  primitive.ResetDLs();
}

// Vertices beyond the source's count stay as they are.
void Gather(const float* source, unsigned sourceCount, size_t dimension, std::span<const unsigned> vertices,
            float* target) {
  // For vertices 4 and 1 in dimension 3, floats 12 to 14 go to 0 to 2, and floats 3 to 5 go to 3
  // to 5. A null source or target copies nothing, so callers needn't test for components that are
  // absent.
  for (size_t i = 0; source && target && i < vertices.size(); ++i) {
    if (vertices[i] < sourceCount)
      std::copy_n(source + dimension * vertices[i], dimension, target + dimension * i);
  }
}

void CopySet(const QORVisTextureCoordinateSet& set, std::span<const unsigned> vertices,
             QORVizVertexBufferEditHelper& edit) {
  if (!set.HasCoordinates() || set.GetIdentifier().IsEmpty()) return;
  std::unique_ptr<QORVisTextureCoordinateSet> copy(
      QORVisTextureCoordinateSet::Build(static_cast<unsigned>(vertices.size()), set.GetDimension(), nullptr));
  if (!copy) return;
  copy->SetIdentifier(set.GetIdentifier());
  copy->SetStreamable(set.GetStreamable());
  Gather(set.GetCoordinates(), set.GetNumberOfVertices(), set.GetDimension(), vertices,
         copy->GetCoordinates());
  // The copy is given up only once the buffer has accepted it; otherwise the unique_ptr deletes
  // it.
  if (SUCCEEDED(edit.AddTextureCoordinateSet(copy.get()))) copy.release();
}

}  // namespace

QORViz3DFace* QORVizRenumbering::GetIndices(const QOR3DFaceGP& face) {
  int owned;
  return face.GetVizPrimitive(owned);
}
QORViz3DEdge* QORVizRenumbering::GetIndices(const QOR3DEdgeGP& edge) {
  int owned;
  return edge.GetVizPrimitive(owned);
}

// Without a face only the range of the indices is tested. Renumber makes no such test, so this has
// to be asked first.
bool QORVizRenumbering::CanChange(const QOR3DFaceGP* face, const QORViz3DFace& indices,
                                  const QORVizVertexBuffer& buffer) {
  return (!face || IsFree(*face)) && IndexList(indices).LiesIn(buffer);
}
bool QORVizRenumbering::CanChange(const QOR3DEdgeGP& edge, const QORVizVertexBuffer& buffer) {
  const QORViz3DEdge* const indices = GetIndices(edge);
  // An edge without indices has nothing to rewrite, so it never stands in the way, even when
  // shared.
  return !indices || (IsFree(edge) && IndexList(*indices).LiesIn(buffer));
}

void QORVizRenumbering::CollectVertices(const QORViz3DFace& face, std::vector<unsigned>& vertices) {
  Collect(IndexList(face), vertices);
}
void QORVizRenumbering::CollectVertices(const QOR3DEdgeGP& edge, std::vector<unsigned>& vertices) {
  if (const QORViz3DEdge* const indices = GetIndices(edge)) Collect(IndexList(*indices), vertices);
}

void QORVizRenumbering::Renumber(QORViz3DFace& face, const unsigned* numbers) {
  Rewrite(face, numbers);
}
void QORVizRenumbering::Renumber(QOR3DEdgeGP& edge, const unsigned* numbers) {
  if (QORViz3DEdge* const indices = GetIndices(edge)) Rewrite(*indices, numbers);
  QOR3DEdgeGPEditHelper::ResetStorage(edge);
}

void QORVizRenumbering::SetVertexBuffer(QOR3DFaceGP& face, QORVizVertexBuffer& buffer, bool isOwn) {
  // What the face says that it has of its own.
  constexpr char Vertices = 0x01, Normals = 0x04, Textures = 0x10;
  QORViz3DFace* const indices = GetIndices(face);
  // The face and its indices each refer to a buffer, and both must get the same one.
  if (indices) indices->SetVertexBuffer(&buffer);
  QOR3DFaceGPEditHelper::SetVertexBuffer(face, &buffer);
  if (isOwn) {
    // An own buffer with normals but no textures gives 0x05, with both 0x15.
    face.SetAllocMode(Vertices | (buffer.HasNormals() ? Normals : 0) | (buffer.HasTextures() ? Textures : 0));
  } else {
    // The buffer belongs to others here, so the face can own at most the normal kept with its
    // indices.
    face.SetAllocMode(indices && indices->GetNormalReadOnly() ? Normals : 0);
  }
}

// Normals are left to CopyVertices, because a copy may have fewer normals than vertices.
void QORVizRenumbering::CopyAllButNormals(const QORVizVertexBuffer& source,
                                          std::span<const unsigned> vertices,
                                          QORVizVertexBufferEditHelper& edit) {
  const unsigned all = source.GetNumberOfVertices();
  Gather(source.GetVerticesReadOnly(), all, 3, vertices, edit.GetVertices());
  const QORLastingTextures textures(source);
  // Only textures of three coordinates are copied, the same condition under which CopyVertices
  // allocates them.
  if (textures.dimension == 3) Gather(textures.values, all, 3, vertices, edit.GetTextures());
  Gather(source.GetUVReadOnly(), all, 2, vertices, edit.GetUV());
  Gather(source.GetTangentsReadOnly(), all, 3, vertices, edit.GetTangents());
  Gather(source.GetBinormalsReadOnly(), all, 3, vertices, edit.GetBinormals());
  for (unsigned i = 0; i < source.GetNumberOfExtraTextureCoordinateSets(); ++i)
    CopySet(source.GetHostSet(*source.GetExtraTextureCoordinateSetConst(i)), vertices, edit);
}

QORVizVertexBuffer* QORVizRenumbering::CopyVertices(const QORVizVertexBuffer& source,
                                                    std::span<const unsigned> vertices,
                                                    unsigned normalCount) {
  QORHolder<QORVizVertexBuffer> copy(new QORViz3DFaceMutableVertexBuffer);
  const unsigned count = static_cast<unsigned>(vertices.size());
  // Normals go to the first vertices of the list, so those that need one must come first. For 100
  // vertices, a normalCount of 40 serves the first 40 and one of 120 is cut to 100.
  normalCount = source.HasNormals() ? std::min(normalCount, count) : 0;
  const bool hasTextures = source.HasTextures() && source.GetNumberOfTextureCoordinates() == 3;
  QORVizVertexBufferEditHelper edit;
  edit.Reset(copy.get(), nullptr);
  // Tangents and binormals share one flag, so they are allocated only if the source has both. A
  // failure with no vertices answers plain null and isn't treated as lack of memory.
  if (FAILED(edit.Allocate(count, normalCount, hasTextures, hasTextures ? 3 : 0, source.HasUV(),
                           source.HasTangents() && source.HasBinormals(), 1)))
    return count == 0 ? nullptr : QORMemoryGuard::NoMemory();
  CopyAllButNormals(source, vertices, edit);
  // The limit is the source's number of normals, not of vertices: a vertex beyond it has no normal
  // to copy.
  Gather(source.GetNormalsReadOnly(), source.GetNumberOfNormals(), 3, vertices.first(normalCount),
         edit.GetNormals());
  return copy.release();
}
