/*
 * Rebuilds the tree from the raw bytes of a compound file. Read checks the header, then collects
 * the pages of the sector table, without which no chain can be followed, then those of the
 * directory and of the small sector table. The root entry leads to the small sectors, and the walk
 * through the directory comes last. Offsets taken from the file go through GetWord or GetPart,
 * which answer None or nothing for places outside, and limits on counts and sizes end each walk
 * even when links form a cycle.
 */
#include "System/QORCompoundFileReader.h"

#include <algorithm>
#include <cstring>

#include "System/QORUnicodeString.h"

namespace {

using Bytes = QORCompoundFileReader::Bytes;

namespace Header {
constexpr std::string_view Signature = "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1";
constexpr size_t Size = 512, Shifts = 30, TablePageCount = 44, FirstDirectorySector = 48,
                 SmallStreamLimit = 56, FirstSmallTableSector = 60, FirstListSector = 68, TablePages = 76;
}  // namespace Header

namespace Entry {
constexpr size_t Size = 128, NameSize = 64, Type = 66, Left = 68, Right = 72, Child = 76, FirstSector = 116,
                 StreamSize = 120;
constexpr char Storage = 1, Stream = 2, Root = 5;
}  // namespace Entry

constexpr uint32_t EndOfChain = 0xFFFFFFFE, None = 0xFFFFFFFF;
constexpr uint32_t SmallShift = 6, SmallStreamLimit = 4096;

// `None` outside of the bytes.
uint32_t GetWord(Bytes bytes, size_t offset) {
  uint32_t word = None;
  // Copied rather than cast, because the offset need not be aligned.
  if (offset + sizeof word <= bytes.size()) std::memcpy(&word, &bytes[offset], sizeof word);
  return word;
}

// Empty unless all of it is there.
Bytes GetPart(Bytes bytes, size_t offset, size_t size) {
  return offset + size <= bytes.size() ? bytes.subspan(offset, size) : Bytes();
}

// The same of what lies in pages.
Bytes GetPart(const std::vector<Bytes>& pages, uint32_t pageShift, size_t offset, size_t size) {
  // With pages of 512 bytes, directory entry 9 starts at offset 1152, which is byte 128 of page 2.
  // A part must not cross a page; words and entries don't, as their sizes divide that of a page.
  const size_t page = offset >> pageShift;
  return page < pages.size() ? GetPart(pages[page], offset - (page << pageShift), size) : Bytes();
}

std::string GetName(Bytes entry) {
  char16_t name[Entry::NameSize / 2 + 1] = {};
  // The mask keeps the low 16 bits, as the word also covers the bytes after the length, and makes
  // the length even. The array has one character more than an entry can hold, so the name always
  // ends with a zero.
  std::memcpy(name, entry.data(),
              std::min<size_t>(GetWord(entry, Entry::NameSize) & 0xFFFE, Entry::NameSize));
  QORUnicodeString text;
  text.BuildFromUCChar(name, static_cast<int>(std::char_traits<char16_t>::length(name)));
  return text.ConvertToChar();
}

}  // namespace

QORCompoundFileReader::QORCompoundFileReader(Bytes file, Fragments& fragments)
    : _file(file), _fragments(fragments), _bytesLeft(file.size()) {}

bool QORCompoundFileReader::Read(QORCompoundFile::Storage& root) {
  const uint32_t shifts = GetWord(_file, Header::Shifts), shift = shifts & 0xFFFF;
  // A file too short for the shifts yields None and fails here. The size test must precede the
  // signature, because first() requires that many bytes; it also guarantees the full header that
  // FindTable uses.
  if ((shift != 9 && shift != 12) || shifts >> 16 != SmallShift || _file.size() < size_t{1} << shift ||
      !std::ranges::equal(_file.first(Header::Signature.size()), Header::Signature) ||
      GetWord(_file, Header::SmallStreamLimit) != SmallStreamLimit)
    return false;
  // The header takes up one whole large sector, so sector 0 starts right after it.
  _large = {_file.subspan(size_t{1} << shift), shift, {}, shift};
  _small = {{}, SmallShift, {}, shift};
  // Room for all entries and the root: with sectors of 512 bytes, 1001 * 128 = 128128 bytes give
  // 250 full sectors and one more, 251.
  const size_t longestDirectory = 1 + ((QORCompoundFile::MaxEntries + 1) * Entry::Size >> shift);
  // FindTable must run first: FindPages follows chains through the table that it fills.
  if (!FindTable() ||
      !FindPages(GetWord(_file, Header::FirstDirectorySector), longestDirectory, _directory) ||
      !FindPages(GetWord(_file, Header::FirstSmallTableSector), _file.size() >> shift, _small.tablePages))
    return false;

  const Bytes entry = GetEntry(0);
  if (entry.empty() || entry[Entry::Type] != Entry::Root) return false;
  // The stream of the root entry holds the small sectors. They must be in place before
  // ReadChildren meets a small stream.
  const auto smallSectors =
      ReadChain(_large, GetWord(entry, Entry::FirstSector), GetWord(entry, Entry::StreamSize));
  if (!smallSectors) return false;
  _small.sectors = *smallSectors;
  return ReadChildren(entry, root, 0);
}

// Sectors.

uint32_t QORCompoundFileReader::Area::GetNext(uint32_t sector) const {
  // A sector outside the table has None as its successor.
  return GetWord(GetPart(tablePages, pageShift, sizeof sector * sector, sizeof sector), 0);
}

