#pragma once

#include <span>

#include "geometry/QOR3DBoundingSphere.h"
#include "primitives/QORPlainGP.h"

class QOR3DViewport;

// Arc of an ellipse, which becomes a polyline each time it is drawn or picked, so that it is round at every
// zoom. The first radius lies along the axis; angles are radians from there, about the normal. Of both
// only the direction counts. At most one turn is drawn.
class QOR_EXPORT QOR3DArcEllipseGP : public QOR3DDynamicGP {
  QORDeclareClass;

  static constexpr unsigned char Tag = 156;
  // The first one whose streams keep whether an arc is fixed.
  static constexpr int FixedVersion = 210042540;

  QOR3DArcEllipseGP();
  // A dense arc has 400 points a turn in every view.
  QOR3DArcEllipseGP(const QORMathPointf& center, const QORMathVectorf& normal, float radius1, float radius2,
                    const QORMathVectorf& axis, float start, float end, int dense);
  QOR3DArcEllipseGP(const QOR3DArcEllipseGP&) = default;

  void Modify(const QORMathPointf& center, const QORMathVectorf& normal, const QORMathVectorf& axis);
  void Modify(const QORMathPointf& center, const QORMathVectorf& normal, float radius1, float radius2,
              const QORMathVectorf& axis, float start, float end, int dense);
  void Modify(const QORMathPointf& center, float radius1, float radius2, float start, float end);
  void Get(QORMathPointf& center, QORMathVectorf& normal, double& radius1, double& radius2,
           QORMathVectorf& axis, double& start, double& end, int& dense) const;
  // The radii of a fixed arc are millimetres of the screen.
  virtual void FixArcGP(unsigned fixed) { _isFixed = fixed & 1; }
  bool IsFixed() const { return _isFixed; }
  QOR3DBoundingSphere GetBoundingSphere() const;

  int DetailCulling(QORRender* render) override;
  void ImmediateDraw(QORRender& render, const QORViewpoint* viewpoint, const QORViewport* viewport) override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  ~QOR3DArcEllipseGP() override;

 private:
  void BuildArcEllipse();
  bool LiesBeside(const QOR3DViewport& viewport, const QORRender& render) const;
  // Three floats a point, valid until this thread asks for those of another arc.
  std::span<const float> Tessellate(QORRender& render, bool followsView) const;

  double _radius1 = 0, _radius2 = 0;
  double _start = 0, _end = 0;
  QORMathPointf _center;
  QORMathVectorf _axis, _normal;
  int _dense = 0;
  bool _isFixed = false;
};

// The same with one radius.
class QOR_EXPORT QOR3DArcCircleGP : public QOR3DArcEllipseGP {
  QORDeclareClass;

  static constexpr unsigned char Tag = 157;

  QOR3DArcCircleGP() = default;
  QOR3DArcCircleGP(const QORMathPointf& center, const QORMathVectorf& normal, float radius,
                   const QORMathVectorf& axis, float start, float end, int dense)
      : QOR3DArcEllipseGP(center, normal, radius, radius, axis, start, end, dense) {}
  QOR3DArcCircleGP(const QOR3DArcCircleGP&) = default;

  void Stream(QORStreamer& streamer, int writeTag) override;

 protected:
  ~QOR3DArcCircleGP() override;
};
