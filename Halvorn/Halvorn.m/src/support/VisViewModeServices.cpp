/*
 * Keeps view modes and appearances in a setting repository and brings them to viewers.
 * _GetSettingsID forms the key from the kind of mode and the window, and ForEachSetting lists the
 * members of an appearance once for both reading and writing. The Apply functions find the letter
 * of a viewer, read the settings for its support and pass on only what differs, first the view
 * mode and then the appearance. Listeners hear of each of these changes through Announce. A viewer
 * without a letter is left alone.
 */
#include "support/VisViewModeServices.h"

#include <string>

#include "System/QORSettingRepository.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "quality/VisQualityTools.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"

namespace {

constexpr int AllBits = ~0;

QORSettingRepository* GetRepository() {
  return QORSettingRepository::GetRepository("FrameGeneral");
}

l_QORSupport* GetLetter(QORVizViewer* viewer) {
  return VisQualityTools::GetLetter(viewer);
}

void Announce(QORVizViewer* viewer) {
  HalvornToVisuFConnectTool::DispatchViewModeModifiedEvent(viewer);
}

int ReadViewMode(const QORString& id, int otherwise) {
  const QORSettingRepository* const repository = GetRepository();
  if (!repository) return 0;
  // The fallback serves as the buffer, so it is the answer unless ReadSetting overwrites it.
  repository->ReadSetting(id.CastToCharPtr(), &otherwise);
  return otherwise;
}

void WriteViewMode(const QORString& id, int viewMode) {
  QORSettingRepository* const repository = GetRepository();
  if (!repository) return;
  repository->WriteSetting(id.CastToCharPtr(), &viewMode);
  // Saves the repository as a whole, so an appearance written just before is stored along with the
  // view mode.
  repository->SaveRepository();
}

void ReplaceViewMode(QORSupport& support, int viewMode) {
  // Clears first, as the second call only switches bits on. Going from 0x3 to 0x9 without it would
  // leave 0xB, with the edges still shown.
  support.SetViewMode(AllBits, 0);
  support.SetViewMode(viewMode, 1);
}

// Hands each member to `transfer` as the settings hold it: key, values and their number.
void ForEachSetting(VisAppearance& appearance, const QORString& id, auto transfer) {
  // The joined key is a temporary that lives until `transfer` returns, so `transfer` must not keep
  // the pointer.
  const auto numbers = [&](const char* name, auto* values, int count) {
    transfer((std::string(id.CastToCharPtr()) + "." + name).c_str(), values, count);
  };
  // Enums and flags travel as an unsigned number, so CustomMetal is held as 14 and true as 1. The
  // value is assigned back after the transfer, which brings in what was read; when writing, it
  // puts back the same value.
  const auto whole = [&]<class T>(const char* name, T& member) {
    unsigned value = static_cast<unsigned>(member);
    numbers(name, &value, 1);
    member = static_cast<T>(value);
  };
  whole("Type", appearance.type);
  numbers("Color", appearance.color.RGBA(), 4);
  numbers("Opacity", &appearance.opacity, 1);
  numbers("Shininess", &appearance.shininess, 1);
  whole("UseObjectColor", appearance.useObjectColor);
  numbers("Triangles.Color", appearance.trianglesColor.RGBA(), 4);
  numbers("Triangles.Opacity", &appearance.trianglesOpacity, 1);
}

}  // namespace

// The settings.

QORString VisViewModeServices::_GetSettingsID(EViewModeType type, const QORSupport& support,
                                              const QORUnicodeString& name) {
  QORString window(name);
  // An empty name stands for the window type that the letter reports. For a window "Main" the
  // default mode has the key "RenderingStyle.Main", and ForEachSetting appends to it, as in
  // "RenderingStyle.Main.Triangles.Color".
  if (window.IsEmpty()) support.GetLetter().GetViewModeWindowType(window);
  const std::string prefix = type == CustomViewMode ? "CustomerViewMode." : "RenderingStyle.";
  return (prefix + window.CastToCharPtr()).c_str();
}

