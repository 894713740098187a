/*
 * Keeps the primitives of a body in sets: one of faces, one of edges, a linked list of typed
 * elements and, in extras made on demand, isos and levels of detail. Additions pass through
 * Append, while replacements and attributes go by a Place, which is a set and an index in it.
 * Successful changes are reported with QORTellChange. Changes of attributes and materials also
 * reach the alternate reps, which replacements and additions of primitives don't. The common
 * numbering runs through faces, edges and typed elements, but leaves out isos and levels.
 */
#include "surfacic/QORSurfacicRep.h"

#include <algorithm>
#include <cmath>

#include "base/QORSizeInBytes.h"
#include "graph/QORRepCallbackManager.h"
#include "graph/QORRepChange.h"
#include "materials/QORAddApplications.h"
#include "materials/QORMaterialApplication.h"
#include "materials/VisMaterialApplication.h"
#include "mesh/QORBodyLook.h"
#include "mesh/QORVizRenumbering.h"
#include "mesh/QORVizVertexBuffer.h"
#include "occurrence/VisSGObservableStatus.h"
#include "occurrence/VisSGOccurrenceHook.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QORPrimitiveStream.h"
#include "silhouettes/QOROutlineBuilder.h"
#include "surfacic/QORPrimitiveBounds.h"
#include "surfacic/QORSurfacicRepExtras.h"
#include "surfacic/QORVisAlternateRepManager.h"

QORImplementClass(QORSurfacicRep, QOR3DGeomRep);

namespace {

// The types only tell whether the primitives share their attributes.
QORGeomGPSet* NewSetOfFaces() {
  return QORGeomGPSet::Allocate(0, QOROtherElement);
}
QORGeomGPSet* NewSetOfLines() {
  return QORGeomGPSet::Allocate(0, QORBoundaryEdge);
}

// Whether its indices name only vertices that there are. The buffer may be filled later.
bool LiesInItsBuffer(const QORGraphicPrimitive& gp) {
  const auto* const face = QORSysDynamicCast<QOR3DFaceGP>(&gp);
  const auto* const edge = face ? nullptr : QORSysDynamicCast<QOR3DEdgeGP>(&gp);
  const QORVizVertexBuffer* const buffer = face   ? face->GetVertexBuffer()
                                           : edge ? edge->GetVertexBuffer()
                                                  : nullptr;
  // Primitives that are neither faces nor edges have no buffer to check here and pass.
  if (!buffer || !buffer->HasVertices()) return true;
  if (!face)
    return !edge->GetSize() || QORPrimitiveStream::Fits(*QORVizRenumbering::GetIndices(*edge), buffer);
  const QORViz3DFace* const indices = QORVizRenumbering::GetIndices(*face);
  // A highest index of 7 needs 8 vertices or more.
  return !indices || indices->GetNVert() == 0 || indices->GetMaxIndex() < buffer->GetNumberOfVertices();
}

// Of a face that comes without one: it must hide what lies behind it.
QORGraphicAttributeSet* AllocateFaceLook() {
  QORGraphicAttributeSet look;
  look.SetType(QORTypeSkin);
  return QORAllocateAttributes(look);
}

// What a getter with an output that must be null answers.
template <class T>
HRESULT HandOut(T* found, T*& output) {
  if (output) return E_INVALIDARG;
  // The caller gets the bare pointer without a share in the object, and null together with E_FAIL
  // when nothing was found.
  output = found;
  return found ? S_OK : E_FAIL;
}

}  // namespace

QORSurfacicRep::QORSurfacicRep() : _faces(NewSetOfFaces()), _edges(NewSetOfLines()) {}

QORSurfacicRep::~QORSurfacicRep() {
  // Sent while the sets still exist, since members are destroyed after this body. What a derived
  // class added is already gone by then.
  QORRepCallbackManager::GetQORRepCallbackManager()->DispatchQORRepCallbacks(RepEvent::QORSurfacicRepDeleted,
                                                                             this);
}

QORSurfacicRep* QORSurfacicRep::CreateRep() {
  auto* const rep = new QORSurfacicRep;
  if (rep) VisSGObservableStatus::SetObservable(*rep, 1);
  return rep;
}

