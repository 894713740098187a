/*
 * Reads material applications from JSON and from files, writes them and compares values and
 * records. Read and Write wrap FromStrov and ToStrov, and Applications owns what they pass around
 * and looks up single parameters by name. One JSON text, everyKind, feeds the tests of reading and
 * rewriting; the others build a material, apply it and inspect the document made from it. The two
 * file forms are unpacked here by ReadZip and ReadStream, which rebuild a Document from the bytes
 * on disk, so the layout of the files is checked as well as their content.
 */
#include <gmock/gmock.h>

#include "System/QORSysZipFile.h"
#include "materials/QORDecalProjector.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplicationOperations.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialFactory.h"
#include "materials/VisMaterialModel.h"
#include "materials/VisMaterialTextureSampler.h"
#include "materials/VisMaterialValues.h"
#include "support/TemporaryDirectory.h"
#include "units/Documents.h"
#include "units/UnitImport.h"

using namespace vis::unit;

namespace {

using Operations = QORMaterialApplicationOperations;
constexpr auto DefaultSlot = VisMaterialEnum::eUVSlot_Default;

// Owns its applications and deletes them, unlike objects that are counted by references. Null
// places are allowed, since the reader leaves one for a material it could not make.
struct Applications : std::vector<QORMaterialApplication*> {
  ~Applications() {
    for (const QORMaterialApplication* application : *this) delete application;
  }
  // A missing index throws, but a null place does not: test the pointer before asking for its
  // material.
  const VisMaterial& Material(int i) const { return *at(i)->GetVisuImpl()->GetNonPerformanceMaterial(); }
  // Returns the first component only. Parameters that cannot be read as floats, such as switches
  // and enumerations, are read as an integer instead, so one table can hold all kinds.
  float Value(int i, const char* name) const {
    const VisMaterial& material = Material(i);
    std::array<float, 4> values{};
    const int index = material.GetParameterIndex(name);
    if (FAILED(material.GetParameterValuesf(index, values.data(), 4)))
      values[0] = VisMaterialValues::GetInt(material, index);
    return values[0];
  }
};

// Keeps the trace of the reader off the screen.
HRESULT Read(const Document& document, Applications& applications, CallbackHandler* handler = nullptr) {
  testing::internal::CaptureStdout();
  // The destructor ends the capture even if the reader throws. GoogleTest allows one capture of a
  // stream at a time, so one left open would break the next call. The result is computed before
  // the destructor runs.
  struct End {
    ~End() { testing::internal::GetCapturedStdout(); }
  } end;
  return FromStrov(document, applications, handler);
}

// An ASSERT needs a function that returns nothing, and it leaves only this one: the calling test
// goes on after a failure.
void Write(const Applications& applications, Document& document, const ExportSettings& settings = {}) {
  ASSERT_EQ(ToStrov(applications.begin(), applications.end(), document, nullptr, settings), S_OK);
}

// Takes over the caller's reference to the material and drops it on return, so from then on the
// application keeps the material alive. The caller owns the application.
QORMaterialApplication* Apply(VisMaterial* material) {
  const QORHolder<VisMaterial> held(material);
  return new QORMaterialApplication(
      QORHolder<QORGraphicMaterial>(VisMaterialFactory().CreateGraphicMaterialWrapper(material)).get(), 1,
      VisMaterialApplication::NoLayer);
}

// 2 * 2 texels of three bytes make 12. Each call makes a new texture with the same content, so
// textures from two calls compare equal and share one image when written.
IVisTexturePtr MakeTexture() {
  const QORHolder<QORPixelImage> image(new QORPixelImage(2, 2, RGB));
  std::fill_n(image->GetPixelsToModify(), 12, 77);
  return VisTextureFactory::CreateTexture(image.get(), false, true);
}

// Contains mistakes on purpose: the last material names itself as its base, one application asks
// for decal projector 9 although there is only projector 0, and another asks for material 99.
constexpr char everyKind[] = R"({
  "header": {"content": "materialApplication", "generator": "by hand", "version": "4.0"},
  "materials": [
    {"type": "Visu_Basic", "DiffuseColor": [0.5, 0, 0], "SpecularColor": [0, 0, 0], "ShininessCoeff": 0.25,
     "TextureFunction": "DECAL", "TextureMapping": "Environment", "ProjectionPlaneS": [3, 0, 0, 0]},
    {"type": "Physical", "normalScale": {"value": 2.5}, "fresnelTransparency": {"value": 0.25},
     "specular": {"value": [0.5, 0, 0]}, "alphaTest": 0.5, "coating": true, "coatingSpecular": {"value": [2, 0, 0]},
     "normalMapFlipY": true, "diffuseAlpha": 0.75},
    {"type": "KVPBR", "albedo": {}, "cutoutFromAlbedoAlpha": true, "emissionMode": "LUMINOUS_INTENSITY"},
    {"type": "KVPBR 2021x", "albedo": null, "thinWalled": false},
    {"type": "KVPBR 2022x", "albedo": {"value": [0.125, 0, 0]}, "subtype": "Glass", "flipFlop": {"value": 0.5}},
    {"type": "RORIZ", "shaderName": "glow", "activeTechnique": "", "shaderParameters": [], "baseMaterial": 4},
    {"type": "RORIZ", "shaderName": "glow", "activeTechnique": "", "shaderParameters": [], "baseMaterial": 6}],
  "decalProjectors": [{"uid": 1, "operator": {"type": "CUBIC"}, "boundingShape": "SPHERE", "mode": "EXPLICIT",
                       "implicitScale": [1, 2]}],
  "materialApplications": [
    {"material": 0, "inheritance": "FORCE_INHERIT", "layer": 7}, {"material": 1, "inheritance": "NO_INHERIT"},
    {"material": 2, "decalProjector": 0, "isDecalAttached": true}, {"material": 3, "decalProjector": 9},
    {"material": 4}, {"material": 5}, {"material": 6}, {"material": 99}]})";

