#pragma once

#include <memory>
#include <vector>

#include "primitives/QOR3DBoundingGP.h"
#include "primitives/QORGraphicPrimitiveEditHelper.h"

// What cylinders and pipes share: rings of points, joined by strips and closed by two fans. They keep only
// the rings; the mesh is built for each GetReadOnly, whose caller also frees the texture coordinates. Its
// vertices are the first cap, the pairs of points between each two rings, and the last cap.
class QOR_EXPORT QOR3DTubeGP : public QOR3DBoundingGP {
 public:
  // Of the mesh.
  unsigned GetTriangleCount() const;
  int DetailCulling(QORRender* render) override;
  // Three floats for each vertex of the mesh, in an order of the class; null without any.
  void GetTextureCoordinatesReadOnly(const float** textures, int* dimension) const override;
  void GetTextureCoordinatesReadOnly(const float** textures) const override;
  bool HandleHostTextures(QORHostTextures step) override;
  void GetReadOnly(int* allocated, const float** vertices, int* vertexFloats, const float** normals,
                   int* normalFloats, const int** triangles, int* triangleCount, const int** strips,
                   int* stripCount, const int** stripLengths, const int** fans, int* fanCount,
                   const int** fanLengths, const float** textures, int* textureFloats,
                   int* textureDimension) const override;

 protected:
  // The rings and their points; both 0 for an empty tube.
  struct Size {
    int rings, pointsPerRing;
    size_t GetVertexCount() const { return size_t{2} * rings * pointsPerRing; }
  };

  QOR3DTubeGP() = default;
  QOR3DTubeGP(const QOR3DTubeGP&) = delete;
  ~QOR3DTubeGP() override;

  virtual Size GetTubeSize() const = 0;
  // Fills the arrays that are not null, and answers whether the last cap is to be walked backwards.
  virtual bool FillMesh(float* vertices, float* normals, float* textures) const = 0;

  // With 0 to 3 floats for each vertex.
  void SetTextureCoordinates(const float* textures, int dimension);
  void SetTextureCoordinates(float* textures, int dimension) override;
  // Made when there are none.
  float* NeedTextures();
  // What files hold: those of the host, even while a frame has set them aside.
  std::vector<float> GetLastingTextures(QORStreamer& streamer) const;
  void ReadTextures(QORStreamer& streamer, int count);

  std::vector<float> _textures;
  std::unique_ptr<std::vector<float>> _hostTextures;  // while those of a frame lie in their place

 private:
  friend class QOR3DTubeGPEditHelper;
};

// Changes the texture coordinates of a tube that is in no rep, or in one custom rep alone.
class QOR_EXPORT QOR3DTubeGPEditHelper : public QORGraphicPrimitiveEditHelper {
 public:
  static GPEditAuthorization IsEditionPossible(QOR3DTubeGP* gp, QORRep* rep);
  // Null ends the edition.
  HRESULT Reset(QOR3DTubeGP* gp, QORRep* rep);
  // To be written to; null and 0 without a tube.
  void GetTextureCoordinates(float** textures, int* dimension) const;
  void SetTextureCoordinates(const float* textures, unsigned dimension);

 protected:
  QOR3DTubeGPEditHelper() = default;
  QOR3DTubeGP* GetTube() const { return static_cast<QOR3DTubeGP*>(GetGP()); }
};
