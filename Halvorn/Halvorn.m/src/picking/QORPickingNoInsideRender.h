#pragma once

#include "picking/QORPickingSelectionRender.h"

// Selects the reps that don't lie wholly inside the window: something of them is shown outside it.
class QOR_EXPORT QORPickingNoInsideRender : public QORPickingSelectionRender {
  QORDeclareClass;

  // The middle of the window and half its size.
  QORPickingNoInsideRender(const QORSupport& support, float x, float y, float dx, float dy,
                           QORPickPathList& hits)
      : QORPickingSelectionRender(support, x, y, dx, dy, hits, {.wanted = Outside}) {}
};
