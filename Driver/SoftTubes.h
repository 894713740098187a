#pragma once

class QOR3DCurvedPipeGP;
class QOR3DCylinderGP;
class SoftGeometry;
class SoftShader;

// Makes faces of cylinders and pipes. The shader may be null.
class SoftTubes {
 public:
  explicit SoftTubes(SoftGeometry& geometry) : _geometry(geometry) {}

  void Draw(QOR3DCylinderGP& gp, const SoftShader* shader);
  void Draw(QOR3DCurvedPipeGP& gp, const SoftShader* shader);

 private:
  // Rings of as many points each, with their normals, and a cap at both ends.
  void DrawTube(const float* points, const float* normals, int ringCount, int ringSize,
                const SoftShader* shader);

  SoftGeometry& _geometry;
};
