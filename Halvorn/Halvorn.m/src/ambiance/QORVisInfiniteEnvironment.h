#pragma once

#include "System/QORHandler.h"
#include "ambiance/QORVisAttachedStacks.h"
#include "ambiance/QORVisInfiniteEnvironmentExtendedData.h"
#include "base/QORVizBaseIUnknown.h"

// What lies around the scene of a viewer: the colour of the background, lights, ambient light and a ground.
// Several supports may show one environment; each follows its changes with its next frame.
class QOR_EXPORT QORVisInfiniteEnvironment : public QORVizBaseIUnknown {
  QORDeclareClass;

  // What may be asked of an environment, and of the stack that shows it.
  enum EProperty : int {
    AnyEnvironment = 0,  // the stack's
    PushEnv = 1,         // the stack's
    DefaultBackground = 2,
    DefaultLights = 3,
    DefaultProjection = 4,
    DefaultGravity = 5,
    MirrorOnPlane = 6,
    SSAO = 8,
    ActiveVoxelAO = 10,
    ShadowInterObjects = 11,  // these three count lights
    ShadowOnPlane = 12,
    Shadow = 13,
    AutomaticPlanePosition = 14,
    AutomaticPlaneSize = 15,
    Update = 16,   // the stack's
    Summary = 17,  // the stack's: non-zero when anything is shown
  };

  // Each with a reference for the caller. The names "None", "Basic" and "" stand for no environment and give
  // null; one that is not predefined gives an empty environment.
  static QORVisInfiniteEnvironment* Create(const QORString& name);
  static QORVisInfiniteEnvironment* Create();
  QORVisInfiniteEnvironment* Clone() const;
  QORVisInfiniteEnvironment& operator=(const QORVisInfiniteEnvironment&) = delete;

  const QORString& GetID() const { return _data->GetID(1); }
  const QORVisInfiniteEnvironmentExtendedData* GetExtendedData() const { return _data; }

  void SetBackgroundMainColor(const QORVisColor& color);

  // Answers the index of the light.
  int AddLight(const QORVisLightEnvData& light);
  HRESULT GetLightData(unsigned index, QORVisLightEnvData& light) const;
  void RemoveAllLights();

  void SetGlobalIllumination(const QORVisUniformGIEnvData& illumination);
  // Leaves the scene without any ambient light.
  void RemoveGlobalIllumination();

  void SetPlane(const QORVisPlaneEnvData& plane);
  HRESULT GetPlaneData(QORVisPlaneEnvData& plane) const;

  // The event that a support sends when what it shows around the scene changes.
  static const char* AMBIANCE_MODIFED();

 protected:
  ~QORVisInfiniteEnvironment() override;

 private:
  friend class QORVisInfiniteEnvironmentFactory;
  friend class QORVisInfiniteEnvironmentStack;

  explicit QORVisInfiniteEnvironment(QORVisInfiniteEnvironmentExtendedData* data);

  int IsActivated(EProperty property) const;
  int CountShadowingLights(QORVisLightEnvData::ShadowType type) const;

  QORHandler<QORVisInfiniteEnvironmentExtendedData> _data;
  QORVisAttachedStacks _stacks;
};
