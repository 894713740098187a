/*
 * Drives a bag rep whose children come from a stored file, named by a path or given as a byte
 * store. The tests save a small scene, open it again through a reader or as a bare link, and ask
 * for a semantic level. That fills the bag, with proxies standing for surfacic bodies until the
 * full level is asked for. From there they follow what may change the children: emptying,
 * removing, adding, saving again, and other threads that load while a frame is drawn. The threaded
 * tests hook a callback into a draw, a read or a notice, so that the load falls at a chosen
 * moment.
 */
#include <functional>
#include <future>
#include <gtest/gtest.h>

#include "FileScene.h"
#include "System/QORILockBytes2.h"
#include "composites/QORCompDrawInformations.h"
#include "composites/QORCompModelIdentification.h"
#include "composites/QORCompPolyhedralFlags.h"
#include "composites/QORSGCompositeRing.h"
#include "composites/QORSGCompositeRingOVL.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "format/QORQMVRep.h"
#include "format/QORReadQmvFileMTJob.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORRepCallbackManager.h"
#include "io/QORIOBuffer.h"
#include "io/QORVizReadQMVDescriptor.h"
#include "iterators/QORVizSceneGraphIterator.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplication.h"
#include "materials/VisMaterialNotifDispatcher.h"
#include "occurrence/VisSGObserver.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DFilterBagRep.h"
#include "scenegraph/QORSceneGraph.h"
#include "support/Held.h"
#include "support/PlacedVisitor.h"
#include "support/ReportCapture.h"
#include "support/Roads.h"
#include "support/Stage.h"
#include "support/TemporaryDirectory.h"
#include "support/Tripwire.h"
#include "surfacic/QORSurfacicRep.h"
#include "surfacic/QORVizSurfacicRepProxy.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// A file with one square, in a plain bag or alone.
class QORQMVRepTest : public testing::Test {
 protected:
  // Holds the root for the span of the call, so a rep that nobody else holds ends here. Callers
  // pass fresh reps and don't touch them afterwards.
  void Write(const char* name, QOR3DRep* root) {
    const Root owner(root);
    directory.Write(name, Save(*root));
  }

  // A link to a file with this body, for which a proxy stands.
  QORQMVRep* ReadCoarsely(QORSurfacicRep* body) {
    // The body is given away here, and what comes back is held by nobody yet: the caller has to
    // put it into a parent or a Root. A second call within a test writes the same name over.
    Write("body", body);
    QORQMVRep* const file = QORQMVRep::CreateRep(directory.Path("body").c_str());
    EXPECT_EQ(file->SwitchTo(QORVizSemanticLevel::LSG), S_OK);
    return file;
  }

  // Googletest makes a new fixture for each test, so names like "leaf" can be used again without a
  // clash.
  const TemporaryDirectory directory;
};

// A square with its border.
QORSurfacicRep* MakeBody(const QORGraphicAttributeSet& look = FaceLook(0xFF0000FF)) {
  // The border counts floats and not points: 9 is where the fourth corner (-1, 1, 0) begins. The
  // edge is built on the face and gets no points of its own.
  constexpr float points[] = {-1, -1, 0, 1, -1, 0, 1, 1, 0, -1, 1, 0}, up[] = {0, 0, 1};
  constexpr int border[] = {0, 3, 6, 9};
  QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
  QOR3DFaceGP* const face = MakeFlatFace(points, up);
  body->AddGeomFace(face, QORAllocateAttributes(look));
  body->AddGeomEdge(new QOR3DEdgeGP(face, nullptr, border, 4));
  return body;
}

// Has something done within a frame.
struct ToldOfDrawing final : QOR3DBagRep {
  // Runs the callback ahead of the children, so whatever it does happens while they are still to
  // be drawn. It is taken out before it is called, hence a nested or later draw doesn't run it
  // again.
  void Draw(QORRender& render, int inside) override {
    if (const auto tell = std::exchange(onDraw, nullptr)) tell();
    QOR3DBagRep::Draw(render, inside);
  }
  // Good for one draw; while it is empty the bag draws as usual.
  std::function<void()> onDraw;
};

}  // namespace

