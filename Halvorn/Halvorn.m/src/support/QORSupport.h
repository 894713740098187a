#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>

#include "Math/QORMathPoint.h"
#include "System/QORCallbackManager.h"
#include "System/QORHandler.h"
#include "System/QORMetaClass.h"
#include "System/list.h"
#include "graph/QORSupportTypes.h"

class IVisTexturePtr;
class QOR3DBagRepWithBox;
class QOR3DLightSourceRep;
class QORCharacterFont;
class QORColorMap;
class QORDataShadowMapping;
class QORDrawRender;
class QORGraphicMaterial;
class QORMathPlane;
class QORPixelImage;
class QORRender;
class QORRepRender;
class QORString;
class QORSwapEvent;
class QORUpdateEvent;
class QORViewpoint;
class QORVisAdvancedHighlightData;
class QORVisContextFilter;
class QORVisHighlightRenderingData;
class QORVisInfiniteEnvironment;
class QORVisInfiniteEnvironmentOverload;
class QORVisInfiniteEnvironmentStack;
class QORVisRenderingStyleSet;
class QORVisuContext;
class QORVisuTexture;
class QORVizDisplayContext;
class l_QORSupport;
struct QORVisDynamicRenderingQualityData;
enum QORVizElementType : int;
struct VisAntialiasingInfo;
struct vDirectStats;
struct vGPUMemoryStat;

// The drawing state of one viewer, without its window: the viewpoints that it shows and every setting that a
// frame follows. A graphics driver derives from it to make pixels. Draw() culls the scene into display lists
// and replays them, on clones of the viewpoints, before it returns.
//
// The support takes over the reference of whoever adds a viewpoint; RemoveViewpoint hands it back. Adding one
// that the support has already changes nothing, and the caller keeps that reference.
class QOR_EXPORT QORSupport : public QORCallbackManager {
  QORDeclareClass;

  static constexpr int MaxPlanes = 6;
  static constexpr int LinetypeCount = 7, MaxDashes = 16;
  // What a shadow map covers of the scene.
  enum ShadowBe : int { ShadowBeSphere = 0, ShadowBeBox = 1 };

  // Device 0, -1 and 0xFFFFFFFF: none.
  QORSupport(int width, int height, const void* device);
  // Shows the same viewpoints with the same settings.
  QORSupport(const QORSupport& source);
  QORSupport& operator=(const QORSupport&) = delete;

  l_QORSupport& GetLetter() const { return *_letter; }

  // Viewpoints are kept by rising priority. A new one goes to one side of its equals.
  enum Side : int { BeforeEquals = 0, AfterEquals = 1 };
  virtual void AddViewpoint(QORViewpoint* viewpoint, int afterEquals);
  virtual void RemoveViewpoint(QORViewpoint* viewpoint);
  list<QORViewpoint>& GetListOfViewpoint() const { return const_cast<list<QORViewpoint>&>(_viewpoints); }
  // Reframes those that nobody has set yet.
  void InitViewpoints();

  // One frame. Between its passes the host may change or destroy reps and viewpoints, and release the
  // support. No other thread may draw this support meanwhile, or take its picture.
  virtual void Draw();
  void DoDrawJob();
  void DrawSceneDirectly(QORViewpoint* viewpoint, short flag, short forceSprites);
  void ResetDL(list<QORViewpoint>& viewpoints);

  // Steps of a frame that a driver may replace, like _PerformDraw, the whole of it.
  virtual QORRender* CreateCullingRender();
  virtual QORDrawRender* CreateDrawingRender();
  virtual void DrawWithRender(QORRender* render, list<QORViewpoint>& viewpoints);
  // Kept for older callers; frames don't call them.
  virtual list<QORViewpoint> Culling(list<QORViewpoint>& viewpoints);
  virtual void Drawing(list<QORViewpoint>& viewpoints);
  // Gives the render the filters that follow from the view mode and the 2D mode.
  void FillRenderWithFilter(QORRepRender& render) const;
  void CleanCullingRender(QORRender* render);

