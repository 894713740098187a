#pragma once

#include "System/QORMutex.h"
#include "System/QORRawColl.h"
#include "ambiance/QORVisColor.h"
#include "ambiance/QORVisDynamicRenderingQualityData.h"
#include "geometry/QOR4x4Matrix.h"
#include "render/QORRender.h"

class QORDecalProjector;
class QORDisplayList;
class QORMaterialIBLParameters;
class QORPooledDisplayList;
class QORVisuTexture;
class VisIndicesDescription;
class VisMaterialApplication;
class VisVerticesDescription;
class l_QORVisClippingSectionsFilter;
class l_QORVisClippingSphereFilter;
class l_QORVisClippingVolumesFilter;
class l_QORVisCurveClippingFilter;
class l_QORVisuVIDDirectRenderer;
class l_QORVisuVIDDirectRendererShader;
struct QORDLSolid;
struct QORScissorStruct;
struct VisClipPlaneDesc;
using VisClipPlaneDescWithID = VisClipPlaneDesc;
enum QORVisEyeType : int;
enum QORMarkStep : int;
enum QORShownOnPath : int;
enum QORVizElementType : int;

// A material that covers the background of a view.
struct QORMaterialAsBackground {
  QORGraphicMaterial* material = nullptr;
};

// What a draw render copies when it is copied, beside the state of its base.
struct QORDrawRenderState {
  enum QORRenderMode : int;
  static constexpr int ElementTypes = 67;

  int _reference = 0;
  bool _alphaTransparency = false;
  bool _mainViewpointPass = false;
  int _lineAlphaDisabled = 1;
  int _cappingDisabled = 0;
  unsigned _drawHints = 0;
  bool _hasCustomStyle = false;
  int _plmViewMode = -1;
  int _savedViewMode = -1;
  unsigned _staticOrDynamic = 0;
  QORVisDynamicRenderingQualityData _dynamicQuality;
  int _dialogFilter = 0;
  bool _hasTypeFilter = false;
  unsigned char _typeFilter[ElementTypes] = {};
  l_QORVisClippingSectionsFilter* _sectionsFilter = nullptr;
  QORVisEyeType _eyeType{};
  int _stereoActive = 0;
  int _dimensionAsPixel = 0;
  bool _rayTracingFilter = false;
  bool _rayTracingHide = false;
  bool _rayTracingExclusive = false;
  // What is replayed of reps that are marked for the ray tracer. Others may rely on their states.
  enum class RayTraced : unsigned char { Nothing, States, Everything };
  RayTraced _rayTraced = RayTraced::Nothing;
  bool _boundingGPFilter = false;
  QORRenderMode _renderMode{};
};

// Replays the display lists that the culling pass has filled: viewpoint by viewpoint, element type by element
// type. It draws nothing itself. A graphics driver derives from it and overrides the hooks below, which do
// nothing here, and the primitives of QORRender; its support creates the derived render for each frame.
//
// For each viewpoint: BeginDraw; for each element type BeginDrawDL, the recorded calls, EndDrawDL; EndDraw.
class QOR_EXPORT QORDrawRender : public QORRender, protected QORDrawRenderState {
  QORDeclareClass;

 public:
  using QORDrawRenderState::QORRenderMode;

  explicit QORDrawRender(const QORSupport& support);
  ~QORDrawRender() override;
  QORDrawRender& operator=(const QORDrawRender& source);
  void Clean(const QORSupport& support);

  void Draw(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue) override;
  // The furtive layers, which Draw leaves out.
  void DrawFurtive(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue) override;
  void DrawStandard3DViewpoint(QOR3DViewpoint* viewpoint);
  void BeginDraw(QORViewpoint& viewpoint) override;

  // Answers a copy under the matrix, which PopMatrix deletes. A driver that keeps its own matrices answers
  // itself: the copy is no object of the derived class.
  QORRender* PushMatrix(QOR3x3Matrix& matrix) override;
  QORRender* PushMatrix(QOR4x4Matrix& matrix) override;

  // Colours: attributes and impositions end in SetColor, normals in SetNormal.
  void SetForeground(const int& colorIndex) override;
  void SetForegroundRGBA(int rgba) override;
  // What SetColor gets for attributes without a highlight while nothing is imposed on opaque elements.
  void GetOwnColor(const QORGraphicAttributeSet& attributes, float* color) const;
  float GetAlphaFilterValue() const { return _alphaFilterValue; }
  void SetAlphaFilterValue(float value);
  void GetGlobalAmbientLight(float& red, float& green, float& blue) const;
  void SetGlobalAmbientLight(float red, float green, float blue);

