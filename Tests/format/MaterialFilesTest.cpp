// Physically based materials, physical materials and effects in files.

#include <gmock/gmock.h>
#include <random>
#include <set>

#include "FileScene.h"
#include "System/QORInstantiateComponent.h"
#include "materialmodels/QORIPhysicalMaterial.h"
#include "materials/QORMaterialApplication.h"
#include "materials/QORPhysicalMaterialHolder.h"
#include "materials/QORPhysicalSection.h"
#include "materials/QORShaderAbstractionManager.h"
#include "materials/QORShaderEffectAbstraction.h"
#include "materials/QORVisFrontBackMaterial.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialHolder.h"
#include "materials/VisMaterialMapping.h"
#include "materials/VisMaterialModel.h"
#include "materials/VisMaterialPrivateFactory.h"
#include "materials/VisMaterialSerializer.h"
#include "materials/VisMaterialValues.h"
#include "reps/QOR3DBagRep.h"
#include "stream/QORStreamer.h"
#include "support/ForgedFile.h"
#include "support/Held.h"
#include "support/OwnProcess.h"
#include "support/ReportCapture.h"
#include "support/Stage.h"
#include "support/TemporaryDirectory.h"
#include "textures/IVisTexture.h"
#include "textures/QORPixelImageManager.h"
#include "textures/QORTexturePixelImage.h"
#include "textures/VisTexture.h"
#include "textures/VisTextureFactory.h"

namespace {

using namespace testing;
using namespace VisMaterialValues;
using Sampler = VisMaterialTextureSampler;

// Builds materials of four kinds, sends them through a serializer or a saved file, and checks what
// comes back: type, values, textures, sharing between places, and reports. The document tests use
// an in-memory store and no scene file. Scene supplies rows of squares for most of the file tests,
// which call Save, then Load, then look at places through Worn and Wrapped or compare pictures
// from DrawMaterials. Environment variables and lists of loaded images are shared state, so tests
// set them before the load that should see them and clear them where a later load could be misled.
const VisMaterialPrivateFactory factory;

// The 2 x 2 RGB image has 12 bytes. Every third one is red and the rest are i * 20, so the pixels
// are (red, 20, 40), (red, 80, 100), (red, 140, 160) and (red, 200, 220). The largest value, 220,
// still fits a byte, and two images differ exactly when their reds do.
Held<QORPixelImage> MakeImage(unsigned char red) {
  Held<QORPixelImage> image(new QORPixelImage(2, 2, RGB));
  for (int i = 0; i < 12; ++i) image->GetPixelsToModify()[i] = i % 3 == 0 ? red : i * 20;
  return image;
}

// Tests compare loaded textures by == with new ones made here, so the argument serves as the
// identity of a picture: 200 is the file of a Scene, 128 its bumps, 7 a replacement.
IVisTexturePtr MakeTexture(unsigned char red) {
  return VisTextureFactory::CreateTexture(MakeImage(red).get(), true, true);
}

// Keeps the text, and the textures as they are.
struct Document : VisMaterialSerializer {
  // Lives outside the Document, which is a temporary in each use. What one Document writes is
  // still there for the next one to read.
  struct Store {
    std::string text;
    std::vector<IVisTexturePtr> textures;
  };

  explicit Document(Store& store) : store(store) {}
  void DrvWriteRoot(const VisJSONValue& root) override { store.text = VisCompactJSONWriter::Write(root); }
  void DrvReadRoot(VisJSONValue& root) override { VisJSONReader::Parse(store.text, root); }
  // The range is the texture's index in the store and the one after it. With A stored, B gets 1
  // and 2 and is appended; A again gets 0 and 1 and nothing is added. The index must be taken
  // before push_back, since "not found" equals the old size, which is where the new texture lands.
  int DrvStoreImageData(const IVisTexturePtr& texture, unsigned& begin, unsigned& end, QORString&) override {
    begin = std::ranges::find(store.textures, texture) - store.textures.begin(), end = begin + 1;
    if (begin == store.textures.size()) store.textures.push_back(texture);
    return static_cast<int>(begin);
  }
  // An index past the end gives a null texture instead of reading outside the vector.
  IVisTexturePtr DrvLoadImageData(unsigned begin, unsigned) override {
    return begin < store.textures.size() ? store.textures[begin] : IVisTexturePtr();
  }