unsigned QORSurfacicRep::GetSizeInBytes(int mode) {
  const size_t arrays = !_extras
                            ? 0
                            : sizeof(Extras) + _extras->isos.size() * sizeof(Extras::Iso) +
                                  _extras->sags.size() * sizeof(float) +
                                  (_extras->materials.size() + _extras->groups.GetSize()) * sizeof(void*);
  size_t owned = 0;
  // In modes 2 and 3 the primitives and buffers are left out, and only the rep and its arrays
  // count.
  if (mode != 2 && mode != 3) {
    if (_buffer) owned += _buffer->GetSizeInBytes(1);
    for (const QORGeomGPSet* const set : {_faces.get(), _edges.get(), _elements.get(), FindLevels()})
      owned += set ? set->GetSizeInBytes(1) : 0;
    for (int i = 0; i < GeomNumberOfIsos(); ++i) owned += FindIso(i)->GetSizeInBytes(1);
    // Each face bears its share of a buffer that is not the rep's.
    for (int i = -NumberOfLODs(); i < GeomNumberOfFaces(); ++i) {
      // Negative numbers stand for levels of detail: -1 is level 0 and -3 is level 2.
      const QORVizVertexBuffer* const buffer = (i < 0 ? LODFace(-i - 1) : GeomFace(i))->GetVertexBuffer();
      // A buffer of 900 bytes with a share count of 3 adds 300 for each face that uses it. The
      // rep's own buffer was counted above.
      if (buffer && buffer != _buffer.get())
        owned += buffer->GetSizeInBytes(1) / std::max(buffer->GetShareCount(), 1u);
    }
  }
  return QORSizeInBytes(mode, sizeof(QORSurfacicRep), arrays, owned,
                        [this](int m) { return QOR3DGeomRep::GetSizeInBytes(m); });
}

// What all kinds of primitives have in common.

QORSurfacicRep::OwnExtras::~OwnExtras() {
  delete Get();
}

QORSurfacicRep::Extras& QORSurfacicRep::NeedExtras() {
  // The pointer is stored with release order after the extras are built, so that a thread which
  // reads it in step finds them complete.
  if (!_extras) _extras.extras.store(new Extras, std::memory_order_release);
  return *_extras.Get();
}

QOROutlineBuilder* QORSurfacicRep::GetOutlineBuilder() {
  auto& builder = NeedExtras().outlineBuilder;
  if (!builder) builder = std::make_unique<QOROutlineBuilder>();
  return builder.get();
}

// The sets of faces and edges aren't linked to what follows them, so the first two steps are made
// by hand; after that the list's own links lead on.
QORGeomGPSet* QORSurfacicRep::GetSetAfter(const QORGeomGPSet& set) const {
  return &set == _faces.get() ? _edges.get() : &set == _edges.get() ? _elements.get() : set.GetNext();
}

// With 3 faces and 2 edges, index 4 becomes 1 after the faces and so names the second edge. A
// negative index, or one past the end, gives a place without a set.
QORSurfacicRep::Place QORSurfacicRep::Locate(int index) const {
  for (QORGeomGPSet* set = _faces.get(); set && index >= 0; set = GetSetAfter(*set)) {
    if (index < set->GetSize()) return {set, index};
    index -= set->GetSize();
  }
  return {};
}

bool QORSurfacicRep::Fits(const QORGeomGPSet& set, const QORGraphicPrimitive* gp) const {
  if (!gp || gp->IsInEdition() || !LiesInItsBuffer(*gp)) return false;
  // GeomFace, LODFace and GeomEdge cast without asking, so nothing but faces and edges may get
  // into these sets. Typed sets and isos take other classes too.
  if (&set == _faces.get() || &set == FindLevels())
    return gp->GetMetaObject()->IsAKindOf(QOR3DFaceGP::MetaObject());
  return &set != _edges.get() || gp->GetMetaObject()->IsAKindOf(QOR3DEdgeGP::MetaObject());
}

