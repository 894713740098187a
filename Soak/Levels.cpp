// What is coarser from afar. Levels differ in shape, and not in colour.

#include "Scene.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DLodBagRep.h"
#include "reps/QOR3DLodRep.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

// The limit for a coarse level. 1e-9 is next to nothing, and 100 is far beyond parts that measure
// about a unit, so the outer two choices hardly depend on the distance.
float ChooseSag(Dice& dice) {
  return dice.One<float>("sag", {{"always", 1e-9f}, {"afar", 0.03f}, {"never", 100}});
}

// A square around the origin in the plane z = 0, with sides of twice the size: 0.7 puts its
// corners at -0.7 and 0.7. They run counterclockwise seen from above, which fits the normal.
QOR3DFaceGP* MakeFace(float size) {
  const float points[] = {-size, -size, 0, size, -size, 0, size, size, 0, -size, size, 0}, up[] = {0, 0, 1};
  return MakeFlatFace(points, up);
}

// One that has its levels in itself.
QOR3DRep* MakeBody(Dice& dice) {
  // Both levels share this colour, so only their sizes, 0.7 and 0.6, tell which one was drawn.
  const auto look = QORGraphicAttributeSet::FromRGBA(0xFF8000FF, QORTypeSkin);
  QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
  body->AddGeomFace(MakeFace(0.7f), QORAllocateAttributes(look));
  body->AddLOD(MakeFace(0.6f), QORAllocateAttributes(look), ChooseSag(dice));
  if (dice.Chance("compact", 2)) body->SetEditMode(0);
  return body;
}

const Parts parts = {{"levels", [](Dice& dice) -> QOR3DRep* {
                        if (dice.Chance("ofBody", 2)) return MakeBody(dice);
                        QOR3DLodRep* const levels = QOR3DLodRep::CreateRep();
                        // A host may fill a level after it was added.
                        QOR3DBagRep* const fine = QOR3DBagRep::CreateRep();
                        // The ball goes into the bag either before the bag becomes a level or
                        // after both levels are there, never twice.
                        const bool isLate = dice.Chance("late", 3);
                        if (!isLate) fine->AddChild(*MakeBall(0, 0, 0, 0.7f, 0xFF8000FF));
                        levels->AddLod(fine, 0);
                        levels->AddLod(MakeSquare(0, 0, 0, 0.6f, 0xFF8000FF), ChooseSag(dice));
                        if (isLate) fine->AddChild(*MakeBall(0, 0, 0, 0.7f, 0xFF8000FF));
                        return levels;
                      }}};

// Only the coarse level is made here. What hangs in the bag comes from the scene.
const Bags bags = {{"levelbag", [](Dice& dice) -> QOR3DBagRep* {
                      QOR3DLodBagRep* const bag = QOR3DLodBagRep::CreateRep();
                      if (dice.Chance("coarse", 2))
                        bag->AddLodRep(MakeSquare(0, 0, 0, 0.6f, 0xFF8000FF), ChooseSag(dice));
                      return bag;
                    }}};

}  // namespace
