// Geometry as a file, with its materials and light maps beside it.
#include <gtest/gtest.h>

#include "Image/QORPixelImage.h"
#include "exchange/RoundTrip.h"
#include "exchange/VisSceneExportServices.h"
#include "format/QORReadWriteQmv.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplication.h"
#include "materials/QORMaterialApplicationOperations.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialFactory.h"
#include "materials/VisMaterialValues.h"
#include "reps/QOR3DCustomRep.h"
#include "scenegraph/QORSceneGraph.h"
#include "scenegraph/QORSceneGraphImpl.h"
#include "support/Held.h"
#include "support/ReportCapture.h"
#include "support/Stage.h"
#include "textures/IVisTexture.h"
#include "textures/VisTextureFactory.h"

namespace {

Held<QORGraphicMaterial> MakeMaterial(float red) {
  Held<QORGraphicMaterial> material(new QORGraphicMaterial);
  // 0.75, like the other shares used here, is exact in binary, so it can be found in the text of a
  // manifest without a tail of rounding.
  material->SetColor(QORDiffuseColor, red, 0.5f, 0.25f);
  return material;
}

TEST(ExportServices, GeometryNamesTheMaterialsThatAreExportedBesideIt) {
  const Scene scene(MakeSquare(0, 0, 0, 1, 0xFF0000FF));
  const Held<QORGraphicMaterial> material = MakeMaterial(0.75f);
  static_cast<QOR3DRep&>(*scene).SetGraphicMaterial(material.get());

  VisSceneExportServices services;
  char* buffer = nullptr;
  int size = 0;
  ASSERT_EQ(services.ExportToQMV(scene.get(), buffer, size, VisSceneExportServices::DefaultOptions()), S_OK);
  // The export allocates the buffer and leaves it to the caller, who frees it with std::free. The
  // copy is what gets loaded at the end.
  const std::string file(buffer, size);
  std::free(buffer);
  // Exporting the geometry fills the list of materials. The next export takes its materials from
  // there, so the order of the two calls matters.
  ASSERT_EQ(services.GetMaterialList().size(), 1u);
  EXPECT_EQ(services.GetMaterialList()[0], material.get());

  QORUnicodeString manifest;
  VisSceneExportServices::Buffers blocks;
  ASSERT_EQ(services.ExportMaterialsToStrov(manifest, blocks, {}), S_OK);
  EXPECT_NE(std::string(manifest.ConvertToChar()).find("0.75"), std::string::npos);
  // No light map was met, which is reported as S_FALSE and not as a failure.
  EXPECT_EQ(services.ExportLightmapsToStrov(manifest, blocks, {}), S_FALSE);

  // Whoever has the same list gets the scene with its material.
  QORSceneGraph graph;
  // The list has to be set before the file is loaded, because the file itself doesn't bring the
  // material. The check at the end expects the very same object, not an equal one.
  graph.GetImpl()->SetSGExtendedData(services.GetVisuData());
  ASSERT_EQ(graph.GetImpl()->LoadFromQMV(file.data(), size), S_OK);
  const auto* const read = dynamic_cast<const QOR3DRep*>(graph.GetRootRep());
  ASSERT_TRUE(read);
  EXPECT_EQ(read->GetGraphicMaterial(), material.get());
}

IVisTexturePtr MakeLightMap(int seed) {
  const QORHolder<QORPixelImage> image(new QORPixelImage(8, 4, RGB));
  // The image has 8 * 4 * 3 = 96 bytes. With the largest seed in use, 20, the last one is 20 + 190
  // = 210, so nothing wraps around.
  for (int i = 0; i < 8 * 4 * 3; ++i)
    image->GetPixelsToModify()[i] = static_cast<unsigned char>(seed + 2 * i);
  return VisTextureFactory::CreateTexture(image.get(), true, true);
}

// As a host does it that knows nothing but the file and the two documents.
TEST(ExportServices, AnotherProcessGetsMaterialsAndLightMapsBack) {
  using Operations = QORMaterialApplicationOperations;
  constexpr int Count = 3;
  const Scene scene(QOR3DBagRep::CreateRep());
  IVisTexturePtr lightMaps[Count];
  for (int i = 0; i < Count; ++i) {
    // Three squares at x = -1, 0 and 1 with roughness 0, 0.25 and 0.5, a light map of their own
    // and the modes 0, 1, 0. Different values show whether two parts have swapped their entries.
    QOR3DRep* const part = MakeSquare(static_cast<float>(i - 1), 0, 0, 0.4f, 0xFF0000FF);
    const VisMaterialFactory factory;
    const Held<VisMaterial> material(factory.CreateMaterial(factory.GetKVPBRModel_Latest()));
    material->SetParameterValue1f(material->GetParameterIndex("roughness"), 0.25f * static_cast<float>(i));
    QORMaterialApplication application(
        Held<QORGraphicMaterial>(factory.CreateGraphicMaterialWrapper(material.get())).get(), 1, 1);
    // The assignment inside the call keeps the texture for the comparison at the end.
    Operations::SetChannelTexture(&application, VisMaterialEnum::eUVSlot_Lightmap,
                                  lightMaps[i] = MakeLightMap(10 * i));
    Operations::SetPropertyValue(&application, VisMaterialEnum::ePropertyLightMapMode, i % 2);
    part->AddMaterialApplication(application);
    scene->AddChild(part);
  }

  VisSceneExportServices services;
  char* file = nullptr;
  int size = 0;
  ASSERT_EQ(services.ExportToQMV(scene.get(), file, size, VisSceneExportServices::DefaultOptions()), S_OK);
  QORUnicodeString materials, textures;
  VisSceneExportServices::Buffers materialBlocks, textureBlocks;
  ASSERT_EQ(services.ExportMaterialsToStrov(materials, materialBlocks, {}), S_OK);
  ASSERT_EQ(services.ExportLightmapsToStrov(textures, textureBlocks, {}), S_OK);

  // This list is filled from the two documents alone and shares nothing with the service that
  // wrote them. Materials and light maps are added in the order in which they were read, as the
  // parts find theirs again through these lists.
  const Held<QORSGVisuData> outside(new QORSGVisuData);
  {
    const Printed quiet;
    std::vector<QORMaterialApplication*> readMaterials;
    std::vector<IVisTexturePtr> readTextures;
    ASSERT_TRUE(QORStrovReader().LoadMaterials(readMaterials, materials, materialBlocks));
    ASSERT_TRUE(QORStrovReader().LoadTexture(readTextures, textures, textureBlocks));
    for (QORMaterialApplication* const application : readMaterials) {
      // The application is deleted right after this, so from here on the list must keep the
      // material alive until the file is loaded.
      outside->AddToMaterialList(application->GetGraphicMaterial());
      delete application;
    }
    for (const IVisTexturePtr& texture : readTextures) outside->AddToLightmapList(texture);
  }
  QORSceneGraph graph;
  graph.GetImpl()->SetSGExtendedData(outside.get());
  ASSERT_EQ(graph.GetImpl()->LoadFromQMV(file, size), S_OK);
  std::free(file);
  // The blocks are released with operator delete, unlike the file above, which needs std::free.
  for (const auto* blocks : {&materialBlocks, &textureBlocks})
    for (const auto& block : *blocks) ::operator delete(block.data);

  const std::vector<QOR3DCustomRep*> parts = Leaves<QOR3DCustomRep>(*graph.GetRootRep());
  ASSERT_EQ(parts.size(), size_t{Count});
  for (int i = 0; i < Count; ++i) {
    QORMaterialApplication* const application = parts[i]->GetMaterialApplication();
    ASSERT_TRUE(application);
    const VisMaterial& material = *application->GetVisuImpl()->GetNonPerformanceMaterial();
    EXPECT_EQ(VisMaterialValues::GetFloat(material, material.GetParameterIndex("roughness")),
              0.25f * static_cast<float>(i));
    const IVisTexturePtr& lightMap =
        Operations::GetChannelTexture(application, VisMaterialEnum::eUVSlot_Lightmap);
    EXPECT_TRUE(lightMap && lightMap->IsEqual(lightMaps[i])) << i;
    // Starts with a value that is neither 0 nor 1, so a mode that isn't written fails the check.
    uint32_t mode = 2;
    Operations::GetPropertyValue(application, VisMaterialEnum::ePropertyLightMapMode, mode);
    EXPECT_EQ(mode, static_cast<uint32_t>(i % 2));
  }
}

TEST(ExportServices, FurtherMaterialsStay) {
  VisSceneExportServices services;
  QORUnicodeString manifest;
  VisSceneExportServices::Buffers blocks;
  // Nothing has been exported yet and no further material is given, so there is nothing to write:
  // S_FALSE.
  EXPECT_EQ(services.ExportMaterialsToStrov(manifest, blocks, {}), S_FALSE);
  const Held<QORGraphicMaterial> first = MakeMaterial(0.75f), second = MakeMaterial(0.625f);
  const std::vector<QORGraphicMaterial*> withNull{first.get(), nullptr}, both{first.get(), second.get()};
  // A single null refuses the whole call. The good material before it must not get into the list
  // either, or later exports would count it.
  EXPECT_EQ(services.ExportMaterialsToStrov(manifest, blocks, withNull, {}), E_FAIL);
  EXPECT_TRUE(services.GetMaterialList().empty());
  EXPECT_EQ(services.ExportMaterialsToStrov(manifest, blocks, both, {}), S_OK);
  EXPECT_EQ(services.GetMaterialList(), both);

  ReportCapture reports;
  char* buffer = nullptr;
  int size = 0;
  // A missing scene gives an error code and also a report, which is why the capture starts before
  // the call.
  EXPECT_EQ(services.ExportToQMV(nullptr, buffer, size, {}), E_INVALIDARG);
  EXPECT_FALSE(reports.Texts().empty());
}

}  // namespace
