// What a frame of the software driver shows, by kinds of primitives and attributes.

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <gtest/gtest.h>
#include <map>
#include <memory>
#include <numbers>

#include "Image/QORPixelImage.h"
#include "Math/QORMathTransformation.h"
#include "System/QORHolder.h"
#include "base/QORVizDisplayContext.h"
#include "builders/VisSolids.h"
#include "drawing/QORGraphicsDriver.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORSupportTypes.h"
#include "materials/QORGraphicMaterial.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "primitives/QOR3DAnnotationTextGP.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DImagePixelGP.h"
#include "primitives/QOR3DIndexedLineGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "primitives/QORCharacterFont.h"
#include "reps/QOR3DBagRep.h"
#include "settings/QORLinetypeRepository.h"
#include "settings/QORThicknessRepository.h"
#include "shapes/QOR3DCylinderGP.h"
#include "support/Held.h"
#include "support/Stage.h"
#include "support/l_QORSupport.h"
#include "textures/IVisTexture.h"
#include "textures/VisTextureFactory.h"
#include "twod/QOR2DCustomRep.h"
#include "twod/QOR2DLineGP.h"
#include "twod/QOR2DScissorBagRep.h"
#include "twod/QOR2DTo3DRep.h"

namespace {

// Colours are written as 0xRRGGBBAA, which is also what Stage::At returns: shifting by 24 gives
// red and by 8 blue with the alpha cut off.
constexpr uint32_t Red = 0xCC3311FF, Blue = 0x2040C0FF, Yellow = 0xFFFF00FF, Black = 0x000000FF;
constexpr int CenterX = Stage::Width / 2, CenterY = Stage::Height / 2;

QOR3DCustomRep* MakeLine(float x1, float y1, float z1, float x2, float y2, float z2,
                         const QORGraphicAttributeSet& look) {
  // The array is gone when this returns, so the line is told to copy its points.
  const float points[] = {x1, y1, z1, x2, y2, z2};
  return MakeRep(new QOR3DLineGP(points, 2, 1, 1), look);
}

}  // namespace

TEST(Look, FacesHideLinesThatAreEdges) {
  QORGraphicAttributeSet painted = LineLook(Yellow);
  // The same look without two bits of its first word. A line with it shows although it lies behind
  // the face, at the same depth as the first line, which is hidden.
  painted = QORGraphicAttributeSet(painted.GetFirstWord() & ~0x30u, painted.GetSecondWord());
  Stage stage;
  stage.Add(MakeSquare(0, 0, 0, 1, Red));
  stage.Add(MakeLine(-1.8f, 0.5f, -0.5f, 1.8f, 0.5f, -0.5f, LineLook(Yellow)));
  stage.Add(MakeLine(-1.8f, 0, 0.5f, 1.8f, 0, 0.5f, LineLook(Yellow)));
  stage.Add(MakeLine(-1.8f, -0.5f, -0.5f, 1.8f, -0.5f, -0.5f, painted));
  stage.Draw();
  // Half a unit, as rows count downwards while y points up: the line at y = 0.5 is looked for at
  // CenterY - Half.
  constexpr int Half = Stage::PixelsPerUnit / 2;
  EXPECT_EQ(stage.At(CenterX, CenterY - Half), Red) << "behind the face";
  EXPECT_EQ(stage.At(20, CenterY - Half), Yellow) << "beside it";
  EXPECT_EQ(stage.At(CenterX, CenterY), Yellow) << "before it";
  EXPECT_EQ(stage.At(CenterX, CenterY + Half), Yellow) << "painted over it";
}

// Also where the face is seen at a flat angle, so that its depth changes much from pixel to pixel.
TEST(Look, EdgesShowOnTheirFaces) {
  for (const float depth : {0.0f, 4.0f}) {
    // With a depth of 4 the face falls by 8 units over 2 units of height. At 50 pixels a unit that
    // is 0.08 from one row to the next.
    const float points[] = {-1, -1, depth, 1, -1, depth, 1, 1, -depth, -1, 1, -depth};
    // Offsets into the coordinates, so 0 and 6 are the first and the third corner.
    const int diagonal[] = {0, 6};
    QOR3DFaceGP* const face = MakeFlatFace(points, nullptr);
    QOR3DCustomRep* const rep = MakeRep(face, FaceLook(Red));
    rep->AddGP(new QOR3DEdgeGP(face, nullptr, diagonal, 2), LineLook(Yellow));
    Stage stage;
    stage.Add(rep);
    stage.Draw();
    // Pixel CenterX + i has its centre i + 0.5 pixels right of the middle, and row CenterY - 1 - i
    // as far above it, so each of these lies right on the diagonal.
    for (int i = -45; i < 45; ++i)
      EXPECT_EQ(stage.At(CenterX + i, CenterY - 1 - i), Yellow) << depth << " " << i;
  }
}

// These are smaller than a pixel, which is as far as lines may lie beside the place that they are drawn at.
TEST(Look, EdgesShowOnTinyTriangles) {
  // The square is 2 units or 100 pixels wide, so a cell measures a third of a pixel.
  constexpr int Cells = 300;
  std::vector<float> points;
  std::vector<int> triangles;
  for (int i = 0; i <= Cells; ++i)
    for (int j = 0; j <= Cells; ++j) {
      const float x = 2 * static_cast<float>(i) / Cells - 1, y = 2 * static_cast<float>(j) / Cells - 1;
      points.insert(points.end(), {x, y, -5 * y});
      // Offset of the first coordinate of point (i, j). A column has Cells + 1 points of three
      // numbers, so the same point of the next column lies 3 * 301 = 903 further.
      const int first = 3 * (i * (Cells + 1) + j), next = first + 3 * (Cells + 1);
      if (i < Cells && j < Cells)
        triangles.insert(triangles.end(), {first, next, next + 3, first, next + 3, first + 3});
    }
  Stage stage;
  stage.GetSupport().DisableLighting(1);
  // Both ends satisfy z = -5 * y, as the mesh does (-0.9 gives 4.5 and 0.2 gives -1), so the whole
  // line lies on the surface that is added later.
  stage.Add(MakeLine(-0.8f, -0.9f, 4.5f, 0.9f, 0.2f, -1, LineLook(Yellow)));
  stage.Draw();
  // Counted before the mesh is there. The count must stay the same with it: a pixel less would be
  // one that the mesh hides.
  const auto alone = std::ranges::count(stage.GetPixels(), Yellow);
  stage.Add(MakeRep(new QOR3DFaceGP(points.data(), static_cast<int>(points.size()), nullptr, 0,
                                    triangles.data(), static_cast<int>(triangles.size() / 3), {}, 0, {}, {},
                                    0, {}, {}, 0, QORCopyArrays, {}, {}),
                    FaceLook(Red)));
  stage.Draw();
  EXPECT_EQ(std::ranges::count(stage.GetPixels(), Yellow), alone);
}

// Half of a wide line, or of a symbol, has another depth than its middle.
TEST(Look, WideLinesAndSymbolsLieWholeOnFacesThatSlant) {
  // Both lines lie in the plane z = 0 of their bags, as the square does. All get the same turn, so
  // they stay in one plane.
  const float points[] = {-0.7f, -0.5f, 0, 0.6f, 0.7f, 0}, across[] = {-0.7f, 0.6f, 0, 0.7f, -0.6f, 0};
  QORGraphicAttributeSet wide = LineLook(Yellow);
  wide.SetThickness(6);
  for (const auto projection : {QORProjectionParallel, QORProjectionPerspective})
    for (const QORMathVectorf& turn :
         {QORMathVectorf(1.1f, 0.3f, 0.2f), QORMathVectorf(-0.4f, 1.2f, 0), QORMathVectorf(0.8f, -0.9f, 1)}) {
      Stage stage(projection);
      stage.GetSupport().DisableLighting(1);
      const auto add = [&](QOR3DRep* rep) {
        stage.Add(MakeBag(QOR4x4Matrix(QORMathVectorf(), turn, QORMathPointf()), rep));
        return rep;
      };
      const auto count = [&](uint32_t color) {
        stage.Draw();
        return std::ranges::count(stage.GetPixels(), color);
      };
      add(MakeRep(new QOR3DLineGP(points, 2, QORCopyArrays, QORLineOpen), wide));
      add(MakeRep(new QOR3DMarkerGP(points, 2, FILLED_SQUARE, QORCopyArrays), LineLook(Yellow)));
      const auto alone = count(Yellow);
      // Added after the line and the symbols, so these can't show merely because they were drawn
      // last.
      QOR3DRep* const face = add(MakeSquare(0, 0, 0, 1, Blue));
      EXPECT_EQ(count(Yellow), alone);
      // What comes later on the same face lies above, and what lies behind it stays hidden.
      face->SetShowMode(1, 0);
      // The thin line crosses the wide one and is added last. Its pixels are counted while the
      // face is hidden, and at least as many must be red once it is back.
      QOR3DRep* const thin =
          add(MakeRep(new QOR3DLineGP(across, 2, QORCopyArrays, QORLineOpen), LineLook(Red)));
      const auto crossing = count(Red);
      face->SetShowMode(0, 0);
      EXPECT_GE(count(Red), crossing);
      thin->SetShowMode(1, 0);
      // One square on each side of the plane, so that for any of the turns one of them lies before
      // the line. A tenth may remain, as the ends of what is drawn can reach past the square.
      add(MakeSquare(0, 0, 0.1f, 1, Red));
      add(MakeSquare(0, 0, -0.1f, 1, Red));
      EXPECT_LT(count(Yellow), alone / 10);
    }
}

