// A part with what is infinite, or no number, spoils no other one: all of them show, are picked and measured
// as without it.

#include <algorithm>
#include <cmath>

#include "Question.h"
#include "geometry/CreateBoundingSphere.h"
#include "geometry/QOR4x4Matrix.h"
#include "primitives/QOR3DFaceGP.h"
#include "support/Roads.h"

namespace {

QOR3DRep* MakeBroken(Dice& dice) {
  const float odd =
      dice.One<float>("number", {{"infinite", INFINITY}, {"minusInfinite", -INFINITY}, {"none", NAN}});
  switch (dice.Below("what", 4)) {
    case 0: {
      const float corners[] = {odd, 0, 0, 0, odd, 0, 0, 0, odd}, normal[] = {0, 0, 1};
      QOR3DCustomRep* const rep = MakeRep(MakeFlatFace(corners, normal), FaceLook(0xFF00FFFF));
      rep->SetBoundingElement(QORGetSphereAround(corners, 3));
      return rep;
    }
    case 1: {
      QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep();
      rep->SetBoundingElement({QORMathPointf(odd, 0, 0), 1});
      return rep;
    }
    case 2: {
      QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep();
      rep->SetBoundingElement({QORMathPointf(), odd});
      return rep;
    }
    default:
      return MakeBag(QOR4x4Matrix(QORMathVectorf(odd, 0, 0)), MakeBall(0, 0, 0, 1, 0xFF00FFFF));
  }
}

// Before all others, as who measures many often begins with the first.
void AddFirst(QOR3DBagRep& bag, QOR3DRep& rep) {
  std::vector<QORHolder<QORRep>> others;
  for (QORRep* const child : *bag.GetChildren()) others.push_back(QORHold(child));
  for (const auto& child : others) bag.RemoveChild(*child);
  bag.AddChild(rep);
  for (const auto& child : others) bag.AddChild(*child);
}

// Of two lines within a pixel a click may tell either, on both sides of a symmetrical part.
size_t CountOthers(const std::vector<QORMathPoint>& hits, const std::vector<QORMathPoint>& others) {
  constexpr double Pixel = 1. / Stage::PixelsPerUnit;
  size_t count = 0;
  for (size_t i = 0; i < hits.size(); ++i) count += !(hits[i].DistanceTo(others[i]) <= Pixel);
  return count;
}

const Question broken("broken", [](const Calls& calls) {
  const std::set<std::string> plain;
  const uint32_t number = calls.empty() ? 0 : calls.front().number;
  for (const Road road : {DisplayLists, DrawInformation, Engine}) {
    Scene sound(calls), odd(calls);
    Dice same(number, plain), dice(number, plain);  // both choose one bag
    AddFirst(sound.ChooseBag(same), *QOR3DBagRep::CreateRep());
    AddFirst(odd.ChooseBag(dice), *MakeBroken(dice));
    for (Scene* const scene : {&sound, &odd}) {
      Take(scene->stage, road);
      scene->stage.Draw();
    }
    // Which of two lines or edge-on faces wins depends on how far the scene reaches, here and for a click.
    const NamedPicture without("without", sound.stage.GetPixels());
    const Answer answer = Compare(without, SettleContacts(sound, without, {"with", odd.stage.GetPixels()}),
                                  std::string(" by ") + roadNames[road], 2);
    if (!answer.difference.empty()) return answer;
    if (CountOthers(Click(sound), Click(odd)) > 1) return Answer{"clicks find something else", {}};
    QORMathPoint box[4];
    sound.stage.MeasureBox(sound.GetRoot(), box[0], box[1]);
    odd.stage.MeasureBox(odd.GetRoot(), box[2], box[3]);
    if (!AreClose(box[0], box[2]) || !AreClose(box[1], box[3])) return Answer{"the box is another one", {}};
    if (!(sound.GetRoot().GetBoundingElement() == odd.GetRoot().GetBoundingElement()))
      return Answer{"the bounds are others", {}};
  }
  return Answer();
});

}  // namespace
