#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "System/QORHolder.h"
#include "filters/QORCuts.h"
#include "filters/VisClipPlaneDesc.h"
#include "geometry/QOR3DViewport.h"
#include "geometry/QORPlaneCut.h"
#include "graph/QORVizElementType.h"
#include "picking/QORPickPath.h"
#include "render/QORCutReceiver.h"

class QOR3DBagRep;
class QOR3DBlockCloudRep;
class QOR3DCustomRep;
class QOR3DPointCloudRep;
class QOR3DRep;
class QORBoxTree;
class QORMathBox;
class QORPickedCaps;
class QORPickPathList;
class QORVisClippingFilter;
class QORVizFaceTree;
class QORWindowReach;
struct QORViz3DFaceView;

// What a picking render copies when it is copied, beside the state of its base.
struct QORPickingRenderState {
  struct PickWindow {
    float x, dx, y, dy;  // the middle and half the size in pixels, y from the upper edge
  };
  PickWindow _pickWindow;
  PickWindow _savedPickWindow{};

  int _ignoreNoPickFlag = 0;
  int _noPickDepth = 0;
  bool _hasFaintParts = false;  // the background or the rest, which frames show without lines
  int _faintDepth = 0;          // above 0 in such a part
  int _linesBeforeFaint = 0;    // the view mode's bits that leave lines out
  bool _isBesideView = false;   // the viewpoint has a part of the picture that the window doesn't reach
  int _pickingEnabled = 1;      // 0 beside the view and while the depth is above 0: nothing is recorded
  int _skipDepth = 0;           // reps entered since one that is too small: only markers are tested
  int _stopAfterFirstPick = 0;
  int _subSubElementsMode = 0;
  int _useWindowSizeForFaces = 0;
  bool _pickOOCPointCloud = true;
  bool _traversesDrawPath = false;

  // By the current attributes: sorted by depth (volumes), drawn over everything (default), on a sheet (2D).
  QORVizElementType _depthTestKind = QORVizVolumes;
  int _elementState = 0;
  bool _isUncut = false;       // by an annotation
  bool _isAmongEdges = false;  // drawn with them, and so with depth, whatever the attributes say
  int _topPriorityDepth = 0;
  bool _widensForHandles = false;
  float _widening = 0;  // of the window, in model units
  // The index set under visit, among those of its kind, and the draw types of the kind.
  int _visPrimitiveItem = -1;
  unsigned _visPrimitiveKind = 0;

  // A polygon in pixels, two numbers a point. A scissor shows what its polygons wind around, or all when it
  // has none; nested scissors narrow one another.
  using Polygon = std::vector<double>;
  std::vector<std::vector<Polygon>> _scissorPolygon;
};

