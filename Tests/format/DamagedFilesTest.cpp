#include <gtest/gtest.h>
#include <random>

#include "FileScene.h"
#include "Image/QORPixelImage.h"
#include "format/QORQMVContainer.h"
#include "format/QmvChecksum.h"
#include "geometry/QOR4x4Matrix.h"
#include "mesh/QORVizSimplePrimitiveSet.h"
#include "mesh/QORVizVertexBufferRep.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DLodBagRep.h"
#include "stream/QmvCharges.h"
#include "support/ForgedFile.h"
#include "support/Held.h"
#include "support/ReportCapture.h"
#include "support/Stage.h"

namespace {

constexpr char SceneStream[] = "SceneGraph/MainDataStream";

// A file of bags. The function gets what writes one with so many children, and what names an earlier one.
std::string ForgeBags(auto&& write) {
  return Forge(Save(*Root(QOR3DBagRep::CreateRep())), [&](const std::string& path, std::string& bytes) {
    if (path != SceneStream) return;
    // No extended data; then the class, the number of children, and the rest.
    const std::string rest = bytes.substr(3);
    QORStreamer out;
    out.WriteUChar(0);
    const auto bag = [&](unsigned childCount) {
      out.WriteChar(bytes[1]);
      out.WriteUInt(childCount);
      out.WriteData(rest.data(), static_cast<unsigned>(rest.size()));
    };
    const auto known = [&](int number) {
      out.WriteUChar(154);
      out.WriteLong(number);
    };
    write(bag, known);
    bytes.assign(out.GetBuffer(), out.GetLength());
  });
}

std::string CutPadding(const std::string& file) {
  return Forge(file, [](const std::string& path, std::string& bytes) {
    if (path == "Padding") bytes.resize(bytes.size() - 1);
  });
}

}  // namespace

// Accidents are refused, or hit what nobody reads. What a forger makes a reader accept can be drawn and
// picked.
TEST(DamagedFiles, NeitherCrashNorHang) {
  const FileScene scene;
  const std::string file = Save(*scene.root);
  std::minstd_rand random(11);
  const auto damage = [&](std::string& bytes) {
    for (size_t i = random() % 3 + 1; i > 0; --i) {
      char& byte = bytes[random() % bytes.size()];
      byte = static_cast<char>(random() % 2 ? byte ^ 1 << random() % 8 : random() % 2 ? 255 : random());
    }
  };
  ReportCapture reports;  // one tells why a file is refused, others what is missing in it
  const auto load = [&](const std::string& damaged) {
    const qmvFileStatus read = Load(damaged, 2);
    EXPECT_EQ(read.status == 0, read.root != nullptr);
    const auto isRefusal = [](const std::string& text) {
      return text.starts_with("A file ") || text.starts_with("This is no ");
    };
    EXPECT_EQ(std::ranges::count_if(reports.Texts(), isRefusal), read.root ? 0 : 1);
    return Root(read.root);
  };
  for (size_t i = 0; i < 50; ++i) EXPECT_FALSE(load(file.substr(0, i * file.size() / 50)));
  for (int round = 0; round < 300; ++round) {
    std::string damaged = file;
    damage(damaged);
    const Root root = load(damaged);
    EXPECT_TRUE(!root || Save(*root) == file);
  }
  int accepted = 0;
  for (int round = 0; round < 300; ++round) {
    const Root root = load(Forge(file, [&](const std::string& path, std::string& bytes) {
      if (path == SceneStream || random() % 20 == 0) damage(bytes);
    }));
    if (root) ++accepted, Draw(*root), CountHits(*root, 100, 75, 70);
  }
  EXPECT_GT(accepted, 0);
}

