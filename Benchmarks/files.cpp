// Saving a large scene, and loading it on one thread and on all: one of ordinary parts, and one of a hundred
// times as many tiny ones. Yardsticks show what the limits are. Every run has a new process and so gets its
// memory from the system, like an application that opens a model; the file is in the system's cache.
//   bench_files [PARTS]
#include <algorithm>
#include <benchmark/benchmark.h>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <filesystem>
#include <functional>
#include <string>
#include <unistd.h>
#include <vector>

#include "MeasureApart.h"
#include "System/QORFiles.h"
#include "System/QORLargePages.h"
#include "System/QORThreads.h"
#include "System/QORUnicodeString.h"
#include "TouchedMemory.h"
#include "format/QORReadWriteQmv.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR4x4Matrix.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"
#include "stream/QORStreamer.h"

namespace {

// Used inside the measured processes and by the process that starts them. _exit ends the process
// at once, without exit handlers or static destructors; the message still appears because stderr
// is not buffered.
void Check(bool isGood) {
  if (isGood) return;
  std::fprintf(stderr, "bench_files: a step failed\n");
  _exit(1);
}

// Parts of bent faces, which are grids of triangles, each with its border.
struct Model {
  // The grid is stored row by row, so the vertex at a row and column has the number row * columns
  // + column. A grid of 15 columns and 10 rows has 150 vertices and 9 * 14 * 2 = 252 triangles.
  Model(int parts, int faces, int columns, int rows) : parts(parts), faces(faces) {
    for (int vertex = 0; vertex < rows * columns; ++vertex) {
      const int row = vertex / columns, column = vertex % columns;
      const float angle = 0.1f * static_cast<float>(column), x = std::cos(angle), y = std::sin(angle);
      // Points lie on a cylinder of radius 1, so x and y serve as a normal of unit length too.
      points.insert(points.end(), {x, y, 0.1f * static_cast<float>(row)});
      normals.insert(normals.end(), {x, y, 0});
      // Indices are offsets into the array of floats, hence the factor 3. The border follows the
      // first row only.
      if (row == 0) border.push_back(3 * vertex);
      // The last row and the last column start no cell, as its other corners would lie outside the
      // grid.
      if (row + 1 == rows || column + 1 == columns) continue;
      // Two triangles a cell. With 15 columns, the cell at vertex 0 gives the offsets 0, 3, 45 and
      // 3, 48, 45.
      for (const int corner : {0, 1, columns, 1, columns + 1, columns})
        triangles.push_back(3 * (vertex + corner));
    }
  }

  QOR3DCustomRep* BuildPart() const {
    constexpr QORGraphicAttributeSet FaceLook(0xFF040420, 0x406080FF), EdgeLook(0xFF041410, 0x000000FF);
    const int floats = static_cast<int>(points.size());
    QOR3DCustomRep* const part = QOR3DCustomRep::CreateRep();
    for (int face = 0; face < faces; ++face) {
      // Sizes of points and normals count floats, but that of triangles counts whole triangles:
      // 756 indices are passed as 252.
      QOR3DFaceGP* const gp = new QOR3DFaceGP(points.data(), floats, normals.data(), floats, triangles.data(),
                                              static_cast<int>(triangles.size() / 3), nullptr, 0, nullptr,
                                              nullptr, 0, nullptr, nullptr, 0, 0x15, nullptr, nullptr);
      part->AddGP(gp, FaceLook);
      // The edge indexes the points of the face it is given, so the face has to be made first.
      part->AddGP(new QOR3DEdgeGP(gp, nullptr, border.data(), static_cast<int>(border.size())), EdgeLook);
    }
    // Wide enough for any grid used here: its farthest points are about 5.1 from the centre, and
    // the radius is 10.
    part->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(0, 0, 5), 10, 0));
    return part;
  }

  // Each part is built anew and placed by its own matrix, one unit further along x, so that no two
  // bags share a part.
  QOR3DBagRep* Build() const {
    QOR3DBagRep* const all = QOR3DBagRep::CreateRep();
    for (int i = 0; i < parts; ++i) {
      QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
      bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(static_cast<float>(i), 0, 0)));
      bag->AddChild(*BuildPart());
      all->AddChildren(*bag);
    }
    return all;
  }

  int parts, faces;
  std::vector<float> points, normals;
  std::vector<int> triangles, border;
};