  // A change that alters which passes a frame needs raises this flag, here and on the slave windows.
  void SetUpdatePassAlgoFlag(short flag);
  short GetUpdatePassAlgoFlag() const { return _updatePassAlgoFlag; }
  // Makes the sprites stale, too, even while the flag is locked.
  void InvalidatePicture();
  void LockUpdatePassAlgoFlag() { ++_updatePassAlgoLock; }
  void UnlockUpdatePassAlgoFlag() { --_updatePassAlgoLock; }

  // Colours, light and materials. What an environment governs is kept for the time after it.
  virtual void SetBackgroundColor(float red, float green, float blue);
  void GetBackgroundColor(float* red, float* green, float* blue) const;
  virtual void SetGlobalAmbientLight(float red, float green, float blue);
  // Black while it is off.
  void GetGlobalAmbientLight(float* red, float* green, float* blue) const;
  void SetAmbientActivation(unsigned on);
  int IsAmbientActivated() const { return _settings.ambientActivation; }
  int IsLightingDisabled() const { return _settings.lightingDisabled; }
  void DisableLighting(int disabled) { _settings.lightingDisabled = disabled; }
  int GetLightViewerMode() const { return _settings.lightViewerMode; }
  void SetLightViewerMode(int mode) { _settings.lightViewerMode = mode; }
  int AddLight() { return ++_lightCount; }
  void ResetLight() { _lightCount = 0; }
  static int GetMaxLightNumber() { return _MaxNbLight; }
  QORColorMap* GetColorMap() const { return _colorMap.get(); }
  QORGraphicMaterial* GetGraphicMaterial() const { return _graphicMaterial; }
  void SetGraphicMaterial(QORGraphicMaterial* material);
  void ResetGraphicMaterial();
  QORGraphicMaterial* GetDefaultFxMaterial() const { return _defaultFxMaterial; }
  void SetDefaultFxMaterial(QORGraphicMaterial* material);
  void SetDefaultMaterialProperties(float ambient, float diffuse, float specular);
  void GetDefaultMaterialProperties(float& ambient, float& diffuse, float& specular) const;
  void SetCustomRenderingStyle(QORVisRenderingStyleSet* style);

  // Lines and texts. A line type is a count of dashes and gaps, and their lengths in millimetres, rounded to
  // sixteenths of the whole pattern. One that keeps its first values is drawn as the user's settings have it.
  QORVizDisplayContext* GetDisplayContext() const { return _settings.displayContext; }
  void SetDisplayContext(QORVizDisplayContext* context);
  void SetLinetypeTable(const int counts[LinetypeCount], const float lengths[LinetypeCount][MaxDashes]);
  void GetLinetypeTable(int counts[LinetypeCount], float lengths[LinetypeCount][MaxDashes]) const;
  // One for the process.
  virtual QORCharacterFont* GetCharacterFont() const;

  // What is drawn, and how, as bits of QORViewModeBit. Some push others out for good: QORViewHiddenLines the
  // faces and edges, and these it, also in one call. So switch them on to end it. While see-through is on,
  // the view mode is that of the reps in front.
  virtual void SetViewMode(int bits, int on);
  int GetViewMode() const {
    return _seeThruMode ? QORViewFaces | QORViewEdges | QORViewMaterials : _settings.viewMode;
  }
  int ViewMode(int mask) const { return GetViewMode() & mask; }
  // Despite its name, the view mode before the last change.
  int GetDithering() const { return _settings.previousViewMode; }
  QORVisContextFilter* GetViewModeContextualFilter() const { return _viewModeFilter; }
  int GetPolygonMode() const { return _settings.polygonMode; }
  int GetBlankingPolygonMode() const { return _settings.blankingPolygonMode; }
  void SetBlankingPolygonMode(int mode) { _settings.blankingPolygonMode = mode; }
  virtual void SetWireframeMode(short mode);
  virtual short GetWireframeMode() const { return _wireframeMode; }
  virtual void SetOcclusionMode(short mode);
  virtual short GetOcclusionMode() const;
  virtual void SetStereoMode(int mode, float value);
  void GetStereoMode(int* mode, float* value) const;
  virtual void SetLogicalOperation(int operation);
  int GetLogicalOperation() const { return _settings.logicalOperation; }
  int GetBackground3DViewMode() const { return _settings.background3DViewMode; }
  void SetBackground3DViewMode(int mode);
  int GetTransparencyMode() const { return _settings.transparencyMode; }
  void SetTransparencyMode(int mode);
  int IsFogOn() const { return _settings.fogMode; }
  void SetFogMode(int mode);
  // Bits of what is drawn: 1 faces and edges, 2 what lies over them, 4 highlights, 8 the 2D viewpoints.
  unsigned GetDisplayLayerType() const { return _settings.displayLayerType; }
  void SetDisplayLayerType(unsigned layers) { _settings.displayLayerType = layers; }
  // For printed layouts: 0 everything, 1 and 2 one half each.
  void Set2DLayoutPrintMode(int mode);

