/*
 * Saves scenes as QMV or UVR files, loads them and compares the two trees by bytes, drawings,
 * bounds or pointers. Save turns a rep into a string, and Load turns that into a status and a
 * root, whose reference a Root then takes over; Child walks down to a rep by its index. Comparing
 * pointers inside a loaded tree shows whether objects that were shared before are still shared.
 * Other tests go through scene graphs and files in a temporary directory, or read with several
 * threads.
 */
#include <cmath>
#include <cstdlib>
#include <gtest/gtest.h>

#include "FileScene.h"
#include "System/QORHolder.h"
#include "System/QORUuid.h"
#include "base/QORVizBaseCodeExtensionID.h"
#include "builders/VisSolids.h"
#include "composites/QORCompStreamOptionsForRep.h"
#include "format/QORDescribeQmv.h"
#include "format/QORProtocolDmuStream.h"
#include "format/QORQmvHeader.h"
#include "geometry/QOR4x4Matrix.h"
#include "materials/QORDecalProjector.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORGroupOfFacesWithMaterials.h"
#include "materials/QORMaterialApplication.h"
#include "materials/VisMaterialApplication.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORVizUVRStreamOptions.h"
#include "mesh/QORVizVertexBuffer.h"
#include "mesh/QORVizVertexBufferRep.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DVolumeGP.h"
#include "reps/QOR3DBagRepWithToleranceScale.h"
#include "reps/QOR3DCustomRep.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/QOR3DLodBagRep.h"
#include "reps/QOR3DPLMBagRep.h"
#include "scenegraph/QORSGVisuData.h"
#include "scenegraph/QORSceneGraph.h"
#include "scenegraph/QORSceneGraphImpl.h"
#include "stream/QORSGPlayRepData.h"
#include "stream/QORStreamer.h"
#include "support/Held.h"
#include "support/Stage.h"
#include "support/TemporaryDirectory.h"
#include "surfacic/QORSurfacicRep.h"
#include "textures/QORTexturePixelImage.h"
#include "twod/QOR2DTo3DRep.h"

// Written again, the scene gives the same bytes: all that files hold came back, sharing included.
TEST(QmvFiles, BringScenesBackInAllVersions) {
  const FileScene scene;
  // 1101410 has to come last: its turn empties the filters of the scene that all turns share, and
  // files saved after that would lack them.
  for (const int target : {0, 210042400, 210041800, 210021300, 2100180, 2100000, 1102110, 1101860, 1101410}) {
    SCOPED_TRACE(target);
    const std::string file = Save(*scene.root, target);
    ASSERT_FALSE(file.empty());
    const qmvFileStatus read = Load(file);
    ASSERT_EQ(read.status, 0);
    const Root root(read.root);
    // Older ones leave out materials, and with them reasons to share others.
    if (target == 0 || target >= 210041800) {
      EXPECT_TRUE(Save(*root, target) == file);
    }
    // The oldest has no filters.
    for (int i = 0; target == 1101410 && i < 2; ++i)
      Child<QOR3DFilterBagRep>(Child(*scene.root, FileScene::Clipped), i).EmptyFilters();
    EXPECT_TRUE(Draw(*root) == Draw(*scene.root));
  }
}

TEST(QmvFiles, BoundsStayTheSameAfterAnEdit) {
  constexpr int Side = 8;
  const Root root(QOR3DBagRep::CreateRep());
  for (int z = 0; z < Side; ++z) {
    QOR3DBagRep* const floor = QOR3DLodBagRep::CreateRep();
    for (int y = 0; y < Side; ++y) {
      QOR3DBagRep* const row = QOR3DBagRep::CreateRep();
      for (int x = 0; x < Side; ++x) row->AddChild(MakeSquare(x, y, z, 0.3f, 0xFF0000FF));
      row->AddChild(CreateVis3DTube({0, 9, 0}, {0, 9, 1}, 0.3, 0.2, 0.01));
      row->AddChild(CreateVis3DCylinder({0, -9, 0}, {0, -9, 1}, 0.3, 0.01));
      floor->AddChild(row);
    }
    static_cast<QOR3DBagRep&>(*root).AddChild(floor);
  }
  const auto getRadius = [](const Root& root) {
    return static_cast<QOR3DBagRep&>(*root).GetBoundingElement().GetRadius();
  };
  const Root read(Load(Save(*root)).root);
  ASSERT_TRUE(read);
  EXPECT_EQ(getRadius(read), getRadius(root));
  // A row two levels down is marked as changed, so the bounds above it have to be found again. The
  // new radius has to be exactly equal, not merely near.
  Child(Child(*read, 0), 0).SetInvalid();
  EXPECT_EQ(getRadius(read), getRadius(root));
}

