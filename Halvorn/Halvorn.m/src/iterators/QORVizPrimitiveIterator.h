#pragma once

#include <vector>

#include "System/QORHolder.h"
#include "iterators/QORVizIterator.h"

class QOR3DBoundingSphere;
class QORMathPointf;
class QORMathVectorf;
class QORVizMeasurableIterator;

// What a curve is in its body. Up to the wire the numbers are those of QORGeomType.
enum QORVizCurveType : int {
  QORVizCurveBoundary = 0,
  QORVizCurveInternalSharp = 1,
  QORVizCurveInternalSmooth = 2,
  QORVizCurveWire = 8,
  QORVizCurveEdgeOfBody = 9,
  QORVizCurveLooseEdge = 10
};

// How the points of a curve are joined. 3 is closed as well.
enum QORVizLineStyle : int { QORVizLineSegments = 0, QORVizLineOpen = 1, QORVizLineClosed = 2 };

// A face with vertices of its own, 3 floats each, in the order of their first use. Indices are vertex
// numbers; strips and fans lie back to back.
struct QORVizMeshData {
  std::vector<float> vertices, normals;
  std::vector<unsigned> triangles, strips, fans;
  std::vector<unsigned> stripLengths, fanLengths;
};

// One primitive, in the frame of its rep.
class QOR_EXPORT QORVizPrimitiveIterator : public QORVizIterator {
  QORVizDeclareIterator(QORVizPrimitiveIterator, "{8630FB9F-24DE-46A9-A2DD-B3CF918B6C09}");

  void Accept(QORVizIteratorVisitor& visitor, void* data) override;
  // Null when it doesn't know its exact shape.
  virtual QORVizMeasurableIterator* GetMeasurableIterator();
  // S_OK when it lies in the plane, S_FALSE when not, E_NOTIMPL when only its points can tell.
  virtual HRESULT IsOnPlaneSupport(const QORMathPointf& point, const QORMathVectorf& normal);

  // For a primitive that lives as long as this owner, and not as its rep.
  void SetOwner(QORVizIterator& owner) { _owner = QORHold(&owner); }

 private:
  QORHolder<QORVizIterator> _owner;
};

// Triangles, also those of strips and fans, all turning the same way.
class QOR_EXPORT QORVizMeshIterator : public QORVizPrimitiveIterator {
  QORVizDeclareIterator(QORVizMeshIterator, "{AF376C83-3E8C-40B0-B599-3E25B0B613D4}");

  // 3 floats each, in the primitive's own arrays. Null for what wasn't asked for, or isn't there.
  struct QORVizMeshItem {
    const float* vertices[3] = {};
    const float* normals[3] = {};
  };

  void Accept(QORVizIteratorVisitor& visitor, void* data) override;

  // The bounds that the primitive keeps; E_FAIL when it keeps none.
  virtual HRESULT GetBoundingSphere(QOR3DBoundingSphere& sphere);
  virtual HRESULT GetBoundingBox(float* center, float* halfSize);
  // Those, or else bounds of the triangles.
  virtual HRESULT ComputeBoundingSphere(QOR3DBoundingSphere& sphere);
  virtual HRESULT ComputeBoundingBox(float* center, float* halfSize);

  // Triangles with a corner that lies beyond the arrays, or is no number, are left out.
  virtual HRESULT StartIteration(void*& handle, unsigned flags);
  virtual HRESULT GetNext(void* handle, QORVizMeshItem& item);
  virtual HRESULT EndIteration(void* handle);

  // The caller deletes it. Only faces have one, unless an index of theirs is wrong.
  virtual QORVizMeshData* GetPrivateCopy();

 protected:
  // Shows the visitor each triangle, through an iteration unless a class knows a quicker way.
  virtual void AcceptTriangles(QORVizIteratorVisitor& visitor);
};

class QOR_EXPORT QORVizFaceIterator : public QORVizMeshIterator {
  QORVizDeclareIterator(QORVizFaceIterator, "{D060F8E3-DA0A-474C-A290-93CF7C36C06D}");

  void Accept(QORVizIteratorVisitor& visitor, void* data) override;
  // Of a face that has one normal for all its vertices.
  virtual HRESULT GetPlane(QORMathPointf& origin, QORMathVectorf& normal);
};

// The points of a polyline.
class QOR_EXPORT QORVizCurveIterator : public QORVizPrimitiveIterator {
  QORVizDeclareIterator(QORVizCurveIterator, "{C34C0A15-22B3-45FB-810E-A44476CB9F8D}");

  struct QORVizCurveItem {
    const float* vertex = nullptr;
    const float* tangent = nullptr;  // the library's own iterators have none
  };

  void Accept(QORVizIteratorVisitor& visitor, void* data) override;
  virtual HRESULT GetTopologicalType(QORVizCurveType& type);
  virtual HRESULT GetLineStyle(QORVizLineStyle& style);

  // A point beyond the arrays ends the curve.
  virtual HRESULT StartIteration(void*& handle, unsigned flags);
  virtual HRESULT GetNext(void* handle, QORVizCurveItem& item);
  virtual HRESULT EndIteration(void* handle);
};

class QOR_EXPORT QORVizEdgeIterator : public QORVizCurveIterator {
  QORVizDeclareIterator(QORVizEdgeIterator, "{D5C0CB24-6EBF-4981-B4A6-11FF379CE8BD}");

  void Accept(QORVizIteratorVisitor& visitor, void* data) override;
  virtual unsigned GetNbBorderFaces();
  virtual QORVizMeshIterator* GetBorderFace(unsigned index);
};

class QOR_EXPORT QORVizPointIterator : public QORVizPrimitiveIterator {
  QORVizDeclareIterator(QORVizPointIterator, "{BE796235-CDC7-41B9-86F6-D2F3142F4F2E}");

  void Accept(QORVizIteratorVisitor& visitor, void* data) override;
  virtual unsigned GetNbPoints();
  // 3 floats; null beyond the last point.
  virtual const float* GetVertex(unsigned index);
};
