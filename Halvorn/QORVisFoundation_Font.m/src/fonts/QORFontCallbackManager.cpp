/*
 * Reports a missing font to subscribers through one shared manager, which is made under the font
 * lock when first asked for and clears the shared pointer when destroyed, so that the next call
 * makes a new one.
 */
#include "fonts/QORFontCallbackManager.h"

#include <new>

#include "fonts/QORVizFontCriticalSection.h"

QORImplementClass(QORFontEvent, QORTimeStampedEvent);
QORImplementClass(QORFontCallbackManager, QORCallbackManager);
QORImplementEvent(QORFontCallbackManager, FONT_NOT_FOUND);

constinit QORFontCallbackManager* QORFontCallbackManager::_s_pQORFontCallbackManager = nullptr;

QORFontCallbackManager::~QORFontCallbackManager() {
  _s_pQORFontCallbackManager = nullptr;
}

QORFontCallbackManager* QORFontCallbackManager::GetQORFontCallbackManager() {
  const QORVizFontCriticalSection lock;
  if (!_s_pQORFontCallbackManager) _s_pQORFontCallbackManager = new QORFontCallbackManager;
  if (!_s_pQORFontCallbackManager) throw std::bad_alloc();
  return _s_pQORFontCallbackManager;
}

HRESULT QORFontCallbackManager::DispachQORFontCallback(FontEvent event, const void* fontName) {
  if (event != QORFontNotFound) return E_FAIL;
  // The event lives on this call's stack, so a subscriber must not keep its address after the
  // callback returns.
  QORFontEvent notification(static_cast<const char*>(fontName), nullptr);
  DispatchCallbacks(FONT_NOT_FOUND(), &notification, nullptr);
  return S_OK;
}