TEST(QmvFiles, BoundsOfWhatIsShownComeBack) {
  const Root root(QOR3DPLMBagRep::CreateRep());
  for (const int y : {0, 1, 2, 9}) {
    QOR3DBagRep* const row = QOR3DPLMBagRep::CreateRep();
    for (int x = 0; x < 5; ++x) row->AddChild(MakeSquare(x, y, 0, 0.3f, 0xFF0000FF));
    static_cast<QOR3DBagRep&>(*root).AddChild(row);
  }
  // Hides the row at y = 9, the fourth child, and also a square inside it, which is then hidden on
  // two levels.
  for (QORRep* const rep : {&Child(*root, 3), &Child(Child(*root, 3), 0)}) rep->SetShowMode(1, 0);
  const Root read(Load(Save(*root)).root);
  ASSERT_TRUE(read);
  const auto getBounds = [](const Root& root, QORContent content) {
    return static_cast<QOR3DBagRep&>(*root).GetBoundsOf(content);
  };
  EXPECT_EQ(getBounds(read, QORContent::Shown), getBounds(root, QORContent::Shown));
  // Hidden reps still count for the whole: rows from y = 0 to 9 need a radius of at least 4.5,
  // while the shown squares have their centres within 2.3 of the middle.
  EXPECT_GT(getBounds(read, QORContent::Whole).GetRadius(), 4);
}

TEST(QmvFiles, BagsWithLevelsHaveTheirBoxes) {
  const Root root(QOR3DBagRep::CreateRep());
  QOR3DLodBagRep* const tower = QOR3DLodBagRep::CreateRep();
  tower->AddLodRep(MakeSquare(0, 0, 0, 0.5f, 0xFF0000FF), 1);
  for (const int z : {0, 6}) tower->AddChild(MakeSquare(0, 0, z, 0.5f, 0xFF0000FF));
  static_cast<QOR3DBagRep&>(*root).AddChild(tower);
  const Root read(Load(Save(*root)).root);
  ASSERT_TRUE(read);
  QORMathPoint min, max;
  static_cast<QOR3DRep&>(Child(*read, 0)).GetBoundingElement().GetBox(min, max);
  // A box made from the bounding sphere would be as wide in x as in z, over 6. Staying below 2
  // shows that the box itself came back.
  EXPECT_LT(max.x - min.x, 2);
  EXPECT_GT(max.z - min.z, 6);
}

TEST(QmvFiles, BoundsOfHiddenBagsHoldTheirLevels) {
  const Root root(QOR3DBagRep::CreateRep());
  QOR3DLodBagRep* const bag = QOR3DLodBagRep::CreateRep();
  // The level is three times as large as the child, so bounds that left it out would be too small.
  bag->AddLodRep(MakeSquare(0, 0, 0, 3, 0xFF0000FF), 1);
  bag->AddChild(MakeSquare(0, 0, 0, 1, 0xFF0000FF));
  static_cast<QOR3DBagRep&>(*root).AddChild(bag);
  for (QORRep* const rep : {&Child(*bag, 0), static_cast<QORRep*>(bag)}) rep->SetShowMode(1, 0);
  const Root read(Load(Save(*root)).root);
  ASSERT_TRUE(read);
  const auto getRadius = [](const Root& root) {
    return static_cast<QOR3DRep&>(Child(*root, 0)).GetBoundingElement().GetRadius();
  };
  EXPECT_EQ(getRadius(read), getRadius(root));
}

TEST(QmvFiles, BoundsHoldNothingThatFilesLeaveOut) {
  const Root root(QOR3DPLMBagRep::CreateRep());
  QOR3DFilterBagRep* const part = QOR3DFilterBagRep::CreateRep();
  part->AddChild(MakeSquare(0, 0, 0, 0.3f, 0xFF0000FF));
  static_cast<QOR3DBagRep&>(*root).AddChild(part);
  const auto getBounds = [](const Root& root) {
    return static_cast<QOR3DBagRep&>(*root).GetBoundingElement();
  };
  // Taken before anything is added that the file leaves out; both cases below have to come back to
  // it.
  const QOR3DBoundingSphere plain = getBounds(root);
  const Held<QORDecalProjector> projector(new QORDecalProjector);
  projector->SetMatrix(QOR4x4Matrix(QORMathVectorf(5, 0, 0)));
  const QORMaterialApplication decal(Held<QORGraphicMaterial>(new QORGraphicMaterial).get(), 1, 0);
  decal.GetVisuImpl()->SetDecalProjector(projector.get(), true, true);
  part->AddMaterialApplication(decal);
  // First makes sure that the addition changed the bounds in memory, as otherwise the equality
  // after loading would prove nothing.
  const auto expectPlain = [&] {
    ASSERT_NE(getBounds(root), plain);
    const Root read(Load(Save(*root)).root);
    ASSERT_TRUE(read);
    EXPECT_EQ(getBounds(read), plain);
  };
  expectPlain();
  // Takes the decal away again, so that in the second case the square at x = 5 alone widens the
  // bounds.
  part->RemoveAllMaterialApplication();
  QOR3DRep* const leftOut = MakeSquare(5, 0, 0, 0.3f, 0xFF0000FF);
  QORCompositeTPtr<QORCompStreamOptionsForRep> options;
  ASSERT_EQ(GetStreamOptionsForRepFromRep(leftOut, options, true), S_OK);
  // With this the square takes part in the bounds in memory but does not get into the file.
  options->SetAllowStreamingInQMV(false);
  part->AddChild(leftOut);
  expectPlain();
}

