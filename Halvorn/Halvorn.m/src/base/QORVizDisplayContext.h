#pragma once

#include "System/QORBaseUnknown.h"
#include "System/QORUnicodeString.h"

// A viewer's tables behind the line types and thicknesses of attributes, both numbered from 1 to 63. Another
// number stands for 1 when it is asked for, and is ignored when it is set. In a new one all lines are a pixel
// wide, while a support without one takes the user's thicknesses (QORGetPixelThickness): for a print that is
// four times as fine, set four times these, and by SetLinetype four times each ratio, or dashes become dots.
class QOR_EXPORT QORVizDisplayContext : public QORBaseUnknown {
  QORDeclareClass;

  static constexpr int Count = 63;
  static constexpr unsigned MaxSegments = 20;

  QORVizDisplayContext();
  ~QORVizDisplayContext() override;

  float GetThicknessInMM(int thickness) const { return GetThickness(thickness).millimetres; }
  uint16_t GetThicknessInPixel(int thickness) const { return GetThickness(thickness).pixels; }
  uint16_t GetThicknessVisibility(int thickness) const { return GetThickness(thickness).visibility; }
  // Thicknesses 1 to 55; the others are fixed.
  void SetThicknessTable(const uint16_t* pixels, const float* millimetres, const uint16_t* visibilities);

  // Type 1: the pattern is a mask of 16 bits, each `ratio` pixels long. Type 2: a character of the line-type
  // font.
  void GetLinetype(int lineType, uint16_t& pattern, uint16_t& ratio, uint16_t& type) const;
  void SetLinetype(int lineType, uint16_t pattern, uint16_t ratio, uint16_t type);
  uint16_t GetLineTypeVisibility(int lineType) const { return GetLine(lineType).visibility; }
  void SetLineTypeVisibility(int lineType, uint16_t visibility);
  // Lengths, the gaps negative. The caller frees the copy that he gets; it is null when there are none.
  void GetLinetypeSegments(int lineType, unsigned& count, float*& segments) const;
  // Line types from 9 on. They are kept for drivers of a host's own: the one that comes with the library
  // draws the masks and symbols of SetLinetype, at first a symbol.
  void SetLinetypeSegments(int lineType, unsigned count, const float* segments);
  // Arrays of 63.
  void GetLineTypeTable(uint32_t* patterns, uint32_t* ratios, uint32_t* types, uint16_t* visibilities) const;
  void SetLineTypeTable(const uint32_t* patterns, const uint32_t* ratios, const uint32_t* types,
                        const uint16_t* visibilities);

  // The file of the symbols. One below the directory QORTemp is deleted when it is no longer needed.
  void GetLineTypeFontName(QORUnicodeString& name, QORUnicodeString& directory) const;
  void SetLineTypeFontName(const QORUnicodeString& name, const QORUnicodeString& directory);

 private:
  struct Thickness {
    float millimetres = 0.13f;
    uint16_t pixels = 1;
    uint16_t visibility = 0;
  };
  struct Line {
    uint32_t pattern = 0xFFFF;
    uint32_t ratio = 1;
    uint32_t type = 1;
    uint16_t visibility = 0;
    uint16_t segmentCount = 0;
    float segments[MaxSegments] = {};
  };

  static bool IsNumber(int n) { return n >= 1 && n <= Count; }
  const Thickness& GetThickness(int n) const { return _thicknesses[IsNumber(n) ? n - 1 : 0]; }
  const Line& GetLine(int n) const { return _lines[IsNumber(n) ? n - 1 : 0]; }

  void DeleteTemporaryFont() const;

  Thickness _thicknesses[Count];
  Line _lines[Count];
  QORUnicodeString _fontName;
  QORUnicodeString _fontDirectory;
};
