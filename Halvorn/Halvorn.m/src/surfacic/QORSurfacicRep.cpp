#include "surfacic/QORSurfacicRep.h"

#include "composites/QORSGDrawOverride.h"
#include "graph/QORRepCallbackManager.h"
#include "graph/QORRepPath.h"
#include "graph/QORSupportTypes.h"
#include "graph/QORVizElementType.h"
#include "materials/QORMappingOperator.h"
#include "materials/VisMaterialApplication.h"
#include "occurrence/VisSGObservableStatus.h"
#include "occurrence/VisSGOccurrenceHook.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "render/QORRender.h"

QORImplementClass(QORSurfacicRep, QOR3DRep);

namespace {

HRESULT Refuse(QORGraphicPrimitive* gp, QORGraphicAttributeSet* attributes) {
  QORGraphicPrimitive::Destroy(gp);
  std::free(attributes);
  return E_FAIL;
}

}  // namespace

// The types only tell whether the primitives share their attributes.
QORSurfacicRep::QORSurfacicRep()
    : _faces(QORGeomGPSet::Allocate(0, QOROtherElement)),
      _edges(QORGeomGPSet::Allocate(0, QORBoundaryEdge)) {}

QORSurfacicRep::~QORSurfacicRep() {
  QORRepCallbackManager::GetQORRepCallbackManager()->DispatchQORRepCallbacks(RepEvent::QORSurfacicRepDeleted,
                                                                             this);
}

QORSurfacicRep* QORSurfacicRep::CreateRep() {
  auto* const rep = new QORSurfacicRep;
  if (rep) VisSGObservableStatus::SetObservable(*rep, 1);
  return rep;
}

// What all kinds of primitives have in common.

QORGeomGPSet* QORSurfacicRep::GetSetAfter(const QORGeomGPSet& set) const {
  return &set == _faces.get() ? _edges.get() : &set == _edges.get() ? _elements.get() : set.GetNext();
}

QORSurfacicRep::Place QORSurfacicRep::Locate(int index) const {
  for (QORGeomGPSet* set = _faces.get(); set && index >= 0; set = GetSetAfter(*set)) {
    if (index < set->GetSize()) return {set, index};
    index -= set->GetSize();
  }
  return {};
}

bool QORSurfacicRep::Fits(const QORGeomGPSet& set, const QORGraphicPrimitive* gp) const {
  if (!gp || gp->IsInEdition()) return false;
  if (&set == _faces.get()) return gp->GetMetaObject()->IsAKindOf(QOR3DFaceGP::MetaObject());
  return &set != _edges.get() || gp->GetMetaObject()->IsAKindOf(QOR3DEdgeGP::MetaObject());
}

HRESULT QORSurfacicRep::Append(QORGeomGPSet& set, QORGraphicPrimitive* gp, Attributes* attributes) {
  if (!Fits(set, gp)) return Refuse(gp, attributes);
  const int index = set.GetSize();
  set.Resize(index + 1);
  set.SetGP(index, gp);
  if (attributes) set.WithGAS() ? set.SetGAS(index, attributes) : set.SetGAS(attributes);
  GeometryChanged();
  return S_OK;
}

HRESULT QORSurfacicRep::Replace(Place place, QORGraphicPrimitive* gp) {
  if (!place.set || !Fits(*place.set, gp) || FAILED(place.set->SetGP(place.index, gp))) return E_FAIL;
  GeometryChanged();
  return S_OK;
}

HRESULT QORSurfacicRep::GetAttributes(Place place, Attributes& attributes) {
  const Attributes* const found = place.FindAttributes();
  if (found) attributes = *found;
  return found ? S_OK : E_FAIL;
}

HRESULT QORSurfacicRep::SetAttributes(Place place, const Attributes& attributes) {
  if (!place.set) return E_FAIL;
  Attributes* const copy = QORAllocateAttributes(attributes);
  if (!copy) return E_OUTOFMEMORY;
  if (FAILED(place.set->WithGAS() ? place.set->SetGAS(place.index, copy) : place.set->SetGAS(copy)))
    return Refuse(nullptr, copy);
  ClearDrawInformation(0, true);
  VisSGOccurrenceUpdateData change;
  change.kind = VisSGFeature_Attributes;
  change.flag1 = 1;
  VisSGOccurrenceHook::FeatureModified(*this, change);
  return S_OK;
}

