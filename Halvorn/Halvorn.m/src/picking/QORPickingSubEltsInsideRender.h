#pragma once

#include "picking/QORSubEltsSelection.h"

enum QORPickingSubEltsInsideMode : int {
  QORSubEltsInsideAll = 0,
  QORSubEltsInsideMarkHidden = 1  // paths tell by IsHidden whether the window shows something of them
};

// Selects the sub-elements that lie wholly inside the window.
class QOR_EXPORT QORPickingSubEltsInsideRender : public QORSubEltsSelection<QORPickingInsideRender> {
  QORDeclareClass;

  // The middle of the window and half its size.
  QORPickingSubEltsInsideRender(const QORSupport& support, float x, float y, float dx, float dy,
                                QORPickPathList& hits, QORPickingSubEltsInsideMode mode)
      : QORSubEltsSelection(support, x, y, dx, dy, hits, mode == QORSubEltsInsideMarkHidden) {}

 private:
  void KeepVisible(int first, const std::vector<bool>& isSeen) override;
};
