// Geometry as a file, with its materials and light maps beside it.
#include <gtest/gtest.h>

#include "exchange/RoundTrip.h"
#include "exchange/VisSceneExportServices.h"
#include "format/QORReadWriteQmv.h"
#include "materials/QORGraphicMaterial.h"
#include "reps/QOR3DCustomRep.h"
#include "scenegraph/QORSceneGraph.h"
#include "scenegraph/QORSceneGraphImpl.h"
#include "support/Held.h"
#include "support/ReportCapture.h"
#include "support/Stage.h"

namespace {

Held<QORGraphicMaterial> MakeMaterial(float red) {
  Held<QORGraphicMaterial> material(new QORGraphicMaterial);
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
  const std::string file(buffer, size);
  std::free(buffer);
  ASSERT_EQ(services.GetMaterialList().size(), 1u);
  EXPECT_EQ(services.GetMaterialList()[0], material.get());

  QORUnicodeString manifest;
  VisSceneExportServices::Buffers blocks;
  ASSERT_EQ(services.ExportMaterialsToStrov(manifest, blocks, {}), S_OK);
  EXPECT_NE(std::string(manifest.ConvertToChar()).find("0.75"), std::string::npos);
  EXPECT_EQ(services.ExportLightmapsToStrov(manifest, blocks, {}), S_FALSE);

  // Whoever has the same list gets the scene with its material.
  QORSceneGraph graph;
  graph.GetImpl()->SetSGExtendedData(services.GetVisuData());
  ASSERT_EQ(graph.GetImpl()->LoadFromQMV(file.data(), size), S_OK);
  const auto* const read = dynamic_cast<const QOR3DRep*>(graph.GetRootRep());
  ASSERT_TRUE(read);
  EXPECT_EQ(read->GetGraphicMaterial(), material.get());
}

TEST(ExportServices, FurtherMaterialsStay) {
  VisSceneExportServices services;
  QORUnicodeString manifest;
  VisSceneExportServices::Buffers blocks;
  EXPECT_EQ(services.ExportMaterialsToStrov(manifest, blocks, {}), S_FALSE);
  const Held<QORGraphicMaterial> first = MakeMaterial(0.75f), second = MakeMaterial(0.625f);
  const std::vector<QORGraphicMaterial*> withNull{first.get(), nullptr}, both{first.get(), second.get()};
  EXPECT_EQ(services.ExportMaterialsToStrov(manifest, blocks, withNull, {}), E_FAIL);
  EXPECT_TRUE(services.GetMaterialList().empty());
  EXPECT_EQ(services.ExportMaterialsToStrov(manifest, blocks, both, {}), S_OK);
  EXPECT_EQ(services.GetMaterialList(), both);

  ReportCapture reports;
  char* buffer = nullptr;
  int size = 0;
  EXPECT_EQ(services.ExportToQMV(nullptr, buffer, size, {}), E_INVALIDARG);
  EXPECT_FALSE(reports.Texts().empty());
}

}  // namespace
