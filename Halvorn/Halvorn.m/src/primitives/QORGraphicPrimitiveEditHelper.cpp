/*
 * Decides whether a primitive may be changed where it lies, and marks the start and end of its
 * edition. Attach asks Authorize first; a shared primitive is then swapped for a copy by Replace
 * before BeginEdition marks it. Between BeginEdition and EndEdition a weak reference remembers the
 * rep, so that ClearDrawInfo can tell it of the change if it still exists. ClearDrawInfo drops
 * that reference and therefore comes last in an edition.
 */
#include "primitives/QORGraphicPrimitiveEditHelper.h"

#include <algorithm>
#include <utility>

#include "graph/QORRepChange.h"
#include "graph/QORRepWeakRef.h"
#include "picking/QORNearElements.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "primitives/QORGPShareCountHandler.h"
#include "reps/QOR3DCustomRep.h"
#include "reps/QOR3DLeafRep.h"
#include "surfacic/QOR3DGeomRep.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

// Null for derived classes, whose primitives are their own affair.
template <class Rep>
Rep* AsExactly(QORRep* rep) {
  // Compares meta objects and not ancestry, so a rep of a derived class gives null here although
  // QORSysDynamicCast would accept it.
  return rep->GetMetaObject() == Rep::MetaObject() ? static_cast<Rep*>(rep) : nullptr;
}

// -1 for what is no level of detail of the body.
int FindLevel(const QORSurfacicRep& body, const QORGraphicPrimitive* gp) {
  // Without levels this starts at -1, and the loop does not run.
  int level = body.NumberOfLODs() - 1;
  while (level >= 0 && body.LODFace(level) != gp) --level;
  return level;
}

// As GetGeomIndex; most edits go through all primitives in turn.
int FindNumber(QORSurfacicRep& body, const QORGraphicPrimitive& gp) {
  // The number outlives the call and may stem from another body. It is only a guess, which the
  // comparison with &gp confirms.
  static thread_local int last = 0;
  // After an answer of 4 it tries 4 and 5 before it searches; after a failed search it tries -1
  // and 0.
  for (const int number : {last, last + 1})
    if (body.GetGeomElement(number) == &gp) return last = number;
  return last = body.GetGeomIndex(&gp);
}

// In a body, faces are edited among the faces and levels, lines among the edges and wires, and markers among
// the points.
bool IsHeldBy(const QORGraphicPrimitive& gp, QORRep* rep) {
  if (AsExactly<QOR3DCustomRep>(rep)) return rep->GetGeomIndex(&gp) >= 0;
  const bool isFace = QORSysDynamicCast<QOR3DFaceGP>(&gp);
  QORSurfacicRep* const body =
      isFace ? QORSysDynamicCast<QORSurfacicRep>(rep) : AsExactly<QORSurfacicRep>(rep);
  const int dimension = isFace ? 2 : QORSysDynamicCast<QOR3DMarkerGP>(&gp) ? 0 : 1;
  // The dimension must fit as well as the number. Levels of detail have no such number, hence the
  // second search.
  return body && (body->GetGPDimension(FindNumber(*body, gp)) == dimension || FindLevel(*body, &gp) >= 0);
}

// A custom rep may show a primitive several times.
bool IsSharedWithOthers(const QORGraphicPrimitive& gp, QORRep* rep) {
  // Any other rep counts as one holder. A custom rep with the primitive in two slots counts as
  // two, so three holders mean sharing and two do not.
  unsigned own = 1;
  if (const auto* const custom = AsExactly<QOR3DCustomRep>(rep))
    own = static_cast<unsigned>(std::ranges::count(custom->GetSlots(), &gp, &QORGPSlot::gp));
  return QORGPShareCountHandler::CountHolders(gp) > own;
}

}  // namespace

bool QORGraphicPrimitiveEditHelper::IsReplaceable(const QORGraphicPrimitive& gp, QORRep& rep) {
  return rep.GetZRWId() == 0 && gp.GetZRWId() == 0;
}

