/*
 * Sends materials, textures, ambiances, effects, cameras and lights through documents and compares
 * what comes back with what was sent. A Document keeps a manifest and its blocks together between
 * exporter and reader, while a Road selects by an environment variable which of two forms is in
 * use. Parameters are compared as they are drawn, so a texture counts and the value under it
 * doesn't. Textures are compared by content, which lets a test build the expected one again from
 * the same seed.
 */
#include <gmock/gmock.h>
#include <limits>

#include "Engine/VKLBasisProgram.h"
#include "Engine/VisJSON.h"
#include "ambiance/QORVisAmbiance.h"
#include "ambiance/QORVisPostEffects.h"
#include "exchange/RoundTrip.h"
#include "exchange/StrovMappings.h"
#include "materialmodels/QORIPhysicalMaterial.h"
#include "materials/QORDecalProjector.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplicationOperations.h"
#include "materials/QORPhysicalMaterialHolder.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialFactory.h"
#include "materials/VisMaterialMapping.h"
#include "materials/VisMaterialModel.h"
#include "materials/VisMaterialTextureSampler.h"
#include "materials/VisMaterialValues.h"
#include "materials/l_VisMaterialModel.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORVizVertexBufferEditHelper.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DLightSourceRep.h"
#include "support/BoxBodies.h"
#include "support/Stage.h"
#include "support/TemporaryDirectory.h"
#include "support/l_QORSupport.h"
#include "textures/IVisTexture.h"
#include "textures/VisTextureFactory.h"
#include "units/UnitImport.h"
#include "viewpoint/QOR2DViewpoint.h"

using Operations = QORMaterialApplicationOperations;
namespace Version = VisMaterialModelVersion;

namespace {

// The same seed and format give the same picture, so a test can compare with a fresh call instead
// of keeping the original. The bytes start at the seed and rise by 3; the cast lets them wrap past
// 255 for large seeds.
IVisTexturePtr MakeTexture(int seed, QORPixelImageFormat format = RGBA) {
  const QORHolder<QORPixelImage> image(new QORPixelImage(4, 4, RGBA));
  for (int i = 0; i < 64; ++i) image->GetPixelsToModify()[i] = static_cast<unsigned char>(seed + 3 * i);
  // The picture is filled as RGBA first and converted afterwards, so the loop above can count on 4
  // * 4 * 4 = 64 bytes whatever format is wanted.
  if (format == RGBA_S3TC_DXT5) image->Modify(4, 4, format, nullptr, QORPixelsKeep);
  if (format == RGB || format == RGB_f) image->ChangeFormat(format);
  return VisTextureFactory::CreateTexture(image.get(), true, true);
}

// Owns the data of its blocks and frees it at the end, so a Document must not be copied: both
// copies would free the same memory. LoadMaterial expects exactly one application and passes it on
// to the caller.
struct Document {
  ~Document() {
    for (const auto& block : blocks) ::operator delete(block.data);
  }
  // The reader comes as a parameter so that a test can register a handler with it first. Without
  // one, a new reader is used.
  std::unique_ptr<QORMaterialApplication> LoadMaterial(QORStrovReader&& reader = {}) const {
    const Printed quiet;
    std::vector<QORMaterialApplication*> read;
    EXPECT_TRUE(reader.LoadMaterials(read, manifest, blocks));
    EXPECT_EQ(read.size(), 1u);
    // at() throws on an empty list, so a failed load ends the test here and not with a stray
    // pointer.
    return std::unique_ptr<QORMaterialApplication>(read.at(0));
  }

