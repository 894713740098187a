/*
 * Keeps quality presets, overrides and the last choices under text keys in two stores of the same
 * name. The settings, which can be locked, hold the user presets and the overrides and are written
 * out through Commit, Rollback and Save; the preferences hold the custom values, the VQM presets
 * and the last selections. A whole record is stored as one text per parameter, written with
 * GetStoredValue and read back with ChangeValue, over the names that VisQualityTools lists for a
 * mode. A missing entry reads as an empty text, which leaves the caller's value as it was.
 */
#include "quality/VisQualityRepository.h"

#include <string>
#include <string_view>
#include <vector>

#include "System/QORSettingRepository.h"
#include "System/QORSysPreferenceRepository.h"
#include "quality/VisQualityTools.h"

namespace {

using Text = QORUnicodeString;
using PresetID = VisQuality::PresetID;
using RenderMode = VisQuality::RenderMode;

// Part of where the values are found again: under another name, both stores would no longer reach
// what was saved.
constexpr const char* RepositoryName = "VisQualityManagement";

constexpr const char *PresetLock = "UserPresetEdition", *OverrideLock = "ParamOverride";

// The lock of user presets covers all that is stored of them. That of overriding as a whole covers the locks
// of single parameters, and these the values.
std::string GetLockAbove(std::string_view key) {
  // "UserPresetEdition" itself lacks the underscore after "User", so it does not fall under its
  // own rule.
  if (key.starts_with("User_")) return PresetLock;
  // Takes what follows the first dot: a key "OverrideData_X.LODQuality" is covered by
  // "LODQualityLock", which in turn is covered by "ParamOverride". The suffix must be the one that
  // GetParamOverrideLockName appends.
  if (key.starts_with("OverrideData_")) return std::string(key.substr(key.find('.') + 1)) + "Lock";
  // Holds for the count and the array of names, with or without "GI". An empty answer ends the
  // chain, as it does for "ParamOverride" itself.
  return key.ends_with("OverrideParameters") || key.ends_with("Lock") ? OverrideLock : "";
}

QORSettingRepository& Settings() {
  QORSettingRepository& settings = *QORSettingRepository::GetRepository(RepositoryName);
  // Set on each access, so no caller in this file can reach the settings before the rule about
  // locks is in place.
  settings.SetCoveringLocks(GetLockAbove);
  return settings;
}

QORSysPreferenceRepository& Preferences() {
  return *QORSysPreferenceRepository::GetPreferenceRepository(RepositoryName);
}

// The default goes in as the buffer and comes back if the call leaves it alone. T must be the type
// with which the key was written, since the address is all that is passed on.
template <class T>
T ReadSetting(const Text& key, T absent) {
  Settings().ReadSetting(key.ConvertToChar(), &absent);
  return absent;
}

template <class T>
void WriteSetting(const Text& key, const T& value) {
  Settings().WriteSetting(key.ConvertToChar(), &value);
}

template <class T>
T ReadPreference(const Text& key, T absent) {
  Preferences().ReadPreference(key.ConvertToChar(), &absent);
  return absent;
}

template <class T>
void WritePreference(const Text& key, const T& value) {
  Preferences().WritePreference(key.ConvertToChar(), &value);
}

// Saves the whole store, so it also carries along what WritePreference put there before.
void SavePreference(const Text& key, int value) {
  WritePreference(key, value);
  Preferences().SaveRepository();
}

bool IsLocked(const Text& key) {
  // Starts as a letter that does not count as locked, in case the call fills in nothing.
  char lock = 0;
  Settings().GetLock(key.ConvertToChar(), lock);
  return lock == 'O' || lock == 'o';
}

void SetLock(const Text& key, bool locked) {
  if (locked)
    Settings().Lock(key.ConvertToChar());
  else
    Settings().Unlock(key.ConvertToChar());
}

Text PresetKey(PresetID preset, const char* what, RenderMode mode) {
  // GIStatic alone has entries of its own; the other modes, GIDynamic among them, share the plain
  // key.
  return VisQuality::Convert(preset) + what + (mode == VisQuality::GIStatic ? "_GI" : "");
}

// Unlike PresetKey, this keeps a separate set of values for each mode.
Text CustomPrefix(PresetID preset, RenderMode mode) {
  return VisQuality::Convert(preset) + "_" + VisQuality::Convert(mode) + ".";
}

// For what the still and the moving view share.
Text PairKey(const char* before, RenderMode mode, const char* after) {
  // "sz" with GIDynamic gives "szGIOverrideParameters". GIBatch and GIVirtualReality get the plain
  // key of the modes without ray tracing.
  return Text(before) + (mode == VisQuality::GIStatic || mode == VisQuality::GIDynamic ? "GI" : "") + after;
}

QORListValQORUnicodeString GetCustomParameters(RenderMode mode) {
  QORListValQORUnicodeString names = VisQualityTools::GetParameterList();
  // IsGI covers 4 to 6, so GIVirtualReality gets the common list alone.
  if (VisQuality::IsGI(mode)) names.Append(VisQualityTools::GetParameterList(mode));
  return names;
}

}  // namespace

