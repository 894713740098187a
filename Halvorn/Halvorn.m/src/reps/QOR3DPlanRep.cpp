/*
 * Makes a rep of a single plane symbol. The origin and the directions live in the primitive, from
 * which Get reads them back, while the rep keeps a sphere for the bounds.
 */
#include "reps/QOR3DPlanRep.h"

#include <algorithm>

#include "drawinfo/vImplDrawableUtils.h"
#include "graph/QORRepCallbackManager.h"
#include "primitives/QOR3DFixedPlanGP.h"

QORImplementClass(QOR3DPlanRep, QOR3DRep);

QOR3DPlanRep::QOR3DPlanRep(const QORMathPointf& origin, const QORMathDirectionf& first,
                           const QORMathDirectionf& second, float length) {
  constexpr float LeastRadiusMM = 15;
  _gp = new QOR3DFixedPlanGP(origin, first, second, length);
  // The model radius is 0, as the symbol has a size in millimetres only: half its diagonal, but at
  // least 15. A length of 20 gives 15, and one of -50 gives 25.
  GetSphere() = QOR3DBoundingSphere(origin, 0, std::max(LeastRadiusMM, std::abs(length) / 2));
}

QOR3DPlanRep::~QOR3DPlanRep() {
  QORRepCallbackManager::GetQORRepCallbackManager()->DispatchQORRepCallbacks(RepEvent::QOR3DPlanRepDeleted,
                                                                             this);
}

QOR3DPlanRep* QOR3DPlanRep::CreateRep() {
  return QORWithDrawInfo(new QOR3DPlanRep);
}

QOR3DPlanRep* QOR3DPlanRep::CreateRep(const QORMathPointf& origin, const QORMathDirectionf& first,
                                      const QORMathDirectionf& second, float length) {
  return QORWithDrawInfo(new QOR3DPlanRep(origin, first, second, length));
}

void QOR3DPlanRep::Get(QORMathPointf& origin, QORMathDirectionf& first, QORMathDirectionf& second) const {
  // The cast rests on the primitive being of this class, which the constructor makes and UnStream
  // names to ReadRecord.
  if (_gp) static_cast<const QOR3DFixedPlanGP*>(_gp)->Get(origin, first, second);
}

unsigned QOR3DPlanRep::GetSizeInBytes(int mode) {
  return mode == 3 ? sizeof(QOR3DPlanRep) : mode == 2 ? QOR3DRep::GetSizeInBytes(mode) : 0;
}

void QOR3DPlanRep::UnStream(QORStreamer& streamer) {
  ReadRecord(streamer, QOR3DFixedPlanGP::MetaObject());
}