  Store& store;
};

// Takes the store by value, so reading can't alter the caller's text. The copied pointers still
// refer to the same textures, which lets a test compare them by identity. The result is empty if
// UnStream leaves the pointer null.
Held<VisMaterial> Read(Document::Store store) {
  VisMaterial* material = nullptr;
  Document(store).UnStream(material);
  return Held<VisMaterial>(material);
}

// Fills each supported model with distinct values, writes it, reads it and writes it again. Equal
// texts show that nothing was lost on the way; the checks after that cover what the text alone
// can't prove, such as samplers and the texture objects themselves.
TEST(MaterialDocuments, OfAllModelsReadBackEqual) {
  const IVisTexturePtr textures[] = {MakeTexture(1), MakeTexture(2)};
  VisMaterialTextureSamplerWithTransform sampler{Sampler()};
  sampler.SetTransform(Sampler::Components{2, 0, 0, 3, 0.5f, 0.25f});
  sampler.minFilter = Sampler::eNearest, sampler.mipFilter = Sampler::eNone,
  sampler.wrapV = Sampler::eMirrorOnce;
  sampler.borderColor = {0.1f, 0.2f, 0.3f, 0.4f};
  ReportCapture reports;
  for (const auto& desc : VisMaterialModelVersion::TypeDesc::supportedMaterialModelVersions) {
    SCOPED_TRACE(desc.GetLabel().ConvertToChar());
    const Held<VisMaterial> material(factory.CreateMaterial(factory.GetMaterialModel(desc)));
    std::vector<int> textured;
    for (int i = 0; i < material->GetNumberOfParameters(); ++i) {
      VisMaterialParameter parameter;
      material->GetMaterialModel()->GetParameter(i, parameter);
      // The search returns a position, so 0 also means found and only a negative result lets the
      // parameter through.
      if (parameter.GetName().SearchSubString("UvTransform") >= 0) continue;
      // The first component carries the index, so values that end up at a neighbouring parameter
      // are noticed. Index 7 gets 7.1, which the integer parameter PLMID gives back as 7 below;
      // that check depends on PLMID being at index 7 in each model.
      Set(*material, i, {i + 0.1f, 2, 3, 4});
      if (parameter.IsMADSupported() && i % 3 == 0)
        parameter.GetNumberOfElements() == 1 ? material->SetParameterMADModifier1f(i, 0.3f, i)
                                             : material->SetParameterMADModifier3f(i, {1, 2, 3}, {4, 5, 6});
      if (!parameter.IsTexturable() || i % 2) continue;
      // Textures go to even indices only and alternate: 0 and 4 get the first, 2 and 6 the second.
      // Several parameters thus share a texture, and odd ones show a value without any.
      material->SetParameterTexture(i, textures[i / 2 % 2]);
      material->SetParameterSampler(i, sampler);
      textured.push_back(i);
    }
    // Drops what was reported while the material was being filled, so that the check at the end
    // judges only the writing and reading.
    reports.Take();
    Document::Store first, second;
    Document(first).Stream(material.get());
    const Held<VisMaterial> read = Read(first);
    ASSERT_TRUE(read);
    // Starts from an empty store. The texture indices in both texts agree only if the textures are
    // met in the same order again.
    Document(second).Stream(read.get());
    EXPECT_EQ(first.text, second.text);
    for (const int i : textured) {
      Sampler readSampler;
      read->GetParameterSampler(i, readSampler);
      EXPECT_TRUE(readSampler == sampler && GetDrawnTexture(*read, i) == textures[i / 2 % 2]) << i;
      VisMaterialParameter parameter;
      material->GetMaterialModel()->GetParameter(i, parameter);
      float value[4] = {}, readValue[4] = {};
      material->GetParameterValuesf(i, value, parameter.GetNumberOfElements());
      read->GetParameterValuesf(i, readValue, parameter.GetNumberOfElements());
      // A texture covers the parameter's own value, which must nevertheless survive the round
      // trip.
      EXPECT_EQ(readValue[0], value[0]) << "below the texture " << i;
    }
    int id[4] = {};
    read->GetParameterValuesi(read->GetParameterIndex("PLMID"), id, 4);
    EXPECT_THAT(id, ElementsAre(7, 2, 3, 4));
    EXPECT_THAT(reports.Texts(), IsEmpty());
  }
}

TEST(MaterialDocuments, KeepInfinityAndReportWhatIsWrong) {
  const Held<VisMaterial> material(factory.CreateMaterial(factory.GetKVPBRModel_Latest()));
  const int ior = material->GetParameterIndex("ior");
  SetFloat(*material, ior, INFINITY);
  Document::Store store;
  Document(store).Stream(material.get());
  // JSON has no number for infinity, so the bound accepts infinity itself or a float close to the
  // largest one, about 3.4e38.
  EXPECT_GT(GetFloat(*Read(store), ior), 1e38f);

  // Puts the given members into a document that has one material and one texture entry. That
  // entry's image is a number instead of an object, so texture 0 exists but fails at its image,
  // while texture 1 is past the end and fails earlier.
  const auto with = [](std::string members) {
    return R"({"textures": [{"image": 7}], "materials": [{"type": "Visu.KVPBR@22x", )" + members + "}]}";
  };
  const std::pair<std::string, const char*> cases[] = {
      {"[]", "m_RootNode.IsObject()"},
      {R"({"materials": []})", "matRoot.IsObject()"},
      {R"({"materials": [{"type": "Wood"}]})", "pModel"},
      {with(R"("albedo": {"value": [1, 2]})"), "iNode.Size() == nbElem"},
      {with(R"("albedo": {"texture": 1})"), "texNode.IsObject()"},
      {with(R"("albedo": {"texture": 0})"), "imageNode.IsObject()"},
      {with(R"("subtype": "one")"), "iNode.IsInt()"}};
  for (const auto& [text, report] : cases) {
    ReportCapture reports;
    // The material is dropped at once; only the reports count. Contains allows further reports, as
    // one wrong node may lead to others.
    Read({text, {}});
    EXPECT_THAT(reports.Texts(), Contains(report)) << text;
  }
}

// Squares in a row, which wear each material twice.
struct Scene {
  // Count is the number of kinds and also the distance between the two uses of a material: the
  // kind of a place is place % Count, so Physical is worn at 1 and 5.
  enum Place { Legacy, Physical, Layered, Effect, Count };

