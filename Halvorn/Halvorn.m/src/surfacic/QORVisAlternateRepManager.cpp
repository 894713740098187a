/*
 * Ties a surfacic rep to a twin that can stand in for it, and copies graphic attributes from one
 * body to another. The twin is kept by a composite in the render ring of the rep; SetAlternateRep
 * adds that composite when it is first needed, and GetAlternateRep finds it again by its trait
 * tag. CopyGraphicAttributes does not touch the tie and can be called before or after it.
 */
#include "surfacic/QORVisAlternateRepManager.h"

#include "composites/QORCompAlternateRep.h"
#include "composites/QORSGCompositeRingOVL.h"
#include "composites/QORSGContext.h"
#include "graph/QORRepChange.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

using Attributes = QORGraphicAttributeSet;

// The kind is checked through the meta object, which makes the static cast valid; null or another
// kind of rep gives null.
QORSurfacicRep* AsSurfacic(QORRep* rep) {
  return rep && rep->GetMetaObject()->IsAKindOf(QORSurfacicRep::MetaObject())
             ? static_cast<QORSurfacicRep*>(rep)
             : nullptr;
}

// Compares counts only, not shapes, so a deformed copy passes. Equal counts let one index mean the
// same element in both.
bool HaveSameStructure(QORSurfacicRep& a, QORSurfacicRep& b) {
  for (int type = 0; type <= QORVolumeElement; ++type) {
    if (a.GeomNumberOfElt(QORGeomType(type)) != b.GeomNumberOfElt(QORGeomType(type))) return false;
  }
  return a.GeomNumberOfFaces() == b.GeomNumberOfFaces() && a.GeomNumberOfEdges() == b.GeomNumberOfEdges() &&
         a.GeomNumberOfIsos() == b.GeomNumberOfIsos() && a.NumberOfLODs() == b.NumberOfLODs();
}

// Answers a bare pointer that holds no reference; it is null without a ring or when the ring has
// no such composite.
QORCompAlternateRep* FindComposite(QORSGCompositeRing* ring) {
  QOROnStackBorrowPtr<QORCompAlternateRep> view;
  if (ring) ring->BorrowViewFromTag(QORCompAlternateRep::Trait().GetTraitTag(), view);
  return view.Ptr();
}

bool CopyMaterials(const QORSurfacicRep& source, QORSurfacicRep& target) {
  // Without face materials the count is 0 and the loop is skipped. A face that has no material or
  // mapping of its own leaves the target's as it was.
  for (int i = 0, count = source.HasGeomFaceMaterials() ? source.GeomNumberOfFaces() : 0; i < count; ++i) {
    QORGraphicMaterial* material = nullptr;
    QORMappingOperator* mapping = nullptr;
    unsigned inheritance = 0;
    source.GetGeomFaceMaterial(i, material, inheritance);
    source.GetGeomFaceMappingOperator(i, mapping);
    if (material && FAILED(target.SetGeomFaceMaterial(i, material, inheritance))) return false;
    if (mapping && FAILED(target.SetGeomFaceMappingOperator(i, mapping))) return false;
  }
  for (unsigned i = 0, count = source.GetNumberOfGroups(); i < count; ++i) {
    QORGroupOfFacesWithMaterials* group = nullptr;
    source.GetGroupOfFacesWithMaterials(i, group);
    if (FAILED(target.AddGroupOfFacesWithMaterials(group))) return false;
  }
  return true;
}

}  // namespace

HRESULT QORVisAlternateRepManager::SetAlternateRep(QORRep* rep, QORSurfacicRep* alternate) {
  // The structure matters only when there is a twin to set; null is accepted for any rep.
  if (!rep || (alternate && !(AsSurfacic(rep) && HaveSameStructure(*AsSurfacic(rep), *alternate))))
    return E_FAIL;
  // In a circle, setters and draws would never end.
  for (const QORRep* twin = alternate; twin; twin = GetAlternateRep(twin)) {
    if (twin == rep) return E_FAIL;
  }
  const QORSGCompositeRing::Ptr ring = QORSGGetRenderRing(rep, true);
  if (!ring) return E_FAIL;
  // The composite is added once and used again by later calls, which only exchange the twin.
  if (!FindComposite(ring.Get())) {
    const HRESULT added =
        ring->AddComposite(QORCompositeTPtr<QORSGComposite>(new QORCompAlternateRepImpl), QORRingAnnounce);
    if (FAILED(added)) return added;
  }
  FindComposite(ring.Get())->SetAlternateRep(alternate);
  // Told after the twin is in place, so that whoever reacts already finds the new one.
  QORTellChange(*rep, QORChange::Shape);
  return S_OK;
}

QORSurfacicRep* QORVisAlternateRepManager::GetAlternateRep(const QORRep* rep) {
  QORSGCompositeRing* const head = rep ? rep->GetCompositeRing() : nullptr;
  const QORCompAlternateRep* const composite =
      head ? FindComposite(head->GetReserved(QORSGContext::RenderEngine)) : nullptr;
  return composite ? composite->GetAlternateRep() : nullptr;
}

HRESULT QORVisAlternateRepManager::CopyGraphicAttributes(QORRep* source, QORSurfacicRep* target) {
  QORSurfacicRep* const body = AsSurfacic(source);
  // The structures are not compared here; a target with fewer elements is noticed only when it
  // refuses one.
  if (!body || !target) return E_FAIL;
  bool isRefused = false;
  // An element without attributes is passed over.
  const auto copy = [&](auto get, auto set, auto... element) {
    // The element is empty for edges, an index for faces, and a type with an index for the rest.
    // After a refusal the loops run on, but nothing more is read or set.
    Attributes attributes;
    if (!isRefused && SUCCEEDED((body->*get)(element..., attributes)))
      isRefused = FAILED((target->*set)(element..., attributes));
  };
  using Rep = QORSurfacicRep;
  for (int i = 0; i < body->GeomNumberOfFaces(); ++i)
    copy(&Rep::GetGeomFaceAttribut, &Rep::SetGeomFaceAttribut, i);
  copy(&Rep::GetGeomEdgesAttribut, &Rep::SetGeomEdgesAttribut);
  for (int i = 0; i < body->GeomNumberOfIsos(); ++i)
    copy(&Rep::GetGeomIsoAttribut, &Rep::SetGeomIsoAttribut, i);
  for (int i = 0; i < body->NumberOfLODs(); ++i) copy(&Rep::GetLODFaceAttribut, &Rep::SetLODFaceAttribut, i);
  for (int type = 0; type <= QORVolumeElement; ++type) {
    for (int i = 0; i < body->GeomNumberOfElt(QORGeomType(type)); ++i)
      copy(&Rep::GetGeomEltAttribut, &Rep::SetGeomEltAttribut, QORGeomType(type), i);
  }
  // Materials are tried only if no attribute was refused. What was copied before a failure stays
  // in the target.
  return isRefused || !CopyMaterials(*body, *target) ? E_FAIL : S_OK;
}
