#pragma once

#include <functional>
#include <list>

#include "System/QORExport.h"

class QORSupport;
class QORViewer;
class QORVizViewer;

// Keeps a viewer drawing. Callbacks are asked before each deferred step, the newest first; one that answers
// false starts the picture anew. A callback may deactivate itself or others.
class QOR_EXPORT VisDrawServices {
 public:
  using Callback = std::function<bool(const QORViewer*)>;
  using Handle = std::list<Callback>::iterator;

  VisDrawServices() = delete;

  static Handle ActivateContinuousDraw(QORSupport& support, Callback callback);
  // Handle() when the host knows no support of the viewer.
  static Handle ActivateContinuousDraw(QORVizViewer* viewer, Callback callback);
  // A handle that stands for no callback of this support is ignored.
  static void DeactivateContinuousDraw(QORSupport& support, Handle handle);
  static void DeactivateContinuousDraw(QORVizViewer* viewer, Handle handle);
};
