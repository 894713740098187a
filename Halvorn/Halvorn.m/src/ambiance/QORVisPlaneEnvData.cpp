/*
 * Ties the settings of the ground to their names, and works out where the ground lies. Fields()
 * lists members with their keys; that of the plane also decides, from the switches as they stand
 * at the call, which settings count in a comparison. Placement takes two steps: ComputeBoundingBox
 * makes the box that places the ground from the scene's box and sphere, and ComputePosition turns
 * such a box into an origin, a normal, two axes in the plane and a scale. Both depend on
 * _positionMode, and neither changes the object.
 */
#include "ambiance/QORVisPlaneEnvData.h"

#include <algorithm>
#include <cmath>

#include "base/QORVisBaseEnv.h"
#include "geometry/QOR3DBoundingSphere.h"

namespace {

using Plane = QORVisPlaneEnvData;

constexpr QORVisField::Code Shapes[] = {{Plane::eInfinitePlane, 0, "QORVisPlaneEnvData::eInfinitePlane"},
                                        {Plane::eSphere, 1, "QORVisPlaneEnvData::eSphere"}};
// The number in the middle is not the enum's value for the last three modes: QORVisPositionManual
// is 4 in the enum but 3 here, and QORVisPositionAutomaticRadiusManualWithZBuffer is 3 there but 5
// here. Code that tests _positionMode must go by the enum, and neither numbering can be changed to
// suit the other.
constexpr QORVisField::Code PositionModes[] = {
    {Plane::QORVisPositionAutomatic, 0, "QORVisPlaneEnvData::QORVisPositionAutomatic"},
    {Plane::QORVisPositionHalfManual, 1, "QORVisPlaneEnvData::QORVisPositionHalfManual"},
    {Plane::QORVisPositionHalfManualWithZBuffer, 2,
     "QORVisPlaneEnvData::QORVisPositionHalfManualWithZBuffer"},
    {Plane::QORVisPositionManual, 3, "QORVisPlaneEnvData::QORVisPositionManual"},
    {Plane::QORVisPositionManualWithZBuffer, 4, "QORVisPlaneEnvData::QORVisPositionManualWithZBuffer"},
    {Plane::QORVisPositionAutomaticRadiusManualWithZBuffer, 5,
     "QORVisPlaneEnvData::QORVisPositionAutomaticRadiusManualWithZBuffer"}};
// Manual and automatic swap numbers here: QORVisColorAutomatic is 0 in the enum and 1 in this
// table.
constexpr QORVisField::Code ColorModes[] = {
    {Plane::QORVisColorManual, 0, "QORVisPlaneEnvData::QORVisColorManual"},
    {Plane::QORVisColorAutomatic, 1, "QORVisPlaneEnvData::QORVisColorAutomatic"},
    {Plane::QORVisBiColorManual, 2, "QORVisPlaneEnvData::QORVisBiColorManual"}};

QORMathVector FindAxisInPlane(const QORMathVector& wanted, const QORMathVector& normal) {
  QORMathVector axis;
  for (const QORMathVector& candidate : {wanted, QORMathVector(1, 0, 0), QORMathVector(0, 1, 0)}) {
    // Rounding leaves a little of a vector that lies along an oblique normal.
    if (candidate.IsParallel(normal)) continue;
    // Takes away the part along the normal, which is right only for a normal of length 1. With
    // normal (0, 0, 1), a wanted (1, 0, 1) has a product of 1 and leaves (1, 0, 0).
    axis = candidate - normal * (candidate * normal);
    break;
  }
  axis.Normalize();
  return axis;
}

}  // namespace

