// What a host can set of a support and its camera.

#include "Math/QORMathPlane.h"
#include "Scene.h"
#include "System/QORString.h"
#include "filters/VisClipPlaneDesc.h"

namespace {

// Several of these may play on one stage, one after another: their settings add up, and where two
// set the same thing the later one holds. Those that need the main viewpoint switch it on
// themselves, as "main" may not be among the calls.
const States states = {
    // The view that environments, clipping boxes and a scale of the world are for.
    {"main", [](Stage& stage, Dice&) { stage.GetViewpoint().SetMain3DViewpoint(1); }},
    {"viewmode",
     [](Stage& stage, Dice& dice) {
       QORSupport& support = stage.GetSupport();
       if (dice.Chance("noEdges", 2)) support.SetViewMode(QORViewEdges, 0);
       if (dice.Chance("outlines", 3)) support.SetViewMode(QORViewOutlines, 1);
       if (dice.Chance("materials", 3)) support.SetViewMode(QORViewMaterials, 1);
       // Adds at most one of these modes to those already set. "asUsual" is 0, which fails the
       // condition and leaves the view mode alone.
       if (const int more = dice.One<int>("lines", {{"asUsual", 0},
                                                    {"hiddenEdges", QORViewHiddenEdges},
                                                    {"monochrome", QORViewMonochromeFaces},
                                                    {"faintSmoothEdges", QORViewTransparentSmoothEdges},
                                                    {"noSmoothEdges", QORViewWithoutSmoothEdges},
                                                    {"noWires", QORViewWithoutWires},
                                                    {"noPoints", QORViewWithoutPoints}}))
         support.SetViewMode(more, 1);
       // Has a chance of its own as well, so that hidden edges can also meet another pick from the
       // list above, such as "monochrome".
       if (dice.Chance("hiddenEdges", 4)) support.SetViewMode(QORViewHiddenEdges, 1);
     }},
    {"precision",
     [](Stage& stage, Dice& dice) { stage.GetSupport().SetCullingPrecision(dice.Below("pixels", 6)); }},
    {"background",
     [](Stage& stage, Dice& dice) {
       constexpr int Hidden = 0x6, Faint = 0x10, OthersThan = 0x20;
       stage.GetViewpoint().SetMain3DViewpoint(1);
       // "othersFaint" joins two bits, 0x10 | 0x20 = 0x30.
       stage.GetSupport().SetBackground3DViewMode(dice.One<int>(
           "mode", {{"faint", Faint}, {"hidden", Hidden}, {"othersFaint", Faint | OthersThan}}));
     }},
    {"transparent", [](Stage& stage, Dice&) { stage.GetSupport().SetViewMode(QORViewTransparent, 1); }},
    {"hiddenspace", [](Stage& stage, Dice&) { stage.GetViewpoint().SetShowSpace(0); }},
    {"worldscale",
     [](Stage& stage, Dice& dice) {
       stage.GetViewpoint().SetMain3DViewpoint(1);
       // "heights" stretches z alone and so changes angles, while the other two scale evenly and
       // keep them.
       stage.GetViewpoint().SetWorldScale(dice.One<QORMathVector>(
           "scale", {{"heights", {1, 1, 1.5}}, {"half", {0.5, 0.5, 0.5}}, {"more", {1.5, 1.5, 1.5}}}));
     }},
    {"seethrough", [](Stage& stage, Dice&) { stage.GetSupport().SetSeeThruMode(1); }},
    {"occlusion",
     [](Stage& stage, Dice& dice) {
       // Gives 1 or 2, never 0.
       stage.GetSupport().SetOcclusionMode(short(1 + dice.Below("frames", 2)));
     }},
    {"clippingbox",
     [](Stage& stage, Dice& dice) {
       const float half = dice.Between("half", 0.3f, 1.5f, 1);
       // Six planes of three floats each, where a normal belongs to the point at the same index
       // and faces away from the origin. With a half of 1, the first goes through (-1, 0, 0) and
       // faces (-1, 0, 0). The box varies in x and y, but always ends at -2 and 2 in z.
       const float points[] = {-half, 0, 0, half, 0, 0, 0, -half, 0, 0, half, 0, 0, 0, -2, 0, 0, 2},
                   normals[] = {-1, 0, 0, 1, 0, 0, 0, -1, 0, 0, 1, 0, 0, 0, -1, 0, 0, 1};
       stage.GetViewpoint().SetMain3DViewpoint(1);
       stage.GetSupport().SetBoxPointAndNormal(6, points, normals);
     }},
    {"viewcut",
     [](Stage& stage, Dice& dice) {
       const float slant = dice.Between("slant", -1, 1, 0);
       // The arrays hold two planes, of which the count below uses one or both. The first goes
       // through (at, 0, 0): with "across" and a slant of 0 it is the plane x = at, while with
       // "facing" its normal points mainly along -z. The second is the same in either case.
       float points[] = {dice.Between("at", -0.5f, 0.5f, 0), 0, 0, 0, 0.3f, 0},
             across[] = {1, slant, 0, 0, -1, 0.3f}, facing[] = {slant, 0.2f, -1, 0, -1, 0.3f};
       stage.GetViewpoint().SetMain3DViewpoint(1);
       stage.GetSupport().AddClippingPlane(1 + dice.Below("more", 2), points,
                                           dice.Chance("facing", 3) ? facing : across,
                                           dice.Chance("capped", 2) ? VisClipPlaneDesc::Capped : 0);
     }},
    {"2dmode",
     [](Stage& stage, Dice& dice) {
       // The plane z = 0 goes through the middle of where parts are placed, so they can lie on it,
       // cross it or stay clear of it.
       stage.GetSupport().Set2DModePlane(QORMathPlane(QORMathPoint(0, 0, 0), QORMathDirection(0, 0, 1)));
       stage.GetSupport().Set2DMode(dice.One<QORVis2DModeType>(
           "mode", {{"lowlight", QORVis2DModeLowlight}, {"hide", QORVis2DModeHide}}));
     }},
    {"environment",
     [](Stage& stage, Dice& dice) {
       stage.GetViewpoint().SetMain3DViewpoint(1);
       // The left name is the one recorded as the choice, the right one goes to the support.
       stage.GetSupport().SetInfiniteEnvironment(QORString(dice.One<const char*>(
           "name", {{"WhiteReview", "WhiteReview"}, {"DarkBlue", "DarkBlue"}, {"Studio", "Studio"}})));
     }},
    {"perspective",
     [](Stage& stage, Dice&) { stage.GetViewpoint().SetProjectionType(QORProjectionPerspective); }},
};

}  // namespace
