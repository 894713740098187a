// The unit of a model doesn't matter: what is made alike in millimetres, metres and micrometres looks alike,
// is clicked alike, and has the same measures.

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "Question.h"
#include "builders/VisSolids.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/VisClipPlaneDesc.h"
#include "geometry/QOR4x4Matrix.h"
#include "picking/PickSupport.h"
#include "picking/QORPickingContactRender.h"
#include "primitives/QOR3DArcEllipseGP.h"
#include "primitives/QOR3DLineGP.h"
#include "reps/QOR3DArcEllipseRep.h"
#include "reps/QOR3DFilterBagRep.h"
#include "settings/SGUseCanonicalReps.h"
#include "shapes/QOR3DCuboidRep.h"
#include "shapes/QOR3DCylinderRep.h"
#include "shapes/QOR3DSimpleShapeReps.h"
#include "shapes/QOR3DTorusRep.h"
#include "support/Roads.h"

namespace {

// The sag is multiplied by the unit like any length, so its ratio to the radius stays the same:
// 0.01 to 0.5 in a unit of 1, and 10 to 500 in a unit of 1000.
constexpr double Sag = 0.01, Pi = std::numbers::pi;

// Coordinates are written for a unit of 1 and scaled here: a z of 0.7 becomes 700 in a unit of
// 1000.
QORMathPoint At(double x, double y, double z, double unit) {
  return {x * unit, y * unit, z * unit};
}
QORMathVector Along(double x, double y, double z, double unit) {
  return {x * unit, y * unit, z * unit};
}
// Has no unit, because its origin is zero and its directions have length 1.
QORMathAxis Upright() {
  return {{}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
}

// The same thing in any unit.
using Make = QOR3DRep* (*)(double unit);

// Each maker must multiply every length by u, but neither angles nor directions. A length left
// unscaled would make the thing differ from one unit to the next.
const std::vector<std::pair<const char*, Make>> things = {
    {"cylinder",
     [](double u) { return CreateVis3DCylinder(At(0, 0, -0.7, u), At(0, 0, 0.7, u), 0.5 * u, Sag * u); }},
    {"cone",
     [](double u) {
       return CreateVis3DCone(At(0, 0, -0.7, u), At(0, 0, 0.7, u), 0.5 * u, 0.2 * u, Sag * u);
     }},
    {"sphere",
     [](double u) { return CreateVis3DSphere(Upright(), 0.7 * u, 0, 2 * Pi, -Pi / 2, Pi / 2, Sag * u); }},
    {"patch", [](double u) { return CreateVis3DSphere(Upright(), 0.8 * u, 0.5, 4, -0.2, 0.9, Sag * u); }},
    {"torus", [](double u) { return CreateVis3DTorus(Upright(), 0.6 * u, 0.2 * u, 0, 2 * Pi, Sag * u); }},
    {"bend", [](double u) { return CreateVis3DTorus(Upright(), 0.6 * u, 0.2 * u, 0.5, 4, Sag * u); }},
    {"tube",
     [](double u) {
       return CreateVis3DTube(At(0, 0, -0.3, u), Along(0, 0, 0.9, u), 0.7 * u, 0.4 * u, Sag * u);
     }},
    {"cuboid",
     [](double u) {
       // The corner and the edges 1, 0.8 and 0.6 are chosen so that the cuboid lies around the
       // origin: in x it reaches from -0.5 to 0.5.
       return CreateVis3DCuboid(At(-0.5, -0.4, -0.3, u), Along(1, 0, 0, u), Along(0, 0.8, 0, u),
                                Along(0, 0, 0.6, u));
     }},
    {"disc",
     [](double u) -> QOR3DRep* {
       const auto sag = static_cast<float>(Sag * u);
       return QOR3DCylinderRep::CreateRep({}, QORMathPointf(At(0, 0, 0.004, u)), static_cast<float>(0.8 * u),
                                          &sag);
     }},
    {"ring",
     [](double u) -> QOR3DRep* {
       return QOR3DTorusRep::CreateRep(Upright(), 0.6 * u, 0.2 * u, 0, 2 * Pi, Sag * u);
     }},
    {"box",
     [](double u) -> QOR3DRep* {
       return QOR3DCuboidRep::CreateRep(
           QORMathPointf(At(-0.5, -0.4, -0.3, u)), QORMathVectorf(Along(1, 0, 0, u)),
           QORMathVectorf(Along(0, 0.8, 0, u)), QORMathVectorf(Along(0, 0, 0.6, u)), 1);
     }},
    {"ball",
     [](double u) -> QOR3DRep* {
       return QOR3DSimpleSphereRep::CreateRep({}, static_cast<float>(0.6 * u), 12);
     }},
    {"arc",
     [](double u) -> QOR3DRep* {
       return QOR3DArcEllipseRep::CreateRep({}, {0, 0, 1}, static_cast<float>(0.8 * u),
                                            static_cast<float>(0.5 * u), {1, 0, 0}, 0.3f, 5, 0);
     }},
};

// One scene built from the calls in the given unit and already drawn when the constructor returns.
// Two models with the same calls and road differ only in their unit.
struct Model {
  Model(const Calls& calls, double unit, Road road);
  void SetView(Dice& dice);

  Stage stage;
  QOR3DFilterBagRep* const root = QOR3DFilterBagRep::CreateRep();
  const double unit;
};

// The throws must come in the same order in all models, and they start from the same number, so
// each unit gets the same view. Whether the cut has caps is thrown only if there is a cut.
void Model::SetView(Dice& dice) {
  QORSupport& support = stage.GetSupport();
  if (dice.Chance("edges", 2)) support.SetViewMode(QORViewEdges, 1);
  if (dice.Chance("outlines", 4)) support.SetViewMode(QORViewOutlines, 1);
  if (dice.Chance("drawing", 4)) support.SetViewMode(QORViewHiddenLines, 1);
  if (dice.Chance("perspective", 2)) stage.GetViewpoint().SetProjectionType(QORProjectionPerspective);
  if (dice.Chance("framed", 2))
    stage.GetViewpoint().Reframe(Stage::Width, Stage::Height, support.GetMMInSupportUnit(),
                                 support.GetRatioWH());
  if (!dice.Chance("cut", 2)) return;
  // The point is a place and scales with the unit. The normal is a direction and doesn't.
  const float point[] = {0, static_cast<float>(0.1 * unit), 0}, normal[] = {0.3f, 0.9f, 0.1f};
  const unsigned caps = dice.Chance("capped", 2) ? VisClipPlaneDesc::Capped : 0;
  root->AddFilter(
      QORHolder<QORVisFilter>(QORVisClippingFilter::Create(1, point, normal, nullptr, nullptr, caps)).get());
}

// In the initialisers unit means the parameter. The member of that name is declared last and so is
// set after stage and root, which is why stage can't rely on it.
Model::Model(const Calls& calls, double unit, Road road)
    : stage(QORProjectionParallel, static_cast<float>(unit)), unit(unit) {
  QORSupport& support = stage.GetSupport();
  support.SetCullingPrecision(2);
  stage.Add(root);
  for (const Call& call : calls) {
    Dice dice(call.number, call.plain);
    QOR3DCanonicalRepSettings settings;
    settings.switches.Set_VisBasicCreation(!dice.Chance("mesh", 2));
    QOR3DRep* const thing = dice.One("thing", things)(unit);
    // Angles, so the unit doesn't enter here, unlike in the shift below.
    const QORMathVectorf turn(dice.Between("turnX", -3, 3, 0.5f), dice.Between("turnY", -3, 3, 0.4f), 0);
    // Of two spheres that are just as small around all parts, rounding chooses the one that is framed.
    const double beside = Scene::isSeenFromBeside ? 0.002 * call.place : 0;
    const QORMathVector way = Along(dice.Between("x", -1.2f, 1.2f, 0) + beside,
                                    dice.Between("y", -0.8f, 0.8f, 0), dice.Between("z", -1, 1, 0), unit);
    QOR3DBagRep* const holder = MakeBag(QOR4x4Matrix(QORMathVectorf(way), turn, QORMathPointf()), thing);
    holder->SetGraphicAttributeSet(FaceLook(Scene::GetColorOf(call.place)));
    holder->SetInheritanceMode(QORInheritColor | QORInheritAlpha);
    root->AddChild(*holder);
  }
  static const std::set<std::string> none;
  // One more than the number of the first call, so that the view doesn't start from the same
  // number as the first part.
  Dice dice(calls.empty() ? 0 : calls.front().number + 1, none);
  // Comes after all parts were added, since framing the view has to find them there.
  SetView(dice);
  Take(stage, road);
  stage.Draw();
}

std::string Tell(const char* what, const Model& model) {
  return std::string(what) + " in a unit of " + std::to_string(model.unit);
}

// In units of the model; E for nothing.
struct Finding {
  // False means that the other members still have their initial values. Only Touch sets the
  // distance, Click leaves it at 0.
  bool isFound = false;
  QORMathPoint point;
  double distance = 0;
};

// The vector from the origin to the hit is divided by the unit, so that findings of different
// models can be compared: 300 in a unit of 1000 becomes 0.3.
Finding Click(Model& model, float x, float y) {
  const Pick pick(model.stage.GetSupport(), x, y, 1);
  if (!pick.Best()) return {};
  return {true, QORMathPoint() + (pick.Best()->GetGlobalIntersectionPoint() - QORMathPoint()) / model.unit};
}

// Whether clicks into the pixel find something else. Where two edges lie just as near to the cursor, or one
// at the rim of the window, rounding decides; beside that place it doesn't.
bool ClicksDiffer(Model& usual, Model& other, int x, int y) {
  // Both places in the pixel must differ, so agreement at one of them is enough to pass. Only the
  // column moves, from 0.5 to 0.7, and the second place is tried only if the first differs.
  return std::ranges::all_of(std::array{0.5f, 0.7f}, [&](float within) {
    const float column = static_cast<float>(x) + within, row = static_cast<float>(y) + 0.5f;
    const Finding a = Click(usual, column, row), b = Click(other, column, row);
    // If neither click finds anything, both points are the initial ones and their distance is 0,
    // so that counts as equal.
    return a.isFound != b.isFound || a.point.DistanceTo(b.point) > 0.05;
  });
}

// The nearest contact of a ball in the middle that holds everything.
Finding Touch(Model& model) {
  // Centre and radius scale with the unit, and the distances are divided by it again, so the
  // result doesn't depend on it.
  QORPickPathList hits;
  QORPickingContactRender ball(model.stage.GetSupport(), 0, 0, 1, hits, At(0.1, 0.2, 1.5, model.unit),
                               static_cast<float>(9 * model.unit), {0, 0, 1});
  ball.Draw(model.stage.GetSupport().GetListOfViewpoint(), 0, 0);
  Finding nearest;
  for (const QORPickPath* const hit : hits.GetPickPathList()) {
    const double distance = hit->GetDistance() / model.unit;
    // The first hit is taken whatever its distance, since the initial 0 would otherwise win
    // against every positive one.
    if (!nearest.isFound || distance < nearest.distance)
      nearest = {true, QORMathPoint() + (hit->GetGlobalIntersectionPoint() - QORMathPoint()) / model.unit,
                 distance};
  }
  return nearest;
}

// Compares the model in a unit of 1 with the same one in 0.001 and in 1000: first the pictures,
// then clicks, the contact of a ball, and last the box. The first difference ends the question.
const Question units("units", [](const Calls& calls) {
  constexpr double Rounding = 1e-3;
  const Road road = static_cast<Road>(calls.empty() ? 0 : calls.front().number % 3);
  Model usual(calls, 1, road);
  for (const double unit : {1e-3, 1e3}) {
    Model other(calls, unit, road);
    const NamedPicture pictures[] = {{"usual", usual.stage.GetPixels()}, {"other", other.stage.GetPixels()}};
    // Rounding may decide how far a line shows that runs into a face at a low angle, but not in all units.
    const Answer looks = Compare(pictures[0], pictures[1], Tell("", other));
    if (!looks.difference.empty()) {
      // A difference counts only if it is also there in a unit that is a tenth larger, such as
      // 1100 beside 1000. If that picture matches the usual one, the remaining checks go on.
      const Model close(calls, 1.1 * unit, road);
      if (!Compare(pictures[0], {"close", close.stage.GetPixels()}).difference.empty()) return looks;
    }
    for (int y = 4; y < Stage::Height - 4; y += 9)
      for (int x = 4; x < Stage::Width - 4; x += 9) {
        // The colour is tested first because it is cheap, while one pixel may need four picks: two
        // places in two models.
        if (GetPlainColor(usual.stage, x, y) != 0 && ClicksDiffer(usual, other, x, y))
          return Answer{Tell("a click finds something else", other), {pictures[0], pictures[1]}};
      }
    const Finding a = Touch(usual), b = Touch(other);
    // Both distances are already in units of their models, so the tolerance needs no scaling here.
    if (a.isFound != b.isFound || std::abs(a.distance - b.distance) > Rounding)
      return Answer{Tell("a ball touches at another distance", other), {pictures[0], pictures[1]}};
    QORMathPoint low, high, otherLow, otherHigh;
    const bool hasBox = SUCCEEDED(usual.stage.MeasureBox(*usual.root, low, high));
    // The box is measured in the unit of each model, so the usual corners are scaled up or down
    // first, and the tolerance with them: in a unit of 1000 both corners together may be off by 1.
    // Two models without a box agree.
    if (hasBox != SUCCEEDED(other.stage.MeasureBox(*other.root, otherLow, otherHigh)) ||
        (hasBox && ((otherLow - low * unit).Norm() + (otherHigh - high * unit).Norm() > Rounding * unit)))
      return Answer{Tell("the box is another one", other), {pictures[0], pictures[1]}};
  }
  return Answer();
});

}  // namespace