// The five conditions are worked out once, from the current values, so the list must be made anew
// after a switch changes. Each includes _activation: two grounds that are both off compare equal
// whatever else they hold. The mirror depends on its coefficient and not on _groundActivation. A
// position mode that is absent becomes 0, automatic, which is not the member's initial value.
QORVisFields QORVisPlaneEnvData::Fields() {
  const bool on = _activation, ground = on && _groundActivation, mirror = on && _mirrorCoef > 0;
  const bool horizon = on && _backgroundGeneration, grid = on && _gridActivation;
  return {
      QORVisFieldOf(_activation, "Activation"),
      QORVisFieldOf(_type, "Type").Coded(Shapes).ComparedIf(on),
      QORVisFieldOf(_normal, "Normal").ComparedIf(on),
      QORVisFieldOf(_direction, "Direction").ComparedIf(on),
      QORVisFieldOf(_positionMode, "PositionMode").Coded(PositionModes).IfAbsent(0).ComparedIf(on),
      QORVisFieldOf(_origin, "Position").ComparedIf(on),
      QORVisFieldOf(_altitudeRatio, "AltitudeRatio").With(QORVisField::OtherSign).ComparedIf(on),
      QORVisFieldOf(_backFaceActivation, "BackFaceActivation").ComparedIf(on),
      QORVisFieldOf(_colorMode, "ColorAutomatic")
          .Coded(ColorModes)
          .With(QORVisField::OtherSign)
          .ComparedIf(ground),
      QORVisFieldOf(_intensity, "Intensity").ComparedIf(on),
      QORVisFieldOf(_fadingStrength, "FadingStrenght").ComparedIf(on),
      QORVisFieldOf(_radialRatioFading, "RadialRatioFading").ComparedIf(on),
      QORVisFieldOf(_radiusNeverNull, "RadiusNeverNull").ComparedIf(on),
      QORVisFieldOf(_radiusRatio, "RadiusRatio").ComparedIf(on),
      QORVisFieldOf(_radius, "Radius").ComparedIf(on),
      QORVisFieldOf(_radiusFadingMode, "RadiusFadingMode").ComparedIf(on),
      QORVisFieldOf(_height, "Height").ComparedIf(on),
      QORVisFieldOf(_option).ComparedIf(on),
      QORVisFieldOf(_groundActivation, "Ground.Activation").ComparedIf(on),
      QORVisFieldOf(_groundRadiusRatio, "Ground.RadiusRatio").ComparedIf(ground),
      QORVisFieldOf(_color, "Ground.Color").ComparedIf(ground),
      QORVisFieldOf(_kDiff, "Ground.DiffuseCoef").ComparedIf(ground),
      QORVisFieldOf(_kAmb, "Ground.AmbientCoef").ComparedIf(ground),
      QORVisFieldOf(_lightColorActivation, "Ground.LightActivation").ComparedIf(ground),
      QORVisFieldOf(_mirrorCoef, "Ground.Mirror.Coef").ComparedIf(on),
      QORVisFieldOf(_mirrorBlur, "Ground.Mirror.Blurring.Distance").ComparedIf(mirror),
      QORVisFieldOf(_mirrorBlurNum, "Ground.Mirror.Blurring.Level").ComparedIf(mirror),
      QORVisFieldOf(_mirrorBlurAlphaMode, "Ground.Mirror.Blurring.AlphaMode").ComparedIf(mirror),
      QORVisFieldOf(_mirrorScaleFactor, "Ground.Mirror.ScaleFactor").ComparedIf(mirror),
      QORVisFieldOf(_mirrorFilterFireFly, "Ground.Mirror.FilterFireFly.Activation").ComparedIf(mirror),
      QORVisFieldOf(_mirrorFilterFireFlyStrength, "Ground.Mirror.FilterFireFly.Strength").ComparedIf(mirror),
      QORVisFieldOf(_mirrorFilterFireFlyThreshold, "Ground.Mirror.FilterFireFly.Threshold")
          .ComparedIf(mirror),
      QORVisFieldOf(_shadowMode, "Ground.PlaneShadow.ShadowMode").ComparedIf(on),
      QORVisFieldOf(_backgroundGeneration, "Background.BackgroundGeneration").ComparedIf(on),
      QORVisFieldOf(_skyLineFading, "Background.SkyLineFading").ComparedIf(horizon),
      QORVisFieldOf(_colorBackgound, "Background.ColorBackground").ComparedIf(horizon),
      QORVisFieldOf(_backgroundShader, "Background.Shader").ComparedIf(horizon),
      QORVisFieldOf(_backgroundParameters, "Background.Parameters").ComparedIf(horizon),
      QORVisFieldOf(_gridActivation, "Grid.Activation").ComparedIf(on),
      QORVisFieldOf(_gridNum, "Grid.MainGrid.Num").ComparedIf(grid),
      QORVisFieldOf(_gridCol, "Grid.MainGrid.Color").ComparedIf(grid),
      QORVisFieldOf(_subGridNum, "Grid.SubGrid.Num").ComparedIf(grid),
      QORVisFieldOf(_subGridCol, "Grid.SubGrid.Color").ComparedIf(grid),
  };
}

// Without conditions, unlike the fields of the plane: these settings count in a comparison
// whatever the others are.
QORVisFields QORVisPlaneShaderEnvData::Fields() {
  return {
      QORVisFieldOf(_tesselation, "Tesselation"), QORVisFieldOf(_lightingActivation, "LightingActivation"),
      QORVisFieldOf(_prePassZ, "PrePassZ"),       QORVisFieldOf(_useGroundBe, "UseGroundBE"),
      QORVisFieldOf(_shaderFile, "ShaderFile"),   QORVisFieldOf(_parameters, ""),
  };
}

QORVisFields QORVisPlaneFacticeCatcherEnvData::Fields() {
  return {
      QORVisFieldOf(_shadowCatcher, "ShadowCatcher"),
      QORVisFieldOf(_mirrorCatcher, "MirrorCatcher"),
  };
}

// A mode beyond the enum, 6 or more, counts as automatic too. The last test relies on
// QORVisPositionManualWithZBuffer being the highest value.
bool QORVisPlaneEnvExtendedData::IsAutomaticPosition() const {
  return IsShown() && (_positionMode == QORVisPositionAutomatic ||
                       _positionMode == QORVisPositionAutomaticRadiusManualWithZBuffer ||
                       _positionMode > QORVisPositionManualWithZBuffer);
}

