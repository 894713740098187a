/*
 * Writes URIs for ranges of files and takes them apart again, dividing path from range at the last
 * "/".
 */
#include "io/QORResourceUri.h"

#include <charconv>
#include <string>
#include <string_view>

namespace {

// The whole text must be a number: empty text, "12a" and values beyond 64 bits fail.
bool ReadNumber(std::string_view text, uint64_t& number) {
  const char* const end = text.data() + text.size();
  const auto [last, error] = std::from_chars(text.data(), end, number);
  return error == std::errc() && last == end;
}

}  // namespace

QORUnicodeString CreateUri(const QORUnicodeString& prefix, const QORUnicodeString& path, uint64_t offset,
                           uint64_t size) {
  QORUnicodeString uri = prefix + path + "/";
  // Path "a.bin" with 16 and 32 ends in "a.bin/16:32"; with size 0 the offset is dropped too.
  if (size > 0) uri += QORUnicodeString(std::to_string(offset) + ":" + std::to_string(size));
  return uri;
}

QORUnicodeString CreateUri(const QORUnicodeString& prefix, const QORUnicodeString& directory,
                           const QORUnicodeString& file, uint64_t offset, uint64_t size) {
  const std::string_view folder = directory.ConvertToChar();
  // An empty directory gets no separator, which would make the file's path a rooted one.
  const bool isOpen = !folder.empty() && folder.back() != '\\' && folder.back() != '/';
  return CreateUri(prefix, directory + (isOpen ? "\\" : "") + file, offset, size);
}

QORResourceUri::QORResourceUri(const QORUnicodeString& uri, const QORUnicodeString& prefix) {
  std::string_view rest = uri.ConvertToChar();
  // The prefix is cut off by length, without comparing it.
  rest.remove_prefix(std::min<size_t>(prefix.GetLengthInByte(), rest.size()));
  path = QORUnicodeString(rest);
  // A path may hold any number of "/": only what looks like the range behind the last one is taken for it.
  const size_t slash = rest.rfind('/');
  if (slash == rest.npos) return;
  const std::string_view range = rest.substr(slash + 1);
  const size_t colon = range.find(':');
  if (range.empty() || (colon != range.npos && ReadNumber(range.substr(0, colon), offset) &&
                        ReadNumber(range.substr(colon + 1), size))) {
    path = QORUnicodeString(rest.substr(0, slash));
  } else {
    // In "a/5:x" the offset was already read as 5 before the size failed, so both are reset.
    offset = size = 0;
  }
}
