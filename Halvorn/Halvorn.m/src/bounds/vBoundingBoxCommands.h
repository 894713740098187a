#pragma once

#include <mutex>

#include "System/QORHolder.h"
#include "bounds/QORMeasuredSurface.h"
#include "bounds/vBoundingBoxFilterStack.h"

class QOR3DMarkerGP;
class QORVizVertexBuffer;

// The boxes of a render, as its commands share them.
struct vBoundingBoxResults {
  // Afterwards both sides hold what either did.
  void Exchange(QORExtent& otherBox, QORExtent& otherBox3D);

  std::mutex mutex;
  QORExtent box, box3D;
};

// The measuring of one primitive, for a worker. It starts from the boxes known so far, so that no filter is
// asked about what cannot change them. The render's thread makes and destroys it; it holds its primitive.
class vBoundingBoxDrawBase {
 public:
  struct Setting {
    QOR4x4Matrix matrix;
    const vBoundingBoxFilterStack* filters;  // null where all is kept
    bool keepsBox3D;
  };

  explicit vBoundingBoxDrawBase(const Setting& setting) : _setting(setting) {}
  virtual ~vBoundingBoxDrawBase() = default;
  void Execute(vBoundingBoxResults& results);

 protected:
  virtual void Evaluate() = 0;
  bool HoldsSurface(const QORExtent& extent) const {
    return (_setting.keepsBox3D ? _box3D : _box).Holds(extent);
  }
  void EvaluateSurface(const QORMeasuredSurface& surface);
  void EvaluateMarkers(const float* points, size_t count);

 private:
  void EvaluateVertices(const QORMeasuredSurface& surface);
  void EvaluateTriangles(const QORMeasuredSurface& surface);
  void AddSurface(const QORExtent& extent);

  const Setting _setting;
  QORExtent _box, _box3D;
};

class vBoundingBoxCmd_Draw3DFace final : public vBoundingBoxDrawBase {
 public:
  // The bounds hold the face, in the frame of the box.
  vBoundingBoxCmd_Draw3DFace(const Setting& setting, QOR3DFaceGP& face, const QORExtent& bounds);
  ~vBoundingBoxCmd_Draw3DFace() override;

 private:
  void Evaluate() override;

  const QORHolder<QOR3DFaceGP> _face;
  const QORMeasuredSurface _surface;
  const QORExtent _bounds;
};

class vBoundingBoxCmd_QORViz3DFace final : public vBoundingBoxDrawBase {
 public:
  vBoundingBoxCmd_QORViz3DFace(const Setting& setting, QORViz3DFace& face, QORVizVertexBuffer& buffer);
  ~vBoundingBoxCmd_QORViz3DFace() override;

 private:
  void Evaluate() override { EvaluateSurface(_surface); }

  QORViz3DFace& _face;
  const QORHolder<QORVizVertexBuffer> _buffer;
  const QORMeasuredSurface _surface;
};

class vBoundingBoxCmd_Draw3DMarker final : public vBoundingBoxDrawBase {
 public:
  vBoundingBoxCmd_Draw3DMarker(const Setting& setting, QOR3DMarkerGP& marker);
  ~vBoundingBoxCmd_Draw3DMarker() override;

 private:
  void Evaluate() override;

  const QORHolder<QOR3DMarkerGP> _marker;
};
