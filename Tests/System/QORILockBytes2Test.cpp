/*
 * Reads the same ten bytes through a store on a file and one in memory and expects equal results.
 * The caller owns each store and releases it.
 */
#include <gtest/gtest.h>
#include <string>

#include "System/QORILockBytes2.h"
#include "System/QORUnicodeString.h"
#include "support/TemporaryDirectory.h"

TEST(QORILockBytes2, FileAndMemoryReadAlike) {
  const TemporaryDirectory directory;
  const std::string text = "0123456789";
  directory.Write("store", text);
  QORILockBytes2* stores[] = {QORCreateFileLockBytes(directory.Path("store").c_str()),
                              QORCreateMemoryLockBytes({text.begin(), text.end()})};
  for (QORILockBytes2* store : stores) {
    ASSERT_NE(store, nullptr);
    char block[8];
    size_t read = 0;
    // Eight bytes from position 6 of ten: four are read, and that is a success.
    EXPECT_EQ(store->ReadAt(6, block, sizeof(block), &read), S_OK);
    EXPECT_EQ(std::string(block, read), "6789");
    // Cut to 32 bits this position would be 0 and yield data.
    EXPECT_EQ(store->ReadAt(uint64_t{1} << 40, block, sizeof(block), &read), S_OK);
    EXPECT_EQ(read, 0u);
    std::vector<char> content;
    EXPECT_EQ(QORReadLockBytes(*store, content), S_OK);
    EXPECT_EQ(std::string(content.begin(), content.end()), text);
    EXPECT_TRUE(store->IsAKindOf("QORILockBytes2"));
    EXPECT_EQ(store->Release(), 0u);
  }
  EXPECT_EQ(QORCreateFileLockBytes(directory.Path("missing").c_str()), nullptr);
}
