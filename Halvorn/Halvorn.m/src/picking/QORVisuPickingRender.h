#pragma once

#include "picking/QORPickingRender.h"
#include "picking/VisGPUIDManager.h"

// Looks first for the window in the picture of identifiers that the render engine draws of main 3D views, see
// VisGPUIDManager. Only where that shows the background does the walk through the reps go on, for those that
// no engine draws; where it can't tell, all reps are visited. So it is until ActivateGPUPicking of the
// support's letter has been called.
class QOR_EXPORT QORVisuPickingRender : public QORPickingRender {
  QORDeclareClass;

  // The middle of the window and half its size.
  QORVisuPickingRender(const QORSupport& support, float x, float y, float dx, float dy,
                       QORPickPathList& hits);

  using QORPickingRender::BeginDraw;
  void BeginDraw(QORViewpoint& viewpoint) override;
  using QORPickingRender::DrawRepresentation;
  int DrawRepresentation(QORRep& rep, int mode, void*& data) override;
  int EndDrawRepresentation(QORRep& rep, void*& data) override;

 private:
  VisGPUIDManager::Result PickByIdentifiers(QORViewpoint& viewpoint);

  bool _visitsReps = true;
};
