#pragma once

#include <deque>
#include <memory>
#include <span>
#include <string>

#include "System/QORSysTypes.h"

class QORILockBytes2;
class QORUnicodeString;

// A compound storage: storages and streams within storages, as in a file system, held in memory. Each has a
// name of at most 31 characters without "/", "\", ":" and "!", unique in its storage. An empty stream is not
// stored. Streams may be large, so the tree only refers to their bytes: they belong to this file after Load,
// and to whoever fills the tree before Save.
class QOR_EXPORT QORCompoundFile {
 public:
  struct Stream {
    std::string name;
    std::span<const char> content;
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

  // A failure leaves the root empty. Damaged files and those with more levels or names are refused.
  static constexpr int MaxDepth = 8, MaxEntries = 1000;
  HRESULT Load(const QORUnicodeString& path);
  static constexpr HRESULT NoAccess = E_UNEXPECTED;  // for a store that can't be opened or read
  HRESULT Load(QORILockBytes2& store);
  // Uses the bytes in place.
  HRESULT Load(std::span<const char> file);

  // A failure leaves the former file as it was.
  HRESULT Save(const QORUnicodeString& path) const;
  // Into a new block, to be freed.
  HRESULT Save(char*& file, size_t& size) const;

 private:
  Storage _root;
  std::unique_ptr<char[]> _bytes;                  // the loaded file
  std::deque<std::unique_ptr<char[]>> _fragments;  // streams that don't lie in one piece there
};
