// What filters cost before anything is drawn: culling under annotations, their paths, the side of a point in
// a clipping volume, and the zones of a profile. Times are those of the processor.
#include <benchmark/benchmark.h>
#include <ctime>
#include <numbers>
#include <random>

#include "Engine/QORPathElement.h"
#include "LeafScene.h"
#include "base/QORVisualizationScheduler.h"
#include "culling/QORCullingRender.h"
#include "filters/QORVisAnnotation.h"
#include "filters/QORVisClipVolOctreeDataComputer.h"
#include "filters/QORVisClippingVolume.h"
#include "graph/QORRepPath.h"
#include "reps/QOR3DFilterBagRep.h"
#include "sections/QORVisClippingProfile.h"
#include "sections/QORVisProfileSectionManager.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

constexpr double Turn = 2 * std::numbers::pi;

// The best of some runs.
double Microseconds(int runs, auto work) {
  // The work is repeated in the same process, so it must bear being run again. Without any runs
  // the result stays infinite.
  double best = INFINITY;
  while (runs--) {
    const std::clock_t start = std::clock();
    work();
    best = std::min(best, 1e6 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC);
  }
  return best;
}

// The application's object for a rep.
struct Object : QORBaseUnknown {
  // The rep is kept as a plain pointer and not owned, so it has to outlive this object.
  explicit Object(QORRep* rep) : rep(rep) {}
  QORRep* rep;
};

// Turns a path of application objects into a path of reps, one for one and in the same order.
struct Strategy : QORVisAnnotationStrategy {
  HRESULT BuildRepPath(QORRepPath& reps, const QORPathElement& path) override {
    // The path carries its own reading position, which has to be at the top before the children
    // are asked for.
    path.InitToTopElement();
    // The cast relies on AddPath, which puts nothing but Object into a path. A null element ends
    // the walk.
    while (const auto* const object = static_cast<Object*>(path.NextChildElement()))
      reps.AddRep(*object->rep, 1);
    return S_OK;
  }
};

// The caller takes over the annotation and puts it into a holder. The local holder of the strategy
// ends with the call to Create.
QORVisAnnotation* MakeAnnotation() {
  QORVisAnnotation* annotation = nullptr;
  QORVisAnnotation::Create(annotation, QORHolder<Strategy>(new Strategy).get(), QORVisAnnotation::Plain);
  return annotation;
}

// The objects must be given from the top down, as BuildRepPath adds their reps in that order.
void AddPath(QORVisAnnotation& annotation, std::initializer_list<Object*> objects) {
  QORVisAnnotationValue green;
  green.OverloadProperty(green.PropRGB);
  green.SetPropertyValue(green.ValueRGB, 0x00FF0000);
  QORPathElement path;
  for (Object* const object : objects) path.AddChildElement(object);
  annotation.AddPath(&path, green);
}

