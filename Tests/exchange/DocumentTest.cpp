/*
 * Checks the layers below the scene exchange one by one: the sets of pointers, the stream and the
 * package that carry a manifest with its blocks, the document that is read from them, and the
 * reader on top. Manifests and named blocks go in, and the tests look at the result code, the
 * printed text and what is held afterwards. When writing, a block without data but with a size is
 * one that is kept elsewhere; when reading, it counts as lost. Where input is refused, the tests
 * also check what has to stay as it was.
 */
#include <gmock/gmock.h>

#include "Engine/VisJSON.h"
#include "System/QORFiles.h"
#include "System/QORSysZipFile.h"
#include "base/QORSetOfObject.h"
#include "exchange/QORStrovTemplate.h"
#include "exchange/RoundTrip.h"
#include "support/ReportCapture.h"
#include "support/TemporaryDirectory.h"

using namespace strov;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// The document gets the manifest and one block "a" of eight digits, where each byte tells its own
// offset. What comes back is the text that was printed during reading.
std::string Read(QORStrovTemplate& document, const std::string& manifest) {
  testing::internal::CaptureStdout();
  const StrovBlock entries[] = {{StrovManifestName, manifest.data(), manifest.size()}, {"a", "01234567", 8}};
  EXPECT_TRUE(document.ReadFromEntries(entries));
  return testing::internal::GetCapturedStdout();
}

TEST(SetOfObject, GrowsByHalvesAndSortsWithoutDoubles) {
  int values[] = {5, 3, 9, 3, 1, 7};
  QORSetOfObject set;
  // The difference serves as the order, which is fine for numbers as small as these; large ones of
  // opposite sign would overflow.
  QORSortedSetOfObject sorted(0,
                              [](void* a, void* b) { return *static_cast<int*>(a) - *static_cast<int*>(b); });
  for (int& value : values) set += &value, sorted += &value;
  // Six members in room for seven: doubling from one would have given eight.
  EXPECT_EQ(QORSetOfObject(set).Capacity(), 7);
  (set += values) -= values;
  EXPECT_EQ(set.IsMember(values), 0);
  EXPECT_EQ(set[6], nullptr);

  ASSERT_EQ(sorted.Size(), 5);
  // The second 3 was refused as a double of the first, so looking it up leads to the address of
  // the one that came earlier.
  EXPECT_EQ(sorted[sorted.Find(&values[3])], &values[1]);
  sorted -= &values[0];
  EXPECT_EQ(sorted.Find(&values[0]), -1);
  // Sorted, the set was 1, 3, 5, 7, 9. Without the 5, index 2 holds the 7, which is values[5].
  EXPECT_EQ(sorted[2], &values[5]);
}

TEST(StrovContainer, AStreamIsWidenedAndPaddedAndExternalBlocksTakeNoRoom) {
  const StrovBlock blocks[] = {{"outside", nullptr, 100}, {"a", "xyz", 3}};
  char* stream;
  uint64_t size;
  ASSERT_EQ(BuildStrovStreamBuffer("[123]", blocks, stream, size), S_OK);
  // Five characters become ten bytes, and that length, 10 or "\n", stands in the first four. Two
  // zeros fill 14 up to 16, and "xyz" gets one more to reach 20. The outside block adds nothing.
  // Zeros before a digit are written with three octal digits, or the digit would become part of
  // the escape.
  EXPECT_EQ(std::string(stream, size), std::string("\n\0\0\0[\0001\0002\0003\0]\0\0\0xyz\0", 20));
  ::operator delete(stream);
  EXPECT_EQ(BuildStrovStreamBuffer("", blocks, stream, size), E_FAIL);
  // A size of 2^32 doesn't fit into 32 bits. The pointer isn't null, so this block is not an
  // outside one, and it has to be refused before its data is read.
  const StrovBlock huge[] = {{"a", "", uint64_t{1} << 32}};
  EXPECT_EQ(BuildStrovStreamBuffer("{}", huge, stream, size), E_FAIL);
}

