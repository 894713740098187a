/*
 * Keeps a body whose mesh can be refined while it is drawn, and rebuilds its vertex buffer when
 * faces must stop sharing vertices. QORVizActivateRefinement decides from the viewpoint whether
 * the coarse mesh suffices, while RefineToLevel computes a finer mesh outright. Explosion gathers
 * what names each vertex, copies vertices part by part and then moves the indices. Explode ends
 * with one new buffer, RealExplode with one for each face that can have its own; both mark the rep
 * as exploded, so the first to succeed settles the layout. Mapping textures explodes the body
 * first, as a shared vertex can hold just one coordinate.
 */
#include "surfacic/QORVizUV3DRep.h"

#include <algorithm>
#include <cmath>
#include <tsl/robin_set.h>

#include "System/QORGetEnv.h"
#include "System/QORHolder.h"
#include "graph/QORRepCallbackManager.h"
#include "materials/QORMappingOperator.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORViz3DFaceVertexBuffer.h"
#include "mesh/QORVizArrays.h"
#include "mesh/QORVizFaceVertices.h"
#include "mesh/QORVizRefinementLevel.h"
#include "mesh/QORVizRenumbering.h"
#include "mesh/QORVizUV3DPrimitives.h"
#include "mesh/QORVizVertexBufferEditHelper.h"
#include "render/QORRender.h"
#include "support/QORSupport.h"
#include "surfacic/QORMeshRefiner.h"
#include "surfacic/QORRefinementEngine.h"
#include "surfacic/QORVizUVRepConversion.h"
#include "viewpoint/QOR3DViewpoint.h"

QORImplementClass(QORVizUV3DRep, QORVizVertexBufferRep);

namespace {

// A null set counts as empty and gaps are passed over, so the action gets existing primitives
// only.
void ForEachPrimitive(const QORVizPrimitiveSet* set, auto&& action) {
  for (unsigned i = 0; set && i < set->GetNumberOfPrimitives(); ++i) {
    if (QORVizPrimitive* const primitive = set->GetPrimitive(i)) action(*primitive);
  }
}

// Gives plain vertex numbers, whatever form the edge stores them in; Move turns the new ones back
// with ToStored.
std::vector<unsigned> GetVertices(const QORViz3DEdge& edge) {
  const void* indices;
  unsigned count, type;
  edge.GetReadOnly(indices, count, type, 0);
  std::vector<unsigned> vertices(count);
  for (unsigned i = 0; i < count; ++i)
    vertices[i] = QORVizIndices::FromStored(QORVizIndices::Get(indices, type, i), edge.IsPacked(), false);
  return vertices;
}

// Copies the vertices of each face apart. First all that names a vertex is gathered and checked, then the
// vertices of each part are copied: of a face with its borders, or of all that lies on no face. Only when
// there was memory for them are the parts moved.
class Explosion {
 public:
  // Needs a rep with a vertex buffer, which it dereferences at once. It changes nothing in the
  // rep, so one can be made just to ask IsSound.
  explicit Explosion(const QORVizVertexBufferRep& rep);

  bool IsSound() const;
  // Tells whether something still reads the old buffer after the faces got their own, so that the
  // rep must keep it.
  bool HasRest() const { return !_rest.edges.empty() || !_rest.markers.empty() || _needsSource; }
  QORHolder<QORVizVertexBuffer> MoveIntoOneBuffer();
  void MoveIntoOwnBuffers();

 private:
  struct EdgeView {
    QORViz3DEdge* edge;
    // An edge between two faces has a list of indices for each; this marks the list for its second
    // face.
    bool isSecond;
    std::vector<unsigned> vertices;
  };
  struct Part {
    // Null for the part that lies on no face, which therefore has no normals to copy.
    QORViz3DFace* face = nullptr;
    std::vector<unsigned> vertices;  // of all below
    std::vector<EdgeView> edges;
    std::vector<QORVizIndexed3DMarker*> markers;

    void Add(EdgeView view) {
      vertices.insert(vertices.end(), view.vertices.begin(), view.vertices.end());
      edges.push_back(std::move(view));
    }
  };
  static constexpr unsigned None = ~0u;

