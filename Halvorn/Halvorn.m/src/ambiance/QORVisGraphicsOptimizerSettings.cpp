#include "ambiance/QORVisGraphicsOptimizerSettings.h"

#include <optional>

#include "System/QORSysPreferenceRepository.h"
#include "base/QORVisBaseEnv.h"

namespace {

constinit std::optional<unsigned> antiAliasing, ambientOcclusion;

unsigned Read(std::optional<unsigned>& known, const char* key, unsigned value) {
  if (known) return *known;
  if (!QORVisBaseEnv::IsNewQualityMgtActive()) {
    if (const QORSysPreferenceRepository* const preferences =
            QORSysPreferenceRepository::GetPreferenceRepository("GraphicsOptimizer_Parameters_OVL"))
      preferences->ReadPreference(key, &value);
  }
  known = value;
  return value;
}

}  // namespace

HRESULT QORVisGraphicsOptimizerSettings::IsAAAllowed(unsigned char& allowed) {
  allowed = Read(antiAliasing, "FullSceneAntialiasing", 1) != 0;
  return S_OK;
}

HRESULT QORVisGraphicsOptimizerSettings::GetSSAOQuality(QORVisSSAOQuality& quality) {
  // Two digits to the base 3; the higher one tells the most that the user may choose.
  const unsigned stored = Read(ambientOcclusion, "XaSSAO", QORVisSSAOFull);
  quality = stored > 8 ? QORVisSSAOFull : static_cast<QORVisSSAOQuality>(stored % 3);
  return S_OK;
}

HRESULT QORVisGraphicsOptimizerSettings::InvalidateSettings() {
  antiAliasing.reset();
  ambientOcclusion.reset();
  return S_OK;
}
