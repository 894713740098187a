/*
 * Switches a bag to observable while it is constructed, and hands its drawing on to the plain bag
 * class. Both constructors here do so in their body, once the base bag exists.
 */
#include "reps/QOR3DFinalBagRep.h"

#include "occurrence/VisSGObservableStatus.h"

QORImplementClass(QOR3DFinalBagRep, QOR3DBagRep);

QOR3DFinalBagRep::QOR3DFinalBagRep() {
  VisSGObservableStatus::SetObservable(*this, 1);
}
QOR3DFinalBagRep::QOR3DFinalBagRep(QORModelIdentificator& identificator, QORVisuController* controller)
    : QOR3DBagRep(identificator, controller) {
  VisSGObservableStatus::SetObservable(*this, 1);
}
QOR3DFinalBagRep::~QOR3DFinalBagRep() = default;

QOR3DFinalBagRep* QOR3DFinalBagRep::CreateRep() {
  return new QOR3DFinalBagRep;
}

// The qualified name goes straight to the base version; a plain call would come back to this
// method.
void QOR3DFinalBagRep::Draw(QORRender& render, int inside) {
  QOR3DBagRep::Draw(render, inside);
}
void QOR3DFinalBagRep::DrawShading(QORRender& render, int inside) {
  QOR3DBagRep::DrawShading(render, inside);
}
void QOR3DFinalBagRep::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  QOR3DBagRep::DrawPath(render, inside, path);
}
int QOR3DFinalBagRep::IsOkToDraw(QORRender& render, int inside) {
  return QOR3DBagRep::IsOkToDraw(render, inside);
}
