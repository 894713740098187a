#include "shapes/QOR3DCurvedPipeGP.h"

#include <algorithm>
#include <cstdlib>

#include "primitives/QORIGPVisitor.h"
#include "render/QORRender.h"

QORImplementClass(QOR3DCurvedPipeGP, QOR3DBoundingGP);

QOR3DCurvedPipeGP::QOR3DCurvedPipeGP(float* centerLine, int ringCount, float* rings, int pointsPerRing,
                                     const float* startNormal, const float* endNormal, float radius)
    : _centerLine(centerLine),
      _ringCount(ringCount),
      _rings(rings),
      _pointsPerRing(pointsPerRing),
      _inverseRadius(1 / radius) {
  std::copy_n(startNormal, 3, _startNormal);
  std::copy_n(endNormal, 3, _endNormal);
  QOR3DCurvedPipeGP::ComputeBox();
}

QOR3DCurvedPipeGP::~QOR3DCurvedPipeGP() {
  std::free(_centerLine);
  std::free(_rings);
}

void QOR3DCurvedPipeGP::Get(float** centerLine, int* ringCount, float** rings, int* pointsPerRing,
                            float** startNormal, float** endNormal, float* inverseRadius) {
  *centerLine = _centerLine;
  *ringCount = _ringCount;
  *rings = _rings;
  *pointsPerRing = _pointsPerRing;
  *startNormal = _startNormal;
  *endNormal = _endNormal;
  *inverseRadius = _inverseRadius;
}

void QOR3DCurvedPipeGP::Draw(QORRender& render) {
  render.Draw3DCurvedPipe(*this);
}

void QOR3DCurvedPipeGP::Visit(QORIGPVisitor& visitor) const {
  visitor.Visit3DCurvedPipeGP(*this);
}

void QOR3DCurvedPipeGP::ComputeBox() {
  if (_rings && _ringCount > 0 && _pointsPerRing > 0)
    SetBoundsAround(_rings, 3 * _ringCount * _pointsPerRing, 1);
}