  // Primitives that compute what they draw for the current view, or for the given one.
  void DrawDynamicGP(QORDynamicGP& gp) override;
  void DrawDynamicGP(QORDynamicGP& gp, QORViewpoint* viewpoint, QORViewport* viewport);
  void DrawQORVizDynamicPrimitive(QORVizDynamicPrimitive& primitive) override;

  // Hands the descriptions of vertices and indices to the hooks for geometry.
  void DrawVisPrimitive(VisPrimitive& primitive) override;
  void DrawVisGPGPUPrimitive(VisGPGPUPrimitive& primitive) override;

  // The rectangle that the viewpoint fills, counted from the lower left corner.
  void GetGLViewport(QORViewpoint& viewpoint, int& x, int& y, int& width, int& height);

  // Element types and dialog geometry that the replay leaves out.
  void InitFilterDisplayList(int filter);
  void FilterDisplayList(int faces, int transparent, int all);
  void FilterDisplayList(QORVizElementType type, int filter);
  void FilterDialog(int filter) { _dialogFilter = filter != 0; }

  // Used for all that a viewpoint shows; takes no reference.
  void ForceMaterial(QORGraphicMaterial* material) { _forcedMaterial = material; }
  QORRenderMode GetRenderMode() const { return _renderMode; }
  void SetRenderMode(QORRenderMode mode) { _renderMode = mode; }
  QORVisEyeType& GetEyeType() { return _eyeType; }
  void SetEyeType(QORVisEyeType eye) { _eyeType = eye; }
  int GetStereoMode() const { return _stereoActive; }
  void GetDimensionAsPixel(int& on) const { on = _dimensionAsPixel; }
  void SetDimensionAsPixel(int on) { _dimensionAsPixel = on; }
  void EnableAlphaOnLine() { _lineAlphaDisabled = 0; }
  void DisableCappingPloygon() { _cappingDisabled = 1; }
  // Mode 1 while the view moves.
  void SetStaticOrDynamicMode(unsigned mode, const QORVisDynamicRenderingQualityData& quality);
  // One word: primitive types to leave out, and bit 16 for drawing in any order.
  unsigned GetDrawHints() const { return _drawHints; }
  void SetDrawHints(unsigned hints) { _drawHints = hints; }
  unsigned GetPrimitiveFilter() const { return _drawHints; }
  void SetPrimitiveFilter(unsigned filter) { _drawHints = filter; }
  bool IsOrderIndependentDraw() const { return (_drawHints & OrderIndependent) != 0; }
  void SetOrderIndependentDraw(bool on) {
    _drawHints = (_drawHints & ~OrderIndependent) | (on ? OrderIndependent : 0);
  }
  bool AreBoundingGPFiltered() const { return _boundingGPFilter; }

  // Hooks of the replay.
  virtual void DrawDLL(const list<QORPooledDisplayList>& displayLists, QORVizElementType type);
  virtual void BeginDrawDL(QORVizElementType type);
  virtual void DrawDL(QORDisplayList& displayList, QORVizElementType type);
  virtual void EndDrawDL(QORVizElementType type);
  // Called before geometry, materials and matrices; may move the place in the list. 0 leaves the matrix or
  // the material out.
  virtual int FxUpdatePass(bool geometry, int& index, int*& opcodes, void**& values);

  // Hooks for states. A colour has its final value.
  virtual void SetColor(float red, float green, float blue, float alpha);
  virtual void SetNormal(float x, float y, float z);
  virtual void SetWorldScale(const QORMathVector& scale);
  // A view mode for one rep; a negative one ends it.
  virtual void SetRepViewMode(QORVizElementType type, int mode);
  virtual void SetRepLayerNumber(int layer);
  virtual void SetCurrentDepth(float depth);
  virtual void SetDrawLayer(int layer);
  virtual void SetDrawGeomIndex(unsigned index);
  virtual void SetDrawPriority(unsigned short priority);
  virtual void SetAlphaTransparency(int on);
  virtual void SetZTestAnnotation(bool on);
  virtual void SetShownOnPath(QORShownOnPath how);
  // A driver that doesn't look what is in sight leaves it at the edges.
  virtual void SetMarkStep(QORMarkStep step);
  virtual void SetPointSpriteRenderingState();
  virtual void UnsetPointSpriteRenderingState();
  virtual void SetClearColor(float* color);
  virtual void ChangeViewport(int x, int y, int width, int height) const;
  virtual void GetModelViewMatrix(QOR4x4Matrix& matrix);
  using QORRender::SetCurrentVisAttribute;
  virtual void SetCurrentVisAttribute(VisAttribute* attribute);
  virtual void SetCurrentVisAttributePointType(unsigned type);
  virtual void SetCurrentVisAttributePointSize(float size);
  virtual void SetCurrentVisAttributeNumBone(unsigned count);