// Either the set takes both arguments or Refuse gets them, so a caller must not use them after a
// failure.
HRESULT QORSurfacicRep::Append(QORGeomGPSet& set, QORGraphicPrimitive* gp, Attributes* attributes) {
  if (!Fits(set, gp)) return Refuse(gp, attributes);
  // Edges and typed elements may stay without attributes; faces and levels may not.
  if (!attributes && (&set == _faces.get() || &set == FindLevels())) attributes = AllocateFaceLook();
  const int index = set.GetSize();
  // A set with a buffer needs one slot more. With 4 primitives the buffer moves from slot 4 to
  // slot 5, held once more because SetGP then overwrites its former slot.
  set.Resize(index + 1 + set.WithBuffer());
  // A buffer stays in the last slot.
  if (set.WithBuffer()) set.SetGP(index + 1, QORHold(set.GetGP(index)).release());
  set.SetGP(index, gp);
  // In a set with shared attributes the new ones take the place of those for all elements, so the
  // last addition decides. Null leaves them as they are.
  if (attributes) set.WithGAS() ? set.SetGAS(index, attributes) : set.SetGAS(attributes);
  if (set.WithNotStreamedGas()) set.SetGAS(index, set.GetGAS());
  return S_OK;
}

// Hands the result through, so that callers can return it directly, and reports nothing after a
// failure.
HRESULT QORSurfacicRep::ContentChanged(HRESULT result) {
  if (SUCCEEDED(result)) QORTellChange(*this, QORChange::Primitives);
  return result;
}

// Unlike Append, this doesn't pass a primitive that fails the checks to Refuse; SetGeomElement
// does that itself.
HRESULT QORSurfacicRep::Replace(Place place, QORGraphicPrimitive* gp) {
  if (!place.set || place.index >= place.set->GetSize() || !Fits(*place.set, gp)) return E_FAIL;
  return ContentChanged(place.set->SetGP(place.index, gp));
}

// The output keeps its value when there are no attributes.
HRESULT QORSurfacicRep::GetAttributes(Place place, Attributes& attributes) {
  const Attributes* const found = place.FindAttributes();
  if (found) attributes = *found;
  return found ? S_OK : E_FAIL;
}

HRESULT QORSurfacicRep::SetAttributes(Place place, const Attributes& attributes) {
  if (!place.set) return E_FAIL;
  if (Attributes* const present = place.FindAttributes()) {
    // Equal attributes count as success without a report, which spares observers needless work.
    // Otherwise they are overwritten in place, which changes the look of all elements that share
    // them.
    if (*present == attributes) return S_OK;
    *present = attributes;
  } else {
    Attributes* const copy = QORAllocateAttributes(attributes);
    if (!copy) return E_OUTOFMEMORY;
    // The copy goes to the element's own slot if the set has such slots, else to the whole set.
    if (FAILED(place.HasOwnAttributes() ? place.set->SetGAS(place.index, copy) : place.set->SetGAS(copy)))
      return Refuse(nullptr, copy);
  }
  QORTellChange(*this, QORChange::PrimitiveLooks);
  return S_OK;
}

HRESULT QORSurfacicRep::ChangeWithAlternate(auto&& change) {
  // Follows the alternates one after another, so their chain must end and not lead back. Their
  // results are dropped; only that of this rep is returned.
  for (QORSurfacicRep* twin = this; (twin = QORVisAlternateRepManager::GetAlternateRep(twin));) change(*twin);
  return change(*this);
}

// Faces.

HRESULT QORSurfacicRep::AddGeomFace(QORGraphicPrimitive* face, Attributes* attributes) {
  return ContentChanged(Append(*_faces, face, attributes));
}

HRESULT QORSurfacicRep::AddGeomFace(QORGraphicPrimitive* face, Attributes* attributes,
                                    const list<QORMaterialApplication>& applications,
                                    QORMappingOperator* mapping) {
  // Checked before the materials are stored, because they go under the number that the face is
  // about to get. A refused face would leave them to the next one.
  if (!Fits(*_faces, face)) return Refuse(face, attributes);
  if (applications.Size() != 0) QORAddApplications(applications, NeedMaterials(GeomNumberOfFaces()));
  return ContentChanged(AppendFace(face, attributes, nullptr, mapping));
}

