/*
 * Checks how material services find files, and how they build textures and effects from them,
 * along with the iterator over a single material. The fixture creates a temporary directory and
 * points the two search paths at it through environment variables, so lookups depend on files the
 * tests put there. Find turns results back into paths relative to that directory, which makes them
 * comparable.
 */
#include <cstdlib>
#include <filesystem>
#include <gtest/gtest.h>

#include "System/QORHolder.h"
#include "System/QORString.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORVisMaterialIterator.h"
#include "materials/QORVisMaterialServices.h"
#include "support/TemporaryDirectory.h"
#include "textures/QORTexturePixelImage.h"

namespace {

using Services = QORVisMaterialServices;

class MaterialFiles : public testing::Test {
 protected:
  MaterialFiles() {
    setenv("QORUserSettingPath", directory.Path("user").c_str(), 1);
    setenv("QORGraphicPath", directory.Path("graphic").c_str(), 1);
  }
  // The variables belong to the whole process and would otherwise lead later tests to a directory
  // that is gone.
  ~MaterialFiles() override {
    unsetenv("QORUserSettingPath");
    unsetenv("QORGraphicPath");
  }

  // The content is a single letter, enough for a lookup but not for anything that parses the file.
  void Create(const std::string& file) {
    std::filesystem::create_directories(std::filesystem::path(directory.Path(file)).parent_path());
    directory.Write(file, "x");
  }
  // Where the name leads below the directory; empty when nothing is found.
  std::string Find(const char* name, int kind) {
    // The path is passed in and replaced by the full one on success.
    QORString path(name);
    if (FAILED(Services::FindFullPath(path, kind))) return "";
    const std::string found = path.CastToCharPtr();
    // A result outside the directory is returned whole, so a wrong hit shows up in the failure
    // message.
    return found.starts_with(directory.Path("")) ? found.substr(directory.Path("").size()) : found;
  }

  TemporaryDirectory directory;
};

TEST_F(MaterialFiles, FoundInTheirFolders) {
  for (const char* file :
       {"user/texturesOVL/y/img.png", "user/texturesOVL/y/rgba/img.rgba", "user/materialsOVL/y/m.txt",
        "graphic/img.png", "graphic/shaders/s.fx", "outside.png"})
    Create(file);
  // Backslashes separate folders too, and leading folders are dropped until something fits:
  // x/y/img.png is found as y/img.png.
  EXPECT_EQ(Find("x\\y\\img.png", Services::Texture), "user/texturesOVL/y/img.png");
  // For raw textures the same name leads to the rgba subfolder and extension; a name that already
  // has both, as in the next check, is taken as it is.
  EXPECT_EQ(Find("x/y/img.png", Services::RawTexture), "user/texturesOVL/y/rgba/img.rgba");
  EXPECT_EQ(Find("y/rgba/img.rgba", Services::RawTexture), "user/texturesOVL/y/rgba/img.rgba");
  EXPECT_EQ(Find("y/m.txt", Services::Material), "user/materialsOVL/y/m.txt");
  // No folder z exists, so the bare file name is found in the graphic folder.
  EXPECT_EQ(Find("z/img.png", Services::Texture), "graphic/img.png");
  EXPECT_EQ(Find("s.fx", Services::Material), "graphic/shaders/s.fx");
  // The shader folder is searched for materials, not for textures.
  EXPECT_EQ(Find("s.fx", Services::Texture), "");
  EXPECT_EQ(Find("../outside.png", Services::Texture), "") << "folders are not left";
  EXPECT_EQ(Find(directory.Path("outside.png").c_str(), Services::Texture), "outside.png") << "as named";
  EXPECT_EQ(Find("", Services::Texture), "");
}

TEST_F(MaterialFiles, TexturesFromFiles) {
  std::filesystem::create_directories(directory.Path("graphic/textures"));
  // Real PNG files are needed here, since the textures are loaded and not merely located.
  const QORHolder<QORPixelImage> image(new QORPixelImage(3, 2, RGB));
  ASSERT_EQ(image->WriteToFile("PNG", directory.Path("graphic/textures/t.png").c_str()), 0);
  ASSERT_EQ(image->WriteToFile("PNG", directory.Path("graphic/u.png").c_str()), 0);
  const auto exists = [](QORTexturePixelImage* texture) {
    // The holder takes over the returned texture, which thus lasts no longer than the check.
    return QORHolder<QORTexturePixelImage>(texture) != nullptr;
  };
  EXPECT_TRUE(exists(Services::CreateTextureFromRessources("t.png")));
  // This file lies directly in the graphic folder, whereas resources are looked for in its
  // textures folder.
  EXPECT_FALSE(exists(Services::CreateTextureFromRessources("u.png")));
  EXPECT_FALSE(exists(Services::CreateTextureFromRessources(nullptr)));
  EXPECT_TRUE(exists(Services::CreateTexture("u.png", 1)));
  // With 0 the name is not searched for, so a bare name fails while the full path in the next
  // check works.
  EXPECT_FALSE(exists(Services::CreateTexture("u.png", 0)));
  EXPECT_TRUE(exists(Services::CreateTexture(directory.Path("graphic/u.png").c_str(), 0)));
  EXPECT_FALSE(exists(Services::CreateTexture("", 1)));
}

TEST_F(MaterialFiles, EffectsOfTheResources) {
  Create("graphic/cg/Damaged.fx");
  const auto getEffect = [](const char* name) {
    const QORHolder<QORGraphicMaterial> material(Services::CreateShaderFromRessources(name));
    // Tells two failures apart: no material at all gives "none", and a material whose file name is
    // empty gives "".
    return material ? std::filesystem::path(material->GetFileName().CastToCharPtr()).filename() : "none";
  };
  EXPECT_EQ(getEffect("TextureFontText2D.fx"), "TextureFontText2D.fx") << "the library brings it along";
  EXPECT_EQ(getEffect("Damaged.fx"), "") << "a material without an effect";
  EXPECT_EQ(getEffect("Missing.fx"), "none");
}

TEST(QORVisMaterialIterator, YieldsTheMaterialOnce) {
  const QORHolder<QORGraphicMaterial> material(new QORGraphicMaterial);
  const QORVisMaterialIteratorPtr iterator(material->CreateIterator());
  // The second round shows that First starts the iteration over, even after the end was reached.
  for (int round = 0; round < 2; ++round) {
    EXPECT_EQ(iterator->Next(), material.get());
    EXPECT_EQ(iterator->Next(), nullptr);
    iterator->First();
  }
}

}  // namespace
