// What a click answers is the part that is seen: once it is hidden, moved, highlighted, dressed or coloured,
// that part changes and no other. So it is in the scene, in its file and in its package.

#include <algorithm>
#include <set>

#include "Question.h"
#include "exchange/QORExportToStrov.h"
#include "exchange/QORStrovReader.h"
#include "format/QORReadWriteQmv.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplication.h"
#include "materials/VisMaterialApplication.h"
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

// What a click answers if nothing else lies near its hit, or null. Clicks go through the caps of sections, to
// whatever is in the solid.
QORRep* Click(Stage& stage, int x, int y, bool hasCaps) {
  const Pick pick(stage.GetSupport(), static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f, 0);
  const auto getPoint = [&](int hit) { return pick.All()[hit]->GetGlobalIntersectionPoint(); };
  if (!pick.Best() || (pick.Count() > 1 && (hasCaps || getPoint(0).DistanceTo(getPoint(1)) < 0.05)))
    return nullptr;
  return GetLeaf(*pick.Best());
}

// The bag that holds nothing but the part, if there is one.
QOR3DBagRep* FindHolder(QORRep& rep) {
  auto* const bag = rep.GetNbParents() == 1 ? QORSysDynamicCast<QOR3DBagRep>(rep.GetRepParents(0)) : nullptr;
  return bag && bag->GetChildren()->Size() == 1 ? bag : nullptr;
}

void Move(QORRep& rep, float distance) {
  QOR3DBagRep* const holder = FindHolder(rep);
  if (!holder) return rep.SetShowMode(distance > 0, 0);
  const QOR4x4Matrix own = holder->GetMatrix() ? *holder->GetMatrix() : QOR4x4Matrix();
  // Along no line of sight of a standard view: there it would stay in the picture.
  holder->SetMatrix(own * QOR4x4Matrix(QORMathVectorf(distance, 2 * distance, 0)));
}

// The question's own colours come from the holders, and outweigh what is below them.
QORRep& FindColored(QORRep& rep) {
  QORRep* colored = &rep;
  for (QORRep* above = &rep; above->GetNbParents() != 0;) {
    above = above->GetRepParents(0);
    if (above->GetInheritanceMode() & QORInheritColor) colored = above;
  }
  return *colored;
}

// What a host does with a part, and how it ends that.
struct Deed {
  const char* name;
  void (*begin)(QORRep& rep);
  void (*end)(QORRep& rep);
  int viewMode = QORViewFaces | QORViewMaterials;
};
const Deed deeds[] = {
    {"hidden", [](QORRep& rep) { rep.SetShowMode(1, 0); }, [](QORRep& rep) { rep.SetShowMode(0, 0); },
     QORViewFaces},
    {"moved", [](QORRep& rep) { Move(rep, 1e3); }, [](QORRep& rep) { Move(rep, -1e3); }, QORViewFaces},
    {"highlighted", [](QORRep& rep) { rep.SetHighlightMode(1, 0); },
     [](QORRep& rep) { rep.SetHighlightMode(0, 0); }},
    // These two stay.
    {"coloured",
     [](QORRep& rep) {
       QORRep& colored = FindColored(rep);
       colored.SetColorRGBA(90, 140, 190, 255);
       colored.SetInheritanceMode(QORInheritColor);
     },
     [](QORRep&) {}, QORViewFaces},
    {"dressed",
     [](QORRep& rep) {
       const QORHolder<QORGraphicMaterial> material(new QORGraphicMaterial);
       material->SetMaterialPropertiesActivation(1);
       for (const auto kind : {QORDiffuseColor, QORAmbientColor}) material->SetColor(kind, 0.1f, 0.4f, 0.6f);
       material->SetColor(QORSpecularColor, 0, 0, 0);  // highlights are white on any part
       rep.AddMaterialApplication({material.get(), 2, VisMaterialApplication::NoLayer});
     },
     [](QORRep&) {}}};

// What clicks answer, by the colours of the parts that are seen there.
std::map<uint32_t, QORRep*> ClickEach(const Scene& scene, Stage& stage) {
  const bool hasCaps = std::ranges::count(scene.GetWords(), "sections", &Scene::Word::text) != 0;
  std::map<uint32_t, QORRep*> clicked;
  for (int y = 4; y < Stage::Height - 4; y += 5)
    for (int x = 4; x < Stage::Width - 4; x += 5) {
      const uint32_t color = GetPlainColor(stage, x, y);
      if (scene.FindPart(color) && !clicked.contains(color))
        if (QORRep* const rep = Click(stage, x, y, hasCaps)) {
          // Slivers that no pixel shows lie on one line.
          if (rep == Click(stage, x + 1, y, hasCaps) && rep == Click(stage, x, y + 1, hasCaps))
            clicked[color] = rep;
        }
    }
  return clicked;
}

