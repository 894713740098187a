#pragma once

#include <array>

#include "Math/QORMathPoint.h"
#include "primitives/QORGraphicPrimitive.h"

enum QORLightSourceType : int32_t {
  QORDirectionalLight = 0,
  QORPositionalLight = 1,  // a spot when its angle is below 180 degrees
  QORAreaLight = 2,
  QORProfileLight = 3
};
// Only drivers know what it means.
enum QORLightSourceMode : int32_t {};

// What a light tells the renders of itself.
class QOR_EXPORT QOR3DLightSourceGP : public QORGraphicPrimitive {
  QORDeclareClass;

  static constexpr unsigned char Tag = 144;

  QOR3DLightSourceGP() = default;
  // A white one. The angle is in degrees.
  QOR3DLightSourceGP(QORLightSourceType type, QORLightSourceMode mode, const QORMathPointf& origin,
                     const QORMathDirectionf& direction, float spotAngle, float spotIntensity,
                     float constantAttenuation, float linearAttenuation, float quadraticAttenuation);

  QORLightSourceType GetType() const { return _type; }
  QORLightSourceMode GetMode() const { return _mode; }
  const QORMathPointf& GetOrigin() const { return _origin; }
  const QORMathDirectionf& GetDirection() const { return _direction; }
  float GetSpotAngle() const { return _spotAngle; }
  // Red, green, blue and alpha each.
  void SetColor(const float ambient[4], const float diffuse[4], const float specular[4]);
  void GetColor(const float*& ambient, const float*& diffuse, const float*& specular) const;

  void Draw(QORRender& render) override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  ~QOR3DLightSourceGP() override;

 private:
  using Color = std::array<float, 4>;

  QORLightSourceType _type = QORDirectionalLight;
  QORLightSourceMode _mode{};
  QORMathPointf _origin{0, 0, 1};
  QORMathDirectionf _direction{0, 0, -1};
  Color _ambient{0, 0, 0, 1}, _diffuse{0.5f, 0.5f, 0.5f, 1}, _specular{0.7f, 0.7f, 0.7f, 1};
  float _spotAngle = 180;
  float _spotIntensity = 0;
  float _attenuation[3] = {1, 1, 1};
};
