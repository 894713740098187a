// What a click answers is the part that is seen: once it is hidden that part has gone, and no other. So it is
// in the scene, in its file and in its package.

#include <algorithm>
#include <set>

#include "Question.h"
#include "exchange/QORExportToStrov.h"
#include "exchange/QORStrovReader.h"
#include "format/QORReadWriteQmv.h"
#include "picking/PickSupport.h"
#include "support/ReportCapture.h"
#include "support/SavedBytes.h"

namespace {

QORRep* OpenFile(QOR3DBagRep& root) {
  const std::string bytes = SaveToBytes(root, 0);
  return QmvReadMain(QORQMVCompoundStorage, 6, nullptr, bytes.data(), static_cast<unsigned>(bytes.size()),
                     nullptr, nullptr, 1, nullptr)
      .root;
}

QORRep* OpenPackage(QOR3DBagRep& root) {
  char* bytes = nullptr;
  uint64_t size = 0;
  QORRep* opened = nullptr;
  QORExportToStrov().Export(&root, nullptr, QORStrovExportSettings(), bytes, size);
  QORStrovReader().Open(bytes, size, opened);
  ::operator delete(bytes);
  return opened;
}

// What a click answers if nothing else lies near its hit, or null.
QORRep* Click(Stage& stage, int x, int y) {
  const Pick pick(stage.GetSupport(), static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f, 0);
  const auto getPoint = [&](int hit) { return pick.All()[hit]->GetGlobalIntersectionPoint(); };
  if (!pick.Best() || (pick.Count() > 1 && getPoint(0).DistanceTo(getPoint(1)) < 0.05)) return nullptr;
  return GetLeaf(*pick.Best());
}

// Of a scene whose parts have colours of their own.
Answer HideEach(const Scene& scene, Stage& stage, const char* where) {
  ShowAs(stage, QORViewFaces);
  stage.Draw();
  const Picture before = stage.GetPixels();
  std::set<uint32_t> asked;
  for (int y = 4; y < Stage::Height - 4; y += 5)
    for (int x = 4; x < Stage::Width - 4; x += 5) {
      const uint32_t color = GetPlainColor(stage, x, y);
      const int part = scene.FindPart(color);
      if (part == 0 || !asked.insert(color).second) continue;
      QORRep* const rep = Click(stage, x, y);
      if (!rep) continue;
      rep->SetShowMode(1, 0);
      stage.Draw();
      const Picture without = stage.GetPixels();
      rep->SetShowMode(0, 0);
      stage.Draw();
      int left = 0, gone = 0;
      for (size_t i = 0; i < before.size(); ++i) {
        left += before[i] == color && without[i] == color;
        gone += before[i] != color && scene.FindPart(before[i]) && without[i] != before[i];
      }
      if (left > StrangeAtMost || gone > StrangeAtMost)
        return Answer{std::string("in the ") + where + ' ' + std::to_string(left) + " pixels of part " +
                          std::to_string(part) + " stay when it is hidden, and " + std::to_string(gone) +
                          " of others go",
                      {{"before", before}, {"without", without}}};
    }
  return Answer();
}

// Of all that files and packages can hold.
constexpr struct {
  const char *where, *question;
  QORRep* (*open)(QOR3DBagRep& root);
} Copies[] = {{"file", "files", OpenFile}, {"package", "packages", OpenPackage}};

const Question handled("handled", [](const Calls& all) {
  const Calls calls = LeaveOutKnown("clicks", all);
  Scene scene(calls);
  scene.ColorParts();
  Answer answer = HideEach(scene, scene.stage, "scene");
  for (const auto& [where, question, open] : Copies) {
    if (!answer.difference.empty()) return answer;
    Scene whole(LeaveOutKnown(question, calls));
    if (IsLeftOut("handled", whole, {std::string("in=") + where})) continue;
    whole.ColorParts();
    const ReportCapture reports;
    QORRep* const root = open(whole.GetRoot());
    if (!root) return Answer{std::string("the ") + where + " can't be opened", {}};
    const std::unique_ptr<Scene> again = whole.OpenWindow();
    again->GetRoot().AddChild(*root);
    again->stage.GetSupport().DisableLighting(1);
    answer = HideEach(whole, again->stage, where);
  }
  return answer;
});

}  // namespace