  void AddFace(QORViz3DFace& face);
  void AddToRest(QORVizPrimitive& primitive);
  void Copy(const Part& part);
  void Move(Part& part, unsigned& copy);
  QORHolder<QORVizVertexBuffer> MakeBuffer();

  const QORVizVertexBuffer& _source;
  std::vector<Part> _faces;
  Part _rest;
  size_t _bodyFaceCount = 0;  // levels of detail follow
  bool _needsSource = false;
  tsl::robin_set<const QORVizPrimitive*> _known;
  std::vector<unsigned> _numbers;  // None between two parts
  std::vector<unsigned> _copies;   // the vertices that they are made of
  std::vector<QORMathVectorf> _normals;
};

Explosion::Explosion(const QORVizVertexBufferRep& rep)
    : _source(*rep.GetVertexBuffer()), _numbers(_source.GetNumberOfVertices(), None) {
  size_t count = 0;
  for (unsigned i = 0; i < rep.GetNbSets(); ++i)
    count += rep.GetSet(i) ? rep.GetSet(i)->GetNumberOfPrimitives() : 0;
  _known.reserve(count + rep.NumberOfLODs());
  // Faces go first: they enter their edges in _known, and AddToRest then passes over those.
  ForEachPrimitive(rep.GetSet(QORVizFace),
                   [this](QORVizPrimitive& face) { AddFace(static_cast<QORViz3DFace&>(face)); });
  _bodyFaceCount = _faces.size();
  for (unsigned i = 0; i < rep.NumberOfLODs(); ++i) {
    if (rep.LODFace(i)) AddFace(*rep.LODFace(i));
  }
  // Levels of detail are not moved into buffers of their own, so with them the old buffer stays in
  // use.
  _needsSource = _faces.size() > _bodyFaceCount;
  // The faces come by again without effect, as AddToRest takes edges and indexed markers only.
  for (unsigned i = 0; i < rep.GetNbSets(); ++i)
    ForEachPrimitive(rep.GetSet(i), [this](QORVizPrimitive& primitive) { AddToRest(primitive); });
}

void Explosion::AddFace(QORViz3DFace& face) {
  // A face with another buffer shares no vertices with this one and is left alone. One that was
  // met before, such as a body face that is also a level, is not listed twice.
  if ((face.GetVertexBuffer() && face.GetVertexBuffer() != &_source) || !_known.insert(&face).second) return;
  Part& part = _faces.emplace_back();
  part.face = &face;
  QORVizRenumbering::CollectVertices(face, part.vertices);
  const auto* const withEdges = dynamic_cast<QORVizUV3DFace*>(&face);
  if (!withEdges) return;
  for (QORVizUV3DEdge* const edge : *withEdges->GetEdges()) {
    // An edge between two faces goes into both parts, each time with the vertices that it names in
    // that face. Only its first face enters it in _known.
    const bool isFirst = edge->GetFace1() == &face;
    if (isFirst ? _known.insert(edge).second : edge->GetFace2() == &face)
      part.Add({edge, !isFirst, edge->GetVerticesInFace(withEdges)});
  }
}

void Explosion::AddToRest(QORVizPrimitive& primitive) {
  if (auto* const edge = dynamic_cast<QORViz3DEdge*>(&primitive)) {
    const QORVizVertexBuffer* const own = edge->GetVertexBuffer();
    // An edge without a buffer of its own uses the one of the rep.
    if ((!own || own == &_source) && _known.insert(edge).second) _rest.Add({edge, false, GetVertices(*edge)});
  } else if (auto* const marker = dynamic_cast<QORVizIndexed3DMarker*>(&primitive);
             marker && _known.insert(marker).second) {
    QORSymbolType symbol;
    marker->Get(_rest.vertices.emplace_back(), &symbol);
    _rest.markers.push_back(marker);
  }
}

bool Explosion::IsSound() const {
  // Copy and Move use each vertex as a place in _numbers, so with 100 vertices a 100 must be
  // refused here. The test for an empty part is needed because the maximum of nothing is
  // undefined.
  const auto liesInside = [this](const Part& part) {
    return part.vertices.empty() || std::ranges::max(part.vertices) < _numbers.size();
  };
  return _source.GetVerticesReadOnly() && liesInside(_rest) && std::ranges::all_of(_faces, liesInside);
}

void Explosion::Copy(const Part& part) {
  QORViz3DFaceView view;
  if (part.face) part.face->GetView(view);
  const QORVizFaceVertices source(view, &_source);
  const bool hasNormals = part.face && source.HasNormals();
  // A vertex is copied once for each part: 4, 7, 4 adds 4 and 7, and a next part that names 7 adds
  // it again. The 0 only marks it as taken.
  for (const unsigned vertex : part.vertices) {
    if (_numbers[vertex] != None) continue;
    _numbers[vertex] = 0;
    _copies.push_back(vertex);
    _normals.push_back(hasNormals ? QORMathVectorf(source.GetNormal(vertex)) : QORMathVectorf());
  }
  // Back to None, or the next part would take a shared vertex for copied and go without it.
  for (const unsigned vertex : part.vertices) _numbers[vertex] = None;
}

// To the copies from this one on, which lie in the order in which they were made.
void Explosion::Move(Part& part, unsigned& copy) {
  // Walks the vertices in the same order as Copy, so that numbers and copies match: 4, 7, 4
  // starting at copy 10 become 10, 11, 10.
  for (const unsigned vertex : part.vertices)
    if (_numbers[vertex] == None) _numbers[vertex] = copy++;
  if (part.face) QORVizRenumbering::Renumber(*part.face, _numbers.data());
  for (auto& [edge, isSecond, indices] : part.edges) {
    // Overwrites the gathered list itself, so a part can be moved only once.
    for (unsigned& index : indices) index = QORVizIndices::ToStored(_numbers[index], edge->IsPacked(), false);
    isSecond ? static_cast<QORVizUV3DEdge*>(edge)->ChangeIndicesInFace2(indices.data(), 2)
             : edge->ChangeIndices(indices.data(), static_cast<unsigned>(indices.size()), 2);
    edge->CompressIndices();
  }
  for (QORVizIndexed3DMarker* const marker : part.markers) {
    unsigned vertex;
    QORSymbolType symbol;
    marker->Get(vertex, &symbol);
    marker->SetIndex(_numbers[vertex]);
  }
  // Cleared for the next part, which has copies of its own even of the same vertices.
  for (const unsigned vertex : part.vertices) _numbers[vertex] = None;
}

// Of the copies since the last one, with room for texture coordinates.
QORHolder<QORVizVertexBuffer> Explosion::MakeBuffer() {
  QORHolder<QORVizVertexBuffer> buffer(new QORViz3DFaceMutableVertexBuffer);
  const auto count = static_cast<unsigned>(_copies.size());
  QORVizVertexBufferEditHelper edit;
  edit.Reset(buffer.get(), nullptr);
  const HRESULT result =
      edit.Allocate(count, count, 1, 3, _source.HasUV(), _source.HasTangents() && _source.HasBinormals(), 1);
  // Without vertices a failed allocation does no harm, as nothing is to be stored.
  if (FAILED(result) && count != 0) throw std::bad_alloc();
  QORVizRenumbering::CopyAllButNormals(_source, _copies, edit);
  for (size_t i = 0; i < count; ++i) std::copy_n(&_normals[i].x, 3, edit.GetNormals() + 3 * i);
  _normals.clear();
  // Room for texture coordinates is there even if the source has none; they are then filled with a
  // fixed value instead of being left undefined.
  if (!_source.HasTextures())
    std::fill_n(edit.GetTextures(), 3 * size_t{count}, *QORVisTextureCoordinateSet::Nowhere);
  // _copies and _normals must both be empty before the next part, as a buffer is made of whatever
  // has gathered in them.
  _copies.clear();
  return buffer;
}

QORHolder<QORVizVertexBuffer> Explosion::MoveIntoOneBuffer() {
  // An upper bound, since a vertex that several primitives name is counted each time.
  size_t count = _rest.vertices.size();
  for (const Part& part : _faces) count += part.vertices.size();
  _copies.reserve(count);
  _normals.reserve(count);
  for (const Part& part : _faces) Copy(part);
  Copy(_rest);
  // If memory runs out here, the exception leaves the rep as it was, because no index has been
  // moved yet.
  QORHolder<QORVizVertexBuffer> buffer = MakeBuffer();
  // Runs on over the parts, which must come in the order in which they were copied: parts of 4 and
  // 3 vertices get 0 to 3 and 4 to 6.
  unsigned copy = 0;
  for (Part& part : _faces) Move(part, copy);
  Move(_rest, copy);
  for (const Part& part : _faces) part.face->SetVertexBuffer(buffer.get());
  return buffer;
}

void Explosion::MoveIntoOwnBuffers() {
  for (Part& part : std::span(_faces).first(_bodyFaceCount)) {
    if (auto* const face = dynamic_cast<QORVizUV3DFace*>(part.face)) face->ReserveVertexBufferSlot();
    // A face that cannot have a buffer of its own keeps its indices into the old one, which the
    // rep must then keep.
    if (!part.face->HasVertexBuffer()) {
      _needsSource = true;
      continue;
    }
    Copy(part);
    const QORHolder<QORVizVertexBuffer> buffer = MakeBuffer();
    // Starts at 0 for each face, as each buffer holds the copies of one part only.
    unsigned copy = 0;
    Move(part, copy);
    part.face->SetVertexBuffer(buffer.get());
  }
}

}  // namespace

