/*
 * Builds a grid of labelled balls in different materials, writes it to a scene file and draws it,
 * or reads such a file back and draws that. Sample values go out by parameter name and reach the
 * models that have them, so one routine serves them all. A material is wrapped in an application,
 * which goes on a ball with a label and a bar. Writing has to come before drawing, since drawing
 * adds two cells that files do not hold and then hands the scene to the viewpoint. A scene read
 * back gets those cells the same way.
 */
#include "Materials.h"

#include <cmath>
#include <cstdio>
#include <fstream>
#include <map>
#include <vector>

#include "Canvas.h"
#include "Image/QORPixelImage.h"
#include "Solid.h"
#include "System/QORHolder.h"
#include "System/QORReportSink.h"
#include "format/QORReadWriteQmv.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "materials/QORDecalProjector.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplication.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialModel.h"
#include "materials/VisMaterialPrivateFactory.h"
#include "primitives/QOR3DAnnotationTextGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DBagRep.h"
#include "support/QORSupport.h"
#include "textures/IVisTexture.h"
#include "textures/VisTextureFactory.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

using Color = std::array<float, 4>;
using Material = QORHolder<VisMaterial>;

// The grid is 7 * 3.3 = 23.1 wide and 6 * 2.7 = 16.2 high, the same ratio as the picture's 1540 to
// 1080. Change a count or a cell size and the picture has to follow, or the grid no longer fills
// it.
constexpr int Columns = 7, Rows = 6;
constexpr float CellWidth = 3.3f, CellHeight = 2.7f, Distance = 60, Turn = 2 * M_PI;

const VisMaterialPrivateFactory factory;

// The first whose word the label of a model has.
struct Style {
  const char* word;
  Color color;
  float glossiness, ior, transparency = 0;
};
// The order matters, since a word can lie within another: MetallicPaint holds Metal and Paint,
// FrostedGlass holds Glass, SoftPlastic holds Plastic. The longer word has to stand first, or its
// label would get the look of the shorter one. An ior of 50 marks a metal for MakeSample.
constexpr Style Styles[] = {{"PolishedMetal", {1, 0.8f, 0.4f}, 1, 50},
                            {"MetallicPaint", {0.1f, 0.45f, 0.5f}, 0.8f, 1.6f},
                            {"SatinatedMetal", {0.95f, 0.64f, 0.54f}, 0.7f, 50},
                            {"Metal", {0.8f, 0.83f, 0.88f}, 0.75f, 50},
                            {"Diamond", {1, 1, 1}, 1, 2.4f, 1},
                            {"FrostedGlass", {0.8f, 0.9f, 0.95f}, 0.6f, 1.5f, 1},
                            {"Glass", {0.3f, 0.85f, 0.5f}, 1, 1.5f, 1},
                            {"Translucent", {0.95f, 0.7f, 0.5f}, 0.7f, 1.5f, 0.5f},
                            {"Paint", {0.75f, 0.08f, 0.1f}, 0.85f, 1.6f},
                            {"SoftPlastic", {0.2f, 0.6f, 0.3f}, 0.55f, 1.5f},
                            {"Plastic", {0.15f, 0.35f, 0.85f}, 1, 1.5f},
                            {"Diffuse", {0.8f, 0.5f, 0.35f}, 0, 1.5f},
                            {"Emissive", {1, 0.85f, 0.3f}, 0, 1.5f},
                            {"", {0.55f, 0.3f, 0.7f}, 0.7f, 1.5f}};

// Those of the parameters that the model has.
void Set(VisMaterial& material, std::initializer_list<const char*> names, const Color& values) {
  for (const char* const name : names) {
    const int index = material.GetParameterIndex(name);
    VisMaterialParameter parameter;
    // A name that the model lacks is passed over, so callers can list the names of many models at
    // once. The parameter tells how many numbers are read: a single value takes the first, a
    // colour three. Color has room for four.
    if (index >= 0 && SUCCEEDED(material.GetMaterialModel()->GetParameter(index, parameter)))
      material.SetParameterValuesf(index, values.data(), parameter.GetNumberOfElements());
  }
}

