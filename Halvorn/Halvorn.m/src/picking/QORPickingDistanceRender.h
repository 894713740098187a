#pragma once

#include "mesh/QORVizFaceTree.h"
#include "picking/QORPickingRender.h"

// Base of the renders that look for what is near. They test all of a primitive, and the current path keeps
// what is nearest in it. Distances on the screen are kept in thousandths of a pixel, rounded down; others as
// they are.
class QOR_EXPORT QORPickingDistanceRender : public QORPickingRender {
 public:
  using QORPickingRender::SetPickPath;
  // Of two hits at one distance, the path keeps the later one unless it lies deeper.
  virtual int SetPickPath(const QORMathPoint& point, const QORMathDirectionf& direction, float depth,
                          float dimension, int id, float distance);
  virtual int SetPickPath(const QORMathPoint& point, float dimension, float distance);
  using QORPickingRender::AddPickPath;
  // A full list takes nothing more.
  void AddPickPath(int kind) override;
  void ImmediateDraw3DLine(const float* points, int count, int kind, TessFlag flag) override;

 protected:
  enum class Measure { Pixels, ModelUnits };
  // What is so far away isn't told.
  static constexpr float MostPixels = 100000;

  QORPickingDistanceRender(const QORSupport& support, float x, float y, float halfSize, QORPickPathList& hits,
                           Measure measure);
  QORPickingDistanceRender(const QORPickingDistanceRender& source) = default;

  bool TestsAllElements() const override { return true; }
  bool FindTriangles(const Mesh& mesh, std::vector<unsigned>& found) override {
    return FindElements(mesh.tree->GetBoxes(), found);
  }
  void ForgetHit(QORPickPath& path) const override;
  // From now on the path keeps what lies in front, or again what is nearest.
  void PreferFront(bool on) { _prefersFront = on; }
  using QORPickingRender::PickLine3D;
  // With TessInfinite the ends may stand for the line through them.
  virtual int PickLine3D(const float* a, const float* b, float dimension, const float* normal, int id,
                         TessFlag flag) = 0;

 private:
  // What a path without a hit holds.
  float GetNoDistance() const;

  const Measure _measure;
  bool _prefersFront = false;
};
