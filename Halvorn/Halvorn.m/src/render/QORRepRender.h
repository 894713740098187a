#pragma once

#include <climits>
#include <memory>
#include <span>
#include <vector>

#include "geometry/QOR4x4Matrix.h"
#include "graph/QORVisPLMRenderingStyleData.h"
#include "graph/QORVisRenderingStyleSet.h"
#include "render/QORRender.h"
#include "render/VizPrimitiveCacheBehavior.h"
#include "textures/IVisTexturePtr.h"

class QORDecalProjector;
class QORDecalStack;
class QORMaterialApplication;
class QORMaterialIBLParameters;
class QORMaterialStack;
class QORSGContext;
class QORVisFiltersStack;
class VisMaterialApplication;
class VisSGOccurrenceObserver;
class l_QORVisClippingSectionsFilter;
class l_QORVisClippingSphereFilter;
class l_QORVisClippingVolumesFilter;
class l_QORVisCurveClippingFilter;
struct UVKeyPair;

// What a traversing render copies when it is copied, beside the state of its base.
struct QORRepRenderState {
  static constexpr unsigned Channels = 8;
  static constexpr int AllFilters = INT_MAX;

  struct UVTransform {
    float offsetU = 0;
    float offsetV = 0;
    float rotation = 0;
    float scale = 1;
    friend bool operator==(const UVTransform&, const UVTransform&) = default;
  };
  struct LightingProperties {
    int32_t value = -1;
    uint32_t flags = 60;  // 1: value is set; 2: bits 2 to 5 are set, a setting; 0x40: bit 7 is set, a switch
  };

  // Numbers for PushReference: each level adds the step, less 4, to the one above.
  std::vector<int> _references;
  int _referenceDepth = 0;
  int _referenceStep = 4;

  unsigned char _scissorActive = 0;
  int _scissor[4] = {};
  int _polygonOffset = 0;
  float _alphaFilterRatio = 1;
  int _dialogMode = 0;
  bool _drawsPrehighlights = false;
  int _drawOrder = 1;
  int _annotationCounter = 0;
  int _filteringReason = 0;
  // In a hidden rep that leads to what annotations show: how many of the outermost filters lie above it. Only
  // what these show counts.
  int _showingFilters = AllFilters;

  // Rendering styles: which set of them, the one in force, and what it set aside.
  QORHandler<QORVisRenderingStyleSet> _renderingStyleSet;
  int _renderingStyleIndex = -1;
  int _currentRenderingStyle = -1;
  QORVisPLMRenderingStyleData _style;
  bool _inStyledRep = false;
  int _viewModeBeforeStyles = 0;

  // A view mode that filters force on a rep: 0 none, 1 asked for, 2 in force (set by derived renders), 3
  // ended.
  int _filterViewModeState = 0;
  int _filterViewMode = 0;
  int _filterViewModeCounter = 0;
  int _oldViewMode = 0;

  bool _hasCheckBox = false;
  float _checkBoxCenter[3] = {};
  float _checkBoxAxes[9] = {};
  float _checkBoxHalfSizes[3] = {};

  std::shared_ptr<const unsigned char[]> _layersFilter;  // none while it lets everything pass
  unsigned _compiledRepDepth = 0;
  unsigned _unobservedDepth = 0;  // below a rep that no engine draws
  bool _ignoreCompiledRep = false;
  std::vector<const VisSGOccurrenceObserver*> _compiledRepObservers;

  bool _applyWorldScale = false;
  bool _worldScaled = false;
  QORMathVector _worldScale;

  bool _defaultMaterialPushed = false;
  std::vector<UVTransform> m_uvTransformHeap;
  std::vector<QORHandler<QORMaterialIBLParameters>> m_iblParamsHeap;
  std::vector<LightingProperties> m_lightPropHeap;
  std::vector<IVisTexturePtr> _channelTextures[Channels];

  int _disabled[8] = {};
  int _savedBackground3DViewMode = 0;

  QORSGContext* _sgContext = nullptr;
  int _drawId = 0;
  int _parity = 0;
  int _repRenderId = 0;
  int _currentRepFatherIndex = 0;
  int _disableLook = 0;
  int _isPlmInheritModeOn = 0;

  QOR_EXPORT static VizPrimitiveCacheBehavior GetDefaultCacheBehavior();
  VizPrimitiveCacheBehavior _primitiveCacheBehavior = GetDefaultCacheBehavior();
};

