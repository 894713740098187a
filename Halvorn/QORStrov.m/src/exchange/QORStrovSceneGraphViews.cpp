// Lights, viewpoints, post effects and the ambiance.

#include <cfloat>
#include <cmath>
#include <numbers>

#include "System/QORCheck.h"
#include "System/QORNewOrThrow.h"
#include "ambiance/QORVisAmbiance.h"
#include "ambiance/QORVisPostEffects.h"
#include "exchange/QORStrovSceneGraphBuilder.h"
#include "exchange/StrovMappings.h"
#include "reps/QOR3DLightSourceRep.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

using namespace strov;
using Builder = QORStrovSceneGraphBuilder;
using std::numbers::pi;

namespace {

// Rows of a 4x4 matrix stored row by row, with the translation in the last one: the position is in
// elements 12 to 14 and the axis in 8 to 10.
enum Row { RightRow, UpRow, AxisRow, PositionRow };
// Taken for each camera looked at, including one that yields no 2D viewpoint, so a long camera
// list ends when the budget does.
constexpr uint64_t ViewpointCharge = 4096;

// Takes the matrix as auto because lights store theirs in floats and cameras in doubles.
// Directions get a sign but no unit scale, which would only change their length.
QORMathDirectionf DirectionOf(const auto& frame, Row row, float sign = 1) {
  const auto at = [&](int column) { return static_cast<float>(sign * frame[4 * row + column]); };
  return {at(0), at(1), at(2)};
}

QORMathPointf PositionOf(const Matrix4& frame, float scale = 1) {
  return {scale * frame[4 * PositionRow], scale * frame[4 * PositionRow + 1],
          scale * frame[4 * PositionRow + 2]};
}

QORVisColorf Opaque(const Float3& color) {
  return {color[0], color[1], color[2], 1};
}

// Answers what a luminous intensity is divided by, for a document in millimetres.
double SetArea(const QORStrovLightRecord& light, float scale, QOR3DLightSourceRep& rep) {
  // The rep gets scaled sizes, but the answer is in document units, which SetShape converts. A
  // tube of radius 1 and width 3 gives 6 pi + 4 pi squared, about 58.3.
  const auto round = [](double radius) { return radius * radius * 4 * pi * pi; };
  switch (light.m_Type) {
    case TubeLight:
      rep.SetTubeArea(light.m_TubeWidth * scale, light.m_TubeRadius * scale);
      return 2.0 * light.m_TubeRadius * light.m_TubeWidth * pi + round(light.m_TubeRadius);
    case SphereLight:
      rep.SetSphereArea(light.m_SphereRadius * scale);
      return round(light.m_SphereRadius);
    case DiskLight:
      rep.SetDiskArea(light.m_DiskRadius * scale);
      return round(light.m_DiskRadius);
    // Types that SetShape hasn't dealt with before and that have no case here are taken as
    // rectangles: 2 by 3 gives 6 pi.
    default:
      rep.SetRectangleArea(light.m_Width * scale, light.m_Height * scale);
      return light.m_Width * light.m_Height * pi;
  }
}

// Gives the rep its shape, and answers its power.
double SetShape(const QORStrovLightRecord& light, float scale, double millimetres, QOR3DLightSourceRep& rep) {
  const bool isIntensity = light.m_EmissionMode == LuminousIntensity;
  const double value = light.m_EmissionValue;
  if (light.m_Type == DirectionalLight) return value * DirectionalPowerFactor;
  // An intensity spreads over the full sphere of 4 pi, so 100 becomes about 1257. A value in
  // another mode is passed on as it is.
  if (light.m_Type == PointLight) return isIntensity ? 4 * pi * value : value;
  if (light.m_Type == SpotLight) {
    rep.SetSpotLightParameters(light.m_CutoffAngle, 1);
    rep.SetSpotLightInnerParameters(light.m_FalloffAngle);
    // The solid angle of a cone is 2 pi times 1 minus the cosine of half its opening. A cutoff
    // angle of 2 pi / 3 has a half angle with cosine 0.5, so the intensity is multiplied by pi.
    return isIntensity ? (1 - std::cos(light.m_CutoffAngle / 2)) * 2 * pi * value : value;
  }
  // SetArea is called whatever the emission mode, since it also gives the rep its size. The unit
  // factor is squared because this is an area: in a document with a factor of 1000 it grows a
  // millionfold.
  const double factor = SetArea(light, scale, rep) * millimetres * millimetres;
  // An area of 0 would divide by zero, so the value is then kept unchanged.
  return isIntensity && factor > 0 ? value / factor : value;
}

}  // namespace

