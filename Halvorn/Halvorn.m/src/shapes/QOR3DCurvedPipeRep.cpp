/*
 * Holds the levels of detail of a pipe along a line, which its maker hands in. A change of levels
 * keeps one order: draw information is cleared while the old geometry is still in place, the
 * pointers are replaced, the bounds follow if the finest level is concerned, and the change is
 * told. A level may be something other than a pipe, so the methods that need one cast and test
 * first.
 */
#include "shapes/QOR3DCurvedPipeRep.h"

#include <cmath>

#include "graph/QORRepCallbackManager.h"
#include "graph/QORRepChange.h"
#include "shapes/QOR3DCurvedPipeGP.h"
#include "silhouettes/QOR3DCurvedPipeOutlineBuilder.h"

QORImplementClass(QOR3DCurvedPipeRep, QOR3DRep);

QOR3DCurvedPipeRep::~QOR3DCurvedPipeRep() {
  ClearDrawInformation();  // streams that no frame has read yet are read now
  QORRepCallbackManager::GetQORRepCallbackManager()->DispatchQORRepCallbacks(
      RepEvent::QOR3DCurvedPipeRepDeleted, this);
}

QOR3DCurvedPipeRep* QOR3DCurvedPipeRep::CreateRep() {
  auto* const rep = new QOR3DCurvedPipeRep;
  PrepareForRenderEngine(rep);
  return rep;
}

QOR3DCurvedPipeRep* QOR3DCurvedPipeRep::CreateRep(float radius, float sag) {
  // Written as a negation so that NaN, which fails these comparisons, is refused too.
  if (!(radius > 0 && sag >= 0 && std::isfinite(radius) && std::isfinite(sag))) return nullptr;
  auto* const rep = new QOR3DCurvedPipeRep(radius, sag);
  PrepareForRenderEngine(rep);
  return rep;
}

void QOR3DCurvedPipeRep::AddLOD(int level, QORGraphicPrimitive* gp) {
  if (level < 0 || level >= _levelCount) return;
  ClearDrawInformation();
  _levels[level] = gp;
  if (level == 0) TakeBoundsOfFinestLevel();
  QORTellChange(*this, QORChange::Shape);
}

void QOR3DCurvedPipeRep::Modify(QORGraphicPrimitive* former, QORGraphicPrimitive* gp) {
  if (!former || !gp || former->IsInEdition()) return;
  ClearDrawInformation();
  int replaced = 0;
  for (int i = 0; i < _levelCount; ++i) {
    if (_levels[i] != former) continue;
    // The caller hands over one reference, which serves the first level found. If the former
    // primitive is in two levels, AddRef runs once here and Destroy twice below, once for each
    // level that held it.
    if (replaced++ != 0) gp->AddRef();
    _levels[i] = gp;
  }
  if (replaced != 0 && _levels[0] == gp) TakeBoundsOfFinestLevel();
  if (replaced != 0) QORTellChange(*this, QORChange::Shape);
  while (replaced-- > 0) QORGraphicPrimitive::Destroy(former);
}

QOR3DCurvedPipeGP* QOR3DCurvedPipeRep::GeomCurvedPipe() const {
  return QORSysDynamicCast<QOR3DCurvedPipeGP>(_levels[0]);
}

QORGraphicPrimitive* QOR3DCurvedPipeRep::GetGeomElement(int index) {
  return index >= 0 && index < _levelCount ? _levels[0] : nullptr;
}

std::unique_ptr<QOROutlineBuilder> QOR3DCurvedPipeRep::MakeOutlineBuilder() const {
  if (!GeomCurvedPipe()) return nullptr;
  auto builder = std::make_unique<QOR3DCurvedPipeOutlineBuilder>();
  builder->AddTesselation(*GeomCurvedPipe());
  return builder;
}

void QOR3DCurvedPipeRep::GetEndCircles(QORGraphicPrimitive& level, std::vector<float>& first,
                                       std::vector<float>& last) const {
  auto* const pipe = QORSysDynamicCast<QOR3DCurvedPipeGP>(&level);
  // A centre line has no circles, and both vectors then stay as they were.
  if (!pipe) return;
  float *centerLine, *rings, *startNormal, *endNormal, inverseRadius;
  int ringCount, pointsPerRing;
  pipe->Get(&centerLine, &ringCount, &rings, &pointsPerRing, &startNormal, &endNormal, &inverseRadius);
  if (!rings || ringCount <= 0 || pointsPerRing <= 0) return;
  const size_t ring = size_t{3} * pointsPerRing;
  first.assign(rings, rings + ring);
  // With 3 rings of 4 points a ring is 12 floats, and the last one is floats 24 to 35. A single
  // ring serves as both ends.
  last.assign(rings + (ringCount - 1) * ring, rings + ringCount * ring);
}
