// What a host holds by references of his own outlives edits, scenes and windows, with these references, and
// looks the same in each.

#include <algorithm>
#include <iterator>

#include "Question.h"
#include "System/QORHolder.h"

namespace {

struct Held {
  int place;
  QORHolder<QORRep> rep;
};

// The host's, those of the bags around it, and that of its creation while it is still there.
uint32_t CountReferences(const QORRep& rep) {
  return 1 + rep.GetNbParents() + rep.BelongsToGraph();
}

Answer Tell(const Held& held, const std::string& when) {
  return {"what " + std::to_string(held.place) + " made, a " + held.rep->IsA() + ", has " +
              std::to_string(held.rep->GetRefCount()) + " references " + when + ", not " +
              std::to_string(CountReferences(*held.rep)),
          {}};
}

const Question held("held", [](const Calls& calls) {
  std::vector<Held> all;
  {
    Scene scene({});
    for (const Call& call : calls) {
      scene.Play(call);
      scene.stage.Draw();
      if (const auto made = scene.GetNodes().find(call.place); made != scene.GetNodes().end())
        for (QOR3DRep* const rep : {made->second.rep, static_cast<QOR3DRep*>(made->second.holder)})
          if (rep) all.push_back({call.place, QORHold<QORRep>(rep)});
      // Marks and the like hold some as well.
      for (const Held& each : all)
        if (each.rep->GetRefCount() < CountReferences(*each.rep))
          return Tell(each, "after " + std::to_string(call.place));
    }
  }
  Calls states;
  std::ranges::copy_if(calls, std::back_inserter(states),
                       [](const Call& call) { return States::GetAll().contains(call.kind); });
  Picture first;
  for (const char* const when : {"after the first scene", "after the second one", "after the third one"}) {
    for (const Held& each : all)
      if (each.rep->GetRefCount() != CountReferences(*each.rep)) return Tell(each, when);
    Scene scene(states);
    for (const Held& each : all)
      if (each.rep->GetNbParents() == 0) scene.GetRoot().AddChild(*each.rep);
    ShowAs(scene.stage, QORViewFaces | QORViewEdges | QORViewMaterials);
    scene.stage.Draw();
    if (first.empty()) first = scene.stage.GetPixels();
    const Answer answer =
        Compare({"first", first}, {"later", scene.stage.GetPixels()}, std::string(" in the scene ") + when);
    if (!answer.difference.empty()) return answer;
  }
  return Answer();
});

}  // namespace
