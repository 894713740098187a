/*
 * Edits a line through the base helper, which attaches it and hands it back through GetGP. The
 * getters and setters look the line up anew on each call and do nothing, or report failure, when
 * none is attached. Parameters and tangents are reached only if the line has the class that holds
 * them. Points from a viz primitive are either copied or moved into the line without a copy.
 */
#include "primitives/QOR3DLineGPEditHelper.h"

#include "mesh/QORViz3DLine.h"
#include "primitives/QOR3DLineGP.h"

// A copy of the same class.
static QORGraphicPrimitive* CopyOf(const QORGraphicPrimitive& line) {
  // The class is found at run time, since a plain line copy would lose the parameters and
  // tangents.
  const QORMetaClass* const meta = line.GetMetaObject();
  if (meta->IsAKindOf(QOR3DLineGPWithCrvParams::MetaObject())) {
    return new QOR3DLineGPWithCrvParams(static_cast<const QOR3DLineGPWithCrvParams&>(line));
  }
  if (meta->IsAKindOf(QOR3DInternalSmoothEdgeGP::MetaObject())) {
    return new QOR3DInternalSmoothEdgeGP(static_cast<const QOR3DInternalSmoothEdgeGP&>(line));
  }
  return new QOR3DLineGP(static_cast<const QOR3DLineGP&>(line));
}

QOR3DLineGP* QOR3DLineGPEditHelper::GetLine() const {
  return static_cast<QOR3DLineGP*>(GetGP());
}

GPEditAuthorization QOR3DLineGPEditHelper::IsEditionPossible(QOR3DLineGP* line, QORRep* rep) {
  return Authorize(line, rep);
}
HRESULT QOR3DLineGPEditHelper::Reset(QOR3DLineGP* line, QORRep* rep) {
  return Attach(line, rep, nullptr);
}
HRESULT QOR3DLineGPEditHelper::ResetExtended(QOR3DLineGP* line, QORRep* rep, unsigned options) {
  // Other option bits are ignored: 12 contains 8 and passes CopyOf, while 4 passes null.
  return Attach(line, rep, options & ReplaceByDuplicateIfMultiAggreg ? CopyOf : nullptr);
}

void QOR3DLineGPEditHelper::Get(float*& points, int& count, int& kind) {
  points = nullptr;
  count = kind = 0;
  const QOR3DLineGP* const line = GetLine();
  if (!line) return;
  const float* stored;
  line->GetReadOnly(&stored, &count, &kind);
  // This is the line's own array, so values written through it bypass SetPoints and its check for
  // long segments. The pointer is good only until the points are replaced.
  points = const_cast<float*>(stored);
}

void QOR3DLineGPEditHelper::Get(float*& points, int& count, int& kind, float*& parameters) {
  Get(points, count, kind);
  GetCrvParams(&parameters);
}

QOR3DLineGPWithCrvParams* QOR3DLineGPEditHelper::GetLineWParams() {
  return QORSysDynamicCast<QOR3DLineGPWithCrvParams>(GetGP());
}
QOR3DInternalSmoothEdgeGP* QOR3DLineGPEditHelper::GetSmoothEdge() {
  return QORSysDynamicCast<QOR3DInternalSmoothEdgeGP>(GetGP());
}

// Success depends on the class of the line alone; the pointer may still be null with S_OK.
HRESULT QOR3DLineGPEditHelper::GetCrvParams(float** parameters) {
  const QOR3DLineGPWithCrvParams* const line = GetLineWParams();
  *parameters = line ? line->_parameters : nullptr;
  return line ? S_OK : E_FAIL;
}
HRESULT QOR3DLineGPEditHelper::GetTangents(float** tangents) {
  const QOR3DLineGPWithCrvParams* const line = GetLineWParams();
  *tangents = line ? line->_tangents : nullptr;
  return line ? S_OK : E_FAIL;
}

HRESULT QOR3DLineGPEditHelper::SetTangents(float* tangents, int copy) {
  QOR3DLineGPWithCrvParams* const line = GetLineWParams();
  return line ? line->SetTangents(tangents, copy) : E_FAIL;
}
HRESULT QOR3DLineGPEditHelper::SetTangents(const float* tangents) {
  return SetTangents(const_cast<float*>(tangents), 1);
}

void QOR3DLineGPEditHelper::AdoptVizPrimitive(QORViz3DLine* primitive) {
  QOR3DLineGP* const line = GetLine();
  if (!line || !primitive) return;
  if (primitive->GetAllocMode() == 0) {
    // The points belong to somebody else.
    line->SetVizPrimitive(primitive, 0);
    return;
  }
  const float* points;
  unsigned count, kind;
  primitive->GetReadOnly(&points, &count, &kind);
  // The primitive must give up its points before the release below, or it could free an array that
  // the line now uses.
  primitive->SetAllocMode(0);
  line->SetPoints(points, count, false);
  // SetPoints has just marked the array as borrowed; from here on the line frees it.
  line->_owned = points != nullptr;
  line->_kind = kind;
  primitive->Release();
}

void QOR3DLineGPEditHelper::CopyVizPrimitive(const QORViz3DLine* primitive) {
  // The 1 keeps the primitive from being released, and its points are copied.
  if (QOR3DLineGP* const line = GetLine()) line->SetVizPrimitive(const_cast<QORViz3DLine*>(primitive), 1);
}
