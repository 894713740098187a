/*
 * Turns bodies and wires of UV primitives into reps of standard graphic primitives, and answers
 * questions about them: how many primitives of each type they hold, and which measurable shape
 * lies at an index. A body goes through SurfacicMaker, which refines it and makes the faces before
 * the edges, because an edge looks up the faces it bounds. A wire goes through ToMonoWireRep.
 * Listing and replacing are both built on the same conversion, whose result belongs to the caller.
 */
#include "surfacic/QORVizUVRepConversion.h"

#include <unordered_map>
#include <vector>

#include "Math/QORMathPlane.h"
#include "System/QORNewOrThrow.h"
#include "graph/QORSceneWalk.h"
#include "iterators/QORVizMeasurableIterator.h"
#include "materials/QORAddApplications.h"
#include "materials/QORVisAppliedMaterial.h"
#include "mesh/QORVizArrays.h"
#include "mesh/QORVizIndexed3DMarker.h"
#include "mesh/QORVizRefinementLevel.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "primitives/QORMadePrimitives.h"
#include "reps/QORReplaceReps.h"
#include "sections/QORVisMeasurableGP.h"
#include "surfacic/QORMonoWireRep.h"
#include "surfacic/QORSurfacicRep.h"
#include "surfacic/QORUVGeometry.h"
#include "surfacic/QORVizMonoWireRep.h"
#include "surfacic/QORVizUV3DRep.h"

namespace {

// Bodies and wires are both refined to this level, whatever their own sag; the sag set on the
// result is still that of the source.
constexpr unsigned Level = 7;

// Tries the canonical shapes one by one and stores the first that fits. Callers ignore the result:
// a primitive without such a shape is still added, only with nothing set to measure.
HRESULT SetMeasurableGeometry(QORVizPrimitive& source, QORGraphicPrimitive* gp) {
  const QORHolder<QORUVGeometry> shape(source.GetGeometry());
  QORMathPoint origin;
  QORMathDirection u, v, axis;
  // The axis system is needed before any shape is tried, so one that cannot give it is refused,
  // even a sphere, which uses only the origin.
  if (!shape || FAILED(shape->GetAxisSystem(origin, u, v, axis))) return E_FAIL;
  QORVisMeasurableGP measurable(gp);
  if (const QORHolder<QORUVCylinder> cylinder{shape->GetCylinder()})
    return measurable.SetCylinder(origin, axis, cylinder->GetRadius());
  if (const QORHolder<QORUVCone> cone{shape->GetCone()})
    return measurable.SetCone(origin, axis, cone->GetRadius());
  if (const QORHolder<QORUVCircle> circle{shape->GetCircle()})
    return measurable.SetCircle(origin, axis, circle->GetRadius());
  if (const QORHolder<QORUVPlane> plane{shape->GetPlane()}) return measurable.SetPlane({origin, axis});
  if (const QORHolder<QORUVSphere> sphere{shape->GetSphere()})
    return measurable.SetSphere(origin, sphere->GetRadius());
  if (const QORHolder<QORUVTore> torus{shape->GetTore()})
    return measurable.SetTorus(origin, axis, torus->GetMajorRadius(), torus->GetMinorRadius());
  return E_FAIL;
}

void CopyLook(QOR3DRep& from, QOR3DGeomRep& to, float sag) {
  to.SetGraphicAttributeSet(from.GetRepGAS());
  to.SetInheritanceMode(from.GetInheritanceMode());
  to.SetZRWId(from.GetZRWId());
  to.SetGeomSag(sag);
  QORAddApplications(from.GetListOfMaterialApplication(), to);
  // Taken from the source, not computed from the refined points.
  to.SetBoundingElement(from.GetBoundingElement());
}

// Makes one standard rep from one body, then is done: Make fills the refined level, and the other
// methods read it and add to _body.
class SurfacicMaker {
 public:
  explicit SurfacicMaker(QORVizUV3DRep& source) : _source(source) {}
  QORRep* Make();

 private:
  // With the primitive of each place that has one, its refined form or null, and its attributes.
  void ForEach(QORVizGeomType type, auto&& action) const {
    QORVizPrimitiveSet* const set = _source.GetSet(type);
    // Two counters run here, because the refined level is numbered without the empty places. With
    // places A, null, B, the second call gets B with number 1 but place 2. Attributes and
    // materials go by place, refined primitives by number.
    for (unsigned i = 0, number = 0; set && i < set->GetNumberOfPrimitives(); ++i) {
      const QORGraphicAttributeSet* const look = set->GetGraphicAttributeSet(i);
      if (set->GetPrimitive(i))
        action(*set->GetPrimitive(i), _level.GetPrimitive(type, number++), look ? *look : _source.GetRepGAS(),
               i);
    }
  }
  void AddFaces();
  void AddElements(QORVizGeomType type);
  QORGraphicPrimitive* MakeEdge(QORViz3DEdge& edge) const;

