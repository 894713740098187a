#pragma once

#include "System/QORExport.h"

class QORString;
class QORSupport;
class QORVisAmbiance;
class QORVisPostEffects;

// Describes what a support shows around its scene as an ambiance, as far as one can express it: for hosts
// and ray tracers that know nothing else. It reads the result environment, or else the current one.
class QOR_EXPORT QORVisAmbianceTranslator {
 public:
  // With a reference for the caller. Unless the maps are kept, compressed cube maps are replaced by pictures
  // of high dynamic range where those are installed.
  static QORVisAmbiance* Generate(const QORSupport& support, bool keepMaps, bool fromResult);
  // Null without an environment.
  static QORVisPostEffects* GeneratePostEffects(const QORSupport& support, bool fromResult);

 private:
  class Translation;

  static void _ComputeMap(QORString& map, bool& isLatLong, const QORString& suffix, bool keep);
  static void _SetDefaultBackground(const QORSupport& support, QORVisAmbiance* ambiance);
  static void _SetDefaultLights(const QORSupport& support, QORVisAmbiance* ambiance);
  static void _SetDefaultGI(const QORSupport& support, QORVisAmbiance* ambiance);
  static void _SetUniformGI(QORVisAmbiance* ambiance, float red, float green, float blue);
};
