/*
 * Copies the quality that the support has for a moving view, and adjusts it to what the graphics
 * optimizer and the base environment allow.
 */
#include "ambiance/QORVisDynamicRenderingQualityData.h"

#include "ambiance/QORVisGraphicsOptimizerSettings.h"
#include "base/QORVisBaseEnv.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"

QORVisDynamicRenderingQualityData::QORVisDynamicRenderingQualityData(const QORSupport& support)
    : QORVisDynamicRenderingQualityData(support.GetLetter().GetDynamicRenderingQuality()) {}

void QORVisDynamicRenderingQualityData::ApplicateCustomization() {
  // Starts at full, so ambient occlusion stays on if the query leaves the value untouched.
  QORVisSSAOQuality affordable = QORVisSSAOFull;
  QORVisGraphicsOptimizerSettings::GetSSAOQuality(affordable);
  if (affordable < QORVisSSAOFull) ambientOcclusion.off = 1;
  // A sampling of 1 stands for 16 samples, so 64 come down to 16.
  if (ambientOcclusion.sampling > 1) ambientOcclusion.sampling = 1;
  if (ambientOcclusion.blurLevel > 7) ambientOcclusion.blurLevel = 7;
  if (QORVisBaseEnv::Is_FSAA_While_Moving()) {
    antiAliasing.off = antiAliasing.offOnSSAO = 0;
    antiAliasing.factor = 16;
  }
}