  // The members are ready before this body runs, so the directory and the path of the picture can
  // be used here. The first entry of the install path doesn't exist, so glow.json is found only if
  // the search goes on to the second. The variable belongs to the whole process: the newest Scene
  // sets it, and the first one destroyed clears it for all.
  Scene() : root(QOR3DBagRep::CreateRep()) {
    setenv("QORInstallPath", ("/nowhere;" + directory.Path()).c_str(), 1);
    MakeImage(200)->WriteToFile("PNG", picture.c_str());
    directory.Write("glow.json", R"({"inherits": "BaseShaded", "parameters": [
        {"name": "tint", "type": "float3"}, {"name": "map", "type": "texture"}]})");
    AddRow(0);
  }
  ~Scene() { unsetenv("QORInstallPath"); }

  // With materials of its own, which bear its number. All rows show the same pictures.
  void AddRow(float number) {
    // The number goes into tint as 1 + number, into bumpScale and into abbeNumber, which lets
    // CheckLargeScene tell the rows apart after loading. Row 0 has the tint (1, 2, 3).
    const Held<QORGraphicMaterial> legacy(new QORGraphicMaterial), effect(new QORGraphicMaterial);
    legacy->SetMaterialPropertiesActivation(1);
    effect->setShaderFileName(directory.Path("glow.json").c_str(), nullptr);
    effect->setParameterFloat3(effect->getParameter("tint"), 1 + number, 2, 3);
    effect->setParameterString(effect->getParameter("map"), picture.c_str(), 0);

    const Held<QORPhysicalMaterialHolder> holder(new QORPhysicalMaterialHolder);
    QORIPhysicalMaterial& physical = *holder->GetMaterial();
    physical.SetParameter(KLT::ParameterFloat3::eDiffuse, picture.c_str());
    // Emissive and fresnelCoefficient get the same image object, and CheckVersions expects them to
    // share one texture after conversion too.
    physical.SetParameter(KLT::ParameterFloat3::eEmissive, image.get());
    physical.SetParameter(KLT::ParameterFloat3::eFresnelCoefficient, image.get());
    for (const auto channel : {KLT::ParameterFloat3::eDiffuse, KLT::ParameterFloat3::eEmissive,
                               KLT::ParameterFloat3::eFresnelCoefficient})
      physical.SetParameterMode(channel, KLT::ParameterMode::eTexture);
    physical.SetParameter(KLT::ParameterFloat::eOpacity, 1.0f);
    physical.SetParameter(KLT::ParameterFloat::eBumpScale, number);
    physical.SetMappingOperator(KLT::MappingOperator::ePlanar);

    const Held<VisMaterial> layered(factory.CreateMaterial(factory.GetKVPBRModel_Latest()));
    SetColor(*layered, layered->GetParameterIndex("albedo"), {0.2f, 0.4f, 0.6f});
    SetFloat(*layered, layered->GetParameterIndex("abbeNumber"), number);
    layered->SetParameterTexture(layered->GetParameterIndex("normal"), bumps);
    for (int place = 0; place < 2 * Count; ++place) {
      // Each place gets a wrapper of its own around the same layered material. The two Layered
      // places therefore differ in the worn object and agree only in what Wrapped returns, unlike
      // the other three kinds, whose material itself is shared.
      const Held<QORGraphicMaterial> wrapper(factory.CreateGraphicMaterialWrapper(layered.get()));
      QORGraphicMaterial* const materials[] = {legacy.get(), holder.get(), wrapper.get(), effect.get()};
      Add(materials[place % Count], place);
    }
  }

  // The place sets only the position: 0 is at x = -1.5 and 7 at 1.3. The index among the children
  // follows from the order of the calls, so an extra square is found at 8 only if it is added
  // right after the first row.
  void Add(QORGraphicMaterial* material, int place) {
    QOR3DRep* const square = MakeSquare(place * 0.4f - 1.5f, 0, 0, 0.2f, 0x808080FF);
    square->AddMaterialApplication({material, 1, 0});
    static_cast<QOR3DBagRep&>(*root).AddChild(*square);
  }

  // The order of these members matters: picture needs directory when it is initialised, and root,
  // being last, is destroyed before the images and the directory.
  const TemporaryDirectory directory;
  const std::string picture = directory.Path("wood.png");
  const Held<QORPixelImage> image = MakeImage(90);
  const IVisTexturePtr bumps = MakeTexture(128);
  const Root root;
};

