#pragma once

#include <memory>
#include <vector>

#include "System/QORMutex.h"
#include "filters/VisClipPlaneDesc.h"
#include "geometry/QOR3DViewport.h"
#include "graph/QORSupportTypes.h"
#include "graph/QORVizElementType.h"
#include "render/QORRepRender.h"

class QOR3DBagRep;
class QOR3DBlockCloudRep;
class QOR3DBoundingGP;
class QOR3DCustomRep;
class QOR3DRep;
class QORCullingDelegateRender;
class QORDisplayList;
struct QORExtent;
enum QORMarkStep : int;
enum QORShownOnPath : int;
struct QORDLSolid;

// What a culling render copies when it is copied, beside the state of its base.
struct QORCullingRenderState {
  // The one to fill, the viewpoint's. Nothing is recorded outside BeginDraw and EndDraw.
  QORDisplayList* _displayList = nullptr;
  bool _hasRecorded = false;
  int _currentElementType = 0;    // where the next primitive goes
  unsigned char _mainDialog = 0;  // the dialog layer of the main dialog viewpoint is recorded

  // Who chooses the element type: 0 stands for attributes and materials, others for what an
  // InheritElementType has asked for.
  int _elementTypeMode = 0;
  bool _isAmongHighlighted = false;  // whatever the attributes say
  int _outlineMode = 0;              // 1: the side lists get the matrices; 2: and the faces
  int _drawType = 0;
  int _cullingType = 0;
  unsigned _elementFlags = 0;
  int _keptOut = QORInheritNothing;  // impositions
  // Below a rep that doesn't belong to the 3D background, which may be shown in a mode of its own.
  int _backgroundNesting = 0;
  static constexpr int FaintViewMode = 0xE8000;
  int _viewModeOverBackground = 0, _viewModeInBackground = FaintViewMode;
  bool _nestsInBackground = false;
  bool _isLineDrawing = false;  // the driver removes the hidden lines of this view

  QORRep* _inheritedMaterialOwner = nullptr;
  QORRep* _inheritedViewModeOwner = nullptr;
  int _viewModeBeforeOwner = 0;
  int _recordedModeBeforeOwner = -1;
  int _ownedViewBits = 0;
  const VisMaterialApplication* _materialApplication = nullptr;

  int _filterCount = 0;  // in force, but for clipping planes
  QORRep* _currentRep = nullptr;
  bool _depthRecorded = false;
  bool _rayTracingFilter = false;
  bool _opaqueFaces = false;
  bool _testsOcclusion = false;
  bool _marksRayTraced = false;                // while it visits what the ray tracer gets, too
  bool _isInterruptible = false;               // what it visits at the moment
  QORRep* _firstNonRaytraceableRep = nullptr;  // nothing below it is marked for the ray tracer

  // The slave of a multi-pipe window chooses sizes and levels of detail by rules of its own.
  bool _isSlaveWindow = false;
  float _slaveLODScale = 0;
  float _slaveSizeFactor = 0;

  // The sets of clipping planes as they came, and those in force. Each is merged with the ones around it; one
  // that finds no room there begins anew, and they stay in force beside it.
  struct PlanesInForce {
    VisClipPlaneDesc planes;
    bool isMerged;
  };
  std::vector<VisClipPlaneDesc> _planeHistory;
  std::vector<PlanesInForce> _planeStack;
  bool _planesCutSurfacicReps = false;
  bool _isUncut = false;
  bool _addedOwnPlanes = false;

  // The sections, volumes, spheres and curves around the current rep, the outermost first.
  struct ClippingFilter {
    void* letter;
    int opcode, endOpcode;
    bool sparesUncut;
    QOR4x4Matrix placement;
  };
  std::vector<ClippingFilter> _clippingFilters;
  // Convex spaces around what cuts leave, in the outermost frame.
  struct KeptSpace {
    struct Plane {
      QORMathPoint point;
      QORMathVector outwards;
    };
    const void* letter;  // null for planes
    bool sparesUncut;
    std::vector<Plane> planes;
  };
  std::vector<KeptSpace> _keptSpaces;
  QORBallSide _cutSide = QORBallSide::Inside;  // of all these, where the current rep lies
  int _activeClippings = 0;                    // of all kinds
  int _cappingClippings = 0;                   // those of them that close the solids they cut
  QORDLSolid* _solid = nullptr;                // that the current rep is, once such cuts meet a face of it
  unsigned _listsWithRep = 0;                  // a bit for each list that knows where the current rep begins
  unsigned _listsInSolid = 0;                  // and for each that counts what comes next as a part of it
  bool _skinsBoundSolid = false;
  std::vector<void*> _sections;       // in force
  bool _elementSectionsOpen = false;  // the innermost ones stand around the next transparent primitive

