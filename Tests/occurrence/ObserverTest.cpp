#include <cmath>
#include <filesystem>

#include "Observed.h"
#include "base/QORVisualizationScheduler.h"
#include "culling/VisSGOccurrenceRender.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "drawing/QORDrawRender.h"
#include "filters/QORVisClippingFilter.h"
#include "materials/QORDecalProjector.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplicationOperations.h"
#include "occurrence/VisSGBBoxPP.h"
#include "occurrence/VisSGClippingStores.h"
#include "occurrence/VisSGMaterialFeature.h"
#include "occurrence/VisSGObservableStatus.h"
#include "occurrence/VisSGObserverManager.h"
#include "picking/QORPickPath.h"
#include "picking/QORPickPathList.h"
#include "picking/VisSGUniqueOccurrenceIDHandler.h"
#include "reps/QOR3DFilterBagRep.h"
#include "support/OwnProcess.h"
#include "support/ReportCapture.h"
#include "support/Stage.h"
#include "support/TemporaryDirectory.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

constexpr uint32_t Red = 0xFF0000FF, Green = 0x00FF00FF;

// One part below two bags, in the viewpoint of a stage.
class TwoPlaces : public testing::Test {
 protected:
  TwoPlaces() { stage.Add(left), stage.Add(right); }

  // A frame with this render as its first pass, on a cleared picture.
  void DrawWith(QORCullingRender& render) {
    QORSupport& support = stage.GetSupport();
    list<QORViewpoint> clones;
    const Held<QORViewpoint> clone(stage.GetViewpoint().FullClone());
    clones.AppendItem(clone.get());
    list<QORViewpoint> own = std::exchange(support.GetListOfViewpoint(), {});
    support.Draw();
    support.GetListOfViewpoint() = own;
    QORVisualizationScheduler::LockCachedDestructions();
    render.SetEnableVDrawInfo(false);
    render.SetPrimitiveCacheBehavior(VizPrimitiveCacheFill);
    support.DrawWithRender(&render, clones);
    std::unique_ptr<QORDrawRender>(support.CreateDrawingRender())->Draw(clones, 0, 0);
    support.ResetDL(clones);
    QORVisualizationScheduler::UnlockCachedDestructions();
    stage.Grab();
  }

  Stage stage;
  QOR3DBagRep& root = *stage.GetViewpoint().GetBag();
  QOR3DRep* const part = MakeSquare(0, 0, 0, 0.4f, Red);
  QOR3DBagRep* const left = MakeBag(Shift(-1), part);
  QOR3DBagRep* const right = MakeBag(Shift(1), part);
};

TEST_F(TwoPlaces, AnEditInOneBranchIsToldOfThatAlone) {
  Observed observed(root);
  for (auto& [key, entry] : observed.entries) entry.heard.Clear();
  const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
  right->SetMatrix(Shift(2));
  right->SetShowMode(1, 0);
  right->AddMaterialApplication(QORMaterialApplication(material.get(), 1, 0));
  // The order changes in the same dispatch.
  root.RemoveChild(left);
  root.AddChild(left);
  observed.CatchUp();
  EXPECT_TRUE(observed.entries.at(2).heard.GetFeatureFlags().HasAnyFlagsOf(VisSGFeature_Matrix));
  EXPECT_EQ(observed.entries.at(2).order, 2u);

  for (auto& [key, entry] : observed.entries) entry.heard.Clear();
  right->SetMatrix(Shift(3));
  right->SetShowMode(0, 0);
  material->SetMaterialPropertiesActivation(0);
  material->SetMaterialPropertiesActivation(1);
  observed.CatchUp();
  EXPECT_EQ(observed.entries.at(2).heard, (Flags{VisSGFeature_Matrix, VisSGFeature_Attributes}));
  EXPECT_TRUE(observed.entries.at(3).heard.IsEmpty());
  EXPECT_EQ(observed.resources, std::vector{1u});
}

TEST_F(TwoPlaces, ABranchThatComesBackKeepsItsOccurrences) {
  VisSGOccurrenceObserver::dbgForceNodesDeletionMode(2);
  Observed observed(root);
  VisSGOccurrenceObserver::dbgForceNodesDeletionMode(0);
  root.RemoveChild(left);
  root.AddChild(left);
  observed.CatchUp();
  EXPECT_EQ(observed.created, 2u);
  EXPECT_EQ(observed.entries.at(1).order, 4u);
}