TEST(UnitMaterials, AreReadByTheirKeys) {
  Applications found;
  ASSERT_EQ(Read(Document(everyKind), found), S_OK);
  // Of eight applications seven remain. The one with material 99 is dropped, while the one whose
  // material exists but cannot be made keeps its place as null.
  ASSERT_EQ(found.size(), 7u);
  // The table covers several rules. Some keys are stored under another name, as normalScale is in
  // bumpScale. Words become numbers, as DECAL becomes 2. Keys missing from the text still have
  // definite values, and these depend on the type: sheenColor is 1 for KVPBR 2021x but 0 for KVPBR
  // 2022x. Application 5 has the albedo of its base, material 4. All values are exact in binary,
  // so they are compared without a tolerance.
  const struct {
    int application;
    const char* parameter;
    float value;
  } cases[] = {{0, "DiffuseColor", 0.5f},
               {0, "ShininessCoeff", 0.25f},
               {0, "TextureFunction", 2},
               {0, "TextureMapping", 3},
               {0, "ProjectionPlaneS", 3},
               {0, "SpecularCoeff", 1},
               {1, "bumpScale", 2.5f},
               {1, "transparency", 0.25f},
               {1, "fresnelCoefficient", 0.5f},
               {1, "IsAlphaTestEnabled", 1},
               {1, "coatingFresnelCoefficient", 2},
               {1, "NormalMapConventionPositiveY", 1},
               {1, "DiffuseAlphaMultiplier", 0.75f},
               {1, "flakesRoughness", 0.25f},
               {2, "albedo", 1},
               {2, "UseAlphaDiffuseChannel", 1},
               {2, "emissionMode", 2},
               {2, "specular", 1},
               {3, "thinWalled", 0},
               {3, "sheenColor", 1},
               {4, "albedo", 0.125f},
               {4, "subtype", 2},
               {4, "flipFlop", 0.5f},
               {4, "sheenColor", 0},
               {5, "albedo", 0.125f}};
  for (const auto& [application, parameter, value] : cases)
    EXPECT_EQ(found.Value(application, parameter), value) << application << " " << parameter;
  // A material based on itself has no end, so it must give nothing rather than recurse.
  EXPECT_FALSE(found[6]);

  EXPECT_EQ(found[0]->GetLayer(), 7u);
  EXPECT_EQ(found[0]->GetMaterialInheritance(), 2u);
  // Without a layer in the text the application has NoLayer. The inheritance words map to 2 for
  // FORCE_INHERIT and 0 for NO_INHERIT, and a missing one counts as 1.
  EXPECT_EQ(found[1]->GetLayer(), VisMaterialApplication::NoLayer);
  EXPECT_EQ(found[1]->GetMaterialInheritance(), 0u);
  EXPECT_EQ(found[2]->GetMaterialInheritance(), 1u);
  const QORDecalProjector* const decal = Operations::GetDecalProjector(found[2]);
  // Ends the test here, because the checks below read through the pointer.
  ASSERT_TRUE(decal);
  EXPECT_EQ(decal->GetProjector(), 4);
  EXPECT_EQ(decal->GetBoundingGeom(), decal->eBoundingSphere);
  EXPECT_EQ(decal->GetMode(), 1);
  EXPECT_EQ(decal->GetImplicitScaleV(), 2);
  // Only isDecalAttached is in the text; isDecalApplied must then be false.
  EXPECT_TRUE(Operations::IsDecalAttached(found[2]) && !Operations::IsDecalApplied(found[2]));
  // A projector that does not exist costs the application its decal but not its place.
  EXPECT_FALSE(Operations::GetDecalProjector(found[3]));
}

