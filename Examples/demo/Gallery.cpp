/*
 * Draws two labelled charts of graphic primitives and saves each as a PNG: a room seen in
 * perspective and a flat sheet of 300 by 200 units. For each chart a small wrapper, Room or Sheet,
 * collects primitives in one custom rep while a series of Add functions fills its own region with
 * hand-placed coordinates. Whatever is a rep of its own, such as a solid or the clipped pattern,
 * goes to the viewpoint beside that rep. Both charts share the tables of texts, symbols and
 * anchors, so a change there shows in both. DrawGallery sets up the cameras and writes the files.
 */
#include "Gallery.h"

#include <cmath>
#include <vector>

#include "Canvas.h"
#include "Image/QORPixelImage.h"
#include "Solid.h"
#include "fonts/QOR2DGeomText.h"
#include "fonts/QORFont.h"
#include "fonts/VisFontServices.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR4x4Matrix.h"
#include "primitives/QOR3DAnnotationTextGP.h"
#include "primitives/QOR3DArrowGP.h"
#include "primitives/QOR3DFixedArrowGP.h"
#include "primitives/QOR3DFixedPlanGP.h"
#include "primitives/QOR3DImagePixelGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "reps/QOR3DBagRep.h"
#include "support/QORSupport.h"
#include "twod/QOR2DAnnotationTextGP.h"
#include "twod/QOR2DArcEllipseGP.h"
#include "twod/QOR2DBagRep.h"
#include "twod/QOR2DCustomRep.h"
#include "twod/QOR2DFixedArrowGP.h"
#include "twod/QOR2DGeometricTextGP.h"
#include "twod/QOR2DImagePixelGP.h"
#include "twod/QOR2DLineGP.h"
#include "twod/QOR2DMarkerGP.h"
#include "twod/QOR2DNurbsGP.h"
#include "twod/QOR2DPolyBezierGP.h"
#include "twod/QOR2DPolyPolygonGP.h"
#include "twod/QOR2DPolygonGP.h"
#include "twod/QOR2DQuadStripGP.h"
#include "twod/QOR2DRectangleGP.h"
#include "twod/QOR2DScissorBagRep.h"
#include "twod/QOR2DTo3DRep.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// Red, green, blue and opacity, one byte each from the highest down; FF at the end is opaque.
constexpr uint32_t Ink = 0x203050FF, Red = 0xC03030FF, Blue = 0x3060C0FF, Green = 0x308050FF,
                   Orange = 0xE09030FF, Sand = 0xF0D8A0FF;
constexpr unsigned CurrentFonts = 0xFFFFFFFF;  // as a version

using Layout = QOR2DGeomTextAttributeSet;

// The defaults give a thin solid line of the overlay type, which ignores depth. Pass QORTypeEdge
// for things that solids in front of them must hide.
QORGraphicAttributeSet Look(uint32_t color, QORAttributeType type = QORTypeOverlay, unsigned thickness = 1,
                            unsigned lineType = QORSolidLine) {
  auto look = QORGraphicAttributeSet::FromRGBA(color, type);
  look.SetThickness(thickness);
  look.SetLineType(lineType);
  return look;
}

// A cross of the compass on a transparent ground.
QORPixelImage* MakePicture() {
  // The caller owns the result and releases it once the primitives that show it are made.
  constexpr int Size = 48, Half = Size / 2;
  QORPixelImage* const picture = new QORPixelImage(Size, Size, RGBA);
  unsigned char* pixel = picture->GetPixelsToModify();
  for (int y = -Half; y < Half; ++y)
    for (int x = -Half; x < Half; ++x, pixel += 4) {
      const int distance = x * x + y * y;
      // The pointer moves on in the loop header, so skipping a pixel outside the disc keeps it in
      // step with x and y.
      if (distance > Half * Half) continue;
      // The product is small near both axes, which gives four arms that taper outwards: (4, 5)
      // gives 20 and belongs to the star, (5, 5) gives 25 and does not. The arms are red where y
      // is above 0 and white elsewhere.
      const bool isStar = std::abs(x) * std::abs(y) < 24;
      pixel[0] = isStar ? 255 : 40;
      pixel[1] = static_cast<unsigned char>(isStar && y > 0 ? 80 : isStar ? 255 : 90);
      pixel[2] = static_cast<unsigned char>(isStar && y > 0 ? 60 : isStar ? 255 : 160);
      // The outer 3 pixels of the disc, beyond a radius of 21, are half transparent to soften the
      // rim.
      pixel[3] = static_cast<unsigned char>(distance > (Half - 3) * (Half - 3) ? 128 : 255);
    }
  return picture;
}