TEST_F(QORQMVRepTest, HeadersTakeTheContentOfPlainBags) {
  // Matrix, layer, highlight and flags are set on the bag so that the test can tell whether the
  // rep that replaces it takes them over.
  QOR3DBagRep* const bag = MakeBag(QOR4x4Matrix(QORMathVectorf(1, 2, 3)), MakeSquare(0, 0, 0, 1, 0xFF0000FF));
  bag->SetLayerNumber(5);
  bag->SetHighlightMode(1, 0);
  QORCompositeTPtr<QORCompPolyhedralFlags> flags;
  // With true the flags are made where the bag has none. The lookup after reading passes false and
  // so makes nothing itself.
  GetPolyhedralFlagsFromRep(bag, flags, true);
  Write("bag", bag);
  Write("leaf", MakeSquare(0, 0, 0, 1, 0xFF0000FF));

  int status;
  const std::string path = directory.Path("bag"), leafPath = directory.Path("leaf");
  const Root merged(QORReadQMVRepSync(path.c_str(), status, QORQMVCompoundStorage));
  ASSERT_TRUE(merged && status == 0);
  EXPECT_EQ(merged->GetMetaObject(), QORQMVRep::MetaObject());
  EXPECT_STREQ(static_cast<QORQMVRep&>(*merged).GetUrl(), path.c_str());
  EXPECT_TRUE(static_cast<QORQMVRep&>(*merged).GetMatrix()->IsEqualTo(QOR4x4Matrix(QORMathVectorf(1, 2, 3))));
  EXPECT_TRUE(merged->GetLayerNumber() == 5 && merged->GetRepGAS().GetHighlightMode());
  // The square sits directly below the file's rep. Had the bag stayed as a level of its own, a bag
  // would be found here, and its matrix would count twice.
  EXPECT_EQ(Child(*merged, 0).GetMetaObject(), QOR3DCustomRep::MetaObject());

  EXPECT_TRUE(GetPolyhedralFlagsFromRep(merged.get(), flags, false) == S_OK && flags);
  // A ring that moves to another rep must also name that rep as its owner.
  EXPECT_EQ(merged->GetCompositeRing()->GetAssociation(), merged.get());

  // Read again, the content is not moved twice.
  const Root former(&Child(*merged, 0));
  // Emptying drops the square but not what was taken from the bag. Reading again must therefore
  // unwrap the bag once more, and child 0 has to be the square as before.
  static_cast<QORQMVRep&>(*merged).Empty();
  EXPECT_EQ(static_cast<QORQMVRep&>(*merged).SwitchToFull(), S_OK);
  EXPECT_EQ(Child(*merged, 0).GetMetaObject(), QOR3DCustomRep::MetaObject());

  QORILockBytes2* const store = QORCreateFileLockBytes(QORUnicodeString(leafPath));
  const char* names[] = {leafPath.c_str(), "/no/such/file"};
  QORRep* reps[2];
  int statuses[2];
  EXPECT_EQ(QORReadQMVReps(names, 2, reps, statuses, QORQMVCompoundStorage), S_OK);
  // Each name has a status of its own: the missing file gets 1 and a null rep, while the call as a
  // whole succeeds and the other file is read.
  EXPECT_TRUE(statuses[0] == 0 && statuses[1] == 1 && !reps[1]);
  const Root named(reps[0]), stored(QORCreateSmartRep(store));
  for (const Root* const root : {&named, &stored}) {
    ASSERT_TRUE(*root);
    EXPECT_EQ(Child(**root, 0).GetMetaObject(), QOR3DCustomRep::MetaObject());
  }
  EXPECT_EQ(static_cast<QORQMVRep&>(*stored).GetILockBytes2(), store);
  // This is the test's own reference, given back once the comparison with the rep's store is done.
  store->Release();
  // Without arrays for the results there is nowhere to put the reps, so the call is refused as a
  // whole.
  EXPECT_EQ(QORReadQMVReps(names, 2, nullptr, nullptr, QORQMVCompoundStorage), E_FAIL);
}