TEST_F(TwoPlaces, TasksRunWhenTheEdgeIsWholeAndMayEdit) {
  struct Task : VisSGObserverDeferedTask {
    void Execute() override { action(); }
    std::function<void()> action;
  };
  Observed observed(root, {.lateNotifier = false});
  auto* const task = new Task;
  task->action = [&] { EXPECT_EQ(root.RemoveChild(part), S_OK); };
  observed.observer->PushDeferedTask(task);
  root.AddChild(part);
  EXPECT_EQ(observed.created, 3u);
  EXPECT_EQ(observed.entries.size(), 2u);
  EXPECT_EQ(part->GetNbParents(), 2);
}

TEST_F(TwoPlaces, BoxesHoldWhatIsDrawnAndSpareWhatIsNot) {
  right->SetMatrix(
      QOR4x4Matrix(QORMathVectorf(5, 0, 0), QORMathVectorf(0, 0, float(M_PI / 4)), QORMathPointf(0, 0, 0)));
  QOR3DRep *const empty = QOR3DCustomRep::CreateRep(), *const broken = MakeSquare(NAN, NAN, NAN, 1, Red);
  stage.Add(empty), stage.Add(broken);
  const Observed observed(root);
  const VisSGBBoxPP& box = *VisSGBBoxPP::GetFirstBBox(*observed.observer->GetRoot());
  EXPECT_NEAR(box.min.x, -1.4, 1e-6);
  EXPECT_NEAR(box.max.y, 0.4 * std::sqrt(2), 1e-6);
  EXPECT_FALSE(VisSGBBoxPP::GetFirstBBox(*observed.At({&root, empty})));
  EXPECT_FALSE(VisSGBBoxPP::GetFirstBBox(*observed.At({&root, broken})));
}

TEST_F(TwoPlaces, PlanesMoveAndScaleWithTheirBag) {
  struct Planes : VisSGClippingVisitor {
    void VisitPlane(uint32_t, Float4 equation) override { last = equation; }
    Float4 last;
  } planes;
  const float point[] = {1, 0, 0}, normal[] = {1, 1, 0};
  QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
  bag->AddFilter(
      Held<QORVisFilter>(QORVisClippingFilter::Create(1, point, normal, nullptr, nullptr, 0)).get());
  left->AddChild(bag);
  const Observed observed(root, {.lateMatrices = false});
  const double elements[] = {2, 0, 0, 0, 0, 5, 0, 0, 0, 0, 1, 0, 3, 4, 0, 1};
  const QOR4x4Matrix matrix(elements);
  left->SetMatrix(matrix);
  observed.observer->GetClippingPlanes()->VisitPlanes(planes);
  const auto side = [&](double x, double y) {
    const QORMathPoint p = matrix * QORMathPoint(x, y, 0);
    return planes.last[0] * p.x + planes.last[1] * p.y + planes.last[3];
  };
  EXPECT_NEAR(side(0, 1), 0, 1e-5);
  EXPECT_NEAR(side(1, 0), 0, 1e-5);
  EXPECT_GT(side(1, 1), 0);
}

TEST_F(TwoPlaces, DecalsAreWatchedWhileAnOccurrenceHasThem) {
  const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
  const Held<QORDecalProjector> projector(new QORDecalProjector);
  const QORMaterialApplication decal(material.get(), 1, 0);
  QORMaterialApplicationOperations::AddDecalProjector(&decal, projector.get(), true, true, nullptr);
  left->AddMaterialApplication(decal);
  Observed observed(root);
  right->SetGraphicMaterial(material.get());
  observed.CatchUp();
  EXPECT_EQ(Node::Nearest<VisSGMaterialFeature>(observed.At({&root, left, part}))
                ->GetDecalNode()
                ->item.matrix.GetElement(3, 0),
            -1);
  projector->SetImplicitScaleU(2);
  observed.CatchUp();
  EXPECT_EQ(observed.resources, std::vector{0u});
  left->RemoveAllMaterialApplication();
  observed.CatchUp();
  projector->SetImplicitScaleU(3);
  observed.CatchUp();
  EXPECT_EQ(observed.resources.size(), 1u);
}

