#pragma once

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
class QORVisContextFilter;
class QORVisFilter;
class QORVisHighlightRenderingData;
class QORVisInfiniteEnvironment;
class QORVisInfiniteEnvironmentOverload;
class QORVisInfiniteEnvironmentStack;
class QORVizDisplayContext;
class QORViewpoint;
class l_QORSupport;
struct QORVisDynamicRenderingQualityData;
enum QORVis2DModeType : int;
enum QORVisShadowVersion : int;

// The drawing state of one viewer, without its window: the viewpoints that it shows and every setting that a
// frame follows. A graphics driver derives from it to make pixels. Draw() culls the scene into display lists and
// replays them, on clones of the viewpoints, before it returns.
//
// The support takes over the reference of whoever adds a viewpoint; RemoveViewpoint hands it back.
class QOR_EXPORT QORSupport : public QORCallbackManager {
  QORDeclareClass;

 public:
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
  virtual void DrawWithDefaultRender(list<QORViewpoint>& viewpoints);
  void FillRenderWithFilter(QORRepRender& render) const;
  void CleanCullingRender(QORRender* render);
  virtual int PolyhedralHLR();

  // Copies pixels of the last frame into the image, bottom row first, and answers it.
  virtual QORPixelImage* GrabPixelImage(int x, int y, int width, int height, QORPixelImage* image, int option);

  l_QORSupport& GetLetter() const { return *_letter; }
  virtual QORCharacterFont* GetCharacterFont() const;

  virtual void SetBackgroundColor(float red, float green, float blue);
  void GetBackgroundColor(float* red, float* green, float* blue) const;
  virtual void SetGlobalAmbientLight(float red, float green, float blue);
  void GetGlobalAmbientLight(float* red, float* green, float* blue) const;
  void SetAmbientActivation(unsigned on);
  int IsAmbientActivated() const;
  QORColorMap* GetColorMap() const { return _colorMap; }
  QORVizDisplayContext* GetDisplayContext() const { return _displayContext; }
  void SetDisplayContext(QORVizDisplayContext* context);
  QORGraphicMaterial* GetGraphicMaterial() const { return _graphicMaterial; }
  void SetGraphicMaterial(QORGraphicMaterial* material);
  void ResetGraphicMaterial();
  void SetDefaultMaterialProperties(float ambient, float diffuse, float specular);
  void GetDefaultMaterialProperties(float& ambient, float& diffuse, float& specular) const;

  virtual void SetViewMode(int bits, int on);
  int GetViewMode() const { return _viewMode; }
  int ViewMode(int mask) const { return _viewMode & mask; }
  int GetPolygonMode() const { return _polygonMode; }
  virtual void SetStereoMode(int mode, float value);
  void GetStereoMode(int* mode, float* value) const;
  virtual void SetOcclusionMode(short mode);
  virtual short GetOcclusionMode() const;
  virtual void SetWireframeMode(short mode);
  virtual void SetLogicalOperation(int operation);
  int GetHighlightMode() const;
  void SetHighlightMode(unsigned mode, unsigned gate);
  const QORVisHighlightRenderingData& GetHighlightRenderingData() const;
  bool IsAdvancedHighlightActivated() const;
  int GetBackground3DViewMode() const { return _background3DViewMode; }
  void SetBackground3DViewMode(int mode);
  int GetTransparencyMode() const { return _transparencyMode; }
  int IsLightingDisabled() const { return _lightingDisabled; }

  // Size of the drawing in pixels, pixels per millimetre, and the ratio of a pixel's sides.
  void GetWidthAndHeight(float& width, float& height) const;
  void SetWidthAndHeight(float width, float height);
  float GetRatioWH() const { return _ratioWH; }
  float GetMMInSupportUnit() const { return _pixelsPerMM; }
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

  void AddClippingPlane(int count, float* points, float* normals, int mode);
  void RemoveClippingPlane();
  int GetClippingPlaneInfo(QORMathPointf** points, QORMathDirectionf** normals) const;
  int GetClippingMode() const { return _clippingMode; }
  void SetBoxPointAndNormal(int count, const float* points, const float* normals);
  int GetBoxNbPlane() const { return _boxPlaneCount; }
  void GetBoxPointAndNormal(QORMathPointf** points, QORMathDirectionf** normals) const;
  void SetSeeThruMode(unsigned mode);
  int GetSeeThruMode() const { return _seeThruMode; }
  void SetSeeThruPlane(QORMathPlane* plane);
  QORMathPlane* GetSeeThruPlane() const { return _seeThruPlane; }
  void Set2DMode(QORVis2DModeType mode);
  QORVis2DModeType Get2DMode() const { return _2DMode; }
  void Set2DModePlane(const QORMathPlane& plane);

  virtual void SetShadowMapSize(int size);
  virtual void SetShadowMode(int mode);
  virtual void SetShadowOnFlag(unsigned char on);
  unsigned char GetShadowOnFlag() const { return _shadowOn; }
  QORVisShadowVersion GetShadowVersion() const { return _shadowVersion; }
  void SetShadowVersion(QORVisShadowVersion version);
  QORDataShadowMapping* GetShadowMappingData(int index);
  void UpdateLightShadowData(QORDataShadowMapping* data);
  int AddLight() { return ++_lightCount; }
  void ResetLight() { _lightCount = 0; }
  static int GetMaxLightNumber() { return _MaxNbLight; }
  static int _MaxNbLight;

