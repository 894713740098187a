/*
 * Brings a surfacic rep, a vertex-buffer rep or a tube into one common form: faces, levels of
 * detail, elements by semantic, and tables of the vertex buffers they lie in. The constructor
 * picks a Read by the rep's class; that Read sets the slots and then gathers everything in the
 * rep's order. Faces and edges name their buffer by its number in a table, while lines and markers
 * point straight at coordinates. What a tube needs beyond its rep is held in _meshes and _circles.
 * The rep must therefore outlive the view and keep its geometry unchanged.
 */
#include "strategies/vBodyView.h"

#include "Engine/VKLMath.h"
#include "System/QORCheck.h"
#include "drawinfo/vDrawInformation.h"
#include "materials/QORVisAppliedMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "mesh/QORBodyLook.h"
#include "mesh/QORViz3DLine.h"
#include "mesh/QORViz3DMarker.h"
#include "mesh/QORVizIndexed3DMarker.h"
#include "mesh/QORVizVertexBuffer.h"
#include "mesh/QORVizVertexBufferRep.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "shapes/QOR3DTubeRep.h"
#include "surfacic/QORSurfacicRep.h"

using enum vBodySemantic;
using Element = vBodyView::Element;

namespace {

// Only the two low bits of the kind count, and a value beyond QORLineClosed is taken as closed, so
// lineKind never exceeds QORLineClosed. The points are not copied and must outlive the element.
Element MakeLine(const float* points, size_t count, unsigned kind) {
  Element line;
  line.kind = Element::Line;
  line.points = {points, count};
  line.lineKind = static_cast<uint8_t>(std::min<unsigned>(kind & 3, QORLineClosed));
  return line;
}

// A negative count has to become 0 before the cast, since as a size_t it would be huge.
Element MakePoints(const float* points, int count, QORSymbolType symbol) {
  Element marker;
  marker.kind = Element::Points;
  marker.points = {points, static_cast<size_t>(std::max(count, 0))};
  marker.symbol = vGetShownSymbol(symbol);
  return marker;
}

// Serves both marker classes, whose GetReadOnly takes the same arguments. The starting values
// stand for a marker without points.
Element ReadMarker(const auto& marker) {
  const float* points = nullptr;
  int count = 0;
  QORSymbolType symbol{};
  marker.GetReadOnly(&points, &count, &symbol);
  return MakePoints(points, count, symbol);
}

// Whether elements of the semantic can be of that kind.
bool Fits(vBodySemantic semantic, Element::Kind kind) {
  // Relies on the point semantics lying next to each other in the enum. An element of kind Nothing
  // fits no semantic, and an isopar can be a line but not an edge.
  if (semantic >= eSemanticBPoint && semantic <= eSemanticFreePoint) return kind == Element::Points;
  return kind == Element::Line || (kind == Element::Edge && semantic != eSemanticIsopar);
}

}  // namespace

vBodyView::vBodyView(QORRep& rep) {
  if (auto* const surfacic = dynamic_cast<QORSurfacicRep*>(&rep))
    Read(*surfacic);
  else if (auto* const packed = dynamic_cast<QORVizVertexBufferRep*>(&rep))
    Read(*packed);
  else if (auto* const tube = dynamic_cast<QOR3DTubeRep*>(&rep))
    Read(*tube);
  // Bodies show all that they have; only whole ones can be hidden.
  for (Face& face : faces) face.attributes.SetShowMode(0);
  for (Face& level : lods) level.attributes.SetShowMode(0);
  for (unsigned semantic = eSemanticEdge; semantic < eNumSemantic; ++semantic) {
    for (Element& element : elements[semantic]) {
      // An element of the wrong kind is emptied rather than erased, so that those behind it keep
      // their index. If the second of three edges is a marker, the third still has index 2, as in
      // the rep.
      if (!Fits(static_cast<vBodySemantic>(semantic), element.kind)) element = {};
      element.attributes.SetShowMode(0);
    }
  }
}

