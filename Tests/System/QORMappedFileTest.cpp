/*
 * Maps windows of a file, writes through them and checks what is kept, then tries files that must
 * not be taken over. Create comes first, then SetCapacity, then Map; Close sets the final size.
 */
#include <cstring>
#include <gtest/gtest.h>

#include "System/QORMappedFile.h"
#include "System/QORUnicodeString.h"
#include "support/TemporaryDirectory.h"

TEST(QORMappedFile, WindowsKeepWhatWasWritten) {
  const TemporaryDirectory directory;
  const uint64_t step = QORMappedFile::GetGranularity();
  EXPECT_EQ(step, 16777216u);
  QORMappedFile file;
  ASSERT_EQ(file.Create(QORUnicodeString(directory.Path("cache"))), S_OK);
  // One byte less than 4 GiB, which is 256 steps.
  ASSERT_EQ(file.SetCapacity(0xFFFFFFFF), S_OK);
  ASSERT_EQ(file.Map(0, 2 * step), S_OK);
  // Two letters lie before the border and four behind it, so the second window begins with "ross".
  std::memcpy(file.GetWindow() + step - 2, "across", 6);
  ASSERT_EQ(file.Map(step, step), S_OK);
  EXPECT_EQ(std::string(file.GetWindow(), 4), "ross");
  // The offset has to be a multiple of the step. A failed Map leaves no window, not even the
  // former one.
  EXPECT_TRUE(FAILED(file.Map(1, step)));
  EXPECT_EQ(file.GetWindow(), nullptr);
  // Starts at 4 GiB, just behind the capacity.
  EXPECT_TRUE(FAILED(file.Map(256 * step, step)));
  EXPECT_EQ(file.Close(step + 4), S_OK);
  EXPECT_EQ(std::filesystem::file_size(directory.Path("cache")), step + 4);
}

TEST(QORMappedFile, LeavesFilesInUseAndPlantedLinksAlone) {
  const TemporaryDirectory directory;
  directory.Write("victim", "precious");
  std::filesystem::create_symlink(directory.Path("victim"), directory.Path("link"));
  std::filesystem::create_hard_link(directory.Path("victim"), directory.Path("twin"));
  QORMappedFile first, second;
  EXPECT_EQ(first.Create(QORUnicodeString(directory.Path("link"))), E_FAIL);
  EXPECT_EQ(first.Create(QORUnicodeString(directory.Path("twin"))), E_FAIL);
  EXPECT_EQ(directory.Read("victim"), "precious");

  const QORUnicodeString path(directory.Path("cache"));
  ASSERT_EQ(first.Create(path), S_OK);
  ASSERT_EQ(first.SetCapacity(100), S_OK);
  // The first object still holds the file. The second must notice this before it truncates
  // anything, so the size stays 100.
  EXPECT_EQ(second.Create(path), E_PENDING);
  EXPECT_EQ(std::filesystem::file_size(directory.Path("cache")), 100u);
  first.Close(0);
  EXPECT_EQ(second.Create(path), S_OK);
}
