/*
 * Checks the rep that the GPU identifiers name at a pixel against the one that geometric picking
 * finds there. A Scene draws nine tilted bags in one frame, and its two pick methods reduce a hit
 * to the same element of its path, so that results compare as pointers. The tests then edit the
 * scene between picks, keep a second window busy in another thread, and let QORVisuPickingRender
 * join both ways of picking. The optimized rendering and the GPU picking are switched on before
 * that frame is drawn.
 */
#include <array>
#include <gtest/gtest.h>
#include <thread>

#include "picking/QORPickPath.h"
#include "picking/QORPickPathList.h"
#include "picking/QORVisuPickingRender.h"
#include "picking/VisGPUIDManager.h"
#include "reps/QOR3DPLMBagRep.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "support/BoxBodies.h"
#include "support/Stage.h"
#include "support/l_QORSupport.h"

namespace {

using namespace BoxBodies;

struct Scene {
  Scene() {
    stage.GetViewpoint().SetMain3DViewpoint(1);
    letter.ForceActivateOptimizedRendering(true);
    letter.ActivateGPUPicking(true, {.fast = true});
    QORGraphicAttributeSet glass = FaceLook(0x40C04060);
    glass.SetTransparentMode(1);
    QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
    body->AddGeomFace(MakeFaceGP(MakeBoxFace<uint16_t>(false)), QORAllocateAttributes(glass));
    QOR3DRep* const sphere = QOR3DCanonicalSphereRep::CreateRep({}, 1);
    QOR3DBagRep* const assembly = QOR3DPLMBagRep::CreateRep();
    stage.Add(assembly);
    for (int i = 0; i < 9; ++i) {
      // The last four numbers place the bag in a grid of three by three: for i = 5, x is 1.1 * 2 -
      // 1.4 = 0.8 and y is 0.9 * 1 - 1 = -0.1.
      const double matrix[] = {
          0.3, 0, -0.1, 0, 0.05, 0.28, 0.15, 0, 0.09, -0.15, 0.27, 0, 1.1 * (i % 3) - 1.4, 0.9 * (i / 3) - 1,
          0,   1};
      // Five bags share the one body and four the one sphere, so the shape that is hit doesn't
      // tell which place was hit. The bag does.
      QOR3DBagRep* const bag = MakeBag(QOR4x4Matrix(matrix), i % 2 ? sphere : body);
      bag->SetManipulator(reinterpret_cast<QORManipulator*>(this));
      assembly->AddChild(*bags.emplace_back(bag));
    }
    stage.Draw();
  }
  ~Scene() {
    // The bags hold the address of this scene, so it is taken back before the scene is gone. This
    // runs while the stage still exists, as members are destroyed after the body of the
    // destructor.
    for (QOR3DBagRep* const bag : bags) bag->SetManipulator(nullptr);
  }

  // Null for the background. The identifiers have to answer.
  const QORRep* Pick(int x, int y) {
    QORPickPathList paths;
    VisGPUIDManager::Result result = VisGPUIDManager::eUndefined;
    VisGPUIDManager::GetInstance()->GPUPick(stage.GetSupport(), stage.GetViewpoint(), x, y, 1, 1, paths,
                                            result);
    // A failure is neither of these two values, so giving up fails here instead of passing for
    // background.
    EXPECT_EQ(result, paths.GetPathCount() ? VisGPUIDManager::eHit : VisGPUIDManager::eBackground);
    // The first entry is null when the list is empty. A path ends with the shape that was hit,
    // which makes the element before it the bag.
    const QORPickPath* const path = paths.GetPickPathList()[0];
    return path ? (*path)[path->Size() - 2] : nullptr;
  }
  // The bag that is hit first.
  const QORRep* PickByRay(int x, int y) {
    QORPickPathList hits;
    QORPickingRender(stage.GetSupport(), float(x), float(y), 0.5f, 0.5f, hits)
        .Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
    const QORPickPath* best = nullptr;
    // The order of the hits isn't relied on: the least depth wins, and of equal ones the first.
    for (const QORPickPath* const path : hits.GetPickPathList()) {
      if (!best || path->GetDeep() < best->GetDeep()) best = path;
    }
    return best ? (*best)[best->Size() - 2] : nullptr;
  }

