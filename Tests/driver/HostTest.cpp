// A host from end to end, and what it may do to a scene around and during a frame.

#include <atomic>
#include <functional>
#include <gtest/gtest.h>
#include <thread>

#include "Image/QORPixelImage.h"
#include "System/QORString.h"
#include "base/QORVisualizationScheduler.h"
#include "drawing/QORGraphicsDriver.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORBagNesting.h"
#include "materials/QORGraphicMaterial.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "primitives/QOR3DAnnotationTextGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "reps/QOR3DBagRep.h"
#include "support/EnginePrimitives.h"
#include "support/ReportCapture.h"
#include "support/Stage.h"
#include "support/TemporaryDirectory.h"
#include "support/Tripwire.h"
#include "support/l_QORSupport.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

constexpr uint32_t Red = 0xCC3311FF, Blue = 0x2040C0FF, Black = 0x000000FF;
constexpr int CenterX = Stage::Width / 2, CenterY = Stage::Height / 2, Unit = Stage::PixelsPerUnit;

}  // namespace

// Takes the steps of a host in their order: an image and a support, a rep in a viewpoint, a frame,
// the pixels read back and written to a file, and at last a pick in the middle.
TEST(Host, BuildsDrawsSavesAndPicks) {
  QORVisualizationScheduler::CreateInstance();
  const int W = 640, H = 480;
  QORPixelImage* img = new QORPixelImage(W, H, (QORPixelImageFormat)3);
  QORSupport* desc = new QORSupport(W, H, NULL);
  QORSupport* sup = createSupport(desc, img);
  desc->Release();
  ASSERT_NE(sup, nullptr);

  float p[] = {0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0}, n[] = {0, 0, 1};
  int t[] = {0, 3, 6, 0, 6, 9};
  QOR3DFaceGP* gp = new QOR3DFaceGP(p, 12, n, 3, t, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0x15, 0, 0);
  QOR3DCustomRep* rep = QOR3DCustomRep::CreateRep(gp, QORGraphicAttributeSet(0xFF040430, Red));
  // Half the diagonal of the unit square is 0.7071, so a radius of 0.71 around its middle just
  // holds it.
  rep->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(.5f, .5f, 0), .71f, 0));

  QOR3DViewpoint* vp = new QOR3DViewpoint(QORMathPointf(0, 0, 5), QORMathDirectionf(0, 0, -1),
                                          QORMathDirectionf(0, 1, 0), 0.1f, 100.f, (QORProjectionType)1, 5.f);
  vp->AddRep(rep);
  // Fits the view to the rep, which therefore has to be added before. The checks below rely on it:
  // the square reaches 140 pixels from the centre but not the corner at (5, 5).
  vp->Reframe(W, H, sup->GetMMInSupportUnit(), sup->GetRatioWH());
  sup->AddViewpoint(vp, 0);
  sup->SetBackgroundColor(1, 1, 1);
  sup->SetViewMode(3, 1);

  sup->Draw();
  sup->GrabPixelImage(0, 0, W, H, img, 1);
  const auto at = [&](int x, int y) {
    // Four bytes a pixel, joined with red on top, so that the result compares directly with
    // colours such as Red.
    const unsigned char* const pixel = img->GetPixelsToRead() + 4 * (y * W + x);
    return uint32_t{pixel[0]} << 24 | pixel[1] << 16 | pixel[2] << 8 | pixel[3];
  };
  EXPECT_EQ(at(W / 2, H / 2), Red);
  EXPECT_EQ(at(W / 2 + 140, H / 2 - 140), Red) << "the square fills the view";
  EXPECT_EQ(at(5, 5), 0xFFFFFFFF);
  const TemporaryDirectory folder;
  EXPECT_EQ(img->WriteToFile("PNG", QORString(folder.Path("out.png"))), 0);

  {
    QORPickPathList hits;
    QORPickingRender pick(*sup, W * .5f, H * .5f, 2.f, 2.f, hits);
    pick.Draw(sup->GetListOfViewpoint(), 0, 0.f);
    hits.SortGraphicAttributeSet((QORPickPriority)0);
    ASSERT_EQ(hits.GetPathCount(), 1);
    QORPickPath* h = hits.GetPickPathList()[0];
    // Puts the path at its leaf, so that the next element is the rep and not something above it.
    h->InitToLeafRep();
    EXPECT_EQ(h->NextElement(), rep);
    // The pick goes through the middle of the view, which Reframe has placed on the middle of the
    // square.
    EXPECT_NEAR(h->GetGlobalIntersectionPoint().x, 0.5, 0.02);
  }
  sup->Release();
  img->Release();
}

