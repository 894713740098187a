#pragma once

#include "System/QORUnicodeString.h"
#include "io/QORIOBuffer.h"

// Serves the URIs of one protocol for the IO manager, which never calls two handlers at once. While one waits
// for a server, all other storage of the manager waits, too: what is slow is better fetched by QORIOJobs of
// the host's own, which run side by side. A new protocol is a class that derives from it and is registered
// with the manager.
//
// Saving and loading get URIs with more than a name: PROTOCOL://PATH/OFFSET:SIZE, which QORResourceUri takes
// apart. Without offset and size, though maybe with the last slash, everything is meant. Readers also ask for
// more than there is: near the end fewer bytes are right.
class QOR_EXPORT QORIOProtocolHandler : public QORSGComposite {
 public:
  using BufferPtr = QORCompositeTPtr<QORIOBuffer>;

  static constexpr QORTraitRawInfo Trait() {
    return {"3882BC9D-3FAC-4599-B9A4-5B64A18F021B", QORTraitRawInfo::Unplaced};
  }

  // Both answer the URI of the bytes that were written, or "error://".
  virtual QORUnicodeString Save(BufferPtr buffer, const QORUnicodeString& uri) = 0;
  virtual QORUnicodeString Append(BufferPtr buffer, const QORUnicodeString& uri) = 0;
  // An empty buffer when that fails.
  virtual BufferPtr Load(const QORUnicodeString& uri) = 0;
  // With "://".
  virtual QORUnicodeString ProtocolPrefix() = 0;
};