// The render that walks the reps of viewpoints, base of those that cull, pick and measure. Whatever a rep
// brings along (matrix, attributes, material, decals, filters, styles) is pushed when the rep is entered and
// popped when it is left.
//
// Derived renders override what QORRender names, and from here what they care for in the first two groups.
// Behind these stands what is called, and then how this class walks.
//
// Matrices cost little until somebody looks through them: the viewpoint and the viewport move into the frame
// of a matrix at the first GetViewpoint, GetViewport and so on below it.
class QOR_EXPORT QORRepRender : public QORRender, protected QORRepRenderState {
  QORDeclareClass;

 public:
  // What can be switched off, in nested calls.
  enum EProperty {
    Highlight = 0,
    MainHighlight = 1,  // of main 3D viewpoints
    Prehighlight = 2,
    Furtive = 3,
    MainFurtive = 4,
    Background3DViewMode = 5,
    RenderingStyle = 6,
    Dialog = 7,
    PropertyCount = 8
  };
  enum ERaytracingFilterMode : int { RaytracingFilterOff = 0, RaytracingFilterOn = 1 };
  using UVTransform = QORRepRenderState::UVTransform;
  using LightingProperties = QORRepRenderState::LightingProperties;

  explicit QORRepRender(const QORSupport& support);
  QORRepRender(const QORRepRender& source);
  QORRepRender& operator=(const QORRepRender& source);
  ~QORRepRender() override;
  void Clean(const QORSupport& support);

  // To override: the state in force. After every change these tell the one that holds from now on.
  virtual void SetCurrentUV(unsigned count, const UVKeyPair* mappings);
  virtual void SetCurrentMaterialAndUV(QORGraphicMaterial* material, unsigned count,
                                       const UVKeyPair* mappings);
  virtual void SetCurrentVisMaterialAndUV(VisMaterial* material, unsigned count, const UVKeyPair* mappings);
  virtual void SetCurrentVisMaterialApplication(const VisMaterialApplication* application);
  virtual void SetIBLParameters(QORMaterialIBLParameters* parameters);
  virtual void SetLightingProperties(const LightingProperties& properties);
  virtual void SetChannelTexture(unsigned channel, IVisTexturePtr& texture);
  virtual void PushDecal(const QORDecalProjector* projector, QORGraphicMaterial* material,
                         const QOR4x4Matrix& matrix, const float* placement);
  virtual void PopDecal(const QORDecalProjector* projector);
  virtual void SetWorldScale(const QORMathVector& scale);
  // For a rep that keeps its size, while the world is scaled.
  void SuspendWorldScale(bool on);
  virtual void AddClippingPlanes(float* planes);
  virtual void RemoveClippingPlanes(float* planes);
  virtual void AddClippingSpheres(l_QORVisClippingSphereFilter* filter);
  virtual void RemoveClippingSpheres(l_QORVisClippingSphereFilter* filter);
  virtual void AddClippingSections(l_QORVisClippingSectionsFilter* filter);
  virtual void RemoveClippingSections(l_QORVisClippingSectionsFilter* filter);
  virtual void AddClippingVolumes(l_QORVisClippingVolumesFilter* filter);
  virtual void RemoveClippingVolumes(l_QORVisClippingVolumesFilter* filter);
  using QORRender::AddCurveClipping;
  using QORRender::RemoveCurveClipping;
  virtual void AddCurveClipping(l_QORVisCurveClippingFilter* filter);
  virtual void RemoveCurveClipping(l_QORVisCurveClippingFilter* filter);
  // In pixels, y from the lower edge.
  virtual void SetScissor(int x, int y, int width, int height);
  virtual void UnsetScissor();
  virtual void SetAlphaFilterRatio(float ratio);
  virtual void ActivateRayTracingFilter(ERaytracingFilterMode mode);
  virtual void SetRepLayerNumber(int layer);

  // To override: the walk, and what lies in reach of it.
  // The pass: 0 main, 1 furtive, 2 dialog.
  virtual void BeginDraw(QORViewpoint& viewpoint, unsigned pass);
  using QORRender::IsDrawable;
  virtual int IsDrawable(float x, float y, float z);
  virtual int IsOutside(float x, float y, float z);
  // Tests against an oriented box, 0 without one. The points are 3 floats each; an index type tells 8, 16 or
  // 32 bits by 0, 1, 2.
  virtual int CheckTriangleVersusBox(const float* triangle, QOR4x4Matrix* matrix, float tolerance);
  virtual int CheckTriangleStripVersusBox(const float* vertices, int count, const void* indices,
                                          int indexType, QOR4x4Matrix* matrix, float tolerance);
  virtual int CheckTriangleFanVersusBox(const float* vertices, int count, const void* indices, int indexType,
                                        QOR4x4Matrix* matrix, float tolerance);
  virtual int CheckPolylineVersusBox(const float* vertices, int count, int segmentsLeftOut,
                                     const void* indices, int indexType, int stride, QOR4x4Matrix* matrix,
                                     float tolerance);

