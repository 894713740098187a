// A scene that was sent as an exchange package shows the same, part by part or merged. Nor does it matter
// whether a frame came before.

#include <algorithm>

#include "Question.h"
#include "exchange/QORExportToStrov.h"
#include "exchange/QORStrovReader.h"
#include "support/Roads.h"

namespace {

// Lines are no whole blocks of pixels, and count little: some are dashed otherwise, and points are lost.
int CountDifferences(const Picture& sent, const Picture& opened) {
  return std::max(CountStrange(sent, opened, 2), CountStrange(sent, opened, 1) / 16);
}

std::string Write(Scene& scene, bool isMerged) {
  QORStrovExportSettings settings;
  settings.visuBatch = isMerged;
  char* bytes = nullptr;
  uint64_t size = 0;
  QORExportToStrov().Export(&scene.GetRoot(), &scene.stage.GetSupport(), settings, bytes, size);
  std::string package(bytes, size);
  ::operator delete(bytes);
  return package;
}

const Question packages("packages", [](const Calls& calls) {
  Scene scene(calls), unseen(calls);
  // Where roads differ, each will do.
  std::vector<Picture> sent;
  for (const Road road : {DisplayLists, DrawInformation}) {
    Take(scene.stage, road);
    scene.stage.Draw();
    sent.push_back(scene.stage.GetPixels());
  }
  for (const bool isMerged : {false, true}) {
    const std::string package = Write(scene, isMerged);
    if (isMerged && package != Write(unseen, isMerged))
      return Answer{"before any frame it is another one", {}};
    QORRep* root = nullptr;
    if (!QORStrovReader().Open(package.data(), package.size(), root))
      return Answer{"it can't be opened", {{"sent", sent[0]}}};
    const std::unique_ptr<Scene> again = scene.OpenWindow();
    again->GetRoot().AddChild(*root);
    int strange = INT_MAX;
    for (const Road road : {DisplayLists, DrawInformation}) {
      Take(again->stage, road);
      again->stage.Draw();
      for (const Picture& picture : sent)
        strange = std::min(strange, CountDifferences(picture, again->stage.GetPixels()));
    }
    if (strange > StrangeAtMost)
      return Answer{std::to_string(strange) + " pixels differ " + (isMerged ? "merged" : "part by part"),
                    {{"sent", sent[0]}, {"opened", again->stage.GetPixels()}}};
  }
  return Answer();
});

}  // namespace
