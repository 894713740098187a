/*
 * Races the first reading of a bag against a second thread that measures its box, with a material
 * whose mapping operator changes the parts. A reader turns the bag into a string, so that the
 * reading taken during the race can be compared with one taken after the other thread has ended. A
 * latch starts both sides together, and the bag is filled and given its material before that.
 */
#include <gtest/gtest.h>
#include <latch>
#include <thread>

#include "exchange/QORExportToStrov.h"
#include "geometry/QOR4x4Matrix.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMappingOperator.h"
#include "materials/QORMaterialApplication.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DLodRep.h"
#include "shapes/QOR3DCylinderRep.h"
#include "support/Held.h"
#include "support/SavedBytes.h"
#include "support/SceneMeasurer.h"
#include "support/Stage.h"
#include "surfacic/QORSurfacicRep.h"
#include "visit/VisSGVisitor.h"

namespace {

constexpr uint32_t Red = 0xFF0000FF;

QOR3DRep* MakeBallWithLevels() {
  QOR3DLodRep* const levels = QOR3DLodRep::CreateRep();
  levels->AddLod(MakeBag(QOR4x4Matrix(), MakeBall(0, 0, 0, 1, Red)), 0);
  return levels;
}

// An operator gives each of its faces vertices of its own.
QOR3DRep* MakeCompactBody() {
  QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
  const float points[] = {-1, -1, 0, 1, -1, 0, 1, 1, 0, -1, 1, 0}, up[] = {0, 0, 1};
  for (int i = 0; i < 2; ++i)
    body->AddGeomFace(MakeFlatFace(points, up), QORAllocateAttributes(FaceLook(Red)));
  body->SetEditMode(0);
  return body;
}

QOR3DRep* MakeCylinder() {
  return QOR3DCylinderRep::CreateRep(QORMathPointf(), QORMathPointf(0, 0, 1), 1, nullptr);
}

std::string Save(QORRep& root) {
  return SaveToBytes(root);
}

std::string Export(QORRep& root) {
  Stage stage;
  char* bytes = nullptr;
  uint64_t size = 0;
  QORExportToStrov().Export(&root, &stage.GetSupport(), QORStrovExportSettings(), bytes, size);
  // The string takes a copy, because the exporter's buffer is given back right after.
  const std::string package(bytes, size);
  ::operator delete(bytes);
  return package;
}

std::string Iterate(QORRep& root) {
  // Six decimals remain in the string, so smaller differences between two readings do not show.
  return std::to_string(SceneMeasurer(root).area);
}

std::string Visit(QORRep& root) {
  struct : VisSGOperatingVisitor {
    HRESULT VisitTriangle(_VisDataType type, void* first, void* second, void* third) override {
      for (const void* const corner : {first, second, third}) {
        double at[3] = {};
        VisSGValue(type, corner).ConvertData(0, VisDataType_Doublex3, at);
        // The weights 1, 2 and 4 keep the axes apart: a corner at (1, 0, 0) adds 1 and one at (0,
        // 1, 0) adds 2, so swapped coordinates change the sum.
        sum += at[0] + 2 * at[1] + 4 * at[2];
      }
      return S_OK;
    }
    double sum = 0;
  } operating;
  VisSGVisitor visitor(&operating);
  visitor.VisitSG(*root.GetIVisSGNode());
  // The operating visitor lives on this stack, so the visitor lets go of it before either ends.
  visitor.SetOperatingVisitor(nullptr);
  return std::to_string(operating.sum);
}

}  // namespace

// For the data-race checks: what the operator changes in a part is done before anybody reads it.
TEST(Mapping, IsDoneBeforeWhateverReadsAPartFirst) {
  const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
  material->SetMappingOperator(Held<QORMappingOperator>(new QORMappingOperator).get());
  for (const auto make : {MakeBallWithLevels, MakeCompactBody, MakeCylinder})
    for (const auto read : {Save, Export, Iterate, Visit}) {
      // Only a first reading can race with the operator's work, so every pair of maker and reader
      // needs fresh parts.
      const Held<QOR3DBagRep> bag(QOR3DBagRep::CreateRep());
      bag->AddMaterialApplication(QORMaterialApplication(material.get(), 1, 1));
      for (int i = 0; i < 50; ++i) bag->AddChild(*make());
      std::latch start(2);
      std::jthread other([&] {
        Stage stage;
        QORMathPoint low, high;
        start.arrive_and_wait();
        stage.MeasureBox(*bag, low, high);
      });
      start.arrive_and_wait();
      const std::string first = read(*bag);
      other.join();
      EXPECT_EQ(read(*bag), first);
    }
}
