/*
 * Carries a host's request about a viewer's quality to two places: the viewer's l_QORSupport,
 * which holds current presets, links and override modes, and the VisQualityTools, which look a
 * preset up and apply it. Changes go to the support first and the tools are refreshed afterwards,
 * since they read their state from there. Last and stored custom presets come from
 * VisQualityRepository. Apart from this, a process-wide table pairs parameter values with their
 * shown texts; AddEnumParamValues fills it, and it is searched in both directions.
 */
#include "quality/VisQualityServices.h"

#include <initializer_list>
#include <vector>

#include "System/QORCatalogs.h"
#include "quality/VisQualityRepository.h"
#include "quality/VisQualityTools.h"
#include "support/l_QORSupport.h"

namespace {

using enum VisQuality::RenderMode;
using PresetID = VisQuality::PresetID;
using Text = QORUnicodeString;

void Apply(void (VisQualityTools::*operation)(QORVizViewer*), QORVizViewer* viewer,
           std::initializer_list<VisQuality::RenderMode> modes) {
  for (const VisQuality::RenderMode mode : modes) {
    if (VisQualityTools* const tools = VisQualityTools::GetToolsOf(mode)) (tools->*operation)(viewer);
  }
}

void RefreshAll(QORVizViewer* viewer) {
  Apply(&VisQualityTools::Refresh, viewer, {Static, Dynamic, GIStatic, GIDynamic, GIBatch});
}

// Starting twice, or stopping outside virtual reality, returns before any refresh. The support is
// switched first, so that both views apply their presets in the new state.
void SwitchVirtualReality(QORVizViewer* viewer, bool on) {
  l_QORSupport* const letter = VisQualityTools::GetLetter(viewer);
  if (!letter || letter->IsRenderModeVR() == on) return;
  letter->SetRenderModeVR(on);
  Apply(&VisQualityTools::Refresh, viewer, {Static, Dynamic});
}

void StoreVRQuality(QORVizViewer* viewer, PresetID preset, const VisQualityData& data) {
  l_QORSupport* const letter = VisQualityTools::GetLetter(viewer);
  if (!letter) return;
  letter->SetCurrentQuality(VirtualReality, preset, data, true);
  Apply(&VisQualityTools::Refresh, viewer, {Static});
}

PresetID Resolve(PresetID preset, VisQuality::RenderMode mode) {
  return preset == VisQuality::Last ? VisQualityRepository::GetLastPreset(mode) : preset;
}

struct ShownValue {
  Text parameter, value, shown;
};

// Made at first use and never destroyed, so texts can still be translated while other statics are
// torn down at exit.
std::vector<ShownValue>& TheShownValues() {
  static auto& values = *new std::vector<ShownValue>;
  return values;
}

// The two member pointers choose the direction of the search. The first match wins, so of two
// values shown alike the one added earlier comes back. A text without an entry is returned
// unchanged.
Text Translate(const Text& parameter, const Text& text, Text ShownValue::*from, Text ShownValue::*to) {
  for (const ShownValue& entry : TheShownValues()) {
    if (entry.parameter == parameter && entry.*from == text) return entry.*to;
  }
  return text;
}

template <class T>
void ReadRange(const Text& text, T& minimum, T& maximum) {
  minimum = maximum = 0;
  const QORListValQORUnicodeString bounds = VisQualityServices::GetListFromString(text, '-');
  // The list counts from 1. "2-16" gives the pieces "2" and "16", so minimum 2 and maximum 16;
  // "16" is a single piece, and both stay 0.
  if (bounds.Size() != 2) return;
  bounds[1].ConvertToNum(&minimum);
  bounds[2].ConvertToNum(&maximum);
}

}  // namespace

void VisQualityServices::InitViewer(QORVizViewer* viewer, PresetID preset) {
  // The links go first because the loop below asks the support whether Dynamic and GIDynamic are
  // linked. With another preset than Last the viewer keeps the links it has.
  if (preset == VisQuality::Last) {
    for (const RenderMode mode : {Static, GIStatic})
      SetPresetLinked(viewer, VisQualityRepository::GetPresetLinked(mode), mode);
  }
  for (const RenderMode mode : {Static, Dynamic, VirtualReality, GIStatic, GIDynamic, GIBatch})
    InitViewerForRenderMode(viewer, mode, preset);
}

