/*
 * Shows one lever in several view modes and then in a row of small pictures, one for each
 * appearance, all on a single sheet. DrawLooks builds the lever once and puts it into two
 * viewpoints, each on a canvas of its own size. It then changes the state of a support, draws a
 * frame and copies it to the sheet. That state lasts from frame to frame, so each step has to undo
 * or replace what the one before has set.
 */
#include "Looks.h"

#include <cmath>

#include "Canvas.h"
#include "Image/QORPixelImage.h"
#include "Math/QORMathTransformation.h"
#include "Solid.h"
#include "System/QORHolder.h"
#include "System/QORString.h"
#include "bounds/QOR3DBoundingBoxRender.h"
#include "bounds/QOR3DOrientedBoundingBoxRender.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "graph/QORSupportTypes.h"
#include "primitives/QOR3DLineGP.h"
#include "reps/QOR3DBagRep.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "surfacic/QORSurfacicRep.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// The two rows are equally wide: 4 looks of 375 and 15 appearances of 100 both make 1500.
constexpr int Width = 375, Height = 340, Small = 100, LabelHeight = 18, Columns = 15;

struct Look {
  const char* name;
  int viewMode;
  bool hasBoxes;
};
// The entry with boxes has to stay last, because the boxes remain in the view once they are added.
constexpr Look Looks[] = {{"Shaded, with edges", QORViewFaces | QORViewEdges, false},
                          {"With outlines", QORViewFaces | QORViewOutlines, false},
                          {"Hidden lines removed", QORViewHiddenLines, false},
                          {"Its boxes: along the axes, and along its own", QORViewFaces, true}};

// In the order of VisAppearance::Type, whose last one needs an effect of the host's.
constexpr const char* Appearances[Columns] = {
    "Basic",           "Varnished",      "Translucent",  "Clay",           "Plaster",
    "Glossy grey",     "Cast aluminium", "Machined alu", "Cast steel",     "Brushed steel",
    "Stainless steel", "Copper",         "Brass",        "Custom plastic", "Custom metal"};

// A lever with a round knob, which lies askew.
QOR3DBagRep* MakeLever() {
  Solid solid;
  Solid::Curve neck, knob;
  for (int i = 0; i <= 16; ++i) {
    const float part = static_cast<float>(i) / 16;
    neck.push_back({0.9f - 0.55f * std::sin(part * 1.5f), 0.6f + 2.4f * part});
  }
  for (int i = 0; i <= 24; ++i) {
    const float angle = 0.45f + (3.1416f - 0.45f) * static_cast<float>(i) / 24;
    // The last angle is slightly more than pi and its sine just below 0, so the end is set on the
    // axis exactly.
    knob.push_back({i == 24 ? 0 : 0.8f * std::sin(angle), 3.72f - 0.8f * std::cos(angle)});
  }
  solid.AddRevolved({{{0, 0}, {1.5f, 0}},
                     {{1.5f, 0}, {1.5f, 0.6f}},
                     {{1.5f, 0.6f}, neck.front()},
                     neck,
                     {neck.back(), knob.front()},
                     knob});
  QOR3DBagRep* const lever = QOR3DBagRep::CreateRep();
  // The shift is about half of the lever's height of 4.52. The tilt makes the two boxes of
  // MakeBoxes differ clearly.
  lever->SetMatrix(QOR4x4Matrix(QORMathVectorf(0, 0, -2.2f)) *
                   QOR4x4Matrix(QORMathVectorf(0.5f, 0.6f, 0), QORMathPointf()));
  lever->AddChild(*solid.CreateBody(0xE0A850FF));
  return lever;
}

// The corners are given in the frame.
QOR3DRep* MakeBox(const QORMathPoint& min, const QORMathPoint& max, const QOR4x4Matrix& frame,
                  uint32_t color) {
  std::vector<float> ends;
  for (int corner = 0; corner < 8; ++corner) {
    for (int other = corner + 1; other < 8; ++other) {
      // The bits of a corner's number choose the greater x, y and z. Two corners share an edge
      // when a single bit differs: 1 and 3 give 2 and are joined, 1 and 2 give 3 and are not. That
      // leaves 12 edges, each taken once, as other is above corner.
      const int way = corner ^ other;
      if (way != 1 && way != 2 && way != 4) continue;
      for (const int end : {corner, other}) {
        const QORMathPoint point =
            frame * QORMathPoint(end & 1 ? max.x : min.x, end & 2 ? max.y : min.y, end & 4 ? max.z : min.z);
        for (int axis = 0; axis < 3; ++axis) ends.push_back(static_cast<float>(point[axis]));
      }
    }
  }
  auto look = QORGraphicAttributeSet::FromRGBA(color, QORTypeEdge);
  look.SetThickness(2);
  QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep(
      new QOR3DLineGP(ends.data(), static_cast<int>(ends.size() / 3), QORCopyPoints, QORLineSegments), look);
  rep->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 10));
  return rep;
}

