#pragma once

#include <atomic>

#include "Image/QORScreenFont.h"
#include "System/QORMetaClass.h"

class QORViewpoint;

// The screen fonts of annotation texts, whose size is counted in pixels: five styles of one face, in seven
// sizes each. Renders measure, draw and pick a text with the font of one index, so that all agree.
class QOR_EXPORT QORCharacterFont {
  QORDeclareRootClass;

  static constexpr int Styles = 5;  // message, caption, bold, italic, bold italic
  static constexpr int Sizes = 7;   // the first one is the default size, the others rise
  static constexpr int TooSmall = -1;

  // That of all supports. A render may outlive them.
  static QORCharacterFont& GetShared();

  QORCharacterFont();
  QORCharacterFont(const QORCharacterFont&) = delete;
  QORCharacterFont& operator=(const QORCharacterFont&) = delete;
  virtual void Destroy();

  // The largest font that is no higher than so many pixels; 0 and heights below the smallest font give the
  // default size.
  int GetFontIndex(float height) const;
  // The font of an annotation of this height in the model, 0 for the default size. TooSmall when none fits.
  int GetAnnotationFontIndex(float height, float pixelSize) const;
  int GetFontHeight(int index) const;
  int GetFontOffset(int) const { return 0; }
  int GetDefaultHeight() const;
  // In pixels; the descent is the part of the height below the base line.
  void GetStringSize(const QORUnicodeString& text, int* width, int* height, int* descent, int index) const;
  const QORScreenFont& GetScreenFont(int index) const;

  // The fonts are made when they are first needed, from the current face. These make them at once from
  // another one, and let them go; nobody may draw meanwhile.
  void CreateFreeTypeFaces(const QORUnicodeString& fontName);
  void DestroyFreeTypeFaces();

  // What the text that this thread is drawing asks for: a style, and a size from 1 to 7 or 0 for none.
  // Whoever sets them puts 0 back.
  static constinit thread_local uint32_t _currentFont;
  static constinit thread_local uint32_t _currentHeight;
  // The face of all fonts, chosen for the first one unless somebody has set it before.
  static QORUnicodeString& GetCurrentFontName();

 protected:
  virtual ~QORCharacterFont();

 private:
  struct Fonts {
    QORScreenFont fonts[Styles][Sizes];
    int defaultHeights[Styles] = {};
  };

  // Looking for fonts takes long, and most renders never meet a text.
  const Fonts& GetFonts() const;
  static void Load(const QORUnicodeString& fontName, Fonts& fonts);

  mutable std::atomic<bool> _loaded{false};
  mutable Fonts _fonts;
};

// How much of the model an annotation covers in its default size. Without a viewer behind the viewpoint the
// outputs keep their values.
QOR_EXPORT void GetModelSizeOfAnnotation(const QORUnicodeString* text, QORViewpoint* viewpoint, float& width,
                                         float& height);