// What keeps its size, grounds and depths follow them.
TEST_F(QORQMVRepTest, BoundsAreThoseOfTheFile) {
  // A strip 0.1 wide and 3 high, set at x = 0, 3 and 9. The one at 9 is hidden and hangs beside
  // the filter bag. What is shown thus spans x from 0 to 3.1, and the whole reaches 9.1, so the
  // two kinds of bounds differ.
  constexpr float points[] = {0, 0, 0, 0.1f, 0, 0, 0.1f, 3, 0, 0, 3, 0}, up[] = {0, 0, 1};
  const Root scene(QOR3DBagRep::CreateRep());
  QOR3DFilterBagRep* const parts = QOR3DFilterBagRep::CreateRep();
  scene->AddChild(*parts);
  for (const float x : {0, 3, 9}) {
    QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
    body->AddGeomFace(MakeFlatFace(points, up), QORAllocateAttributes(FaceLook(0xFF0000FF)));
    if (x == 9) body->SetShowMode(1, 0);
    static_cast<QOR3DBagRep&>(x == 9 ? *scene : *parts)
        .AddChild(MakeBag(QOR4x4Matrix(QORMathVectorf(x, 0, 0)), body));
  }
  directory.Write("scene", Save(*scene));
  const std::string path = directory.Path("scene");
  int status;
  // The same file is read in two ways that must agree on bounds. The first holds proxies for the
  // bodies, as is checked further down.
  const Root opened(QORReadQMVRepSync(path.c_str(), status, QORQMVCompoundStorage)),
      read(QORReadQmv(path.c_str(), 7, QORQMVCompoundStorage));
  ASSERT_TRUE(opened && read);
  // Takes itself as a parameter, since a lambda has no name to call itself by. It goes down both
  // trees in step and compares bounds at every level, so a wrong one is reported where it arises
  // and not just at the root.
  const auto compare = [&](auto self, QORRep& a, QORRep& b) -> void {
    for (const QORContent content : {QORContent::Shown, QORContent::Whole})
      EXPECT_EQ(static_cast<QOR3DRep&>(a).GetBoundsOf(content),
                static_cast<QOR3DRep&>(b).GetBoundsOf(content))
          << a.IsA();
    for (int i = 0; b.GetChildren() && i < b.GetChildren()->Size(); ++i) self(self, Child(a, i), Child(b, i));
  };
  compare(compare, *opened, *read);
  // A body that shows again has its bounds computed, which a proxy keeps.
  for (QORRep* const root : {&*opened, &*read})
    for (const int hidden : {1, 0}) Child(Child(Child(*root, 0), 0), 0).SetShowMode(hidden, 0);
  // The rep that was hidden and shown again is the body at x = 0: root, filter bag, the bag with
  // the matrix, body. Hiding changes the bounds of those above it, and showing must bring them
  // back.
  compare(compare, *opened, *read);
  // Still a proxy, so the bounds compared above didn't come from a body loaded on the way.
  EXPECT_EQ(Child(Child(Child(*opened, 0), 0), 0).GetMetaObject(), QORVizSurfacicRepProxy::MetaObject());

  // Also for a visitor that asks before anybody has read the file.
  const Root link(QORQMVRep::CreateRep(path.c_str()));
  QOR3DBoundingSphere sphere;
  EXPECT_EQ(Held<QORVizSceneGraphIterator>(CreateSceneGraphIterator(*link))->GetBoundingSphere(sphere), S_OK);
  EXPECT_EQ(sphere, static_cast<QOR3DRep&>(*read).GetBoundingElement());
}

TEST_F(QORQMVRepTest, EmptyOnesAreFilledWhenALevelIsAskedFor) {
  Write("leaf", MakeSquare(0, 0, 0, 1, 0xFF0000FF));
  QORQMVRep* const file = QORQMVRep::CreateRep(directory.Path("leaf").c_str());
  QOR3DBagRep *const parent = MakeBag(QOR4x4Matrix(), file), *top = parent;
  // 2^40 ways lead to the file.
  for (int i = 0; i < 40; ++i) {
    // Each pass hangs the former top below two new bags, which doubles the ways: 2 after the first
    // pass, 4 after the second. There are just three new bags a pass, so a walk that remembers
    // where it has been ends quickly, and one that follows each way doesn't.
    QOR3DBagRep* const below = top;
    top = MakeBag(QOR4x4Matrix(), MakeBag(QOR4x4Matrix(), below));
    top->AddChild(MakeBag(QOR4x4Matrix(), below));
  }
  const Root root(top);
  // Naming a file reads nothing, and neither does GetChildren.
  EXPECT_EQ(file->GetChildren()->Size(), 0);
  QORSwitchToQMVReps(root.get(), QORVizSemanticLevel::LSG);
  EXPECT_EQ(file->GetChildren()->Size(), 1);
  EXPECT_EQ(file->GetCurrentLevel(), 5);
  EXPECT_EQ(file->SwitchToFull(), S_OK);
  // The level is already there, so asking for the full one succeeds without adding the content a
  // second time.
  EXPECT_EQ(file->GetChildren()->Size(), 1);

  // A name that comes from a file is only a name.
  QORRep* const child = &Child(*file, 0);
  // The test counts on Empty to unhook the child and leave it alive, as the Root that takes it
  // over is made only afterwards.
  file->Empty();
  const Root leaf(child);
  const Root copy(Load(Save(*parent)).root);
  ASSERT_TRUE(copy);
  auto& read = Child<QORQMVRep>(*copy, 0);
  EXPECT_STREQ(read.GetUrl(), file->GetUrl());
  // SafeGetChildren would read a link that a host has named. Here the name came with the loaded
  // data, so the result is null.
  EXPECT_EQ(read.SafeGetChildren(), nullptr);

  // With neither a name nor a store there is nothing to read from.
  const Root nothing(QORQMVRep::CreateRep());
  EXPECT_EQ(static_cast<QORQMVRep&>(*nothing).SwitchToFull(), E_FAIL);
}

