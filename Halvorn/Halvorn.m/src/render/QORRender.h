#pragma once

#include "Math/QORMathPoint.h"
#include "System/QORMetaClass.h"
#include "graph/QORImpositions.h"
#include "primitives/QORGPTypes.h"

class IVisTexture;
class QOR2DArcCircleGP;
class QOR2DArcEllipseGP;
class QOR2DBoundingBox;
class QOR2DGeomTextAttributeSet;
class QOR2DGeometricTextGP;
class QOR2DLineGP;
class QOR2DMarkerGP;
class QOR2DPolygonGP;
class QOR2DQuadStripGP;
class QOR2DRectangleGP;
class QOR2DViewpoint;
class QOR2DViewport;
class QOR3DBoundingSphere;
class QOR3DCanonicalConeRep;
class QOR3DCanonicalCuboidRep;
class QOR3DCanonicalCurvedPipeRep;
class QOR3DCanonicalCylinderRep;
class QOR3DCanonicalPartialSphereRep;
class QOR3DCanonicalPartialTorusRep;
class QOR3DCanonicalRep;
class QOR3DCanonicalSphereRep;
class QOR3DCanonicalTorusRep;
class QOR3DCurvedPipeGP;
class QOR3DCylinderGP;
class QOR3DEdgeGP;
class QOR3DFaceGP;
class QOR3DIndexedLineGP;
class QOR3DIndexedLineGPVBO;
class QOR3DLightSourceGP;
class QOR3DLineGP;
class QOR3DMarkerGP;
class QOR3DMirrorGP;
class QOR3DOOCPointCloudGP;
class QOR3DPlanarFaceGP;
class QOR3DViewpoint;
class QOR3DViewport;
class QOR3x3Matrix;
class QOR4x4Matrix;
class QORCharacterFont;
class QORColorMap;
class QORDelegateRender;
class QORDynamicGP;
class QORFont;
class QORFreeTypeTextGP;
class QORGraphicMaterial;
class QORGraphicPrimitive;
class QORPixelImage;
class QORRep;
class QORRepPath;
class QORSupport;
class QORUnicodeString;
class QORViewpoint;
class QORViewport;
class QORVisFilter;
class QORVisGPUStorageManager;
class QORVisTexturesStorageManager;
class QORViz3DEdge;
class QORViz3DFace;
class QORViz3DLine;
class QORViz3DMarker;
class QORVizDynamicPrimitive;
class QORVizIndexed3DMarker;
class QORVizMetaClass;
class QORVizPrimitiveSet;
class QORVizUV3DEdge;
class QORVizUV3DFace;
class QORVizUV3DLine;
class QORVizVertexBuffer;
class QORVizVoxelGP;
class VisAttribute;
class VisGPGPUPrimitive;
class VisMaterial;
class VisPrimitive;
class VisRawBuffer;
class VisSubSupportData;
class vIVertexAssembly;
struct vIndexBufferRange;
template <class T>
class list;
enum QORVis2DModeType : int;
enum class QORBallSide : int;

// What a render copies when it is copied: values, and pointers to what others own.
struct QORRenderState {
  QORSupport* _support = nullptr;
  QORColorMap* _colorMap = nullptr;
  QORCharacterFont* _characterFont = nullptr;
  QORRep* _first3DRep = nullptr;
  QORGraphicMaterial* _currentMaterial = nullptr;
  QORGraphicMaterial* _fallbackMaterial = nullptr;
  VisMaterial* _currentVisMaterial = nullptr;
  VisAttribute* _currentVisAttribute = nullptr;
  QORVizVertexBuffer* _currentVertexBuffer = nullptr;
  QORVisGPUStorageManager* _gpuStorageManager = nullptr;

  QORGraphicAttributeSet _currentAttribute;
  QORImpositions _impositions;
  int _showSpace = 1;
  int _insideHidden = 0;
  int _viewMode = 0;
  int _inside = -1;
  int _furtive = 0;
  int _isPicking = 0;
  int _isDrawing = 0;
  int _isCulling = 0;

  // What the hooks for colours and lines have told last, and whether that counts.
  QORGraphicAttributeSet _toldAttribute;
  enum class ToldLook : char { Holds, Changed, Untold } _toldLook{};

  float _cullingPrecision = 0;  // pixels
  float _sagPrecision = 0;      // pixels
  float _modelCulling = 0;
  float _modelSag = 0;
  float _pixelSize = 1;  // model units for a pixel
  float _cullVanishingRatio = 0;
  float _width = 0;
  float _height = 0;
  float _pixelRatioWH = 1;
  float _mmInSupportUnit = 1;  // pixels for a millimetre
  float _toleranceScale = 1;

