#include "ambiance/QORVisInfiniteEnvironment.h"

#include <algorithm>
#include <utility>

#include "System/QORNotification.h"
#include "environment/QORVisInfiniteEnvironmentFactory.h"

QORImplementClass(QORVisInfiniteEnvironment, QORVizBaseIUnknown);
QORImplementEvent(QORVisInfiniteEnvironment, AMBIANCE_MODIFED);

QORVisInfiniteEnvironment::QORVisInfiniteEnvironment(QORVisInfiniteEnvironmentExtendedData* data)
    : _data(decltype(_data)::Adopt(data)) {}

QORVisInfiniteEnvironment::~QORVisInfiniteEnvironment() = default;

QORVisInfiniteEnvironment* QORVisInfiniteEnvironment::Create(const QORString& name) {
  if (name == "None" || name == "Basic" || name == "") return nullptr;
  if (QORVisInfiniteEnvironment* const predefined = QORVisInfiniteEnvironmentFactory::Create(name))
    return predefined;
  auto* const data = QORVisInfiniteEnvironmentExtendedData::Create();
  data->SetID(name);
  return new QORVisInfiniteEnvironment(data);
}

QORVisInfiniteEnvironment* QORVisInfiniteEnvironment::Create() {
  return Create("Custom");
}

QORVisInfiniteEnvironment* QORVisInfiniteEnvironment::Clone() const {
  return new QORVisInfiniteEnvironment(_data->Clone());
}

void QORVisInfiniteEnvironment::SetBackgroundMainColor(const QORVisColor& color) {
  _data->SetOverloadBg(QORVisInfiniteEnvironmentExtendedData::MainColor);
  _data->SetOverloadBgColor(color);
  _stacks.SetModify();
}

int QORVisInfiniteEnvironment::AddLight(const QORVisLightEnvData& light) {
  _data->AddLight(new QORVisLightEnvExtendedData(light, QORVisLightEnvData::BasicLight));
  _stacks.SetModify();
  return static_cast<int>(_data->Lights().size()) - 1;
}

HRESULT QORVisInfiniteEnvironment::GetLightData(unsigned index, QORVisLightEnvData& light) const {
  if (index >= _data->Lights().size()) return E_FAIL;
  light = *_data->Light(index);
  return S_OK;
}

void QORVisInfiniteEnvironment::RemoveAllLights() {
  _data->EmptyLights();
  _stacks.SetModify();
}

void QORVisInfiniteEnvironment::SetGlobalIllumination(const QORVisUniformGIEnvData& illumination) {
  _data->GlobalLighting().SetGlobalIllumination(illumination);
  _data->GlobalLighting().SetOverloadGlobalIllumination(1);
  _stacks.SetModify();
}

void QORVisInfiniteEnvironment::RemoveGlobalIllumination() {
  _data->GlobalLighting().RemoveGlobalIllumination();
  _data->GlobalLighting().SetOverloadGlobalIllumination(1);
  _stacks.SetModify();
}

void QORVisInfiniteEnvironment::SetPlane(const QORVisPlaneEnvData& plane) {
  _data->Plane(0).Modify(plane);
  _stacks.SetModify();
}

HRESULT QORVisInfiniteEnvironment::GetPlaneData(QORVisPlaneEnvData& plane) const {
  plane = _data->Plane(0);
  return S_OK;
}

// A light with mixed shadows counts for every type.
int QORVisInfiniteEnvironment::CountShadowingLights(QORVisLightEnvData::ShadowType type) const {
  constexpr auto Mixed = QORVisLightEnvData::MixShadows;
  return static_cast<int>(std::ranges::count_if(_data->Lights(), [type](const auto& light) {
    return light->_shadowActivation &&
           (type == Mixed || light->_shadowType == Mixed || light->_shadowType == type);
  }));
}

int QORVisInfiniteEnvironment::IsActivated(EProperty property) const {
  const QORVisPlaneEnvExtendedData& plane = _data->Plane(0);
  switch (property) {
    case DefaultBackground:
      return 1;  // no pictures or skies are drawn in its place
    case DefaultLights:
      return !_data->GetOverloadLights();
    case MirrorOnPlane:
      return plane._activation && plane._mirrorCoef != 0;
    case ShadowInterObjects:
      return CountShadowingLights(QORVisLightEnvData::InterObjectShadow);
    case ShadowOnPlane:
      return plane._activation && plane._groundActivation
                 ? CountShadowingLights(QORVisLightEnvData::GroundShadow)
                 : 0;
    case Shadow:
      return CountShadowingLights(QORVisLightEnvData::MixShadows);
    case AutomaticPlanePosition:
      return plane.IsAutomaticPosition();
    case AutomaticPlaneSize:
      return plane.IsShown() &&
             plane._positionMode <= QORVisPlaneEnvData::QORVisPositionHalfManualWithZBuffer;
    default:
      return 0;
  }
}
