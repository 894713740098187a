/*
 * Sends a scene's materials, a lamp and a camera through serialized documents and draws the scene
 * before and after, so that the two pictures can be compared. Each object is written to a document
 * and read back as a new one, which then takes the place of the old. The geometry isn't sent: both
 * pictures show the same reps.
 */
#include "Documents.h"

#include <cstdio>
#include <memory>
#include <vector>

#include "Canvas.h"
#include "Materials.h"
#include "materials/QORMaterialApplication.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DLightSourceRep.h"
#include "support/QORSupport.h"
#include "units/UnitImport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

using vis::unit::FromStrov;
using vis::unit::ToStrov;

// The blocks of a document belong to whoever got them.
struct Document : vis::unit::SerializedData {
  ~Document() {
    for (const auto& block : binaries) ::operator delete(block.data);
  }
};

void CollectReps(QOR3DRep& rep, std::vector<QOR3DRep*>& reps) {
  if (rep.GetMaterialApplication()) reps.push_back(&rep);
  if (!rep.GetChildren()) return;
  for (QORRep* const child : *rep.GetChildren()) CollectReps(static_cast<QOR3DRep&>(*child), reps);
}

bool SendMaterials(QOR3DRep& scene) {
  std::vector<QOR3DRep*> reps;
  CollectReps(scene, reps);
  std::vector<QORMaterialApplication*> sent, received;
  for (const QOR3DRep* rep : reps) sent.push_back(rep->GetMaterialApplication());
  Document document;
  // Results are matched with their reps by position, so a different count makes the whole document
  // unread.
  const bool isRead = SUCCEEDED(ToStrov(sent.begin(), sent.end(), document, nullptr, {})) &&
                      SUCCEEDED(FromStrov(document, received, nullptr)) && received.size() == sent.size();
  // The loop also runs after a failure, because the applications received must be freed in any
  // case; the scene then keeps its old materials.
  for (size_t i = 0; i < received.size(); ++i) {
    const std::unique_ptr<QORMaterialApplication> application(received[i]);
    if (!isRead) continue;
    reps[i]->RemoveAllMaterialApplication();
    if (application) reps[i]->AddMaterialApplication(*application);
  }
  return isRead;
}

// Null when that fails.
QOR3DLightSourceRep* Send(QOR3DLightSourceRep* lamp) {
  const std::vector sent{lamp};
  std::vector<QOR3DLightSourceRep*> received;
  Document document;
  ToStrov(sent.begin(), sent.end(), document, {});
  FromStrov(document, received);
  // The return codes aren't needed: a failure shows in that nothing was received.
  return received.empty() ? nullptr : received[0];
}

QOR3DViewpoint* Send(QOR3DViewpoint* camera, const QORSupport& support) {
  const std::vector sent{camera};
  std::vector<QOR3DViewpoint*> received;
  Document document;
  ToStrov(sent.begin(), sent.end(), support, document, nullptr, {});
  FromStrov(document, received);
  return received.empty() ? nullptr : received[0];
}

bool Draw(QOR3DViewpoint* camera, Canvas& canvas, const std::string& path) {
  canvas.Add(camera, 0, 0, MaterialsWidth, MaterialsHeight);
  if (QORSupport* const support = canvas.GetSupport()) support->SetViewMode(QORViewMaterials, 1);
  return canvas.Save(path);
}

}  // namespace

bool DrawDocuments(const std::string& folder) {
  QOR3DBagRep* const scene = MakeMaterials(folder + "/effect.json");
  QOR3DLightSourceRep* const lamp = QOR3DLightSourceRep::CreateRep(QORDirectionalLight, QORLightSourceMode{1},
                                                                   {}, {0.5f, -0.5f, -0.7f}, 180);
  scene->AddChild(*lamp);
  QOR3DViewpoint* const camera = LookAtMaterials(*scene);
  Canvas before(MaterialsWidth, MaterialsHeight), after(MaterialsWidth, MaterialsHeight);
  // A first picture that was saved also proves that the canvas has a support, which the sending of
  // the camera below dereferences.
  if (!Draw(camera, before, folder + "/documents-sent.png")) return false;

  QOR3DLightSourceRep* const newLamp = Send(lamp);
  QOR3DViewpoint* const newCamera = Send(camera, *before.GetSupport());
  if (!newLamp || !newCamera || !SendMaterials(*scene)) {
    std::fprintf(stderr, "demo: a document is not read\n");
    return false;
  }
  // The old lamp goes before the new one comes, or the second picture would be lit twice.
  lamp->Destroy();
  scene->AddChild(*newLamp);
  // The new camera gets the scene that the first one already shows, and draws it on a canvas of
  // its own.
  newCamera->AddRep(scene);
  return Draw(newCamera, after, folder + "/documents.png");
}
