#pragma once

#include <cstdint>
#include <vector>

#include "System/QORUnicodeString.h"

// The installed outline fonts, as the screen shows them. Metrics and glyphs need no display and do not depend
// on hinting, so that texts are measured and drawn alike everywhere. Any thread may call.

struct QORScreenFontDescription {
  QORUnicodeString family;  // another one takes its place when it is not installed
  // Pixels: negative for the size of the em square, positive for the height of a line, 0 for a default size.
  int height = -12;
  int weight = 400;  // 100 to 900, 700 is bold
  bool italic = false;
  bool kerning = false;  // letters such as "AV" move together in texts
};

// In pixels.
struct QORScreenFontMetrics {
  int height = 0;  // ascent and descent
  int ascent = 0;
  int descent = 0;
  int internalLeading = 0;  // what the height exceeds the em square by
  int averageWidth = 0;
};

// Coverage of a character, 0 to 255 a pixel, row 0 at the bottom. Lives as long as the process.
struct QORScreenGlyph {
  int left = 0, bottom = 0;  // of the picture, from the pen on the base line
  int width = 0, height = 0;
  int advance = 0;  // to the next character
  const unsigned char* coverage = nullptr;
};

// What belongs to a font's full name, such as "Liberation Sans Bold".
struct QORInstalledFont {
  QORUnicodeString family;
  int weight = 400;
  bool italic = false;
  int characterSet = 0;    // 2 for symbols
  int pitchAndFamily = 2;  // 1 when all characters have the same width
};

// Outline of a character of a TrueType font: contours of straight and quadratic runs, in 1/64 pixel. A run of
// control points has its implied points left out and ends on the outline; the line that closes a contour is
// not recorded.
struct QORScreenOutline {
  struct Point {
    int x, y;
  };
  struct Run {
    bool quadratic;
    std::vector<Point> points;
  };
  struct Contour {
    Point start;
    std::vector<Run> runs;
  };
  std::vector<Contour> contours;
};

// A font in one size. A small value: copies share the font file, which is opened once and stays open.
class QOR_EXPORT QORScreenFont {
 public:
  QORScreenFont() = default;
  // Not valid when no outline font is installed.
  explicit QORScreenFont(const QORScreenFontDescription& description);

  bool IsValid() const { return m_Face; }
  const QORScreenFontMetrics& GetMetrics() const { return m_Metrics; }
  // Size of the em square.
  int GetPixelSize() const { return m_PixelSize; }
  // The font file and the number of the face in it.
  QORUnicodeString GetFile() const;
  int GetFaceIndex() const;
  // Whether characters are found by codes of the font's own.
  bool IsSymbolFont() const;

  int GetTextWidth(const QORUnicodeString& text) const;
  // The character, from another installed font when this one lacks it, or the sign for missing ones.
  const QORScreenGlyph& GetGlyph(char32_t character) const;
  // The font that it comes from, in this size.
  QORScreenFont GetFontOf(char32_t character) const;
  // Those of a text, from left to right. With kerning their advances are those of their pairs.
  std::vector<const QORScreenGlyph*> GetGlyphs(const QORUnicodeString& text) const;
  // Adds the coverage of a character, turned counter-clockwise by an angle in degrees, to a picture of one
  // byte a pixel with row 0 at the bottom. The pen stands at (x, y); what lies outside is cut off.
  void DrawCharacter(char32_t character, float angle, int x, int y, unsigned char* pixels, int width,
                     int height) const;

  // Space before, width of and space behind the outline: together the advance.
  void GetCharacterWidths(char32_t character, int& before, int& width, int& behind) const;
  QORScreenOutline GetOutline(char32_t character) const;

  // The font of messages and captions; false when none is installed.
  static bool GetSystemFont(QORScreenFontDescription& description);
  // False when no installed font has this full name; of several the last one counts.
  static bool FindInstalledFont(const QORUnicodeString& fullName, QORInstalledFont& font);
  // The files of all installed fonts, sorted, each once.
  static std::vector<QORUnicodeString> GetInstalledFiles();
  // Forgets what is installed; the next call looks again. Fonts that exist stay usable.
  static void Rescan();

  // There is no desktop whose resolution could be asked: 0.
  static constexpr int GetDesktopPixelsPerInch() { return 0; }
  // Texts are smoothed, in grey: pixels of a picture have no stripes of colour.
  static constexpr bool IsSmoothing() { return true; }
  static constexpr bool IsSubpixelSmoothing() { return false; }

 private:
  struct Face;
  Face* m_Face = nullptr;
  int m_PixelSize = 0;
  bool m_HasKerning = false;
  QORScreenFontMetrics m_Metrics;
};