  QORUnicodeString manifest;
  QORExportToStrov::Buffers blocks;
};

// Single items travel as unit documents, or in the form of scenes.
constexpr bool UnitRoad = false, LegacyRoad = true;
// Selects the legacy form for as long as the object lives. The destructor removes the variable in
// either case, so two of these must not overlap: the inner one would end the legacy form of the
// outer.
struct Road {
  explicit Road(bool isLegacy) {
    if (isLegacy) setenv(Variable, "1", 1);
  }
  ~Road() { unsetenv(Variable); }
  static constexpr char Variable[] = "ZEDUVOVAZA_USE_LEGACY_API";
};

QORMaterialApplication Apply(VisMaterial* material) {
  return {QORHolder<QORGraphicMaterial>(VisMaterialFactory().CreateGraphicMaterialWrapper(material)).get(), 1,
          VisMaterialApplication::NoLayer};
}

// Sets every parameter off its default.
void ChangeAll(VisMaterial& material, bool withTextures) {
  VisMaterialTextureSampler sampler;
  // Filter, wrapping and border colour are all set, so that a sampler that gets lost on the way
  // differs from the one that was sent.
  sampler.minFilter = sampler.mipFilter = sampler.eNearest;
  sampler.wrapU = sampler.eClampToBorder;
  sampler.borderColor = {0.25f, 0.5f, 0.75f, 1};
  const l_VisMaterialModel& letter = *material.GetMaterialModel()->GetLetter();
  for (int i = 0; i < letter.GetNbParams(); ++i) {
    // This one stays as it is, and LostParameters leaves it out of the comparison as well.
    if (i == letter.ePLMID) continue;
    const VisMaterialParameter& parameter = letter.GetParam(i);
    // A multiple of 1/128 is exact as a float and differs from one parameter to the next. Index 0
    // gets 0.0078125 and index 31 gets 0.25, so two parameters that swap their values are noticed.
    const float x = 0.0078125f * (i + 1);
    // Whole numbers are treated as switches: 1 minus the present value turns 0 into 1 and 1 into
    // 0. The others get the multiple from above and fixed numbers for their further elements.
    VisMaterialValues::Set(
        material, i,
        {parameter.GetType() == parameter.eInt ? 1.f - VisMaterialValues::GetInt(material, i) : x, 0.25f,
         0.125f, 0.5f, x, x});
    if (parameter.IsTexturable() && withTextures) {
      // The index is the seed, so each parameter has a picture of its own.
      material.SetParameterTexture(i, MakeTexture(i));
      material.SetParameterSampler(i, sampler);
    }
    // Single numbers take a factor and an offset of one element, the others of three. Parameters
    // that are nothing but a texture get them only along with the texture.
    if (parameter.IsMADSupported() && parameter.GetNumberOfElements() == 1)
      material.SetParameterMADModifier1f(i, x, 0.5f);
    else if (parameter.IsMADSupported() && (withTextures || parameter.GetType() != parameter.eTexture))
      material.SetParameterMADModifier3f(i, {x, 1, 2}, {0.5f, 0, x});
  }
}

// What is drawn of a parameter: a texture hides its value.
auto Describe(const VisMaterial& material, int index) {
  const VisMaterialParameter& parameter = material.GetMaterialModel()->GetLetter()->GetParam(index);
  // Starts with zeros, so elements that a parameter doesn't have, or that a texture hides, are
  // equal on both sides.
  std::array<float, 6> numbers{};
  QORMathVectorf times, plus;
  VisMaterialTextureSampler sampler;
  IVisTexturePtr texture;
  if (parameter.IsTexturable()) texture = VisMaterialValues::GetDrawnTexture(material, index);
  if (parameter.GetType() == parameter.eInt)
    numbers[0] = VisMaterialValues::GetInt(material, index);
  else if (!texture && parameter.GetType() != parameter.eTexture)
    material.GetParameterValuesf(index, numbers.data(), 6);
  if (parameter.IsMADSupported() && parameter.GetNumberOfElements() == 1)
    material.GetParameterMADModifier1f(index, times.x, plus.x);
  else if (parameter.IsMADSupported())
    material.GetParameterMADModifier3f(index, times, plus);
  // A sampler without a texture has no effect on the picture, so it is left at its default and not
  // compared.
  if (texture) material.GetParameterSampler(index, sampler);
  return std::tuple(numbers, times, plus, sampler, texture);
}

// The names of the parameters that don't come back, with or without textures.
std::string LostParameters(const VisMaterialModel* model, float version) {
  // A set gives each index once and in rising order. The names therefore come out in the order of
  // the model, and the expected texts must follow that order.
  std::set<int> lost;
  // Both passes are needed: with textures, the values below them are hidden, and without them,
  // textures and samplers aren't tested at all.
  for (const bool withTextures : {false, true}) {
    const QORHolder<VisMaterial> material(VisMaterialFactory().CreateMaterial(model));
    ChangeAll(*material, withTextures);
    QORMaterialApplication application = Apply(material.get());
    QORStrovExportSettings settings;
    settings.version = version;
    Document document;
    EXPECT_EQ(
        QORExportToStrov().ExportMaterials({&application}, document.manifest, document.blocks, settings),
        S_OK);
    const auto read = document.LoadMaterial();
    const VisMaterial& found = *read->GetVisuImpl()->GetNonPerformanceMaterial();
    EXPECT_EQ(found.GetMaterialModel(), model);
    for (int i = 0; i < material->GetNumberOfParameters(); ++i)
      if (i != l_VisMaterialModel::ePLMID && !(Describe(*material, i) == Describe(found, i))) lost.insert(i);
  }
  std::string names;
  // Each name is followed by a space, also the last, which is why the expected texts end with one.
  for (const int i : lost) names += model->GetParameterName(i).ConvertToChar() + std::string(" ");
  return names;
}

TEST(StrovMaterials, EveryParameterComesBackButThoseWithoutAKey) {
  const VisMaterialFactory factory;
  const VisMaterialModel* const basic = factory.GetBasicMaterialModel();
  const VisMaterialModel* const physical = factory.GetSpecularGlossinessModel_Versioned(Version::e21x);
  // These are expected to be lost with every model, version and road that is tested here. The
  // checks below put the names of single models before or after them.
  const std::string common = "IsPLMMaterial AlphaCoefficient BackFaceCullingForced MateriaUID ",
                    edge = "edgeColor edgeColorUvTransform edgeColorBias edgeColorBiasUvTransform ";
  for (const float version : {3.1f, 3.2f, 4.0f}) {
    for (const auto release : {Version::e19x, Version::e21x, Version::e22x}) {
      const VisMaterialModel* const model = factory.GetKVPBRModel_Versioned(release);
      EXPECT_EQ(LostParameters(model, version), common) << version;
      // From here to the end of this pass the legacy form is in use, so the same model is tested
      // once on each road.
      const Road road(LegacyRoad);
      EXPECT_EQ(LostParameters(model, version), common) << version;
    }
    EXPECT_EQ(LostParameters(basic, version),
              "IsAlphaTestEnabled UseAlphaDiffuseChannel " + common + "ProjectionPlaneR ProjectionPlaneQ ");
    // The two roads lose different parameters of this model. Flakes and height map are missing
    // here, on the unit road; the legacy road below brings them back but loses
    // coatingFresnelCoefficient.
    EXPECT_EQ(LostParameters(physical, version),
              common + edge + "RepeatU RepeatV flakesWeight flakesStrength heightMap heightMapUvTransform ");
    const Road road(LegacyRoad);
    EXPECT_EQ(LostParameters(physical, version),
              common + edge + "RepeatU RepeatV coatingFresnelCoefficient ");
  }
  // The basic model is tested on the legacy road for version 4 only.
  const Road road(LegacyRoad);
  EXPECT_EQ(LostParameters(basic, 4),
            "IsAlphaTestEnabled UseAlphaDiffuseChannel " + common + "ProjectionPlaneR ProjectionPlaneQ ");
}

TEST(StrovMaterials, AnApplicationKeepsLayerDecalAndMapping) {
  const QORHolder<VisMaterial> material(
      VisMaterialFactory().CreateMaterial(VisMaterialFactory().GetKVPBRModel_Latest()));
  const int albedo = material->GetParameterIndex("albedo");
  // With a texture on the albedo, the default slot has something to map; its transform is read
  // back for this parameter below.
  material->SetParameterTexture(albedo, MakeTexture(1, RGB));
  QORMaterialApplication application = Apply(material.get());
  application.SetLayer(3);
  const QORHolder<QORDecalProjector> decal(new QORDecalProjector);
  decal->SetProjector(QORDecalProjector::Projector_t{4});
  decal->SetImplicitScaleV(2);
  Operations::AddDecalProjector(&application, decal.get(), true, false, nullptr);
  constexpr auto slot = VisMaterialEnum::eUVSlot_Default;
  // A plain move and a scaling of 2 and 3 with an offset of 0.5. The numbers are exact in binary,
  // which allows the transform to be compared with EXPECT_EQ.
  const QOR4x4Matrix projection(QORMathVectorf(1, 2, 3));
  const strov::Matrix3 transform{2, 0, 0, 0, 3, 0, 0.5f, 0, 1};
  Operations::SetMappingOperator(&application, slot, VisMaterialEnum::eMappingCylindrical, projection);
  Operations::SetUVTransform(&application, slot, strov::ToMatrix(transform));
  for (const auto& [version, isLegacy] :
       {std::pair(3.2f, UnitRoad), {4.0f, UnitRoad}, {3.2f, LegacyRoad}, {4.0f, LegacyRoad}}) {
    const Road road(isLegacy);
    QORStrovExportSettings settings;
    settings.version = version;
    Document document;
    ASSERT_EQ(
        QORExportToStrov().ExportMaterials({&application}, document.manifest, document.blocks, settings),
        S_OK);
    const auto read = document.LoadMaterial();
    QOR4x4Matrix found;
    EXPECT_EQ(Operations::GetMappingOperatorInfo(read.get(), slot, found),
              VisMaterialEnum::eMappingCylindrical);
    EXPECT_TRUE(found.IsEqualTo(projection));
    QOR3x3Matrix own;
    Operations::GetParameterUVTransform(read.get(), albedo, own);
    // The reader may put the transform on the slot or on the parameter itself. Their product is
    // what takes effect, so the product is compared.
    EXPECT_EQ(strov::ToNumbers(Operations::GetUVTransform(read.get(), slot) * own), transform);
    // Layer and decal are expected back from version 4 on; for 3.2, mapping and transform are
    // enough.
    if (version < 4) continue;
    EXPECT_EQ(read->GetLayer(), 3u);
    ASSERT_TRUE(Operations::GetDecalProjector(read.get()));
    EXPECT_EQ(Operations::GetDecalProjector(read.get())->GetProjector(), decal->GetProjector());
    EXPECT_EQ(Operations::GetDecalProjector(read.get())->GetImplicitScaleV(), 2);
    EXPECT_FALSE(Operations::IsDecalAttached(read.get()));
  }
}

TEST(StrovMaterials, ASceneHandsDownALegacyMaterialAndALightMap) {
  const QORHolder<QORGraphicMaterial> legacy(new QORGraphicMaterial);
  legacy->SetColor(QORDiffuseColor, 0.5f, 0.25f, 1);
  // A coefficient of 1 leaves the colour as it is, so the 0.25 of green can be looked up unchanged
  // in the material that is read.
  legacy->SetCoefficient(QORDiffuseCoefficient, 1);
  QORMaterialApplication application(legacy.get(), 1, VisMaterialApplication::NoLayer);
  Operations::SetChannelTexture(&application, VisMaterialEnum::eUVSlot_Lightmap, MakeTexture(9, RGB));
  application.GetVisuImpl()->SetLightMapMode(VisMaterialEnum::eLightMapModeOn);
  Operations::SetExplicitMapping(&application, VisMaterialEnum::eUVSlot_Lightmap, "EXTERNAL_TC_SET_0",
                                 nullptr);
  const Scene scene(MakeBag({}, BoxBodies::MakeSurfacicBody()));
  // The material is put on the bag, but below it is looked up at the body inside. The export or
  // the reader has to hand it down.
  scene->AddMaterialApplication(application);
  // The colour comes back under a name that depends on the version: in 3.2 it is the albedo, in
  // 4.0 the DiffuseColor.
  for (const auto& [version, parameter] : {std::pair{3.2f, "albedo"}, {4.0f, "DiffuseColor"}}) {
    QORStrovExportSettings settings;
    settings.version = version;
    const Scene read = FromStream(ToStream(scene.get(), settings));
    const QORMaterialApplication* found = Leaves<QORSurfacicRep>(*read).at(0)->GetMaterialApplication();
    ASSERT_TRUE(found && found->GetGraphicMaterial());
    const VisMaterial& material = *found->GetVisuImpl()->GetNonPerformanceMaterial();
    EXPECT_EQ(VisMaterialValues::GetColor(material, material.GetParameterIndex(parameter)).y, 0.25f);
    // Compares with a picture made anew from the same seed, 9, and in the same format.
    EXPECT_TRUE(found->GetVisuImpl()->GetLightMapTexture() == MakeTexture(9, RGB));
    EXPECT_EQ(found->GetVisuImpl()->GetLightMapMode(), VisMaterialEnum::eLightMapModeOn);
  }
}

TEST(StrovMaterials, APhysicalMaterialComesBackOnBothRoads) {
  const QORHolder<QORPhysicalMaterialHolder> holder(new QORPhysicalMaterialHolder);
  const QORHolder<QORPixelImage> image(new QORPixelImage(2, 2, RGB));
  holder->GetMaterial()->SetParameter(KLT::ParameterFloat::eGlossiness, 0.25f);
  // A parameter takes its picture and its mode in two steps: the mode is what makes the picture
  // count instead of a colour.
  holder->GetMaterial()->SetParameter(KLT::ParameterFloat3::eDiffuse, image.get());
  holder->GetMaterial()->SetParameterMode(KLT::ParameterFloat3::eDiffuse, KLT::ParameterMode::eTexture);
  const QORHolder<QORPixelImage> glow(new QORPixelImage(4, 4, RGB_S3TC_DXT1));  // goes to a DDS file
  holder->GetMaterial()->SetParameter(KLT::ParameterFloat3::eEmissive, glow.get());
  holder->GetMaterial()->SetParameterMode(KLT::ParameterFloat3::eEmissive, KLT::ParameterMode::eTexture);
  KLT::TextureSampler sampler;
  // A border colour shows only with this wrapping, so both are set and both are checked after
  // reading.
  sampler.texCoordUWrap = KLT::Wrapping::eClampToBorder;
  sampler.borderColor = {0.25f, 0.5f, 0.75f, 1};
  holder->GetMaterial()->SetParameterSampling(KLT::ParameterFloat3::eDiffuse, sampler);
  holder->SetMaterialPropertiesActivation(1);
  // A map whose picture is lost leaves no other in its place.
  holder->GetMaterial()->SetParameter(KLT::ParameterMap::eNormalMap, "lost.gif");
  holder->GetMaterial()->SetUseNormalMap(true);
  QORMaterialApplication application(holder.get(), 1, VisMaterialApplication::NoLayer);
  for (const auto& [version, isLegacy] :
       {std::pair(3.2f, UnitRoad), {4.0f, UnitRoad}, {3.2f, LegacyRoad}, {4.0f, LegacyRoad}}) {
    const Road road(isLegacy);
    QORStrovExportSettings settings;
    settings.version = version;
    Document document;
    Printed output;
    ASSERT_EQ(
        QORExportToStrov().ExportMaterials({&application}, document.manifest, document.blocks, settings),
        S_OK);
    // The message about pictures that are missing belongs to the legacy road before version 4; the
    // other three combinations must not begin with it.
    EXPECT_EQ(output.Take().starts_with("Pictures that are missing"), isLegacy && version < 4);
    const auto asModel = document.LoadMaterial();
    const VisMaterial& material = *asModel->GetVisuImpl()->GetNonPerformanceMaterial();
    EXPECT_EQ(VisMaterialValues::GetFloat(material, material.GetParameterIndex("glossiness")), 0.25f);
    EXPECT_TRUE(VisMaterialValues::GetDrawnTexture(material, material.GetParameterIndex("diffuse")));
    EXPECT_FALSE(VisMaterialValues::GetDrawnTexture(material, material.GetParameterIndex("normalMap")));
    VisMaterialTextureSampler read;
    material.GetParameterSampler(material.GetParameterIndex("diffuse"), read);
    EXPECT_EQ(read.wrapU, read.eClampToBorder);
    EXPECT_EQ(read.borderColor, sampler.borderColor);
    EXPECT_EQ(VisMaterialValues::GetInt(material, material.GetParameterIndex("UseGASColor")), 0);

    // The rest asks for the physical material itself instead of the model made from it, which is
    // tested for legacy documents only.
    if (!isLegacy) continue;
    // The variable is set for this one load and removed at once, so that the next pass reads
    // models again.
    setenv("_STROV_USE_PHYSICALMATERIAL", "1", 1);
    const auto asItWas = document.LoadMaterial();
    unsetenv("_STROV_USE_PHYSICALMATERIAL");
    // Has to be an ASSERT, because the cast below relies on the type.
    ASSERT_EQ(asItWas->GetGraphicMaterial()->GetMatType(), REPhysicalMaterial);
    EXPECT_TRUE(asItWas->GetGraphicMaterial()->GetMaterialPropertiesActivation());
    const QORIPhysicalMaterial& found =
        *static_cast<QORPhysicalMaterialHolder*>(asItWas->GetGraphicMaterial())->GetMaterial();
    float glossiness = 0;
    found.GetParameter(KLT::ParameterFloat::eGlossiness, glossiness);
    EXPECT_EQ(glossiness, 0.25f);
    EXPECT_TRUE(found.GetPixelImage(KLT::ParameterFloat3::eEmissive));
  }
}

TEST(StrovMaterials, AShaderComesBackAsItsBaseMaterial) {
  const TemporaryDirectory directory;
  directory.Write("glow.json", R"({"inherits": "EVisuPBR",
    "parameters": [{"name": "gain", "type": "float", "default": 2}]})");
  const QORHolder<VisMaterial> material(
      VisMaterialFactory().CreateMaterialShader(directory.Path("glow.json").c_str()));
  // The shader inherits, so there is a base model for the reader to fall back on.
  ASSERT_TRUE(material->GetMaterialModel()->GetBaseMaterialModel());
  material->SetParameterValue1f(material->GetParameterIndex("roughness"), 0.125f);
  QORMaterialApplication application = Apply(material.get());
  for (const bool isLegacy : {UnitRoad, LegacyRoad}) {
    const Road road(isLegacy);
    Document document;
    ASSERT_EQ(QORExportToStrov().ExportMaterials({&application}, document.manifest, document.blocks, {}),
              S_OK);
    VisJSONValue root;
    VisJSONReader::Parse(document.manifest.ConvertToChar(), root);
    // The shader is expected as the second material of the document. Its parameter was not set, so
    // the default of 2 from the file is what must be written.
    EXPECT_EQ(root["materials"][1]["shaderName"].AsString(), "glow");
    EXPECT_EQ(root["materials"][1]["shaderParameters"][0]["parameterValue"].AsFloat(), 2);
    const auto read = document.LoadMaterial();
    const VisMaterial& base = *read->GetVisuImpl()->GetNonPerformanceMaterial();
    // The roughness was set on the shader but belongs to the base, so it has to survive on the
    // base material that is read.
    EXPECT_EQ(VisMaterialValues::GetFloat(base, base.GetParameterIndex("roughness")), 0.125f);
  }
}