// The base of a buffer is the sum of the counts before it: buffers of 100 and 50 vertices get the
// bases 0 and 100, and vertexCount becomes 150. This overload does not look for duplicates.
uint32_t vBodyView::Enter(VertexTable& table, const vVertexArrays& vertices) {
  table.buffers.push_back({vertices, table.vertexCount});
  table.vertexCount += vertices.count;
  return static_cast<uint32_t>(table.buffers.size() - 1);
}

// Most bodies have one buffer, and need no map.
uint32_t vBodyView::Enter(VertexTable& table, const QORVizVertexBuffer* buffer) {
  if (!buffer) return NoBuffer;
  if (table.buffers.empty()) return Enter(table, vVertexArrays(*buffer));
  // The first buffer is never put into the map, so it has to be compared here; otherwise it would
  // be entered a second time.
  if (table.buffers[0].vertices.buffer == buffer) return 0;
  // One lookup both finds the buffer and reserves its entry. The inner Enter leaves the map alone,
  // so `place` is still valid when the number is stored.
  const auto [place, isNew] = table.numbers.try_emplace(buffer);
  if (isNew) place->second = Enter(table, vVertexArrays(*buffer));
  return place->second;
}

// The face's own vertex buffer goes before the one passed in. Without a face nothing is entered,
// and the result has NoBuffer.
auto vBodyView::ReadFace(VertexTable& table, const QORViz3DFace* face, const QORVizVertexBuffer* buffer)
    -> Face {
  Face read;
  if (!face) return read;
  read.buffer = Enter(table, face->GetVertexBuffer() ? face->GetVertexBuffer() : buffer);
  // The test for NoBuffer must come first, as it is no index into the table. If GetView fails,
  // whatever it has written is dropped.
  if (read.buffer == NoBuffer || table.buffers[read.buffer].vertices.count == 0 ||
      !face->GetView(read.indices))
    read.indices = {};
  return read;
}

Element vBodyView::ReadEdge(const QORViz3DEdge* edge, const QORVizVertexBuffer* buffer) {
  Element read;
  read.buffer = Enter(_vertices, buffer);
  // The result is of kind Nothing here, though an empty buffer stays in the table. It adds no
  // vertices, so the bases of later buffers do not move.
  if (read.buffer == NoBuffer || _vertices.buffers[read.buffer].vertices.count == 0) return {};
  read.kind = Element::Edge;
  read.indices = vLineIndices(edge);
  return read;
}

// An edge takes its vertices from the first of its bounding GPs; without that one it is of kind
// Nothing. A null gp fails every cast and gives an empty element too.
Element vBodyView::ReadElement(const QORGraphicPrimitive* gp) {
  if (const auto* const edge = dynamic_cast<const QOR3DEdgeGP*>(gp)) {
    QOR3DBoundingGP *first = nullptr, *second = nullptr;
    edge->GetBoundingGPs(&first, &second);
    int owned = 0;
    Element read = ReadEdge(edge->GetVizPrimitive(owned), first ? first->GetVertexBuffer() : nullptr);
    read.isStepEdge = dynamic_cast<const QOR3DEdgeGPHighCurvatureStep*>(edge);
    return read;
  }
  if (const auto* const line = dynamic_cast<const QOR3DLineGP*>(gp)) {
    const float* points = nullptr;
    int count = 0, kind = 0;
    line->GetReadOnly(&points, &count, &kind);
    return MakeLine(points, count, kind);
  }
  const auto* const marker = dynamic_cast<const QOR3DMarkerGP*>(gp);
  return marker ? ReadMarker(*marker) : Element();
}

