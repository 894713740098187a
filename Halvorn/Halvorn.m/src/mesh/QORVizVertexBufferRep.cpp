/*
 * Holds a tessellated shape as one reference-counted vertex buffer, an array of primitive sets
 * that index it, and optional coarser faces as levels of detail. Sets and level faces handed in
 * are taken over, while the buffer gets a reference of its own. Texture mapping is the longest
 * path: it chooses a mapping for each face, brings host coordinates back, gives faces separate
 * vertices through Explode, and writes into the rep's buffer or a face's own. A face belongs to
 * the rep's buffer when its pointer equals _buffer or is null, so both must change together.
 */
#include "mesh/QORVizVertexBufferRep.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <new>
#include <numeric>
#include <utility>

#include "Math/QORTolerance.h"
#include "System/QORUnicodeString.h"
#include "adapters/VisSGBodyAdapter.h"
#include "base/QORSizeInBytes.h"
#include "geometry/CreateBoundingSphere.h"
#include "graph/QORGraphRevision.h"
#include "graph/QORRepCallbackManager.h"
#include "graph/QORRepChange.h"
#include "materials/QORVisAppliedMaterial.h"
#include "mesh/QORBodyLook.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORViz3DFaceTrianglesIterator.h"
#include "mesh/QORViz3DFaceVertexBuffer.h"
#include "mesh/QORVizRenumbering.h"
#include "mesh/l_QORVizVertexBufferEditHelper.h"
#include "picking/QORNearElements.h"
#include "primitives/QORMadePrimitives.h"
#include "reps/QORRepGeometry.h"
#include "silhouettes/QOROutlineBuilder.h"

QORImplementClass(QORVizVertexBufferRep, QOR3DRep);

