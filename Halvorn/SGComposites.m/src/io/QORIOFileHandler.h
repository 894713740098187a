#pragma once

#include "io/QORIOProtocolHandler.h"

class QORIOManager;

// "file://" for files and parts of them.
class QOR_EXPORT QORIOFileHandler : public QORSGCompositeHost1<QORIOProtocolHandler, QORSGComposite> {
 public:
  explicit QORIOFileHandler(QORCompositeTWeakPtr<QORIOManager> manager) : _manager(manager) {}

  uint32_t GetSizeInBytes(int withObject) override { return withObject ? sizeof(*this) : 0; }

  // An existing file is replaced once all is written.
  QORUnicodeString Save(BufferPtr buffer, const QORUnicodeString& uri) override;
  QORUnicodeString Append(BufferPtr buffer, const QORUnicodeString& uri) override;
  BufferPtr Load(const QORUnicodeString& uri) override;
  QORUnicodeString ProtocolPrefix() override;

 private:
  QORCompositeTWeakPtr<QORIOManager> _manager;
};