  unsigned _pointType = 0;
  float _pointSize = 0;
  int _stereoMode = 0;
  int _elementType = 68;
  int _spritesActivated = 0;
  int _drawingLeft = 0;
  int _geomTextNumber = 0;
  int _polygonMode = 0;
  int _backFaceCullingMode = 0;
  int _highlightMode = 0;
  int _lightingDisabled = 0;
  int _allElementInZMode = 0;
  int _advancedPriority = 0;
  int _background3DViewMode = 0;
  int _semanticLevel = 6;
  int _multiThreadMode = 0;
  int _driverWord = 0;
  int _2DModeState = 0;
  int _2DModeLock = 0;
  QORVis2DModeType _2DMode{};
  unsigned _refinement = 0;
  float _quality = 0;
  int _clippingPlaneCount = 0;  // 0 to 6
  int _clippingFlag = 0;
  float* _clippingPoints = nullptr;  // 3 floats for each plane; the caller's
  float* _clippingNormals = nullptr;
  int _isSubSupport = 0;
  float _subSupportPosition[2] = {};
  float _subSupportSize[2] = {};
  float _zoomForDefaultSize = 1;
  bool _cloneViewpointAtBeginDraw = true;
};

// Visitor of the scene graph. Culling, drawing, picking and measuring are renders: a rep is visited by its
// Draw with a render, asks it whether to go on, and lets its primitives call back the operation of their
// kind.
//
// One traversal: BeginDraw; for each rep DrawRepresentation and, when it answers non-zero, PushMatrix, the
// attributes, the children or primitives, PopMatrix; EndDrawRepresentation; at last EndDraw.
//
// A render of your own derives from QORRepRender, which walks viewpoints, and overrides what it cares for.
// What it leaves alone does nothing, answers "draw it", or turns a rich primitive into a simpler call on the
// same render. Each group below says which renders override it; the last is only called.
//
// One that reads surfaces overrides Draw3DFace, Draw3DPlanarFace, Draw3DCylinder, Draw3DCurvedPipe,
// DrawQORViz3DFace and Draw3DCanonicalRep, gives each of them to a QORMeasuredSurface, and finds where it
// lies in GetTopMatrix. Draw it with the viewpoints of a support: without one, all is out of view.
class QOR_EXPORT QORRender : protected QORRenderState {
  QORDeclareRootClass;

 public:
  explicit QORRender(const QORSupport& support);
  virtual ~QORRender();
  // Takes over the state; each render keeps the objects that it owns or holds.
  QORRender& operator=(const QORRender& source);
  // Makes the render ready for another traversal, on this support.
  void Clean(const QORSupport& support);

