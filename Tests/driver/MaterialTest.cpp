// Physically based materials, light maps, decals and effects in the frames of the software driver.

#include <cmath>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sstream>

#include "System/QORGetEntryPoint.h"
#include "System/QORHolder.h"
#include "builders/VisSolids.h"
#include "filters/QORVisRepViewModeFilter.h"
#include "materialmodels/QORIPhysicalMaterial.h"
#include "materialmodels/VisTexels.h"
#include "materials/QORDecalProjector.h"
#include "materials/QORGroupOfFacesWithMaterials.h"
#include "materials/QORMaterialApplication.h"
#include "materials/QORPhysicalMaterialHolder.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialMapping.h"
#include "materials/VisMaterialPrivateFactory.h"
#include "materials/VisMaterialPropertiesHelper.h"
#include "primitives/QOR3DFaceGP.h"
#include "raster/SoftHeadlight.h"
#include "reps/QOR3DFilterBagRep.h"
#include "support/Held.h"
#include "support/OwnProcess.h"
#include "support/ReportCapture.h"
#include "support/Roads.h"
#include "support/SavedBytes.h"
#include "support/Stage.h"
#include "support/TemporaryDirectory.h"
#include "surfacic/QORSurfacicRep.h"
#include "surfacic/QORVizSurfacicRepProxy.h"
#include "textures/IVisTexture.h"
#include "textures/QORTexturePixelImage.h"
#include "textures/VisTextureFactory.h"

