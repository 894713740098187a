/*
 * Lists helper objects such as lines, curves, points, axes, planes and a lattice, so that a test
 * can run the same checks over them. An entry of kinds has a name for messages, a function that
 * makes a new rep at each call, and traits that tell in which ways the rep departs from a plain
 * one. The functions above the list build the reps that need more than one call or come in
 * variants.
 */
#pragma once

#include <utility>
#include <vector>

#include "Math/QORMathTransformation.h"
#include "System/QORHolder.h"
#include "clouds/QOR3DUniformLatticeRep.h"
#include "geometry/QOR4x4Matrix.h"
#include "primitives/QOR3DArcEllipseGP.h"
#include "primitives/QOR3DLineGP.h"
#include "reps/QOR3DArcEllipseRep.h"
#include "reps/QOR3DAxisRep.h"
#include "reps/QOR3DAxisSystemRep.h"
#include "reps/QOR3DCloudOfPointsRep.h"
#include "reps/QOR3DCurveRep.h"
#include "reps/QOR3DLineRep.h"
#include "reps/QOR3DPlanRep.h"
#include "reps/QOR3DPointRep.h"
#include "reps/QOR3DProjectionBagRep.h"
#include "reps/QOR3DReferencePlaneRep.h"
#include "reps/QOR3DScalePlaneRep.h"
#include "reps/QORGroundRep.h"
#include "support/Stage.h"

// What a scene holds beside its bodies, each within a unit of the origin.
namespace HelperReps {

constexpr QORMathDirectionf X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);
// Off the zero point, so that a position that gets lost shows. Both fractions are exact in binary.
constexpr QORMathPointf Origin(0.125f, 0.25f, 0);

// With elements, picks tell which of them was hit.
enum Trait { KeepsItsPixels = 1, NotPickable = 2, PlacesItself = 4, HasElements = 8, IsInvisible = 16 };
// The traits are Trait bits joined with |, and 0 for a rep that has none of them.
struct Kind {
  const char* name;
  QOR3DRep* (*make)();
  int traits = 0;
};

inline QOR3DRep* MakeLine() {
  return QOR3DLineRep::CreateRep(Origin, {-0.5f, 0.5f, 0});
}

// A roof, and from this sag on only its base.
inline QOR3DRep* MakeCurve(float coarseSag = 100) {
  const float fine[] = {-0.5f, 0, 0, 0, 0.5f, 0, 0.5f, 0, 0}, coarse[] = {-0.5f, 0, 0, 0.5f, 0, 0};
  QOR3DCurveRep* const curve = QOR3DCurveRep::CreateRep();
  // The points are copied because both arrays end with this function. The fine line of three
  // points starts at sag 0, the one of two points at coarseSag.
  curve->AddWireframeLOD(0, new QOR3DPolylineGP(fine, 3, QORCopyPoints), 0);
  curve->AddWireframeLOD(5, new QOR3DPolylineGP(coarse, 2, QORCopyPoints), coarseSag);
  return curve;
}

inline QOR3DRep* MakeReferencePlane(bool zoomable) {
  QOR3DReferencePlaneProperties properties;
  properties.SetZoomable(zoomable), properties.SetAutoSize(1), properties.SetRangeScaleFactor(0.03f);
  // The label goes beyond ASCII: five letters, but seven bytes in UTF-8.
  properties.SetLabel("Größe");
  return QOR3DReferencePlaneRep::CreateRep(properties);
}

// A few balls in a row that bends.
inline QOR3DRep* MakeLattice() {
  // Three whole numbers a cell, five cells: three along x, then one step in y and one in z.
  const int cells[] = {0, 0, 0, 1, 0, 0, 2, 0, 0, 2, 1, 0, 2, 1, 1};
  // Steps of 0.3 from (-0.4, -0.2, 0), so the last cell (2, 1, 1) lands at (0.2, 0.1, 0.3).
  const QORMathTransformation grid({0.3, 0, 0}, {0, 0.3, 0}, {0, 0, 0.3}, {-0.4, -0.2, 0});
  const QORHolder<QOR3DCustomRep> ball(MakeBall(0, 0, 0, 0.12f, 0xFF0000FF));
  return QOR3DUniformLatticeRep::CreateRep(ball.get(), &grid, 5, cells, true);
}

