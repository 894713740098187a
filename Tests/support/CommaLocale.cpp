#include "support/CommaLocale.h"

#include <cstdlib>
#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/lsan_interface.h>
#endif
#include <stdexcept>
#include <string_view>

#include "support/TemporaryDirectory.h"

using namespace std::string_view_literals;

namespace {

// A compiled numeric category: decimal comma, groups of three parted by a point.
constexpr std::string_view kNumeric =
    "\x14\x11\x03\x20\x06\0\0\0\x20\0\0\0\x22\0\0\0\x24\0\0\0\x28\0\0\0\x2C\0\0\0\x30\0\0\0"
    ",\0.\0\x03\x03\0\0,\0\0\0.\0\0\0UTF-8\0"sv;

}  // namespace

CommaLocale::CommaLocale() : _former(uselocale(nullptr)) {
  const TemporaryDirectory directory;
  std::filesystem::create_directory(directory.Path("comma"));
  directory.Write("comma/LC_NUMERIC", std::string(kNumeric));
#ifdef __SANITIZE_ADDRESS__
  const __lsan::ScopedDisabler disabler;  // the C library loses its copy of LOCPATH
#endif
  setenv("LOCPATH", directory.Path().c_str(), 1);
  _comma = newlocale(LC_NUMERIC_MASK, "comma", duplocale(_former));
  unsetenv("LOCPATH");
  if (!_comma) throw std::runtime_error("no locale with a decimal comma");
  uselocale(_comma);
}

CommaLocale::~CommaLocale() {
  uselocale(_former);
  freelocale(_comma);
}