namespace {

// The cast is unchecked, so the set must be one of type QORVizFace. An empty slot stays null, and
// callers test for it.
QORViz3DFace* FaceAt(QORVizPrimitiveSet& set, unsigned index) {
  return static_cast<QORViz3DFace*>(set.GetPrimitive(index));
}

// Null for a face that lies in the buffer of its rep.
QORVizVertexBuffer* GetOwnBuffer(const QORViz3DFace* face, const QORVizVertexBuffer* ofRep) {
  // A face with no buffer at all also gives null here, and so counts as lying in the buffer of the
  // rep.
  return face && face->GetVertexBuffer() != ofRep ? face->GetVertexBuffer() : nullptr;
}

// The face must have a buffer, which is used without a test. The coordinates are computed for the
// whole buffer, not just for the vertices of this face.
void MapOwnBuffer(QORViz3DFace& face, const QORMappingOperator& mapping, const QORUnicodeString& set,
                  QORHostTextures step) {
  QORVizVertexBuffer* const own = face.GetVertexBuffer();
  // Once for all faces that have it in common.
  if (step == QORHostTextures::Replace || !own->GetHostTextures()) own->HandleHostTextures(step);
  // After a Replace the buffer can be without texture coordinates, so room with three floats for
  // each is made before they are computed.
  if (step == QORHostTextures::Replace && !own->HasTextures()) {
    l_QORVizVertexBufferEditHelper(own).EnsureCapacity(own->GetNumberOfVertices(), own->GetNumberOfNormals(),
                                                       1, 3, own->HasUV(), own->HasTangents());
  }
  own->ComputeTextures(mapping, set, nullptr, face.GetNormalReadOnly());
  own->ComputeTangentBinormal(&face);
  own->SetTCsHaveBeenUpdated(1);
}

// For the vertices of some faces. All others keep the coordinates of the host.
void MakeRoom(QORVizVertexBuffer& buffer, const QORMappingOperator& mapping, const QORUnicodeString& name) {
  using Set = QORVisTextureCoordinateSet;
  // This call creates the set if need be, but it writes to every vertex. The rest of the function
  // undoes that, so that only faces passed to MapWithin afterwards end up mapped. Without host
  // textures there is nothing to go back to, and the computed values stay.
  buffer.ComputeTextures(mapping, name, nullptr, nullptr);
  auto* const set = const_cast<Set*>(buffer.GetTextureCoordinateSetConst(name));
  if (!buffer.GetHostTextures() || !set || !set->HasCoordinates() || set->GetDimension() != 3) return;
  // When the lookup hands back the very set that was just computed, the host has no coordinates to
  // copy, and the vertices are marked with Nowhere instead.
  if (const Set& host = buffer.GetHostSet(*set); &host != set)
    set->SupplyCoordinates(host.GetNumberOfVertices(), host.GetDimension(), host.GetCoordinates(), TCCopy);
  else
    std::fill_n(set->GetCoordinates(), size_t{3} * set->GetNumberOfVertices(), Set::Nowhere[0]);
}

// As if the face had vertices of its own, which it shares with no other any more.
void MapWithin(QORVizVertexBuffer& buffer, const QORViz3DFace& face, const QORMappingOperator& mapping,
               const QORUnicodeString& set) {
  std::vector<unsigned> vertices;
  QORVizRenumbering::CollectVertices(face, vertices);
  // Sorted and without duplicates, the list gives each vertex one place in the temporary buffer.
  // Corners 7, 2, 7 become 2, 7: vertex 2 is number 0 there and vertex 7 is number 1.
  std::ranges::sort(vertices);
  vertices.erase(std::unique(vertices.begin(), vertices.end()), vertices.end());
  const float* const normal = face.GetNormalReadOnly();
  // A face with one normal passes it to ComputeTextures directly, so 0 is given here in place of
  // the number of vertices.
  const QORHolder<QORVizVertexBuffer> own(
      QORVizRenumbering::CopyVertices(buffer, vertices, normal ? 0 : static_cast<unsigned>(vertices.size())));
  auto* const all = const_cast<QORVisTextureCoordinateSet*>(buffer.GetTextureCoordinateSetConst(set));
  // The copy below moves three floats for each vertex, so a set of another dimension is left as it
  // is.
  if (!own || !all || !all->HasCoordinates() || all->GetDimension() != 3 ||
      FAILED(own->ComputeTextures(mapping, set, nullptr, normal)))
    return;
  const float* from = own->GetTextureCoordinateSetConst(set)->GetCoordinates();
  // The temporary buffer is read in sequence while the target is addressed by the old number. For
  // vertices 2 and 7, floats 0 to 2 go to 6 to 8, and floats 3 to 5 go to 21 to 23.
  for (const unsigned vertex : vertices) {
    std::copy_n(from, 3, all->GetCoordinates() + size_t{3} * vertex);
    from += 3;
  }
}

// Stops at the first that answers false.
bool AllOwnMaterials(QORVizPrimitiveSet* faces, auto&& test) {
  // A missing set, or one without materials of its own, gives true, and so do primitives that have
  // none.
  for (unsigned i = 0; faces && faces->WithGraphicMaterial() && i < faces->GetNumberOfPrimitives(); ++i) {
    QORVisAppliedMaterial* const own = faces->GetVisAppliedMaterial(i);
    if (own && !test(*own)) return false;
  }
  return true;
}

}  // namespace

QORVizVertexBufferRep::QORVizVertexBufferRep() = default;

QORVizVertexBufferRep::~QORVizVertexBufferRep() {
  // Sent before anything is released, so that receivers still find the buffer, the sets and the
  // levels in place.
  QORRepCallbackManager::GetQORRepCallbackManager()->DispatchQORRepCallbacks(
      RepEvent::QORVizVertexBufferRepDeleted, this);
  if (_buffer) _buffer->Release();
  for (unsigned i = 0; i < _setCount; ++i) {
    if (_sets[i]) _sets[i]->Destroy();
  }
  std::free(_sets);
  // The flag decides only about the faces of levels. The sets are destroyed in either case and
  // have been told the mode themselves.
  for (unsigned i = 0; _ownsPrimitives && i < NumberOfLODs(); ++i) {
    if (_levels->faces[i]) _levels->faces[i]->Release();
  }
}

