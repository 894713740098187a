#pragma once

#include "picking/QORPickingRender.h"

class QOR3DTubeGP;

// Answers with the normal of the shape where a face is hit, mixed from those of the corners of the triangle.
// Each triangle that has them gives a hit of its own, under the middle of the window. A face with one normal
// for all answers that one.
class QOR_EXPORT QORPickingNormalRender : public QORPickingRender {
  QORDeclareClass;

 public:
  QORPickingNormalRender(const QORSupport& support, float x, float y, float dx, float dy,
                         QORPickPathList& hits);
  QORPickingNormalRender(const QORPickingNormalRender& source) = default;

  void Draw3DCylinder(QOR3DCylinderGP& gp, int facing) override;
  void Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) override;
  void DrawQORViz3DFace(QORViz3DFace* face) override;
  // A mesh as primitives give it: indices are float offsets, into the normals too.
  void DoThePickingStuff(const float* vertices, const float* normals, int triangleCount, int stripCount,
                         int fanCount, const int* triangles, const int* strips, const int* fans,
                         const int* stripLengths, const int* fanLengths);

 protected:
  bool WantsNormals() const override { return true; }
  using QORPickingRender::PickTriangle3D;
  int PickTriangle3D(const float* a, const float* b, const float* c, const float* normal, int id) override;

 private:
  void PickTube(const QOR3DTubeGP& gp);
  QORMathVector MixNormals(double u, double v) const;

  const float* _faceNormal = nullptr;  // while a flat face is tested
};
