/*
 * Turns a serialized unit document into the application's own objects, with one FromStrov overload
 * for each kind of result. Each overload parses the text afresh, reads records out of the JSON and
 * hands them to the converters that make the objects. Images go through ReadTextures, which
 * resolves the binaries first and then lets ReadTexture ask the handler before it decodes bytes.
 * Records refer to one another by their index in a section, so the lists built here have to keep
 * the order of the document.
 */
#include "units/UnitImport.h"

#include <iostream>
#include <map>
#include <nlohmann/json.hpp>
#include <set>

#include "exchange/StrovImageBudget.h"
#include "materials/QORMaterialApplication.h"
#include "textures/IVisTexture.h"
#include "units/UnitConverters.h"
#include "units/UnitDocument.h"
#include "units/UnitMaterials.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace vis::unit {
namespace {

// What becomes of an image whose bytes didn't come with the document.
enum class Absent { Fails, StaysEmpty };

void Dump(const Json& element) {
  std::cout << element.dump(2) << std::endl;
}

// Answers S_OK with a null texture just where the bytes are absent and the caller passed
// StaysEmpty. The handler is asked first by the image's uid, and only then, once the index is
// known to be valid, by the uri of its binary.
HRESULT ReadTexture(const Json& element, const std::vector<Binary>& binaries, uint64_t documentSize,
                    StrovImageBudget& budget, CallbackHandler* handler, Absent absent,
                    IVisTexturePtr& texture) {
  const auto image = element.get<Image>();
  if (handler) texture = handler->GetTexture(std::to_string(image.uid));
  if (texture) return S_OK;
  const Index index = image.binary.value_or(NoIndex);
  if (index < 0 || index >= std::ssize(binaries)) {
    std::cerr << "Error: Invalid binary buffer index: " << index << std::endl;
    return E_FAIL;
  }
  const Binary& binary = binaries[index];
  if (handler) texture = handler->GetTexture(binary.uri);
  if (texture || (!binary.data && absent == Absent::StaysEmpty)) return S_OK;
  // The budget is asked before decoding, with the size of the image's bytes against that of the
  // whole document. A refusal leaves the texture null, so it ends in the same error as bytes that
  // can't be decoded.
  if (budget.Take(GetImageBytes(image, binary).size(), documentSize))
    texture = CreateTextureFromImage(image, binary);
  budget.Count(texture);
  if (!texture) {
    std::cerr << "Error: Failed to parse texture" << std::endl;
    Dump(element);
    return E_FAIL;
  }
  // Only textures decoded here are reported; those that the handler supplied itself returned
  // earlier.
  if (handler) handler->OnTextureCreated(texture);
  return S_OK;
}

// Appends one entry for each image, null ones included, so that an image index in a record is also
// an index into textures. On failure the list holds just the images before the failing one.
HRESULT ReadTextures(const Json& root, const SerializedData& data, CallbackHandler* handler, Absent absent,
                     std::vector<IVisTexturePtr>& textures) {
  const bool hasBinaries = HasArrayMember(root, "binaries");
  // A handler can supply textures without any binaries, so their absence ends the reading only
  // when there is no handler either.
  if (!HasArrayMember(root, "images") || (!hasBinaries && !handler)) return S_OK;
  std::vector<Binary> binaries;
  if (hasBinaries) root.at("binaries").get_to(binaries);
  ResolveBinaries(binaries, data.binaries, handler);
  // The size counts what was handed over plus the external binaries that have data: buffers of 100
  // and 50 bytes and an external binary of 30 make 180. It has to follow ResolveBinaries, because
  // the JSON reader never sets binary.data.
  uint64_t documentSize = 0;
  for (const BinaryBuffer& buffer : data.binaries) documentSize += buffer.size;
  for (const Binary& binary : binaries)
    if (!binary.extUri.empty() && binary.data) documentSize += binary.byteLength;
  // One budget serves the whole document, so what earlier images took counts for later ones.
  StrovImageBudget budget;
  for (const Json& element : root.at("images")) {
    IVisTexturePtr texture;
    if (FAILED(ReadTexture(element, binaries, documentSize, budget, handler, absent, texture))) return E_FAIL;
    textures.push_back(texture);
  }
  return S_OK;
}

// A missing section is an empty list, while a section that isn't an array raises the JSON
// library's exception.
template <class Record>
std::vector<Record> ReadSection(const Json& root, const char* key) {
  const auto found = root.find(key);
  return found == root.end() ? std::vector<Record>() : found->get<std::vector<Record>>();
}

// One for each material that is no other's base.
std::vector<MaterialApplication> ApplyEach(const std::vector<Material>& materials) {
  // Only a base that isn't itself a shader material is left out. With a physical material 0, a
  // shader 1 based on 0 and a shader 2 based on 1, bases is {0}, and applications are made for 1
  // and 2.
  std::set<Index> bases;
  for (const Material& material : materials)
    if (const auto* const shader = std::get_if<ShaderMaterial>(&material))
      if (const Material* const base = At(materials, shader->baseMaterial);
          base && !std::holds_alternative<ShaderMaterial>(*base))
        bases.insert(*shader->baseMaterial);
  std::vector<MaterialApplication> applications;
  for (Index i = 0; i < std::ssize(materials); ++i)
    if (!bases.contains(i)) applications.emplace_back().material = i;
  return applications;
}

}  // namespace

HRESULT FromStrov(const SerializedData& data, QORVisAmbiance*& ambiance, CallbackHandler* handler) {
  const Json root = ParseDocument(data);
  if (!root.contains("ambiance")) return E_FAIL;
  std::vector<Light> lights;
  if (HasArrayMember(root, "lights")) root.at("lights").get_to(lights);
  // An ambiance is of use without its images.
  std::vector<IVisTexturePtr> textures;
  // Only the result code is dropped; an exception from a malformed image still reaches the caller.
  ReadTextures(root, data, handler, Absent::Fails, textures);
  ambiance = DeserializeAmbiance(root.at("ambiance").get<Ambiance>(), lights, textures);
  return S_OK;
}