  QORVizUV3DRep& _source;
  QORVizRefinementLevel _level;
  // Held here until Make releases it, so that an exception on the way does not leak it.
  QORHolder<QORSurfacicRep> _body;
  // The keys are the faces of the refined level, not the copies given to the graphic primitives,
  // since the edges of that level are matched by these addresses.
  std::unordered_map<const QORViz3DFace*, QOR3DFaceGP*> _faces;
};

void SurfacicMaker::AddFaces() {
  QORVizPrimitiveSet* const set = _source.GetSet(QORVizFace);
  _faces.reserve(_level.GetNbFaces());
  ForEach(QORVizFace,
          [&](QORVizPrimitive& coarse, QORVizPrimitive* refined, const auto& look, unsigned place) {
            // A face that was not refined is left out, whereas the other elements fall back to
            // their coarse form.
            if (!refined) return;
            const auto& face = static_cast<QORViz3DFace&>(*refined);
            auto* const copy = QORNewOrThrow<QORViz3DFace>(face);
            auto* const gp = QORNewOrThrow<QOR3DFaceGP>(_level.GetVertexBuffer(), copy);
            // The shape comes from the coarse face; the refined one serves only for the mesh.
            SetMeasurableGeometry(coarse, gp);
            const QORVisAppliedMaterial* const materials = set->GetVisAppliedMaterial(place);
            const HRESULT result = materials ? _body->AddGeomFace(gp, QORAllocateAttributes(look),
                                                                  materials->GetListOfMaterialApplication(),
                                                                  materials->GetMappingOperator())
                                             : _body->AddGeomFace(gp, QORAllocateAttributes(look));
            // Only faces that the body accepted are entered, so no edge is tied to a refused one.
            if (SUCCEEDED(result)) _faces[&face] = gp;
          });
  for (unsigned i = 0; set && i < set->GetNumberOfGroups(); ++i)
    _body->AddGroupOfFacesWithMaterials(set->GetGroupOfFacesWithMaterials(i));
}

// A line of its own, where it bounds no face.
QORGraphicPrimitive* SurfacicMaker::MakeEdge(QORViz3DEdge& edge) const {
  const QORVizVertexBuffer* const buffer = _level.GetVertexBuffer();
  // Null makes AddElements skip the edge.
  if (!buffer || !buffer->GetVerticesReadOnly()) return nullptr;
  const void* indices;
  unsigned count, type;
  edge.GetReadOnly(indices, count, type, 0);
  std::vector<int> offsets;
  for (unsigned i = 0; i < count; ++i)
    offsets.push_back(QORVizIndices::FromStored(QORVizIndices::Get(indices, type, i), edge.IsPacked(), true));
  QORViz3DFace *first = nullptr, *second = nullptr;
  edge.GetAdjacentFaces(first, second);
  // The first neighbour decides: if it was added, the edge is tied to it, and to the second one if
  // that was added too. A null neighbour is never a key, so the same test covers edges with one
  // face or none.
  if (_faces.contains(first)) {
    QOR3DFaceGP* const other = _faces.contains(second) ? _faces.at(second) : nullptr;
    auto* const gp =
        QORNewOrThrow<QOR3DEdgeGP>(_faces.at(first), other, offsets.data(), static_cast<int>(count));
    gp->SetSeam(edge.IsSeam());
    return gp;
  }
  return QORMakePrimitive(edge, _level.GetVertexBuffer()).release();
}

void SurfacicMaker::AddElements(QORVizGeomType type) {
  ForEach(type, [&](QORVizPrimitive& coarse, QORVizPrimitive* refined, const auto& look, unsigned) {
    // The cast gives null for a primitive that is no edge and also for a missing refined form; the
    // latter is then made from the coarse primitive.
    auto* const edge = dynamic_cast<QORViz3DEdge*>(refined);
    QORGraphicPrimitive* const gp =
        edge ? MakeEdge(*edge)
             : QORMakePrimitive(refined ? *refined : coarse, _source.GetVertexBuffer()).release();
    if (!gp) return;
    SetMeasurableGeometry(coarse, gp);
    // Only a line can go in as an isoparametric; anything else made from one is added as another
    // element below.
    if (auto* line = type == QORVizIsopar ? QORSysDynamicCast<QOR3DLineGP>(gp) : nullptr) {
      _body->AddGeomIso(&line, QORAllocateAttributes(look), 1);
    } else if (type == QORVizEdge && QORSysDynamicCast<QOR3DEdgeGP>(gp)) {
      _body->AddGeomEdge(gp);
      _body->SetGeomEdgesAttribut(look);
    } else {
      // An edge that came out as a plain line counts as a boundary edge. The last cast relies on
      // both enumerations giving the remaining types the same numbers.
      const QORGeomType as = type == QORVizEdge     ? QORBoundaryEdge
                             : type == QORVizIsopar ? QOROtherElement
                                                    : static_cast<QORGeomType>(type);
      _body->AddGeomElt(as, gp, QORAllocateAttributes(look));
    }
  });
}

QORRep* SurfacicMaker::Make() {
  // Nothing has been made yet if this fails, so null leaves nothing to free.
  if (FAILED(_source.RefineToLevel(Level, _level))) return nullptr;
  _body.reset(QOROrThrow(QORSurfacicRep::CreateRep()));
  AddFaces();
  // Faces are skipped because AddFaces has done them; it has to run first, as MakeEdge reads the
  // map it fills.
  for (int type = 0; type <= QORVizIsopar; ++type) {
    if (type != QORVizFace) AddElements(static_cast<QORVizGeomType>(type));
  }
  _body->SetVertexBuffer(_level.GetVertexBuffer());
  CopyLook(_source, *_body, _source.GetSag());
  return _body.release();
}

// A wire is refined as a level with a single primitive, its edge. The end points are not refined,
// and either may be missing.
QORRep* ToMonoWireRep(QORVizMonoWireRep& source) {
  QORVizRefinementLevel input, level;
  QORVizPrimitive* const coarse = source.GetWireEdge();
  input.AddPrimitive(QORVizWireEdge, coarse);
  if (FAILED(QORVizRefine(input, Level, level))) return nullptr;
  QORHolder<QORMonoWireRep> wire(QOROrThrow(QORMonoWireRep::CreateRep()));
  if (coarse) {
    QORVizPrimitive* const refined = level.GetPrimitive(QORVizWireEdge, 0);
    // If the level holds no refined edge, the coarse one is used as it is.
    QORGraphicPrimitive* const gp = QORMakePrimitive(refined ? *refined : *coarse, nullptr).release();
    SetMeasurableGeometry(*coarse, gp);
    wire->AddGeomElt(QORWireEdge, gp, QORAllocateAttributes(source.GetWireEdgeAttributes()));
  }
  for (QORViz3DMarker* const point : {source.GetFirstPoint(), source.GetLastPoint()}) {
    if (point)
      wire->AddGeomElt(QORBoundaryPoint, QORMakePrimitive(*point, nullptr).release(),
                       QORAllocateAttributes(source.GetWirePointsAttributes()));
  }
  wire->SetGeomEltAttribut(QORBoundaryPoint, 0, source.GetWirePointsAttributes());
  CopyLook(source, *wire, source.GetMesh0Quality());
  return wire.release();
}

// Counts through the sets, faces first, taking off the size of each set passed. With 3 faces and 2
// primitives of type 0, index 4 becomes 1, the second of that type. An index past the end gives
// null, and so does a negative one, which wraps to a huge number.
QORVizPrimitive* GetPrimitiveAt(const QORVizVertexBufferRep& rep, unsigned index) {
  for (int place = 0; place <= QORVizFace + 1; ++place) {
    const int type = place == 0 ? QORVizFace : place <= QORVizFace ? place - 1 : QORVizIsopar;
    const QORVizPrimitiveSet* const set = rep.GetSet(static_cast<QORVizGeomType>(type));
    const unsigned count = set ? set->GetNumberOfPrimitives() : 0;
    if (index < count) return set->GetPrimitive(index);
    index -= count;
  }
  return nullptr;
}

}  // namespace

