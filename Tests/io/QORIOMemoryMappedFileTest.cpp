/*
 * Checks that a memory-mapped cache file is opened only when it is the opener's alone, and that
 * data lost from it is reported as a failure. The tests change the file through the file system
 * behind the object's back.
 */
#include <gtest/gtest.h>

#include "System/QORUnicodeString.h"
#include "io/QORIOMemoryMappedFile.h"
#include "support/TemporaryDirectory.h"

TEST(QORIOMemoryMappedFile, LeavesFilesInUseAndPlantedLinksAlone) {
  const TemporaryDirectory directory;
  directory.Write("victim", "precious");
  std::filesystem::create_symlink(directory.Path("victim"), directory.Path("link"));
  std::filesystem::create_hard_link(directory.Path("victim"), directory.Path("twin"));
  QORIOMemoryMappedFile first, second;
  // Following either link would let the cache write into a file that belongs to something else, so
  // both kinds are refused before the target changes.
  EXPECT_EQ(first.Open(QORUnicodeString(directory.Path("link"))), E_FAIL);
  EXPECT_EQ(first.Open(QORUnicodeString(directory.Path("twin"))), E_FAIL);
  EXPECT_EQ(directory.Read("victim"), "precious");

  const QORUnicodeString path(directory.Path("cache"));
  uint64_t offset;
  ASSERT_EQ(first.Open(path), S_OK);
  ASSERT_EQ(first.Append("data", 4, offset), S_OK);
  // A file in use is reported as pending, and the attempt must not cut its content. Dispose makes
  // it free again.
  EXPECT_EQ(second.Open(path), E_PENDING);
  EXPECT_EQ(directory.Read("cache"), "data");
  first.Dispose();
  EXPECT_EQ(second.Open(path), S_OK);
}

TEST(QORIOMemoryMappedFile, AFileThatSomebodyCutFailsToRead) {
  const TemporaryDirectory directory;
  QORIOMemoryMappedFile file;
  ASSERT_EQ(file.Open(QORUnicodeString(directory.Path("cache"))), S_OK);
  const std::string data(100000, 'x');
  uint64_t offset;
  ASSERT_EQ(file.Append(data.data(), data.size(), offset), S_OK);
  std::filesystem::resize_file(directory.Path("cache"), 50000);

  std::string read(60000, 0);
  EXPECT_EQ(file.Retrieve(0, read.data(), 50000), S_OK);
  EXPECT_EQ(file.Retrieve(0, read.data(), 60000), E_FAIL);
  EXPECT_EQ(file.Retrieve(60000, read.data(), 1), E_FAIL);
  // The write lengthens the file past the cut, so the lost bytes from 50000 on now read as zeros.
  // A check against the file's size alone would accept them.
  ASSERT_EQ(file.Append("more", 4, offset), S_OK);
  EXPECT_EQ(file.Retrieve(offset, read.data(), 4), S_OK);
  EXPECT_EQ(read.substr(0, 4), "more");
  // The file has its length again, but not its data.
  EXPECT_EQ(file.Retrieve(60000, read.data(), 1), E_FAIL);
  EXPECT_EQ(file.Retrieve(0, read.data(), 50000), S_OK);
}