// Dereferences without a check, so the child must have a material application with a graphic
// material.
QORGraphicMaterial& Worn(QORRep& root, int place) {
  return *Child(root, place).GetMaterialApplication()->GetGraphicMaterial();
}

// The cast is unchecked. Call this only where the worn material is known to be a holder, which
// GetMatType shows as REVisMaterial.
VisMaterial* Wrapped(QORRep& root, int place) {
  return static_cast<VisMaterialHolder&>(Worn(root, place)).GetVisMaterial();
}

// Puts the material applications on new squares, at the positions that Scene::Add uses, instead of
// drawing the root. Differences between two pictures thus come from the materials and not from the
// loaded geometry.
std::vector<uint32_t> DrawMaterials(QORRep& root) {
  Stage stage;
  stage.GetSupport().SetViewMode(QORViewMaterials, 1);
  for (int place = 0; place < root.GetChildren()->Size(); ++place) {
    QOR3DRep* const square = MakeSquare(place * 0.4f - 1.5f, 0, 0, 0.2f, 0x808080FF);
    square->AddMaterialApplication(*Child(root, place).GetMaterialApplication());
    stage.Add(square);
  }
  stage.Draw();
  return stage.GetPixels();
}

// Saves for the default target, 0, and for versions on both sides of two limits. From 210042100
// on, all kinds are kept; from 210041700 on, Layered becomes plain; below that, Physical does too.
// The argument is the type that Physical has wherever it isn't plain.
void CheckVersions(QORGraphicMaterialType physicalBecomes) {
  for (const int version :
       {0, 210042100, 210042099, 210041930, 210041929, 210041701, 210041700, 210041699, 210021319}) {
    SCOPED_TRACE(version);
    const Scene scene;
    const bool hasDocuments = version == 0 || version >= 210042100,
               hasSections = version == 0 || version >= 210041700;
    ReportCapture reports;
    const std::string file = Save(*scene.root, version);
    // One report for each kind that the version can't hold: none for 210042100, one for 210042099,
    // two for 210041699.
    EXPECT_EQ(reports.Texts().size(), size_t{!hasDocuments} + !hasSections);
    const std::vector<uint32_t> picture = DrawMaterials(*scene.root);
    // With the source file gone and the list of loaded images emptied, the textures have to come
    // from the saved file.
    std::filesystem::remove(scene.picture);
    QORTexturePixelImage::EmptyList();

    const Root root(Load(file, 4).root);
    ASSERT_TRUE(root);
    EXPECT_EQ(Worn(*root, Scene::Physical).GetMatType(), hasSections ? physicalBecomes : QORPlainMaterial);
    EXPECT_EQ(Worn(*root, Scene::Layered).GetMatType(), hasDocuments ? REVisMaterial : QORPlainMaterial);
    // Layered is missing here because its two places wear separate wrappers; the wrapped material
    // is compared further down.
    for (const int place : {Scene::Legacy, Scene::Physical, Scene::Effect})
      EXPECT_EQ(&Worn(*root, place), &Worn(*root, place + Scene::Count));
    // The ones stand in for a white diffuse colour where sections exist, so the sum is 3 without a
    // query. Only the plain replacement is asked for its colour, which must be white in order not
    // to tint the texture.
    float x = 1, y = 1, z = 1;
    if (!hasSections) Worn(*root, Scene::Physical).GetColor(QORDiffuseColor, x, y, z);
    EXPECT_EQ(x + y + z, 3);  // the texture shows in its own colours
    const QORGraphicMaterial& effect = Worn(*root, Scene::Effect);
    const char* map = nullptr;
    effect.getParameterFloat3(effect.getParameter("tint"), x, y, z);
    effect.getParameterString(effect.getParameter("map"), map);
    EXPECT_EQ(x + y + z, 6);
    EXPECT_TRUE(map && QORShaderAbstractionManager::CreateTexture(map) == MakeTexture(200));
    EXPECT_THAT(reports.Texts(), IsEmpty());
    // Without documents, Layered is a plain material, and Wrapped would cast it to the wrong type.
    if (!hasDocuments) continue;
    EXPECT_EQ(Wrapped(*root, Scene::Layered), Wrapped(*root, Scene::Layered + Scene::Count));
    EXPECT_TRUE(DrawMaterials(*root) == picture);
    if (physicalBecomes != REVisMaterial) continue;
    const VisMaterial& converted = *Wrapped(*root, Scene::Physical);
    EXPECT_EQ(GetDrawnTexture(converted, converted.GetParameterIndex("emissive")).Get(),
              GetDrawnTexture(converted, converted.GetParameterIndex("fresnelCoefficient")).Get());
  }
}

