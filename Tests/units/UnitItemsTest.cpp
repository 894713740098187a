/*
 * Sends textures, cameras, lights and ambiances through a Document and checks what comes out.
 * ToStrov fills the document's JSON and binaries, and FromStrov builds new objects from them; the
 * tests compare these with the ones sent, or compare the JSON with expected text. Some tests begin
 * with JSON written by hand, or alter the JSON between the two steps to see how the reader refuses
 * it. Objects made by the reader belong to the caller, so Items or a QORHolder takes them over.
 * Host plays a program that keeps an image of its own.
 */
#include <gmock/gmock.h>

#include "Engine/VKLBasisProgram.h"
#include "ambiance/QORVisAmbiance.h"
#include "ambiance/QORVisPostEffects.h"
#include "materials/VisMaterialTextureSampler.h"
#include "reps/QOR3DLightSourceRep.h"
#include "support/QORSupport.h"
#include "support/Stage.h"
#include "support/l_QORSupport.h"
#include "textures/IVisTextureExporter.h"
#include "textures/QORTexturePixelImage.h"
#include "units/Documents.h"
#include "units/UnitExportContext.h"
#include "units/UnitImages.h"
#include "units/UnitImport.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

using namespace vis::unit;

namespace {

using Textures = std::vector<IVisTexturePtr>;
using Lamp = QOR3DLightSourceRep;

// Owns one reference to each object it holds and gives it back at the end. A copy would release
// the same references a second time, so pass it by reference. Null places are allowed.
template <class T>
struct Items : std::vector<T*> {
  ~Items() {
    for (T* item : *this)
      if (item) item->Release();
  }
};

// The buffer has four bytes per texel whatever the format, so RGB uses only the first three
// quarters. Byte i holds i * step modulo 256. Two calls with the same arguments therefore give
// separate textures with equal content, which the sharing tests rely on. The bytes are declared
// before the image so that they outlive it.
IVisTexturePtr MakeTexture(int width, int height, QORPixelImageFormat format, int step = 1) {
  std::vector<unsigned char> bytes(4 * width * height);
  for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = static_cast<unsigned char>(i * step);
  const QORHolder<QORPixelImage> image(new QORPixelImage(width, height, format, bytes.data(), QORPixelsKeep));
  return VisTextureFactory::CreateTexture(image.get(), false, true);
}

// Compares by distance, since positions and directions may be rounded on their way through the
// document. The two types may differ, so a direction can be held against a point.
void ExpectNear(const auto& a, const auto& b) {
  EXPECT_LT(std::hypot(a.x - b.x, a.y - b.y, a.z - b.z), 1e-5);
}

// Keeps one texture, as number 7.
struct Host : CallbackHandler {
  // An answer of 0 leaves the image to the document, which then carries its bytes; any other
  // number is written in place of them.
  uint32_t GetExternalImageId(const IVisTexturePtr& texture, std::string&) override {
    return texture == kept ? 7 : 0;
  }
  bool IsExternalImage(uint32_t, const IVisTexturePtr&) override { return false; }
  // The key is the uid as decimal text, so the 7 given out above comes back here as "7".
  IVisTexturePtr GetTexture(const std::string& key) override { return key == "7" ? kept : IVisTexturePtr(); }
  // Counts the textures the reader had to make itself; one fetched through GetTexture must not be
  // counted.
  void OnTextureCreated(const IVisTexturePtr&) override { ++created; }
  BinaryBuffer ResolveExternalBinary(const std::string&) override { return {}; }
  void AdjustImageExportSettings(QORGraphicMaterial*, ImageExportSettings*) override {}