QOR3DLightSourceRep* Builder::CreateLightRep(const QORStrovLightInstanceRecord& instance, float scale) const {
  const QORStrovLightRecord* light = _document.LightAt(instance.m_Light);
  // These two have no place in the scene; BuildAmbianceLights turns them into the surroundings of
  // the ambiance.
  if (!light || light->m_Type == EnvironmentLight || light->m_Type == SkyLight) return nullptr;
  const bool isDirectional = light->m_Type == DirectionalLight;
  const Matrix4& frame = instance.m_Matrix;
  // A directional light keeps the direction of its axis, the others get it reversed. The angle
  // given here is only a start: SetShape replaces it for a spot light.
  QOR3DLightSourceRep* rep = QOROrThrow(QOR3DLightSourceRep::CreateRep(
      isDirectional ? QORDirectionalLight : QORPositionalLight,
      QORLightSourceMode{instance.m_CameraAligned ? LightFollowsCamera : LightStaysInScene},
      PositionOf(frame, scale), DirectionOf(frame, AxisRow, isDirectional ? 1 : -1), PointLightAngle));
  rep->SetUpAndRightParameters(DirectionOf(frame, UpRow), DirectionOf(frame, RightRow));
  // The scale may be 1 or the unit's, depending on whether the root's matrix applies later, but
  // the power is always worked out with the unit's. So a light has the same power in the scene and
  // in the list of BuildLights.
  rep->SetPhysicalPower(static_cast<float>(SetShape(*light, scale, _unitScale, *rep)));
  rep->SetPhysical(true);
  const float diffuse[] = {light->m_EmissionColor[0], light->m_EmissionColor[1], light->m_EmissionColor[2],
                           1};
  rep->SetColorParameters(nullptr, diffuse, nullptr);
  rep->SetShadowFlag(instance.m_CastShadows);
  QOR3DBoundingSphere everywhere(QORMathPointf(), 0, 10);
  // Light reaches far beyond the place it comes from, so the bound of the rep mustn't be that of a
  // point.
  everywhere.SetInfinite();
  rep->SetBoundingElement(everywhere);
  return rep;
}

bool Builder::BuildLights(std::vector<QOR3DLightSourceRep*>& lights) {
  for (const QORStrovLightInstanceRecord& instance : _document.m_LightInstances) {
    // No root is above these lights, so the unit scale goes into their positions and sizes. An
    // instance without a rep still adds its null, which keeps the list in step with the instances.
    QOR3DLightSourceRep* lightRep = lights.emplace_back(CreateLightRep(instance, _unitScale));
    QORCheckPointer(lightRep);
  }
  return true;
}

