#pragma once

#include <unordered_set>

#include "meshtools/QORCountingRender.h"

struct QORMeshSize;

// Adds up the memory of all reps that are drawn into it, and the triangles of their packed faces and of
// primitives of the render engine, but of no others, for which there is QORTrianglesCountRender:
//   QORVizComputeSceneGraphSizeRender size(support);
//   root->Draw(size, 0);
//   size.GetSizeInBytes();
// A shared rep counts once.
class QOR_EXPORT QORVizComputeSceneGraphSizeRender : public QORCountingRender {
  QORDeclareClass;

 public:
  explicit QORVizComputeSceneGraphSizeRender(const QORSupport& support);
  ~QORVizComputeSceneGraphSizeRender() override;

  uint32_t GetNumberOfTriangles() const { return _triangles; }
  uint64_t GetSizeInBytes() const { return _bytes; }

  using QORCountingRender::DrawRepresentation;
  int DrawRepresentation(QORRep& rep, int mode, void*& data) override;
  void DrawQORViz3DFace(QORViz3DFace* face) override;
  void DrawVisPrimitive(VisPrimitive& primitive) override;

 private:
  void Add(const QORMeshSize& size);

  uint32_t _triangles = 0;
  uint64_t _bytes = 0;
  std::unordered_set<const QORRep*> _shared;
};