Material MakeSample(const VisMaterialModel& model) {
  const std::string_view label = model.GetType().ConvertToChar();
  const Style& style =
      *std::ranges::find_if(Styles, [&](const Style& s) { return label.find(s.word) != label.npos; });
  const bool isMetal = style.ior > 10;
  const Color white = {1, 1, 1};
  Material sample(factory.CreateMaterial(&model));
  VisMaterial& m = *sample;
  Set(m,
      {"AmbientColor", "DiffuseColor", "albedo", "diffuse", "default_slot_diffuse_color", "base_color",
       "lit_color", "default_vp_color", "refr_color", "refr_falloff_color", "refr_trans_color"},
      style.color);
  Set(m, {"default_slot_specular_color", "refl_color"}, isMetal ? style.color : white);
  Set(m,
      {"glossiness", "default_slot_specular_glossiness", "refl_gloss", "refr_gloss", "default_slot_clarity"},
      {style.glossiness});
  Set(m, {"roughness"}, {1 - style.glossiness});
  Set(m, {"default_generic_brdf_ior", "default_vp_ior", "refr_ior"}, {style.ior});
  Set(m, {"transparency", "default_slot_transparency"}, {style.transparency});
  Set(m,
      {"default_slot_opacity", "cutout_opacity", "default_generic_brdf_diffuse_weight", "diffuse_weight",
       "default_generic_brdf_specular_weight", "reflectivity", "spec_weight"},
      {1});
  // Has to follow the white set above, which it replaces for diamond and both glasses;
  // Translucent, at 0.5, keeps its white.
  if (style.transparency == 1) Set(m, {"refl_color"}, {0.3f, 0.3f, 0.3f});
  Set(m, {"spec_exp"}, {200});
  // The string_view makes this compare text; two bare pointers would be compared as addresses.
  if (style.word != std::string_view("Emissive")) return sample;
  Set(m, {"default_slot_emissive_color"}, style.color);
  Set(m, {"default_generic_edf_diffuse_weight"}, {1});
  return sample;
}

IVisTexturePtr MakeTexture(Color paint(float u, float v)) {
  constexpr int Size = 256;
  const QORHolder<QORPixelImage> image(new QORPixelImage(Size, Size, RGBA));
  // Four bytes a pixel are written row after row without a gap, so paint has to give red, green,
  // blue and alpha from 0 to 1. Adding a half rounds to the nearest: 0.5 gives 127.5 + 0.5 = 128.
  unsigned char* byte = image->GetPixelsToModify();
  for (int y = 0; y < Size; ++y)
    for (int x = 0; x < Size; ++x)
      for (const float channel : paint((x + 0.5f) / Size, (y + 0.5f) / Size))
        *byte++ = static_cast<unsigned char>(channel * 255 + 0.5f);
  return VisTextureFactory::CreateTexture(image.get(), true, true);
}

Color Checks(float u, float v) {
  return static_cast<int>(u * 16) % 2 == static_cast<int>(v * 8) % 2 ? Color{0.9f, 0.4f, 0.1f, 1}
                                                                     : Color{1, 1, 0.9f, 1};
}
Color Holes(float u, float v) {
  // The comparison turns into 1 or 0. The sum peaks at 2 where u is a multiple of 1/12 and v one
  // of 1/6: the middles of the holes. A higher limit makes them smaller.
  const float solid = std::cos(u * 12 * Turn) + std::cos(v * 6 * Turn) < 0.4f;
  return {solid, solid, solid, 1};
}
Color Dents(float u, float v) {
  return {0.5f + 0.25f * std::sin(u * 20 * Turn), 0.5f + 0.25f * std::sin(v * 10 * Turn), 0.9f, 1};
}
Color Blinds(float u, float v) {
  // Along u the phase grows by three whole turns, so the slanted stripes meet where the texture
  // closes around the ball.
  const float light = std::clamp(0.7f + std::sin((v * 6 + u * 3) * Turn), 0.35f, 1.0f);
  return {light, light, 0.5f + light / 2, 1};
}
Color Target(float u, float v) {
  // Rings of 0.1: at a distance of 0.25 the index is 2, even, hence red; at 0.35 it is 3, hence
  // white. Alpha ends at 0.5, which cuts the square down to a disc.
  const float distance = std::hypot(u - 0.5f, v - 0.5f), white = static_cast<int>(distance * 10) % 2;
  return {0.9f, white, white, distance < 0.5f ? 1.0f : 0.0f};
}

Material MakePlastic(const char* textured = nullptr, Color paint(float, float) = nullptr) {
  Material material(factory.CreateMaterial(factory.GetKVPBRModel_Latest()));
  Set(*material, {"albedo"}, {0.45f, 0.65f, 0.85f});
  Set(*material, {"roughness"}, {0.35f});
  if (textured) material->SetParameterTexture(material->GetParameterIndex(textured), MakeTexture(paint));
  return material;
}

void SetSwitch(VisMaterial& material, const char* name) {
  material.SetParameterValue1i(material.GetParameterIndex(name), 1);
}

