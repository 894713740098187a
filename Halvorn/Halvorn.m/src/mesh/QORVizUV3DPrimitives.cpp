/*
 * Links coarse faces and edges as neighbours, draws them over the right vertex buffer and looks
 * after the two index lists of an edge. Faces and edges hold plain pointers to each other, so
 * whichever ends takes itself out of the other's list, under one mutex. An edge has its own
 * indices for the first face and may have a second list for the second; whatever changes count,
 * width or packing must treat both alike. Cell shows the same neighbours through a general
 * interface, made on request by QueryInterface.
 */
#include "mesh/QORVizUV3DPrimitives.h"

#include <atomic>
#include <mutex>

#include "Engine/IVisSG.h"
#include "System/QORHolder.h"
#include "mesh/QORVizArrays.h"
#include "render/QORRender.h"
#include "surfacic/QORUVGeometry.h"

namespace {

// A face or an edge as a cell of its body, which it keeps alive. Each is a neighbour of the other.
class Cell final : public IVisSGCell {
 public:
  // The cell starts with one reference, which belongs to the caller.
  static HRESULT Create(QORVizPrimitive& primitive, void** out) {
    if (!out) return E_INVALIDARG;
    *out = static_cast<IVisSGCell*>(new Cell(primitive));
    return S_OK;
  }

  // The primitive answers, so asking a cell for IVisSGCell gives a new cell, not this one. To tell
  // whether two cells mean the same primitive, compare GetObject.
  HRESULT QueryInterface(const GUID& iid, void** out) override {
    return _primitive->QueryInterface(iid, out);
  }
  uint32_t AddRef() override { return ++_references; }
  uint32_t Release() override {
    const uint32_t left = --_references;
    if (left == 0) delete this;
    return left;
  }
  void* GetObject() override { return _primitive.get(); }

  HRESULT GetDimension(unsigned& dimension) override { return dimension = _face ? 2 : 1, S_OK; }
  HRESULT GetId(_VisDataType type, void* value) override {
    if (type != VisDataType_UInt32 || !value) return E_INVALIDARG;
    *static_cast<uint32_t*>(value) = _primitive->GetId();
    return S_OK;
  }
  // The state is the number of the next place.
  HRESULT StartIteration(void*& state) override { return state = nullptr, S_OK; }
  HRESULT GetNext(void*& state, IVisSGCell*& neighbour) override {
    auto place = static_cast<unsigned>(reinterpret_cast<uintptr_t>(state));
    // An edge that lost its first face has place 0 empty but may still have a second face. The
    // iteration then starts at place 1 and leaves state 2 behind.
    if (place == 0 && !GetNeighbour(0)) ++place;
    QORVizPrimitive* const next = GetNeighbour(place);
    if (!next) return E_FAIL;
    // The new cell carries a reference that the caller has to release.
    neighbour = new Cell(*next);
    state = reinterpret_cast<void*>(uintptr_t{place} + 1);
    return S_OK;
  }
  HRESULT EndIteration(void*&) override { return S_OK; }

 private:
  explicit Cell(QORVizPrimitive& primitive)
      : _primitive(QORHold(&primitive)), _face(dynamic_cast<QORVizUV3DFace*>(&primitive)) {}

  QORVizPrimitive* GetNeighbour(unsigned place) const {
    // The cast is unchecked: what isn't a face must be an edge, and only these two classes create
    // cells here.
    if (!_face) return static_cast<QORVizUV3DEdge&>(*_primitive).GetFace(place);
    return place < _face->GetEdges()->Size() ? _face->GetEdges()->begin()[place] : nullptr;
  }

  const QORHolder<QORVizPrimitive> _primitive;
  // Null for an edge.
  const QORVizUV3DFace* const _face;
  std::atomic<uint32_t> _references{1};
};

// Neighbours may end at once: what goes during a frame is deleted by the thread that ends the frame.
constinit std::mutex neighboursMutex;

}  // namespace

// Faces.

QORVizUV3DFace::QORVizUV3DFace(const QORVizUV3DFace& source)
    : QORViz3DFace(source), _isForward(source._isForward), _id(source._id) {}

QORVizUV3DFace::~QORVizUV3DFace() {
  DisconnectFromAdjacentCells();
}

void QORVizUV3DFace::Draw(QORRender& render) {
  // The buffer stays current after the call, whereas an edge puts the former one back.
  if (QORVizVertexBuffer* const buffer = GetVertexBuffer()) render.SetCurrentVertexBuffer(buffer);
  render.DrawQORVizUV3DFace(this);
}

void QORVizUV3DFace::Draw(QORRender& render, QOR3DViewpoint* viewpoint, QOR3DViewport* viewport) {
  if (QORVizVertexBuffer* const buffer = GetVertexBuffer()) render.SetCurrentVertexBuffer(buffer);
  render.DrawQORVizUV3DFace(this, viewpoint, viewport);
}