HRESULT QORVizActivateRefinement(QORRender& render, const QOR3DBoundingSphere& sphere, float mesh0Quality,
                                 int inside) {
  enum Mode : unsigned { Off, Inside, PartlyInside };
  constexpr float WhileMoving = 3;
  // Read once for the whole process; a later change of the environment has no effect.
  static const bool isSwitchedOff = QORGetEnv("UVNoDirectDraw") != nullptr;
  if (isSwitchedOff) return S_OK;
  QOR3DViewpoint* const viewpoint = render.Get3DViewpoint();
  if (!viewpoint) return E_FAIL;
  // In perspective this is the way along the sight direction to the near side of the sphere: a
  // centre 10 ahead with radius 4 gives 6. It is negative when the eye has passed that side.
  const float distance =
      viewpoint->GetProjectionType() == QORProjectionPerspective
          ? (sphere.GetCenter() - viewpoint->GetOrigin()) * viewpoint->GetSightDirection() -
                sphere.GetRadius()
          : static_cast<float>(viewpoint->GetMatrix().GetScaling() * viewpoint->GetFocusDistance());
  double pixels = 0;
  if (const QORSupport* const support = render.GetSupport()) {
    float width, height;
    support->GetWidthAndHeight(width, height);
    const double scale =
        viewpoint->GetScaleFactor(width, height, support->GetMMInSupportUnit(), support->GetRatioWH());
    // Quality 6, scale 0.5 and distance 4 give 3, and 1 while the viewpoint is animated, so a
    // moving view refines later. The lower bound on the distance avoids dividing by zero or by a
    // negative value.
    pixels = mesh0Quality /
             ((viewpoint->IsAnimated() ? WhileMoving : 1) * scale * std::max(distance, FLT_EPSILON));
  }
  // Quality 0 is never refined, and up to distance 1 any other is. Farther away FLT_MAX is
  // refused, and the others must reach the threshold.
  const bool refines =
      mesh0Quality != 0 && (distance <= 1 || (mesh0Quality != FLT_MAX && pixels >= QORVizGetUVQuality()));
  render.ActivateRefinement(!refines ? Off : inside ? Inside : PartlyInside);
  // Capped because the quotient is a double and can exceed what a float holds.
  if (refines) render.SetQuality(static_cast<float>(std::min<double>(pixels, FLT_MAX)));
  return S_OK;
}

