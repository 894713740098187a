#pragma once

#include <concepts>
#include <limits>

#include "Math/QORMathPoint.h"
#include "geometry/QOR4x4Matrix.h"
#include "viewpoint/QORViewpoint.h"

class QOR3DBagRep;
class QOR3DBoundingSphere;
class QOR3DRep;
class QOR3DViewport;
class QORSceneGraph;
class QORSorted3DBagRep;

// The camera of a 3D view. Its frame is right-handed: x to the right, y up, the sight along -z; the matrix
// maps the eye's coordinates to the model's. The reps that it shows hang under one bag for each layer.
class QOR_EXPORT QOR3DViewpoint : public QORViewpoint {
  QORDeclareClass;

  QOR3DViewpoint();
  // The up direction need not be orthogonal to the sight; along it, it says nothing, and the picture keeps
  // its right direction. A parallel view is as high as a perspective one is at the focus distance.
  QOR3DViewpoint(const QORMathPointf& origin, const QORMathDirectionf& sight, const QORMathDirectionf& up,
                 float nearPlane, float farPlane, QORProjectionType projection, float focusDistance);
  QOR3DViewpoint(const QOR3DViewpoint& source);
  // Copies the camera, not the reps.
  QOR3DViewpoint& operator=(const QOR3DViewpoint& source);
  QOR3DViewpoint& operator*=(const QOR4x4Matrix& matrix);

  bool Is3D() const override;
  float GetZoom() const override;
  // Changes the lens: a perspective view gets another angle, which Reframe keeps. To come nearer, move the
  // eye and the focus (SetEyePosition, SetFocus).
  void SetZoom(const float& zoom) override;
  // Moves the eye until the sphere around all that is shown fills the view. What filters leave out counts,
  // and a sphere is larger than what it holds. Closer is
  //   QOR3DBoundingBoxRender box(support, QORMathTransformation(), QOR3DBoundingBoxRender::BoxOnly, false);
  //   box.SetFiltersApply(1), root.Draw(box, 0);
  // and the second form with a sphere around what box.GetBoundingBox(min, max) answers.
  void Reframe(float width, float height, float pixelsPerMM, float ratio) override;
  void CreateViewportFrom(float centerX, float centerY, float halfWidth, float halfHeight, float width,
                          float height, float pixelsPerMM, float ratio) override;
  void CreateViewport(float width, float height, float pixelsPerMM, float ratio) override;
  QORViewpoint* Clone(QORViewpoint** block) override;
  QOR3DViewpoint* Clone() override;
  QOR3DViewpoint* FullClone() override;
  QOR3DViewpoint* CloneOnTop() override;
  QOR3DViewpoint* CloneCameraForTop() override;
  void Stretch(int x1, int y1, int x2, int y2) override;
  void ComputeModelFromPixel(float x, float y, QORMathPoint& nearPoint, QORMathPoint& farPoint, float width,
                             float height, float pixelsPerMM, float ratio) override;
  void ComputeModelFromPixel(float x, float y, QORMathPointf& nearPoint, QORMathPointf& farPoint, float width,
                             float height, float pixelsPerMM, float ratio) override;
  void ComputePixelFromModel(const QORMathPointf& point, QORMathPoint2Df& pixel, float width, float height,
                             float pixelsPerMM, float ratio) override;
  float GetScaleFactor(float width, float height, float pixelsPerMM, float ratio) override;
  int SizeOf() override;
  void Modify() override;
  void AttachIndicator(QORIndicator* indicator) override;
  HRESULT AddRep(QORRep& rep, QORVisRepresentationRole role) override;
  HRESULT RemoveRep(QORRep& rep, QORVisRepresentationRole role, int unused) override;
  HRESULT ComputeBoundingElement(QORVisRepresentationRole role) override;
  HRESULT RemoveAll(QORVisRepresentationRole role) override;