TEST(QmvFiles, KeepClassesAndWhatIsShared) {
  const FileScene scene;
  const qmvFileStatus read = Load(Save(*scene.root));
  ASSERT_EQ(read.status, 0);
  const Root root(read.root);
  ASSERT_EQ(root->GetChildren()->Size(), scene.root->GetChildren()->Size());
  EXPECT_EQ(root->GetRefCount(), 1u);

  QOR3DBagRep& wrapped = Child<QOR3DBagRep>(*root, FileScene::Wrapped);
  QORUuid uuid;
  EXPECT_EQ(wrapped.GetUuid(uuid), S_OK);
  EXPECT_EQ(uuid, QORUuid("00112233-4455-6677-8899-aabbccddeeff"));
  EXPECT_TRUE(wrapped.GetMatrix()->IsEqualTo(QOR4x4Matrix(QORMathVectorf(0.3f, 0.4f, 0.5f))));
  EXPECT_TRUE(wrapped.GetRepGAS().GetHighlightMode());

  QOR3DCustomRep& part = Child<QOR3DCustomRep>(Child(*root, FileScene::Part), 0);
  // Two bags held one part. Equal addresses and two parents show that it was not copied for each
  // bag.
  EXPECT_EQ(&part, &Child(Child(*root, FileScene::PartAgain), 0));
  EXPECT_EQ(part.GetNbParents(), 2);
  EXPECT_EQ(part.GetLayerNumber(), 7);
  EXPECT_EQ(part.GetDIZId(), 1234u);
  auto* const face = static_cast<QOR3DFaceGP*>(part.GetGP(0));
  auto* const other = static_cast<QOR3DFaceGP*>(part.GetGP(1));
  EXPECT_EQ(face->GetVertexBuffer(), other->GetVertexBuffer());
  QOR3DBoundingGP *first, *second;
  // The edge names its faces by pointer; they have to be the two faces just found in this part,
  // not doubles of them.
  static_cast<QOR3DEdgeGP*>(part.GetGP(2))->GetBoundingGPs(&first, &second);
  EXPECT_TRUE(first == face && second == other);

  QOR3DCustomRep& primitives = Child<QOR3DCustomRep>(*root, FileScene::Primitives);
  QOR3DCustomRep& same = Child<QOR3DCustomRep>(*root, FileScene::SamePrimitives);
  // Sharing reaches across reps and within one: the seventh primitive of the first rep is here
  // both the second and the third.
  EXPECT_TRUE(same.GetGP(0) == primitives.GetGP(0) && same.GetGP(1) == primitives.GetGP(6));
  EXPECT_EQ(same.GetGP(1), same.GetGP(2));

  float scale;
  Child<QOR3DBagRepWithToleranceScale>(*root, FileScene::Scaled).GetToleranceScale(scale);
  EXPECT_EQ(scale, 0.25f);
  EXPECT_EQ(Child<QOR2DTo3DRep>(*root, FileScene::Sheet).GetStaticMode(), 2);
  EXPECT_TRUE(Child(*root, FileScene::Plain).IsHidden());

  auto& body = Child<QORVizVertexBufferRep>(Child(*root, FileScene::Body), 0);
  EXPECT_EQ(body.GetVertexBuffer(),
            Child<QORVizVertexBufferRep>(*root, FileScene::BodyAgain).GetVertexBuffer());
  EXPECT_TRUE(body.GetNbSets() == 3 && body.NumberOfLODs() == 1);
  EXPECT_TRUE(body.GetSag() == 0.25f && body.LODSag(0) == 0.5f);
}

