/*
 * Checks how scene records turn into JSON and back, and how a whole document is printed, parsed,
 * joined to its binary blocks and stored. The record tests write compact JSON text, which Parse
 * expands, and pass it through Read; ExpectKept then compares the rewritten record with the text,
 * while ErrorOf reduces a failure to the JSON library's error id. The document tests work on
 * SerializedData, the pair of JSON text and named blocks, and follow it from PrintDocument to the
 * stream and package writers. Blocks there point into local arrays, so these tests free only the
 * stream buffer they are handed.
 */
#include <cfloat>
#include <cmath>
#include <gmock/gmock.h>
#include <nlohmann/json.hpp>

#include "support/TemporaryDirectory.h"
#include "units/UnitDocument.h"
#include "units/UnitPackage.h"

using namespace vis::unit;

namespace {

// "#6" stands for an array of six different numbers.
Json Parse(std::string text) {
  // The count runs on across the whole text, so two arrays never share a number and swapped keys
  // show up. With "#2" and then "#3" the arrays are [0.25,0.5] and [0.75,1.0,1.25]. Multiples of
  // 0.25 are exact in a float, so a round trip does not change them.
  int next = 0;
  for (size_t at; (at = text.find('#')) != std::string::npos;) {
    // Receives how many characters stoi consumed; one more for the '#' gives the length to
    // replace, so "#16" removes three.
    size_t digits;
    Json array;
    for (int n = std::stoi(text.substr(at + 1), &digits); n > 0; --n) array.push_back(++next * 0.25);
    text.replace(at, digits + 1, array.dump());
  }
  return Json::parse(text);
}

// Throws the JSON library's exception if a required key is missing or a value has the wrong kind.
template <class Record>
Record Read(const std::string& text) {
  return Parse(text).get<Record>();
}

template <class Record>
std::string Text(const Record& record) {
  return Json(record).dump();
}

// An empty patch means that no key was lost, added or changed. The library compares numbers by
// value, so a 2 in the text equals the 2.0 of a float member. Key order does not matter.
template <class Record>
void ExpectKept(const std::string& text) {
  EXPECT_EQ(Json::diff(Parse(text), Json(Read<Record>(text))).dump(), "[]") << text;
}

// Gives 0 when the record is read without an exception. The ids used below are 302 for a value of
// the wrong kind, 304 for at() and 305 for operator[] on something that is no object, 401 for an
// array that is too short and 403 for a missing key.
template <class Record>
int ErrorOf(const std::string& text) {
  try {
    Read<Record>(text);
    return 0;
  } catch (const Json::exception& error) {
    return error.id;
  }
}

// Supplies the keys that the lights share. The rest follows a comma and must hold at least one
// member without a trailing comma.
std::string Lamp(const std::string& rest) {
  return R"({"name":"n","emissionColor":#3,"emissionValue":2,)" + rest + "}";
}

// Does the same for an ambiance, whose render settings would otherwise be repeated in each text.
std::string Room(const std::string& rest) {
  return R"({"name":"n","renderSettings":{"ambientOcclusion":{"activation":true,"radius":2,"intensity":4},
    "reflection":{"activation":true}},)" +
         rest + "}";
}

