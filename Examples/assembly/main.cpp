// One model on all its ways: built through transactions, drawn, cut, measured and picked, saved as a file and
// as a package, and opened again by another process, which finds the same.
//   assembly FOLDER          builds the model and leaves its files, its pictures and what was measured
//   assembly FOLDER --open   opens both files and compares
#include <cmath>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <sstream>

#include "Image/QORPixelImage.h"
#include "Math/QORMathTransformation.h"
#include "System/QORHolder.h"
#include "System/QORString.h"
#include "System/QORUnicodeString.h"
#include "ambiance/QORVisAmbiance.h"
#include "bounds/QOR3DBoundingBoxRender.h"
#include "builders/VisSolids.h"
#include "drawing/QORGraphicsDriver.h"
#include "environment/QORVisRenderingQualityManager.h"
#include "exchange/QORExportToStrov.h"
#include "exchange/QORStrovReader.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/VisClipPlaneDesc.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplication.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialFactory.h"
#include "meshtools/QORTrianglesCountRender.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingInsideRender.h"
#include "picking/QORPickingNeighbourhoodRender.h"
#include "primitives/QOR3DAnnotationTextGP.h"
#include "reps/QOR3DCustomRep.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/QOR3DLightSourceRep.h"
#include "reps/QORVizBasePathElementRep.h"
#include "scenegraph/QORSGPrimitiveReadOnlyTransaction.h"
#include "scenegraph/QORSGReadWriteTransaction.h"
#include "scenegraph/QORSceneGraph.h"
#include "scenegraph/QORSceneGraphIndex.h"
#include "scenegraph/QORSceneGraphMetaDataManager.h"
#include "support/QORSupport.h"
#include "textures/VisPictureUtils.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// The pixels that Create picks and snaps at, such as 410,395 and 545,565, hold for this size only.
constexpr int Width = 800, Height = 600;
constexpr double Sag = 0.2;  // in millimetres, like all lengths

// ---- The model: a bearing on its plate, held by six screws ----

QOR3DRep* Paint(QOR3DRep* part, uint32_t color) {
  // The digits run red, green, blue, opacity: 0xE0A840FF is red 224, green 168, blue 64 and fully
  // opaque.
  part->SetGraphicAttributeSet(QORGraphicAttributeSet::FromRGBA(color, QORTypeVolume));
  part->SetInheritanceMode(QORInheritColor);
  return part;
}

void MakeShiny(QOR3DRep& part, std::array<float, 3> color) {
  const VisMaterialFactory factory;
  // Parameters are found by name below, so no index is fixed here. The albedo takes its three
  // floats at once; the other two take one each.
  const QORHolder<VisMaterial> material(factory.CreateMaterial(factory.GetKVPBRModel_Latest()));
  material->SetParameterValuesf(material->GetParameterIndex("albedo"), color.data(), 3);
  material->SetParameterValue1f(material->GetParameterIndex("metallic"), 1);
  material->SetParameterValue1f(material->GetParameterIndex("roughness"), 0.4f);
  const QORHolder<QORGraphicMaterial> wrapper(factory.CreateGraphicMaterialWrapper(material.get()));
  part.AddMaterialApplication(QORMaterialApplication(wrapper.get(), 1, 1));
}

QOR3DBagRep* MakeScrew() {
  QOR3DBagRep* const screw = QOR3DBagRep::CreateRep();
  // The shank reaches from z -40 to 10 and so passes through the plate, which fills z -25 to 0.
  // The head sits on its upper end, from 10 to 25.
  screw->AddChild(*Paint(CreateVis3DCylinder({0, 0, -40}, {0, 0, 10}, 10, Sag), 0xB0B8C0FF));
  screw->AddChild(*Paint(CreateVis3DCone({0, 0, 10}, {0, 0, 25}, 20, 15, Sag), 0xD06858FF));
  return screw;
}

