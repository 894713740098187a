/*
 * Holds one arc of an ellipse as the primitive of a rep and lets callers edit it. The Modify
 * overloads and FixArc each wrap their edit in a lambda and pass it to Change, which sees to
 * sharing, the bounding sphere and the notification. Stream and UnStream add the fixed flag after
 * what the base class handles.
 */
#include "reps/QOR3DArcEllipseRep.h"

#include "graph/QORRepChange.h"
#include "primitives/QOR3DArcEllipseGP.h"
#include "shapes/QORShapeDrawing.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR3DArcEllipseRep, QOR3DRep);
QORImplementClass(QOR3DArcCircleRep, QOR3DArcEllipseRep);

QOR3DArcEllipseRep::QOR3DArcEllipseRep(const QORMathPointf& center, const QORMathVectorf& normal,
                                       float radius1, float radius2, const QORMathVectorf& axis, float start,
                                       float end, int dense) {
  _gp = new QOR3DArcEllipseGP(center, normal, radius1, radius2, axis, start, end, dense);
  if (_gp) GetSphere() = GetArc()->GetBoundingSphere();
}

QOR3DArcEllipseRep::~QOR3DArcEllipseRep() = default;
QOR3DArcCircleRep::~QOR3DArcCircleRep() = default;

QOR3DArcEllipseRep* QOR3DArcEllipseRep::CreateRep(const QORMathPointf& center, const QORMathVectorf& normal,
                                                  float radius1, float radius2, const QORMathVectorf& axis,
                                                  float start, float end, int dense) {
  return new QOR3DArcEllipseRep(center, normal, radius1, radius2, axis, start, end, dense);
}

QOR3DArcCircleRep* QOR3DArcCircleRep::CreateRep(const QORMathPointf& center, const QORMathVectorf& normal,
                                                float radius, const QORMathVectorf& axis, float start,
                                                float end, int dense) {
  return new QOR3DArcCircleRep(center, normal, radius, axis, start, end, dense);
}

QOR3DArcEllipseGP* QOR3DArcEllipseRep::GetArc() const {
  return static_cast<QOR3DArcEllipseGP*>(_gp);
}

// The order matters: the arc must be unshared before the edit, and its sphere is read after it
// because the edit may move or resize the arc. Without a primitive the edit is dropped and no
// change is told.
void QOR3DArcEllipseRep::Change(auto change) {
  if (!_gp) return;
  // With a count of 2 the edit goes to a fresh copy and the other holder keeps its arc; with 1 the
  // arc is edited in place.
  if (_gp->GetRefCount() > 1)
    ReplacePrimitive(new QOR3DArcEllipseGP(*GetArc()));  // copies of the rep share it
  change(*GetArc());
  SetBoundingElement(GetArc()->GetBoundingSphere());
  QORTellChange(*this, QORChange::Primitives);
}

void QOR3DArcEllipseRep::Modify(const QORMathPointf& center, const QORMathVectorf& normal,
                                const QORMathVectorf& axis) {
  Change([&](QOR3DArcEllipseGP& arc) { arc.Modify(center, normal, axis); });
}

void QOR3DArcEllipseRep::Modify(const QORMathPointf& center, const QORMathVectorf& normal, float radius1,
                                float radius2, const QORMathVectorf& axis, float start, float end,
                                int dense) {
  Change(
      [&](QOR3DArcEllipseGP& arc) { arc.Modify(center, normal, radius1, radius2, axis, start, end, dense); });
}

void QOR3DArcEllipseRep::Modify(const QORMathPointf& center, float radius1, float radius2, float start,
                                float end) {
  Change([&](QOR3DArcEllipseGP& arc) { arc.Modify(center, radius1, radius2, start, end); });
}

void QOR3DArcEllipseRep::FixArc(unsigned fixed) {
  // The flag lives in the primitive, so it too needs Change, or copies of the rep would become
  // fixed as well.
  Change([&](QOR3DArcEllipseGP& arc) { arc.FixArcGP(fixed); });
}

void QOR3DArcEllipseRep::Stream(QORStreamer& streamer, int writeTag) {
  QOR3DLeafRep::Stream(streamer, writeTag);
  // A rep without a primitive writes false, so the boolean is there in either case.
  streamer.WriteBoolean(_gp && GetArc()->IsFixed());
}

void QOR3DArcEllipseRep::UnStream(QORStreamer& streamer) {
  ReadRecord(streamer, QOR3DArcEllipseGP::MetaObject());
  // Read even if no primitive came back, to keep the stream in step with what Stream wrote.
  const bool isFixed = streamer.ReadBoolean();
  if (_gp) GetArc()->FixArcGP(isFixed);
}