  // Highlight. After a call with a gate of 0, only such calls change the mode.
  int GetHighlightMode() const { return static_cast<int>(_settings.highlightMode); }
  void SetHighlightMode(unsigned mode, unsigned gate);
  const QORVisHighlightRenderingData& GetHighlightRenderingData() const;
  // Whether the culling pass records what is highlighted, or furtive, in main 3D viewpoints: always, when the
  // driver has no better way.
  bool IsHighlightPlain(bool furtive) const;
  void ActivateAdvancedHighlight(unsigned on, const QORVisAdvancedHighlightData& data);
  bool IsAdvancedHighlightActivated() const;
  // After the user has chosen another colour: renews those of advanced highlights. Plain ones follow.
  void UpdateHighlightColors();

  // How coarse a shape may be, in pixels. Reps whose bounding sphere has a radius of fewer pixels than the
  // culling precision aren't drawn: at first 2, also in pictures that are kept. Of a model that is nothing
  // but small parts, none is left then; with 0 all are drawn.
  float GetSagPrecision() const { return _settings.sagPrecision; }
  void SetSagPrecision(float sag);
  int GetCullingPrecision() const { return static_cast<int>(_settings.cullingPrecision); }
  float GetCullingPrecisionf() const { return _settings.cullingPrecision; }
  void SetCullingPrecision(int pixels);
  void SetCullingPrecisionf(float pixels);
  float GetCullVanishingRatio() const { return _settings.cullVanishingRatio; }
  void SetCullVanishingRatio(float ratio);
  void SetDynamicRenderingQuality(const QORVisDynamicRenderingQualityData& quality);

  // Anti-aliasing.
  int GetAntiAliasingMode() const { return _settings.antiAliasingMode; }
  void SetAntiAliasingMode(int mode);
  void GetAntiAliasingInfo(VisAntialiasingInfo& info) const;
  void SetAntiAliasingInfo(const VisAntialiasingInfo& info);
  unsigned GetAAFactor() const;
  void SetAAFactor(unsigned factor);
  int GetNbJitteringSamples() const { return static_cast<int>(GetAAFactor()); }
  void SetNbJitteringSamples(int count);
  unsigned IsAAEnable() const;
  unsigned Is_Super_Sampling_FSAA(unsigned& factor) const;
  unsigned IsAAEnabledOnSSAO() const;
  void SetAAOnSSAO(unsigned on);

  // Sprites, see the letter.
  void ActivateSprites(int on);
  int AreSpritesActivated() const;
  void ForceSpritesActivation(int on);
  void ForceSpritesDeactivation(int on);
  void SetStayReadyForSpriteFlag(short on);
  void SetUpdateSpritesMapsFlag(short flag);

