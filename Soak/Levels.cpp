// What is coarser from afar. Levels differ in shape, and not in colour.

#include "Scene.h"
#include "reps/QOR3DLodBagRep.h"
#include "reps/QOR3DLodRep.h"

namespace {

float ChooseSag(Dice& dice) {
  return dice.One<float>("sag", {{"always", 1e-9f}, {"afar", 0.03f}, {"never", 100}});
}

const Parts parts = {{"levels", [](Dice& dice) -> QOR3DRep* {
                        QOR3DLodRep* const levels = QOR3DLodRep::CreateRep();
                        // A host may fill a level after it was added.
                        QOR3DBagRep* const fine = QOR3DBagRep::CreateRep();
                        const bool isLate = dice.Chance("late", 3);
                        if (!isLate) fine->AddChild(*MakeBall(0, 0, 0, 0.7f, 0xFF8000FF));
                        levels->AddLod(fine, 0);
                        levels->AddLod(MakeSquare(0, 0, 0, 0.6f, 0xFF8000FF), ChooseSag(dice));
                        if (isLate) fine->AddChild(*MakeBall(0, 0, 0, 0.7f, 0xFF8000FF));
                        return levels;
                      }}};

const Bags bags = {{"levelbag", [](Dice& dice) -> QOR3DBagRep* {
                      QOR3DLodBagRep* const bag = QOR3DLodBagRep::CreateRep();
                      if (dice.Chance("coarse", 2))
                        bag->AddLodRep(MakeSquare(0, 0, 0, 0.6f, 0xFF8000FF), ChooseSag(dice));
                      return bag;
                    }}};

}  // namespace
