/*
 * Holds the settings of a projected material and tells listeners about changes. The setters that
 * go through Change compare, store and then dispatch the material event, while SetMatrix has an
 * event of its own. The object deletes itself in Release, so it must live on the heap, and each
 * owner pairs its reference with one Release.
 */
#pragma once

#include <atomic>

#include "System/QOREventSubscriber.h"
#include "geometry/QOR4x4Matrix.h"

// Lays a material on geometry by projection: a placement of the unit cube, and how to project. Shared and
// counted; changes are announced through its callback manager.
class QOR_EXPORT QORDecalProjector {
 public:
  enum Projector_t : int {};
  enum BoundingShape_t : int { eBoundingBox = 0, eBoundingCylinder = 1, eBoundingSphere = 2 };
  enum Mode_t : int {};

  QORDecalProjector();
  QORDecalProjector(const QORDecalProjector&) = delete;
  QORDecalProjector& operator=(const QORDecalProjector&) = delete;
  // Relaxed order is enough, since the caller must already hold a reference.
  void AddRef() const { _references.fetch_add(1, std::memory_order_relaxed); }
  void Release() const;

  void SetMatrix(const QOR4x4Matrix& matrix);
  void GetMatrix(QOR4x4Matrix& matrix) const { matrix = _matrix; }
  void SetProjector(Projector_t projector) { Change(_projector, projector); }
  Projector_t GetProjector() const { return _projector; }
  void SetMode(Mode_t mode) { Change(_mode, mode); }
  Mode_t GetMode() const { return _mode; }
  void SetImplicitScaleU(float scale) { Change(_implicitScaleU, scale); }
  float GetImplicitScaleU() const { return _implicitScaleU; }
  void SetImplicitScaleV(float scale) { Change(_implicitScaleV, scale); }
  float GetImplicitScaleV() const { return _implicitScaleV; }
  void SetBoundingGeom(BoundingShape_t shape) { _boundingShape = shape; }
  BoundingShape_t GetBoundingGeom() const { return _boundingShape; }

  QORCallbackManager* GetCallbackManager() const { return _callbacks; }
  static const char* DecalMaterialChanged();
  static const char* DecalMatrixChanged();

 private:
  // Private, so that outside code can end the object only through Release.
  ~QORDecalProjector();
  void Dispatch(const char* event);
  template <class T>
  void Change(T& field, T value) {
    // The same value announces nothing: a scale of 1 set on a new projector stops here.
    if (field == value) return;
    field = value;
    Dispatch(DecalMaterialChanged());
  }

  QOR4x4Matrix _matrix;
  Projector_t _projector{};
  BoundingShape_t _boundingShape{};
  Mode_t _mode{};
  float _implicitScaleU = 1;
  float _implicitScaleV = 1;
  QORCallbackManager* _callbacks;
  // The creator holds the first reference and gives it up with Release, without an AddRef.
  mutable std::atomic<uint32_t> _references{1};
};