  IVisTexturePtr kept = MakeTexture(2, 2, RGB);
  int created = 0;
};

TEST(UnitTextures, KeepEveryTexelAndShareOnlyEqualImages) {
  // The 2x8 and the first 4x4 texture hold the same 64 bytes and differ only in shape, so
  // comparing bytes alone would wrongly merge them. The last one equals the second and is shared,
  // and the null one is dropped, which leaves three of five. The 3x5 RGB image has rows of 9
  // bytes, not a multiple of four.
  const Textures sent{MakeTexture(2, 8, RGBA), MakeTexture(4, 4, RGBA), MakeTexture(3, 5, RGB),
                      IVisTexturePtr(), MakeTexture(4, 4, RGBA)};
  Document document;
  ASSERT_EQ(ToStrov(sent.begin(), sent.end(), document, nullptr, {}), S_OK);
  EXPECT_EQ(document.Root()["header"]["content"], "texture");
  Textures back;
  ASSERT_EQ(FromStrov(document, back, nullptr), S_OK);
  ASSERT_EQ(back.size(), 3u);
  // The indices agree because the null and the repeated texture stand behind the three that are
  // kept.
  for (size_t i = 0; i < back.size(); ++i) EXPECT_TRUE(back[i] == sent[i]) << i;
}

// Each case writes one texture, looks at the format named in its image record and reads it back.
// Only the sizes are compared, since jpg and the conversion of floats may change the texels.
TEST(UnitTextures, TakeTheFormatThatSettingsAndTexelsAskFor) {
  float floats[48] = {0.5f};
  const QORHolder<QORPixelImage> bright(new QORPixelImage(4, 4, RGB_f, floats, QORPixelsKeep));
  const IVisTexturePtr hdr = VisTextureFactory::CreateTexture(bright.get(), false, true);
  const QORHolder<QORPixelImage> slice(new QORPixelImage(4, 4, RGBA));
  // 4 * 4 texels of four bytes make 64. Both slices are the same image, which gives a texture of
  // depth 2.
  std::fill_n(slice->GetPixelsToModify(), 64, 9);
  const QORPixelImage* const slices[] = {slice.get(), slice.get()};
  const QORHolder<QORPixelImage> faded(new QORPixelImage(4, 4, LA));
  // Two bytes per texel make 32. The alpha of 9 is far from opaque, so this image needs a format
  // that keeps transparency.
  std::fill_n(faded->GetPixelsToModify(), 32, 9);
  // Setting 2 gives jpg for plain RGB but png once the texels have transparency, while 3 gives jpg
  // even then. Layers and 3D textures become dds, even where 3 asks for jpg. Float images stay hdr
  // unless their conversion is requested. Setting 1 depends on the Basis program and falls back to
  // png where that is not available.
  const struct {
    IVisTexturePtr texture;
    ImageExportSettings settings;
    const char* format;
  } cases[] = {
      {VisTextureFactory::CreateTexture(faded.get(), false, true), {.imageFormat = 2}, "png"},
      {VisTextureFactory::CreateTextureLayer(faded.get(), 3, false, true), {}, "dds"},
      {MakeTexture(4, 4, RGB), {.imageFormat = 2}, "jpg"},
      {MakeTexture(4, 4, RGBA), {.imageFormat = 2}, "png"},
      {MakeTexture(4, 4, RGBA), {.imageFormat = 3}, "jpg"},
      {MakeTexture(8, 8, RGB), {.imageFormat = 1}, VKL::vBasisProgram().IsAvailable() ? "ktx2" : "png"},
      {hdr, {}, "hdr"},
      {hdr, {.convertFloatImages = true}, "png"},
      {VisTextureFactory::CreateTexture3D(slices, 2, false, true), {.imageFormat = 3}, "dds"}};
  for (const auto& [texture, settings, format] : cases) {
    const Textures sent{texture};
    Document document;
    ToStrov(sent.begin(), sent.end(), document, nullptr, {.image = settings});
    EXPECT_EQ(document.Root()["images"][0]["format"], format);
    Textures back;
    ASSERT_EQ(FromStrov(document, back, nullptr), S_OK) << format;
    unsigned before[3], after[3];
    // The size has three extents, so the depth of the 3D texture is checked too. If nothing came
    // back, at() throws instead of reading past the end.
    texture->GetSize(before), back.at(0)->GetSize(after);
    EXPECT_THAT(after, testing::ElementsAreArray(before)) << format;
  }
}

// Encodes a gradient, decodes it and measures the loss as a signal-to-noise ratio, since these
// formats do not return the exact texels.
TEST(UnitTextures, StayCloseToASmoothPicture) {
  constexpr int size = 1024;
  const QORHolder<QORPixelImage> picture(new QORPixelImage(size, size, RGB));
  unsigned char* byte = picture->GetPixelsToModify();
  // Red grows with x, green with y and blue with their sum. The largest values are 1023 * 255 /
  // 1024 = 254 and 2046 * 99 / 1024 = 197, so none wraps around in a byte.
  for (int y = 0; y < size; ++y)
    for (int x = 0; x < size; ++x)
      for (const int channel : {x * 255 / size, y * 255 / size, (x + y) * 99 / size})
        *byte++ = static_cast<unsigned char>(channel);
  const IVisTexturePtr texture = VisTextureFactory::CreateTexture(picture.get(), false, true);
  // 30 decibels allow a root mean square error of about 8 steps out of 255, and 40 only about 2.5.
  // The same picture must come out more exact when it is declared a normal map.
  const struct {
    uint32_t format;
    bool isNormalMap;
    const char* word;
    double decibels;
  } cases[] = {{3, false, "jpg", 30}, {1, false, "ktx2", 30}, {1, true, "ktx2", 40}};
  for (const auto& [format, isNormalMap, word, decibels] : cases) {
    // Without the program there would be no ktx2 to measure, so the case is left out instead of
    // failing.
    if (format == ImageExportSettings::BasisKTX2 && !VKL::vBasisProgram().IsAvailable()) continue;
    auto coded = SerializeTextureImage(texture, {.imageFormat = format}, isNormalMap);
    ASSERT_TRUE(coded);
    EXPECT_STREQ(WordOf(coded->image.format), word);
    Binary binary;
    // The binary points at the bytes held by coded, which must therefore live until the image has
    // been decoded.
    binary.byteLength = coded->size, binary.data = coded->bytes.get();
    // The second holder depends on the first: if the export failed, read is null as well, and the
    // one assertion below covers both. Duplicate(RGB) brings the texels to three bytes each, so
    // that the loop can compare them byte by byte with the picture.
    const QORHolder<QORPixelImage> exported(
        IVisTextureExporter::Export(CreateTextureFromImage(coded->image, binary))),
        read(exported ? exported->Duplicate(RGB) : nullptr);
    ASSERT_TRUE(read);
    double squares = 0;
    for (int i = 0; i < 3 * size * size; ++i)
      squares += std::pow(read->GetPixelsToRead()[i] - picture->GetPixelsToRead()[i], 2);
    // This is 10 * log10(255² / mean squared error), with the mean taken over 3 * size * size
    // bytes. A perfect copy divides by zero in floating point, which gives infinity and passes.
    EXPECT_GT(10 * std::log10(255. * 255 * 3 * size * size / squares), decibels) << word;
  }
}

TEST(UnitTextures, OfTheHostStayWithTheHost) {
  Host host;
  // The host's texture travels alone first, then beside one the host does not know. The second has
  // to be stored in the document and made anew by the reader.
  for (const Textures& sent : {Textures{host.kept}, Textures{host.kept, MakeTexture(4, 4, RGB)}}) {
    Document document;
    ToStrov(sent.begin(), sent.end(), document, &host, {});
    // The record must match exactly: an image of the host has its uid but no reference to a
    // binary.
    EXPECT_EQ(document.Root()["images"][0], Json::parse(R"({"format":"png","uid":7})"));
    Textures back;
    EXPECT_EQ(FromStrov(document, back, &host), S_OK);
    EXPECT_TRUE(back == sent);
  }
  // Over both rounds only the 4x4 texture was made; the kept one was fetched twice.
  EXPECT_EQ(host.created, 1);
}

TEST(UnitTextures, AreNotReadOutsideTheirBinary) {
  const Textures sent{MakeTexture(4, 4, RGB)};
  // Each pair spoils one field of a valid image record: an offset that moves the end one byte too
  // far, a negative offset, a length far beyond the data, and the index of a second binary where
  // there is just one.
  for (const auto& [key, value] :
       {std::pair{"byteOffset", 1}, {"byteOffset", -1}, {"byteLength", INT32_MAX}, {"binary", 1}}) {
    Document document;
    // Written anew in each round, so that the damage of one case does not reach the next.
    ToStrov(sent.begin(), sent.end(), document, nullptr, {});
    Json root = document.Root();
    root["images"][0][key] = value;
    document.json = root.dump().c_str();
    Textures back;
    EXPECT_EQ(FromStrov(document, back, nullptr), E_FAIL) << key;
  }
}

// Each use of the same bytes takes a texture of its own.
TEST(UnitTextures, AreNotMadeWithoutEnd) {
  const Textures sent{MakeTexture(9, 9, RGB)};
  Document document;
  ASSERT_EQ(ToStrov(sent.begin(), sent.end(), document, nullptr, {}), S_OK);
  // Repeats one image record 4 or 40 times without adding any bytes. A few repeats are accepted,
  // but 40 must be refused, or a short document could demand any amount of memory.
  for (const auto& [count, result] : {std::pair{4, S_OK}, {40, E_FAIL}}) {
    Json root = document.Root();
    root["images"] = Json(count, root["images"][0]);
    document.json = root.dump().c_str();
    // GoogleTest allows one capture per stream at a time. The check between start and end is
    // therefore an EXPECT: an ASSERT would leave the captures open when it returned.
    testing::internal::CaptureStdout();
    testing::internal::CaptureStderr();
    Textures back;
    EXPECT_EQ(FromStrov(document, back, nullptr), result) << count;
    testing::internal::GetCapturedStdout();
    testing::internal::GetCapturedStderr();
  }
}

TEST(UnitTextures, HaveARecordForEachUse) {
  ExportContext context;
  VisMaterialTextureSampler sampler;
  std::string name;
  // Both calls pass equal texels, so the two records share image 0. They stay separate because the
  // sampler changes in between.
  context.AddTexture(MakeTexture(2, 2, RGB), sampler, false, name, {});
  sampler.wrapU = sampler.eClampToBorder, sampler.minFilter = sampler.eNearest,
  sampler.mipFilter = sampler.eNone;
  EXPECT_EQ(context.AddTexture(MakeTexture(2, 2, RGB), sampler, false, name, {}), std::pair(1, 0));
  // Only wrapU was changed, so vWrap is still REPEAT. The border colour appears just in the record
  // that clamps to the border.
  EXPECT_EQ(Json(context.textures), Json::parse(R"([
    {"image":0,"uWrap":"REPEAT","vWrap":"REPEAT","minFilter":"LINEAR_MIPMAP_LINEAR","magFilter":"LINEAR"},
    {"image":0,"uWrap":"CLAMP_TO_BORDER","vWrap":"REPEAT","minFilter":"NEAREST","magFilter":"LINEAR",
     "borderColor":[0,0,0,1]}])"));
}

TEST(UnitCameras, ProjectPointsToTheSamePixels) {
  const QORHolder<QORSupport> support(new QORSupport(300, 200, nullptr));
  Items<QOR3DViewpoint> sent, back;
  for (const QORProjectionType type : {QORProjectionPerspective, QORProjectionParallel}) {
    // The direction and the up vector have length one and are perpendicular: 0.6 * 0.8 - 0.8 * 0.6
    // = 0.
    sent.push_back(new QOR3DViewpoint({1, 2, 30}, {0, 0.6f, -0.8f}, {0, 0.8f, 0.6f}, 1, 100, type, 25));
    sent.back()->SetAngle(22);
    sent.back()->SetSensorSize(10);
  }
  Document document;
  ASSERT_EQ(ToStrov(sent.begin(), sent.end(), *support, document, nullptr, {}), S_OK);
  // The frame of the second camera takes its resolution from the support, which is 300 by 200.
  EXPECT_EQ(document.Root()["renderFrames"][1], Json::parse(R"({"camera":1,"resolution":[300,200]})"));
  ASSERT_EQ(FromStrov(document, back), S_OK);
  ASSERT_EQ(back.size(), 2u);
  for (size_t i = 0; i < back.size(); ++i) {
    QORMathPoint2Df before, after;
    // Compares where a point lands instead of the cameras' fields, because the document stores a
    // camera in another form. Seen from the camera the point is 27.6 ahead, 3 to the side and 1.8
    // up, so a wrong orientation or angle would move its pixel.
    sent[i]->ComputePixelFromModel(QORMathPointf(4, 20, 9), before, 300, 200, 1, 1);
    back[i]->ComputePixelFromModel(QORMathPointf(4, 20, 9), after, 300, 200, 1, 1);
    EXPECT_LT(std::hypot(before.x - after.x, before.y - after.y), 0.01) << i;
    EXPECT_FALSE(back[i]->IsProjectionDirection());
  }
}

// As other programs may write them, or with an infinite one.
TEST(UnitCameras, WithoutAFocusShowWhatIsNear) {
  // The first text has no focusDistance at all; the second has the greatest float, which stands
  // for infinity.
  for (const std::string focus : {"", R"("focusDistance":3.4028234663852886e+38,)"}) {
    const Document written(R"({"cameras":[{"type":"perspective","focalLength":30,)" + focus +
                           R"("matrix":[1,0,0,0,0,1,0,0,0,0,1,0,0,0,0,1]}]})");
    Items<QOR3DViewpoint> cameras;
    ASSERT_EQ(FromStrov(written, cameras), S_OK);
    Stage stage;
    // cameras releases its own reference at the end of the round, so the support must be handed
    // another one.
    stage.GetSupport().AddViewpoint(QORHold(cameras.at(0)).release(), 1);
    cameras[0]->AddRep(MakeSquare(0, 0, -5, 1, 0xFF0000FF));
    stage.Draw();
    // With the identity matrix the camera sits at the origin and looks along negative z, so the
    // square at -5 must cover this pixel.
    EXPECT_EQ(stage.At(100, 75), 0xFF0000FF) << focus;
  }
}

TEST(UnitCameras, KeepAnInfiniteFocusAndAnExposureThatDarkens) {
  const QORHolder<QORVisAmbiance> ambiance(QORVisAmbiance::Create(nullptr));
  const QORHolder<QORVisPostEffects> effects(QORVisPostEffects::Create());
  QORVisPostEffects::ToneMapping::Photographic mapping;
  mapping.exposure = -1.5f;
  effects->SetToneMapping(mapping);
  Stage stage(QORProjectionPerspective);
  stage.GetViewpoint().SetFocus(std::numeric_limits<float>::max());
  stage.GetSupport().GetLetter().SetAmbiance(ambiance.get(), effects.get());
  // Plain pointers in a plain vector: the stage owns the viewpoint, and Items would release it
  // once too often.
  const std::vector cameras{&stage.GetViewpoint()};
  Document document;
  ASSERT_EQ(ToStrov(cameras.begin(), cameras.end(), stage.GetSupport(), document, nullptr, {}), S_OK);
  // -1.5 has an exact binary form, so an equal comparison is sound here.
  EXPECT_EQ(document.Root()["cameras"][0]["exposure"], -1.5);
  EXPECT_EQ(document.Root()["cameras"][0]["focusDistance"], std::numeric_limits<float>::max());
}

TEST(UnitCameras, OfSheetsComeBack) {
  const std::string cameras =
      R"([{"type":"2DCamera","origin":[3,4],"zoom":2,"zoomRatio":1.5,"zoomType":"HalfWindowHeightBased"}])";
  const Document written(R"({"cameras":)" + cameras + "}");
  Items<QOR2DViewpoint> sheets;
  ASSERT_EQ(FromStrov(written, sheets), S_OK);
  EXPECT_EQ(sheets.at(0)->GetZoomType(), QORZoomRelative);
  Document again;
  ToStrov(sheets.begin(), sheets.end(), again, {});
  // All numbers in the text are exact in binary, so the records can be compared whole.
  EXPECT_EQ(again.Root()["cameras"], Json::parse(cameras));
  Items<QOR3DViewpoint> none;
  // Failure takes two forms. A sheet lacks keys that a 3D camera requires, and the exception of
  // the JSON library passes through to the caller. A root that is no object gives E_FAIL.
  EXPECT_THROW(FromStrov(written, none), Json::out_of_range);
  EXPECT_EQ(FromStrov(Document("[]"), none), E_FAIL);
}

TEST(UnitLights, KeepPlaceDirectionPowerSizeAndProfile) {
  Items<Lamp> sent, back, withoutBlocks;
  // The mode follows from the place in the list, 0 for even and 1 for odd, so both modes occur.
  // The lamp is returned so that the call can be followed by one that sets its area or profile.
  const auto add = [&](QORLightSourceType type, float angle = 180) {
    const QORLightSourceMode mode{static_cast<int>(sent.size() % 2)};
    Lamp* lamp = sent.emplace_back(Lamp::CreateRep(type, mode, {1, 2, 3}, {-1, 0, 0}, angle));
    // Set before the area or profile is added; the lamps read back must still have 79.
    lamp->SetPhysicalPower(79);
    return lamp;
  };
  add(QORDirectionalLight), add(QORPositionalLight), add(QORPositionalLight, 30);
  add(QORPositionalLight)->SetSphereArea(2);
  add(QORPositionalLight)->SetDiskArea(3);
  add(QORPositionalLight)->SetRectangleArea(4, 5);
  add(QORPositionalLight)->SetTubeArea(6, 7);
  const unsigned char pixels[12] = {1, 2, 3};
  // The holder ends with this statement, so the lamp has to keep a reference to the profile
  // itself. This lamp comes last, where back() finds it below.
  add(QORPositionalLight)
      ->SetProfile(QORHolder<QORTexturePixelImage>(new QORTexturePixelImage(2, 2, RGB, pixels)).get());
  Document document, again;
  ASSERT_EQ(ToStrov(sent.begin(), sent.end(), document, {}), S_OK);
  // The tube is the seventh lamp, and its second argument is the radius.
  EXPECT_EQ(document.Root()["lights"][6]["radius"], 7);
  ASSERT_EQ(FromStrov(document, back), S_OK);
  ASSERT_EQ(back.size(), sent.size());
  // Place and direction are checked for all lamps, even where the type makes no use of one of
  // them, such as the position of a directional light.
  for (const Lamp* lamp : back) {
    QORMathPointf position;
    QORMathDirectionf direction;
    lamp->GetLocationParameters(position, direction);
    ExpectNear(position, QORMathPointf(1, 2, 3));
    ExpectNear(direction, QORMathPointf(-1, 0, 0));
    EXPECT_FLOAT_EQ(lamp->GetPhysicalPower(), 79);
  }
  ToStrov(back.begin(), back.end(), again, {});
  // Writing the result again covers what is not checked one by one, such as areas and modes.
  EXPECT_EQ(again.Root(), document.Root());
  EXPECT_TRUE(back.back()->GetProfile());

  // A document made from the JSON alone has no binaries. The lamps are still read, and only the
  // profile is lost.
  ASSERT_EQ(FromStrov(Document(document.json.ConvertToChar()), withoutBlocks), S_OK);
  EXPECT_FALSE(withoutBlocks.back()->GetProfile());
}

TEST(UnitLights, ShareTheirProfile) {
  Items<Lamp> sent, back;
  sent.push_back(Lamp::CreateRep(QORPositionalLight, QORLightSourceMode{0}, {1, 2, 3}, {-1, 0, 0}, 180));
  sent[0]->SetProfile(QORHolder<QORTexturePixelImage>(new QORTexturePixelImage(2, 2, RGB)).get());
  Document document;
  ASSERT_EQ(ToStrov(sent.begin(), sent.end(), document, {}), S_OK);
  Json root = document.Root();
  // Two instances now name the same light record, and with it the same profile.
  root["lightInstances"] = Json(2, root["lightInstances"][0]);
  document.json = root.dump().c_str();
  ASSERT_EQ(FromStrov(document, back), S_OK);
  QORTexturePixelImage* profiles[2] = {};
  for (int i = 0; i < 2; ++i) {
    ASSERT_TRUE(back.at(i)->GetProfile(&profiles[i]));
    // GetProfile hands out a reference of its own, which is returned at once. The lamps keep the
    // profile alive, so the addresses can still be compared.
    profiles[i]->Release();
  }
  EXPECT_EQ(profiles[0], profiles[1]);
}

TEST(UnitLights, SkipBadIndicesAndStopAtAnEnvironment) {
  // Instance by instance: light 5 does not exist and is skipped, light 0 becomes a lamp, and light
  // 1 is an environment, which ends the reading with E_FAIL. The last instance is not reached, so
  // one lamp remains.
  const Document document(R"({"lightInstances":[{"light":5},{"light":0},{"light":1},{"light":0}],"lights":[
    {"type":"point","emissionColor":[1,1,1],"emissionValue":100,"emissionMode":"LUMINOUS_INTENSITY"},
    {"type":"environment","emissionColor":[1,1,1],"emissionValue":1,"image":-1,"projection":"latlong"}]})");
  Items<Lamp> lamps;
  EXPECT_EQ(FromStrov(document, lamps), E_FAIL);
  ASSERT_EQ(lamps.size(), 1u);
  // An intensity of 100 in all directions gives a power of 100 * 4π = 1256.6371.
  EXPECT_FLOAT_EQ(lamps[0]->GetPhysicalPower(), 1256.6371f);
}

