/*
 * Turns scenes and single items into exchange documents, in a file or in memory. Scenes are
 * collected in a SerializerCtx by ExportStrovScene. Single items go through ToFile or ToMemory,
 * where the type of the items picks an overload of Write or WriteUnits, and the type of the
 * manifest picks one of HandOut. ToFile writes items in the form of scenes, while ToMemory prefers
 * unit documents where a WriteUnits exists for the items. Binary blocks travel beside the
 * manifest, and their names must differ within one vector of buffers.
 */
#include "exchange/QORExportToStrov.h"

#include <cstdio>
#include <cstdlib>
#include <memory>

#include "System/QORCheck.h"
#include "System/QORGetEnv.h"
#include "exchange/QORStrovUnitCallbackHandler.h"
#include "exchange/StrovSceneWriter.h"
#include "format/GuardMemory.h"
#include "geometry/QOR4x4Matrix.h"
#include "reps/QOR3DLightSourceRep.h"
#include "textures/IVisTexture.h"

using vis::unit::SerializedData;

namespace {

HRESULT WriteFile(const QORUnicodeString& path, std::string_view manifest, std::span<const StrovBlock> blocks,
                  const QORStrovExportSettings& settings) {
  return FailWithoutMemory(path.CastToCharPtr(), [&] {
    // Both writers take the same arguments, so the setting picks the function itself.
    return (settings.writeZipPackage ? WriteStrovPackage : WriteStrovStreamFile)(path, manifest, blocks);
  });
}

HRESULT WriteFile(const QORUnicodeString& path, SerializerCtx& context) {
  // A statement of its own for two reasons: as arguments of one call, Finish and GetBlocks would
  // run in no fixed order, and the text must outlive the string_view that WriteFile takes.
  const std::string manifest = context.Finish();
  return WriteFile(path, manifest, context.GetBlocks(), context.GetSettings());
}

std::vector<StrovBlock> ToBlocks(const QORExportToStrov::Buffers& buffers) {
  std::vector<StrovBlock> blocks;
  // Frees nothing: the data still belongs to the owner of the buffers, and ExportMaterial deletes
  // it after the write.
  for (const auto& buffer : buffers)
    blocks.push_back({buffer.name.ConvertToChar(), buffer.data, buffer.size});
  return blocks;
}

// The documents of single items.

HRESULT Write(SerializerCtx& context, const QORVisAmbiance& ambiance) {
  context.SetContent("ambiance");
  context.WriteAmbiance(ambiance);
  if (context.GetSettings().exportPreconvolvedIBL) context.WritePreconvolvedIBL(ambiance);
  return S_OK;
}

template <class Viewpoint>
HRESULT Write(SerializerCtx& context, const std::vector<Viewpoint*>& vpList, const QORSupport& support) {
  context.SetContent("camera");
  for (size_t i = 0; i < vpList.size(); ++i) {
    // One null viewpoint fails the whole export. Those before it are already in the context, but
    // ToFile then writes no file.
    if (!QORCheckPointer(vpList[i])) return E_FAIL;
    // Both kinds of viewpoint share this loop, and only the 3D one needs the support.
    if constexpr (std::is_same_v<Viewpoint, QOR3DViewpoint>)
      context.Write3DCamera(support, *vpList[i]);
    else
      context.Write2DCamera(*vpList[i]);
  }
  return S_OK;
}

HRESULT Write(SerializerCtx& context, const std::vector<QORRep*>& iRep) {
  context.SetContent("light");
  for (size_t i = 0; i < iRep.size(); ++i) {
    if (!QORCheckPointer(iRep[i])) return E_FAIL;
    context.WriteLight(iRep[i], {});
  }
  return S_OK;
}

HRESULT Write(SerializerCtx& context, const std::vector<QORMaterialApplication*>& applications) {
  context.ExportsMaterialApplications() ? context.WriteMaterialApplications(applications)
                                        : context.WriteMaterials(applications);
  return S_OK;
}

HRESULT WriteTextures(SerializerCtx& context, const auto& items, auto writeImage) {
  context.SetContent("textures");
  for (const auto& item : items) {
    const int image = writeImage(item);
    // The callback returns the index of the image, or a negative number on failure, which ends the
    // export at that item.
    if (image < 0) return E_FAIL;
    // Entries follow the order of the items: if the second image gets index 1, the second entry of
    // "textures" refers to image 1.
    strov::Append(context.m_RootJson["textures"])["image"] = image;
  }
  return S_OK;
}

HRESULT Write(SerializerCtx& context, const std::vector<IVisTexturePtr>& textures) {
  return WriteTextures(context, textures,
                       [&](const auto& texture) { return context.WriteTextureImage(texture, true); });
}

HRESULT Write(SerializerCtx& context, const std::vector<QORPixelImage*>& images) {
  return WriteTextures(context, images, [&](const auto* image) { return context.WritePixelImage(image); });
}

HRESULT ToFile(const QORUnicodeString& path, const QORStrovExportSettings& settings,
               QORIStrovHandler* observer, const auto&... items) {
  return FailWithoutMemory(path.CastToCharPtr(), [&] {
    SerializerCtx context(settings, observer);
    const HRESULT result = Write(context, items...);
    // The document is complete in memory before the path is touched, so failed items leave no
    // partial file.
    return FAILED(result) ? result : WriteFile(path, context);
  });
}

void HandOut(SerializerCtx& context, HRESULT, VisJSONValue& manifest) {
  // The result is ignored here: the tree is handed out even after a failure, whereas the text
  // version below then leaves the manifest as it was. The move empties the context's tree, so it
  // has to come after Finish.
  context.Finish();
  manifest = std::move(context.m_RootJson);
}

void HandOut(SerializerCtx& context, HRESULT result, QORUnicodeString& manifest) {
  if (FAILED(result)) return;
  const std::string text = context.Finish();
  // Any value of the variable turns this on, since only the pointer is tested. Unit documents
  // don't come through here.
  if (QORGetEnv("ZEDUVOVAZA_DEBUG_JSON_STREAM")) std::printf("%s\n", text.c_str());
  manifest = text.c_str();
}

// The same as unit documents, for whose image settings and handler only materials and textures ask.

vis::unit::ExportSettings ToUnitSettings(const QORStrovExportSettings& settings, float newForm = 3.3f) {
  vis::unit::ExportSettings result;
  // newForm is the first version that gets the default unit format. The default version of 3.2 is
  // below 3.3 and gives V3_2. At 3.4 a material gets the default format, but a texture, whose
  // limit is 3.5, still gets V3_2.
  if (settings.version < newForm) result.version = vis::unit::FormatVersion::V3_2;
  return result;
}

HRESULT WriteUnits(SerializedData& data, const QORStrovExportSettings&, vis::unit::CallbackHandler*,
                   const QORVisAmbiance& ambiance) {
  // The caller's settings play no part here: the ambiance is written with default unit settings.
  return ToStrov(ambiance, data, nullptr, {});
}

// The support is unused but must stay in the signature. ToMemory passes on cameras and support
// together, and without a matching overload 2D cameras would silently take the path through
// SerializerCtx.
HRESULT WriteUnits(SerializedData& data, const QORStrovExportSettings& settings, vis::unit::CallbackHandler*,
                   const QORExportToStrov::Cameras2D& cameras, const QORSupport&) {
  return ToStrov(cameras.begin(), cameras.end(), data, ToUnitSettings(settings));
}

HRESULT WriteUnits(SerializedData& data, const QORStrovExportSettings& settings, vis::unit::CallbackHandler*,
                   const QORExportToStrov::Cameras3D& cameras, const QORSupport& support) {
  return ToStrov(cameras.begin(), cameras.end(), support, data, nullptr, ToUnitSettings(settings));
}

HRESULT WriteUnits(SerializedData& data, const QORStrovExportSettings& settings, vis::unit::CallbackHandler*,
                   const std::vector<QORRep*>& reps) {
  std::vector<QOR3DLightSourceRep*> lights;
  // Nothing is dropped here: ToStrov gets one pointer for each rep, in the same order.
  for (QORRep* rep : reps) lights.push_back(QORSysDynamicCast<QOR3DLightSourceRep>(rep));
  return ToStrov(lights.begin(), lights.end(), data, ToUnitSettings(settings));
}

HRESULT WriteUnits(SerializedData& data, const QORStrovExportSettings& settings,
                   vis::unit::CallbackHandler* handler,
                   const std::vector<QORMaterialApplication*>& applications) {
  vis::unit::ExportSettings unitSettings = ToUnitSettings(settings);
  unitSettings.image = settings.imageSettings;
  return ToStrov(applications.begin(), applications.end(), data, handler, unitSettings);
}

HRESULT WriteUnits(SerializedData& data, const QORStrovExportSettings& settings,
                   vis::unit::CallbackHandler* handler, const std::vector<IVisTexturePtr>& textures) {
  vis::unit::ExportSettings unitSettings = ToUnitSettings(settings, 3.5f);
  unitSettings.image = settings.imageSettings;
  return ToStrov(textures.begin(), textures.end(), data, handler, unitSettings);
}

void HandOut(const SerializedData& data, QORUnicodeString& manifest) {
  manifest = data.json;
}

void HandOut(const SerializedData& data, VisJSONValue& manifest) {
  // The unit export produces text only, so a caller who wants a tree has it parsed back.
  VisJSONReader::Parse(data.json.ConvertToChar(), manifest);
}

HRESULT ToUnits(auto& manifest, QORExportToStrov::Buffers* blocks, const QORStrovExportSettings& settings,
                QORIStrovHandler* observer, const auto&... items) {
  SerializedData data;
  // Cameras and lights pass no blocks, and the loop then does nothing.
  for (size_t i = 0; blocks && i < blocks->size(); ++i)
    data.binaries.push_back({(*blocks)[i].name.ConvertToChar()});  // so that no two have one name
  // Separates the name-only entries from the blocks that WriteUnits adds. If the caller already
  // has two buffers and one is added, known is 2 and only index 2 is handed out below.
  const size_t known = data.binaries.size();
  // Adapts the observer for this one call. Without an observer, WriteUnits gets null.
  const auto handler = observer ? std::make_unique<QORStrovUnitCallbackHandler>(*observer) : nullptr;
  const HRESULT result = WriteUnits(data, settings, handler.get(), items...);
  // Returns before anything is handed out, so the caller's manifest and blocks stay as they were.
  if (FAILED(result)) return result;
  HandOut(data, manifest);
  for (const vis::unit::BinaryBuffer& block : std::span(data.binaries).subspan(known)) {
    // Ownership goes to the caller along with the pointer. Where the caller gave no vector, nobody
    // else could free the data, so it is released here.
    if (blocks)
      blocks->push_back({block.data, block.size, block.name.c_str()});
    else
      ::operator delete(block.data);
  }
  return result;
}

HRESULT ToMemory(auto& manifest, QORExportToStrov::Buffers* blocks, const QORStrovExportSettings& settings,
                 QORIStrovHandler* observer, const auto&... items) {
  return FailWithoutMemory(nullptr, [&] {
    // True if a WriteUnits overload accepts these items. Pixel images have none and go on to the
    // SerializerCtx below. An overload must be declared above this template: one declared further
    // down isn't found, and its items would take the other path without any error.
    if constexpr (requires(SerializedData & data) { WriteUnits(data, settings, nullptr, items...); })
      if (!QORGetEnv("ZEDUVOVAZA_USE_LEGACY_API"))
        return ToUnits(manifest, blocks, settings, observer, items...);
    SerializerCtx context(settings, observer);
    // Reserves the names of the caller's blocks, as ToUnits does, because the new ones join the
    // same vector and the manifest refers to blocks by name.
    for (size_t i = 0; blocks && i < blocks->size(); ++i)
      context.m_StrovTemplate.m_TakenNames.insert((*blocks)[i].name.ConvertToChar());
    const HRESULT result = Write(context, items...);
    HandOut(context, result, manifest);
    // Comes after HandOut, which calls Finish when Write succeeded. It also runs after a failure,
    // so callers must be ready to free blocks whatever the result is.
    if (blocks) context.TakeBlocks(*blocks);
    return result;
  });
}

}  // namespace

