/*
 * Strips from an environment whatever the graphics optimizer rules out. Overload first asks
 * IsNeeded, which declines while the new quality management is active, then tests the fallback
 * mask bit by bit and the ambient occlusion quality on its own. The settings are read anew on each
 * call, so a change takes effect at the next Overload.
 */
#include "environment/QORVisInfiniteEnvFallbackOverload.h"

#include "ambiance/QORVisGraphicsOptimizerSettings.h"
#include "ambiance/QORVisInfiniteEnvironmentExtendedData.h"
#include "base/QORVisBaseEnv.h"

namespace {

using Optimizer = QORVisGraphicsOptimizerSettings;

unsigned GetFallbacks() {
  unsigned fallbacks = 0;
  Optimizer::GetEnvironmentFallbacks(fallbacks);
  return fallbacks;
}

bool AffordsOcclusion() {
  // Full quality is the starting value, so occlusion stays if the call leaves the variable unset.
  QORVisSSAOQuality quality = QORVisSSAOFull;
  Optimizer::GetSSAOQuality(quality);
  return quality != QORVisSSAONone;
}

void RemoveEffects(QORVisInfiniteEnvironmentExtendedData& data) {
  for (const auto& background : data.Backgrounds()) {
    // The line colour is copied first, because Modify then makes the background uniform and _color
    // is what remains of the sky.
    if (const QORVisSkyEnvData* const sky = background->GetSkyData()) background->_color = sky->_skyLineCol;
    if (background->GetSkyData() || background->GetShaderData())
      background->Modify(QORVisUniformBackgroundEnvData());
  }
  data.Effects().RemoveBloom();
  data.Effects().RemoveDOF();
  data.Effects().EmptyCustomEffects();
}

}  // namespace

QORVisInfiniteEnvFallbackOverload& QORVisInfiniteEnvFallbackOverload::Get() {
  static auto* const instance = new QORVisInfiniteEnvFallbackOverload;
  return *instance;
}

bool QORVisInfiniteEnvFallbackOverload::IsNeeded() {
  return !QORVisBaseEnv::IsNewQualityMgtActive() && (GetFallbacks() || !AffordsOcclusion());
}

void QORVisInfiniteEnvFallbackOverload::Overload(QORVisInfiniteEnvironmentExtendedData& data) const {
  if (!IsNeeded()) return;
  const unsigned fallbacks = GetFallbacks();
  if (fallbacks & Optimizer::NoEffects) RemoveEffects(data);
  if (fallbacks & Optimizer::NoMirror) data.Plane(0)._mirrorCoef = 0;
  if (fallbacks & Optimizer::NoShadows) {
    for (const auto& light : data.Lights()) light->_shadowActivation = 0;
  }
  if (!AffordsOcclusion()) data.GlobalLighting().RemoveSSAO();
}