 protected:
  // The reps of the viewpoint itself, without its highlights.
  virtual void DrawViewpointReps(QORViewpoint& viewpoint);
  // For renders that don't work on the clones of a frame, which has its own for them.
  virtual void DrawOnTopReps(QORViewpoint&) {}

 public:
  // To call, from here on; no render has needed to override the virtual ones.

  // Materials. `data` is a 32-bit word that tells the pop what the push did: that of DrawRepresentation, or
  // one of the caller's that starts at 0. The pushes answer what was in force before, null when that is
  // the same or a rendering style imposes its material; the pop answers what is in force again.
  virtual QORGraphicMaterial* PushMaterial(QORGraphicMaterial* material, unsigned inheritance, unsigned layer,
                                           void*& data);
  virtual QORGraphicMaterial* PushMaterial(QORGraphicMaterial* material, unsigned inheritance, void*& data);
  const VisMaterialApplication* PushMaterial(const VisMaterialApplication* application, void*& data);
  // For a single face, whose own material always shows, with all that its application says of it, and below
  // its own decals, of which the first is on top. Null without a material.
  void PushLookOfFace(const VisMaterialApplication* application,
                      std::span<const QORHandler<VisMaterialApplication>> decals, void*& data);
  void PopLookOfFace(void*& data) { PopRepLook(data); }
  virtual QORGraphicMaterial* PopMaterial(void*& data);
  // Four floats: offset u, offset v, rotation, scale.
  void PushUVTransform(const float* transform);
  void PopUVTransform();
  void PushIBLParameters(QORMaterialIBLParameters* parameters);
  void PopIBLParameters();
  void PushLightingProperties(const LightingProperties& properties);
  void PopLightingProperties();
  // Channels 1 to 8.
  void PushChannelTexture(unsigned channel, const IVisTexturePtr& texture);
  void PopChannelTexture(unsigned channel);

  // Filters. The first is in force in main 3D viewpoints only.
  void AddFilterForMainViewpoints(QORVisFilter* filter);
  // 1024 bytes; a non-zero one leaves out the reps of that layer, up to layer 999.
  void SetLayersFilter(const unsigned char* mask);
  // How many filters also show hidden reps, and why the last rep was filtered.
  int GetNumAF() const { return _annotationCounter; }
  bool HasFilters() const;
  int GetVisFilteringEnum() const { return _filteringReason; }
  virtual void RemoveCurveClipping(float* curve);
  virtual void SetFilterRepViewMode(int mode);
  virtual void UnSetFilterRepViewMode();
  // The view mode that a filter forced out of use, 0 while none does.
  int GetOldViewMode() const { return _oldViewMode; }

  // Reps that a render engine draws by itself are left to it while compiled reps are ignored.
  int IgnoreCompiledRep() const { return _ignoreCompiledRep; }
  // Narrows that to what these observers have. False when nothing changed.
  bool RegisterObserverForCompiledRep(const VisSGOccurrenceObserver* observer);
  bool UnregisterObserverForCompiledRep(const VisSGOccurrenceObserver* observer);

  // Other states.
  int ApplyWorldScale() const { return _applyWorldScale; }
  void SetApplyWorldScale(bool apply) { _applyWorldScale = apply; }
  virtual void GetPolygonOffset(int& offset);
  virtual void GetScissor(unsigned char& active, int& x, int& y, int& width, int& height);
  float GetAlphaFilterRatio() const { return _alphaFilterRatio; }
  virtual void CheckParallelepipedBox(const float* points, const float* normals, int unit);
  void Disable(int property, bool disable);
  int IsDisabled(int property) const { return _disabled[property] != 0; }
  void DisableHighlight(bool disable) { Disable(Highlight, disable); }
  void DisablePrehighlight(bool disable) { Disable(Prehighlight, disable); }
  void DisableFurtive(bool disable) { Disable(Furtive, disable); }
  // The rendering style of the viewpoint, -1 outside a traversal or without one.
  int GetPLMViewMode() const { return _renderingStyleIndex; }
  QORSGContext* GetSGContext() const { return _sgContext; }
  void SetSGContext(QORSGContext* context) { _sgContext = context; }
  // For canonical reps. It outlasts Clean, and starts as VizPrimitiveCacheDefautBehavior in the environment
  // says.
  VizPrimitiveCacheBehavior GetPrimitiveCacheBehavior() const { return _primitiveCacheBehavior; }
  void SetPrimitiveCacheBehavior(VizPrimitiveCacheBehavior behavior) { _primitiveCacheBehavior = behavior; }
  // The viewpoint in the frame of its reps, before any matrix.
  QORViewpoint* GetOuterViewpoint() const;

