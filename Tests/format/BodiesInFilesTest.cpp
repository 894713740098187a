/*
 * Saves scenes, reads them back and compares classes, pictures, picks and attached data. Reading
 * from memory or by QORReadQmv gives full bodies, whereas opening a file by its name puts proxies
 * in their place, which fetch the bodies from that file when they are asked to or when they are
 * saved. Many tests therefore change, replace or empty the file between opening and use. Others
 * check that what was attached to a proxy passes to its successor, that switches convert shapes on
 * the way, and that UV geometry survives its own format.
 */
#include <filesystem>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <random>
#include <thread>

#include "FileScene.h"
#include "composites/QORCompPolyhedralFlags.h"
#include "format/QORQMVRep.h"
#include "geometry/QOR4x4Matrix.h"
#include "io/QORVizReadQMVDescriptor.h"
#include "materials/QORMappingOperator.h"
#include "mesh/QORVizUVRStreamOptions.h"
#include "meshtools/OptimizeSceneGraph.h"
#include "occurrence/VisSGOccurrenceNode.h"
#include "occurrence/VisSGOccurrenceObserver.h"
#include "picking/PickSupport.h"
#include "picking/QORSmartLoadingModelForSubElement.h"
#include "primitives/QOR3DFaceGP.h"
#include "scenegraph/QORSGReadWriteTransaction.h"
#include "scenegraph/QORSceneGraph.h"
#include "scenegraph/QORSceneGraphIndex.h"
#include "scenegraph/QORSceneGraphMetaDataManager.h"
#include "settings/SGUseCanonicalReps.h"
#include "shapes/QOR3DCanonicalRepConverter.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "shapes/QOR3DCylinderRep.h"
#include "support/ForgedFile.h"
#include "support/ReportCapture.h"
#include "support/TemporaryDirectory.h"
#include "support/UVCylinder.h"
#include "surfacic/QORRefinementEngine.h"
#include "surfacic/QORSurfacicRep.h"
#include "surfacic/QORVizMonoWireRep.h"
#include "surfacic/QORVizSurfacicRepProxy.h"