namespace {

using Material = QORHolder<VisMaterial>;
using Colors = std::vector<uint32_t>;
using Sampler = VisMaterialTextureSampler;

// Colours are written as 0xRRGGBBAA, red in the top byte and alpha in the lowest, both for texels
// and for the pixels read back from a stage.
constexpr uint32_t Red = 0xFF0000FF, Green = 0x00FF00FF, Blue = 0x0000FFFF, White = 0xFFFFFFFF,
                   Black = 0x000000FF;
// Half is half a unit in pixels. From the centre of a tile two units wide it leads to the middle
// of a quarter, well away from the borders between texels.
constexpr int CenterX = Stage::Width / 2, CenterY = Stage::Height / 2, Half = Stage::PixelsPerUnit / 2;

const VisMaterialPrivateFactory factory;

// Of 2 by 2 texels.
QORHolder<QORTexturePixelImage> MakeImage(const Colors& colors) {
  // The image wants its bytes in the order red, green, blue, alpha, while a little-endian machine
  // stores the lowest byte first. Blue, 0x0000FFFF, is swapped to 0xFFFF0000 and so lies in memory
  // as 00 00 FF FF.
  std::vector<uint32_t> bytes;
  for (const uint32_t color : colors) bytes.push_back(__builtin_bswap32(color));
  // Two by two texels of four bytes make 16 bytes, so callers have to pass four colours.
  return QORHolder<QORTexturePixelImage>(
      new QORTexturePixelImage(2, 2, RGBA, reinterpret_cast<const unsigned char*>(bytes.data())));
}

IVisTexturePtr MakeTexture(const Colors& colors) {
  return VisTextureFactory::CreateTexture(MakeImage(colors).get(), true, true);
}

void Set(const Material& material, const char* name, std::vector<float> values) {
  // The number of values goes along with them, so it has to suit the parameter: three for an
  // albedo, one for a coefficient.
  material->SetParameterValuesf(material->GetParameterIndex(name), values.data(), values.size());
}

void SetInt(const Material& material, const char* name, int value) {
  material->SetParameterValue1i(material->GetParameterIndex(name), value);
}

void SetTexture(const Material& material, const char* name, const IVisTexturePtr& texture,
                Sampler sampler = {}) {
  // Nearest filtering overrides whatever the caller asked for, so that a pixel shows one texel
  // unmixed and can be compared exactly. The sampler is a copy, and the caller's own keeps its
  // filters.
  sampler.minFilter = sampler.magFilter = Sampler::eNearest;
  material->SetParameterTexture(material->GetParameterIndex(name), texture);
  material->SetParameterSampler(material->GetParameterIndex(name), sampler);
}

// Facing the light it has the colour of its albedo.
Material MakeMatt(std::vector<float> albedo = {1, 1, 1}) {
  // Without the specular part no highlight is added to the albedo, which lets tests expect exact
  // colours.
  Material material(factory.CreateMaterial(factory.GetKVPBRModel_Latest()));
  Set(material, "albedo", albedo);
  Set(material, "specular", {0});
  return material;
}

QORMaterialApplication Apply(const Material& material, uint32_t layer = 5) {
  // The holder keeps the wrapper alive until the application has been built from it. Of two layers
  // the lower number lies on top, so the default of 5 leaves room for others above and below.
  return {QORHolder<QORGraphicMaterial>(factory.CreateGraphicMaterialWrapper(material.get())).get(), 1,
          layer};
}

// A square over the middle of the stage, whose normal may lean to the right.
struct Tile : Stage {
  // The points are moved left by the shift and the bag moves them back, so the tile stays in the
  // middle of the stage while the frame of its rep lies elsewhere. Leaning changes the normal
  // alone and leaves the outline as it is, so the same pixels can be read at any lean.
  explicit Tile(const std::vector<QORMaterialApplication>& applications, float lean = 0, float shift = 0) {
    const float points[] = {-1 - shift, -1, 0, 1 - shift, -1, 0, 1 - shift, 1, 0, -1 - shift, 1, 0};
    const float normal[] = {std::sin(lean), 0, std::cos(lean)}, coordinates[] = {0, 0, 1, 0, 1, 1, 0, 1};
    // The face itself is magenta, a colour that tells apart what comes from the part and what
    // comes from a material.
    QOR3DRep* const rep = MakeRep(MakeFlatFace(points, normal, coordinates), FaceLook(0xFF00FFFF));
    for (const QORMaterialApplication& application : applications) rep->AddMaterialApplication(application);
    Add(MakeBag(QOR4x4Matrix(QORMathVectorf(shift, 0, 0)), rep));
    GetSupport().SetViewMode(QORViewMaterials, 1);
  }
  // A new frame is drawn on each call, so a change made between two calls has to show in the
  // second.
  uint32_t DrawCenter() { return Draw(), At(CenterX, CenterY); }
  // In the order of texels.
  Colors DrawQuarters() {
    Draw();
    // Rows of pixels run downwards but texture coordinates upwards, so the first texel is found
    // below the centre. The order is bottom left, bottom right, top left, top right.
    return {At(CenterX - Half, CenterY + Half), At(CenterX + Half, CenterY + Half),
            At(CenterX - Half, CenterY - Half), At(CenterX + Half, CenterY - Half)};
  }
};

// Red stands for all three channels here, as the faces measured with it are white or grey.
float GetRed(uint32_t color) {
  return static_cast<float>(color >> 24);
}

// Half of the light is ambient.
float GetMatt(float lean) {
  // The sum is linear light and is encoded as sRGB at the end, as the frame is. A brightness of 1
  // gives 255, and a brightness of 0 still gives about 188, since half of the light remains.
  const float brightness =
      SoftHeadlight::GetBrightness(SoftLanes::Floats{std::sin(lean), 0, std::cos(lean), 0});
  return 255 * linear_to_gamma_sRGB(0.5f + 0.5f * brightness);
}

TEST(PhysicalShading, MattIsAsBrightAsPlainFacesAndEmissionNeedsNoLight) {
  // The leans go up to 1.4 radians, about 80 degrees, where little but the ambient half is left. A
  // tolerance of 0.6 allows for rounding to whole steps of a channel.
  for (const float lean : {0.0f, 0.5f, 1.0f, 1.4f})
    EXPECT_NEAR(GetRed(Tile({Apply(MakeMatt())}, lean).DrawCenter()), GetMatt(lean), 0.6f) << lean;

  const Material lamp = MakeMatt();
  Set(lamp, "emissionColor", {0.2f, 0.4f, 0.8f});
  Set(lamp, "emissionValue", {1});
  const QORMaterialApplication dark = Apply(lamp);
  // A black light map takes away all light that falls on the tile, ambient light included, so what
  // remains is the emission.
  dark.GetVisuImpl()->SetLightMapTexture(MakeTexture(Colors(4, Black)));
  dark.GetVisuImpl()->SetLightMapMode(VisMaterialEnum::eLightMapModeOn);
  // The emission is shown without sRGB encoding: 0.2, 0.4 and 0.8 of 255 are 51, 102 and 204, or
  // 0x33, 0x66 and 0xCC.
  EXPECT_EQ(Tile({dark}).DrawCenter(), 0x3366CCFFu);
}

TEST(PhysicalShading, GlossyFacesShowTheirColorFaceOn) {
  const Material plastic(factory.CreateMaterial(factory.GetKVPBRModel_Latest()));  // the smoothest
  Set(plastic, "albedo", {1, 0, 0});
  // The shift binds more tightly than the mask, so this reads the green channel. A red albedo
  // gives no green, so any green found is reflected light, which must not wash out the colour.
  EXPECT_LT(Tile({Apply(plastic)}).DrawCenter() >> 16 & 0xFF, 80u);
}

TEST(PhysicalShading, BrassStaysBrassInTheStudio) {
  const Material brass = MakeMatt({0.91f, 0.78f, 0.42f});
  Set(brass, "metallic", {1});
  Set(brass, "roughness", {0.3f});
  Tile tile({Apply(brass)});
  tile.GetSupport().SetInfiniteEnvironment("Studio");
  QOR3DViewpoint& viewpoint = tile.GetViewpoint();
  viewpoint.SetMain3DViewpoint(1);
  // One view is straight on, the other oblique at about 55 degrees to the normal. The up direction
  // has to be perpendicular to the sight: for the second pair the products are 1 + 1 - 2 = 0.
  for (const auto& [sight, up] :
       {std::pair<QORMathDirectionf, QORMathDirectionf>{{0, 0, -1}, {0, 1, 0}}, {{-1, 1, -1}, {-1, 1, 2}}}) {
    viewpoint.Set(QORMathPoint(), sight, up);
    // This is the blue channel, the weakest one of brass. An albedo of 0.42 is about 107 of 255,
    // and reflections that lost the tint of the metal would lift it towards white.
    EXPECT_LT(tile.DrawCenter() >> 8 & 0xFF, 128u);
  }
}

TEST(PhysicalShading, NormalMapsTurnTheSurface) {
  const Material material = MakeMatt();
  // Leaning 45 degrees to the right and to the left, on a face that leans as much to the right.
  SetTexture(material, "normal", MakeTexture({0xDA80DAFF, 0x2580DAFF, 0x8080FFFF, 0x8080FFFF}));
  // A channel c means 2c / 255 - 1, so 0xDA, or 218, is 0.71 and 0x25, or 37, is -0.71. Added to
  // the lean of the face, 45 degrees, the texels give 90, 0 and, for the flat one, 45 degrees. The
  // tolerance of 2 covers the coarse steps of a normal stored in bytes.
  const Colors colors = Tile({Apply(material)}, M_PI / 4).DrawQuarters();
  EXPECT_NEAR(GetRed(colors[0]), GetMatt(M_PI / 2), 2);
  EXPECT_NEAR(GetRed(colors[1]), GetMatt(0), 2);
  EXPECT_NEAR(GetRed(colors[2]), GetMatt(M_PI / 4), 2);
}

TEST(PhysicalShading, ChangesShowInTheNextFrameAndInTheRightList) {
  const Material material = MakeMatt({1, 0, 0});
  Tile tile({Apply(material)});
  // The blue square lies behind the tile and shows how much of the tile is clear.
  tile.Add(MakeSquare(0, 0, -1, 2, Blue));
  EXPECT_EQ(tile.DrawCenter(), Red);
  SetInt(material, "UseGASColor", 1);
  // The material now takes the colour of the part, which is magenta, in place of its own albedo.
  EXPECT_EQ(tile.DrawCenter(), 0xFF00FFFFu);
  SetInt(material, "UseGASColor", 0);
  Set(material, "AlphaCoefficient", {0.5f});
  // Half of the red covers half of the blue behind it. The tile was opaque in the frame before, so
  // it has to move among the transparent parts without being added to the stage again.
  EXPECT_EQ(tile.DrawCenter(), 0x80007EFFu);
  Set(material, "AlphaCoefficient", {1});
  // With a white albedo, anything left of the tile would add red and green to the blue, so an
  // exact blue proves that it is wholly clear.
  Set(material, "albedo", {1, 1, 1});
  Set(material, "transparency", {1});
  EXPECT_EQ(tile.DrawCenter(), Blue);
  Set(material, "transparency", {0});

  const IVisTexturePtr texture = MakeTexture({Red, Green, Black, White});
  SetTexture(material, "albedo", texture);
  EXPECT_EQ(tile.DrawQuarters(), Colors({Red, Green, Black, White}));
  // The texture object stays the same and just its texels change, so the material is not told. The
  // next frame has to notice it by the texture.
  texture->Update(MakeImage({Green, Red, White, Black}).get(), 0, false, false);
  EXPECT_EQ(tile.DrawQuarters(), Colors({Green, Red, White, Black}));

  // Half a turn to the left, where the wrapping decides.
  VisMaterialTextureSamplerWithTransform moved{Sampler()};
  // The middle of the first quarter has u = 0.25, which the shift of -0.5 moves to -0.25, outside
  // the texture. Repeating makes that 0.75, the second texel, now red. Mirroring makes it 0.25,
  // the first texel, green. Clamping to the border gives the yellow border colour.
  moved.SetTransform(Sampler::Components{1, 0, 0, 1, -0.5f, 0});
  moved.borderColor = {1, 1, 0, 1};
  for (const auto& [wrapping, color] : {std::pair(Sampler::eRepeat, Red),
                                        {Sampler::eMirrorOnce, Green},
                                        {Sampler::eClampToBorder, 0xFFFF00FF}}) {
    moved.wrapU = wrapping;
    SetTexture(material, "albedo", texture, moved);
    EXPECT_EQ(tile.DrawQuarters()[0], color) << wrapping;
  }

  // Without its albedo texture the tile is plain white again, so white means kept and blue means
  // cut out.
  SetTexture(material, "albedo", nullptr);
  // The two greys lie on either side of one half: 0x70 is about 0.44 and is cut out, 0x90 is about
  // 0.56 and stays. A texel is either kept whole or dropped, never blended.
  SetTexture(material, "cutoutOpacity", MakeTexture({White, 0x707070FF, 0x909090FF, Black}));
  SetInt(material, "IsAlphaTestEnabled", 1);
  EXPECT_EQ(tile.DrawQuarters(), Colors({White, Blue, White, Blue}));
}

// Whether a part was made clear itself or by its bag: only a material that shows its colour leaves that to
// it.
TEST(PhysicalShading, MaterialsWithAColorAloneDecideHowClearPartsAre) {
  // Material and part are both red, so the results differ in coverage alone. If the material
  // decides, half of the red remains. If it shows the colour of the part, the alpha of the part
  // counts too: 0.5 times 128 / 255 is about a quarter, 0x3F of red over 0xBF of blue.
  for (const auto& [usesColorOfPart, wanted] : {std::pair(0, 0x80007EFFu), {1, 0x3F00BFFFu}})
    for (const bool isImposed : {false, true}) {
      const Material glass = MakeMatt({1, 0, 0});
      Set(glass, "AlphaCoefficient", {0.5f});
      SetInt(glass, "UseGASColor", usesColorOfPart);
      QOR3DRep* const part = MakeSquare(0, 0, 0, 2, Red);
      part->AddMaterialApplication(Apply(glass));
      QOR3DBagRep* const bag = MakeBag(QOR4x4Matrix(), part);
      // The same settings go either to the part or to the bag around it. In the second case the
      // part receives the alpha by inheritance, and the picture has to be the same.
      QOR3DRep& clear = isImposed ? *bag : *part;
      clear.SetColorRGBA(255, 0, 0, 128);
      clear.SetTransparentMode(1);
      clear.SetInheritanceMode(QORInheritAlpha);
      Stage stage;
      stage.Add(bag);
      stage.Add(MakeSquare(0, 0, -1, 2, Blue));
      stage.GetSupport().SetViewMode(QORViewMaterials, 1);
      stage.Draw();
      EXPECT_EQ(stage.At(CenterX, CenterY), wanted) << usesColorOfPart << isImposed;
    }
}

TEST(PhysicalShading, ApplicationsProjectAndMaterialsHideBackFaces) {
  const Material material = MakeMatt();
  SetTexture(material, "albedo", MakeTexture({Red, Green, Blue, White}));
  const QORMaterialApplication application = Apply(material);
  VisMappingOperatorInfo planar;
  planar.m_ImplicitMOP = VisMaterialEnum::eMappingPlanar;
  // Halving the positions maps the tile, from -1 to 1, to coordinates from -0.5 to 0.5, which then
  // repeat. The bottom left quarter, at -0.5 in both directions, gets -0.25, that is 0.75, and
  // shows the last texel, white. By the coordinates of the face it would show the first, red.
  planar.m_UVTransform.SetComponents(QORMathVector2Df(0.5f, 0), QORMathVector2Df(0, 0.5f), QORMathPoint2Df());
  VisMaterialApplication& impl = *application.GetVisuImpl();
  // Adding the mapping yields the index that the slot needs. The albedo is then told to read that
  // slot, as otherwise it would go on using the coordinates of the face.
  impl.SetMappingOnUVSlot(VisMaterialEnum::eUVSlot_Custom1, impl.AddMapping(planar, -1));
  impl.SetParameterUVSlot(material->GetParameterIndex("albedo"), VisMaterialEnum::eUVSlot_Custom1);
  Tile tile({application});
  EXPECT_EQ(tile.DrawQuarters(), Colors({White, Blue, Green, Red}));
  // The bag wears the same material in the same layer but without the mapping. Telling the two
  // apart by the material alone would lose the projection.
  tile.GetViewpoint().GetBag()->AddMaterialApplication({application.GetGraphicMaterial(), 1, 5});
  EXPECT_EQ(tile.DrawQuarters(), Colors({White, Blue, Green, Red}))
      << "below the same material, which lies as it is";

  // From here the viewpoint looks at the tile from behind.
  tile.GetViewpoint().SetOrigin(QORMathPointf(0, 0, -10));
  tile.GetViewpoint().SetSightDirection(QORMathDirectionf(0, 0, 1));
  SetInt(material, "BackFaceCullingForced", 2);
  // Black is the empty background, so any other colour means that the back face was drawn.
  EXPECT_NE(tile.DrawCenter(), Black);
  SetInt(material, "BackFaceCullingForced", 1);
  EXPECT_EQ(tile.DrawCenter(), Black);
}

// Also where the face beside them is steep, and its triangles are narrower than a pixel.
TEST(PhysicalShading, EdgesAreAsWholeAsOnOtherFaces) {
  for (const float turn : {0.4f, 0.8f, 1.2f}) {
    Stage stage(QORProjectionPerspective);
    QOR3DRep* const tube = CreateVis3DTube({0, 0, -1}, {0, 0, 2}, 1, 0.7, 1e-4);
    stage.Add(MakeBag(QOR4x4Matrix(QORMathVectorf(turn, 0, 0), QORMathPointf(0, 0, 0)), tube));
    const auto getEdges = [&stage] {
      stage.Draw();
      // Black pixels are background or gaps between faces. A single pixel lost at an edge changes
      // the count, while the colours of the faces, which do differ, play no part.
      return std::ranges::count(stage.GetPixels(), Black);
    };
    // The plain count has to be taken before the material is added and its view mode is set. The
    // same tube and stage serve both counts, so the triangles are the same.
    const auto plain = getEdges();
    tube->AddMaterialApplication(Apply(MakeMatt()));
    stage.GetSupport().SetViewMode(QORViewMaterials, 1);
    EXPECT_EQ(getEdges(), plain) << turn;
  }
}

TEST(PhysicalShading, ConversionsLookLikeTheirOriginals) {
  const auto compare = [](QORGraphicMaterial& original) {
    // The tiles lean so that lighting takes part in the comparison. Face on, a difference in
    // shading could stay hidden.
    Tile before({QORMaterialApplication(&original, 1, 0)}, 0.4f);
    Tile after({Apply(Material(factory.ConvertGraphicMaterial(&original)))}, 0.4f);
    const Colors colors = before.DrawQuarters();
    after.Draw();
    // Two empty frames would be equal as well. Two different texels prove that the texture was
    // drawn at all.
    EXPECT_NE(colors[0], colors[1]);
    EXPECT_TRUE(before.GetPixels() == after.GetPixels());
  };
  // The third texel is half clear, so the handling of alpha is compared too.
  const auto image = MakeImage({Red, 0x40C080FF, 0x2040FF80, White});
  const QORHolder<QORGraphicMaterial> legacy(new QORGraphicMaterial);
  legacy->SetMaterialPropertiesActivation(1);
  legacy->SetCoefficient(QORShininess, 0.2f);
  legacy->SetTextureImage(image.get());
  // Modulating multiplies the texture with the lit colour and replacing puts it in its place, so
  // the conversion has to carry the function over.
  for (const QORTextureFunction function : {QORTextureModulate, QORTextureReplace}) {
    legacy->SetTextureFunction(function);
    compare(*legacy);
  }

  const QORHolder<QORPhysicalMaterialHolder> holder(new QORPhysicalMaterialHolder);
  QORIPhysicalMaterial* const physical = holder->GetMaterial();
  ASSERT_TRUE(physical);
  const QORHolder<QORPixelImage> plain(new QORPixelImage(*image));
  physical->SetParameter(KLT::ParameterFloat3::eDiffuse, plain.get());
  physical->SetParameterMode(KLT::ParameterFloat3::eDiffuse, KLT::ParameterMode::eTexture);
  physical->SetParameter(KLT::ParameterFloat::eOpacity, 1.0f);
  physical->SetParameter(KLT::ParameterFloat::eGlossiness, 0.3f);
  compare(*holder);
  // Byte 1 is the green of the first texel, which turns from 0xFF0000FF to 0xFFC800FF. The second
  // comparison fails if the conversion hands out pixels remembered from the first.
  plain->GetPixelsToModify()[1] = 200;
  compare(*holder);
}

TEST(PhysicalShading, ShowsWhatTheHelperSetsOnAPhysicalMaterial) {
  const QORHolder<QORPhysicalMaterialHolder> holder(new QORPhysicalMaterialHolder);
  holder->SetMaterialPropertiesActivation(1);
  holder->GetMaterial()->SetParameter(KLT::ParameterFloat::eOpacity, 1.0f);
  // Without any reflection the colour set below comes out exactly.
  holder->GetMaterial()->SetParameter(KLT::ParameterFloat3::eFresnelCoefficient, KLT::Float3{0, 0, 0});
  VisMaterialPropertiesHelper helper;
  ASSERT_EQ(helper.SetMaterial(holder.get()), S_OK);
  // The tile is made before the helper changes anything, so the changes have to reach a material
  // that is already applied.
  Tile tile({QORMaterialApplication(holder.get(), 1, 0)});
  tile.Add(MakeSquare(0, 0, -1, 2, Blue));
  EXPECT_EQ(helper.SetColor(0, 1, 0), S_OK);
  EXPECT_EQ(tile.DrawCenter(), Green);
  EXPECT_EQ(helper.SetAlphaCoefficient(0), S_OK);
  EXPECT_EQ(tile.DrawCenter(), Blue);
}

TEST(LightMaps, MultiplyTheLightWhileTheyAreOn) {
  const QORHolder<QORGraphicMaterial> attributes(new QORGraphicMaterial);
  for (const auto& application :
       {Apply(MakeMatt({1, 0, 1})), QORMaterialApplication(attributes.get(), 1, 0)}) {
    // The map has an alpha of zero, which must not make the tile clear.
    application.GetVisuImpl()->SetLightMapTexture(MakeTexture(Colors(4, 0x80FF4000)));
    EXPECT_EQ(Tile({application}).DrawCenter(), 0xFF00FFFFu);
    application.GetVisuImpl()->SetLightMapMode(VisMaterialEnum::eLightMapModeOn);
    // Channel by channel, magenta times the map is 0x80, 0 and 0x40. In the first case the magenta
    // comes from the albedo, in the second from the part, as the material there sets no colour.
    EXPECT_EQ(Tile({application}).DrawCenter(), 0x800040FFu);
  }
}

TEST(LightMaps, StayWhereAnotherMaterialCoversTheirOwn) {
  const QORMaterialApplication lit = Apply(MakeMatt({0, 1, 0}));
  lit.GetVisuImpl()->SetLightMapTexture(MakeTexture(Colors(4, 0x80FF4000)));
  lit.GetVisuImpl()->SetLightMapMode(VisMaterialEnum::eLightMapModeOn);
  QORMaterialApplication covering = Apply(MakeMatt(), 1);
  // The white material in layer 1 hides the green one in layer 5, yet the light map of the hidden
  // one still applies: white times the map is the map itself.
  EXPECT_EQ(Tile({lit, covering}).DrawCenter(), 0x80FF40FFu);
  covering.SetMaterialInheritance(0);
  // Magenta times the map is 0x800040FF. The green material would have given pure green and the
  // white one the colours of the map, so neither supplies the colour here.
  EXPECT_EQ(Tile({lit, covering}).DrawCenter(), 0x800040FFu) << "the part has its own colour";
}

TEST(PhysicalShading, MaterialsOfABagHoldAgainBehindAFilterOfViewModes) {
  Stage stage;
  for (const int mode : {QORViewMaterials, QORViewRepModes}) stage.GetSupport().SetViewMode(mode, 1);
  QOR3DFilterBagRep* const filtered = QOR3DFilterBagRep::CreateRep();
  filtered->AddFilter(QORHolder<QORVisFilter>(QORVisRepViewModeFilter::Create(QORViewFaces)).get());
  // This child lies left of the pixel that is read. It is there so that the filter has something
  // to draw before the square beside it.
  filtered->AddChild(*MakeSquare(-1.5f, 0, 0, 0.2f, Blue));
  QOR3DBagRep* const bag = MakeBag({}, filtered);
  // Coming after the filtered child, this square shows whether the material of the bag is in force
  // again. If it were not, the square would be blue.
  bag->AddChild(*MakeSquare(0, 0, 0, 1, Blue));
  bag->AddMaterialApplication(Apply(MakeMatt()));
  stage.Add(bag);
  stage.Draw();
  EXPECT_EQ(stage.At(CenterX, CenterY), White);
}

TEST(Decals, LieInTheirBoxesByLayerInTheFrameOfTheirRep) {
  constexpr float Shift = 3;
  const auto project = [](QORMaterialApplication application, float x, float y) {
    const QORHolder<QORDecalProjector> projector(new QORDecalProjector);
    // The matrix is in the frame of the rep, where the middle of the tile is at -Shift. The bag
    // adds Shift again, so the box, one unit wide, ends up around x and y on the stage.
    projector->SetMatrix(QOR4x4Matrix(QORMathVectorf(x - Shift, y, 0)));
    application.GetVisuImpl()->SetDecalProjector(projector.get(), true, true);
    return application;
  };
  const QORHolder<QORGraphicMaterial> legacy(new QORGraphicMaterial);
  // The third texel, at the top left of the decal, is wholly clear and makes the hole.
  legacy->SetTextureImage(MakeImage({Red, Red, 0, Red}).get());
  legacy->SetTextureFilter(QORTextureNearest, QORTextureNearest);
  // The white material is in layer 5. The green decal in layer 2 and the textured one in layer 1
  // lie above it, the blue one in layer 9 below. The order in the list differs from that of the
  // layers, so the layers have to decide.
  Tile tile(
      {Apply(MakeMatt()), project(Apply(MakeMatt({0, 1, 0}), 2), 0, 0),
       project({legacy.get(), 1, 1}, 0.5f, -0.25f), project(Apply(MakeMatt({0, 0, 1}), 9), -0.5f, 0.5f)},
      0, Shift);
  tile.Draw();
  const auto at = [&](float x, float y) {
    return tile.At(CenterX + x * Stage::PixelsPerUnit, CenterY - y * Stage::PixelsPerUnit);
  };
  EXPECT_EQ(at(-0.3f, 0), Green);
  EXPECT_EQ(at(0.25f, -0.4f), Red) << "the lower layer lies above";
  // The textured decal reaches from 0 to 1 and from -0.75 to 0.25. This point has the coordinates
  // 0.25 and 0.75 in it, which is the clear texel, so the green decal below shows.
  EXPECT_EQ(at(0.25f, 0), Green) << "and has a hole";
  EXPECT_EQ(at(0.75f, 0), Red);
  EXPECT_EQ(at(-0.75f, 0.75f), White) << "the material hides higher layers";
}

TEST(Decals, CoverFacesInTheSidesOfTheirBoxes) {
  constexpr float Size = 0.7f;
  for (const float height : {0.3f, 0.7f, 1.1f}) {
    const QORHolder<QORDecalProjector> projector(new QORDecalProjector);
    // The last row moves the box so that its upper side is at the height of the face: for 0.3 the
    // centre is at -0.05, and half of 0.7 above that is 0.3 again. The edges of the square also
    // lie in sides of the box, so rounding must not push any pixel out.
    const double placement[] = {Size, 0, 0, 0, 0, Size, 0, 0, 0, 0, Size, 0, 0, 0, height - Size / 2, 1};
    projector->SetMatrix(QOR4x4Matrix(placement));
    QORMaterialApplication sticker = Apply(MakeMatt({1, 0, 0}), 0);
    sticker.GetVisuImpl()->SetDecalProjector(projector.get(), true, true);
    Stage stage;
    stage.GetSupport().SetViewMode(QORViewMaterials, 1);
    QOR3DRep* const top = MakeSquare(0, 0, height, Size / 2, Blue);
    top->AddMaterialApplication(sticker);
    stage.Add(top);
    stage.Draw();
    // One blue pixel would be a place where the decal missed the face.
    EXPECT_EQ(std::ranges::count(stage.GetPixels(), Blue), 0) << height;
  }
}

TEST(Decals, AreHiddenByMaterialsAboveThemWhateverElseIsShown) {
  const auto project = [](float albedo, uint32_t layer) {
    QORMaterialApplication application = Apply(MakeMatt({albedo, 0, 0}), layer);
    const QORHolder<QORDecalProjector> projector(new QORDecalProjector);
    application.GetVisuImpl()->SetDecalProjector(projector.get(), true, true);
    return application;
  };
  // The decal on the other part is in layer 2, above the layer of the white material, while the
  // one on the tested part is in layer 9, below it. Whether the first is in the frame must not
  // change the order for the second.
  for (const bool hasOther : {false, true}) {
    Stage stage;
    stage.GetSupport().SetViewMode(QORViewMaterials, 1);
    QOR3DRep *const other = MakeSquare(-1.5f, 0, 0, 0.2f, Blue), *const part = MakeSquare(0, 0, 0, 1, Blue);
    if (hasOther) other->AddMaterialApplication(project(1, 2));
    part->AddMaterialApplication(project(1, 9));
    QOR3DBagRep* const bag = MakeBag({}, part);
    bag->AddMaterialApplication(Apply(MakeMatt(), 5));
    stage.Add(other);
    stage.Add(bag);
    stage.Draw();
    EXPECT_EQ(stage.At(CenterX, CenterY), White) << hasOther;
  }
}

TEST(Decals, MoveWithTheBagThatWearsThem) {
  const float corners[] = {-2, -1, 0, 2, -1, 0, 2, 1, 0, -2, 1, 0}, normal[] = {0, 0, 1};
  const QORHolder<QORDecalProjector> projector(new QORDecalProjector);
  QORMaterialApplication sticker = Apply(MakeMatt({1, 0, 0}), 0);
  sticker.GetVisuImpl()->SetDecalProjector(projector.get(), true, true);
  // A body is made anew for each road, so nothing prepared by one road can help the next.
  for (const Road road : {DisplayLists, DrawInformation, Engine}) {
    SCOPED_TRACE(roadNames[road]);
    QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
    body->AddGeomFace(MakeFlatFace(corners, normal), QORAllocateAttributes(FaceLook(Blue)));
    body->SetBoundingElement(QOR3DBoundingSphere({}, 3, 0));
    QOR3DBagRep* const bag = MakeBag({}, body);
    bag->AddMaterialApplication(sticker);
    QOR3DBagRep* const place = MakeBag(QOR4x4Matrix(QORMathVectorf(1, 0, 0)), bag);
    Stage stage;
    stage.GetSupport().SetViewMode(QORViewMaterials, 1);
    // The road is chosen before the stage gets its content.
    Take(stage, road);
    stage.Add(place);
    // Going there and back shows that the decal follows each move, and that a place seen before is
    // not confused with the last one. The body is four units wide and still covers the centre
    // after either move.
    for (const int x : {1, -1, 1}) {
      place->SetMatrix(QOR4x4Matrix(QORMathVectorf(static_cast<float>(x), 0, 0)));
      stage.Draw();
      EXPECT_EQ(stage.At(CenterX + x * Stage::PixelsPerUnit, CenterY), Red);
      // The centre is one unit from the middle of the decal, which reaches half a unit, so the
      // body has to show its own blue there.
      EXPECT_EQ(stage.At(CenterX, CenterY), Blue);
    }
  }
}

// On the left half of a body whose other face stays plain; the decal reaches over both.
TEST(Decals, LieOnFacesAndGroupsThatWearThem) {
  const float normal[] = {0, 0, 1};
  const auto makeFace = [&](float x) {
    const float corners[] = {x, -1, 0, x + 1, -1, 0, x + 1, 1, 0, x, 1, 0};
    return MakeFlatFace(corners, normal);
  };
  const QORHolder<QORDecalProjector> projector(new QORDecalProjector);
  QORMaterialApplication sticker = Apply(MakeMatt({1, 0, 0}), 0);
  sticker.GetVisuImpl()->SetDecalProjector(projector.get(), true, true);
  QORMaterialApplication paint = Apply(MakeMatt());
  for (const bool isInGroup : {false, true}) {
    for (const bool isPainted : {false, true}) {
      QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
      list<QORMaterialApplication> worn;
      // The paint is in layer 5 and the sticker in layer 0, so the sticker lies on top of it.
      if (isPainted) worn.Append(&paint);
      worn.Append(&sticker);
      // In the group case the face itself gets an empty list, so that the decal can come from the
      // group alone.
      body->AddGeomFace(makeFace(-1), QORAllocateAttributes(FaceLook(Blue)),
                        isInGroup ? list<QORMaterialApplication>() : worn, nullptr);
      body->AddGeomFace(makeFace(0), QORAllocateAttributes(FaceLook(Blue)));
      if (isInGroup) {
        QORGroupOfFacesWithMaterials group("stickers");
        // Index 0 is the face added first, the left one.
        group.AddFace(0);
        for (const QORMaterialApplication* const application : worn)
          group.AddMaterialApplication(*application);
        body->AddGroupOfFacesWithMaterials(&group);
      }
      body->SetBoundingElement(QOR3DBoundingSphere({}, 1.5f, 0));
      QORVizSurfacicRepProxy* const proxy = QORVizSurfacicRepProxy::CreateRep();
      proxy->BuildFrom(body, 1);
      proxy->SetBoundingElement(body->GetBoundingElement());
      // The body is drawn on all roads and given up before the turn of the proxy, which therefore
      // has to do without it.
      for (QOR3DRep* const rep : std::initializer_list<QOR3DRep*>{body, proxy}) {
        for (const Road road : {DisplayLists, DrawInformation, Engine}) {
          SCOPED_TRACE(std::string(roadNames[road]) + (isInGroup ? ", group" : ", face") +
                       (isPainted ? ", painted " : " ") + rep->GetMetaObject()->GetMetaName());
          Stage stage;
          stage.GetSupport().SetViewMode(QORViewMaterials, 1);
          Take(stage, road);
          stage.Add(rep);
          stage.Draw();
          // The decal reaches from -0.5 to 0.5. The three points are at -0.25, inside it on the
          // left face, at -0.75, outside it on the same face, and at 0.25, inside it but on the
          // face that does not wear it.
          EXPECT_EQ(stage.At(CenterX - Half / 2, CenterY), Red);
          EXPECT_EQ(stage.At(CenterX - Half * 3 / 2, CenterY), isPainted ? White : Blue);
          EXPECT_EQ(stage.At(CenterX + Half / 2, CenterY), Blue);
          // The rep is taken out before the stage goes away, as the next road needs it again.
          stage.GetViewpoint().RemoveRep(rep);
        }
        rep->Destroy();
      }
    }
  }
}

TEST(Effects, ComeWithTheImageThatNamesThemAndKeepTheirValuesInConversion) {
  const TemporaryDirectory directory;
  directory.Write("glow.fx", R"({"inherits": "BaseShaded", "transparent": true,
                                 "parameters": [{"name": "gain", "type": "float", "default": 2}]})");
  const auto image = MakeImage(Colors(4, White));
  image->SetPathName(directory.Path("glow.fx").c_str());
  const QORHolder<QORGraphicMaterial> legacy(new QORGraphicMaterial);
  legacy->SetMaterialPropertiesActivation(1);
  legacy->SetCoefficient(QORShininess, 0.25f);
  legacy->SetTextureImage(image.get());
  // The parameter exists once the image has brought its effect along, so this has to follow the
  // setting of the image. The value differs from the default of 2, which a conversion that forgot
  // it would show.
  ASSERT_TRUE(legacy->setParameterFloat(legacy->getParameter("gain"), 5));

