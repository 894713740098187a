/*
 * Edits scene graphs and checks that an occurrence observer follows: which leaves get occurrences,
 * which changes each of them hears of, and what renders and picking make of the result. Many tests
 * share TwoPlaces, where one part hangs below two bags and so has two occurrences, which allows
 * them to tell a change of a place from a change of the part. Unless notification is immediate, an
 * edit reaches the entries of Observed with the next CatchUp. The later tests cover special reps,
 * actors, large and deep scenes and the stores behind clipping and identifiers.
 */
#include <cmath>
#include <filesystem>

#include "Image/QORPixelImage.h"
#include "Observed.h"
#include "System/QORHolder.h"
#include "base/QORVisualizationScheduler.h"
#include "composites/QORSGCompositeRingOVL.h"
#include "culling/VisSGOccurrenceRender.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "drawing/QORDrawRender.h"
#include "filters/QORVisClippingFilter.h"
#include "materials/QORDecalProjector.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplicationOperations.h"
#include "materials/VisMaterialApplication.h"
#include "meshtools/OptimizeSceneGraph.h"
#include "occurrence/VisSGBBoxPP.h"
#include "occurrence/VisSGClippingStores.h"
#include "occurrence/VisSGGeometryFeature.h"
#include "occurrence/VisSGLayerPriorityFeature.h"
#include "occurrence/VisSGMaterialFeature.h"
#include "occurrence/VisSGMaterialUpdateSubscriber.h"
#include "occurrence/VisSGObservableStatus.h"
#include "occurrence/VisSGObserverManager.h"
#include "occurrence/VisSGRenderPropFeature.h"
#include "picking/QORPickPath.h"
#include "picking/QORPickPathList.h"
#include "picking/VisSGUniqueOccurrenceIDHandler.h"
#include "primitives/QOR3DAnnotationTextGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/QOR3DReferencePlaneRep.h"
#include "reps/QORISO3DBagRep.h"
#include "scenegraph/QORSGVisuRepTransaction.h"
#include "scenegraph/QORSGVisuTransaction.h"
#include "scenegraph/QORSceneGraph.h"
#include "scenegraph/QORVisActor.h"
#include "support/BoxBodies.h"
#include "support/OwnProcess.h"
#include "support/ReportCapture.h"
#include "support/Stage.h"
#include "support/TemporaryDirectory.h"
#include "support/l_QORSupport.h"
#include "surfacic/QORSurfacicRep.h"
#include "textures/VisTextureFactory.h"

namespace {

constexpr uint32_t Red = 0xFF0000FF, Green = 0x00FF00FF;

// One triangle in one face. A material, if given, goes to the face and not to the rep, which is
// what the test of face materials needs.
QORSurfacicRep* MakeBody(QORGraphicMaterial* material = nullptr) {
  const float points[] = {0, 0, 0, 1, 0, 0, 0, 1, 0}, normal[] = {0, 0, 1};
  QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
  body->AddGeomFace(MakeFlatFace(points, normal), QORAllocateAttributes(FaceLook(Red)));
  if (material) body->SetGeomFaceMaterial(0, material, 1);
  return body;
}

// One part below two bags, in the viewpoint of a stage.
class TwoPlaces : public testing::Test {
 protected:
  // Left goes in first, so its occurrence of the part has key 1 and the one below right has key 2.
  TwoPlaces() { stage.Add(left), stage.Add(right); }

  // A frame with this render as its first pass, on a cleared picture.
  void DrawWith(QORCullingRender& render) {
    QORSupport& support = stage.GetSupport();
    list<QORViewpoint> clones;
    const Held<QORViewpoint> clone(stage.GetViewpoint().FullClone());
    clones.AppendItem(clone.get());
    // Without its viewpoints the support draws an empty frame, which clears the picture. The list
    // is put back right afterwards.
    list<QORViewpoint> own = std::exchange(support.GetListOfViewpoint(), {});
    support.Draw();
    support.GetListOfViewpoint() = own;
    // Holds back cached destructions until the clones are drawn and their display lists reset. The
    // unlock below has to match it.
    QORVisualizationScheduler::LockCachedDestructions();
    render.SetEnableVDrawInfo(false);
    render.SetPrimitiveCacheBehavior(VizPrimitiveCacheFill);
    // The render under test runs first and the usual drawing render follows on the same clones, so
    // the picture contains what both leave there.
    support.DrawWithRender(&render, clones);
    std::unique_ptr<QORDrawRender>(support.CreateDrawingRender())->Draw(clones, 0, 0);
    support.ResetDL(clones);
    QORVisualizationScheduler::UnlockCachedDestructions();
    // Without this, the pixels would still be those of the last Stage::Draw.
    stage.Grab();
  }