TEST(MaterialFiles, HoldAllKindsInAllVersions) {
  CheckVersions(REVisMaterial);
}

// Runs the same versions, but Physical must stay a physical material. CheckVersions then leaves
// out its last comparison, which needs a converted material.
TEST(MaterialFiles, KeepPhysicalMaterialsOnRequest) {
  ExpectNoFailureWith("QORDontUnstreamPhysMatToVisMat", "", [] { CheckVersions(REPhysicalMaterial); });
}

TEST(MaterialFiles, ACopySharesTexelsUntilOneSideChangesThem) {
  const Scene scene;
  const Root copy(QORCopyRep(scene.root.get()));
  ASSERT_TRUE(copy);
  EXPECT_TRUE(DrawMaterials(*copy) == DrawMaterials(*scene.root));
  const VisMaterial& layered = *Wrapped(*copy, Scene::Layered);
  const IVisTexturePtr bumps = GetDrawnTexture(layered, layered.GetParameterIndex("normal"));
  // Before the change, both textures refer to the same texels. Update on the copy's texture must
  // then give it texels of its own, or the scene's bumps would turn into image 7 as well.
  EXPECT_EQ(VisTexture::GetSharedTexels(*bumps), VisTexture::GetSharedTexels(*scene.bumps));
  bumps->Update(MakeImage(7).get(), 1, true, true);
  EXPECT_TRUE(bumps == MakeTexture(7) && scene.bumps == MakeTexture(128));
}

// Small files are read by one thread, however many are allowed.
void CheckLargeScene(bool converts) {
  constexpr int Rows = 400, RowLength = 2 * Scene::Count;
  Scene scene;
  // Starts at 1 because the constructor has already added row 0. This makes 400 rows of 8 squares,
  // or 3200 places.
  for (int row = 1; row < Rows; ++row) scene.AddRow(row);
  const std::string file = Save(*scene.root);
  // Guards the purpose of the test: a file of 1 MiB or less might be read by one thread, and the
  // checks below would say nothing about several.
  ASSERT_GT(file.size(), 1u << 20);
  constexpr int PaddedVersion = 210042530;
  if (converts) {
    // The file for the default target must take less than half the room of the one for
    // PaddedVersion.
    EXPECT_LT(2 * file.size(), Save(*scene.root, PaddedVersion).size());
  }
  std::filesystem::remove(scene.picture);
  QORTexturePixelImage::EmptyList();
  ReportCapture reports;
  const Root root(Load(file, 4).root);
  ASSERT_TRUE(root);

  // Sets of addresses count distinct objects. For a holder the wrapped material is counted,
  // because the holders differ from place to place even where they share it.
  std::set<const void*> materials, pictures;
  for (int row = 0; row < Rows; ++row) {
    const int first = row * RowLength;
    for (int place = first; place < first + RowLength; ++place)
      materials.insert(Worn(*root, place).GetMatType() == REVisMaterial
                           ? static_cast<void*>(Wrapped(*root, place))
                           : &Worn(*root, place));
    const VisMaterial& layered = *Wrapped(*root, first + Scene::Layered);
    ASSERT_EQ(GetFloat(layered, layered.GetParameterIndex("abbeNumber")), row);
    pictures.insert(GetDrawnTexture(layered, layered.GetParameterIndex("normal")).Get());

    const QORGraphicMaterial& effect = Worn(*root, first + Scene::Effect);
    // Starts at -1, which no row expects, so a value that was never read can't pass.
    float number = -1, y, z;
    effect.getParameterFloat3(effect.getParameter("tint"), number, y, z);
    ASSERT_EQ(number, 1 + row);

    QORGraphicMaterial& worn = Worn(*root, first + Scene::Physical);
    // Has to come before the casts below, which rely on the type; ASSERT leaves the function if it
    // is wrong.
    ASSERT_EQ(worn.GetMatType(), converts ? REVisMaterial : REPhysicalMaterial);
    if (converts) {
      const VisMaterial& converted = *Wrapped(*root, first + Scene::Physical);
      number = GetFloat(converted, converted.GetParameterIndex("bumpScale"));
      pictures.insert(GetDrawnTexture(converted, converted.GetParameterIndex("emissive")).Get());
    } else {
      const QORIPhysicalMaterial& physical = *static_cast<QORPhysicalMaterialHolder&>(worn).GetMaterial();
      physical.GetParameter(KLT::ParameterFloat::eBumpScale, number);
      pictures.insert(physical.GetPixelImage(KLT::ParameterFloat3::eEmissive));
    }
    ASSERT_EQ(number, row);
  }
  // Each material is worn twice, so 3200 places give 400 * 4 = 1600 objects. The pictures are only
  // two, the bumps and the emissive image, shared by all rows.
  EXPECT_EQ(materials.size(), size_t{Rows} * Scene::Count);
  EXPECT_THAT(pictures, AllOf(SizeIs(2), Not(Contains(nullptr))));
  EXPECT_THAT(reports.Texts(), IsEmpty());
}

