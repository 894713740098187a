// What a host holds references on outlives the windows that showed it, and looks the same in the next one.

#include "Question.h"
#include "graph/QORRepWeakRef.h"

namespace {

// Checks that parts survive the closing of windows when a host keeps its own references on them.
// The host scene gives up its tops, and three windows in turn take them, draw and close. After
// each, the picture must match the first window's, and each held part must have the reference
// count it had after the first one.
struct HeldPart {
  int place;
  QORRep_WR rep;
  unsigned references = 0;  // after the first window
};

const Question kept("kept", [](const Calls& calls) {
  Scene host(calls);
  QOR3DBagRep& root = host.GetRoot();
  std::vector<HeldPart> all;
  for (const auto& [place, node] : host.GetNodes())
    if (place != 0) node.GetTop().AddRef(), all.push_back({place, &node.GetTop()});
  std::vector<QORRep*> tops;
  // The tops go to a list of their own because RemoveChild changes the one walked here. The
  // reference taken first keeps a top alive once the root lets go.
  for (QORRep* const top : *root.GetChildren()) top->AddRef(), tops.push_back(top);
  for (QORRep* const top : tops) root.RemoveChild(*top);

  Picture first;
  Answer answer;
  for (const char* const number : {"first", "second", "third"}) {
    if (IsLeftOut("kept", host, {std::string("window=") + number})) break;
    std::unique_ptr<Scene> window = host.OpenWindow();
    for (QORRep* const top : tops) window->GetRoot().AddChild(*top);
    window->stage.Draw();
    const Picture picture = window->stage.GetPixels();
    window.reset();
    const std::string where = std::string(" the ") + number + " window";
    if (first.empty()) first = picture;
    answer = Compare({"first", first}, {"later", picture}, " in" + where);
    for (HeldPart& held : all) {
      // A part that has gone gives null, counts as 0 and is reported.
      const QORRep* const rep = held.rep.GiveRep();
      const unsigned references = rep ? rep->GetRefCount() : 0;
      if (held.references == 0) held.references = references;
      if (references == 0 || references != held.references)
        answer = {"part " + std::to_string(held.place) + " has " + std::to_string(references) +
                      " references after" + where,
                  {}};
    }
    if (!answer.difference.empty()) return answer;
  }
  for (const HeldPart& held : all) held.rep.GiveRep()->Release();
  for (QORRep* const top : tops) top->Release();
  return answer;
});

}  // namespace
