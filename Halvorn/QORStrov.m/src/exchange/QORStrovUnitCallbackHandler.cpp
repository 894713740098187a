/*
 * Passes the callbacks of unit documents on to a QORIStrovHandler as its own notifications. The
 * handler's answers about an exported texture stay in _asked between calls, so GetExternalUri can
 * only return what an earlier question about the same texture brought.
 */
#include "exchange/QORStrovUnitCallbackHandler.h"

#include "textures/IVisTexture.h"

uint32_t QORStrovUnitCallbackHandler::GetExternalImageId(const IVisTexturePtr& texture, std::string& name) {
  _asked = {};
  _asked.texture = texture;
  _asked.name = name.c_str();
  _handler.OnTextureExport(_asked);
  return _asked.handled ? _asked.uid : 0;
}

bool QORStrovUnitCallbackHandler::IsExternalImage(uint32_t hash, const IVisTexturePtr& texture) {
  // Only another texture clears the old answers, so a name given for this one is still there. The
  // handled flag is reset regardless, or an old yes could pass for a new one.
  if (_asked.texture.Get() != texture.Get()) _asked = {};
  _asked.texture = texture;
  _asked.uid = hash;
  _asked.handled = false;
  _handler.OnTextureExport(_asked);
  return _asked.handled;
}

std::string QORStrovUnitCallbackHandler::GetExternalUri(const IVisTexturePtr& texture, bool& isJPEG) {
  // isJPEG stays untouched when there is no URI.
  if (_asked.texture.Get() != texture.Get() || _asked.externalUri.IsNull()) return {};
  isJPEG = _asked.isJPEG;
  return _asked.externalUri.ConvertToChar();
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