  // Size of the drawing in pixels, pixels per millimetre, and the ratio of a pixel's sides.
  void GetWidthAndHeight(float& width, float& height) const;
  void SetWidthAndHeight(float width, float height);
  float GetRatioWH() const { return _settings.area.ratioWH; }
  void SetRatioWH(float ratio) { _settings.area.ratioWH = ratio; }
  float GetMMInSupportUnit() const { return _settings.area.pixelsPerMM; }
  void SetMMInSupportUnit(float pixelsPerMM) { _settings.area.pixelsPerMM = pixelsPerMM; }
  virtual void ComputeVideoSize();
  // The same for the inner picture of a headset.
  void GetInnerWidthAndHeight(float& width, float& height) const;
  void SetInnerWidthAndHeight(float width, float height);
  float GetInnerRatioWH() const { return _innerArea.ratioWH; }
  void SetInnerRatioWH(float ratio) { _innerArea.ratioWH = ratio; }
  float GetInnerMMInSupportUnit() const { return _innerArea.pixelsPerMM; }
  void SetInnerMMInSupportUnit(float pixelsPerMM) { _innerArea.pixelsPerMM = pixelsPerMM; }
  void GetScale(float& x, float& y) const;
  void SetScale(float x, float y) { _scale = {x, y}; }
  // How much larger than on a screen of 96 dots per inch symbols are drawn.
  float GetPointToPixelScale() const { return _settings.pointToPixelScale; }
  // Above 1 on a stereo wall.
  float GetLargeScreenRatio() const;
  const void* GetDisplay() const { return _settings.device; }

  // Replaces all planes by at most six, as three floats a point and a normal, which points to what is kept.
  // Those without a direction are left out. Mode 1 closes the solids that they cut.
  void AddClippingPlane(int count, float* points, float* normals, int mode);
  void RemoveClippingPlane();
  int GetClippingPlaneInfo(QORMathPointf** points, QORMathDirectionf** normals) const;
  int IsClipped(QORMathPointf** points, QORMathDirectionf** normals) const {
    return GetClippingPlaneInfo(points, normals);
  }
  int GetClippingMode() const { return _clippingMode; }
  // Six planes that replace the view of the main 3D viewpoints; any other count takes them away.
  void SetBoxPointAndNormal(int count, const float* points, const float* normals);
  int GetBoxNbPlane() const { return _settings.box.count; }
  void GetBoxPointAndNormal(QORMathPointf** points, QORMathDirectionf** normals) const;
  void SetSeeThruMode(unsigned mode);
  int GetSeeThruMode() const { return _seeThruMode; }
  void SetSeeThruPlane(QORMathPlane* plane);
  QORMathPlane* GetSeeThruPlane() const { return _seeThruPlane.get(); }
  // The 2D mode needs its plane, which goes when the mode is switched off.
  void Set2DMode(QORVis2DModeType mode);
  QORVis2DModeType Get2DMode() const { return _2DMode; }
  void Set2DModePlane(const QORMathPlane& plane);
  const QORMathPlane* Get2DModePlane() const { return _2DModePlane.get(); }

  // Shadows need a driver that can draw them in the version asked for.
  static int IsShadowMappingPossible(QORVisShadowVersion version = QORVisDefaultShadowVersion);
  // 0 off, 1 to 4 on with version 0 to 3.
  virtual void SetShadowMode(int mode);
  int GetShadowMode() const;
  virtual void SetShadowOnFlag(unsigned char on);
  unsigned char GetShadowOnFlag() const { return _shadowOn; }
  QORVisShadowVersion GetShadowVersion() const { return _settings.shadowVersion; }
  void SetShadowVersion(QORVisShadowVersion version);
  virtual void SetShadowMapSize(int size) { _settings.shadowMapSize = size; }
  int GetShadowMapSize() const { return _settings.shadowMapSize; }
  void SetShadowPolygonOffset(int factor, int units) { _settings.shadowPolygonOffset = {factor, units}; }
  void GetShadowPolygonOffset(int& factor, int& units) const;
  void SetLightViewFitting(int fitting) { _settings.lightViewFitting = fitting; }
  int GetLightViewFitting() const { return _settings.lightViewFitting; }
  void SetShadowBe(ShadowBe type);
  void AddShadowingLight(QOR3DLightSourceRep* light);
  void RemoveShadowingLight(QOR3DLightSourceRep* light);
  QOR3DBagRepWithBox* GetShadowingRep() const { return _shadowingRep; }
  QORDataShadowMapping* GetShadowMappingData(int) { return nullptr; }
  void UpdateLightShadowData(QORDataShadowMapping*) {}