struct Text {
  const char* text;
  int font;  // 0 plain, 2 bold, 3 italic
};
// One row for each entry in both charts. The rows run down at a fixed step, so a longer table
// needs room below it in AddTexts of the room and of the sheet.
constexpr Text Texts[] = {{"Latin: Größe, façade", 0},
                          {"Bold", 2},
                          {"Italic", 3},
                          {"Ελληνικά", 0},
                          {"Русский", 0},
                          {"日本語 中文 한국어", 0},
                          {"Հայերեն  ქართული", 0},
                          {"שלום, עולם", 0},
                          {"مرحبا بالعالم", 0},
                          {"∑ √ ≤ ∞ ⌀ ±", 0}};

// By their numbers, from 1.
constexpr const char* SymbolNames[] = {"cross",
                                       "plus",
                                       "concentric",
                                       "coincident",
                                       "full circle",
                                       "full square",
                                       "star",
                                       "dot",
                                       "small dot",
                                       "misc 1",
                                       "misc 2",
                                       "large circle",
                                       "large square",
                                       "open arrow",
                                       "unfilled arrow",
                                       "blanked arrow",
                                       "filled arrow",
                                       "unfilled circle",
                                       "blanked circle",
                                       "filled circle",
                                       "crossed circle",
                                       "blanked square",
                                       "filled square",
                                       "blanked triangle",
                                       "filled triangle",
                                       "manipulator square",
                                       "manipulator diamond",
                                       "manipulator circle",
                                       "manipulator triangle"};
// The 29 names make columns of 10, 10 and 9. The count follows the table, and as index + 1 is cast
// to the symbol type, a name must stand at the place of its number.
constexpr int SymbolCount = std::size(SymbolNames), SymbolsInColumn = 10;
// The index is cast to QORAnchorPoint, so the order must be that of the enumeration. The loops
// that use the table run to 9.
constexpr const char* AnchorNames[] = {"bottom left", "bottom",   "bottom right", "base left", "base",
                                       "base right",  "top left", "top",          "top right"};
constexpr int LineCount = 8;  // types that are patterns, and thicknesses

std::string GetSymbolLabel(int index) {
  return std::to_string(index + 1) + " " + SymbolNames[index];
}

// In space.

constexpr float Distance = 30, EyeHeight = -0.35f;

// Collects what lies in the room in a single rep. It doesn't release that rep, so GetRep has to
// hand it to a viewpoint in the end.
class Room {
 public:
  Room() : _rep(QOR3DCustomRep::CreateRep()) {
    // Set once and not enlarged by Add, so it must hold everything that is added. The farthest
    // square of AddSymbols has a corner at about (21.9, -8.1, -60), some 38 from the centre, and
    // the radius is 39.
    _rep->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(0, 0, -Distance), 1.3f * Distance, 0));
  }

  void Add(QORGraphicPrimitive* gp, const QORGraphicAttributeSet& look) { _rep->AddGP(gp, look); }
  // Texts stand in the plane z = 0, which the camera faces at the distance of 30, so x and y can
  // be read as places on the picture.
  void Write(float x, float y, const char* text, QORAnchorPoint anchor = BASELEFT, int font = 0) {
    QOR3DAnnotationTextGP* const gp =
        new QOR3DAnnotationTextGP(QORMathPointf(x, y, 0), QORUnicodeString(text), anchor, 0, 0, 0);
    gp->SetAnnotationTextFont(font, 0);
    Add(gp, Look(Ink));
  }
  QOR3DCustomRep* GetRep() const { return _rep; }

 private:
  QOR3DCustomRep* _rep;
};

