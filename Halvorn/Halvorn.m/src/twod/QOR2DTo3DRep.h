#pragma once

#include "Math/QORMathPoint.h"
#include "reps/QOR3DBagRep.h"

class QOR2DBagRep;

// Shows a 2D bag in a plane of the 3D scene. Elements of the type QORTypeOverlay, the usual one, are painted
// over each other like those of a drawing, and over all faces; the others are hidden by what lies before
// them in space, but still cover what came before them on the sheet.
class QOR_EXPORT QOR2DTo3DRep : public QOR3DBagRep {
  QORDeclareClass;

  // The bag lies with its origin in the point and its axes along the directions.
  static QOR2DTo3DRep* CreateRep(QOR2DBagRep* bag, const QORMathPointf& origin,
                                 const QORMathDirectionf& first, const QORMathDirectionf& second,
                                 int staticMode);
  QOR2DTo3DRep(const QOR2DTo3DRep&) = delete;
  QOR2DTo3DRep& operator=(const QOR2DTo3DRep&) = delete;

  // Children: 2D reps only.
  HRESULT AddChild(QORRep& child) override;
  HRESULT AddChild(QORRep* child) override;
  HRESULT AddChildren(QORRep& child) override;

  // Values for applications; only the second one changes the drawing: overlays are then ordered by priority.
  int GetStaticMode() const { return _staticMode; }
  void SetStaticMode(int mode) { _staticMode = mode; }
  int Get2DPriorityAsZ() const { return _2DPriorityAsZ; }
  void Set2DPriorityAsZ(int on);
  int Get2DAdvancedPriority() const { return _2DAdvancedPriority; }
  void Set2DAdvancedPriority(int on) { _2DAdvancedPriority = on; }
  int GetSphericalMode() const { return _sphericalMode; }
  void SetSphericalMode(int mode) { _sphericalMode = mode; }
  QORMathPointf& GetAttachPoint() { return _attachPoint; }

  int IsUVMeshToCompute() const override;
  void DrawShading(QORRender& render, int inside) override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  QOR2DTo3DRep() = default;
  ~QOR2DTo3DRep() override;

  bool AddContent(QORContent content, QORSphereAroundAll& all) override;

 private:
  int _staticMode = 0;
  int _2DPriorityAsZ = 0;
  int _2DAdvancedPriority = 0;
  int _sphericalMode = 0;
  QORMathPointf _attachPoint;
};
