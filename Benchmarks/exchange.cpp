// Exports and opens large meshes and many instances, beside a copy of the stream and a parse of its manifest;
// and packs the same bytes as zlib.
#include <algorithm>
#include <climits>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <malloc.h>
#include <memory>
#include <span>
#include <string>
#include <vector>
#include <zlib.h>

#include "BestTime.h"
#include "Engine/VisJSON.h"
#include "MeasureApart.h"
#include "exchange/QORExportToStrov.h"
#include "exchange/QORStrovReader.h"
#include "geometry/QOR4x4Matrix.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplication.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DBagRep.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

// Each makes something anew; the best time counts.
template <class Made>
double Best(auto make, auto drop) {
  // Each of the five rounds starts from an empty value, and drop clears up outside the timing. The
  // result is in seconds.
  double best = HUGE_VAL;
  for (int i = 0; i < 5; ++i) {
    Made made{};
    best = std::min(best, BestTime(1, [&] { make(made); }));
    drop(made);
  }
  return best / 1e9;
}

// A grid of twice so many triangles.
QORSurfacicRep* MakePart(int columns, int rows) {
  std::vector<float> points, normals;
  std::vector<int> offsets;
  for (int y = 0; y <= rows; ++y) {
    for (int x = 0; x <= columns; ++x) {
      // Offsets in floats of this vertex and of the one in the next row. With 100 columns a row
      // takes 303 floats, so the first cell gets 0, 3, 303 and 303, 3, 306.
      const int here = static_cast<int>(points.size()), above = here + 3 * (columns + 1);
      points.insert(points.end(), {0.1f * x, 0.1f * y, 0.001f * x * y});
      normals.insert(normals.end(), {0, 0, 1});
      // The last column and row have vertices but begin no cell.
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
  // The bags share these parts: among 10,000 instances each part occurs 100 times, while every bag
  // has a matrix of its own.
  std::vector<QORSurfacicRep*> parts(100);
  for (auto& part : parts) part = MakePart(5, 5);
  std::vector<QORHolder<QORGraphicMaterial>> materials(materialCount);
  for (auto& material : materials) material.reset(new QORGraphicMaterial);
  QOR3DBagRep* root = QOR3DBagRep::CreateRep();
  for (int i = 0; i < count; ++i) {
    QOR3DBagRep* bag = QOR3DBagRep::CreateRep();
    // Rows of 1000: instance 2345 is moved to (345, 2, 0).
    bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(i % 1000, i / 1000, 0)));
    bag->AddMaterialApplication({materials[i % materialCount].get(), 1, 0});
    bag->AddChild(*parts[i % parts.size()]);
    root->AddChild(*bag);
  }
  return root;
}

// The export comes first, because opening, copying and parsing all work on the stream that it
// leaves.
void Run(const char* name, QOR3DBagRep* scene, int items) {
  const auto keep = [](auto&) {};
  std::string stream;
  // The caller owns the exported bytes. drop copies them into the stream and frees them, both
  // untimed, so the stream ends up with the last export.
  const double exporting = Best<std::pair<char*, uint64_t>>(
      [&](auto& made) { QORExportToStrov().Export(scene, nullptr, {}, made.first, made.second); },
      [&](auto& made) { stream.assign(made.first, made.second), ::operator delete(made.first); });
  const double opening =
      Best<QORRep*>([&](QORRep*& read) { QORStrovReader().Open(stream.data(), stream.size(), read); },
                    [](QORRep* read) { read->Destroy(); });
  const double copying = Best<std::string>([&](std::string& copy) { copy = stream; }, keep);
  uint32_t length;
  // The stream begins with the length of the manifest in bytes. memcpy reads it without asking for
  // an aligned address.
  std::memcpy(&length, stream.data(), sizeof length);
  std::string manifest;
  // The manifest has two bytes to a character, and the first of each pair is kept: a length of 6
  // takes the bytes at 4, 6 and 8. This is enough as long as the text is plain ASCII.
  for (uint32_t i = 0; i < length; i += 2) manifest += stream[sizeof length + i];
  const double parsing =
      Best<VisJSONValue>([&](VisJSONValue& parsed) { VisJSONReader::Parse(manifest, parsed); }, keep);
  std::fprintf(stderr, "%-34s %7.1f %9.1f %9.1f %13.1f %11.1f %12.1f\n", name, stream.size() / 1e6,
               exporting * 1e6 / items, opening * 1e6 / items, exporting / copying, opening / copying,
               opening / parsing);
}

