#pragma once

#include "System/QORHolder.h"
#include "base/QORVizAllocator.h"
#include "mesh/QORVizUV3DPrimitives.h"
#include "mesh/QORVizVertexBuffer.h"
#include "surfacic/QORUVGeometry.h"

// UV primitives with what their refinement needs: canonical ones have their exact shape, on which they hold a
// reference; standard ones have a tangent for each point. Tangents are taken over, come from QORVizArrayPool,
// and fix the number of points.
//
// With `allocate`, computing or decoding tangents answers an array that the caller frees, and says so in
// `mustFree`; without it they go into the caller's. Standard primitives answer their own array in both cases.

struct QORVizArrayFreer {
  void operator()(void* array) const { QORVizAllocator::PermanentDeallocate(array); }
};
template <class T>
using QORVizPooledArray = std::unique_ptr<T, QORVizArrayFreer>;

// Where a render keeps its copy of a primitive.
class QOR_EXPORT QORVizUVStorage {
 public:
  unsigned GetStorageID() const { return _id; }
  void SetStorageID(unsigned id) { _id = id & NoStorage; }
  int StorageIDisValid() const { return _id != 0 && _id != NoStorage; }
  int GetIsEmpty() const { return _isEmpty; }

 protected:
  static constexpr uint32_t NoStorage = 0x7FFFFFFF;

  QORVizUVStorage() = default;
  QORVizUVStorage(const QORVizUVStorage&) {}
  ~QORVizUVStorage();

  uint32_t _id : 31 = 0;
  uint32_t _isEmpty : 1 = 0;
};

// Its duplicate is a plain UV face.
class QOR_EXPORT QORVizUV3DFaceVBO : public QORVizUV3DFace, public QORVizUVStorage {
 public:
  using QORVizUV3DFace::QORVizUV3DFace;
  const char* VizIsA() const override { return "QORVizUV3DFaceVBO"; }
  bool IsVBOFace() const override { return true; }
  // Drops the indices once the face lives on the GPU.
  void EmptyVBO() { Empty(), _isEmpty = 1; }
};

// Of a plane, a face with one normal keeps only the distance.
class QOR_EXPORT QORVizUV3DCanonicalFace : public QORVizUV3DFace {
 public:
  QORVizUV3DCanonicalFace() = default;
  QORVizUV3DCanonicalFace(const QORVizUV3DCanonicalFace& source);
  QORVizUV3DCanonicalFace(const unsigned* triangles, unsigned triangleCount, const unsigned* strips,
                          unsigned stripCount, const unsigned* stripLengths, const unsigned* fans,
                          unsigned fanCount, const unsigned* fanLengths, const float* normal,
                          unsigned char withVertexBuffer, const QORVizVertexBuffer* buffer,
                          QORUVGeometry* geometry);
  QORVizUV3DCanonicalFace(const void* triangles, unsigned triangleCount, const void* strips,
                          unsigned stripCount, const unsigned* stripLengths, const void* fans,
                          unsigned fanCount, const unsigned* fanLengths, unsigned indexType,
                          const float* normal, unsigned char packed, unsigned char withVertexBuffer,
                          const QORVizVertexBuffer* buffer, QORUVGeometry* geometry);

  const char* VizIsA() const override { return "QORVizUV3DCanonicalFace"; }
  QORVizPrimitive* Duplicate() override { return new QORVizUV3DCanonicalFace(*this); }
  void Empty() override;
  void SetGeometry(QORUVGeometry* geometry);
  QORUVGeometry* GetGeometry() override;
  // 1 or -1.
  int GetOrientation() const { return _isForward ? 1 : -1; }
  void SetOrientation(int orientation) { _isForward = orientation >= 1; }

 private:
  QORHolder<QORUVGeometry> _geometry;
  float _distance = 0;
};

class QOR_EXPORT QORVizUV3DCanonicalEdge : public QORVizUV3DEdge {
 public:
  using QORVizUV3DEdge::QORVizUV3DEdge;
  QORVizUV3DCanonicalEdge() = default;
  QORVizUV3DCanonicalEdge(const QORVizUV3DCanonicalEdge& source)
      : QORVizUV3DEdge(source), _geometry(QORHold(source._geometry.get())) {}

  const char* VizIsA() const override { return "QORVizUV3DCanonicalEdge"; }
  QORVizPrimitive* Duplicate() override { return new QORVizUV3DCanonicalEdge(*this); }
  void Empty() override;
  virtual bool IsCanonical() const { return true; }
  // Null is ignored.
  void SetGeometry(QORUVGeometry* geometry);
  QORUVGeometry* GetGeometry() override { return QORHold(_geometry.get()).release(); }
  using QORVizUV3DEdge::ComputeTangents;
  HRESULT ComputeTangents(float*& tangents, unsigned& count, unsigned& mustFree, QORVizVertexBuffer* buffer,
                          int allocate, QORViz3DFace* face) override;

 private:
  QORHolder<QORUVGeometry> _geometry;
};

class QOR_EXPORT QORVizUV3DStdEdge : public QORVizUV3DEdge {
 public:
  using QORVizUV3DEdge::QORVizUV3DEdge;
  QORVizUV3DStdEdge() = default;
  QORVizUV3DStdEdge(const QORVizUV3DStdEdge& source);

