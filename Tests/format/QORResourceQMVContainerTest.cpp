/*
 * Checks how images and textures are kept beside the main stream of a stored file and found again.
 * A test adds pictures to the resource container of a new file, or writes its records by hand,
 * saves it to bytes and opens these again. Images are then fetched through references in the main
 * stream, and textures by the range of bytes they take up. What matters throughout is identity:
 * the same picture comes back as one object, equal ones share their pixels until one is changed,
 * and damaged references give null.
 */
#include <gtest/gtest.h>
#include <random>

#include "System/QORRunOnThreads.h"
#include "format/QORDescribeQmv.h"
#include "format/QORResourceQMVContainer.h"
#include "support/ReportCapture.h"
#include "textures/ImageGroups.h"
#include "textures/QORVizAnimatedTexture.h"
#include "textures/TextureSupport.h"

namespace {

using File = QORMainQMVContainer;
using Image = QORHolder<QORTexturePixelImage>;

// The buffer comes from the C heap and is the caller's to free. The string is made with the size,
// because the bytes may contain zeros.
std::string Save(const File& file) {
  char* buffer;
  size_t size;
  EXPECT_EQ(file.Save(buffer, size), File::Success);
  const std::string bytes(buffer, size);
  std::free(buffer);
  return bytes;
}

// Failure shows as a null pointer, and the status is dropped. Callers keep the bytes for as long
// as they use the file.
std::unique_ptr<File> Open(const std::string& bytes) {
  File::Status status;
  return File::Open(bytes.data(), bytes.size(), status);
}

// The images that the references in the main stream name, as one thread reads them.
std::vector<Image> ReadImages(File& file, size_t count) {
  // A streamer of its own over the same buffer gives each thread its own reading position; the
  // container behind it is shared.
  const QORStreamer& references = *file.GetStreamer();
  QORStreamer streamer(references.GetBuffer(), references.GetLength(), *file.GetStreamer());
  std::vector<Image> images(count);
  for (Image& image : images) {
    QORTexturePixelImage* read;
    // Sets the pointer in any case, to null if the reference is bad, and hands over a reference
    // that the holder then takes.
    file.GetStreamer()->GetResourceQMVContainer()->GetResource(streamer, read);
    image.reset(read);
  }
  return images;
}

struct StoredImages : testing::Test {
  // Positions in the order of writing: one image of each type, then the first one again at Known,
  // two null images at Blank and Blank + 1, and the animation at Known + 3. That makes Known + 4
  // references.
  static constexpr size_t Known = std::size(AllTextureTypes), Blank = Known + 1, Animation = Known + 3,
                          Count = Known + 4;

  std::string Write(int version) {
    File file(version);
    QORStreamer& streamer = *file.GetStreamer();
    QORResourceQMVContainer& resources = *streamer.GetResourceQMVContainer();
    const auto animation = New<QORVizAnimatedTexture>(8, 8, RGB);
    for (const Image& image : images) resources.AddResource(streamer, image.get());
    for (QORTexturePixelImage* const image :
         {images[0].get(), (QORTexturePixelImage*)nullptr, (QORTexturePixelImage*)nullptr,
          (QORTexturePixelImage*)animation.get()})
      resources.AddResource(streamer, image);
    return Save(file);
  }

  // Each image gets a name made from its type, so that a mix-up shows in the name as well as in
  // the pixels.
  void SetUp() override {
    for (const QORTexturePixelImageType type : AllTextureTypes) {
      images.push_back(NewTexture(type, 8, 8, RGB));
      images.back()->SetPathName(("image" + std::to_string(type)).c_str());
    }
  }