void QORSurfacicRep::GeometryChanged() {
  SetInvalid();
  ClearDrawInformation(0, true);
  VisSGOccurrenceUpdateData change;
  change.kind = VisSGFeature_Geometry;
  change.parameter = 1;
  VisSGOccurrenceHook::FeatureModified(*this, change);
}

// Faces.

HRESULT QORSurfacicRep::AddGeomFace(QORGraphicPrimitive* face, Attributes* attributes) {
  return Append(*_faces, face, attributes);
}

HRESULT QORSurfacicRep::AddGeomFace(QORGraphicPrimitive* face, Attributes* attributes,
                                    const list<QORMaterialApplication>& applications,
                                    QORMappingOperator* mapping) {
  if (!Fits(*_faces, face)) return Refuse(face, attributes);
  FaceMaterials& materials = _materialsOfFaces[GeomNumberOfFaces()];
  for (const QORMaterialApplication* application : applications)
    materials.applications.push_back(*application);
  materials.mapping = QORHold(mapping);
  return Append(*_faces, face, attributes);
}

HRESULT QORSurfacicRep::AddGeomFace(QORGraphicPrimitive* face, Attributes* attributes,
                                    QORGraphicMaterial* material, QORMappingOperator* mapping) {
  QORMaterialApplication application(material, 0, VisMaterialApplication::NoLayer);
  list<QORMaterialApplication> applications;
  if (material) applications.AppendItem(&application);
  return AddGeomFace(face, attributes, applications, mapping);
}

HRESULT QORSurfacicRep::ReplaceFaceGP(int index, QOR3DFaceGP* former, QOR3DFaceGP* face) {
  return GeomFace(index) == former ? Replace({_faces.get(), index}, face) : E_FAIL;
}

QOR3DFaceGP* QORSurfacicRep::GeomFace(int index) const {
  return static_cast<QOR3DFaceGP*>(_faces->GetGP(index));
}

HRESULT QORSurfacicRep::GetGeomFaceAttribut(int index, Attributes& attributes) const {
  return GetAttributes({_faces.get(), index}, attributes);
}

HRESULT QORSurfacicRep::SetGeomFaceAttribut(int index, const Attributes& attributes) {
  return SetAttributes({_faces.get(), index}, attributes);
}

HRESULT QORSurfacicRep::GetGeomFaceMaterial(int index, QORGraphicMaterial*& material) const {
  if (material) return E_INVALIDARG;
  const auto found = _materialsOfFaces.find(index);
  if (found != _materialsOfFaces.end() && !found->second.applications.empty())
    material = found->second.applications.back().GetGraphicMaterial();
  return material ? S_OK : E_FAIL;
}

HRESULT QORSurfacicRep::GetGeomFaceMappingOperator(int index, QORMappingOperator*& mapping) const {
  if (mapping) return E_INVALIDARG;
  const auto found = _materialsOfFaces.find(index);
  if (found != _materialsOfFaces.end()) mapping = found->second.mapping.get();
  return mapping ? S_OK : E_FAIL;
}

// Edges.

HRESULT QORSurfacicRep::AddGeomEdge(QORGraphicPrimitive* edge) {
  return Append(*_edges, edge, nullptr);
}

QOR3DEdgeGP* QORSurfacicRep::GeomEdge(int index) const {
  return static_cast<QOR3DEdgeGP*>(_edges->GetGP(index));
}

HRESULT QORSurfacicRep::GetGeomEdgesAttribut(Attributes& attributes) const {
  return GetAttributes({_edges.get()}, attributes);
}

HRESULT QORSurfacicRep::SetGeomEdgesAttribut(const Attributes& attributes) {
  return SetAttributes({_edges.get()}, attributes);
}

// Isoparametric lines.

