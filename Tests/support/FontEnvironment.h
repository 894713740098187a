#pragma once

#include <cstdlib>
#include <map>
#include <string>

#include "fonts/QORFont.h"
#include "support/TemporaryDirectory.h"

// While it lives, the font registry knows the files that tests write here, and what comes with the library;
// the system's fonts only when asked for.
class FontEnvironment {
 public:
  explicit FontEnvironment(bool withSystemFonts = false) {
    Set("QORFontPath", Path().c_str());
    if (!withSystemFonts) Set("DisableSystemFonts", "1");
    std::filesystem::create_directory(Path("Stroke"));
    QORFont::sResetEnvironment();
  }
  ~FontEnvironment() {
    for (const auto& [name, value] : _former)
      value.empty() ? unsetenv(name.c_str()) : setenv(name.c_str(), value.c_str(), 1);
    QORFont::sResetEnvironment();
  }

  void Set(const char* variable, const char* value) {
    const char* const former = getenv(variable);
    _former.emplace(variable, former ? former : "");
    setenv(variable, value, 1);
  }
  std::string Path(const std::string& file = "") const { return _directory.Path(file); }
  void Write(const std::string& file, const std::string& content) const {
    std::filesystem::create_directories(std::filesystem::path(Path(file)).parent_path());
    _directory.Write(file, content);
  }
  // Of a file in the folder "Stroke".
  QORFont* AddStrokeFont(const std::string& name, const std::string& content) {
    Write("Stroke/" + name, content);
    QORFont::sResetEnvironment();
    return QORFont::sGetFont(name.c_str(), 0xFFFFFFFF, false);
  }

 private:
  TemporaryDirectory _directory;
  std::map<std::string, std::string> _former;
};

// Glyphs that are easy to count with: "_" a line of 20 units, "I" an upright of 10, "O" a box of 10 by 10.
inline constexpr char PlainStrokeFont[] =
    "/ for tests\n"
    "40 10\n"
    "$ 005F \n10 0 20 0 ;\n"
    "$ 0049 \n20 0 0 10 ;\n"
    "% 004F \n15 0 0 10 10 0\n0 -10 -10 0\n;\n";
