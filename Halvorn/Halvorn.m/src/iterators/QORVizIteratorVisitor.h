#pragma once

#include <vector>

#include "System/QORHolder.h"
#include "iterators/QORVizGraphicPropertiesIterator.h"
#include "iterators/QORVizPrimitiveIterator.h"

class QORRep;
class QORVizBodyIterator;
class QORVizCollectionIterator;
class QORVizSceneGraphIterator;

enum QORVizIteratorRC : int { QORVizIteratorContinue = 0, QORVizIteratorSkip = 1 };

// Walks a scene depth first, a node's content before its children and a shared rep once for each way to it.
// A client derives from it, overrides the operations for what it wants to see, and calls Visit. Geometry
// comes in the frame of its rep: the matrices of the nodes are the client's to apply. It sees faces, lines
// and points of all classes, hidden ones as well, but neither texts, symbols and clouds nor what lies on
// sheets.
class QOR_EXPORT QORVizIteratorVisitor {
 public:
  QORVizIteratorVisitor() = default;
  QORVizIteratorVisitor(const QORVizIteratorVisitor& source) { *this = source; }
  QORVizIteratorVisitor& operator=(const QORVizIteratorVisitor& source);
  virtual ~QORVizIteratorVisitor();

  void Visit(QORRep& rep);
  // Nothing more is visited until the next Visit; the levels that have begun still end.
  void StopIteration() { _flags |= Stopped; }
  bool IsStopped() const { return Has(Stopped); }

  // How deep to go: into the content of nodes, into its primitives, and, not by default, into their
  // triangles.
  unsigned char VisitLeafs() const { return Has(Leafs); }
  void VisitLeafs(unsigned char on) { Set(Leafs, on); }
  unsigned char VisitSubElements() const { return Has(SubElements); }
  void VisitSubElements(unsigned char on) { Set(SubElements, on); }
  unsigned char VisitTriangles() const { return Has(Triangles); }
  void VisitTriangles(unsigned char on) { Set(Triangles, on); }
  // What to see of bodies: points, curves, faces.
  unsigned char Visit1D() const { return Has(Points); }
  void Visit1D(unsigned char on) { Set(Points, on); }
  unsigned char Visit2D() const { return Has(Curves); }
  void Visit2D(unsigned char on) { Set(Curves, on); }
  unsigned char Visit3D() const { return Has(Faces); }
  void Visit3D(unsigned char on) { Set(Faces, on); }
  // For iterators of other libraries: see QORVizIterateThreadSafe.
  unsigned char ThreadSafe() const { return Has(Threads); }
  void ThreadSafe(unsigned char on) { Set(Threads, on); }
  unsigned GetIterationFlags() const;
  // Collections then show only primitives that answer one of these interfaces.
  void SetFilters(unsigned count, const GUID* iids);
  void GetFilters(unsigned& count, const GUID*& iids) const;
  // For bodies that refine themselves.
  float GetNeededBodySag() const { return _neededSag; }
  void SetNeededBodySag(float sag) { _neededSag = sag; }
  // What a derived class has stored.
  QORVizGraphicPropertiesIterator* GetCurrentGraphicProperties() const { return _currentProperties.get(); }

  // The visitor for the children of a node: this one, unless overridden. Null skips them.
  virtual QORVizIteratorVisitor* PushReference();
  virtual void PopReference(QORVizIteratorVisitor* inner);

  // A level that is skipped has no end. What its beginning stores in `level` comes back at its end.
  virtual QORVizIteratorRC VisitSceneGraph(QORVizSceneGraphIterator& node, void*& level);
  virtual void EndVisitSceneGraph(QORVizSceneGraphIterator& node, void* level);
  virtual QORVizIteratorRC VisitCollection(QORVizCollectionIterator& collection, void*& level);
  virtual void EndVisitCollection(QORVizCollectionIterator& collection, void* level);
  virtual QORVizIteratorRC VisitBody(QORVizBodyIterator& body, void*& level);
  virtual void EndVisitBody(QORVizBodyIterator& body, void* level);

  // Each passes on to the next more general one: a face to a mesh, an edge to a curve, all to a primitive.
  virtual void VisitFace(QORVizFaceIterator& face);
  virtual void VisitMesh(QORVizMeshIterator& mesh);
  virtual void VisitEdge(QORVizEdgeIterator& edge);
  virtual void VisitCurve(QORVizCurveIterator& curve);
  virtual void VisitPoint(QORVizPointIterator& point);
  virtual void VisitPrimitive(QORVizPrimitiveIterator& primitive);
  virtual void VisitTriangle(QORVizMeshIterator::QORVizMeshItem& triangle);

  // Asked before each element of a body, by the list that it is in.
  virtual QORVizIteratorRC VisitBodyFace(QORVizFaceIterator&) { return QORVizIteratorContinue; }
  virtual QORVizIteratorRC VisitBodyEdge(QORVizEdgeIterator&) { return QORVizIteratorContinue; }
  virtual QORVizIteratorRC VisitBodyBoundaryEdge(QORVizCurveIterator&) { return QORVizIteratorContinue; }
  virtual QORVizIteratorRC VisitBodyInternalSharpEdge(QORVizCurveIterator&) { return QORVizIteratorContinue; }
  virtual QORVizIteratorRC VisitBodyInternalSmoothEdge(QORVizCurveIterator&) {
    return QORVizIteratorContinue;
  }
  virtual QORVizIteratorRC VisitBodyBoundaryPoint(QORVizPointIterator&) { return QORVizIteratorContinue; }
  virtual QORVizIteratorRC VisitBodyInternalSharpPoint(QORVizPointIterator&) {
    return QORVizIteratorContinue;
  }
  virtual QORVizIteratorRC VisitBodyInternalSmoothPoint(QORVizPointIterator&) {
    return QORVizIteratorContinue;
  }
  virtual QORVizIteratorRC VisitBodySurfacicPoint(QORVizPointIterator&) { return QORVizIteratorContinue; }
  virtual QORVizIteratorRC VisitBodyFreePoint(QORVizPointIterator&) { return QORVizIteratorContinue; }
  virtual QORVizIteratorRC VisitBodyWireEdge(QORVizCurveIterator&) { return QORVizIteratorContinue; }

 protected:
  QORHolder<QORVizGraphicPropertiesIterator> _currentProperties;

 private:
  friend class QORVizSceneGraphIterator;
  enum Flag : uint32_t {
    Stopped = 1,
    Leafs = 2,
    SubElements = 4,
    Triangles = 8,
    Points = 16,
    Curves = 32,
    Faces = 64,
    Threads = 128
  };

  bool Has(Flag flag) const { return _flags & flag; }
  void Set(Flag flag, unsigned char on) { _flags = on & 1 ? _flags | flag : _flags & ~flag; }

  uint32_t _flags = Leafs | SubElements | Points | Curves | Faces;
  float _neededSag = 0;
  std::vector<GUID> _filters;
};
