#pragma once

#include "System/QORSysTypes.h"
#include "System/QORUnicodeString.h"
#include "support/VisAppearance.h"

class QORString;
class QORSupport;
class QORVizViewer;
class VisMaterialApplication;

// Keeps view modes and appearances in the user's settings, for each type of window, and applies them to
// viewers. A viewer's support is asked of the host's connect tool; without one nothing happens. For the main
// thread.
class QOR_EXPORT VisViewModeServices {
 public:
  enum EViewModeType : int { CustomViewMode = 0, DefaultViewMode = 1 };

  VisViewModeServices() = delete;

  // The empty name stands for the support's type of window. Writers save the settings.
  static int ReadCustomViewModeFromSettings(const QORSupport& support, const QORUnicodeString& name = {});
  static void WriteCustomViewModeToSettings(int viewMode, const QORSupport& support,
                                            const QORUnicodeString& name = {});
  // The name is the appearance's alone: the view mode becomes that of the type of window.
  static void WriteCustomViewModeToSettings(int viewMode, const VisAppearance& appearance,
                                            const QORSupport& support, const QORUnicodeString& name = {});
  // Ray tracing is never a default.
  static int ReadDefaultViewModeFromSettings(const QORSupport& support, int otherwise);
  static void WriteDefaultViewModeToSettings(int viewMode, const QORSupport& support);
  static void WriteDefaultViewModeToSettings(int viewMode, const VisAppearance& appearance,
                                             const QORSupport& support);
  static void WriteDefaultAppearanceToSettings(const QORSupport& support);

  // The host hears of what these change.
  static void ApplyCustomViewMode(QORVizViewer* viewer);
  static void ApplyDefaultViewMode(QORVizViewer* viewer, int otherwise);
  static void ApplyDefaultAppearance(QORVizViewer* viewer);
  static void ActivateAppearance(QORVizViewer* viewer, const VisAppearance& appearance);
  static void RemoveAppearance(QORVizViewer* viewer);
  static void CopyViewModeAndAppearance(QORVizViewer* source, QORVizViewer* target);

  // Neither switches it on nor tells the host.
  static void SetAppearance(QORVizViewer* viewer, const VisAppearance& appearance);
  // E_FAIL, with the output filled, also while it is off.
  static HRESULT GetAppearance(QORVizViewer* viewer, VisAppearance& appearance);

  // With a reference for the caller; null when its material can't be made.
  static VisMaterialApplication* BuildMaterialApplication(const VisAppearance& appearance);

 private:
  static QORString _GetSettingsID(EViewModeType type, const QORSupport& support,
                                  const QORUnicodeString& name = {});
  static void _ReadAppearanceFromSettings(VisAppearance& appearance, const QORString& id);
  static void _WriteAppearanceToSettings(const VisAppearance& appearance, const QORString& id);
  static VisAppearance ReadAppearance(EViewModeType type, const QORSupport& support);
  static void _ApplyViewMode(QORVizViewer* viewer, int viewMode, const VisAppearance& appearance);
  static void _ApplyAppearance(QORVizViewer* viewer, const VisAppearance& appearance);
};