QOR3DRep* MakeLabel() {
  const QORMathPointf place(0, -240, 0);
  constexpr float HalfWidth = 12;  // in millimetres of the screen, where the text keeps its size
  QOR3DCustomRep* const label =
      QOR3DCustomRep::CreateRep(new QOR3DAnnotationTextGP(place, "Bearing 608", BASECENTER, 0, 0, 0),
                                QORGraphicAttributeSet::FromRGBA(0x203050FF, QORTypeOverlay));
  // The radius in the units of the model is 0, because the text doesn't grow with the model; only
  // the radius on the screen counts.
  label->SetBoundingElement(QOR3DBoundingSphere(place, 0, HalfWidth));
  return label;
}

// Appends a part to the root, under a name by which it is found again.
void Append(QORSGReadWriteTransaction& edit, const char* name, QOR3DRep* part) {
  // The order matters. The cursor may stand anywhere after the last edit, so it goes back to the
  // root first; otherwise the part would hang under an earlier one. It then moves to the part,
  // since the name goes to the rep under the cursor, and it stays there: callers rely on this when
  // they set metadata or append children right afterwards.
  edit.MoveToRootRep();
  edit.AppendChildRep(part);
  edit.MoveToRep(part);
  edit.SetRepIndexID(name);
}

// With an empty root.
void Begin(QORSceneGraph& model) {
  QOR3DBagRep* const root = QOR3DBagRep::CreateRep();
  model.AttachTo(root);
  // The graph holds the root from here on, so the reference from CreateRep is given back.
  root->Release();
}

// A model of its own, of one screw in six places.
bool BuildScrews(QORSceneGraph& screws) {
  Begin(screws);
  QORSGReadWriteTransaction* edit = nullptr;
  screws.CreateReadWriteTransaction(edit);
  // There is a single screw. The six places differ only in their matrices and share it as a child,
  // which is why a highlight has to name a path and not just a part.
  QOR3DBagRep* const screw = MakeScrew();
  for (int i = 0; i < 6; ++i) {
    const double angle = i * M_PI / 3;
    QOR3DBagRep* const place = QOR3DBagRep::CreateRep();
    // The places lie 60 degrees apart on a circle of radius 135: the first at (135, 0), the second
    // at about (67.5, 116.9). With heads of radius 20 they cover radii 115 to 155, clear of the
    // ring, which ends at 90, and inside the plate, which reaches 175 to each side.
    place->SetMatrix(QOR4x4Matrix(QORMathVectorf(QORMathVector(std::cos(angle), std::sin(angle), 0) * 135)));
    Append(*edit, ("screw " + std::to_string(i + 1)).c_str(), place);
    // Append has left the cursor on the place, so the screw goes into it and not under the root.
    edit->AppendChildRep(screw);
    // Odd values of i, that is screws 2, 4 and 6, get the first name. Open counts on finding
    // exactly three of them.
    edit->SetRepMetadata("supplier", i % 2 ? "север" : "юг");
  }
  // The result is kept and not returned at once, because the transaction has to be closed whether
  // or not the commit succeeds.
  const bool isBuilt = SUCCEEDED(edit->Commit());
  screws.CloseTransaction(edit);
  return isBuilt;
}