TEST(MaterialFiles, ThreadsKeepMaterialsApartAndPicturesShared) {
  CheckLargeScene(true);
}

TEST(MaterialFiles, ThreadsDoSoWithoutConversionToo) {
  ExpectNoFailureWith("QORDontUnstreamPhysMatToVisMat", "", [] { CheckLargeScene(false); });
}

TEST(MaterialFiles, ReportWhatTheyLeaveOut) {
  Scene scene;
  // Takes the scene's directory off the install path, so glow.json can't be found there any more
  // and the effect comes back without its shader. The empty holder added next is the second thing
  // to be reported.
  setenv("QORInstallPath", "/nowhere;", 1);
  scene.Add(Held<QORGraphicMaterial>(new VisMaterialHolder).get(), 8);
  ReportCapture reports;
  const Root root(Load(Save(*scene.root)).root);
  EXPECT_THAT(reports.Texts(), ElementsAre(HasSubstr("effects"), HasSubstr("without a material")));
  ASSERT_TRUE(root);
  EXPECT_FALSE(Worn(*root, Scene::Effect).IsShader());
  EXPECT_EQ(Worn(*root, 8).GetMatType(), QORPlainMaterial);

  // Its constructor sets the install path again, so the effects are found this time. The added
  // square is child 8, and the row after it takes 9 to 16.
  Scene sided;
  sided.Add(Held<QORGraphicMaterial>(new QORVisFrontBackMaterial).get(), 8);
  sided.AddRow(1);
  const Root plain(Load(Save(*sided.root)).root);
  EXPECT_THAT(reports.Texts(), Contains(HasSubstr("written as a default material")));
  ASSERT_TRUE(plain);
  EXPECT_EQ(Worn(*plain, 8).GetMatType(), QORPlainMaterial);

  ExpectNoFailureWith("VisuIgnorePLMMaterial", "1", [] {
    const Scene marked;
    Worn(*marked.root, Scene::Legacy).SetPLMMaterial(1);
    const Root read(Load(Save(*marked.root)).root);
    // The marked material is worn at places 0 and 4, and both must come back without one. The plus
    // turns the enumerator into an int, since the braces need a single type.
    for (const int place : {0, +Scene::Count}) EXPECT_FALSE(Child(*read, place).GetGraphicMaterial());
    EXPECT_TRUE(Child(*read, Scene::Layered).GetGraphicMaterial());
  });
}

// The effect's own file gives tint a green default. The first .rsc file maps tint to diffuse and
// inherits from the second, which sets fresnelCoefficient to 0 and opacity to 1. The square should
// therefore be pure green, which shows that both files were applied.
TEST(MaterialFiles, TemplatesComeOutAsPhysicalMaterials) {
  Scene scene;
  scene.directory.Write("QBK_basic",
                        R"({"parameters": [{"name": "tint", "type": "color", "default": [0, 1, 0, 1]}]})");
  scene.directory.Write("QBK_basic_UnstreamQMV_WEQ.rsc",
                        "InheritsFrom=parent\ndiffuse.ParameterUniform=tint\n");
  scene.directory.Write("parent_UnstreamQMV_WEQ.rsc",
                        "fresnelCoefficient.DefaultValue=0 0 0\nopacity.DefaultValue=1\n");
  const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
  const std::filesystem::path before = std::filesystem::current_path();
  // The name QBK_basic is relative, so the working directory must be the scene's while the effect
  // is looked up. It is restored right after, as it belongs to the whole process.
  std::filesystem::current_path(scene.directory.Path());
  material->setShaderFileName("QBK_basic", nullptr);
  std::filesystem::current_path(before);
  scene.Add(material.get(), 8);
  setenv("QORInstallPath", "QBK", 1);
  // The install path no longer names the scene's directory, so this variable has to lead to the
  // .rsc files.
  setenv("QORGraphicPath", scene.directory.Path().c_str(), 1);
  const ReportCapture reports;
  const Root root(Load(Save(*scene.root)).root);
  unsetenv("QORGraphicPath");
  ASSERT_TRUE(root);
  EXPECT_EQ(Worn(*root, 8).GetMatType(), REPhysicalMaterial);
  EXPECT_EQ(DrawMaterials(*root)[Stage::Height / 2 * Stage::Width + 185], 0x00FF00FFu);
}

// Gives an empty string if the effect sets no value. Use the pointer only while the root exists:
// callers pass a temporary Root and finish with the text within the same expression.
const char* GetMap(QORRep& root) {
  const QORGraphicMaterial& effect = Worn(root, Scene::Effect);
  const char* map = "";
  return effect.getParameterString(effect.getParameter("map"), map), map;
}

