#include "units/UnitExport.h"

#include "exchange/StrovContainer.h"

namespace vis::unit {

HRESULT WriteStrovStreamToFile(const SerializedData& data, const QORUnicodeString& path,
                               const FileExportMode& mode) {
  std::vector<StrovBlock> blocks;
  for (const BinaryBuffer& binary : data.binaries) blocks.push_back({binary.name, binary.data, binary.size});
  const auto write = mode == FileExportMode::ZipPackage ? WriteStrovPackage : WriteStrovStreamFile;
  return write(path, data.json.ConvertToChar(), blocks);
}

}  // namespace vis::unit
