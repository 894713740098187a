#pragma once

#include <vector>

#include "mesh/QORViz3DEdge.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORViz3DLine.h"
#include "mesh/QORViz3DMarker.h"
#include "mesh/QORVizIndexed3DMarker.h"
#include "mesh/QORVizTinyPtrList.h"

// The primitives of coarse bodies that can be refined. They reach operations of their own in a render; most
// take them as the packed primitives that they also are. Faces and edges name each other without references,
// and whichever ends is taken out of its neighbours.

class QORVizUV3DEdge;

class QOR_EXPORT QORVizUV3DFace : public QORViz3DFace {
 public:
  using QORViz3DFace::QORViz3DFace;
  QORVizUV3DFace() = default;
  // With the identifier and the orientation, but without edges.
  QORVizUV3DFace(const QORVizUV3DFace& source);

  const char* VizIsA() const override { return "QORVizUV3DFace"; }
  QORVizPrimitive* Duplicate() override { return new QORVizUV3DFace(*this); }
  void Draw(QORRender& render) override;
  void Draw(QORRender& render, QOR3DViewpoint* viewpoint, QOR3DViewport* viewport) override;
  void Empty() override;
  HRESULT QueryInterface(const GUID& iid, void** out) override;
  virtual bool IsVBOFace() const { return false; }

  // The border. Null is ignored.
  void AddEdge(QORVizUV3DEdge* edge);
  void RemoveEdge(QORVizUV3DEdge* edge) { _edges.Remove(edge); }
  // Makes room; 0 empties the list.
  void SetNumberOfEdges(unsigned count) { count == 0 ? _edges.Clear() : _edges.Reserve(count); }
  QORVizUV3DEdge** GetEdges(unsigned& count) const { return count = _edges.Size(), _edges.begin(); }
  const QORVizTinyPtrList<QORVizUV3DEdge>* GetEdges() const { return &_edges; }
  HRESULT GetBorderEdges(unsigned& count, QORViz3DEdge**& edges) override;
  void DisconnectFromAdjacentCells();

  unsigned GetId() override { return _id; }
  void SetId(unsigned id) { _id = id; }
  // 0 to 7.
  unsigned GetRefinementLevel() const { return _level; }
  void SetRefinementLevel(unsigned level) { _level = level & 7; }
  int IsDynamic() const { return _isDynamic; }
  void SetDynamic(unsigned char dynamic) { _isDynamic = dynamic & 1; }
  // Afterwards SetVertexBuffer works on any face.
  using QORViz3DFace::ReserveVertexBufferSlot;

 protected:
  ~QORVizUV3DFace() override;

  uint32_t _isForward : 1 = 0;

 private:
  uint32_t _level : 3 = 0;
  uint32_t _isDynamic : 1 = 0;
  uint32_t _id = 0;
  QORVizTinyPtrList<QORVizUV3DEdge> _edges;
};

// Its own indices are those in its first face. Where the second face has other vertices at the same places it
// has a second list, as long and as wide as the first; one of nothing but zeros counts as none.
class QOR_EXPORT QORVizUV3DEdge : public QORViz3DEdge {
 public:
  using QORViz3DEdge::QORViz3DEdge;
  QORVizUV3DEdge() = default;
  // The copy enters the lists of its faces.
  QORVizUV3DEdge(const QORVizUV3DEdge& source);

  const char* VizIsA() const override { return "QORVizUV3DEdge"; }
  QORVizPrimitive* Duplicate() override { return new QORVizUV3DEdge(*this); }
  void Draw(QORRender& render) override;
  void Draw(QORRender& render, QOR3DViewpoint* viewpoint, QOR3DViewport* viewport) override;
  void Empty() override;
  HRESULT QueryInterface(const GUID& iid, void** out) override;
  virtual bool HasExplicitTangents() const { return false; }

  // Into the first free place; null is ignored. When the first face goes, the second stays the second.
  void AddFace(QORVizUV3DFace* face);
  void RemoveFace(QORVizUV3DFace* face);
  HRESULT SetAdjacentFaces(QORVizUV3DFace* face1, QORVizUV3DFace* face2);
  void SetFace1(QORVizUV3DFace* face) { _faces[0] = face; }
  void SetFace2(QORVizUV3DFace* face) { _faces[1] = face; }
  QORVizUV3DFace* GetFace1() const { return _faces[0]; }
  QORVizUV3DFace* GetFace2() const { return _faces[1]; }
  QORVizUV3DFace* GetFace(unsigned index) const;
  unsigned GetNumberOfFaces() const;
  HRESULT GetAdjacentFaces(QORViz3DFace*& face1, QORViz3DFace*& face2) override;
  // That of its first face, if this has one.
  QORVizVertexBuffer* GetVertexBuffer() const override;