void AddLines(Room& room) {
  room.Write(-7.6f, 5.7f, "Lines: type, and thickness", BASELEFT, 2);
  for (int i = 0; i < LineCount; ++i) {
    const float y = 5.2f - 0.41f * static_cast<float>(i);
    // The left line shows the type at a fixed thickness of 2, the right one the thickness of a
    // solid line. The arrays live for one turn of the loop only, hence QORCopyPoints below.
    const float points[] = {-7.2f, y, 0, -3.5f, y, 0}, wide[] = {-3, y, 0, -0.8f, y, 0};
    const unsigned number = static_cast<unsigned>(i + 1);
    room.Write(-7.5f, y - 0.07f, std::to_string(number).c_str());
    room.Add(new QOR3DLineGP(points, 2, QORCopyPoints, QORLineOpen), Look(Blue, QORTypeEdge, 2, number));
    room.Add(new QOR3DLineGP(wide, 2, QORCopyPoints, QORLineOpen),
             Look(Blue, QORTypeEdge, number, QORSolidLine));
  }
}

void AddMarkers(Room& room) {
  room.Write(0, 5.7f, "Markers", BASELEFT, 2);
  for (int i = 0; i < SymbolCount; ++i) {
    // The integer division picks the column and the remainder the row. Index 12 goes to column 1,
    // row 2, at x = 2.6 and y = 4.56, and shows symbol 13.
    const float point[] = {0.15f + 2.45f * static_cast<float>(i / SymbolsInColumn),
                           5.2f - 0.32f * static_cast<float>(i % SymbolsInColumn), 0};
    // On a band, so that it shows which are blank within.
    const float band[] = {point[0] - 0.1f, point[1], 0, point[0] + 0.1f, point[1], 0};
    room.Add(new QOR3DLineGP(band, 2, QORCopyPoints, QORLineOpen), Look(Sand, QORTypeEdge, 8));
    room.Add(new QOR3DMarkerGP(point, 1, static_cast<QORSymbolType>(i + 1), QORCopyPoints), Look(Red));
    room.Write(point[0] + 0.27f, point[1] - 0.07f, GetSymbolLabel(i).c_str());
  }
}

void AddTexts(Room& room) {
  room.Write(-7.6f, 1.6f, "Texts", BASELEFT, 2);
  room.Write(-3.4f, 1.6f, "Their anchors", BASELEFT, 2);
  float y = 1.1f;
  for (const Text& text : Texts) {
    room.Write(-7.5f, y, text.text, BASELEFT, text.font);
    y -= 0.45f;
  }
  for (int i = 0; i < 9; ++i) {
    // The marker and the text get the same point, so the side on which the text lies shows what
    // its anchor does.
    const QORMathPointf at(-2.2f, 1.1f - 0.5f * static_cast<float>(i), 0);
    // Passing the address of x relies on the three coordinates of the point lying one after
    // another as floats.
    room.Add(new QOR3DMarkerGP(&at.x, 1, PLUS, QORCopyPoints), Look(Orange));
    room.Add(new QOR3DAnnotationTextGP(at, AnchorNames[i], static_cast<QORAnchorPoint>(i), 0, 0, 0),
             Look(Ink));
  }
}

