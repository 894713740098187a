/*
 * Compares on one sheet what six picking renders select in the same assembly of bolts. A Panel
 * makes its own viewpoint, picks in it with a rectangle or a lasso, recolours what was hit and
 * lays a 2D sheet with the outline and the title over it. The picking happens while the panels are
 * made, and the canvas is saved once at the end. Panels use the support of the canvas without a
 * test, so DrawSelections makes them only when there is one.
 */
#include "Selections.h"

#include <cmath>

#include "Canvas.h"
#include "Solid.h"
#include "geometry/QOR2DBoundingBox.h"
#include "geometry/QOR4x4Matrix.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingInsidePolygonRender.h"
#include "picking/QORPickingNoInsideRender.h"
#include "picking/QORPickingOutsideRender.h"
#include "picking/QORPickingSubEltsNoOutsideRender.h"
#include "reps/QOR3DBagRep.h"
#include "support/QORSupport.h"
#include "twod/QOR2DAnnotationTextGP.h"
#include "twod/QOR2DCustomRep.h"
#include "twod/QOR2DLineGP.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

constexpr uint32_t Steel = 0x9CB0C8FF, Selected = 0xF08020FF, Ink = 0x203050FF;
constexpr int Width = 400, Height = 300, Columns = 3, Rows = 2;

// Bolts in rows.
QOR3DBagRep* MakeAssembly() {
  constexpr int Across = 8, Along = 6;
  QOR3DBagRep* const root = QOR3DBagRep::CreateRep();
  for (int i = 0; i < Across * Along; ++i) {
    Solid bolt;
    // A shank of radius 0.35 up to height 1, then a head of radius 0.7 up to 1.5.
    bolt.AddRevolved({{{0, 0}, {0.35f, 0}},
                      {{0.35f, 0}, {0.35f, 1}},
                      {{0.35f, 1}, {0.7f, 1}},
                      {{0.7f, 1}, {0.7f, 1.5f}},
                      {{0.7f, 1.5f}, {0, 1.5f}}});
    QOR3DBagRep* const place = QOR3DBagRep::CreateRep();
    // Centres the rows about the origin: bolt 0 stands at (-7, -5) and bolt 47 at (7, 5). The
    // division in whole numbers gives the row.
    place->SetMatrix(
        QOR4x4Matrix(QORMathVectorf(2.f * (i % Across) - Across + 1, 2.f * (i / Across) - Along + 1, 0)));
    place->AddChild(*bolt.CreateRep(Steel));
    root->AddChild(*place);
  }
  return root;
}

// Builds new bolts at each call, so that colours changed in one panel do not show in the others.
QOR3DViewpoint* MakeView() {
  QOR3DViewpoint* const viewpoint = LookAt({0, 0, 0.5f}, {6, -26, 20}, 11, 10, 100, 33);
  viewpoint->AddRep(MakeAssembly());
  return viewpoint;
}

// A part of the canvas with the assembly, counted from the upper left corner.
class Panel {
 public:
  // Panel 4 is in column 1 of row 1, so its upper left corner is at (400, 300).
  Panel(Canvas& canvas, int number, const char* title)
      : _canvas(canvas), _x(number % Columns * Width), _y(number / Columns * Height), _title(title) {
    _canvas.Add(_view, _x, GetBottom(), Width, Height);
  }

  // The modes go on to the constructor of the render, after the hits; most renders here take none.
  template <class Render, class... Mode>
  void SelectByRectangle(Mode... mode) {
    // Centre and half sizes in pixels of the panel, y downwards: the rectangle covers 120 to 300
    // by 90 to 210.
    constexpr float X = 210, Y = 150, HalfWidth = 90, HalfHeight = 60;
    Select<Render>(X, Y, HalfWidth, HalfHeight, mode...);
    Outline({X - HalfWidth, Y - HalfHeight, X + HalfWidth, Y - HalfHeight, X + HalfWidth, Y + HalfHeight,
             X - HalfWidth, Y + HalfHeight});
  }
  void SelectByLasso() {
    std::vector<float> lasso, placed;
    for (int i = 0; i < 60; ++i) {
      // The radius swings between 0.65 and 1.35 three times round, which gives three lobes. Point
      // 5, at 30 degrees, lies at about (345, 207).
      const double angle = 2 * M_PI * i / 60, radius = 1 + 0.35 * std::sin(3 * angle);
      lasso.push_back(static_cast<float>(205 + 120 * radius * std::cos(angle)));
      lasso.push_back(static_cast<float>(150 + 85 * radius * std::sin(angle)));
    }
    // Picking counts on the whole canvas and Outline within the panel, hence two copies. Even
    // entries are x, odd ones y.
    for (size_t i = 0; i < lasso.size(); ++i)
      placed.push_back(lasso[i] + static_cast<float>(i % 2 ? _y : _x));
    QORPickPathList hits;
    // The rectangle spans the whole panel, so that the polygon alone limits the pick.
    QORPickingInsidePolygonRender render(*_canvas.GetSupport(), GetX(Width / 2), GetY(Height / 2), Width / 2,
                                         Height / 2, placed.data(), static_cast<int>(placed.size() / 2),
                                         hits);
    Highlight(render, hits);
    Outline(lasso);
  }

