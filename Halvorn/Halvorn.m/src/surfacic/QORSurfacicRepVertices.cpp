// What a surfacic rep does with the vertices of its faces.
#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <unordered_map>
#include <unordered_set>

#include "graph/QORGraphRevision.h"
#include "graph/QORRepCallbackManager.h"
#include "graph/QORRepChange.h"
#include "mesh/QORBodyLook.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORVizExplodeGeometry.h"
#include "mesh/QORVizFaceVertices.h"
#include "mesh/QORVizRenumbering.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DVolumeGP.h"
#include "silhouettes/QOROutlineBuilder.h"
#include "surfacic/QORSurfacicRepExtras.h"

namespace {

using Entry = QORVizEditModeList_;
using View = QORViz3DFaceView;

// The list points into the vector, so the entries must not be added to, erased or moved while it
// is in use. What the callee writes through it shows up in the entries themselves.
QORVizPtrList<Entry> PointAt(std::vector<Entry>& entries) {
  QORVizPtrList<Entry> pointers;
  for (Entry& entry : entries) pointers.AppendItem(&entry);
  return pointers;
}

// Faces, one behind the other, each with the vertices that it uses.
struct JoinedFaces {
  // False for indices that lie outside the buffer.
  bool Add(const QOR3DFaceGP& face) {
    const QORViz3DFace* const own = QORVizRenumbering::GetIndices(face);
    const QORVizVertexBuffer* const buffer = face.GetVertexBuffer();
    View view;
    // A face without indices, buffer or readable view adds nothing and still counts as a success.
    if (!own || !buffer || !own->GetView(view)) return true;
    if (!QORVizRenumbering::CanChange(nullptr, *own, *buffer)) return false;
    _used.clear();
    QORVizRenumbering::CollectVertices(*own, _used);
    // Sorted and without duplicates, so that each vertex is copied once and its place can be found
    // by binary search below.
    std::ranges::sort(_used);
    _used.erase(std::unique(_used.begin(), _used.end()), _used.end());

    const QORVizFaceVertices source(view, buffer);
    // Counted in floats, not vertices, as are the indices written below.
    const size_t first = vertices.size();
    for (const size_t vertex : _used) {
      constexpr float None[3] = {};
      const float* const position = source.GetPosition(vertex);
      // Zeros stand in where the buffer has no normals. This keeps the two arrays equally long, so
      // that one index serves both.
      const float* const normal = source.HasNormals() ? source.GetNormal(vertex) : None;
      vertices.insert(vertices.end(), position, position + 3);
      normals.insert(normals.end(), normal, normal + 3);
    }
    for (const auto section : {View::Triangles, View::Strips, View::Fans}) {
      if (view.lengths[section])
        lengths[section].insert(lengths[section].end(), view.lengths[section],
                                view.lengths[section] + view.count[section]);
      for (unsigned i = 0, count = view.GetIndexCount(section); i < count; ++i) {
        // The place among the used vertices, times three, past what earlier faces left. With 12
        // floats before it and the vertices 5, 7 and 9 in use, vertex 7 has place 1 and gets the
        // index 12 + 3 = 15.
        const size_t place = std::ranges::lower_bound(_used, view.At(section, i)) - _used.begin();
        indices[section].push_back(static_cast<int>(first + 3 * place));
      }
    }
    return true;
  }

  std::vector<float> vertices, normals;
  std::vector<int> indices[3], lengths[3];

