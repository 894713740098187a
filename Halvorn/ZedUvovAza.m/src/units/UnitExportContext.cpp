/*
 * Gathers the images, binaries and textures that the records of one export refer to by index, and
 * stores equal textures once. AddImage tries in turn the known addresses, the host, the equal
 * images already embedded and the host again by hash, and embeds the texture when none of them
 * answers. Coded bytes stay in _blocks, with the binaries pointing at them, until DisownBlocks
 * gives them up; otherwise the destructor frees them.
 */
#include "units/UnitExportContext.h"

#include <iostream>

#include "textures/IVisTexture.h"

namespace vis::unit {
namespace {

bool MakeOneImage(const IVisTexture& a, const IVisTexture& b) {
  // The usage is written into the image record, so equal pixels with different usages need two
  // images.
  return a.GetFormat() == b.GetFormat() && a.GetType() == b.GetType() &&
         a.GetMipmapLevelCount() == b.GetMipmapLevelCount() && a.GetTextureUsage() == b.GetTextureUsage() &&
         a.IsEqual(b);
}

}  // namespace

ExportContext::ExportContext(CallbackHandler* handler) : _handler(handler) {}

ExportContext::~ExportContext() = default;

Index ExportContext::AddImage(const IVisTexturePtr& texture, bool normalMap, std::string& name) {
  if (!texture) return NoIndex;
  // The first call decides how a texture is coded: normalMap and imageSettings have no effect on
  // one that is embedded already.
  if (const auto known = _embeddedByAddress.find(&*texture); known != _embeddedByAddress.end())
    return known->second;
  if (const Index external = AddExternalImageByTexture(texture, name); external != NoIndex) return external;

  unsigned hash = 0;
  texture->ComputeHash(hash);
  if (const Index equal = FindEqualImage(texture, hash); equal != NoIndex) return equal;
  if (const Index external = AddExternalImageByHash(texture, hash); external != NoIndex) return external;
  const Index image = Embed(texture, hash, normalMap);
  // Embed has just stored the texture itself. One that merely equals another isn't remembered by
  // address, since it could be freed and its address used again.
  if (image != NoIndex) _embeddedByAddress.emplace(&*texture, image);
  return image;
}

std::optional<Index> ExportContext::AddImage(const IVisTexturePtr& texture) {
  std::string name;
  const Index image = AddImage(texture, false, name);
  return image == NoIndex ? std::nullopt : std::optional(image);
}

std::pair<Index, Index> ExportContext::AddTexture(const IVisTexturePtr& texture,
                                                  const VisMaterialTextureSampler& sampler, bool normalMap,
                                                  std::string& name,
                                                  const std::optional<MappingDescription>& mapping) {
  Texture record = ConvertTextureSampler(sampler);
  // Two samplers over one texture give two records with the same image index; without an image no
  // record is added.
  record.image = AddImage(texture, normalMap, name);
  record.mapping = mapping;
  return {record.image == NoIndex ? NoIndex : Append(textures, record), record.image};
}

Index ExportContext::AddMappingDescription(const MappingDescription& mapping) {
  return Append(mappingDescriptions, mapping);
}

void ExportContext::DisownBlocks() {
  for (Block& block : _blocks) static_cast<void>(block.release());
  _blocks.clear();
}

Index ExportContext::AddExternalImageByTexture(const IVisTexturePtr& texture, std::string& name) {
  const uint32_t id = _handler ? _handler->GetExternalImageId(texture, name) : 0;
  return id ? AddExternalImage(texture, id) : NoIndex;
}

Index ExportContext::AddExternalImageByHash(const IVisTexturePtr& texture, uint32_t hash) {
  // Host ids and hashes share one map, so a number recorded once isn't asked about again.
  const bool isExternal =
      _externalByUid.contains(hash) || (_handler && _handler->IsExternalImage(hash, texture));
  return isExternal ? AddExternalImage(texture, hash) : NoIndex;
}

Index ExportContext::AddExternalImage(const IVisTexturePtr& texture, uint32_t uid) {
  if (const auto known = _externalByUid.find(uid); known != _externalByUid.end()) return known->second;
  Image record;
  record.uid = uid;
  GetTextureImageFormat(texture, record.format, record.usage);
  return _externalByUid[uid] = Append(images, record);
}

// The hash is short, and knows nothing of size and format.
Index ExportContext::FindEqualImage(const IVisTexturePtr& texture, uint32_t hash) const {
  for (auto [each, end] = _embeddedByHash.equal_range(hash); each != end; ++each)
    if (MakeOneImage(*each->second.texture, *texture)) return each->second.image;
  return NoIndex;
}

Index ExportContext::Embed(const IVisTexturePtr& texture, uint32_t hash, bool normalMap) {
  Image record;
  Binary binary;
  bool isJPEG = false;
  // With a URI the binary gets neither bytes nor length, and nothing is coded.
  if (_handler) binary.extUri = _handler->GetExternalUri(texture, isJPEG);
  if (!binary.extUri.empty()) {
    GetTextureImageFormat(texture, record.format, record.usage);
    if (isJPEG) record.format = ImageFormat::JPG;
  } else if (std::optional<SerializedImage> coded =
                 SerializeTextureImage(texture, imageSettings, normalMap)) {
    record = coded->image;
    binary.byteLength = coded->size;
    // A growing vector moves the owning pointers, not the bytes, so data stays valid.
    binary.data = _blocks.emplace_back(std::move(coded->bytes)).get();
  } else {
    std::cerr << "ERROR: Couldn't serialize sampler" << std::endl;
    return NoIndex;
  }
  // Binary and uid come after the record was replaced by the coded one, which has neither. A
  // failure has returned by now, so no binary is left without its image.
  record.binary = Append(binaries, binary);
  record.uid = hash;
  const Index image = Append(images, record);
  _embeddedByHash.emplace(hash, Embedded{texture, image});
  return image;
}

}  // namespace vis::unit