void VisQualityRepository::Init(int initMode, RenderMode) {
  // Other init modes do nothing, and the render mode is not used.
  if (initMode == ResetToAdminValues) Settings().ResetToAdminValues();
}

QORSettingRepository* VisQualityRepository::GetRepository() {
  return &Settings();
}

// This, Rollback and Save concern the settings; the preferences are saved by SavePreference.
void VisQualityRepository::Commit() {
  Settings().Commit();
}

void VisQualityRepository::Rollback() {
  Settings().Rollback();
}

void VisQualityRepository::Save() {
  Settings().SaveRepository();
}

// Changes the given record instead of making a new one, so a value without an entry stays as the
// caller had it. Entries are applied in the order of the list, which matters for parameters that
// set others.
void VisQualityRepository::ReadDataFromSetting(const Text& prefix, VisQualityData& data, RenderMode mode) {
  for (const Text& name : VisQualityTools::GetParameterList(mode))
    data.ChangeValue(name, ReadSetting(prefix + "." + name, Text()));
}

void VisQualityRepository::WriteDataInSetting(const Text& prefix, const VisQualityData& data,
                                              RenderMode mode) {
  for (const Text& name : VisQualityTools::GetParameterList(mode)) {
    // A name that the record does not know is skipped and gets no entry.
    if (Text text; data.GetStoredValue(name, text) == 0) WriteSetting(prefix + "." + name, text);
  }
}

// A preset outside User_1 to User_10 gives the default record. The mode picks the names to read
// but is not part of the key, so a parameter listed for two modes has one stored value for both.
VisQualityData VisQualityRepository::GetPresetData(PresetID preset, RenderMode mode) {
  VisQualityData data;
  if (VisQuality::IsUserPreset(preset))
    ReadDataFromSetting(VisQuality::Convert(preset) + "_Data", data, mode);
  return data;
}

void VisQualityRepository::SetPresetData(PresetID preset, const VisQualityData& data, RenderMode mode) {
  if (VisQuality::IsUserPreset(preset)) WriteDataInSetting(VisQuality::Convert(preset) + "_Data", data, mode);
}

Text VisQualityRepository::GetPresetName(PresetID preset, RenderMode mode) {
  return VisQuality::IsUserPreset(preset) ? ReadSetting(PresetKey(preset, "_Name", mode), Text()) : Text();
}

void VisQualityRepository::SetPresetName(PresetID preset, const Text& name, RenderMode mode) {
  if (VisQuality::IsUserPreset(preset)) WriteSetting(PresetKey(preset, "_Name", mode), name);
}

bool VisQualityRepository::GetIsActive(PresetID preset, RenderMode mode) {
  // Kept as a char here and in SetIsActive; both sides must change together.
  return VisQuality::IsUserPreset(preset) && ReadSetting<char>(PresetKey(preset, "_Active", mode), 0);
}

void VisQualityRepository::SetIsActive(PresetID preset, bool active, RenderMode mode) {
  if (VisQuality::IsUserPreset(preset)) WriteSetting<char>(PresetKey(preset, "_Active", mode), active);
}

Text VisQualityRepository::GetVQMPresetName(PresetID preset, RenderMode mode) {
  return VisQuality::IsVQMPreset(preset) ? ReadPreference(PresetKey(preset, "_Name", mode), Text()) : Text();
}

// Does not save: the name is written out with the next SavePreference.
void VisQualityRepository::SetVQMPresetName(PresetID preset, const Text& name, RenderMode mode) {
  if (VisQuality::IsVQMPreset(preset)) WritePreference(PresetKey(preset, "_Name", mode), name);
}

bool VisQualityRepository::GetIsVQMPresetActive(PresetID preset, RenderMode mode) {
  return VisQuality::IsVQMPreset(preset) && ReadPreference<char>(PresetKey(preset, "_Active", mode), 0);
}

void VisQualityRepository::SetIsVQMPresetActive(PresetID preset, bool active, RenderMode mode) {
  if (VisQuality::IsVQMPreset(preset)) WritePreference<char>(PresetKey(preset, "_Active", mode), active);
}

// Does not look at the "Set" mark; without stored values the record comes back as it was given.
void VisQualityRepository::GetCustomPresetData(RenderMode mode, VisQualityData& data, PresetID preset) {
  const Text prefix = CustomPrefix(preset, mode);
  for (const Text& name : GetCustomParameters(mode))
    data.ChangeValue(name, ReadPreference(prefix + name, Text()));
}

void VisQualityRepository::SetCustomPresetData(RenderMode mode, const VisQualityData& data, PresetID preset) {
  const Text prefix = CustomPrefix(preset, mode);
  for (const Text& name : GetCustomParameters(mode)) {
    if (Text text; data.GetStoredValue(name, text) == 0) WritePreference(prefix + name, text);
  }
  // Marks the values as present once all are written, and saves them together in one go.
  SavePreference(prefix + "Set", 1);
}

bool VisQualityRepository::IsCustomPresetSet(RenderMode mode) {
  // Asks about Custom alone, although SetCustomPresetData leaves a mark for whichever preset it is
  // given.
  return ReadPreference(CustomPrefix(VisQuality::Custom, mode) + "Set", 0) == 1;
}