TEST(UnitMaterials, WrittenAgainHaveTheSameRecords) {
  Applications found, again;
  Document first, second;
  // The second text is compared with the first and not with everyKind, since writing adds fields
  // that the hand-written text leaves out. The null application goes through the writer too.
  ASSERT_EQ(Read(Document(everyKind), found), S_OK);
  Write(found, first);
  ASSERT_EQ(Read(first, again), S_OK);
  Write(again, second);
  // The uid of a projector may differ from one writing to the next, so it is removed from a copy
  // before comparing.
  const auto withoutUid = [](const Document& document) {
    Json root = document.Root();
    root["decalProjectors"][0].erase("uid");
    return root;
  };
  EXPECT_EQ(withoutUid(first), withoutUid(second));

  // These two materials were given in full and must come out unchanged and at the same index. The
  // application gains both decal flags, which were missing and are written as false.
  const Json given = Json::parse(everyKind), written = first.Root();
  EXPECT_EQ(written["materials"][0], given["materials"][0]);
  EXPECT_EQ(written["materials"][4], given["materials"][4]);
  EXPECT_EQ(written["materialApplications"][0],
            Json::parse(R"({"material": 0, "inheritance": "FORCE_INHERIT", "layer": 7,
                            "isDecalApplied": false, "isDecalAttached": false})"));
}

