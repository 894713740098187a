/*
 * Decides whether a vertex buffer may be changed in place, forwards the changes to a letter object
 * that the buffer supplies, and brings the rep up to date afterwards. Reset checks, detaches from
 * the former buffer and then attaches; the destructor detaches too. Permission rests on the share
 * count: one share is acceptable only if the given rep proves to be where it comes from. The same
 * search for the holding face serves the check before the edit and the update of bounds after it.
 */
#include "mesh/QORVizVertexBufferEditHelper.h"

#include "graph/QORRepChange.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORVizVertexBufferRep.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DCustomRep.h"
#include "surfacic/QORSurfacicRep.h"

using Helper = QORVizVertexBufferEditHelper;

namespace {

// The one of so many faces that holds the buffer, or null. Most edits go through all faces in turn, so the
// search begins where the last one has ended.
QOR3DFaceGP* FindHolder(const QORVizVertexBuffer* buffer, int count, auto&& getFace) {
  // Each kind of lookup has its own copy, since every lambda makes a new instance of the template.
  // It is kept across bodies, so it may exceed `count`: with 7 remembered and 5 faces the order is
  // 2, 3, 4, 0, 1. With no faces the loop never runs, and nothing is divided by zero.
  static thread_local int last = 0;
  for (int i = 0; i < count; ++i) {
    const int place = (last % count + i) % count;
    QOR3DFaceGP* const face = getFace(place);
    // Null stands for a primitive of a custom rep that is not a face.
    if (!face || face->GetVertexBuffer() != buffer) continue;
    last = place;
    return face;
  }
  return nullptr;
}

QOR3DFaceGP* FindHolder(const QORVizVertexBuffer* buffer, const QORSurfacicRep& body) {
  QOR3DFaceGP* const face =
      FindHolder(buffer, body.GeomNumberOfFaces(), [&](int i) { return body.GeomFace(i); });
  // Levels of detail are searched only when no face of the geometry holds the buffer.
  return face ? face : FindHolder(buffer, body.NumberOfLODs(), [&](int i) { return body.LODFace(i); });
}

QOR3DFaceGP* FindHolder(const QORVizVertexBuffer* buffer, const QOR3DCustomRep& rep) {
  return FindHolder(buffer, rep.GetGPSize(),
                    [&](int i) { return QORSysDynamicCast<QOR3DFaceGP>(rep.GetGP(i)); });
}

VBEditAuthorization Authorize(const QOR3DFaceGP* holder) {
  return !holder ? VBEditNotInRep : holder->GetShareCount() > 1 ? VBEditFaceShared : VBEditAllowed;
}

}  // namespace

VBEditAuthorization Helper::IsEditionPossible(QORVizVertexBuffer* buffer, QORRep* rep) {
  if (!buffer) return VBEditNoBufferOrRep;
  if (buffer->IsInEdition()) return VBEditAlreadyInEdition;
  // Without shares nobody objects to an edit, so the rep is not even looked at and may be null.
  // With two or more, no rep can help.
  if (buffer->GetShareCount() != 1) return buffer->GetShareCount() == 0 ? VBEditAllowed : VBEditShared;
  if (!rep) return VBEditNoBufferOrRep;
  // An exact match of the class: a rep of a derived class does not take this branch.
  if (rep->GetMetaObject() == QORSurfacicRep::MetaObject()) {
    const auto& body = static_cast<QORSurfacicRep&>(*rep);
    const VBEditAuthorization authorization = Authorize(FindHolder(buffer, body));
    // The edit mode matters only when all else is in order, so a missing holder or a shared face
    // is reported first.
    return authorization == VBEditAllowed && !body.EditMode() ? VBEditRepNotInEditMode : authorization;
  }
  if (rep->GetMetaObject() == QOR3DCustomRep::MetaObject())
    return Authorize(FindHolder(buffer, static_cast<QOR3DCustomRep&>(*rep)));
  const auto* const owner = QORSysDynamicCast<QORVizVertexBufferRep>(rep);
  return owner && owner->GetVertexBuffer() == buffer ? VBEditAllowed : VBEditNotInRep;
}