HRESULT QORSurfacicRep::AddGeomFace(QORGraphicPrimitive* face, Attributes* attributes,
                                    QORGraphicMaterial* material, QORMappingOperator* mapping) {
  return ContentChanged(AppendFace(face, attributes, material, mapping));
}

HRESULT QORSurfacicRep::AppendFace(QORGraphicPrimitive* face, Attributes* attributes,
                                   QORGraphicMaterial* material, QORMappingOperator* mapping) {
  // Taken before the face is added, when the count is still the new face's index.
  const int index = GeomNumberOfFaces();
  if (FAILED(Append(*_faces, face, attributes))) return E_FAIL;
  if (material) NeedMaterials(index).AddMaterialApplication({material, 0, VisMaterialApplication::NoLayer});
  if (mapping) NeedMaterials(index).SetMappingOperator(mapping);
  return S_OK;
}

HRESULT QORSurfacicRep::AddListOfGeomFaces(QORGraphicPrimitive** faces, Attributes** attributes, int count,
                                           QORGraphicMaterial** materials, QORMappingOperator** mappings) {
  HRESULT result = E_FAIL;
  for (int i = 0; faces && i < count; ++i) {
    const auto of = [i](auto** array) { return array ? array[i] : nullptr; };
    // One accepted face makes the whole call a success; the others are refused singly. The change
    // is reported once, after the last.
    if (SUCCEEDED(AppendFace(faces[i], of(attributes), of(materials), of(mappings)))) result = S_OK;
  }
  return ContentChanged(result);
}

HRESULT QORSurfacicRep::ReplaceFaceGP(int index, QOR3DFaceGP* former, QOR3DFaceGP* face) {
  // The former face must still stand at that index, so a caller with an outdated number doesn't
  // replace another one.
  return GeomFace(index) == former ? Replace({_faces.get(), index}, face) : E_FAIL;
}

QOR3DFaceGP* QORSurfacicRep::GeomFace(int index) const {
  return static_cast<QOR3DFaceGP*>(_faces->GetGP(index));
}

HRESULT QORSurfacicRep::GetGeomFaceAttribut(int index, Attributes& attributes) const {
  return GetAttributes({_faces.get(), index}, attributes);
}

HRESULT QORSurfacicRep::SetGeomFaceAttribut(int index, const Attributes& attributes) {
  return ChangeWithAlternate([&](QORSurfacicRep& rep) {
    return rep.SetAttributes({rep._faces.get(), index}, attributes);
  });
}

const QORGraphicAttributeSet* QORSurfacicRep::DominantAttribute() const {
  int face = _dominantFace;
  // The weighing is done once, and only the number of the winner is kept. The attributes are read
  // anew each time, so they are the present ones of that face.
  if (face == NotComputed) {
    QORBodyLook::ColorWeights weights;
    for (int i = 0; i < GeomNumberOfFaces(); ++i) {
      if (const Attributes* const attributes = _faces->GetGAS(i))
        weights.Add(i, *attributes, GeomFace(i)->GetSphereRadius());
    }
    _dominantFace = face = weights.GetHeaviest();
  }
  return _faces->GetGAS(face);
}

// Materials of faces.

QORVisAppliedMaterial* QORSurfacicRep::FindMaterials(int face) const {
  return _extras ? _extras->groups.Find(face, FindOwnMaterials(face)) : nullptr;
}

QORVisAppliedMaterial* QORSurfacicRep::FindOwnMaterials(int face) const {
  // As an unsigned number a negative index is larger than any size, so it finds nothing. The array
  // may also be shorter than the list of faces, as it grows only to the last face that needed an
  // entry.
  return _extras && static_cast<size_t>(face) < _extras->materials.size() ? _extras->materials[face].get()
                                                                          : nullptr;
}

QORVisAppliedMaterial& QORSurfacicRep::NeedMaterials(int face) {
  auto& materials = NeedExtras().materials;
  // If face 5 is the first to need materials, the array gets six entries, five of them null.
  if (static_cast<size_t>(face) >= materials.size()) materials.resize(face + 1);
  if (!materials[face]) {
    materials[face] = std::make_unique<QORVisAppliedMaterial>();
    // Edits that a host makes directly on the materials come back to this rep through
    // MaterialsEdited.
    materials[face]->SetHolder(&MaterialsEdited, this);
  }
  return *materials[face];
}

