/*
 * Gives tests a small picture, a temporary directory and a way to run the convert program on files
 * in it. SetUp builds the picture before a test body runs, Convert turns one file into another,
 * and Compare tells how far an image is from the expected one. Tests hold that difference against
 * a limit that suits the format.
 */
#pragma once

#include <cstdlib>
#include <filesystem>
#include <gtest/gtest.h>
#include <spawn.h>
#include <sys/wait.h>

#include "System/QORString.h"
#include "support/ImageSupport.h"
#include "support/TemporaryDirectory.h"

// Files go to ImageMagick and come from it. Tests are left out where it is not installed.
class OtherProgram : public testing::Test {
 protected:
  static constexpr const char* Program = "/usr/bin/convert";
  static constexpr int Width = 32, Height = 16;

  void SetUp() override {
    // The skip returns from SetUp, so the picture stays null, and the test body does not run.
    if (!std::filesystem::exists(Program)) GTEST_SKIP() << "ImageMagick is not installed";
    std::vector<int> pixels;
    for (int y = 0; y < Height; ++y)
      for (int x = 0; x < Width; ++x) pixels.insert(pixels.end(), {4 * x, 8 * y, 40, 255 - 4 * y});
    picture = Make(Width, Height, RGBA, pixels);
  }

  // Between files of the directory, with options for the second.
  bool Convert(const std::string& from, const std::string& to, const std::vector<std::string>& options = {}) {
    std::vector<std::string> arguments{Program, directory.Path(from)};
    arguments.insert(arguments.end(), options.begin(), options.end());
    arguments.push_back(directory.Path(to));
    std::vector<char*> list;
    // The pointers lead into the strings of arguments, which must not grow or change from here
    // until the process is started. The null pointer after them ends the list.
    for (std::string& argument : arguments) list.push_back(argument.data());
    list.push_back(nullptr);
    pid_t process;
    int status = 1;
    return posix_spawn(&process, Program, nullptr, nullptr, list.data(), environ) == 0 &&
           waitpid(process, &status, 0) == process && status == 0;
  }

  // The largest difference of a colour channel.
  static int Compare(const Image& image, const Image& expected) {
    const Image a(image ? image->Duplicate(RGBA) : nullptr), b(expected->Duplicate(RGBA));
    const std::vector<int> pixels = Pixels(a), others = Pixels(b);
    // 1000 is more than two 8-bit channels can differ, so pictures of different sizes fail
    // whatever the limit.
    if (pixels.size() != others.size()) return 1000;
    int largest = 0;
    // The fourth value of a pixel, its alpha, is left out: indices 3, 7, 11 and so on are passed
    // over.
    for (size_t i = 0; i < pixels.size(); ++i)
      if (i % 4 < 3) largest = std::max(largest, std::abs(pixels[i] - others[i]));
    return largest;
  }

  TemporaryDirectory directory;
  Image picture{nullptr};
};
