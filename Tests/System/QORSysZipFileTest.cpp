/*
 * Writes archives with QORSysZipFile and reads them back, then tries names, targets and contents
 * that have to be refused. Most tests start from WritePackage, which makes a small, an empty and a
 * large entry at the fixture's path. An archive is written by OpenZip, additions and Close, and
 * the result of Close tells whether it is complete. For reading, an entry is opened by name or
 * index before its bytes are fetched.
 */
#include <climits>
#include <gtest/gtest.h>

#include "System/QORFiles.h"
#include "System/QORSysZipFile.h"
#include "support/TemporaryDirectory.h"

namespace {

class QORSysZipFileTest : public testing::Test {
 protected:
  // Three entries, the last too random to shrink, and so large that several threads write.
  void WritePackage() {
    unsigned random = 1;
    // The fixed seed gives the same bytes in every run. The top eight bits are taken because the
    // low bits of such a generator repeat after short cycles.
    for (char& byte : noise) byte = static_cast<char>((random = random * 1664525 + 1013904223) >> 24);
    QORSysZipFile zip;
    ASSERT_EQ(zip.OpenZip(path, QORSysZipFile::Write), S_OK);
    EXPECT_EQ(zip.AddBuffer("manifest.json", "{}", 2), S_OK);
    EXPECT_EQ(zip.AddBuffer("a/empty", nullptr, 0), S_OK);
    EXPECT_EQ(zip.AddBuffer("Binary_0", noise.data(), noise.size()), S_OK);
    EXPECT_EQ(zip.Close(), S_OK);
  }

  TemporaryDirectory directory;
  // Built from directory, which therefore has to be declared before it.
  QORUnicodeString path{std::string_view(directory.Path("package.zip"))};
  std::string noise = std::string(1000000, '\0');
  std::vector<std::string> names;
  std::vector<uint64_t> sizes;
};

}  // namespace

TEST_F(QORSysZipFileTest, KeepsNamesOrderAndBytes) {
  WritePackage();
  QORSysZipFile zip(0);
  ASSERT_EQ(zip.OpenZip(path, QORSysZipFile::Read), S_OK);
  EXPECT_EQ(zip.BrowseZip(names, sizes), S_OK);
  EXPECT_EQ(names, (std::vector<std::string>{"manifest.json", "a/empty", "Binary_0"}));
  EXPECT_EQ(sizes, (std::vector<uint64_t>{2, 0, 1000000}));
  std::string bytes(sizes[2], '\0');
  EXPECT_EQ(zip.OpenFileInZip("Binary_0"), S_OK);
  EXPECT_EQ(zip.ReadBufferInZip(bytes.data(), bytes.size()), S_OK);
  EXPECT_EQ(bytes, noise);
  EXPECT_EQ(zip.OpenEntry(1), S_OK);
  // An empty entry is read with a size of 0 and succeeds.
  EXPECT_EQ(zip.ReadBufferInZip(bytes.data(), 0), S_OK);
  EXPECT_EQ(zip.OpenEntry(0), S_OK);
  // The entry has two bytes, so a request for one is refused instead of giving a part.
  EXPECT_TRUE(FAILED(zip.ReadBufferInZip(bytes.data(), 1)));
  EXPECT_TRUE(FAILED(zip.OpenFileInZip("missing")));
  EXPECT_TRUE(FAILED(zip.OpenEntry(3)));
  EXPECT_EQ(zip.Close(0), S_OK);
}

TEST_F(QORSysZipFileTest, TakesFilesAtOnceUnderTheirRelativeName) {
  std::filesystem::create_directories(directory.Path("base"));
  directory.Write("base/block", "content");
  directory.Write("basement", "outside");
  QORSysZipFile zip;
  ASSERT_EQ(zip.OpenZip(path, QORSysZipFile::Write, 0), S_OK);
  // The backslash has to be understood as a separator, since the file was created with a slash.
  const QORUnicodeString base(directory.Path("base")), file(directory.Path("base\\block"));
  EXPECT_EQ(zip.AddFile(file, 1, 9, base, 0), S_OK);
  // Deleted before Close, so AddFile must have taken the content already.
  EXPECT_EQ(QORDeleteFile(file), 0);
  // The path begins with the same letters as the base but does not lie inside it, so comparing
  // text alone would let it pass.
  EXPECT_TRUE(FAILED(zip.AddFile(QORUnicodeString(directory.Path("basement")), 1, 9, base)));
  EXPECT_TRUE(FAILED(zip.Close()));  // says that something is missing

  // Although Close reported a failure, the entry that was accepted is in the archive.
  ASSERT_EQ(zip.OpenZip(path, QORSysZipFile::Read), S_OK);
  EXPECT_EQ(zip.BrowseZip(names, sizes), S_OK);
  EXPECT_EQ(names, std::vector<std::string>{"block"});
}

