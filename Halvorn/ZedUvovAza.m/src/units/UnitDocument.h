#pragma once

#include <vector>

#include "System/QORExport.h"
#include "units/UnitJSON.h"

// The outer form of a unit document: its text, and the blocks that go with it. For the library's own use.
namespace vis::unit {

// Names the entries that have no name after their position, passing over names that are taken, and appends a
// buffer for each entry that doesn't lie outside.
QOR_EXPORT void AssignBinaryNames(SerializedData& data, std::vector<Binary>& binaries);
// Prints the document where ZEDUVOVAZA_DEBUG_JSON_STREAM is set.
QOR_EXPORT void DumpDebugJson(const Json& root);
// Adds header and binaries to the sections, replaces the data's text and appends the blocks. A text that
// isn't UTF-8 raises the JSON library's exception and leaves the data as it was.
QOR_EXPORT void PrintDocument(const Header& header, Json sections, std::vector<Binary> binaries,
                              SerializedData& data);

// Copying and printing a value recurse, so a deeper document could overflow the stack.
inline constexpr int MaxDocumentDepth = 512;
// Raises the JSON library's parse error.
QOR_EXPORT Json ParseDocument(const SerializedData& data);
QOR_EXPORT bool HasArrayMember(const Json& object, const char* key);
// Gives each entry the address and the true length of its bytes, or leaves it without. The handler may be
// null.
QOR_EXPORT void ResolveBinaries(std::vector<Binary>& binaries, const std::vector<BinaryBuffer>& buffers,
                                CallbackHandler* handler);

}  // namespace vis::unit
