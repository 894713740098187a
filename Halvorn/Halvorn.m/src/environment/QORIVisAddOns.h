#pragma once

#include "System/QORBaseUnknown.h"
#include "System/QORHandler.h"
#include "System/QORInstantiateComponent.h"

class QORCommand;
class QORViewer;
class QORVisRayTracer;

// Components of other libraries, which are found by name.

// Null when it is not installed.
template <class Interface>
QORHandler<Interface> QORFindAddOn(const char* component) {
  void* addOn = nullptr;
  QORInstantiateComponent(component, Interface::ClassId(), &addOn);
  return QORHandler<Interface>::Adopt(static_cast<Interface*>(addOn));
}

// Offers a viewer further ambiances.
class QOR_EXPORT QORIVisMoreAmbiances : public QORBaseUnknown {
  QORDeclareClass;

  virtual bool AreMoreAmbiancesActivated(QORViewer* viewer) = 0;
  virtual void GenerateMoreAmbiances(QORViewer* viewer) = 0;
};
using QORIVisMoreAmbiances_var = QORHandler<QORIVisMoreAmbiances>;

class QOR_EXPORT QORIVisRayTracerFactory : public QORBaseUnknown {
  QORDeclareClass;

  // With a reference for the caller, or null. Several supports may get the same one.
  virtual QORVisRayTracer* GetRayTracer() = 0;
};
using QORIVisRayTracerFactory_var = QORHandler<QORIVisRayTracerFactory>;

class QOR_EXPORT QORIVisRayTracingWarningPanelFactory : public QORBaseUnknown {
  QORDeclareClass;

  // Whether the user wants to go on.
  virtual bool ShowPanel(QORCommand* parent) = 0;
};
using QORIVisRayTracingWarningPanelFactory_var = QORHandler<QORIVisRayTracingWarningPanelFactory>;
