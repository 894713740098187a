#pragma once

#include "base/QORVizBaseIUnknown.h"
#include "geometry/QOR4x4Matrix.h"

class QOR3DLightSourceRep;
class QORVisColor;

// How the view of a light is fitted for its shadow map; the values are a driver's.
enum QORVisLightViewFittingMode : int { QORVisDefaultLightViewFitting = 1 };

// The shadow map of a light, as hosts written for drivers with such maps describe it. The library keeps
// nothing of it: whatever is set, the answers are the defaults.
class QORDataShadowMapping : public QORVizBaseIUnknown {
 public:
  explicit QORDataShadowMapping(QOR3DLightSourceRep*) {}
  QORDataShadowMapping(const QORDataShadowMapping&) = default;
  QORDataShadowMapping& operator=(const QORDataShadowMapping&) = default;

  void SetLightSource(QOR3DLightSourceRep*) {}
  void SetLightViewFitting(QORVisLightViewFittingMode) {}
  void SetMapSize(unsigned) {}
  void SetNear(float) {}
  void SetModelviewMatrix(const QOR4x4Matrix&) {}
  void SetProjectionMatrix(const QOR4x4Matrix&) {}
  void SetShadowColor(const QORVisColor&) {}

  QOR3DLightSourceRep* GetLightSource() const { return nullptr; }
  QORVisLightViewFittingMode GetLightViewFitting() const { return QORVisDefaultLightViewFitting; }
  unsigned GetMapSize() const { return 0; }
  float GetNear() const { return 0; }
  QOR4x4Matrix GetModelviewMatrix() const { return {}; }
  QOR4x4Matrix GetProjectionMatrix() const { return {}; }

 protected:
  ~QORDataShadowMapping() override = default;
};
