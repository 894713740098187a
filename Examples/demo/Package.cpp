/*
 * Makes an assembly in code, draws it and exports it as a package, or opens a package and draws
 * what it holds. Both ways meet in Draw, which puts the scene under the camera, the camera on the
 * canvas and the ambiance into the canvas's support. The export takes that same support, so it
 * comes after drawing, when camera and ambiance are in place. The ambiance stays with the caller,
 * who keeps it for longer than the canvas.
 */
#include "Package.h"

#include <cmath>
#include <cstdio>
#include <vector>

#include "Canvas.h"
#include "Image/QORPixelImage.h"
#include "Solid.h"
#include "System/QORHolder.h"
#include "ambiance/QORVisAmbiance.h"
#include "exchange/QORExportToStrov.h"
#include "exchange/QORStrovReader.h"
#include "geometry/QOR4x4Matrix.h"
#include "materials/QORMaterialApplication.h"
#include "materials/QORMaterialApplicationOperations.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialFactory.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DLightSourceRep.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "surfacic/QORSurfacicRep.h"
#include "textures/VisTextureFactory.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

constexpr int Width = 1000, Height = 700;

// Two colours in turn, a cell wide and high each.
IVisTexturePtr MakeTexture(int columns, int rows, const unsigned char (&colors)[2][3]) {
  constexpr int Size = 128;
  const QORHolder<QORPixelImage> image(new QORPixelImage(Size, Size, RGB));
  unsigned char* byte = image->GetPixelsToModify();
  // Integer division gives the cell: with 16 columns a cell is 8 pixels wide, so x = 9 at y = 0
  // falls in cell 1 and takes the second colour.
  for (int y = 0; y < Size; ++y)
    for (int x = 0; x < Size; ++x)
      for (const unsigned char channel : colors[(x * columns / Size + y * rows / Size) % 2])
        *byte++ = channel;
  return VisTextureFactory::CreateTexture(image.get(), true, true);
}

// The texture lies in the frame of the rep.
void Cover(QOR3DRep& rep, const IVisTexturePtr& texture, VisMaterialEnum::MappingOperator mapping,
           float size) {
  const VisMaterialFactory factory;
  const QORHolder<VisMaterial> material(factory.CreateMaterial(factory.GetKVPBRModel_Latest()));
  material->SetParameterTexture(material->GetParameterIndex("albedo"), texture);
  material->SetParameterValue1f(material->GetParameterIndex("roughness"), 0.4f);
  const QORHolder<QORGraphicMaterial> wrapper(factory.CreateGraphicMaterialWrapper(material.get()));
  QORMaterialApplication application(wrapper.get(), 1, 1);
  // Scales lengths by 1 / size: with 9, the plate's width of 9 becomes 1, the span of one texture.
  const double projection[] = {1 / size, 0, 0, 0, 0, 1 / size, 0, 0, 0, 0, 1 / size, 0, 0, 0, 0, 1};
  QORMaterialApplicationOperations::SetMappingOperator(&application, VisMaterialEnum::eUVSlot_Default,
                                                       mapping, QOR4x4Matrix(projection));
  rep.AddMaterialApplication(application);
}

// On z = 0.
QORSurfacicRep* MakeBolt() {
  Solid::Curve hexagon;
  for (int i = 0; i < 6; ++i) {
    const float angle = static_cast<float>(M_PI * i / 3);
    hexagon.push_back({0.3f * std::cos(angle), 0.3f * std::sin(angle)});
  }
  Solid bolt;
  // The profile is made of pairs of radius and height: out along the bottom, up the rim and back
  // to the axis, which closes the body. The hexagon then starts on its top, at 0.08.
  bolt.AddRevolved({{{0, 0}, {0.45f, 0}}, {{0.45f, 0}, {0.45f, 0.08f}}, {{0.45f, 0.08f}, {0, 0.08f}}});
  bolt.AddPrism(hexagon, {}, 0.08f, 0.25f);
  return bolt.CreateBody(0xE8BC58FF);
}