  // Hooks for materials.
  virtual void SetIBLParameters(const QORMaterialIBLParameters* parameters);
  virtual void SetLightingProperties(unsigned value, unsigned flags);
  virtual void SetChannelTexture(unsigned channel, IVisTexture* texture);
  virtual void SetCurrentVisMaterialApplication(const VisMaterialApplication* application);
  virtual void SetUVAssoc(unsigned slot, unsigned keyHash);
  virtual void PushDecal(const QORDecalProjector* projector, QORGraphicMaterial* material,
                         const QOR4x4Matrix& matrix, const float* parameters);
  virtual void PopDecal(const QORDecalProjector* projector);
  virtual void SetDefaultFxMaterial(QORGraphicMaterial* material);
  virtual void ResetDefaultFxMaterial();
  virtual void InternalDrawMaterialAsBackground(const QORMaterialAsBackground& background);

  // Whether a filter with these flags also clips what is drawn in that list, over the faces.
  static bool IsClippingAllowed(QORVizElementType type, unsigned flags, bool furtive);
  static bool IsClippingPlanesAllowed(QORVizElementType type, const VisClipPlaneDescWithID* planes,
                                      bool furtive);

  // Hooks for clipping. A scissor rectangle counts from the lower left corner. Planes come as a
  // VisClipPlaneDesc, which lies in the frame of the current matrix.
  virtual void SetScissor(QORScissorStruct& scissor);
  virtual void UnsetScissor();
  virtual void DrawClippingPlanes(float* planes);
  virtual void DrawClippingPlanesPass2(float* planes);
  virtual void EndDrawClippingPlanes(float* planes);
  virtual void DrawClippingSections(l_QORVisClippingSectionsFilter* filter);
  virtual void DrawClippingSectionsPass2(l_QORVisClippingSectionsFilter* filter);
  virtual void EndDrawClippingSections(l_QORVisClippingSectionsFilter* filter);
  virtual void DrawSubClippingSections(l_QORVisClippingSectionsFilter* filter, int first);
  virtual void DrawSubClippingSectionsPass2(l_QORVisClippingSectionsFilter* filter, int first);
  virtual void EndDrawSubClippingSections(l_QORVisClippingSectionsFilter* filter);
  // Non-zero: what lies between clipping sections is replayed once more.
  virtual int IsClippingSectionsPass2Activated();
  // The surfaces of the full zones of the sections in force, see QORVisProfileSectionManager. Without
  // sections nothing is written.
  virtual void GetClippingVolumeDomains(float*& vertices, float*& normals, int& floatCount, int*& indices,
                                        int*& zoneTriangleCounts, int& zoneCount);
  virtual void DrawClippingVolumes(l_QORVisClippingVolumesFilter* filter);
  virtual void EndDrawClippingVolumes(l_QORVisClippingVolumesFilter* filter);
  virtual void DrawClippingSpheres(l_QORVisClippingSphereFilter* filter);
  virtual void EndDrawClippingSpheres(l_QORVisClippingSphereFilter* filter);
  virtual void DrawCurveClipping(l_QORVisCurveClippingFilter* filter);
  virtual void EndDrawCurveClipping();

  // Hooks for geometry. DrawArrays and DrawElements draw the descriptions set before; a description that is
  // refused with a negative result leaves the primitive out.
  virtual void BeginDrawVisPrimitive();
  virtual void EndDrawVisPrimitive();
  virtual void SetPrimitiveType(unsigned type);
  virtual HRESULT SetVisVerticesDescription(VisVerticesDescription* description);
  virtual HRESULT SetVisIndicesDescription(VisIndicesDescription* description);
  virtual void DrawArrays(unsigned count);
  virtual void DrawElements(unsigned count);
  // One value of up to four components.
  virtual void SetVisColor(int count, _VisDataType type, void* data);
  virtual void SetVisNormal(int count, _VisDataType type, void* data);
  virtual void UnbindBufferObject();
  virtual void ImmediateDrawVoxelTree(QORVizVoxelGP* gp, const QORMathPointf* origin,
                                      const QORMathDirectionf* sight, float scale);
  using QORRender::Draw2DArcCircle;
  using QORRender::Draw2DArcEllipse;
  using QORRender::Draw2DGeometricText;
  virtual void Draw2DGeometricText(QOR2DGeometricTextGP& gp, QORViewpoint* viewpoint, QORViewport* viewport);
  virtual void Draw2DArcCircle(QOR2DArcCircleGP& gp, QORViewpoint* viewpoint, QORViewport* viewport);
  virtual void Draw2DArcEllipse(QOR2DArcEllipseGP& gp, QORViewpoint* viewpoint, QORViewport* viewport);
  virtual void ActivateOutlineComputation(unsigned on);
  virtual void DrawQORVizUV3DFace_Outline(QORVizUV3DFace* face, QOR3DViewpoint* viewpoint,
                                          QOR3DViewport* viewport);
  virtual l_QORVisuVIDDirectRenderer* GetVIDDirectRenderer(l_QORVisuVIDDirectRendererShader& shader);