TEST(QmvFiles, KeepTheListsOfSurfacicReps) {
  const FileScene scene;
  const Root root(Load(Save(Child(*scene.root, FileScene::Surfacic))).root);
  // static_cast checks nothing, so the exact class is settled first. The rep was saved alone and
  // is thus the root itself.
  ASSERT_TRUE(root && root->GetMetaObject() == QORSurfacicRep::MetaObject());
  auto& rep = static_cast<QORSurfacicRep&>(*root);
  ASSERT_TRUE(rep.GeomNumberOfFaces() == 2 && rep.GeomNumberOfEdges() == 1 && rep.GeomNumberOfIsos() == 1);
  EXPECT_EQ(rep.GeomFace(0)->GetVertexBuffer(), rep.GeomFace(1)->GetVertexBuffer());
  QOR3DBoundingGP *first, *second;
  rep.GeomEdge(0)->GetBoundingGPs(&first, &second);
  EXPECT_TRUE(first == rep.GeomFace(0) && second == rep.GeomFace(1));
  QORGraphicAttributeSet look;
  EXPECT_TRUE(rep.GetGeomFaceAttribut(0, look) == S_OK && look.GetSecondWord() == 0x112233FF);
  EXPECT_TRUE(rep.GetGeomFaceAttribut(1, look) == S_OK && look.GetType() == QORTypeSkin);
  QORGraphicMaterial* material = nullptr;
  EXPECT_EQ(rep.GetGeomFaceMaterial(1, material), S_OK);
  EXPECT_STREQ(rep.GeomElt(QOROtherElement, 0)->IsA(), "QOR3DCylinderGP");
  EXPECT_STREQ(rep.GeomElt(QOROtherElement, 1)->IsA(), "QOR3DCurvedPipeGP");
  EXPECT_EQ(rep.GetVertexBuffer(), rep.GeomFace(0)->GetVertexBuffer());
  EXPECT_TRUE(rep.GeomSag() == 0.25f && rep.LODSag(0) == 1000 && rep.GetNumberOfGroups() == 1);

  // A volume finds its faces again.
  static_cast<QOR3DVolumeGP*>(rep.GeomElt(QORVolumeElement, 0))->AppendFace(rep.GeomFace(1));
  // Saves the loaded tree after the change above, so this also tests a face added to a volume that
  // came from a file itself.
  const Root again(Load(Save(rep)).root);
  ASSERT_TRUE(again);
  const auto& body = static_cast<QORSurfacicRep&>(*again);
  // Comparing with the face of the same tree shows that the list holds a pointer to it and not a
  // copy.
  const auto* const read = QORSysDynamicCast<QOR3DVolumeGP>(body.GeomElt(QORVolumeElement, 0));
  EXPECT_TRUE(read && read->GetFaceList()[0] == body.GeomFace(1));

  const Root wires(Load(Save(Child(Child(*scene.root, FileScene::Others), 2))).root);
  EXPECT_STREQ(wires->IsA(), "QOR3DSemanticBagRep");
  EXPECT_STREQ(Child(*wires, 0).IsA(), "QORMonoWireRep");
  EXPECT_STREQ(Child(*wires, 1).IsA(), "QOR3DVoxelVolumeRep");
}

TEST(QmvFiles, KeepMaterialsAndTheirPictures) {
  const FileScene scene;
  // 2100180 stands for files that keep materials but no groups of faces, so its turn ends before
  // the checks of those.
  for (const int target : {0, 210041800, 2100180}) {
    SCOPED_TRACE(target);
    const Root root(Load(Save(*scene.root, target)).root);
    ASSERT_TRUE(root);
    auto& rep = Child<QORVizVertexBufferRep>(Child(*root, FileScene::Painted), 0);
    QORVizPrimitiveSet& faces = *rep.GetSet(QORVizFace);
    QORGraphicMaterial* const red = rep.GetGraphicMaterial();
    ASSERT_TRUE(red);
    EXPECT_EQ(red->GetCoefficient(QORTransparency), 0.25f);
    EXPECT_EQ(rep.GetMaterialInheritance(), 2);
    EXPECT_EQ(faces.GetGraphicMaterial(0), red);
    EXPECT_EQ(static_cast<QORViz3DFace*>(faces.GetPrimitive(1))->GetVertexBuffer()->GetNumberOfVertices(),
              4u);
    ASSERT_EQ(faces.GetNumberOfGroups(), target == 2100180 ? 0u : 1u);
    if (target == 2100180) continue;

    EXPECT_EQ(rep.GetTopMaterialLayer(), 5u);
    const QORMaterialApplication& below = *rep.GetListOfMaterialApplication()[0];
    const QORGroupOfFacesWithMaterials& group = *faces.GetGroupOfFacesWithMaterials(0);
    EXPECT_TRUE(group.GetName() == "top" && group.GetListOfFaces().Locate(1) == 1 && below.GetLayer() == 7);
    EXPECT_EQ(group.GetMaterialApplication()->GetGraphicMaterial(), below.GetGraphicMaterial());
    EXPECT_TRUE(below.GetGraphicMaterial()->GetTextureImage());
  }
}