 private:
  float GetX(float x) const { return x + static_cast<float>(_x); }
  float GetY(float y) const { return y + static_cast<float>(_y); }
  // The canvas places viewpoints from below while _y counts from above: the upper row gives 600 -
  // 0 - 300 = 300.
  int GetBottom() const { return Rows * Height - _y - Height; }

  template <class Render, class... Mode>
  void Select(float x, float y, float halfWidth, float halfHeight, Mode... mode) {
    QORPickPathList hits;
    Render render(*_canvas.GetSupport(), GetX(x), GetY(y), halfWidth, halfHeight, hits, mode...);
    Highlight(render, hits);
  }

  // The sub-elements that were picked, or all of the rep.
  void Highlight(QORPickingRender& render, QORPickPathList& hits) {
    // Just this panel's viewpoint is drawn for the pick, although the canvas holds others.
    list<QORViewpoint> one;
    one.AppendItem(_view);
    render.Draw(one, 0, 0);
    for (QORPickPath* const hit : hits.GetPickPathList()) {
      hit->InitToLeafRep();
      // The cast relies on the leaves of the assembly being the custom reps that Solid makes.
      auto* const rep = static_cast<QOR3DCustomRep*>(hit->NextElement());
      const int picked = hit->GetCurrentSubElement();
      QORGraphicAttributeSet look;
      for (int i = 0; rep->GetGP(i); ++i) {
        // With 2 picked, only primitive 2 passes; a negative number means the whole rep, and all
        // of them pass.
        if ((picked >= 0 && picked != i) || FAILED(rep->GetAttribut(i, look))) continue;
        // Edges keep their colour, so the shape stays readable.
        if (look.GetType() == QORTypeEdge) continue;
        // Takes Selected apart into 240, 128 and 32.
        look.SetColorRGBA(Selected >> 24, Selected >> 16 & 0xFF, Selected >> 8 & 0xFF, 255);
        rep->SetAttribut(i, look);
      }
    }
  }

  // Works on its own copy, since it turns y round for the sheet, which counts upwards: 90 becomes
  // 210.
  void Outline(std::vector<float> points) {
    for (size_t i = 1; i < points.size(); i += 2) points[i] = Height - points[i];
    QORGraphicAttributeSet look = QORGraphicAttributeSet::FromRGBA(Ink, QORTypeOverlay);
    look.SetThickness(2);
    QOR2DCustomRep* const rep = QOR2DCustomRep::CreateRep();
    points.insert(points.end(), points.begin(), points.begin() + 2);
    rep->AddGP(new QOR2DLineGP(points.data(), static_cast<int>(points.size() / 2), 1, 1), look);
    rep->AddGP(new QOR2DAnnotationTextGP(QORMathPoint2Df(12, 12), _title, BOTTOMLEFT, 0, 0), look);
    auto* const sheet = new QOR2DViewpoint;
    sheet->AddRep(rep);
    const QORSupport& support = *_canvas.GetSupport();
    sheet->ReframeOn(QOR2DBoundingBox(0, Width, 0, Height), Columns * Width, Rows * Height,
                     support.GetMMInSupportUnit(), support.GetRatioWH());
    _canvas.Add(sheet, _x, GetBottom(), Width, Height);
  }

  Canvas& _canvas;
  const int _x, _y;
  const char* const _title;
  // The canvas gets this pointer and the panel never deletes it, so a panel may end before the
  // picture is saved.
  QOR3DViewpoint* const _view = MakeView();
};

}  // namespace

bool DrawSelections(const std::string& folder) {
  Canvas canvas(Columns * Width, Rows * Height);
  if (canvas.GetSupport()) {
    Panel(canvas, 0, "Inside").SelectByRectangle<QORPickingInsideRender>();
    Panel(canvas, 1, "Not outside").SelectByRectangle<QORPickingNoOutsideRender>();
    Panel(canvas, 2, "Inside a lasso").SelectByLasso();
    Panel(canvas, 3, "Outside").SelectByRectangle<QORPickingOutsideRender>();
    Panel(canvas, 4, "Not inside").SelectByRectangle<QORPickingNoInsideRender>();
    Panel(canvas, 5, "Faces in sight")
        .SelectByRectangle<QORPickingSubEltsNoOutsideRender>(QORSubEltsNoOutsideVisible);
  }
  return canvas.Save(folder + "/selections.png");
}