void AddSymbols(Room& room) {
  room.Write(0, 1.6f, "Arrows and planes", BASELEFT, 2);
  const QORMathPointf origin(0.8f, 0, 0);
  // The third axis leans to the lower left. The camera looks along -z, so a true z axis would
  // point almost at the eye and show no length.
  const QORMathDirectionf axes[] = {{1, 0, 0}, {0, 1, 0}, {-0.5f, -0.5f, 1}};
  const char* const names[] = {"x", "y", "z"};
  const uint32_t colors[] = {Red, Green, Blue};
  for (int i = 0; i < 3; ++i) {
    QOR3DFixedArrowGP* const arrow = new QOR3DFixedArrowGP(origin, axes[i], 22, 7, 0);
    arrow->AssociateText(names[i]);
    room.Add(arrow, Look(colors[i]));
  }
  room.Add(new QOR3DFixedPlanGP(QORMathPointf(3.2f, 0.3f, 0), axes[0], axes[1], 22), Look(Green));
  QOR3DFixedPlanGP* const corner = new QOR3DFixedPlanGP(QORMathPointf(4, -0.4f, 0), axes[0], axes[1], 22);
  corner->SetVisuMode(1);
  room.Add(corner, Look(Green));
  room.Add(new QOR3DArrowGP(QORMathPointf(5.9f, -0.4f, 0), QORMathDirectionf(1, 1, 0), 2, 1, 0),
           Look(Orange));
  room.Write(1, -1, "of constant size", BASECENTER);
  room.Write(3.2f, -1, "plane", BASECENTER);
  room.Write(4.6f, -1, "its corner", BASECENTER);
  room.Write(6.6f, -1, "in model units", BASECENTER);

  room.Write(0, -1.9f, "Pictures, with offsets", BASELEFT, 2);
  QORPixelImage* const picture = MakePicture();
  // The last argument grows by 4 from picture to picture, giving offsets of 0, 4 and 8 from points
  // at the same height.
  for (int i = 0; i < 3; ++i)
    room.Add(new QOR3DImagePixelGP(QORMathPointf(0.6f + 1.2f * static_cast<float>(i), -2.7f, 0), picture, 0,
                                   4 * i),
             Look(Ink));
  // Only now, as the three primitives above were made with it.
  picture->Release();

  room.Write(4, -1.9f, "The same size at any distance", BASELEFT, 2);
  for (int i = 0; i < 3; ++i) {
    // Along the line of sight, so that only the square in model units shrinks.
    const float away = 1 + static_cast<float>(i), x = (4.6f + 1.25f * static_cast<float>(i)) * away;
    // Moves the point away from the eye along its own ray, to 1, 2 and 3 times the distance, so
    // its place on the picture stays the same. The second has x = 5.85 * 2 = 11.7 and z = -30;
    // seen from the eye, it still appears at 5.85. Its square looks half as large, the third one a
    // third.
    const QORMathPointf at(x, EyeHeight + (-2.75f - EyeHeight) * away, Distance * (1 - away));
    const float square[] = {x - 0.55f, at.y - 0.55f, at.z, x + 0.55f, at.y - 0.55f, at.z,
                            x + 0.55f, at.y + 0.55f, at.z, x - 0.55f, at.y + 0.55f, at.z};
    room.Add(new QOR3DLineGP(square, 4, QORCopyPoints, QORLineClosed), Look(Orange));
    room.Add(new QOR3DFixedPlanGP(at, axes[0], axes[1], 18), Look(Green));
    room.Add(new QOR3DFixedArrowGP(at, axes[0], 10, 5, 0), Look(Red));
  }
}

// A flat drawing that stands in the room.
void AddSheet(Room& room, QOR3DViewpoint& viewpoint) {
  room.Write(-7.6f, -4, "A sheet in space", BASELEFT, 2);
  QOR2DCustomRep* const drawing = QOR2DCustomRep::CreateRep();
  // The white ground goes in first, so that the frame, the circle and the text lie over it.
  drawing->AddGP(new QOR2DRectangleGP(QORFilled, 0, 0, 3.4f, 0.9f), Look(0xFFFFFFFF));
  drawing->AddGP(new QOR2DRectangleGP(QOROutlined, 0.05f, 0.05f, 3.35f, 0.85f), Look(Ink));
  drawing->AddGP(new QOR2DArcCircleGP(0.5, 0.45, 0.3, 0, 2 * M_PI, QOROutlined),
                 Look(Red, QORTypeOverlay, 2));
  const float at[] = {1, 0.36f};
  drawing->AddGP(
      new QOR2DGeometricTextGP(at, "Drawing", 0.4f, Layout::Start, Layout::Middle, Layout::Proportional,
                               nullptr, Layout::Right, 0, 0.2f, 1, 0, 0, CurrentFonts),
      Look(Blue));
  // In the order least x, greatest x, least y, greatest y; it matches the white rectangle.
  drawing->SetBoundingElement(QOR2DBoundingBox(0, 3.4f, 0, 0.9f));
  QOR2DBagRep* const bag = QOR2DBagRep::CreateRep();
  bag->AddChild(*drawing);
  // The drawing's x axis leads to the right and back into the room, so the sheet is seen at a
  // slant. It goes to the viewpoint itself, because Room takes primitives and not reps.
  viewpoint.AddRep(QOR2DTo3DRep::CreateRep(bag, QORMathPointf(-7.4f, -6, 0),
                                           QORMathDirectionf(1, 0.05f, -0.6f), QORMathDirectionf(0.1f, 1, 0),
                                           0));
}

// The placement sits in a bag around the rep, so the solid can be built around its own origin.
QOR3DBagRep* Place(QOR3DRep* rep, const QOR4x4Matrix& placement) {
  QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
  bag->SetMatrix(placement);
  bag->AddChild(*rep);
  return bag;
}

