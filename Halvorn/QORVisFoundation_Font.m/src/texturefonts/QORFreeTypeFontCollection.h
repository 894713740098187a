#pragma once

#include <array>
#include <vector>

#include "System/QORBaseUnknown.h"
#include "System/QORListVal.h"
#include "texturefonts/QORFreeType.h"

class QORFreeTypeFace;
class QORFreeTypeFontFile;

// The known font files by family, weight and style. A family that lacks a style answers with its upright
// face, and without the weight with its normal one.
class QOR_EXPORT QORFreeTypeFontCollection : public QORBaseUnknown {
 public:
  explicit QORFreeTypeFontCollection(QORFreeTypeFactory* factory);

  // A font that is known already stays as it is.
  HRESULT InsertFont(QORFreeTypeFontFile* file, const QORUnicodeString& family,
                     QORFreeType::FontWeight weight, QORFreeType::FontStyle style,
                     const QORUnicodeString& path, int faceIndex);
  HRESULT Contains(const QORUnicodeString& family, QORFreeType::FontWeight weight,
                   QORFreeType::FontStyle style) const;
  // A new face each time.
  HRESULT GetFace(const QORUnicodeString& family, QORFreeType::FontWeight weight,
                  QORFreeType::FontStyle style, QORFreeTypeFace** face);
  // Adds each family once, sorted.
  void GetFontList(QORListValQORUnicodeString& families) const;
  // The size in which a line is so high, both in pixels; -1 without such a font.
  int GetPpemFromHeight(const QORUnicodeString& family, QORFreeType::FontWeight weight,
                        QORFreeType::FontStyle style, int height);

 protected:
  ~QORFreeTypeFontCollection() override;

 private:
  // Heights whose size is remembered.
  static constexpr int FirstHeight = 8, HeightCount = 32;

  struct FontRec {
    QORUnicodeString key;  // the family in small letters
    QORUnicodeString family;
    QORFreeType::FontWeight weight;
    QORFreeType::FontStyle style;
    QORString path;
    int faceIndex;
    QORFreeTypeFontFile* file;  // null until it is used, when the path came alone
    std::array<uint8_t, HeightCount> pixelSizes{};
  };

  size_t FindPlace(const QORUnicodeString& key, int weight, int style) const;
  const FontRec* FindRec(const QORUnicodeString& family, int weight, int style) const;
  FontRec* FindRec(const QORUnicodeString& family, int weight, int style) {
    return const_cast<FontRec*>(
        static_cast<const QORFreeTypeFontCollection*>(this)->FindRec(family, weight, style));
  }
  HRESULT OpenFace(FontRec& font, QORFreeTypeFace** face);
  int ComputePixelSize(FontRec& font, int height);

  QORFreeTypeFactory* _factory;
  std::vector<FontRec> _fonts;  // sorted by key, weight and style
};
