#pragma once

#include "mesh/QORViz3DEdge.h"
#include "primitives/QOR3DBoundingGP.h"

class IVisSG3DPolyline;

// Boundary edge of tessellated faces: indices into the positions of its first face. An edge read from a
// stream has no faces and draws nothing until its owner calls SetBoundingGPs.
class QOR_EXPORT QOR3DEdgeGP : public QORGraphicPrimitive {
  QORDeclareClass;

  QOR3DEdgeGP() = default;
  QOR3DEdgeGP(const QOR3DEdgeGP& source);
  // Float offsets, copied.
  QOR3DEdgeGP(QOR3DBoundingGP* face1, QOR3DBoundingGP* face2, const int* indices, int count);
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* gp);

  using QORGraphicPrimitive::QueryInterface;
  HRESULT QueryInterface(const IID& iid, void** out) override;
  const QORVizMetaClass& MetaClass() const override;
  const char* VizIsA() const override;
  IVisSG3DPolyline* GetIVisSG3DPolyline() const;
  void Draw(QORRender& render) override;
  // Draws several edges in one call; `first` is the index of the first for the render's IsDrawable.
  virtual void DrawM(QORRender& render, QOR3DEdgeGP** edges, int count, int first);
  int DetailCulling(QORRender* render) override;
  void Visit(QORIGPVisitor& visitor) const override;
  void Empty() override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;
  static void Skip(QORStreamer& streamer);
  unsigned GetSizeInBytes(int mode) const override;
  QORViz3DEdge* GetVizPrimitive(int& owned) const override;

  // Brings the indices to 32 bits in place. No references are added.
  void GetReadOnly(QOR3DBoundingGP** face1, QOR3DBoundingGP** face2, const float** positions,
                   const int** indices, int* count) const;
  void GetReadOnly(QOR3DBoundingGP** face1, QOR3DBoundingGP** face2, const float** positions,
                   const int** indices, int* count, void** unused) const;
  int GetSize() const;
  void GetBoundingGPs(QOR3DBoundingGP** face1, QOR3DBoundingGP** face2) const;
  void SetBoundingGPs(QOR3DBoundingGP* face1, QOR3DBoundingGP* face2);
  QORVizVertexBuffer* GetVertexBuffer() const;
  // Between two patches of one surface; never drawn.
  unsigned char IsSeam() const;
  void SetSeam(unsigned char seam);

  // One parameter and three floats of tangent for each index: none here.
  virtual HRESULT GetCrvParamsReadOnly(const float** parameters) const;
  virtual HRESULT GetTangentsReadOnly(const float** tangents) const;

  // Where a render keeps its copy of the edge.
  unsigned GetStorageID() const { return _storage; }
  void SetStorageID(unsigned id) { _storage = id; }
  int StorageIDisValid() const {
    return (_storage & 0x7FFFFFFF) != 0 && (_storage & 0x7FFFFFFF) != 0x7FFFFFFF;
  }

 protected:
  ~QOR3DEdgeGP() override;

  void SetVizPrimitive(QORVizPrimitive* primitive, int copy) override;
  // Without a copy it takes the array over.
  virtual HRESULT SetTangents(float* tangents, int copy);
  virtual void ResetStorage();

 private:
  friend class QOR3DEdgeGPEditHelper;

  QOR3DBoundingGP* _faces[2] = {};
  QORViz3DEdge* _edge = nullptr;
  uint32_t _storage = 0;
};

// An edge with a curve parameter and a tangent for each of its vertices.
class QOR_EXPORT QOR3DEdgeGPWithCrvParams : public QOR3DEdgeGP {
  QORDeclareClass;

  QOR3DEdgeGPWithCrvParams() = default;
  QOR3DEdgeGPWithCrvParams(const QOR3DEdgeGPWithCrvParams& source);
  QOR3DEdgeGPWithCrvParams(QOR3DBoundingGP* face1, QOR3DBoundingGP* face2, const int* indices, int count,
                           const float* parameters);

  const char* VizIsA() const override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;
  using QOR3DEdgeGP::GetReadOnly;
  void GetReadOnly(QOR3DBoundingGP** face1, QOR3DBoundingGP** face2, const float** positions,
                   const int** indices, int* count, const float** parameters) const;
  HRESULT GetCrvParamsReadOnly(const float** parameters) const override;
  HRESULT GetTangentsReadOnly(const float** tangents) const override;

 protected:
  ~QOR3DEdgeGPWithCrvParams() override;

  // Another number of points leaves none of the values, which would be read beyond their end.
  void SetVizPrimitive(QORVizPrimitive* primitive, int copy) override;
  HRESULT SetTangents(float* tangents, int copy) override;
  virtual HRESULT SetTangents(const float* tangents);

 private:
  friend class QOR3DEdgeGPEditHelper;

  float* _parameters = nullptr;
  float* _tangents = nullptr;
};

// An edge along a step of high curvature.
class QOR_EXPORT QOR3DEdgeGPHighCurvatureStep : public QOR3DEdgeGP {
  QORDeclareClass;

  QOR3DEdgeGPHighCurvatureStep() = default;
  QOR3DEdgeGPHighCurvatureStep(const QOR3DEdgeGPHighCurvatureStep& source) = default;
  QOR3DEdgeGPHighCurvatureStep(QOR3DBoundingGP* face1, QOR3DBoundingGP* face2, const int* indices, int count);

  const char* VizIsA() const override;
  void Stream(QORStreamer& streamer, int writeTag) override;

 protected:
  ~QOR3DEdgeGPHighCurvatureStep() override;
};