TEST(MaterialFiles, TheCacheKeepsPicturesApartAndLosesOnlyItsOwn) {
  const auto readName = [](const Scene& scene) {
    return std::string(GetMap(*Root(Load(Save(*scene.root)).root)));
  };
  const TemporaryDirectory cache;
  setenv("QORTemp", cache.Path().c_str(), 1);
  // The temporary Scene is gone after this statement, so the texture checked below can only come
  // from the cache.
  const std::string first = readName(Scene());
  const Scene other;
  // Replaces the picture before it is saved. Both scenes now have a wood.png with different
  // texels, and the cache must not let the second overwrite the first.
  MakeImage(7)->WriteToFile("PNG", other.picture.c_str());
  const std::string second = readName(other);
  unsetenv("QORTemp");
  EXPECT_THAT(first, AllOf(StartsWith(cache.Path("QMVResources")), EndsWith("wood.png")));
  EXPECT_TRUE(QORShaderAbstractionManager::CreateTexture(first.c_str()) == MakeTexture(200));
  EXPECT_TRUE(QORShaderAbstractionManager::CreateTexture(second.c_str()) == MakeTexture(7));

  ExpectNoFailureWith("PHYSICAL_MAT_CLEAN_CACHE_AFTER_UNSTREAM", "", [&] {
    const Scene scene;
    readName(scene);
    EXPECT_TRUE(std::filesystem::exists(scene.picture));
  });
  // A trailing number is passed over if an extension precedes it, so img.png.2 is PNG, but img.2
  // has only the number to give.
  for (const auto& [name, format] :
       {std::pair("a.jpg", "JPEG"), {"img.png.2", "PNG"}, {"img.2", "2"}, {"img", ""}})
    EXPECT_STREQ(QORShaderAbstractionManager::ShaderParamRetrieveTextureExtension(name).ConvertToChar(),
                 format);
}

TEST(MaterialFiles, ASourceThatChangedSinceItWasCachedWins) {
  const TemporaryDirectory cache;
  const Scene scene;
  const std::string file = Save(*scene.root);
  setenv("QORTemp", cache.Path().c_str(), 1);
  const auto readTexture = [&] {
    return QORShaderAbstractionManager::CreateTexture(GetMap(*Root(Load(file).root)));
  };
  EXPECT_TRUE(readTexture() == MakeTexture(200));
  MakeImage(7)->WriteToFile("PNG", scene.picture.c_str());
  // Moves the time stamp an hour ahead, since two writes in quick succession may bear the same
  // time and the change would go unnoticed.
  std::filesystem::last_write_time(scene.picture,
                                   std::filesystem::last_write_time(scene.picture) + std::chrono::hours(1));
  // Repeated because the first read may renew the cache, and the reads after it must not return to
  // the old texels.
  for (int again = 0; again < 3; ++again) EXPECT_TRUE(readTexture() == MakeTexture(7)) << again;
  unsetenv("QORTemp");
}

TEST(MaterialFiles, ProceduralTexturesFillOnlyPicturesOfTheirSize) {
  constexpr char Name[] = "noise.proc";
  const TemporaryDirectory cache;
  const Scene scene;
  QORGraphicMaterial& effect = Worn(*scene.root, Scene::Effect);
  const Held<QORTexturePixelImage> noise(new QORTexturePixelImage(*MakeImage(33)));
  noise->SetPathName(Name);
  QORTexturePixelImage::AddList(noise.get());
  effect.setParameterString(effect.getParameter("map"), Name, 0);
  const std::string file = Save(*scene.root);
  setenv("QORTemp", cache.Path().c_str(), 1);
  for (const unsigned side : {2, 1}) {
    // Forgets the noise that was saved and the picture of the previous round, so that the only
    // image of this name is the one generated next, with the size of this round.
    QORTexturePixelImage::EmptyList();
    QORPixelImageManager::RemoveImage(Name);
    const Held<QORPixelImage> existing(QORPixelImageManager::GenerateImage(Name, side, side, RGB));
    existing->GetPixelsToModify()[0] = 1;
    const Root root(Load(file).root);
    EXPECT_STREQ(GetMap(*root), Name);
    // The saved picture is 2 x 2 with red 33. An existing image of that size is filled; the 1 x 1
    // image keeps the 1 that was put there as a mark.
    EXPECT_EQ(existing->GetPixelsToRead()[0], side == 2 ? 33 : 1);
  }
  QORPixelImageManager::RemoveImage(Name);
  unsetenv("QORTemp");
}

