#include "shapes/QOR3DCurvedPipeGP.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "mesh/QORVizArrays.h"
#include "primitives/QORIGPVisitor.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"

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

// There are no texture coordinates.
void QOR3DCurvedPipeGP::Stream(QORStreamer& streamer, int writeTag) {
  constexpr unsigned char Tag = 88;
  if (writeTag) streamer.WriteUChar(Tag);
  QOR3DBoundingGP::Stream(streamer, 0);
  const int ringCount = _centerLine && _rings ? _ringCount : 0;
  streamer.WriteInt(ringCount);
  streamer.WriteFloat(_centerLine, 3 * ringCount);
  streamer.WriteInt(_pointsPerRing);
  streamer.WriteFloat(_rings, 3 * ringCount * _pointsPerRing);
  streamer.WriteFloat(_startNormal, 3);
  streamer.WriteFloat(_endNormal, 3);
  streamer.WriteFloat(_inverseRadius);
  streamer.WriteInt(0);
}

void QOR3DCurvedPipeGP::UnStream(QORStreamer& streamer) {
  const auto readPoints = [&](float*& points, int64_t count) {
    if (!streamer.CheckCount(count, 3 * sizeof(float))) count = 0;
    std::free(std::exchange(points, QORVizNewFloats(3 * static_cast<size_t>(count))));
    streamer.ReadFloat(points, static_cast<int>(3 * count));
  };
  QOR3DBoundingGP::UnStream(streamer);
  streamer.ReadInt(_ringCount);
  readPoints(_centerLine, _ringCount);
  streamer.ReadInt(_pointsPerRing);
  readPoints(_rings, int64_t{_ringCount} * _pointsPerRing);
  if (!_centerLine || !_rings) _ringCount = _pointsPerRing = 0;
  streamer.ReadFloat(_startNormal, 3);
  streamer.ReadFloat(_endNormal, 3);
  streamer.ReadFloat(_inverseRadius);
  int textureCount;
  streamer.ReadInt(textureCount);
  streamer.SkipTexturesArray(textureCount, 3);
}