// Sums of words miss such pairs, such as the signs of two coordinates.
TEST(DamagedFiles, NoTwoFlippedBitsCancel) {
  std::vector<char> bytes(100);
  QORCompoundFile::Storage root;
  root.streams.push_back({"Data", bytes});
  const auto flip = [&](size_t bit) { bytes[bit / 8] = static_cast<char>(bytes[bit / 8] ^ 1 << bit % 8); };
  const uint64_t intact = QmvChecksum::Compute(root);
  int missed = 0;
  for (size_t first = 0; first < 8 * bytes.size(); ++first)
    for (size_t second = 0; second < first; ++second) {
      flip(first), flip(second);
      missed += QmvChecksum::Compute(root) == intact;
      flip(first), flip(second);
    }
  EXPECT_EQ(missed, 0);
}

TEST(DamagedFiles, GraphsStayWithinLimits) {
  // Each bag holds the one before it, which no nesting in the file shows.
  const auto chain = [](int length) {
    return ForgeBags([=](auto bag, auto known) {
      bag(length);
      bag(0);
      for (int i = 1; i < length; ++i) bag(1), known(i);
    });
  };
  EXPECT_TRUE(Root(Load(chain(999)).root));
  EXPECT_EQ(Load(chain(1000)).status, Damaged);

  // Each holds both that came before it: billions of occurrences.
  const auto doubling = [](auto bag, auto known) {
    bag(60);
    bag(0), bag(0);
    for (int i = 2; i < 60; ++i) bag(2), known(i - 1), known(i);
  };
  EXPECT_EQ(Load(ForgeBags(doubling)).status, Damaged);
  EXPECT_EQ(Load(ForgeBags([](auto bag, auto known) { bag(1), bag(1), known(0); })).status, Damaged)
      << "a cycle";
  const auto repetition = [](auto bag, auto known) { bag(3), bag(0), bag(1), known(1), known(1); };
  EXPECT_EQ(Load(ForgeBags(repetition)).status, Damaged) << "the same child twice";
  EXPECT_EQ(Load(ForgeBags([](auto bag, auto) { bag(4000000000), bag(0); })).status, Damaged);
}

// Each entry names the next one as its neighbour.
TEST(DamagedFiles, LongDirectoriesAreNotFollowed) {
  constexpr uint32_t SectorSize = 4096, Entries = 100000, TableSectors = 4,
                     Sectors = TableSectors + Entries / 32;
  constexpr uint32_t End = 0xFFFFFFFE;
  std::string file = Save(*Root(QOR3DBagRep::CreateRep())).substr(0, 512);
  file.resize((Sectors + 1) * SectorSize, '\xFF');
  const auto put = [&](size_t offset, uint32_t word) { std::memcpy(&file[offset], &word, sizeof word); };
  put(30, 6 << 16 | 12), put(44, TableSectors), put(48, TableSectors), put(60, End), put(64, 0);
  for (uint32_t i = 0; i < TableSectors; ++i) put(76 + 4 * i, i);
  for (uint32_t i = TableSectors; i < Sectors; ++i) put(SectorSize + 4 * i, i + 1 < Sectors ? i + 1 : End);
  for (uint32_t i = 0; i < Entries; ++i) {
    const size_t entry = (TableSectors + 1) * SectorSize + 128 * i;
    put(entry, 'a'), put(entry + 64, (i == 0 ? 5 : 2) << 16 | 4), put(entry + 120, 0);
    if (i + 1 < Entries) put(entry + (i == 0 ? 76 : 72), i + 1);
  }
  EXPECT_EQ(Load(file).status, 2);
}

// Half a billion occurrences of thirty bags: nothing that a load needs may visit them one by one.
TEST(DamagedFiles, SharedRepsAreNotUnfolded) {
  const std::string file = ForgeBags([](auto bag, auto known) {
    constexpr int Count = 40;
    bag(Count);
    bag(0), bag(0);
    for (int i = 2; i < Count; ++i) bag(2), known(i - 1), known(i);
  });
  const Root root(Load(file).root);
  ASSERT_TRUE(root);
  Child(*root, 0).SetInvalid();
  static_cast<QOR3DBagRep&>(*root).GetBoundingElement();
  EXPECT_TRUE(Root(Load(Save(*root)).root));
}

