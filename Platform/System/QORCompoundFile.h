#pragma once

#include <deque>
#include <string>
#include <vector>

#include "System/QORSysTypes.h"

class QORILockBytes2;
class QORUnicodeString;

// A compound storage: storages and streams within storages, as in a file system, held in memory. Each has a
// name of at most 31 characters without "/", "\", ":" and "!", unique in its storage. An empty stream is not
// stored.
class QOR_EXPORT QORCompoundFile {
 public:
  struct Stream {
    std::string name;
    std::vector<char> content;
  };
  struct QOR_EXPORT Storage {
    std::string name;
    std::deque<Storage> storages;  // references stay valid while others are added
    std::deque<Stream> streams;

    // Null when there is none of this name.
    Storage* FindStorage(const char* storageName);
    Stream* FindStream(const char* streamName);
  };

  Storage& GetRoot() { return _root; }

  // A failure leaves the root empty. Damaged files and those with more than 8 levels or 1,000 names are
  // refused.
  HRESULT Load(const QORUnicodeString& path);
  HRESULT Load(QORILockBytes2& store);

  // A failure leaves the former file as it was.
  HRESULT Save(const QORUnicodeString& path) const;
  HRESULT Save(std::vector<char>& content) const;

 private:
  Storage _root;
};
