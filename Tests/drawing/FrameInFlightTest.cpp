// Display lists refer to the scene without holding it. Whatever a host does to the scene while they wait to
// be replayed, the frame shows what was culled; the address checker tells whether it does so from living
// memory.

#include <algorithm>
#include <functional>
#include <gtest/gtest.h>
#include <utility>

#include "drawing/QORGraphicsDriver.h"
#include "geometry/QOR4x4Matrix.h"
#include "materials/QORGraphicMaterial.h"
#include "primitives/QOR3DAnnotationTextGP.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "reps/QOR3DBagRep.h"
#include "support/Held.h"
#include "support/Stage.h"
#include "support/Tripwire.h"
#include "support/l_QORSupport.h"
#include "twod/QOR2DBagRep.h"
#include "twod/QOR2DCustomRep.h"
#include "twod/QOR2DRectangleGP.h"
#include "viewpoint/QOR2DViewpoint.h"

namespace {

// The bytes are red, green, blue and alpha from the top, so Glass is half transparent with its
// 0x80.
constexpr uint32_t Red = 0xCC3311FF, Blue = 0x2040C0FF, Yellow = 0xFFFF00FF, Glass = 0x40FF4080;
constexpr uint32_t Black = 0x000000FF;

// One of every kind of thing that a display list refers to.
struct Scene {
  // The reps that the edits need are kept in members. They nest as assembly, moved, part, with the
  // ball and the pane directly under the assembly, so destroying the assembly takes away the most.
  Scene() {
    stage.GetViewpoint().SetMain3DViewpoint(1);
    stage.GetSupport().SetViewMode(QORViewMaterials, 1);
    stage.Add(MakeRep(new Tripwire(inFlight), FaceLook(Red)));

    const float corners[] = {0, 0, 0, 0.8f, 0, 0, 0, 0.8f, 0};
    // Offsets into the floats, not numbers of points: 3 is where the second corner begins.
    const int side[] = {0, 3};
    QOR3DFaceGP* const face = MakeFlatFace(corners, nullptr);
    part = MakeRep(face, FaceLook(Red));
    part->AddGP(new QOR3DEdgeGP(face, nullptr, side, 2), LineLook(Yellow));
    part->AddGP(new QOR3DLineGP(corners + 3, 2, 1, 1), LineLook(Blue));
    part->AddGP(new QOR3DMarkerGP(corners, 3, 6, 1), LineLook(Blue));
    part->AddGP(new QOR3DAnnotationTextGP({0, -0.4f, 0}, "Part", QORAnchorPoint{}, 0.3f, 0, 0),
                LineLook(Yellow));
    moved = MakeBag(QOR4x4Matrix(QORMathVectorf(0.8f, 0.3f, 0)), part);

    ball = MakeBall(-1, 0, 0, 0.5f, Blue);
    // The handle ends with the constructor. After that the ball has to keep the material alive,
    // and an edit that takes it off or destroys the ball can end it in the middle of a frame.
    const Held<QORGraphicMaterial> paint(new QORGraphicMaterial);
    paint->SetColor(QORDiffuseColor, 1, 0, 1);
    paint->SetMaterialPropertiesActivation(1);
    ball->SetMaterialInheritance(1);
    ball->SetGraphicMaterial(paint.get());

    QOR3DCustomRep* const pane = MakeSquare(-0.7f, 0.3f, 1, 0.3f, Glass);
    pane->SetAttribut(0, {FaceLook(Glass).GetFirstWord() | 0x80, Glass});
    assembly = MakeBag(QOR4x4Matrix(QORMathVectorf(0, 0.1f, 0)), moved);
    assembly->AddChild(*ball);
    assembly->AddChild(*pane);
    stage.Add(assembly);
    stage.GetViewpoint().AddFurtiveRep(MakeSquare(0, -1, 0, 0.1f, Yellow));

    sheet->AddRep(QOR2DCustomRep::CreateRep(new QOR2DRectangleGP(1, 20, -18, 25, -12), {0xFF041400, Blue}));
    stage.GetSupport().AddViewpoint(sheet, 1);
  }

  std::vector<uint32_t> Draw() {
    stage.Draw();
    return stage.GetPixels();
  }
  // Takes the viewpoint off the support before giving up a reference to it; the caller must not
  // use it afterwards.
  void Drop(QORViewpoint& viewpoint) {
    stage.GetSupport().RemoveViewpoint(&viewpoint);
    viewpoint.Release();
  }