// Edges show on their own faces, and hide behind others.
void AddEdges(Room& room, QOR3DViewpoint& viewpoint) {
  room.Write(-2.8f, -4, "Edges on their faces", BASELEFT, 2);
  Solid box, bush;
  box.AddBox(1.3f, 1, 1.2f);
  // The section of a ring with radii 0.4 and 0.8 and a height of 1. Each curve starts where the
  // one before ends, and the last returns to the start, so that the hole gets a wall too.
  bush.AddRevolved({{{0.4f, -0.5f}, {0.8f, -0.5f}},
                    {{0.8f, -0.5f}, {0.8f, 0.5f}},
                    {{0.8f, 0.5f}, {0.4f, 0.5f}},
                    {{0.4f, 0.5f}, {0.4f, -0.5f}}});
  // Both solids get the same tilt and height, and only x sets them apart.
  const auto at = [](float x) {
    return QOR4x4Matrix(QORMathVectorf(x, -5.5f, 0), QORMathVectorf(-0.9f, 0.4f, 0.3f), QORMathPointf());
  };
  viewpoint.AddRep(Place(box.CreateRep(0xE0B070FF), at(-1.8f)));
  viewpoint.AddRep(Place(bush.CreateRep(0x90C8A0FF), at(0.6f)));
}

// A ball in front of all kinds of things: some see the depth, the others don't.
void AddDepth(Room& room, QOR3DViewpoint& viewpoint) {
  room.Write(2.8f, -4, "Without and with depth", BASELEFT, 2);
  QORPixelImage* const picture = MakePicture();
  const QORMathDirectionf right(1, 0, 0), up(0, 1, 0);
  // The same row of things is made twice, first as overlays and then 0.95 lower as edges. Keep the
  // two rows alike, since the type is what they are meant to compare.
  for (const QORAttributeType type : {QORTypeOverlay, QORTypeEdge}) {
    const bool depth = type == QORTypeEdge;
    // The flag counts as 0 or 1, so y is -5.1 for the overlays and -6.05 for the edges. The line
    // runs from 2.8 to 7.7 and passes behind the whole width of the ball.
    const float y = -5.1f - 0.95f * depth, line[] = {2.8f, y - 0.35f, 0, 7.7f, y - 0.35f, 0};
    // The first mark lies behind the ball, the second beside it, where it shows in both rows.
    const float marks[] = {5.75f, y, 0, 7.55f, y, 0};
    const char* const text = depth ? "hidden behind the ball" : "lies over the blue ball";
    room.Add(new QOR3DAnnotationTextGP(QORMathPointf(2.8f, y + 0.15f, 0), text, BASELEFT, 0, 0, depth),
             Look(Ink, type));
    room.Add(new QOR3DFixedArrowGP(QORMathPointf(3.9f, y - 0.12f, 0), right, 28, 7, 0), Look(Green, type));
    room.Add(new QOR3DFixedPlanGP(QORMathPointf(6.2f, y + 0.05f, 0), right, up, 10), Look(Green, type));
    room.Add(new QOR3DImagePixelGP(QORMathPointf(6.85f, y + 0.05f, 0), picture, 0, 0), Look(Ink, type));
    room.Add(new QOR3DLineGP(line, 2, QORCopyPoints, QORLineOpen), Look(Red, type, 2));
    room.Add(new QOR3DMarkerGP(marks, 2, FULLCIRCLE, QORCopyPoints), Look(Red, type));
  }
  picture->Release();
  constexpr float Radius = 1.15f;
  Solid ball;
  Solid::Curve arc;
  for (int i = 0; i <= 24; ++i) {
    const float angle = static_cast<float>(M_PI * i / 24 - M_PI / 2);
    // At the poles the rounded angle can lie slightly beyond a right angle, where the cosine falls
    // just below 0. The maximum keeps the radius from becoming negative.
    arc.push_back({Radius * std::max(std::cos(angle), 0.0f), Radius * std::sin(angle)});
  }
  ball.AddRevolved({arc});
  // With a radius of 1.15 around z = 1.3 the ball reaches from 0.15 to 2.45, so all of it is in
  // front of the plane z = 0 that holds the labelled things.
  viewpoint.AddRep(Place(ball.CreateRep(0x90B8E0FF), QOR4x4Matrix(QORMathVectorf(5.3f, -5.35f, 1.3f))));
}

