#pragma once

class QOR3DTubeGP;
class SoftCaps;
class SoftDrawQueue;
class SoftShading;

// Makes faces of cylinders and pipes.
class SoftTubes {
 public:
  SoftTubes(SoftDrawQueue& queue, SoftShading& shading, SoftCaps& caps)
      : _queue(queue), _shading(shading), _caps(caps) {}

  // One that lasts is there until what waits has been drawn.
  void Draw(const QOR3DTubeGP& gp, bool lasts);

 private:
  bool IsCapped(const QOR3DTubeGP& gp) const;

  SoftDrawQueue& _queue;
  SoftShading& _shading;
  SoftCaps& _caps;
};
