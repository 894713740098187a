#pragma once

#include <vector>

#include "geometry/QOR4x4Matrix.h"
#include "render/QORRender.h"

class QORMeasuredSurface;

// Feels the faces of a scene with a ball, for devices that push back: each triangle that the ball passes
// through is a contact, which counts by how much of it lies in the ball. Of very many the heaviest count.
//   QORCollisionRender probe(support);
//   probe.SetPositionDevice(device);
//   probe.SetRangeGainDevice(radius, 1);
//   rep->Draw(probe, 0);
//   probe.GetResultRendering(1, force);
// Matrices need no render of their own.
class QOR_EXPORT QORCollisionRender : public QORRender {
  QORDeclareClass;

 public:
  static constexpr int MaxContacts = 30;

  explicit QORCollisionRender(const QORSupport& support);
  // With the contacts, but without the matrix.
  QORCollisionRender(const QORCollisionRender& source);

  // From the reps to the space of the device.
  void SetMatrix(const QOR4x4Matrix& matrix) { _matrix = matrix; }
  // Its translation is the centre of the ball.
  void SetPositionDevice(const QOR4x4Matrix& matrix);
  void SetRangeGainDevice(float range, float /*gain*/) { _range = range; }
  // Adds the mean force, divided, and answers the number of contacts; without any the force becomes 0. The
  // force of a contact points out of the face and is as long as the ball is deep in it.
  int GetResultRendering(float divisor, QORMathVectorf& force) const;

  using QORRender::IsDrawable;
  int IsDrawable(const QORGraphicAttributeSet& attributes, const QOR3DBoundingSphere& sphere,
                 const QORRep& rep, QORGraphicMaterial* material) override;
  int IsDrawable(const QORGraphicAttributeSet& attributes, const float* center, float radius,
                 int option) override;
  int IsDrawable(const QORGraphicAttributeSet&, const QOR2DBoundingBox&, const QORRep&) override { return 0; }
  int IsDrawable(const QORGraphicAttributeSet&, const QOR2DBoundingBox&, int) override { return 0; }
  int IsToSmall(const QOR2DBoundingBox&) override { return 0; }
  int IsToSmall(const QOR3DBoundingSphere&) override { return 0; }
  int IsInside(const QOR2DBoundingBox&) override { return 0; }
  int IsInside(const QOR3DBoundingSphere&) override { return 0; }
  // A hand feels the finest one: there is no viewpoint that others are coarse for.
  int Get3DLODNumber(const QOR3DBoundingSphere&, int, const float*) const override { return 0; }

  QORRender* PushMatrix(QOR3x3Matrix& matrix) override;
  QORRender* PushMatrix(QOR4x4Matrix& matrix) override;
  void PopMatrix(QORRender* render) override;
  QORRender& operator*=(const QOR3x3Matrix&) override { return *this; }
  QORRender& operator*=(const QOR4x4Matrix& matrix) override;

  void Draw3DFace(QOR3DFaceGP& gp) override;
  void Draw3DPlanarFace(QOR3DPlanarFaceGP& gp) override;
  void Draw3DCylinder(QOR3DCylinderGP& gp, int facing) override;
  void Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) override;
  void DrawQORViz3DFace(QORViz3DFace* face) override;
  void DrawVisPrimitive(VisPrimitive& primitive) override;

 private:
  struct Contact {
    QORMathVector force;
    double weight;
  };

  bool IsInReach(const QORMathPoint& center, double radius) const;
  void CalculateFFB(const QORMeasuredSurface& surface);
  // Either may be null.
  void CalculateFFB(const QORViz3DFace* face, const QORVizVertexBuffer* buffer);
  void EvaluateIntersection(const float* a, const float* b, const float* c);

  QORMathPoint _position;
  float _range = 0.1f;
  QOR4x4Matrix _matrix;
  std::vector<QOR4x4Matrix> _outerMatrices;
  std::vector<Contact> _contacts;
};