  const Material converted(factory.ConvertGraphicMaterial(legacy.get()));
  ASSERT_TRUE(converted);
  // Both start at a value that is not expected, so a read that fails is noticed.
  float gain = 0, shininess = 0;
  converted->GetParameterValue1f(converted->GetParameterIndex("gain"), gain);
  converted->GetParameterValue1f(converted->GetParameterIndex("ShininessCoeff"), shininess);
  EXPECT_EQ(gain, 5);
  EXPECT_EQ(shininess, 0.25f);
  EXPECT_TRUE(converted->IsTransparent());
}

TEST(Effects, HoldWhatTheyDeclareAndDrawAsTheirBase) {
  const TemporaryDirectory directory;
  const std::string path = directory.Path("glow.json");
  // The stream is a temporary and closes at the end of the statement, so the file is complete
  // before the material reads it.
  std::ofstream(path) << R"({"inherits": "EVisuPBR", "techniques": ["Day", "Night"], "parameters": [
    {"name": "gain", "type": "float", "default": 2}, {"name": "tint", "type": "color", "default": [1, 0, 0.5, 1]}]})";
  const Material material(factory.CreateMaterialShader(path.c_str()));
  float gain = 0;
  material->GetParameterValue1f(material->GetParameterIndex("gain"), gain);
  EXPECT_EQ(gain, 2);
  EXPECT_EQ(material->SetActiveTechnique("Night"), S_OK);
  Set(material, "albedo", {0, 1, 0});
  Set(material, "specular", {0});
  EXPECT_EQ(Tile({Apply(material)}).DrawCenter(), Green);

  const QORHolder<QORGraphicMaterial> legacy(new QORGraphicMaterial);
  // In turn: no object, an object cut short, parameters that are no list, an unknown type, and a
  // colour with a single component.
  for (const char* const wrong :
       {"[]", "{", R"({"parameters": 3})", R"({"parameters": [{"name": "a", "type": "x"}]})",
        R"({"parameters": [{"name": "a", "type": "color", "default": [1]}]})"}) {
    // Writing replaces the former content under the same path. The valid effect was loaded from
    // there before, so keeping that result would hide the error.
    std::ofstream(path) << wrong;
    const ReportCapture reports;
    legacy->setShaderFileName(path.c_str(), nullptr);
    EXPECT_FALSE(legacy->GenerateShader()) << wrong;
  }
}

