// What modelled bodies cost: how the steps that visit all faces of a body grow with their number, canonical
// cylinders beside the same as surfacic reps, and the geometry stripper beside meshoptimizer. Times are those
// of the processor. It fails when a limit is missed.
#include <algorithm>
#include <benchmark/benchmark.h>
#include <cmath>
#include <cstdio>
#include <ctime>
#include <meshoptimizer.h>

#include "MeasureApart.h"
#include "System/QORHolder.h"
#include "System/list.h"
#include "TouchedMemory.h"
#include "base/QORVisualizationScheduler.h"
#include "geometry/QOR4x4Matrix.h"
#include "mesh/QORVizGeometryStripper.h"
#include "mesh/QORVizOptimizedVertexBuffer.h"
#include "mesh/QORVizSimplePrimitiveSet.h"
#include "mesh/QORVizUV3DPrimitives.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"
#include "shapes/QOR3DCanonicalRepConverter.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "silhouettes/QOROutlineCullingRender.h"
#include "support/QORSupport.h"
#include "surfacic/QORSurfacicRep.h"
#include "surfacic/QORVizSurfacicRepProxy.h"
#include "surfacic/QORVizUV3DRep.h"
#include "surfacic/QORVizUVRepConversion.h"
#include "surfacic/QORVizVBOGroupBuilder.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

constexpr QORGraphicAttributeSet Look(0xFD040430, 255);

// In milliseconds.
double Time(auto step) {
  const std::clock_t start = std::clock();
  step();
  return 1e3 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
}

double BestTime(int passes, auto step) {
  double best = Time(step);
  while (--passes > 0) best = std::min(best, Time(step));
  return best;
}

// A value equal to the limit is good. One that isn't a number, as 0 / 0 gives, counts as missed,
// since the comparison is false.
bool Report(const char* what, double value, double limit) {
  std::printf("  %-62s %8.2f   (limit %g)%s\n", what, value, limit, value <= limit ? "" : "   MISSED");
  return value <= limit;
}

// The scene fills a square of this size at the origin.
class View {
 public:
  View(QOR3DRep& scene, float size) {
    // Looks straight down at the middle of the square from 4 * size above it: for a size of 316
    // from (158, 158, 1264).
    auto* const viewpoint = new QOR3DViewpoint({size / 2, size / 2, 4 * size}, {0, 0, -1}, {0, 1, 0}, size,
                                               8 * size, QORProjectionPerspective, 4 * size);
    viewpoint->AddRep(&scene);
    _viewpoints.Append(viewpoint);
  }
  void Cull() {
    static_cast<QOR3DViewpoint*>(_viewpoints[0])->ResetFilledDisplayList();
    QOROutlineCullingRender(_support).Draw(_viewpoints, 0, 0);
  }

 private:
  QORSupport& _support = *new QORSupport(1000, 1000, nullptr);
  list<QORViewpoint> _viewpoints;
};

// Square faces side by side, each with an edge to the next one.
class Sheet {
 public:
  // Rounds down to a full square: 100,000 faces become 316 * 316 = 99,856, while 10,000 stay as
  // they are. _side has to be declared before _count, which is computed from it.
  explicit Sheet(int faces) : _side(static_cast<int>(std::sqrt(faces))), _count(_side * _side) {}

  float GetSize() const { return static_cast<float>(_side); }

