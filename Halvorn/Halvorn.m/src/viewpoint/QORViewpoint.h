#pragma once

#include "Math/QORMathPoint.h"
#include "System/QOREventSubscriber.h"
#include "System/QORMetaClass.h"
#include "System/QORUnicodeString.h"
#include "System/list.h"
#include "viewpoint/QORViewpointTypes.h"

class QORDLPool;
class QORIndicator;
class QORNotification;
class QORPooledDisplayList;
class QORRep;
class QORViewer;
class QORViewport;
class QORVisuTexture;
class QORVizViewer;
enum class QORContent;

// The camera of a view, in 3D or 2D: what is drawn through it, layer by layer, and where on the drawing.
// Subscribers learn of changes through events; a support draws a clone of it in every frame.
//
// Operations that map between model and pixels take the drawing's width and height in pixels, the pixels per
// millimetre and the pixel ratio, always in this order. Pixels count from its upper left corner.
class QOR_EXPORT QORViewpoint : public QOREventSubscriber {
  QORDeclareClass;

  virtual bool Is3D() const;

  virtual float GetZoom() const;
  virtual void SetZoom(const float& zoom) = 0;
  virtual float GetMinimumZoomBound() const;
  virtual float GetMaximumZoomBound() const;
  virtual void SetZoomBounds(float a, float b);

  // Between these two, changes are gathered into one notification, or none.
  virtual void BeginModification();
  virtual void EndModification(int notify);
  virtual void Modify();
  virtual void StartAnimation(void* data);
  virtual void StopAnimation(void* data);

  // "Fit all". The size is that of the whole drawing, also for a view in a part of it.
  virtual void Reframe(float width, float height, float pixelsPerMM, float ratio) = 0;
  virtual void CreateViewportFrom(float centerX, float centerY, float halfWidth, float halfHeight,
                                  float width, float height, float pixelsPerMM, float ratio) = 0;
  virtual void CreateViewport(float width, float height, float pixelsPerMM, float ratio) = 0;
  // Zooms to a rectangle of pixels, which is stretched to fill the view. Does nothing in 2D, and without a
  // viewer of the host's.
  virtual void Stretch(int x1, int y1, int x2, int y2);

  // The raw form copies bytes into a block that must never be destroyed as a viewpoint.
  virtual QORViewpoint* Clone(QORViewpoint** block) = 0;
  virtual QORViewpoint* Clone() = 0;
  // A viewpoint for one frame: it shows the same reps.
  virtual QORViewpoint* FullClone() = 0;
  // One for the same frame that shows nothing but the reps on top. Null without any.
  virtual QORViewpoint* CloneOnTop() = 0;
  // The camera for them. It is no main viewpoint: filters, cuts and background are those of a scene.
  virtual QORViewpoint* CloneCameraForTop();
  bool IsForTop() const { return _isForTop; }
  // For one frame: its hidden lines are removed, by the driver.
  bool IsLineDrawing() const { return _isLineDrawing; }
  void SetLineDrawing() { _isLineDrawing = true; }
  virtual int SizeOf() = 0;

  virtual QORPooledDisplayList* GetPooledDisplayList();
  virtual QORDLPool* GetDisplayListPool();

  virtual void ComputeModelFromPixel(float x, float y, QORMathPoint& nearPoint, QORMathPoint& farPoint,
                                     float width, float height, float pixelsPerMM, float ratio);
  virtual void ComputeModelFromPixel(float x, float y, QORMathPointf& nearPoint, QORMathPointf& farPoint,
                                     float width, float height, float pixelsPerMM, float ratio) = 0;
  virtual void ComputePixelFromModel(const QORMathPointf& point, QORMathPoint2Df& pixel, float width,
                                     float height, float pixelsPerMM, float ratio) = 0;
  virtual float GetScaleFactor(float width, float height, float pixelsPerMM, float ratio) = 0;

  virtual void AttachIndicator(QORIndicator* indicator);

  // Sheets have no layer for QORVisRoleMultiColorHighlight, and leave out what is added there. With
  // QORVisRoleAll, RemoveAll takes out the model alone.
  virtual HRESULT AddRep(QORRep& rep, QORVisRepresentationRole role);
  virtual HRESULT RemoveRep(QORRep& rep, QORVisRepresentationRole role, int unused);
  virtual HRESULT Invalidate(void* token, QORVisRepresentationRole role);
  virtual HRESULT ComputeBoundingElement(QORVisRepresentationRole role);
  virtual HRESULT RemoveAll(QORVisRepresentationRole role);