TEST(QmvFiles, ShareThePicturesOfOneName) {
  const Root square(MakeSquare(0, 0, 0, 1, 0xFF0000FF));
  const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
  const Held<QORTexturePixelImage> image(new QORTexturePixelImage(8, 8, RGB));
  image->SetPathName("wood.png");
  material->SetTextureImage(image.get());
  square->SetGraphicMaterial(material.get());
  // One file with the default target and one for version 1101860, read in turn below: even entries
  // take the first, odd ones the second. The strings have to outlive the reading, as the buffers
  // are pointers into them.
  const std::string files[] = {Save(*square), Save(*square, 1101860)};
  std::vector<const char*> buffers;
  std::vector<int> sizes;
  for (int i = 0; i < 8; ++i) {
    buffers.push_back(files[i % 2].data());
    sizes.push_back(static_cast<int>(files[i % 2].size()));
  }
  // The array comes back as one block for free, while the roots in it each carry a reference of
  // their own, which Root takes over.
  qmvFileStatus* const read =
      QORReadQmvFilesMT(buffers.data(), sizes.data(), 8, 0, 8, 6, QORQMVCompoundStorage);
  QORTexturePixelImage* const listed = QORTexturePixelImage::GetImageFromList("wood.png");
  for (int i = 0; i < 8; ++i) {
    const Root root(read[i].root);
    // listed is tested as well, because two missing pictures would also compare as equal.
    EXPECT_TRUE(root && listed && root->GetGraphicMaterial()->GetTextureImage() == listed);
  }
  std::free(read);
  QORTexturePixelImage::RemoveList(listed);
}

TEST(QmvFiles, LeaveMaterialsOutsideOnRequest) {
  const TemporaryDirectory directory;
  const QORUnicodeString path(directory.Path("scene"));
  const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
  const Held<QORSGVisuData> outside(new QORSGVisuData);
  // Held keeps the old root alive after loading replaces it. Otherwise its memory could be used
  // again and the new root might get the same address, which would upset the comparison at the
  // end.
  const Held<QORRep> square(MakeSquare(0, 0, 0, 1, 0xFF0000FF));
  square->SetGraphicMaterial(material.get());
  QORSceneGraph graph;
  graph.AttachTo(square.get());
  // Attached before saving and still in place when loading: saving puts the material in here, and
  // loading brings back that very object instead of a new one.
  graph.GetImpl()->SetSGExtendedData(outside.get());
  ASSERT_EQ(graph.SaveToQMV(path), S_OK);
  EXPECT_EQ(outside->GetNumberOfMaterials(), 1);
  ASSERT_EQ(graph.LoadFromQMV(path), S_OK);
  EXPECT_TRUE(graph.GetRootRep() != square.get() &&
              graph.GetRootRep()->GetGraphicMaterial() == material.get());
}

// An empty bag keeps the place of a rep.
TEST(QmvFiles, DoWithoutWhatTheSettingsSay) {
  const TemporaryDirectory directory;
  const QORUnicodeString path(directory.Path("scene"));
  const FileScene scene;
  using Setting = QORQMVSetting;
  Setting settings(Setting::No3DCustomReps | Setting::NoLODs | Setting::NoIsoparametrics |
                   Setting::NoMaterials);
  QORVizUVRStreamOptions written, read;
  written.SetQMVSettings(&settings);
  written.SetQMVTargetVersion(QORDescribeQmv::NewestVersion);
  ASSERT_EQ(QORWriteUVR(path, written, scene.root.get()), S_OK);
  QORRep* rep;
  ASSERT_EQ(QORReadUVR(path, read, rep), S_OK);
  const Root root(rep);
  EXPECT_STREQ(Child(*root, FileScene::Primitives).IsA(), "QOR3DBagRep");
  auto& painted = Child<QORVizVertexBufferRep>(Child(*root, FileScene::Painted), 0);
  // Wire edges have no flag in these settings and show that the isoparametrics alone were dropped.
  EXPECT_TRUE(painted.NumberOfLODs() == 0 && !painted.GetSet(QORVizIsopar) && painted.GetSet(QORVizWireEdge));
  EXPECT_TRUE(!painted.GetGraphicMaterial() && !painted.GetSet(QORVizFace)->WithGraphicMaterial());

  directory.Write("scene", Save(*scene.root));
  // Save gives bare QMV data, which this reader refuses. rep still points at the root read before,
  // so the test for null shows that a failure clears it.
  EXPECT_TRUE(QORReadUVR(path, read, rep) == E_FAIL && !rep) << "without envelope";
}

// How an application stores bags, of which it knows all but the colour.
struct ColorOfBag : QORProtocolUVRStream {
  const char* GetExtendedClass() const override { return QOR3DBagRep::ClassName(); }
  // Writes 42 whatever the colour of the bag, so that a 42 after loading tells this form from the
  // usual one.
  void Stream(QORStreamer& streamer) override { streamer.WriteUChar(42); }
  void UnStream(QORStreamer& streamer, void** object) const override {
    unsigned char color;
    streamer.ReadUChar(color);
    QORRep* const bag = QOR3DBagRep::CreateRep();
    bag->SetColor(color);
    *object = bag;
  }
};

