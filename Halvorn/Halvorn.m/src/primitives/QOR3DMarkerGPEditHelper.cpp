/*
 * Edits a marker through the base helper, which keeps the attached one and returns it through
 * GetGP. Each call fetches it again and leaves things alone if there is none. New points are set
 * by the marker itself, so its change of form stays in one place.
 */
#include "primitives/QOR3DMarkerGPEditHelper.h"

#include "mesh/QORViz3DMarker.h"
#include "primitives/QOR3DMarkerGP.h"

static QORGraphicPrimitive* CopyOf(const QORGraphicPrimitive& marker) {
  return new QOR3DMarkerGP(static_cast<const QOR3DMarkerGP&>(marker));
}

QOR3DMarkerGP* QOR3DMarkerGPEditHelper::GetMarker() const {
  return static_cast<QOR3DMarkerGP*>(GetGP());
}

GPEditAuthorization QOR3DMarkerGPEditHelper::IsEditionPossible(QOR3DMarkerGP* marker, QORRep* rep) {
  return Authorize(marker, rep);
}
HRESULT QOR3DMarkerGPEditHelper::Reset(QOR3DMarkerGP* marker, QORRep* rep) {
  return Attach(marker, rep, nullptr);
}
HRESULT QOR3DMarkerGPEditHelper::ResetExtended(QOR3DMarkerGP* marker, QORRep* rep, unsigned options) {
  // Only the bit of value 16 matters here; without it no copy function is passed.
  return Attach(marker, rep, options & ReplaceByDuplicateIfMultiAggreg ? CopyOf : nullptr);
}

void QOR3DMarkerGPEditHelper::Get(float*& points, int& count, unsigned short& symbol) {
  points = nullptr;
  count = 0;
  const QOR3DMarkerGP* const marker = GetMarker();
  if (!marker) return;
  const float* stored;
  QORSymbolType type;
  marker->GetReadOnly(&stored, &count, &type);
  // The array belongs to the marker and may be the point inside it, so the caller must not free
  // it.
  points = const_cast<float*>(stored);
  symbol = type;
}

void QOR3DMarkerGPEditHelper::SetSymbolType(unsigned short symbol) {
  if (QOR3DMarkerGP* const marker = GetMarker()) marker->SetSymbolType(symbol);
}

void QOR3DMarkerGPEditHelper::AdoptVizPrimitive(QORViz3DMarker* primitive) {
  // The points are copied here too; the 0 only has the primitive released afterwards.
  if (QOR3DMarkerGP* const marker = GetMarker()) marker->SetVizPrimitive(primitive, 0);
}
void QOR3DMarkerGPEditHelper::CopyVizPrimitive(const QORViz3DMarker* primitive) {
  if (QOR3DMarkerGP* const marker = GetMarker()) {
    marker->SetVizPrimitive(const_cast<QORViz3DMarker*>(primitive), 1);
  }
}
