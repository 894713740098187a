#pragma once

#include "System/QORExport.h"

class QOR3x3Matrix;
class QOR4x4Matrix;
class QORViewpoint;
class QORViewport;

// A view in the frame of something that it shows, as raw copies.
struct QOR_EXPORT QORMovedView {
  QORMovedView() = default;
  QORMovedView(const QORMovedView&) = delete;
  QORMovedView& operator=(const QORMovedView&) = delete;
  ~QORMovedView();
  // From the frame of the source into one that the first matrix places in space, and the second one on a
  // sheet. False without a viewport.
  bool Move(QORViewpoint& sourceViewpoint, QORViewport* sourceViewport, const QOR4x4Matrix& inSpace,
            const QOR3x3Matrix& onSheet);

  QORViewpoint* viewpoint = nullptr;
  QORViewport* viewport = nullptr;
};
