// A file that was opened by its name, so that proxies stand in, shows what it holds, is edited as any scene,
// is saved whole, and brings the full bodies, though another scene was saved in its place meanwhile. Content
// that was given back comes again as it was saved.

#include <algorithm>

#include "Question.h"
#include "format/QORQMVRep.h"
#include "format/QORReadWriteQmv.h"
#include "geometry/QOR4x4Matrix.h"
#include "io/QORVizReadQMVDescriptor.h"
#include "support/ReportCapture.h"
#include "support/TemporaryDirectory.h"

namespace {

// The same for trees of the same form.
void Edit(QORRep& rep, uint32_t& seed) {
  list<QORRep>* const children = rep.GetChildren();
  for (int i = 0; children && i < children->Size(); ++i) {
    QORRep& child = *(*children)[i];
    Edit(child, seed);
    seed = seed * 1664525 + 1013904223;
    auto* const bag = dynamic_cast<QOR3DBagRep*>(&child);
    auto* const part = child.GetChildren() ? nullptr : dynamic_cast<QOR3DRep*>(&child);
    const QOR3DBoundingSphere bounds = part ? part->GetBoundingElement() : QOR3DBoundingSphere();
    switch (seed >> 28) {
      case 0:
        child.SetShowMode(!child.IsHidden(), 0);
        break;
      case 1:
        child.SetGraphicAttributeSet(FaceLook(seed | 0xFF));
        child.SetInheritanceMode(QORInheritColor);
        break;
      case 2:
        if (bag) bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(0.3f, 0.1f, 0)));
        break;
      case 3:  // to the front
        rep.RemoveChild(child);
        rep.AddChild(child);
        break;
    }
    // A body that is shown again would measure itself, and a proxy has the bounds of the file.
    if (part && part->IsInvalid()) part->SetBoundingElement(bounds);
  }
}

const Question opened("opened", [](const Calls& calls) {
  Scene scene(calls);
  scene.stage.Draw();
  const TemporaryDirectory directory;
  const std::string path = directory.Path("scene.qmv");
  ReportCapture reports;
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
  const std::unique_ptr<Scene> plainWindow = show(*plain);

  int status;
  auto* const file = static_cast<QORQMVRep*>(QORReadQMVRepSync(path.c_str(), status, QORQMVCompoundStorage));
  if (!file) return Answer{"it can't be opened", {{"picture", plainWindow->stage.GetPixels()}}};
  const std::unique_ptr<Scene> window = show(*file);
  for (const auto& [root, stage] :
       {std::pair(plain, &plainWindow->stage), std::pair((*file->GetChildren())[0], &window->stage)}) {
    uint32_t seed = calls.empty() ? 0 : calls[0].number;
    Edit(*root, seed);
    stage->Draw();
  }
  const Picture expected = plainWindow->stage.GetPixels();
  const auto compare = [&](const char* when, const Picture& picture) {
    return Compare({"read", expected}, {"now", picture}, when);
  };
  if (Answer answer = compare(" with proxies", window->stage.GetPixels()); !answer.difference.empty())
    return answer;
  QOR3DBagRep* const other = QOR3DBagRep::CreateRep();
  save(*other);
  other->Destroy();
  reports.Take();
  QORRep* const again = save(*file) ? read() : nullptr;
  if (!again) return Answer{"it can't be saved again", {{"picture", expected}}};
  if (std::ranges::any_of(reports.Texts(),
                          [](const std::string& text) { return text.find("light form") != text.npos; }))
    return Answer{"it is saved without its full bodies", {{"picture", expected}}};
  if (Answer answer = compare(" saved again", show(*again)->stage.GetPixels()); !answer.difference.empty())
    return answer;
  if (FAILED(file->SwitchToFull())) return Answer{"the full bodies don't come", {{"picture", expected}}};
  window->stage.Draw();
  if (Answer answer = compare(" with full bodies", window->stage.GetPixels()); !answer.difference.empty())
    return answer;
  QOR3DBagRep* const content = QOR3DBagRep::CreateRep();
  for (QORRep* const rep : *file->GetChildren()) content->AddChild(*rep);
  if (!save(*file)) return Answer{"it can't be saved with full bodies", {{"picture", expected}}};
  file->Empty();
  content->Destroy();
  if (FAILED(file->SwitchTo(QORVizSemanticLevel::LSG)))
    return Answer{"what was given back doesn't come again", {{"picture", expected}}};
  window->stage.Draw();
  return compare(" given back and asked for again", window->stage.GetPixels());
});

}  // namespace