TEST(Host, EditsShowInTheNextFrame) {
  Stage stage;
  QOR3DCustomRep* const square = MakeSquare(0, 0, 0, 0.3f, Red);
  QOR3DBagRep* const bag = MakeBag(QOR4x4Matrix(QORMathVectorf(-1, 0, 0)), square);
  stage.Add(bag);
  stage.Draw();
  const std::vector<uint32_t> first = stage.GetPixels();
  EXPECT_EQ(stage.At(CenterX - Unit, CenterY), Red);

  bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(1, 0, 0)));
  square->SetAttribut(0, FaceLook(Blue));
  stage.Draw();
  EXPECT_EQ(stage.At(CenterX - Unit, CenterY), Black);
  EXPECT_EQ(stage.At(CenterX + Unit, CenterY), Blue);

  bag->SetShowMode(1, 0);
  stage.Draw();
  EXPECT_EQ(stage.At(CenterX + Unit, CenterY), Black);

  // Undoes all three edits. The whole picture must then equal the first one, which would fail if
  // anything of the old state had stayed behind.
  bag->SetShowMode(0, 0);
  bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(-1, 0, 0)));
  square->SetAttribut(0, FaceLook(Red));
  stage.Draw();
  EXPECT_EQ(stage.GetPixels(), first);
}

// The frame shows what it has recorded; the address checker sees whether all of that still lives.
TEST(Host, DestroysAssembliesWhileTheyAreDrawn) {
  // Tripwire refers to this function and calls it while it is drawn. It is declared before the
  // stage, so it is still there when the stage and its reps go.
  std::function<void()> inFlight;
  Stage stage;
  stage.Add(MakeRep(new Tripwire(inFlight), FaceLook(Red)));  // the first of all records
  QOR3DBagRep* const assembly = MakeBag(QOR4x4Matrix(QORMathVectorf(1, 0, 0)), MakeBall(0, 0, 0, 0.5f, Blue));
  const float points[] = {-1, 1, 0, 0, 1, 0};
  assembly->AddChild(*MakeBag(QOR4x4Matrix(QORMathVectorf(-2, 0, 0)), MakeSquare(0, 0, 0, 0.3f, Red)));
  assembly->AddChild(*MakeRep(new QOR3DLineGP(points, 2, 1, 1), LineLook(Red)));
  assembly->AddChild(*MakeRep(
      new QOR3DAnnotationTextGP(QORMathPointf(-1, -1, 0), QORUnicodeString("M8"), BASECENTER, 0, 0, 0),
      LineLook(Blue)));
  QORGraphicMaterial* const material = new QORGraphicMaterial;
  material->SetMaterialPropertiesActivation(1);
  QOR3DCustomRep* const painted = MakeSquare(-1, 0, 0, 0.2f, Red);
  painted->SetMaterialInheritance(1);
  painted->SetGraphicMaterial(material);
  // The test gives up its own hold, so that the material, too, depends on the assembly that is
  // destroyed later.
  material->Release();
  assembly->AddChild(*painted);
  stage.GetSupport().SetViewMode(QORViewMaterials, 1);
  stage.Add(assembly);
  stage.Draw();
  const std::vector<uint32_t> whole = stage.GetPixels();
  EXPECT_EQ(stage.At(CenterX - Unit, CenterY), Red);

  // Set after the first frame, so that frame gives the whole picture to compare with, and the
  // destruction happens in the second.
  inFlight = [assembly] { assembly->Destroy(); };
  stage.Draw();
  // An empty function shows that the call was really made; otherwise the equal pictures would
  // prove nothing.
  EXPECT_FALSE(inFlight);
  EXPECT_EQ(stage.GetPixels(), whole);
  stage.Draw();
  // The frame after it starts without the assembly, and the tripwire itself leaves no pixel.
  EXPECT_EQ(stage.GetPixels(), std::vector<uint32_t>(whole.size(), Black));
}