  Stage stage;
  // Refers into the stage, so it has to be declared after it: members are initialised in this
  // order.
  l_QORSupport& letter = stage.GetSupport().GetLetter();
  std::vector<QOR3DBagRep*> bags;
};

TEST(Identifiers, GiveThePathsOfRays) {
  Scene scene;
  int hits = 0, misses = 0;
  // The margin of 3 keeps the neighbours, two pixels away, within the picture.
  for (int y = 3; y < Stage::Height - 3; y += 4) {
    for (int x = 3; x < Stage::Width - 3; x += 4) {
      const QORRep* const expected = scene.PickByRay(x, y);
      // Along an outline a pixel and a ray may differ rightly, so a point counts only if the rays
      // at its four neighbours find the same as its own.
      const bool isOutline = std::ranges::any_of(std::array{-2, 2}, [&](int step) {
        return scene.PickByRay(x + step, y) != expected || scene.PickByRay(x, y + step) != expected;
      });
      if (isOutline) continue;
      EXPECT_EQ(scene.Pick(x, y), expected) << x << ' ' << y;
      ++(expected ? hits : misses);
    }
  }
  // Without these counts the test would also pass if nearly all points were skipped, or if nothing
  // was ever hit.
  EXPECT_GT(hits, 200);
  EXPECT_GT(misses, 200);
}

// Edits of what the engine draws need no new frame. What it leaves to the display lists makes identifiers
// give up.
TEST(Identifiers, FollowEdits) {
  Scene scene;
  const int x = Stage::Width / 2, y = Stage::Height / 2;
  const auto first = std::ranges::find(scene.bags, scene.PickByRay(x, y));
  ASSERT_NE(first, scene.bags.end());
  EXPECT_EQ(scene.Pick(x, y), *first);
  (*first)->SetManipulator(nullptr);
  (*first)->Destroy();
  // The destructor of Scene visits what is left in the list, so the destroyed bag must not stay
  // there.
  scene.bags.erase(first);
  EXPECT_EQ(scene.Pick(x, y), scene.PickByRay(x, y));
  // Switching off and on again without a frame in between must not lose what the identifiers know.
  for (const bool on : {false, true}) scene.letter.ActivateGPUPicking(on, {.fast = true});
  EXPECT_EQ(scene.Pick(x + 45, y), scene.PickByRay(x + 45, y));
  scene.stage.Add(MakeSquare(0, 0, 3, 0.2f, 0xFFFFFFFF));
  scene.stage.Draw();
  VisGPUIDManager::Identifiers identifiers;
  EXPECT_EQ(VisGPUIDManager::GetInstance()->ReadIdentifiers(
                scene.stage.GetSupport(), scene.stage.GetViewpoint(), x, y, 1, 1, identifiers),
            VisGPUIDManager::eFailure);
}

// For the data-race checks: other windows may get and lose views meanwhile.
TEST(Identifiers, LookAtTheirOwnWindowOnly) {
  std::atomic<bool> isOpen = false, isOver = false;
  // The thread is joined when this object goes, after the scene, which is declared later. It ends
  // only once isOver is set, so the checks below are EXPECT: an ASSERT would return before that
  // and wait forever.
  std::jthread other([&] {
    Stage stage;
    QORSupport& support = stage.GetSupport();
    support.GetLetter().ForceActivateOptimizedRendering(true);
    stage.Draw();
    isOpen = true;
    const QORHolder<QOR3DViewpoint> view(new QOR3DViewpoint);
    while (!isOver) {
      support.AddViewpoint(view.get(), 0);
      support.RemoveViewpoint(view.get());
    }
  });
  while (!isOpen) std::this_thread::yield();
  Scene scene;
  for (int i = 0; i < 20; ++i) EXPECT_TRUE(scene.Pick(Stage::Width / 2, Stage::Height / 2));
  isOver = true;
}

// The engine's reps come from the picture, all others from the walk, and each only once.
TEST(Identifiers, ServeAPickingRender) {
  Scene scene;
  const auto pick = [&](int x, int y) {
    QORPickPathList hits;
    QORVisuPickingRender render(scene.stage.GetSupport(), float(x), float(y), 1, 1, hits);
    render.Draw(scene.stage.GetSupport().GetListOfViewpoint(), 0, 0);
    // A second hit would mean that the walk found again what the picture had given.
    EXPECT_LE(hits.GetPathCount(), 1);
    const QORPickPath* const hit = hits.GetPickPathList()[0];
    return hit ? (*hit)[hit->Size() - 2] : nullptr;
  };
  const int x = Stage::Width / 2, y = Stage::Height / 2;
  const QORRep* const middle = scene.PickByRay(x, y);
  ASSERT_TRUE(middle);
  EXPECT_EQ(pick(x, y), middle);
  EXPECT_EQ(pick(2, 2), nullptr);

  // Identifiers give up beside what they don't know: a walk finds everything then.
  QOR3DCustomRep* const square = MakeSquare(0, 0, 3, 0.1f, 0xFFFFFFFF);
  scene.stage.Add(square);
  scene.stage.Draw();
  QORPickPathList hits;
  QORVisuPickingRender render(scene.stage.GetSupport(), float(x), float(y), 1, 1, hits);
  render.Draw(scene.stage.GetSupport().GetListOfViewpoint(), 0, 0);
  // The square at z = 3 lies before the bodies, so it comes first after sorting. It hangs in no
  // bag, hence the last element of its path and not the one before.
  hits.SortGraphicAttributeSet(QORPickNearest);
  ASSERT_GE(hits.GetPathCount(), 2);
  EXPECT_EQ((*hits.GetPickPathList()[0])[hits.GetPickPathList()[0]->Size() - 1], square);
}

// The picture doesn't show furtive reps, and belongs to the main thread.
TEST(Identifiers, LeaveTheRestToGeometry) {
  Scene scene;
  QORSupport& support = scene.stage.GetSupport();
  list<QORViewpoint> viewpoints;
  viewpoints.Append(&scene.stage.GetViewpoint());
  const auto makeRender = [&](QORPickPathList& hits) {
    return QORVisuPickingRender(support, Stage::Width / 2.f, Stage::Height / 2.f, 1, 1, hits);
  };
  QORPickPathList hits;
  QORVisuPickingRender render = makeRender(hits);
  render.Draw(viewpoints, 0, 0);
  EXPECT_EQ(hits.GetPathCount(), 1);
  // Expected to be true where the picture served the render, and false in the other thread below,
  // where geometry did all.
  EXPECT_TRUE(render.IgnoreCompiledRep());
  const QORHolder<QOR3DCustomRep> square(MakeSquare(0, 0, 3, 0.1f, 0xFFFFFFFF));
  list<QORRep>& furtive = scene.stage.GetViewpoint().GetFurtiveRepList();
  furtive.Append(square.get());
  render.DrawFurtive(viewpoints, 0, 0);
  // Both draws fill the same list: one hit from the picture and one from the furtive square.
  EXPECT_EQ(hits.GetPathCount(), 2);
  // The viewpoint outlives the holder of the square, so its list lets go first.
  furtive.Empty();

  // Joined at once, so the two threads take turns with the viewpoints and the support.
  std::jthread([&] {
    QORPickPathList others;
    QORVisuPickingRender other = makeRender(others);
    other.Draw(viewpoints, 0, 0);
    EXPECT_GE(others.GetPathCount(), 1);
    EXPECT_FALSE(other.IgnoreCompiledRep());
  }).join();

  // A full list takes no more, and nobody else keeps the hits.
  scene.letter.ActivateGPUPicking(true, {.fast = false});
  QORPickPathList none;
  QORVisuPickingRender last = makeRender(none);
  // Zero leaves no room even for the one hit that the first render found at this place.
  none.SetMaxPickLimit(0);
  last.Draw(viewpoints, 0, 0);
  EXPECT_TRUE(last.IgnoreCompiledRep());
  EXPECT_EQ(none.GetPathCount(), 0);
}

}  // namespace
