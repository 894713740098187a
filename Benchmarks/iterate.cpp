// Iterators and mesh services, each beside what it is judged by: the ratio in the last column.
#include <algorithm>
#include <benchmark/benchmark.h>
#include <cstdio>
#include <random>
#include <vector>

#include "BestTime.h"
#include "LeafScene.h"
#include "base/QORVisualizationScheduler.h"
#include "iterators/QORVizIteratorVisitor.h"
#include "mesh/QORVizExplodeGeometry.h"
#include "mesh/QORVizRenumbering.h"
#include "mesh/QORVizVertexBuffer.h"
#include "silhouettes/QOROutlineCullingRender.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// Measures three jobs against references: visiting the triangles of large faces beside a bare loop
// over the same index arrays, welding the vertices of many faces beside sorting their positions,
// and visiting a million leaves beside a culling pass. The visits and the bare loop all add up
// GetVolume, so they do the same arithmetic and differ in how they reach the triangles. Inputs are
// built before the clock starts, BestTime yields the time of each side, and Print shows both with
// their quotient. A ratio of 1.50 means that the measured job took half as long again as its
// reference.
void Print(const char* what, double time, const char* reference, double referenceTime) {
  std::printf("%-40s %8.1f ms   %-24s %8.1f ms   %5.2f\n", what, time / 1e6, reference, referenceTime / 1e6,
              time / referenceTime);
}

// The determinant a · (b × c), which is six times the signed volume of the tetrahedron spanned
// with the origin. The unit vectors along x, y and z give 1. The first factor of each product is
// widened, so the sums are formed in double.
double GetVolume(const float* a, const float* b, const float* c) {
  return double{a[0]} * (double{b[1]} * c[2] - double{b[2]} * c[1]) +
         double{a[1]} * (double{b[2]} * c[0] - double{b[0]} * c[2]) +
         double{a[2]} * (double{b[0]} * c[1] - double{b[1]} * c[0]);
}

// A square of so many cells on each side, as single triangles with normals at their corners.
struct Sheet {
  // Vertices are stored row by row, side + 1 in each, and the triangles below rely on that order.
  // A side of 316 gives 100,489 vertices and 199,712 triangles.
  explicit Sheet(int side) {
    for (int y = 0; y <= side; ++y) {
      for (int x = 0; x <= side; ++x) vertices.insert(vertices.end(), {1.f * x, 1.f * y, 0.01f * (x ^ y)});
    }
    for (int y = 0; y < side; ++y) {
      for (int x = 0; x < side; ++x) {
        // Indices count floats, not vertices, hence the factor 3. In the first cell of a sheet of
        // side 316, a is 0 and b is 951, which gives the triangles 0, 3, 954 and 0, 954, 951.
        const int a = 3 * (y * (side + 1) + x), b = a + 3 * (side + 1);
        triangles.insert(triangles.end(), {a, a + 3, b + 3, a, b + 3, b});
      }
    }
  }
  // The positions are passed a second time as normals, which is enough here because the sums read
  // positions only.
  QOR3DFaceGP* MakeFace() const {
    const int floats = static_cast<int>(vertices.size());
    return new QOR3DFaceGP(vertices.data(), floats, vertices.data(), floats, triangles.data(),
                           static_cast<int>(triangles.size() / 3), nullptr, 0, nullptr, nullptr, 0, nullptr,
                           nullptr, 0, QORCopyArrays, nullptr, nullptr);
  }
  std::vector<float> vertices;
  std::vector<int> triangles;
};

struct VolumeVisitor final : QORVizIteratorVisitor {
  VolumeVisitor() { VisitTriangles(1); }
  // Adds to a sum that is not reset, so each timed pass makes a new visitor.
  void VisitTriangle(QORVizMeshIterator::QORVizMeshItem& triangle) override {
    volume += GetVolume(triangle.vertices[0], triangle.vertices[1], triangle.vertices[2]);
  }
  double volume = 0;
};

void VisitLargeFaces() {
  constexpr int Faces = 10, Side = 316, Passes = 20;  // 2,000,000 triangles
  const Sheet sheet(Side);
  QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep();
  struct Arrays {
    const float* vertices;
    QORViz3DFaceView view;
  };
  std::vector<Arrays> arrays;
  for (int i = 0; i < Faces; ++i) {
    QOR3DFaceGP* const face = sheet.MakeFace();
    rep->AddGP(face, {});
    // Pointers and index views are gathered before the timing, so the bare loop pays for no
    // lookups.
    arrays.push_back({face->GetVertexBuffer()->GetVerticesReadOnly(), {}});
    QORVizRenumbering::GetIndices(*face)->GetView(arrays.back().view);
  }
  const double bare = BestTime(Passes, [&] {
    double volume = 0;
    for (const auto& [vertices, view] : arrays) {
      // The indices are offsets in floats, so they are added to the vertex pointer without
      // multiplying by 3.
      const auto* const indices = static_cast<const uint32_t*>(view.indices[view.Triangles]);
      for (unsigned i = 0; i < 3 * view.count[view.Triangles]; i += 3)
        volume += GetVolume(vertices + indices[i], vertices + indices[i + 1], vertices + indices[i + 2]);
    }
    benchmark::DoNotOptimize(volume);
  });
  const double visit = BestTime(Passes, [&] {
    VolumeVisitor visitor;
    visitor.Visit(*rep);
    benchmark::DoNotOptimize(visitor.volume);
  });
  Print("volume of 2,000,000 triangles", visit, "bare loop", bare);
  // The arrays point into buffers of the rep's faces, so the rep goes only after the last loop has
  // read them.
  rep->Destroy();
}

