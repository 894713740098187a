#pragma once

#include <memory>

#include "Math/QORMathPoint.h"
#include "System/QORCallbackManager.h"
#include "System/QORMetaClass.h"
#include "System/list.h"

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
class QORVisHighlightRenderingData;
class QORVisInfiniteEnvironment;
class QORVisInfiniteEnvironmentOverload;
class QORVizDisplayContext;
class QORViewpoint;
class l_QORSupport;
enum QORVis2DModeType : int;
enum QORVisShadowVersion : int;

// The drawing state of one viewer, without its window: the viewpoints that it shows and every setting that a
// frame follows. A graphics driver derives from it to make pixels. Draw() culls the scene into display lists
// and replays them, on clones of the viewpoints, before it returns.
//
// The support takes over the reference of whoever adds a viewpoint; RemoveViewpoint hands it back. Adding one
// that the support has already changes nothing, and the caller keeps that reference.
class QOR_EXPORT QORSupport : public QORCallbackManager {
  QORDeclareClass;

  // Device 0, -1 and 0xFFFFFFFF: none.
  QORSupport(int width, int height, const void* device);
  QORSupport(const QORSupport& source);
  QORSupport& operator=(const QORSupport&) = delete;

  // Viewpoints are kept by rising priority; afterEquals tells on which side of its equals a new one goes.
  virtual void AddViewpoint(QORViewpoint* viewpoint, int afterEquals);
  virtual void RemoveViewpoint(QORViewpoint* viewpoint);
  list<QORViewpoint>& GetListOfViewpoint() const { return const_cast<list<QORViewpoint>&>(_viewpoints); }
  void InitViewpoints();

  virtual void Draw();
  void DoDrawJob();
  void DrawSceneDirectly(QORViewpoint* viewpoint, short flag, short forceSprites);
  void ResetDL(list<QORViewpoint>& viewpoints);

  // Steps of a frame that a driver may replace.
  virtual QORRender* CreateCullingRender();
  virtual QORDrawRender* CreateDrawingRender();
  virtual list<QORViewpoint> Culling(list<QORViewpoint>& viewpoints);
  virtual void Drawing(list<QORViewpoint>& viewpoints);
  virtual void DrawWithRender(QORRender* render, list<QORViewpoint>& viewpoints);
  virtual void DrawWithDefaultRender(list<QORViewpoint>&) {}
  // Filters that come from the settings of the support; none does yet.
  void FillRenderWithFilter(QORRepRender&) const {}
  void CleanCullingRender(QORRender* render);
  virtual int PolyhedralHLR() { return 0; }

  // Copies pixels of the last frame into the image, bottom row first, and answers it.
  virtual QORPixelImage* GrabPixelImage(int x, int y, int width, int height, QORPixelImage* image,
                                        int option);

  l_QORSupport& GetLetter() const { return *_letter; }
  // One for the process.
  virtual QORCharacterFont* GetCharacterFont() const;

  virtual void SetBackgroundColor(float red, float green, float blue);
  void GetBackgroundColor(float* red, float* green, float* blue) const;
  virtual void SetGlobalAmbientLight(float red, float green, float blue);
  void GetGlobalAmbientLight(float* red, float* green, float* blue) const;
  void SetAmbientActivation(unsigned on);
  int IsAmbientActivated() const { return _ambientActivation; }
  QORColorMap* GetColorMap() const { return _colorMap.get(); }
  QORVizDisplayContext* GetDisplayContext() const { return _displayContext; }
  void SetDisplayContext(QORVizDisplayContext* context);
  QORGraphicMaterial* GetGraphicMaterial() const { return _graphicMaterial; }
  void SetGraphicMaterial(QORGraphicMaterial* material);
  void ResetGraphicMaterial();
  void SetDefaultMaterialProperties(float ambient, float diffuse, float specular);
  void GetDefaultMaterialProperties(float& ambient, float& diffuse, float& specular) const;

  virtual void SetViewMode(int bits, int on);
  // While see-through is on, the view mode is that of the reps in front.
  int GetViewMode() const { return _seeThruMode ? 11 : _viewMode; }
  int ViewMode(int mask) const { return GetViewMode() & mask; }
  int GetPolygonMode() const { return _polygonMode; }
  virtual void SetStereoMode(int mode, float value);
  void GetStereoMode(int* mode, float* value) const;
  virtual void SetOcclusionMode(short mode);
  virtual short GetOcclusionMode() const;
  virtual void SetWireframeMode(short mode);
  short GetWireframeMode() const { return _wireframeMode; }
  virtual void SetLogicalOperation(int operation);
  int GetLogicalOperation() const { return _logicalOperation; }
  int GetHighlightMode() const { return _highlightWord >> 1; }
  void SetHighlightMode(unsigned mode, unsigned gate);
  const QORVisHighlightRenderingData& GetHighlightRenderingData() const;
  bool IsAdvancedHighlightActivated() const;
  int GetBackground3DViewMode() const { return _background3DViewMode; }
  void SetBackground3DViewMode(int mode);
  int GetTransparencyMode() const { return _transparencyMode; }
  void SetTransparencyMode(int mode);
  int IsFogOn() const { return _fogMode; }
  void SetFogMode(int mode);
  int GetAntiAliasingMode() const { return _antiAliasingMode; }
  void SetAntiAliasingMode(int mode);
  int IsLightingDisabled() const { return _lightingDisabled; }
  void DisableLighting(int disabled) { _lightingDisabled = disabled; }

