#pragma once

#include <cstdint>
#include <vector>

#include "System/QORExport.h"
#include "units/UnitExport.h"

// A unit document in the two forms of exchange/StrovContainer.h.
namespace vis::unit {

QOR_EXPORT HRESULT WriteStrovZipPackage(const QORUnicodeString& path, const SerializedData& data);
// The caller frees the stream with `::operator delete`. There is none without a text, nor from 4 GiB on.
QOR_EXPORT void BuildStrovStreamBuffer(const QORUnicodeString& json,
                                       const std::vector<BinaryBuffer>& binaries, char*& stream,
                                       uint32_t& size);

}  // namespace vis::unit
