/*
 * Converts materials between releases of one model and checks both the verdict (lossless, lossy or
 * impossible) and the numbers that arrive. Material wraps one factory-made material and reaches
 * its parameters by name, so a test sets or binds on a source, converts, and reads the target's
 * values or texture bytes. ReportCapture has to exist before the conversion whose failed checks it
 * collects. The last test turns to the properties helper, whose return code tells whether a value
 * is the full answer.
 */
#include <cmath>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "geometry/QOR3x3Matrix.h"
#include "materialmodels/VisMaterialConversion.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialPrivateFactory.h"
#include "materials/VisMaterialPropertiesHelper.h"
#include "materials/VisMaterialValues.h"
#include "support/Held.h"
#include "support/ImageSupport.h"
#include "support/ReportCapture.h"
#include "textures/IVisTexture.h"
#include "textures/IVisTextureExporter.h"
#include "textures/VisTextureFactory.h"

using namespace VisMaterialConversion;
using namespace VisMaterialModelVersion;
using testing::ElementsAre;

namespace {

const VisMaterialPrivateFactory factory;

struct Material {
  explicit Material(Release release)
      : held(factory.CreateMaterial(factory.GetKVPBRModel_Versioned(release))) {}
  VisMaterial& operator*() const { return *held; }
  int At(const char* name) const { return held->GetParameterIndex(name); }

  void Set(const char* name, float value) const {
    VisMaterialValues::Set(*held, At(name), {value, value, value});
  }
  // Gives the first component, which is enough because Set writes the same number to all three.
  float Get(const char* name) const {
    float values[3];
    held->GetParameterValuesf(At(name), values, 3);
    return values[0];
  }
  void Bind(const char* name, const QORPixelImage* image) const {
    held->SetParameterTexture(At(name), VisTextureFactory::CreateTexture(image, true, true));
  }
  std::vector<int> GetBytes(const char* name) const {
    const Held<QORPixelImage> image(
        IVisTextureExporter::Export(VisMaterialValues::GetDrawnTexture(*held, At(name))));
    if (!image) return {};
    return {image->GetPixelsToRead(), image->GetPixelsToRead() + image->GetPixelsBufferToRead()->GetSize()};
  }

  Held<VisMaterial> held;
};

// An sRGB byte, scaled in linear light.
auto Scaled(int byte, double factor) {
  const double c = byte / 255.0, v = factor * (c < 0.04045 ? c / 12.92 : std::pow((c + 0.055) / 1.055, 2.4));
  const double exact = 255 * (v < 0.0031308 ? 12.92 * v : 1.055 * std::pow(v, 1 / 2.4) - 0.055);
  // The expected byte is cut, not rounded: 255 at factor 0.2 gives 123.55 and so 123. Trying 0.001
  // to either side allows for float error where the exact result lies next to a whole number.
  return testing::AnyOf(int(exact - 0.001), int(exact + 0.001));
}

}  // namespace

TEST(VisMaterialConversion, GoesOnlyForwardAndKnowsWhatItLoses) {
  const Material first(e19x), latest(e22x);
  EXPECT_EQ(IsConversionPossible(*latest, {eKVPBR, e21x}), eImpossible);
  EXPECT_EQ(IsConversionPossible(*first, {eBasic, e21x}), eImpossible);
  first.Set("emissionColor", 1), first.Set("emissionValue", 2);
  ReportCapture reports;
  EXPECT_EQ(VisMaterialConvert(*first, *latest), eLossless);
  EXPECT_EQ(latest.Get("emissionValue"), 2);
  first.Set("clearcoat", 1);
  EXPECT_EQ(IsConversionPossible(*first, {eKVPBR, e22x}), eLossy);

  // Baking combines albedo and sheen texel by texel, which can't be done once the sheen texture
  // has a transform of its own. The clearcoat still at 0 shows that a refused conversion leaves
  // the target untouched.
  first.Bind("albedo", Make(1, 1, L, {1}).Get()), first.Bind("sheen", Make(1, 1, L, {1}).Get());
  (*first).SetParameterSampler(first.At("sheen"),
                               VisMaterialPropertiesHelper::GetSamplerWithTransform(QOR3x3Matrix(
                                   QORMathVector2Df(2, 0), QORMathVector2Df(0, 2), QORMathPoint2Df())));
  EXPECT_EQ(VisMaterialConvert(*first, *latest), eImpossible);
  EXPECT_EQ(latest.Get("clearcoat"), 0);
  EXPECT_THAT(reports.Texts(), testing::IsEmpty());
}