TEST(UnitAmbiance, ComesBackWithEachBackground) {
  using Scene = QORVisAmbiance;
  using Kind = Scene::Background;
  const QORHolder<Scene> sent(Scene::Create("studio"));
  // Works on sent as it stands at the time of the call. An ASSERT inside leaves only this lambda,
  // so the steps after it still run.
  const auto expectSame = [&] {
    Document document;
    ASSERT_EQ(ToStrov(*sent, document, nullptr, {}), S_OK);
    Scene* made = nullptr;
    ASSERT_EQ(FromStrov(document, made, nullptr), S_OK);
    const QORHolder<Scene> back(made);
    EXPECT_STREQ(back->GetID().CastToCharPtr(), "studio");
    EXPECT_TRUE(*back == *sent) << document.Root();
  };
  // Ambiances compare images by content only where those are a single texel.
  Scene::EnvironmentLight around;
  around.value = 2, around.type = around.eLatLong, around.image = MakeTexture(1, 1, RGB);
  Scene::Light sun;
  sun.value = 3, sun.castShadows = true, sun.axis = sun.eCamera, sun.color = {1, 0.5f, 0, 1};
  // Switched off but with a radius, to see that inactive settings are kept too.
  sent->SetAmbientOcclusion(Scene::RenderSettings::AmbientOcclusion{.radius = 5, .activation = false});
  expectSame();
  sent->SetEnvironmentLight(around);
  sent->AddLight(sun);
  sent->SetTranslation({1, 2, 3});
  sent->SetGround(Scene::Ground{4});
  sent->SetGround(Scene::Ground::Transparent{0.5f, 0.25f, 0.75f});
  sent->SetBackgroundGeometry(Scene::BackgroundGeometry::Sphere());
  // The comma fold runs from left to right, so each background is set and checked before the next
  // replaces it.
  const auto withEach = [&](const auto&... kinds) { ((sent->SetBackground(kinds), expectSame()), ...); };
  withEach(Kind::Color{sun.color}, Kind::Gradient{sun.color},
           Kind::GradientWithHorizon{.groundTop = sun.color, .horizonHeight = 0.5f},
           Kind::CubeMap{around.image}, Kind::LatLong{around.image},
           Kind::BackPlate{around.image, Kind::BackPlate::eFitHeight});
  sent->SetBackground(Kind{0.5f});
  sent->SetGround(Scene::Ground::Physical());
  expectSame();
  // A sky takes the place of the surroundings.
  sent->SetEnvironmentLight(Scene::EnvironmentLight());
  // (0, 0.6, 0.8) has length one, so normalising it changes nothing.
  sent->SetSkyLight(Scene::SkyLight{{0, 0.6f, 0.8f}, 2, 3, true});
  expectSame();
}

