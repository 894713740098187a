/*
 * Binds the members of the light blocks to field names, codes and fallback values, and fills in
 * the extended light that an environment holds. The extended light copies a plain light, adjusts
 * it for its type and is compared through its field list. A setting left out of Fields() therefore
 * has no part in that comparison.
 */
#include "ambiance/QORVisLightEnvData.h"

namespace {

constexpr QORVisField::Code BlurTypes[] = {
    {QORVisLightEnvData::ConstantBlur, 0, "QORVisLightEnvData::ConstantBlur"},
    {QORVisLightEnvData::LinearBlur, 1, "QORVisLightEnvData::LinearBlur"},
    {QORVisLightEnvData::QuadraticBlur, 2, "QORVisLightEnvData::QuadraticBlur"}};
constexpr QORVisField::Code ShadowTypes[] = {
    {QORVisLightEnvData::GroundShadow, 0, "QORVisLightEnvData::GroundShadow"},
    {QORVisLightEnvData::InterObjectShadow, 1, "QORVisLightEnvData::InterObjectShadow"},
    {QORVisLightEnvData::MixShadows, 2, "QORVisLightEnvData::MixShadows"}};

}  // namespace

// The IfAbsent values differ from the member initialisers on purpose of the call:
// Shadow.Activation falls back to 0 though a new object starts at 1, and the soft shadow radius to
// 0.2 instead of 0.04. Changing one doesn't change the other.
QORVisFields QORVisLightEnvData::Fields() {
  return {
      QORVisFieldOf(_direction, "Direction"),
      QORVisFieldOf(_color, "Color"),
      QORVisFieldOf(_intensity, "Intensity"),
      QORVisFieldOf(_kDiff, "DiffuseCoef"),
      QORVisFieldOf(_kSpec, "SpecularCoef"),
      QORVisFieldOf(_cascadedShadow, "Shadow.Cascaded"),
      QORVisFieldOf(_shadowActivation, "Shadow.Activation").IfAbsent(0),
      QORVisFieldOf(_shadowBlurType, "Shadow.BlurType").Coded(BlurTypes),
      QORVisFieldOf(_shadowBlurSize, "Shadow.BlurSize"),
      QORVisFieldOf(_shadowMapSize, "Shadow.MapSize"),
      QORVisFieldOf(_shadowGroundMapSize, "Shadow.GroundMapSizeMax"),
      QORVisFieldOf(_shadowType, "Shadow.Type").Coded(ShadowTypes),
      QORVisFieldOf(_shadowColor, "Shadow.Color"),
      QORVisFieldOf(_radiusForSoftShadow, "Shadow.RadiusForSoftShadow")
          .With(QORVisField::NotDumped)
          .IfAbsent(0.2f),
      QORVisFieldOf(_geometryActivation, "GeometryActivation"),
      QORVisFieldOf(_lampSwitch, "LampSwitch").With(QORVisField::NotDumped),
  };
}

QORVisFields QORVisSunEnvData::Fields() {
  return {
      QORVisFieldOf(_visuActivation, "VisuActivation"),
      QORVisFieldOf(_angle, "Angle"),
      QORVisFieldOf(_angleHalo, "AngleHalo"),
      QORVisFieldOf(_colHalo, "ColorHalo"),
  };
}

QORVisFields QORVisRealisticMoonEnvData::Fields() {
  return {
      QORVisFieldOf(_option),
      QORVisFieldOf(_textureFile),
  };
}

QORVisLightEnvExtendedData::QORVisLightEnvExtendedData(const QORVisLightEnvData& base, QORVisLightType type)
    : QORVisLightEnvData(base), _type(type) {
  if (type != MinerLamp) return;
  _geometryActivation = 1;
  // With _shadowActivation at 0, the base's cascaded, inter-object and ground shadow queries
  // answer 0 whatever the shadow type.
  _lampSwitch = _shadowActivation = 0;
}

// The type is compared by itself because Fields() doesn't list it.
bool QORVisLightEnvExtendedData::operator==(const QORVisLightEnvExtendedData& other) const {
  return _type == other._type && AreEqual(ConstFields(), other.ConstFields());
}

void QORVisLightEnvExtendedData::SetShadowBoundingBox(const QORMathPointf& min, const QORMathPointf& max) {
  _shadowMin = min;
  _shadowMax = max;
  _hasShadowBox = true;
}

// Both corners are written even if no box was set, so test the result before using them.
int QORVisLightEnvExtendedData::GetShadowBoundingBox(QORMathPointf& min, QORMathPointf& max) const {
  min = _shadowMin;
  max = _shadowMax;
  return _hasShadowBox;
}
