/*
 * Turns scene items of one kind into a unit document: a JSON text plus the blocks of its images.
 * Each ToStrov makes an ExportContext, converts its items into records, gathers these under named
 * sections and ends in Finish, which prints the document and hands the blocks over. Records refer
 * to one another by their place in a list, so nothing may be removed or reordered once an index
 * has been taken. Until Finish has printed, the context owns the coded bytes, so a failure on the
 * way frees them.
 */
#include "units/UnitExport.h"

#include <iostream>
#include <map>
#include <nlohmann/json.hpp>
#include <span>

#include "System/QORCheck.h"
#include "materials/QORMaterialApplication.h"
#include "materials/VisMaterialApplication.h"
#include "reps/QOR3DLightSourceRep.h"
#include "support/QORSupport.h"
#include "textures/IVisTexture.h"
#include "units/UnitConverters.h"
#include "units/UnitDocument.h"
#include "units/UnitMaterials.h"

namespace vis::unit {
namespace {

// The images are added in this last step because converting the items is what fills the context. A
// Json exception ends in E_FAIL with the blocks still owned by the context, whose destructor frees
// them.
HRESULT Finish(ContentType content, Json sections, ExportContext& context, const ExportSettings& settings,
               SerializedData& data) try {
  if (!context.images.empty()) sections["images"] = context.images;
  PrintDocument({.content = content, .version = settings.version}, std::move(sections), context.binaries,
                data);
  // Must follow the printing: an exception after this call would leak the bytes, and without it
  // both the context and the receiver would free them.
  context.DisownBlocks();
  return S_OK;
} catch (const Json::exception& problem) {  // a name that isn't UTF-8
  CheckFailure__(problem.what(), __FILE__, __LINE__);
  return E_FAIL;
}

// The sections that material applications fill, beside those of the context.
struct MaterialSections {
  std::vector<MaterialApplication> applications;
  std::vector<DecalProjector> projectors;
  std::vector<Material> materials;
  std::map<const QORDecalProjector*, Index> projectorIndices = {};
};

HRESULT Fail(const char* subject) {
  std::cerr << "ERROR: Parsing " << subject << " failed" << std::endl;
  return E_FAIL;
}

// Fills the lists in order of dependence: projector, base material, material, then the application
// that holds their indices. After a failure the lists may be partly filled, so the caller has to
// drop them.
HRESULT AddMaterialApplication(const QORMaterialApplication& application, ExportContext& context,
                               MaterialSections& sections) {
  MaterialApplication record = StreamMaterialApplication(application);
  if (*record.isDecalApplied || *record.isDecalAttached) {
    const QORDecalProjector* const projector = application.GetVisuImpl()->GetDecalProjector();
    if (!projector) return Fail("QORDecalProjector");
    // When two applications share the first projector, one finds isNew true and stores index 0;
    // the other gets that 0 back and converts nothing.
    const auto [place, isNew] = sections.projectorIndices.try_emplace(projector);
    if (isNew) place->second = Append(sections.projectors, ConvertDecalProjector(*projector));
    record.decalProjector = place->second;
  }
  std::vector<TextureMapping> mappings;
  std::optional<Material> material = StreamApplicationMaterial(application, mappings, context);
  if (!material) return Fail("Material");
  // The embedded base goes in ahead of its shader, whose record must carry the base's index. In an
  // empty list the base becomes 0 and the shader 1.
  if (auto* const shader = std::get_if<ShaderMaterial>(&*material); shader && shader->embeddedBaseMaterial)
    shader->baseMaterial =
        std::visit([&](const auto& base) { return Append<Material>(sections.materials, base); },
                   *shader->embeddedBaseMaterial);
  record.material = Append(sections.materials, std::move(*material));
  if (!mappings.empty()) record.textureMappings = std::move(mappings);
  sections.applications.push_back(std::move(record));
  return S_OK;
}

}  // namespace

HRESULT ToStrov(const QORVisAmbiance& ambiance, SerializedData& data, CallbackHandler* handler,
                const ExportSettings& settings) {
  ExportContext context(handler);
  std::vector<Light> lights;
  Json sections;
  // Has to run before the test below, as it fills the lights.
  sections["ambiance"] = ConvertAmbiance(ambiance, lights, context);
  if (!lights.empty()) sections["lights"] = lights;
  return Finish(ContentType::Ambiance, std::move(sections), context, settings, data);
}

HRESULT ToStrov(Position<QOR2DViewpoint*> begin, Position<QOR2DViewpoint*> end, SerializedData& data,
                const ExportSettings& settings) {
  ExportContext context;
  std::vector<Camera2D> cameras;
  for (const QOR2DViewpoint* viewpoint : std::span(begin, end))
    if (viewpoint) cameras.push_back(ConvertCamera2D(*viewpoint));
  return Finish(ContentType::Camera, {{"cameras", cameras}}, context, settings, data);
}

HRESULT ToStrov(Position<QOR3DLightSourceRep*> begin, Position<QOR3DLightSourceRep*> end,
                SerializedData& data, const ExportSettings& settings) {
  ExportContext context;
  std::vector<Light> lights;
  std::vector<LightInstance> instances;
  for (const QOR3DLightSourceRep* rep : std::span(begin, end)) {
    if (!rep) continue;
    const auto records = ConvertLightSource(*rep, context);
    if (!records) {
      std::cerr << "Error: Failed to serialize QOR3DLightSourceRep" << std::endl;
      return E_FAIL;
    }
    // Read before the push, the size is the index that the light is about to get. Null items don't
    // count: in A, null, B the instance of B gets 1.
    instances.emplace_back(records->first).light = static_cast<Index>(lights.size());
    lights.push_back(records->second);
  }
  return Finish(ContentType::Light, {{"lights", lights}, {"lightInstances", instances}}, context, settings,
                data);
}

HRESULT ToStrov(Position<QOR3DViewpoint*> begin, Position<QOR3DViewpoint*> end, const QORSupport& support,
                SerializedData& data, CallbackHandler* handler, const ExportSettings& settings) {
  ExportContext context(handler);
  std::vector<Camera> cameras;
  std::vector<RenderFrame> frames;
  float width, height;
  support.GetWidthAndHeight(width, height);
  for (QOR3DViewpoint* viewpoint : std::span(begin, end)) {
    if (!viewpoint) continue;
    RenderFrame& frame = frames.emplace_back();
    frame.camera = static_cast<Index>(cameras.size());
    // The frames share the size of the support, with fractions cut off: 1280.5 becomes 1280.
    frame.resolution = {static_cast<int32_t>(width), static_cast<int32_t>(height)};
    cameras.push_back(ConvertCamera(*viewpoint, support, context));
  }
  return Finish(ContentType::Camera, {{"cameras", cameras}, {"renderFrames", frames}}, context, settings,
                data);
}

HRESULT ToStrov(Position<QORMaterialApplication*> begin, Position<QORMaterialApplication*> end,
                SerializedData& data, CallbackHandler* handler, const ExportSettings& settings) {
  ExportContext context(handler);
  context.imageSettings = settings.image;
  MaterialSections records;
  for (const QORMaterialApplication* application : std::span(begin, end)) {
    if (!application) continue;
    if (QORGraphicMaterial* const material = application->GetGraphicMaterial(); handler && material) {
      // Starts over from the caller's settings, or the handler's changes for one material would
      // carry over into those for the next.
      context.imageSettings = settings.image;
      handler->AdjustImageExportSettings(material, &context.imageSettings);
    }
    if (FAILED(AddMaterialApplication(*application, context, records))) return E_FAIL;
  }
  Json sections{{"materials", records.materials}};
  const bool hasApplications = settings.version != Version::V3_2;
  if (hasApplications) {
    sections["materialApplications"] = records.applications;
    if (!records.projectors.empty()) sections["decalProjectors"] = records.projectors;
    if (!context.mappingDescriptions.empty()) sections["mappingDescriptions"] = context.mappingDescriptions;
    // Here the mappings go with the applications. They have to leave the textures before these are
    // copied into their section below; for V3_2 they stay.
    for (Texture& texture : context.textures) texture.mapping.reset();
  }
  if (!context.textures.empty()) sections["textures"] = context.textures;
  return Finish(hasApplications ? ContentType::MaterialApplication : ContentType::Material,
                std::move(sections), context, settings, data);
}

HRESULT ToStrov(Position<IVisTexturePtr> begin, Position<IVisTexturePtr> end, SerializedData& data,
                CallbackHandler* handler, const ExportSettings& settings) {
  ExportContext context(handler);
  context.imageSettings = settings.image;
  // A texture that fails costs a warning, not the export. Equal textures share an image, so there
  // may be fewer images than textures.
  for (const IVisTexturePtr& texture : std::span(begin, end))
    if (texture && !context.AddImage(texture))
      std::cout << "Warning: Failed to serialize IVisTexture" << std::endl;
  return Finish(ContentType::Texture, Json::object(), context, settings, data);
}

}  // namespace vis::unit
