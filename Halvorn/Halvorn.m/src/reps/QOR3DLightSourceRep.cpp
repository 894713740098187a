#include "reps/QOR3DLightSourceRep.h"

#include <utility>

#include "environment/QORVisLightSourceManager.h"
#include "services/VisSGObservableStatus.h"

QORImplementClass(QOR3DLightSourceRep, QOR3DRep);

QOR3DLightSourceRep::QOR3DLightSourceRep() {
  SetShowFreeMode(1);
  QORVisLightSourceManager::Instanciate();
  QORVisLightSourceManager::Get()->Add(this);
}

QOR3DLightSourceRep::~QOR3DLightSourceRep() {
  QORVisLightSourceManager::Get()->Remove(this);
  QORVisLightSourceManager::Release();
}

QOR3DLightSourceRep* QOR3DLightSourceRep::CreateRep() {
  QOR3DLightSourceRep* const light = new QOR3DLightSourceRep;
  if (light) VisSGObservableStatus::SetObservable(*light, 1);
  return light;
}

void QOR3DLightSourceRep::SetShadowFlag(unsigned char on) {
  if (std::exchange(_shadowFlag, on) != on) SetInvalid();
}
