/*
 * Tries the file functions on real files in a temporary directory that each test gets for itself.
 * In the calls with numeric results, 0 is success and a negative number failure. The tests go from
 * opening, reading and replacing files to paths, search lists, variables and temporary names. Many
 * of them look at what is left on the disk after a refusal, since former content must survive and
 * no half-written file may stay behind.
 */
#include <algorithm>
#include <csignal>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <stdlib.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include "System/QORFiles.h"
#include "System/QORMappedFile.h"
#include "support/OwnProcess.h"
#include "support/ReportCapture.h"
#include "support/TemporaryDirectory.h"

namespace {

class QORFiles : public testing::Test {
 protected:
  QORUnicodeString Path(const std::string& file) const { return QORUnicodeString(directory.Path(file)); }

  TemporaryDirectory directory;
};

}  // namespace

TEST_F(QORFiles, ReadsByNumberThroughBackslashes) {
  directory.Write("data", "12345678");
  uint32_t file = 0, read = 0;
  char bytes[8] = {};
  // A path with the long-path prefix of Windows and a backslash before the name must open the same
  // file.
  ASSERT_EQ(QORFOpen(QORUnicodeString("\\\\?\\" + directory.Path() + "\\data"), "rb", file), 0);
  ASSERT_NE(file, 0u);
  EXPECT_EQ(QORFSize(file), 8);
  EXPECT_EQ(QORFRead(file, bytes, 4, read), 0);
  EXPECT_EQ(read, 4u);
  // The other way round than feof: 1 while there is more to read, 0 at the end.
  EXPECT_EQ(QORFEof(file), 1);
  // Three bytes on from position 4 leads to 7, so one byte of the eight is left. A short read is
  // still a success.
  EXPECT_EQ(QORFSeek(file, 3, 1), 0);
  EXPECT_EQ(QORFRead(file, bytes, 8, read), 0);
  EXPECT_EQ(read, 1u);
  EXPECT_EQ(bytes[0], '8');
  EXPECT_EQ(QORFEof(file), 0);
  EXPECT_EQ(QORFClose(file), 0);
  // A closed number is no longer valid, neither for closing again nor for reading.
  EXPECT_LT(QORFClose(file), 0);
  EXPECT_LT(QORFRead(file, bytes, 1, read), 0);
  EXPECT_LT(QORFOpen(Path("missing"), "rb", file), 0);
}

TEST_F(QORFiles, AppendsAndReplaces) {
  // The first mode starts the file anew and the others add to it, which gives "ab" three times.
  for (const char* mode : {"wb", "ab", "ab"}) {
    ZMOSysFileDescriptor file;
    uint32_t written, size;
    ASSERT_EQ(ZMOSysFOpen(Path("log"), mode, file), 0);
    EXPECT_EQ(ZMOSysFWrite(file, "ab", 2, written), 0);
    EXPECT_EQ(ZMOSysFSize(file, size), 0);
    EXPECT_EQ(ZMOSysFClose(file), 0);
  }
  EXPECT_EQ(directory.Read("log"), "ababab");
  {
    // Goes out of scope without Commit, so the former content stays.
    QORFileReplacement dropped(Path("log"));
    fputs("half of the new con", dropped.GetStream());
  }
  EXPECT_EQ(directory.Read("log"), "ababab");
  EXPECT_EQ(QORReplaceFile(Path("log"), "new", 3), 0);
  EXPECT_EQ(directory.Read("log"), "new");
  // The longest name a directory entry can have. A temporary name made by adding something to it
  // would be too long.
  const std::string longest(NAME_MAX, 'n');
  EXPECT_EQ(QORReplaceFile(Path(longest.c_str()), "new", 3), 0);
  EXPECT_EQ(directory.Read(longest.c_str()), "new");
  std::filesystem::remove(directory.Path(longest.c_str()));
  std::vector<QORUnicodeString> names;
  EXPECT_EQ(QORListDirectory(QORUnicodeString(directory.Path()), names), 0);
  // One entry proves that neither the dropped replacement nor the finished ones left a temporary
  // file.
  EXPECT_EQ(names, std::vector<QORUnicodeString>{"log"});
  EXPECT_LT(QORReplaceFile(Path("no/such/directory"), "new", 3), 0);
}

