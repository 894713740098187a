#pragma once

#include "System/QORBaseUnknown.h"
#include "System/QORUnicodeString.h"
#include "texturefonts/QORFreeType.h"

class QORFreeTypeFace;

// What a text needs to know of its font: a face, and where it is to be drawn. QORFreeTypeFontManager makes
// them.
class QOR_EXPORT QORFreeTypeTextFormat : public QORBaseUnknown {
 public:
  explicit QORFreeTypeTextFormat(QORFreeTypeFace* face);

  QORFreeTypeFace* GetFace() const { return _face; }
  QORFreeType::FormatHint GetFormatHint() const { return _hint; }
  void SetFormatHint(QORFreeType::FormatHint hint) { _hint = hint; }

  const QORUnicodeString& GetFontFamily() const;
  const QORUnicodeString& GetFontName() const;
  QORFreeType::FontWeight GetFontWeight() const;
  QORFreeType::FontStyle GetFontStyle() const;
  QORFreeType::RenderMode GetRenderMode() const;
  HRESULT GetGlobalMetrics(QORFreeType::GlobalMetrics* metrics) const;

  // Sizes are pixels, and null is allowed. The direction is that of QORFreeTypePen.
  HRESULT GetStringSize(const QORUnicodeString& text, float* width, float* height, int direction) const;
  // How many of the first characters are no wider than this altogether, and how large they are.
  HRESULT CropString(const QORUnicodeString& text, float maxWidth, size_t* count, float* width,
                     float* height) const;

 protected:
  ~QORFreeTypeTextFormat() override;

 private:
  QORFreeTypeFace* _face;
  QORFreeType::FormatHint _hint = QORFreeType::FormatHint2D;
};