QOR3DBagRep* MakeBoxes(QOR3DRep& model, const QORSupport& support) {
  QOR3DBagRep* const boxes = QOR3DBagRep::CreateRep();
  // The model is drawn into a render that measures it instead of showing it. Its box, in blue,
  // follows the axes of the world; the red one comes with a frame of its own. A box that can't be
  // found is left out, so the bag may be empty.
  QOR3DBoundingBoxRender render(support, QORMathTransformation(), QOR3DBoundingBoxRender::BoxOnly, false);
  model.Draw(render, 0);
  QORMathPoint min, max;
  if (SUCCEEDED(render.GetBoundingBox(min, max)))
    boxes->AddChild(*MakeBox(min, max, QOR4x4Matrix(), 0x3060C0FF));
  QORMathPointf low, high;
  QOR4x4Matrix frame;
  if (QORVizGetOrientedBoundingBox(&model, low, high, frame) == S_OK)
    boxes->AddChild(*MakeBox(QORMathPoint(low), QORMathPoint(high), frame, 0xC03030FF));
  return boxes;
}

QOR3DViewpoint* MakeView(QOR3DRep& model, float angle) {
  QOR3DViewpoint* const viewpoint = LookAt({}, {10, -16, 7}, angle, 1, 100, 20);
  viewpoint->SetMain3DViewpoint(1);
  viewpoint->AddRep(&model);
  return viewpoint;
}

// A frame, into the sheet.
void Draw(Canvas& canvas, int width, int height, QORPixelImage& sheet, int x, int y) {
  // The canvas must have a support here.
  QORSupport& support = *canvas.GetSupport();
  support.Draw();
  const QORHolder<QORPixelImage> picture(support.GrabPixelImage(0, 0, width, height, nullptr, 0));
  sheet.InsertPixelImage(x, y, picture.get());
}

}  // namespace

QORPixelImage* DrawLooks(const std::function<void(QORPixelImage&, int, int, const QORString&)>& label) {
  QOR3DBagRep* const lever = MakeLever();
  Canvas large(Width, Height), small(Small, Small);
  QOR3DViewpoint* const view = MakeView(*lever, 11.5f);
  large.Add(view, 0, 0, Width, Height);
  small.Add(MakeView(*lever, 7.5f), 0, 0, Small, Small);
  if (!large.GetSupport()) return nullptr;

  auto* const sheet = new QORPixelImage(Columns * Small, Height + Small + 2 * LabelHeight, RGB);
  for (int x = 0; const Look& look : Looks) {
    QORSupport& support = *large.GetSupport();
    // Modes are flags that add up, so those in force are switched off before the new ones are
    // switched on.
    support.SetViewMode(support.GetViewMode(), 0);
    support.SetViewMode(look.viewMode, 1);
    // The boxes go into the large view and not into the lever, which the small view shows too.
    if (look.hasBoxes) view->AddRep(MakeBoxes(*lever, support));
    // From the bottom up the sheet holds labels, appearances, labels and looks, so the looks start
    // at 100 + 36 = 136.
    const int y = Small + 2 * LabelHeight;
    Draw(large, Width, Height, *sheet, x, y);
    label(*sheet, x + 4, y - LabelHeight + 5, look.name);
    x += Width;
  }
  small.GetSupport()->SetViewMode(QORViewEdges, 0);
  for (int type = 0; type < Columns; ++type) {
    // The loop index is the appearance's type, so the names must keep that order.
    small.GetSupport()->GetLetter().ActivateAppearance({.type = VisAppearance::Type{type}});
    Draw(small, Small, Small, *sheet, type * Small, LabelHeight);
    label(*sheet, type * Small + 2, 5, Appearances[type]);
  }
  return sheet;
}
