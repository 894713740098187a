#pragma once

#include "System/QORListVal.h"
#include "quality/VisQualityData.h"

class QORSettingRepository;

// Where qualities outlive the process, a parameter a key. What an administrator may lock (user presets and
// overrides) lies among the settings, and lasts once it is saved; the user's own choices lie among the
// preferences. For the main thread.
class QOR_EXPORT VisQualityRepository {
 public:
  using PresetID = VisQuality::PresetID;
  using RenderMode = VisQuality::RenderMode;
  enum InitMode : int { KeepValues = 0, ReadLocks = 1, ResetToAdminValues = 2 };

  virtual ~VisQualityRepository() = default;

  // The repositories are ready without this call, and locks are read at each question.
  static void Init(int initMode, RenderMode mode);
  static QORSettingRepository* GetRepository();
  static void Commit();
  static void Rollback();
  static void Save();

  // The presets User_1 to User_10; others are ignored.
  static VisQualityData GetPresetData(PresetID preset, RenderMode mode);
  static void SetPresetData(PresetID preset, const VisQualityData& data, RenderMode mode);
  static QORUnicodeString GetPresetName(PresetID preset, RenderMode mode);
  static void SetPresetName(PresetID preset, const QORUnicodeString& name, RenderMode mode);
  static bool GetIsActive(PresetID preset, RenderMode mode);
  static void SetIsActive(PresetID preset, bool active, RenderMode mode);

  // The presets VQM_User_1 to VQM_User_10; others are ignored. Their data are kept as custom presets.
  static QORUnicodeString GetVQMPresetName(PresetID preset, RenderMode mode);
  static void SetVQMPresetName(PresetID preset, const QORUnicodeString& name, RenderMode mode);
  static bool GetIsVQMPresetActive(PresetID preset, RenderMode mode);
  static void SetIsVQMPresetActive(PresetID preset, bool active, RenderMode mode);

  // The user's choices; the setters store them at once. Parameters that were never stored stay as they are.
  static void GetCustomPresetData(RenderMode mode, VisQualityData& data,
                                  PresetID preset = VisQuality::Custom);
  static void SetCustomPresetData(RenderMode mode, const VisQualityData& data,
                                  PresetID preset = VisQuality::Custom);
  static bool IsCustomPresetSet(RenderMode mode);
  static PresetID GetCustomProfilePresetID(RenderMode mode);
  static void SetCustomProfilePresetID(RenderMode mode, PresetID preset);
  static PresetID GetLastPreset(RenderMode mode);
  static void SetLastPreset(PresetID preset, RenderMode mode);
  // Whether the moving view has the quality of the still one.
  static bool GetPresetLinked(RenderMode mode);
  static void SetPresetLinked(RenderMode mode, bool linked);

  // Parameters that have these values whatever the preset says.
  static QORListValQORUnicodeString GetOverrideParameters(RenderMode mode);
  static void SetOverrideParameters(const QORListValQORUnicodeString& names, RenderMode mode);
  static void GetOverrideData(RenderMode mode, VisQualityData& data);
  static void SetOverrideData(RenderMode mode, const VisQualityData& data);

  // Of the host's dialog.
  static bool GetLastSelectedPage();
  static void SetLastSelectedPage(bool page);

  // The administrator's locks. Under them only his own user presets and overrides are there. An empty
  // parameter name stands for overriding as a whole.
  static bool IsUserPresetLocked();
  static void SetUserPresetLock(bool locked);
  static QORUnicodeString GetUserPresetLockName(RenderMode mode);
  static bool IsParamOverrideLocked(const QORUnicodeString& parameter);
  static void SetParamOverrideLock(bool locked, const QORUnicodeString& parameter);
  static QORUnicodeString GetParamOverrideLockName(const QORUnicodeString& parameter, RenderMode mode);

 private:
  static void ReadDataFromSetting(const QORUnicodeString& prefix, VisQualityData& data, RenderMode mode);
  static void WriteDataInSetting(const QORUnicodeString& prefix, const VisQualityData& data, RenderMode mode);
};
