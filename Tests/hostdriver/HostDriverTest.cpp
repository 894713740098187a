// A graphics driver of a host's own that has nothing but the first entry gets all that belongs to the
// library: the scenes of the demo show each part through it, are clicked and selected as with the delivered
// driver, and their files open.

#include <set>
#include <utility>

#include "Image/QORPixelImage.h"
#include "System/QORGetEntryPoint.h"
#include "System/QORHolder.h"
#include "System/QORThrLibraryManager.h"
#include "builders/VisSolids.h"
#include "demo/Cuts.h"
#include "demo/Gallery.h"
#include "demo/Materials.h"
#include "demo/Pipes.h"
#include "demo/Scenes.h"
#include "demo/Selections.h"
#include "demo/Shapes.h"
#include "drawing/QORGraphicsDriver.h"
#include "geometry/QOR2DViewport.h"
#include "geometry/QOR3x3Matrix.h"
#include "iterators/QORVizIteratorVisitor.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "picking/QORPickingSubEltsNoOutsideRender.h"
#include "primitives/QORDynamicGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"
#include "support/OwnProcess.h"
#include "support/Stage.h"
#include "support/TemporaryDirectory.h"
#include "twod/QOR2DBagRep.h"
#include "twod/QOR2DCustomRep.h"
#include "vectors/SvgDriver.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

using CreateSupport = QORSupport*(QORSupport*, QORPixelImage*, void*, int);
// Create goes to this one while takesDelivered is set, so it has to be looked up before the first
// scene is drawn.
CreateSupport* createDelivered;
bool takesDelivered = false;

struct TriangleCounter : QORVizIteratorVisitor {
  TriangleCounter() { VisitTriangles(1); }
  void VisitTriangle(QORVizMeshIterator::QORVizMeshItem&) override { ++count; }
  int count = 0;
};

size_t CountTriangles(const SvgSupport& support) {
  return static_cast<size_t>(std::ranges::count(support.GetShapes(), 0, &SvgSupport::Shape::width));
}

// A rep that has a list of children is no leaf, even when the list is empty. The set keeps a rep
// once, however many bags it hangs in.
void CollectLeaves(QORRep& rep, std::set<QOR3DRep*>& leaves) {
  if (rep.IsHidden() || !rep.IsA3DRep()) return;
  if (const list<QORRep>* const children = rep.GetChildren())
    for (QORRep* const child : *children) CollectLeaves(*child, leaves);
  else
    leaves.insert(static_cast<QOR3DRep*>(&rep));
}

// A square one, which shows the view and owns it.
QORHolder<SvgSupport> MakeWindow(float size, QOR3DViewpoint* view) {
  const QORHolder<QORSupport> description(new QORSupport(size, size, nullptr));
  QORHolder<SvgSupport> support(new SvgSupport(*description));
  view->Reframe(size, size, support->GetMMInSupportUnit(), support->GetRatioWH());
  support->AddViewpoint(view, QORSupport::AfterEquals);
  return support;
}

// Looks at each scene that the demo draws.
class CheckingSupport : public SvgSupport {
 public:
  using SvgSupport::SvgSupport;

  // Blank pixels of the size asked for: the checks are made in _PerformDraw and not on a picture.
  QORPixelImage* GrabPixelImage(int, int, int width, int height, QORPixelImage*, int) override {
    return new QORPixelImage(width, height, RGBA);
  }

 protected:
  void _PerformDraw(QORViewpoint* viewpoint, short flag, short forceSprites) override {
    // The scene is drawn first and then examined. The checks draw in a plain SvgSupport from
    // MakeWindow and not in one of this class, so they don't start themselves again.
    SvgSupport::_PerformDraw(viewpoint, flag, forceSprites);
    std::set<QOR3DRep*> leaves;
    for (QORViewpoint* const view : GetListOfViewpoint())
      if (view->Is3D()) CollectLeaves(*static_cast<QOR3DViewpoint*>(view)->GetBag(), leaves);
    for (QOR3DRep* const leaf : leaves) ExpectShown(*leaf);
    ExpectSameSelections();
  }

 private:
  static void ExpectShown(QOR3DRep& leaf) {
    TriangleCounter counter;
    counter.Visit(leaf);
    auto* const view = new QOR3DViewpoint;
    // The view takes over a reference and gives it up when it goes with the support. The scene
    // still needs the leaf, so it gets one more.
    leaf.AddRef();
    view->AddRep(&leaf);
    const QORHolder<SvgSupport> support = MakeWindow(200, view);
    support->Draw();
    // Only whether something filled appears is compared. A leaf of 12 triangles passes with 6
    // shapes and fails with none, and a leaf without triangles must give none.
    EXPECT_EQ(CountTriangles(*support) > 0, counter.count > 0) << leaf.IsA();
  }