TEST(UnitDocuments, SurviveDamage) {
  const QORHolder<QORSupport> support(new QORSupport(300, 200, nullptr));
  Items<QOR3DViewpoint> cameras;
  cameras.push_back(new QOR3DViewpoint);
  Items<Lamp> lamps;
  for (const QORLightSourceType type : {QORDirectionalLight, QORPositionalLight})
    lamps.push_back(Lamp::CreateRep(type, QORLightSourceMode{1}, {1, 2, 3}, {-1, 0, 0}, 30));
  const QORHolder<QORVisAmbiance> ambiance(QORVisAmbiance::Create("studio"));
  QORVisAmbiance::EnvironmentLight around;
  around.type = around.eLatLong, around.image = MakeTexture(1, 1, RGB);
  ambiance->SetEnvironmentLight(around);
  ambiance->SetBackground(QORVisAmbiance::Background::LatLong{around.image});
  ambiance->SetGround(QORVisAmbiance::Ground::Transparent{0.5f, 0.25f, 0.75f});
  Document views, lights, surroundings;
  ASSERT_EQ(ToStrov(cameras.begin(), cameras.end(), *support, views, nullptr, {}), S_OK);
  ASSERT_EQ(ToStrov(lamps.begin(), lamps.end(), lights, {}), S_OK);
  ASSERT_EQ(ToStrov(*ambiance, surroundings, nullptr, {}), S_OK);
  // The lambdas hold the documents by reference and so read them as they are at each call. What
  // they find is local, so objects from a reading that failed halfway are released too.
  DamageEachValue(views, [&] {
    Items<QOR3DViewpoint> found;
    return FromStrov(views, found);
  });
  DamageEachValue(lights, [&] {
    Items<Lamp> found;
    return FromStrov(lights, found);
  });
  DamageEachValue(surroundings, [&] {
    // Starts as null because a failed reading may leave it untouched; the holder then takes
    // whatever is there, whatever the result.
    QORVisAmbiance* found = nullptr;
    const HRESULT result = FromStrov(surroundings, found, nullptr);
    const QORHolder<QORVisAmbiance> held(found);
    return result;
  });
}

}  // namespace
