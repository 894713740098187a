// Parts that are known by their measures.

#include "Scene.h"
#include "builders/VisSolids.h"
#include "geometry/QOR4x4Matrix.h"
#include "reps/QOR3DArcEllipseRep.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "shapes/QOR3DCuboidRep.h"
#include "shapes/QOR3DCylinderRep.h"
#include "shapes/QOR3DSimpleShapeReps.h"
#include "shapes/QOR3DTorusRep.h"
#include "support/HelperReps.h"

namespace {

// Returns the rep it was given, so that a creation can be wrapped in it. MakeHelper doesn't use
// it, so helpers keep the look they are made with.
QOR3DRep* Paint(QOR3DRep* rep, Dice& dice) {
  rep->SetGraphicAttributeSet(FaceLook(dice.Color("color")));
  return rep;
}

// Symbols, curves, planes and lattices.
QOR3DRep* MakeHelper(Dice& dice, bool keepsItsPixels) {
  std::vector<std::pair<const char*, QOR3DRep* (*)()>> kinds;
  // Compares the trait as a bool, since the masked bit may have a value other than 1 and would
  // then never equal true. Each kind lands in one of the two lists, "helper" or "symbol", and
  // never in both.
  for (const HelperReps::Kind& kind : HelperReps::kinds)
    if (bool(kind.traits & HelperReps::KeepsItsPixels) == keepsItsPixels)
      kinds.emplace_back(kind.name, kind.make);
  return dice.One("kind", kinds)();
}

using Make = QOR3DRep* (*)();

// Stands outside the functions because the lambdas that use it must capture nothing: only then do
// they convert to plain function pointers.
const QORMathAxis frame(QORMathPoint(0, 0, 0), QORMathDirection(1, 0, 0), QORMathDirection(0, 1, 0),
                        QORMathDirection(0, 0, 1));

// Constructing this table enters its lines in Parts::GetAll, before main can make a scene. A name
// used again in another table of parts would replace the line here, or be replaced by it,
// depending on which is constructed last.
const Parts parts = {
    {"helper", [](Dice& dice) { return MakeHelper(dice, false); }},
    {"symbol", [](Dice& dice) { return MakeHelper(dice, true); }},
    {"cylinder",
     [](Dice& dice) {
       // The lambdas state their return type, so that they convert to Make whatever type a
       // CreateRep returns.
       const Make make = dice.One<Make>(
           "as",
           {{"cylinder",
             []() -> QOR3DRep* {
               // Stays within the unit that Parts asks for: the rim is at most √(0.8² + 0.5²),
               // about 0.94, from the origin.
               return QOR3DCylinderRep::CreateRep({0, 0, -0.8f}, {0, 0, 0.8f}, 0.5f, nullptr);
             }},
            {"bend", []() -> QOR3DRep* { return QOR3DTorusRep::CreateRep(frame, 0.6, 0.2, 1, 5, 0); }}});
       return Paint(make(), dice);
     }},
    // In units of its own.
    {"built",
     [](Dice& dice) -> QOR3DRep* {
       // Measures and sag are multiplied by unit, and the bag around the part by 1 / unit. With
       // "thousandth", a radius of 0.5 is built as 0.0005 and shown as 0.5 again. As the sag
       // shrinks along with it, the shape is divided as finely as in usual units.
       const double unit = dice.One<double>("unit", {{"usual", 1}, {"thousandth", 1e-3}, {"thousand", 1e3}}),
                    sag = dice.One<double>("sag", {{"fine", 0.003}, {"coarse", 0.05}}) * unit,
                    back = 1 / unit;
       const auto make = dice.One<QOR3DRep* (*)(double unit, double sag)>(
           "as",
           {{"tube",
             [](double unit, double sag) {
               return CreateVis3DTube({0, 0, -0.7 * unit}, {0, 0, 1.4 * unit}, 0.5 * unit, 0.3 * unit, sag);
             }},
            {"cone",
             [](double unit, double sag) {
               return CreateVis3DCone({0, 0, -0.7 * unit}, {0, 0, 0.7 * unit}, 0.5 * unit, 0.2 * unit, sag);
             }},
            {"arc", [](double unit, double) -> QOR3DRep* {
               // An arc takes no sag. The parameter stays, unnamed, so that the lambda fits the
               // same pointer type as the other two.
               const auto radius = static_cast<float>(0.7 * unit);
               return QOR3DArcEllipseRep::CreateRep({}, {0, 0, 1}, radius, radius / 2, {1, 0, 0}, 0, 5, 0);
             }}});
       // The colour goes to the part inside, not to this bag. Play treats the bag as the part and
       // puts a holder of its own around it, so the scaling here doesn't mix with the placing.
       return MakeBag(QOR4x4Matrix(QORMathVector(back, 0, 0), QORMathVector(0, back, 0),
                                   QORMathVector(0, 0, back), QORMathVector()),
                      Paint(make(unit, sag), dice));
     }},
    {"solid",
     [](Dice& dice) {
       const Make make = dice.One<Make>(
           "as", {{"cuboid",
                   []() -> QOR3DRep* {
                     // The corner is minus half of the edges, which centres the cuboid on the
                     // origin: x runs from -0.4 to -0.4 + 0.8 = 0.4.
                     return QOR3DCuboidRep::CreateRep({-0.4f, -0.5f, -0.6f}, {0.8f, 0, 0}, {0, 1, 0},
                                                      {0, 0, 1.2f}, 1);
                   }},
                  {"wired",
                   []() -> QOR3DRep* {
                     return QOR3DCuboidRep::CreateRep(QOR3DCuboidRep::AllSides | QOR3DCuboidRep::AllEdges);
                   }},
                  {"cone",
                   []() -> QOR3DRep* {
                     return QOR3DSimpleConeRep::CreateRep({}, {0, 0, 1}, 0.5f, 12);
                   }},
                  {"sphere", []() -> QOR3DRep* { return QOR3DSimpleSphereRep::CreateRep({}, 0.6f, 12); }}});
       return Paint(make(), dice);
     }},
    {"canonical",
     [](Dice& dice) {
       // Whatever is listed here must derive from QOR3DCanonicalRep, because the static_cast below
       // isn't checked. A shape of another class belongs under "solid".
       const Make make = dice.One<Make>(
           "shape",
           {{"cuboid",
             []() -> QOR3DRep* {
               return QOR3DCanonicalCuboidRep::CreateRep({-0.4f, -0.5f, -0.6f}, {0.8f, 0, 0}, {0, 1, 0},
                                                         {0, 0, 1.2f});
             }},
            {"sphere", []() -> QOR3DRep* { return QOR3DCanonicalSphereRep::CreateRep({}, 0.7f); }},
            {"cone",
             []() -> QOR3DRep* {
               return QOR3DCanonicalConeRep::CreateRep({0, 0, -0.6f}, {0, 0, 0.6f}, 0.6, 0.2);
             }},
            {"cylinder",
             []() -> QOR3DRep* {
               return QOR3DCanonicalCylinderRep::CreateRep({0, 0, -0.6f}, {0, 0, 0.6f}, 0.4);
             }},
            {"torus",
             []() -> QOR3DRep* {
               // The small measure comes before the large one here, the other way round than for
               // QOR3DTorusRep above.
               return QOR3DCanonicalTorusRep::CreateRep({}, {0, 0, 1}, 0.2, 0.5);
             }},
            {"bend",
             []() -> QOR3DRep* { return QOR3DCanonicalPartialTorusRep::CreateRep(frame, 0.2, 0.5, 4); }},
            {"patch",
             []() -> QOR3DRep* {
               return QOR3DCanonicalPartialSphereRep::CreateRep(frame, 0.7, 0.5, 4, -0.2, 0.9);
             }},
            {"pipe", []() -> QOR3DRep* {
               // The two directions point outwards along the end segments: the last one runs from
               // (0, 0, 0) to (0.5, 0.5, 0), thus along (1, 1, 0).
               return QOR3DCanonicalCurvedPipeRep::CreateRep({{-0.7, 0, 0}, {0, 0, 0}, {0.5, 0.5, 0}}, 0.2,
                                                             {-1, 0, 0}, {1, 1, 0});
             }}});
       QOR3DRep* const rep = make();
       // Set before the rep is handed on, so it already has its sag when Play adds it to the
       // scene.
       static_cast<QOR3DCanonicalRep*>(rep)->SetGeomSag(
           dice.One<float>("sag", {{"usual", 0}, {"fine", 0.002f}, {"coarse", 0.04f}}));
       return Paint(rep, dice);
     }},
};

}  // namespace
