#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

// A reader of files, and small files of its kind that the library writes. Where a file has checksums, is
// packed or encrypted, its seeds are not, and `read` does that: else no changed byte would come past it.
struct Reader {
  const char* name;
  std::vector<std::string> (*write)();
  bool (*read)(std::string_view bytes);  // whether they are accepted
};

// A table of readers. A new one is a line in a table of any source in this folder.
struct Readers {
  Readers(std::initializer_list<Reader> lines) { GetAll().insert(GetAll().end(), lines); }
  static std::vector<Reader>& GetAll() {
    static std::vector<Reader> all;
    return all;
  }
};
