#pragma once

#include "exchange/QORIStrovHandler.h"
#include "units/UnitExport.h"

// Lets the handler of a reader or an exporter serve unit documents.
class QOR_EXPORT QORStrovUnitCallbackHandler : public vis::unit::CallbackHandler {
 public:
  explicit QORStrovUnitCallbackHandler(QORIStrovHandler& handler) : _handler(handler) {}

  uint32_t GetExternalImageId(const IVisTexturePtr& texture, std::string& name) override;
  bool IsExternalImage(uint32_t hash, const IVisTexturePtr& texture) override;
  std::string GetExternalUri(const IVisTexturePtr& texture, bool& isJPEG) override;
  IVisTexturePtr GetTexture(const std::string& key) override;
  void OnTextureCreated(const IVisTexturePtr& texture) override;
  vis::unit::BinaryBuffer ResolveExternalBinary(const std::string& uri) override;
  void AdjustImageExportSettings(QORGraphicMaterial*, vis::unit::ImageExportSettings*) override {}

 private:
  QORIStrovHandler& _handler;
  QORStrovImageNotification _asked;  // the last one about an export
};
