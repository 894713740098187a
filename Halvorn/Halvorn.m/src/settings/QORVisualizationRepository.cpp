/*
 * Runs the operations on the visualization settings as a whole. Resets, commits, saves and
 * rollbacks go to the host's automation object if there is one, and otherwise to the controller
 * from Settings::Get(). After a reset or rollback by the automation object, that controller is
 * initialized again, because it was not the one asked to make the change.
 */
#include "settings/QORVisualizationRepository.h"

#include "System/QORHolder.h"
#include "System/QORIASettingController.h"
#include "System/QORInstantiateComponent.h"
#include "System/QORUnicodeString.h"
#include "settings/QORVizVisualizationSettingCtrl.h"

using Settings = QORVizVisualizationSettingCtrl;

namespace {

// Null unless the host has registered one.
QORHolder<QORIASettingController> GetAutomation() {
  void* found = nullptr;
  QORInstantiateComponent("QORVizVisualizationSettingCtrl", IID_QORIASettingController, &found);
  return QORHolder<QORIASettingController>(static_cast<QORIASettingController*>(found));
}

void ResetGroup(QORIASettingController* automation, Settings::Group group) {
  const std::vector<const char*> names = Settings::GetAttributeNames(group);
  const int count = static_cast<int>(names.size());
  // The converted names are a temporary that lives until the call has returned, so the pointer is
  // good only during the call.
  if (automation)
    automation->ResetToAdminValuesByName(std::vector<QORUnicodeString>(names.begin(), names.end()).data(),
                                         count);
  else
    Settings::Get().ResetToAdminValues(names.data(), count);
}

void Reset(Settings& settings, int group) {
  const QORHolder<QORIASettingController> automation = GetAutomation();
  const char* const axisSystem[] = {"AxisSystemLength"};
  switch (group) {
    case QORAllSettings:
      // Null and 0 pass no list of names, which stands for all settings.
      automation ? automation->ResetToAdminValues() : settings.ResetToAdminValues(nullptr, 0);
      break;
    case QORPerformanceSettings:
      ResetGroup(automation.get(), Settings::Performance);
      break;
    case QORNavigationSettings:
      ResetGroup(automation.get(), Settings::Navigation);
      break;
    case QORDisplaySettings:
      ResetGroup(automation.get(), Settings::Display);
      break;
    case QORAxisSystemSetting:
      // AxisSystemLength is a row that the attribute interface does not offer, so it is reset on
      // the controller directly, even with an automation object.
      settings.ResetToAdminValues(axisSystem, 1);
      break;
    case QORLightingSettings:
      ResetGroup(automation.get(), Settings::Lighting);
      break;
  }
  if (automation) settings.Initialize();
}

}  // namespace

void QORInitializeVisualizationRepository(int mode, int group) {
  Settings& settings = Settings::Get();
  if (mode == QORWriteDefaultSettings) settings.WriteDefaults();
  if (mode == QORResetSettings) Reset(settings, group);
  // Runs in every mode, also when the group is unknown and nothing was reset, so a later rollback
  // returns to the state reached here.
  settings.Commit();
}

QORSettingRepository* QORGetVisualizationRepository() {
  // Called for its effect alone: the controller is set up before a caller gets hold of the
  // repository.
  Settings::Get();
  return QORSettingRepository::GetRepository("VisualizationRepository");
}

void QORCommitVisualizationRepository() {
  const auto automation = GetAutomation();
  automation ? automation->Commit() : Settings::Get().Commit();
}

void QORSaveVisualizationRepository() {
  const auto automation = GetAutomation();
  automation ? automation->SaveRepository() : Settings::Get().SaveRepository();
}

void QORRollbackVisualizationRepository() {
  const auto automation = GetAutomation();
  automation ? automation->Rollback() : Settings::Get().Rollback();
  if (automation) Settings::Get().Initialize();
}

int QORIsLDHTargetFramerateExplicit() {
  QORSettingInfo info;
  Settings::Get().GetLDHTargetFramerateInfo(&info);
  return info.IsExplicit();
}