// Whether the disk is full at the first bytes or only at the last ones.
TEST_F(QORFiles, WhatDoesntFitIsTold) {
  // The limit on the file size holds for a whole process and can't be raised again without
  // privileges, so it is set in a separate one.
  ExpectInOwnProcess([this] {
    // Ignored, the signal no longer ends the process, and the write fails with an error instead.
    std::signal(SIGXFSZ, SIG_IGN);
    const rlimit room = {1000, 1000};
    setrlimit(RLIMIT_FSIZE, &room);
    // One byte too many may not show before the buffer is flushed at the end; a million bytes fail
    // on the way.
    for (const size_t size : {1001, 1000000}) {
      ReportCapture reports;
      EXPECT_LT(QORReplaceFile(Path("file"), std::string(size, 'a').data(), size), 0);
      const auto told = reports.Take();
      // One failure must give one report, with the path and the reason.
      if (told.size() != 1 || told[0].detail != directory.Path("file") + ": File too large") return false;
    }
    return !std::filesystem::exists(directory.Path("file"));
  });
}

TEST_F(QORFiles, OpensOnlyRegularFilesAndNoTraps) {
  // Opening a pipe normally blocks until the other end is opened, so it has to be refused without
  // waiting.
  ASSERT_EQ(mkfifo(directory.Path("pipe").c_str(), 0600), 0);
  directory.Write("victim", "precious");
  std::filesystem::create_symlink(directory.Path("victim"), directory.Path("link"));
  std::filesystem::create_hard_link(directory.Path("victim"), directory.Path("twin"));
  for (const char* name : {"pipe", "."})
    for (const char* mode : {"r", "w"}) EXPECT_EQ(QOROpenFile(Path(name), mode), nullptr) << name << mode;
  // In these modes a file reached by a symbolic link or having a second name is refused, so that
  // writing can't change it under its other name.
  for (const char* name : {"link", "twin"})
    for (const char* mode : {"wp", "ap", "wx"})
      EXPECT_EQ(QOROpenFile(Path(name), mode), nullptr) << name << mode;
  // All 14 characters count. The system would stop at the zero and open /dev/null, although the
  // name seems to end in .png.
  EXPECT_EQ(QOROpenFile(QORUnicodeString(std::string_view("/dev/null\0.png", 14)), "r"), nullptr);
  EXPECT_EQ(directory.Read("victim"), "precious");

  FILE* stream = QOROpenFile(Path("private"), "wx");
  ASSERT_NE(stream, nullptr);
  fclose(stream);
  QORFileInfo info;
  EXPECT_EQ(QORGetFileInfo(Path("private"), info), 0);
  // Read and write for the owner, nothing for others.
  EXPECT_EQ(info.mode & 0777, 0600u);
}

TEST_F(QORFiles, RenamingNeverOverwrites) {
  directory.Write("a", "1");
  directory.Write("b", "2");
  EXPECT_LT(QORRenameFile(Path("a"), Path("b")), 0);
  EXPECT_EQ(directory.Read("a") + directory.Read("b"), "12");
  EXPECT_EQ(QORRenameFile(Path("a"), Path("c")), 0);
  EXPECT_EQ(directory.Read("c"), "1");
  EXPECT_LT(QORFileAccess(Path("a"), 0), 0);
}

TEST_F(QORFiles, Directories) {
  EXPECT_EQ(QORCreateDirectory(Path("one")), 0);
  // 1 tells that the directory was there already; a file of that name is an error.
  EXPECT_EQ(QORCreateDirectory(Path("one")), 1);
  directory.Write("file", "");
  EXPECT_LT(QORCreateDirectory(Path("file")), 0);
  EXPECT_LT(QORCreateDirectory(Path("no/parent")), 0);
  EXPECT_EQ(QORCreateDirectoryR(Path("one\\two\\three\\")), 0);
  // Unlike QORCreateDirectory, this one returns 0 for a directory that exists.
  EXPECT_EQ(QORCreateDirectoryR(Path("one/two/three")), 0);
  // A directory that isn't empty stays, and QORDeleteFile doesn't take directories.
  EXPECT_LT(QORDeleteDirectory(Path("one")), 0);
  EXPECT_LT(QORDeleteFile(Path("one/two/three")), 0);
  EXPECT_EQ(QORDeleteDirectory(Path("one/two/three")), 0);

  ZMOSysPath path = Path("made");
  EXPECT_TRUE(SUCCEEDED(path.MakeDir()) && SUCCEEDED(path.MakeDir()));
  EXPECT_TRUE(SUCCEEDED(path.Append("sub")));
  EXPECT_FALSE(path.Exists());
  EXPECT_TRUE(FAILED(path.Remove()));
}

