#pragma once

#include <memory>
#include <span>
#include <vector>

#include "System/QORHolder.h"
#include "bounds/QORExtent.h"
#include "filters/l_QORVisFilter.h"
#include "geometry/Vis3DOptimizedPolygon.h"
#include "render/QORRepRender.h"

class QOR3DBagRep;
class QOR3DBlockCloudRep;
class QOR3DBoundingGP;
class QOR3DPointCloudRep;
class QORMathTransformation;
class QORMeasuredSurface;
class l_QORVisClippingFilter;
class vBoundingBoxCmdPool;
class vBoundingBoxFilterStack;

// Measures the exact box of what would be drawn, along the axes of a chosen frame:
//   QOR3DBoundingBoxRender render(support, QORMathTransformation(), QOR3DBoundingBoxRender::BoxOnly, false);
//   rep->Draw(render, 0);
//   render.GetBoundingBox(min, max);
// All that is drawn until Reset adds to one box. What lies inside it already is not looked at, so most of a
// large scene costs a few comparisons. Reps whose sphere is infinite have no extent and are left out.
class QOR_EXPORT QOR3DBoundingBoxRender : public QORRepRender {
  QORDeclareClass;

 public:
  enum BoundConstraint : int {
    BoxAndBox3D = 0,  // also the box without lines and markers
    BoxOnly = 1,
    MinAlongX = 2,
    MinAlongY = 3,
    MinAlongZ = 4,
    NoBound = 5
  };
  enum MatrixState : int {
    IdentityMatrix = 2,
    TranslationMatrix = 3,
    MirrorMatrix = 4,
    ScalingMatrix = 5,
    ShearMatrix = 6,
    TranslatedScalingMatrix = 7,  // or mirror
    TranslatedShearMatrix = 8,
    GeneralMatrix = 9,
    TranslatedGeneralMatrix = 14
  };
  enum MatrixScaling : int { NoScaling = 1, UniformScaling = 2, NonUniformScaling = 3 };
  // All give the same box. Two passes first grow it by what the bounds of the primitives make certain, and
  // then read the vertices of only those that still stick out.
  enum eBBoxOptimizeMode : int {
    OnePass = 0,
    OnePassWithThreads = 1,
    TwoPasses = 2,
    Automatic = 3,  // one pass, but two where the environment allows no threads
    TwoPassesWithThreads = 4
  };

  // The box lies in the frame that the transformation places. With useCoarseLOD, reps below cutting filters
  // are measured by their coarsest level of detail.
  QOR3DBoundingBoxRender(const QORSupport& support, const QORMathTransformation& frame, int constraint,
                         bool useCoarseLOD);
  // The copy goes on with the same boxes and filters, under the identity.
  QOR3DBoundingBoxRender(const QOR3DBoundingBoxRender& source);
  QOR3DBoundingBoxRender& operator=(const QOR3DBoundingBoxRender&) = delete;
  ~QOR3DBoundingBoxRender() override;
  bool IsA3DBoundingBoxRender() const override { return true; }

  // Results. E_FAIL, and zeros, when nothing was met or the constraint didn't ask for that one.
  HRESULT GetBoundingBox(QORMathPoint& min, QORMathPoint& max) const;
  HRESULT GetBoundingBox(QORMathPointf& min, QORMathPointf& max) const;
  HRESULT GetBoundingBoxd(QORMathPoint& min, QORMathPoint& max) const { return GetBoundingBox(min, max); }
  HRESULT GetBoundingBox3D(QORMathPointf& min, QORMathPointf& max) const;
  HRESULT GetBoundingBoxMinAlongAxis(double& min) const;
  // Empties the boxes; matrix, options and filters stay.
  void Reset();