  // To override in any render, in the order of a traversal. All other primitives become calls of these.
  virtual void BeginDraw(QORViewpoint& viewpoint);
  // `data` belongs to the render and goes unchanged into the end call.
  virtual int DrawRepresentation(QORRep& rep, int mode, void*& data);
  // Whether a rep in space, a rep on a sheet, or a primitive is to be drawn. They make the attributes
  // current.
  virtual int IsDrawable(const QORGraphicAttributeSet& attributes, const QOR3DBoundingSphere& sphere,
                         const QORRep& rep, QORGraphicMaterial* material);
  virtual int IsDrawable(const QORGraphicAttributeSet& attributes, const QOR2DBoundingBox& box,
                         const QORRep& rep);
  virtual int IsDrawable(const QORGraphicAttributeSet& attributes);
  // Draw with the render that PushMatrix answers and hand it to PopMatrix. The base answers a copy of itself,
  // without the derived part: a class derived directly from this one overrides all three.
  virtual QORRender* PushMatrix(QOR3x3Matrix& matrix);
  virtual QORRender* PushMatrix(QOR4x4Matrix& matrix);
  // Points lie in the current frame, 3 or 2 floats each; the kind of a line is a QORLineKind.
  virtual void ImmediateDraw3DMarker(const float* points, int count, QORSymbolType symbol);
  virtual void ImmediateDraw3DLine(const float* points, int count, int kind, TessFlag flag);
  virtual void ImmediateDraw3DAnnotationText(const float* position, const QORUnicodeString& text,
                                             QORAnchorPoint anchor, float height, int option);
  virtual void ImmediateDraw3DImagePixel(const float* position, const QORPixelImage* image, int dx, int dy,
                                         int alphaMode);
  virtual void Draw3DIndexedLine(QOR3DIndexedLineGP& gp);
  virtual void Draw3DBufferedIndexedLine(QOR3DIndexedLineGPVBO& gp);
  virtual void Draw3DEdge(QOR3DEdgeGP& gp);
  virtual void Draw3DFace(QOR3DFaceGP& gp);
  virtual void Draw3DPlanarFace(QOR3DPlanarFaceGP& gp);
  virtual void Draw3DCylinder(QOR3DCylinderGP& gp, int facing);
  virtual void Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp);
  virtual void DrawLightSource(QOR3DLightSourceGP& gp);
  virtual void DrawOOCPointCloudGP(QOR3DOOCPointCloudGP& gp);
  // Packed primitives address the current vertex buffer.
  virtual void DrawQORViz3DFace(QORViz3DFace* face);
  virtual void DrawQORViz3DEdge(QORViz3DEdge* edge);
  virtual void DrawQORViz3DLine(QORViz3DLine* line);
  virtual void DrawQORViz3DMarker(QORViz3DMarker* marker);
  virtual void DrawQORVizIndexed3DMarker(QORVizIndexed3DMarker* marker);
  virtual void DrawQORVizVoxel(QORVizVoxelGP* gp);
  virtual void DrawVisPrimitive(VisPrimitive& primitive);
  virtual void DrawVisGPGPUPrimitive(VisGPGPUPrimitive& primitive);
  // These compute what they show from the view: call their ImmediateDraw with this render.
  virtual void DrawDynamicGP(QORDynamicGP& gp);
  virtual void DrawQORVizDynamicPrimitive(QORVizDynamicPrimitive& primitive);
  virtual void ImmediateDraw2DMarker(const float* points, int count, QORSymbolType symbol);
  virtual void ImmediateDraw2DLine(const float* points, int count, int kind, TessFlag flag);
  // Without primitives one polygon over all points; else triangles (4), strips (5) and fans (6) whose indices
  // start at 1.
  virtual void ImmediateDraw2DPolygon(const float* points, int count, int fill, int primitiveCount,
                                      const int* kinds, const int* lengths, const int* indices,
                                      TessFlag flag);
  virtual void ImmediateDraw2DQuadStrip(const float* points, int count, const float* colors);
  virtual void ImmediateDraw2DAnnotationText(const float* position, const QORUnicodeString& text,
                                             QORAnchorPoint anchor, float height, int option,
                                             const QORGraphicAttributeSet* textAttributes,
                                             const QORGraphicAttributeSet* frameAttributes);
  // Unlike the 3D form the offsets come last.
  virtual void ImmediateDraw2DImagePixel(const float* position, const QORPixelImage* image, int alphaMode,
                                         int dx, int dy);
  virtual void ImmediateDrawFreeTypeText(const QORFreeTypeTextGP* gp);
  virtual void PopMatrix(QORRender* render);
  virtual int EndDrawRepresentation(QORRep& rep, void*& data);
  virtual void EndDraw(QORViewpoint& viewpoint);

  // To override in renders that see more or less than their viewpoint does, as those that pick and measure.
  // The other forms of IsDrawable are mostly for elements, by their numbers in the rep.
  virtual int IsDrawable(const list<int>& indices);
  virtual int IsDrawable(int index);
  virtual int IsDrawable(const QORGraphicAttributeSet& attributes, QORGraphicMaterial* material);
  virtual int IsDrawable(const QORGraphicAttributeSet& attributes, const QORRep& rep,
                         QORGraphicMaterial* material);
  virtual int IsDrawable(const QORGraphicAttributeSet& attributes, const list<int>& indices);
  virtual int IsDrawable(const QORGraphicAttributeSet& attributes, int index);
  virtual int IsDrawable(const QORGraphicAttributeSet& attributes, const list<int>& indices, int option);
  virtual int IsDrawable(const QORGraphicAttributeSet& attributes, int index, int option);
  virtual int IsDrawable(const QORGraphicAttributeSet& attributes, const float* center, float radius,
                         int option);
  virtual int IsDrawable(const QORGraphicAttributeSet& attributes, const QOR2DBoundingBox& box, int option);
  // The position of the first of these 3D reps, from `first` on, that may be within reach; nothing needs to
  // be set up for those before it. Only picking renders are asked.
  virtual int FindNextInReach(const list<QORRep>& reps, int first);
  virtual int IsSeen(const float* point, const float* normal);
  virtual int IsToSmall(const QOR2DBoundingBox& box);
  virtual int IsToSmall(const QOR3DBoundingSphere& sphere);
  virtual int IsInside(const QOR2DBoundingBox& box);
  virtual int IsInside(const QOR3DBoundingSphere& sphere);
  // Sizes that still matter on the screen, in model units of the current frame, and the level of detail that
  // fits; the sags rise from level to level.
  virtual float Get3DModelCulling(const QOR3DBoundingSphere& sphere) const;
  virtual float Get3DModelSag(const QOR3DBoundingSphere& sphere) const;
  virtual int Get3DLODNumber(const QOR3DBoundingSphere& sphere, int count, const float* sags) const;
  virtual int ViewMode(int mask) const;
  virtual bool IsAOutlineCullingRender() const;
  virtual bool IsA3DBoundingBoxRender() const;
  // Whether a culling render is on its way to a hidden rep, to show a mark of it.
  virtual bool IsHighlightOnHiddenObj() const { return false; }
  virtual bool IsPreHighlightOnHiddenObj() const { return false; }
  // Whether DrawPath ends at leaves with their whole content.
  virtual bool IsTraverseDrawPath() const { return false; }

  // To override in renders that walk in a way of their own, or treat whole reps apart.
  virtual void Draw(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue);
  virtual void DrawFurtive(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue);
  virtual void DrawDialog(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue);
  virtual void DrawRepresentation(QORRep& rep);
  // Non-zero: the rep is left out.
  virtual int FilterRepresentation(QORRep& rep);
  virtual void EndFilterRepresentation(QORRep& rep);
  virtual void PushFilter(QORVisFilter* filter);
  virtual void PopFilter(QORVisFilter* filter);
  virtual int DrawCompiledRep(QORRep& rep);
  virtual void EndDrawCompiledRep(QORRep& rep);
  virtual void SetIgnoreCompiledRep(unsigned on);
  // A rep drawn as one whole, as a box or an instance.
  virtual void AddInstance(QORRep* rep);
  virtual QORRender& operator*=(const QOR3x3Matrix& matrix);
  virtual QORRender& operator*=(const QOR4x4Matrix& matrix);
  virtual int GetCurrentMatrix(QOR4x4Matrix& matrix);
  virtual int IsCurrentWorldScaled();
  virtual void GetWorldScaleCancelMatrix(QOR4x4Matrix& matrix);
  virtual void PushReference();
  virtual void PopReference();

  // To override where a rich primitive is worth more than the simpler calls that it becomes. A `first` index
  // is the one that the first element has for IsDrawable.
  virtual void Draw3DMarker(QOR3DMarkerGP& gp);
  virtual void Draw3DLine(QOR3DLineGP& gp);
  virtual void Draw3DEdges(QOR3DEdgeGP** gps, int count, int first);
  virtual void Draw3DMirror(QOR3DMirrorGP& gp);
  virtual void DrawQORVizUV3DFace(QORVizUV3DFace* face);
  virtual void DrawQORVizUV3DEdge(QORVizUV3DEdge* edge);
  virtual void DrawQORVizUV3DLine(QORVizUV3DLine* line);
  virtual void DrawPrimitiveSet(QORVizPrimitiveSet* set, QOR3DViewpoint* viewpoint, QOR3DViewport* viewport);
  virtual void DrawPrimitiveSet(QORVizPrimitiveSet* set);
  virtual void Draw2DMarker(QOR2DMarkerGP& gp);
  virtual void Draw2DLine(QOR2DLineGP& gp);
  virtual void Draw2DRectangle(QOR2DRectangleGP& gp);
  virtual void Draw2DQuadStrip(QOR2DQuadStripGP& gp);
  virtual void Draw2DPolygon(QOR2DPolygonGP& gp);
  virtual void Draw2DGeometricText(QOR2DGeometricTextGP& gp);
  virtual void Draw2DArcCircle(QOR2DArcCircleGP& gp);
  virtual void Draw2DArcEllipse(QOR2DArcEllipseGP& gp);
  virtual void ImmediateDraw3DPolyline(const float* points, int count, TessFlag flag);
  virtual void ImmediateDraw2DPolyline(const float* points, int count, TessFlag flag);
  virtual void ImmediateDraw2DQuadStrip(const float* points, int count, const float* colors,
                                        const unsigned char& alpha);
  // Picks pass over it.
  virtual void ImmediateDrawTriangle(float* a, float* b, float* c);
  // Batches of index ranges over one vertex assembly.
  virtual void SetVertexAssembly(const vIVertexAssembly* assembly);
  virtual void SetDrawInfoShaderOption(unsigned option);
  virtual void PushSimpleDraw(const vIndexBufferRange& range);
  virtual void PushDrawWithGP(const vIndexBufferRange& range, QORGraphicPrimitive& gp,
                              const QORVizMetaClass& kind);
  virtual void SetCurrentDrawIndirectDrawCount(unsigned count);
  virtual void SetCurrentDrawIndirectBuffer(VisRawBuffer* buffer);

  // To override in renders that record or draw how things look. SetCurrentAttribute tells through the Set…
  // behind it what has changed.
  virtual void SetCurrentAttribute(const QORGraphicAttributeSet& attributes);
  virtual void SetForeground(const int& colorIndex);
  virtual void SetForegroundRGBA(int rgba);
  virtual void SetLineAttributes(const int& thickness, const int& lineType);
  virtual void SetPointTypeAttribute(const unsigned& type);
  virtual void SetPointSizeAttribute(const float& size);
  virtual void SetCurrentVisAttribute(VisAttribute& attribute);
  virtual void SetCurrentVisAttributeNumInstance(unsigned count);
  virtual void SetCurrentVisAttributeNumBoneInstance(unsigned count);
  virtual void SetCurrentVisAttributeInstanceBuffer(VisRawBuffer* buffer);
  virtual void SetCurrentVisAttributeBoneTransformationBuffer(VisRawBuffer* buffer);
  virtual void SetCurrentVisAttributeBonePositionsBuffer(VisRawBuffer* buffer);
  // A flag pushes an imposition on what is drawn from now on; twice the flag pops it.
  virtual void InheritAttributes(const QORGraphicAttributeSet* attributes, int flags);
  // What outweighs reps overrules them, see QORImpositions.
  virtual void OverruleAttributes(const void* owner, int kinds, const QORImposedLook& by,
                                  bool isAnnotation = false);
  // Materials; null means none.
  virtual void SetCurrentMaterial(QORGraphicMaterial* material);
  virtual void SetCurrentVisMaterial(VisMaterial* material);
  virtual void SetMaterialProperties(QORGraphicMaterial& material);
  virtual void SetTexture(int on, QORGraphicMaterial& material);
  virtual void UpdateTextureParameters(QORGraphicMaterial& material);
  virtual void PushTextureMatrix(QOR4x4Matrix& matrix);
  virtual void PopTextureMatrix();
  virtual void SetUVTransform(const float* transform);
  // Setting a vertex buffer answers the previous one.
  virtual QORVizVertexBuffer* SetCurrentVertexBuffer(QORVizVertexBuffer* buffer);
  // Drawing states. As which QORVizElementType a recording keeps what follows.
  virtual void InheritElementType(int type, int mode);
  // 1: what follows lies wholly in the view.
  virtual void SetInside(int inside);
  // Its two lowest bits tell how many steps faces lie deeper than they are.
  virtual void SetPolygonOffset(int offset);
  // 1: of faces only the sides of their triangles are drawn.
  virtual void SetPolygonMode(int mode);
  // 0: nothing cuts what follows, such as the ground; 1 ends that.
  virtual void SetClippingMode(int mode);
  // Bits of QORViewModeBit, which hold below a node group.
  virtual void SetRenderingMode(unsigned mode);
  // Only reps of a host set these three. 1 leaves out faces that turn their back.
  virtual void SetBackFaceCullingMode(unsigned mode);
  virtual void SetTwoSidedLightingMode(unsigned mode);
  virtual void SetColorMask(int mask);
  virtual void SetDialogFlag(int on);
  virtual void SetFurtive(int furtive);
  virtual void SetAllElementInZMode(int on);
  virtual void DrawHighLight();
  virtual void EndDrawHighLight();
  virtual void DrawScissor(float* polygon, const QORGraphicAttributeSet& attributes);
  virtual void EndDrawScissor();
  virtual void PushToleranceScale(float scale);
  virtual void PopToleranceScale(float scale);
  virtual void ActivateRefinement(unsigned level);
  virtual void SetQuality(float quality);
  virtual void SetMultiThreadMode(int on);
  virtual void BeginMultipleDraw();
  virtual void EndMultipleDraw();
  virtual void BeginDrawSurfacicRep();
  virtual void EndDrawSurfacicRep();

  // To override in renders that replay display lists, if they treat textures and buffers apart: nobody else
  // calls these forms. They become the plain call.
  virtual void Draw3DFace1DTexture(QOR3DFaceGP& gp);
  virtual void Draw3DFace2DTexture(QOR3DFaceGP& gp);
  virtual void Draw3DFaceMultiTexture(QOR3DFaceGP& gp);
  virtual void Draw3DBufferedEdge(QOR3DEdgeGP& gp);
  virtual void Draw3DBufferedFace(QOR3DFaceGP& gp, int index);
  virtual void Draw3DBufferedFace1DTexture(QOR3DFaceGP& gp, int index);
  virtual void Draw3DBufferedFace2DTexture(QOR3DFaceGP& gp, int index);
  virtual void Draw3DBufferedFaceMultiTexture(QOR3DFaceGP& gp, int index);
  virtual void Draw3DPlanarFace1DTexture(QOR3DPlanarFaceGP& gp);
  virtual void Draw3DPlanarFace2DTexture(QOR3DPlanarFaceGP& gp);
  virtual void Draw3DPlanarFaceMultiTexture(QOR3DPlanarFaceGP& gp);
  virtual void Draw3DCylinder1DTexture(QOR3DCylinderGP& gp, int facing);
  virtual void Draw3DCylinder2DTexture(QOR3DCylinderGP& gp, int facing);
  virtual void Draw3DCylinderMultiTexture(QOR3DCylinderGP& gp, int facing);
  virtual void Draw3DCurvedPipe1DTexture(QOR3DCurvedPipeGP& gp);
  virtual void Draw3DCurvedPipe2DTexture(QOR3DCurvedPipeGP& gp);
  virtual void Draw3DCurvedPipeMultiTexture(QOR3DCurvedPipeGP& gp);
  virtual void DrawQORViz3DFace1DTexture(QORViz3DFace* face);
  virtual void DrawQORViz3DFace2DTexture(QORViz3DFace* face);
  virtual void DrawQORViz3DFaceMultiTexture(QORViz3DFace* face);

  // To call, from here on; no render has needed to override the virtual ones.

  // Traversals along paths.
  virtual void DrawPath(QORRepPath& path, QORViewpoint& viewpoint, int mode);
  virtual void DrawPathes(list<QORRepPath>& paths, QORViewpoint& viewpoint, int mode);

  // What is seen, and how large it is.
  virtual int IsDrawable(VisAttribute& attribute, int index);
  int IsDrawable(const QORGraphicAttributeSet& attributes, const QOR3DBoundingSphere& sphere, int option);
  virtual float Get2DModelCulling() const;
  virtual float Get2DModelSag() const;
  // Model units for one pixel, and for one millimetre, at a point of the current frame or in a 2D view.
  float GetPixelFromModelRatio() const;
  float GetPixelFromModelRatio(const QORMathPointf& point) const;
  float GetMMFromModelRatio() const;
  float GetMMFromModelRatio(const QORMathPointf& point) const;

  // Attributes.
  void SetCurrentAttribute(int colorWord, int rgba);
  const QORGraphicAttributeSet& GetCurrentAttribute() const { return _currentAttribute; }
  void EndOverruling(const void* owner);
  const QORImpositions& GetImpositions() const { return _impositions; }
  const QORImposedLook& GetImposedLook() const { return _impositions.GetLook(); }
  void SetImposedLook(const QORImposedLook& look);
  // How an element with these attributes shows.
  QORGraphicAttributeSet GetShownAttribute(const QORGraphicAttributeSet& own) const;
  // The attributes that are imposed; only those of kinds that are count.
  virtual const QORGraphicAttributeSet& GetInheritedColor() const { return GetImposedLook().attributes; }
  virtual const QORGraphicAttributeSet& GetInheritedASMColor() const { return GetImposedLook().attributes; }
  virtual const QORGraphicAttributeSet& GetInherited2DModeColor() const {
    return GetImposedLook().attributes;
  }
  // Whether somebody above imposes such an attribute.
  int ColorInheritance() const { return Imposes(QORInheritColor); }
  int ASMColorInheritance() const { return Imposes(QORInheritASMColor); }
  int AlphaInheritance() const { return Imposes(QORInheritAlpha); }
  int LineWidthInheritance() const { return Imposes(QORInheritThickness); }
  int LineTypeInheritance() const { return Imposes(QORInheritLineType); }
  int HighlightInheritance() const { return Imposes(QORInheritHighlight); }
  int FilterInheritance() const { return 0; }
  int Get2DModeInheritanceCounter() const { return Imposes(QORInherit2DMode); }
  QORGraphicMaterial* GetCurrentMaterial() const { return _currentMaterial; }
  virtual VisMaterial* GetCurrentVisMaterial() const;

  // Drawing states. The mode in which each view begins; SetPolygonMode leaves it as it is.
  int GetPolygonMode() const { return _polygonMode; }
  virtual void SetClippingPlanes(int count, float* points, float* normals, int flag);
  virtual void AddCurveClipping(float* curve);
  virtual void RemoveCurveClipping();
  virtual int GetFurtive() const;
  int IsAllElementInZMode() const { return _allElementInZMode; }
  void SetViewMode(int mask, int on);
  virtual void GetToleranceScale(float& scale);
  virtual unsigned GetRefinement();
  virtual void SetHRDOcclusionMapMode(unsigned mode);
  virtual unsigned GetHRDOcclusionMapMode();
  virtual int IsMultiThreadMode();

  // Primitives.
  virtual void Draw3DFaces(QOR3DFaceGP** gps, int count, int* indices);
  virtual void Draw3DFaces1DTexture(QOR3DFaceGP** gps, int count, int* indices);
  virtual void Draw3DFaces2DTexture(QOR3DFaceGP** gps, int count, int* indices);
  virtual void Draw3DFacesMultiTexture(QOR3DFaceGP** gps, int count, int* indices);
  virtual void Draw3DBufferedUVFace(QORVizUV3DFace* face, int index);
  virtual void Draw3DBufferedUVFace1DTexture(QORVizUV3DFace* face, int index);
  virtual void Draw3DBufferedUVFace2DTexture(QORVizUV3DFace* face, int index);
  virtual void DrawQORVizUV3DFace(QORVizUV3DFace* face, QOR3DViewpoint* viewpoint, QOR3DViewport* viewport);
  virtual void DrawQORVizUV3DEdge(QORVizUV3DEdge* edge, QOR3DViewpoint* viewpoint, QOR3DViewport* viewport);
  virtual void DrawQORVizUV3DLine(QORVizUV3DLine* line, QOR3DViewpoint* viewpoint, QOR3DViewport* viewport);
  QORVizVertexBuffer* GetCurrentVertexBuffer() const { return _currentVertexBuffer; }
  // Canonical shapes become their topology; Draw3DCanonicalRep decides for all.
  virtual void Draw3DCanonicalCone(QOR3DCanonicalConeRep& rep);
  virtual void Draw3DCanonicalCuboid(QOR3DCanonicalCuboidRep& rep);
  virtual void Draw3DCanonicalCurvedPipe(QOR3DCanonicalCurvedPipeRep& rep);
  virtual void Draw3DCanonicalCylinder(QOR3DCanonicalCylinderRep& rep);
  virtual void Draw3DCanonicalPartialSphere(QOR3DCanonicalPartialSphereRep& rep);
  virtual void Draw3DCanonicalPartialTorus(QOR3DCanonicalPartialTorusRep& rep);
  virtual void Draw3DCanonicalSphere(QOR3DCanonicalSphereRep& rep);
  virtual void Draw3DCanonicalTorus(QOR3DCanonicalTorusRep& rep);
  // Also for hosts, in QORDynamicGP::ImmediateDraw.
  virtual void ImmediateDraw2DNurbsOrPolyBezier(QORDynamicGP& gp);
  virtual void ImmediateDraw2DGeomText(QORFont* font, const QORUnicodeString& text,
                                       const QOR2DGeomTextAttributeSet& attributes, float size, int option);
  virtual void ImmediateDrawOcclusionBox(float xmin, float ymin, float zmin, float xmax, float ymax,
                                         float zmax);
  virtual void ReadFrontBuffer(const int* rectangle, QORPixelImage* image);

  // What is looked through. Between BeginDraw and EndDraw these lie in the frame of the current matrix: they
  // are moved there when somebody asks. Null outside, and where the view is of the other kind.
  QORViewpoint* GetViewpoint() const;
  QORViewport* GetViewport() const;
  QOR2DViewpoint* Get2DViewpoint() const;
  QOR2DViewport* Get2DViewport() const;
  virtual QOR3DViewpoint* Get3DViewpoint() const;
  QOR3DViewport* Get3DViewport() const;

  // The support and what comes from it.
  QORSupport* GetSupport() const { return _support; }
  QORColorMap* GetQORColorMap() const { return _colorMap; }
  QORCharacterFont* GetCharacterFont() const { return _characterFont; }
  float GetMMInSupportUnit() const { return _mmInSupportUnit; }
  float GetPixelRatioWH() const { return _pixelRatioWH; }
  void GetWidthAndHeight(float& width, float& height) const {
    width = _width;
    height = _height;
  }
  void SetWidthAndHeight(float width, float height) {
    _width = width;
    _height = height;
  }
  int GetHighlightMode() const { return _highlightMode; }
  void SetSubSupportData(const VisSubSupportData& data);
  int GetBackground3DViewMode() const { return _background3DViewMode; }
  void SetBackground3DViewMode(int mode) { _background3DViewMode = mode; }
  void DisableLighting(int disable) { _lightingDisabled = disable; }

  // The kind of traversal.
  int IsACullingRender() const { return _isCulling; }
  int IsADrawingRender() const { return _isDrawing; }
  int IsAPickingRender() const { return _isPicking; }
  int IsShowSpace() const { return _showSpace; }
  // Set below a hidden bag while the hidden space is drawn: everything there counts as hidden.
  int IsInsideHidden() const { return _insideHidden; }
  void SetInsideHidden(int inside) { _insideHidden = inside; }
  int GetSemanticLevel() const { return _semanticLevel; }
  void SetSemanticLevel(int level) { _semanticLevel = level; }
  int GetAdvancedPriority() const { return _advancedPriority; }
  void SetAdvancedPriority(int on) { _advancedPriority = on; }
  int AreSpritesActivated() const { return _spritesActivated; }
  void ActivateSprites(int on) { _spritesActivated = on; }
  int IsDrawingLeft() const { return _drawingLeft; }
  int GetGeomTextNumber() const { return _geomTextNumber; }
  // Off for a viewpoint that is a clone already. A raw one becomes the render's, with its viewport.
  bool IsCloneViewpointAtBeginDraw() const { return _cloneViewpointAtBeginDraw; }
  void SetCloneViewpointAtBeginDraw(bool clone) { _cloneViewpointAtBeginDraw = clone; }

  // The state lasts until the last lock is given back; setting it locks.
  int Get2DModeState() const { return _2DModeState; }
  void Set2DModeState(int state);
  void Lock2DMode() { ++_2DModeLock; }
  void Unlock2DMode();
  QORVis2DModeType Get2DMode() const { return _2DMode; }
  void Set2DMode(QORVis2DModeType mode) { _2DMode = mode; }

  QORDelegateRender* GetDelegateRender() const { return _delegate; }
  QORVisGPUStorageManager* GetGPUStorageManager() const { return _gpuStorageManager; }
  virtual void SetGPUStorageManager(QORVisGPUStorageManager* manager);
  virtual void SetTexturesStorageManager(QORVisTexturesStorageManager* manager);
  void UpdateFrameCounterOnGPUStorage(unsigned storage, unsigned space);

 protected:
  QORRender(const QORRender& source);

  // To override.
  virtual void Draw3DCanonicalRep(QOR3DCanonicalRep& rep);
  // What is imposed is another look now: the next attributes are told accordingly.
  virtual void ImpositionsChanged();
  virtual int DoMaterialTextureParametersEqual(QORGraphicMaterial& current, QORGraphicMaterial& material);
  // In renders that defer matrices: the views are asked for, and come into the current frame.
  virtual void MoveViews() const;

  // To call.
  // Has the next attributes told whole.
  void ForgetToldLook() { _toldLook = ToldLook::Untold; }
  // Tells the current ones whole, at once.
  void TellLook();
  virtual int DoesMaterialsTextureRequireUpdating(QORGraphicMaterial& material);
  // Whether the point projects into the parallelogram from a to b and from a to c.
  int IntersectionFrustum(QORMathPointf point, QORMathPointf a, QORMathPointf b, QORMathPointf c) const;

  // Neither takes nor gives references.
  void ChangeViewpoint(QORViewpoint* viewpoint);
  void ChangeViewport(QORViewport* viewport);
  // The pixel size of this viewpoint, and the model sizes that follow from it.
  void UpdateScale(QORViewpoint& viewpoint);
  // The radius of a finite sphere in the current frame, with what keeps its size on the screen.
  float GetSphereSize(const QOR3DBoundingSphere& sphere) const;
  // Whether the sphere lies outside the 3D view; also where there is none.
  bool IsSphereOutside(const QOR3DBoundingSphere& sphere) const;
  // The same and whether it lies wholly inside, for a finite sphere without a radius in millimetres.
  QORBallSide FindSide(const QOR3DBoundingSphere& sphere) const;
  // The position of the first of these 3D reps, from `first` on, that is not plainly outside the 3D view.
  int SkipRepsOutside(const list<QORRep>& reps, int first) const;
  // Hands the held viewpoint and viewport back.
  void DropView();
  // For a render that defers matrices. The matrix leads from the current frame to the frame of the views,
  // null when they agree; whoever asks for a view makes MoveViews bring them here. No references are taken or
  // given.
  void PlaceViews(QORViewpoint* viewpoint, QORViewport* viewport, const QOR4x4Matrix* toViews) const;
  const QOR4x4Matrix* GetMatrixToViews() const { return _toViews; }
  // The views as they lie now, whatever the frame.
  QORViewpoint* GetUnmovedViewpoint() const { return _viewpoint; }
  QORViewport* GetUnmovedViewport() const { return _viewport; }

  QORDelegateRender* _delegate = nullptr;
  QOR3DViewport* _clippingViewport = nullptr;  // the clipping planes of the state, one reference

 private:
  friend class QORDelegateRender;
  QORRender();

  void ReadSupport(const QORSupport& support);
  void BuildClippingViewport();
  void DrawPathElements(QORRepPath& path, int mode);
  bool Imposes(int kind) const { return GetImposedLook().kinds & kind; }

  // The point in the frame of the views; answers how much the way there enlarges lengths.
  double MapToViews(const QORMathPointf& point, QORMathPoint& mapped) const;
  int IsOutside(const QORMathPointf& center, float radius) const;
  // How far the point lies before the eye, along the sight, in lengths of the current frame.
  double GetDepth(const QORMathPointf& point) const;
  // The depth at which a perspective view shows lengths as large as this one does at the point.
  double GetPictureDepth(const QORMathPointf& point) const;
  void FindSight() const;
  // For a sphere with a radius in millimetres, below a matrix that stretches.
  QORBallSide FindStretchedSide(const QOR3DBoundingSphere& sphere) const;
  int IsBoxDrawable(const QORGraphicAttributeSet& attributes, const QOR2DBoundingBox& box);

  mutable QORViewpoint* _viewpoint = nullptr;
  mutable QORViewport* _viewport = nullptr;
  mutable const QOR4x4Matrix* _toViews = nullptr;
  mutable double _toViewsScale = 0;  // 0 not measured yet, negative when the matrix also distorts

  // What the size on screen of a million parts follows from. It is found when it is needed, and again after
  // the views have changed or left this class.
  struct Sight {
    bool known = false;
    bool perspective = false;
    double normal[3];  // against the sight
    double offset;     // the eye along it
    double focus;      // where a parallel view shows lengths as a perspective one does
  };
  mutable Sight _sight;
  bool _viewpointIs3D = false;
  bool _viewportIs3D = false;
  bool _viewIsClone = false;
};