  // The environment around the scene: the root, and those that commands lay over it for a while.
  virtual void SetInfiniteEnvironment(const QORString& name);
  virtual void SetInfiniteEnvironment(QORVisInfiniteEnvironment* environment);
  virtual void PushInfiniteEnvironment(const QORString& name);
  virtual void PushInfiniteEnvironment(QORVisInfiniteEnvironment* environment);
  virtual void PopInfiniteEnvironment();
  virtual void PushOverloadInfiniteEnvironment(QORVisInfiniteEnvironmentOverload* overload);
  virtual void PopOverloadInfiniteEnvironment(QORVisInfiniteEnvironmentOverload* overload);
  void CloneInfiniteEnvironment(const QORSupport& source);
  // Applies it anew: with the next frame, or at once.
  void InvalidInfiniteEnv(int update);
  // Of the environment that is shown; the clone has a reference for the caller.
  QORVisInfiniteEnvironment* GetCloneOfInfiniteEnvironment();
  QORString GetInfiniteEnvironmentRootName() const;
  // By the name of a property, such as "Shadow"; null asks whether there is an environment.
  unsigned IsEnvironmentActivated(const char* property = nullptr) const;
  QORVisWorldOrientation GetWorldOrientation() const { return _settings.worldOrientation; }
  void SetWorldOrientation(QORVisWorldOrientation orientation);

  // The grid that is shown for want of an environment, and the ground of any.
  void ActivateGridPlane(int on, const QORMathDirectionf& normal, const QORMathDirectionf& direction);
  void ModifyGridPlane(int automatic, const QORMathPointf& origin, float radius);
  int IsGridPlaneActivated() const;
  void UpdateInfiniteEnvGround();
  void UpdateGridPlane() { UpdateInfiniteEnvGround(); }
  void LockInfiniteEnvGroundUpdate(int lock);
  void LockGridPlaneAutoPosition(int lock) { LockInfiniteEnvGroundUpdate(lock); }

  // The host may cut frames short: once he asks for it, from any thread, one ends with what was visited of
  // the main 3D viewpoint; later ones show nothing of it until the timer is stopped. Only the time in which
  // the render engine meets a new scene can't be cut.
  // While this is on, all frames leave out edges and other lines.
  int GetUseTimer() const { return _useTimer; }
  void UseTimer(int use);
  void SetInterruptDraw(int interrupt) { _interruptDraw = interrupt; }
  int GetInterruptDraw() const { return _interruptDraw; }
  // For the drawing pass: the frame still shows what was recorded when he asked, or at least its volumes.
  bool IsReplayInterrupted(QORVizElementType type) const { return _interruptDraw && !ShowsInterrupted(type); }
  void StopTimer() { _interruptDraw = 0; }

  // Values that host and driver leave for one another; the library only keeps them.
  void* GetShaderCompileAction() const { return _shaderCompileAction; }
  void SetShaderCompileAction(void* action) { _shaderCompileAction = action; }
  void* GetShaderDrawAction() const { return _shaderDrawAction; }
  void SetShaderDrawAction(void* action) { _shaderDrawAction = action; }
  virtual QORVisuContext* GetVisuContext() const { return _visuContext; }
  void* GetState() const { return _settings.state; }
  unsigned GetOGLRenderDrawMode() const { return _oglRenderDrawMode; }
  void SetOGLRenderDrawMode(unsigned mode) { _oglRenderDrawMode = mode; }
  void SetFullScreenParameter(int x, int y, int width, int height) { _fullScreen = {x, y, width, height}; }
  // 0 when an output is missing.
  int GetFullScreenParameter(int* x, int* y, int* width, int* height) const;
  int& GetNVRenderNormal() { return _settings.normalRender; }
  float& GetNVRenderNormalWidth() { return _settings.normalRenderWidth; }
  float& GetNVRenderNormalHeight() { return _settings.normalRenderHeight; }
  int GetDrawPathMode() const { return _settings.drawPathMode; }
  int GetMirror() const { return _settings.mirror; }
  void SetMirror(int mirror) { _settings.mirror = mirror; }
  int IsMirroringActivated() const { return _mirroring != nullptr; }
  int GetPBufferActivated() const { return _settings.pBufferActivated; }
  void SetPBufferActivated(int on) { _settings.pBufferActivated = on; }
  int GetAllowAdvancedDrawingCapabilities() const { return _settings.advancedDrawing; }
  void SetAllowAdvancedDrawingCapabilities(int allow) { _settings.advancedDrawing = allow; }
  int GetMultiTexture() const { return _settings.multiTexture; }
  void SetMultiTexture(int on) { _settings.multiTexture = on; }
  int GetMultiThreadCullingMode() const { return _settings.multiThreadCullingMode; }
  short GetExposeJustDoneFlag() const { return _exposeJustDone; }
  void UnsetExposeJustDoneFlag() { _exposeJustDone = 0; }
  unsigned GetFrameBufferObjectId() const { return _frameBufferObjectId; }
  void ActivateSmartLoading() { _smartLoading = true; }
  bool IsSmartLoadingActivated() const { return _smartLoading; }

