#pragma once

#include <vector>

#include "primitives/QOR3DBoundingGP.h"

// A closed cylinder, kept as the points of its base circle and the vector from there to its top.
class QOR_EXPORT QOR3DCylinderGP : public QOR3DBoundingGP {
  QORDeclareClass;

  QOR3DCylinderGP() = default;
  // By the centre of the base; no chord lies farther from the circle than the sag. Empty without a radius or
  // a length.
  QOR3DCylinderGP(const float* base, const float* axis, float radius, float sag);

  // The arrays stay with the primitive. Each normal belongs to a point of the base and the one above it.
  void Get(float** points, int* pointCount, float** normals, float* axis, float* unitAxis);

  void Draw(QORRender& render) override;
  void Visit(QORIGPVisitor& visitor) const override;
  void ComputeBox() override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  ~QOR3DCylinderGP() override;

 private:
  std::vector<float> _points;
  std::vector<float> _normals;
  float _axis[3] = {};
};