TEST(StrovMaterials, ATexturedFaceLooksTheSameAndKeepsItsSecondCoordinates) {
  float points[] = {-1, -1, 0, 1, -1, 0, 1, 1, 0, -1, 1, 0}, normals[] = {0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1};
  // The second set differs from the first in its first vertex only, (0.25, 0.5) against (0, 0),
  // which is the vertex that is looked at after reading.
  float uv[] = {0, 0, 1, 0, 1, 1, 0, 1}, second[] = {0.25f, 0.5f, 1, 0, 1, 1, 0, 1};
  // The indices count floats, not vertices: 3 is the second vertex and 9 the fourth.
  const int triangles[] = {0, 3, 6, 0, 6, 9};
  const QORHolder<QORVizVertexBuffer> buffer(
      new QORViz3DFaceMutableVertexBuffer(4, 4, points, normals, uv, 2, nullptr, nullptr, QORCopyArrays));
  {
    QORVizVertexBufferEditHelper edit;
    edit.Reset(buffer.get(), nullptr);
    auto* set = QORVisTextureCoordinateSet::Build(4, 2, second);
    // This identifier is the name under which the light map's mapping asks for the set, and under
    // which it is looked up after reading.
    set->SetIdentifier(set->s_ExternalTCSet0);
    edit.AddTextureCoordinateSet(set);
  }
  const QORHolder<VisMaterial> material(
      VisMaterialFactory().CreateMaterial(VisMaterialFactory().GetKVPBRModel_Latest()));
  material->SetParameterTexture(material->GetParameterIndex("albedo"), MakeTexture(1, RGB));
  material->SetParameterValue1f(material->GetParameterIndex("specular"), 0);
  QORMaterialApplication application = Apply(material.get());
  // Turned by the mapping, then moved and scaled by the application.
  Operations::SetUVTransform(
      &application, VisMaterialEnum::eUVSlot_Default,
      QOR3x3Matrix(QORMathVector2Df(0, 2), QORMathVector2Df(-1, 0), QORMathPoint2Df(0.5f, 0)));
  // The move and the scale come on top of the transform from the mapping. Both parts must end up
  // in the document in the right order, or the picture changes.
  application.GetVisuImpl()->SetUVTranslation(0.25f, 0.125f);
  application.GetVisuImpl()->SetUVScale(2);
  Operations::SetChannelTexture(&application, VisMaterialEnum::eUVSlot_Lightmap, MakeTexture(2, RGB));
  application.GetVisuImpl()->SetLightMapMode(VisMaterialEnum::eLightMapModeOn);
  Operations::SetExplicitMapping(&application, VisMaterialEnum::eUVSlot_Lightmap, "EXTERNAL_TC_SET_0",
                                 nullptr);
  QORSurfacicRep* body = QORSurfacicRep::CreateRep();
  body->SetVertexBuffer(buffer.get());
  body->AddGeomFace(new QOR3DFaceGP(buffer.get(), triangles, 2, {}, 0, {}, {}, 0, {}, {}),
                    QORAllocateAttributes(FaceLook(0xFFFFFFFF)));
  body->AddMaterialApplication(application);
  Stage before, after;
  before.Add(body);
  Scene read = FromStream(ToStream(body));
  const auto* set = Leaves<QORSurfacicRep>(*read).at(0)->GetVertexBuffer()->GetTextureCoordinateSetConst(
      "EXTERNAL_TC_SET_0");
  ASSERT_TRUE(set);
  // The second number is the v of the first vertex. It is 0.5 in the second set and 0 in the
  // first, so a mix-up of the two would show.
  EXPECT_EQ(set->GetCoordinates()[1], 0.5f);
  // The set above belongs to the scene that was read, so it is checked before the scene is handed
  // over to the stage.
  after.Add(static_cast<QOR3DRep*>(read.release()));
  for (Stage* stage : {&before, &after}) {
    stage->GetSupport().SetViewMode(QORViewMaterials, 1);
    stage->Draw();
  }
  // Two pixels of the face must differ. On a face of one colour, the equality below would say
  // nothing about the coordinates.
  EXPECT_NE(before.At(70, 100), before.At(100, 100));
  EXPECT_TRUE(before.GetPixels() == after.GetPixels());
}

