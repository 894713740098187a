/*
 * Looks up texts by catalog name and key in files that are parsed on first use and then kept in
 * memory. Both public lookups meet in BuildResource, which takes the parsed map from GetCatalog
 * and searches it; BuildMessage only puts the default in place beforehand. A catalog that can't be
 * found or read stays as an empty map, so its keys are simply missing and the file isn't tried
 * again for that path.
 */
#include "System/QORCatalogs.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "System/QORFiles.h"
#include "System/QORGetEnv.h"

namespace {

using Catalog = std::map<std::string, QORUnicodeString, std::less<>>;

// Names come from documents and become file names.
bool IsValidName(std::string_view name) {
  // Dots and slashes are refused, so a name can't lead out of the directories that are searched.
  return !name.empty() && std::ranges::all_of(name, [](char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_' || c == '-';
  });
}

Catalog ReadCatalog(const QORUnicodeString& path) {
  Catalog catalog;
  std::vector<char> content;
  if (path.IsEmpty() || QORReadFile(path, content) < 0) return catalog;
  std::string_view text(content.data(), content.size());
  while (!text.empty()) {
    // The last line may lack its line feed: find then gives npos, and the minimum is the rest of
    // the text.
    const size_t end = std::min(text.find('\n'), text.size());
    std::string_view line = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    if (line.ends_with('\r')) line.remove_suffix(1);
    const size_t sign = line.find('=');
    if (sign != std::string_view::npos) {
      // The first of several equal keys wins. Only the first "=" separates: "a=b=c" gives the key
      // "a" and the value "b=c".
      catalog.try_emplace(std::string(line.substr(0, sign)), line.substr(sign + 1));
    }
  }
  return catalog;
}

// Each catalog is read once for each value of the path.
const Catalog& GetCatalog(const QORString& name) {
  static constinit std::mutex mutex;
  // Never destroyed, and map nodes don't move, so the references handed out stay valid without the
  // lock.
  static auto& catalogs = *new std::map<std::pair<std::string, std::string>, Catalog>;
  const char* const directories = QORGetEnv("QORGraphicPath");
  const std::lock_guard lock(mutex);
  const auto [found, isNew] = catalogs.try_emplace({directories ? directories : "", name.CastToCharPtr()});
  // The thread that inserted the entry fills it under the same lock, so no other thread sees a
  // catalog that is half read.
  if (isNew && directories && IsValidName(name.CastToCharPtr())) {
    found->second = ReadCatalog(QORFindPath(QORUnicodeString(name + ".rsc"), directories));
  }
  return found->second;
}

}  // namespace

QORUnicodeString QORMsgCatalog::BuildMessage(const QORString& catalog, const QORString& key,
                                             const QORUnicodeString& defaultText) {
  QORUnicodeString text = defaultText;
  QORRscCatalog::BuildResource(catalog, key, text);
  return text;
}

int QORRscCatalog::BuildResource(const QORString& catalog, const QORString& key, QORUnicodeString& value,
                                 void*, int, const char*) {
  const Catalog& texts = GetCatalog(catalog);
  const auto found = texts.find(std::string_view(key.CastToCharPtr()));
  if (found == texts.end()) return 0;
  value = found->second;
  return 1;
}
