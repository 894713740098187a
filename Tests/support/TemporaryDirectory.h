#pragma once

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

// An empty directory that goes away, with all in it, at the end of the scope.
class TemporaryDirectory {
 public:
  TemporaryDirectory();
  ~TemporaryDirectory();
  TemporaryDirectory(const TemporaryDirectory&) = delete;
  TemporaryDirectory& operator=(const TemporaryDirectory&) = delete;

  std::string Path() const { return _path.string(); }
  std::string Path(const std::string& file) const { return (_path / file).string(); }

  std::string Read(const std::string& file) const {
    std::ifstream stream(_path / file, std::ios::binary);
    return std::string(std::istreambuf_iterator<char>(stream), {});
  }
  void Write(const std::string& file, const std::string& content) const {
    std::ofstream(_path / file, std::ios::binary) << content;
  }

 private:
  std::filesystem::path _path;
};