// As in a converter on a server, or where the file of an effect is missing.
TEST(Effects, FilesKeepTexturesAndEffectsThatNoDriverMakes) {
  const TemporaryDirectory own;
  // The last argument keeps a value that is already set, so a process that is started with this
  // environment uses the same folder and not one of its own.
  setenv("HalvornTestFolder", own.Path().c_str(), 0);
  const std::string folder = std::getenv("HalvornTestFolder"), effect = folder + "/glow.json",
                    file = folder + "/scene.qmv";
  // Nothing created here exists in the processes below. They have the two files and nothing else
  // to go by.
  ExpectInOwnProcess([&] {
    std::ofstream(effect) << R"({"inherits": "EVisuPBR", "techniques": ["Day", "Night"], "parameters": [
      {"name": "gain", "type": "float"}, {"name": "tint", "type": "color"}, {"name": "picture", "type": "texture"}]})";
    const Material glowing(factory.CreateMaterialShader(effect.c_str())),
        plain(factory.CreateMaterial(factory.GetKVPBRModel_Latest()));
    glowing->SetActiveTechnique("Night");
    Set(glowing, "gain", {3});
    Set(glowing, "tint", {1, 0, 0.5f, 1});
    Set(glowing, "albedo", {0, 1, 0});
    // One texture goes to a parameter that the effect declares itself, the other to a parameter of
    // the built-in model.
    for (const auto& [material, name] : {std::pair(&glowing, "picture"), std::pair(&plain, "albedo")})
      (*material)->SetParameterTexture((*material)->GetParameterIndex(name),
                                       MakeTexture({Red, Green, Blue, White}));
    const Held<QOR3DRep> scene(CreateVis3DCuboid({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}));
    for (const Material* const material : {&glowing, &plain}) scene->AddMaterialApplication(Apply(*material));
    std::ofstream(file) << SaveToBytes(*scene);
    return true;
  });
  const auto isKept = [&] {
    const Held<QORRep> scene(QORReadQmv(file.c_str(), {}, QORQMVCompoundStorage));
    std::stringstream saved;
    saved << std::ifstream(file).rdbuf();
    // A scene that could not be read counts as lost. Otherwise it is saved again and has to match
    // the file byte for byte, so a dropped texture, value or technique shows.
    return scene && SaveToBytes(*scene) == saved.str();
  };
  ExpectInOwnProcess([&] {
    // The replaced entry points return null, so neither textures nor effects can be made. They are
    // registered before the scene is read and in a process of their own, which keeps them from
    // other tests.
    for (const char* const entry : {"Driver_CreateTextureFactory", "Driver_CreateKVFX0Effect"})
      QORRegisterEntryPoint("VisREBase", entry, reinterpret_cast<void*>(+[]() -> void* { return nullptr; }));
    return isKept();
  });
  // The effect is removed before the scene is read, and if there was nothing to remove the check
  // fails. This comes last, as the step before still expects the file.
  ExpectInOwnProcess([&] { return std::filesystem::remove(effect) && isKept(); });
  // A later test in this process must not find the folder of this one.
  unsetenv("HalvornTestFolder");
}

}  // namespace
