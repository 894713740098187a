#pragma once

#include <map>
#include <utility>

#include "units/UnitImages.h"

namespace vis::unit {

// What the records of one export refer to by index. Equal textures share an image.
class QOR_EXPORT ExportContext {
 public:
  explicit ExportContext(CallbackHandler* handler = nullptr);
  ExportContext(const ExportContext&) = delete;
  ExportContext& operator=(const ExportContext&) = delete;
  ~ExportContext();

  // NoIndex when there is no image to be had. The name is for the handler.
  Index AddImage(const IVisTexturePtr& texture, bool normalMap, std::string& name);
  // Of a texture that is no normal map and has no name; nothing in place of NoIndex, also for an empty one.
  std::optional<Index> AddImage(const IVisTexturePtr& texture);
  // Always a new record. Answers its index and that of its image, or twice NoIndex.
  std::pair<Index, Index> AddTexture(const IVisTexturePtr& texture, const VisMaterialTextureSampler& sampler,
                                     bool normalMap, std::string& name,
                                     const std::optional<MappingDescription>& mapping);
  Index AddMappingDescription(const MappingDescription& mapping);

  // The bytes of the binaries have found another owner.
  void DisownBlocks();

  std::vector<Image> images;
  std::vector<Binary> binaries;
  std::vector<Texture> textures;
  std::vector<MappingDescription> mappingDescriptions;
  ImageExportSettings imageSettings;

 private:
  struct Embedded {
    IVisTexturePtr texture;
    Index image;
  };

  Index AddExternalImageByTexture(const IVisTexturePtr& texture, std::string& name);
  Index AddExternalImageByHash(const IVisTexturePtr& texture, uint32_t hash);
  Index AddExternalImage(const IVisTexturePtr& texture, uint32_t uid);
  Index FindEqualImage(const IVisTexturePtr& texture, uint32_t hash) const;
  Index Embed(const IVisTexturePtr& texture, uint32_t hash, bool normalMap);

  CallbackHandler* const _handler;
  std::map<uint32_t, Index> _externalByUid;
  std::multimap<uint32_t, Embedded> _embeddedByHash;
  std::map<const IVisTexture*, Index> _embeddedByAddress;  // the others keep them alive
  std::vector<Block> _blocks;
};

}  // namespace vis::unit
