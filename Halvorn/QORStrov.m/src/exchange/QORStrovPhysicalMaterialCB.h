#pragma once

#include <map>

#include "materialmodels/QORPhysicalMaterialCB.h"

class QORStrovTemplate;
struct QORStrovTextureRecord;

// Tells the reader of physical materials about the textures of one document.
class QOR_EXPORT QORStrovPhysicalMaterialCB : public QORPhysicalMaterialCB {
 public:
  explicit QORStrovPhysicalMaterialCB(QORStrovTemplate& document) : _document(document) {}

  QORPixelImage* ResolveTextureImage(const std::string& id, bool transparent) override;
  // The file lives as long as the document.
  std::string ResolveTexturePath(const std::string& id) override;
  KLT::TextureSampler ResolveTextureSampler(const std::string& id) override;
  KLT::MappingOperator::Type ResolveTextureMappingOperator(const std::string& id) override;
  bool ResolveTextureUvTransformation(const std::string& id, float numbers[16]) override;
  bool ResolveTextureObjectTransformation(const std::string& id, float numbers[16]) override;

 private:
  const QORStrovTextureRecord* Find(const std::string& id) const;

  QORStrovTemplate& _document;
  std::map<int, std::string> _files;  // by image
};