void VisQualityServices::InitViewerForRenderMode(QORVizViewer* viewer, RenderMode mode, PresetID preset) {
  VisQualityTools* const tools = VisQualityTools::GetToolsOf(mode);
  if (!tools || !viewer) return;
  const QORString overrideMode = GetQualityMode(viewer);
  VisQualityData data;

  // A linked moving view gets the values of the still view's preset, resolved and read in the
  // still mode, and holds them as Custom. If that lookup fails, it goes on with a preset of its
  // own mode.
  if ((mode == Dynamic || mode == GIDynamic) && IsPresetLinked(viewer, mode)) {
    const RenderMode still = mode == Dynamic ? Static : GIStatic;
    if (GetQualityData(Resolve(preset, still), still, overrideMode, data) == 0)
      return tools->ApplyPresetData(viewer, data);
  }

  preset = Resolve(preset, mode);
  if (mode == VirtualReality && preset == VisQuality::Custom) {
    if (!VisQualityRepository::IsCustomPresetSet(mode)) return SetVRQuality(viewer, VisQuality::Immersive);
    VisQualityRepository::GetCustomPresetData(mode, data);
    return SetVRQuality(viewer, data);
  }
  // The call only tests whether the preset can be had; its data are dropped, and the values are
  // read again when the preset is applied. A failure leads to GIStandard or Default. For
  // VirtualReality the Dynamic tools are asked, since GetToolType answers them for modes it does
  // not list.
  if (tools->GetQualityData(preset, data, overrideMode) != 0)
    preset = VisQuality::IsGI(mode) ? VisQuality::GIStandard : VisQuality::Default;
  if (preset == VisQuality::Invalid) return;
  if (mode == VirtualReality)
    SetVRQuality(viewer, preset);
  else
    tools->ApplyPresetID(viewer, preset);
}

void VisQualityServices::UpdateQuality(QORVizViewer* viewer, RenderMode mode) {
  constexpr auto update = &VisQualityTools::UpdateQuality;
  if (mode == VirtualReality) return;
  if (mode == Static || mode == Dynamic) return Apply(update, viewer, {mode});
  // Ray-traced modes and NoMode run on to the last line: GIStatic updates GIStatic, Static and
  // Dynamic, while NoMode updates GIStatic, GIDynamic, Static and Dynamic, in this order.
  if (mode == NoMode) Apply(update, viewer, {GIStatic, GIDynamic});
  if (VisQuality::IsGI(mode)) Apply(update, viewer, {mode});
  Apply(update, viewer, {Static, Dynamic});
}

PresetID VisQualityServices::GetCurrentQuality(QORVizViewer* viewer, RenderMode mode, VisQualityData& data) {
  const l_QORSupport* const letter = VisQualityTools::GetLetter(viewer);
  return letter ? letter->GetCurrentQuality(mode, data) : VisQuality::Invalid;
}

VisQualityData VisQualityServices::GetCustomQuality(QORVizViewer* viewer, RenderMode mode) {
  VisQualityData data;
  const l_QORSupport* const letter = VisQualityTools::GetLetter(viewer);
  // Three sources in turn: the set this viewer holds, the one stored in the repository, and last a
  // preset to start from. Only the last takes the override mode into account.
  if (!letter || letter->IsCustomQualitySet(mode, data)) return data;
  if (VisQualityRepository::IsCustomPresetSet(mode)) {
    VisQualityRepository::GetCustomPresetData(mode, data);
  } else {
    const PresetID first = VisQuality::IsGI(mode)   ? VisQuality::Custom
                           : mode == VirtualReality ? VisQuality::Immersive
                                                    : VisQuality::Default;
    GetQualityData(first, mode, letter->GetOverrideMode(), data);
  }
  return data;
}

int VisQualityServices::GetQualityData(PresetID preset, RenderMode mode, const QORString& overrideMode,
                                       VisQualityData& data) {
  // NoMode has to be stopped here, since GetToolType would answer the Dynamic tools for it.
  if (mode == NoMode || preset == VisQuality::Invalid) return 1;
  VisQualityTools* const tools = VisQualityTools::GetToolsOf(mode);
  return tools ? tools->GetQualityData(preset, data, overrideMode) : 1;
}

bool VisQualityServices::IsPresetLinked(QORVizViewer* viewer, RenderMode mode) {
  const l_QORSupport* const letter = VisQualityTools::GetLetter(viewer);
  return letter && letter->IsRenderModeLinked(mode);
}

