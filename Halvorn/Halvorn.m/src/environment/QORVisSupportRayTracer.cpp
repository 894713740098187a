#include "environment/QORVisSupportRayTracer.h"

#include <utility>

#include "support/QORSupport.h"

void QORVisSupportRayTracer::Activate(bool on, EMode mode, QORSupport& support) {
  if (mode != ClapMode && mode != ViewMode) return;
  if (std::exchange(mode == ClapMode ? _clapMode : _viewMode, on) == on) return;
  if (mode == ViewMode && _clapMode) return;
  support.InvalidInfiniteEnv(1);
  support.SetUpdatePassAlgoFlag(1);
}

void QORVisSupportRayTracer::UpdateProperties(QORSupport& support) {
  const QORVisRayTracingProperties former = _properties;
  if (_clapMode)
    _properties = _clapProperties;
  else if (_viewMode)
    _properties.usage = QORVisRayTracingProperties::ViewMode;
  _properties.Update();
  if (IsActivated() && _properties != former) support.SetUpdatePassAlgoFlag(1);
}