  // Kept for their owners; the render does not look at them.
  int GetDrawId() const { return _drawId; }
  void SetDrawId(int id) { _drawId = id; }
  int GetParity() const { return _parity; }
  void SetParity(int parity) { _parity = parity; }
  int GetRepRenderId() const { return _repRenderId; }
  void SetRepRenderId(int id) { _repRenderId = id; }
  int GetCurrentRepFatherIndex() const { return _currentRepFatherIndex; }
  void SetCurrentRepFatherIndex(int index) { _currentRepFatherIndex = index; }
  int GetDisableLook() const { return _disableLook; }
  void SetDisableLook(int disable) { _disableLook = disable; }
  int GetIsPlmInheritModeOn() const { return _isPlmInheritModeOn; }
  void SetIsPlmInheritModeOn(int on) { _isPlmInheritModeOn = on; }

 protected:
  void DrawViewpoint(QORViewpoint* viewpoint);
  void DrawFurtiveViewpoint(QORViewpoint* viewpoint);
  void DrawRepList(list<QORRep>& reps);
  void ImposeTransparency(bool on);

  // The filters that the traversal is under; null before the first one.
  const QORVisFiltersStack* GetFiltersStack() const { return _filters; }

  // The style in force among those of the viewpoint; 0 is the viewpoint's own, -1 none.
  virtual void SetCurrentPLMRenderingStlye(int style);
  void PushDefaultMaterial(const VisMaterialApplication* application);
  // Pushes the support's default material once more.
  void PushDefaultMaterial(int option);
  void PopDefaultMaterial();

  // The transformation of a sheet as one of space.
  static QOR4x4Matrix ToSpace(const QOR3x3Matrix& matrix);
  // The product of all matrices pushed, null when there is none.
  const QOR4x4Matrix* GetTopMatrix() const { return _depth ? &_levels[_depth - 1]->total : nullptr; }
  int GetMatrixDepth() const { return _depth; }
  // The centre and the radius of a sphere in the frame of the outer viewpoint.
  QORMathPoint MapToOuterFrame(const QOR3DBoundingSphere& sphere, double& radius) const;
  // The support may cut away what lies behind a plane.
  bool IsBehindSeeThruPlane(const QOR3DBoundingSphere& sphere) const;
  // The attributes that were current when the top matrix was pushed.
  const QORGraphicAttributeSet& GetTopAttribute() const;

  // Whether the material above moves textures, or projects them on whatever shows it.
  bool MovesTextures() const;

 public:
  // How it walks, see QORRender.
  void Draw(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue) override;
  void DrawFurtive(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue) override;
  void DrawDialog(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue) override;
  void BeginDraw(QORViewpoint& viewpoint) override;
  void EndDraw(QORViewpoint& viewpoint) override;
  using QORRender::DrawRepresentation;
  int DrawRepresentation(QORRep& rep, int mode, void*& data) override;
  int EndDrawRepresentation(QORRep& rep, void*& data) override;
  int FilterRepresentation(QORRep& rep) override;
  void EndFilterRepresentation(QORRep& rep) override;
  void PushFilter(QORVisFilter* filter) override;
  void PopFilter(QORVisFilter* filter) override;
  int DrawCompiledRep(QORRep& rep) override;
  void EndDrawCompiledRep(QORRep& rep) override;
  void SetIgnoreCompiledRep(unsigned on) override;
  int IsToSmall(const QOR2DBoundingBox& box) override;
  int IsToSmall(const QOR3DBoundingSphere& sphere) override;
  QORRender* PushMatrix(QOR3x3Matrix& matrix) override;
  QORRender* PushMatrix(QOR4x4Matrix& matrix) override;
  void PopMatrix(QORRender* render) override;
  void PushReference() override;
  void PopReference() override;
  int IsCurrentWorldScaled() override;
  void GetWorldScaleCancelMatrix(QOR4x4Matrix& matrix) override;
  void SetPolygonOffset(int offset) override;

