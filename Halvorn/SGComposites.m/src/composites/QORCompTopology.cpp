/*
 * Gives access to the faces, edges, isos and other elements of a surfacic rep through a composite
 * that stores none of them. Ring events keep the classic-rep composite up to date, GetSurfacicRep
 * gets the rep from it and checks its class, and each method passes its arguments on to that rep.
 * Without a suitable rep, methods that return an HRESULT give E_FAIL, pointers are null and counts
 * are 0. Indices and primitives are passed on unchecked, so their rules are those of the rep.
 */
#include "composites/QORCompTopology.h"

#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"

// The helper is given _classicRep to work on, the one member through which the methods below reach
// the rep.
HRESULT QORCompTopologySurfacicRepImpl::OnRingEvt(const QORRingEvt& event) {
  return QORSGFollowClassicRep(*this, event, _classicRep);
}

// Looked up anew at each call, so no pointer to the rep is kept between calls. The class is tested
// before the static_cast, which checks nothing itself; a rep of another class counts as no rep at
// all.
QORSurfacicRep* QORCompTopologySurfacicRepImpl::GetSurfacicRep() const {
  QORRep* const rep = _classicRep ? _classicRep->GetRep() : nullptr;
  const bool isSurfacic = rep && rep->GetMetaObject()->IsAKindOf(QORSurfacicRep::MetaObject());
  return isSurfacic ? static_cast<QORSurfacicRep*>(rep) : nullptr;
}

// The three overloads differ in how the material is given: as a list of applications, as a single
// material, or not at all. Each has its own AddGeomFace in the rep.
HRESULT QORCompTopologySurfacicRepImpl::AddFace(QOR3DFaceGP* face, Attributes* attributes,
                                                const list<QORMaterialApplication>& applications,
                                                QORMappingOperator* mapping) {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->AddGeomFace(face, attributes, applications, mapping) : E_FAIL;
}

HRESULT QORCompTopologySurfacicRepImpl::AddFace(QOR3DFaceGP* face, Attributes* attributes,
                                                QORGraphicMaterial* material, QORMappingOperator* mapping) {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->AddGeomFace(face, attributes, material, mapping) : E_FAIL;
}

HRESULT QORCompTopologySurfacicRepImpl::AddFace(QOR3DFaceGP* face, Attributes* attributes) {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->AddGeomFace(face, attributes) : E_FAIL;
}

// S_OK says only that there was a rep to ask. ReplaceFaceGP's outcome isn't reported, so a caller
// who must be sure has to read the face back with GetFace.
HRESULT QORCompTopologySurfacicRepImpl::ReplaceFace(int index, QOR3DFaceGP* former, QOR3DFaceGP* face) {
  QORSurfacicRep* const rep = GetSurfacicRep();
  if (rep) rep->ReplaceFaceGP(index, former, face);
  return rep ? S_OK : E_FAIL;
}

QOR3DFaceGP* QORCompTopologySurfacicRepImpl::GetFace(int index) const {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->GeomFace(index) : nullptr;
}

// With 0 for a missing rep, a loop over the faces ends at once and needs no test of its own.
int QORCompTopologySurfacicRepImpl::GetNumberOfFaces() const {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->GeomNumberOfFaces() : 0;
}

HRESULT QORCompTopologySurfacicRepImpl::SetFaceAttribut(int index, const Attributes& attributes) {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->SetGeomFaceAttribut(index, attributes) : E_FAIL;
}

// Without a rep the attributes are left as the caller had them, so the result must be tested
// before they are used. The other attribute getters follow the same rule.
HRESULT QORCompTopologySurfacicRepImpl::GetFaceAttribut(int index, Attributes& attributes) const {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->GetGeomFaceAttribut(index, attributes) : E_FAIL;
}

HRESULT QORCompTopologySurfacicRepImpl::AddEdge(QOR3DEdgeGP* edge) {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->AddGeomEdge(edge) : E_FAIL;
}

QOR3DEdgeGP* QORCompTopologySurfacicRepImpl::GetEdge(int index) const {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->GeomEdge(index) : nullptr;
}

int QORCompTopologySurfacicRepImpl::GetNumberOfEdges() const {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->GeomNumberOfEdges() : 0;
}

// Edges take no index here, unlike faces and isos: one call covers them all.
HRESULT QORCompTopologySurfacicRepImpl::SetEdgesAttribut(const Attributes& attributes) {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->SetGeomEdgesAttribut(attributes) : E_FAIL;
}

HRESULT QORCompTopologySurfacicRepImpl::GetEdgesAttribut(Attributes& attributes) const {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->GetGeomEdgesAttribut(attributes) : E_FAIL;
}

