/*
 * Writes a tree of storages and streams as a compound file with libgsf. IsStorable walks the whole
 * tree first, so one that breaks a limit is refused before anything reaches the stream.
 * SaveStorage then descends through the same tree, and the size of the output is the answer, or 0
 * on failure.
 */
#include <algorithm>
#include <gsf/gsf.h>
#include <memory>
#include <set>

#undef TRUE
#undef FALSE
#include "StorageFormats/QORStorageFormats.h"
#include "System/QORUnicodeString.h"

namespace {

// A directory entry holds 32 UTF-16 units, the last of them a zero.
constexpr int maxNameLength = 31;
constexpr size_t maxStreamSize = 0x7FFFFFFF;

struct Unref {
  void operator()(void* object) const { g_object_unref(object); }
};
template <class T>
using Handle = std::unique_ptr<T, Unref>;

// Whether Load would take the tree back.
bool IsStorable(const QORCompoundFile::Storage& storage, int depth, int& entries) {
  std::set<std::string> names;
  // Names must differ within one storage, streams and storages together, but may recur in another.
  // `entries` counts across the whole tree.
  const auto add = [&](const std::string& name) {
    // The length 5 is given so that the zero character counts as forbidden too.
    const bool valid = !name.empty() && name.find_first_of(std::string_view("/\\:!\0", 5)) == name.npos &&
                       g_utf8_validate(name.data(), static_cast<gssize>(name.size()), nullptr) &&
                       QORUnicodeString(name).GetLengthInChar() <= maxNameLength;
    return valid && names.insert(name).second && depth < QORCompoundFile::MaxDepth &&
           ++entries <= QORCompoundFile::MaxEntries;
  };
  return std::all_of(storage.streams.begin(), storage.streams.end(),
                     [&](const auto& stream) {
                       return add(stream.name) && stream.content.size() <= maxStreamSize;
                     }) &&
         std::all_of(storage.storages.begin(), storage.storages.end(), [&](const auto& child) {
           return add(child.name) && IsStorable(child, depth + 1, entries);
         });
}

// One stream must be closed before the next is opened, and a storage behind its content.
bool SaveStorage(const QORCompoundFile::Storage& storage, GsfOutfile* target) {
  for (const auto& stream : storage.streams) {
    // An empty stream gets no entry in the file.
    if (stream.content.empty()) continue;
    const Handle<GsfOutput> output(gsf_outfile_new_child(target, stream.name.c_str(), FALSE));
    const auto* bytes = reinterpret_cast<const guint8*>(stream.content.data());
    if (!output || !gsf_output_write(output.get(), stream.content.size(), bytes) ||
        !gsf_output_close(output.get()))
      return false;
  }
  for (const auto& child : storage.storages) {
    const Handle<GsfOutput> output(gsf_outfile_new_child(target, child.name.c_str(), TRUE));
    if (!output || !SaveStorage(child, GSF_OUTFILE(output.get())) || !gsf_output_close(output.get()))
      return false;
  }
  return true;
}

}  // namespace

size_t QORSaveCompoundFile(const QORCompoundFile::Storage& root, FILE* stream) {
  int entries = 0;
  if (!IsStorable(root, 0, entries)) return 0;
  // TRUE leaves the stream open for the caller to close.
  const Handle<GsfOutput> sink(gsf_output_stdio_new_FILE("", stream, TRUE));
  const Handle<GsfOutfile> file(sink ? gsf_outfile_msole_new(sink.get()) : nullptr);
  // Closing writes the directory and allocation tables, so it must follow the content and succeed.
  const bool isSaved = file && SaveStorage(root, file.get()) && gsf_output_close(GSF_OUTPUT(file.get()));
  return isSaved && !std::ferror(stream) ? static_cast<size_t>(gsf_output_size(sink.get())) : 0;
}
