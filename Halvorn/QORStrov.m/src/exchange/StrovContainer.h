#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "System/QORExport.h"
#include "System/QORSysTypes.h"

class QORUnicodeString;

// The two forms in which a manifest and its blocks are stored, for scenes and for single items alike.
//
// A zip package holds "manifest.json" and an entry for each block. A stream holds the 32-bit length of the
// manifest, the manifest with a zero behind each byte, and the blocks in their order, each from a multiple of
// 4; only the manifest knows their lengths. A file that can't be written whole stays as it was.

inline constexpr char StrovManifestName[] = "manifest.json";

constexpr uint64_t StrovPadded(uint64_t size) {
  return (size + 3) & ~uint64_t{3};
}

// A block without data lies elsewhere, and takes no room.
struct StrovBlock {
  std::string name;
  const void* data = nullptr;
  uint64_t size = 0;
};

// Refuses names that would lead out of the archive.
QOR_EXPORT HRESULT WriteStrovPackage(const QORUnicodeString& path, std::string_view manifest,
                                     std::span<const StrovBlock> blocks);
QOR_EXPORT HRESULT WriteStrovStreamFile(const QORUnicodeString& path, std::string_view manifest,
                                        std::span<const StrovBlock> blocks);
// The caller frees the stream with `::operator delete`. There is none without a manifest, nor from 4 GiB on.
QOR_EXPORT HRESULT BuildStrovStreamBuffer(std::string_view manifest, std::span<const StrovBlock> blocks,
                                          char*& stream, uint64_t& size);
