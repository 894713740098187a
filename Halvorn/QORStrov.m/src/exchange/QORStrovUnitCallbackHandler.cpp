#include "exchange/QORStrovUnitCallbackHandler.h"

uint32_t QORStrovUnitCallbackHandler::GetExternalImageId(const IVisTexturePtr& texture, std::string& name) {
  QORStrovImageNotification notification;
  notification.texture = texture;
  notification.name = name.c_str();
  _handler.OnTextureExport(notification);
  return notification.handled ? notification.uid : 0;
}

bool QORStrovUnitCallbackHandler::IsExternalImage(uint32_t hash, const IVisTexturePtr& texture) {
  QORStrovImageNotification notification;
  notification.texture = texture;
  notification.uid = hash;
  _handler.OnTextureExport(notification);
  return notification.handled;
}

IVisTexturePtr QORStrovUnitCallbackHandler::GetTexture(const std::string& key) {
  QORStrovTextureNotification notification;
  notification.uri = key.c_str();
  _handler.OnTextureLoading(notification);
  return notification.texture;
}

void QORStrovUnitCallbackHandler::OnTextureCreated(const IVisTexturePtr& texture) {
  QORStrovTextureNotification notification;
  notification.texture = texture;
  _handler.OnTextureLoaded(notification);
}

vis::unit::BinaryBuffer QORStrovUnitCallbackHandler::ResolveExternalBinary(const std::string& uri) {
  QORStrovBinaryBuffer request{nullptr, 0, uri.c_str()};
  _handler.OnExternalDataRequest(request);
  return {request.name.ConvertToChar(), request.data, request.size};
}
