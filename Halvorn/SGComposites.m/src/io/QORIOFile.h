#pragma once

#include "System/QORFiles.h"

class QORIOBuffer;

// A file that is written to its end and read from anywhere, of up to 4 GiB.
class QOR_EXPORT QORIOFile {
 public:
  QORIOFile() = default;
  QORIOFile(const QORIOFile&) = delete;
  QORIOFile& operator=(const QORIOFile&) = delete;
  ~QORIOFile() { Close(); }

  // Modes are those of QOROpenFile. Writing creates the directories that are missing.
  HRESULT Open(const QORUnicodeString& path, const char* mode);
  HRESULT Close();

  // The offset is where the data begins.
  HRESULT Append(const void* data, uint32_t size, uint32_t& offset);
  // Fails when there is nothing to read. Near the end fewer bytes come, and a 0 behind them.
  HRESULT Retrieve(void* destination, uint32_t size, uint32_t& read);
  HRESULT ReadAll(QORIOBuffer& buffer);
  HRESULT Seek(uint32_t offset);
  HRESULT Tell(uint32_t& position);
  HRESULT GetSize(uint32_t& size);
  HRESULT Flush();

 private:
  ZMOSysFileDescriptor _file;
};
