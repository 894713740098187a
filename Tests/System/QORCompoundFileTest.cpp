/*
 * Saves trees of storages and streams, loads them back and compares the two, through a named file
 * or through bytes in memory. Fill builds the usual tree, SaveBytes and LoadBytes carry it through
 * memory, and ExpectEqual compares by name. The later tests work on the saved bytes: they reorder
 * sectors, cut the end off or overwrite random places, and then expect either the same content or
 * a refusal. Saving is tested for refusals too, which must leave the former file as it was.
 */
#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <gtest/gtest.h>

#include "System/QORCompoundFile.h"
#include "System/QORILockBytes2.h"
#include "System/QORUnicodeString.h"
#include "support/TemporaryDirectory.h"

namespace {

using Storage = QORCompoundFile::Storage;

// The zero in the middle shows up code that takes a stream's content for a C string: it would keep
// one byte of three.
constexpr char header[] = {'a', '\0', 'b'};

// The period of 251 doesn't divide the sector size: sectors of 512 bytes begin with 0, 10, 20 and
// so on, so neighbours that change places are noticed.
const std::vector<char>& LargeContent() {
  static const std::vector<char> content = [] {
    std::vector<char> bytes;
    for (int i = 0; i < 300000; ++i) bytes.push_back(static_cast<char>(i % 251));
    return bytes;
  }();
  return content;
}

// As a geometry file has it: a small stream in each storage and one of several blocks.
void Fill(Storage& root) {
  root.streams.push_back({"Header", header});
  Storage& graph = root.storages.emplace_back(Storage{"SceneGraph", {}, {}});
  graph.streams.push_back({"QMVInfo", header});
  graph.streams.push_back({"MainDataStream", LargeContent()});
  graph.storages.push_back({"Composites", {}, {}});
  root.storages.push_back({"Resources", {}, {{"MainQMVResourceStreamer", header}}});
}

// Children are looked up by name, so their order doesn't matter, and equal counts rule out extra
// ones. A failed ASSERT leaves just this call; the caller goes on.
void ExpectEqual(Storage& found, Storage& expected) {
  ASSERT_EQ(found.storages.size(), expected.storages.size());
  ASSERT_EQ(found.streams.size(), expected.streams.size());
  for (auto& stream : expected.streams) {
    auto* same = found.FindStream(stream.name.c_str());
    ASSERT_NE(same, nullptr) << stream.name;
    EXPECT_TRUE(std::ranges::equal(same->content, stream.content)) << stream.name;
  }
  for (auto& storage : expected.storages) {
    Storage* same = found.FindStorage(storage.name.c_str());
    ASSERT_NE(same, nullptr) << storage.name;
    ExpectEqual(*same, storage);
  }
}

// Save hands over a buffer that the caller must free. An empty result means that saving was
// refused.
std::vector<char> SaveBytes(const QORCompoundFile& file) {
  char* bytes;
  size_t size;
  if (FAILED(file.Save(bytes, size))) return {};
  const std::vector<char> content(bytes, bytes + size);
  std::free(bytes);
  return content;
}

// The store is released whatever Load returns, so refused content doesn't leak it.
HRESULT LoadBytes(QORCompoundFile& file, const std::vector<char>& content) {
  QORILockBytes2* store = QORCreateMemoryLockBytes(content);
  const HRESULT result = file.Load(*store);
  store->Release();
  return result;
}

}  // namespace

TEST(QORCompoundFile, SurvivesFileAndMemory) {
  const TemporaryDirectory directory;
  QORCompoundFile written, read;
  Fill(written.GetRoot());
  const QORUnicodeString path(directory.Path("model"));
  ASSERT_EQ(written.Save(path), S_OK);
  ASSERT_EQ(read.Load(path), S_OK);
  ExpectEqual(read.GetRoot(), written.GetRoot());
  // Here read already holds a tree. Loading must replace it, or the counts in ExpectEqual would
  // double.
  ASSERT_EQ(LoadBytes(read, SaveBytes(read)), S_OK);
  ExpectEqual(read.GetRoot(), written.GetRoot());

  // A stream without content is accepted by Save but is not there after loading.
  written.GetRoot().streams.push_back({"empty", {}});
  ASSERT_EQ(written.Save(path), S_OK);
  ASSERT_EQ(read.Load(path), S_OK);
  EXPECT_EQ(read.GetRoot().FindStream("empty"), nullptr);
}