  QOR3DFaceGP* MakeFace(int index) const {
    // Row by row: with a side of 100, face 205 has its lower left corner at (5, 2).
    const float x = static_cast<float>(index % _side), y = static_cast<float>(index / _side);
    // Four points of its own, even where faces touch, so a body of such faces has equal points to
    // weld.
    const float points[] = {x, y, 0, x + 1, y, 0, x + 1, y + 1, 0, x, y + 1, 0};
    const float normals[] = {0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    return new QOR3DFaceGP(points, 12, normals, 12, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr,
                           nullptr, 0, QORCopyArrays, nullptr, nullptr);
  }

  QORHolder<QORSurfacicRep> MakeBody(bool withEdges = true) const {
    QORHolder<QORSurfacicRep> body(QORSurfacicRep::CreateRep());
    // The right side of the face, from its second corner at offset 3 to its third at offset 6,
    // where the next face of the row begins.
    const int ends[] = {3, 6};
    for (int i = 0; i < _count; ++i) {
      QOR3DFaceGP* const face = MakeFace(i);
      body->AddGeomFace(face, QORAllocateAttributes(Look));
      if (withEdges) body->AddGeomEdge(new QOR3DEdgeGP(face, nullptr, ends, 2));
    }
    return body;
  }

  QORHolder<QOR3DCustomRep> MakeCustomRep() const {
    QORHolder<QOR3DCustomRep> rep(QOR3DCustomRep::CreateRep());
    for (int i = 0; i < _count; ++i) rep->AddGP(MakeFace(i), Look);
    rep->SetBoundingElement(GetSphere());
    return rep;
  }

  // All faces share their corners.
  QORHolder<QORVizUV3DRep> MakeUVBody() const {
    // One more point than faces along each side: 2 by 2 faces share 9 points, where MakeFace()
    // would make 16.
    const unsigned row = _side + 1;
    std::vector<float> points, normals;
    for (unsigned i = 0; i < row * row; ++i) {
      points.insert(points.end(), {static_cast<float>(i % row), static_cast<float>(i / row), 0});
      normals.insert(normals.end(), {0, 0, 1});
    }
    std::vector<QORVizPrimitive*> faces, edges;
    for (int i = 0; i < _count; ++i) {
      // Rows of points are one longer than rows of faces. With a side of 2, face 3 starts at 3 / 2
      // * 3 + 1 = 4 and has the corners 4, 5, 8 and 7. These are vertex numbers, not offsets of
      // floats as in MakeFace().
      const unsigned corner = i / _side * row + i % _side;
      const unsigned triangles[] = {corner, corner + 1,       corner + row + 1,
                                    corner, corner + row + 1, corner + row};
      auto* const face = new QORVizUV3DFace(triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, 2,
                                            nullptr, 1, 0, nullptr);
      // triangles + 1 points at the second and third corner, so this is the same right side as in
      // MakeBody().
      auto* const edge = new QORVizUV3DEdge(triangles + 1, 2, 2, 1, 1, 1, 0);
      edge->AddFace(face), face->AddEdge(edge);
      faces.push_back(face), edges.push_back(edge);
    }
    QORVizPrimitiveSet* const sets[] = {MakeSet(QORVizFace, faces), MakeSet(QORVizInternalSharpEdge, edges)};
    QORHolder<QORVizUV3DRep> rep(QORVizUV3DRep::CreateRep());
    const QORHolder<QORVizVertexBuffer> buffer(new QORVizOptimizedMutableVertexBuffer(
        row * row, row * row, points.data(), normals.data(), nullptr, 0, nullptr, nullptr));
    rep->SetVertexBuffer(buffer.get());
    rep->SetSets(2, sets);
    rep->SetBoundingElement(GetSphere());
    return rep;
  }

 private:
  // Half the diagonal is 0.7071 of the side, so 0.71 just covers the corners.
  QOR3DBoundingSphere GetSphere() const { return {{GetSize() / 2, GetSize() / 2, 0}, GetSize() * 0.71f}; }
  static QORVizPrimitiveSet* MakeSet(QORVizGeomType type, const std::vector<QORVizPrimitive*>& primitives) {
    auto** const array = static_cast<QORVizPrimitive**>(std::malloc(primitives.size() * sizeof(void*)));
    std::ranges::copy(primitives, array);
    auto* const set =
        new QORVizSimplePrimitiveSet(static_cast<unsigned>(primitives.size()), array, &Look, type, 0);
    // Gives up the references from their creation. The set has to hold the primitives by then, so
    // this can't come before it.
    for (QORVizPrimitive* const primitive : primitives) primitive->Release();
    return set;
  }

  const int _side, _count;
};

struct Step {
  const char* name;
  double time;
};

// Of one body, on average over several that stand in memory together.
std::vector<Step> MeasureSteps(int faces, int bodies) {
  const Sheet sheet(faces);
  std::vector<Step> steps;
  // Times the step over all bodies as one run and divides by their number, which makes short steps
  // long enough for the clock. The step gets each holder by reference and may replace or change
  // what later steps use.
  const auto measure = [&](const char* name, auto&& all, auto step) {
    steps.push_back({name, Time([&] { std::ranges::for_each(all, step); }) / bodies});
  };
  std::vector<QORHolder<QORSurfacicRep>> reps(bodies);
  // The order matters: each step takes the bodies as the one before left them, so the proxies are
  // built after the weld and before the return to edit mode.
  measure("build", reps, [&](auto& rep) { rep = sheet.MakeBody(); });
  measure("weld", reps, [](auto& rep) { rep->SetEditMode(0); });
  for (const int copies : {0, 1}) {
    measure(copies ? "copy into a proxy" : "share with a proxy", reps, [=](auto& rep) {
      QORHolder<QORVizSurfacicRepProxy>(QORVizSurfacicRepProxy::CreateRep())->BuildFrom(rep.get(), copies);
    });
  }
  measure("back into edit mode", reps, [](auto& rep) { rep->SetEditMode(1); });
  reps.clear();

  // Two groups, as exploding changes the bodies and both ways of it should start from whole ones.
  // Making them isn't timed.
  std::vector<QORHolder<QORVizUV3DRep>> coarse(bodies), other(bodies);
  for (auto* const all : {&coarse, &other}) {
    for (auto& rep : *all) rep = sheet.MakeUVBody();
  }
  measure("convert a UV body", coarse, [](auto& rep) {
    float sag;
    QORHolder<QORRep>(QORVizConvertUVRepToStdRep(*rep, sag));
  });
  measure("group for the GPU", coarse, [](auto& rep) {
    QORVizVBOGroupBuilder().BuildFaceGroups(*rep->GetSet(QORVizFace), rep->GetVertexBuffer());
  });
  measure("explode a UV body", coarse, [](auto& rep) { rep->Explode(); });
  measure("explode it into buffers for each face", other, [](auto& rep) { rep->RealExplode(); });
  return steps;
}

std::vector<Step> MeasureBestSteps(int faces, int bodies) {
  std::vector<Step> best = MeasureSteps(faces, bodies);
  // Four runs in all, with the one above. Each step keeps its own best, which works by index
  // because MeasureSteps() lists the same steps in the same order.
  for (int pass = 1; pass < 4; ++pass) {
    const std::vector<Step> steps = MeasureSteps(faces, bodies);
    for (size_t i = 0; i < best.size(); ++i) best[i].time = std::min(best[i].time, steps[i].time);
  }
  return best;
}

bool MeasureGrowth() {
  constexpr int Few = 10000, Many = 100000;
  // Ten times the faces take 10 times as long when a step is linear, about 12.5 times for n log n,
  // and 100 times when it is quadratic. So 20 leaves room for noise and still finds a quadratic
  // step.
  constexpr double Limit = 20;
  std::printf("Steps of a body of %d faces, in times of one of %d\n", Many, Few);
  // Ten small bodies stand against one large one, so both runs handle nearly the same number of
  // faces and use the memory alike.
  const std::vector<Step> small = MeasureBestSteps(Few, Many / Few), large = MeasureBestSteps(Many, 1);
  bool isGood = true;
  for (size_t i = 0; i < small.size(); ++i) {
    char name[80];
    std::snprintf(name, sizeof name, "%s (%.1f ms)", large[i].name, large[i].time);
    // With &= instead of &&, each step is reported even after a miss.
    isGood &= Report(name, large[i].time / small[i].time, Limit);
  }
  return isGood;
}

bool MeasureCulling() {
  constexpr int Faces = 100000, Passes = 20;
  const Sheet sheet(Faces);
  QORSurfacicRep* const body = sheet.MakeBody(false).release();
  View bodyView(*body, sheet.GetSize()), customView(*sheet.MakeCustomRep().release(), sheet.GetSize());
  const auto cull = [](View& view) { return BestTime(Passes, [&] { view.Cull(); }); };
  // Has to come before SetEditMode(0), which changes this same body for the last measurement.
  const double custom = cull(customView), own = cull(bodyView);
  body->SetEditMode(0);
  std::printf("Culling %d faces; a custom rep takes %.1f ms\n", Faces, custom);
  const bool isGood = Report("a body in edit mode, in times of a custom rep", own / custom, 1);
  // Report() stands on the left of &&, so that it runs even after a miss.
  return Report("a body of one vertex buffer", cull(bodyView) / custom, 1) && isGood;
}

// MeasureApart() hands this from one process to the other as bytes, so it has to stay trivially
// copyable.
struct Cylinders {
  double bytes, cull, bytesOfFrames;
};

Cylinders MeasureCylinders(bool areCanonical) {
  // 317 * 317 = 100,489 places hold all the cylinders; 316 * 316 = 99,856 would not.
  constexpr int Count = 100000, Side = 317;
  Cylinders result;
  double bytes = GetTouchedMemory();
  QOR3DBagRep* const root = QOR3DBagRep::CreateRep();
  for (int i = 0; i < Count; ++i) {
    const double x = i % Side, y = i / Side;
    QOR3DCanonicalRep* const shape = QOR3DCanonicalCylinderRep::CreateRep({x, y, 0}, {x, y + 0.5, 1}, 0.4);
    QORSurfacicRep* body = nullptr;
    if (!areCanonical) {
      QOR3DCanonicalRepConverter::ConvertToSurfacicRepWithTopology(*shape, body, true);
      shape->Destroy();
    }
    root->AddChildren(areCanonical ? static_cast<QORRep&>(*shape) : *body);
  }
  root->SetInvalid();
  result.bytes = GetTouchedMemory() - bytes;
  View view(*root, Side);
  // Two frames go ahead, so that what the first ones set up for later counts neither as time nor
  // as growth. The ten culls of BestTime() below are then the ten later frames of the report.
  view.Cull(), view.Cull();
  bytes = GetTouchedMemory();
  result.cull = BestTime(10, [&] { view.Cull(); });
  result.bytesOfFrames = GetTouchedMemory() - bytes;
  return result;
}

bool CompareCylinders() {
  const auto measure = [](bool areCanonical) {
    // Each kind gets a process of its own, so that neither finds memory that the other has used.
    return MeasureApart([=] { return MeasureCylinders(areCanonical); }).value_or(Cylinders{});
  };
  const Cylinders surfacic = measure(false), canonical = measure(true);
  std::printf("100000 canonical cylinders, in times of the same as surfacic reps (%.0f MB, %.1f ms)\n",
              surfacic.bytes / 1e6, surfacic.cull);
  bool isGood = Report("bytes before the first frame", canonical.bytes / surfacic.bytes, 0.25);
  isGood &= Report("culling from the second frame on", canonical.cull / surfacic.cull, 1.5);
  return Report("megabytes that ten later frames add", canonical.bytesOfFrames / 1e6, 1) && isGood;
}

// Smooth faces that meet at their borders, without any sharing of vertices.
struct Ribbons {
  // Triangles share no vertices, so a ribbon has 3,999 of them and all ribbons together 999,750.
  static constexpr int Faces = 250, Triangles = 1333, Vertices = 3 * Triangles;