TEST(StrovTextures, KeepTheirFormAndEqualOnesShareAnImage) {
  const Road road(LegacyRoad);
  // The first and the last are equal, the second and the third differ from them in format. Four
  // textures thus need three blocks, but four must still come back.
  const std::vector<IVisTexturePtr> textures{MakeTexture(1), MakeTexture(1, RGBA_S3TC_DXT5),
                                             MakeTexture(1, RGB_f), MakeTexture(1)};
  Document document;
  ASSERT_EQ(QORExportToStrov().ExportTexture(textures, document.manifest, document.blocks, {}), S_OK);
  EXPECT_EQ(document.blocks.size(), 3u);
  std::vector<IVisTexturePtr> read;
  {
    const Printed quiet;
    ASSERT_TRUE(QORStrovReader().LoadTexture(read, document.manifest, document.blocks));
  }
  ASSERT_EQ(read.size(), 4u);
  for (int i = 0; i < 4; ++i) EXPECT_EQ(read[i]->GetFormat(), textures[i]->GetFormat()) << i;
  EXPECT_TRUE(read[0] == textures[0] && read[1] == textures[1]);

  // So do the images of older materials, until one changes.
  const QORHolder<QORPixelImage> image(new QORPixelImage(4, 4, RGB)), same(image->Duplicate()),
      other(image->Duplicate());
  // 4 * 4 * 3 = 48 bytes, so 47 is the last one. A single changed byte at the very end has to be
  // enough for an image of its own, which makes two blocks for three images.
  other->GetPixelsToModify()[47] = 1;
  Document older;
  ASSERT_EQ(QORExportToStrov().ExportTexture(std::vector{image.get(), same.get(), other.get()},
                                             older.manifest, older.blocks, {}),
            S_OK);
  EXPECT_EQ(older.blocks.size(), 2u);
}

