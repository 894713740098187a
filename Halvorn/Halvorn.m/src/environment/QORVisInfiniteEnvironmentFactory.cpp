#include "environment/QORVisInfiniteEnvironmentFactory.h"

#include <utility>

#include "ambiance/QORVisInfiniteEnvironment.h"

QORVisInfiniteEnvironment* QORVisInfiniteEnvironmentFactory::Create(const QORString& name) {
  QORVisInfiniteEnvironmentExtendedData data;
  data.id = name;
  data.overloadBg = QORVisInfiniteEnvironmentExtendedData::SupportsBackground;
  data.overloadLights = false;
  if (name == "Neutral") {
    data.plane._activation = 0;
  } else if (name == "DefaultGrid") {
    data.plane._positionMode = QORVisPlaneEnvData::QORVisPositionAutomatic;
    data.plane._gridNum = 30;
    data.plane._subGridNum = 3;
    data.lights.emplace_back()._geometryActivation = 0;
  } else {
    return nullptr;
  }
  return new QORVisInfiniteEnvironment(std::move(data));
}
