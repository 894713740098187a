// Picking, culling and drawing of a deep tree of turned, shared parts with thousands of triangles, beside
// OpenSceneGraph where it is installed:   bench_assembly [pick] [cull] [frame] [looks]
// Each time is the best of several, taken in turn. Picking and culling count the time of the processor, a
// frame that of the clock.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <ctime>
#include <limits>
#include <string_view>

#include "AssemblyScene.h"
#include "System/list.h"
#include "base/QORVisualizationScheduler.h"
#include "drawing/QORGraphicsDriver.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/VisClipPlaneDesc.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "reps/QOR3DFilterBagRep.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"
#ifdef HALVORN_HAS_OPENSCENEGRAPH
#include "AssemblyPeer.h"
#endif

namespace {

constexpr int Width = 1280, Height = 720;

// In milliseconds, over all threads of the process; time spent waiting doesn't count.
double GetProcessorTime() {
  return 1e3 * static_cast<double>(std::clock()) / CLOCKS_PER_SEC;
}

// In milliseconds, too. A steady clock isn't disturbed when the system time is set.
double GetClockTime() {
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now().time_since_epoch())
      .count();
}

// The shortest run of a step, in milliseconds.
class Best {
 public:
  explicit Best(double (*now)()) : _now(now) {}
  void Add(auto&& step) {
    const double start = _now();
    step();
    _time = std::min(_time, _now() - start);
  }
  // Infinity until the first Add(), which PrintRow() takes as a sign that there is nothing to
  // compare with.
  operator double() const { return _time; }

 private:
  double (*_now)();
  double _time = std::numeric_limits<double>::infinity();
};

// Ratio and limit are left out when theirs is infinite. The limit is only printed and decides
// nothing: 2 ms against 4 ms with a limit of 1 shows 0.50 and 1.00.
void PrintRow(const char* name, double ours, double theirs, double limit) {
  std::printf("%-52s %9.3f ms", name, ours);
  if (theirs < std::numeric_limits<double>::infinity())
    std::printf(" %9.3f ms %7.2f %7.2f", theirs, ours / theirs, limit);
  std::printf("\n");
  std::fflush(stdout);
}

// It stays until the process ends.
struct View {
  explicit View(int levels, bool isWithin = false, const AssemblyLook& look = {},
                const std::vector<AssemblyMesh>& meshes = AssemblyScene::GetMeshes())
      : scene(levels, look, meshes), size(AssemblyScene::GetSize(levels)) {
    QORSupport* const description = new QORSupport(Width, Height, nullptr);
    support = createSupport(description, nullptr, nullptr);
    description->Release();
    support->SetCullingPrecision(0);
    // Of length 1, as 0.36 + 0.4096 + 0.2304 = 1, so that the factor below is a true distance.
    const QORMathDirectionf sight(-0.6f, -0.64f, -0.48f);
    // From outside, the eye is 3 * size from the centre. With three levels size is 8, the eye is
    // 24 away, and the scene lies 16 to 32 away, between the 8 and 48 given here. From within, the
    // eye is at the centre and has parts on all sides.
    viewpoint = new QOR3DViewpoint(QORMathPointf() - sight * (isWithin ? 0 : 3 * size), sight,
                                   QORMathDirectionf(0, 0, 1), isWithin ? 0.1f : size, 6 * size,
                                   QORProjectionPerspective, 3 * size);
    viewpoint->AddRep(look.isCut ? CutOpen(scene.root) : scene.root);
    support->AddViewpoint(viewpoint, QORSupport::AfterEquals);
    support->SetViewMode(QORViewEdges, look.hasEdges);
    support->SetViewMode(QORViewMaterials, look.hasMaterials);
  }

  // Through the middle, with caps.
  static QOR3DRep* CutOpen(QOR3DRep* rep) {
    const float point[] = {0, 0.05f, 0}, normal[] = {-0.6f, -0.8f, 0};
    const QORHolder<QORVisFilter> plane(
        QORVisClippingFilter::Create(1, point, normal, nullptr, nullptr, VisClipPlaneDesc::Capped));
    // The filter sits on a bag above the scene, so neither the tree nor its shared parts need to
    // change.
    QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
    bag->AddFilter(plane.get());
    bag->AddChild(*rep);
    return bag;
  }

  // Culling alone, without the drawing that support->Draw() would add.
  void Cull() {
    list<QORViewpoint> viewpoints = support->Culling(support->GetListOfViewpoint());
    support->ResetDL(viewpoints);
  }
  bool Pick(float x, float y) {
    QORPickPathList hits;
    // Here Draw() serves to gather the paths of what was met, which end up in hits.
    QORPickingRender(*support, x, y, 0.5f, 0.5f, hits).Draw(support->GetListOfViewpoint(), 0, 0);
    return hits.GetPathCount() != 0;
  }

  AssemblyScene scene;
  float size;
  QORSupport* support;
  QOR3DViewpoint* viewpoint;
};

constexpr int PickSide = 8, Picks = PickSide * PickSide;

// Over the middle of the picture.
bool Pick(auto& view, int i) {
  // Eight columns and eight rows from 0.3 to 0.65 of each side: x from 384 to 832, y from 216 to
  // 468. i = 36, the Middle of MeasurePicks(), is column 4 and row 4, the centre at (640, 360).
  return view.Pick(Width * (0.3f + 0.05f * (i % PickSide)), Height * (0.3f + 0.05f * (i / PickSide)));
}

// Answers how many met something.
int PickAll(auto& view) {
  int found = 0;
  for (int i = 0; i < Picks; ++i) found += Pick(view, i);
  return found;
}

