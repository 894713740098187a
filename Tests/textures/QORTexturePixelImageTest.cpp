/*
 * Checks texture images on their own and in the list that shares them by file name. GetImage reads
 * a file once, puts the image in the list and returns the same object the next time, and the list
 * holds a reference of its own. The list is static and outlives a test, so the SharedImages
 * fixture empties it at the end. Further tests cover transparency, copies, equality, storage IDs
 * and notifications.
 */
#include <gtest/gtest.h>

#include "ImageGroups.h"
#include "System/list.h"
#include "materials/QORMaterialNotification.h"
#include "support/TemporaryDirectory.h"
#include "textures/QORTexturePixelImage.h"

namespace {

// A single alpha of 254 makes an image transparent. The same bytes mean different things by
// format: read as LA, the opaque ones have alphas 2, 255, 5 and 255, and read as L there is no
// alpha at all.
TEST(QORTexturePixelImage, KnowsTransparentPixels) {
  const unsigned char opaque[] = {1, 2, 3, 255, 4, 5, 6, 255}, transparent[] = {1, 2, 3, 255, 4, 5, 6, 254};
  EXPECT_FALSE(New<QORTexturePixelImage>(2, 1, RGBA, +opaque)->IsTransparent());
  EXPECT_TRUE(New<QORTexturePixelImage>(2, 1, RGBA, +transparent)->IsTransparent());
  EXPECT_TRUE(New<QORTexturePixelImage>(4, 1, LA, +opaque)->IsTransparent());
  EXPECT_FALSE(New<QORTexturePixelImage>(8, 1, L, +transparent)->IsTransparent());
  EXPECT_FALSE(
      QORHolder<QORTexturePixelImage>(new QORTexturePixelImage(*New<QORPixelImage>(
                                          2, 1, RGBA, const_cast<unsigned char*>(opaque), QORPixelsKeep)))
          ->IsTransparent());

  const auto image = New<QORTexturePixelImage>(2, 1, RGBA, +transparent);
  std::vector<unsigned char> pixels(opaque, opaque + 8);
  image->SetStorageID(5);
  // Modify refuses this and returns 1. The image must then be as before: still transparent and, as
  // checked after the second refusal, with its storage ID.
  EXPECT_EQ(image->Modify(2, 1, RGBA, pixels.data(), QORPixelsKeep), 1);
  EXPECT_TRUE(image->IsTransparent());
  EXPECT_EQ(image->Modify(2, 1, BILEVEL, nullptr, QORPixelsOwn), 1);
  EXPECT_EQ(image->GetStorageID(), 5u);
  EXPECT_EQ(image->Modify(2, 1, RGBA, pixels.data(), QORPixelsOwn), 0) << "the caller keeps the pixels";
  // New pixels were accepted, so transparency is worked out again from them, and the storage ID
  // goes back to 0 because the driver's copy no longer fits.
  EXPECT_FALSE(image->IsTransparent());
  EXPECT_EQ(image->GetStorageID(), 0u);
  EXPECT_EQ(image->ChangeFormat(LA), 0);
  // The alphas were all 255 before the change of format, but now the presence of an alpha channel
  // decides and not its values.
  EXPECT_TRUE(image->IsTransparent()) << "nobody looked";
}

TEST(QORTexturePixelImage, CopiesAnyImage) {
  // 0xA0 is 1010 0000 in bits. The highest bit is the first pixel, so three pixels are 1, 0, 1,
  // which become 255, 0, 255 in grey.
  const unsigned char bits = 0xA0;
  const auto bilevel = New<QORPixelImage>(3, 1, BILEVEL, const_cast<unsigned char*>(&bits), QORPixelsKeep);
  const QORHolder<QORTexturePixelImage> grey(QORTexturePixelImage::Create(*bilevel));
  EXPECT_EQ(grey->GetFormat(), L);
  EXPECT_EQ(PixelsOf(*grey), (std::vector<int>{255, 0, 255}));
  int count = 0;
  for (const QORPixelImageFormat format : {RGBA_f, R_f, RGBA_16f, RGBA_S3TC_DXT5}) {
    const auto image =
        format == RGBA_16f ? New<QORPixelImage>(4, 4, format) : NewFilled<QORPixelImage>(count, 4, 4, format);
    const QORHolder<QORTexturePixelImage> copy(QORTexturePixelImage::Create(*image));
    EXPECT_EQ(PixelsOf(*copy), PixelsOf(*image)) << format;
    // The order of lines in compressed blocks is kept beside the pixels. A copy that lost it could
    // have the same bytes and still be read upside down.
    EXPECT_EQ(copy->GetDXTnLineProgression(), image->GetDXTnLineProgression());
  }
}

class SharedImages : public testing::Test {
 protected:
  // This runs before the directory member is destroyed, and it keeps images of one test from being
  // found by the next.
  ~SharedImages() override { QORTexturePixelImage::EmptyList(); }

