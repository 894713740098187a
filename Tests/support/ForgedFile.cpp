/*
 * Changes the streams of a compound file in memory and saves it again with a checksum that fits.
 * Forge loads the file, walks its storages and lets the caller edit the streams one by one, then
 * leaves the checksum and the writing to SaveForged. Both answer with an empty string on failure.
 */
#include "support/ForgedFile.h"

#include <cstdlib>
#include <deque>

#include "format/QmvChecksum.h"

std::string SaveForged(QORCompoundFile& file) {
  // Computed after the edits and before the checksum's own stream is set. A file without that
  // stream is saved without one.
  const uint64_t sum = QmvChecksum::Compute(file.GetRoot());
  if (auto* const stream = file.GetRoot().FindStream(QmvChecksum::StreamName))
    stream->content = {reinterpret_cast<const char*>(&sum), sizeof sum};
  char* bytes;
  size_t size;
  if (FAILED(file.Save(bytes, size))) return {};
  const std::string result(bytes, size);
  std::free(bytes);
  return result;
}

std::string Forge(const std::string& file,
                  const std::function<void(const std::string& path, std::string& bytes)>& change) {
  QORCompoundFile forged;
  if (FAILED(forged.Load(std::span(file)))) return {};
  // A deque leaves its elements in place when it grows at the end, so the bytes of earlier streams
  // stay where they are until the file is saved.
  std::deque<std::string> contents;
  const auto visit = [&](const auto& self, QORCompoundFile::Storage& storage,
                         const std::string& path) -> void {
    for (auto& stream : storage.streams) {
      std::string& bytes = contents.emplace_back(stream.content.begin(), stream.content.end());
      // The root's checksum stream comes by here too, but SaveForged overwrites what is done to
      // it.
      change(path + stream.name, bytes);
      stream.content = bytes;
    }
    for (auto& child : storage.storages) self(self, child, path + child.name + "/");
  };
  visit(visit, forged.GetRoot(), "");
  return SaveForged(forged);
}