void VisQualityServices::SetPresetLinked(QORVizViewer* viewer, bool linked, RenderMode mode) {
  if (l_QORSupport* const letter = VisQualityTools::GetLetter(viewer))
    letter->SetRenderModeLinked(linked, mode);
}

QORString VisQualityServices::GetQualityMode(QORVizViewer* viewer) {
  const l_QORSupport* const letter = VisQualityTools::GetLetter(viewer);
  return letter ? letter->GetOverrideMode() : QORString();
}

void VisQualityServices::PushQualityMode(const QORString& overrideMode, QORVizViewer* viewer) {
  l_QORSupport* const letter = VisQualityTools::GetLetter(viewer);
  if (!letter) return;
  // The mode must be on the support before the refresh, because GetPresetData reads it there when
  // the tools look their presets up again.
  letter->PushOverrideMode(overrideMode);
  RefreshAll(viewer);
}

QORString VisQualityServices::PopQualityMode(QORVizViewer* viewer) {
  l_QORSupport* const letter = VisQualityTools::GetLetter(viewer);
  if (!letter) return {};
  QORString left = letter->PopOverrideMode();
  RefreshAll(viewer);
  return left;
}

bool VisQualityServices::IsInVirtualRealityMode(QORVizViewer* viewer) {
  const l_QORSupport* const letter = VisQualityTools::GetLetter(viewer);
  return letter && letter->IsRenderModeVR();
}

void VisQualityServices::StartVirtualRealityMode(QORVizViewer* viewer) {
  SwitchVirtualReality(viewer, true);
}

void VisQualityServices::StopVirtualRealityMode(QORVizViewer* viewer) {
  SwitchVirtualReality(viewer, false);
}

void VisQualityServices::SetVRQuality(QORVizViewer* viewer, const VisQualityData& data) {
  StoreVRQuality(viewer, VisQuality::Custom, data);
}

void VisQualityServices::SetVRQuality(QORVizViewer* viewer, PresetID preset) {
  VisQualityData data;
  if (preset == VisQuality::Custom)
    data = GetCustomQuality(viewer, VirtualReality);
  else
    GetQualityData(preset, VirtualReality, GetQualityMode(viewer), data);
  StoreVRQuality(viewer, preset, data);
}

// For parameter "P" and values "Low;High" the catalog keys are "P.Low" and "P.High". Adding a pair
// again appends an entry that a lookup by value never reaches, as Translate stops at the first.
void VisQualityServices::AddEnumParamValues(const Text& parameter, const Text& values) {
  for (const Text& value : GetListFromString(values, ';')) {
    const QORString key(parameter + "." + value);
    TheShownValues().push_back(
        {parameter, value, QORMsgCatalog::BuildMessage("VisQualityTools", key, value)});
  }
}

Text VisQualityServices::GetParamNLSValue(const Text& parameter, const Text& value) {
  return Translate(parameter, value, &ShownValue::value, &ShownValue::shown);
}

Text VisQualityServices::GetParamValue(const Text& parameter, const Text& shown) {
  return Translate(parameter, shown, &ShownValue::shown, &ShownValue::value);
}

QORListValQORUnicodeString VisQualityServices::GetListFromString(const Text& text, char separator) {
  QORListValQORUnicodeString pieces;
  for (std::string_view rest = text.ConvertToChar(); !rest.empty();) {
    // Without a further separator find gives npos, and the minimum makes the piece reach to the
    // end. Neighbouring separators give length 0 and no piece, so "a;;b" yields "a" and "b".
    const size_t length = std::min(rest.find(separator), rest.size());
    if (length > 0) {
      Text piece(rest.substr(0, length));
      piece.Strip();
      pieces.Append(piece);
    }
    // Steps over the piece and its separator. No separator follows the last piece, so the count is
    // held to what is left; remove_prefix beyond the end is undefined.
    rest.remove_prefix(std::min(length + 1, rest.size()));
  }
  return pieces;
}

void VisQualityServices::GetMinMax(const Text& text, int& minimum, int& maximum) {
  ReadRange(text, minimum, maximum);
}

void VisQualityServices::GetMinMax(const Text& text, double& minimum, double& maximum) {
  ReadRange(text, minimum, maximum);
}