// The scene is built inside the measured function, not by the caller. The true it returns only
// serves to give a value; a result without one is a failure.
bool RunApart(const std::string& name, auto makeScene, int items) {
  const auto isDone = MeasureApart([&] {
    Run(name.c_str(), makeScene(), items);
    return true;
  });
  if (!isDone) std::fprintf(stderr, "bench_exchange: %s failed\n", name.c_str());
  return isDone.has_value();
}

void Deflate(std::span<const char> bytes) {
  // The most that zlib can need for this many bytes, so compress2 does not run out of room even if
  // nothing shrinks. It then overwrites the size with what it used, which is not looked at.
  uLongf size = compressBound(bytes.size());
  const std::unique_ptr<Bytef[]> packed(new Bytef[size]);
  compress2(packed.get(), &size, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size(),
            Z_BEST_COMPRESSION);
}

// Takes the scene over.
void RunZip(QOR3DBagRep* scene) {
  char* manifest = nullptr;
  QORExportToStrov::BinaryBuffer* made = nullptr;
  uint32_t count = 0;
  QORExportToStrov().Export(scene, {}, manifest, made, count);
  // The scene can go at this point: the rest needs only the manifest and the blocks.
  scene->Destroy();
  // Copies the entries but not the bytes they point to, so the data must be freed just once,
  // below.
  const QORExportToStrov::Buffers blocks(made, made + count);
  const std::string path = std::filesystem::temp_directory_path() / "bench_exchange.zip";
  const double packing =
      BestTime(1, [&] { QORExportToStrov().Export(path.c_str(), QORUnicodeString(manifest), blocks, {}); });
  // The same input as the package, piece by piece, at the highest level of zlib. The packed bytes
  // are thrown away, so this side writes no file.
  const double deflating = BestTime(1, [&] {
    Deflate({manifest, std::strlen(manifest)});
    for (const auto& block : blocks) Deflate({block.data, block.size});
  });
  std::fprintf(stderr, "A package of %.1f MB takes %.2f times as long as zlib.\n",
               std::filesystem::file_size(path) / 1e6, packing / deflating);
  std::filesystem::remove(path);
  // Each is freed in its own way: the data of the blocks with operator delete, the two arrays with
  // delete[].
  for (const auto& block : blocks) ::operator delete(block.data);
  delete[] made;
  delete[] manifest;
}

// Each mesh has 100 by 50 cells, which makes 10,000 triangles.
QOR3DBagRep* MakeMeshes(int count) {
  QOR3DBagRep* const meshes = QOR3DBagRep::CreateRep();
  for (int i = 0; i < count; ++i) meshes->AddChild(*MakePart(100, 50));
  return meshes;
}

}  // namespace

// The table goes to the standard error, since the reader prints the sections that these scenes lack.
int main() {
  std::fprintf(stderr, "%-34s      MB  µs export   µs open  export / copy open / copy open / parse\n", "");
  bool isGood = RunApart(
      "1000 meshes of 10000 triangles", [] { return MakeMeshes(1000); }, 1000);
  mallopt(M_MMAP_MAX, 0);  // the others keep the memory that they touched, as the parse does
  // Free memory at the top of the heap is not given back to the system, so later rounds find it
  // already mapped. Both settings come after the row of large meshes, which runs with the
  // defaults.
  mallopt(M_TRIM_THRESHOLD, INT_MAX);
  // The &= evaluates its right side even when isGood is already false, so a failed case does not
  // keep the others from running.
  for (const int instances : {10000, 300000})
    for (const int materials : {10, 3000})
      isGood &= RunApart(
          std::to_string(instances) + " instances, " + std::to_string(materials) + " materials",
          [&] { return MakeInstances(instances, materials); }, instances);
  RunZip(MakeMeshes(50));
  return isGood ? 0 : 1;
}