TEST_F(QORSysZipFileTest, RefusesNamesThatLeadOutAndTargetsThatCannotBeWritten) {
  directory.Write("package.zip", "former");
  {
    QORSysZipFile zip;
    ASSERT_EQ(zip.OpenZip(path, QORSysZipFile::Write), S_OK);
    // "a/../../x" starts inside but climbs one level too far; a check of the beginning alone would
    // miss it.
    for (const char* name : {"", "/x", "../x", "a/../../x", "a\\x", "C:x"})
      EXPECT_TRUE(FAILED(zip.AddBuffer(name, "x", 1))) << name;
    EXPECT_EQ(zip.AddBuffer("x", "x", 1), S_OK);
    // A name can be used once per archive.
    EXPECT_TRUE(FAILED(zip.AddBuffer("x", "y", 1)));
  }
  // The block above left its archive without Close and this one has no entries. Neither may touch
  // the former content of the target.
  QORSysZipFile zip;
  EXPECT_EQ(zip.OpenZip(path, QORSysZipFile::Write), S_OK);
  EXPECT_TRUE(FAILED(zip.Close()));  // without an entry there is no archive
  EXPECT_EQ(directory.Read("package.zip"), "former");
  EXPECT_TRUE(FAILED(zip.OpenZip(QORUnicodeString(directory.Path()), QORSysZipFile::Write)));
  EXPECT_TRUE(FAILED(zip.OpenZip(QORUnicodeString(directory.Path("no/x.zip")), QORSysZipFile::Write)));
  // The file still holds the word "former", which is no archive.
  EXPECT_TRUE(FAILED(zip.OpenZip(path, QORSysZipFile::Read)));
}

TEST_F(QORSysZipFileTest, AFileMayHaveTheLongestNameThatThereIs) {
  // A name of this length leaves no room for a suffix, so a temporary file named after the target
  // would fail here.
  const std::string name(NAME_MAX, 'n');
  path = QORUnicodeString(directory.Path(name.c_str()));
  WritePackage();
  EXPECT_GT(directory.Read(name.c_str()).size(), noise.size());
}

TEST_F(QORSysZipFileTest, DamagedAndOversizedArchives) {
  WritePackage();
  const std::string package = directory.Read("package.zip");
  std::string damaged = package;
  // The random entry makes up nearly the whole package, so the middle byte lies in its data. The
  // damage may show when the entry is opened or when it is read.
  damaged[package.size() / 2] ^= 1;
  directory.Write("package.zip", damaged);
  std::string bytes(noise.size(), '\0');
  {
    QORSysZipFile zip;
    ASSERT_EQ(zip.OpenZip(path, QORSysZipFile::Read), S_OK);
    EXPECT_TRUE(FAILED(zip.OpenEntry(2)) || FAILED(zip.ReadBufferInZip(bytes.data(), bytes.size())));
  }
  // Nothing, half, and all but the last byte: a cut archive has to fail at opening.
  for (size_t size : {size_t{0}, package.size() / 2, package.size() - 1}) {
    directory.Write("package.zip", package.substr(0, size));
    EXPECT_TRUE(FAILED(QORSysZipFile().OpenZip(path, QORSysZipFile::Read))) << size;
  }
  directory.Write("package.zip", package);
  // Each pair breaks one limit only: two entries allowed where there are three, then 1000001 bytes
  // where the contents add up to 2 + 0 + 1000000 = 1000002.
  for (const auto& [entries, size] : {std::pair(2u, 2000000ull), std::pair(3u, 1000001ull)}) {
    QORSysZipFile zip;
    zip.SetLimits(entries, size);
    EXPECT_TRUE(FAILED(zip.OpenZip(path, QORSysZipFile::Read)));
  }
}