  // The reps and elements that the render finds, in any order.
  template <class Render, class... Mode>
  static std::set<std::vector<const void*>> Find(const QORSupport& support, float x, float y, float half,
                                                 Mode... mode) {
    QORPickPathList hits;
    Render(support, x, y, half, half, hits, mode...).Draw(support.GetListOfViewpoint(), 0, 0);
    std::set<std::vector<const void*>> found;
    for (const QORPickPath* const hit : hits.GetPickPathList()) {
      // The number of the element comes first, cast to a pointer so that it fits into one key with
      // the reps. Two hits are the same if the element and the whole path agree.
      std::vector<const void*> path{reinterpret_cast<const void*>(intptr_t{hit->GetCurrentSubElement()})};
      for (int i = 0; i < hit->Size(); ++i) path.push_back((*hit)[i]);
      found.insert(path);
    }
    return found;
  }

  // Rays find what the delivered driver's picture shows, and what the caps of filters cover there.
  void ExpectSameSelections() {
    // While the flag is set, Create makes the support of the delivered driver instead of another
    // CheckingSupport.
    takesDelivered = true;
    const QORHolder<QORSupport> delivered(createSupport(this, nullptr, nullptr));
    takesDelivered = false;
    float width, height;
    GetWidthAndHeight(width, height);
    const float y = height / 2;
    // Four places at half the height: in a window 800 wide, 100, 300, 500 and 700.
    for (float x = width / 8; x < width; x += width / 4) {
      EXPECT_EQ(Find<QORPickingRender>(*this, x, y, 2), Find<QORPickingRender>(*delivered, x, y, 2));
      const auto findInSight = [&](const QORSupport& support) {
        return Find<QORPickingSubEltsNoOutsideRender>(support, x, y, 20, QORSubEltsNoOutsideVisible);
      };
      const auto found = findInSight(*this);
      // The flag is also set during this search, so that a support made through Create meanwhile
      // is of the delivered kind. It is cleared at once, since the search in this support must not
      // get one.
      takesDelivered = true;
      const auto expected = findInSight(*delivered);
      takesDelivered = false;
      // Both sets are ordered, as includes requires. All that the delivered driver finds must be
      // there, and up to four more may be: with 6 expected, 10 found pass and 11 fail.
      EXPECT_TRUE(std::ranges::includes(found, expected));
      EXPECT_LE(found.size(), expected.size() + 4);
    }
  }
};

// All parts, faces and edges that are seen, culled or not.
int CountInSight(float size, QOR3DViewpoint* view) {
  const QORHolder<SvgSupport> support = MakeWindow(size, view);
  support->SetCullingPrecisionf(0);
  QORPickPathList hits;
  // The centre and the half sides are all size / 2, so the rectangle is the whole window: for 100
  // it reaches from 0 to 100.
  QORPickingSubEltsNoOutsideRender(*support, size / 2, size / 2, size / 2, size / 2, hits,
                                   QORSubEltsNoOutsideVisible)
      .Draw(support->GetListOfViewpoint(), 0, 0);
  return hits.GetPathCount();
}

QORSupport* Create(QORSupport* source, QORPixelImage* image, void* context, int flag) {
  return takesDelivered ? createDelivered(source, image, context, flag) : new CheckingSupport(*source);
}

}  // namespace

TEST(HostDriver, GetsAllThatBelongsToTheLibrary) {
  // Then no other entries are found.
  ExpectNoFailureWith("QORDLGBOUCHON", "yes", [] {
    createDelivered = reinterpret_cast<CreateSupport*>(
        QORThrLibraryManager::GetFunctionAddress("VisREBase", "Driver_CreateSupport"));
    QORRegisterEntryPoint("QORVisNoGraphicalAPI", "Driver_CreateSupport", reinterpret_cast<void*>(&Create));
    const TemporaryDirectory folder;
    const std::string path = folder.Path();
    // The order matters: the scenes are drawn into the folder before gears.qmv is opened from
    // there, and the materials likewise before materials.qmv.
    EXPECT_TRUE(DrawScenes(path) && DrawFile(path + "/gears.qmv", path + "/file.png"));
    EXPECT_TRUE(DrawMaterials(path) && DrawMaterialsFile(path + "/materials.qmv", path + "/file.png"));
    EXPECT_TRUE(DrawCuts(path) && DrawGallery(path) && DrawPipes(path) && DrawSelections(path) &&
                DrawShapes(path));
  });
}

// Of a cuboid, three faces with the nine edges around them; in large windows, too.
TEST(HostDriver, FindsEachFaceAndEdgeInSight) {
  ExpectNoFailureWith("QORDLGBOUCHON", "yes", [] {
    QORRegisterEntryPoint("QORVisNoGraphicalAPI", "Driver_CreateSupport", reinterpret_cast<void*>(&Create));
    for (const float size : {100, 700}) {
      // The direction has a part along each axis, so three faces are in view. Of the twelve edges,
      // the three that meet in the far corner are behind them, which leaves nine. Each size needs
      // a new view, since the window owns it.
      auto* const view = new QOR3DViewpoint({}, {2, 3, -1.5f}, {0, 0, 1}, 1, 100, QORProjectionParallel, 50);
      view->AddRep(CreateVis3DCuboid({0, 0, 0}, {4, 0, 0}, {0, 4, 0}, {0, 0, 4}));
      EXPECT_EQ(CountInSight(size, view), 3 + 9) << size;
    }
  });
}

