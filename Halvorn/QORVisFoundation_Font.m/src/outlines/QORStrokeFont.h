#pragma once

#include <vector>

#include "fonts/GlyphPen.h"
#include "fonts/QORFont.h"

// A character of a stroke font: open lines on a grid.
class QOR_EXPORT QORStrokeGlyph : public GlyphBoundsAccumulator {
 public:
  // Appends the strokes, each as one line.
  virtual void AddPolylines(const float* offset, const float* matrix, QOR2DGeomTextPolylineList& out) const;

  GlyphCell GetCell() const { return {top, bottom, right, left}; }

  bool isBorrowed = false;  // from another font
  std::vector<int16_t> StrokePointCounts;
  std::vector<GlyphPoint> points;
};

// Letters that a pen could write: they have no inside. Of characters that the font lacks, texts show the
// outlines of another font. The font file is a text of pen moves:
//
//     / a comment
//     50 60                  width and height of a cell
//     $ 0054                 the character's code
//     5 60 40 0 128 0        steps dx dy; 128 0 lifts the pen, the next step is made with the pen up
//     -20 0 0 -60
//     ;
//
// The pen starts up, at the left end of the cell's base line, or at its centre when the first line has a
// third word other than VARIABLE.
class QOR_EXPORT QORStrokeFont : public QORFont {
  QORDeclareClass;

  explicit QORStrokeFont(int fontIndex);
  // Throws a font error when the file doesn't hold a font.
  void ReadFontFile();

  HRESULT GetTextPolyLine(QORUnicodeString text, QOR2DGeomTextAttributeSet& attributes,
                          QOR2DGeomTextPolylineList& out) override;

  QORStrokeGlyph* GetGlyph(char16_t code) const { return static_cast<QORStrokeGlyph*>(_glyphs[code]); }
  // The glyph, or the one for missing characters.
  QORStrokeGlyph* GetGlyphOrReplacement(char16_t code) const {
    QORStrokeGlyph* const glyph = GetGlyph(code);
    return glyph ? glyph : static_cast<QORStrokeGlyph*>(_replacementGlyph);
  }
  // The width that a character takes where all take the same one: half-width characters keep theirs.
  void SetFixedWidth(char16_t code, const QORStrokeGlyph* glyph, GlyphCell& cell) const;

  bool HasCJKGlyphs = false;
  bool HasJapaneseAndKorean = false;
  char16_t WidestHalfWidthKatakana = 0, WidestHalfWidthHangul = 0;  // 0 when there is none
  bool IsVariable = false;
  bool IsFixedWidth = false;

 protected:
  bool HasBeside(char16_t letter, char16_t other) override;
  void PrepareGlyphs(const char16_t* text, int length) override;
  void MeasureCharacter(char16_t code, const QOR2DGeomTextAttributeSet& attributes,
                        GlyphMeasure& measure) override;

 private:
  void SetReplacement();
  char16_t FindWidest(char16_t first, char16_t last) const;
  void AddGlyph(QORStrokeGlyph* glyph);
};