QORStrovExportSettings::QORStrovExportSettings() {
  // Without the variable, batching stays on. With it, only a positive number keeps it on: "1"
  // does, while "0", "-1" and text such as "no", which atoi reads as 0, switch it off.
  if (const char* batch = QORGetEnv("VisuBatchStrx")) visuBatch = std::atoi(batch) > 0;
}

HRESULT QORExportToStrov::Export(const QORUnicodeString& path, QORRep* root, const Settings& settings) {
  return Export(path, root, nullptr, settings);
}

HRESULT QORExportToStrov::Export(const QORUnicodeString& path, QORRep* root, QORSupport* support,
                                 const Settings& settings) {
  return FailWithoutMemory(path.CastToCharPtr(), [&] {
    SerializerCtx context(settings);
    // The whole scene is gathered in memory first. The path matters only once WriteFile has the
    // finished manifest and blocks.
    ExportStrovScene(root, support, context);
    return WriteFile(path, context);
  });
}

HRESULT QORExportToStrov::Export(QORRep* root, QORSupport* support, const Settings& settings, char*& stream,
                                 uint64_t& size) {
  return FailWithoutMemory(nullptr, [&] {
    SerializerCtx context(settings);
    ExportStrovScene(root, support, context);
    const std::string manifest = context.Finish();
    return BuildStrovStreamBuffer(manifest, context.GetBlocks(), stream, size);
  });
}