TEST_F(QORQMVRepTest, ThoseThatNeverLoadedComeBackAsLinks) {
  Write("leaf", MakeSquare(0, 0, 0, 1, 0xFF0000FF));
  const std::string path = directory.Path("leaf");
  const Root assembly(MakeBag(QOR4x4Matrix(), QORQMVRep::CreateRep(path.c_str())));
  // Goes through saving and loading twice, so that a link which itself came out of a file is
  // written as a link again.
  const Root copy(Load(Save(*Root(Load(Save(*assembly)).root))).root);
  ASSERT_TRUE(copy);
  auto& link = Child<QORQMVRep>(*copy, 0);
  // A name that comes from a file is only a name, until the host takes it.
  EXPECT_EQ(link.SwitchToFull(), E_FAIL);
  EXPECT_EQ(link.GetChildren()->Size(), 0);
  // The text stays the same; what counts is that the host sets it, after which the name is
  // followed. SetUrl must cope with being handed the rep's own string.
  link.SetUrl(link.GetUrl());
  EXPECT_EQ(link.SwitchToFull(), S_OK);
  EXPECT_EQ(link.GetChildren()->Size(), 1);
}

TEST_F(QORQMVRepTest, PartsThatAreAddedDisplaceNoContent) {
  Write("leaf", MakeSquare(0, 0, 0, 1, 0xFF0000FF));
  const std::string path = directory.Path("leaf"), newPath = directory.Path("new");
  QORQMVRep *const file = QORQMVRep::CreateRep(path.c_str()), *const unread =
                                                                  QORQMVRep::CreateRep(path.c_str());
  QOR3DBagRep* const parent = MakeBag(QOR4x4Matrix(), file);
  parent->AddChild(unread);
  const Root assembly(parent), part(MakeSquare(1, 0, 0, 1, 0xFF0000FF));
  // The link is filled before the part is added. Otherwise the part would be its one child and the
  // file's square would be lost; the copy below has both.
  EXPECT_EQ(file->AddChild(part.get()), S_OK);
  const Root copy(Load(Save(*assembly)).root);
  EXPECT_EQ(Child(*copy, 0).GetChildren()->Size(), 2);
  // A name that comes from a file isn't followed, so the link stays one.
  ReportCapture reports;
  // Adding would first need the content, which can't be fetched under a name that was loaded. So
  // the part is refused, the rep stays a link, and the report names the path.
  EXPECT_EQ(Child(*copy, 1).AddChild(*part), E_FAIL);
  EXPECT_TRUE(Child<QORQMVRep>(*copy, 1).IsLink());
  EXPECT_EQ(reports.Take().at(0).detail, path);
  // A host copies bags first, and then their parts.
  const Root twin(new QORQMVRep(*file));
  EXPECT_EQ(twin->AddChild(*part), S_OK);
  // The copy begins without children and isn't filled from the file as the first part comes: one
  // child, where the original has two.
  EXPECT_EQ(twin->GetChildren()->Size(), 1);
  // This one is still to be written.
  const Root document(QORQMVRep::CreateRep(newPath.c_str()));
  // Nothing exists at this path yet. As the host gave the name, that is no obstacle to adding
  // parts.
  EXPECT_EQ(document->AddChild(*part), S_OK);
}

