#pragma once

#include "System/QORExport.h"

// Switches by which a host asks that renders check whether the viewpoints and viewports they are handed are
// 2D or 3D. The renders of this library always do. Each is on from the start when its environment variable,
// such as "QOR2DViewpointInitActivation", is set.
class QOR_EXPORT QORViewpointViewportInitActivation {
 public:
  QORViewpointViewportInitActivation() = delete;

  static bool Viewpoint2D();
  static void Viewpoint2D(bool on);
  static bool Viewpoint3D();
  static void Viewpoint3D(bool on);
  static bool Viewport2D();
  static void Viewport2D(bool on);
  static bool Viewport3D();
  static void Viewport3D(bool on);
};