  std::vector<Image> images;
};

TEST_F(StoredImages, AreSharedByAllWhoReadThem) {
  for (const int version : {1102110, QORDescribeQmv::NewestVersion}) {
    const std::string bytes = Write(version);
    const std::unique_ptr<File> file = Open(bytes);
    ASSERT_TRUE(file);
    std::vector<Image> read[4];
    std::atomic<size_t> next{0};
    // The right side of an assignment is evaluated first, so a thread takes its slot when it has
    // finished reading. The atomic counter keeps two of them from taking the same one.
    QORRunOnThreads(std::size(read), [&] { read[next++] = ReadImages(*file, Count); });
    for (size_t i = 0; i < images.size(); ++i) {
      SCOPED_TRACE(i);
      ASSERT_TRUE(read[0][i]);
      EXPECT_EQ(read[0][i]->GetTextureType(), images[i]->GetTextureType());
      EXPECT_EQ(read[0][i]->GetPathName(), images[i]->GetPathName());
      EXPECT_EQ(ContentsOf(*read[0][i]), ContentsOf(*images[i]));
    }
    // Added twice, stored once: both references lead to one object.
    EXPECT_EQ(read[0][Known], read[0][0]);
    // A null image doesn't come back as null but as a blank picture with this name, one object for
    // both references. The animation is what comes back as null.
    EXPECT_EQ(read[0][Blank]->GetPathName(), "blankTexture.JPEG");
    EXPECT_EQ(read[0][Blank + 1], read[0][Blank]);
    EXPECT_FALSE(read[0][Animation]);
    for (const std::vector<Image>& others : read) EXPECT_EQ(others, read[0]);

    // From now on the reference in the stream leads to the replacement, though the stream itself
    // is unchanged.
    file->GetStreamer()->GetResourceQMVContainer()->ReplaceResource(read[0][0].get(), images[0].get());
    EXPECT_EQ(ReadImages(*file, 1)[0], images[0]);
  }
}

TEST_F(StoredImages, DamageIsNoticed) {
  const std::string bytes = Write(QORDescribeQmv::NewestVersion);
  // A fixed seed gives the same damage in every run, so a failure can be repeated.
  std::mt19937 random(1);
  for (int i = 0; i < 500; ++i) {
    std::string damaged = bytes;
    damaged[random() % damaged.size()] = static_cast<char>(random());
    const std::unique_ptr<File> file = Open(damaged);
    // A changed byte may leave a file that can't be opened or lacks a part, or one that reads
    // well. Nothing is asked of the images; reading just has to come to an end.
    if (file && file->GetStreamer() && file->GetStreamer()->GetResourceQMVContainer())
      ReadImages(*file, Count);
  }

  // References into the midst of a record.
  const std::unique_ptr<File> file = Open(bytes);
  QORResourceQMVContainer& resources = *file->GetStreamer()->GetResourceQMVContainer();
  const int size = static_cast<int>(resources.GetResourceStreamer()->GetLength());
  // Goes from one before the first byte to one past the last, so both ends are crossed.
  for (int position = -1; position <= size; ++position) {
    QORStreamer writer;
    // A reference is a char 1 and the position of the record as an int, written by hand here to
    // point where no writer would.
    writer.WriteChar(1);
    writer.WriteInt(position);
    QORStreamer reader(writer.GetBuffer(), writer.GetLength(), writer.GetCurrentVersion());
    QORTexturePixelImage* image;
    resources.GetResource(reader, image);
    // An image and a corrupted stream exclude each other: some positions do hit a record, and
    // those must read without complaint.
    EXPECT_EQ(reader.IsCorrupted(), !image);
    if (image) image->Release();
  }
}

TEST_F(StoredImages, AVolumeWithTooManyLevelsIsDamaged) {
  File written(QORDescribeQmv::NewestVersion);
  QORStreamer& references = *written.GetStreamer();
  QORResourceQMVContainer& resources = *references.GetResourceQMVContainer();
  // The reference goes to the main stream and points to position 0, where the record written next
  // begins.
  references.WriteChar(1);
  references.WriteInt(0);
  QORStreamer& record = *resources.GetResourceStreamer();
  record.WriteInt(QORVolumeTextureWithMipMap);
  record.WriteString("");
  for (const int versionAndCoding : {0, 0}) record.WriteInt(versionAndCoding);
  // With 0 slices of 4 by 4 a level takes up no bytes, so the huge number of levels at the end
  // can't be caught by the data running out.
  for (const unsigned slicesAndSize : {0, 4, 4}) record.WriteUInt(slicesAndSize);
  record.WriteInt(RGB);
  record.WriteUInt(0xFFFFFFFF);
  const std::string bytes = Save(written);
  EXPECT_FALSE(ReadImages(*Open(bytes), 1)[0]);
}

// Older releases know nothing of references to equal pictures.
TEST(StoredPictures, AreThereOnceButImagesStayApart) {
  constexpr int Size = 64;
  // Noise hardly gets smaller by compression, so the size of the file tells how often the picture
  // is in it.
  std::vector<unsigned char> noise(3 * Size * Size);
  std::ranges::generate(noise, std::mt19937(1));
  const auto make = [&] { return New<QORTexturePixelImage>(Size, Size, RGB, noise.data()); };
  const Image pictures[] = {make(), make(), make()};
  for (const int version : {QORDescribeQmv::NewestVersion, 210042550}) {
    File written(version);
    QORStreamer& references = *written.GetStreamer();
    for (const Image& picture : pictures)
      references.GetResourceQMVContainer()->AddResource(references, picture.get());
    const std::string bytes = Save(written);
    // A picture has 3 * 64 * 64 = 12288 bytes. Three copies need about 36864, which is above the
    // limit of 24576; one copy and two references stay below it.
    EXPECT_EQ(bytes.size() < 2 * noise.size(), version == QORDescribeQmv::NewestVersion);

    // Two files that are open at once.
    const std::unique_ptr<File> files[] = {Open(bytes), Open(bytes)};
    const std::vector<Image> read = ReadImages(*files[0], 3), again = ReadImages(*files[1], 3);
    // The same address, so the pixels are shared by two images of one file, and next also across
    // two files.
    EXPECT_EQ(read[1]->GetPixelsToRead(), read[0]->GetPixelsToRead());
    EXPECT_EQ(again[0]->GetPixelsToRead(), read[0]->GetPixelsToRead());
    // Asking for pixels to modify parts this image from the others first. The flipped bit makes
    // sure that the value really changes.
    read[1]->GetPixelsToModify()[0] ^= 1;
    EXPECT_EQ(PixelsOf(*read[0]), PixelsOf(*pictures[0]));
    EXPECT_NE(PixelsOf(*read[1]), PixelsOf(*pictures[0]));
  }
}

TEST(StoredPictures, ReferOnlyToEarlierOnesWithPixels) {
  constexpr int Reference = -1, Size = 8;
  // Two records of two ints, at 0 and at 8, both references; the image asked for is the second.
  // Its target is before the stream, the first record, which has no pixels itself (0), the midst
  // of a record (4 and 12), the record itself (8), or far beyond the end.
  for (const int same : {INT_MIN, -1, 0, 4, Size, Size + 4, INT_MAX}) {
    File written(QORDescribeQmv::NewestVersion);
    QORStreamer& references = *written.GetStreamer();
    QORStreamer& records = *references.GetResourceQMVContainer()->GetResourceStreamer();
    for (const int number : {Reference, 0, Reference, same}) records.WriteInt(number);
    references.WriteChar(1);
    references.WriteInt(Size);
    EXPECT_FALSE(ReadImages(*Open(Save(written)), 1)[0]) << same;
  }
}

TEST(StoredTextures, AreFilesInTheResources) {
  using Format = IVisTextureFormat;
  const IVisTexturePtr textures[] = {Fill(Describe(8, 4, Format::eRGB8)),
                                     Fill(Describe(8, 4, Format::eRGB8, 4)),
                                     Fill(Describe(4, 4, Format::eRGBA8, 1, IVisTextureType::eTextureCube))};
  constexpr const char* Extensions[] = {"png", "dds", "dds"};
  constexpr int Count = std::size(textures);
  int begin[Count], end[Count], size = 0;
  File written(QORDescribeQmv::NewestVersion);
  QORResourceQMVContainer& resources = *written.GetStreamer()->GetResourceQMVContainer();
  // The second pass adds the same textures again and must get the same numbers and ranges, without
  // the stream growing.
  for (const bool isKnown : {false, true}) {
    for (int i = 0; i < Count; ++i) {
      QORString extension;
      EXPECT_EQ(resources.AddTexture(textures[i], begin[i], end[i], extension), i);
      EXPECT_EQ(extension, Extensions[i]);
      // The files lie end to end from 0 on, each beginning where the one before it ended.
      EXPECT_EQ(begin[i], i ? end[i - 1] : 0);
    }
    if (!isKnown) size = static_cast<int>(resources.GetResourceStreamer()->GetLength());
    EXPECT_EQ(end[Count - 1], size);
  }
  QORString extension;
  EXPECT_EQ(resources.AddTexture(nullptr, begin[0], end[0], extension), -1);
  EXPECT_TRUE(begin[0] == 0 && end[0] == 0);
  // The call with null has overwritten the first range with zeros. Its end is found again as the
  // beginning of the second.
  end[0] = begin[1];

  const std::string bytes = Save(written);
  const std::unique_ptr<File> file = Open(bytes);
  QORResourceQMVContainer& read = *QORResourceQMVContainer::Find(*file);
  IVisTexturePtr first, texture;
  // Going backwards leaves the texture of range 0 in the variable, to be compared with a second
  // read of that range.
  for (int i = Count - 1; i >= 0; --i) {
    read.GetTexture(begin[i], end[i], first);
    EXPECT_EQ(first, textures[i]);
  }
  read.GetTexture(begin[0], end[0], texture);
  EXPECT_EQ(texture.Get(), first.Get());
  // A negative start, an empty range, an end one past the stream, and a start within the first
  // file. The variable still holds a texture from before, which a failed call must clear.
  for (const auto& [from, to] :
       {std::pair(-1, 5), std::pair(5, 5), std::pair(0, size + 1), std::pair(3, size)}) {
    EXPECT_FALSE(read.GetTexture(from, to, texture));
    EXPECT_FALSE(texture);
  }
}

// Older releases know nothing of references to equal pictures.
TEST(StoredTextures, EqualPicturesAreThereOnceButTexturesStayApart) {
  constexpr int Count = 3, Layers = 4;
  for (const int version : {QORDescribeQmv::NewestVersion, 210042550}) {
    SCOPED_TRACE(version);
    IVisTexturePtr textures[Count];
    int begin[Count], end[Count];
    QORString extension;
    File written(version);
    QORResourceQMVContainer& resources = *written.GetStreamer()->GetResourceQMVContainer();
    for (int i = 0; i < Count; ++i) {
      textures[i] = Fill(Describe(64, 64, IVisTextureFormat::eRGB8, 1, IVisTextureType::eTexture2D, Layers));
      resources.AddTexture(textures[i], begin[i], end[i], extension);
      EXPECT_EQ(extension, "dds");
    }
    const bool isShared = version == QORDescribeQmv::NewestVersion;
    // In the newest version the second texture takes fewer than 10 bytes, room for a reference but
    // not for 64 * 64 texels. The older one stores it in full.
    EXPECT_EQ(end[1] - begin[1] < 10, isShared);

    const std::string bytes = Save(written);
    const std::unique_ptr<File> file = Open(bytes);
    QORResourceQMVContainer& read = *QORResourceQMVContainer::Find(*file);
    IVisTexturePtr own[Count], again;
    // Last one first, so that references are read before the texture they refer to has been asked
    // for.
    for (int i = Count - 1; i >= 0; --i) EXPECT_TRUE(read.GetTexture(begin[i], end[i], own[i]));
    read.GetTexture(begin[1], end[1], again);
    EXPECT_EQ(again.Get(), own[1].Get());
    EXPECT_EQ(VisTexture::GetSharedTexels(*own[0]), VisTexture::GetSharedTexels(*own[1]));
    const uint8_t blue[] = {0, 0, 255};
    // Writes one blue texel into the second texture. The shared texels must be parted before that,
    // or the two others would change with it.
    own[1]->Update(blue, IVisTextureFormat::eRGB8, 1, 1, 1, 0, true, true);
    EXPECT_EQ(own[0], textures[0]);
    EXPECT_EQ(own[2], textures[0]);
  }
}

// A driver may keep the texels of a texture to itself, where nobody can share or store them.
TEST(StoredTextures, ThatAreLentMayLackTexels) {
  const IVisTextureHeader header = Describe(8, 4, IVisTextureFormat::eRGB8);
  const IVisTexturePtr textures[] = {MakeTexture(header), Fill(header)};
  File written(QORDescribeQmv::NewestVersion);
  QORResourceQMVContainer& lender = *written.GetStreamer()->GetResourceQMVContainer();
  // Has to come before the textures are added, as they are what the borrower gets later.
  lender.LendTextures();
  int begin[2], end[2];
  QORString extension;
  const ReportCapture reports;
  for (int i = 0; i < 2; ++i) lender.AddTexture(textures[i], begin[i], end[i], extension);

  const std::string bytes = Save(written);
  const std::unique_ptr<File> file = Open(bytes);
  QORResourceQMVContainer& borrower = *QORResourceQMVContainer::Find(*file);
  borrower.BorrowTextures(lender);
  IVisTexturePtr own;
  // The range is known, so the call succeeds, but there are no texels to make a texture from and
  // the result is null.
  EXPECT_TRUE(borrower.GetTexture(begin[0], end[0], own));
  EXPECT_FALSE(own);
  EXPECT_TRUE(borrower.GetTexture(begin[1], end[1], own));
  // The borrower shares the texels of the lent texture itself, without a copy read from the bytes.
  EXPECT_EQ(VisTexture::GetSharedTexels(*own), VisTexture::GetSharedTexels(*textures[1]));
}

}  // namespace
