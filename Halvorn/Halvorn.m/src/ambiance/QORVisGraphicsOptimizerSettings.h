#pragma once

#include "System/QORSysTypes.h"

// When the machine can afford ambient occlusion: never, while the view stands still, always.
enum QORVisSSAOQuality : int { QORVisSSAONone = 0, QORVisSSAOStatic = 1, QORVisSSAOFull = 2 };

// What the graphics hardware may do, as the preferences of the graphics optimizer tell. Under the newer
// quality management its tools decide on anti-aliasing, occlusion and environments. Each answer is read
// once, until InvalidateSettings.
class QOR_EXPORT QORVisGraphicsOptimizerSettings {
 public:
  // What environments must do without.
  enum Fallback : unsigned { NoEffects = 1, NoShadows = 2, NoMirror = 4 };

  QORVisGraphicsOptimizerSettings() = delete;

  static HRESULT InitializeParametersRepository();
  static HRESULT InvalidateSettings();

  static HRESULT AreVertexArraysAllowed(unsigned char& allowed);
  static HRESULT AreVertexBufferObjectsAllowed(unsigned char& allowed);
  static HRESULT IsAAAllowed(unsigned char& allowed);
  static HRESULT IsAdvancedHighlightAllowed(unsigned char& allowed);
  static HRESULT IsGenericDriverUsed(unsigned char& used);
  static HRESULT GetEnvironmentFallbacks(unsigned& fallbacks);
  static HRESULT GetSSAOQuality(QORVisSSAOQuality& quality);
  // The most that the user may choose.
  static HRESULT GetSSAOQualityMax(QORVisSSAOQuality& quality);
  // Both as one number.
  static HRESULT GetSSAOQuality(int& quality);

 private:
  static HRESULT ReadValueFromSettings(const char* key, unsigned& value);
  static unsigned GetAnswer(int question);
};
