#pragma once

#include "System/QORExport.h"

class QORCommand;
class QORPixelImage;
class QORString;
class QORSupport;
struct QORVisRayTracingProperties;

// How an application switches a support to a ray tracer of its choice, and gets at the result.
class QOR_EXPORT QORVisRayTracingUtils {
 public:
  QORVisRayTracingUtils() = delete;

  // Null or an empty name switches it off.
  static void ActivateRayTracing(QORSupport& support, const char* factoryName);
  // The view mode doesn't count.
  static bool IsRayTracingActivated(const QORSupport& support);
  // Empty while there is no ray tracing of either kind.
  static void GetRayTracingFactoryName(const QORSupport& support, QORString& name);
  static bool IsRayTracerWorking(const QORSupport& support);
  // Whether the default ray tracer is installed; never in recorded sessions.
  static bool IsRayTracingViewModeAvailable();

  static const QORVisRayTracingProperties& GetRayTracingProperties(const QORSupport& support);
  static void SetRayTracingProperties(QORSupport& support, const QORVisRayTracingProperties& properties);
  // After the user's settings have changed.
  static void UpdateProperties(QORSupport& support);
  static void SetBatchPreviewMode(const QORSupport& support, unsigned width, unsigned height);
  static void UnsetBatchPreviewMode(const QORSupport& support);

  // The warning that comes before ray tracing starts; the choice is kept among the user's preferences.
  static void ActivateWarning(bool on);
  // Whether to go on.
  static bool ShowWarning(QORCommand* parent);

  // A copy of what was last drawn of a view, for the caller to release; null when there is nothing.
  static QORPixelImage* GeneratePictureFromCurrentResult(const QORSupport& support, unsigned view);
};