TEST(Look, AHostsOwnPrimitiveLooksLikeWhatItHolds) {
  // Draws nothing itself but passes the render on to two primitives that it holds. What the render
  // does for a face or a text thus has to happen also when they come from within another
  // primitive.
  struct Plate : QORGraphicPrimitive {
    Plate(QORGraphicPrimitive* heldFace, QORGraphicPrimitive* heldName) : face(heldFace), name(heldName) {}
    void Draw(QORRender& render) override {
      face->Draw(render);
      name->Draw(render);
    }
    const Held<QORGraphicPrimitive> face, name;
  };
  const float corners[] = {-1, -1, 0, 1, -1, 0, 1, 1, 0, -1, 1, 0}, normal[] = {0, 0, 1};
  // The casts give the list one type, as an enumerator alone and a combination of two differ in
  // theirs.
  for (const int mode : {int{QORViewFaces}, QORViewFaces | QORViewOutlines, int{QORViewOutlines},
                         int{QORViewEdges}, int{QORViewHiddenLines}}) {
    const auto makeFace = [&] { return MakeFlatFace(corners, normal); };
    const auto makeName = [] { return new QOR3DAnnotationTextGP({0, 0, 1}, "Hg", BASECENTER, 0, 0, 0); };
    // The same face and text, once as two primitives of a rep and once within a Plate. Both are
    // made anew for each stage, so nothing is shared between them.
    Stage plain, own;
    QOR3DCustomRep* const rep = MakeRep(makeFace(), FaceLook(Red));
    rep->AddGP(makeName(), FaceLook(Red));
    plain.Add(rep);
    own.Add(MakeRep(new Plate(makeFace(), makeName()), FaceLook(Red)));
    for (Stage* const stage : {&plain, &own}) {
      // Faces and edges are switched off first, so that the mode to test stands alone.
      stage->GetSupport().SetViewMode(QORViewFaces | QORViewEdges, 0);
      stage->GetSupport().SetViewMode(mode, 1);
      stage->Draw();
    }
    EXPECT_TRUE(own.GetPixels() == plain.GetPixels()) << mode;
  }
}

// These end at each corner of a triangle, and an edge may go on.
TEST(Look, EdgesCoverOutlines) {
  // The long sides have a further point, at x = 0.1 below and -0.2 above, while the line goes
  // straight from corner to corner. The outline is thus made of shorter pieces than the edge that
  // has to cover it.
  const float corners[] = {-1, -0.5f, 0, 0.1f,  -0.5f, 0, 1,  -0.5f, 0,
                           1,  0.5f,  0, -0.2f, 0.5f,  0, -1, 0.5f,  0},
              sides[] = {-1, -0.5f, 0, 1, -0.5f, 0, 1, 0.5f, 0, -1, 0.5f, 0};
  for (const int thickness : {1, 4})
    for (const QORMathVectorf& turn :
         {QORMathVectorf(1.1f, 0.3f, 0.2f), QORMathVectorf(-0.4f, 1.2f, 0), QORMathVectorf(0.8f, -0.9f, 1)}) {
      QORGraphicAttributeSet look = LineLook(Yellow);
      look.SetThickness(thickness);
      QOR3DCustomRep* const rep = MakeRep(MakeFlatFace(corners, nullptr), FaceLook(Red));
      rep->AddGP(new QOR3DLineGP(sides, 4, QORCopyPoints, QORLineClosed), look);
      Stage stage;
      stage.Add(MakeBag(QOR4x4Matrix(QORMathVectorf(), turn, QORMathPointf()), rep));
      stage.Draw();
      const auto alone = std::ranges::count(stage.GetPixels(), Yellow);
      stage.GetSupport().SetViewMode(QORViewOutlines, 1);
      stage.Draw();
      // Outlines have another colour, so each one that shows beside or over the edge costs yellow
      // pixels. Up to three are allowed.
      EXPECT_GE(std::ranges::count(stage.GetPixels(), Yellow), alone - 3) << thickness;
    }
}

// Though a part of a pixel behind it lies before where the face is by the next pixel. Such fine strips would
// turn away if their normals did.
TEST(Look, ThinSheetsHideLinesBelow) {
  // Two units in a hundred strips make each strip 0.02 wide, which is one pixel before it is
  // turned.
  constexpr int Strips = 100;
  std::vector<float> points, normals;
  std::vector<int> triangles;
  for (int i = 0; i <= Strips; ++i) {
    const float x = 2.f * i / Strips - 1;
    points.insert(points.end(), {x, -1, 0, x, 1, 0});
    normals.insert(normals.end(), {0, 0, 1, 0, 0, 1});
    // Each step adds two points of three numbers, so strip i begins at 6 * i, with its upper point
    // 3 further and the next strip 6 further.
    const int first = 6 * i;
    if (i < Strips)
      triangles.insert(triangles.end(), {first, first + 6, first + 9, first, first + 9, first + 3});
  }
  const int count = static_cast<int>(points.size());
  // Distance of the lines from the sheet in pixels, and their width. A line of 5 pixels is far
  // wider than either distance.
  for (const auto& [pixels, width] : {std::pair(0.5f, 1), {0.5f, 5}, {0.1f, 1}, {0.1f, 5}})
    for (const auto projection : {QORProjectionParallel, QORProjectionPerspective})
      for (const QORMathVectorf& turn : {QORMathVectorf(1.1f, 0.3f, 0.2f), QORMathVectorf(-0.4f, 1, 0)}) {
        const float thickness = pixels / Stage::PixelsPerUnit;
        Stage stage(projection);
        const auto add = [&](QOR3DRep* rep) {
          stage.Add(MakeBag(QOR4x4Matrix(QORMathVectorf(), turn, QORMathPointf()), rep));
        };
        const auto addLine = [&](float z, uint32_t color) {
          QORGraphicAttributeSet look = LineLook(color);
          look.SetThickness(width);
          add(MakeLine(-0.7f, -0.5f, z, 0.6f, 0.7f, z, look));
        };
        const auto see = [&](uint32_t color) {
          stage.Draw();
          return std::ranges::count(stage.GetPixels(), color);
        };
        // One line just above the sheet and one as far below, with the same ends. For 0.5 pixels
        // the distance is 0.5 / 50 = 0.01 units.
        addLine(thickness, Yellow);
        addLine(-thickness, Red);
        const auto above = see(Yellow);
        add(MakeRep(new QOR3DFaceGP(points.data(), count, normals.data(), count, triangles.data(), 2 * Strips,
                                    {}, 0, {}, {}, 0, {}, {}, 0, QORCopyArrays, {}, {}),
                    FaceLook(Blue)));
        // Both sides are checked, since pulling lines forward until the upper one is whole would
        // let the lower one through.
        EXPECT_GE(see(Yellow), above);
        // Not one pixel may come through, also where a wide line reaches over a slanting sheet.
        EXPECT_EQ(see(Red), 0);
      }
}

// Such as roads, where the triangles of the ground are hardly larger than the line is wide, and isolines,
// which cross them. Within a hull with as small triangles, ribs stay hidden.
TEST(Look, LinesOnUnevenGroundAreWhole) {
  constexpr int Count = 40;
  constexpr float Step = 0.08f;
  // Builds a ground of triangles from a height function, lays a line on it and returns the share
  // of the line's pixels that remain visible: 1 if the ground hides none. The line follows the
  // diagonal of the cells, or with crosses runs along y just beside a row of points. A positive
  // below sinks the line on the diagonal into the ground.
  const auto findPartSeen = [](float (*getHeight)(int, int), float below, int thickness,
                               bool crosses = false) {
    std::vector<float> points, normals, line;
    std::vector<int> triangles;
    for (int i = 0; i <= Count; ++i)
      for (int j = 0; j <= Count; ++j) {
        const int x = i - Count / 2, y = j - Count / 2;
        // Differences over two cells, from the neighbour before to the one after. The slope is
        // half of that, so (-alongX, -alongY, 2) points along the normal, and dividing by its
        // length makes it a unit vector.
        const float height = getHeight(x, y), alongX = getHeight(x + 1, y) - getHeight(x - 1, y),
                    alongY = getHeight(x, y + 1) - getHeight(x, y - 1),
                    length = std::hypot(alongX, alongY, 2.f);
        points.insert(points.end(),
                      {Step * static_cast<float>(x), Step * static_cast<float>(y), Step * height});
        normals.insert(normals.end(), {-alongX / length, -alongY / length, 2 / length});
        // Takes the point that was just added, so on the diagonal the line has the very corners of
        // the triangles and lies on their sides.
        if (i == j && !crosses)
          line.insert(line.end(), {points.end()[-3], points.end()[-2], points.back() - below});
        const int corner = 3 * (i * (Count + 1) + j), next = corner + 3 * (Count + 1);
        if (i < Count && j < Count)
          triangles.insert(triangles.end(), {corner, next, next + 3, corner, next + 3, corner + 3});
      }
    if (crosses) {
      // A point a twentieth of the way from a corner to one in the next row: with toX = 0 along
      // the side of the cell, with 1 along its diagonal. These are sides of triangles, so the
      // height between the ends is exactly that of the ground.
      const auto add = [&](int x, int toX) {
        constexpr float Part = 0.05f;
        const float height = std::lerp(getHeight(x, 0), getHeight(x + toX, 1), Part);
        line.insert(line.end(), {Step * (static_cast<float>(x) + Part * static_cast<float>(toX)), Step * Part,
                                 Step * height});
      };
      // Side and diagonal of each cell in turn give points at equal y with rising x, one for each
      // triangle side that the line crosses.
      for (int x = -Count / 2; x < Count / 2; ++x) add(x, 0), add(x, 1);
    }
    Stage stage;
    const int size = static_cast<int>(points.size());
    QOR3DRep* const ground = MakeRep(new QOR3DFaceGP(points.data(), size, normals.data(), size,
                                                     triangles.data(), static_cast<int>(triangles.size() / 3),
                                                     {}, 0, {}, {}, 0, {}, {}, 0, QORCopyArrays, {}, {}),
                                     FaceLook(Blue));
    QORGraphicAttributeSet look = LineLook(Yellow);
    look.SetThickness(thickness);
    stage.Add(ground);
    if (crosses)  // over pixels whose centres lie beyond a side of its triangles
      stage.GetViewpoint().Set(QORMathPoint(0, -0.6 / Stage::PixelsPerUnit, 10), {0, 0, -1}, {0, 1, 0});
    else
      stage.GetViewpoint().Set(QORMathPoint(-5, 3, 10), {0.5f, -0.3f, -1}, {0, 1, 0});
    stage.Add(MakeRep(
        new QOR3DLineGP(line.data(), static_cast<int>(line.size() / 3), QORCopyArrays, QORLineOpen), look));
    const auto count = [&] {
      stage.Draw();
      return static_cast<double>(std::ranges::count(stage.GetPixels(), Yellow));
    };
    const double seen = count();
    // Hides the ground, so the second count is that of the whole line. The first had to be stored
    // before this.
    ground->SetShowMode(1, 0);
    return seen / count();
  };
  const auto getHills = [](int x, int y) {
    return std::sin(0.9f * static_cast<float>(x) + 0.5f * static_cast<float>(y)) +
           std::sin(0.8f * static_cast<float>(y));
  };
  // A dome, highest in the middle and falling to all sides, such as the hull of a ship. Heights
  // are in cells.
  const auto getHull = [](int x, int y) { return -0.02f * static_cast<float>(x * x + y * y); };
  // The limits differ by case: on hills a line keeps 97 percent, and an isoline on the hull 99. A
  // rib that lies 0.01 units, half a pixel, within the hull may show a tenth at most, so lines
  // can't simply be pulled far forward.
  for (const int thickness : {1, 4}) {
    EXPECT_GE(findPartSeen(getHills, 0, thickness), 0.97) << thickness;
    EXPECT_LE(findPartSeen(getHull, 0.01f, thickness), 0.1) << thickness;
    EXPECT_GE(findPartSeen(getHull, 0, thickness, true), 0.99) << thickness;
  }
}

