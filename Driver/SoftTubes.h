#pragma once

class QOR3DTubeGP;
class SoftGeometry;
class SoftShading;

// Makes faces of cylinders and pipes.
class SoftTubes {
 public:
  SoftTubes(SoftGeometry& geometry, SoftShading& shading) : _geometry(geometry), _shading(shading) {}

  void Draw(const QOR3DTubeGP& gp);

 private:
  SoftGeometry& _geometry;
  SoftShading& _shading;
};