bool QORSurfacicRep::HasGeomFaceMaterials() const {
  // An entry alone proves nothing: it may hold just a mapping operator, or have lost its material.
  const auto hasMaterial = [](const auto& own) { return own && own->GetGraphicMaterial(); };
  return _extras && (_extras->groups.HaveMaterials() || std::ranges::any_of(_extras->materials, hasMaterial));
}

// By a host that holds an application of a face, or a group.
void QORSurfacicRep::MaterialsEdited(void* body, bool areOthers) {
  auto& rep = *static_cast<QORSurfacicRep*>(body);
  // When the materials are still the same ones, observers are told and the texture coordinates
  // stay.
  if (!areOthers) return rep.NotifyObservers(VisSGGeometry_Materials);
  rep.ForgetTextureCoordinates();
  QORTellChange(rep, QORChange::PrimitiveMaterials);
}

HRESULT QORSurfacicRep::GetGeomFaceMaterial(int index, QORGraphicMaterial*& material) const {
  const QORVisAppliedMaterial* const own = FindMaterials(index);
  return HandOut(own ? own->GetGraphicMaterial() : nullptr, material);
}

HRESULT QORSurfacicRep::GetGeomFaceMaterial(int index, QORGraphicMaterial*& material,
                                            unsigned& inheritance) const {
  // Named with its class, the call can't end up in an override, so success means that
  // FindMaterials finds something on the next line.
  const HRESULT result = QORSurfacicRep::GetGeomFaceMaterial(index, material);
  if (SUCCEEDED(result)) inheritance = FindMaterials(index)->GetMaterialInheritance();
  return result;
}

HRESULT QORSurfacicRep::SetGeomFaceMaterial(int index, QORGraphicMaterial* material, unsigned inheritance) {
  // Made first, it keeps a material alive that only this face has.
  const QORMaterialApplication application(material, inheritance, VisMaterialApplication::NoLayer);
  return ChangeWithAlternate([&](QORSurfacicRep& rep) {
    // Without this check, an index past the end would make the array of materials grow for a face
    // that isn't there.
    if (!rep.GeomFace(index)) return E_FAIL;
    QORVisAppliedMaterial& own = rep.NeedMaterials(index);
    // The former applications go first, so the face ends up with just the new one. A null material
    // also takes the mapping operator away.
    own.RemoveAllMaterialApplication();
    material ? static_cast<void>(own.AddMaterialApplication(application)) : own.SetMappingOperator(nullptr);
    MaterialsEdited(&rep, true);
    return S_OK;
  });
}

HRESULT QORSurfacicRep::GetGeomFaceMappingOperator(int index, QORMappingOperator*& mapping) const {
  const QORVisAppliedMaterial* const own = FindMaterials(index);
  return HandOut(own ? own->GetMappingOperator() : nullptr, mapping);
}

HRESULT QORSurfacicRep::SetGeomFaceMappingOperator(int index, QORMappingOperator* mapping) {
  return ChangeWithAlternate([&](QORSurfacicRep& rep) {
    if (!rep.GeomFace(index)) return E_FAIL;
    rep.NeedMaterials(index).SetMappingOperator(mapping);
    QORTellChange(rep, QORChange::PrimitiveLooks);
    return S_OK;
  });
}

HRESULT QORSurfacicRep::GetGeomFaceMaterialApplication(int index,
                                                       QORMaterialApplication*& application) const {
  const QORVisAppliedMaterial* const own = FindMaterials(index);
  return HandOut(own ? own->GetMaterialApplication() : nullptr, application);
}

HRESULT QORSurfacicRep::GetGeomFaceListOfMaterialApplication(
    int index, list<QORMaterialApplication>& applications) const {
  // A list that already has entries is refused, so that its content isn't overwritten.
  if (applications.Size() != 0) return E_INVALIDARG;
  if (const QORVisAppliedMaterial* const own = FindMaterials(index))
    applications = own->GetListOfMaterialApplication();
  return applications.Size() != 0 ? S_OK : E_FAIL;
}