  QORString Write(const char* name, const char* format, const QORTexturePixelImage& image) {
    const QORString path(directory.Path(name).c_str());
    // WriteToFile is not a const method, hence the cast. The path is returned in the form that
    // GetImage takes, so it can serve as the name in the list.
    EXPECT_EQ(const_cast<QORTexturePixelImage&>(image).WriteToFile(format, path), 0) << name;
    return path;
  }

  TemporaryDirectory directory;
};

TEST_F(SharedImages, FilesAreReadOnce) {
  const unsigned char pixels[] = {1, 2, 3, 4, 5, 6};
  const auto image = New<QORTexturePixelImage>(1, 2, RGB, +pixels);
  const std::vector<int> expected(pixels, pixels + 6);
  // The last two names differ just in the case of the ending, which tests that DDS is recognised
  // in either case.
  for (const auto& [name, format] :
       {std::pair("a.png", "PNG"), std::pair("a.bmp", "BMP"), std::pair("a.tif", "TIFF"),
        std::pair("a.dds", "DDS"), std::pair("a.DDS", "dds")}) {
    SCOPED_TRACE(name);
    const QORString path = Write(name, format, *image);
    QORTexturePixelImage* const read = QORTexturePixelImage::GetImage(path, QORReadOnly);
    ASSERT_TRUE(read);
    EXPECT_EQ(PixelsOf(*read), expected);
    EXPECT_EQ(read->GetPathName(), path);
    EXPECT_TRUE(read->IsReadOnly());
    // The same pointer shows that the second call took the image from the list instead of reading
    // the file again.
    EXPECT_EQ(QORTexturePixelImage::GetImage(path, QORReadOnly), read);
    EXPECT_EQ(QORTexturePixelImage::GetImageFromList(path), read);
  }
  // One entry for each of the five names, though each was asked for several times.
  EXPECT_EQ(QORTexturePixelImage::GetListLength(), 5);
  EXPECT_EQ(QORTexturePixelImage::GetImage("", QORReadOnly), nullptr);
  EXPECT_EQ(QORTexturePixelImage::GetImage(directory.Path("none.png").c_str(), QORReadOnly), nullptr);

  const QORHolder<QORTexturePixelImage> cube = NewTexture(QORCubicEnvMap, 4, 4, RGB);
  // PNG cannot hold the six faces of a cube, so writing is refused, and no file may be left
  // behind.
  EXPECT_EQ(cube->WriteToFile("PNG", directory.Path("cube.png").c_str()), 1);
  EXPECT_FALSE(std::filesystem::exists(directory.Path("cube.png")));
  const QORString path = Write("cube.dds", "dds", *cube);
  // Read as a plain image, the cube gives its first face.
  EXPECT_EQ(PixelsOf(*QORTexturePixelImage::GetImage(path, QORReadWrite)), ContentsOf(*cube)[0]);
  EXPECT_NE(cube->WriteToFile("DDS", directory.Path("cube.png").c_str()), 0) << "a failure is told";
}

TEST_F(SharedImages, AreReadOnceTheirFileIsMended) {
  const auto image = NewTexture(QORPlainTexture, 8, 8, RGB);
  const QORString path = Write("late.png", "PNG", *image);
  const std::string whole = directory.Read("late.png");
  // Once with half of the file and once with an empty one.
  for (const size_t length : {whole.size() / 2, size_t{0}}) {
    directory.Write("late.png", whole.substr(0, length));
    // The second attempt shows that a failed read leaves no broken image in the list that would be
    // found by its name.
    for (int attempt = 0; attempt < 2; ++attempt)
      EXPECT_EQ(QORTexturePixelImage::GetImage(path, QORReadOnly), nullptr);
  }
  directory.Write("late.png", whole);
  EXPECT_TRUE(QORTexturePixelImage::GetImage(path, QORReadOnly));
}

TEST_F(SharedImages, PathsMayHaveVariables) {
  const char* const variable = "QORGraphicPath";
  Write("a.dds", "DDS", *NewTexture(QORPlainTexture, 8, 8, RGB));
  // The test sets the variable and removes it at the end, so it must not run where the variable
  // already has a value that others need.
  ASSERT_EQ(std::getenv(variable), nullptr);
  setenv(variable, directory.Path("").c_str(), 1);
  EXPECT_TRUE(QORTexturePixelImage::GetImage("${QORGraphicPath}/a.dds", QORReadOnly));
  unsetenv(variable);
}

TEST_F(SharedImages, ListHoldsAReference) {
  auto image = New<QORTexturePixelImage>(1, 1, RGB);
  EXPECT_EQ(QORTexturePixelImage::AddList(image.get()), 0);
  // 1 says that the image was in the list already. The list takes no second reference then, as the
  // count below shows.
  EXPECT_EQ(QORTexturePixelImage::AddList(image.get()), 1);
  EXPECT_EQ(QORTexturePixelImage::GetImageFromList(0), image.get());
  EXPECT_EQ(QORTexturePixelImage::GetImageFromList(1), nullptr);
  // The holder, the list and this call make three references. The next line gives back the one
  // taken here.
  EXPECT_EQ(image->AddRef(), 3u);
  image->Release();
  EXPECT_EQ(QORTexturePixelImage::RemoveList(image.get()), 0);
  EXPECT_EQ(QORTexturePixelImage::RemoveList(image.get()), 1);
  EXPECT_EQ(QORTexturePixelImage::AddList(image.get()), 0);
  // The holder lets go of its pointer and its reference is given back, which leaves the list as
  // the last owner.
  image.release()->Release();
  EXPECT_EQ(QORTexturePixelImage::GetListLength(), 1);
  // This gives back the reference of the list itself. The image is destroyed, and it must take
  // itself out of the list on the way.
  QORTexturePixelImage::GetImageFromList(0)->Release();
  EXPECT_EQ(QORTexturePixelImage::GetListLength(), 0) << "one who gives back too much leaves no dead image";
}

// Names can change while an image is in the list, so a search must follow the present names and
// not those at the time of AddList.
TEST_F(SharedImages, AreFoundByTheNamesTheyHaveNow) {
  QORHolder<QORTexturePixelImage> images[3];
  // Returns the place in images of the one that was found, or -1 if there is none.
  const auto find = [&](const char* name) {
    const auto* const found = QORTexturePixelImage::GetImageFromList(name);
    return found ? std::ranges::find(images, found, &QORHolder<QORTexturePixelImage>::get) - images : -1;
  };
  for (auto& image : images) {
    image = New<QORTexturePixelImage>(1, 1, RGB);
    image->SetPathName("wood");
    QORTexturePixelImage::AddList(image.get());
  }
  EXPECT_EQ(find("wood"), 0);
  images[0]->SetPathName("stone");
  images[2]->SetPathName("stone");
  EXPECT_EQ(find("wood"), 1);
  EXPECT_EQ(find("stone"), 0) << "the first in the list";
  QORTexturePixelImage::RemoveList(images[0].get());
  // Image 0 still has the name but has left the list, so the next one with that name is found.
  EXPECT_EQ(find("stone"), 2);
  images[0]->SetPathName("wool");
  images[1]->SetPathName("");
  // No result is below -1, so the sum is -3 only if all three searches fail. An image with an
  // empty name must not be found by it.
  EXPECT_EQ(find("wood") + find("wool") + find(""), -3);
}

TEST(QORTexturePixelImage, EqualByNameOrPixels) {
  const auto a = New<QORTexturePixelImage>(2, 2, RGB), b = New<QORTexturePixelImage>(2, 2, RGB);
  EXPECT_TRUE(a->IsEqual(*b));
  // The last byte of the picture, as 2 by 2 RGB pixels take 12 bytes.
  a->GetPixelsToModify()[11] = 1;
  EXPECT_FALSE(a->IsEqual(*b));
  a->SetPathName("x");
  b->SetPathName("x");
  // The pixels still differ, but the same name is enough.
  EXPECT_TRUE(a->IsEqual(*b));
  // Cube maps without names are not equal even when they are made alike.
  EXPECT_FALSE(NewTexture(QORCubicEnvMap, 4, 4, L)->IsEqual(*NewTexture(QORCubicEnvMap, 4, 4, L)));
}

TEST(QORTexturePixelImage, DriverCopiesAndSubscribers) {
  const auto a = New<QORTexturePixelImage>(1, 1, RGB), b = New<QORTexturePixelImage>(1, 1, RGB);
  a->SetStorageID(1), b->SetStorageID(2);
  // Reaches the images through no list of the test: both were merely created, and both must lose
  // their storage IDs.
  QORTexturePixelImage::SetAllImagePixelsModification();
  EXPECT_EQ(a->GetStorageID() + b->GetStorageID(), 0u);

  struct Subscriber {
    void Hear(const char*, void* sender, QORNotification* notification, void*, int) {
      from = sender;
      type = static_cast<QORMaterialNotification*>(notification)->GetMaterialNotificationType();
    }
    void* from = nullptr;
    // Starts with another type than the one that is sent, so the check below fails if Hear was not
    // called.
    QORMaterialNotificationType type = QORMaterialChanged;
  } subscriber;
  AddCallback(&subscriber, a.get(), QORMaterialNotification::ClassName(), &Subscriber::Hear);
  a->SendMaterialNotification(QORMaterialMappingChanged);
  EXPECT_EQ(subscriber.from, a.get());
  EXPECT_EQ(subscriber.type, QORMaterialMappingChanged);
}

}  // namespace