TEST_F(TwoPlaces, TheOccurrenceRenderDrawsTheSamePicture) {
  QOR3DBagRep* const nested = MakeBag(Shift(0, 1), left);
  nested->SetColorRGBA(0, 255, 0, 255);
  nested->SetInheritanceMode(QORInheritColor);
  stage.Add(nested);
  stage.Add(MakeBag(Shift(100), part));
  Observed observed(root);
  VisSGObserverManager::RegisterObserver(&root, observed.observer.get());
  const auto draw = [&](bool unfiltered) {
    VisSGOccurrenceRender render(stage.GetSupport(), unfiltered);
    DrawWith(render);
    return stage.GetPixels();
  };
  for (const float y : {0.f, -0.7f}) {
    right->SetMatrix(Shift(1, y));
    stage.Draw();
    const std::vector<uint32_t> expected = stage.GetPixels();
    ASSERT_NE(stage.At(50, 75), stage.At(50, 25));
    EXPECT_TRUE(draw(true) == expected);
    EXPECT_FALSE(observed.observer->GetRoot()->IsPostProcDirty()) << "the render found no observer";
  }
  const uint32_t background = stage.At(0, 0);
  VisSGObservableStatus::SetObservable(*left, 0);
  draw(false);
  EXPECT_NE(stage.At(50, 75), background);
  EXPECT_NE(stage.At(50, 25), background);
  EXPECT_EQ(stage.At(150, 110), background);
}

TEST_F(TwoPlaces, RendersLeaveToAnObserverWhatItHasWhole) {
  Observed observed(root);
  QORCullingRender render(stage.GetSupport());
  render.SetIgnoreCompiledRep(1);
  EXPECT_TRUE(render.RegisterObserverForCompiledRep(observed.observer.get()));
  EXPECT_FALSE(render.RegisterObserverForCompiledRep(observed.observer.get()));
  QOR3DRep* const other = MakeSquare(0, 1, 0, 0.4f, Green);
  VisSGObservableStatus::SetObservable(*other, 0);
  right->AddChild(other);
  observed.CatchUp();
  EXPECT_TRUE(part->IsObserved());
  EXPECT_FALSE(other->IsObserved());
  DrawWith(render);
  EXPECT_EQ(stage.At(50, 75), stage.At(0, 0));
  EXPECT_NE(stage.At(150, 25), stage.At(0, 0));
  EXPECT_EQ(left->GetObserverHook()->GetNextDrawOrder(observed.observer.get(), 1), 3);
  EXPECT_EQ(left->GetObserverHook()->GetNextDrawOrder(observed.observer.get(), 4), -1);
}

TEST_F(TwoPlaces, IdentifiersLeadBackToPaths) {
  const Observed first(root), second(root);
  VisSGUniqueOccurrenceIDHandler handler(stage.GetSupport());
  for (const Observed* const observed : {&first, &second})
    handler.RegisterObserverForCompiledRep(observed->observer.get());
  const uint32_t id = handler.Push(second.observer.get(), second.At({&root, right, part}));
  EXPECT_EQ(id, 1u << 29 | 2);
  QORPickPathList paths;
  auto result = VisGPUIDManager::eSuccess;
  handler.GetRepPathFromID(stage.GetViewpoint(), {id}, 150, 75, 1, 1, false, paths, result);
  EXPECT_EQ(result, VisGPUIDManager::eFailure) << "no rep has a manipulator";

  right->SetManipulator(reinterpret_cast<QORManipulator*>(this));
  handler.GetRepPathFromID(stage.GetViewpoint(), {id, 77}, 150, 75, 1, 1, true, paths, result);
  EXPECT_EQ(result, VisGPUIDManager::eHitAndBackground);
  ASSERT_EQ(paths.GetPathCount(), 1);
  stage.Draw();
  for (const auto& [x, hits] : {std::pair{150, 1}, {50, 0}}) {
    handler.GetGPPickPathFromID(stage.GetViewpoint(), {id}, x, 75, 1, 1, false, paths, result);
    EXPECT_EQ(paths.GetPathCount(), hits);
  }
  right->SetManipulator(nullptr);
}