TEST(MaterialFiles, EffectsMayComeFromAProvider) {
  struct Provider : QORIShaderEffectProvider {
    QORIShaderEffect* GetEffect(const QORUnicodeString& uuid) override {
      return new QORStreamShaderEffect((QORUnicodeString("/") + uuid).ConvertToChar());
    }
  };
  const Scene scene;
  const std::string path = scene.directory.Path("glow.json");
  // Writes the three fields as the file has them, so their bytes can be searched for. For a path
  // of 30 characters, own holds 30 + 0 and provided 1 + 29, so the replacement is as long as the
  // original. The slash dropped from the path is put back by Provider.
  const auto record = [](bool hasProvider, const std::string& first, const std::string& second) {
    QORStreamer writer;
    writer.WriteBoolean(hasProvider), writer.WriteString(first.c_str()), writer.WriteString(second.c_str());
    return std::string(reinterpret_cast<const char*>(writer.GetBuffer()), writer.GetLength());
  };
  // The provider's name and the UUID take the room of the effect's name.
  const std::string own = record(false, path, ""), provided = record(true, "P", path.substr(1));
  const std::string file = Forge(Save(*scene.root), [&](const std::string&, std::string& bytes) {
    if (const size_t place = bytes.find(own); place != bytes.npos) bytes.replace(place, own.size(), provided);
  });
  const ReportCapture reports;
  EXPECT_FALSE(Worn(*Root(Load(file).root), Scene::Effect).IsShader());
  QORRegisterComponent("P", []() -> QORBaseUnknown* { return new Provider; });
  EXPECT_GT(Worn(*Root(Load(file).root), Scene::Effect).getParameter("tint"), 0);
  // Undoes the registration, which would otherwise outlast this test.
  QORRegisterComponent("P", nullptr);
}

TEST(MaterialFiles, TemplatesCleanTheCacheOnRequest) {
  ExpectNoFailureWith("PHYSICAL_MAT_CLEAN_CACHE_AFTER_UNSTREAM", "", [] {
    const TemporaryDirectory cache;
    const Scene scene;
    scene.directory.Write("QBK_basic", R"({"parameters": [{"name": "map", "type": "texture"}]})");
    QORGraphicMaterial& material = Worn(*scene.root, Scene::Effect);
    std::filesystem::current_path(scene.directory.Path());
    material.setShaderFileName("QBK_basic", nullptr);
    material.setParameterString(material.getParameter("map"), scene.picture.c_str(), 0);
    setenv("QORInstallPath", "QBK", 1);
    setenv("QORTemp", cache.Path().c_str(), 1);
    const Root root(Load(Save(*scene.root)).root);
    EXPECT_EQ(Worn(*root, Scene::Effect).GetMatType(), REPhysicalMaterial);
    // is_empty throws if the directory doesn't exist, so this also requires that the cache was
    // created before it was emptied. The source picture lies outside it and must remain.
    EXPECT_TRUE(std::filesystem::is_empty(cache.Path("QMVResources")));
    EXPECT_TRUE(std::filesystem::exists(scene.picture));
  });
}

TEST(MaterialFiles, SectionsWithoutAVersionAreDamageAndLooseOnesAreSkipped) {
  constexpr int Version = 1101860, Marker = 77;
  for (const bool hasVersion : {true, false}) {
    QORStreamer writer;
    writer.SetCurrentVersion(Version);
    const Held<QORPhysicalMaterialHolder> holder(new QORPhysicalMaterialHolder);
    QORMaterialApplication(Held<QORGraphicMaterial>(new QORGraphicMaterial).get(), 1, 0)
        .Stream(writer, QORStreamMaterial);
    // The section follows an application whose material is a plain one, so it belongs to nothing
    // and has to be skipped. The other variant is readable JSON whose version is null, which must
    // mark the stream as corrupted.
    hasVersion ? QORPhysicalSection::Write(writer, holder->GetMaterial())
               : writer.WriteString("{\n\"Version\" : null}");
    writer.WriteInt(Marker);
    const ReportCapture reports;
    QORStreamer reader(writer.GetBuffer(), writer.GetLength(), Version);
    QORMaterialApplication().Unstream(reader, QORStreamMaterial);
    int next;
    // Reading the marker shows that Unstream stopped exactly behind the section, in the damaged
    // case too.
    reader.ReadInt(next);
    EXPECT_EQ(reader.IsCorrupted(), !hasVersion);
    EXPECT_EQ(next, Marker);
  }
}

TEST(MaterialFiles, DamagedOnesNeitherCrashNorHang) {
  const Scene scene;
  const std::string file = Save(*scene.root);
  // The fixed seed makes each run damage the same bytes, so a failure can be repeated.
  std::minstd_rand random(24);
  const ReportCapture reports;
  for (int round = 0; round < 400; ++round) {
    const std::string damaged = Forge(file, [&](const std::string&, std::string& bytes) {
      // Eight bytes that matter to binary fields or to JSON; random() % 8 picks among them and
      // leaves out the terminating zero.
      constexpr char Likely[] = "\xFF\0\1-9[{\"";
      // Tests for empty bytes first, since the modulo below would divide by zero. About half of
      // the parts stay as they are, so that damage in one is also met with the others intact.
      if (bytes.empty() || random() % 2) return;
      bytes[random() % bytes.size()] = random() % 2 ? Likely[random() % 8] : static_cast<char>(random());
    });
    // A damaged file may give no root, or one without children. Whatever does load is drawn, as
    // bad data might show only then; the picture itself isn't checked.
    if (const Root root(Load(damaged, 2).root); root && root->GetChildren()) Draw(*root);
  }
}

}  // namespace