QORVizVertexBufferRep* QORVizVertexBufferRep::CreateRep() {
  return new QORVizVertexBufferRep;
}

QORVizVertexBufferRep* QORVizVertexBufferRep::CreateRep(QORVizVertexBuffer* buffer, unsigned count,
                                                        QORVizPrimitiveSet** sets) {
  QORVizVertexBufferRep* const rep = new QORVizVertexBufferRep;
  if (!rep) return nullptr;
  rep->SetVertexBuffer(buffer);
  // SetSets takes over the sets but not the array that lists them, so the array is freed here.
  rep->SetSets(count, sets);
  std::free(sets);
  return rep;
}

// Being noexcept, it makes a new expression answer null when memory runs out, without running the
// constructor. That is why CreateRep tests the pointer. Memory from here must go back through the
// operator delete below.
void* QORVizVertexBufferRep::operator new(size_t size) noexcept {
  return VisSGAllocate<VisSGVertexBufferRepAdapter>(size);
}
void QORVizVertexBufferRep::operator delete(void* rep) {
  VisSGFree(rep);
}

void QORVizVertexBufferRep::ListGeometry(QORRepGeometry& geometry) {
  for (unsigned i = 0; i < GetNbSets(); ++i) {
    QORVizPrimitiveSet& set = *GetSet(i);
    for (unsigned k = 0; k < set.GetNumberOfPrimitives(); ++k) {
      QORVizPrimitive* const packed = set.GetPrimitive(k);
      QORVizVertexBuffer* const own = set.WithVertexBuffer() ? set.GetVertexBuffer(k) : nullptr;
      // The nearest attributes win: those of the primitive, then those of its set, then those of
      // the rep. The buffer is chosen the same way, with the rep's as the fallback.
      const QORGraphicAttributeSet *const each = set.GetGraphicAttributeSet(k),
                                          *const look = each ? each : set.GetGraphicAttributeSet();
      if (packed) geometry.Add(QORMakePrimitive(*packed, own ? own : _buffer), look ? *look : GetRepGAS());
    }
  }
}

// They may not be all: faces can have vertices of their own, and free lines and points do.
void QORVizVertexBufferRep::FollowPoints(const float* points, int count) {
  if (!LeaveBounds(points, count)) return;
  QORSphereAroundAll all;
  // The old bounds go into the new sphere, so it can only grow. Points that move inwards do not
  // shrink it.
  all.Add(GetOwnBounds());
  all.Add(QORGetSphereAround(points, count));
  QOR3DRep::SetBoundingElement(all.Get());
}

QOROutlineBuilder* QORVizVertexBufferRep::GetOutlineBuilder() {
  if (!_outlineBuilder) _outlineBuilder = std::make_unique<QOROutlineBuilder>();
  return _outlineBuilder.get();
}

IVisSG3DBody* QORVizVertexBufferRep::GetIVisSG3DBody() const {
  return static_cast<IVisSG3DBody*>(GetInterface());
}

void QORVizVertexBufferRep::SetVertexBuffer(QORVizVertexBuffer* buffer) {
  if (IsMappedForFrame()) QORGraphRevision::MappedVertices.Change();
  // The new reference is taken before the old one is given up. In the other order, setting the
  // same buffer again could destroy it in between.
  if (buffer) buffer->AddRef();
  if (_buffer) _buffer->Release();
  _buffer = buffer;
  QORTellChange(*this, QORChange::Arrays);
}

void QORVizVertexBufferRep::DropDerived(bool isOtherShape) {
  QOR3DRep::DropDerived(isOtherShape);
  // The builder itself is kept, and only its faces go, and only for another shape. Groups and near
  // elements are dropped on every call.
  if (isOtherShape && _outlineBuilder) _outlineBuilder->DropFaces();
  DropGroups();
  for (unsigned i = 0; i < _setCount; ++i) QORNearElements::Forget(_sets[i]);
}