  // The buffer that is drawn into: 0 the back one, 1 the front one.
  int GetDrawBuffer() const { return _drawBuffer; }
  virtual void SwitchBack() { _drawBuffer = 0; }
  virtual void SwitchBackLeft() { _drawBuffer = 0; }
  virtual void SwitchBackRight() { _drawBuffer = 0; }
  virtual void SwitchFront() { _drawBuffer = 1; }
  virtual void SwitchFrontLeft() { _drawBuffer = 1; }
  virtual void SwitchFrontRight() { _drawBuffer = 1; }

  // From here on: what only a driver with a window or a picture can do. Rectangles count from the lower left
  // corner. First its buffers.
  virtual void Clear() {}
  virtual void Clear(int /*buffers*/) {}
  virtual void Clear(int /*x*/, int /*y*/, int /*width*/, int /*height*/) {}
  virtual void Swap() {}
  virtual void SwapBackBuffer() {}
  virtual void SaveRenderBuffer() {}
  virtual void RestoreRenderBuffer() {}
  virtual void EnableStencil() {}
  virtual void DisableStencil() {}
  virtual void ClearStencil() {}
  virtual void SetViewportSize(int /*width*/, int /*height*/) {}
  virtual unsigned GetBackBufferFBO() const { return 0; }
  virtual unsigned GetFBOMultisampled() const { return 0; }
  virtual HRESULT GivePBuffer(void*& /*buffer*/) { return E_FAIL; }

  // Pixels of the last frame, bottom row first. The forms with an image answer it, or for null a new one for
  // the caller. The option is for drivers: give 0. Depths come from malloc.
  virtual QORPixelImage* GrabPixelImage(int x, int y, int width, int height, QORPixelImage* image,
                                        int option);
  virtual QORPixelImage* GrabPixelZImage(int x, int y, int width, int height, QORPixelImage* image);
  virtual float* ReadZBuffer(int x, int y, int width, int height);
  virtual void WriteZBuffer(int /*x*/, int /*y*/, int /*width*/, int /*height*/, const float* /*depths*/) {}
  virtual void GrabVisuTexture(QORVisuTexture*) {}
  virtual void GrabIVisTexture(IVisTexturePtr&) {}
  virtual void GrabIVisTexture(int /*x*/, int /*y*/, int /*width*/, int /*height*/, IVisTexturePtr&) {}

  // Whether the driver can draw a picture by whose colours the library knows what is where. Without it, what
  // is in sight is found by rays, more slowly. It takes two operations:
  // - DrawWithDefaultRender clears the picture to the background and replays the display lists of these
  //   viewpoints, as the drawing render's Draw does for one after the other, with each colour to the bit:
  //   without light, materials, blending, smooth edges and environment. The lists are filled, unless the
  //   letter answers true to IsCullingRenderEnabled. It resets them (ResetDL), unless GetViewpointPersistence
  //   answers Kept.
  // - GrabPixelImage answers that picture as RGBA.
  virtual bool DrawsExactColors() const { return false; }
  virtual void DrawWithDefaultRender(list<QORViewpoint>&) {}