TEST(StrovContainer, APackageWithABadNameLeavesTheFormerFile) {
  const TemporaryDirectory directory;
  const QORUnicodeString path = directory.Path("p.strov").c_str();
  ASSERT_EQ(WriteStrovPackage(path, "{}", {{{"b", "12", 2}, {"outside", nullptr, 5}}}), S_OK);
  // A name that leads upwards, an absolute one, an empty one and that of the manifest itself. The
  // file from the first call must survive all four attempts.
  for (const char* name : {"../b", "/b", "", "manifest.json"})
    EXPECT_EQ(WriteStrovPackage(path, "{}", {{{name, "12", 2}}}), E_FAIL) << name;
  QORSysZipFile zip;
  ASSERT_EQ(zip.OpenZip(path, QORSysZipFile::Read), S_OK);
  std::vector<std::string> names;
  std::vector<uint64_t> sizes;
  zip.BrowseZip(names, sizes);
  EXPECT_THAT(names, ElementsAre("manifest.json", "b"));
}

TEST(StrovDocument, PacksBuffersOfOneKindAndFormatBelowTheLimit) {
  QORStrovTemplate document;
  document.SetMaxBinarySize(100);
  std::vector<std::string> places;
  // With a limit of 100, 40 opens binary 0 and 150 gets one of its own. The next 40 fits behind
  // the first at 40, format 2 opens another, and the last 40 would make 120 in binary 0 and so
  // opens binary 3. Images don't share, however small they are.
  const QORStrovBufferRecord wanted[] = {
      {0, 40, 0, IndexData, 1}, {0, 150, 0, IndexData, 1}, {0, 40, 0, IndexData, 1}, {0, 8, 0, IndexData, 2},
      {0, 40, 0, IndexData, 1}, {0, 4, 0, ImageData, 0},   {0, 4, 0, ImageData, 0}};
  for (QORStrovBufferRecord buffer : wanted) {
    // Each buffer is filled with its own letter at once, so that the count after CompactBinaries
    // shows whether bytes were lost or overwritten.
    std::fill_n(document.AddBinaryBuffer(buffer), buffer.m_Size, 'a' + places.size());
    document.AddBuffer(buffer);
    places.push_back(document.BinaryAt(buffer.m_Binary)->m_Uri + '@' + std::to_string(buffer.m_ByteOffset));
  }
  document.CompactBinaries();
  EXPECT_THAT(places,
              ElementsAre("IndexData_0.bin@0", "IndexData_1.bin@0", "IndexData_0.bin@40", "IndexData_2.bin@0",
                          "IndexData_3.bin@0", "ImageData_0.bin@0", "ImageData_1.bin@0"));
  for (int i = 0; i < 7; ++i)
    EXPECT_EQ(std::ranges::count(document.GetBufferBytes(i), 'a' + i), wanted[i].m_Size);
}

TEST(StrovDocument, ReadsWhatItCanAndPrintsTheRest) {
  QORStrovTemplate document;
  const std::string printed = Read(document, R"({"header": {"version": "3.1", "unit": "inch"}, "root": "x",
    "binaries": [5, {"extUri": "far"}, {"uri": "a", "byteLength": 100}],
    "buffers": [{"binary": 1, "byteOffset": 4, "byteLength": 4}, {"binary": 1, "byteOffset": 5, "byteLength": 4},
                {"binary": 1, "byteOffset": 9223372036854775807, "byteLength": 9223372036854775807}],
    "nodes": [{"type": "Node3D", "matrix": [1, 2], "children": [1, "two", 3]}, {"type": "Mesh"}, {"type": "Node3D"}],
    "materialApplications": [{"material": 0, "layer": 4294967294}],
    "lights": [{"type": "disk", "radius": 2}],
    "cameras": [{"exposure": 1, "toneMapper": {"type": "Photographic", "exposure": 2}}]})");
  // Several faults stand in one manifest, and each must leave its message without stopping the
  // sections that follow.
  for (const char* message :
       {"no callback provided", "Problem in Strov json\nNot a valid int\n",
        "matrix field array size not proper", "Node is not a type of Node3D or External",
        "Mandatory section renderFrames not present in json file"})
    EXPECT_THAT(printed, HasSubstr(message));
  EXPECT_EQ(document.m_Header.m_Unit, Inch);
  // Binary 1 is the third entry of the list, since the 5 gets no number. Offset 4 and length 4 cut
  // "4567" out of the block.
  EXPECT_THAT(document.GetBufferBytes(0), ElementsAre('4', '5', '6', '7'));
  // Buffer 1 ends at 5 + 4 = 9, beyond the eight bytes that are there, whatever the 100 in the
  // manifest says. In buffer 2, offset plus length overflows 64 bits; 3 and -1 don't exist.
  for (const int buffer : {1, 2, 3, -1}) EXPECT_TRUE(document.GetBufferBytes(buffer).empty());
  // The third node is good, but it comes after one that is refused and isn't read any more.
  ASSERT_EQ(document.GetNodeCount(), 1);
  EXPECT_THAT(document.GetNode(0)->m_Entries, ElementsAre(1, 3));
  EXPECT_EQ(document.MaterialApplicationAt(0)->m_Layer, NoLayer);
  EXPECT_EQ(document.LightAt(0)->m_DiskRadius, 2);
  // The exposure of the tone mapper wins over the camera's own value of 1.
  EXPECT_EQ(document.CameraAt(0)->m_Exposure, 2);
}