QORMaterialApplication Apply(const Material& material, uint32_t layer = 1) {
  const QORHolder<QORGraphicMaterial> wrapper(factory.CreateGraphicMaterialWrapper(material.get()));
  return {wrapper.get(), 1, layer};
}

// Upright, with texture coordinates like longitude and latitude.
QOR3DCustomRep* MakeBall() {
  constexpr int Rings = 32, Sectors = 64;
  std::vector<float> points, coordinates;
  std::vector<int> triangles;
  // The seam has its points twice, for u = 0 and u = 1; shared ones would squeeze the whole
  // texture backwards into the last sector.
  for (int i = 0; i <= Rings; ++i)
    for (int j = 0; j <= Sectors; ++j) {
      const float u = static_cast<float>(j) / Sectors, v = static_cast<float>(i) / Rings;
      const float radius = std::sin(v * Turn / 2);
      // At u = 0.5 the point lies towards +z, so the middle of a texture faces the viewpoint and
      // the seam is behind.
      points.insert(points.end(),
                    {-radius * std::sin(u * Turn), -std::cos(v * Turn / 2), -radius * std::cos(u * Turn)});
      coordinates.insert(coordinates.end(), {u, v});
      // Indices count floats, not points, hence the factor 3: for i = 1 and j = 2, first is 3 *
      // (65 + 2) = 201 and above is 201 + 195 = 396. Seen from outside, the triangles run
      // counter-clockwise.
      const int first = 3 * (i * (Sectors + 1) + j), above = first + 3 * (Sectors + 1);
      if (i < Rings && j < Sectors)
        triangles.insert(triangles.end(), {first, first + 3, above + 3, first, above + 3, above});
    }
  const int count = static_cast<int>(points.size());
  QOR3DCustomRep* const ball = QOR3DCustomRep::CreateRep();
  ball->AddGP(new QOR3DFaceGP(points.data(), count, points.data(), count, triangles.data(),
                              static_cast<int>(triangles.size() / 3), nullptr, 0, nullptr, nullptr, 0,
                              nullptr, coordinates.data(), 2, QORCopyArrays, nullptr, nullptr),
              QORGraphicAttributeSet::FromRGBA(0x808080FF, QORTypeVolume));
  ball->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 1, 0));
  return ball;
}

// The ball stands before a bar, which shows through glass and holes.
void AddCell(QOR3DBagRep& scene, int place, const QORUnicodeString& name,
             std::initializer_list<QORMaterialApplication> applications) {
  QOR3DCustomRep* const ball = MakeBall();
  for (const QORMaterialApplication& application : applications) ball->AddMaterialApplication(application);
  QOR3DCustomRep* const label = QOR3DCustomRep::CreateRep();
  label->AddGP(new QOR3DAnnotationTextGP(QORMathPointf(0, -1.38f, 0), name, BASECENTER, 0, 0, 0),
               QORGraphicAttributeSet::FromRGBA(0x203050FF, QORTypeOverlay));
  label->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 2, 0));
  Solid bar;
  bar.AddPrism({{-1.35f, -0.15f}, {1.35f, -0.15f}, {1.35f, 0.15f}, {-1.35f, 0.15f}}, {}, -1.2f, 0.05f);

  QOR3DBagRep* const cell = QOR3DBagRep::CreateRep();
  // Places count from the upper left, row by row, around the origin. Place 40 is column 5 of row
  // 5: x = (5 - 3) * 3.3 = 6.6 and y = (2.5 - 5) * 2.7 + 0.2 = -6.55. The 0.2 leaves room for the
  // label below.
  cell->SetMatrix(QOR4x4Matrix(QORMathVectorf((place % Columns - (Columns - 1) / 2.0f) * CellWidth,
                                              ((Rows - 1) / 2.0f - place / Columns) * CellHeight + 0.2f, 0)));
  for (QOR3DRep* const rep : {ball, label, bar.CreateRep(0x384860FF)}) cell->AddChild(*rep);
  scene.AddChild(*cell);
}

constexpr int LastRow = Columns * (Rows - 1);

// Files hold neither light maps nor decals.
void AddUnsaved(QOR3DBagRep& scene) {
  const QORMaterialApplication lit = Apply(MakePlastic());
  lit.GetVisuImpl()->SetLightMapTexture(MakeTexture(Blinds));
  lit.GetVisuImpl()->SetLightMapMode(VisMaterialEnum::eLightMapModeOn);
  AddCell(scene, LastRow + 4, "Light map", {lit});

  const Material sticker = MakePlastic("albedo", Target);
  SetSwitch(*sticker, "UseAlphaDiffuseChannel");
  const QORHolder<QORDecalProjector> projector(new QORDecalProjector);
  projector->SetMatrix(QOR4x4Matrix(QORMathVectorf(0.25f, 0.2f, 0.8f)));
  const QORMaterialApplication decal = Apply(sticker, 0);
  decal.GetVisuImpl()->SetDecalProjector(projector.get(), true, true);
  AddCell(scene, LastRow + 5, "Decal", {Apply(MakePlastic()), decal});
}