QOR3DViewpoint* Builder::Build3DViewpoint(int index) const {
  const QORStrovCameraRecord* camera = _document.CameraAt(index);
  if (!camera) return nullptr;
  auto* viewpoint = QORNewOrThrow<QOR3DViewpoint>();
  viewpoint->SetMain3DViewpoint(1);
  const auto [width, height] = camera->m_SensorSize;
  if (camera->m_Type == Perspective) {
    viewpoint->SetProjectionType(QORProjectionPerspective);
    // The usual one is in millimetres. An infinite one would leave nothing behind the near plane.
    if (camera->m_FocusDistance < FLT_MAX)
      viewpoint->SetFocus(camera->m_FocusDistance * (camera->m_HasFocusDistance ? _unitScale : 1));
    viewpoint->SetBlades(camera->m_Blades);
    viewpoint->SetBladeRotation(camera->m_BladeRotation);
    viewpoint->SetAperture(camera->m_Aperture);
    // Half the opening angle, in degrees: a width of 36 with a focal length of 50 gives about
    // 19.8. Both are in the same unit, so no scale is needed. A focal length near 0 leaves the
    // viewpoint's own angle.
    if (camera->m_FocalLength > 1e-5f)
      viewpoint->SetAngle(static_cast<float>(std::atan(width / (2.0 * camera->m_FocalLength)) * 180 / pi));
  } else if (camera->m_Type == Orthographic) {
    viewpoint->SetProjectionType(QORProjectionParallel);
    // A parallel view has no opening angle of its own, so the focus is placed where the
    // viewpoint's present angle spans half the height. With a scaled height of 24 and an angle of
    // 30 degrees, that is 12 / 0.577, about 20.8.
    viewpoint->SetFocus(static_cast<float>(height * _unitScale * camera->m_Scale[1] * 0.5 /
                                           std::tan(viewpoint->GetAngle() * pi / 180)));
  }
  const Placement& frame = camera->m_Matrix;
  const double* const position = &frame[4 * PositionRow];
  // The position is scaled in double precision, so that a camera far from the origin isn't rounded
  // to floats. The camera looks against its axis, hence the -1.
  viewpoint->Set(QORMathPoint(_unitScale * position[0], _unitScale * position[1], _unitScale * position[2]),
                 DirectionOf(frame, AxisRow, -1), DirectionOf(frame, UpRow));
  const auto [x, y, z] = camera->m_ProjectionDir;
  // A zero vector has no direction, so it counts as absent even when the record says that it has
  // one.
  if (camera->m_HasProjectionDir && (x != 0 || y != 0 || z != 0))
    viewpoint->SetProjectionDirectionAs({x, y, z});
  // With automatic planes the stored distances are ignored.
  if (!camera->m_AutoNearFar)
    viewpoint->SetModelNearAndFarPlanes(_unitScale * camera->m_NearFar[0], _unitScale * camera->m_NearFar[1]);
  // The usual one is in millimetres.
  const bool isUsual = camera->m_SensorSize == QORStrovCameraRecord().m_SensorSize;
  viewpoint->SetSensorSize(isUsual ? height : _unitScale * height);
  viewpoint->SetShutterSpeed(camera->m_ShutterSpeed);
  return viewpoint;
}

QOR2DViewpoint* Builder::Build2DViewpoint(int index) const {
  const QORStrovCameraRecord* camera = _document.CameraAt(index);
  // Only a 2D camera gives one. Build2DViewpoints drops the nulls, so its list is shorter than
  // that of the cameras when there are others.
  if (!camera || camera->m_Type != Camera2D) return nullptr;
  auto* viewpoint = QORNewOrThrow<QOR2DViewpoint>();
  QOR3x3Matrix matrix;
  Matrix4 elements;
  // The camera's matrix is in doubles and SetElements gets floats, so the elements are narrowed
  // here first.
  std::ranges::copy(camera->m_Matrix, elements.begin());
  matrix.SetElements(elements.data());
  *viewpoint *= matrix;
  viewpoint->SetZoom(camera->m_Zoom);
  // A word that isn't in the table gives -1, and the viewpoint keeps the zoom type it was made
  // with.
  if (const int type = CodeOf(zoomTypeWords, camera->m_ZoomType, -1); type >= 0)
    viewpoint->SetZoomType(static_cast<QORViewpointZoomType>(type));
  viewpoint->SetRatioWH(camera->m_ZoomRatio);
  viewpoint->SetOrigin({camera->m_Origin[0], camera->m_Origin[1]});
  return viewpoint;
}

bool Builder::Build3DViewpoints(std::vector<QOR3DViewpoint*>& viewpoints) {
  // The budget is tested after the index, so nothing is charged once the cameras are through.
  // Cameras of each type get an entry here, and position i of what is added is camera i.
  for (int i = 0; i < _document.GetCameraCount() && _budget.Take(ViewpointCharge); ++i)
    viewpoints.push_back(Build3DViewpoint(i));
  return true;
}

