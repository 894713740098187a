/*
 * Checks the textures that are made of several images: levels, faces and slices. The tests follow
 * such a group from taking its parts, through copying, converting and streaming, to handing out
 * its first image. Reference counts show who holds a part, and ContentsOf compares the texels of
 * whole groups. ReadBack streams a record into a small texture of the same class, so whatever
 * differs from 1 by 1 in L must come from the record.
 */
#include <gtest/gtest.h>

#include "ImageGroups.h"
#include "stream/QORStreamer.h"
#include "textures/QORVizImageGroup.h"

namespace {

using Texture = QORHolder<QORTexturePixelImage>;

// References that others hold.
template <class T>
unsigned CountReferences(T* object) {
  // Release returns the count that is left, so the pair reads it without changing it. The object
  // needs another holder, or Release would destroy it. Holders in the test count too.
  object->AddRef();
  return object->Release();
}

TEST(QORVizImageGroup, TakesWhatFits) {
  const auto texture = New<QORVizTextureWithMipMap>(5, 2, RGB);
  EXPECT_EQ(texture->GetMipMapList(), nullptr);
  // Returns the level count after the offer, so an unchanged number means a refusal. The first
  // level must have the texture's size and format, and each later one half the sides of the last,
  // rounded down but at least 1: 5 by 2, 2 by 1, 1 by 1, and 1 by 1 again.
  const auto offer = [&](int width, int height, QORPixelImageFormat format) {
    texture->AddMipMap(New<QORVizMipMapPixelImage>(width, height, format).get());
    return texture->GetMipMapCount();
  };
  EXPECT_EQ(offer(5, 2, RGBA), 0u);
  EXPECT_EQ(offer(2, 1, RGB), 0u);
  EXPECT_EQ(offer(5, 2, RGB), 1u);
  EXPECT_EQ(offer(5, 2, RGB), 1u);
  EXPECT_EQ(offer(2, 1, RGB), 2u);
  EXPECT_EQ(offer(1, 1, RGB), 3u);
  EXPECT_EQ(offer(1, 1, RGB), 4u);
  texture->AddMipMap(nullptr);
  // Levels count from 1, so 0 and 5 both lie outside the four that were taken.
  EXPECT_EQ(texture->GetMipMap(0), nullptr);
  EXPECT_EQ(texture->GetMipMap(5), nullptr);
  // The holder in offer is gone by now, which leaves the texture's own reference.
  EXPECT_EQ(CountReferences(texture->GetMipMap(4)), 1u);

  const auto cube = New<QORVizCubicEnvMapWithMipMap>(4, 4, L);
  cube->AddFace(New<QORVizFacePixelImage>(4, 4, QORVizPositiveY, L).get());
  EXPECT_EQ(cube->GetFaceCount(), 0u) << "a face without levels";
  EXPECT_EQ(cube->GetMipMapCount(), 0u);
  const auto first = New<QORVizFaceWithMipMap>(4, 4, QORVizPositiveY, L);
  cube->AddFace(first.get());
  EXPECT_EQ(CountReferences(first.get()), 2u);
  // A second face for the same side replaces the first, whose reference is given back. Offering
  // the same face again must not add another: one is held here and one by the cube.
  const auto second = New<QORVizFaceWithMipMap>(4, 4, QORVizPositiveY, L);
  cube->AddFace(second.get());
  cube->AddFace(second.get());
  EXPECT_EQ(cube->GetFaceCount(), 1u);
  EXPECT_EQ(cube->GetFace(QORVizPositiveY), second.get());
  EXPECT_EQ(CountReferences(first.get()), 1u);
  EXPECT_EQ(CountReferences(second.get()), 2u);
  cube->AddFace(New<QORVizFaceWithMipMap>(4, 4, static_cast<QORViz_CubeMap>(6), L).get());
  EXPECT_EQ(cube->GetFaceCount(), 2u);
  EXPECT_EQ(cube->GetFace(static_cast<QORViz_CubeMap>(6)), nullptr);
}

TEST(QORVizImageGroup, CopiesShareAndDuplicatesDoNot) {
  for (const QORTexturePixelImageType type : AllTextureTypes) {
    SCOPED_TRACE(type);
    Texture texture = NewTexture(type, 4, 4, RGB);
    const Contents contents = ContentsOf(*texture);
    const Texture duplicate(static_cast<QORTexturePixelImage*>(texture->Duplicate()));
    if (type == QORPlainTexture) continue;
    EXPECT_EQ(duplicate->GetMetaObject(), texture->GetMetaObject());
    EXPECT_EQ(ContentsOf(*duplicate), contents);
    const Texture floats(static_cast<QORTexturePixelImage*>(texture->Duplicate(RGB_f)));
    EXPECT_EQ(floats->GetFormat(), RGB_f);
    EXPECT_EQ(ContentsOf(*floats).size(), contents.size());
    // Nothing is compressed here: the duplicate is still an object, but any images in it are
    // empty.
    const Texture failed(static_cast<QORTexturePixelImage*>(texture->Duplicate(RGBA_S3TC_DXT5)));
    for (const std::vector<int>& image : ContentsOf(*failed)) EXPECT_TRUE(image.empty());

    // ChangeFormat returns 1 for a refusal, which leaves the format as it was, and 0 for success.
    // Going from RGB to L leaves one byte in three, while the duplicate made earlier keeps its
    // own.
    EXPECT_EQ(texture->ChangeFormat(RGBA_S3TC_DXT5), 1);
    EXPECT_EQ(texture->GetFormat(), RGB);
    EXPECT_EQ(texture->ChangeFormat(L), 0);
    EXPECT_EQ(texture->GetFormat(), L);
    EXPECT_EQ(texture->GetbytesPerPixel(), 1);
    EXPECT_EQ(ContentsOf(*texture)[0].size() * 3, contents[0].size());
    EXPECT_EQ(ContentsOf(*duplicate), contents);
    texture->LockAsReadOnly();
    EXPECT_EQ(texture->ChangeFormat(RGB), 1);
  }
  auto cube = New<QORVizCubicEnvMap>(4, 4, RGB);
  cube->AddFace(New<QORVizFacePixelImage>(4, 4, QORVizNegativeY, RGB).get());
  // The copy holds the same face object, not a new one, so after the reset it is the face's last
  // holder.
  const QORHolder<QORVizCubicEnvMap> copy(new QORVizCubicEnvMap(*cube));
  EXPECT_EQ(copy->GetFace(QORVizNegativeY), cube->GetFace(QORVizNegativeY));
  cube.reset();
  EXPECT_EQ(CountReferences(copy->GetFace(QORVizNegativeY)), 1u);
}

// Reads a record into an empty texture of the same class.
Texture ReadBack(QORTexturePixelImageType type, const QORStreamer& written, unsigned length) {
  // The reader may be given fewer bytes than were written, which is how damaged records are made.
  QORStreamer reader(written.GetBuffer(), length, written.GetCurrentVersion());
  Texture texture;
  switch (type) {
    case QORTextureWithMipMap:
      texture = New<QORVizTextureWithMipMap>(1, 1, L);
      break;
    case QORVolumeTexture:
      texture = New<QORVizVolumeTexture>(1, 1, L);
      break;
    case QORVolumeTextureWithMipMap:
      texture = New<QORVizVolumeTextureWithMipMap>(1, 1, L);
      break;
    case QORCubicEnvMap:
      texture = New<QORVizCubicEnvMap>(1, 1, L);
      break;
    case QORCubicEnvMapWithMipMap:
      texture = New<QORVizCubicEnvMapWithMipMap>(1, 1, L);
      break;
    default:
      texture = New<QORTexturePixelImage>(1, 1, L);
  }
  texture->UnStream(reader);
  return texture;
}

TEST(QORVizImageGroup, StreamedTexturesComeBack) {
  for (const QORTexturePixelImageType type : AllTextureTypes) {
    for (const QORPixelImageFormat format : {L, LA, RGBA, RGBA_S3TC_DXT5, RGBA_f, B8G8R8A8}) {
      for (const QORStreamFormat coding : {QORStreamRaw, QORStreamPNG}) {
        SCOPED_TRACE(testing::Message() << "type " << type << ", format " << format << ", coding " << coding);
        const Texture texture = NewTexture(type, 5, 6, format);
        QORStreamer writer;
        EXPECT_EQ(texture->Stream(writer, 0, coding), S_OK);
        const Texture read = ReadBack(type, writer, writer.GetLength());
        EXPECT_EQ(read->GetFormat(), format);
        EXPECT_EQ(ContentsOf(*read), ContentsOf(*texture));
      }
    }
  }
}

TEST(QORVizImageGroup, DamagedRecordsLeaveNothing) {
  for (const QORTexturePixelImageType type : AllTextureTypes) {
    if (type == QORPlainTexture) continue;
    const Texture texture = NewTexture(type, 4, 4, RGB);
    QORStreamer writer;
    texture->Stream(writer, 0, QORStreamRaw);
    // Tries each cut, from nothing up to one byte short; a texture may come back without images or
    // with empty ones, but not with some of its texels.
    for (unsigned length = 0; length < writer.GetLength(); ++length)
      for (const std::vector<int>& image : ContentsOf(*ReadBack(type, writer, length)))
        ASSERT_TRUE(image.empty()) << "type " << type << ", length " << length;
  }

  // Slices that don't halve with the volume, and faces of several depths, are written but not read.
  const auto volume = New<QORVizVolumeTextureWithMipMap>(4, 4, L);
  // Both slices get three levels, though a volume two slices deep has one slice from its second
  // level on. The faces get 3 and 2 levels, so their depths differ.
  const auto cube = New<QORVizCubicEnvMapWithMipMap>(4, 4, L);
  for (int i = 0; i < 2; ++i) {
    int count = 0;
    const auto slice = New<QORVizSliceWithMipMap>(4, 4, L);
    AddLevels(*slice, 4, 4, 3, count);
    volume->AddSlice(slice.get());
    const auto face = New<QORVizFaceWithMipMap>(4, 4, static_cast<QORViz_CubeMap>(i), L);
    AddLevels(*face, 4, 4, 3 - i, count);
    cube->AddFace(face.get());
  }
  QORStreamer writer, cubeWriter;
  volume->Stream(writer, 0);
  cube->Stream(cubeWriter, 0);
  EXPECT_TRUE(ContentsOf(*ReadBack(QORVolumeTextureWithMipMap, writer, writer.GetLength())).empty());
  const Texture read = ReadBack(QORCubicEnvMapWithMipMap, cubeWriter, cubeWriter.GetLength());
  EXPECT_EQ(static_cast<QORVizCubicEnvMap&>(*read).GetFaceCount(), 0u);
  // The empty texture was 1 by 1, so a width of 4 shows that the size was taken from the record
  // before its faces were refused.
  int width, height;
  read->GetSize(width, height);
  EXPECT_EQ(width, 4) << "size and format stay";

  QORStreamer reader(cubeWriter.GetBuffer(), cubeWriter.GetLength(), cubeWriter.GetCurrentVersion());
  // Starts with another value so that the default must come from the call.
  QORStreamFormat format = QORStreamJPEG;
  QORVizCubicEnvMap::GetStreamFormat(reader, format);
  EXPECT_EQ(format, QORStreamDefault);
}

TEST(QORVizImageGroup, FirstImageOfATexture) {
  for (const QORTexturePixelImageType type : AllTextureTypes) {
    SCOPED_TRACE(type);
    const Texture texture = NewTexture(type, 4, 4, RGB);
    const QORHolder<QORPixelImage> image(ExtractPixelImageFromTexture(texture.get()));
    ASSERT_TRUE(image);
    EXPECT_EQ(PixelsOf(*image), ContentsOf(*texture)[0]);
    // The texture goes at the end of this statement, so the image must not depend on it. Blocks
    // are decoded to RGB on the way, while B8G8R8 below gives no image.
    const QORHolder<QORPixelImage> blocks(
        ExtractPixelImageFromTexture(NewTexture(type, 4, 4, RGB_S3TC_DXT1).get()));
    ASSERT_TRUE(blocks);
    EXPECT_EQ(blocks->GetFormat(), RGB);
    EXPECT_EQ(ExtractPixelImageFromTexture(NewTexture(type, 4, 4, B8G8R8).get()), nullptr);
  }
  const auto cube = New<QORVizCubicEnvMap>(4, 4, RGB);
  EXPECT_EQ(ExtractPixelImageFromTexture(cube.get()), nullptr);
  // A cube that has just this face still has no first image to give.
  cube->AddFace(New<QORVizFacePixelImage>(4, 4, QORVizNegativeX, RGB).get());
  EXPECT_EQ(ExtractPixelImageFromTexture(cube.get()), nullptr);
  EXPECT_EQ(ExtractPixelImageFromTexture(nullptr), nullptr);
}

}  // namespace