HRESULT QORSurfacicRep::AddGeomIso(QOR3DLineGP** lines, Attributes* attributes, int count) {
  Iso iso{std::unique_ptr<QORGeomGPSet>(QORGeomGPSet::Allocate(0, QORBoundaryEdge)), {}};
  iso.set->SetGAS(attributes);
  for (int i = 0; lines && i < count; ++i) {
    if (SUCCEEDED(Append(*iso.set, lines[i], nullptr))) iso.lines.push_back(lines[i]);
  }
  if (iso.lines.empty()) return E_FAIL;
  _isos.push_back(std::move(iso));
  return S_OK;
}

QORGeomGPSet* QORSurfacicRep::FindIso(int index) const {
  return index >= 0 && index < GeomNumberOfIsos() ? _isos[index].set.get() : nullptr;
}

QOR3DLineGP** QORSurfacicRep::GeomIso(int index, int* count) const {
  const QORGeomGPSet* const set = FindIso(index);
  if (count) *count = set ? set->GetSize() : 0;
  return set ? _isos[index].lines.data() : nullptr;
}

HRESULT QORSurfacicRep::GetGeomIsoAttribut(int index, Attributes& attributes) const {
  return GetAttributes({FindIso(index)}, attributes);
}

HRESULT QORSurfacicRep::SetGeomIsoAttribut(int index, const Attributes& attributes) {
  return SetAttributes({FindIso(index)}, attributes);
}

// Typed elements.

HRESULT QORSurfacicRep::AddGeomElt(QORGeomType type, QORGraphicPrimitive* gp, Attributes* attributes) {
  if (!gp || type < QORBoundaryEdge || type > QORVolumeElement) return Refuse(gp, attributes);
  if (!FindSet(type)) _elements.reset(QORGeomGPSet::Allocate(0, type)->Insert(_elements.release()));
  return Append(*FindSet(type), gp, attributes);
}

HRESULT QORSurfacicRep::ReplaceGeomElt(QORGeomType type, QORGraphicPrimitive* gp, int index) {
  return Replace({FindSet(type), index}, gp);
}

int QORSurfacicRep::GeomNumberOfElt(QORGeomType type) const {
  const QORGeomGPSet* const set = FindSet(type);
  return set ? set->GetSize() : 0;
}

QORGraphicPrimitive* QORSurfacicRep::GeomElt(QORGeomType type, int index) const {
  return Place{FindSet(type), index}.GetGP();
}

QORGraphicPrimitive* QORSurfacicRep::GeomEltByDIZId(QORGeomType type, unsigned id) const {
  const QORGeomGPSet* const set = FindSet(type);
  for (int i = 0; set && i < set->GetSize(); ++i) {
    if (set->GetGP(i) && set->GetGP(i)->GetZRWId() == id) return set->GetGP(i);
  }
  return nullptr;
}

HRESULT QORSurfacicRep::GetGeomEltAttribut(QORGeomType type, int index, Attributes& attributes) const {
  return GetAttributes({FindSet(type), index}, attributes);
}

HRESULT QORSurfacicRep::SetGeomEltAttribut(QORGeomType type, int index, const Attributes& attributes) {
  return SetAttributes({FindSet(type), index}, attributes);
}

HRESULT QORSurfacicRep::SetGeomGPSet(QORGeomGPSet* sets) {
  if (sets != _elements.get()) _elements.reset(sets);
  GeometryChanged();
  return S_OK;
}

// The common numbering.

QORGraphicPrimitive* QORSurfacicRep::GetGeomElement(int index) {
  return Locate(index).GetGP();
}

int QORSurfacicRep::GetGeomIndex(const QORGraphicPrimitive* gp) {
  int number = 0;
  for (const QORGeomGPSet* set = _faces.get(); set && gp; set = GetSetAfter(*set)) {
    for (int i = 0; i < set->GetSize(); ++i, ++number) {
      if (set->GetGP(i) == gp) return number;
    }
  }
  return -1;
}

void QORSurfacicRep::SetGeomElement(int index, QORGraphicPrimitive* gp) {
  if (FAILED(Replace(Locate(index), gp))) Refuse(gp, nullptr);
}

HRESULT QORSurfacicRep::GetGraphicAttribut(int index, Attributes& attributes) const {
  return GetAttributes(Locate(index), attributes);
}

