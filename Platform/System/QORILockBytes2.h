#pragma once

#include <vector>

#include "System/QORBaseUnknown.h"

class QORUnicodeString;

// Bytes that are read by position: a file, a block of memory, or what a host offers. One scene at a time is
// loaded from those of hosts: they may share a file position, and must not wait for a thread that loads or
// reads another.
class QOR_EXPORT QORILockBytes2 : public QORBaseUnknown {
  QORDeclareClass;

  struct Statistics {
    uint64_t size = 0;
  };

  // Reading starts with OpenAccess and ends with CloseAccess.
  virtual HRESULT OpenAccess(int = 0, int = 1, int = 0, int = 0) { return S_OK; }
  virtual HRESULT CloseAccess(int = 0) { return S_OK; }

  // Behind the end fewer bytes are read, or none; that is no failure.
  virtual HRESULT ReadAt(uint64_t offset, void* block, size_t size, size_t* bytesRead) = 0;
  // The only flag is 1: no name is wanted.
  virtual HRESULT Stat(Statistics* statistics, uint32_t flag = 1) = 0;
};

// A store over a file, or null when it can't be read. The file stays open as long as the store lives.
QOR_EXPORT QORILockBytes2* QORCreateFileLockBytes(const QORUnicodeString& path);
// Likewise, but whatever becomes of the name: a file that is replaced or deleted can still be read, without
// being kept open. What somebody cuts off it reads as zeros.
QOR_EXPORT QORILockBytes2* QORCreateMappedLockBytes(const QORUnicodeString& path);
// A store over a block of memory.
QOR_EXPORT QORILockBytes2* QORCreateMemoryLockBytes(std::vector<char> content);
// All bytes of a store, opened and closed around it.
QOR_EXPORT HRESULT QORReadLockBytes(QORILockBytes2& store, std::vector<char>& content);
