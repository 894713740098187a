#include "primitives/QORGraphicPrimitiveEditHelper.h"

#include <utility>

#include "primitives/QORGraphicPrimitive.h"
#include "rep/QORRepWeakRef.h"
#include "reps/QOR3DCustomRep.h"

// -1 when the rep doesn't hold the primitive, or is of a kind whose primitives are not edited.
static int FindInRep(const QORGraphicPrimitive* gp, QORRep* rep) {
  return rep->GetMetaObject() == QOR3DCustomRep::MetaObject() ? rep->GetGeomIndex(gp) : -1;
}

GPEditAuthorization QORGraphicPrimitiveEditHelper::Authorize(QORGraphicPrimitive* gp, QORRep* rep) {
  if (!gp) return GPEditNoPrimitiveOrRep;
  if (gp->IsInEdition()) return GPEditAlreadyInEdition;
  if (gp->GetShareCount() == 0) return GPEditAllowed;
  if (!rep) return GPEditNoPrimitiveOrRep;
  if (FindInRep(gp, rep) < 0) return GPEditNotInRep;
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
    auto* const customRep = static_cast<QOR3DCustomRep*>(rep);
    QORGraphicPrimitive* const copy = replaceShared(*gp);
    if (!copy) return E_OUTOFMEMORY;
    customRep->Modify(gp, copy);
    gp->Release();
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
