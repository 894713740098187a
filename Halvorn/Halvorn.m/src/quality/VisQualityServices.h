#pragma once

#include "System/QORListVal.h"
#include "quality/VisQualityData.h"

class QORVizViewer;

// What a host does with the quality of a viewer. Without the quality tools, or a support that the host's
// connect tool knows, nothing happens and the answers are defaults. For the main thread.
class QOR_EXPORT VisQualityServices {
 public:
  using PresetID = VisQuality::PresetID;
  using RenderMode = VisQuality::RenderMode;

  virtual ~VisQualityServices() = default;

  // Gives a new viewer a preset in all render modes, or in one. Last restores the user's choices.
  static void InitViewer(QORVizViewer* viewer, PresetID preset);
  static void InitViewerForRenderMode(QORVizViewer* viewer, RenderMode mode, PresetID preset);
  // Applies the presets anew that a change in this mode bears on.
  static void UpdateQuality(QORVizViewer* viewer, RenderMode mode);

  static PresetID GetCurrentQuality(QORVizViewer* viewer, RenderMode mode, VisQualityData& data);
  static VisQualityData GetCustomQuality(QORVizViewer* viewer, RenderMode mode);
  // Answers 0 when it filled the set.
  static int GetQualityData(PresetID preset, RenderMode mode, const QORString& overrideMode,
                            VisQualityData& data);
  // Whether the moving view has the quality of the still one.
  static bool IsPresetLinked(QORVizViewer* viewer, RenderMode mode);
  static void SetPresetLinked(QORVizViewer* viewer, bool linked, RenderMode mode);

  // Override modes nest; the innermost holds. One that is named like a preset ("Low") imposes that preset.
  static QORString GetQualityMode(QORVizViewer* viewer);
  static void PushQualityMode(const QORString& overrideMode, QORVizViewer* viewer);
  static QORString PopQualityMode(QORVizViewer* viewer);

  // In virtual reality the still and the moving view have one quality of their own.
  static bool IsInVirtualRealityMode(QORVizViewer* viewer);
  static void StartVirtualRealityMode(QORVizViewer* viewer);
  static void StopVirtualRealityMode(QORVizViewer* viewer);
  static void SetVRQuality(QORVizViewer* viewer, const VisQualityData& data);
  static void SetVRQuality(QORVizViewer* viewer, PresetID preset);

  // For dialogs: the values of a parameter, separated by ';', and the texts that show them.
  static void AddEnumParamValues(const QORUnicodeString& parameter, const QORUnicodeString& values);
  static QORUnicodeString GetParamNLSValue(const QORUnicodeString& parameter, const QORUnicodeString& value);
  static QORUnicodeString GetParamValue(const QORUnicodeString& parameter, const QORUnicodeString& shown);
  static QORListValQORUnicodeString GetListFromString(const QORUnicodeString& text, char separator);
  // Of a range such as "2-16"; both 0 for another text.
  static void GetMinMax(const QORUnicodeString& text, int& minimum, int& maximum);
  static void GetMinMax(const QORUnicodeString& text, double& minimum, double& maximum);
};
