#pragma once

#include <vector>

#include "System/QORUnicodeString.h"
#include "texturefonts/QORFreeType.h"

class QORFreeTypeFace;

// Walks along a text and says where its glyphs stand, in 1/64 sample. A pen lives as long as one text is laid
// out:
//   QORFreeTypePen pen(face, text);
//   while (pen.Next(0)) Place(pen.X(), pen.Y());
// In the end it stands behind the text.
class QOR_EXPORT QORFreeTypePen {
 public:
  enum Direction : int {
    Rightwards = 0,
    Upwards = 1,             // from the last character to the first
    ReversedRightwards = 2,  // the same
    UpwardsInOrder = 3
  };

  QORFreeTypePen(const QORFreeTypeFace* face, const QORUnicodeString& text);

  // Places one glyph; false at the end.
  bool Next(int direction);
  // The next glyph is the one at this index.
  void MoveTo(size_t index);
  // Where the text starts.
  void SetPos(int x, int y);

  int X() const { return _pen.x; }
  int Y() const { return _pen.y; }
  int PixelX() const { return ToPixelX(_pen.x); }
  int PixelY() const { return ToPixelY(_pen.y); }
  // Of a glyph, or the end of the text; 0 beyond. Glyphs that have no place yet get one from left to right.
  int X(size_t index) { return GetPosition(index).x; }
  int Y(size_t index) { return GetPosition(index).y; }
  int PixelX(size_t index) { return ToPixelX(X(index)); }
  int PixelY(size_t index) { return ToPixelY(Y(index)); }

 private:
  struct Position {
    int x = 0, y = 0;
    // What was left out to stand on a whole sample.
    int restX = 0, restY = 0;
  };
  struct Glyph {
    QORFreeType::GlyphAdvance advance;
    Position position;
  };

  size_t GetLength() const { return _glyphs.size() - 1; }
  char32_t GetCharacter(size_t index) const { return QORFreeType::GetCharacter(_text, index); }
  void Advance(int direction, size_t from, size_t to);
  void Finish(int direction, const QORFreeType::GlyphAdvance& last);
  // Places the glyphs up to this one; the pen stays where it is.
  void CalculateTo(size_t index);
  const Position& GetPosition(size_t index);
  int ToPixelX(int x) const;
  int ToPixelY(int y) const;

  const QORFreeTypeFace* _face;  // the caller's
  QORUnicodeString _text;
  std::vector<Glyph> _glyphs;  // and the end
  size_t _next = 0;
  size_t _placed = 0;         // how many glyphs have a place
  bool _standsAtNext = true;  // else at the glyph before
  Position _pen;
  QORFreeType::GlobalMetrics _metrics;
  int _widest = 0;
};
