/*
 * Builds a light copy of a body's tessellation and later has it replaced by the full rep.
 * BuildFrom copies the settings of the source, then Builder gathers primitives and their
 * attributes type by type and turns each batch into one set; CommitSwitch fills the proxy from
 * levels and sets that come ready-made. In allocation mode 0 the sets and levels do not own their
 * primitives, so _held keeps them alive. SwitchToFull goes through the file rep above or through
 * the body source.
 */
#include "surfacic/QORVizSurfacicRepProxy.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <new>

#include "Engine/VisSGTypes.h"
#include "base/QORVizMetaClass.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "format/BodySource.h"
#include "format/QORQMVRep.h"
#include "materials/QORAddApplications.h"
#include "mesh/QORBodyLook.h"
#include "mesh/QORViz3DLine.h"
#include "mesh/QORVizExtendedPrimitiveSetWithMaterial.h"
#include "mesh/QORVizRenumbering.h"
#include "mesh/QORVizSimplePrimitiveSet.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QORPrimitiveStream.h"
#include "surfacic/QOR3DGeomRep.h"

QORImplementClass(QORVizSurfacicRepProxy, QORVizVertexBufferRep);

using Proxy = QORVizSurfacicRepProxy;

namespace {

// For a set to take over.
template <class T>
T* ToArray(const std::vector<T>& items) {
  // Room for at least one item, so that null can only mean that memory ran out: malloc(0) may
  // answer null as well.
  auto* const array = static_cast<T*>(std::malloc(std::max<size_t>(items.size(), 1) * sizeof(T)));
  if (!array) throw std::bad_alloc();
  std::ranges::copy(items, array);
  return array;
}

// The copy names its buffer itself, so that its indices still find the right vertices among faces
// that use the proxy's buffer.
QORViz3DFace* CopyWithBuffer(const QORViz3DFace& face, const QORVizVertexBuffer* buffer) {
  using View = QORViz3DFaceView;
  View view;
  face.GetView(view);
  return new QORViz3DFace(view.indices[View::Triangles], view.count[View::Triangles],
                          view.indices[View::Strips], view.count[View::Strips], view.lengths[View::Strips],
                          view.indices[View::Fans], view.count[View::Fans], view.lengths[View::Fans],
                          view.indexType, view.normal, view.packed, 1, buffer);
}

// Without points for one that is never drawn.
QORViz3DLine* ToLine(const QOR3DEdgeGP& edge) {
  const QORVizVertexBuffer* const buffer = edge.GetVertexBuffer();
  const float* const positions = buffer ? buffer->GetVerticesReadOnly() : nullptr;
  const QORViz3DEdge* const indices = QORVizRenumbering::GetIndices(edge);
  // Stays empty for a seam, for an edge without positions or indices, and for indices that do not
  // fit the buffer. The line then has 0 points but still fills its place in the set.
  std::vector<unsigned> vertices;
  if (positions && indices && !edge.IsSeam() && QORPrimitiveStream::Fits(*indices, buffer))
    QORVizRenumbering::CollectVertices(edge, vertices);
  std::vector<float> points;
  // Three floats a vertex: vertex 5 is read from positions[15] to positions[17].
  for (const size_t vertex : vertices)
    points.insert(points.end(), positions + 3 * vertex, positions + 3 * vertex + 3);
  return new QORViz3DLine(points.data(), static_cast<unsigned>(vertices.size()), QORLineOpen, 1, 0);
}

}  // namespace

// Works in batches: Collect lengthens _primitives and _looks together, and AddSet makes a set of
// them and empties both for the next type. A batch that is not turned into a set would run into
// the following one.
class Proxy::Builder {
 public:
  Builder(Proxy& proxy, QOR3DGeomRep& source) : _proxy(proxy), _source(source) {}

  void Build() {
    AddLevels();
    AddFaces();
    Attributes look;
    // E_FAIL stores empty attributes for each edge, since they share the one look that the set
    // below gets.
    for (int i = 0; i < _source.GeomNumberOfEdges(); ++i) Collect(_source.GeomEdge(i), E_FAIL, look);
    // `look` goes in by reference, so the set sees what GetGeomEdgesAttribut wrote, whichever
    // argument is evaluated first.
    AddSimpleSet(QORVizEdge, _source.GetGeomEdgesAttribut(look), look);
    for (int type = QORBoundaryEdge; type <= QOROtherElement; ++type)
      AddElements(static_cast<QORGeomType>(type));
    if (_source.IsSurfacic()) AddIsos();
  }