QOR3DViewpoint* MakeRoom() {
  // The far limit of 100 leaves room for the farthest square, which is 90 from the eye. The last
  // argument puts the focus in the plane z = 0.
  QOR3DViewpoint* const viewpoint =
      new QOR3DViewpoint(QORMathPointf(0, EyeHeight, Distance), QORMathDirectionf(0, 0, -1),
                         QORMathDirectionf(0, 1, 0), 0.1f, 100, QORProjectionPerspective, Distance);
  Room room;
  AddLines(room);
  AddMarkers(room);
  AddTexts(room);
  AddSymbols(room);
  // This function and the next two also take the viewpoint, as they add whole reps to it besides
  // the titles that go into the room.
  AddEdges(room, *viewpoint);
  AddDepth(room, *viewpoint);
  AddSheet(room, *viewpoint);
  viewpoint->AddRep(room.GetRep());
  return viewpoint;
}

// On a sheet, in millimetres.

class Sheet {
 public:
  // The sheet is 300 wide and 200 high, with y growing upwards. DrawGallery frames the same box,
  // so a change of size has to be made in both places.
  Sheet() : _rep(QOR2DCustomRep::CreateRep()) { _rep->SetBoundingElement(QOR2DBoundingBox(0, 300, 0, 200)); }

  void Add(QORGraphicPrimitive* gp, uint32_t color, unsigned thickness = 1,
           unsigned lineType = QORSolidLine) {
    _rep->AddGP(gp, Look(color, QORTypeOverlay, thickness, lineType));
  }
  // The default font is bold here, for headings, while Room writes plain by default. Labels have
  // to ask for 0.
  void Write(float x, float y, const char* text, int font = 2) {
    QOR2DAnnotationTextGP* const gp =
        new QOR2DAnnotationTextGP(QORMathPoint2Df(x, y), QORUnicodeString(text), BASELEFT, 0, 0);
    gp->SetAnnotationTextFont(font, 0);
    Add(gp, Ink);
  }
  QOR2DCustomRep* GetRep() const { return _rep; }

 private:
  QOR2DCustomRep* _rep;
};

void AddLines(Sheet& sheet) {
  sheet.Write(10, 188, "Lines: type and thickness 1 to 8");
  for (int i = 0; i < LineCount; ++i) {
    const float y = 181 - 5 * static_cast<float>(i);
    // The bend near the end shows how a pattern and a thick line go round corners.
    const float points[] = {10, y, 70, y, 80, y + 3, 90, y};
    const unsigned number = static_cast<unsigned>(i + 1);
    // One number sets both thickness and type, so the third line is of type 3 and 3 thick.
    sheet.Add(new QOR2DLineGP(points, 4, QORCopyPoints, QORLineOpen), Blue, number, number);
  }
}

void AddMarkers(Sheet& sheet) {
  sheet.Write(140, 66, "Markers");
  for (int i = 0; i < SymbolCount; ++i) {
    // Columns are 50 apart and rows 5.8, so the last symbol, index 28, lies in column 2, row 8, at
    // (243, 13.6).
    const float point[] = {143 + 50 * static_cast<float>(i / SymbolsInColumn),
                           60 - 5.8f * static_cast<float>(i % SymbolsInColumn)};
    sheet.Add(new QOR2DRectangleGP(QORFilled, point[0] - 3, point[1] - 2.2f, point[0] + 3, point[1] + 2.2f),
              Sand);
    sheet.Add(new QOR2DMarkerGP(point, 1, static_cast<QORSymbolType>(i + 1), QORCopyPoints), Red);
    sheet.Write(point[0] + 5, point[1] - 1.2f, GetSymbolLabel(i).c_str(), 0);
  }
}