// Backslashes become slashes and doubled ones are merged. The root keeps its slash, since an empty
// directory means that the path had none.
TEST(QORFilePaths, SplitAndJoin) {
  const struct {
    const char *path, *directory, *file;
  } cases[] = {
      {"C:\\data\\map.png", "C:/data", "map.png"},
      {"/a//b", "/a", "b"},
      {"name", "", "name"},
      {"/name", "/", "name"},
      {"a/b/", "a/b", ""},
  };
  for (const auto& [path, directory, file] : cases) {
    QORUnicodeString first, second, joined;
    EXPECT_EQ(QORSplitPath(path, first, second), 0);
    EXPECT_TRUE(first == directory && second == file) << path;
  }
  QORUnicodeString joined;
  for (const char* directory : {"/a", "/a/", "/a\\"}) {
    EXPECT_EQ(QORMakePath(directory, "b", joined), 0);
    EXPECT_TRUE(joined == "/a/b") << directory;
  }
  // No slash is added here, as "/b" would lead to the root.
  QORMakePath("", "b", joined);
  EXPECT_TRUE(joined == "b");
}

// An inner path may not be empty, start at a root, a drive or a scheme, or climb with "..",
// whichever slash it uses. Two dots within a longer name are harmless.
TEST(QORFilePaths, NamesFromOutsideStayInside) {
  for (const char* path :
       {"", "/etc/passwd", "\\x", "../x", "a/../../x", "a\\..\\x", "..", "http://x/y", "C:\\x"})
    EXPECT_FALSE(QORIsInnerPath(path)) << path;
  for (const char* path : {"x", "a/b..c/..d", "./x"}) EXPECT_TRUE(QORIsInnerPath(path)) << path;

  EXPECT_TRUE(QORGetPlainName("C:\\images/..\\wood.png") == "wood.png");
  // What is left after the last slash is no file name here: nothing, "." or "..".
  for (const char* path : {"", ".", "a/..", "a\\", "/"}) EXPECT_TRUE(QORGetPlainName(path).IsEmpty()) << path;
}

TEST_F(QORFiles, BelowADirectoryAfterFollowingLinks) {
  std::filesystem::create_directories(directory.Path("model/images"));
  // Begins with the same letters as model, so comparing the paths as plain strings would wrongly
  // accept it.
  std::filesystem::create_directories(directory.Path("model2"));
  std::filesystem::create_symlink("/etc", directory.Path("model/out"));
  EXPECT_TRUE(QORIsBelow(Path("model/images/a.png"), Path("model")));
  EXPECT_TRUE(QORIsBelow(Path("model/images/../b.png"), Path("model/")));
  // The directory itself doesn't count as below itself, and "out" leads to /etc once the link is
  // followed.
  for (const char* path : {"model", "model2/a.png", "model/../a.png", "model/out/passwd"})
    EXPECT_FALSE(QORIsBelow(Path(path), Path("model"))) << path;
  EXPECT_FALSE(QORIsBelow(Path("model"), ""));

  // The temporary directory may itself be reached through a link, so the expected path is resolved
  // too.
  const std::string real = std::filesystem::canonical(directory.Path());
  EXPECT_TRUE(QORGetRealPath(Path("model/new/../later.bin")) == (real + "/model/later.bin").c_str());
}

