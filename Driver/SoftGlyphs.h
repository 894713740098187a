#pragma once

#include "SoftGeometry.h"

// Draws letters that are rectangles of a texture and lie in a plane of the model. They may be seen in any
// size and from any side.
class SoftGlyphs {
 public:
  // A byte a texel, the bottom row first: how much of it is covered, or how far it lies from the edge of the
  // letter (see QORFreeTypeDistanceTransform), which then stays sharp.
  struct Texture {
    const unsigned char* texels;
    int width, height;
    bool hasDistances;
    int margin;  // texels to look at around each rectangle; negative when its own border is empty
  };

  // The plane is parallel to the first two axes and starts at this point of the model. Letters whose pixels
  // are as large as those of the picture lie on whole ones.
  SoftGlyphs(SoftRaster& raster, const SoftGeometry& geometry, const Texture& texture, const float* origin);
  // Four corners from the lower left one on around, 2 floats each. The coverage is a part of the colour's
  // alpha.
  void Draw(const float* corners, const float* textureCoordinates, uint32_t color);

 private:
  struct Point {
    double x, y;
  };
  // A letter, from its lower left to its upper right corner.
  struct Letter {
    Point from, to;            // in the plane
    Point texelFrom, texelTo;  // in the texture
    Point texels;              // for each unit of the plane
    double toTexel[3][3];      // from pixels
  };
  // How finely the texture is looked at: samples of a pixel, and texels between two of them.
  struct Grid {
    int columns, rows;
    float step;
  };

  void SnapToPixels();
  void MapToTexels(Letter& letter) const;
  Point GetTexel(const Letter& letter, double x, double y) const;
  SoftRaster::Rectangle GetPixels(const Letter& letter) const;
  Grid GetGrid(const Letter& letter, const SoftRaster::Rectangle& pixels) const;
  float GetCoverage(const Letter& letter, const Grid& grid, int column, int row) const;
  float GetLevel(const Point& texel) const;
  bool GetDepth(const Letter& letter, const Point& texel, float& depth) const;
  bool CopyTexels(const Letter& letter, uint32_t color);

  SoftRaster& _raster;
  const SoftGeometry& _geometry;
  Texture _texture;
  float _origin[3];
  // From the plane to the picture: x, y, depth and w for each row of (x, y, 1); and the way back.
  double _toPicture[3][4];
  double _toPlane[3][3];
  bool _isSeen;
  bool _isSnapped = false;
};