PresetID VisQualityRepository::GetCustomProfilePresetID(RenderMode mode) {
  return PresetID(
      ReadPreference<int>("CustomProfilePresetID" + VisQuality::Convert(mode), VisQuality::GIStandard));
}

void VisQualityRepository::SetCustomProfilePresetID(RenderMode mode, PresetID preset) {
  SavePreference("CustomProfilePresetID" + VisQuality::Convert(mode), preset);
}

PresetID VisQualityRepository::GetLastPreset(RenderMode mode) {
  // The answer when nothing has been stored yet. GIVirtualReality starts with Default, not
  // Immersive.
  const PresetID first = mode == VisQuality::VirtualReality ? VisQuality::Immersive : VisQuality::Default;
  return PresetID(ReadPreference<int>("CurrentPreset_" + VisQuality::Convert(mode), first));
}

void VisQualityRepository::SetLastPreset(PresetID preset, RenderMode mode) {
  SavePreference("CurrentPreset_" + VisQuality::Convert(mode), preset);
}

bool VisQualityRepository::GetPresetLinked(RenderMode mode) {
  return ReadPreference(PairKey("", mode, "PresetLinked"), 0) > 0;
}

void VisQualityRepository::SetPresetLinked(RenderMode mode, bool linked) {
  SavePreference(PairKey("", mode, "PresetLinked"), linked);
}

QORListValQORUnicodeString VisQualityRepository::GetOverrideParameters(RenderMode mode) {
  const Text key = PairKey("arr", mode, "OverrideParameters");
  const int count = ReadSetting(PairKey("sz", mode, "OverrideParameters"), 0);
  QORListValQORUnicodeString names;
  // Count and array lie under two keys and may disagree. The count must not exceed what IsPresent
  // answers, or the read would ask for more than is there: a count of 5 with 3 stored names gives
  // an empty list.
  if (count < 1 || count > Settings().IsPresent(key.ConvertToChar(), "QORUnicodeString")) return names;
  std::vector<Text> stored(count);
  Settings().ReadSetting(key.ConvertToChar(), stored.data(), count);
  for (const Text& name : stored) names.Append(name);
  return names;
}

void VisQualityRepository::SetOverrideParameters(const QORListValQORUnicodeString& names, RenderMode mode) {
  // Written for an empty list as well. An older array then stays behind, but the count of 0 keeps
  // GetOverrideParameters from reading it.
  WriteSetting(PairKey("sz", mode, "OverrideParameters"), names.Size());
  // The list counts from 1, so this is the address of its first item, and the items must lie next
  // to each other. An empty list has no such item, hence the test.
  if (names.Size() > 0)
    Settings().WriteSetting(PairKey("arr", mode, "OverrideParameters").ConvertToChar(), &names[1],
                            names.Size());
}

void VisQualityRepository::GetOverrideData(RenderMode mode, VisQualityData& data) {
  // Here the mode is part of the key, so each one has overrides of its own, unlike the data of
  // user presets.
  ReadDataFromSetting("OverrideData_" + VisQuality::Convert(mode), data, mode);
}

void VisQualityRepository::SetOverrideData(RenderMode mode, const VisQualityData& data) {
  WriteDataInSetting("OverrideData_" + VisQuality::Convert(mode), data, mode);
}

bool VisQualityRepository::GetLastSelectedPage() {
  return ReadSetting<char>("RenderModeBtnState_Active", 0);
}

void VisQualityRepository::SetLastSelectedPage(bool page) {
  WriteSetting<char>("RenderModeBtnState_Active", page);
}

bool VisQualityRepository::IsUserPresetLocked() {
  // Covers the lock for Static; the other one is reached through the name that
  // GetUserPresetLockName gives.
  return IsLocked(GetUserPresetLockName(VisQuality::Static));
}

void VisQualityRepository::SetUserPresetLock(bool locked) {
  SetLock(GetUserPresetLockName(VisQuality::Static), locked);
}

Text VisQualityRepository::GetUserPresetLockName(RenderMode mode) {
  // Every mode but Static gets the GI name, Dynamic and VirtualReality included.
  return mode == VisQuality::Static ? PresetLock : "GIUserPresetEdition";
}

bool VisQualityRepository::IsParamOverrideLocked(const Text& parameter) {
  // An empty parameter asks about the lock of overriding as a whole.
  return IsLocked(GetParamOverrideLockName(parameter, VisQuality::Static));
}

void VisQualityRepository::SetParamOverrideLock(bool locked, const Text& parameter) {
  SetLock(GetParamOverrideLockName(parameter, VisQuality::Static), locked);
}

Text VisQualityRepository::GetParamOverrideLockName(const Text& parameter, RenderMode mode) {
  // A single parameter has one lock for all modes, "LODQualityLock" for instance; the mode counts
  // just when no parameter is given.
  if (!parameter.IsEmpty()) return parameter + "Lock";
  return mode == VisQuality::Static ? OverrideLock : "GIParamOverride";
}