void AddAreas(Sheet& sheet) {
  sheet.Write(110, 188, "Areas: filled, outlined, crossing, with a hole, shaded");
  sheet.Add(new QOR2DRectangleGP(QORFilled, 110, 165, 130, 182), Orange);
  sheet.Add(new QOR2DRectangleGP(QOROutlined, 135, 165, 155, 182), Ink, 2);
  // Each point is joined to the next but one around the star, so the outline crosses itself and
  // shows how the middle is filled.
  const float star[] = {170, 183, 176, 164, 160, 176, 180, 176, 164, 164};
  sheet.Add(new QOR2DPolygonGP(star, 5, QORFilled, 0, nullptr, nullptr, nullptr), Green);
  const float frame[] = {185, 164, 205, 164, 205, 183, 185, 183, 190, 168, 200, 168, 200, 179, 190, 179};
  // Splits the eight points above into the outer contour and the one of the hole, four each.
  const int contours[] = {4, 4};
  sheet.Add(new QOR2DPolyPolygonGP(frame, contours, 2, QORFilled), Blue);
  // The points come in pairs, lower and upper, and each pair after the first closes another quad:
  // 8 points make 3 quads. Both points of a pair have the same colour below, so the shade changes
  // only along the strip.
  const float strip[] = {110, 150, 110, 158, 140, 150, 140, 158, 170, 150, 170, 158, 205, 150, 205, 158};
  const float rainbow[] = {0.8f, 0.1f, 0.1f, 0.8f, 0.1f, 0.1f, 0.9f, 0.8f, 0.2f, 0.9f, 0.8f, 0.2f,
                           0.2f, 0.7f, 0.3f, 0.2f, 0.7f, 0.3f, 0.1f, 0.2f, 0.7f, 0.1f, 0.2f, 0.7f};
  sheet.Add(new QOR2DQuadStripGP(strip, 8, rainbow, 0), Ink);
}

void AddCurves(Sheet& sheet) {
  sheet.Write(222, 188, "Arcs, Bézier and NURBS curves");
  sheet.Add(new QOR2DArcCircleGP(232, 172, 10, 0, 2 * M_PI, QOROutlined), Blue, 2);
  sheet.Add(new QOR2DArcCircleGP(232, 172, 7, 0, M_PI / 2, QORFilled), Orange);
  sheet.Add(new QOR2DArcEllipseGP(262, 172, 14, 7, 0, 1.5 * M_PI, 0.4, QOROutlined), Red, 2);
  // Seven points make two cubic Bézier pieces that share the fourth, (252, 150). The NURBS curve
  // below uses them as its control points, so the two curves can be compared.
  const float hull[] = {222, 150, 232, 162, 242, 140, 252, 150, 262, 160, 272, 140, 282, 150};
  sheet.Add(new QOR2DPolyBezierGP(hull, 7), Green, 2);
  // A cubic curve with 7 control points needs 7 + 3 + 1 = 11 knots. The four equal knots at either
  // end make it start at the first point and finish at the last.
  const float knots[] = {0, 0, 0, 0, 1, 2, 3, 4, 4, 4, 4};
  sheet.Add(new QOR2DNurbsGP(3, knots, 11, hull, 7, 0, 4, nullptr, 1), Blue);
}

void AddTexts(Sheet& sheet) {
  sheet.Write(10, 135, "Texts: screen fonts, and letters that scale");
  float y = 128;
  for (const Text& text : Texts) {
    sheet.Write(10, y, text.text, text.font);
    y -= 6;
  }
  const float at[] = {55, 118}, turned[] = {70, 80};
  sheet.Add(
      new QOR2DGeometricTextGP(at, "Geometric text", 8, Layout::Start, Layout::Middle, Layout::Proportional,
                               nullptr, Layout::Right, 0, 0.2f, 1, 0, 0, CurrentFonts),
      Ink);
  // Only the turned text asks for a font; the one above passes null in that place. Substitutes are
  // allowed, so the result can look different on a machine without this family.
  const QORFont* const filled = VisFontServices::GetVisFontServices()->GetFont(
      "Liberation Sans", QORFontStyleBold, QORFontMappingSubstitutes, CurrentFonts);
  sheet.Add(
      new QOR2DGeometricTextGP(turned, "turned", 10, Layout::Start, Layout::Middle, Layout::Proportional,
                               filled, Layout::Right, 30, 0, 1, 0, 0, CurrentFonts),
      Blue);
}

void AddSymbols(Sheet& sheet) {
  sheet.Write(140, 135, "Arrows and pictures of constant size");
  for (int i = 0; i < 8; ++i) {
    // Steps of 45 degrees, anticlockwise from the right. The even arrows point along the axes and
    // get a name: i = 6 points down and takes names[3], \"S\".
    const float angle = static_cast<float>(M_PI / 4 * i);
    QOR2DFixedArrowGP* const arrow = new QOR2DFixedArrowGP(
        QORMathPoint2Df(165, 103), QORMathDirection2Df(std::cos(angle), std::sin(angle)), 22, 7, 3);
    const char* const names[] = {"E", "N", "W", "S"};
    if (i % 2 == 0) arrow->AssociateUCText(names[i / 2]);
    sheet.Add(arrow, Red);
  }
  QORPixelImage* const picture = MakePicture();
  sheet.Add(new QOR2DImagePixelGP(QORMathPoint2Df(198, 97), picture, 0, 0, 0), Ink);
  picture->Release();
}

