#pragma once

#include <atomic>

#include "primitives/QORGraphicPrimitive.h"
#include "primitives/QORLightsParameters.h"

class QOR3DLightSourceRep;

// What a light tells the renders of itself.
class QOR_EXPORT QOR3DLightSourceGP : public QORGraphicPrimitive {
  QORDeclareClass;

  static constexpr unsigned char Tag = 144;

  // It shines down the z axis.
  QOR3DLightSourceGP();
  // A white one. The angle is in degrees.
  QOR3DLightSourceGP(QORLightSourceType type, QORLightSourceMode mode, const QORMathPointf& origin,
                     const QORMathDirectionf& direction, float spotAngle, float spotIntensity,
                     float constantAttenuation, float linearAttenuation, float quadraticAttenuation);
  // Takes a reference to the profile.
  explicit QOR3DLightSourceGP(const _LightsParameters& parameters);
  template <class... Values>
  requires QORLightValues<Values...> QOR3DLightSourceGP(const Values&... values)
      : QOR3DLightSourceGP(_LightsParameters(values...)) {}
  QOR3DLightSourceGP(const QOR3DLightSourceGP&) = delete;
  QOR3DLightSourceGP& operator=(const QOR3DLightSourceGP&) = delete;

  const _LightsParameters& GetParameters() const { return _light; }
  // In these three the caller gets a reference to the profile. Outputs that are pointers may be null.
  void Get(_LightsParameters& parameters) const;
  void Get(QORLightSourceType& type, QORLightSourceMode& mode, QORMathPointf& position,
           QORMathDirectionf& direction, QORMathDirectionf& up, QORMathDirectionf& right, float* ambient,
           float* diffuse, float* specular, bool& isPhysical, float& power, QORTexturePixelImage** profile,
           float& spotAngle, float& spotIntensity, float& innerAngle, float& constantAttenuation,
           float& linearAttenuation, float& quadraticAttenuation, float& falloffStart, float& falloffEnd,
           QORLightSourceAreaType& areaType, float* areaSize) const;
  void Get(QORLightSourceType& type, QORLightSourceMode& mode, QORMathPointf& position,
           QORMathDirectionf& direction, QORMathDirectionf& up, QORMathDirectionf& right, float* ambient,
           float* diffuse, float* specular, float& spotAngle, float& spotIntensity, float& innerAngle,
           float& constantAttenuation, float& linearAttenuation, float& quadraticAttenuation,
           float& falloffStart, float& falloffEnd, float& firstAreaParameter, float& secondAreaParameter,
           float* areaSize) const;

  QORLightSourceType GetType() const { return _light.type; }
  QORLightSourceMode GetMode() const { return _light.mode; }
  QORLightSourceMode GetLightSourceMode() const { return _light.mode; }
  const QORMathPointf& GetOrigin() const { return _light.position; }
  const QORMathDirectionf& GetDirection() const { return _light.direction; }
  float GetSpotAngle() const { return _light.spotAngle; }
  QORLightSourceAreaType GetAreaType() const { return _light.areaType; }
  bool IsPhysical() const { return _light.isPhysical; }
  // Red, green, blue and alpha each.
  void SetColor(const float ambient[4], const float diffuse[4], const float specular[4]) {
    _light.SetColors(ambient, diffuse, specular);
  }
  void GetColor(const float*& ambient, const float*& diffuse, const float*& specular) const;

  // What an engine needs of each kind of light. The colour, three floats of the diffuse one, may be null.
  void GatherDirectionalLightInfo(QORMathVectorf& direction, float* color, float& intensity) const;
  void GatherPointLightInfo(QORMathPointf& position, float* color, float& intensity) const;
  void GatherSpotLightInfo(QORMathPointf& position, QORMathVectorf& direction, float* color, float& intensity,
                           float& innerAngle, float& spotAngle) const;
  void GatherDiskLightInfo(QORMathPointf& position, QORMathVectorf& direction, float& radius, float* color,
                           float& power) const;
  void GatherSphereLightInfo(QORMathPointf& position, float& radius, float* color, float& power) const;
  void GatherRectangleLightInfo(QORMathPointf& position, QORMathVectorf& direction, QORMathVectorf& up,
                                float& width, float& height, float* color, float& power) const;
  void GatherTubeLightInfo(QORMathPointf& position, QORMathVectorf& up, float& length, float& radius,
                           float* color, float& power) const;
  // With a reference to the profile for the caller.
  void GatherProfileLightInfo(QORMathPointf& position, QORMathVectorf& direction, QORMathVectorf& up,
                              QORTexturePixelImage*& profile, float* color, float& power) const;

  // Null once the rep has ended or has another primitive, while a frame still shows this one.
  QOR3DLightSourceRep* GetMotherRepConnection() const { return _mother; }
  void SetMotherRepConnection(QOR3DLightSourceRep* rep) { _mother = rep; }
  // Two marks for engines.
  unsigned GetApplicativeMode() const { return _applicativeMode; }
  void SetApplicativeMode(unsigned mode) { _applicativeMode = mode; }
  unsigned GetVolUpdateNeeded() const { return _volumeUpdateNeeded; }
  void SetVolUpdateNeeded(unsigned on) { _volumeUpdateNeeded = on; }

  void Draw(QORRender& render) override;
  // Only type, mode, place, colours, spot and attenuation; the record of the rep has the rest.
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  ~QOR3DLightSourceGP() override;

 private:
  void GatherColor(float* color) const;

  _LightsParameters _light;
  std::atomic<QOR3DLightSourceRep*> _mother = nullptr;
  unsigned _applicativeMode = 0;
  unsigned _volumeUpdateNeeded = 1;
};
