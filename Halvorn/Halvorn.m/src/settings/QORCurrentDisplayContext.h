#pragma once

#include "base/HalvornToVisuFConnectTool.h"
#include "base/QORVizDisplayContext.h"

// The tables of the host's current viewer, or null.
inline QORVizDisplayContext* QORGetCurrentDisplayContext() {
  QORVizViewer* viewer = nullptr;
  QORVizDisplayContext* context = nullptr;
  if (!HalvornToVisuFConnectTool::QORVizViewer_GetCurrentViewer(viewer) || !viewer) return nullptr;
  return HalvornToVisuFConnectTool::GetDisplayContext(viewer, context) ? context : nullptr;
}
