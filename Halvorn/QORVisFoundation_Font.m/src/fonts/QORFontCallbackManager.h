#pragma once

#include "System/QORCallbackManager.h"
#include "System/QORUnicodeString.h"
#include "base/QORTimeStampedEvent.h"

class QORFont;

enum FontEvent : int32_t { QORFontNotFound = 0 };

// Tells which font an event is about; there is no font object for one that was not found.
class QOR_EXPORT QORFontEvent : public QORTimeStampedEvent {
  QORDeclareClass;

  QORFontEvent(QORUnicodeString fontName, QORFont* font) : _fontName(std::move(fontName)), _font(font) {}
  const QORUnicodeString& GetFontName() const { return _fontName; }
  QORFont* GetFont() const { return _font; }

 private:
  QORUnicodeString _fontName;
  QORFont* _font;
};

// Where an application learns that a font it asked for is missing. Callbacks run on the thread that asked,
// also several at once.
class QOR_EXPORT QORFontCallbackManager : public QORCallbackManager {
  QORDeclareClass;

  ~QORFontCallbackManager() override;

  // Made at the first call.
  static QORFontCallbackManager* GetQORFontCallbackManager();
  // The event to subscribe to; it comes as a QORFontEvent.
  static const char* FONT_NOT_FOUND();
  // E_FAIL for other events than QORFontNotFound. The data is the font's name.
  HRESULT DispachQORFontCallback(FontEvent event, const void* fontName);

 private:
  QORFontCallbackManager() = default;
  static QORFontCallbackManager* _s_pQORFontCallbackManager;
};
