#pragma once

#include "picking/QORPickingSelectionRender.h"

// Selects the reps that lie wholly outside the window: something of them is shown, and nothing of that inside
// the window or on its border. An element that can't be picked keeps its rep from being selected.
class QOR_EXPORT QORPickingOutsideRender : public QORPickingSelectionRender {
  QORDeclareClass;

  // The middle of the window and half its size.
  QORPickingOutsideRender(const QORSupport& support, float x, float y, float dx, float dy,
                          QORPickPathList& hits)
      : QORPickingSelectionRender(support, x, y, dx, dy, hits, {.wanted = Outside, .vetoing = Inside}) {}
};