  // Size of the drawing in pixels, pixels per millimetre, and the ratio of a pixel's sides.
  void GetWidthAndHeight(float& width, float& height) const;
  void SetWidthAndHeight(float width, float height) {
    _width = width;
    _height = height;
  }
  float GetRatioWH() const { return _ratioWH; }
  void SetRatioWH(float ratio) { _ratioWH = ratio; }
  float GetMMInSupportUnit() const { return _pixelsPerMM; }
  void SetMMInSupportUnit(float pixelsPerMM) { _pixelsPerMM = pixelsPerMM; }
  const void* GetDisplay() const { return _device; }
  float GetLargeScreenRatio() const;
  virtual void ComputeVideoSize();

  // How coarse a shape may be, and how small a rep in pixels before it is left out.
  float GetSagPrecision() const { return _sagPrecision; }
  void SetSagPrecision(float sag);
  int GetCullingPrecision() const { return static_cast<int>(_cullingPrecision); }
  float GetCullingPrecisionf() const { return _cullingPrecision; }
  void SetCullingPrecision(int pixels);
  void SetCullingPrecisionf(float pixels);
  float GetCullVanishingRatio() const { return _cullVanishingRatio; }
  void SetCullVanishingRatio(float ratio);

  void AddClippingPlane(int count, float* points, float* normals, int mode);
  void RemoveClippingPlane();
  int GetClippingPlaneInfo(QORMathPointf** points, QORMathDirectionf** normals) const;
  int GetClippingMode() const { return _clippingMode; }
  void SetBoxPointAndNormal(int count, const float* points, const float* normals);
  int GetBoxNbPlane() const { return _boxPlaneCount; }
  void GetBoxPointAndNormal(QORMathPointf** points, QORMathDirectionf** normals) const;
  void SetSeeThruMode(unsigned mode) { _seeThruMode = mode & 1; }
  int GetSeeThruMode() const { return _seeThruMode; }
  void SetSeeThruPlane(QORMathPlane* plane);
  QORMathPlane* GetSeeThruPlane() const { return _seeThruPlane.get(); }
  void Set2DMode(QORVis2DModeType mode);
  QORVis2DModeType Get2DMode() const { return _2DMode; }
  void Set2DModePlane(const QORMathPlane& plane);
  const QORMathPlane* Get2DModePlane() const { return _2DModePlane.get(); }

  // Shadows need a driver that can draw them in the version asked for.
  static int IsShadowMappingPossible(QORVisShadowVersion version = static_cast<QORVisShadowVersion>(3));
  virtual void SetShadowMapSize(int size) { _shadowMapSize = size; }
  int GetShadowMapSize() const { return _shadowMapSize; }
  // 0 off, 1 to 4 on with version 0 to 3.
  virtual void SetShadowMode(int mode);
  int GetShadowMode() const;
  virtual void SetShadowOnFlag(unsigned char on);
  unsigned char GetShadowOnFlag() const { return _shadowOn; }
  QORVisShadowVersion GetShadowVersion() const { return _shadowVersion; }
  void SetShadowVersion(QORVisShadowVersion version);
  QORDataShadowMapping* GetShadowMappingData(int) { return nullptr; }
  void UpdateLightShadowData(QORDataShadowMapping*) {}
  int AddLight() { return ++_lightCount; }
  void ResetLight() { _lightCount = 0; }
  static int GetMaxLightNumber() { return _MaxNbLight; }
  static int _MaxNbLight;

  // Environments around the scene; a support without any ignores them.
  virtual void SetInfiniteEnvironment(const QORString&) {}
  virtual void SetInfiniteEnvironment(QORVisInfiniteEnvironment*) {}
  virtual void PushInfiniteEnvironment(const QORString&) {}
  virtual void PushInfiniteEnvironment(QORVisInfiniteEnvironment*) {}
  virtual void PopInfiniteEnvironment() {}
  virtual void PushOverloadInfiniteEnvironment(QORVisInfiniteEnvironmentOverload*) {}
  virtual void PopOverloadInfiniteEnvironment(QORVisInfiniteEnvironmentOverload*) {}
  void InvalidInfiniteEnv(int) {}
  virtual void OnAmbianceModified() {}

