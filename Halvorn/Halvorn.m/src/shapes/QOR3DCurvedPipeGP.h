#pragma once

#include "primitives/QOR3DBoundingGP.h"

// A closed pipe of one radius along a polyline, with a ring of points around each point of that line.
class QOR_EXPORT QOR3DCurvedPipeGP : public QOR3DBoundingGP {
  QORDeclareClass;

  QOR3DCurvedPipeGP() = default;
  // Takes over the centre line and the rings, which come from malloc. The normals are those of the caps.
  QOR3DCurvedPipeGP(float* centerLine, int ringCount, float* rings, int pointsPerRing,
                    const float* startNormal, const float* endNormal, float radius);
  QOR3DCurvedPipeGP(const QOR3DCurvedPipeGP&) = delete;

  // The arrays stay with the primitive.
  void Get(float** centerLine, int* ringCount, float** rings, int* pointsPerRing, float** startNormal,
           float** endNormal, float* inverseRadius);

  void Draw(QORRender& render) override;
  void Visit(QORIGPVisitor& visitor) const override;
  void ComputeBox() override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  ~QOR3DCurvedPipeGP() override;

 private:
  float* _centerLine = nullptr;
  int _ringCount = 0;
  float* _rings = nullptr;
  int _pointsPerRing = 0;
  float _startNormal[3] = {};
  float _endNormal[3] = {};
  float _inverseRadius = 0;
};