HRESULT FromStrov(const SerializedData& data, std::vector<QOR2DViewpoint*>& viewpoints) {
  const Json root = ParseDocument(data);
  if (!HasArrayMember(root, "cameras")) return E_FAIL;
  // 2D and 3D cameras share this section, told apart by their type. The viewpoint enters the list
  // before it is filled, so that the caller can release it even if the filling throws.
  for (const Json& element : root.at("cameras"))
    if (const auto record = element.get<Camera2D>(); record.type == "2DCamera")
      DeserializeCamera2D(record, *viewpoints.emplace_back(new QOR2DViewpoint));
  return S_OK;
}

HRESULT FromStrov(const SerializedData& data, std::vector<QOR3DViewpoint*>& viewpoints) {
  const Json root = ParseDocument(data);
  if (!HasArrayMember(root, "cameras")) return E_FAIL;
  for (const Json& element : root.at("cameras")) {
    if (const auto record = element.get<Camera>();
        record.type == "perspective" || record.type == "orthographic")
      DeserializeCamera(record, *viewpoints.emplace_back(new QOR3DViewpoint), 1);
    else
      std::cout << "Warning: 3D camera that is neither of type perspective, nor orthographic is ignored "
                   "during parsing"
                << std::endl;
  }
  return S_OK;
}

HRESULT FromStrov(const SerializedData& data, std::vector<QOR3DLightSourceRep*>& lights) {
  const Json root = ParseDocument(data);
  if (!HasArrayMember(root, "lights") || !HasArrayMember(root, "lightInstances")) return E_FAIL;
  std::vector<IVisTexturePtr> textures;
  // No handler takes part here, so an external image may lack its bytes. Its null entry keeps the
  // later indexes right.
  if (FAILED(ReadTextures(root, data, nullptr, Absent::StaysEmpty, textures))) return E_FAIL;
  const Json& definitions = root.at("lights");
  // Several instances may share a definition, so each one is read on first use and kept by its
  // index. Definitions that no instance refers to are not read at all.
  std::map<Index, Light> known;
  ProfileImages profiles(textures);
  for (const Json& element : root.at("lightInstances")) {
    const auto instance = element.get<LightInstance>();
    // A bad index costs only this instance, whereas a light that can't be made, further down, ends
    // the whole import.
    if (instance.light < 0 || instance.light >= std::ssize(definitions)) {
      std::cout << "Warning: Invalid light index in lightInstance" << std::endl;
      Dump(element);
      continue;
    }
    const Json& definition = definitions[instance.light];
    auto light = known.find(instance.light);
    if (light == known.end()) light = known.emplace(instance.light, definition.get<Light>()).first;
    QOR3DLightSourceRep* rep = DeserializeLight(light->second, instance, profiles, 1);
    if (!rep) {
      std::cerr << "Error: Failed to parse light" << std::endl;
      Dump(definition);
      Dump(element);
      return E_FAIL;
    }
    lights.push_back(rep);
  }
  return S_OK;
}

HRESULT FromStrov(const SerializedData& data, std::vector<QORMaterialApplication*>& applications,
                  CallbackHandler* handler) {
  const Json root = ParseDocument(data);
  if (!HasArrayMember(root, "materials")) return E_FAIL;
  const auto header = root.value("header", Json()).get<Header>();
  // Version 4.0 has to have the section, though it may be empty. For other versions its absence is
  // made good by ApplyEach.
  if (header.version == Version::V4_0 && !HasArrayMember(root, "materialApplications")) return E_FAIL;
  std::vector<IVisTexturePtr> images;
  if (FAILED(ReadTextures(root, data, handler, Absent::Fails, images))) return E_FAIL;

  const auto materials = ReadSection<Material>(root, "materials");
  const auto textures = ReadSection<Texture>(root, "textures");
  const auto mappings = ReadSection<MappingDescription>(root, "mappingDescriptions");
  const auto projectors = ReadSection<DecalProjector>(root, "decalProjectors");
  auto records = ReadSection<MaterialApplication>(root, "materialApplications");
  if (records.empty()) records = ApplyEach(materials);
  for (const MaterialApplication& record : records) {
    const Material* material = At(materials, record.material);
    // An application whose material index leads nowhere is skipped, so the results can be fewer
    // than the records.
    if (!material) continue;
    MaterialDeserializationContext context{textures, images, mappings};
    for (const auto& [parameter, mapping] : record.textureMappings.value_or(std::vector<TextureMapping>()))
      context.textureMappings.emplace(parameter, mapping);
    auto application = DeserializeMaterial(*material, context);
    // The base replaces whatever the shader material itself gave, and is read with the same
    // context, so the texture mappings of the application hold for the base too.
    if (const auto* const shader = std::get_if<ShaderMaterial>(material))
      if (const Material* const base = At(materials, shader->baseMaterial))
        application = DeserializeMaterial(*base, context);
    if (application)
      DeserializeMaterialApplication(record, At(projectors, record.decalProjector), *application);
    // A null is appended as well when no material could be made; callers have to check the
    // entries.
    applications.push_back(application.release());
  }
  return S_OK;
}

HRESULT FromStrov(const SerializedData& data, std::vector<IVisTexturePtr>& textures,
                  CallbackHandler* handler) {
  return ReadTextures(ParseDocument(data), data, handler, Absent::Fails, textures);
}

}  // namespace vis::unit
