#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "reps/QOR3DCustomRep.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

class QOR3DBagRep;
class QOR3DFaceGP;
class QOR4x4Matrix;

// A support of the graphics driver with one viewpoint that looks down on the origin along -z:
//   Stage stage;
//   stage.Add(MakeSquare(0, 0, 0, 1, 0xFF0000FF));
//   stage.Draw();
//   EXPECT_EQ(stage.At(100, 75), 0xFF0000FF);
// Colours are 0xRRGGBBAA; pixels count from the upper left corner. The background is black. With another unit
// all is that much larger.
class Stage {
 public:
  static constexpr int Width = 200, Height = 150;
  // In the picture, a unit of the model is 50 pixels long with a parallel projection, and at z = 0 with the
  // other one.
  static constexpr int PixelsPerUnit = 50;

  explicit Stage(QORProjectionType projection = QORProjectionParallel, float unit = 1);
  ~Stage();
  Stage(const Stage&) = delete;
  Stage& operator=(const Stage&) = delete;

  QORSupport& GetSupport() { return *_support; }
  QOR3DViewpoint& GetViewpoint() { return *_viewpoint; }
  // Takes over the reference.
  void Add(QOR3DRep* rep);
  // The exact box of what filters leave of a rep.
  HRESULT MeasureBox(QORRep& rep, QORMathPoint& low, QORMathPoint& high);
  void Draw();
  // Fetches what was drawn without a frame.
  void Grab();
  uint32_t At(int x, int y) const { return _pixels[y * Width + x]; }
  const std::vector<uint32_t>& GetPixels() const { return _pixels; }

 private:
  QORSupport* _support;
  QOR3DViewpoint* _viewpoint;
  std::vector<uint32_t> _pixels;
};

// Attributes of faces, and of lines that faces hide, in a true colour.
inline QORGraphicAttributeSet FaceLook(uint32_t color) {
  return {0xFF040430, color};
}
inline QORGraphicAttributeSet LineLook(uint32_t color) {
  return {0xFF041410, color};
}

// A convex one, by 3 floats for each corner, 3 for its normal and 2 for the place of each corner in a
// texture.
QOR3DFaceGP* MakeFlatFace(std::span<const float> corners, const float* normal, const float* places = nullptr);
// A rep with this primitive, whose reference it takes over and which lies within 5 units of the origin.
QOR3DCustomRep* MakeRep(QORGraphicPrimitive* gp, const QORGraphicAttributeSet& look);
// Parallel to the plane of the view, by centre and half size.
QOR3DCustomRep* MakeSquare(float x, float y, float z, float size, uint32_t color);
// With normals, so that it is shaded smoothly.
QOR3DCustomRep* MakeBall(float x, float y, float z, float radius, uint32_t color);
// Takes over the reference on the child.
QOR3DBagRep* MakeBag(const QOR4x4Matrix& placement, QOR3DRep* child);