  // A change that alters which passes a frame needs raises this flag, here and on the slave windows.
  void SetUpdatePassAlgoFlag(short flag);
  short GetUpdatePassAlgoFlag() const { return _updatePassAlgoFlag; }
  void LockUpdatePassAlgoFlag() { ++_updatePassAlgoLock; }
  void UnlockUpdatePassAlgoFlag() { --_updatePassAlgoLock; }
  void SetUpdateSpritesMapsFlag(short flag);
  int AreSpritesActivated() const;
  unsigned GetOGLRenderDrawMode() const { return _oglRenderDrawMode; }
  void SetOGLRenderDrawMode(unsigned mode) { _oglRenderDrawMode = mode; }
  // Bits of what is drawn: 1 faces and edges, 2 what lies over them, 4 highlights, 8 the 2D viewpoints.
  unsigned GetDisplayLayerType() const { return _displayLayerType; }
  void SetDisplayLayerType(unsigned layers) { _displayLayerType = layers; }
  // For printed layouts: 0 everything, 1 and 2 one half each.
  void Set2DLayoutPrintMode(int mode);

  int GetUseTimer() const { return _useTimer; }
  void UseTimer(int use) { _useTimer = use; }
  void SetInterruptDraw(int interrupt) { _interruptDraw = interrupt; }
  int GetInterruptDraw() const { return _interruptDraw; }
  void StopTimer() { _interruptDraw = 0; }

  // Windows that repeat what this one shows.
  virtual int GetNbSlaveWindow() const { return 0; }
  virtual QORSupport* GetSlaveWindow(int) const { return nullptr; }

 protected:
  ~QORSupport() override;

  // One frame. The arguments are for drivers.
  virtual void _PerformDraw(QORViewpoint* viewpoint, short flag, short forceSprites);

 private:
  void Initialize();
  void CullFrame(list<QORViewpoint>& viewpoints);
  void DrawFrame(list<QORViewpoint>& viewpoints);
  // Runs the change on every slave window.
  template <class Change>
  void ForEachSlave(Change change) const;
  // Stores a setting; a new value makes the sprites stale.
  void ChangeSetting(int& setting, int value);

  float _sagPrecision = 0.5f;
  float _cullingPrecision = 2;
  float _cullVanishingRatio = 1;
  float _width = 0;
  float _height = 0;
  float _ratioWH = 1;
  float _pixelsPerMM = 3.6f;
  const void* _device = nullptr;

  l_QORSupport* _letter = nullptr;
  list<QORViewpoint> _viewpoints;
  QORUpdateEvent* _updateEvent = nullptr;
  QORSwapEvent* _swapEvent = nullptr;
  QORVizDisplayContext* _displayContext = nullptr;
  QORGraphicMaterial* _graphicMaterial = nullptr;
  std::unique_ptr<QORColorMap> _colorMap;
  float _ambientLight[3] = {0.5f, 0.5f, 0.5f};
  int _ambientActivation = 1;
  float _defaultMaterialProperties[3] = {1, 1, 0.58593798f};

  int _viewMode = 3;
  int _background3DViewMode = 0;
  int _polygonMode = 0;
  int _transparencyMode = 0;
  int _fogMode = 0;
  int _antiAliasingMode = 0;
  int _lightingDisabled = 0;
  int _logicalOperation = 0;
  int _stereoMode = 0;
  float _stereoValue = 0.5f;
  short _occlusionMode = 0;
  short _wireframeMode = 0;
  unsigned _highlightWord = 1;  // bit 0 lets the mode change, the mode lies above it

  int _clippingPlaneCount = 0;
  int _clippingMode = 0;
  QORMathPointf _clippingPoints[6];
  QORMathDirectionf _clippingNormals[6];
  int _boxPlaneCount = 0;
  QORMathPointf _boxPoints[6];
  QORMathDirectionf _boxNormals[6];
  int _seeThruMode = 0;
  std::unique_ptr<QORMathPlane> _seeThruPlane;
  QORVis2DModeType _2DMode{};
  std::unique_ptr<QORMathPlane> _2DModePlane;

  unsigned char _shadowOn = 0;
  QORVisShadowVersion _shadowVersion = static_cast<QORVisShadowVersion>(3);
  int _shadowMapSize = 512;
  int _lightCount = 0;

  unsigned _oglRenderDrawMode = 0x43E;
  unsigned _displayLayerType = 0xFFFFFFFFu;
  short _updatePassAlgoFlag = 1;
  short _updatePassAlgoLock = 0;
  int _useTimer = 0;
  int _interruptDraw = 0;
};
