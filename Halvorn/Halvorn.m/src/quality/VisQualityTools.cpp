/*
 * Creates the tools of five render modes by class name on first demand and keeps them, with the
 * parameter lists and preset names, in one shared record. The instances fill those lists and names
 * in _Initialize, so the static questions call GetTools before they read them. To apply a preset,
 * ApplyPresetID has GetPresetData settle which values hold under the viewer's state and override
 * mode, then hands them to the virtual ApplyQuality. Refresh and UpdateQuality take the same path
 * from the preset the support reports.
 */
#include "quality/VisQualityTools.h"

#include <array>
#include <mutex>
#include <utility>

#include "System/QORCallbackManager.h"
#include "System/QORCatalogs.h"
#include "System/QORGetEnv.h"
#include "System/QORInstantiateComponent.h"
#include "System/QORRecord.h"
#include "System/QORReportsAfterLock.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "base/QORVisBaseEnv.h"
#include "drawing/QORGraphicsDriver.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"

QORImplementClass(VisQualityTools, QORCommand);
QORImplementEvent(VisQualityTools, PRESET_MODIFIED);
QORImplementEvent(VisQualityTools, RENDERMODE_MODIFIED);

namespace {

// Indexed by ToolsType, so the order must stay that of the enumerators.
constexpr const char* ClassNames[VisQualityTools::ToolsCount] = {
    "VisQualityToolsStatic", "VisQualityToolsDynamic", "VisQualityToolsGIStatic", "VisQualityToolsGIDynamic",
    "VisQualityToolsGIBatch"};

struct Family {
  QORListValQORUnicodeString parameters;
  std::array<QORUnicodeString, VisQuality::MAX_ID> presetNames;
};

struct Shared {
  // Every new support asks for the tools, on whatever thread, and they may ask for each other as they start.
  std::recursive_mutex mutex;
  // Set before the first creation and never reset. A nested GetTools on the same thread therefore
  // does not start over, and a library that failed to load is not tried again.
  bool creationAttempted = false;
  std::array<VisQualityTools*, VisQualityTools::ToolsCount> tools{};
  Family classic, traced;
};

Shared& TheShared() {
  static Shared& shared = *new Shared;
  return shared;
}

Family& GetNamingFamily(VisQuality::RenderMode mode) {
  return mode == VisQuality::GIStatic || mode == VisQuality::GIDynamic ? TheShared().traced
                                                                       : TheShared().classic;
}

bool HasDisplayName(VisQuality::PresetID preset) {
  return preset > VisQuality::Invalid && preset < VisQuality::MAX_ID;
}

// A replay shows the names of its day.
bool UsesNewNames() {
  // Without a record the level stays 1. A capture writes 1 into the record and a replay reads it
  // back; a record that lacks the entry counts as 0. The environment variable, when set, turns the
  // new names off in each case.
  int level = 1;
  if (QORRecord* const record = QORRecord::GetMain(); record && record->IsCapture()) {
    record->SetSoftwareRecordLevel("NewQualityManager", level);
  } else if (record && !record->GetSoftwareRecordLevel("NewQualityManager", level)) {
    level = 0;
  }
  return level == 1 && !QORGetEnv("OldQualityManager");
}

}  // namespace

VisQualityTools* VisQualityTools::GetTools(ToolsType type) {
  Shared& shared = TheShared();
  const QORReportingLock lock(shared.mutex);
  // The exchange comes first, so the attempt counts even without a graphical API, and the slots
  // then stay null.
  if (!std::exchange(shared.creationAttempted, true) && !QORVisBaseEnv::IsQORVisNoGraphicalAPI()) {
    for (int i = 0; i < ToolsCount; ++i) {
      shared.tools[i] = static_cast<VisQualityTools*>(
          QORCreateExternalObject(ClassNames[i], nullptr, "VisQualityManagement", nullptr));
    }
    // A loop of its own, because an instance may ask for the others in _Initialize; by now those
    // that could be created are in their slots.
    for (VisQualityTools* const tools : shared.tools) {
      if (tools) tools->_Initialize();
    }
  }
  return type >= 0 && type < ToolsCount ? shared.tools[type] : nullptr;
}

VisQualityTools::ToolsType VisQualityTools::GetToolType(RenderMode mode) {
  switch (mode) {
    case VisQuality::Static:
      return StaticTools;
    case VisQuality::GIStatic:
      return GIStaticTools;
    case VisQuality::GIDynamic:
      return GIDynamicTools;
    case VisQuality::GIBatch:
      return GIBatchTools;
    default:
      return DynamicTools;
  }
}

l_QORSupport* VisQualityTools::GetLetter(QORVizViewer* viewer) {
  QORSupport* support = nullptr;
  return viewer && HalvornToVisuFConnectTool::GetSupport(viewer, support) && support ? &support->GetLetter()
                                                                                     : nullptr;
}

const QORListValQORUnicodeString& VisQualityTools::GetParameterList(RenderMode mode) {
  // Called for its effect alone: the first call creates the instances, which fill the lists.
  GetTools(StaticTools);
  return VisQuality::IsGI(mode) ? TheShared().traced.parameters : TheShared().classic.parameters;
}

