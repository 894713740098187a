// What a host can set of a camera, and how the picture lies on the window.

#include "Scene.h"
#include "geometry/QOR4x4Matrix.h"

namespace {

const States states = {
    // A standard view. What comes after it stands on a grid.
    {"square",
     [](Stage& stage, Dice& dice) {
       // The chosen vector becomes the z axis of the view, so it points from the scene back
       // towards the viewer.
       const auto back = dice.One<QORMathVector>("from", {{"above", {0, 0, 1}},
                                                          {"below", {0, 0, -1}},
                                                          {"front", {0, -1, 0}},
                                                          {"behind", {0, 1, 0}},
                                                          {"left", {-1, 0, 0}},
                                                          {"right", {1, 0, 0}},
                                                          {"corner", {1, -1, 1}},
                                                          {"otherCorner", {-1, 1, -1}}});
       // Up must not be parallel to back, or their cross product would be zero and give no x axis.
       // Only above and below lie along z, so these take y as up.
       const QORMathVector up = back.x == 0 && back.y == 0 ? QORMathVector(0, 1, 0) : QORMathVector(0, 0, 1);
       // Each axis needs the one before it. For front, back is (0, -1, 0) and up (0, 0, 1), which
       // gives x = (1, 0, 0) and y = (0, 0, 1).
       const QORMathDirection z(back), x(up ^ back), y(z ^ x);
       QOR3DViewpoint& viewpoint = stage.GetViewpoint();
       viewpoint *= QOR4x4Matrix(x, y, z, {});
       if (dice.Chance("zoomed", 2)) viewpoint.SetAngle(viewpoint.GetAngle() / dice.Between("zoom", 1, 4, 2));
     }},
    {"oblique",
     [](Stage& stage, Dice& dice) {
       // The z part stays -1, so a ray leans by at most a tenth along x and y. The order in which
       // the arguments are evaluated doesn't matter to the values, since each name has rolls of
       // its own.
       stage.GetViewpoint().SetProjectionDirectionAs(
           QORMathDirectionf(dice.Between("x", -0.1f, 0.1f, 0), dice.Between("y", -0.1f, 0.1f, 0), -1));
     }},
    {"mirroredView", [](Stage& stage, Dice&) { stage.GetViewpoint().SetIndirectAxisMode(); }},
    {"window",
     [](Stage& stage, Dice& dice) {
       // Place and size are chosen apart, yet the window ends at 39 + 160 = 199 across and 29 +
       // 120 = 149 up at the most.
       stage.GetViewpoint().SetGLViewport(dice.Below("left", 40), dice.Below("bottom", 30),
                                          160 - dice.Below("narrower", 60), 120 - dice.Below("lower", 30));
     }},
    {"stretchedPixels",
     [](Stage& stage, Dice& dice) {
       stage.GetSupport().SetRatioWH(dice.Between("support", 0.7f, 1.4f, 1));
       stage.GetViewpoint().SetRatioWH(dice.Between("view", 0.7f, 1.4f, 1));
     }},
    {"clipped",
     [](Stage& stage, Dice& dice) {
       stage.GetViewpoint().SetClippingMode(1 + dice.Below("mode", 3));
       // The two ranges meet at 10, so the near value can't pass the far one.
       stage.GetViewpoint().SetClippingValue(dice.Between("near", 8, 10, 9.5f),
                                             dice.Between("far", 10, 12, 10.5f));
     }},
    // Another view over this one, in a corner.
    {"inset",
     [](Stage& stage, Dice& dice) {
       auto* const inset = new QOR3DViewpoint(
           {0, 0, 5}, {0, 0, -1}, {0, 1, 0}, 0.1f, 100,
           dice.One<QORProjectionType>("projection", {{"parallel", QORProjectionParallel},
                                                      {"perspective", QORProjectionPerspective}}),
           5);
       inset->SetGLViewport(160, 120, 40, 30);
       inset->AddRep(MakeBall(0, 0, 0, dice.Between("size", 0.5f, 3, 1), 0x7F3F9FFF));
       stage.GetSupport().AddViewpoint(inset, QORSupport::AfterEquals);
     }},
    // The next state that moves the camera ends it.
    {"frustum",
     [](Stage& stage, Dice& dice) {
       QOR3DViewpoint& viewpoint = stage.GetViewpoint();
       const bool isPerspective = viewpoint.GetProjectionType() == QORProjectionPerspective;
       const float near = dice.Between("near", 1, 6, 5);  // cuts nothing
       // In perspective the sides are measured on the near plane, so they grow with it and the
       // opening stays the same: with near at 5 the right side is 2 * 0.5 = 1, a fifth of the
       // distance. In parallel projection distance doesn't count.
       const float size = isPerspective ? near / 10 : 1;
       viewpoint.SetFrustum(dice.Between("left", -3, -1, -2) * size, 2 * size,
                            dice.Between("bottom", -2, -1, -1.5f) * size, 1.5f * size, near, 30,
                            isPerspective ? 1 + dice.Below("planes", 2) : 2);
       // This comes after SetFrustum, so that the eye moves while the frustum is set.
       if (dice.Chance("moved", 4))
         viewpoint.SetEyePosition(viewpoint.GetEyePosition() + QORMathVector(0.3, -0.2, 0));
     }},
};

}  // namespace