TEST_F(QORQMVRepTest, WhatWasGivenBackComesAgainAndWhatWasRemovedDoesNot) {
  Write("leaf", MakeSquare(0, 0, 0, 1, 0xFF0000FF));
  const std::string path = directory.Path("leaf");
  int status;
  QORRep* const opened = QORReadQMVRepSync(path.c_str(), status, QORQMVCompoundStorage);
  // The same rules must hold for a rep that a reader filled and for a link that has read nothing
  // so far.
  for (QORRep* const rep : {opened, static_cast<QORRep*>(QORQMVRep::CreateRep(path.c_str()))}) {
    const Root parent(MakeBag(QOR4x4Matrix(), static_cast<QOR3DRep*>(rep)));
    auto& file = static_cast<QORQMVRep&>(*rep);
    const auto count = [&] { return file.GetChildren()->Size(); };
    // Puts the file back to its unread state. The Root takes the child first, which then ends with
    // the lambda.
    const auto giveBack = [&] {
      const Root former(&Child(file, 0));
      file.Empty();
      EXPECT_TRUE(file.IsLink());
    };
    // Each round fills the file twice, once by asking for a level and once through
    // SafeGetChildren, and ends with a link for the next round to start from.
    for (const auto level : {QORVizSemanticLevel::LOD0, QORVizSemanticLevel::High}) {
      EXPECT_EQ(file.SwitchTo(level), S_OK);
      EXPECT_EQ(count(), 1);
      giveBack();
      EXPECT_NE(file.SafeGetChildren(), nullptr);
      giveBack();
    }
    // The part that links to it keeps the name, and the file that it is the root of has its content.
    EXPECT_TRUE(Child<QORQMVRep>(*Root(Load(Save(*parent)).root), 0).IsLink());
    EXPECT_NE(Root(Load(Save(file)).root)->GetChildren()->Size(), 0);

    EXPECT_EQ(file.SwitchToFull(), S_OK);
    EXPECT_EQ(file.SwitchTo(QORVizSemanticLevel::LOD0), S_FALSE) << "full bodies stay";
    EXPECT_EQ(file.GetCurrentLevel(), static_cast<int>(QORVizSemanticLevel::High));
    // Destroying the child counts as removal, unlike Empty. The file has then been read and is
    // meant to have no children, so S_FALSE says that nothing was done, and saving writes an empty
    // bag instead of a link.
    Child(file, 0).Destroy();
    EXPECT_EQ(file.SwitchToFull(), S_FALSE);
    EXPECT_EQ(file.SafeGetChildren(), nullptr);
    EXPECT_FALSE(Child<QORQMVRep>(*Root(Load(Save(*parent)).root), 0).IsLink());
    // Empty also forgets the removal: the rep is a link again and the content comes back.
    file.Empty();
    EXPECT_EQ(file.SwitchToFull(), S_OK);
    EXPECT_EQ(count(), 1);
    const Root last(&Child(file, 0));
    Stage stage;
    // The file becomes the root of the viewpoint's scene graph, so that RemoveAll takes the child
    // from the file itself. This too is a removal, and no link may be left that would bring the
    // child back.
    stage.GetViewpoint().GetSceneGraph()->AttachTo(&file);
    stage.GetViewpoint().RemoveAll(QORVisRoleMain);
    EXPECT_TRUE(count() == 0 && !file.IsLink());
  }
}