  // Names of the events that a viewpoint sends.
  static const char* VIEWPOINT_MODIFIED();
  static const char* VIEWPOINT_DESTROYED();
  static const char* VIEWPOINT_ALGO_MODIFIED();
  static const char* VIEWPORT_MV_MODIFIED();
  static const char* VIEWPOINT_ACTION_ENDED();
  static const char* VIEWPOINT_ANIMATION_STARTED();
  static const char* VIEWPOINT_ANIMATION_STOPED();

  float GetRatioWH() const { return _ratioWH; }
  void SetRatioWH(float ratio) { _ratioWH = ratio; }
  int IsAnimated() const { return _animated; }
  void SetAnimated(int animated) { _animated = animated; }
  QORViewport* GetViewport() const { return _viewport; }
  void SetViewport(QORViewport* viewport) { _viewport = viewport; }

  // The root reps of each layer; a layer that was never set answers one shared empty list.
  list<QORRep>& GetRepList();
  list<QORRep>& GetDialogRepList();
  list<QORRep>& GetFurtiveRepList();
  list<QORRep>& GetOnTopRepList();
  list<QORRep>& GetPrehighlightRepList();
  list<QORRep>& GetHighlightRepList();
  void SetRepList(list<QORRep>* reps) { _repList = reps; }
  void SetFurtiveRepList(list<QORRep>* reps) { _furtiveRepList = reps; }
  void SetOnTopRepList(list<QORRep>* reps) { _onTopRepList = reps; }
  void SetPreHighlightRepList(list<QORRep>* reps) { _prehighlightRepList = reps; }
  int IsEmpty();
  void RefreshBoundingElement();
  int IsShowSpace() const { return _showSpace; }
  void SetShowSpace(int show) { _showSpace = show; }
  void AddVIDRep(QORRep& rep, QORVisRepresentationRole role);
  void RemoveVIDRep(QORRep& rep, QORVisRepresentationRole role, int unused);
  int ContainsVIDReps() const { return _vidRepCount > 0; }

  // Display lists: the culling pass fills them, the drawing pass replays them.
  void SetDisplayListPool(QORDLPool* pool);
  QORPooledDisplayList* GetPooledDisplayList3D(int key);
  QORPooledDisplayList* GetPooledDisplayList2D(int key);
  void SetDisplayListToFill(QORPooledDisplayList* displayList) { _displayListToFill = displayList; }
  QORPooledDisplayList* GetDisplayListToFill() const { return _displayListToFill; }
  void AddFilledDisplayList(QORPooledDisplayList* displayList);
  list<QORPooledDisplayList>& GetFilledDisplayList();
  void ResetFilledDisplayList();
  void ResetFilledDisplayListList();
  void DoNotResetFilledDisplayList() { _resetAllowed = 0; }
  int IsResetFilledDisplayListAllowed() const { return _resetAllowed; }

  // The rectangle on the drawing, counted from its lower left corner; none means the whole drawing, whose
  // size operations on pixels, such as Reframe, take all the same. Only a main 3D view with an environment
  // has a background: others show between their parts what lies below them.
  void GetGLViewport(int& x, int& y, int& width, int& height) const;
  void SetGLViewport(int x, int y, int width, int height);
  void GetAccurateGLViewport(float& x, float& y, float& width, float& height) const;
  void SetAccurateGLViewport(float x, float y, float width, float height);

  int GetPLMViewMode() const { return _plmViewMode; }
  void SetPLMViewMode(int mode) { _plmViewMode = mode; }
  int GetPriority() const { return _priority; }
  void SetPriority(QORViewpointPriority priority);
  int GetSpriteUpToDateFlag() const { return _spriteUpToDate; }
  int GetSpriteUpToDate() const { return _spriteUpToDate; }
  void SetSpriteUpToDateFlag(int upToDate) { _spriteUpToDate = upToDate != 0; }
  unsigned char IsMainDialogViewpoint() const { return _mainDialog; }
  void SetMainDialogViewpoint() { _mainDialog = 1; }
  unsigned char IsV3DViewpoint() const { return _v3d; }
  void SetV3DViewpoint() { _v3d = 1; }
  int IsMalloced() const { return _malloced; }
  void IsMalloced(int malloced) { _malloced = malloced; }
  int IsInitDone() const { return _initDone; }
  int IsStretched() const { return _stretched; }
  void SetStretched(int stretched) { _stretched = stretched; }
  int GetPrintingState() const { return _printingState; }
  void SetPrintingState(int state) { _printingState = state; }
  QORVisAAMode GetAAMode() const { return _aaMode; }
  void SetAAMode(QORVisAAMode mode) { _aaMode = mode; }

