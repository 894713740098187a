/*
 * Writes and reads the outer form of a document. On the way out, binaries get their names before
 * the sections are printed, because the text refers to the blocks by name. On the way in, the raw
 * text is checked for depth before it is parsed, and the entries are then joined to their buffers
 * by name, or through the handler if they lie outside.
 */
#include "units/UnitDocument.h"

#include <iostream>
#include <map>
#include <nlohmann/json.hpp>
#include <set>
#include <string_view>

#include "System/QORGetEnv.h"

namespace vis::unit {
namespace {

// Counts brackets outside strings and leaves all other errors to the parser. Inside a string a
// backslash skips the next character, so an escaped quote doesn't end it. Bracket 513 of a nest
// raises the error.
void CheckDepth(std::string_view text) {
  // The JSON library's own number for a syntax error.
  constexpr int SyntaxError = 101;
  int64_t depth = 0;
  bool quoted = false;
  for (size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    if (c == '"')
      quoted = !quoted;
    else if (quoted)
      i += c == '\\';
    else if (c == ']' || c == '}')
      --depth;
    else if ((c == '[' || c == '{') && ++depth > MaxDocumentDepth)
      throw Json::parse_error::create(SyntaxError, i + 1, "syntax error - values are nested too deeply",
                                      nullptr);
  }
}

void ResolveExternal(Binary& binary, CallbackHandler& handler) {
  const BinaryBuffer buffer = handler.ResolveExternalBinary(binary.extUri);
  // Set before the check, so an entry that can't be resolved still has its name.
  binary.uri = binary.extUri;
  if (!buffer.data || !buffer.size) {
    std::cout << "Warning: Failed to resolve external binary with uri: " << binary.extUri << std::endl;
    return;
  }
  binary.data = buffer.data;
  binary.byteLength = buffer.size;
}

}  // namespace

void AssignBinaryNames(SerializedData& data, std::vector<Binary>& binaries) {
  std::set<std::string> taken;
  for (const BinaryBuffer& buffer : data.binaries) taken.insert(buffer.name);
  for (const Binary& binary : binaries) taken.insert(binary.uri);
  size_t number = 0;
  for (size_t i = 0; i < binaries.size(); ++i) {
    Binary& binary = binaries[i];
    if (!binary.extUri.empty()) continue;
    // Starts at the entry's position but never goes back. If entry 1 finds Binary_1 taken, it
    // becomes Binary_2, and an unnamed entry 2 starts at Binary_3.
    for (number = std::max(number, i); binary.uri.empty(); ++number)
      if (std::string name = "Binary_" + std::to_string(number); taken.insert(name).second) binary.uri = name;
    data.binaries.push_back({binary.uri, binary.data, binary.byteLength});
  }
}

void DumpDebugJson(const Json& root) {
  if (QORGetEnv("ZEDUVOVAZA_DEBUG_JSON_STREAM")) std::cout << root.dump(4) << std::endl;
}

void PrintDocument(const Header& header, Json sections, std::vector<Binary> binaries, SerializedData& data) {
  // Naming works on a copy of the buffers. The data is touched only after dump, which can throw,
  // has succeeded.
  SerializedData named{{}, data.binaries};
  AssignBinaryNames(named, binaries);
  sections["header"] = header;
  if (!binaries.empty()) sections["binaries"] = binaries;
  data.json = QORUnicodeString(sections.dump().c_str());
  data.binaries = std::move(named.binaries);
  DumpDebugJson(sections);
}

Json ParseDocument(const SerializedData& data) {
  const std::string_view text = data.json.ConvertToChar();
  CheckDepth(text);
  return Json::parse(text);
}

bool HasArrayMember(const Json& object, const char* key) {
  // On a value that isn't an object, find gives end, so the answer is false.
  const auto found = object.find(key);
  return found != object.end() && found->is_array();
}

void ResolveBinaries(std::vector<Binary>& binaries, const std::vector<BinaryBuffer>& buffers,
                     CallbackHandler* handler) {
  std::map<std::string_view, const BinaryBuffer*> byName;
  // Of several buffers with one name, emplace keeps the first.
  for (const BinaryBuffer& buffer : buffers) byName.emplace(buffer.name, &buffer);
  for (Binary& binary : binaries) {
    if (!binary.extUri.empty()) {
      if (handler) ResolveExternal(binary, *handler);
    } else if (binary.uri.empty()) {
      std::cout << "ERROR: Failed t resolve binary. Empty uri not allowed!" << std::endl;
    } else if (const auto found = byName.find(binary.uri); found != byName.end()) {
      binary.data = found->second->data;
      binary.byteLength = found->second->size;
    }
  }
}

}  // namespace vis::unit