TEST(StrovTextures, DocumentsThatShareAListOfBlocksKeepTheirPictures) {
  for (const bool isLegacy : {UnitRoad, LegacyRoad}) {
    const Road road(isLegacy);
    Document documents[2];
    // Both exports append to the list of the first document, which also frees it. The second
    // document keeps an empty list of its own, so nothing is freed twice.
    QORExportToStrov::Buffers& blocks = documents[0].blocks;
    const IVisTexturePtr sent[] = {MakeTexture(1), MakeTexture(2)};
    for (int i : {0, 1}) {
      ASSERT_EQ(QORExportToStrov().ExportTexture(std::vector{sent[i]}, documents[i].manifest, blocks, {}),
                S_OK);
    }
    for (int i : {0, 1}) {
      std::vector<IVisTexturePtr> read;
      const Printed quiet;
      ASSERT_TRUE(QORStrovReader().LoadTexture(read, documents[i].manifest, blocks));
      // The second export must choose names that the list doesn't have yet. Otherwise one of the
      // documents would find the other's picture.
      EXPECT_TRUE(read.at(0) == sent[i]) << isLegacy << i;
    }
  }
}

TEST(StrovTextures, OfBasisKeepTheirFile) {
  if (!VKL::vBasisProgram().IsAvailable()) GTEST_SKIP() << "No basisu: see scripts/get_basisu.sh";
  // The variable with the folder of the test data must be set, since a std::string can't be made
  // from a null pointer.
  const std::string folder = std::string(std::getenv("HALVORN_TEST_DATA")) + "/textures/data/";
  std::vector<IVisTexturePtr> sent;
  for (const char* name : {"cube.basis", "cube.ktx2", "layers.ktx2", "volume.basis"})
    sent.push_back(
        VisTextureFactory::CreateTextureFromFile((folder + name).c_str(), false, true, VKL::eUsageRGBA));
  const auto fileOf = [](const IVisTexturePtr& texture) {
    return std::string(static_cast<const char*>(texture->GetFileBuffer()), texture->GetFileBufferSize());
  };
  for (const bool isLegacy : {UnitRoad, LegacyRoad}) {
    const Road road(isLegacy);
    Document document;
    ASSERT_EQ(QORExportToStrov().ExportTexture(sent, document.manifest, document.blocks, {}), S_OK);
    std::vector<IVisTexturePtr> read;
    const Printed quiet;
    ASSERT_TRUE(QORStrovReader().LoadTexture(read, document.manifest, document.blocks));
    ASSERT_EQ(read.size(), sent.size());
    for (size_t i = 0; i < sent.size(); ++i) {
      // The bytes of the file are compared, not the pixels, so a picture that was unpacked and
      // packed again would fail.
      EXPECT_EQ(fileOf(read[i]), fileOf(sent[i])) << i;
      EXPECT_EQ(read[i]->GetTextureUsage(), sent[i]->GetTextureUsage()) << i;
    }
  }
}