HRESULT QORVizRefine(const QORVizRefinementLevel& input, unsigned level, QORVizRefinementLevel& output) {
  QORMeshRefiner* const refiner = QORMeshRefiner::GetRefiner();
  if (!refiner) return E_FAIL;
  float quality = 0;
  void* data = nullptr;
  QORRep* unused = nullptr;
  const HRESULT result = refiner->RefineMesh(0, level, input, output, quality, data, unused);
  // Released after a failure too, as the refiner may have handed data out before it failed.
  if (data) refiner->ReleaseRefinementData(data);
  return result;
}

QORVizUV3DRep* QORVizUV3DRep::CreateRep() {
  return new QORVizUV3DRep;
}

QORVizUV3DRep* QORVizUV3DRep::CreateRep(QORVizVertexBuffer* buffer, unsigned count,
                                        QORVizPrimitiveSet** sets) {
  QORVizUV3DRep* const rep = CreateRep();
  if (!rep) return nullptr;
  rep->SetVertexBuffer(buffer);
  rep->SetSets(count, sets);
  // The array must come from malloc, and the caller may not use it afterwards. When null is
  // returned it has not been freed.
  std::free(sets);
  return rep;
}

QORVizUV3DRep::~QORVizUV3DRep() {
  QORRepCallbackManager::GetQORRepCallbackManager()->DispatchQORRepCallbacks(RepEvent::QORVizUV3DRepDeleted,
                                                                             this);
}