HRESULT QORSurfacicRep::AddGroupOfFacesWithMaterials(const QORGroupOfFacesWithMaterials* group) {
  if (!group) return E_FAIL;
  return ChangeWithAlternate([&](QORSurfacicRep& rep) {
    // Each rep gets a copy of its own, since it owns its groups and is entered as the holder of
    // their materials.
    auto copy = std::make_unique<QORGroupOfFacesWithMaterials>(group->GetName());
    copy->SetListOfFaces(group->GetListOfFaces());
    QORAddApplications(group->GetListOfMaterialApplication(), *copy);
    rep.TakeGroup(std::move(copy));
    MaterialsEdited(&rep, true);
    return S_OK;
  });
}

void QORSurfacicRep::TakeGroup(std::unique_ptr<QORGroupOfFacesWithMaterials> group) {
  NeedExtras().groups.Add(std::move(group)).GetMaterials().SetHolder(&MaterialsEdited, this);
}

unsigned QORSurfacicRep::GetNumberOfGroups() const {
  return _extras ? _extras->groups.GetSize() : 0;
}

HRESULT QORSurfacicRep::GetGroupOfFacesWithMaterials(unsigned index,
                                                     QORGroupOfFacesWithMaterials*& group) const {
  return HandOut(_extras ? _extras->groups.Get(index) : nullptr, group);
}

// Edges.

HRESULT QORSurfacicRep::AddGeomEdge(QORGraphicPrimitive* edge) {
  return ContentChanged(Append(*_edges, edge, nullptr));
}

QOR3DEdgeGP* QORSurfacicRep::GeomEdge(int index) const {
  return static_cast<QOR3DEdgeGP*>(_edges->GetGP(index));
}

HRESULT QORSurfacicRep::GetGeomEdgesAttribut(Attributes& attributes) const {
  // Edges share one look, so the set is enough to find it.
  return GetAttributes({_edges.get()}, attributes);
}

HRESULT QORSurfacicRep::SetGeomEdgesAttribut(const Attributes& attributes) {
  return ChangeWithAlternate(
      [&](QORSurfacicRep& rep) { return rep.SetAttributes({rep._edges.get()}, attributes); });
}

// Isoparametric lines.

HRESULT QORSurfacicRep::AddGeomIso(QOR3DLineGP** lines, Attributes* attributes, int count) {
  Extras::Iso iso{std::unique_ptr<QORGeomGPSet>(NewSetOfLines()), {}};
  // The set takes the attributes even before a line is accepted. If none is, both go away
  // together.
  iso.set->SetGAS(attributes);
  for (int i = 0; lines && i < count; ++i) {
    // Lines are noted twice in the same order: in the set, which holds them, and in the array of
    // typed pointers that GeomIso hands out.
    if (SUCCEEDED(Append(*iso.set, lines[i], nullptr))) iso.lines.push_back(lines[i]);
  }
  if (iso.lines.empty()) return E_FAIL;
  NeedExtras().isos.push_back(std::move(iso));
  return ContentChanged();
}

int QORSurfacicRep::GeomNumberOfIsos() const {
  return _extras ? static_cast<int>(_extras->isos.size()) : 0;
}

QORGeomGPSet* QORSurfacicRep::FindIso(int index) const {
  return index >= 0 && index < GeomNumberOfIsos() ? _extras->isos[index].set.get() : nullptr;
}

QOR3DLineGP** QORSurfacicRep::GeomIso(int index, int* count) const {
  const QORGeomGPSet* const set = FindIso(index);
  // An unknown iso gives a count of 0 along with null, so a loop over the lines needs no further
  // check.
  if (count) *count = set ? set->GetSize() : 0;
  return set ? _extras->isos[index].lines.data() : nullptr;
}

HRESULT QORSurfacicRep::GetGeomIsoAttribut(int index, Attributes& attributes) const {
  return GetAttributes({FindIso(index)}, attributes);
}