TEST(UnitMaterials, DescribeHowTheirTexturesLie) {
  Applications sent;
  const VisMaterialFactory factory;
  VisMaterial* const material = factory.CreateMaterial(factory.GetKVPBRModel_Latest());
  const int albedo = material->GetParameterIndex("albedo"), normal = material->GetParameterIndex("normal");
  material->SetParameterTexture(albedo, MakeTexture());
  material->SetParameterTexture(normal, MakeTexture());
  sent.push_back(Apply(material));
  // Writes the application as it stands at the call, so each change below shows in the next
  // description.
  const auto describe = [&](const ExportSettings& settings = {}) {
    Document document;
    Write(sent, document, settings);
    return document.Root();
  };
  EXPECT_FALSE(describe().contains("mappingDescriptions"));
  // The two textures have equal texels and share one image, but each parameter has its own texture
  // record: normal names record 1. Without any transform no mapping is written.
  EXPECT_EQ(describe()["images"].size(), 1u);
  EXPECT_EQ(describe()["materials"][0]["normal"],
            Json::parse(R"({"texture": 1, "MADCoefficients": [1, 1, 1, 0, 0, 0]})"));

  // A quarter turn about the middle of the texture.
  const QOR3x3Matrix turn(QORMathVector2Df(0, 1), QORMathVector2Df(-1, 0), QORMathPoint2Df());
  // The turn applies to the albedo only and has no translation of its own.
  Operations::SetParameterUVTransform(sent[0], albedo, turn);
  Operations::SetUVTrfSemantic(sent[0], VisMaterialEnum::UVTrfSemantic{2});
  // The three axes are written one after another, so the translation is the seventh and eighth
  // number. Turning about (0.5, 0.5) instead of the origin moves (0, 0) to (1, 0), and that is the
  // translation written.
  EXPECT_EQ(describe()["mappingDescriptions"],
            Json::parse(R"([{"slot": "TEX_COORD_0", "uvTransform": [0, 1, 0, -1, 0, 0, 1, 0, 1]}])"));
  Operations::SetUVTrfSemantic(sent[0], VisMaterialEnum::UVTrfSemantic{1});
  // The transform of the whole application comes first and the turn of the parameter second. A
  // point p becomes 2p + (3, 4) and is then turned, which carries (3, 4) to (-4, 3). With this
  // semantic the turn is about the origin, so no shift to the middle is added.
  Operations::SetUVTransform(sent[0], 3, 4, 0, 2, nullptr);
  Operations::SetMappingOperator(sent[0], DefaultSlot, VisMaterialEnum::eMappingCylindrical, {});
  const Json mapping = Json::parse(
      R"({"operator": {"type": "FINITE_CYLINDRICAL"}, "uvTransform": [0, 2, 0, -2, 0, 0, -4, 3, 1]})");
  const Json root = describe();
  // A mapping with an operator names the operator where the earlier one named a slot.
  EXPECT_EQ(root["mappingDescriptions"][0], mapping);
  // Version 4.0 lists the mappings apart and links each to a parameter by index; version 3.2 puts
  // the same mapping into the texture record.
  EXPECT_EQ(root["materialApplications"][0]["textureMappings"][0],
            Json::parse(R"({"parameter": "albedo", "mapping": 0})"));
  EXPECT_EQ(describe({.version = Version::V3_2})["textures"][0]["mapping"], mapping);

  for (const Version version : {Version::V3_2, Version::V4_0}) {
    Document document;
    Write(sent, document, {.version = version});
    Applications found;
    ASSERT_EQ(Read(document, found), S_OK);
    QOR4x4Matrix projection;
    QOR3x3Matrix transform;
    // The projection is required by the call but not examined; only the kind of operator matters
    // here.
    EXPECT_EQ(Operations::GetMappingOperatorInfo(found[0], DefaultSlot, projection),
              VisMaterialEnum::eMappingCylindrical);
    EXPECT_EQ(Operations::GetParameterUVTransform(found[0], albedo, transform), S_OK);
    // The whole product comes back as the transform of the parameter, so its translation is
    // already the turned one.
    EXPECT_EQ(transform.GetTranslation().x, -4);
  }
}

TEST(UnitMaterials, TakeOverLegacyOnesAndShareDecals) {
  const QORHolder<QORGraphicMaterial> legacy(new QORGraphicMaterial), twoSided(new QORGraphicMaterial);
  legacy->SetColor(QORDiffuseColor, 0.5f, 0.25f, 1);
  const QORHolder<QORDecalProjector> decal(new QORDecalProjector);
  Applications sent;
  // Both applications use the same material and the same projector on layers 0 and 1.
  for (int i = 0; i < 2; ++i) {
    sent.push_back(new QORMaterialApplication(legacy.get(), 1, i));
    Operations::AddDecalProjector(sent[i], decal.get(), true, false, nullptr);
  }
  Document document;
  Write(sent, document);
  const Json root = document.Root();
  EXPECT_EQ(root["materials"][0]["DiffuseColor"], Json::parse("[0.5, 0.25, 1]"));
  // A legacy material is taken over once per application, hence two records, while the shared
  // projector is written once and both applications name it as 0.
  EXPECT_EQ(root["materials"].size(), 2u);
  EXPECT_EQ(root["decalProjectors"].size(), 1u);
  EXPECT_EQ(root["materialApplications"][1]["decalProjector"], 0);
  // Writing must leave the application as it was, still with its legacy material.
  EXPECT_EQ(sent[0]->GetGraphicMaterial(), legacy.get());
}

// What a program that knows only the two forms of files finds in them.
void ReadZip(const std::string& path, Document& document) {
  QORSysZipFile zip;
  std::vector<std::string> names;
  std::vector<uint64_t> sizes;
  ASSERT_EQ(zip.OpenZip(path.c_str(), QORSysZipFile::Read), S_OK);
  ASSERT_EQ(zip.BrowseZip(names, sizes), S_OK);
  // Every entry becomes a binary under its own name, including the manifest, which also supplies
  // the JSON.
  for (uint32_t i = 0; i < names.size(); ++i) {
    char* const bytes = static_cast<char*>(::operator new(sizes[i]));
    // The document has the buffer before it is filled, so an ASSERT that returns early does not
    // lose it.
    document.binaries.push_back({names[i], bytes, sizes[i]});
    ASSERT_EQ(zip.OpenEntry(i), S_OK);
    ASSERT_EQ(zip.ReadBufferInZip(bytes, sizes[i]), S_OK);
    zip.CloseFileInZip();
    // The buffer has no closing zero, so the string is made with its length.
    if (names[i] == "manifest.json") document.json = std::string(bytes, sizes[i]).c_str();
  }
}

