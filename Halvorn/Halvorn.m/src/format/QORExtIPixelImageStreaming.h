#pragma once

#include "Image/QORIPixelImageStreaming.h"

class QORPixelImage;

// The record of a pixel image in a tessellated-geometry stream: its pixels as they are, or as PNG or JPEG.
// What is damaged yields an invalid image, and reading goes on behind it.
class QORExtIPixelImageStreaming : public QORIPixelImageStreaming {
  QORDeclareClass;

  HRESULT StreamPixelImage(QORStreamer& streamer, int mode) override;
  HRESULT StreamPixelImageDefault(QORStreamer& streamer) override { return StreamPixelImage(streamer, 0); }
  HRESULT UnstreamPixelImage(QORStreamer& streamer) override;
  HRESULT GetStreamedPixelImageKind(QORStreamer& streamer, int& kind) override;

 private:
  // Null when the extension stands alone.
  QORPixelImage* GetImage() const;
};

QORBaseUnknown* CreateBOAQORIPixelImageStreamingQORExtIPixelImageStreaming(QORBaseUnknown* image);