HRESULT Helper::Reset(QORVizVertexBuffer* buffer, QORRep* rep) {
  // Checked before Detach, so that a refusal keeps the present attachment. An attached buffer is
  // in edition, so a second Reset on it fails until a null one has detached it.
  if (buffer && IsEditionPossible(buffer, rep) != VBEditAllowed) return E_FAIL;
  Detach();
  if (!buffer) return S_OK;
  _letter.reset(buffer->GetEditHelper_Impl());
  if (rep) _rep = rep;
  return S_OK;
}

void Helper::Detach() {
  // Both are fetched first, because the buffer is reached through the letter, which is about to
  // go.
  QORVizVertexBuffer* const buffer = GetBuffer();
  QORRep* const rep = buffer ? _rep.GiveRep() : nullptr;
  _letter.reset();
  _rep = QORRep_WR();
  if (!rep) return;
  auto* const body = QORSysDynamicCast<QORSurfacicRep>(rep);
  auto* const custom = QORSysDynamicCast<QOR3DCustomRep>(rep);
  QOR3DFaceGP* const face = body ? FindHolder(buffer, *body) : custom ? FindHolder(buffer, *custom) : nullptr;
  if (face) face->ComputeBox();
  const auto* const owner = face ? nullptr : QORSysDynamicCast<QORVizVertexBufferRep>(rep);
  // A surfacic rep gets only the box of its face recomputed; the other two kinds also have their
  // bounds fitted to the new positions.
  if ((custom && face) || (owner && owner->GetVertexBuffer() == buffer))
    static_cast<QOR3DRep&>(*rep).FollowPoints(buffer->GetVerticesReadOnly(),
                                              static_cast<int>(buffer->GetNumberOfVertices()));
  // Told last, when the bounds already match the vertices, and also when no holder was found.
  QORTellChange(*rep, QORChange::Vertices);
}

l_QORVizVertexBufferEditHelper* Helper::l_GetImplForFaceEditHelper(QORVizVertexBuffer* buffer) {
  // No rep is asked for, so a single share passes here, where IsEditionPossible would want proof
  // of who holds it.
  if (!buffer || buffer->IsInEdition() || buffer->GetShareCount() > 1) return nullptr;
  return buffer->GetEditHelper_Impl();
}

HRESULT Helper::Allocate(unsigned vertexCount, unsigned normalCount, int textures, int textureDimension,
                         int uv, int tangents, int zeroFill) {
  if (!_letter) return E_FAIL;
  return _letter->Allocate(vertexCount, normalCount, textures, textureDimension, uv, tangents, zeroFill);
}

HRESULT Helper::EnsureCapacity(unsigned vertexCount, unsigned normalCount, int textures, int textureDimension,
                               int uv, int tangents) {
  if (!_letter) return E_FAIL;
  return _letter->EnsureCapacity(vertexCount, normalCount, textures, textureDimension, uv, tangents);
}

HRESULT Helper::SetTextures(const float* textures, int textureDimension) {
  return _letter ? _letter->SetTextures(textures, textureDimension) : E_FAIL;
}
HRESULT Helper::SetUV(const float* uv) {
  return _letter ? _letter->SetUV(uv) : E_FAIL;
}
HRESULT Helper::AddTextureCoordinateSet(const QORVisTextureCoordinateSet* set) {
  return _letter ? _letter->AddTextureCoordinateSet(set) : E_FAIL;
}
void Helper::Empty() {
  if (_letter) _letter->Empty();
}

QORVisTextureCoordinateSet* Helper::GetExtraTextureCoordinateSet(unsigned index) const {
  if (!_letter) return nullptr;
  // The buffer hands its sets out as const. The cast is kept to the time of an edit by the test
  // for a letter.
  return const_cast<QORVisTextureCoordinateSet*>(GetBuffer()->GetExtraTextureCoordinateSetConst(index));
}

QORVisTextureCoordinateSet* Helper::GetTextureCoordinateSet(const QORUnicodeString& identifier) const {
  const auto* const set = _letter ? GetBuffer()->GetTextureCoordinateSetConst(identifier) : nullptr;
  // For a standard set that was never filled, many buffers answer one and the same object.
  const bool isStandard = identifier == QORVisTextureCoordinateSet::s_DefaultTCSet ||
                          identifier == QORVisTextureCoordinateSet::s_LegacyUVSet;
  // Writing to that common object would change the set for the other buffers too, so null is
  // answered instead. A set with any other identifier is returned even when it is empty.
  if (!set || (isStandard && !set->HasCoordinates())) return nullptr;
  return const_cast<QORVisTextureCoordinateSet*>(set);
}