  const void* GetIndicesInFace2() const;
  // Nothing for a face that is neither the first nor the second.
  void GetIndicesInFace(const QORVizUV3DFace* face, const void*& indices, unsigned& count,
                        unsigned& indexType) const;
  // As vertex numbers; without a face its own.
  std::vector<unsigned> GetVerticesInFace(const QORVizUV3DFace* face) const;
  // Both lists get wider if they must.
  HRESULT ChangeIndicesInFace2(const void* indices, unsigned indexType);
  // A second face goes on seeing the former ones: with one, the count can't change.
  HRESULT ChangeIndices(const void* indices, unsigned count, unsigned indexType) override;
  HRESULT ConvertIndicesTo(unsigned indexType, int checkRange) override;
  void Unpack() override;
  // `extra` is the list of the second face.
  unsigned Allocate(unsigned count, void*& indices, void*& extra, unsigned indexType,
                    unsigned char packed) override;
  unsigned Allocate(unsigned count, void*& indices, unsigned indexType, unsigned char packed) override;

  unsigned GetId() override { return _id; }
  void SetId(unsigned id) { _id = id; }
  // That of its first face, or else of its second.
  unsigned GetRefinementLevel() const;

 protected:
  ~QORVizUV3DEdge() override;
  unsigned GetMaxIndex() const override;

 private:
  void ForEachFace(auto&& action) const;
  void LeaveFaces();
  void DrawOverItsBuffer(QORRender& render, auto&& draw) const;
  // In the count of the edge.
  void StoreSecondList(const void* indices, unsigned sourceType, unsigned indexType);

  std::unique_ptr<uint8_t[]> _secondList;
  QORVizUV3DFace* _faces[2] = {};
  std::unique_ptr<QORVizTinyPtrList<QORVizUV3DFace>> _moreFaces;  // never empty
  uint32_t _id = 0;
};

// A straight edge.
class QOR_EXPORT QORVizUV3DLinearEdge : public QORVizUV3DEdge {
 public:
  using QORVizUV3DEdge::QORVizUV3DEdge;
  QORVizPrimitive* Duplicate() override { return new QORVizUV3DLinearEdge(*this); }
  QORUVGeometry* GetGeometry() override;
};

// Its duplicate is a plain line.
class QOR_EXPORT QORVizUV3DLine : public QORViz3DLine {
 public:
  using QORViz3DLine::QORViz3DLine;

  void Draw(QORRender& render) override;
  void Draw(QORRender& render, QOR3DViewpoint* viewpoint, QOR3DViewport* viewport) override;
  // Straight when it has two points.
  QORUVGeometry* GetGeometry() override;
  unsigned GetId() override { return _id; }
  virtual void SetId(unsigned id) { _id = id; }
  // 0 to 7.
  unsigned GetRefinementLevel() const { return _level; }
  void SetRefinementLevel(unsigned level) { _level = level & 7; }

 protected:
  unsigned GetPointCount() const;

 private:
  uint32_t _id = 0;
  uint8_t _level = 0;
};

// Copies have no identifier.
class QOR_EXPORT QORVizUV3DMarker : public QORViz3DMarker {
 public:
  using QORViz3DMarker::QORViz3DMarker;
  QORVizUV3DMarker() = default;
  QORVizUV3DMarker(const QORVizUV3DMarker& source) : QORViz3DMarker(source) {}

  const char* VizIsA() const override { return "QORVizUV3DMarker"; }
  QORVizPrimitive* Duplicate() override { return new QORVizUV3DMarker(*this); }
  // In place of all the points that it had.
  void SetCoordinates(float x, float y, float z) { SetPoint(x, y, z); }
  unsigned GetId() override { return _id; }
  void SetId(unsigned id) { _id = id; }

 private:
  uint32_t _id = 0;
};

class QOR_EXPORT QORVizUVIndexed3DMarker : public QORVizIndexed3DMarker {
 public:
  using QORVizIndexed3DMarker::QORVizIndexed3DMarker;
  const char* VizIsA() const override { return "QORVizUVIndexed3DMarker"; }
  QORVizPrimitive* Duplicate() override { return new QORVizUVIndexed3DMarker(*this); }
};
