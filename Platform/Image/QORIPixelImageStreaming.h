#pragma once

#include "System/QORBaseUnknown.h"

class QORStreamer;

// Writes and reads the stream record of the pixel image that it extends.
class QOR_EXPORT QORIPixelImageStreaming : public QORBaseUnknown {
  QORDeclareClass;

  // The mode is a QORStreamFormat.
  virtual HRESULT StreamPixelImage(QORStreamer& streamer, int mode) = 0;
  virtual HRESULT StreamPixelImageDefault(QORStreamer& streamer) = 0;
  virtual HRESULT UnstreamPixelImage(QORStreamer& streamer) = 0;
  // Reads the start of a record: 1 invalid, 2 run-length rows, 3 raw, 4 PNG, 5 JPEG.
  virtual HRESULT GetStreamedPixelImageKind(QORStreamer& streamer, int& kind) = 0;
};