 private:
  std::vector<unsigned> _used;
};

// So that an edit stays in this body. Faces that edges or volumes name stay as they are.
void CopyShared(QORSurfacicRep& body) {
  // This return also skips the lines further down, so a body with edges or volumes gets no copies
  // at all.
  if (body.GeomNumberOfEdges() || body.GeomNumberOfElt(QORVolumeElement)) return;
  const auto isShared = [](const QORGraphicPrimitive* gp, const QORMetaClass* plain) {
    // Only objects of exactly the plain class are copied. A derived one would lose its own part in
    // the copy constructors used below.
    return gp->GetShareCount() > 1 && gp->GetMetaObject() == plain;
  };
  for (int i = 0; i < body.GeomNumberOfFaces(); ++i) {
    QOR3DFaceGP* const face = body.GeomFace(i);
    if (isShared(face, QOR3DFaceGP::MetaObject())) body.ReplaceFaceGP(i, face, new QOR3DFaceGP(*face));
  }
  for (const auto type : {QORBoundaryEdge, QORInternalSharpeEdge, QORInternalSmoothEdge, QORWireEdge}) {
    for (int i = 0; i < body.GeomNumberOfElt(type); ++i) {
      const QORGraphicPrimitive* const line = body.GeomElt(type, i);
      if (isShared(line, QOR3DLineGP::MetaObject()))
        body.ReplaceGeomElt(type, new QOR3DLineGP(static_cast<const QOR3DLineGP&>(*line)), i);
    }
  }
}

// From malloc; null when it is empty.
template <class T>
T* CopyOut(const std::vector<T>& values) {
  // The caller gets memory to be released with free, not delete. An empty array comes back as
  // null, and a failed allocation throws.
  if (values.empty()) return nullptr;
  void* const array = std::malloc(sizeof(T) * values.size());
  if (!array) throw std::bad_alloc();
  return static_cast<T*>(std::memcpy(array, values.data(), sizeof(T) * values.size()));
}

}  // namespace

// The shared buffer.

void QORSurfacicRep::SetVertexBuffer(QORVizVertexBuffer* buffer) {
  if (buffer == _buffer.get()) return;
  _buffer = QORHold(buffer);
  QORTellChange(*this, QORChange::Arrays);
}

const float* QORSurfacicRep::GetVertices() const {
  return _buffer ? _buffer->GetVerticesReadOnly() : nullptr;
}

int QORSurfacicRep::GetNumberOfVertices() const {
  // The number of floats, as in GroupFaces: 8 vertices give 24.
  return _buffer ? 3 * static_cast<int>(_buffer->GetNumberOfVertices()) : 0;
}

// Edit mode.

// Each face once, also those that only a volume has, with the edges on its vertices.
std::vector<Entry> QORSurfacicRep::ListFaces() const {
  std::vector<Entry> entries;
  // Where each face stands in the entries. The emplace comes last in the condition below, so a
  // face that is passed over gets no place, and each place found later is a valid index.
  std::unordered_map<const QOR3DBoundingGP*, size_t> places;
  const auto add = [&](QOR3DFaceGP* face, int level) {
    QORViz3DFace* const indices = QORVizRenumbering::GetIndices(*face);
    if (indices && face->GetVertexBuffer() && places.emplace(face, entries.size()).second)
      entries.push_back({indices, face, level, {}, face->GetVertexBuffer()});
  };
  for (int i = 0; i < GeomNumberOfFaces(); ++i) add(GeomFace(i), 0);
  // Level 0 is for the faces of the body and of its volumes, so the first LOD has level 1. A face
  // met twice keeps the level of its first entry.
  for (int i = 0; i < NumberOfLODs(); ++i) add(LODFace(i), i + 1);
  for (int i = 0; i < GeomNumberOfElt(QORVolumeElement); ++i) {
    const auto* const volume = QORSysDynamicCast<QOR3DVolumeGP>(GeomElt(QORVolumeElement, i));
    for (int k = 0; volume && k < volume->GetFaceList().Size(); ++k) add(volume->GetFaceList()[k], 0);
  }
  for (const QORGeomGPSet* set = _edges.get(); set; set = GetSetAfter(*set)) {
    for (int i = 0; i < set->GetSize(); ++i) {
      auto* const edge = QORSysDynamicCast<QOR3DEdgeGP>(set->GetGP(i));
      // Stays null when the primitive is no edge. Null is never a key in the map, so the search
      // then finds nothing. An edge is listed only with the first of its two bounding primitives.
      QOR3DBoundingGP *first = nullptr, *second;
      if (edge) edge->GetBoundingGPs(&first, &second);
      if (const auto place = places.find(first); place != places.end())
        entries[place->second].edges.AppendItem(edge);
    }
  }
  return entries;
}

HRESULT QORSurfacicRep::SetEditMode(int on) {
  // Compared as truth values, so that a second call with another nonzero number does not explode
  // the body again.
  if ((on != 0) == (EditMode() != 0)) return S_OK;
  return on ? ExplodeGeometry(1) : StripGeometry(1);
}