void QORVizUV3DFace::Empty() {
  QORViz3DFace::Empty();
  _id = 0;
}

HRESULT QORVizUV3DFace::QueryInterface(const GUID& iid, void** out) {
  if (iid == IID_IVisSGCell) return Cell::Create(*this, out);
  return iid == IID_IVisSGPrimitive ? AnswerInterface(out) : QORViz3DFace::QueryInterface(iid, out);
}

// Changes the side of the face only; the edge learns of it through its own AddFace. An edge added
// twice is listed twice. It takes no lock, because the copy constructor of the edge calls it with
// the mutex held, which can't be locked again.
void QORVizUV3DFace::AddEdge(QORVizUV3DEdge* edge) {
  if (edge) _edges.Append(edge);
}

HRESULT QORVizUV3DFace::GetBorderEdges(unsigned& count, QORViz3DEdge**& edges) {
  // The array remains the face's own, and an AddEdge that needs more room replaces it.
  edges = reinterpret_cast<QORViz3DEdge**>(GetEdges(count));
  return S_OK;
}

void QORVizUV3DFace::DisconnectFromAdjacentCells() {
  const std::lock_guard lock(neighboursMutex);
  // RemoveFace changes only the edge, so the list can be walked while it runs.
  for (QORVizUV3DEdge* const edge : _edges) edge->RemoveFace(this);
  _edges.Clear();
}

// Edges.

void QORVizUV3DEdge::ForEachFace(auto&& action) const {
  // Empty places are skipped. The action may change the lists of the faces, but not those of this
  // edge.
  for (unsigned i = 0; i < 2 + (_moreFaces ? _moreFaces->Size() : 0); ++i) {
    if (GetFace(i)) action(*GetFace(i));
  }
}

QORVizUV3DEdge::QORVizUV3DEdge(const QORVizUV3DEdge& source)
    : QORViz3DEdge(source), _faces{source._faces[0], source._faces[1]}, _id(source._id) {
  StoreSecondList(source.GetIndicesInFace2(), GetIndexType(), GetIndexType());
  // The first two places are copied above, empty or not; the further ones have no gaps, so the
  // first null ends them.
  for (unsigned i = 2; source.GetFace(i); ++i) {
    if (!_moreFaces) _moreFaces = std::make_unique<QORVizTinyPtrList<QORVizUV3DFace>>();
    _moreFaces->Append(source.GetFace(i));
  }
  const std::lock_guard lock(neighboursMutex);
  // Without this a face that ends would leave its pointer behind in the copy. A face in both
  // places lists the edge twice, and LeaveFaces takes it out as often.
  ForEachFace([this](QORVizUV3DFace& face) { face.AddEdge(this); });
}

QORVizUV3DEdge::~QORVizUV3DEdge() {
  LeaveFaces();
}

void QORVizUV3DEdge::LeaveFaces() {
  const std::lock_guard lock(neighboursMutex);
  // A face that doesn't list the edge ignores the call, as may happen after SetFace1, which tells
  // the face nothing.
  ForEachFace([this](QORVizUV3DFace& face) { face.RemoveEdge(this); });
}

// An edge without faces may follow, which needs the buffer of the rep.
void QORVizUV3DEdge::DrawOverItsBuffer(QORRender& render, auto&& draw) const {
  QORVizVertexBuffer *const own = GetVertexBuffer(), *const former = render.GetCurrentVertexBuffer();
  // Without a buffer of its own the edge is drawn over the current one, and a buffer that is
  // already current needs no switch.
  if (!own || own == former) return draw();
  render.SetCurrentVertexBuffer(own);
  draw();
  render.SetCurrentVertexBuffer(former);
}

void QORVizUV3DEdge::Draw(QORRender& render) {
  // Seams are left out here, while the overload with a viewpoint hands them to the render.
  if (!IsSeam()) DrawOverItsBuffer(render, [&] { render.DrawQORVizUV3DEdge(this); });
}

void QORVizUV3DEdge::Draw(QORRender& render, QOR3DViewpoint* viewpoint, QOR3DViewport* viewport) {
  DrawOverItsBuffer(render, [&] { render.DrawQORVizUV3DEdge(this, viewpoint, viewport); });
}

// It leaves the lists of its faces: it could not do so at its end any more.
void QORVizUV3DEdge::Empty() {
  // Must come first, since it finds the faces through the places that are cleared below.
  LeaveFaces();
  _secondList.reset();
  QORViz3DEdge::Empty();
  _faces[0] = _faces[1] = nullptr;
  _moreFaces.reset();
}

HRESULT QORVizUV3DEdge::QueryInterface(const GUID& iid, void** out) {
  return iid == IID_IVisSGCell ? Cell::Create(*this, out) : QORViz3DEdge::QueryInterface(iid, out);
}