  Ribbons() {
    std::vector<int> offsets(Vertices);
    for (int i = 0; i < Vertices; ++i) offsets[i] = 3 * i;
    for (int ribbon = 0; ribbon < Faces; ++ribbon) {
      std::vector<float> points, normals;
      for (int i = 0; i < Vertices; ++i) {
        // Triangle t has the corners t, t + 1 and t + 2 of a strip: i = 7 is the second vertex of
        // triangle 2 and so corner 3, at u = 0.01 on the upper border.
        const int corner = i / 3 + i % 3;
        const float u = static_cast<float>(corner / 2) / 100, v = static_cast<float>(ribbon + corner % 2);
        // For the normal of the surface z = sin(u + v), which is equally steep along u and v.
        // Point and normal depend on u and v alone, so neighbours get the same bits at their
        // common border and can be welded there.
        const float slope = std::cos(u + v), length = std::sqrt(1 + 2 * slope * slope);
        const float point[] = {u, v, std::sin(u + v)},
                    normal[] = {-slope / length, -slope / length, 1 / length};
        points.insert(points.end(), point, point + 3), normals.insert(normals.end(), normal, normal + 3);
        all.insert(all.end(), point, point + 3), all.insert(all.end(), normal, normal + 3);
      }
      faces.emplace_back(new QOR3DFaceGP(points.data(), 3 * Vertices, normals.data(), 3 * Vertices,
                                         offsets.data(), Triangles, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                         nullptr, 0, QORCopyArrays, nullptr, nullptr));
    }
  }