Element vBodyView::ReadElement(const QORVizPrimitive* primitive, const QORVizVertexBuffer* buffer) {
  if (const auto* const edge = dynamic_cast<const QORViz3DEdge*>(primitive))
    return ReadEdge(edge, edge->GetVertexBuffer() ? edge->GetVertexBuffer() : buffer);
  if (const auto* const line = dynamic_cast<const QORViz3DLine*>(primitive)) {
    const float* points = nullptr;
    unsigned count = 0, kind = 0;
    line->GetReadOnly(&points, &count, &kind);
    return MakeLine(points, count, kind);
  }
  if (const auto* const marker = dynamic_cast<const QORViz3DMarker*>(primitive)) return ReadMarker(*marker);
  // This marker names one vertex of the buffer instead of having coordinates, so the element
  // points into the buffer. An index past the end, such as 10 of 10 vertices, leads to an empty
  // element.
  if (const auto* const marker = dynamic_cast<const QORVizIndexed3DMarker*>(primitive); marker && buffer) {
    unsigned index = 0;
    QORSymbolType symbol{};
    marker->Get(index, &symbol);
    const vVertexColumn positions(buffer->GetVerticesReadOnly(), buffer->GetNumberOfVertices());
    if (index < positions.count) return MakePoints(positions[index], 1, symbol);
  }
  return {};
}

// The shared buffer is the first of both tables, so that the levels' number for it stays right.
void vBodyView::ShareLODVertices(const QORVizVertexBuffer* shared) {
  // If the levels use the shared buffer alone, their table is dropped and GetVertices hands out
  // that of the faces, where number 0 is the same buffer. With any further buffer the table stays
  // whole.
  if (_lodVertices.buffers.size() == 1 && _lodVertices.buffers[0].vertices.buffer == shared)
    _lodVertices = {};
}

void vBodyView::Read(QORSurfacicRep& rep) {
  repClass = Surfacic;
  // Slot 0 is for the faces, 1 to 5 are for the levels, then come lines, edges and points. Level 7
  // gets slot 1 + min(7, 4) = 5. No last line is read for this class, so its slot stays 0.
  layout = {.lodCount = MaxLODSlots, .edges = 7, .lines = 6, .lastLine = 0, .points = 8, .count = 9};
  sag = rep.GeomSag();
  hasMaterials = rep.HasGeomFaceMaterials();
  const QORVizVertexBuffer* const shared = rep.GetVertexBuffer();
  Enter(_vertices, shared);
  const auto readFace = [&](VertexTable& table, const QOR3DFaceGP* face) {
    // A missing face still gives an entry, so that faces[i] goes on standing for GeomFace(i).
    if (!QORCheckPointer(face)) return Face();
    int owned = 0;
    // Vertices are looked for in the mesh first, then in the GP, and last in the buffer of the
    // rep.
    Face read = ReadFace(table, face->GetVizPrimitive(owned),
                         face->GetVertexBuffer() ? face->GetVertexBuffer() : shared);
    read.gp = face;
    return read;
  };
  faces.reserve(rep.GeomNumberOfFaces());
  for (int i = 0; i < rep.GeomNumberOfFaces(); ++i) {
    Face& face = faces.emplace_back(readFace(_vertices, rep.GeomFace(i)));
    rep.GetGeomFaceAttribut(i, face.attributes);
    list<QORMaterialApplication> applications;
    if (hasMaterials && SUCCEEDED(rep.GetGeomFaceListOfMaterialApplication(i, applications)))
      ReadMaterials(face, applications);
  }
  for (int i = 0; i < std::min<int>(rep.NumberOfLODs(), vDrawInformation::MaxLODRanges); ++i) {
    Face& level = lods.emplace_back(readFace(_lodVertices, rep.LODFace(i)));
    rep.GetLODFaceAttribut(i, level.attributes);
    level.sag = rep.LODSag(i);
  }
  // Only after all levels are read is it known whether they use a buffer other than the shared
  // one.
  ShareLODVertices(shared);

  // Adds an element even where the primitive can't be read, to keep the rep's numbering. Whether
  // the attributes are its own depends on the result of the getter.
  const auto add = [&](vBodySemantic semantic, const QORGraphicPrimitive* gp, auto getAttributes) {
    Element& element = elements[semantic].emplace_back(ReadElement(gp));
    element.hasOwnAttributes = SUCCEEDED(getAttributes(element.attributes));
  };
  if (QORGraphicAttributeSet look; SUCCEEDED(rep.GetGeomEdgesAttribut(look))) edgeLook = look;
  for (int i = 0; i < rep.GeomNumberOfEdges(); ++i)
    add(eSemanticEdge, rep.GeomEdge(i), [&](auto& set) { return rep.GetGeomEdgesAttribut(set); });
  // Counts on the types from QORBoundaryEdge to QORWireEdge being consecutive. Plain edges are
  // read above and isopars below.
  for (int number = QORBoundaryEdge; number <= QORWireEdge; ++number) {
    const auto type = static_cast<QORGeomType>(number);
    for (int i = 0, count = rep.GeomNumberOfElt(type); i < count; ++i)
      add(SurfacicGeomTypeToSemantic(type), rep.GeomElt(type, i),
          [&](auto& set) { return rep.GetGeomEltAttribut(type, i, set); });
  }
  for (int iso = 0; iso < rep.GeomNumberOfIsos(); ++iso) {
    int count = 0;
    QOR3DLineGP** const lines = rep.GeomIso(iso, &count);
    // The lines of all isopars go into one list: with two lines in the first and three in the
    // second, elements 0 and 1 share the look of the first, and 2 to 4 that of the second.
    for (int i = 0; lines && i < count; ++i)
      add(eSemanticIsopar, lines[i], [&](auto& set) { return rep.GetGeomIsoAttribut(iso, set); });
  }
}