  virtual void SetInfiniteEnvironment(const QORString& name);
  virtual void SetInfiniteEnvironment(QORVisInfiniteEnvironment* environment);
  virtual void PushInfiniteEnvironment(const QORString& name);
  virtual void PushInfiniteEnvironment(QORVisInfiniteEnvironment* environment);
  virtual void PopInfiniteEnvironment();
  virtual void PushOverloadInfiniteEnvironment(QORVisInfiniteEnvironmentOverload* overload);
  virtual void PopOverloadInfiniteEnvironment(QORVisInfiniteEnvironmentOverload* overload);
  void InvalidInfiniteEnv(int update);
  virtual void OnAmbianceModified();

  // A change that alters which passes a frame needs raises this flag, here and on the slave windows.
  void SetUpdatePassAlgoFlag(short flag);
  short GetUpdatePassAlgoFlag() const { return _updatePassAlgoFlag; }
  void LockUpdatePassAlgoFlag() { ++_updatePassAlgoLock; }
  void UnlockUpdatePassAlgoFlag() { --_updatePassAlgoLock; }
  void SetUpdateSpritesMapsFlag(short flag);
  int AreSpritesActivated() const;
  unsigned GetOGLRenderDrawMode() const { return _oglRenderDrawMode; }
  void SetOGLRenderDrawMode(unsigned mode) { _oglRenderDrawMode = mode; }
  unsigned GetDisplayLayerType() const { return _displayLayerType; }
  void SetDisplayLayerType(unsigned layers) { _displayLayerType = layers; }
  void SetNbJitteringSamples(int count);
  void SetAntiAliasingMode(int mode);
  void SetDynamicRenderingQuality(const QORVisDynamicRenderingQualityData& data);

  int GetUseTimer() const { return _useTimer; }
  void SetInterruptDraw(int interrupt) { _interruptDraw = interrupt; }
  int GetInterruptDraw() const { return _interruptDraw; }
  void StopTimer() { _interruptDraw = 0; }

  virtual int GetNbSlaveWindow() const;
  virtual QORSupport* GetSlaveWindow(int index) const;

 protected:
  ~QORSupport() override;

  // One frame. The arguments are for drivers.
  virtual void _PerformDraw(QORViewpoint* viewpoint, short flag, short forceSprites);

  float _sagPrecision = 0.5f;
  float _cullingPrecision = 2;
  float _cullVanishingRatio = 1;
  int _logicalOperation = 0;
  QORUpdateEvent* _updateEvent = nullptr;
  QORSwapEvent* _swapEvent = nullptr;
  QORGraphicMaterial* _graphicMaterial = nullptr;
  QORColorMap* _colorMap = nullptr;
  float _width = 0;
  float _height = 0;
  float _ratioWH = 1;
  float _pixelsPerMM = 3.6f;
  const void* _device = nullptr;
  list<QORViewpoint> _viewpoints;
  int _transparencyMode = 0;
  int _antiAliasingMode = 0;
  int _polygonMode = 0;
  int _viewMode = 3;
  int _clippingPlaneCount = 0;
  int _clippingMode = 0;
  float _clippingPoints[6][3] = {};
  float _clippingNormals[6][3] = {};
  float _ambientLight[3] = {0.5f, 0.5f, 0.5f};
  int _background3DViewMode = 0;
  int _stereoMode = 0;
  float _stereoValue = 0.5f;
  int _previousViewMode = 0;
  int _useTimer = 0;
  int _interruptDraw = 0;
  int _lightCount = 0;
  QORVizDisplayContext* _displayContext = nullptr;
  int _lightingDisabled = 0;
  unsigned _oglRenderDrawMode = 0x43E;
  short _updatePassAlgoFlag = 1;
  short _updatePassAlgoLock = 0;
  short _occlusionMode = 0;
  short _wireframeMode = 0;
  int _seeThruMode = 0;
  QORMathPlane* _seeThruPlane = nullptr;
  QORMathPlane* _2DModePlane = nullptr;
  QORVis2DModeType _2DMode{};
  l_QORSupport* _letter = nullptr;
  unsigned _displayLayerType = 0xFFFFFFFFu;
  int _boxPlaneCount = 0;
  float _boxPoints[6][3] = {};
  float _boxNormals[6][3] = {};
  int _ambientActivation = 1;
  float _defaultMaterialProperties[3] = {1, 1, 0.58593798f};
  QORVisShadowVersion _shadowVersion = static_cast<QORVisShadowVersion>(3);
  unsigned char _shadowOn = 0;
  int _shadowMapSize = 512;
  QORVisInfiniteEnvironmentStack* _infiniteEnvironmentStack = nullptr;
  unsigned _highlightWord = 0;
  QORVisContextFilter* _viewModeContextualFilter = nullptr;
  QORVisFilter* _secondFilter = nullptr;
};