  // Hooks for debugging.
  virtual void DumpChannelIntoFile(const char* path, unsigned channel, unsigned width, unsigned height) const;
  virtual void DumpVisuTextureIntoFile(const char* path, QORVisuTexture* texture) const;

  // Held around immediate drawing while threads share the scheduler.
  static QORMutex _mutexDynamicGP;

 protected:
  QORDrawRender(const QORDrawRender& source);

  void MoveViews() const override;
  using QORRender::ChangeViewport;
  // The part of the viewpoint's rectangle that lies in the sub-support, and its offset in there.
  void GetGLViewportInSubSupportContext(QORViewpoint* viewpoint, int& x, int& y, int& width, int& height,
                                        int& offsetX, int& offsetY);
  // Components from 0 to 1; false without a colour map.
  virtual bool ReadColor(int index, float* color) const;

  // While locked, the replay leaves the current material alone.
  void LockMaterialChg(unsigned lock) { _materialLock = lock; }
  void UnlockMaterialChg() { _materialLock = 0; }
  void ActivateFilterRayTracing(bool on) { _rayTracingFilter = on; }
  void ReplayRayTraced(RayTraced what) { _rayTraced = what; }
  // Draws by the view mode that the viewpoint imposes, until it is reverted.
  void ApplyPlmViewMode();
  void RevertPlmViewMode();
  void DrawQORVizDynamicPrimitive(QORVizDynamicPrimitive& primitive, QORViewpoint* viewpoint,
                                  QORViewport* viewport);
  unsigned HasDLGeometry(QORViewpoint* viewpoint, QORVizElementType type) const;

  const float* _normalColumn = nullptr;  // the sight in the frame of the current matrix, 4 floats
  QORRawCollint _channels;               // of the current material
  QORRawCollint _textureCoordinateSets;
  QORGraphicMaterial* _defaultFxMaterial = nullptr;
  // What BeginDrawSurfacicRep begins; null where it is told of no solid.
  const QORDLSolid* _solid = nullptr;
  // Set by a driver to see a range of clipping planes once more.
  int _planesMark = -2;
  // Set by a driver to replay states only.
  bool _geometrySuppressed = false;
  // Set by a driver that brings the view to where primitives stand by itself.
  bool _movesViews = false;

 private:
  friend class QORDisplayListReplay;
  static constexpr unsigned OrderIndependent = 0x10000;

  // A view that replaces the current one until the end of the scope.
  class ViewChange;

  void BeginDraw(QORViewpoint& viewpoint, int stereoMode, float stereoValue);
  void ReadSupport(const QORSupport& support);
  template <class Primitive>
  void DrawImmediately(Primitive& primitive);
  // False when no further set can be drawn.
  bool DrawIndexSet(VisVerticesDescription& vertices, VisIndicesDescription* indices, unsigned type);
  // Tell a computed primitive where its buffers lie on the device.
  bool BindBuffers(VisGPGPUPrimitive& primitive);
  void BindVertices(VisGPGPUPrimitive& primitive, VisVerticesDescription& vertices, unsigned index);
  void BindIndices(VisGPGPUPrimitive& primitive, unsigned index);
  template <class Bind>
  void BindStorage(VisRawBuffer* buffer, const char* failure, Bind bind);
  void Replay(QORViewpoint& viewpoint, int first, int last, bool interruptible);

  QOR4x4Matrix _toBorrowedViews;  // of a copy under a matrix, until somebody looks through it
  QORGraphicMaterial* _forcedMaterial = nullptr;
  unsigned _materialLock = 0;
  int _sectionsMark = -2;
  int _sectionsState = 0;
  float _alphaFilterValue = 1;
  QORVisColorf _ambientLight{1, 1, 1, 1};
};