// What the coder does for a model, without objects and within the cache: the arrays of its faces, and compact
// integers and floats in turn for all other bytes of the file.
void Decode(Model model, size_t fileSize) {
  const int floats = static_cast<int>(model.points.size());
  const size_t indexCount = model.triangles.size() + model.border.size();
  // An index counts as one byte. For 450 floats and 771 indices a face takes 3600 + 771 bytes, and
  // ten faces take 43710.
  const size_t arrayBytes = model.faces * (2 * sizeof(float) * floats + indexCount);
  // One part's share of the file, read again for each part, which keeps the input in the cache.
  // The share must be at least arrayBytes, since the subtraction below is unsigned.
  const std::vector<char> record(fileSize / model.parts, 1);
  std::vector<int> indices(indexCount);
  QORStreamer streamer(record.data(), static_cast<unsigned>(record.size()),
                       QORStreamer().GetCurrentVersion());
  streamer.SetNumberOfVertices(floats / 3);
  for (int part = 0; part < model.parts; ++part) {
    streamer.Reset();
    // A round stands for five bytes: one for the compact integer and four for the float.
    for (size_t i = 0; i < (record.size() - arrayBytes) / 5; ++i) {
      unsigned number;
      float value;
      streamer.ReadUInt(number);
      streamer.ReadFloat(value);
      benchmark::DoNotOptimize(number);
      benchmark::DoNotOptimize(value);
    }
    for (int face = 0; face < model.faces; ++face) {
      streamer.ReadVerticesArray(model.points.data(), floats);
      streamer.ReadNormalsArray(model.normals.data(), floats);
      streamer.unpackc(indices.data(), static_cast<int>(indexCount), 3);
    }
    Check(!streamer.IsCorrupted());
  }
}

// The time of all processors together says more on a busy machine.
struct Cost {
  double seconds, processorSeconds, bytes;
};
using Step = std::function<void()>;

// The least of several runs. `prepare` answers the step that is timed.
Cost Measure(const std::function<Step()>& prepare) {
  // Both times start above any real run. Their minima are taken separately and may come from
  // different runs, while the bytes are those of the last run.
  Cost best{1e9, 1e9, 0};
  for (int run = 0; run < 5; ++run) {
    const std::optional<Cost> cost = MeasureApart([&] {
      // The preparation happens in the new process but before the clocks start, so its time and
      // memory are not counted.
      const Step step = prepare();
      const double bytesBefore = GetTouchedMemory();
      const auto start = std::chrono::steady_clock::now();
      const std::clock_t startOfWork = std::clock();
      step();
      const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
      // std::clock adds up all threads of the process, so a load on many threads can show more
      // processor time than elapsed time.
      const double work = static_cast<double>(std::clock() - startOfWork) / CLOCKS_PER_SEC;
      return Cost{time.count(), work, GetTouchedMemory() - bytesBefore};
    });
    Check(cost.has_value());
    best = {std::min(best.seconds, cost->seconds), std::min(best.processorSeconds, cost->processorSeconds),
            cost->bytes};
  }
  return best;
}

Cost MeasureStep(const Step& step) {
  return Measure([&] { return step; });
}

Cost MeasureCopy(size_t size, void* (*allocate)(size_t)) {
  return Measure([=]() -> Step {
    // Filling the source touches its pages beforehand. The target is allocated inside the step, so
    // the copy also pays for getting new memory.
    const void* const source = std::memset(QORAllocateLargeBlock(size), 'x', size);
    return [=] { benchmark::DoNotOptimize(std::memcpy(allocate(size), source, size)); };
  });
}

