#pragma once

#include "picking/QORPickingRender.h"

// Picks along the one path that an identifier stood for, with DrawPath.
class QOR_EXPORT QORGPUPickingRender : public QORPickingRender {
  QORDeclareClass;

 public:
  // The arguments of the base.
  QORGPUPickingRender(const QORSupport& support, float x, float y, float dx, float dy, QORPickPathList& hits);
  using QORPickingRender::BeginDraw;
  void BeginDraw(QORViewpoint& viewpoint) override;
};
