#pragma once

#include "format/QORProtocolDmuStream.h"

class QORSurfacicRep;

// The record of a surfacic rep: its settings; all its primitives as those of a custom rep, so that edges find
// their faces; the list that each belongs to, and the sags of the levels; the shared buffer; the materials of
// faces; the groups.
class SurfacicRepForm : public QORProtocolDmuStream {
 public:
  const char* GetExtendedClass() const override;
  void Stream(QORStreamer& streamer) override;
  void UnStream(QORStreamer& streamer, void** object) const override;

 private:
  static void WriteMaterials(QORStreamer& streamer, const QORSurfacicRep& rep);
  static void ReadMaterials(QORStreamer& streamer, QORSurfacicRep& rep);
};

// That of a single wire, which ends after the lists.
class MonoWireRepForm : public QORProtocolDmuStream {
 public:
  const char* GetExtendedClass() const override;
  void Stream(QORStreamer& streamer) override;
  void UnStream(QORStreamer& streamer, void** object) const override;
};
