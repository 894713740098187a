#pragma once

#include <array>
#include <memory>
#include <vector>

#include "SoftAreas.h"
#include "SoftCuts.h"
#include "SoftEngine.h"
#include "SoftEnvironment.h"
#include "SoftPlaneSigns.h"
#include "SoftPrimitives.h"
#include "SoftRecords.h"
#include "SoftRims.h"
#include "SoftSprites.h"
#include "SoftState.h"
#include "SoftStreams.h"
#include "SoftTexts.h"
#include "SoftTubes.h"
#include "drawing/QORDrawRender.h"
#include "render/QORWorldScale.h"
#include "silhouettes/QOROutlineBuilder.h"
#include "viewpoint/QORMovedView.h"

class QOR3DBoundingGP;
class SoftDrawQueue;
class SoftLineDrawing;
class SoftBlockParts;
class SoftSupport;
struct SoftEdgeIndices;

// Takes what the display lists hold and hands it to the stages of the driver, which know nothing of renders
// (see ARCHITECTURE.md). Its matrices lie on a stack of its own: PushMatrix answers the render itself.
class SoftDrawRender : public QORDrawRender {
 public:
  explicit SoftDrawRender(SoftSupport& support);
  // From now on, as SoftSupport::DrawWithDefaultRender says.
  void DrawExactColors() { _isExact = true; }

  void Draw(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue) override;
  void BeginDraw(QORViewpoint& viewpoint) override;
  void BeginDrawDL(QORVizElementType type) override;
  void DrawDLL(const list<QORPooledDisplayList>& displayLists, QORVizElementType type) override;
  void DrawDL(QORDisplayList& displayList, QORVizElementType type) override;
  void EndDrawDL(QORVizElementType type) override;
  int FxUpdatePass(bool geometry, int& index, int*& opcodes, void**& values) override;

  QORRender* PushMatrix(QOR3x3Matrix& matrix) override;
  QORRender* PushMatrix(QOR4x4Matrix& matrix) override;
  void PopMatrix(QORRender* render) override;
  void GetModelViewMatrix(QOR4x4Matrix& matrix) override;
  // The scale comes as a matrix too; symbols ask for it in order to cancel it.
  void SetWorldScale(const QORMathVector& scale) override;
  int IsCurrentWorldScaled() override;
  void GetWorldScaleCancelMatrix(QOR4x4Matrix& matrix) override;

  using QORDrawRender::SetCurrentAttribute;
  void SetCurrentAttribute(const QORGraphicAttributeSet& attributes) override;
  void SetColor(float red, float green, float blue, float alpha) override;
  void SetLineAttributes(const int& thickness, const int& lineType) override;
  void SetCurrentMaterial(QORGraphicMaterial* material) override;
  void SetCurrentVisMaterial(VisMaterial* material) override;
  void SetCurrentVisMaterialApplication(const VisMaterialApplication* application) override;
  void SetUVAssoc(unsigned slot, unsigned keyHash) override;
  void SetUVTransform(const float* transform) override;
  void PushTextureMatrix(QOR4x4Matrix& matrix) override;
  void PopTextureMatrix() override;
  void SetLightingProperties(unsigned value, unsigned flags) override;
  void SetIBLParameters(const QORMaterialIBLParameters* parameters) override;
  void SetChannelTexture(unsigned channel, IVisTexture* texture) override;
  void PushDecal(const QORDecalProjector* projector, QORGraphicMaterial* material, const QOR4x4Matrix& matrix,
                 const float* parameters) override;
  void PopDecal(const QORDecalProjector* projector) override;
  void SetPolygonMode(int mode) override;
  void SetPolygonOffset(int offset) override;
  void SetBackFaceCullingMode(unsigned mode) override;
  void SetAlphaTransparency(int on) override;
  void SetZTestAnnotation(bool on) override;
  void SetShownOnPath(QORShownOnPath how) override;
  void SetMarkStep(QORMarkStep step) override;
  void SetScissor(QORScissorStruct& scissor) override;
  void UnsetScissor() override;
  void DrawScissor(float* polygons, const QORGraphicAttributeSet& attributes) override;
  void EndDrawScissor() override;
  void DrawClippingPlanes(float* planes) override;
  void EndDrawClippingPlanes(float* planes) override;
  void DrawClippingSections(l_QORVisClippingSectionsFilter* filter) override;
  void EndDrawClippingSections(l_QORVisClippingSectionsFilter* filter) override;
  void DrawClippingVolumes(l_QORVisClippingVolumesFilter* filter) override;
  void EndDrawClippingVolumes(l_QORVisClippingVolumesFilter* filter) override;
  void DrawClippingSpheres(l_QORVisClippingSphereFilter* filter) override;
  void EndDrawClippingSpheres(l_QORVisClippingSphereFilter* filter) override;
  void DrawCurveClipping(l_QORVisCurveClippingFilter* filter) override;
  void EndDrawCurveClipping() override;
  void BeginDrawSurfacicRep() override { SetSolid(_solid); }
  void EndDrawSurfacicRep() override { SetSolid(nullptr); }