// Sets.

void QORVizVertexBufferRep::SetSets(unsigned count, QORVizPrimitiveSet* const* sets) {
  if (_sets || !sets) return;
  for (unsigned i = 0; i < count; ++i) AddSet(sets[i]);
}

// A null set takes up a slot too, which is why loops over the sets test each entry.
void QORVizVertexBufferRep::AddSet(QORVizPrimitiveSet* set) {
  const bool fits = _setCount < MaxSets;
  void* const grown = fits ? std::realloc(_sets, (_setCount + 1) * sizeof *_sets) : nullptr;
  // A failed realloc leaves the old array valid, so _sets stays untouched until the result is
  // known. The new set is destroyed on both ways out, but only lack of memory throws: a sixteenth
  // set disappears without an error.
  if (!grown) {
    if (set) set->Destroy();
    if (fits) throw std::bad_alloc();
    return;
  }
  _sets = static_cast<QORVizPrimitiveSet**>(grown);
  _sets[_setCount++] = set;
}

QORVizPrimitiveSet* QORVizVertexBufferRep::GetSet(QORVizGeomType type) const {
  for (unsigned i = 0; i < _setCount; ++i) {
    if (_sets[i] && _sets[i]->GetGeomType() == type) return _sets[i];
  }
  return nullptr;
}

void QORVizVertexBufferRep::SetAllocMode(int mode) {
  // Only the lowest bit counts for the rep, while the sets get the whole mode. From here on the
  // flag decides whether AddLOD, SetLevel and the destructor release faces of levels.
  _ownsPrimitives = mode & 1;
  for (unsigned i = 0; i < _setCount; ++i) {
    if (_sets[i]) _sets[i]->SetAllocMode(mode);
  }
}

// Walks through the kinds in drawing order and takes off the count of each set passed. With 10
// faces, then sets of 4 and 3 edges, index 15 becomes 5 after the faces and 1 after the first edge
// set, so it names edge 1 of the second.
QORVizPrimitive* QORVizVertexBufferRep::RetrievePrimitiveFromDrawingIndex(unsigned index) const {
  QORVizPrimitive* found = nullptr;
  // Whether the primitive lies in one of the sets, of which only the first may count.
  const auto search = [&](std::initializer_list<QORVizGeomType> types, bool onlyFirst) {
    for (unsigned i = 0; i < _setCount; ++i) {
      // Sets of one group are visited in the order in which the rep stores them, not in the order
      // of the types in the list. Changing either order shifts the indices.
      if (!_sets[i] || std::ranges::find(types, _sets[i]->GetGeomType()) == types.end()) continue;
      const unsigned count = _sets[i]->GetNumberOfPrimitives();
      // The comma stores the primitive and answers true even when the slot is empty, so the search
      // ends there with null and does not run on into later sets.
      if (index < count) return found = _sets[i]->GetPrimitive(index), true;
      index -= count;
      if (onlyFirst) return false;
    }
    return false;
  };
  // The short circuit stops at the first group that holds the index. Until then the lambda lowers
  // the same index, so each search continues with what the one before left over.
  search({QORVizFace}, true) ||
      search({QORVizBoundaryEdge, QORVizInternalSharpEdge, QORVizInternalSmoothEdge, QORVizEdge}, false) ||
      search({QORVizBoundaryPoint, QORVizInternalSharpPoint, QORVizInternalSmoothPoint, QORVizSurfacicPoint,
              QORVizFreePoint},
             false) ||
      search({QORVizWireEdge}, true) || search({QORVizOtherGeom}, true) || search({QORVizIsopar}, true);
  return found;
}

// Levels of detail.

void QORVizVertexBufferRep::SetSag(float sag) {
  _sag = sag;
  // The sag of the rep is kept twice once there are levels, and both copies must agree.
  if (_levels) _levels->sags[0] = sag;
}