TEST(UnitRecords, LightsAmbiancesAndCamerasKeepEveryKey) {
  for (const char* rest :
       {R"("type":"point","emissionMode":"LUMINOUS_INTENSITY","profileTexture":3)",
        R"("type":"spot","emissionMode":"LUMINOUS_POWER","cutoffAngle":3,"falloffAngle":4)",
        R"("type":"directional")", R"("type":"sphere","radius":3)",
        R"("type":"disk","emissionMode":"LUMINOUS_EXITANCE","radius":3)",
        R"("type":"tube","radius":3,"width":4)", R"("type":"rectangle","width":3,"height":4)",
        R"("type":"environment","image":1,"projection":"latlong")",
        R"("type":"sky","sun_direction":#3,"enabled":false,"intensity":3,"altitude":4)"})
    ExpectKept<Light>(Lamp(rest));
  // A disk light may leave out its emissionMode, unlike a point light, whose missing mode is an
  // error in the damage test below.
  EXPECT_TRUE(std::holds_alternative<DiskLight>(Read<Light>(Lamp(R"("type":"disk","radius":1)"))));

  ExpectKept<Ambiance>(Room(R"("transform":#16,"background":{"type":"gradientWithHorizon","colors":[#4,#4],
    "horizonHeight":0.5,"image":2,"sizeScaling":"fitHeight","intensity":2},
    "backgroundGeometry":{"type":"box","size":3,"shootPosition":#3},
    "ground":{"type":"transparent","height":1,"color":#4,"reflectivity":2,"glossiness":3,"shadowIntensity":4},
    "environmentLight":{"matrix":#16,"light":1,"castShadows":true,"cameraAligned":false},
    "directionalLights":[{"light":0},{"light":2}])"));
  // An empty directionalLights array must come back as an empty array, not as an absent key.
  ExpectKept<Ambiance>(Room(R"("ground":{"type":"physical","height":1,"color":#4,"material":-1},
    "directionalLights":[])"));

  // The zeros of strength and colorGrading are values like others and must not be mistaken for
  // absent ones.
  ExpectKept<Camera>(R"({"name":"n","type":"perspective","matrix":#16,"autoNearFar":true,"nearFar":#2,
    "sensorSize":#2,"sensorShift":#2,"iso":1,"exposure":2,"shutterSpeed":3,"motionBlur":{"strength":0},
    "autoexposure":{"autoexposure":true,"clampMin":1,"clampMax":2,"regionOfInterest":3},"gammaCorrection":4,
    "toneMapper":{"type":"t","crushBlack":2,"burnHighlight":3,"saturation":4,"colorCorrection":#3},
    "bloom":{"intensity":2,"lightThreshold":3},"vignetting":{"power":1.5},"colorGrading":0,"scale":#2,
    "focalLength":5,"focusDistance":6,"aperture":7,"blades":8,"bladesRotation":9,"projectionDir":#3})");
  ExpectKept<Camera2D>(R"({"name":"n","type":"2DCamera","origin":#2,"zoom":2,"zoomRatio":3,"zoomType":"z"})");
  ExpectKept<RenderFrame>(R"({"name":"n","camera":1,"resolution":[800,600],"layer":"l"})");
}

TEST(UnitRecords, MaterialsAndTexturesKeepEveryKey) {
  ExpectKept<Material>(R"({"type":"Visu_Basic","useGASColor":true,"AmbientColor":#3,"AmbientCoeff":1,
    "DiffuseColor":#3,"DiffuseCoeff":2,"SpecularColor":#3,"SpecularCoeff":3,"TransparencyCoeff":4,
    "ReflectionCoeff":5,"ShininessCoeff":6,"Texture":7,"TextureFunction":"DECAL",
    "TextureMapping":"EyeLinearPlanar","ProjectionPlaneS":#4,"ProjectionPlaneT":#4,"UseAlphaChannel":false})");
  // MADCoefficients holds two numbers for each channel: #2 beside the single number of opacity, #6
  // beside the colour of diffuse.
  ExpectKept<Material>(R"({"name":"n","type":"Physical","uri":"u","useGASColor":true,"uv0Transform":#9,
    "uv1Transform":#9,"transparent":true,"opacity":{"value":1,"texture":2,"MADCoefficients":#2},"alphaTest":1,
    "diffuse":{"value":#3,"texture":1,"MADCoefficients":#6},"diffuseAlpha":2,"useAlphaDiffuseChannel":true,
    "emissive":{"value":#3},"specular":{"value":#3},"glossiness":{"value":3},"occlusionMap":1,"bumpMap":2,
    "normalMap":3,"normalScale":{"value":4},"normalMapFlipY":true,"displacement":{"value":5},
    "fresnelTransparency":{"value":6},"coating":true,"proceduralCoating":false,"coatingSpecular":{"value":#3},
    "coatingGlossiness":1,"coatingNormalBump":2,"coatingNormalScale":3,"coatingNormalMap":4,
    "anisotropy":{"value":7},"anisotropyAngle":{"value":8},"flakes":true,"flakesColor":{"value":#3},
    "pearlFlakesColor":{"value":#3},"flakesScale":1,"flakesBump":2,"flakesRoughness":3,"flakesDensity":4,
    "pearlFlakesBump":5,"pearlFlakesDensity":6,"scatteringCoefficient":#3,"absorptionCoefficient":#3})");

  // Keys that the three KVPBR generations have in common. Each piece ends with a comma so that
  // pieces can be joined in any number; the type comes last and closes the object.
  const std::string all = R"({"name":"n","useGASColor":true,"albedo":{"value":#3},"metallic":{"value":1},
    "roughness":{"value":2},"anisotropy":{"value":3},"anisotropyRotation":{"value":4},
    "normal":{"texture":1,"MADCoefficients":#6},"transparency":{"value":5},"cutoutOpacity":{"value":6},
    "cutoutFromAlbedoAlpha":true,"alphaTest":1,"specular":{"value":7},"specularTint":{"value":#3},
    "flakeCoverage":{"value":8},"flakeColor":{"value":#3},"flakeSize":{"value":9},"flakeRoughness":{"value":10},
    "clearcoat":{"value":11},"clearcoatRoughness":{"value":12},"clearcoatNormal":{"texture":2},
    "emissionEnergyNormalization":true,"emissionColor":{"value":#3},"emissionValue":2,"ior":3,
    "emissionMode":"LUMINOUS_POWER","thinWalled":true,"attenuationColor":#3,"attenuationDistance":4,
    "subsurfaceColor":#3,)";
  const std::string sheen = R"("sheen":{"value":1},)";
  const std::string of2021 = R"("subtype":"Car Paint","displacement":{"texture":3},"translucency":{"value":1},
    "sheenColor":{"value":#3},"sheenRoughness":{"value":2},"subsurfaceAnisotropy":3,)";
  const std::string of2022 = R"("flipFlop":{"value":1},"flipFlopColor":{"value":#3},"abbeNumber":2,)";
  // The 2022x set takes the keys of 2021x but not the older sheen, so the generations do not
  // simply grow.
  const std::pair<std::string, std::string> generations[] = {
      {"KVPBR", sheen}, {"KVPBR 2021x", sheen + of2021}, {"KVPBR 2022x", of2021 + of2022}};
  for (const auto& [type, own] : generations) {
    const std::string end = R"("type":")" + type + R"("})";
    ExpectKept<Material>(all + own + end);
    // Reads the keys of all generations under one type. Those foreign to the type must be dropped
    // on writing, which leaves as many top-level keys as the type's own text has.
    const Json ofAllGenerations = Read<Material>(all + sheen + of2021 + of2022 + end);
    EXPECT_EQ(ofAllGenerations.size(), Parse(all + own + end).size()) << type;
  }

  ExpectKept<Material>(
      R"({"name":"n","type":"RORIZ","shaderName":"s","activeTechnique":"t","useGASColor":true,
    "baseMaterial":1,"shaderParameters":[
    {"parameterName":"p","parameterType":"RORIZShaderParameterMatrix","parameterValue":#16}]})");
  // 4000000000 is beyond a signed 32-bit integer, so the layer has to stay unsigned; the uid below
  // is the largest 32-bit value.
  ExpectKept<MaterialApplication>(R"({"material":1,"layer":4000000000,"inheritance":"FORCE_INHERIT",
    "textureMappings":[{"parameter":"albedo","mapping":2}],"isDecalApplied":true,"isDecalAttached":false,
    "decalProjector":3})");
  ExpectKept<DecalProjector>(R"({"uid":4294967295,"operator":{"type":"SPHERICAL","transform":#16},
    "boundingShape":"SPHERE","mode":"EXPLICIT","implicitScale":#2})");
  ExpectKept<Texture>(R"({"image":1,"uWrap":"MIRRORED_REPEAT","vWrap":"CLAMP_TO_BORDER","magFilter":"LINEAR",
    "minFilter":"NEAREST_MIPMAP_LINEAR","borderColor":#4,
    "mapping":{"slot":"TEX_COORD_1","operator":{"type":"CUBIC"},"uvTransform":#9}})");
  ExpectKept<Image>(R"({"name":"n","binary":1,"byteOffset":2,"byteLength":3,"format":"ktx2",
    "usage":"NORMAL_MAP","uid":4})");
  // This is 2^53 + 1, which a double cannot hold: a detour through floating point would give
  // ...992.
  EXPECT_EQ(Read<Binary>(R"({"uri":"u","extUri":"","byteLength":9007199254740993})").byteLength,
            9007199254740993u);
}

TEST(UnitRecords, AbsentUnknownAndInfiniteValuesAreWrittenSoThatTheyReadBack) {
  // Unset members are left out, but albedo is written as null even when it is empty.
  EXPECT_EQ(Text(Material(KVPBRMaterial())), R"({"albedo":null,"type":"KVPBR"})");
  // A missing subtype is filled in on writing.
  EXPECT_EQ(Text(Read<Material>(R"({"albedo":null,"type":"KVPBR 2021x"})")),
            R"({"albedo":null,"subtype":"Generic","type":"KVPBR 2021x"})");
  EXPECT_EQ(Text(MappingDescription()), "null");
  EXPECT_EQ(Text(Texture()), R"({"image":-1})");
  // Enum values without a word of their own still get a valid one, so the written text can be read
  // again.
  EXPECT_STREQ(WordOf(LightType(-1)), "point");
  EXPECT_STREQ(WordOf(DecalProjectorMode(2)), "IMPLICIT");

  Camera camera;
  // JSON has no NaN or infinity, and the library would print them as null, which a plain number
  // refuses with error 302.
  camera.focalLength = NAN;
  camera.iso = INFINITY;
  camera.nearFar = Float2{1, INFINITY};
  camera.exposure = 0.1f;
  const Json json = camera;
  EXPECT_EQ(json.size(), 4u);
  // The float is widened to double before printing, so the digits show the float nearest to 0.1.
  EXPECT_EQ(json["exposure"].dump(), "0.10000000149011612");
  EXPECT_EQ(json["focalLength"].dump(), "0.0");
}

TEST(UnitRecords, DamagedRecordsRaiseTheErrorOfTheirDamage) {
  EXPECT_EQ(ErrorOf<Light>("3"), 305);
  EXPECT_EQ(ErrorOf<Material>("{}"), 403);
  EXPECT_EQ(ErrorOf<Light>(Lamp(R"("type":"Spot")")), 403);  // a point light, which needs its mode
  EXPECT_EQ(ErrorOf<Texture>("[]"), 304);
  // Numbers are not parsed out of strings.
  EXPECT_EQ(ErrorOf<Texture>(R"({"image":"1"})"), 302);
  EXPECT_EQ(ErrorOf<Texture>(R"({"image":1,"borderColor":null})"), 302);
  // Three numbers are too few for the four of a border colour. The next case but one has five, and
  // the surplus is ignored.
  EXPECT_EQ(ErrorOf<Texture>(R"({"image":1,"borderColor":#3})"), 401);
  // The library converts true to the number 1, and a null wrap mode or a mapping that is no object
  // is tolerated.
  EXPECT_EQ(ErrorOf<Texture>(R"({"image":true,"borderColor":#5,"uWrap":null,"mapping":3})"), 0);
  // The conversion does not work the other way: 1 is no boolean.
  EXPECT_EQ(ErrorOf<LightInstance>(R"({"light":1,"castShadows":1})"), 302);
  EXPECT_EQ(ErrorOf<MaterialApplication>(R"({"material":1,"textureMappings":{}})"), 302);
  // Unlike the image index above, a byte length does not accept a boolean.
  EXPECT_EQ(ErrorOf<Binary>(R"({"uri":"","extUri":"","byteLength":true})"), 302);
  EXPECT_EQ(ErrorOf<Material>(R"({"type":"KVPBR","albedo":3,"normal":3})"), 304);

  std::vector<Texture> textures(1);
  // The third element lacks its image. The library fills a new vector and moves it into place only
  // at the end, so the target keeps its old single element.
  EXPECT_THROW(Parse(R"([{"image":1},{"image":2},{}])").get_to(textures), Json::out_of_range);
  EXPECT_EQ(textures, std::vector<Texture>(1));
}

// Out-of-range numbers go to the nearest limit instead of overflowing, and fractions are cut
// towards zero, so -2.9 becomes -2. A format that is no string falls back to jpg.
TEST(UnitRecords, NumbersAreClampedAndShapesAreFoundByTrial) {
  EXPECT_EQ(
      Text(
          Read<Image>(R"({"binary":-2.9,"byteOffset":-1e30,"byteLength":5000000000,"format":7,"uid":1e30})")),
      R"({"binary":-2,"byteLength":2147483647,"byteOffset":-2147483648,"format":"jpg","uid":4294967295})");
  EXPECT_EQ(Read<Binary>(R"({"uri":"","extUri":"","byteLength":-1})").byteLength, 0u);
  // The double -1e300 has no finite float, so it stops at the lowest one.
  EXPECT_EQ(Read<Camera>(R"({"type":"","matrix":#16,"focalLength":-1e300})").focalLength, -FLT_MAX);

  // Pairs a value with the index of the variant alternative that it must select. The largest shape
  // that can be filled wins and surplus numbers are ignored: 17 numbers fill the matrix of 16,
  // while 15 fall back to shape 4. In [1,2,null,4] the null stops the longer shapes, leaving the
  // first two numbers. Text and a one-number array fit none and give index 0.
  const std::pair<std::string, size_t> shapes[] = {{"\"abc\"", 0}, {"#1", 0},  {"3", 1},
                                                   {"true", 1},    {"#2", 2},  {"[1,2,null,4]", 2},
                                                   {"#3", 3},      {"#15", 4}, {"#17", 5}};
  for (const auto& [value, shape] : shapes) {
    const auto material = Read<Material>(R"({"type":"RORIZ","shaderName":"","activeTechnique":"",
      "shaderParameters":[{"parameterName":"","parameterType":"","parameterValue":)" +
                                         value + "}]}");
    EXPECT_EQ(std::get<ShaderMaterial>(material).shaderParameters.at(0).parameterValue.index(), shape)
        << value;
  }

  const auto ground = [](const std::string& rest) {
    return Read<Ambiance>(Room(R"("ground":{"type":"transparent","height":5)" + rest + "}")).ground.value();
  };
  // Type and height alone do not make a ground: the optional is still set, but it holds a default
  // whose height is 0, not the 5 of the text.
  EXPECT_EQ(std::get<TransparentGround>(ground("")).height, 0);
  // The keys that are present decide here, not the type word, which is the same in both cases.
  EXPECT_EQ(ground(R"(,"reflectivity":1,"glossiness":1,"shadowIntensity":1,"material":2)").index(), 1u);
}

TEST(UnitDocument, IsPrintedWithItsHeaderAndNamedBlocksOrNotAtAll) {
  char bytes[] = "12345";
  // The second block has no name and gets one from its index, Binary_1, both in the text and in
  // the stored block.
  const std::vector<Binary> binaries = {{"own", "", 2, bytes}, {"", "", 5, bytes}};
  SerializedData data;
  PrintDocument({.content = ContentType::Texture}, {{"name", "é😀"}}, binaries, data);
  const std::string text =
      R"({"binaries":[{"byteLength":2,"extUri":"","uri":"own"},)"
      R"({"byteLength":5,"extUri":"","uri":"Binary_1"}],)"
      R"("header":{"content":"texture","generator":"ZedUvovAza","version":"4.0"},"name":"é😀"})";
  EXPECT_EQ(data.json.ConvertToChar(), text);
  EXPECT_TRUE(HasArrayMember(ParseDocument(data), "binaries"));
  EXPECT_FALSE(HasArrayMember(ParseDocument(data), "header"));

  // The byte 0xFF is not valid UTF-8, so printing throws. Text and blocks must then both be those
  // of the earlier call, never a mixture.
  EXPECT_THROW(PrintDocument({}, {{"name", "\xff"}}, binaries, data), Json::type_error);
  EXPECT_EQ(data.json.ConvertToChar(), text);
  ASSERT_EQ(data.binaries.size(), 2u);
  EXPECT_EQ(data.binaries[1].name, "Binary_1");
}

TEST(UnitDocument, DeepNestingIsAParseError) {
  const auto nested = [](int depth) {
    // Wraps a string in the given number of arrays. The string holds an escaped quote and two
    // brackets, which must not count as nesting; otherwise the deepest allowed document would be
    // refused.
    return SerializedData{(std::string(depth, '[') + R"("\"[[")" + std::string(depth, ']')).c_str(), {}};
  };
  EXPECT_NO_THROW(ParseDocument(nested(MaxDocumentDepth)));
  EXPECT_THROW(ParseDocument(nested(MaxDocumentDepth + 1)), Json::parse_error);
}

TEST(UnitDocument, BinariesAreFoundAmongTheBuffersOrByTheHost) {
  struct Host : CallbackHandler {
    uint32_t GetExternalImageId(const IVisTexturePtr&, std::string&) override { return 0; }
    bool IsExternalImage(uint32_t, const IVisTexturePtr&) override { return false; }
    IVisTexturePtr GetTexture(const std::string&) override { return {}; }
    void OnTextureCreated(const IVisTexturePtr&) override {}
    void AdjustImageExportSettings(QORGraphicMaterial*, ImageExportSettings*) override {}
    BinaryBuffer ResolveExternalBinary(const std::string& uri) override {
      // The pointer is set in either case, so only the size of 0 tells that the lookup failed.
      return {"", bytes, uri == "far" ? 3u : 0u};
    }
    char bytes[3] = {};
  } host;
  char first[2], second[1];
  // Fields are the name, the external name and the expected length. The last two also match a
  // buffer called "a", but their external name takes precedence.
  std::vector<Binary> binaries = {{"a", "", 100}, {"b", "", 7}, {"a", "far"}, {"a", "lost"}};
  // Of two buffers with the same name the first is used, and its real size of 2 replaces the
  // stated 100. Without a host, external binaries stay unresolved.
  ResolveBinaries(binaries, {{"a", first, 2}, {"a", second, 1}}, nullptr);
  EXPECT_EQ(binaries[0].data, first);
  EXPECT_EQ(binaries[0].byteLength, 2u);
  EXPECT_FALSE(binaries[1].data || binaries[2].data);

  testing::internal::CaptureStdout();
  // Only the failed external lookup is reported; the plain names that no buffer matches cause no
  // output.
  ResolveBinaries(binaries, {}, &host);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "Warning: Failed to resolve external binary with uri: lost\n");
  EXPECT_EQ(binaries[2].data, host.bytes);
  // The external name has replaced "a" as the uri.
  EXPECT_EQ(binaries[2].uri, "far");
  EXPECT_FALSE(binaries[3].data);
}

TEST(UnitDocument, IsStoredAsAStreamOrAPackage) {
  char bytes[] = "12345";
  const SerializedData data{"[1]", {{"block", bytes, 5}}};
  // The length 6 in four bytes, low byte first, then "[1]" with two bytes per character. Zeros pad
  // the text from offset 10 to 12 and the block from 17 to 20. The octal escapes have three digits
  // before a 1 so that the digit is not absorbed.
  const std::string expected("\6\0\0\0[\0001\0]\0\0\00012345\0\0\0", 20);
  char* stream;
  uint32_t size;
  BuildStrovStreamBuffer(data.json, data.binaries, stream, size);
  EXPECT_EQ(std::string(stream, size), expected);
  ::operator delete(stream);

  const TemporaryDirectory folder;
  EXPECT_EQ(WriteStrovStreamToFile(data, folder.Path("s").c_str(), FileExportMode::SingleStream), S_OK);
  EXPECT_EQ(folder.Read("s"), expected);
  EXPECT_EQ(WriteStrovStreamToFile(data, folder.Path("z").c_str(), FileExportMode::ZipPackage), S_OK);
  // A zip archive stores entry names uncompressed, so they can be searched for in the raw bytes.
  EXPECT_THAT(folder.Read("z"),
              testing::AllOf(testing::HasSubstr("manifest.json"), testing::HasSubstr("block")));
  // A package without entries is refused.
  EXPECT_EQ(WriteStrovZipPackage(folder.Path("empty").c_str(), {}), E_FAIL);
}

}  // namespace
