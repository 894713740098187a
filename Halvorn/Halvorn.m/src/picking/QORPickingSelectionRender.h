#pragma once

#include "geometry/QORBoxTree.h"
#include "graph/QORSupportTypes.h"
#include "picking/QORPickingRender.h"

class QOR3DBagRep;
class QOR3DCustomRep;
class QORBoundingElement;

// Base of the renders that select reps by where the whole of them lies. The tests of the primitives hit
// nothing here: they only note on which sides of the window's border something is shown. At the end of its
// visit the verdict of the derived class tells from that whether the rep joins the list, once, with the
// middle of its bounds as the hit. Bags are never selected, only the leaves in them. What a leaf draws by
// reps of its own, as lattices do in each cell, is part of it.
//
// A face in space is judged by its vertices alone: one that covers the window with all of them outside counts
// as outside. So do cylinders, pipes, texts and pictures in space.
class QOR_EXPORT QORPickingSelectionRender : public QORPickingRender {
 public:
  // Where something lies.
  enum Place : unsigned { Inside = 1, Outside = 2, Clipped = 4 };

  // For a rep with a picking algorithm of its own.
  void SetRepPlaces(unsigned places) { _places = places; }

  using QORPickingRender::BeginDraw;
  void BeginDraw(QORViewpoint& viewpoint) override;
  using QORPickingRender::DrawRepresentation;
  int DrawRepresentation(QORRep& rep, int mode, void*& data) override;
  int EndDrawRepresentation(QORRep& rep, void*& data) override;

  using QORPickingRender::IsDrawable;
  int IsDrawable(const QORGraphicAttributeSet& attributes, const QORRep& rep,
                 QORGraphicMaterial* material) override;
  int IsDrawable(const QORGraphicAttributeSet& attributes, const QOR3DBoundingSphere& sphere,
                 const QORRep& rep, QORGraphicMaterial* material) override;
  int IsDrawable(const QORGraphicAttributeSet& attributes, const QOR2DBoundingBox& box,
                 const QORRep& rep) override;
  int IsDrawable(const QORGraphicAttributeSet& attributes, const float* center, float radius,
                 int subElement) override;
  int IsDrawable(const QORGraphicAttributeSet& attributes, const QOR2DBoundingBox& box,
                 int subElement) override;
  // Nothing is too small to be selected, and every leaf is asked for its own bounds.
  int IsToSmall(const QOR2DBoundingBox&) override { return 0; }
  bool FindElements(const QORBoxTree&, std::vector<unsigned>&) override { return false; }
  int IsToSmall(const QOR3DBoundingSphere& sphere) override { return IsBehindSeeThruPlane(sphere); }
  int IsInside(const QOR2DBoundingBox&) override { return 0; }
  int IsInside(const QOR3DBoundingSphere&) override { return 0; }
  // Deals with most reps on its way: those that say by their bounds where they lie.
  int FindNextInReach(const list<QORRep>& reps, int first) override;
  // What is shown matters here, wherever the middle of the window lies.
  int IsCursorOutsideClipped2DViewport() override { return 0; }
  using QORPickingRender::IsOutsideScissorPolygon;
  // Whether a scissor lies beyond one side of the window, and so shows nothing in it.
  int IsOutsideScissorPolygon() override;

  // By their boxes.
  void DrawPointCloud(QOR3DPointCloudRep& cloud, const QORMathBox& box) override;
  void DrawBlockCloud(QOR3DBlockCloudRep& cloud, const QORMathBox& box) override;
  void Draw2DGeometricText(QOR2DGeometricTextGP& gp) override;
  void ImmediateDraw2DMarker(const float* points, int count, QORSymbolType symbol) override;

 protected:
  struct Verdict {
    unsigned wanted;           // a selected rep has parts in this place
    unsigned vetoing = 0;      // and none in these
    bool trustsBounds = true;  // selects a leaf also when only its bounds are known to lie there
    bool mayIgnoreNoPickFlag = false;
  };