// Large scenes are drawn by all processors.
TEST(Host, IsAskedForItsOwnFacesOnOneThread) {
  // Static, because a local class can't use the automatic variables of the function around it.
  static constinit std::atomic<int> othersAsked = 0;
  static const std::thread::id home = std::this_thread::get_id();
  struct OwnFace final : QOR3DFaceGP {
    using QOR3DFaceGP::QOR3DFaceGP;
    QORVizVertexBuffer* GetVertexBuffer() const override {
      // Adds 1 if another thread is asking. The counter is atomic since several threads might ask
      // at once.
      othersAsked += std::this_thread::get_id() != home;
      return QOR3DFaceGP::GetVertexBuffer();
    }
  };
  const float points[] = {-0.1f, -0.1f, 0, 0.1f, -0.1f, 0, 0, 0.1f, 0};
  const int triangle[] = {0, 3, 6};
  const auto makeFace = [&]<class Face>(std::type_identity<Face>) {
    return new Face(points, 9, nullptr, 0, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                    QORCopyArrays, nullptr, nullptr);
  };
  for (const bool hasEngine : {false, true}) {
    Stage stage;
    stage.GetSupport().GetLetter().ForceActivateOptimizedRendering(hasEngine);
    QOR3DBagRep* const scene = QOR3DBagRep::CreateRep();
    for (int i = 0; i < 12000; ++i) {
      // One face in 50 is of the host's own type, 240 in all, spread among plain ones that other
      // threads may read.
      QOR3DFaceGP* const face =
          i % 50 == 0 ? makeFace(std::type_identity<OwnFace>()) : makeFace(std::type_identity<QOR3DFaceGP>());
      QOR3DRep* part;
      if (hasEngine) {
        QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
        body->AddGeomFace(face, QORAllocateAttributes(FaceLook(Red)));
        part = body;
      } else {
        part = MakeRep(face, FaceLook(Red));
      }
      // x runs from -2 to 1.9 and y from -1.5 to 1.4 in steps of 0.1: part 41 stands at (-1.9,
      // -0.4).
      const QOR4x4Matrix placement(QORMathVectorf(i % 40 / 10.f - 2, i % 30 / 10.f - 1.5f, 0));
      const bool isMoved = i < 11500;  // the others follow each other without a matrix between them
      scene->AddChild(*(isMoved ? MakeBag(placement, part) : part));
    }
    stage.Add(scene);
    stage.Draw();
    EXPECT_GT(std::ranges::count(stage.GetPixels(), Red), 1000);
    // Reading also sets the counter back to 0, so that the second round doesn't inherit the calls
    // of the first.
    EXPECT_EQ(othersAsked.exchange(0), 0) << (hasEngine ? "by the engine" : "by display lists");
  }
}