// The lines are a plain array, and count must give its length, since the pointer doesn't carry it.
HRESULT QORCompTopologySurfacicRepImpl::AddIso(QOR3DLineGP** lines, Attributes* attributes, int count) {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->AddGeomIso(lines, attributes, count) : E_FAIL;
}

// Without a rep the count isn't written, so test the returned pointer before reading it.
QOR3DLineGP** QORCompTopologySurfacicRepImpl::GetIso(int index, int* count) const {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->GeomIso(index, count) : nullptr;
}

int QORCompTopologySurfacicRepImpl::GetNumberOfIsos() const {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->GeomNumberOfIsos() : 0;
}

HRESULT QORCompTopologySurfacicRepImpl::SetIsoAttribut(int index, const Attributes& attributes) {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->SetGeomIsoAttribut(index, attributes) : E_FAIL;
}

HRESULT QORCompTopologySurfacicRepImpl::GetIsoAttribut(int index, Attributes& attributes) const {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->GetGeomIsoAttribut(index, attributes) : E_FAIL;
}

HRESULT QORCompTopologySurfacicRepImpl::AddElt(QORGeomType type, QORGraphicPrimitive* gp,
                                               Attributes* attributes) {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->AddGeomElt(type, gp, attributes) : E_FAIL;
}

// The only setter here without a result: when there is no rep the call does nothing, and the
// caller isn't told.
void QORCompTopologySurfacicRepImpl::SetElt(int index, QORGraphicPrimitive* gp) {
  QORSurfacicRep* const rep = GetSurfacicRep();
  if (rep) rep->SetGeomElement(index, gp);
}

// The rep takes the primitive before the index, the reverse of the order here.
HRESULT QORCompTopologySurfacicRepImpl::ReplaceElt(QORGeomType type, int index, QORGraphicPrimitive* gp) {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->ReplaceGeomElt(type, gp, index) : E_FAIL;
}

QORGraphicPrimitive* QORCompTopologySurfacicRepImpl::GetElt(QORGeomType type, int index) {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->GeomElt(type, index) : nullptr;
}

// Pairs with SetElt, as both use the rep's methods that take no type. The overload above goes
// through GeomElt instead, so don't carry an index from one to the other without checking how the
// rep counts.
QORGraphicPrimitive* QORCompTopologySurfacicRepImpl::GetElt(int index) {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->GetGeomElement(index) : nullptr;
}

// Searches by an identifier instead of a position, so the number isn't interchangeable with the
// index of GetElt.
QORGraphicPrimitive* QORCompTopologySurfacicRepImpl::GetEltByDIZId(QORGeomType type, unsigned id) {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->GeomEltByDIZId(type, id) : nullptr;
}

int QORCompTopologySurfacicRepImpl::GetNumberOfElt(QORGeomType type) const {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->GeomNumberOfElt(type) : 0;
}

// A missing rep gives 0, not a negative number, so a test for a negative index doesn't catch that
// case.
int QORCompTopologySurfacicRepImpl::GetEltIndex(const QORGraphicPrimitive* gp) {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->GetGeomIndex(gp) : 0;
}

// Here too 0 may just mean that there is no rep.
int QORCompTopologySurfacicRepImpl::GetEltDimension(int index) {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->GetGPDimension(index) : 0;
}

HRESULT QORCompTopologySurfacicRepImpl::SetEltAttribut(QORGeomType type, int index,
                                                       const Attributes& attributes) {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->SetGeomEltAttribut(type, index, attributes) : E_FAIL;
}

// Without a type the rep is asked through SetGraphicAttribut, not SetGeomEltAttribut.
// GetEltAttribut is split in the same way, so read attributes back with the overload that matches
// the one that set them.
HRESULT QORCompTopologySurfacicRepImpl::SetEltAttribut(int index, const Attributes& attributes) {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->SetGraphicAttribut(index, attributes) : E_FAIL;
}

HRESULT QORCompTopologySurfacicRepImpl::GetEltAttribut(QORGeomType type, int index,
                                                       Attributes& attributes) const {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->GetGeomEltAttribut(type, index, attributes) : E_FAIL;
}

HRESULT QORCompTopologySurfacicRepImpl::GetEltAttribut(int index, Attributes& attributes) const {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->GetGraphicAttribut(index, attributes) : E_FAIL;
}

HRESULT QORCompTopologySurfacicRepImpl::SetGPSet(QORGeomGPSet* sets) {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->SetGeomGPSet(sets) : E_FAIL;
}

// Null when there is no rep, so test the result before using it.
QORGeomGPSet* QORCompTopologySurfacicRepImpl::GetGPSet() {
  QORSurfacicRep* const rep = GetSurfacicRep();
  return rep ? rep->GetGeomGPSet() : nullptr;
}