Cost MeasureSave(const Model& model, const char* path) {
  return Measure([&]() -> Step {
    // The scene is built while preparing, and only the writing is timed. A null path selects the
    // overload that writes to a buffer in memory.
    return [scene = model.Build(), path] {
      QORQMVSetting settings;
      char* buffer;
      unsigned size;
      Check((path ? QmvWriteMain(scene, QORQMVCompoundStorage, 0, path, settings, nullptr, nullptr, nullptr)
                  : QmvWriteMain(scene, QORQMVCompoundStorage, 0, buffer, size, settings, nullptr, nullptr,
                                 nullptr)) == 0);
    };
  });
}

// The file must already exist. The growth in memory during this step is what Run takes as the size
// of the scene.
Cost MeasureLoad(const char* path, int threads) {
  return MeasureStep([=] {
    Check(QmvReadMain(QORQMVCompoundStorage, 6, path, nullptr, 0, nullptr, nullptr, threads, nullptr).root);
  });
}

// Like a save, it waits for the disk.
Cost MeasurePlainWrite(const char* path, size_t size) {
  return Measure([=]() -> Step {
    const void* const bytes = std::memset(QORAllocateLargeBlock(size), 'x', size);
    return [=] { Check(QORReplaceFile(path, bytes, size) == 0); };
  });
}

void Run(const Model& model, const char* path) {
  // The save comes first because it creates the file that is then loaded and whose size is read.
  const Cost save = MeasureSave(model, path), load = MeasureLoad(path, 1);
  const size_t size = std::filesystem::file_size(path), sceneSize = static_cast<size_t>(load.bytes);
  std::printf("%d parts: a file of %zu MB, a scene of %zu MB\n", model.parts, size / 1000000,
              sceneSize / 1000000);
  std::printf("  %-50s %8s %14s %13s\n", "", "ms", "MB of file/s", "processor ms");
  // The rate refers to the file's size in every row, even where the scene's size is copied, so
  // that rows compare directly. A file of 100 MB in 0.05 s gives 2000.
  const auto print = [&](const char* name, const Cost& cost) {
    std::printf("  %-50s %8.0f %14.0f %13.0f\n", name, 1e3 * cost.seconds,
                static_cast<double>(size) / 1e6 / cost.seconds, 1e3 * cost.processorSeconds);
    std::fflush(stdout);
  };
  print("load on one thread", load);
  print("load on all threads", MeasureLoad(path, QORThreads::GetProcessorsNumber()));
  print("save to a file", save);
  print("save to memory", MeasureSave(model, nullptr));

  std::printf(" yardsticks, on one thread\n");
  print("copy the file's size into new memory", MeasureCopy(size, std::malloc));
  print("copy the scene's size into new memory", MeasureCopy(sceneSize, std::malloc));
  print("copy the scene's size into new large pages", MeasureCopy(sceneSize, QORAllocateLargeBlock));
  print("build the scene without a file", MeasureStep([&] { model.Build(); }));
  // This replaces the saved scene with plain bytes, so no load may follow it.
  print("write the file's size to a file", MeasurePlainWrite(path, size));
  const Cost coder = MeasureStep([&] { Decode(model, size); });
  print("the coder alone, reading as many values", coder);
  std::printf(" the coder takes %.0f%% of a load on one thread\n\n",
              100 * coder.processorSeconds / load.processorSeconds);
  std::filesystem::remove(path);
}

}  // namespace

int main(int argc, char** argv) {
  // Text that is no number becomes 0 and is raised to 1, which avoids a division by zero parts.
  const int parts = std::max(argc > 1 ? std::atoi(argv[1]) : 5000, 1);
  // The process number keeps simultaneous runs from using the same file.
  const std::string path =
      std::filesystem::temp_directory_path() / ("bench_files" + std::to_string(getpid()) + ".qmv");
  // By default 5,000 parts of ten faces with 252 triangles each, then 500,000 parts of one face
  // with two triangles.
  Run(Model(parts, 10, 15, 10), path.c_str());
  Run(Model(100 * parts, 1, 2, 2), path.c_str());
}