HRESULT QORExportToStrov::Export(QORRep* root, const Settings& settings, char*& manifest,
                                 BinaryBuffer*& blocks, uint32_t& count) {
  // Cleared before any work, so that a scene without blocks leaves the caller with null pointers
  // and a count of 0.
  manifest = nullptr, blocks = nullptr, count = 0;
  return FailWithoutMemory(nullptr, [&] {
    SerializerCtx context(settings);
    ExportStrovScene(root, nullptr, context);
    const std::string text = context.Finish();
    Buffers taken;
    context.TakeBlocks(taken);
    // Tested before the arrays are allocated, so there is nothing to release on this way out.
    if (taken.empty()) return E_FAIL;
    // The extra character is the terminating null, since the caller gets no length: a text of 2
    // characters takes an array of 3.
    std::copy_n(text.c_str(), text.size() + 1, manifest = new char[text.size() + 1]);
    // Copies the entries with their data pointers. The end of the vector releases its own entries
    // but not the data, which now belongs to the caller.
    std::ranges::copy(taken, blocks = new BinaryBuffer[taken.size()]);
    count = static_cast<uint32_t>(taken.size());
    return S_OK;
  });
}

HRESULT QORExportToStrov::Export(const QORUnicodeString& path, const QORUnicodeString& manifest,
                                 const Buffers& blocks, const Settings& settings) {
  return WriteFile(path, manifest.ConvertToChar(), ToBlocks(blocks), settings);
}