TEST_F(QORFiles, SearchesPathLists) {
  std::filesystem::create_directories(directory.Path("second/maps"));
  directory.Write("second/maps/wood.png", "");
  directory.Write("secret", "");
  // Contains a directory that doesn't exist, an empty entry and a trailing backslash; none of them
  // may stop the search.
  const std::string list = directory.Path("first") + ";;" + directory.Path("second") + "\\";
  const std::string expected = directory.Path("second/maps/wood.png");
  for (const char* name : {"maps/wood.png", "maps\\wood.png", "../maps/./wood.png"})
    EXPECT_TRUE(QORFindPath(name, list.c_str()) == expected.c_str()) << name;
  // The directory of the wanted file doesn't exist here, so its name alone is looked for in the
  // list.
  EXPECT_TRUE(QORFindPath("/other/place/secret", directory.Path().c_str()) ==
              directory.Path("secret").c_str());
  // "../secret" would exist seen from "second", but the search doesn't climb out. "wood.png" lies
  // one level deeper, and subdirectories are not searched.
  for (const char* name : {"../secret", "", "..", "wood.png", "/"})
    EXPECT_TRUE(QORFindPath(name, list.c_str()).IsEmpty()) << name;

  setenv("QORGraphicPath", list.c_str(), 1);
  QORUnicodeString found = "unchanged";
  EXPECT_LT(QORGetFilePathFromOfficialVariable("maps/stone.png", "QORGraphicPath", found), 0);
  // A failed search leaves the caller's string alone.
  EXPECT_TRUE(found == "unchanged");
  EXPECT_EQ(QORGetFilePathFromOfficialVariable("maps/wood.png", "QORGraphicPath", found), 0);
  EXPECT_TRUE(found == expected.c_str());
  unsetenv("QORGraphicPath");
}

TEST(QORFilePaths, ExpandsOnlyKnownVariables) {
  // The value contains a variable itself, which must not be expanded in a second pass.
  setenv("QORInstallPath", "/opt/$HOME", 1);
  setenv("SECRET", "password", 1);
  // Both spellings of the known variable are replaced. The unknown variable, the shell commands,
  // the brace that isn't closed and the single $ stay as they are.
  QORUnicodeString path = "$QORInstallPath/${QORInstallPath}x/$SECRET/$(id)/`id`/${QORInstallPath/$";
  EXPECT_EQ(QORExpandString(path), 0);
  EXPECT_STREQ(path.ConvertToChar(), "/opt/$HOME//opt/$HOMEx/$SECRET/$(id)/`id`/${QORInstallPath/$");
  unsetenv("QORInstallPath");
}

TEST_F(QORFiles, TemporaryFilesTakeTheNextFreeName) {
  directory.Write("strxtmp.png", "somebody's");
  // The link's target doesn't exist, yet its name counts as taken. Creating the file through the
  // link would make "target" instead.
  std::filesystem::create_symlink(directory.Path("target"), directory.Path("strxtmp1.png"));
  QORUnicodeString path;
  EXPECT_EQ(QORCreateTemporaryFile(QORUnicodeString(directory.Path()), "strxtmp.png", path), 0);
  EXPECT_TRUE(path == Path("strxtmp2.png"));
  EXPECT_FALSE(std::filesystem::exists(directory.Path("target")));
  EXPECT_LT(QORCreateTemporaryFile(Path("missing"), "strxtmp.png", path), 0);

  setenv("TMPDIR", "/var/tmp", 1);
  // The slash at the end is added, so that a file name can follow directly.
  EXPECT_TRUE(QORGetTempDirectory() == "/var/tmp/");
  unsetenv("TMPDIR");
  EXPECT_TRUE(QORGetTempDirectory() == "/tmp/");
}

TEST_F(QORFiles, WhatIsCutOffAMappedFileReadsAsZeros) {
  constexpr size_t Size = 1 << 20;
  directory.Write("long", std::string(Size, 'x'));
  QORMappedFile mapping;
  // The stream is closed at the end of this statement; the mapping must outlast it.
  const std::span bytes = mapping.Map(QORFileHolder(QOROpenFile(Path("long"), "r")).get());
  ASSERT_EQ(bytes.size(), Size);
  std::filesystem::resize_file(directory.Path("long"), 10);
  // Reads the whole mapping. Touching pages behind the new end normally raises SIGBUS, but here
  // they must read as zeros, which leaves the ten bytes kept.
  EXPECT_EQ(std::ranges::count(bytes, 'x'), 10);
}

TEST_F(QORFiles, AReplacementHasNoNameUntilItIsComplete) {
  // Finds out whether the file system can create files without a name; otherwise the test is
  // skipped.
  const int unnamed = open(directory.Path().c_str(), O_TMPFILE | O_WRONLY, 0600);
  if (unnamed < 0) GTEST_SKIP() << "not on this file system";
  close(unnamed);
  QORFileReplacement replacement(Path("new"));
  fputs("content", replacement.GetStream());
  // The directory is still empty after writing; Commit gives the file its name.
  EXPECT_TRUE(std::filesystem::is_empty(directory.Path()));
  EXPECT_EQ(replacement.Commit(), 0);
  EXPECT_EQ(directory.Read("new"), "content");
}
