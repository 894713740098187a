// While a host works on a scene, the engine shows in each frame what display lists do; and what the host
// takes back leaves no trace.

#include <functional>

#include "Question.h"
#include "filters/QORVisAnnotation.h"
#include "geometry/QOR4x4Matrix.h"
#include "reps/QOR3DFilterBagRep.h"
#include "scenegraph/QORSGReadWriteTransaction.h"
#include "scenegraph/QORSceneGraph.h"
#include "support/Roads.h"

namespace {

// Takes back what was done; empty when nothing was.
using Undo = std::function<void()>;

// The undo adds the opposite shift instead of putting back the old matrix, so moves of one bag may
// overlap and end in any order. Shifts by 2 and then by -1, with the first taken back, leave -1.
Undo Move(Scene&, Scene::Node node, Dice& dice) {
  const float x = dice.Between("wayX", -3, 3, 2), y = dice.Between("wayY", -1, 1, 0);
  const auto move = [&bag = static_cast<QOR3DBagRep&>(node.GetTop())](float x, float y) {
    const QOR4x4Matrix former = bag.GetMatrix() ? *bag.GetMatrix() : QOR4x4Matrix();
    bag.SetMatrix(former * QOR4x4Matrix(QORMathVectorf(x, y, 0)));
  };
  move(x, y);
  return [=] { move(-x, -y); };
}

Undo TakeOut(Scene& scene, Scene::Node node, Dice&) {
  QOR3DRep& top = node.GetTop();
  // While another window shows the scene, the root has a parent too, so asking for parents alone
  // wouldn't spare it. A top that an earlier deed took out has none, and then there is nothing to
  // undo.
  if (&top == &scene.GetRoot() || top.GetNbParents() == 0) return {};
  QORRep* const parent = top.GetRepParents(0);
  parent->RemoveChild(top);
  return [parent, &top] { parent->AddChild(top); };
}

// The removal is rolled back before the transaction closes, so the scene should look as if nothing
// had happened, and there is no undo to give back.
Undo RollBack(Scene& scene, Scene::Node node, Dice&) {
  QORSceneGraph& graph = *scene.stage.GetViewpoint().GetSceneGraph();
  QORSGReadWriteTransaction* edit = nullptr;
  if (&node.GetTop() == &scene.GetRoot() || FAILED(graph.CreateReadWriteTransaction(edit))) return {};
  edit->RemoveRep(&node.GetTop(), 0);
  edit->Rollback();
  graph.CloseTransaction(edit);
  return {};
}

// This and the next two take themselves back the second time.
Undo Hide(Scene&, Scene::Node node, Dice&) {
  // Reads the mode anew at each call. Two of these on one part thus cancel out while both last,
  // and either may end first.
  const auto hide = [rep = node.rep] { rep->SetShowMode(!rep->GetRepGAS().GetShowMode(), 0); };
  return hide(), hide;
}

Undo Highlight(Scene&, Scene::Node node, Dice&) {
  const auto highlight = [rep = node.rep] { rep->SetHighlightMode(!rep->GetRepGAS().GetHighlightMode(), 0); };
  return highlight(), highlight;
}

Undo Batch(Scene& scene, Scene::Node node, Dice& dice) {
  // The dice are copied into the function. The first run below works on a further copy, so the
  // undo starts from the same dice and makes the same choices again.
  const auto batch = [&scene, node, dice]() mutable { Changes::GetAll().at("batch")(node, dice, scene); };
  return Undo(batch)(), batch;
}

Undo Filter(Scene&, Scene::Node node, Dice& dice) {
  QOR3DFilterBagRep* const bag = node.FindFilterBag();
  if (!bag) return {};
  const char* const kinds[] = {"planes", "sections", "spheres", "volumes", "faint", "dressed"};
  const auto makeBag = Bags::GetAll().at(kinds[dice.Below("kind", std::size(kinds))]);
  auto* const source = static_cast<QOR3DFilterBagRep*>(makeBag(dice));
  QORVisFilter* const filter = source->GetFilters().front().get();
  // The filter moves over by its raw pointer, so it must be in this bag before its source is
  // destroyed. The undo finds it by the same pointer.
  bag->AddFilter(filter);
  source->Destroy();
  return [=] { bag->RemoveFilter(filter); };
}

Undo Annotate(Scene& scene, Scene::Node node, Dice& dice) {
  QOR3DFilterBagRep* const bag = node.FindFilterBag();
  if (!bag) return {};
  Changes::GetAll().at("annotate")(node, dice, scene);
  // The change has just added its annotation, so it is the last filter of the bag.
  auto* const annotation = static_cast<QORVisAnnotation*>(bag->GetFilters().back().get());
  return [=] {
    // A plain annotation is emptied and stays in the bag, another one leaves it. The cast to void
    // gives both branches the same type.
    annotation->GetMode() == QORVisAnnotation::Plain ? annotation->Clear()
                                                     : void(bag->RemoveFilter(annotation));
  };
}

Undo OpenWindow(Scene& scene, Scene::Node, Dice& dice) {
  // Shared, because a std::function must be copyable and so can't hold a unique_ptr.
  const std::shared_ptr<Scene> window = scene.OpenWindow();
  Take(window->stage, dice.Chance("byEngine", 2) ? Engine : DisplayLists);
  window->GetRoot().AddChild(scene.GetRoot());
  window->stage.Draw();
  return [window] { window->stage.Draw(); };  // it closes with this
}

// What a host does with a part or a bag for a while.
using Deed = std::pair<const char*, Undo (*)(Scene& scene, Scene::Node node, Dice& dice)>;
const Deed moving = {"move", Move};
const std::vector<Deed> deeds = {moving,
                                 {"takeOut", TakeOut},
                                 {"rollBack", RollBack},
                                 {"hide", Hide},
                                 {"highlight", Highlight},
                                 {"batch", Batch},
                                 {"filter", Filter},
                                 {"annotate", Annotate},
                                 {"openWindow", OpenWindow}};

const std::set<std::string> none;

// One scene by display lists, and one by the engine. Whatever is done is done to both, and shown.
class Work {
 public:
  // Plays the calls one by one and draws after each, so a difference is found at the step that
  // brings it.
  explicit Work(const Calls& calls) {
    Take(_scenes[1].stage, Engine);
    for (const Call& call : calls) {
      for (Scene& scene : _scenes) {
        scene.Play(call);
        scene.stage.GetSupport().SetCullingPrecision(0);  // of what is small, the engine shows more
      }
      Draw();
    }
  }

