#pragma once

#include <cstdint>

#include "System/QORUnicodeString.h"
#include "textures/IVisTexturePtr.h"

class QORPixelImage;

// A named block of a document. It doesn't own its bytes: those that an export hands out are the receiver's,
// who frees them with `::operator delete`; those that a host hands in stay the host's.
struct QORStrovBinaryBuffer {
  char* data = nullptr;
  uint64_t size = 0;
  QORUnicodeString name;
};

// An image that is about to be written.
struct QORStrovImageNotification {
  QORUnicodeString externalUri;  // set by the handler: the document refers to it instead of holding the bytes
  IVisTexturePtr texture;
  const QORPixelImage* pixelImage = nullptr;
  QORUnicodeString name;
  bool isJPEG = false;   // set by the handler: what lies at the external URI is one
  uint32_t uid = 0;      // of the content; filled before the second notification
  bool handled = false;  // set by the handler: it takes the image over, and no bytes are written
};

// An image that is being read.
struct QORStrovTextureNotification {
  QORUnicodeString uri;
  int32_t byteOffset = -1;
  int32_t byteLength = -1;
  bool keepAlpha = false;
  IVisTexturePtr texture;
};

// Lets a host keep images outside a document, and supply them again. Called on the thread that writes or
// reads.
class QOR_EXPORT QORIStrovHandler {
 public:
  virtual ~QORIStrovHandler() = default;

  virtual void OnTextureExport(QORStrovImageNotification&) {}
  // Tells of a texture that the document made.
  virtual void OnTextureLoaded(QORStrovTextureNotification&) {}
  // May put a texture into the notification, which is then used instead.
  virtual void OnTextureLoading(QORStrovTextureNotification&) {}
  // The name is an external URI. The handler fills in data and size, and keeps the data.
  virtual void OnExternalDataRequest(QORStrovBinaryBuffer&) {}
};