void VisitLeaves() {
  constexpr int Leaves = 1'000'000, Passes = 5;
  QORVisualizationScheduler::CreateInstance();
  QORVisualizationScheduler::LockCachedDestructions();
  const LeafScene scene(Leaves);
  scene.root->ComputeBoundingElement(1);
  const int pixels = 16 * scene.side;
  const QORHolder<QORSupport> support(new QORSupport(pixels, pixels, nullptr));
  const QORHolder<QOR3DViewpoint> viewpoint(scene.MakeViewpoint());
  viewpoint->AddRep(scene.root);
  list<QORViewpoint> viewpoints;
  viewpoints.Append(viewpoint.get());
  const double cull = BestTime(Passes, [&] {
    // Starts each pass from a reset display list instead of the one that the pass before has
    // filled.
    viewpoint->ResetFilledDisplayList();
    QOROutlineCullingRender(*support).Draw(viewpoints, 0, 0);
  });
  const double visit = BestTime(Passes, [&] {
    VolumeVisitor visitor;
    visitor.Visit(*scene.root);
    benchmark::DoNotOptimize(visitor.volume);
  });
  Print("volume of 1,000,000 leaves", visit, "culling pass", cull);
}

void Weld() {
  constexpr int Faces = 10'000, Passes = 3;
  // 120 vertices a face, half of which lie on those of its neighbours.
  std::mt19937 random(1);
  std::vector<QORMathPointf> positions;
  std::vector<std::vector<float>> meshes(Faces);
  for (int i = 0; i < Faces; ++i) {
    for (int row = 0; row < 2; ++row) {
      for (int k = 0; k < 60; ++k) {
        // The second row of one face equals the first row of the next. For k = 2, face 0 in row 1
        // and face 1 in row 0 both give (2, 1, 2).
        const QORMathPointf point(1.f * k, 1.f * (i + row), static_cast<float>((i + row) * k % 7));
        positions.push_back(point);
        meshes[i].insert(meshes[i].end(), {point.x, point.y, point.z});
      }
    }
  }
  std::vector<int> strip;
  // Alternates between the two rows, again in float offsets: 0, 180, 3, 183 and so on, 120 entries
  // in all.
  for (int k = 0; k < 60; ++k) strip.insert(strip.end(), {3 * k, 3 * (60 + k)});
  const int length = static_cast<int>(strip.size());
  const float up[] = {0, 0, 1};

  // Keeps the sort from meeting the regular order of the grid. The meshes are already filled and
  // stay as they are.
  std::ranges::shuffle(positions, random);
  const double sort = BestTime(Passes, [&] {
    // Each pass sorts a new copy, as a second sort of the same vector would find it in order. The
    // copying is part of the time.
    std::vector<QORMathPointf> sorted = positions;
    std::ranges::sort(sorted, {}, [](const QORMathPointf& p) { return std::tuple(p.x, p.y, p.z); });
    benchmark::DoNotOptimize(sorted.data());
  });
  double best = 1e18;
  for (int pass = 0; pass < Passes; ++pass) {
    std::vector<QORHolder<QOR3DFaceGP>> faces;
    // Sized at once, so the addresses handed to pointers stay valid.
    std::vector<QORVizEditModeList_> entries(Faces);
    QORVizPtrList<QORVizEditModeList_> pointers;
    for (int i = 0; i < Faces; ++i) {
      faces.emplace_back(new QOR3DFaceGP(meshes[i].data(), 360, up, 3, nullptr, 0, strip.data(), 1, &length,
                                         nullptr, 0, nullptr, nullptr, 0, QORCopyArrays, nullptr, nullptr));
      entries[i].faceGP = faces[i].get();
      entries[i].vizFace = QORVizRenumbering::GetIndices(*faces[i]);
      entries[i].vertexBuffer = faces[i]->GetVertexBuffer();
      pointers.AppendItem(&entries[i]);
    }
    QORVizVertexBuffer* welded = nullptr;
    // One pass a call, because the faces are made anew for each weld, outside the timing. The loop
    // keeps the minimum itself.
    best = std::min(best, BestTime(1, [&] { QORVizStripGeometry(pointers, welded, 0); }));
    if (!welded) return void(std::puts("not welded"));
    welded->Release();
  }
  Print("weld of 1,200,000 vertices", best, "std::sort of positions", sort);
}

}  // namespace

int main() {
  VisitLargeFaces();
  Weld();
  VisitLeaves();
}
