#include "System/QORSysHost.h"

#include <cstdio>
#include <cstring>
#include <memory>
#include <string_view>
#include <unistd.h>

#include "System/QORGetEnv.h"

namespace {

using File = std::unique_ptr<FILE, decltype([](FILE* file) { std::fclose(file); })>;

struct LanguageCodePage {
  std::string_view language;
  int codePage;
};

// A language with its country comes before the language alone.
constexpr LanguageCodePage kCodePages[] = {
    {"ja", 932},  {"zh_TW", 950}, {"zh_HK", 950}, {"zh_MO", 950}, {"zh", 936},  {"ko", 949},  {"el", 1253},
    {"tr", 1254}, {"he", 1255},   {"ar", 1256},   {"et", 1257},   {"lv", 1257}, {"lt", 1257}, {"ru", 1251},
    {"uk", 1251}, {"be", 1251},   {"bg", 1251},   {"mk", 1251},   {"sr", 1251}, {"pl", 1250}, {"cs", 1250},
    {"sk", 1250}, {"hu", 1250},   {"sl", 1250},   {"hr", 1250},   {"bs", 1250}, {"ro", 1250}, {"sq", 1250},
};

// The locale of the user's texts, such as "de_DE.UTF-8".
std::string_view UserLocale() {
  for (const char* name : {"LC_ALL", "LC_CTYPE", "LANG"}) {
    const char* const value = QORGetEnv(name);
    if (value && *value) return value;
  }
  return "C";
}

}  // namespace

HRESULT QORGetMemoryInfo(uint64_t& a, uint64_t& resident, uint64_t& c, uint64_t& d, uint64_t& e, uint64_t& f,
                         int& g) {
  a = resident = c = d = e = f = 0;
  g = 0;
  unsigned long pages = 0;
  const File file(std::fopen("/proc/self/statm", "re"));
  if (!file || std::fscanf(file.get(), "%*u %lu", &pages) != 1) return E_FAIL;
  resident = uint64_t{pages} * static_cast<uint64_t>(sysconf(_SC_PAGESIZE)) / 1024;
  return S_OK;
}

HRESULT QORGetPhysicalMemory(uint64_t& total, uint64_t& available) {
  total = available = 0;
  const File file(std::fopen("/proc/meminfo", "re"));
  if (!file) return E_FAIL;
  char line[256];
  unsigned long kibibytes;
  while (std::fgets(line, sizeof(line), file.get())) {
    if (std::sscanf(line, "MemTotal: %lu", &kibibytes) == 1) total = uint64_t{kibibytes} * 1024;
    if (std::sscanf(line, "MemAvailable: %lu", &kibibytes) == 1) available = uint64_t{kibibytes} * 1024;
  }
  return total > 0 ? S_OK : E_FAIL;
}

int QORGetSystemCodePage() {
  const std::string_view locale = UserLocale();
  for (const auto& [language, codePage] : kCodePages) {
    if (locale.starts_with(language)) return codePage;
  }
  return 1252;
}
