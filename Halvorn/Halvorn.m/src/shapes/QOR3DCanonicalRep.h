#pragma once

#include <atomic>
#include <span>
#include <vector>

#include "System/QORHolder.h"
#include "reps/QOR3DRep.h"

namespace QOR3DCanonical {

// The triangles of a shape, as strips of vertex numbers, and the polylines that are drawn as its edges. It
// never changes. A new one has one reference.
class QOR_EXPORT Mesh {
 public:
  struct Arrays {
    std::vector<float> vertices, normals;  // three floats a vertex each
    std::vector<int> strips, stripLengths;
    std::vector<int> edges = {}, edgeLengths = {};
  };

  explicit Mesh(Arrays arrays) : _arrays(std::move(arrays)) {}
  void AddRef() { ++_references; }
  void Release() {
    if (--_references == 0) delete this;
  }

  HRESULT GetVertices(const float*& vertices, int& floatCount) const;
  HRESULT GetNormals(const float*& normals, int& floatCount) const;
  // There are neither single triangles nor fans.
  HRESULT GetTriangles(const int*& triangles, int& triangleCount, const int*& strips, int& stripCount,
                       const int*& stripLengths, const int*& fans, int& fanCount,
                       const int*& fanLengths) const;
  HRESULT GetVisuEdges(int& count, const int*& lengths, const int*& indices) const;
  // All of these at once.
  const Arrays& GetArrays() const { return _arrays; }
  // 0 the arrays, 3 the object, 1 both.
  unsigned GetSizeInBytes(int mode) const;

 private:
  ~Mesh() = default;

  std::atomic<int> _references{1};
  const Arrays _arrays;
};

// Vertex numbers as offsets of floats, in an array from malloc; null for none.
QOR_EXPORT HRESULT ConvertToCoordIndices(int count, const int* indices, const int*& offsets);
QOR_EXPORT HRESULT ConvertToCoordIndices(int groupCount, const int* groupSizes, const int* indices,
                                         const int*& offsets);

}  // namespace QOR3DCanonical

enum QOR3DCanonicalRepType : int {
  QOR3DCanonicalNone = 0,
  QOR3DCanonicalCuboid = 1,
  QOR3DCanonicalSphere = 2,
  QOR3DCanonicalPartialSphere = 3,
  QOR3DCanonicalCylinder = 4,
  QOR3DCanonicalCone = 5,
  QOR3DCanonicalTorus = 6,
  QOR3DCanonicalPartialTorus = 7,
  QOR3DCanonicalCurvedPipe = 8
};

// Base of the leaves that hold a shape as a few parameters, which never change. A shape makes its triangles
// in BuildMesh, when somebody first needs them. Picks and paths number its edges, then its faces, as
// QOR3DCanonicalTopologyIterator does.
class QOR_EXPORT QOR3DCanonicalRep : public QOR3DRep {
  QORDeclareClass;

  virtual QOR3DCanonicalRepType GetCanonicalType() const { return QOR3DCanonicalNone; }
  // Here the box of the sphere.
  virtual HRESULT GetBoundingBox(QORMathPoint& min, QORMathPoint& max) const;
  // With a reference for the caller. The rep keeps it too, unless NO_CANONICAL_MESH is set.
  virtual HRESULT GetMesh(QOR3DCanonical::Mesh*& mesh);
  // How far its triangles may lie from the shape, at most a tenth of its radius. 0 leaves that to the user's
  // 3D accuracy: 0.2 units by default, so that what has a radius below 2 has eight sides.
  float GeomSag() const { return _sag; }
  void SetGeomSag(float sag);

  // Only the shape sets its sphere.
  void SetBoundingElement(const QOR3DBoundingSphere&) override {}
  void DrawPath(QORRender& render, int inside, QORRepPath& path) override;
  void DropDerived(bool isOtherShape) override;
  vDrawInformation* GetDrawInformation() override;
  // Faces and edges as they are numbered.
  void ListGeometry(QORRepGeometry& geometry) override;
  // Modes 0 to 3; others answer 0.
  unsigned GetSizeInBytes(int mode) override;
  // What is read is not checked: building the mesh does that.
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  // The floats that a shape streams, and the size of its object.
  struct Layout {
    std::span<float> parameters;
    size_t objectSize;
  };

  QOR3DCanonicalRep();
  QOR3DCanonicalRep(const QOR3DCanonicalRep&) = delete;
  ~QOR3DCanonicalRep() override;

  // Also tells what draws it whether it lies inside.
  bool IsShown(QORRender& render, int& inside);
  // The last step of each creation; null is allowed.
  static void InitDrawInformation(QORRep* rep);
  // Ends the creation of a rep, which may be null; after a failure it is released.
  template <class Rep>
  static Rep* Finish(Rep* rep, const auto&... parameters) {
    if constexpr (sizeof...(parameters) != 0) {
      if (rep && FAILED(rep->Modify(parameters...))) return rep->Release(), nullptr;
    }
    InitDrawInformation(rep);
    return rep;
  }
  // For parameters that are a record of nothing but floats.
  static Layout MakeLayout(auto& parameters, size_t objectSize) {
    return {{reinterpret_cast<float*>(&parameters), sizeof parameters / sizeof(float)}, objectSize};
  }

  virtual void _SetBoundingElement(const QOR3DBoundingSphere& sphere);
  // Rounds the radius up.
  void SetSphere(const QORMathPoint& center, double radius);
  virtual HRESULT BuildMesh(QOR3DCanonical::Mesh::Arrays& arrays) = 0;
  virtual Layout GetLayout() { return {{}, sizeof(QOR3DCanonicalRep)}; }
  // About how many its mesh has with this sag, for the budget of a file. Writer and reader must agree, so 0
  // stands for the usual accuracy, as it does for the steps around a circle.
  virtual double EstimateVertexCount(double /*sag*/) const { return 24; }
  static double CountSteps(double radius, double sag);
  virtual void StreamShape(QORStreamer& streamer);
  virtual void UnStreamShape(QORStreamer& streamer);

 private:
  void DropMesh();
  void ChargeMesh(QORStreamer& streamer) const;

  float _sag = 0;
  std::atomic<QOR3DCanonical::Mesh*> m_mesh{nullptr};  // one reference; renders on several threads ask
};
