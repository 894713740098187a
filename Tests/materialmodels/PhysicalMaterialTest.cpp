/*
 * Sends physical materials out and back by several routes: a configuration text or file, a JSON
 * record with its textures listed apart, conversion to a VisMaterial, and translation from a
 * shader description plus catalogue files. Fill supplies the starting material for the first
 * three, and the text from Save serves to compare two materials, so a difference shows if it is
 * serialized. Other tests cover image references, invalid channels and faulty input. Translate
 * finds its catalogue through an environment variable, which must be set before the call.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Engine/VisJSON.h"
#include "materialmodels/QORPhysicalMaterialTools.h"
#include "materialmodels/QORSGPhysicalMaterial.h"
#include "materialmodels/QORSGPhysicalMaterialSerializer2.h"
#include "materialmodels/VisPhysicalMaterialReader.h"
#include "materials/QORIShaderDesc.h"
#include "materials/QORPhysicalMaterialHolder.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialMapping.h"
#include "materials/VisMaterialPrivateFactory.h"
#include "materials/VisMaterialValues.h"
#include "support/Held.h"
#include "support/ImageSupport.h"
#include "support/ReportCapture.h"
#include "support/TemporaryDirectory.h"
#include "textures/IVisTexture.h"
#include "textures/QORTexturePixelImage.h"
#include "textures/QORVizDDS.h"
#include "translation/QORVisRmaVisuTranslatorOVL.h"

using namespace KLT;
using enum ParameterFloat::Type;
using enum ParameterFloat3::Type;
using testing::ElementsAre;
using Serializer = QORSGPhysicalMaterialSerializer2;
using Tools = QORPhysicalMaterialTools;

namespace {

// With the library's material, whatever the driver has.
struct Holder : QORPhysicalMaterialHolder {
  Holder()
      : QORPhysicalMaterialHolder([](QORPhysicalMaterialHolder* holder) -> QORIPhysicalMaterial* {
          return new QORSGPhysicalMaterial(holder);
        }) {}
  using QORPhysicalMaterialHolder::GetParameterFromConfig;
};

// The value starts at zero, so a channel that GetParameter refuses reads as zero rather than as
// garbage.
template <class Channel>
Value<Channel> GetValue(const QORIPhysicalMaterial& material, Channel channel) {
  Value<Channel> value = {};
  material.GetParameter(channel, value);
  return value;
}

std::string Save(const QORIPhysicalMaterial& material) {
  QORUnicodeString text;
  material.Serialize(text);
  return text.ConvertToChar();
}

const QOR3x3Matrix Shifted(QORMathVector2Df(2, 0), QORMathVector2Df(0, 3), QORMathPoint2Df(0.5f, 0.25f));

// Something of every kind.
void Fill(QORIPhysicalMaterial& material) {
  // Comes first, because defaults set later would overwrite the values below.
  Serializer::_InitDefaultMaterial(material);
  material.SetParameter(eBumpScale, 2.0f);
  // The modifier multiplies, then adds: 2 * 0.5 + 0.125 = 1.125, the bumpScale that the converted
  // materials must show.
  material.SetMadModifier(eBumpScale, 0.5f, 0.125f);
  material.SetParameter(eDiffuse, Float3{0.25f, 0.5f, 0.75f});
  // The backslash and the quotes must be escaped in the saved text, or the path would end early
  // when read back.
  material.SetParameter(eDiffuse, "//server\\\"wood\".png");
  material.SetParameterMode(eDiffuse, ParameterMode::eTexture);
  material.SetMadModifier(eDiffuse, {1, 2, 3}, {4, 5, 6});
  material.SetParameterSampling(eDiffuse, {Filtering::eNearest,
                                           Filtering::eLinear,
                                           Filtering::eNone,
                                           Wrapping::eMirror,
                                           Wrapping::eClampToEdge,
                                           {1, 0, 0, 1}});
  material.SetParameterUvTransformation(eDiffuse, Shifted);
  material.SetUseNormalMap(true);
  material.SetNormalMap("normals.png");
  material.SetNormalMapConvention(ParameterMap::eNegativeY);
  material.SetUvTransformation(Shifted);
  material.SetCoating(true);
  material.SetAlphaTest(true);
}

}  // namespace

TEST(QORSGPhysicalMaterial, CountsImagesAndRefusesChannelsThatAreNone) {
  const Image image = Make(1, 1, L, {1});
  // The comma runs AddRef first, and Release then returns the count as it was before the call.
  const auto references = [&] { return image->AddRef(), image->Release(); };
  QORSGPhysicalMaterial material;
  material.SetNormalMap("kept.png");
  // Setting the same image again must not take another reference: the three are this test's, the
  // material's and the copy's. The image also displaces the path "kept.png", so GetNormalMap has
  // none to give. A new path in turn releases the material's reference and leaves the copy's
  // alone.
  for (int i = 0; i < 2; ++i) material.SetParameter(ParameterMap::eNormalMap, image.Get());
  const std::unique_ptr<QORIPhysicalMaterial> copy(material.Copy(nullptr));
  EXPECT_EQ(references(), 3u);
  EXPECT_EQ(material.GetNormalMap(), nullptr);
  material.SetNormalMap("other.png");
  EXPECT_EQ(references(), 2u);
  EXPECT_TRUE(copy->IsPixelImage(ParameterMap::eNormalMap));

  // The numbers lie outside their enums, and "Diffuse" with a capital names no channel, so
  // GetFloat3Type gives a type that SetParameter refuses.
  EXPECT_EQ(material.SetParameter(ParameterFloat::Type{20}, 1.0f), E_FAIL);
  EXPECT_EQ(material.SetParameter(material.GetFloat3Type("Diffuse"), "a.png"), E_FAIL);
  EXPECT_EQ(material.SetParameterEnabled(ParameterMap::Type{4}, true), E_FAIL);
  EXPECT_EQ(material.GetParameterMode(ParameterFloat3::Type{7}), -1);

  EXPECT_EQ(Tools::SetMagFilterType(&material, Filtering::eNearest), 28u);
  EXPECT_EQ(Tools::GetMagFilterType(&material), Filtering::eNearest);
  // The tools answer for the whole material, so they need its channels to agree. Emissive now has
  // default sampling: its magnification filter differs from the others and gives eInvalid, its
  // wrapping still matches and gives eRepeat, and a common sampler can't be given.
  material.SetParameterSampling(eEmissive, {});
  TextureSampler sampler;
  EXPECT_EQ(Tools::GetMagFilterType(&material), Filtering::eInvalid);
  EXPECT_EQ(Tools::GetTexCoordUWrapMode(&material), Wrapping::eRepeat);
  EXPECT_EQ(Tools::GetSampling(&material, &sampler), E_FAIL);
}

TEST(QORPhysicalMaterialHolder, ItsConfigurationComesBackFromAFile) {
  const TemporaryDirectory directory;
  const Held<Holder> holder(new Holder), read(new Holder);
  QORIPhysicalMaterial& material = *holder->GetMaterial();
  Fill(material);
  material.SetRepeatV(false);
  material.SetMappingOperator(MappingOperator::eCubic);
  material.SetObjectTransformation(QOR4x4Matrix(QORMathVectorf(1, 2, 3)));
  // The directory "no" doesn't exist and isn't created by Save.
  EXPECT_EQ(holder->Save(directory.Path("no/such.json").c_str()), E_FAIL);
  ASSERT_EQ(holder->Save(directory.Path("m.json").c_str()), S_OK);
  EXPECT_EQ(read->SetConfigurationFromFile(directory.Path("m.json").c_str()), S_OK);
  const std::string text = Save(*read->GetMaterial());
  EXPECT_EQ(text, Save(material));
  EXPECT_FALSE(read->GetMaterial()->GetRepeatV());
  EXPECT_EQ(QORPhysicalMaterialHolder::CreateInstance(directory.Path("none.json").c_str()), nullptr);

  float r, g, b, version, multiplier;
  QORTextureFilter min, mag;
  QORTextureWrapping u, v;
  Holder::GetParameterFromConfig(text, "diffuse", r, g, b);
  Holder::GetParameterFromConfig(text, "Version", version);
  // The overloads differ by their outputs. With a single float, "diffuse" gives the first number
  // of its multiplier {1, 2, 3}.
  Holder::GetParameterFromConfig(text, "diffuse", multiplier);
  EXPECT_THAT((std::array{r, g, b, version, multiplier}), ElementsAre(0.25, 0.5, 0.75, 4, 1));
  // Fill gives a sampler to diffuse alone, so emissive has none in the text.
  EXPECT_EQ(read->GetParameterFromConfig(text, "emissive", min, mag, u, v), E_FAIL);
  EXPECT_EQ(read->GetParameterFromConfig(text, "diffuse", min, mag, u, v), S_OK);
  EXPECT_EQ(std::tuple(min, mag, u, v),
            std::tuple(QORTextureNearest, QORTextureLinear, QORTextureMirror, QORTextureClampToEdge));

  const Held<QORGraphicMaterial> clone(holder->Clone());
  // Opacity is now 0.9, yet the coefficient becomes 0.5 and not 0.1, so it can't be read as 1 -
  // opacity. The clone was taken before the change and has its own material, which stays opaque.
  material.SetMadModifier(eOpacity, 0.9f, 0);
  EXPECT_EQ(holder->GetCoefficient(QORTransparency), 0.5f);
  EXPECT_EQ(clone->GetCoefficient(QORTransparency), 0);
  EXPECT_TRUE(clone->IsAlphaTestEnabled());
}

TEST(QORSGPhysicalMaterial, ReadsOldAndFaultyConfigurationsAsFarAsItCan) {
  QORSGPhysicalMaterial material;
  float version = 0;
  // Version 5 is too new. It is still handed back, so a caller can tell why loading failed, but
  // nothing of the content is applied.
  EXPECT_EQ(material.LoadConfigurationFromBuffer(R"({"Version": 5, "PhysicalMaterial": {"Coating": true}})",
                                                 version),
            E_FAIL);
  EXPECT_TRUE(version == 5 && !material.GetCoating());
  // The parameters share the member name "FloatParameter", so the reader must visit each one; a
  // lookup by name would find a single one. The opacity has no coefficients and the unknown member
  // is skipped, neither being an error.
  EXPECT_EQ(material.LoadConfigurationFromBuffer(R"({"Version": 1, "PhysicalMaterial": {
      "FloatParameter": {"Name": "roughness", "AsTexture": false, "Value": 0.3, "Texture": "", "MADCoefficients": [2, 0.5]},
      "FloatParameter": {"Name": "opacity", "AsTexture": false, "Value": 0.5, "Texture": ""},
      "HeightMap": {"UseHeightMap": true, "Texture": "h.png"}, "Unknown": 1}})",
                                                 version),
            S_OK);
  EXPECT_EQ(GetValue(material, eGlossiness), 0.3f);
  // Roughness is the opposite of glossiness, and the turn goes into the modifier while the value
  // stays 0.3: 2 * (1 - x) + 0.5 is -2x + 2.5, which gives 1.9 here.
  EXPECT_THAT(GetModifier(material, eGlossiness).ToList(), ElementsAre(-2, 2.5));
  EXPECT_EQ(GetValue(material, eOpacity), 0.5f);
  EXPECT_STREQ(material.GetHeightMap(), "h.png");
  EXPECT_EQ(material.LoadConfigurationFromBuffer(
                R"({"Version": 4, "PhysicalMaterial": {"FloatParameter": [1, {}], "MapParameter": "",
      "Float3Parameter": {"rouge": {}, "emissive": {"Value": [1, "a"]}}, "MappingOperator": 7, "Flakes": true}})",
                version),
            E_FAIL);
  // Although loading fails, the readable part is applied: of [1, "a"] the 1 is kept and the other
  // two components are 0.
  EXPECT_EQ(GetValue(material, eEmissive), (Float3{1, 0, 0}));
  EXPECT_STREQ(material.GetFlakesMap(), "CarPaintFlakes2");
}

TEST(QORSGPhysicalMaterialSerializer2, ARecordHoldsWhatDiffersAndComesBackWithItsTextures) {
  // Plays both sides of the serializer's callbacks: writing collects the textures in a list, and
  // reading resolves an id, which is a position in that list, back to path, sampler and transform.
  // With no image to offer, ResolveTextureImage leaves it to the path.
  struct Document : QORPhysicalMaterialCB, QORPhysicalMaterialWriteCB {
    const TextureHandler& At(const std::string& id) const { return GetTextureHandler().at(std::stoi(id)); }
    QORPixelImage* ResolveTextureImage(const std::string&, bool) override { return nullptr; }
    std::string ResolveTexturePath(const std::string& id) override { return At(id).fileName.ConvertToChar(); }
    TextureSampler ResolveTextureSampler(const std::string& id) override { return At(id).sampler; }
    MappingOperator::Type ResolveTextureMappingOperator(const std::string&) override {
      return MappingOperator::eNone;
    }
    bool ResolveTextureUvTransformation(const std::string& id, float* numbers) override {
      // copy_n returns the pointer past the last number written, which is not null, so the result
      // is true whenever there is a transformation.
      return At(id).hasUvTransformation && std::copy_n(At(id).uvTransformation, 16, numbers);
    }
    bool ResolveTextureObjectTransformation(const std::string&, float*) override { return false; }
  } document;
  QORSGPhysicalMaterial material, read;
  Fill(material);
  VisJSONValue record;
  Serializer::Serialize(material, record, document);
  // Serialize leaves the ids open and gives each listed texture a pointer to its node in record.
  // They are filled in here, so record must stay in place until then. A map's node is the id
  // itself; the other kinds hold it under "texture".
  int index = 0;
  for (const auto& texture : document.GetTextureHandler())
    (texture.kind == texture.eMap ? *texture.node : (*texture.node)["texture"]) = index++;
  EXPECT_EQ(record["normalScale"]["value"].AsFloat(), 2);
  EXPECT_EQ(record["normalMap"].AsInt(), 1);
  // "specular" still has its default and is therefore not written. Asking through a const
  // reference keeps the question from adding the member.
  EXPECT_TRUE(std::as_const(record)["specular"].IsNULL());
  EXPECT_EQ(
      Serializer::LoadConfigurationFromBuffer(VisCompactJSONWriter::Write(record).c_str(), read, document),
      S_OK);
  EXPECT_EQ(Save(read), Save(material));
  EXPECT_EQ(document.ToString(Filtering::eLinear, Filtering::eNearest), "LINEAR_MIPMAP_NEAREST");

  ReportCapture reports;
  // A transform has 9 or 16 numbers. The report carries the text of the condition that failed.
  EXPECT_EQ(Serializer::LoadConfigurationFromBuffer(R"({"uv0Transform": [1, 2, 3]})", read, document),
            E_FAIL);
  EXPECT_THAT(reports.Texts(), ElementsAre("(uv0Transform.Size() == 9 || uv0Transform.Size() == 16)"));
}

TEST(VisPhysicalMaterialReader, TheDocumentAndTheMaterialGiveTheSameSpecularGlossinessMaterial) {
  const VisMaterialPrivateFactory factory;
  const Held<Holder> holder(new Holder);
  QORIPhysicalMaterial& physical = *holder->GetMaterial();
  Fill(physical);
  physical.SetUseNormalMap(false);
  physical.SetParameter(eFlakesColor, Float3{0.5f, 0.5f, 0.5f});
  // An image in memory takes the place of Fill's path, so the diffuse texture needs no file on
  // disk.
  physical.SetParameter(eDiffuse, Make(1, 1, RGB, {1, 2, 3}).Get());
  physical.SetMappingOperator(MappingOperator::eCubic);

  ReportCapture reports;
  const Held<VisMaterial> read(factory.CreateMaterial(factory.GetSpecularGlossinessModel()));
  VisMappingOperatorInfo mapping;
  VisPhysicalMaterialReader::TextureFlags textured;
  float version;
  // The mapping and the flags for textured parameters come back beside the material, in their own
  // outputs.
  EXPECT_EQ(VisPhysicalMaterialReader::ReadBuffer(Save(physical).c_str(), version, *read, mapping, textured),
            S_OK);
  const Held<VisMaterialApplication> application(new VisMaterialApplication);
  application->SetGraphicMaterial(holder.get());
  factory.ConvertMaterialApplication(application.get());
  const Held<VisMaterial> converted(factory.GetVisMaterialFromWrapper(application->GetGraphicMaterial()));
  EXPECT_THAT(reports.Texts(), testing::IsEmpty());

  using namespace VisMaterialValues;
  // The indices come from read but are used on converted too, which works as long as both have the
  // same model.
  const auto at = [&](const char* name) { return read->GetParameterIndex(name); };
  for (const VisMaterial* const material : {read.get(), converted.get()}) {
    EXPECT_EQ(GetModifiedFloat(*material, at("bumpScale")), 1.125f);
    EXPECT_EQ(GetInt(*material, at("Coating")) + GetInt(*material, at("IsAlphaTestEnabled")), 2);
    EXPECT_EQ(GetInt(*material, at("NormalMapConventionPositiveY")), 0);
    EXPECT_EQ(GetModifiedColor(*material, at("flakesColor")).x, 0.5f);
    VisMaterialTextureSampler sampler;
    material->GetParameterSampler(at("diffuse"), sampler);
    EXPECT_EQ(sampler.wrapU, sampler.eMirror);
    // This is the transform set on diffuse alone. The one for the whole material goes into the
    // mapping, checked at the end.
    EXPECT_THAT(sampler.GetTransformComponents(), ElementsAre(2, 0, 0, 3, 0.5, 0.25));
  }
  EXPECT_TRUE(textured[at("diffuse")] && GetDrawnTexture(*converted, at("diffuse")) &&
              converted->isConvertedFromREPhysicalMaterial());
  // The reader hands out its mapping directly; the converted one is found through the
  // application's default UV slot.
  for (const VisMappingOperatorInfo& info :
       {mapping,
        application->GetMapping(application->GetMappingOnUVSlot(VisMaterialEnum::eUVSlot_Default))}) {
    EXPECT_EQ(info.m_ImplicitMOP, VisMaterialEnum::eMappingCubic);
    EXPECT_TRUE(Serializer::IsMatrixEqual(info.m_UVTransform, Shifted));
  }
}

TEST(RenderingMaterialTranslation, FollowsTheCatalogAndItsParents) {
  EXPECT_EQ(IsPLMRenderingMaterial("QBK_basic"), S_OK);
  EXPECT_EQ(IsPLMRenderingMaterial("qbk_basic"), E_FAIL);
  const TemporaryDirectory directory;
  const std::string picture = directory.Path("wood.png");
  ASSERT_EQ(Make(1, 1, RGBA, {1, 2, 3, 4})->WriteToFile("PNG", picture.c_str()), 0);
  // This entry inherits from QBK_basic, which inherits from it in turn, so following the parents
  // must stop at a name already visited. What only the parent sets, such as the uniform for
  // glossiness, must still reach the result.
  directory.Write("parent_UnstreamQMV_WEQ.rsc", R"(InheritsFrom=QBK_basic
opacity.DefaultValue=0.5
opacity.DefaultM=2
emissive.DefaultValue=1 2
Flakes.DefaultValue=TRUE
Sampler.minFilter.DefaultValue=eCubic
glossiness.ParameterUniform=gloss
)");
  // A value here names a parameter of the description below: "gloss" stands for 3 and "ior" for
  // 1.5.
  directory.Write("QBK_basic_UnstreamQMV_WEQ.rsc", R"(InheritsFrom=parent
AlphaMode.ParameterSemantic=BasicMaterial
AlphaMode.ParameterValue=map
Coating.ParameterValue=gloss
Coating.ParameterSemantic=threshold
Coating.ParameterThreshold=2.5
Normal.ParameterValue=blank
glossiness.ParameterSemantic=remap
glossiness.ParameterMin=2
glossiness.ParameterMax=6
glossiness.ParameterM1=gloss
glossiness.ParameterM2=ior
glossiness.ParameterA1=ior
fresnelCoefficient.ParameterUniform=ior
fresnelCoefficient.ParameterSemantic=ior
diffuse.ParameterUniform=tint
diffuse.ParameterSpatial=map
diffuse.ParameterSemantic=tinted-texture
diffuse.ParameterVariability=ior
diffuse.ParameterVariabilitySemantic=Basic
MappingOperator.ParameterValue=gloss
MappingScale.ParameterValue=gloss ior
MappingFlip.ParameterValue=ior zero
Sampler.texCoordUWrap.ParameterValue=ior
Sampler.texCoordVWrap.ParameterValue=zero
)");
  using P = ShaderDescParameter;
  const QORIShaderDesc description = {"QBK_basic",
                                      {{"gloss", P::eFloat, {3}},
                                       {"ior", P::eFloat, {1.5f}},
                                       {"zero"},
                                       {"tint", P::eColor, {0.25f, 0.5f, 1, 1}},
                                       {"blank", P::eText, {}, "a/blankTexture.JPEG"},
                                       {"map", P::eText, {}, picture}}};
  const Held<Holder> holder(new Holder), bare(new Holder);
  // Set just for the call, so that later tests don't look into this directory once it is gone.
  setenv("QORGraphicPath", directory.Path().c_str(), 1);
  EXPECT_EQ(Translate(description, *holder), S_OK);
  unsetenv("QORGraphicPath");

  const QORIPhysicalMaterial& material = *holder->GetMaterial();
  EXPECT_THAT(GetModifier(material, eOpacity).ToList(), ElementsAre(2, 0));
  // The parent gives two numbers, and the missing third becomes 0.
  EXPECT_EQ(GetValue(material, eEmissive), (Float3{1, 2, 0}));
  // Remapping 3 from the range 2 to 6 gives (3 - 2) / (6 - 2) = 0.25. The multiplier is M1 * M2 =
  // 3 * 1.5 = 4.5 and the offset is A1 = 1.5.
  EXPECT_EQ(GetValue(material, eGlossiness), 0.25f);
  EXPECT_THAT(GetModifier(material, eGlossiness).ToList(), ElementsAre(4.5, 1.5));
  // An index of refraction of 1.5 becomes ((1.5 - 1) / (1.5 + 1))^2 = 0.04.
  EXPECT_NEAR(GetValue(material, eFresnelCoefficient).z, 0.04, 1e-7);
  EXPECT_EQ(material.GetParameterMode(eDiffuse), ParameterMode::eTexture);
  EXPECT_EQ(GetModifier(material, eDiffuse).multiplier, (Float3{0.25f, 0.5f, 1}));
  // The mode follows from the picture, which was written as RGBA and so has an alpha channel.
  EXPECT_EQ(material.GetAlphaMode(), AlphaMode::eDiffuseChannel);
  // Coating is on because 3 exceeds the threshold 2.5. TRUE in capitals doesn't switch Flakes on,
  // and the blankTexture picture counts as no normal map.
  EXPECT_TRUE(material.GetCoating() && !material.GetFlakes() && !material.GetUseNormalMap());
  EXPECT_EQ(material.GetMappingOperator(), MappingOperator::eCubic);
  EXPECT_EQ(Tools::GetMinFilterType(&material), Filtering::eNone);
  EXPECT_EQ(Tools::GetTexCoordVWrapMode(&material), Wrapping::eClampToEdge);
  QOR3x3Matrix uv;
  material.GetUvTransformation(uv);
  // The scales 3 and 1.5 divide 100. The first is negative because its flip parameter, ior, isn't
  // zero. Index 5 is the second diagonal entry of a matrix stored four numbers to a group.
  EXPECT_FLOAT_EQ(uv.GetMatrix()[0], -100 / 3.0f);
  EXPECT_FLOAT_EQ(uv.GetMatrix()[5], 100 / 1.5f);

  // A picture of another kind, with alpha, too.
  QORIShaderDesc compressed = description;
  // "map" has to stay last in the description for back() to reach it.
  compressed.parameters.back().text = directory.Path("wood.dds");
  const Held<QORTexturePixelImage> blocks(new QORTexturePixelImage(4, 4, RGBA_S3TC_DXT5));
  ASSERT_EQ(SaveTextureIntoDDSFile(directory.Path("wood.dds").c_str(), blocks.get()), S_OK);
  setenv("QORGraphicPath", directory.Path().c_str(), 1);
  EXPECT_EQ(Translate(compressed, *bare), S_OK);
  unsetenv("QORGraphicPath");
  EXPECT_EQ(bare->GetMaterial()->GetAlphaMode(), AlphaMode::eDiffuseChannel);

  // A name without a catalogue entry still translates. The scale is 100 again, so nothing remains
  // of the -100 / 3 from the translation before.
  EXPECT_EQ(Translate({"../unknown", {}}, *bare), S_OK);
  bare->GetMaterial()->GetUvTransformation(uv);
  EXPECT_FLOAT_EQ(uv.GetMatrix()[0], 100);
}