void VisQualityTools::_SetParameterLists(const QORListValQORUnicodeString& classic,
                                         const QORListValQORUnicodeString& traced) {
  TheShared().classic.parameters = classic;
  TheShared().traced.parameters = traced;
}

void VisQualityTools::_SetPresetName(PresetID preset, const QORUnicodeString& name, RenderMode mode) {
  static const bool newNames = UsesNewNames();
  if (!HasDisplayName(preset)) return;
  // A preset whose own text is "Low" has the key "Low_New" with the new names and "Low" with the
  // old ones.
  const QORUnicodeString own = VisQuality::Convert(preset);
  const QORString key(own + (newNames ? "_New" : ""));
  GetNamingFamily(mode).presetNames[preset] =
      name.IsEmpty() ? QORMsgCatalog::BuildMessage("VisQualityTools", key, own) : name;
}

QORUnicodeString VisQualityTools::GetPresetDisplayName(PresetID preset, RenderMode mode) {
  GetTools(StaticTools);
  if (!HasDisplayName(preset)) return {};
  return (mode == VisQuality::GIStatic ? TheShared().traced : TheShared().classic).presetNames[preset];
}

VisQuality::PresetID VisQualityTools::GetPresetID(const QORUnicodeString& displayName, RenderMode mode) {
  GetTools(StaticTools);
  const auto& names = GetNamingFamily(mode).presetNames;
  // The position in the array is the PresetID itself. If two presets bear the same name, the lower
  // ID is found.
  const auto found = std::ranges::find(names, displayName);
  return found == names.end() ? VisQuality::Invalid : PresetID(found - names.begin());
}

bool VisQualityTools::GetIsEnoughVramForDenoiser() {
  // While a record is captured or replayed, the answer does not depend on the graphics hardware.
  if (QORRecord::GetMain()) return false;
  static const bool isEnough = [] {
    constexpr unsigned KiBInGiB = 1024 * 1024;
    unsigned maximum = 0, current = 0;
    GetGPUMemoryInformation(&maximum, &current);
    // The limit is 7 * 1048576 = 7340032 KiB, and exactly that much is not enough. A maximum left
    // at 0 gives false.
    return maximum > 7 * KiBInGiB;  // a device of 8 GiB reports a little less
  }();
  return isEnough;
}

VisQualityData VisQualityTools::GetPresetData(QORVizViewer* viewer, PresetID preset) {
  VisQualityData data;
  const l_QORSupport* const letter = GetLetter(viewer);
  if (!letter || preset == VisQuality::Invalid) return data;
  const QORString overrideMode = letter->GetOverrideMode();
  // Modified stands for the viewer's current values, so it holds only while this mode is in that
  // state; they are returned whatever the override mode. Otherwise Default takes its place.
  if (preset == VisQuality::Modified) {
    if (letter->GetCurrentQuality(_renderMode, data) == VisQuality::Modified) return data;
    preset = VisQuality::Default;
  } else if (preset == VisQuality::Custom && letter->IsCustomQualitySet(_renderMode, data)) {
    // Under an override mode the viewer's custom set is put aside and Default is looked up
    // instead. A Custom that the viewer does not hold goes on to GetQualityData as it is.
    if (overrideMode.IsEmpty()) return data;
    preset = VisQuality::Default;
  }
  GetQualityData(preset, data, overrideMode);
  return data;
}

void VisQualityTools::ApplyPresetID(QORVizViewer* viewer, PresetID preset) {
  if (viewer && preset != VisQuality::Invalid) ApplyQuality(viewer, preset, GetPresetData(viewer, preset));
}

void VisQualityTools::ApplyPresetData(QORVizViewer* viewer, const VisQualityData& data) {
  ApplyQuality(viewer, VisQuality::Custom, data);
}

VisQuality::PresetID VisQualityTools::GetAppliedPreset(QORVizViewer* viewer, VisQualityData& data) {
  const l_QORSupport* const letter = GetLetter(viewer);
  return letter ? letter->GetCurrentQuality(_renderMode, data) : VisQuality::Invalid;
}

void VisQualityTools::Refresh(QORVizViewer* viewer) {
  // Only the preset's ID is carried over. Its values go through GetPresetData again, which is how
  // a pushed or popped override mode takes effect.
  VisQualityData unused;
  ApplyPresetID(viewer, GetAppliedPreset(viewer, unused));
}

void VisQualityTools::UpdateQuality(QORVizViewer* viewer) {
  const l_QORSupport* const letter = GetLetter(viewer);
  if (!letter) return;
  VisQualityData unused;
  // While Static is linked the ID comes from the still view, yet its values are looked up by this
  // instance for its own mode.
  const RenderMode mode = letter->IsRenderModeLinked(VisQuality::Static) ? VisQuality::Static : _renderMode;
  ApplyPresetID(viewer, letter->GetCurrentQuality(mode, unused));
}

void VisQualityTools::Dispatch(const char* event) {
  if (QORCallbackManager* const subscribers = GetExistingCallbackManager())
    subscribers->DispatchCallbacks(event, nullptr, this);
}

void VisPerfoWizardQualityConnector::GetCurrentQuality(const QORSupport& support, VisQuality::RenderMode mode,
                                                       VisQualityData& data) const {
  // The preset ID is dropped; the caller gets the values alone.
  support.GetLetter().GetCurrentQuality(mode, data);
}