TEST(VisMaterialConversion, SheenValuesPassThroughBothSteps) {
  const Material first(e19x), latest(e22x);
  first.Set("albedo", 1), first.Set("sheen", 0.5f);
  EXPECT_EQ(VisMaterialConvert(*first, *latest), eLossy);
  // Colours are scaled in linear light and stored as sRGB: 0.7354 is 1.055 * 0.5^(1/2.4) - 0.055,
  // the encoded form of 0.5. Roughness is 1 - 0.5 after the first step and its square root after
  // the second.
  EXPECT_NEAR(latest.Get("albedo"), 0.4236, 1e-4);
  EXPECT_NEAR(latest.Get("sheenColor"), 0.7354, 1e-4);
  EXPECT_NEAR(latest.Get("sheenRoughness"), std::sqrt(0.5), 1e-6);
}

TEST(VisMaterialConversion, TexturesAreBakedTexelByTexel) {
  const Material first(e19x), second(e21x), latest(e22x);
  first.Bind("albedo", Make(2, 1, RGBA, {200, 100, 5, 77, 255, 0, 128, 78}).Get());
  first.Bind("sheen", Make(1, 1, L, {51}).Get());
  ReportCapture reports;
  ASSERT_EQ(VisMaterialConvert(*first, *second), eLossy);
  // Sheen 51 is 0.2 of 255, leaving 0.8. Albedo is dimmed by 0.8 cubed, its alpha untouched;
  // sheenColor is the undimmed albedo without alpha; roughness is 0.8 * 255 = 204, the single
  // sheen texel serving both albedo texels.
  const double f = 0.8 * 0.8 * 0.8;
  EXPECT_THAT(second.GetBytes("albedo"), ElementsAre(Scaled(200, f), Scaled(100, f), Scaled(5, f), 77,
                                                     Scaled(255, f), 0, Scaled(128, f), 78));
  EXPECT_THAT(second.GetBytes("sheenColor"), ElementsAre(200, 100, 5, 255, 0, 128));
  EXPECT_THAT(second.GetBytes("sheenRoughness"), ElementsAre(204, 204));

  ASSERT_EQ(VisMaterialConvert(*second, *latest), eLossless);
  EXPECT_THAT(latest.GetBytes("sheenColor"), ElementsAre(Scaled(200, 0.2), Scaled(100, 0.2), Scaled(5, 0.2),
                                                         Scaled(255, 0.2), 0, Scaled(128, 0.2)));
  EXPECT_THAT(latest.GetBytes("sheenRoughness"), ElementsAre(228, 228));

  // Values outside 0 to 1 end as 0 and 255. 0.25 first becomes the byte 63, and sqrt(63 / 255) *
  // 255 is 126.75, cut to 126; the root of the float itself would give 127.
  float wild[] = {-3, 0.25f, 1.5f};
  second.Bind("sheenRoughness",
              Held<QORPixelImage>(new QORPixelImage(1, 1, RGB_f, wild, QORPixelsKeep)).get());
  VisMaterialConvert(*second, *latest);
  EXPECT_THAT(latest.GetBytes("sheenRoughness"), ElementsAre(0, 126, 255));
  EXPECT_THAT(reports.Texts(), testing::IsEmpty());

  first.Bind("albedo", Make(1, 1, LA, {1, 2}).Get());
  VisMaterialConvert(*first, *second);
  EXPECT_THAT(reports.Texts(), ElementsAre("newAlbedoGenerated", "LossyConversion(*source, oMaterial)"));
}