// A plain function pointer is stored, so the lambdas can't capture. Those that return a derived
// type directly must name QOR3DRep* as their result, or they wouldn't convert to make. Some kinds
// come twice, fixed and zoomable, and differ in KeepsItsPixels: a new entry needs the traits of
// its own variant.
inline const std::vector<Kind> kinds = {
    {"ellipse",
     []() -> QOR3DRep* { return QOR3DArcEllipseRep::CreateRep(Origin, Z, 0.7f, 0.3f, X, 5.5f, 3, 0); }},
    {"circle", []() -> QOR3DRep* { return MakeRep(new QOR3DArcCircleGP(Origin, Z, 0.5f, X, 0, 4, 0), {}); },
     HasElements},
    {"fixed circle",
     []() -> QOR3DRep* {
       auto* const circle = QOR3DArcCircleRep::CreateRep({}, Z, 8, X, 0, 4, 0);
       // Sets this circle apart from the one above, which has no fixed size and lacks
       // KeepsItsPixels.
       circle->FixArc(1);
       return circle;
     },
     KeepsItsPixels},
    {"line", MakeLine},
    {"curve", [] { return MakeCurve(); }},
    {"point", []() -> QOR3DRep* { return QOR3DPointRep::CreateRep({}, FULLSQUARE); }, KeepsItsPixels},
    {"points",
     []() -> QOR3DRep* {
       const float points[] = {-0.5f, 0, 0, 0, 0.5f, 0, 0.5f, 0, 0};
       return QOR3DCloudOfPointsRep::CreateRep(points, 3, PLUS);
     }},
    {"plan", []() -> QOR3DRep* { return QOR3DPlanRep::CreateRep({}, X, Y, 40); }, KeepsItsPixels},
    {"axes", []() -> QOR3DRep* { return QOR3DAxisRep::CreateRep(QOR4x4Matrix(), 12, "u", 9, "v", 7, "w"); },
     KeepsItsPixels},
    {"axis system", []() -> QOR3DRep* { return QOR3DAxisSystemRep::CreateRep({}, X, Y, Z); },
     KeepsItsPixels | HasElements},
    {"zoomable axis system", []() -> QOR3DRep* { return QOR3DAxisSystemRep::CreateRep({}, X, Y, Z, 1); },
     HasElements},
    {"mono plane", []() -> QOR3DRep* { return QOR3DAxisSystemRep::CreateRep({}, X, Y); },
     KeepsItsPixels | HasElements},
    {"reference plane", [] { return MakeReferencePlane(true); }, HasElements},
    {"fixed reference plane", [] { return MakeReferencePlane(false); }, KeepsItsPixels | HasElements},
    {"ground",
     []() -> QOR3DRep* {
       QORGroundRep* const ground =
           QORGroundRep::CreateRep(Origin, QORMathDirectionf(1, 1, 1), 0.5f, 1, 0, 4, 1, 1);
       // Moves the ground after it was made, so the shift is part of what gets tested.
       ground->Translate(0.25f);
       return ground;
     }},
    {"scale plane", []() -> QOR3DRep* { return QOR3DScalePlaneRep::CreateRep(13, 30, 20, 5, 5); },
     NotPickable | PlacesItself},
    {"lattice", [] { return MakeLattice(); }},
    {"projection bag",
     []() -> QOR3DRep* {
       QOR3DProjectionBagRep* const bag = QOR3DProjectionBagRep::CreateRep();
       // The lines below run from x = 3 to x = 5, far from the origin. Where they show is up to
       // this relative position and scale, hence PlacesItself.
       bag->SetRelativePosition(0.75f, 0.25f), bag->SetRelativeScale(-0.2f);
       bag->AddChild(QOR3DLineRep::CreateRep({3, 0, 0}, {4, 0, 0}));
       bag->AddChild(QOR3DLineRep::CreateRep({4, 0, 0}, {5, 0, 0}));
       return bag;
     },
     PlacesItself},
};

}  // namespace HelperReps
