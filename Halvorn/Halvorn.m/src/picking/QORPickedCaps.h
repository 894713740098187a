#pragma once

#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "filters/QORCuts.h"
#include "geometry/QORBoxTree.h"
#include "geometry/QORPlaneCut.h"
#include "picking/QORPickingRender.h"

class QORVisClippingFilter;

// Finds for a picking render the caps by which planes close the solids that they cut, and the outlines of
// cuts through faces that are seen edge-on. It gets all triangles of a solid, also those beside the window:
// only the whole outline of a cut tells where the cap lies.
class QORPickedCaps {
 public:
  explicit QORPickedCaps(QORPickingRender& render) : _render(render) {}

  // Another view begins.
  void Forget() { _shown.clear(), _isKnown = false; }
  // Other planes are in force, or another matrix.
  void ForgetPlanes() { _isKnown = _isHere = false; }
  void LeaveFrame() { _isHere = false; }
  // Whether the support or filters in force ask for caps or outlines.
  bool AreNeeded();
  bool ShowContours();

  // Whether the next triangles bound a solid.
  bool TakeTriangles();
  void Add(const float* a, const float* b, const float* c);
  void Add(const double* a, const double* b, const double* c);
  void Add(const QORPickingRender::Mesh& mesh);
  // The solid is complete.
  void Close();

  // What has to be looked at although it may lie beside the window: a ball in the current frame, or boxes in
  // a tree, whose numbers join those that were found.
  bool MayCut(const QORMathPoint& center, double radius);
  void FindCut(const QORBoxTree& boxes, std::vector<unsigned>& found);
  // Whether what lies in a ball in the frame of the root may have its cap under the pixel.
  bool MayShow(const QORMathPoint& center, double radius);

 private:
  using Line = QORPlaneCut::Line;
  using Segment = QORPlaneCut::Segment;
  // Kept is where heights aren't negative.
  struct Equation {
    double GetHeight(const QORMathPoint& point) const {
      return point.x * terms[0] + point.y * terms[1] + point.z * terms[2] + terms[3];
    }
    QORMathVector GetNormal() const { return QORMathVector(terms); }

    double terms[4];
  };
  // In the frame of the root.
  struct Plane {
    Equation equation;
    QORVisClippingFilter* filter;  // null for a plane of the support
    bool isCapped, showsContour;
    // Where the line of sight meets it, and from there the row of the picture to the right.
    bool isMet = false;
    double depth = 0;
    Line row{};
  };
  // Of a face that is seen edge-on.
  struct Contour {
    const Plane* plane;
    QORPickPath path;
    QORMathPoint place;
    double away;  // from the line of sight
    float distance;
  };
  struct Outline {
    std::vector<QORPlaneCut::Piece> pieces;
    bool isEntered = false;
  };
  struct Solid {
    const QORRep* rep;
    QORPickPath path;
    std::vector<Outline> outlines;  // one for each plane
    std::vector<Contour> contours;
  };
  // A cap under the pixel.
  struct Shown {
    double depth, area;
    float deep;
  };

  void FindPlanes();
  static void FindPlace(Plane& plane, const QORPickingRender::Ray& ray, const QORMathVector& toRight);
  void MoveHere();
  template <class Number>
  void AddTriangle(const Number* a, const Number* b, const Number* c);
  void AddContour(const Plane& plane, Segment segment, const QORMathVector& normal);
  Solid& Open(const QORMathVector& normal);
  void CloseCut(const Plane& plane, const QORPickPath& solid, const QORPlaneCut::Rings& outline);
  static bool HoldsPlace(const Plane& plane, const QORPlaneCut::Rings& outline);
  std::vector<Segment> FindRimInSight(const Plane& plane, const QORPlaneCut::Rings& outline) const;
  std::vector<Segment> FindInRow(const Plane& plane, const QORPlaneCut::Rings& outline, float row) const;
  // What all cuts leave, but for rounding.
  bool IsKept(const QORMathPoint& point) const;
  bool ClipSegment(Segment& segment, const Equation* own = nullptr) const;
  static void SetHit(QORPickPath& path, const QORMathPoint& place, float deep, float distance);
  float GetDeep(const QORMathPoint& place) const;
  float GetDeepOfShown(const Plane& plane, double area);

  QORPickingRender& _render;
  bool _isKnown = false;
  std::vector<Plane> _planes;
  std::vector<Equation> _limits;  // all planes that cut
  bool _isHere = false;
  std::vector<QORPlaneCut> _here;  // the planes in the current frame
  std::optional<Solid> _solid;
  QORCuts _regions;  // all other kinds of cuts around it
  std::vector<Shown> _shown;
};
