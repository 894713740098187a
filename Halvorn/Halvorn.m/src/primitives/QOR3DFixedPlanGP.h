#pragma once

#include "Math/QORMathPoint.h"
#include "primitives/QORPlainGP.h"

// Plane symbol that keeps its size on the screen: a square whose sides lie along two directions of the plane,
// or in visu mode 1 only the mark at the corner between them.
class QOR_EXPORT QOR3DFixedPlanGP : public QOR3DDynamicGP {
  QORDeclareClass;

  QOR3DFixedPlanGP() = default;
  // The length is that of a diagonal, in millimetres.
  QOR3DFixedPlanGP(const QORMathPointf& origin, const QORMathDirectionf& first,
                   const QORMathDirectionf& second, float length);
  QOR3DFixedPlanGP(const QOR3DFixedPlanGP&) = default;

  // Directions of the diagonals.
  void Get(QORMathPointf& origin, QORMathDirectionf& first, QORMathDirectionf& second) const;
  int GetVisuMode() const { return _visuMode; }
  void SetVisuMode(int mode) { _visuMode = mode; }
  void SetLengthInMM(int length) { _length = static_cast<float>(length); }

  const QORVizMetaClass& MetaClass() const override;
  int DetailCulling(QORRender* render) override;
  void Visit(QORIGPVisitor& visitor) const override;
  QORVizPrimitive* GetVizPrimitive(int& owned) const override;
  void SetVizPrimitive(QORVizPrimitive* plan, int keep) override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;
  void ImmediateDraw(QORRender& render, const QORViewpoint* viewpoint, const QORViewport* viewport) override;

 protected:
  ~QOR3DFixedPlanGP() override;

 private:
  // Answers the number of points.
  int GetOutline(const QORRender& render, QORMathPointf points[5]) const;

  int _visuMode = 0;
  QORMathPointf _origin;
  QORMathDirectionf _first;
  QORMathDirectionf _second;
  float _length = 0;
};