  QOR4x4Matrix _viewProjection;
  float _near = 1;
  float _far = 1;
  float _reachOfLines = 0;  // of the widest beyond their points, in millimetres
  bool _viewRecorded = false;
  const float* _normalColumn = nullptr;  // of the current matrix, once it is in the display list
  int* _characterCount = nullptr;        // of the 2D texts in the display list, which holds it

  bool _isOnPath = false;  // of a mark
  bool _highlightsHidden = false;
  bool _prehighlightsHidden = false;
};

// First pass of a frame ("frustum culling"): visits the reps of each viewpoint and records what is seen of
// them in the viewpoint's display list. What is drawn, and how, is chosen here; the draw render only obeys.
//
// A render serves frame after frame: Clean makes it ready for the next. One culling pass runs at a time in
// the process.
//
// Derived renders override what stands first after the options: visits, what is seen, primitives. They hand
// to this class what is to be recorded. Behind it stands what they call, and then the states that reps
// impose, which go into the display list as they come.
class QOR_EXPORT QORCullingRender : public QORRepRender, protected QORCullingRenderState {
  QORDeclareClass;

 public:
  enum CullingType : int;

  explicit QORCullingRender(const QORSupport& support);
  QORCullingRender(const QORCullingRender& source);
  QORCullingRender& operator=(const QORCullingRender& source);
  ~QORCullingRender() override;
  static void InitParameter();
  static QORMutex& GetCullingMutex();

  // Options.
  CullingType GetCullingType() const { return static_cast<CullingType>(_cullingType); }
  void SetCullingType(CullingType type) { _cullingType = type; }
  int GetDrawType() const { return _drawType; }
  void SetDrawType(int type) { _drawType = type; }
  void DisableDynamicElements() { _elementFlags |= NoDynamicElements; }
  void DisableMarkerElements() { _elementFlags |= NoMarkerElements; }
  void DisableLineicElements() { _elementFlags |= NoLineicElements; }
  int AreDynamicElementsDisabled() const { return Has(NoDynamicElements); }
  int AreMArkerElementsDisabled() const { return Has(NoMarkerElements); }
  int AreLineicElementsDisabled() const { return Has(NoLineicElements); }
  // Whether reps that have draw information are drawn from it.
  void SetEnableVDrawInfo(bool enable) { SetDisableVDrawInfo(!enable); }
  void SetDisableVDrawInfo(int disable);
  bool IsVDrawInfoEnabled() const { return !Has(NoDrawInformation); }
  int DisableVDrawInfo() const { return Has(NoDrawInformation); }
  QORCullingDelegateRender* GetVDrawInfoRender() const { return _drawInformationRender.get(); }
  int GetRenderingMainDialogViewpointFlag() const { return _mainDialog; }
  // Along the path of a mark hidden reps show as well, if the user wants that or an annotation shows them.
  bool IsHighlightOnHiddenObj() const override {
    return _isOnPath && !_drawsPrehighlights && (_highlightsHidden || GetNumAF() != 0);
  }
  bool IsPreHighlightOnHiddenObj() const override {
    return _isOnPath && _drawsPrehighlights && (_prehighlightsHidden || GetNumAF() != 0);
  }
  // Whether the user's settings count.
  void SetHighlightOnHiddenObj(bool on);
  void SetPreHighlightOnHiddenObj(bool on);

  // To override: traversals and visits. From a Clean on, reps with draw information are drawn primitive by
  // primitive.
  virtual void Clean(const QORSupport& support);
  void Draw(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue) override;
  void DrawFurtive(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue) override;
  void DrawDialog(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue) override;
  void BeginDraw(QORViewpoint& viewpoint) override;
  void BeginDraw(QORViewpoint& viewpoint, unsigned pass) override;
  void EndDraw(QORViewpoint& viewpoint) override;
  using QORRepRender::DrawRepresentation;
  int DrawRepresentation(QORRep& rep, int mode, void*& data) override;
  int EndDrawRepresentation(QORRep& rep, void*& data) override;
  void PushFilter(QORVisFilter* filter) override;
  void PopFilter(QORVisFilter* filter) override;