// Other writers may put the sectors of a stream anywhere.
TEST(QORCompoundFile, FollowsScatteredSectors) {
  QORCompoundFile written, read;
  written.GetRoot().streams.push_back({"Large", LargeContent()});
  std::vector<char> bytes = SaveBytes(written);
  // The header takes the first 512 bytes, so sector 0 starts at 512 and sector 1 at 1024.
  const auto sector = [&](size_t number) { return bytes.data() + 512 * (number + 1); };
  uint32_t tableSector;
  std::memcpy(&tableSector, &bytes[76], sizeof tableSector);
  // Entry n names the sector after n. The chain 0, 1, 2, 3 becomes 0, 2, 1, 3, and swapping the
  // bytes of sectors 1 and 2 below keeps the content the same. This relies on Save laying out the
  // large stream in order from sector 0.
  const uint32_t successors[] = {2, 3, 1};
  std::memcpy(sector(tableSector), successors, sizeof successors);
  std::swap_ranges(sector(1), sector(2), sector(2));
  ASSERT_EQ(LoadBytes(read, bytes), S_OK);
  ExpectEqual(read.GetRoot(), written.GetRoot());
}

TEST(QORCompoundFile, RefusesToSaveWhatWouldNotLoad) {
  const TemporaryDirectory directory;
  directory.Write("model", "former");
  const QORUnicodeString path(directory.Path("model"));
  // The first stream is fine, so the second one causes the refusal: by its name, or in the last
  // case by repeating "Twice".
  for (const char* name :
       {"", "a/b", "a\\b", "a:b", "a!b", "a name of thirty-two characters.", "\xFF", "Twice"}) {
    QORCompoundFile file;
    file.GetRoot().streams = {{"Twice", header}, {name, header}};
    EXPECT_TRUE(FAILED(file.Save(path))) << name;
  }
  for (const int levels : {8, 9}) {
    QORCompoundFile file;
    Storage* storage = &file.GetRoot();
    // The pointer stays valid because the vector that holds the storage gets no further element.
    for (int i = 0; i < levels; ++i) storage = &storage->storages.emplace_back(Storage{"level", {}, {}});
    const std::vector<char> content = SaveBytes(file);
    EXPECT_EQ(!content.empty(), levels == 8);
    // With nine levels SaveBytes returns nothing, and loading nothing must fail as well.
    EXPECT_EQ(SUCCEEDED(LoadBytes(file, content)), levels == 8);
  }
  QORCompoundFile file;
  for (int i = 0; i < 1001; ++i) file.GetRoot().streams.push_back({std::to_string(i), header});
  EXPECT_TRUE(FAILED(file.Save(path)));
  // Holds for the refused names as well as for the 1001 streams, since they were all to be saved
  // to this path.
  EXPECT_EQ(directory.Read("model"), "former");
}

TEST(QORCompoundFile, DamagedFilesNeitherCrashNorGrow) {
  QORCompoundFile file;
  Fill(file.GetRoot());
  const std::vector<char> good = SaveBytes(file);
  ASSERT_FALSE(good.empty());
  testing::internal::CaptureStderr();
  for (const size_t size : {size_t{0}, size_t{100}, size_t{512}, good.size() / 2}) {
    EXPECT_TRUE(FAILED(LoadBytes(file, {good.begin(), good.begin() + static_cast<ptrdiff_t>(size)}))) << size;
    // The file still held the tree from Fill before the first round, so a failed load must also
    // drop former content.
    EXPECT_TRUE(file.GetRoot().storages.empty() && file.GetRoot().streams.empty());
  }
  // A fixed start value makes each run damage the same places, so a failure can be repeated.
  unsigned random = 7;
  const auto next = [&](size_t below) { return (random = random * 1664525 + 1013904223) % below; };
  for (int round = 0; round < 300; ++round) {
    std::vector<char> damaged = good;
    // The header and the tables at the end decide about everything else.
    for (int i = 0; i < 4; ++i) {
      // The large stream makes the file far longer than 8192 bytes, so the subtraction can't wrap.
      const size_t place = next(2) ? next(512) : good.size() - 1 - next(8192);
      damaged[place] = static_cast<char>(next(256));
    }
    if (FAILED(LoadBytes(file, damaged))) continue;
    size_t total = 0;
    for (const Storage& storage : file.GetRoot().storages)
      for (const auto& stream : storage.streams) total += stream.content.size();
    // Damaged chains that loop or share sectors could otherwise yield more content than the file
    // has bytes.
    EXPECT_LE(total, good.size());
  }
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}
