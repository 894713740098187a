#pragma once

class QOR3DTubeGP;
class SoftCaps;
class SoftGeometry;
class SoftShading;

// Makes faces of cylinders and pipes.
class SoftTubes {
 public:
  SoftTubes(SoftGeometry& geometry, SoftShading& shading, SoftCaps& caps)
      : _geometry(geometry), _shading(shading), _caps(caps) {}

  void Draw(const QOR3DTubeGP& gp);

 private:
  SoftGeometry& _geometry;
  SoftShading& _shading;
  SoftCaps& _caps;
};