TEST(Observer, MakesLeavesOfWhatHasDrawInformation) {
  QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
  QOR3DBagRep *const unit = MakeBag(Shift(1), body), *const root = MakeBag(Shift(2), unit);
  root->AddChild(MakeSquare(0, 0, 0, 1, Red));
  for (QORRep* const rep : Path{body, unit}) vImplDrawableUtils::MarkRepAsObservableAndCreateDrawInfo(*rep);
  const Held<VisSGOccurrenceObserver> observer(VisSGOccurrenceObserver::CreateObserver(nullptr, false));
  observer->ListenToAllFeatures();
  observer->RegisterRootRep(*root);
  const Node::Sons sons = observer->GetRoot()->GetSons();
  ASSERT_EQ(sons.size(), 2u);
  EXPECT_TRUE(sons[0]->IsLeaf() && sons[0]->GetNodeId() && sons[0]->HasFeatureId(VisSGFeature_Geometry));
  EXPECT_FALSE(sons[1]->IsObservable() || sons[1]->GetNodeId());

  // A leaf that gets a child is a bag from then on, with its former children too.
  unit->AddChild(QOR3DBagRep::CreateRep());
  ASSERT_EQ(sons[0]->GetSons().size(), 2u);
  EXPECT_EQ(sons[0]->GetNodeId(), 0u);
  EXPECT_NE(sons[0]->GetSons()[0]->GetNodeId(), 0u);
  root->Destroy();
}

TEST(Observer, FollowsAThousandNestedBags) {
  QOR3DRep* top = MakeSquare(0, 0, 0, 1, Red);
  for (int i = 0; i < 1000; ++i) top = MakeBag(Shift(1), top);
  Observed observed(*top);
  const auto* const feature = Node::Nearest<VisSGMatrixFeature>(observed.entries.at(1).node);
  EXPECT_EQ(observed.observer->GetMatrixPool()->GetMatrix(feature->GetPoolId()).GetElement(3, 0), 1000);
  top->Destroy();
  observed.CatchUp();
  EXPECT_TRUE(observed.entries.empty());
}

TEST(Observer, DumpsWhatGraphvizReads) {
  ExpectNoFailureWith("VisSGObsDump", "1", [] {
    const TemporaryDirectory directory;
    std::filesystem::current_path(directory.Path());
    QOR3DBagRep* const root = MakeBag(Shift(1), MakeSquare(0, 0, 0, 1, Red));
    const Observed observed(*root, {.lateNotifier = false});
    root->AddChild(QOR3DBagRep::CreateRep());
    EXPECT_EQ(std::ranges::distance(std::filesystem::directory_iterator(".")), 2);
    EXPECT_EQ(std::system("! command -v dot >/dev/null || dot -Tplain *.dot >/dev/null"), 0);
    root->Destroy();
  });
}

TEST(ClippingCurves, HaveABitEachAndABoundedLength) {
  const Held<VisSGClippingCurves> curves(new VisSGClippingCurves);
  const std::vector<float> points(3 * 2049);
  for (uint32_t i = 0; i < 9; ++i)
    curves->AddClippingCurve(curves->CreateCollection(nullptr), 2, points.data(), points.data(), false);
  EXPECT_EQ(curves->GetCollectionIdentifiers(7)[0], 128u);
  EXPECT_EQ(curves->GetCollectionIdentifiers(8)[0], 0u);
  curves->RemoveCollection(2);
  ReportCapture reports;
  curves->AddClippingCurve(0, 2049, points.data(), points.data(), false);
  EXPECT_EQ(reports.Texts().size(), 1u);
  curves->AddClippingCurve(0, 2048, points.data(), points.data(), false);
  EXPECT_EQ(curves->GetCollectionIdentifiers(0)[1], 4u);
}

TEST(CoalescentAllocator, MergesAndCollapses) {
  AllocInjection::vCoalescentAllocator ids(10);
  EXPECT_EQ(ids.Alloc(7), 0u);
  EXPECT_EQ(ids.Alloc(4), ids.InvalidId);
  for (const uint32_t id : {2, 4, 3}) ids.Free(id, 1);
  EXPECT_EQ(ids.GetNumFreeBlocks(), 2u);
  EXPECT_EQ(ids.GetMaxId(), 6u);
  std::vector<decltype(ids)::Remap> remaps;
  ids.Collapse(remaps);
  ASSERT_EQ(remaps.size(), 1u);
  EXPECT_EQ(std::pair(remaps[0].first, remaps[0].shift), std::pair(5u, 3u));
  EXPECT_EQ(ids.Alloc(6), 4u);
  EXPECT_EQ(ids.GetMaxId(), 9u);
}

}  // namespace