TEST(QmvFiles, UVRFilesMayHaveFormsOfTheirOwn) {
  const QORVizBaseCodeExtensionID registration("ColorOfBag", "QOR3DBagRep", QORProtocolUVRStream::Protocol,
                                               []() -> QORVizBaseCodeExtension* { return new ColorOfBag; });
  const TemporaryDirectory directory;
  const QORUnicodeString path(directory.Path("bag"));
  const Root bag(QOR3DBagRep::CreateRep());
  bag->SetColor(7);
  QORVizUVRStreamOptions options;
  QORRep* rep;
  ASSERT_TRUE(QORWriteUVR(path, options, bag.get()) == S_OK && QORReadUVR(path, options, rep) == S_OK);
  // The bag was given 7. UVR brings 42, so the form above was used; QMV brings 7, because it takes
  // no notice of the registration.
  EXPECT_EQ(Root(rep)->GetRepGAS().GetColor(), 42u);
  EXPECT_EQ(Root(Load(Save(*bag)).root)->GetRepGAS().GetColor(), 7u);
}

// With primitives, vertices and materials that many reps share, which have to be read before those.
TEST(QmvFiles, SeveralThreadsReadTheSameScene) {
  const Root scene(QOR3DBagRep::CreateRep());
  QORGraphicPrimitive* shared = nullptr;
  const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
  // Offsets into the coordinates rather than vertex numbers: vertices 0, 1 and 2 times three.
  const int triangle[] = {0, 3, 6};
  for (int i = 0; i < 300; ++i) {
    QOR3DCustomRep* const ball = MakeBall(0, 0, 0, 1 + 0.01f * static_cast<float>(i), 0x80A0C0FF);
    // Balls 7, 107 and 207 give the primitive that those after them share; balls 0 to 6 come
    // before any and stay as they are. Ball 9, for example, takes the primitive itself, while ball
    // 8 takes only its vertices, along with the common material.
    if (i % 100 == 7) {
      shared = ball->GetGP(0);
    } else if (shared && i % 3 == 0) {
      // AddGP takes over a reference, as with the new face below, so a primitive that is used once
      // more needs one more.
      shared->AddRef();
      ball->AddGP(shared, FaceLook(0xFF0000FF));
    } else if (shared) {
      // The new face uses the buffer of a face in another rep, so vertices are shared without
      // sharing the primitive.
      QORVizVertexBuffer* const buffer = static_cast<QOR3DFaceGP*>(shared)->GetVertexBuffer();
      ball->AddGP(new QOR3DFaceGP(buffer, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr),
                  FaceLook(0xFF));
      ball->SetGraphicMaterial(material.get());
    }
    scene->AddChild(*MakeBag(QOR4x4Matrix(QORMathVectorf(static_cast<float>(i), 0, 0)), ball));
  }
  const std::string file = Save(*scene);
  // One thread gives the plain case. Eight are tried three times, because the order in which
  // threads meet shared records can differ from run to run.
  for (const int threads : {1, 8, 8, 8}) {
    const qmvFileStatus read = Load(file, threads);
    ASSERT_EQ(read.status, 0);
    EXPECT_TRUE(Save(*Root(read.root)) == file);
  }

  const FileScene other;
  // Each of the threads meets all classes.
  const Root many(QOR3DBagRep::CreateRep());
  // release gives up the reference to the bag that takes the scene in. Each round builds a scene
  // of its own, so there are 60 separate trees.
  for (int i = 0; i < 60; ++i) many->AddChild(*FileScene().root.release());
  const std::string mixed = Save(*many);
  EXPECT_TRUE(Save(*Root(Load(mixed, 4).root)) == mixed);

  const std::string small = Save(*other.root);
  // The third entry is no scene, only seven characters. It has to fail with status 2 without
  // harming its neighbours, and the last check in the loop allows for its missing root.
  const char* const files[] = {file.data(), small.data(), "no file", small.data()};
  const int sizes[] = {static_cast<int>(file.size()), static_cast<int>(small.size()), 7,
                       static_cast<int>(small.size())};
  qmvFileStatus* const read = QORReadQmvFilesMT(files, sizes, 4, 0, 4, 6, QORQMVCompoundStorage);
  for (int i = 0; i < 4; ++i) {
    EXPECT_EQ(read[i].status, i == 2 ? 2 : 0);
    const Root root(read[i].root);
    EXPECT_TRUE(!root || Save(*root) == (i == 0 ? file : small));
  }
  std::free(read);
}

