// Clipping as the replay of display lists asks for it.

#include <algorithm>
#include <gtest/gtest.h>
#include <memory>

#include "culling/QORDisplayListRecord.h"
#include "drawing/QORDrawRender.h"
#include "filters/VisClipPlaneDesc.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORVizElementType.h"
#include "primitives/QOR3DFaceGP.h"
#include "support/Stage.h"

namespace {

constexpr uint32_t Background = 0x000000FF;
constexpr int CenterX = Stage::Width / 2, CenterY = Stage::Height / 2, Unit = Stage::PixelsPerUnit;

// A draw render within a frame; the square reaches one unit to each side.
class Clipping : public testing::Test {
 protected:
  // The stage is declared before the render and so is built first and destroyed last.
  Clipping() : _render(_stage.GetSupport().CreateDrawingRender()) {
    QOR3DViewpoint& viewpoint = _stage.GetViewpoint();
    viewpoint.SetModelNearAndFarPlanes(1, 50);
    _stage.Draw();  // clears the picture
    _render->BeginDraw(viewpoint);
    _render->SetForegroundRGBA(-1);
    _render->BeginDrawDL(QORVizVolumes);
  }
  // Closes what the constructor opened, in reverse order, while the render still exists. The
  // square is never added to the stage, so the fixture releases it itself.
  ~Clipping() override {
    _render->EndDrawDL(QORVizVolumes);
    _render->EndDraw(_stage.GetViewpoint());
    _square->Release();
  }

  void DrawSquare() { _render->Draw3DFace(static_cast<QOR3DFaceGP&>(*_square->GetGP(0))); }
  // Rows count downwards while y points up, hence the minus. The picture isn't cleared between
  // draws of a test, so what must be missing has to be checked before a fuller draw.
  bool IsDrawn(double x, double y) {
    _stage.Grab();
    return _stage.At(static_cast<int>(CenterX + x * Unit), static_cast<int>(CenterY - y * Unit)) !=
           Background;
  }

  Stage _stage;
  std::unique_ptr<QORDrawRender> _render;
  QOR3DCustomRep* _square = MakeSquare(0, 0, 0, 1, 0xFFFFFFFF);
};

// A plane through (x, 0, 0) keeps the side its normal points to. Entries without a plane have the
// id -1.
VisClipPlaneDesc MakePlane(float x, float normalX, int id) {
  VisClipPlaneDesc planes{};
  planes.count = 1;
  planes.points[0][0] = x;
  planes.normals[0][0] = normalX;
  std::fill_n(planes.runIds, 6, -1);
  planes.runIds[0] = id;
  return planes;
}

}  // namespace

// A plane stands where its filter is, also when a set further down the scene repeats it.
TEST_F(Clipping, PlanesStayWhereTheyWereSet) {
  QOR4x4Matrix aside(QORMathVectorf(0.5f, 0, 0));
  VisClipPlaneDesc outer = MakePlane(0, 1, 1);
  _render->PushMatrix(aside);
  _render->DrawClippingPlanes(reinterpret_cast<float*>(&outer));

  VisClipPlaneDesc both = outer;
  both.count = 2;
  both.points[1][0] = 0.2f;
  both.normals[1][0] = -1;
  both.runIds[1] = 2;
  // The matrices add up to x = 1. The new plane therefore stands at 1 + 0.2 = 1.2, but the
  // repeated one stays at 0.5, where it was first set; if it moved along to 1, the pixel at 0.55
  // would be gone.
  _render->PushMatrix(aside);
  _render->EndDrawClippingPlanes(reinterpret_cast<float*>(&outer));
  _render->DrawClippingPlanes(reinterpret_cast<float*>(&both));
  DrawSquare();  // from 0 to 2
  EXPECT_FALSE(IsDrawn(0.45, 0));
  EXPECT_TRUE(IsDrawn(0.55, 0));
  EXPECT_TRUE(IsDrawn(1.15, 0));
  EXPECT_FALSE(IsDrawn(1.25, 0));

  _render->EndDrawClippingPlanes(reinterpret_cast<float*>(&both));
  DrawSquare();
  EXPECT_TRUE(IsDrawn(0.1, 0));
  EXPECT_TRUE(IsDrawn(1.9, 0));
}

TEST_F(Clipping, RectanglesCountFromBelow) {
  // Starts at row 0 with half the height. Counted from below, this is the lower half of the
  // picture.
  QORScissorStruct lower{0, 0, Stage::Width, Stage::Height / 2};
  _render->SetScissor(lower);
  DrawSquare();
  EXPECT_TRUE(IsDrawn(0, -0.5));
  EXPECT_FALSE(IsDrawn(0, 0.5));
  _render->UnsetScissor();
  DrawSquare();
  EXPECT_TRUE(IsDrawn(0, 0.5));
}

// Two polygons, the second one a hole in the first: it turns the other way.
TEST_F(Clipping, Polygons) {
  // After the first number come the corner counts, 4 and 4, and then the corners as pairs of x and
  // y: a square of 0.8 to each side, and one of 0.4. The point (0.6, 0.6) lies between them.
  float polygons[] = {-2,   4,     4,     -0.8f, -0.8f, 0.8f, -0.8f, 0.8f, 0.8f, -0.8f,
                      0.8f, -0.4f, -0.4f, -0.4f, 0.4f,  0.4f, 0.4f,  0.4f, -0.4f};
  _render->DrawScissor(polygons, QORGraphicAttributeSet());
  DrawSquare();
  EXPECT_FALSE(IsDrawn(0, 0));
  EXPECT_TRUE(IsDrawn(0.6, 0.6));
  EXPECT_FALSE(IsDrawn(0.9, 0));
  _render->EndDrawScissor();
  DrawSquare();
  EXPECT_TRUE(IsDrawn(0, 0));
}