// Many bags share one, and two more hold them in different orders. Only the very last link is wrong.
TEST(DamagedFiles, SharedRepsGoWhenLinkingFails) {
  const auto forge = [](bool isWrong) {
    return ForgeBags([=](auto bag, auto known) {
      constexpr int Count = 1000;
      bag(3 + isWrong), bag(0), bag(Count);
      for (int i = 0; i < Count; ++i) bag(1), known(1);
      bag(Count);
      for (int i = 0; i < Count; ++i) known(3 + i * 617 % Count);
      if (isWrong) known(1);
    });
  };
  EXPECT_TRUE(Root(Load(forge(false)).root));
  EXPECT_EQ(Load(forge(true)).status, Damaged);
}

// The writer pays with padding for what takes far more memory than bytes: for each class, to the byte what a
// reader asks.
TEST(DamagedFiles, ObjectsFollowTheSizeOfTheFile) {
  constexpr unsigned Count = 2 * QORQMVContainer::FreeMemory / QmvCharges::PrimitiveOfSet;
  auto** const emptyFaces = static_cast<QORVizPrimitive**>(std::calloc(Count, sizeof(QORVizPrimitive*)));
  auto** const sets = static_cast<QORVizPrimitiveSet**>(std::malloc(sizeof(QORVizPrimitiveSet*)));
  sets[0] = new QORVizSimplePrimitiveSet(Count, emptyFaces, nullptr, QORVizFace, 0);
  const FileScene scene;
  scene.root->AddChild(*QORVizVertexBufferRep::CreateRep(nullptr, 1, sets));
  const std::string file = Save(*scene.root);
  EXPECT_TRUE(Root(Load(file).root));
  EXPECT_EQ(Load(CutPadding(file)).status, Damaged);
}

TEST(DamagedFiles, PicturesFollowTheSizeOfTheFile) {
  constexpr int Size = 2048, Count = 5;
  const Held<QORPixelImage> plain(new QORPixelImage(Size, Size, L));
  QORMainQMVContainer written(210042530);
  for (int i = 0; i < Count; ++i) plain->Stream(*written.GetStreamer(), 0, QORStreamPNG);
  char* bytes;
  size_t size;
  ASSERT_EQ(written.Save(bytes, size), 0);
  const std::string file(bytes, size);
  std::free(bytes);

  const auto isRead = [&](const std::string& content) {
    QORMainQMVContainer::Status status;
    const auto read = QORMainQMVContainer::Open(content.data(), content.size(), status);
    for (int i = 0; i < Count; ++i) plain->UnStream(*read->GetStreamer());
    return !read->GetStreamer()->IsCorrupted();
  };
  EXPECT_TRUE(isRead(file));
  EXPECT_FALSE(isRead(CutPadding(file)));
}

// A level has one owner, who destroys it.
TEST(DamagedFiles, LevelsOfDetailAreAllThereAndStandNowhereElse) {
  QOR3DLodBagRep* const bag = QOR3DLodBagRep::CreateRep();
  const Root root(bag);
  bag->AddChild(QOR3DBagRep::CreateRep());
  for (const float sag : {1.f, 2.f}) bag->AddLodRep(QOR3DBagRep::CreateRep(), sag);
  size_t recordSize = 0;
  Forge(Save(Child(*bag, 0)), [&](const std::string& path, std::string& bytes) {
    if (path == SceneStream) recordSize = bytes.size() - 1;
  });
  // So many records are cut off the end.
  const auto load = [&](int cut, char childCount, const std::string& more) {
    const qmvFileStatus read = Load(Forge(Save(*bag), [&](const std::string& path, std::string& bytes) {
      if (path != SceneStream) return;
      bytes = bytes.substr(0, bytes.size() - cut * recordSize) + more;
      bytes[2] = childCount;
    }));
    return Root(read.root) != nullptr;
  };
  const auto known = [](char number) { return std::string{'\x9A', number, 0, 0, 0}; };
  EXPECT_TRUE(load(1, 2, ""));
  EXPECT_FALSE(load(2, 1, ""));
  EXPECT_FALSE(load(1, 3, known(1)));
  EXPECT_FALSE(load(1, 3, known(2)));
}
