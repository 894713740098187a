#pragma once

#include "picking/QORPickingSelectionRender.h"

// Selects the reps that don't lie wholly outside the window: something of them is shown inside it, or touches
// its border. That takes an element; bounds alone select nothing. Of a triangle in space only the corners
// count: one that surrounds the window isn't selected.
class QOR_EXPORT QORPickingNoOutsideRender : public QORPickingSelectionRender {
  QORDeclareClass;

  // The middle of the window and half its size.
  QORPickingNoOutsideRender(const QORSupport& support, float x, float y, float dx, float dy,
                            QORPickPathList& hits)
      : QORPickingSelectionRender(support, x, y, dx, dy, hits,
                                  {.wanted = Inside, .trustsBounds = false, .mayIgnoreNoPickFlag = true}) {}
};
