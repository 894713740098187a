/*
 * Reads and changes the edge that the helper is attached to. Reset or ResetExtended attaches an
 * edge within its rep first; the getters then hand out pointers to the edge's own data, and the
 * setters exchange its tangents or its index primitive. Both ways of giving the edge a new
 * primitive end in SetIndices, which also resets the edge's storage.
 */
#include "primitives/QOR3DEdgeGPEditHelper.h"

#include "primitives/QOR3DEdgeGP.h"

using Helper = QOR3DEdgeGPEditHelper;

static constexpr unsigned IndexType32 = 2;

// A copy of the same class.
static QORGraphicPrimitive* CopyOf(const QORGraphicPrimitive& edge) {
  // The classes with more data are asked first, since copying one of them as a plain QOR3DEdgeGP
  // would drop what it adds.
  if (const auto* const curve = QORSysDynamicCast<QOR3DEdgeGPWithCrvParams>(&edge))
    return new QOR3DEdgeGPWithCrvParams(*curve);
  if (const auto* const step = QORSysDynamicCast<QOR3DEdgeGPHighCurvatureStep>(&edge))
    return new QOR3DEdgeGPHighCurvatureStep(*step);
  return new QOR3DEdgeGP(static_cast<const QOR3DEdgeGP&>(edge));
}

GPEditAuthorization Helper::IsEditionPossible(QOR3DEdgeGP* edge, QORRep* rep) {
  return Authorize(edge, rep);
}
HRESULT Helper::Reset(QOR3DEdgeGP* edge, QORRep* rep) {
  return Attach(edge, rep, nullptr);
}
HRESULT Helper::ResetExtended(QOR3DEdgeGP* edge, QORRep* rep, unsigned options) {
  // `&` binds tighter than `?:`, so options 6 gives 6 & 4 = 4 and passes CopyOf, while options 3
  // gives 0 and passes null.
  return Attach(edge, rep, options & ReplaceByDuplicateIfMultiAggreg ? CopyOf : nullptr);
}

QOR3DEdgeGP* Helper::GetEdge() const {
  return static_cast<QOR3DEdgeGP*>(GetGP());
}
QOR3DEdgeGPWithCrvParams* Helper::GetEdgeWParams() const {
  return QORSysDynamicCast<QOR3DEdgeGPWithCrvParams>(GetGP());
}
QORViz3DEdge* Helper::GetIndices() const {
  return GetEdge() ? GetEdge()->_edge : nullptr;
}

void Helper::Get(QOR3DBoundingGP*& face1, QOR3DBoundingGP*& face2, const float*& positions, int*& indices,
                 int& count) {
  face1 = face2 = nullptr;
  positions = nullptr;
  if (GetEdge()) GetEdge()->GetBoundingGPs(&face1, &face2);
  int allocated, floats;
  // Positions come from the first face alone; without one they stay null, even if there is a
  // second.
  if (face1) face1->GetVerticesReadOnly(&allocated, &positions, &floats);
  // The conversion must come before GetRaw, because the result is cast to int* below without a
  // look at the type that comes back.
  if (GetIndices()) GetIndices()->ConvertIndicesTo(IndexType32, 1);
  void* stored;
  unsigned size, type;
  GetRaw(stored, size, type, 1);
  indices = static_cast<int*>(stored);
  count = static_cast<int>(size);
}

void Helper::Get(QOR3DBoundingGP*& face1, QOR3DBoundingGP*& face2, const float*& positions, int*& indices,
                 int& count, float*& parameters) {
  Get(face1, face2, positions, indices, count);
  GetCrvParams(&parameters);
}

void Helper::GetRaw(void*& indices, unsigned& count, unsigned& indexType, int unpack) {
  const void* stored = nullptr;
  count = 0;
  // Count and type are set beforehand, so that without an edge or a primitive the caller gets
  // null, 0 and the 32-bit type.
  indexType = IndexType32;
  if (GetIndices()) GetIndices()->GetReadOnly(stored, count, indexType, unpack);
  indices = const_cast<void*>(stored);
}

HRESULT Helper::GetCrvParams(float** parameters) {
  const QOR3DEdgeGPWithCrvParams* const edge = GetEdgeWParams();
  *parameters = edge ? edge->_parameters : nullptr;
  // S_OK tells only that the edge is of the class with parameters; the array itself can still be
  // null.
  return edge ? S_OK : E_FAIL;
}
HRESULT Helper::GetTangents(float** tangents) {
  const QOR3DEdgeGPWithCrvParams* const edge = GetEdgeWParams();
  *tangents = edge ? edge->_tangents : nullptr;
  return edge ? S_OK : E_FAIL;
}

HRESULT Helper::SetTangents(float* tangents, int copy) {
  QOR3DEdgeGPWithCrvParams* const edge = GetEdgeWParams();
  return edge ? edge->SetTangents(tangents, copy) : E_FAIL;
}
HRESULT Helper::SetTangents(const float* tangents) {
  // The const can be cast away because copy is 1, so the edge does not take over the caller's
  // array.
  return SetTangents(const_cast<float*>(tangents), 1);
}

void Helper::AdoptVizPrimitive(QORViz3DEdge* primitive) {
  if (!GetEdge()) return;
  // The edge never holds the passed object itself: a fresh one swaps contents with it, and only
  // then is the passed reference given up.
  QORViz3DEdge* const own = primitive ? new QORViz3DEdge : nullptr;
  if (own) own->Swap(primitive);
  if (primitive) primitive->Release();
  SetIndices(own);
}

void Helper::CopyVizPrimitive(const QORViz3DEdge* primitive) {
  if (GetEdge()) SetIndices(primitive ? new QORViz3DEdge(*primitive) : nullptr);
}

// Needs an attached edge, which both callers test for; null is a valid argument.
void Helper::SetIndices(QORViz3DEdge* indices) {
  GetEdge()->SetVizPrimitive(indices, 0);
  ResetStorage(*GetEdge());
}

void Helper::ResetStorage(QOR3DEdgeGP& edge) {
  edge.ResetStorage();
}