bool Build(QORSceneGraph& model) {
  QORSceneGraph screws;
  // The screws are finished before the model gets its root or a transaction, so a failure here
  // leaves the model untouched.
  if (!BuildScrews(screws)) return false;
  Begin(model);
  // The tube stands on the plate, from z 0 to 100, with radii 60 and 90.
  QOR3DRep* const ring = Paint(CreateVis3DTube({0, 0, 0}, {0, 0, 100}, 60, 90, Sag), 0xE0A840FF);
  MakeShiny(*ring, {0.9f, 0.6f, 0.2f});
  QORSGReadWriteTransaction* edit = nullptr;
  model.CreateReadWriteTransaction(edit);
  Append(*edit, "plate",
         Paint(CreateVis3DCuboid({-175, -175, -25}, {350, 0, 0}, {0, 350, 0}, {0, 0, 25}), 0x7C9CC8FF));
  Append(*edit, "ring", ring);
  // This lands on the ring, where Append left the cursor. ReadBrass looks for exactly this key and
  // value, so both places must change together.
  edit->SetRepMetadata("素材", "黄銅");
  const QORMathAxis top({0, 0, 100}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
  // The seal lies on the ring's upper rim: around radius 75 with a thickness of 10 to each side it
  // covers 65 to 85, within the wall of 60 to 90, and rises to z 110.
  Append(*edit, "seal", Paint(CreateVis3DTorus(top, 75, 10, 0, 2 * M_PI, Sag), 0x70B070FF));
  Append(*edit, "label", MakeLabel());
  Append(*edit, "lamp",
         QOR3DLightSourceRep::CreateRep(QORDirectionalLight, QORLightSourceMode{1}, {}, {0.4f, 0.5f, -0.8f},
                                        180));
  // The cursor still stands on the lamp; without this step the screws would become its children.
  edit->MoveToRootRep();
  edit->AppendChildScene(screws);
  const bool isBuilt = SUCCEEDED(edit->Commit());
  model.CloseTransaction(edit);
  return isBuilt;
}

// ---- What there is to see and to measure ----

// A view in an environment.
class View {
 public:
  // Takes over the reference on the camera, but only looks at the model.
  View(QORRep& model, QOR3DViewpoint* camera) : _model(static_cast<QOR3DRep*>(&model)), _camera(camera) {
    // The description is needed only while the support is created from it, so it is released right
    // after.
    auto* const description = new QORSupport(Width, Height, nullptr);
    _support = createSupport(description, nullptr, nullptr);
    description->Release();
    _camera->AddRep(_model);
    _support->AddViewpoint(_camera, QORSupport::AfterEquals);
    _support->SetInfiniteEnvironment("WhiteReview");
    _support->SetViewMode(QORViewMaterials, 1);
  }
  // What a camera still shows would end with it.
  ~View() {
    _camera->RemoveRep(_model);
    // The support has taken over the camera, so the camera isn't released separately.
    _support->Release();
  }

  static QOR3DViewpoint* MakeCamera() {
    const QORMathPointf eye(350, -700, 500);
    // The sight runs from the eye to a point 20 above the origin: (-350, 700, -480), about 918
    // long, so the focus of 900 lies close to the middle of the model.
    const QORMathDirectionf sight(QORMathPointf(0, 0, 20) - eye);
    auto* const camera = new QOR3DViewpoint(eye, sight, {0, 0, 1}, 100, 5000, QORProjectionPerspective, 900);
    camera->SetAngle(15);
    camera->SetMain3DViewpoint(1);
    return camera;
  }
  QORSupport& GetSupport() { return *_support; }

  // The mode is set anew for each picture, so a picture drawn by the engine doesn't change how the
  // next one is drawn.
  QORHolder<QORPixelImage> Draw(bool byEngine = false) {
    QORVisRenderingQualityManager::ForceActivateOptimizedRendering(*_support, byEngine);
    _support->Draw();
    return QORHolder<QORPixelImage>(_support->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
  }

  // What lies under a pixel, the nearest first.
  void PickAt(int x, int y, QORPickPathList& paths) {
    QORPickingRender pick(*_support, static_cast<float>(x), static_cast<float>(y), 1, 1, paths);
    pick.Draw(_support->GetListOfViewpoint(), 0, 0);
    // Callers take the first path as the one in front, which holds only after this sort.
    paths.SortGraphicAttributeSet(QORPickNearest);
  }

  // With the face under the pixel highlighted: in this place only, though others share the part.
  QORHolder<QORPixelImage> DrawPicked(int x, int y) {
    QORPickPathList paths;
    PickAt(x, y, paths);
    // Nothing under the pixel is no error: the picture is then a plain one.
    if (paths.GetPathCount() == 0) return Draw();
    auto* const mark = new QORVizBasePathElementRep(paths.GetPickPathList()[0], 1);
    mark->SetHighlightMode(1, 0);
    _camera->AddRepForHighlight(mark);
    auto picture = Draw();
    // The mark must last until the picture is drawn, and must go before the next one, or later
    // pictures would show the highlight too.
    mark->Destroy();
    return picture;
  }

  // The points of the model that lie under a grid of pixels.
  std::string Pick() {
    std::ostringstream hits;
    // The grid has 8 columns, from 50 to 750, and 6 rows, from 50 to 550, so 48 pixels are tried.
    // Those that miss the model leave no line, and so a hit that appears or vanishes changes the
    // text as well.
    for (int y = 50; y < Height; y += 100) {
      for (int x = 50; x < Width; x += 100) {
        QORPickPathList paths;
        PickAt(x, y, paths);
        if (paths.GetPathCount() == 0) continue;
        const QORMathPoint point = paths.GetPickPathList()[0]->GetGlobalIntersectionPoint();
        char text[80];
        // For a z of -0.001, rounding -0.1 gives -0, and adding 0.0 turns that into 0. The text is
        // compared letter by letter, so a mere sign would count as a difference.
        const double z = std::round(100 * point.z) / 100 + 0.0;  // not -0.00
        std::snprintf(text, sizeof text, "%d,%d: %.2f %.2f %.2f\n", x, y, point.x, point.y, z);
        hits << text;
      }
    }
    return hits.str();
  }

 private:
  QOR3DRep* const _model;
  QOR3DViewpoint* const _camera;
  QORSupport* _support;
};

std::string Measure(QORRep& model, View& view) {
  using Counter = QORTrianglesCountRender;
  // The model is drawn into a counter and then into a box instead of onto the screen. Together
  // with the picked points this makes a text that IsSame compares exactly, so a change of the
  // format makes files from earlier runs differ.
  Counter counter(view.GetSupport());
  model.Draw(counter, 0);
  int numbers[Counter::NumberCount];
  float averages[Counter::AverageCount];
  counter.GetSceneSizeData(numbers, averages);
  QOR3DBoundingBoxRender box(view.GetSupport(), QORMathTransformation(), QOR3DBoundingBoxRender::BoxOnly,
                             false);
  model.Draw(box, 0);
  QORMathPoint min, max;
  box.GetBoundingBox(min, max);
  char text[200];
  std::snprintf(text, sizeof text, "%d triangles\nfrom %.2f %.2f %.2f to %.2f %.2f %.2f\n",
                numbers[Counter::AllTriangles], min.x, min.y, min.z, max.x, max.y, max.z);
  return text + view.Pick();
}

// What a program that knows only meshes reads of all parts of brass.
std::string ReadBrass(QORSceneGraph& model) {
  std::vector<QORRep*> parts;
  // The parts are found by their metadata and not by name, so this also shows whether the metadata
  // survived the file.
  model.GetMetadataManager()->SimpleSelect(parts, "素材", "黄銅");
  QORSGReadOnlyTransaction* cursor = nullptr;
  model.CreateReadOnlyTransaction(cursor);
  size_t triangles = 0;
  double volume = 0;
  for (QORRep* const part : parts) {
    QORSGPrimitiveReadOnlyTransaction* mesh = nullptr;
    cursor->MoveToRep(part);
    // A part that offers no mesh is passed over and adds nothing to the sums.
    if (FAILED(cursor->CreatePrimitiveReadOnlyTransaction(mesh, 0))) continue;
    do {
      // In a do loop, continue goes on to the condition, so the cursor still moves to the next
      // sibling and the loop can't hang here.
      if (!mesh->IsCurrentAQOR3DFaceGP()) continue;
      // Buffer sizes are in bytes, hence the divisions: 96 bytes of 32-bit indices are 24 corners,
      // or 8 triangles.
      std::vector<QORMathPointf> points(mesh->GetBufferSize(SGBufferVertices) / sizeof(QORMathPointf));
      std::vector<uint32_t> corners(mesh->GetBufferSize(SGBufferIndices32) / sizeof(uint32_t));
      mesh->FillBuffer(points.data(), mesh->GetBufferSize(SGBufferVertices), SGBufferVertices);
      mesh->FillBuffer(corners.data(), mesh->GetBufferSize(SGBufferIndices32), SGBufferIndices32);
      for (size_t i = 0; i < corners.size(); i += 3, ++triangles) {
        const auto at = [&](size_t k) { return QORMathVector(QORMathPoint(points[corners[i + k]])); };
        // Each triangle spans a tetrahedron with the origin, whose signed volume is a · (b × c) /
        // 6; the corners (1,0,0), (0,1,0) and (0,0,1) give 1/6. Faces turned away from the origin
        // add and those turned towards it subtract, so over a closed mesh the volume inside
        // remains. A perfectly round ring would have π (90² - 60²) 100, about 1,413,717; the flat
        // triangles come near that.
        volume += at(0) * (at(1) ^ at(2)) / 6;
      }
    } while (mesh->MoveToNextSibling() == S_OK);
    cursor->ClosePrimitiveTransaction(mesh);
  }
  model.CloseTransaction(cursor);
  char text[80];
  std::snprintf(text, sizeof text, "%zu triangles around %.0f mm³ of brass\n", triangles, volume);
  return text;
}

std::string ReadFile(const std::string& path) {
  // A file that can't be opened gives an empty text. The texts it is compared with are never
  // empty, so this shows up as a difference.
  std::ifstream file(path);
  return {std::istreambuf_iterator<char>(file), {}};
}

// Edges of faces may lie a pixel beside.
bool AreAlike(const QORPixelImage& first, const QORPixelImage& second) {
  // The last argument comes to 480, one pixel in a thousand of the 800 by 600.
  return VisPictureUtils::Compare(first, second, VisPictureUtils::eCompareBothWays, 0.02f, 1,
                                  Width * Height / 1000);
}

int Fail(const char* what) {
  std::fprintf(stderr, "assembly: %s\n", what);
  // The 1 travels through Create or Open and becomes the exit code of the process.
  return 1;
}

// ---- The first process ----

// Half of the model, with caps.
QORHolder<QORPixelImage> DrawCut(QORRep& model) {
  // The plane y = 0 contains the axis of the bearing, so the cut shows the profile of the ring.
  const float point[] = {0, 0, 0}, normal[] = {0, 1, 0};
  const QORHolder<QORVisFilter> plane(
      QORVisClippingFilter::Create(1, point, normal, nullptr, nullptr, VisClipPlaneDesc::Capped));
  const QORHolder<QOR3DFilterBagRep> cut(QOR3DFilterBagRep::CreateRep());
  cut->AddFilter(plane.get());
  cut->AddChild(model);
  // The view is a temporary: it ends with this statement and lets go of the bag before the bag is
  // emptied.
  auto picture = View(*cut, View::MakeCamera()).Draw();
  // The model belongs to the caller. It leaves the bag before the holder gives the bag up, so that
  // it doesn't end with it.
  cut->RemoveChild(model);
  return picture;
}

// A cursor beside the model snaps to the nearest corner or edge within so many pixels.
void Snap(QORSupport& support, float x, float y, float pixels) {
  QORPickPathList paths;
  QORPickingNeighbourhoodRender(support, x, y, pixels, paths).Draw(support.GetListOfViewpoint(), 0, 0);
  paths.SortGraphicAttributeSet(QORPickClosest);
  // With nothing within reach there is nothing to report, and the run goes on.
  if (paths.GetPathCount() == 0) return;
  const QORPickPath& nearest = *paths.GetPickPathList()[0];
  const QORMathPoint point = nearest.GetGlobalIntersectionPoint();
  std::printf("%.1f pixels beside the model, the cursor snaps to %.1f %.1f %.1f\n", nearest.GetDistance(),
              point.x, point.y, point.z + 0.0);
}

int Create(const std::string& folder) {
  QORSceneGraph model;
  if (!Build(model)) return Fail("the transaction fails");
  QORRep& root = *model.GetRootRep();
  // Declared after the model, the view ends before it. That order is needed, as the view only
  // borrows the root.
  View view(root, View::MakeCamera());
  const auto picture = view.Draw();
  // Both ways of drawing must agree before anything is written.
  if (!AreAlike(*picture, *view.Draw(true))) return Fail("the engine draws another picture");

  QORPickPathList inside;
  // The centre (400, 300) and a reach of 400 and 300 to each side cover the whole picture.
  QORPickingInsideRender window(view.GetSupport(), Width / 2, Height / 2, Width / 2, Height / 2, inside);
  window.Draw(view.GetSupport().GetListOfViewpoint(), 0, 0);
  std::printf("%d parts lie wholly in the picture\n", inside.GetPathCount());
  Snap(view.GetSupport(), 545, 565, 50);

  const std::string facts = Measure(root, view);
  // The stream is a temporary, so the file is closed and complete when the statement ends.
  std::ofstream(folder + "/assembly.txt") << facts;
  const std::string brass = ReadBrass(model);
  std::ofstream(folder + "/assembly-brass.txt") << brass;
  std::fputs((facts + brass).c_str(), stdout);
  // WriteToFile returns 0 on success. The chain stops at the first picture that fails, and the
  // later ones are then not drawn at all.
  if (picture->WriteToFile("PNG", QORString(folder + "/assembly.png")) != 0 ||
      view.DrawPicked(410, 395)->WriteToFile("PNG", QORString(folder + "/assembly-picked.png")) != 0 ||
      DrawCut(root)->WriteToFile("PNG", QORString(folder + "/assembly-cut.png")) != 0)
    return Fail("a picture isn't written");

  if (FAILED(model.SaveToQMV((folder + "/assembly.qmv").c_str()))) return Fail("the file isn't saved");
  // The support goes along with the root because Open expects a camera back from the package; for
  // the other file it makes the camera itself.
  if (FAILED(QORExportToStrov().Export((folder + "/assembly.zip").c_str(), &root, &view.GetSupport(), {})))
    return Fail("the package isn't exported");
  return 0;
}

// ---- The second process ----

bool IsSame(QORRep& root, QOR3DViewpoint* camera, const std::string& folder) {
  View view(root, camera);
  const auto picture = view.Draw();
  const QORHolder<QORPixelImage> expected(QORPixelImage::CreateFromFile(QORString(folder + "/assembly.png")));
  // A missing picture leaves the holder empty and counts as a difference. Pictures may differ
  // slightly, the measured text not at all, and it is measured only once the pictures agree.
  return expected && AreAlike(*picture, *expected) &&
         Measure(root, view) == ReadFile(folder + "/assembly.txt");
}

int Open(const std::string& folder) {
  QORSceneGraph model;
  if (FAILED(model.LoadFromQMV((folder + "/assembly.qmv").c_str()))) return Fail("the file isn't read");
  std::vector<QORRep*> fromNorth;
  model.GetMetadataManager()->SimpleSelect(fromNorth, "supplier", "север");
  // Three of the six screws carry this supplier, and the ring must still be found by the name that
  // Append gave it.
  if (fromNorth.size() != 3 || !model.GetIndex()->GetRep("ring"))
    return Fail("the file lost names or values");
  if (ReadBrass(model) != ReadFile(folder + "/assembly-brass.txt"))
    return Fail("the file holds other meshes");
  if (!IsSame(*model.GetRootRep(), View::MakeCamera(), folder)) return Fail("the file holds another model");

  QORRep* root = nullptr;
  QORVisAmbiance* ambiance = nullptr;
  QOR3DViewpoint* camera = nullptr;
  // A package without a camera counts as unread, since the view below can't do without one.
  if (!QORStrovReader().Open((folder + "/assembly.zip").c_str(), root, ambiance, camera) || !camera)
    return Fail("the package isn't read");
  root->AddChild(MakeLabel());  // packages hold no texts
  // The view inside takes over the camera and has ended on return, so only the root and the
  // ambiance are left to free here. The result waits in a variable until that is done.
  const bool isSame = IsSame(*root, camera, folder);
  root->Destroy();
  if (ambiance) ambiance->Release();
  return isSame ? 0 : Fail("the package holds another model");
}

}  // namespace

int main(int count, char** arguments) {
  if (count < 2) return Fail("which folder?");
  // A second argument other than --open is ignored, and the model is built and its files written
  // anew.
  const bool opens = count > 2 && std::strcmp(arguments[2], "--open") == 0;
  return opens ? Open(arguments[1]) : Create(arguments[1]);
}