bool IsShared(const QORRep& rep) {
  return rep.GetNbParents() > 1 || (rep.GetNbParents() == 1 && IsShared(*rep.GetRepParents(0)));
}

Answer HandleEach(const Calls& calls, const Scene& scene, Stage& stage, const char* where) {
  ShowAs(stage, QORViewFaces);
  stage.GetSupport().DisableLighting(1);
  stage.Draw();
  const Picture parts = stage.GetPixels();
  const std::map<uint32_t, QORRep*> clicked = ClickEach(scene, stage);
  // What isn't a face or lies before its like may stay.
  constexpr size_t Few = 40;
  const bool isPackage = where == std::string("package");
  for (const auto& [color, rep] : clicked)
    for (const Deed& deed : deeds) {
      const int part = scene.FindPart(color);
      if (IsLeftOut(
              "handled", scene,
              {std::string("by=") + deed.name, std::string("in=") + where, "part=" + GetKind(calls, part)}))
        continue;
      ShowAs(stage, deed.viewMode);
      stage.GetSupport().DisableLighting(!(deed.viewMode & QORViewMaterials));
      stage.Draw();
      const Picture before = stage.GetPixels();
      deed.begin(*rep);
      stage.Draw();
      const size_t most = std::max<size_t>(Few, std::ranges::count(parts, color) / 3);
      std::vector<size_t> left, others;
      for (size_t i = 0; i < before.size(); ++i) {
        const bool isSame = stage.GetPixels()[i] == before[i];
        if (parts[i] == color && isSame) left.push_back(i);
        if (!isSame && scene.FindPart(parts[i]) &&
            !ShowsNear(parts, static_cast<int>(i) % Stage::Width, static_cast<int>(i) / Stage::Width, color))
          others.push_back(i);
      }
      // What has other looks in other places comes as a part for each.
      if (left.size() > most && isPackage && IsShared(*scene.GetNodes().at(part).rep))
        std::erase_if(left, [&](size_t i) {
          return std::ranges::any_of(ListAt(stage, i), [&](QORRep* other) { return other != rep; });
        });
      deed.end(*rep);
      // Marks cover what lies at the same place, and where others share one, either may show.
      if (others.size() > Few)
        std::erase_if(others, [&](size_t i) {
          const std::set<QORRep*> reps = ListAt(stage, i);
          return reps.size() > 1 || reps.contains(rep);
        });
      if (left.size() > most || others.size() > Few)
        return Answer{std::string("in the ") + where + ' ' + std::to_string(left.size()) +
                          " pixels of part " + std::to_string(part) + " stay when it is " + deed.name +
                          ", and " + std::to_string(others.size()) + " of others change",
                      {{"before", before}, {"handled", stage.GetPixels()}}};
    }
  return Answer();
}

// Of all that files and packages can hold.
constexpr struct {
  const char *where, *question;
  QORRep* (*open)(QOR3DBagRep& root);
} Copies[] = {{"file", "files", OpenFile}, {"package", "packages", OpenPackage}};

const Question handled("handled", [](const Calls& all) {
  const Calls calls = LeaveOutKnown({"handled", "clicks"}, all);
  Scene scene(calls);
  scene.ColorParts();
  Answer answer = HandleEach(calls, scene, scene.stage, "scene");
  for (const auto& [where, question, open] : Copies) {
    if (!answer.difference.empty()) return answer;
    Scene whole(LeaveOutKnown({"handled", "clicks", question}, calls));
    if (IsLeftOut("handled", whole, {std::string("in=") + where})) continue;
    whole.ColorParts();
    const ReportCapture reports;
    QORRep* const root = open(whole.GetRoot());
    if (!root) return Answer{std::string("the ") + where + " can't be opened", {}};
    const std::unique_ptr<Scene> again = whole.OpenWindow();
    again->GetRoot().AddChild(*root);
    answer = HandleEach(calls, whole, again->stage, where);
  }
  return answer;
});

}  // namespace
