#include "settings/QORVisualizationRepository.h"

#include "settings/QORVizVisualizationSettingCtrl.h"

using Settings = QORVizVisualizationSettingCtrl;

void QORInitializeVisualizationRepository(int mode, int group) {
  Settings& settings = Settings::Get();
  if (mode == QORWriteDefaultSettings) settings.WriteDefaults();
  if (mode == QORResetSettings) {
    const char* const axisSystem[] = {"AxisSystemLength"};
    switch (group) {
      case QORAllSettings:
        settings.ResetToAdminValues(nullptr, 0);
        break;
      case QORPerformanceSettings:
        settings.ResetGroup(Settings::Performance);
        break;
      case QORNavigationSettings:
        settings.ResetGroup(Settings::Navigation);
        break;
      case QORDisplaySettings:
        settings.ResetGroup(Settings::Display);
        break;
      case QORAxisSystemSetting:
        settings.ResetToAdminValues(axisSystem, 1);
        break;
      case QORLightingSettings:
        settings.ResetGroup(Settings::Lighting);
        break;
    }
  }
  settings.Commit();
}

QORSettingRepository* QORGetVisualizationRepository() {
  Settings::Get();
  return QORSettingRepository::GetRepository("VisualizationRepository");
}

void QORCommitVisualizationRepository() {
  Settings::Get().Commit();
}

void QORSaveVisualizationRepository() {
  Settings::Get().SaveRepository();
}

void QORRollbackVisualizationRepository() {
  Settings::Get().Rollback();
}

int QORIsLDHTargetFramerateExplicit() {
  QORSettingInfo info;
  Settings::Get().GetLDHTargetFramerateInfo(&info);
  return info.IsExplicit();
}
