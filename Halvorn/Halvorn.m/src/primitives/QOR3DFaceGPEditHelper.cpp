/*
 * Opens a face of a rep for changes and closes it again. ResetExtended checks whether the face may
 * be changed, puts a copy in its place or splits its vertices off a shared buffer where the
 * options ask for it, and then attaches it. Finish computes the bounds and detaches, on the next
 * successful reset or on destruction. In between, vertex data is reached through _bufferEdit and
 * indices through the primitive of the face, so replacing either buffer or primitive has to keep
 * these in step.
 */
#include "primitives/QOR3DFaceGPEditHelper.h"

#include <cstdlib>
#include <numeric>
#include <vector>

#include "System/QORCheck.h"
#include "System/QORHolder.h"
#include "mesh/QORVizExplodeGeometry.h"
#include "mesh/QORVizFaceTree.h"
#include "mesh/QORVizRenumbering.h"
#include "mesh/QORVizVertexBufferEditHelper.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DEdgeGPEditHelper.h"
#include "primitives/QOR3DPlanarFaceGP.h"
#include "surfacic/QORSurfacicRep.h"

using Helper = QOR3DFaceGPEditHelper;

namespace {

QORVizVertexBuffer* CopyWhole(const QORVizVertexBuffer& buffer) {
  // Naming the vertices in their own order, as 0, 1, 2, 3 for four of them, keeps their numbers,
  // so the indices of a face and its edges fit the copy as they stand.
  std::vector<unsigned> all(buffer.GetNumberOfVertices());
  std::iota(all.begin(), all.end(), 0);
  return QORVizRenumbering::CopyVertices(buffer, all, buffer.GetNumberOfNormals());
}

// The edges of the rep that lie on the vertices of the face. Those that other reps share are replaced by
// copies; one that can be neither changed nor replaced is left out.
QORVizPtrList<QOR3DEdgeGP> TakeEdges(const QOR3DFaceGP& face, QORRep* rep) {
  QORVizPtrList<QOR3DEdgeGP> edges;
  // A null element ends the walk, and without a rep there is nothing to walk.
  for (int i = 0; QORGraphicPrimitive* const gp = rep ? rep->GetGeomElement(i) : nullptr; ++i) {
    auto* const edge = QORSysDynamicCast<QOR3DEdgeGP>(gp);
    QOR3DBoundingGP *first = nullptr, *second;
    // For anything but an edge first stays null and is sorted out by the comparison below. An edge
    // that has the face only as its second bound is passed over as well.
    if (edge) edge->GetBoundingGPs(&first, &second);
    if (first != &face || edges.Find(edge) >= 0) continue;
    // The edge is asked back from the helper, since it may be a copy that took the place of the
    // one found.
    QOR3DEdgeGPEditHelper edit;
    if (SUCCEEDED(edit.ResetExtended(edge, rep, QOR3DEdgeGPEditHelper::ReplaceByDuplicateIfMultiAggreg)))
      edges.AppendItem(edit.GetEdge());
  }
  return edges;
}

// Gives the face a buffer with just the vertices that it and the edges use of this one.
bool Explode(QOR3DFaceGP& face, const QORVizPtrList<QOR3DEdgeGP>& edges, QORVizVertexBuffer* buffer) {
  QORVizEditModeList_ entry{QORVizRenumbering::GetIndices(face), &face, 0, edges, buffer};
  QORVizPtrList<QORVizEditModeList_> entries;
  entries.AppendItem(&entry);
  // Success alone isn't enough: if the entry still holds the old buffer, the holder below would
  // release a reference that was not taken here.
  if (FAILED(QORVizExplodeGeometry(entries, buffer, 1)) || !entry.vertexBuffer ||
      entry.vertexBuffer == buffer)
    return false;
  const QORHolder<QORVizVertexBuffer> own(entry.vertexBuffer);
  QORVizRenumbering::SetVertexBuffer(face, *own, true);
  return true;
}

// Without vertices.
QOR3DFaceGP* CopyIndices(const QOR3DFaceGP& face) {
  const QORViz3DFace* const indices = QORVizRenumbering::GetIndices(face);
  if (!indices) return nullptr;
  QORViz3DFace* const copy = new QORViz3DFace(*indices);
  // A normal in the primitive serves the whole face, which calls for the planar class; otherwise
  // the normals come from the buffer.
  QOR3DFaceGP* const newFace =
      indices->GetNormalReadOnly() ? new QOR3DPlanarFaceGP(nullptr, copy) : new QOR3DFaceGP(nullptr, copy);
  if (!QORCheckPointer(newFace)) return nullptr;
  // The constructors got only the indices, so orientation and decoration are carried over
  // separately.
  newFace->SetOrientation(face.GetOrientation());
  char* decoration = nullptr;
  int length = 0;
  if (SUCCEEDED(face.GetDecoration(decoration, length)) && decoration)
    newFace->SetDecoration(decoration, length);
  // The decoration is memory for the caller to free; free accepts null, so this holds without one
  // too.
  std::free(decoration);
  return newFace;
}

// With vertices of its own. The edges that the rep has on the face move to the copy.
QOR3DFaceGP* CopyFor(QORRep& rep, const QOR3DFaceGP& face) {
  QOR3DFaceGP* const copy = CopyIndices(face);
  QORVizVertexBuffer* const buffer = face.GetVertexBuffer();
  // A face without a buffer has no vertices to copy, so the copy of its indices is the whole
  // answer.
  if (!copy || !buffer) return copy;
  const QORVizPtrList<QOR3DEdgeGP> edges = TakeEdges(face, &rep);
  // A buffer with one share is copied whole. From a buffer with more shares only the vertices in
  // use are split off, and copying it whole is the fallback.
  if (buffer->GetShareCount() == 1 || !Explode(*copy, edges, buffer)) {
    const QORHolder<QORVizVertexBuffer> whole(CopyWhole(*buffer));
    if (!whole) return copy->Release(), nullptr;
    QORVizRenumbering::SetVertexBuffer(*copy, *whole, true);
  }
  copy->ComputeBox();
  for (QOR3DEdgeGP* const edge : edges) {
    QOR3DBoundingGP *first, *second;
    edge->GetBoundingGPs(&first, &second);
    // The other neighbour of an edge is kept: bounds (face, other) become (copy, other), while
    // (face, face) must become (copy, copy).
    edge->SetBoundingGPs(copy, second == first ? copy : second);
  }
  return copy;
}

}  // namespace

