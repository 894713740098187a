// Exports and opens large meshes and many instances, beside a copy of the stream and a parse of its manifest.
#include <chrono>
#include <cstdio>
#include <cstring>
#include <memory>
#include <string>
#include <vector>

#include "Engine/VisJSON.h"
#include "exchange/QORExportToStrov.h"
#include "exchange/QORStrovReader.h"
#include "geometry/QOR4x4Matrix.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplication.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DBagRep.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

double Seconds(auto work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// A grid of twice so many triangles.
QORSurfacicRep* MakePart(int columns, int rows) {
  std::vector<float> points, normals;
  std::vector<int> offsets;
  for (int y = 0; y <= rows; ++y) {
    for (int x = 0; x <= columns; ++x) {
      const int here = static_cast<int>(points.size()), above = here + 3 * (columns + 1);
      points.insert(points.end(), {0.1f * x, 0.1f * y, 0.001f * x * y});
      normals.insert(normals.end(), {0, 0, 1});
      if (x < columns && y < rows)
        offsets.insert(offsets.end(), {here, here + 3, above, above, here + 3, above + 3});
    }
  }
  const int floats = static_cast<int>(points.size());
  QORSurfacicRep* part = QORSurfacicRep::CreateRep();
  part->AddGeomFace(new QOR3DFaceGP(points.data(), floats, normals.data(), floats, offsets.data(),
                                    2 * columns * rows, {}, 0, {}, {}, 0, {}, {}, 0, QORCopyArrays, {}, {}),
                    QORAllocateAttributes({}));
  return part;
}

QOR3DBagRep* MakeInstances(int count, int materialCount) {
  std::vector<QORSurfacicRep*> parts(100);
  for (auto& part : parts) part = MakePart(5, 5);
  std::vector<QORHolder<QORGraphicMaterial>> materials(materialCount);
  for (auto& material : materials) material.reset(new QORGraphicMaterial);
  QOR3DBagRep* root = QOR3DBagRep::CreateRep();
  for (int i = 0; i < count; ++i) {
    QOR3DBagRep* bag = QOR3DBagRep::CreateRep();
    bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(i % 1000, i / 1000, 0)));
    bag->AddMaterialApplication({materials[i % materialCount].get(), 1, 0});
    bag->AddChild(*parts[i % parts.size()]);
    root->AddChild(*bag);
  }
  return root;
}

// Takes the scene over.
void Run(const char* name, QOR3DBagRep* scene, int items) {
  char* stream = nullptr;
  uint64_t size = 0;
  const double exporting = Seconds([&] { QORExportToStrov().Export(scene, nullptr, {}, stream, size); });
  QORRep* read = nullptr;
  const double opening = Seconds([&] { QORStrovReader().Open(stream, size, read); });
  std::string copy, manifest;
  const double copying = Seconds([&] { copy.assign(stream, size); });
  uint32_t length;
  std::memcpy(&length, stream, sizeof length);
  for (uint32_t i = 0; i < length; i += 2) manifest += copy[sizeof length + i];
  VisJSONValue parsed;
  const double parsing = Seconds([&] { VisJSONReader::Parse(manifest, parsed); });
  std::fprintf(stderr, "%-34s %7.1f %9.1f %9.1f %13.1f %11.1f %12.1f\n", name, size / 1e6,
               exporting * 1e6 / items, opening * 1e6 / items, exporting / copying, opening / copying,
               opening / parsing);
  ::operator delete(stream);
  read->Destroy();
  scene->Destroy();
}

}  // namespace

// The table goes to the standard error, since the reader prints the sections that these scenes lack.
int main() {
  std::fprintf(stderr, "%-34s      MB  µs export   µs open  export / copy open / copy open / parse\n", "");
  QOR3DBagRep* meshes = QOR3DBagRep::CreateRep();
  for (int i = 0; i < 1000; ++i) meshes->AddChild(*MakePart(100, 50));
  Run("1000 meshes of 10000 triangles", meshes, 1000);
  for (const int instances : {10000, 300000})
    for (const int materials : {10, 3000})
      Run((std::to_string(instances) + " instances, " + std::to_string(materials) + " materials").c_str(),
          MakeInstances(instances, materials), instances);
}
