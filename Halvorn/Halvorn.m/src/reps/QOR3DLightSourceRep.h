#pragma once

#include <atomic>
#include <list>
#include <memory>

#include "System/QORHandler.h"
#include "primitives/QORLightsParameters.h"
#include "reps/QOR3DRep.h"

class QOR3DLightSourceGP;
class QORVisuTexture;

// A light in the scene graph, where it shines in the shown and in the hidden space alike, and from the first
// of its parents when it has several. Its primitive, element 0, tells a driver how; a change makes a new one,
// so that a frame in flight keeps the light it had. While any is active, the viewer's own light is out, also
// where none of them reaches. See _LightsParameters for the units.
class QOR_EXPORT QOR3DLightSourceRep : public QOR3DRep {
  QORDeclareClass;

  static QOR3DLightSourceRep* CreateRep();
  static QOR3DLightSourceRep* CreateRep(const QOR3DLightSourceRep& source);
  static QOR3DLightSourceRep* CreateRep(QORLightSourceType type, QORLightSourceMode mode,
                                        const QORMathPointf& position, const QORMathDirectionf& direction,
                                        float spotAngle);
  // One to be read, which no view looks at until the streamer has ended.
  static QOR3DLightSourceRep* CreateRep(const QORStreamer& streamer);
  bool IsBeingRead() const { return _isRead && !*_isRead; }
  // It becomes active, and keeps its near plane.
  QOR3DLightSourceRep& operator=(const QOR3DLightSourceRep& source);

  // Any other type than QORProfileLight drops the profile.
  void SetType(QORLightSourceType type);
  void GetType(QORLightSourceType& type) const { type = _light.type; }
  void SetMode(QORLightSourceMode mode);
  void GetMode(QORLightSourceMode& mode) const { mode = _light.mode; }
  void SetActive(int on);
  int IsActive() const { return _isActive; }
  // 1 makes it one of the viewer's default lights, which go out while an environment brings its own; others
  // shine on.
  void SetApplicativeMode(unsigned mode);
  unsigned GetApplicativeMode() const { return _applicativeMode; }

  void SetLocationParameters(const QORMathPointf& position, const QORMathDirectionf& direction);
  void GetLocationParameters(QORMathPointf& position, QORMathDirectionf& direction) const {
    position = _light.position, direction = _light.direction;
  }
  void SetUpAndRightParameters(const QORMathDirectionf& up, const QORMathDirectionf& right);
  void GetUpAndRightParameters(QORMathDirectionf& up, QORMathDirectionf& right) const {
    up = _light.up, right = _light.right;
  }
  // Makes direction, up and right perpendicular. False when they were.
  bool CorrectOrthogonalSpace();

  // Each may be null.
  void SetColorParameters(const float* ambient, const float* diffuse, const float* specular);
  void GetColorParameters(const float** ambient, const float** diffuse, const float** specular) const;
  // In the units of the light, also below bags that scale it.
  void SetAttenuationParameters(float constant, float linear, float quadratic);
  void GetAttenuationParameters(float& constant, float& linear, float& quadratic) const;
  // For drivers of a host's own and ray tracers, like the power: the driver of the library bounds no light.
  void SetFalloffParameters(float start, float end);
  void GetFalloffParameters(float& start, float& end) const {
    start = _light.falloff[0], end = _light.falloff[1];
  }
  // The angle is kept between 0 and 180; a negative intensity is ignored.
  void SetSpotLightParameters(float angle, float intensity);
  void GetSpotLightParameters(float& angle, float& intensity) const {
    angle = _light.spotAngle, intensity = _light.spotIntensity;
  }
  // From 0 to 90, or 360; others are ignored.
  void SetSpotLightInnerParameters(float angle);
  void GetSpotLightInnerParameters(float& angle) const { angle = _light.innerAngle; }

  // The driver of the library shines by the colours alone. These two reach the primitive with the next other
  // change. Area and profile lights are always physical, and refuse false.
  bool SetPhysical(bool on);
  void SetPhysicalPower(float power) { _light.power = power; }
  bool IsPhysical() const { return _light.isPhysical || MustBePhysical(); }
  float GetPhysicalPower() const { return _light.power; }