Bytes QORCompoundFileReader::GetLargeSector(uint32_t sector) const {
  return GetPart(_large.sectors, size_t{sector} << _large.shift, size_t{1} << _large.shift);
}

// The header lists the first pages of the table. Further lists end with the sector of the next one.
bool QORCompoundFileReader::FindTable() {
  const uint32_t count = GetWord(_file, Header::TablePageCount);
  // There can't be more table pages than sectors, which also bounds the loop below.
  if (count > _file.size() >> _large.shift) return false;
  Bytes list = _file.first(Header::Size).subspan(Header::TablePages);
  for (uint32_t nextList = GetWord(_file, Header::FirstListSector); _large.tablePages.size() < count;) {
    if (list.empty()) {
      const Bytes sector = GetLargeSector(nextList);
      if (sector.empty()) return false;
      // The last word of a list sector is the link: 512 bytes hold 127 page numbers and the next
      // list. The header has room for 109.
      list = sector.first(sector.size() - sizeof nextList);
      nextList = GetWord(sector, list.size());
    }
    if (_large.tablePages.emplace_back(GetLargeSector(GetWord(list, 0))).empty()) return false;
    list = list.subspan(sizeof(uint32_t));
  }
  return true;
}

bool QORCompoundFileReader::FindPages(uint32_t first, size_t maxCount, std::vector<Bytes>& pages) const {
  for (uint32_t sector = first; sector != EndOfChain; sector = _large.GetNext(sector)) {
    // The limit ends a chain that runs in a circle.
    if (pages.size() == maxCount || pages.emplace_back(GetLargeSector(sector)).empty()) return false;
  }
  return true;
}

std::optional<Bytes> QORCompoundFileReader::ReadChain(const Area& area, uint32_t first, size_t size) {
  if (size == 0) return Bytes();
  // Checked before anything is allocated, so a wrong size can't ask for more memory than the area
  // has bytes.
  if (size > area.sectors.size()) return {};
  const size_t sectorSize = size_t{1} << area.shift;
  size_t inOnePiece = sectorSize;
  // Counts how far the chain runs through adjacent sectors. For 1000 bytes in sectors of 512, one
  // step from sector 5 to 6 gives 1024, and the stream can be used in place without a copy.
  for (uint32_t sector = first; inOnePiece < size && area.GetNext(sector) == sector + 1; ++sector)
    inOnePiece += sectorSize;
  if (inOnePiece >= size) {
    const Bytes whole = GetPart(area.sectors, sectorSize * first, size);
    return whole.empty() ? std::nullopt : std::optional(whole);
  }

  // Left uninitialized, as the bytes are returned only when each part has been copied.
  char* const joined = _fragments.emplace_back(std::make_unique_for_overwrite<char[]>(size)).get();
  uint32_t sector = first;
  // The size bounds the loop, not the end of the chain: 1000 bytes take parts of 512 and 488. A
  // chain that ends too early leads to a sector outside the area and fails.
  for (size_t done = 0; done < size; done += sectorSize, sector = area.GetNext(sector)) {
    const Bytes part = GetPart(area.sectors, sectorSize * sector, std::min(sectorSize, size - done));
    if (part.empty()) return {};
    std::ranges::copy(part, joined + done);
  }
  return Bytes(joined, size);
}

// The directory. The children of a storage form a binary tree.

Bytes QORCompoundFileReader::GetEntry(uint32_t index) const {
  return GetPart(_directory, _large.shift, Entry::Size * index, Entry::Size);
}

bool QORCompoundFileReader::ReadChildren(Bytes parent, QORCompoundFile::Storage& storage, int depth) {
  // Siblings wait in a list instead of on the call stack, so a lopsided tree can't exhaust it.
  // Only nested storages recurse, and MaxDepth limits them.
  for (std::vector<uint32_t> pending{GetWord(parent, Entry::Child)}; !pending.empty();) {
    const uint32_t index = pending.back();
    pending.pop_back();
    if (index == None) continue;
    const Bytes entry = GetEntry(index);
    // The count runs over the whole file, so links that lead back to an earlier entry end in a
    // failure.
    if (entry.empty() || depth >= QORCompoundFile::MaxDepth || ++_entryCount > QORCompoundFile::MaxEntries ||
        !ReadEntry(entry, storage, depth))
      return false;
    // The left one is pushed last and so taken first: entry 5 with left 3 and right 8 gives 5, 3,
    // 8.
    pending.insert(pending.end(), {GetWord(entry, Entry::Right), GetWord(entry, Entry::Left)});
  }
  return true;
}

bool QORCompoundFileReader::ReadEntry(Bytes entry, QORCompoundFile::Storage& storage, int depth) {
  if (entry[Entry::Type] == Entry::Storage) {
    storage.storages.push_back({GetName(entry), {}, {}});
    return ReadChildren(entry, storage.storages.back(), depth + 1);
  }
  const size_t size = GetWord(entry, Entry::StreamSize);
  // The streams together may not claim more bytes than the file has, even if several name the same
  // sectors. This also limits what ReadChain copies for them.
  if (entry[Entry::Type] != Entry::Stream || size > std::min<size_t>(_bytesLeft, INT32_MAX)) return false;
  _bytesLeft -= size;
  // A stream of 4095 bytes lies in small sectors, one of 4096 in large ones.
  const auto content =
      ReadChain(size < SmallStreamLimit ? _small : _large, GetWord(entry, Entry::FirstSector), size);
  if (content) storage.streams.push_back({GetName(entry), *content});
  return content.has_value();
}
