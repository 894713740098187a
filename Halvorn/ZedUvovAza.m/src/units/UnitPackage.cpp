/*
 * Turns the binaries of a unit document into container blocks and hands them, with the JSON text,
 * to the container's writers for a package, a file or a buffer in memory.
 */
#include "units/UnitPackage.h"

#include "exchange/StrovContainer.h"

namespace vis::unit {
namespace {

// Keeps the order of the binaries; an empty list gives no blocks.
std::vector<StrovBlock> BlocksOf(const std::vector<BinaryBuffer>& binaries) {
  std::vector<StrovBlock> blocks;
  for (const BinaryBuffer& binary : binaries) blocks.push_back({binary.name, binary.data, binary.size});
  return blocks;
}

}  // namespace

HRESULT WriteStrovZipPackage(const QORUnicodeString& path, const SerializedData& data) {
  return WriteStrovPackage(path, data.json.ConvertToChar(), BlocksOf(data.binaries));
}

void BuildStrovStreamBuffer(const QORUnicodeString& json, const std::vector<BinaryBuffer>& binaries,
                            char*& stream, uint32_t& size) {
  // The container counts in 64 bits, the caller in 32. The leading :: below names the container's
  // function, not this one.
  uint64_t built;
  ::BuildStrovStreamBuffer(json.ConvertToChar(), BlocksOf(binaries), stream, built);
  size = static_cast<uint32_t>(built);
}

HRESULT WriteStrovStreamToFile(const SerializedData& data, const QORUnicodeString& path,
                               const FileExportMode& mode) {
  // Any mode but ZipPackage ends in a stream file.
  if (mode == FileExportMode::ZipPackage) return WriteStrovZipPackage(path, data);
  return WriteStrovStreamFile(path, data.json.ConvertToChar(), BlocksOf(data.binaries));
}

}  // namespace vis::unit
