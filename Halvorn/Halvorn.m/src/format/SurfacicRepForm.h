#pragma once

#include "format/QORProtocolDmuStream.h"

class QORSurfacicRep;

// The record of a surfacic rep: all its primitives as those of a custom rep, so that edges find their faces;
// then the list that each belongs to; then the materials of faces.
class SurfacicRepForm : public QORProtocolDmuStream {
 public:
  const char* GetExtendedClass() const override;
  void Stream(QORStreamer& streamer) override;
  void UnStream(QORStreamer& streamer, void** object) const override;

 private:
  static void WriteMaterials(QORStreamer& streamer, const QORSurfacicRep& rep);
  static void ReadMaterials(QORStreamer& streamer, QORSurfacicRep& rep);
};
