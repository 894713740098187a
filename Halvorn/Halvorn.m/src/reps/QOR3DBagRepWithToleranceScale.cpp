/*
 * Wraps each of the three ways of drawing a bag in a scope that gives the render this bag's
 * tolerance scale, and leaves the drawing itself to the base class. The scale is one float,
 * streamed right after the base data.
 */
#include "reps/QOR3DBagRepWithToleranceScale.h"

#include <utility>

#include "graph/QORRepChange.h"
#include "occurrence/VisSGObservableStatus.h"
#include "render/QORToleranceScaleScope.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR3DBagRepWithToleranceScale, QOR3DBagRep);

QOR3DBagRepWithToleranceScale::~QOR3DBagRepWithToleranceScale() = default;

QOR3DBagRepWithToleranceScale* QOR3DBagRepWithToleranceScale::CreateRep() {
  auto* const bag = new QOR3DBagRepWithToleranceScale;
  // The bag's operator new is noexcept, so a failed allocation shows up as null here and not as an
  // exception.
  if (bag) VisSGObservableStatus::SetObservable(*bag, 1);
  return bag;
}

HRESULT QOR3DBagRepWithToleranceScale::GetToleranceScale(float& scale) const {
  scale = _toleranceScale;
  return S_OK;
}
HRESULT QOR3DBagRepWithToleranceScale::SetToleranceScale(float scale) {
  // The exchange returns the former value, so setting 1 on a new bag tells nobody.
  if (std::exchange(_toleranceScale, scale) != scale) QORTellChange(*this, QORChange::Settings);
  return S_OK;
}

void QOR3DBagRepWithToleranceScale::Stream(QORStreamer& streamer, int writeTag) {
  QOR3DBagRep::Stream(streamer, writeTag);
  streamer.WriteFloat(_toleranceScale);
}
void QOR3DBagRepWithToleranceScale::UnStream(QORStreamer& streamer) {
  // Must read in the order in which Stream writes: base data, then the scale.
  QOR3DBagRep::UnStream(streamer);
  streamer.ReadFloat(_toleranceScale);
}

void QOR3DBagRepWithToleranceScale::Draw(QORRender& render, int inside) {
  const QORToleranceScaleScope scope(render, _toleranceScale);
  QOR3DBagRep::Draw(render, inside);
}
void QOR3DBagRepWithToleranceScale::DrawShading(QORRender& render, int inside) {
  const QORToleranceScaleScope scope(render, _toleranceScale);
  QOR3DBagRep::DrawShading(render, inside);
}
void QOR3DBagRepWithToleranceScale::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  const QORToleranceScaleScope scope(render, _toleranceScale);
  QOR3DBagRep::DrawPath(render, inside, path);
}