  Stage stage;
  // Members are initialized in this order: the root bag belongs to the stage above it, and the two
  // bags need the part.
  QOR3DBagRep& root = *stage.GetViewpoint().GetBag();
  QOR3DRep* const part = MakeSquare(0, 0, 0, 0.4f, Red);
  QOR3DBagRep* const left = MakeBag(Shift(-1), part);
  QOR3DBagRep* const right = MakeBag(Shift(1), part);
};

TEST_F(TwoPlaces, AnEditInOneBranchIsToldOfThatAlone) {
  Observed observed(root);
  // New entries start with all flags set, which would hide what the edits below report.
  for (auto& [key, entry] : observed.entries) entry.heard.Clear();
  const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
  right->SetMatrix(Shift(2));
  right->SetShowMode(1, 0);
  right->AddMaterialApplication(QORMaterialApplication(material.get(), 1, 0));
  // The order changes in the same dispatch.
  root.RemoveChild(left);
  // Coming back at the end puts left behind right. The branch also gets a new occurrence, with key
  // 3.
  root.AddChild(left);
  observed.CatchUp();
  EXPECT_TRUE(observed.entries.at(2).heard.GetFeatureFlags().HasAnyFlagsOf(VisSGFeature_Matrix));
  // Draw orders count the nodes in depth: root 0, right 1, the part below it 2. Before the swap
  // this occurrence had 4.
  EXPECT_EQ(observed.entries.at(2).order, 2u);

  for (auto& [key, entry] : observed.entries) entry.heard.Clear();
  right->SetMatrix(Shift(3));
  right->SetShowMode(0, 0);
  material->SetMaterialPropertiesActivation(0);
  material->SetMaterialPropertiesActivation(1);
  observed.CatchUp();
  // Compared as a whole set, so a flag too many fails as well. The other branch must hear nothing.
  EXPECT_EQ(observed.entries.at(2).heard, (Flags{VisSGFeature_Matrix, VisSGFeature_Attributes}));
  EXPECT_TRUE(observed.entries.at(3).heard.IsEmpty());
  // Two changes of one material between two looks are told once.
  EXPECT_EQ(observed.resources, std::vector{1u});
}

TEST_F(TwoPlaces, ABranchThatComesBackKeepsItsOccurrences) {
  // The mode holds for the whole process, so it is set back as soon as the observer is built.
  VisSGOccurrenceObserver::dbgForceNodesDeletionMode(2);
  Observed observed(root);
  VisSGOccurrenceObserver::dbgForceNodesDeletionMode(0);
  root.RemoveChild(left);
  root.AddChild(left);
  observed.CatchUp();
  // No third occurrence was made: the one with key 1 survived, and just its draw order moved from
  // 2 to 4.
  EXPECT_EQ(observed.created, 2u);
  EXPECT_EQ(observed.entries.at(1).order, 4u);
}

TEST_F(TwoPlaces, ARootThatIsNoLongerObservableLosesItsOccurrences) {
  Observed observed(root);
  // First off, then on: the entries all go and then two come back without a new registration.
  for (const int observable : {0, 1}) {
    VisSGObservableStatus::SetObservable(root, observable);
    observed.CatchUp();
    EXPECT_EQ(observed.entries.size(), observable ? 2u : 0u);
  }
}

TEST_F(TwoPlaces, WhatFollowsALayeredBagHasTheNextLayer) {
  QORISO3DBagRep* const layered = QORISO3DBagRep::CreateRep(2);
  // Taken out and added again so that the layered bag lies between left and right.
  root.RemoveChild(right);
  stage.Add(layered);
  root.AddChild(right);
  Observed observed(root);
  const auto layers = [&] {
    observed.CatchUp();
    std::string text;
    for (const Node* const son : observed.observer->GetRoot()->GetSons()) {
      // Asks for a feature of the son's own, so that a layer further up does not count. A dash
      // stands for none.
      const auto* const feature = son->Own<VisSGLayerPriorityFeature>();
      text += feature ? std::to_string(feature->GetIsoPriority()) : "-";
    }
    return text;
  };
  // Left comes before the layered bag and has no layer, the bag has its 2, and right gets 2 + 1.
  EXPECT_EQ(layers(), "-23");
  layered->SetDrawLayer(0);
  EXPECT_EQ(layers(), "-01");
  // With the layered bag gone, nothing is left to count from, and the feature must vanish from the
  // root too.
  layered->Destroy();
  EXPECT_EQ(layers(), "--");
  EXPECT_FALSE(observed.observer->GetRoot()->HasFeatureId(VisSGFeature_LayerPriority));
}

TEST_F(TwoPlaces, TasksRunWhenEdgesAreWholeAndMayEdit) {
  struct Task : VisSGObserverDeferedTask {
    explicit Task(std::function<void()> action) : action(std::move(action)) {}
    void Execute() override { action(); }
    const std::function<void()> action;
  };
  // Notification is immediate here, so the counts below hold without a CatchUp.
  Observed observed(root, {.lateNotifier = false});
  observed.observer->PushDeferedTask(new Task([&] { EXPECT_EQ(root.RemoveChild(part), S_OK); }));
  root.AddChild(part);
  // The third occurrence was created and, by the time AddChild returned, deleted again by the
  // task. It ran once the edge was complete, since otherwise RemoveChild would have had nothing to
  // remove.
  EXPECT_EQ(observed.created, 3u);
  EXPECT_EQ(observed.entries.size(), 2u);
  EXPECT_EQ(part->GetNbParents(), 2);

  for (int i = 0; i < 2; ++i) left->AddChild(MakeBody());
  // This task adds a child to the very bag whose children the optimizer is replacing.
  observed.observer->PushDeferedTask(new Task([&] { left->AddChild(MakeBody()); }));
  OptimizeSceneGraph(left);  // makes the bodies anew
  // The part, the two bodies and the one from the task.
  EXPECT_EQ(left->GetChildren()->Size(), 4);
}

TEST_F(TwoPlaces, BoxesHoldWhatIsDrawnAndSpareWhatIsNot) {
  right->SetMatrix(
      QOR4x4Matrix(QORMathVectorf(5, 0, 0), QORMathVectorf(0, 0, float(M_PI / 4)), QORMathPointf(0, 0, 0)));
  // One rep has no geometry and the other only NaN. Neither may get a box or spoil the one of the
  // root.
  QOR3DRep *const empty = QOR3DCustomRep::CreateRep(), *const broken = MakeSquare(NAN, NAN, NAN, 1, Red);
  stage.Add(empty), stage.Add(broken);
  const Observed observed(root);
  const VisSGBBoxPP& box = *VisSGBBoxPP::GetFirstBBox(*observed.observer->GetRoot());
  // The left square reaches from -1 - 0.4. The right one is turned by 45 degrees, so its corner
  // points up and reaches 0.4 times the root of 2, about 0.57.
  EXPECT_NEAR(box.min.x, -1.4, 1e-6);
  EXPECT_NEAR(box.max.y, 0.4 * std::sqrt(2), 1e-6);
  EXPECT_FALSE(VisSGBBoxPP::GetFirstBBox(*observed.At({&root, empty})));
  EXPECT_FALSE(VisSGBBoxPP::GetFirstBBox(*observed.At({&root, broken})));
}

TEST_F(TwoPlaces, ABagThatLosesItsMatrixStaysInTheBoxAbove) {
  Observed observed(root);
  left->ResetMatrix();
  observed.CatchUp();
  // The left part now lies around 0 and begins at -0.4. A box that lost the branch would begin at
  // 0.6, where the right one does.
  EXPECT_NEAR(VisSGBBoxPP::GetFirstBBox(*observed.observer->GetRoot())->min.x, -0.4, 1e-6);
}

TEST_F(TwoPlaces, PlanesMoveAndScaleWithTheirBag) {
  struct Planes : VisSGClippingVisitor {
    void VisitPlane(uint32_t, Float4 equation) override { last = equation; }
    Float4 last;
  } planes;
  // In the bag this is the plane x + y = 1, through (1, 0) and (0, 1).
  const float point[] = {1, 0, 0}, normal[] = {1, 1, 0};
  QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
  bag->AddFilter(
      Held<QORVisFilter>(QORVisClippingFilter::Create(1, point, normal, nullptr, nullptr, 0)).get());
  left->AddChild(bag);
  // Matrices are followed at once, so the plane can be read right after SetMatrix without a
  // CatchUp.
  const Observed observed(root, {.lateMatrices = false});
  // Scales x by 2 and y by 5 and moves by (3, 4). Unequal factors matter: the normal has to become
  // (1/2, 1/5) in direction, while moving it like a vector would give (2, 5) and tilt the plane.
  const double elements[] = {2, 0, 0, 0, 0, 5, 0, 0, 0, 0, 1, 0, 3, 4, 0, 1};
  const QOR4x4Matrix matrix(elements);
  left->SetMatrix(matrix);
  observed.observer->GetClippingPlanes()->VisitPlanes(planes);
  const auto side = [&](double x, double y) {
    const QORMathPoint p = matrix * QORMathPoint(x, y, 0);
    // Positive on the side the normal points to. The third term is left out because z is 0
    // throughout.
    return planes.last[0] * p.x + planes.last[1] * p.y + planes.last[3];
  };
  // The two points on the plane are moved to (3, 9) and (5, 4) and must still lie on it. The one
  // at (1, 1) must still lie in front.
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
  // The decal takes the place of the bag that wears it, here the shift by -1 of left.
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
  // Still the one message from before: the projector changed again, but no occurrence uses it any
  // more.
  EXPECT_EQ(observed.resources.size(), 1u);
}

TEST_F(TwoPlaces, TheOccurrenceRenderDrawsTheSamePicture) {
  // Left now hangs below the root twice, the second time one unit higher and in the inherited
  // green.
  QOR3DBagRep* const nested = MakeBag(Shift(0, 1), left);
  nested->SetColorRGBA(0, 255, 0, 255);
  nested->SetInheritanceMode(QORInheritColor);
  stage.Add(nested);
  // Far outside the view, so that there is also something to cull.
  stage.Add(MakeBag(Shift(100), part));
  Observed observed(root);
  // The render is not given the observer and has to find it through the root bag.
  VisSGObserverManager::RegisterObserver(&root, observed.observer.get());
  const auto draw = [&](bool unfiltered) {
    VisSGOccurrenceRender render(stage.GetSupport(), unfiltered);
    DrawWith(render);
    return stage.GetPixels();
  };
  // The second round moves a bag and does not call CatchUp, so the render has to bring the
  // observer up to date itself.
  for (const float y : {0.f, -0.7f}) {
    right->SetMatrix(Shift(1, y));
    stage.Draw();
    const std::vector<uint32_t> expected = stage.GetPixels();
    // One unit is 50 pixels, with (0, 0) at pixel (100, 75). These are the red square at (-1, 0)
    // and the green one at (-1, 1). If they looked alike, equal pictures would say little.
    ASSERT_NE(stage.At(50, 75), stage.At(50, 25));
    EXPECT_TRUE(draw(true) == expected);
    EXPECT_FALSE(observed.observer->GetRoot()->IsPostProcDirty()) << "the render found no observer";
  }
  const uint32_t background = stage.At(0, 0);
  // Left leaves the observer, so the filtered render has to draw it in both of its places.
  VisSGObservableStatus::SetObservable(*left, 0);
  draw(false);
  EXPECT_NE(stage.At(50, 75), background);
  EXPECT_NE(stage.At(50, 25), background);
  // The right square lies at (1, -0.7), which is pixel (150, 110). It is still observed, so this
  // render leaves it out.
  EXPECT_EQ(stage.At(150, 110), background);
}

TEST_F(TwoPlaces, RendersLeaveToAnObserverWhatItHasWhole) {
  Observed observed(root);
  QORCullingRender render(stage.GetSupport());
  render.SetIgnoreCompiledRep(1);
  EXPECT_TRUE(render.RegisterObserverForCompiledRep(observed.observer.get()));
  // An observer can be registered with a render once. The second attempt is refused.
  EXPECT_FALSE(render.RegisterObserverForCompiledRep(observed.observer.get()));
  QOR3DRep* const other = MakeSquare(0, 1, 0, 0.4f, Green);
  // Beside the observed part, the right bag now holds something that the observer does not know,
  // so the render cannot skip the bag as a whole.
  VisSGObservableStatus::SetObservable(*other, 0);
  right->AddChild(other);
  observed.CatchUp();
  EXPECT_TRUE(part->IsObserved());
  EXPECT_FALSE(other->IsObserved());
  DrawWith(render);
  // The observed part below left is skipped, while the unobserved square at (1, 1) is drawn at
  // pixel (150, 25).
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
  // The bits from 29 on hold the place of the observer in the handler, here 1 for the second one.
  // Those below hold the number of the node.
  EXPECT_EQ(id, 1u << 29 | 2);
  QORPickPathList paths;
  auto result = VisGPUIDManager::eSuccess;
  handler.GetRepPathFromID(stage.GetViewpoint(), {id}, 150, 75, 1, 1, false, paths, result);
  EXPECT_EQ(result, VisGPUIDManager::eFailure) << "no rep has a manipulator";

  // Any address that is not null will do, as the manipulator is not meant to be called. It is
  // taken away at the end of the test.
  right->SetManipulator(reinterpret_cast<QORManipulator*>(this));
  handler.GetRepPathFromID(stage.GetViewpoint(), {id, 77}, 150, 75, 1, 1, true, paths, result);
  EXPECT_EQ(result, VisGPUIDManager::eHitAndBackground);
  // 77 was not pushed and adds no path of its own.
  ASSERT_EQ(paths.GetPathCount(), 1);
  stage.Draw();
  // The identifier belongs to the part below right, so a pick at pixel 150 hits it and one at 50
  // does not. Each call fills the list anew, as the count falls from 1 to 0.
  for (const auto& [x, hits] : {std::pair{150, 1}, {50, 0}}) {
    handler.GetGPPickPathFromID(stage.GetViewpoint(), {id}, x, 75, 1, 1, false, paths, result);
    EXPECT_EQ(paths.GetPathCount(), hits);
  }

  // Observers come and go; the identifiers of the others stay.
  const Observed third(root);
  // Frees place 0. The second observer must keep place 1, or identifiers already drawn would lead
  // elsewhere.
  handler.UnregisterObserverForCompiledRep(first.observer.get());
  EXPECT_EQ(handler.GetNodeId(second.observer.get(), second.At({&root, right, part})), id);
  handler.RegisterObserverForCompiledRep(third.observer.get());
  // The third observer takes the free place 0, so its identifier is just the node number 2.
  EXPECT_EQ(handler.Push(third.observer.get(), third.At({&root, right, part})), 2u);
  handler.GetRepPathFromID(stage.GetViewpoint(), {id, 2}, 150, 75, 1, 1, false, paths, result);
  // One path for each identifier, though both lead to the same part in the same place.
  EXPECT_EQ(paths.GetPathCount(), 2);
  right->SetManipulator(nullptr);
}

TEST_F(TwoPlaces, APictureOfIdentifiersIsPickedFrom) {
  struct Picture : VisGPUIDManager {
    // Hands out a list chosen by the test instead of reading pixels, so each mix of identifiers
    // can be tried.
    bool _GetOutputData(QOR3DViewpoint&, Identifiers& identifiers, int, int, int, int) override {
      return identifiers = shown, true;
    }
    Identifiers shown;
  } picture;
  const Observed observed(root);
  l_QORSupport& letter = stage.GetSupport().GetLetter();
  letter.ActivateGPUPicking(true, {.fast = 1});
  VisSGUniqueOccurrenceIDHandler& handler = *letter.GetUniqueOccurrenceIDManager();
  handler.RegisterObserverForCompiledRep(observed.observer.get());
  const uint32_t id = handler.Push(observed.observer.get(), observed.At({&root, right, part}));
  right->SetManipulator(reinterpret_cast<QORManipulator*>(this));
  const std::tuple<Picture::Identifiers, Picture::Result, int> cases[] = {
      {{id}, Picture::eHit, 1},
      {{id, Picture::BackgroundID}, Picture::eHitAndBackground, 1},
      {{Picture::BackgroundID}, Picture::eBackground, 0},
      {{id, Picture::InvalidID}, Picture::eFailure, 0}};
  for (const auto& [shown, expected, count] : cases) {
    picture.shown = shown;
    QORPickPathList paths;
    auto result = Picture::eUndefined;
    picture.GPUPick(stage.GetSupport(), stage.GetViewpoint(), 150, 75, 1, 1, paths, result);
    EXPECT_EQ(result, expected);
    EXPECT_EQ(paths.GetPathCount(), count);
  }
  right->SetManipulator(nullptr);
}

// Under the default status a custom rep gets no occurrences. The optimized mode of its transaction
// turns them on, and switching it off takes them away again.
TEST_F(TwoPlaces, ARepTransactionHandsACustomRepToTheEngine) {
  Observed observed(root, {.plainStatus = false});
  EXPECT_TRUE(observed.entries.empty());
  QORSceneGraph graph;
  QORSGVisuTransaction* visu;
  graph.CreateVisuTransaction(visu);
  QORSGVisuRepTransaction* edit = nullptr;
  ASSERT_EQ(visu->CreateRepTransaction(edit, part), S_OK);
  // A second transaction on a rep that has one is not an error but gives S_FALSE. A bag is no
  // valid target at all.
  EXPECT_EQ(visu->CreateRepTransaction(edit, part), S_FALSE);
  EXPECT_EQ(visu->CreateRepTransaction(edit, left), E_INVALIDARG);
  EXPECT_EQ(QORSGVisuRepTransaction(*left).SetOptimizedMode(1), E_UNEXPECTED);
  EXPECT_FALSE(edit->IsInOptimizedMode());
  EXPECT_EQ(edit->SetOptimizedMode(1), S_OK);
  observed.CatchUp();
  EXPECT_EQ(observed.entries.size(), 2u);

  for (auto& [key, entry] : observed.entries) entry.heard.Clear();
  EXPECT_EQ(edit->GetImpl()->SetDrawingPriority(7), S_OK);
  // The value is already set, so nothing changes.
  EXPECT_EQ(edit->GetImpl()->SetDrawingPriority(7), S_FALSE);
  EXPECT_EQ(edit->GetImpl()->SetAttributePriorityUsageForNoneType(1), S_OK);
  observed.CatchUp();
  for (const auto& [key, entry] : observed.entries) {
    const auto& priority = *entry.node->Own<VisSGLayerPriorityFeature>();
    EXPECT_TRUE(entry.heard.HasLayerPriorityUpdate() && priority.IsDrawPriority());
    EXPECT_EQ(priority.GetDrawPriority(), 7);
  }
  edit->SetOptimizedMode(0);
  observed.CatchUp();
  EXPECT_TRUE(observed.entries.empty());
  // The rep transaction is closed before the one that it was created from.
  EXPECT_EQ(visu->CloseRepTransaction(edit), S_OK);
  graph.CloseTransaction(visu);
}

TEST(Observer, KnowsTheMaterialsOfFacesInEveryPlace) {
  constexpr size_t Places = 100'000;
  const Held<QORGraphicMaterial> first(new QORGraphicMaterial), second(new QORGraphicMaterial);
  QORSurfacicRep* const body = MakeBody(first.get());
  QOR3DBagRep *const group = QOR3DBagRep::CreateRep(), *const root = QOR3DBagRep::CreateRep();
  for (size_t i = 0; i < Places / 1000; ++i) group->AddChild(MakeBag(Shift(1), body));
  // 1000 bags that share a group of 100 bags around one body make 100,000 places out of about
  // 1,100 reps.
  for (size_t i = 0; i < 1000; ++i) root->AddChild(MakeBag(Shift(1), group));
  Observed observed(*root, {.drawOrder = false, .plainStatus = false});
  const VisSGMaterialUpdateSubscriber& materials = *observed.observer->GetMaterialUpdateSubscriber();
  // Counts the occurrences that were told of a material and whose one material is this one, looked
  // up through the subscriber.
  const auto countWith = [&](const QORGraphicMaterial* material) -> size_t {
    return std::ranges::count_if(observed.entries, [&](const auto& known) {
      const auto& geometry = *known.second.node->template Own<VisSGGeometryFeature>();
      return known.second.heard.HasGeomMaterialUpdate() && geometry.NumMaterials() == 1 &&
             materials.GetMaterial(geometry.GetMaterials()[0]) == material;
    });
  };
  EXPECT_EQ(countWith(first.get()), Places);
  for (auto& [key, entry] : observed.entries) entry.heard.Clear();
  // One edit of the shared body has to reach all its places.
  body->SetGeomFaceMaterial(0, second.get(), 1);
  observed.CatchUp();
  EXPECT_EQ(countWith(second.get()), Places);
  // No face uses the first material any more, so its slot must be empty. The second one follows
  // when the scene goes.
  EXPECT_FALSE(materials.GetMaterial(1));
  root->Destroy();
  EXPECT_FALSE(materials.GetMaterial(2));
}

TEST(Observer, ForcesTooManyReferencePlanesToWireframe) {
  QOR3DBagRep* const root = QOR3DBagRep::CreateRep();
  std::vector<QOR3DReferencePlaneRep*> planes(102);
  for (auto*& plane : planes) plane = QOR3DReferencePlaneRep::CreateRep();
  const auto countForced = [&] {
    return std::ranges::count_if(planes, [](const QOR3DReferencePlaneRep* plane) {
      QOR3DReferencePlaneProperties properties;
      plane->GetReferencePlaneProperties(properties);
      return properties.GetRenderingProperties().GetForceWireframeMode();
    });
  };
  // 100 planes are the most that go unforced. The 101st makes all of them wireframes, not just
  // itself.
  for (int i = 0; i < 100; ++i) root->AddChild(planes[i]);
  for (const bool lateNotifier : {false, true}) {
    {
      // In a scope of its own, because the end of the observer must lift the force again.
      Observed observed(*root, {.lateNotifier = lateNotifier, .plainStatus = false});
      const std::tuple<bool, int, int> steps[] = {
          {true, 100, 101}, {true, 101, 102}, {false, 101, 101}, {false, 100, 0}, {true, 100, 101}};
      EXPECT_EQ(countForced(), 0);
      for (const auto& [adds, index, forced] : steps) {
        // The casts give both branches the type void, as the two calls need not return the same
        // type.
        adds ? void(root->AddChild(planes[index])) : void(root->RemoveChild(planes[index]));
        observed.CatchUp();
        EXPECT_EQ(countForced(), forced);
      }
    }
    EXPECT_EQ(countForced(), 0);
    // Back to 100 planes for the second run.
    root->RemoveChild(planes[100]);
  }
  root->AddChild(planes[100]), root->AddChild(planes[101]);
  const Observed observed(*root, {.plainStatus = false});
  // Here the limit was passed before the observer came, so registration has to count the planes
  // that are already there.
  EXPECT_EQ(countForced(), 102);
  root->Destroy();
}

TEST(Observer, KnowsHowALightMapIsShownBelowAMaterial) {
  QOR3DBagRep* const root = QOR3DBagRep::CreateRep();
  QORSurfacicRep* const body = MakeBody();
  root->AddChild(*body);
  const Held<QORPixelImage> image(new QORPixelImage(4, 2, RGBA));
  // An application without a material that brings just the light map. The plain one added after it
  // must not hide the mode.
  QORMaterialApplication lit(nullptr, 1, 1);
  lit.GetVisuImpl()->SetLightMapTexture(VisTextureFactory::CreateTexture(image.get(), false, true));
  lit.GetVisuImpl()->SetLightMapMode(VisMaterialEnum::eLightMapModeOn);
  body->AddMaterialApplication(lit);
  body->AddMaterialApplication({Held<QORGraphicMaterial>(new QORGraphicMaterial).get(), 1, 0});
  {
    const Observed observed(*root, {.plainStatus = false});
    ASSERT_EQ(observed.entries.size(), 1u);
    Node* const node = observed.entries.begin()->second.node;
    EXPECT_TRUE(Node::Nearest<VisSGRenderPropFeature>(node)->lightMapIlluminanceMode());
  }
  root->Destroy();
}

TEST(Observer, FollowsActors) {
  QOR3DBagRep* const root = QOR3DBagRep::CreateRep();
  QORSurfacicRep* const body = MakeBody();
  {
    QORSceneGraph graph;
    graph.AttachTo(root);
    Observed observed(*root, {.plainStatus = false});
    QORVisActor* const parent = QORVisActor::Create(graph.GetImpl(), "parent");
    QORVisActor* const actor = QORVisActor::Create(graph.GetImpl(), body, "child");
    actor->AttachTo(parent);
    actor->SetLocalTransform(Shift(1));
    observed.CatchUp();
    // The parent actor has no rep and gets no occurrence.
    ASSERT_EQ(observed.entries.size(), 1u);
    // References into the entry, so heard shows what arrives with the next CatchUp.
    auto& [node, heard, order] = observed.entries.begin()->second;
    heard.Clear();

    parent->SetLocalTransform(Shift(2));
    QORVisActorProperties properties = actor->GetProperties();
    properties.SetShadowMode(false, true);
    properties.SetLightChannels(5);
    actor->SetProperties(properties);
    observed.CatchUp();
    EXPECT_TRUE(heard.HasMatrixUpdate() && heard.HasRenderPropUpdate());
    const uint32_t matrix = Node::Nearest<VisSGMatrixFeature>(node)->GetPoolId();
    // The parent's 2 and the actor's own 1. The parent alone was moved, yet the child had to hear
    // of it.
    EXPECT_EQ(observed.observer->GetMatrixPool()->GetMatrix(matrix).GetElement(3, 0), 3);
    EXPECT_FALSE(Node::Nearest<VisSGRenderPropFeature>(node)->castShadows());
    EXPECT_EQ(Node::Nearest<VisSGRenderPropFeature>(node)->GetLightChannels(), 5u);

    QORVisActor::Delete(actor);
    observed.CatchUp();
    EXPECT_TRUE(observed.entries.empty());
  }
  root->Release();
  // The body outlives the actor that showed it, so the test has to end it.
  body->Destroy();
}

TEST(Observer, MakesLeavesOfWhatHasDrawInformation) {
  QOR3DBagRep *const unit = MakeBag(Shift(1), BoxBodies::MakeSurfacicBody()), *const root =
                                                                                  MakeBag(Shift(2), unit);
  root->AddChild(MakeSquare(0, 0, 0, 1, Red));
  // Gives the bag draw information of its own, which makes it a leaf although it has a child.
  QORSGGetRenderRing(unit, true)
      ->AddComposite(QORSGCompositeRing::CompositePtr(new QORCompDrawInformationsImpl), QORRingAnnounce);
  const Held<VisSGOccurrenceObserver> observer(VisSGOccurrenceObserver::CreateObserver(nullptr, false));
  observer->ListenToAllFeatures();
  observer->RegisterRootRep(*root);
  Node::Sons sons = observer->GetRoot()->GetSons();
  ASSERT_EQ(sons.size(), 2u);
  EXPECT_TRUE(sons[0]->IsLeaf() && sons[0]->GetNodeId() && sons[0]->HasFeatureId(VisSGFeature_Geometry));
  // The custom rep has no draw information, so it is neither observable nor numbered.
  EXPECT_FALSE(sons[1]->IsObservable() || sons[1]->GetNodeId());

  // A leaf that gets a child is a bag from then on, with its former children too.
  unit->AddChild(QOR3DBagRep::CreateRep());
  sons = observer->GetRoot()->GetSons();
  ASSERT_EQ(sons[0]->GetSons().size(), 2u);
  // The number passes from the bag, which is no longer a leaf, to its children.
  EXPECT_EQ(sons[0]->GetNodeId(), 0u);
  EXPECT_NE(sons[0]->GetSons()[0]->GetNodeId(), 0u);
  root->Destroy();
}

TEST(Observer, MeetsACustomRepWhoseTextMakesWay) {
  struct Status : VisSGObserverDefaultRepStatusHandler {
    VisSGObserverRepStatusHandler* Duplicate() const override { return new Status; }
    // Accepts whatever has no children, so that it is the text alone that keeps the custom rep
    // from being followed.
    bool IsAuthorizedAsLeaf(QORRep& rep) override { return !rep.GetChildren(); }
  };
  const QORHolder<QOR3DAnnotationTextGP> text(  // comes back when it makes way
      new QOR3DAnnotationTextGP(QORMathPointf(), QORUnicodeString("text"), BASECENTER, 0, 0, 0));
  QOR3DCustomRep* const part = QOR3DCustomRep::CreateRep(text.get(), LineLook(Red));
  QOR3DBagRep* const root = MakeBag(Shift(1), part);
  const Status status;
  const Held<VisSGOccurrenceObserver> observer(VisSGOccurrenceObserver::CreateObserver(&status, false));
  observer->ListenToAllFeatures();
  observer->RegisterRootRep(*root);
  const auto isFollowed = [&] { return observer->GetRoot()->GetSons()[0]->GetNodeIdSafe() != 0; };
  EXPECT_FALSE(isFollowed());
  const float corners[] = {-1, -1, 0, 1, -1, 0, 1, 1, 0, -1, 1, 0};
  part->Modify(text.get(), MakeFlatFace(corners, nullptr), nullptr);
  // Holds right after Modify, without a dispatch: the rep is judged anew when its geometry
  // changes.
  EXPECT_TRUE(isFollowed());
  root->Destroy();
}

TEST(Observer, GivesLayeredBagsTheirLayerAndLaterSiblingsTheNext) {
  QOR3DBagRep* const root = MakeBag({}, MakeSquare(0, 0, 0, 1, Red));
  QORISO3DBagRep* const layered = QORISO3DBagRep::CreateRep(2);
  layered->AddChild(MakeSquare(0, 0, 0, 1, Red));
  root->AddChild(layered), root->AddChild(MakeSquare(0, 0, 0, 1, Red));
  Observed observed(*root);
  const auto getLayers = [&] {
    observed.CatchUp();
    std::vector<unsigned> layers;
    for (Node* const son : observed.observer->GetRoot()->GetSons()) {
      // Nearest also finds a layer further up, so the first square answers 1 here, where a look at
      // its own feature would find none. 9 stands for no layer.
      const auto* const feature = Node::Nearest<VisSGLayerPriorityFeature>(son);
      layers.push_back(feature ? feature->GetIsoPriority() : 9);
    }
    return layers;
  };
  EXPECT_EQ(getLayers(), (std::vector<unsigned>{1, 2, 3}));
  layered->SetDrawLayer(1);
  // The bag now shares layer 1 with the square before it, and the later sibling moves down from 3
  // to 2.
  EXPECT_EQ(getLayers(), (std::vector<unsigned>{1, 1, 2}));
  root->Destroy();
}

TEST(Observer, FollowsAThousandNestedBags) {
  QOR3DRep* top = MakeSquare(0, 0, 0, 1, Red);
  for (int i = 0; i < 1000; ++i) top = MakeBag(Shift(1), top);
  Observed observed(*top);
  const auto* const feature = Node::Nearest<VisSGMatrixFeature>(observed.entries.at(1).node);
  // A thousand shifts by 1 add up without rounding, so the comparison can be exact.
  EXPECT_EQ(observed.observer->GetMatrixPool()->GetMatrix(feature->GetPoolId()).GetElement(3, 0), 1000);
  // Taking the scene apart goes through the same thousand levels as building it did.
  top->Destroy();
  observed.CatchUp();
  EXPECT_TRUE(observed.entries.empty());
}

TEST(Observer, DumpsWhatGraphvizReads) {
  ExpectNoFailureWith("VisSGObsDump", "1", [] {
    const TemporaryDirectory directory;
    // Dumps are expected in the current directory, so an empty one makes them easy to count.
    std::filesystem::current_path(directory.Path());
    QOR3DBagRep* const root = MakeBag(Shift(1), MakeSquare(0, 0, 0, 1, Red));
    const Observed observed(*root, {.lateNotifier = false});
    root->AddChild(QOR3DBagRep::CreateRep());
    // One dump from the registration and one from the added bag.
    EXPECT_EQ(std::ranges::distance(std::filesystem::directory_iterator(".")), 2);
    // Succeeds without a check where dot is not installed. Otherwise dot has to accept all the
    // files.
    EXPECT_EQ(std::system("! command -v dot >/dev/null || dot -Tplain *.dot >/dev/null"), 0);
    root->Destroy();
  });
}

TEST(ClippingCurves, HaveABitEachAndABoundedLength) {
  const Held<VisSGClippingCurves> curves(new VisSGClippingCurves);
  // Room for the longest curve below, three floats for each point.
  const std::vector<float> points(3 * 2049);
  for (uint32_t i = 0; i < 9; ++i)
    curves->AddClippingCurve(curves->CreateCollection(nullptr), 2, points.data(), points.data(), false);
  // Collection i has bit i: 1 << 7 is 128. Eight bits are given out, so the ninth collection gets
  // none.
  EXPECT_EQ(curves->GetCollectionIdentifiers(7)[0], 128u);
  EXPECT_EQ(curves->GetCollectionIdentifiers(8)[0], 0u);
  // Makes bit 2 free for a later curve.
  curves->RemoveCollection(2);
  ReportCapture reports;
  // One point too many: the curve is reported and not added, so it must not use up the free bit.
  curves->AddClippingCurve(0, 2049, points.data(), points.data(), false);
  EXPECT_EQ(reports.Texts().size(), 1u);
  curves->AddClippingCurve(0, 2048, points.data(), points.data(), false);
  // The curve with 2048 points is accepted as the second of collection 0 and gets the free bit, 1
  // << 2 = 4.
  EXPECT_EQ(curves->GetCollectionIdentifiers(0)[1], 4u);
}

TEST(CoalescentAllocator, MergesAndCollapses) {
  AllocInjection::vCoalescentAllocator ids(10);
  EXPECT_EQ(ids.Alloc(7), 0u);
  // Just 7, 8 and 9 are left, too few for a block of four.
  EXPECT_EQ(ids.Alloc(4), ids.InvalidId);
  // 3 comes last and closes the gap between 2 and 4, so the three become one free block. With 7 to
  // 9 that makes two.
  for (const uint32_t id : {2, 4, 3}) ids.Free(id, 1);
  EXPECT_EQ(ids.GetNumFreeBlocks(), 2u);
  EXPECT_EQ(ids.GetMaxId(), 6u);
  std::vector<decltype(ids)::Remap> remaps;
  ids.Collapse(remaps);
  ASSERT_EQ(remaps.size(), 1u);
  // Numbers 5 and 6 move down by 3 to 2 and 3. Whoever holds such a number has to apply the remap.
  EXPECT_EQ(std::pair(remaps[0].first, remaps[0].shift), std::pair(5u, 3u));
  // After the collapse 4 to 9 are free in one piece, enough for the six that would not have fitted
  // before.
  EXPECT_EQ(ids.Alloc(6), 4u);
  EXPECT_EQ(ids.GetMaxId(), 9u);
}

}  // namespace
