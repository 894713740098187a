/*
 * Builds materials from version labels and checks what comes out when values, textures, samplers
 * and modifiers are set on them. A label leads to a model and the model to a material; outside the
 * Visu family the factory also keeps a performance material, which is drawn instead and follows
 * later changes of its source. That translation is compared with worked numbers and with one done
 * from scratch. Further tests cover the wrapper that presents a material as a graphic material,
 * the way from a legacy material and back, and the names of enumerators. One constant factory
 * serves them, while materials are made anew per test.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <thread>

#include "Engine/VisJSON.h"
#include "System/QORCallbackManager.h"
#include "drawing/QORGraphicsDriver.h"
#include "geometry/QOR3x3Matrix.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialHelper.h"
#include "materials/VisMaterialHolder.h"
#include "materials/VisMaterialModel.h"
#include "materials/VisMaterialPrivateFactory.h"
#include "materials/VisMaterialValues.h"
#include "materials/l_QORGraphicMaterial.h"
#include "materials/l_VisMaterialModel.h"
#include "support/Held.h"
#include "support/ImageSupport.h"
#include "support/ReportCapture.h"
#include "textures/IVisTexture.h"
#include "textures/QORTexturePixelImage.h"
#include "textures/VisTextureFactory.h"

using namespace VisMaterialModelVersion;
using namespace VisMaterialValues;
using testing::ElementsAre;
using testing::IsEmpty;
using Sampler = VisMaterialTextureSampler;

namespace {

const VisMaterialPrivateFactory factory;

// Goes from label to model to material. Each call makes a separate material, so two materials of
// one label can be changed independently.
Held<VisMaterial> Create(const QORUnicodeString& label) {
  return Held<VisMaterial>(factory.CreateMaterial(factory.GetMaterialModel(label)));
}

// A single grey texel is enough to tell textures apart. Two calls with the same grey give textures
// that compare equal with ==, which many expectations below rely on; where the very same object is
// meant, the tests compare the result of Get() instead.
IVisTexturePtr MakeTexture(int grey) {
  return VisTextureFactory::CreateTexture(Make(1, 1, RGB, {grey, grey, grey}).Get(), true, true);
}

// Counts the material notifications of one publisher for as long as it lives. Declare it after the
// publisher, as the tests do: locals are destroyed in reverse order, so the publisher is still
// there when the destructor unsubscribes.
struct Counter {
  explicit Counter(QOREventSubscriber* publisher) : publisher(publisher) {
    AddCallback(this, publisher, QORMaterialNotification::ClassName(), &Counter::Hear);
  }
  // Without this the publisher would keep a callback into a destroyed object.
  ~Counter() { RemoveSubscriberCallbacks(this, publisher); }
  void Hear(const char*, void*, QORNotification*, void*, int) { ++count; }
  // Hands out the count and sets it back to 0, so an expectation covers just the steps since the
  // previous Take.
  int Take() { return std::exchange(count, 0); }

  QOREventSubscriber* publisher;
  int count = 0;
};

// Every value, modifier and texture, a line a parameter.
std::string Describe(const VisMaterial& material) {
  std::ostringstream text;
  for (int i = 0; i < material.GetNumberOfParameters(); ++i) {
    // The letter knows the layout of each parameter, while the material holds the values. Both use
    // the same index.
    const VisMaterialParameter& parameter = material.GetMaterialModel()->GetLetter()->GetParam(i);
    // Both getters are called for each parameter, whatever its type. The arrays start at zero so
    // that a getter that doesn't fit the type leaves the same text in both descriptions being
    // compared. Six floats hold a UV transform and four integers an identifier.
    float floats[6] = {};
    int ints[4] = {};
    material.GetParameterValuesf(i, floats, 6);
    material.GetParameterValuesi(i, ints, 4);
    // Multiplier 1 and addend 0 change nothing, so a parameter without modifier support prints
    // like one whose modifier is neutral. The one-element getter fills in just the x parts and
    // leaves the rest at these values.
    QORMathVectorf m(1, 1, 1), a(0, 0, 0);
    if (parameter.IsMADSupported())
      parameter.GetNumberOfElements() == 1 ? material.GetParameterMADModifier1f(i, m.x, a.x)
                                           : material.GetParameterMADModifier3f(i, m, a);
    // Of a texture only its presence is noted. Two descriptions can therefore be equal although
    // different textures are bound.
    text << parameter.GetName().ConvertToChar() << testing::PrintToString(floats)
         << testing::PrintToString(ints) << testing::PrintToString(std::array{m.x, m.y, m.z, a.x, a.y, a.z})
         << (GetDrawnTexture(material, i) ? " textured\n" : "\n");
  }
  return text.str();
}

}  // namespace

// Turns each supported description into its label and back. Then it pins down single labels, since
// a label that changed in both directions at once would still survive the round trip.
TEST(VisMaterialModelVersion, LabelsParseBackAndOthersAreRefused) {
  EXPECT_EQ(factory.GetMaterialModelNames().Size(), 96);
  for (const TypeDesc& desc : TypeDesc::supportedMaterialModelVersions) {
    TypeDesc parsed;
    EXPECT_EQ(TypeDesc::FromString(desc.GetLabel(), parsed), S_OK);
    EXPECT_TRUE(parsed == desc && desc.GetFamily() != eNoFamily) << desc.GetLabel().ConvertToChar();
  }
  // Some releases are written without a suffix, such as 19x for EVisuPBR and 20x for CarPaint2,
  // while others carry theirs, such as KVPBR@22x. An unknown type gives the label Invalid.
  const std::pair<TypeDesc, const char*> labels[] = {{{eKVPBR, e19x}, "Visu.EVisuPBR"},
                                                     {{eKVPBR, e22x}, "Visu.KVPBR@22x"},
                                                     {{eQBKComplex, e17x}, "QBK.Complex@17x"},
                                                     {{eMDLGeneric, e21x}, "MDL.Generic@21x"},
                                                     {{eXRiteCarPaint2, e20x}, "XRite.CarPaint2"},
                                                     {{eSpecularGlossiness, e22x}, "Visu.SpecularGlossiness"},
                                                     {{NB_TYPES, e19x}, "Invalid"}};
  for (const auto& [desc, label] : labels) EXPECT_STREQ(desc.GetLabel().ConvertToChar(), label);
  // A label needs its family, and its release too where the bare name isn't in use. The
  // description is preset to eBasic to show that a refused label leaves the output as it was.
  for (const char* const label :
       {"Visu.KVPBR", "MDL.Generic", "Visu.Basic@17x", "QBK.Basic@22x", "Basic", ""}) {
    TypeDesc desc(eBasic, e19x);
    EXPECT_EQ(TypeDesc::FromString(label, desc), E_UNEXPECTED) << label;
    EXPECT_EQ(desc.GetType(), eBasic);
  }
}

TEST(VisMaterialModel, HasTheLayoutOfItsRelease) {
  // The latest model is the same object as the one found by its label, so models can be compared
  // by pointer. A release without a KVPBR model gives null.
  const VisMaterialModel* const latest = factory.GetKVPBRModel_Latest();
  EXPECT_EQ(latest, factory.GetMaterialModel("Visu.KVPBR@22x"));
  EXPECT_EQ(factory.GetKVPBRModel_Versioned(e20x), nullptr);
  // An offset is not an index: the eight parameters before this one take up 11 places, because a
  // parameter may have several elements.
  EXPECT_EQ(latest->GetLetter()->GetParamOffset(8), 11);
  EXPECT_EQ(latest->GetParameterIndex("ior"), 36);
  EXPECT_EQ(latest->GetParameterIndex("sheen"), -1);
  EXPECT_EQ(factory.GetKVPBRModel_Versioned(e21x)->GetParameterIndex("translucency"), 39);
  EXPECT_EQ(factory.GetEVisuPBRModel()->GetNumberOfParameters(), 35);
  EXPECT_EQ(factory.GetSpecularGlossinessModel()->GetNumberOfParameters(), 61);
  EXPECT_EQ(factory.GetSpecularGlossinessModel()->GetLetter()->GetTransparencyParameterIndex(), 21);

  // Three answers are told apart: S_OK with a range, S_FALSE for a parameter such as number 0, and
  // E_FAIL for one such as normal. Only after S_OK does the test look at a limit.
  float min, max;
  EXPECT_EQ(latest->GetParameterRange(latest->GetParameterIndex("emissionValue"), min, max), S_OK);
  EXPECT_EQ(max, 1000);
  EXPECT_EQ(latest->GetParameterRange(0, min, max), S_FALSE);
  EXPECT_EQ(latest->GetParameterRange(latest->GetParameterIndex("normal"), min, max), E_FAIL);

  // The same parameter name can behave differently between releases: diffuse is gamma corrected in
  // the current MIA model but not in that of 17x.
  EXPECT_TRUE(factory.GetMaterialModel("MIA.Diffuse")->GetLetter()->GetParam("diffuse").IsGammaCorrection());
  EXPECT_FALSE(
      factory.GetMaterialModel("MIA.Diffuse@17x")->GetLetter()->GetParam("diffuse").IsGammaCorrection());
}

TEST(VisMaterial, ValuesKeepTheirTypeAndOnlyChangesAreSent) {
  const auto material = Create("Visu.KVPBR@22x");
  Counter heard(material->GetCallbackManager());
  const int roughness = material->GetParameterIndex("roughness"), id = material->GetParameterIndex("PLMID");
  // Refused in turn are three floats for a one-float parameter, an integer for a float, one float
  // for parameter 0, which has another form, and an index past the end.
  EXPECT_EQ(material->SetParameterValue3f(roughness, 1, 1, 1), E_INVALIDARG);
  EXPECT_EQ(material->SetParameterValue1i(roughness, 1), E_INVALIDARG);
  EXPECT_EQ(material->SetParameterValue1f(0, 1), E_INVALIDARG);
  EXPECT_EQ(material->SetParameterValue1f(99, 1), E_INVALIDARG);
  // The second pass writes the value that is already there. One notification is expected in total,
  // so neither that pass nor the four refused calls sent any.
  for (int i = 0; i < 2; ++i) material->SetParameterValue1f(roughness, 0.25f);
  EXPECT_EQ(heard.Take(), 1);

  // No float holds these.
  const int written[] = {INT32_MAX - 1, -1, INT32_MIN, 0x7F800001};
  // The fifth element is a guard. The parameter has four, so the 5 must survive a read that offers
  // more room than needed.
  int read[] = {0, 0, 0, 0, 5};
  // Here both passes are heard although they write the same numbers, unlike the float setter
  // above. A listener can't take a notification as proof that an integer value differs.
  for (int i = 0; i < 2; ++i) material->SetParameterValuesi(id, written, 4);
  EXPECT_EQ(heard.Take(), 2);
  EXPECT_EQ(material->GetParameterValuesi(id, read, 5), S_OK);
  EXPECT_THAT(read, ElementsAre(INT32_MAX - 1, -1, INT32_MIN, 0x7F800001, 5));
  ReportCapture reports;
  // Room for three of four elements is an error that is also reported, not a partial read.
  EXPECT_EQ(material->GetParameterValuesi(id, read, 3), E_FAIL);
  EXPECT_THAT(reports.Texts(), ElementsAre("iNbElem >= oParam.GetNumberOfElements()"));
}

TEST(VisMaterial, BindsTexturesSamplersAndModifiersUntilReset) {
  const auto material = Create("Visu.KVPBR@22x");
  Counter heard(material->GetCallbackManager());
  const int albedo = material->GetParameterIndex("albedo");
  // A neutral modifier equals the initial state and gives S_FALSE. The next call differs in the
  // last addend alone, which is enough to count as a change.
  EXPECT_EQ(material->SetParameterMADModifier3f(albedo, {1, 1, 1}, {0, 0, 0}), S_FALSE);
  EXPECT_EQ(material->SetParameterMADModifier3f(albedo, {1, 1, 1}, {0, 0, 0.5f}), S_OK);
  EXPECT_EQ(material->SetParameterTexture(albedo, MakeTexture(7)), S_OK);
  // Equality goes by content here: this is another call of MakeTexture with the same grey, and it
  // neither counts as a change nor is heard.
  EXPECT_EQ(material->SetParameterTexture(albedo, MakeTexture(7)), S_FALSE);
  EXPECT_EQ(heard.Take(), 3);  // with the default sampler
  // Binding an equal texture answers S_FALSE again, yet the update made through this pointer must
  // reach the listeners of the material.
  const IVisTexturePtr painted = MakeTexture(7);
  EXPECT_EQ(material->SetParameterTexture(albedo, painted), S_FALSE);
  const uint32_t texel = 0xFF00FF00;
  painted->Update(&texel, painted->GetFormat(), 1, 1, 0, 0, false, true);
  EXPECT_EQ(heard.Take(), 1) << "new texels";

  VisJSONValue json;
  material->Serialize(json);
  // The JSON tells that a texture is there but not which one. Values keep their shape, so a colour
  // becomes an array of three, and AlphaCoefficient is left out.
  EXPECT_EQ(VisCompactJSONWriter::Write(json["albedo"]), R"({"texture":"assigned"})");
  EXPECT_EQ(json["ior"].AsFloat(), 1.5f);
  EXPECT_EQ(json["specularTint"].Size(), 3u);
  EXPECT_TRUE(json["AlphaCoefficient"].IsNULL());

  // One call takes away value, texture, sampler and modifier together. Afterwards the texture and
  // sampler getters fail, while the modifier getter answers S_FALSE.
  material->ResetParameterValue(albedo);
  Sampler sampler;
  QORMathVectorf multiplier, addend;
  // Filled beforehand to show that the failing getter doesn't clear the pointer it is given.
  // Callers have to look at the result, not at the pointer.
  IVisTexturePtr held = MakeTexture(7);
  EXPECT_EQ(material->GetParameterTexture(albedo, held), E_FAIL);
  EXPECT_TRUE(held == MakeTexture(7));
  EXPECT_EQ(material->GetParameterSampler(albedo, sampler), E_FAIL);
  EXPECT_EQ(material->GetParameterMADModifier3f(albedo, multiplier, addend), S_FALSE);
  EXPECT_EQ(GetColor(*material, albedo).y, 0);

  // Catches reports these calls may raise; just the results are checked. A scalar such as ior
  // takes no texture, and a three-element colour refuses the one-element modifier.
  ReportCapture reports;
  EXPECT_EQ(material->SetParameterTexture(material->GetParameterIndex("ior"), MakeTexture(7)), E_INVALIDARG);
  EXPECT_EQ(material->SetParameterMADModifier1f(albedo, 2, 0), E_FAIL);
}

// The UV transform parameter has no store of its own that counts: what is written to it ends up in
// the sampler of the matching texture, and reading it goes the same way.
TEST(VisSpecularGlossinessMaterial, UvTransformsAreThoseOfTheSamplersInClonesToo) {
  const auto original = Create("Visu.SpecularGlossiness");
  const int diffuse = original->GetParameterIndex("diffuse"),
            uv = original->GetParameterIndex("diffuseUvTransform");
  // Scale 2 on both axes and an offset of 0.5. With no texture bound yet there is no sampler to
  // take it, hence S_FALSE; after the texture is set the same call succeeds.
  const Sampler::Components doubled = {2, 0, 0, 2, 0.5f, 0.5f};
  EXPECT_EQ(original->SetParameterValuesf(uv, doubled.data(), 6), S_FALSE);
  original->SetParameterTexture(diffuse, MakeTexture(1));

  const Held<QORGraphicMaterial> holder(factory.CreateGraphicMaterialWrapper(original.get())),
      clone(holder->Clone());
  // The private factory finds the material in the cloned wrapper, where the plain
  // VisMaterialFactory gives null for this model.
  const Held<VisMaterial> material(factory.GetVisMaterialFromWrapper(clone.get()));
  EXPECT_EQ(VisMaterialFactory().GetVisMaterialFromWrapper(clone.get()), nullptr);
  EXPECT_EQ(material->SetParameterValuesf(uv, doubled.data(), 6), S_OK);
  Sampler sampler;
  material->GetParameterSampler(diffuse, sampler);
  EXPECT_EQ(Sampler::GetComponents(sampler.GetTransform()), doubled);
  // The original still reads the identity, so the clone has its own sampler and not a shared one.
  Sampler::Components read;
  original->GetParameterValuesf(uv, read.data(), 6);
  EXPECT_EQ(read, Sampler::Identity);
}

// Also shows that every row of every table names parameters that exist.
TEST(VisMaterialModel, EachChangeGivesWhatAFullTranslationGives) {
  ReportCapture reports;
  for (const TypeDesc& desc : TypeDesc::supportedMaterialModelVersions) {
    const auto material = Create(desc.GetLabel());
    ASSERT_TRUE(material) << desc.GetLabel().ConvertToChar();
    const l_VisMaterialModel& letter = *material->GetMaterialModel()->GetLetter();
    // The elements differ from each other, so swapped or dropped components show up. With value 2
    // they are 2, 1.5, 0.25 and 1.
    const auto change = [&](int i, float value) { Set(*material, i, {value, 0.75f * value, 0.25f, 1}); };
    for (int i = 0; i < letter.GetNbParams(); ++i) change(i, 2);
    // Materials of the Visu family are drawn as they are, so the factory returns the material
    // itself. The inner loop below skips them, as there is nothing to translate.
    const VisMaterial* const kept = factory.GetPerformanceMaterial(*material, false);
    // The pointer isn't needed. Once the alternative exists it follows later changes too, so a
    // wrong parameter name in its tables would appear among the reports checked at the end.
    factory.GetPerformanceMaterial(*material, true);
    ASSERT_EQ(kept == material.get(), desc.GetFamily() == eVisu);
    // Covers values above 1, zero and small ones. The index shifts each value a little: with base
    // 1.25, parameter 64 gets 1.875. Textures set in the first round stay bound for the other two.
    for (const float base : {1.25f, 0.0f, 0.25f}) {
      for (int i = 0; i < letter.GetNbParams() && kept != material.get(); ++i) {
        change(i, base * (1 + i / 128.0f));
        if (letter.GetParam(i).IsTexturable()) material->SetParameterTexture(i, MakeTexture(i));
        const Held<VisMaterial> full(factory.CreateMaterial(kept->GetMaterialModel()));
        // AllParameters asks for a complete translation into the fresh material, whereas the kept
        // one has been updated step by step since its creation.
        letter.UpdatePerformanceMaterial(*material, *full, l_VisMaterialModel::AllParameters);
        ASSERT_EQ(Describe(*kept), Describe(*full))
            << letter.GetType().ConvertToChar() << " " << letter.GetParamName(i).ConvertToChar();
      }
    }
  }
  EXPECT_THAT(reports.Texts(), IsEmpty());
}

TEST(VisMaterialModel, ComputesWhatIsDrawn) {
  constexpr const char *Ior = "default_generic_brdf_ior", *Gloss = "default_slot_specular_glossiness",
                       *Specular = "default_slot_specular_color", *Diffuse = "default_slot_diffuse_color";
  // Index 1.5 gives a reflectance of (0.5 / 2.5) squared, or 0.04. Coloured glass halves it to
  // 0.02, and polished metal multiplies it by 0.5 and 0.8 to get 0.016. The flake density is 0.5 *
  // 0.4 = 0.2. Polished plastic switches from 0 to 1 between indices 1.19 and 1.2. Inputs that a
  // row doesn't name keep their defaults.
  const struct {
    const char* label;
    std::vector<std::pair<const char*, float>> inputs;
    const char* target;
    float drawn;  // the first element, with its modifier
  } cases[] = {
      {"MIA.ColoredGlass", {{"refr_ior", 1.5f}, {"reflectivity", 0.5f}}, "fresnelCoefficient", 0.02f},
      {"MIA.Diamond", {{"refr_ior", 2.42f}, {"refl_color", 1}}, "fresnelCoefficient", 2.42f},
      {"MIA.PolishedMetal",
       {{"diffuse", 0.5f}, {"reflectivity", 0.8f}, {"refr_ior", 1.5f}},
       "fresnelCoefficient",
       0.016f},
      {"MIP.CarPaint@17x", {{"spec_exp", 128}}, "glossiness", 66.22f * 0.004f},
      {"MIP.CarPaint", {{"spec_exp", 128}}, "glossiness", 128 * 0.004f},
      {"MIP.CarPaint", {{"reflection_base_weight", 0.5f}}, "coatingFresnelCoefficient", 1.2f},
      {"QBK.Basic@17x", {}, "glossiness", 0.7396517f},
      {"QBK.Basic@17x", {{Gloss, 0.05f}}, "glossiness", 0.0125791f},
      {"QBK.Basic", {{"default_slot_transparency", 0.02f}, {"default_vp_color", 0.5f}}, "diffuse", 0.5f},
      {"QBK.AnisotropicMetal", {{Diffuse, 1}, {Ior, 10}}, "diffuse", 0.4522915f},
      {"QBK.AnisotropicMetal", {{Diffuse, 1}, {Gloss, 0.96f}, {Specular, 0.9f}}, "diffuse", 0.9f},
      {"QBK.PolishedPlastic", {{Specular, 1}, {Ior, 1.19f}}, "glossiness", 0},
      {"QBK.PolishedPlastic", {{Specular, 1}, {Ior, 1.2f}}, "glossiness", 1},
      {"QBK.Complex", {{Diffuse, 1}, {"default_generic_brdf_specular_weight", 0.75f}}, "diffuse", 0.98f},
      {"QBK.Complex", {{Diffuse, 1}, {"default_generic_brdf_specular_weight", 2}}, "diffuse", 0.96f},
      {"QBK.CarPaint",
       {{"flake_density", 0.5f}, {"flake_flop_color_bias", 0.4f}},
       "pearlFlakesDensity",
       0.2f},
      {"QBK.Emissive", {}, "emissive", 1000}};
  for (const auto& c : cases) {
    const auto material = Create(c.label);
    for (const auto& [name, value] : c.inputs)
      Set(*material, material->GetParameterIndex(name), {value, value, value});
    const VisMaterial& drawn = *factory.GetPerformanceMaterial(*material, false);
    const int index = drawn.GetParameterIndex(c.target);
    // Targets are colours or single floats. Either way the modifier is applied before comparing,
    // because a translation may put factors there instead of into the value.
    const bool isColor = drawn.GetMaterialModel()->GetLetter()->GetParam(index).GetNumberOfElements() == 3;
    EXPECT_NEAR(isColor ? GetModifiedColor(drawn, index).x : GetModifiedFloat(drawn, index), c.drawn, 3e-5)
        << c.label << " " << c.target;
  }

  // This release remaps glossiness, so a texture needs new pixels: grey 128 becomes 66.
  const auto old = Create("QBK.Basic@17x");
  old->SetParameterTexture(old->GetParameterIndex(Gloss), MakeTexture(128));
  const VisMaterial& drawn = *factory.GetPerformanceMaterial(*old, false);
  const auto getGlossiness = [](const VisMaterial& of) {
    return GetDrawnTexture(of, of.GetParameterIndex("glossiness"));
  };
  const IVisTexturePtr remapped = getGlossiness(drawn);
  EXPECT_TRUE(remapped == MakeTexture(66));
  const auto other = Create("QBK.Complex@17x");
  // Takes the source back from the first material so that both bind the same object. The second
  // model must then receive the very texture already made for the first.
  IVisTexturePtr source;
  old->GetParameterTexture(old->GetParameterIndex(Gloss), source);
  other->SetParameterTexture(other->GetParameterIndex(Gloss), source);
  EXPECT_EQ(getGlossiness(*factory.GetPerformanceMaterial(*other, false)).Get(), remapped.Get());
  // The source is repainted in place and stays the same object, so the earlier result of 66 no
  // longer fits. White maps to white, hence 255.
  source->Update(Make(1, 1, RGB, {255, 255, 255}).Get(), 0, true, true);
  SetFloat(*other, other->GetParameterIndex(Gloss), 0.25f);
  EXPECT_TRUE(getGlossiness(*factory.GetPerformanceMaterial(*other, false)) == MakeTexture(255));
  // A block-compressed texture that exists on the GPU alone isn't remapped. The drawn material
  // gets the source itself.
  const IVisTexturePtr compressed =
      VisTextureFactory::CreateTextureGPUOnly(IVisTextureFormat::eBC7_UNORM, 4, 4, 0);
  old->SetParameterTexture(old->GetParameterIndex(Gloss), compressed);
  EXPECT_EQ(getGlossiness(drawn).Get(), compressed.Get());
  old->SetParameterPerformanceTexture(old->GetParameterIndex(Gloss), nullptr);
  old->SetParameterTexture(old->GetParameterIndex(Gloss), nullptr);
  EXPECT_EQ(getGlossiness(drawn), nullptr);

  const auto complex = Create("QBK.Complex");
  const VisMaterial& alternative = *factory.GetPerformanceMaterial(*complex, true);
  // The two inputs differ so that the result tells them apart: the distance follows the absorption
  // of 2, not the 3. The reference taken before the changes sees them.
  SetFloat(*complex, complex->GetParameterIndex("default_vp_absorption"), 2);
  SetFloat(*complex, complex->GetParameterIndex("default_vp_scattering_distance"), 3);
  EXPECT_EQ(GetFloat(alternative, alternative.GetParameterIndex("attenuationDistance")), 2);
  EXPECT_EQ(
      complex->GetMaterialModel()->GetLetter()->UpdatePerformanceMaterial(*complex, *Create("Visu.Basic"), 0),
      E_UNEXPECTED);
}

// Factors that depend on other parameters go into the modifier of the drawn parameter, so the base
// value stays free for the colour or a texture.
TEST(VisMaterialModel, FactorsGoIntoTheModifierAndOtherOutputsAreReachedToo) {
  const auto material = Create("MIA.Complex@21x");
  const auto at = [](const auto& of, const char* name) { return of->GetParameterIndex(name); };
  SetFloat(*material, at(material, "refr_ior"), 1.5f);
  SetFloat(*material, at(material, "reflectivity"), 0.5f);
  SetFloat(*material, at(material, "refl_gloss"), 0.75f);
  SetColor(*material, at(material, "refl_color"), {1, 0.5f, 0.25f});
  material->SetParameterMADModifier3f(at(material, "refl_color"), {2, 2, 2}, {0.1f, 0.1f, 0.1f});

  const VisMaterial* drawn[4];
  {
    // A jthread joins when it is destroyed, so the end of this block waits for the four calls
    // before the array is read. Each thread writes its own element, and they must agree on a
    // single performance material.
    std::vector<std::jthread> threads;
    for (auto& seen : drawn)
      threads.emplace_back([&] { seen = factory.GetPerformanceMaterial(*material, false); });
  }
  EXPECT_THAT(drawn, testing::Each(drawn[0]));
  EXPECT_EQ(drawn[0]->GetMaterialModel()->GetType(), "Visu.SpecularGlossiness@21x");
  // For green the multiplier is 2 * 0.5 * 0.04 = 0.04, made of the user's modifier, the
  // reflectivity and the reflectance of index 1.5. The addend of 0.1 passes through unscaled. With
  // gamma correction the colour 0.5 becomes 0.5 to the power of 1 / 2.2, about 0.72974.
  QORMathVectorf multiplier, addend;
  drawn[0]->GetParameterMADModifier3f(at(drawn[0], "fresnelCoefficient"), multiplier, addend);
  EXPECT_NEAR(multiplier.y, 0.04, 1e-6);
  EXPECT_EQ(addend.y, 0.1f);
  EXPECT_NEAR(GetColor(*drawn[0], at(drawn[0], "fresnelCoefficient")).y,
              IsGammaCorrectionAvailable() ? 0.72974 : 0.5, 1e-5);

  // The alternative model works with roughness, which is 1 minus the gloss: 0.75 gives 0.25. The
  // later change arrives without asking the factory again.
  const VisMaterial* const alternative = factory.GetPerformanceMaterial(*material, true);
  EXPECT_EQ(GetFloat(*alternative, at(alternative, "roughness")), 0.25f);
  SetFloat(*material, at(material, "refl_gloss"), 0.5f);
  EXPECT_EQ(GetFloat(*alternative, at(alternative, "roughness")), 0.5f);
}

// The wrapper answers from the material it currently holds and passes its notifications on.
// Swapping the material must also move the subscription.
TEST(VisMaterialHolder, FollowsItsMaterial) {
  const auto material = Create("MIA.Diffuse");
  const Held<QORGraphicMaterial> holder(factory.CreateGraphicMaterialWrapper(material.get()));
  Counter heard(holder.get());
  EXPECT_FALSE(holder->GetLetter().IsTransparent());
  SetFloat(*material, l_VisMaterialModel::eAlphaCoefficent, 0.9f);
  EXPECT_EQ(heard.Take(), 1);
  EXPECT_TRUE(holder->GetLetter().IsTransparent());
  SetInt(*material, l_VisMaterialModel::eIsAlphaTestEnabled, 1);
  EXPECT_TRUE(holder->IsAlphaTestEnabled());
  holder->SetMaterialPropertiesActivation(0);
  EXPECT_EQ(GetInt(*material, l_VisMaterialModel::eUseGASColor), 1);
  EXPECT_EQ(holder->GetMaterialPropertiesActivation(), 0);
  // A second wrapper of the same material reads the same activation, so this state lies in the
  // material and not in the wrapper.
  const Held<QORGraphicMaterial> further(factory.CreateGraphicMaterialWrapper(material.get()));
  EXPECT_EQ(further->GetMaterialPropertiesActivation(), 0);

  const auto other = Create("Visu.KVPBR@22x");
  EXPECT_EQ(factory.SetVisMaterialOnWrapper(holder.get(), other.get()), S_OK);
  EXPECT_EQ(factory.SetVisMaterialOnWrapper(holder.get(), other.get()), S_FALSE);
  // Drops whatever the swap itself sent. The change of the former material that follows must not
  // be heard.
  heard.Take();
  SetFloat(*material, l_VisMaterialModel::eAlphaCoefficent, 1);
  EXPECT_EQ(heard.Take(), 0);
  EXPECT_EQ(holder->GetCoefficient(QORTransparency), 0);
  // The coefficient includes the modifier: 0 * 1 + 0.5 gives 0.5, although the value itself was
  // not touched.
  other->SetParameterMADModifier1f(other->GetParameterIndex("transparency"), 1, 0.5f);
  EXPECT_EQ(holder->GetCoefficient(QORTransparency), 0.5f);
}

// Converts a legacy material in place inside its application, writes the result back into an empty
// legacy material and converts that again. Equal descriptions at the end show that the values
// survive the second trip.
TEST(VisMaterialPrivateFactory, ALegacyMaterialComesBackFromItsConversion) {
  const unsigned char texel[] = {10, 20, 30, 40};
  const Held<QORTexturePixelImage> image(new QORTexturePixelImage(1, 1, RGBA, texel));
  const Held<QORGraphicMaterial> legacy(new QORGraphicMaterial(
      image.get(), QORTextureDecal, QORTextureNearest, QORTextureLinearMipMapNearest, QORSphericalMapping,
      QORTextureMirror, QORTextureClampToBorder, nullptr, nullptr));
  legacy->SetColor(QORSpecularColor, 0.1f, 0.2f, 0.3f);
  legacy->SetCoefficient(QORReflectivity, 0.125f);
  legacy->SetPlanar(QORComposanteT, 1, 2, 3, 4);
  const Held<VisMaterialApplication> application(new VisMaterialApplication);
  application->SetGraphicMaterial(legacy.get());
  factory.ConvertMaterialApplication(application.get());
  const Held<VisMaterial> basic(
      VisMaterialFactory().GetVisMaterialFromWrapper(application->GetGraphicMaterial()));
  ASSERT_TRUE(basic);
  EXPECT_TRUE(basic->IsTransparent());

  const Held<QORGraphicMaterial> back(new QORGraphicMaterial);
  basic->GetMaterialModel()->GetLetter()->InitLegacyMaterial(basic.get(), back.get());
  EXPECT_EQ(back->GetCoefficient(QORReflectivity), 0.125f);
  EXPECT_EQ(back->GetTextureFunction(), QORTextureDecal);
  EXPECT_EQ(back->GetMappingFunction(), QORSphericalMapping);
  // The sampler covers filters and wrapping, which are set to unequal values above so that a
  // mix-up of directions or filters would be noticed.
  EXPECT_TRUE(VisMaterialHelper::GetLegacySampler(*back) == VisMaterialHelper::GetLegacySampler(*legacy));
  EXPECT_TRUE(back->GetTextureImage()->IsEqual(*image));
  const Held<VisMaterial> again(factory.ConvertGraphicMaterial(back.get()));
  EXPECT_EQ(Describe(*again), Describe(*basic));
}

// Several names may lead to one enumerator, but writing gives a single name. Reading
// FINITE_CYLINDRICAL thus comes back as CYLINDRICAL.
TEST(VisMaterialEnum, AliasesAreReadAndNeverWritten) {
  VisMaterialEnum::MappingOperator projection;
  VisMaterialEnum::UVSlot slot;
  QORUnicodeString name;
  VisMaterialEnum::Convert("FINITE_CYLINDRICAL", projection);
  VisMaterialEnum::Convert(projection, name);
  EXPECT_EQ(name, "CYLINDRICAL");
  VisMaterialEnum::Convert("Sticker", slot);
  EXPECT_EQ(slot, VisMaterialEnum::eUVSlot_Sticker);
  ReportCapture reports;
  // The count is one past the last slot, so it has no name and gives None with a report.
  // Lower-case sticker is reported as well, since the lookup heeds case.
  VisMaterialEnum::Convert(VisMaterialEnum::NB_UV_SLOTS, name);
  EXPECT_EQ(name, "None");
  VisMaterialEnum::Convert("sticker", slot);
  EXPECT_THAT(reports.Texts(), ElementsAre("iSlot < m_UVSlotNames.Size()", "loc > 0"));
}
