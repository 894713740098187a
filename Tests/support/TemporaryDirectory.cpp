/*
 * Creates a uniquely named directory below the system's temporary one, and deletes it with its
 * content on destruction.
 */
#include "support/TemporaryDirectory.h"

#include <cstdlib>
#include <stdexcept>

TemporaryDirectory::TemporaryDirectory() {
  std::string path = (std::filesystem::temp_directory_path() / "halvorn-test-XXXXXX").string();
  // mkdtemp writes the final name into the string itself, so _path is taken only afterwards.
  if (!mkdtemp(path.data())) throw std::runtime_error("no temporary directory");
  _path = path;
}

TemporaryDirectory::~TemporaryDirectory() {
  // With an error code a failed removal is ignored instead of throwing out of the destructor.
  std::error_code error;
  std::filesystem::remove_all(_path, error);
}
