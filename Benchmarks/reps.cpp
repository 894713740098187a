// What reps cost: a million points and lines beside custom reps with the same primitives, a block of a cloud
// beside a bare copy of its records, a flight over ten times as many points, and lattices of up to a million
// cells.
#include <algorithm>
#include <benchmark/benchmark.h>
#include <cstdio>
#include <cstring>
#include <ctime>
#include <vector>

#include "CloudHost.h"
#include "TerrainEngine.h"
#include "TouchedMemory.h"
#include "clouds/QOR3DPointCloudRender.h"
#include "clouds/QOR3DPointCloudRep.h"
#include "clouds/QOR3DUniformLatticeRep.h"
#include "clouds/QORPointCloudEffect.h"
#include "culling/QORCullingRender.h"
#include "drawing/QORGraphicsDriver.h"
#include "io/QORKdopImpostorRepManager.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"
#include "reps/QOR3DLineRep.h"
#include "reps/QOR3DPointRep.h"
#include "support/QORSupport.h"
#include "surfacic/QORSurfacicRep.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// Of processor time, in milliseconds; the least of several runs.
double Time(int runs, auto step) {
  // A start above any real figure, so the first run replaces it. The clock counts processor time
  // of the whole process: threads that a step sets to work add to the figure, while waiting does
  // not.
  double least = 1e9;
  for (int i = 0; i < runs; ++i) {
    const std::clock_t start = std::clock();
    step();
    least = std::min(least, 1e3 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC);
  }
  return least;
}

// Builds a fresh view around the rep and returns the support, the one handle that callers keep and
// later release. The million leaves and the larger lattice span about 0 to 100 on each axis, so
// from (-300, 50, 50) the sight along x runs through their middle.
QORSupport* Show(QOR3DRep* rep) {
  QORSupport* const support = new QORSupport(800, 600, nullptr);
  auto* const viewpoint =
      new QOR3DViewpoint(QORMathPointf(-300, 50, 50), QORMathDirectionf(1, 0, 0), QORMathDirectionf(0, 0, 1),
                         1, 1000, QORProjectionPerspective, 100);
  viewpoint->AddRep(rep);
  support->AddViewpoint(viewpoint, QORSupport::BeforeEquals);
  support->SetCullingPrecision(0);  // custom reps would leave small lines out
  return support;
}

// Each run gets a new render, but all ten share one support. What the first run may have to
// prepare there is ready for the later ones, and the least time leaves it out.
double Cull(QORSupport& support) {
  return Time(10, [&] {
    QORCullingRender render(support);
    render.Draw(support.GetListOfViewpoint(), 0, 0);
  });
}