  // Declared before the stage and thus destroyed after it, because the tripwire in the stage
  // refers to this function and sees what a test assigns later.
  std::function<void()> inFlight;
  Stage stage{QORProjectionPerspective};
  QOR2DViewpoint* sheet = new QOR2DViewpoint;
  QOR3DBagRep *assembly, *moved;
  QOR3DCustomRep *part, *ball;
};

// Each edit has to change the picture, or the test could not tell a frame before it from one after
// it. The lambdas capture nothing, so one entry serves any number of scenes.
const std::pair<const char*, void (*)(Scene&)> Edits[] = {
    {"a leaf is destroyed", [](Scene& s) { s.part->Destroy(); }},
    {"a rep with a material is destroyed", [](Scene& s) { s.ball->Destroy(); }},
    {"a material is taken off", [](Scene& s) { s.ball->RemoveAllMaterialApplication(); }},
    {"a matrix is taken off", [](Scene& s) { s.moved->ResetMatrix(); }},
    {"the assembly is destroyed", [](Scene& s) { s.assembly->Destroy(); }},
    {"a primitive is replaced",
     [](Scene& s) {
       const float points[] = {0, 0, 1, -1, -1, 1};
       // The line is number 2, after the face and the edge. It is fetched first, since the rep no
       // longer leads to it once Modify has put another in its place.
       QORGraphicPrimitive* const old = s.part->GetGP(2);
       s.part->Modify(old, new QOR3DLineGP(points, 2, 1, 1));
       old->Release();
     }},
    {"a rep is added", [](Scene& s) { s.assembly->AddChild(*MakeSquare(1, -1, 0, 0.2f, Red)); }},
    {"the camera moves",
     [](Scene& s) {
       s.stage.GetViewpoint().SetOrigin({0.5f, 0, 10});
     }},
    {"the 3D viewpoint goes", [](Scene& s) { s.Drop(s.stage.GetViewpoint()); }},
    {"the 2D viewpoint goes", [](Scene& s) { s.Drop(*s.sheet); }},
    {"the default material goes",
     [](Scene& s) {
       s.stage.GetSupport().GetLetter().SetGASLookMaterial(nullptr, 0);
       s.moved->Destroy();
     }},
};

// One scene is edited at rest to learn the picture to expect. The other is drawn four times:
// untouched, edited in flight with the old picture still due, and twice with the new one, which
// must last.
TEST(FrameInFlight, ShowsWhatWasCulledAndTheNextOneShowsTheEdit) {
  const std::vector<uint32_t> before = Scene().Draw();
  for (const auto& [what, edit] : Edits) {
    SCOPED_TRACE(what);
    Scene editedAtRest;
    edit(editedAtRest);
    const std::vector<uint32_t> after = editedAtRest.Draw();
    EXPECT_TRUE(after != before);

    Scene scene;
    EXPECT_TRUE(scene.Draw() == before);
    // The function pointer is copied into the lambda under its own name, as a structured binding
    // can be captured directly only since C++20.
    scene.inFlight = [&scene, edit = edit] { edit(scene); };
    EXPECT_TRUE(scene.Draw() == before);
    EXPECT_FALSE(scene.inFlight) << "the edit was made";
    EXPECT_TRUE(scene.Draw() == after);
    EXPECT_TRUE(scene.Draw() == after);
  }
}

TEST(FrameInFlight, TheSceneShowsAllItsKinds) {
  const std::vector<uint32_t> pixels = Scene().Draw();
  // Glass is not in the list, because blending turns it into other colors.
  for (const uint32_t color : {Red, Blue, Yellow, Black}) EXPECT_GT(std::ranges::count(pixels, color), 50);
}

// The tripwire still goes off after both viewpoints were dropped from the stage, so the second
// support draws them by itself. Its last reference goes during its own Draw, and nothing may touch
// `support` after that; the check therefore asks the scene.
TEST(FrameInFlight, OutlivesTheLastReferenceOnItsSupport) {
  Scene scene;
  QORSupport* const support = createSupport(&scene.stage.GetSupport(), nullptr, nullptr, 1);
  scene.Drop(*scene.sheet);
  scene.Drop(scene.stage.GetViewpoint());
  scene.inFlight = [support] { support->Release(); };
  support->Draw();
  EXPECT_FALSE(scene.inFlight);
}

}  // namespace
