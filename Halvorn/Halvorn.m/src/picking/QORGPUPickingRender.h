#pragma once

#include "picking/QORPickingRender.h"

// Picks along the one path that an identifier stood for: BeginDraw, the top rep's DrawPath, EndDraw.
class QOR_EXPORT QORGPUPickingRender : public QORPickingRender {
  QORDeclareClass;

 public:
  using QORPickingRender::BeginDraw;
  using QORPickingRender::QORPickingRender;
  void BeginDraw(QORViewpoint& viewpoint) override;
};