  // These make it an area light. The getters answer false for another shape.
  void SetSphereArea(float radius) { SetArea(QORSphereArea, radius, 0); }
  void SetDiskArea(float radius) { SetArea(QORDiskArea, radius, 0); }
  void SetRectangleArea(float width, float height) { SetArea(QORRectangleArea, width, height); }
  void SetTubeArea(float length, float radius) { SetArea(QORTubeArea, radius, length); }
  QORLightSourceAreaType GetAreaType() const {
    return _light.type == QORAreaLight ? _light.areaType : QORNoArea;
  }
  bool GetSphereAreaSize(float& radius) const { return GetArea(QORSphereArea, radius, nullptr); }
  bool GetDiskAreaSize(float& radius) const { return GetArea(QORDiskArea, radius, nullptr); }
  bool GetRectangleAreaSize(float& width, float& height) const {
    return GetArea(QORRectangleArea, width, &height);
  }
  bool GetTubeAreaSize(float& length, float& radius) const { return GetArea(QORTubeArea, radius, &length); }
  // Two sizes, or null.
  void SetAreaParameters(float first, float second, const float* size);
  void GetAreaParameters(float& first, float& second, float* size) const;

  // Makes it a profile light; false for null.
  bool SetProfile(QORTexturePixelImage* image);
  // False for another type. The caller gets a reference.
  bool GetProfile(QORTexturePixelImage** image = nullptr) const;

  void SetShadowFlag(unsigned char on);
  unsigned char GetShadowFlag() const { return _shadowFlag; }
  void SetShadowColor(const float color[4]);
  const float* GetShadowColor() const { return _shadowColor.data(); }
  // The near plane of its shadow map.
  void SetNear(float distance) { _near = distance; }
  float GetNear() const { return _near; }
  void SetAutomaticNearPlanFlag(unsigned short on) { _automaticNearPlane = on; }
  unsigned short GetAutomaticNearPlanFlag() const { return _automaticNearPlane; }
  // Engines keep their shadow maps themselves.
  void SetRefreshShadowMapFlag(int) {}
  int GetRefreshShadowMapFlag() const { return 0; }
  void SetShadowTexture(QORVisuTexture*) {}
  QORVisuTexture* GetShadowTextureToModify() { return nullptr; }

  QORGraphicPrimitive* GetGeomElement(int index) override;
  int GetGeomIndex(const QORGraphicPrimitive* gp) override;
  void DrawShading(QORRender& render, int inside) override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  using Flag = std::shared_ptr<const std::atomic<bool>>;

  explicit QOR3DLightSourceRep(const _LightsParameters& parameters = {}, Flag isRead = nullptr);
  QOR3DLightSourceRep(QORLightSourceType type, QORLightSourceMode mode, const QORMathPointf& position,
                      const QORMathDirectionf& direction, float spotAngle);
  template <class... Values>
  requires QORLightValues<Values...> QOR3DLightSourceRep(const Values&... values)
      : QOR3DLightSourceRep(_LightsParameters(values...)) {}
  QOR3DLightSourceRep(const QOR3DLightSourceRep& source);
  ~QOR3DLightSourceRep() override;

  // Hands the light on.
  static QOR3DLightSourceRep* MakeObservable(QOR3DLightSourceRep* light);

 private:
  bool MustBePhysical() const { return _light.type == QORAreaLight || _light.type == QORProfileLight; }
  void SetArea(QORLightSourceAreaType type, float first, float second);
  bool GetArea(QORLightSourceAreaType type, float& first, float* second) const;
  void Rebuild();
  void DropPrimitive();
  void ForEachOwnNumber(auto&& action);

  _LightsParameters _light;  // its profile is the one below
  QORHandler<QORTexturePixelImage> _profile;
  QOR3DLightSourceGP* _gp = nullptr;
  const Flag _isRead;
  std::list<QOR3DLightSourceRep*>::iterator _place;  // with the manager
  _LightsParameters::Color _shadowColor{0, 0, 0, 0.5f};
  float _near = -1;
  int _isActive = 1;
  unsigned _applicativeMode = 0;
  unsigned short _automaticNearPlane = 1;
  unsigned char _shadowFlag = 0;
};