// Records are spread over several streams, and refer to each other across them.
TEST(QmvFiles, LargeScenesFillSeveralStreams) {
  constexpr int pointCount = 1500000, lineCount = 3;
  // 1500000 points of three floats are 18000000 bytes for each line, so the three lines hold
  // 54000000 bytes.
  const std::vector<float> points(3 * pointCount, 0.5f);
  const Root scene(QOR3DBagRep::CreateRep());
  QOR3DCustomRep* const part = MakeSquare(0, 0, 0, 1, 0xFFFFFFFF);
  for (int i = 0; i < lineCount; ++i) {
    scene->AddChild(*MakeBag(QOR4x4Matrix(), part));
    scene->AddChild(*MakeRep(new QOR3DLineGP(points.data(), pointCount, 0, 1), LineLook(0xFFFFFFFF)));
  }
  const qmvFileStatus read = Load(Save(*scene), 4);
  ASSERT_EQ(read.status, 0);
  const Root root(read.root);
  // Bags and lines alternate, which puts the last bag at 2 * 3 - 2 = 4 and the last line at 5. The
  // part in the first and in the last bag has to be one object, even with the large lines between
  // them.
  EXPECT_EQ(&Child(Child(*root, 0), 0), &Child(Child(*root, 2 * lineCount - 2), 0));
  const float* readPoints;
  int count, kind;
  const auto* const line =
      static_cast<QOR3DLineGP*>(Child<QOR3DCustomRep>(*root, 2 * lineCount - 1).GetGP(0));
  line->GetReadOnly(&readPoints, &count, &kind);
  EXPECT_TRUE(count == pointCount && readPoints[3 * pointCount - 1] == 0.5f);
}

TEST(QmvFiles, FailedSavesKeepTheFormerFile) {
  const TemporaryDirectory directory;
  const std::string path = directory.Path("scene"), missing = directory.Path("missing/scene");
  const FileScene scene;
  QORQMVSetting settings;
  const auto save = [&](QORRep* root, int target, const std::string& file) {
    return QmvWriteMain(root, QORQMVCompoundStorage, target, file.c_str(), settings, nullptr, nullptr,
                        nullptr);
  };
  ASSERT_EQ(save(scene.root.get(), 0, path), 0);
  // The bytes of the good save. Three of the failures below aim at the same path, so comparing at
  // the end shows that none of them touched it.
  const std::string former = directory.Read("scene");
  EXPECT_EQ(save(nullptr, 0, path), 5);
  EXPECT_EQ(save(scene.root.get(), 1100000, path), 3);
  EXPECT_EQ(save(scene.root.get(), 0, missing), 1);
  // Deeper than any reader goes.
  QOR3DBagRep* deep = QOR3DBagRep::CreateRep();
  for (int i = 0; i < 1000; ++i) deep = MakeBag(QOR4x4Matrix(), deep);
  // Root takes over the outermost bag just for this call and then frees the whole chain.
  EXPECT_EQ(save(Root(deep).get(), 0, path), 6);
  EXPECT_EQ(directory.Read("scene"), former);

  EXPECT_EQ(Load("").status, 2);
  EXPECT_EQ(QORReadQmv(missing.c_str(), 0, QORQMVCompoundStorage), nullptr);
  const Root root(QORReadQmv(path.c_str(), 0, QORQMVCompoundStorage));
  EXPECT_TRUE(root && Save(*root) == Save(*scene.root));
}

TEST(QmvFiles, BelongToSceneGraphs) {
  const TemporaryDirectory directory;
  const QORUnicodeString path(directory.Path("scene"));
  QORSceneGraph graph;
  // Saving without a root counts as success but makes no file, which is why loading from the path
  // fails next.
  EXPECT_EQ(graph.SaveToQMV(path), S_OK) << "nothing to save";
  EXPECT_EQ(graph.LoadFromQMV(path), E_FAIL);
  QOR3DBagRep* const first = MakeBag(QOR4x4Matrix(), MakeSquare(0, 0, 0, 1, 0xFF0000FF));
  graph.AttachTo(first);
  // The graph holds a reference of its own, so first stays valid without the one from its creation
  // for as long as it is the root.
  first->Release();
  ASSERT_EQ(graph.SaveToQMV(path), S_OK);

  directory.Write("damaged", "?");
  EXPECT_EQ(graph.LoadFromQMV(QORUnicodeString(directory.Path("damaged"))), E_FAIL);
  EXPECT_EQ(graph.GetRootRep(), first);
  ASSERT_EQ(graph.LoadFromQMV(path), S_OK);
  ASSERT_TRUE(graph.GetRootRep() && graph.GetRootRep() != first);
  EXPECT_EQ(graph.GetRootRep()->GetRefCount(), 1u);
  EXPECT_EQ(graph.GetRootRep()->GetChildren()->Size(), 1);
}

