// On a drawing, which has an element for each call, "fit all in" shows all, and a click answers what is seen.
// How it is looked at depends on the first call.

#include <algorithm>
#include <set>

#include "Question.h"
#include "fonts/QORFont.h"
#include "geometry/QOR3x3Matrix.h"
#include "picking/PickSupport.h"
#include "twod/QOR2DBagRep.h"
#include "twod/QOR2DCustomRep.h"
#include "twod/QOR2DGeometricTextGP.h"
#include "twod/QOR2DLineGP.h"
#include "twod/QOR2DPolygonGP.h"
#include "twod/QOR2DRectangleGP.h"
#include "twod/QOR2DScissorBagRep.h"
#include "viewpoint/QOR2DViewpoint.h"

namespace {

// The caller sets the box to the square of -size to size. Only the text replaces it, as its extent
// depends on the font.
QORGraphicPrimitive* MakePrimitive(Dice& dice, float size, QOR2DBoundingBox& box) {
  const float triangle[] = {-size, -size, size, -size, 0, size}, middle[] = {0, 0};
  switch (dice.Below("primitive", 6)) {
    case 0:
      return new QOR2DRectangleGP(1, -size, -size, size, size);
    case 1:
      return new QOR2DPolygonGP(triangle, 3, 1, 1, nullptr, nullptr, nullptr);
    case 2:
      return new QOR2DLineGP(triangle, 3, QORCopyPoints, QORLineClosed);
    case 3:
      return new QOR2DRectangleGP(QOROutlined, -size, -size, size, size);
    case 4: {
      auto* const text =
          new QOR2DGeometricTextGP(middle, "H", 1, 0, size, size / 2,
                                   QORFont::sGetFont("SSS2.font", 0, false), 0, 10, 0, 1, 0, 0, 0xFFFFFFFF);
      float corners[8];
      text->GetBoundingBox(corners);
      // The four corners come as pairs of x and y. Taking the least and the greatest of each makes
      // their order irrelevant.
      const auto [left, right] = std::minmax({corners[0], corners[2], corners[4], corners[6]});
      const auto [bottom, top] = std::minmax({corners[1], corners[3], corners[5], corners[7]});
      box = QOR2DBoundingBox(left, right, bottom, top);
      return text;
    }
    // This is case 5, the open line.
    default:
      return new QOR2DLineGP(triangle, 3, QORCopyPoints, QORLineOpen);
  }
}

// In a bag that turns, stretches and moves it.
QOR2DBagRep* MakeElement(const Call& call) {
  // Everything random about an element comes from its own call, so it stays the same when other
  // calls are dropped.
  Dice dice(call.number, call.plain);
  const float size = dice.Between("size", 0.2f, 1.5f, 1), angle = dice.Between("turn", -3, 3, 0),
              wide = dice.Between("wide", 0.5f, 2, 1), c = std::cos(angle), s = std::sin(angle);
  QOR2DBoundingBox box(-size, size, -size, size);
  QOR2DCustomRep* const rep =
      QOR2DCustomRep::CreateRep(MakePrimitive(dice, size, box), FaceLook(Scene::GetColorOf(call.place)));
  rep->SetBoundingElement(box);
  QOR2DRep* content = rep;
  if (dice.Chance("scissor", 4)) {
    // The corners after the first two values form a square of 0.7 times the size. With size 1 it
    // reaches from -0.7 to 0.7, so the scissor cuts into a primitive that reaches from -1 to 1.
    const float inner = 0.7f * size,
                polygon[] = {-1, 4, -inner, -inner, inner, -inner, inner, inner, -inner, inner};
    QOR2DScissorBagRep* const scissor = QOR2DScissorBagRep::CreateRep();
    scissor->SetScissorPolygon(polygon);
    scissor->AddChild(*rep);
    content = scissor;
  }
  QOR2DBagRep* const bag = QOR2DBagRep::CreateRep();
  // The columns are the images of the x and y axes, then the shift. The stretch acts along the
  // element's own x before the turn: with wide 2 and no turn, (1, 1) goes to (2, 1). Shifts reach
  // ten times as far across as up, which makes for drawings that are hard to fit.
  bag->SetMatrix({QORMathVector2Df(wide * c, wide * s), QORMathVector2Df(-s, c),
                  QORMathPoint2Df(dice.Between("x", -30, 30, 0), dice.Between("y", -3, 3, 0))});
  bag->AddChild(*content);
  return bag;
}

QOR2DViewpoint* MakeCamera(const Call& call) {
  Dice dice(call.number, call.plain);
  auto* const viewpoint = new QOR2DViewpoint(QORMathPoint2Df(dice.Between("originX", -9, 9, 0), 0), 1);
  viewpoint->SetZoomType(dice.One<QORViewpointZoomType>(
      "zoom",
      {{"absolute", QORZoomAbsolute}, {"relative", QORZoomRelative}, {"stretched", QORZoomStretched}}));
  // The lower two bits hold the place across, the next two the place up, each from 0 to 2. Across
  // 2 and up 1 give 2 | 4 = 6.
  viewpoint->SetAnchor(
      static_cast<QOR2DViewpoint::Anchor>(dice.Below("across", 3) | dice.Below("up", 3) << 2));
  if (dice.Chance("window", 3))
    viewpoint->SetGLViewport(dice.Below("left", 40), dice.Below("bottom", 30),
                             160 - dice.Below("narrower", 60), 120 - dice.Below("lower", 30));
  // The turn is multiplied onto the viewpoint, so fitting has to cope with a drawing that lies
  // aslant.
  const float turn = dice.Between("turned", -3, 3, 0), c = std::cos(turn), s = std::sin(turn);
  *viewpoint *= QOR3x3Matrix(QORMathVector2Df(c, s), QORMathVector2Df(-s, c), QORMathPoint2Df());
  return viewpoint;
}

// Checks first that the middle of each element falls into the window, then clicks on a grid of
// pixels and compares the element found with the colour shown there.
const Question drawings("drawings", [](const Calls& calls) {
  if (calls.empty()) return Answer();
  Stage stage;
  QORSupport& support = stage.GetSupport();
  support.SetCullingPrecision(2);
  QOR2DViewpoint& viewpoint = *MakeCamera(calls.front());
  // Keyed by the outer bag of each element, which is what getColor looks for on a pick path.
  std::map<QORRep*, uint32_t> colors;
  std::set<uint32_t> scissored;  // whose outlines show, too
  for (const Call& call : calls) {
    QOR2DBagRep* const element = MakeElement(call);
    colors[element] = Scene::GetColorOf(call.place);
    // MakeElement puts the scissor, if there is one, directly below the bag, so the first child
    // tells.
    if ((*element->GetChildren())[0]->IsAScissorRep()) scissored.insert(colors[element]);
    viewpoint.AddRep(element);
  }
  support.AddViewpoint(&viewpoint, 0);
  // This has to follow the loop that adds the elements, since it fits what the viewpoint holds by
  // then.
  viewpoint.Reframe(Stage::Width, Stage::Height, support.GetMMInSupportUnit(), support.GetRatioWH());
  stage.Draw();
  const auto getColor = [&](const QORPickPath* hit) {
    // The hit may be null when nothing was found. That, or a path without an element, gives 0.
    for (int i = 0; hit && i < hit->Size(); ++i)
      if (const auto element = colors.find((*hit)[i]); element != colors.end()) return element->second;
    return uint32_t{0};
  };
  const auto tell = [&](const std::string& difference) {
    return Answer{difference, {{"picture", stage.GetPixels()}}};
  };
  int left, bottom, width, height;
  viewpoint.GetGLViewport(left, bottom, width, height);
  // A width of zero stands for no window of its own, so the whole stage counts.
  if (width == 0) left = bottom = 0, width = Stage::Width, height = Stage::Height;
  // The viewport is measured from the bottom, pixel rows from the top. On a stage 120 high, bottom
  // 20 and height 90 would give top 10.
  const int top = Stage::Height - bottom - height;
  for (const auto& [element, color] : colors) {
    const QOR2DBoundingBox& box = static_cast<QOR2DBagRep*>(element)->GetBoundingElement();
    const QORMathPoint2Df middle((box.xmin + box.xmax) / 2, (box.ymin + box.ymax) / 2);
    QORMathPoint2Df pixel;
    viewpoint.ComputePixelFromModel({middle.x, middle.y, 0}, pixel, Stage::Width, Stage::Height,
                                    support.GetMMInSupportUnit(), support.GetRatioWH());
    // Written as a negation, so that a coordinate that is not a number is reported, too.
    if (!(pixel.x > left && pixel.x < left + width && pixel.y > top && pixel.y < top + height))
      return tell("an element lies beside the window");
  }
  for (int y = top + 2; y < top + height - 2; y += 3)
    for (int x = left + 2; x < left + width - 2; x += 3) {
      const uint32_t shown = stage.At(x, y);
      if (shown == Nothing) continue;
      // What is thin is found from a little beside it.
      const bool isThin = GetPlainColor(stage, x, y) != shown;
      // Such a pixel may belong to the outline of the scissor instead of the primitive, so no
      // answer is expected of it.
      if (isThin && scissored.contains(shown)) continue;
      // Half a pixel is added to aim at its centre.
      const Pick pick(support, static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f, isThin ? 1.5f : 0);
      const list<QORPickPath>& hits = pick.All();
      // The wider search for thin things may also reach neighbours, so any hit of the right colour
      // will do. Elsewhere the best hit itself must have it.
      const bool isFound =
          isThin ? std::ranges::find(hits, shown, getColor) != hits.end() : getColor(pick.Best()) == shown;
      if (!isFound)
        return tell("a click at " + std::to_string(x) + ", " + std::to_string(y) + " answers something else");
    }
  return Answer();
});

}  // namespace