Helper::QOR3DFaceGPEditHelper() = default;

Helper::~QOR3DFaceGPEditHelper() {
  Finish();
}

// Beyond what Authorize checks, the buffer must have exactly one share and no edit in progress. A
// face without a buffer gets the same answer as one that shares its buffer.
GPEditAuthorization Helper::IsEditionPossible(QOR3DFaceGP* face, QORRep* rep) {
  const GPEditAuthorization authorization = Authorize(face, rep);
  if (authorization != GPEditAllowed) return authorization;
  const QORVizVertexBuffer* const buffer = face->GetVertexBuffer();
  return buffer && buffer->GetShareCount() == 1 && !buffer->IsInEdition() ? GPEditAllowed
                                                                          : GPEditVertexBufferShared;
}

HRESULT Helper::ResetExtended(QOR3DFaceGP* face, QORRep* rep, unsigned options) {
  // A null face counts as allowed, so it passes the branches below and merely ends the edit in
  // progress.
  const GPEditAuthorization authorization = face ? IsEditionPossible(face, rep) : GPEditAllowed;
  if (authorization == GPEditSharedByReps) {
    // Each E_FAIL in this method comes before Finish, so the face attached so far stays attached.
    if (!(options & ReplaceByDuplicateIfMultiAggreg) || !IsReplaceable(*face, *rep)) return E_FAIL;
    QOR3DFaceGP* const copy = CopyFor(*rep, *face);
    if (!copy) return E_FAIL;
    Replace(*rep, face, copy);
    // The copy is the face to edit from here on; the other reps keep the original.
    face = copy;
  } else if (authorization != GPEditAllowed && authorization != GPEditVertexBufferShared) {
    return E_FAIL;
  } else if (authorization == GPEditVertexBufferShared && options & EnsureVBEditionPossible) {
    if (face->GetShareCount() != 0 && QORSysDynamicCast<QORSurfacicRep>(rep)) {
      CheckFailure__("SurfacicRep axiom wrong", __FILE__, __LINE__);
      return E_FAIL;
    }
    // When the split fails the face keeps its buffer and the reset goes on.
    if (Explode(*face, TakeEdges(*face, rep), face->GetVertexBuffer())) {
      face->ComputeBox();
    }
  }

  // Closes the previous face while _updatesBounds still holds its option; the new options
  // overwrite it below.
  Finish();
  if (!face) return S_OK;
  Attach(face, rep, nullptr);
  _updatesBounds = !(options & DoNotUpdateBoundingElement);
  // Made from the buffer that the face has now, after a copy or split may have changed it.
  _bufferEdit.reset(QORVizVertexBufferEditHelper::l_GetImplForFaceEditHelper(face->GetVertexBuffer()));
  // This only reports. The reset still succeeds, and callers find out by the null arrays.
  if (options & EnsureVBEditionPossible && !_bufferEdit)
    Check_TRUE_Failed__("m_VBHelper != NULL", __FILE__, __LINE__);
  return S_OK;
}