void VisViewModeServices::_ReadAppearanceFromSettings(VisAppearance& appearance, const QORString& id) {
  const QORSettingRepository* const repository = GetRepository();
  if (!repository) return;
  // Reads straight into the members, so one that ReadSetting leaves alone keeps the value it came
  // with. From ReadAppearance that is the default of VisAppearance.
  ForEachSetting(appearance, id, [&](const char* key, auto* values, int count) {
    repository->ReadSetting(key, values, count);
  });
}

void VisViewModeServices::_WriteAppearanceToSettings(const VisAppearance& appearance, const QORString& id) {
  QORSettingRepository* const repository = GetRepository();
  if (!repository) return;
  // ForEachSetting needs an appearance it can change, since it assigns members back even when
  // writing.
  VisAppearance copy = appearance;
  ForEachSetting(copy, id, [&](const char* key, const auto* values, int count) {
    repository->WriteSetting(key, values, count);
  });
}

VisAppearance VisViewModeServices::ReadAppearance(EViewModeType type, const QORSupport& support) {
  VisAppearance appearance;
  _ReadAppearanceFromSettings(appearance, _GetSettingsID(type, support));
  return appearance;
}

int VisViewModeServices::ReadCustomViewModeFromSettings(const QORSupport& support,
                                                        const QORUnicodeString& name) {
  return ReadViewMode(_GetSettingsID(CustomViewMode, support, name), 0);
}

void VisViewModeServices::WriteCustomViewModeToSettings(int viewMode, const QORSupport& support,
                                                        const QORUnicodeString& name) {
  WriteViewMode(_GetSettingsID(CustomViewMode, support, name), viewMode);
}

void VisViewModeServices::WriteCustomViewModeToSettings(int viewMode, const VisAppearance& appearance,
                                                        const QORSupport& support,
                                                        const QORUnicodeString& name) {
  _WriteAppearanceToSettings(appearance, _GetSettingsID(CustomViewMode, support, name));
  WriteCustomViewModeToSettings(viewMode, support);
}

int VisViewModeServices::ReadDefaultViewModeFromSettings(const QORSupport& support, int otherwise) {
  return ReadViewMode(_GetSettingsID(DefaultViewMode, support), otherwise);
}

void VisViewModeServices::WriteDefaultViewModeToSettings(int viewMode, const QORSupport& support) {
  // Ray tracing never becomes part of the stored default: 0x200001 is written as 0x1.
  WriteViewMode(_GetSettingsID(DefaultViewMode, support), viewMode & ~QORViewRayTracing);
}

void VisViewModeServices::WriteDefaultViewModeToSettings(int viewMode, const VisAppearance& appearance,
                                                         const QORSupport& support) {
  // The appearance must go first, because writing the view mode is what saves the repository.
  _WriteAppearanceToSettings(appearance, _GetSettingsID(DefaultViewMode, support));
  WriteDefaultViewModeToSettings(viewMode, support);
}

void VisViewModeServices::WriteDefaultAppearanceToSettings(const QORSupport& support) {
  _WriteAppearanceToSettings(support.GetLetter().GetAppearance(), _GetSettingsID(DefaultViewMode, support));
  // No view mode is written here, so the appearance needs a save of its own.
  if (QORSettingRepository* const repository = GetRepository()) repository->SaveRepository();
}

// Viewers.

void VisViewModeServices::ApplyCustomViewMode(QORVizViewer* viewer) {
  const l_QORSupport* const letter = GetLetter(viewer);
  if (!letter) return;
  const QORSupport& support = letter->GetSupport();
  _ApplyViewMode(viewer, ReadCustomViewModeFromSettings(support), ReadAppearance(CustomViewMode, support));
}

