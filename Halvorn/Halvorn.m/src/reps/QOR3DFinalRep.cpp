/*
 * Makes a 3D rep observable in its constructor, and leaves drawing to the base class, except for
 * shading, which does nothing.
 */
#include "reps/QOR3DFinalRep.h"

#include "occurrence/VisSGObservableStatus.h"

QORImplementClass(QOR3DFinalRep, QOR3DRep);

QOR3DFinalRep::QOR3DFinalRep() {
  VisSGObservableStatus::SetObservable(*this, 1);
}
QOR3DFinalRep::~QOR3DFinalRep() = default;

QOR3DFinalRep* QOR3DFinalRep::CreateRep() {
  return new QOR3DFinalRep;
}

void QOR3DFinalRep::Draw(QORRender& render, int inside) {
  QOR3DRep::Draw(render, inside);
}
void QOR3DFinalRep::DrawShading(QORRender&, int) {}
void QOR3DFinalRep::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  QOR3DRep::DrawPath(render, inside, path);
}
// Passes whatever the render; the final bag asks its base class instead.
int QOR3DFinalRep::IsOkToDraw(QORRender&, int) {
  return 1;
}
