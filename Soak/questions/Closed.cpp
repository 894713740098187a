// A ball within a solid is never seen, also when a capped plane cuts the solid beside it, shaded or drawn
// without hidden lines.

#include <algorithm>
#include <cmath>
#include <set>

#include "Question.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/VisClipPlaneDesc.h"
#include "geometry/QOR4x4Matrix.h"
#include "reps/QOR3DFilterBagRep.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "support/Roads.h"

namespace {

// Pixels are counted by comparing them with exactly this value, so a ball drawn in any other shade
// would go unnoticed.
constexpr uint32_t BallColor = 0x12FE34FF;
// MakeInnerBall and ChooseCut share these. The ball spans 0.07 to 0.17 in x, 0.05 to 0.15 in y and
// 0.25 to 0.35 in z, and has to fit into whatever IsSolid accepts.
constexpr float Middle[] = {0.12f, 0.1f, 0.3f}, Radius = 0.05f;

QOR3DRep* MakeInnerBall() {
  QOR3DRep* const ball = QOR3DCanonicalSphereRep::CreateRep({Middle[0], Middle[1], Middle[2]}, Radius);
  ball->SetGraphicAttributeSet(FaceLook(BallColor));
  ball->SetInheritanceMode(QORInheritColor);  // of its lines, too
  return ball;
}

// Whether what a call makes surrounds the ball.
bool IsSolid(const Call& call) {
  // The two lists work in opposite ways: a custom or body call needs one of the closed words,
  // while a canonical or solid call must have none of the open ones.
  static const std::set<std::string> closed = {"custom.ends", "body.ends"},
                                     open = {"canonical.shape=torus", "canonical.shape=bend",
                                             "canonical.shape=patch", "canonical.shape=pipe",
                                             "solid.as=wired",        "solid.as=cone"};
  const auto hasAny = [&](const std::set<std::string>& texts) {
    // Words belong to a scene, so the call is played in one of its own, where no other call can
    // add any.
    const Scene scene({call});
    return std::ranges::any_of(scene.GetWords(),
                               [&](const Scene::Word& word) { return texts.contains(word.text); });
  };
  if (call.kind == "custom" || call.kind == "body") return hasAny(closed);
  return call.kind == "block" || ((call.kind == "canonical" || call.kind == "solid") && !hasAny(open));
}

// By a plane that keeps the ball, unless it comes too near.
QORHolder<QORVisFilter> ChooseCut(Dice& dice) {
  float point[] = {0, 0, 0}, normal[] = {0, 0, 0};
  const int axis = dice.One<int>("along", {{"x", 0}, {"y", 1}, {"z", 2}});
  if (!dice.Chance("throughMiddle", 2)) point[axis] = dice.Between("at", -0.3f, 0.3f, 0.1f);
  normal[axis] = 1;
  // The length below can't become zero: along x, a slant of -0.9 still leaves 0.1 there, and y
  // gets 0.3.
  if (dice.Chance("slanted", 3)) normal[0] += dice.Between("slant", -0.9f, 1, 0), normal[1] += 0.3f;
  const float length = std::hypot(normal[0], normal[1], normal[2]);
  float height = 0;
  // The signed distance of the ball's centre from the plane. A plane along x at 0.3 without slant
  // gives 0.12 - 0.3 = -0.18.
  for (int i = 0; i < 3; ++i) height += (Middle[i] - point[i]) * normal[i] / length;
  // Brings the normal to unit length and turns it to the ball's side. With the height of -0.18
  // from above, (1, 0, 0) becomes (-1, 0, 0).
  for (float& each : normal) each /= height < 0 ? -length : length;
  // The centre must be at least 0.06 away, which leaves 0.01 between the ball's surface and the
  // cut. Otherwise there is no filter, and the solid is asked about uncut.
  if (std::abs(height) < 1.2f * Radius) return nullptr;
  return QORHolder<QORVisFilter>(
      QORVisClippingFilter::Create(1, point, normal, nullptr, nullptr, VisClipPlaneDesc::Capped));
}

const Question closed("closed", [](const Calls& calls) {
  const auto solid = std::ranges::find_if(calls, IsSolid);
  if (solid == calls.end()) return Answer();
  Calls used;
  // Comparing addresses keeps just the first solid. Of the other calls, only those of the kinds
  // named here stay.
  for (const Call& call : calls)
    if (&call == &*solid || call.kind == "elementlook" || call.kind == "editmode" ||
        call.kind == "perspective" || call.kind == "square")
      used.push_back(call);
  // Large, and whole.
  std::ranges::find(used, solid->place, &Call::place)->plain.insert({"x", "y", "z", "size"});
  for (Call& call : used) call.plain.insert({"hidden", "clear"});

  // The dice start from the solid's own number, so the same call gives the same cut, and all six
  // combinations of view and road share it.
  Dice dice(solid->number, solid->plain);
  const QORHolder<QORVisFilter> cut = ChooseCut(dice);
  for (const auto& [view, mode] :
       {std::pair("shaded", QORViewFaces | QORViewEdges), {"drawing", int(QORViewHiddenLines)}})
    for (const Road road : {DisplayLists, DrawInformation, Engine}) {
      // Each combination needs a new scene, since the steps below rearrange its nodes.
      Scene scene(used);
      std::vector<std::string> words = {std::string("view=") + view, std::string("road=") + roadNames[road]};
      if (cut) words.push_back("cut");
      for (const auto& [choice, value] : dice.GetChoices())
        words.push_back(value.empty() ? choice : choice + '=' + value);
      if (IsLeftOut("closed", scene, words)) continue;
      Stage& stage = scene.stage;
      stage.GetViewpoint().SetMain3DViewpoint(1);
      stage.GetSupport().DisableLighting(1);
      stage.GetSupport().SetCullingPrecision(2);
      // Solid and ball both hang below the root and grow together: the ball's radius of 0.05
      // becomes 0.125.
      scene.GetRoot().SetMatrix(QOR4x4Matrix(QORMathVector(2.5, 0, 0), QORMathVector(0, 2.5, 0),
                                             QORMathVector(0, 0, 2.5), QORMathVector()));
      const Scene::Node& node = scene.GetNodes().at(solid->place);
      // The bag takes the solid's place under the same holder, so ball and solid keep one position
      // and the filter applies to both.
      QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
      if (cut) bag->AddFilter(cut.get());
      node.holder->RemoveChild(*node.rep);
      bag->AddChild(*node.rep);
      bag->AddChild(*MakeInnerBall());
      node.holder->AddChild(*bag);
      Take(stage, road);
      ShowAs(stage, mode);
      stage.Draw();
      // A line right behind a cap shows through it where that one is seen edge-on: across the ball, once or
      // twice as wide as a pixel.
      constexpr int EdgeOnAtMost = 20;
      const auto seen = std::ranges::count(stage.GetPixels(), BallColor);
      if (seen > (cut && mode == QORViewHiddenLines ? EdgeOnAtMost : StrangeAtMost))
        return Answer{std::to_string(seen) + " pixels show what lies within a solid, " + view + " by " +
                          roadNames[road],
                      {{"picture", stage.GetPixels()}}};
    }
  return Answer();
});

}  // namespace