 private:
  // With a reference. What lies in another buffer than the proxy's brings its vertices along.
  QORVizPrimitive* Take(QORGraphicPrimitive* gp) const {
    int isNew = 0;
    QORVizPrimitive* const primitive = gp ? gp->GetVizPrimitive(isNew) : nullptr;
    // A primitive made for this call is handed on as it is; one that gp keeps needs a copy or a
    // further reference.
    if (!primitive || isNew) return primitive;
    const auto* const face = QORSysDynamicCast<QOR3DFaceGP>(gp);
    if (face && face->GetVertexBuffer() != _proxy.GetVertexBuffer())
      return CopyWithBuffer(static_cast<QORViz3DFace&>(*primitive), face->GetVertexBuffer());
    const auto* const edge = QORSysDynamicCast<QOR3DEdgeGP>(gp);
    // Unlike a face, an edge without a buffer goes this way even when the proxy has none either;
    // its line has no points.
    if (edge && (!edge->GetVertexBuffer() || edge->GetVertexBuffer() != _proxy.GetVertexBuffer()))
      return ToLine(*edge);
    if (!_proxy.GetAllocMode()) return QORHold(primitive).release();
    QORVizPrimitive* const copy = primitive->Duplicate();
    // The seam flag is taken from the graphic edge. Where the edge is shared instead of copied, it
    // is left as it is.
    if (edge && copy) static_cast<QORViz3DEdge*>(copy)->SetSeam(edge->IsSeam());
    return copy;
  }

  void AddLevels() {
    _proxy.SetSag(_source.GeomSag());
    for (int i = 0; i < _source.NumberOfLODs(); ++i) {
      Attributes look;
      _source.GetLODFaceAttribut(i, look);
      auto* const face = static_cast<QORViz3DFace*>(Take(_source.LODFace(i)));
      // In mode 0 the level does not own its face, so the reference from Take goes to _held;
      // otherwise nobody would drop it.
      if (!_proxy.GetAllocMode()) _proxy._held.emplace_back(face);
      _proxy.AddLOD(face, _source.LODSag(i), look);
    }
  }

  void Collect(QORGraphicPrimitive* gp, HRESULT hasLook, const Attributes& look) {
    // A null primitive is stored too, so that place i still means element i of the source, on
    // which the materials of faces rely.
    _primitives.push_back(Take(gp));
    _looks.push_back(SUCCEEDED(hasLook) ? look : Attributes());
  }
  unsigned GetCount() const { return static_cast<unsigned>(_primitives.size()); }

  // Of all that was collected.
  void AddSet(QORVizPrimitiveSet* set) {
    // Take brought a reference of its own for each primitive, which is given up once the set is
    // made. In mode 0 _held takes charge of the one that the set does not look after.
    set->SetAllocMode(_proxy.GetAllocMode());
    for (QORVizPrimitive* const primitive : _primitives) {
      if (!primitive) continue;
      primitive->Release();
      if (!_proxy.GetAllocMode()) _proxy._held.emplace_back(primitive);
    }
    _proxy.AddSet(set);
    _primitives.clear(), _looks.clear();
  }
  void AddSimpleSet(QORVizGeomType type, HRESULT hasLook, const Attributes& look) {
    if (GetCount() == 0) return;
    AddSet(new QORVizSimplePrimitiveSet(GetCount(), ToArray(_primitives),
                                        SUCCEEDED(hasLook) ? &look : nullptr, type, 0));
  }
  void AddExtendedSet(QORVizGeomType type) {
    if (GetCount() == 0) return;
    AddSet(new QORVizExtendedPrimitiveSet(GetCount(), ToArray(_primitives), ToArray(_looks), type, 0));
  }

