/*
 * Stores a manifest and its blocks in one of two layouts. WriteStrovPackage adds them one after
 * another to a zip archive, while BuildStrovStreamBuffer works out the whole size first, allocates
 * once and fills the buffer front to back. WriteStrovStreamFile puts that buffer into a file and
 * frees it. Blocks whose data is null are passed over in both.
 */
#include "exchange/StrovContainer.h"

#include <algorithm>
#include <cstring>

#include "System/QORFiles.h"
#include "System/QORMemoryGuard.h"
#include "System/QORSysZipFile.h"
#include "System/QORUnicodeString.h"

HRESULT WriteStrovPackage(const QORUnicodeString& path, std::string_view manifest,
                          std::span<const StrovBlock> blocks) {
  if (manifest.size() < 2) return E_FAIL;
  QORSysZipFile zip;
  if (const HRESULT result = zip.OpenZip(path, QORSysZipFile::Write); FAILED(result)) return result;
  if (FAILED(zip.AddBuffer(StrovManifestName, manifest.data(), manifest.size()))) return E_FAIL;
  for (const StrovBlock& block : blocks) {
    if (!block.data) continue;
    // A block under the manifest's own name would clash with the entry added above, so it fails
    // the package.
    if (block.name == StrovManifestName || FAILED(zip.AddBuffer(block.name.c_str(), block.data, block.size)))
      return E_FAIL;
  }
  return FAILED(zip.Close()) ? E_FAIL : S_OK;
}

HRESULT WriteStrovStreamFile(const QORUnicodeString& path, std::string_view manifest,
                             std::span<const StrovBlock> blocks) {
  char* stream;
  uint64_t size;
  if (FAILED(BuildStrovStreamBuffer(manifest, blocks, stream, size))) return E_FAIL;
  const int failure = QORReplaceFile(path, stream, size);
  ::operator delete(stream);
  return failure ? E_FAIL : S_OK;
}

HRESULT BuildStrovStreamBuffer(std::string_view manifest, std::span<const StrovBlock> blocks, char*& stream,
                               uint64_t& size) {
  stream = nullptr;
  size = 0;
  // Five characters take 4 + 10 = 14 bytes, padded to 16.
  const uint64_t textEnd = StrovPadded(sizeof(uint32_t) + 2 * manifest.size());
  uint64_t total = textEnd;
  // The cap keeps a huge size from wrapping round in the padding; capped, it still counts 2^32
  // bytes and fails the check below.
  for (const StrovBlock& block : blocks)
    if (block.data) total += StrovPadded(std::min<uint64_t>(block.size, UINT32_MAX));
  if (manifest.empty() || total > UINT32_MAX) return E_FAIL;
  stream = static_cast<char*>(QORMemoryGuard::Allocate(total));
  if (!stream) return E_FAIL;
  size = total;

  const auto length = static_cast<uint32_t>(2 * manifest.size());
  std::memcpy(stream, &length, sizeof length);
  char* text = stream + sizeof length;
  for (const char c : manifest) *text++ = c, *text++ = 0;
  std::fill(text, stream + textEnd, 0);

  char* next = stream + textEnd;
  for (const StrovBlock& block : blocks) {
    if (!block.data) continue;
    next = std::copy_n(static_cast<const char*>(block.data), block.size, next);
    next = std::fill_n(next, StrovPadded(block.size) - block.size, 0);
  }
  return S_OK;
}
