#pragma once

#include <string>
#include <vector>

#include "System/QORUnicodeString.h"
#include "materialmodels/KLT.h"

class QORPixelImage;
class VisJSONValue;

// Exchange documents keep their textures apart from their materials. These two stand between a document and
// QORSGPhysicalMaterialSerializer2.

// For reading: tells what the texture of an identifier, its index in decimal, is.
class QOR_EXPORT QORPhysicalMaterialCB {
 public:
  virtual ~QORPhysicalMaterialCB() = default;

  // With a reference for the caller. Without one the path counts, unless it is empty.
  virtual QORPixelImage* ResolveTextureImage(const std::string& id, bool transparent) = 0;
  virtual std::string ResolveTexturePath(const std::string& id) = 0;
  virtual KLT::TextureSampler ResolveTextureSampler(const std::string& id) = 0;
  virtual KLT::MappingOperator::Type ResolveTextureMappingOperator(const std::string& id) = 0;
  // Four rows of four, the translation in the last. False when it has none.
  virtual bool ResolveTextureUvTransformation(const std::string& id, float numbers[16]) = 0;
  virtual bool ResolveTextureObjectTransformation(const std::string& id, float numbers[16]) = 0;
};

// For writing: collects the textures, whose indices the exporter enters once it has written them.
class QOR_EXPORT QORPhysicalMaterialWriteCB {
 public:
  struct TextureHandler {
    enum Kind : uint32_t { eScalar = 0, eColor = 1, eMap = 2 };

    Kind kind = eScalar;
    KLT::TextureSampler sampler;
    VisJSONValue* node = nullptr;  // takes the index: as its member "texture", or for a map as its value
    const QORPixelImage* image = nullptr;  // not counted
    QORUnicodeString fileName;             // without an image
    float uvTransformation[16] = {};
    bool hasUvTransformation = false;
    uint32_t channel = 0;
  };

  void AddTextureHandler(const TextureHandler& handler) { _handlers.push_back(handler); }
  const std::vector<TextureHandler>& GetTextureHandler() const { return _handlers; }

  // The words of exchange documents; empty for what has none.
  std::string ToString(KLT::Wrapping::Mode wrap) const;
  std::string ToString(KLT::Filtering::Type filter) const;
  std::string ToString(KLT::Filtering::Type minFilter, KLT::Filtering::Type mipFilter) const;

 private:
  std::vector<TextureHandler> _handlers;
};