// While a frame is under way, one thread comes to a link, and another one as the file is read. An observer of
// the scene reads it, too.
TEST_F(QORQMVRepTest, ContentComesOnceAndBetweenFramesWhoeverAsksForIt) {
  using namespace std::chrono_literals;
  // Hands reads on to another store and tells of the first one before any bytes are delivered. The
  // callback is taken out first, because a file is read in many pieces.
  struct Store final : QORILockBytes2 {
    HRESULT ReadAt(uint64_t offset, void* block, size_t size, size_t* bytesRead) override {
      if (const auto tell = std::exchange(onRead, nullptr)) tell();
      return bytes->ReadAt(offset, block, size, bytesRead);
    }
    HRESULT Stat(Statistics* statistics, uint32_t flag) override { return bytes->Stat(statistics, flag); }
    QORHolder<QORILockBytes2> bytes;
    std::function<void()> onRead;
  };
  struct Observer final : VisSGObserver {
    void RegisterSceneGraphEdge(QORRep&, QORRep&) override {
      // Visiting from within the notice leads back to the link whose content is just being placed.
      // Should that place content again, more notices would follow, and the limit ends the
      // recursion.
      if (++edges < 5) PlacedVisitor().Visit(GetRootRepRef());
    }
    void UnregisterSceneGraphEdge(QORRep&, QORRep&) override {}
    void FeatureModified(QORRep&, const VisSGOccurrenceUpdateData&) override {}
    int edges = 0;
  };
  const Root leaf(MakeSquare(0, 0, 0, 1, 0xFF0000FF));
  const std::string file = Save(*leaf);
  const QORHolder<Store> store(new Store);
  store->bytes.reset(QORCreateMemoryLockBytes({file.begin(), file.end()}));
  QORQMVRep* const link = QORQMVRep::CreateRep(store.get());
  auto* const part = new ToldOfDrawing;
  part->AddChild(MakeSquare(1, 0, 0, 1, 0xFF0000FF));
  QOR3DBagRep* const scene = MakeBag(QOR4x4Matrix(), part);
  // Comes after the part, so the frame has yet to reach the link when the part's callback runs.
  scene->AddChild(link);
  Stage stage;
  stage.Add(scene);
  Observer observer;
  observer.RegisterRootRep(*scene);

  // Kept outside the callbacks, since the destructor of a future from std::async waits for its
  // thread. Within the frame that wait would never end, as the thread itself waits for the frame.
  std::future<list<QORRep>*> readers[2];
  // Starts a thread that asks for the children and expects it to be still waiting when the
  // patience runs out.
  const auto read = [&](int reader, std::chrono::milliseconds patience) {
    readers[reader] = std::async(std::launch::async, [&] { return link->SafeGetChildren(); });
    EXPECT_EQ(readers[reader].wait_for(patience), std::future_status::timeout);
  };
  // The second thread comes when the first bytes are asked for. It must wait for that reading to
  // finish and not begin one of its own.
  store->onRead = [&] { read(1, 20ms); };
  part->onDraw = [&] {
    read(0, 100ms);
    EXPECT_TRUE(link->IsLink());
  };
  stage.Draw();
  // Both threads get the link's own list, so neither was given content of its own that lost the
  // race.
  for (auto& reader : readers) EXPECT_EQ(reader.get(), link->GetChildren());
  EXPECT_EQ(link->GetChildren()->Size(), 1);
  EXPECT_EQ(observer.edges, 1);
  observer.DetachFromSceneGraph();
}

TEST_F(QORQMVRepTest, BodiesTakeThePlacesOfProxiesBetweenFrames) {
  using namespace std::chrono_literals;
  // The file is part of the drawn scene here, so its children may not change until the frame is
  // over.
  QORQMVRep* const file = ReadCoarsely(MakeBody());
  auto* const part = new ToldOfDrawing;
  part->AddChild(file);
  Stage stage;
  stage.Add(part);
  std::future<HRESULT> loader;
  part->onDraw = [&] {
    loader = std::async(std::launch::async, [&] { return file->SwitchToFull(); });
    EXPECT_EQ(loader.wait_for(100ms), std::future_status::timeout);
    EXPECT_EQ(Child(*file, 0).GetMetaObject(), QORVizSurfacicRepProxy::MetaObject());
  };
  stage.Draw();
  // Waiting for the result is possible only now: within the callback, frame and loader would wait
  // for each other.
  EXPECT_EQ(loader.get(), S_OK);
  EXPECT_EQ(Child(*file, 0).GetMetaObject(), QORSurfacicRep::MetaObject());
}

