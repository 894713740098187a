#pragma once

#include <cstdint>
#include <tbb/enumerable_thread_specific.h>
#include <variant>
#include <vector>

#include "SoftBands.h"
#include "SoftTriangleRun.h"

// Spreads faces over all processors. They wait until there are many, or until something else happens to the
// picture. Then each processor takes some of the faces, and sorts those of their triangles that may show into
// bands of rows; and when all are sorted, each takes some of the bands, and draws what lies there in the
// order in which it came. All this depends on the faces alone, so that the picture is the same on any number
// of processors.
class SoftFaceQueue final : private SoftRaster::Waiting {
 public:
  SoftFaceQueue(SoftRaster& raster, const SoftGeometry& geometry);
  ~SoftFaceQueue();

  // Whether faces can wait, as the raster and the geometry are set now.
  bool IsOpen() const { return _raster.HasPlainFaces() && !_geometry.IsOutlined(); }
  // Under the model and the look of the geometry. Buffer and arrays stay until the queue has finished.
  void Add(const QORVizVertexBuffer& buffer, const QORViz3DFaceView& face);
  void Add(const QORVizVertexBuffer& buffer, SoftTriangleRun run);
  void Finish() override;

 private:
  using Shape = std::variant<QORViz3DFaceView, SoftTriangleRun>;
  struct Face {
    const QORVizVertexBuffer* buffer;
    Shape shape;
    SoftGeometry::FaceLook look;
    size_t model;
    size_t work;  // the number of triangles, about
  };
  struct Worker {
    SoftGeometry geometry;
    SoftShades shades;
  };

  void Add(const QORVizVertexBuffer& buffer, const Shape& shape, size_t work);
  void DrawFaces(size_t first, size_t last, SoftBands::Group* group);
  void Spread();

  SoftRaster& _raster;
  const SoftGeometry& _geometry;
  std::vector<Face> _faces;
  std::vector<SoftMatrix> _models;
  uint64_t _modelNumber = 0;  // of the last one
  size_t _work = 0;
  std::vector<SoftBands::Group> _groups;  // kept for their storage
  tbb::enumerable_thread_specific<Worker> _workers;
};
