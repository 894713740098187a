/*
 * Holds counted references to the faces of a volume and streams only the base data and the number
 * of faces. Stream, UnStream and Skip share one version limit and must agree on the layout.
 */
#include "primitives/QOR3DVolumeGP.h"

#include "base/QORSizeInBytes.h"
#include "primitives/QOR3DFaceGP.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR3DVolumeGP, QORGraphicPrimitive);

static constexpr int VolumeVersion = 210021710;
static constexpr unsigned char NoPrimitiveTag = 255;

QOR3DVolumeGP::~QOR3DVolumeGP() {
  // Gives back the reference that AppendFace took for each entry; a face appended twice is
  // released twice.
  for (int i = _faces.Size(); i-- > 0;) _faces[i]->Release();
}

int QOR3DVolumeGP::AppendFace(QOR3DFaceGP* face) {
  if (!face) return 0;
  _faces.AppendItem(face);
  face->AddRef();
  return 1;
}

unsigned QOR3DVolumeGP::GetSizeInBytes(int mode) const {
  return QORSizeInBytes(mode, sizeof(QOR3DVolumeGP), _faces.Size() * sizeof(void*), 0,
                        [this](int m) { return QORGraphicPrimitive::GetSizeInBytes(m); });
}

void QOR3DVolumeGP::Stream(QORStreamer& streamer, int writeTag) {
  const bool isKnown = streamer.GetCurrentVersion() >= VolumeVersion;
  // Older streams get the tag for no primitive and nothing more, so UnStream and Skip read nothing
  // there.
  if (writeTag) streamer.WriteUChar(isKnown ? Tag : NoPrimitiveTag);
  if (!isKnown) return;
  QORGraphicPrimitive::Stream(streamer, 0);
  streamer.WriteInt(_faces.Size());
}

// The list grows with the faces that really come, not by what the stream announces.
void QOR3DVolumeGP::UnStream(QORStreamer& streamer) {
  if (streamer.GetCurrentVersion() < VolumeVersion) return;
  QORGraphicPrimitive::UnStream(streamer);
  // Read only to move the stream past the number; no face is added here.
  int announced;
  streamer.ReadInt(announced);
}

void QOR3DVolumeGP::Skip(QORStreamer& streamer) {
  if (streamer.GetCurrentVersion() < VolumeVersion) return;
  QORGraphicPrimitive::Skip(streamer);
  int announced;
  streamer.ReadInt(announced);
}