HRESULT QORSurfacicRep::SetGraphicAttribut(int index, const Attributes& attributes) {
  return SetAttributes(Locate(index), attributes);
}

int QORSurfacicRep::GetGPDimension(int index) const {
  constexpr int OfType[] = {1, 1, 1, 0, 0, 0, 0, 0, 1, -1, 3};
  const QORGeomGPSet* const set = Locate(index).set;
  if (set == _faces.get()) return 2;
  return set && static_cast<size_t>(set->GetType()) < std::size(OfType) ? OfType[set->GetType()] : -1;
}

// Bounds and drawing.

void QORSurfacicRep::ComputeBoundingElement(int show) {
  // Nothing is known of elements alone: they are never culled.
  GeomNumberOfFaces() == 0 && _elements ? GetSphere().SetInfinite() : GetSphere().SetEmpty();
  for (int i = 0; i < GeomNumberOfFaces(); ++i) {
    const float *const center = GeomFace(i)->GetBoxCenter(), *const half = GeomFace(i)->GetBoxDimensions();
    AddBoundingElement({QORMathPointf(center), QORMathVectorf(half[0], half[1], half[2]).Norm()});
  }
  QOR3DRep::ComputeBoundingElement(show);
}

bool QORSurfacicRep::IsShown(const QORGeomGPSet& set, const QORRender& render) const {
  if (&set == _faces.get()) return render.ViewMode(QORViewFaces | QORViewOutlines);
  if (set.GetType() == QORSurfacicPoint) return render.IsAPickingRender();
  return set.GetType() > QORSurfacicPoint || render.ViewMode(QORViewEdges);
}

void QORSurfacicRep::DrawElement(QORRender& render, Place place, int number) const {
  const Attributes* const attributes = place.FindAttributes();
  if (!place.GetGP() || !render.IsDrawable(attributes ? *attributes : Attributes(), number, 0)) return;
  QORGraphicMaterial *const former = render.GetCurrentMaterial(), *own = nullptr;
  if (place.set == _faces.get() && SUCCEEDED(GetGeomFaceMaterial(place.index, own)))
    render.SetCurrentMaterial(own);
  place.GetGP()->Draw(render);
  if (own) render.SetCurrentMaterial(former);
}

void QORSurfacicRep::DrawShading(QORRender& render, int inside) {
  int decision = -1;
  if (QORSGDrawShadingOverride(this, &render, inside, &decision)) return;
  if (!(decision == -1 ? OkToDraw(render, &inside) : decision)) return;
  int first = 0;
  for (QORGeomGPSet* set = _faces.get(); set; first += set->GetSize(), set = GetSetAfter(*set)) {
    if (!IsShown(*set, render)) continue;
    for (int i = 0; i < set->GetSize(); ++i) DrawElement(render, {set, i}, first + i);
  }
  // Isos have no number, and can't be picked.
  if (!render.ViewMode(QORViewEdges) || render.IsAPickingRender()) return;
  for (const Iso& iso : _isos) {
    for (int i = 0; i < iso.set->GetSize(); ++i) DrawElement(render, {iso.set.get(), i}, first);
  }
}

// Faces show as polygons of lines.
void QORSurfacicRep::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  if (QORSGDrawPathOverride(this, &render, inside, path)) return;
  void* context = nullptr;
  if (render.DrawRepresentation(*this, inside, context)) {
    const int type = path.GetFurtive() ? QORVizFurtiveEdges : QORVizHighlightedEdges;
    const auto draw = [&](int number) {
      const Place place = Locate(number);
      const bool asPolygons = place.set == _faces.get() && !render.IsAPickingRender();
      if (asPolygons) render.SetPolygonMode(1);
      DrawElement(render, place, number);
      if (asPolygons) render.SetPolygonMode(0);
    };
    render.InheritElementType(type, 1);
    for (const int* number : path.GetSubElementList()) draw(*number);
    for (int number = 0; !path.HasSubElement() && Locate(number).set; ++number) draw(number);
    render.InheritElementType(type, 0);
  }
  render.EndDrawRepresentation(*this, context);
}