// Expects four bytes with the length of the JSON, then the JSON in two bytes per character, then
// the binaries in the order in which the JSON lists them.
void ReadStream(const std::string& stream, Document& document) {
  uint32_t length;
  std::memcpy(&length, stream.data(), sizeof length);
  std::string text;
  // Keeps the first byte of each pair, the low one. This is enough as long as the JSON has only
  // ASCII characters.
  for (uint32_t i = 0; i < length; i += 2) text += stream[sizeof length + i];
  document.json = text.c_str();
  size_t at = sizeof length + length;
  const Json root = document.Root();
  for (const Json& binary : root["binaries"]) {
    const uint64_t size = binary["byteLength"];
    // Each binary starts at a multiple of four, counted from the start of the stream: 14 becomes
    // 16, and 16 stays.
    at = (at + 3) / 4 * 4;
    char* const bytes = static_cast<char*>(::operator new(size));
    document.binaries.push_back({binary["uri"], bytes, size});
    // copy returns fewer bytes if the stream ends early, so comparing its result also finds a file
    // that was cut short.
    ASSERT_EQ(stream.copy(bytes, size, at), size);
    at += size;
  }
}

TEST(UnitMaterials, ComeBackThroughBothFiles) {
  const VisMaterialFactory factory;
  VisMaterial* const material = factory.CreateMaterial(factory.GetKVPBRModel_Latest());
  const int albedo = material->GetParameterIndex("albedo");
  material->SetParameterTexture(albedo, MakeTexture());
  Applications sent;
  sent.push_back(Apply(material));
  const TemporaryDirectory directory;
  // Each version goes through both forms of file, so four documents are read in all.
  for (const Version version : {Version::V3_2, Version::V4_0}) {
    Document document, fromZip, fromStream;
    Write(sent, document, {.version = version});
    ASSERT_EQ(WriteStrovStreamToFile(document, directory.Path("zip").c_str(), FileExportMode::ZipPackage),
              S_OK);
    ASSERT_EQ(WriteStrovStreamToFile(document, directory.Path("one").c_str(), FileExportMode::SingleStream),
              S_OK);
    ReadZip(directory.Path("zip"), fromZip);
    ReadStream(directory.Read("one"), fromStream);
    for (const Document* read : {&fromZip, &fromStream}) {
      Applications found;
      ASSERT_EQ(Read(*read, found), S_OK);
      // The index was taken from the material sent and fits here only because the one read has the
      // same model. The texture is compared by content with a new one.
      EXPECT_TRUE(VisMaterialValues::GetDrawnTexture(found.Material(0), albedo) == MakeTexture());
    }
  }
}

TEST(UnitMaterials, SurviveDamage) {
  Applications sent;
  const VisMaterialFactory factory;
  VisMaterial* const material = factory.CreateMaterial(factory.GetKVPBRModel_Latest());
  // Puts a texture on each parameter that takes one, so the damage also reaches all their records.
  // The parameter may be looked at only after GetParameter has succeeded, which the order of the
  // condition ensures.
  for (int i = 0; i < material->GetNumberOfParameters(); ++i) {
    if (VisMaterialParameter parameter;
        SUCCEEDED(material->GetMaterialModel()->GetParameter(i, parameter)) && parameter.IsTexturable())
      material->SetParameterTexture(i, MakeTexture());
  }
  sent.push_back(Apply(material));
  // Gives the document mapping data, so that this is damaged as well.
  Operations::SetUVTransform(sent[0], 3, 4, 0, 2, nullptr);
  Document document;
  Write(sent, document);
  // found is new for each damaged document, and its destructor frees what a failed reading had
  // already made.
  DamageEachValue(document, [&] {
    Applications found;
    return FromStrov(document, found, nullptr);
  });
}

}  // namespace
