#pragma once

class QOR3DCurvedPipeGP;
class QOR3DCylinderGP;
class SoftGeometry;

// Makes faces of cylinders and pipes.
class SoftTubes {
 public:
  explicit SoftTubes(SoftGeometry& geometry) : _geometry(geometry) {}

  void Draw(QOR3DCylinderGP& gp);
  void Draw(QOR3DCurvedPipeGP& gp);

 private:
  // Rings of as many points each, with their normals, and a cap at both ends.
  void DrawTube(const float* points, const float* normals, int ringCount, int ringSize);

  SoftGeometry& _geometry;
};