  const char* VizIsA() const override { return "QORVizUV3DStdEdge"; }
  QORVizPrimitive* Duplicate() override { return new QORVizUV3DStdEdge(*this); }
  void Empty() override {}
  bool HasExplicitTangents() const override { return true; }
  void SetTangents(float* tangents) { _tangents.reset(tangents); }
  using QORVizUV3DEdge::ComputeTangents;
  HRESULT ComputeTangents(float*& tangents, unsigned& count, unsigned& mustFree, QORVizVertexBuffer* buffer,
                          int allocate, QORViz3DFace* face) override;

 private:
  QORVizPooledArray<float> _tangents;
};

// It has a buffer of its own, which its duplicate lacks.
class QOR_EXPORT QORVizUV3DStdEdgeVBO : public QORVizUV3DStdEdge, public QORVizUVStorage {
 public:
  QORVizUV3DStdEdgeVBO(unsigned count, const void* indices, QORVizVertexBuffer* buffer, unsigned indexType,
                       unsigned char packed)
      : QORVizUV3DStdEdge(indices, count, indexType, packed, 1, 1, 0), _buffer(QORHold(buffer)) {}
  QORVizUV3DStdEdgeVBO(const QORVizUV3DStdEdgeVBO& source) : QORVizUV3DStdEdge(source), QORVizUVStorage() {}

  const char* VizIsA() const override { return "QORVizUV3DStdEdgeVBO"; }
  QORVizPrimitive* Duplicate() override { return new QORVizUV3DStdEdgeVBO(*this); }
  QORVizVertexBuffer* GetVertexBuffer() const override { return _buffer.get(); }
  void EmptyVBO() { Empty(), _isEmpty = 1; }

 private:
  const QORHolder<QORVizVertexBuffer> _buffer;
};

// Tangents in polar codes of 35 bits: two words for each, then a byte for each. They come only decoded.
class QOR_EXPORT QORVizUV3DStdEdgeWithPolarTangents : public QORVizUV3DStdEdge {
 public:
  using QORVizUV3DStdEdge::QORVizUV3DStdEdge;
  QORVizUV3DStdEdgeWithPolarTangents() = default;
  QORVizUV3DStdEdgeWithPolarTangents(const QORVizUV3DStdEdgeWithPolarTangents& source);

  const char* VizIsA() const override { return "QORVizUV3DStdEdgeWithPolarTangents"; }
  QORVizPrimitive* Duplicate() override { return new QORVizUV3DStdEdgeWithPolarTangents(*this); }
  void SetTangents(unsigned short* codes) { _codes.reset(codes); }
  using QORVizUV3DStdEdge::ComputeTangents;
  HRESULT ComputeTangents(float*& tangents, unsigned& count, unsigned& mustFree, QORVizVertexBuffer* buffer,
                          int allocate, QORViz3DFace* face) override;
  // E_FAIL without codes.
  virtual HRESULT DecodeTangents(double*& tangents, unsigned& count, unsigned& mustFree, QORVizVertexBuffer*,
                                 int allocate);
  virtual HRESULT DecodeTangents(float*& tangents, unsigned& count, unsigned& mustFree, QORVizVertexBuffer*,
                                 int allocate, int normalize);

 private:
  QORVizPooledArray<unsigned short> _codes;
};

class QOR_EXPORT QORVizUV3DCanonicalLine : public QORVizUV3DLine {
 public:
  using QORVizUV3DLine::QORVizUV3DLine;
  QORVizUV3DCanonicalLine() = default;
  QORVizUV3DCanonicalLine(const QORVizUV3DCanonicalLine& source)
      : QORVizUV3DLine(source), _geometry(QORHold(source._geometry.get())) {}

  void SetGeometry(QORUVGeometry* geometry) { _geometry = QORHold(geometry); }
  QORUVGeometry* GetGeometry() override { return QORHold(_geometry.get()).release(); }
  HRESULT ComputeTangents(float*& tangents, unsigned& count, unsigned& mustFree, int allocate) override;

 private:
  QORHolder<QORUVGeometry> _geometry;
};

class QOR_EXPORT QORVizUV3DStdLine : public QORVizUV3DLine {
 public:
  using QORVizUV3DLine::QORVizUV3DLine;
  void SetTangents(float* tangents) { _tangents.reset(tangents); }
  HRESULT ComputeTangents(float*& tangents, unsigned& count, unsigned& mustFree, int allocate) override;

 private:
  QORVizPooledArray<float> _tangents;
};

class QOR_EXPORT QORVizUV3DStdLineWithPolarTangents : public QORVizUV3DLine {
 public:
  using QORVizUV3DLine::QORVizUV3DLine;
  void SetTangents(unsigned short* codes) { _codes.reset(codes); }
  virtual HRESULT DecodeTangents(double*& tangents, unsigned& count, unsigned& mustFree, int allocate);
  virtual HRESULT DecodeTangents(float*& tangents, unsigned& count, unsigned& mustFree, int allocate,
                                 int normalize);

 private:
  QORVizPooledArray<unsigned short> _codes;
};

// Three floats for each point, whichever way the primitive knows them; none where it doesn't. Only canonical
// edges need the buffer of the face.
QOR_EXPORT std::vector<float> QORVizGetTangents(QORVizUV3DEdge& edge, QORVizVertexBuffer* buffer,
                                                QORViz3DFace* face);
QOR_EXPORT std::vector<float> QORVizGetTangents(QORVizUV3DLine& line);