  // Options. The first two also reset.
  void SetConstraint(int constraint);
  BoundConstraint GetConstraint() const { return _options.constraint; }
  void SetUseCoarseLod(bool use);
  bool GetUseCoarseLOD() const { return _options.usesCoarseLOD; }
  // At first that of the environment variable BBoxOptimizeMode.
  void SetOptimizationMode(int mode);
  // With the caller's thread; the modes with threads take SET_BBRENDER_NUM_THREADS, or 5. Primitives must not
  // change between their drawing and the next result, which waits for the workers.
  void EnableMultithreading(int threadCount);
  void DisableMultithreading() { EnableMultithreading(0); }
  void DisableDynamicElements() { _options.hasDynamics = false; }
  void DisableMarkerElements() { _options.hasMarkers = false; }
  void DisableLineicElements() { _options.hasLines = false; }
  int AreDynamicElementsDisabled() const { return !_options.hasDynamics; }
  int AreMarkerElementsDisabled() const { return !_options.hasMarkers; }
  int AreLineicElementsDisabled() const { return !_options.hasLines; }
  // The bits of the options, as workers read them: non-zero for markers and lines that are disabled.
  int GetMarkerElements() const { return AreMarkerElementsDisabled(); }
  int GetLineicElements() const { return AreLineicElementsDisabled(); }
  // Off at first.
  virtual void SetEnable2DReps(int enable) { _options.has2DReps = enable; }
  virtual int GetEnable2DReps() const { return _options.has2DReps; }
  int Get2DRepElements() const { return _options.has2DReps; }

  // The matrix leads from what is being drawn to the frame of the box. A transformation places that frame.
  void SetMatrix(const QOR4x4Matrix& matrix);
  void SetMatrix(const QORMathTransformation& frame);
  int GetCurrentMatrix(QOR4x4Matrix& matrix) override;
  MatrixState GetCurrentMatrixState() const { return Here().state; }
  MatrixScaling GetCurrentMatrixScalingState() const;
  // Makes those two tell of this matrix.
  void ComputeMatrixAndScaleState(const QOR4x4Matrix& matrix);
  QORRender* PushMatrix(QOR4x4Matrix& matrix) override;
  QORRender* PushMatrix(QOR3x3Matrix& matrix) override;
  void PopMatrix(QORRender* render) override;

  // Filters, among them the clipping planes of the support, count only while they apply; at first they don't.
  // Switching them off drops the support's planes for good. They cut all alike, also what they spare in the
  // picture because it is painted over everything.
  virtual void SetFiltersApply(int apply);
  virtual int GetFiltersApply() const { return _options.filtersApply; }
  // Whether one of them cuts what is being drawn.
  int GetfiltersComputing() const { return _options.filtersApply && !_letters.empty(); }
  // A VisClipPlaneDesc, in place of the support's planes.
  void AddClippingPlanes(float* planes) override;
  void RemoveClippingPlanes(float* planes) override;
  // Letters that cut name themselves here while they are pushed, and are then asked about the geometry.
  virtual void AddClippingPlanes(l_QORVisClippingFilter* letter);
  virtual void RemoveClippingPlanes(l_QORVisClippingFilter* letter);
  virtual void AddScissor(l_QORVisFilter* letter) { AddLetter(letter); }
  virtual void RemoveScissor(l_QORVisFilter* letter) { RemoveLetter(letter); }
  void AddClippingSections(l_QORVisClippingSectionsFilter* letter) override;
  void RemoveClippingSections(l_QORVisClippingSectionsFilter* letter) override;

  // Traversal. Highlights are not measured.
  void Draw(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue) override;
  void DrawViewpoint(QORViewpoint* viewpoint);
  void DrawRepresentation(QORRep& rep) override;
  int DrawRepresentation(QORRep& rep, int mode, void*& data) override;
  int EndDrawRepresentation(QORRep& rep, void*& data) override;
  int ViewMode(int mask) const override;
  // While nothing asks for more, DrawPlainReps measures all reps below a bag as their Draw would, but faster.
  bool TakesPlainReps() const;
  void DrawPlainReps(const list<QORRep>& reps);

