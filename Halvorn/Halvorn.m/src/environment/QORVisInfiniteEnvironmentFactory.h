#pragma once

#include "System/QORListVal.h"

class QORViewer;
class QORVisInfiniteEnvironment;
class QORVisSSAOData;

// Builds the predefined environments, and lists their names for the choices that applications offer.
class QOR_EXPORT QORVisInfiniteEnvironmentFactory {
 public:
  QORVisInfiniteEnvironmentFactory() = delete;

  // With a reference for the caller. Null unless the name is that of a preset or starts with "OVL_".
  static QORVisInfiniteEnvironment* Create(const QORString& name);

  // By the name of an application, or "All"; any other context has the default list.
  static const QORListValQORString& GetPredefinedList(const QORString& context);
  static bool IsAPredefinedAmbiance(const QORString& name, const QORString& context);
  static bool ArePrototypeAmbiancesActivated();

  // Under which the user's own ambiance is stored.
  static const QORString& GetCustomAmbianceId();
  static bool IsCustomAmbianceDefined();

  // Passed on to the add-on, if there is one.
  static bool AreMoreAmbiancesActivated(QORViewer* viewer);
  static void GenerateMoreAmbiances(QORViewer* viewer);

 private:
  class Builder;
  struct Lists;

  static Lists& _Init();
  static void _ActivatePrototypeAmbiances();
  static void _UpdateSSAO(QORVisSSAOData& occlusion);
};