void vBodyView::ReadMaterials(Face& face, const list<QORMaterialApplication>& applications) {
  face.material = VisMaterialApplication::ChooseForRep(applications);
  face.decals = VisMaterialApplication::ListDecalsOfFace(applications);
}

void vBodyView::Read(QORVizVertexBufferRep& rep) {
  repClass = Packed;
  // There is a single slot for levels, so GetLODSlot gives 1 for each of them.
  layout = {.lodCount = 1, .edges = 2, .lines = 3, .lastLine = 0, .points = 4, .count = 5};
  sag = rep.GetSag();
  const QORVizVertexBuffer* const shared = rep.GetVertexBuffer();
  Enter(_vertices, shared);
  // A set may bring a buffer for each primitive; where it has none, the buffer of the rep serves.
  const auto bufferOf = [&](QORVizPrimitiveSet& set, unsigned i) {
    const QORVizVertexBuffer* const own = set.WithVertexBuffer() ? set.GetVertexBuffer(i) : nullptr;
    return own ? own : shared;
  };
  if (QORVizPrimitiveSet* const set = rep.GetSet(QORVizFace)) {
    hasMaterials = set->WithGraphicMaterial();
    faces.reserve(set->GetNumberOfPrimitives());
    for (unsigned i = 0; i < set->GetNumberOfPrimitives(); ++i) {
      // A primitive that is no face becomes an empty entry, which keeps faces[i] in step with
      // primitive i of the set.
      Face& face = faces.emplace_back(
          ReadFace(_vertices, dynamic_cast<const QORViz3DFace*>(set->GetPrimitive(i)), bufferOf(*set, i)));
      if (const auto* const own = set->GetGraphicAttributeSet(i)) face.attributes = *own;
      if (const auto* const applied = hasMaterials ? set->GetVisAppliedMaterial(i) : nullptr)
        ReadMaterials(face, applied->GetListOfMaterialApplication());
    }
  }
  for (unsigned i = 0; i < std::min(rep.NumberOfLODs(), vDrawInformation::MaxLODRanges); ++i) {
    Face& level = lods.emplace_back(ReadFace(_lodVertices, rep.LODFace(i), shared));
    rep.GetLODAttribute(i, level.attributes);
    level.sag = rep.LODSag(i);
  }
  ShareLODVertices(shared);

  for (unsigned semantic = eSemanticEdge; semantic < eNumSemantic; ++semantic) {
    QORVizPrimitiveSet* const set = rep.GetSet(VBRepSemanticToGeomType(static_cast<vBodySemantic>(semantic)));
    if (!set) continue;
    if (const auto* const common = set->GetGraphicAttributeSet(); common && semantic == eSemanticEdge)
      edgeLook = *common;
    for (unsigned i = 0; i < set->GetNumberOfPrimitives(); ++i) {
      Element& element =
          elements[semantic].emplace_back(ReadElement(set->GetPrimitive(i), bufferOf(*set, i)));
      const auto* const own = set->GetGraphicAttributeSet(i);
      // The assignment is meant: a null set leaves the attributes at their defaults and marks them
      // as not the element's own.
      if ((element.hasOwnAttributes = own)) element.attributes = *own;
    }
  }
}