HRESULT QORExportToStrov::Export(const QORUnicodeString& path, const VisJSONValue& manifest,
                                 const Buffers& blocks, const Settings& settings) {
  return WriteFile(path, VisFancyJSONWriter::Write(manifest), ToBlocks(blocks), settings);
}

HRESULT QORExportToStrov::ExportAmbiance(const QORUnicodeString& path, const QORVisAmbiance& ambiance,
                                         const Settings& settings) {
  // Has the form of a scene document and follows exportPreconvolvedIBL. The two versions in memory
  // become unit documents by default, which don't look at that setting.
  return ToFile(path, settings, nullptr, ambiance);
}

HRESULT QORExportToStrov::ExportAmbiance(const QORVisAmbiance& ambiance, VisJSONValue& manifest,
                                         Buffers& blocks, const Settings& settings) {
  return ToMemory(manifest, &blocks, settings, _observer, ambiance);
}

HRESULT QORExportToStrov::ExportAmbiance(const QORVisAmbiance& ambiance, QORUnicodeString& manifest,
                                         Buffers& blocks, const Settings& settings) {
  return ToMemory(manifest, &blocks, settings, _observer, ambiance);
}

HRESULT QORExportToStrov::ExportCamera(const Cameras2D& cameras, const QORSupport& support,
                                       VisJSONValue& manifest, const Settings& settings) {
  // There is no vector for blocks in this signature, so null is passed, and ToUnits frees any
  // block that turns up.
  return ToMemory(manifest, nullptr, settings, _observer, cameras, support);
}