void QORVizUV3DRep::SetQualities(unsigned count, const float* qualities) {
  // Only the first value counts; with a count of 0 the quality stays as it is.
  if (count != 0) _mesh0Quality = qualities[0];
}

int QORVizUV3DRep::ActivateRefinement(QORRender& render, int inside) {
  return QORVizActivateRefinement(render, GetBoundingElement(), _mesh0Quality, inside);
}

void QORVizUV3DRep::ListGeometry(QORRepGeometry& geometry) {
  if (!QORVizListRefined(*this, geometry)) QORVizVertexBufferRep::ListGeometry(geometry);
}

HRESULT QORVizUV3DRep::RefineToLevel(unsigned level, QORVizRefinementLevel& output) const {
  QORVizRefinementLevel input;
  input.SetVertexBuffer(GetVertexBuffer());
  // Only the types named here go into the finer mesh; points and isopars are not passed on.
  for (const QORVizGeomType type : {QORVizBoundaryEdge, QORVizInternalSharpEdge, QORVizInternalSmoothEdge,
                                    QORVizWireEdge, QORVizOtherGeom, QORVizFace, QORVizEdge})
    ForEachPrimitive(GetSet(type), [&](QORVizPrimitive& coarse) { input.AddPrimitive(type, &coarse); });
  return QORVizRefine(input, level, output);
}

unsigned QORVizUV3DRep::FindLevelForSag(float sag) const {
  constexpr unsigned Finest = 7;
  // Takes the sag of level n as quality / (n + 1)²: quality 8 gives 8, 2 and 0.89, so a sag of 1
  // is met at level 2. The negated comparison lets a NaN climb to the finest level instead of
  // stopping at 0.
  unsigned level = 0;
  while (level < Finest && !(_mesh0Quality / ((level + 1) * (level + 1)) <= sag)) ++level;
  return level;
}

HRESULT QORVizUV3DRep::Explode() {
  if (IsExploded()) return S_OK;
  // S_FALSE is no failure for FAILED, so a caller that tests with it goes on, though the rep is
  // not marked as exploded.
  if (!GetVertexBuffer() || !GetSet(QORVizFace)) return S_FALSE;
  Explosion explosion(*this);
  if (!explosion.IsSound()) return E_FAIL;
  SetVertexBuffer(explosion.MoveIntoOneBuffer().get());
  SetExploded();
  return S_OK;
}

void QORVizUV3DRep::FreeIndexedMarkers() {
  QORVizPrimitiveSet* const set = GetSet(QORVizSurfacicPoint);
  for (unsigned i = 0; set && i < set->GetNumberOfPrimitives(); ++i) {
    const auto* const marker = dynamic_cast<QORVizUVIndexed3DMarker*>(set->GetPrimitive(i));
    if (!marker) continue;
    unsigned vertex;
    QORSymbolType symbol;
    marker->Get(vertex, &symbol);
    // The new marker gets a position instead of an index: vertex 5 starts at float 15. This must
    // happen while the old buffer is still there.
    set->SetPrimitive(
        i, new QORVizUV3DMarker(GetVertexBuffer()->GetVerticesReadOnly() + size_t{3} * vertex, 1, symbol, 1));
  }
}

