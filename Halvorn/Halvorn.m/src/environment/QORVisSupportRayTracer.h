#pragma once

#include "System/QORExport.h"
#include "environment/QORVisRayTracingProperties.h"

class QORSupport;

// A support's wishes for a ray tracer, which comes from another library. None is looked for yet: the modes
// that were asked for are kept, and the support draws as it always does.
class QOR_EXPORT QORVisSupportRayTracer {
 public:
  // A ray tracer that the host names and sets up, which wins; or the default one, as a view mode.
  enum EMode : int { ClapMode = 0, ViewMode = 1 };

  void Activate(bool on, EMode mode, QORSupport& support);
  bool IsActivated(EMode mode) const { return mode == ClapMode ? _clapMode : mode == ViewMode && _viewMode; }
  bool IsActivated() const { return _clapMode || _viewMode; }

  void SetClapProperties(const QORVisRayTracingProperties& properties) { _clapProperties = properties; }
  const QORVisRayTracingProperties& GetClapProperties() const { return _clapProperties; }
  // Those in force, as of the last update.
  const QORVisRayTracingProperties& GetProperties() const { return _properties; }
  void UpdateProperties(QORSupport& support);

 private:
  QORVisRayTracingProperties _properties;
  QORVisRayTracingProperties _clapProperties;
  bool _clapMode = false;
  bool _viewMode = false;
};