HRESULT QORSurfacicRep::SetGeomIsoAttribut(int index, const Attributes& attributes) {
  return ChangeWithAlternate(
      [&](QORSurfacicRep& rep) { return rep.SetAttributes({rep.FindIso(index)}, attributes); });
}

// Typed elements.

HRESULT QORSurfacicRep::AppendElement(QORGeomType type, QORGraphicPrimitive* gp, Attributes* attributes) {
  // Checked before a set is made, so that a wrong type doesn't leave an empty one in the list.
  if (!gp || gp->IsInEdition() || type < QORBoundaryEdge || type > QORVolumeElement)
    return Refuse(gp, attributes);
  // The list is released because Insert takes it over and returns the new head.
  if (!FindSet(type)) _elements.reset(QORGeomGPSet::Allocate(0, type)->Insert(_elements.release()));
  return Append(*FindSet(type), gp, attributes);
}

HRESULT QORSurfacicRep::AddGeomElt(QORGeomType type, QORGraphicPrimitive* gp, Attributes* attributes) {
  return ContentChanged(AppendElement(type, gp, attributes));
}

HRESULT QORSurfacicRep::AddListOfGeomElts(QORGeomType type, QORGraphicPrimitive** gps,
                                          Attributes** attributes, int count) {
  HRESULT result = E_FAIL;
  for (int i = 0; gps && i < count; ++i) {
    if (SUCCEEDED(AppendElement(type, gps[i], attributes ? attributes[i] : nullptr))) result = S_OK;
  }
  return ContentChanged(result);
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
  // Goes through the elements in order and returns the first with this id; empty slots are passed
  // over.
  for (int i = 0; set && i < set->GetSize(); ++i) {
    if (set->GetGP(i) && set->GetGP(i)->GetZRWId() == id) return set->GetGP(i);
  }
  return nullptr;
}

HRESULT QORSurfacicRep::GetGeomEltAttribut(QORGeomType type, int index, Attributes& attributes) const {
  return GetAttributes({FindSet(type), index}, attributes);
}

HRESULT QORSurfacicRep::SetGeomEltAttribut(QORGeomType type, int index, const Attributes& attributes) {
  return ChangeWithAlternate([&](QORSurfacicRep& rep) {
    return rep.SetAttributes({rep.FindSet(type), index}, attributes);
  });
}

HRESULT QORSurfacicRep::SetGeomGPSet(QORGeomGPSet* sets) {
  // The former head may stand in the new list, after an insertion before it.
  for (const QORGeomGPSet* set = sets; set; set = set->GetNext()) {
    if (set == _elements.get()) _elements.release();
  }
  // Deletes the former head if it isn't in the new list. Whoever keeps sets that followed it has
  // to unlink them first, as QORSetOwnLooks does.
  _elements.reset(sets);
  return ContentChanged();
}

// Levels of detail.

QORGeomGPSet* QORSurfacicRep::FindLevels() const {
  return _extras ? _extras->levels.get() : nullptr;
}

HRESULT QORSurfacicRep::AddLOD(QOR3DFaceGP* face, Attributes* attributes, float sag) {
  // A sag that is negative, infinite or NaN is refused together with its face.
  if (!std::isfinite(sag) || sag < 0) return Refuse(face, attributes);
  // The set must be in its place before Append, which recognizes levels by comparing with
  // FindLevels.
  if (!FindLevels()) NeedExtras().levels.reset(NewSetOfFaces());
  if (FAILED(Append(*FindLevels(), face, attributes))) return E_FAIL;
  // Sags run parallel to the faces of the set and also give the number of levels, so one is added
  // only after its face was accepted.
  _extras->sags.push_back(sag);
  return ContentChanged();
}

HRESULT QORSurfacicRep::ReplaceLOD(int level, QOR3DFaceGP* former, QOR3DFaceGP* face) {
  return LODFace(level) == former ? Replace({FindLevels(), level}, face) : E_FAIL;
}

int QORSurfacicRep::NumberOfLODs() const {
  return _extras ? static_cast<int>(_extras->sags.size()) : 0;
}

QOR3DFaceGP* QORSurfacicRep::LODFace(int level) const {
  return static_cast<QOR3DFaceGP*>(Place{FindLevels(), level}.GetGP());
}