// Takes over the scene.
bool Draw(QOR3DBagRep& scene, const std::string& path) {
  AddUnsaved(scene);
  Canvas canvas(MaterialsWidth, MaterialsHeight);
  canvas.Add(LookAtMaterials(scene), 0, 0, MaterialsWidth, MaterialsHeight);
  if (QORSupport* const support = canvas.GetSupport()) support->SetViewMode(QORViewMaterials, 1);
  return canvas.Save(path);
}

}  // namespace

QOR3DBagRep* MakeMaterials(const std::string& effect) {
  using namespace VisMaterialModelVersion;
  std::map<Type, TypeDesc> latest;
  // A later entry of a type replaces an earlier one, so the last version listed counts.
  for (const TypeDesc& desc : TypeDesc::supportedMaterialModelVersions) latest[desc.GetType()] = desc;
  QOR3DBagRep* const scene = QOR3DBagRep::CreateRep();
  int place = 0;
  // The models and the shader after them have the places up to 35; more than 35 models would run
  // into the fixed cells below.
  for (const auto& [type, desc] : latest)
    AddCell(*scene, place++, desc.GetLabel(), {Apply(MakeSample(*factory.GetMaterialModel(desc)))});
  const Material shaded(factory.CreateMaterialShader(effect.c_str()));
  Set(*shaded, {"albedo"}, {0.3f, 0.7f, 0.7f});
  AddCell(*scene, place, "Visu.ShaderOverride", {Apply(shaded)});

  const Material cutOut = MakePlastic("cutoutOpacity", Holes), dented = MakePlastic("normal", Dents);
  SetSwitch(*cutOut, "IsAlphaTestEnabled");
  Set(*dented, {"metallic"}, {1});
  AddCell(*scene, LastRow + 1, "Texture", {Apply(MakePlastic("albedo", Checks))});
  AddCell(*scene, LastRow + 2, "Cut-out", {Apply(cutOut)});
  AddCell(*scene, LastRow + 3, "Normal map", {Apply(dented)});
  return scene;
}

QOR3DViewpoint* LookAtMaterials(QOR3DBagRep& scene) {
  auto* const viewpoint =
      new QOR3DViewpoint(QORMathPointf(0, 0, Distance), QORMathDirectionf(0, 0, -1),
                         QORMathDirectionf(0, 1, 0), 0.1f, 100, QORProjectionPerspective, Distance);
  // Half the grid's height, 8.1, seen from 60 away gives atan(0.135), about 7.7 degrees. That is
  // half the angle from the top of the grid to the bottom.
  viewpoint->SetAngle(std::atan(Rows * CellHeight / 2 / Distance) * 360 / Turn);
  viewpoint->AddRep(&scene);
  return viewpoint;
}

bool DrawMaterials(const std::string& folder) {
  const std::string effect = folder + "/effect.json";
  // The stream is a temporary that closes with this statement, so the file is complete before its
  // name goes to the factory.
  std::ofstream(effect) << R"({"inherits": "EVisuPBR"})";
  QOR3DBagRep* const scene = MakeMaterials(effect);
  const std::string file = folder + "/materials.qmv";
  // It would be reported that files hold what is drawn of other families of materials.
  const QORReportSink sink = QORSetReportSink([](const QORReport&) {});
  const bool isSaved = QORWriteQmv(scene, file.c_str(), 0, nullptr, 0) == QORQmvSuccess;
  // No return may come between the two settings of the sink, or reports would stay silenced from
  // then on.
  QORSetReportSink(sink);
  if (!isSaved) std::fprintf(stderr, "demo: cannot write %s\n", file.c_str());
  // Draw stands first so that it runs even after a failed save, and takes over the scene.
  return Draw(*scene, folder + "/materials.png") && isSaved;
}

bool DrawMaterialsFile(const std::string& file, const std::string& picture) {
  auto* const scene = QORSysDynamicCast<QOR3DBagRep>(QORReadQmv(file.c_str(), 0, QORQMVCompoundStorage));
  if (!scene) std::fprintf(stderr, "demo: cannot read %s\n", file.c_str());
  return scene && Draw(*scene, picture);
}