  std::vector<QORHolder<QOR3DFaceGP>> faces;
  std::vector<float> all;  // position and normal in turn
};

QORHolder<QORVizVertexBuffer> Strip(const Ribbons& ribbons) {
  QORVizGeometryStripper stripper;
  for (const auto& face : ribbons.faces) {
    QORVizGeometryStripperPrimitiveGroup group;
    group.vertexBuffer = face->GetVertexBuffer();
    group.primitives.Append({face.get(), 0});
    stripper.Queue(group);
  }
  // Runs once, after all faces are queued, so that vertices can be merged across the borders of
  // faces.
  return QORHolder<QORVizVertexBuffer>(stripper.Process());
}

bool MeasureStripper() {
  constexpr size_t Total = size_t{Ribbons::Faces} * Ribbons::Vertices;
  std::vector<unsigned> remap(Total);
  size_t unique = 0;
  double peer = 1e9, own = 1e9, left = 0;
  for (int pass = 0; pass < 5; ++pass) {
    // New faces for each pass, made outside of the times, so that no pass meets faces that the
    // stripper has already seen.
    const Ribbons ribbons;
    peer = std::min(peer, Time([&] {
                      // Compares whole vertices of six floats. It only numbers them and writes no
                      // merged buffer, while the time of the stripper includes making one.
                      unique = meshopt_generateVertexRemap(remap.data(), nullptr, Total, ribbons.all.data(),
                                                           Total, 6 * sizeof(float));
                    }));
    QORHolder<QORVizVertexBuffer> merged;
    own = std::min(own, Time([&] { merged = Strip(ribbons); }));
    left = merged->GetNumberOfVertices();
  }
  // A ribbon has 668 different corners on its lower border and 667 on its upper one, which are
  // also corners of the next ribbon. So 250 * 668 + 667 = 167,667 different vertices remain.
  std::printf("Welding %zu vertices; meshoptimizer takes %.0f ms and leaves %zu\n", Total, peer, unique);
  const bool isGood = Report("the stripper, in times of meshoptimizer", own / peer, 6);
  // Subtracts as double, since in size_t a result below zero would wrap around to a huge number.
  return Report("vertices that it leaves beyond those", left - static_cast<double>(unique), 0) && isGood;
}

}  // namespace

int main() {
  QORVisualizationScheduler::CreateInstance();
  bool isGood = CompareCylinders();  // first: it forks
  // The other measurements run even when one before them missed a limit; the exit code tells
  // whether any did.
  isGood &= MeasureGrowth();
  isGood &= MeasureCulling();
  isGood &= MeasureStripper();
  return isGood ? 0 : 1;
}