  QORPickingSelectionRender(const QORSupport& support, float x, float y, float dx, float dy,
                            QORPickPathList& hits, const Verdict& verdict);

  bool IsSelected() const { return _places & _verdict.wanted && !(_places & _verdict.vetoing); }
  // Not where the view leaves out some kind of element: then a rep may have nothing that is shown.
  bool TrustsBounds() const {
    constexpr int LeftOut = QORViewWithoutWires | QORViewWithoutAxes | QORViewWithoutPoints;
    return _verdict.trustsBounds && (_viewMode & (QORViewFaces | LeftOut)) == QORViewFaces;
  }
  // No further part of the rep can change the answer.
  bool IsDecided() const { return _places & (_verdict.vetoing ? _verdict.vetoing : _verdict.wanted); }
  void Note(unsigned places) { _places |= places; }
  bool IsRefused(const QORGraphicAttributeSet& attributes) const;
  virtual void Record(QORRep& rep);

  // What lies on the border of the window is inside, whichever side rounding has put it.
  PickWindow GetWindowWithBorder() const;
  // Where these lie, as Places: on a sheet points are pixels, in space they lie in the frame of the trap.
  virtual unsigned PlacePoint(const QORMathPoint& point) const;
  virtual unsigned PlaceSegment(const QORMathPoint& a, const QORMathPoint& b) const;
  virtual unsigned PlaceTriangle(const QORMathPoint& a, const QORMathPoint& b, const QORMathPoint& c) const;
  // Where something within these bounds may lie.
  virtual unsigned PlaceSphere(const QOR3DBoundingSphere& sphere);
  virtual unsigned PlaceBox(const QOR2DBoundingBox& box);
  // Where the points in a box lie, all of which is in the window; on both sides when that isn't known.
  virtual unsigned PlaceBoxInWindow(const QORBoxTree::Box&) const { return Inside; }
  // From a point of the element, of two numbers or three.
  QORMathPoint Locate(const float* point, int dimension) const;

  bool LooksBeyondWindow() const override { return _leaf || _verdict.wanted == Outside; }
  bool JudgesWholeElements() const override { return true; }
  bool FindTriangles(const Mesh& mesh, std::vector<unsigned>& found) override;
  // What can't be picked is left out; where the whole rep has to agree, it has a part inside.
  bool IsPickable(const QORGraphicAttributeSet& attributes) override;

  using QORPickingRender::PickLine2D;
  using QORPickingRender::PickLine3D;
  using QORPickingRender::PickPoint2D;
  using QORPickingRender::PickPoint3D;
  using QORPickingRender::PickTriangle2D;
  using QORPickingRender::PickTriangle3D;
  int PickPoint3D(const float* point, float, const float*, const float*, int) override;
  int PickLine3D(const float* a, const float* b, float, const float*, int) override;
  int PickTriangle3D(const float* a, const float* b, const float* c, const float*, int) override;
  int PickPoint2D(const float* point, float) override;
  int PickLine2D(const float* a, const float* b, float) override;
  int PickTriangle2D(const float* a, const float* b, const float* c, int) override;

  Verdict _verdict;
  unsigned _places = 0;  // of the parts that have been tested

 private:
  int Visit(const QORGraphicAttributeSet& attributes, const QORRep& rep, const QORBoundingElement& bounds,
            unsigned places);
  unsigned PlaceCut(unsigned places);
  bool SelectsPlainReps() const;
  bool SelectPlain(QORRep& rep, unsigned places);
  void SelectPlainIn(QOR3DBagRep& bag, unsigned places);
  bool ShowsFace(const QOR3DCustomRep& part);
  const QOR3DViewport& GetWindow() const;
  bool IsShown(const QORMathPoint& a, const QORMathPoint& b) const;

  QOR3DViewport _pixelWindow;
  const QORRep* _leaf = nullptr;  // under visit
  bool _isLeafInside = false;     // by its bounds, whatever elements it has
};
