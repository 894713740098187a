#pragma once

class QORCullingRender;
class QORPickingRender;
class QORRender;
class QORRep;
class QORVisAnnotationValue;

// Turns the values of annotated reps into the state of a culling render, and gives the former state back
// behind them. All annotations of a traversal share it, since a value yields to, overrules or cancels those
// above it, whichever filter they come from.
namespace QORVisAnnotationDrawState {

// Before a traversal: the last one may have ended half way, without memory.
void Begin(const QORRender& render);
// Around every rep on an annotated path, before the render takes its attributes and after it has dropped
// them. The value is null above the end of the path.
void Enter(QORRep& rep, const QORVisAnnotationValue* value, QORCullingRender& render);
void Leave(QORCullingRender& render);
// Picks only need to know what is uncut.
void Enter(const QORVisAnnotationValue* value, QORPickingRender& render);
void Leave(QORPickingRender& render);

}  // namespace QORVisAnnotationDrawState
