// A scene that was saved and opened shows the same, unless saving reported a loss.

#include <algorithm>

#include "Question.h"
#include "format/QORReadWriteQmv.h"
#include "support/ReportCapture.h"
#include "support/SavedBytes.h"

namespace {

const Question files("files", [](const Calls& calls) {
  Scene scene(calls);
  scene.stage.Draw();
  std::string bytes;
  {
    ReportCapture reports;
    bytes = SaveToBytes(scene.GetRoot());
    if (!reports.Take().empty()) return Answer();
  }
  if (bytes.empty()) return Answer{"it can't be saved", {{"picture", scene.stage.GetPixels()}}};
  const qmvFileStatus opened = QmvReadMain(QORQMVCompoundStorage, 6, nullptr, bytes.data(),
                                           static_cast<unsigned>(bytes.size()), nullptr, nullptr, 1, nullptr);
  if (!opened.root) return Answer{"it can't be opened", {{"picture", scene.stage.GetPixels()}}};
  Scene again(GetStates(calls));
  again.GetRoot().AddChild(*opened.root);
  again.stage.Draw();
  const int strange = CountStrange(scene.stage.GetPixels(), again.stage.GetPixels());
  if (strange <= StrangeAtMost) return Answer();
  return Answer{std::to_string(strange) + " pixels differ",
                {{"saved", scene.stage.GetPixels()}, {"opened", again.stage.GetPixels()}}};
});

}  // namespace