  using QORRepRender::IsDrawable;
  // Whether the content of the sphere may enlarge the box.
  virtual int IsDrawable(const QORGraphicAttributeSet& attributes, const QOR3DBoundingSphere& sphere,
                         int option);
  int IsDrawable(const QORGraphicAttributeSet& attributes, const QOR3DBoundingSphere& sphere, const QORRep&,
                 QORGraphicMaterial*) override {
    return IsDrawable(attributes, sphere, -1);
  }
  int IsDrawable(const QORGraphicAttributeSet&) override { return 1; }
  int IsDrawable(const QORGraphicAttributeSet&, int) override { return 1; }
  int IsDrawable(const QORGraphicAttributeSet&, QORGraphicMaterial*) override { return 1; }
  int IsDrawable(const QORGraphicAttributeSet&, const QORRep&, QORGraphicMaterial*) override { return 1; }
  int IsDrawable(const QORGraphicAttributeSet&, const float*, float, int) override { return 1; }
  int IsDrawable(const QORGraphicAttributeSet&, const QOR2DBoundingBox&, int) override {
    return _options.has2DReps;
  }
  int IsDrawable(const QORGraphicAttributeSet&, const QOR2DBoundingBox&, const QORRep&) override {
    return _options.has2DReps;
  }
  int IsSeen(const float*, const float*) override { return 1; }
  int IsOutside(float, float, float) override { return 0; }
  int IsToSmall(const QOR2DBoundingBox&) override { return !_options.has2DReps; }
  int IsToSmall(const QOR3DBoundingSphere&) override { return 0; }
  int IsInside(const QOR2DBoundingBox&) override { return 1; }
  int IsInside(const QOR3DBoundingSphere&) override { return 0; }
  float Get3DModelCulling(const QOR3DBoundingSphere&) const override { return _modelCulling; }
  float Get3DModelSag(const QOR3DBoundingSphere&) const override { return _modelSag; }
  int Get3DLODNumber(const QOR3DBoundingSphere& sphere, int count, const float* sags) const override;

  // Single points, given by the offset of their first float. The first one makes the box start again.
  virtual void InitializeExtremities(const float* points, int offset);
  virtual void EvaluateAsNewExtremityPoint(const float* points, int offset);