// One buffer is filled and drawn three times within a single frame. Each draw has to show what the
// buffer held at that moment, not what it holds at the end.
TEST(Host, DrawsWithOneBufferAgainAndAgain) {
  struct Signs final : QORDynamicGP {
    void ImmediateDraw(QORRender& render, const QORViewpoint*, const QORViewport*) override {
      for (const float x : {-1, 0, 1}) {
        const float points[] = {x - 0.4f, -0.4f, 0, x + 0.4f, -0.4f, 0, x, 0.4f, 0};
        buffer->SetData(points, sizeof points, 0);
        triangle->Draw(render);
      }
      // Shrinks the triangle to a point after the last draw. If the buffer were read only later,
      // nothing would be seen at all.
      const float nowhere[9] = {};
      buffer->SetData(nowhere, sizeof nowhere, 0);
    }

    const Held<VisRawBuffer> buffer = MakeRawBuffer(std::vector<float>(9));
    const Held<VisPrimitive> triangle{new VisPrimitive};
  };
  Signs* const signs = new Signs;
  const Held<VisVerticesDescription> vertices = MakePositions(std::vector<float>(9));
  // Ties the positions to the buffer that ImmediateDraw keeps filling, three floats for each
  // vertex.
  vertices->SetComponent(VisVertexComponent_Position, signs->buffer.get(), 3, 3, VisDataType_Float, 0,
                         VisVerticesDescriptionCardinality_PerVertex, 0);
  signs->triangle->SetVerticesDescription(vertices.get());
  AddIndexSet(*signs->triangle, VisDrawType_Triangles);
  Stage stage;
  stage.Add(MakeRep(signs, FaceLook(Red)));
  stage.Draw();
  for (const int x : {-Unit, 0, Unit}) EXPECT_NE(stage.At(CenterX + x, CenterY), Black) << x;
}

TEST(Host, CutsTheMainViewWithPlanes) {
  Stage stage;
  stage.GetViewpoint().SetMain3DViewpoint(1);
  // The square is moved by 0.25 and reaches from -0.75 to 1.25, while the plane stays at x = 0.5
  // and keeps the side below it. The pixels checked lie two to either side of that edge.
  stage.Add(MakeBag(QOR4x4Matrix(QORMathVectorf(0.25f, 0, 0)), MakeSquare(0, 0, 0, 1, Red)));
  float point[] = {0.5f, 0, 0}, normal[] = {-1, 0, 0};
  stage.GetSupport().AddClippingPlane(1, point, normal, 0);
  stage.Draw();
  EXPECT_EQ(stage.At(CenterX + Unit / 2 - 2, CenterY), Red);
  EXPECT_EQ(stage.At(CenterX + Unit / 2 + 2, CenterY), Black);
  stage.GetSupport().RemoveClippingPlane();
  stage.Draw();
  EXPECT_EQ(stage.At(CenterX + Unit / 2 + 2, CenterY), Red);
}

TEST(Host, SurvivesBagsOfAnyDepth) {
  // One depth lies just under the limit; the other is a chain so long that a walk calling itself
  // for each bag could run out of stack.
  for (const int depth : {QORBagNesting::MaxDepth - 10, 200000}) {
    ReportCapture reports;
    Stage stage;
    QOR3DRep* top = MakeSquare(0, 0, 0, 0.5f, Red);
    // The moves alternate between 1 and -1 along z, so the square stays near its place however
    // many bags surround it.
    for (int i = 1; i < depth; ++i) top = MakeBag(QOR4x4Matrix(QORMathVectorf(0, 0, i % 2 ? 1 : -1)), top);
    QOR3DBagRep* const root = MakeBag(QOR4x4Matrix(), top);
    // A neighbour high up in the tree, which has to be drawn even when the chain beside it is too
    // deep.
    root->AddChild(*MakeSquare(1, 0, 0, 0.3f, Blue));
    stage.Add(root);
    stage.Draw();
    QORPickPathList hits;
    QORPickingRender pick(stage.GetSupport(), CenterX, CenterY, 2, 2, hits);
    pick.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
    const bool isReached = depth < QORBagNesting::MaxDepth;
    EXPECT_EQ(stage.At(CenterX, CenterY), isReached ? Red : Black);
    EXPECT_EQ(stage.At(CenterX + Unit, CenterY), Blue);
    // Compares a count with a truth value: one hit if the square is reached, none if it isn't. A
    // report is expected in the second case only.
    EXPECT_EQ(hits.GetPathCount(), isReached);
    EXPECT_EQ(reports.Texts().empty(), isReached);
  }
}