bool Builder::Build2DViewpoints(std::vector<QOR2DViewpoint*>& oViewPoints) {
  const size_t nbCameras = oViewPoints.size() + _document.GetCameraCount();
  for (int i = 0; i < _document.GetCameraCount() && _budget.Take(ViewpointCharge); ++i)
    if (QOR2DViewpoint* viewpoint = Build2DViewpoint(i)) oViewPoints.push_back(viewpoint);
  QORCheckTrue(nbCameras == oViewPoints.size());
  return true;
}

QORVisPostEffects* Builder::BuildPostEffects(int index) {
  const QORStrovCameraRecord* cameras = _document.CameraAt(index);
  if (!QORCheckPointer(cameras)) return nullptr;
  const QORStrovCameraRecord& camera = *cameras;
  // Without any of these there is nothing to set, and null tells the caller so. A colour grading
  // of -1 means none.
  if (!camera.m_ToneMapper && !camera.m_Bloom && !camera.m_Vignetting && camera.m_ColorGrading == -1)
    return nullptr;
  QORVisPostEffects* effects = QORVisPostEffects::Create();
  if (const auto& mapper = camera.m_ToneMapper) {
    QORVisPostEffects::ToneMapping::Photographic mapping;
    mapping.exposure = camera.m_Exposure;
    // A vignetting that the camera doesn't give falls back to the value that the mapping starts
    // with.
    mapping.vignetting = camera.m_Vignetting.value_or(mapping.vignetting);
    mapping.gammaCorrection = camera.m_GammaCorrection;
    mapping.crushBlack = mapper->m_CrushBlack;
    mapping.burnHighlight = mapper->m_BurnHighlight;
    mapping.saturation = mapper->m_Saturation;
    mapping.colorCorrection = Opaque(mapper->m_ColorCorrection);
    if (const auto& exposure = camera.m_AutoExposure)
      mapping.autoExposure = {exposure->enabled, exposure->clampMin, exposure->clampMax,
                              _document.GetTexture(exposure->regionOfInterest, false)};
    effects->SetToneMapping(mapping);
  }
  if (camera.m_Bloom) effects->SetBloom({camera.m_Bloom->intensity, camera.m_Bloom->lightThreshold});
  const IVisTexturePtr iVisTexture = _document.GetTexture(camera.m_ColorGrading, false);
  // The index is tested first, so that a camera without colour grading doesn't trip the check for
  // a missing texture.
  if (camera.m_ColorGrading >= 0 && QORCheckTrue(iVisTexture)) effects->SetColorGrading({iVisTexture});
  return effects;
}

bool Builder::BuildAmbiance(QORVisAmbiance*& ambiance) {
  const QORStrovAmbianceRecord* record = _document.GetAmbiance();
  if (!record) return false;
  ambiance = QORVisAmbiance::Create(record->m_Name.empty() ? nullptr : record->m_Name.c_str());
  // A predefined ambiance is known by its name alone: the transformation, background, ground and
  // lights of the record aren't read.
  if (record->m_IsPredefined) return true;
  double coefficients[16];
  std::ranges::copy(record->m_Transform, coefficients);
  QOROrThrow(ambiance)->SetTransformation(QORMathTransformation(coefficients));
  BuildBackground(*record, *ambiance);
  BuildGround(*record, *ambiance);
  BuildAmbianceLights(*record, *ambiance);
  ambiance->SetAmbientOcclusion({.radius = record->m_AORadius,
                                 .intensity = record->m_AOIntensity,
                                 .activation = record->m_AOActivation});
  ambiance->SetReflections({record->m_ReflectionActivation});
  return true;
}

