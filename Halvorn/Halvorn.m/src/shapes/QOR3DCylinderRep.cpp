/*
 * Makes and keeps the levels of detail of a cylinder between two points. Build fills them:
 * ComputeSag settles the number of levels and their sags, then each level but the last gets a
 * cylinder and the last a plain line from base to top. CreateRep and Modify check their input with
 * IsCylinder before they build, while the constructors rely on that having been done.
 * HasSoundLevels and IsDegenerate judge the levels by what they hold.
 */
#include "shapes/QOR3DCylinderRep.h"

#include <algorithm>
#include <cmath>

#include "Math/QORTolerance.h"
#include "graph/QORRepCallbackManager.h"
#include "graph/QORRepChange.h"
#include "primitives/QOR3DLineGP.h"
#include "shapes/QOR3DCylinderGP.h"
#include "silhouettes/QOR3DCylinderOutlineBuilder.h"

QORImplementClass(QOR3DCylinderRep, QOR3DRep);

namespace {

// A finite distance rules out NaN and infinity in all six coordinates at once. Equal points pass:
// their cylinders come out empty, and IsDegenerate reports them.
bool IsCylinder(const QORMathPointf& base, const QORMathPointf& top, float radius, const float* sag) {
  return std::isfinite(QORMathPoint(base).DistanceTo(top)) && std::isfinite(radius) && radius > 0 &&
         (!sag || (*sag >= 0 && std::isfinite(*sag)));
}

}  // namespace

QOR3DCylinderRep::QOR3DCylinderRep(const QORMathPointf& base, const QORMathPointf& top, float radius,
                                   const float* sag) {
  Build(base, top, radius, sag);
}

QOR3DCylinderRep::QOR3DCylinderRep(QORModelIdentificator& identificator, void* unused,
                                   const QORMathPointf& base, const QORMathPointf& top, float radius,
                                   const float* sag)
    : QOR3DTubeRep(identificator, unused) {
  Build(base, top, radius, sag);
}

QOR3DCylinderRep::~QOR3DCylinderRep() {
  ClearDrawInformation();  // streams that no frame has read yet are read now
  QORRepCallbackManager::GetQORRepCallbackManager()->DispatchQORRepCallbacks(
      RepEvent::QOR3DCylinderRepDeleted, this);
}

QOR3DCylinderRep* QOR3DCylinderRep::CreateRep() {
  auto* const rep = new QOR3DCylinderRep;
  PrepareForRenderEngine(rep);
  return rep;
}

QOR3DCylinderRep* QOR3DCylinderRep::CreateRep(const QORMathPointf& base, const QORMathPointf& top,
                                              float radius, const float* sag) {
  auto* const rep =
      IsCylinder(base, top, radius, sag) ? new QOR3DCylinderRep(base, top, radius, sag) : nullptr;
  PrepareForRenderEngine(rep);
  return rep;
}

void QOR3DCylinderRep::Modify(const QORMathPointf& base, const QORMathPointf& top, float radius,
                              const float* sag) {
  // Refused input leaves the levels as they were and tells no change.
  if (!IsCylinder(base, top, radius, sag)) return;
  ClearDrawInformation();  // streams that no frame has read yet are read now
  Build(base, top, radius, sag);
  QORTellChange(*this, QORChange::Shape);
}

void QOR3DCylinderRep::Build(QORMathPointf base, QORMathPointf top, float radius, const float* sag) {
  sag ? ComputeSag(*sag, radius) : ComputeSag(radius);
  if (_levelCount == 0) return;
  const QORMathVectorf axis = top - base;
  // With 4 levels, 0 to 2 become cylinders with the sags of the same number, and 3 is left for the
  // line.
  for (int i = 0; i < _levelCount - 1; ++i)
    _levels[i] = new QOR3DCylinderGP(&base.x, &axis.x, radius, _sags[i]);
  const float ends[] = {base.x, base.y, base.z, top.x, top.y, top.z};
  _levels[_levelCount - 1] = new QOR3DLineGP(ends, 2, QORCopyPoints, QORLineSegments);
  TakeBoundsOfFinestLevel();
}

QOR3DCylinderGP* QOR3DCylinderRep::GeomCylinder() const {
  return static_cast<QOR3DCylinderGP*>(_levels[0]);
}

bool QOR3DCylinderRep::HasSoundLevels() const {
  const auto isCylinder = [](QORGraphicPrimitive* gp) {
    return QORSysDynamicCast<QOR3DCylinderGP>(gp) != nullptr;
  };
  // An empty rep counts as sound. Otherwise the count has to be tested, since all_of is true for
  // an empty range and a lone last level would pass.
  return _levelCount == 0 ||
         (_levelCount > 1 && GetLastLod() && std::all_of(_levels, _levels + _levelCount - 1, isCylinder));
}

// Needs at least one level. Each coordinate of the length is held against a limit that grows with
// the radius, which is read from the sag entry of the line level.
bool QOR3DCylinderRep::IsDegenerate(float toleranceScale) const {
  const auto* const line = static_cast<const QOR3DLineGP*>(_levels[_levelCount - 1]);
  const float* ends;
  int count = 0, kind;
  if (line) line->GetReadOnly(&ends, &count, &kind);
  const float radius = _sags[_levelCount - 1];
  const auto least = static_cast<float>(toleranceScale * QORGetDefaultTolerance().GetEpsilon() * radius);
  const auto isShort = [&](int k) { return std::abs(ends[3 + k] - ends[k]) <= least; };
  // The count is tested first: without a line it stays 0, and ends, which is not set then, is
  // never read.
  return count == 2 && isShort(0) && isShort(1) && isShort(2);
}

std::unique_ptr<QOROutlineBuilder> QOR3DCylinderRep::MakeOutlineBuilder() const {
  if (!GeomCylinder()) return nullptr;
  auto builder = std::make_unique<QOR3DCylinderOutlineBuilder>();
  builder->AddTesselation(*GeomCylinder());
  return builder;
}

void QOR3DCylinderRep::GetEndCircles(QORGraphicPrimitive& level, std::vector<float>& first,
                                     std::vector<float>& last) const {
  float *points, *normals, axis[3], unitAxis[3];
  int count;
  // The level must be a cylinder, not the line, as the cast is unchecked.
  static_cast<QOR3DCylinderGP&>(level).Get(&points, &count, &normals, axis, unitAxis);
  first.assign(points, points + 3 * count);
  last = first;
  // The base point (1, 0, 0) with the axis (0, 0, 5) gives (1, 0, 5), so both circles keep the
  // same order.
  for (size_t i = 0; i < last.size(); ++i) last[i] += axis[i % 3];
}
