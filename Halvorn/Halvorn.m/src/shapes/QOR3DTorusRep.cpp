/*
 * Builds a pipe bent along an arc as several levels of detail, from fine to a bare line. The
 * constructor has ComputeSag choose the sags, makes a level for each with BuildGP and keeps a
 * sphere around the whole ring. ComputeBoundingElement uses that sphere until
 * TakeBoundsOfFinestLevel empties it; from then on the base class answers.
 */
#include "shapes/QOR3DTorusRep.h"

#include <algorithm>
#include <cmath>

#include "Math/QORMathConstant.h"
#include "Math/QORMathTransformation.h"
#include "geometry/QORAngles.h"
#include "mesh/QORVizArrays.h"
#include "primitives/QOR3DLineGP.h"
#include "settings/QORGeomVisuTessParamHelper.h"
#include "shapes/QOR3DCanonicalMeshBuilders.h"
#include "shapes/QOR3DCurvedPipeGP.h"

QORImplementClass(QOR3DTorusRep, QOR3DCurvedPipeRep);

namespace {

// The lower limit on the chord angle keeps a tiny sag from dividing by almost nothing: a full
// circle gets at most 31416 points. An angle of 0.5 gives 13.
double CountPoints(double angle, double radius, double sag) {
  return std::max(3., std::ceil(angle / std::max(QORGetChordAngle(sag, radius), 0.0002)));
}

}  // namespace

QOR3DTorusRep* QOR3DTorusRep::CreateRep(const QORMathAxis& axis, double circleRadius, double pipeRadius,
                                        double startAngle, double endAngle, double sag) {
  using namespace QOR3DCanonical;
  // The difference stands for both angles: it is negative for an end before the start, and not
  // finite when either angle isn't.
  if (!(IsFinite(axis) && IsValidFloatParameter(circleRadius, false, false) &&
        IsValidFloatParameter(pipeRadius, false, false) && IsValidFloatParameter(sag, false, true) &&
        IsValidFloatParameter(endAngle - startAngle, false, true)))
    return nullptr;
  auto* const rep = new QOR3DTorusRep(axis, circleRadius, pipeRadius, startAngle, endAngle, sag);
  PrepareForRenderEngine(rep);
  return rep;
}

QOR3DTorusRep::QOR3DTorusRep(const QORMathAxis& axis, double circleRadius, double pipeRadius,
                             double startAngle, double endAngle, double sag) {
  if (sag == 0) sag = QORGeomVisuTessParamHelper::Get3DFixedAccuracy();
  ComputeSag(static_cast<float>(sag), static_cast<float>(pipeRadius));
  // In single precision a tiny sag gives levels of none, which would mean that of the settings.
  for (int i = 0; i < _levelCount; ++i)
    AddLOD(i, BuildGP(axis, circleRadius, pipeRadius, startAngle, endAngle, std::max(_sags[i], _sags[0])));
  // Covers the full ring however short the arc is, with 5 percent to spare: radii of 10 and 2 give
  // 12.6.
  _ring = {QORMathPointf(axis.GetOrigin()), static_cast<float>((circleRadius + pipeRadius) * 1.05f)};
  QOR3DRep::SetBoundingElement(_ring);
}

QOR3DTorusRep::~QOR3DTorusRep() = default;

void QOR3DTorusRep::TakeBoundsOfFinestLevel() {
  _ring.SetEmpty();
  QOR3DCurvedPipeRep::TakeBoundsOfFinestLevel();
}

void QOR3DTorusRep::ComputeBoundingElement(int show) {
  if (!_ring.HasVolume()) return QOR3DCurvedPipeRep::ComputeBoundingElement(show);
  ResetBoundingElement();
  AddBoundingElement(_ring);
  QOR3DRep::ComputeBoundingElement(show);
}

QORGraphicPrimitive* QOR3DTorusRep::BuildGP(const QORMathAxis& axis, double circleRadius, double pipeRadius,
                                            double startAngle, double endAngle, double sag) {
  if (sag <= 0) sag = QORGeomVisuTessParamHelper::Get3DFixedAccuracy();
  // Measured at the outer side of the bend, where chords stray farthest from the arc.
  double along = CountPoints(endAngle - startAngle, circleRadius + pipeRadius, sag);
  double around = CountPoints(QOR2PI, pipeRadius, sag);
  // The mesh has each point twice.
  constexpr double Most = QOR3DCanonical::MaxVertices / 2;
  if (const double excess = std::sqrt(along * around / Most); excess > 1) {
    // Both counts shrink by the root of the surplus, but a ring isn't cut below 8 points. With an
    // excess of 2, 100 points become 50 and 12 become 8; the count along the arc then takes what
    // room is left.
    around = std::max(std::min(around, 8.), std::floor(around / excess));
    along = std::min(along, std::floor(Most / around));
  }
  const int ringCount = static_cast<int>(along), ringSize = static_cast<int>(around);
  const auto getOutward = [&](int ring) {
    const double angle = startAngle + ring * (endAngle - startAngle) / (ringCount - 1);
    return axis.GetFirstDirection() * std::cos(angle) + axis.GetSecondDirection() * std::sin(angle);
  };
  std::vector<QORMathPointf> line;
  for (int i = 0; i < ringCount; ++i) line.emplace_back(axis.GetOrigin() + getOutward(i) * circleRadius);
  // The last level has the radius in single precision as its sag, so the comparison is made in
  // that precision too; against the double, rounding could miss it.
  if (sag >= static_cast<float>(pipeRadius)) return new QOR3DPolylineGP(&line[0].x, ringCount, QORCopyPoints);

  // Not the third direction of the system: with a left-handed one the pipe would be inside out.
  const QORMathDirection normal(axis.GetFirstDirection() ^ axis.GetSecondDirection());
  float* const rings = QORVizNewFloats(size_t{3} * ringCount * ringSize);
  float* next = rings;
  for (int i = 0; i < ringCount; ++i) {
    const QORMathVector outward = getOutward(i);
    for (int j = 0; j < ringSize; ++j) {
      const double angle = QOR2PI * j / ringSize;
      const QORMathPointf point(QORMathPoint(line[i]) +
                                (outward * std::cos(angle) + normal * std::sin(angle)) * pipeRadius);
      next = std::copy_n(&point.x, 3, next);
    }
  }
  // Both point out of the pipe: backwards along the arc at the start and forwards at the end.
  const QORMathVectorf start(getOutward(0) ^ normal), end(normal ^ getOutward(ringCount - 1));
  return new QOR3DCurvedPipeGP(QORVizCopyFloats(&line[0].x, 3 * line.size()), ringCount, rings, ringSize,
                               &start.x, &end.x, static_cast<float>(pipeRadius));
}