 protected:
  void Draw3DCanonicalRep(QOR3DCanonicalRep& rep) override;
  void MoveViews() const override;
  // Those of the support, which cut the model wherever the scale takes it.
  QOR3DViewport GetOwnClippingPlanes(const QORMathVector& worldScale) const;

 private:
  // One pushed matrix and what it hides.
  struct Level {
    QOR4x4Matrix total;
    QOR4x4Matrix toViews;  // used when the views of an outer level have moved
    const QOR4x4Matrix* outerToViews = nullptr;
    QORViewpoint* outerViewpoint = nullptr;
    QORViewport* outerViewport = nullptr;
    QORViewpoint* movedViewpoint = nullptr;  // raw clones, kept for the next push to this level
    QORViewport* movedViewport = nullptr;
    float modelSag = 0;
    float modelCulling = 0;
    QORGraphicAttributeSet attribute;
  };
  // What was pushed for a rep under visit. `word` is what callers of PushMaterial have as well.
  struct DrawData {
    uint32_t word;
    uint32_t inheritance;
    int showingFilters;  // before the rep
  };
  // Bits of the word; the two lowest that IsOkToDraw answers come from DrawnShift on.
  enum DrawDataBit : uint32_t {
    DrawnShift = 16,
    Drawn = 3u << DrawnShift,
    MaterialPushed = 1u << 19,
    UVTransformPushed = 1u << 20,
    IBLParametersPushed = 1u << 21,
    LightMapPushed = 1u << 22,
    DecalsActive = 1u << 23,
    Filtered = 1u << 24,
    WorldScaleCancelled = 1u << 25,
    ScissorDrawn = 1u << 26,
    StyleEntered = 1u << 27
  };
  static constexpr unsigned DrawDataBlock = 1024;

  void ReadSupport(const QORSupport& support);
  void CopyState(const QORRepRender& source);
  void ReleaseFilters();
  QORMaterialStack& GetMaterialStack();
  void PushRepLook(QORRep& rep, uint32_t& word);
  void PopRepLook(void*& data);
  bool IsMaterialLocked() const { return _style.GetMeshMaterial(); }
  void BeginRenderingStyles(QORViewpoint& viewpoint);
  void EndRenderingStyles();
  QORVisPLMRenderingStyleData FindRenderingStyle(int style) const;
  void PushRepMaterial(QORRep& rep, const list<QORMaterialApplication>& applications, uint32_t& word);
  void PushRepDecals(QORRep& rep, const list<QORMaterialApplication>& applications, uint32_t& word);
  void PlaceDecal(VisMaterialApplication& application, const QOR4x4Matrix& frame, uint32_t layer);
  void CommitDecals(uint32_t& word);
  QOR4x4Matrix GetFrameOf(QORRep& rep) const;
  void PushApplicationState(const VisMaterialApplication& application, uint32_t& word);
  void PushLightMap(const VisMaterialApplication& application, uint32_t& word);
  void ApplyMaterial(bool useDefault);
  void ApplyDefaultMaterial();
  void ApplyMaterialsOf(int viewMode);
  void PushViewpointFilters(QORViewpoint& viewpoint);
  void PopViewpointFilters(QORViewpoint& viewpoint);
  Level& PushLevel(const QOR4x4Matrix& matrix);
  void CloneOwnViews(Level& level) const;
  void LeaveMatrices();
  void DisableOverlaidFeatures(bool disable);
  void CountAnnotation(const QORVisFilter& filter, int step);
  bool EntersUnderAnnotations(QORRep& rep);
  bool IsWhollyObserved(QORRep& rep) const;
  bool IsLayerFiltered(QORRep& rep) const;
  bool IsFilteredByStack(QORRep& rep);
  DrawData* AllocDrawData();
  void FreeDrawData();
  static bool IsChannel(unsigned channel);

  std::vector<std::unique_ptr<Level>> _levels;  // the first _depth ones are in use
  int _depth = 0;

  std::unique_ptr<QORMaterialStack> m_MaterialStack;
  std::unique_ptr<QORDecalStack> m_DecalStack;  // none before the first decal
  QORVisFiltersStack* _filters = nullptr;
  std::vector<QORVisFilter*> _mainViewpointFilters;

  std::vector<std::unique_ptr<DrawData[]>> _drawData;  // blocks, so that nothing in use moves
  unsigned m_DrawDataStackPos = 0;
};
