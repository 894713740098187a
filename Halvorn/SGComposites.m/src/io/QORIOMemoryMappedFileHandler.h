#pragma once

#include <unordered_map>

#include "System/QORMutex.h"
#include "io/QORIOMemoryMappedFile.h"
#include "io/QORIOProtocolHandler.h"

class QORIOManager;

// "mappedFile://" for data that this process puts aside and reads again: saving always appends. Without a
// path it goes to the rep cache, a file in the directory of the variable QORTemp that ends with the handler.
// Files begin empty: what was in them before is lost.
class QOR_EXPORT QORIOMemoryMappedFileHandler
    : public QORSGCompositeHost1<QORIOProtocolHandler, QORSGComposite> {
 public:
  explicit QORIOMemoryMappedFileHandler(QORCompositeTWeakPtr<QORIOManager> manager) : _manager(manager) {}

  uint32_t GetSizeInBytes(int withObject) override { return withObject ? sizeof(*this) : 0; }

  QORUnicodeString Save(BufferPtr buffer, const QORUnicodeString& uri) override;
  QORUnicodeString Append(BufferPtr buffer, const QORUnicodeString& uri) override;
  BufferPtr Load(const QORUnicodeString& uri) override;
  QORUnicodeString ProtocolPrefix() override;

 protected:
  ~QORIOMemoryMappedFileHandler() override;

 private:
  QORIOMemoryMappedFile* GetFile(const QORUnicodeString& path);
  const QORUnicodeString& GetCachePath();

  QORCompositeTWeakPtr<QORIOManager> _manager;
  QORMutex _mutex;
  std::unordered_map<QORUnicodeString, QORIOMemoryMappedFile> _files;  // by path
  QORUnicodeString _cachePath;                                         // empty until the cache is open
};