  QORViewer* GetViewer() const;
  QORVizViewer* GetVizViewer() const { return _vizViewer; }
  void SetViewer(QORVizViewer* viewer);
  void UnreferenceViewpointFromManager();

  void SetAlgo(const char* first, const char* second, const char* third);
  const char* GetAlgo(int index) const;

  QORIndicator* GetIndicator() const { return _indicator; }
  int IsDefaultIndicatorAttached() const { return _defaultIndicator; }
  void AttachDefaultIndicator();
  void ResetIndicator();

  // Kept for older callers; they do nothing.
  void BeginDrawElement() {}
  void EndDrawElement() {}
  void DrawElement(QORRep*) {}
  void DrawElements(list<QORRep>&) {}
  void UndrawElement(QORRep*) {}
  void UndrawElements(list<QORRep>&) {}
  int AddVisuTexture(QORVisuTexture*) { return -1; }
  QORVisuTexture* GetVisuTexture(int) const { return nullptr; }
  void EmptyVisuTextures() {}

  void CopyForSynchro(const QORViewpoint& source);
  QORViewpoint& operator=(const QORViewpoint& source);

 protected:
  QORViewpoint();
  explicit QORViewpoint(float zoom);
  QORViewpoint(const QORViewpoint& source);
  ~QORViewpoint() override;

  // Of the scene, for bounds of what may be drawn.
  QORContent GetDrawnContent() const;
  // Tells the subscribers, if there are any.
  void Notify(const char* event, QORNotification* notification = nullptr);
  // The raw clone: a copy of the bytes that has no display lists and no subscribers.
  QORViewpoint* CloneBytes(QORViewpoint** block);
  // Shows a bag of another viewpoint under one's own. It stays, with its reps, when that viewpoint goes
  // first.
  void ShareBag(QORRep& own, QORRep& shared);
  // Gives a clone those marks of a bag whose paths lead to what lies on top.
  void ShareMarksOnTop(QORViewpoint& clone, QORRep& cloneBag, QORRep& marks) const;
  // What is left in a bag goes with it, unless it is shared.
  void DestroyBag(QORRep& own);

  // No member may point into its own object: raw clones copy bytes.
  float _zoom = 1;
  float _ratioWH = 1;
  float _minimumZoom = 1e-10f;
  float _maximumZoom = 1e10f;
  int _modificationDepth = 0;
  int _modificationPending = 0;
  int _animated = 0;
  list<QORRep>* _dialogRepList = nullptr;
  list<QORRep>* _repList = nullptr;
  list<QORRep>* _furtiveRepList = nullptr;
  list<QORRep>* _onTopRepList = nullptr;
  list<QORRep>* _prehighlightRepList = nullptr;
  list<QORRep>* _highlightRepList = nullptr;
  QORDLPool* _displayListPool = nullptr;
  QORPooledDisplayList* _displayListToFill = nullptr;
  list<QORPooledDisplayList>* _filledDisplayLists = nullptr;
  QORViewport* _viewport = nullptr;
  QORVizViewer* _vizViewer = nullptr;
  int _showSpace = 1;
  QORVisAAMode _aaMode = static_cast<QORVisAAMode>(2);
  int _initDone = 0;
  int _malloced = 1;
  int _printingState = 1;
  int _stretched = 0;
  QORIndicator* _indicator = nullptr;
  int _defaultIndicator = 0;
  int _priority = 0;
  int _glViewport[4] = {};
  float _accurateGLViewport[4] = {};
  int _plmViewMode = -1;
  unsigned char _mainDialog = 0;
  unsigned char _v3d = 0;
  bool _isForTop = false;
  bool _isLineDrawing = false;
  int _vidRepCount = 0;
  int _spriteUpToDate = 0;
  QORUnicodeString _algo[3];
  int _resetAllowed = 1;

 private:
  list<QORRep> _sharedBags;
};