// The caller owns the result. Null means another kind of rep, which leaves sag untouched, or a
// failed refinement, by which time sag is already set.
QORRep* QORVizConvertUVRepToStdRep(QORRep& rep, float& sag) {
  if (auto* const body = QORSysDynamicCast<QORVizUV3DRep>(&rep))
    return sag = body->GetSag(), SurfacicMaker(*body).Make();
  if (auto* const wire = QORSysDynamicCast<QORVizMonoWireRep>(&rep))
    return sag = wire->GetMesh0Quality(), ToMonoWireRep(*wire);
  return nullptr;
}

// The converted rep lives only for this call; false means that nothing was listed.
bool QORVizListRefined(QORRep& rep, QORRepGeometry& geometry) {
  float sag;
  const QORHolder<QORRep> made(QORVizConvertUVRepToStdRep(rep, sag));
  if (made) static_cast<QOR3DRep&>(*made).ListGeometry(geometry);
  return made != nullptr;
}

HRESULT QORVizReplaceAllUVRep(QORRep* bag) {
  if (!bag) return E_INVALIDARG;
  std::vector<QORReplacement> replacements;
  // The walk only collects, and the replacing comes after it, so that the graph does not change
  // underfoot. The bag itself is never replaced, even if it is a body, and reps that cannot be
  // converted stay where they are.
  QORVisitEachRepOnce(bag, [&](QORRep& rep) {
    float sag;
    QORRep* const made = &rep == bag ? nullptr : QORVizConvertUVRepToStdRep(rep, sag);
    if (made) replacements.push_back({&rep, made});
    return true;
  });
  QORReplaceReps(replacements);
  return S_OK;
}

