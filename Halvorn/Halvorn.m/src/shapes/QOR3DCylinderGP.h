#pragma once

#include "shapes/QOR3DTubeGP.h"

class QORCylinderNormalCollector;

// A closed cylinder, kept as the points of its base circle and the vector from there to its top. The normals
// of its side are shared with the cylinders that are parallel to it. Texture coordinates lie in four blocks:
// bottom cap, top cap, base and top of the side.
class QOR_EXPORT QOR3DCylinderGP : public QOR3DTubeGP {
  QORDeclareClass;

  QOR3DCylinderGP() = default;
  // By the centre of the base; no chord lies farther from the circle than the sag. Empty without a radius or
  // a length.
  QOR3DCylinderGP(const float* base, const float* axis, float radius, float sag);

  // The arrays stay with the primitive. Each normal belongs to a point of the base and the one above it. The
  // points turn the same way for opposite axes: clockwise about one of them.
  void Get(float** points, int* pointCount, float** normals, float* axis, float* unitAxis);
  // The three directions are those of the shared normals: the axis may be the opposite one.
  void Get(float* axisDirection, float* v, float* u, float* height, float* center) const;
  void GetVerticesReadOnly(int* allocated, const float** vertices, int* vertexFloats) const override;

  void Draw(QORRender& render) override;
  void Visit(QORIGPVisitor& visitor) const override;
  void ComputeBox() override;
  void ComputeTextureCoordinates(const QORMappingOperator& mapping) override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;
  unsigned GetSizeInBytes(int mode) const override;
  static unsigned GetNormalCollectorSizeInBytes(int mode);

 protected:
  ~QOR3DCylinderGP() override;

  Size GetTubeSize() const override;
  bool FillMesh(float* vertices, float* normals, float* textures) const override;
  // All but the bounds.
  void Swap(QOR3DCylinderGP* other);

 private:
  static QORCylinderNormalCollector& _cylnor();
  // False for an axis without a length.
  bool SetAxis(const float* axis);
  void ShareNormals(const float* v, const float* u);
  int GetPointCount() const { return static_cast<int>(_points.size() / 3); }
  std::vector<float> GetTopPoints() const;

  std::vector<float> _points;
  float* _normals = nullptr;  // those of the set
  int _normalSet = -1;
  float _inverseLength = 0;
  float _axis[3] = {};
};

class QOR3DCylinderGPEditHelper : public QOR3DTubeGPEditHelper {
 public:
  HRESULT Reset(QOR3DCylinderGP* gp, QORRep* rep) { return QOR3DTubeGPEditHelper::Reset(gp, rep); }
  QOR3DCylinderGP* GetCylinder() const { return static_cast<QOR3DCylinderGP*>(GetTube()); }
};