void MeasurePicks(const char* parts, const std::vector<AssemblyMesh>& meshes) {
  constexpr int Levels = 4, Passes = 50, Middle = Picks / 2 + PickSide / 2;
  View view(Levels, false, {}, meshes);
  Best first(GetProcessorTime), ours(GetProcessorTime);
  Best theirFirst(GetProcessorTime), theirs(GetProcessorTime), theirTrees(GetProcessorTime);
  view.scene.root->ComputeIfInvalid();  // the peer's constructor does so, too
  // Has to be the first pick of this view, since later ones may find work already done.
  first.Add([&] { Pick(view, Middle); });
  [[maybe_unused]] const int found = PickAll(view);
  for (int pass = 0; pass < Passes; ++pass) ours.Add([&] { PickAll(view); });
#ifdef HALVORN_HAS_OPENSCENEGRAPH
  AssemblyPeer peer(Levels, Width, Height, meshes);
  peer.Follow(*view.viewpoint);
  theirFirst.Add([&] { Pick(peer, Middle); });
  // Different counts mean that the two don't meet the same things, so their times compare badly.
  // This is only reported, and the run goes on.
  if (const int theirCount = PickAll(peer); found != theirCount)
    std::fprintf(stderr, "bench_assembly: %d picks met something, and %d of the peer\n", found, theirCount);
  // Has to come before MakeTrees(), after which the picks go through the trees.
  theirs.Add([&] { PickAll(peer); });
  peer.MakeTrees();
  // In turn, so that a slow spell of the machine meets both. ours keeps its best over these passes
  // and those above.
  for (int pass = 0; pass < Passes; ++pass) {
    theirTrees.Add([&] { PickAll(peer); });
    ours.Add([&] { PickAll(view); });
  }
#endif
  // 4,096 is 8 to the power of Levels; the text doesn't follow when Levels changes.
  std::printf("4,096 %s:\n", parts);
  PrintRow("the first pick", first, theirFirst, 1.14);
  // Without a peer theirs is infinite, and still is after the division by Picks below, so only our
  // times are printed.
  PrintRow("one pick; theirs without an index", ours / Picks, theirs / Picks, 1);
  PrintRow("one pick; theirs with kd-trees", ours / Picks, theirTrees / Picks, 0.85);
}

void MeasureCulling(const char* name, bool isWithin) {
  // Six levels make 8^6 = 262,144 parts, the number in the row that main() names.
  constexpr int Levels = 6, Passes = 7;
  View view(Levels, isWithin);
  Best ours(GetProcessorTime), theirs(GetProcessorTime);
#ifdef HALVORN_HAS_OPENSCENEGRAPH
  AssemblyPeer peer(Levels, Width, Height);
  peer.Follow(*view.viewpoint);
#endif
  for (int pass = 0; pass < Passes; ++pass) {
    ours.Add([&] { view.Cull(); });
#ifdef HALVORN_HAS_OPENSCENEGRAPH
    theirs.Add([&] { peer.Cull(); });
#endif
  }
  PrintRow(name, ours, theirs, 0.4);
}

void MeasureFrame() {
  // 8^3 = 512 places use each of the eight meshes 64 times. Together these have 93,500 triangles,
  // which makes 5,984,000 in the frame.
  constexpr int Levels = 3, Passes = 10;
  View view(Levels);
  Best ours(GetClockTime), theirs(GetClockTime);
#ifdef HALVORN_HAS_OPENSCENEGRAPH
  AssemblyPeer peer(Levels, Width, Height);
  peer.Follow(*view.viewpoint);
  const bool hasContext = peer.BeginFrames();
#endif
  for (int pass = 0; pass < Passes; ++pass) {
    ours.Add([&] { view.support->Draw(); });
#ifdef HALVORN_HAS_OPENSCENEGRAPH
    // Without a context theirs stays infinite, and the row shows our time alone.
    if (hasContext) theirs.Add([&] { peer.DrawFrame(); });
#endif
  }
  PrintRow("a frame of 6 million triangles, 1280 x 720", ours, theirs, 0.25);
}

// What a user has on the screen.
void MeasureLook(const char* name, const AssemblyLook& look) {
  constexpr int Levels = 3, Passes = 10;
  View view(Levels, false, look);
  Best ours(GetClockTime);
  for (int pass = 0; pass < Passes; ++pass) ours.Add([&] { view.support->Draw(); });
  // There is no peer here, so the limit of 0 isn't printed.
  PrintRow(name, ours, std::numeric_limits<double>::infinity(), 0);
}

}  // namespace

int main(int argc, char** argv) {
  const auto isWanted = [&](std::string_view what) {
    // Without arguments everything runs. An unknown word isn't reported; it just matches nothing.
    return argc == 1 || std::find(argv + 1, argv + argc, what) != argv + argc;
  };
  QORVisualizationScheduler::CreateInstance();
  // The widths follow PrintRow(), where nine places and the unit make 12.
  std::printf("%-52s %12s %12s %7s %7s\n", "", "ours", "theirs", "ratio", "at most");
  if (isWanted("pick")) {
    MeasurePicks("toothed rings", AssemblyScene::GetMeshes());
    if (const auto parts = ReadEngineParts(); !parts.empty()) MeasurePicks("parts of engines", parts);
  }
  if (isWanted("cull")) {
    MeasureCulling("culling 262,144 parts, all in view", false);
    MeasureCulling("the same, seen from within", true);
  }
  if (isWanted("frame")) MeasureFrame();
  if (isWanted("looks")) {
    MeasureLook("the same with edges", {.hasEdges = true});
    MeasureLook("with edges, of a physical material", {.hasEdges = true, .hasMaterials = true});
    MeasureLook("with edges, every tenth part clear", {.hasEdges = true, .isPartlyClear = true});
    MeasureLook("with edges, cut by a plane with caps", {.hasEdges = true, .isCut = true});
  }
}