  virtual void Set(const QORMathPoint& eye, const QORMathDirectionf& sight, const QORMathDirectionf& up);
  virtual void Set(const QORMathPointf& origin, const QORMathDirectionf& sight, const QORMathDirectionf& up);
  virtual const QORMathPointf& GetOrigin() const;
  virtual const QORMathPoint& GetEyePosition() const;
  virtual void SetOrigin(const QORMathPointf& origin);
  virtual void SetEyePosition(const QORMathPoint& eye);
  virtual const QORMathDirectionf& GetSightDirection() const;
  // Where a projection direction is set, as by SetFrustum, it only changes that one; SetSightDirectionAs
  // turns the camera.
  virtual void SetSightDirection(const QORMathDirectionf& sight);
  virtual const QORMathDirectionf& GetUpDirection() const;
  virtual void SetUpDirection(const QORMathDirectionf& up);

  virtual float GetFocusDistance() const;
  virtual void SetFocus(const float& distance);
  // Half of the vertical field of view, in degrees.
  virtual float GetAngle() const;
  virtual void SetAngle(const float& degrees);
  virtual float GetAperture() const;
  virtual void SetAperture(const float& aperture);
  virtual QORMathPoint2D GetSensorSize(float ratio) const;
  virtual void SetSensorSize(float height);
  virtual int GetBlades() const;
  virtual void SetBlades(int count);
  virtual float GetBladeRotation() const;
  virtual void SetBladeRotation(float degrees);
  virtual QORMathPointf GetTarget();
  virtual QORMathPoint GetTargetPosition();
  virtual void SetTarget(const QORMathPointf& target);
  virtual void SetTargetPosition(const QORMathPoint& target);

  virtual QOR3DViewpoint* CloneForSlaveViewpoint();
  virtual QOR3DBagRep* GetBag() const;
  virtual QOR3DBagRep* GetBagFurtive() const;
  virtual QOR3DBagRep* GetBagOnTop() const;
  virtual QOR3DBagRep* GetBagPrehighlight() const;
  virtual QOR3DBagRep* GetBagDialog() const;
  // Shows its root. One that it is attached to is what AddRep adds to, and RemoveAll empties.
  virtual QORSceneGraph* GetBagSG() const;

  virtual const QORMathDirectionf& GetProjectionDirection() const;
  virtual double GetCape(const QORMathDirectionf& vertical, const QORMathDirectionf& reference);
  virtual double GetTwist(const QORMathDirectionf& vertical);
  virtual void SetVertical(const QORMathDirectionf& vertical);
  virtual const QORMathDirectionf& GetRightDirection() const;
  virtual QORViewpointGravityMode GetGravityMode() const;
  virtual void SetGravityMode(QORViewpointGravityMode mode);
  virtual const QORMathDirectionf& GetGravityDirection() const;
  virtual void SetGravityDirection(const QORMathDirectionf& direction);
  // About axes of the view: to the right, up and towards the eye, in radians. Far from the origin, a centre
  // of floats is rounded, unless it is the target; one in double precision isn't.
  virtual void Rotate(const QORMathVectorf& rotation, const QORMathPointf& center);
  // A template, so that a centre in braces still means floats.
  template <std::same_as<QORMathPoint> Point>
  void Rotate(const QORMathVectorf& rotation, const Point& center) {
    RotateAbout(rotation, center);
  }
  virtual void ApplyGravity();
  // An empty or infinite sphere leaves the view as it is.
  virtual void Reframe(float width, float height, float pixelsPerMM, float ratio,
                       const QOR3DBoundingSphere& sphere);
  virtual void ComputePixelFromModel(const QORMathPoint& point, QORMathPoint2D& pixel, float width,
                                     float height, float pixelsPerMM, float ratio);
  virtual double GetTrim(const QORMathDirectionf& vertical);

  static const char* VIEWPOINT3D_DESTROYED();
  // Shows the source's reps through the target as well.
  static void _CopyRep(QOR3DViewpoint* source, QOR3DViewpoint* target);