TEST(HostDriver, FindsTheSmallestPartsInSightOfLargeWindows) {
  ExpectNoFailureWith("QORDLGBOUCHON", "yes", [] {
    QORRegisterEntryPoint("QORVisNoGraphicalAPI", "Driver_CreateSupport", reinterpret_cast<void*>(&Create));
    constexpr float Size = 1000, Place = 450;
    auto* const view =
        new QOR3DViewpoint({0, 0, 50}, {0, 0, -1}, {0, 1, 0}, 0.1f, 100, QORProjectionParallel, 50);
    // These two stretch the model from -451 to 451 both ways, so that each square of the grid
    // below is tiny beside it.
    for (const float place : {-Place, Place}) view->AddRep(MakeSquare(place, place, 0, 1, 0xFF0000FF));
    int count = 2;
    // 20 by 20 squares, each 2.8 wide in steps of 3, so 0.2 lies between neighbours. With the two
    // at the corners, 402 paths are expected.
    for (float x = 0; x < 60; x += 3)
      for (float y = 0; y < 60; y += 3, ++count) view->AddRep(MakeSquare(x, y, 0, 1.4f, 0xFF0000FF));
    EXPECT_EQ(CountInSight(Size, view), count);
  });
}

// Where nobody removes hidden lines, there is nothing to dash. A plotter would draw over its own lines.
TEST(HostDriver, GetsEachEdgeOfADrawingOnce) {
  for (const int hidden : {0, int{QORViewHiddenEdges}}) {
    auto* const view = new QOR3DViewpoint({}, {2, 3, -1.5f}, {0, 0, 1}, 1, 100, QORProjectionParallel, 50);
    view->AddRep(CreateVis3DCuboid({0, 0, 0}, {4, 0, 0}, {0, 4, 0}, {0, 0, 4}));
    const QORHolder<SvgSupport> support = MakeWindow(100, view);
    support->SetViewMode(QORViewHiddenLines | hidden, 1);
    support->Draw();
    // Each edge of the cuboid belongs to two faces, so drawing them face by face would give 24.
    EXPECT_EQ(support->GetShapes().size(), 12) << hidden;
  }
}

// What measures itself by the view gets it as it lies from there, whichever comes first.
TEST(HostDriver, ComputedPrimitivesSeeTheViewFromTheirPlace) {
  struct Watcher : QORDynamicGP {
    explicit Watcher(std::vector<float>& seen) : seen(seen) {}
    void ImmediateDraw(QORRender& render, const QORViewpoint*, const QORViewport* view) override {
      // A primitive moved by 8 sees a view centred on 0 at -8. In space the origin of the
      // viewpoint tells this, on a sheet the middle of the viewport.
      if (view->Is3D()) return seen.push_back(static_cast<float>(render.Get3DViewpoint()->GetOrigin().x));
      float left, right, bottom, top;
      static_cast<const QOR2DViewport*>(view)->GetParameter(&left, &right, &bottom, &top);
      seen.push_back((left + right) / 2);
    }
    std::vector<float>& seen;
  };
  std::vector<float> seen;
  auto* const sheet = new QOR2DViewpoint;
  auto* const space =
      new QOR3DViewpoint({0, 0, 50}, {0, 0, -1}, {0, 1, 0}, 1, 100, QORProjectionParallel, 50);
  // If the move of one bag remained for the next, the second watcher would see -9 instead of -8.
  for (const float x : {1.f, 8.f, 4.f}) {
    QOR2DBagRep* const flat = QOR2DBagRep::CreateRep();
    flat->SetMatrix(QOR3x3Matrix(QORMathVector2Df(x, 0)));
    flat->AddChild(QOR2DCustomRep::CreateRep(new Watcher(seen), {0xFF041400, 0xFF}));
    sheet->AddRep(flat);
    space->AddRep(MakeBag(QOR4x4Matrix(QORMathVectorf(x, 0, 0)),
                          QOR3DCustomRep::CreateRep(new Watcher(seen), {0xFF041400, 0xFF})));
  }
  for (QORViewpoint* const view : {static_cast<QORViewpoint*>(sheet), static_cast<QORViewpoint*>(space)}) {
    const QORHolder<QORSupport> description(new QORSupport(100, 100, nullptr));
    // Nothing reframes the view here, so it stays centred on x = 0 and each watcher must see the
    // negative of its own place.
    const QORHolder<SvgSupport> support(new SvgSupport(*description));
    support->AddViewpoint(view, QORSupport::AfterEquals);
    support->Draw();
    // The exchange also empties seen for the next view.
    EXPECT_EQ(std::exchange(seen, {}), (std::vector<float>{-1, -8, -4})) << view->Is3D();
  }
}
