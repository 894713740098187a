#include "geometry/QORBoundingElement.h"

#include "stream/QORStreamer.h"

QORImplementClass(QORBoundingElement, QORVizBaseIUnknown);

void QORBoundingElement::Stream(QORStreamer& streamer, int) {
  streamer.WriteInt(_kind);
  streamer.WriteInt(_validity);
}

void QORBoundingElement::UnStream(QORStreamer& streamer) {
  int kind, validity;
  streamer.ReadInt(kind);
  streamer.ReadInt(validity);
  _kind = kind & 7;
  _validity = validity & 3;
}
