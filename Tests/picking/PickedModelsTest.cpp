// The shape of what was hit: its normals, its volumes, and the models that applications keep of it.

#include <gtest/gtest.h>

#include "mesh/QORVizSimplePrimitiveSet.h"
#include "picking/PickSupport.h"
#include "picking/QORModelForRep.h"
#include "picking/QORModelForSubElement.h"
#include "picking/QORModelForSubElements.h"
#include "picking/QORPickingContactRender.h"
#include "picking/QORPickingNeighbourhoodRender.h"
#include "picking/QORPickingNormalRender.h"
#include "picking/QORPickingVolumeRender.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DVolumeGP.h"
#include "reps/QOR3DBagRep.h"
#include "shapes/QOR3DCylinderGP.h"
#include "support/BoxBodies.h"
#include "support/OwnProcess.h"

namespace {

// Offsets from the middle are in pixels, about 50 to a unit, and pixel rows grow downwards while y
// grows upwards: 20 to the right and 30 down is the point (0.4, -0.6).
constexpr float CenterX = Stage::Width / 2.f, CenterY = Stage::Height / 2.f;

// Picks with a window of no size. The renders add their hits to the caller's list, and the sort
// puts the nearest first, which tests that read the hit at index 0 rely on.
template <class Render>
void PickWith(Stage& stage, float x, float y, QORPickPathList& hits) {
  Render render(stage.GetSupport(), x, y, 0, 0, hits);
  render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
  hits.SortGraphicAttributeSet(QORPickNearest);
}

double GetDegrees(const QORMathDirectionf& a, const QORMathVector& b) {
  return QORMathVector(a).AngleTo(b) * 180 / M_PI;
}

}  // namespace

TEST(PickedModels, NormalsOfABallPointAwayFromItsMiddle) {
  Stage stage;
  // The matrix turns the ball a quarter round z and shrinks it to a radius of 0.8, so a normal
  // left in the ball's own frame would point the wrong way.
  const QORMathVector middle(0.3, -0.2, 0.5);
  const QOR4x4Matrix placement(QORMathVector(0, -0.8, 0), QORMathVector(0.8, 0, 0), QORMathVector(0, 0, 0.8),
                               middle);
  stage.Add(MakeBag(placement, MakeBall(0, 0, 0, 1, 0xFF)));
  int hitCount = 0;
  for (float y = -0.75f; y < 0.8f; y += 0.125f)
    for (float x = -0.75f; x < 0.8f; x += 0.125f) {
      const QORMathVector2D offset(x, y);
      // Staying within 0.75 of a radius of 0.8 keeps the picks off the rim, where a ray might miss
      // the ball.
      if (offset.Norm() > 0.75) continue;
      QORPickPathList hits;
      PickWith<QORPickingNormalRender>(stage, CenterX + (0.3f + x) * Stage::PixelsPerUnit,
                                       CenterY - (-0.2f + y) * Stage::PixelsPerUnit, hits);
      ASSERT_GE(hits.GetPathCount(), 2);  // in front and behind, and more on edges
      for (const QORPickPath* const hit : hits.GetPickPathList()) {
        ++hitCount;
        // On a ball the outward normal runs along the radius through the point that was hit. This
        // holds for the hits behind as well, whose normals must not be flipped towards the viewer.
        EXPECT_LT(
            GetDegrees(hit->GetGlobalNormal(), hit->GetGlobalIntersectionPoint() - QORMathPoint(middle)),
            0.1);
      }
    }
  // Of the 13 x 13 places of the grid, 113 lie within 0.75, and two hits at each give at least
  // 226.
  EXPECT_GT(hitCount, 200);
}

// A square of a thousandth of a unit, and one that a matrix without an inverse makes flat.
TEST(PickedModels, EveryRenderFindsWhatIsTinyOrFlattened) {
  // The first matrix brings a half side of 1e-6 back to 1, so both squares look about equally
  // large. The second sends z to zero, which leaves it no inverse, and moves the square to a depth
  // of 0.5.
  const QOR4x4Matrix enlarged(QORMathVector(1e6, 0, 0), QORMathVector(0, 1e6, 0), QORMathVector(0, 0, 1e6),
                              {}),
      flattened(QORMathVector(1, 0, 0), QORMathVector(0, 1, 0), QORMathVector(0, 0, 0),
                QORMathVector(0.1, 0, 0.5));
  for (const bool isTiny : {true, false}) {
    SCOPED_TRACE(isTiny);
    Stage stage;
    stage.Add(MakeBag(isTiny ? enlarged : flattened, MakeSquare(0, 0, 0, isTiny ? 1e-6f : 1, 0xFF)));
    QORSupport& support = stage.GetSupport();
    list<QORViewpoint>& views = support.GetListOfViewpoint();
    const float x = CenterX + 20, y = CenterY + 30;
    QORPickPathList near, touched, normals;
    QORPickingNeighbourhoodRender(support, x, y, 3, near).Draw(views, 0, 0);
    // The point handed over lies 0.1 off the square's plane, 0.1 against 0 or 0.6 against 0.5,
    // which is less than the 0.2 passed with it.
    QORPickingContactRender(support, x, y, 3, touched, {0.4, -0.6, isTiny ? 0.1 : 0.6}, 0.2f, {})
        .Draw(views, 0, 0);
    QORPickingNormalRender(support, x, y, 3, 3, normals).Draw(views, 0, 0);
    for (const QORPickPathList* const hits : {&near, &touched, &normals}) {
      ASSERT_EQ(hits->GetPathCount(), 1);
      const QORPickPath& hit = *hits->GetPickPathList()[0];
      EXPECT_LT(hit.GetGlobalIntersectionPoint().DistanceTo({0.4, -0.6, isTiny ? 0. : 0.5}), 0.1);
      // The flattening matrix turns the direction z into a null vector and has no inverse, so this
      // normal can come neither from applying the matrix to it nor from inverting the matrix.
      EXPECT_LT(GetDegrees(hit.GetGlobalNormal(), QORMathVector(0, 0, 1)), 0.1);
    }
  }
}