  // The viewpoint, if it is a main 3D one.
  static QOR3DViewpoint* AsMain(QORViewpoint* viewpoint);
  int IsMain3DViewpoint() const { return _main3D && !_isForTop; }
  // The view of the model: only there a support shows its environment and its grid, and cuts by its clipping
  // planes. Others are for what lies beside it, such as a compass: while there is a main one, they are shaded
  // even where hidden lines are removed.
  void SetMain3DViewpoint(int main) { _main3D = main; }
  void Orthogonalize();
  void CopyForSynchro(const QOR3DViewpoint& source);
  const QOR4x4Matrix& GetMatrix() const { return _matrix; }
  const QOR4x4Matrix& GetInverseMatrix() const { return _inverseMatrix; }
  const QORMathVector& GetWorldScale() const { return _worldScale; }
  void SetWorldScale(const QORMathVector& scale);
  // Only main viewpoints scale their world, and what lies on top of it.
  const QORMathVector& GetDrawnWorldScale() const;
  int IsWorldUniformlyScaled() const;

  QORProjectionType GetProjectionType() const { return _camera.projectionType; }
  void SetProjectionType(QORProjectionType type);
  void LockProjectionType(int lock) { _camera.projectionTypeLock = lock; }
  int IsProjectionTypeLocked() const { return _camera.projectionTypeLock; }
  // The direction from the eye to the middle of the picture, where that isn't the sight. It turns with the
  // camera. The first form takes the former sight for it, and turns the camera.
  void SetProjectionDirection(const QORMathDirectionf& direction);
  void SetProjectionDirectionAs(const QORMathDirectionf& direction);
  void ResetProjectionDirection();
  int IsProjectionDirection() const { return _camera.isProjectionDirection; }
  void SetSightDirectionAs(const QORMathDirectionf& sight);
  float GetRollAngle() const { return _rollAngle; }
  void SetRollAngle(float degrees);
  void LockGravity(unsigned char lock) { _gravityLock = lock; }
  unsigned char IsGravityLocked() const { return _gravityLock; }
  float GetShutterSpeed() const { return _camera.shutterSpeed; }
  void SetShutterSpeed(float speed) { _camera.shutterSpeed = speed; }
  void SetIndirectAxisMode();
  int IsIndirectAxisMode() const { return _camera.indirectAxisMode; }

  float GetNearPlane();
  float GetFarPlane();
  void SetNearFar(float width, float height, float pixelsPerMM, float ratio = 1);
  float GetBoundedNear() const { return _camera.boundedNear; }
  void SetBoundedNear(float distance) { _camera.boundedNear = distance; }
  void GetModelNearAndFarPlanes(float& nearPlane, float& farPlane) const;
  void SetModelNearAndFarPlanes(const float& nearPlane, const float& farPlane);
  void GetMinimumNearAndFarPlanes(float& nearPlane, float& farPlane) const;
  void SetMinimumNearAndFarPlanes(float nearPlane, float farPlane);
  void UseMinimumNearAndFarPlanes(int use) { _camera.useMinimum = use; }
  // Which planes of SetClippingValue hold: 1 the near one, 2 the far one, 3 both.
  int GetClippingMode() const { return _camera.clippingMode; }
  void SetClippingMode(int mode) { _camera.clippingMode = mode; }
  void GetClippingValue(float& nearPlane, float& farPlane) const;
  void SetClippingValue(float nearPlane, float farPlane);

  // Shows this part of the near plane, in eye coordinates, such as one that lies aside for an eye behind
  // glasses. Once the camera changes, the lens shows what is as high and, in perspective, lies as far aside,
  // as wide as the window is: set the bounds before each frame. Mode 2 also cuts at these planes, and -1 only
  // sets the lens. ResetProjectionDirection brings the view back to the middle.
  void SetFrustum(float left, float right, float bottom, float top, float nearPlane, float farPlane,
                  int mode = 0);
  void GetFrustum(float width, float height, float pixelsPerMM, float ratio, float* left, float* right,
                  float* bottom, float* top, float* nearPlane, float* farPlane);
  void ComputeProjectionMatrix(float width, float height, float ratio, QOR4x4Matrix& projection);
  void GetAbsoluteFrustum(QORMathPointf corners[8], float width, float height, float pixelsPerMM,
                          float ratio);
  void ComputePerspectiveTranslation(bool correctIndirectAxis = false);
  void ComputeViewportFromFrustum(const float frustum[6], QOR3DViewport& viewport);
  QOR3DViewport GetViewportFromFrustum();
  // Of all that is shown, in the scaled world.
  QOR3DBoundingSphere GetBoundingSphere();

