#pragma once

#include "shapes/QOR3DTubeGP.h"

// A closed pipe of one radius along a polyline, with a ring of points around each point of that line. Rings
// that turn clockwise about the way of the line face outwards. Texture coordinates run beside the mesh.
class QOR_EXPORT QOR3DCurvedPipeGP : public QOR3DTubeGP {
  QORDeclareClass;

  QOR3DCurvedPipeGP() = default;
  // Takes over the centre line and the rings, which come from malloc. The normals are those of the caps.
  QOR3DCurvedPipeGP(float* centerLine, int ringCount, float* rings, int pointsPerRing,
                    const float* startNormal, const float* endNormal, float radius);

  // The arrays stay with the primitive.
  void Get(float** centerLine, int* ringCount, float** rings, int* pointsPerRing, float** startNormal,
           float** endNormal, float* inverseRadius);
  void GetVerticesReadOnly(int* allocated, const float** vertices, int* vertexFloats) const override;

  void Draw(QORRender& render) override;
  void Visit(QORIGPVisitor& visitor) const override;
  void ComputeBox() override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;
  void ComputeTextureCoordinates(const QORMappingOperator& mapping) override;
  unsigned GetSizeInBytes(int mode) const override;

  // Where a render keeps its copy of the pipe.
  unsigned GetStorageID() const { return _storage; }
  void SetStorageID(unsigned id) { _storage = id; }
  int StorageIDisValid() const { return _storage != 0 && _storage != 0x7FFFFFFF; }

 protected:
  ~QOR3DCurvedPipeGP() override;

  Size GetTubeSize() const override;
  bool FillMesh(float* vertices, float* normals, float* textures) const override;
  // All but bounds and storage.
  void Swap(QOR3DCurvedPipeGP* other);

 private:
  void FillNormals(const float* vertices, float* normals) const;

  float* _centerLine = nullptr;
  int _ringCount = 0;
  float* _rings = nullptr;
  int _pointsPerRing = 0;
  float _startNormal[3] = {};
  float _endNormal[3] = {};
  float _inverseRadius = 0;
  unsigned _storage = 0;
};

class QOR3DCurvedPipeGPEditHelper : public QOR3DTubeGPEditHelper {
 public:
  HRESULT Reset(QOR3DCurvedPipeGP* gp, QORRep* rep) { return QOR3DTubeGPEditHelper::Reset(gp, rep); }
  QOR3DCurvedPipeGP* GetCurvedPipe() const { return static_cast<QOR3DCurvedPipeGP*>(GetTube()); }
};
