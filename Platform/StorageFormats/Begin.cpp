#include <gsf/gsf-utils.h>
#include <libxml/parser.h>

#undef TRUE
#undef FALSE
#include "StorageFormats/QORStorageFormats.h"

namespace {

// Never shut down: other libraries may use them.
bool Begin() {
  gsf_init();
  xmlInitParser();
  // The first file makes classes under locks, which a child that is forked meanwhile would find closed for
  // ever.
  char block[1 << 14];
  if (FILE* const stream = fmemopen(block, sizeof block, "w")) {
    QORCompoundFile::Storage root;
    root.streams.push_back({"first", {"", 1}});
    QORSaveCompoundFile(root, stream);
    fclose(stream);
  }
  return true;
}

}  // namespace

extern "C" QOR_EXPORT void QORBeginLibrary() {
  static const bool isReady = Begin();
  static_cast<void>(isReady);
}