void QORVisPlaneEnvExtendedData::ComputeBoundingBox(QORMathVector& min, QORMathVector& max,
                                                    const QORMathVector& sceneMin,
                                                    const QORMathVector& sceneMax,
                                                    const QOR3DBoundingSphere& sphere) const {
  const QORMathVector low = sceneMin, high = sceneMax;  // the outputs may be the inputs
  min = low;
  max = high;
  // Without an activated ambiance the box of the scene goes out as it came in.
  if (!QORVisBaseEnv::IsAmbianceActivated(0)) return;
  const bool automatic = IsAutomaticPosition();
  // About the cube that fits into the sphere.
  const double half = automatic ? sphere.GetRadius() * (4.f / 7) : sphere.GetRadius();
  // A sphere of radius 7 about 0 gives -4 to 4 on each axis when automatic, with corners about
  // 6.93 from the centre and so just inside the sphere. Otherwise it gives -7 to 7, which encloses
  // the sphere.
  const QORMathVector center(QORMathPoint(sphere.GetCenter())), reach(half, half, half);
  min = center - reach;
  max = center + reach;
  if (!automatic) return;
  // The side that the ground lies on is that of the scene, also where hidden parts draw the sphere away.
  const auto setLow = [&](int axis) { min[axis] = low[axis], max[axis] = std::max(max[axis], low[axis]); };
  // The opposite face moves along when it would end up on the wrong side, so min never exceeds max
  // on this axis. In setLow, a cube from 2 to 10 with a scene that begins at 12 becomes 12 to 12,
  // and with one that begins at 0 it becomes 0 to 10.
  const auto setHigh = [&](int axis) { max[axis] = high[axis], min[axis] = std::min(min[axis], high[axis]); };
  // The comparisons are exact. A normal that is even slightly tilted off an axis is handled like
  // (0, 0, 1) and takes the scene's lowest z.
  const QORMathVectorf& normal = _normal;
  if (normal == QORMathVectorf(0, 1, 0))
    setLow(1);
  else if (normal == QORMathVectorf(0, -1, 0))
    setHigh(1);
  else if (normal == QORMathVectorf(1, 0, 0))
    setLow(0);
  else if (normal == QORMathVectorf(-1, 0, 0))
    setHigh(0);
  else if (normal == QORMathVectorf(0, 0, -1))
    setHigh(2);
  else
    setLow(2);
}

void QORVisPlaneEnvExtendedData::ComputePosition(QORMathPoint& origin, QORMathVector& normal,
                                                 QORMathVector& first, QORMathVector& second, float& scale,
                                                 const QORMathVector& min, const QORMathVector& max) const {
  // A null normal has no plane, so it stands for Z.
  normal = _normal.SquareNorm() == 0 ? QORMathVector(0, 0, 1) : QORMathVector(_normal);
  first = FindAxisInPlane(_direction, normal);
  // The cross product makes normal, first and second right-handed: Z and X give Y.
  second = normal ^ first;
  second.Normalize();

  // Lets a null length through unless _radiusNeverNull is set; then it becomes 1, so that the
  // ground keeps a size even for an empty box.
  const auto nonNull = [this](float length) { return length == 0 && _radiusNeverNull ? 1 : length; };
  // Placed by hand, the ground ignores the box and the altitude ratio. The offset runs along the
  // two axes found above, so it never leaves the plane.
  if (_positionMode == QORVisPositionManual || _positionMode == QORVisPositionManualWithZBuffer) {
    scale = nonNull(_radius);
    origin = _origin + first * _inPlaneOffset.x + second * _inPlaneOffset.y;
    return;
  }

  // The size is twice the diagonal: a box from (0, 0, 0) to (2, 3, 6) has a diagonal of 7 and a
  // size of 14.
  const QORMathVector diagonal = max - min;
  const float size = nonNull(2 * static_cast<float>(diagonal.Norm()));
  // From the centre down to the lowest corner.
  const double depth =
      (std::abs(diagonal.x * normal.x) + std::abs(diagonal.y * normal.y) + std::abs(diagonal.z * normal.z)) /
      2;
  // The factor 0.005 makes up for the doubled size, so the ratio is in hundredths of the diagonal.
  // For that box, normal Z and a ratio of 5, depth is 3 and the gap 5 * 14 * 0.005 = 0.35, which
  // puts the origin at (1, 1.5, -0.35).
  origin = QORMathPoint((min + max) / 2) - normal * (depth + _altitudeRatio * double{size} * 0.005);
  // Moves the origin along the normal into the plane through _origin, which cancels the gap. With
  // _origin at 0 the example ends at (1, 1.5, 0): still under the centre of the box.
  if (_positionMode == QORVisPositionHalfManual || _positionMode == QORVisPositionHalfManualWithZBuffer)
    origin -= normal * ((origin - _origin) * normal);
  // Relies on the enum's order, in which the three modes that follow the size of the scene come
  // first. A mode beyond the enum sets no scale here or below, and the caller's value stays.
  if (_positionMode <= QORVisPositionHalfManualWithZBuffer) scale = size * _radiusRatio;
  if (_positionMode == QORVisPositionAutomaticRadiusManualWithZBuffer) scale = nonNull(_radius);
}
