#pragma once

#include <cstddef>

#include "SoftColor.h"
#include "SoftLanes.h"
#include "SoftRaster.h"

struct SoftMatrix;

// A triangle as a shader sees it: whole, even where only a part of it is in the picture.
struct SoftTriangle {
  struct Corner {
    size_t vertex;        // its number in the arrays of the face
    const float* point;   // in the model
    const float* normal;  // in the model, of any length
    float light;          // place in the shades
  };

  // Four numbers at a pixel, and by how much they grow to the right and downwards.
  struct Sample {
    SoftLanes::Floats value, perX, perY;
  };

  // Four numbers that the corners give, along a row of pixels and correct in perspective.
  class Run {
   public:
    Run(const SoftTriangle& triangle, int x, int y, const SoftLanes::Floats (&values)[3]);
    // Counted from the first pixel.
    Sample At(int pixel) const {
      const auto steps = static_cast<float>(pixel);
      const float w = 1 / (_perW[0] + _perW[1] * steps);
      const SoftLanes::Floats value = (_first + _perX * steps) * w;
      return {_base + value, (_perX - value * _perW[1]) * w, (_perY - value * _perW[2]) * w};
    }

   private:
    SoftLanes::Floats _base;                 // of the first corner
    SoftLanes::Floats _first, _perX, _perY;  // what is added to it, divided by w
    float _perW[3];                          // 1 / w in the same way
  };

  // From the places of the corners in the picture: x, y and w before the division.
  void FindWeights(const double (&places)[3][3]);
  // Its points under a matrix, along the pixels from (x, y) to the right.
  Run GetPoints(const SoftMatrix& matrix, int x, int y) const;
  // Those of its paint, for the pixels from (x, y) to the right.
  void GetColors(int x, int y, int count, uint32_t* colors) const;

  Corner corners[3];
  SoftRaster::Paint paint;  // the colours that it has without a shader
  double weights[3][3];     // the share of each corner, divided by w, is a x + b y + c
};

// What becomes of the alpha that a shader finds.
enum class SoftAlpha { Ignored, Blends, Cuts };

inline uint32_t UseAlpha(uint32_t color, SoftAlpha use) {
  if (use == SoftAlpha::Blends) return color;
  return use == SoftAlpha::Cuts && SoftColor::GetAlpha(color) < 128 ? 0 : color | SoftColor::Opaque;
}

// Colours faces pixel by pixel. It is asked only for pixels that have passed the depth test and all cuts. The
// answer depends on nothing but the arguments, so that rows may be shaded in any order and on any thread.
class SoftShader {
 public:
  // The pixels from (x, y) to the right, as many as a painter is asked for. Those that get an alpha of 0 are
  // left out, with their depth.
  virtual void Shade(const SoftTriangle& triangle, int x, int y, int count, uint32_t* colors) const = 0;
  // False only when triangles may keep the colours that they have without it: those at some vertices.
  virtual bool IsNeededEverywhere() const { return true; }
  virtual bool IsNeededAt(size_t) const { return true; }
  // True only when it never leaves out a pixel.
  virtual bool IsSolid() const { return false; }
  // Whether vertices colour the lines between them, as the sides of polygons are.
  virtual bool ColorsLines() const { return false; }
  virtual SoftLanes::Floats GetLineColor(size_t) const { return SoftLanes::Floats{1, 1, 1, 1}; }

 protected:
  ~SoftShader() = default;
};