  // Other ways to draw.
  virtual void RendertoPixelBuffer(QORPixelImage*) {}
  virtual void DrawMapToWindow(QORVisuTexture*) {}
  virtual void DrawMapToWindow(const IVisTexturePtr&) {}
  virtual void FilterDrawToWindow() {}
  virtual void DrawSpot(int /*x*/, int /*y*/) {}
  virtual QORPixelImage* ComputeDistanceMap(QORViewpoint*) { return nullptr; }
  virtual int PolyhedralHLR() { return 0; }
  virtual void SetShadowOffset() {}
  virtual void UnsetShadowOffset() {}
  virtual void SetMultiThreadCullingMode(int) {}
  virtual bool SetPointToPixelScale(float) { return false; }
  virtual void OnAmbianceModified() {}
  virtual bool IsNewVisu() const { return false; }
  // Whether the driver itself draws the highlights that aren't plain.
  virtual bool HasAdvancedHighlights() const { return false; }
  virtual bool HasDrawFeature(QORDrawFeature) const { return false; }
  // Whether the driver removes hidden lines by itself, from the faces, edges and outlines of an ordinary
  // frame. QORViewpoint::IsLineDrawing tells where.
  virtual bool MakesLineDrawings() const { return false; }

  // Its graphics context.
  virtual int SetContext() { return 1; }
  virtual void UnsetContext() {}
  virtual void* GetContextId() const { return nullptr; }
  virtual void* GetLocalContextId() const { return nullptr; }
  virtual void* GetSupportId() const { return nullptr; }

  // Windows that repeat what this one shows.
  virtual int GetNbSlaveWindow() const { return 0; }
  virtual QORSupport* GetSlaveWindow(int) const { return nullptr; }
  // Calls the operation on the letter of every slave window.
  template <class Operation, class... Arguments>
  void TellSlaves(Operation operation, const Arguments&... arguments) const {
    ForEachSlave([&](auto& slave) { (slave.GetLetter().*operation)(arguments...); });
  }
  virtual HRESULT SynchronizeSlaveWindows() { return E_FAIL; }

  // The driver's limit; the library never sets it.
  static int _MaxNbLight;

 protected:
  ~QORSupport() override;

  // Before a frame: a driver waits here for the one before.
  virtual void _ForceSynchro() {}
  // One frame. The first two arguments are for drivers.
  virtual void _PerformDraw(QORViewpoint* viewpoint, short flag, short forceSprites);
  virtual void _GetMemoryStats(QORViewpoint*, uint64_t[11], float[2]) {}
  virtual void _GetObserverStats(QORViewpoint*, vDirectStats&) {}
  virtual void _GetGPUMemoryStats(vGPUMemoryStat&) {}

  struct Area {
    float width = 0;
    float height = 0;
    float ratioWH = 1;
    float pixelsPerMM = 1;
  };
  struct Planes {
    int count = 0;
    QORMathPointf points[MaxPlanes];
    QORMathDirectionf normals[MaxPlanes];
  };
  // What a copy takes over as it is.
  struct Settings {
    Area area;
    float pointToPixelScale = 1;
    const void* device = nullptr;

    float sagPrecision = 0.5f;
    float cullingPrecision = 2;
    float cullVanishingRatio = 1;
    Planes box;

    int viewMode = QORViewFaces | QORViewEdges;
    int previousViewMode = 0;
    int background3DViewMode = 0;
    int polygonMode = 0;
    int blankingPolygonMode = 1;
    int transparencyMode = 0;
    int fogMode = 0;
    int antiAliasingMode = 0;
    int logicalOperation = 0;
    int stereoMode = 0;
    float stereoValue = 0.5f;
    unsigned displayLayerType = ~0u;
    unsigned highlightMode = 0;
    bool highlightGateOpen = true;

    QORVisWorldOrientation worldOrientation = QORVisZUp;
    std::array<float, 3> ambientLight{0.5f, 0.5f, 0.5f};
    int ambientActivation = 1;
    int lightingDisabled = 0;
    int lightViewerMode = 1;
    std::array<float, 3> defaultMaterialProperties{1, 1, 0.58593798f};