// Otherwise a host would take what is left for the whole.
TEST(StrovReader, RefusesBlocksThatAreDamagedOrCutOff) {
  const TemporaryDirectory folder;
  const std::string path = folder.Path("p");
  const std::string manifest = R"({"header": {"generator": "ZedUvovAza"}, "lights": [], "lightInstances": [],
                                   "binaries": [{"uri": "b", "byteLength": 8}]})";
  const std::string withoutHeader = "{" + manifest.substr(manifest.find(R"("lights")"));
  const auto archive = [&](const char* block, bool hasHeader = true) {
    const std::string& text = hasHeader ? manifest : withoutHeader;
    QORSysZipFile zip;
    zip.OpenZip(path.c_str(), QORSysZipFile::Write);
    zip.AddBuffer(StrovManifestName, text.data(), text.size());
    // The block must stand in the archive byte for byte, since `damaged` looks for its digits in
    // the finished file.
    zip.AddBuffer(block, "01234567", 8, 0);
    EXPECT_EQ(zip.Close(), S_OK);
    return folder.Read("p");
  };
  const auto damaged = [](std::string file) {
    file[file.find("01234567")] = '1';
    return file;
  };
  const auto renamed = [](std::string file) {
    // The name "b" becomes "c" in the directory, while the entry itself still says "b".
    ++file[file.rfind("PK\5\6") - 1];  // the directory ends with the block's name
    return file;
  };
  const std::string stream = StreamOf(manifest, "01234567");
  // The manifest asks for "b". If the archive has only "c", nothing is refused, and damage in "c"
  // stops the lights but not the scene. Without the header, the lights load in spite of that
  // damage.
  const struct {
    const char* name;
    std::string file;
    bool holdsScene, holdsLights;
  } cases[] = {{"archive", archive("b"), true, true},
               {"damaged archive", damaged(archive("b")), false, false},
               {"archive with damage to the block's name", renamed(archive("b")), false, false},
               {"archive without the block", archive("c"), true, true},
               {"archive with something behind it", archive("b") + "x", true, true},
               {"archive with damage where the scene doesn't look", damaged(archive("c")), true, false},
               {"the same without units", damaged(archive("c", false)), true, true},
               {"stream", stream, true, false},
               {"stream that is cut short", stream.substr(0, stream.size() - 1), false, false}};
  for (const auto& [name, file, holdsScene, holdsLights] : cases) {
    folder.Write("p", file);
    ReportCapture reports;
    Printed output;
    QORRep* root = nullptr;
    std::vector<QOR3DLightSourceRep*> lights;
    const bool opens = QORStrovReader().Open(path.c_str(), root);
    const bool loads = QORStrovReader().LoadLight(path.c_str(), lights);
    output.Take();
    EXPECT_EQ(opens, holdsScene) << name;
    EXPECT_EQ(loads, holdsLights) << name;
    // One report for each refusal: two if both calls fail, none if both succeed.
    EXPECT_EQ(reports.Take().size(), !holdsScene + !holdsLights) << name;
    if (root) root->Destroy();
  }
  const Printed quiet;
  for (const uint64_t size : {0, 8}) {  // an empty block has no data to lose
    const StrovBlock entries[] = {{StrovManifestName, manifest.data(), manifest.size()},
                                  {"b", nullptr, size}};
    EXPECT_EQ(QORStrovTemplate().ReadFromEntries(entries), size == 0);
  }
}

}  // namespace