void Builder::BuildBackground(const QORStrovAmbianceRecord& record, QORVisAmbiance& ambiance) {
  using Kind = QORVisAmbiance::Background;
  // Set first, as it holds for any type. A type that the switch below doesn't know leaves it at
  // that.
  ambiance.SetBackground(Kind{record.m_BackgroundIntensity});
  const auto& [first, second, third, fourth] = record.m_BackgroundColors;
  QORVisAmbiance::Image image;
  // Fetched once for the three types that show an image; the colour types don't use it.
  image = _document.GetTexture(record.m_BackgroundImage, false);
  switch (record.m_BackgroundType) {
    case ColorBackground:
      ambiance.SetBackground(Kind::Color{first});
      break;
    case Gradient:
      ambiance.SetBackground(Kind::Gradient{first, second});
      break;
    case GradientWithHorizon:
      ambiance.SetBackground(Kind::GradientWithHorizon{first, second, third, fourth, record.m_HorizonHeight});
      break;
    case CubeMap:
      ambiance.SetBackground(Kind::CubeMap{image});
      break;
    case LatLong:
      ambiance.SetBackground(Kind::LatLong{image});
      break;
    case BackPlate:
      ambiance.SetBackground(Kind::BackPlate{image, Kind::BackPlate::ESizeScaling{record.m_SizeScaling}});
      break;
  }
  // No shape and a size of 0 mean that the record describes no geometry. A shape other than a
  // sphere still gets its size and position below.
  if (record.m_BackgroundGeometryType.empty() && record.m_BackgroundGeometrySize == 0) return;
  const auto [x, y, z] = record.m_ShootPosition;
  ambiance.SetBackgroundGeometry(
      QORVisAmbiance::BackgroundGeometry{record.m_BackgroundGeometrySize, {x, y, z}});
  if (record.m_BackgroundGeometryType == "sphere")
    ambiance.SetBackgroundGeometry(QORVisAmbiance::BackgroundGeometry::Sphere());
}

void Builder::BuildGround(const QORStrovAmbianceRecord& record, QORVisAmbiance& ambiance) {
  using Ground = QORVisAmbiance::Ground;
  // The height is set for any ground; a type that is neither of those below adds nothing to it.
  ambiance.SetGround(Ground{record.m_GroundHeight});
  if (record.m_GroundType == "transparent") {
    ambiance.SetGround(
        Ground::Transparent{record.m_Reflectivity, record.m_Glossiness, record.m_ShadowIntensity});
  } else if (record.m_GroundType == "physical") {
    const QORMaterialApplication* application = GetMaterialApplication(record.m_GroundMaterial);
    // A ground whose material has no application is still physical, but with a null material.
    ambiance.SetGround(Ground::Physical{application ? application->GetGraphicMaterial() : nullptr});
  }
}

void Builder::BuildAmbianceLights(const QORStrovAmbianceRecord& record, QORVisAmbiance& ambiance) {
  const QORStrovLightRecord* around =
      _document.LightAt(record.m_EnvironmentLight ? record.m_EnvironmentLight->m_Light : -1);
  if (around && around->m_Type == SkyLight) {
    const auto [x, y, z] = around->m_SunDirection;
    ambiance.SetSkyLight(QORVisAmbiance::SkyLight{{x, y, z}, around->m_Altitude, around->m_Intensity, true});
  } else if (around) {
    QORVisAmbiance::EnvironmentLight light;
    light.value = around->m_EmissionValue;
    light.image = _document.GetTexture(around->m_Image, false);
    light.type =
        QORVisAmbiance::EnvironmentLight::EType{CodeOf(projectionWords, around->m_Projection, light.type)};
    light.transformation = ToMatrix(record.m_EnvironmentLight->m_Matrix);
    ambiance.SetEnvironmentLight(light);
  }
  // Documents of single items keep the light's own frame, others one that looks back.
  const float sign = _document.m_Header.m_Generator == UnitGenerator ? 1 : -1;
  for (const QORStrovLightInstanceRecord& instance : record.m_DirectionalLights) {
    QORVisAmbiance::Light light;
    light.castShadows = instance.m_CastShadows;
    light.axis = instance.m_CameraAligned ? QORVisAmbiance::Light::eCamera : QORVisAmbiance::Light::eGlobal;
    light.SetDirection(DirectionOf(instance.m_Matrix, AxisRow, sign));
    // An instance whose light is missing is still added, with its direction and shadows, and keeps
    // the colour and value that a new light has.
    if (const QORStrovLightRecord* source = _document.LightAt(instance.m_Light)) {
      light.color = Opaque(source->m_EmissionColor);
      light.value = source->m_EmissionValue;
    }
    ambiance.AddLight(light);
  }
}
