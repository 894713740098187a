#include "environment/QORVisRenderingQualityManager.h"

#include "ambiance/QORVisDynamicRenderingQualityData.h"
#include "ambiance/QORVisHighlightRenderingData.h"
#include "settings/QORVisualizationSettings.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"

namespace {

using HighlightData = QORVisHighlightRenderingData;

QORVisDynamicRenderingQualityData ReadDefaultQuality() {
  QORVisDynamicRenderingQualityData quality;
  quality.antiAliasing.off = QORGetAADynamic() == 0;
  quality.antiAliasing.offOnSSAO = 1;
  quality.outlineOff = QORGetOutlinesDynamic() == 0;
  quality.planeOff = 1;
  quality.shadow.offOnGround = quality.shadow.offBetweenObjects = 1;
  quality.ambientOcclusion.sampling = 1;
  quality.ambientOcclusion.blurLevel = 5;
  return quality;
}

void UpdateFromMode(unsigned mode, HighlightData::EContextMode context, HighlightData& data) {
  if (mode <= HighlightData::AdvancedPolite)
    data.ComputeFromMode(static_cast<HighlightData::EMode>(mode), context);
}

}  // namespace

const QORVisDynamicRenderingQualityData& QORVisRenderingQualityManager::GetDefaultDynamicQuality(
    int customized) {
  static const QORVisDynamicRenderingQualityData m_DefaultDynamicQuality = ReadDefaultQuality();
  static const QORVisDynamicRenderingQualityData m_DefaultDynamicQualityWithCusto = [] {
    QORVisDynamicRenderingQualityData quality = m_DefaultDynamicQuality;
    quality.ApplicateCustomization();
    return quality;
  }();
  return customized ? m_DefaultDynamicQualityWithCusto : m_DefaultDynamicQuality;
}

void QORVisRenderingQualityManager::UpdateHighlightDataFromMode(unsigned mode, HighlightData& data) {
  UpdateFromMode(mode, HighlightData::Highlight, data);
}

void QORVisRenderingQualityManager::UpdatePreHighlightDataFromMode(unsigned mode, HighlightData& data) {
  UpdateFromMode(mode, HighlightData::PreHighlight, data);
}

void QORVisRenderingQualityManager::SetHighlightRendering(QORSupport& support, int kind,
                                                          const HighlightData& data) {
  support.GetLetter().SetHighlightRendering(kind, data);
}