HRESULT QORSurfacicRep::ExplodeGeometry(int redraw) {
  // Has to come before ListFaces, because it replaces faces and the entries hold plain pointers to
  // them.
  CopyShared(*this);
  std::vector<Entry> entries = ListFaces();
  // Faces with a buffer of their own are already apart. Without a shared buffer no entry is left,
  // since ListFaces takes only faces that have one.
  std::erase_if(entries, [this](const Entry& entry) { return entry.vertexBuffer != _buffer.get(); });
  const HRESULT result = QORVizExplodeGeometry(PointAt(entries), _buffer.get(), redraw);
  if (FAILED(result)) return result;
  for (const Entry& entry : entries) {
    // Read after the call above, which reaches the entries through the pointers. The holder keeps
    // the buffer until the face has been given it.
    const QORHolder<QORVizVertexBuffer> own(entry.vertexBuffer);
    if (own) QORVizRenumbering::SetVertexBuffer(*entry.faceGP, *own, true);
  }
  _buffer.reset();
  BuffersChanged();
  return S_OK;
}

HRESULT QORSurfacicRep::StripGeometry(int redraw) {
  // Comes before the faces are listed, so that the entries and the welding see the buffers as they
  // are after the host's textures have returned.
  TakeHostTexturesBack();
  std::vector<Entry> entries = ListFaces();
  QORVizVertexBuffer* welded = nullptr;
  const HRESULT result = QORVizStripGeometry(PointAt(entries), welded, redraw);
  if (FAILED(result)) return result;
  // The body has to hold the new buffer before the faces are moved over to it.
  _buffer.reset(welded);
  for (const Entry& entry : entries) {
    // Faces already on the welded buffer need no move, and those whose buffer has no vertices keep
    // it.
    if (entry.vertexBuffer != welded && entry.vertexBuffer->HasVertices())
      QORVizRenumbering::SetVertexBuffer(*entry.faceGP, *welded, false);
  }
  BuffersChanged();
  return S_OK;
}

void QORSurfacicRep::TakeHostTexturesBack() {
  for (const Entry& entry : ListFaces()) entry.faceGP->HandleHostTextures(QORHostTextures::ComeBack);
  ForgetTextureCoordinates();
}

// Needed after each change of which buffer a face uses: it drops the outline builder and tells
// both the graph and the registered callbacks.
void QORSurfacicRep::BuffersChanged() {
  if (IsMappedForFrame()) QORGraphRevision::MappedVertices.Change();
  if (_extras) _extras->outlineBuilder.reset();
  QORTellChange(*this, QORChange::Arrays);
  QORRepCallbackManager::GetQORRepCallbackManager()->DispatchQORRepCallbacks(RepEvent::QORSurfacicRepModified,
                                                                             this);
}

// Texture coordinates.

void QORSurfacicRep::UpdateTextureCoordinates(QORMappingOperator* mapping) {
  constexpr unsigned AnyLayer = 0xFFFFFFFF;
  UpdateTextureCoordinatesWithLegacy(mapping, AnyLayer, 0, QORVisTextureCoordinateSet::s_DefaultTCSet);
}

