#pragma once

#include "reps/QOR3DBagRep.h"

// A bag whose children keep their place and their size on the screen, and only turn with the camera. Each
// drawing places them anew, around the bag's own matrix; its bounds are infinite.
class QOR_EXPORT QOR3DProjectionBagRep : public QOR3DBagRep {
  QORDeclareClass;

  static QOR3DProjectionBagRep* CreateRep();

  // Of the middle of the children, in fractions of the viewport from its upper left corner.
  void SetRelativePosition(float x, float y);
  void GetRelativePosition(float& x, float& y) const { x = _x, y = _y; }
  // Their diameter, as a fraction of the longer side of the picture.
  void SetRelativeScale(float scale);
  float GetRelativeScale() const { return _scale; }

  // A sphere that is set is placed in place of the one around the children.
  void SetBoundingElement(const QOR3DBoundingSphere& sphere) override;
  void AddBoundingElement(const QOR3DBoundingSphere& sphere) override;
  void DrawShading(QORRender& render, int inside) override;
  void DrawPath(QORRender& render, int inside, QORRepPath& path) override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  QOR3DProjectionBagRep() = default;
  ~QOR3DProjectionBagRep() override;

 private:
  QOR3DBoundingSphere GetContent() const;
  QOR4x4Matrix GetPlaceFor(QORRender& render) const;

  float _x = 0.5f, _y = 0.5f;
  float _scale = 1;
  QOR3DBoundingSphere _given;
};
