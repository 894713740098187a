#pragma once

#include "System/QORCommand.h"
#include "System/QORListVal.h"
#include "quality/VisQualityData.h"

class QORSupport;
class QORVizViewer;
class l_QORSupport;

// Knows the presets of one render mode and applies them to viewers. The five instances come from the library
// "VisQualityManagement", which may be missing: callers test for null. A viewer's support is asked of the
// host's connect tool; without one nothing happens. For the main thread.
class QOR_EXPORT VisQualityTools : public QORCommand {
  QORDeclareClass;

  using PresetID = VisQuality::PresetID;
  using RenderMode = VisQuality::RenderMode;
  enum ToolsType : int { StaticTools, DynamicTools, GIStaticTools, GIDynamicTools, GIBatchTools, ToolsCount };

  static VisQualityTools* GetTools(ToolsType type);
  static VisQualityTools* GetTools(bool isStatic) { return GetTools(isStatic ? StaticTools : DynamicTools); }
  static VisQualityTools* GetToolsOf(RenderMode mode) { return GetTools(GetToolType(mode)); }
  static ToolsType GetToolType(RenderMode mode);
  RenderMode GetRenderMode() const { return _renderMode; }
  // Null without a viewer, or when the host knows no support of it.
  static l_QORSupport* GetLetter(QORVizViewer* viewer);

  // The parameters that presets hold; for the ray-traced modes, those of the path tracer.
  static const QORListValQORUnicodeString& GetParameterList(RenderMode mode = VisQuality::Static);
  static QORUnicodeString GetPresetDisplayName(PresetID preset, RenderMode mode);
  static PresetID GetPresetID(const QORUnicodeString& displayName, RenderMode mode);
  static bool GetIsEnoughVramForDenoiser();

  VisQualityData GetPresetData(QORVizViewer* viewer, PresetID preset);
  void ApplyPresetID(QORVizViewer* viewer, PresetID preset);
  // As the custom preset.
  void ApplyPresetData(QORVizViewer* viewer, const VisQualityData& data);
  PresetID GetAppliedPreset(QORVizViewer* viewer, VisQualityData& data);
  // Both apply the viewer's preset anew; the second takes that of the still view while the views are linked.
  void Refresh(QORVizViewer* viewer);
  void UpdateQuality(QORVizViewer* viewer);

  // Sent when a support's quality was modified, and when it may be ray traced as a view mode.
  static const char* PRESET_MODIFIED();
  static const char* RENDERMODE_MODIFIED();
  void Dispatch(const char* event);

  // Answers 0 when it filled the set.
  virtual int GetQualityData(PresetID preset, VisQualityData& data, const QORString& overrideMode) = 0;
  // Whether the parameter has no value of its own in this mode, but follows the still view.
  virtual bool IsParamDisabled(const QORUnicodeString&) { return true; }
  // What a support stores in place of a preset's set.
  virtual VisQualityData ApplyOverrideOnData(const VisQualityData& data) const { return data; }
  virtual void UpdateGIPresetWithOVL(RenderMode) {}
  // The host has changed this preset in the repository.
  virtual void UpdateVQMUserPreset(PresetID, RenderMode) {}
  virtual void ApplyQuality(QORVizViewer* viewer, PresetID preset, const VisQualityData& data) = 0;

 protected:
  VisQualityTools(const QORString& name, RenderMode mode) : QORCommand(nullptr, name), _renderMode(mode) {}
  ~VisQualityTools() override = default;

  // Called once, when all instances exist: fills the lists of parameters and the names of presets.
  virtual void _Initialize() {}
  static void _SetParameterLists(const QORListValQORUnicodeString& classic,
                                 const QORListValQORUnicodeString& traced);
  // An empty name is taken from the message catalog.
  static void _SetPresetName(PresetID preset, const QORUnicodeString& name, RenderMode mode);

 private:
  RenderMode _renderMode;
};

// Hands a support's quality to a wizard that measures it.
class QOR_EXPORT VisPerfoWizardQualityConnector {
 public:
  void GetCurrentQuality(const QORSupport& support, VisQuality::RenderMode mode, VisQualityData& data) const;
};
