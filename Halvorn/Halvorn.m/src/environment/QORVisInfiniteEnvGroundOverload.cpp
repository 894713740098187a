/*
 * Removes the ground or moves it to a given origin and radius, either in an ambiance or in the
 * extended data of an environment. Init notes whether there is an ambiance; if so, the data
 * overload does nothing and the ambiance overload does the work. Keep passes through both Apply
 * methods without a change.
 */
#include "environment/QORVisInfiniteEnvGroundOverload.h"

#include "ambiance/QORVisAmbiance.h"
#include "ambiance/QORVisInfiniteEnvironmentExtendedData.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"

QORImplementClass(QORVisInfiniteEnvGroundOverload, QORVisInfiniteEnvironmentOverload);

using GroundOverload = QORVisInfiniteEnvGroundOverload;

void GroundOverload::Placement::Apply(QORVisAmbiance& ambiance) const {
  if (mode == Remove) {
    ambiance.RemoveGround();
    ambiance.RemoveBackgroundGeometry();
  }
  if (mode != Place) return;
  QORVisAmbiance::Ground ground;
  QORVisAmbiance::BackgroundGeometry geometry;
  QORMathTransformation frame;
  ambiance.GetGround(ground);
  ambiance.GetBackgroundGeometry(geometry);
  ambiance.GetTransformation(frame);
  // The whole ambiance is scaled about the centre of its ground.
  const float scale = ambiance.GetBackgroundGeometryType() && geometry.size > 0 ? radius / geometry.size : 1;
  // The ground's centre lies at height on the local z axis and must land on origin. With geometry
  // of size 4 and a radius of 10, scale is 2.5; for an unrotated frame, height -2 and origin 0,
  // the vector becomes (0, 0, 5), and the scaled height of -5 brings the centre back to 0.
  frame.SetVector(QORMathVector(origin) - frame * QORMathVector(0, 0, ground.height) * scale);
  ambiance.SetTransformation(frame);
  ambiance.SetGround(QORVisAmbiance::Ground{ground.height * scale});
  ambiance.SetBackgroundGeometry(QORVisAmbiance::BackgroundGeometry{radius, geometry.shootPosition * scale});
}

void GroundOverload::Placement::Apply(QORVisInfiniteEnvironmentExtendedData& data) const {
  QORVisPlaneEnvExtendedData& plane = data.Plane(0);
  if (mode == Remove) {
    plane._groundActivation = plane._gridActivation = 0;
    for (const auto& background : data.Backgrounds()) {
      if (QORVisShaderBackgroundEnvData* const shader = background->GetShaderData())
        shader->_parameters.SetParamShaderOption("FILTER_BACKGROUND_GEOMETRY", true, 1);
    }
  }
  if (mode != Place) return;
  const float scale = data.GetGroundScale();
  plane._origin = origin;
  plane._radiusRatio = 1;
  // The ground scale is divided out: a radius of 50 at scale 2 is stored as 25. Scale 0 keeps the
  // radius as it is.
  plane._radius = scale != 0 ? radius / scale : radius;
  plane._positionMode = QORVisPlaneEnvData::QORVisPositionManual;
  if (!plane.GetFacticeCatcherData()) return;
  plane._forcePrePassZ = 1;
  plane._depthOption = 0;
}

void GroundOverload::Placement::Measure(QORSupport& support) {
  bool found = false;
  QORMathPoint center;
  QORMathVector normal;
  float size = 0;
  support.GetLetter().ComputeResultGroundProperties(found, center, normal, size);
  origin = center;
  radius = size;
}

GroundOverload::~QORVisInfiniteEnvGroundOverload() = default;

GroundOverload* GroundOverload::Create(QORSupport& support) {
  GroundOverload* overload = support.GetLetter().GetGroundOverload();
  // An overload that the support already has is not measured again, so its settings survive.
  if (overload) {
    overload->AddRef();
    return overload;
  }
  overload = new GroundOverload;
  overload->_ComputeFromSupport(support);
  support.GetLetter().SetGroundOverload(overload);
  return overload;
}

void GroundOverload::Overload(QORVisInfiniteEnvironmentExtendedData& data) const {
  if (!_hasAmbiance) _ground.Apply(data);
}

void GroundOverload::_ComputeFromSupport(QORSupport& support) {
  // Switched off while measuring, or the support would report the ground placed here.
  DeActivate(1);
  _ground.Measure(support);
  DeActivate(0);
}