void QORVizVertexBufferRep::SetLevels(const std::vector<float>& sags) {
  _levels = std::make_unique<Levels>();
  _levels->faces.resize(sags.size());
  _levels->attributes.resize(sags.size());
  // There is one sag more than there are faces. With a _sag of 0.1 and levels of 0.5 and 2, the
  // list is 0.1, 0.5, 2, and LODSag(0) reads entry 1, which is 0.5.
  _levels->sags = {_sag};
  _levels->sags.insert(_levels->sags.end(), sags.begin(), sags.end());
}

void QORVizVertexBufferRep::SetLevel(unsigned level, QORViz3DFace* face,
                                     const QORGraphicAttributeSet& attributes) {
  // The level takes over the caller's reference without adding one. It must exist already, since
  // the index is not checked.
  QORViz3DFace* const former = std::exchange(_levels->faces[level], face);
  if (former && _ownsPrimitives) former->Release();
  _levels->attributes[level] = attributes;
}

void QORVizVertexBufferRep::AddLOD(QORViz3DFace* face, float sag, const QORGraphicAttributeSet& attributes) {
  if (!face) return;
  // The caller has given its reference away in any case, so a face that finds no room is released
  // here if the rep owns its primitives.
  if (NumberOfLODs() == MaxLevels) {
    if (_ownsPrimitives) face->Release();
    return;
  }
  // An empty list still creates the entry for the rep's own sag, without which the sags pushed
  // below would be off by one.
  if (!_levels) SetLevels({});
  _levels->faces.push_back(face);
  _levels->attributes.push_back(attributes);
  _levels->sags.push_back(sag);
}

QORViz3DFace* QORVizVertexBufferRep::LODFace(unsigned level) const {
  return level < NumberOfLODs() ? _levels->faces[level] : nullptr;
}
const QORGraphicAttributeSet* QORVizVertexBufferRep::LODAttribute(unsigned level) const {
  return level < NumberOfLODs() ? &_levels->attributes[level] : nullptr;
}
float QORVizVertexBufferRep::LODSag(unsigned level) const {
  return level < NumberOfLODs() ? _levels->sags[level + 1] : 0;
}
HRESULT QORVizVertexBufferRep::GetLODAttribute(unsigned level, QORGraphicAttributeSet& attributes) const {
  // The caller's attributes are left unchanged on failure.
  if (level >= NumberOfLODs()) return E_FAIL;
  attributes = _levels->attributes[level];
  return S_OK;
}

unsigned QORVizVertexBufferRep::GetFirstAvailableLOD() const {
  unsigned level = 0;
  while (level < NumberOfLODs() && !_levels->faces[level]) ++level;
  return level;
}

// For faces null, A, null, B, C this answers 2, as counting from the coarse end stops at the gap,
// while GetFirstAvailableLOD answers 1.
unsigned QORVizVertexBufferRep::GetNbLODsUnStreamed() const {
  const unsigned total = NumberOfLODs();
  unsigned count = 0;
  while (count < total && _levels->faces[total - 1 - count]) ++count;
  return count;
}

// What most faces look like.

namespace {

// Of the sphere around all corners; 0 for a face without triangles.
float GetRadius(QORViz3DFace& face, const QORVizVertexBuffer& buffer) {
  // Checking the largest index once lets the loop below read positions without testing each
  // corner.
  if (face.GetMaxIndex() >= buffer.GetNumberOfVertices()) return 0;
  const QORViz3DFaceTrianglesIterator corners(&face);
  const float* const positions = buffer.GetVerticesReadOnly();
  std::vector<float> points;
  for (unsigned i = 0; positions && i < corners.GetNbIndices(); ++i) {
    const float* const point = positions + size_t{3} * corners.GetIndex(i);
    points.insert(points.end(), point, point + 3);
  }
  float centre[3], radius;
  CreateBoundingSphere(centre, radius, points.data(), static_cast<int>(points.size()));
  return radius;
}

}  // namespace