TEST(PickedModels, NormalsOfCylindersAndFlatFaces) {
  Stage stage;
  const float base[] = {0, -1, 0}, axis[] = {0, 2, 0};
  stage.Add(MakeRep(new QOR3DCylinderGP(base, axis, 0.5f, 0.0001f), FaceLook(0xFF)));
  QORPickPathList side;
  PickWith<QORPickingNormalRender>(stage, CenterX + 15, CenterY + 3, side);
  ASSERT_EQ(side.GetPathCount(), 2);
  // 15 pixels are 0.3 units, and 0.3 over the radius 0.5 gives x = 0.6 and so z = 0.8. The
  // positive z is that of the near wall, which the sort puts first; the second hit is the far
  // wall.
  EXPECT_LT(GetDegrees(side.GetPickPathList()[0]->GetNormal(), QORMathVector(0.6, 0, 0.8)), 0.5);

  Stage flat;
  flat.Add(MakeSquare(0, 0, 0, 1, 0xFF));
  QORPickPathList hits;
  PickWith<QORPickingNormalRender>(flat, CenterX + 15, CenterY + 3, hits);
  // The place lies on neither diagonal of the square, so an edge between triangles cannot add a
  // second hit.
  ASSERT_EQ(hits.GetPathCount(), 1);
  EXPECT_EQ(hits.GetPickPathList()[0]->GetNormal(), QORMathVectorf(0, 0, 1));
}

// Two volumes share the face in the middle of three, which lie side by side.
TEST(PickedModels, AClickOnASharedFaceNamesBothVolumes) {
  QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
  for (int i = 0; i < 3; ++i) {
    const float left = i - 1.5f, points[] = {left, -1, 0, left + 1, -1, 0, left + 1, 1, 0, left, 1, 0};
    // Triangles name the place of a corner's first coordinate in the array, not the corner's
    // number: 0, 3, 6 and 9 are the four corners.
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    body->AddGeomFace(new QOR3DFaceGP(points, 12, nullptr, 0, triangles, 2, nullptr, 0, nullptr, nullptr, 0,
                                      nullptr, nullptr, 0, QORCopyArrays, nullptr, nullptr),
                      nullptr);
  }
  // The point takes number 3, after the faces 0 to 2, so the volumes become 4 and 5. Subtracting 4
  // below gives 0 and 1.
  body->AddGeomElt(QORFreePoint, new QOR3DMarkerGP(BoxBodies::Corners, 1, DOT, 1), nullptr);
  for (int i = 0; i < 2; ++i) {
    auto* const volume = new QOR3DVolumeGP;
    // Volume 0 gets the faces 0 and 1, volume 1 the faces 1 and 2.
    for (int k = i; k < i + 2; ++k) volume->AppendFace(body->GeomFace(k));
    body->AddGeomElt(QORVolumeElement, volume, nullptr);
  }
  Stage stage;
  stage.Add(body);
  for (int i = 0; i < 3; ++i) {
    QORPickPathList hits;
    // Face i has its middle at x = i - 1. The 7 and 20 pixels keep the click inside it and off its
    // diagonal.
    PickWith<QORPickingVolumeRender>(stage, CenterX + (i - 1) * Stage::PixelsPerUnit + 7, CenterY + 20, hits);
    std::vector<int> volumes;
    for (const QORPickPath* const hit : hits.GetPickPathList()) {
      const int number = hit->GetCurrentSubElement();
      // The face that was clicked is a hit of its own, beside those of its volumes; the count at
      // the end adds 1 for it.
      if (number == i) continue;
      EXPECT_TRUE(hit->HasFilter());
      volumes.push_back(number - 4);  // behind the faces and the point
    }
    std::ranges::sort(volumes);
    EXPECT_EQ(volumes, i == 0 ? std::vector{0} : i == 1 ? (std::vector{0, 1}) : std::vector{1});
    EXPECT_EQ(hits.GetPathCount(), 1 + static_cast<int>(volumes.size()));
  }
}

