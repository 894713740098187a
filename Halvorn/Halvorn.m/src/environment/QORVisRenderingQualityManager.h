#pragma once

#include "System/QORExport.h"

class QORSupport;
class QORVisHighlightRenderingData;
struct QORVisDynamicRenderingQualityData;

// Where a host chooses how its viewers render.
class QOR_EXPORT QORVisRenderingQualityManager {
 public:
  QORVisRenderingQualityManager() = delete;

  // What supports leave out while the view moves, unless they were told otherwise: as the user's settings
  // have it, or also fitted to the machine.
  static const QORVisDynamicRenderingQualityData& GetDefaultDynamicQuality(int customized);

  // The modes are those of the user's settings; an unknown one changes nothing.
  static void UpdateHighlightDataFromMode(unsigned mode, QORVisHighlightRenderingData& data);
  static void UpdatePreHighlightDataFromMode(unsigned mode, QORVisHighlightRenderingData& data);
  // Kind 0 is the highlight, 1 the prehighlight.
  static void SetHighlightRendering(QORSupport& support, int kind, const QORVisHighlightRenderingData& data);
};
