#include "primitives/QORGraphicPrimitiveEditHelper.h"

#include <utility>

#include "graph/QORRepWeakRef.h"
#include "primitives/QOR3DMarkerGP.h"
#include "reps/QOR3DCustomRep.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

// Null for derived classes, whose primitives are their own affair.
template <class Rep>
Rep* AsExactly(QORRep* rep) {
  return rep->GetMetaObject() == Rep::MetaObject() ? static_cast<Rep*>(rep) : nullptr;
}

// In a body, lines are edited among the edges and wires, and markers among the points.
bool IsHeldBy(const QORGraphicPrimitive& gp, QORRep* rep) {
  if (AsExactly<QOR3DCustomRep>(rep)) return rep->GetGeomIndex(&gp) >= 0;
  QORSurfacicRep* const body = AsExactly<QORSurfacicRep>(rep);
  const int dimension = gp.GetMetaObject()->IsAKindOf(QOR3DMarkerGP::MetaObject()) ? 0 : 1;
  return body && body->GetGPDimension(body->GetGeomIndex(&gp)) == dimension;
}

// The rep takes over the reference on the copy, and lets go of the original.
void Replace(QORRep* rep, QORGraphicPrimitive* original, QORGraphicPrimitive* copy) {
  if (QORSurfacicRep* const body = AsExactly<QORSurfacicRep>(rep))
    return body->SetGeomElement(body->GetGeomIndex(original), copy);
  static_cast<QOR3DCustomRep*>(rep)->Modify(original, copy);
  original->Release();
}

}  // namespace

GPEditAuthorization QORGraphicPrimitiveEditHelper::Authorize(QORGraphicPrimitive* gp, QORRep* rep) {
  if (!gp) return GPEditNoPrimitiveOrRep;
  if (gp->IsInEdition()) return GPEditAlreadyInEdition;
  if (gp->GetShareCount() == 0) return GPEditAllowed;
  if (!rep) return GPEditNoPrimitiveOrRep;
  if (!IsHeldBy(*gp, rep)) return GPEditNotInRep;
  return gp->GetShareCount() > 1 ? GPEditSharedByReps : GPEditAllowed;
}

HRESULT QORGraphicPrimitiveEditHelper::Attach(QORGraphicPrimitive* gp, QORRep* rep, Duplicate replaceShared) {
  if (!gp) {
    Detach();
    return S_OK;
  }
  const GPEditAuthorization authorization = Authorize(gp, rep);
  if (authorization == GPEditSharedByReps) {
    if (!replaceShared || rep->GetZRWId() != 0 || gp->GetZRWId() != 0) return E_FAIL;
    QORGraphicPrimitive* const copy = replaceShared(*gp);
    if (!copy) return E_OUTOFMEMORY;
    Replace(rep, gp, copy);
    gp = copy;
  } else if (authorization != GPEditAllowed) {
    return E_FAIL;
  }
  gp->AddRef();
  Detach();
  _gp = gp;
  BeginEdition(*gp, rep);
  return S_OK;
}

void QORGraphicPrimitiveEditHelper::Detach() {
  if (QORGraphicPrimitive* const gp = std::exchange(_gp, nullptr)) {
    EndEdition(*gp);
    gp->Release();
  }
  ClearDrawInfo();
}

void QORGraphicPrimitiveEditHelper::BeginEdition(QORGraphicPrimitive& gp, QORRep* rep) {
  gp.SetInEdition(1);
  ClearDrawInfo();
  if (rep) _rep = rep->GetRepWeakRef();
}

void QORGraphicPrimitiveEditHelper::EndEdition(QORGraphicPrimitive& gp) {
  gp.SetInEdition(0);
  ClearDrawInfo();
}

void QORGraphicPrimitiveEditHelper::ClearDrawInfo() {
  QORRepWeakRef* const held = std::exchange(_rep, nullptr);
  if (!held) return;
  if (QORRep* const rep = held->GiveRep()) rep->ClearDrawInformation();
  held->Release();
}
