// City models, settings, line types, effects and physical materials.

#include "Readers.h"
#include "System/QORSettingRepository.h"
#include "System/QORString.h"
#include "System/QORUnicodeString.h"
#include "ambiance/QORVisAmbiance.h"
#include "ambiance/QORVisInfiniteEnvironment.h"
#include "drawing/QORGraphicsDriver.h"
#include "environment/QORVisInfiniteEnvironmentFactory.h"
#include "linetypes/QORCustomLineTables.h"
#include "materialmodels/QORIPhysicalMaterial.h"
#include "materialmodels/VisPhysicalMaterialReader.h"
#include "materials/QORIShader.h"
#include "materials/QORPhysicalMaterialHolder.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialFactory.h"
#include "materials/VisMaterialMapping.h"
#include "scenegraph/QORSceneGraph.h"
#include "scenegraph/QORSceneGraphImpl.h"
#include "support/Held.h"
#include "support/TemporaryDirectory.h"

namespace {

using Bytes = std::vector<std::string>;

// The two models take different paths through an importer. In the first, a building's polygon is
// given in place; its ring closes by repeating the first point, so the twelve numbers are four
// points of a triangle. In the second, an implicit geometry refers to "#s", which is defined only
// further down, so the reference must be resolved after later elements have been read.
Bytes WriteCity() {
  return {
      R"(<CityModel xmlns:gml="http://www.opengis.net/gml" xmlns:b="http://www.opengis.net/citygml/building/2.0">
<b:Building gml:id="a"><gml:Polygon gml:id="b"><gml:exterior><gml:LinearRing><gml:posList>0 0 0 4 0 0 4 4 0 0 0 0
</gml:posList></gml:LinearRing></gml:exterior></gml:Polygon></b:Building></CityModel>)",
      R"(<CityModel xmlns:gml="http://www.opengis.net/gml" xmlns:x="http://www.w3.org/1999/xlink"><ImplicitGeometry>
<transformationMatrix>1 0 0 0 0 1 0 0 0 0 1 0 0 0 0 1</transformationMatrix><relativeGMLGeometry x:href="#s"/>
<referencePoint><pos>5 6 7</pos></referencePoint></ImplicitGeometry><ImplicitGeometry><relativeGMLGeometry>
<gml:MultiSurface gml:id="s"><gml:Polygon><posList>0 0 0 4 0 0 4 4 0 0 0 0</posList></gml:Polygon></gml:MultiSurface>
</relativeGMLGeometry><referencePoint><pos>1 2 3</pos></referencePoint></ImplicitGeometry></CityModel>)"};
}

// ImportFromFile takes a path, so the text goes through a file. The folder is a local and stays
// until the import has returned.
bool ReadCity(std::string_view text) {
  const TemporaryDirectory folder;
  folder.Write("city.gml", std::string(text));
  return SUCCEEDED(QORSceneGraph().GetImpl()->ImportFromFile(folder.Path("city.gml").c_str()));
}

// Settings that hold an environment.

constexpr char Stored[] = "Stored";

// The folder has one file only.
std::string GetSettingFile(const TemporaryDirectory& folder) {
  // Lock files are passed over because they can lie beside the setting file, and the order of a
  // directory iteration is unspecified.
  for (const auto& entry : std::filesystem::directory_iterator(folder.Path()))
    if (entry.path().extension() != ".lock") return entry.path().filename();
  return "";
}

// Of an environment of blocks, and one that is an ambiance. The name tells the file.
std::string& GetSettingName() {
  // WriteSettings sets this name and ReadSettings uses it, so it has to outlive both calls.
  static std::string name;
  return name;
}

// Saves each environment into a folder of its own and returns the bytes of the resulting files, in
// the order in which the environments are made. It also leaves the file name in GetSettingName,
// which ReadSettings depends on.
Bytes WriteSettings() {
  const Held<QORVisAmbiance> ambiance(QORVisAmbiance::Create("Mine"));
  ambiance->SetBackground(QORVisAmbiance::Background::Gradient());
  const Held<QORVisPostEffects> effects(QORVisPostEffects::Create());
  Bytes files;
  // Both environments exist before the first pass, since the list is built first; each pass then
  // gives one of them to a Held. The ambiance and the effects are held outside the loop, so they
  // are still there for the second.
  for (QORVisInfiniteEnvironment* const made :
       {QORVisInfiniteEnvironmentFactory::Create("Outdoor"),
        QORVisInfiniteEnvironment::Create(ambiance.get(), effects.get())}) {
    const Held<QORVisInfiniteEnvironment> environment(made);
    const TemporaryDirectory folder;
    // The setting root is shared state. It must point at the folder before the save and be set
    // back before the folder leaves scope, or later settings would go to this folder.
    QORSetSettingRoot(folder.Path().c_str());
    environment->SaveToSettings(Stored);
    GetSettingName() = GetSettingFile(folder);
    files.push_back(folder.Read(GetSettingName()));
    QORSetSettingRoot("");
  }
  return files;
}