// No lock is held as they hear of materials and vertices.
TEST_F(QORQMVRepTest, HostsMayWaitForFramesAsBodiesTakeTheirPlaces) {
  // On the first notice of each kind, has another thread draw a whole frame and waits for it. If
  // the notice came under a lock that drawing needs, the frame couldn't end and the ten seconds
  // would run out.
  struct Host : VisMaterialNotifDispatcher::Subscriber {
    void OnMaterialApplicationCreated(VisMaterialApplication*) override { Hear(made); }
    void OnMaterialApplicationDeleted(VisMaterialApplication*) override { Hear(ended); }
    void OnEvent(const char*, void*, QORNotification*, void*, int) { Hear(vertices); }
    void Hear(int& count) {
      // Notices that the drawing threads cause are turned away before the count is touched, so the
      // counts belong to one thread. After a failure no more frames are started, which spares
      // further waits of ten seconds.
      if (std::this_thread::get_id() != own || ++count > 1 || HasFailure()) return;
      frames.push_back(std::async(std::launch::async, [] { Stage().Draw(); }));
      EXPECT_EQ(frames.back().wait_for(std::chrono::seconds(10)), std::future_status::ready);
    }
    const std::thread::id own = std::this_thread::get_id();
    int made = 0, ended = 0, vertices = 0;
    std::vector<std::future<void>> frames;  // which end once nobody holds them up
  };
  QORSurfacicRep* const body = MakeBody();
  body->AddMaterialApplication(
      QORMaterialApplication(Held<QORGraphicMaterial>(new QORGraphicMaterial).get(), 1, 1));
  QORQMVRep* const file = ReadCoarsely(body);
  Stage stage;
  Take(stage, Engine);
  stage.Add(file);
  // Drawn once before anybody listens, so that the proxy has vertex buffers whose deletion can be
  // heard of.
  stage.Draw();

  Host host;
  host.SubscribeForAllMaterialApplicationUpdates();
  auto* const manager = QORRepCallbackManager::GetQORRepCallbackManager();
  const int id = AddCallback(&host, manager, QORRepCallbackManager::VISU_MANAGER_VIZVERTEXBUFFER_DELETED(),
                             &Host::OnEvent);
  EXPECT_EQ(file->SwitchToFull(), S_OK);
  manager->RemoveCallback(id);
  // A kind of notice that never came would have tested nothing.
  for (const int count : {host.made, host.ended, host.vertices}) EXPECT_GT(count, 0);
}

// A batch reads its parts as it is first drawn, edges after faces.
TEST_F(QORQMVRepTest, BatchesShowPartsThatEndWithinTheirFirstFrame) {
  QORQMVRep* const file = ReadCoarsely(MakeBody());
  // The stage gets just the child, so the file needs a holder of its own.
  const Root owner(file);
  QOR3DBagRep* const bag = MakeBag(QOR4x4Matrix(), static_cast<QOR3DRep*>(&Child(*file, 0)));
  QORSGGetRenderRing(bag, true)->AddComposite(
      QORSGCompositeRing::CompositePtr(new QORCompDrawInformationsImpl), QORRingAnnounce);
  // Runs within the frame, after the bag has got its draw information. The file isn't in the
  // stage, hence the load needn't wait for the frame, and waiting for it right here can't hang.
  std::function<void()> onDraw = [&] {
    EXPECT_TRUE(vImplDrawableUtils::GetRepDrawInformation(*bag, 0));
    EXPECT_EQ(std::async(std::launch::async, [&] { return file->SwitchToFull(); }).get(), S_OK);
  };
  Stage stage;
  Take(stage, Engine);
  // Added ahead of the bag, so that the callback comes before the bag is drawn.
  stage.Add(MakeRep(new Tripwire(onDraw), FaceLook(0xFFFFFFFF)));
  stage.Add(bag);
  stage.Draw();
  EXPECT_EQ(Child(*file, 0).GetMetaObject(), QORSurfacicRep::MetaObject());
  // The proxy ended after the batch was set up, yet its place isn't empty: the red of the body is
  // seen in this very frame.
  EXPECT_EQ(stage.At(Stage::Width / 2, Stage::Height / 2), 0xFF0000FF);
  const std::vector<uint32_t> first = stage.GetPixels();
  stage.Draw();
  EXPECT_EQ(stage.GetPixels(), first);
}

