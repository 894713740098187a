/*
 * Turns 2D and 3D viewpoints into camera records and applies such records to viewpoints.
 * ConvertCamera works out the sensor from the support's aspect ratio, and the lens or the
 * orthographic scale is measured against that sensor. DeserializeCamera sets projection and lens,
 * then the frame, then the clipping planes, sensor and shutter. Post effects are only written,
 * never applied from here. The constants are shared by both directions: a usual sensor is left out
 * of the record, and a record without one is read as having it.
 */
#include <cfloat>
#include <cmath>
#include <numbers>

#include "ambiance/QORVisPostEffects.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "textures/IVisTexture.h"
#include "units/UnitConverters.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace vis::unit {
namespace {

// In the order of QORViewpointZoomType.
constexpr std::array ZoomTypeWords = {"MillimeterScreenBased", "HalfWindowHeightBased",
                                      "HalfWindowWidthAndHeightBased"};
// Width and height, in that order. Changing them alters the meaning of records that carry no
// sensor size.
constexpr Float2 UsualSensor{36, 24};
constexpr int UsualBlades = 36;
constexpr float UsualShutterSpeed = 0.005f;
// Serves both as the slack when sensor sizes are compared and as the limit below which a focal
// length counts as missing.
constexpr float Tolerance = 1e-5f;
constexpr double Degree = std::numbers::pi / 180;

bool IsUsualSensor(double width, double height) {
  return std::abs(width - UsualSensor[0]) <= Tolerance && std::abs(height - UsualSensor[1]) <= Tolerance;
}

// The angle counts from the middle of the view to its edge, in degrees, so half the sensor's width
// over its tangent is the focal length. A width of 36 and an angle of 45 degrees give 36 / (2 * 1)
// = 18.
void ConvertLens(const QOR3DViewpoint& viewpoint, float sensorWidth, Camera& record) {
  record.focusDistance = viewpoint.GetFocusDistance();
  record.aperture = viewpoint.GetAperture();
  record.blades = viewpoint.GetBlades();
  record.bladesRotation = viewpoint.GetBladeRotation();
  record.focalLength = static_cast<float>(sensorWidth / (2 * std::tan(viewpoint.GetAngle() * Degree)));
  // Last in the method, since it returns early: a projection direction is recorded only if the
  // viewpoint has one.
  if (!viewpoint.IsProjectionDirection()) return;
  const QORMathDirectionf& direction = viewpoint.GetProjectionDirection();
  record.projectionDir = Float3{direction.x, direction.y, direction.z};
}

void DeserializeLens(const Camera& record, float sensorWidth, float scale, QOR3DViewpoint& viewpoint) {
  // An infinite one would leave nothing behind the near plane.
  if (const float focus = record.focusDistance.value_or(FLT_MAX); focus < FLT_MAX)
    viewpoint.SetFocus(focus * scale);
  // Blades, rotation and aperture have fallbacks and are set each time, so whatever the viewpoint
  // held before is replaced.
  viewpoint.SetBlades(record.blades.value_or(UsualBlades));
  viewpoint.SetBladeRotation(record.bladesRotation.value_or(0));
  viewpoint.SetAperture(record.aperture.value_or(FLT_MAX));
  // The reverse of ConvertLens: 36 and 18 give the arctangent of 1, 45 degrees. Width and focal
  // length share a unit, so the scale would cancel out and isn't applied. A focal length of zero
  // or below keeps the viewpoint's angle and avoids a division by zero.
  if (record.focalLength > Tolerance)
    viewpoint.SetAngle(static_cast<float>(std::atan(sensorWidth / (2.0 * record.focalLength)) / Degree));
}

// Each getter tells whether the effect is there in the form asked for; if not, the matching fields
// stay unset. The one photographic tone mapping fills vignetting, tone mapper, exposure, automatic
// exposure and gamma.
void ConvertPostEffects(const QORVisPostEffects& effects, Camera& record, ExportContext& context) {
  if (QORVisPostEffects::Bloom::Basic bloom; effects.GetBloom(bloom))
    record.bloom = Bloom{bloom.intensity, bloom.intensityThreshold};
  if (QORVisPostEffects::ToneMapping::Photographic mapping; effects.GetToneMapping(mapping)) {
    const QORVisColorf& color = mapping.colorCorrection;
    record.vignetting = Vignetting{mapping.vignetting};
    record.toneMapper = ToneMapper{.crushBlack = mapping.crushBlack,
                                   .burnHighlight = mapping.burnHighlight,
                                   .saturation = mapping.saturation,
                                   .colorCorrection = {color.Red(), color.Green(), color.Blue()}};
    // An exposure of exactly zero is left out, and so is an automatic exposure that isn't active.
    if (mapping.exposure != 0) record.exposure = mapping.exposure;
    if (const auto& automatic = mapping.autoExposure; automatic.activation)
      record.autoexposure = Autoexposure{true, automatic.clampMin, automatic.clampMax,
                                         context.AddImage(automatic.regionOfInterest)};
    record.gammaCorrection = mapping.gammaCorrection;
  }
  if (QORVisPostEffects::ColorGrading::LUT grading; effects.GetColorGrading(grading))
    record.colorGrading = context.AddImage(grading.lookupTable);
}

}  // namespace