void QORVizUV3DEdge::AddFace(QORVizUV3DFace* face) {
  if (!face) return;
  if (!_moreFaces && !(_faces[0] && _faces[1])) {
    // The comparison serves as the index: 0 while the first place is free, otherwise 1.
    _faces[_faces[0] != nullptr] = face;
    return;
  }
  if (!_moreFaces) _moreFaces = std::make_unique<QORVizTinyPtrList<QORVizUV3DFace>>();
  _moreFaces->Append(face);
}

// Takes no lock, as DisconnectFromAdjacentCells calls it with the mutex held.
void QORVizUV3DEdge::RemoveFace(QORVizUV3DFace* face) {
  if (!face) return;
  if (_faces[0] == face) _faces[0] = nullptr;
  // The last of the further faces moves up, and `face` then names that one, so that the next line
  // takes it out of its old place. From A, B and further C, D, removing B leaves A, D and further
  // C. Reading before the end is valid because the further list is never empty.
  if (_faces[1] == face) face = _faces[1] = _moreFaces ? _moreFaces->end()[-1] : nullptr;
  if (_moreFaces) _moreFaces->Remove(face);
  if (_moreFaces && _moreFaces->Size() == 0) _moreFaces.reset();
}

HRESULT QORVizUV3DEdge::SetAdjacentFaces(QORVizUV3DFace* face1, QORVizUV3DFace* face2) {
  // Neither the former faces nor the new ones are told, so their edge lists stay as they are.
  _faces[0] = face1, _faces[1] = face2;
  return S_OK;
}

QORVizUV3DFace* QORVizUV3DEdge::GetFace(unsigned index) const {
  // Null at 0 or 1 means an empty place, not the end; from 2 on it means the end.
  if (index < 2) return _faces[index];
  return _moreFaces && index - 2 < _moreFaces->Size() ? _moreFaces->begin()[index - 2] : nullptr;
}

unsigned QORVizUV3DEdge::GetNumberOfFaces() const {
  unsigned count = 0;
  // Empty places don't count, so the result is no bound for GetFace: with only a second face it is
  // 1, yet that face has index 1.
  ForEachFace([&](QORVizUV3DFace&) { ++count; });
  return count;
}

HRESULT QORVizUV3DEdge::GetAdjacentFaces(QORViz3DFace*& face1, QORViz3DFace*& face2) {
  face1 = _faces[0], face2 = _faces[1];
  return S_OK;
}

QORVizVertexBuffer* QORVizUV3DEdge::GetVertexBuffer() const {
  return _faces[0] ? _faces[0]->GetVertexBuffer() : nullptr;
}

unsigned QORVizUV3DEdge::GetRefinementLevel() const {
  const QORVizUV3DFace* const face = _faces[0] ? _faces[0] : _faces[1];
  return face ? face->GetRefinementLevel() : 0;
}

// The new list is complete before the old one goes, so `indices` may point into the old one, as it
// does in ConvertIndicesTo. Null drops the list. The edge must already have its final count.
void QORVizUV3DEdge::StoreSecondList(const void* indices, unsigned sourceType, unsigned indexType) {
  auto stored =
      indices ? std::make_unique<uint8_t[]>(size_t{GetSize()} * QORVizIndices::Width(indexType)) : nullptr;
  if (indices) QORVizIndices::Convert(indices, sourceType, stored.get(), indexType, GetSize());
  _secondList = std::move(stored);
}

const void* QORVizUV3DEdge::GetIndicesInFace2() const {
  const bool isFilled = _secondList && QORVizIndices::Max(_secondList.get(), GetIndexType(), GetSize()) != 0;
  return isFilled ? _secondList.get() : nullptr;
}

void QORVizUV3DEdge::GetIndicesInFace(const QORVizUV3DFace* face, const void*& indices, unsigned& count,
                                      unsigned& indexType) const {
  indices = nullptr, count = indexType = 0;
  if (face != _faces[0] && face != _faces[1]) return;
  GetReadOnly(indices, count, indexType, 0);
  // Only the pointer is replaced, since count and type hold for both lists. A face in both places
  // gets the first list.
  if (const void* const second = face != _faces[0] ? GetIndicesInFace2() : nullptr) indices = second;
}

std::vector<unsigned> QORVizUV3DEdge::GetVerticesInFace(const QORVizUV3DFace* face) const {
  const void* indices;
  unsigned count, type;
  // If there is no first face either, null matches the empty first place and the edge's own
  // indices still come out.
  GetIndicesInFace(face ? face : _faces[0], indices, count, type);
  std::vector<unsigned> vertices(count);
  for (unsigned i = 0; i < count; ++i)
    vertices[i] = QORVizIndices::FromStored(QORVizIndices::Get(indices, type, i), IsPacked(), false);
  return vertices;
}