TEST(PickedModels, AModelOutlivesItsRep) {
  Held<QORModelForRep> model(new QORModelForRep), successor(new QORModelForRep);
  QOR3DCustomRep* const rep = MakeSquare(0, 0, 0, 1, 0xFF);
  model->SetRep(rep);
  EXPECT_EQ(model->GiveRep(), rep);
  EXPECT_EQ(rep->GetIdentificator()->GetId(), model.get());
  list<int> numbers;
  int number = 7;
  numbers.AppendItem(&number);
  model->SetSubElementList(numbers);
  const QORModelForRep copy(*model);
  EXPECT_TRUE(copy.GetSubElementList().Size() == 1 && *copy.GetSubElementList()[0] == 7);
  successor->SetRep(rep);
  // The rep now names the successor as its identificator's id, and letting go of the older model
  // must not wipe that out.
  model->SetRep(nullptr);
  EXPECT_EQ(rep->GetIdentificator()->GetId(), successor.get());

  QORModelForSubElement element;
  element.SetGraphicalObject(rep->GetGP(0));
  element.SetIndex(5);
  element.SetRepWeakRef(QORHandler<QORRepWeakRef>::Adopt(rep->GetRepWeakRef()));
  // The object is asked for once and let go of at once, before the rep is destroyed, so that the
  // lookup at the end starts without a reference held by the test.
  Held<QORGraphicPrimitive>(element.GetGraphicalObject()).reset();
  const QORModelForSubElement same(element);
  EXPECT_TRUE(element.IsEqual(&same));
  EXPECT_EQ(element.GetPrimitive(), nullptr);
  // Both models are still there when the rep goes. They must then answer null instead of a pointer
  // to what is gone.
  rep->Destroy();
  EXPECT_EQ(successor->GiveRep(), nullptr);
  EXPECT_EQ(element.GetGraphicalObject(), nullptr);
}

TEST(PickedModels, AModelMayKeepItsRepAlive) {
  ExpectNoFailureWith("QORModelForRepLifecycle", "2", [] {
    // A weak reference watches the rep without keeping it alive. Once the bag is destroyed with
    // its child, a rep that can still be reached is one that the model holds.
    const QORRep_WR rep(MakeSquare(0, 0, 0, 1, 0xFF));
    Held<QORModelForRep> model(new QORModelForRep);
    model->SetRep(rep.GiveRep());
    {
      QOR3DBagRep* const bag = MakeBag(QOR4x4Matrix(), static_cast<QOR3DRep*>(rep.GiveRep()));
      bag->Destroy();
    }
    ASSERT_TRUE(rep.GiveRep());
    EXPECT_EQ(model->GiveRep(), rep.GiveRep());
    model.reset();
  });
}

TEST(PickedModels, ModelsOfSeveralElementsKeepBothKinds) {
  const Held<QORSurfacicRep> body(BoxBodies::MakeSurfacicBody());
  const Held<QORVizPrimitive> packed(BoxBodies::MakeBoxFace<uint8_t>(true));
  QORModelForSubElements models;
  models.AddGraphicalObject(3, body->GeomFace(0));
  models.AddPrimitive(4, packed.get());
  // A null object is not stored, so the count stays at 2.
  models.AddGraphicalObject(5, nullptr);
  ASSERT_EQ(models.GetNumberOfPrimitives(), 2u);
  EXPECT_EQ(Held<QORGraphicPrimitive>(models.GetGraphicalObject(0)).get(), body->GeomFace(0));
  EXPECT_EQ(Held<QORVizPrimitive>(models.GetPrimitive(1)).get(), packed.get());
  // Places count from 0 in the order of adding, whatever the index given. Asking for the other
  // kind, or for a place past the end, gives null.
  EXPECT_TRUE(!models.GetPrimitive(0) && !models.GetGraphicalObject(1) && !models.GetPrimitive(2));
  EXPECT_EQ(models.GetIndex(1), 4u);
  const QORModelForSubElements copy(models);
  EXPECT_TRUE(models.IsEqual(&copy));

  // By the numbers of picks: a face, an edge, then the elements.
  QORLightModelForSubElement light;
  // No object is handed to the light model: it has to find it from the rep and the number alone.
  // With one face at number 0, number 1 is the first edge.
  light.SetIndex(1);
  light.SetRepWeakRef(QORHandler<QORRepWeakRef>::Adopt(body->GetRepWeakRef()));
  EXPECT_EQ(Held<QORGraphicPrimitive>(light.GetGraphicalObject()).get(), body->GeomEdge(0));
}
