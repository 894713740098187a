#pragma once

#include <optional>
#include <vector>

#include "System/QORCompoundFile.h"

// Finds the tree in the bytes of a compound file, which may be damaged or forged: chains may be cycles, and
// sizes anything. The library that writes these files is not made for that: it recurses and allocates as the
// file says, and tells its doubts to the log of the whole process.
class QORCompoundFileReader {
 public:
  using Bytes = std::span<const char>;
  using Fragments = std::deque<std::unique_ptr<char[]>>;

  // Streams refer to the file; those that don't lie in one piece there are put together in `fragments`.
  QORCompoundFileReader(Bytes file, Fragments& fragments);

  bool Read(QORCompoundFile::Storage& root);

 private:
  // Sectors of one size, and the table that names the successor of each. The table itself lies in pages.
  struct Area {
    uint32_t GetNext(uint32_t sector) const;

    Bytes sectors;
    uint32_t shift = 0;
    std::vector<Bytes> tablePages;
    uint32_t pageShift = 0;
  };

  // Empty when it is not in the file.
  Bytes GetLargeSector(uint32_t sector) const;
  bool FindTable();
  // The large sectors of a chain; false when it doesn't end after so many.
  bool FindPages(uint32_t first, size_t maxCount, std::vector<Bytes>& pages) const;
  std::optional<Bytes> ReadChain(const Area& area, uint32_t first, size_t size);

  Bytes GetEntry(uint32_t index) const;
  bool ReadChildren(Bytes parent, QORCompoundFile::Storage& storage, int depth);
  bool ReadEntry(Bytes entry, QORCompoundFile::Storage& storage, int depth);

  const Bytes _file;
  Fragments& _fragments;
  Area _large, _small;  // the small sectors lie in a stream of large ones
  std::vector<Bytes> _directory;
  size_t _bytesLeft;  // for the streams that are still to come
  int _entryCount = 0;
};
