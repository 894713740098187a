/*
 * Takes the settings of two more repositories through setting, saving and a new start, one by way
 * of a component and the other by static functions. Both suites use the same fixture under
 * different names, so each test starts with its own stored settings. What is read after StartAgain
 * has to come from the files.
 */
#include "StoredSettings.h"
#include "System/QORISysSettingController.h"
#include "System/QORInstantiateComponent.h"
#include "System/QORSettingInfo.h"
#include "System/QORSysWeakRef.h"
#include "settings/QORIVizSmartLoadingSettingAtt.h"
#include "settings/QORManageCorvaneRepository.h"

namespace {

using SmartLoading = StoredSettings;
using RayTracer = StoredSettings;

}  // namespace

TEST_F(SmartLoading, IsReadAndSavedThroughItsComponent) {
  void* found = nullptr;
  ASSERT_EQ(
      QORInstantiateComponent("QORVizSmartLoadingSettingCtrl", QORISysSettingController::ClassId(), &found),
      S_OK);
  // The handler takes over the pointer, and the attributes are a second interface of the same
  // component.
  const auto controller =
      QORHandler<QORISysSettingController>::Adopt(static_cast<QORISysSettingController*>(found));
  const QORHandler<QORIVizSmartLoadingSettingAtt> attributes(QORBaseUnknown_var(controller.Get()));
  ASSERT_TRUE(attributes);

  // Both start with values other than false and 0, so it shows that the getters clear them even
  // though they fail for settings never stored.
  bool on = true;
  uint32_t megabytes = 7;
  EXPECT_LT(attributes->GetUnload(on), 0);
  EXPECT_FALSE(on);
  EXPECT_LT(attributes->GetUnloadMB(megabytes), 0);
  EXPECT_EQ(megabytes, 0u);

  EXPECT_EQ(attributes->SetUnloadMB(512), S_OK);
  EXPECT_EQ(attributes->SetVoxelsAccuracy(true), S_OK);
  EXPECT_EQ(attributes->SetUnloadMBLock(true), S_OK);
  QORSettingInfo info;
  EXPECT_EQ(attributes->GetUnloadMBInfo(&info), S_OK);
  EXPECT_EQ(info.GetLock(), 'O');
  EXPECT_EQ(controller->SaveRepository(), S_OK);
  StartAgain();
  EXPECT_EQ(attributes->GetUnloadMB(megabytes), S_OK);
  EXPECT_EQ(megabytes, 512u);
  EXPECT_EQ(attributes->GetVoxelsAccuracy(on), S_OK);
  EXPECT_TRUE(on);

  const char* const names[] = {"UnloadMB"};
  // The administrator has stored nothing, so the reset leaves the setting without a value and the
  // getter fails again.
  EXPECT_EQ(controller->ResetToAdminValues(names, 1), S_OK);
  EXPECT_LT(attributes->GetUnloadMB(megabytes), 0);
}

TEST_F(RayTracer, HasDefaultsAndKeepsWhatIsSet) {
  using Settings = QORManageCorvaneRepository;
  EXPECT_EQ(Settings::QORGetPortValue(), 8080u);
  EXPECT_EQ(Settings::QORGetCompressionRatio(), 60u);
  EXPECT_EQ(Settings::QORGetHardwareMode(), 1);
  EXPECT_EQ(Settings::QORGetDynamicMode(), 0);
  EXPECT_EQ(Settings::QORGetHostnameValue(), "");
  Settings::QORSetPortValue(9000);
  Settings::QORSetHostnameValue("größer");
  // The number 5 is none of the modes. It comes back as 1, not as 5 and not as the default 0.
  Settings::QORSetDynamicMode(static_cast<Settings::eDynamicMode>(5));
  Settings::QORSetEnablePersistencyMode(0);
  Settings::QORSaveCorvaneRepository();
  StartAgain();
  EXPECT_EQ(Settings::QORGetPortValue(), 9000u);
  EXPECT_EQ(Settings::QORGetHostnameValue(), "größer");
  EXPECT_EQ(Settings::QORGetDynamicMode(), 1);
  EXPECT_EQ(Settings::QORGetEnablePersistencyMode(), 1);
}