  // To override: what is seen.
  using QORRepRender::IsDrawable;
  int IsDrawable(const QORGraphicAttributeSet& attributes, const QOR3DBoundingSphere& sphere,
                 const QORRep& rep, QORGraphicMaterial* material) override;
  int IsDrawable(const QORGraphicAttributeSet& attributes, const QOR2DBoundingBox& box,
                 const QORRep& rep) override;
  using QORRepRender::IsToSmall;
  int IsToSmall(const QOR3DBoundingSphere& sphere) override;
  using QORRepRender::IsInside;
  int IsInside(const QOR3DBoundingSphere& sphere) override;
  using QORRepRender::IsOutside;
  virtual int IsOutside(const QOR3DBoundingSphere& sphere);
  int Get3DLODNumber(const QOR3DBoundingSphere& sphere, int count, const float* sags) const override;

  // To override: primitives.
  void Draw3DMarker(QOR3DMarkerGP& gp) override;
  void Draw3DLine(QOR3DLineGP& gp) override;
  void Draw3DIndexedLine(QOR3DIndexedLineGP& gp) override;
  void Draw3DBufferedIndexedLine(QOR3DIndexedLineGPVBO& gp) override;
  void Draw3DEdge(QOR3DEdgeGP& gp) override;
  void Draw3DEdges(QOR3DEdgeGP** gps, int count, int first) override;
  void Draw3DBufferedEdge(QOR3DEdgeGP& gp) override;
  void Draw3DFace(QOR3DFaceGP& gp) override;
  void Draw3DBufferedFace(QOR3DFaceGP& gp, int index) override;
  void Draw3DPlanarFace(QOR3DPlanarFaceGP& gp) override;
  void Draw3DCylinder(QOR3DCylinderGP& gp, int facing) override;
  void Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) override;
  void Draw3DMirror(QOR3DMirrorGP& gp) override;
  void DrawDynamicGP(QORDynamicGP& gp) override;
  void DrawOOCPointCloudGP(QOR3DOOCPointCloudGP& gp) override;
  // The engine of the cloud cuts its blocks, by the first planes.
  virtual void DrawBlockCloud(QOR3DBlockCloudRep& cloud);
  void DrawLightSource(QOR3DLightSourceGP& gp) override;
  void DrawQORViz3DFace(QORViz3DFace* face) override;
  void DrawQORViz3DEdge(QORViz3DEdge* edge) override;
  void DrawQORViz3DLine(QORViz3DLine* line) override;
  void DrawQORViz3DMarker(QORViz3DMarker* marker) override;
  void DrawQORVizIndexed3DMarker(QORVizIndexed3DMarker* marker) override;
  using QORRepRender::DrawPrimitiveSet;
  using QORRepRender::DrawQORVizUV3DEdge;
  using QORRepRender::DrawQORVizUV3DFace;
  using QORRepRender::DrawQORVizUV3DLine;
  void DrawQORVizUV3DFace(QORVizUV3DFace* face) override;
  void DrawQORVizUV3DEdge(QORVizUV3DEdge* edge) override;
  void DrawQORVizUV3DLine(QORVizUV3DLine* line) override;
  void DrawPrimitiveSet(QORVizPrimitiveSet* set) override;
  void DrawQORVizDynamicPrimitive(QORVizDynamicPrimitive& primitive) override;
  void DrawVisPrimitive(VisPrimitive& primitive) override;
  void DrawVisGPGPUPrimitive(VisGPGPUPrimitive& primitive) override;
  void DrawQORVizVoxel(QORVizVoxelGP* gp) override;
  void Draw2DMarker(QOR2DMarkerGP& gp) override;
  void Draw2DLine(QOR2DLineGP& gp) override;
  void Draw2DRectangle(QOR2DRectangleGP& gp) override;
  void Draw2DQuadStrip(QOR2DQuadStripGP& gp) override;
  void Draw2DPolygon(QOR2DPolygonGP& gp) override;
  void Draw2DGeometricText(QOR2DGeometricTextGP& gp) override;
  void Draw2DArcCircle(QOR2DArcCircleGP& gp) override;
  void Draw2DArcEllipse(QOR2DArcEllipseGP& gp) override;
  void SetVertexAssembly(const vIVertexAssembly* assembly) override;
  void PushSimpleDraw(const vIndexBufferRange& range) override;
  void PushDrawWithGP(const vIndexBufferRange& range, QORGraphicPrimitive& gp,
                      const QORVizMetaClass& kind) override;

 protected:
  void Draw3DCanonicalRep(QOR3DCanonicalRep& rep) override;
  void DrawViewpointReps(QORViewpoint& viewpoint) override;
  // Large scenes are recorded on all processors: each thread has a helper of the same class, with the state
  // of this render. EndHelp comes on the main thread.
  virtual std::unique_ptr<QORCullingRender> MakeHelper() const;
  virtual void EndHelp();
  // Whether DrawPlainReps records parts for this class in its present state: never, unless it overrides this.
  // BeginRep and EndRep then come around each part in a view with outlines, and AddPlainPart in place of its
  // primitives where hidden lines are removed.
  virtual bool TakesPlainParts() const;
  virtual void BeginRep(QORRep&) {}
  virtual void EndRep() {}
  virtual void AddPlainPart(QORRep&) {}
  // Whether the view mode shows faces or edges, and nothing that parts look at by themselves.
  bool HasPlainViewMode() const;

  // To call. The steps of DrawRepresentation and EndDrawRepresentation, for derived renders that put theirs
  // between.
  int InitDrawRepresentation(QORRep& rep);
  int ExitDrawRepresentation(QORRep& rep, int mode, void*& data);
  int InitEndDrawRepresentation(QORRep& rep, void*& data);
  void ExitEndDrawRepresentation(QORRep& rep);
  bool IsHelping() const { return _range; }
  // Not outside a view, nor what lies in a hidden background.
  bool Records() const { return _displayList && !(_backgroundNesting > 0 && _background3DViewMode & 2); }
  // Of 2D lines: the character that the current line type repeats, 0 for other line types, and its height.
  char16_t GetLineSymbol() const;
  float GetLineSymbolHeight() const;

 public:
  // Most of a scene are bags and parts that bring along nothing but a matrix and primitives. While the state
  // asks for no more, DrawPlainReps records of all reps below a bag what their Draw would, in half the time.
  bool TakesPlainReps() const;
  void DrawPlainReps(const list<QORRep>& reps, int inside);
  // 1 when the sphere lies wholly beyond the near plane.
  int ComputeOcclusion(const QOR3DBoundingSphere& sphere);
  // 0 keeps out the colour, or the alpha, that reps above impose.
  void SetInheritColorMode(int mode) { KeepOut(QORInheritColor, mode == 0); }
  void SetInheritAlphaMode(int mode) { KeepOut(QORInheritAlpha, mode == 0); }
  int GetInheritedAlpha() const { return AlphaInheritance(); }
  // 1 keeps out that of an assembly, also of those below.
  void SetInheritAFColorMode(int mode) { KeepOut(QORInheritASMColor, mode != 0); }
  QORRep* GetInheritedMaterialOwner() const { return _inheritedMaterialOwner; }
  void SetInheritedMaterialOwner(QORRep* rep) { _inheritedMaterialOwner = rep; }
  void SetInheritedViewModeOwner(QORRep* rep) { _inheritedViewModeOwner = rep; }
  const VisMaterialApplication* GetCurrentVisMaterialApplication() const { return _materialApplication; }
  // Whether elements of this material are drawn with the transparent ones.
  bool IsMaterialInDLTranspart(QORGraphicMaterial* material);
  bool IsMaterialInDLTranspart(VisMaterial* material);
  bool IsUncut() const { return _isUncut; }
  // Records the view once, for primitives that compute what they draw from it.
  void SaveViewpointViewport();

  // How it takes the states that reps impose.

  // Attributes.
  using QORRepRender::SetCurrentAttribute;
  void SetCurrentAttribute(const QORGraphicAttributeSet& attributes) override;
  void InheritAttributes(const QORGraphicAttributeSet* attributes, int flags) override;
  void InheritElementType(int type, int mode) override;
  void SetFurtive(int mode) override;
  void SetAllElementInZMode(int on) override;
  void SetCurrentVisAttribute(VisAttribute& attribute) override;
  void SetPointTypeAttribute(const unsigned& type) override;
  void SetPointSizeAttribute(const float& size) override;
  void SetCurrentVisAttributeNumInstance(unsigned count) override;
  void SetCurrentVisAttributeNumBoneInstance(unsigned count) override;
  virtual void SetCurrentVisAttributeNumBone(unsigned count);
  void SetCurrentVisAttributeInstanceBuffer(VisRawBuffer* buffer) override;
  void SetCurrentVisAttributeBoneTransformationBuffer(VisRawBuffer* buffer) override;
  void SetCurrentVisAttributeBonePositionsBuffer(VisRawBuffer* buffer) override;

  // Materials.
  void SetCurrentMaterial(QORGraphicMaterial* material) override;
  void SetCurrentMaterialAndUV(QORGraphicMaterial* material, unsigned count,
                               const UVKeyPair* mappings) override;
  void SetInternalCurrentMaterial(QORGraphicMaterial* material, unsigned count, const UVKeyPair* mappings);
  void SetCurrentVisMaterial(VisMaterial* material) override;
  void SetCurrentVisMaterialAndUV(VisMaterial* material, unsigned count, const UVKeyPair* mappings) override;
  void SetCurrentUV(unsigned count, const UVKeyPair* mappings) override;
  void SetCurrentVisMaterialApplication(const VisMaterialApplication* application) override;
  void SetIBLParameters(QORMaterialIBLParameters* parameters) override;
  void SetLightingProperties(const LightingProperties& properties) override;
  void SetChannelTexture(unsigned channel, IVisTexturePtr& texture) override;
  void PushDecal(const QORDecalProjector* projector, QORGraphicMaterial* material, const QOR4x4Matrix& matrix,
                 const float* placement) override;
  void PopDecal(const QORDecalProjector* projector) override;

  // Matrices.
  QORRender* PushMatrix(QOR3x3Matrix& matrix) override;
  QORRender* PushMatrix(QOR4x4Matrix& matrix) override;
  void PopMatrix(QORRender* render) override;
  // Answers 0.
  int GetCurrentMatrix(QOR4x4Matrix& matrix) override;
  void PushTextureMatrix(QOR4x4Matrix& matrix) override;
  void PopTextureMatrix() override;
  void SetUVTransform(const float* transform) override;
  void SetWorldScale(const QORMathVector& scale) override;
  void PushReference() override;
  void PopReference() override;

  // Clipping planes; the argument is a VisClipPlaneDesc.
  void AddClippingPlanes(float* planes) override;
  void RemoveClippingPlanes(float* planes) override;
  // The other kinds; the display list names their letters.
  void AddClippingSections(l_QORVisClippingSectionsFilter* filter) override;
  void RemoveClippingSections(l_QORVisClippingSectionsFilter* filter) override { RemoveFilter(filter); }
  void AddClippingVolumes(l_QORVisClippingVolumesFilter* filter) override;
  void RemoveClippingVolumes(l_QORVisClippingVolumesFilter* filter) override { RemoveFilter(filter); }
  void AddClippingSpheres(l_QORVisClippingSphereFilter* filter) override;
  void RemoveClippingSpheres(l_QORVisClippingSphereFilter* filter) override { RemoveFilter(filter); }
  using QORRepRender::AddCurveClipping;
  using QORRepRender::RemoveCurveClipping;
  void AddCurveClipping(l_QORVisCurveClippingFilter* filter) override;
  void RemoveCurveClipping(l_QORVisCurveClippingFilter* filter) override { RemoveFilter(filter); }
  // While it is on, the planes and filters that allow for it don't cut.
  virtual void SetUncutMode(int on);

  // Other states.
  void SetInside(int inside) override;
  void PushToleranceScale(float scale) override;
  void PopToleranceScale(float scale) override;
  void SetPolygonMode(int mode) override;
  void SetPolygonOffset(int offset) override;
  void SetClippingMode(int mode) override;
  void SetColorMask(int mask) override;
  void SetBackFaceCullingMode(unsigned mode) override;
  void SetTwoSidedLightingMode(unsigned mode) override;
  void SetRenderingMode(unsigned mode) override;
  // Has the driver show what comes next in this view mode, such as with materials. Answers the former one, -1
  // for that of the support.
  int RecordViewMode(int mode);
  virtual void SetDrawLayer(int layer);
  virtual void SetDrawPriority(unsigned priority);
  virtual void SetDrawGeomIndex();
  void SetRepLayerNumber(int layer) override;
  void ActivateRefinement(unsigned level) override;
  void SetQuality(float quality) override;
  // Of all elements that follow.
  void SetShownOnPath(QORShownOnPath how);
  // Of what marks a body, among the elements of a list.
  void SetMarkStep(QORMarkStep step, QORVizElementType list);
  void SetAlphaFilterRatio(float ratio) override;
  void SetDialogFlag(int on) override;
  // A culling pass chooses its threads by itself.
  void SetMultiThreadMode(int on) override;
  void ActivateRayTracingFilter(ERaytracingFilterMode mode) override;
  void BeginMultipleDraw() override;
  void EndMultipleDraw() override;
  // While it is on, faces that come as skins, as one sees the inside of their solid, bound it all the same.
  void SetSkinsBoundSolid(bool on) { _skinsBoundSolid = on; }
  void BeginDrawSurfacicRep() override;
  void EndDrawSurfacicRep() override;
  void DrawHighLight() override;
  void EndDrawHighLight() override;
  void SetScissor(int x, int y, int width, int height) override;
  void UnsetScissor() override;
  void DrawScissor(float* polygon, const QORGraphicAttributeSet& attributes) override;
  void EndDrawScissor() override;
  QORVizVertexBuffer* SetCurrentVertexBuffer(QORVizVertexBuffer* buffer) override;
  void SetDrawInfoShaderOption(unsigned option) override;
  void SetCurrentDrawIndirectDrawCount(unsigned count) override;
  void SetCurrentDrawIndirectBuffer(VisRawBuffer* buffer) override;

 protected:
  void ImpositionsChanged() override;
  // Where a rep lies that is drawn next; of one that lies outside, cuts leave nothing to be recorded.
  QORBallSide FindCutSide(QORRep& rep) const;

 private:
  enum ElementFlag {
    NoDynamicElements = 1,
    NoMarkerElements = 2,
    NoLineicElements = 4,
    NoDrawInformation = 8
  };

  int Has(ElementFlag flag) const { return (_elementFlags & flag) != 0; }
  static bool IsTransparencySortedIn2D();
  void ReadSupport();

  // Steps of a traversal.
  void DrawDialog(QORViewpoint& viewpoint);
  void CreateViewport(QORViewpoint& viewpoint);
  void CreateWholeViewport(QORViewpoint& viewpoint);
  void BeginDraw3D(QOR3DViewpoint& viewpoint);
  void AddOwnClippingPlanes();
  void MeasureSlavePixel(QOR3DViewpoint& viewpoint);
  void MarkRayTracing(QORRep& rep, bool enter);
  // Whether the host has asked to leave it at what was visited.
  bool IsInterrupted() const;
  // Flags of InheritAttributes.
  static constexpr int PushBackground = 0x100, PopBackground = 0x200;
  void ChangeBackground(QORRep& rep, bool enter);
  void ChangeBackgroundNesting(bool enter);
  void KeepOut(int kind, bool isKeptOut);
  void TakeViewMode(QORRep& rep);
  void GiveViewModeBack();
  void RecordPolygonMode(int on);
  void SetCurrentRep(QORRep* rep) {
    _currentRep = rep;
    _solid = nullptr;
    _listsWithRep = _listsInSolid = 0;
    _depthRecorded = false;
  }
  void DrawPlainRange(const list<QORRep>& reps, int first, int end, int inside);
  bool DrawPlain(QORRep& rep, int inside);
  void DrawPlainBag(QOR3DBagRep& bag, int inside);
  void VisitPlainBag(QOR3DBagRep& bag, auto&& visit);
  void DrawPlainPart(const QOR3DCustomRep& part);
  void EnterMatrices();

  // See QORCullingRenderPlain.cpp.
  struct SharedRange;
  struct LeftRep;
  bool MayShare() const;
  void ShareReps(const list<QORRep>& reps, int first, int end, int inside);
  void BeginHelp(const QORCullingRender& main, QORDisplayList& sheet);
  void HelpWith(SharedRange& range, const QORCullingRender& main, const list<QORRep>& reps, int inside);
  bool MayHelpWith(QOR3DRep& rep) const;
  void LeaveRep(QORRep& rep, int inside);
  void DrawLeftRep(const LeftRep& left, size_t depth);

  // The choice of the element type.
  bool Draws2DMode() const;
  bool IsLineInPlane(const QORGraphicAttributeSet& attributes) const;
  bool IsShownAsBackground() const;
  bool IsAmongClearParts() const;
  bool AreFacesOpaque() const { return _opaqueFaces && _viewMode & QORViewMonochromeFaces; }
  bool IsMaterialUsed() const;
  void CrossEdgeOfSheet(QORRep& rep);
  // For a current material that needs a list of its own; else 0.
  int GetOwnListOfMaterial() const;
  int ChooseElementType(const QORGraphicAttributeSet& attributes);
  int ChooseFaceType(const QORGraphicAttributeSet& attributes);
  int ChooseByPriority(const QORGraphicAttributeSet& attributes) const;
  void _FastAddMaterialInDL(int type, void* material, int opcode, unsigned count, const UVKeyPair* mappings);
  void RecordMaterial(bool transparent, bool active, void* material, int opcode, unsigned count,
                      const UVKeyPair* mappings);

  bool IsCaptured() const;
  // Rare, and kept out of the way of the test that every part takes.
  [[gnu::noinline]] bool IsTooSmallForSlave(const QOR3DBoundingSphere& sphere) const;
  [[gnu::noinline]] int IsTooSmallOrOccluded(const QOR3DBoundingSphere& sphere);
  bool DrawsInOutlines(const QOR3DBoundingSphere& sphere, bool isBeyond);

  // Recording. The centre is that of the primitive, where it is known.
  bool RecordsLight() const;
  void Record(const void* gp, int opcode, const float* center = nullptr);
  void RecordFace(const void* gp, int opcode, const float* center = nullptr);
  void SetApart(const QORGraphicPrimitive& gp);
  // What the code of a face over the current vertex buffer grows by; `forShader` under a shader without a
  // texture.
  int GetTextureDimension(int forShader) const;
  void RecordWithView(const void* gp, int opcode);
  void RecordSymbols(const QOR2DLineGP& gp, char16_t symbol);
  void RecordArc(const QOR2DArcEllipseGP& gp, int opcode);
  void PushDepth(const float* center);
  const float* RecordNormalColumn();
  int GetFacing(QOR3DCylinderGP& gp);
  void RecordTube(const QOR3DBoundingGP& gp, int opcode);
  bool Cuts(const VisClipPlaneDesc& planes) const;
  void ApplyPlanes(VisClipPlaneDesc& planes);
  void EndTopPlanes();
  void RecordPlanes(const VisClipPlaneDesc& planes, int opcode);
  bool Cuts(const ClippingFilter& filter) const { return !_isUncut || !filter.sparesUncut; }
  void AddFilter(void* letter, int opcode, int endOpcode, bool sparesUncut);
  void RemoveFilter(const void* letter);
  void BeginFilter(const ClippingFilter& filter);
  void BeginFilterAgain(const ClippingFilter& filter);
  void EndFilter(const ClippingFilter& filter);
  void RecordClipping(void* value, int opcode);
  void KeepSpace(const void* letter, bool sparesUncut, std::vector<KeptSpace::Plane> planes);
  void KeepSpace(const void* letter, bool sparesUncut, const QORExtent& box);
  void ForgetSpace(const void* letter);
  void ForgetCutSide();
  QORBallSide FindCutSide(const QOR3DBoundingSphere& sphere) const;
  // Whether nothing of the current rep is left. What is painted over everything may be spared.
  bool IsCutAway() const {
    return _cutSide == QORBallSide::Outside && _currentElementType < QORViz2DModeElements && !_furtive;
  }
  void CountClipping(int step, bool caps);
  void BeginElementSections();
  void EndElementSections();
  [[gnu::noinline]] void RecordCapped(const void* gp, int opcode);
  void RecordSolid();
  void RecordState(void* value, int opcode);
  void RecordStateOfAll(void* value, int opcode);
  void RecordReference();
  void RecordRayTracing(int mode);
  void RecordPolygon(void* value, int opcode, bool isOutlined);

  std::unique_ptr<QORCullingDelegateRender> _drawInformationRender;
  std::vector<QOR4x4Matrix*> _waitingMatrices;  // of plain bags, behind those of the base

  std::vector<std::unique_ptr<QORCullingRender>> _helpers;  // one for each thread
  int _plainLeft = 0;               // to visit before others help, or before a helper gives up
  int _vainShares = 0;              // with too little to do
  SharedRange* _range = nullptr;    // what a helper works at
  std::vector<QOR3DBagRep*> _bags;  // that it is in
};
