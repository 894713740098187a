/*
 * Gives three final rep classes their meta-classes and makes their objects observable in the
 * constructors. The two bags set the status directly; the light source goes through MakeObservable
 * in each of its constructors, copying included.
 */
#include "reps/QOR3DFinalReps.h"

#include "occurrence/VisSGObservableStatus.h"

QORImplementClass(QOR3DFinalFilterBagRep, QOR3DFilterBagRep);
QORImplementClass(QOR3DFinalPLMBagRep, QOR3DPLMBagRep);
QORImplementClass(QOR3DFinalLightSourceRep, QOR3DLightSourceRep);

QOR3DFinalFilterBagRep::QOR3DFinalFilterBagRep() {
  VisSGObservableStatus::SetObservable(*this, 1);
}
QOR3DFinalFilterBagRep::~QOR3DFinalFilterBagRep() = default;

QOR3DFinalPLMBagRep::QOR3DFinalPLMBagRep() {
  VisSGObservableStatus::SetObservable(*this, 1);
}
QOR3DFinalPLMBagRep::~QOR3DFinalPLMBagRep() = default;

QOR3DFinalLightSourceRep::QOR3DFinalLightSourceRep() {
  MakeObservable(this);
}
QOR3DFinalLightSourceRep::QOR3DFinalLightSourceRep(const QOR3DLightSourceRep& source)
    : QORFinalDrawing(source) {
  MakeObservable(this);
}
// For this argument the forwarding template of QORFinalDrawing is a closer match than its implicit
// copy constructor; either way the light source below is copied.
QOR3DFinalLightSourceRep::QOR3DFinalLightSourceRep(const QOR3DFinalLightSourceRep& source)
    : QORFinalDrawing(source) {
  MakeObservable(this);
}
QOR3DFinalLightSourceRep::QOR3DFinalLightSourceRep(QORLightSourceType type, QORLightSourceMode mode,
                                                   const QORMathPointf& position,
                                                   const QORMathDirectionf& direction, float spotAngle)
    : QORFinalDrawing(type, mode, position, direction, spotAngle) {
  MakeObservable(this);
}
QOR3DFinalLightSourceRep::~QOR3DFinalLightSourceRep() = default;