TEST(StrovTextures, AHandlerKeepsOneOutsideAndSuppliesItAgain) {
  struct Handler : QORIStrovHandler {
    void OnTextureExport(QORStrovImageNotification& image) override {
      // Other textures are left to the exporter. The normal map is then the one block that the
      // document is expected to have.
      if (image.name != "albedo") return;
      kept = image.texture;
      // With a number, the image is marked as handled and the reader is given "7" or the path as
      // its uri; without one, the path alone has to lead back to it. The loading callback accepts
      // both.
      image.handled = byNumber;
      image.uid = 7;
      image.externalUri = "far/albedo.png";
    }
    void OnTextureLoading(QORStrovTextureNotification& image) override {
      if (image.uri == "far/albedo.png" || image.uri == "7") image.texture = kept;
    }
    IVisTexturePtr kept;
    bool byNumber = false;  // which only unit documents know
  } handler;
  const QORHolder<VisMaterial> material(
      VisMaterialFactory().CreateMaterial(VisMaterialFactory().GetKVPBRModel_Latest()));
  const int places[] = {material->GetParameterIndex("albedo"), material->GetParameterIndex("normal")};
  // The index serves as the seed, so the two pictures differ and can't stand in for each other.
  for (const int place : places) material->SetParameterTexture(place, MakeTexture(place, RGB));
  QORMaterialApplication application = Apply(material.get());
  for (const auto& [isLegacy, byNumber] :
       {std::pair(UnitRoad, true), {UnitRoad, false}, {LegacyRoad, false}}) {
    const Road road(isLegacy);
    handler.byNumber = byNumber;
    QORExportToStrov exporter;
    exporter.RegisterCallBack(handler);
    Document document;
    ASSERT_EQ(exporter.ExportMaterials({&application}, document.manifest, document.blocks, {}), S_OK);
    // Only the normal map is written; the albedo stays with the handler.
    EXPECT_EQ(document.blocks.size(), 1u);
    QORStrovReader reader;
    reader.RegisterCallBack(handler);
    const auto read = document.LoadMaterial(std::move(reader));
    for (const int place : places)
      EXPECT_TRUE(VisMaterialValues::GetDrawnTexture(*read->GetVisuImpl()->GetNonPerformanceMaterial(),
                                                     place) == MakeTexture(place, RGB));
  }
}

TEST(StrovViews, AnAmbianceKeepsItsValues) {
  const QORHolder<QORVisAmbiance> ambiance(QORVisAmbiance::Create("Studio of mine"));
  QORVisAmbiance::EnvironmentLight around;
  around.image = MakeTexture(4, RGB);
  around.type = around.eLatLong;
  around.value = 3;
  ambiance->SetEnvironmentLight(around);
  ambiance->SetBackground(QORVisAmbiance::Background::GradientWithHorizon{.horizonHeight = 0.25f});
  ambiance->SetGround(QORVisAmbiance::Ground::Transparent{0.5f, 0.25f, 0.75f});
  // The second call sets another part of the ground and must leave the transparency from the call
  // before in place.
  ambiance->SetGround(QORVisAmbiance::Ground{-4});
  ambiance->SetAmbientOcclusion({.radius = 7});
  QORVisAmbiance::Light light;
  light.SetDirection({0, 1, 0});
  light.value = 2;
  light.axis = light.eCamera;
  ambiance->AddLight(light);

  const TemporaryDirectory directory;
  ASSERT_EQ(QORExportToStrov().ExportAmbiance(directory.Path("a").c_str(), *ambiance, {}), S_OK);
  Printed quiet;
  QORRep* root = nullptr;
  QORVisAmbiance* read = nullptr;
  QOR3DViewpoint* camera = nullptr;
  ASSERT_TRUE(QORStrovReader().Open(directory.Path("a").c_str(), root, read, camera));
  // Reading a document that was just written must not print anything.
  EXPECT_EQ(quiet.Take(), "");
  const Scene scene(root);
  const QORHolder<QORVisAmbiance> held(read);
  EXPECT_FALSE(camera);
  EXPECT_STREQ(read->GetID().CastToCharPtr(), "Studio of mine");
  // Ambiances are equal only with the same texture object.
  QORVisAmbiance::EnvironmentLight found;
  read->GetEnvironmentLight(found);
  EXPECT_TRUE(found.image.GetTexturePtr() == around.image.GetTexturePtr());
  // The picture has been compared by content just above. With the same object in both ambiances,
  // the comparison as a whole tests what remains.
  around.image = found.image;
  ambiance->SetEnvironmentLight(around);
  EXPECT_TRUE(*read == *ambiance);

  Document document;
  ASSERT_EQ(QORExportToStrov().ExportAmbiance(*ambiance, document.manifest, document.blocks, {}), S_OK);
  // The same ambiance now goes through the unit import, which has its own list type. The blocks
  // stay owned by `document`, which therefore has to outlive the call.
  vis::unit::SerializedData data{document.manifest, {}};
  for (const auto& block : document.blocks)
    data.binaries.push_back({block.name.ConvertToChar(), block.data, block.size});
  QORVisAmbiance* unit = nullptr;
  ASSERT_EQ(vis::unit::FromStrov(data, unit, nullptr), S_OK);
  const QORHolder<QORVisAmbiance> heldUnit(unit);
  unit->GetEnvironmentLight(found);
  around.image = found.image;
  ambiance->SetEnvironmentLight(around);
  EXPECT_TRUE(*unit == *ambiance);

  const QORUnicodeString path = directory.Path("b").c_str();
  ASSERT_EQ(QORExportToStrov().Export(path, document.manifest, document.blocks, {}), S_OK);
  QORVisAmbiance* sentOn = nullptr;
  // `root` is used a second time. The rep from the first reading is already owned by `scene`, so
  // nothing gets lost when it is overwritten.
  ASSERT_TRUE(QORStrovReader().Open(path.ConvertToChar(), root, sentOn, camera));
  const Scene other(root);
  const QORHolder<QORVisAmbiance> heldOn(sentOn);
  sentOn->GetLight(0, light);
  QORMathDirectionf way;
  light.GetDirection(way);
  // The direction is compared with a small tolerance, as it has passed through two documents on
  // its way.
  EXPECT_NEAR(way.y, 1, 1e-6);
}

