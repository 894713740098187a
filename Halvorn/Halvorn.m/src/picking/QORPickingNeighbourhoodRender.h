#pragma once

#include <limits>
#include <optional>

#include "Math/QORMathPlane.h"
#include "System/QORHolder.h"
#include "picking/QORNearPicture.h"
#include "picking/QORPickingDistanceRender.h"

class QORClippedPolygon;

// Finds what passes near a pixel, for cursors that snap. Each hit holds its distance from there in pixels;
// sort them with QORPickClosest.
//
// Draw ends with a confirmation: of what depth sorts, those faces stay that are seen somewhere in the
// neighbourhood, the points in front of them, and lines when there is no such point. Points that only another
// point hides stay too, marked as hidden. A line is judged where it passes nearest, and where it lies in
// front; one that is in sight only elsewhere is missing.
class QOR_EXPORT QORPickingNeighbourhoodRender : public QORPickingDistanceRender {
  QORDeclareClass;

 public:
  QORPickingNeighbourhoodRender(const QORSupport& support, float x, float y, float radius,
                                QORPickPathList& hits);
  QORPickingNeighbourhoodRender(const QORPickingNeighbourhoodRender& source);

  // Only for a list that is empty: what the dialogs gave comes first.
  void Draw(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue) override;
  void DrawFurtive(list<QORViewpoint>&, int, float) override {}
  // With a neighbourhood of one pixel, and without confirmation.
  void DrawDialog(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue) override;
  using QORPickingDistanceRender::BeginDraw;
  void BeginDraw(QORViewpoint& viewpoint) override;

  using QORPickingDistanceRender::IsOutside3DViewport;
  int IsOutside3DViewport(const QOR3DBoundingSphere& sphere) override;
  // Two opposite corners of the window in the current frame.
  void Get2DPickingSquare(float* x1, float* x2, float* y1, float* y2) override;
  // Whether the clipped view of a drawing holds nothing of the window.
  virtual int IsCursorOutsideClippedViewport();
  int IsCursorOutsideClipped2DViewport() override { return IsCursorOutsideClippedViewport(); }
  using QORPickingDistanceRender::AddPickPath;
  void AddPickPath(int kind) override;
  using QORPickingDistanceRender::SetCurrentAttribute;
  void SetCurrentAttribute(const QORGraphicAttributeSet& attributes, int mode) override;
  void DrawQORViz3DEdge(QORViz3DEdge* edge) override;

 protected:
  using QORPickingDistanceRender::PickLine2D;
  using QORPickingDistanceRender::PickLine3D;
  using QORPickingDistanceRender::PickPoint2D;
  using QORPickingDistanceRender::PickPoint3D;
  using QORPickingDistanceRender::PickTriangle2D;
  using QORPickingDistanceRender::PickTriangle3D;
  int PickPoint3D(const float* point, float dimension, const float* normal, int id) override;
  int PickLine3D(const float* a, const float* b, float dimension, const float* normal, int id) override;
  int PickLine3D(const float* a, const float* b, float dimension, const float* normal, int id,
                 TessFlag flag) override;
  int PickTriangle3D(const float* a, const float* b, const float* c, const float* normal, int id) override;
  int PickPoint2D(const float* point, float dimension) override;
  int PickLine2D(const float* a, const float* b, float dimension) override;
  int PickTriangle2D(const float* a, const float* b, const float* c, int edgesFirst) override;
  bool FindElements(const QORBoxTree& boxes, std::vector<unsigned>& found) override;
  bool FindTriangles(const Mesh& mesh, std::vector<unsigned>& found) override;
  bool LookForFront(bool on) override;
  bool FindBeside(std::span<const QORPlaneCut::Segment> outline, QORMathPoint& place,
                  float& distance) const override;
  void ShowCap(const QORPickPath& cap, const QORMathVector& normal, double area,
               const FindInRow& findInRow) override;

 private:
  class Confirmation;

  bool IsInRange(double distance) const { return static_cast<float>(distance) <= _pickWindow.dx; }
  // These take points of the trap's frame, or of one that a matrix places in the root.
  QORMathPoint2D Project(const QORMathPoint& point) const { return Project(point, GetTrapFrame()); }
  QORMathPoint2D Project(const QORMathPoint& point, const QOR4x4Matrix* frame) const;
  const QOR4x4Matrix* GetTrapFrame() const { return GetTrap().flattening ? nullptr : GetTopMatrix(); }
  QORMathPoint FindPointAt(const QORMathPoint2D& pixel, const QORMathPoint& from, const QORMathPoint& to,
                           bool isEndless, const QOR4x4Matrix* frame) const;
  // Where the pixel shows the triangle with a corner and the ways to the others.
  std::optional<QORMathPoint> FindUnderPixel(const QORMathPoint& corner, const QORMathVector& toSecond,
                                             const QORMathVector& toThird) const;
  double FindKept(const QORClippedPolygon& polygon, QORMathPoint& nearest) const;
  int Store(const QORMathPoint& point, const float* normal, float dimension, int id, double distance,
            bool fromBehind = false);

  // Where the areas of an element are seen in the window, in pixels, and how deep they begin.
  struct Extent {
    static constexpr double Far = std::numeric_limits<double>::infinity();
    void Add(const QORMathPoint2D& pixel, double at);
    void AddAll(double from = -Far) { Add({-Far, -Far}, from), Add({Far, Far}, from); }
    bool IsKnown() const { return depth < Far; }

    QORMathPoint2D low{Far, Far}, high{-Far, -Far};
    double depth = Far;
  };
  QORMathPoint ToRoot(const QORMathPoint& point) const {
    const QOR4x4Matrix* const frame = GetTrapFrame();
    return frame ? *frame * point : point;
  }
  struct Candidate {
    QORHolder<QORPickPath> path;
    Extent extent;
    bool isFront;  // what of the same primitive as the one before lies in front of it
  };

  // From the frame of the root to the current one.
  QORMathPoint ToFrame(const QORMathPoint& point) const;
  void ConfirmPickPath(list<QORViewpoint>& viewpoints);
  // For the confirmation, which draws faces that were hit: what the window shows of them, until a face is
  // complete, or, with null, another one begins. True when the face has to be hit again to be known.
  void DrawAgain(QORPickPath& path);
  bool ShowPolygon(const QORClippedPolygon& polygon, const QORMathVector& normal);
  // The same for one more triangle of a face that has been hit; false when it has to be clipped.
  bool ShowWhole(const QORMathPoint& a, const QORMathPoint& b, const QORMathPoint& c);
  void ShowPolygon(std::span<const QORMathPoint2D> corners);
  void EndShow(const QORPickPath* face);

  QORNearSpace FindSpace() const;

  QORMathPoint _squareCorners[2];      // in the frame of the root
  QORNearSpace _space;                 // as well, of the viewpoint that is drawn
  Extent _extent;                      // of the element under test
  std::vector<Candidate> _candidates;  // for the confirmation
  bool _isConfirmed = false;           // what is found now
  bool _looksForFront = false;
  Confirmation* _confirmation = nullptr;  // while it draws faces
  std::optional<QORMathPlane> _cover;     // in the frame of the root; nothing wholly behind it counts
};
