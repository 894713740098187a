#pragma once

#include <array>

#include "Math/QORMathPoint.h"
#include "System/QORExport.h"

class QORTexturePixelImage;

enum QORLightSourceType : int32_t {
  QORDirectionalLight = 0,
  QORPositionalLight = 1,  // a spot when its angle is below 180 degrees
  QORAreaLight = 2,
  QORProfileLight = 3  // an image says how much it sends in each direction
};
// Only drivers know what it means.
enum QORLightSourceMode : int32_t {};
enum QORLightSourceAreaType : int32_t {
  QORNoArea = 0,
  QORSphereArea,
  QORTubeArea,
  QORDiskArea,
  QORRectangleArea
};

// All that describes a light. Angles are in degrees; colours have red, green, blue and alpha. Null in place
// of a colour or a size leaves the default.
struct QOR_EXPORT _LightsParameters {
  using Color = std::array<float, 4>;

  _LightsParameters() = default;
  _LightsParameters(QORLightSourceType type, QORLightSourceMode mode, const QORMathPointf& position,
                    const QORMathDirectionf& direction, const QORMathDirectionf& up,
                    const QORMathDirectionf& right, const float* ambient, const float* diffuse,
                    const float* specular, bool isPhysical, float power, QORTexturePixelImage* profile,
                    float spotAngle, float spotIntensity, float innerAngle, float constantAttenuation,
                    float linearAttenuation, float quadraticAttenuation, float falloffStart, float falloffEnd,
                    QORLightSourceAreaType areaType, const float* areaSize);
  _LightsParameters(QORLightSourceType type, QORLightSourceMode mode, const QORMathPointf& position,
                    const QORMathDirectionf& direction, const QORMathDirectionf& up,
                    const QORMathDirectionf& right, const float* ambient, const float* diffuse,
                    const float* specular, float spotAngle, float spotIntensity, float innerAngle,
                    float constantAttenuation, float linearAttenuation, float quadraticAttenuation,
                    float falloffStart, float falloffEnd, float firstAreaParameter, float secondAreaParameter,
                    const float* areaSize);

  // Null leaves a colour as it is.
  void SetColors(const float* newAmbient, const float* newDiffuse, const float* newSpecular);

  QORLightSourceType type = QORDirectionalLight;
  QORLightSourceMode mode{};
  QORMathPointf position{0, 0, 0};
  QORMathDirectionf direction{0, 0, 0}, up{0, 0, 0}, right{0, 0, 0};
  Color ambient{0, 0, 0, 1}, diffuse{0.5f, 0.5f, 0.5f, 1}, specular{0.7f, 0.7f, 0.7f, 1};
  std::array<float, 2> areaSize{};
  float spotAngle = 180;
  float spotIntensity = 0;
  float innerAngle = 180;
  std::array<float, 3> attenuation{1, 0, 0};  // constant, linear, quadratic
  std::array<float, 2> falloff{0, 1};
  std::array<float, 2> areaParameters{};
  QORTexturePixelImage* profile = nullptr;  // not counted here
  QORLightSourceAreaType areaType = QORNoArea;
  bool isPhysical = false;  // its strength is its power, for engines that know of it
  float power = 1;
};

// The two long lists from which lights and their primitives are made.
template <class... Values>
concept QORLightValues = sizeof...(Values) > 1 && std::is_constructible_v<_LightsParameters, Values...>;
