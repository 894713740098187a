// A scene that was saved opens, and shows the same unless saving reported a loss. So does a copy of it.

#include <algorithm>

#include "Question.h"
#include "format/QORReadWriteQmv.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "support/ReportCapture.h"
#include "support/SavedBytes.h"

namespace {

// Builds a scene from the calls, may hang odd faces into its parts, draws it, and then either
// copies its root or saves it to bytes and reads them back. The result goes into a new window of
// that scene and is drawn there. Both pictures are compared only if nothing was reported and the
// numbers weren't coarse; otherwise it is enough that opening and drawing come to an end.
constexpr int Rounding = 2100000;  // this old version has coarser numbers

const float Corners[] = {-0.6f, -0.6f, 0.9f, 0.6f, -0.6f, 0.9f, 0.6f, 0.6f, 0.7f, -0.6f, 0.6f, 0.9f};
const float Normals[] = {0, 0, 1, 0, 0.6f, 0.8f, 0.6f, 0, 0.8f, 0, 0, 1};

// A face with an edge, as a host may leave them behind: too few normals, or vertices that there are no
// longer.
void AddOdd(QOR3DCustomRep& rep, Dice& dice) {
  const int normalCount = dice.One<int>("normals", {{"all", 4}, {"three", 3}, {"two", 2}, {"none", 0}});
  const auto chooseVertex = [&](const char* name) {
    // Indices count floats, not vertices: there gives 9, the start of the last corner, beyond
    // gives 12, just past the array, and negative gives -3.
    return 3 * dice.One<int>(name, {{"there", 3}, {"beyond", 4}, {"farBeyond", 70000}, {"negative", -1}});
  };
  const int triangles[] = {0, 3, 6, 0, 6, chooseVertex("corner")}, line[] = {0, 3, chooseVertex("end")};
  auto* const face = new QOR3DFaceGP(Corners, 12, Normals, 3 * normalCount, triangles, 2, nullptr, 0, nullptr,
                                     nullptr, 0, nullptr, nullptr, 0, QORCopyArrays, nullptr, nullptr);
  rep.AddGP(face, FaceLook(dice.Color("odd")));
  rep.AddGP(new QOR3DEdgeGP(face, nullptr, line, 3), LineLook(0xFF8000FF));
}

const Question files("files", [](const Calls& calls) {
  Scene scene(calls);
  int version = 0;
  bool isCopied = false;
  for (const Call& call : calls) {
    Dice dice(call.number, call.plain);
    const auto node = scene.GetNodes().find(call.place);
    // Null if the call left no node at its place or one of another class; such calls add nothing
    // odd.
    auto* const rep =
        node == scene.GetNodes().end() ? nullptr : dynamic_cast<QOR3DCustomRep*>(node->second.rep);
    if (rep && dice.Chance("odd", 3)) AddOdd(*rep, dice);
    // The last call that chooses a version decides for the whole scene.
    if (dice.Chance("older", 12))
      version = dice.One<int>("version", {{"newest", 0},
                                          {"fifth", 210042540},
                                          {"fourth", 210042530},
                                          {"third", 210042000},
                                          {"second", 210041850},
                                          {"first", Rounding}});
    isCopied |= dice.Chance("copied", 12);
  }
  scene.stage.Draw();
  std::string bytes;
  qmvFileStatus opened = {};
  bool isWhole;
  {
    ReportCapture reports;
    // An older version outweighs a copy, since copying involves no format.
    if (isCopied && version == 0)
      opened.root = QORCopyRep(&scene.GetRoot());
    else
      bytes = SaveToBytes(scene.GetRoot(), version);
    // Taken before anything is opened, so that only reports of saving or copying count as a loss.
    isWhole = version != Rounding && reports.Take().empty();
  }
  if (bytes.empty() && !opened.root)
    return Answer{"it can't be saved", {{"picture", scene.stage.GetPixels()}}};
  if (!opened.root)
    opened = QmvReadMain(QORQMVCompoundStorage, 6, nullptr, bytes.data(), static_cast<unsigned>(bytes.size()),
                         nullptr, nullptr, 1, nullptr);
  if (!opened.root) return Answer{"it can't be opened", {{"picture", scene.stage.GetPixels()}}};
  const std::unique_ptr<Scene> again = scene.OpenWindow();
  again->GetRoot().AddChild(*opened.root);
  again->stage.Draw();
  if (!isWhole) return Answer();
  return Compare({"saved", scene.stage.GetPixels()}, {"opened", again->stage.GetPixels()});
});

}  // namespace