  void Draw3DFace(QOR3DFaceGP& gp) override;
  void Draw3DPlanarFace(QOR3DPlanarFaceGP& gp) override;
  void Draw3DCylinder(QOR3DCylinderGP& gp, int facing) override;
  void Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) override;
  void Draw3DEdge(QOR3DEdgeGP& gp) override;
  void Draw3DIndexedLine(QOR3DIndexedLineGP& gp) override;
  void DrawQORViz3DFace(QORViz3DFace* face) override;
  void DrawQORViz3DEdge(QORViz3DEdge* edge) override;
  void DrawQORViz3DLine(QORViz3DLine* line) override;
  using QORDrawRender::DrawPrimitiveSet;
  void DrawPrimitiveSet(QORVizPrimitiveSet* set, QOR3DViewpoint* viewpoint, QOR3DViewport* viewport) override;
  void DrawQORViz3DMarker(QORViz3DMarker* marker) override;
  using QORDrawRender::DrawQORVizUV3DEdge;
  using QORDrawRender::DrawQORVizUV3DFace;
  using QORDrawRender::DrawQORVizUV3DLine;
  void DrawQORVizUV3DFace(QORVizUV3DFace* face) override;
  void ActivateOutlineComputation(unsigned on) override;
  void DrawQORVizUV3DFace_Outline(QORVizUV3DFace* face, QOR3DViewpoint* viewpoint,
                                  QOR3DViewport* viewport) override;
  void DrawQORVizUV3DEdge(QORVizUV3DEdge* edge) override;
  void DrawQORVizUV3DLine(QORVizUV3DLine* line) override;
  void DrawQORVizIndexed3DMarker(QORVizIndexed3DMarker* marker) override;
  void SetVertexAssembly(const vIVertexAssembly* assembly) override;
  void PushSimpleDraw(const vIndexBufferRange& range) override;
  void DrawVisPrimitive(VisPrimitive& primitive) override;
  HRESULT SetVisVerticesDescription(VisVerticesDescription* description) override;
  HRESULT SetVisIndicesDescription(VisIndicesDescription* description) override;
  void SetPrimitiveType(unsigned type) override { _drawType = type; }
  void SetCurrentVisAttributeNumInstance(unsigned count) override { _primitives.SetInstanceCount(count); }
  void SetCurrentVisAttributeInstanceBuffer(VisRawBuffer* buffer) override {
    _primitives.SetInstanceBuffer(buffer);
  }
  void DrawArrays(unsigned) override { DrawIndexSet(nullptr); }
  void DrawElements(unsigned) override { DrawIndexSet(_setIndices); }
  void EndDrawVisPrimitive() override { _primitives.ForgetVertices(); }
  void ImmediateDrawVoxelTree(QORVizVoxelGP* gp, const QORMathPointf* origin, const QORMathDirectionf* sight,
                              float scale) override;
  using QORDrawRender::DrawDynamicGP;
  void DrawDynamicGP(QORDynamicGP& gp) override;
  using QORDrawRender::DrawQORVizDynamicPrimitive;
  void DrawQORVizDynamicPrimitive(QORVizDynamicPrimitive& primitive) override;

  void ImmediateDraw3DLine(const float* points, int count, int kind, TessFlag flag) override;
  void ImmediateDraw3DMarker(const float* points, int count, QORSymbolType symbol) override;
  void ImmediateDraw3DAnnotationText(const float* position, const QORUnicodeString& text,
                                     QORAnchorPoint anchor, float height, int option) override;
  void ImmediateDraw3DImagePixel(const float* position, const QORPixelImage* image, int dx, int dy,
                                 int alphaMode) override;
  void ImmediateDraw2DLine(const float* points, int count, int kind, TessFlag flag) override;
  void ImmediateDraw2DMarker(const float* points, int count, QORSymbolType symbol) override;
  void ImmediateDraw2DAnnotationText(const float* position, const QORUnicodeString& text,
                                     QORAnchorPoint anchor, float height, int option,
                                     const QORGraphicAttributeSet* textAttributes,
                                     const QORGraphicAttributeSet* frameAttributes) override;
  void Draw2DPolygon(QOR2DPolygonGP& gp) override;
  void ImmediateDraw2DPolygon(const float* points, int count, int fill, int primitiveCount, const int* kinds,
                              const int* lengths, const int* indices, TessFlag flag) override;
  void ImmediateDraw2DQuadStrip(const float* points, int count, const float* colors) override;
  void ImmediateDraw2DQuadStrip(const float* points, int count, const float* colors,
                                const unsigned char& alpha) override;
  void ImmediateDraw2DImagePixel(const float* position, const QORPixelImage* image, int alphaMode, int dx,
                                 int dy) override;
  void ImmediateDrawTriangle(float* a, float* b, float* c) override;
  void ImmediateDrawFreeTypeText(const QORFreeTypeTextGP* gp) override;

 protected:
  void ImpositionsChanged() override;

 private:
  class OnSheet;
  // The array lives as long as the display list.
  struct ScissorPolygons {
    const float* data;
    QORGraphicAttributeSet look;
    SoftMatrix model;
  };

  // Once in a view, if there is one.
  bool ComposeTracedPicture();
  // The faces and outlines that the ray tracer leaves out.
  void DrawUntraced();
  void ChangeModel();
  void ChangeMaterial(QORGraphicMaterial* material, VisMaterial* visMaterial);
  // Bring the geometry up to date with what has changed since the last primitive.
  void PrepareModel();
  void Prepare();
  uint16_t GetWidthInPixels(int thickness) const;
  void CompleteLook();
  // Of faces whose outlines the culling pass doesn't find.
  void EdgeFaces();
  void PrepareCaps();
  void SetSolid(const QORDLSolid* solid);
  void CloseSolids();
  std::array<float, 3> GetOutlineColor() const;
  bool HasRims() const;
  // Of what is selected, whose caps may be all that one sees of it.
  static bool HasMarks(QORVizElementType type) {
    return type == QORVizEdges || type == QORVizHighlightedEdges;
  }
  void DrawRims();
  SoftStreams::Measure GetMeasure();
  void DrawRange(const vIndexBufferRange& range);
  // In the colours of the vertices, or null.
  void DrawRangeOnce(const vIndexBufferRange& range, const SoftVertexColors::Colors& colors);
  const QORGraphicMaterial* GetMaterialOfEffect() const;
  bool LacksEffect() const;
  // As a highlight, or by a colour that somebody wants back.
  bool HasFixedColor() const {
    return _look.isHighlighted || _isExact || _look.leavesMarks || _look.diffuse == 0;
  }
  // What has colours of its own is drawn in white, which these tint. Answers whether the effect gives
  // colours. Both may be null.
  bool SetOwnLook(const SoftEffect* effect, const VisComponentRun* ownColors);
  // Over faces plain lines are black, which may be the background of a line drawing.
  bool ReadColor(int index, float* color) const override;
  bool IsFlat() const { return _elementType >= QORViz2DElements; }
  SoftAlpha GetOwnAlpha() const {
    return IsFlat() || _elementType == QORVizTransparentElements ? SoftAlpha::Blends : SoftAlpha::Ignored;
  }
  void ChangeCuts() { _modelChanged = _lookChanged = true; }
  // The records of plain parts that begin here go to all processors; answers how many there are.
  int TakeRecords(int index, const int* opcodes, void* const* values);
  int TakeBlockParts(int index);
  bool TakesParts();
  SoftBlockParts* FindBlockParts(QORDisplayList& displayList, QORVizElementType type) const;
  void FinishWaiting();
  // Draws and reads all that may be changed by what comes next.
  void FinishBorrowed();

  // To where the current matrix leads; false without a viewport.
  bool MoveInto(QORMovedView& view) const;
  // Brings the moved view up to date; false when the current one serves.
  bool MoveView();
  void InMovedView(auto&& draw);
  void DrawFog(QOR3DViewpoint& viewpoint);
  SoftRaster::Rectangle GetWholeArea(const QORViewpoint& viewpoint) const;
  void FollowImmediateMatrix();
  void DrawBoundingGP(const QOR3DBoundingGP& gp);
  void DrawFace(const void* record, const QORVizVertexBuffer* buffer, auto&& getFace);
  void DrawEdge(const void* record, const QORViz3DEdge& edge, const QORVizVertexBuffer& buffer);
  void AddLine(const SoftEdgeIndices& indices, int kind, const float* points, size_t count);
  // Looks how much one sees of a line that marks a body. The points come as in SoftDrawQueue::AddLine.
  void WatchMark(int count, int kind, auto&& getPoint);
  void DrawIndexSet(VisIndicesDescription* indices);
  void DrawCube(const float* lowestAndHighest);
  void DrawText(const float* position, const QORUnicodeString& text, QORAnchorPoint anchor, float height);
  const float* To3D(const float* points, int count);
  // What the queue takes for it comes last.
  void AddArea(bool isClear, const auto&... face);

  SoftSupport& _softSupport;
  const bool _hasOwnDashes;  // among the line types of the support
  SoftRaster& _raster;
  SoftGeometry& _geometry;
  SoftDrawQueue& _queue;
  SoftEnvironment& _environment;
  SoftLineDrawing& _lineDrawing;
  SoftState _state{_raster, _geometry, _environment.GetLighting()};
  SoftShading& _shading = _state.GetShading();
  SoftCuts _cuts{_raster, _geometry};
  SoftStreams _streams{_geometry, _queue};
  SoftCaps& _caps = _cuts.GetCaps();
  SoftTubes _tubes{_queue, _shading, _caps};
  SoftSprites _sprites{_raster, _geometry, _queue};
  SoftTexts _texts{_raster, _geometry, _queue};
  SoftPrimitives _primitives{_geometry, _queue, _shading, _caps, _sprites};
  unsigned _drawType = 0;
  VisIndicesDescription* _setIndices = nullptr;
  SoftPlaneSigns _planeSigns{_raster, _geometry};

  const vIVertexAssembly* _assembly = nullptr;  // null unless it is that of a reference plane
  bool _isAssemblyListed = false;               // the one that was set stays as long as the display list

  SoftRecords _records;
  bool _takesRecords = false;  // of the lists under replay
  const SoftEngine::Presentation* _presentation = nullptr;
  SoftBlockParts* _blockParts = nullptr;  // of the list under replay, if it is the engine's

  // Of the list under replay: how many records there are, and how many were fetched ahead.
  int _recordCount = 0;
  int _fetched = 0;
  const void* _record = nullptr;  // what the last one points to

  SoftRaster::Rectangle _area{};  // of the view
  bool _isFirstView = true;
  bool _isFurtivePass = false;
  bool _isExact = false;
  bool _isLineDrawing = false;
  bool _tracedPictureIsDue = false;
  bool _drawsUntraced = false;
  bool _completesSolids = false;
  std::vector<ScissorPolygons> _polygons;

  std::vector<SoftMatrix> _models{1};
  bool _modelChanged = true;
  QORMathVector _worldScale = QORNoWorldScale;

  SoftLook _look;
  QORGraphicMaterial* _material = nullptr;
  VisMaterial* _visMaterial = nullptr;
  bool _lookChanged = true;
  QORShownOnPath _shownOnPath{};
  // How long the lines of a mark are, and how much of them one sees, in pixels. Little is enough of short
  // ones.
  struct Sight {
    static constexpr double Enough = 32, LeastPart = 0.25;
    bool IsEnough() const { return seen >= Enough; }
    bool ShowsMark() const { return IsEnough() || (seen > 0 && seen >= LeastPart * whole); }
    double seen = 0, whole = 0;
  };
  Sight _markSight;
  bool _watchesMark = false;
  bool _lacksMark = false;  // so that what comes leaves its rim
  bool _marksOnlyCaps = false;
  SoftRims _rims{_raster};

  QORViewpoint* _frameViewpoint = nullptr;
  QORMovedView _movedView;  // to where immediate primitives stand
  bool _movedViewIsStale = true;
  size_t _movedViewDepth = 0;  // the number of matrices above the one that is drawing itself, else 0
  QORMovedView _innerView;     // below the matrices that it pushes

  std::unique_ptr<QOROutlineBuilder> _outlineBuilder;  // of the rep whose refined faces come

  // Scratch.
  std::vector<float> _points;
  SoftAreas::Triangles _triangles;
};