  QORSceneGraph* GetSceneGraph() const { return _sceneGraph; }
  QOR3DBagRep* GetBagHighlight() const;
  QOR3DBagRep* GetBagMultiColorHighlight() const;
  list<QORRep>& GetMultiColorHighlightRepList();
  // The setters take over a reference to each viewpoint that is new in the pair; null ends one.
  void GetStereoViewpoint(QOR3DViewpoint*& left, QOR3DViewpoint*& right);
  void SetStereoViewpoint(QOR3DViewpoint* left, QOR3DViewpoint* right);
  void GetInnerStereoViewpoint(QOR3DViewpoint*& left, QOR3DViewpoint*& right);
  void SetInnerStereoViewpoint(QOR3DViewpoint* left, QOR3DViewpoint* right);
  void InitializeSlaveStereoViewpoint(QOR3DViewpoint* slave);

  // While set, AddRep and RemoveRep work on the dialog layer.
  void SetAddToDialogFlag(unsigned flag) { _addToDialog = flag; }
  // Below the root of the scene graph, which places them, saves them and hands them to transactions. A root
  // that isn't a bag takes none, and one that two viewpoints share shows them in both.
  void AddRep(QOR3DRep* rep);
  void RemoveRep(QOR3DRep* rep);
  void RemoveReps(QOR3DRep* rep);
  void AddFurtiveRep(QOR3DRep* rep);
  void RemoveFurtiveRep(QOR3DRep* rep);
  void RemoveFurtiveReps(QOR3DRep* rep);
  void AddOnTopRep(QOR3DRep* rep);
  void RemoveOnTopRep(QOR3DRep* rep);
  void RemoveOnTopReps(QOR3DRep* rep);
  void AddPrehighlightRep(QOR3DRep* rep);
  void RemovePrehighlightRep(QOR3DRep* rep);
  void RemovePrehighlightReps(QOR3DRep* rep);
  // For what a pick found, a QORVizBasePathElementRep.
  void AddRepForHighlight(QOR3DRep* rep);
  void RemoveRepFromHighlight(QOR3DRep* rep);
  // For those that take the colour of a slot. They show while `multiColor` of the support's highlight data is
  // on (QORVisRenderingQualityManager::SetHighlightRendering); AddRepForHighlight shows them without it.
  void AddRepForMultiColorHighlight(QOR3DRep* rep);
  void RemoveRepFromMultiColorHighlight(QOR3DRep* rep);
  void EmptyHighlightBag();
  void EmptyMultiColorHighlightBag();
  void EndRemoveReps();
  void EndRemoveFurtiveReps();
  void EndRemoveRepsFromHighlight();
  // Kept for older callers; they do nothing.
  void AddHighlightBag() {}
  void RemoveHighlightBag() {}
  void EndAddRepsForHighlight() {}
  void SetShadowBag(QOR3DBagRep*) {}
  QOR3DBagRep* GetShadowBag() const { return nullptr; }

 protected:
  ~QOR3DViewpoint() override;

 private:
  // What a copy of the viewpoint takes over.
  struct Camera {
    QORMathPointf origin;  // always the eye position in single precision
    QORMathPoint eyePosition;
    QORMathDirectionf sight{-1, -1, -1};
    QORMathDirectionf up{0, 0, 1};
    QORMathDirectionf right;
    int indirectAxisMode = 0;

    QORProjectionType projectionType = QORProjectionPerspective;
    int projectionTypeLock = 0;
    int isProjectionDirection = 0;
    QORMathDirectionf projectionDirection{-1, -1, -1};
    QORMathDirectionf projectionInView;     // the same in eye coordinates, in which it stays
    QORMathVectorf perspectiveTranslation;  // of the middle of the view at a depth of 1, in eye coordinates

    float angle = 15;
    float angleTangent = 0.2679492f;
    float focusDistance = 1;
    float aperture = std::numeric_limits<float>::infinity();
    float sensorSize = 24;
    float shutterSpeed = 0.005f;
    int blades = 6;
    float bladeRotation = 0;