// Finds what lies under a pixel, or under a small window around it:
//   QORPickPathList hits;
//   QORPickingRender pick(support, x, y, 2, 2, hits);
//   pick.Draw(support.GetListOfViewpoint(), 0, 0);
//   hits.SortGraphicAttributeSet(QORPickNearest);
// The window is the only tolerance: it has to reach the point of a marker and the middle of a wide line. Half
// sizes of 7 pixels find the largest symbols wherever they are seen. Faces are hit in its middle only, unless
// UsePickingWindowSizeForFaces is on; what is thinner than a pixel is found by QORPickingNeighbourhoodRender.
// Of a face that is hit, corners and edges of its triangles that lie in the window come first: half sizes of
// 0 tell the very point under the pixel.
//
// In a 2D viewpoint areas are hit anywhere in the window, and those under its middle come first. That middle
// is the point of all hits there; QORPickingNeighbourhoodRender tells the nearest one of a line or an area.
//
// The walk passes over whatever lies outside the window. Primitives are taken apart into the tests
// PickPoint…, PickLine… and PickTriangle…, which derived renders replace; a test that hits stores the hit in
// the current path, and AddPickPath puts that into the list. All points are those of the frame of the
// element. A matrix that flattens has no way back into that frame: below it the tests take their points to
// the root, and the path holds the hit there, with a matrix to match.
//
// What derived renders override stands together: what they are, their tests, and their window. Behind it
// stands what they call, and then how this class takes what reps and primitives tell any render.
class QOR_EXPORT QORPickingRender : public QORCutReceiver<QORPickingRender, QORRepRender>,
                                    protected QORPickingRenderState {
  QORDeclareClass;

 public:
  // The middle of the window and half its size, in pixels from the upper left corner.
  QORPickingRender(const QORSupport& support, float x, float y, float dx, float dy, QORPickPathList& hits);
  QORPickingRender(const QORPickingRender& source);
  QORPickingRender& operator=(const QORPickingRender&) = delete;
  ~QORPickingRender() override;
  // The arguments of the constructor.
  void GetPickCoordinates(float* x, float* y, float* dx, float* dy) const;

  // Options.
  // Also finds what isn't pickable.
  void SetIgnoreNoPickFlag(int on) { _ignoreNoPickFlag = on; }
  int GetIgnoreNoPickFlag() const { return _ignoreNoPickFlag; }
  // One triangle of a face suffices.
  void StopAfterFirstPick(int on) { _stopAfterFirstPick = on; }
  // A hit for each element of these kinds within a primitive, not only for the nearest one.
  enum SubSubElements { Points = 1, Segments = 2, Triangles = 4 };
  void SetSubSubElementsMode(int mode) { _subSubElementsMode = mode; }
  // Faces are also looked for at the corners of the window.
  void UsePickingWindowSizeForFaces(int on) { _useWindowSizeForFaces = on; }
  void SetPickOOCPointCloud(bool on) { _pickOOCPointCloud = on; }
  bool IsTraverseDrawPath() const override { return _traversesDrawPath; }
  void SetTraverseDrawPath(bool on) { _traversesDrawPath = on; }

 protected:
  // To override: what kind of render it is.
  // True in renders that want reps outside the window too: bags then pass over none of their children.
  virtual bool LooksBeyondWindow() const { return false; }
  // True in renders that test all elements of a primitive before they put the current path into the list.
  // Others stop at the first point, segment or area that is hit.
  virtual bool TestsAllElements() const { return false; }
  // True in renders that want two hits of a line or marker: after the best one, of the same elements, the one
  // in front. That is looked for while this is on.
  virtual bool LookForFront(bool) { return false; }
  // True in renders that look at _vertexNormals.
  virtual bool WantsNormals() const { return false; }
  // True in renders that judge elements as wholes, also where they lie outside the window.
  virtual bool JudgesWholeElements() const { return false; }
  bool StopsAfterFirstPick() const;
  virtual bool IsPickable(const QORGraphicAttributeSet& attributes);
  // Where an outline is hit that doesn't surround the middle of the window, and how far from there. False in
  // renders that look at that only. The outline is what can be seen in the window, in the frame of the root.
  virtual bool FindBeside(std::span<const QORPlaneCut::Segment> outline, QORMathPoint& place,
                          float& distance) const;
  // For renders that want all of a cap that was hit: what a row of the picture shows of it. The row, the
  // stretches and the normal lie in the frame of the root.
  using FindInRow = std::function<std::vector<QORPlaneCut::Segment>(float row)>;
  virtual void ShowCap(const QORPickPath&, const QORMathVector&, double, const FindInRow&) {}

  // To override: the tests. They answer 1 for a hit, even when a nearer one is known. The dimension is that
  // of the hit to store, the id the number of the element within its primitive; normals and tangents may be
  // null. Those that take doubles hand floats on.
  virtual int PickPoint3D(const float* point, float dimension, const float* normal, const float* tangent,
                          int id);
  virtual int PickPoint3D(const float* point, float dimension, const float* normal, int id);
  virtual int PickPoint3D(const double* point, float dimension, const float* normal, int id);
  virtual int PickLine3D(const float* a, const float* b, float dimension, const float* normal, int id);
  virtual int PickLine3D(const double* a, const double* b, float dimension, const float* normal, int id);
  virtual int PickTriangle3D(const float* a, const float* b, const float* c, const float* normal, int id);
  virtual int PickTriangle3D(const double* a, const double* b, const double* c, const float* normal, int id);
  virtual int PickPoint2D(const float* point, float dimension);
  virtual int PickPoint2D(const double* point, float dimension);
  virtual int PickLine2D(const float* a, const float* b, float dimension);
  virtual int PickLine2D(const double* a, const double* b, float dimension);
  // With edgesFirst = 1 a triangle is also hit where only its edges lie in the window.
  virtual int PickTriangle2D(const float* a, const float* b, const float* c, int edgesFirst);
  virtual int PickTriangle2D(const double* a, const double* b, const double* c, int edgesFirst);
  // The points of an indexed line come by number, null where there is none. Here the first hit ends the line.
  virtual void PickIndexedLine(int count, int kind, const std::function<const float*(int)>& getPoint);
  // The path stays where it is and becomes ready for another hit.
  virtual void ForgetHit(QORPickPath& path) const { path.ForgetHit(); }

  // To override: where they look.
  // What derived renders add to the trap moves into the frame of the element here, after the base.
  virtual void MoveTrap() const;
  // The same as FindElements for the triangles in a tree, which are hit in the middle of the window only.
  struct Mesh;
  virtual bool FindTriangles(const Mesh& mesh, std::vector<unsigned>& found);

 public:
  // Of boxes in the current frame, appends those whose content may be hit, in rising order; false when all
  // may.
  virtual bool FindElements(const QORBoxTree& boxes, std::vector<unsigned>& found);
  // Adds those that are cut where that may be closed by a cap. They are looked at wherever they lie.
  void FindCutElements(const QORBoxTree& boxes, std::vector<unsigned>& found);
  // While on, what is visited stands for the rep before it, and comes into no path.
  void SetPathsEndHere(bool on) { _pathsEndHere = on; }
  // Skins are faces of a solid that one can look into.
  void SetSkinsBoundSolid(bool on) { _skinsBoundSolid = on; }
  // Whether only the nearest hit matters.
  bool IsClick() const { return !LooksBeyondWindow() && !JudgesWholeElements() && !TestsAllElements(); }
  int FindNextInReach(const list<QORRep>& reps, int first) override;
  virtual QORMathPoint GetPickingOrigin();
  virtual float GetPickingRadius();
  virtual QORMathDirectionf GetPickingDirection();
  // The window on a sheet.
  virtual void Get2DPickingSquare(float* xmin, float* xmax, float* ymin, float* ymax);
  virtual int IsOutside3DViewport(const QOR3DBoundingSphere& sphere);
  virtual int IsCursorOutsideClipped2DViewport();
  virtual int IsOutsideScissorPolygon();
  virtual void DrawBlockCloud(QOR3DBlockCloudRep& cloud, const QORMathBox& box);
  virtual void DrawPointCloud(QOR3DPointCloudRep& cloud, const QORMathBox& box);
  // Puts the current path into the list. The kind matters for what is drawn over everything: 1 a point, 2 a
  // line, 0 anything else.
  virtual void AddPickPath(int kind);
  virtual void AddPickPath();

  // To call, by those who test in a way of their own. Stores a hit in the current path unless that holds a
  // nearer one; answers whether it did. The tangent may be left to the normal.
  virtual int SetPickPath(const QORMathPointf& point, const QORMathDirectionf& normal,
                          const QORMathDirectionf& tangent, float depth, float dimension, int id);
  virtual int SetPickPath(const QORMathPointf& point, const QORMathDirectionf& normal, float depth,
                          float dimension, int id);
  virtual int SetPickPath(const QORMathPointf& point, float dimension);
  virtual int SetPickPath(const QORMathPoint& point, const QORMathDirectionf& normal,
                          const QORMathDirectionf& tangent, float depth, float dimension, int id);
  virtual int SetPickPath(const QORMathPoint& point, const QORMathDirectionf& normal, float depth,
                          float dimension, int id);
  virtual int SetPickPath(const QORMathPoint& point, float dimension);
  // The path to what is under visit, for those who don't go through the reps.
  void SetCurrentPath(const list<int>& subElements);
  void SetCurrentPath(int subElement);
  void SetCurrentPath(const QORRep* rep);
  void SetCurrentPathMatrix(const QOR4x4Matrix& matrix);
  // Where something lies: in the window, in the box that the support shows, on the part of a sheet that is
  // shown, in the scissor polygon.
  virtual int IsInside3DViewport(const float* center, const float& radius);
  virtual int IsInside3DViewport(const QOR3DBoundingSphere& sphere);
  virtual int IsOutside3DViewport(const float* center, const float& radius);
  virtual int IsInside2DViewport(const float* point);
  virtual int IsInside2DViewport(const QOR2DBoundingBox& box, float ratio);
  virtual int IsOutside2DViewport(float x, float y);
  virtual int IsOutside2DViewport(const QORMathPoint2Df& point);
  virtual int IsOutside2DViewport(const QOR2DBoundingBox& box);
  virtual int IsOutsideClipped2DViewport(const float* point);
  virtual int IsInsideClipped2DViewport(const QOR2DBoundingBox& box);
  virtual int IsInsideScissorPolygon(const QOR2DBoundingBox& box);
  virtual int IsOutsideScissorPolygon(const QORMathPointf& point);
  // The frame around the views of a drawing.
  static bool IsDraftingFrameRep(const QORRep& rep);
  // While on, filters that spare what is uncut don't cut.
  void SetUncutMode(bool on);
  bool IsUncut() const { return _isUncut; }
  // As DrawScissor for a rectangle in pixels, from the upper left corner of the picture.
  void BeginPixelScissor(float left, float top, float width, float height);

 protected:
  // The faces that come.
  bool IsOfSolid() const { return _currentAttribute.GetType() == QORTypeVolume; }
  // Turns the normal of a hit on the segment from a to b into the plane of the line, which it gets from the
  // points before and behind; both may be null.
  void SetPickPathLineNormal(const float* a, const float* b, const float* before, const float* after);
  void SetPickPathLineNormal(const double* a, const double* b, const double* before, const double* after);
  // Shortens the segment to what the clipping planes keep of it; false when that is nothing.
  bool ApplyClippingPlanesToVectors(QORMathPointf& a, QORMathPointf& b) const;
  // Whether filters, the support and scissors leave some of the segment, which lies in the frame of the trap.
  bool IsSegment3DNotClipped(QORMathPoint a, QORMathPoint b) const;
  // In pixels, from its points on a sheet.
  Polygon ProjectScissor(std::span<const float> points) const;
  bool IsPixelOutsideScissorPolygon(const QORMathPoint2Df& pixel) const;
  // Whether scissors and the clipped view of a drawing show the pixel, or one on the way to another.
  bool IsPixelShown(const QORMathPoint2Df& pixel) const;
  bool IsPixelShownBetween(const QORMathPoint2Df& from, const QORMathPoint2Df& to) const;

  // The window and the ray through its middle in the frame of the element.
  struct Trap {
    QOR3DViewport window;  // this and the clipping have no planes for a sheet
    QORCuts clipping;
    QORMathPoint _pickOrigin, _pickFarPoint;  // at the depths 0 and 1, whatever is clipped
    QORMathVector _pickRay;
    QORMathPoint cornerOrigins[4];
    QORMathVector cornerRays[4];
    // A matrix without an inverse, from the element to the root. The trap has then stayed at the root.
    std::optional<QOR4x4Matrix> flattening;

    QORMathPoint Place(const QORMathPoint& point) const { return flattening ? *flattening * point : point; }
    // The point itself, or else `room` with the point in the frame of the trap.
    const float* Place(const float* point, QORMathPointf& room) const {
      if (!flattening || !point) return point;
      room = *flattening * QORMathPointf(point);
      return &room.x;
    }
  };
  const Trap& GetTrap() const {
    if (!_trapIsHere) MoveTrap();
    return _trap;
  }
  // Of the trap only the ray and the flattening, which cost less to move.
  const Trap& GetRay() const {
    if (!_rayIsHere) MoveRay();
    return _trap;
  }
  // Whether the trap has a flattening; it isn't moved for the answer.
  bool IsFlattened() const;
  // The path being filled, with the current matrix.
  QORPickPath& GetCurrentPath() const {
    GetRay();
    return *_current_path;
  }
  bool IsOnSheet() const { return GetUnmovedViewport() && !GetUnmovedViewport()->Is3D(); }
  void RecordLine() { AddPickPath(_depthTestKind == QORVizDefaultElements ? 2 : 0); }

  // In the frame of the root, from begin to end.
  struct Ray {
    QORMathPoint begin, end;
  };
  Ray ComputeRay(QORViewpoint& viewpoint, float x, float y) const;
  QORMathVector2Df GetPictureSize() const;
  // What of a line is seen nearest to the pixel.
  struct Nearest {
    double distance;
    double position;  // on the screen, from 0 at the first end to 1 at the second
    QORMathPoint2D pixel;
  };
  QORMathPoint2D GetPixel() const { return {_pickWindow.x, _pickWindow.y}; }
  static Nearest FindNearest(const QORMathPoint2D& pixel, const QORMathPoint2D& from,
                             const QORMathPoint2D& to, double first = 0, double last = 1);
  // These take points of the element.
  QORMathPoint2Df ToPixel(const QORMathPointf& point) const;
  QORMathPoint2Df ToSheet(float x, float y) const;
  // These work in the frame of the trap.
  QORMathPoint2Df PlacedToPixel(const QORMathPointf& point) const;
  // The depth runs from 0 to 1 along the ray; false outside.
  bool GetDepth(const QORMathPoint& point, float& depth) const;
  bool IsEdgeOn(const QORMathVector& plane);
  // Where a ray meets the plane of a triangle, when that is within the triangle: at a + ab u + ac v.
  struct Crossing {
    double depth, u, v;
  };
  static std::optional<Crossing> Intersect(const QORMathPoint& origin, const QORMathVector& ray,
                                           const QORMathPoint& a, const QORMathVector& ab,
                                           const QORMathVector& ac) {
    const QORMathVector normal = ac ^ ab, toOrigin = origin - a;
    const double determinant = normal * ray;
    if (determinant == 0) return {};
    const QORMathVector q = toOrigin ^ ray;
    const double u = q * ac / determinant, v = -(q * ab) / determinant;
    constexpr double Overlap = 1e-9;  // so that rounding leaves no gap between neighbours
    if (!(u >= -Overlap && v >= -Overlap && u + v <= 1 + Overlap)) return {};
    return Crossing{-(toOrigin * normal) / determinant, u, v};
  }
  void GetPixelAxes(const QORMathPoint& position, QORMathVector& right, QORMathVector& up) const;
  struct Mesh {
    const QORViz3DFaceView& view;
    const float* vertices;
    size_t count;                          // of floats, at least one vertex
    const float* normals;                  // may be null
    const QORVizFaceTree* tree = nullptr;  // as well
  };
  void PickFace(const Mesh& mesh);
  // Of the triangles in a tree, those that the ray meets, once it has been moved here.
  void FindMet(const Mesh& mesh, std::vector<unsigned>& found) const;
  int Accept(const QORGraphicAttributeSet& attributes, const QORRep& rep);
  bool IsOutsideSupportPlanes(const QOR3DBoundingSphere& sphere) const;
  bool IsInsideSupportPlanes(const QOR3DBoundingSphere& sphere) const;
  // Whether nothing is in force that plain reps would have to be asked for, but for cuts.
  bool TakesPlainReps() const;
  // Whether something may cut away a part of what lies in space. The trap isn't moved for the answer.
  bool MayCut() const {
    return !_scissorPolygon.empty() || !_supportClipping.IsEmpty() || !_filterClipping.IsEmpty();
  }
  // In place of BeginDraw and EndDraw, around visits of what lies on top of the viewpoint.
  void BeginDrawOnTop(QORViewpoint& viewpoint);
  void EndDrawOnTop();

  QORPickPathList& _pickPathList;
  QORPickPath* _current_path;
  QORHolder<QORViewpoint> _viewpointForTop;  // while what lies on top is visited
  // The normals of the vertices of the face under test, three floats each, or null; and where in there those
  // of the corners of the triangle under test lie.
  const float* _vertexNormals = nullptr;
  size_t _corners[3] = {};

 public:
  // How it takes the calls that all renders get, see QORRender and QORRepRender.

  // Traversal. The viewpoint stays as it is: GetViewpoint and GetViewport are copies, with the window.
  using QORRepRender::BeginDraw;
  void BeginDraw(QORViewpoint& viewpoint) override;
  void EndDraw(QORViewpoint& viewpoint) override;
  using QORRepRender::DrawRepresentation;
  int DrawRepresentation(QORRep& rep, int mode, void*& data) override;
  int EndDrawRepresentation(QORRep& rep, void*& data) override;
  void SetFurtive(int furtive) override;

  // Matrices cost nothing until an element below them is tested.
  QORRender* PushMatrix(QOR3x3Matrix& matrix) override;
  QORRender* PushMatrix(QOR4x4Matrix& matrix) override;
  void PopMatrix(QORRender* render) override;
  // Holds until the matrix around it is popped.
  QORRender& operator*=(const QOR3x3Matrix& matrix) override;
  QORRender& operator*=(const QOR4x4Matrix& matrix) override;
  void PushReference() override;
  void PopReference() override;
  int GetCurrentMatrix(QOR4x4Matrix& matrix) override;

  // Clipping planes lie in the current frame and keep the side that their normals point to. Their removal
  // adds the hits on the cut that the filter asks for.
  void AddClippingPlanes(float* planes) override;
  void RemoveClippingPlanes(float* planes) override;
  virtual void AddClippingPlanes(VisClipPlaneDesc* planes, QORVisClippingFilter* filter);
  virtual void RemoveClippingPlanes(VisClipPlaneDesc* planes, QORVisClippingFilter* filter);
  // The first puts one more VisClipPlaneDesc in force, which lies in the frame of the root; the other ends
  // all.
  virtual void AddBasicClippingPlanes(float* planes);
  virtual void RemoveBasicClippingPlanes(float* planes);
  void DrawScissor(float* polygon, const QORGraphicAttributeSet& attributes) override;
  void EndDrawScissor() override;

  // Attributes. In mode 1 they decide whether the current path is sorted by depth.
  using QORRepRender::SetCurrentAttribute;
  void SetCurrentAttribute(const QORGraphicAttributeSet& attributes) override;
  virtual void SetCurrentAttribute(const QORGraphicAttributeSet& attributes, int mode);
  void InheritAttributes(const QORGraphicAttributeSet* attributes, int flags) override;
  void InheritElementType(int type, int state) override;

  // Whether an element can be hit at all. An element that passes is put into the current path. In
  // mode 0 it is sorted by depth not only when its own attributes say so, but also when those of its rep do.
  int IsDrawable(const list<int>& subElements) override;
  int IsDrawable(int subElement) override;
  int IsDrawable(const QORGraphicAttributeSet& attributes) override;
  int IsDrawable(const QORGraphicAttributeSet& attributes, QORGraphicMaterial* material) override;
  int IsDrawable(const QORGraphicAttributeSet& attributes, const QORRep& rep,
                 QORGraphicMaterial* material) override;
  int IsDrawable(const QORGraphicAttributeSet& attributes, const list<int>& subElements) override;
  int IsDrawable(const QORGraphicAttributeSet& attributes, int subElement) override;
  int IsDrawable(const QORGraphicAttributeSet& attributes, const list<int>& subElements, int mode) override;
  int IsDrawable(const QORGraphicAttributeSet& attributes, int subElement, int mode) override;
  int IsDrawable(const QORGraphicAttributeSet& attributes, const QOR3DBoundingSphere& sphere,
                 const QORRep& rep, QORGraphicMaterial* material) override;
  int IsDrawable(const QORGraphicAttributeSet& attributes, const float* center, float radius,
                 int subElement) override;
  int IsDrawable(const QORGraphicAttributeSet& attributes, const QOR2DBoundingBox& box,
                 const QORRep& rep) override;
  int IsDrawable(const QORGraphicAttributeSet& attributes, const QOR2DBoundingBox& box,
                 int subElement) override;
  using QORRepRender::IsDrawable;
  using QORRepRender::IsToSmall;
  int IsToSmall(const QOR3DBoundingSphere& sphere) override;
  int Get3DLODNumber(const QOR3DBoundingSphere& sphere, int count, const float* sags) const override;
  using QORRepRender::IsInside;
  int IsInside(const QOR3DBoundingSphere& sphere) override;
  int IsOutside(float x, float y, float z) override;

  // Primitives.
  void Draw3DIndexedLine(QOR3DIndexedLineGP& gp) override;
  void Draw3DBufferedIndexedLine(QOR3DIndexedLineGPVBO& gp) override;
  void Draw3DEdge(QOR3DEdgeGP& gp) override;
  void Draw3DFace(QOR3DFaceGP& gp) override;
  void Draw3DPlanarFace(QOR3DPlanarFaceGP& gp) override;
  void Draw3DCylinder(QOR3DCylinderGP& gp, int facing) override;
  void Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) override;
  void DrawQORViz3DFace(QORViz3DFace* face) override;
  void DrawQORViz3DEdge(QORViz3DEdge* edge) override;
  void DrawQORViz3DLine(QORViz3DLine* line) override;
  void DrawQORViz3DMarker(QORViz3DMarker* marker) override;
  using QORRepRender::DrawQORVizUV3DEdge;
  using QORRepRender::DrawQORVizUV3DFace;
  using QORRepRender::DrawQORVizUV3DLine;
  void DrawQORVizUV3DFace(QORVizUV3DFace* face) override;
  void DrawQORVizUV3DEdge(QORVizUV3DEdge* edge) override;
  void DrawQORVizUV3DLine(QORVizUV3DLine* line) override;
  void DrawQORVizIndexed3DMarker(QORVizIndexed3DMarker* marker) override;
  void DrawVisPrimitive(VisPrimitive& primitive) override;
  // By its glyphs, or by its applicative rectangle when it has one: then the id of the hit holds the caret in
  // its upper 16 bits and the character in the lower ones.
  void Draw2DGeometricText(QOR2DGeometricTextGP& gp) override;
  void DrawDynamicGP(QORDynamicGP& gp) override;
  void DrawQORVizDynamicPrimitive(QORVizDynamicPrimitive& primitive) override;
  void ImmediateDraw3DMarker(const float* points, int count, QORSymbolType symbol) override;
  void ImmediateDraw3DLine(const float* points, int count, int kind, TessFlag flag) override;
  void ImmediateDraw3DAnnotationText(const float* position, const QORUnicodeString& text,
                                     QORAnchorPoint anchor, float height, int option) override;
  void ImmediateDraw3DImagePixel(const float* position, const QORPixelImage* image, int dx, int dy,
                                 int alphaMode) override;
  void ImmediateDraw2DMarker(const float* points, int count, QORSymbolType symbol) override;
  void ImmediateDraw2DLine(const float* points, int count, int kind, TessFlag flag) override;
  void ImmediateDraw2DAnnotationText(const float* position, const QORUnicodeString& text,
                                     QORAnchorPoint anchor, float height, int option,
                                     const QORGraphicAttributeSet* textAttributes,
                                     const QORGraphicAttributeSet* frameAttributes) override;
  void ImmediateDraw2DImagePixel(const float* position, const QORPixelImage* image, int alphaMode, int dx,
                                 int dy) override;
  void ImmediateDraw2DPolygon(const float* points, int count, int fill, int primitiveCount, const int* kinds,
                              const int* lengths, const int* indices, TessFlag flag) override;
  using QORRepRender::ImmediateDraw2DQuadStrip;
  void ImmediateDraw2DQuadStrip(const float* points, int count, const float* colors) override;
  void ImmediateDrawFreeTypeText(const QORFreeTypeTextGP* gp) override;

 protected:
  void DrawOnTopReps(QORViewpoint& viewpoint) override;
  void Draw3DCanonicalRep(QOR3DCanonicalRep& rep) override;

 private:
  // Clipping planes, from their addition until their removal.
  struct PlaneSet {
    QOR3DViewport planes;  // in the frame of the root
    uint32_t flags[VisClipPlaneDesc::MaxPlanes];
    QORVisClippingFilter* filter;
  };

  template <class Matrix>
  QORRender* PushFrame(Matrix& matrix);
  void PopFrame();
  void LeaveFrame() {
    _lineIsHere = _rayIsHere = _trapIsHere = false;
    _metAhead.tree.reset();
    if (_caps) LeaveFrameOfCaps();
  }
  void LeaveFrameOfCaps();
  void MoveLine() const;
  void MoveRay() const;

  // The short way past most of a scene.
  struct PlainBag;
  bool LooksAhead() const;
  bool PassPlain(QORRep& rep);
  void PassPlainBag(QOR3DBagRep& bag);
  void EnterPlainBags(PlainBag* innermost);
  bool IsMissed(const QOR3DCustomRep& part);
  bool MayShowCap(const QOR3DRep& part) const;
  bool MeetsNone(const Mesh& mesh) const;
  bool Meets(const float* vertices, size_t a, size_t b, size_t c) const {
    const QORMathPoint corner(vertices + a);
    return Intersect(_trap._pickOrigin, _trap._pickRay, corner, QORMathPoint(vertices + b) - corner,
                     QORMathPoint(vertices + c) - corner)
        .has_value();
  }

  void ApplyPlaneSets();
  void ApplyPlanes(const QOR3DViewport& planes, const uint32_t* flags);
  void Keep(QORPickPath* path);
  bool IsInTrap(const float* point, float& depth) const;
  struct LineHit {
    QORMathPoint place;
    float depth = 0;
    bool isEnd = false;
  };
  std::optional<LineHit> FindOnLine(const float* a, const float* b) const;
  bool PickNearestEdge(const float* a, const float* b, const float* c, const QORMathPoint& hit,
                       const QORMathDirectionf& normal, int id);
  void WidenWindow(const QORRep& rep, float sign);
  bool IsBeside(QORViewpoint& viewpoint) const;
  bool HasSensibleWindow() const;
  void UpdatePickingEnabled();
  void EnterBackground(const QORRep& rep, bool enter);
  void NestInFaint(int step);
  int ComputePriority(int kind) const;
  bool ApplyInMode(const QORGraphicAttributeSet& attributes, int mode);
  bool IsPixelClipped(const QORMathPoint2Df& pixel) const;

  void CheckClippingIsOver() const;
  void FindCaps();
  friend QORPickedCaps;
  QORPickPath MakeFacePath(const QORMathVector& normal) const;
  // Before a triangle, or all of a mesh, is tested.
  template <class Number>
  void CutTriangle(const Number* a, const Number* b, const Number* c);
  void CutMesh(const Mesh& mesh);
  friend QORCutReceiver;
  template <class Letter>
  void BeginCut(const Letter* letter);
  void EndCut(const void* letter);

  template <class Number>
  class IndexSetPicker;
  bool PickOfTube(const float* a, const float* b, const float* c, const float* normal);
  bool PickEnd(const float* ring, int count, const float* normal);
  bool PickBand(const float* first, const float* second, int count);
  // Points come by number, null where there is none.
  void PickElements(int count, bool recordsEach, auto pick, auto record);
  template <class GetPoint>
  void PickLines(int count, int kind, GetPoint getPoint);
  std::optional<QORWindowReach> GetReach() const;
  template <class GetPoint>
  void PickPolyline(int count, bool closed, GetPoint getPoint);
  template <class Primitive>
  void PickDynamic(Primitive& primitive);
  void PickCharacter(const QOR2DGeometricTextGP& gp);
  void PickPixelRectangle(const QORMathPoint& position, float left, float bottom, int width, int height,
                          float sheetDimension);
  bool PickQuadrangle(const float* a, const float* b, const float* c, const float* d, int edgesFirst);
  bool PickWideSymbol(const float* point);
  bool IsCursorInPolygon(const float* points, int count) const;
  void LayOnSheet(QORPickPath& hit) const;
  // On a sheet, so many pixels from the cursor.
  void HitArea(double distance);
  // Whether other elements of the primitive may be hit better.
  bool LooksFurther(bool hit) const { return !hit || TestsAllElements() || _current_path->GetDistance() > 0; }
  bool PickPolygon(const float* points, int count);
  bool PickPrimitives(const float* points, int count, int primitiveCount, const int* kinds,
                      const int* lengths, const int* indices);

  // In the frame of the root.
  QOR3DViewport _window;
  QORCuts _supportClipping;           // which spares what is drawn over everything
  bool _isSupportCapped = false;      // its planes close the solids that they cut
  QORMathPoint2Df _2DBoxViewport[2];  // lower left and upper right corner on a sheet
  Ray _ray;
  Ray _cornerRays[4];
  QOR3DViewport _supportPlanesViewport;  // what the support shows, no planes when that is everything
  QORCuts _filterClipping;
  uint32_t _filterClippingFlags = 0;

  std::vector<PlaneSet> _planeSets;      // the innermost last
  std::unique_ptr<QORPickedCaps> _caps;  // from the first planes on that ask for caps
  bool _skinsBoundSolid = false;
  bool _pathsEndHere = false;

  std::vector<int> _outerViewModes;              // replaced by the pick modes of reps
  QORPickFrame _outerFrame;                      // from the root to where the path begins
  QOR4x4Matrix _outerSheetMatrix;                // the same on a sheet
  std::optional<QOR4x4Matrix> _outerFlattening;  // of the render that this is a copy of
  std::vector<int> _multipliedDepths;            // of the matrices that came by operator*=
  bool _isPushing = false;
  // The size of the whole picture, while the base holds that of a viewpoint's part of it; else 0.
  QORMathVector2Df _dynamicPrimitiveWindow;
  mutable Trap _trap;
  mutable bool _lineIsHere = false;  // the ray in the frame of the element
  mutable bool _rayIsHere = false;   // the path, too
  mutable bool _trapIsHere = false;
  PlainBag* _plainBag = nullptr;  // the innermost one on the way
  // The triangles of a face that the ray meets in this frame.
  struct Met {
    std::shared_ptr<const QORVizFaceTree> tree;
    std::vector<unsigned> triangles;
  };
  Met _metAhead;
};