// However coarse the triangles are between which the surface turns away.
TEST(Look, OutlinesOfRoundPartsAreAsWideEverywhere) {
  // Turns a rep about the y axis, gives it yellow by inheritance and draws it in the hidden lines
  // mode. A turn moves the sides of a mesh against the eye, so the outline falls on other
  // triangles each time.
  const auto draw = [](Stage& stage, QOR3DRep* rep, double turn) {
    rep->SetColorRGBA(255, 255, 0, 255);
    rep->SetInheritanceMode(QORInheritColor);
    const auto cosine = static_cast<float>(std::cos(turn)), sine = static_cast<float>(std::sin(turn));
    stage.Add(MakeBag(QOR4x4Matrix(QORMathVectorf(cosine, 0, -sine), QORMathVectorf(0, 1, 0),
                                   QORMathVectorf(sine, 0, cosine), QORMathVectorf()),
                      rep));
    stage.GetSupport().SetViewMode(QORViewHiddenLines, 1);
    stage.Draw();
  };
  const auto count = [](const Stage& stage, int y, uint32_t color = Yellow) {
    // Counts in one row of the picture only.
    return std::ranges::count(std::span(stage.GetPixels()).subspan(y * Stage::Width, Stage::Width), color);
  };
  for (const double sag : {0.004, 0.008, 0.016}) {
    Stage stage;
    // The ball has its centre at x = -4 and reaches just to x = 0. Its other side lies far outside
    // the picture, so each row crosses one steep outline, which has to be two pixels wide whatever
    // the sag.
    constexpr double Radius = 4, Pole = std::numbers::pi / 2;
    draw(stage,
         CreateVis3DSphere({{-Radius, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, Radius, 0, 4 * Pole, -Pole,
                           Pole, sag),
         0);
    for (int y = 0; y < Stage::Height; ++y) EXPECT_EQ(count(stage, y), 2) << y << " with a sag of " << sag;
  }
  for (int i = 0; i < 50; ++i) {
    Stage stage;
    const double radius = 0.5 + 0.02 * i;
    draw(stage, CreateVis3DCylinder({0, -2, 0}, {0, 2, 0}, radius, 0.02 * radius), 0.1 * i);
    // Row 70 crosses both sides of the shaft, with two pixels for each.
    EXPECT_GE(count(stage, 70), 4) << "shaft " << i;
  }
  // Other meshes often have one normal for each side, and thin outlines.
  for (int i = 0; i < 50; ++i) {
    // Each side has four points of its own with the normal of its middle, so neighbours share
    // neither points nor normals, though they meet in the same places.
    constexpr int Sides = 96;
    constexpr float Radius = 1.5f, SideAngle = 2 * std::numbers::pi_v<float> / Sides;
    Stage stage;
    // On white, the faces of this mode can't be told from the background, so what is left in a row
    // are its outlines.
    stage.GetSupport().SetBackgroundColor(1, 1, 1);
    std::vector<float> points, normals;
    std::vector<int> triangles;
    for (int side = 0; side < Sides; ++side) {
      const float from = SideAngle * static_cast<float>(side), to = from + SideAngle,
                  middle = (from + to) / 2;
      const int corner = static_cast<int>(points.size());
      for (const auto& [angle, y] : {std::pair(from, -2.f), {from, 2.f}, {to, 2.f}, {to, -2.f}}) {
        points.insert(points.end(), {Radius * std::cos(angle), y, Radius * std::sin(angle)});
        normals.insert(normals.end(), {std::cos(middle), 0, std::sin(middle)});
      }
      triangles.insert(triangles.end(), {corner, corner + 3, corner + 6, corner, corner + 6, corner + 9});
    }
    const int size = static_cast<int>(points.size());
    QOR3DRep* const tube = MakeRep(
        new QOR3DFaceGP(points.data(), size, normals.data(), size, triangles.data(), 2 * Sides, nullptr, 0,
                        nullptr, nullptr, 0, nullptr, nullptr, 0, QORCopyArrays, nullptr, nullptr),
        FaceLook(Blue));
    draw(stage, tube, 0.1 * i);
    // Two pixels differ from white: one for each side of the tube. A gap would leave more white
    // and a doubled outline less.
    EXPECT_EQ(count(stage, 70, 0xFFFFFFFF), Stage::Width - 2) << "tube " << i;
  }
}

// Thin lines and wide ones are drawn in different ways. Types that are symbols of a font are solid.
TEST(Look, EveryLineTypeAndThickness) {
  // The line begins at x = -1.598, which is 79.9 pixels left of the middle, so its first pixel is
  // in column 20. It lies a quarter of a pixel above the middle, where no rounding can move it to
  // another row.
  constexpr int Left = 20, Length = 160;
  for (int number = 1; number <= 63; ++number)
    for (const auto& [type, thickness] : {std::pair(number, 1), {number, 5}, {2, number}}) {
      SCOPED_TRACE(testing::Message() << "type " << type << ", thickness " << thickness);
      QORGraphicAttributeSet look = LineLook(Yellow);
      look.SetLineType(type);
      constexpr int Last = QORGraphicAttributeSet::LastThickness;
      // Thicknesses above the last one that the first setter takes go through the other setter,
      // counted from 1 again.
      thickness <= Last ? look.SetThickness(thickness) : look.SetFixedThickness(thickness - Last);
      Stage stage;
      stage.Add(MakeLine(-1.598f, 0.005f, 0, 1.6f, 0.005f, 0, look));
      stage.Draw();
      unsigned short pattern, ratio, kind;
      QORGetLinetype(type, &pattern, &ratio, &kind, nullptr);
      const int width = std::max(QORGetPixelThickness(thickness, 0), 1);
      int wrong = 0;
      for (int i = 0; i < Length; ++i) {
        int lit = 0;
        for (int y = 0; y < Stage::Height; ++y) lit += stage.At(Left + i, y) == Yellow;
        // Each bit of the pattern stands for ratio pixels, and after 16 bits it begins again. With
        // a ratio of 2, pixel 35 is in step 17 and so uses bit 1. A column then has the whole
        // width lit or nothing. A kind other than 1 has no gaps.
        wrong += lit != (kind != 1 || pattern >> (i / ratio & 15) & 1 ? width : 0);
      }
      EXPECT_EQ(wrong, 0);
    }
}

TEST(Look, AViewersOwnThicknessesReplaceThoseOfTheSettings) {
  // Tables for the display context. Each entry is 9, so a line of any thickness from the table
  // must be 9 pixels wide, which the settings wouldn't give for thickness 3 and for all others
  // alike.
  uint16_t pixels[55], visible[55] = {};
  float millimetres[55] = {};
  std::ranges::fill(pixels, uint16_t{9});
  // Declared before the stage, so it is still there when the stage and its support go.
  const Held<QORVizDisplayContext> context(new QORVizDisplayContext);
  context->SetThicknessTable(pixels, millimetres, visible);
  QORGraphicAttributeSet look = LineLook(Yellow);
  look.SetThickness(3);
  Stage stage;
  stage.GetSupport().SetDisplayContext(context.get());
  stage.Add(MakeLine(-1, 0, 0, 1, 0, 0, look));
  stage.Draw();
  int lit = 0;
  for (int y = 0; y < Stage::Height; ++y) lit += stage.At(CenterX, y) == Yellow;
  EXPECT_EQ(lit, 9);
}

// The look of a line type of the support's own: dashes and gaps in pixels.
static QORGraphicAttributeSet MakeDashed(Stage& stage, const std::vector<float>& pixels) {
  constexpr int LineType = 3;
  QORSupport& support = stage.GetSupport();
  // The whole table is read, one entry changed, and the whole written back, so the other types
  // keep their dashes. Types count from 1, hence LineType - 1. The caller must not give more than
  // MaxDashes lengths.
  int counts[QORSupport::LinetypeCount];
  float lengths[QORSupport::LinetypeCount][QORSupport::MaxDashes];
  support.GetLinetypeTable(counts, lengths);
  counts[LineType - 1] = static_cast<int>(pixels.size());
  // The table isn't in pixels: dividing by GetMMInSupportUnit makes the lengths come out as the
  // given number of pixels.
  std::ranges::transform(pixels, lengths[LineType - 1],
                         [&](float length) { return length / support.GetMMInSupportUnit(); });
  support.SetLinetypeTable(counts, lengths);
  QORGraphicAttributeSet look = LineLook(Yellow);
  look.SetLineType(LineType);
  return look;
}

TEST(Look, ASupportsOwnLineTypesReplaceThoseOfTheSettings) {
  constexpr int Period = 16;  // pixels, of which three quarters are drawn
  Stage stage;
  const QORGraphicAttributeSet look = MakeDashed(stage, {0.75f * Period, 0.25f * Period});
  stage.Add(MakeLine(-1.598f, 0.005f, 0, 1.6f, 0.005f, 0, look));
  stage.Draw();
  int lit = 0;
  // Eight periods of 16 pixels with 12 lit in each make 96, which is 6 * Period. The line is
  // longer than these 128 pixels, so its end doesn't matter.
  for (int x = 20; x < 20 + 8 * Period; ++x)
    for (int y = 0; y < Stage::Height; ++y) lit += stage.At(x, y) == Yellow;
  EXPECT_EQ(lit, 6 * Period);
}

// As in the centre lines and the dotted ones of drawing standards.
TEST(Look, DotsOfASupportsOwnLineTypesAreDrawn) {
  constexpr int Length = 160;  // pixels
  struct Case {
    std::vector<float> lengths;
    int dashCount;
  };
  // The first pattern is 32 pixels long and has a dash and a dot, so 160 pixels show five of each,
  // ten in all. The patterns of dots alone repeat every 4 pixels and give 40. A dot of length 0
  // has to show as well as one of half a pixel.
  for (const Case& test : {Case{{25.2f, 3.15f, 0.5f, 3.15f}, 2 * Length / 32},
                           {{25.2f, 3.15f, 0, 3.15f}, 2 * Length / 32},
                           {{0.5f, 3.5f}, Length / 4},
                           {{0, 4}, Length / 4}}) {
    Stage stage;
    const QORGraphicAttributeSet look = MakeDashed(stage, test.lengths);
    stage.Add(MakeLine(-1.598f, 0.005f, 0, 1.598f, 0.005f, 0, look));
    stage.Draw();
    int dashCount = 0;
    // Counts where a lit pixel follows an unlit one in its row, which is once for each dash of a
    // thin level line. It starts at 1, as each pixel is compared with the one to its left.
    for (int x = 1; x < Stage::Width; ++x)
      for (int y = 0; y < Stage::Height; ++y)
        dashCount += stage.At(x, y) == Yellow && stage.At(x - 1, y) != Yellow;
    EXPECT_EQ(dashCount, test.dashCount);
  }
}

TEST(Look, DashesAreAsLongOnSlantedLines) {
  constexpr float Reach = 1.2f;
  constexpr double Period = 16;  // pixels
  QORGraphicAttributeSet look = LineLook(Yellow);
  look.SetLineType(2);
  // The dashes are measured along the line and not across the picture. A level line is 120 pixels
  // long, and 120 / 16 = 7.5 gives 8 dashes, the last cut short. With a slope of 1 it is 169.7
  // long and has 11.
  for (const float slope : {0.f, 0.5f, 1.f}) {
    Stage stage;
    stage.Add(MakeLine(-Reach, -slope * Reach, 0, Reach, slope * Reach, 0, look));
    stage.Draw();
    int dashes = 0;
    bool wasLit = false;
    for (int x = 0; x < Stage::Width; ++x) {
      // A column counts as lit if any of its pixels is, so a dash that climbs over several rows is
      // still one.
      bool isLit = false;
      for (int y = 0; y < Stage::Height; ++y) isLit |= stage.At(x, y) == Yellow;
      dashes += isLit && !wasLit;
      wasLit = isLit;
    }
    EXPECT_EQ(dashes, std::ceil(2 * Reach * Stage::PixelsPerUnit * std::hypot(1, slope) / Period)) << slope;
  }
}

// The same dashes as without the short segment before them, however wide.
TEST(Look, DashesBehindAVeryShortSegmentKeepTheirPlace) {
  const float points[] = {-1, 0.028f, 0, -1, 0.012f, 0, 0, 0.012f, 0, 1, 0.012f, 0};  // 0.8 pixels
  for (const int thickness : {1, 5}) {
    QORGraphicAttributeSet look = LineLook(Yellow);
    look.SetLineType(2);
    look.SetThickness(thickness);
    // With 0 the line has all four points, with 1 it begins at the second one. The segment left
    // out runs down for 0.8 pixels at the very start, so it must neither add a pixel nor shift the
    // dashes after it.
    const auto draw = [&](int first) {
      Stage stage;
      stage.Add(MakeRep(new QOR3DLineGP(points + 3 * first, 4 - first, QORCopyPoints, QORLineOpen), look));
      stage.Draw();
      return stage.GetPixels();
    };
    EXPECT_TRUE(draw(0) == draw(1)) << thickness;
  }
}

// Each pixel of a dash has one of the same dash beside it after a tenth of a pixel.
TEST(Look, DashesStayInPlaceOnACurveThatMoves) {
  constexpr int Sides = 72;
  // A circle of 60 pixels radius in 72 sides. The last point repeats the first to close it, as the
  // line itself is open.
  std::vector<float> points;
  for (int i = 0; i <= Sides; ++i) {
    const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / Sides;
    points.insert(points.end(), {1.2f * std::cos(angle), 1.2f * std::sin(angle), 0});
  }
  QORGraphicAttributeSet look = LineLook(Yellow);
  look.SetLineType(2);
  Stage stage;
  stage.Add(MakeRep(new QOR3DLineGP(points.data(), Sides + 1, QORCopyPoints, QORLineOpen), look));
  const QORMathPoint eye = stage.GetViewpoint().GetEyePosition();
  std::vector<uint32_t> before;
  int alone = 0;
  for (int tenth = 0; tenth < 10; ++tenth) {
    // Measured from the first position and not from the last, so errors don't add up. In the last
    // frame the eye has moved 0.9 pixels to the side and 0.45 up.
    const double way = tenth / 10. / Stage::PixelsPerUnit;
    stage.GetViewpoint().SetEyePosition(eye + QORMathVector(way, way / 2, 0));
    stage.Draw();
    const std::vector<uint32_t>& pixels = stage.GetPixels();
    // Leaves out the rim of the picture, so that each pixel looked at has eight neighbours. In the
    // first frame there is nothing to compare with.
    for (int i = Stage::Width + 1; !before.empty() && i < Stage::Width * (Stage::Height - 1) - 1; ++i) {
      // Pixels that aren't yellow need no neighbour. For a yellow one, some pixel of the three by
      // three around it must have been yellow in the frame before; otherwise a dash has jumped.
      bool isNear = pixels[i] != Yellow;
      for (const int row : {-Stage::Width, 0, Stage::Width})
        for (const int x : {-1, 0, 1}) isNear |= before[i + row + x] == Yellow;
      alone += !isNear;
    }
    // A copy, as pixels only refers to the picture that the next frame writes over.
    before = pixels;
  }
  EXPECT_EQ(alone, 0);
}

TEST(Look, FogTakesPartsIntoTheBackground) {
  for (const QORProjectionType projection : {QORProjectionParallel, QORProjectionPerspective}) {
    Stage stage;
    stage.GetViewpoint().SetMain3DViewpoint(1);
    stage.GetViewpoint().SetProjectionType(projection);
    stage.GetSupport().DisableLighting(1);
    stage.GetSupport().SetFogMode(1);
    // The left square is the nearest at z = 1, the right one the farthest at -1. Without lighting,
    // fog alone can change their colour.
    for (const int i : {-1, 0, 1})
      stage.Add(MakeSquare(static_cast<float>(i), 0, static_cast<float>(-i), 0.3f, Yellow));
    stage.Draw();
    // Yellow has full red and the background none, so red tells how much fog there is: about half,
    // 128, in the middle. At 45 pixels to either side the point still lies on a square, which
    // covers 35 to 65.
    const auto getRed = [&](int x) { return stage.At(CenterX + x, CenterY) >> 24; };
    EXPECT_GT(getRed(-45), 180);
    EXPECT_NEAR(getRed(0), 128, 8);
    EXPECT_LT(getRed(45), 75);
    EXPECT_GT(getRed(45), 0);
  }
}

TEST(Look, DashesBeginAnewWithEachSegmentOfAnIndexedLine) {
  const float points[] = {-1.5f, 1, 0, 1.53f, 1, 0, -1.5f, 0, 0, 1.53f, 0, 0};
  const unsigned indices[] = {0, 1, 2, 3};
  QORGraphicAttributeSet look = LineLook(Yellow);
  look.SetLineType(4);
  Stage stage;
  // The four indices make two separate segments with the same x, one unit apart in height. If the
  // dashes ran on from the first into the second, the rows would differ.
  stage.Add(MakeRep(new QOR3DIndexedLineGP(points, 4, 4, indices, 1, QORLineSegments, 1), look));
  stage.Draw();
  int lit = 0, different = 0;
  for (int x = 0; x < Stage::Width; ++x) {
    const bool isLit = stage.At(x, CenterY) == Yellow;
    lit += isLit;
    different += isLit != (stage.At(x, CenterY - Stage::PixelsPerUnit) == Yellow);
  }
  // Two rows without any line would be equal too.
  EXPECT_GT(lit, 20);
  EXPECT_EQ(different, 0);
}

TEST(Look, WideDashesKeepTheirLengthHoweverManyPointsTheLineHas) {
  const auto count = [](int pointCount) {
    std::vector<float> points;
    for (int i = 0; i < pointCount; ++i) {
      // Spreads the points evenly from -1.8 to 1.8 on a straight line, so the picture should not
      // depend on their number. With 5000 points a segment is far shorter than a pixel, while the
      // line is 5 wide.
      const float x = 3.6f * static_cast<float>(i) / static_cast<float>(pointCount - 1) - 1.8f;
      points.insert(points.end(), {x, 0.1f * x, 0});
    }
    QORGraphicAttributeSet look = LineLook(Yellow);
    look.SetLineType(3);
    look.SetThickness(5);
    Stage stage;
    stage.Add(MakeRep(new QOR3DLineGP(points.data(), pointCount, QORCopyPoints, QORLineOpen), look));
    stage.Draw();
    return static_cast<double>(std::ranges::count(stage.GetPixels(), Yellow));
  };
  const double expected = count(2);
  EXPECT_GT(expected, 300);
  // Allows two percent, as the ends of dashes may round differently.
  for (const int points : {400, 5000}) EXPECT_NEAR(count(points), expected, expected / 50) << points;
}

TEST(Look, LinesTakeTheThicknessAndTypeThatABagImposes) {
  QORGraphicAttributeSet imposed = LineLook(Yellow);
  imposed.SetThickness(5);
  imposed.SetLineType(4);
  // Draws two lines, one within a further bag, below a bag with the given look and mode. A third
  // line outside stays thin and solid, so a look that outlasts its bag would show there.
  const auto draw = [](const QORGraphicAttributeSet& look, int mode, const QORGraphicAttributeSet& above) {
    QOR3DBagRep* const bag = MakeBag({}, MakeLine(-1.5f, 0, 0, 1.5f, 0, 0, look));
    bag->SetGraphicAttributeSet(above);
    bag->SetInheritanceMode(mode);
    bag->AddChild(*MakeLine(-1.5f, 1, 0, 1.5f, 1, 0, look));
    Stage stage;
    stage.Add(bag);
    stage.Add(MakeLine(-1.5f, -1, 0, 1.5f, -1, 0, LineLook(Yellow)));
    stage.Draw();
    return stage.GetPixels();
  };
  // Imposing thickness and type from above must give the same picture as lines that have them
  // themselves and inherit nothing.
  EXPECT_TRUE(draw(LineLook(Yellow), QORInheritThickness | QORInheritLineType, imposed) ==
              draw(imposed, QORInheritNothing, {}));
}

TEST(Look, EdgesHaveTheColorOfTheirAssemblyWithoutFaces) {
  // Numbers of the colour map. The test expects that entry 4 looks like PureRed.
  constexpr unsigned MappedRed = 4, MappedGreen = 5;
  constexpr uint32_t PureRed = 0xFF0000FF;
  for (const bool isPartMapped : {false, true}) {
    for (const bool isAssemblyMapped : {false, true}) {
      QORGraphicAttributeSet own = LineLook(Blue), imposed = LineLook(PureRed);
      // Wide enough that the pixel in the middle is surely covered.
      own.SetThickness(5);
      if (isPartMapped) own.SetColor(MappedGreen);
      if (isAssemblyMapped) imposed.SetColor(MappedRed);
      QOR3DBagRep* const assembly = MakeBag(QOR4x4Matrix(), MakeLine(-1, 0, 0, 1, 0, 0, own));
      assembly->SetGraphicAttributeSet(imposed);
      // Line and assembly each have a mapped colour or one of their own. In all four pairings the
      // assembly has to win, as edges are shown here without faces.
      assembly->SetInheritanceMode(QORInheritASMColor);
      Stage stage;
      stage.GetSupport().SetViewMode(QORViewFaces, 0);
      stage.GetSupport().SetViewMode(QORViewEdges, 1);
      stage.Add(assembly);
      stage.Draw();
      EXPECT_EQ(stage.At(CenterX, CenterY), PureRed) << isPartMapped << isAssemblyMapped;
    }
  }
}

// Not that of what lies within.
TEST(Look, OutlinesOfScissorsHaveThatOfTheirAssembly) {
  constexpr uint32_t PureRed = 0xFF0000FF;
  // The square of the scissor reaches from -1 to 1, and the line within it from -0.5 to 0.5, so
  // the line can't be mistaken for the outline.
  const float polygon[] = {1, 4, -1, -1, 1, -1, 1, 1, -1, 1}, line[] = {-0.5f, 0, 0.5f, 0};
  QOR2DCustomRep* const drawing = QOR2DCustomRep::CreateRep(new QOR2DLineGP(line, 2, 1, 1), LineLook(Yellow));
  drawing->SetBoundingElement(QOR2DBoundingBox(-1, 1, -1, 1));
  QOR2DBagRep* const content = QOR2DBagRep::CreateRep();
  // Yellow and blue are there to be noticed: if the outline took its colour from the content, one
  // of them would appear at the rim.
  content->SetGraphicAttributeSet(LineLook(Blue));
  content->SetInheritanceMode(QORInheritColor);
  content->AddChild(drawing);
  QOR2DScissorBagRep* const scissor = QOR2DScissorBagRep::CreateRep();
  scissor->SetScissorPolygon(polygon);
  scissor->AddChild(content);
  QOR3DBagRep* const assembly =
      MakeBag(QOR4x4Matrix(), QOR2DTo3DRep::CreateRep(scissor, {}, {1, 0, 0}, {0, 1, 0}, 1));
  Stage stage;
  stage.Add(assembly);
  const auto getOutline = [&] {
    stage.Draw();
    const int left = CenterX - Stage::PixelsPerUnit;
    // The side at x = -1 falls between two columns, so it may be drawn in either. The largest of
    // three pixels finds it, as black is the smallest value that occurs.
    return std::max({stage.At(left - 1, CenterY), stage.At(left, CenterY), stage.At(left + 1, CenterY)});
  };
  EXPECT_EQ(getOutline(), 0xFFFFFFFF) << "in contrast to the background";
  assembly->SetGraphicAttributeSet(LineLook(PureRed));
  assembly->SetInheritanceMode(QORInheritASMColor);
  assembly->SetViewMode(QORViewFaces, 0, 0);
  assembly->SetViewMode(QORViewEdges, 1, 0);
  EXPECT_EQ(getOutline(), PureRed) << "edges without faces";
}

// On a face, so that what is blank differs from what is empty.
TEST(Look, EverySymbolHasALookOfItsOwn) {
  const auto draw = [](int symbol) {
    // Half a pixel to the right and down, which is the centre of pixel (CenterX, CenterY). The
    // symbol can then reach equally far to all sides.
    const float point[] = {0.01f, -0.01f, 1};
    Stage stage;
    stage.Add(MakeSquare(0, 0, 0, 3, Red));
    stage.Add(MakeRep(new QOR3DMarkerGP(point, 1, static_cast<QORSymbolType>(symbol), 1), LineLook(Yellow)));
    stage.Draw();
    return stage.GetPixels();
  };
  // Finds for each picture the symbol that had it first.
  std::map<std::vector<uint32_t>, int> first;
  for (int symbol = CROSS; symbol <= MANIPULATOR_TRIANGLE + 1; ++symbol) {
    const std::vector<uint32_t> pixels = draw(symbol);
    const int same = symbol == FILLED_CIRCLE         ? FULLCIRCLE
                     : symbol == FILLED_SQUARE       ? FULLSQUARE
                     : symbol > MANIPULATOR_TRIANGLE ? PLUS
                                                     : symbol;
    // emplace leaves an entry that exists as it is and returns it, so this gives the first symbol
    // with the same picture. It must be the symbol itself, except for the two filled ones that
    // repeat earlier ones, and the number after the last, which is drawn like PLUS.
    EXPECT_EQ(first.emplace(pixels, symbol).first->second, same);
    // The greatest distance from the middle, across or down, at which the picture isn't the plain
    // face. A reach of 4 means a size of 2 * 4 + 1 = 9. For a symbol without any such pixel, -1
    // gives a size that no case expects.
    int reach = -1;
    for (int i = 0; i < Stage::Width * Stage::Height; ++i)
      if (pixels[i] != Red)
        reach = std::max({reach, std::abs(i % Stage::Width - CenterX), std::abs(i / Stage::Width - CenterY)});
    const int size = symbol == SMALLDOT                               ? 1
                     : symbol == DOT                                  ? 3
                     : symbol == FULLCIRCLE2 || symbol == FULLSQUARE2 ? 13
                                                                      : 9;
    EXPECT_EQ(2 * reach + 1, size) << symbol;
  }
}

// A marker keeps its size and is hidden by faces like a line.
TEST(Look, Markers) {
  const float point[] = {0, 0, 0};
  Stage stage;
  stage.Add(MakeRep(new QOR3DMarkerGP(point, 1, PLUS, 1), LineLook(Yellow)));
  stage.Draw();
  int pixels = 0;
  for (const uint32_t pixel : stage.GetPixels()) pixels += pixel == Yellow;
  // Two bars of 9 pixels that share the one in the middle.
  EXPECT_EQ(pixels, 17);
  stage.Add(MakeSquare(0, 0, 1, 1, Red));
  stage.Draw();
  EXPECT_EQ(stage.At(CenterX, CenterY), Red);
}

// A face seen from the front has its full colour, a slanting one less, and none is black.
TEST(Look, Light) {
  Stage stage;
  stage.Add(MakeBall(0, 0, 0, 1, Blue));
  stage.Draw();
  // The ball has a radius of 50 pixels, so at 47 its surface is turned nearly sideways to the eye.
  const uint32_t middle = stage.At(CenterX, CenterY), rim = stage.At(CenterX + 47, CenterY);
  EXPECT_NEAR(static_cast<int>(middle >> 8 & 0xFF), 0xC0, 2);
  // The blue of the rim must lie from 0x60 to 0x8F: clearly darker than in the middle, and still
  // far from black.
  EXPECT_LT(rim >> 8 & 0xFF, 0x90u);
  EXPECT_GT(rim >> 8 & 0xFF, 0x5Fu);
}

TEST(Look, TheSidesOfABoxDifferInIsometricViews) {
  QOR3DRep* const box = CreateVis3DCuboid({-0.5, -0.5, -0.5}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
  box->SetColorRGBA(255, 255, 255, 255);
  box->SetInheritanceMode(QORInheritColor);
  Stage stage;
  stage.Add(box);
  stage.Draw();
  EXPECT_EQ(stage.At(CenterX, CenterY), 0xFFFFFFFF) << "face-on";
  for (int corner = 0; corner < 8; ++corner) {
    // The three bits of the number choose the signs: 5 puts the eye at (5, -5, 5). From any of the
    // eight corners, three sides of the box are seen.
    const QORMathVector eye(corner & 1 ? 5 : -5, corner & 2 ? 5 : -5, corner & 4 ? 5 : -5);
    stage.GetViewpoint().Set(QORMathPoint() + eye, QORMathDirectionf(QORMathVectorf(eye * -1.)), {0, 0, 1});
    stage.Draw();
    // From above, the top side is the upper one in the picture with two sides below it. From
    // below, it is the other way round, and so the sign changes.
    const int down = eye.z > 0 ? 10 : -10;
    std::array light{stage.At(CenterX, CenterY - 2 * down) >> 24,
                     stage.At(CenterX - 17, CenterY + down) >> 24,
                     stage.At(CenterX + 17, CenterY + down) >> 24};
    // Which side is the brightest isn't laid down. Only the steps between the three count, each
    // more than 20, so that edges can be seen without lines.
    std::ranges::sort(light);
    EXPECT_GT(light[0], 0x80u) << corner;
    EXPECT_GT(light[1], light[0] + 20) << corner;
    EXPECT_GT(light[2], light[1] + 20) << corner;
  }
}

TEST(Look, TransparentAndHighlighted) {
  Stage stage;
  QOR3DCustomRep* const glass = MakeSquare(0, 0, 1, 0.5f, 0x00000080);
  glass->SetAttribut(0, QORGraphicAttributeSet(0xFF0404B0, 0x00000080));
  // The glass is added before the square that lies behind it, so it can blend only if transparent
  // parts are drawn after opaque ones.
  stage.Add(glass);
  QOR3DCustomRep* const square = MakeSquare(0, 0, 0, 1, 0xFF0000FF);
  stage.Add(square);
  stage.Draw();
  // Black with an alpha of 0x80 leaves about half of the red behind it: 255 * 127 / 255 = 127.
  EXPECT_NEAR(static_cast<int>(stage.At(CenterX, CenterY) >> 24), 127, 2);
  // At 40 pixels, or 0.8 units, the point is beside the glass, which ends at 0.5, and still on the
  // square.
  EXPECT_EQ(stage.At(CenterX + 40, CenterY), 0xFF0000FF);
  square->SetHighlightMode(1, 0);
  stage.Draw();
  EXPECT_NE(stage.At(CenterX + 40, CenterY), 0xFF0000FF);
  EXPECT_NE(stage.At(CenterX + 40, CenterY), Black);
}

// Materials show in their view mode only; a highlighted element shows that instead.
TEST(Look, Materials) {
  QORGraphicMaterial* const material = new QORGraphicMaterial;
  material->SetMaterialPropertiesActivation(1);
  for (const QORColorType type : {QORAmbientColor, QORDiffuseColor}) material->SetColor(type, 0, 1, 0);
  // Without gloss and with equal ambient and diffuse colour, a face seen from the front must show
  // pure green.
  material->SetCoefficient(QORSpecularCoefficient, 0);
  QOR3DCustomRep* const square = MakeSquare(0, 0, 0, 1, Red);
  square->SetMaterialInheritance(1);
  square->SetGraphicMaterial(material);
  // Gives up the reference from the creation. From here on the square alone keeps the material.
  material->Release();
  Stage stage;
  stage.Add(square);
  stage.Draw();
  EXPECT_EQ(stage.At(CenterX, CenterY), Red);
  stage.GetSupport().SetViewMode(QORViewMaterials, 1);
  stage.Draw();
  EXPECT_EQ(stage.At(CenterX, CenterY), 0x00FF00FF);
  square->SetHighlightMode(1, 0);
  stage.Draw();
  EXPECT_NE(stage.At(CenterX, CenterY), 0x00FF00FF);
}

// However far the vertices around it are.
TEST(Look, GlossLiesWhereTheSurfaceMirrorsTheLight) {
  const QORHolder<QORGraphicMaterial> material(new QORGraphicMaterial);
  material->SetMaterialPropertiesActivation(1);
  // The base colour has no green, so all green in the picture comes from the white gloss.
  for (const QORColorType type : {QORAmbientColor, QORDiffuseColor}) material->SetColor(type, 0, 0, 0.5f);
  material->SetColor(QORSpecularColor, 1, 1, 1);
  material->SetCoefficient(QORSpecularCoefficient, 1);
  material->SetCoefficient(QORShininess, 1);
  const float corners[] = {-1, -1, 0, 1, -1, 0, 1, 1, 0, -1, 1, 0};
  float normals[12];  // as on a ball
  // Coordinates come in threes, and the third is z. The corner at (-1, -1) gets (-0.34, -0.34,
  // 0.97): the normals lean outwards as on a ball while the face stays flat.
  for (int i = 0; i < 12; ++i) normals[i] = i % 3 == 2 ? 0.97f : 0.34f * corners[i];
  const int triangles[] = {0, 3, 6, 0, 6, 9};
  QOR3DCustomRep* const rep = MakeRep(new QOR3DFaceGP(corners, 12, normals, 12, triangles, 2, {}, 0, {}, {},
                                                      0, {}, {}, 0, QORCopyArrays, {}, {}),
                                      FaceLook(Red));
  rep->SetMaterialInheritance(1);
  rep->SetGraphicMaterial(material.get());
  Stage stage;
  stage.Add(rep);
  stage.GetSupport().SetViewMode(QORViewMaterials, 1);
  stage.Draw();
  // Where the gloss is expected, 0.39 units left and 0.78 above the middle. That is far from all
  // four corners, so a light computed at the corners alone would miss it.
  constexpr int SpotX = CenterX - 39 * Stage::PixelsPerUnit / 100,
                SpotY = CenterY - 78 * Stage::PixelsPerUnit / 100;
  const auto getGreen = [&](int fromSpot) { return stage.At(SpotX + fromSpot, SpotY) >> 16 & 0xFF; };
  EXPECT_GT(getGreen(0), 250u);
  EXPECT_LT(getGreen(30), 100u);
  // The difference is unsigned, so a rise would wrap to a huge number and fail as well. The green
  // thus has to fall or stay at each step, and by less than 16.
  for (int i = 0; i < 30; ++i) EXPECT_LT(getGreen(i) - getGreen(i + 1), 16u) << i;
}

// Each view lies in its own part of the picture, counted from below, and hides what is there.
TEST(Look, ViewsSideBySide) {
  Stage stage;
  stage.Add(MakeSquare(0, 0, 0, 0.5f, Red));
  // Counted from below, this is the upper left quarter of the picture, which Stage::At finds at
  // small x and y.
  stage.GetViewpoint().SetGLViewport(0, Stage::Height / 2, Stage::Width / 2, Stage::Height / 2);
  stage.Draw();
  EXPECT_EQ(stage.At(Stage::Width / 4, Stage::Height / 4), Red);
  EXPECT_EQ(stage.At(CenterX, CenterY), Black);
  // A square stays one.
  EXPECT_EQ(stage.At(Stage::Width / 4 + 11, Stage::Height / 4 + 11), Red);
  // At half the scale the square reaches 12.5 pixels from its middle, so 11 lies within and 14
  // outside, in both directions.
  EXPECT_EQ(stage.At(Stage::Width / 4 + 14, Stage::Height / 4), Black);
  EXPECT_EQ(stage.At(Stage::Width / 4, Stage::Height / 4 + 14), Black);
}

// What is drawn fills the box by which picking measures the text, under any matrix.
TEST(Look, TextsFillTheirBoxes) {
  const QORUnicodeString text("Hg");
  struct Case {
    QORAnchorPoint anchor;
    // How much of the box lies left of the anchor and below it. For TOPCENTER that is half of the
    // width and the whole height.
    double left, bottom;  // parts of the box
  };
  for (const Case& c : {Case{BOTTOMLEFT, 0, 0}, Case{TOPCENTER, 0.5, 1}, Case{BOTTOMRIGHT, 1, 0}}) {
    Stage stage;
    QOR3DCustomRep* const rep =
        MakeRep(new QOR3DAnnotationTextGP(QORMathPointf(), text, c.anchor, 0, 0, 0), LineLook(Yellow));
    stage.Add(
        MakeBag(QOR4x4Matrix(QORMathVectorf(0.4f, 0.2f, 0), QORMathVectorf(0, 0, 1), QORMathPointf()), rep));
    stage.Draw();
    // Each limit starts at the far end, so that the first lit pixel sets all four.
    int left = Stage::Width, right = 0, top = Stage::Height, bottom = 0;
    for (int y = 0; y < Stage::Height; ++y)
      for (int x = 0; x < Stage::Width; ++x)
        if (stage.At(x, y) != Black) {
          left = std::min(left, x), right = std::max(right, x);
          top = std::min(top, y), bottom = std::max(bottom, y);
        }
    const QORCharacterFont& font = *stage.GetSupport().GetCharacterFont();
    int width, height, descent;
    font.GetStringSize(text, &width, &height, &descent, font.GetFontIndex(0));
    // The box must begin c.left of its width before the anchor: for a centred text of 30 pixels
    // that is 15 to the left. The few pixels allowed are the room around the letters.
    EXPECT_NEAR(left, CenterX + 20 - c.left * width, 2) << c.anchor;
    EXPECT_NEAR(right, CenterX + 20 + (1 - c.left) * width, 3) << c.anchor;
    EXPECT_NEAR(bottom, CenterY - 10 + c.bottom * height, 3) << c.anchor;
    EXPECT_NEAR(top, CenterY - 10 - (1 - c.bottom) * height, 6) << c.anchor;
  }
}

// A text that looks like a face comes among the faces, and before some that lie behind it.
TEST(Look, RimsOfTextsMixWithAllThatLiesBehindThem) {
  // Type and alpha of the wall, which is added after the text and lies behind it. The rims of the
  // letters let it shine through, so they come out wrong if the text is drawn before the wall.
  for (const auto& [type, alpha] : {std::pair(QORTypeVolume, 255), {QORTypeSkin, 255}, {QORTypeSkin, 128}}) {
    std::vector<uint32_t> pictures[2];
    for (const bool isAmongFaces : {false, true}) {
      Stage stage;
      stage.Add(MakeRep(new QOR3DAnnotationTextGP({0, 0, 1}, "Hg", BASECENTER, 0, 0, 0),
                        isAmongFaces ? FaceLook(Yellow) : LineLook(Yellow)));
      QOR3DCustomRep* const wall = MakeSquare(0, 0, 0, 2, Blue);
      // Replaces the alpha byte of the colour. An alpha counts only with the transparent mode,
      // which the next line therefore sets.
      auto look = QORGraphicAttributeSet::FromRGBA((Blue & ~0xFFu) | alpha, type);
      if (alpha != 255) look.SetTransparentMode(1);
      wall->SetAttribut(0, look);
      stage.Add(wall);
      stage.Draw();
      pictures[isAmongFaces] = stage.GetPixels();
    }
    // The look of the text decides when it is drawn, which must not be seen in the picture.
    EXPECT_EQ(pictures[0], pictures[1]) << type << ' ' << alpha;
  }
}

// To the pixel, wherever they stand between two.
TEST(Look, ImagesArePickedWhereTheyAreDrawn) {
  constexpr int ImageWidth = 5, ImageHeight = 4;
  const std::vector<unsigned char> pixels(4 * ImageWidth * ImageHeight, 255);
  // Shifts the image by parts of a pixel, on both sides of the half, so that rounding goes either
  // way.
  for (const float part : {0.1f, 0.4f, 0.6f, 0.9f}) {
    const QORHolder<QORPixelImage> image(new QORPixelImage(
        ImageWidth, ImageHeight, RGBA, const_cast<unsigned char*>(pixels.data()), QORPixelsKeep));
    Stage stage;
    const QORMathPointf place(part / Stage::PixelsPerUnit, -part / Stage::PixelsPerUnit, 0);
    stage.Add(MakeRep(new QOR3DImagePixelGP(place, image.get(), 3, 2), LineLook(Yellow)));
    stage.Draw();
    int count = 0;
    for (int y = CenterY - 8; y < CenterY + 8; ++y)
      for (int x = CenterX - 8; x < CenterX + 8; ++x) {
        const bool isDrawn = stage.At(x, y) != Black;
        count += isDrawn;
        QORPickPathList hits;
        // The aperture is tiny and lies at the centre of the pixel, so a hit speaks for this pixel
        // and not for one beside it.
        QORPickingRender(stage.GetSupport(), static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f,
                         0.01f, 0.01f, hits)
            .Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
        EXPECT_EQ(hits.GetPathCount() != 0, isDrawn) << part << ": " << x << ' ' << y;
      }
    // All 20 pixels of the image must lie within the 16 by 16 that were looked at.
    EXPECT_EQ(count, ImageWidth * ImageHeight);
  }
}

TEST(Look, PicturesStandUpright) {
  unsigned char pixels[] = {255, 0,   0, 255, 255, 0,   0, 255,
                            0,   255, 0, 255, 0,   255, 0, 255};  // red below green
  QORPixelImage* const image = new QORPixelImage(2, 2, RGBA, pixels, QORPixelsKeep);
  Stage stage;
  stage.Add(MakeRep(new QOR3DImagePixelGP(QORMathPointf(), image, 10, 5), LineLook(Yellow)));
  image->Release();
  stage.Draw();
  // The offsets move the image 10 pixels right and 5 up, so its first row, the red one, is in row
  // CenterY - 5 and the green one above it.
  EXPECT_EQ(stage.At(CenterX + 10, CenterY - 5), 0xFF0000FF);
  EXPECT_EQ(stage.At(CenterX + 10, CenterY - 6), 0x00FF00FF);
  EXPECT_EQ(stage.At(CenterX, CenterY), Black);
}

TEST(Look, GrabsPartsFromTheBottomUp) {
  Stage stage;
  stage.Add(MakeSquare(0, -0.5f, 0, 0.5f, Red));
  stage.Draw();
  // Starts two rows below the picture, so the rows of the image are two ahead of those of the
  // window, counted from below.
  QORPixelImage* const image = stage.GetSupport().GrabPixelImage(CenterX - 1, -2, 2, 30, nullptr, 0);
  const unsigned char* const pixels = image->GetPixelsToRead();
  EXPECT_EQ(pixels[0], 0) << "outside";
  // The offset is row * bytes per pixel * width: row 2 is the lowest one of the picture itself.
  // Row 28 lies 26 rows higher, on the square.
  EXPECT_EQ(pixels[2 * 4 * 2], 0) << "the background";
  EXPECT_EQ(pixels[2 * 4 * 28], Red >> 24) << "the lower part of the square";
  image->Release();
}

// In a large model a near target brings the near plane near, which leaves little between depths far away.
TEST(Look, APlateFarBehindTheTargetHidesWhatLiesBelowIt) {
  // The plates are one unit apart at a distance of 20000, a difference of one part in 20000.
  constexpr float Distance = 20000, Size = 2000, Below = -1;
  const auto makePlate = [](float z, uint32_t color) {
    return MakeBag(QOR4x4Matrix(QORMathVectorf(Size, 0, 0), QORMathVectorf(0, Size, 0),
                                QORMathVectorf(0, 0, 1), QORMathVectorf(0, 0, z)),
                   MakeSquare(0, 0, 0, 1, color));
  };
  Stage stage(QORProjectionPerspective);
  stage.Add(makePlate(0, 0xFF0000FF));
  stage.Add(makePlate(Below, 0x00FF00FF));
  // The eye lies within this plate. With the focus at 100, both it and the target ask for a near
  // plane close to the eye, which costs precision at the far plates.
  stage.Add(makePlate(Distance, Yellow));  // around the eye
  stage.GetViewpoint().SetEyePosition({0, 0, Distance});
  stage.GetViewpoint().SetFocus(100);
  stage.Draw();
  EXPECT_EQ(std::ranges::count(stage.GetPixels(), 0x00FF00FF), 0);
  // Makes sure that the upper plate is in the picture, as green would be missing from an empty one
  // too.
  EXPECT_GT(std::ranges::count(stage.GetPixels(), 0xFF0000FF), 500);
}

TEST(Look, LinesOnAPlateJustBeforeTheFarPlaneAreWhole) {
  constexpr float Distance = 10;
  // The view is slanted so that no coordinate of the plate is a round number. Sight and right are
  // at a right angle (2 - 2 + 0 = 0), and up is the cross product of both.
  const QORMathVector sight = QORMathVector(2, -1, -2) * (1 / 3.), right = QORMathVector(1, 2, 0) * 0.4,
                      up = right ^ sight;
  for (const QORProjectionType projection : {QORProjectionParallel, QORProjectionPerspective}) {
    Stage stage(projection);
    QOR3DViewpoint& viewpoint = stage.GetViewpoint();
    viewpoint.Set(QORMathPoint(), QORMathDirectionf(QORMathVectorf(sight)),
                  QORMathDirectionf(QORMathVectorf(up)));
    viewpoint.SetClippingMode(3);
    // The plate lies at a distance of 10 and the far plane at 10.0001, so lines that are moved in
    // depth have hardly any room behind them.
    viewpoint.SetClippingValue(1, 1.00001f * Distance);
    std::vector<float> corners, lines;
    // Each point is reduced to float by itself, so the lines lie only nearly in the plane of the
    // face.
    const auto add = [&](std::vector<float>& points, double x, double y) {  // rounds each one apart
      const QORMathVector point = sight * Distance + right * x + up * y;
      points.insert(points.end(),
                    {static_cast<float>(point.x), static_cast<float>(point.y), static_cast<float>(point.z)});
    };
    add(corners, -1, -1), add(corners, 1, -1), add(corners, 1, 1), add(corners, -1, 1);
    // Upright lines a tenth of a unit apart, each made of two points that the line takes as a
    // pair.
    for (double x = -0.9; x < 0.9; x += 0.1) add(lines, x, -0.9), add(lines, x, 0.9);
    stage.Add(MakeRep(
        new QOR3DLineGP(lines.data(), static_cast<int>(lines.size() / 3), QORCopyArrays, QORLineSegments),
        LineLook(Yellow)));
    const auto count = [&] {
      stage.Draw();
      return std::ranges::count(stage.GetPixels(), Yellow);
    };
    const auto alone = count();
    const QORMathVectorf normal(sight * -1.);
    stage.Add(MakeRep(MakeFlatFace(corners, &normal.x), FaceLook(Blue)));
    // The plate comes later and has the same depth, but must not take a single pixel from the
    // lines.
    EXPECT_EQ(count(), alone) << projection;
    EXPECT_GT(alone, 500);
  }
}

TEST(Look, GrabsDepths) {
  Stage stage;
  stage.Add(MakeSquare(0, 0, 1, 0.5f, Red));
  stage.Add(MakeSquare(1, 0, -1, 0.5f, Red));
  QOR3DCustomRep* const glass = MakeSquare(-1, 0, -1, 0.5f, 0x00000080);
  glass->SetAttribut(0, QORGraphicAttributeSet(0xFF0404B0, 0x00000080));
  stage.Add(glass);
  stage.Draw();
  QORSupport& support = stage.GetSupport();
  // Images are grabbed with rows counted from below, while CenterY counts from above.
  const int row = Stage::Height - 1 - CenterY;
  // Starts one column left of the picture, so entry k belongs to column k - 1. This explains the 1
  // added to the indices below.
  const QORHolder<QORPixelImage> image(support.GrabPixelZImage(-1, row, Stage::Width + 1, 1, nullptr));
  // The memory comes from malloc and belongs to the caller, hence the deleter.
  const std::unique_ptr<float, decltype(&std::free)> read(support.ReadZBuffer(-1, row, Stage::Width + 1, 1),
                                                          std::free);
  ASSERT_TRUE(image && read);
  const float* const depths = image->GetFloatingPixelsToRead();
  EXPECT_TRUE(std::equal(depths, depths + Stage::Width + 1, read.get()));
  const float near = depths[1 + CenterX], far = depths[1 + CenterX + Stage::PixelsPerUnit];
  // Depths grow away from the eye, and 1 is what remains where nothing was drawn.
  EXPECT_TRUE(0 < near && near < far && far < 1) << near << ' ' << far;
  EXPECT_EQ(depths[0], 1) << "outside";
  EXPECT_EQ(depths[1], 1) << "the background";

  // The glass has the same z as the far square, so in a parallel view it must have the same depth,
  // as long as transparent parts are included.
  const int clear = 1 + CenterX - Stage::PixelsPerUnit;
  EXPECT_EQ(depths[clear], far);
  support.GetLetter().RequestTranspInZMap(false);
  const QORHolder<QORPixelImage> opaque(support.GrabPixelZImage(-1, row, Stage::Width + 1, 1, nullptr));
  // Without transparent parts the place of the glass is empty, while the opaque square keeps its
  // depth.
  EXPECT_EQ(opaque->GetFloatingPixelsToRead()[clear], 1);
  EXPECT_EQ(opaque->GetFloatingPixelsToRead()[1 + CenterX], near);
}

TEST(DriverBridge, DrawsIntoTextures) {
  Stage stage;
  stage.Add(MakeSquare(0, 0, 0, 0.5f, Red));
  stage.Draw();
  IVisTexturePtr grabbed;
  stage.GetSupport().GrabIVisTexture(grabbed);
  // Reads the middle texel as 0xRRGGBBAA. The bytes lie in memory as red, green, blue, alpha,
  // which a little-endian machine loads the other way round, so they are swapped. The texels
  // belong to the caller and go back with operator delete. Without data the result is 0.
  const auto getCenter = [](const IVisTexturePtr& texture) {
    unsigned width, height;
    texture->GetSize(width, height);
    const std::unique_ptr<void, void (*)(void*)> texels(texture->GetData(0),
                                                        [](void* data) { ::operator delete(data); });
    const uint32_t* const colors = static_cast<const uint32_t*>(texels.get());
    return colors ? __builtin_bswap32(colors[height / 2 * width + width / 2]) : 0;
  };
  ASSERT_TRUE(grabbed);
  EXPECT_EQ(getCenter(grabbed), Red);

  const auto makeTexture = [](int width, int height) {
    return VisTextureFactory::CreateTexture(
        QORHolder<QORPixelImage>(new QORPixelImage(width, height, RGBA)).get(), false, true);
  };
  // The sizes differ from each other, so a support that kept the old size after the change of
  // target would miss the middle. The third stays null to see that it is refused.
  IVisTexturePtr first = makeTexture(80, 60), second = makeTexture(200, 100), none;
  EXPECT_EQ(createGPUSupport(&stage.GetSupport(), none, 0, nullptr), nullptr);
  EXPECT_EQ(retargetGPUSupport(&stage.GetSupport(), first, 0), 0) << "it draws into no texture";
  const QORHolder<QORSupport> support(createGPUSupport(&stage.GetSupport(), first, 0, nullptr));
  ASSERT_TRUE(support);
  support->Draw();
  EXPECT_EQ(getCenter(first), Red);
  // Still untouched: the support draws only into the texture it was given, until it is sent to
  // another.
  EXPECT_EQ(getCenter(second), 0);
  EXPECT_EQ(retargetGPUSupport(support.get(), second, 0), 1);
  support->Draw();
  unsigned width, height;
  second->GetSize(width, height);
  EXPECT_TRUE(width == 200 && height == 100);
  EXPECT_EQ(getCenter(second), Red);

  const QORHolder<QORPixelImage> image(new QORPixelImage(80, 60, RGB));
  const QORHolder<QORSupport> drawing(createSupport(&stage.GetSupport(), image.get(), nullptr));
  drawing->Draw();
  // Three bytes for each pixel, so this is row 30 and column 40 of 80 by 60.
  const unsigned char* const middle = image->GetPixelsToRead() + 3 * (30 * 80 + 40);
  EXPECT_EQ(uint32_t{middle[0]} << 24 | middle[1] << 16 | middle[2] << 8 | 0xFF, Red);
}

TEST(DriverBridge, CutsPolygonsIntoTriangles) {
  // A square with a square hole, and a bow tie whose sides cross.
  const std::vector<float> square{0, 0, 4, 0, 4, 4, 0, 4, 1, 1, 3, 1, 3, 3, 1, 3},
      tie{0, 0, 2, 2, 2, 0, 0, 2};
  struct Case {
    const std::vector<float>& points;
    std::vector<int> contours;
    double area;
    long long total;
  };
  // The square of 16 loses a hole of 4 and leaves 12. The sides of the tie cross at (1, 1), which
  // gives two triangles of area 1.
  for (const Case& polygon : {Case{square, {4, 4}, 12, 9}, Case{tie, {4}, 2, 6}}) {
    float* const given = const_cast<float*>(polygon.points.data());
    // The call may put another array in place of the given one, as a crossing needs a point that
    // wasn't there. It is freed only in that case.
    float* points = given;
    int count, *sizes, *kinds, *indices;
    long long total;
    TesselationOpt(&points, static_cast<int>(polygon.contours.size()), polygon.contours.data(), &count,
                   &sizes, &kinds, &indices, 0, &total);
    EXPECT_EQ(total, polygon.total);
    double area = 0;
    const int* next = indices;
    // Each run of indices has its own size and kind. For separate triangles (4) the last corner
    // goes 2, 5, 8, and for strips (5) and fans (6) 2, 3, 4, as each further index adds a triangle
    // there. After a run, next moves on by its size.
    for (int i = 0; i < count; next += sizes[i++])
      for (int last = 2; last < sizes[i]; last += kinds[i] == 4 ? 3 : 1) {
        // In a fan the first index belongs to all triangles; otherwise it is the one two before
        // the last. Indices count from 1, hence the subtraction, and a point has two coordinates.
        const float* const a = points + 2 * (next[kinds[i] == 6 ? 0 : last - 2] - 1);
        const float* const b = points + 2 * (next[last - 1] - 1);
        const float* const c = points + 2 * (next[last] - 1);
        // Half of the cross product of two sides. Neighbours in a strip turn in opposite
        // directions, so the sign is dropped.
        area += std::abs((b[0] - a[0]) * (c[1] - a[1]) - (c[0] - a[0]) * (b[1] - a[1])) / 2;
      }
    EXPECT_DOUBLE_EQ(area, polygon.area);
    if (points != given) std::free(points);
    std::free(sizes);
    std::free(kinds);
    std::free(indices);
  }
}

TEST(Look, CylindersAreClosed) {
  // Each cylinder is given by a point and the way along its axis. The first lies across the view
  // from x = -1 to 0, and the second points at the eye, with its cap at z = 0.
  const float base[] = {-1, 0, 0}, across[] = {1, 0, 0}, far[] = {1, 0, -1}, towards[] = {0, 0, 1};
  Stage stage;
  stage.Add(MakeRep(new QOR3DCylinderGP(base, across, 0.5f, 0.005f), FaceLook(Red)));
  stage.Add(MakeRep(new QOR3DCylinderGP(far, towards, 0.5f, 0.005f), FaceLook(Blue)));
  // Lies halfway within the second cylinder, so it would be seen from the front if the cap was
  // missing.
  stage.Add(MakeSquare(1, 0, -0.5f, 0.2f, Yellow));
  stage.Draw();
  EXPECT_NEAR(static_cast<int>(stage.At(CenterX - 25, CenterY) >> 24), Red >> 24, 2);
  // At 22 of 25 pixels from the axis the side turns away and is darker, and at 27 the cylinder has
  // ended.
  EXPECT_LT(stage.At(CenterX - 25, CenterY + 22) >> 24, 0xA0u) << "round";
  EXPECT_EQ(stage.At(CenterX - 25, CenterY - 27), Black);
  EXPECT_EQ(stage.At(CenterX + 50, CenterY), Blue) << "the cap hides what is inside";
}

// Only transparent elements use their alpha.
TEST(Look, ThePictureIsOpaque) {
  Stage stage;
  // The colour is Red with an alpha of 0x40. The look isn't in transparent mode, so the picture
  // must have the full colour, and 0xFF as its own alpha.
  stage.Add(MakeSquare(0, 0, 0, 1, 0xCC331140));
  stage.Draw();
  EXPECT_EQ(stage.At(CenterX, CenterY), Red);
}

// What lies behind others is left out before it is looked at closely; which of them that is depends on the
// order.
TEST(Look, TheOrderOfOpaquePartsDoesNotShow) {
  std::vector<uint32_t> pictures[2];
  for (const bool nearFirst : {false, true}) {
    Stage stage(QORProjectionPerspective);
    constexpr int Count = 1500;
    for (int step = 0; step < Count; ++step) {
      // Counts backwards for the second picture, so both have the same parts in opposite order.
      const int i = nearFirst ? Count - 1 - step : step;
      // The depth rises by 0.003 with each part, from -3 to about 1.5, so no two of them lie in
      // the same place. The factors in the sine and cosine scatter the parts so that many overlap.
      const QORMathVectorf place(2 * std::sin(i * 1.7f), 1.5f * std::cos(i * 2.9f), i * 0.003f - 3);
      const float size = 0.01f + 0.02f * (i % 13);
      // The multiplication spreads the numbers over all colours, so that neighbours in the order
      // differ clearly and a wrong part in front is noticed. The alpha is set to 0xFF afterwards.
      QOR3DCustomRep* const square = MakeSquare(0, 0, 0, size, i * 0x9E3779B1u | 0xFF);
      const int diagonal[] = {0, 6};
      square->AddGP(new QOR3DEdgeGP(static_cast<QOR3DFaceGP*>(square->GetGP(0)), nullptr, diagonal, 2),
                    LineLook(Yellow));
      stage.Add(MakeBag(
          QOR4x4Matrix(place, QORMathVectorf(0.1f * (i % 11), 0.2f * (i % 7), 0), QORMathPointf()), square));
    }
    stage.Draw();
    // The order of the loop makes the first picture the one with the far parts first, and the
    // second the one with the near parts first.
    pictures[nearFirst] = stage.GetPixels();
  }
  EXPECT_EQ(pictures[0], pictures[1]);
}