void vBodyView::Read(QOR3DTubeRep& rep) {
  repClass = Tube;
  // Edges have no slot here, as the end circles are elements of kind Line even though they are
  // kept under eSemanticEdge.
  layout = {.lodCount = 1, .edges = 0, .lines = 2, .lastLine = 3, .points = 0, .count = 4};
  const auto read = [&](VertexTable& table, int level) {
    Face face;
    face.attributes = QORBodyLook::WithoutHighlights(rep.GetRepGAS());
    face.sag = rep.GetGeomSag(level);
    if ((face.gp = dynamic_cast<const QOR3DBoundingGP*>(rep.GetCurvedGeomElement(level)))) {
      // Held by pointer, the mesh stays at its address when _meshes grows, so that the table and
      // the face can go on referring to it.
      const vGPMesh& mesh = *_meshes.emplace_back(std::make_unique<vGPMesh>(*face.gp));
      face.buffer = Enter(table, mesh.vertices);
      if (mesh.vertices.count != 0) face.indices = mesh.indices;
    }
    return face;
  };
  faces.push_back(read(_vertices, 0));
  // Level 0 is the face and the last level is the line from afar, so only those between are levels
  // of detail. With four levels in the rep these are 1 and 2.
  for (int level = 1; level < rep.GetNumLod() - 1; ++level) lods.push_back(read(_lodVertices, level));
  // Gets its final size before any circle is read, because the elements point into these vectors
  // and growth would move them.
  _circles.resize(1 + lods.size());
  for (int level = 0; std::array<std::vector<float>, 2> & ends : _circles) {
    if (QORGraphicPrimitive* const gp = rep.GetCurvedGeomElement(level++))
      rep.GetEndCircles(*gp, ends[0], ends[1]);
    // Three floats make a point. A level without geometry still adds two empty lines, so the
    // circles of level n are always elements 2n and 2n + 1.
    for (const std::vector<float>& circle : ends)
      elements[eSemanticEdge].push_back(MakeLine(circle.data(), circle.size() / 3, QORLineClosed));
  }
  lastLine = ReadElement(rep.GetLastLod());
  lastLineSag = rep.GetGeomSag(rep.GetNumLod() - 1);
}

VKL::vBoxVolume vBodyView::GetBoxOfFaces() const {
  vPointBounds bounds;
  for (const Face& face : faces) {
    // NoBuffer must be ruled out before the table is indexed below. Where the bounds can take the
    // gp itself, its triangles are not walked.
    if (face.buffer == NoBuffer || (face.gp && bounds.Add(*face.gp))) continue;
    const vVertexColumn positions = _vertices.buffers[face.buffer].vertices[vIDrawInfoStream::ePosition];
    // Only corners of triangles count, so vertices of a shared buffer that no face uses do not
    // widen the box.
    face.indices.ForEachTriangle([&](auto... corners) { (bounds.Add(positions, corners), ...); });
  }
  return bounds.GetBox();
}
