#include "environment/QORVisInfiniteEnvironmentFactory.h"

#include <utility>

#include "ambiance/QORVisInfiniteEnvironment.h"

QORVisInfiniteEnvironment* QORVisInfiniteEnvironmentFactory::Create(const QORString& name) {
  if (name != "Neutral" && name != "DefaultGrid") return nullptr;
  auto* const data = QORVisInfiniteEnvironmentExtendedData::Create();
  data->SetID(name);
  data->SetOverloadBg(QORVisInfiniteEnvironmentExtendedData::SupportsBackground);
  data->SetOverloadLights(0);
  QORVisPlaneEnvData& plane = data->Plane(0);
  if (name == "Neutral") {
    plane._activation = 0;
  } else {
    plane._positionMode = QORVisPlaneEnvData::QORVisPositionAutomatic;
    plane._gridNum = 30;
    plane._subGridNum = 3;
    data->AddLight(new QORVisLightEnvExtendedData({}, QORVisLightEnvData::BasicLight));
    data->Light(0)->_geometryActivation = 0;
  }
  return new QORVisInfiniteEnvironment(data);
}