void MeasureLeaves(const char* name, QOR3DRep* (*make)(const QORMathPointf& place)) {
  constexpr int Count = 1'000'000, GroupSize = 100;
  const double before = GetTouchedMemory();
  QOR3DBagRep *const all = QOR3DBagRep::CreateRep(), *group = nullptr;
  for (int i = 0; i < Count; ++i) {
    // A new bag starts at i = 0, 100, 200 and so on, which makes 10,000 bags. As i = 0 is among
    // them, group is set before the first leaf goes in.
    if (i % GroupSize == 0) all->AddChild(*(group = QOR3DBagRep::CreateRep()));
    // Gives each leaf its own point of a 100 by 100 by 100 grid: i = 123,456 lands at x = 56, y =
    // 34, z = 12.
    group->AddChild(*make(
        {static_cast<float>(i % 100), static_cast<float>(i / 100 % 100), static_cast<float>(i / 10'000)}));
  }
  // Read before the support and viewpoint exist, so they do not count. The group bags do, each
  // shared among its hundred leaves.
  const double bytes = (GetTouchedMemory() - before) / Count;
  QORSupport* const support = Show(all);
  std::printf("a million %s: %.0f bytes each, culled in %.0f ms\n", name, bytes, Cull(*support));
  support->Release();
}

// The caller supplies the sphere, which must enclose the primitive, since culling judges a custom
// rep by this element.
QOR3DRep* MakeCustom(QORGraphicPrimitive* gp, const QOR3DBoundingSphere& sphere) {
  QORGraphicAttributeSet look;
  look.SetType(QORTypeEdge);
  QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep(gp, look);
  rep->SetBoundingElement(sphere);
  return rep;
}

void MeasureAllLeaves() {
  // The same reps are measured twice. This run meets the process as it started, while the next
  // one, like those it is compared with, follows a run that has already used memory.
  MeasureLeaves("point reps to begin with",
                [](const QORMathPointf& at) -> QOR3DRep* { return QOR3DPointRep::CreateRep(at, CROSS); });
  MeasureLeaves("point reps",
                [](const QORMathPointf& at) -> QOR3DRep* { return QOR3DPointRep::CreateRep(at, CROSS); });
  MeasureLeaves("custom reps with a point", [](const QORMathPointf& at) {
    // The place is a temporary that lives only for this call, so the primitive has to copy it.
    return MakeCustom(new QOR3DMarkerGP(&at.x, 1, CROSS, QORCopyPoints), {at, 0, 1});
  });
  MeasureLeaves("line reps", [](const QORMathPointf& at) -> QOR3DRep* {
    return QOR3DLineRep::CreateRep(at, at + QORMathVectorf(1, 0, 0));
  });
  MeasureLeaves("custom reps with a line", [](const QORMathPointf& at) {
    const QORMathPointf ends[] = {at, at + QORMathVectorf(1, 0, 0)};
    // The array ends with this call, hence the copy here too. The sphere sits at the middle with
    // half the length as radius: a line from x = 5 to 6 gets the centre 5.5 and radius 0.5.
    return MakeCustom(new QOR3DLineGP(&ends[0].x, 2, QORCopyPoints, QORLineSegments),
                      {at + QORMathVectorf(0.5f, 0, 0), 0.5f});
  });
}

// The layout counts here: the color starts at byte 24 behind three doubles, the value at byte 28,
// and a record takes 32 bytes. The builder describes only position and color, so the value is left
// behind.
struct Record {
  double position[3];
  unsigned char color[4];
  float value;
};

struct Builder : QOR3DPointCloudRender {
  Builder() {
    SetEffect(new QORPointCloudEffect(
        "PointCloudEffect", "RGBColor",
        {{oocpc::visu::LayoutPosition, "DEF_POSITION"}, {oocpc::visu::LayoutColor, "DEF_COLOR"}}));
    // The entries are addressed by position and follow the list given to the effect: position
    // first, then color. A change of order there must be repeated here.
    oocpc::visu::MetaData &position = GetInCoreLayout()[0], &color = GetInCoreLayout()[1];
    position.size = sizeof(Record::position);
    // The color is read at byte 24 of a record but written at byte 12, because the position
    // shrinks from three doubles to three floats.
    color.sourceOffset = offsetof(Record, color), color.destinationOffset = 3 * sizeof(float);
    color.size = sizeof(Record::color);
    // A built point takes 16 bytes, 12 for the position and 4 for the color, half of what its
    // record takes.
    SetInCoreLayout(0, 4 * sizeof(float), true);
  }
  Rep Build(const std::vector<Record>& records) {
    constexpr double nowhere[3] = {};
    return BuildInCoreRep({records.data(), static_cast<uint32_t>(records.size()), sizeof(Record)}, nowhere,
                          nowhere);
  }
};

void MeasureBlocks() {
  for (const size_t count : {10'000, 100'000, 1'000'000}) {
    const std::vector<Record> records(count, Record{{1, 2, 3}, {4, 5, 6, 7}, 8});
    // Allocating and freeing are timed with the copy, because building has to find memory for its
    // result as well. DoNotOptimize keeps the compiler from dropping a copy that nobody reads.
    const double copy = Time(20, [&] {
      const std::unique_ptr<char[]> bytes(new char[count * sizeof(Record)]);
      std::memcpy(bytes.get(), records.data(), count * sizeof(Record));
      benchmark::DoNotOptimize(bytes.get());
    });
    // Made outside the timed step, so setting up the effect and the layout is not charged to the
    // blocks.
    Builder builder;
    // The returned rep dies at the end of the expression, so letting go of it is part of each run.
    const double build = Time(20, [&] { benchmark::DoNotOptimize(builder.Build(records).get()); });
    std::printf("a block of %zu points: copied in %.3f ms, built in %.3f ms (%.1f times)\n", count, copy,
                build, build / copy);
  }
}

// In megabytes, with the cloud and its frames.
double Fly(const TerrainEngine::Shape& shape) {
  // Taken before the engine is made, so whatever the engine holds counts too.
  const double before = GetTouchedMemory();
  TerrainEngine engine(shape);
  QORSupport* const description = new QORSupport(800, 600, nullptr);
  QORSupport* const support = createSupport(description, nullptr, nullptr);
  description->Release();
  auto* const viewpoint =
      new QOR3DViewpoint(QORMathPointf(), QORMathDirectionf(1, 1, -0.6f), QORMathDirectionf(0, 0, 1), 1,
                         10000, QORProjectionPerspective, 100);
  viewpoint->SetMain3DViewpoint(1);
  support->AddViewpoint(viewpoint, QORSupport::BeforeEquals);
  CloudHost host(*support);
  QOR3DPointCloudRep* const cloud = QOR3DPointCloudRep::CreateRep(engine, true);
  cloud->SetRenderingEffect(QOR3DPointCloudRep::ColorRendering, nullptr, oocpc::visu::TypeNative);
  viewpoint->AddRep(cloud);
  host.Add(*cloud);
  // The eye moves 8 units a frame along both x and y, from 0 to 2392, at a constant height.
  for (int i = 0; i < 300; ++i) {
    const double way = 8 * i;
    viewpoint->Set(QORMathPoint(way, way, 2300), QORMathDirectionf(1, 1, -0.6f), QORMathDirectionf(0, 0, 1));
    host.Draw();
    // Settles after frames 0, 30 and so on up to 270. The call after the loop settles once more,
    // so that memory is read at rest.
    if (i % 30 == 0) host.Settle();
  }
  host.Settle();
  // Must be read before the support is released, while the cloud and its frames are still held.
  // The engine and the host outlive that release, as they go only when the function returns.
  const double megabytes = (GetTouchedMemory() - before) / 1e6;
  support->Release();
  return megabytes;
}

void MeasureFlights() {
  Fly({{0, 0, 0}, 4000, 4, 50});  // so that both find the driver loaded
  const double smaller = Fly({{0, 0, 0}, 4000, 6, 70}), larger = Fly({{0, 0, 0}, 4000, 7, 110});
  std::printf("flights over 20 and 200 million points end with %.0f and %.0f MB (%.2f times)\n", smaller,
              larger, larger / smaller);
}

// Solid cubes.
std::vector<int> MakeCells(int side) {
  // Three numbers a cell, with x running fastest: for side 3, i = 14 gives 2, 1, 1.
  std::vector<int> cells;
  for (int i = 0; i < side * side * side; ++i)
    cells.insert(cells.end(), {i % side, i / side % side, i / side / side});
  return cells;
}

void MeasureLattices() {
  QORRep* cube = nullptr;
  QORKdopImpostorRepManager::CreateCuboid({0, 0, 0}, {1, 1, 1}, 1, 0, 0, 1, cube);
  // The cast is unchecked and relies on CreateCuboid handing out a surfacic rep.
  auto* const motif = static_cast<QORSurfacicRep*>(cube);
  double smaller = 0;
  // 46 cubed is 97,336 and 100 cubed a million, so a cost in step with the cells shows as about
  // 10.3 times.
  for (const int side : {46, 100}) {
    const std::vector<int> cells = MakeCells(side);
    const auto count = static_cast<unsigned>(cells.size() / 3);
    QOR3DUniformLatticeRep* lattice = nullptr;
    const double create = Time(3, [&] {
      // Only the lattice of the last run may remain, for the view below. Destroying the previous
      // one falls into the timed step, except in the first run, which has none.
      if (lattice) lattice->Destroy();
      lattice = QOR3DUniformLatticeRep::CreateRep(motif, nullptr, count, cells.data(), true);
    });
    QORSupport* const support = Show(lattice);
    const double cull = Cull(*support);
    std::printf("a lattice of %u cells: created in %.1f ms, culled in %.3f ms", count, create, cull);
    if (smaller > 0) std::printf(" (%.1f times the time of the smaller one)", create / smaller);
    std::printf("\n");
    smaller = create;
    support->Release();
  }
  // All lattices were made from this one motif, so it goes last.
  motif->Destroy();
}

}  // namespace

int main() {
  MeasureAllLeaves();
  MeasureBlocks();
  MeasureFlights();
  MeasureLattices();
}
