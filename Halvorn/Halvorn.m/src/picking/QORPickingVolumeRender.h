#pragma once

#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"

class QORSurfacicRep;

// Also finds the volumes of surfacic reps: each one that a hit face encloses gets a path like that of its
// best face, with the number of the volume. Its dimension is set to 3, which reads as a point through a
// filter.
class QOR_EXPORT QORPickingVolumeRender : public QORPickingRender {
  QORDeclareClass;

 public:
  using QORPickingRender::QORPickingRender;
  QORPickingVolumeRender(const QORPickingVolumeRender&) = delete;

  using QORPickingRender::DrawRepresentation;
  int DrawRepresentation(QORRep& rep, int mode, void*& data) override;
  int EndDrawRepresentation(QORRep& rep, void*& data) override;
  using QORPickingRender::AddPickPath;
  void AddPickPath() override;

 private:
  void AddVolumes(QORSurfacicRep& rep);

  bool _hasVolumes = false;   // the rep under visit
  QORPickPathList _faceHits;  // copies of those in that rep
};
