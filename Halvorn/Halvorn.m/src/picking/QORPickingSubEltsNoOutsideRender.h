#pragma once

#include "picking/QORSubEltsSelection.h"

enum QORPickingSubEltsNoOutsideMode : int {
  QORSubEltsNoOutsideAll = 0,
  // Only those in space that others may hide, and don't. Clear parts hide, too.
  QORSubEltsNoOutsideVisible = 1
};

// Selects the sub-elements that don't lie wholly outside the window.
class QOR_EXPORT QORPickingSubEltsNoOutsideRender : public QORSubEltsSelection<QORPickingNoOutsideRender> {
  QORDeclareClass;

  // The middle of the window and half its size.
  QORPickingSubEltsNoOutsideRender(const QORSupport& support, float x, float y, float dx, float dy,
                                   QORPickPathList& hits, QORPickingSubEltsNoOutsideMode mode)
      : QORSubEltsSelection(support, x, y, dx, dy, hits, mode == QORSubEltsNoOutsideVisible) {}

 private:
  void KeepVisible(int first, const std::vector<bool>& isSeen) override;
};