TEST(QmvFiles, HeadersTellHowTheyWereMade) {
  const Root scene(QOR3DBagRep::CreateRep());
  for (const int target : {0, 210042300}) {
    QORQmvHeader header, *read = nullptr;
    header.Set3DSagInformations(1, 0.2, 0.5);
    header.SetTimeStamp(1234);
    header.GetData().AddString("Größe", nullptr);
    QORQMVSetting settings;
    char* file;
    unsigned size;
    // This form of the call returns the file in memory: file and size are set by it, and the
    // memory is given back with free.
    ASSERT_EQ(QmvWriteMain(scene.get(), QORQMVCompoundStorage, target, file, size, settings, nullptr, &header,
                           nullptr),
              0);
    const Root root(
        QmvReadMain(QORQMVCompoundStorage, 6, nullptr, file, size, nullptr, &read, 0, nullptr).root);
    std::free(file);
    ASSERT_TRUE(read);
    int mode;
    double sag, curves;
    read->Get3DSagInformations(mode, sag, curves);
    // Exact equality needs the values to be kept as doubles; 0.2 would change if it went through a
    // float.
    EXPECT_TRUE(mode == 1 && sag == 0.2 && curves == 0.5);
    EXPECT_EQ(read->GetTimeStamp(), 1234);
    QORUnicodeString text;
    EXPECT_EQ(read->GetData().GetString(0, text), S_OK);
    EXPECT_EQ(text, QORUnicodeString("Größe"));
    // The reader makes the header and the caller deletes it. It was used after file was freed, so
    // it must not point into that memory.
    delete read;
  }
}

// They keep all but the precision.
TEST(QmvFiles, SingleRepsCanBePacked) {
  const TemporaryDirectory directory;
  const QORUnicodeString path(directory.Path("part"));
  for (const auto option : {QORSGPlayRepData::QuantisedBounds, QORSGPlayRepData::NoBounds}) {
    QORSGPlayRepData* const data = new QORSGPlayRepData;
    data->SetOption(option, true);
    const Root ball(MakeBall(1, 2, 3, 0.5f, 0xFF0000FF));
    QORQMVSetting settings;
    ASSERT_EQ(QORSGPlayRepHelper::SaveToQMV(ball.get(), path, settings, nullptr, data,
                                            QORDescribeQmv::NewestVersion),
              S_OK);
    EXPECT_EQ(ball->GetRefCount(), 1u);
    data->Release();

    QORSceneGraph graph;
    ASSERT_EQ(graph.LoadFromQMV(path), S_OK);
    ASSERT_TRUE(graph.GetImpl()->GetSGExtendedData());
    EXPECT_TRUE(graph.GetImpl()->GetSGExtendedData()->SafeCastToQORSGPlayRepData()->IsActivated(option));
    const auto* const face = static_cast<QOR3DFaceGP*>(graph.GetRootRep()->GetGeomElement(0));
    const float center[] = {1, 2, 3};
    for (int axis = 0; axis < 3; ++axis) {
      EXPECT_NEAR(face->GetBoxCenter()[axis], center[axis], 1e-3);
      EXPECT_NEAR(face->GetBoxDimensions()[axis], option == QORSGPlayRepData::NoBounds ? 1 : 0.5, 2e-2);
    }
    // Half the diagonal of a box that reaches 0.5 each way is sqrt(3 * 0.25) = sqrt(0.75), about
    // 0.87, more than the 0.5 of the ball.
    EXPECT_NEAR(face->GetSphereRadius(), std::sqrt(0.75), 2e-2) << "around the box";
  }
}

TEST(QmvFiles, PackedVerticesLieInTheBoxOfTheirRep) {
  const TemporaryDirectory directory;
  const QORUnicodeString path(directory.Path("part"));
  const FileScene scene;
  auto& body = Child<QORVizVertexBufferRep>(*scene.root, FileScene::BodyAgain);
  const Held<QORSGPlayRepData> data(new QORSGPlayRepData);
  data->SetOption(QORSGPlayRepData::QuantisedPositions, true);
  data->SetOption(QORSGPlayRepData::Normals, true);
  QORQMVSetting settings;
  ASSERT_EQ(QORSGPlayRepHelper::SaveToQMV(&body, path, settings, nullptr, data.get(), 0), S_OK);
  const Root root(QORReadQmv(path.ConvertToChar(), 0, QORQMVCompoundStorage));
  ASSERT_TRUE(root);
  const QORVizVertexBuffer &exact = *body.GetVertexBuffer(),
                           &packed = *static_cast<QORVizVertexBufferRep&>(*root).GetVertexBuffer();
  // Twelve floats are the positions and normals of the first four vertices. Normals get the wider
  // tolerance, 2e-3 against 1e-4.
  for (int i = 0; i < 12; ++i) {
    EXPECT_NEAR(packed.GetVerticesReadOnly()[i], exact.GetVerticesReadOnly()[i], 1e-4);
    EXPECT_NEAR(packed.GetNormalsReadOnly()[i], exact.GetNormalsReadOnly()[i], 2e-3);
  }
  // Makes sure that packing took place: normals kept in full would pass the checks above, but be
  // equal here. Number 4 is the y of the second vertex.
  EXPECT_NE(packed.GetNormalsReadOnly()[4], exact.GetNormalsReadOnly()[4]);
}
