// A file that was opened by its name, so that proxies stand in, shows what it holds, is saved whole, and
// brings the full bodies.

#include "Question.h"
#include "format/QORQMVRep.h"
#include "format/QORReadWriteQmv.h"
#include "io/QORVizReadQMVDescriptor.h"
#include "support/ReportCapture.h"
#include "support/TemporaryDirectory.h"

namespace {

const Question opened("opened", [](const Calls& calls) {
  Scene scene(calls);
  scene.stage.Draw();
  const TemporaryDirectory directory;
  const std::string path = directory.Path("scene.qmv");
  const ReportCapture reports;
  const auto save = [&](QORRep& root) { return QORWriteQmv(&root, path.c_str(), 7, nullptr, 0) == 0; };
  // A window ends with what it shows.
  const auto show = [&](QORRep& root) {
    std::unique_ptr<Scene> window = scene.OpenWindow();
    window->GetRoot().AddChild(root);
    window->stage.Draw();
    return window;
  };
  const auto read = [&] { return QORReadQmv(path.c_str(), 7, QORQMVCompoundStorage); };

  QORRep* const plain = save(scene.GetRoot()) ? read() : nullptr;
  if (!plain) return Answer{"it can't be saved and read", {{"picture", scene.stage.GetPixels()}}};
  const Picture expected = show(*plain)->stage.GetPixels();
  const auto compare = [&](const char* when, const Picture& picture) {
    return Compare({"read", expected}, {"now", picture}, when);
  };

  int status;
  auto* const file = static_cast<QORQMVRep*>(QORReadQMVRepSync(path.c_str(), status, QORQMVCompoundStorage));
  if (!file) return Answer{"it can't be opened", {{"picture", expected}}};
  const std::unique_ptr<Scene> window = show(*file);
  if (Answer answer = compare(" with proxies", window->stage.GetPixels()); !answer.difference.empty())
    return answer;
  QORRep* const again = save(*file) ? read() : nullptr;
  if (!again) return Answer{"it can't be saved again", {{"picture", expected}}};
  if (Answer answer = compare(" saved again", show(*again)->stage.GetPixels()); !answer.difference.empty())
    return answer;
  if (FAILED(file->SwitchToFull())) return Answer{"the full bodies don't come", {{"picture", expected}}};
  window->stage.Draw();
  return compare(" with full bodies", window->stage.GetPixels());
});

}  // namespace