  void Begin(const Deed& deed, int place, uint32_t number) {
    Begun& begun = _begun.emplace_back();
    for (Scene& scene : _scenes) {
      // New dice from the same number for each scene, so that both get the same choices. Shared
      // dice would go on rolling for the second scene, and the two would differ by that alone.
      Dice dice(number, none);
      begun.undos.push_back(deed.second(scene, scene.GetNodes().at(place), dice));
      begun.story = std::string(deed.first) + ' ' + std::to_string(place);
      for (const auto& [choice, value] : dice.GetChoices()) begun.story += ' ' + choice + '=' + value;
    }
    _story += ", " + begun.story;
    Draw();
  }
  // Later deeds move down by one place, so an index is good only until the next end. The story is
  // read before the deed is erased, and erasing also drops what the undo holds, such as a window,
  // before the next frame.
  void End(size_t which) {
    for (const Undo& undo : _begun[which].undos)
      if (undo) undo();
    _story += ", no more " + _begun[which].story;
    _begun.erase(_begun.begin() + which);
    Draw();
  }
  size_t CountBegun() const { return _begun.size(); }

  Scene& GetScene() { return _scenes[0]; }
  const Picture& GetPicture(Road road) const { return _scenes[road == Engine].stage.GetPixels(); }
  // The first difference between them.
  const Answer& GetAnswer() const { return _answer; }
  const std::string& GetStory() const { return _story; }

 private:
  void Draw() {
    // After the first difference nothing is drawn or compared any more, so the answer keeps the
    // pictures and the story of that moment.
    if (!_answer.difference.empty()) return;
    for (Scene& scene : _scenes) scene.stage.Draw();
    _answer = CompareButContacts(_scenes[0], {"lists", GetPicture(DisplayLists)},
                                 {"engine", GetPicture(Engine)}, _story);
  }

  struct Begun {
    std::string story;
    std::vector<Undo> undos;
  };
  // Declared before the begun deeds and so destroyed after them: undos that are left refer to
  // these scenes.
  Scene _scenes[2] = {Scene({}), Scene({})};
  std::vector<Begun> _begun;
  std::string _story;
  Answer _answer;
};

const Question followed("followed", [](const Calls& all) {
  const Calls calls = LeaveOutKnown({"followed", "roads", "edits"}, all);
  Work work(calls);
  std::vector<int> places;
  for (const auto& [place, node] : work.GetScene().GetNodes()) places.push_back(place);
  // Moves each place there and back once before the pictures to compare with are taken, so a bag
  // that had no matrix has one by then.
  for (const int place : places) {
    work.Begin(moving, place, place);
    work.End(0);
  }
  const Picture before[] = {work.GetPicture(DisplayLists), work.GetPicture(Engine)};
  // Each host does a few kinds of things, which so meet more often.
  std::vector<Deed> favourites;
  // The first word is kept for the deed at hand and changes with each call; the favourites follow
  // it.
  std::vector<std::string> words(1);
  Dice host(calls.empty() ? 0 : calls[0].number, none);
  for (int i = 0; i < 3; ++i) {
    favourites.push_back(deeds[host.Below("deed", std::ssize(deeds))]);
    words.push_back(favourites.back().first);
  }
  for (const uint32_t round : {0, 1})
    for (const Call& call : calls) {
      const uint32_t number = call.number + round;
      Dice dice(number, none);
      const Deed& deed = favourites[dice.Below("deed", std::ssize(favourites))];
      words[0] = std::string("by=") + deed.first;
      if (IsLeftOut("followed", work.GetScene(), words)) continue;
      work.Begin(deed, places[dice.Below("place", std::ssize(places))], number);
      // A number from 0 to 5 that ends a deed only if so many have begun. With two open, 0 and 1
      // end one and the others let both go on; with six open one is sure to end, so there are
      // never more.
      const size_t which = dice.Below("end", 6);
      if (which < work.CountBegun()) work.End(which);
    }
  while (work.CountBegun() > 0) work.End(0);
  if (!work.GetAnswer().difference.empty()) return work.GetAnswer();
  // Each road is compared with its own earlier picture, as the two were compared with each other
  // all along.
  for (const Road road : {DisplayLists, Engine}) {
    const Answer answer = CompareButContacts(
        work.GetScene(), {"before", before[road == Engine]}, {"after", work.GetPicture(road)},
        std::string(" by ") + roadNames[road] + " when all is taken back" + work.GetStory());
    if (!answer.difference.empty()) return answer;
  }
  return Answer();
});

}  // namespace