Camera2D ConvertCamera2D(const QOR2DViewpoint& viewpoint) {
  Camera2D record;
  // A type past the end of the table leaves the record's word at its default instead of reading
  // outside the array.
  if (const size_t type = viewpoint.GetZoomType(); type < ZoomTypeWords.size())
    record.zoomType = ZoomTypeWords[type];
  record.origin = {viewpoint.GetOrigin().x, viewpoint.GetOrigin().y};
  record.zoom = viewpoint.GetZoom();
  record.zoomRatio = viewpoint.GetRatioWH();
  return record;
}

// The position of the word in the table is the zoom type. A word that isn't there changes nothing,
// and the viewpoint keeps its type.
void DeserializeCamera2D(const Camera2D& record, QOR2DViewpoint& viewpoint) {
  viewpoint.SetZoom(record.zoom);
  for (size_t type = 0; type < ZoomTypeWords.size(); ++type)
    if (record.zoomType == ZoomTypeWords[type])
      viewpoint.SetZoomType(static_cast<QORViewpointZoomType>(type));
  viewpoint.SetOrigin({record.origin[0], record.origin[1]});
  viewpoint.SetRatioWH(record.zoomRatio);
}

Camera ConvertCamera(QOR3DViewpoint& viewpoint, const QORSupport& support, ExportContext& context) {
  float width, height;
  support.GetWidthAndHeight(width, height);
  // A support without extent would divide by zero, so it counts as square.
  const QORMathPoint2D size = viewpoint.GetSensorSize(width > 0 && height > 0 ? width / height : 1);
  const Float2 sensor{static_cast<float>(size.x), static_cast<float>(size.y)};

  Camera record;
  record.type = "perspective";
  if (viewpoint.GetProjectionType() == QORProjectionParallel) {
    float left, right, bottom, top, nearPlane, farPlane;
    viewpoint.GetFrustum(width, height, support.GetMMInSupportUnit(), support.GetRatioWH(), &left, &right,
                         &bottom, &top, &nearPlane, &farPlane);
    record.type = "orthographic";
    // How many times the view is larger than the sensor: a frustum 72 wide and 48 high over a
    // sensor of 36 by 24 gives 2 and 2.
    record.scale = Float2{(right - left) / sensor[0], (top - bottom) / sensor[1]};
  } else if (viewpoint.GetProjectionType() == QORProjectionPerspective) {
    ConvertLens(viewpoint, sensor[0], record);
  }
  if (!IsUsualSensor(size.x, size.y)) record.sensorSize = sensor;
  const QORMathDirectionf& sight = viewpoint.GetSightDirection();
  // The third row points from the scene back to the eye, against the line of sight.
  // DeserializeCamera turns it round again with the factor -1.
  record.matrix = MakeFrame(viewpoint.GetRightDirection(), viewpoint.GetUpDirection(),
                            {-sight.x, -sight.y, -sight.z}, viewpoint.GetEyePosition());
  record.shutterSpeed = viewpoint.GetShutterSpeed();
  if (const QORVisPostEffects* effects = support.GetLetter().GetResultPostEffects())
    ConvertPostEffects(*effects, record, context);
  return record;
}

void DeserializeCamera(const Camera& record, QOR3DViewpoint& viewpoint, float scale) {
  viewpoint.SetMain3DViewpoint(1);
  const auto [width, height] = record.sensorSize.value_or(UsualSensor);
  const bool isPerspective = record.type == "perspective";
  if (isPerspective) {
    viewpoint.SetProjectionType(QORProjectionPerspective);
    DeserializeLens(record, width, scale, viewpoint);
  } else if (record.type == "orthographic") {
    // The distance at which the viewpoint's angle spans the height of the view.
    const double halfHeight = 0.5 * height * scale * (record.scale ? (*record.scale)[1] : 1);
    viewpoint.SetProjectionType(QORProjectionParallel);
    // With a height of 24, a scale of 1 and a recorded scale of 2, half the height is 24; at 45
    // degrees the focus is then 24 too.
    viewpoint.SetFocus(static_cast<float>(halfHeight / std::tan(viewpoint.GetAngle() * Degree)));
  }
  // Only the position is a length and takes the scale; the axes are directions.
  viewpoint.Set(RowOf<QORMathPoint>(record.matrix, PositionRow, scale), RowOf(record.matrix, AxisRow, -1),
                RowOf(record.matrix, UpRow));
  // A missing direction and one of three zeros are treated alike: neither is set.
  if (const Float3 oblique = record.projectionDir.value_or(Float3{}); isPerspective && oblique != Float3{})
    viewpoint.SetProjectionDirectionAs({oblique[0], oblique[1], oblique[2]});
  // The planes are set only if the record switches the automatic ones off and also gives its own.
  // A missing switch counts as on.
  if (!record.autoNearFar.value_or(true) && record.nearFar)
    viewpoint.SetModelNearAndFarPlanes((*record.nearFar)[0], (*record.nearFar)[1]);
  // The scaled size is compared, so a sensor of 36 by 24 is left alone at scale 1 but set at scale
  // 2.
  if (!IsUsualSensor(width * scale, height * scale)) viewpoint.SetSensorSize(height * scale);
  viewpoint.SetShutterSpeed(record.shutterSpeed.value_or(UsualShutterSpeed));
}

}  // namespace vis::unit
