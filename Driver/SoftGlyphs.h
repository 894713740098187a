#pragma once

#include <vector>

#include "Image/QORPixelImage.h"
#include "SoftPicture.h"
#include "SoftProjection.h"
#include "System/QORHolder.h"

// Letters that are rectangles of a texture and lie in a plane of the model. They may be seen in any size and
// from any side.
class SoftGlyphs final : public SoftPicture {
 public:
  // A byte a texel, the bottom row first: how much of it is covered, or how far it lies from the edge of the
  // letter (see QORFreeTypeDistanceTransform), which then stays sharp.
  struct Texture {
    QORHolder<QORPixelImage> picture;
    const unsigned char* texels;
    int width, height;
    bool hasDistances;
    int margin;  // texels to look at around each rectangle; negative when its own border is empty
  };

  // The plane is parallel to the first two axes and starts at this point of the model. Letters whose pixels
  // are as large as those of the picture lie on whole ones.
  SoftGlyphs(const SoftProjection& projection, const SoftRaster::Rectangle& clip, Texture texture,
             const float* origin, uint32_t color);
  // Four corners from the lower left one on around, 2 floats each. The coverage is a part of the colour's
  // alpha.
  void Add(const float* corners, const float* textureCoordinates);
  void Draw(SoftRaster& raster, SoftRaster::Rows rows) const override;
  size_t GetPixelCount() const { return _pixelCount; }

 private:
  struct Point {
    double x, y;
  };
  // How finely the texture is looked at: samples of a pixel, and texels between two of them.
  struct Grid {
    int columns, rows;
    float step;
  };
  // From its lower left to its upper right corner.
  struct Letter {
    Point from, to;            // in the plane
    Point texelFrom, texelTo;  // in the texture
    Point texels;              // for each unit of the plane
    double toTexel[3][3];      // from pixels
    Grid grid;
    SoftRaster::Rectangle pixels;  // that may show it
    bool isCopied;                 // texel by texel
    float depth;                   // then
  };

  void SnapToPixels();
  void MapToTexels(Letter& letter) const;
  Point GetTexel(const Letter& letter, double x, double y) const;
  SoftRaster::Rectangle GetPixels(const Letter& letter) const;
  Grid GetGrid(const Letter& letter, const SoftRaster::Rectangle& pixels) const;
  float GetCoverage(const Letter& letter, const Grid& grid, int column, int row) const;
  float GetLevel(const Point& texel) const;
  bool GetDepth(const Letter& letter, const Point& texel, float& depth) const;
  bool PlaceTexels(Letter& letter) const;
  void CopyTexels(const Letter& letter, SoftRaster& raster, SoftRaster::Rows rows) const;

  const SoftProjection _projection;
  const SoftRaster::Rectangle _clip;
  const Texture _texture;
  const uint32_t _color;
  float _origin[3];
  // From the plane to the picture: x, y, depth and w for each row of (x, y, 1); and the way back.
  double _toPicture[3][4];
  double _toPlane[3][3];
  bool _isSeen;
  bool _isSnapped = false;
  std::vector<Letter> _letters;
  size_t _pixelCount = 0;
};