bool ReadSettings(std::string_view text) {
  // A guided run calls the reader without the writer, so the name may still be empty.
  // WriteSettings is then run just to find it, and its files are dropped.
  if (GetSettingName().empty()) WriteSettings();
  const TemporaryDirectory folder;
  folder.Write(GetSettingName(), std::string(text));
  QORSetSettingRoot(folder.Path().c_str());
  // The result rests on this count alone. Creating the stored environment afterwards exercises the
  // loading of its contents, whatever comes of it, and the temporary Held lets it go before the
  // root is set back.
  const bool isStored = QORVisInfiniteEnvironment::GetEnvNumberInSettings() == 1;
  Held<QORVisInfiniteEnvironment>(QORVisInfiniteEnvironment::Create(Stored));
  QORSetSettingRoot("");
  return isStored;
}

Bytes WriteLineTypes() {
  // Nine floats make three points. The counts 2 and 1 split them into a polyline from (0, 0, 0) to
  // (1.5, 0, 0) and another of the single point (0, 1, 0); the triangle uses the same three points
  // by index.
  constexpr float vertices[] = {0, 0, 0, 1.5f, 0, 0, 0, 1, 0};
  constexpr uint32_t counts[] = {2, 1}, triangle[] = {0, 1, 2};
  QORLinePatternSegment dash, arrow;
  dash.SetLength(0.1f);
  dash.SetLineShape(QORLineShapePolylines(2, counts, vertices));
  arrow.SetLineShape(QORLineShapeTriangles(triangle, 1, vertices, 3));
  QORCustomLineType type;
  type.AddSegment(arrow);
  type.AddSegment(dash);
  QORCustomLineTypeTable table;
  uint32_t id;
  table.AddCustomLineType(type, id);
  QORUnicodeString document;
  table.Stream(document);
  return {document.ConvertToChar()};
}

bool ReadLineTypes(std::string_view text) {
  float version;
  // A string_view need not end in a null character, so the text is copied before it is passed as a
  // C string. The copy lives until the full expression ends, which covers the call.
  return SUCCEEDED(QORCustomLineTypeTable().UnStream(std::string(text).c_str(), version));
}

// The numbers are written in several JSON forms, as integer, fraction and exponent, and the
// defaults as number, string and array, so that one effect reaches several branches of a parser.
Bytes WriteEffect() {
  return {R"({"techniques": ["Main", "Other"], "transparent": true, "parameters": [
{"name": "size", "type": "float", "min": 1, "max": 1e3, "step": 0.5, "default": 2},
{"name": "picture", "type": "texture", "default": "a.png"},
{"name": "tint", "type": "color", "default": [1, 0.5, 0, 1]}]})"};
}

bool ReadEffect(std::string_view text) {
  const TemporaryDirectory folder;
  folder.Write("effect", std::string(text));
  // Declared after the folder, the effect is destroyed before it, so its file is in place for as
  // long as the effect lives.
  const std::unique_ptr<QORIShader> effect(CreateKVFX0Effect());
  effect->SetFileName(folder.Path("effect").c_str());
  return effect->IsUsable();
}

// The configuration of a physical material; two classes read it.

Bytes WritePhysicalMaterial() {
  const Held<QORPhysicalMaterialHolder> holder(new QORPhysicalMaterialHolder);
  QORIPhysicalMaterial& material = *holder->GetMaterial();
  // One parameter gets a texture and another a modifier, so the serialized text has both kinds of
  // entry.
  material.SetParameter(KLT::ParameterFloat3::eDiffuse, "a.png");
  material.SetMadModifier(KLT::ParameterFloat::eGlossiness, 2, 0.5f);
  QORUnicodeString text;
  material.Serialize(text);
  return {text.ConvertToChar()};
}

bool ReadPhysicalMaterial(std::string_view bytes) {
  const std::string text(bytes);
  const VisMaterialFactory factory;
  const Held<VisMaterial> material(factory.CreateMaterial(factory.GetSpecularGlossinessModel()));
  VisMappingOperatorInfo mapping;
  VisPhysicalMaterialReader::TextureFlags textured;
  float version;
  // The outcome of this first class is not looked at; only the load below decides the result. Both
  // get the same null-terminated copy, and the second call is handed the same version variable.
  VisPhysicalMaterialReader::ReadBuffer(text.c_str(), version, *material, mapping, textured);
  const Held<QORPhysicalMaterialHolder> holder(new QORPhysicalMaterialHolder);
  return SUCCEEDED(holder->GetMaterial()->LoadConfigurationFromBuffer(text.c_str(), version));
}

// The name is what the command line is matched against and the subfolder for the reader's inputs.
// Replay counts a text from the write function as refused if the read function returns false for
// it, and that makes the run fail.
const Readers readers = {
    {"city", WriteCity, ReadCity},
    {"settings", WriteSettings, ReadSettings},
    {"linetypes", WriteLineTypes, ReadLineTypes},
    {"effect", WriteEffect, ReadEffect},
    {"physicalmaterial", WritePhysicalMaterial, ReadPhysicalMaterial},
};

}  // namespace