// Detach comes last because GetPrimitive and GetFace depend on the attached face. With no face
// attached the first two steps are skipped, so a second call does no harm.
void Helper::Finish() {
  if (GetPrimitive()) QORVizFaceTree::Forget(*GetPrimitive());
  if (GetFace() && _updatesBounds) GetFace()->ComputeBox();
  _bufferEdit.reset();
  Detach();
}

QOR3DFaceGP* Helper::GetFace() const {
  return static_cast<QOR3DFaceGP*>(GetGP());
}
QORViz3DFace* Helper::GetPrimitive() const {
  return GetFace() ? GetFace()->_face : nullptr;
}

// Vertices.

void Helper::GetVertices(float** vertices, int* floats) {
  *vertices = _bufferEdit ? _bufferEdit->GetVertices() : nullptr;
  *floats = _bufferEdit ? 3 * static_cast<int>(_bufferEdit->GetBuffer()->GetNumberOfVertices()) : 0;
}

void Helper::GetNormals(float** normals, int* floats) {
  if (!normals || !floats) return;
  // That moves the one normal, so it comes first: what is handed out now stays valid over GetIndices.
  int *indices, count;
  // Only the conversion inside the call matters here; the answers overwrite each other in the same
  // locals and are dropped.
  GetIndices(&indices, &count, &indices, &count, &indices, &indices, &count, &indices);
  // A single normal lies in the primitive and not in the buffer, so it can be had even without
  // _bufferEdit.
  if (const float* const normal = GetPrimitive() ? GetPrimitive()->GetNormalReadOnly() : nullptr) {
    *normals = const_cast<float*>(normal);
    *floats = 3;
    return;
  }
  *normals = _bufferEdit ? _bufferEdit->GetNormals() : nullptr;
  *floats = _bufferEdit ? 3 * static_cast<int>(_bufferEdit->GetBuffer()->GetNumberOfNormals()) : 0;
}

// Two floats for each vertex with UV: 4 of them give a count of 8.
void Helper::GetUV(float** uv, int* floats) {
  *uv = _bufferEdit ? _bufferEdit->GetUV() : nullptr;
  *floats = _bufferEdit ? 2 * static_cast<int>(_bufferEdit->GetBuffer()->GetNumberOfUV()) : 0;
}

// Unlike its neighbours this answers the number of texture coordinates as the buffer gives it, not
// a total of floats.
void Helper::GetTextureCoordinates(float** textures, int* dimension) {
  *textures = _bufferEdit ? _bufferEdit->GetTextures() : nullptr;
  *dimension = _bufferEdit ? static_cast<int>(_bufferEdit->GetBuffer()->GetNumberOfTextureCoordinates()) : 0;
}

void Helper::SetTextureCoordinates(const float* textures, unsigned dimension) {
  if (_bufferEdit) _bufferEdit->SetTextures(textures, static_cast<int>(dimension));
}
void Helper::SetUV(const float* uv) {
  if (_bufferEdit) _bufferEdit->SetUV(uv);
}

// Static, so that the friend QORVizRenumbering can set the buffer of a face that no helper has
// attached.
void Helper::SetVertexBuffer(QOR3DFaceGP& face, QORVizVertexBuffer* buffer) {
  face.SetVertexBuffer(buffer);
}

void Helper::SetVertexBuffer(QORVizVertexBuffer* buffer) {
  if (!GetFace()) return;
  // The edit belongs to the old buffer and must go before the face lets go of that one. The
  // getters of vertex data answer null afterwards.
  _bufferEdit.reset();
  SetVertexBuffer(*GetFace(), buffer);
}