HRESULT QORVizUV3DEdge::ChangeIndicesInFace2(const void* indices, unsigned indexType) {
  // The caller must supply as many indices as the edge has; there is no count to check.
  if (!indices || indexType > 2) return E_FAIL;
  // They may be its own, which widening would free.
  std::vector<uint32_t> values(GetSize());
  QORVizIndices::Convert(indices, indexType, values.data(), 2, GetSize());
  const unsigned needed = QORVizIndices::NarrowestType(QORVizIndices::Max(values.data(), 2, GetSize()));
  // Widens the edge's own list as well, because both share one type. An index of 70000, for
  // example, needs the 32-bit type 2.
  if (needed > GetIndexType()) ConvertIndicesTo(needed, 0);
  StoreSecondList(values.data(), 2, GetIndexType());
  return S_OK;
}

HRESULT QORVizUV3DEdge::ChangeIndices(const void* indices, unsigned count, unsigned indexType) {
  const void* const second = GetIndicesInFace2();
  // What the second face sees now: its own list or, without one, the indices of the first face.
  // With neither list nor second face there is nothing to keep.
  const void* const kept = second ? second : _faces[1] ? GetIndicesPointer() : nullptr;
  std::vector<uint32_t> values(kept ? GetSize() : 0);
  // Refused before anything is changed, so the edge stays as it was.
  if (!values.empty() && (!indices || count != GetSize())) return E_FAIL;
  QORVizIndices::Convert(kept, GetIndexType(), values.data(), 2, static_cast<unsigned>(values.size()));
  _secondList.reset();
  const HRESULT result = QORViz3DEdge::ChangeIndices(indices, count, indexType);
  // The second face gets its former indices back as a list of its own. If both faces shared 4 5 6
  // and the edge now gets 7 8 9, the second face still sees 4 5 6.
  return values.empty() ? result : ChangeIndicesInFace2(values.data(), 2);
}

HRESULT QORVizUV3DEdge::ConvertIndicesTo(unsigned indexType, int checkRange) {
  const unsigned former = GetIndexType();
  const HRESULT result = QORViz3DEdge::ConvertIndicesTo(indexType, checkRange);
  // The type of the edge describes both lists, so the second must follow. If the base left the
  // type alone, the list stays too.
  if (GetIndexType() != former) StoreSecondList(_secondList.get(), former, indexType);
  return result;
}

void QORVizUV3DEdge::Unpack() {
  // A second call would otherwise multiply the second list again. Unpacking turns index 4 into 12.
  if (!IsPacked()) return;
  QORViz3DEdge::Unpack();
  if (_secondList) QORVizIndices::Multiply(_secondList.get(), GetIndexType(), GetSize(), 3);
}

// Takes in the second list because one type has to hold both: with 200 in the first and 300 in the
// second the answer is 300.
unsigned QORVizUV3DEdge::GetMaxIndex() const {
  const unsigned second = _secondList ? QORVizIndices::Max(_secondList.get(), GetIndexType(), GetSize()) : 0;
  return std::max(QORViz3DEdge::GetMaxIndex(), second);
}

unsigned QORVizUV3DEdge::Allocate(unsigned count, void*& indices, unsigned indexType, unsigned char packed) {
  // The old list has the length of the former count.
  _secondList.reset();
  return QORViz3DEdge::Allocate(count, indices, indexType, packed);
}

unsigned QORVizUV3DEdge::Allocate(unsigned count, void*& indices, void*& extra, unsigned indexType,
                                  unsigned char packed) {
  const unsigned own = Allocate(count, indices, indexType, packed);
  const unsigned second = count * QORVizIndices::Width(GetIndexType());
  // The memory starts as zeros, which count as no list, so until the caller fills it the second
  // face is read through the first list.
  if (second != 0) _secondList = std::make_unique<uint8_t[]>(second);
  extra = _secondList.get();
  return own + second;
}

QORUVGeometry* QORVizUV3DLinearEdge::GetGeometry() {
  return new QORUVLine;
}

// Lines.

void QORVizUV3DLine::Draw(QORRender& render) {
  render.DrawQORVizUV3DLine(this);
}

void QORVizUV3DLine::Draw(QORRender& render, QOR3DViewpoint* viewpoint, QOR3DViewport* viewport) {
  render.DrawQORVizUV3DLine(this, viewpoint, viewport);
}

unsigned QORVizUV3DLine::GetPointCount() const {
  const float* points;
  unsigned count, kind;
  GetReadOnly(&points, &count, &kind);
  return count;
}

QORUVGeometry* QORVizUV3DLine::GetGeometry() {
  // Null for any other number of points, so callers must check; otherwise a new object at each
  // call.
  return GetPointCount() == 2 ? new QORUVLine : nullptr;
}