  void AddFaces() {
    Attributes look;
    for (int i = 0; i < _source.GeomNumberOfFaces(); ++i)
      Collect(_source.GeomFace(i), _source.GetGeomFaceAttribut(i, look), look);
    // The set with materials is needed only where the source has materials on faces or groups; an
    // empty batch makes no set at all.
    if (GetCount() == 0 || (!_source.HasGeomFaceMaterials() && _source.GetNumberOfGroups() == 0))
      return AddExtendedSet(QORVizFace);
    // One list for each place, gaps included, so that lists, looks and primitives are found by the
    // same number.
    auto* const applications = new list<QORMaterialApplication>[GetCount()];
    for (unsigned i = 0; i < GetCount(); ++i)
      _source.GetGeomFaceListOfMaterialApplication(static_cast<int>(i), applications[i]);
    std::vector<QORGroupOfFacesWithMaterials*> groups(_source.GetNumberOfGroups());
    for (unsigned i = 0; i < groups.size(); ++i) _source.GetGroupOfFacesWithMaterials(i, groups[i]);
    AddSet(new QORVizExtendedPrimitiveSetWithMaterial(GetCount(), ToArray(_primitives), ToArray(_looks),
                                                      applications, _source.GetNumberOfGroups(),
                                                      ToArray(groups), QORVizFace));
  }

  // What an element without attributes looks like: an edge takes its colour from others.
  Attributes GetUsualLook(QORVizGeomType type) const {
    if (QORBodyLook::IsPointType(type)) return QORBodyLook::PlainPointLook;
    if (!QORBodyLook::IsEdgeType(type) && type != QORVizWireEdge) return {};
    Attributes plain;
    const bool hasPlain = SUCCEEDED(_source.GetGeomEdgesAttribut(plain));
    return QORBodyLook::GetEdgeLook(nullptr, QORVizEdge, 0, hasPlain ? &plain : nullptr, nullptr).attributes;
  }

  // One look is kept for all edges or points of a type where they share it.
  void AddElements(QORGeomType number) {
    const auto type = static_cast<QORVizGeomType>(number);
    const Attributes none = GetUsualLook(type);
    Attributes look;
    for (int i = 0; i < _source.GeomNumberOfElt(number); ++i) {
      const bool hasLook = SUCCEEDED(_source.GetGeomEltAttribut(number, i, look));
      Collect(_source.GeomElt(number, i), S_OK, hasLook ? look : none);
    }
    // Looks for two neighbours that differ: A A B finds one and gets an extended set with three
    // looks, A A A finds none and gets a simple set with A. An empty batch counts as alike.
    const bool areAlike = std::ranges::adjacent_find(_looks, std::not_equal_to()) == _looks.end();
    if (number >= QORFreePoint || !areAlike) return AddExtendedSet(type);
    // Without elements there is no first look to read, and AddSimpleSet returns at once.
    if (GetCount() != 0) look = _looks[0];
    AddSimpleSet(type, S_OK, look);
  }

  void AddIsos() {
    Attributes look;
    for (int i = 0, count = 0; i < _source.GeomNumberOfIsos(); ++i) {
      // The lines of an iso share its attributes and are put in a row: after an iso of 3 lines,
      // the next one starts at place 3.
      QOR3DLineGP** const lines = _source.GeomIso(i, &count);
      for (int k = 0; k < count; ++k) Collect(lines[k], _source.GetGeomIsoAttribut(i, look), look);
    }
    AddExtendedSet(QORVizIsopar);
  }

  Proxy& _proxy;
  QOR3DGeomRep& _source;
  std::vector<QORVizPrimitive*> _primitives;  // one reference each
  std::vector<Attributes> _looks;
};

Proxy* Proxy::CreateRep() {
  auto* const rep = new Proxy;
  if (rep) vImplDrawableUtils::MarkRepAsObservableAndCreateDrawInfo(*rep);
  return rep;
}

void Proxy::BuildFrom(QOR3DGeomRep* source, int allocMode) {
  if (!source || GetNbSets() != 0 || NumberOfLODs() != 0) return;
  // Mode and buffer come before the Builder, which compares them with each primitive to choose
  // between sharing, copying and bringing vertices along.
  SetAllocMode(allocMode);
  SetVertexBuffer(source->GetVertexBuffer());
  SetBoundingElement(source->GetBoundingElement());
  SetGraphicAttributeSet(source->GetRepGAS());
  QORAddApplications(source->GetListOfMaterialApplication(), *this);
  unsigned inheritance = source->GetInheritanceMode();
  SetAttribute(VisAttributeID_RepValue, VisDataType_UInt32, &inheritance);
  SetLayerNumber(source->GetLayerNumber());
  SetNamingContext(source->GetNamingContext());
  SetDIZId(source->GetDIZId());
  SetIsValidTC(source->GetIsValidTC());
  SetScale(source->GeomScale());
  Builder(*this, *source).Build();
  ClearDrawInformation();
}

