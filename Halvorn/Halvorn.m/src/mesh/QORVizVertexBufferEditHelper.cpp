#include "mesh/QORVizVertexBufferEditHelper.h"

#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORVizVertexBufferRep.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DCustomRep.h"
#include "surfacic/QORSurfacicRep.h"

using Helper = QORVizVertexBufferEditHelper;

namespace {

// By the face that holds the buffer.
VBEditAuthorization Authorize(const QOR3DFaceGP* holder) {
  return !holder ? VBEditNotInRep : holder->GetShareCount() > 1 ? VBEditFaceShared : VBEditAllowed;
}

VBEditAuthorization Authorize(const QORVizVertexBuffer* buffer, const QORSurfacicRep& body) {
  const QOR3DFaceGP* holder = nullptr;
  for (int i = 0; !holder && i < body.GeomNumberOfFaces(); ++i) {
    if (body.GeomFace(i)->GetVertexBuffer() == buffer) holder = body.GeomFace(i);
  }
  for (int i = 0; i < body.NumberOfLODs(); ++i) {
    if (body.LODFace(i)->GetVertexBuffer() == buffer) holder = body.LODFace(i);
  }
  const VBEditAuthorization authorization = Authorize(holder);
  return authorization == VBEditAllowed && !body.EditMode() ? VBEditRepNotInEditMode : authorization;
}

VBEditAuthorization Authorize(const QORVizVertexBuffer* buffer, const QOR3DCustomRep& rep) {
  for (int i = 0; i < rep.GetGPSize(); ++i) {
    const auto* const face = QORSysDynamicCast<QOR3DFaceGP>(rep.GetGP(i));
    if (face && face->GetVertexBuffer() == buffer) return Authorize(face);
  }
  return VBEditNotInRep;
}

}  // namespace

VBEditAuthorization Helper::IsEditionPossible(QORVizVertexBuffer* buffer, QORRep* rep) {
  if (!buffer) return VBEditNoBufferOrRep;
  if (buffer->IsInEdition()) return VBEditAlreadyInEdition;
  if (buffer->GetShareCount() != 1) return buffer->GetShareCount() == 0 ? VBEditAllowed : VBEditShared;
  if (!rep) return VBEditNoBufferOrRep;
  if (rep->GetMetaObject() == QORSurfacicRep::MetaObject())
    return Authorize(buffer, static_cast<QORSurfacicRep&>(*rep));
  if (rep->GetMetaObject() == QOR3DCustomRep::MetaObject())
    return Authorize(buffer, static_cast<QOR3DCustomRep&>(*rep));
  const auto* const owner = QORSysDynamicCast<QORVizVertexBufferRep>(rep);
  return owner && owner->GetVertexBuffer() == buffer ? VBEditAllowed : VBEditNotInRep;
}

HRESULT Helper::Reset(QORVizVertexBuffer* buffer, QORRep* rep) {
  if (buffer && IsEditionPossible(buffer, rep) != VBEditAllowed) return E_FAIL;
  _letter.reset(buffer ? buffer->GetEditHelper_Impl() : nullptr);
  return S_OK;
}

l_QORVizVertexBufferEditHelper* Helper::l_GetImplForFaceEditHelper(QORVizVertexBuffer* buffer) {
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
  return const_cast<QORVisTextureCoordinateSet*>(GetBuffer()->GetExtraTextureCoordinateSetConst(index));
}

QORVisTextureCoordinateSet* Helper::GetTextureCoordinateSet(const QORUnicodeString& identifier) const {
  const auto* const set = _letter ? GetBuffer()->GetTextureCoordinateSetConst(identifier) : nullptr;
  // For a standard set that was never filled, many buffers answer one and the same object.
  const bool isStandard = identifier == QORVisTextureCoordinateSet::s_DefaultTCSet ||
                          identifier == QORVisTextureCoordinateSet::s_LegacyUVSet;
  if (!set || (isStandard && !set->HasCoordinates())) return nullptr;
  return const_cast<QORVisTextureCoordinateSet*>(set);
}