void QORGraphicPrimitiveEditHelper::Replace(QORRep& rep, QORGraphicPrimitive* original,
                                            QORGraphicPrimitive* copy) {
  auto* const body = QORSysDynamicCast<QORSurfacicRep>(&rep);
  // What is no body is taken for a custom rep without a check; IsHeldBy has let no other rep pass.
  if (!body) {
    static_cast<QOR3DCustomRep&>(rep).Modify(original, copy);
    original->Release();
  } else if (const int number = body->GetGeomIndex(original); number >= 0) {
    body->SetGeomElement(number, copy);
  } else {
    body->ReplaceLOD(FindLevel(*body, original), static_cast<QOR3DFaceGP*>(original),
                     static_cast<QOR3DFaceGP*>(copy));
  }
}

GPEditAuthorization QORGraphicPrimitiveEditHelper::Authorize(QORGraphicPrimitive* gp, QORRep* rep) {
  if (!gp) return GPEditNoPrimitiveOrRep;
  if (gp->IsInEdition()) return GPEditAlreadyInEdition;
  // Without shared owners the rep does not matter: it may be null, and nobody checks that it holds
  // the primitive.
  if (gp->GetShareCount() == 0) return GPEditAllowed;
  if (!rep) return GPEditNoPrimitiveOrRep;
  if (!IsHeldBy(*gp, rep)) return GPEditNotInRep;
  if (const auto* const body = QORSysDynamicCast<QORSurfacicRep>(rep); body && !body->EditMode())
    return GPEditRepNotInEditMode;
  return IsSharedWithOthers(*gp, rep) ? GPEditSharedByReps : GPEditAllowed;
}

HRESULT QORGraphicPrimitiveEditHelper::Attach(QORGraphicPrimitive* gp, QORRep* rep, Duplicate replaceShared) {
  if (!gp) {
    Detach();
    return S_OK;
  }
  // Refusals and failed copies return before Detach, so the earlier edition goes on. Attaching the
  // primitive already in edition is refused, too.
  const GPEditAuthorization authorization = Authorize(gp, rep);
  if (authorization == GPEditSharedByReps) {
    if (!replaceShared || !IsReplaceable(*gp, *rep)) return E_FAIL;
    QORGraphicPrimitive* const copy = replaceShared(*gp);
    if (!copy) return E_OUTOFMEMORY;
    Replace(*rep, gp, copy);
    gp = copy;
  } else if (authorization != GPEditAllowed) {
    return E_FAIL;
  }
  // Counts the helper's own reference before the old primitive is let go; the creation reference
  // of a copy already belongs to the rep.
  gp->AddRef();
  Detach();
  _gp = gp;
  BeginEdition(*gp, rep);
  return S_OK;
}

void QORGraphicPrimitiveEditHelper::Detach() {
  // Emptying _gp first makes a second Detach harmless, such as the one of the destructor.
  if (QORGraphicPrimitive* const gp = std::exchange(_gp, nullptr)) {
    EndEdition(*gp);
    gp->Release();
  }
  ClearDrawInfo();
}

void QORGraphicPrimitiveEditHelper::BeginEdition(QORGraphicPrimitive& gp, QORRep* rep) {
  gp.SetInEdition(1);
  ClearDrawInfo();
  if (!rep) return;
  QORNearElements::Forget(rep);
  _rep = rep->GetRepWeakRef();
}

void QORGraphicPrimitiveEditHelper::EndEdition(QORGraphicPrimitive& gp) {
  gp.SetInEdition(0);
  QORRep* const rep = _rep ? _rep->GiveRep() : nullptr;
  // Needs the rep, so it must run before ClearDrawInfo forgets it.
  if (auto* const custom = QORSysDynamicCast<QOR3DCustomRep>(rep)) QORFollowPoints(*custom, &gp);
  ClearDrawInfo();
}

void QORGraphicPrimitiveEditHelper::ClearDrawInfo() {
  QORRepWeakRef* const held = std::exchange(_rep, nullptr);
  if (!held) return;
  if (QORRep* const rep = held->GiveRep()) QORTellChange(*rep, QORChange::Vertices);
  held->Release();
}