void VisViewModeServices::ApplyDefaultViewMode(QORVizViewer* viewer, int otherwise) {
  const l_QORSupport* const letter = GetLetter(viewer);
  if (!letter) return;
  const QORSupport& support = letter->GetSupport();
  _ApplyViewMode(viewer, ReadDefaultViewModeFromSettings(support, otherwise),
                 ReadAppearance(DefaultViewMode, support));
}

void VisViewModeServices::ApplyDefaultAppearance(QORVizViewer* viewer) {
  if (const l_QORSupport* const letter = GetLetter(viewer))
    _ApplyAppearance(viewer, ReadAppearance(DefaultViewMode, letter->GetSupport()));
}

void VisViewModeServices::_ApplyViewMode(QORVizViewer* viewer, int viewMode,
                                         const VisAppearance& appearance) {
  const l_QORSupport* const letter = GetLetter(viewer);
  // An unchanged view mode is neither set nor announced, but the appearance is still compared on
  // its own below. When both differ, two events are sent.
  if (letter && letter->GetSupport().GetViewMode() != viewMode) {
    ReplaceViewMode(letter->GetSupport(), viewMode);
    Announce(viewer);
  }
  _ApplyAppearance(viewer, appearance);
}

void VisViewModeServices::_ApplyAppearance(QORVizViewer* viewer, const VisAppearance& appearance) {
  l_QORSupport* const letter = GetLetter(viewer);
  // Compares the values only, whereas ActivateAppearance also asks whether an appearance is
  // activated.
  if (!letter || letter->GetAppearance() == appearance) return;
  letter->SetAppearance(appearance);
  Announce(viewer);
}

void VisViewModeServices::ActivateAppearance(QORVizViewer* viewer, const VisAppearance& appearance) {
  l_QORSupport* const letter = GetLetter(viewer);
  // Equal values alone are not enough to stop here: an appearance that is set but not activated
  // still has to be activated and announced.
  if (!letter || (letter->IsAppearanceActivated() && letter->GetAppearance() == appearance)) return;
  letter->ActivateAppearance(appearance);
  Announce(viewer);
}

void VisViewModeServices::RemoveAppearance(QORVizViewer* viewer) {
  l_QORSupport* const letter = GetLetter(viewer);
  if (!letter || !letter->IsAppearanceActivated()) return;
  letter->RemoveAppearance();
  Announce(viewer);
}

void VisViewModeServices::SetAppearance(QORVizViewer* viewer, const VisAppearance& appearance) {
  // Sends no event, unlike ActivateAppearance and RemoveAppearance.
  if (l_QORSupport* const letter = GetLetter(viewer)) letter->SetAppearance(appearance);
}

HRESULT VisViewModeServices::GetAppearance(QORVizViewer* viewer, VisAppearance& appearance) {
  const l_QORSupport* const letter = GetLetter(viewer);
  if (!letter) return E_FAIL;
  // Filled in even when the answer is E_FAIL because no appearance is activated. Only without a
  // letter does the caller's value stay untouched.
  appearance = letter->GetAppearance();
  return letter->IsAppearanceActivated() ? S_OK : E_FAIL;
}

void VisViewModeServices::CopyViewModeAndAppearance(QORVizViewer* source, QORVizViewer* target) {
  const l_QORSupport *const from = GetLetter(source), *const to = GetLetter(target);
  if (!from || !to) return;
  const int viewMode = from->GetSupport().GetViewMode();
  // Has to be compared before the mode is replaced, as the two are meant to be equal afterwards.
  const bool differs = viewMode != to->GetSupport().GetViewMode();
  ReplaceViewMode(to->GetSupport(), viewMode);
  if (differs) Announce(target);
  // Success means that the source has an activated appearance. Otherwise the target loses its own,
  // so that it doesn't keep a look that the source lacks. Both calls announce their change
  // themselves.
  if (VisAppearance appearance; SUCCEEDED(GetAppearance(source, appearance)))
    ActivateAppearance(target, appearance);
  else
    RemoveAppearance(target);
}