HRESULT QORVizGetRepInfo(QORRep& rep, QORVizRepInfo& info) {
  info = {};
  // A wire is not looked into: it counts as one edge with two ends.
  if (QORSysDynamicCast<QORVizMonoWireRep>(&rep)) return info.wireEdges = 1, info.boundaryPoints = 2, S_OK;
  const auto* const body = QORSysDynamicCast<QORVizUV3DRep>(&rep);
  if (!body) return E_FAIL;
  // By their types.
  unsigned* const counts[] = {&info.boundaryEdges,
                              &info.internalSharpEdges,
                              &info.internalSmoothEdges,
                              &info.boundaryPoints,
                              &info.internalSharpPoints,
                              &info.internalSmoothPoints,
                              &info.surfacicPoints,
                              &info.freePoints,
                              &info.wireEdges,
                              &info.others,
                              nullptr,
                              &info.edges,
                              &info.isopars};
  // The table above goes by type number and needs an entry for each type up to the last. The null
  // entry is passed over; faces are counted below, in two kinds.
  for (int type = 0; type <= QORVizIsopar; ++type) {
    const QORVizPrimitiveSet* const set = body->GetSet(static_cast<QORVizGeomType>(type));
    if (set && counts[type]) *counts[type] = set->GetNumberOfPrimitives();
  }
  const QORVizPrimitiveSet* const faces = body->GetSet(QORVizFace);
  for (unsigned i = 0; faces && i < faces->GetNumberOfPrimitives(); ++i) {
    // A face with one normal for the whole of it counts as planar. Empty places are not counted
    // here, though the set sizes above include them.
    if (const auto* const face = static_cast<QORViz3DFace*>(faces->GetPrimitive(i)))
      ++(face->GetNormalReadOnly() ? info.planarFaces : info.faces);
  }
  return S_OK;
}

// Accepts the same two kinds as the conversion. S_OK is zero, so test the answer with SUCCEEDED,
// not as a truth value.
HRESULT QORVizIsABody(QORRep& rep) {
  return QORSysDynamicCast<QORVizUV3DRep>(&rep) || QORSysDynamicCast<QORVizMonoWireRep>(&rep) ? S_OK : E_FAIL;
}

HRESULT GetCanonicalInformation(QORRep& rep, list<int>& indices, list<QORVizMeasurableIterator>& iterators) {
  const auto* const body = QORSysDynamicCast<QORVizVertexBufferRep>(&rep);
  const auto* const wire = QORSysDynamicCast<QORVizMonoWireRep>(&rep);
  // Other geometric reps get E_NOTIMPL and the rest E_FAIL; either way the iterators are left as
  // they were.
  if (!body && !wire) return QORSysDynamicCast<QOR3DGeomRep>(&rep) ? E_NOTIMPL : E_FAIL;
  for (const int* const index : indices) {
    QORVizPrimitive* const primitive =
        body ? GetPrimitiveAt(*body, *index) : wire->RetrievePrimitiveFromDrawingIndex(*index);
    // One append for each index, with null where no primitive is found, rather than stopping at
    // the first miss.
    iterators.AppendItem(
        primitive ? QORVizCreateEdgeIterator(primitive, body ? body->GetVertexBuffer() : nullptr) : nullptr);
  }
  return S_OK;
}

QORVizMeasurableIterator* GetCanonicalInformation(QORVizPrimitive* primitive) {
  // The primitive comes without its rep, so there is no vertex buffer to pass along.
  return QORVizCreateEdgeIterator(primitive, nullptr);
}