namespace {

// Makes a cylinder of radius 0.3 as a body with topology, whose three faces are counted by later
// tests. The canonical shape is held just for the conversion; the new body goes to the caller, who
// puts it into a bag or a Root.
QORSurfacicRep* MakeBody(double x) {
  QORSurfacicRep* body;
  QOR3DCanonicalRepConverter::ConvertToSurfacicRepWithTopology(
      *Held<QOR3DCanonicalRep>(QOR3DCanonicalCylinderRep::CreateRep({x, -1, 0}, {x, 1, 1}, 0.3)), body, true);
  return body;
}

TEST(BodiesInFiles, ShapesShowTheSame) {
  const FileScene scene;
  QORRep& shapes = Child(*scene.root, FileScene::Shapes);
  const std::vector<uint32_t> picture = Draw(shapes);
  // Two blank pictures would be equal as well, so more than 500 pixels have to differ from 0xFF
  // before the comparison means anything.
  EXPECT_GT(std::ssize(picture) - std::ranges::count(picture, 0xFFu), 500);
  EXPECT_TRUE(Draw(*Root(Load(Save(shapes)).root)) == picture);
}

TEST(BodiesInFiles, SwitchesConvertShapes) {
  using Switches = SGUseCanonicalReps;
  // Pairs a switch with the classes expected for the two children. Stream switches work while
  // saving and UnStream switches while loading. Conversion to surfacic by 1 or 3 alone leaves the
  // tube as it is; in the last case, with the canonical switch also on, the tube becomes surfacic
  // too.
  const struct {
    std::function<void(Switches&)> set;
    const char *tube, *shape;
  } cases[] = {
      {[](Switches& s) { s.Set_Stream_ConvertToCanonical(true); }, "QOR3DCanonicalCylinderRep",
       "QOR3DCanonicalSphereRep"},
      {[](Switches& s) { s.Set_UnStream_ConvertToCanonical(true); }, "QOR3DCanonicalCylinderRep",
       "QOR3DCanonicalSphereRep"},
      {[](Switches& s) { s.Set_Stream_ConvertToSurfacic(1); }, "QOR3DCylinderRep", "QORSurfacicRep"},
      {[](Switches& s) { s.Set_UnStream_ConvertToSurfacic(3); }, "QOR3DCylinderRep", "QORSurfacicRep"},
      {[](Switches& s) { s.Set_Stream_ConvertToCanonical(true), s.Set_Stream_ConvertToSurfacic(2); },
       "QORSurfacicRep", "QORSurfacicRep"}};
  const Root scene(MakeBag(QOR4x4Matrix(), QOR3DCylinderRep::CreateRep({}, {0, 1, 0}, 1, nullptr)));
  scene->AddChild(*QOR3DCanonicalSphereRep::CreateRep({}, 1));
  // The layer number shows whether a converted shape keeps the attributes of the one it replaces.
  for (const int i : {0, 1}) Child(*scene, i).SetLayerNumber(5);
  for (const auto& [set, tube, shape] : cases) {
    // Declared inside the loop, so that the switches of one case don't reach the next.
    QOR3DCanonicalRepSettings settings;
    set(settings.switches);
    const Root copy(Load(Save(*scene)).root);
    ASSERT_TRUE(copy);
    EXPECT_STREQ(Child(*copy, 0).IsA(), tube);
    EXPECT_STREQ(Child(*copy, 1).IsA(), shape);
    EXPECT_TRUE(Child(*copy, 0).GetLayerNumber() == 5 && Child(*copy, 1).GetLayerNumber() == 5);
  }
  const auto measure = [&] { return Child(*Root(Load(Save(*scene)).root), 1).GetSizeInBytes(0); };
  // Taken before the settings below exist, as the size to compare with: a mesh made at loading has
  // to add more than 1000 bytes to the sphere.
  const unsigned withoutMesh = measure();
  QOR3DCanonicalRepSettings settings;
  settings.switches.Set_ForceMeshInUnstream(true);
  EXPECT_GT(measure(), withoutMesh + 1000);
}

TEST(BodiesInFiles, SwitchesHoldForTheirUserAndHisHelpers) {
  const std::string file = Save(*Root(QOR3DCanonicalSphereRep::CreateRep({}, 1)));
  // The same content four times over, so that four reads can be spread over threads.
  const std::vector<const char*> files(4, file.data());
  const std::vector<int> sizes(4, static_cast<int>(file.size()));
  QOR3DCanonicalRepSettings settings;
  settings.switches.Set_UnStream_ConvertToSurfacic(3);
  // A thread of its own doesn't see the switch and gets the canonical sphere. The reader's helper
  // threads below work for this thread, and have to follow its switches.
  std::thread([&] { EXPECT_STREQ(Root(Load(file).root)->IsA(), "QOR3DCanonicalSphereRep"); }).join();
  qmvFileStatus* const read =
      QORReadQmvFilesMT(files.data(), sizes.data(), 4, 0, 4, 6, QORQMVCompoundStorage);
  for (int i = 0; i < 4; ++i) EXPECT_STREQ(Root(read[i].root)->IsA(), "QORSurfacicRep");
  // The array comes from malloc and is released apart from the roots in it, which the loop has
  // already handed to Root one by one.
  std::free(read);
}

TEST(BodiesInFiles, TheMeshesOfShapesAreCharged) {
  const std::string file = Save(*Root(QOR3DCanonicalSphereRep::CreateRep({}, 1e6)));
  EXPECT_TRUE(Root(Load(file).root));
  // Halves the stream named Padding and leaves the others alone. The whole file loads, the
  // shortened one is refused as damaged, so the size of this stream matters to the reader.
  const auto cutPadding = [](const std::string& path, std::string& bytes) {
    if (path == "Padding") bytes.resize(bytes.size() / 2);
  };
  EXPECT_EQ(Load(Forge(file, cutPadding)).status, Damaged);
}

TEST(BodiesInFiles, ProxiesStandInUntilTheFullRepsAreAskedFor) {
  const TemporaryDirectory directory;
  // Placed twice, directly in the scene and in a moved bag, so that its successor has to be put
  // into two parents.
  QORSurfacicRep* const shared = MakeBody(0);
  const Root scene(MakeBag(QOR4x4Matrix(), MakeBody(-1)));
  scene->AddChild(*shared);
  scene->AddChild(*MakeBag(QOR4x4Matrix(QORMathVectorf(1, 0, 0)), shared));
  const std::string path = directory.Path("scene"), bytes = Save(*scene);
  directory.Write("scene", bytes);
  const std::vector<uint32_t> picture = Draw(*scene);

  int status;
  const Root file(QORReadQMVRepSync(path.c_str(), status, QORQMVCompoundStorage));
  ASSERT_TRUE(file);
  ASSERT_STREQ(Child(*file, 1).IsA(), "QORVizSurfacicRepProxy");
  auto& proxy = Child<QORVizSurfacicRepProxy>(*file, 1);
  // Sharing survives the file: both places lead to one proxy, not to two equal ones.
  EXPECT_EQ(&Child(Child(*file, 2), 0), &proxy);
  EXPECT_TRUE(Draw(*file) == picture);
  EXPECT_EQ(CountHits(*file, 100, 75, 1), CountHits(*scene, 100, 75, 1));

  // Another scene now lies under the same path. The proxy notices, stays in place and returns
  // itself. Once the old bytes are back, the same call succeeds.
  directory.Write("scene", Save(*Root(MakeBody(0))));
  EXPECT_EQ(proxy.SwitchToFull(), &proxy) << "the file holds another scene";
  directory.Write("scene", bytes);
  // Set after opening, so the file doesn't know of it; the 9 can only come from the proxy.
  proxy.SetLayerNumber(9);
  const QORRep_WR remembered(&proxy);
  QORRep* const full = proxy.SwitchToFull();
  // The successor stands in both parents, and the weak reference made for the proxy now leads to
  // it.
  ASSERT_TRUE(full == &Child(*file, 1) && full == &Child(Child(*file, 2), 0) && remembered == full);
  EXPECT_TRUE(full->GetLayerNumber() == 9 && full->GetNbParents() == 2);
  // Child 0 was never asked for its full rep: one request brings in the other body of the file
  // too.
  for (const int i : {0, 1}) EXPECT_STREQ(Child(*file, i).IsA(), "QORSurfacicRep");
  EXPECT_TRUE(Draw(*file) == picture);

  directory.Write("scene", Save(*Root(MakeBody(0))));
  // Has a path but no content yet. The first switch fills it with proxies, the second puts bodies
  // in their place.
  QORQMVRep* const empty = QORQMVRep::CreateRep(path.c_str());
  const Root owner(empty);
  EXPECT_EQ(empty->SwitchTo(QORVizSemanticLevel::LSG), S_OK);
  EXPECT_STREQ(Child(*empty, 0).IsA(), "QORVizSurfacicRepProxy");
  EXPECT_EQ(empty->SwitchToFull(), S_OK);
  EXPECT_STREQ(Child(*empty, 0).IsA(), "QORSurfacicRep");
}

// Opened by its name, so that proxies stand in.
QORQMVRep* Open(const std::string& path) {
  int status;
  QORRep* const file = QORReadQMVRepSync(path.c_str(), status, QORQMVCompoundStorage);
  // ASSERT macros return without a value, so a function that returns a pointer has to use EXPECT.
  EXPECT_TRUE(file && QORSysDynamicCast<QORQMVRep>(file));
  return static_cast<QORQMVRep*>(file);
}

// Gives 0 for a proxy, or for anything else that isn't a surfacic body. A count of 3 thus proves
// two things: the full body is there and its cylinder is complete.
int CountFaces(const QORRep& rep) {
  const auto* const body = QORSysDynamicCast<QORSurfacicRep>(&rep);
  return body ? body->GeomNumberOfFaces() : 0;
}

TEST(BodiesInFiles, WhatWasOpenedIsSavedWhole) {
  const TemporaryDirectory directory;
  const std::string path = directory.Path("scene");
  const Root original(MakeBag(QOR4x4Matrix(), MakeBody(-1)));
  for (const int x : {0, 1}) original->AddChild(*MakeBody(x));
  directory.Write("scene", Save(*original));
  const std::vector<uint32_t> picture = Draw(*original);
  QORQMVRep* const file = Open(path);
  const Root scene(MakeBag(QOR4x4Matrix(), file));
  QORCompositeTPtr<QORCompPolyhedralFlags> flags;
  // With true the flags are made where they are lacking; with false, as below, they are only
  // looked up.
  GetPolyhedralFlagsFromRep(&Child(*file, 1), flags, true);

  // Again and again over the file that it came from, below other things, and after edits.
  for (int round = 0; round < 3; ++round) {
    for (const bool isInBag : {false, true}) {
      QORRep& saved = isInBag ? *scene : static_cast<QORRep&>(*file);
      // Overwrites the very file from which the proxies take their bodies, so those have to be
      // fetched before it is lost. The next round depends on what this one wrote.
      ASSERT_EQ(QORWriteQmv(&saved, path.c_str(), 7, nullptr, 0), 0);
      const Root read(QORReadQmv(path.c_str(), 7, QORQMVCompoundStorage));
      ASSERT_TRUE(read);
      QORRep& content = isInBag ? Child(*read, 0) : *read;
      EXPECT_EQ(read->GetMetaObject(), QOR3DBagRep::MetaObject()) << "not one level more each time";
      EXPECT_EQ(content.GetChildren()->Size(), file->GetChildren()->Size());
      EXPECT_EQ(CountFaces(Child(content, 0)), 3);
      EXPECT_STREQ(Child(*file, 0).IsA(), "QORVizSurfacicRepProxy") << "saving changes nothing";
      // Compared in the first round only: afterwards the scene holds one more body, and in the
      // last round the file rep has one less.
      EXPECT_TRUE(round != 0 || Draw(*read) == picture);
      EXPECT_TRUE(round != 0 || GetPolyhedralFlagsFromRep(&Child(content, 1), flags, false) == S_OK);
    }
    if (round == 0) scene->AddChild(*MakeBody(0.5));
    // Removes the middle one of three bodies, so the last round saves two and the former third
    // becomes child 1.
    if (round == 1) Child(*file, 1).Destroy();
  }

  // A part that moved away, and lost its file rep, still finds its body.
  QORRep* const moved = &Child(*file, 1);
  // The new parent keeps the part alive when the file rep is destroyed. The scene held file, the
  // body at 0.5 and now this part; without file, the part is child 1.
  scene->AddChild(*moved);
  file->Destroy();
  const std::string bytes = Save(*scene);
  EXPECT_EQ(CountFaces(Child(*Root(Load(bytes).root), 1)), 3);
  // Not just saving but also switching works without the file rep above it.
  QORRep* const full = static_cast<QORVizSurfacicRepProxy*>(moved)->SwitchToFull();
  EXPECT_TRUE(full == &Child(*scene, 1) && CountFaces(*full) == 3);
}

TEST(BodiesInFiles, ProxiesKeepTheFileThatTheyCameFrom) {
  const TemporaryDirectory directory;
  const std::string path = directory.Path("scene"), mine = directory.Path("mine");
  // The first place goes into MakeBag, which wants a child, and the others follow by AddChild. The
  // list therefore needs at least one entry.
  const auto makeScene = [](std::initializer_list<double> places) {
    QOR3DBagRep* const bag = MakeBag(QOR4x4Matrix(), MakeBody(*places.begin()));
    for (const double x : std::span(places.begin(), places.size()).subspan(1)) bag->AddChild(*MakeBody(x));
    return bag;
  };
  const Root original(makeScene({-1, 0, 1}));
  const std::vector<uint32_t> picture = Draw(*original);
  const auto save = [](QORRep& rep, const std::string& name) {
    EXPECT_EQ(QORWriteQmv(&rep, name.c_str(), 7, nullptr, 0), 0);
  };
  // Full bodies only: a proxy counts 0 faces and fails. An empty list would pass, which the
  // comparison of pictures beside it rules out.
  const auto isWhole = [](QORRep& rep) {
    return std::ranges::all_of(*rep.GetChildren(), [](QORRep* child) { return CountFaces(*child) == 3; });
  };
  // What happens to the file between opening and use. The second case keeps the number of bodies,
  // so a count can't tell the scenes apart. In the last, the same bodies lie among four in another
  // order: the one at -1 moves from index 0 to 2, so an index alone would find a wrong body.
  const std::pair<const char*, std::function<void(QORQMVRep&)>> cases[] = {
      {"it was deleted", [&](QORQMVRep&) { std::filesystem::remove(path); }},
      {"others saved as many bodies in its place",
       [&](QORQMVRep&) {
         save(*Root(makeScene({2, 0.5, -2})), path);
       }},
      {"this scene was saved in its place, without a part that comes back",
       [&](QORQMVRep& file) {
         QORRep& part = Child(file, 2);
         file.RemoveChild(part);
         save(file, path);
         file.AddChild(part);
       }},
      {"somebody wrote into it, and the same bodies lie elsewhere",
       [&](QORQMVRep& file) {
         save(*Root(makeScene({3, 1, -1, 0})), mine);
         directory.Write("scene", "");
         file.SetUrl(mine.c_str());
       }},
  };
  for (const auto& [what, happens] : cases) {
    SCOPED_TRACE(what);
    // Written anew for each case, since the one before has deleted, replaced or emptied it.
    save(*original, path);
    QORQMVRep* const file = Open(path);
    const Root owner(file);
    happens(*file);
    // Saved under a third name while proxies still stand in; the switch to full comes afterwards,
    // so both ways of getting the bodies are tried after the same mishap.
    save(*file, directory.Path("saved"));
    const Root saved(QORReadQmv(directory.Path("saved").c_str(), 7, QORQMVCompoundStorage));
    ASSERT_TRUE(saved);
    EXPECT_TRUE(isWhole(*saved) && Draw(*saved) == picture);
    EXPECT_EQ(file->SwitchToFull(), S_OK);
    EXPECT_TRUE(isWhole(*file) && Draw(*file) == picture);
  }
}

TEST(BodiesInFiles, BodiesGetTheTextureCoordinatesThatTheirProxiesShow) {
  const TemporaryDirectory directory;
  directory.Write("scene", Save(*Root(MakeBag(QOR4x4Matrix(), MakeBody(0)))));
  const Held<QORMappingOperator> mapping(new QORMappingOperator);
  // Opens the file afresh, goes to the given level, maps the texture and saves. At LSG the mapping
  // is given to the proxy, at High to the body itself.
  const auto saveMapped = [&](QORVizSemanticLevel level) {
    const Root scene(Open(directory.Path("scene")));
    static_cast<QORQMVRep&>(*scene).SwitchTo(level);
    Child(*scene, 0).UpdateTextureCoordinates(mapping.get());
    return Save(*scene);
  };
  const std::string light = saveMapped(QORVizSemanticLevel::LSG);
  const Root loaded(Load(light).root);
  const float* textures;
  Child<QORSurfacicRep>(*loaded, 0).GeomFace(0)->GetTextureCoordinatesReadOnly(&textures);
  // The loaded face has coordinates, so the mapping given to the proxy has reached the body that
  // was saved.
  EXPECT_NE(textures, nullptr);
  // Whole files are compared byte by byte: the order of mapping and loading must leave no trace.
  EXPECT_TRUE(light == saveMapped(QORVizSemanticLevel::High));
}

TEST(BodiesInFiles, SavingTellsWhenTheFullRepsAreGone) {
  const TemporaryDirectory directory;
  directory.Write("scene", Save(*Root(MakeBag(QOR4x4Matrix(), MakeBody(0)))));
  const Root scene(Open(directory.Path("scene")));
  // Emptied after opening, so the proxy is there but its body can't be fetched any more.
  directory.Write("scene", "");
  // Has to exist before Save, whose message it collects. Saving goes on nevertheless, and the copy
  // holds the proxy.
  ReportCapture reports;
  const Root copy(Load(Save(*scene)).root);
  EXPECT_THAT(reports.Texts(), testing::Contains(testing::HasSubstr("gone or has changed")));
  EXPECT_STREQ(Child(*copy, 0).IsA(), "QORVizSurfacicRepProxy");
}

TEST(BodiesInFiles, SuccessorsKeepWhatHostsGaveToABody) {
  const TemporaryDirectory directory;
  directory.Write("scene", Save(*Root(MakeBag(QOR4x4Matrix(), MakeBody(0)))));
  int status;
  QORRep* const file = QORReadQMVRepSync(directory.Path("scene").c_str(), status, QORQMVCompoundStorage);
  ASSERT_TRUE(file);
  const Held<QOR3DBagRep> scene(MakeBag(QOR4x4Matrix(), static_cast<QOR3DRep*>(file)));
  QORSceneGraph graph;
  graph.AttachTo(scene.get());
  QORSceneGraphIndex& index = *graph.GetIndex();
  QORSceneGraphMetaDataManager& metadata = *graph.GetMetadataManager();
  QORRep* body = &Child(*file, 0);
  // An identifier, metadata and flags are tied to the proxy here, and view mode and filter further
  // down. The rounds below look for them at its successors.
  index.AddRepToIndex(body, "body");
  metadata.SetData(body, "key", "value");
  QORCompositeTPtr<QORCompPolyhedralFlags> flags, found;
  GetPolyhedralFlagsFromRep(body, flags, true);
  // Who hears of the successors at once finds it there.
  struct : IVisSGOccurrenceNotifier {
    void* OnOccurrenceCreated(VisSGOccurrenceObserver*, VisSGOccurrenceNode* node,
                              const VisSGOccurrenceModifiedFlags&) override {
      QORCompositeTPtr<QORCompPolyhedralFlags> flags;
      // Bags are reported as well but carry no flags, so only nodes without children are checked.
      if (!node->GetSGNode()->GetChildren())
        EXPECT_EQ(GetPolyhedralFlagsFromRep(node->GetSGNode(), flags, false), S_OK);
      return this;
    }
    void OnOccurrenceDeleted(VisSGOccurrenceObserver*, void*) override {}
    void OnOccurrenceModified(VisSGOccurrenceObserver*, VisSGOccurrenceNode*,
                              const VisSGOccurrenceModifiedFlags&, void*) override {}
    void OnResourcesModified(VisSGOccurrenceObserver*, VisSGFeatureType, unsigned, unsigned) override {}
  } listener;
  const Held<VisSGOccurrenceObserver> observer(VisSGOccurrenceObserver::CreateObserver(nullptr, false));
  observer->AddOccurrencesObserver(&listener, false);
  // Comes after the flags were given, because the listener expects them on a childless node as
  // soon as it is reported.
  observer->RegisterRootRep(*scene);
  body->SetViewMode(QORViewEdges, 1, 0);
  body->SetFiltered(1);

  // Replaces the body twice: first the proxy by the full body, then that one by what the optimiser
  // makes of it.
  for (const bool optimizes : {false, true}) {
    QORSGReadWriteTransaction* edit;
    graph.CreateReadWriteTransaction(edit);
    // Recorded for the old rep but committed only after the switch, so the pending edit has to
    // find its way to the successor.
    edit->SetRepMetadata("late", optimizes ? "2" : "1", body);
    // Kept for comparing addresses alone; after the switch it must not be used to reach the rep.
    QORRep* const former = body;
    if (optimizes)
      OptimizeSceneGraph(scene.get());
    else
      static_cast<QORQMVRep*>(file)->SwitchToFull();
    body = &Child(*file, 0);
    ASSERT_NE(body, former);
    EXPECT_EQ(edit->Commit(), S_OK);
    graph.CloseTransaction(edit);
    QORUnicodeString text;
    EXPECT_TRUE(SUCCEEDED(metadata.GetData(body, "late", text)) && text == (optimizes ? "2" : "1"));
    EXPECT_EQ(index.GetRep("body"), body);
    EXPECT_TRUE(SUCCEEDED(index.GetRepID(body, text)) && text == "body");
    EXPECT_TRUE(SUCCEEDED(metadata.GetData(body, "key", text)) && text == "value");
    // One element, not two: the entry moved to the successor, and nothing is left for the former
    // rep.
    EXPECT_TRUE(metadata.GetElementsCount() == 1 && metadata.GetElement(0) == body);
    EXPECT_TRUE(GetPolyhedralFlagsFromRep(body, found, false) == S_OK && found == flags);
    EXPECT_TRUE(body->ViewMode(QORViewEdges, nullptr) == QORViewEdges && body->IsFiltered());
  }
  // The graph lets go of the scene while both still exist.
  graph.DetachFrom(scene.get());
}

// The first place of a part is where hosts mark it. Another one lies ahead of it in some of the bags.
TEST(BodiesInFiles, SuccessorsHaveTheirPlacesInTheSameOrder) {
  const TemporaryDirectory directory;
  QORSurfacicRep *const other = MakeBody(1), *const shared = MakeBody(0);
  const Root scene(QOR3DBagRep::CreateRep());
  for (int i = 0; i < 8; ++i) {
    QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
    // Holds for bags 0 and 5, where the shared body is the second child; in the other six it is
    // the only one.
    if (i % 5 == 0) bag->AddChild(*other);
    bag->AddChild(*shared);
    scene->AddChild(*bag);
  }
  directory.Write("scene", Save(*scene));
  const Root file(Open(directory.Path("scene")));
  const auto expectOrder = [&file](const char* className) {
    // Bag 1 is the first that holds nothing but the shared body, so child 0 is the right one
    // there.
    const QORRep& body = Child(Child(*file, 1), 0);
    EXPECT_STREQ(body.IsA(), className);
    // Parent number i has to be bag number i. A successor put in by another order would still have
    // eight parents, but its first place would be elsewhere.
    for (int i = 0; i < 8; ++i) EXPECT_EQ(body.GetRepParents(i), &Child(*file, i));
  };
  expectOrder("QORVizSurfacicRepProxy");
  static_cast<QORQMVRep&>(*file).SwitchToFull();
  expectOrder("QORSurfacicRep");
  OptimizeSceneGraph(file.get());
  expectOrder("QORSurfacicRep");
}

TEST(BodiesInFiles, ModelsOfPickedElementsLoadTheFullRep) {
  const TemporaryDirectory directory;
  const std::string path = directory.Path("scene");
  const Root scene(MakeBag(QOR4x4Matrix(), MakeBody(0)));
  directory.Write("scene", Save(*scene));
  // Picks an element on the proxy, gives the model what the pick found, and asks for the graphic
  // object. The number seen on the proxy has to lead to the same element of the full body.
  const auto look = [&](QORLightModelForSubElement& model, bool isSmart) {
    int status;
    const Held<QORRep> file(QORReadQMVRepSync(path.c_str(), status, QORQMVCompoundStorage));
    auto& proxy = Child<QORVizSurfacicRepProxy>(*file, 0);
    Stage stage;
    // QORHold takes one more reference, and release passes it to the stage, so that file keeps its
    // own for the checks below.
    stage.Add(static_cast<QOR3DRep*>(QORHold(file.get()).release()));
    const Pick pick(stage.GetSupport(), 100, 75, 1);
    ASSERT_TRUE(pick.Best());
    const int number = pick.Best()->GetCurrentSubElement();
    // The smart one may be off, as long as it knows where the element was seen.
    model.SetIndex(isSmart ? 1000 : number);
    model.SetRepWeakRef(QORHandler<QORRepWeakRef>::Adopt(proxy.GetRepWeakRef()));
    model.SetMatrix(pick.Best()->GetMatrix());
    model.SetIntersection(pick.Best()->GetGlobalIntersection());
    // Before loading, the light model already has a primitive from the proxy, while the smart one
    // has none.
    EXPECT_EQ(model.GetPrimitive() == nullptr, isSmart);
    // This call brings the full body into the scene; the checks after it depend on that.
    const Held<QORGraphicPrimitive> gp(model.GetGraphicalObject());
    ASSERT_STREQ(Child(*file, 0).IsA(), "QORSurfacicRep");
    EXPECT_EQ(gp.get(), Child<QORSurfacicRep>(*file, 0).GetGeomElement(number));
    // For the smart model this proves a correction: it started from 1000 and ended at the number
    // that was picked.
    EXPECT_EQ(model.GetIndex(), number);
  };
  QORLightModelForSubElement light;
  look(light, false);
  QORSmartLoadingModelForSubElement smart;
  Stage stage;
  // The smart model looks for its element again in the full body, so it gets the view, the size of
  // the support, the scale and the picking window beforehand.
  smart.Set3DViewpoint(&stage.GetViewpoint());
  smart.SetSupportWidthAndHeight(Stage::Width, Stage::Height);
  smart.SetMMInSupportUnit(stage.GetSupport().GetMMInSupportUnit());
  smart.SetPickingWindowSize(1);
  look(smart, true);
  // The viewpoint set above is gone once the element was found, so another search would need it
  // set again.
  EXPECT_EQ(smart.Get3DViewpoint(), nullptr);
}

TEST(BodiesInFiles, UVRepsStayThemselvesInTheirOwnFormat) {
  const TemporaryDirectory directory;
  const std::string path = directory.Path("bodies");
  const FileScene scene;
  // Three children: a plain UV cylinder, an exploded one in a moved bag, and a wire borrowed from
  // the file scene.
  const Root bodies(MakeBag(QOR4x4Matrix(), UVCylinder::MakeCylinder(true)));
  QORVizUV3DRep* const exploded = UVCylinder::MakeCylinder();
  exploded->RealExplode();
  bodies->AddChild(*MakeBag(QOR4x4Matrix(QORMathVectorf(1, 0, 1)), exploded));
  QORRep& wire = Child(Child(*scene.root, FileScene::Bodies), 1);
  Child(wire, 0).SetShowMode(0, 0);
  bodies->AddChild(wire);
  // Set before the first picture, since the copies are drawn with the same quality and have to
  // match it pixel by pixel.
  QORVizSetUVQuality(0.2f);
  const std::vector<uint32_t> picture = Draw(*bodies);
  QORVizUVRStreamOptions options(QORVizUVRFormatUVGeometry);
  // Two writers, one with options and one with plain arguments, have to give files that the same
  // reader restores.
  for (const bool byOptions : {true, false}) {
    ASSERT_EQ(byOptions ? QORWriteUVR(path.c_str(), options, bodies.get())
                        : QORWriteUV(path.c_str(), bodies.get(), 0.1f, 0),
              S_OK);
    const Root copy(QORReadUV(path.c_str()));
    ASSERT_TRUE(copy);
    EXPECT_TRUE(Draw(*copy) == picture);
    EXPECT_STREQ(Child(Child(*copy, 2), 0).IsA(), "QORVizMonoWireRep");
    unsigned index = 0;
    EXPECT_TRUE(Child<QORVizUV3DRep>(*copy, 0).GetIndex(11, index) == S_OK && index == 4);
  }

  // What a forger makes a reader accept can be drawn, picked and converted.
  const std::string file = directory.Read("bodies");
  // A fixed seed, so that a failing round comes back in the next run.
  std::minstd_rand random(5);
  int accepted = 0;
  for (int round = 0; round < 300; ++round) {
    // Starts from the intact file each time and flips a single bit of the main stream: a random
    // byte is combined with one of the values 1 to 128. Damage therefore doesn't add up over the
    // rounds.
    directory.Write("bodies", Forge(file, [&](const std::string& name, std::string& bytes) {
                      if (name == "SceneGraph/MainDataStream")
                        bytes[random() % bytes.size()] ^= static_cast<char>(1 << random() % 8);
                    }));
    if (const Root root{QORReadUV(path.c_str())})
      ++accepted, Draw(*root), CountHits(*root, 100, 75, 70), Save(*root);
  }
  // Had the reader accepted nothing, or refused nothing, the loop would have tried only one of the
  // two outcomes.
  EXPECT_TRUE(accepted > 0 && accepted < 300);
  // The quality isn't tied to this scene, so later tests would otherwise draw with 0.2.
  QORVizSetUVQuality(4);
}

TEST(BodiesInFiles, AShapeWithoutMeasuresDoesntSpoilAFileOfUVGeometry) {
  const TemporaryDirectory directory;
  const std::string path = directory.Path("wire");
  const float corners[] = {-1, 0, 0, 0, 0, 0, 1, 0, 0}, radius = 123.25f;
  // The circle gets its infinite radius in two ways. First the writer meets it and reports it
  // once. Then a finite radius is written without a report, and its bytes are replaced in the
  // file, so the reader meets it.
  for (const bool isOlder : {false, true}) {
    auto* const line = new QORVizUV3DCanonicalLine(corners, 3, QORLineOpen, QORCopyPoints, 0);
    line->SetGeometry(Held<QORUVGeometry>(new QORUVCircle({}, {0, 0, 1}, isOlder ? radius : INFINITY)).get());
    QORVizMonoWireRep* const wire = QORVizMonoWireRep::CreateRep();
    wire->SetWireEdge(line, LineLook(0xFFFFFFFF));
    const Root scene(MakeBag(QOR4x4Matrix(), wire));
    ReportCapture reports;
    ASSERT_EQ(QORWriteUV(path.c_str(), scene.get(), 0.1f, 0), S_OK);
    EXPECT_EQ(reports.Texts().size(), isOlder ? 0u : 1u);
    if (isOlder) {
      int count = 0;
      directory.Write("wire", Forge(directory.Read("wire"), [&](const std::string&, std::string& bytes) {
                        const std::string_view known(reinterpret_cast<const char*>(&radius), sizeof radius);
                        const size_t place = bytes.find(known);
                        // Streams without the radius stay as they are. The count of 1 below
                        // ensures that it was replaced in exactly one stream.
                        if (place == bytes.npos) return;
                        const float none = INFINITY;
                        std::memcpy(bytes.data() + place, &none, sizeof none);
                        ++count;
                      }));
      ASSERT_EQ(count, 1);
    }
    const Root copy(QORReadUV(path.c_str()));
    ASSERT_TRUE(copy);
    const float* points;
    unsigned count = 0, type;
    Child<QORVizMonoWireRep>(*copy, 0).GetWireEdge()->GetReadOnly(&points, &count, &type);
    // The line keeps its three points even though its circle is of no use.
    EXPECT_EQ(count, 3u);
  }
}

}  // namespace