void Proxy::CommitSwitch(_TemporarySwitchData* data) {
  if (!data) return;
  // Levels are filled from the last missing one down to the first. With 5 levels and 2 from
  // GetNbLODsUnStreamed, `missing` is 3, and faces 0, 1 and 2 go to levels 2, 1 and 0.
  const unsigned missing = NumberOfLODs() - GetNbLODsUnStreamed();
  for (unsigned i = 0; i < data->lodCount; ++i) {
    // The holder comes before the test, so that a face for which no level is missing is released.
    QORHolder<QORViz3DFace> face(data->lodFaces[i]);
    if (i >= missing) continue;
    SetLevel(missing - i - 1, face.get(), data->lodAttributes[i]);
    if (GetAllocMode())
      face.release();
    else
      _held.emplace_back(face.release());
  }
  for (unsigned i = 0; i < data->setCount; ++i) AddSet(data->sets[i]);
  // The temporary holder drops the reference that came with the data after the proxy has taken the
  // buffer. The check of texture coordinates further down has to follow, as it asks the new
  // buffer.
  if (data->vertexBuffer) SetVertexBuffer(QORHolder<QORVizVertexBuffer>(data->vertexBuffer).get());
  SetRepPosInStreamer(data->repPosition);
  if (GetVertexBuffer() && GetVertexBuffer()->TCsHaveBeenUpdated()) SetIsValidTC(0);
  ClearDrawInformation();
}

QORQMVRep* Proxy::GetQMVRep() const {
  return QORQMVRep::FindAbove(*this);
}

void Proxy::SwitchTo(QORVizSemanticLevel level) {
  if (QORQMVRep* const file = GetQMVRep()) file->SwitchTo(level);
}

QORRep* Proxy::SwitchToFull() {
  QORQMVRep* const file = GetQMVRep();
  // The copy of the pointer and the weak reference are taken first, because a switch may end this
  // proxy and _source with it.
  const std::shared_ptr<BodySource> source = _source;
  const QORRep_WR self(this);
  // The file rep does the work if it has the same source or the proxy knows none; otherwise the
  // source replaces its proxies itself.
  if (file && (!source || file->GetSource() == source))
    file->SwitchToFull();
  else if (source)
    source->ReplaceProxies();
  else
    return nullptr;
  return self.GiveRep();
}

// It renumbers the corners of flat faces, which may be those of the source.
HRESULT Proxy::Explode() {
  // In the copying mode the indices are the proxy's own already, and after an explosion they have
  // been replaced, so neither case needs duplicates.
  QORVizPrimitiveSet* const faces = GetAllocMode() || IsExploded() ? nullptr : GetSet(QORVizFace);
  for (unsigned i = 0; faces && GetVertexBuffer() && i < faces->GetNumberOfPrimitives(); ++i) {
    if (QORVizPrimitive* const face = faces->GetPrimitive(i))
      faces->SetPrimitive(i, _held.emplace_back(face->Duplicate()).get());
  }
  return QORVizVertexBufferRep::Explode();
}

unsigned Proxy::GetSizeInBytes(int mode) {
  // Mode 3 counts the object alone, 0 and 2 leave it out, and the others add it. With 10 held
  // primitives and 8-byte pointers, _held adds 80 bytes in modes 0 and 2.
  if (mode == 3) return sizeof *this;
  const size_t own = _held.size() * sizeof(void*) + (mode == 0 || mode == 2 ? 0 : sizeof *this);
  return QORVizVertexBufferRep::GetSizeInBytes(mode == 2 ? 2 : 0) + static_cast<unsigned>(own);
}

vDrawInformation* Proxy::GetDrawInformation() {
  return vImplDrawableUtils::NeedDrawInformation(*this);
}