float QORSurfacicRep::LODSag(int level) const {
  // An unknown level answers 0, which is also a valid sag; NumberOfLODs tells them apart.
  return level >= 0 && level < NumberOfLODs() ? _extras->sags[level] : 0;
}

HRESULT QORSurfacicRep::GetLODFaceAttribut(int level, Attributes& attributes) const {
  return GetAttributes({FindLevels(), level}, attributes);
}

HRESULT QORSurfacicRep::SetLODFaceAttribut(int level, const Attributes& attributes) {
  return ChangeWithAlternate([&](QORSurfacicRep& rep) {
    return rep.SetAttributes({rep.FindLevels(), level}, attributes);
  });
}

// The common numbering.

QORGraphicPrimitive* QORSurfacicRep::GetGeomElement(int index) {
  return Locate(index).GetGP();
}

int QORSurfacicRep::GetGeomIndex(const QORGraphicPrimitive* gp) {
  if (!gp) return -1;
  // Most callers go through the primitives. One that is shared may have a lower number as well.
  thread_local int last = 0;
  // After 7 was found, 7 and 8 are tried first. The number is kept for the thread and not for the
  // rep, so it may come from another body and is checked against this one.
  for (const int likely : {last, last + 1}) {
    if (gp->GetShareCount() == 1 && Locate(likely).GetGP() == gp) return last = likely;
  }
  int number = 0;
  // Counts through all sets in the common order, so the result is the lowest number the primitive
  // has.
  for (const QORGeomGPSet* set = _faces.get(); set; set = GetSetAfter(*set)) {
    for (int i = 0; i < set->GetSize(); ++i, ++number) {
      if (set->GetGP(i) == gp) return last = number;
    }
  }
  return -1;
}

void QORSurfacicRep::SetGeomElement(int index, QORGraphicPrimitive* gp) {
  // Nobody learns of a failure here, so a primitive that wasn't taken goes to Refuse.
  if (FAILED(Replace(Locate(index), gp))) Refuse(gp, nullptr);
}

HRESULT QORSurfacicRep::GetGraphicAttribut(int index, Attributes& attributes) const {
  return GetAttributes(Locate(index), attributes);
}

HRESULT QORSurfacicRep::SetGraphicAttribut(int index, const Attributes& attributes) {
  return ChangeWithAlternate(
      [&](QORSurfacicRep& rep) { return rep.SetAttributes(rep.Locate(index), attributes); });
}

int QORSurfacicRep::GetGPDimension(int index) const {
  // Indexed by the number of the type. The answer is -1 for a type past the end and for an index
  // without an element.
  constexpr int OfType[] = {1, 1, 1, 0, 0, 0, 0, 0, 1, -1, 3};
  const QORGeomGPSet* const set = Locate(index).set;
  // The set of faces bears the type QOROtherElement, so it has to be caught before the table is
  // asked.
  if (set == _faces.get()) return 2;
  return set && static_cast<size_t>(set->GetType()) < std::size(OfType) ? OfType[set->GetType()] : -1;
}

// Bounds.

void QORSurfacicRep::ComputeBoundingElement(int show) {
  // Bounds from an earlier call would otherwise stay in, even if the body has become smaller.
  ResetBoundingElement();
  QORPrimitiveBounds all;
  const auto add = [&all](const QORGeomGPSet* set) {
    for (int i = 0; set && i < set->GetSize(); ++i) all.Add(set->GetGP(i));
  };
  for (const QORGeomGPSet* set = _faces.get(); set; set = GetSetAfter(*set)) add(set);
  // Isos and levels are outside the common numbering and so have to be added separately. A set
  // that doesn't exist adds nothing.
  for (int i = 0; i < GeomNumberOfIsos(); ++i) add(FindIso(i));
  add(FindLevels());
  // The alternate's bounds are joined in, so the result covers both reps.
  if (QORSurfacicRep* const twin = QORVisAlternateRepManager::GetAlternateRep(this))
    all.Add(twin->GetBoundsOf(QORContent::Whole));
  AddBoundingElement(all.Get());
  QOR3DRep::ComputeBoundingElement(show);
}
