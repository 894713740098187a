// Saving a large scene, and reading it on one thread and on all. Memory bandwidth, measured by copying the
// file, is the limit.
//   bench_files [PARTS]
#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

#include "System/QORThreads.h"
#include "format/QORReadWriteQmv.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR4x4Matrix.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"

namespace {

constexpr int FacesPerPart = 10, PointsPerFace = 150;

// Bent faces as grids of triangles, each with its border.
QOR3DCustomRep* MakePart(int number) {
  constexpr int Columns = 15, Rows = PointsPerFace / Columns;
  QOR3DCustomRep* const part = QOR3DCustomRep::CreateRep();
  const QORGraphicAttributeSet faceLook(0xFF040420, 0x406080FFu + static_cast<uint32_t>(number) * 0x1000u),
      edgeLook(0xFF041410, 0x000000FF);
  for (int face = 0; face < FacesPerPart; ++face) {
    std::vector<float> points, normals;
    std::vector<int> triangles, border;
    for (int row = 0; row < Rows; ++row)
      for (int column = 0; column < Columns; ++column) {
        const float angle = 0.1f * static_cast<float>(column + face), x = std::cos(angle),
                    y = std::sin(angle);
        points.insert(points.end(), {x, y, 0.1f * static_cast<float>(row + number % 100)});
        normals.insert(normals.end(), {x, y, 0});
        const int vertex = row * Columns + column;
        if (row == 0) border.push_back(3 * vertex);
        if (row + 1 == Rows || column + 1 == Columns) continue;
        for (const int corner :
             {vertex, vertex + 1, vertex + Columns, vertex + 1, vertex + Columns + 1, vertex + Columns})
          triangles.push_back(3 * corner);
      }
    const int floats = static_cast<int>(points.size());
    QOR3DFaceGP* const gp = new QOR3DFaceGP(points.data(), floats, normals.data(), floats, triangles.data(),
                                            static_cast<int>(triangles.size() / 3), nullptr, 0, nullptr,
                                            nullptr, 0, nullptr, nullptr, 0, 0x15, nullptr, nullptr);
    part->AddGP(gp, faceLook);
    part->AddGP(new QOR3DEdgeGP(gp, nullptr, border.data(), static_cast<int>(border.size())), edgeLook);
  }
  part->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(0, 0, 5), 10, 0));
  return part;
}

QOR3DBagRep* MakeScene(int partCount) {
  QOR3DBagRep* const all = QOR3DBagRep::CreateRep();
  for (int i = 0; i < partCount; ++i) {
    QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
    bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(static_cast<float>(i), 0, 0)));
    bag->AddChild(*MakePart(i));
    all->AddChildren(*bag);
  }
  return all;
}

// The best of several runs.
void Measure(const char* name, size_t size, const std::function<void()>& run,
             const std::function<void()>& cleanUp) {
  double best = 1e9;
  for (int i = 0; i < 5; ++i) {
    const auto start = std::chrono::steady_clock::now();
    run();
    best = std::min(best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    cleanUp();
  }
  std::printf("%-22s %6.0f MB/s\n", name, static_cast<double>(size) / best / 1e6);
}

}  // namespace

int main(int argc, char** argv) {
  const int partCount = argc > 1 ? std::atoi(argv[1]) : 5000;
  QOR3DBagRep* const scene = MakeScene(partCount);
  const std::string path = std::filesystem::temp_directory_path() / "bench_files.qmv";
  QORQMVSetting settings;
  const auto check = [](bool isGood) {
    if (!isGood) std::exit(1);
  };
  const auto write = [&] {
    check(QmvWriteMain(scene, QORQMVCompoundStorage, 0, path.c_str(), settings, nullptr, nullptr, nullptr) ==
          0);
  };
  write();
  const size_t size = std::filesystem::file_size(path);
  std::printf("%d parts, %zu MB\n", partCount, size / 1000000);

  const std::vector<char> source(size, 'x');
  void* copy = nullptr;
  Measure(
      "copy in memory", size, [&] { copy = std::memcpy(std::malloc(size), source.data(), size); },
      [&] { std::free(copy); });
  Measure("save", size, write, [] {});
  for (const int threads : {1, QORThreads::GetProcessorsNumber()}) {
    QORRep* root = nullptr;
    const auto read = [&] {
      root =
          QmvReadMain(QORQMVCompoundStorage, 6, path.c_str(), nullptr, 0, nullptr, nullptr, threads, nullptr)
              .root;
      check(root != nullptr);
    };
    Measure(threads == 1 ? "load on one thread" : "load on all threads", size, read,
            [&] { root->Destroy(); });
  }
  std::filesystem::remove(path);
  scene->Destroy();
}