// A tenth of the leaves is recoloured.
void CullingUnderAnnotations(benchmark::State& state) {
  QORVisualizationScheduler::CreateInstance();
  const LeafScene scene(static_cast<int>(state.range(0)));
  QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
  bag->AddChild(*scene.root);
  const QORHolder<QORVisAnnotation> annotation(MakeAnnotation());
  const QORHolder<Object> root(new Object(scene.root));
  // The counter is declared outside the inner loop and runs on from group to group, so the tenth
  // is taken of the whole scene and not of each group.
  for (int count = 0; QORRep* const group : *scene.root->GetChildren()) {
    const QORHolder<Object> ofGroup(new Object(group));
    for (QORRep* const place : *group->GetChildren()) {
      // Places 0, 10, 20 and so on get a path; a million places give 100,000 paths.
      if (count++ % 10) continue;
      const QORHolder<Object> ofPlace(new Object(place)), ofLeaf(new Object((*place->GetChildren())[0]));
      AddPath(*annotation, {root.get(), ofGroup.get(), ofPlace.get(), ofLeaf.get()});
    }
  }

  QORSupport* const support = new QORSupport(16 * scene.side, 16 * scene.side, nullptr);
  const float size = 2 * static_cast<float>(scene.side);
  // The eye is above the middle of the scene, at four times its width, and looks straight down.
  auto* const viewpoint =
      new QOR3DViewpoint(QORMathPointf(size / 2, size / 2, 4 * size), QORMathDirectionf(0, 0, -1),
                         QORMathDirectionf(0, 1, 0), size, 8 * size, QORProjectionPerspective, 4 * size);
  viewpoint->AddRep(bag);
  list<QORViewpoint> viewpoints;
  viewpoints.Append(viewpoint);
  const auto cull = [&] {
    // Passes would not start alike if the list kept what the previous one had filled in.
    viewpoint->ResetFilledDisplayList();
    QORCullingRender(*support).Draw(viewpoints, 0, 0);
  };
  // Good for a single iteration only: the filter stays on the bag, so a second one would measure
  // its plain pass with annotations.
  for (auto _ : state) {
    const double plain = Microseconds(5, cull);
    bag->AddFilter(annotation.get());
    // Paths are resolved here, outside the timed passes, so annotated_ms holds culling alone.
    annotation->Initialize();
    const double annotated = Microseconds(5, cull);
    state.counters = {{"plain_ms", plain / 1000},
                      {"annotated_ms", annotated / 1000},
                      {"annotated/plain", annotated / plain}};
  }
  // The scene stays until the process ends: taking it apart would take longer than the measurement.
}
BENCHMARK(CullingUnderAnnotations)->Arg(1000000)->Iterations(1)->Unit(benchmark::kMillisecond);

// To add and resolve one of so many paths to the children of one bag.
double MicrosecondsPerPath(int count) {
  QOR3DBagRep* const parent = QOR3DBagRep::CreateRep();
  const QORHolder<Object> ofParent(new Object(parent));
  std::vector<QORHolder<Object>> children;
  for (int i = 0; i < count; ++i) {
    QOR3DBagRep* const child = QOR3DBagRep::CreateRep();
    parent->AddChildren(*child);
    children.emplace_back(new Object(child));
  }
  // Annotations are kept until the function returns, so that releasing them does not fall into the
  // measured time.
  std::vector<QORHolder<QORVisAnnotation>> annotations;
  const auto annotate = [&] {
    // Each run starts with an empty annotation and therefore adds and resolves the full number of
    // paths.
    QORVisAnnotation& annotation = *annotations.emplace_back(MakeAnnotation());
    for (const QORHolder<Object>& child : children) AddPath(annotation, {ofParent.get(), child.get()});
    annotation.Initialize();
  };
  return Microseconds(5, annotate) / count;
}

void Paths(benchmark::State& state) {
  for (auto _ : state) {
    // Times are per path, so a ratio near 1 means that the total grows in step with the number of
    // paths. Quadratic growth would give about 100.
    const double few = MicrosecondsPerPath(1000), many = MicrosecondsPerPath(100000);
    state.counters = {{"of_1000_us", few}, {"of_100000_us", many}, {"many/few", many / few}};
  }
}
BENCHMARK(Paths)->Iterations(1)->Unit(benchmark::kMillisecond);