const QORGraphicAttributeSet* QORVizVertexBufferRep::DominantAttribute() {
  QORVizPrimitiveSet* const faces = GetSet(QORVizFace);
  if (!faces) return nullptr;
  // Without attributes for each face there is nothing to weigh, as they share those of the set.
  if (!faces->WithGAS()) return faces->GetGraphicAttributeSet();
  const unsigned count = faces->GetNumberOfPrimitives();
  if (count == 1) return faces->GetGraphicAttributeSet(0);

  const std::atomic_ref known(_dominantFace);  // renders on several threads ask
  int dominant = known;
  QORBodyLook::ColorWeights weights;
  // Skipped when the face is known already. Otherwise each face counts with the radius of the
  // sphere around it, and faces without attributes or vertices do not count.
  for (unsigned i = 0; dominant < 0 && i < count; ++i) {
    const QORGraphicAttributeSet* const attributes = faces->GetGraphicAttributeSet(i);
    QORViz3DFace* const face = FaceAt(*faces, i);
    const QORVizVertexBuffer* const buffer =
        face && face->GetVertexBuffer() ? face->GetVertexBuffer() : _buffer;
    if (attributes && face && buffer)
      weights.Add(static_cast<int>(i), *attributes, GetRadius(*face, *buffer));
  }
  // Threads that arrive together may each do the weighing, which costs time but needs no lock. A
  // negative result is stored as well but reads as unknown, so the next call weighs again.
  if (dominant < 0) known = dominant = weights.GetHeaviest();
  return dominant < 0 ? nullptr : faces->GetGraphicAttributeSet(dominant);
}

// Texture coordinates.

HRESULT QORVizVertexBufferRep::Explode() {
  QORVizPrimitiveSet* const faces = GetSet(QORVizFace);
  // Without a buffer or faces the rep is not marked as exploded, so a later call can still do the
  // work.
  if (_isExploded || !_buffer || !faces) return S_OK;
  const unsigned oldCount = _buffer->GetNumberOfVertices();
  // What each new vertex was, and its normal. Copied are the vertices of faces with one normal, and those
  // that another face has.
  std::vector<unsigned> origins(oldCount), used;
  std::iota(origins.begin(), origins.end(), 0);
  // Zero to begin with, so vertices beyond the normals of the buffer get a zero normal.
  std::vector<float> normals(size_t{3} * oldCount);
  if (const float* const own = _buffer->GetNormalsReadOnly())
    std::copy_n(own, size_t{3} * std::min(_buffer->GetNumberOfNormals(), oldCount), normals.data());
  constexpr unsigned None = 0xFFFFFFFF;
  std::vector<unsigned> numbers(oldCount, None);  // in the face at hand
  std::vector<bool> isTaken(oldCount);
  for (unsigned i = 0; i < faces->GetNumberOfPrimitives(); ++i) {
    QORViz3DFace* const face = FaceAt(*faces, i);
    if (!face || GetOwnBuffer(face, _buffer)) continue;
    float normal[3];
    const bool isFlat = face->GetNormalReadOnly();
    if (isFlat) std::copy_n(face->GetNormalReadOnly(), 3, normal);
    QORViz3DFaceTrianglesIterator corners(face);
    for (unsigned k = 0; k < corners.GetNbIndices(); ++k) {
      const unsigned old = corners.GetIndex(k);
      if (old >= oldCount) continue;
      // Only the first time a face meets a vertex is a number chosen. Later corners of the same
      // face reuse it, so its triangles stay connected.
      if (numbers[old] == None) {
        used.push_back(old);
        numbers[old] = old;
        if (isFlat || isTaken[old]) {
          // Copied out first, because the insert below may move the storage of the vector and must
          // not read from it.
          if (!isFlat) std::copy_n(&normals[size_t{3} * old], 3, normal);
          numbers[old] = static_cast<unsigned>(origins.size());
          origins.push_back(old);
          normals.insert(normals.end(), normal, normal + 3);
        }
        // A flat face uses only copies and leaves the original free, so a later face without a
        // single normal can still keep it.
        isTaken[old] = isTaken[old] || !isFlat;
      }
      if (numbers[old] != old) corners.SetIndex(k, numbers[old]);
    }
    // Resetting just the vertices that were used keeps the cost in proportion to the face and not
    // to the whole buffer.
    for (const unsigned old : used) numbers[old] = None;
    used.clear();
  }

  const QORHolder<QORVizVertexBuffer> exploded(QORVizRenumbering::CopyVertices(*_buffer, origins, 0));
  if (!exploded) throw std::bad_alloc();
  {
    // The inner scope ends the edit before faces receive the buffer. One normal for each vertex is
    // reserved, which the copy of the collected normals relies on.
    const unsigned count = exploded->GetNumberOfVertices();
    l_QORVizVertexBufferEditHelper edit(exploded.get());
    edit.EnsureCapacity(count, count, 0, exploded->HasTextures() ? 3 : 0, 0, 0);
    std::ranges::copy(normals, edit.GetNormals());
  }
  // The faces must move before _buffer does. GetOwnBuffer compares with _buffer, so after
  // SetVertexBuffer they would seem to have buffers of their own and keep the old one.
  for (unsigned i = 0; i < faces->GetNumberOfPrimitives(); ++i) {
    QORViz3DFace* const face = FaceAt(*faces, i);
    if (face && !GetOwnBuffer(face, _buffer)) face->SetVertexBuffer(exploded.get());
  }
  SetVertexBuffer(exploded.get());
  _isExploded = true;
  return S_OK;
}