HRESULT Helper::EditOwnBuffer(QORVizVertexBuffer* buffer) {
  const QORHolder<QORVizVertexBuffer> own(buffer);
  if (!own) return E_FAIL;
  // This clears _bufferEdit, so the new edit can only be made after it.
  SetVertexBuffer(buffer);
  _bufferEdit.reset(QORVizVertexBufferEditHelper::l_GetImplForFaceEditHelper(buffer));
  return S_OK;
}

HRESULT Helper::AdoptVertexBuffer(QORVizVertexBuffer* buffer) {
  // A buffer with shares is in use elsewhere, and moving its content out would empty it there.
  if (!GetFace() || !buffer || buffer->GetShareCount() != 0) return E_FAIL;
  const std::unique_ptr<l_QORVizVertexBufferEditHelper> source(
      QORVizVertexBufferEditHelper::l_GetImplForFaceEditHelper(buffer));
  if (!source || FAILED(EditOwnBuffer(source->MoveToNewBuffer()))) return E_FAIL;
  // Reached only on success: after E_FAIL the caller still has the reference.
  buffer->Release();
  return S_OK;
}

HRESULT Helper::CopyVertexBuffer(const QORVizVertexBuffer* buffer) {
  return GetFace() && buffer ? EditOwnBuffer(CopyWhole(*buffer)) : E_FAIL;
}

// Indices.

void Helper::GetIndices(int** triangles, int* triangleCount, int** strips, int* stripCount,
                        int** stripLengths, int** fans, int* fanCount, int** fanLengths) {
  // These stay null and 0 when the face has no primitive.
  const unsigned *t = nullptr, *s = nullptr, *sl = nullptr, *f = nullptr, *fl = nullptr;
  unsigned tc = 0, sc = 0, fc = 0;
  const float* normal;
  if (GetPrimitive()) GetPrimitive()->GetReadOnly(t, tc, s, sc, sl, f, fc, fl, normal);
  const auto writable = [](const unsigned* list) {
    return reinterpret_cast<int*>(const_cast<unsigned*>(list));
  };
  *triangles = writable(t), *triangleCount = static_cast<int>(tc);
  *strips = writable(s), *stripCount = static_cast<int>(sc), *stripLengths = writable(sl);
  *fans = writable(f), *fanCount = static_cast<int>(fc), *fanLengths = writable(fl);
}

void Helper::GetIndicesRaw(void*& triangles, unsigned& triangleCount, void*& strips, unsigned& stripCount,
                           unsigned*& stripLengths, void*& fans, unsigned& fanCount, unsigned*& fanLengths,
                           unsigned& indexType, int unpack) {
  using View = QORViz3DFaceView;
  View view;
  // Unpacking changes the storage, so it has to come before the view that points into it.
  if (GetPrimitive() && unpack) GetPrimitive()->Unpack();
  if (GetPrimitive()) GetPrimitive()->GetView(view);
  triangles = const_cast<void*>(view.indices[View::Triangles]), triangleCount = view.count[View::Triangles];
  strips = const_cast<void*>(view.indices[View::Strips]), stripCount = view.count[View::Strips];
  fans = const_cast<void*>(view.indices[View::Fans]), fanCount = view.count[View::Fans];
  stripLengths = const_cast<unsigned*>(view.lengths[View::Strips]);
  fanLengths = const_cast<unsigned*>(view.lengths[View::Fans]);
  indexType = view.indexType;
}

void Helper::AdoptVizPrimitive(QORViz3DFace* primitive) {
  if (!primitive || !GetFace()) return;
  // A face without a primitive first gets an empty one, to have something to swap with.
  if (!GetPrimitive()) GetFace()->SetVizPrimitive(new QORViz3DFace, 0);
  // The face keeps its primitive object and only the contents change places, so the release below
  // disposes of the old content. When the method returns early, the caller still has the
  // reference.
  if (GetPrimitive()) GetPrimitive()->Swap(primitive);
  GetFace()->ResetStorage();
  primitive->Release();
}

void Helper::CopyVizPrimitive(const QORViz3DFace* primitive) {
  // The copy has no other owner; AdoptVizPrimitive releases it.
  if (primitive && GetFace()) AdoptVizPrimitive(new QORViz3DFace(*primitive));
}