void AddAnchors(Sheet& sheet) {
  sheet.Write(235, 135, "Anchors of texts");
  for (int i = 0; i < 9; ++i) {
    const float at[] = {260, 127 - 6.2f * static_cast<float>(i)};
    sheet.Add(new QOR2DMarkerGP(at, 1, PLUS, QORCopyPoints), Orange);
    sheet.Add(new QOR2DAnnotationTextGP(QORMathPoint2Df(at[0], at[1]), AnchorNames[i],
                                        static_cast<QORAnchorPoint>(i), 0, 0),
              Ink);
  }
}

// A pattern that shows only within two polygons.
QOR2DBagRep* MakeScissors() {
  QOR2DCustomRep* const pattern = QOR2DCustomRep::CreateRep();
  for (int i = -10; i < 30; ++i) {
    // Each line climbs 40 while it goes 40 to the right. Starting at -40 lets the slanted lines
    // cover the left corner too: the first one ends at (0, 40).
    const float x = 4 * static_cast<float>(i), line[] = {x, 0, x + 40, 40};
    pattern->AddGP(new QOR2DLineGP(line, 2, QORCopyPoints, QORLineOpen),
                   Look(i % 2 ? Blue : Orange, QORTypeOverlay, 2));
  }
  pattern->SetBoundingElement(QOR2DBoundingBox(-40, 160, 0, 40));
  // The array describes itself: first the number of polygons, 2, then their numbers of points, 3
  // and 4, then the seven points. Change the counts together with the points.
  const float polygons[] = {2, 3, 4, 5, 5, 45, 5, 25, 38, 50, 5, 80, 5, 80, 35, 50, 35};
  QOR2DScissorBagRep* const window = QOR2DScissorBagRep::CreateRep();
  window->SetScissorPolygon(polygons);
  window->AddChild(*pattern);
  QOR2DBagRep* const bag = QOR2DBagRep::CreateRep();
  // Unit axes and a shift by (5, 5). The bag is around the window, so the polygons move together
  // with the pattern.
  bag->SetMatrix(QOR3x3Matrix(QORMathVector2Df(1, 0), QORMathVector2Df(0, 1), QORMathPoint2Df(5, 5)));
  bag->AddChild(*window);
  return bag;
}

QOR2DViewpoint* MakeSheet() {
  QOR2DViewpoint* const viewpoint = new QOR2DViewpoint;
  Sheet sheet;
  AddLines(sheet);
  AddMarkers(sheet);
  AddAreas(sheet);
  AddCurves(sheet);
  AddTexts(sheet);
  AddSymbols(sheet);
  AddAnchors(sheet);
  sheet.Write(10, 50, "Within polygons");
  viewpoint->AddRep(sheet.GetRep());
  viewpoint->AddRep(MakeScissors());
  return viewpoint;
}

}  // namespace

bool DrawGallery(const std::string& folder) {
  constexpr int Width = 1200, RoomHeight = 1000, Height = 800;
  Canvas space(Width, RoomHeight);
  QOR3DViewpoint* const room = MakeRoom();
  // About 12.7 degrees, the angle under which 6.75 units in the plane z = 0 appear from the eye.
  // The top titles, at y = 5.7, are 6.05 above the eye and so fit within it.
  room->SetAngle(static_cast<float>(std::atan(6.75 / Distance) * 180 / M_PI));
  space.Add(room, 0, 0, Width, RoomHeight);

  Canvas paper(Width, Height);
  QOR2DViewpoint* const sheet = MakeSheet();
  // The scale of the sheet depends on the support's millimetres, so it is framed only when there
  // is one. The box and the picture are both 3 to 2, which gives 4 pixels to a unit.
  if (const QORSupport* const support = paper.GetSupport())
    sheet->ReframeOn(QOR2DBoundingBox(0, 300, 0, 200), Width, Height, support->GetMMInSupportUnit(),
                     support->GetRatioWH());
  paper.Add(sheet, 0, 0, Width, Height);
  // The single & evaluates both sides, so the sheet is saved even when saving the room has failed.
  return space.Save(folder + "/symbols.png") & paper.Save(folder + "/sheet.png");
}
