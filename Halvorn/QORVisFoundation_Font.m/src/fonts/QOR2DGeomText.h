#pragma once

#include <cstdint>

#include "geometry/QOR2DBoundingBox.h"

class QORPixelImage;
class QORViewpoint;

// How a 2D text is laid out. QORFont::sComputeGeomAttributeSet fills it; texts keep a copy.
struct QOR2DGeomTextAttributeSet {
  // Values of textPath.
  enum HorizontalAnchor : int16_t { Start = 0, Center = 1, End = 2 };
  enum VerticalAnchor : int16_t { Top = 0, TextHeight = 1, Middle = 2, Baseline = 3, Bottom = 4 };
  enum Pitch : int16_t { FixedPitch = 0, Proportional = 1 };
  enum Path : int16_t { Right = 0, Down = 1, Left = 2, Up = 3 };

  float x = 0, y = 0;  // the anchor
  float height = 0;
  int16_t horizontalAnchor = Start;
  int16_t verticalAnchor = Top;
  int16_t pitchMode = FixedPitch;
  int16_t textPath = 0;
  float angle = 0;       // of the baseline, in degrees
  float spacing = 0;     // between characters, in font heights
  float ratio = 1;       // stretches the characters along the line
  float slantAngle = 0;  // in degrees, 0 is upright

  // Derived from the values above and the font.
  float baselineAngle = 0;                  // in radians
  float upAngle = 0;                        // direction of the characters' up axis, in radians
  float scale = 0, scaleX = 0, scaleY = 0;  // model units for a font unit
  float matrix[4] = {};                     // font units to model units, row by row

  int32_t kerning = 0;  // non-zero: also when the process does without
  uint32_t fontVersion = 0;
};

// Extent of a text, and where its parts start.
struct QOR2DGeomTextBoundingBox {
  QOR2DBoundingBox boundingBox;
  QORMathPoint2Df outline[5];  // the turned box, closed
  QORMathPoint2Df boxOrigin;   // the anchor, moved to the start of the text
  QORMathPoint2Df textOrigin;  // of the first glyph
  float baselineAngle = 0, upAngle = 0;
  float length = 0;  // along the line; of a column the width of its widest character
  float bottom = 0, middle = 0, capHeight = 0, top = 0;
  float thickness = 0;  // top - bottom; of a column its length
};

// Lines of a text. The arrays are blocks of the C heap, so that whoever takes the list over can free them.
struct QOR_EXPORT QOR2DGeomTextPolylineList {
  int32_t allocatedPolylineCount = 0, allocatedPointCount = 0;
  int32_t polylineCount = 0, pointCount = 0;
  int32_t* polylinePointCounts = nullptr;
  float* points = nullptr;  // x, y

  // Capacities of at least these numbers; false and nothing lost without memory.
  bool ReservePolylines(int count);
  bool ReservePoints(int count);
  // Room behind what there is; it grows in large steps.
  bool ReserveMore(int polylines, int morePoints);
  // Adds other lines, moved, after the matrix (row by row) if there is one; false without memory.
  bool Append(const QOR2DGeomTextPolylineList& other, const float* offset, const float* matrix = nullptr);
  void Clear() { polylineCount = pointCount = 0; }
  void Free();
};

// Triangles of a text, ownership as above.
struct QOR_EXPORT QOR2DGeomTextTriPrimitiveList {
  int32_t allocatedPrimitiveCount = 0, allocatedIndexCount = 0, allocatedVertexCount = 0;
  int32_t primitiveCount = 0, indexCount = 0, vertexCount = 0;
  int32_t* primitiveKinds = nullptr;        // as the tessellator answers them
  int32_t* primitiveIndexCounts = nullptr;  // indices of each primitive
  int32_t* indices = nullptr;               // from 1
  float* vertices = nullptr;                // x, y

  bool ReservePrimitives(int count);
  bool ReserveIndices(int count);
  bool ReserveVertices(int count);
  bool ReserveMore(int primitives, int moreIndices, int moreVertices);
  bool Append(const QOR2DGeomTextTriPrimitiveList& other, const float* offset, const float* matrix = nullptr);
  // Takes the inside of closed contours in place of what there was; strokes of a letter may overlap. False
  // and nothing without a graphics driver.
  bool Fill(const float* points, int contourCount, const int32_t* pointCounts);
  void Clear() { primitiveCount = indexCount = vertexCount = 0; }
  void Free();
};

// A picture of each character of a text. The list owns one reference of each image.
struct QOR_EXPORT QOR2DGeomTextPixmapList {
  struct Entry {
    float anchorX, anchorY;  // the glyph's origin in its image
    float offsetX, offsetY;  // to the next glyph
    QORPixelImage* image;
  };

  float x = 0, y = 0;  // of the first glyph
  int32_t capacity = 0, count = 0;
  Entry* entries = nullptr;  // a block of the C heap

  void Clear();
  void Free();
};

// One picture of a whole text.
struct QOR_EXPORT QOR2DGeomTextPixmap {
  float x = 0, y = 0;              // of the first glyph
  float anchorX = 0, anchorY = 0;  // that point in the image
  QORPixelImage* image = nullptr;  // one reference

  void Clear();
};

// What pictures of texts depend on beside the text.
struct PixmapRenderingInformationType {
  QORViewpoint* viewpoint = nullptr;  // turns points of the text into pixels
  unsigned char colour[3] = {};       // red, green, blue
  float pixelsPerMM = 96 / 25.4f, ratio = 1, width = 1000, height = 1000;  // of the window
  float angle = 0;  // of the text on screen, in degrees
  float pixelFactor = 1;
  int32_t smallGlyphs = 0;  // non-zero: glyphs drawn for small texts
};