// Such textures lie in the slot of performance textures.
TEST(VisMaterialConversion, CompressedTexturesCantBeBaked) {
  const IVisTexturePtr compressed =
      VisTextureFactory::CreateTextureGPUOnly(IVisTextureFormat::eBC7_UNORM, 4, 4, 0);
  // A compressed texture passes when its texels need no change. From e21x, sheenColor is
  // multiplied by sheen, so a factor of 1 leaves it as it is and 0.5 doesn't. Roughness needs its
  // square root whatever the sheen, while albedo is carried over. From e19x, albedo must be
  // dimmed.
  const struct {
    Release from;
    const char* name;
    float sheen;
    Result result;
  } cases[] = {{e19x, "albedo", 1, eImpossible},
               {e21x, "sheenColor", 0.5f, eImpossible},
               {e21x, "sheenColor", 1, eLossless},
               {e21x, "sheenRoughness", 1, eImpossible},
               {e21x, "albedo", 0.5f, eLossless}};
  for (const auto& c : cases) {
    const Material source(c.from), latest(e22x);
    source.Set("sheen", c.sheen);
    (*source).SetParameterTexture(source.At(c.name), compressed);
    EXPECT_EQ(VisMaterialConvert(*source, *latest), c.result) << c.name;
  }
}

TEST(VisMaterialPropertiesHelper, TellsWhatTheValuesSayAndWhatTheyDont) {
  VisMaterialPropertiesHelper helper;
  Held<QORGraphicMaterial> legacy(new QORGraphicMaterial);
  float value = 9, g, b;
  ASSERT_EQ(helper.SetMaterial(legacy.get()), S_OK);
  EXPECT_EQ(helper.GetTransparency(value), E_FAIL);
  legacy->SetMaterialPropertiesActivation(1);
  EXPECT_EQ(helper.SetTransparency(0.5f), S_OK);
  EXPECT_EQ(legacy->GetCoefficient(QORTransparency), 0.5f);
  EXPECT_EQ(helper.GetAlphaCoefficient(value), E_NOTIMPL);
  // Once the test lets go of the material, the helper fails instead of answering from it.
  legacy.reset();
  EXPECT_EQ(helper.GetColor(value, g, b), E_FAIL);

  const Material material(e22x);
  const Held<QORGraphicMaterial> holder(factory.CreateGraphicMaterialWrapper(&*material));
  ASSERT_EQ(helper.SetMaterial(holder.get()), S_OK);
  EXPECT_EQ(helper.SetColor(0.25f, 0, 0), S_OK);
  EXPECT_EQ(material.Get("albedo"), 0.25f);
  // With a texture bound, the value is only part of the colour, hence S_FALSE. The compressed
  // texture below must count too, though it lies in another slot.
  material.Bind("albedo", Make(1, 1, L, {1}).Get());
  EXPECT_EQ(helper.GetColor(value, g, b), S_FALSE);
  material.Bind("albedo", nullptr);
  EXPECT_EQ(helper.GetColor(value, g, b), S_OK);
  (*material).SetParameterTexture(
      material.At("albedo"), VisTextureFactory::CreateTextureGPUOnly(IVisTextureFormat::eBC7_UNORM, 4, 4, 0));
  EXPECT_EQ(helper.GetColor(value, g, b), S_FALSE);
  material.Set("cutoutOpacity", 0.5f);
  bool answer = false;
  EXPECT_EQ(helper.IsTransparent(answer), S_FALSE);
  EXPECT_TRUE(answer);

  // Changes the material inside the wrapper without calling SetMaterial again: the helper must
  // look at what the wrapper holds now.
  factory.SetVisMaterialOnWrapper(
      holder.get(),
      Held<VisMaterial>(factory.CreateMaterial(factory.GetMaterialModel("MDL.Generic@21x"))).get());
  EXPECT_EQ(helper.GetColor(value, g, b), E_NOTIMPL);
}