// Both numbers are unnamed and have no effect, so the layer passed in makes no difference. Faces
// are mapped in three steps: choose a mapping for each, part them from shared buffers, then
// compute.
void QORSurfacicRep::UpdateTextureCoordinatesWithLegacy(QORMappingOperator* mapping, unsigned, unsigned,
                                                        const QORUnicodeString& set) {
  using Mapping = QORVisAppliedMaterial::Mapping;
  // What the rep itself was asked for. ChooseMapping weighs it against the materials of a face,
  // while LODs take it as it is.
  const Mapping ofReps{mapping, &set};
  std::vector<std::pair<QOR3DFaceGP*, Mapping>> mapped;
  std::vector<QOR3DFaceGP*> cleared;  // the coordinates of the host come back
  // A face with a mapping is computed anew. One without is cleared only if it still shows
  // coordinates that replaced the host's, and any other is left alone.
  const auto add = [&](QOR3DFaceGP* face, const Mapping& chosen) {
    const QORVizVertexBuffer* const buffer = face->GetVertexBuffer();
    if (chosen.mapping)
      mapped.emplace_back(face, chosen);
    else if (IsMappedForFrame() && buffer && buffer->GetHostTextures())
      cleared.push_back(face);
  };
  for (int i = 0; i < GeomNumberOfFaces(); ++i)
    add(GeomFace(i), QORVisAppliedMaterial::ChooseMapping(FindMaterials(i), ofReps));
  for (int i = 0; i < NumberOfLODs(); ++i) add(LODFace(i), ofReps);
  // A frame may be under way, which asks for no further one.
  if (!mapped.empty() && !EditMode() && FAILED(ExplodeGeometry(0))) return;
  // Coordinates are written per buffer, so a face that still shares one would change its
  // neighbours too.
  if (!mapped.empty() || !cleared.empty()) {
    std::unordered_set<const QOR3DFaceGP*> concerned(cleared.begin(), cleared.end());
    for (const auto& [face, chosen] : mapped) concerned.insert(face);
    std::vector<Entry> entries = ListFaces();
    std::erase_if(entries, [&](const Entry& entry) { return !concerned.contains(entry.faceGP); });
    if (QORVizLeaveSharedBuffers(entries)) BuffersChanged();
  }
  bool isChanged = false;
  // The operator |= always evaluates its right side, so every face is handled even after one has
  // reported a change.
  for (QOR3DFaceGP* const face : cleared) isChanged |= face->HandleHostTextures(QORHostTextures::ComeBack);
  // First for all: faces may have their vertices in common.
  for (const auto& [face, chosen] : mapped) face->HandleHostTextures(GetStepBeforeMapping());
  for (const auto& [face, chosen] : mapped) {
    face->ComputeTextureCoordinates(*chosen.mapping, *chosen.set);
    if (QORVizVertexBuffer* const buffer = face->GetVertexBuffer()) buffer->SetTCsHaveBeenUpdated(1);
  }
  if (isChanged || !mapped.empty()) TextureCoordinatesChanged();
}

void QORSurfacicRep::SetIsValidTC(int valid) {
  // Only the lowest bit marks the materials as mapped: 3 does, 2 does not. The base class gets the
  // whole value either way.
  if (valid & 1 && _extras) {
    for (const auto& own : _extras->materials)
      if (own) own->SetMapped();
    for (const auto& group : _extras->groups.GetAll()) group->GetMaterials().SetMapped();
  }
  QOR3DGeomRep::SetIsValidTC(valid);
}

int QORSurfacicRep::GetIsValidTC() {
  if (!QOR3DGeomRep::GetIsValidTC()) return 0;
  // Faces without a material of their own have null here and do not hold up the answer. Without
  // extras the base class alone decides.
  return !_extras ||
         (std::ranges::all_of(_extras->materials, [](auto& own) { return !own || own->IsMapped(); }) &&
          std::ranges::all_of(_extras->groups.GetAll(),
                              [](auto& group) { return group->GetMaterials().IsMapped(); }));
}

// All faces as one.

HRESULT QORSurfacicRep::GroupFaces(float*& vertices, int& vertexFloats, float*& normals, int& normalFloats,
                                   int*& triangles, int& triangleCount, int*& strips, int& stripCount,
                                   int*& stripLengths, int*& fans, int& fanCount, int*& fanLengths) const {
  JoinedFaces joined;
  bool isSound = true;
  for (int i = 0; isSound && i < GeomNumberOfFaces(); ++i) isSound = joined.Add(*GeomFace(i));
  // One bad face empties the whole result, so that the caller gets null arrays and zero counts
  // with E_FAIL, never part of a body.
  if (!isSound) joined = {};
  vertices = CopyOut(joined.vertices);
  normals = CopyOut(joined.normals);
  // Both counts are in floats and equal, since each vertex adds three to either array.
  vertexFloats = normalFloats = static_cast<int>(joined.vertices.size());
  triangles = CopyOut(joined.indices[View::Triangles]);
  // Counts triangles, not indices: 12 indices give 4. For strips and fans the count is that of the
  // lengths, so the caller has to add up the lengths to know how many indices there are.
  triangleCount = static_cast<int>(joined.indices[View::Triangles].size() / 3);
  strips = CopyOut(joined.indices[View::Strips]);
  stripLengths = CopyOut(joined.lengths[View::Strips]);
  stripCount = static_cast<int>(joined.lengths[View::Strips].size());
  fans = CopyOut(joined.indices[View::Fans]);
  fanLengths = CopyOut(joined.lengths[View::Fans]);
  fanCount = static_cast<int>(joined.lengths[View::Fans].size());
  return isSound ? S_OK : E_FAIL;
}