QOR3DBagRep* MakeAssembly() {
  constexpr int Bolts = 8;
  QOR3DBagRep* const assembly = QOR3DBagRep::CreateRep();
  Solid plate, flange, drum;
  plate.AddBox(9, 7, 0.4f);
  flange.AddRevolved({{{0, 0.2f}, {2.8f, 0.2f}}, {{2.8f, 0.2f}, {2.8f, 0.6f}}, {{2.8f, 0.6f}, {0, 0.6f}}});
  drum.AddRevolved({{{0, 0.6f}, {1.6f, 0.6f}}, {{1.6f, 0.6f}, {1.6f, 3.4f}}, {{1.6f, 3.4f}, {0, 3.4f}}});
  QORSurfacicRep *const base = plate.CreateBody(0xC0C0C0FF), *const body = drum.CreateBody(0xC0C0C0FF);
  Cover(*base, MakeTexture(8, 8, {{225, 230, 235}, {150, 165, 180}}), VisMaterialEnum::eMappingPlanar, 9);
  Cover(*body, MakeTexture(16, 4, {{240, 240, 230}, {200, 70, 40}}), VisMaterialEnum::eMappingCylindrical, 3);
  for (QOR3DRep* const part : {base, flange.CreateBody(0x6888B0FF), body}) assembly->AddChild(*part);

  // One body hangs under eight places, so a change to it shows in all the bolts.
  QORSurfacicRep* const bolt = MakeBolt();
  for (int i = 0; i < Bolts; ++i) {
    const double angle = 2 * M_PI * i / Bolts, c = std::cos(angle), s = std::sin(angle);
    // The first three groups of four numbers are the axes, the last is the position. For i = 2 the
    // angle is a quarter turn, so x points along y and the bolt stands at (0, 2.2, 0.6): on top of
    // the flange, between the drum's radius of 1.6 and the flange's of 2.8.
    const double placement[] = {c, s, 0, 0, -s, c, 0, 0, 0, 0, 1, 0, 2.2 * c, 2.2 * s, 0.6, 1};
    QOR3DBagRep* const place = QOR3DBagRep::CreateRep();
    place->SetMatrix(QOR4x4Matrix(placement));
    place->AddChild(*bolt);
    assembly->AddChild(*place);
  }
  assembly->AddChild(*QOR3DLightSourceRep::CreateRep(QORPositionalLight, QORLightSourceMode{1}, {-6, -6, 6},
                                                     {0, 0, -1}, 180));
  return assembly;
}

// Its lights take the place of those of the scene.
QORHolder<QORVisAmbiance> MakeAmbiance() {
  QORHolder<QORVisAmbiance> ambiance(QORVisAmbiance::Create("Workshop"));
  ambiance->SetBackground(
      QORVisAmbiance::Background::Gradient{{0.55f, 0.65f, 0.78f, 1}, {0.93f, 0.95f, 0.98f, 1}});
  // The first element spells out the pair, which gives the second, in bare braces, its type.
  for (const auto& [direction, value] :
       {std::pair(QORMathDirectionf(-0.4f, 0.5f, -0.7f), 2.5f), {{0.8f, 0.3f, -0.2f}, 1}}) {
    QORVisAmbiance::Light light;
    light.SetDirection(direction);
    light.value = value;
    ambiance->AddLight(light);
  }
  return ambiance;
}

// Takes over the camera.
bool Draw(Canvas& canvas, QOR3DViewpoint* camera, QOR3DRep& scene, QORVisAmbiance* ambiance,
          const std::string& picture) {
  camera->SetMain3DViewpoint(1);
  camera->AddRep(&scene);
  canvas.Add(camera, 0, 0, Width, Height);
  if (QORSupport* const support = canvas.GetSupport()) {
    support->SetViewMode(QORViewMaterials, 1);
    support->GetLetter().SetAmbiance(ambiance, nullptr);
  }
  return canvas.Save(picture);
}

}  // namespace

bool DrawAssembly(const std::string& folder) {
  // Declared before the canvas, hence released after it, since the canvas's support is given a
  // bare pointer to it.
  const QORHolder<QORVisAmbiance> ambiance = MakeAmbiance();
  Canvas canvas(Width, Height);
  QOR3DBagRep* const assembly = MakeAssembly();
  if (!Draw(canvas, LookAt({0, 0, 1}, {7, -13, 9}, 15, 1, 100, 17), *assembly, ambiance.get(),
            folder + "/package-sent.png"))
    return false;
  const std::string path = folder + "/package.zip";
  const bool isSaved = SUCCEEDED(QORExportToStrov().Export(path.c_str(), assembly, canvas.GetSupport(), {}));
  std::fprintf(isSaved ? stdout : stderr, isSaved ? "%s\n" : "demo: cannot write %s\n", path.c_str());
  return isSaved;
}

bool DrawPackage(const std::string& package, const std::string& picture) {
  QORRep* scene = nullptr;
  QORVisAmbiance* ambiance = nullptr;
  QOR3DViewpoint* camera = nullptr;
  // A package without a camera counts as unreadable too, for the picture needs one. Scene and
  // ambiance may have been filled in by then, so each is let go if it is there.
  if (!QORStrovReader().Open(package.c_str(), scene, ambiance, camera) || !camera) {
    std::fprintf(stderr, "demo: cannot read %s\n", package.c_str());
    if (scene) scene->Destroy();
    if (ambiance) ambiance->Release();
    return false;
  }
  const QORHolder<QORVisAmbiance> held(ambiance);
  Canvas canvas(Width, Height);
  return Draw(canvas, camera, static_cast<QOR3DRep&>(*scene), ambiance, picture);
}