void QORVizVertexBufferRep::UpdateTextureCoordinates(QORMappingOperator* mapping) {
  constexpr unsigned AnyLayer = 0xFFFFFFFF;
  UpdateTextureCoordinatesWithLegacy(mapping, AnyLayer, 0,
                                     QORUnicodeString(QORVisTextureCoordinateSet::s_DefaultTCSet));
}

// The layer and the inheritance are not used here, so whatever the caller passes for them makes no
// difference.
void QORVizVertexBufferRep::UpdateTextureCoordinatesWithLegacy(QORMappingOperator* mapping, unsigned,
                                                               unsigned, const QORUnicodeString& set) {
  QORVizPrimitiveSet* const faces = GetSet(QORVizFace);
  const unsigned count = faces ? faces->GetNumberOfPrimitives() : 0;
  std::vector<QORVisAppliedMaterial::Mapping> chosen(count);
  for (unsigned i = 0; i < count; ++i)
    chosen[i] = QORVisAppliedMaterial::ChooseMapping(faces->GetVisAppliedMaterial(i), {mapping, &set});
  const bool isChanged = TakeHostTexturesBack();  // the last frame may have mapped others
  // With no mapping for the rep or any face, the work ends with the host's coordinates restored,
  // and a change is told only if there was one.
  if (!mapping && std::ranges::all_of(chosen, [](const auto& none) { return !none.mapping; })) {
    if (isChanged) TextureCoordinatesChanged();
    return;
  }
  // Must come before _buffer is used below, since it can put another buffer in its place.
  Explode();
  const QORHostTextures step = GetStepBeforeMapping();
  // A mapping that comes only from a face's material reaches the shared buffer just while the rep
  // is mapped for a frame. At other times such faces are passed over unless they have a buffer of
  // their own.
  const bool mapsWithin = _buffer && (mapping || IsMappedForFrame());
  if (mapsWithin) _buffer->HandleHostTextures(step);
  std::vector<QORUnicodeString> sets;  // that the buffer has room for
  for (unsigned i = 0; i < count; ++i) {
    QORViz3DFace* const face = FaceAt(*faces, i);
    if (!face || !chosen[i].mapping) continue;
    if (GetOwnBuffer(face, _buffer)) {
      MapOwnBuffer(*face, *chosen[i].mapping, *chosen[i].set, step);
    } else if (mapsWithin) {
      // MakeRoom resets the coordinates of the whole set, so it may run only once for each name,
      // before the first face. If faces 0 and 2 use one set and face 1 another, a second run at
      // face 2 would wipe out face 0.
      if (std::ranges::find(sets, *chosen[i].set) == sets.end()) {
        MakeRoom(*_buffer, *chosen[i].mapping, *chosen[i].set);
        sets.push_back(*chosen[i].set);
      }
      MapWithin(*_buffer, *face, *chosen[i].mapping, *chosen[i].set);
    }
  }
  if (mapsWithin) _buffer->SetTCsHaveBeenUpdated(1);
  // Levels follow only the mapping of the rep, not those of materials. One without a buffer is
  // left out, since MapOwnBuffer needs it.
  for (unsigned level = 0; mapping && level < NumberOfLODs(); ++level) {
    QORViz3DFace* const face = _levels->faces[level];
    if (face && face->GetVertexBuffer()) MapOwnBuffer(*face, *mapping, set, step);
  }
  DropGroups();
  TextureCoordinatesChanged();
}