HRESULT QORExportToStrov::ExportCamera(const Cameras2D& cameras, const QORSupport& support,
                                       QORUnicodeString& manifest, const Settings& settings) {
  return ToMemory(manifest, nullptr, settings, _observer, cameras, support);
}

HRESULT QORExportToStrov::ExportCamera(const Cameras3D& cameras, const QORSupport& support,
                                       VisJSONValue& manifest, const Settings& settings) {
  return ToMemory(manifest, nullptr, settings, _observer, cameras, support);
}

HRESULT QORExportToStrov::ExportCamera(const Cameras3D& cameras, const QORSupport& support,
                                       QORUnicodeString& manifest, const Settings& settings) {
  return ToMemory(manifest, nullptr, settings, _observer, cameras, support);
}

HRESULT QORExportToStrov::ExportCamera(const QORUnicodeString& path, const Cameras3D& cameras,
                                       const QORSupport& support, const Settings& settings) {
  return ToFile(path, settings, _observer, cameras, support);
}

HRESULT QORExportToStrov::ExportLight(const QORUnicodeString& path, const std::vector<QORRep*>& lights,
                                      const Settings& settings) {
  return ToFile(path, settings, _observer, lights);
}

HRESULT QORExportToStrov::ExportLight(const std::vector<QORRep*>& lights, VisJSONValue& manifest,
                                      const Settings& settings) {
  return ToMemory(manifest, nullptr, settings, _observer, lights);
}

HRESULT QORExportToStrov::ExportLight(const std::vector<QORRep*>& lights, QORUnicodeString& manifest,
                                      const Settings& settings) {
  return ToMemory(manifest, nullptr, settings, _observer, lights);
}

HRESULT QORExportToStrov::ExportMaterial(const QORUnicodeString& path, QORMaterialApplication* application,
                                         const Settings& settings) {
  // Goes through memory and not through ToFile, so the file holds a unit document by default,
  // unlike the files of cameras and lights.
  QORUnicodeString manifest;
  Buffers blocks;
  HRESULT result = ExportMaterials({application}, manifest, blocks, settings);
  if (SUCCEEDED(result)) result = Export(path, manifest, blocks, settings);
  // Runs after success and failure alike, because the blocks belong to this method and may have
  // been handed out even if the export failed.
  for (const BinaryBuffer& block : blocks) ::operator delete(block.data);
  return result;
}

HRESULT QORExportToStrov::ExportMaterials(const std::vector<QORMaterialApplication*>& applications,
                                          QORUnicodeString& manifest, Buffers& blocks,
                                          const Settings& settings) {
  // Starts from an empty vector, unlike the exports that append. Only the entries go, not their
  // data, so a caller who reuses the vector has to free the old blocks first.
  blocks.clear();
  return ToMemory(manifest, &blocks, settings, _observer, applications);
}

HRESULT QORExportToStrov::ExportTexture(const std::vector<IVisTexturePtr>& textures,
                                        QORUnicodeString& manifest, Buffers& blocks,
                                        const Settings& settings) {
  // Several exports can collect their blocks in one vector, as the names already in it are
  // reserved before new ones are made.
  return ToMemory(manifest, &blocks, settings, _observer, textures);
}

HRESULT QORExportToStrov::ExportTexture(const std::vector<QORPixelImage*>& images, QORUnicodeString& manifest,
                                        Buffers& blocks, const Settings& settings) {
  // With no WriteUnits for pixel images, this takes the form of scenes whatever
  // ZEDUVOVAZA_USE_LEGACY_API says.
  return ToMemory(manifest, &blocks, settings, _observer, images);
}