HRESULT QORVizUV3DRep::RealExplode() {
  if (IsExploded()) return S_OK;
  if (!GetVertexBuffer()) return S_FALSE;
  // This first Explosion only checks the indices, because FreeIndexedMarkers reads positions
  // through them. The second is made afterwards and so no longer finds the markers that were
  // replaced.
  if (!Explosion(*this).IsSound()) return E_FAIL;
  FreeIndexedMarkers();
  if (!GetSet(QORVizFace)) return S_FALSE;
  Explosion explosion(*this);
  explosion.MoveIntoOwnBuffers();
  if (!explosion.HasRest()) SetVertexBuffer(nullptr);
  SetExploded();
  return S_OK;
}

void QORVizUV3DRep::UpdateTextureCoordinates(QORMappingOperator* mapping) {
  // A mapping writes coordinates for each face, so the faces must not share vertices. Without one
  // just the tangents are computed again, for which the buffer can stay as it is.
  if (!GetVertexBuffer() || !GetSet(QORVizFace) || (mapping && FAILED(Explode()))) return;
  QORVizVertexBuffer& buffer = *GetVertexBuffer();
  if (!buffer.GetTexturesReadOnly()) return;
  if (mapping) buffer.HandleHostTextures(GetStepBeforeMapping());
  ForEachPrimitive(GetSet(QORVizFace), [&](QORVizPrimitive& primitive) {
    auto& face = static_cast<QORViz3DFace&>(primitive);
    // An empty face has no range of indices, and one with another buffer would be looked up in the
    // wrong vertices.
    if (face.GetNVert() == 0 || (face.GetVertexBuffer() && face.GetVertexBuffer() != &buffer)) return;
    if (mapping) {
      unsigned low, high;
      face.GetIndicesRange(low, high);
      // The explosion put the vertices of a face side by side, so the range holds none of another
      // face. Indices from 10 to 14 give 5 vertices, starting at float 30 of the positions and 20
      // of the UV.
      const int count = static_cast<int>(high - low + 1);
      const size_t first = low;
      l_QORVizVertexBufferEditHelper edit(&buffer);
      const float* const uv = edit.GetUV() ? edit.GetUV() + 2 * first : nullptr;
      mapping->ComputeTextureCoordinates(edit.GetVertices() + 3 * first, count, edit.GetNormals() + 3 * first,
                                         count, uv, uv ? count : 0, edit.GetTextures() + 3 * first);
    }
    // Comes after the block above, since the tangents depend on the coordinates that were just
    // written.
    buffer.ComputeTangentBinormal(&face);
  });
  buffer.SetTCsHaveBeenUpdated(1);
  if (!mapping) return;
  DropGroups();
  TextureCoordinatesChanged();
}

HRESULT QORVizUV3DRep::GetIndex(uint32_t id, unsigned& index) {
  unsigned before = 0;
  for (int place = 0; place <= QORVizIsopar; ++place) {
    // Counts QORVizFace and the type after it first, then the types from 0 on, and isopars last:
    // place 2 is type 0, place 3 type 1.
    const int type = place < 2 ? QORVizFace + place : place < QORVizIsopar ? place - 2 : place;
    const QORVizPrimitiveSet* const set = GetSet(static_cast<QORVizGeomType>(type));
    for (unsigned i = 0; set && i < set->GetNumberOfPrimitives(); ++i) {
      QORVizPrimitive* const primitive = set->GetPrimitive(i);
      // The comma stores the index before S_OK is returned; without a match `index` is left
      // untouched.
      if (primitive && primitive->GetId() == id) return index = before, S_OK;
      // Gaps are not counted: behind a primitive and a gap, the next primitive has index 1.
      before += primitive != nullptr;
    }
  }
  return E_FAIL;
}