TEST(StrovViews, ASupportSendsItsAmbianceAndEffects) {
  const QORHolder<QORVisAmbiance> ambiance(QORVisAmbiance::Create(nullptr));
  ambiance->SetBackground(QORVisAmbiance::Background::Color{{0.25f, 0.5f, 0.75f, 1}});
  const QORHolder<QORVisPostEffects> effects(QORVisPostEffects::Create());
  QORVisPostEffects::ToneMapping::Photographic mapping, foundMapping;
  mapping.exposure = 1.5f;
  mapping.vignetting = mapping.saturation = 0.5f;
  // The automatic exposure has a picture of its own, which must travel along with the plain
  // numbers for the mappings to be equal.
  mapping.autoExposure = {true, -2, 3, MakeTexture(5, RGB)};
  effects->SetToneMapping(mapping);
  effects->SetBloom({0.5f, 2});
  Stage stage;
  stage.GetViewpoint().SetMain3DViewpoint(1);
  stage.GetSupport().GetLetter().SetAmbiance(ambiance.get(), effects.get());
  const TemporaryDirectory directory;
  const std::string path = directory.Path("scene");
  ASSERT_EQ(QORExportToStrov().Export(path.c_str(), stage.GetViewpoint().GetBag(), &stage.GetSupport(), {}),
            S_OK);

  Printed quiet;
  QORRep* root = nullptr;
  QORVisAmbiance* read = nullptr;
  QOR3DViewpoint* camera = nullptr;
  QORVisPostEffects* found = nullptr;
  QORStrovReader().Open(path.c_str(), root, read, camera, found);
  quiet.Take();
  // The result of Open isn't looked at; this line asks for all four objects instead, and the
  // checks below use each of them.
  ASSERT_TRUE(root && read && camera && found);
  QORVisAmbiance::Background::Color background;
  read->GetBackground(background);
  EXPECT_EQ(background.color.Blue(), 0.75f);
  QORVisPostEffects::Bloom::Basic bloom;
  EXPECT_TRUE(found->GetBloom(bloom) && bloom.intensityThreshold == 2);
  EXPECT_TRUE(found->GetToneMapping(foundMapping) && foundMapping == mapping);
  // The four objects end in two ways: the rep is destroyed, while the others are released.
  root->Destroy();
  read->Release(), camera->Release(), found->Release();
}

TEST(StrovViews, ObliqueAnd2DCamerasProjectAlike) {
  Stage stage(QORProjectionPerspective);
  stage.GetViewpoint().SetProjectionDirectionAs({-0.2f, -0.1f, -1});
  // The largest float stands for a focus that is infinitely far away. The checks on the cameras
  // below show what it becomes: a focus distance of 1 with no aperture effect.
  stage.GetViewpoint().SetFocus(std::numeric_limits<float>::max());
  constexpr double height = 12.1;  // far from the origin, a float would be another place
  stage.GetViewpoint().SetEyePosition({0, 0, height});
  const QORHolder<QOR2DViewpoint> sheet(new QOR2DViewpoint({3, 4}, 2.5f));
  const TemporaryDirectory directory;
  for (const bool isLegacy : {UnitRoad, LegacyRoad}) {
    const Road road(isLegacy);
    // One camera travels as a JSON value and the other as text, so both forms of the export are
    // tested.
    VisJSONValue spatial;
    QORUnicodeString flat;
    const std::string package = directory.Path("camera");
    ASSERT_EQ(QORExportToStrov().ExportCamera({&stage.GetViewpoint()}, stage.GetSupport(), spatial, {}),
              S_OK);
    ASSERT_EQ(QORExportToStrov().Export(package.c_str(), spatial, {}, {}), S_OK);
    ASSERT_EQ(QORExportToStrov().ExportCamera({sheet.get()}, stage.GetSupport(), flat, {}), S_OK);
    std::vector<QOR3DViewpoint*> cameras;
    std::vector<QOR2DViewpoint*> sheets;
    {
      const Printed quiet;
      // The cameras of the second call are added behind those of the first, so index 0 comes from
      // the value and index 1 from the package.
      ASSERT_TRUE(QORStrovReader().LoadCamera(cameras, spatial));
      ASSERT_TRUE(QORStrovReader().LoadCamera(package.c_str(), cameras));
      ASSERT_TRUE(QORStrovReader().LoadCamera(sheets, flat));
    }
    for (const QOR3DViewpoint* const camera : cameras) {
      // 12.1 has no exact float, so this equality fails as soon as the height has passed through
      // one.
      EXPECT_EQ(camera->GetEyePosition().z, height);
      EXPECT_GE(camera->GetAperture(), std::numeric_limits<float>::max()) << "none";
      EXPECT_EQ(camera->GetFocusDistance(), 1) << "not infinite, so that what is near shows";
    }
    const std::pair<QORViewpoint*, QORViewpoint*> pairs[] = {{&stage.GetViewpoint(), cameras.at(0)},
                                                             {&stage.GetViewpoint(), cameras.at(1)},
                                                             {sheet.get(), sheets.at(0)}};
    for (const auto& [written, read] : pairs) {
      QORMathPoint2Df wanted, found;
      // A point off the axis and at some depth is projected by both cameras. If direction,
      // position or scale were wrong, it would land on another pixel.
      written->ComputePixelFromModel({1, -0.7f, 0.5f}, wanted, Stage::Width, Stage::Height, 1, 1);
      read->ComputePixelFromModel({1, -0.7f, 0.5f}, found, Stage::Width, Stage::Height, 1, 1);
      EXPECT_NEAR(found.x, wanted.x, 0.01);
      EXPECT_NEAR(found.y, wanted.y, 0.01);
      // Only the cameras that were read are released here; the written ones belong to the stage
      // and to `sheet` and are needed for the second pass.
      read->Release();
    }
  }
}

