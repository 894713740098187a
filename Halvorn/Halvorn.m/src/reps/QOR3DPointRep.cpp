/*
 * Keeps one point as a marker primitive and holds no second copy of it: GetPoint reads it back
 * from the marker. Every change builds a new marker through BuildPoint, which renews the bounds
 * with it.
 */
#include "reps/QOR3DPointRep.h"

#include "graph/QORRepCallbackManager.h"
#include "primitives/QOR3DMarkerGP.h"

QORImplementClass(QOR3DPointRep, QOR3DRep);

QOR3DPointRep::QOR3DPointRep(const QORMathPointf& point, QORSymbolType symbol,
                             QORModelIdentificator& identificator, void* unused)
    : QOR3DLeafRep(identificator, unused) {
  BuildPoint(point, symbol);
}

QOR3DPointRep::~QOR3DPointRep() {
  QORRepCallbackManager::GetQORRepCallbackManager()->DispatchQORRepCallbacks(RepEvent::QOR3DPointRepDeleted,
                                                                             this);
}

void QOR3DPointRep::BuildPoint(const QORMathPointf& point, QORSymbolType symbol) {
  constexpr float SymbolRadiusMM = 1;
  // A point has no extent in the model, hence radius 0; the millimetre is for the symbol.
  SetBoundingElement(QOR3DBoundingSphere(point, 0, SymbolRadiusMM));
  ReplacePrimitive(new QOR3DMarkerGP(&point.x, 1, symbol, QORCopyPoints));
}

QORMathPointf QOR3DPointRep::GetPoint() const {
  // Preset, so that a missing marker falls through to the default point below.
  const float* points = nullptr;
  int count = 0;
  QORSymbolType symbol;
  if (_gp) static_cast<const QOR3DMarkerGP*>(_gp)->GetReadOnly(&points, &count, &symbol);
  return points && count > 0 ? QORMathPointf(points) : QORMathPointf();
}

void QOR3DPointRep::Modify(const QORMathPointf& point) {
  // The old symbol is read before BuildPoint replaces the marker that holds it.
  BuildPoint(point, _gp ? static_cast<const QOR3DMarkerGP*>(_gp)->GetSymbolType() : CROSS);
}

void QOR3DPointRep::UnStream(QORStreamer& streamer) {
  ReadRecord(streamer, QOR3DMarkerGP::MetaObject());
}
