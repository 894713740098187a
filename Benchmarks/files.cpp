// Saving a large scene, and reading it on one thread and on all: one of ordinary parts, and one of a hundred
// times as many tiny ones. The limit is memory bandwidth, measured by copying the file into new memory.
//   bench_files [PARTS]
#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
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

// How many faces a part has, and how many points each.
struct PartSize {
  int faces, columns, rows;
};

// Bent faces as grids of triangles, each with its border.
QOR3DCustomRep* MakePart(int number, const PartSize& size) {
  const auto [faces, columns, rows] = size;
  QOR3DCustomRep* const part = QOR3DCustomRep::CreateRep();
  const QORGraphicAttributeSet faceLook(0xFF040420, 0x406080FFu + static_cast<uint32_t>(number) * 0x1000u),
      edgeLook(0xFF041410, 0x000000FF);
  for (int face = 0; face < faces; ++face) {
    std::vector<float> points, normals;
    std::vector<int> triangles, border;
    for (int row = 0; row < rows; ++row)
      for (int column = 0; column < columns; ++column) {
        const float angle = 0.1f * static_cast<float>(column + face), x = std::cos(angle),
                    y = std::sin(angle);
        points.insert(points.end(), {x, y, 0.1f * static_cast<float>(row + number % 100)});
        normals.insert(normals.end(), {x, y, 0});
        const int vertex = row * columns + column;
        if (row == 0) border.push_back(3 * vertex);
        if (row + 1 == rows || column + 1 == columns) continue;
        for (const int corner :
             {vertex, vertex + 1, vertex + columns, vertex + 1, vertex + columns + 1, vertex + columns})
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

QOR3DBagRep* MakeScene(int partCount, const PartSize& size) {
  QOR3DBagRep* const all = QOR3DBagRep::CreateRep();
  for (int i = 0; i < partCount; ++i) {
    QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
    bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(static_cast<float>(i), 0, 0)));
    bag->AddChild(*MakePart(i, size));
    all->AddChildren(*bag);
  }
  return all;
}

// The best of several runs. The time of all processors together says more on a busy machine.
void Measure(const char* name, size_t size, const std::function<void()>& run,
             const std::function<void()>& cleanUp) {
  double best = 1e9, leastWork = 1e9;
  for (int i = 0; i < 5; ++i) {
    const auto start = std::chrono::steady_clock::now();
    const std::clock_t startOfWork = std::clock();
    run();
    leastWork = std::min(leastWork, static_cast<double>(std::clock() - startOfWork) / CLOCKS_PER_SEC);
    best = std::min(best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    cleanUp();
  }
  const double megabytes = static_cast<double>(size) / 1e6;
  std::printf("  %-22s %6.0f MB/s %6.0f MB per processor second\n", name, megabytes / best,
              megabytes / leastWork);
}

void Check(bool isGood) {
  if (!isGood) std::exit(1);
}

void Run(int partCount, const PartSize& partSize, const std::string& path) {
  QOR3DBagRep* const scene = MakeScene(partCount, partSize);
  QORQMVSetting settings;
  const auto write = [&] {
    Check(QmvWriteMain(scene, QORQMVCompoundStorage, 0, path.c_str(), settings, nullptr, nullptr, nullptr) ==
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
  scene->Destroy();
  for (const int threads : {1, QORThreads::GetProcessorsNumber()}) {
    QORRep* root = nullptr;
    const auto read = [&] {
      root =
          QmvReadMain(QORQMVCompoundStorage, 6, path.c_str(), nullptr, 0, nullptr, nullptr, threads, nullptr)
              .root;
      Check(root != nullptr);
    };
    Measure(threads == 1 ? "load on one thread" : "load on all threads", size, read,
            [&] { root->Destroy(); });
  }
  std::filesystem::remove(path);
}

}  // namespace

int main(int argc, char** argv) {
  const int partCount = argc > 1 ? std::atoi(argv[1]) : 5000;
  const std::string path = std::filesystem::temp_directory_path() / "bench_files.qmv";
  Run(partCount, {10, 15, 10}, path);
  Run(100 * partCount, {1, 2, 2}, path);
}