// Makes around * across points and twice as many triangles. Point j of ring i has the index i *
// across + j.
QORVisClippingVolume* MakeTorus(unsigned around, unsigned across) {
  std::vector<QORMathPoint> points;
  std::vector<QORVisClippingVolume::TriangleIndices> triangles;
  for (unsigned i = 0; i < around; ++i) {
    for (unsigned j = 0; j < across; ++j) {
      // A tube of radius 1 around a circle of radius 3, so distances from the axis range from 2 to
      // 4.
      const double radius = 3 + std::cos(j * Turn / across), angle = i * Turn / around;
      points.emplace_back(radius * std::cos(angle), radius * std::sin(angle), std::sin(j * Turn / across));
      // The remainders join the last ring and the last point to the first ones, which closes the
      // surface. With 500 by 100, the corner at(1, 1) of i = 499 and j = 99 is point 0.
      const auto at = [&](unsigned di, unsigned dj) {
        return (i + di) % around * across + (j + dj) % across;
      };
      // Both triangles run through their common diagonal in opposite directions, which gives them
      // the same orientation.
      triangles.insert(triangles.end(), {{{at(0, 0), at(1, 0), at(1, 1)}}, {{at(0, 0), at(1, 1), at(0, 1)}}});
    }
  }
  return QORVisClippingVolume::Create(points.data(), points.size(), triangles.data(), triangles.size());
}

// Of 100,000 triangles, by the depth of its octree.
void SideOfAVolume(benchmark::State& state) {
  using Point = VKL::vTPoint3<float>;
  const QORHolder<QORVisClippingVolume> volume(MakeTorus(500, 100));
  const QORVisClipVolOctreeDataComputer octrees({QORVisClippingVolumeAdditionalData(*volume)}, state.range(0),
                                                false, false);
  // A reference into octrees, which therefore has to live as long as it is used.
  const QORVisClippingVolumeAdditionalData& torus = octrees.GetVolumes()[0];
  const auto perPoint = [&](int count, auto isInside) {
    // The fixed seed gives every depth the same points.
    std::mt19937 random(1);
    std::uniform_real_distribution<float> unit(0, 1);
    std::vector<Point> points(count);
    // Points of the unit cube are carried into the box of the torus, so some fall inside the
    // volume and others outside.
    for (Point& point : points)
      point = Point{unit(random), unit(random), unit(random)} * torus.GetBox().GetTransform();
    return Microseconds(3, [&] { benchmark::DoNotOptimize(std::ranges::count_if(points, isInside)); }) /
           count;
  };
  for (auto _ : state) {
    // The search gets far fewer points than the octree; dividing by the count makes the times
    // comparable. It wants the point in coordinates of the unit box, and a negative distance means
    // inside.
    const double search = perPoint(
        50, [&](Point p) { return torus.ComputeSignedDistance(torus.GetBox().ToUnitBox(p), 0) < 0; });
    const double octree =
        perPoint(50000, [&](Point p) { return octrees.GetOctrees()[0].IsInside(torus, p); });
    state.counters = {{"search_us", search}, {"octree_us", octree}, {"search/octree", search / octree}};
  }
}
BENCHMARK(SideOfAVolume)->DenseRange(5, 7)->Iterations(1)->Unit(benchmark::kMillisecond);

// Of an arc, by the number of its walls.
void ZonesOfAProfile(benchmark::State& state) {
  std::vector<QORMathPointf> points;
  // One point more than walls, as the arc stays open. It covers 0.4 of a turn, or 144 degrees; 20
  // walls take 7.2 degrees each.
  for (int i = 0; i <= state.range(0); ++i) {
    const double angle = 0.4 * Turn * i / static_cast<double>(state.range(0));
    points.emplace_back(QORMathPoint(100 * std::cos(angle), 100 * std::sin(angle), 0));
  }
  const QORHolder<QORVisClippingProfile> profile(QORVisClippingProfile::Create({}, {0.1f, 0.2f, 1}, 1));
  // The points are handed over as one run of floats, which needs QORMathPointf to consist of three
  // floats without gaps.
  profile->SetPolygon(static_cast<int>(points.size()), &points[0].x);
  list<QORVisClippingGeom> geoms;
  geoms.Append(profile.get());
  for (auto _ : state) {
    // A new manager for each iteration, so that no zones from the one before can be reused.
    QORVisProfileSectionManager manager;
    manager.SetClippingGeomList(geoms);
    benchmark::DoNotOptimize(manager.ComputeFullZones());
  }
}
BENCHMARK(ZonesOfAProfile)->Arg(20)->Arg(200)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
