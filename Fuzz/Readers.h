#pragma once

#include <string>
#include <string_view>
#include <vector>

// A reader of files, and small files of its kind that the library writes. Where a file has checksums, its
// seeds do without, and `read` puts the right ones in: else no changed byte would come past them.
struct Reader {
  const char* name;
  std::vector<std::string> (*write)();
  bool (*read)(std::string_view bytes);  // whether they are accepted
};
extern const std::vector<Reader> Readers;