bool QORVizVertexBufferRep::TakeHostTexturesBack() {
  if (!IsMappedForFrame()) return false;
  bool isChanged = false;
  // A buffer that several faces share is visited more than once. The flag is only ever raised, so
  // a later visit that changes nothing does not hide the first.
  const auto takeBack = [&](QORVizVertexBuffer* buffer) {
    if (buffer && buffer->HandleHostTextures(QORHostTextures::ComeBack)) isChanged = true;
  };
  takeBack(_buffer);
  QORVizPrimitiveSet* const faces = GetSet(QORVizFace);
  for (unsigned i = 0; faces && i < faces->GetNumberOfPrimitives(); ++i)
    takeBack(GetOwnBuffer(FaceAt(*faces, i), _buffer));
  for (unsigned level = 0; level < NumberOfLODs(); ++level)
    if (QORViz3DFace* const face = _levels->faces[level]) takeBack(face->GetVertexBuffer());
  if (isChanged) DropGroups();
  return isChanged;
}

void QORVizVertexBufferRep::SetIsValidTC(int valid) {
  // The lambda always answers true, because a false would stop the walk before the remaining
  // materials are marked.
  if (valid & 1) AllOwnMaterials(GetSet(QORVizFace), [](auto& own) { return own.SetMapped(), true; });
  QOR3DRep::SetIsValidTC(valid);
}

// One material that is not mapped yet is enough to make the coordinates of the whole rep invalid.
int QORVizVertexBufferRep::GetIsValidTC() {
  return QOR3DRep::GetIsValidTC() &&
         AllOwnMaterials(GetSet(QORVizFace), [](const auto& own) { return own.IsMapped(); });
}

unsigned QORVizVertexBufferRep::GetSizeInBytes(int mode) {
  constexpr size_t LevelSize = sizeof(void*) + sizeof(QORGraphicAttributeSet) + sizeof(float);
  const size_t arrays = NumberOfLODs() * LevelSize + _setCount * sizeof(void*);
  // Modes 2 and 3 leave out the buffer and the faces of levels. Mode 2 still asks the sets, with
  // mode 2 as well, while mode 3 skips them; any other mode asks everything with mode 1.
  const bool withContent = mode != 2 && mode != 3;
  size_t content = 0;
  for (unsigned i = 0; mode != 3 && i < _setCount; ++i) {
    if (_sets[i]) content += _sets[i]->GetSizeInBytes(withContent ? 1 : 2);
  }
  if (withContent) {
    if (_buffer) content += _buffer->GetSizeInBytes(1);
    for (unsigned i = 0; i < NumberOfLODs(); ++i) {
      if (_levels->faces[i]) content += _levels->faces[i]->GetSizeInBytes(1);
    }
  }
  return QORSizeInBytes(mode, sizeof(QORVizVertexBufferRep), arrays, content,
                        [this](int m) { return QOR3DRep::GetSizeInBytes(m); });
}