// A window shows a part of the file by itself, and hears of the body within a frame.
TEST_F(QORQMVRepTest, EnginesFollowTheBodyThatTakesThePlaceOfTheirPart) {
  // Tells of the moment at which a frame clones the viewpoint, once, before the clone is made.
  struct Preview final : QOR3DViewpoint {
    using QOR3DViewpoint::QOR3DViewpoint;
    QOR3DViewpoint* FullClone() override {
      if (const auto tell = std::exchange(onClone, nullptr)) tell();
      return QOR3DViewpoint::FullClone();
    }
    std::function<void()> onClone;
  };
  // See-through on purpose, so that drawing proxy and body together would show: red 0xFF at alpha
  // 0x80 gives 0x80 once, but about 0xC0 twice.
  QORGraphicAttributeSet clear = FaceLook(0xFF000080);
  clear.SetTransparentMode(1);
  for (const bool isCulled : {false, true}) {
    SCOPED_TRACE(isCulled ? "before it is drawn" : "before it is culled");
    QORQMVRep* const file = ReadCoarsely(MakeBody(clear));
    const Root owner(file);
    // Still empty as the Tripwire is made and during the first frame; it is filled before the
    // second. It stands before the stage so as to outlive it.
    std::function<void()> onDraw;
    Stage stage;
    Take(stage, Engine);
    stage.Add(MakeRep(new Tripwire(onDraw), FaceLook(0xFFFFFFFF)));
    Preview* const preview =
        new Preview({0, 0, 5}, {0, 0, -1}, {0, 1, 0}, 0.1f, 100, QORProjectionParallel, 5);
    preview->AddRep(static_cast<QOR3DRep*>(&Child(*file, 0)));
    stage.GetSupport().AddViewpoint(preview, QORSupport::AfterEquals);
    stage.Draw();
    const std::vector<uint32_t> whole = stage.GetPixels();
    EXPECT_EQ(stage.At(Stage::Width / 2, Stage::Height / 2), 0x800000FF);
    (isCulled ? onDraw : preview->onClone) = [&] {
      EXPECT_EQ(std::async(std::launch::async, [&] { return file->SwitchToFull(); }).get(), S_OK);
    };
    stage.Draw();
    EXPECT_EQ(Child(*file, 0).GetMetaObject(), QORSurfacicRep::MetaObject());
    // The frame in which the body arrives must look like the one before it, and so must the next,
    // which begins with the body.
    EXPECT_EQ(stage.GetPixels(), whole);
    stage.Draw();
    EXPECT_EQ(stage.GetPixels(), whole);
  }
}

// A host may draw as it hears that the proxy ends.
TEST_F(QORQMVRepTest, EnginesHaveLeftProxiesThatEnd) {
  // Draws a frame in the midst of the notice that a rep ends, once the base class has done its own
  // bookkeeping.
  struct Host final : VisSGObserver {
    void UnregisterRep(QORRep& rep) override {
      VisSGObserver::UnregisterRep(rep);
      stage.Draw();
    }
    void RegisterSceneGraphEdge(QORRep&, QORRep&) override {}
    void UnregisterSceneGraphEdge(QORRep&, QORRep&) override {}
    void FeatureModified(QORRep&, const VisSGOccurrenceUpdateData&) override {}
    Stage stage;
  };
  QORQMVRep* const file = ReadCoarsely(MakeBody());
  const Root owner(file);
  Host host;
  Take(host.stage, Engine);
  host.stage.Add(static_cast<QOR3DRep*>(&Child(*file, 0)));
  host.stage.Draw();
  const std::vector<uint32_t> whole = host.stage.GetPixels();
  // The proxy itself is the observed root, so its end is what reaches UnregisterRep.
  host.RegisterRootRep(Child(*file, 0));
  EXPECT_EQ(file->SwitchToFull(), S_OK);
  // No frame is drawn after the switch. These pixels come from the one drawn within the notice, so
  // the body must have taken over in the engine by then.
  EXPECT_EQ(host.stage.GetPixels(), whole);
}

TEST_F(QORQMVRepTest, JobsReadFilesInMemory) {
  Write("leaf", MakeSquare(0, 0, 0, 1, 0xFF0000FF));
  const std::string file = directory.Read("leaf");
  const QORCompositeTPtr<QORIOBuffer> input(new QORIOBufferDefaultImpl);
  input->Append(file.data(), static_cast<unsigned>(file.size()));
  const QORCompositeTPtr<QORCompModelIdentification> model(new QORCompModelIdentificationDefaultImpl);
  QORReadQmvFileMTJob* const job = new QORReadQmvFileMTJob(input.Get(), model.Get(), nullptr);
  // No queue runs this job, so the test puts it into the state in which Execute expects it.
  job->ForceState(QOREIOJobState::Scheduled);
  EXPECT_EQ(job->Execute(nullptr), S_OK);
  int size;
  const auto* const result = static_cast<qmvFileStatus*>(job->GetResult(size));
  EXPECT_EQ(size, static_cast<int>(sizeof *result));
  EXPECT_EQ(result->status, 0);
  EXPECT_TRUE(result->root && model->GetUserData() == result->root);
  // Takes the root before the job is released, since the result that names it belongs to the job.
  const Root root(result->root);
  job->Release();
}