    QORHandler<QORVizDisplayContext> displayContext;
    int dashCounts[LinetypeCount] = {0, 2, 2, 4, 6, 2, 4};
    float dashes[LinetypeCount][MaxDashes] = {
        {}, {1, 1}, {4, 1.5f}, {7, 1, 1, 1}, {7, 1, 1, 1, 1, 1}, {1, 1}, {2, 1, 10, 1}};

    QORVisShadowVersion shadowVersion = QORVisDefaultShadowVersion;
    int shadowMapSize = 512;
    std::array<int, 2> shadowPolygonOffset{7, 1};
    int lightViewFitting = 1;

    void* state = nullptr;
    int normalRender = 0;
    float normalRenderWidth = 0;
    float normalRenderHeight = 0;
    int drawPathMode = 0;
    int mirror = 0;
    int pBufferActivated = 1;
    int advancedDrawing = 1;
    int multiTexture = 0;
    int multiThreadCullingMode = 0;
  };

  // Drivers set some of these themselves.
  Settings _settings;
  QORVisuContext* _visuContext = nullptr;
  QOR3DBagRepWithBox* _shadowingRep = nullptr;
  void* _mirroring = nullptr;
  unsigned _frameBufferObjectId = 0;
  short _exposeJustDone = 0;
  // As they were when the timer was set; a driver draws more coarsely to keep it, and returns to them.
  float _savedSagPrecision = 0.5f;
  float _savedCullingPrecision = 2;

 private:
  friend class l_QORSupport;
  friend class VisViewModeServices;

  void Initialize();
  void ReadUserSettings();
  void ComputePointToPixelScale();
  void DrawFrame(QORViewpoint* viewpoint, short flag, short forceSprites);
  void CullClones(list<QORViewpoint>& clones);
  bool ShowsInterrupted(QORVizElementType type) const;
  void DrawClones(list<QORViewpoint>& clones);

  template <class Change>
  void ForEachSlave(Change change) const {
    for (int i = 0; i < GetNbSlaveWindow(); ++i) {
      if (QORSupport* const slave = GetSlaveWindow(i)) change(*slave);
    }
  }
  // Stores a setting; a new value makes the sprites stale.
  void ChangeSetting(int& setting, int value);
  void FollowRayTracingViewMode();
  void SetViewModeContextualFilter(QORVisContextFilter* filter);

  void UpdateInfiniteEnvironment();
  bool HasAutomaticGround() const;
  // Tells the letter what the shadows and the ground must know of the scene.
  void UpdateIntrospection();

  list<QORViewpoint> _viewpoints;
  QORHandler<l_QORSupport> _letter;
  std::unique_ptr<QORColorMap> _colorMap;
  QORVisInfiniteEnvironmentStack* _environments = nullptr;  // null only while it is made or replaced
  bool _showsEnvironment = false;
  QORHandler<QORGraphicMaterial> _graphicMaterial;
  QORHandler<QORGraphicMaterial> _defaultFxMaterial;
  QORHandler<QORVisContextFilter> _viewModeFilter;
  QORUpdateEvent* _updateEvent = nullptr;
  QORSwapEvent* _swapEvent = nullptr;

  Area _innerArea;
  std::array<float, 2> _scale{1, 1};
  std::array<int, 4> _fullScreen{};

  Planes _clippingPlanes;
  int _clippingMode = 0;
  int _seeThruMode = 0;
  std::unique_ptr<QORMathPlane> _seeThruPlane;
  QORVis2DModeType _2DMode = QORVis2DModeOff;
  std::unique_ptr<QORMathPlane> _2DModePlane;
  short _occlusionMode = 0;
  uint32_t _userBackground = 0;  // as the last frame found it
  short _wireframeMode = 0;
  unsigned char _shadowOn = 0;
  int _lightCount = 0;

  short _updatePassAlgoFlag = 1;
  short _updatePassAlgoLock = 0;
  int _useTimer = 0;
  std::atomic<int> _interruptDraw{0};
  enum class Shown : char { Nothing, Volumes, Everything } _shownWhenInterrupted{};
  int _drawBuffer = 0;
  unsigned _oglRenderDrawMode = 0x43E;
  void* _shaderCompileAction = nullptr;
  void* _shaderDrawAction = nullptr;
  bool _smartLoading = false;
};