    float modelNear = 1;
    float modelFar = 1000;
    float boundedNear = 1;
    int clippingMode = 0;  // bit 0 the near plane, bit 1 the far plane
    float clippingNear = 1;
    float clippingFar = 1000;
    int useMinimum = 0;
    float minimumNear = 1;
    float minimumFar = 1;

    int frustumMode = 0;  // 1 the bounds below are the projection, 2 also the clipping planes
    float frustum[6] = {};

    QORMathDirectionf gravityDirection;
    QORViewpointGravityMode gravityMode = QORGravityOff;
  };
  using StereoPair = QOR3DViewpoint* [2];

  void CreateBags();
  void UseListsOf(const QOR3DViewpoint& source);
  void ShareBagsOf(const QOR3DViewpoint& source, bool withOnTop = true);
  void CopyCamera(const QOR3DViewpoint& source);
  QORRep& GetSceneBag() const;
  void ScaleWithWorld(QOR3DBoundingSphere& sphere, QORContent content) const;
  QOR3DBoundingSphere GetSphereOf(QORContent content);
  // Of what the space of the view shows. The centre may be more exact than that of the sphere.
  QOR3DBoundingSphere GetShownSphere(QORMathPoint& centre);
  void Fit(const QOR3DBoundingSphere& sphere, const QORMathPoint& centre, float width, float height,
           float pixelsPerMM, float ratio);

  void MoveEye(const QORMathPoint& eye);
  void RotateAbout(const QORMathVectorf& rotation, const QORMathPoint& center);
  void SetTangent(float tangent, float degrees);
  void FollowMatrix();

  bool IsPerspective() const { return _camera.projectionType != QORProjectionParallel; }
  bool ShowsFrustum() const;
  bool HasVolume(const float frustum[6]) const;
  // What the view fills of a drawing, in pixels from the upper left corner.
  struct Window {
    double left, top, width, height;
  };
  bool HasWindow() const { return _glViewport[2] > 0 && _glViewport[3] > 0; }
  Window GetWindow(float width, float height) const;
  // The width of what is seen, in heights.
  double GetAspect(const Window& window, float ratio) const;
  // A ray of the view is known by its x and y, in eye coordinates, where its depth is 1; in a parallel view
  // they are the same at any depth. How far the rays have spread at a depth:
  double GetSpread(double depth) const { return IsPerspective() ? depth : 1; }
  double GetHalfHeight() const;
  QORMathVector GetMiddle() const;
  QORMathVector GetRay(double x, double y, float width, float height, float ratio) const;
  // In eye coordinates.
  QORMathPoint GetPointOn(const QORMathVector& ray, double depth) const;
  QORMathPoint ToModel(const QORMathVector& ray, double depth) const {
    return _matrix * GetPointOn(ray, depth);
  }
  QORMathVector GetWayToTarget() const;
  // The focus distance from which a sphere of radius 1 fits into the window.
  double GetFittingFocus(const Window& window, float ratio) const;
  // The planes around what lies between two rays.
  void SetPlanes(QOR3DViewport& viewport, const QORMathVector& upperLeft, const QORMathVector& lowerRight,
                 double nearPlane, double farPlane) const;

  Camera _camera;
  QOR4x4Matrix _matrix;
  QOR4x4Matrix _inverseMatrix;
  QORMathVector _worldScale{1, 1, 1};
  int _main3D = 0;
  float _rollAngle = 0;
  unsigned char _gravityLock = 0;
  unsigned _addToDialog = 0;

  QORSceneGraph* _sceneGraph = nullptr;
  QOR3DBagRep* _bag = nullptr;
  QOR3DBagRep* _dialogBag = nullptr;
  QOR3DBagRep* _furtiveBag = nullptr;
  QOR3DBagRep* _onTopBag = nullptr;
  QOR3DBagRep* _prehighlightBag = nullptr;
  QORSorted3DBagRep* _highlightBag = nullptr;
  QORSorted3DBagRep* _multiColorHighlightBag = nullptr;
  list<QORRep>* _multiColorHighlightRepList = nullptr;
  StereoPair _stereo = {};
  StereoPair _innerStereo = {};
};