  // Primitives. Edges lie on their faces and add nothing.
  void Draw3DFace(QOR3DFaceGP& gp) override;
  void Draw3DPlanarFace(QOR3DPlanarFaceGP& gp) override;
  void DrawQORViz3DFace(QORViz3DFace* face) override;
  // As fine as the nearest eye sees it.
  using QORRepRender::DrawQORVizUV3DFace;
  void DrawQORVizUV3DFace(QORVizUV3DFace* face) override;
  void DrawQORVizVoxel(QORVizVoxelGP* gp) override;
  void Draw3DCylinder(QOR3DCylinderGP& gp, int facing) override;
  void Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) override;
  void Draw3DEdges(QOR3DEdgeGP**, int, int) override {}
  void Draw3DLine(QOR3DLineGP& gp) override;
  virtual void Draw3DPolyline(QOR3DLineGP& gp) { Draw3DLine(gp); }
  void DrawQORViz3DLine(QORViz3DLine* line) override;
  void Draw3DIndexedLine(QOR3DIndexedLineGP& gp) override;
  void Draw3DBufferedIndexedLine(QOR3DIndexedLineGPVBO& gp) override;
  void Draw3DMarker(QOR3DMarkerGP& gp) override;
  void DrawQORViz3DMarker(QORViz3DMarker* marker) override;
  void DrawQORVizIndexed3DMarker(QORVizIndexed3DMarker* marker) override;
  void DrawVisPrimitive(VisPrimitive& primitive) override;
  virtual void DrawPointCloud(QOR3DPointCloudRep& cloud);
  virtual void DrawBlockCloud(QOR3DBlockCloudRep& cloud);
  void Draw2DMarker(QOR2DMarkerGP& gp) override;
  virtual void Draw2DMarker(QOR3DMarkerGP& gp) { Draw3DMarker(gp); }
  void Draw2DLine(QOR2DLineGP& gp) override;
  void Draw2DRectangle(QOR2DRectangleGP& gp) override;
  void Draw2DPolygon(QOR2DPolygonGP& gp) override;
  // Of those that depend on the view, what has a size in the model counts; annotations and pictures do in a
  // viewpoint, and have only a position without one. Packed primitives and what lies on sheets count with 2D
  // reps.
  void DrawDynamicGP(QORDynamicGP& gp) override;
  void DrawQORVizDynamicPrimitive(QORVizDynamicPrimitive& primitive) override;

  // Immediate drawing. Texts and images have their size in pixels, and need a viewpoint.
  void ImmediateDraw3DMarker(const float* points, int count, QORSymbolType symbol) override;
  void ImmediateDraw3DLine(const float* points, int count, int kind, TessFlag flag) override;
  void ImmediateDrawTriangle(float* a, float* b, float* c) override;
  void ImmediateDraw3DAnnotationText(const float* position, const QORUnicodeString& text,
                                     QORAnchorPoint anchor, float height, int option) override;
  void ImmediateDraw3DImagePixel(const float* position, const QORPixelImage* image, int dx, int dy,
                                 int alphaMode) override;
  void ImmediateDraw2DMarker(const float* points, int count, QORSymbolType) override {
    Add2DPoints(points, count);
  }
  void ImmediateDraw2DLine(const float* points, int count, int kind, TessFlag) override;
  virtual void ImmediateDraw2DLine(const float* points, int count, TessFlag) { Add2DPoints(points, count); }
  void ImmediateDraw2DPolygon(const float* points, int count, int fill, int primitiveCount, const int* kinds,
                              const int* lengths, const int* indices, TessFlag) override;
  using QORRepRender::ImmediateDraw2DQuadStrip;
  void ImmediateDraw2DQuadStrip(const float* points, int count, const float*) override;
  void ImmediateDraw2DAnnotationText(const float* position, const QORUnicodeString& text,
                                     QORAnchorPoint anchor, float height, int option,
                                     const QORGraphicAttributeSet*, const QORGraphicAttributeSet*) override;
  void ImmediateDraw2DImagePixel(const float* position, const QORPixelImage* image, int alphaMode, int dx,
                                 int dy) override;
  // In pixels. E_FAIL without a font of that height, and for an empty text.
  HRESULT GetAnnotationSizes(const float* position, const QORUnicodeString& text, QORAnchorPoint anchor,
                             float height, int option, int& textHeight, int& width, int& descent) const;

 protected:
  void Draw3DCanonicalRep(QOR3DCanonicalRep& rep) override;

 private:
  // Only surfaces count for the 3D box.
  enum Kind { Surface, Marker, Line };

  struct Options {
    BoundConstraint constraint = BoxOnly;
    bool usesCoarseLOD = false;
    bool hasDynamics = true, hasMarkers = true, hasLines = true, has2DReps = false;
    bool filtersApply = false;
    bool hasTwoPasses = false;
    int threadCount = 0;
  };
  struct Placement {
    QOR4x4Matrix matrix;
    MatrixState state = IdentityMatrix;
    QORMathVector reach{1, 1, 1};  // of a unit ball along each axis of the box
    bool movesViews = false;       // the base has this matrix too

    void Classify(const QOR4x4Matrix& source);
    // The corners of a box stay the corners of a box.
    bool KeepsAxes() const { return state < ShearMatrix || state == TranslatedScalingMatrix; }
    QORExtent Map(const float* centre, const float* half) const;
    QORExtent MapBall(const QORMathPoint& centre, double radius) const {
      return QORExtent::Around(matrix * centre, reach * radius);
    }
  };

  bool DrawPlain(QORRep& rep);
  void DrawPlainBag(QOR3DBagRep& bag);
  const Placement& Here() const { return _placements[_level]; }
  Placement& PushPlacement();
  int GetAxis() const;
  // Whether what is settled in one go is looked at.
  bool IsFirstLook() const { return _options.constraint != NoBound && !_isSecondPass; }

  // The boxes, of which that of surfaces lies inside the other one; extents are in their frame.
  bool IsInsideGlobalBox(const QORExtent& extent, Kind kind) const {
    if (const int axis = GetAxis(); axis >= 0) return extent.min[axis] >= _box.min[axis];
    return (kind == Surface && _options.constraint == BoxAndBox3D ? _box3D : _box).Holds(extent);
  }
  void UpdateGlobalBox(const QORExtent& extent, Kind kind);

  // Geometry in the current frame, of which the filters may leave a part.
  void AddPoint(const QORMathPoint& point, Kind kind);
  void AddPoints(const float* points, int count, Kind kind);
  void Add2DPoints(const float* points, int count);
  void Add2DTriangle(const float* a, const float* b, const float* c);
  void AddPixels(float left, float bottom, float width, float height);
  void AddQuadrangle(const float corners[4][3]);
  void AddLine(const float* points, int count, int lineKind, Kind kind);
  void AddTriangles(const QORMeasuredSurface& surface);
  void AddVertices(const QORMeasuredSurface& surface);
  void AddSurface(const QORMeasuredSurface& surface);
  void EvaluateAsExtremityLine(const QORMathPointf& a, const QORMathPointf& b, Kind kind);
  void EvaluateAsExtremityTriangle(const float* a, const float* b, const float* c);
  bool EvaluateAsPolygon(std::span<const QORMathPointf, 3> triangle);

  // What remains to be done for a primitive once its bounds have been looked at.
  enum Work { Nothing, Vertices, Triangles };
  Work JudgeBounds(const QOR3DBoundingGP& gp, QORExtent& bounds);
  bool Defer();
  template <class GP>
  void AddBounded(GP& gp);

  // True when a worker will do it. The bounds may be empty.
  bool Draw3DFace_MT(QOR3DFaceGP& face, size_t size, const QORExtent& bounds, bool isCut);
  bool DrawQORViz3DFace_MT(QORViz3DFace* face, size_t size);
  bool Draw3DMarker_MT(QOR3DMarkerGP& marker, size_t size);
  template <class Command, class... Arguments>
  bool Submit(size_t size, bool isCut, Arguments&... arguments);
  // Waits for the workers, and adds what they have found.
  void CollectCommands() const;

  void AddLetter(l_QORVisFilter* letter);
  void RemoveLetter(l_QORVisFilter* letter);
  void SetOwnPlanes(int count, const float* points, const float* normals, const int* flags);
  void StackOwnPlanes(bool push);
  bool IsPointFiltered(const QORMathPointf& point);
  VisFilterResult IsBoxFiltered(const float* centre, const float* half);
  VisFilterResult GetBoxFiltered(QORExtent& extent);

  Options _options;
  mutable QORExtent _box, _box3D;
  std::vector<Placement> _placements{1};  // those up to _level are in use
  size_t _level = 0;
  std::unique_ptr<QORRender> _disabledRender;  // for 2D content while that is off
  mutable bool _isNextFaceExact = false;       // it is a coarse level, whose bounds are those of the finest

  QORRep* _coarseRoot = nullptr;  // what the second pass draws again
  bool _hasDeferred = false;
  bool _isSecondPass = false;

  std::vector<QORHolder<l_QORVisFilter>> _letters;
  std::vector<QOR4x4Matrix> _letterMatrices;  // under which each came
  QORHolder<QORVisFilter> _ownPlanes;
  std::unique_ptr<vBoundingBoxCmdPool> _commands;
  mutable const vBoundingBoxFilterStack* _workerFilters =
      nullptr;                                   // copies of the letters, once a command needs them
  Vis3DOptimizedPolygon _polygon, _keptPolygon;  // work space
};