TEST(StrovViews, LightsKeepPlaceDirectionPowerAndSize) {
  using Lamp = QOR3DLightSourceRep;
  std::vector<QORRep*> sent;
  for (const QORLightSourceType type : {QORDirectionalLight, QORPositionalLight, QORPositionalLight}) {
    Lamp* const lamp = Lamp::CreateRep(type, QORLightSourceMode{1}, {1, 2, 3}, {0, 0.6f, -0.8f}, 180);
    // At this point two lamps are in the list, so this is the third: a positional light with an
    // area of 4 by 5.
    if (sent.size() == 2) lamp->SetRectangleArea(4, 5);
    lamp->SetPhysicalPower(79);
    sent.push_back(lamp);
  }
  const TemporaryDirectory directory;
  const std::string package = directory.Path("lights");
  for (const bool isLegacy : {UnitRoad, LegacyRoad}) {
    const Road road(isLegacy);
    VisJSONValue value;
    QORUnicodeString text;
    std::vector<Lamp*> read;
    {
      const Printed quiet;
      // The lamps leave as a value, as text and as a package made from that text. The three loads
      // append to one list, which gives 3 * 3 = 9 lamps in the order in which they were sent,
      // three times over.
      ASSERT_EQ(QORExportToStrov().ExportLight(sent, value, {}), S_OK);
      ASSERT_EQ(QORExportToStrov().ExportLight(sent, text, {}), S_OK);
      ASSERT_EQ(QORExportToStrov().Export(package.c_str(), text, {}, {}), S_OK);
      ASSERT_TRUE(QORStrovReader().LoadLight(read, value));
      ASSERT_TRUE(QORStrovReader().LoadLight(read, text));
      ASSERT_TRUE(QORStrovReader().LoadLight(package.c_str(), read));
    }
    ASSERT_EQ(read.size(), 3 * sent.size());
    for (size_t i = 0; i < read.size(); ++i) {
      QORMathPointf position;
      QORMathDirectionf direction;
      read[i]->GetLocationParameters(position, direction);
      EXPECT_NEAR(position.y, 2, 1e-5) << i;
      EXPECT_NEAR(direction.z, -0.8f, 1e-5) << i;
      EXPECT_NEAR(read[i]->GetPhysicalPower(), 79, 1e-3) << i;
      float width = 0, height = 0;
      const bool isArea = read[i]->GetRectangleAreaSize(width, height);
      // In each group of three the last lamp is the one with an area: indices 2, 5 and 8.
      EXPECT_EQ(isArea, i % 3 == 2) << i;
      // One number checks both sides: 4 + 10 * 5 = 54, whereas swapped sides would give 45.
      // Without an area, both must stay 0.
      EXPECT_EQ(width + 10 * height, isArea ? 54 : 0) << i;
      read[i]->Release();
    }
  }
  for (QORRep* lamp : sent) lamp->Release();
}

TEST(StrovViews, CamerasThatSayNothingDontFillTheMemory) {
  constexpr size_t Count = 50000;
  std::string manifest = R"({"header": {"version": 4}, "cameras": [{})";
  // The first empty camera is already part of the beginning, so counting from 1 makes 50000 in
  // all.
  for (size_t i = 1; i < Count; ++i) manifest += ",{}";
  const Printed quiet;
  std::vector<QOR3DViewpoint*> viewpoints;
  EXPECT_TRUE(QORStrovReader().LoadCamera(viewpoints, QORUnicodeString(manifest + "]}")));
  // The reader may stop before the end but must not fail. More than 1000 have to come, so that
  // ordinary documents aren't cut, and fewer than were asked for.
  EXPECT_GT(viewpoints.size(), 1000u);
  EXPECT_LT(viewpoints.size(), Count);
  for (QOR3DViewpoint* const viewpoint : viewpoints) viewpoint->Release();
}

TEST(StrovViews, ADamagedUnitDocumentLoadsNothing) {
  const Printed quiet;
  std::vector<QOR3DLightSourceRep*> lights;
  const std::string good =
      R"({"type": "point", "emissionColor": [1, 1, 1], "emissionValue": 1, "emissionMode": "LUMINOUS_POWER"})";
  // The good light comes first and the bad one second: once without its emission, once with a type
  // that isn't accepted. Both have an instance, so neither can be skipped as unused.
  for (const std::string bad : {R"({"type": "point"})", R"({"type": "sky"})"})
    EXPECT_FALSE(QORStrovReader().LoadLight(
        lights, QORUnicodeString((R"({"header": {"generator": "ZedUvovAza"}, "lights": [)" + good + ", " +
                                  bad + R"(], "lightInstances": [{"light": 0}, {"light": 1}]})")
                                     .c_str())));
  // The good light must not be left in the list when the document as a whole is refused.
  EXPECT_TRUE(lights.empty());
}

}  // namespace
